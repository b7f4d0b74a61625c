#include "userdata/UserData.h"

#include "base/DatabasePlace.h"
#include "base/Resources.h"

#include <QDateTime>
#include <QFileInfo>

#include <sqlite3.h>

#include <cstdio>

using sqlite3x::database_error;
using Connection = sqlite3x::sqlite3_connection;

namespace lm
{

namespace
{

constexpr int patience = 5000;

/// Each brings the tables from one version to the next. New ones are added at the end.
constexpr const char* scripts[] = {"userdata-1.sql", "userdata-2.sql", "userdata-3.sql"};
constexpr int currentVersion = std::size(scripts);

QString tr(const char* text)
{
    return UserDataStore::tr(text);
}

void undo(Connection& database)
{
    if (database.is_open() && !sqlite3_get_autocommit(database.handle()))
        sqlite3_exec(database.handle(), "rollback", nullptr, nullptr, nullptr);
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
    database.execute("commit");
}

QString explainOpening(const database_error& error, const QString& path)
{
    if (error.reason() != database_error::Reason::damaged)
        return explain(error, path);
    return tr("%1, which holds your notes, bookmarks and reading plans, is damaged. It was left as it is. Restore a "
              "backup of your annotations. If you have none, move the file to another place and start again: then you "
              "can write new ones.")
        .arg(QDir::toNativeSeparators(path));
}

/// What keeps the file from being used; the connection is closed then.
QString open(Connection& database, const QString& path)
{
    QString problem;
    try {
        database.open(path);
        database.set_busy_timeout(patience);
        if (database.execute_int("pragma user_version") > currentVersion) {
            problem = tr("%1 was written by a newer version of this program.").arg(QDir::toNativeSeparators(path));
        } else {
            database.execute("pragma journal_mode = wal");
            database.execute("pragma synchronous = full");
            database.execute("pragma foreign_keys = on");
            bringUpToDate(database);
        }
    } catch (const database_error& error) {
        problem = explainOpening(error, path);
        undo(database);
    }
    if (!problem.isEmpty())
        database.close();
    return problem;
}

} // namespace

// --- one owner

UserDataStore::~UserDataStore() = default;

bool UserDataStore::Open(const QString& path)
{
    {
        const std::lock_guard lock(m_mutex);
        m_database.close();
        m_path = path;
        m_problem = open(m_database, path);
    }
    const bool isOpen = IsOpen();
    if (isOpen)
        emit opened();
    return isOpen;
}

void UserDataStore::Close()
{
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
        if (!m_database.is_open())
            return;
        try {
            return work(m_database);
        } catch (const std::exception& error) {
            problem = m_problem = explain(error, m_path);
        }
    }
    tellOnce(problem);
}

bool UserDataStore::change(const std::function<bool(Connection&)>& work)
{
    QString problem;
    {
        const std::lock_guard lock(m_mutex);
        try {
            if (m_database.is_open()) {
                requireFileInPlace(m_database);
                m_database.execute("begin immediate");
                const bool isDone = work(m_database);
                m_database.execute(isDone ? "commit" : "rollback");
                return isDone;
            }
        } catch (const std::exception& error) {
            m_problem = explain(error, m_path);
            undo(m_database);
        }
        problem = m_problem;
    }
    emit failed(problem);
    return false;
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

bool isDamaged(const QString& path)
{
    Connection database;
    try {
        database.open(path, Connection::Access::existing);
        database.execute_int("select count(*) from sqlite_master");
        return false;
    } catch (const database_error& error) {
        return error.reason() == database_error::Reason::damaged;
    }
}

/// With the journal beside it, which would be read into the next file of that name.
QString moveAside(const QString& path)
{
    const QString suffix = QDateTime::currentDateTime().toString(QStringLiteral("'.damaged-'yyyyMMdd-HHmmss"));
    for (const char* part : {"", "-wal", "-shm"}) {
        const QString file = path + QLatin1String(part);
        if (QFile::exists(file) && !QFile::rename(file, path + suffix + QLatin1String(part)))
            return tr("%1 can't be written.").arg(QDir::toNativeSeparators(file));
    }
    return {};
}

} // namespace

QString backUpUserData(const QString& userData, const QString& backup)
{
    if (QFileInfo(backup) == QFileInfo(userData))
        return tr("%1 is the file itself. A backup needs another one.").arg(QDir::toNativeSeparators(backup));

    const QString unfinished = backup + QStringLiteral(".new");
    QFile::remove(unfinished);
    QString problem;
    {
        Connection source, target;
        try {
            source.open(userData, Connection::Access::existing);
            source.set_busy_timeout(patience);
            target.open(unfinished);
            copyContent(source, target);
            target.execute("pragma journal_mode = delete"); // one file, without others beside it
        } catch (const database_error& error) {
            problem = explain(error, source.is_open() ? backup : userData);
        }
    }
    if (problem.isEmpty() && std::rename(QFile::encodeName(unfinished), QFile::encodeName(backup)) != 0)
        problem = tr("%1 can't be written.").arg(QDir::toNativeSeparators(backup));
    if (!problem.isEmpty())
        QFile::remove(unfinished);
    return problem;
}

QString checkUserDataBackup(const QString& backup)
{
    const QString noBackup = tr("%1 is no backup of notes and bookmarks.").arg(QDir::toNativeSeparators(backup));
    try {
        Connection database(backup, Connection::Access::readOnly);
        if (database.execute_int("pragma user_version") > currentVersion)
            return tr("%1 was written by a newer version of this program.").arg(QDir::toNativeSeparators(backup));
        const int tables = database.execute_int("select count(*) from sqlite_master "
                                                "where type = 'table' and name in ('NOTES', 'BOOKMARKS')");
        return tables == 2 && database.execute_string("pragma quick_check(1)") == "ok" ? QString() : noBackup;
    } catch (const database_error&) {
        return noBackup;
    }
}

QString restoreUserData(const QString& backup, const QString& userData)
{
    QString problem = checkUserDataBackup(backup);
    if (!problem.isEmpty())
        return problem;

    // A copy is brought up to date first: what goes wrong until then goes wrong beside the user's data.
    const QString fresh = userData + QStringLiteral(".new");
    problem = backUpUserData(backup, fresh);
    if (problem.isEmpty()) {
        Connection source, target;
        problem = open(source, fresh);
        if (problem.isEmpty() && isDamaged(userData))
            problem = moveAside(userData);
        if (problem.isEmpty())
            problem = open(target, userData);
        try {
            if (problem.isEmpty())
                copyContent(source, target);
        } catch (const database_error& error) {
            problem = explain(error, userData);
        }
    }
    QFile::remove(fresh);
    return problem;
}

} // namespace lm
