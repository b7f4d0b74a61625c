#include "books/ContentFormat.h"

#include "core/Settings.h"

namespace
{

constexpr int paragraphLayout = 469;

} // namespace

CContentOptions::CContentOptions(int selected, std::vector<Entry> entries)
    : m_entries(std::move(entries))
{
    SelectOption(selected);
}

void CContentOptions::SelectOption(int number)
{
    for (std::size_t i = 0; i < m_entries.size(); ++i) {
        if (m_entries[i].number == number)
            m_current = i;
    }
}

CLMContentFormat::CLMContentFormat(CContentOptions faces, CContentOptions sizes, CContentOptions layouts)
    : m_faces(std::move(faces))
    , m_sizes(std::move(sizes))
    , m_layouts(std::move(layouts))
{
}

void CLMContentFormat::LoadFromSettings()
{
    const auto settings = CLMSettings::Instance();
    m_faces.SelectOption(settings->m_bookfontface.m_value);
    m_sizes.SelectOption(settings->m_bookfontsize.m_value);
    m_layouts.SelectOption(settings->m_bookbibleview.m_value);
}

void CLMContentFormat::ApplyDefaultLayout()
{
    LoadFromSettings();
    m_layouts.SelectOption(paragraphLayout);
}
