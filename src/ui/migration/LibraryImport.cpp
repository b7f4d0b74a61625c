#include "migration/LibraryImport.h"

#include "base/DatabaseCopy.h"
#include "base/Progress.h"
#include "books/BookFactory.h"
#include "books/user/UserBookManager.h"
#include "core/AppPaths.h"
#include "library/Editions.h"
#include "library/Library.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "migration/BookImport.h"

#include <QCoreApplication>
#include <QRegularExpression>
#include <QTemporaryDir>

#include <map>
#include <ranges>
#include <set>

using LMLibrary::_sBook;
using LMLibrary::BookPtr;
using LMLibrary::CLibrary;

namespace lm
{

namespace
{

QString tr(const char* text)
{
    return BookImport::tr(text);
}

/// Links of the reader's own texts to pictures, sounds and the like name files that lie anywhere on his disk.
QStringList findMissingFiles(const _sBook& ownBook)
try {
    static const QRegularExpression link(QStringLiteral("lm://(?:media|file)/[^\"'<>\\s]*"));
    const LMUserBook::CLMUserBookManager book(ownBook.LOCATION);
    QStringList missing;
    for (const CLMBookStructure::Child& section : book.GetParentLinks()) {
        const QString text = QString::fromStdString(book.GetSectionData(section.key).value_or(""));
        for (const QRegularExpressionMatch& found : link.globalMatch(text)) {
            const CLMLocationPtr location = CreateLocationFromUrl(found.captured().toStdString());
            const auto* const file = dynamic_cast<const CLMFileLocation*>(location.get());
            const QString path = file ? QString::fromStdString(file->GetPath()) : QString();
            if (QFileInfo(path).isAbsolute() && !QFile::exists(path))
                missing += path;
        }
    }
    missing.removeDuplicates();
    return missing;
} catch (const std::exception&) { // the book itself came, and its damage is told elsewhere
    return {};
}

/// Those that the library doesn't know.
void enterOwnBooks(CLibrary& library, const QString& folder)
{
    std::set<std::int32_t> known;
    for (const BookPtr& book : library.FindBooksByCategory(ebcUserBooks))
        known.insert(book->BOOKID);
    for (const QString& book : findOwnBooks(folder)) {
        const LMUserBook::CSummaryInfo header(book);
        if (!known.contains(header.GetBookId()) && !library.FindRemovedBook(header.GetBookId()))
            library.AddBook(
                {0, header.GetBookId(), 0, header.GetBookName(), header.GetDatabasePath(), "", 0, ebcUserBooks});
    }
}

/// Opens a copy, as the file has to stay as it is. The answer is what the reader has to know; where nothing can come,
/// `old` isn't open.
QString openCatalogue(CLibrary& old, const QString& catalogue, const QString& folder, const CLMAppPaths& paths)
{
    if (QFileInfo(catalogue).isDir()) {
        old.Open(QStringLiteral(":memory:"));
        enterOwnBooks(old, catalogue);
        if (QDir(catalogue).entryList({QStringLiteral("*.zid"), QStringLiteral("*.lm")}, QDir::Files).isEmpty())
            return {};
        return tr("%1 has no catalogue, so only your own books came from there. If others are missing, copy their "
                  "files into your books folder, %2, and choose \"Re-scan library folder\" in the menu of \"Bibles\".")
            .arg(catalogue, paths.GetBooksFolder());
    }
    const QString copy = folder + QStringLiteral("/lib.db3");
    if (!copyDatabase(catalogue, copy))
        return tr("%1 can't be read, or there is no room for a copy of it in %2.").arg(catalogue, QDir::tempPath());
    const QString books = QFileInfo(catalogue).dir().filePath(QFileInfo(paths.GetBooksFolder()).fileName());
    if (QFileInfo(copy).size() > 0 && old.Open(copy) != CLibrary::State::notACatalogue) {
        if (old.isOpen()) // it may be an older one, put back from a safety copy
            enterOwnBooks(old, books);
        return old.GetProblem().replace(copy, catalogue);
    }
    // The books lie there still.
    if (!CLibrary::Rescue(copy).isEmpty() && old.Open(copy) == CLibrary::State::created)
        enterOwnBooks(old, books);
    if (!old.GetBooks().empty())
        return tr("%1 is damaged. The books that can still be read in it came, and those of your own that lie beside "
                  "it. If others are missing, copy their files into your books folder, %2, and choose \"Re-scan "
                  "library folder\" in the menu of \"Bibles\".")
            .arg(catalogue, paths.GetBooksFolder());
    old.Close();
    return tr("%1 is no library of Lanternist, or it is damaged.").arg(catalogue);
}

} // namespace

QStringList findOwnBooks(const QString& folder)
{
    QStringList found{folder};
    for (const QFileInfo& below : QDir(folder).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot))
        found.append(below.filePath());
    erase_if(found,
             [](const QString& book) { return !QFile::exists(LMUserBook::CSummaryInfo(book).GetDatabasePath()); });
    return found;
}

ImportPart importLibrary(const QString& catalogue, CLibrary& library, const CLMBookFactory& factory,
                         const CLMAppPaths& paths, ILMProgressHandler& progress)
{
    ImportPart part{tr("Books")};
    const QTemporaryDir folder;
    CLibrary old;
    const QString problem = !library.GetRefusal().isEmpty() ? library.GetRefusal()
                            : QFileInfo(catalogue) == QFileInfo(paths.GetLibraryFile())
                                ? tr("%1 is the library that you have open.").arg(catalogue)
                                : openCatalogue(old, catalogue, folder.path(), paths);
    if (!problem.isEmpty())
        part.problems.push_back(problem);
    if (!old.isOpen())
        return part;

    BookImport import(old, catalogue, library, factory, paths);
    std::vector<BookPtr> books = old.GetBooks();
    for (auto book = books.begin(); book != books.end(); ++book) // behind a newer edition, an older one would stay away
        for (auto other = book + 1; other != books.end(); ++other)
            if (isSameBook((*other)->BOOKID, (*book)->BOOKID) && (*other)->BOOKID < (*book)->BOOKID)
                std::swap(*book, *other);
    std::vector<_sBook> ownBooks;
    std::vector<std::pair<_sBook, _sBook>> renewed, present; // the books here, and there
    std::vector<std::pair<std::int32_t, QString>> came;      // by their numbers here
    std::vector<QString> missing, newer;
    QStringList unwanted, older;
    const auto fail = [&part](const QString& title, const std::exception& error) {
        part.problems.push_back(title + QStringLiteral(": ") + QString::fromUtf8(error.what()));
    };
    for (std::size_t i = 0; i < books.size(); ++i) {
        const BookImport::GoesOn goesOn = [&] {
            return progress.OnProgress(100.0F * float(i) / float(books.size()), books[i]->TITLE);
        };
        if (!goesOn()) {
            part.problems.push_back(tr("You stopped the import. Start it again for the books that are left."));
            break;
        }
        try {
            if (const QString refusal = import.findRefusal(*books[i]); !refusal.isEmpty()) {
                part.problems.push_back(books[i]->TITLE + QStringLiteral(": ") + refusal);
                part.numbers[books[i]->BOOKID] = import.newNumber(*books[i]); // notes on it aren't on the one here
                continue;
            }
            BookPtr same, earlier;
            const auto find = [&] {
                same = import.findSame(*books[i]);
                earlier = same ? nullptr : import.findEarlierState(*books[i]);
                return same || earlier;
            };
            const bool isBack = !find() && import.bringBack(*books[i]);
            if (isBack) {
                came.emplace_back(books[i]->BOOKID, library.FindBook(books[i]->BOOKID)->TITLE);
                find();
            }
            if (earlier) {
                part.numbers[books[i]->BOOKID] = earlier->BOOKID;
                renewed.emplace_back(*earlier, *books[i]);
                continue;
            }
            if (const BookPtr removed = same ? nullptr : import.findRemoved(*books[i])) {
                const QString& place = books[i]->LOCATION;
                const bool isAddress = place.contains(QStringLiteral("://"));
                unwanted += isAddress ? QStringLiteral("%1 (%2)").arg(removed->TITLE, place) : removed->TITLE;
                continue;
            }
            const _sBook here = same ? *same : import.add(*books[i], goesOn);
            part.numbers[books[i]->BOOKID] = here.BOOKID;
            const bool isOlder = same && same->BOOKID > books[i]->BOOKID && isSameBook(same->BOOKID, books[i]->BOOKID);
            if (isOlder)
                older += books[i]->TITLE;
            else if (const QString file = same ? import.findNewer(*same, *books[i]) : QString(); !file.isEmpty())
                newer.push_back(tr("%1: %2 (in your library: %3)").arg(same->TITLE, file, same->LOCATION));
            else if (same)
                part.known += !isBack;
            else
                came.emplace_back(here.BOOKID, here.TITLE);
            present.emplace_back(here, *books[i]);
            if (!same && here.CATEGORY == ebcUserBooks)
                ownBooks.push_back(here);
        } catch (const std::exception& error) {
            if (import.isMissing(*books[i])) {
                import.keepFolder(*books[i]);
                missing.push_back(books[i]->TITLE + QStringLiteral(": ") + books[i]->LOCATION);
            } else {
                fail(books[i]->TITLE, error);
            }
        }
    }
    older.removeDuplicates(); // there may be several editions
    for (const QString& title : older)
        part.problems.push_back(tr("%1: you have a newer edition.").arg(title));
    if (!missing.empty()) {
        part.problems.push_back(tr("Books whose files are no longer there: %1. If you have the files elsewhere, copy "
                                   "them into your books folder, %2, and choose \"Re-scan library folder\" in the menu "
                                   "of \"Bibles\".")
                                    .arg(QString::number(missing.size()), paths.GetBooksFolder()));
        part.problems.insert(part.problems.end(), missing.begin(), missing.end());
    }
    if (!unwanted.isEmpty())
        part.problems.push_back(
            tr("Books that you have removed stay away: %1. To have them again, choose \"Re-scan "
               "library folder\" in the menu of \"Bibles\", open their files, or add their addresses.")
                .arg(unwanted.join(QStringLiteral("; "))));
    if (!newer.empty()) {
        part.problems.push_back(tr("Newer editions of books that you have in places of your own, which stay as they "
                                   "are: %1. To read the newer ones, put their files in the place of yours and choose "
                                   "\"Re-scan library folder\" in the menu of \"Bibles\".")
                                    .arg(newer.size()));
        part.problems.insert(part.problems.end(), newer.begin(), newer.end());
    }
    std::vector<std::int32_t> stale;
    std::vector<QString> files;
    const auto tellFiles = [&files](const _sBook& book, const QStringList& known) {
        for (const QString& file : findMissingFiles(book))
            if (!known.contains(file))
                files.push_back(book.TITLE + QStringLiteral(": ") + file);
    };
    std::map<std::int32_t, QString> kept; // folders, by the numbers here
    const auto findCome = [&came](std::int32_t number) {
        return std::ranges::find(came, number, &std::pair<std::int32_t, QString>::first);
    };
    for (const auto& [here, book] : renewed) {
        try {
            const QStringList missingBefore = findMissingFiles(here);
            _sBook now = here;
            if (QString folder; import.renew(here, book, part.numbers, folder)) {
                tellFiles(here, missingBefore);
                if (!folder.isEmpty())
                    kept[here.BOOKID] = QDir::toNativeSeparators(folder);
            } else {
                now = import.add(book, [&] { return progress.OnProgress(100, book.TITLE); });
                ownBooks.push_back(now);
                part.numbers[book.BOOKID] = now.BOOKID;
            }
            present.emplace_back(now, book);
            if (findCome(now.BOOKID) == came.end()) // it may have been brought back before
                came.emplace_back(now.BOOKID, now.TITLE);
        } catch (const std::exception& error) {
            fail(here.TITLE, error);
            stale.push_back(book.BOOKID);
        }
    }
    try {
        for (const auto& [book, named] : import.takeNames(present)) {
            QString told = tr("%1 (until now: %2)").arg(named.TITLE, book.TITLE);
            if (const auto added = std::ranges::find(ownBooks, book.BOOKID, &_sBook::BOOKID); added != ownBooks.end())
                told = added->TITLE = named.TITLE;
            if (const auto known = findCome(book.BOOKID); known != came.end()) {
                known->second = told;
            } else {
                came.emplace_back(book.BOOKID, told);
                --part.known;
            }
        }
    } catch (const std::exception& error) {
        part.problems.push_back(QString::fromUtf8(error.what()));
    }
    for (const auto& [number, title] : came)
        part.came.push_back(kept.contains(number) ? tr("%1 (as it was before: %2)").arg(title, kept[number]) : title);
    const bool isRenumbered =
        std::ranges::any_of(part.numbers, [](const auto& number) { return number.first != number.second; });
    for (const _sBook& book : ownBooks) {
        try {
            if (isRenumbered)
                LMUserBook::RenumberLinks(book.LOCATION, part.numbers);
            tellFiles(book, {});
        } catch (const std::exception& error) {
            fail(book.TITLE, error);
        }
    }
    if (!files.empty()) {
        part.problems.push_back(tr("Pictures, sounds and other files to which your own books link, and which aren't on "
                                   "this computer: %1. Copy them to it, and choose them anew: mark the link's words "
                                   "and take \"Create Link to Media file\".")
                                    .arg(files.size()));
        part.problems.insert(part.problems.end(), files.begin(), files.end());
    }
    for (const QString& damage : import.damage())
        part.problems.push_back(damage);
    for (const std::int32_t number : stale) // notes on its new items would stand at those that are written here next
        part.numbers.erase(number);
    return part;
}

std::map<std::int32_t, std::int32_t> findBookNumbers(const QString& catalogue, CLibrary& library,
                                                     const CLMBookFactory& factory, const CLMAppPaths& paths)
{
    const QTemporaryDir folder;
    CLibrary old;
    std::map<std::int32_t, std::int32_t> numbers;
    openCatalogue(old, catalogue, folder.path(), paths);
    if (!old.isOpen())
        return numbers;
    BookImport import(old, catalogue, library, factory, paths);
    for (const BookPtr& book : old.GetBooks()) {
        const bool isRefused = !import.findRefusal(*book).isEmpty();
        const BookPtr same = isRefused ? nullptr : import.findSame(*book);
        // Notes find its items in the state that is here, or wait for them: their keys may be given to others.
        if (!same && (QFileInfo(catalogue).isDir() || import.findEarlierState(*book)))
            continue;
        numbers[book->BOOKID] = same                                 ? same->BOOKID
                                : isRefused || import.isTaken(*book) ? import.newNumber(*book)
                                                                     : book->BOOKID;
    }
    return numbers;
}

} // namespace lm
