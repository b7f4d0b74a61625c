#pragma once

#include <QString>

/// The one way to open something outside of the program: a web or mail address in its program, a document or folder in
/// the one that the desktop has for it. Nothing that could run is ever opened: no programs, scripts or starters.
/// False when it was not opened.
bool ShellOpen(const QString& pathOrUrl);

/// Whether the desktop has a program for web pages. ShellOpen() can't tell, since it doesn't wait for one.
bool HasWebBrowser();
