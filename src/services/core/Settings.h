#pragma once

#include "base/Record.h"
#include "core/CopySettings.h"
#include "core/DocColorSettings.h"
#include "core/ParallelSettings.h"
#include "core/Setting.h"

#include <QString>

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace LMBookSelect
{

/// Books the user picked for each purpose: catalogue id, and whether it is checked.
using BookList = std::vector<std::pair<std::int32_t, bool>>;

struct CLMBookSettings {
    BookList m_commentaries;
    BookList m_dictionaries;
    BookList m_topicals;
    BookList m_refbibles;
    BookList m_passagebibles;
    BookList m_parallelbibles;
    LM_RECORD(m_commentaries, m_dictionaries, m_topicals, m_refbibles, m_passagebibles, m_parallelbibles)
};

} // namespace LMBookSelect

namespace LMDRP
{

struct CLMDrpSettings {
    /// The active reading plan; 0 for none.
    CLMSetting<std::uint32_t> m_planId = 1;
    CLMSetting<bool> m_isMorningEvening = false;
    /// Catalogue ids of further translations that are shown with the readings.
    std::vector<std::int32_t> m_alternateTranslations;
    LM_RECORD(m_planId, m_isMorningEvening, m_alternateTranslations)

    bool HasAlternateTranslations() const { return !m_alternateTranslations.empty(); }
};

} // namespace LMDRP

/// Services on the web that define a word or search for it.
struct CLMInternetSettings {
    struct CLMDictionary {
        std::string urlpattern; ///< "%term%" stands for the word
        QString title;
        LM_RECORD(urlpattern, title)
        bool operator==(const CLMDictionary&) const = default;
    };

    std::vector<CLMDictionary> m_dictionaries;
    std::vector<CLMDictionary> m_searchengines;
    LM_RECORD(m_dictionaries, m_searchengines)

    CLMInternetSettings();
};

/// What a click on one kind of link does.
struct CLMLinkPolicy {
    enum Kind : std::int32_t { Verse, Strongs, Dictionary, Media, Glossary, Internal, NoPolicy };

    bool m_bSyncCurrentBook = false;        ///< Opens the target in the current window.
    bool m_bOpenDefaultBook = false;        ///< Opens it in a new one: verses, Strong's numbers, dictionaries.
    bool m_bHoverInformationWindow = false; ///< Shows it in a pop-up window.
    bool m_bShowInformationWindow = false;  ///< Opens it in a new window: media, glossaries.
    LM_RECORD(m_bSyncCurrentBook, m_bOpenDefaultBook, m_bHoverInformationWindow, m_bShowInformationWindow)

    static constexpr int notStored = 3;
    bool m_bSyncWindows = false;
    bool m_bInCurrentBook = false; ///< Worked out for each click.
    Kind m_lLinkKind = NoPolicy;
};

/// Every preference of the user's. Colours are 0x00BBGGRR, books are catalogue ids, entry names are those of the user
/// archive. Read and written on the interface thread; stored soon after a change, in the order of the list at the end.
struct CLMSettings {
    /// The one object; made with all defaults on the first call.
    static std::shared_ptr<CLMSettings> Instance();
    static void Reset(std::unique_ptr<CLMSettings> settings);

    /// Every book that a preference names. A list has each once, whatever number it gets.
    void ForEachBook(const std::function<void(std::int32_t&)>& visit);

    CLMSetting<std::int32_t> m_masterBible = 0x03190114;
    CLMSetting<std::int32_t> m_masterDictionary = 0x7F2800DE;
    CLMSetting<std::int32_t> m_masterTopical = 0x7F1900FB;
    CLMSetting<std::int32_t> m_masterGreekStrong = 0x7F280185;
    CLMSetting<std::int32_t> m_masterHebrewStrong = 0x7F280185;
    CLMSetting<std::int32_t> m_highlightColor = 0x0080FFFF;

    CLMSetting<QString> m_skinfile = QStringLiteral("Vista.cjstyles");
    CLMSetting<QString> m_skininifile = QStringLiteral("NormalBlue.INI");
    // Rows of the lists in ThemeNames.h.
    CLMSetting<std::int32_t> m_theme = 6;
    CLMSetting<std::int32_t> m_panetheme = 10;
    CLMSetting<std::int32_t> m_ribbontheme = 0;
    /// While on, m_theme can't be changed.
    CLMSetting<bool> m_ribbonmode = true;
    static constexpr int notStored = 1;
    /// Entries that hold the layouts of panes and command bars.
    CLMSetting<QString> m_layoutfile = LayoutEntry("normal.layout");
    CLMSetting<QString> m_commandbarsfile = LayoutEntry("commandbars.layout2");

    LMEcSettings::CLMEcSettings m_enhanced;
    CLMParallelSettings m_parallel;
    LMBookSelect::CLMBookSettings m_booksettings;
    LMDRP::CLMDrpSettings m_drpsettings;
    CLMInternetSettings m_webdefine;
    /// The services on the web that draw the maps and find places on them; empty while the user has chosen none. The
    /// first gives square pictures, named by {z}, {x} and {y}. The second answers with a JSON list of places, each with
    /// "lat" and "lon"; "%term%" stands for the name.
    CLMSetting<std::string> m_mapservice;
    CLMSetting<std::string> m_mapsearch;

    // Numbers of CLMContentFormat.
    CLMSetting<std::int32_t> m_bookfontface = 120;
    CLMSetting<std::int32_t> m_bookfontsize = 171;
    CLMSetting<std::int32_t> m_bookbibleview = 469;
    CLMSetting<bool> m_strongsnumbers = true;       ///< Whether texts show them.
    CLMSetting<std::int32_t> m_rssrefreshtime = 15; ///< In minutes.
    CLMSetting<std::int32_t> m_rsslivetime = 1;     ///< In days.

    CLMLinkPolicy m_VerseLinkPolicy{false, true, true, false, true, false, CLMLinkPolicy::Verse};
    CLMLinkPolicy m_StrongsLinkPolicy{false, true, true, false, true, false, CLMLinkPolicy::Strongs};
    CLMLinkPolicy m_DictionaryLinkPolicy{false, true, true, false, true, false, CLMLinkPolicy::Dictionary};
    CLMLinkPolicy m_MediaLinkPolicy{false, false, false, true, false, false, CLMLinkPolicy::Media};
    CLMLinkPolicy m_GlossaryLinkPolicy{false, false, false, true, false, false, CLMLinkPolicy::Glossary};
    CLMLinkPolicy m_InternalLinkPolicy{true, false, true, false, false, false, CLMLinkPolicy::Internal};

    // Passages that other programs insert: 0 as they are, 1 with the options of m_enhanced.
    CLMSetting<std::int32_t> m_stinserttype = 0;
    CLMSetting<bool> m_stretainformat = false;
    CLMSetting<bool> m_stusecitation = false;
    CLMSetting<bool> m_stinsertnotes = false;

    CLMSetting<QString> m_downloadlibraryfile = QStringLiteral("downloadlibrary.xml");
    CLMSetting<QString> m_downloadversionfile = QStringLiteral("downloadversion.xml");
    /// The steps of the first start are still to be done.
    CLMSetting<bool> m_firstrun = true;
    /// The user has been asked for his default books. Who knew the program before it asked is asked, too.
    CLMSetting<bool> m_defaultbooksasked = false;

    CLMSetting<std::int32_t> m_tocfontsize = 8;
    CLMSetting<std::string> m_tocfontface = std::string("Arial");
    CLMSetting<std::int32_t> m_tocbackcolor = 0x00FFFFFF;
    /// 0 each window follows the passage or not as it was told, 1 all do, 2 none does.
    CLMSetting<std::int32_t> m_globalsyncmode = 0;
    CLMSetting<bool> m_showinlinenotes = false;
    CLMSetting<bool> m_useexternalbrowser = true;
    CLMDocColorSettings m_doccolors;
    CLMSetting<std::int32_t> m_quickinfodelay = 500; ///< In milliseconds.
    CLMSetting<bool> m_detachedbydoubleclick = false;
    CLMSetting<bool> m_detachedfloatonly = false;
    CLMSetting<bool> m_wholephrase = true; ///< The box of the ribbon finds words only one behind the other.

    LM_RECORD(m_masterBible, m_masterDictionary, m_masterTopical, m_masterGreekStrong, m_masterHebrewStrong,
              m_highlightColor, m_skinfile, m_skininifile, m_theme, m_panetheme, m_ribbontheme, m_layoutfile,
              m_commandbarsfile, m_enhanced, m_parallel, m_booksettings, m_drpsettings, m_webdefine, m_bookfontface,
              m_bookfontsize, m_bookbibleview, m_rssrefreshtime, m_rsslivetime, m_VerseLinkPolicy, m_StrongsLinkPolicy,
              m_DictionaryLinkPolicy, m_MediaLinkPolicy, m_GlossaryLinkPolicy, m_InternalLinkPolicy, m_stinserttype,
              m_stretainformat, m_stusecitation, m_stinsertnotes, m_downloadlibraryfile, m_downloadversionfile,
              m_firstrun, m_tocfontsize, m_tocfontface, m_tocbackcolor, m_globalsyncmode, m_showinlinenotes,
              m_useexternalbrowser, m_doccolors, m_quickinfodelay, m_detachedbydoubleclick, m_detachedfloatonly,
              m_mapservice, m_mapsearch, m_defaultbooksasked, m_strongsnumbers, m_wholephrase)

private:
    static CLMSetting<QString> LayoutEntry(const char* name);
};
