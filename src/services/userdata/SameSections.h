#pragma once

#include "userdata/Outline.h"

#include <map>
#include <optional>

namespace lm
{

/// Where the sections of one printing are in another one, by their keys.
struct SameSections {
    std::map<std::int32_t, std::int32_t> same;
    std::map<std::int32_t, std::int32_t> joined; ///< what is only a part of another section there

    /// Where the reader of a section goes on: for one that is gone, at the one before it.
    std::optional<std::int32_t> find(std::int32_t key) const;
};

/// A section is where its words are, whatever number or title it has there. Where these were written anew, what it is
/// about tells, and what stands before and behind it.
SameSections findSections(const Outline& first, const Outline& second);

/// Whether many of their words are the same.
bool areAlike(const Outline::Section& first, const Outline::Section& second);

/// Whether the second is no printing of the first, but another book that has got its number: it has another title, and
/// mostly other texts. A Bible's verses are the same in any other.
bool isAnotherBook(const Outline& first, const Outline& second, const SameSections& found);

} // namespace lm
