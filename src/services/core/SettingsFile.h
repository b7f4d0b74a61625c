#pragma once

#include <QString>

/// The preferences are the entry "settings\lanternist.settings.xml" of the user archive.

/// Reads them into CLMSettings::Instance(). Answers what to tell the user when some of them are lost; those have kept
/// their values.
QString LoadSettings();

/// Answers what to tell the user when they could not be saved. A damaged text that this one replaces is kept as the
/// entry "settings\lanternist.settings.damaged.xml".
QString SaveSettings();
