#pragma once

namespace lm
{

class MainWindow;

/// Of the first commands that define a word and that search for it, each with a service on the web.
inline constexpr int firstWebDefineCommand = 10000;
inline constexpr int firstWebSearchCommand = 11000;

/// Enters the commands for what is selected in the active page: to hear it, and to look it up in the user's dictionary
/// or with the services on the web that the user has chosen.
void addLookups(MainWindow& window);

} // namespace lm
