/*
 * Keeps pages under ids that count up from 1; taking a page out doesn't turn the count back.
 */
#include "pages/PageStore.h"

std::uint32_t CLMMemBufMap::Store(CLMMemBufPtr page)
{
    m_pages[++m_lastId] = std::move(page);
    return m_lastId;
}

CLMMemBufPtr CLMMemBufMap::Get(std::uint32_t id) const
{
    const auto found = m_pages.find(id);
    return found == m_pages.end() ? std::make_shared<CLMMemBuf>() : found->second;
}

CLMMemBufPtr CLMMemBufMap::Take(std::uint32_t id)
{
    // This copy keeps the page alive past the erase.
    const CLMMemBufPtr page = Get(id);
    m_pages.erase(id);
    return page;
}
