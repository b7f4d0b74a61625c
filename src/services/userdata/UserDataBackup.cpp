/*
 * Copies, checks, restores and salvages the SQLite file that holds the reader's notes, bookmarks,
 * plans, feeds and kept searches. A backup is copied into an unfinished file, checked there, and
 * only then renamed over its target. findState() sorts a candidate file, and its answer decides
 * whether the file is copied as it is or salvaged by readDamaged(). A restore first prepares a
 * fresh copy with up-to-date tables, then moves its rows into the user's file in one transaction.
 * Backing up, checking and restoring answer with a sentence for the user, empty on success, so
 * each step runs only while the problem is still empty.
 */
#include "userdata/UserDataBackup.h"

#include "base/DatabaseCopy.h"
#include "base/DatabasePlace.h"
#include "base/DatabaseRescue.h"
#include "base/SafeFile.h"
#include "core/Unread.h"
#include "userdata/UserData.h"
#include "userdata/UserDataFile.h"

#include <QDateTime>
#include <QDir>
#include <QScopeGuard>
#include <QTemporaryDir>

#include <sqlite3.h>

#include <cstdio>
#include <ranges>

using sqlite3x::database_error;
using Connection = sqlite3x::sqlite3_connection;

namespace lm
{

namespace
{

// Free functions have no translation context of their own, so the texts here are looked up under
// that of UserDataStore.
QString tr(const char* text)
{
    return UserDataStore::tr(text);
}

/// The whole content in one step: the target takes it as one transaction, even while others have it open.
void copyContent(Connection& source, Connection& target)
{
    // When this gives null, SQLite has left the reason in the target connection, which is why the
    // exception is built from the target and not from the source.
    sqlite3_backup* const backup = sqlite3_backup_init(target.handle(), "main", source.handle(), "main");
    if (backup)
        sqlite3_backup_step(backup, -1);
    if (!backup || sqlite3_backup_finish(backup) != SQLITE_OK)
        throw database_error(target);
}

// One kind of content that is replaced as a unit. The order of `tables` matters: replace() fills
// them from front to back and empties them from back to front.
struct Part {
    const char* own; ///< finds something that the reader has of the kind
    std::vector<const char*> tables;
};
const Part annotations{"select 1 from NOTES union all select 1 from BOOKMARKS",
                       {"NOTES", "NOTESWORDSEARCH", "CATEGORIES", "BOOKMARKS", "OUTLINES", "TAKEN"}};
// Plans that merely came with the program and were never started don't count as the reader's own,
// so they don't keep those of a backup away.
const Part plans{"select 1 from PLAN where STARTDATE is not null or ISSYSTEM = 0",
                 {"DURATION", "PLAN", "SEGMENT", "SCHEDULE_ITEM"}};
const Part feeds{"select 1 from RSSCHANNEL", {"RSSCHANNEL", "RSSITEM"}};
const Part searches{"select 1 from RESULT where ID > 0", // that he has kept
                    {"PARAM", "PARAMBOOK", "PARAMBIBLE", "RESULT"}};

/// Takes the tables from another attached database. Each refers to those before it.
void replace(Connection& database, const Part& part, const std::string& other)
{
    // Emptied from the last to the first, so that no row is deleted while another still refers to
    // it: of the plans, SCHEDULE_ITEM goes first and DURATION last.
    for (const char* const table : std::views::reverse(part.tables))
        database.execute(std::string("delete from main.") + table);
    for (const std::string table : part.tables) {
        // The columns are named as the main database has them, so their order may differ in the
        // other one. A column that is missing there makes the insert fail.
        const std::string columns =
            database.execute_string("select group_concat(name) from pragma_table_info('" + table + "', 'main')");
        database.execute("insert into main." + table + " (" + columns + ") select " + columns + " from " + other + '.' +
                         table);
    }
}

/// The annotations, and what the reader has none of yet, as on a new computer.
void takeOver(Connection& database, const QString& backup)
{
    sqlite3x::sqlite3_statement(database, "attach database ? as backup").bind_all(backup).execute();
    sqlite3x::sqlite3_txn transaction(database);
    replace(database, annotations, "backup");
    // The table names in `own` carry no schema, and SQLite looks in main before attached
    // databases, so this asks what the reader has and not what the backup has.
    for (const Part& part : {plans, feeds, searches})
        if (database.execute_int("select not exists (" + std::string(part.own) + ")"))
            replace(database, part, "backup");
    transaction.commit();
}

/// The file `fresh` becomes the backup when it is complete. Nobody need have opened the source yet.
QString backUp(Connection& source, const QString& userData, const QString& backup, const QString& fresh)
{
    QString problem;
    {
        // Names the file for explain() in the catch below, so it has to change at the moment when
        // the work passes from the source to the target.
        QString file = userData; // the one that gives trouble, if any does
        std::unique_ptr<QTemporaryDir> copy;
        // Lives in the inner block so that it is closed before `fresh` is renamed.
        Connection target;
        try {
            // A source that is already open is read through its own connection, which works even
            // when the path no longer leads to it. A closed one is opened here.
            if (!source.is_open()) {
                copy = openWhereItLies(source, userData, Connection::Access::existing);
                source.set_busy_timeout(userDataPatience);
            }
            // SQLite touches a file only when something is read from it. This read brings trouble
            // with the source to light while `file` still names the source.
            source.execute_int("pragma schema_version");
            file = backup;
            target.open(fresh);
            copyContent(source, target);
            keepInOneFile(target);
            // Pages are copied as they are, so damage in the source shows up in the copy. The 1
            // ends the check at the first fault found.
            if (target.execute_string("pragma quick_check(1)") != "ok") {
                suspectDamage(userData);
                problem = tr("%1 is damaged, and so would be its backup. Start the program again: it goes on with all "
                             "that can still be read. Then make the backup.")
                              .arg(QDir::toNativeSeparators(userData));
            }
        } catch (const database_error& error) {
            problem = explain(error, file);
        }
    }
    if (problem.isEmpty()) {
        // SQLite would take a journal left from the replaced file for one of the new file and play
        // it back into it.
        removeJournals(backup);
        // The link is followed first because a rename onto the link would replace the link itself
        // and leave the file behind it as it was.
        if (std::rename(QFile::encodeName(fresh), QFile::encodeName(followLinks(backup))) != 0)
            problem = tr("%1 can't be written.").arg(QDir::toNativeSeparators(backup));
        writeOut(followLinks(backup)); // he may pull out the stick as soon as he has read that it's done
    }
    return problem;
}

/// What refers to something that is lost goes, but a bookmark only leaves its category. The words of notes are entered
/// anew.
void mendReferences(Connection& database)
{
    sqlite3x::sqlite3_txn transaction(database);
    database.execute("delete from NOTESWORDSEARCH");
    // Has to come before the check below: a bookmark that still names a lost category could be
    // reported there, and would then be deleted altogether.
    database.execute("update BOOKMARKS set CATEGORY = null where CATEGORY not in (select PKID from CATEGORIES)");
    // Others may refer to those.
    for (bool isWhole = false; !isWhole;) {
        // Gathered first and deleted after the reading. A row with two broken references is listed
        // twice, and its second delete simply finds nothing.
        std::vector<std::pair<std::string, std::int64_t>> lost;
        sqlite3x::sqlite3_statement check(database, "pragma foreign_key_check");
        for (sqlite3x::sqlite3_cursor row = check.execute_reader(); row.read();)
            lost.emplace_back(row.get_string(0), row.get_int64(1));
        for (const auto& [table, key] : lost)
            changeRows(database, "delete from " + table + " where rowid = ?", key);
        // Deleting a row can orphan others. If B refers to a lost A, and C to B, the first round
        // deletes B, the second C, and the third finds nothing and ends the loop.
        isWhole = lost.empty();
    }
    // Comes last, so that only the notes that are left get their words entered, into a table
    // emptied above.
    indexNotes(database);
    transaction.commit();
}

/// Throws when the disk has no room for a second file, for instance.
void makeOfWhatIsLeft(const QString& damaged, const QString& path)
{
    // Opening creates the file with empty tables of the present version, into which the salvaged
    // rows then go. The sentence of a failed opening travels as an exception, and readDamaged()
    // hands it on to the user unchanged.
    Connection database;
    if (const QString problem = openUserData(database, path); !problem.isEmpty())
        throw std::runtime_error(problem.toStdString());
    carryOver(damaged, database);
    mendReferences(database);
}

QString tellNoBackup(const QString& file)
{
    return tr("%1 is no backup of notes and bookmarks, or so damaged that none can be read.")
        .arg(QDir::toNativeSeparators(file));
}

/// Writes what can still be read of a damaged backup into the file `whole`.
QString readDamaged(const QString& backup, const QString& whole)
{
    // The salvage works on a copy in this folder, which vanishes with all its content when the
    // function returns.
    const QTemporaryDir folder;
    const QString copy = folder.filePath(QStringLiteral("damaged.db3"));
    if (!QFileInfo(backup).isFile())
        return tellNoBackup(backup);
    if (!copyDatabase(backup, copy))
        return tr("%1 can't be read, or there is no room for a copy of it in %2.")
            .arg(QDir::toNativeSeparators(backup), QDir::toNativeSeparators(QDir::tempPath()));
    try {
        makeOfWhatIsLeft(copy, whole);
        Connection database(whole, Connection::Access::existing);
        // Only annotations count. A file from which nothing but plans or feeds could be saved is
        // answered like one that is no backup.
        const bool hasContent = database.execute_int("select exists (" + std::string(annotations.own) + ")");
        return hasContent ? QString() : tellNoBackup(backup);
    } catch (const database_error& error) {
        return explain(error, whole);
    } catch (const std::exception& error) {
        return QString::fromUtf8(error.what());
    }
}

// What findState() makes of a file. `damaged` also covers files that are no database at all or
// have other tables, since these end in a database_error too; readDamaged() then finds out whether
// anything is in them.
enum class BackupState { whole, damaged, newer, other };

BackupState findState(const QString& backup)
{
    try {
        // Declared before the connection, so that it is destroyed after it: the folder must not go
        // while the database in it is open.
        std::unique_ptr<QTemporaryDir> copy;
        Connection database;
        copy = openWhereItLies(database, backup, Connection::Access::readOnly);
        requireOwnTables(database);
        if (isOfNewerVersion(database))
            return BackupState::newer;
        // It may come from anybody, so nothing in it may act by itself.
        const int active = database.execute_int("select count(*) from sqlite_master "
                                                "where type not in ('table', 'index') or sql like 'create virtual%'");
        // An empty database has version 0 and passes requireOwnTables(), but there is nothing in
        // it to restore.
        if (database.execute_int("pragma user_version") <= 0 || active > 0)
            return BackupState::other;
        return database.execute_string("pragma quick_check(1)") == "ok" ? BackupState::whole : BackupState::damaged;
    } catch (const database_error&) {
        return BackupState::damaged;
    }
}

/// Searches in notes can be made ready again, so their many words aren't looked at.
std::vector<std::string> tablesToCheck(Connection& database)
{
    requireOwnTables(database);
    if (isOfNewerVersion(database))
        return {};
    return {"NOTES", "CATEGORIES", "BOOKMARKS", "PLAN", "SEGMENT", "SCHEDULE_ITEM", "RSSCHANNEL"};
}

} // namespace

// The count uses the same condition as `plans.own`, but all plans are copied. If the other
// database has 5 plans, of which 2 are started or the reader's own, 5 arrive and the answer is 2.
// No transaction is opened here, so a caller who needs all or nothing has to hold one.
int takeMissingPlans(Connection& database, const std::string& other)
{
    const auto count = [&](const std::string& schema) {
        return database.execute_int("select count(*) from " + schema +
                                    ".PLAN where STARTDATE is not null or ISSYSTEM = 0");
    };
    const int plansThere = count(other);
    if (plansThere == 0 || count("main") > 0)
        return 0;
    replace(database, plans, other);
    return plansThere;
}

QString backUpUserData(Connection& source, const QString& userData, const QString& backup)
{
    // Compares the files and not the text of the paths, so another spelling of the same path is
    // noticed too.
    if (QFileInfo::exists(backup) && QFileInfo(backup) == QFileInfo(userData))
        return tr("%1 is the file itself. A backup needs another one.").arg(QDir::toNativeSeparators(backup));
    // A missing file has size 0, so new and empty targets pass. An existing one is replaced only
    // when it is itself a backup from which something can be read.
    if (QFileInfo(backup).size() > 0 && !checkUserDataBackup(backup).isEmpty())
        return tr("%1 holds something else than notes and bookmarks, and was left as it is. Choose another name.")
            .arg(QDir::toNativeSeparators(backup));
    const auto clearAway = qScopeGuard([&] { removeUnfinished(backup); });
    return backUp(source, userData, backup, unfinished(backup));
}

QString backUpUserData(const QString& userData, const QString& backup)
{
    // Changes made with changeSoon() may still be waiting, and the backup would lack them. The
    // closed connection below tells backUp() to open the file itself.
    UserDataStore::Finish(userData);
    Connection source;
    return backUpUserData(source, userData, backup);
}

QString checkUserDataBackup(const QString& backup)
{
    switch (findState(backup)) {
    case BackupState::whole:
        return {};
    case BackupState::damaged:
        // Only a full attempt shows whether something can be read. The temporary folder lives
        // until the return expression has been evaluated, so it outlasts the call, and the result
        // is thrown away with it.
        return readDamaged(backup, QTemporaryDir().filePath(QStringLiteral("whole.db3")));
    case BackupState::newer:
        return tr("%1 was written by a newer version of this program.").arg(QDir::toNativeSeparators(backup));
    default:
        return tellNoBackup(backup);
    }
}

// Everything but a whole backup gets this sentence, so it makes sense only for a file that
// checkUserDataBackup() has accepted.
QString tellDamagedBackup(const QString& backup)
{
    return findState(backup) == BackupState::whole
               ? QString()
               : tr("%1 is damaged. What could still be read of it came.").arg(QDir::toNativeSeparators(backup));
}

QString restoreUserData(const QString& backup, const QString& userData, const QString& former)
{
    UserDataStore::Finish(userData);
    QString problem = checkUserDataBackup(backup);
    if (!problem.isEmpty())
        return problem;

    // A copy is brought up to date first: what goes wrong until then goes wrong beside the user's data.
    const auto clearAway = qScopeGuard([&] { removeUnfinished(userData); });
    const QString fresh = unfinished(userData);
    Connection source;
    // In backUp() the backup now plays the part of the source and `fresh` that of the target, with
    // a further unfinished file between them.
    problem = findState(backup) == BackupState::damaged ? readDamaged(backup, fresh)
                                                        : backUp(source, backup, fresh, unfinishedCopy(userData));
    if (problem.isEmpty()) {
        Connection copy;
        // Runs the scripts that an older backup lacks, so that replace() finds every column of the
        // present tables. Unless the disk is full, a failure here is put down to the backup.
        problem = openUserData(copy, fresh);
        if (!problem.isEmpty() && !isDiskFull(fresh))
            problem = tellNoBackup(backup);
    }
    if (problem.isEmpty()) {
        Connection database;
        problem = openUserData(database, userData);
        // Must succeed before anything is replaced: a problem here skips takeOver(), and the
        // user's tables stay as they are.
        if (problem.isEmpty() && !former.isEmpty())
            problem = backUpUserData(userData, former); // which may lie on another disk
        try {
            if (problem.isEmpty()) {
                // Else one word of a note that is gone would keep all the rest away.
                Connection copy(fresh, Connection::Access::existing);
                if (copy.execute_int("select exists (select 1 from pragma_foreign_key_check)"))
                    mendReferences(copy);
                copy.close();
                takeOver(database, fresh);
            }
        } catch (const database_error& error) {
            // What the reader has fits; so it is the backup whose tables have other columns or rows.
            problem = error.reason() == database_error::Reason::other ? tellNoBackup(backup) : explain(error, userData);
            // The transaction was not committed, so the user's file still has everything and the
            // copy is superfluous. Only when damage was reported is it kept.
            if (!former.isEmpty() && error.reason() != database_error::Reason::damaged)
                QFile::remove(former); // all of it is where it was
        }
    }
    return problem;
}

// --- damage

QString pathForFormerAnnotations(const QString& userData)
{
    // The time is written with dots because Windows allows no colon in a file name.
    // findFormerAnnotations() searches with the same translated text, so the two have to change
    // together.
    const QString now = QDateTime::currentDateTime().toString(QStringLiteral("yyyy-MM-dd HH.mm.ss"));
    return unusedPath(QFileInfo(userData).dir().filePath(tr("Annotations before %1").arg(now)), QStringLiteral(".db3"));
}

QString findFormerAnnotations(const QString& userData)
{
    const QDir folder = QFileInfo(userData).dir();
    const QStringList names{tr("Annotations before %1").arg(QChar(u'*')) + QStringLiteral(".db3")};
    // QDir::Time puts the file modified last at the front; the date in the name plays no part.
    const QStringList found = folder.entryList(names, QDir::Files, QDir::Time);
    return found.isEmpty() ? QString() : folder.filePath(found.front());
}

bool isLocked(const QString& userData)
{
    try {
        // Opening alone wouldn't meet a lock, so something is read. Any failure other than `busy`,
        // such as a missing file, answers false.
        Connection(userData, Connection::Access::existing).execute_int("select count(*) from sqlite_master");
        return false;
    } catch (const database_error& error) {
        return error.reason() == database_error::Reason::busy && canLockFiles(QFileInfo(userData).path());
    }
}

QString rescueUserData(const QString& userData)
{
    UserDataStore::Finish(userData);
    const QString file = QDir::toNativeSeparators(followLinks(userData));
    QString told = tellReplaced(userData, pathForFormerAnnotations(userData));
    if (!told.isEmpty())
        told = keepUntilRead(told + u' ' + tr("\"Import Annotations\" brings what is missing."));
    if (!needsRescue(userData, tablesToCheck))
        return told;
    try {
        // The new file is filled through the callback, at the path that rescueDatabase() gives it.
        // An exception from there, as when there is no room, ends in the catch below.
        const QString kept = rescueDatabase(userData, [&](const QString& path) { makeOfWhatIsLeft(userData, path); });
        Connection database(userData, Connection::Access::existing);
        // Counted in the file that has taken the damaged one's place, so the user is told what has
        // really arrived.
        const int notes = database.execute_int("select count(*) from NOTES");
        const int marks = database.execute_int("select count(*) from BOOKMARKS");
        return keepUntilRead(
            tr("%1, which holds your notes, bookmarks and reading plans, was damaged. It is kept as %2. What could "
               "still be read is carried over (notes: %3, bookmarks and highlights: %4). If something is missing, "
               "restore a backup of your annotations.")
                .arg(file, QFileInfo(kept).fileName())
                .arg(notes)
                .arg(marks));
    } catch (const std::exception& error) {
        qWarning("%s: %s", qPrintable(userData), error.what());
        return tr("%1, which holds your notes, bookmarks and reading plans, is damaged, and there is no place beside "
                  "it "
                  "for what can still be read. Make room on the disk, or make the folder writable, and start again.")
            .arg(file);
    }
}

} // namespace lm
