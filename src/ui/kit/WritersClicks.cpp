/*
 * Watches the clicks of the whole application for the sake of the text being written.
 * eventFilter() notes in s_textLeft which text had the keyboard before a press; writeOn() gives it
 * back once the button is released from a scroll bar or a folder's arrow. A left click that closes
 * a menu above a text is repeated there by clickLater(). Both are queued, to run after the current
 * event.
 */
#include "kit/WritersClicks.h"

#include "kit/TextKeys.h"
#include "kit/TypedAhead.h"

#include <QApplication>
#include <QMouseEvent>
#include <QScrollBar>
#include <QTreeView>
#include <QWindow>

namespace lm
{

namespace
{

/// Once the menu has closed.
void clickLater(QWidget* text, const QMouseEvent& click)
{
    // Copies what it needs of the click, because the event is gone by then. With the text as
    // context, the call is dropped if the text is deleted first.
    const auto again = [text, where = click.globalPosition(), keys = click.modifiers(), time = click.timestamp()] {
        QWindow* const window = text->window()->windowHandle();
        const QWidget* const dialog = QApplication::activeModalWidget();
        // Much may have changed since the click: it is repeated only if the same text still lies
        // there, without the keys, and no other dialog or menu is in front.
        if (!window || (dialog && dialog != text->window()) || text->hasFocus() || QApplication::activePopupWidget() ||
            QApplication::widgetAt(where.toPoint()) != text)
            return;
        text->setFocus(Qt::MouseFocusReason);
        // The filter sees these two as well, and with the menu gone takes the press for an
        // ordinary one.
        for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
            const bool isDown = type == QEvent::MouseButtonPress;
            QMouseEvent part(type, window->mapFromGlobal(where), where, Qt::LeftButton,
                             isDown ? Qt::LeftButton : Qt::NoButton, keys);
            part.setTimestamp(time); // else two of them would be a double click
            QCoreApplication::sendEvent(window, &part);
        }
    };
    QMetaObject::invokeMethod(text, again, Qt::QueuedConnection);
}

/// By its bar, or by the arrow before one of its folders.
bool isToSeeMore(QPoint place)
{
    const QWidget* const hit = QApplication::widgetAt(place);
    const auto* const tree = qobject_cast<const QTreeView*>(hit ? hit->parentWidget() : nullptr);
    if (!tree)
        return qobject_cast<const QScrollBar*>(hit);
    const QPoint spot = hit->mapFromGlobal(place);
    const QModelIndex row = tree->indexAt(spot);
    // A row's rectangle begins behind its arrow. Below the last row the index is invalid and its
    // rectangle starts at 0, so nothing lies left of it.
    return tree->model() && tree->model()->hasChildren(row) && spot.x() < tree->visualRect(row).left();
}

} // namespace

void WritersClicks::writeOn()
{
    // The copied pointer becomes null if the text is deleted meanwhile, and stays set if
    // s_textLeft is cleared.
    const auto giveKeys = [text = s_textLeft] {
        if (!text || text->hasFocus())
            return;
        text->setFocus();
        TypedAhead::callForward(*text);
    };
    QMetaObject::invokeMethod(qApp, giveKeys, Qt::QueuedConnection);
}

WritersClicks::WritersClicks(QObject* parent)
    : QObject(parent)
{
    qApp->installEventFilter(this);
}

/// Windows hear of it first: a widget would already have taken the keyboard.
bool WritersClicks::eventFilter(QObject* receiver, QEvent* event)
{
    if (!receiver->isWindowType())
        return false;
    // Pages in which one writes are asked by F24, at any moment.
    if (event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() != Qt::Key_F24)
        s_textLeft = nullptr;
    if (event->type() == QEvent::MouseButtonRelease && std::exchange(m_isLooking, false))
        writeOn();
    if (event->type() != QEvent::MouseButtonPress)
        return false;
    const auto& click = static_cast<const QMouseEvent&>(*event);
    if (!QApplication::activePopupWidget()) {
        QWidget* const focus = QApplication::focusWidget();
        s_textLeft = focus && takesText(*focus) ? focus : nullptr;
        m_isLooking = isToSeeMore(click.globalPosition().toPoint());
        return false;
    }
    QWidget* const hit = QApplication::widgetAt(click.globalPosition().toPoint());
    const bool isBeside = hit && hit->window()->windowType() != Qt::Popup;
    if (isBeside && click.button() == Qt::LeftButton && takesText(*hit))
        clickLater(hit, click);
    return false;
}

} // namespace lm
