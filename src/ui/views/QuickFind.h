#pragma once

#include <QString>

/// Goes to what the user typed into the box for quick finds: a passage, a word or a day, whichever the active window
/// is about. All windows that have the place go there. False when there is no such place; the user then knows why.
bool QuickFind(const QString& text);
