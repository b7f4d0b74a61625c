#include "markup/DocumentStyleSheet.h"

#include "core/DocColorSettings.h"

namespace
{

/// Nobody's choice but how links have always been; here they have the blue of all other links.
constexpr std::int32_t pureBlue = 0x00FF0000;
const std::string quietBlue = "#2F5D7C";

} // namespace

std::string ColorToHtml(std::int32_t colour)
{
    char text[8];
    std::snprintf(text, sizeof text, "#%02X%02X%02X", colour & 0xFF, colour >> 8 & 0xFF, colour >> 16 & 0xFF);
    return text;
}

/// What has no colour of its own: the user's text colour, else one that can be read on a dark page.
static std::string inkRule(const CLMDocColorSettings& colours)
{
    const std::int32_t back = colours.m_color_background.m_value;
    const int brightness = 30 * (back & 0xFF) + 59 * (back >> 8 & 0xFF) + 11 * (back >> 16 & 0xFF);
    if (colours.m_override_text_color.m_value)
        return "body, .bookView { color:" + ColorToHtml(colours.m_color_text.m_value) + "; }";
    return brightness < 100 * 128 ? "body, .bookView { color:#E8E4DA; }.quiet, .facts th { color:#B3AC9D; }" : "";
}

CLMMemBufPtr BuildDocumentStyleSheet(const CLMDocColorSettings& colours)
{
    std::string rules = "body { background-color:" + ColorToHtml(colours.m_color_background.m_value) +
                        "; margin: 0px; }" + inkRule(colours);
    const auto addLinks = [&rules](const char* kind, std::int32_t colour, LMColors::_TextDecoration decoration) {
        rules += std::string("a.") + kind + "Link { color:" + (colour == pureBlue ? quietBlue : ColorToHtml(colour)) +
                 "; text-decoration:" + LMColors::GetDecorationName(decoration) + "; }";
    };
    addLinks("Glossary", colours.m_color_link_glossary.m_value, colours.m_decoration_link_glossary.m_value);
    addLinks("Internal", colours.m_color_link_internal.m_value, colours.m_decoration_link_internal.m_value);
    addLinks("Normal", colours.m_color_link_normal.m_value, colours.m_decoration_link_normal.m_value);
    addLinks("Media", colours.m_color_link_media.m_value, colours.m_decoration_link_media.m_value);
    addLinks("Dictionary", colours.m_color_link_dictionary.m_value, colours.m_decoration_link_dictionary.m_value);
    const std::string text = " { color:" + ColorToHtml(colours.m_color_text.m_value) + "; }";
    if (colours.m_override_text_color.m_value)
        rules += ".overridecolor" + text;
    rules += ".normaltext" + text;
    rules += ".jesustext { color:" + ColorToHtml(colours.m_color_text_jesus.m_value) + "; }";
    return std::make_shared<CLMMemBuf>(QByteArray::fromStdString(rules));
}
