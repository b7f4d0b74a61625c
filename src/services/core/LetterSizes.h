#pragma once

#include <cstdint>

namespace lm
{

/// The points that a size of m_bookfontsize adds to the letters of books, which are mostly of twelve.
constexpr int morePoints(std::int32_t size)
{
    constexpr int largest = 168;
    constexpr int points[] = {8, 4, 2, 0, -2, -4};
    return size < largest || size >= largest + 6 ? 0 : points[size - largest];
}
constexpr int usualPoints = 12;

} // namespace lm
