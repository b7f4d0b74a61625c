#pragma once

#include "books/BookCache.h"
#include "library/Library.h"
#include "locations/BookLookup.h"

class CLMBookLocation;

namespace lm
{

/// The books of the user's library: answers what others ask about books by their id.
class Bookshelf : public BookLookup
{
public:
    explicit Bookshelf(LMLibrary::CLibrary& library);

    const CLMBookFactory& factory() const { return m_factory; }
    CLMBookCache& books() { return m_books; }

    /// The first book that can show the place; null for none.
    CLMBookPtr findBook(const CLMBookLocation& place) const;

    QString folder(BookId book) const override;
    std::optional<std::string> anchor(BookId book, std::int32_t section) const override;
    std::shared_ptr<CLMBookReference> reference(BookId book, std::int32_t section) const override;
    std::string defaultTranslation() const override;

private:
    std::string findPath(BookId book) const;

    LMLibrary::CLibrary& m_library;
    CLMBookFactory m_factory;
    mutable CLMBookCache m_books;
};

/// The Bible that the program opens when nobody says otherwise.
inline constexpr BookId defaultBible{51970324};

} // namespace lm
