#include "base/DatabasePlace.h"

#include "base/DatabaseCopy.h"
#include "base/Sqlite.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QTemporaryFile>

#include <sqlite3.h>

#include <cerrno>

#include <fcntl.h>

namespace
{

bool hasMoved(const sqlite3x::sqlite3_connection& database)
{
    int hasMoved = 0;
    sqlite3_file_control(database.handle(), "main", SQLITE_FCNTL_HAS_MOVED, &hasMoved);
    return hasMoved != 0;
}

QString replaced(const QString& path)
{
    return path + QStringLiteral(".replaced");
}

/// Whether the journal at the path is the one that the database writes: each begins with numbers of its own.
bool isOwnJournal(const sqlite3x::sqlite3_connection& database, const QString& path)
{
    constexpr int headerSize = 32;
    sqlite3_file* journal = nullptr;
    sqlite3_file_control(database.handle(), "main", SQLITE_FCNTL_JOURNAL_POINTER, &journal);
    QByteArray header(headerSize, '\0');
    QFile file(path);
    return journal && journal->pMethods &&
           journal->pMethods->xRead(journal, header.data(), headerSize, 0) == SQLITE_OK && file.open(QFile::ReadOnly) &&
           file.read(headerSize) == header;
}

} // namespace

void lm::requireFileInPlace(const sqlite3x::sqlite3_connection& database)
{
    if (hasMoved(database))
        throw std::runtime_error("it was deleted or replaced while the program had it open. Copy what you are writing "
                                 "to another program, then start this one again");
}

void lm::leaveReplacedFile(sqlite3x::sqlite3_connection& database)
{
    const QString path = QString::fromUtf8(sqlite3_db_filename(database.handle(), "main"));
    if (!hasMoved(database) || !QFile::exists(path) || !isOwnJournal(database, path + QStringLiteral("-wal")))
        return;
    try {
        QFile::remove(replaced(path));
        sqlite3x::sqlite3_statement(database, "vacuum into ?").bind_all(replaced(path)).execute();
    } catch (const sqlite3x::database_error& error) {
        qWarning("%s: %s", qPrintable(replaced(path)), error.what());
        QFile::remove(replaced(path));
    }
    removeJournals(path);
}

QString lm::tellReplaced(const QString& path, const QString& name)
{
    const QString kept =
        name.isEmpty() ? replaced(path) + QDateTime::currentDateTime().toString(QStringLiteral("-yyyyMMdd-HHmmss"))
                       : name;
    if (!QFile::rename(replaced(path), kept))
        return {};
    return QCoreApplication::translate("DatabaseOwner",
                                       "While this program was open, another one put another version in the place of "
                                       "%1. You see that one now. What you had here is kept as %2.")
        .arg(QDir::toNativeSeparators(path), QFileInfo(kept).fileName());
}

bool lm::canLockFiles(const QString& folder)
{
    QTemporaryFile file(folder + QStringLiteral("/lock-XXXXXX"));
    struct flock lock {
    };
    lock.l_type = F_WRLCK;
    return !file.open() || fcntl(file.handle(), F_SETLK, &lock) == 0 || errno == EAGAIN || errno == EACCES;
}

QString lm::explainLocked(const QString& path)
{
    const char* const reason =
        canLockFiles(QFileInfo(path).path())
            ? QT_TRANSLATE_NOOP("DatabaseOwner", "%1 is in use by another program. Close it, and try again.")
            : QT_TRANSLATE_NOOP("DatabaseOwner", "%1 lies on a disk that can't lock files, so nothing can be written "
                                                 "there safely. Keep your data on another disk; the environment "
                                                 "variables LANTERNIST_DATA and LANTERNIST_SHARED name its folders.");
    return QCoreApplication::translate("DatabaseOwner", reason).arg(QDir::toNativeSeparators(path));
}
