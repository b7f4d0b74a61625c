#pragma once

#include "userdata/Outline.h"

#include <map>

namespace lm
{

/// The key that each section of the first printing has in the second one; those that it lacks are missing. A section is
/// where its words are, whatever number or title it has there. Where these were written anew, what it is about tells,
/// and what stands before and behind it.
std::map<std::int32_t, std::int32_t> findSections(const Outline& first, const Outline& second);

} // namespace lm
