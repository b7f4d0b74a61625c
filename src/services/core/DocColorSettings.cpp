/*
 * Turns a link decoration into its style sheet word and compares two colours by the lightness that
 * the eye sees, whichever of them is given first.
 */
#include "core/DocColorSettings.h"

#include <algorithm>
#include <cmath>

namespace
{

/// From 0 to 1, as the eye sees it.
double lightness(std::int32_t colour)
{
    const auto part = [colour](int shift) {
        const double value = (colour >> shift & 0xFF) / 255.0;
        return value <= 0.04045 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4);
    };
    // Red stands in the lowest byte, so shift 0 takes its weight.
    return 0.2126 * part(0) + 0.7152 * part(8) + 0.0722 * part(16);
}

} // namespace

const char* LMColors::GetDecorationName(_TextDecoration decoration)
{
    switch (decoration) {
    case Underline:
        return "underline";
    case Overline:
        return "overline";
    default:
        return "none";
    }
}

double LMColors::GetContrast(std::int32_t one, std::int32_t other)
{
    const auto [darker, lighter] = std::minmax({lightness(one), lightness(other)});
    // Black and white give 1.05 / 0.05 = 21, two equal colours 1.
    return (lighter + 0.05) / (darker + 0.05);
}
