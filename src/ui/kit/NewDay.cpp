#include "kit/NewDay.h"

#include <QEvent>
#include <QGuiApplication>
#include <QPointer>

#include <cstdlib>

namespace lm
{

static constexpr int aWhile = 30 * 60;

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
    connect(&m_timer, &QTimer::timeout, this, &NewDay::look);
    m_timer.start(std::chrono::minutes(1));
}

void NewDay::look()
{
    const QDateTime now = m_clock();
    // The clock may have been put back.
    const bool isLeft = !m_lastTouched.isValid() || std::llabs(m_lastTouched.secsTo(now)) >= aWhile;
    if (now.date() != m_day && isLeft)
        emit begun(std::exchange(m_day, now.date()), now.date());
}

bool NewDay::eventFilter(QObject*, QEvent* event)
{
    switch (event->type()) {
    case QEvent::ApplicationActivate:
        m_lastTouched = {};
        look();
        break;
    case QEvent::KeyPress:
    case QEvent::MouseButtonPress:
    case QEvent::Wheel:
        m_lastTouched = m_clock();
        break;
    default:
        break;
    }
    return false;
}

} // namespace lm
