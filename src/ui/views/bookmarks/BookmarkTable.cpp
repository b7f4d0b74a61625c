/*
 * Draws the model's bookmarks and highlights as rows, with the marked words below the cells if
 * wanted, and turns keys into signals or a copy on the clipboard. The delegate sets the row height
 * and paints the cells; drawRow() puts the selection colour under them and the words below. A
 * change of selection is noted as record ids and the first row, because a model reset empties the
 * selection without a signal. keepSelection() then finds the same records in the new rows.
 */
#include "views/bookmarks/BookmarkTable.h"

#include "kit/Icons.h"
#include "kit/Theme.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QHeaderView>
#include <QKeyEvent>
#include <QPainter>
#include <QStyledItemDelegate>

namespace lm
{

namespace
{

constexpr int emptyColumnWidth = 160;

/// Leaves room for the words below the cells: in every row, since a long list is only quick when all are alike.
class Cells : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    // Row height, cell area and the place of the words are all reckoned from this number, so they
    // agree. Zero means that no words are drawn.
    int previewHeight(const QFontMetrics& font) const { return isPreviewShown ? font.height() + look::tight : 0; }

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const QSize cell = QStyledItemDelegate::sizeHint(option, index);
        return {cell.width(), cell.height() + previewHeight(option.fontMetrics)};
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        QStyleOptionViewItem cell = option;
        // The base class lays its text out in the upper part only, which keeps the strip below
        // free for drawRow().
        cell.rect.setHeight(option.rect.height() - previewHeight(option.fontMetrics));
        const CLMBookMark& mark = static_cast<const BookmarkModel&>(*index.model()).at(index.row());
        if (mark.IsHighlight() && !option.state.testFlag(QStyle::State_Selected)) {
            // Black words can be read there in any theme, but not on what the table has drawn below the mouse.
            painter->fillRect(option.rect, markerColor(mark.GetColor()));
            cell.state.setFlag(QStyle::State_MouseOver, false);
        }
        QStyledItemDelegate::paint(painter, cell, index);
    }

    bool isPreviewShown = true;
};

const Cells& cellsOf(const QAbstractItemView& table)
{
    // Holds because the constructor installs a Cells as the delegate; another delegate would make
    // this cast invalid.
    return static_cast<const Cells&>(*table.itemDelegate());
}

} // namespace

BookmarkTable::BookmarkTable(BookmarkModel& bookmarks)
    : ReportTable({})
    , m_bookmarks(bookmarks)
{
    setModel(&bookmarks);
    setItemDelegate(new Cells(this));
    setSelectionMode(ExtendedSelection);
    remember(QStringLiteral("bookmarks"));
    connect(selectionModel(), &QItemSelectionModel::selectionChanged, this, [this] {
        m_selected.clear();
        // Starts past the last row, so that qMin() finds the topmost selected one whatever order
        // the rows come in.
        m_selectedRow = m_bookmarks.rowCount();
        for (const QModelIndex& row : selectionModel()->selectedRows()) {
            m_selected.insert(m_bookmarks.at(row.row()).GetId());
            m_selectedRow = qMin(m_selectedRow, row.row());
        }
    });
    // Connected after setModel(), so the view and its selection model have already dealt with the
    // reset when keepSelection() runs.
    connect(&bookmarks, &QAbstractItemModel::modelReset, this, &BookmarkTable::keepSelection);
}

void BookmarkTable::setPreviewShown(bool shown)
{
    static_cast<Cells*>(itemDelegate())->isPreviewShown = shown;
    // Row heights come from sizeHint(), so the rows must be laid out again when the preview comes
    // or goes.
    scheduleDelayedItemsLayout();
}

const CLMBookMark* BookmarkTable::current() const
{
    // The current cell can lie outside the selection, as after a Ctrl+click that deselects it;
    // then the top of the first range counts. The pointer leads into the model's own records, so
    // copy the record before doing what may reload them.
    const QItemSelection rows = selectionModel()->selection();
    if (rows.isEmpty())
        return nullptr;
    return &m_bookmarks.at(rows.contains(currentIndex()) ? currentIndex().row() : rows.front().top());
}

std::vector<CLMBookMark> BookmarkTable::selected() const
{
    std::vector<CLMBookMark> bookmarks;
    for (const QModelIndex& row : selectionModel()->selectedRows())
        bookmarks.push_back(m_bookmarks.at(row.row()));
    return bookmarks;
}

bool BookmarkTable::hasSelected(bool highlight) const
{
    return std::ranges::any_of(selectionModel()->selectedRows(), [=, this](const QModelIndex& row) {
        return m_bookmarks.at(row.row()).IsHighlight() == highlight;
    });
}

/// The same records; where they are gone, the one that has moved up to their place.
void BookmarkTable::keepSelection()
{
    // The look ahead to row + 1 may ask for a row past the end, hence the check before at().
    const auto isSelected = [this](int row) {
        return row < m_bookmarks.rowCount() && m_selected.contains(m_bookmarks.at(row).GetId());
    };
    QItemSelection kept;
    // Thousands of ranges would take minutes.
    for (int row = 0; row < m_bookmarks.rowCount() && !m_selected.empty(); ++row)
        if (const int first = row; isSelected(row)) {
            // Neighbours become one range: selected rows 3, 4, 5 and 9 give 3 to 5 and 9 to 9.
            while (isSelected(row + 1))
                ++row;
            kept.append(
                QItemSelectionRange(m_bookmarks.index(first, 0), m_bookmarks.index(row, BookmarkModel::colorColumn)));
        }
    // If the last of six rows was deleted, m_selectedRow is 5 and five rows are left, so row 4 is
    // taken. An empty list gives row -1, an invalid index.
    if (kept.isEmpty())
        return setCurrentIndex(m_bookmarks.index(qMin(m_selectedRow, m_bookmarks.rowCount() - 1), 0));
    // This selects by itself and so overwrites m_selected; the ranges must be complete before it,
    // and select() must come after it to bring back the other rows.
    setCurrentIndex(kept.front().topLeft());
    selectionModel()->select(kept, QItemSelectionModel::ClearAndSelect);
}

void BookmarkTable::showEvent(QShowEvent* event)
{
    emit aboutToShow();
    ReportTable::showEvent(event);
    // An empty list can't tell how much room the first bookmarks will need.
    for (int column = 0; !m_bookmarks.rowCount() && column < BookmarkModel::colorColumn; ++column)
        setColumnWidth(column, qMax(columnWidth(column), emptyColumnWidth));
}

void BookmarkTable::drawRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    const CLMBookMark& mark = m_bookmarks.at(index.row());
    const bool isSelected = selectionModel()->isRowSelected(index.row());
    if (isSelected)
        painter->fillRect(option.rect, colors().selected);
    ReportTable::drawRow(painter, option, index);

    const int height = cellsOf(*this).previewHeight(option.fontMetrics);
    if (!height)
        return;
    // In a row 40 pixels high with 18 for the words, they begin 22 below its top. They run across
    // all columns.
    const QRect place = option.rect.adjusted(look::margin, option.rect.height() - height, -look::gap, 0);
    // Line breaks become spaces, so the text stays on one line and can be elided.
    const QString text = QString::fromStdString(mark.GetText()).simplified();
    painter->setFont(option.font);
    painter->setPen(isSelected ? colors().text : mark.IsHighlight() ? QColor(Qt::black) : colors().dim);
    painter->drawText(place, Qt::AlignTop, option.fontMetrics.elidedText(text, Qt::ElideRight, place.width()));
}

void BookmarkTable::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Delete)
        emit deleteWanted();
    else if (event->key() == Qt::Key_F2)
        emit editWanted();
    else if (event->matches(QKeySequence::Copy))
        copyRows();
    else
        ReportTable::keyPressEvent(event);
}

/// Word processors make a table of them.
void BookmarkTable::copyRows() const
{
    QModelIndexList rows = selectionModel()->selectedRows();
    // The selection lists its rows by range, in the order of the clicks; sorted, they are copied
    // as they stand in the table.
    std::sort(rows.begin(), rows.end());
    QStringList lines;
    for (const QModelIndex& row : rows) {
        QStringList cells;
        for (int column = 0; column < model()->columnCount(); ++column)
            cells += row.siblingAtColumn(column).data().toString();
        // Without simplified(), a tab or line break in the text would split the cell or the row.
        if (cellsOf(*this).isPreviewShown)
            cells += QString::fromStdString(m_bookmarks.at(row.row()).GetText()).simplified();
        lines += cells.join(u'\t');
    }
    if (!lines.isEmpty())
        QGuiApplication::clipboard()->setText(lines.join(u'\n'));
}

} // namespace lm
