#pragma once

#include "base/RecordArchive.h"

namespace lm
{

/// Where the values of a record lie, in the order of its list.
class ValuePlaces
{
public:
    template <class T>
    explicit ValuePlaces(const T& record)
    {
        members(*this, const_cast<T&>(record));
    }

    template <class T>
    void operator()(const char*, T& value)
    {
        if constexpr (requires { members(*this, value); })
            members(*this, value);
        else
            m_places.push_back(&value);
    }

    /// The next one, which has to be of this type.
    template <class T>
    const T& take()
    {
        return *static_cast<const T*>(m_places[m_taken++]);
    }

private:
    std::vector<const void*> m_places;
    std::size_t m_taken = 0;
};

class ChangeTaker
{
public:
    template <class T>
    ChangeTaker(const T& from, const T& to)
        : m_from(from)
        , m_to(to)
    {
    }

    template <class T>
    void operator()(const char*, T& value)
    {
        if constexpr (requires { members(*this, value); }) {
            members(*this, value);
        } else {
            const T& before = m_from.take<T>();
            const T& after = m_to.take<T>();
            if (!(before == after))
                value = after;
        }
    }

private:
    ValuePlaces m_from;
    ValuePlaces m_to;
};

/// Takes over the values that have changed from one state of a record to another.
template <class T>
void takeChanges(T& record, const T& from, const T& to)
{
    ChangeTaker taker(from, to);
    members(taker, record);
}

} // namespace lm
