/*
 * Tells the kind of a picture in rich text by its first bytes and makes a file of it. pictureFile
 * only labels the data, or puts a header before a bare bitmap; the costlier step, from drawing to
 * SVG, waits until shownPicture is called with a time limit. Both answer with an empty type when
 * there is nothing to show.
 */
#include "markupconv/PictureFile.h"

#include "drawings/Drawing.h"

#include <QtEndian>

namespace lm
{

namespace
{

constexpr quint32 bitmapInfoSize = 40;
constexpr std::size_t fileHeaderSize = 14;
constexpr char drawingType[] = "image/x-wmf";

quint32 numberAt(const QByteArray& data, int offset, int bytes)
{
    return bytes == 2 ? qFromLittleEndian<quint16>(data.data() + offset)
                      : qFromLittleEndian<quint32>(data.data() + offset);
}

/// A bitmap stands in rich text without the header of its file, which tells where the pixels begin.
QByteArray bitmapHeader(const QByteArray& bitmap)
{
    const quint32 bits = numberAt(bitmap, 14, 2);
    const quint32 compression = numberAt(bitmap, 16, 4);
    const quint32 named = numberAt(bitmap, 32, 4);
    // A bitmap of 8 bits that names no number of colours has 1 << 8 = 256, so its pixels begin at
    // 14 + 40 + 1024 = 1078. One of 24 bits has no colour table, and they begin at 54.
    const quint32 colours = named != 0 || bits > 8 ? std::min(named, 256u) : 1u << bits;
    const quint32 masks = compression == 3 ? 12 : 0;

    QByteArray header(fileHeaderSize, 0);
    header.replace(0, 2, "BM");
    qToLittleEndian<quint32>(fileHeaderSize + bitmap.size(), header.data() + 2);
    qToLittleEndian<quint32>(fileHeaderSize + bitmapInfoSize + masks + colours * 4, header.data() + 10);
    return header;
}

} // namespace

Picture pictureFile(QByteArray data, QSize wanted)
{
    static constexpr std::pair<QByteArrayView, const char*> kinds[] = {
        {"\x89PNG", "image/png"}, {"\xFF\xD8\xFF", "image/jpeg"}, {"GIF8", "image/gif"}, {"BM", "image/bmp"}};
    for (const auto& [start, type] : kinds) {
        if (data.startsWith(start))
            return {std::move(data), type, wanted};
    }
    if (isDrawing(data))
        return {std::move(data), drawingType, wanted};
    // The length comes first, as numberAt checks no bounds and bitmapHeader reads up to offset 36.
    if (data.size() > static_cast<qsizetype>(bitmapInfoSize) && numberAt(data, 0, 4) == bitmapInfoSize)
        return {bitmapHeader(data) + data, "image/bmp", wanted};
    return {};
}

Picture shownPicture(const Picture& picture, const QDeadlineTimer& time)
{
    if (picture.type != drawingType)
        return picture;
    const QByteArray svg = drawingToSvg(picture.file, picture.wanted, time);
    return svg.isEmpty() ? Picture() : Picture{svg, "image/svg+xml", picture.wanted};
}

} // namespace lm
