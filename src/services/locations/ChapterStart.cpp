/*
 * Finds where a book of another numbering should open for a place. Only whole chapters need more
 * than the map's own answer: verse 1 is mapped in both directions to see whether the two chapters
 * begin together.
 */
#include "locations/ChapterStart.h"

#include "locations/Versification.h"

BCV lm::startIn(const CLMBookMap& map, const BCV& place, const std::string& translation)
{
    const BCV there = map.InTranslation(place, translation);
    // A single verse, a whole book or a place that the map can't find is passed on as the map gave
    // it.
    if (place.c == 0 || place.v != 0 || there.b == 0)
        return there;
    const BCV start = map.InTranslation(BCV(place.b, place.c, 1, place.translation), translation);
    const BCV its = map.InTranslation(BCV(there.b, there.c, 1, translation), place.translation);
    const auto begins = [](const BCV& verse, const BCV& chapter) {
        return verse.b == chapter.b && verse.c == chapter.c && verse.v <= 1;
    };
    return begins(start, there) || begins(its, place) ? there : start; // a psalm's title is counted by some
}
