#pragma once

#include <mutex>
#include <optional>

namespace lm
{

/// What an object works out once and keeps. Several threads may ask: all get the answer that was there first.
template <class T>
class Remembered
{
public:
    Remembered() = default;
    Remembered(const Remembered& other)
        : m_value(other.known())
    {
    }
    Remembered& operator=(const Remembered& other)
    {
        auto value = other.known();
        const std::lock_guard lock(m_mutex);
        m_value = std::move(value);
        return *this;
    }

    /// `workOut` answers an optional; an empty one is not kept, so the next call asks again.
    template <class WorkOut>
    std::optional<T> value(WorkOut workOut) const
    {
        if (auto value = known())
            return value;
        // Outside the lock: it may ask the books, which have locks of their own.
        std::optional<T> found = workOut();
        const std::lock_guard lock(m_mutex);
        if (!m_value)
            m_value = std::move(found);
        return m_value;
    }

private:
    std::optional<T> known() const
    {
        const std::lock_guard lock(m_mutex);
        return m_value;
    }

    mutable std::mutex m_mutex;
    mutable std::optional<T> m_value;
};

} // namespace lm
