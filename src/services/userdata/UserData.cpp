#include "userdata/UserData.h"

#include "base/DatabaseCopy.h"
#include "base/DatabasePlace.h"
#include "base/DatabaseRescue.h"
#include "base/Resources.h"
#include "base/SafeFile.h"
#include "userdata/NoteWords.h"

#include <QDateTime>
#include <QFileInfo>
#include <QScopeGuard>
#include <QStorageInfo>
#include <QThread>

#include <sqlite3.h>

#include <cstdio>
#include <future>
#include <map>
#include <ranges>

using sqlite3x::database_error;
using Connection = sqlite3x::sqlite3_connection;

namespace lm
{

namespace
{

constexpr int patience = 5000;
constexpr int writersPatience = 1000;
constexpr int moment = 300; ///< in which windows read what has just changed
constexpr qint64 leastRoom = 1 << 20;

/// Each brings the tables from one version to the next. New ones are added at the end.
constexpr const char* scripts[] = {"userdata-1.sql", "userdata-2.sql",  "userdata-3.sql",  "userdata-4.sql",
                                   "userdata-5.sql", "userdata-6.sql",  "userdata-7.sql",  "userdata-8.sql",
                                   "userdata-9.sql", "userdata-10.sql", "userdata-11.sql", "userdata-12.sql"};
constexpr int currentVersion = std::size(scripts);

QString tr(const char* text)
{
    return UserDataStore::tr(text);
}

/// Another program may have the file for minutes. The reader is told so, and goes on meanwhile; his texts wait.
void beginChange(Connection& database)
{
    const int usual = database.execute_int("pragma busy_timeout"); // 0 where waiting is no use
    const auto restore = qScopeGuard([&] { sqlite3_busy_timeout(database.handle(), usual); });
    sqlite3_busy_timeout(database.handle(), std::min(usual, writersPatience));
    database.execute("begin immediate");
}

void undo(Connection& database)
{
    if (database.is_open() && !sqlite3_get_autocommit(database.handle()))
        sqlite3_exec(database.handle(), "rollback", nullptr, nullptr, nullptr);
}

/// The file is new, or has the tables that all versions have.
void requireOwnTables(Connection& database)
{
    // All at once: another owner may be making them at this moment.
    sqlite3x::sqlite3_statement facts(
        database, "select (select user_version from pragma_user_version), count(*), sum(type = 'table' and name in "
                  "('NOTES', 'NOTESWORDSEARCH', 'CATEGORIES', 'BOOKMARKS')) from sqlite_master");
    sqlite3x::sqlite3_cursor row = facts.execute_reader();
    row.read();
    const int version = row.get_int(0), count = row.get_int(1), known = row.get_int(2);
    if (version < 0 || (version == 0 ? count > 0 : known < 4))
        throw database_error("it has other tables", database_error::Reason::damaged);
}

void indexNotes(Connection& database)
{
    sqlite3x::sqlite3_statement notes(database, "select PKID, TEXT from NOTES");
    for (sqlite3x::sqlite3_cursor row = notes.execute_reader(); row.read();)
        indexNote(database, row.get_int(0), row.get_string(1));
}

void bringUpToDate(Connection& database)
{
    if (database.execute_int("pragma user_version") == currentVersion)
        return;
    // Another owner may be doing the same at this moment.
    database.execute("begin immediate");
    for (int version = database.execute_int("pragma user_version"); version < currentVersion; ++version) {
        database.run_script(LoadResourceByName(QLatin1String(scripts[version]))->ToString());
        database.execute("pragma user_version = " + std::to_string(version + 1));
    }
    indexNotes(database);
    database.execute("commit");
}

bool isDiskFull(const QString& path)
{
    const QStorageInfo disk(QFileInfo(path).path());
    return disk.isValid() && !disk.isReadOnly() && disk.bytesAvailable() < leastRoom;
}

/// By what may pass: a full disk, another program, or its rights.
bool isHeldUp(const QString& path)
{
    if (isDiskFull(path))
        return true;
    try {
        Connection(path, Connection::Access::existing).execute("begin immediate");
        return false;
    } catch (const database_error& error) {
        return error.reason() != database_error::Reason::damaged;
    }
}

QString explainOpening(const database_error& error, const QString& path)
{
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

/// What keeps the file from being used; the connection is closed then.
QString open(Connection& database, const QString& path, int wait = patience)
{
    QString problem;
    const bool isNew = !QFile::exists(path);
    try {
        database.open(path);
        database.set_busy_timeout(wait);
        requireOwnTables(database);
        if (database.execute_int("pragma user_version") > currentVersion) {
            problem =
                tr("%1, which holds your notes, bookmarks and reading plans, was written by a newer version of this "
                   "program. They are all kept there: install that version to see them, and to write.")
                    .arg(QDir::toNativeSeparators(path));
        } else {
            keepInOneFile(database);
            database.execute("pragma foreign_keys = on");
            bringUpToDate(database);
            database.set_busy_timeout(patience);
        }
    } catch (const database_error& error) {
        problem = explainOpening(error, path);
        undo(database);
        database.close();
        // An empty file would be taken for what is left of the reader's notes.
        if (isNew && error.reason() == database_error::Reason::diskFull && QFileInfo(path).size() == 0)
            QFile::remove(path);
    }
    if (!problem.isEmpty())
        database.close();
    return problem;
}

/// Whether what has failed can be done now.
bool reconnect(Connection& database, const QString& path, const std::exception& failure)
{
    if (!isConnectionDead(database, failure))
        return false;
    database.close();
    return open(database, path).isEmpty();
}

} // namespace

// --- one owner

UserDataStore::UserDataStore()
{
    m_comingTimer.setSingleShot(true);
    m_comingTimer.setInterval(moment);
    connect(&m_comingTimer, &QTimer::timeout, this, [this] { m_coming->Start(); });
    m_waitForRoom.setInterval(patience);
    connect(&m_waitForRoom, &QTimer::timeout, this, [this] {
        if (!isHeldUp(m_path))
            Open(m_path);
    });
}

UserDataStore::~UserDataStore()
{
    Finish();
}

bool UserDataStore::Open(const QString& path, bool waits)
{
    Finish();
    {
        const std::lock_guard lock(m_mutex);
        m_coming = &comingTo(path);
        m_database.close();
        m_path = path;
        m_problem = open(m_database, path, waits ? patience : 0);
    }
    m_waitForRoom.stop();
    const bool isOpen = IsOpen();
    if (isOpen)
        emit opened();
    else
        WaitForRoom();
    return isOpen;
}

void UserDataStore::WaitForRoom() const
{
    if (isHeldUp(m_path))
        m_waitForRoom.start();
}

void UserDataStore::Close()
{
    Finish();
    m_waitForRoom.stop();
    const std::lock_guard lock(m_mutex);
    m_database.close();
    m_problem = tr("The notes, bookmarks and reading plans are closed.");
}

bool UserDataStore::IsOpen() const
{
    const std::lock_guard lock(m_mutex);
    return m_database.is_open();
}

QString UserDataStore::GetPath() const
{
    const std::lock_guard lock(m_mutex);
    return m_path;
}

void UserDataStore::RequireFileInPlace() const
{
    const std::lock_guard lock(m_mutex);
    requireFileInPlace(m_database);
}

QString UserDataStore::GetProblem() const
{
    const std::lock_guard lock(m_mutex);
    return m_problem;
}

void UserDataStore::tryRead(const std::function<void(Connection&)>& work) const
{
    QString problem;
    {
        const std::lock_guard lock(m_mutex);
        if (!m_database.is_open() || m_coming->Read(work))
            return;
        for (bool isAgain = false;; isAgain = true) {
            try {
                work(m_database);
                m_isLost = false;
                return;
            } catch (const std::exception& error) {
                if (!isAgain && reconnect(m_database, m_path, error))
                    continue;
                problem = m_problem = explainTrouble(error, m_path);
                // Its disk may come back while nobody reads.
                const auto* const refusal = dynamic_cast<const database_error*>(&error);
                if (refusal && refusal->reason() == database_error::Reason::other && !std::exchange(m_isLost, true))
                    QMetaObject::invokeMethod(&m_waitForRoom, qOverload<>(&QTimer::start));
                break;
            }
        }
    }
    tellOnce(problem);
}

bool UserDataStore::change(const std::function<bool(Connection&)>& work, bool isTold)
{
    QString problem;
    std::promise<QString> answer;
    const auto then = [&answer](const QString& trouble) { answer.set_value(trouble); };
    const std::optional<bool> isMade =
        IsOpen() ? m_coming->Make({.owner = this, .work = work, .then = then}) : std::nullopt;
    bool isDone = isMade.value_or(false);
    if (!isMade) {
        isDone = changeFile(work, problem);
    } else if (isDone) {
        m_coming->Start();
        problem = answer.get_future().get();
        isDone = problem.isEmpty();
    }
    if (!problem.isEmpty()) {
        const std::lock_guard lock(m_mutex);
        m_problem = problem;
    }
    if (!problem.isEmpty() && isTold)
        emit failed(problem);
    return isDone;
}

bool UserDataStore::changeFile(const std::function<bool(Connection&)>& work, QString& problem)
{
    bool isDone = false;
    const auto change = [&] {
        const std::lock_guard lock(m_mutex);
        problem = m_database.is_open() ? QString() : m_problem;
        isDone = tryChange(m_database, m_path, work, problem);
    };
    m_coming ? m_coming->ChangeFile(change) : change();
    return isDone;
}

bool UserDataStore::tryChange(Connection& database, const QString& path, const std::function<bool(Connection&)>& work,
                              QString& problem)
{
    for (bool isAgain = false;; isAgain = true) {
        try {
            // Whoever was told that it can't be written may have seen to that.
            if (database.is_open() && sqlite3_db_readonly(database.handle(), "main") && canWriteDatabase(path)) {
                database.close();
                problem = open(database, path);
            }
            if (!database.is_open())
                return false;
            requireFileInPlace(database);
            beginChange(database);
            const bool isDone = work(database);
            database.execute(isDone ? "commit" : "rollback");
            return isDone;
        } catch (const std::exception& error) {
            undo(database);
            if (!isAgain && reconnect(database, path, error))
                continue;
            problem = explainTrouble(error, path);
            return false;
        }
    }
}

bool UserDataStore::changeWhileReading(std::function<bool(Connection&)> work)
{
    // There the reader is told at once.
    if (!IsOpen() || QThread::currentThread() != thread() || isDiskFull(m_path))
        return change(work);
    const auto then = [this](const QString& problem) {
        if (problem.isEmpty())
            return;
        emit failed(problem);
        QMetaObject::invokeMethod(this, &UserDataStore::opened, Qt::QueuedConnection);
    };
    const std::optional<bool> isMade = m_coming->Make({.owner = this, .work = work, .then = then});
    if (!isMade)
        return change(work);
    m_comingTimer.start();
    return *isMade;
}

void UserDataStore::changeSoon(std::function<void(Connection&)> work, std::function<void(const QString&)> then)
{
    if (!IsOpen())
        return;
    m_coming->Add({.owner = this,
                   .work =
                       [work = std::move(work)](Connection& database) {
                           work(database);
                           return true;
                       },
                   .then =
                       [this, then = std::move(then)](const QString& problem) {
                           if (!problem.isEmpty())
                               QMetaObject::invokeMethod(&m_waitForRoom, [this] { WaitForRoom(); });
                           if (then)
                               then(problem);
                       }});
    m_comingTimer.start();
}

ComingChanges& UserDataStore::comingTo(const QString& path)
{
    static std::mutex opening;
    static auto* const all = new std::map<QString, ComingChanges>; // whoever closes last still needs it
    const std::lock_guard lock(opening);
    return all->try_emplace(path, path, write).first->second;
}

void UserDataStore::Finish() const
{
    if (m_coming)
        m_coming->Finish();
}

void UserDataStore::Finish(const QString& path)
{
    comingTo(path).Finish();
}

/// With a connection of its own, so that nobody who reads waits.
QString UserDataStore::write(const QString& path, const std::vector<ComingChanges::Change>& changes)
{
    QString problem;
    try {
        changes.front().owner->RequireFileInPlace();
        Connection database;
        problem = open(database, path);
        const auto work = [&changes](Connection& target) {
            for (const ComingChanges::Change& change : changes)
                change.Repeat(target);
            return true;
        };
        if (problem.isEmpty())
            tryChange(database, path, work, problem);
    } catch (const std::exception& error) {
        problem = explainTrouble(error, path);
    }
    return problem;
}

// --- backups

namespace
{

/// The whole content in one step: the target takes it as one transaction, even while others have it open.
void copyContent(Connection& source, Connection& target)
{
    sqlite3_backup* const backup = sqlite3_backup_init(target.handle(), "main", source.handle(), "main");
    if (backup)
        sqlite3_backup_step(backup, -1);
    if (!backup || sqlite3_backup_finish(backup) != SQLITE_OK)
        throw database_error(target);
}

struct Part {
    const char* own; ///< finds something that the reader has of the kind
    std::vector<const char*> tables;
};
const Part annotations{"select 1 from NOTES union all select 1 from BOOKMARKS",
                       {"NOTES", "NOTESWORDSEARCH", "CATEGORIES", "BOOKMARKS", "OUTLINES", "TAKEN"}};
const Part plans{"select 1 from PLAN where STARTDATE is not null or ISSYSTEM = 0",
                 {"DURATION", "PLAN", "SEGMENT", "SCHEDULE_ITEM"}};
const Part feeds{"select 1 from RSSCHANNEL", {"RSSCHANNEL", "RSSITEM"}};
const Part searches{"select 1 from RESULT where ID > 0", // that he has kept
                    {"PARAM", "PARAMBOOK", "PARAMBIBLE", "RESULT"}};

/// Takes the tables from another attached database. Each refers to those before it.
void replace(Connection& database, const Part& part, const std::string& other)
{
    for (const char* const table : std::views::reverse(part.tables))
        database.execute(std::string("delete from main.") + table);
    for (const std::string table : part.tables) {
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
    for (const Part& part : {plans, feeds, searches})
        if (database.execute_int("select not exists (" + std::string(part.own) + ")"))
            replace(database, part, "backup");
    transaction.commit();
}

} // namespace

namespace
{

/// The file `fresh` becomes the backup when it is complete. Nobody need have opened the source yet.
QString backUp(Connection& source, const QString& userData, const QString& backup, const QString& fresh)
{
    QString problem;
    {
        QString file = userData; // the one that gives trouble, if any does
        std::unique_ptr<QTemporaryDir> copy;
        Connection target;
        try {
            if (!source.is_open()) {
                copy = openWhereItLies(source, userData, Connection::Access::existing);
                source.set_busy_timeout(patience);
            }
            source.execute_int("pragma schema_version");
            file = backup;
            target.open(fresh);
            copyContent(source, target);
            keepInOneFile(target);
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
        removeJournals(backup);
        if (std::rename(QFile::encodeName(fresh), QFile::encodeName(followLinks(backup))) != 0)
            problem = tr("%1 can't be written.").arg(QDir::toNativeSeparators(backup));
    }
    return problem;
}

QString backUp(Connection& source, const QString& userData, const QString& backup)
{
    if (QFileInfo::exists(backup) && QFileInfo(backup) == QFileInfo(userData))
        return tr("%1 is the file itself. A backup needs another one.").arg(QDir::toNativeSeparators(backup));
    if (QFileInfo(backup).size() > 0 && !checkUserDataBackup(backup).isEmpty())
        return tr("%1 holds something else than notes and bookmarks, and was left as it is. Choose another name.")
            .arg(QDir::toNativeSeparators(backup));
    const auto clearAway = qScopeGuard([&] { removeUnfinished(backup); });
    return backUp(source, userData, backup, unfinished(backup));
}

void makeOfWhatIsLeft(const QString& damaged, const QString& path);
void mendReferences(Connection& database);

QString tellNoBackup(const QString& file)
{
    return tr("%1 is no backup of notes and bookmarks, or so damaged that none can be read.")
        .arg(QDir::toNativeSeparators(file));
}

} // namespace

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

QString backUpUserData(const QString& userData, const QString& backup)
{
    UserDataStore::Finish(userData);
    Connection source;
    return backUp(source, userData, backup);
}

QString UserDataStore::BackUp(const QString& backup) const
{
    Finish();
    const std::lock_guard lock(m_mutex);
    Connection closed;
    return backUp(m_database.is_open() ? m_database : closed, m_path, backup);
}

namespace
{

/// Writes what can still be read of a damaged backup into the file `whole`.
QString readDamaged(const QString& backup, const QString& whole)
{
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
        const bool hasContent = database.execute_int("select exists (" + std::string(annotations.own) + ")");
        return hasContent ? QString() : tellNoBackup(backup);
    } catch (const database_error& error) {
        return explain(error, whole);
    } catch (const std::exception& error) {
        return QString::fromUtf8(error.what());
    }
}

enum class BackupState { whole, damaged, newer, other };

BackupState findState(const QString& backup)
{
    try {
        std::unique_ptr<QTemporaryDir> copy;
        Connection database;
        copy = openWhereItLies(database, backup, Connection::Access::readOnly);
        requireOwnTables(database);
        const int version = database.execute_int("pragma user_version");
        if (version > currentVersion)
            return BackupState::newer;
        // It may come from anybody, so nothing in it may act by itself.
        const int active = database.execute_int("select count(*) from sqlite_master "
                                                "where type not in ('table', 'index') or sql like 'create virtual%'");
        if (version <= 0 || active > 0)
            return BackupState::other;
        return database.execute_string("pragma quick_check(1)") == "ok" ? BackupState::whole : BackupState::damaged;
    } catch (const database_error&) {
        return BackupState::damaged;
    }
}

} // namespace

QString checkUserDataBackup(const QString& backup)
{
    switch (findState(backup)) {
    case BackupState::whole:
        return {};
    case BackupState::damaged:
        return readDamaged(backup, QTemporaryDir().filePath(QStringLiteral("whole.db3")));
    case BackupState::newer:
        return tr("%1 was written by a newer version of this program.").arg(QDir::toNativeSeparators(backup));
    default:
        return tellNoBackup(backup);
    }
}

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
    problem = findState(backup) == BackupState::damaged ? readDamaged(backup, fresh)
                                                        : backUp(source, backup, fresh, unfinishedCopy(userData));
    if (problem.isEmpty()) {
        Connection copy;
        problem = open(copy, fresh);
        if (!problem.isEmpty() && !isDiskFull(fresh))
            problem = tellNoBackup(backup);
    }
    if (problem.isEmpty()) {
        Connection database;
        problem = open(database, userData);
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
            if (!former.isEmpty() && error.reason() != database_error::Reason::damaged)
                QFile::remove(former); // all of it is where it was
        }
    }
    return problem;
}

// --- damage

namespace
{

/// What refers to something that is lost goes, but a bookmark only leaves its category. The words of notes are entered
/// anew.
void mendReferences(Connection& database)
{
    sqlite3x::sqlite3_txn transaction(database);
    database.execute("delete from NOTESWORDSEARCH");
    database.execute("update BOOKMARKS set CATEGORY = null where CATEGORY not in (select PKID from CATEGORIES)");
    // Others may refer to those.
    for (bool isWhole = false; !isWhole;) {
        std::vector<std::pair<std::string, std::int64_t>> lost;
        sqlite3x::sqlite3_statement check(database, "pragma foreign_key_check");
        for (sqlite3x::sqlite3_cursor row = check.execute_reader(); row.read();)
            lost.emplace_back(row.get_string(0), row.get_int64(1));
        for (const auto& [table, key] : lost)
            changeRows(database, "delete from " + table + " where rowid = ?", key);
        isWhole = lost.empty();
    }
    indexNotes(database);
    transaction.commit();
}

/// Throws when the disk has no room for a second file, for instance.
void makeOfWhatIsLeft(const QString& damaged, const QString& path)
{
    Connection database;
    if (const QString problem = open(database, path); !problem.isEmpty())
        throw std::runtime_error(problem.toStdString());
    carryOver(damaged, database);
    mendReferences(database);
}

/// Searches in notes can be made ready again, so their many words aren't looked at.
std::vector<std::string> tablesToCheck(Connection& database)
{
    requireOwnTables(database);
    if (database.execute_int("pragma user_version") > currentVersion)
        return {};
    return {"NOTES", "CATEGORIES", "BOOKMARKS", "PLAN", "SEGMENT", "SCHEDULE_ITEM", "RSSCHANNEL"};
}

} // namespace

QString pathForFormerAnnotations(const QString& userData)
{
    const QString now = QDateTime::currentDateTime().toString(QStringLiteral("yyyy-MM-dd HH.mm.ss"));
    return unusedPath(QFileInfo(userData).dir().filePath(tr("Annotations before %1").arg(now)), QStringLiteral(".db3"));
}

bool isLocked(const QString& userData)
{
    try {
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
        told += u' ' + tr("\"Import Annotations\" brings what is missing.");
    if (!needsRescue(userData, tablesToCheck))
        return told;
    try {
        const QString kept = rescueDatabase(userData, [&](const QString& path) { makeOfWhatIsLeft(userData, path); });
        Connection database(userData, Connection::Access::existing);
        const int notes = database.execute_int("select count(*) from NOTES");
        const int marks = database.execute_int("select count(*) from BOOKMARKS");
        return tr("%1, which holds your notes, bookmarks and reading plans, was damaged. It is kept as %2. What could "
                  "still be read is carried over (notes: %3, bookmarks and highlights: %4). If something is missing, "
                  "restore a backup of your annotations.")
            .arg(file, QFileInfo(kept).fileName())
            .arg(notes)
            .arg(marks);
    } catch (const std::exception& error) {
        qWarning("%s: %s", qPrintable(userData), error.what());
        return tr("%1, which holds your notes, bookmarks and reading plans, is damaged, and there is no place beside "
                  "it "
                  "for what can still be read. Make room on the disk, or make the folder writable, and start again.")
            .arg(file);
    }
}

} // namespace lm
