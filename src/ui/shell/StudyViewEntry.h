#pragma once

#include "base/Record.h"

#include <cstdint>
#include <string>
#include <vector>

/// What a window shows, as study views store it. A kind that isn't named here takes a number of its own from 1000 on.
enum _DocType : std::int32_t {
    dtBook = 0,
    dtOnlinePage = 1,
    dtPdf = 2,
    dtParallel = 3,
    dtGospels = 4,
    dtReadingPlan = 5,
    dtBookmarks = 7,
    dtRss = 9,
    dtSearchResults = 10,
    dtAnnotationLibrary = 11,
    dtOnlineBible = 12,
    dtNone = 255,
};

/// Where a window is among the tab groups; -1 when it is in none.
struct CLMWorkspaceInfo {
    friend bool operator==(const CLMWorkspaceInfo&, const CLMWorkspaceInfo&) = default;

    std::int32_t m_lWorkspaceIndex = -1;
    std::int32_t m_lWorkspaceTabIndex = -1;
    LM_RECORD(m_lWorkspaceIndex, m_lWorkspaceTabIndex)
};

/// One window of a study view. Texts are UTF-8.
struct CLMStudyViewEntry {
    std::string m_strFileName;
    std::string m_strURL;
    std::string m_strDesc; ///< the window's title
    _DocType m_eDocType = dtNone;
    std::int32_t m_lBookId = 0;
    CLMWorkspaceInfo m_cWorkSpaceInfo;
    bool m_bTOCVisible = false;
    std::int32_t m_nTOCWidth = 0;  ///< 0 for the usual one
    std::int32_t m_nTOCHeight = 0; ///< the same, where it stands above the page
    bool m_bNotesVisible = false;
    std::int32_t m_nNotesHeight = 0; ///< 0 for the usual one
    bool m_bSyncable = false;        ///< follows the passage
    bool m_bDocked = false;
    std::int32_t m_nDockId = 0;
    std::string m_strReadingPlace; ///< see CLMLanternistView
    bool m_bMissing = false;       ///< couldn't be opened the last time, and the user knows
    bool m_bTOCAbove = false;      ///< it doesn't make room for the page
    std::string m_strPrinting;     ///< of a book: see CLMBookCache::GetPrinting()
    std::int32_t m_lSection = -1;  ///< its key in that one
    bool m_bInNotes = false;       ///< the reader was writing below its text
    bool m_bBegun = false;         ///< he hadn't ended what he was writing here
    /// Of an own book's contents.
    std::vector<std::int32_t> m_vecOpenBranches;

    LM_RECORD(m_strFileName, m_strURL, m_strDesc, m_eDocType, m_lBookId, m_cWorkSpaceInfo, m_bTOCVisible, m_nTOCWidth,
              m_bNotesVisible, m_nNotesHeight, m_bSyncable, m_bDocked, m_nDockId, m_strReadingPlace, m_bMissing,
              m_nTOCHeight, m_bTOCAbove, m_strPrinting, m_lSection, m_bInNotes, m_bBegun, m_vecOpenBranches)
};
