/*
 * Works out how a Bible numbers its verses from nothing but the last verse of each chapter.
 * takeApart splits each known list of aliases into parts whose chapters depend on one another, and
 * computes how long those chapters would be. findCounting scores each part against the Bible and
 * the usual numbering, then takes the parts that fit better, best first, as long as their chapters
 * don't collide. An empty result means that the usual numbering stays.
 */
#include "locations/Countings.h"

#include <algorithm>
#include <set>

namespace lm
{

namespace
{

using Chapter = Chapters::key_type;

Chapter chapterOf(const Verse& verse)
{
    return {verse.book, verse.chapter};
}

std::uint32_t lastVerse(const Chapters& chapters, Chapter chapter)
{
    const auto found = chapters.find(chapter);
    return found == chapters.end() ? 0 : found->second;
}

/// Chapters of a list that belong together.
struct Part {
    Counting counting;
    const void* list = nullptr;
    int present = 0;            ///< how many of the chapters the Bible has
    int fitting = 0;            ///< and how many of these it counts in this way
    int usual = 0;              ///< or as usual
    bool hasNewChapter = false; ///< it has one, in this way, that is usually none
    bool isTaken = false;

    std::uint32_t book() const { return counting.chapters.begin()->first.first; }
};

// Chapters linked by an alias get the same part number, and when an alias links two parts, one is
// renumbered to the other. Suppose 3:1 is usually 2:28, and 4:1 is usually 3:1: chapters 3 and 2
// start as part 0, chapter 4 as part 1, and the second alias moves all three into part 1. Part 0
// is then left empty.
std::vector<Part> takeApart(const std::vector<Alias>& list, const Chapters& usual)
{
    std::map<Chapter, std::size_t> partOf;
    std::size_t count = 0;
    for (const Alias& alias : list) {
        const std::size_t part = partOf.try_emplace(chapterOf(alias.own), count).first->second;
        const std::size_t other = partOf.try_emplace(chapterOf(alias.usual), part).first->second;
        count = std::max(count, part + 1);
        if (other != part)
            for (auto& [chapter, its] : partOf)
                its = its == other ? part : its;
    }
    std::vector<Part> parts(count);
    std::set<Verse> elsewhere; // by their usual numbers
    for (const Alias& alias : list) {
        Counting& counting = parts[partOf[chapterOf(alias.own)]].counting;
        counting.aliases.push_back(alias);
        std::uint32_t& last = counting.chapters[chapterOf(alias.own)];
        last = std::max(last, alias.own.number);
        // A title isn't the usual verse itself, so that verse still counts as being in its usual
        // chapter.
        if (!alias.isTitle)
            elsewhere.insert(alias.usual);
    }
    for (const auto& [chapter, part] : partOf) {
        std::uint32_t verse = lastVerse(usual, chapter);
        // Verses that moved away from a chapter's end shorten it. If 2:28 to 2:32 are now 3:1 to
        // 3:5, chapter 2 ends at 27, not 32.
        while (verse > 0 && elsewhere.contains({chapter.first, chapter.second, verse}))
            --verse;
        std::uint32_t& last = parts[part].counting.chapters[chapter];
        last = std::max(last, verse);
    }
    // Merging leaves numbers without chapters. They have to go, because Part::book() reads the
    // first chapter.
    std::erase_if(parts, [](const Part& part) { return part.counting.chapters.empty(); });
    return parts;
}

} // namespace

Counting findCounting(const Chapters& bible, const Chapters& usual, std::span<const std::vector<Alias>* const> lists)
{
    std::vector<Part> parts;
    for (const std::vector<Alias>* const list : lists)
        for (Part& part : takeApart(*list, usual)) {
            part.list = list;
            for (const auto& [chapter, last] : part.counting.chapters) {
                const std::uint32_t own = lastVerse(bible, chapter);
                part.present += own != 0;
                part.fitting += own != 0 && own == last;
                part.usual += own != 0 && own == lastVerse(usual, chapter);
                part.hasNewChapter |= own != 0 && own == last && !usual.contains(chapter);
            }
            parts.push_back(std::move(part));
        }
    // Notes on some verses don't tell where their chapters end.
    const auto isUnended = [&](const auto& chapter) {
        const auto& [place, last] = chapter;
        const auto isLast = [&](const Part& part) { return lastVerse(part.counting.chapters, place) == last; };
        return usual.contains(place) && usual.at(place) != last && std::ranges::none_of(parts, isLast);
    };
    // When more than a quarter of the chapters end where neither the usual numbering nor a part
    // has them end, the figures prove nothing: of 100 chapters, 25 are still accepted, 26 are not.
    if (std::ranges::count_if(bible, isUnended) * 4 > std::ssize(bible))
        return {};
    // The parts that gain most over the usual numbering come first, because take refuses a part
    // once one of its chapters is settled. Equal ones keep the order of the lists.
    std::ranges::stable_sort(parts, std::greater(), [](const Part& part) { return part.fitting - part.usual; });

    Counting result;
    const auto take = [&result](Part& part) {
        const auto isCounted = [&](const auto& chapter) { return result.chapters.contains(chapter.first); };
        if (std::ranges::any_of(part.counting.chapters, isCounted))
            return;
        part.isTaken = true;
        result.chapters.insert(part.counting.chapters.begin(), part.counting.chapters.end());
        std::ranges::copy(part.counting.aliases, std::back_inserter(result.aliases));
    };
    const auto fits = [](const Part& part) {
        // At least three quarters of the chapters present must agree: 3 of 4 are enough, 2 of 3
        // are not.
        return part.fitting > part.usual && part.fitting * 4 >= part.present * 3;
    };
    // One chapter alone may lack a verse or have one more for reasons of its own.
    std::map<const void*, int> chapters;
    // The gains are added up for each list, so two parts with one chapter each can support one
    // another.
    for (const Part& part : parts)
        if (fits(part))
            chapters[part.list] += part.fitting - part.usual;
    for (Part& part : parts)
        if (fits(part) && (chapters[part.list] > 1 || part.hasNewChapter))
            take(part);
    // A chapter may have as many verses either way, such as Psalm 13: it goes with the others of its book.
    for (Part& part : parts) {
        const auto isBeside = [&part](const Part& other) {
            return other.isTaken && other.list == part.list && other.book() == part.book();
        };
        // Such a part gains nothing and so never passes fits; only a part already taken from the
        // same list and book can bring it in.
        if (part.present > 0 && part.fitting == part.present && part.usual == part.present &&
            std::ranges::any_of(parts, isBeside))
            take(part);
    }
    return result;
}

} // namespace lm
