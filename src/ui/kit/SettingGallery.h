#pragma once

#include "core/Settings.h"
#include "kit/Gallery.h"

/// A gallery that sets a preference to the ids of its items. Looking at an item tries it out; leaving puts the old
/// value back.
class CLMSettingGallery : public lm::Gallery
{
    Q_OBJECT

public:
    using Setting = CLMSetting<std::int32_t> CLMSettings::*;

    CLMSettingGallery(Setting setting, std::vector<lm::GalleryItem> items, QSize itemSize, int columns,
                      QWidget* parent = nullptr);

    /// Checks the item of the setting's value, for whoever changed it elsewhere.
    void refresh();

signals:
    /// The active document should show the setting's value.
    void previewed();

private:
    void Preview(int id);
    void SaveCurrent();
    void Restore();
    std::int32_t value() const { return (*CLMSettings::Instance()).*m_setting; }
    void write(std::int32_t value);

    const Setting m_setting;
    std::int32_t m_kept = 0;
    bool m_isKept = false;
};

/// The faces that books can be read in, the sizes, and the ways to lay out a Bible.
class CLMFontTypeGallery : public CLMSettingGallery
{
public:
    CLMFontTypeGallery(std::vector<lm::GalleryItem> items, QSize itemSize, int columns, QWidget* parent = nullptr)
        : CLMSettingGallery(&CLMSettings::m_bookfontface, std::move(items), itemSize, columns, parent)
    {
    }
};

class CLMFontSizeGallery : public CLMSettingGallery
{
public:
    CLMFontSizeGallery(std::vector<lm::GalleryItem> items, QSize itemSize, int columns, QWidget* parent = nullptr)
        : CLMSettingGallery(&CLMSettings::m_bookfontsize, std::move(items), itemSize, columns, parent)
    {
    }
};

class CLMBibleViewStyleGallery : public CLMSettingGallery
{
public:
    CLMBibleViewStyleGallery(std::vector<lm::GalleryItem> items, QSize itemSize, int columns, QWidget* parent = nullptr)
        : CLMSettingGallery(&CLMSettings::m_bookbibleview, std::move(items), itemSize, columns, parent)
    {
    }
};
