#pragma once

#include "base/MemBuf.h"
#include "books/BookInformation.h"
#include "books/BookStructure.h"

#include <optional>

class CLMBookWordList;
class CLMContentFormat;
class CLMImageLoader;
class CLMSearchWordFinder;

/// What a caller wants of a page.
struct CLMPageRequest {
    bool withHead = false;
    bool withTail = false;
    bool wholePage = false; ///< the whole page that holds the section, in place of the section alone
};

/// A book of any kind. After Open() its finders, word lists, structure and verses answer any thread; whole pages are
/// made in the window's thread only, since they look at the user's settings. It closes with its last holder. A null
/// answer: this kind of book has nothing of the sort. What a book hands out may be kept longer than the book.
class CLMBook
{
public:
    CLMBook() = default;
    virtual ~CLMBook() = default;
    CLMBook(const CLMBook&) = delete;
    CLMBook& operator=(const CLMBook&) = delete;

    /// Opens the file that the location's path names, once in a book's life and before anything else is asked.
    /// Throws a std::exception whose text tells the user why the book can't be read.
    virtual void Open(const CLMLibraryLocation& location) = 0;

    /// The HTML page of a place in this book; null when the book has no page for it.
    virtual CLMMemBufPtr GetContent(const CLMLocation& location, CLMPageRequest request) const = 0;
    virtual bool CanDisplay(const CLMLocation& location) const = 0;
    /// The verses alone, without head and tail, for copies and comparisons. Empty when the book lacks them. From verse
    /// 0 on, with what stands above and between them, such as the title of a psalm.
    virtual CLMMemBufPtr GetRangeContent(const BCVRange& range) const = 0;

    // Never null in an opened book.
    virtual std::shared_ptr<const CLMBookInformation> GetInformation() const = 0;
    virtual std::shared_ptr<CLMBookStructure> GetStructure() const { return CLMBookStructure::None(); }
    /// The choices of display with the user's current ones selected.
    virtual std::shared_ptr<const CLMContentFormat> GetContentFormat() const { return nullptr; }
    virtual std::shared_ptr<const CLMImageLoader> GetImageLoader() const { return nullptr; }
    /// A finder of its own for each search, since it remembers where and how to search.
    virtual std::shared_ptr<CLMSearchWordFinder> GetWordFinder() const { return nullptr; }
    virtual std::shared_ptr<const CLMBookWordList> GetWordList() const { return nullptr; }

    /// That of most of its words, as pages name it: "es". Empty where nobody knows.
    const std::string& GetLanguage() const;
    /// For pages that show more than this book: screen readers speak its text as it is written.
    std::string MarkLanguage(const std::string& text) const;

private:
    mutable std::optional<std::string> m_language; ///< since the first look through the words
};

using CLMBookPtr = std::shared_ptr<CLMBook>;
