#include "core/SettingsFile.h"

#include "base/RecordArchive.h"
#include "base/SafeFile.h"
#include "core/AppPaths.h"
#include "core/Settings.h"
#include "core/UserArchive.h"

// The order and the names of these members are those of the stored files.

namespace LMEcSettings
{

template <class Archive>
void members(Archive& archive, SettingDesc& option)
{
    archive("value", option.value);
}

template <class Archive>
void members(Archive& archive, CLMStandardCopySettings& settings)
{
    archive("bOmitBibleFormatting", settings.bOmitBibleFormatting);
    archive("bVersePerLine", settings.bVersePerLine);
    archive("bRemoveVerseMarks", settings.bRemoveVerseMarks);
    archive("bRemoveHyperlinks", settings.bRemoveHyperlinks);
}

template <class Archive>
void members(Archive& archive, CLMEcBookSettings& settings)
{
    archive("bIncludeLables", settings.bIncludeLables);
    archive("Title", settings.Title);
    archive("Edition", settings.Edition);
    archive("Copyright", settings.Copyright);
    archive("Author", settings.Author);
    archive("Publisher", settings.Publisher);
    archive("PublisherLocation", settings.PublisherLocation);
    archive("PermissionToQuote", settings.PermissionToQuote);
}

template <class Archive>
void members(Archive& archive, CLMEcBibleSettings& settings)
{
    archive("NonBibleSettings", static_cast<CLMEcBookSettings&>(settings));
    archive("bIncludeCitation", settings.bIncludeCitation);
    archive("bIncludeTranslationName", settings.bIncludeTranslationName);
    archive("bIncludeVerseNotes", settings.bIncludeVerseNotes);
    archive("bAttributesAboveText", settings.bAttributesAboveText);
    archive("bAttributesSeparateLine", settings.bAttributesSeparateLine);
    archive("bAttributesAbbrevBookName", settings.bAttributesAbbrevBookName);
    archive("bAttributesBold", settings.bAttributesBold);
    archive("bAttributesItalic", settings.bAttributesItalic);
    archive("bAttributesUnderline", settings.bAttributesUnderline);
    archive("bAttributesParentheses", settings.bAttributesParentheses);
}

template <class Archive>
void members(Archive& archive, CLMEcSettings& settings)
{
    archive("StandardCopySettings", settings.StandardCopySettings);
    archive("NonBibleSettings", settings.NonBibleSettings);
    archive("BibleSettings", settings.BibleSettings);
}

} // namespace LMEcSettings

namespace LMBookSelect
{

template <class Archive>
void members(Archive& archive, CLMBookSettings& settings)
{
    archive("m_commentaries", settings.m_commentaries);
    archive("m_dictionaries", settings.m_dictionaries);
    archive("m_topicals", settings.m_topicals);
    archive("m_refbibles", settings.m_refbibles);
    archive("m_passagebibles", settings.m_passagebibles);
    archive("m_parallelbibles", settings.m_parallelbibles);
}

} // namespace LMBookSelect

namespace LMDRP
{

template <class Archive>
void members(Archive& archive, CLMDrpSettings& settings)
{
    archive("m_planId", settings.m_planId);
    archive("m_isMorningEvening", settings.m_isMorningEvening);
    archive("m_alternateTranslations", settings.m_alternateTranslations);
}

} // namespace LMDRP

template <class Archive>
void members(Archive& archive, CLMInternetSettings::CLMDictionary& service)
{
    archive("urlpattern", service.urlpattern);
    archive("title", service.title);
}

template <class Archive>
void members(Archive& archive, CLMInternetSettings& settings)
{
    archive("m_dictionaries", settings.m_dictionaries);
    archive("m_searchengines", settings.m_searchengines);
}

template <class Archive>
void members(Archive& archive, CLMLinkPolicy& policy)
{
    archive("m_bSyncCurrentBook", policy.m_bSyncCurrentBook);
    archive("m_bOpenDefaultBook", policy.m_bOpenDefaultBook);
    archive("m_bHoverInformationWindow", policy.m_bHoverInformationWindow);
    archive("m_bShowInformationWindow", policy.m_bShowInformationWindow);
}

template <class Archive>
void members(Archive& archive, CLMDocColorSettings& colors)
{
    archive("m_color_background", colors.m_color_background);
    archive("m_override_text_color", colors.m_override_text_color);
    archive("m_color_text", colors.m_color_text);
    archive("m_color_text_jesus", colors.m_color_text_jesus);
    archive("m_color_link_glossary", colors.m_color_link_glossary);
    archive("m_color_link_internal", colors.m_color_link_internal);
    archive("m_color_link_normal", colors.m_color_link_normal);
    archive("m_color_link_media", colors.m_color_link_media);
    archive("m_color_link_dictionary", colors.m_color_link_dictionary);
    archive("m_decoration_link_glossary", colors.m_decoration_link_glossary);
    archive("m_decoration_link_internal", colors.m_decoration_link_internal);
    archive("m_decoration_link_normal", colors.m_decoration_link_normal);
    archive("m_decoration_link_media", colors.m_decoration_link_media);
    archive("m_decoration_link_dictionary", colors.m_decoration_link_dictionary);
}

template <class Archive>
void members(Archive& archive, CLMSettings& settings)
{
    archive("m_masterBible", settings.m_masterBible);
    archive("m_masterDictionary", settings.m_masterDictionary);
    archive("m_masterTopical", settings.m_masterTopical);
    archive("m_masterGreekStrong", settings.m_masterGreekStrong);
    archive("m_masterHebrewStrong", settings.m_masterHebrewStrong);
    archive("m_highlightColor", settings.m_highlightColor);
    archive("m_skinfile", settings.m_skinfile);
    archive("m_skininifile", settings.m_skininifile);
    archive("m_theme", settings.m_theme);
    archive("m_panetheme", settings.m_panetheme);
    archive("m_ribbontheme", settings.m_ribbontheme);
    archive("m_layoutfile", settings.m_layoutfile);
    archive("m_commandbarsfile", settings.m_commandbarsfile);
    archive("m_enhanced", settings.m_enhanced);
    archive("m_parallel", settings.m_parallel);
    archive("m_booksettings", settings.m_booksettings);
    archive("m_drpsettings", settings.m_drpsettings);
    archive("m_webdefine", settings.m_webdefine);
    archive("m_bookfontface", settings.m_bookfontface);
    archive("m_bookfontsize", settings.m_bookfontsize);
    archive("m_bookbibleview", settings.m_bookbibleview);
    archive("m_rssrefreshtime", settings.m_rssrefreshtime);
    archive("m_rsslivetime", settings.m_rsslivetime);
    archive("m_VerseLinkPolicy", settings.m_VerseLinkPolicy);
    archive("m_StrongsLinkPolicy", settings.m_StrongsLinkPolicy);
    archive("m_DictionaryLinkPolicy", settings.m_DictionaryLinkPolicy);
    archive("m_MediaLinkPolicy", settings.m_MediaLinkPolicy);
    archive("m_GlossaryLinkPolicy", settings.m_GlossaryLinkPolicy);
    archive("m_InternalLinkPolicy", settings.m_InternalLinkPolicy);
    archive("m_stinserttype", settings.m_stinserttype);
    archive("m_stretainformat", settings.m_stretainformat);
    archive("m_stusecitation", settings.m_stusecitation);
    archive("m_stinsertnotes", settings.m_stinsertnotes);
    archive("m_downloadlibraryfile", settings.m_downloadlibraryfile);
    archive("m_downloadversionfile", settings.m_downloadversionfile);
    archive("m_firstrun", settings.m_firstrun);
    archive("m_tocfontsize", settings.m_tocfontsize);
    archive("m_tocfontface", settings.m_tocfontface);
    archive("m_tocbackcolor", settings.m_tocbackcolor);
    archive("m_globalsyncmode", settings.m_globalsyncmode);
    archive("m_showinlinenotes", settings.m_showinlinenotes);
    archive("m_useexternalbrowser", settings.m_useexternalbrowser);
    archive("m_doccolors", settings.m_doccolors);
    archive("m_quickinfodelay", settings.m_quickinfodelay);
    archive("m_detachedbydoubleclick", settings.m_detachedbydoubleclick);
    archive("m_detachedfloatonly", settings.m_detachedfloatonly);
    archive("m_mapservice", settings.m_mapservice);
    archive("m_mapsearch", settings.m_mapsearch);
    archive("m_defaultbooksasked", settings.m_defaultbooksasked);
}

namespace
{

constexpr char recordName[] = "Settings";

std::string entryName(const char* file)
{
    return MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), QLatin1String(file));
}

const std::string storedEntry = entryName("lanternist.settings.xml");
const std::string damagedEntry = entryName("lanternist.settings.damaged.xml");

/// False when something of the entry is lost.
bool readInto(CLMSettings& settings, const lm::UserArchive::Entry& entry)
{
    return lm::readRecord(entry.bytes, recordName, settings) == lm::RecordState::complete && entry.isWhole;
}

} // namespace

QString LoadSettings()
{
    try {
        const lm::UserArchive archive;
        const std::optional<lm::UserArchive::Entry> entry = archive.read(storedEntry);
        if (archive.isDamaged() || (entry && !readInto(*CLMSettings::Instance(), *entry)))
            return QStringLiteral(
                       "Some of your preferences could not be read and are back to what a new user has. Please "
                       "look through them; the damaged ones are kept in the folder %1.")
                .arg(CLMAppPaths().GetDataFolder());
        return {};
    } catch (const lm::FileError& error) {
        return QStringLiteral("Your preferences could not be read. %1").arg(QString::fromUtf8(error.what()));
    }
}

QString SaveSettings()
{
    try {
        lm::UserArchive archive;
        const std::optional<lm::UserArchive::Entry> stored = archive.read(storedEntry);
        const QByteArray record = lm::writeRecord(recordName, *CLMSettings::Instance()) + '\0';
        if (stored && stored->isWhole && stored->bytes == record)
            return {};
        CLMSettings ignored;
        if (stored && !readInto(ignored, *stored))
            archive.write(damagedEntry, stored->bytes);
        archive.write(storedEntry, record);
        archive.save();
        return {};
    } catch (const lm::FileError& error) {
        const QString folders = CLMAppPaths().GetProblem();
        const QString advice = QStringLiteral("%1. Make room on the disk, or make the file writable, and try again.")
                                   .arg(QString::fromUtf8(error.what()));
        return QStringLiteral("Your preferences could not be saved. ") + (folders.isEmpty() ? advice : folders);
    }
}
