#pragma once

namespace lm
{

class MainWindow;

/// Enters the commands for what is selected in the active page: to hear it, and to look it up in the user's dictionary
/// or with the services on the web that the user has chosen.
void addLookups(MainWindow& window);
/// The latter ones alone, after a change of the preferences. False when they are as they were.
bool enterWebLookups(MainWindow& window);

} // namespace lm
