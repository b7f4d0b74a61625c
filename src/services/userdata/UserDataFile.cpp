/*
 * Opens the SQLite file with the reader's data, brings its tables up to date and words what went
 * wrong. openUserData() leads the way: it refuses files with other tables or of a newer version
 * before the update scripts run, and then applies the missing ones in a single transaction. A
 * caller ends up either with an open connection and an empty answer, or with a closed one and a
 * sentence for the user. The backup code relies on the same checks and on the same way of indexing
 * notes.
 */
#include "userdata/UserDataFile.h"

#include "base/DatabaseCopy.h"
#include "base/DatabaseOwner.h"
#include "base/DatabasePlace.h"
#include "base/Resources.h"
#include "userdata/NoteWords.h"
#include "userdata/UserData.h"

#include <QDir>
#include <QStorageInfo>

#include <sqlite3.h>

using sqlite3x::database_error;
using Connection = sqlite3x::sqlite3_connection;

namespace lm
{

namespace
{

// 1,048,576 bytes. With less than this available, isDiskFull() calls the disk full.
constexpr qint64 leastRoom = 1 << 20;

/// Each brings the tables from one version to the next. New ones are added at the end.
constexpr const char* scripts[] = {"userdata-1.sql", "userdata-2.sql",  "userdata-3.sql",  "userdata-4.sql",
                                   "userdata-5.sql", "userdata-6.sql",  "userdata-7.sql",  "userdata-8.sql",
                                   "userdata-9.sql", "userdata-10.sql", "userdata-11.sql", "userdata-12.sql"};
// Now 12. The script at index v leads from version v to v + 1, so removing or reordering entries
// would break files that are already in use.
constexpr int currentVersion = std::size(scripts);

QString tr(const char* text)
{
    return UserDataStore::tr(text);
}

void bringUpToDate(Connection& database)
{
    // A quick look without a lock, enough for a file that is already up to date.
    if (database.execute_int("pragma user_version") == currentVersion)
        return;
    // Another owner may be doing the same at this moment.
    database.execute("begin immediate");
    // The version is read again, now under the write lock, since another owner may have finished
    // in between. A file of version 10 gets userdata-11.sql and userdata-12.sql; a new one starts
    // at 0 and gets all twelve. The version belongs to the transaction, so a failing script takes
    // it back along with the tables.
    for (int version = database.execute_int("pragma user_version"); version < currentVersion; ++version) {
        database.run_script(LoadResourceByName(QLatin1String(scripts[version]))->ToString());
        database.execute("pragma user_version = " + std::to_string(version + 1));
    }
    indexNotes(database);
    database.execute("commit");
}

QString explainOpening(const database_error& error, const QString& path)
{
    // Asked first, because a full disk can show itself as various errors. Damage is left out, as
    // more room wouldn't cure it.
    if (error.reason() != database_error::Reason::damaged && isDiskFull(path))
        return tr("The disk is full, so your notes, bookmarks and reading plans can't be opened. Make room on it, and "
                  "they are here again.\n\n%1")
            .arg(QDir::toNativeSeparators(path));
    if (error.reason() == database_error::Reason::notOpened)
        return tr("%1, which holds your notes, bookmarks and reading plans, can't be opened. See to it that you may "
                  "read and write this file, then start the program again.")
            .arg(QDir::toNativeSeparators(path));
    if (error.reason() != database_error::Reason::damaged)
        return explain(error, path);
    return tr("%1, which holds your notes, bookmarks and reading plans, is damaged. It was left as it is. Restore a "
              "backup of your annotations. If you have none, move the file to another place and start again: then you "
              "can write new ones.")
        .arg(QDir::toNativeSeparators(path));
}

} // namespace

void requireOwnTables(Connection& database)
{
    // All at once: another owner may be making them at this moment.
    sqlite3x::sqlite3_statement facts(
        database, "select (select user_version from pragma_user_version), count(*), sum(type = 'table' and name in "
                  "('NOTES', 'NOTESWORDSEARCH', 'CATEGORIES', 'BOOKMARKS')) from sqlite_master");
    sqlite3x::sqlite3_cursor row = facts.execute_reader();
    row.read();
    const int version = row.get_int(0), count = row.get_int(1), known = row.get_int(2);
    // Version 0 is accepted only for an empty database, which is about to get its tables. From
    // version 1 on, all four named tables must be there; with three of them the file is refused.
    // Without any tables the sum is null, which reads as 0.
    if (version < 0 || (version == 0 ? count > 0 : known < 4))
        throw database_error("it has other tables", database_error::Reason::damaged);
}

// Only adds words and removes none, which is why mendReferences() empties the search table before
// it calls this.
void indexNotes(Connection& database)
{
    sqlite3x::sqlite3_statement notes(database, "select PKID, TEXT from NOTES");
    for (sqlite3x::sqlite3_cursor row = notes.execute_reader(); row.read();)
        indexNote(database, row.get_int(0), row.get_string(1));
}

bool isOfNewerVersion(Connection& database)
{
    return database.execute_int("pragma user_version") > currentVersion;
}

void undo(Connection& database)
{
    // SQLite ends the transaction by itself after some errors, and then there is nothing to roll
    // back. The plain C call throws nothing, so this can be used while another error is being
    // handled.
    if (database.is_open() && !sqlite3_get_autocommit(database.handle()))
        sqlite3_exec(database.handle(), "rollback", nullptr, nullptr, nullptr);
}

bool isDiskFull(const QString& path)
{
    // Asks about the folder, so the file itself need not exist. A disk that can't be examined or
    // is read-only doesn't count as full.
    const QStorageInfo disk(QFileInfo(path).path());
    return disk.isValid() && !disk.isReadOnly() && disk.bytesAvailable() < leastRoom;
}

QString openUserData(Connection& database, const QString& path, int patience)
{
    QString problem;
    try {
        beginDatabase(path);
        database.open(path);
        // The caller's patience holds for opening and updating only; once that has succeeded, the
        // usual one takes over.
        database.set_busy_timeout(patience);
        requireOwnTables(database);
        if (isOfNewerVersion(database)) {
            problem =
                tr("%1, which holds your notes, bookmarks and reading plans, was written by a newer version of this "
                   "program. They are all kept there: install that version to see them, and to write.")
                    .arg(QDir::toNativeSeparators(path));
        } else {
            keepInOneFile(database);
            // SQLite keeps this setting per connection and ignores it inside a transaction, so it
            // has to come before bringUpToDate() begins one.
            database.execute("pragma foreign_keys = on");
            bringUpToDate(database);
            database.set_busy_timeout(userDataPatience);
        }
    } catch (const database_error& error) {
        problem = explainOpening(error, path);
        // A script that failed halfway leaves its transaction open, and it is rolled back before
        // the connection closes.
        undo(database);
        database.close();
    }
    // A file of a newer version throws nothing, so its connection is closed here.
    if (!problem.isEmpty())
        database.close();
    return problem;
}

} // namespace lm
