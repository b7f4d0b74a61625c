#pragma once

#include <string>

namespace lm
{

/// The text with an end for everything that it leaves open: whatever stands behind it would vanish in a tag or title
/// without one, or be part of a link. What is whole stays as it is, letter by letter.
std::string closedHtml(const std::string& html);

} // namespace lm
