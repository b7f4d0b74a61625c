#pragma once

#include <cstdint>

namespace lm
{

/// A number that names one kind of thing. It reads as a plain number, but is made from one only on purpose, so that
/// two of them can't change places in a call.
template <class Thing>
class Id
{
public:
    constexpr Id() = default;
    constexpr explicit Id(std::int32_t value)
        : m_value(value)
    {
    }
    constexpr operator std::int32_t() const { return m_value; }

private:
    std::int32_t m_value = 0;
};

/// A book of the library; 0 is no book.
using BookId = Id<struct BookThing>;
/// A kept search run; 0 is none.
using RunKey = Id<struct RunThing>;

} // namespace lm
