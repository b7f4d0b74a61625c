#include "books/ImageLoader.h"

bool CLMImageLoader::CanLoad(const CLMLocation& location) const
{
    const auto* media = dynamic_cast<const CLMMediaLocation*>(&location);
    return media && (media->GetMediaType() == emtImage || media->GetMediaType() == emtMap);
}

QImage CLMImageLoader::GetBitmap(const CLMMediaLocation& picture) const
{
    return QImage::fromData(GetImageData(picture).bytes());
}
