#pragma once

#include "locations/LocationKinds.h"

#include <functional>

namespace lm
{
class SearchRuns;
}

/// A section of a DODI book on its page. The search index of these books counts words in a way of its own.
struct CLMDodiSection {
    QString anchor = {}; ///< null for a page without sections
    /// Does the book's index have this Greek or Hebrew word with hyphens as one word? It may be left out.
    std::function<bool(const QString&)> isOneWord = {};
    bool alone = false; ///< cut the page down to this section
};

/// Marks what a search run has found in the section.
QString MarkDodiHits(const QString& page, const CLMDodiSection& section, const CLMSearchLocation& place,
                     const lm::SearchRuns& runs);
