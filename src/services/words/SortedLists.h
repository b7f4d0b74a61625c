#pragma once

#include <algorithm>
#include <compare>
#include <cstdint>
#include <iterator>
#include <vector>

/// Lists that ascend without repeats, and what a search makes of two of them: one pass over each.

/// Numbers of sections of a book, or of notes.
using SectionList = std::vector<std::int32_t>;

/// A word found. The numbers of both are those of the book's own index.
struct WordHit {
    std::int32_t section = 0;
    std::int32_t position = 0;
    friend auto operator<=>(const WordHit&, const WordHit&) = default;
};

/// All words found in a book, by section, then by position. A section without hits has no entry.
using PositionTable = std::vector<WordHit>;

/// What is in either list.
template <class Item>
std::vector<Item> UniteSorted(const std::vector<Item>& a, const std::vector<Item>& b)
{
    std::vector<Item> result;
    result.reserve(a.size() + b.size());
    std::set_union(a.begin(), a.end(), b.begin(), b.end(), std::back_inserter(result));
    return result;
}

/// What is in both.
template <class Item>
std::vector<Item> IntersectSorted(const std::vector<Item>& a, const std::vector<Item>& b)
{
    std::vector<Item> result;
    std::set_intersection(a.begin(), a.end(), b.begin(), b.end(), std::back_inserter(result));
    return result;
}

/// What is in `a` only.
template <class Item>
std::vector<Item> DifferenceSorted(const std::vector<Item>& a, const std::vector<Item>& b)
{
    std::vector<Item> result;
    std::set_difference(a.begin(), a.end(), b.begin(), b.end(), std::back_inserter(result));
    return result;
}

/// What is in one of them, but not in both.
template <class Item>
std::vector<Item> SymmetricDifferenceSorted(const std::vector<Item>& a, const std::vector<Item>& b)
{
    std::vector<Item> result;
    std::set_symmetric_difference(a.begin(), a.end(), b.begin(), b.end(), std::back_inserter(result));
    return result;
}
