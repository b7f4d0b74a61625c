/*
 * Serves the files of the built-in folder by number or by name. The loaders turn their argument
 * into a key for load(), which looks it up in a table built on first use and joins the parts of
 * the file; a missing file gives empty bytes, which makeBuffer() turns into null.
 */
#include "base/Resources.h"

#include <QDir>
#include <QHash>

// Outside of any namespace, as Qt wants it.
static void initResources()
{
    Q_INIT_RESOURCE(lanternist);
}

namespace
{

const QString folder = QStringLiteral(":/binary/");

/// From number, or name in lower case, to file name.
QHash<QString, QString> resourceFiles()
{
    // Until the resources are registered, the folder may look empty.
    initResources();
    QHash<QString, QString> files;
    for (const QString& file : QDir(folder).entryList(QDir::Files)) {
        files.insert(file.toLower(), file);
        const QString number = file.section(u'.', 0, 0);
        bool isNumber = false;
        number.toInt(&isNumber);
        if (isNumber)
            files.insert(number, file);
    }
    return files;
}

QByteArray read(const QString& name)
{
    QFile file(folder + name);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

QByteArray load(const QString& key)
{
    static const QHash<QString, QString> files = resourceFiles();
    if (!files.contains(key))
        return {};
    const QString name = files.value(key);
    // For "lmpage.js" the parts lie in "lmpage/". They come in order of their names, with the file
    // itself last; without such a folder the list is empty.
    const QString parts = name.section(u'.', 0, 0) + u'/';
    QByteArray bytes;
    for (const QString& part : QDir(folder + parts).entryList(QDir::Files, QDir::Name))
        bytes += read(parts + part);
    return bytes + read(name);
}

CLMMemBufPtr makeBuffer(QByteArray bytes)
{
    return bytes.isEmpty() ? nullptr : std::make_shared<CLMMemBuf>(std::move(bytes));
}

} // namespace

std::string LoadBinaryResource(int id)
{
    return load(QString::number(id)).toStdString();
}

CLMMemBufPtr LoadResourceById(int id)
{
    return makeBuffer(load(QString::number(id)));
}

CLMMemBufPtr LoadResourceByName(const QString& name)
{
    return makeBuffer(load(name.toLower()));
}

QString GetResourceFile(const QString& path)
{
    initResources();
    return QStringLiteral(":/") + path;
}
