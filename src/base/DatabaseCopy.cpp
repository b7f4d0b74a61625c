#include "base/DatabaseCopy.h"

#include <QDateTime>
#include <QFile>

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
