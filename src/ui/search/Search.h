#pragma once

namespace lm
{

class MainWindow;

/// Enters the search dialog, the windows with results, and the pane of saved searches.
void addSearch(MainWindow& window);

/// Asks what becomes of results that go with the program, and saves them if the user wants that. False: he stays.
bool canLeaveSearches(MainWindow& window);

} // namespace lm
