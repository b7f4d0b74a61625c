#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <vector>

namespace lm
{

/// One verse in any numbering.
struct Verse {
    std::uint32_t book;
    std::uint32_t chapter;
    std::uint32_t number;
    auto operator<=>(const Verse&) const = default;
};

/// A verse of a Bible, and what it is in the usual numbering.
struct Alias {
    Verse own;
    Verse usual;
    bool isTitle = false; ///< of the usual verse, which doesn't hold it
    auto operator<=>(const Alias&) const = default;
};

/// The last verse of each chapter.
using Chapters = std::map<std::pair<std::uint32_t, std::uint32_t>, std::uint32_t>;

struct Counting {
    std::vector<Alias> aliases;
    Chapters chapters; ///< those that are counted otherwise than usual; 0 when a chapter isn't there
};

/// How a Bible counts of which nothing is known but its chapters, or a commentary that explains all verses. Many count
/// the Psalms in one way and Joel in another: so the lists are taken apart into chapters that belong together, such as
/// those of which one begins earlier, and the Bible gets what agrees with it better than the usual numbering.
Counting findCounting(const Chapters& bible, const Chapters& usual, std::span<const std::vector<Alias>* const> lists);

} // namespace lm
