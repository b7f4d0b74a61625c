#pragma once

#include "locations/Ids.h"
#include "words/SortedLists.h"

#include <QString>

#include <memory>

namespace lm
{

struct BookHits {
    BookId book = {}; ///< 0: notes; their ids are the sections
    SectionList sections = {};
    PositionTable words = {};      ///< ZID books number theirs right through: all in section 0
    std::int32_t sectionCount = 0; ///< of the finder
    QString problem = {};          ///< why the book couldn't be searched, for the user; not stored
    std::string printing = {};     ///< from which file the book came that was searched
};

/// Finds the words of a section in a table of them.
struct BySection {
    bool operator()(const WordHit& word, std::int32_t section) const { return word.section < section; }
    bool operator()(std::int32_t section, const WordHit& word) const { return section < word.section; }
};

using BookHitsPtr = std::shared_ptr<const BookHits>;

} // namespace lm
