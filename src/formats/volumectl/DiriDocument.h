#pragma once

#include "voldata/DodiBook.h"

#include <functional>

/// What a book says about itself; texts are empty when it doesn't say.
struct DIRISummaryInfo {
    QString title, author, editors, copyright, edition, publisher, publisherLocation, isbn, acknowledgment, permission;
    QString translation; ///< whose verses the book follows, such as "KJV"
    QString syncType;    ///< "verse", "word", "strongs" or "date", in any letter case
    qint32 bookId = 0;   ///< edition, publisher and number in one
    qint32 editionId = 0;
    qint32 publisherId = 0;
    QString location; ///< of its folder, as an address
};

/// An opened DODI book: a folder with "book.dat" and its indexes. Copies share the files, and any thread may ask.
class DIRIDocument
{
public:
    /// Throws an lm::FileError that tells the user why the book can't be read.
    explicit DIRIDocument(const QString& folder);

    const QString& Folder() const { return m_folder; }
    const DIRISummaryInfo& SummaryInfo() const { return m_summary; }

    /// The files themselves: words, verses, keys.
    const cDodiBook& GetBook() const { return m_book; }

    int SectionCount() const { return m_book.GetSectionCount(); }
    /// Also entries of the glossary, whose keys follow those of the sections.
    std::optional<cSectionsData> SectionByKey(int key) const { return m_book.GetEntry(key); }
    /// Those of the root, which is section 0, are the book's top level.
    std::vector<int> ChildKeys(int key) const;
    /// Names from the top level down, with backslashes between.
    std::optional<int> SectionByPath(const QString& path) const;
    /// The rich text of the page that shows the section. Throws an lm::FileError when it can't be read.
    QByteArray SectionData(const cSectionsData& section) const { return m_book.GetViewableArea(section.block); }

private:
    QString m_folder;
    cDodiBook m_book;
    DIRISummaryInfo m_summary;
};
