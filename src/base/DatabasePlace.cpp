#include "base/DatabasePlace.h"

#include "base/Sqlite.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QTemporaryFile>

#include <sqlite3.h>

#include <cerrno>

#include <fcntl.h>

namespace
{

void requirePlace(bool isThere)
{
    if (!isThere)
        throw std::runtime_error("it was deleted or replaced while the program had it open. Copy what you are writing "
                                 "to another program, then start this one again");
}

} // namespace

void lm::requireFileInPlace(const sqlite3x::sqlite3_connection& database)
{
    int hasMoved = 0;
    sqlite3_file_control(database.handle(), "main", SQLITE_FCNTL_HAS_MOVED, &hasMoved);
    requirePlace(!hasMoved);
}

void lm::requireFileInPlace(const QString& path)
{
    requirePlace(QFile::exists(path));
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
