#include "userdata/HighlightColors.h"

#include <algorithm>

namespace
{

constexpr std::int32_t rgb(int red, int green, int blue)
{
    return red | green << 8 | blue << 16;
}

constexpr lm::HighlightColor colors[] = {
    {459, "Red", rgb(255, 0, 0)},        {460, "Orange", rgb(255, 128, 0)},   {461, "Tan", rgb(210, 180, 140)},
    {462, "Yellow", rgb(255, 255, 128)}, {463, "Green", rgb(0, 255, 0)},      {464, "Cyan", rgb(128, 255, 255)},
    {465, "Blue", rgb(128, 128, 255)},   {466, "Violet", rgb(238, 130, 238)}, {467, "Gray", rgb(128, 128, 128)},
};

template <class Value>
const lm::HighlightColor* find(Value lm::HighlightColor::*member, Value value)
{
    const auto found = std::ranges::find(colors, value, member);
    return found == std::end(colors) ? nullptr : found;
}

} // namespace

std::span<const lm::HighlightColor> lm::highlightColors()
{
    return colors;
}

std::int32_t GetHighlightColorFromCommand(int command)
{
    const lm::HighlightColor* found = find(&lm::HighlightColor::command, command);
    return found ? found->color : 0;
}

int GetHighlightCommandId(std::int32_t color)
{
    const lm::HighlightColor* found = find(&lm::HighlightColor::color, color);
    return found ? found->command : 0;
}

const char* GetHighlightColorName(std::int32_t color)
{
    const lm::HighlightColor* found = find(&lm::HighlightColor::color, color);
    return found ? found->name : "Unknown Color";
}
