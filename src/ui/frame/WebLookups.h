#pragma once

namespace lm
{

class MainWindow;

/// Of the first commands that define a word and that search for it; the others follow.
inline constexpr int firstWebDefineCommand = 10000;
inline constexpr int firstWebSearchCommand = 11000;

/// Enters a command for each service on the web that the user has chosen. It looks up what is selected in the page.
void addWebLookups(MainWindow& window);

} // namespace lm
