#include "base/ProgramData.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

namespace lm
{

QString programDataFile(const QString& name)
{
    const QString chosen = qEnvironmentVariable("LANTERNIST_PROGRAM_DATA");
    if (!chosen.isEmpty())
        return QDir(chosen).filePath(name);

    const QDir program(QCoreApplication::applicationDirPath());
    for (const char* folder : {"data", "../data", "../share/lanternist"}) {
        const QString path = QDir::cleanPath(program.filePath(QLatin1String(folder) + u'/' + name));
        if (QFileInfo::exists(path))
            return path;
    }
    return program.filePath(QStringLiteral("data/") + name);
}

} // namespace lm
