#pragma once

#include "books/WordFinder.h"
#include "words/Matching.h"

class CLMAnnotationStore;

namespace lm
{

/// Finds words in the notes of some books, or of all when none is named.
class NoteFinder : public CLMSearchWordFinder
{
public:
    explicit NoteFinder(const CLMAnnotationStore& notes);

    /// The passages make no difference.
    void SetSearchRange(const std::vector<BCVRange>&) override;
    SectionList KeepInRange(const SectionList& notes) const override { return IntersectSorted(notes, m_searched); }
    std::int32_t GetSectionCount() const override;
    WordHits FindWord(const QString& word, CLMSearchTerm::Kind kind) override;
    WordHits FindWordPattern(const QString& pattern, CLMSearchTerm::Kind kind) override
    {
        return FindWord(pattern, kind);
    }
    SectionList FindInTitles(const QString&) override { return {}; }

private:
    const CLMAnnotationStore& m_notes;
    SectionList m_searched;
};

} // namespace lm
