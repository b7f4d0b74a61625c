#pragma once

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QTimer>

#include <memory>
#include <optional>

/// As QTest::qWaitFor(). That one never lets the loop of events sleep, and the engine does its work only then: a page
/// in which one writes answered after seconds.
template <class Condition>
bool waitFor(const Condition& holds, int patience)
{
    constexpr int moment = 10; // for what comes true without an event
    const QDeadlineTimer end(patience);
    QTimer ticks;
    ticks.start(moment);
    while (!holds()) {
        if (end.hasExpired())
            return false;
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    return true;
}

/// Waits for what a page answers later. `ask` gets the function that takes it: an answer that comes when nobody waits
/// any more goes nowhere, whereas a local variable would be gone.
template <class T, class Ask>
std::optional<T> waitForAnswer(const Ask& ask, int patience = 10000)
{
    const auto answer = std::make_shared<std::optional<T>>();
    ask([answer](const T& value) { *answer = value; });
    waitFor([&] { return answer->has_value(); }, patience);
    return *answer;
}
