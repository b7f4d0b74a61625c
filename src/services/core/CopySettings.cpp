/*
 * Builds the list of options for each level of settings by appending a level's own options to
 * those of the level below. The pointers lead into the settings object itself: changes made
 * through them change that object, and they are valid only while it lives.
 */
#include "core/CopySettings.h"

namespace LMEcSettings
{

namespace
{

// Takes the list by value, so it can be extended and returned. Bible settings end up with 4 + 8 +
// 10 = 22 options.
std::vector<SettingDesc*> join(std::vector<SettingDesc*> inherited, std::initializer_list<SettingDesc*> own)
{
    inherited.insert(inherited.end(), own);
    return inherited;
}

} // namespace

std::vector<SettingDesc*> CLMStandardCopySettings::GetOptions()
{
    return {&bOmitBibleFormatting, &bVersePerLine, &bRemoveVerseMarks, &bRemoveHyperlinks};
}

std::vector<SettingDesc*> CLMEcBookSettings::GetOptions()
{
    return join(CLMStandardCopySettings::GetOptions(), {&bIncludeLables, &Title, &Edition, &Copyright, &Author,
                                                        &Publisher, &PublisherLocation, &PermissionToQuote});
}

std::vector<SettingDesc*> CLMEcBibleSettings::GetOptions()
{
    // Naming the class avoids the virtual call, which would come back here without end.
    return join(CLMEcBookSettings::GetOptions(),
                {&bIncludeCitation, &bIncludeTranslationName, &bIncludeVerseNotes, &bAttributesAboveText,
                 &bAttributesSeparateLine, &bAttributesAbbrevBookName, &bAttributesBold, &bAttributesItalic,
                 &bAttributesUnderline, &bAttributesParentheses});
}

} // namespace LMEcSettings
