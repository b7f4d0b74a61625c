/*
 * Joins the section lists of two search terms when their words may meet in a wider unit than a
 * section. Sections are mapped to numbers for their chapter or book, the operator is applied to
 * these, and the sections whose unit is left are returned.
 */
#include "search/Nearness.h"

namespace lm
{

Nearness::Nearness(std::shared_ptr<const CLMBookStructure> structure, SearchProximity unit)
    : m_structure(std::move(structure))
    , m_unit(unit)
{
}

std::int64_t Nearness::unitOf(std::int32_t section) const
{
    if (m_unit == SearchProximity::Section)
        return section;
    // The loop ends before section 0, so whatever precedes the first passage shares unit 0.
    for (; section > 0; --section) {
        const auto reference = m_structure->GetReference(section);
        if (reference->GetKind() != CLMBookReference::Kind::Verses)
            continue;
        const BCV& start = reference->GetRange().start;
        // John 3 becomes 43 in the upper half and 3 in the lower.
        return std::int64_t{start.b} << 32 | (m_unit == SearchProximity::Chapter ? start.c : 0);
    }
    return 0;
}

std::vector<std::int64_t> Nearness::unitsOf(const SectionList& sections) const
{
    std::vector<std::int64_t> units;
    for (const std::int32_t section : sections)
        units.push_back(unitOf(section));
    std::sort(units.begin(), units.end());
    units.erase(std::unique(units.begin(), units.end()), units.end());
    return units;
}

SectionList Nearness::combine(SearchOperator op, const SectionList& a, const SectionList& b) const
{
    if (m_unit == SearchProximity::Section)
        return combineSorted(op, a, b);
    const auto units = combineSorted(op, unitsOf(a), unitsOf(b));
    SectionList sections = UniteSorted(a, b);
    // With And, sections 2 and 7 of one chapter both stay, though each holds only one term.
    std::erase_if(sections, [&](std::int32_t section) {
        return !std::binary_search(units.begin(), units.end(), unitOf(section));
    });
    return sections;
}

} // namespace lm
