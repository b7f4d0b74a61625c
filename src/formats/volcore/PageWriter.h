#pragma once

#include "volcore/HtmlStyles.h"
#include "volcore/PageMarks.h"
#include "volcore/TokenStream.h"

namespace lm
{

/// Writes one page of a book. Tags close in the reverse order of their opening, whatever the book does.
class PageWriter
{
public:
    PageWriter(const CCoreDeco& reader, const BookFile& book, const HtmlStyles& styles, PageFlags flags,
               std::span<const TokenPosition> hits, PageMarks marks);

    /// Up to the end of the page, or of the last node that is wanted.
    QByteArray write(int firstNode, std::optional<int> lastNode = {});

private:
    // From the outside in. Each cell begins anew with a paragraph.
    enum Tag { Table, Row, Cell, Paragraph, Verse, Mark, Font, Case, Link };
    struct OpenTag {
        Tag tag;
        const char* end;
        int node;
    };

    void startNode(int node);
    void handle(const Token& token, const TokenStream& tokens);

    void beforeWord();
    void startParagraph();
    void startTableParts();
    void startVerse();
    void startMark();
    void startFont();
    void startCase();
    void startLink();
    void writeAnchors();

    void writeWord(const Token& token);
    void writeHit(const Token& token, bool nextIsHit);
    void writePlain(const Token& token);
    void writeStrongsNumber(const Token& token, const QByteArray& text);
    QByteArray wordText(const Token& token) const;
    void space();
    void join();

    void open(Tag tag, const QByteArray& start, const char* end);
    void closeLast();
    bool isOpen(Tag tag) const;
    /// Closes a tag of the running text with all that stands in it, within the present cell.
    void closeText(Tag tag);
    /// Closes a table, a row or a cell with all that stands in it.
    void closeTable(Tag tag);

    const BookFile& m_book;
    const HtmlStyles& m_styles;
    const PageMarks m_marks;
    const RLookInfo::Layout m_layout;
    const bool m_isVerseBook;
    const PageFlags m_flags;
    std::span<const TokenPosition> m_hits; ///< those still to come

    QByteArray m_out;
    std::vector<OpenTag> m_open;
    qsizetype m_space = -1; ///< the space after the last word, which a join takes back

    int m_node = -1;
    int m_wordNumber = 0;
    int m_paragraphs = 0;
    bool m_inBody = false;
    bool m_isLeftOut = false;
    bool m_onColour = false; ///< in a cell with a ground of its own
    std::optional<RStylInfo> m_style;
    std::optional<RLinkInfo> m_link;
    const HtmlStyles::Font* m_font = nullptr;
    const RMarkData* m_mark = nullptr;

    // What the next word brings with it.
    std::vector<int> m_startedNodes;
    bool m_paragraphPending = false;
    bool m_stylePending = false;
    bool m_tablePending = false;
    bool m_rowPending = false;
    std::optional<RCellInfo> m_cellPending;
};

} // namespace lm
