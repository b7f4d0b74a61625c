#include "volinstall/Volinstall.h"

#include "base/BookPath.h"
#include "base/ChosenFile.h"
#include "base/SafeFile.h"
#include "books/user/UserBookManager.h"
#include "library/BookPackage.h"
#include "library/Editions.h"
#include "volinstall/AnotherMaker.h"
#include "volinstall/BookWorkshop.h"
#include "volinstall/LibraryScanner.h"
#include "volinstall/TranslationName.h"

#include <QFileInfo>
#include <QStandardPaths>

#include <filesystem>

using namespace LMLibrary;

namespace LMVolinstall
{

namespace
{

/// The books of packages and volume ini files are folders with this file.
const QString dodiFile = QStringLiteral("book.dat");

/// In their folders: the names of the files that came by a package.
const QString packageList = QStringLiteral(".package");

/// Thrown where a scan finds one.
struct RemovedBook {
    _sBook book;
};

constexpr lm::BookId homePageId(static_cast<std::int32_t>(0xFF00FF03));
constexpr const char* homePage = "https://lanternist.example/";

/// Volume ini files that don't tell how many books they list may have this many.
constexpr int mostVolumes = 1024;

bool endsWith(const QString& path, const char* ending)
{
    return path.endsWith(QLatin1String(ending), Qt::CaseInsensitive);
}

/// An address on the web always is.
bool isThere(const QString& location)
{
    return location.contains("://") || QFile::exists(location);
}

/// Of the folders that it lay in, the nearest that is there.
QFileInfo findFolderAbove(const QString& location)
{
    QFileInfo folder(QFileInfo(location).path());
    while (!folder.exists() && !folder.isRoot())
        folder = QFileInfo(folder.path());
    return folder;
}

/// Or would be seen if it were.
bool canBeSeen(const QString& location)
{
    const QFileInfo folder = findFolderAbove(location);
    return folder.isReadable() && folder.isExecutable();
}

/// Disks leave empty folders behind, or none in one that is seldom the reader's: he can't have taken anything out of
/// them. A folder that he gave another name still stands beside its old place.
bool canHaveTaken(const QString& location)
{
    const QFileInfo folder = findFolderAbove(location);
    const bool isItsOwn = folder.filePath() == QFileInfo(location).path();
    return folder.isWritable() && (isItsOwn || !QDir(folder.filePath()).isEmpty());
}

/// Where the book of a volume ini file lies; empty when it doesn't.
QString ResolveFullPath(const QString& folder, const QString& path)
{
    QString below = path.trimmed();
    if (below.startsWith(u'\\') || below.startsWith(u'/'))
        below.remove(0, 1);
    if (below.isEmpty())
        return {};
    for (const char* place : {"", "books/", "lmbooks/"}) {
        const QString file = lm::findBookFile(folder, QLatin1String(place) + below + u'/' + dodiFile);
        if (!file.isEmpty())
            return file;
    }
    return {};
}

QString explainName(const QString& folder, const QString& name)
{
    return QStringLiteral(
               "\"%1\" in %2: an older system wrote this name with letters that can't be read here. Rename it "
               "in your file manager, and try again.")
        .arg(name, folder);
}

/// Qt passes over names that aren't UTF-8, as old discs and archives have them.
void findUnreadableNames(const QDir& dir, const CLMBookFactory& factory, QStringList& problems)
{
    using std::filesystem::directory_iterator;
    const auto toText = [](const auto& entry) { return QString::fromLatin1(entry.path().filename().string()); };
    const auto isBook = [&](const auto& entry) { return factory.HasKind(toText(entry)); };
    try {
        for (const auto& entry : directory_iterator(QFile::encodeName(dir.path()).toStdString())) {
            if (QUtf8StringView(entry.path().filename().string()).isValidUtf8())
                continue;
            const directory_iterator below = entry.is_directory() ? directory_iterator(entry) : directory_iterator();
            if (isBook(entry) || std::any_of(begin(below), end(below), isBook))
                problems += explainName(dir.path(), toText(entry));
        }
    } catch (const std::filesystem::filesystem_error&) {
        // It can't be read; neither can its books.
    }
}

void findBooks(const QDir& dir, const CLMBookFactory& factory, const QStringList& patterns,
               ILMProgressHandler* progress, FoundBooks& found)
{
    // Somebody may name his home folder.
    if (progress && !progress->OnProgress(0, QStringLiteral("Looking for books in \"%1\"").arg(dir.path())))
        throw std::runtime_error("You stopped the search for books. None was installed.");
    findUnreadableNames(dir, factory, found.problems);
    for (const QString& pattern : patterns)
        found.books += dir.entryInfoList({pattern}, QDir::Files);
    // Hidden ones aren't listed.
    for (const QFileInfo& entry : dir.entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const QString book = factory.FindMainFile(entry.filePath());
        if (!book.isEmpty())
            found.books += entry;
        // Others may lie beside it, but for the copies that an own book keeps of itself.
        if (!entry.isSymLink() && (book.isEmpty() || book.endsWith(dodiFile, Qt::CaseInsensitive)))
            findBooks(entry.filePath(), factory, patterns, progress, found);
    }
}

} // namespace

void refuseAnother(const CLMBookFactory& factory, const _sBook& present, const _sBook& book, const QString& given)
{
    const auto open = [&factory](const QString& file) {
        try {
            return factory.HasKind(file) ? factory.OpenBook(CLMLibraryLocation(file)) : nullptr;
        } catch (const std::exception&) {
            return CLMBookPtr();
        }
    };
    if (present.LOCATION == book.LOCATION || present.TITLE == book.TITLE || present.CATEGORY == ebcUserBooks ||
        !QFile::exists(present.LOCATION))
        return;
    const CLMBookPtr here = open(present.LOCATION);
    const CLMBookPtr other = open(book.LOCATION);
    const bool isFolder = endsWith(present.LOCATION, "/book.dat");
    if (here && other && isOfAnotherMaker(*here, *other))
        throw std::runtime_error(
            QStringLiteral("\"%1\" (%2) has the same number as \"%3\" in your library, which can have only one of "
                           "them, and stays with \"%3\". To have the other one, take %4 out of its folder, and try "
                           "again. Your notes on \"%3\" wait until it is back.")
                .arg(book.TITLE, given, present.TITLE, isFolder ? QFileInfo(present.LOCATION).path() : present.LOCATION)
                .toStdString());
}

FoundBooks FindBooks(const QString& folder, const CLMBookFactory& factory, const QStringList& otherFiles,
                     ILMProgressHandler* progress)
{
    FoundBooks found;
    findBooks(folder, factory, factory.GetNamePatterns().filter(QStringLiteral("*")) + otherFiles, progress, found);
    return found;
}

void Installed::append(const Installed& other)
{
    books.insert(books.end(), other.books.begin(), other.books.end());
    problems += other.problems;
    known += other.known;
    removed.insert(removed.end(), other.removed.begin(), other.removed.end());
}

CLMVolinstall::CLMVolinstall(CLibrary& library, const CLMBookFactory& factory, QString booksFolder, For whom)
    : m_library(library)
    , m_factory(factory)
    , m_booksFolder(std::move(booksFolder))
{
    if (const QString book = lm::BookWorkshop::clearAway(m_booksFolder); !book.isEmpty())
        InstallBook(book); // that the reader had asked for
    m_whom = whom;
}

Installed CLMVolinstall::InstallBook(const QString& path, ILMProgressHandler* progress)
{
    const QString full = QDir::cleanPath(QFileInfo(path).absoluteFilePath());
    try {
        if (!QFileInfo(full).isFile() && !QFileInfo(full).isDir()) // whoever opens a pipe waits for ever
            throw path.contains(QChar::ReplacementCharacter)
                ? std::runtime_error(explainName(QFileInfo(full).path(), QFileInfo(full).fileName()).toStdString())
                : lm::FileError(path, QStringLiteral("there is no such file"));
        if (endsWith(full, ".ini"))
            return InstallVolumeIni(full);
        QString file = QFileInfo(full).isDir() ? m_factory.FindMainFile(full) : full;
        if (file.isEmpty())
            return InstallFolder(full, progress);
        file = TakeFromTemporary(file);
        const _sBook book = InstallFile(file);
        const QString& place = book.LOCATION;
        const bool isElsewhere = endsWith(file, ".lm") ? !place.startsWith(m_booksFolder + u'/') : place != file;
        const QString difference = isElsewhere ? FindDifference(book, file) : QString();
        if (!difference.isEmpty())
            return {{book}, {difference}};
        return {{book}, {}, isElsewhere ? QStringList(place) : QStringList()};
    } catch (RemovedBook& removed) {
        removed.book.LOCATION = full; // a package isn't unpacked yet
        return {.removed = {removed.book}};
    } catch (const std::exception& error) {
        return {{}, {QString::fromUtf8(error.what())}};
    }
}

/// What a mail program, an archive or a browser has laid there is gone one day, with all that the reader has written in
/// it.
QString CLMVolinstall::TakeFromTemporary(const QString& file) const
{
    const QStringList places{QDir::tempPath(), QStandardPaths::writableLocation(QStandardPaths::DownloadLocation)};
    const bool isTemporary = std::ranges::any_of(places, [&](const QString& place) {
        return file.startsWith(place + u'/') && !m_booksFolder.startsWith(place + u'/');
    });
    if (isTemporary && endsWith(file, ".pdf"))
        return TakePdf(QFileInfo(file));
    if (!isTemporary || !m_factory.HasKind(file) || endsWith(file, ".lm"))
        return file;
    const _sBook book = ReadBook(file);
    if (const auto present = m_library.FindEdition(book.BOOKID); present && present->EDITIONID >= book.EDITIONID)
        return file;
    const QFileInfo main(file);
    const bool isLoose = places.contains(main.path()); // among all that was ever put there
    const bool isFolder = !isLoose && m_factory.FindMainFile(main.path()) == file;
    QFileInfoList parts{QFileInfo(isFolder ? main.path() : file)};
    if (isLoose && endsWith(file, ".udf"))
        parts = main.dir().entryInfoList({main.completeBaseName() + QStringLiteral(".*")}, QDir::Files);
    else if (isLoose && m_factory.FindMainFile(main.path()) == file)
        return file; // nobody knows which other files belong to it
    lm::BookWorkshop workshop(m_booksFolder);
    const auto toPath = [](const QString& path) {
        return std::filesystem::path(QFile::encodeName(path).toStdString());
    };
    for (const QFileInfo& part : parts)
        std::filesystem::copy(toPath(part.filePath()), toPath(workshop.folder()),
                              std::filesystem::copy_options::recursive);
    const QString folder = ChooseFolder(book, isFolder ? main.dir().dirName() : main.completeBaseName());
    workshop.swap(folder);
    return QDir(folder).filePath(main.fileName());
}

/// It has no number by which the library could know it.
QString CLMVolinstall::TakePdf(const QFileInfo& file) const
{
    lm::checkPdfFile(file.filePath());
    for (const BookPtr& book : m_library.FindBooksByCategory(ebcPdfBooks)) {
        const QFileInfo present(book->LOCATION);
        if (present.fileName() == file.fileName() && present.size() == file.size())
            return book->LOCATION;
    }
    lm::BookWorkshop workshop(m_booksFolder);
    QFile source(file.filePath());
    if (!source.copy(QDir(workshop.folder()).filePath(file.fileName())))
        throw lm::FileError(file.filePath(), source.errorString());
    _sBook book;
    book.BOOKID = m_library.CreateBookId(ebcPdfBooks);
    const QString folder = ChooseFolder(book, file.completeBaseName());
    workshop.swap(folder);
    return QDir(folder).filePath(file.fileName());
}

/// What the reader is told when the library keeps the book that it has, and the file holds more than a copy of that.
QString CLMVolinstall::FindDifference(const _sBook& present, const QString& file) const
{
    const QString& place = present.LOCATION;
    if (present.CATEGORY == ebcUserBooks && !endsWith(file, ".udf"))
        return QStringLiteral("%1 has the number of your own book \"%2\", so the library can't take it.")
            .arg(file, present.TITLE);
    if (present.CATEGORY == ebcUserBooks) {
        if (LMUserBook::GetFingerprint(place) == LMUserBook::GetFingerprint(file))
            return {};
        const auto problem = LMUserBook::IsEarlierState(file, place)
                                 ? QStringLiteral("\"%1\" in your library says all that this copy does, and more: %2.")
                                 : QStringLiteral("\"%1\" is in your library with another text: %2. To have what this "
                                                  "one says, too, choose \"Import Books\" under \"Library\", and the "
                                                  "folder of this one.");
        return problem.arg(present.TITLE, place);
    }
    // A package has another size than the book in it.
    const bool isSame = present.CATEGORY == ebcParallelBooks || QFileInfo(place).suffix() != QFileInfo(file).suffix() ||
                        QFileInfo(place).size() == QFileInfo(file).size();
    if (!isSame && !endsWith(file, ".lm") && ReadBook(file).EDITIONID < present.EDITIONID)
        return QStringLiteral("%1 is an older edition than the one in your library: %2.").arg(file, place);
    return isSame ? QString()
                  : QStringLiteral("Another printing of \"%1\" is in your library: %2. To read %3, put it in the "
                                   "place of that one.")
                        .arg(present.TITLE, place, file);
}

/// Somebody meant the books in it, or took it for one.
Installed CLMVolinstall::InstallFolder(const QString& folder, ILMProgressHandler* progress)
{
    const auto [books, problems] = FindBooks(folder, m_factory, {QStringLiteral("*.pdf")}, progress);
    Installed all{{}, problems};
    for (qsizetype i = 0; i < books.size(); ++i) {
        const float done = 100.0F * static_cast<float>(i) / static_cast<float>(books.size());
        if (progress && !progress->OnProgress(done, QStringLiteral("Reading \"%1\"").arg(books[i].fileName()))) {
            all.problems += QStringLiteral("You stopped after %1 of %2 books. Install the folder again for those that "
                                           "are left.")
                                .arg(i)
                                .arg(books.size());
            return all;
        }
        all.append(InstallBook(books[i].filePath()));
    }
    for (const QFileInfo& list : QDir(folder).entryInfoList({"*.ini"}, QDir::Files | QDir::Readable)) {
        if (CLMVolumeIniReader(list.filePath()).Section(1))
            all.append(InstallBook(list.filePath()));
    }
    if (all.books.empty() && all.problems.isEmpty())
        throw lm::FileError(folder, QStringLiteral("there is no book in this folder"));
    return all;
}

_sBook CLMVolinstall::InstallFile(const QString& file)
{
    if (endsWith(file, ".lm"))
        return InstallLMBook(file);
    if (endsWith(file, ".pdf"))
        return EnterPdf(file);
    if (!m_factory.HasKind(file)) // browsers number files of one name
        throw lm::FileError(file, endsWith(file, ".udf")
                                      ? QStringLiteral("a book that somebody wrote is called \"KD4.udf\". Give it that "
                                                       "name in a folder of its own, and try again")
                                      : QStringLiteral("this is no book"));
    const _sBook book = ReadBook(file);
    LeaveRemoved(book);
    return Enter(book);
}

/// Whoever has removed a book hasn't asked for its next edition either, unless he has another one.
void CLMVolinstall::LeaveRemoved(const _sBook& book) const
{
    if (m_whom != For::scan || m_library.FindEdition(book.BOOKID))
        return;
    // A repaired catalogue may have lost the other one.
    const bool mayHaveAnother = m_library.state() == CLibrary::State::created || m_library.FindBook(book.BOOKID);
    const BookPtr removed = m_library.FindRemovedBook(book.BOOKID);
    if (removed && (removed->BOOKID == book.BOOKID || !mayHaveAnother))
        throw RemovedBook{book};
}

/// Packages have no folders.
static QStringList filesIn(const QString& folder)
{
    return QDir(folder).entryList(QDir::Files | QDir::Hidden);
}

/// A newer package takes the place of what came by the former one, and of nothing that somebody has put beside it.
/// Where no list tells what came, it is what comes again.
static bool holdsOnlyBook(const QString& folder, const QString& newer)
{
    const QStringList nobodysOwn{"*.dat",     "*.idx",       "*.css",     "*.map",      "*.cmp",
                                 packageList, "desktop.ini", "Thumbs.db", ".directory", ".DS_Store"};
    const QString list = QDir(folder).filePath(packageList);
    const QStringList came = QFile::exists(list) ? QString::fromUtf8(lm::readFile(list)).split(u'\n') : filesIn(newer);
    const auto isOfBook = [&](const QFileInfo& entry) {
        const QString name = entry.fileName();
        return entry.isFile() && (came.contains(name, Qt::CaseInsensitive) || QDir::match(nobodysOwn, name));
    };
    return std::ranges::all_of(
        QDir(folder).entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot), isOfBook);
}

_sBook CLMVolinstall::InstallLMBook(const QString& package)
{
    lm::BookWorkshop workshop(m_booksFolder);
    lm::unpackBook(package, workshop.folder());
    const QString file = lm::findBookFile(workshop.folder(), dodiFile);
    if (file.isEmpty())
        throw lm::FileError(package, QStringLiteral("there is no book in this package"));

    _sBook book;
    try {
        book = ReadBook(file);
    } catch (const std::exception& error) {
        throw lm::FileError(package, QString::fromUtf8(error.what()).remove(workshop.folder() + u'/'));
    }
    LeaveRemoved(book);
    lm::writeFile(QDir(workshop.folder()).filePath(packageList), filesIn(workshop.folder()).join(u'\n').toUtf8());
    const QString free = ChooseFolder(book, QFileInfo(package).completeBaseName());
    const BookPtr record = m_library.FindEdition(book.BOOKID);
    const _sBook present = record && isThere(record->LOCATION) ? *record : FindUnpacked(free);
    refuseAnother(m_factory, present, book, package);
    const std::optional<_sBook> kept = Keep(present, book);
    const bool isReprint = kept && kept->EDITIONID == book.EDITIONID && IsUnpacked(*kept) && IsNews(package, *kept);
    const QString keptFolder = kept ? QFileInfo(kept->LOCATION).path() : QString();
    if (isReprint && !holdsOnlyBook(keptFolder, workshop.folder()) &&
        lm::readFile(file) != lm::readFile(kept->LOCATION))
        throw lm::FileError(package,
                            QStringLiteral("it can't take the place of the book in %1, as other files lie there. "
                                           "Put them in another folder, and try again")
                                .arg(keptFolder));
    if (kept && !(isReprint && holdsOnlyBook(keptFolder, workshop.folder())))
        return Enter(*kept);

    const QString former = QFileInfo(present.LOCATION).path();
    const lm::BookId there = FindUnpacked(former).BOOKID; // 0 in a damaged one
    const bool isInstallers = IsUnpacked(present) && holdsOnlyBook(former, workshop.folder());
    const QString folder = isInstallers && (there == 0 || there == book.BOOKID) ? former : free;
    book.LOCATION = QDir(folder).filePath(QFileInfo(file).fileName());
    workshop.swap(folder);
    try {
        return Enter(book);
    } catch (...) {
        workshop.swap(folder);
        throw;
    }
}

/// The book as it lies in its place now, when the library stays with it. A newer edition takes over, but not from what
/// the reader wrote. Where the file has become another book, or is damaged, there is nothing to stay with.
std::optional<_sBook> CLMVolinstall::Keep(const _sBook& present, const _sBook& book) const
{
    if (!isThere(present.LOCATION))
        return {};
    const bool isOwn = present.CATEGORY == ebcUserBooks;
    try {
        const _sBook there = ReadBook(present.LOCATION);
        const bool isKept = there.BOOKID == present.BOOKID && (isOwn || book.EDITIONID <= there.EDITIONID);
        return isKept ? std::optional(there) : std::nullopt;
    } catch (const std::exception&) {
        return isOwn ? std::optional(present) : std::nullopt;
    }
}

bool CLMVolinstall::IsGone(const QString& location) const
{
    if (!QDir::isAbsolutePath(location))
        return location.isEmpty();
    return !isThere(location) && canBeSeen(location) &&
           (location.startsWith(m_booksFolder + u'/') ? !QDir(m_booksFolder).isEmpty() : canHaveTaken(location));
}

/// Such a folder is the installer's: a newer package of the book takes its place.
bool CLMVolinstall::IsUnpacked(const _sBook& book) const
{
    const QFileInfo file(book.LOCATION);
    return file.fileName().compare(dodiFile, Qt::CaseInsensitive) == 0 && file.dir() != QDir(m_booksFolder) &&
           QFileInfo(file.path()).dir() == QDir(m_booksFolder);
}

/// Packages that lie among the books are read with every scan. What was unpacked since may be a corrected printing.
bool CLMVolinstall::IsNews(const QString& package, const _sBook& unpacked) const
{
    return !package.startsWith(m_booksFolder + u'/') ||
           QFileInfo(package).metadataChangeTime() > QFileInfo(unpacked.LOCATION).metadataChangeTime();
}

/// Without a number when there is none that can be read.
_sBook CLMVolinstall::FindUnpacked(const QString& folder) const
{
    try {
        return ReadBook(lm::findBookFile(folder, dodiFile));
    } catch (const std::exception&) {
        return {};
    }
}

/// One of the package's name that is free, or has the book.
QString CLMVolinstall::ChooseFolder(const _sBook& book, const QString& name) const
{
    // Scans pass over hidden folders.
    const QString first = m_booksFolder + u'/' + (name.startsWith(u'.') ? u'_' + name : name);
    QString folder = first;
    const auto isTaken = [&] {
        return QFile::exists(folder) &&
               !(FindUnpacked(folder).BOOKID == book.BOOKID && holdsOnlyBook(folder, QFileInfo(book.LOCATION).path()));
    };
    for (int number = 2; isTaken(); ++number)
        folder = first + QStringLiteral("-%1").arg(number);
    return folder;
}

_sBook CLMVolinstall::ReadBook(const QString& file) const
{
    const CLMBookPtr opened = m_factory.OpenBook(CLMLibraryLocation(file));
    const auto information = opened->GetInformation();
    if (information->GetBookId() == 0)
        throw lm::FileError(file, QStringLiteral("the book has no number, by which the library could know it"));
    _sBook book;
    book.BOOKID = information->GetBookId();
    book.EDITIONID = information->GetEditionId();
    book.LOCATION = file;
    book.TITLE = QString::fromStdString(information->GetTitle());
    book.TRANSLATION = nameTranslation(m_library, *opened);
    book.CATEGORY = information->GetCategory();
    book.PARENTID = m_library.CategoryFolder(information->GetCategory());
    return book;
}

/// The library knows a book by its number, and calls it as it calls itself.
_sBook CLMVolinstall::Enter(const _sBook& book)
{
    const BookPtr former = FindFormer(book);
    const BookPtr present = former ? former : m_library.FindEdition(book.BOOKID);
    if (!present) {
        _sBook added = book;
        // It stands beside its other editions, wherever the reader has put them.
        const BookPtr other = m_library.FindBook(book.BOOKID);
        if (other && other->CATEGORY == book.CATEGORY)
            added.PARENTID = other->PARENTID;
        // Since it was removed, the reader may have begun another one of its name.
        if (book.CATEGORY == ebcUserBooks && m_library.FindRemovedBook(book.BOOKID) && m_library.FindBook(book.TITLE)) {
            added.TITLE = m_library.FreeTitle(book.TITLE);
            LMUserBook::CSummaryInfo(QFileInfo(book.LOCATION).path()).SetBookName(added.TITLE);
        }
        return Store(added);
    }
    refuseAnother(m_factory, *present, book, book.LOCATION);
    const _sBook read = present->LOCATION == book.LOCATION ? book : Keep(*present, book).value_or(book);
    if (read.LOCATION.isEmpty())
        return *present;

    const auto facts = [](auto& record) {
        return std::tie(record.BOOKID, record.EDITIONID, record.TITLE, record.LOCATION, record.TRANSLATION,
                        record.CATEGORY);
    };
    _sBook entry = *present;
    entry.LOCATION = read.LOCATION;
    if (facts(entry) == facts(read) &&
        (read.LOCATION == present->LOCATION || m_library.FollowFile(entry.PKID, read.LOCATION)))
        return entry;
    if (entry.CATEGORY != read.CATEGORY)
        entry.PARENTID = read.PARENTID;
    facts(entry) = facts(read);
    return Store(entry);
}

/// The record of an earlier edition that is gone, so that this one goes on with it and with its notes. Where its file
/// has become another book, that one isn't there any longer either.
BookPtr CLMVolinstall::FindFormer(const _sBook& book)
{
    if (book.LOCATION.isEmpty())
        return nullptr;
    BookPtr former = m_library.FindBookByLocation(book.LOCATION);
    if (former && former->BOOKID == book.BOOKID)
        return nullptr;
    if (former && !lm::isSameBook(former->BOOKID, book.BOOKID)) {
        former->LOCATION.clear(); // it may have another name now, and is found again by a scan
        m_library.UpdateBook(*former);
        former.reset();
    }
    const BookPtr present = m_library.FindEdition(book.BOOKID);
    if (!former && !present) {
        former = m_library.FindBook(book.BOOKID);
        if (former && !IsGone(former->LOCATION))
            return nullptr;
    }
    if (!former || Follow(*former))
        return nullptr;
    if (!present)
        return former;
    m_library.DeleteBook(former->PKID);
    return nullptr;
}

bool CLMVolinstall::Follow(const _sBook& moved)
{
    for (const QFileInfo& found : lm::withLatestTextsFirst(FindBooks(m_booksFolder, m_factory).books)) {
        const QString file = found.isDir() ? m_factory.FindMainFile(found.filePath()) : found.filePath();
        try {
            if (!endsWith(file, ".lm") && !m_library.FindBookByLocation(file) && ReadBook(file).BOOKID == moved.BOOKID)
                return m_library.FollowFile(moved.PKID, file);
        } catch (const std::exception&) {
            // A damaged book isn't looked for.
        }
    }
    return false;
}

/// Other programs show it; the library only notes where it lies.
_sBook CLMVolinstall::EnterPdf(const QString& file)
{
    if (const BookPtr present = m_library.FindBookByLocation(file))
        return *present;
    lm::checkPdfFile(file);
    for (const BookPtr& book : m_library.FindBooksByCategory(ebcPdfBooks)) {
        if (QFileInfo(book->LOCATION).fileName() == QFileInfo(file).fileName() && IsGone(book->LOCATION)) {
            book->LOCATION = file;
            return Store(*book);
        }
    }
    return Store({0,
                  m_library.CreateBookId(ebcPdfBooks),
                  0,
                  QFileInfo(file).completeBaseName(),
                  file,
                  {},
                  m_library.CategoryFolder(ebcPdfBooks),
                  ebcPdfBooks});
}

_sBook CLMVolinstall::Store(_sBook record)
{
    const bool isNew = record.PKID == 0;
    QString reason = m_library.GetProblem();
    const QObject listener; // of this thread only
    QObject::connect(&m_library, &CLibrary::failed, &listener, [&reason](const QString& why) {
        if (reason.isEmpty())
            reason = why;
    });
    if (isNew && record.BOOKID)
        record.PKID = m_library.AddBook(record);
    if (isNew ? record.PKID != 0 : m_library.UpdateBook(record))
        return record;
    throw std::runtime_error(reason.isEmpty() ? "The library can't be changed now." : reason.toStdString());
}

Installed CLMVolinstall::InstallVolumeIni(const QString& path)
{
    const CLMVolumeIniReader reader(path);
    if (!reader.Section(1))
        throw lm::FileError(path, QStringLiteral("this file lists no books"));

    Installed all;
    const int count = reader.TotalCount() > 0 ? reader.TotalCount() : mostVolumes;
    for (int number = 1; number <= count; ++number) {
        std::optional<CVolumeSectionInfo> book = reader.Section(number);
        if (!book)
            break;
        if (book->BOOKID == 0) {
            all.problems += QStringLiteral("%1: the book has no number").arg(book->TITLE);
            continue;
        }
        const BookPtr present = m_library.FindEdition(book->BOOKID);
        if (present && isThere(present->LOCATION)) {
            all.books.push_back(*present);
            continue;
        }
        book->LOCATION = ResolveFullPath(QFileInfo(path).path(), book->Path);
        if (book->LOCATION.isEmpty())
            all.problems += QStringLiteral("%1: the book's folder is missing").arg(book->TITLE);
        ResolveCategory(*book);
        all.books.push_back(Enter(*book));
    }
    AddHomePage();
    return all;
}

/// Such books lie in folders named after their types, which may be the folders of the categories.
void CLMVolinstall::ResolveCategory(CVolumeSectionInfo& book)
{
    book.PARENTID = m_library.CategoryFolder(book.Type);

    static const std::pair<const char*, _EBookCategory> types[] = {{"Bibles", ebcBibles},
                                                                   {"Bible", ebcBibles},
                                                                   {"Commentaries", ebcCommentaries},
                                                                   {"Commentary", ebcCommentaries},
                                                                   {"Devotionals", ebcDevotionals},
                                                                   {"Devotional", ebcDevotionals},
                                                                   {"Dictionaries", ebcDictionaries}};
    static const std::pair<const char*, _EBookCategory> syncTypes[] = {
        {"verse", ebcCommentaries}, {"word", ebcDictionaries}, {"date", ebcDevotionals}};
    const auto find = [](const auto& table, const QString& name) {
        const auto entry = std::find_if(std::begin(table), std::end(table), [&name](const auto& entry) {
            return name.compare(QLatin1String(entry.first), Qt::CaseInsensitive) == 0;
        });
        return entry == std::end(table) ? ebcOtherBooks : entry->second;
    };
    const _EBookCategory category = find(types, book.Type);
    book.CATEGORY = category == ebcOtherBooks ? find(syncTypes, book.SyncType) : category;
}

void CLMVolinstall::AddHomePage()
{
    m_library.AddBook(
        {0, homePageId, 0, "Lanternist Homepage", homePage, "", m_library.CategoryFolder(ebcWebPages), ebcWebPages});
}

} // namespace LMVolinstall
