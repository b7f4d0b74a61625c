#pragma once

#include "lmfind/KeySet.h"
#include "voldata/DodiBook.h"

#include <map>

namespace lm::find
{

/// Sections that belong together: words are near each other when one unit has them.
class Units
{
public:
    enum class Kind { Section, Verse, Chapter, Sentence, Paragraph };
    struct Unit {
        int first = 0;
        int last = 0;
    };

    /// The book outlives the units.
    Units(const cDodiBook& book, Kind kind);

    /// A section without a unit is one by itself.
    Unit of(int section) const;
    /// With all sections of each unit.
    KeySet widened(const KeySet& sections) const;

    /// Of a section's first word in its unit, and its words; nothing when the book doesn't count them.
    std::optional<int> offset(const Unit& unit, int section) const;

private:
    Unit findPassage(int section) const;
    Unit findSubtree(int section, int levelsUp) const;

    const cDodiBook& m_book;
    const Kind m_kind;
    const int m_end;                     ///< behind the last section
    mutable std::map<int, Unit> m_known; ///< by their last section
};

} // namespace lm::find
