#pragma once

#include "books/BookFactory.h"

#include <mutex>

namespace LMLibrary
{
class CLibrary;
struct _sBook;
} // namespace LMLibrary

/// The opened books of the program. All windows, pages and searches share one object for a book; it stays open until
/// the program ends, or its file is replaced. Any thread may ask.
class CLMBookCache
{
public:
    /// Tells where the file of a book lies; empty for a book that the library lacks. Any thread may call it.
    using FindPath = std::function<std::string(lm::BookId)>;

    CLMBookCache(const CLMBookFactory& factory, LMLibrary::CLibrary& library);
    /// Opens books that no library lists. There are no default ones then.
    CLMBookCache(const CLMBookFactory& factory, FindPath findPath);

    /// The book of that id or path, opened when it isn't yet; null when it can't be. `reason` then takes a sentence
    /// for the user, unless the library simply has no such book.
    CLMBookPtr GetBook(lm::BookId id, std::string* reason = nullptr);
    CLMBookPtr OpenBook(const CLMLibraryLocation& location, std::string* reason = nullptr);

    /// Who is told of every book that has just been opened, in the thread that did it. Set before other threads ask.
    using Opened = std::function<void(lm::BookId, const std::string& path)>;
    void SetOpened(Opened opened) { m_opened = std::move(opened); }
    std::vector<lm::BookId> GetOpenBooks() const;
    /// The size of the file that the book comes from, and its time. Books that the user writes have none once they are
    /// open: they change, and stay the same.
    std::string GetPrinting(lm::BookId id) const;

    /// Whether the open book comes from another file than the one that is there now, or the library has given its
    /// translation another name since.
    bool IsReplaced(lm::BookId id) const;
    /// The open books whose files have become others since the last question, whoever did that, and can be read. What
    /// is still being copied waits for the next question. Those that the user writes are left out.
    std::vector<lm::BookId> FindReplaced();
    /// A book that the user writes goes on where the library has it now, when its file was renamed or moved.
    void FollowFile(lm::BookId id);
    /// The book's file may have been replaced: who asks next gets what it holds now. Books that the user writes are not
    /// replaced, and stay.
    void Forget(lm::BookId id);

    // The books of DefaultBooks.h; null when the library has none. Window thread only.
    CLMBookPtr GetDefaultBible();
    CLMBookPtr GetDefaultTopicalBook();
    CLMBookPtr GetDefaultDictionary();

    /// A translation such as "KJV", if it is open.
    CLMBookPtr FindByAbbreviation(const std::string& abbreviation) const;

private:
    struct Entry {
        lm::BookId id;
        std::string path;
        std::string printing;
        std::uint64_t disk; ///< see lm::diskOf()
        std::string abbreviation;
        CLMBookPtr book;
        std::string present = {}; ///< the file's printing when FindReplaced() saw another one there
        bool isTried = false;     ///< that one was opened, to see whether it can be read
    };
    template <class Test>
    CLMBookPtr Find(Test test) const;
    std::string FindFile(std::string path) const;
    std::string WithTitle(const std::string& reason, const std::string& path) const;
    void RefuseCopy(const CLMBookInformation& book, const std::string& path) const;
    CLMBookPtr OpenDefault(std::shared_ptr<LMLibrary::_sBook> (*find)(LMLibrary::CLibrary&));

    const CLMBookFactory& m_factory;
    FindPath m_findPath;
    Opened m_opened = [](lm::BookId, const std::string&) {};
    LMLibrary::CLibrary* m_library = nullptr;
    mutable std::mutex m_mutex;
    std::vector<Entry> m_books;
};
