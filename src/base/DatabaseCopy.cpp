#include "base/DatabaseCopy.h"

#include "base/SafeFile.h"

#include <QFileInfo>

#include <filesystem>

/// A database, and what a killed program leaves beside it that belongs to its content. The last one comes from earlier
/// versions.
static constexpr const char* parts[] = {"", "-journal", "-wal"};

bool lm::copyDatabase(const QString& path, const QString& to)
{
    const QString from = followLinks(path); // there SQLite has its journal
    std::error_code unknown;
    const auto room = std::filesystem::space(QFile::encodeName(QFileInfo(to).path()).toStdString(), unknown).available;
    if (!unknown && room < std::uintmax_t(QFileInfo(from).size()))
        return false; // else the disk would be full first
    for (const char* const name : parts) {
        const auto part = QLatin1String(name);
        if (!part.isEmpty() && !QFile::exists(from + part))
            continue;
        if (!QFile::copy(from + part, to + part))
            return false;
        QFile::setPermissions(to + part, QFile::ReadOwner | QFile::WriteOwner);
    }
    return true;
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
        auto folder = std::make_unique<QTemporaryDir>();
        const QString copy = folder->filePath(QFileInfo(path).fileName());
        if (copyDatabase(path, copy)) {
            database.open(copy, sqlite3x::sqlite3_connection::Access::readOnly);
            return folder;
        }
    }
    database.open(path, access);
    return nullptr;
}

QString lm::setAside(const QString& database)
{
    const QString path = followLinks(database);
    const QString other = pathForDamaged(path);
    for (const char* const name : parts) {
        const auto part = QLatin1String(name);
        if (QFile::exists(path + part) && !QFile::rename(path + part, other + part)) {
            QFile::rename(other, path);
            return {};
        }
    }
    removeJournals(path);
    return other;
}

static QString removeDatabase(const QString& path)
{
    QFile::remove(path);
    lm::removeJournals(path);
    return path;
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
    for (const char* part : {"-wal", "-shm", "-journal"})
        QFile::remove(followLinks(path) + QLatin1String(part));
}
