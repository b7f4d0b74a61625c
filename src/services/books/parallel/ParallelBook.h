#pragma once

#include "books/Book.h"

class CLMBookCache;
class CLMGospelList;
class CLMParallelBookFile;
class CLMParallelLocation;

/// Several books of the library side by side, in the arrangement that a file holds. For the window thread: the user
/// changes the arrangement while its pages are shown.
class CLMParallelBook : public CLMBook
{
public:
    /// Both outlive the book.
    CLMParallelBook(CLMBookCache& books, const CLMGospelList& gospels);

    void Open(const CLMLibraryLocation& location) override;

    /// Shows a CLMParallelLocation as the kind of book has it, and a CLMGospelLocation in the first Bible of its list.
    CLMMemBufPtr GetContent(const CLMLocation& location, CLMPageRequest request) const override;
    bool CanDisplay(const CLMLocation& location) const override;
    CLMMemBufPtr GetRangeContent(const BCVRange&) const override { return nullptr; }
    std::shared_ptr<const CLMBookInformation> GetInformation() const override;

    /// The translation whose verses the reader means here: that of his default Bible when it is among the
    /// others, else of the first one.
    std::string GetNumbering() const;
    /// The arrangement, whose changes show on the next page and last once they are saved.
    const std::shared_ptr<CLMParallelBookFile>& GetParallelBookFile() const { return m_file; }

private:
    CLMMemBufPtr BuildParallelBookContent(const CLMParallelLocation& location) const;

    CLMBookCache& m_books;
    const CLMGospelList& m_gospels;
    std::shared_ptr<CLMParallelBookFile> m_file;
};

/// The program's own parallel view, which the settings arrange and which belongs to no book.
CLMMemBufPtr BuildParallelContent(CLMBookCache& books, const CLMParallelLocation& location);
