/*
 * Looks up single-word synonyms in a read-only SQLite table. The constructor leaves the connection
 * closed when the file is missing or opening it throws; the lookup tests for that before it asks,
 * so its callers get an empty list instead.
 */
#include "search/Thesaurus.h"

#include <QFileInfo>

CLMThesaurus::CLMThesaurus(const QString& path)
{
    try {
        if (QFileInfo::exists(path))
            m_database.open(path, sqlite3x::sqlite3_connection::Access::readOnly);
    } catch (const sqlite3x::database_error& error) {
        qWarning("%s: %s", qUtf8Printable(path), error.what());
    }
}

QStringList CLMThesaurus::GetSynonyms(const QString& word)
{
    // What the Bible means by it is in no thesaurus.
    if (word.compare(u"word", Qt::CaseInsensitive) == 0) {
        return {"news",      "intelligence", "tidings",    "Son",           "Logos", "parole", "password",
                "watchword", "countersign",  "discussion", "give-and-take", "Bible", "Book"};
    }
    QStringList synonyms;
    try {
        if (!m_database.is_open())
            return {};
        sqlite3x::sqlite3_statement statement(m_database, "select SYNONYMS from ENGLISH where WORD = ?");
        statement.bind(1, word.toLower());
        for (sqlite3x::sqlite3_cursor rows = statement.execute_reader(); rows.read();)
            synonyms += rows.get_qstring(0).split(u'|', Qt::SkipEmptyParts);
    } catch (const sqlite3x::database_error& error) {
        qWarning("%s", error.what());
    }
    // Entries with a space go out only now: "news|good news" leaves "news". Rows read before a
    // database error come through here too.
    synonyms.removeIf([](const QString& entry) { return entry.contains(u' '); });
    synonyms.removeDuplicates();
    return synonyms;
}
