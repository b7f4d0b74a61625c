/*
 * Picks out the marks that lie on one page and answers which of them touches a word or a node.
 * Places are resolved once, in the constructor; the lookups then search the lists. These hold
 * pointers into the caller's marks, which must outlive this object unchanged.
 */
#include "volcore/PageMarks.h"

namespace lm
{

PageMarks::PageMarks(const CCoreDeco& reader, const BookFile& book, const RMarkInfo& marks, int firstNode)
{
    if (marks.empty())
        return;
    const int end = book.pageEnd(firstNode);
    const auto onPage = [&](std::optional<int> node) { return node && *node >= firstNode && *node < end; };

    for (const RMarkData& mark : marks) {
        const std::optional<int> start = reader.LocoFind(mark.start);
        if (mark.bookId != reader.ReadVHID() || !onPage(start))
            continue;
        if (mark.type == RMarkData::Sign)
            m_signs.emplace_back(*start, &mark);
        else if (const std::optional<int> last = reader.LocoFind(mark.end); onPage(last)) {
            // The two ends may come in either order; they are sorted by node, then by word.
            const auto [from, to] = std::minmax({Place(*start, mark.start.value), Place(*last, mark.end.value)});
            m_ranges.push_back({&mark, from, to});
        }
    }
}

const RMarkData* PageMarks::covering(int node, int word) const
{
    const RMarkData* latest = nullptr;
    const Place place(node, word);
    for (const Range& range : m_ranges) {
        // The end is exclusive: from word 2 to word 4 of a node covers words 2 and 3.
        if (place >= range.start && place < range.end && (!latest || range.mark->time > latest->time))
            latest = range.mark;
    }
    return latest;
}

const RMarkData* PageMarks::signOf(int node) const
{
    const auto sign = std::ranges::find(m_signs, node, &std::pair<int, const RMarkData*>::first);
    return sign == m_signs.end() ? nullptr : sign->second;
}

} // namespace lm
