#include "shell/TabGroup.h"

#include "kit/Theme.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QPointingDevice>
#include <QStyle>
#include <QStyleOption>
#include <QToolButton>
#include <QWheelEvent>

using namespace lm;

namespace
{

/// How far beside the bar a tab is still being sorted, not taken away.
constexpr int reach = 12;

} // namespace

void lm::markActive(QWidget* holder, QWidget* painted, bool isActive)
{
    if (holder->property("active") == isActive)
        return;
    holder->setProperty("active", isActive);
    painted->style()->unpolish(painted);
    painted->style()->polish(painted);
}

/// At each changed title, and at many a click, Qt lays the tabs out from the first one on, and then scrolls only as far
/// as the current one needs it. They go back to where one sees them. Qt lets nobody but a touchpad scroll them so, and
/// leaves the buttons that close them behind.
void TabBar::tabLayoutChange()
{
    const int laidOutAt = tabRect(0).left();
    const QPoint step(m_seenAt - laidOutAt, 0);
    const QPointingDevice touchpad({}, 0, QInputDevice::DeviceType::TouchPad, QPointingDevice::PointerType::Finger,
                                   QInputDevice::Capability::PixelScroll, 1, 0);
    QWheelEvent scroll({}, {}, step, step, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false,
                       Qt::MouseEventSynthesizedByApplication, &touchpad);
    QTabBar::wheelEvent(&scroll);
    for (QAbstractButton* const button : findChildren<QAbstractButton*>(Qt::FindDirectChildrenOnly)) {
        if (qobject_cast<QToolButton*>(button))
            button->raise(); // the arrows that scroll the bar lie on its tabs, also on the buttons that close them
        else
            button->move(button->x() + tabRect(0).left() - laidOutAt, button->y());
    }
}

void TabBar::paintEvent(QPaintEvent* event)
{
    m_seenAt = tabRect(0).left();
    QTabBar::paintEvent(event);
}

bool TabBar::isSlip(int closedTab)
{
    const std::optional<QPoint> pressed = std::exchange(m_pressed, std::nullopt);
    return pressed && closedTab != currentIndex() &&
           (QCursor::pos() - *pressed).manhattanLength() < QApplication::startDragDistance();
}

void TabBar::mousePressEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        m_pressed = event->globalPosition().toPoint();
    QTabBar::mousePressEvent(event);
}

void TabBar::leaveEvent(QEvent* event)
{
    m_pressed.reset();
    QTabBar::leaveEvent(event);
}

void TabBar::mouseMoveEvent(QMouseEvent* event)
{
    const bool isDragging = event->buttons() & Qt::LeftButton && currentIndex() >= 0;
    if (!m_isOutside && isDragging && !rect().adjusted(-reach, -reach, reach, reach).contains(event->pos())) {
        m_isOutside = true;
        // Ends the bar's own sorting.
        QMouseEvent release(QEvent::MouseButtonRelease, event->position(), event->globalPosition(), Qt::LeftButton,
                            Qt::NoButton, event->modifiers());
        QTabBar::mouseReleaseEvent(&release);
    }
    if (m_isOutside)
        emit draggedOutside(event->globalPosition().toPoint());
    else
        QTabBar::mouseMoveEvent(event);
}

void TabBar::mouseReleaseEvent(QMouseEvent* event)
{
    if (std::exchange(m_isOutside, false))
        emit droppedOutside(event->globalPosition().toPoint());
    else
        QTabBar::mouseReleaseEvent(event);
}

TabGroup::TabGroup(QWidget* parent)
    : QTabWidget(parent)
{
    setTabBar(new TabBar);
    tabBar()->setFocusPolicy(Qt::NoFocus); // until it has a tab
    setDocumentMode(true);
    setMovable(true);
    setElideMode(Qt::ElideMiddle); // many begin alike, such as the volumes of a book
    tabBar()->setSelectionBehaviorOnRemove(QTabBar::SelectPreviousTab);
}

/// The picture of the buttons that close tabs takes a while to find. When a window is first shown, its page is already
/// on the way.
bool TabGroup::event(QEvent* event)
{
    if (event->type() == QEvent::Polish)
        setTabsClosable(true);
    return QTabWidget::event(event);
}

void TabGroup::contextMenuEvent(QContextMenuEvent* event)
{
    // What a page doesn't answer itself arrives here too.
    const QPoint position = tabBar()->mapFromGlobal(event->globalPos());
    if (position.y() < tabBar()->height())
        emit menuRequested(widget(tabBar()->tabAt(position)), event->globalPos());
}

/// Qt gives the pages their room once they are shown. The browser engine would lay out a text at a wrong width first,
/// and then once more.
void TabGroup::resizeEvent(QResizeEvent* event)
{
    QTabWidget::resizeEvent(event);
    if (isVisible() || !count())
        return;
    QStyleOptionTabWidgetFrame option;
    initStyleOption(&option);
    currentWidget()->parentWidget()->setGeometry(
        style()->subElementRect(QStyle::SE_TabWidgetTabContents, &option, this));
}

void TabGroup::paintEvent(QPaintEvent* event)
{
    QTabWidget::paintEvent(event);
    if (count())
        return;
    QPainter painter(this);
    painter.setPen(colors().dim);
    painter.drawText(
        rect(), Qt::AlignCenter | Qt::TextWordWrap,
        tr("Open a book from the library to read it here.\nWhere the library is hidden, choose File, Library."));
}
