#include "migration/LibraryImport.h"

#include "base/BookPath.h"
#include "base/DatabaseCopy.h"
#include "base/Progress.h"
#include "base/SafeFile.h"
#include "base/SharedFolder.h"
#include "books/BookFactory.h"
#include "books/parallel/ParallelBookFile.h"
#include "books/user/UserBookManager.h"
#include "core/AppPaths.h"
#include "library/Editions.h"
#include "library/Library.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "migration/OwnBookState.h"
#include "volinstall/BookWorkshop.h"
#include "volinstall/TranslationName.h"
#include "volinstall/Volinstall.h"

#include <QCoreApplication>
#include <QDirIterator>
#include <QRegularExpression>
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
/// Nobody sorts more finely. A catalogue that does was made to bring the program down.
constexpr int mostLevels = 50;

QString tr(const char* text)
{
    return QCoreApplication::translate("Import", text);
}

bool isAddress(const QString& location)
{
    return location.contains("://");
}

/// Catalogues hold the whole paths of their day. The folder may have moved since, or lie on a disk that is mounted
/// somewhere else. Empty when the file is gone.
QString findBook(const QString& dataFolder, const QString& location)
{
    const QString path = QString(location).replace(u'\\', u'/'); // as Windows writes it
    const QStringList steps = QDir::cleanPath(path).split(u'/', Qt::SkipEmptyParts);
    for (qsizetype first = 0; first < steps.size(); ++first) {
        const QString file = findBookFile(dataFolder, steps.mid(first).join(u'/'));
        if (!file.isEmpty())
            return file;
    }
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
    while (!former.isRoot() && !present.isRoot() && former.dirName() == present.dirName()) {
        former.setPath(QFileInfo(former.path()).path());
        present.setPath(QFileInfo(present.path()).path());
    }
    const QString start = former.path() + u'/';
    return !former.isRoot() && former != QDir(formerFolder) && location.startsWith(start)
               ? findBookFile(present.path(), location.mid(start.size()))
               : QString();
}

/// Whether the user still wants it.
using GoesOn = std::function<bool()>;

void copyFile(const QString& from, const QString& to, const GoesOn& goesOn)
{
    const auto fail = [&](const QString& reason) {
        throw FileError(from, QCoreApplication::translate("Import", "it can't be copied: %1").arg(reason));
    };
    // Whoever opens a pipe waits for what never comes.
    if (!QFileInfo(from).isFile())
        fail(tr("this is no file"));
    QFile original(from);
    QFile copy(to);
    if (!original.open(QIODevice::ReadOnly))
        fail(original.errorString());
    if (!copy.open(QIODevice::WriteOnly))
        fail(copy.errorString());
    while (!original.atEnd()) {
        if (!writeAll(copy, original.read(blockSize)))
            fail(copy.errorString());
        if (original.error() != QFileDevice::NoError)
            fail(original.errorString());
        if (!original.atEnd() && !goesOn())
            fail(tr("you stopped the import"));
    }
}

void copyFolder(const QString& from, const QString& to, const GoesOn& goesOn)
{
    QDirIterator entries(from, QDir::Files | QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot | QDir::NoSymLinks,
                         QDirIterator::Subdirectories);
    QDir().mkpath(to);
    while (entries.hasNext()) {
        entries.next();
        const QString copy = to + entries.filePath().mid(from.size());
        if (entries.fileInfo().isDir())
            QDir().mkpath(copy);
        else
            copyFile(entries.filePath(), copy, goesOn);
    }
}

class BookImport
{
public:
    BookImport(CLibrary& old, const QString& catalogue, CLibrary& library, const CLMBookFactory& factory,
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

    /// An own book that the reader has removed lies there still, and has the number by which his notes know it.
    bool bringBack(const _sBook& book) const
    {
        const BookPtr unwanted = findUnwanted(book);
        if (book.CATEGORY != ebcUserBooks || m_library.FindEdition(book.BOOKID) ||
            (unwanted && nameOf(*unwanted) != nameOf(book)))
            return false;
        std::map<std::uint32_t, LMUserBook::CSummaryInfo> copies; // by what was written in them
        for (const QString& folder : findOwnBooks(m_paths.GetBooksFolder()))
            if (const LMUserBook::CSummaryInfo header(folder); header.GetBookId() == book.BOOKID)
                copies.emplace(LMUserBook::CountChanges(header.GetDatabasePath()), header);
        if (copies.empty())
            return false;
        const LMUserBook::CSummaryInfo& latest = copies.rbegin()->second;
        if (unwanted && hasSaid(latest.GetDatabasePath(), find(book.LOCATION)))
            return false;
        return m_library.AddBook({0, book.BOOKID, 0, latest.GetBookName(), latest.GetDatabasePath(), "",
                                  m_library.CategoryFolder(ebcUserBooks), ebcUserBooks}) != 0;
    }

    /// Why it can't come when another book, of another maker, has its number here; else empty.
    QString findRefusal(_sBook book) const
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

    /// The same book in the library, perhaps in a newer edition; null for one that has to come.
    BookPtr findSame(const _sBook& book) const
    {
        const BookPtr present = m_library.FindEdition(book.BOOKID);
        // The reader may have changed since then what a page, a feed or a parallel book leads to. Of what he wrote
        // himself, both texts are his.
        const bool isKnown =
            !isNumberedByLot(book) || (book.CATEGORY != ebcUserBooks && present && present->TITLE == book.TITLE);
        if (isKnown) {
            const BookPtr edition = m_library.FindBook(book.BOOKID);
            return edition && edition->BOOKID >= book.BOOKID && isThere(*edition) && !isRenewed(*edition, book)
                       ? edition
                       : nullptr;
        }
        if (isAddress(book.LOCATION))
            return m_library.FindBookByLocation(book.LOCATION);
        const QString file = find(book.LOCATION);
        if (file.isEmpty())
            return nullptr;
        const std::vector<BookPtr> others = m_library.FindBooksByCategory(_EBookCategory(book.CATEGORY));
        const auto find = [&others](const std::function<bool(const _sBook&)>& isSame) {
            const auto same = std::ranges::find_if(
                others, [&isSame](const BookPtr& other) { return isThere(*other) && isSame(*other); });
            return same == others.end() ? nullptr : *same;
        };
        const auto isSame = comparison(book, file);
        if (book.CATEGORY != ebcUserBooks)
            return find(isSame);
        const BookPtr same = find([&](const _sBook& other) { return isSame(other) && !isOfAnother(other, book); });
        return same ? same : find([&](const _sBook& other) {
            return !m_come.contains(other.BOOKID) && isOneWork(book, other) &&
                   isKnownState(OwnBook(file), OwnBook(other.LOCATION)) &&
                   (!m_isAskedFor || LMUserBook::HasItemsOf(other.LOCATION, file)); // he may want a deleted one back
        });
    }

    /// An own book of which the one there is a later state. Where another book there says what it does, that is the
    /// same.
    BookPtr findEarlierState(const _sBook& book)
    {
        const QString file = book.CATEGORY == ebcUserBooks ? find(book.LOCATION) : QString();
        if (file.isEmpty())
            return nullptr;
        for (const BookPtr& here : m_library.FindBooksByCategory(ebcUserBooks)) {
            if (!isThere(*here) || m_come.contains(here->BOOKID) || !isOneWork(book, *here))
                continue;
            const OwnBook former(here->LOCATION);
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

    /// What the book says there comes in the place of its earlier state, which may be open. Its links lead to the
    /// numbers that books have here. False when somebody has written in that meanwhile. Where something of his own was
    /// taken out, `kept` names a folder that still has it.
    bool renew(const _sBook& here, const _sBook& book, const std::map<std::int32_t, std::int32_t>& numbers,
               QString& kept) const
    {
        const QTemporaryDir folder;
        const QString copy = LMUserBook::CSummaryInfo(folder.path()).GetDatabasePath();
        const QString file = find(book.LOCATION);
        if (!copyDatabase(file, copy))
            throw FileError(file, tr("it can't be read, or there is no room for a copy"));
        const QString state = LMUserBook::GetState(copy);
        LMUserBook::KeepRunsSince(copy, here.LOCATION,
                                  LMUserBook::CSummaryInfo(QFileInfo(here.LOCATION).path()).GetOriginalState());
        LMUserBook::RenumberLinks(copy, numbers);
        const OwnBook there(file);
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
        if (!former.isOnlyRead) // it's still his own, and he may go on there
            LMUserBook::ReturnToState(copy, there.state);
        LMUserBook::ReplaceText(here.LOCATION, copy);
        if (former.isOnlyRead)
            LMUserBook::CSummaryInfo(QFileInfo(here.LOCATION).path())
                .SetOrigin(fingerprintOf(copy), state, book.BOOKID);
        return true;
    }

    /// The book here gets the name that its writer has given it there since both had one, unless it was renamed here,
    /// too. Answers with what the reader is told; empty when nothing has changed.
    QString takeName(_sBook here, const _sBook& book) const
    {
        const QString file = book.CATEGORY == ebcUserBooks ? find(book.LOCATION) : QString();
        if (file.isEmpty())
            return {};
        LMUserBook::CSummaryInfo header(QFileInfo(here.LOCATION).path());
        const LMUserBook::CSummaryInfo other(QFileInfo(file).path());
        const QString name = nameOf(book), before = here.TITLE;
        const bool isFromThere = header.GetOriginalNumber() == book.BOOKID;
        const bool hasGoneThere = other.GetOriginalNumber() == here.BOOKID &&
                                  LMUserBook::IsContinuedByUser(file, other.GetOriginalState()); // not to a colleague
        const QStringList known = header.GetOriginalNames(), others = other.GetOriginalNames();
        // An old copy has an old name.
        const auto isLater = [&](const QStringList& names) { return names.contains(before) && !names.contains(name); };
        const bool isOlder = others.contains(name) && !others.contains(before); // it came there, too
        const bool isNew = (isFromThere && isLater(known) && !isOlder) || (hasGoneThere && isLater(others));
        here.TITLE = name;
        if (name != before && (!isNew || m_library.FindBook(name) || !m_library.UpdateBook(here)))
            return {};
        if (isFromThere && !known.contains(name))
            header.SetOriginalNames(known + QStringList(name));
        if (name == before)
            return {};
        header.SetBookName(name);
        return tr("%1 (until now: %2)").arg(name, before);
    }

    /// Another book has its number here, or had it until the reader removed that. One that lies on a disk of its own
    /// may only be away today.
    bool isTaken(const _sBook& book) const
    {
        const BookPtr present = m_library.FindEdition(book.BOOKID);
        const BookPtr known = present ? present : findUnwanted(book);
        const auto isUsed = [&] { return present && (isThere(*present) || !isInBooksFolder(*present)); };
        return known && isNumberedByLot(book) && (isUsed() || known->TITLE != book.TITLE);
    }

    /// The reader has removed it here, and it would come back with each import.
    bool isUnwanted(_sBook book)
    {
        // Of an own book, the number that it has here may differ from one import to the next; its folder lies there
        // still. What was written in the other library since then is new to him.
        const auto isRemovedCopy = [&](const QString& folder) {
            const LMUserBook::CSummaryInfo header(folder);
            const BookPtr removed =
                header.GetOriginalNumber() == book.BOOKID ? m_library.FindUnwantedBook(header.GetBookId()) : nullptr;
            if (!removed || removed->BOOKID != header.GetBookId() || nameOf(*removed) != nameOf(book))
                return false;
            _sBook copy = *removed;
            copy.LOCATION = header.GetDatabasePath();
            return comparison(book, find(book.LOCATION))(copy);
        };
        if (book.CATEGORY == ebcUserBooks && !m_isAskedFor &&
            std::ranges::any_of(findOwnBooks(m_paths.GetBooksFolder()), isRemovedCopy))
            return true;
        if (isTaken(book))
            book.BOOKID = BookId(newNumber(book));
        const BookPtr removed = findUnwanted(book);
        return removed && (!isNumberedByLot(book) || nameOf(*removed) == nameOf(book));
    }

    /// For a book whose own number is taken: the next one that neither library has, since links still have to be told
    /// apart. It is the same each time, as notes may have come before their book.
    std::int32_t newNumber(const _sBook& book)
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
        while (m_library.FindEdition(number) || m_old.FindEdition(number) || isOfRemoved(number, book) ||
               isGiven(number));
        return m_given[book.BOOKID] = number;
    }

    /// The book as the library has it now. Throws a std::exception whose text tells the user why it stays behind.
    _sBook add(_sBook book, const GoesOn& goesOn)
    {
        const std::int32_t oldNumber = book.BOOKID;
        const bool isAnother = isTaken(book);
        const BookPtr present = isAnother ? nullptr : m_library.FindEdition(book.BOOKID);
        if (isAnother) {
            book.BOOKID = BookId(newNumber(book));
        }
        // Whoever wrote on in both places has to know which is which. Lists tell feeds and pages by their addresses.
        if (!present && isNumberedByLot(book) && !isAddress(book.LOCATION) && m_library.FindBook(book.TITLE)) {
            if (book.CATEGORY == ebcUserBooks)
                book.TITLE =
                    copyName().arg(nameOf(book), QLocale().toString(QDate::currentDate(), QLocale::ShortFormat));
            book.TITLE = m_library.FreeTitle(book.TITLE);
        }
        const bool isNewEdition = present && isRenewed(*present, book);
        if (!isAddress(book.LOCATION))
            book.LOCATION = bring(book, oldNumber, goesOn, isNewEdition ? present->LOCATION : QString());
        if (book.CATEGORY == ebcBibles && m_factory.HasKind(book.LOCATION))
            book.TRANSLATION =
                LMVolinstall::nameTranslation(m_library, *m_factory.OpenBook(CLMLibraryLocation(book.LOCATION)));
        book.PKID = present ? present->PKID : 0;
        QString reason = tr("The library can't be changed now.");
        const QObject listener; // of this thread only
        QObject::connect(&m_library, &CLibrary::failed, &listener, [&](const QString& why) { reason = why; });
        book.PARENTID = isNewEdition ? present->PARENTID : folderFor(book.PARENTID, _EBookCategory(book.CATEGORY));
        m_come.insert(book.BOOKID);
        if (present ? m_library.UpdateBook(book) : m_library.AddBook(book) != 0)
            return book;
        throw std::runtime_error(reason.toStdString());
    }

    /// What the reader has to know of books that came damaged.
    const QStringList& damage() const { return m_damage; }

    /// Its file lies nowhere any longer.
    bool isMissing(const _sBook& book) const { return !isAddress(book.LOCATION) && find(book.LOCATION).isEmpty(); }

    /// For the day when its file has been found.
    void keepFolder(const _sBook& book)
    {
        m_library.SetFolderOfMissing(BookId(book.BOOKID), folderFor(book.PARENTID, _EBookCategory(book.CATEGORY)));
    }

    /// The file of a newer edition that the other library has; empty when there is none.
    QString findNewer(const _sBook& here, const _sBook& book) const
    {
        const bool isNamedSo = here.BOOKID == book.BOOKID && here.EDITIONID < book.EDITIONID && !isNumberedByLot(book);
        const QString file = isNamedSo ? find(book.LOCATION) : QString();
        return file.endsWith(".zid") && isNewerEdition(file, here.LOCATION) ? file : QString();
    }

private:
    /// A newer edition can take the place of the one here. Books that the reader keeps in places of his own stay.
    bool isRenewed(const _sBook& here, const _sBook& book) const
    {
        return isInBooksFolder(here) && here.LOCATION.endsWith(".zid") && !findNewer(here, book).isEmpty();
    }

    QString find(const QString& location) const
    {
        const QString file = findBook(m_dataFolder, location);
        return file.isEmpty() ? findBeside(m_dataFolder, m_formerFolder, location) : file;
    }

    /// What readers make or collect has numbers that each library draws for itself: another one's tell nothing here.
    static bool isNumberedByLot(const _sBook& book)
    {
        return isAddress(book.LOCATION) || book.CATEGORY == ebcUserBooks || book.CATEGORY == ebcPdfBooks ||
               book.CATEGORY == ebcParallelBooks;
    }

    bool isInBooksFolder(const _sBook& book) const { return book.LOCATION.startsWith(m_paths.GetBooksFolder() + u'/'); }

    /// The book that had this number, or an edition of it, until the reader removed it.
    BookPtr findUnwanted(const _sBook& book) const
    {
        const BookPtr removed = m_isAskedFor ? nullptr : m_library.FindUnwantedBook(book.BOOKID);
        return removed && (removed->BOOKID == book.BOOKID || !m_library.FindBook(book.BOOKID)) ? removed : nullptr;
    }

    static bool isThere(const _sBook& book) { return isAddress(book.LOCATION) || QFile::exists(book.LOCATION); }

    /// Another own book that the reader has removed lies there still, and his notes know it by this number. So does one
    /// that came from this book, if somebody has written in it since: both would go on with the same numbers of items.
    bool isOfRemoved(std::int32_t number, const _sBook& book) const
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

    /// Every installation makes parallel books of them for a new user, as one has them here already.
    bool isOfFirstBibles(const std::vector<std::int32_t>& books) const
    {
        std::vector<BookPtr> bibles = m_old.FindBooksByCategory(ebcBibles);
        std::ranges::stable_sort(bibles, {}, &_sBook::TITLE);
        return bibles.size() >= books.size() &&
               std::ranges::equal(books, bibles | std::views::take(books.size()), {}, {},
                                  [](const BookPtr& bible) { return bible->BOOKID; });
    }

    static bool isSameEdition(std::int32_t one, std::int32_t other) { return isSameBook(BookId(one), BookId(other)); }

    /// Compares the book, which lies in the file, with one of the library.
    std::function<bool(const _sBook&)> comparison(const _sBook& book, const QString& file) const
    {
        if (book.CATEGORY == ebcParallelBooks) {
            const auto old = std::make_shared<CLMParallelBookFile>(file);
            const bool isWhole = old->Load();
            const bool isUsual = isOfFirstBibles(old->GetSettings().m_TranslationList);
            return [old, isWhole, isUsual, title = book.TITLE](const _sBook& other) {
                CLMParallelBookFile present(other.LOCATION);
                const bool hasName =
                    other.TITLE == title || other.TITLE.startsWith(title + QStringLiteral(" (")); // add()
                return isWhole && hasName && present.Load() &&
                       present.GetDescriptor().m_eType == old->GetDescriptor().m_eType &&
                       (isUsual || std::ranges::equal(present.GetSettings().m_TranslationList,
                                                      old->GetSettings().m_TranslationList, isSameEdition));
            };
        }
        if (book.CATEGORY == ebcUserBooks) {
            return [fingerprint = fingerprintOf(file)](const _sBook& other) {
                return !fingerprint.isEmpty() &&
                       (LMUserBook::CSummaryInfo(QFileInfo(other.LOCATION).path()).GetOrigin() == fingerprint ||
                        fingerprintOf(other.LOCATION) == fingerprint);
            };
        }
        return [file](const _sBook& other) {
            const QString& present = other.LOCATION;
            return QFileInfo(present) == QFileInfo(file) ||
                   (QFileInfo(present).size() == QFileInfo(file).size() && readFile(present) == readFile(file));
        };
    }

    /// Else one was begun as a copy of the other, such as the order of the next service.
    bool isOneWork(const _sBook& there, const _sBook& here) const
    {
        const auto cameFrom = [](const QString& file) {
            return LMUserBook::CSummaryInfo(QFileInfo(file).path()).GetOriginalNumber();
        };
        if (there.BOOKID == here.BOOKID || nameOf(there) == nameOf(here) || there.BOOKID == cameFrom(here.LOCATION))
            return true;
        const auto [known, isNew] = m_cameFrom.try_emplace(there.BOOKID); // each is compared with all that are here
        if (isNew)
            known->second = cameFrom(find(there.LOCATION));
        return known->second == here.BOOKID;
    }

    /// Whether the book in the file says nothing that this one hasn't said before.
    static bool hasSaid(const QString& ownBook, const QString& file)
    {
        const OwnBook there(file);
        return there.text.isEmpty() || there.text == fingerprintOf(ownBook) ||
               LMUserBook::FindState(ownBook, there.state);
    }

    /// A copy that goes on to others keeps it, however often it was imported.
    static QString nameOf(const _sBook& book)
    {
        const QString copy = copyName().arg(QString(), QStringLiteral("|")).section(u'|', 0, 0);
        return book.TITLE.section(copy, 0, 0);
    }

    /// The order of a service that isn't filled in yet says what the next one does.
    bool isOfAnother(const _sBook& here, const _sBook& book) const
    {
        return !isOneWork(book, here) &&
               std::ranges::any_of(m_old.FindBooksByCategory(ebcUserBooks), [&](const BookPtr& other) {
                   return other->BOOKID != book.BOOKID && isOneWork(*other, here);
               });
    }

    /// Where no scan finds it. An import brings it back beside the other.
    QString keepFormer(const _sBook& book) const
    {
        const QString day = QLocale::c().toString(QDate::currentDate(), QStringLiteral("yyyy-MM-dd"));
        const QString name = tr("%1 before %2").arg(nameOf(book), day).replace(u'/', u'-');
        const QString folder = unusedPath(QDir(m_paths.GetDataFolder()).filePath(name));
        const QDir place(QFileInfo(book.LOCATION).path());
        QDir().mkpath(folder);
        for (const QString& header : place.entryList({QStringLiteral("*.dsc")}, QDir::Files))
            QFile::copy(place.filePath(header), folder + u'/' + header);
        const QString copy = LMUserBook::CSummaryInfo(folder).GetDatabasePath();
        writeFile(copy, {});
        LMUserBook::ReplaceText(copy, book.LOCATION); // it may be open
        return folder;
    }

    static QString copyName() { return tr("%1 (imported %2)"); }

    /// Where the book's own main file lies now, which may be in the place of a `former` one.
    QString bring(const _sBook& book, std::int32_t oldNumber, const GoesOn& goesOn, const QString& former)
    {
        const QString& location = book.LOCATION;
        const QString file = find(location);
        if (file.isEmpty())
            throw FileError(location, tr("there is no such file any longer"));
        // Books that the reader keeps in places of his own stay there, and those that came with the system.
        const uint owner = QFileInfo(file).ownerId();
        const bool isHere = file == location && !file.startsWith(m_dataFolder + u'/') && (owner == getuid() || !owner);
        if (former.isEmpty() && isHere && book.BOOKID == oldNumber) {
            check(file);
            return file;
        }

        const QFileInfo main(file);
        const bool isFolder = m_factory.FindMainFile(main.path()) == file;
        const QString original = isFolder ? main.path() : file;
        const QString folder =
            book.CATEGORY == ebcParallelBooks ? m_paths.GetParallelFolder() : m_paths.GetBooksFolder();
        const QString target = former.isEmpty() ? freeName(folder, QFileInfo(original)) : former;
        const BookWorkshop workshop(m_paths.GetBooksFolder());
        const QString copy = workshop.folder() + u'/' + QFileInfo(target).fileName();
        isFolder ? copyFolder(original, copy, goesOn) : copyFile(original, copy, goesOn);
        const QString inFolder = isFolder ? u'/' + main.fileName() : QString();
        if (book.CATEGORY == ebcUserBooks) // opened once more, it is whole
            tellDamage(copy + inFolder, target + inFolder);
        check(copy + inFolder);
        writeNumber(book, oldNumber, copy);
        workshop.flush();
        if (std::rename(QFile::encodeName(copy), QFile::encodeName(target)) != 0) {
            if (errno != EXDEV || isFolder)
                throw FileError(target, tr("it can't be written"));
            writeFile(target, readFile(copy)); // a folder among the books may be another disk
        }
        shareLikeFolder(target);
        return target + inFolder;
    }

    void tellDamage(const QString& copy, const QString& target)
    {
        QString damage = LMUserBook::CLMUserBookManager(copy).GetDamage();
        if (!damage.isEmpty())
            m_damage += damage.replace(followLinks(copy), target);
    }

    /// Whatever the catalogues say. A file that can't be read is no loss.
    bool isNewerEdition(const QString& file, const QString& former) const
    {
        try {
            const auto now = m_factory.OpenBook(CLMLibraryLocation(file))->GetInformation();
            const auto before = m_factory.OpenBook(CLMLibraryLocation(former))->GetInformation();
            return now->GetBookId() == before->GetBookId() && now->GetEditionId() > before->GetEditionId();
        } catch (const std::exception&) {
            return true;
        }
    }

    /// The reader's own books know their numbers themselves, and where they came from.
    static void writeNumber(const _sBook& book, std::int32_t oldNumber, const QString& copy)
    {
        if (book.CATEGORY == ebcUserBooks) {
            LMUserBook::CSummaryInfo header(copy);
            header.SetOrigin(fingerprintOf(header.GetDatabasePath()), LMUserBook::GetState(header.GetDatabasePath()),
                             oldNumber);
            // What goes out from here is told from what came.
            LMUserBook::CLMUserBookManager(header.GetDatabasePath()).Change([] { return true; });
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
            if (!isRead || !file.Save(&reason))
                throw std::runtime_error(reason);
        }
    }

    /// Other kinds, such as PDF files, are opened by other programs.
    void check(const QString& file) const
    {
        if (m_factory.HasKind(file))
            m_factory.OpenBook(CLMLibraryLocation(file));
    }

    static QString freeName(const QString& folder, const QFileInfo& original)
    {
        QString name = folder + u'/' + original.fileName();
        for (int number = 2; QFile::exists(name); ++number)
            name = QStringLiteral("%1/%2-%3").arg(folder, original.completeBaseName()).arg(number) +
                   (original.suffix().isEmpty() ? QString() : u'.' + original.suffix());
        return name;
    }

    /// The folder of the same titles; that of the category for one that the old catalogue lacks itself.
    std::uint32_t folderFor(std::uint32_t old, _EBookCategory category, int levels = mostLevels)
    {
        if (const auto known = m_folders.find(old); known != m_folders.end())
            return known->second;
        const LMLibrary::FolderPtr folder = m_old.GetFolderInfo(old);
        if (folder->PKID == 0 || levels == 0)
            return m_library.CategoryFolder(category);
        // Either may have been renamed.
        if (const LMLibrary::FolderPtr others = m_old.FindCategoryFolder(ebcOtherBooks); others && others->PKID == old)
            return m_library.CategoryFolder(ebcOtherBooks);
        m_folders[old] = m_library.CategoryFolder(category); // in case the old folders go round in a circle
        const std::uint32_t parent = folder->PARENTID ? folderFor(folder->PARENTID, category, levels - 1) : 0;
        const LMLibrary::FolderPtr present = m_library.FindFolder(folder->TITLE, parent);
        return m_folders[old] = present ? present->PKID : m_library.AddFolder(folder->TITLE, parent);
    }

    CLibrary& m_old;
    const bool m_isAskedFor; ///< somebody means these very books, and not all that another library has
    const QString m_dataFolder;
    const QString m_formerFolder; ///< where that was when the books came into it
    CLibrary& m_library;
    const CLMBookFactory& m_factory;
    const CLMAppPaths& m_paths;
    std::map<std::uint32_t, std::uint32_t> m_folders;
    std::map<std::int32_t, std::int32_t> m_given;            ///< new numbers, by those there
    mutable std::map<std::int32_t, std::int32_t> m_cameFrom; ///< numbers in third libraries, by those there
    std::set<std::int32_t> m_come;                           ///< books here that are, or will be, as they were there
    QStringList m_damage;
};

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
    std::vector<std::pair<_sBook, _sBook>> renewed; // the books here, and there
    std::vector<QString> missing, newer;
    QStringList unwanted;
    const auto fail = [&part](const QString& title, const std::exception& error) {
        part.problems.push_back(title + QStringLiteral(": ") + QString::fromUtf8(error.what()));
    };
    for (std::size_t i = 0; i < books.size(); ++i) {
        const GoesOn goesOn = [&] {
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
            const bool isBack = import.bringBack(*books[i]);
            if (isBack)
                part.came.push_back(library.FindBook(books[i]->BOOKID)->TITLE);
            const BookPtr same = import.findSame(*books[i]);
            const BookPtr earlier = same ? nullptr : import.findEarlierState(*books[i]);
            if (earlier) {
                part.numbers[books[i]->BOOKID] = earlier->BOOKID;
                renewed.emplace_back(*earlier, *books[i]);
                continue;
            }
            if (!same && import.isUnwanted(*books[i])) {
                unwanted += books[i]->TITLE;
                continue;
            }
            const _sBook here = same ? *same : import.add(*books[i], goesOn);
            part.numbers[books[i]->BOOKID] = here.BOOKID;
            const bool isOlder = same && same->BOOKID != books[i]->BOOKID && isSameBook(same->BOOKID, books[i]->BOOKID);
            if (isOlder)
                part.problems.push_back(tr("%1: you have a newer edition.").arg(books[i]->TITLE));
            else if (const QString file = same ? import.findNewer(*same, *books[i]) : QString(); !file.isEmpty())
                newer.push_back(tr("%1: %2 (in your library: %3)").arg(same->TITLE, file, same->LOCATION));
            else if (const QString name = same ? import.takeName(*same, *books[i]) : QString(); !name.isEmpty())
                part.came.push_back(name);
            else if (same)
                part.known += !isBack;
            else
                part.came.push_back(here.TITLE);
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
    if (!missing.empty()) {
        part.problems.push_back(tr("Books whose files are no longer there: %1. If you have the files elsewhere, copy "
                                   "them into your books folder, %2, and choose \"Re-scan library folder\" in the menu "
                                   "of \"Bibles\".")
                                    .arg(QString::number(missing.size()), paths.GetBooksFolder()));
        part.problems.insert(part.problems.end(), missing.begin(), missing.end());
    }
    if (!unwanted.isEmpty())
        part.problems.push_back(tr("Books that you have removed stay away: %1. To have them again, choose \"Re-scan "
                                   "library folder\" in the menu of \"Bibles\", or open their files.")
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
    for (const auto& [here, book] : renewed) {
        try {
            const QStringList missingBefore = findMissingFiles(here);
            QString title = here.TITLE;
            QString kept;
            if (!import.renew(here, book, part.numbers, kept)) {
                ownBooks.push_back(import.add(book, [&] { return progress.OnProgress(100, book.TITLE); }));
                part.numbers[book.BOOKID] = ownBooks.back().BOOKID;
                title = ownBooks.back().TITLE;
            } else {
                tellFiles(here, missingBefore);
                if (const QString name = import.takeName(here, book); !name.isEmpty())
                    title = name;
                if (!kept.isEmpty())
                    title = tr("%1 (as it was before: %2)").arg(title, QDir::toNativeSeparators(kept));
            }
            if (std::ranges::find(part.came, title) == part.came.end()) // it may have been brought back before
                part.came.push_back(title);
        } catch (const std::exception& error) {
            fail(here.TITLE, error);
            stale.push_back(book.BOOKID);
        }
    }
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
