#include "userdata/SameSections.h"

#include <algorithm>
#include <ranges>
#include <unordered_map>

namespace lm
{

namespace
{

using Section = Outline::Section;
using Places = std::vector<int>; ///< of sections in their outline, ascending
using Pairs = std::vector<std::pair<int, int>>;

constexpr int none = -1;
constexpr std::size_t most = 1 << 20; ///< pairs that are looked at one by one

constexpr int bytes = std::tuple_size_v<Outline::Likeness>;
constexpr int hardly = 4;  ///< so many of them are the same by chance
constexpr int clearly = 8; ///< and so many where a section was revised

int countSame(const Section& a, const Section& b)
{
    int same = 0;
    for (int i = 0; i < bytes; ++i)
        same += a.words[i] == b.words[i];
    return same;
}

Places restOf(const std::vector<int>& matched)
{
    Places rest;
    for (std::size_t i = 0; i < matched.size(); ++i)
        if (matched[i] == none)
            rest.push_back(int(i));
    return rest;
}

/// The most pairs that follow each other on both sides.
Pairs longestRow(Pairs pairs)
{
    std::ranges::sort(pairs);
    std::vector<std::size_t> ends; // where the best row of each length ends
    std::vector<std::size_t> before(pairs.size());
    for (std::size_t i = 0; i < pairs.size(); ++i) {
        const auto end =
            std::ranges::lower_bound(ends, pairs[i].second, {}, [&](std::size_t j) { return pairs[j].second; });
        before[i] = end == ends.begin() ? pairs.size() : *std::prev(end);
        if (end == ends.end())
            ends.push_back(i);
        else
            *end = i;
    }
    Pairs row;
    for (std::size_t i = ends.empty() ? pairs.size() : ends.back(); i < pairs.size(); i = before[i])
        row.push_back(pairs[i]);
    std::ranges::reverse(row);
    return row;
}

class Comparison
{
public:
    Comparison(const Outline& first, const Outline& second)
        : m_first(first.sections)
        , m_second(second.sections)
        , m_to(m_first.size(), none)
        , m_from(m_second.size(), none)
    {
        for (const Section& section : m_first) {
            const auto [known, isNew] = m_subjects.try_emplace(section.subject, true);
            known->second = isNew;
            for (int i = 0; i < bytes; ++i)
                ++m_weights[i][section.words[i]];
        }
        const int usual = 1 + int(m_first.size()) / 100;
        for (auto& weights : m_weights)
            for (int& weight : weights)
                weight = 1 + 3 * usual / std::max(weight, usual);
    }

    std::map<std::int32_t, std::int32_t> compare()
    {
        matchInOrder(restOf(m_to), restOf(m_from));
        while (matchMoved())
            ;
        std::map<std::int32_t, std::int32_t> keys;
        for (int i = 0; i < int(m_to.size()); ++i)
            if (const int place = m_to[i] != none ? m_to[i] : findBelow(i); place != none)
                keys[m_first[i].key] = m_second[place].key;
        return keys;
    }

private:
    /// How much speaks for it that the two are one section; 0 when they aren't. Words tell more than a title, and rare
    /// ones more than what each letter begins with.
    int weigh(int first, int second) const
    {
        const Section& a = m_first[first];
        const Section& b = m_second[second];
        const bool isSubject = a.subject == b.subject;
        int same = 0;
        int weight = 0;
        for (int i = 0; i < bytes; ++i)
            if (a.words[i] == b.words[i]) {
                ++same;
                weight += m_weights[i][a.words[i]];
            }
        if (isSubject)
            return weight + (a.isNumbered || a.isVerse || !m_subjects.at(a.subject) ? 3 : 40);
        // Between two that are surely the same, a verse or a heading is the same whatever its words.
        return same >= hardly ? weight : (a.isHeading && b.isHeading) || (a.isVerse && b.isVerse);
    }

    /// By whatever only one of these has in either printing.
    template <class Mark>
    Pairs pairAlone(const Places& first, const Places& second, Mark Section::*mark) const
    {
        struct Owners {
            Places first;
            Places second;
        };
        std::map<Mark, Owners> owners;
        for (const int place : first)
            owners[m_first[place].*mark].first.push_back(place);
        for (const int place : second)
            owners[m_second[place].*mark].second.push_back(place);
        Pairs pairs;
        for (const auto& [a, b] : owners | std::views::values)
            if (a.size() == 1 && b.size() == 1 && weigh(a[0], b[0]) > 1)
                pairs.emplace_back(a[0], b[0]);
        return pairs;
    }

    /// Divides large books where they are surely the same.
    void matchInOrder(const Places& first, const Places& second)
    {
        if (first.size() * second.size() <= most)
            return matchBest(first, second);
        Pairs fixed = longestRow(pairAlone(first, second, &Section::words));
        if (fixed.empty())
            fixed = longestRow(pairAlone(first, second, &Section::subject));
        if (fixed.empty())
            return;
        auto a = first.begin();
        auto b = second.begin();
        for (const auto& [fixedA, fixedB] : fixed) {
            const auto endA = std::ranges::find(a, first.end(), fixedA);
            const auto endB = std::ranges::find(b, second.end(), fixedB);
            match(fixedA, fixedB);
            matchInOrder({a, endA}, {b, endB});
            a = endA + 1;
            b = endB + 1;
        }
        matchInOrder({a, first.end()}, {b, second.end()});
    }

    /// Those pairs in order for which most speaks altogether.
    void matchBest(const Places& first, const Places& second)
    {
        enum Step : std::uint8_t { pair, passFirst, passSecond };
        std::vector<Step> steps(first.size() * second.size());
        std::vector<int> row(second.size() + 1); // what speaks for the best pairs from here on
        std::vector<int> next(second.size() + 1);
        for (std::size_t i = first.size(); i-- > 0;) {
            std::swap(row, next);
            for (std::size_t j = second.size(); j-- > 0;) {
                const int weight = weigh(first[i], second[j]);
                const int paired = weight ? weight + next[j + 1] : 0;
                row[j] = std::max({paired, next[j], row[j + 1]});
                steps[i * second.size() + j] = weight && row[j] == paired ? pair
                                               : row[j] == next[j]        ? passFirst
                                                                          : passSecond;
            }
        }
        for (std::size_t i = 0, j = 0; i < first.size() && j < second.size();) {
            const Step step = steps[i * second.size() + j];
            if (step == pair)
                match(first[i], second[j]);
            i += step != passSecond;
            j += step != passFirst;
        }
    }

    /// Parts may have changed places. They are found by sections of which there is only one, and those around them.
    bool matchMoved()
    {
        const Places first = restOf(m_to);
        const Places second = restOf(m_from);
        Pairs found = pairAlone(first, second, &Section::words);
        Pairs named = pairAlone(first, second, &Section::subject);
        std::erase_if(named, [this](const auto& pair) { return m_first[pair.first].isNumbered; });
        found.insert(found.end(), named.begin(), named.end());
        if (first.size() * second.size() <= most)
            for (const int a : first)
                for (const int b : second)
                    if (countSame(m_first[a], m_second[b]) >= clearly)
                        found.emplace_back(a, b);
        bool isAny = false;
        for (const auto& [a, b] : found) {
            if (m_to[a] != none || m_from[b] != none || !isAlone(m_first, a) || !isAlone(m_second, b))
                continue;
            match(a, b);
            isAny = true;
            for (const int step : {1, -1})
                for (int i = a + step, j = b + step; isFree(i, j) && weigh(i, j) > 0; i += step, j += step)
                    match(i, j);
        }
        return isAny;
    }

    /// Each sermon may end with one prayer.
    static bool isAlone(const std::vector<Section>& sections, int place)
    {
        return std::ranges::count_if(sections, [&](const Section& other) {
                   return countSame(other, sections[place]) >= clearly && !other.isHeading;
               }) <= 1;
    }

    bool isFree(int i, int j) const
    {
        return i >= 0 && j >= 0 && i < int(m_to.size()) && j < int(m_from.size()) && m_to[i] == none &&
               m_from[j] == none;
    }

    /// A title that isn't a section of its own any longer is found with what stands below it.
    int findBelow(int place) const
    {
        const std::size_t below = std::size_t(place) + 1;
        const bool isTitle =
            m_first[place].isHeading && below < m_first.size() && m_first[place].subject == m_first[below].subject;
        return isTitle ? m_to[below] : none;
    }

    void match(int first, int second)
    {
        m_to[first] = second;
        m_from[second] = first;
    }

    std::array<std::array<int, 256>, bytes> m_weights{}; ///< of each byte of a likeness, from 1 to 4
    std::unordered_map<std::uint32_t, bool> m_subjects;  ///< whether only one section is about it
    const std::vector<Section>& m_first;
    const std::vector<Section>& m_second;
    std::vector<int> m_to;   ///< for each of the first, its place in the second
    std::vector<int> m_from; ///< and the other way round
};

} // namespace

std::map<std::int32_t, std::int32_t> findSections(const Outline& first, const Outline& second)
{
    return Comparison(first, second).compare();
}

} // namespace lm
