/*
 * Answers questions about books from the library's records and, where those don't suffice, from
 * the books themselves through the cache. Names of Bible books pass through three stores: a moment
 * of one second, the contents remembered for each printing, and the library; if all fail, the
 * Bible is opened. One mutex guards the first two and is released while library or books are
 * asked. Verse counts come from a Bible that is there, or else from what the library has kept.
 */
#include "app/Bookshelf.h"

#include "books/DefaultBooks.h"
#include "books/Subjects.h"
#include "locations/BookLocation.h"
#include "volinstall/TranslationName.h"

#include <QFileInfo>

namespace lm
{

Bookshelf::Bookshelf(LMLibrary::CLibrary& library, const CLMBookFactory& factory, CLMBookCache& books)
    : m_library(library)
    , m_factory(factory)
    , m_books(books)
{
    // With a direct connection this runs in the thread that changes the library, before the signal
    // returns, hence the lock. The mutex isn't recursive, so nothing that may change the library
    // can be called while holding it. m_listener is declared last and so destroyed first, which
    // ends the connection before the mutex goes.
    const auto forget = [this] {
        const std::lock_guard lock(m_mutex);
        m_moment = {};
    };
    QObject::connect(&library, &LMLibrary::CLibrary::changed, &m_listener, forget, Qt::DirectConnection);
}

Bookshelf::Moment& Bookshelf::moment() const
{
    const auto now = std::chrono::steady_clock::now();
    // The second counts from the first question, not from the latest: what was stored at 0.0 and
    // asked for at 0.9 is dropped soon after 1.0. An emptied moment has its end at the clock's
    // epoch and so counts as over.
    if (now > m_moment.end)
        m_moment = {.end = now + std::chrono::seconds(1)};
    return m_moment;
}

BookId Bookshelf::defaultBible() const
{
    const LMLibrary::BookPtr bible = FindDefaultBible(m_library);
    return bible ? bible->BOOKID : BookId();
}

CLMBookPtr Bookshelf::findBook(const CLMBookLocation& place) const
{
    for (const LMLibrary::BookPtr& entry : m_library.GetBooks()) {
        // Entries of a kind the factory can't make are skipped before the cache is asked to open
        // them. The rest are opened in the library's order until one can show the place.
        if (!m_factory.HasKind(entry->LOCATION))
            continue;
        const CLMBookPtr book = m_books.OpenBook(CLMLibraryLocation(entry->LOCATION));
        if (book && book->CanDisplay(place))
            return book;
    }
    return nullptr;
}

QString Bookshelf::folder(BookId book) const
{
    const LMLibrary::BookPtr entry = m_library.FindBook(book);
    return entry ? QFileInfo(entry->LOCATION).path() : QString();
}

std::optional<std::string> Bookshelf::anchor(BookId book, std::int32_t section) const
{
    const CLMBookPtr opened = m_books.GetBook(book);
    const auto structure = opened ? opened->GetStructure() : nullptr;
    return structure ? std::optional(structure->GetAnchor(section)) : std::nullopt;
}

std::shared_ptr<CLMBookReference> Bookshelf::reference(BookId book, std::int32_t section) const
{
    const CLMBookPtr opened = m_books.GetBook(book);
    const auto structure = opened ? opened->GetStructure() : nullptr;
    return structure ? structure->GetReference(section) : nullptr;
}

BookId Bookshelf::present(BookId book) const
{
    // An id that the library doesn't know comes back unchanged, not as 0.
    const LMLibrary::BookPtr record = m_library.FindBook(book);
    return record ? BookId(record->BOOKID) : book;
}

std::string Bookshelf::translation(BookId bible, const std::string& abbreviation) const
{
    const LMLibrary::BookPtr record = m_library.FindEdition(bible);
    const std::string name = record ? record->TRANSLATION.toStdString() : std::string();
    // The library's name for the edition is used if it counts as named after the abbreviation;
    // otherwise the abbreviation stays as it came.
    return LMVolinstall::isNamedAfter(name, abbreviation) ? name : abbreviation;
}

std::optional<std::int32_t> Bookshelf::section(BookId book, std::int32_t key, const std::string& subject) const
{
    const CLMBookPtr opened = m_books.GetBook(book);
    // Without the book there is nothing to look the subject up in, so the key is handed back
    // unchecked.
    return opened ? findSubject(*opened->GetStructure(), subject, key) : key;
}

LMLibrary::BookPtr Bookshelf::findBible(const std::string& translation) const
{
    const LMLibrary::BookPtr record = m_library.FindBookByTrans(QString::fromStdString(translation));
    // A book of another category with this translation counts as not found.
    return record && record->CATEGORY == ebcBibles ? record : nullptr;
}

std::vector<BookLookup::BookName> Bookshelf::bookNames(const std::string& translation) const
{
    {
        const std::lock_guard lock(m_mutex);
        const auto& known = moment().names;
        if (const auto found = known.find(translation); found != known.end())
            return found->second;
    }
    std::vector<BookName> names = findBookNames(translation); // outside the lock: it asks the books
    const std::lock_guard lock(m_mutex);
    // The moment is fetched again, since the one looked at above may have ended while the books
    // were asked. If another thread has stored the same translation meanwhile, this replaces it.
    return moment().names[translation] = std::move(names);
}

/// Read once for each printing. Opened for this only, Bibles don't stay in memory.
std::vector<BookLookup::BookName> Bookshelf::findBookNames(const std::string& translation) const
{
    const LMLibrary::BookPtr record = findBible(translation);
    // An empty printing is taken as a Bible that isn't there to be read. Otherwise the printing is
    // part of the key: names remembered for another printing of the same id are not used.
    const std::string printing = record ? m_books.GetPrinting(record->BOOKID) : std::string();
    if (printing.empty())
        return {};
    {
        const std::lock_guard lock(m_mutex);
        const auto known = m_contents.find(record->BOOKID);
        if (known != m_contents.end() && known->second.printing == printing)
            return known->second.names;
    }
    // Names that the library has kept for this printing spare opening the Bible.
    std::vector<BookName> names = m_library.GetBookNames(record->BOOKID, printing);
    if (names.empty()) {
        try {
            const CLMBookPtr bible = m_factory.OpenBook(CLMLibraryLocation(record->LOCATION));
            const auto structure = bible->GetStructure();
            // The number of the Bible book in which the section's range starts; 0 is treated as no
            // book.
            const auto bookOf = [&](const CLMBookStructure::Child& child) {
                return structure->GetReference(child.key)->GetRange().start.b;
            };
            for (const CLMBookStructure::Child& child : structure->GetChildKeys(0)) {
                // A testament that starts with book 1 and has books 1 to 39 below it has 38
                // others, and 76 > 39 makes it a group. A book 1 with 50 chapters of its own has
                // none, and 0 > 50 is false, so it is named. A child with nothing below it isn't a
                // group either.
                const std::uint32_t book = bookOf(child);
                const auto below = structure->GetChildKeys(child.key);
                const auto isOther = [book](std::uint32_t its) { return its && its != book; };
                // Testaments begin with a book, too, but most of what is below them is of others.
                const bool isGroup = std::ranges::count_if(below, isOther, bookOf) * 2 > std::ssize(below);
                if (book && !isGroup && !child.title.isEmpty())
                    names.push_back({book, child.title});
            }
            m_library.SetBookNames(record->BOOKID, printing, names);
        } catch (const std::exception& error) {
            // Returning here leaves m_contents alone, so the Bible is tried again once the present
            // moment is over.
            qWarning("%s", error.what());
            return {};
        }
    }
    // An empty list is remembered, too, so a Bible without usable titles isn't opened again for
    // the same printing.
    const std::lock_guard lock(m_mutex);
    m_contents[record->BOOKID] = {printing, names};
    return names;
}

LMLibrary::BookPtr Bookshelf::findByVerses(const std::string& translation) const
{
    // A translation with a counting book of its own depends on that one alone: if it isn't there,
    // no other Bible is tried. For the rest, the first Bible with this translation, in any case of
    // letters, and a printing is taken.
    if (const std::optional<BookId> one = findCountingBook(translation))
        return m_books.GetPrinting(*one).empty() ? nullptr : m_library.FindEdition(*one);
    const QString name = QString::fromStdString(translation);
    for (const LMLibrary::BookPtr& record : m_library.FindBooksByCategory(ebcBibles))
        if (record->TRANSLATION.compare(name, Qt::CaseInsensitive) == 0 && !m_books.GetPrinting(record->BOOKID).empty())
            return record;
    return nullptr;
}

std::vector<BCV> Bookshelf::lastVerses(const std::string& translation) const
{
    const LMLibrary::BookPtr record = findByVerses(translation);
    const CLMBookPtr book = record ? m_books.GetBook(BookId(record->BOOKID)) : nullptr;
    const auto structure = book ? book->GetStructure() : nullptr;
    // A book that can't be opened, or has no sections, is no source for counts, so the library's
    // kept text is read instead.
    if (!structure || structure->GetChildKeys(0).empty())
        return readLastVerses(m_library.GetLastVerses(translation));
    std::vector<BCV> ends = findLastVerses(*structure);
    learn(translation, ends);
    return ends;
}

void Bookshelf::learn(const std::string& translation, const std::vector<BCV>& lastVerses) const
{
    LMVolinstall::keepCounting(m_library, translation, lastVerses);
}

std::string Bookshelf::printing(const std::string& translation) const
{
    const LMLibrary::BookPtr record = findByVerses(translation);
    // Without a Bible, the kept text itself stands for the printing. It is the text that
    // lastVerses falls back on, so a change in those counts shows as another printing.
    return record ? m_books.GetPrinting(record->BOOKID) : m_library.GetLastVerses(translation);
}

std::vector<std::string> Bookshelf::translations() const
{
    {
        const std::lock_guard lock(m_mutex);
        // An unset optional means that nobody has asked in this moment; an empty list is an answer
        // and is returned as such.
        if (const auto& known = moment().translations)
            return *known;
    }
    std::vector<std::string> found = findTranslations();
    const std::lock_guard lock(m_mutex);
    return *(moment().translations = std::move(found));
}

std::vector<std::string> Bookshelf::findTranslations() const
{
    std::vector<LMLibrary::BookPtr> bibles = m_library.FindBooksByCategory(ebcBibles);
    // Open Bibles come first, and both groups keep the library's order: of A, B and C with C open,
    // the result is C, A, B.
    std::ranges::stable_partition(bibles, [opened = m_books.GetOpenBooks()](const LMLibrary::BookPtr& bible) {
        return std::ranges::find(opened, bible->BOOKID) != opened.end();
    });
    std::vector<std::string> translations;
    for (const LMLibrary::BookPtr& bible : bibles)
        if (!bible->TRANSLATION.isEmpty())
            translations.push_back(bible->TRANSLATION.toStdString());
    return translations;
}

std::string Bookshelf::defaultTranslation() const
{
    // The book itself may be missing, on a disk that isn't there today. Passages are typed all the same.
    const LMLibrary::BookPtr bible = FindDefaultBible(m_library);
    return bible && !bible->TRANSLATION.isEmpty() ? bible->TRANSLATION.toStdString() : "KJV";
}

} // namespace lm
