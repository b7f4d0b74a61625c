#pragma once

#include "base/Progress.h"
#include "books/BookFactory.h"
#include "library/Library.h"
#include "library/VolumeIniReader.h"

#include <QFileInfo>
#include <QStringList>

namespace LMVolinstall
{

/// What came of an installation.
struct Installed {
    std::vector<LMLibrary::_sBook> books; ///< as the catalogue has them now, new or not
    QStringList problems;                 ///< for each book that isn't there now, a sentence that tells the user why
    QStringList known = {};               ///< of books that the library kept as it had them, the files elsewhere
    /// Found by a scan, but the reader has removed them. Installing their LOCATION brings them back.
    std::vector<LMLibrary::_sBook> removed = {};

    void append(const Installed& other);
};

/// Throws when `book` is no edition of the one that the library has by its number, but another book: the library can
/// have only one of them, and stays with the one whose notes the reader has. He knows the other one by the file that he
/// gave.
void refuseAnother(const CLMBookFactory& factory, const LMLibrary::_sBook& present, const LMLibrary::_sBook& book,
                   const QString& given);

struct FoundBooks {
    QFileInfoList books;
    QStringList problems; ///< for each book that can't be opened by its name, a sentence that tells the user why
};
/// The books that lie in a folder and in folders below it: files first, then folders that are books. Throws when the
/// progress asks it to stop.
FoundBooks FindBooks(const QString& folder, const CLMBookFactory& factory, const QStringList& otherFiles = {},
                     ILMProgressHandler* progress = nullptr);

/// Enters books into the catalogue. Each is opened first, so that none comes in which can't be read. Books stay where
/// they lie, unless that is a temporary folder or the one for downloads; packages are unpacked into the books folder,
/// whole or not at all.
class CLMVolinstall
{
public:
    /// Who asks for the books: the reader gets also those that he has removed, a scan leaves them alone.
    enum class For { reader, scan };
    /// Finishes an installation that was killed, or clears away what it left.
    CLMVolinstall(LMLibrary::CLibrary& library, const CLMBookFactory& factory, QString booksFolder,
                  For whom = For::reader);

    /// Takes a ZID file, a package (".lm"), the folder of a DODI book or user book or the main file in it, a volume ini
    /// file, and a PDF file. Of any other folder it takes the books that lie in it, and tells of each.
    Installed InstallBook(const QString& path, ILMProgressHandler* progress = nullptr);
    /// Where a book lies that isn't in the library yet: a copy of it among the books, if it would be gone one day.
    QString TakeFromTemporary(const QString& file) const;
    /// It was moved or deleted, as its folder is there without it. Else its disk may only have been taken out. So is a
    /// book without a place, whose file has become another one.
    bool IsGone(const QString& location) const;
    /// Whether the book, which isn't where it was, lies somewhere else among the books. Then the library knows it
    /// there.
    bool Follow(const LMLibrary::_sBook& moved);

private:
    // These throw a std::exception whose text tells the user why there is no such book.
    LMLibrary::_sBook InstallFile(const QString& file);
    LMLibrary::_sBook InstallLMBook(const QString& package);
    LMLibrary::_sBook EnterPdf(const QString& file);
    Installed InstallVolumeIni(const QString& path);
    Installed InstallFolder(const QString& folder, ILMProgressHandler* progress);

    QString FindDifference(const LMLibrary::_sBook& present, const QString& file) const;
    std::optional<LMLibrary::_sBook> Keep(const LMLibrary::_sBook& present, const LMLibrary::_sBook& book) const;
    LMLibrary::_sBook ReadBook(const QString& file) const;
    void LeaveRemoved(const LMLibrary::_sBook& book) const;
    QString TakePdf(const QFileInfo& file) const;
    LMLibrary::_sBook Enter(const LMLibrary::_sBook& book);
    LMLibrary::BookPtr FindFormer(const LMLibrary::_sBook& book);
    LMLibrary::_sBook Store(LMLibrary::_sBook record);
    bool IsUnpacked(const LMLibrary::_sBook& book) const;
    bool IsNews(const QString& package, const LMLibrary::_sBook& unpacked) const;
    LMLibrary::_sBook FindUnpacked(const QString& folder) const;
    QString ChooseFolder(const LMLibrary::_sBook& book, const QString& name) const;
    void ResolveCategory(CVolumeSectionInfo& book);
    void AddHomePage();

    LMLibrary::CLibrary& m_library;
    const CLMBookFactory& m_factory;
    const QString m_booksFolder;
    For m_whom = For::reader;
};

} // namespace LMVolinstall
