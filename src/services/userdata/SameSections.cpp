#include "userdata/SameSections.h"

#include <QScopeGuard>

#include <algorithm>
#include <functional>
#include <ranges>
#include <unordered_map>

namespace lm
{

namespace
{

using Section = Outline::Section;
using Places = std::vector<int>; ///< of sections in their outline, ascending
using Pairs = std::vector<std::pair<int, int>>;

constexpr int none = -1;
constexpr std::size_t most = 1 << 20; ///< pairs that are looked at one by one

constexpr int bytes = std::tuple_size_v<Outline::Likeness>;
// So many of them are the same
constexpr int byChance = 2;     ///< in any two long texts
constexpr int hardly = 4;       ///< by chance, at most
constexpr int clearly = 6;      ///< where a section was revised
constexpr int surely = 8;       ///< where it may be anywhere
constexpr int butForAWord = 10; ///< in short texts
constexpr int nearlyAll = 13;   ///< where parts have been joined
constexpr int full = 4;         ///< the weight of a byte that few sections have
constexpr int inOrder = 24;     ///< what speaks beside their words for verses of one book, and for parts of one heading

const Outline::Likeness noWords = [] {
    Outline::Likeness none;
    none.fill(255);
    return none;
}();

int countSame(const Outline::Likeness& a, const Outline::Likeness& b)
{
    int same = 0;
    for (int i = 0; i < bytes; ++i)
        same += a[i] == b[i];
    return same;
}

int countSame(const Section& a, const Section& b)
{
    return countSame(a.words, b.words);
}

/// The most pairs that follow each other on both sides.
Pairs longestRow(Pairs pairs)
{
    std::ranges::sort(pairs);
    std::vector<std::size_t> ends; // where the best row of each length ends
    std::vector<std::size_t> before(pairs.size());
    for (std::size_t i = 0; i < pairs.size(); ++i) {
        const auto end =
            std::ranges::lower_bound(ends, pairs[i].second, {}, [&](std::size_t j) { return pairs[j].second; });
        before[i] = end == ends.begin() ? pairs.size() : *std::prev(end);
        if (end == ends.end())
            ends.push_back(i);
        else
            *end = i;
    }
    Pairs row;
    for (std::size_t i = ends.empty() ? pairs.size() : ends.back(); i < pairs.size(); i = before[i])
        row.push_back(pairs[i]);
    std::ranges::reverse(row);
    return row;
}

/// The sections of one printing: who stands below whom, and what only one of them has.
struct Tree {
    Tree(const Outline& outline, bool hasLevels)
        : sections(outline.sections)
        , parents(sections.size())
        , children(sections.size() + 1)
        , isNamed(sections.size())
        , isRepeated(sections.size())
        , isForm(sections.size())
    {
        std::vector<int> last; // on each level
        for (int i = 0; i < int(sections.size()); ++i) {
            last.resize(std::min<std::size_t>(sections[i].level, last.size()));
            above.push_back(last.empty() ? root() : last.back());
            tops.push_back(last.empty() ? i : tops[last.back()]);
            parents[i] = hasLevels ? above.back() : root();
            children[parents[i]].push_back(i);
            last.push_back(i);
            texts[sections[i].words] += !sections[i].isHeading;
            subjects[sections[i].subject].push_back(i);
        }
        if (sections.size() * sections.size() <= most)
            for (std::size_t i = 0; i < sections.size(); ++i)
                for (std::size_t j = 0; j < i; ++j)
                    if (!sections[i].isHeading && !sections[j].isHeading && !sections[i].isVerse &&
                        sections[i].words != noWords && countSame(sections[i], sections[j]) >= butForAWord)
                        isForm[i] = isForm[j] = true;
        constexpr std::size_t many = 1000; // such as all sections of a book without titles
        for (int i = 0; i < int(sections.size()); ++i) {
            const Places& same = subjects[sections[i].subject];
            const auto isLikeIt = [&](int other) {
                return other != i && countSame(sections[i], sections[other]) >= clearly;
            };
            isNamed[i] = same.size() == 1 && !sections[i].isNumbered && !sections[i].isVerse;
            isRepeated[i] = !sections[i].isHeading && (texts[sections[i].words] > 1 ||
                                                       (same.size() < many && std::ranges::any_of(same, isLikeIt)));
        }
    }

    int root() const { return int(sections.size()); }

    /// Prose, or the heading of some.
    bool isText(int place) const
    {
        const auto isProse = [this](int i) { return sections[i].isProse; };
        return isProse(place) || (sections[place].isHeading && std::ranges::any_of(children[place], isProse));
    }

    const std::vector<Section>& sections;
    std::vector<int> above;   ///< for each section the one that it stands below
    std::vector<int> tops;    ///< and the uppermost one of these, or itself
    std::vector<int> parents; ///< the same, or none where the two printings can't be compared so
    std::vector<Places> children;
    std::map<Outline::Likeness, int> texts; ///< how many sections have it; headings don't count
    std::unordered_map<std::uint32_t, Places> subjects;
    std::vector<bool> isNamed;    ///< only one has the title, and that isn't a number
    std::vector<bool> isRepeated; ///< each sermon may end with one prayer
    std::vector<bool> isForm;     ///< with a word of its own: "The Sexton is elected for two years"; not in large books
};

class Comparison
{
public:
    Comparison(const Outline& first, const Outline& second)
        : m_first(first, hasLevels(first) && hasLevels(second))
        , m_second(second, hasLevels(first) && hasLevels(second))
        , m_to(m_first.sections.size(), none)
        , m_from(m_second.sections.size(), none)
        , m_likest(m_first.sections.size())
        , m_wasLikest(m_second.sections.size())
        , m_counterparts(m_first.sections.size())
        , m_formerCounterparts(m_second.sections.size())
    {
        for (const Section& section : m_first.sections)
            for (int i = 0; i < bytes; ++i)
                m_weights[i][section.words[i]] += !section.isHeading;
        const int usual = 1 + int(m_first.sections.size()) / 50;
        for (auto& weights : m_weights)
            for (int& weight : weights)
                weight = 1 + (full - 1) * usual / std::max(weight, usual);
        findWords();
    }

    SameSections compare()
    {
        matchUnaltered();
        matchTitled(m_first.root(), m_second.root());
        const auto [first, second] = matchBooks();
        matchInOrder(first, second);
        matchMoved();
        m_areTextsKept = areTextsKept();
        for (int i = 0; i < m_first.root(); ++i) // now that their parts have been found
            if (m_to[i] != none && (!holdsParts(i, m_to[i]) || isReplaced(i, m_to[i])))
                m_from[std::exchange(m_to[i], none)] = none;
        m_isByPlace = true;
        matchParts();
        matchNamed();
        matchParts();
        matchRaised();
        SameSections found;
        for (int i = 0; i < m_first.root(); ++i)
            if (m_to[i] != none)
                found.same[m_first.sections[i].key] = m_second.sections[m_to[i]].key;
            else if (const int whole = findWhole(i); whole != none)
                found.joined[m_first.sections[i].key] = m_second.sections[whole].key;
        return found;
    }

private:
    /// Which sections surely have their words in the other printing, wherever that is.
    void findWords()
    {
        const std::vector<Section>& first = m_first.sections;
        const std::vector<Section>& second = m_second.sections;
        if (first.size() * second.size() > most)
            return;
        // What is all there is below a heading has its words, too.
        const auto isBelow = [](const Tree& tree, int place, const Section& heading) {
            const int above = tree.above[place];
            return above != tree.root() && tree.sections[above].subject == heading.subject;
        };
        for (std::size_t i = 0; i < first.size(); ++i)
            for (std::size_t j = 0; j < second.size(); ++j) {
                const bool isAnybodys = first[i].words == noWords || m_first.isRepeated[i] || m_second.isRepeated[j];
                if (isAnybodys || isBelow(m_second, int(j), first[i]) || isBelow(m_first, int(i), second[j]))
                    continue;
                if (const int same = countSame(first[i], second[j]); same >= clearly) {
                    m_likest[i] = std::max(m_likest[i], same);
                    m_wasLikest[j] = std::max(m_wasLikest[j], same);
                    if (areTogether(int(i), int(j))) {
                        m_counterparts[i] = std::max(m_counterparts[i], {same, int(j)});
                        m_formerCounterparts[j] = std::max(m_formerCounterparts[j], {same, int(i)});
                    }
                }
            }
    }

    static bool hasLevels(const Outline& outline)
    {
        return std::ranges::any_of(outline.sections, [](const Section& section) { return section.level > 0; });
    }

    /// Those that are to be found by their words.
    static Places restOf(const std::vector<int>& matched, const Tree& tree)
    {
        Places rest;
        for (int i = 0; i < int(matched.size()); ++i)
            if (matched[i] == none && (!tree.isRepeated[i] || tree.isNamed[i] || tree.sections[i].isVerse))
                rest.push_back(i);
        return rest;
    }

    /// How much speaks for it that the two are one section; 0 when they aren't. Rare words tell more than what each
    /// letter begins with.
    int weigh(int first, int second) const
    {
        const Section& a = m_first.sections[first];
        const Section& b = m_second.sections[second];
        int weight = 0;
        for (int i = 0; i < bytes; ++i)
            if (a.words[i] == b.words[i])
                weight += m_weights[i][a.words[i]];
        const int same = countSame(a, b);
        const bool isSubject = a.subject == b.subject;
        const bool areNamed = m_first.isNamed[first] && m_second.isNamed[second];
        if (isSubject && isReplaced(first, second))
            return 0;
        if (isSubject && areNamed) {
            // "The Second Commandment" may be another one, whose words were elsewhere, or had none.
            const bool isAnother = same + hardly <= m_likest[first] || (same < hardly && m_wasLikest[second]);
            return isAnother ? 0 : weight + 40;
        }
        // An article whose title only it had, where several have it now: which one tell their words, or nothing.
        const auto hasNamesakes = [](const Tree& tree, int place) {
            return tree.subjects.at(tree.sections[place].subject).size() > 1;
        };
        if (isSubject && !a.isVerse && !a.isNumbered && !b.isNumbered && same == 0 &&
            hasNamesakes(m_first, first) != hasNamesakes(m_second, second))
            return 0;
        const bool isElsewhere = same + hardly <= std::max(m_likest[first], m_wasLikest[second]);
        if (!a.isVerse && isElsewhere && (same < clearly || !areTogether(first, second)))
            return 0;
        if (!a.isVerse && (hasCounterpart(first, same) || hadCounterpart(second, same)))
            return 0;
        if (!m_isByPlace && !isSameForm(first, second))
            return 0;
        if (!isSubject && !a.isVerse && (isOnlyPart(a, m_second, second) || isOnlyPart(b, m_first, first)))
            return 0;
        if (!holdsParts(first, second))
            return 0;
        const bool isByPlace = m_isByPlace || (a.isVerse && b.isVerse); // verses keep their order
        const bool isRepeated = m_first.isRepeated[first] || m_second.isRepeated[second];
        if (!isSubject && isRepeated && ((areNamed && same < nearlyAll) || !isByPlace))
            return 0;
        // A chapter is none of its verses. But a translation may leave a verse out, and only its number stands there.
        if (a.isVerse && b.isVerse && !isSubject && a.isHeading != b.isHeading && same < clearly)
            return 0;
        const bool isPart = m_isByPlace && m_first.parents[first] != m_first.root();
        const bool areAlike =
            a.isVerse ? same >= hardly
                      : weight >= hardly * full || (isPart && same >= nearlyAll); // forms have no rare words
        if (areAlike || (isByPlace && isSubject && !m_areOthersUnaltered &&
                         (!a.isNumbered || same > 0 || m_first.parents[first] != m_first.root())))
            return isSubject ? weight + 3 : weight - (a.isHeading != b.isHeading); // rather what stands below one
        return areOfOneBook(first, second);
    }

    bool areCounterparts(int first, int second) const
    {
        return m_counterparts[first].first > 0 && m_counterparts[first].second == second &&
               m_formerCounterparts[second].second == first;
    }
    /// Whether a part of the same heading is its text more surely than one with so many of its words, and nobody
    /// else's.
    bool hasCounterpart(int first, int same) const
    {
        const auto [most, there] = m_counterparts[first];
        return same + byChance <= most && m_formerCounterparts[there].second == first;
    }
    bool hadCounterpart(int second, int same) const
    {
        const auto [most, there] = m_formerCounterparts[second];
        return same + byChance <= most && m_counterparts[there].second == second;
    }

    /// Whether one part of the heading alone has the words of the section.
    static bool isOnlyPart(const Section& section, const Tree& tree, int heading)
    {
        const int same = countSame(section, tree.sections[heading]);
        const auto isBelow = [&](int part) { return tree.sections[part].level > tree.sections[heading].level; };
        for (int part = heading + 1; !section.isHeading && part < tree.root() && isBelow(part); ++part)
            if (countSame(section, tree.sections[part]) >= same)
                return true;
        return false;
    }

    /// Whether most sections that have been found have kept many of their words.
    bool areTextsKept() const
    {
        int kept = 0, others = 0;
        for (int i = 0; i < m_first.root(); ++i)
            if (m_to[i] != none)
                ++(countSame(m_first.sections[i], m_second.sections[m_to[i]]) >= clearly ? kept : others);
        return kept > others;
    }

    /// Where the others are the same, a preface or sermon without the old one's words is a new one.
    bool isReplaced(int first, int second) const
    {
        return m_areTextsKept && m_first.isText(first) && m_second.isText(second) &&
               countSame(m_first.sections[first], m_second.sections[second]) <= byChance;
    }

    /// A heading with another name is the same where half of all parts of both are, as far as they have been found.
    bool holdsParts(int first, int second) const
    {
        const bool isSubject = m_first.sections[first].subject == m_second.sections[second].subject;
        if (m_first.sections[first].isVerse || (isSubject && m_first.isNamed[first] && m_second.isNamed[second]))
            return true;
        int together = 0, ours = 0, theirs = 0;
        for (const int part : m_first.children[first])
            if (m_to[part] != none) {
                ++ours;
                together += m_second.parents[m_to[part]] == second;
            }
        for (const int part : m_second.children[second])
            theirs += m_from[part] != none;
        return together >= ours + theirs - 2 * together; // at least as many as each has alone
    }

    /// Verses of one book of the Bible; the books themselves may have changed places.
    bool areOfOneBook(int first, int second) const
    {
        if (!m_first.sections[first].isVerse || !m_second.sections[second].isVerse)
            return false;
        const int ours = m_first.tops[first], theirs = m_second.tops[second];
        return ours == first || theirs == second || m_first.sections[ours].subject == m_second.sections[theirs].subject;
    }

    /// What speaks for two sections beside their words.
    bool areTogether(int first, int second) const
    {
        const int heading = m_first.above[first];
        return areOfOneBook(first, second) ||
               (heading != m_first.root() && m_first.isNamed[heading] && isBelowTheSame(first, second));
    }

    /// By whatever only one of these has in either printing.
    template <class Mark>
    Pairs pairAlone(const Places& first, const Places& second, Mark mark) const
    {
        struct Owners {
            Places first;
            Places second;
        };
        std::map<std::decay_t<std::invoke_result_t<Mark, const Section&>>, Owners> owners;
        for (const int place : first)
            owners[std::invoke(mark, m_first.sections[place])].first.push_back(place);
        for (const int place : second)
            owners[std::invoke(mark, m_second.sections[place])].second.push_back(place);
        Pairs pairs;
        for (const auto& [a, b] : owners | std::views::values)
            if (a.size() == 1 && b.size() == 1 && weigh(a[0], b[0]) > 1)
                pairs.emplace_back(a[0], b[0]);
        return pairs;
    }

    /// By the title of the heading.
    bool isBelowTheSame(int first, int second) const
    {
        const int ours = m_first.above[first], theirs = m_second.above[second];
        return ours == m_first.root() || theirs == m_second.root()
                   ? ours == m_first.root() && theirs == m_second.root()
                   : m_first.sections[ours].subject == m_second.sections[theirs].subject;
    }

    /// Forms have to be word for word the same, and below the same heading when there are several, as far as a likeness
    /// tells. Else they are found by their places.
    bool isSameForm(int first, int second) const
    {
        if (!m_first.isForm[first] && !m_second.isForm[second])
            return true;
        const Outline::Likeness& words = m_first.sections[first].words;
        return words == m_second.sections[second].words &&
               (isBelowTheSame(first, second) ||
                (m_first.texts.at(words) == 1 && m_second.texts.at(words) == 1 &&
                 !hasLikeBelowTheSame(m_first, first, m_second) && !hasLikeBelowTheSame(m_second, second, m_first)));
    }

    /// Whether its heading has a part in the other printing that is much like it, though altered.
    static bool hasLikeBelowTheSame(const Tree& tree, int place, const Tree& other)
    {
        const auto isLikeIt = [&](int part) {
            return countSame(tree.sections[place], other.sections[part]) >= clearly;
        };
        const int heading = tree.above[place];
        const bool isTop = heading == tree.root();
        const auto same = other.subjects.find(tree.sections[isTop ? place : heading].subject);
        return same != other.subjects.end() && std::ranges::any_of(same->second, [&](int there) {
                   return isTop ? other.above[there] == other.root() && isLikeIt(there)
                                : std::ranges::any_of(other.children[there], isLikeIt);
               });
    }

    /// Others may be much like them, such as the chapters of two confessions.
    void matchUnaltered()
    {
        const auto placesOf = [](const Tree& tree) {
            Places found;
            for (int i = 0; i < tree.root(); ++i)
                if (!tree.sections[i].isVerse && tree.sections[i].words != noWords) // verses keep their order
                    found.push_back(i);
            return found;
        };
        Pairs pairs = pairAlone(placesOf(m_first), placesOf(m_second),
                                [](const Section& section) { return std::pair(section.subject, section.words); });
        // Where a text has been altered, another one may have its old words.
        std::erase_if(pairs, [this](const auto& pair) {
            const auto [a, b] = pair;
            return !isBelowTheSame(a, b) &&
                   (hasLikeBelowTheSame(m_first, a, m_second) || hasLikeBelowTheSame(m_second, b, m_first));
        });
        matchFree(pairs);
        matchUnalteredParts();
    }

    /// Below its heading, a text that stands there once only is the same, whatever it is called. Headings such as
    /// "Evening Prayer" are told apart by those above them.
    void matchUnalteredParts()
    {
        using Mark = std::pair<std::uint32_t, Outline::Likeness>; // of the heading's title, or of all above the text
        const auto marksOf = [](const Tree& tree, bool isByAll) {
            std::vector<std::uint32_t> titles(tree.sections.size() + 1);
            std::vector<bool> areNumbered(titles.size()); // "Lesson 4" may be another one
            std::unordered_map<std::uint32_t, int> owners;
            for (int i = 0; i < tree.root(); ++i) {
                const int heading = tree.above[i];
                titles[i] = tree.sections[i].subject + (isByAll ? titles[heading] * 16777619u : 0);
                areNumbered[i] = tree.sections[i].isNumbered || areNumbered[heading];
                ++owners[titles[i]];
            }
            std::map<Mark, Places> found;
            for (int i = 0; i < tree.root(); ++i) {
                const int heading = tree.above[i];
                const Section& section = tree.sections[i];
                if (heading != tree.root() &&
                    (isByAll ? owners[titles[heading]] == 1 && !areNumbered[heading] : tree.isNamed[heading]) &&
                    !section.isVerse && !section.isHeading && section.words != noWords)
                    found[{titles[heading], section.words}].push_back(i);
            }
            return found;
        };
        for (const bool isByAll : {false, true}) {
            const std::map<Mark, Places> ours = marksOf(m_first, isByAll), theirs = marksOf(m_second, isByAll);
            for (const auto& [mark, places] : ours)
                if (const auto there = theirs.find(mark);
                    there != theirs.end() && places.size() == 1 && there->second.size() == 1)
                    matchFree({{places[0], there->second[0]}});
        }
    }

    /// Of texts nearly alike below one heading, such as a story in three Gospels, the title tells which is which.
    void matchTitled(int first, int second)
    {
        std::unordered_map<std::uint32_t, std::pair<Places, Places>> titles;
        for (const int place : m_first.children[first])
            titles[m_first.sections[place].subject].first.push_back(place);
        for (const int place : m_second.children[second])
            titles[m_second.sections[place].subject].second.push_back(place);
        for (const auto& [ours, theirs] : titles | std::views::values) {
            if (ours.size() != 1 || theirs.size() != 1)
                continue;
            const Section& a = m_first.sections[ours[0]];
            const Section& b = m_second.sections[theirs[0]];
            const int same = countSame(a, b);
            const bool isElsewhere = same + byChance < std::max(m_likest[ours[0]], m_wasLikest[theirs[0]]);
            const bool isNumber = (a.isNumbered || b.isNumbered) && !(a.isHeading && b.isHeading);
            if (a.isVerse || a.words == noWords || isNumber || isElsewhere || same < clearly)
                continue;
            matchFree({{ours[0], theirs[0]}});
            if (m_to[ours[0]] == theirs[0])
                matchTitled(ours[0], theirs[0]);
        }
    }

    /// The books of a Bible, each for itself: they may have changed places. Returns what isn't in any that both have.
    std::pair<Places, Places> matchBooks()
    {
        const auto booksOf = [](const Tree& tree) {
            std::map<std::uint32_t, int> books; // their headings, by titles
            for (int i = 0; i < tree.root(); ++i)
                if (const int top = tree.tops[i]; tree.sections[i].isVerse && top != i)
                    if (const std::uint32_t title = tree.sections[top].subject; tree.subjects.at(title).size() == 1)
                        books[title] = top;
            return books;
        };
        const std::map<std::uint32_t, int> ours = booksOf(m_first), theirs = booksOf(m_second);
        const auto divide = [](const Places& places, const Tree& tree, const auto& others) {
            std::map<std::uint32_t, Places> parts; // 0 for the rest
            for (const int place : places) {
                const int top = tree.tops[place];
                const std::uint32_t title = tree.sections[top].subject;
                parts[top != place && others.contains(title) ? title : 0].push_back(place);
            }
            return parts;
        };
        std::map<std::uint32_t, int> both;
        std::ranges::copy_if(ours, std::inserter(both, both.end()),
                             [&theirs](const auto& book) { return theirs.contains(book.first); });
        std::map<std::uint32_t, Places> first = divide(restOf(m_to, m_first), m_first, both);
        std::map<std::uint32_t, Places> second = divide(restOf(m_from, m_second), m_second, both);
        for (const auto& [title, heading] : both) {
            matchInOrder(first[title], second[title]);
            matchFree({{heading, theirs.at(title)}});
        }
        std::erase_if(first[0], [this](int place) { return m_to[place] != none; });
        std::erase_if(second[0], [this](int place) { return m_from[place] != none; });
        return {first[0], second[0]};
    }

    /// Divides large books where they are surely the same.
    void matchInOrder(const Places& first, const Places& second)
    {
        if (first.size() * second.size() <= most)
            return matchBest(first, second);
        Pairs same = pairAlone(first, second, &Section::words);
        // A chapter may have its old words in few bytes, and begin elsewhere.
        std::erase_if(same, [this](const auto& pair) {
            const Section& section = m_first.sections[pair.first];
            return section.isVerse && section.isHeading;
        });
        Pairs unaltered = same;
        std::erase_if(unaltered, [this](const auto& pair) {
            return m_first.sections[pair.first].subject != m_second.sections[pair.second].subject;
        });
        Pairs fixed = longestRow(unaltered.empty() ? same : unaltered);
        if (fixed.empty())
            fixed = longestRow(pairAlone(first, second, &Section::subject));
        if (fixed.empty())
            return;
        auto a = first.begin();
        auto b = second.begin();
        for (const auto& [fixedA, fixedB] : fixed) {
            const auto endA = std::ranges::find(a, first.end(), fixedA);
            const auto endB = std::ranges::find(b, second.end(), fixedB);
            match(fixedA, fixedB);
            matchInOrder({a, endA}, {b, endB});
            a = endA + 1;
            b = endB + 1;
        }
        matchInOrder({a, first.end()}, {b, second.end()});
    }

    /// Those pairs in order for which most speaks altogether.
    void matchBest(const Places& first, const Places& second)
    {
        enum Step : std::uint8_t { pair, passFirst, passSecond };
        std::vector<Step> steps(first.size() * second.size());
        std::vector<int> row(second.size() + 1); // what speaks for the best pairs from here on
        std::vector<int> next(second.size() + 1);
        for (std::size_t i = first.size(); i-- > 0;) {
            std::swap(row, next);
            for (std::size_t j = second.size(); j-- > 0;) {
                const int weight = weigh(first[i], second[j]);
                const int paired = weight ? weight + inOrder * areTogether(first[i], second[j]) + next[j + 1] : 0;
                row[j] = std::max({paired, next[j], row[j + 1]});
                steps[i * second.size() + j] = weight && row[j] == paired ? pair
                                               : row[j] == next[j]        ? passFirst
                                                                          : passSecond;
            }
        }
        for (std::size_t i = 0, j = 0; i < first.size() && j < second.size();) {
            const Step step = steps[i * second.size() + j];
            if (step == pair)
                match(first[i], second[j]);
            i += step != passSecond;
            j += step != passFirst;
        }
    }

    /// Parts may have changed places.
    void matchMoved()
    {
        const Places first = restOf(m_to, m_first);
        const Places second = restOf(m_from, m_second);
        matchFree(pairAlone(first, second, &Section::words));
        if (first.size() * second.size() > most)
            return;
        // Several names may have one meaning: they are told apart by their order, if none is missing.
        const auto countWords = [](const Places& places, const Tree& tree, const Outline::Likeness& words) {
            return std::ranges::count(places, words, [&tree](int place) { return tree.sections[place].words; });
        };
        const auto isAnybodys = [&](int a, int b) {
            const Section& one = m_first.sections[a];
            const Section& other = m_second.sections[b];
            return one.subject != other.subject && (m_first.isRepeated[a] || m_second.isRepeated[b]) &&
                   countWords(first, m_first, one.words) != countWords(second, m_second, other.words);
        };
        std::vector<std::tuple<int, int, int>> alike; // the most alike first
        for (const int a : first)
            for (const int b : second)
                if (const int same = countSame(m_first.sections[a], m_second.sections[b]);
                    (same >= surely || areCounterparts(a, b)) && !isAnybodys(a, b) && isSameForm(a, b) &&
                    !isOnlyPart(m_first.sections[a], m_second, b) && !isOnlyPart(m_second.sections[b], m_first, a))
                    alike.emplace_back(-same, a, b);
        std::ranges::sort(alike);
        Pairs pairs;
        for (const auto& [same, a, b] : alike)
            pairs.emplace_back(a, b);
        matchFree(pairs);
    }

    /// Articles may have been written anew, and stand elsewhere.
    void matchNamed()
    {
        Pairs named = pairAlone(restOf(m_to, m_first), restOf(m_from, m_second), &Section::subject);
        std::erase_if(named, [this](const auto& pair) {
            return !m_first.sections[pair.first].isVerse &&
                   !(m_first.isNamed[pair.first] && m_second.isNamed[pair.second]);
        });
        matchFree(named);
    }

    void matchFree(const Pairs& pairs)
    {
        for (const auto& [a, b] : pairs)
            if (m_to[a] == none && m_from[b] == none)
                match(a, b);
    }

    /// Where a heading has the parts of the one below it, and all else below it is gone, it is still itself.
    void matchRaised()
    {
        for (int lower = 0; lower < m_first.root(); ++lower) {
            const int heading = m_first.above[lower], there = m_to[lower];
            if (heading == m_first.root() || there == none || m_to[heading] != none || m_first.isNamed[lower])
                continue;
            const Section& a = m_first.sections[lower];
            const Section& b = m_second.sections[there];
            const Places& beside = m_first.children[heading];
            const auto isGone = [&](int part) {
                return part == lower || m_to[part] == none || m_second.above[m_to[part]] == there;
            };
            if (a.isHeading && b.isHeading && !a.isVerse && a.subject != b.subject && beside.size() > 1 &&
                std::ranges::all_of(beside, isGone) && b.level == m_first.sections[heading].level &&
                countSame(m_first.sections[heading], b) >= clearly) {
                m_to[lower] = none;
                match(heading, there);
            }
        }
    }

    /// What is below one heading in both, between the same neighbours, is the same by less than its words.
    void matchParts()
    {
        matchChildren(m_first.root(), m_second.root());
        for (int i = 0; i < m_first.root(); ++i)
            if (m_to[i] != none)
                matchChildren(i, m_to[i]);
    }

    void matchChildren(int first, int second)
    {
        const Places& ours = m_first.children[first];
        const Places& theirs = m_second.children[second];
        const auto unaltered = std::ranges::count_if(ours, [this](int i) {
            return m_to[i] != none && countSame(m_first.sections[i], m_second.sections[m_to[i]]) >= nearlyAll;
        });
        // Where some chapters are unaltered, the book wasn't translated anew. Below them, all epistles may have been.
        const int share = first == m_first.root() ? 6 : 2;
        m_areOthersUnaltered = share * unaltered >= std::ssize(ours);
        const auto done = qScopeGuard([this] { m_areOthersUnaltered = false; });
        for (auto start = ours.begin(); start != ours.end();) {
            const auto isMatched = [this](int i) { return m_to[i] != none; };
            const auto end = std::find_if(start, ours.end(), isMatched);
            if (start != end)
                matchInOrder({start, end}, findFree(theirs, start == ours.begin() ? none : m_to[start[-1]],
                                                    end == ours.end() ? none : m_to[*end]));
            start = end == ours.end() ? end : end + 1;
        }
        if (first == m_first.root())
            return;
        // In one sermon, the prayer may stand before the text or behind it.
        Places lost = ours, free = theirs;
        std::erase_if(lost, [this](int i) { return m_to[i] != none || m_first.sections[i].isNumbered; });
        std::erase_if(free, [this](int i) { return m_from[i] != none; });
        matchFree(pairAlone(lost, free, &Section::subject));
    }

    /// Those behind the one, else those before the other, up to the next that has its place.
    Places findFree(const Places& places, int before, int behind) const
    {
        const auto isTaken = [this](int i) { return m_from[i] != none; };
        const auto start = std::ranges::find(places, before);
        if (start != places.end())
            return {start + 1, std::find_if(start + 1, places.end(), isTaken)};
        const auto end = std::ranges::find(places, behind);
        const auto last = std::find_if(std::make_reverse_iterator(end), places.rend(), isTaken);
        return {last.base(), end};
    }

    /// The section in which a lost one has been joined with those above or beside it.
    int findWhole(int lost) const
    {
        if (const int heading = m_first.above[lost]; heading != m_first.root() && m_to[heading] != none) {
            const Section& now = m_second.sections[m_to[heading]];
            const int same = countSame(m_first.sections[heading], now);
            if (now.isHeading ? same >= butForAWord && isInOwnText(lost, heading) : same >= surely)
                return m_to[heading];
        }
        if (const int whole = findWholeOfParts(lost); whole != none)
            return whole;
        const Places& beside = m_first.children[m_first.parents[lost]];
        const auto isMatched = [this](int i) { return m_to[i] != none; };
        const auto lastBefore = [&](Places::const_iterator place) {
            return std::find_if(std::make_reverse_iterator(place), beside.rend(), isMatched).base();
        };
        const auto place = std::ranges::lower_bound(beside, lost);
        const auto last = lastBefore(place); // behind it
        const auto next = std::find_if(place, beside.end(), isMatched);
        if (last != beside.begin() && isIn(lost, {lastBefore(last - 1), next}, m_to[last[-1]]))
            return m_to[last[-1]];
        if (next != beside.end() && isIn(lost, {last, std::find_if(next + 1, beside.end(), isMatched)}, m_to[*next]))
            return m_to[*next];
        return none;
    }

    /// Whether all parts of a heading stand in its own text now, above the new parts that this has, and the lost one,
    /// too.
    bool isInOwnText(int lost, int heading) const
    {
        const int now = m_to[heading];
        if (std::ranges::any_of(m_first.children[heading], [this](int part) { return m_to[part] != none; }))
            return false;
        const Outline::Likeness& words = m_second.sections[now].words;
        for (int i = 0; i < bytes; ++i) {
            const auto has = [&](int part) { return m_second.sections[part].words[i] == words[i]; };
            if (m_first.sections[lost].words[i] == words[i] && m_first.sections[heading].words[i] == words[i] &&
                std::ranges::none_of(m_second.children[now], has))
                return true;
        }
        return false;
    }

    /// Where what stood below a heading is one section now.
    int findWholeOfParts(int heading) const
    {
        const Places& parts = m_first.children[heading];
        int whole = none;
        std::size_t found = 0;
        for (const int part : parts) {
            const int there = m_to[part] != none ? m_to[part] : findWhole(part);
            if (there != none && found++ > 0 && there != whole)
                return none;
            whole = there != none ? there : whole;
        }
        return 2 * found >= parts.size() ? whole : none;
    }

    /// Whether these sections together have the words of the whole, and the lost one some of them, or those on both
    /// sides of it.
    bool isIn(int lost, const Places& parts, int whole) const
    {
        if (m_second.sections[whole].isHeading) // its words are those of its parts
            return false;
        const Outline::Likeness& words = m_second.sections[whole].words;
        int known = 0, before = 0, own = 0, behind = 0;
        for (int i = 0; i < bytes; ++i) {
            const auto has = [&](int part) { return m_first.sections[part].words[i] == words[i]; };
            const auto owner = std::ranges::find_if(parts, has);
            if (owner == parts.end())
                continue;
            ++known;
            if (std::none_of(owner + 1, parts.end(), has))
                ++(*owner < lost ? before : *owner == lost ? own : behind);
        }
        const int around = std::min(before, behind);
        return known >= nearlyAll && (own > 1 || around > byChance || (own > 0 && around > 0));
    }

    void match(int first, int second)
    {
        m_to[first] = second;
        m_from[second] = first;
    }

    std::array<std::array<int, 256>, bytes> m_weights{}; ///< of each byte of a likeness, from 1 to 4
    const Tree m_first;
    const Tree m_second;
    std::vector<int> m_to;   ///< for each of the first, its place in the second
    std::vector<int> m_from; ///< and the other way round
    // For each section, how many bytes are the same in the one that is most alike; 0 when none surely is.
    std::vector<int> m_likest;
    std::vector<int> m_wasLikest;
    std::vector<std::pair<int, int>> m_counterparts; ///< the same among the parts of the same heading, and which it is
    std::vector<std::pair<int, int>> m_formerCounterparts;
    bool m_isByPlace = false;
    bool m_areTextsKept = false;
    /// Enough parts beside it: then one without its words is another text in its place. Else all were written anew.
    bool m_areOthersUnaltered = false;
};

/// As earlier versions of the program kept it.
Outline makeOld(Outline outline)
{
    outline.isOld = true;
    for (Section& section : outline.sections) {
        section.words = section.accented;
        section.level = section.isUntitled ? 0 : section.level;
        section.isHeading = section.wasHeading;
        section.isProse = section.isUntitled = section.wasHeading = false;
    }
    return outline;
}

} // namespace

std::optional<std::int32_t> SameSections::find(std::int32_t key) const
{
    if (const auto whole = joined.find(key); whole != joined.end())
        return whole->second;
    const auto behind = same.upper_bound(key);
    return behind == same.begin() ? std::nullopt : std::optional(std::prev(behind)->second);
}

bool areAlike(const Outline::Section& first, const Outline::Section& second)
{
    return std::max(countSame(first, second), countSame(first.accented, second.accented)) >= clearly;
}

bool isAnotherBook(const Outline& first, const Outline& second, const SameSections& found)
{
    const bool isTitled = first.title && second.title && first.title != second.title;
    if (!isTitled || std::ranges::any_of(first.sections, &Section::isVerse))
        return false;
    std::unordered_map<std::int32_t, const Section*> present;
    for (const Section& section : second.sections)
        present[section.key] = &section;
    const auto isKept = [&](const Section& section) {
        const auto place = found.same.find(section.key);
        return place == found.same.end() ? found.joined.contains(section.key)
                                         : areAlike(section, *present.at(place->second));
    };
    const auto kept = std::ranges::count_if(first.sections, isKept);
    return 2 * kept < std::ssize(first.sections) && 2 * kept < std::ssize(second.sections);
}

SameSections findSections(const Outline& first, const Outline& second)
{
    if (first.isOld != second.isOld)
        return first.isOld ? findSections(first, makeOld(second)) : findSections(makeOld(first), second);
    if (first.sections != second.sections)
        return Comparison(first, second).compare();
    SameSections found; // the file was copied anew
    for (const Outline::Section& section : first.sections)
        found.same[section.key] = section.key;
    return found;
}

} // namespace lm
