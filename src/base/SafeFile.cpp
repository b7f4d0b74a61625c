#include "base/SafeFile.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QSaveFile>

namespace lm
{

FileError::FileError(const QString& path, const QString& reason)
    : std::runtime_error(QStringLiteral("%1: %2").arg(QDir::toNativeSeparators(path), reason).toStdString())
{
}

void writeFile(const QString& path, QByteArrayView bytes)
{
    QDir().mkpath(QFileInfo(path).absolutePath());
    QSaveFile file(path);
    // Without the flush, a small file that the disk has no room for would be committed empty.
    const bool written =
        file.open(QIODevice::WriteOnly) && file.write(bytes.data(), bytes.size()) == bytes.size() && file.flush();
    if (!written || !file.commit())
        throw FileError(path, file.errorString());
}

QByteArray readFile(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        throw FileError(path, file.errorString());
    const QByteArray bytes = file.readAll();
    if (file.error() != QFileDevice::NoError)
        throw FileError(path, file.errorString());
    return bytes;
}

} // namespace lm
