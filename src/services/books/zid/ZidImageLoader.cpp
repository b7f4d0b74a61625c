#include "books/zid/ZidImageLoader.h"

#include "base/BookPath.h"
#include "base/Sqlite.h"

#include <QFileInfo>

CLMZidImageLoader::CLMZidImageLoader(const QString& bookFile)
    : m_database(lm::findBookFile(QFileInfo(bookFile).path(), QFileInfo(bookFile).completeBaseName() + ".db3"))
{
}

CLMMemBuf CLMZidImageLoader::GetImageData(const CLMMediaLocation& picture) const
{
    if (m_database.isEmpty() || !CanLoad(picture))
        return {};
    try {
        // A connection for each picture: they are few, and so any thread may ask.
        sqlite3x::sqlite3_connection database(m_database, sqlite3x::sqlite3_connection::Access::readOnly);
        sqlite3x::sqlite3_statement find(database, "SELECT Data FROM Media WHERE File = ? COLLATE NOCASE;");
        find.bind(1, picture.GetPath());
        auto row = find.execute_reader();
        return row.read() ? CLMMemBuf(row.get_blob(0)) : CLMMemBuf();
    } catch (const sqlite3x::database_error& error) {
        qWarning("%s: %s", qUtf8Printable(m_database), error.what());
        return {};
    }
}
