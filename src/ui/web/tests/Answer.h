#pragma once

#include <QTest>

#include <memory>
#include <optional>

/// Waits for what a page answers later. `ask` gets the function that takes it: an answer that comes when nobody waits
/// any more goes nowhere, whereas a local variable would be gone.
template <class T, class Ask>
std::optional<T> waitForAnswer(const Ask& ask, int patience = 10000)
{
    const auto answer = std::make_shared<std::optional<T>>();
    ask([answer](const T& value) { *answer = value; });
    (void)QTest::qWaitFor([&] { return answer->has_value(); }, patience);
    return *answer;
}
