#pragma once

#include "locations/BibleReference.h"
#include "volcore/CoreDeco.h"

namespace lm
{

/// The passage as ZID books number it.
RSync zidPassage(const BCV& passage);

/// Where the passages of a ZID book stand. A passage without a verse is the whole chapter or book.
class ZidPassages
{
public:
    explicit ZidPassages(const CCoreDeco& reader);

    /// The node where the passage begins. A verse that has none may be part of the one before, so that is next best.
    std::optional<int> find(const BCV& passage) const;
    /// The first node that belongs to the passage or follows it, and the last that belongs to it or goes before, both
    /// within its chapter (its book, when no chapter is given).
    std::optional<int> findFirst(const BCV& passage) const;
    std::optional<int> findLast(const BCV& passage) const;

private:
    struct Entry {
        RSync passage;
        int node;
    };

    std::vector<Entry> m_entries; ///< by passage, each once
};

} // namespace lm
