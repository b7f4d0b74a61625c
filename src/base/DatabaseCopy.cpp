/*
 * Copies, creates, opens and renames SQLite databases together with the files that belong beside
 * them. Those neighbours are named after the real file, so links are followed before they are
 * looked for. openWhereItLies() joins the pieces: where canWriteDatabase() says no, it opens a
 * copy in a temporary folder, else it may call beginDatabase() before it opens the file itself.
 * What is still being made has a name of its own, which removeDatabase() clears first.
 */
#include "base/DatabaseCopy.h"

#include "base/SafeFile.h"

#include <QDeadlineTimer>
#include <QFileInfo>

#include <sqlite3.h>

#include <filesystem>
#include <mutex>

/// A database, and what a killed program leaves beside it that belongs to its content. The last one comes from earlier
/// versions.
static constexpr const char* parts[] = {"", "-journal", "-wal"};

bool lm::copyDatabase(const QString& path, const QString& to)
{
    const QString from = followLinks(path); // there SQLite has its journal
    std::error_code unknown;
    const auto room = std::filesystem::space(QFile::encodeName(QFileInfo(to).path()).toStdString(), unknown).available;
    // Counts the main file only; if a journal no longer fits, copying it fails below. When the
    // free space can't be told, the copy is simply tried.
    if (!unknown && room < std::uintmax_t(QFileInfo(from).size()))
        return false; // else the disk would be full first
    for (const char* const name : parts) {
        const auto part = QLatin1String(name);
        // A journal is often missing, but a missing database isn't skipped: its copy fails, and so
        // does the whole.
        if (!part.isEmpty() && !QFile::exists(from + part))
            continue;
        if (!QFile::copy(from + part, to + part))
            return false;
        // QFile::copy() takes the permissions along, so the copy of a read-only file couldn't be
        // written either.
        QFile::setPermissions(to + part, QFile::ReadOwner | QFile::WriteOwner);
    }
    return true;
}

/// By the open file: SQLite would read it page by page, and another one that is closed would take its locks along.
bool lm::copyToMemory(sqlite3x::sqlite3_connection& from, sqlite3x::sqlite3_connection& to,
                      std::chrono::milliseconds patience)
{
    sqlite3_file* file = nullptr;
    sqlite3_int64 size = 0;
    if (sqlite3_file_control(from.handle(), "main", SQLITE_FCNTL_FILE_POINTER, &file) != SQLITE_OK || !file->pMethods ||
        file->pMethods->xFileSize(file, &size) != SQLITE_OK || size == 0)
        return false;
    // Has to come from SQLite's own allocator, because SQLite frees it later.
    std::unique_ptr<unsigned char, decltype(&sqlite3_free)> bytes(
        static_cast<unsigned char*>(sqlite3_malloc64(sqlite3_uint64(size))), sqlite3_free);
    const QDeadlineTimer end(patience);
    constexpr sqlite3_int64 step = 1 << 20;
    // Reads 1 MiB at a time to look at the clock in between: 2.5 MiB take three reads, the last of
    // 0.5 MiB. As size isn't 0, the loop runs at least once and so also notices a failed
    // allocation.
    for (sqlite3_int64 at = 0; at < size; at += step)
        if (!bytes || end.hasExpired() ||
            file->pMethods->xRead(file, bytes.get() + at, int(std::min(step, size - at)), at) != SQLITE_OK)
            return false;
    to.open(QStringLiteral(":memory:"));
    // With FREEONCLOSE SQLite owns the bytes even when this call fails, hence release(): keeping
    // them here would free them twice.
    return sqlite3_deserialize(to.handle(), "main", bytes.release(), size, size,
                               SQLITE_DESERIALIZE_FREEONCLOSE | SQLITE_DESERIALIZE_RESIZEABLE) == SQLITE_OK;
}

static QString removeDatabase(const QString& path)
{
    QFile::remove(path);
    lm::removeJournals(path);
    return path;
}

void lm::beginDatabase(const QString& path)
{
    // Threads share the one ".begun" name; without the lock, one could remove what another is just
    // making.
    static std::mutex one;
    const std::lock_guard lock(one);
    if (QFile::exists(path) || path == QStringLiteral(":memory:"))
        return;
    const QString place = followLinks(path);
    const QString fresh = removeDatabase(place + QStringLiteral(".begun")); // a copy may lie beside it by its own name
    // Even setting 0 makes SQLite write the first page, so the file isn't empty when it gets its
    // real name.
    sqlite3x::sqlite3_connection(fresh).execute("pragma user_version = 0");
    QFile::rename(fresh, place); // unless another program was faster
}

bool lm::canWriteDatabase(const QString& path)
{
    return QFileInfo(path).isWritable() && QFileInfo(QFileInfo(followLinks(path)).path()).isWritable();
}

std::unique_ptr<QTemporaryDir> lm::openWhereItLies(sqlite3x::sqlite3_connection& database, const QString& path,
                                                   sqlite3x::sqlite3_connection::Access access)
{
    // To read it, SQLite wants to write beside it.
    if (QFile::exists(path) && !canWriteDatabase(path)) {
        // If the copy fails, this folder is removed at the end of the block, and the database is
        // opened in its place after all.
        auto folder = std::make_unique<QTemporaryDir>();
        const QString copy = folder->filePath(QFileInfo(path).fileName());
        if (copyDatabase(path, copy)) {
            database.open(copy, sqlite3x::sqlite3_connection::Access::readOnly);
            return folder;
        }
    }
    if (access == sqlite3x::sqlite3_connection::Access::create)
        beginDatabase(path);
    database.open(path, access);
    return nullptr;
}

QString lm::setAside(const QString& database)
{
    const QString path = followLinks(database);
    const QString other = pathForDamaged(path);
    for (const char* const name : parts) {
        const auto part = QLatin1String(name);
        // The database is renamed first. If its journal can't follow, the database takes its old
        // name back, so that the two stay together.
        if (QFile::exists(path + part) && !QFile::rename(path + part, other + part)) {
            QFile::rename(other, path);
            return {};
        }
    }
    removeJournals(path);
    return other;
}

QString lm::unfinished(const QString& path)
{
    return removeDatabase(followLinks(path) + QStringLiteral(".new"));
}

QString lm::unfinishedCopy(const QString& path)
{
    return removeDatabase(followLinks(path) + QStringLiteral(".copy"));
}

void lm::removeUnfinished(const QString& path)
{
    unfinished(path);
    unfinishedCopy(path);
}

void lm::removeJournals(const QString& path)
{
    // "-shm" is removed here but not copied above: it is only an index to "-wal", which SQLite
    // builds anew.
    for (const char* part : {"-wal", "-shm", "-journal"})
        QFile::remove(followLinks(path) + QLatin1String(part));
}
