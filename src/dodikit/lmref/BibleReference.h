#pragma once

#include <QString>

#include <compare>
#include <optional>
#include <vector>

/// A verse by its numbers. 0 stands for none; a book or chapter alone is a reference, too.
struct cBibleReference {
    int book = 0;
    int chapter = 0;
    int verse = 0;
    auto operator<=>(const cBibleReference&) const = default;
};

namespace lm
{

/// The books of the Bible in all their forms, with their chapters and verses. What isn't there counts 0 and has no
/// label. Nothing changes after reading.
class BibleVerses
{
public:
    explicit BibleVerses(const QString& path); ///< throws a FileError

    int GetNumberOfBooks() const { return int(m_books.size()); }
    int ChaptersInBook(int book) const;
    int VersesInChapter(int book, int chapter) const;
    std::optional<cBibleReference> GetNextVerse(const cBibleReference& verse) const;

    /// Most chapters and verses are called by their numbers.
    QString GetLabelForChapter(int book, int chapter) const;
    QString GetLabelForVerse(const cBibleReference& verse) const;
    int GetChapterIDForLabel(int book, QStringView label) const;
    int GetVerseIDForLabel(int book, int chapter, QStringView label) const;

    /// Where other translations count the verse; with `near`, also where most of it stands.
    std::vector<cBibleReference> GetListOfAliases(const cBibleReference& verse, bool near = false) const;
    /// Books, or chapters, that have verses of this one.
    std::vector<int> GetSimilarBooks(int book) const;
    std::vector<cBibleReference> GetSimilarChapters(int book, int chapter) const;

private:
    struct Verse {
        QString label;
        std::vector<cBibleReference> aliases;
        std::vector<cBibleReference> nearAliases;
    };
    struct Chapter {
        QString label;
        int verseCount = 0;
        std::vector<Verse> verses; ///< empty where they have numbers only
    };
    using Book = std::vector<Chapter>;

    const Chapter* chapter(int book, int chapter) const;
    const Verse* verse(const cBibleReference& verse) const;

    std::vector<Book> m_books;
};

} // namespace lm
