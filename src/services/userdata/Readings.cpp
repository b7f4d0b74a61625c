#include "userdata/Readings.h"

#include <algorithm>
#include <cstdlib>

namespace lm
{

namespace
{

/// How many verses lie before the end of each chapter.
std::vector<long> chapterEnds(Verses verses)
{
    std::vector<long> ends{0};
    for (std::size_t i = 1; i < verses.size(); ++i) {
        if (verses[i].c != verses[i - 1].c || verses[i].b != verses[i - 1].b)
            ends.push_back(long(i));
    }
    ends.push_back(long(verses.size()));
    return ends;
}

} // namespace

std::vector<Verses> splitReadings(Verses verses, int parts)
{
    const std::vector<long> chapters = chapterEnds(verses);
    const long all = long(verses.size());
    std::vector<Verses> readings;
    long begin = 0;
    for (int part = 1; part <= parts; ++part) {
        long end = all * part / parts;
        const auto next = std::ranges::lower_bound(chapters, end);
        const long after = *next, before = next == chapters.begin() ? after : *std::prev(next);
        const long nearest = after - end < end - before ? after : before;
        // Less than half a part away: so two ends never meet.
        if (2 * std::labs(nearest - end) < all / parts)
            end = nearest;
        readings.push_back(verses.subspan(begin, end - begin));
        begin = end;
    }
    return readings;
}

} // namespace lm
