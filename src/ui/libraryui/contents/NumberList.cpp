#include "libraryui/contents/NumberList.h"

#include "kit/Theme.h"
#include "kit/Tree.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScrollBar>
#include <QStyledItemDelegate>

using namespace lm;

namespace
{

std::uint32_t numberOf(const QListWidgetItem* item)
{
    return item->data(Qt::UserRole).toUInt();
}

/// The whole cell can be clicked, not the text alone. Where letters are large, it is the number that counts.
class CellDelegate : public QStyledItemDelegate
{
public:
    explicit CellDelegate(QListView* list)
        : QStyledItemDelegate(list)
        , m_list(*list)
    {
    }
    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override { return m_list.gridSize(); }
    QString displayText(const QVariant& value, const QLocale&) const override
    {
        const QString text = value.toString();
        if (m_list.flow() == QListView::TopToBottom)
            return text; // names of books
        const QAbstractItemModel& items = *m_list.model();
        const QString longest = items.index(items.rowCount() - 1, 0).data().toString();
        const int needed = m_list.fontMetrics().horizontalAdvance(longest) + look::gap;
        return needed <= m_list.gridSize().width() ? text : text.section(QLatin1Char(' '), -1);
    }

private:
    const QListView& m_list;
};

} // namespace

NumberList::NumberList(int columns, Flow flow, QWidget* parent)
    : QListWidget(parent)
    , m_columns(columns)
{
    useTreeFont(this);
    setFlow(flow);
    setWrapping(true);
    setResizeMode(Adjust);
    setItemDelegate(new CellDelegate(this));
    setMouseTracking(true);
    connect(this, &QListWidget::itemClicked, this, [this](QListWidgetItem* item) { emit chosen(numberOf(item)); });
    connect(this, &QListWidget::itemEntered, this, [this](QListWidgetItem* item) {
        if (m_isPointing) // and didn't scroll under a pointer that rests
            emit pointedAt(numberOf(item));
    });
    connect(this, &QListWidget::currentItemChanged, this, [this](QListWidgetItem* item) {
        if (item)
            emit pointedAt(numberOf(item));
    });
}

void NumberList::add(std::uint32_t number, const QString& text)
{
    auto* const item = new QListWidgetItem(text, this);
    item->setData(Qt::UserRole, number);
}

void NumberList::setCurrentNumber(std::uint32_t number)
{
    for (int row = 0; row < count(); ++row)
        if (numberOf(item(row)) == number)
            setCurrentRow(row);
}

void NumberList::keyboardSearch(const QString& typed)
{
    constexpr int longestPause = 2'000; // of one who looks for his keys, in milliseconds
    if (!m_sinceSign.isValid() || m_sinceSign.hasExpired(longestPause))
        m_text.clear();
    m_text += typed;
    m_sinceSign.start();
    if (m_read && m_read(m_text))
        return;
    bool isDigit = false;
    const std::uint32_t digit = typed.toUInt(&isDigit);
    if (!isDigit || !findItems(typed, Qt::MatchStartsWith).isEmpty())
        return QListWidget::keyboardSearch(typed);
    const bool goesOn = m_sinceDigit.isValid() && !m_sinceDigit.hasExpired(QApplication::keyboardInputInterval());
    m_typed = goesOn ? m_typed * 10 + digit : digit;
    m_sinceDigit.start();
    // Behind the name of a book it is none of the next books.
    if (const QList<QListWidgetItem*> named = findItems(QStringLiteral(" %1").arg(m_typed), Qt::MatchEndsWith);
        !named.isEmpty())
        setCurrentItem(named.front());
}

void NumberList::resizeEvent(QResizeEvent* event)
{
    // The view keeps room for a scroll bar that isn't there.
    const int width = viewport()->width() - verticalScrollBar()->sizeHint().width();
    int columns = m_columns, height = fontMetrics().height() + look::gap, leastWidth = 0;
    if (flow() == TopToBottom && count() > 0) { // on a small screen, lines stand closer together, then in more columns
        for (int row = 0; row < count(); ++row) // which may be scrolled, but must be readable
            leastWidth = std::max(leastWidth, fontMetrics().horizontalAdvance(item(row)->text()) + look::gap);
        const int least = fontMetrics().height() + look::tight;
        const int room = maximumViewportSize().height() - horizontalScrollBar()->sizeHint().height() - look::tight;
        const auto divide = [this](int parts) { return (count() + parts - 1) / parts; };
        columns = std::max(columns, divide(std::max(1, room / least)));
        height = std::clamp(room / divide(columns), least, height);
    }
    setGridSize({std::max(width / columns, leastWidth), height});
    QListWidget::resizeEvent(event);
    doItemsLayout(); // now, and not a moment later
    scrollTo(currentIndex());
}

void NumberList::showEvent(QShowEvent* event)
{
    m_pointer = QCursor::pos();
    m_isPointing = false;
    QListWidget::showEvent(event);
}

/// The system also tells of a pointer that rests where the list came up. It means nothing there. Where pixels are
/// scaled, its place is rounded.
void NumberList::mouseMoveEvent(QMouseEvent* event)
{
    m_isPointing |= (event->globalPosition().toPoint() - m_pointer).manhattanLength() > 2;
    if (m_isPointing)
        QListWidget::mouseMoveEvent(event);
}

/// What the pointer only passed isn't meant.
void NumberList::leaveEvent(QEvent* event)
{
    QListWidget::leaveEvent(event);
    if (currentItem())
        emit pointedAt(numberOf(currentItem()));
}

void NumberList::keyPressEvent(QKeyEvent* event)
{
    if ((event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) && currentItem())
        return emit chosen(numberOf(currentItem()));
    const int before = currentRow();
    QListWidget::keyPressEvent(event);
    // Whoever doesn't see that the numbers stand in rows goes on to the next one, too, when there is no row below.
    const int step = event->key() == Qt::Key_Down ? 1 : event->key() == Qt::Key_Up ? -1 : 0;
    if (step && currentRow() == before && item(before + step))
        setCurrentRow(before + step);
}
