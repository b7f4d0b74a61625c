#pragma once

#include "volcore/Records.h"

#include <optional>
#include <string_view>

namespace lm
{

/// Reads "Gen", "Genesis 1" or "1 John 3:16"; what isn't given is 0. Nothing without the name of a book.
std::optional<RSync> readPassage(std::string_view text);

} // namespace lm
