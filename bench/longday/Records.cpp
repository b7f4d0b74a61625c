/*
 * Reads the program's databases directly and compares them with what was there before. The
 * constructor compares with the rows saved in an earlier run; look() then reads the files anew,
 * strikes off the expected words that it finds, reports those that are overdue, and saves the rows
 * when they have changed. Findings are printed, and nothing is written to the databases.
 */
#include "longday/Records.h"

#include "base/Sqlite.h"
#include "core/AppPaths.h"

#include <QDataStream>
#include <QDateTime>
#include <QDirIterator>
#include <QSaveFile>

#include <cstdio>

namespace longday
{

namespace
{

// In milliseconds, from expect() on.
constexpr qint64 patience = 10'000;
constexpr auto memory = "records";

/// Each answers with keys and texts.
constexpr const char* userTables[] = {
    "select 'note ' || PKID, BOOKID || ' ' || SECTIONKEY || NAME || TEXT from NOTES",
    "select 'category ' || PKID, NAME from CATEGORIES",
    "select 'mark ' || PKID, BOOKID || ' ' || SECTIONKEY || NAME || MTEXT from BOOKMARKS",
    "select 'feed ' || PKID, URL from RSSCHANNEL",
    "select 'read ' || PKID, PLANID from SCHEDULE_ITEM where READ",
};
// The word in front keeps the keys of different tables apart. RAWDATA is binary and is read as hex
// digits, in which toHex() makes a word searchable.
constexpr const char* bookTables[] = {
    "select 'topic ' || PKID, CAPTION from TOPICS",
    "select 'subtopic ' || PKID, CAPTION from SUBTOPICS",
    "select 'section ' || PKID, CAPTION || hex(RAWDATA) from SECTIONS",
};

template <class Tables>
void readTables(QMap<QString, QString>& rows, const QString& path, const Tables& tables)
{
    // The database may be in use by the program, so a lock is waited for, up to a second. An error
    // is told and ends this file: rows already read stay, the tables after it are left out.
    try {
        sqlite3x::sqlite3_connection database(path, sqlite3x::sqlite3_connection::Access::existing);
        database.set_busy_timeout(1000);
        for (const char* const table : tables) {
            sqlite3x::sqlite3_statement statement(database, table);
            for (auto row = statement.execute_reader(); row.read();)
                rows[path + ' ' + row.get_qstring(0)] = row.get_qstring(1);
        }
    } catch (const sqlite3x::database_error& error) {
        std::printf("! %s: %s\n", qPrintable(path), error.what());
    }
}

// The UTF-16 bytes in upper case, as SQLite's hex() writes them: on a little-endian machine w1z
// becomes 770031007A00.
QString toHex(const QString& word)
{
    const auto* const bytes = reinterpret_cast<const char*>(word.utf16());
    return QString::fromLatin1(QByteArray(bytes, word.size() * 2).toHex().toUpper());
}

} // namespace

Records::Records()
{
    QFile file(memory);
    // On the first start there is nothing to compare with.
    if (!file.open(QIODevice::ReadOnly))
        return;
    QDataStream stream(&file);
    Rows before;
    stream >> before;
    m_rows = read();
    int lost = 0;
    // A row counts as lost if its key is gone or its text is shorter: 12 letters that are now 9
    // are told, 15 are not. contains() is needed because a missing key gives an empty text, which
    // would pass for a row that was empty before.
    for (auto row = before.begin(); row != before.end(); ++row) {
        // He may have written more before the end came.
        if (m_rows.value(row.key()).size() >= row->size() && m_rows.contains(row.key()))
            continue;
        ++lost;
        std::printf("lost since the last start: %s %s\n", qPrintable(row.key()), qPrintable(row->left(200)));
    }
    if (lost > 0)
        std::printf("! of %d records %d are gone or shorter\n", int(before.size()), lost);
    std::printf("%d records are there\n", int(m_rows.size()));
}

Records::Rows Records::read() const
{
    const CLMAppPaths paths;
    Rows rows;
    if (QFile::exists(paths.GetUserDataFile()))
        readTables(rows, paths.GetUserDataFile(), userTables);
    for (const QString& folder : {paths.GetBooksFolder(), paths.GetDataFolder()})
        for (QDirIterator files(folder, {"*.udf"}, QDir::Files, QDirIterator::Subdirectories); files.hasNext();)
            readTables(rows, files.next(), bookTables);
    return rows;
}

void Records::look()
{
    Rows rows = read();
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    // Done before the rows are compared, since a word can become overdue without any change in the
    // files. A word leaves the list either way, so it is reported once at most.
    std::erase_if(m_words, [&](const Word& word) {
        const bool isStored = std::ranges::any_of(rows, [&, hex = toHex(word.text)](const auto& row) {
            return row.contains(word.text) || row.contains(hex);
        });
        if (!isStored && now - word.time > patience)
            std::printf("! \"%s\" was written and isn't stored\n", qPrintable(word.text));
        return isStored || now - word.time > patience;
    });
    if (rows == m_rows)
        return;
    m_rows = std::move(rows);
    save();
}

void Records::save() const
{
    // Writes beside the old file and replaces it on commit(), so that a kill in the middle leaves
    // the old records whole.
    QSaveFile file(memory);
    if (!file.open(QIODevice::WriteOnly))
        return;
    QDataStream stream(&file);
    stream << m_rows;
    file.commit();
}

void Records::expect(const QString& word)
{
    m_words.push_back({word, QDateTime::currentMSecsSinceEpoch()});
}

} // namespace longday
