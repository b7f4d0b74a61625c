/*
 * Three tables of names in which the number of a setting is the index, so moving or removing a row
 * changes what stored preferences mean.
 */
#pragma once

/// What the preferences call the values of m_theme, m_panetheme and m_ribbontheme, from 0 on.

inline constexpr const char* paintThemeNames[] = {
    "Office 2000 theme",       "Office XP theme",   "Office 2003 theme",        "Native Windows XP theme",
    "Whidbey (VS.2005) theme", "Office 2007 theme", "Office 2007 Ribbon theme",
};

// The default of m_panetheme, 10, is the last row here.
inline constexpr const char* paneThemeNames[] = {
    "Default theme",     "Office style",  "Office 2003 style",       "Windows XP style", "Grippered style",
    "Visio style",       "Whidbey style", "Shortcut bar 2003 style", "Explorer style",   "Visual Studio 2005 style",
    "Office 2007 style",
};

inline constexpr const char* ribbonThemeNames[] = {
    "Luna (blue theme)",
    "Obsidian (black theme)",
    "Office (aqua theme)",
    "Silver (silver theme)",
};
