/*
 * Trying an item writes its id straight into the shared settings, and the value from before waits
 * in m_kept until the gallery is left or an item is chosen.
 */
#include "kit/SettingGallery.h"

CLMSettingGallery::CLMSettingGallery(Setting setting, std::vector<lm::GalleryItem> items, QSize itemSize, int columns,
                                     QWidget* parent)
    : Gallery(std::move(items), itemSize, columns, parent)
    , m_setting(setting)
{
    connect(this, &Gallery::hovered, this, &CLMSettingGallery::Preview);
    connect(this, &Gallery::left, this, &CLMSettingGallery::Restore);
    connect(this, &Gallery::chosen, this, [this](int id) {
        // Cleared so that leaving afterwards doesn't undo the choice.
        m_isKept = false;
        write(id);
    });
    refresh();
}

void CLMSettingGallery::refresh()
{
    setChecked(value());
}

void CLMSettingGallery::write(std::int32_t value)
{
    CLMSetting<std::int32_t>& setting = (*CLMSettings::Instance()).*m_setting;
    setting.m_value = value;
    setting.m_modified = true;
}

void CLMSettingGallery::Preview(int id)
{
    // Only the first trial saves: from 3, trying 5 and then 7 still keeps 3.
    if (!m_isKept)
        SaveCurrent();
    if (value() == id)
        return;
    write(id);
    emit previewed();
}

void CLMSettingGallery::SaveCurrent()
{
    m_kept = value();
    m_isKept = true;
}

void CLMSettingGallery::Restore()
{
    // The exchange comes first, so the trial ends even where the value is unchanged.
    if (!std::exchange(m_isKept, false) || value() == m_kept)
        return;
    write(m_kept);
    emit previewed();
}
