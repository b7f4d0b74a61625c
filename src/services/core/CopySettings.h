/*
 * Holds the options for copying text as named switches, in three levels that inherit from one
 * another, and bundles one object of each level for storage. LM_RECORD lists what goes into a
 * record, while GetOptions lists what is offered, so a new option has to be added to both as well
 * as declared. The initialisers give the defaults.
 */
#pragma once

#include "base/Record.h"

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

    static constexpr int notStored = 1;
    // The name stays out of the record. It comes from the initialisers below, so reading a record
    // changes only the place and the switch.
    LM_RECORD(value)
};

struct CBaseSettings {
    // Lets settings of any level be deleted through a pointer to this base.
    virtual ~CBaseSettings() = default;
    /// All options in the order in which they are offered, inherited ones first.
    virtual std::vector<SettingDesc*> GetOptions() = 0;
};

// None of these four has a place in the output; they are plain switches, all on at first.
struct CLMStandardCopySettings : CBaseSettings {
    SettingDesc bOmitBibleFormatting{"Omit Bible Formatting", {-1, true}};
    SettingDesc bVersePerLine{"Verse Per Line", {-1, true}};
    SettingDesc bRemoveVerseMarks{"Remove Verse Marks", {-1, true}};
    SettingDesc bRemoveHyperlinks{"Remove Hyperlinks", {-1, true}};
    LM_RECORD(bOmitBibleFormatting, bVersePerLine, bRemoveVerseMarks, bRemoveHyperlinks)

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
    // Names only the options of this level, not the four it inherits.
    LM_RECORD(bIncludeLables, Title, Edition, Copyright, Author, Publisher, PublisherLocation, PermissionToQuote)

    std::vector<SettingDesc*> GetOptions() override;
};

// Adds switches for the citation and its appearance. They have no place of their own, so the order
// of output still comes from the seven numbered fields of the level below.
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
    LM_RECORD(bIncludeCitation, bIncludeTranslationName, bIncludeVerseNotes, bAttributesAboveText,
              bAttributesSeparateLine, bAttributesAbbrevBookName, bAttributesBold, bAttributesItalic,
              bAttributesUnderline, bAttributesParentheses)

    std::vector<SettingDesc*> GetOptions() override;
};

/// Files have what it inherits as a record of its own.
template <class Archive>
void members(Archive& archive, CLMEcBibleSettings& settings)
{
    // The cast is to a reference, so the inherited part is read into or written from this very
    // object and not a copy. It also changes the type, so this overload isn't chosen again for the
    // inner record. The inherited part comes before the own members.
    archive("NonBibleSettings", static_cast<CLMEcBookSettings&>(settings));
    settings.listMembers(archive);
}

// The three are separate objects: turning off the title in BibleSettings leaves the one in
// NonBibleSettings on. In a record the name "NonBibleSettings" therefore occurs twice, here and
// within BibleSettings, with values that may differ.
struct CLMEcSettings {
    CLMStandardCopySettings StandardCopySettings;
    CLMEcBookSettings NonBibleSettings;
    CLMEcBibleSettings BibleSettings;
    LM_RECORD(StandardCopySettings, NonBibleSettings, BibleSettings)
};

} // namespace LMEcSettings
