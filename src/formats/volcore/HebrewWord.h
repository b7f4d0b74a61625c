#pragma once

#include "volcore/BookFile.h"

namespace lm
{

/// A word as it is read. Books store those in the language "Hebrew" as printed, from the left to the right; here each
/// letter comes in its turn, followed by its points.
std::string readableWord(const BookFile& book, WordIndex index, bool withoutPoints = false);

} // namespace lm
