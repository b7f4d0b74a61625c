#pragma once

#include "books/BookStructure.h"
#include "words/SearchParams.h"
#include "words/SortedLists.h"

namespace lm
{

using SearchOperator = CLMSearchTerm::Operator;

/// What the operator makes of two lists.
template <class Item>
std::vector<Item> combineSorted(SearchOperator op, const std::vector<Item>& a, const std::vector<Item>& b)
{
    switch (op) {
    case SearchOperator::And:
        return IntersectSorted(a, b);
    case SearchOperator::Not:
        return DifferenceSorted(a, b);
    case SearchOperator::Xor:
        return SymmetricDifferenceSorted(a, b);
    default:
        return UniteSorted(a, b);
    }
}

/// Where words meet that need not stand in one section of a Bible, but in one chapter or book: the operator then
/// decides about chapters or books, and all sections found in those count.
class Nearness
{
public:
    Nearness(std::shared_ptr<const CLMBookStructure> structure, SearchProximity unit);

    SectionList combine(SearchOperator op, const SectionList& a, const SectionList& b) const;

private:
    /// The chapter or book of the section. What is about no passage belongs to what stands before it.
    std::int64_t unitOf(std::int32_t section) const;
    std::vector<std::int64_t> unitsOf(const SectionList& sections) const;

    std::shared_ptr<const CLMBookStructure> m_structure;
    SearchProximity m_unit;
};

} // namespace lm
