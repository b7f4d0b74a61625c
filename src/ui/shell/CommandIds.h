#pragma once

namespace lm
{

/// Numbers of all commands of menus, ribbon and keys. Stored settings and other programs know some of them.
enum CommandId : int {
    // A document's window
    closeCommand = 57602,
    closeAllCommand = 32803,
    dockCommand = 740,          ///< from the tabs into a dock and back
    dockFocusedCommand = 32802, ///< the same, as a switch
    undockAllCommand = 32804,
    detachCommand = 33101,
    dockLeftCommand = 33102,
    dockRightCommand = 33103,
    dockTopCommand = 33104,
    dockBottomCommand = 33105,
    attachCommand = 33112,
    closeDockedCommand = 33113,
    toggleSyncCommand = 32806,

    // Any page
    backCommand = 110,
    forwardCommand = 111,
    copyCommand = 57634,
    selectAllCommand = 32801,
    printCommand = 57607,
    printPreviewCommand = 57609,
    openLinkCommand = 152,
    addWebPageCommand = 33019, ///< to the library

    // Articles of a feed
    openArticleCommand = 32945,
    openFullArticleCommand = 33041,
    removeArticleCommand = 32946,
    removeAllArticlesCommand = 32947,

    // The word under the pointer
    searchForCommand = 32826,
    pronounceWordCommand = 104,
    quickDefineWordCommand = 32827, ///< in menus of a word
    quickDefineCommand = 32928,
    webDefineCommand = 32974,
    webSearchCommand = 32982,
    morphologyCommand = 32963,
    searchOldTestamentCommand = 141,
    searchNewTestamentCommand = 143,
    searchBibleCommand = 146,

    // Books
    previousSectionCommand = 1137,
    nextSectionCommand = 1138,
    previousChapterCommand = 1139,
    nextChapterCommand = 1140,
    toggleContentsCommand = 32805,
    syncVerseCommand = 32868,
    parallelViewCommand = 33023,
    addBookmarkCommand = 33024,
    editBookmarkCommand = 32864,
    removeBookmarkCommand = 32865,
    highlightCommand = 32933,
    deleteHighlightCommand = 32934,
    addNoteCommand = 307,

    // Books that the reader writes
    editItemCommand = 33025,
    addItemCommand = 150,
    removeItemCommand = 32844,

    // What the reader writes
    saveCommand = 191,
    undoCommand = 204,
    redoCommand = 206,
    pasteCommand = 208,
    pastePassageCommand = 210,
    cutCommand = 212,
    copyTextCommand = 215,
    deleteTextCommand = 217,
    fontFaceCommand = 220,
    fontSizeCommand = 222,
    largerFontCommand = 224,
    smallerFontCommand = 226,
    boldCommand = 229,
    italicCommand = 232,
    underlineCommand = 234,
    strikethroughCommand = 237,
    backColorCommand = 239,
    textColorCommand = 243,
    alignLeftCommand = 245,
    alignCenterCommand = 247,
    alignRightCommand = 249,
    bulletsCommand = 33201,
    numberingCommand = 33202,
    linkCommand = 492,
    verseLinkCommand = 493,
    unlinkCommand = 494,
    mediaLinkCommand = 498,
    mapLinkCommand = 659,

    // Copies, printing and mail
    enhancedCopyCommand = 32856,
    enhancedPrintCommand = 32886,
    copyPassageCommand = 32855,
    copyVersesCommand = 33021, ///< from the menu of a verse
    sendPassageCommand = 32936,
    sendVersesCommand = 33022,
    sendDocumentCommand = 105,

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
    customizeCommand = 35001,
    foldRibbonCommand = 35002,
    strongsNumbersCommand = 35003,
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
    parallelWindowCommand = 114,
    gospelsCommand = 167,
    editParallelBookCommand = 399,
    parallelSettingsCommand = 188,
    dailyReadingCommand = 305,
    readingPlanCommand = 304,
    markReadCommand = 33062,
    verticalLayoutCommand = 328,
    horizontalLayoutCommand = 329,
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
    goToSourceCommand = 32987,
    searchWithinCommand = 32993,
    findInBookCommand = 32799,
    caseSensitiveCommand = 351, ///< options of the search in the open book
    wholePhraseCommand = 353,
    jesusWordsCommand = 354,

    // Notes and marks
    noteBarCommand = 398,
    noteLibraryCommand = 32935,
    sourceBookCommand = 33028,
    searchNotesCommand = 155,
    backupNotesCommand = 33037,
    restoreNotesCommand = 33038,
    importNotesCommand = 139,
    bookmarksCommand = 106,

    // The list of bookmarks and highlights
    goToListedCommand = 380,
    editListedCommand = 192,
    deleteListedCommand = 194,
    categoriesCommand = 202,

    // The buttons of the panes
    tasksCommand = 32835,
    historyCommand = 32938,
    informationCommand = 32834,
    indexCommand = 32832,
    topicsCommand = 32833,
    commentariesCommand = 32857,
    picturesCommand = 32836,
};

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

} // namespace lm
