/*
 * Narrows a search to the nodes worth matching in full. The constructor gathers ascending lists of
 * word places: those where a term may begin and, where all terms are needed, those of the term
 * whose first words are least frequent. next() lets that second list, the guide, pick a node and
 * cuts the first list down to the part inside it. Both lists shrink from the front, so one object
 * makes one walk forward.
 */
#include "volcore/Candidates.h"

namespace lm
{

namespace
{

using Places = std::span<const std::uint32_t>;

/// The words with which the terms may begin.
std::vector<WordIndex> beginnings(std::span<const QueryTerms::Term> terms)
{
    std::vector<WordIndex> words;
    for (const QueryTerms::Term& term : terms) {
        for (const QueryTerms::Row& row : term)
            words.insert(words.end(), row.front().begin(), row.front().end());
    }
    std::ranges::sort(words);
    words.erase(std::unique(words.begin(), words.end()), words.end());
    return words;
}

/// Where the book has any of the words, in its order.
std::vector<std::uint32_t> placesOf(const SearchText& text, const std::vector<WordIndex>& words)
{
    std::vector<std::uint32_t> places;
    std::vector<std::size_t> ends = {0};
    for (const WordIndex word : words) {
        text.appendPlaces(word, places);
        ends.push_back(places.size());
    }
    // Each word's places are in order already, so neighbours are merged until one list is left.
    for (std::size_t step = 1; step < words.size(); step *= 2) {
        // A list without a partner waits for a later round: of three, the first two are merged at
        // step 1 and the third joins them at step 2.
        for (std::size_t i = 0; i + step < words.size(); i += 2 * step)
            std::inplace_merge(places.begin() + ends[i], places.begin() + ends[i + step],
                               places.begin() + ends[std::min(i + 2 * step, words.size())]);
    }
    return places;
}

/// The words that the rarest of the terms begins with.
std::vector<WordIndex> rarest(const SearchText& text, std::span<const QueryTerms::Term> terms)
{
    std::vector<WordIndex> words;
    std::size_t fewest = std::numeric_limits<std::size_t>::max();
    for (const QueryTerms::Term& term : terms) {
        std::vector<WordIndex> candidates = beginnings({&term, 1});
        std::size_t count = 0;
        for (const WordIndex word : candidates)
            count += text.frequency(word);
        // A term without any first word counts 0, which leaves an empty guide, so next() ends at
        // once.
        if (count < fewest) {
            fewest = count;
            words = std::move(candidates);
        }
    }
    return words;
}

/// The places from a word on. It is looked for near the start first.
Places from(Places places, std::uint32_t word)
{
    std::size_t step = 1;
    // Steps double while the place reached still lies before the word. In 3, 5, 9, 12, 20 the
    // search for 12 moves to 5, sees 12 two places on and looks through 5, 9, 12.
    while (step < places.size() && places[step] < word) {
        places = places.subspan(step);
        step *= 2;
    }
    const Places near = places.first(std::min(step + 1, places.size()));
    return places.subspan(std::ranges::lower_bound(near, word) - near.begin());
}

} // namespace

Candidates::Candidates(const SearchText& text, const QueryTerms& terms, FindFlags flags)
    : m_text(text)
    , m_inTitles(flags.testFlag(FindFlag::Titles))
{
    const std::span all(terms.terms());
    const bool isPhrase = flags.testFlag(FindFlag::Phrase);
    m_places = placesOf(text, beginnings(isPhrase ? all.first(1) : all));
    m_guide = m_placesLeft = m_places;
    if (all.size() > 1 && (isPhrase || !flags.testFlag(FindFlag::AnyWord))) {
        m_rare = placesOf(text, rarest(text, all));
        m_guide = m_rare;
    }
}

bool Candidates::next()
{
    while (!m_guide.empty()) {
        m_node = m_text.nodeOf(m_guide.front(), m_node);
        // The guide leaves the node before the node is judged, so each round moves on.
        m_guide = from(m_guide, m_text.end(m_node));
        const SearchText::Node& node = m_text.node(m_node);
        m_end = m_inTitles ? node.body : m_text.end(m_node);
        m_placesLeft = from(m_placesLeft, m_inTitles ? node.title : node.body);
        m_inside = m_placesLeft.first(m_placesLeft.size() - from(m_placesLeft, m_end).size());
        // While titles are searched the guide's place may lie in the body, so the guide alone
        // proves nothing.
        if (!m_inside.empty())
            return true;
    }
    return false;
}

} // namespace lm
