#pragma once

namespace lm
{
class MainWindow;
}

/// A second room, with a tool pane: the list of open windows.
inline constexpr int windowListPane = 7000;
inline constexpr int windowListCommand = 70002;
void addWindowList(lm::MainWindow& window);
