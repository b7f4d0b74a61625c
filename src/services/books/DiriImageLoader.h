#pragma once

#include "books/ImageLoader.h"

/// The pictures of a DODI book: files in its folder. The text may name one kind of file where the folder has another,
/// or has another that can be drawn.
class CLMDiriImageLoader : public CLMImageLoader
{
public:
    explicit CLMDiriImageLoader(QString folder)
        : m_folder(std::move(folder))
    {
    }

    CLMMemBuf GetImageData(const CLMMediaLocation& picture) const override;
    /// Empty when the folder lacks the picture.
    QString FindDiriPictureFile(const CLMMediaLocation& picture) const;

private:
    QString m_folder;
};
