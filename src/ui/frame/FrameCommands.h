#pragma once

namespace lm
{

class MainWindow;

/// Enters the commands that concern the whole program.
void addFrameCommands(MainWindow& window);

} // namespace lm
