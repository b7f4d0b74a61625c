#include "volinstall/LibraryScanner.h"

#include "base/BookPath.h"
#include "base/DatabasePlace.h"
#include "base/ProgramData.h"
#include "base/SafeFile.h"
#include "books/parallel/ParallelBookFile.h"
#include "books/user/BookStates.h"
#include "books/user/UserBookManager.h"
#include "library/Editions.h"

#include <QDir>

#include <algorithm>
#include <filesystem>
#include <map>
#include <ranges>
#include <set>

namespace
{

/// Whether the own book still has all that is written in the other file.
bool saysAll(const QString& book, const QString& file)
{
    try {
        return QFile::exists(book) && (LMUserBook::GetFingerprint(book) == LMUserBook::GetFingerprint(file) ||
                                       LMUserBook::IsEarlierState(file, book));
    } catch (const std::exception&) {
        return false;
    }
}

/// There is nothing to do about one that was left among the books. With quite another title, it may be another maker's
/// book.
bool isOlderEdition(const CLMBookFactory& factory, const QString& file, const LMLibrary::_sBook& present)
{
    try {
        if (!factory.HasKind(file))
            return false;
        const auto book = factory.OpenBook(CLMLibraryLocation(file))->GetInformation();
        const QString title = QString::fromStdString(book->GetTitle());
        return book->GetEditionId() < present.EDITIONID &&
               (title.startsWith(present.TITLE) || present.TITLE.startsWith(title));
    } catch (const std::exception&) {
        return false;
    }
}

/// Each library has the usual ones, with numbers of its own. So they lie in a copy of another one.
bool isKnownArrangement(LMLibrary::CLibrary& library, const QString& file)
{
    CLMParallelBookFile other(file);
    const LMLibrary::BookPtr present = file.endsWith(u".lmp", Qt::CaseInsensitive) && other.Load()
                                           ? library.FindBook(QString::fromStdString(other.GetDescriptor().m_cTitle))
                                           : nullptr;
    return present && present->CATEGORY == ebcParallelBooks && present->LOCATION != file &&
           QFile::exists(present->LOCATION);
}

} // namespace

QFileInfoList lm::withLatestTextsFirst(const QFileInfoList& books)
{
    std::multimap<std::uint32_t, QFileInfo, std::greater<>> sorted;
    for (const QFileInfo& book : books) {
        const LMUserBook::CSummaryInfo own(book.filePath());
        sorted.emplace(book.isDir() ? LMUserBook::CountChanges(own.GetDatabasePath()) : 0, book);
    }
    const auto values = sorted | std::views::values;
    return {values.begin(), values.end()};
}

CLMLibraryScanner::CLMLibraryScanner(LMLibrary::CLibrary& library, const CLMBookFactory& factory,
                                     const CLMAppPaths& paths)
    : m_library(library)
    , m_factory(factory)
    , m_installer(library, factory, paths.GetBooksFolder(), LMVolinstall::CLMVolinstall::For::scan)
    , m_folders{paths.GetBooksFolder(), lm::findBookFile(paths.GetBaseFolder(), QStringLiteral("lmbooks")),
                paths.GetProgramFolder() + QStringLiteral("/lmbooks"), lm::programDataFile(QStringLiteral("lmbooks"))}
    , m_parallelFolder(paths.GetParallelFolder())
    , m_cameFile(QFileInfo(paths.GetLibraryFile()).dir().filePath(QStringLiteral("lmbooks.txt")))
{
}

LMVolinstall::Installed CLMLibraryScanner::Rescan(ILMProgressHandler& progress)
{
    progress.OnStart();
    progress.OnProgress(0, "Scanning...");
    RestoreHeaders();
    PutBackRemoved();
    QFileInfoList books;
    LMVolinstall::Installed all;
    for (const QString& folder : m_folders) {
        if (folder.isEmpty())
            continue;
        const LMVolinstall::FoundBooks found = LMVolinstall::FindBooks(folder, m_factory);
        books += found.books;
        all.problems += found.problems;
    }
    // Those that the reader keeps in places of his own may have been printed anew, too.
    for (const LMLibrary::BookPtr& book : m_library.FindBooksOutside(m_folders.front())) {
        const QString& file = book->LOCATION;
        const bool isFound = std::ranges::any_of(
            m_folders, [&file](const QString& folder) { return !folder.isEmpty() && file.startsWith(folder + u'/'); });
        if (!isFound && m_factory.HasKind(file) && QFile::exists(file))
            books += QFileInfo(file);
    }
    // The program makes them itself. Those that the reader has removed stay away.
    erase_if(books, [this](const QFileInfo& book) {
        return book.path() == m_parallelFolder || isKnownArrangement(m_library, book.filePath());
    });
    books = lm::withLatestTextsFirst(books);

    QStringList others; // of which the library has another printing
    for (qsizetype i = 0; i < books.size(); ++i) {
        progress.OnProgress(100.0F * static_cast<float>(i) / static_cast<float>(books.size()),
                            QStringLiteral("Reading \"%1\"").arg(books[i].fileName()));
        const QString path = books[i].filePath();
        LMVolinstall::Installed installed = m_installer.InstallBook(path);
        try {
            if (!installed.books.empty() && GiveNumber(path, installed))
                installed = m_installer.InstallBook(path);
        } catch (const std::exception& error) {
            installed.problems += QStringLiteral("%1: %2").arg(path, QString::fromUtf8(error.what()));
        }
        const bool isKept = installed.books.size() == 1 && installed.books.front().CATEGORY != ebcUserBooks;
        if (isKept && !installed.problems.isEmpty()) {
            const LMLibrary::_sBook& present = installed.books.front();
            if (!isOlderEdition(m_factory, path, present))
                others += QStringLiteral("%1: %2 (in your library: %3)").arg(present.TITLE, path, present.LOCATION);
            installed.problems.clear();
        }
        all.append(installed);
    }
    // The reader is asked once for each, and about the newest edition: the library would choose that, too.
    std::ranges::stable_sort(all.removed, std::greater(), &LMLibrary::_sBook::EDITIONID);
    std::set<lm::BookId> asked;
    std::erase_if(all.removed, [&asked](const LMLibrary::_sBook& book) { return !asked.insert(book.BOOKID).second; });
    // Damaged books stand above them.
    if (!others.isEmpty())
        all.problems += QStringLiteral("Your library has another printing of these, and stays with it. To read one of "
                                       "these files, put it in the place of that one.\n") +
                        others.join(u'\n');
    if (m_library.state() != LMLibrary::CLibrary::State::readOnly)
        m_library.SetFilled();
    progress.OnFinish();
    return all;
}

/// Formerly, two of the reader's own books could get one number, by which the library knows one of them only: the other
/// takes a new one. Whether it did; a mere copy or a former state doesn't, and there is nothing to tell of it.
bool CLMLibraryScanner::GiveNumber(const QString& folder, LMVolinstall::Installed& installed)
{
    const LMLibrary::_sBook& present = installed.books.front();
    if (present.CATEGORY != ebcUserBooks || !folder.startsWith(m_folders.front() + u'/'))
        return false;
    LMUserBook::CSummaryInfo book(folder);
    const QString file = book.GetDatabasePath();
    if (present.LOCATION == file)
        return false;
    if (std::ranges::any_of(m_library.FindBooksByCategory(ebcUserBooks),
                            [&file](const LMLibrary::BookPtr& other) { return saysAll(other->LOCATION, file); })) {
        installed.problems.clear();
        return false;
    }
    const lm::BookId number = m_library.CreateBookId(ebcUserBooks);
    LMUserBook::RenumberLinks(file, {{book.GetBookId(), number}});
    LMUserBook::ForgetRuns(file);
    book.SetBookName(m_library.FreeTitle(book.GetBookName()));
    book.SetBookId(number);
    return true;
}

void CLMLibraryScanner::RestoreHeaders()
{
    for (const LMLibrary::BookPtr& book : m_library.FindBooksByCategory(ebcUserBooks))
        PutBack(*book, m_folders.front());
}

/// What somebody was writing in an own book while others removed it and deleted its folder.
void CLMLibraryScanner::PutBackRemoved()
{
    for (const QFileInfo& folder : QDir(m_folders.front()).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const LMUserBook::CSummaryInfo header(folder.filePath());
        const QString file = header.GetDatabasePath();
        const LMLibrary::BookPtr removed = QFile::exists(lm::replacedFile(file)) && !m_library.FindBookByLocation(file)
                                               ? m_library.FindRemovedBook(header.GetBookId())
                                               : nullptr;
        if (!removed)
            continue;
        removed->LOCATION = file;
        PutBack(*removed);
    }
}

/// While somebody had it open, it may have been deleted, as with its whole folder.
void CLMLibraryScanner::PutBack(const LMLibrary::_sBook& ownBook, const QString& folder)
try {
    lm::putBackDeletedFile(ownBook.LOCATION, folder);
    const LMUserBook::CSummaryInfo header(QFileInfo(ownBook.LOCATION).path());
    if (QFile::exists(ownBook.LOCATION) && header.IsLost())
        LMUserBook::RestoreHeader(header, ownBook.BOOKID, ownBook.TITLE);
} catch (const std::exception& error) {
    qWarning("%s: %s", qPrintable(ownBook.LOCATION), error.what());
}

void CLMLibraryScanner::RestoreParallelBooks()
{
    for (const QFileInfo& found : QDir(m_parallelFolder).entryInfoList({QStringLiteral("*.lmp")}, QDir::Files)) {
        CLMParallelBookFile file(found.filePath());
        const lm::BookId id(file.Load() ? file.GetDescriptor().m_lBookId : 0);
        if (id != 0 && !m_library.FindRemovedBook(id))
            m_library.AddBook({0,
                               id,
                               0,
                               QString::fromStdString(file.GetDescriptor().m_cTitle),
                               found.filePath(),
                               {},
                               m_library.CategoryFolder(ebcParallelBooks),
                               ebcParallelBooks});
    }
}

LMVolinstall::Installed CLMLibraryScanner::AddNewBooks()
{
    LMVolinstall::Installed added;
    const bool isKnown = QFile::exists(m_cameFile);
    try {
        const QStringList before =
            isKnown ? QString::fromUtf8(lm::readFile(m_cameFile)).split(u'\n', Qt::SkipEmptyParts) : QStringList();
        QStringList came = before;
        for (const QString& folder : m_folders | std::views::drop(1)) {
            if (folder.isEmpty())
                continue;
            for (const QFileInfo& book : LMVolinstall::FindBooks(folder, m_factory).books) {
                if (came.contains(book.fileName()))
                    continue;
                came += book.fileName();
                if (isKnown)
                    added.append(m_installer.InstallBook(book.filePath()));
            }
        }
        if (came != before)
            lm::writeFile(m_cameFile, came.join(u'\n').toUtf8());
    } catch (const lm::FileError&) {
        // The next start tries again.
    }
    added.append(AddLostOwnBooks());
    return added;
}

/// A catalogue that was put back from a safety copy, or an import that was killed, doesn't know the reader's latest
/// ones, nor their latest names.
LMVolinstall::Installed CLMLibraryScanner::AddLostOwnBooks()
{
    LMVolinstall::Installed added;
    for (const QFileInfo& folder :
         lm::withLatestTextsFirst(QDir(m_folders.front()).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot))) {
        const LMUserBook::CSummaryInfo header(folder.filePath());
        if (!QFileInfo(header.GetDatabasePath()).isFile())
            continue;
        try {
            const lm::BookId id = header.GetBookId();
            const LMLibrary::BookPtr known = m_library.FindBook(id);
            if (!known && !m_library.FindRemovedBook(id))
                added.append({.books = m_installer.InstallBook(header.GetDatabasePath()).books, .problems = {}});
            else if (known && known->LOCATION == header.GetDatabasePath() && known->TITLE != header.GetBookName())
                m_installer.InstallBook(known->LOCATION);
        } catch (const std::exception&) {
            // A scan tells what is damaged.
        }
    }
    return added;
}

/// On a disk that isn't there today, another book may have the same name.
bool CLMLibraryScanner::Holds(const QString& file, const LMLibrary::_sBook& book) const
{
    try {
        return !m_factory.HasKind(file) ||
               lm::isSameBook(m_factory.OpenBook(CLMLibraryLocation(file))->GetInformation()->GetBookId(), book.BOOKID);
    } catch (const std::exception&) {
        return false;
    }
}

void CLMLibraryScanner::FollowMovedBooks()
{
    const QDir folder(m_folders.front());
    const QString sameName = u'/' + folder.dirName() + u'/';
    const QString noted = m_library.GetBooksFolder();
    // Where it can't be seen, somebody else may have this very library at that path, and be working.
    std::error_code error;
    const bool isCopied = !noted.isEmpty() && noted != folder.path() && QFileInfo::exists(noted) &&
                          !std::filesystem::equivalent(noted.toStdString(), folder.path().toStdString(), error);
    m_library.SeeBooksIn(isCopied ? QString() : folder.path());
    for (const LMLibrary::BookPtr& book : m_library.FindBooksOutside(folder.path())) {
        const QString former = book->LOCATION;
        const bool isCopy = isCopied && former.startsWith(noted + u'/');
        const qsizetype start = isCopy ? 0 : former.lastIndexOf(sameName);
        if (start < 0 || !QDir::isAbsolutePath(former))
            continue;
        const QString present = folder.filePath(former.mid(start + (isCopy ? noted.size() + 1 : sameName.size())));
        // In this order: the former place may be a drive that takes long to answer.
        const bool isHere = former == present; // a repair entered it as it is here
        if (!QFileInfo(present).isFile() ||
            (!isCopy && !isHere && (QFileInfo::exists(former) || !Holds(present, *book))))
            continue;
        m_library.FollowFile(book->PKID, present);
    }
    if ((isCopied || noted.isEmpty()) && m_library.state() != LMLibrary::CLibrary::State::readOnly)
        m_library.SetBooksFolder(folder.path());
}
