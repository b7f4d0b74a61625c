#pragma once

#include "books/ImageLoader.h"

/// The pictures of a ZID book. They lie in a database beside it, "book.db3" for "book.zid".
class CLMZidImageLoader : public CLMImageLoader
{
public:
    explicit CLMZidImageLoader(QString bookFile);

    CLMMemBuf GetImageData(const CLMMediaLocation& picture) const override;

private:
    QString m_bookFile;
};
