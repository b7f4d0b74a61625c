#include "books/ContentFormat.h"

CContentOptions::CContentOptions(std::vector<Entry> entries)
    : m_entries(std::move(entries))
{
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
