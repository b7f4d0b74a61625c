/*
 * Lets the user choose what is copied along with a passage, on three tabs built by one method from
 * lists of options. In an option's value, first is its position, or negative where it has none,
 * and second tells whether it is on. The widgets hold pointers to these options, so ticking and
 * moving write straight to them.
 */
#include "studytools/CopyPage.h"

#include "core/Settings.h"
#include "kit/CheckListBox.h"
#include "kit/Theme.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QTabWidget>
#include <QVBoxLayout>

using namespace lm;
using LMEcSettings::SettingDesc;

namespace
{

// Cuts the first options off a copy of the list: of 10 options with 4 inherited, the last 6
// remain. The count must not exceed the size of the list. The caller relies on the standard
// options standing at the front, as they have a tab of their own.
std::vector<SettingDesc*> without(std::vector<SettingDesc*> options, std::size_t inherited)
{
    options.erase(options.begin(), options.begin() + inherited);
    return options;
}

// Every position is written anew from its row, so the numbers run from 0 without gaps or
// duplicates after each move.
void renumber(const QListWidget& list)
{
    for (int row = 0; row < list.count(); ++row)
        list.item(row)->data(Qt::UserRole).value<SettingDesc*>()->value.first = row;
}

void moveItem(QListWidget& list, int step)
{
    const int row = list.currentRow();
    const int target = row + step;
    // The row is -1 when nothing is selected. Moving the first item up or the last one down leads
    // outside the list and does nothing.
    if (row < 0 || target < 0 || target >= list.count())
        return;
    const QSignalBlocker blocker(list);
    // The item is taken out before it is put in, so the target counts in the shortened list. With
    // A, B, C and B moving down, the target is 2: taking B leaves A, C, and inserting at 2 gives
    // A, C, B.
    list.insertItem(target, list.takeItem(row));
    list.setCurrentRow(target);
    renumber(list);
}

} // namespace

Q_DECLARE_METATYPE(LMEcSettings::SettingDesc*)

CLMEnhancedDlg::CLMEnhancedDlg()
    : SettingsPage(tr("Copying"), "copy")
{
    LMEcSettings::CLMEcSettings& options = CLMSettings::Instance()->m_enhanced;
    const std::size_t standard = options.StandardCopySettings.GetOptions().size();
    addGroup(
        tr("What goes along"),
        tr("With \"Enhanced Copy\" from Bibles and from other books. The text of Bibles looks the same wherever it "
           "goes: copied, sent or printed."));
    auto* const tabs = new QTabWidget;
    tabs->addTab(makeTab(without(options.BibleSettings.GetOptions(), standard)), tr("Bibles"));
    tabs->addTab(makeTab(without(options.NonBibleSettings.GetOptions(), standard)), tr("Other books"));
    tabs->addTab(makeTab(options.StandardCopySettings.GetOptions()), tr("Text of Bibles"));
    form()->addRow(tabs);
}

QWidget* CLMEnhancedDlg::makeTab(const std::vector<SettingDesc*>& options)
{
    auto* const tab = new QWidget;
    auto* const layout = new QVBoxLayout(tab);
    auto* const ordered = new CLMCheckListBox;
    ordered->SetCheckedByBoxOnly(); // a click chooses what Up and Down move
    std::vector<SettingDesc*> inOrder;
    for (SettingDesc* const option : options) {
        // Options without a position become plain check boxes above the ordered list.
        if (option->value.first >= 0) {
            inOrder.push_back(option);
            continue;
        }
        auto* const box = new QCheckBox(tr(option->name.c_str()));
        box->setChecked(option->value.second);
        connect(box, &QCheckBox::toggled, this,
                [this, option](bool on) { change([&] { option->value.second = on; }); });
        layout->addWidget(box);
    }
    // Options with equal positions keep the order in which they were handed in.
    std::stable_sort(inOrder.begin(), inOrder.end(),
                     [](const SettingDesc* a, const SettingDesc* b) { return a->value.first < b->value.first; });
    for (SettingDesc* const option : inOrder)
        ordered->addCheckItem(tr(option->name.c_str()), option->value.second, QVariant::fromValue(option));
    // Not yet in a layout, the list has no parent that would delete it.
    if (inOrder.empty()) {
        delete ordered;
        layout->addStretch(1);
        return tab;
    }
    connect(ordered, &QListWidget::itemChanged, this, [this](const QListWidgetItem* item) {
        change(
            [&] { item->data(Qt::UserRole).value<SettingDesc*>()->value.second = item->checkState() == Qt::Checked; });
    });
    // High enough for all rows, so that the whole order is seen without scrolling.
    ordered->setFixedHeight(ordered->count() * (ordered->sizeHintForRow(0) + 1) + 2 * ordered->frameWidth());
    ordered->setAccessibleName(tr("About the book, in this order"));
    auto* const heading = new QLabel(tr("About the book, in this order:"));
    heading->setContentsMargins(0, look::gap, 0, 0);
    layout->addWidget(heading);
    auto* const row = new QHBoxLayout;
    row->addWidget(ordered, 1);
    auto* const buttons = new QVBoxLayout;
    for (const auto& [text, step] : {std::pair(tr("&Up"), -1), std::pair(tr("&Down"), 1)}) {
        auto* const button = new QPushButton(text);
        // In a dialog, Qt would otherwise let the Enter key press this button and move an item.
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, ordered,
                [this, ordered, step = step] { change([&] { moveItem(*ordered, step); }); });
        buttons->addWidget(button);
    }
    buttons->addStretch(1);
    row->addLayout(buttons);
    layout->addLayout(row);
    layout->addStretch(1);
    return tab;
}
