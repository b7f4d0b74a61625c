/*
 * Keeps opened books so that all callers share one object for each file, and notices when files
 * are replaced or moved. A request by number goes through the path finder to a path, and books are
 * kept by that path. With each book stands the state of its file at opening, against which later
 * checks compare the disk. The mutex guards the list alone: files are read and books opened
 * outside it, so entries are looked up again after each gap.
 */
#include "books/BookCache.h"

#include "base/Drive.h"
#include "books/DefaultBooks.h"
#include "books/user/UserBook.h"
#include "library/Editions.h"
#include "locations/BookLookup.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>

namespace
{

// Tells one state of a file from another by size and time; empty means that there is no file. A
// file of 1000 bytes with time 5000 gives "1000 5000". If it is a .dat with one list of 20 bytes
// and time 6000, it gives "1000 11020". As a sum, it doesn't depend on the order of the lists.
std::string printingOf(const std::string& path)
{
    const QFileInfo file(QString::fromStdString(path));
    if (!file.exists())
        return {};
    qint64 time = file.lastModified().toMSecsSinceEpoch();
    // The sections and verses of a DODI book stand in lists beside its text, which may be copied later than this.
    if (file.suffix().compare(u"dat", Qt::CaseInsensitive) == 0)
        for (const QFileInfo& list : file.dir().entryInfoList({QStringLiteral("*.idx")}, QDir::Files))
            time += list.lastModified().toMSecsSinceEpoch() + list.size();
    return std::to_string(file.size()) + ' ' + std::to_string(time);
}

// GetPrinting() gives no printing for these while they are open, FindReplaced() passes them over,
// and Forget() keeps them unless their file now belongs to another number.
bool isWrittenByUser(const CLMBook& book)
{
    const _EBookCategory category = book.GetInformation()->GetCategory();
    return category == ebcUserBooks || category == ebcParallelBooks;
}

} // namespace

// The path finder refers to the library, which must therefore outlive the cache.
CLMBookCache::CLMBookCache(const CLMBookFactory& factory, LMLibrary::CLibrary& library)
    : CLMBookCache(factory, [&library](lm::BookId id) {
        const LMLibrary::BookPtr book = library.FindBook(id);
        return book ? book->LOCATION.toStdString() : std::string();
    })
{
    m_library = &library;
}

CLMBookCache::CLMBookCache(const CLMBookFactory& factory, FindPath findPath)
    : m_factory(factory)
    , m_findPath(std::move(findPath))
{
}

template <class Test>
CLMBookPtr CLMBookCache::Find(Test test) const
{
    // The test runs under the lock, so it must not call anything that takes the lock again. The
    // caller gets a share in the book, which stays alive even if its entry is erased.
    const std::lock_guard lock(m_mutex);
    const auto found = std::find_if(m_books.begin(), m_books.end(), test);
    return found == m_books.end() ? nullptr : found->book;
}

/// A book may be a folder.
std::string CLMBookCache::FindFile(std::string path) const
{
    if (m_factory.HasKind(QString::fromStdString(path)))
        return path;
    const QString file = m_factory.FindMainFile(QString::fromStdString(path));
    // When no main file is found the path goes back unchanged, and the attempt to open it will
    // tell the reason.
    return file.isEmpty() ? path : file.toStdString();
}

CLMBookPtr CLMBookCache::GetBook(lm::BookId id, std::string* reason)
{
    if (id == 0)
        return nullptr;
    if (auto book = Find([id](const Entry& entry) { return entry.id == id; }))
        return book;
    CLMBookPtr book = OpenBook(CLMLibraryLocation(id), reason);
    if (!book || lm::isSameBook(book->GetInformation()->GetBookId(), id))
        return book;
    // The book that was opened stays in the cache under its own number; it is only not handed out
    // for this one.
    if (reason)
        *reason = "Its file holds another book now: " + book->GetInformation()->GetTitle();
    return nullptr;
}

CLMBookPtr CLMBookCache::OpenBook(const CLMLibraryLocation& location, std::string* reason)
{
    std::string path = location.BookPath().empty() ? m_findPath(location.BookId()) : location.BookPath();
    // The library knows no place for this number. That is no failure to report, so the reason
    // stays as it was.
    if (path.empty())
        return nullptr;
    path = FindFile(std::move(path));
    const auto hasPath = [&path](const Entry& entry) { return entry.path == path; };
    if (auto book = Find(hasPath))
        return book;

    // Taken before opening: if the file is replaced meanwhile, the older state is on record and
    // the next comparison shows the difference.
    const std::string printing = printingOf(path);
    const std::uint64_t disk = lm::diskOf(path.c_str());
    CLMBookPtr book;
    try {
        // Outside the lock: unpacking a book takes a while, and books may ask for other books.
        book = m_factory.OpenBook(CLMLibraryLocation(path));
        // The number is known only once the book is open. This takes the lock itself and throws,
        // so it belongs here, outside the lock and inside the try.
        RefuseCopy(*book->GetInformation(), path);
    } catch (const std::exception& error) {
        qWarning("%s", error.what());
        if (reason)
            *reason = WithTitle(error.what(), path);
        return nullptr;
    }

    const auto information = book->GetInformation();
    {
        const std::lock_guard lock(m_mutex);
        // Another thread may have opened the same book meanwhile; all share the first.
        const auto first = std::find_if(m_books.begin(), m_books.end(), hasPath);
        if (first != m_books.end())
            return first->book;
        // Other books may have several entries with one number, from different paths; a search by
        // number then takes the first.
        if (isWrittenByUser(*book)) // nobody uses the copy any longer
            std::erase_if(m_books, [&](const Entry& entry) { return entry.id == information->GetBookId(); });
        m_books.push_back({information->GetBookId(), path, printing, disk, information->GetAbbreviation(), book});
    }
    // Told after the lock is released, so that the listener may ask the cache, and only for the
    // thread whose book was entered.
    m_opened(information->GetBookId(), path);
    return book;
}

/// Readers know a book by its title, not by its file.
std::string CLMBookCache::WithTitle(const std::string& reason, const std::string& path) const
{
    // Only a reason that begins with the book's folder gets the title in front: "/books/a.dat is
    // damaged" becomes "Psalms, /books/a.dat is damaged". Those from RefuseCopy() name the title
    // already and stay as they are.
    const LMLibrary::BookPtr book = m_library ? m_library->FindBookByLocation(QString::fromStdString(path)) : nullptr;
    return book && reason.starts_with(QFileInfo(book->LOCATION).path().toStdString())
               ? book->TITLE.toStdString() + ", " + reason
               : reason;
}

/// Pages, links and searches know a book by its number alone, so two copies of what the reader wrote would be mixed,
/// and so would the contents of one printing and the texts of another.
void CLMBookCache::RefuseCopy(const CLMBookInformation& book, const std::string& path) const
{
    // Compares files rather than texts, so another spelling of the same path is no copy. A place
    // whose file is gone doesn't count either.
    const auto isAnother = [&path](const std::string& place) {
        const QFileInfo present(QString::fromStdString(place));
        return !place.empty() && present.exists() && present != QFileInfo(QString::fromStdString(path));
    };
    const std::string place = m_findPath(book.GetBookId());
    if (book.GetCategory() != ebcUserBooks) {
        // Other editions have numbers of their own. A package has another size than the book in it, but the same title.
        const QFileInfo present(QString::fromStdString(place));
        const QFileInfo opened(QString::fromStdString(path));
        const LMLibrary::BookPtr record = m_library ? m_library->FindEdition(book.GetBookId()) : nullptr;
        const bool isInLibrary = !m_library || record;
        // With the same suffix the size decides: 5000 bytes against 5200 is another printing,
        // while an equal size passes as the same one. With different suffixes only the titles can
        // be compared, and without a record the book passes.
        const bool differs = present.suffix() == opened.suffix()
                                 ? present.size() != opened.size()
                                 : record && record->TITLE.toStdString() != book.GetTitle();
        if (isInLibrary && book.GetCategory() != ebcParallelBooks && isAnother(place) && differs)
            throw std::runtime_error("Another printing of \"" + book.GetTitle() +
                                     "\", or another book with its number, is in your library: " + place +
                                     ". To read this one, put it in the place of that one.");
        return;
    }
    if (isAnother(place))
        throw std::runtime_error(
            "Another copy of \"" + book.GetTitle() + "\" is in your library: " + place +
            ". To have both, choose \"Import Books\" under \"Library\", and the folder of this one.");
    const std::lock_guard lock(m_mutex);
    // A count above 1 means that somebody besides the cache holds the book. A copy held by the
    // cache alone is no obstacle, and OpenBook() drops its entry.
    for (const Entry& entry : m_books)
        if (entry.id == book.GetBookId() && entry.book.use_count() > 1 && isAnother(entry.path))
            throw std::runtime_error("Another copy of \"" + book.GetTitle() + "\" is open: " + entry.path +
                                     ". Close its windows first.");
}

std::vector<lm::BookId> CLMBookCache::GetOpenBooks() const
{
    const std::lock_guard lock(m_mutex);
    std::vector<lm::BookId> ids;
    std::ranges::transform(m_books, std::back_inserter(ids), &Entry::id);
    return ids;
}

std::string CLMBookCache::GetPrinting(lm::BookId id) const
{
    {
        const std::lock_guard lock(m_mutex);
        const auto found = std::ranges::find(m_books, id, &Entry::id);
        // An open book answers with the printing it was opened from, even if the file has changed
        // since, because that is what its readers see.
        if (found != m_books.end())
            return isWrittenByUser(*found->book) ? std::string() : found->printing;
    }
    return printingOf(FindFile(m_findPath(id)));
}

bool CLMBookCache::IsReplaced(lm::BookId id) const
{
    const std::string path = FindFile(m_findPath(id));
    const std::string printing = printingOf(path);
    const std::uint64_t disk = lm::diskOf(path.c_str());
    const std::lock_guard lock(m_mutex);
    // An entry matters if it has this number or this path, and it must then agree in everything.
    // So another book at the same path counts as replaced, and so does a changed abbreviation. If
    // no entry matters, the answer is false.
    return std::ranges::any_of(m_books, [&](const Entry& entry) {
        const bool isThere = entry.id == id && entry.path == path && entry.printing == printing && entry.disk == disk &&
                             entry.abbreviation == lm::BookLookup::current().translation(id, entry.abbreviation);
        return (entry.id == id || entry.path == path) && !isThere;
    });
}

// A changed file is reported only when two calls in a row find it in the same state, as it may
// still be being copied. Opened as A, the first call finds B and notes it; the second finds B
// again, tries to open it and reports it; the third passes over it, since it was tried. If C comes
// later, this starts anew.
std::vector<lm::BookId> CLMBookCache::FindReplaced()
{
    std::vector<Entry> open;
    {
        const std::lock_guard lock(m_mutex);
        std::ranges::copy_if(m_books, std::back_inserter(open),
                             [](const Entry& entry) { return !isWrittenByUser(*entry.book); });
    }
    std::vector<lm::BookId> replaced;
    for (const Entry& former : open) {
        if (m_findPath(former.id).empty()) // nobody could open it anew by its number
            continue;
        std::string path = former.path;
        std::string present = printingOf(path);
        if (present.empty()) { // the library may have it from elsewhere now
            path = FindFile(m_findPath(former.id));
            present = printingOf(path);
        }
        const bool isSettled = present == former.present;
        // The same printing on another disk is still a change.
        const bool isSame = present == former.printing && lm::diskOf(path.c_str()) == former.disk;
        if (present.empty() || isSame || (isSettled && former.isTried))
            continue;
        {
            const std::lock_guard lock(m_mutex);
            // The list may have changed since it was copied, so the entry is found by its book,
            // which is unique where numbers may not be.
            const auto entry = std::ranges::find(m_books, former.book, &Entry::book);
            if (entry != m_books.end())
                std::tie(entry->present, entry->isTried) = std::tie(present, isSettled);
        }
        try {
            // Opened only to see whether it can be read, and let go at once. The former book stays
            // in the cache.
            if (isSettled && m_factory.OpenBook(CLMLibraryLocation(path)))
                replaced.push_back(former.id);
        } catch (const std::exception& error) {
            qWarning("%s", error.what());
        }
    }
    return replaced;
}

// Lets an open user's book go on with its file after that was moved or renamed. Other kinds of
// books are left alone.
void CLMBookCache::FollowFile(lm::BookId id)
{
    const std::string path = FindFile(m_findPath(id));
    const auto isThere = [](const std::string& file) { return QFile::exists(QString::fromStdString(file)); };
    std::shared_ptr<CLMUserBook> book;
    std::string former;
    {
        const std::lock_guard lock(m_mutex);
        const auto entry = std::ranges::find(m_books, id, &Entry::id);
        if (entry == m_books.end())
            return;
        book = std::dynamic_pointer_cast<CLMUserBook>(entry->book);
        former = entry->path;
    }
    // Outside the lock: another thread may be writing in it, and ask for other books.
    if (!book || !isThere(path) || (isThere(former) && book->HasFile()))
        return;
    {
        const std::lock_guard lock(m_mutex);
        const auto entry = std::ranges::find(m_books, book, &Entry::book);
        if (entry != m_books.end())
            entry->path = path;
    }
    book->FollowFile(QString::fromStdString(path));
}

// Makes the next request open the file anew. Those who still hold the former book keep it.
void CLMBookCache::Forget(lm::BookId id)
{
    const std::string path = FindFile(m_findPath(id));
    const std::lock_guard lock(m_mutex);
    std::erase_if(m_books, [&](const Entry& entry) {
        const bool isFormer = entry.path == path && entry.id != id; // its file has another name or is gone
        return isFormer || (entry.id == id && !isWrittenByUser(*entry.book));
    });
}

// Goes through GetBook(), so a default book that is already open is shared.
CLMBookPtr CLMBookCache::OpenDefault(LMLibrary::BookPtr (*find)(LMLibrary::CLibrary&))
{
    const LMLibrary::BookPtr book = m_library ? find(*m_library) : nullptr;
    return book ? GetBook(book->BOOKID) : nullptr;
}

CLMBookPtr CLMBookCache::GetDefaultBible()
{
    return OpenDefault(FindDefaultBible);
}

CLMBookPtr CLMBookCache::GetDefaultTopicalBook()
{
    return OpenDefault(FindDefaultTopicalBook);
}

CLMBookPtr CLMBookCache::GetDefaultDictionary()
{
    return OpenDefault(FindDefaultDictionary);
}

// Looks among the open books only and opens none.
CLMBookPtr CLMBookCache::FindByAbbreviation(const std::string& abbreviation) const
{
    return Find([&](const Entry& entry) { return entry.abbreviation == abbreviation; });
}
