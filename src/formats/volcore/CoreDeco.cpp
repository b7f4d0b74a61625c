/*
 * Answers questions about a book by joining its records, token streams, search and page writer
 * behind one object. BookOpen starts afresh and reads the header; FileOpen then loads the rest and
 * builds the styles, so the two must run in this order. Node numbers run through the tree up to
 * TreeSize() and then through the glossary up to TreeGlos(). Titles come from the tokens at a node
 * or, failing that, from its sync value, and the searches by path and title rest on them.
 */
#include "volcore/CoreDeco.h"

#include "base/SafeFile.h"
#include "volcore/HebrewWord.h"
#include "volcore/HtmlStyles.h"
#include "volcore/PageWriter.h"
#include "volcore/SyncNames.h"
#include "volcore/TokenStream.h"
#include "volcore/WordSearch.h"

#include <charconv>

namespace
{

// Values of BookKind() for which SyncName leaves chapter and verse out.
constexpr int novel = 8;
constexpr int shortNamesOnly = 9;

// Folds ASCII letter by letter. The first byte from 0x80 on drops that work and has Qt fold the
// whole text, since a single byte of a UTF-8 sequence can't be folded.
std::string lowerCase(std::string_view text)
{
    std::string lower(text);
    for (char& letter : lower) {
        if (static_cast<unsigned char>(letter) >= 0x80)
            return QString::fromUtf8(text.data(), qsizetype(text.size())).toCaseFolded().toStdString();
        if (letter >= 'A' && letter <= 'Z')
            letter += 'a' - 'A';
    }
    return lower;
}

// Gives one piece more than there are separators, so an empty text is one empty piece and "1,,3"
// has an empty one in the middle.
std::vector<std::string> split(const std::string& text, char separator)
{
    std::vector<std::string> pieces(1);
    for (const char letter : text) {
        if (letter == separator)
            pieces.emplace_back();
        else
            pieces.back() += letter;
    }
    return pieces;
}

/// 0 for anything but a number.
int toNumber(std::string_view text)
{
    int number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // The number must fill the whole text: "12a" gives 0, and so does a number too large for an
    // int. A minus sign is read, which is why TreeFind checks the range.
    return error == std::errc() && end == text.data() + text.size() ? number : 0;
}

} // namespace

// An empty book, its search and its styles are there from the start, so the other methods can use
// the pointers without a check for null.
CCoreDeco::CCoreDeco()
    : m_book(std::make_shared<lm::BookFile>())
    , m_search(std::make_shared<lm::WordSearch>(m_book))
{
    HtmlInit({});
}

CCoreDeco::Result CCoreDeco::BookOpen(const QString& path)
{
    // The old book goes first, so a failed opening leaves the empty one behind.
    BookFree();
    try {
        m_book = std::make_shared<lm::BookFile>(path);
        m_search = std::make_shared<lm::WordSearch>(m_book);
        return Result::Ok;
    } catch (const lm::FileError&) {
        return Result::Unreadable;
    } catch (const lm::NotAZidBook&) {
        return Result::NotZid;
    }
}

CCoreDeco::Result CCoreDeco::FileOpen(const RLookInfo& look)
{
    try {
        // This fills the same object that m_search shares, so the search needn't be made anew.
        m_book->load();
    } catch (const lm::DamagedBook&) {
        return Result::Damaged;
    }
    HtmlInit(look);
    return Result::Ok;
}

void CCoreDeco::BookFree()
{
    *this = CCoreDeco();
}

std::uint32_t CCoreDeco::PartBook(int part) const
{
    // Part 4 would already be field 48, the PartCount.
    return part >= 0 && part < 4 ? m_book->field(lm::BookFile::FirstPart + part) : 0;
}

int CCoreDeco::LangSize(int language) const
{
    // Language 16 would already be field 234, the GlossaryStart.
    return language >= 0 && language < 16 ? m_book->field(lm::BookFile::FirstLanguage + language) : 0;
}

int CCoreDeco::TreeLeaf(int node) const
{
    const int level = TreeRank(node);
    if (node <= 0 || node >= TreeGlos() || level == 1)
        return node;
    // A parent stands before its children, so the nearest earlier node of a lower level is the
    // one. With the levels 0, 1, 2, 3, 3, node 4 passes node 3 and stops at node 2.
    int parent = node - 1;
    while (parent > 0 && TreeRank(parent) >= level)
        --parent;
    return parent;
}

int CCoreDeco::TreeView(int node) const
{
    // Each glossary entry counts as its own page; in the tree the walk back ends at node 0 at the
    // latest.
    if (node >= TreeGlos())
        return node;
    while (node > 0 && !TreePage(node))
        --node;
    return std::max(node, 0);
}

bool CCoreDeco::TreeVers(int node, VerseLevel level) const
{
    // Level and sync value must agree: a node of level 2 with a verse number is neither chapter
    // nor verse. Verses may lie deeper than level 3.
    const auto [position, rank, hasChildren, page, paragraph, sync] = TreeInfo(node);
    switch (level) {
    case VerseLevel::Book:
        return rank == 1 && sync.book && !sync.chapter && !sync.verse;
    case VerseLevel::Chapter:
        return rank == 2 && sync.book && sync.chapter && !sync.verse;
    case VerseLevel::Verse:
        return rank > 2 && sync.book && sync.chapter && sync.verse;
    }
    return false;
}

std::string CCoreDeco::TreeName(int node, NameType type) const
{
    lm::TokenStream tokens(*m_book, {});
    return titleOf(node, type, tokens);
}

// Takes the stream from the caller so that TreeFind can read many titles with one. Each word
// leaves a space behind it, which a Join token takes back: "A", Join, "B" gives "AB". The name
// type matters just for nodes without a title.
std::string CCoreDeco::titleOf(int node, NameType type, lm::TokenStream& tokens) const
{
    if (node < 0 || node >= TreeGlos())
        return {};
    std::string name;
    tokens.seek(TreeIndx(node));
    for (Token token = tokens.next(); token && token.kind != TokenKind::TitleEnd; token = tokens.next()) {
        if (token.isText())
            name += lm::readableWord(*m_book, token.word) + ' ';
        else if (token.kind == TokenKind::Join && name.ends_with(' '))
            name.pop_back();
    }
    if (name.ends_with(' '))
        name.pop_back();
    return name.empty() ? SyncName(TreeSync(node), type) : name;
}

std::string CCoreDeco::SyncName(RSync sync, NameType type) const
{
    const auto [full, abbreviated] = lm::bookNames(sync.book);
    if (BookKind() == shortNamesOnly)
        return std::string(abbreviated);
    if (BookKind() == novel)
        return "Novel";

    // The last step is the verse, else the chapter, else the short book name: 1,3,15 gives "15"
    // and 1,3,0 gives "3".
    if (type == NameType::LastStep) {
        if (sync.verse == 0 && sync.chapter == 0)
            return std::string(abbreviated);
        return sync.book == 0 || sync.chapter == 0 ? "" : std::to_string(sync.verse ? sync.verse : sync.chapter);
    }
    std::string name(type == NameType::Short ? abbreviated : full);
    if (sync.chapter)
        name += ' ' + std::to_string(sync.chapter);
    if (sync.verse)
        name += ':' + std::to_string(sync.verse);
    return name;
}

// Of several nodes with the same value the first wins; glossary entries are left out.
std::optional<int> CCoreDeco::SyncFind(RSync sync) const
{
    for (int node = 0; node < TreeSize(); ++node) {
        if (TreeSync(node) == sync)
            return node;
    }
    return std::nullopt;
}

std::optional<int> CCoreDeco::TreeFind(std::string_view text, Find what) const
{
    if (text.starts_with('[') && text.ends_with(']') && text.size() > 1)
        text = text.substr(1, text.size() - 2);
    const std::string wanted = lowerCase(text);

    lm::TokenStream tokens(*m_book, {}); // read on, from title to title
    // An exact title beats a longer one even if it comes later: "paul" finds "Paul, Apostle" if no
    // node in the range is called just "Paul". Of several longer titles the first counts.
    const auto titled = [&](int first, int end) -> std::optional<int> {
        std::optional<int> longer;
        for (int node = first; node < end; ++node) {
            const std::string title = lowerCase(titleOf(node, NameType::Long, tokens));
            if (title == wanted)
                return node;
            if (!longer && !wanted.empty() && title.starts_with(wanted + ','))
                longer = node;
        }
        return longer;
    };
    switch (what) {
    case Find::Path:
        return pathFind(wanted);
    case Find::Title:
        return titled(0, TreeSize());
    case Find::Glossary:
        return titled(TreeSize(), TreeGlos());
    case Find::Sync:
        break;
    }
    const std::vector<std::string> numbers = split(wanted, ',');
    if (numbers.size() != 3)
        return std::nullopt;
    const std::array steps = {toNumber(numbers[0]), toNumber(numbers[1]), toNumber(numbers[2])};
    // The steps are stored in single bytes, where 256 would turn into 0 and match something else.
    if (std::ranges::any_of(steps, [](int step) { return step < 0 || step > 255; }))
        return std::nullopt;
    return SyncFind({static_cast<std::uint8_t>(steps[0]), static_cast<std::uint8_t>(steps[1]),
                     static_cast<std::uint8_t>(steps[2])});
}

// Goes down one level per step and takes the first match on each, without coming back to try a
// later one. A title may repeat the steps above it: for "genesis\3" the second node may be called
// "3" or "Genesis 3".
std::optional<int> CCoreDeco::pathFind(const std::string& path) const
{
    // The root stands above the first step.
    int node = TreeRank(0) == 0 ? 0 : -1;
    std::string soFar;
    int level = 0;
    for (const std::string& step : split(path, '\\')) {
        ++level;
        soFar += (level == 1 ? "" : " ") + step;
        const auto matches = [&](int candidate) {
            const std::string name = lowerCase(TreeName(candidate));
            // Comparing numbers lets "03" find "3". 0 is left out because it also stands for text
            // that is no number.
            const int number = toNumber(step);
            return name == step || name == soFar || (number != 0 && number == toNumber(name));
        };
        // Moves on at least one node, so the search begins below the last match. It passes deeper
        // nodes and stops at a match, at the end of the tree, or at a lower level, where the
        // branch is over.
        do
            ++node;
        while (node < TreeSize() && TreeRank(node) >= level && !(TreeRank(node) == level && matches(node)));
        if (node >= TreeSize() || TreeRank(node) < level)
            return std::nullopt;
    }
    return node;
}

RLocoData CCoreDeco::LocoInit(int node, int value) const
{
    RLocoData place{.node = node, .path = TreeName(node), .sync = TreeSync(node), .value = value};
    // Climbs until a node is its own parent or the next one is the root, which pathFind doesn't
    // expect in a path either. `node` may change here, as the place already holds the original.
    for (int parent = TreeLeaf(node); parent != node && TreeRank(parent) > 0; parent = TreeLeaf(node)) {
        place.path.insert(0, TreeName(parent) + '\\');
        node = parent;
    }
    return place;
}

std::optional<int> CCoreDeco::LocoFind(const RLocoData& place) const
{
    if (place.node)
        return place.node;
    // A sync value that is set decides alone: if no node has it, the path isn't tried.
    if (place.sync != RSync())
        return SyncFind(place.sync);
    return place.path.empty() ? std::nullopt : TreeFind(place.path, Find::Path);
}

// Holds a share of the book, so a list may outlive the CCoreDeco that made it.
CCoreDeco::LangList::LangList(std::shared_ptr<const lm::BookFile> book, int language)
    : m_book(std::move(book))
    , m_language(language)
{
}

std::optional<std::string> CCoreDeco::LangList::LangNext()
{
    while (m_next < m_book->wordCount()) {
        // Counts on before the word is tested, so the next call starts behind it. Language 0 gives
        // no words.
        const WordIndex word{static_cast<std::uint32_t>(m_next++)};
        const RListInfo info = m_book->wordInfo(word);
        if (info.listed && info.language != 0 && info.language == m_language && info.kind == TokenKind::Word)
            return lm::readableWord(*m_book, word);
    }
    return std::nullopt;
}

void CCoreDeco::HtmlInit(const RLookInfo& look)
{
    m_look = look;
    // Makes new styles and leaves the old ones as they are, since copies of this object may still
    // share them.
    m_styles = std::make_shared<lm::HtmlStyles>(*m_book, look);
}

QByteArray CCoreDeco::TreeHtml(int node, PageFlags flags, std::span<const TokenPosition> hits,
                               const RMarkInfo& marks) const
{
    if (node < 0 || node >= TreeGlos())
        return {};
    return lm::PageWriter(*this, *m_book, *m_styles, flags, hits, lm::PageMarks(*this, *m_book, marks, node))
        .write(node);
}

QByteArray CCoreDeco::RangeHtml(int first, int last, PageFlags flags, std::span<const TokenPosition> hits) const
{
    if (first < 0 || first >= TreeGlos())
        return {};
    // The marks passed on are empty, unlike in TreeHtml.
    return lm::PageWriter(*this, *m_book, *m_styles, flags, hits, lm::PageMarks(*this, *m_book, {}, first))
        .write(first, last);
}

RFindInfo CCoreDeco::FindTerm(std::string_view query, FindFlags flags, int startNode) const
{
    // A reference is looked up from the text alone; the other flags and the start node play no
    // part.
    return flags.testFlag(FindFlag::Reference)
               ? m_search->FindVers(query)
               : m_search->FindWord(lm::QueryTerms::cut(QString::fromUtf8(query.data(), qsizetype(query.size()))),
                                    flags, startNode);
}

RFindInfo CCoreDeco::FindPhrase(const std::vector<QStringList>& words, FindFlags flags) const
{
    return m_search->FindWord(words, flags | FindFlag::Phrase, 0);
}

RFindInfo CCoreDeco::FindPassages(std::span<const RSyncRange> passages, const RSyncRange& targets) const
{
    return m_search->FindPassages(passages, targets);
}

std::string CCoreDeco::FindLine(TokenPosition position, std::size_t size) const
{
    std::string line;
    lm::TokenStream tokens(*m_book, position);
    for (Token token = tokens.next(); token; token = tokens.next()) {
        if (token.isText()) {
            const std::string word = lm::readableWord(*m_book, token.word);
            // The space behind the last word isn't counted because it is cut off in the end: with
            // a size of 6, "In the" still fits.
            if (line.size() + word.size() > size)
                break;
            // Tabs and line ends are words, too.
            line += word.starts_with('\t') || word.starts_with('\r') ? " " : word + ' ';
        } else if (token.kind == TokenKind::Join && line.ends_with(' ')) {
            line.pop_back();
        } else if ((token.kind == TokenKind::NodeStart || token.kind == TokenKind::TitleEnd) && !line.empty()) {
            // These tokens are passed over until there is some text, so a position at the very
            // start of a node doesn't end the line at once.
            break;
        }
    }
    if (line.ends_with(' '))
        line.pop_back();
    return line;
}

int CCoreDeco::WordScan(std::string_view text)
{
    int words = 0;
    bool inWord = false;
    for (const char letter : text) {
        const bool isSpace = letter == ' ' || letter == '\t' || letter == '\n' || letter == '\r';
        // Counts the beginnings of words, so several spaces in a row add nothing.
        words += !isSpace && !inWord;
        inWord = !isSpace;
    }
    return words;
}
