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
    refreshBooksCommand = 33014,

    // The panes, as boxes to check
    libraryBox = 286,
    searchesBox = 290,
    informationBox = 270,
    picturesBox = 273,
    mapsBox = 293,
    commentariesBox = 275,
    tasksBox = 277,
    indexBox = 279,
    topicsBox = 281,
    historyBox = 283,

    // Library
    libraryCommand = 107,
    findBookCommand = 32849,
    newUserBookCommand = 32853,
    downloadBooksCommand = 33047,
    automaticImportCommand = 33132,
    importBooksCommand = 179,
    importSummaryCommand = 225,
    workbookCommand = 709,
    bookSyncCommand = 719,
    defaultBooksCommand = 721,

    // Reading
    dailyReadingCommand = 305,
    readingPlanCommand = 304,
    illustrationCommand = 32813,
    pronounceSelectionCommand = 725,
    defineSelectionCommand = 726,
    copyOptionsCommand = 32903,

    // Finding
    quickFindCommand = 190,
    verseFinderCommand = 113,
    searchBooksCommand = 112,
    greekSearchCommand = 424,
    subjectSearchCommand = 1468,
    savedSearchesCommand = 32918,
    saveResultsCommand = 363,
    copyResultsCommand = 364,
    printResultsCommand = 365,

    // Notes and marks
    noteBarCommand = 398,
    noteLibraryCommand = 32935,
    searchNotesCommand = 155,
    backupNotesCommand = 33037,
    restoreNotesCommand = 33038,
    importNotesCommand = 139,
    bookmarksCommand = 106,
};

/// Enters the commands that concern the whole program.
void addFrameCommands(MainWindow& window);

} // namespace lm
