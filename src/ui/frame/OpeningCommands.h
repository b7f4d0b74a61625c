#pragma once

namespace lm
{

class MainWindow;

/// The windows that show passages side by side.
void addOpeningCommands(MainWindow& window);

} // namespace lm
