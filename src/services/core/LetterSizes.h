#pragma once

#include <cstdint>

// What the sizes of m_bookfontsize mean, from 168, the largest, to the smallest.
namespace lm
{

template <int count>
constexpr int letterSize(std::int32_t size, const int (&sizes)[count], int usual)
{
    constexpr int largest = 168;
    return size < largest || size >= largest + count ? usual : sizes[size - largest];
}

/// The points that it adds to the letters of books, which are mostly of twelve.
constexpr int morePoints(std::int32_t size)
{
    return letterSize(size, {8, 4, 2, 0, -2, -4}, 0);
}
constexpr int usualPoints = 12;

/// How many times larger that makes them.
constexpr double letterScale(std::int32_t size)
{
    return double(usualPoints + morePoints(size)) / usualPoints;
}

/// The nearest size in HTML, as notes are written.
constexpr int htmlSize(std::int32_t size)
{
    return letterSize(size, {5, 4, 4, 3, 2, 1}, 3);
}

/// How high pages show these, unless the reader wants larger letters.
constexpr int htmlPixels(int size)
{
    constexpr int pixels[] = {10, 13, 16, 18, 24, 32, 48};
    return pixels[size - 1];
}

} // namespace lm
