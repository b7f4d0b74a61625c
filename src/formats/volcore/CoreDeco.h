#pragma once

#include "volcore/BookFile.h"
#include "volcore/Find.h"
#include "volcore/Look.h"
#include "volcore/Plan.h"

#include <span>

namespace lm
{
class HtmlStyles;
class TokenStream;
class WordSearch;
} // namespace lm

/// Reads a ZID book, the program's own single-file format: its tree of nodes, its pages as HTML, its words.
///
/// Nodes count from 0. A Bible has a root, then books, chapters and verses; glossary entries follow the tree. An index
/// that leads nowhere gives an empty answer.
///
/// A copy shares the loaded book and costs nothing. Everything but opening, freeing and HtmlInit may run on several
/// threads at once.
class CCoreDeco
{
public:
    enum class Result { Ok = 0, Damaged = 1, NotZid = 1023, Unreadable = -1023 };

    /// How a sync value is written: "Genesis 1:1", "Gen 1:1", or only its last step, "1".
    enum class NameType { Long = 0, Short = 8, LastStep = 16 };

    CCoreDeco();

    /// Reads the header only: enough for the operations up to LangSize.
    Result BookOpen(const QString& path);
    /// Loads the book that BookOpen found.
    Result FileOpen(const RLookInfo& look = {});
    void BookFree();

    // The book as a whole.
    int BookKind() const { return m_book->field(lm::BookFile::Kind); }
    std::string BookName() const { return m_book->name(); }
    std::string BookAbbr() const { return m_book->abbreviation(); }
    std::uint32_t ReadVHID() const { return m_book->field(lm::BookFile::VhId); }
    std::uint32_t ReadPBID() const { return m_book->field(lm::BookFile::PbId); }
    std::uint32_t ReadBKID() const { return m_book->field(lm::BookFile::BkId); }
    std::uint32_t ReadEDID() const { return m_book->field(lm::BookFile::EdId); }
    std::uint32_t ReadWork() const { return m_book->field(lm::BookFile::WorkValue); }
    std::uint32_t ReadSync() const { return m_book->field(lm::BookFile::SyncKind); }
    std::uint32_t PartSize() const { return m_book->field(lm::BookFile::PartCount); }
    std::uint32_t PartBook(int part) const;
    std::uint32_t GlosInit() const { return m_book->field(lm::BookFile::GlossaryStart); }
    /// Number of words in the word list of a language.
    int LangSize(int language) const;

    /// The text that the book's maker stored under a number, such as the title under 1030.
    std::string BookData(int key) const { return m_book->keyedText(key); }

    // Records.
    int FontSize() const { return m_book->fontCount(); }
    int ParaSize() const { return m_book->paragraphCount(); }
    int StylSize() const { return m_book->styleCount(); }
    int RectSize() const { return m_book->rectangleCount(); }
    int ClutSize() const { return m_book->colourCount(); }
    int WorkSize() const { return m_book->workCount(); }
    RFontInfo FontInfo(FontIndex index) const { return m_book->font(index); }
    RParaInfo ParaInfo(ParagraphIndex index) const { return m_book->paragraph(index); }
    RStylInfo StylInfo(StyleIndex index) const { return m_book->style(index); }
    RRectInfo RectInfo(RectangleIndex index) const { return m_book->rectangle(index); }
    RFontClut ClutInfo(ColourIndex index) const { return m_book->colour(index); }
    RWorkInfo WorkInfo(int index) const { return m_book->work(index); }

    // The tree.
    int TreeGlos() const { return m_book->nodeCount(); }
    int GlosSize() const { return m_book->glossaryCount(); }
    /// Nodes of the tree, without the glossary.
    int TreeSize() const { return TreeGlos() - GlosSize(); }
    RTreeInfo TreeInfo(int node) const { return m_book->node(node); }
    TokenPosition TreeIndx(int node) const { return TreeInfo(node).position; }
    RSync TreeSync(int node) const { return TreeInfo(node).sync; }
    int TreeRank(int node) const { return TreeInfo(node).level; }
    bool TreeNode(int node) const { return TreeInfo(node).hasChildren; }
    bool TreePage(int node) const { return TreeInfo(node).startsPage; }
    bool TreePara(int node) const { return TreeInfo(node).startsParagraph; }
    /// The parent; nodes of level 1 are their own, and so is what is no node.
    int TreeLeaf(int node) const;
    /// The node that starts the page of this one.
    int TreeView(int node) const;
    enum class VerseLevel { Book = 1, Chapter, Verse };
    bool TreeVers(int node, VerseLevel level) const;

    /// The title, or the passage for a node without one.
    std::string TreeName(int node, NameType type = NameType::Long) const;
    std::string SyncName(RSync sync, NameType type = NameType::Long) const;

    /// What TreeFind looks for. Letter case doesn't matter, square brackets around the text neither.
    enum class Find {
        Path,     ///< titles from level 1 down: Genesis\3
        Title,    ///< a node of the tree; what stands before a comma in its title may do
        Glossary, ///< a glossary entry
        Sync      ///< book, chapter and verse: 1,3,15
    };
    std::optional<int> TreeFind(std::string_view text, Find what) const;
    std::optional<int> SyncFind(RSync sync) const;

    RLocoData LocoInit(int node, int value = 0) const;
    std::optional<int> LocoFind(const RLocoData& place) const;

    // The dictionary.
    RListInfo ListInfo(WordIndex word) const { return m_book->wordInfo(word); }
    std::string_view ListName(WordIndex word) const { return m_book->word(word); }
    /// The word list of a language: LangNext gives word after word, then nothing.
    class LangList
    {
    public:
        std::optional<std::string> LangNext();

    private:
        friend class CCoreDeco;
        LangList(std::shared_ptr<const lm::BookFile> book, int language);

        std::shared_ptr<const lm::BookFile> m_book;
        int m_language;
        int m_next = 0;
    };
    LangList LangInit(int language) const { return {m_book, language}; }

    // Pages.
    /// Prepares the pages for the user's wishes.
    void HtmlInit(const RLookInfo& look);
    const RLookInfo& ReadLook() const { return m_look; }
    /// The page that starts at a node, as a piece of HTML for pages in quirks mode. `hits` are the words to highlight,
    /// in ascending order, as a search gives them.
    QByteArray TreeHtml(int node, PageFlags flags = {}, std::span<const TokenPosition> hits = {},
                        const RMarkInfo& marks = {}) const;
    /// Only these nodes of a page.
    QByteArray RangeHtml(int first, int last, PageFlags flags = {}, std::span<const TokenPosition> hits = {}) const;

    // Searching.
    /// The nodes that hold what the user asks for. Letter case, accents and the signs between words don't matter;
    /// "lov*" finds "love" and "loving". `startNode` is where the scopes "this chapter" and "this section" lie.
    RFindInfo FindTerm(std::string_view query, FindFlags flags = {}, int startNode = 0) const;
    /// The nodes where words follow each other; for each of them several may be given, of which any will do.
    RFindInfo FindPhrase(const std::vector<QStringList>& words, FindFlags flags = {}) const;
    /// The nodes about the passages, and those with a link to one of the targets: the same, but links may count
    /// otherwise.
    RFindInfo FindPassages(std::span<const RSyncRange> passages, const RSyncRange& targets) const;
    /// The text from a place up to the end of its node, but no more than `size` bytes.
    std::string FindLine(TokenPosition position, std::size_t size) const;
    /// The number of words in a text.
    static int WordScan(std::string_view text);

    // Reading plans.
    /// Spreads the verses of each section evenly over the days on which the user reads.
    RPlanData PlanCalc(const RPlanWish& wish) const;
    /// What to read on a day, counted from 0; nothing on a day without a reading.
    std::optional<RPlanTree> PlanTree(const RPlanData& plan, std::size_t day, std::size_t section) const;

private:
    bool PlanNode(int node) const;
    std::vector<int> spread(const std::vector<int>& verses, std::size_t days) const;
    std::string titleOf(int node, NameType type, lm::TokenStream& tokens) const;
    std::optional<int> pathFind(const std::string& path) const;

    std::shared_ptr<lm::BookFile> m_book;
    RLookInfo m_look;
    std::shared_ptr<const lm::HtmlStyles> m_styles;
    std::shared_ptr<const lm::WordSearch> m_search;
};
