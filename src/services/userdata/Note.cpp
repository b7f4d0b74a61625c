/*
 * Makes a note for one section that isn't stored yet.
 */
#include "userdata/Note.h"

CLMNote::CLMNote(const CLMBookLocation& section, std::string html)
    : m_book(section.GetBookId())
    , m_section(section.GetSection())
    , m_text(std::move(html))
{
}
