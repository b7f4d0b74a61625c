#pragma once

namespace lm
{

class MainWindow;

/// Numbers of the main window's commands, and of those in its ribbon that other rooms answer.
enum FrameCommand : int {
    // File and help
    openFileCommand = 57601,
    exitCommand = 57665,
    preferencesCommand = 32847,
    printSetupCommand = 57606,
    importCommand = 33132,
    helpCommand = 161,
    helpIndexCommand = 33066,
    aboutCommand = 33067,
    aboutProgramCommand = 57664,

    // Windows
    defaultLayoutCommand = 32922,
    bibleLayoutCommand = 32923,
    commentaryLayoutCommand = 32924,
    topicalLayoutCommand = 32925,
    genericLayoutCommand = 32926,
    hidePanesCommand = 32927,
    openStudyViewCommand = 183,
    saveStudyViewCommand = 185,
    windowListCommand = 186,
    tileVerticallyCommand = 57652,
    tileHorizontallyCommand = 57651,
    foldRibbonCommand = 35002,
    bookSyncCommand = 719,
    refreshBooksCommand = 33014,

    // Finding
    quickFindCommand = 190,
    searchBooksCommand = 112,
    findBookCommand = 32849,
    libraryCommand = 107,
};

/// Enters the commands that concern the whole program.
void addFrameCommands(MainWindow& window);

} // namespace lm
