#pragma once

#include "base/MemBuf.h"

#include <cstdint>
#include <unordered_map>

/// Pages that have no place of their own: a view stores one and loads the address that MakeMemoryUrl() gives its id.
/// The browser asks again when the reader reloads or goes back, so a page stays until its view takes it out.
class CLMMemBufMap
{
public:
    std::uint32_t Store(CLMMemBufPtr page);
    /// An empty buffer, never null, for a page that isn't there.
    CLMMemBufPtr Get(std::uint32_t id) const;
    /// The same, and the store forgets the page.
    CLMMemBufPtr Take(std::uint32_t id);

private:
    std::unordered_map<std::uint32_t, CLMMemBufPtr> m_pages;
    std::uint32_t m_lastId = 0;
};
