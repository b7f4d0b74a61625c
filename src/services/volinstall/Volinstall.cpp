#include "volinstall/Volinstall.h"

#include "base/BookPath.h"
#include "base/SafeFile.h"
#include "library/BookPackage.h"
#include "volinstall/BookWorkshop.h"

#include <QFileInfo>

using namespace LMLibrary;

namespace LMVolinstall
{

namespace
{

/// The books of packages and volume ini files are folders with this file.
const QString dodiFile = QStringLiteral("book.dat");

constexpr lm::BookId homePageId(static_cast<std::int32_t>(0xFF00FF03));
constexpr const char* homePage = "https://lanternist.example/";

/// Volume ini files that don't tell how many books they list may have this many.
constexpr int mostVolumes = 1024;

/// Somebody may name his home folder.
constexpr int deepest = 4;

bool endsWith(const QString& path, const char* ending)
{
    return path.endsWith(QLatin1String(ending), Qt::CaseInsensitive);
}

/// An address on the web always is.
bool isThere(const QString& location)
{
    return location.contains("://") || QFile::exists(location);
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

void findBooks(const QDir& dir, const CLMBookFactory& factory, int depth, QFileInfoList& found)
{
    for (const QString& pattern : factory.GetNamePatterns().filter(QStringLiteral("*")))
        found += dir.entryInfoList({pattern}, QDir::Files);
    // Hidden ones aren't listed.
    for (const QFileInfo& entry : dir.entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        if (!factory.FindMainFile(entry.filePath()).isEmpty())
            found += entry;
        else if (depth > 0 && !entry.isSymLink())
            findBooks(entry.filePath(), factory, depth - 1, found);
    }
}

} // namespace

QFileInfoList FindBooks(const QString& folder, const CLMBookFactory& factory)
{
    QFileInfoList found;
    findBooks(folder, factory, deepest, found);
    return found;
}

void Installed::append(const Installed& other)
{
    books.insert(books.end(), other.books.begin(), other.books.end());
    problems += other.problems;
    known += other.known;
}

CLMVolinstall::CLMVolinstall(CLibrary& library, const CLMBookFactory& factory, QString booksFolder)
    : m_library(library)
    , m_factory(factory)
    , m_booksFolder(std::move(booksFolder))
{
    if (const QString book = lm::BookWorkshop::clearAway(m_booksFolder); !book.isEmpty())
        InstallBook(book);
}

Installed CLMVolinstall::InstallBook(const QString& path, ILMProgressHandler* progress)
{
    const QString full = QDir::cleanPath(QFileInfo(path).absoluteFilePath());
    try {
        if (!QFile::exists(full))
            throw lm::FileError(path, QStringLiteral("there is no such file"));
        if (endsWith(full, ".ini"))
            return InstallVolumeIni(full);
        const QString file = QFileInfo(full).isDir() ? m_factory.FindMainFile(full) : full;
        if (file.isEmpty())
            return InstallFolder(full, progress);
        const _sBook book = InstallFile(file);
        const QString& place = book.LOCATION;
        const bool isElsewhere = endsWith(file, ".lm") ? !place.startsWith(m_booksFolder + u'/') : place != file;
        return {{book}, {}, isElsewhere ? QStringList(place) : QStringList()};
    } catch (const std::exception& error) {
        return {{}, {QString::fromUtf8(error.what())}};
    }
}

/// Somebody meant the books in it, or took it for one.
Installed CLMVolinstall::InstallFolder(const QString& folder, ILMProgressHandler* progress)
{
    Installed all;
    const QFileInfoList books = FindBooks(folder, m_factory);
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
    if (!m_factory.HasKind(file))
        throw lm::FileError(file, QStringLiteral("this is no book"));
    return Enter(ReadBook(file));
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
    const QString folder = ChooseFolder(book, QFileInfo(package).completeBaseName());
    if (folder.isEmpty())
        return *m_library.FindEdition(book.BOOKID);

    book.LOCATION = QDir(folder).filePath(QFileInfo(file).fileName());
    workshop.swap(folder);
    try {
        return Enter(book);
    } catch (...) {
        workshop.swap(folder);
        throw;
    }
}

/// Whether the library stays with the book that it has. A newer edition takes over, but not from what the reader wrote.
bool CLMVolinstall::Keeps(const _sBook& present, const _sBook& book)
{
    return isThere(present.LOCATION) && (present.CATEGORY == ebcUserBooks || book.EDITIONID <= present.EDITIONID);
}

/// The folder for an unpacked book: the one it has already, or a new one of the package's name. Empty when the library
/// keeps the book that it has in another form or place.
QString CLMVolinstall::ChooseFolder(const _sBook& book, const QString& name) const
{
    const BookPtr present = m_library.FindEdition(book.BOOKID);
    if (present && isThere(present->LOCATION)) {
        const QFileInfo file(present->LOCATION);
        const bool unpacked = file.fileName().compare(dodiFile, Qt::CaseInsensitive) == 0 &&
                              file.dir() != QDir(m_booksFolder) && QFileInfo(file.path()).dir() == QDir(m_booksFolder);
        if (unpacked)
            return file.path();
        if (Keeps(*present, book))
            return {};
    }

    const auto holdsTheBook = [&](const QString& folder) {
        try {
            return ReadBook(lm::findBookFile(folder, dodiFile)).BOOKID == book.BOOKID;
        } catch (const std::exception&) {
            return false;
        }
    };
    // Scans pass over hidden folders.
    const QString first = m_booksFolder + u'/' + (name.startsWith(u'.') ? u'_' + name : name);
    QString folder = first;
    for (int number = 2; QFile::exists(folder) && !holdsTheBook(folder); ++number)
        folder = first + QStringLiteral("-%1").arg(number);
    return folder;
}

_sBook CLMVolinstall::ReadBook(const QString& file) const
{
    const auto information = m_factory.OpenBook(CLMLibraryLocation(file))->GetInformation();
    if (information->GetBookId() == 0)
        throw lm::FileError(file, QStringLiteral("the book has no number, by which the library could know it"));
    _sBook book;
    book.BOOKID = information->GetBookId();
    book.EDITIONID = information->GetEditionId();
    book.LOCATION = file;
    book.TITLE = QString::fromStdString(information->GetTitle());
    book.TRANSLATION = QString::fromStdString(information->GetAbbreviation());
    book.CATEGORY = information->GetCategory();
    book.PARENTID = m_library.CategoryFolder(information->GetCategory());
    return book;
}

/// The library knows a book by its number, but what lies in a file is one book only, also when it has become another.
_sBook CLMVolinstall::Enter(const _sBook& book)
{
    BookPtr present = m_library.FindEdition(book.BOOKID);
    const BookPtr former = book.LOCATION.isEmpty() ? nullptr : m_library.FindBookByLocation(book.LOCATION);
    if (former && former->BOOKID != book.BOOKID) {
        if (present)
            m_library.DeleteBook(former->PKID);
        else
            present = former;
    }
    const bool isSame = present && present->LOCATION == book.LOCATION;
    const bool isKept =
        isSame ? present->BOOKID == book.BOOKID && present->EDITIONID == book.EDITIONID
               : present && (Keeps(*present, book) || book.LOCATION.isEmpty());
    if (isKept)
        return *present;

    _sBook entry = present ? *present : book;
    entry.LOCATION = book.LOCATION;
    if (entry.BOOKID != book.BOOKID || entry.EDITIONID != book.EDITIONID) {
        entry.BOOKID = book.BOOKID;
        entry.EDITIONID = book.EDITIONID;
        entry.TITLE = book.TITLE;
        entry.TRANSLATION = book.TRANSLATION;
    }
    if (entry.CATEGORY != book.CATEGORY) {
        entry.CATEGORY = book.CATEGORY;
        entry.PARENTID = book.PARENTID;
    }
    const bool done = present ? m_library.UpdateBook(entry) : (entry.PKID = m_library.AddBook(entry)) != 0;
    if (!done)
        throw std::runtime_error("The library can't be changed now. Another program may be using it.");
    return entry;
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
