#pragma once

#include "base/Record.h"
#include "core/Setting.h"

#include <cstdint>

namespace LMColors
{

enum _TextDecoration : std::int32_t { None, Underline, Overline };

/// As style sheets write it; "none" for a value that has no name.
const char* GetDecorationName(_TextDecoration decoration);

/// How many times lighter one colour is than the other, from 1 to 21. Text that has to be read needs 4.5.
double GetContrast(std::int32_t one, std::int32_t other);

} // namespace LMColors

/// Colours of book pages, as 0x00BBGGRR, and how each kind of link looks.
struct CLMDocColorSettings {
    CLMSetting<std::int32_t> m_color_background = 0x00FFFFFF;
    /// Whether m_color_text replaces the books' own colours.
    CLMSetting<bool> m_override_text_color = false;
    CLMSetting<std::int32_t> m_color_text = 0x00C00000;
    CLMSetting<std::int32_t> m_color_text_jesus = 0x000000FF;
    CLMSetting<std::int32_t> m_color_link_glossary = 0x00FF0000;
    CLMSetting<std::int32_t> m_color_link_internal = 0x00FF0000;
    CLMSetting<std::int32_t> m_color_link_normal = 0x00FF0000;
    CLMSetting<std::int32_t> m_color_link_media = 0x00FF0000;
    CLMSetting<std::int32_t> m_color_link_dictionary = 0x00FF0000;
    CLMSetting<LMColors::_TextDecoration> m_decoration_link_glossary = LMColors::None;
    CLMSetting<LMColors::_TextDecoration> m_decoration_link_internal = LMColors::Underline;
    CLMSetting<LMColors::_TextDecoration> m_decoration_link_normal = LMColors::None;
    CLMSetting<LMColors::_TextDecoration> m_decoration_link_media = LMColors::Underline;
    CLMSetting<LMColors::_TextDecoration> m_decoration_link_dictionary = LMColors::None;
    LM_RECORD(m_color_background, m_override_text_color, m_color_text, m_color_text_jesus, m_color_link_glossary,
              m_color_link_internal, m_color_link_normal, m_color_link_media, m_color_link_dictionary,
              m_decoration_link_glossary, m_decoration_link_internal, m_decoration_link_normal, m_decoration_link_media,
              m_decoration_link_dictionary)
};
