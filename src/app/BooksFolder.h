#pragma once

#include "books/BookCache.h"
#include "locations/BookLookup.h"

namespace lm
{

/// The library as the files of the books folder: answers what others ask about books by their id.
class BooksFolder : public BookLookup
{
public:
    explicit BooksFolder(QString folder);

    CLMBookCache& books() { return m_books; }

    QString folder(BookId book) const override;
    std::optional<std::string> anchor(BookId book, std::int32_t section) const override;
    std::shared_ptr<CLMBookReference> reference(BookId book, std::int32_t section) const override;
    std::string defaultTranslation() const override;

private:
    std::string findPath(BookId book) const;

    QString m_folder;
    CLMBookFactory m_factory;
    mutable CLMBookCache m_books;
};

/// The Bible that the program opens when nobody says otherwise.
inline constexpr BookId defaultBible{51970324};

} // namespace lm
