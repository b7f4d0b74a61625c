/*
 * Answers searches in a book: for words, for a passage, and for links that lead to a passage. A
 * word search turns the query into terms, takes runs of words from Candidates and lets Matcher
 * decide which places count, while FindSect says which nodes and books are searched. The two
 * passage searches share findPassages, which tests the nodes' own passages first and the links
 * after. Each search holds its unpacked book until it is done.
 */
#include "volcore/WordSearch.h"

#include "volcore/Candidates.h"
#include "volcore/PassageQuery.h"
#include "volcore/TokenStream.h"

#include <charconv>

namespace lm
{

namespace
{

/// Looks for the terms of a query in one run of words after another.
class Matcher
{
public:
    Matcher(const BookFile& book, const SearchText& text, const QueryTerms& terms, FindFlags flags)
        : m_book(book)
        , m_text(text)
        , m_terms(terms.terms())
        , m_flags(flags)
    {
        const auto isWord = [](const QueryTerms::Row& row) { return row.size() == 1; };
        // One word in each row, and either a single term or any of them wanted: then the places
        // need no check of what stands next to them. Red letters do need a look at each word.
        m_isAnyWord = (m_terms.size() == 1 || flags.testFlag(FindFlag::AnyWord)) &&
                      !flags.testFlag(FindFlag::RedLetters) &&
                      std::ranges::all_of(m_terms, [&](const auto& term) { return std::ranges::all_of(term, isWord); });
    }

    using Places = std::span<const std::uint32_t>;

    /// The words found at places before `end`; none unless the run has all that the query asks for.
    const std::vector<std::uint32_t>& find(Places places, std::uint32_t end)
    {
        m_found.clear();
        if (m_isAnyWord) {
            m_found.assign(places.begin(), places.end());
            return m_found;
        }
        if (m_flags.testFlag(FindFlag::Phrase))
            findPhrases(places, end);
        else
            findWords(places, end);
        // What was found may overlap.
        if (std::ranges::adjacent_find(m_found, std::greater_equal()) != m_found.end())
            std::ranges::sort(m_found);
        // For the phrase "the the" and a run with that word at 7, 8 and 9, the places 7, 8, 8, 9
        // are found, and 7, 8, 9 remain.
        m_found.erase(std::unique(m_found.begin(), m_found.end()), m_found.end());
        return m_found;
    }

private:
    void findWords(Places places, std::uint32_t end)
    {
        m_seen.assign(m_terms.size(), false);
        for (const std::uint32_t place : places) {
            // termAt() stands before the || so that it runs even for a term already seen. It also
            // collects the words; the other way round only the first hit of each term would be
            // kept.
            for (std::size_t i = 0; i < m_seen.size(); ++i)
                m_seen[i] = termAt(m_terms[i], place, end) || m_seen[i];
        }
        if (!m_flags.testFlag(FindFlag::AnyWord) && std::ranges::find(m_seen, false) != m_seen.end())
            m_found.clear();
    }

    void findPhrases(Places places, std::uint32_t end)
    {
        for (const std::uint32_t place : places)
            phraseAt(place, end);
    }

    // These give the place behind what they find at a place, or 0, and add its words to those found.

    std::uint32_t phraseAt(std::uint32_t at, std::uint32_t end)
    {
        // A phrase that breaks off at its third term has already added the words of the first two.
        // Cutting back to this size takes them out again.
        const std::size_t before = m_found.size();
        for (const QueryTerms::Term& term : m_terms) {
            at = termAt(term, at, end);
            if (!at) {
                m_found.resize(before);
                return 0;
            }
        }
        return at;
    }

    std::uint32_t termAt(const QueryTerms::Term& term, std::uint32_t start, std::uint32_t end)
    {
        const std::size_t before = m_found.size();
        // The rows are alternatives, and the first that fits from the start wins. Within a row the
        // search for each word begins behind the one before it, and a 0 ends the row.
        for (const QueryTerms::Row& row : term) {
            std::uint32_t at = start;
            for (auto words = row.begin(); at && words != row.end(); ++words)
                at = wordAt(*words, at, end);
            if (at)
                return at;
            m_found.resize(before);
        }
        return 0;
    }

    std::uint32_t wordAt(const QueryTerms::Words& words, std::uint32_t at, std::uint32_t end)
    {
        // With God at 5, a Strong's number at 6 and created at 7, the search for created begins at
        // 6, passes the number and gives 8. Another word in between would end it. The indexes in
        // words have to be sorted for the binary search.
        for (; at < end; ++at) {
            const SearchText::Word word = m_text.word(at);
            const bool counts = word.isRed() || !m_flags.testFlag(FindFlag::RedLetters);
            if (counts && std::ranges::binary_search(words, word.index())) {
                m_found.push_back(at);
                return at + 1;
            }
            if (partsWords(at))
                return 0;
        }
        return 0;
    }

    /// Strong's numbers stand between the words and don't part them.
    bool partsWords(std::uint32_t word) const
    {
        const WordIndex index = m_text.word(word).index();
        return index != SearchText::Word::gap && m_book.wordKind(index) != TokenKind::StrongsNumber;
    }

    const BookFile& m_book;
    const SearchText& m_text;
    const std::vector<QueryTerms::Term>& m_terms;
    const FindFlags m_flags;
    bool m_isAnyWord; ///< every place is a hit
    std::vector<std::uint32_t> m_found;
    std::vector<bool> m_seen;
};

} // namespace

WordSearch::WordSearch(std::shared_ptr<const BookFile> book)
    : m_book(std::move(book))
{
}

WordSearch::~WordSearch()
{
    // Books are kept by address. If the entry stayed, a later book at the same address would be
    // given the words of this one. m_book is still there, since members go only after this body.
    UnpackedBooks::ofProgram().remove(*m_book);
}

UnpackedBookPtr WordSearch::unpacked() const
{
    UnpackedBooks& books = UnpackedBooks::ofProgram();
    if (auto unpacked = books.find(*m_book))
        return unpacked;
    // Threads that want the same book wait here, so that it is unpacked once and added once.
    const std::lock_guard lock(m_unpacking);
    // Somebody else may have done it meanwhile.
    auto unpacked = books.find(*m_book);
    if (!unpacked) {
        unpacked = std::make_shared<const UnpackedBook>(*m_book);
        books.add(*m_book, unpacked);
    }
    return unpacked;
}

WordSearch::Scope WordSearch::FindSect(FindFlags flags, int startNode) const
{
    const int treeSize = m_book->nodeCount() - m_book->glossaryCount();
    const auto level = [this](int node) { return m_book->node(node).level; };
    // The next node of that level or one above it.
    const auto next = [&](int node, int highest) {
        while (node < treeSize && level(node) > highest)
            ++node;
        return node;
    };

    Scope scope{.end = treeSize};
    // The first flag that applies decides, so NewTestament wins over OldTestament when both are
    // set. Red letters are looked for in books 58 to 84 only.
    if (flags & (FindFlag::NewTestament | FindFlag::RedLetters)) {
        scope.firstBook = 58;
        scope.lastBook = 84;
    } else if (flags & FindFlag::Apocrypha) {
        scope.firstBook = 40;
        scope.lastBook = 57;
    } else if (flags & FindFlag::OldTestament) {
        scope.firstBook = 1;
        scope.lastBook = 39;
    } else if (flags & (FindFlag::ThisChapter | FindFlag::ThisSection)) {
        const int highest = flags & FindFlag::ThisChapter ? 2 : 1;
        scope.first = std::clamp(startNode, 0, std::max(treeSize - 1, 0));
        while (scope.first > 0 && level(scope.first) > highest)
            --scope.first;
        // Take nodes 1 to 7 with levels 1, 2, 3, 3, 2, 3, 1. ThisChapter from node 4 goes back to
        // 2 and ends before 5. From node 1, the book, inside moves on to 3 and the end is 5 again;
        // without that it would be 2, before the first chapter. ThisSection from node 4 covers 1
        // to 6.
        int inside = scope.first + 1;
        // A book stands for its first chapter.
        if (flags & FindFlag::ThisChapter) {
            while (inside < treeSize && level(inside) < 3)
                ++inside;
        }
        scope.end = next(inside, highest);
    }
    return scope;
}

RFindInfo WordSearch::FindWord(const QueryTerms::Query& query, FindFlags flags, int startNode) const
{
    const UnpackedBookPtr unpacked = this->unpacked();
    const SearchText& text = unpacked->text;
    const QueryTerms terms(
        unpacked->dictionary, query,
        {.caseSensitive = flags.testFlag(FindFlag::MatchCase), .diacritics = flags.testFlag(FindFlag::MatchAccents)});
    // A term that the book lacks rules out a hit where all are wanted; with AnyWord the others may
    // still be found.
    if (terms.terms().empty() || (terms.hasUnknown() && !flags.testFlag(FindFlag::AnyWord)))
        return {};

    RFindInfo result;
    Matcher matcher(*m_book, text, terms, flags);
    const bool inTitles = flags.testFlag(FindFlag::Titles);
    const Scope scope = FindSect(flags, startNode);
    int book = 0;
    int next = 0; // the first node whose book isn't known
    for (Candidates candidates(text, terms, flags); candidates.next();) {
        const int node = candidates.node();
        // A node belongs to the book of the last node of level 0 or 1 up to it. next only moves
        // forward, which needs the candidates in ascending order. Without a limit to certain books
        // nothing is looked up, and book 0 passes.
        for (; scope.isPartOfBible() && next <= node; ++next) {
            if (m_book->node(next).level <= 1)
                book = m_book->node(next).sync.book;
        }
        const bool isSearched = inTitles || !text.node(node).hasChildren || flags.testFlag(FindFlag::ParentNodes);
        if (!isSearched || !scope.has(node, book))
            continue;
        const auto& found = matcher.find(candidates.places(), candidates.end());
        if (found.empty())
            continue;
        if (inTitles) {
            result.nodes.push_back({node, text.node(node).position});
            continue;
        }
        // The words of earlier nodes are in there already, so the first one of this node will
        // stand at this index.
        const std::size_t first = result.words.size();
        text.positions(node, found, result.words);
        result.nodes.push_back({node, text.before(node, found.front(), result.words[first], 2)});
    }
    return result;
}

template <class IsWanted, class IsTarget>
RFindInfo WordSearch::findPassages(IsWanted isWanted, IsTarget isTarget) const
{
    const UnpackedBookPtr unpacked = this->unpacked();
    const SearchText& text = unpacked->text;
    RFindInfo result;
    for (int i = 0; i < text.nodeCount(); ++i) {
        const RTreeInfo info = m_book->node(i);
        if (isWanted(info.sync))
            result.nodes.push_back({i, info.position});
    }
    TokenStream tokens(*m_book, {});
    for (const SearchText::SyncLink& link : text.links()) {
        if (!isTarget(link))
            continue;
        const std::uint32_t last = link.word - 1; // before the link
        // A link that opens the body has no word of it in front, so its line starts at the end of
        // the title.
        const TokenPosition line = link.word > text.node(link.node).body
                                       ? text.before(link.node, last, text.position(link.node, last), 2)
                                       : text.node(link.node).titleEnd;
        result.nodes.push_back({link.node, line});
        tokens.seek(link.position);
        for (Token token = tokens.next(); token && token.kind != TokenKind::LinkEnd; token = tokens.next()) {
            if (token.isText())
                result.words.push_back(token.position);
        }
    }
    // A node counts once, however many links it holds.
    std::ranges::stable_sort(result.nodes, {}, &RFindList::node);
    const auto sameNode = [](const RFindList& a, const RFindList& b) { return a.node == b.node; };
    // The sort is stable and a node's own passage was added before the links, so that entry is
    // kept, or else the one of the first link. The words of all the links stay in result.words.
    result.nodes.erase(std::unique(result.nodes.begin(), result.nodes.end(), sameNode), result.nodes.end());
    return result;
}

/// Links have their first verse only, or a whole chapter. The text tells the last verse, as "5:3-5" does.
RSync WordSearch::lastVerse(const SearchText::SyncLink& link) const
{
    RSync last = link.target;
    if (last.verse == 0) {
        last.verse = 255;
        return last;
    }
    std::string text;
    TokenStream tokens(*m_book, link.position);
    for (Token token = tokens.next(); token && token.kind != TokenKind::LinkEnd; token = tokens.next()) {
        if (token.isText())
            text += m_book->word(token.word);
    }
    const std::size_t dash = text.find_last_of("-\x96");
    // "5:3-5" gives 5. The dash is a hyphen or the byte 0x96, a dash in Windows-1252. Without
    // digits behind it, or with a number too large, from_chars leaves the verse as it was, and the
    // link ends where it starts.
    if (dash != std::string::npos)
        std::from_chars(text.data() + dash + 1, text.data() + text.size(), last.verse);
    return last;
}

RFindInfo WordSearch::FindVers(std::string_view query) const
{
    const std::optional<RSync> wanted = readPassage(query);
    if (!wanted)
        return {};
    // A chapter or verse of 0 leaves that part open: for book 1, chapter 2, verse 0, all nodes of
    // the chapter are wanted. Links have to match exactly, so there only those to the whole
    // chapter count.
    const auto isWanted = [&wanted](const RSync& sync) {
        return sync.book == wanted->book && (wanted->chapter == 0 || sync.chapter == wanted->chapter) &&
               (wanted->verse == 0 || sync.verse == wanted->verse);
    };
    return findPassages(isWanted, [&wanted](const SearchText::SyncLink& link) { return link.target == *wanted; });
}

RFindInfo WordSearch::FindPassages(std::span<const RSyncRange> passages, const RSyncRange& targets) const
{
    const auto isWanted = [&](const RSync& sync) {
        return std::ranges::any_of(passages, [&](const RSyncRange& passage) { return passage.has(sync); });
    };
    const auto isTarget = [&](const SearchText::SyncLink& link) {
        const RSync& start = targets.first;
        const bool isShortlyBefore =
            link.target.book == start.book && link.target.chapter == start.chapter && link.target < start;
        // For targets from 5:4 on, the link "5:3-5" starts too early, but its last verse 5 reaches
        // in. Only links that start earlier in the same chapter have their text read, since that
        // goes to the disk.
        return isShortlyBefore ? start <= lastVerse(link) : targets.has(link.target);
    };
    return findPassages(isWanted, isTarget);
}

} // namespace lm
