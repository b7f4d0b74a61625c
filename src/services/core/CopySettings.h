#pragma once

#include <string>
#include <utility>
#include <vector>

/// What goes along when a passage is copied, pasted or exported.
namespace LMEcSettings
{

struct SettingDesc {
    std::string name;
    /// Place in the order of the output, -1 where there is none; and whether it is on.
    std::pair<int, bool> value;
};

struct CBaseSettings {
    virtual ~CBaseSettings() = default;
    /// All options in the order in which they are offered, inherited ones first.
    virtual std::vector<SettingDesc*> GetOptions() = 0;
};

struct CLMStandardCopySettings : CBaseSettings {
    SettingDesc bOmitBibleFormatting{"Omit Bible Formatting", {-1, true}};
    SettingDesc bVersePerLine{"Verse Per Line", {-1, true}};
    SettingDesc bRemoveVerseMarks{"Remove Verse Marks", {-1, true}};
    SettingDesc bRemoveHyperlinks{"Remove Hyperlinks", {-1, true}};

    std::vector<SettingDesc*> GetOptions() override;
};

struct CLMEcBookSettings : CLMStandardCopySettings {
    SettingDesc bIncludeLables{"Include Labels", {-1, true}};
    SettingDesc Title{"Title", {0, true}};
    SettingDesc Edition{"Edition", {1, true}};
    SettingDesc Copyright{"Copyright", {2, true}};
    SettingDesc Author{"Author", {3, false}};
    SettingDesc Publisher{"Publisher", {4, false}};
    SettingDesc PublisherLocation{"Publisher Location", {5, false}};
    SettingDesc PermissionToQuote{"Permission to quote", {6, false}};

    std::vector<SettingDesc*> GetOptions() override;
};

struct CLMEcBibleSettings : CLMEcBookSettings {
    SettingDesc bIncludeCitation{"Include Citation", {-1, true}};
    SettingDesc bIncludeTranslationName{"Include Translation Name", {-1, true}};
    SettingDesc bIncludeVerseNotes{"Verse Notes", {-1, false}};
    SettingDesc bAttributesAboveText{"Attribute Above Text", {-1, true}};
    SettingDesc bAttributesSeparateLine{"Separate Line", {-1, false}};
    SettingDesc bAttributesAbbrevBookName{"Abbreviated Book Name", {-1, false}};
    SettingDesc bAttributesBold{"Bold", {-1, true}};
    SettingDesc bAttributesItalic{"Italic", {-1, false}};
    SettingDesc bAttributesUnderline{"Underline", {-1, false}};
    SettingDesc bAttributesParentheses{"Include Parentheses", {-1, true}};

    std::vector<SettingDesc*> GetOptions() override;
};

struct CLMEcSettings {
    CLMStandardCopySettings StandardCopySettings;
    CLMEcBookSettings NonBibleSettings;
    CLMEcBibleSettings BibleSettings;
};

} // namespace LMEcSettings
