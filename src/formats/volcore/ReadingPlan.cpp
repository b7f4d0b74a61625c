/*
 * Spreads the verses of a book over the days of a reading plan and tells what to read on a given
 * day. PlanCalc makes a row for each calendar day, collects the verses of each section and lets
 * spread choose where the readings start. Only starts are stored; PlanTree derives the end of a
 * reading from the next start, or from the extra row at the end of the plan.
 */
#include "volcore/CoreDeco.h"

namespace
{

constexpr int novel = 8;
/// From this many verses a day on, readings begin with a chapter where one is near.
constexpr std::size_t versesForWholeChapters = 20;
constexpr int farthestChapter = 11;

/// The day after the last one of the plan.
QDate endOf(const RPlanWish& wish)
{
    if (wish.duration == RPlanWish::Week)
        return wish.start.addDays(7);
    // Indexed by Duration, so the order must be that of the enum. The 0 belongs to Week, which is
    // dealt with above.
    constexpr std::array months = {0, 1, 3, 6, 9, 12, 18};
    const QDate month = QDate(wish.start.year(), wish.start.month(), 1).addMonths(months[wish.duration]);
    return month.addDays(wish.start.day() - 1); // a month after January 31 is March 3
}

} // namespace

/// Whether the node only holds others: a book or a chapter.
bool CCoreDeco::PlanNode(int node) const
{
    return TreeNode(node) || TreeSync(node).verse == 0;
}

RPlanData CCoreDeco::PlanCalc(const RPlanWish& wish) const
{
    const QDate end = endOf(wish);
    RPlanData plan{.start = wish.start, .lastDay = end.addDays(-1), .startNodes = {}};
    std::vector<std::size_t> readingDays;
    for (QDate day = wish.start; day < end; day = day.addDays(1)) {
        // Qt counts Monday as 1 and Sunday as 7; the remainder turns Sunday into bit 0.
        if (wish.weekdays == 0 || (wish.weekdays >> (day.dayOfWeek() % 7) & 1) != 0)
            readingDays.push_back(plan.startNodes.size());
        plan.startNodes.emplace_back(wish.sections.size());
    }
    plan.startNodes.emplace_back(wish.sections.size());

    for (std::size_t section = 0; section < wish.sections.size() && !readingDays.empty(); ++section) {
        std::vector<int> verses;
        int book = 0;
        for (int node = 0; node < TreeSize(); ++node) {
            if (TreeRank(node) == 1)
                book = TreeSync(node).book;
            const bool isInside = BookKind() == novel ||
                                  (book >= wish.sections[section].firstBook && book <= wish.sections[section].lastBook);
            if (isInside && !PlanNode(node))
                verses.push_back(node);
        }
        const std::vector<int> starts = spread(verses, readingDays.size());
        for (std::size_t i = 0; i < starts.size(); ++i)
            plan.startNodes[readingDays[i]][section] = starts[i];
        // One past the last verse, so that PlanTree can treat it like the start of one more
        // reading.
        plan.startNodes.back()[section] = verses.empty() ? 0 : verses.back() + 1;
    }
    return plan;
}

/// The verse that each day begins with. Fewer verses than days are read one a day.
std::vector<int> CCoreDeco::spread(const std::vector<int>& verses, std::size_t days) const
{
    days = std::min(days, verses.size());
    std::vector<int> starts;
    // Rounds day * verses / days to the nearest whole: 10 verses in 4 days start at 0, 3, 5 and 8.
    // With no more days than verses, no two days share a start.
    for (std::size_t day = 0; day < days; ++day)
        starts.push_back(verses[(2 * day * verses.size() + days) / (2 * days)]);
    // `days == 0` must be tested before the division.
    if (BookKind() == novel || days == 0 || verses.size() / days <= versesForWholeChapters)
        return starts;

    // The first and the last day keep their starts. Each day is bounded by the start before it,
    // which may have moved already, and the one after it, which hasn't yet.
    for (std::size_t day = 1; day + 1 < days; ++day) {
        // The chapter that begins nearby, if there is only one.
        const int start = starts[day];
        int behind = start - 1;
        while (behind > starts[day - 1] && behind > start - farthestChapter && !PlanNode(behind))
            --behind;
        int ahead = start + 1;
        while (ahead < starts[day + 1] && ahead < start + farthestChapter && !PlanNode(ahead))
            ++ahead;
        if (PlanNode(behind) == PlanNode(ahead))
            continue;
        // From 500, with a chapter node at 494 and none from 501 to 511, the reading moves to 495.
        // Going ahead, it may land on a book node followed by a chapter node, and both are
        // skipped.
        starts[day] = PlanNode(behind) ? behind + 1 : ahead;
        while (PlanNode(starts[day]))
            ++starts[day];
    }
    return starts;
}

std::optional<RPlanTree> CCoreDeco::PlanTree(const RPlanData& plan, std::size_t day, std::size_t section) const
{
    if (day >= plan.dayCount() || section >= plan.startNodes[day].size() || plan.startNodes[day][section] == 0)
        return std::nullopt;
    std::size_t next = day + 1;
    // Days without a reading hold 0. The search ends at the extra row at the latest, which isn't 0
    // for a section that has verses.
    while (plan.startNodes[next][section] == 0)
        ++next;
    // Chapter and book nodes just before the next start belong to that reading, not to this one.
    int last = plan.startNodes[next][section] - 1;
    while (PlanNode(last))
        --last;
    return RPlanTree{plan.startNodes[day][section], last};
}
