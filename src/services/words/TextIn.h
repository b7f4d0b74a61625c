#pragma once

#include <string>

namespace lm
{

/// Whether nothing of the one HTML text is missing in the other, in which somebody may have written on, or between its
/// words.
bool isTextIn(const std::string& text, const std::string& whole);

} // namespace lm
