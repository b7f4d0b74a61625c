/*
 * Builds the value that names a book or a category; the QString constructors turn their text into
 * UTF-8 and hand over to the std::string ones, and a category's name is kept in the field that
 * otherwise holds the path.
 */
#include "locations/LibraryLocation.h"

CLMLibraryLocation::CLMLibraryLocation(lm::BookId book, std::string path)
    : m_book(book)
    , m_path(std::move(path))
{
}

CLMLibraryLocation::CLMLibraryLocation(lm::BookId book, const QString& path)
    : CLMLibraryLocation(book, path.toStdString())
{
}

CLMLibraryLocation::CLMLibraryLocation(std::string path)
    : m_path(std::move(path))
{
}

CLMLibraryLocation::CLMLibraryLocation(const QString& path)
    : CLMLibraryLocation(path.toStdString())
{
}

CLMLibraryLocation::CLMLibraryLocation(_EBookCategory category, std::string name)
    : m_path(std::move(name))
    , m_category(category)
{
}

CLMLibraryLocation::CLMLibraryLocation(_EBookCategory category, const QString& name)
    : CLMLibraryLocation(category, name.toStdString())
{
}

QString CLMLibraryLocation::CategoryName(_EBookCategory category)
{
    // In the order of the enumerators, whose numbers index it.
    static constexpr const char* names[] = {
        "Other Books",  "Bibles",    "Commentaries", "Devotionals", "Dictionaries",   "User Books",
        "Online Books", "PDF Books", "RSS Feeds",    "Web Pages",   "Parallel Books", "Daily Reading Plans",
    };
    // A negative number turns into a huge index, so one comparison guards both ends; ebcNone, 12,
    // lies just past the twelve names.
    const auto index = static_cast<std::size_t>(category);
    return QLatin1String(index < std::size(names) ? names[index] : "Unknown category");
}
