#pragma once

namespace lm
{

class MainWindow;

/// Enters the search dialog, the windows with results, and the pane of saved searches.
void addSearch(MainWindow& window);

/// Saves all of them, for windows that shall come back at any time, or before others take their place. False when that
/// failed; the user then knows why.
bool saveSearches(MainWindow& window);

} // namespace lm
