#pragma once

#include "lmref/BibleReference.h"

/// Which books a translation of the Bible has, and in what order.
class cTranslation
{
public:
    cTranslation(const QString& name, std::vector<int> books)
        : m_name(name)
        , m_books(std::move(books))
    {
    }

    const QString& GetTranslationName() const { return m_name; }
    const std::vector<int>& books() const { return m_books; }
    /// From 1; 0 for a book that the translation lacks.
    int GetBookPosition(int book) const;
    // 0 beyond the ends, and for a book that the translation lacks.
    int GetNextBook(int book) const;
    int GetPrevBook(int book) const;

private:
    QString m_name;
    std::vector<int> m_books;
};

namespace lm
{

std::vector<cTranslation> readTranslations(const QString& path); ///< throws a FileError

/// What the program knows of the Bible's books, whatever a book on the shelf holds. Translations count from 1.
struct BibleData {
    BibleVerses verses;
    std::vector<cTranslation> translations;

    /// Null for a number that no translation has.
    const cTranslation* translation(int number) const;
    /// 0 when none has the name; its letters may be capitals or not.
    int GetTranslationIDFromName(QStringView name) const;
    /// The verse as the translation counts it; with `near`, where it has most of it.
    std::optional<cBibleReference> GetReferenceAlias(const cBibleReference& verse, const cTranslation& translation,
                                                     bool near = false) const;

    /// The files that come with the program, read when first asked for. Throws a FileError.
    static const BibleData& ofProgram();
};

} // namespace lm
