#pragma once

namespace lm
{

class MainWindow;

/// Numbers of the tool panes, by which stored layouts know them.
enum PaneId : int {
    libraryPane = 4000,
    indexPane = 4001,
    topicsPane = 4002,
    informationPane = 4003,
    tasksPane = 4004,
    picturePane = 4008,
    mapPane = 4009,
    commentaryPane = 144,
    searchPane = 334,
    historyPane = 32937,
};

/// Enters a command for each ready arrangement of the panes that are there, so it comes after them.
void addLayouts(MainWindow& window);
void applyDefaultLayout(MainWindow& window);

} // namespace lm
