#pragma once

#include "locations/Ids.h"

namespace lm
{

/// The highest byte of a printed book's number tells its edition.
constexpr std::int32_t numberWithoutEdition = 0xFFFFFF;
/// Numbers from here on mean the newest edition, whichever it is.
constexpr std::int32_t newestEdition = 0x7F000000;

/// Whether they are editions of one book.
constexpr bool isSameBook(BookId one, BookId other)
{
    return ((one ^ other) & numberWithoutEdition) == 0;
}

} // namespace lm
