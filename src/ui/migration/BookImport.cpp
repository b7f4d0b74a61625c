/*
 * Matches the books of another library's catalogue with those of the present one, and brings over
 * what is lacking here. Whether a book is here already, was removed, or is here in an earlier
 * state is judged by number, title and address, and by what its file holds; add() then settles
 * number and title, has bring() put the file in place, and writes the entry last. New numbers,
 * folders, the runs read from own books and the numbers that have come are remembered in the
 * object, so one import has to use one object throughout. An own book that has merely grown there
 * is renewed in place by renew(), and takeNames() settles all new names together, since one may
 * free another.
 */
#include "migration/BookImport.h"

#include "base/BookPath.h"
#include "base/DatabaseCopy.h"
#include "base/SafeFile.h"
#include "base/SharedFolder.h"
#include "books/BookFactory.h"
#include "books/parallel/ParallelBookFile.h"
#include "books/user/UserBookManager.h"
#include "core/AppPaths.h"
#include "library/Editions.h"
#include "library/Library.h"
#include "locations/LocationKinds.h"
#include "migration/LibraryImport.h"
#include "migration/OwnBookState.h"
#include "volinstall/BookWorkshop.h"
#include "volinstall/TranslationName.h"
#include "volinstall/Volinstall.h"

#include <QCoreApplication>
#include <QDirIterator>
#include <QTemporaryDir>

#include <cerrno>
#include <cstdio>
#include <functional>
#include <map>
#include <ranges>
#include <set>

#include <unistd.h>

using LMLibrary::_sBook;
using LMLibrary::BookPtr;
using LMLibrary::CLibrary;

namespace lm
{

namespace
{

/// After each block of a large file the user may have changed his mind.
constexpr qint64 blockSize = 16 << 20;

bool isAddress(const QString& location)
{
    return location.contains("://");
}

/// Catalogues hold the whole paths of their day. The folder may have moved since, or lie on a disk that is mounted
/// somewhere else. Empty when the file is gone.
QString findBook(const QString& dataFolder, const QString& location)
{
    // QDir::cleanPath() leaves backslashes alone on Linux, so without this a whole Windows path
    // would be one single step.
    const QString path = QString(location).replace(u'\\', u'/'); // as Windows writes it
    const QStringList steps = QDir::cleanPath(path).split(u'/', Qt::SkipEmptyParts);
    // The longest tail is tried first, as it says most about the place: of "C:/Books/data/a.zid"
    // first all of it below the data folder, then "Books/data/a.zid", "data/a.zid" and at last
    // "a.zid".
    for (qsizetype first = 0; first < steps.size(); ++first) {
        const QString file = findBookFile(dataFolder, steps.mid(first).join(u'/'));
        if (!file.isEmpty())
            return file;
    }
    // The whole path is tried below each folder above the data folder, which finds a disk mounted
    // elsewhere: "/home/ann/b.pdf" is found as "/mnt/disk/home/ann/b.pdf" when the data folder
    // lies somewhere below "/mnt/disk". cdUp() runs before the first attempt, as the data folder
    // itself has had its turn.
    for (QDir above(dataFolder); above.cdUp();) {
        const QString file = findBookFile(above.path(), steps.join(u'/'));
        if (!file.isEmpty())
            return file;
    }
    return {};
}

/// Where a file that lay beside the data folder is now, as on a disk of another computer; empty when it didn't, or is
/// gone.
QString findBeside(const QString& dataFolder, const QString& formerFolder, const QString& location)
{
    QDir former(formerFolder);
    QDir present(dataFolder);
    // Drops the common end of both paths, to learn which beginning was exchanged for which. From
    // "/home/ann/lib/data" and "/media/disk/ann/lib/data" remain "/home" and "/media/disk", so
    // "/home/ann/b.pdf" is looked for as "ann/b.pdf" below "/media/disk".
    while (!former.isRoot() && !present.isRoot() && former.dirName() == present.dirName()) {
        former.setPath(QFileInfo(former.path()).path());
        present.setPath(QFileInfo(present.path()).path());
    }
    const QString start = former.path() + u'/';
    // If not even the last folder has the same name, the paths tell nothing about each other. If
    // they agree up to the root, nothing was exchanged, and findBook() has tried that already.
    return !former.isRoot() && former != QDir(formerFolder) && location.startsWith(start)
               ? findBookFile(present.path(), location.mid(start.size()))
               : QString();
}

using GoesOn = BookImport::GoesOn;

void copyFile(const QString& from, const QString& to, const GoesOn& goesOn)
{
    const auto fail = [&](const QString& reason) {
        throw FileError(from, BookImport::tr("it can't be copied: %1").arg(reason));
    };
    // Whoever opens a pipe waits for what never comes.
    if (!QFileInfo(from).isFile())
        fail(BookImport::tr("this is no file"));
    QFile original(from);
    QFile copy(to);
    if (!original.open(QIODevice::ReadOnly))
        fail(original.errorString());
    if (!copy.open(QIODevice::WriteOnly))
        fail(copy.errorString());
    // The user is asked between blocks, not after the last one, so a file of up to 16 MiB is
    // copied without a question. What has been copied when he stops is left to the caller.
    while (!original.atEnd()) {
        if (!writeAll(copy, original.read(blockSize)))
            fail(copy.errorString());
        // A failed read gives an empty block, which writes without complaint; unless the error is
        // looked at here, the copy would lack a part and nobody would hear of it.
        if (original.error() != QFileDevice::NoError)
            fail(original.errorString());
        if (!original.atEnd() && !goesOn())
            fail(BookImport::tr("you stopped the import"));
    }
}

// Copies hidden files and empty folders too, but leaves out symbolic links, which could lead out
// of the book or round in a circle. An exception from copyFile() ends it halfway, so the target
// should be a place that may be thrown away.
void copyFolder(const QString& from, const QString& to, const GoesOn& goesOn)
{
    QDirIterator entries(from, QDir::Files | QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot | QDir::NoSymLinks,
                         QDirIterator::Subdirectories);
    QDir().mkpath(to);
    while (entries.hasNext()) {
        entries.next();
        // The rest of the path keeps its leading slash, so neither folder may be given with a
        // slash at its end.
        const QString copy = to + entries.filePath().mid(from.size());
        if (entries.fileInfo().isDir())
            QDir().mkpath(copy);
        else
            copyFile(entries.filePath(), copy, goesOn);
    }
}

bool isSameEdition(std::int32_t one, std::int32_t other)
{
    return isSameBook(BookId(one), BookId(other));
}

} // namespace

// Whoever names a folder instead of a catalogue file is taken to ask for its books expressly; then
// findUnwanted() no longer holds back what he once removed. In both cases the data folder is the
// one in which the given path lies.
BookImport::BookImport(CLibrary& old, const QString& catalogue, CLibrary& library, const CLMBookFactory& factory,
                       const CLMAppPaths& paths)
    : m_old(old)
    , m_isAskedFor(QFileInfo(catalogue).isDir())
    , m_dataFolder(QFileInfo(catalogue).absolutePath())
    , m_formerFolder(QFileInfo(old.GetBooksFolder()).path())
    , m_library(library)
    , m_factory(factory)
    , m_paths(paths)
{
}

// Takes an own book that has no entry here, but whose folder still lies among the books, back into
// the library from that folder instead of copying it. True when the installation yielded a book.
bool BookImport::bringBack(const _sBook& book) const
{
    const BookPtr unwanted = findUnwanted(book);
    if (book.CATEGORY != ebcUserBooks || m_library.FindEdition(book.BOOKID) ||
        (unwanted && nameOf(*unwanted) != nameOf(book)))
        return false;
    // A map sorted by the count of changes, so the last entry is the folder in which most was
    // written. Of two folders with the same count the first one found stays, as emplace() doesn't
    // overwrite.
    std::map<std::uint32_t, LMUserBook::CSummaryInfo> copies; // by what was written in them
    for (const QString& folder : findOwnBooks(m_paths.GetBooksFolder()))
        if (const LMUserBook::CSummaryInfo header(folder); header.GetBookId() == book.BOOKID)
            copies.emplace(LMUserBook::CountChanges(header.GetDatabasePath()), header);
    if (copies.empty())
        return false;
    const LMUserBook::CSummaryInfo& latest = copies.rbegin()->second;
    // If the removed copy already holds all that the other library's book says, nothing new has
    // been written since, and the removal stands.
    if (unwanted && hasSaid(latest.GetDatabasePath(), find(book.LOCATION)))
        return false;
    return !LMVolinstall::CLMVolinstall(m_library, m_factory, m_paths.GetBooksFolder())
                .InstallBook(latest.GetDatabasePath())
                .books.empty();
}

// Gives the reason why a book can't come in beside one that has its number but another title, or
// nothing if there is no such conflict. Numbers drawn by lot are no conflict, since add() gives
// such a book another one.
QString BookImport::findRefusal(_sBook book) const
{
    const BookPtr here = isNumberedByLot(book) ? nullptr : m_library.FindEdition(book.BOOKID);
    if (!here || here->TITLE == book.TITLE)
        return {};
    book.LOCATION = find(book.LOCATION);
    try {
        LMVolinstall::refuseAnother(m_factory, *here, book, book.LOCATION);
    } catch (const std::exception& error) {
        return QString::fromUtf8(error.what());
    }
    return {};
}

// Finds the book here that makes an import needless. Null means that it has to come, which
// includes the case that it is here but its file is gone or older than the one there.
BookPtr BookImport::findSame(const _sBook& book) const
{
    const BookPtr present = m_library.FindEdition(book.BOOKID);
    // The reader may have changed since then what a page, a feed or a parallel book leads to. Of what he wrote
    // himself, both texts are his.
    const bool isKnown =
        !isNumberedByLot(book) || (book.CATEGORY != ebcUserBooks && present && present->TITLE == book.TITLE);
    if (isKnown) {
        const BookPtr edition = m_library.FindBook(book.BOOKID);
        if (!edition || !isThere(*edition))
            return nullptr;
        // Its file may have been replaced by an older edition, of which the other library hasn't heard.
        const bool isSameFile = edition->LOCATION == find(book.LOCATION);
        // With another file, ours is enough if its number is at least as high and the file there
        // is no newer edition of it. Otherwise null lets add() fetch that file.
        return isSameFile || (edition->BOOKID >= book.BOOKID && !isRenewed(*edition, book)) ? edition : nullptr;
    }
    if (isAddress(book.LOCATION))
        return m_library.FindBookByLocation(book.LOCATION);
    const QString file = find(book.LOCATION);
    if (file.isEmpty())
        return nullptr;
    const std::vector<BookPtr> others = m_library.FindBooksByCategory(_EBookCategory(book.CATEGORY));
    // From here on, this name hides the member that looks for files, so the path has to be found
    // before. Candidates whose file is gone are passed over before they are compared, because the
    // comparisons read them.
    const auto find = [&others](const std::function<bool(const _sBook&)>& isSame) {
        const auto same =
            std::ranges::find_if(others, [&isSame](const BookPtr& other) { return isThere(*other) && isSame(*other); });
        return same == others.end() ? nullptr : *same;
    };
    const auto isSame = comparison(book, file);
    if (book.CATEGORY != ebcUserBooks)
        return find(isSame);
    // Two own books may hold the same text, as fresh copies do. One that belongs to another book
    // of the other library is left for that one.
    const BookPtr same = find([&](const _sBook& other) { return isSame(other) && !isOfAnother(other, book); });
    // Next comes an own book that has been written on here since: it is the same work, and the
    // state there is one that it has passed through. Books which came in this import don't count,
    // or of two states in the other library the second would vanish in the first.
    return same ? same : find([&](const _sBook& other) {
        return !m_come.contains(other.BOOKID) && isOneWork(book, other) &&
               isKnownState(OwnBook(file), OwnBook(other.LOCATION)) &&
               (!m_isAskedFor || LMUserBook::HasItemsOf(other.LOCATION, file)); // he may want a deleted one back
    });
}

// Finds the own book here that the other library's book continues, so that it can be renewed
// instead of added beside it. The find is noted in m_come, hence a second call won't give the same
// book again.
BookPtr BookImport::findEarlierState(const _sBook& book)
{
    const QString file = book.CATEGORY == ebcUserBooks ? find(book.LOCATION) : QString();
    if (file.isEmpty())
        return nullptr;
    for (const BookPtr& here : m_library.FindBooksByCategory(ebcUserBooks)) {
        if (!isThere(*here) || m_come.contains(here->BOOKID) || !isOneWork(book, *here))
            continue;
        const OwnBook former(here->LOCATION);
        // If some own book of the other library still has exactly the text that is here, ours
        // belongs to that one and must not be overwritten by its further developed sibling.
        if (isLaterState(OwnBook(file), former) &&
            std::ranges::none_of(m_old.FindBooksByCategory(ebcUserBooks), [&](const BookPtr& other) {
                return isOneWork(*other, *here) && fingerprintOf(find(other->LOCATION)) == former.text;
            })) {
            m_come.insert(here->BOOKID);
            return here;
        }
    }
    return nullptr;
}

// Replaces the text of an own book by the later state from the other library. Everything is
// prepared in a temporary copy, so neither library's file is touched until the last step. False
// means that the text here was left as it was; a former state may have been kept even then, and
// its folder is in the last argument.
bool BookImport::renew(const _sBook& here, const _sBook& book, const std::map<std::int32_t, std::int32_t>& numbers,
                       QString& kept) const
{
    const QTemporaryDir folder;
    const QString copy = LMUserBook::CSummaryInfo(folder.path()).GetDatabasePath();
    const QString file = find(book.LOCATION);
    if (!copyDatabase(file, copy))
        throw FileError(file, tr("it can't be read, or there is no room for a copy"));
    // Taken before the arrival is noted and links are renumbered, as both write into the copy; the
    // origin has to tell the state in which it left the other library.
    const QString state = LMUserBook::GetState(copy);
    LMUserBook::NoteArrival(copy, here.LOCATION);
    LMUserBook::RenumberLinks(copy, numbers);
    const OwnBook there(file);
    // This order matters: the state is read before the contents, so whatever is written during the
    // comparison or while the former text is being kept shows up as a difference below.
    const QString present = LMUserBook::GetState(here.LOCATION);
    const OwnBook former(here.LOCATION);
    if (!isLaterState(there, former))
        return false;
    // Two people may be called alike; and he may have notes on an item that is gone.
    if (former.isOnlyRead ? !LMUserBook::HasItemsOf(file, here.LOCATION) : !former.isPartOf(there))
        kept = keepFormer(here);
    // To read them takes time, and he may be writing.
    if (LMUserBook::GetState(here.LOCATION) != present)
        return false;
    LMUserBook::ReplaceText(here.LOCATION, copy);
    if (former.isOnlyRead)
        LMUserBook::CSummaryInfo(QFileInfo(here.LOCATION).path()).SetOrigin(fingerprintOf(copy), state, book.BOOKID);
    return true;
}

// Decides whether the name there is newer than the name here, and returns it if so, else nothing.
// Names that a book is known to have borne tell old from new: if "Notes" is known and "Sermons"
// isn't, "Sermons" is new; if both are known, "Notes" is just the name on an old copy. Equal names
// may still be written into the header, so that they are known next time.
QString BookImport::findName(const _sBook& here, const _sBook& book, const QString& file)
{
    LMUserBook::CSummaryInfo header(QFileInfo(here.LOCATION).path());
    const LMUserBook::CSummaryInfo other(QFileInfo(file).path());
    const QString name = nameOf(book), before = here.TITLE;
    const bool isFromThere = header.GetOriginalNumber() == book.BOOKID;
    // A book that went from here to the other library counts if each run since then bears this
    // user's sign. With no runs since then it counts as well, even if the sign is empty.
    const auto since = LMUserBook::GetRunsSince(file, other.GetOriginalState());
    const bool hasGoneThere = other.GetOriginalNumber() == here.BOOKID && since && // not to a colleague
                              std::ranges::all_of(*since, [sign = LMUserBook::GetSignOfUser()](const auto& run) {
                                  return !sign.isEmpty() && run.writer() == sign;
                              });
    const QStringList known = header.GetOriginalNames(), others = other.GetOriginalNames();
    if (name == before) {
        if (isFromThere && !known.contains(name))
            header.SetOriginalNames(known + QStringList(name));
        return {};
    }
    // An old copy has an old name.
    const auto isLater = [&](const QStringList& names) {
        return names.contains(nameOf(here)) && !names.contains(name);
    };
    const bool isOlder = others.contains(name) && !others.contains(before); // it came there, too
    const bool isNew = (isFromThere && isLater(known) && !isOlder) || (hasGoneThere && isLater(others));
    // The second case is a book that had to come in under a name with a date, beside another one:
    // it may have its bare name if that is the whole title there.
    return isNew || nameOf(here) == book.TITLE ? name : QString();
}

// Gives books here the names they got in the other library. The wishes are gathered first and
// checked against each other, so that two books can exchange their names. What returns are the
// pairs whose change was written to the library.
std::vector<std::pair<_sBook, _sBook>> BookImport::takeNames(const std::vector<std::pair<_sBook, _sBook>>& books)
{
    std::vector<std::pair<_sBook, _sBook>> renamed;
    for (auto [here, book] : books) {
        const QString file = book.CATEGORY == ebcUserBooks ? find(book.LOCATION) : QString();
        book.TITLE = file.isEmpty() ? QString() : findName(here, book, file);
        const auto wantsIt = [&name = book.TITLE](const auto& other) { return other.second.TITLE == name; };
        // If two books want the same name, the first one gets it.
        if (!book.TITLE.isEmpty() && std::ranges::none_of(renamed, wantsIt))
            renamed.emplace_back(here, book);
    }
    // That of a book which gets another one is free.
    const auto isTaken = [&](const auto& wish) {
        const BookPtr other = m_library.FindBook(wish.second.TITLE);
        return other &&
               std::ranges::none_of(renamed, [&](const auto& book) { return book.first.BOOKID == other->BOOKID; });
    };
    // So is that of one which came from there, too, and was removed there since.
    for (const auto& wish : renamed) {
        const bool isNew = nameOf(wish.first) != wish.second.TITLE; // else it came beside that one
        const BookPtr other = isNew && isTaken(wish) ? m_library.FindBook(wish.second.TITLE) : nullptr;
        LMUserBook::CSummaryInfo header(other ? QFileInfo(other->LOCATION).path() : QString());
        if (!other || header.GetOrigin().isEmpty())
            continue;
        // The book that holds the name gives way under a free title, in its header as well as in
        // the library, for the two have to agree.
        other->TITLE = m_library.FreeTitle(other->TITLE);
        header.SetBookName(other->TITLE);
        m_library.UpdateBook(*other);
    }
    // A dropped wish means that its book keeps its name, which may block another one. If A wants
    // the name of B, and B that of C, which stays, B is dropped first, and then A. Hence the
    // search starts afresh after each one.
    for (auto taken = renamed.begin(); (taken = std::ranges::find_if(renamed, isTaken)) != renamed.end();)
        renamed.erase(taken);
    std::erase_if(renamed, [&](const auto& pair) {
        const QString name = pair.second.TITLE;
        const BookPtr here = m_library.FindEdition(pair.first.BOOKID);
        if (!here)
            return true;
        LMUserBook::CSummaryInfo header(QFileInfo(here->LOCATION).path());
        if (const QStringList known = header.GetOriginalNames();
            header.GetOriginalNumber() == pair.second.BOOKID && !known.contains(name))
            header.SetOriginalNames(known + QStringList(name));
        header.SetBookName(name); // first: its windows look there when the library changes
        here->TITLE = name;
        return !m_library.UpdateBook(*here);
    });
    return renamed;
}

// Tells whether the number of a book belongs to a different book here. An entry in the books
// folder whose file is gone, but whose title is the same, doesn't hold its number: the book may
// take its place again. An entry for a file outside keeps it, as its disk may just not be mounted.
bool BookImport::isTaken(const _sBook& book) const
{
    const BookPtr present = m_library.FindEdition(book.BOOKID);
    const BookPtr known = present ? present : findUnwanted(book);
    const auto isUsed = [&] { return present && (isThere(*present) || !isInBooksFolder(*present)); };
    return known && isNumberedByLot(book) && (isUsed() || known->TITLE != book.TITLE);
}

// Finds the removed book which this one would bring back against the reader's wish, or null when
// it may come.
BookPtr BookImport::findRemoved(_sBook book)
{
    // Of an own book, the number that it has here may differ from one import to the next; its folder lies there
    // still. What was written in the other library since then is new to him.
    const bool isOwn = book.CATEGORY == ebcUserBooks && !m_isAskedFor;
    for (const QString& folder : isOwn ? findOwnBooks(m_paths.GetBooksFolder()) : QStringList()) {
        const LMUserBook::CSummaryInfo header(folder);
        const BookPtr removed = m_library.FindUnwantedBook(header.GetBookId());
        // The library may answer with another edition than the one asked for, so the number is
        // compared once more.
        if (!removed || removed->BOOKID != header.GetBookId())
            continue;
        removed->LOCATION = header.GetDatabasePath();
        if (isOneWork(book, *removed) && hasSaid(removed->LOCATION, find(book.LOCATION)))
            return removed;
    }
    // The same number that add() would give; under that one the book would have been removed after
    // an earlier import.
    if (isTaken(book))
        book.BOOKID = BookId(newNumber(book));
    const BookPtr removed = findUnwanted(book);
    return removed && (!isNumberedByLot(book) || nameOf(*removed) == nameOf(book)) ? removed : nullptr;
}

// Gives a book a number that is free in both libraries. The answer is kept by the old number, so
// findRemoved() and add() agree on it.
std::int32_t BookImport::newNumber(const _sBook& book)
{
    constexpr std::int32_t last = 0x7FFF; // of a kind
    if (const auto given = m_given.find(book.BOOKID); given != m_given.end())
        return given->second;
    const auto isGiven = [this](std::int32_t number) {
        return std::ranges::any_of(m_given, [number](const auto& given) { return given.second == number; });
    };
    std::int32_t number = book.BOOKID;
    do
        number = (number & ~last) | ((number + 1) & last);
    while (m_library.FindEdition(number) || m_old.FindEdition(number) || isOfRemoved(number, book) || isGiven(number));
    return m_given[book.BOOKID] = number;
}

// Brings one book into the library and returns it as it is now, with its new number, title and
// place. The file comes before the entry, so no entry points to a copy that failed. Failure of
// either is thrown.
_sBook BookImport::add(_sBook book, const GoesOn& goesOn)
{
    const std::int32_t oldNumber = book.BOOKID;
    // Has to be asked while the book still bears its old number and title; both may change below.
    const bool isAnother = isTaken(book);
    const BookPtr present = isAnother ? nullptr : m_library.FindEdition(book.BOOKID);
    if (isAnother) {
        book.BOOKID = BookId(newNumber(book));
    }
    // Whoever wrote on in both places has to know which is which. Lists tell feeds and pages by their addresses.
    if (!present && isNumberedByLot(book) && !isAddress(book.LOCATION) && m_library.FindBook(book.TITLE)) {
        if (book.CATEGORY == ebcUserBooks)
            book.TITLE = copyName().arg(nameOf(book), QLocale().toString(QDate::currentDate(), QLocale::ShortFormat));
        book.TITLE = m_library.FreeTitle(book.TITLE);
    }
    // A newer edition of an installed file takes over the place of that file and stays in the
    // folder that the reader chose here. Other books go to the folder that corresponds to the one
    // there.
    const bool isNewEdition = present && isRenewed(*present, book);
    if (!isAddress(book.LOCATION))
        book.LOCATION = bring(book, oldNumber, goesOn, isNewEdition ? present->LOCATION : QString());
    if (book.CATEGORY == ebcBibles && m_factory.HasKind(book.LOCATION))
        book.TRANSLATION =
            LMVolinstall::nameTranslation(m_library, *m_factory.OpenBook(CLMLibraryLocation(book.LOCATION)));
    book.PKID = present ? present->PKID : 0;
    QString reason = tr("The library can't be changed now.");
    // The lambda writes to a local variable, so the connection must not outlive this call; it ends
    // with the listener, also when an exception is thrown.
    const QObject listener; // of this thread only
    QObject::connect(&m_library, &CLibrary::failed, &listener, [&](const QString& why) { reason = why; });
    book.PARENTID = isNewEdition ? present->PARENTID : folderFor(book.PARENTID, _EBookCategory(book.CATEGORY));
    m_come.insert(book.BOOKID);
    if (present ? m_library.UpdateBook(book) : m_library.AddBook(book) != 0)
        return book;
    throw std::runtime_error(reason.toStdString());
}

void BookImport::keepFolder(const _sBook& book)
{
    m_library.SetFolderOfMissing(BookId(book.BOOKID), folderFor(book.PARENTID, _EBookCategory(book.CATEGORY)));
}

// Gives the file of a newer edition, or nothing. The catalogues' numbers are compared first, which
// costs little; but they may lag behind the files, so the files themselves decide.
QString BookImport::findNewer(const _sBook& here, const _sBook& book) const
{
    const bool isNamedSo = here.BOOKID == book.BOOKID && here.EDITIONID < book.EDITIONID && !isNumberedByLot(book);
    const QString file = isNamedSo ? find(book.LOCATION) : QString();
    return file.endsWith(".zid") && isNewerEdition(file, here.LOCATION) ? file : QString();
}

// Restricted to files in our books folder, because what lies elsewhere isn't ours to overwrite.
bool BookImport::isRenewed(const _sBook& here, const _sBook& book) const
{
    return isInBooksFolder(here) && here.LOCATION.endsWith(".zid") && !findNewer(here, book).isEmpty();
}

QString BookImport::find(const QString& location) const
{
    const QString file = findBook(m_dataFolder, location);
    return file.isEmpty() ? findBeside(m_dataFolder, m_formerFolder, location) : file;
}

// For these kinds the same number in two libraries doesn't prove the same book, so they are
// compared by title, address or content, and may be renumbered.
bool BookImport::isNumberedByLot(const _sBook& book)
{
    return isAddress(book.LOCATION) || book.CATEGORY == ebcUserBooks || book.CATEGORY == ebcPdfBooks ||
           book.CATEGORY == ebcParallelBooks;
}

BookPtr BookImport::findUnwanted(const _sBook& book) const
{
    const BookPtr removed = m_isAskedFor ? nullptr : m_library.FindUnwantedBook(book.BOOKID);
    // If another edition than this one was removed, that counts against the book as long as no
    // edition of it is in the library.
    return removed && (removed->BOOKID == book.BOOKID || !m_library.FindBook(book.BOOKID)) ? removed : nullptr;
}

// Keeps newNumber() from giving an own book the number of another one whose folder still lies
// among the books; its header would later be taken for this one. If the folder holds this very
// book, the number may be used, and by it findRemoved() recognizes what was removed.
bool BookImport::isOfRemoved(std::int32_t number, const _sBook& book) const
{
    return book.CATEGORY == ebcUserBooks &&
           std::ranges::any_of(findOwnBooks(m_paths.GetBooksFolder()), [&](const QString& folder) {
               const LMUserBook::CSummaryInfo header(folder);
               _sBook removed = book;
               removed.LOCATION = header.GetDatabasePath();
               const QString file = find(book.LOCATION);
               const bool isSame = m_isAskedFor ? fingerprintOf(removed.LOCATION) == fingerprintOf(file)
                                                : comparison(book, file)(removed); // it stays away
               return header.GetBookId() == number && !isSame;
           });
}

// Tells whether a parallel book shows simply the first Bibles by title. With Bibles A, B and C
// numbered 7, 4 and 9, the lists {7} and {7, 4} do, {4, 7} doesn't; an empty list does, too.
bool BookImport::isOfFirstBibles(const std::vector<std::int32_t>& books) const
{
    std::vector<BookPtr> bibles = m_old.FindBooksByCategory(ebcBibles);
    std::ranges::stable_sort(bibles, {}, &_sBook::TITLE);
    return bibles.size() >= books.size() && std::ranges::equal(books, bibles | std::views::take(books.size()), {}, {},
                                                               [](const BookPtr& bible) { return bible->BOOKID; });
}

// Returns a test for books here that reads the file of the other library just once, however many
// candidates follow. The file may thus not be expected to be read anew if it changes in between.
std::function<bool(const _sBook&)> BookImport::comparison(const _sBook& book, const QString& file) const
{
    if (book.CATEGORY == ebcParallelBooks) {
        // Shared, because a std::function has to be copyable together with all that it captures.
        const auto old = std::make_shared<CLMParallelBookFile>(file);
        const bool isWhole = old->Load();
        const bool isUsual = isOfFirstBibles(old->GetSettings().m_TranslationList);
        return [old, isWhole, isUsual, title = book.TITLE](const _sBook& other) {
            // A usual choice of Bibles isn't compared, as the first ones of this library may be
            // others. A file that can't be loaded on either side equals nothing, so its book comes
            // in anew.
            CLMParallelBookFile present(other.LOCATION);
            // "Notes (2)" passes for "Notes", but "Notes 2" doesn't.
            const bool hasName = other.TITLE == title || other.TITLE.startsWith(title + QStringLiteral(" (")); // add()
            return isWhole && hasName && present.Load() &&
                   present.GetDescriptor().m_eType == old->GetDescriptor().m_eType &&
                   (isUsual || std::ranges::equal(present.GetSettings().m_TranslationList,
                                                  old->GetSettings().m_TranslationList, isSameEdition));
        };
    }
    if (book.CATEGORY == ebcUserBooks) {
        // The origin in the header recognizes a book that came by an earlier import and was
        // changed here since. An empty fingerprint must match nothing, or books without an origin
        // would all seem the same.
        return [fingerprint = fingerprintOf(file)](const _sBook& other) {
            return !fingerprint.isEmpty() &&
                   (LMUserBook::CSummaryInfo(QFileInfo(other.LOCATION).path()).GetOrigin() == fingerprint ||
                    fingerprintOf(other.LOCATION) == fingerprint);
        };
    }
    return [file](const _sBook& other) {
        const QString& present = other.LOCATION;
        // Sizes are compared first, so that big files are read whole only when they may be equal.
        return QFileInfo(present) == QFileInfo(file) ||
               (QFileInfo(present).size() == QFileInfo(file).size() && readFile(present) == readFile(file));
    };
}

const std::set<QString>& BookImport::runsOf(const QString& ownBook) const
{
    // isOneWork() holds two of these results at once, so the container must keep its entries in
    // place when it grows. A book that can't be read stays in it with an empty set and isn't tried
    // again.
    const auto [known, isNew] = m_runs.try_emplace(ownBook); // each is compared with all that are here
    try {
        for (const LMUserBook::Run& run : isNew ? LMUserBook::GetRuns(ownBook) : std::vector<LMUserBook::Run>())
            if (run.changes > 0)
                known->second.insert(run.name);
    } catch (const std::exception&) {
        // Its name may tell.
    }
    return known->second;
}

// One run with changes that occurs in both is enough, for it can have got there just by copying.
// If either has none, number or bare name has to decide.
bool BookImport::isOneWork(const _sBook& there, const _sBook& here) const
{
    const std::set<QString>&one = runsOf(find(there.LOCATION)), &other = runsOf(here.LOCATION);
    if (one.empty() || other.empty())
        return there.BOOKID == here.BOOKID || nameOf(there) == nameOf(here);
    return std::ranges::any_of(one, [&other](const QString& run) { return other.contains(run); });
}

// Tells whether an own book here holds all that the file says. A file without text that can be
// read counts as said, since it has nothing to add.
bool BookImport::hasSaid(const QString& ownBook, const QString& file)
{
    const OwnBook there(file);
    return there.text.isEmpty() || there.text == fingerprintOf(ownBook) || there.isBefore(OwnBook(ownBook));
}

// Cuts off what add() appends to a title when an own book comes in beside its namesake. The words
// between name and date are taken from the pattern itself: were it "%1, as of %2", the separator
// would be ", as of ", and "Notes, as of today" would become "Notes". A title without them stays
// whole.
QString BookImport::nameOf(const _sBook& book)
{
    const QString copy = copyName().arg(QString(), QStringLiteral("|")).section(u'|', 0, 0);
    return book.TITLE.section(copy, 0, 0);
}

bool BookImport::isOfAnother(const _sBook& here, const _sBook& book) const
{
    return !isOneWork(book, here) &&
           std::ranges::any_of(m_old.FindBooksByCategory(ebcUserBooks), [&](const BookPtr& other) {
               return other->BOOKID != book.BOOKID && isOneWork(*other, here);
           });
}

// Saves the state that renew() is about to replace, in a folder of its own in the data folder, and
// returns that folder.
QString BookImport::keepFormer(const _sBook& book) const
{
    const QString day = QLocale::c().toString(QDate::currentDate(), QStringLiteral("yyyy-MM-dd"));
    // A slash in the title would otherwise make folders within folders.
    const QString name = tr("%1 before %2").arg(nameOf(book), day).replace(u'/', u'-');
    const QString folder = unusedPath(QDir(m_paths.GetDataFolder()).filePath(name));
    const QDir place(QFileInfo(book.LOCATION).path());
    QDir().mkpath(folder);
    for (const QString& header : place.entryList({QStringLiteral("*.dsc")}, QDir::Files))
        QFile::copy(place.filePath(header), folder + u'/' + header);
    const QString copy = LMUserBook::CSummaryInfo(folder).GetDatabasePath();
    // The text is put into an empty database rather than copied as a file, which could catch an
    // open one between two writes.
    writeFile(copy, {});
    LMUserBook::ReplaceText(copy, book.LOCATION); // it may be open
    return folder;
}

// Puts the file of a book where it belongs and returns its path there. The copy is made, checked
// and numbered in a workshop folder first, so the target appears when it is complete, and an
// edition that is to be replaced stays until then. On failure an exception is thrown.
QString BookImport::bring(const _sBook& book, std::int32_t oldNumber, const GoesOn& goesOn, const QString& former)
{
    const QString& location = book.LOCATION;
    const QString file = find(location);
    if (file.isEmpty())
        throw FileError(location, tr("there is no such file any longer"));
    // Books that the reader keeps in places of his own stay there, and those that came with the system.
    const uint owner = QFileInfo(file).ownerId();
    const bool isThere = file.startsWith(m_dataFolder + u'/') && !isInBooksFolder(book); // a catalogue of ours was kept
    const bool isHere = file == location && !isThere && (owner == getuid() || !owner);
    // With a new number even a file in its proper place is copied, since the number is written
    // into some kinds and the original has to keep its own.
    if (former.isEmpty() && isHere && book.BOOKID == oldNumber) {
        check(file);
        return file;
    }

    const QFileInfo main(file);
    // Some books are a whole folder with a main file in it. Then the folder is copied and named,
    // and the path of the main file is put together again with the part kept in inFolder: target
    // "/Books/Notes" and "/main.db" make "/Books/Notes/main.db".
    const bool isFolder = m_factory.FindMainFile(main.path()) == file;
    const QString original = isFolder ? main.path() : file;
    const QString folder = book.CATEGORY == ebcParallelBooks ? m_paths.GetParallelFolder() : m_paths.GetBooksFolder();
    const QString inFolder = isFolder ? u'/' + main.fileName() : QString();
    const QString target = former.isEmpty() ? freeName(book, folder, QFileInfo(original), inFolder) : former;
    const BookWorkshop workshop(m_paths.GetBooksFolder());
    const QString copy = workshop.folder() + u'/' + QFileInfo(target).fileName();
    isFolder ? copyFolder(original, copy, goesOn) : copyFile(original, copy, goesOn);
    if (book.CATEGORY == ebcUserBooks) // opened once more, it is whole
        tellDamage(copy + inFolder, target + inFolder);
    // Before the renaming, so that a book which can't be opened doesn't replace one that can.
    check(copy + inFolder);
    writeNumber(book, oldNumber, copy);
    workshop.flush();
    // On the same disk a rename puts the new file in the place of the old one in one step. Between
    // disks it fails with EXDEV; a single file is then written there instead, a whole folder is
    // refused.
    if (std::rename(QFile::encodeName(copy), QFile::encodeName(target)) != 0) {
        if (errno != EXDEV || isFolder)
            throw FileError(target, tr("it can't be written"));
        writeFile(target, readFile(copy)); // a folder among the books may be another disk
    }
    shareLikeFolder(target);
    return target + inFolder;
}

void BookImport::tellDamage(const QString& copy, const QString& target)
{
    QString damage = LMUserBook::CLMUserBookManager(copy).GetDamage();
    // The message names the copy in the workshop, which will be gone when the reader sees it, so
    // he is told the final place.
    if (!damage.isEmpty())
        m_damage += damage.replace(followLinks(copy), target);
}

bool BookImport::isNewerEdition(const QString& file, const QString& former) const
{
    try {
        const auto now = m_factory.OpenBook(CLMLibraryLocation(file))->GetInformation();
        const auto before = m_factory.OpenBook(CLMLibraryLocation(former))->GetInformation();
        return now->GetBookId() == before->GetBookId() && now->GetEditionId() > before->GetEditionId();
    } catch (const std::exception&) {
        // If either can't be opened, the catalogues' numbers, which findNewer() has compared, are
        // believed. A damaged file here can be replaced that way.
        return true;
    }
}

// Writes number and title into the copy for the kinds that carry them: own books, for which the
// path is their folder, and parallel books. The others are left as they came.
void BookImport::writeNumber(const _sBook& book, std::int32_t oldNumber, const QString& copy)
{
    if (book.CATEGORY == ebcUserBooks) {
        LMUserBook::CSummaryInfo header(copy);
        // The origin is noted first, since the next steps change the database; comparison() finds
        // the book by this fingerprint at the next import.
        header.SetOrigin(fingerprintOf(header.GetDatabasePath()), LMUserBook::GetState(header.GetDatabasePath()),
                         oldNumber);
        LMUserBook::NoteArrival(header.GetDatabasePath());
        // Links to other books follow when all are there, unless the import dies before.
        if (book.BOOKID != oldNumber)
            LMUserBook::RenumberLinks(header.GetDatabasePath(), {{oldNumber, book.BOOKID}});
        header.SetBookId(book.BOOKID);
        header.SetBookName(book.TITLE);
        header.SetOriginalNames({nameOf(book)});
    } else if (book.CATEGORY == ebcParallelBooks) {
        CLMParallelBookFile file(copy);
        std::string reason;
        const bool isRead = file.Load(&reason);
        CLMParallelBookDesc descriptor = file.GetDescriptor();
        descriptor.m_lBookId = book.BOOKID;
        descriptor.m_cTitle = book.TITLE.toStdString();
        file.SetDescriptor(std::move(descriptor));
        // What couldn't be read isn't saved either; the reason comes from whichever of the two
        // failed.
        if (!isRead || !file.Save(&reason))
            throw std::runtime_error(reason);
    }
}

void BookImport::check(const QString& file) const
{
    // Opened just for the exception that a bad file throws. Kinds that the factory doesn't know
    // pass unexamined.
    if (m_factory.HasKind(file))
        m_factory.OpenBook(CLMLibraryLocation(file));
}

// Finds a path that neither a file nor another book's entry uses. If "Luther.1912.zid" is taken,
// "Luther.1912-2.zid" follows, then "-3"; an entry of the same book doesn't stand in the way, but
// an existing file does.
QString BookImport::freeName(const _sBook& book, const QString& folder, const QFileInfo& original,
                             const QString& inFolder)
{
    const auto isTaken = [&](const QString& name) { // perhaps by a book that lies in the trash, or on a disk
        const BookPtr other = m_library.FindBookByLocation(name + inFolder);
        return QFile::exists(name) || (other && other->BOOKID != book.BOOKID);
    };
    QString name = folder + u'/' + original.fileName();
    for (int number = 2; isTaken(name); ++number)
        name = QStringLiteral("%1/%2-%3").arg(folder, original.completeBaseName()).arg(number) +
               (original.suffix().isEmpty() ? QString() : u'.' + original.suffix());
    return name;
}

// Finds the folder here that corresponds to one there, by title and from the top down, and creates
// what is missing. Books without a folder go to that of their category, and so does everything
// beyond the given number of levels.
std::uint32_t BookImport::folderFor(std::uint32_t old, _EBookCategory category, int levels)
{
    if (const auto known = m_folders.find(old); known != m_folders.end())
        return known->second;
    const LMLibrary::FolderPtr folder = m_old.GetFolderInfo(old);
    if (folder->PKID == 0 || levels == 0)
        return m_library.CategoryFolder(category);
    // Either may have been renamed.
    if (const LMLibrary::FolderPtr others = m_old.FindCategoryFolder(ebcOtherBooks); others && others->PKID == old)
        return m_library.CategoryFolder(ebcOtherBooks);
    // If A lies in B and B in A, the second request for A gets this provisional answer: B is then
    // put into the category's folder, and A into B.
    m_folders[old] = m_library.CategoryFolder(category); // in case the old folders go round in a circle
    const std::uint32_t parent = folder->PARENTID ? folderFor(folder->PARENTID, category, levels - 1) : 0;
    const LMLibrary::FolderPtr present = m_library.FindFolder(folder->TITLE, parent);
    return m_folders[old] = present ? present->PKID : m_library.AddFolder(folder->TITLE, parent);
}

// An address is not missing, as there is no file to look for.
bool BookImport::isMissing(const _sBook& book) const
{
    return !isAddress(book.LOCATION) && find(book.LOCATION).isEmpty();
}

bool BookImport::isThere(const _sBook& book)
{
    return isAddress(book.LOCATION) || QFile::exists(book.LOCATION);
}

// The slash matters: without it "/Books2/a.zid" would seem to lie in "/Books".
bool BookImport::isInBooksFolder(const _sBook& book) const
{
    return book.LOCATION.startsWith(m_paths.GetBooksFolder() + u'/');
}

} // namespace lm
