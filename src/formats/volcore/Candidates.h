#pragma once

#include "volcore/Find.h"
#include "volcore/QueryTerms.h"
#include "volcore/SearchText.h"

#include <span>

namespace lm
{

/// Walks from node to node that may hold what a query asks for, and passes over all others.
class Candidates
{
public:
    Candidates(const SearchText& text, const QueryTerms& terms, FindFlags flags);

    /// Goes on to the next node, at first to the first; false when there is none.
    bool next();

    int node() const { return m_node; }
    /// The words with which a term may begin, in the node's text, or in its title when titles are searched.
    std::span<const std::uint32_t> places() const { return m_inside; }
    /// Behind the last word of the text or title.
    std::uint32_t end() const { return m_end; }

private:
    const SearchText& m_text;
    const bool m_inTitles;
    std::vector<std::uint32_t> m_places; ///< of all terms; of a phrase those of the first one
    std::vector<std::uint32_t> m_rare;   ///< of the rarest term, where all terms are needed
    std::span<const std::uint32_t> m_placesLeft;
    std::span<const std::uint32_t> m_guide; ///< only nodes with one of these count
    int m_node = 0;
    std::span<const std::uint32_t> m_inside;
    std::uint32_t m_end = 0;
};

} // namespace lm
