/*
 * Reads what the clipboard or a dragged object brings into a text. Pictures, from a file or from
 * copied data, end in one function that checks them, shrinks or converts them where needed, and
 * returns a data address. The other functions tell beforehand what there is: copied files,
 * pictures that a page couldn't load, or a clipboard that doesn't answer. An empty result stands
 * for "nothing usable" throughout.
 */
#include "web/Copied.h"

#include <QBuffer>
#include <QClipboard>
#include <QElapsedTimer>
#include <QFile>
#include <QGuiApplication>
#include <QImageReader>
#include <QMimeData>
#include <QMimeDatabase>
#include <QRegularExpression>
#include <QSet>

#include <algorithm>

/// The address that holds a picture; empty for a damaged one. What a camera makes is larger than any sheet of paper
/// shows, and a text with several such photos would stop its page.
static QString addressOf(QByteArray picture, QString kind)
{
    constexpr int longestSide = 1600;
    constexpr int quality = 85;
    constexpr qsizetype large = 1 << 20;
    constexpr qsizetype largest = 8 * large;
    constexpr qint64 manyPixels = 16'000'000; // a sheet that is scanned with 600 dpi has twice as many
    QBuffer file(&picture);
    QImageReader reader(&file);
    // Scanners and phones have others.
    static const QSet<QString> kindsOfPages{"image/png",  "image/jpeg",    "image/gif",
                                            "image/bmp",  "image/webp",    "image/avif",
                                            "image/apng", "image/svg+xml", "image/vnd.microsoft.icon"};
    const bool isForPages = kindsOfPages.contains(kind);
    // A kind that pages show but Qt has no reader for goes through unchecked; all others must be
    // readable here. Such a kind has no known size, so width and height are -1, it doesn't count
    // as large, and it stays as it is.
    if ((!isForPages || QImageReader::supportedMimeTypes().contains(kind.toLatin1())) && !reader.canRead())
        return {};
    if (!isForPages && reader.imageCount() > 1) // sheets of which only the first would come
        return {};
    const QSize size = reader.size();
    // A photo of 4000 x 3000 has only 12 million pixels, but with a file of 3 MB it counts as
    // large and becomes 1600 x 1200. Pictures with several frames are left alone, since only one
    // frame would be read.
    const bool isLarge = (picture.size() > large || qint64(size.width()) * size.height() > manyPixels) &&
                         std::max(size.width(), size.height()) > longestSide && reader.imageCount() <= 1;
    if (isLarge || !isForPages) {
        // The limit is a square, so it still holds when the transform below turns the picture on
        // its side.
        if (std::max(size.width(), size.height()) > longestSide)
            reader.setScaledSize(size.scaled(longestSide, longestSide, Qt::KeepAspectRatio));
        reader.setAutoTransform(true);
        const QImage image = reader.read();
        // JPEG has no transparency, so a picture with an alpha channel becomes PNG.
        const bool hasAlpha = image.hasAlphaChannel();
        const QString format = hasAlpha ? "png" : "jpeg";
        QBuffer smaller;
        image.convertToFormat(hasAlpha ? QImage::Format_ARGB32 : QImage::Format_RGB32)
            .save(&smaller, format.toLatin1(), quality);
        picture = smaller.data();
        kind = "image/" + format;
    }
    // Also catches a picture that couldn't be decoded: its null image writes nothing. The limit is
    // for the bytes before base64, which makes them a third longer.
    if (picture.isEmpty() || picture.size() > largest)
        return {};
    return QStringLiteral("data:%1;base64,%2").arg(kind, QString::fromLatin1(picture.toBase64()));
}

bool lm::isClipboardSilent()
{
    constexpr int moment = 2000;
    static QElapsedTimer lastSilence;
    // For two seconds after a silence the answer is given without asking again, so a row of calls
    // waits only once.
    if (lastSilence.isValid() && !lastSilence.hasExpired(moment))
        return true;
    QElapsedTimer time;
    time.start();
    const QMimeData* const data = QGuiApplication::clipboard()->mimeData();
    // An empty clipboard has no formats either, but says so at once. Only no formats after more
    // than two seconds count as silence.
    if (!data || !data->formats().isEmpty() || !time.hasExpired(moment))
        return false;
    lastSilence.start();
    return true;
}

QList<QUrl> lm::copiedFiles()
{
    const QMimeData* const data = QGuiApplication::clipboard()->mimeData();
    const QList<QUrl> files = data && !data->hasHtml() ? data->urls() : QList<QUrl>();
    // One address that isn't a local file empties the whole list.
    return std::ranges::all_of(files, &QUrl::isLocalFile) ? files : QList<QUrl>();
}

bool lm::leavesPictures(const QMimeData& data)
{
    if (!data.hasHtml())
        return false;
    static const QRegularExpression picture(R"(<img\b[^>]*\bsrc\s*=\s*["']?((?!data:|lm:)[^"'>\s][^"'>]*))",
                                            QRegularExpression::CaseInsensitiveOption);
    // Addresses that begin with data: or lm: aren't matched, as they come along. A relative one
    // such as "a/b.png" isn't a local file and so counts as left behind.
    for (const QRegularExpressionMatch& found : picture.globalMatch(data.html()))
        if (const QUrl address(found.captured(1)); !address.isLocalFile() || !QFile::exists(address.toLocalFile()))
            return true;
    return false;
}

bool lm::arePictures(const QList<QUrl>& files)
{
    // Without the first condition an empty list would count as pictures, since all_of is true for
    // it.
    return !files.isEmpty() && std::ranges::all_of(files, [](const QUrl& file) {
        return file.isLocalFile() && QMimeDatabase().mimeTypeForFile(file.fileName()).name().startsWith(u"image/");
    });
}

QString lm::readPicture(const QUrl& address)
{
    constexpr qint64 largest = 64 << 20;
    QFile file(address.toLocalFile());
    const QString kind = QMimeDatabase().mimeTypeForFile(file.fileName()).name();
    // The size is checked before the file is read into memory. A missing file has size 0 and fails
    // at open().
    if (!kind.startsWith(u"image/") || file.size() > largest || !file.open(QIODevice::ReadOnly))
        return {};
    return addressOf(file.readAll(), kind);
}

QString lm::readPicture(const QMimeData& copied)
{
    // As it was copied: to write a photo as PNG takes seconds.
    for (const QString kind : {"image/png", "image/jpeg"})
        if (const QByteArray picture = copied.data(kind); !picture.isEmpty())
            return addressOf(picture, kind);
    // Other kinds come as an image that Qt has decoded. If there is none, the null image writes
    // nothing and the result is empty.
    QByteArray png;
    QBuffer buffer(&png);
    qvariant_cast<QImage>(copied.imageData()).save(&buffer, "PNG");
    return png.isEmpty() ? QString() : addressOf(png, "image/png");
}
