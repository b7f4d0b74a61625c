#pragma once

#include <QString>

#include <functional>

/// The one way to open something outside of the program: a web or mail address in its program, a document or folder in
/// the one that the desktop has for it. Nothing that could run is ever opened: no programs, scripts or starters.
/// False when it was not opened. That the desktop has no program for it turns out a moment later: then `refused` is
/// called.
bool ShellOpen(const QString& pathOrUrl, std::function<void()> refused = {});

/// Whether the desktop has a program for web pages. ShellOpen() can't tell, since it doesn't wait for one.
bool HasWebBrowser();
