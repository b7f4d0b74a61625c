#include "kit/SettingGallery.h"

CLMSettingGallery::CLMSettingGallery(Setting setting, int first, int step, std::vector<lm::GalleryItem> items,
                                     QSize itemSize, int columns, QWidget* parent)
    : Gallery(std::move(items), itemSize, columns, parent)
    , m_setting(setting)
    , m_first(first)
    , m_step(step)
{
    connect(this, &Gallery::hovered, this, &CLMSettingGallery::Preview);
    connect(this, &Gallery::left, this, &CLMSettingGallery::Restore);
    connect(this, &Gallery::chosen, this, [this](int id) {
        m_isKept = false;
        write(m_first + id * m_step);
    });
    refresh();
}

void CLMSettingGallery::refresh()
{
    setChecked((((*CLMSettings::Instance()).*m_setting).m_value - m_first) * m_step);
}

void CLMSettingGallery::write(std::int32_t value)
{
    CLMSetting<std::int32_t>& setting = (*CLMSettings::Instance()).*m_setting;
    setting.m_value = value;
    setting.m_modified = true;
}

void CLMSettingGallery::Preview(int id)
{
    if (!m_isKept)
        SaveCurrent();
    const std::int32_t value = m_first + id * m_step;
    if (((*CLMSettings::Instance()).*m_setting).m_value == value)
        return;
    write(value);
    emit previewed();
}

void CLMSettingGallery::SaveCurrent()
{
    m_kept = ((*CLMSettings::Instance()).*m_setting).m_value;
    m_isKept = true;
}

void CLMSettingGallery::Restore()
{
    if (!std::exchange(m_isKept, false) || ((*CLMSettings::Instance()).*m_setting).m_value == m_kept)
        return;
    write(m_kept);
    emit previewed();
}
