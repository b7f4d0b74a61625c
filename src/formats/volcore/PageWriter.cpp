/*
 * Turns the token stream of a book into the HTML of one page. write() reads the tokens and hands
 * them to handle(), which for paragraphs, table parts, styles and links mostly just notes what is
 * to start. The next word then opens these through beforeWord(), from the outside in. m_open is
 * the stack of open tags, and the order of Tag tells closeText() how far to go. Search hits are
 * used up from the front as the tokens pass. A writer is good for a single page, since its state
 * isn't reset.
 */
#include "volcore/PageWriter.h"

#include "volcore/HebrewWord.h"

namespace lm
{

namespace
{

constexpr int verseBook = 1;
/// Far above any real page: a damaged book must not fill the memory.
constexpr qsizetype largestPage = 64 << 20;
constexpr double pixelsPerTwip = 0.063529412;
constexpr RFontClut white{255, 255, 255};

constexpr std::array<RFontClut, 9> markColours = {{{255, 0, 0},
                                                   {255, 128, 0},
                                                   {210, 180, 40},
                                                   {255, 255, 128},
                                                   {0, 255, 0},
                                                   {128, 255, 255},
                                                   {128, 128, 255},
                                                   {238, 130, 238},
                                                   {128, 128, 128}}};

/// Generous: a half byte of text takes 15 to 27 bytes in a Bible with Strong's numbers.
qsizetype expectedSize(const BookFile& book, int firstNode, int end)
{
    // Made signed before the subtraction, so that positions out of order give a negative size,
    // which the clamp lifts to 1024. A span of 1000 half bytes reserves 27000.
    const auto position = [&book](int node) { return static_cast<qsizetype>(book.node(node).position); };
    return std::clamp<qsizetype>((position(end) - position(firstNode)) * 27, 1024, 1 << 20);
}

QByteArray anchor(int node)
{
    return "<a name='SyncTree' id='T:" + QByteArray::number(node) + "'>";
}

QByteArray cellTag(const BookFile& book, const RCellInfo& cell, const RFontClut& background)
{
    const RRectInfo frame = book.rectangle(cell.rectangle);
    QString tag = QString::asprintf("<td colspan='%d' width='%d' valign='top' bgcolor='#%02X%02X%02X' style='",
                                    cell.columns, static_cast<int>(cell.width * pixelsPerTwip + 0.5), background.red,
                                    background.green, background.blue);
    constexpr std::array sides = {"top", "bottom", "left", "right"};
    for (std::size_t side = 0; side < sides.size(); ++side) {
        const int width = frame.borderWidths[side];
        const RFontClut colour = book.colour(frame.borderColours[side]);
        // A tenth of the stored width, but at least one pixel for a border that exists: 25 gives
        // 2, 5 gives 1, 0 stays 0.
        tag += QString::asprintf("%sborder-%s:%dpx solid rgb(%d,%d,%d);", side == 0 ? "" : " ", sides[side],
                                 width == 0 ? 0 : std::max(width / 10, 1), colour.red, colour.green, colour.blue);
    }
    return tag.toLatin1() + "'>\n";
}

RFontClut backgroundOf(const BookFile& book, const RCellInfo& cell)
{
    const RRectInfo frame = book.rectangle(cell.rectangle);
    return book.colour(frame.background != ColourIndex::None ? frame.background : frame.otherBackground);
}

} // namespace

// The book, the styles and the memory behind the hits are only referred to and must outlive the
// writer.
PageWriter::PageWriter(const CCoreDeco& reader, const BookFile& book, const HtmlStyles& styles, PageFlags flags,
                       std::span<const TokenPosition> hits, PageMarks marks)
    : m_book(book)
    , m_styles(styles)
    , m_marks(std::move(marks))
    , m_layout(reader.ReadLook().layout)
    , m_isVerseBook(reader.BookKind() == verseBook)
    , m_flags(flags)
    , m_hits(hits)
{
}

QByteArray PageWriter::write(int firstNode, std::optional<int> lastNode)
{
    const TokenPosition start = m_book.node(firstNode).position;
    // The hits must be sorted by position; those before the page are skipped here.
    m_hits = m_hits.subspan(std::ranges::lower_bound(m_hits, start) - m_hits.begin());

    const int end = m_book.pageEnd(firstNode, lastNode);
    m_out.reserve(expectedSize(m_book, firstNode, end)); // half the time of a page would go into letting it grow
    TokenStream tokens(m_book, start);
    int node = firstNode;
    bool isWhole = true;
    // The next page has begun by then, or the text doesn't say so: it may be nothing but zeros up to its end.
    const TokenPosition last = end + 1 < m_book.nodeCount()
                                   ? std::max(m_book.node(end).position, m_book.node(end + 1).position)
                                   : TokenPosition{std::numeric_limits<std::uint32_t>::max()};
    for (Token token = tokens.next(); token && m_out.size() < largestPage; token = tokens.next()) {
        if (token.position > last) {
            isWhole = false;
            break;
        }
        if (token.kind == TokenKind::NodeStart) {
            // Asked before the end is tested, so that the node behind the page must begin in its
            // place, too, or the note about damage is written.
            isWhole = m_book.startsAt(node, token.position);
            if (node == end || !isWhole)
                break;
            startNode(node++);
        }
        // Nothing of a left-out heading is handled. Its hits go once the next shown node starts,
        // as the loop below drops those that lie before token.next.
        if (m_isLeftOut)
            continue;
        handle(token, tokens);
        while (!m_hits.empty() && m_hits.front() < token.next)
            m_hits = m_hits.subspan(1);
    }
    while (!m_open.empty())
        closeLast();
    if (tokens.isCut() || !isWhole)
        m_out += "<p class='damage'>The text can't be read any further. If the book's file has just been replaced, the "
                 "new text comes in a few seconds. Else the file is damaged, or its disc or drive is no longer there: "
                 "put that right, then start the program again.</p>";
    if (m_layout == RLookInfo::WithDividers && m_paragraphs > 0)
        m_out += "<HR class='divider'>";
    m_out += "<a name='SyncTree' id='X:X'></a>\n";
    return std::move(m_out);
}

void PageWriter::startNode(int node)
{
    m_node = node;
    m_isLeftOut = m_flags.testFlag(PageFlag::WithoutHeadings) && m_book.node(node).isHeading();
    if (m_isLeftOut)
        return;
    m_wordNumber = 0;
    m_inBody = false;
    // A join at the start of a node must not take back the space of the one before.
    m_space = -1;
    // Nodes without words of their own gather here, and the next word writes the anchors of all of
    // them.
    m_startedNodes.push_back(node);
    m_paragraphPending |= m_book.node(node).startsParagraph || (m_isVerseBook && m_layout != RLookInfo::Running);
}

void PageWriter::handle(const Token& token, const TokenStream& tokens)
{
    switch (token.kind) {
    case TokenKind::Word:
    case TokenKind::Text:
    case TokenKind::StrongsNumber:
        if (m_inBody)
            writeWord(token);
        break;
    case TokenKind::TitleEnd:
        m_inBody = true;
        break;
    case TokenKind::LinkStart:
        closeText(Link);
        m_link = tokens.link();
        break;
    case TokenKind::LinkEnd:
        closeText(Link);
        m_link.reset();
        break;
    case TokenKind::Style:
        m_style = m_book.style(tokens.style());
        m_stylePending = true;
        break;
    case TokenKind::Join:
        if (m_inBody)
            join();
        break;
    case TokenKind::TableStart:
        m_tablePending = true;
        // The cells open paragraphs of their own; one still to start would stand empty before the
        // table.
        m_paragraphPending = false;
        break;
    case TokenKind::TableEnd:
        // If the table is still pending, no tag was written for it, and closing would hit a table
        // around it. The same holds for rows.
        if (!m_tablePending)
            closeTable(Table);
        m_tablePending = false;
        break;
    case TokenKind::RowStart:
        m_rowPending = true;
        break;
    case TokenKind::RowEnd:
        if (!m_rowPending)
            closeTable(Row);
        m_rowPending = false;
        break;
    case TokenKind::CellStart:
        // Without a width it only stands for a part of the wide cell before it.
        if (const RCellInfo cell = tokens.cell(); cell.width != 0)
            m_cellPending = cell;
        break;
    case TokenKind::CellEnd:
        if (m_cellPending)
            startTableParts(); // an empty cell keeps its place in the row
        closeTable(Cell);
        m_onColour = false;
        break;
    default:
        break;
    }
}

void PageWriter::beforeWord()
{
    // A new node has begun, so the verse before it ends first. The steps after this follow the
    // order of Tag, and later ones rely on what the earlier ones opened.
    if (!m_startedNodes.empty())
        closeText(Verse);
    if (m_paragraphPending && !m_cellPending)
        startParagraph();
    startTableParts();
    startVerse();
    startMark();
    startFont();
    if (!m_startedNodes.empty())
        writeAnchors(); // the number of a verse isn't raised with the sign of a note behind it
    startCase();
    startLink();
}

void PageWriter::startParagraph()
{
    // Stops at a cell, as Cell comes before Paragraph in Tag, so a new paragraph stays inside its
    // cell.
    closeText(Paragraph);
    if (m_layout == RLookInfo::WithDividers && m_paragraphs > 0)
        m_out += "<HR class='divider'>";
    ++m_paragraphs;
    open(Paragraph, m_styles.paragraph(m_style.value_or(RStylInfo()).paragraph), "</p>\n");
    m_paragraphPending = false;
}

void PageWriter::startTableParts()
{
    if (m_tablePending) {
        // Opened before the table, so that the whole table stands in the verse it begins in.
        // Marks, fonts and links are closed, as they start anew in each cell.
        startVerse();
        closeText(Mark);
        open(Table,
             "<table cellpadding='3' cellspacing='0' border='0' style='border: none; border-collapse: collapse;'>\n",
             "</table>\n");
    }
    if (m_rowPending)
        open(Row, "<tr>\n", "</tr>\n");
    if (m_cellPending) {
        const RFontClut background = backgroundOf(m_book, *m_cellPending);
        m_onColour = background != white;
        open(Cell, cellTag(m_book, *m_cellPending, background), "</td>\n");
        open(Paragraph, m_styles.paragraph(m_style.value_or(RStylInfo()).paragraph), "</p>\n");
        m_paragraphPending = false;
    }
    m_tablePending = false;
    m_rowPending = false;
    m_cellPending.reset();
}

void PageWriter::startVerse()
{
    // A verse that goes on in the next paragraph or cell gets a tag there, too.
    const auto verse =
        std::find_if(m_open.rbegin(), m_open.rend(), [](const OpenTag& tag) { return tag.tag == Verse; });
    // The search goes through the whole stack, past cells: a cell that belongs to the verse around
    // the table needs no tag of its own.
    if (verse != m_open.rend() && verse->node == m_node)
        return;
    closeText(Verse);
    open(Verse, "<span class='verse' id='S:" + QByteArray::number(m_node) + "'>", "</span>\n");
    for (const int node : m_startedNodes) {
        if (const RMarkData* mark = m_marks.signOf(node))
            m_out += m_styles.sign(mark->id);
    }
}

void PageWriter::startMark()
{
    const RMarkData* mark = m_marks.covering(m_node, m_wordNumber);
    // Takes font, case and link down with it; the steps after this one open them again on the new
    // ground.
    if (mark != m_mark)
        closeText(Mark);
    m_mark = mark;
    if (!mark || isOpen(Mark))
        return;
    const RFontClut colour = markColours[std::clamp<int>(mark->colour, 0, markColours.size() - 1)];
    open(Mark,
         QString::asprintf("<span id='M:%d' style='background-color:rgb(%d,%d,%d)'>", mark->id, colour.red,
                           colour.green, colour.blue)
             .toLatin1(),
         "</span>");
}

void PageWriter::startFont()
{
    if (!m_style)
        return;
    const HtmlStyles::Font& font = m_styles.font(m_style->font);
    if (m_stylePending) {
        // When a raised or capital part ends and the font stays the same, the font's span can go
        // on. m_font isn't null here, as an open Case comes from startCase(), which needs it.
        const bool onlyCaseEnds = isOpen(Case) && font.caseSpan.isEmpty() && font.span == m_font->span;
        closeText(onlyCaseEnds ? Case : Font);
        m_stylePending = false;
    }
    m_font = &font;
    if (!isOpen(Font))
        open(Font, m_onColour ? font.spanOnColour : font.span, "</span>");
}

void PageWriter::startCase()
{
    if (m_font && !m_font->caseSpan.isEmpty() && !isOpen(Case))
        open(Case, m_font->caseSpan, m_font->caseEnd);
}

void PageWriter::writeAnchors()
{
    const RTreeInfo node = m_book.node(m_node);
    const bool isNumbered = m_isVerseBook && !node.hasChildren && node.sync.verse != 0;
    // If node 7 without words is followed by the numbered verse node 8, both anchors stand before
    // the first word, and just that of 8 carries the number.
    for (const int started : m_startedNodes) {
        m_out += anchor(started);
        if (isNumbered && started == m_node)
            m_out += m_styles.number() + QByteArray::number(node.sync.verse) + "</sup></span>";
        m_out += "</a>";
    }
    m_startedNodes.clear();
}

void PageWriter::startLink()
{
    // m_link stays set while the link lasts, so one that was closed for a new font or mark is
    // opened again at the next word.
    if (!m_link || isOpen(Link))
        return;
    if (const QByteArray start = m_styles.link(m_link->type, m_link->text); !start.isEmpty())
        open(Link, start, "</a>");
}

void PageWriter::writeWord(const Token& token)
{
    beforeWord();
    const std::string_view word = m_book.word(token.word);
    if (word.starts_with('\t')) {
        m_out += isOpen(Cell) ? "&nbsp;" : "&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;";
    } else if (word.starts_with('\r')) {
        m_out += isOpen(Cell) ? "<BR>\n" : " ";
        m_paragraphPending = true;
    } else if (!m_hits.empty() && m_hits.front() == token.position) {
        writeHit(token, m_hits.size() > 1 && m_hits[1] == token.next);
    } else {
        writePlain(token);
    }
    // Only these are counted, as covering() compares this number with the word numbers of the
    // marks.
    if (token.kind == TokenKind::Word)
        ++m_wordNumber;
}

void PageWriter::writeHit(const Token& token, bool nextIsHit)
{
    const QByteArray mark = "<span style='color:white; background-color:#0A246A'>";
    if (token.kind == TokenKind::StrongsNumber) {
        writeStrongsNumber(token, mark + wordText(token) + "</span>");
        return space();
    }
    m_out += mark + wordText(token);
    // Words of a phrase stand on one ground, the spaces between them included.
    if (nextIsHit)
        space();
    m_out += "</span>";
    if (!nextIsHit)
        space();
}

void PageWriter::writePlain(const Token& token)
{
    if (token.kind == TokenKind::StrongsNumber)
        writeStrongsNumber(token, wordText(token));
    else
        m_out += wordText(token);
    space();
}

void PageWriter::writeStrongsNumber(const Token& token, const QByteArray& text)
{
    closeText(Link); // links can't stand in links
    m_out += m_styles.number() + m_styles.link(LinkType::Strongs, m_book.word(token.word)) + text + "</a></sup></span>";
}

QByteArray PageWriter::wordText(const Token& token) const
{
    const std::string_view word = m_book.word(token.word);
    QByteArray text;
    if (word == "\u00A3") // books write the sign before a paragraph this way
        text = "\u25D9";
    else
        text = htmlText(readableWord(m_book, token.word, m_flags.testFlag(PageFlag::WithoutHebrewPoints)));
    // m_wordNumber is raised after the word is written, so the ids in a node start at W:0.
    if (token.kind == TokenKind::Word && m_flags.testFlag(PageFlag::NumberWords))
        return "<span id='W:" + QByteArray::number(m_wordNumber) + "'>" + text + "</span>";
    return text;
}

void PageWriter::space()
{
    m_space = m_out.size();
    m_out += ' ';
}

void PageWriter::join()
{
    // The position still fits when tags have been written behind the space: text is appended, or
    // inserted by closeLast(), which moves m_space along.
    if (m_space >= 0)
        m_out.remove(m_space, 1);
    m_space = -1;
}

void PageWriter::open(Tag tag, const QByteArray& start, const char* end)
{
    m_out += start;
    m_open.push_back({tag, end, m_node});
}

void PageWriter::closeLast()
{
    const auto [tag, end, node] = m_open.back();
    m_open.pop_back();
    // The space behind a word is no part of its link, nor of a raised sign that a copy leaves out.
    if (tag >= Case && m_space >= 0 && m_space == m_out.size() - 1) {
        // Behind a word of four letters at the start of the output the space is at 4; an end tag
        // of four characters goes in there, and the space moves to 8.
        m_out.insert(m_space, end);
        m_space = m_out.size() - 1;
    } else {
        m_out += end;
    }
}

bool PageWriter::isOpen(Tag tag) const
{
    for (auto open = m_open.rbegin(); open != m_open.rend(); ++open) {
        if (open->tag == tag)
            return true;
        // A font or link around the table doesn't count inside a cell, where it has to be opened
        // anew.
        if (open->tag == Cell && tag > Cell)
            return false;
    }
    return false;
}

void PageWriter::closeText(Tag tag)
{
    // With Paragraph, Verse, Font and Link open, closing Verse ends Link, Font and Verse. Table,
    // Row and Cell rank lower and stop the loop for a tag of the running text.
    while (!m_open.empty() && m_open.back().tag >= tag)
        closeLast();
}

void PageWriter::closeTable(Tag tag)
{
    // An end without a start is ignored; the loop below needs the tag to be on the stack.
    if (!isOpen(tag))
        return;
    while (m_open.back().tag != tag)
        closeLast();
    closeLast();
}

} // namespace lm
