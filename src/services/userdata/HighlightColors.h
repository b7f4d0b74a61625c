#pragma once

#include <cstdint>
#include <span>

namespace lm
{

/// The colours that the user can highlight with, and the commands that choose them.
struct HighlightColor {
    int command;
    const char* name;
    std::int32_t color; ///< 0x00BBGGRR
};
std::span<const HighlightColor> highlightColors();

} // namespace lm

/// 0 for any other command.
std::int32_t GetHighlightColorFromCommand(int command);
/// 0 for any other colour.
int GetHighlightCommandId(std::int32_t color);
/// "Unknown Color" for any other colour.
const char* GetHighlightColorName(std::int32_t color);
