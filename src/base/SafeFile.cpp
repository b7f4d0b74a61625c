#include "base/SafeFile.h"

#include "base/Drive.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QSaveFile>

#include <cerrno>

#include <fcntl.h>
#include <unistd.h>

namespace lm
{

/// The system says of a full disk that there is "no space left on device". Whatever failed with a file that one may not
/// read, such as one that came back from a backup as somebody else's, nothing is wrong with it.
static QString inSimpleWords(const QString& path, const QString& reason)
{
    if (reason == qt_error_string(ENOSPC))
        return QStringLiteral("the disk is full; make room on it");
    const QFileInfo file(path);
    const QFileInfo refusing = file.exists() ? file : QFileInfo(file.path());
    const bool isRefused = reason == qt_error_string(EACCES) || (file.exists() && !file.isReadable());
    return isRefused && refusing.ownerId() != geteuid() && !refusing.owner().isEmpty()
               ? QStringLiteral("%1 belongs to %2, who has to let you use it")
                     .arg(refusing.fileName(), refusing.owner())
               : reason;
}

FileError::FileError(const QString& path, const QString& reason)
    : std::runtime_error(
          QStringLiteral("%1: %2").arg(QDir::toNativeSeparators(path), inSimpleWords(path, reason)).toStdString())
{
}

bool writeAll(QFileDevice& file, QByteArrayView bytes)
{
    while (!bytes.isEmpty()) {
        const qint64 written = file.write(bytes.data(), bytes.size());
        if (written <= 0)
            return false;
        bytes = bytes.sliced(written);
    }
    return file.flush() || file.flush(); // where a part had room, only the rest is refused with a reason
}

void writeFile(const QString& path, QByteArrayView bytes)
{
    if (isDriveAway(path))
        throw FileError(path, QStringLiteral("its disk isn't there"));
    QDir().mkpath(QFileInfo(path).absolutePath());
    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly) || !writeAll(file, bytes) || !file.commit())
        throw FileError(path, file.errorString());
    writeOut(path);
}

void writeOut(const QString& path)
{
    for (const QString& part : {path, QFileInfo(path).absolutePath()}) {
        const int file = open(QFile::encodeName(part), O_RDONLY | O_CLOEXEC);
        if (file < 0)
            continue;
        fsync(file);
        close(file);
    }
}

QByteArray readFile(const QString& path)
{
    // Whoever opens a pipe waits for what never comes.
    if (const QFileInfo info(path); info.exists() && !info.isFile())
        throw FileError(path, QStringLiteral("this is no file"));
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        throw FileError(path, file.errorString());
    const QByteArray bytes = file.readAll();
    if (file.error() != QFileDevice::NoError)
        throw FileError(path, file.errorString());
    return bytes;
}

QString followLinks(const QString& path)
{
    constexpr int mostLinks = 40; // as the system has it; they may lead in a circle
    QFileInfo file(path);
    for (int i = 0; i < mostLinks && file.isSymLink(); ++i)
        file.setFile(file.symLinkTarget());
    return file.filePath();
}

QString unusedPath(const QString& path, const QString& ending)
{
    QString unused = path + ending;
    for (int i = 2; QFile::exists(unused); ++i)
        unused = path + u'-' + QString::number(i) + ending;
    return unused;
}

QString pathForDamaged(const QString& path)
{
    return unusedPath(path + QDateTime::currentDateTime().toString(QStringLiteral("'.damaged-'yyyyMMdd-HHmmss")));
}

} // namespace lm
