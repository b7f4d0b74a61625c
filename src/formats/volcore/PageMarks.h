#pragma once

#include "volcore/CoreDeco.h"

namespace lm
{

/// The user's marks that lie on one page.
class PageMarks
{
public:
    PageMarks(const CCoreDeco& reader, const BookFile& book, const RMarkInfo& marks, int firstNode);

    /// The latest mark that covers a word of a node; null when none does.
    const RMarkData* covering(int node, int word) const;
    /// The mark that puts a sign before the node.
    const RMarkData* signOf(int node) const;

private:
    using Place = std::pair<int, int>; // node and word
    struct Range {
        const RMarkData* mark;
        Place start;
        Place end;
    };

    std::vector<Range> m_ranges;
    std::vector<std::pair<int, const RMarkData*>> m_signs;
};

} // namespace lm
