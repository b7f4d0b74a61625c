#include "base/DatabasePlace.h"

#include "base/SafeFile.h"
#include "base/Sqlite.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QFileSystemWatcher>
#include <QRegularExpression>
#include <QTemporaryFile>
#include <QThread>
#include <QUrl>

#include <sqlite3.h>

#include <array>
#include <cerrno>
#include <climits>
#include <filesystem>
#include <map>
#include <mutex>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{

bool hasMoved(const sqlite3x::sqlite3_connection& database)
{
    int hasMoved = 0;
    sqlite3_file_control(database.handle(), "main", SQLITE_FCNTL_HAS_MOVED, &hasMoved);
    return hasMoved != 0;
}

/// Without links. The folder may have been deleted with all that it holds.
QString findFolder(const QFileInfo& folder)
{
    if (folder.exists() || folder.isRoot())
        return folder.canonicalFilePath();
    return findFolder(QFileInfo(folder.path())) + u'/' + folder.fileName();
}

QString withoutLinks(const QString& path)
{
    const QFileInfo file(path);
    return findFolder(QFileInfo(file.path())) + u'/' + file.fileName();
}

/// Where a file in the trash lay before, as file managers write down beside it; empty for any other file.
QString findFormerPlace(const QString& file)
{
    static const QRegularExpression trash("^(.*)/(Trash|\\.Trash-\\d+|\\.Trash/\\d+)/files/([^/]+)(.*)$");
    const QRegularExpressionMatch found = trash.match(file);
    QFile note(found.captured(1) + u'/' + found.captured(2) + "/info/" + found.captured(3) + ".trashinfo");
    if (!found.hasMatch() || !note.open(QIODevice::ReadOnly))
        return {};
    const QByteArray start = "Path=";
    for (const QByteArray& line : note.readAll().split('\n'))
        if (line.startsWith(start)) // on other disks it begins beside the trash
            return withoutLinks(QDir(found.captured(1))
                                    .absoluteFilePath(QUrl::fromPercentEncoding(line.sliced(start.size()).trimmed())) +
                                found.captured(4));
    return {};
}

using FileNumber = std::pair<dev_t, ino_t>;
std::mutex openedLock;
std::map<QString, FileNumber> opened; ///< by their paths: a file that is moved keeps its number

FileNumber numberOf(const QByteArray& file)
{
    struct stat facts {
    };
    return stat(file.constData(), &facts) == 0 ? FileNumber(facts.st_dev, facts.st_ino) : FileNumber();
}

/// Whether it is the one that was opened last at the place, which has no links.
bool isOpened(const QString& place, const QByteArray& file)
{
    const std::lock_guard lock(openedLock);
    const auto known = opened.find(place);
    return known != opened.end() && numberOf(file) == known->second;
}

/// The file that lay at the path while this program has it open and it is deleted or in the trash; -1 when there is
/// none.
int findRemoved(const QString& path)
{
    const QString place = withoutLinks(path);
    const QByteArray removed = QFile::encodeName(place) + " (deleted)";
    // Deleted where it had come with its folder, such as in a trash that was emptied.
    const auto isFileOfPlace = [&](const QByteArray& name, const std::filesystem::path& file) {
        return name.endsWith(removed.sliced(removed.lastIndexOf('/'))) && isOpened(place, file.c_str());
    };
    // Only their names: others may lie on a drive that sleeps.
    for (const auto& open : std::filesystem::directory_iterator("/proc/self/fd")) {
        std::array<char, PATH_MAX> target{};
        const ssize_t size = readlink(open.path().c_str(), target.data(), target.size());
        if (size <= 0)
            continue;
        const QByteArray name(target.data(), size);
        if (name == removed || isFileOfPlace(name, open.path()) || findFormerPlace(QFile::decodeName(name)) == place)
            return std::stoi(open.path().filename());
    }
    return -1;
}

/// The file that was opened at the path, and now lies somewhere outside of the folder; -1 when there is none.
int findMovedOut(const QString& path, const QString& folder)
{
    const QString place = withoutLinks(path);
    for (const auto& open : std::filesystem::directory_iterator("/proc/self/fd")) {
        const QByteArray link(open.path().c_str());
        if (!isOpened(place, link))
            continue;
        // On a disk that was taken out, nothing has its name.
        const QString present = QFile::symLinkTarget(QFile::decodeName(link));
        const bool isOut = !present.startsWith(withoutLinks(folder) + u'/') && QFile::exists(present);
        return isOut ? std::stoi(open.path().filename()) : -1;
    }
    return -1;
}

/// It isn't opened again: closing it would end the locks that SQLite has on it.
QByteArray readOpen(int file)
{
    struct stat facts {
    };
    QByteArray bytes(fstat(file, &facts) == 0 ? facts.st_size : 0, Qt::Uninitialized);
    return pread(file, bytes.data(), bytes.size(), 0) == bytes.size() ? bytes : QByteArray();
}

/// Whether there is such a file.
bool keep(int file, const QString& path)
{
    const QByteArray bytes = file < 0 ? QByteArray() : readOpen(file);
    if (bytes.isEmpty())
        return false;
    constexpr int tries = 10; // its folder may still be being deleted
    constexpr unsigned long moment = 20;
    for (int i = 0; i < tries; ++i) {
        try {
            QDir().mkpath(QFileInfo(path).path());
            // Each of several that have it open comes here. What was put back isn't lost.
            const auto has = [&bytes](const QString& file) {
                return QFile::exists(file) && lm::readFile(file) == bytes;
            };
            if (!has(path) && !has(lm::replacedFile(path)))
                lm::writeFile(lm::replacedFile(path), bytes);
            if (has(path) || has(lm::replacedFile(path)))
                break;
        } catch (const lm::FileError& error) {
            qWarning("%s", error.what());
        }
        QThread::msleep(moment);
    }
    return true;
}

/// What was replaced is kept at once: the program may be killed.
void watch(const QString& path)
{
    static auto* const watcher = [] {
        auto* const made = new QFileSystemWatcher(QCoreApplication::instance());
        QObject::connect(made, &QFileSystemWatcher::fileChanged, made, [made](const QString& changed) {
            if (!lm::keepReplacedFile(changed))
                return;
            made->removePath(changed);
            made->addPath(changed); // who opens it now has the new one
        });
        return made;
    }();
    watcher->addPath(path);
}

} // namespace

void lm::keepInOneFile(sqlite3x::sqlite3_connection& database)
{
    const QString path = QString::fromUtf8(sqlite3_db_filename(database.handle(), "main"));
    if (!path.isEmpty()) {
        const std::lock_guard lock(openedLock);
        opened[withoutLinks(path)] = numberOf(QFile::encodeName(path));
    }
    if (QCoreApplication::instance() && !path.isEmpty())
        QMetaObject::invokeMethod(QCoreApplication::instance(), [path] { watch(path); });
    database.execute("pragma journal_mode = delete");
    database.execute("pragma synchronous = extra");
    // Else a long change would keep readers out before its end.
    database.execute("pragma cache_spill = off");
    // Else it would also need room for temporary files, which may lie on another disk.
    database.execute("pragma temp_store = memory");
}

void lm::requireFileInPlace(const sqlite3x::sqlite3_connection& database)
{
    if (hasMoved(database) || database.is_cut_off())
        throw std::runtime_error("it was deleted or replaced while the program had it open. Copy what you are writing "
                                 "to another program, then start this one again");
}

bool lm::isConnectionDead(sqlite3x::sqlite3_connection& database, const std::exception& failure)
{
    using sqlite3x::database_error;
    const auto* const refusal = dynamic_cast<const database_error*>(&failure);
    // Whatever else SQLite calls it: of some disks it says that the database is damaged.
    if (!database.is_open() || (refusal && refusal->reason() == database_error::Reason::busy))
        return false;
    if (database.is_cut_off())
        return true;
    const char* const look = "pragma schema_version";
    try {
        database.execute_int(look);
        return false;
    } catch (const database_error&) {
    }
    try {
        const QString path = QString::fromUtf8(sqlite3_db_filename(database.handle(), "main"));
        sqlite3x::sqlite3_connection(path, sqlite3x::sqlite3_connection::Access::existing).execute_int(look);
        return true;
    } catch (const database_error&) {
        return false;
    }
}

QString lm::replacedFile(const QString& path)
{
    return followLinks(path) + QStringLiteral(".replaced");
}

void lm::keepReplacedFile(const sqlite3x::sqlite3_connection& database)
{
    // What can only be read is a copy in a folder that goes with it.
    if (hasMoved(database) && sqlite3_db_readonly(database.handle(), "main") == 0)
        keepReplacedFile(QString::fromUtf8(sqlite3_db_filename(database.handle(), "main")));
}

bool lm::keepReplacedFile(const QString& path)
{
    return keep(findRemoved(path), path);
}

void lm::putBackDeletedFile(const QString& path, const QString& folder)
{
    if (QFile::exists(path))
        return;
    if (!QFile::exists(replacedFile(path)) && !keepReplacedFile(path) && !folder.isEmpty())
        keep(findMovedOut(path, folder), path);
    QFile::rename(replacedFile(path), path);
}

QString lm::tellReplaced(const QString& path, const QString& name)
{
    const QString kept =
        name.isEmpty() ? replacedFile(path) + QDateTime::currentDateTime().toString(QStringLiteral("-yyyyMMdd-HHmmss"))
                       : name;
    if (!QFile::exists(replacedFile(path)))
        return {};
    QDir().mkpath(QFileInfo(kept).path());
    if (!QFile::rename(replacedFile(path), kept))
        return {};
    return QCoreApplication::translate("DatabaseOwner",
                                       "Another program replaced or deleted %1 while this one was open. What you had "
                                       "here is kept as %2.")
        .arg(QDir::toNativeSeparators(path), QDir::toNativeSeparators(kept));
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
