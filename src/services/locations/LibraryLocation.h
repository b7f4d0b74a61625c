#pragma once

#include "locations/Ids.h"
#include "locations/Location.h"

#include <QString>

/// The kind of a book. The numbers stand in the catalogue.
enum _EBookCategory : std::int32_t {
    ebcOtherBooks = 0,
    ebcBibles = 1,
    ebcCommentaries = 2,
    ebcDevotionals = 3,
    ebcDictionaries = 4,
    ebcUserBooks = 5,
    ebcOnlineBooks = 6,
    ebcPdfBooks = 7,
    ebcRssFeeds = 8,
    ebcWebPages = 9,
    ebcParallelBooks = 10,
    ebcDailyReadingPlans = 11,
    ebcNone = 12,
};

/// A book of the library, named by its id, the path of its file or both; or a category of books. Books are opened
/// with it.
class CLMLibraryLocation : public CLMLocation
{
public:
    explicit CLMLibraryLocation(lm::BookId book, std::string path = {});
    CLMLibraryLocation(lm::BookId book, const QString& path);
    explicit CLMLibraryLocation(std::string path);
    explicit CLMLibraryLocation(const QString& path);
    CLMLibraryLocation(_EBookCategory category, std::string name);
    CLMLibraryLocation(_EBookCategory category, const QString& name);

    /// 0 when only the path is known.
    lm::BookId BookId() const { return m_book; }
    /// In UTF-8; for a category its name.
    const std::string& BookPath() const { return m_path; }
    _EBookCategory Category() const { return m_category; }

    /// The name shown for a category, which is also the title of its folder in the catalogue.
    static QString CategoryName(_EBookCategory category);

private:
    lm::BookId m_book;
    std::string m_path;
    _EBookCategory m_category = ebcNone;
};
