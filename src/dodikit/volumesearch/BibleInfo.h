#pragma once

#include "lmref/Translation.h"

/// What other programs ask about the books of a translation. What it doesn't have counts 0.
class DIRIBibleInfo
{
public:
    explicit DIRIBibleInfo(const QString& translation); ///< such as "KJV"

    int TranslationId() const { return m_id; }
    QString TranslationName() const;

    int TotalBooks() const;
    int BookByIndex(int index) const; ///< from 1
    int ChaptersInBook(int book) const { return m_data.verses.ChaptersInBook(book); }
    int VersesInChapter(int book, int chapter) const { return m_data.verses.VersesInChapter(book, chapter); }

    /// By a full name or a usual abbreviation: that form of the book which the translation has, if it has one.
    int BookNumberByName(const QString& name) const;

private:
    const lm::BibleData& m_data = lm::BibleData::ofProgram();
    int m_id = 0;
};
