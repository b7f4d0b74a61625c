#pragma once

#include "base/MemBuf.h"
#include "locations/MediaLocation.h"

#include <QtGui/QImage>

namespace lm
{

/// A file of any form that books have. Null when it is damaged.
QImage readPicture(const QByteArray& file);

} // namespace lm

/// Finds the pictures of one book. Any thread may ask.
class CLMImageLoader
{
public:
    virtual ~CLMImageLoader() = default;

    /// Whether the location names a picture or a map. The book may lack it all the same.
    bool CanLoad(const CLMLocation& location) const;
    /// Null when the book lacks the picture or it can't be drawn.
    QImage GetBitmap(const CLMMediaLocation& picture) const;
    /// The picture's file as it is, empty when the book lacks it.
    virtual CLMMemBuf GetImageData(const CLMMediaLocation& picture) const = 0;
};
