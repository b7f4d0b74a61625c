#pragma once

#include "books/BookCache.h"
#include "library/Library.h"
#include "locations/BibleChapters.h"
#include "locations/BookLookup.h"

#include <QObject>

#include <chrono>
#include <map>
#include <mutex>
#include <optional>

class CLMBookLocation;

namespace lm
{

/// The books of the user's library: answers what others ask about books by their id.
class Bookshelf : public BookLookup, public BibleChapters
{
public:
    Bookshelf(LMLibrary::CLibrary& library, const CLMBookFactory& factory, CLMBookCache& books);

    /// 0 without Bibles.
    BookId defaultBible() const;
    /// The first book that can show the place; null for none.
    CLMBookPtr findBook(const CLMBookLocation& place) const;

    QString folder(BookId book) const override;
    std::optional<std::string> anchor(BookId book, std::int32_t section) const override;
    std::shared_ptr<CLMBookReference> reference(BookId book, std::int32_t section) const override;
    BookId present(BookId book) const override;
    std::string translation(BookId bible, const std::string& abbreviation) const override;
    std::optional<std::int32_t> section(BookId book, std::int32_t key, const std::string& subject) const override;
    std::vector<BookName> bookNames(const std::string& translation) const override;
    std::vector<std::string> translations() const override;
    std::string defaultTranslation() const override;

    std::vector<BCV> lastVerses(const std::string& translation) const override;
    std::string printing(const std::string& translation) const override;
    void learn(const std::string& translation, const std::vector<BCV>& lastVerses) const override;

private:
    struct Contents {
        std::string printing;
        std::vector<BookName> names;
    };

    /// What was asked just now, unless the library has changed since: a passage that somebody types is looked for in
    /// the contents of all Bibles, several times.
    struct Moment {
        std::chrono::steady_clock::time_point end;
        std::map<std::string, std::vector<BookName>> names; ///< by translations
        std::optional<std::vector<std::string>> translations;
    };

    /// With the lock.
    Moment& moment() const;
    std::vector<BookName> findBookNames(const std::string& translation) const;
    std::vector<std::string> findTranslations() const;
    LMLibrary::BookPtr findBible(const std::string& translation) const;
    /// One that is there.
    LMLibrary::BookPtr findByVerses(const std::string& translation) const;

    LMLibrary::CLibrary& m_library;
    const CLMBookFactory& m_factory;
    CLMBookCache& m_books;
    mutable std::mutex m_mutex;
    mutable std::map<BookId, Contents> m_contents; ///< the library may be read-only
    mutable Moment m_moment;
    const QObject m_listener;
};

} // namespace lm
