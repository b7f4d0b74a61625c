#include "kit/SmallScreens.h"

#include "kit/WindowPos.h"

#include <QBoxLayout>
#include <QDialog>
#include <QEvent>
#include <QMenu>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QStyle>

#include <utility>

namespace lm
{

namespace
{

/// All but the buttons, which come last.
void scrollPage(QBoxLayout& layout, int widest)
{
    auto* const page = new QWidget;
    auto* const lines = new QVBoxLayout(page);
    lines->setContentsMargins({});
    while (layout.count() > 1) {
        QLayoutItem* const line = layout.takeAt(0);
        if (QWidget* const widget = line->widget()) {
            lines->addWidget(widget); // which is then the page's
            delete line;
        } else if (QLayout* const parts = line->layout()) {
            lines->addLayout(parts);
        } else {
            lines->addItem(line);
        }
    }
    auto* const scroller = new QScrollArea;
    scroller->setFrameShape(QFrame::NoFrame);
    scroller->setWidgetResizable(true);
    scroller->setWidget(page);
    const int bar = scroller->verticalScrollBar()->sizeHint().width();
    scroller->setMinimumWidth(std::min(page->minimumSizeHint().width() + bar, widest));
    layout.insertWidget(0, scroller, 1);
}

void fitScreen(QDialog& dialog)
{
    const QSize room = roomOn(*dialog.screen());
    const QSize wanted = dialog.size().expandedTo(dialog.sizeHint());
    auto* const layout = qobject_cast<QBoxLayout*>(dialog.layout());
    const bool isTall = layout && layout->totalMinimumSize().height() > room.height();
    if (isTall && layout->count() > 1) {
        const QMargins margins = layout->contentsMargins();
        scrollPage(*layout, room.width() - margins.left() - margins.right());
        layout->activate();
    }
    if (isTall || dialog.height() > room.height() || dialog.width() > room.width())
        dialog.resize(wanted.boundedTo(room));
}

/// When a command in it changes, a menu that scrolls takes all the height that it would like to have.
void fitScreen(QMenu& menu)
{
    const int room = menu.screen()->geometry().bottom() + 1 - menu.y();
    if (menu.height() > room)
        menu.resize(menu.width(), room);
}

} // namespace

/// Where an entry ends at the wrong pixel, the arrow below it moves nothing, however long the mouse rests there.
void SmallScreens::keepScrolling(QMenu& menu)
{
    const QRect last = menu.actionGeometry(menu.actions().value(menu.actions().size() - 1));
    const int arrow = menu.style()->pixelMetric(QStyle::PM_MenuScrollerHeight, nullptr, &menu);
    const bool isAtArrow = menu.mapFromGlobal(QCursor::pos()).y() >= menu.height() - arrow;
    const QPoint before = std::exchange(m_lastEntry, last.topLeft());
    if (isAtArrow && last.top() >= menu.height() - arrow && before == m_lastEntry)
        menu.resize(menu.width(), menu.height() - 1);
}

bool SmallScreens::eventFilter(QObject* object, QEvent* event)
{
    if (auto* const menu = qobject_cast<QMenu*>(object)) {
        if (event->type() == QEvent::Resize && menu->isVisible())
            fitScreen(*menu);
        if (event->type() == QEvent::Timer)
            keepScrolling(*menu);
        return false;
    }
    auto& dialog = static_cast<QDialog&>(*object);
    if (event->type() == QEvent::Show || (event->type() == QEvent::LayoutRequest && dialog.isVisible()))
        fitScreen(dialog);
    // Some of Qt's questions get their size before their place, and would keep the corner.
    const bool hasPlace = !dialog.geometry().topLeft().isNull();
    if (event->type() == QEvent::Resize && dialog.isVisible() && hasPlace && !event->spontaneous())
        dialog.setGeometry(onScreen(dialog.geometry()));
    return false;
}

} // namespace lm
