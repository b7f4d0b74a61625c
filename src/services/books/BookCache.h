#pragma once

#include "books/BookFactory.h"

#include <mutex>

/// The opened books of the program. All windows, pages and searches share one object for a book; it stays open until
/// the program ends. Any thread may ask.
class CLMBookCache
{
public:
    /// Tells where the file of a book lies; empty for a book that the library lacks. Any thread may call it.
    using FindPath = std::function<std::string(lm::BookId)>;

    CLMBookCache(const CLMBookFactory& factory, FindPath findPath);

    /// The book of that id or path, opened when it isn't yet; null when it can't be. `reason` then takes a sentence
    /// for the user, unless the library simply has no such book.
    CLMBookPtr GetBook(lm::BookId id, std::string* reason = nullptr);
    CLMBookPtr OpenBook(const CLMLibraryLocation& location, std::string* reason = nullptr);

    /// A translation such as "KJV", if it is open.
    CLMBookPtr FindByAbbreviation(const std::string& abbreviation) const;

private:
    struct Entry {
        lm::BookId id;
        std::string path;
        std::string abbreviation;
        CLMBookPtr book;
    };
    template <class Test>
    CLMBookPtr Find(Test test) const;

    const CLMBookFactory& m_factory;
    FindPath m_findPath;
    mutable std::mutex m_mutex;
    std::vector<Entry> m_books;
};
