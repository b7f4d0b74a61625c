#include "base/ProgramData.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

#include <dlfcn.h>

namespace lm
{

/// Of the program, and of the library that another program may have this code from.
static QStringList ownFolders()
{
    QStringList folders{QCoreApplication::applicationDirPath()};
    Dl_info library{};
    dladdr(reinterpret_cast<const void*>(&ownFolders), &library);
    // A program is called by any name.
    if (const QString file = QFile::decodeName(library.dli_fname); QDir::isAbsolutePath(file))
        folders.append(QFileInfo(file).path());
    return folders;
}

QString programDataFile(const QString& name)
{
    const QString chosen = qEnvironmentVariable("LANTERNIST_PROGRAM_DATA");
    if (!chosen.isEmpty())
        return QDir(chosen).filePath(name);

    const QStringList places = ownFolders();
    for (const QString& place : places) {
        for (const char* folder : {"/data/", "/../data/", "/../share/lanternist/"}) {
            const QString path = QDir::cleanPath(place + QLatin1String(folder) + name);
            if (QFileInfo::exists(path))
                return path;
        }
    }
    return places.first() + QStringLiteral("/data/") + name;
}

} // namespace lm
