/*
 * Runs a search over several books and holds what was found in each. searchBooks parses the query
 * once, calls the given search for each distinct book, turns exceptions into an error or a
 * question, and sorts the outcome. Each cSearchCommon then lets a reader step through the matching
 * sections and mark words on a page. sectionsOf and bibleText give the sets of sections to which a
 * search can be limited.
 */
#include "lmfind/SearchCommon.h"

#include "base/SafeFile.h"

#include <set>

cSearchCommon::cSearchCommon(cDodiBook book, lm::find::Found found)
    : m_book(std::move(book))
    , m_found(std::move(found))
{
}

std::optional<int> cSearchCommon::LastMatch() const
{
    const std::vector<int>& keys = GetSections().keys();
    return keys.empty() ? std::nullopt : std::optional(keys.back());
}

// The key needn't be a match itself. With matches 3 and 7, 3 leads to 7, 5 leads to 7, and 7 to
// nothing. FirstMatch relies on this by starting from -1.
std::optional<int> cSearchCommon::NextMatch(int key) const
{
    const std::vector<int>& keys = GetSections().keys();
    const auto next = std::ranges::upper_bound(keys, key);
    return next == keys.end() ? std::nullopt : std::optional(*next);
}

// The counterpart: with matches 3 and 7, 7 and 5 both lead to 3, and 3 to nothing.
std::optional<int> cSearchCommon::PreviousMatch(int key) const
{
    const std::vector<int>& keys = GetSections().keys();
    const auto next = std::ranges::lower_bound(keys, key);
    return next == keys.begin() ? std::nullopt : std::optional(*std::prev(next));
}

std::vector<int> cSearchCommon::GetWordPositions(int key) const
{
    // Places may be kept for a section that isn't among the matches; these are not given out.
    const auto places = m_found.words.find(key);
    return places == m_found.words.end() || !IsMatch(key) ? std::vector<int>() : places->second;
}

void cSearchCommon::HighlightMatches(int key, CRtfDoc& page) const
{
    // The page counts its sections from the first of its block, so key 25 in a block that starts
    // at 20 is section 5.
    if (const auto section = m_book.GetEntry(key))
        page.MarkWords(key - section->firstOfBlock, GetWordPositions(key));
}

namespace lm::find
{

namespace
{

QString identityOf(const cDodiBook& book)
{
    QStringList numbers;
    for (const char* name : {"PublisherID", "BookID", "EditionID", "Title"})
        numbers += book.GetHeaderControlWordData(name);
    return numbers.join(u'\n');
}

/// The verse itself, or where this book counts it.
std::optional<int> findSection(const cDodiBook& book, const cBibleReference& verse)
{
    // The book's own counting goes first; an alias is tried only when the verse is lacking there.
    if (const auto key = book.GetVSyncKey(verse.book, verse.chapter, verse.verse))
        return key;
    for (const cBibleReference& alias : BibleData::ofProgram().verses.GetListOfAliases(verse))
        if (const auto key = book.GetVSyncKey(alias.book, alias.chapter, alias.verse))
            return key;
    return {};
}

} // namespace

Results searchBooks(const std::vector<cDodiBook>& books, const cLanguageString& query,
                    const std::function<Found(const cDodiBook&, const Expression&)>& search, const AskAboutBook& ask)
{
    const Query parsed = parseQuery(query);
    Results results{parsed.error, {}};
    std::set<QString> seen;
    bool hasAsked = false;
    for (std::size_t i = 0; i < books.size() && results.error == QueryError::None; ++i) {
        // Of books that agree in all four header values, only the first is searched.
        if (!seen.insert(identityOf(books[i])).second)
            continue;
        try {
            results.books.emplace_back(books[i], search(books[i], parsed.expression));
        } catch (const RefusedTerm&) {
            // The loop condition ends the search after this.
            results.error = QueryError::Refused;
        } catch (const FileError& problem) {
            const bool isLast = i + 1 == books.size();
            // Asks at most once. After a yes, or with no one to ask, further books that fail are
            // left out silently; a no ends the search but keeps what was found.
            if (!isLast && !std::exchange(hasAsked, true) && ask && !ask(books[i], QString::fromUtf8(problem.what())))
                break;
        }
    }
    std::ranges::stable_sort(results.books, [](const cSearchCommon& a, const cSearchCommon& b) {
        return a.GetMatchCount() != b.GetMatchCount() ? a.GetMatchCount() > b.GetMatchCount()
                                                      : a.GetBookName() < b.GetBookName();
    });
    return results;
}

std::optional<KeySet> sectionsOf(const cDodiBook& book, const std::vector<Range>& passages)
{
    // No value means that passages set no limit. An empty set is different: the book goes by
    // verses but has none of these, and nothing is allowed.
    if (passages.empty() || book.GetHeaderControlWordData("SyncType").compare("verse", Qt::CaseInsensitive) != 0)
        return {};
    KeySet all;
    for (const Range& passage : passages) {
        // What the book lacks at an end is made up for by the next verse that it has.
        std::vector<int> found;
        std::optional<cBibleReference> verse = passage.start;
        for (; verse && found.empty(); verse = passage.GetNextVerse(*verse))
            if (const auto key = findSection(book, *verse))
                found.push_back(*key);
        if (found.empty())
            continue;
        std::optional<int> end = findSection(book, passage.end);
        // Goes on behind the first verse found. If the passage is 1 to 5 and the book lacks 1 and
        // 5, this gathers 2, 3 and 4, and the largest key becomes the end.
        for (; verse && !end; verse = passage.GetNextVerse(*verse))
            if (const auto key = findSection(book, *verse))
                found.push_back(*key);
        if (end)
            found.push_back(*end);
        // Aliases can lie out of order, so the ends are the smallest and largest key, not the
        // first and last found.
        const auto [first, last] = std::ranges::minmax(found);
        std::vector<int> keys;
        // Runs to the end of the last verse's unit, which takes in the sections behind it that
        // have no verse of their own.
        for (int key = first; key <= Units(book, Units::Kind::Verse).of(last).last; ++key)
            keys.push_back(key);
        all = all.combined(KeySet::Operator::Or, KeySet(std::move(keys)));
    }
    return all;
}

KeySet bibleText(const cDodiBook& book)
{
    std::vector<int> keys;
    for (int key = 0; key < book.GetSectionCount(); ++key)
        keys.push_back(key);
    return KeySet(std::move(keys)).combined(KeySet::Operator::AndNot, KeySet(book.GetNonBibleSections()));
}

} // namespace lm::find
