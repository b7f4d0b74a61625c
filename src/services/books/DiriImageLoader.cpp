/*
 * Finds the file behind a picture's location in the book's folder and reads it whole. A file that
 * Qt can draw wins over an earlier one that it can't.
 */
#include "books/DiriImageLoader.h"

#include "base/BookPath.h"

#include <QFile>
#include <QtGui/QImageReader>

namespace
{

bool canBeDrawn(const QString& file)
{
    QImageReader reader(file);
    reader.setDecideFormatFromContent(true);
    return reader.canRead();
}

} // namespace

CLMMemBuf CLMDiriImageLoader::GetImageData(const CLMMediaLocation& picture) const
{
    const QString path = FindDiriPictureFile(picture);
    QFile file(path);
    return !path.isEmpty() && file.open(QIODevice::ReadOnly) ? CLMMemBuf(file.readAll()) : CLMMemBuf();
}

QString CLMDiriImageLoader::FindDiriPictureFile(const CLMMediaLocation& picture) const
{
    const QString name = lm::relativeBookPath(QString::fromStdString(picture.GetPath()));
    // The dot is sought behind the last slash, so "a.b/c.d.jpg" gives "a.b/c"; a name without a
    // dot stays whole.
    const QString stem = name.left(name.indexOf(u'.', name.lastIndexOf(u'/') + 1));
    QString found;
    for (const QString& candidate : {name, stem + ".cmp", stem + ".bmp", stem + ".jpg", stem + ".png"}) {
        const QString file = lm::findBookFile(m_folder, candidate);
        if (file.isEmpty())
            continue;
        if (canBeDrawn(file))
            return file;
        // Returned only when no other candidate can be drawn.
        if (found.isEmpty())
            found = file;
    }
    return found;
}
