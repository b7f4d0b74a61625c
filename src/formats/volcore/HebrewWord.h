#pragma once

#include <string>
#include <string_view>

namespace lm
{

/// Books store Hebrew words from left to right, letter by letter as printed. This turns one into the order in which
/// it is read, each letter followed by its points.
std::string hebrewInReadingOrder(std::string_view word, bool withoutPoints = false);

} // namespace lm
