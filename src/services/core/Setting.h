#pragma once

#include <utility>

/// One preference, which reads as its value. A newly assigned one counts as not modified; only the value is stored.
template <class T>
struct CLMSetting {
    T m_value{};
    /// Set by whoever changes the value in place and wants that noted.
    bool m_modified = false;

    CLMSetting() = default;
    CLMSetting(T value)
        : m_value(std::move(value))
    {
    }
    operator const T&() const { return m_value; }
};

template <class Archive, class T>
void members(Archive& archive, CLMSetting<T>& setting)
{
    archive("m_value", setting.m_value);
}
