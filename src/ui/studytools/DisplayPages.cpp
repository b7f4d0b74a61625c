/*
 * Builds the settings pages for the look of the program's windows and for the colours in books.
 * Controls start from the values in force, and their handlers write to the one shared settings
 * object. On the colour page a pointer to member tells makeColor() which colour to show and store,
 * and addLink() joins such a button with a choice of line.
 */
#include "studytools/DisplayPages.h"

#include "core/Settings.h"
#include "kit/Theme.h"
#include "kit/Tree.h"
#include "markup/DocumentStyleSheet.h"

#include <QComboBox>
#include <QFontComboBox>
#include <QFormLayout>

using namespace lm;

namespace
{

CLMSettings& settings()
{
    return *CLMSettings::Instance();
}

} // namespace

CLMAppearanceDialog::CLMAppearanceDialog()
    : SettingsPage(tr("Appearance"), "layout-default")
{
    addGroup(tr("Theme"));
    // Each entry carries the number of its Theme value, and that number is what gets stored.
    // themeOf() turns the stored number into the entry that is selected at the start.
    addChoice(tr("&Colors:"),
              {{tr("Blue"), int(Theme::blue)},
               {tr("Black"), int(Theme::black)},
               {tr("Aqua"), int(Theme::aqua)},
               {tr("Silver"), int(Theme::silver)}},
              int(themeOf(settings().m_ribbontheme)), [](int theme) { settings().m_ribbontheme = theme; });

    addGroup(tr("Library and contents"));
    auto* const face = new QFontComboBox;
    // Set before the signal is connected, so that showing the present font does not store it as a
    // choice.
    face->setCurrentFont(treeFont());
    connect(face, &QFontComboBox::currentFontChanged, this,
            [this](const QFont& font) { change([&] { settings().m_tocfontface = font.family().toStdString(); }); });
    addRow(tr("&Font:"), face);
    // QFontInfo tells the size really in use, even for a font set in pixels, where
    // QFont::pointSize() would give -1.
    addNumber(tr("&Size:"), tr(" points"), 6, 24, QFontInfo(treeFont()).pointSize(), setTreeFontSize);
    addRow(tr("&Background:"), makeColorButton(tr("Background"), treeBackground,
                                               [](std::int32_t color) { settings().m_tocbackcolor = color; }));

    addGroup(tr("Windows"));
    addCheck(tr("A &double click in the library opens a window of its own"),
             settings().m_detachedbydoubleclick.m_value);
    addCheck(tr("Windows of their &own stay outside the main window"), settings().m_detachedfloatonly.m_value);
}

CLMDocColorsDialog::CLMDocColorsDialog()
    : SettingsPage(tr("Document Colors"), "text-color")
{
    using Colors = CLMDocColorSettings;
    CLMDocColorSettings& colors = settings().m_doccolors;
    addGroup(tr("Text"));
    addRow(tr("&Background:"), makeColor(tr("Background"), &Colors::m_color_background));
    addRow(tr("Words of &Jesus:"), makeColor(tr("Words of Jesus"), &Colors::m_color_text_jesus));
    addCheck(tr("&One color for all texts, in place of the books' own"), colors.m_override_text_color.m_value);
    addRow(tr("&Text:"), makeColor(tr("Text"), &Colors::m_color_text));

    addGroup(tr("Links"));
    addLink(tr("To &verses:"), &Colors::m_color_link_normal, colors.m_decoration_link_normal);
    addLink(tr("To &dictionaries:"), &Colors::m_color_link_dictionary, colors.m_decoration_link_dictionary);
    addLink(tr("To the &glossary:"), &Colors::m_color_link_glossary, colors.m_decoration_link_glossary);
    addLink(tr("To &pictures and sounds:"), &Colors::m_color_link_media, colors.m_decoration_link_media);
    addLink(tr("&Within the book:"), &Colors::m_color_link_internal, colors.m_decoration_link_internal);
}

// The button shows what shownColours() yields, which can differ from the stored number. That is
// passed as a function and not as a value, so it can be worked out again after a change.
QWidget* CLMDocColorsDialog::makeColor(const QString& name, Color setting)
{
    const auto shown = [setting] { return toColor(shownColours(settings()).*setting); };
    return makeColorButton(name, shown, [setting](std::int32_t color) {
        settings().m_doccolors.*setting = color;
        // What came with the program stands for no choice. Who wants just that gets its neighbour.
        constexpr std::int32_t hardlyOther = 0x00010000;
        // Asked only after the new colour is stored, so it tells whether that colour takes effect
        // as it is.
        const bool isShown = shownColours(settings()).*setting == color;
        // Flipping one bit changes one channel by a single step: 0x00FFFFFF becomes 0x00FEFFFF,
        // and 0 becomes 0x00010000. The result no longer equals the default but looks the same to
        // the eye.
        if (!isShown && color == CLMDocColorSettings().*setting)
            settings().m_doccolors.*setting = color ^ hardlyOther;
    });
}

// The handler keeps a reference to the decoration, so this must be a field of the lasting settings
// and not a local copy.
void CLMDocColorsDialog::addLink(const QString& label, Color color, CLMSetting<LMColors::_TextDecoration>& decoration)
{
    // Takes the label without its shortcut mark and colon: "To &verses:" becomes "To verses".
    const QString name = QString(label).remove(u'&').remove(u':');
    auto* const lines = new QComboBox;
    lines->setAccessibleName(tr("%1, line").arg(name));
    lines->addItems({tr("No line"), tr("Underlined"), tr("Overlined")});
    // The index is used as the enum's number here and in the handler, so the three entries must
    // stay in the order of the _TextDecoration values.
    lines->setCurrentIndex(decoration.m_value);
    // This signal comes only from a choice by the user, not from setting the index in code.
    connect(lines, &QComboBox::activated, this,
            [this, &decoration](int line) { change([&] { decoration = LMColors::_TextDecoration(line); }); });
    auto* const both = new QWidget;
    auto* const row = new QHBoxLayout(both);
    row->setContentsMargins({});
    row->addWidget(makeColor(name, color));
    row->addWidget(lines);
    row->addStretch(1);
    addRow(label, both);
}
