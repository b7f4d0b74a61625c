/*
 * Shows a Document by way of a TextPage, the Qt document that is laid out from it. Selections,
 * hits and places to scroll to are kept or handed out as letters of the text, and go through the
 * page's toPage and toText whenever Qt is asked. So they outlast a page: new colours or another
 * scaling make showPage build a new one and put them back. The scroll bar drives the reports of
 * the current section, and printing lays out a page of its own, so the one on the screen isn't
 * touched.
 */
#include "richtextview/RtfView.h"

#include "richtext/TextForms.h"
#include "richtextview/TextPage.h"

#include <QBuffer>
#include <QClipboard>
#include <QImageReader>
#include <QMimeData>
#include <QMouseEvent>
#include <QPageRanges>
#include <QPagedPaintDevice>
#include <QPainter>
#include <QScreen>
#include <QScrollBar>
#include <QTextTable>

using namespace lm::rich;

namespace
{

constexpr int smallestScaling = 50;
constexpr int largestScaling = 200;
constexpr int scalingStep = 10;
constexpr int verseLink = 4;
constexpr qreal paperMargin = 0.75; ///< inches

/// The end of a table's row that has the position, for a selection that goes on beyond it.
int edgeOfRow(const QTextCursor& selection, int position, bool isStart)
{
    // Works on a copy, so the caller's selection doesn't move. A position outside a table comes
    // back as it is.
    QTextCursor at = selection;
    at.setPosition(position);
    const QTextTable* const table = at.currentTable();
    if (!table)
        return position;
    const int row = table->cellAt(position).row();
    return isStart ? table->cellAt(row, 0).firstPosition() : table->cellAt(row, table->columns() - 1).lastPosition();
}

} // namespace

CRtfView::CRtfView(QWidget* parent)
    : QTextEdit(parent)
{
    setReadOnly(true);
    setTextInteractionFlags(Qt::TextSelectableByMouse);
    // Moves have to arrive without a pressed button, too, or the cursor wouldn't change over
    // links.
    viewport()->setMouseTracking(true);
    connect(this, &QTextEdit::selectionChanged, this, &CRtfView::selectWholeRows);
    connect(verticalScrollBar(), &QScrollBar::valueChanged, this, &CRtfView::noteLevel);
    showPage();
}

CRtfView::~CRtfView()
{
    // The members go before the base class does, so QTextEdit has to let go of the page while it
    // still exists.
    QTextEdit::setDocument(nullptr);
}

void CRtfView::SetDocument(Document text)
{
    // The page refers to the text that it shows, and hits refer to the page.
    setExtraSelections({});
    QTextEdit::setDocument(nullptr);
    m_page.reset();
    m_text = std::move(text);
    m_hits.clear();
    // No section has this number, so noteLevel reports the first one it sees in the new text, even
    // if it has the same number as the last.
    m_level = -1;
    showPage();
}

bool CRtfView::LoadGraphic(const QString& path)
{
    QImageReader reader(path);
    // The name's ending may not fit what is in the file.
    reader.setDecideFormatFromContent(true);
    const QImage image = reader.read();
    Picture picture{.kind = "pngblip", .data = {}, .width = image.width(), .height = image.height()};
    QBuffer file(&picture.data);
    if (image.isNull() || !image.save(&file, "PNG"))
        return false;
    Document text;
    // The text is a single letter that stands for the picture, and the picture's key, 0, is the
    // place of that letter.
    text.append(Mark::picture, {});
    text.pictures.emplace(0, std::move(picture));
    SetDocument(std::move(text));
    return true;
}

void CRtfView::SetHits(std::vector<Part> hits)
{
    // Kept as parts of the text, so that showPage can mark them again on a new page.
    m_hits = std::move(hits);
    QList<ExtraSelection> selections;
    for (const Part& hit : m_hits) {
        ExtraSelection selection{QTextCursor(m_page.get()), {}};
        selection.cursor.setPosition(m_page->toPage(hit.start));
        selection.cursor.setPosition(m_page->toPage(hit.end), QTextCursor::KeepAnchor);
        selection.format.setForeground(m_colours.hitText);
        selection.format.setBackground(m_colours.hitGround);
        selections += selection;
    }
    setExtraSelections(selections);
}

void CRtfView::SetScaling(int percent)
{
    // A step that would leave the range does nothing, rather than stopping at the limit: from 195,
    // one step up would be 205, and 195 stays.
    if (percent == m_scaling || percent < smallestScaling || percent > largestScaling)
        return;
    m_scaling = percent;
    showPage();
}

void CRtfView::SetColours(const Colours& colours)
{
    m_colours = colours;
    showPage();
}

/// What was at the top stays there, and what was selected stays so.
void CRtfView::showPage()
{
    // Both are read through the old page, so this has to come before the exchange.
    const qsizetype top = m_page ? GetCaretPos() : 0;
    const Part selection = m_page ? GetSelection() : Part();
    // The old page lives until the end of this method, since QTextEdit still uses it while it
    // changes over to the new one.
    const auto former = std::exchange(m_page, std::make_unique<TextPage>(m_text, m_colours, m_scaling / 100.0));
    QTextEdit::setDocument(m_page.get());

    QPalette palette = this->palette();
    palette.setColor(QPalette::Base, m_colours.ground);
    palette.setColor(QPalette::Text, m_colours.text);
    setPalette(palette);
    SetHits(std::move(m_hits));
    SetSelection(selection);
    // Comes last, because setting the text cursor scrolls to make it visible.
    SetCaretPos(top);
}

Part CRtfView::GetSelection() const
{
    const QTextCursor selection = textCursor();
    Part part{m_page->toText(selection.selectionStart()), m_page->toText(selection.selectionEnd())};
    const bool hasCells = QStringView(m_text.text).sliced(part.start, part.end - part.start).contains(Mark::cellEnd);
    // Whole rows selected on the page end behind the last cell's text, before its marks. With the
    // letters a, cell end, b, cell end, row end, the page gives 0 to 3; the row end is found at 4,
    // so the part becomes 0 to 5 and holds a complete row.
    const qsizetype rowEnd =
        hasCells && m_text.text[part.end - 1] != Mark::rowEnd ? m_text.text.indexOf(Mark::rowEnd, part.end) : -1;
    if (rowEnd >= 0 && selection.currentTable())
        part.end = rowEnd + 1;
    return part;
}

void CRtfView::SetSelection(Part part)
{
    QTextCursor selection(m_page.get());
    selection.setPosition(m_page->toPage(part.start));
    selection.setPosition(m_page->toPage(part.end), QTextCursor::KeepAnchor);
    setTextCursor(selection);
}

/// A selection that leaves a cell of a table has whole rows.
void CRtfView::selectWholeRows()
{
    QTextCursor selection = textCursor();
    const int anchor = selection.anchor();
    const int position = selection.position();
    // Moves the local copy of the cursor, which is why anchor and position were read before. Two
    // places outside of tables give two invalid cells, which are equal, so plain text is left
    // alone.
    const auto cellAt = [&selection](int at) {
        selection.setPosition(at);
        const QTextTable* const table = selection.currentTable();
        return table ? table->cellAt(at) : QTextTableCell();
    };
    if (anchor == position || cellAt(anchor) == cellAt(position))
        return;
    selection.setPosition(edgeOfRow(selection, anchor, anchor < position));
    selection.setPosition(edgeOfRow(selection, position, position < anchor), QTextCursor::KeepAnchor);
    // Setting the cursor calls this method again. The second time the edges are already reached,
    // and the check ends it.
    if (selection.anchor() != anchor || selection.position() != position)
        setTextCursor(selection);
}

QString CRtfView::GetSelectedText() const
{
    return m_text.visibleText(GetSelection()).text();
}

std::optional<Range> CRtfView::GetSelectedRange() const
{
    const Part part = GetSelection();
    const Link* const link = m_text.linkAt(part.start);
    // A selection within the link is enough; it needn't cover all of it.
    const bool isInLink = link && link->type == verseLink && part.start < part.end && part.end <= link->text.end;
    return isInLink ? Range::fromString(link->target) : std::nullopt;
}

const Link* CRtfView::linkAt(QPoint point) const
{
    return m_page->linkOf(anchorAt(point));
}

qsizetype CRtfView::GetCaretPos() const
{
    // A line of which only the last pixels are there isn't seen.
    return m_page->toText(cursorForPosition({0, 2}).position());
}

QRectF CRtfView::rectOf(Part part) const
{
    QTextCursor cursor(m_page.get());
    cursor.setPosition(m_page->toPage(part.start));
    // In the coordinates of the page, not of the viewport. It spans the places before the first
    // and behind the last letter, so for a part of several lines the height is right, but the
    // width is that between these two places.
    const QRect start = cursorRect(cursor);
    cursor.setPosition(m_page->toPage(part.end));
    return QRectF(start | cursorRect(cursor)).translated(visibleRect().topLeft());
}

QRectF CRtfView::visibleRect() const
{
    return {QPointF(horizontalScrollBar()->value(), verticalScrollBar()->value()), QSizeF(viewport()->size())};
}

void CRtfView::SetCaretPos(qsizetype letter)
{
    // The start goes to 0 and not to its line, so that the margin above it is seen, too.
    verticalScrollBar()->setValue(qRound(letter == 0 ? 0 : rectOf({letter, letter}).top()));
}

int CRtfView::levelOf(qsizetype letter) const
{
    const auto& levels = m_text.levels;
    // Levels are the sorted starts of sections. With 0, 100 and 250, letter 99 is in section 0 and
    // letter 100 in section 1. Before the first start, or without sections, it is -1.
    return static_cast<int>(std::ranges::upper_bound(levels, letter) - levels.begin()) - 1;
}

std::pair<int, int> CRtfView::GetSelectionLevels() const
{
    const Part part = GetSelection();
    return part.start == part.end ? std::pair(-1, -1) : std::pair(levelOf(part.start), levelOf(part.end));
}

void CRtfView::ScrollToLevel(int level)
{
    m_level = level;
    // Blocks the view's signals, not those of the scroll bar. So noteLevel still runs and keeps
    // m_level true to what is seen, which near the end of the text can be an earlier section, but
    // levelChanged isn't sent.
    const QSignalBlocker quiet(this);
    SetCaretPos(m_text.level(level).start);
}

void CRtfView::noteLevel()
{
    const int level = GetLevel();
    if (level >= 0 && std::exchange(m_level, level) != level)
        emit levelChanged(level);
}

std::optional<Part> CRtfView::findMatch(int level, Match which) const
{
    const Part section = m_text.level(level);
    const QRectF seen = visibleRect();
    std::optional<Part> found;
    for (const Part& hit : m_hits) {
        // A hit belongs to the section in which it starts.
        if (hit.start < section.start || hit.start >= section.end)
            continue;
        // Relies on hits in the order of the text. When 0 to 500 is seen and hits end at 100, 490
        // and 510, the next is the one at 510, though its top may be seen already.
        if (which == Match::First || (which == Match::Next && rectOf(hit).bottom() > seen.bottom()))
            return hit;
        // No return here: later hits replace it, so the last one that fits remains.
        if (which == Match::Last || (which == Match::Previous && rectOf(hit).top() < seen.top()))
            found = hit;
    }
    return found;
}

bool CRtfView::GoToSearchMatch(int level, Match which)
{
    const auto match = findMatch(level, which);
    if (!match)
        return false;
    const QRectF rect = rectOf(*match);
    const QRectF seen = visibleRect();
    // A hit that is seen completely doesn't move the page; any other is brought to the middle, as
    // far as the scroll bar goes.
    if (!seen.contains(rect))
        verticalScrollBar()->setValue(qRound(rect.center().y() - seen.height() / 2));
    if (rect.left() < seen.left() || rect.right() > seen.right())
        horizontalScrollBar()->setValue(qRound(rect.center().x() - seen.width() / 2));
    return true;
}

QMimeData* CRtfView::createMimeDataFromSelection() const
{
    Part part = GetSelection();
    if (part.start == part.end)
        part = {0, m_text.text.size()};
    // Held here until release hands it to the caller, who then owns it.
    auto data = std::make_unique<QMimeData>();
    const QByteArray rich = writeText(m_text, part, {});
    data->setData(QStringLiteral("text/rtf"), rich);
    data->setData(QStringLiteral("application/rtf"), rich);
    // A picture goes along as an image only when there is no plain text, since programs that know
    // no rich text would have nothing to paste then.
    if (const QString plain = plainText(m_text, part); !plain.isEmpty())
        data->setText(plain);
    else if (const auto picture = m_text.pictures.lower_bound(part.start); picture != m_text.pictures.end())
        data->setImageData(QImage::fromData(picture->second.data));
    return data.release();
}

void CRtfView::EditCopy() const
{
    QGuiApplication::clipboard()->setMimeData(createMimeDataFromSelection());
}

QByteArray CRtfView::GetSelectedRtf(const QByteArray& banner) const
{
    const Part part = GetSelection();
    // Nothing selected gives nothing here, unlike copying, which then takes the whole text.
    return part.start == part.end ? QByteArray() : writeText(m_text, part, {FORMAT::Utf8}, banner);
}

bool CRtfView::Print(QPagedPaintDevice& paper) const
{
    QPainter painter(&paper);
    if (!painter.isActive())
        return false;
    // Laid out in the units of the screen, with the widths that letters have on paper.
    const qreal scale = paper.logicalDpiX() / screen()->logicalDotsPerInchX();
    const qreal margin = paperMargin * screen()->logicalDotsPerInchX();
    const QSizeF area = QSizeF(paper.width(), paper.height()) / scale - QSizeF(2 * margin, 2 * margin);
    TextPage page(m_text, Colours::ofPaper(), 1, area);
    page.setUseDesignMetrics(true);
    // The margins are made by moving the painter below; one in the document, too, would be counted
    // twice.
    page.setDocumentMargin(0);
    page.setPageSize(area);

    bool isFirst = true;
    for (int number = 1; number <= page.pageCount(); ++number) {
        if (!paper.pageRanges().isEmpty() && !paper.pageRanges().contains(number))
            continue;
        // The paper starts with a page of its own, so a new one is asked for only before the
        // second that is printed.
        if (!std::exchange(isFirst, false) && !paper.newPage())
            return false;
        // Borders reach into the margins at the sides.
        const QRectF sheet(-margin, (number - 1) * area.height(), area.width() + 2 * margin, area.height());
        painter.save();
        painter.scale(scale, scale);
        // Brings this page's strip of the long document below the top margin. For page 3 at a
        // height of 912 the strip starts at 1824, so everything moves by 72 - 1824 = -1752.
        painter.translate(margin, margin - sheet.top());
        page.draw(painter, sheet);
        painter.restore();
    }
    return true;
}

void CRtfView::paintEvent(QPaintEvent* event)
{
    QTextEdit::paintEvent(event);
    QPainter painter(viewport());
    const QRectF seen = visibleRect();
    // The extras are drawn in the coordinates of the page, so the scrolled distance is taken off.
    painter.translate(-seen.topLeft());
    m_page->drawExtras(painter, seen);
}

void CRtfView::keyPressEvent(QKeyEvent* event)
{
    // QTextEdit's own copying does nothing without a selection; EditCopy then takes everything.
    // The next two keys scroll and leave the selection as it is.
    if (event->matches(QKeySequence::Copy))
        EditCopy();
    else if (event->matches(QKeySequence::MoveToStartOfDocument))
        verticalScrollBar()->triggerAction(QScrollBar::SliderToMinimum);
    else if (event->matches(QKeySequence::MoveToEndOfDocument))
        verticalScrollBar()->triggerAction(QScrollBar::SliderToMaximum);
    else
        QTextEdit::keyPressEvent(event);
}

void CRtfView::wheelEvent(QWheelEvent* event)
{
    if (event->modifiers() & Qt::ControlModifier)
        SetScaling(m_scaling + (event->angleDelta().y() > 0 ? scalingStep : -scalingStep));
    else
        QTextEdit::wheelEvent(event);
}

void CRtfView::mouseMoveEvent(QMouseEvent* event)
{
    QTextEdit::mouseMoveEvent(event);
    viewport()->setCursor(linkAt(event->pos()) ? Qt::PointingHandCursor : Qt::IBeamCursor);
}

void CRtfView::mouseReleaseEvent(QMouseEvent* event)
{
    QTextEdit::mouseReleaseEvent(event);
    const Link* const link = linkAt(event->pos());
    // Letting go after dragging over a link selects and doesn't follow it. A copy of the link is
    // sent, because a slot may call SetDocument, which replaces the text that holds it.
    if (link && event->button() == Qt::LeftButton && !textCursor().hasSelection())
        emit linkActivated(Link(*link));
}
