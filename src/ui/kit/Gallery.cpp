/*
 * Shows items in a grid as pictures or font samples, of which one may be checked and one looked
 * at. Mouse and keys both go through lookAt(), which emits hovered() or left() when the item
 * looked at changes, and then choose(), which checks that item and emits chosen(). Painting and
 * hit testing share rectOf(), so a click meets the cell that was drawn, even when rows are
 * scrolled away. The scroll position comes from hiddenRows(), which follows the checked item or
 * the one reached by keys.
 */
#include "kit/Gallery.h"

#include "kit/ScreenReader.h"
#include "kit/Theme.h"

#include <QAccessibleWidget>
#include <QApplication>
#include <QHelpEvent>
#include <QKeyEvent>
#include <QMenu>
#include <QPainter>
#include <QToolTip>
#include <QWidgetAction>

#include <algorithm>

namespace lm
{

namespace
{

QAccessibleInterface* describe(const QString&, QObject* object)
{
    auto* const gallery = qobject_cast<Gallery*>(object);
    return gallery ? new QAccessibleWidget(gallery, QAccessible::ComboBox) : nullptr;
}

} // namespace

Gallery::Gallery(std::vector<GalleryItem> items, QSize itemSize, int columns, QWidget* parent)
    : QWidget(parent)
    , m_items(std::move(items))
    , m_itemSize(itemSize)
    , m_columns(columns)
{
    QAccessible::installFactory(describe);
    setMouseTracking(true);
    setFocusPolicy(Qt::TabFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

QSize Gallery::sizeHint() const
{
    // Rounds up, so that a last row that isn't full counts: 7 items in 3 columns give (7 + 2) / 3
    // = 3 rows.
    const int rows = (static_cast<int>(m_items.size()) + m_columns - 1) / m_columns;
    return {m_columns * m_itemSize.width(), rows * m_itemSize.height()};
}

void Gallery::setChecked(int id)
{
    m_checked = id;
    update();
    nameItem();
}

/// Readers who don't see the pictures hear which one they look at, or which one holds.
void Gallery::nameItem()
{
    // The item looked at goes before the checked one; an id that no item has gives an empty name.
    const int id = m_hot >= 0 ? m_items[m_hot].id : m_checked;
    const auto item = std::ranges::find(m_items, id, &GalleryItem::id);
    const QString name = item == m_items.end() ? QString() : item->text;
    if (name == accessibleName())
        return;
    setAccessibleName(name);
    if (hasFocus())
        say(name); // they take it for a box that drops down, and its name for what they know already
}

QMenu* Gallery::makeMenu(QWidget* parent)
{
    auto* const menu = new QMenu(parent);
    auto* const action = new QWidgetAction(menu);
    // The action takes ownership of its default widget, so from here on the gallery is destroyed
    // with the menu.
    action->setDefaultWidget(this);
    menu->addAction(action);
    // The loop closes the innermost pop-up first. One that refuses would stay the active one, so
    // the loop has to stop there or it would never end.
    connect(this, &Gallery::chosen, menu, [] { // with those that led to it
        while (QWidget* const open = QApplication::activePopupWidget())
            if (!open->close())
                break;
    });
    connect(menu, &QMenu::aboutToShow, this, [this] { setFocus(); });
    return menu;
}

int Gallery::columnsShown() const
{
    // Never less than 1, even in a widget narrower than one item, because the callers divide by
    // it.
    return std::clamp(width() / m_itemSize.width(), 1, m_columns);
}

// Rows scrolled off at the top. With 20 items in 4 columns, 3 rows in sight and item 10 checked,
// the item is in row 2, one row above it stays visible, and so 1 row is hidden; the most would be
// 5 - 3 = 2.
int Gallery::hiddenRows() const
{
    const int rowsShown = std::max(1, height() / m_itemSize.height());
    const auto isChecked = [&](const GalleryItem& item) { return item.id == m_checked; };
    const int checked = static_cast<int>(std::ranges::find_if(m_items, isChecked) - m_items.begin());
    const int count = static_cast<int>(m_items.size());
    // With nothing checked, the search ends at count, and count % count starts at the top. There
    // must be at least one item: rectOf() is asked just for items that exist.
    const int focus = m_hot >= 0 && hasFocus() ? m_hot : checked % count;
    const int most = std::max(0, (count - 1) / columnsShown() + 1 - rowsShown);
    if (!underMouse() || hasFocus()) // else another one would come below the pointer before he clicks again
        m_hiddenRows = focus / columnsShown() - std::max(0, rowsShown - 2); // the next larger size is in sight, too
    return m_hiddenRows = std::clamp(m_hiddenRows, 0, most);
}

QRect Gallery::rectOf(int index) const
{
    // The columns share the whole width: 250 pixels for items 80 wide, with 3 columns allowed,
    // make cells of 83. Hidden rows get a negative top and so lie outside the widget, where no
    // pointer hits them.
    const int columns = columnsShown();
    const int cellWidth = width() / columns;
    return {index % columns * cellWidth, (index / columns - hiddenRows()) * m_itemSize.height(), cellWidth,
            m_itemSize.height()};
}

int Gallery::indexAt(const QPoint& point) const
{
    for (int i = 0; i < static_cast<int>(m_items.size()); ++i) {
        if (rectOf(i).contains(point))
            return i;
    }
    return -1;
}

void Gallery::paintEvent(QPaintEvent*)
{
    const Colors& theme = colors();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    for (int i = 0; i < static_cast<int>(m_items.size()); ++i) {
        const GalleryItem& item = m_items[i];
        const QRect cell = rectOf(i);
        if (!cell.intersects(rect()))
            continue;
        if (i == m_hot || item.id == m_checked) {
            // An item both checked and looked at shows both: the outline of the one and the
            // filling of the other.
            painter.setPen(item.id == m_checked ? QPen(theme.accent) : QPen(Qt::NoPen));
            painter.setBrush(i == m_hot ? theme.hover : theme.selected);
            painter.drawRoundedRect(QRectF(cell).adjusted(1.5, 1.5, -1.5, -1.5), 3, 3);
        }
        QRect picture = cell.adjusted(look::tight, look::tight, -look::tight, -look::tight);
        painter.setPen(isEnabled() ? theme.text : theme.dim);
        const int line = fontMetrics().height();
        // The text is drawn only where a line for it leaves enough height for the picture, which
        // then gives up that line at the bottom.
        if (!item.text.isEmpty() && cell.height() >= 2 * line + look::gap) {
            painter.setFont(look::small());
            painter.drawText(picture, Qt::AlignHCenter | Qt::AlignBottom,
                             painter.fontMetrics().elidedText(item.text, Qt::ElideRight, picture.width()));
            picture.adjust(0, 0, 0, -line);
        }
        if (item.icon.isNull()) {
            const QString sample = QStringLiteral("Aa");
            QFont font = item.font;
            const int width = QFontMetrics(font).horizontalAdvance(sample);
            // Shrinks a wide font to fit and never enlarges one: a sample 60 pixels wide at size
            // 24 in a picture 40 wide gets 24 * 40 / 60 = 16.
            font.setPixelSize(QFontInfo(font).pixelSize() * std::min(width, picture.width()) / width);
            painter.setFont(font);
            painter.drawText(picture, Qt::AlignCenter, sample);
        } else {
            item.icon.paint(&painter, picture, Qt::AlignCenter, isEnabled() ? QIcon::Normal : QIcon::Disabled);
        }
    }
}

void Gallery::lookAt(int index)
{
    // Mouse moves within one cell end here, so listeners hear of each change once. An index of -1
    // means that no item is looked at.
    if (index == m_hot)
        return;
    m_hot = index;
    update();
    nameItem();
    if (index >= 0)
        emit hovered(m_items[index].id);
    else
        emit left();
}

// With m_hot already at -1, the hiding of a menu that closes on chosen() finds no change in
// lookAt(), and no left() follows the choice.
void Gallery::choose()
{
    if (m_hot < 0)
        return;
    // The look is over before anybody hears of the choice: nothing may take it back.
    const int id = m_items[std::exchange(m_hot, -1)].id;
    setChecked(id);
    emit chosen(id);
}

bool Gallery::event(QEvent* event)
{
    if (event->type() == QEvent::ToolTip) {
        auto* const help = static_cast<QHelpEvent*>(event);
        const int index = indexAt(help->pos());
        // Between the cells the text is empty, which hides a tool tip still showing.
        QToolTip::showText(help->globalPos(), index >= 0 ? m_items[index].text : QString(), this);
        return true;
    }
    return QWidget::event(event);
}

void Gallery::mouseMoveEvent(QMouseEvent* event)
{
    lookAt(indexAt(event->position().toPoint()));
}

void Gallery::mouseReleaseEvent(QMouseEvent* event)
{
    // The last choice has reset m_hot, so a further click without a move in between must find its
    // item anew. A release outside the cells gives -1, and choose() then does nothing.
    lookAt(indexAt(event->position().toPoint()));
    if (event->button() == Qt::LeftButton)
        choose();
}

void Gallery::leaveEvent(QEvent*)
{
    lookAt(-1);
}

void Gallery::hideEvent(QHideEvent*)
{
    // No leave event need come when a menu closes, so a look that ended without a choice is taken
    // back here.
    lookAt(-1);
}

void Gallery::focusOutEvent(QFocusEvent*)
{
    lookAt(-1);
}

void Gallery::keyPressEvent(QKeyEvent* event)
{
    const int count = static_cast<int>(m_items.size());
    const auto isChecked = [&](const GalleryItem& item) { return item.id == m_checked; };
    // This is count if nothing is looked at or checked; the first arrow key then goes to item 0,
    // whatever its direction.
    const int now = m_hot >= 0 ? m_hot : static_cast<int>(std::ranges::find_if(m_items, isChecked) - m_items.begin());
    // Steps stop at the ends instead of wrapping: among 10 items in 4 columns, Down from item 7
    // gives 11, cut to 9.
    const auto move = [&](int by) { lookAt(now == count ? 0 : std::clamp(now + by, 0, count - 1)); };
    switch (event->key()) {
    case Qt::Key_Left:
        return move(-1);
    case Qt::Key_Right:
        return move(1);
    case Qt::Key_Up:
        return move(-columnsShown());
    case Qt::Key_Down:
        return move(columnsShown());
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Space:
        move(0); // without a step before, that is the one that holds
        return choose();
    default:
        QWidget::keyPressEvent(event);
    }
}

} // namespace lm
