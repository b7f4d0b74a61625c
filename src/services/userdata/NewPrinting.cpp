#include "userdata/NewPrinting.h"

#include "books/Book.h"
#include "books/Subjects.h"
#include "userdata/AnnotationStore.h"
#include "words/HtmlWords.h"

#include <QRegularExpression>

#include <map>
#include <ranges>
#include <set>
#include <unordered_map>

using Mark = CLMAnnotationStore::Mark;

namespace lm
{

namespace
{

/// The words of a page. A place among them is known by the word there and those beside it.
class PageWords
{
public:
    static constexpr std::int32_t reach = 4; ///< how many words on either side

    struct Section {
        std::string anchor;
        std::int32_t word; ///< its first one
    };

    explicit PageWords(const CLMMemBufPtr& page)
        : PageWords(page ? readable(page->bytes()) : QString())
    {
    }
    explicit PageWords(const std::string& text)
        : PageWords(QString::fromStdString(text).toHtmlEscaped())
    {
    }

    /// In the order of the page.
    const std::vector<Section>& sections() const { return m_sections; }

    std::string around(std::int32_t word) const
    {
        QStringList words;
        for (std::int32_t i = word - reach; i <= word + reach; ++i)
            words += at(i);
        return words.join(u' ').toStdString();
    }

    const QStringList& words() const { return m_words; }
    WordRange all() const { return {1, std::int32_t(m_words.size())}; }

    /// Where most of these words stand, nearest to the old place; -1 when no place has more than half of them.
    std::int32_t find(const QString& around, std::int32_t old, WordRange within) const
    {
        const QStringList words = around.split(u' ');
        const qsizetype count = words.size() - words.count(QString());
        std::tuple best{count / 2, 0, -1};
        for (std::int32_t word = within.first; word <= std::min(within.last, all().last); ++word) {
            qsizetype same = 0;
            for (std::int32_t i = 0; i < words.size(); ++i)
                same += !words[i].isEmpty() && words[i] == at(word - reach + i);
            if (same > count / 2)
                best = std::max(best, std::tuple(same, -std::abs(word - old), word));
        }
        return std::get<2>(best);
    }

private:
    static QString readable(const QByteArray& page)
    {
        const qsizetype end = page.indexOf("<p class='damage'>");
        return QString::fromUtf8(end < 0 ? page : page.first(end));
    }

    explicit PageWords(const QString& page)
        : m_words(countedWords(page))
    {
        static const QRegularExpression anchor("<a name=(?:'SyncTree' id=)?['\"]([^'\"]+)['\"]>");
        qsizetype end = 0;
        qsizetype words = 0;
        for (const QRegularExpressionMatch& found : anchor.globalMatch(page)) {
            words += countedWords(QStringView(page).sliced(end, found.capturedStart() - end)).size();
            end = found.capturedStart();
            m_sections.push_back({found.captured(1).toStdString(), std::int32_t(words + 1)});
        }
    }

    QString at(std::int32_t word) const { return m_words.value(word - 1); }

    QStringList m_words;
    std::vector<Section> m_sections;
};

class Printing
{
public:
    explicit Printing(const CLMBook& book)
        : m_book(book)
        , m_structure(book.GetStructure())
    {
    }

    /// Keeps in mind what the mark stands at.
    void describe(Mark& mark)
    {
        if (!mark.isPlaced)
            describePlace(mark);
        const bool isNote = mark.kind == Mark::Kind::Note;
        mark.firstWords = firstWordsOf(isNote ? mark.section : sectionAt(mark.section, mark.words.first));
    }

    void find(Mark& mark)
    {
        const std::int32_t old = mark.section;
        mark.section = findSection(mark);
        if (mark.kind == Mark::Kind::Note) {
            const Place place = findWords(mark, mark.section, old);
            if (old < 0 && place.section == mark.section && place.here <= mostOfOthers) {
                m_returning.push_back(&mark);
                return;
            }
            m_notes.push_back({&mark, place});
            if (old < 0)
                m_entered.insert(mark.section);
            return;
        }
        const QStringList around = QString::fromStdString(mark.around).split(u'\n');
        const std::string verse = around.value(2).toStdString(); // older ones don't tell it
        bool isMoved = false;
        if (!verse.empty()) {
            const std::int32_t found = sections().find(verse, old).value_or(-1);
            mark.section = findWords(mark, found, old).section;
            isMoved = mark.section != found;
        }
        if (mark.section < 0)
            return;
        const PageWords& words = page(mark.section);
        // Other verses may have the same words.
        const WordRange there = verse.empty() ? words.all() : wordsOf(mark.section);
        mark.section = m_structure->GetPageRange(mark.section).first;
        const std::int32_t length = mark.words.last - mark.words.first;
        const std::int32_t first = words.find(around.value(0), mark.words.first, there);
        const std::int32_t last =
            words.find(around.value(1), first + length, {first, first + 2 * length + PageWords::reach});
        if (first > 0 && last > 0)
            mark.words = {first, last};
        else if (!verse.empty() && mark.kind == Mark::Kind::Bookmark) // it stays at its verse in whatever words
            mark.words = {there.first, there.first};
        else
            mark.section = -1;
        if (isMoved && mark.section >= 0)
            describe(mark);
    }

    /// Notes follow their words, but not to where others are at home: there they would be joined. From then on they are
    /// known by what they stand at now.
    void moveNotes()
    {
        std::map<std::int32_t, double> homes; // sections with notes, and what share of its words one has there at most
        for (const auto& [note, place] : m_notes)
            if (place.section == note->section)
                homes[place.section] = std::max(homes[place.section], place.here);
        const auto isFree = [&homes](const Place& place) {
            const auto other = homes.find(place.section);
            return other == homes.end() || other->second <= 0.5 ||
                   (other->second <= mostOfOthers && place.there == 1); // they begin alike
        };
        std::set<std::int32_t> moved;
        for (const auto& [note, place] : m_notes)
            if (place.section != note->section && isFree(place)) {
                homes[place.section] = place.there;
                m_entered.insert(place.section);
                moved.insert(note->id);
                note->section = place.section;
                describe(*note);
            }
        for (const auto& [note, place] : m_notes)
            if (m_entered.contains(note->section) && !moved.contains(note->id) && place.here <= mostOfOthers &&
                place.here < homes[note->section])
                note->section = -1; // only its number or title is there
        for (Mark* const note : m_returning)
            if (!homes.try_emplace(note->section, 0).second)
                note->section = -1;
    }

private:
    void describePlace(Mark& mark)
    {
        mark.subject = placeOf(mark.section);
        if (mark.kind == Mark::Kind::Note)
            return;
        const PageWords& words = page(mark.section);
        if (mark.words.last <= words.all().last) {
            mark.around = words.around(mark.words.first) + '\n' + words.around(mark.words.last) + '\n' +
                          placeOf(sectionAt(mark.section, mark.words.first));
            return;
        }
        // Another file was copied over this one, and the reader marked the page that he still saw.
        const PageWords own(mark.text);
        const std::int32_t verse = QString::fromStdString(mark.around).toInt();
        mark.around =
            own.around(1) + '\n' + own.around(own.all().last) + '\n' + (verse ? placeOf(verse) : std::string());
    }

    std::string placeOf(std::int32_t key)
    {
        // A Bible has many verses, and only the title above one may have the same address.
        const std::string subject = subjectOf(*m_structure, key);
        const auto [first, last] = m_structure->GetPageRange(key);
        const bool isAlone = m_book.GetInformation()->GetCategory() == ebcBibles &&
                             m_structure->GetReference(key)->GetKind() == CLMBookReference::Kind::Verses &&
                             (key == first || subjectOf(*m_structure, key - 1) != subject) &&
                             (key == last || subjectOf(*m_structure, key + 1) != subject);
        return isAlone ? subject : sections().placeOf(key);
    }

    /// Several may be about the same: then the one that has moved as far as those before it.
    std::int32_t findSection(const Mark& mark)
    {
        const std::int32_t found = sections().find(mark.subject, mark.section + m_shift).value_or(-1);
        if (mark.section >= 0 && sections().isAlone(mark.subject))
            m_shift = found - mark.section;
        return found;
    }

    struct Beginning {
        qsizetype word; ///< the first one behind the title
        std::int32_t section;
        qsizetype end = 0; ///< behind its last word
    };
    /// A page and those beside it, as one text.
    struct Surroundings {
        std::int32_t page = -1;
        QStringList words;
        std::vector<Beginning> sections;
    };

    /// Those that have words of their own.
    const std::vector<Beginning>& beginningsOn(std::int32_t first)
    {
        const auto [known, isNew] = m_beginnings.try_emplace(first);
        if (!isNew)
            return known->second;
        const PageWords& text = page(first);
        std::vector<Beginning> sections{{0, first}};
        for (const PageWords::Section& section : text.sections())
            if (const auto key = m_structure->ParseAnchor(section.anchor, first);
                key && *key != sections.back().section)
                sections.push_back({section.word - 1, *key});
        for (std::size_t i = 0; i < sections.size(); ++i) {
            const qsizetype end = i + 1 < sections.size() ? sections[i + 1].word : text.words().size();
            const QStringList title = countedWords(m_structure->GetTitle(sections[i].section).toHtmlEscaped());
            qsizetype word = sections[i].word;
            while (word < end && title.contains(text.words()[word]))
                ++word;
            if (word < end)
                known->second.push_back({word, sections[i].section, end});
        }
        return known->second;
    }

    /// So far away a new edition may have the section. Chapters of a Bible only begin some verses earlier or later.
    const Surroundings& around(std::int32_t section)
    {
        const std::int32_t middle = m_structure->GetPageRange(section).first;
        if (m_around.page == middle)
            return m_around;
        m_around = {.page = middle};
        const int reach = m_book.GetInformation()->GetCategory() == ebcBibles ? 1 : 20;
        int pages = reach + 1;
        std::int32_t first = middle;
        for (std::int32_t key = 0; pages <= 2 * reach && (key = m_structure->FindPreviousPageKey(first)) >= 0; ++pages)
            first = m_structure->GetPageRange(key).first;
        for (std::int32_t key = first; pages > 0 && key >= 0; key = m_structure->FindNextPageKey(key), --pages) {
            const qsizetype before = m_around.words.size();
            for (const Beginning& beginning : beginningsOn(key))
                m_around.sections.push_back({before + beginning.word, beginning.section, before + beginning.end});
            m_around.words += page(key).words();
        }
        return m_around;
    }

    /// How many of the words stand there, each in its place.
    static qsizetype countAt(const QStringList& text, qsizetype start, const QStringList& words)
    {
        const qsizetype count = std::min(words.size(), text.size() - start);
        qsizetype same = 0;
        for (qsizetype i = 0; i < count && 2 * (same + count - i) > words.size(); ++i)
            same += words[i] == text[start + i];
        return same;
    }

    /// How large a share of the words the section has, wherever in it they stand; up to a half by chance. Alone it is
    /// ready much sooner than its page.
    double shareIn(std::int32_t section, const QStringList& words) const
    {
        const CLMBookLocation place(m_book.GetInformation()->GetBookId(), section);
        const PageWords own(m_book.GetContent(place, {}));
        qsizetype most = 0;
        for (qsizetype start = 0; start < own.words().size() && most < words.size(); ++start)
            most = std::max(most, countAt(own.words(), start, words));
        return double(most) / double(words.size());
    }

    /// How many of the words each section has that begins where most of them are, or beside it: the first ones may have
    /// changed. What has become the end of another section has no place of its own. The first `own` words are the
    /// section's: those behind it only tell it from others, and are still there when it was left out.
    static std::map<std::int32_t, qsizetype> countWords(const QStringList& words, qsizetype own,
                                                        const Surroundings& text)
    {
        const QStringList ownWords = words.first(own);
        std::map<std::int32_t, qsizetype> found;
        for (qsizetype start = 0; start < text.words.size(); ++start) {
            const qsizetype same = countAt(text.words, start, words);
            if (2 * same <= words.size() || 2 * countAt(text.words, start, ownWords) <= own)
                continue;
            const auto next = std::ranges::upper_bound(text.sections, start + own / 2, {}, &Beginning::word);
            if (next == text.sections.begin() || std::abs(std::prev(next)->word - start) > PageWords::reach)
                continue;
            qsizetype& most = found[std::prev(next)->section];
            most = std::max(most, same);
        }
        return found;
    }

    /// As many as tell the section from those around it, which may begin alike. Where its own aren't enough, those of
    /// the next ones follow in a second line.
    std::string firstWordsOf(std::int32_t section)
    {
        const Surroundings& text = around(section);
        const auto place = std::ranges::find(text.sections, section, &Beginning::section);
        if (place == text.sections.end())
            return "-";
        const qsizetype length = place->end - place->word;
        for (const qsizetype most : {length, text.words.size()})
            for (const qsizetype count : {16, 32, 64}) {
                const QStringList words = text.words.mid(place->word, std::min(count, most));
                if (words.size() < PageWords::reach)
                    continue;
                const qsizetype own = std::min(words.size(), length);
                const std::map<std::int32_t, qsizetype> found = countWords(words, own, text);
                const auto isLikeIt = [&](const auto& other) {
                    return (other.first == section) == (other.second > mostOfOthers * words.size());
                };
                if (found.contains(section) && std::ranges::all_of(found, isLikeIt))
                    return (words.first(own).join(u' ') + u'\n' + words.sliced(own).join(u' ')).toStdString();
            }
        return "-";
    }

    struct Place {
        std::int32_t section;
        double here;      ///< the share of its words where its number or title is; 1 when they don't tell it
        double there = 0; ///< and in this section, when that is another one
    };
    /// Its number or title may be that of another section now. It leaves that one only for its own words, as they were,
    /// and where these are clearly others: a new edition may also have words of its own.
    Place findWords(const Mark& mark, std::int32_t found, std::int32_t old)
    {
        const QStringList lines = QString::fromStdString(mark.firstWords).split(u'\n');
        const QStringList ownWords = lines.first().split(u' ', Qt::SkipEmptyParts);
        const QStringList words = ownWords + lines.value(1).split(u' ', Qt::SkipEmptyParts);
        const double here = words.size() < PageWords::reach     ? 1
                            : found >= 0 && !ownWords.isEmpty() ? shareIn(found, ownWords)
                                                                : 0;
        if (here > mostOfOthers)
            return {found, here};
        std::int32_t near = found;
        if (found < 0 && old >= 0) // where it would be if only its title had changed
            for (near = old + m_shift; near > 0 && sections().placeOf(near).empty();)
                --near;
        if (near < 0)
            return {found, here};
        std::map<std::int32_t, qsizetype> places = countWords(words, ownWords.size(), around(near));
        places.erase(found);
        const double least = found < 0 ? nearlyAll : mostOfOthers; // it may have been left out
        const auto best = std::ranges::max_element(places, {}, &std::pair<const std::int32_t, qsizetype>::second);
        const bool isThere = best != places.end() &&
                             best->second > std::max(least, here + clearlyMore) * words.size() &&
                             std::ranges::count(places | std::views::values, best->second) == 1;
        return isThere ? Place{best->first, here, double(best->second) / double(words.size())} : Place{found, here};
    }

    /// Those of its page, where a section has none of its own.
    WordRange wordsOf(std::int32_t key)
    {
        WordRange found = page(key).all();
        for (const PageWords::Section& section : page(key).sections()) {
            const std::optional<std::int32_t> other = m_structure->ParseAnchor(section.anchor, key);
            if (other == key)
                found.first = section.word;
            else if (other && *other > key)
                return {found.first, section.word - 1};
        }
        return found;
    }

    std::int32_t sectionAt(std::int32_t key, std::int32_t word)
    {
        std::int32_t found = key;
        for (const PageWords::Section& section : page(key).sections()) {
            if (section.word <= word)
                found = m_structure->ParseAnchor(section.anchor, key).value_or(found);
        }
        return found;
    }

    const Sections& sections()
    {
        if (!m_sections)
            m_sections.emplace(*m_structure);
        return *m_sections;
    }

    const PageWords& page(std::int32_t section)
    {
        section = m_structure->GetPageRange(section).first;
        const auto known = m_pages.find(section);
        if (known != m_pages.end())
            return known->second;
        const CLMBookLocation place(m_book.GetInformation()->GetBookId(), section);
        return m_pages.emplace(section, m_book.GetContent(place, {.wholePage = true})).first->second;
    }

    // Shares of the words that tell a section from those around it.
    static constexpr double mostOfOthers = 0.75; ///< others have no more of them
    static constexpr double nearlyAll = 0.85;    ///< so many are those of a section whose title is gone
    static constexpr double clearlyMore = 0.25;  ///< than where the mark is by its title or number

    const CLMBook& m_book;
    const std::shared_ptr<CLMBookStructure> m_structure;
    std::optional<Sections> m_sections;
    std::unordered_map<std::int32_t, PageWords> m_pages;
    std::unordered_map<std::int32_t, std::vector<Beginning>> m_beginnings;
    Surroundings m_around;
    std::vector<std::pair<Mark*, Place>> m_notes;
    std::vector<Mark*> m_returning;   ///< notes that had no place, and of which only the number or title is there again
    std::set<std::int32_t> m_entered; ///< sections to which notes come from others, or from nowhere
    std::int32_t m_shift = 0;
};

} // namespace

bool followNewPrinting(CLMAnnotationStore& store, const CLMBook& book, const std::string& name)
{
    const auto information = book.GetInformation();
    // What the reader writes himself keeps its keys, whatever he makes of a section.
    if (information->GetCategory() == ebcUserBooks || information->GetCategory() == ebcParallelBooks)
        return false;
    constexpr std::ptrdiff_t atOnce = 20;
    std::vector<Mark> marks = store.GetMarksOfOtherPrintings(information->GetBookId(), name);
    const auto older = std::ranges::stable_partition(marks, std::not_fn(&Mark::isPlaced));
    const bool areOthersWaiting = std::ssize(older) > atOnce;
    if (areOthersWaiting)
        marks.erase(older.begin() + atOnce, marks.end());
    Printing printing(book);
    for (Mark& mark : marks)
        mark.isKnown && !mark.isPlaced ? printing.find(mark) : printing.describe(mark);
    printing.moveNotes();
    return !marks.empty() && store.PlaceMarks(marks, name) && areOthersWaiting;
}

} // namespace lm
