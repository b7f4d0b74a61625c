#include "kit/DoubleClicks.h"

#include <QAbstractButton>
#include <QApplication>
#include <QCheckBox>
#include <QMouseEvent>

namespace lm
{

DoubleClicks::DoubleClicks(QObject* parent)
    : QObject(parent)
{
    qApp->installEventFilter(this);
}

bool DoubleClicks::isLost(const QObject* receiver) const
{
    if (QApplication::activePopupWidget())
        return false; // menus know what opened them
    const auto* const button = qobject_cast<const QAbstractButton*>(receiver);
    const bool isSwitch = button && button->isCheckable() && !qobject_cast<const QCheckBox*>(receiver);
    return receiver != m_pressed || isSwitch;
}

bool DoubleClicks::eventFilter(QObject* receiver, QEvent* event)
{
    const bool isSecond = event->type() == QEvent::MouseButtonDblClick;
    if (!receiver->isWidgetType() || !(isSecond || event->type() == QEvent::MouseButtonPress))
        return false;
    const quint64 time = static_cast<QMouseEvent*>(event)->timestamp();
    if (std::exchange(m_time, time) != time) {
        m_isLost = isSecond && isLost(receiver);
        m_pressed = receiver;
    }
    return m_isLost;
}

} // namespace lm
