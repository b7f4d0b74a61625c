/*
 * Fills a QTextDocument from a Document and paints what the document's own layout does not. The
 * constructor splits the text at its marks, gathers paragraphs with row formats into tables and
 * writes the rest block by block, run by run, with twips scaled to pixels for one zoom. While
 * writing, it records in m_stretches which piece of text landed at which place of the page. toPage
 * and toText search that list, so it must grow in ascending order of both. Painting lets the
 * layout draw first, then finds each block's source format through toText and adds paragraph
 * borders and tab leaders.
 */
#include "richtextview/TextPage.h"

#include "markupconv/PictureFile.h"

#include <QAbstractTextDocumentLayout>
#include <QFontDatabase>
#include <QGuiApplication>
#include <QPainter>
#include <QScreen>
#include <QTextBlock>
#include <QTextCursor>
#include <QTextTable>

namespace lm::rich
{

namespace
{

// Lengths here are in twips, 1440 to the inch. At 96 dots per inch and a zoom of 1 this margin is
// 180 / 15 = 12 pixels.
constexpr int margin = 180;
constexpr int pixelInTwips = 15;
// Font sizes are twentieths of a point, so the limits are 4 and 200 points before the zoom.
constexpr int smallestFont = 80;
constexpr int largestFont = 4000;
constexpr int narrowestColumn = 100;
constexpr int unknownColumn = 1440;

/// Letters that the page uses itself become blanks.
QString withoutSigns(QString text)
{
    // Each letter is replaced by exactly one other, never removed. addRun records the length
    // before this runs, and a shorter text would shift all later places.
    for (QChar& c : text) {
        // Line feeds are among the replaced ones, as insertText would start a new block at them.
        // Tabs stay, because tab stops and drawLeaders need them.
        if ((c < u' ' && c != u'\t') || c == u'\uFDD0' || c == u'\uFDD1' || c == QChar::ObjectReplacementCharacter)
            c = u' ';
    }
    return text;
}

/// Patterns of lines, eight by eight; others are one mixed colour.
std::array<uchar, 8> linesOf(int pattern)
{
    switch (pattern) {
    case Shading::DarkHorizontal:
        return {0x00, 0x00, 0xFF, 0xFF, 0x00, 0x00, 0xFF, 0xFF};
    case Shading::DarkVertical:
        return {0x33, 0x33, 0x33, 0x33, 0x33, 0x33, 0x33, 0x33};
    case Shading::DarkForwardDiagonal:
        return {0x33, 0x99, 0xCC, 0x66, 0x33, 0x99, 0xCC, 0x66};
    case Shading::DarkBackwardDiagonal:
        return {0xCC, 0x99, 0x33, 0x66, 0xCC, 0x99, 0x33, 0x66};
    // All zeros mean that there is no pattern, and brush() then returns an empty brush.
    default:
        return {};
    }
}

// Only what a whole table shares is compared: left edge, alignment, and the number and right edges
// of the cells. Gap, shading and borders may differ, since addTable sets them for each cell.
bool haveSameColumns(const TableRow& a, const TableRow& b)
{
    return a.left == b.left && a.alignment == b.alignment &&
           std::ranges::equal(a.cells, b.cells, {}, &TableCell::right, &TableCell::right);
}

QColor mixed(const QColor& ground, const QColor& colour, int hundredths)
{
    // The strength is in hundredths of a percent. 2500 of black on white gives 255 - 255 * 0.25 =
    // 191.25, rounded to 191.
    const qreal part = std::clamp(hundredths, 0, 10000) / 10000.0;
    const auto mix = [part](int a, int b) { return qRound(a + (b - a) * part); };
    return {mix(ground.red(), colour.red()), mix(ground.green(), colour.green()), mix(ground.blue(), colour.blue())};
}

} // namespace

// The zoom goes into all lengths and font sizes as they are written. It needs a running
// QGuiApplication for the screen's resolution.
TextPage::TextPage(const Document& text, const Colours& colours, qreal zoom, QSizeF largestPicture)
    : m_text(text)
    , m_colours(colours)
    , m_pixelsPerTwip(zoom * QGuiApplication::primaryScreen()->logicalDotsPerInchX() / 1440)
    , m_zoom(zoom)
    , m_largestPicture(largestPicture)
{
    setUndoRedoEnabled(false);
    setDocumentMargin(pixels(margin));
    QTextOption option = defaultTextOption();
    option.setTabStopDistance(pixels(text.format.tabWidth > 0 ? text.format.tabWidth : DocFormat().tabWidth));
    setDefaultTextOption(option);

    QTextCursor cursor(this);
    // One edit block around all insertions lets the layout take them in as one change instead of
    // one by one.
    cursor.beginEditBlock();
    const std::vector<Paragraph> all = paragraphs();
    bool isInNewBlock = true; // as at the start, and behind each table
    for (auto paragraph = all.begin(); paragraph != all.end();) {
        // A new document already has one empty block, and another stands behind each inserted
        // table. Inserting a block there too would leave an empty line.
        if (!isInNewBlock)
            cursor.insertBlock();
        isInNewBlock = isInTable(*paragraph);
        if (!isInNewBlock) {
            addParagraph(cursor, *paragraph++);
            continue;
        }
        // This moves the iterator past the whole table, which is why the loop has no step of its
        // own. The paragraph at hand is in a table, so at least one row comes back and the loop
        // gets on.
        const std::vector<Row> table = rows(paragraph, all.end());
        // Column widths hold for a whole QTextTable, so a table is cut where the columns change.
        // Rows with columns A, A, B, A become three tables of two, one and one rows.
        for (std::span<const Row> rest = table; !rest.empty();) {
            const auto other = std::ranges::find_if_not(
                rest, [&](const Row& row) { return haveSameColumns(row.look, rest.front().look); });
            const auto count = static_cast<std::size_t>(other - rest.begin());
            addTable(cursor, rest.first(count));
            rest = rest.subspan(count);
        }
    }
    cursor.endEditBlock();
}

// The marks themselves are left out of the parts, but each part's end is the place of its mark.
// "ab", a mark and "c" give 0 to 2 with the mark and 3 to 4 with a null one. A mark at the very
// end adds no empty paragraph. A part's start is always the place of an existing letter or mark,
// so formats can be looked up there.
TextPage::Paragraphs TextPage::paragraphs() const
{
    static constexpr std::array ends{Mark::sectionEnd, Mark::rowEnd, Mark::cellEnd, Mark::paragraphEnd};
    Paragraphs all;
    const QString& text = m_text.text;
    for (auto start = text.begin(); start != text.end();) {
        const auto end = std::find_first_of(start, text.end(), ends.begin(), ends.end());
        all.push_back({{start - text.begin(), end - text.begin()}, end == text.end() ? QChar() : *end});
        start = end == text.end() ? end : end + 1;
    }
    return all;
}

bool TextPage::isInTable(const Paragraph& paragraph) const
{
    return paragraph.mark == Mark::cellEnd || paragraph.mark == Mark::rowEnd || formatAt(paragraph.text.start).row;
}

/// All that follow each other. Where marks are missing, the last cell and the last row end with the table.
std::vector<TextPage::Row> TextPage::rows(Paragraphs::const_iterator& at, Paragraphs::const_iterator end) const
{
    std::vector<Row> rows;
    Paragraphs cell;
    bool isOpen = false;
    for (; at != end && isInTable(*at); ++at) {
        // A row is opened by the first paragraph after a row end, not by the row end itself, so no
        // empty row follows the last one.
        if (!std::exchange(isOpen, true))
            rows.emplace_back();
        Row& row = rows.back();
        // A row end with nothing before it only closes the row. With text before it, that text
        // counts as a last cell whose own end mark is missing.
        const bool isEmptyEnd = at->mark == Mark::rowEnd && at->text.start == at->text.end;
        if (!isEmptyEnd)
            cell.push_back(*at);
        if (!cell.empty() && (at->mark == Mark::cellEnd || at->mark == Mark::rowEnd))
            row.cells.push_back(std::exchange(cell, {}));
        // Each paragraph with a row format overwrites the one before, so the last in the row
        // decides, usually that at the row end. Without a mark there is no letter at the text's
        // end, so the start is used.
        if (const auto& look = formatAt(at->mark.isNull() ? at->text.start : at->text.end).row)
            row.look = *look;
        isOpen = at->mark != Mark::rowEnd;
    }
    if (!cell.empty())
        rows.back().cells.push_back(std::move(cell));
    return rows;
}

void TextPage::addParagraph(QTextCursor& cursor, const Paragraph& paragraph)
{
    const ParaFormat& format = formatAt(paragraph.text.start);
    cursor.setBlockFormat(blockFormat(format));
    // An empty paragraph has no letters to give it a height, so the block gets the format of the
    // first letter, or of the mark where there is none.
    cursor.setBlockCharFormat(charFormat(m_text.characters.at(paragraph.text.start).format, nullptr));
    // A piece ends at the nearest of three places: the end of the character run, of the paragraph,
    // or of the link. Outside a link, the start of the next link takes the place of the last, so
    // no piece is partly a link.
    for (qsizetype at = paragraph.text.start; at < paragraph.text.end;) {
        const auto& run = m_text.characters.at(at);
        const Link* const link = m_text.linkAt(at);
        qsizetype end = std::min(run.end, paragraph.text.end);
        if (link)
            end = std::min(end, link->text.end);
        else if (const Link* const next = m_text.nextLink(at))
            end = std::min(end, next->text.start);
        // Hidden letters get no stretch. toPage puts them at the end of the stretch before.
        if (!run.format.isHidden)
            addRun(cursor, {at, end}, charFormat(run.format, link));
        at = end;
    }
    // The mark is matched with the one place that ends the block on the page, so places behind it
    // stay in step.
    if (!paragraph.mark.isNull())
        m_stretches.push_back({cursor.position(), paragraph.text.end, 1});
}

void TextPage::addRun(QTextCursor& cursor, Part part, const QTextCharFormat& format)
{
    // The stretch must be recorded before the insertion, which moves the cursor on.
    const auto write = [&](qsizetype from, qsizetype to) {
        if (from == to)
            return;
        m_stretches.push_back({cursor.position(), from, to - from});
        cursor.insertText(withoutSigns(m_text.text.sliced(from, to - from)), format);
    };
    // A picture stands for the one letter at its key. With a part from 10 to 20 and a picture at
    // 14, 10 to 14 is written, then the picture, then 15 to 20.
    for (auto picture = m_text.pictures.lower_bound(part.start);
         picture != m_text.pictures.end() && picture->first < part.end; ++picture) {
        write(part.start, picture->first);
        const int place = cursor.position();
        addPicture(cursor, picture->second);
        // The length is 1 for an inserted picture and 0 for one left out, so the letter is
        // accounted for either way.
        m_stretches.push_back({place, picture->first, cursor.position() - place});
        part.start = picture->first + 1;
    }
    write(part.start, part.end);
}

/// What can't be drawn is left out.
void TextPage::addPicture(QTextCursor& cursor, const Picture& picture)
{
    const QImage image = QImage::fromData(pictureFile(picture.data).file);
    if (image.isNull())
        return;
    // Without a wanted size, a picture's pixel counts as 15 twips, as at 96 dots per inch. 100
    // pixels at a scale of 50 percent make 750 twips, again 50 pixels on such a screen at a zoom
    // of 1.
    const auto size = [](int wanted, int pixels, int scale) {
        return (wanted > 0 ? wanted : pixels * pixelInTwips) * (scale / 100.0);
    };
    QSizeF drawn(size(picture.wantedWidth, image.width(), picture.scaleX),
                 size(picture.wantedHeight, image.height(), picture.scaleY));
    drawn *= m_pixelsPerTwip;
    // A default QSizeF is invalid and sets no limit. Otherwise the picture shrinks to fit both
    // ways: 800 by 300 within 400 by 300 becomes 400 by 150.
    if (m_largestPicture.isValid() &&
        (drawn.width() > m_largestPicture.width() || drawn.height() > m_largestPicture.height()))
        drawn.scale(m_largestPicture, Qt::KeepAspectRatio);

    // The cursor only moves forward and each picture takes a place, so the position makes a name
    // that no other picture has. The resource keeps the full image; only the format holds the
    // drawn size.
    const QUrl name("picture:" + QString::number(cursor.position()));
    addResource(ImageResource, name, image);
    QTextImageFormat format;
    format.setName(name.toString());
    format.setWidth(drawn.width());
    format.setHeight(drawn.height());
    cursor.insertImage(format);
}

void TextPage::addTable(QTextCursor& cursor, std::span<const Row> rows)
{
    const TableRow& look = rows.front().look;
    // Rows may hold more cells than their format describes. The widest one counts, so that no text
    // is dropped.
    std::size_t columns = look.cells.size();
    for (const Row& row : rows)
        columns = std::max(columns, row.cells.size());

    QTextTableFormat format;
    format.setBorder(0);
    format.setCellSpacing(0);
    format.setCellPadding(0);
    format.setBorderCollapse(true);
    format.setLeftMargin(pixels(look.left));
    format.setAlignment(look.alignment == TableRow::Centred   ? Qt::AlignHCenter
                        : look.alignment == TableRow::AtRight ? Qt::AlignRight
                                                              : Qt::AlignLeft);
    format.setHeaderRowCount(look.isHeader ? 1 : 0);
    QList<QTextLength> widths;
    int left = look.left;
    for (std::size_t column = 0; column < columns; ++column) {
        // Cells give their right edges, not widths. With a left edge of 0, right edges of 2000 and
        // 1990 and a third cell without one, the edges become 2000, 2100 and 3540, and the widths
        // 2000, 100 and 1440.
        const int right = std::max(column < look.cells.size() ? look.cells[column].right : left + unknownColumn,
                                   left + narrowestColumn);
        widths += QTextLength(QTextLength::FixedLength, pixels(right - left));
        left = right;
    }
    format.setColumnWidthConstraints(widths);

    cursor.setBlockFormat({}); // an empty one before a table takes no room
    QTextTable* const table = cursor.insertTable(static_cast<int>(rows.size()), static_cast<int>(columns), format);
    for (int row = 0; const Row& source : rows) {
        for (std::size_t column = 0; column < columns; ++column) {
            QTextTableCell cell = table->cellAt(row, static_cast<int>(column));
            QTextCursor inCell = cell.firstCursorPosition();
            // The cell's first block exists already, so only later paragraphs insert one. A cell
            // that the row lacks stays empty but still gets its format below.
            for (std::size_t i = 0; column < source.cells.size() && i < source.cells[column].size(); ++i) {
                if (i > 0)
                    inCell.insertBlock();
                addParagraph(inCell, source.cells[column][i]);
            }
            // It is that of the first paragraph's letters, too.
            QTextCharFormat look = cell.format();
            // The paragraphs must be written first, as setting the first block's letter format
            // also changes the cell's. Merging then adds padding and borders without losing that
            // letter format.
            look.merge(cellFormat(source.look, column));
            cell.setFormat(look);
        }
        ++row;
    }
    // Leaves the cursor in the block behind the table, as the constructor expects.
    cursor.movePosition(QTextCursor::End);
}

QTextTableCellFormat TextPage::cellFormat(const TableRow& row, std::size_t column) const
{
    QTextTableCellFormat format;
    format.setLeftPadding(pixels(row.gap));
    format.setRightPadding(pixels(row.gap));
    // A cell without a description gets the row's gap and nothing else.
    if (column >= row.cells.size())
        return format;
    const TableCell& cell = row.cells[column];
    format.setBackground(brush(cell.shading));

    using Format = QTextTableCellFormat;
    static constexpr std::tuple<void (Format::*)(qreal), void (Format::*)(QTextFrameFormat::BorderStyle),
                                void (Format::*)(const QBrush&)>
        setters[] = {{&Format::setLeftBorder, &Format::setLeftBorderStyle, &Format::setLeftBorderBrush},
                     {&Format::setTopBorder, &Format::setTopBorderStyle, &Format::setTopBorderBrush},
                     {&Format::setRightBorder, &Format::setRightBorderStyle, &Format::setRightBorderBrush},
                     {&Format::setBottomBorder, &Format::setBottomBorderStyle, &Format::setBottomBorderBrush}};
    // The setters stand in the order of the borders' indices: left, top, right, bottom. Changing
    // one order without the other would swap sides.
    for (std::size_t side = 0; side < std::size(setters); ++side) {
        const Border& border = cell.borders[side];
        if (border.style == Border::None)
            continue;
        const auto& [setWidth, setStyle, setBrush] = setters[side];
        (format.*setWidth)(pen(border).widthF());
        (format.*setStyle)(border.style == Border::Double   ? QTextFrameFormat::BorderStyle_Double
                           : border.style == Border::Dotted ? QTextFrameFormat::BorderStyle_Dotted
                           : border.style == Border::Dashed ? QTextFrameFormat::BorderStyle_Dashed
                                                            : QTextFrameFormat::BorderStyle_Solid);
        (format.*setBrush)(pen(border).color());
    }
    return format;
}

QTextCharFormat TextPage::charFormat(const CharFormat& format, const Link* link) const
{
    QTextCharFormat look;
    static constexpr std::array hints = {QFont::AnyStyle, QFont::Serif,   QFont::SansSerif, QFont::Monospace,
                                         QFont::Cursive,  QFont::Fantasy, QFont::AnyStyle,  QFont::AnyStyle};
    // Looked up once, at the first call, and kept for all pages.
    static const bool hasAncientFace = QFontDatabase::hasFamily(ancientFace);
    QStringList faces{format.font.face, format.font.alternative};
    faces.removeAll(QString());
    if (!hasAncientFace && faces.size() > 1)
        faces.removeAll(ancientFace); // a missing one would keep the next from being looked at
    look.setFontFamilies(faces);
    look.setFontStyleHint(hints[static_cast<std::size_t>(format.font.family)]);
    // A size of 240 at a zoom of 1.5 gives 240 * 1.5 / 20 = 18 points.
    look.setFontPointSize(std::clamp(format.size, smallestFont, largestFont) * m_zoom / 20);
    look.setFontWeight(format.isBold ? QFont::Bold : QFont::Normal);
    look.setFontItalic(format.isItalic);
    look.setFontUnderline(format.isUnderlined);
    look.setFontStrikeOut(format.isStruck);
    if (format.isCapitals || format.isSmallCapitals)
        look.setFontCapitalization(format.isCapitals ? QFont::AllUppercase : QFont::SmallCaps);
    if (format.spacing != 0) {
        look.setFontLetterSpacingType(QFont::AbsoluteSpacing);
        look.setFontLetterSpacing(pixels(format.spacing));
    }
    if (format.position != CharFormat::Level)
        look.setVerticalAlignment(format.position == CharFormat::Superscript ? QTextCharFormat::AlignSuperScript
                                                                             : QTextCharFormat::AlignSubScript);
    if (format.ground)
        look.setBackground(QColor::fromRgb(*format.ground));

    look.setForeground(colour(format.colour, m_colours.text));
    if (link) {
        const auto type = static_cast<std::size_t>(link->type);
        // A type without a colour of its own falls back to the text's colour.
        look.setForeground(type < m_colours.links.size() ? m_colours.links[type] : m_colours.text);
        look.setAnchor(true);
        // The anchor is the link's index, which linkOf turns back into the link. The pointer must
        // therefore point into m_text.links.
        look.setAnchorHref(QString::number(link - m_text.links.data()));
    }
    // This comes last so that it also catches a link colour that is exactly red.
    if (m_colours.red && look.foreground().color() == QColor(Qt::red))
        look.setForeground(*m_colours.red);
    return look;
}

QTextBlockFormat TextPage::blockFormat(const ParaFormat& format) const
{
    static constexpr std::array alignments = {Qt::AlignLeft, Qt::AlignRight, Qt::AlignHCenter, Qt::AlignJustify};
    // Margins grow by what drawBorders needs above and below, so that a border does not run into
    // the neighbouring paragraphs.
    const auto room = [this](const Border& border) {
        return border.style == Border::None ? 0 : pen(border).widthF() + pixels(border.space);
    };
    QTextBlockFormat look;
    // Without AlignAbsolute, Qt would swap left and right in right-to-left paragraphs.
    look.setAlignment(alignments[static_cast<std::size_t>(format.alignment)] | Qt::AlignAbsolute);
    look.setLayoutDirection(format.isRightToLeft ? Qt::RightToLeft : Qt::LeftToRight);
    look.setLeftMargin(pixels(format.left));
    look.setRightMargin(pixels(format.right));
    look.setTextIndent(pixels(format.first));
    look.setTopMargin(pixels(format.before) + room(format.borders[Top]));
    look.setBottomMargin(pixels(format.after) + room(format.borders[Bottom]));
    look.setBackground(brush(format.shading));

    static constexpr std::array kinds = {QTextOption::LeftTab, QTextOption::CenterTab, QTextOption::RightTab,
                                         QTextOption::DelimiterTab};
    const int start = format.left + format.first; // from where Qt counts
    QList<QTextOption::Tab> tabs;
    const auto add = [&](int position, QTextOption::TabType kind) {
        // Stops at or before the start of the first line are dropped, since they would have no
        // positive distance.
        if (position > start)
            tabs += QTextOption::Tab(pixels(position - start), kind, u'.');
    };
    // A hanging first line gets a stop at the left indent, unless a given one comes no later. With
    // left 720 and first -360, the line starts at 360 and the stop lies 360 further. Looking only
    // at the front relies on ascending stops.
    if (format.first < 0 && (format.tabs.empty() || format.tabs.front().position > format.left))
        add(format.left, QTextOption::LeftTab);
    for (const TabStop& tab : format.tabs) {
        // Bars have no counterpart among the kinds and must not be used as an index there.
        if (tab.kind != TabStop::Bar)
            add(tab.position, kinds[static_cast<std::size_t>(tab.kind)]);
    }
    look.setTabPositions(tabs);
    return look;
}

QColor TextPage::colour(Colour colour, const QColor& otherwise) const
{
    return colour ? QColor::fromRgb(*colour) : otherwise;
}

QBrush TextPage::brush(const Shading& shading) const
{
    const QColor ground = colour(shading.ground, m_colours.ground);
    const QColor lines = colour(shading.colour, m_colours.text);
    // Below five percent and without a ground of its own, the paragraph or cell stays unpainted
    // and shows what lies behind it.
    if (shading.pattern == Shading::Plain)
        return shading.strength < 500 && !shading.ground ? QBrush() : mixed(ground, lines, shading.strength);
    const std::array<uchar, 8> rows = linesOf(shading.pattern);
    if (rows == std::array<uchar, 8>())
        return {};
    QImage image(8, 8, QImage::Format_RGB32);
    for (int y = 0; y < 8; ++y) {
        // The highest bit of a row is its leftmost pixel. The brush repeats the small image as a
        // texture.
        for (int x = 0; x < 8; ++x)
            image.setPixelColor(x, y, rows[static_cast<std::size_t>(y)] & 0x80 >> x ? lines : ground);
    }
    return image;
}

QPen TextPage::pen(const Border& border) const
{
    const qreal factor = border.style == Border::Thick ? 2 : border.style == Border::Hairline ? 0.5 : 1;
    const Qt::PenStyle style = border.style == Border::Dotted   ? Qt::DotLine
                               : border.style == Border::Dashed ? Qt::DashLine
                                                                : Qt::SolidLine;
    // No line is thinner than one pixel, however small the zoom. Margins, cell borders and drawn
    // borders all take their width from here, so they agree.
    return {colour(border.colour, m_colours.text), std::max(1.0, pixels(border.width) * factor), style, Qt::FlatCap};
}

int TextPage::toPage(qsizetype letter) const
{
    // Finds the last stretch that starts at or before the letter. With page 10, text 20 and length
    // 5, letter 22 is at 12, and a hidden letter 30 is held at 15. Before the first stretch, that
    // stretch's own place is taken.
    const auto next = std::ranges::upper_bound(m_stretches, letter, {}, &Stretch::text);
    if (next == m_stretches.begin())
        return next == m_stretches.end() ? 0 : next->page;
    const Stretch& stretch = *std::prev(next);
    const auto inStretch = static_cast<int>(std::min(letter - stretch.text, stretch.length));
    // The last place for a cursor is one less than the character count, which includes the final
    // block's end.
    return std::min(stretch.page + inStretch, characterCount() - 1);
}

qsizetype TextPage::toText(int position) const
{
    // The reverse of toPage. Where a left-out picture and the next stretch share a place, the
    // later one wins. The result may be the text's size, one behind its last letter.
    const auto next = std::ranges::upper_bound(m_stretches, position, {}, &Stretch::page);
    if (next == m_stretches.begin())
        return 0;
    const Stretch& stretch = *std::prev(next);
    return stretch.text + std::min<qsizetype>(position - stretch.page, stretch.length);
}

const Link* TextPage::linkOf(const QString& anchor) const
{
    // A negative number becomes a huge one by the cast and so fails the range check as well.
    const auto number = static_cast<std::size_t>(anchor.toInt());
    return anchor.isEmpty() || number >= m_text.links.size() ? nullptr : &m_text.links[number];
}

void TextPage::draw(QPainter& painter, const QRectF& clip) const
{
    QAbstractTextDocumentLayout::PaintContext context;
    context.clip = clip;
    context.palette.setColor(QPalette::Text, m_colours.text);
    // The clip stays set for the extras, which are painted over the finished text.
    painter.setClipRect(clip);
    documentLayout()->draw(&painter, context);
    drawExtras(painter, clip);
}

void TextPage::drawExtras(QPainter& painter, const QRectF& clip) const
{
    const auto* layout = documentLayout();
    const int last = layout->hitTest(clip.bottomLeft(), Qt::FuzzyHit);
    // hitTest may return -1, which is no place to find a block at.
    for (QTextBlock block = findBlock(std::max(0, layout->hitTest(clip.topLeft(), Qt::FuzzyHit)));
         block.isValid() && block.position() <= last; block = block.next()) {
        if (m_text.text.isEmpty())
            return;
        // toText may point behind the last letter, where there is no format.
        const ParaFormat& format = formatAt(std::min(toText(block.position()), m_text.text.size() - 1));
        const QPointF origin = layout->blockBoundingRect(block).topLeft();
        drawBorders(painter, block, format, origin);
        drawLeaders(painter, block, format, origin);
    }
}

void TextPage::drawBorders(QPainter& painter, const QTextBlock& block, const ParaFormat& format, QPointF origin) const
{
    if (std::ranges::none_of(format.borders, [](const Border& border) { return border.style != Border::None; }))
        return;
    QRectF box;
    // The box is made of the lines alone, without margins, and the lines' places are relative to
    // the block until it is moved to the origin.
    for (int line = 0; line < block.layout()->lineCount(); ++line)
        box |= block.layout()->lineAt(line).rect();
    box.translate(origin);
    // A pen paints half its width to each side of the line. With a space of 4 pixels and a pen of
    // 2, the line lies 5 away and its outer edge 6, just the room that blockFormat adds above and
    // below.
    const auto distance = [this, &format](Side side) {
        return pixels(format.borders[side].space) + pen(format.borders[side]).widthF() / 2;
    };
    box.adjust(-distance(Left), -distance(Top), distance(Right), distance(Bottom));
    const QLineF sides[] = {{box.topLeft(), box.bottomLeft()},
                            {box.topLeft(), box.topRight()},
                            {box.topRight(), box.bottomRight()},
                            {box.bottomLeft(), box.bottomRight()}};
    for (std::size_t side = 0; side < std::size(sides); ++side) {
        if (format.borders[side].style == Border::None)
            continue;
        painter.setPen(pen(format.borders[side]));
        painter.drawLine(sides[side]);
    }
}

/// As many dots, or other signs, as fit into a tab.
void TextPage::drawLeaders(QPainter& painter, const QTextBlock& block, const ParaFormat& format, QPointF origin) const
{
    static constexpr std::array<char16_t, 6> signs = {u' ', u'.', u'-', u'_', u'-', u'='};
    if (std::ranges::none_of(format.tabs, &TabStop::leader))
        return;
    const QString text = block.text();
    for (qsizetype tab = text.indexOf(u'\t'); tab >= 0; tab = text.indexOf(u'\t', tab + 1)) {
        const int at = static_cast<int>(tab);
        const QTextLine line = block.layout()->lineForTextPosition(at);
        const qreal start = line.cursorToX(at);
        const qreal end = line.cursorToX(at + 1);
        // The first stop beyond the tab's start is the one the tab runs to. Half a pixel of
        // tolerance keeps a tab that starts on a stop, give or take rounding, from finding that
        // same stop.
        const auto stop = std::ranges::find_if(
            format.tabs, [&](const TabStop& t) { return pixels(t.position - format.left) > start + 0.5; });
        if (stop == format.tabs.end() || stop->leader == TabStop::Nothing)
            continue;
        const QTextCharFormat look = charFormat(m_text.characters.at(toText(block.position() + at)).format, nullptr);
        QFont font = look.font();
        // The point size already holds the zoom, and so does m_pixelsPerTwip, so it is divided out
        // once. 18 points at a zoom of 1.5 are 240 twips, which at 96 dots per inch make 24
        // pixels.
        font.setPixelSize(
            qRound(font.pointSizeF() / m_zoom * 20 * m_pixelsPerTwip)); // in the page's units on paper, too
        const QFontMetricsF metrics(font);
        const QChar sign = signs[static_cast<std::size_t>(stop->leader)];
        const qreal blank = metrics.horizontalAdvance(u' ');
        // One blank stays free before the signs. A tab of 50 pixels with a blank and a dot of 4
        // each takes 46 / 4, so 11 dots. Very short tabs give a negative count, which is raised to
        // 0 below.
        const int count = static_cast<int>((end - start - blank) / metrics.horizontalAdvance(sign));
        painter.setFont(font);
        painter.setPen(look.foreground().color());
        painter.drawText(origin + QPointF(start + blank, line.y() + line.ascent()), QString(std::max(0, count), sign));
    }
}

} // namespace lm::rich
