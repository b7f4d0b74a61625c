#pragma once

#include <string_view>

namespace lm
{

struct BookNames {
    std::string_view full;
    std::string_view abbreviated;
};

/// The names of the books 1-140 of a sync value; empty for any other number.
BookNames bookNames(int book);

} // namespace lm
