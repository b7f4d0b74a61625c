#include "books/DiriImageLoader.h"

#include "base/BookPath.h"

#include <QFile>

CLMMemBuf CLMDiriImageLoader::GetImageData(const CLMMediaLocation& picture) const
{
    QFile file(FindDiriPictureFile(picture));
    return file.open(QIODevice::ReadOnly) ? CLMMemBuf(file.readAll()) : CLMMemBuf();
}

QString CLMDiriImageLoader::FindDiriPictureFile(const CLMMediaLocation& picture) const
{
    const QString name = lm::relativeBookPath(QString::fromStdString(picture.GetPath()));
    const QString stem = name.left(name.indexOf(u'.', name.lastIndexOf(u'/') + 1));
    for (const QString& candidate : {name, stem + ".cmp", stem + ".bmp", stem + ".jpg"}) {
        const QString file = lm::findBookFile(m_folder, candidate);
        if (!file.isEmpty())
            return file;
    }
    return {};
}
