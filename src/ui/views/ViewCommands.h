#pragma once

namespace lm
{

/// Numbers of the commands that pages answer, and of those in their menus that other rooms answer.
enum ViewCommand : int {
    // Any page
    backCommand = 110,
    forwardCommand = 111,
    copyCommand = 57634,
    selectAllCommand = 32801,
    printCommand = 57607,
    printPreviewCommand = 57609,
    openLinkCommand = 152,

    // The word under the pointer
    searchForCommand = 32826,
    pronounceWordCommand = 104,
    quickDefineWordCommand = 32827,
    quickDefineCommand = 32928, ///< the same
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

    // Copies, printing and mail
    enhancedCopyCommand = 32856,
    enhancedPrintCommand = 32886,
    copyPassageCommand = 32855,
    copyVersesCommand = 33021, ///< from the menu of a verse
    sendPassageCommand = 32936,
    sendVersesCommand = 33022,
    sendDocumentCommand = 105,
};

} // namespace lm
