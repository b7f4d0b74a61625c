/*
 * Lays out a Document as a QTextDocument and remembers which letters went where. The constructor
 * cuts the text into paragraphs at its marks, gathers those of tables into rows, and writes
 * everything in order at a cursor, with formats from Look. Each piece written leaves a Stretch,
 * and toPage and toText search these to change between letters and positions. Borders of
 * paragraphs and the signs that fill tabs aren't part of the document; drawExtras paints them over
 * it from the original formats. The text has to outlive the page and stay unchanged.
 */
#include "richtextview/TextPage.h"

#include "markupconv/PictureFile.h"

#include <QAbstractTextDocumentLayout>
#include <QPainter>
#include <QTextBlock>
#include <QTextCursor>

namespace lm::rich
{

namespace
{

constexpr int margin = 180;
constexpr int pixelInTwips = 15;

/// Letters that the page uses itself become blanks.
QString withoutSigns(QString text)
{
    // One letter is replaced by one, so the length stays and the stretches remain right.
    for (QChar& c : text) {
        if ((c < u' ' && c != u'\t') || c == u'\uFDD0' || c == u'\uFDD1' || c == QChar::ObjectReplacementCharacter)
            c = u' ';
    }
    return text;
}

bool haveSameColumns(const TableRow& a, const TableRow& b)
{
    // Only what one QTextTable has in common for all its rows. Gaps, shading and borders may
    // differ, since each cell has its own.
    return a.left == b.left && a.alignment == b.alignment &&
           std::ranges::equal(a.cells, b.cells, {}, &TableCell::right, &TableCell::right);
}

} // namespace

TextPage::TextPage(const Document& text, const Colours& colours, qreal zoom, QSizeF largestPicture)
    : m_text(text)
    , m_look(colours, zoom)
    , m_largestPicture(largestPicture)
    , m_drawingTime(longestDrawing)
{
    setUndoRedoEnabled(false);
    setDocumentMargin(m_look.pixels(margin));
    QTextOption option = defaultTextOption();
    // A width that is missing or not positive falls back to the default of DocFormat.
    option.setTabStopDistance(m_look.pixels(text.format.tabWidth > 0 ? text.format.tabWidth : DocFormat().tabWidth));
    setDefaultTextOption(option);

    QTextCursor cursor(this);
    cursor.beginEditBlock();
    const std::vector<Paragraph> all = paragraphs();
    bool isInNewBlock = true; // as at the start, and behind each table
    for (auto paragraph = all.begin(); paragraph != all.end();) {
        // A new document, and the place behind a table, have an empty block already; inserting
        // another would show as an empty line.
        if (!isInNewBlock)
            cursor.insertBlock();
        isInNewBlock = isInTable(*paragraph);
        if (!isInNewBlock) {
            addParagraph(cursor, *paragraph++);
            continue;
        }
        // Moves paragraph on to the first one behind the table, which is how the loop gets ahead
        // here.
        const std::vector<Row> table = rows(paragraph, all.end());
        for (std::span<const Row> rest = table; !rest.empty();) {
            // A Qt table has one set of column widths, so a table of the text is split where they
            // change. Rows with edges 2000 and 4000 twice, then 1000 and 4000, give a table of two
            // rows and one of a single row. The first row always equals itself, so each turn takes
            // at least one.
            const auto other = std::ranges::find_if_not(
                rest, [&](const Row& row) { return haveSameColumns(row.look, rest.front().look); });
            const auto count = static_cast<std::size_t>(other - rest.begin());
            addTable(cursor, rest.first(count));
            rest = rest.subspan(count);
        }
    }
    cursor.endEditBlock();
}

TextPage::Paragraphs TextPage::paragraphs() const
{
    static constexpr std::array ends{Mark::sectionEnd, Mark::rowEnd, Mark::cellEnd, Mark::paragraphEnd};
    Paragraphs all;
    const QString& text = m_text.text;
    for (auto start = text.begin(); start != text.end();) {
        // A paragraph's text ends before its mark, so text.end is also the mark's place. With a
        // mark at 2 in five letters the parts are 0 to 2 and 3 to 5, the second with a null mark.
        // Behind a final mark no empty paragraph follows.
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
        if (!std::exchange(isOpen, true))
            rows.emplace_back();
        Row& row = rows.back();
        // A row end straight behind a cell end only closes the row. With text before it, it closes
        // that text as the last cell as well.
        const bool isEmptyEnd = at->mark == Mark::rowEnd && at->text.start == at->text.end;
        if (!isEmptyEnd)
            cell.push_back(*at);
        if (!cell.empty() && (at->mark == Mark::cellEnd || at->mark == Mark::rowEnd))
            row.cells.push_back(std::exchange(cell, {}));
        // Taken from the format at the mark, or at the start when there is no mark. Later ones
        // replace earlier ones, so what the row's end says wins.
        if (const auto& look = formatAt(at->mark.isNull() ? at->text.start : at->text.end).row)
            row.look = *look;
        isOpen = at->mark != Mark::rowEnd;
    }
    // A cell that is still open means that at least one row was begun, so back() is there.
    if (!cell.empty())
        rows.back().cells.push_back(std::move(cell));
    return rows;
}

void TextPage::addParagraph(QTextCursor& cursor, const Paragraph& paragraph)
{
    const ParaFormat& format = formatAt(paragraph.text.start);
    cursor.setBlockFormat(m_look.blockFormat(format));
    // Decides the height of an empty paragraph, which has no letters to do so. Its start is then
    // the place of its mark.
    cursor.setBlockCharFormat(m_look.charFormat(m_text.characters.at(paragraph.text.start).format));
    for (qsizetype at = paragraph.text.start; at < paragraph.text.end;) {
        const auto& run = m_text.characters.at(at);
        const Link* const link = m_text.linkAt(at);
        // Each piece ends at the nearest change of format or link, so one look fits all of it. A
        // run from 0 to 50 with a link from 10 to 20 is written as 0 to 10, 10 to 20 and 20 to 50.
        qsizetype end = std::min(run.end, paragraph.text.end);
        if (link)
            end = std::min(end, link->text.end);
        else if (const Link* const next = m_text.nextLink(at))
            end = std::min(end, next->text.start);
        QTextCharFormat look = m_look.charFormat(run.format, link);
        // The link's index serves as its address, and linkOf turns it back into the link.
        if (link)
            look.setAnchorHref(QString::number(link - m_text.links.data()));
        // Hidden letters leave no stretch, so toPage puts them at the end of what was written
        // before them.
        if (!run.format.isHidden)
            addRun(cursor, {at, end}, look);
        at = end;
    }
    // The mark stands for the end of the block, so that the place behind the last letter, and an
    // empty paragraph, have a letter of the text.
    if (!paragraph.mark.isNull())
        m_stretches.push_back({cursor.position(), paragraph.text.end, 1});
}

void TextPage::addRun(QTextCursor& cursor, Part part, const QTextCharFormat& format)
{
    const auto write = [&](qsizetype from, qsizetype to) {
        if (from == to)
            return;
        m_stretches.push_back({cursor.position(), from, to - from});
        cursor.insertText(withoutSigns(m_text.text.sliced(from, to - from)), format);
    };
    // Pictures are keyed by the letter they stand for. In a part from 0 to 10 with one at 4,
    // letters 0 to 4 are written, then the picture, then 5 to 10.
    for (auto picture = m_text.pictures.lower_bound(part.start);
         picture != m_text.pictures.end() && picture->first < part.end; ++picture) {
        write(part.start, picture->first);
        const int place = cursor.position();
        addPicture(cursor, picture->second);
        // The length is measured, since a picture that can't be drawn adds nothing. Its stretch
        // then has length 0, and toText prefers the next one at the same position.
        m_stretches.push_back({place, picture->first, cursor.position() - place});
        part.start = picture->first + 1;
    }
    write(part.start, part.end);
}

/// What can't be drawn is left out.
void TextPage::addPicture(QTextCursor& cursor, const Picture& picture)
{
    const QSize wanted(picture.wantedWidth, picture.wantedHeight);
    const QImage image = QImage::fromData(shownPicture(pictureFile(picture.data, wanted), m_drawingTime).file);
    if (image.isNull())
        return;
    const auto size = [](int wanted, int pixels, int scale) {
        // In twips. Without a wanted size, a pixel counts as 15: an image 200 wide at a scale of
        // 50 percent gets 200 * 15 * 0.5 = 1500.
        return (wanted > 0 ? wanted : pixels * pixelInTwips) * (scale / 100.0);
    };
    QSizeF drawn(size(picture.wantedWidth, image.width(), picture.scaleX),
                 size(picture.wantedHeight, image.height(), picture.scaleY));
    drawn *= m_look.pixels(1);
    // Shrinks, but doesn't enlarge. The default size isn't valid and means no limit.
    if (m_largestPicture.isValid() &&
        (drawn.width() > m_largestPicture.width() || drawn.height() > m_largestPicture.height()))
        drawn.scale(m_largestPicture, Qt::KeepAspectRatio);

    // The position makes the name unique, as each picture inserted moves the cursor on by one.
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
    // Rows may hold more cells than their look tells of, and the other way round; the table is
    // wide enough for either.
    std::size_t columns = rows.front().look.cells.size();
    for (const Row& row : rows)
        columns = std::max(columns, row.cells.size());

    cursor.setBlockFormat({}); // an empty one before a table takes no room
    QTextTable* const table = cursor.insertTable(static_cast<int>(rows.size()), static_cast<int>(columns),
                                                 m_look.tableFormat(rows.front().look, columns));
    for (int row = 0; const Row& source : rows) {
        // Row by row and from left to right, as both the text and Qt count. The stretches stay
        // sorted that way, and the searches in toPage and toText depend on it.
        for (std::size_t column = 0; column < columns; ++column) {
            QTextTableCell cell = table->cellAt(row, static_cast<int>(column));
            QTextCursor inCell = cell.firstCursorPosition();
            // Cells that the row doesn't have stay empty, but still get their format below.
            for (std::size_t i = 0; column < source.cells.size() && i < source.cells[column].size(); ++i) {
                if (i > 0)
                    inCell.insertBlock();
                addParagraph(inCell, source.cells[column][i]);
            }
            // It is that of the first paragraph's letters, too.
            QTextCharFormat format = cell.format();
            format.merge(m_look.cellFormat(source.look, column));
            cell.setFormat(format);
        }
        ++row;
    }
    // Inserting a table leaves the cursor in its first cell. What comes next belongs into the
    // block behind the table, which is the last of the document.
    cursor.movePosition(QTextCursor::End);
}

int TextPage::toPage(qsizetype letter) const
{
    // Finds the last stretch that starts at or before the letter. With stretches of 5 letters from
    // 0 at position 0 and of 3 letters from 9 at position 5, letter 10 is at 6, and letter 7,
    // which wasn't written, is at 5.
    const auto next = std::ranges::upper_bound(m_stretches, letter, {}, &Stretch::text);
    if (next == m_stretches.begin())
        return next == m_stretches.end() ? 0 : next->page;
    const Stretch& stretch = *std::prev(next);
    const auto inStretch = static_cast<int>(std::min(letter - stretch.text, stretch.length));
    // A cursor can't go beyond the last position of the document.
    return std::min(stretch.page + inStretch, characterCount() - 1);
}

qsizetype TextPage::toText(int position) const
{
    const auto next = std::ranges::upper_bound(m_stretches, position, {}, &Stretch::page);
    if (next == m_stretches.begin())
        return 0;
    const Stretch& stretch = *std::prev(next);
    // The way back of toPage: in its example, position 6 gives 9 + 1 = 10. A position past the end
    // of its stretch counts as that end.
    return stretch.text + std::min<qsizetype>(position - stretch.page, stretch.length);
}

const Link* TextPage::linkOf(const QString& anchor) const
{
    // A negative number becomes a huge one here, so the one comparison below turns it away, too.
    const auto number = static_cast<std::size_t>(anchor.toInt());
    return anchor.isEmpty() || number >= m_text.links.size() ? nullptr : &m_text.links[number];
}

void TextPage::draw(QPainter& painter, const QRectF& clip) const
{
    // Leaves its clip on the painter, so a caller that draws several pages has to save and restore
    // it.
    QAbstractTextDocumentLayout::PaintContext context;
    context.clip = clip;
    context.palette.setColor(QPalette::Text, m_look.colours().text);
    painter.setClipRect(clip);
    documentLayout()->draw(&painter, context);
    drawExtras(painter, clip);
}

void TextPage::drawExtras(QPainter& painter, const QRectF& clip) const
{
    const auto* layout = documentLayout();
    const int last = layout->hitTest(clip.bottomLeft(), Qt::FuzzyHit);
    // Starts at the block nearest to the top of the clip, so a long text isn't gone through from
    // its beginning. The test gives -1 when it finds nothing.
    for (QTextBlock block = findBlock(std::max(0, layout->hitTest(clip.topLeft(), Qt::FuzzyHit)));
         block.isValid() && block.position() <= last; block = block.next()) {
        if (m_text.text.isEmpty())
            return;
        // A block behind the last letter, such as that after a table, may be mapped to the text's
        // size, where there is no format.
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
    for (int line = 0; line < block.layout()->lineCount(); ++line)
        box |= block.layout()->lineAt(line).rect();
    box.translate(origin);
    // To the middle of the line, as a pen paints half of its width on each side. With a space of 4
    // pixels and a pen of 2 this is 5, within the 6 that Look::blockFormat keeps above and below.
    const auto distance = [this, &format](Side side) {
        return m_look.pixels(format.borders[side].space) + m_look.pen(format.borders[side]).widthF() / 2;
    };
    box.adjust(-distance(Left), -distance(Top), distance(Right), distance(Bottom));
    // In the order of format.borders: left, top, right, bottom.
    const QLineF sides[] = {{box.topLeft(), box.bottomLeft()},
                            {box.topLeft(), box.topRight()},
                            {box.topRight(), box.bottomRight()},
                            {box.bottomLeft(), box.bottomRight()}};
    for (std::size_t side = 0; side < std::size(sides); ++side) {
        if (format.borders[side].style == Border::None)
            continue;
        painter.setPen(m_look.pen(format.borders[side]));
        painter.drawLine(sides[side]);
    }
}

/// As many dots, or other signs, as fit into a tab.
void TextPage::drawLeaders(QPainter& painter, const QTextBlock& block, const ParaFormat& format, QPointF origin) const
{
    // In the order of the values of TabStop's leader.
    static constexpr std::array<char16_t, 6> signs = {u' ', u'.', u'-', u'_', u'-', u'='};
    if (std::ranges::none_of(format.tabs, &TabStop::leader))
        return;
    const QString text = block.text();
    for (qsizetype tab = text.indexOf(u'\t'); tab >= 0; tab = text.indexOf(u'\t', tab + 1)) {
        const int at = static_cast<int>(tab);
        const QTextLine line = block.layout()->lineForTextPosition(at);
        const qreal start = line.cursorToX(at);
        const qreal end = line.cursorToX(at + 1);
        // The stop that ended this tab is the first one beyond where it starts; half a pixel makes
        // up for rounding. Behind the last stop Qt uses its default distance, and no signs are
        // drawn.
        const auto stop = std::ranges::find_if(
            format.tabs, [&](const TabStop& t) { return m_look.pixels(t.position - format.left) > start + 0.5; });
        if (stop == format.tabs.end() || stop->leader == TabStop::Nothing)
            continue;
        const CharFormat& letters = m_text.characters.at(toText(block.position() + at)).format;
        const QTextCharFormat look = m_look.charFormat(letters);
        QFont font = look.font();
        font.setPixelSize(std::max(1, qRound(m_look.pixels(letters.size)))); // in the page's units on paper, too
        const QFontMetricsF metrics(font);
        const QChar sign = signs[static_cast<std::size_t>(stop->leader)];
        const qreal blank = metrics.horizontalAdvance(u' ');
        // Leaves a blank free before the signs. A tab of 100 pixels, with blanks and dots of 4
        // each, gets 24 dots. One narrower than the blank gives a negative count, which is raised
        // to 0 below.
        const int count = static_cast<int>((end - start - blank) / metrics.horizontalAdvance(sign));
        painter.setFont(font);
        painter.setPen(look.foreground().color());
        painter.drawText(origin + QPointF(start + blank, line.y() + line.ascent()), QString(std::max(0, count), sign));
    }
}

} // namespace lm::rich
