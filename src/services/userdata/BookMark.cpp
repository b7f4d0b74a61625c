/*
 * Which constructor ran decides the kind of record: the one for highlights leaves m_word at -1,
 * which IsHighlight() tests.
 */
#include "userdata/BookMark.h"

CLMBookMark::CLMBookMark(const CLMBookLocation& section, std::int32_t word)
    : m_book(section.GetBookId())
    , m_section(section.GetSection())
    , m_word(word)
{
}

CLMBookMark::CLMBookMark(const CLMBookLocation& section, lm::WordRange words, std::int32_t color)
    : m_book(section.GetBookId())
    , m_section(section.GetSection())
    , m_words(words)
    , m_color(color)
{
}
