#pragma once

namespace LM
{
class CLMGlobalObjects;
}

namespace lm
{

class MainWindow;

/// Enters the library pane, those of Bible books and topics, and the verse picker. The services outlive the window.
void addLibraryUi(MainWindow& window, LM::CLMGlobalObjects& services);

} // namespace lm
