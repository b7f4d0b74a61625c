#pragma once

#include <QByteArray>
#include <QString>

/// The preferences are the entry "settings\lanternist.settings.xml" of the user archive.

/// Reads them into CLMSettings::Instance(). Answers what to tell the user when something of the archive is lost; it is
/// then kept under another name, and a new one holds what could be read.
QString LoadSettings();

/// Reads such an entry into CLMSettings::Instance(). False when something of it is lost.
bool ReadSettings(const QByteArray& record);

/// Answers what to tell the user when they could not be saved.
QString SaveSettings();
