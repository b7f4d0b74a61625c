#include "base/DatabaseCopy.h"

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
