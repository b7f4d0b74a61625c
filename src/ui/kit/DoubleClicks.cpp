#include "kit/DoubleClicks.h"

#include "kit/TaskDialog.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMenu>
#include <QMouseEvent>
#include <QWindow>

#include <utility>

namespace lm
{

namespace
{

/// The second click of a slow hand comes within this time, whatever the system takes for a double click, in
/// milliseconds.
constexpr int slowHand = 600;

bool isOfRightButton(const QEvent& event)
{
    return (event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick ||
            event.type() == QEvent::MouseButtonRelease) &&
           static_cast<const QMouseEvent&>(event).button() == Qt::RightButton;
}

} // namespace

DoubleClicks::DoubleClicks(QObject* parent)
    : QObject(parent)
{
    qApp->installEventFilter(this);
}

bool DoubleClicks::isLost(const Hit& first, const Hit& second)
{
    const auto* const button = qobject_cast<const QAbstractButton*>(second.widget);
    const bool isSwitch =
        (button && button->isCheckable()) || (second.widget && second.widget->property(isOneClick).toBool());
    const bool isNewPopup = second.popup != first.popup && !(second.popup && second.popup->property(isWanted).toBool());
    return second.widget != first.widget || isNewPopup || isSwitch;
}

bool DoubleClicks::isImpatient(const Hit& first, const Hit& second) const
{
    const auto seen = m_seen.find(second.widget);
    if ((second.place - first.place).manhattanLength() >= QApplication::startDragDistance())
        return false;
    const auto* const button = qobject_cast<const QAbstractButton*>(second.widget);
    // While the program was busy, both have waited, and come at once.
    if (second.widget && second.widget == first.widget)
        return (button ? button->isCheckable() : second.widget->property(isOneClick).toBool()) &&
               !m_sinceClick.hasExpired(slowHand) && second.time - m_clickedAt < slowHand;
    if (seen == m_seen.end())
        return false;
    constexpr int readingTime = 1000; // of a question, in milliseconds: what he clicks was something else before
    const bool isQuestion = dynamic_cast<const TaskDialog*>(second.widget->window()) != nullptr;
    return !seen->second.hasExpired(isQuestion ? readingTime : slowHand);
}

/// Windows hear of it first: a widget would already have taken the keyboard.
bool DoubleClicks::eventFilter(QObject* receiver, QEvent* event)
{
    if (event->type() == QEvent::Show || event->type() == QEvent::Move)
        m_seen.erase(receiver);
    else if (event->type() == QEvent::Paint && !m_seen.contains(receiver))
        m_seen[receiver].start();
    if (auto* const menu = qobject_cast<QMenu*>(receiver); menu && isOfRightButton(*event)) {
        if (event->type() != QEvent::MouseButtonRelease)
            m_pressed = menu;
        else
            return std::exchange(m_pressed, nullptr) != menu;
    }
    if (!receiver->isWindowType())
        return false;
    if (event->type() == QEvent::KeyPress) { // what it has brought is what he clicks now
        m_second = {};
        m_isEarly = false;
    }
    if (event->type() == QEvent::MouseButtonPress) { // the second half comes as a press, too, before its own event
        const QPoint where = static_cast<QMouseEvent*>(event)->globalPosition().toPoint();
        if (!m_isEarly) // a lost click hit nothing: the next one may be as early
            m_first = m_second;
        m_second = {QApplication::widgetAt(where), QApplication::activePopupWidget(), where,
                    static_cast<QMouseEvent*>(event)->timestamp()};
        m_isEarly = isImpatient(m_first, m_second);
        if (!m_isEarly) {
            m_sinceClick.start();
            m_clickedAt = m_second.time;
        }
        return m_isEarly;
    }
    return event->type() == QEvent::MouseButtonDblClick && isLost(m_first, m_second);
}

} // namespace lm
