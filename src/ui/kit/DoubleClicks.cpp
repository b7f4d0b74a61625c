#include "kit/DoubleClicks.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMouseEvent>
#include <QWindow>

namespace lm
{

DoubleClicks::DoubleClicks(QObject* parent)
    : QObject(parent)
{
    qApp->installEventFilter(this);
}

bool DoubleClicks::isLost(const Hit& first, const Hit& second)
{
    const auto* const button = qobject_cast<const QAbstractButton*>(second.widget);
    const bool isSwitch = button && (button->isCheckable() || button->property(isOneClick).toBool());
    const bool isNewPopup = second.popup != first.popup && !(second.popup && second.popup->property(isWanted).toBool());
    return second.widget != first.widget || isNewPopup || isSwitch;
}

/// Windows hear of it first: a widget would already have taken the keyboard.
bool DoubleClicks::eventFilter(QObject* receiver, QEvent* event)
{
    if (!receiver->isWindowType())
        return false;
    if (event->type() == QEvent::MouseButtonPress) { // the second half comes as a press, too, before its own event
        const QPoint where = static_cast<QMouseEvent*>(event)->globalPosition().toPoint();
        m_first = std::exchange(m_second, {QApplication::widgetAt(where), QApplication::activePopupWidget()});
    }
    return event->type() == QEvent::MouseButtonDblClick && isLost(m_first, m_second);
}

} // namespace lm
