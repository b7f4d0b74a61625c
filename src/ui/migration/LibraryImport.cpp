/*
 * Brings the books of another catalogue, or the own books of a folder, into the open library and
 * reports what became of them. `openCatalogue` opens a temporary copy, and one `LibraryImport`
 * then walks through its books, leaving the single decisions to `BookImport`. The map from numbers
 * there to numbers here is built on the way, and the later steps need it to renew own books and to
 * correct their links. An exception at one book becomes a line in the report, and the others go
 * on. `findBookNumbers` makes such a map without bringing any book over.
 */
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
            // A link of another kind has an empty path here, which isn't absolute, so it is passed
            // over like a relative one.
            if (QFileInfo(path).isAbsolute() && !QFile::exists(path))
                missing += path;
        }
    }
    // Several sections may link to the same file, which is told once for the book.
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
        // A book that the reader had removed from that catalogue doesn't return just because its
        // folder still lies there.
        if (!known.contains(header.GetBookId()) && !library.FindRemovedBook(header.GetBookId()))
            library.AddBook(
                {0, header.GetBookId(), 0, header.GetBookName(), header.GetDatabasePath(), "", 0, ebcUserBooks});
    }
}

/// Opens a copy, as the file has to stay as it is. The answer is what the reader has to know; where nothing can come,
/// `old` isn't open.
QString openCatalogue(CLibrary& old, const QString& catalogue, const QString& folder, const CLMAppPaths& paths)
{
    // An empty catalogue in memory stands in for the one that a folder lacks, so the rest of the
    // import works in the same way for both.
    if (QFileInfo(catalogue).isDir()) {
        old.Open(QStringLiteral(":memory:"));
        enterOwnBooks(old, catalogue);
        // The hint is given only when book files of these kinds lie directly in the folder, as
        // they are what doesn't come.
        if (QDir(catalogue).entryList({QStringLiteral("*.zid"), QStringLiteral("*.lm")}, QDir::Files).isEmpty())
            return {};
        return tr("%1 has no catalogue, so only your own books came from there. If others are missing, copy their "
                  "files into your books folder, %2, and choose \"Re-scan library folder\" in the menu of \"Bibles\".")
            .arg(catalogue, paths.GetBooksFolder());
    }
    const QString copy = folder + QStringLiteral("/lib.db3");
    if (!copyDatabase(catalogue, copy))
        return tr("%1 can't be read, or there is no room for a copy of it in %2.").arg(catalogue, QDir::tempPath());
    // The other books folder is taken to have the same name as the one here. With `/home/a/Books`
    // here and the catalogue `/mnt/old/lib.db3`, it is `/mnt/old/Books`.
    const QString books = QFileInfo(catalogue).dir().filePath(QFileInfo(paths.GetBooksFolder()).fileName());
    // An empty copy goes on to the rescue below, like one that is no catalogue.
    if (QFileInfo(copy).size() > 0 && old.Open(copy) != CLibrary::State::notACatalogue) {
        if (old.isOpen()) // it may be an older one, put back from a safety copy
            enterOwnBooks(old, books);
        // The problem names the temporary copy, which means nothing to the reader, so his own path
        // is put in its place.
        return old.GetProblem().replace(copy, catalogue);
    }
    // The books lie there still.
    if (!CLibrary::Rescue(copy).isEmpty() && old.Open(copy) == CLibrary::State::created)
        enterOwnBooks(old, books);
    // A single book, rescued or his own, is enough to go on. The message and an open `old` then
    // come together.
    if (!old.GetBooks().empty())
        return tr("%1 is damaged. The books that can still be read in it came, and those of your own that lie beside "
                  "it. If others are missing, copy their files into your books folder, %2, and choose \"Re-scan "
                  "library folder\" in the menu of \"Bibles\".")
            .arg(catalogue, paths.GetBooksFolder());
    // Callers go by `isOpen`, so a catalogue that gave nothing must not stay open.
    old.Close();
    return tr("%1 is no library of Lanternist, or it is damaged.").arg(catalogue);
}

/// One run of importLibrary().
class LibraryImport
{
public:
    // Both libraries, the progress handler and the part are kept as references and have to outlive
    // this object.
    LibraryImport(CLibrary& old, const QString& catalogue, CLibrary& library, const CLMBookFactory& factory,
                  const CLMAppPaths& paths, ILMProgressHandler& progress, ImportPart& part)
        : m_old(old)
        , m_library(library)
        , m_import(old, catalogue, library, factory, paths)
        , m_booksFolder(paths.GetBooksFolder())
        , m_progress(progress)
        , m_part(part)
    {
    }

    // The order matters. `takeBooks` fills the number map and the lists that the other steps work
    // through. `renewOwnBooks` may still change numbers, so the links are corrected after it.
    // `takeNames` may change titles, so the list of what came is written after that. Numbers of
    // failed renewals are erased last, as the links still go by them.
    void run()
    {
        takeBooks();
        tellWhatStaysAway();
        renewOwnBooks();
        takeNames();
        for (const auto& [number, title] : m_came)
            m_part.came.push_back(m_formerStates.contains(number)
                                      ? tr("%1 (as it was before: %2)").arg(title, m_formerStates[number])
                                      : title);
        renumberLinks();
        tellMissingFiles();
        for (const QString& damage : m_import.damage())
            m_part.problems.push_back(damage);
        for (const std::int32_t number : m_stale) // notes on its new items would stand at those that are written next
            m_part.numbers.erase(number);
    }

private:
    using GoesOn = BookImport::GoesOn;

    void fail(const QString& title, const std::exception& error)
    {
        m_part.problems.push_back(title + QStringLiteral(": ") + QString::fromUtf8(error.what()));
    }

    void takeBooks()
    {
        // The swaps sort the editions of one book by number and leave other books' places to them.
        // If 7, 5 and 6 are editions of one book, the first round gives 5, 7, 6 and the second 5,
        // 6, 7.
        std::vector<BookPtr> books = m_old.GetBooks();
        for (auto book = books.begin(); book != books.end(); ++book) // behind a newer one, an older would stay away
            for (auto other = book + 1; other != books.end(); ++other)
                if (isSameBook((*other)->BOOKID, (*book)->BOOKID) && (*other)->BOOKID < (*book)->BOOKID)
                    std::swap(*book, *other);
        for (std::size_t i = 0; i < books.size(); ++i) {
            const _sBook& book = *books[i];
            const GoesOn goesOn = [&] {
                // Counts the books before this one: the third of four reports 50. The answer tells
                // whether to go on, and `take` hands the function on to `add`, so that it can be
                // asked during the work on a book too.
                return m_progress.OnProgress(100.0F * float(i) / float(books.size()), book.TITLE);
            };
            if (!goesOn()) {
                // The steps after this one still run for the books already taken. This line also
                // keeps the report from being whole.
                m_part.problems.push_back(tr("You stopped the import. Start it again for the books that are left."));
                break;
            }
            try {
                take(book, goesOn);
            } catch (const std::exception& error) {
                // Asked only after `take` has failed, so a book that could be settled without its
                // file isn't told as missing. Missing ones are gathered for one common message.
                if (m_import.isMissing(book)) {
                    m_import.keepFolder(book);
                    m_missing.push_back(book.TITLE + QStringLiteral(": ") + book.LOCATION);
                } else {
                    fail(book.TITLE, error);
                }
            }
        }
    }

    // Decides what becomes of one book. The first case that fits wins: refused, an earlier state
    // of it is here, removed here, and last the same one here or a new one. A removed book gets no
    // entry in `numbers`, while the other cases make one unless something throws before.
    void take(const _sBook& book, const GoesOn& goesOn)
    {
        if (const QString refusal = m_import.findRefusal(book); !refusal.isEmpty()) {
            m_part.problems.push_back(book.TITLE + QStringLiteral(": ") + refusal);
            m_part.numbers[book.BOOKID] = m_import.newNumber(book); // notes on it aren't on the one here
            return;
        }
        BookPtr same, earlier;
        const auto find = [&] {
            same = m_import.findSame(book);
            earlier = same ? nullptr : m_import.findEarlierState(book);
            return same || earlier;
        };
        // After `bringBack` the search is done again, as the returned book may be the same or an
        // earlier state, and these go different ways below.
        const bool isBack = !find() && m_import.bringBack(book);
        if (isBack) {
            m_came.emplace_back(book.BOOKID, m_library.FindBook(book.BOOKID)->TITLE);
            find();
        }
        if (earlier) {
            // The number is entered at once, but the renewal waits until all books have been gone
            // through, as `renew` is given the whole map.
            m_part.numbers[book.BOOKID] = earlier->BOOKID;
            m_toRenew.emplace_back(*earlier, book);
            return;
        }
        if (const BookPtr removed = same ? nullptr : m_import.findRemoved(book)) {
            const CLMLocationPtr location = CreateLocationFromUrl(book.LOCATION.toStdString());
            const auto* const feed = dynamic_cast<const CLMRssLocation*>(location.get());
            const QString address = feed ? QString::fromStdString(feed->GetFeed()) : book.LOCATION;
            // An address is told beside the title, because the reader needs it to add the book
            // again. A plain file path is left out.
            const bool isAddress = address.contains(QStringLiteral("://"));
            m_unwanted += isAddress ? QStringLiteral("%1 (%2)").arg(removed->TITLE, address) : removed->TITLE;
            return;
        }
        const _sBook here = same ? *same : m_import.add(book, goesOn);
        m_part.numbers[book.BOOKID] = here.BOOKID;
        // Kept for `takeNames`, which compares by these pairs and not by numbers alone.
        m_present.emplace_back(here, book);
        if (!same) {
            m_came.emplace_back(here.BOOKID, here.TITLE);
            if (here.CATEGORY == ebcUserBooks)
                m_ownBooks.push_back(here);
        } else if (here.BOOKID > book.BOOKID && isSameBook(here.BOOKID, book.BOOKID)) {
            // The higher number is the newer edition: with 12 here and 11 there, the reader keeps
            // 12 and is told so. Such a book isn't counted as known.
            m_older += book.TITLE;
        } else if (const QString file = m_import.findNewer(here, book); !file.isEmpty()) {
            m_newer.push_back(tr("%1: %2 (in your library: %3)").arg(here.TITLE, file, here.LOCATION));
        } else {
            // A book that was brought back is in `m_came` already, so it adds nothing here.
            m_part.known += !isBack;
        }
    }

    // Needs the lists that `takeBooks` has filled. All of this goes to the problems, so even one
    // removed book that stays away keeps the report from being whole.
    void tellWhatStaysAway()
    {
        auto& problems = m_part.problems;
        m_older.removeDuplicates(); // there may be several editions
        for (const QString& title : m_older)
            problems.push_back(tr("%1: you have a newer edition.").arg(title));
        if (!m_missing.empty()) {
            problems.push_back(tr("Books whose files are no longer there: %1. If you have the files elsewhere, copy "
                                  "them into your books folder, %2, and choose \"Re-scan library folder\" in the menu "
                                  "of \"Bibles\".")
                                   .arg(QString::number(m_missing.size()), m_booksFolder));
            problems.insert(problems.end(), m_missing.begin(), m_missing.end());
        }
        if (!m_unwanted.isEmpty())
            problems.push_back(
                tr("Books that you have removed stay away: %1. To have them again, choose \"Re-scan "
                   "library folder\" in the menu of \"Bibles\", open their files, or add their addresses.")
                    .arg(m_unwanted.join(QStringLiteral("; "))));
        if (!m_newer.empty()) {
            problems.push_back(tr("Newer editions of books that you have in places of your own, which stay as they "
                                  "are: %1. To read the newer ones, put their files in the place of yours and choose "
                                  "\"Re-scan library folder\" in the menu of \"Bibles\".")
                                   .arg(m_newer.size()));
            problems.insert(problems.end(), m_newer.begin(), m_newer.end());
        }
    }

    // Works off the own books of which an earlier state is here. Where `renew` answers false, the
    // other state is added as a book of its own.
    void renewOwnBooks()
    {
        for (const auto& [here, book] : m_toRenew) {
            try {
                // Has to be read before `renew` changes the book, so that only files missing since
                // then are told.
                const QStringList missingBefore = findMissingFiles(here);
                _sBook now = here;
                if (QString former; m_import.renew(here, book, m_part.numbers, former)) {
                    noteMissingFiles(here, missingBefore);
                    if (!former.isEmpty())
                        m_formerStates[here.BOOKID] = QDir::toNativeSeparators(former);
                } else {
                    now = m_import.add(book, [&] { return m_progress.OnProgress(100, book.TITLE); });
                    m_ownBooks.push_back(now);
                    // Replaces the number of the book here that `take` had entered, so that links
                    // and notes lead to the added one.
                    m_part.numbers[book.BOOKID] = now.BOOKID;
                }
                m_present.emplace_back(now, book);
                if (findCome(now.BOOKID) == m_came.end()) // it may have been brought back before
                    m_came.emplace_back(now.BOOKID, now.TITLE);
            } catch (const std::exception& error) {
                fail(here.TITLE, error);
                // The entry stays in the map until the end of `run`, which then erases it.
                m_stale.push_back(book.BOOKID);
            }
        }
    }

    // An exception here ends only the naming. The books are in the library by now, and the run
    // goes on with their links.
    void takeNames()
    try {
        for (const auto& [book, named] : m_import.takeNames(m_present)) {
            QString told = tr("%1 (until now: %2)").arg(named.TITLE, book.TITLE);
            // A new own book is told by its new title alone, as the reader never saw the other one
            // here. The title in `m_ownBooks` changes too, since later messages about the book use
            // it.
            if (const auto added = std::ranges::find(m_ownBooks, book.BOOKID, &_sBook::BOOKID);
                added != m_ownBooks.end())
                told = added->TITLE = named.TITLE;
            if (const auto known = findCome(book.BOOKID); known != m_came.end()) {
                // The book has a line already, which is replaced so that it isn't told twice.
                known->second = told;
            } else {
                m_came.emplace_back(book.BOOKID, told);
                --m_part.known;
            }
        }
    } catch (const std::exception& error) {
        m_part.problems.push_back(QString::fromUtf8(error.what()));
    }

    void renumberLinks()
    {
        // If the map holds only pairs such as 5 and 5, there is nothing to correct and the books
        // aren't touched. One pair such as 5 and 9 is enough to go through all the new ones.
        const bool isRenumbered =
            std::ranges::any_of(m_part.numbers, [](const auto& number) { return number.first != number.second; });
        for (const _sBook& book : m_ownBooks) {
            try {
                if (isRenumbered)
                    LMUserBook::RenumberLinks(book.LOCATION, m_part.numbers);
                // Nothing was known of a new book before, so all its missing files are told. This
                // comes after the renumbering and happens without it too.
                noteMissingFiles(book, {});
            } catch (const std::exception& error) {
                fail(book.TITLE, error);
            }
        }
    }

    void noteMissingFiles(const _sBook& book, const QStringList& known)
    {
        for (const QString& file : findMissingFiles(book))
            if (!known.contains(file))
                m_missingFiles.push_back(book.TITLE + QStringLiteral(": ") + file);
    }

    // Comes after `renewOwnBooks` and `renumberLinks`, as both add to the list.
    void tellMissingFiles()
    {
        if (m_missingFiles.empty())
            return;
        m_part.problems.push_back(tr("Pictures, sounds and other files to which your own books link, and which aren't "
                                     "on this computer: %1. Copy them to it, and choose them anew: mark the link's "
                                     "words and take \"Create Link to Media file\".")
                                      .arg(m_missingFiles.size()));
        m_part.problems.insert(m_part.problems.end(), m_missingFiles.begin(), m_missingFiles.end());
    }

    // `m_came` keeps the order in which the books came, for the report, so it is searched from the
    // front. The end means that the book isn't in it.
    std::vector<std::pair<std::int32_t, QString>>::iterator findCome(std::int32_t number)
    {
        return std::ranges::find(m_came, number, &std::pair<std::int32_t, QString>::first);
    }

    CLibrary& m_old;
    CLibrary& m_library;
    BookImport m_import;
    const QString m_booksFolder;
    ILMProgressHandler& m_progress;
    ImportPart& m_part;
    std::vector<std::pair<std::int32_t, QString>> m_came; ///< titles, by the numbers here
    std::vector<_sBook> m_ownBooks;                       ///< that came anew
    using Pair = std::pair<_sBook, _sBook>;               ///< the book here, and there
    // Filled by `take` and worked off by `renewOwnBooks`.
    std::vector<Pair> m_toRenew;
    // Books found here, added or renewed, but none that were refused or stay removed.
    std::vector<Pair> m_present;
    std::map<std::int32_t, QString> m_formerStates; ///< folders, by the numbers here
    std::vector<std::int32_t> m_stale;              ///< by the numbers there
    QStringList m_older;
    std::vector<QString> m_missing;
    QStringList m_unwanted;
    std::vector<QString> m_newer;
    std::vector<QString> m_missingFiles;
};

} // namespace

QStringList findOwnBooks(const QString& folder)
{
    // The folder itself may be a book. Below it only the next level is looked at, and a folder
    // counts when its database file exists.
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
    // Declared before `old`, so that it is destroyed after it: the copy is closed before its
    // folder is deleted.
    const QTemporaryDir folder;
    CLibrary old;
    // The catalogue is opened only if the library refuses nothing and the two files differ.
    // Otherwise `old` stays closed and no book is taken.
    const QString problem = !library.GetRefusal().isEmpty() ? library.GetRefusal()
                            : QFileInfo(catalogue) == QFileInfo(paths.GetLibraryFile())
                                ? tr("%1 is the library that you have open.").arg(catalogue)
                                : openCatalogue(old, catalogue, folder.path(), paths);
    if (!problem.isEmpty())
        part.problems.push_back(problem);
    // Not the opposite of having a problem: a damaged catalogue may give both a message and some
    // books.
    if (old.isOpen())
        LibraryImport(old, catalogue, library, factory, paths, progress, part).run();
    return part;
}

std::map<std::int32_t, std::int32_t> findBookNumbers(const QString& catalogue, CLibrary& library,
                                                     const CLMBookFactory& factory, const CLMAppPaths& paths)
{
    const QTemporaryDir folder;
    CLibrary old;
    std::map<std::int32_t, std::int32_t> numbers;
    // The message is dropped, as this function only answers with numbers. An empty map is the
    // answer when nothing could be opened.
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
        // For a book with the number 40 there: if the library has the same one as 42, it is 42. If
        // it is refused, or 40 is taken here, it gets a new number. Otherwise it stays 40.
        numbers[book->BOOKID] = same                                 ? same->BOOKID
                                : isRefused || import.isTaken(*book) ? import.newNumber(*book)
                                                                     : book->BOOKID;
    }
    return numbers;
}

} // namespace lm
