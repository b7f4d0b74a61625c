#include "studytools/DisplayPages.h"

#include "core/Settings.h"
#include "kit/Theme.h"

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
    addChoice(tr("&Colors:"),
              {{tr("Blue"), int(Theme::blue)},
               {tr("Black"), int(Theme::black)},
               {tr("Aqua"), int(Theme::aqua)},
               {tr("Silver"), int(Theme::silver)}},
              int(themeOf(settings().m_ribbontheme.m_value)),
              [](const QVariant& theme) { settings().m_ribbontheme = theme.toInt(); });

    addGroup(tr("Library and contents"), tr("Holds for windows that are opened from now on."));
    auto* const face = new QFontComboBox;
    face->setCurrentFont(QFont(QString::fromStdString(settings().m_tocfontface.m_value)));
    connect(face, &QFontComboBox::currentFontChanged, this, [this](const QFont& font) {
        settings().m_tocfontface = font.family().toStdString();
        emit changed();
    });
    addRow(tr("&Font:"), face);
    addNumber(tr("&Size:"), tr(" points"), 6, 24, settings().m_tocfontsize.m_value,
              [](int size) { settings().m_tocfontsize = size; });
    addRow(tr("&Background:"), makeColorButton(tr("Background"), settings().m_tocbackcolor.m_value,
                                               [](std::int32_t color) { settings().m_tocbackcolor = color; }));

    addGroup(tr("Windows"));
    addCheck(tr("A &double click in the library opens a book in a window of its own"),
             settings().m_detachedbydoubleclick.m_value, [](bool on) { settings().m_detachedbydoubleclick = on; });
    addCheck(tr("Windows of their own &stay outside the main window"), settings().m_detachedfloatonly.m_value,
             [](bool on) { settings().m_detachedfloatonly = on; });
}

CLMDocColorsDialog::CLMDocColorsDialog()
    : SettingsPage(tr("Document Colors"), "text-color")
{
    using Colors = CLMDocColorSettings;
    addGroup(tr("Text"));
    addRow(tr("&Background:"), makeColor(tr("Background"), &Colors::m_color_background));
    addRow(tr("Words of &Jesus:"), makeColor(tr("Words of Jesus"), &Colors::m_color_text_jesus));
    addCheck(tr("&One color for all texts, in place of the books' own"),
             settings().m_doccolors.m_override_text_color.m_value,
             [](bool on) { settings().m_doccolors.m_override_text_color = on; });
    addRow(tr("&Text:"), makeColor(tr("Text"), &Colors::m_color_text));

    addGroup(tr("Links"));
    addLink(tr("To &verses:"), &Colors::m_color_link_normal, &Colors::m_decoration_link_normal);
    addLink(tr("To &dictionaries:"), &Colors::m_color_link_dictionary, &Colors::m_decoration_link_dictionary);
    addLink(tr("To the &glossary:"), &Colors::m_color_link_glossary, &Colors::m_decoration_link_glossary);
    addLink(tr("To &pictures and sounds:"), &Colors::m_color_link_media, &Colors::m_decoration_link_media);
    addLink(tr("&Within the book:"), &Colors::m_color_link_internal, &Colors::m_decoration_link_internal);
}

QWidget* CLMDocColorsDialog::makeColor(const QString& name, Color setting)
{
    return makeColorButton(name, (settings().m_doccolors.*setting).m_value,
                           [setting](std::int32_t color) { settings().m_doccolors.*setting = color; });
}

void CLMDocColorsDialog::addLink(const QString& label, Color color, Decoration decoration)
{
    auto* const lines = new QComboBox;
    lines->addItems({tr("No line"), tr("Underlined"), tr("Overlined")});
    lines->setCurrentIndex((settings().m_doccolors.*decoration).m_value);
    connect(lines, &QComboBox::activated, this, [this, decoration](int line) {
        settings().m_doccolors.*decoration = LMColors::_TextDecoration(line);
        emit changed();
    });
    auto* const both = new QWidget;
    auto* const row = new QHBoxLayout(both);
    row->setContentsMargins({});
    row->addWidget(makeColor(QString(label).remove(u'&').remove(u':'), color));
    row->addWidget(lines);
    row->addStretch(1);
    addRow(label, both);
}
