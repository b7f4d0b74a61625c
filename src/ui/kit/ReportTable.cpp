#include "kit/ReportTable.h"

#include "base/TextOrder.h"
#include "core/AppPaths.h"
#include "core/UserArchive.h"
#include "kit/MenuSearch.h"
#include "kit/SavedState.h"
#include "kit/Theme.h"
#include "kit/Tree.h"
#include "kit/WholeText.h"

#include <QApplication>
#include <QFocusEvent>
#include <QHeaderView>
#include <QPainter>
#include <QStandardItemModel>
#include <QStyledItemDelegate>

#include <functional>
#include <ranges>

namespace lm
{

namespace
{

/// Stands before stored widths that nobody chose.
constexpr std::string_view fitted = "fitted ";

/// Without the last column, which takes what is left.
QList<int> widths(const QTreeView& table)
{
    QList<int> all;
    for (int column = 0; column + 1 < table.header()->count(); ++column)
        all += table.columnWidth(column);
    return all;
}

/// Times have no seconds, those of today no date.
class Cells : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QString displayText(const QVariant& value, const QLocale& locale) const override
    {
        if (value.typeId() != QMetaType::QDateTime)
            return QStyledItemDelegate::displayText(value, locale);
        const QDateTime time = value.toDateTime();
        const QString clock =
            locale.toString(time.time(), locale.timeFormat(QLocale::ShortFormat).remove(QStringLiteral(":ss")));
        const bool isToday = time.date() == QDate::currentDate();
        return isToday ? clock : locale.toString(time.date(), QLocale::ShortFormat) + u' ' + clock;
    }
};

/// Texts sort as in the user's language: ἀγάπη before λόγος.
class Cell : public QStandardItem
{
public:
    bool operator<(const QStandardItem& other) const override
    {
        const int role = model()->sortRole();
        const QVariant mine = data(role), others = other.data(role);
        const bool areTexts = mine.typeId() == QMetaType::QString && others.typeId() == QMetaType::QString;
        return areTexts ? textOrder().compare(mine.toString(), others.toString()) < 0 : QStandardItem::operator<(other);
    }
};

/// Screen readers hear what is shown.
class Rows : public QStandardItemModel
{
public:
    Rows(int columns, ReportTable* table)
        : QStandardItemModel(0, columns, table)
        , m_table(*table)
    {
    }

    QVariant data(const QModelIndex& cell, int role) const override
    {
        if (role != Qt::AccessibleTextRole)
            return QStandardItemModel::data(cell, role);
        const QVariant known = QStandardItemModel::data(cell, Qt::DisplayRole);
        const auto* const shown = qobject_cast<const QStyledItemDelegate*>(m_table.itemDelegateForIndex(cell));
        const bool isTime = known.typeId() == QMetaType::QDateTime;
        return isTime && shown ? shown->displayText(known, m_table.locale()) : known;
    }

private:
    const ReportTable& m_table;
};

} // namespace

ReportTable::ReportTable(const QStringList& headings, QWidget* parent)
    : QTreeView(parent)
    , m_rows(new Rows(static_cast<int>(headings.size()), this))
{
    m_rows->setHorizontalHeaderLabels(headings);
    setModel(m_rows);
    setItemDelegate(new Cells(this));
    useTreeFont(this);
    setRootIsDecorated(false);
    setUniformRowHeights(true);
    setAllColumnsShowFocus(true);
    setEditTriggers(NoEditTriggers);
    setSelectionMode(ExtendedSelection);
    header()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    header()->setSectionsMovable(false);
    // In the order of the rows until a heading is clicked.
    header()->setSortIndicator(-1, Qt::AscendingOrder);
    setSortingEnabled(true);
    connect(this, &QTreeView::clicked, this, [this](const QModelIndex& row) { emit rowChosen(dataOf(row)); });
    connect(this, &QTreeView::pressed, this, [this](const QModelIndex& row) {
        if (QGuiApplication::mouseButtons() != Qt::LeftButton) // as in a Tree
            emit rowChosen(dataOf(row));
    });
    m_fitTimer.setSingleShot(true);
    connect(&m_fitTimer, &QTimer::timeout, this, &ReportTable::fitColumns);
    connect(m_rows, &QStandardItemModel::rowsInserted, &m_fitTimer, qOverload<>(&QTimer::start));
}

void ReportTable::remember(const QString& name)
{
    m_entry = MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), name + QStringLiteral(".columns"));
    m_stored = ReadUserArchiveText(m_entry).value_or("");
    const bool isChosen = !m_stored.starts_with(fitted);
    if (header()->restoreState(unpackState(m_stored.substr(isChosen ? 0 : fitted.size()))))
        m_fitted = isChosen ? QList<int>() : widths(*this);
}

void ReportTable::showEvent(QShowEvent* event)
{
    QTreeView::showEvent(event);
    fitColumns();
}

/// Tiled anew, a window is as narrow as a finger for a moment.
void ReportTable::resizeEvent(QResizeEvent* event)
{
    QTreeView::resizeEvent(event);
    m_fitTimer.start();
}

/// Who comes by the keys is in a row; Qt leaves it unmarked, and a table of one row knows no way to mark it. Who came
/// while it was empty is in none.
void ReportTable::focusInEvent(QFocusEvent* event)
{
    const QPersistentModelIndex before = currentIndex();
    QTreeView::focusInEvent(event);
    const int first = isNewestLast() ? model()->rowCount() - 1 : 0;
    if (event->reason() != Qt::MouseFocusReason && !selectionModel()->hasSelection())
        setCurrentIndex(before.isValid() ? QModelIndex(before) : model()->index(first, 0));
}

void ReportTable::keyPressEvent(QKeyEvent* event)
{
    const QPersistentModelIndex before = currentIndex();
    QTreeView::keyPressEvent(event);
    if (currentIndex().isValid() && currentIndex().row() != before.row())
        emit rowChosen(currentData());
}

bool ReportTable::isNewestLast() const
{
    return m_isNewestLast && header()->sortIndicatorSection() < 0;
}

/// Names may stand behind a time, or a title that all rows have. One letter, typed again and again, leads from name to
/// name; more of them stay where one was, if that begins so, too.
void ReportTable::keyboardSearch(const QString& typed)
{
    const bool isBegun = m_sinceLetter.isValid() && !m_sinceLetter.hasExpired(QApplication::keyboardInputInterval());
    m_typed = isBegun ? m_typed + typed : typed;
    m_sinceLetter.start();
    if (!isBegun)
        m_before = currentIndex();
    const int rows = model()->rowCount(), step = isNewestLast() ? -1 : 1;
    const auto find = [&](int row, const std::function<bool(const QString&)>& isMeant) {
        for (int column = 0; column < model()->columnCount(); ++column)
            for (int i = 0; i < rows; ++i)
                if (const QModelIndex cell = model()->index((row + i * step + rows) % rows, column);
                    isMeant(cell.data().toString()))
                    return cell;
        return QModelIndex();
    };
    const auto beginsWith = [](const QString& start) {
        return [start](const QString& name) { return name.startsWith(start, Qt::CaseInsensitive); };
    };
    const int first = isNewestLast() ? rows - 1 : std::max(m_before.row(), 0);
    QModelIndex found;
    if (isNewestLast() || m_typed.size() > 1) {
        found = find(first, [this](const QString& name) { return !name.compare(m_typed, Qt::CaseInsensitive); });
        if (!found.isValid())
            found = find(first, beginsWith(m_typed));
    }
    if (!found.isValid() && m_typed.count(m_typed.front(), Qt::CaseInsensitive) == m_typed.size())
        found = find(currentIndex().row() + step, beginsWith(m_typed.first(1)));
    if (!found.isValid())
        found = find(first, [this](const QString& name) { return hasWord(name, m_typed); });
    // Else Enter and Delete do nothing that wasn't meant.
    found.isValid() ? setCurrentIndex(found) : selectionModel()->clear();
}

/// Until the user chooses their widths. Where there is no room to read them all, the table moves sideways.
void ReportTable::fitColumns()
{
    constexpr int readableLetters = 16;
    const bool isChosen = m_fitted && *m_fitted != widths(*this);
    if (isChosen || !isVisible() || !model()->rowCount())
        return;
    const int readable = fontMetrics().averageCharWidth() * readableLetters;
    // One long title mustn't push the other columns out of sight.
    const int most = std::max(viewport()->width() * 2 / (header()->count() + 1), readable);
    const int last = header()->count() - 1;
    int left = viewport()->width();
    QList<int> fitting;
    for (int column = 0; column < last; ++column) {
        resizeColumnToContents(column);
        fitting += std::min(columnWidth(column), most);
        left -= fitting.back();
    }
    // Nor may it cut the last one, where dates stand: the widest ones give way.
    const int lastWanted = std::min(std::max(sizeHintForColumn(last), header()->sectionSizeHint(last)), most);
    for (int missing = lastWanted - left; missing > 0 && last > 0; --missing)
        if (int& widest = *std::ranges::max_element(fitting); widest > readable)
            --widest;
    for (int column = 0; column < last; ++column)
        setColumnWidth(column, std::max(fitting[column], header()->minimumSectionSize()));
    if (header()->stretchLastSection())
        setColumnWidth(last, std::min(lastWanted, readable)); // it takes what is left, but never less than it had
    m_fitted = widths(*this);
}

/// Larger letters need more room.
void ReportTable::changeEvent(QEvent* event)
{
    QTreeView::changeEvent(event);
    if (event->type() == QEvent::FontChange)
        m_fitTimer.start();
}

void ReportTable::hideEvent(QHideEvent* event)
{
    QTreeView::hideEvent(event);
    if (m_entry.empty() || !m_fitted)
        return;
    std::string state = packState(header()->saveState());
    if (*m_fitted == widths(*this))
        state.insert(0, fitted);
    const StoredSoon soon;
    if (std::exchange(m_stored, state) != state)
        WriteUserArchiveEntry(m_entry, state);
}

void ReportTable::paintEvent(QPaintEvent* event)
{
    QTreeView::paintEvent(event);
    if (m_emptyText.isEmpty() || model()->rowCount() > 0)
        return;
    QPainter painter(viewport());
    painter.setPen(colors().dim);
    const QRect room = viewport()->rect().adjusted(look::gap, look::gap, -look::gap, -look::gap);
    painter.drawText(room, Qt::AlignLeft | Qt::AlignTop | Qt::TextWordWrap, m_emptyText);
}

bool ReportTable::viewportEvent(QEvent* event)
{
    return showWholeText(*this, event) || QTreeView::viewportEvent(event);
}

void ReportTable::addRow(const QVariantList& cells, const QVariant& data, const QIcon& icon)
{
    QList<QStandardItem*> row;
    for (const QVariant& cell : cells) {
        auto* const item = new Cell;
        item->setData(cell, Qt::DisplayRole);
        row.append(item);
    }
    row.first()->setData(data, Qt::UserRole);
    row.first()->setIcon(icon);
    m_rows->appendRow(row);
}

void ReportTable::clear()
{
    m_rows->setRowCount(0);
}

QVariant ReportTable::currentData() const
{
    return selectionModel()->hasSelection() ? dataOf(currentIndex()) : QVariant();
}

QVariant ReportTable::dataOf(const QModelIndex& index)
{
    return index.siblingAtColumn(0).data(Qt::UserRole);
}

} // namespace lm
