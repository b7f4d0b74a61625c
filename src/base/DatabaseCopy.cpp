#include "base/DatabaseCopy.h"

#include "base/SafeFile.h"

#include <QFileInfo>

bool lm::copyDatabase(const QString& from, const QString& to)
{
    for (const QString& part : {QString(), QStringLiteral("-wal")}) {
        if (!part.isEmpty() && !QFile::exists(from + part))
            continue;
        if (!QFile::copy(from + part, to + part))
            return false;
        QFile::setPermissions(to + part, QFile::ReadOwner | QFile::WriteOwner);
    }
    return true;
}

std::unique_ptr<QTemporaryDir> lm::openWhereItLies(sqlite3x::sqlite3_connection& database, const QString& path,
                                                   sqlite3x::sqlite3_connection::Access access)
{
    const QFileInfo file(path);
    // To read it, SQLite wants to write beside it.
    if (file.exists() && !(file.isWritable() && QFileInfo(file.path()).isWritable())) {
        auto folder = std::make_unique<QTemporaryDir>();
        const QString copy = folder->filePath(file.fileName());
        if (copyDatabase(path, copy)) {
            database.open(copy, sqlite3x::sqlite3_connection::Access::readOnly);
            return folder;
        }
    }
    database.open(path, access);
    return nullptr;
}

QString lm::setAside(const QString& path)
{
    const QString other = pathForDamaged(path), journal = QStringLiteral("-wal");
    const bool hasJournal = QFileInfo(path + journal).size() > 0;
    if (QFile::exists(path) && !QFile::rename(path, other))
        return {};
    if (hasJournal && !QFile::rename(path + journal, other + journal)) {
        QFile::rename(other, path);
        return {};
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
    return removeDatabase(path + QStringLiteral(".new"));
}

QString lm::unfinishedCopy(const QString& path)
{
    return removeDatabase(path + QStringLiteral(".copy"));
}

void lm::removeUnfinished(const QString& path)
{
    unfinished(path);
    unfinishedCopy(path);
}

void lm::removeJournals(const QString& path)
{
    for (const char* part : {"-wal", "-shm", "-journal"})
        QFile::remove(path + QLatin1String(part));
}
