#pragma once

#include "locations/BibleReference.h"
#include "locations/Ids.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace lm
{

/// What addresses and references have to ask the books. The books answer; until they do, no book is known.
class BookLookup
{
public:
    virtual ~BookLookup() = default;

    /// The folder that holds the book's file; empty for a book that the library doesn't have.
    virtual QString folder(BookId book) const = 0;
    /// The name of the section's anchor in its page; nothing when the book can't be opened.
    virtual std::optional<std::string> anchor(BookId book, std::int32_t section) const = 0;
    /// What the section is about; null when the book can't be opened or has no table of contents.
    virtual std::shared_ptr<CLMBookReference> reference(BookId book, std::int32_t section) const = 0;
    /// The edition that is there now, which has another number.
    virtual BookId present(BookId book) const { return book; }
    /// What the library calls the translation of that abbreviation: two Bibles may have one, and count otherwise.
    virtual std::string translation(BookId /*bible*/, const std::string& abbreviation) const { return abbreviation; }
    /// The section that had the key when it was about that subject; nothing when the book as it is now lacks it.
    virtual std::optional<std::int32_t> section(BookId, std::int32_t key, const std::string& /*subject*/) const
    {
        return key;
    }
    struct BookName {
        std::uint32_t book;
        QString name;
    };
    /// What the Bible of that translation calls its books in its contents.
    virtual std::vector<BookName> bookNames(const std::string& /*translation*/) const { return {}; }
    /// Those of all Bibles, the opened ones first.
    virtual std::vector<std::string> translations() const { return {}; }
    /// The translation of the default Bible, such as "KJV"; empty when there is none.
    virtual std::string defaultTranslation() const = 0;

    /// Whoever answers at the moment. Any thread may ask.
    static const BookLookup& current();
    /// Names who answers from now on; null: nobody. Called before other threads ask, and after they have ended.
    static void setCurrent(const BookLookup* lookup);
};

} // namespace lm
