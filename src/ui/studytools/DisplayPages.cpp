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
              int(themeOf(settings().m_ribbontheme.m_value)), [](int theme) { settings().m_ribbontheme = theme; });

    addGroup(tr("Library and contents"), tr("Holds for windows that are opened from now on."));
    auto* const face = new QFontComboBox;
    face->setCurrentFont(QFont(QString::fromStdString(settings().m_tocfontface.m_value)));
    connect(face, &QFontComboBox::currentFontChanged, this, [this](const QFont& font) {
        settings().m_tocfontface = font.family().toStdString();
        emit changed();
    });
    addRow(tr("&Font:"), face);
    addNumber(tr("&Size:"), tr(" points"), 6, 24, settings().m_tocfontsize.m_value);
    addRow(tr("&Background:"), makeColorButton(tr("Background"), settings().m_tocbackcolor.m_value));

    addGroup(tr("Windows"));
    addCheck(tr("A &double click in the library opens a book in a window of its own"),
             settings().m_detachedbydoubleclick.m_value);
    addCheck(tr("Windows of their own &stay outside the main window"), settings().m_detachedfloatonly.m_value);
}

CLMDocColorsDialog::CLMDocColorsDialog()
    : SettingsPage(tr("Document Colors"), "text-color")
{
    CLMDocColorSettings& colors = settings().m_doccolors;
    addGroup(tr("Text"));
    addRow(tr("&Background:"), makeColorButton(tr("Background"), colors.m_color_background.m_value));
    addRow(tr("Words of &Jesus:"), makeColorButton(tr("Words of Jesus"), colors.m_color_text_jesus.m_value));
    addCheck(tr("&One color for all texts, in place of the books' own"), colors.m_override_text_color.m_value);
    addRow(tr("&Text:"), makeColorButton(tr("Text"), colors.m_color_text.m_value));

    addGroup(tr("Links"));
    addLink(tr("To &verses:"), colors.m_color_link_normal, colors.m_decoration_link_normal);
    addLink(tr("To &dictionaries:"), colors.m_color_link_dictionary, colors.m_decoration_link_dictionary);
    addLink(tr("To the &glossary:"), colors.m_color_link_glossary, colors.m_decoration_link_glossary);
    addLink(tr("To &pictures and sounds:"), colors.m_color_link_media, colors.m_decoration_link_media);
    addLink(tr("&Within the book:"), colors.m_color_link_internal, colors.m_decoration_link_internal);
}

void CLMDocColorsDialog::addLink(const QString& label, CLMSetting<std::int32_t>& color,
                                 CLMSetting<LMColors::_TextDecoration>& decoration)
{
    auto* const lines = new QComboBox;
    lines->addItems({tr("No line"), tr("Underlined"), tr("Overlined")});
    lines->setCurrentIndex(decoration.m_value);
    connect(lines, &QComboBox::activated, this, [this, &decoration](int line) {
        decoration = LMColors::_TextDecoration(line);
        emit changed();
    });
    auto* const both = new QWidget;
    auto* const row = new QHBoxLayout(both);
    row->setContentsMargins({});
    row->addWidget(makeColorButton(QString(label).remove(u'&').remove(u':'), color.m_value));
    row->addWidget(lines);
    row->addStretch(1);
    addRow(label, both);
}
