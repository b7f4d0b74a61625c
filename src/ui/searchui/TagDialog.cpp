/*
 * Puts a tag together from radio buttons: one row for the class of word, and for each class a
 * panel with a group for each feature. The index of a class in GetMorphWordKinds() serves as its
 * button id, its panel index and its place in m_features, so these must stay in step. Each toggle
 * runs ShowTag(), which shows GetTag() and the same choice in words.
 */
#include "searchui/TagDialog.h"

#include "kit/Theme.h"
#include "words/MorphTags.h"

#include <QButtonGroup>
#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>
#include <QStackedWidget>

using namespace lm;

namespace
{

constexpr int helpTopic = 1507;
constexpr int panelColumns = 4;

} // namespace

CLMTagDialog::CLMTagDialog(QWidget* parent)
    : CLMVistaDialog(parent)
    , m_class(new QButtonGroup(this))
    , m_panels(new QStackedWidget)
{
    setWindowTitle(tr("Friberg Tag"));
    SetMainInstruction(tr("Friberg Tag"));
    SetMainIcon(QStringLiteral("greek-search"));
    body()->addWidget(MakeClasses());
    // Sized before the panels are made, since MakeFeature() adds its groups to the entry of its
    // class.
    m_features.resize(GetMorphWordKinds().size());
    for (std::size_t kind = 0; kind < m_features.size(); ++kind)
        m_panels->addWidget(MakePanel(kind));
    body()->addWidget(m_panels, 1);
    addButton(tr("Insert"), Accepted)->setDefault(true);
    addButton(tr("Cancel"), Rejected);
    setHelpTopic(helpTopic);

    // A change of class toggles two buttons, the old one off and the new one on; only the latter
    // may turn the panel.
    connect(m_class, &QButtonGroup::idToggled, this, [this](int kind, bool isChosen) {
        if (isChosen)
            m_panels->setCurrentIndex(kind);
        ShowTag();
    });
    // Done after connecting, so that this first choice also fills in the explanation.
    m_class->button(0)->setChecked(true);
    m_class->button(0)->setFocus();
}

QWidget* CLMTagDialog::MakeClasses()
{
    auto* const box = new QGroupBox(tr("Class"));
    auto* const row = new QHBoxLayout(box);
    for (int id = 0; const MorphWordKind& kind : GetMorphWordKinds()) {
        auto* const button = new QRadioButton(tr(kind.kind.GetCaption()));
        m_class->addButton(button, id++);
        row->addWidget(button);
    }
    row->addStretch(1);
    return box;
}

QWidget* CLMTagDialog::MakePanel(std::size_t kind)
{
    auto* const panel = new QWidget;
    auto* const grid = new QGridLayout(panel);
    grid->setContentsMargins({});
    grid->setHorizontalSpacing(look::margin);
    // Features fill the grid row by row: with four columns, place 5 comes to row 1, column 1.
    for (int place = 0; const MorphFeature& feature : GetMorphWordKinds()[kind].features) {
        grid->addWidget(MakeFeature(feature, kind), place / panelColumns, place % panelColumns, Qt::AlignTop);
        ++place;
    }
    for (int column = 0; column < panelColumns; ++column)
        grid->setColumnStretch(column, 1);
    // An empty row below the last takes the spare height and keeps the boxes at the top.
    grid->setRowStretch(grid->rowCount(), 1);
    return panel;
}

QWidget* CLMTagDialog::MakeFeature(const MorphFeature& feature, std::size_t kind)
{
    auto* const box = new QGroupBox(tr(feature.name));
    auto* const column = new QVBoxLayout(box);
    column->setSpacing(look::tight);
    // A group for each feature keeps its choice apart from the others. It belongs to the dialog,
    // as it is no widget in the layout.
    auto* const group = new QButtonGroup(this);
    const auto add = [&](const QString& text, char letter) {
        auto* const button = new QRadioButton(text);
        group->addButton(button, letter);
        column->addWidget(button);
    };
    add(tr("Any"), '?');
    if (feature.canBeMissing)
        add(tr("None"), '-');
    for (const MorphChoice& choice : feature.choices)
        add(tr(choice.GetCaption()), choice.letter);
    // Checked before the connection is made, so ShowTag() doesn't run while the panels are half
    // built.
    group->button('?')->setChecked(true);
    connect(group, &QButtonGroup::idToggled, this, &CLMTagDialog::ShowTag);
    m_features[kind].push_back(group);
    return box;
}

QString CLMTagDialog::GetTag() const
{
    const int kind = std::max(m_class->checkedId(), 0);
    QString tag(QLatin1Char(GetMorphWordKinds()[kind].kind.letter));
    // The order of the groups is that of the letters in the tag, and a button's id is the letter
    // itself.
    for (const QButtonGroup* const feature : m_features[kind])
        tag += QLatin1Char(static_cast<char>(feature->checkedId()));
    while (tag.endsWith(u'?'))
        tag.chop(1);
    return tag;
}

/// What the tag asks for, in words.
void CLMTagDialog::ShowTag()
{
    const int kind = std::max(m_class->checkedId(), 0);
    QStringList terms = {tr(GetMorphWordKinds()[kind].kind.name)};
    // "Any" and "None" add no word here, though '-' still shows in the tag.
    for (const QButtonGroup* const feature : m_features[kind])
        if (feature->checkedId() != '?' && feature->checkedId() != '-')
            terms += feature->checkedButton()->text();
    setExplanation(QStringLiteral("%1: %2").arg(GetTag(), terms.join(QStringLiteral(", "))));
}
