#include "kit/NewDay.h"

#include <QEvent>
#include <QGuiApplication>
#include <QPointer>

#include <cstdlib>

namespace lm
{

static constexpr int aMoment = 10 * 60; ///< so long he looks something up in another program, and goes on here

NewDay& NewDay::watch()
{
    static QPointer<NewDay> day;
    if (!day) {
        day = new NewDay([] { return QDateTime::currentDateTime(); });
        day->setParent(qApp);
    }
    return *day;
}

NewDay::NewDay(std::function<QDateTime()> clock)
    : m_clock(std::move(clock))
    , m_day(m_clock().date())
    , m_lastTouched(m_clock())
{
    qApp->installEventFilter(this);
    connect(&m_timer, &QTimer::timeout, this, [this] { look(); });
    m_timer.start(std::chrono::minutes(1));
}

void NewDay::look(int pause)
{
    const QDateTime now = m_clock();
    const bool isLeft = std::llabs(m_lastTouched.secsTo(now)) >= pause; // the clock may have been put back
    if (now.date() != m_day && isLeft)
        emit begun(std::exchange(m_day, now.date()), now.date());
}

bool NewDay::eventFilter(QObject*, QEvent* event)
{
    switch (event->type()) {
    case QEvent::ApplicationActivate:
        look(aMoment);
        break;
    case QEvent::MouseMove: // the timer stands still while the machine sleeps, and he clicks a moment after it wakes
        look();
        break;
    case QEvent::KeyPress:
    case QEvent::MouseButtonPress:
    case QEvent::Wheel:
        look();
        m_lastTouched = m_clock();
        break;
    default:
        break;
    }
    return false;
}

} // namespace lm
