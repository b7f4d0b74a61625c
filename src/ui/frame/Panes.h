#pragma once

namespace lm
{

class MainWindow;

/// Enters a command for each ready arrangement of the panes that are there, so it comes after them.
void addLayouts(MainWindow& window);
void applyDefaultLayout(MainWindow& window);

} // namespace lm
