/*
 * Decodes a book's picture files for display, turning drawings into SVG first so that QImage can
 * read both kinds.
 */
#include "books/ImageLoader.h"

#include "drawings/Drawing.h"

QImage lm::readPicture(const QByteArray& file)
{
    // A drawing gets three seconds to convert, counted from this call.
    constexpr std::chrono::seconds patience(3);
    return QImage::fromData(isDrawing(file) ? drawingToSvg(file, {}, QDeadlineTimer(patience)) : file);
}

bool CLMImageLoader::CanLoad(const CLMLocation& location) const
{
    const auto* media = dynamic_cast<const CLMMediaLocation*>(&location);
    return media && (media->GetMediaType() == emtImage || media->GetMediaType() == emtMap);
}

QImage CLMImageLoader::GetBitmap(const CLMMediaLocation& picture) const
{
    return lm::readPicture(GetImageData(picture).bytes());
}
