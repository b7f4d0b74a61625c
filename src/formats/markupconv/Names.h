#pragma once

#include <array>

namespace lm
{

// What pages call the kinds of things that rich text has, in the order of their numbers there.

constexpr int twipsPerPixel = 15;
inline constexpr std::array alignmentNames = {"left", "center", "right", "justify"};
inline constexpr std::array sideNames = {"top", "bottom", "left", "right"};
inline constexpr std::array borderStyleNames = {"none",   "solid",  "solid", "double", "dotted",
                                                "dashed", "groove", "ridge", "inset",  "outset"};
inline constexpr std::array linkKindNames = {"InternalLink", "GlossaryLink", "MediaLink", "DictionaryLink",
                                             "NormalLink"};

} // namespace lm
