#pragma once

#include "lmref/Translation.h"

/// From one verse to another, in the order that a translation gives its books.
class Range
{
public:
    Range() = default;
    Range(const cBibleReference& start, const cBibleReference& end, int translation = 0)
        : start(start)
        , end(end)
        , translation(translation)
    {
    }
    /// As links have it: "43 3:16" or "43 3:16-43 4:1". Nothing for any other text.
    static std::optional<Range> fromString(const QString& text);

    cBibleReference start;
    cBibleReference end;
    int translation = 0;             ///< 0 when none is known
    bool isTranslationNamed = false; ///< rather than found to have both ends
    qsizetype textStart = 0;         ///< where it was read
    qsizetype textEnd = 0;

    enum class RangeType { Verse, Chapter, Book };
    /// Whole books or chapters are ranges of these, unless they were said to be less.
    RangeType GetRangeType() const;
    void SetRangeType(RangeType most) { m_most = most; }

    bool IsBackward() const;

    // What follows a verse of the range, as long as it lies in the range.
    std::optional<cBibleReference> GetNextVerse(const cBibleReference& verse) const;
    std::optional<cBibleReference> GetNextChapter(const cBibleReference& verse) const;
    std::optional<cBibleReference> GetNextBook(const cBibleReference& verse) const;

private:
    RangeType m_most = RangeType::Book;
};

/// Below, at or above 0. Books that the translation doesn't have are neither before nor behind each other.
int Compare(const cBibleReference& a, const cBibleReference& b, int translation);
