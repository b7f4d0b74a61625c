#include "base/DatabaseCopy.h"

#include <QDateTime>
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
    const QString other = path + QDateTime::currentDateTime().toString(QStringLiteral("'.damaged-'yyyyMMdd-HHmmss"));
    for (const char* part : {"", "-wal", "-shm"}) {
        const QString end = QLatin1String(part);
        if (QFile::exists(path + end) && !QFile::rename(path + end, other + end))
            return {};
    }
    return other;
}
