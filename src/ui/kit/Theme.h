#pragma once

#include <QColor>
#include <QFont>

namespace lm
{

/// The colours of the whole program, in the order of the preference that names them.
enum class Theme { blue, black, aqua, silver };

/// What a number of the preferences stands for; blue for any that is none.
Theme themeOf(int setting);

/// Gives all windows the theme's colours and the one style sheet, open ones too.
void applyTheme(Theme theme);

/// For widgets that paint themselves. The palette has these too, as far as it has a role for them.
struct Colors {
    QColor window; ///< dialogs and panes
    QColor base;   ///< lists, trees and input fields
    QColor frame;  ///< what surrounds the documents: ribbon, tab strips, status bar
    QColor line;   ///< borders and separators
    QColor text;
    QColor dim;      ///< less important text
    QColor accent;   ///< headings, links, the current tab
    QColor onAccent; ///< text on the accent
    QColor hover;
    QColor selected;
};
const Colors& colors();

/// Settings and marks keep a colour as a number, with red in the lowest byte.
QColor toColor(std::int32_t stored);

/// The distances and sizes of text that every window keeps to. Distances are in pixels that scale with the screen.
namespace look
{
inline constexpr int tight = 4;   ///< between an icon and its text, a box and its neighbour
inline constexpr int gap = 8;     ///< between controls
inline constexpr int margin = 16; ///< around what a window holds, and between groups

inline constexpr int smallIcon = 16;
inline constexpr int largeIcon = 32;

QFont heading(); ///< the main instruction of a dialog
QFont strong();  ///< captions of groups
QFont small();   ///< notes
} // namespace look

} // namespace lm
