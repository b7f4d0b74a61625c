/*
 * Finds phrases in the units of a book and joins what two parts of a query have found. Places are
 * given by section; findPhrase() turns them into offsets that run through a whole unit, so that a
 * phrase may cross from one section into the next, and then turns the matches back. combine()
 * works on sets of sections and, where order matters, also on the spans, which use those same
 * offsets.
 */
#include "lmfind/Found.h"

#include <set>

namespace lm::find
{

namespace
{

/// The places of a word in a whole unit.
std::vector<int> placesIn(const WordPlaces& word, const Units& units, const Units::Unit& unit)
{
    // If section 6 begins at offset 10 of its unit, place 2 in it becomes 12. Sections without an
    // offset are passed over. The result has to ascend, as findPhrase() searches it by halves.
    std::vector<int> places;
    for (auto section = word.lower_bound(unit.first); section != word.end() && section->first <= unit.last; ++section)
        if (const std::optional<int> offset = units.offset(unit, section->first))
            for (const int place : section->second)
                places.push_back(*offset + place);
    return places;
}

/// The section of a unit that has the place, and the place in it.
std::pair<int, int> sectionOf(const Units& units, const Units::Unit& unit, int place)
{
    // Goes back from the last section to one that begins at or before the place. A section without
    // an offset is treated as beginning too late and is skipped. Place 12 with a section at offset
    // 10 gives place 2 there.
    int section = unit.last;
    while (section > unit.first && units.offset(unit, section).value_or(place + 1) > place)
        --section;
    return {section, place - units.offset(unit, section).value_or(0)};
}

KeySet sectionsOf(const WordPlaces& words)
{
    std::vector<int> keys;
    for (const auto& [section, places] : words)
        keys.push_back(section);
    return KeySet(std::move(keys));
}

void removeUnit(KeySet& sections, const Units::Unit& unit)
{
    std::vector<int> keys = sections.keys();
    std::erase_if(keys, [&](int key) { return unit.first <= key && key <= unit.last; });
    sections = KeySet(std::move(keys));
}

/// Each occurrence goes on to the end of the first one that follows.
void followedBy(std::vector<Span>& left, const std::vector<Span>& right)
{
    // With left at 0 and 5 and right at 3, the first span becomes 0 to 3 and the second goes. The
    // longer span matters in a chain: a third term must then follow the second one, not just the
    // first.
    std::erase_if(left, [&](Span& span) {
        const auto next = std::ranges::find_if(right, [&](const Span& other) { return other.start > span.end; });
        if (next != right.end())
            span.end = next->end;
        return next == right.end();
    });
}

void notFollowedBy(std::vector<Span>& left, const std::vector<Span>& right)
{
    // Comparing with the last span on the right is enough: if that ends at 7, a span ending at 2
    // goes and one ending at 9 stays. The list on the right must not be empty; units that lose all
    // their spans are erased for this reason.
    std::erase_if(left, [&](const Span& span) { return span.end < right.back().end; });
}

/// Leaves the occurrences that the operator allows, and takes out the units that have none any longer.
void combineSpans(Found& left, Operator operation, const Found& right, const Units& units)
{
    if (operation == Operator::Or || operation == Operator::Xor) {
        for (const auto& [unit, spans] : right.spans) {
            std::vector<Span>& all = left.spans[unit];
            all.insert(all.end(), spans.begin(), spans.end());
            // followedBy() takes the first span that starts late enough, so the merged list must
            // be in order again.
            std::ranges::sort(all, {}, &Span::start);
        }
        return;
    }
    for (auto unit = left.spans.begin(); unit != left.spans.end();) {
        const auto others = right.spans.find(unit->first);
        // For NOT, a unit that the right side lacks stays as it is; for AND it loses everything.
        if (others != right.spans.end())
            (operation == Operator::And ? followedBy : notFollowedBy)(unit->second, others->second);
        else if (operation == Operator::And)
            unit->second.clear();
        if (unit->second.empty()) {
            removeUnit(left.sections, units.of(unit->first));
            unit = left.spans.erase(unit);
        } else {
            ++unit;
        }
    }
}

} // namespace

void addPlaces(std::vector<int>& places, const std::vector<int>& more)
{
    // The union needs a list of its own, because its output must not overlap its input. A place in
    // both lists is kept once.
    std::vector<int> all;
    std::ranges::set_union(places, more, std::back_inserter(all));
    places = std::move(all);
}

Found findPhrase(const std::vector<WordPlaces>& words, const Units& units, const Accept& accept)
{
    Found found;
    if (words.empty())
        return found;
    const int length = int(words.size());
    int done = -1; // up to this section
    for (const auto& [section, unused] : words.front()) {
        // A unit is searched as a whole when its first section with the word comes up. Its other
        // sections are skipped, or their occurrences would be found again.
        if (section <= done)
            continue;
        const Units::Unit unit = units.of(section);
        done = unit.last;
        std::vector<int> starts = placesIn(words.front(), units, unit);
        for (int i = 1; i < length && !starts.empty(); ++i) {
            if (words[i].empty())
                continue;
            const std::vector<int> places = placesIn(words[i], units, unit);
            // Starts 3 and 8 with the next word at 4 leave only 3. A word without places was
            // skipped above but still takes up its position in i.
            std::erase_if(starts, [&](int start) { return !std::ranges::binary_search(places, start + i); });
        }
        for (const int start : starts) {
            Occurrence occurrence;
            for (int i = 0; i < length; ++i)
                occurrence.push_back(sectionOf(units, unit, start + i));
            if (accept && !accept(occurrence))
                continue;
            found.spans[unit.first].push_back({start, start + length - 1});
            for (const auto& [where, place] : occurrence)
                addPlaces(found.words[where], {place});
        }
    }
    found.sections = sectionsOf(found.words);
    return found;
}

void combine(Found& left, Operator operation, Found right, const Units& units, Order order)
{
    using enum KeySet::Operator;
    // The widened sets tell which units have a hit; "both" holds the sections that have one
    // themselves. If left is in section 4 and right in 5 of one unit, AND keeps 4 and 5, while XOR
    // drops them.
    const KeySet nearLeft = units.widened(left.sections);
    const KeySet nearRight = units.widened(right.sections);
    const KeySet both = left.sections.combined(Or, right.sections);
    switch (operation) {
    case Operator::And:
        left.sections = both.combined(And, nearLeft).combined(And, nearRight);
        break;
    case Operator::Or:
        left.sections = both;
        break;
    case Operator::Xor:
        left.sections = both.combined(And, nearLeft.combined(Xor, nearRight));
        break;
    case Operator::Not:
        // When order counts, a hit on the right rules out only what stands before it, so the
        // decision is left to combineSpans().
        if (order == Order::Any)
            left.sections = left.sections.combined(AndNot, nearRight);
        break;
    case Operator::None:
        break;
    }
    if (order == Order::AsAsked)
        combineSpans(left, operation, right, units);
    // What must not occur adds no words, terms or concordance to the result.
    if (operation == Operator::Not)
        return;
    for (const auto& [section, places] : right.words)
        addPlaces(left.words[section], places);
    std::ranges::move(right.terms, std::back_inserter(left.terms));
    std::ranges::move(right.concordance, std::back_inserter(left.concordance));
}

} // namespace lm::find
