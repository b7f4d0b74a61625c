#pragma once

#include "core/Settings.h"
#include "kit/Gallery.h"

/// A gallery that sets a preference. Looking at an item tries its value out; leaving puts the old one back.
class CLMSettingGallery : public lm::Gallery
{
    Q_OBJECT

public:
    using Setting = CLMSetting<std::int32_t> CLMSettings::*;

    /// The item with the id n stands for first + n * step.
    CLMSettingGallery(Setting setting, int first, int step, std::vector<lm::GalleryItem> items, QSize itemSize,
                      int columns, QWidget* parent = nullptr);

    /// Checks the item of the setting's value, for whoever changed it elsewhere.
    void refresh();

signals:
    /// The active document should show the setting's value.
    void previewed();

private:
    void Preview(int id);
    void SaveCurrent();
    void Restore();
    void write(std::int32_t value);

    const Setting m_setting;
    const int m_first;
    const int m_step;
    std::int32_t m_kept = 0;
    bool m_isKept = false;
};

/// The faces that books can be read in, the sizes, and the ways to lay out a Bible.
class CLMFontTypeGallery : public CLMSettingGallery
{
public:
    CLMFontTypeGallery(std::vector<lm::GalleryItem> items, QSize itemSize, int columns, QWidget* parent = nullptr)
        : CLMSettingGallery(&CLMSettings::m_bookfontface, 120, 1, std::move(items), itemSize, columns, parent)
    {
    }
};

class CLMFontSizeGallery : public CLMSettingGallery
{
public:
    CLMFontSizeGallery(std::vector<lm::GalleryItem> items, QSize itemSize, int columns, QWidget* parent = nullptr)
        : CLMSettingGallery(&CLMSettings::m_bookfontsize, 173, -1, std::move(items), itemSize, columns, parent)
    {
    }
};

class CLMBibleViewStyleGallery : public CLMSettingGallery
{
public:
    CLMBibleViewStyleGallery(std::vector<lm::GalleryItem> items, QSize itemSize, int columns, QWidget* parent = nullptr)
        : CLMSettingGallery(&CLMSettings::m_bookbibleview, 469, 1, std::move(items), itemSize, columns, parent)
    {
    }
};
