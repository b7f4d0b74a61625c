/*
 * Keeps a sorted table from passages to tree nodes and answers lookups in it by binary search. The
 * constructor fills the table once; afterwards it is only read. Each lookup first turns its
 * passage into the book's own numbering with zidPassage, then checks with isNear that the entry
 * found hasn't slipped into another chapter or book.
 */
#include "books/zid/ZidPassages.h"

#include "locations/VersificationBooks.h"

namespace lm
{

namespace
{

constexpr std::uint32_t last = 255;

/// Whether the entry lies in the chapter of the passage, or in its book when that names no chapter.
bool isNear(const RSync& entry, const RSync& passage)
{
    return entry.book == passage.book && (passage.chapter == 0 || entry.chapter == passage.chapter);
}

} // namespace

RSync zidPassage(const BCV& passage)
{
    // Limited before the cast, as eight bits would wrap: verse 300 becomes 255 here, not 44.
    return {static_cast<std::uint8_t>(zidOfBook(passage.b)), static_cast<std::uint8_t>(std::min(passage.c, last)),
            static_cast<std::uint8_t>(std::min(passage.v, last))};
}

ZidPassages::ZidPassages(const CCoreDeco& reader)
{
    for (int node = 0; node < reader.TreeSize(); ++node) {
        const RSync passage = reader.TreeSync(node);
        if (bookOfZid(passage.book) != 0)
            m_entries.push_back({passage, node});
    }
    // A stable sort leaves equal passages in tree order, so of several nodes for one passage the
    // lowest stays.
    std::ranges::stable_sort(m_entries, {}, &Entry::passage);
    const auto again = std::ranges::unique(m_entries, {}, &Entry::passage);
    m_entries.erase(again.begin(), again.end());
}

std::optional<int> ZidPassages::find(const BCV& passage) const
{
    // With entries for verses 1 and 4, verse 3 gives the node of verse 1.
    const auto atOrBefore = passage.v == 0 ? std::nullopt : findLast(passage);
    return atOrBefore ? atOrBefore : findFirst(passage);
}

std::optional<int> ZidPassages::findFirst(const BCV& passage) const
{
    const RSync wanted = zidPassage(passage);
    RSync firstVerse = wanted;
    firstVerse.verse = std::max<std::uint8_t>(wanted.verse, 1);
    // The node of a chapter stands before its verses; where there are none, it holds the text itself.
    for (const RSync& start : {firstVerse, wanted}) {
        const auto entry = std::ranges::lower_bound(m_entries, start, {}, &Entry::passage);
        if (entry != m_entries.end() && isNear(entry->passage, wanted))
            return entry->node;
    }
    // Verse 1 also lies in a chapter whose sole entry is the chapter itself. The searches above
    // start behind that entry, so it is looked up separately.
    const RSync chapter{.book = wanted.book, .chapter = wanted.chapter};
    const auto entry = std::ranges::lower_bound(m_entries, chapter, {}, &Entry::passage);
    const bool isWhole = entry != m_entries.end() && entry->passage == chapter &&
                         (std::next(entry) == m_entries.end() || !isNear(std::next(entry)->passage, chapter));
    return wanted.verse == 1 && isWhole ? std::optional(entry->node) : std::nullopt;
}

std::optional<int> ZidPassages::findLast(const BCV& passage) const
{
    // A missing verse becomes 255, so chapter 3 is searched up to 3:255 and its last entry is
    // found.
    const RSync end = zidPassage({passage.b, passage.c ? passage.c : last, passage.v ? passage.v : last});
    const auto behind = std::ranges::upper_bound(m_entries, end, {}, &Entry::passage);
    if (behind == m_entries.begin() || !isNear(std::prev(behind)->passage, zidPassage(passage)))
        return {};
    return std::prev(behind)->node;
}

} // namespace lm
