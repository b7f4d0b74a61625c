#include "books/zid/ZidImageLoader.h"

#include "base/BookPath.h"
#include "base/Sqlite.h"

#include <QFileInfo>

CLMZidImageLoader::CLMZidImageLoader(QString bookFile)
    : m_bookFile(std::move(bookFile))
{
}

CLMMemBuf CLMZidImageLoader::GetImageData(const CLMMediaLocation& picture) const
{
    if (!CanLoad(picture))
        return {};
    // Looked for as late as this: it takes a listing of the folder, which may hold thousands of books.
    const QFileInfo book(m_bookFile);
    const QString path = lm::findBookFile(book.path(), book.completeBaseName() + ".db3");
    if (path.isEmpty())
        return {};
    try {
        // A connection for each picture: they are few, and so any thread may ask.
        sqlite3x::sqlite3_connection database(path, sqlite3x::sqlite3_connection::Access::readOnly);
        sqlite3x::sqlite3_statement find(database, "SELECT Data FROM Media WHERE File = ? COLLATE NOCASE;");
        find.bind(1, picture.GetPath());
        auto row = find.execute_reader();
        return row.read() ? CLMMemBuf(row.get_blob(0)) : CLMMemBuf();
    } catch (const sqlite3x::database_error& error) {
        qWarning("%s: %s", qUtf8Printable(path), error.what());
        return {};
    }
}
