#pragma once

#include "locations/BookLookup.h"

namespace lm
{

using BookNames = std::vector<BookLookup::BookName>;

/// What German, Spanish and French readers call the books, whose Bible may be an English one.
const std::vector<BookNames>& bookNamesAbroad();

} // namespace lm
