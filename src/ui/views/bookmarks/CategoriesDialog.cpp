/*
 * Lets the user add, rename and delete bookmark categories, writing each change to the store at
 * once. The list is a copy of the store: after a change load() fills it again, so it shows the
 * names as they were stored. An edited item leads to rename(), and load() blocks the list's
 * signals so that filling it isn't taken for editing.
 */
#include "views/bookmarks/CategoriesDialog.h"

#include "kit/DoubleClicks.h"
#include "kit/TaskDialog.h"
#include "kit/Theme.h"
#include "userdata/AnnotationStore.h"

#include <QListWidget>
#include <QPushButton>
#include <QShortcut>
#include <QVBoxLayout>

namespace lm
{

namespace
{

/// The name itself, or with a number where another category has it.
QString freeName(const QListWidget& list, const QString& name, const QListWidgetItem* own = nullptr)
{
    // Names that differ only in case count as the same. With "Work" and "Work 2" in the list,
    // "work" becomes "work 3". The item being renamed is passed as own, or it would collide with
    // itself and gain a number.
    QString free = name;
    const auto isTaken = [&] {
        const QList<QListWidgetItem*> same = list.findItems(free, Qt::MatchFixedString);
        return std::ranges::any_of(same, [own](const QListWidgetItem* item) { return item != own; });
    };
    for (int number = 2; isTaken(); ++number)
        free = name + u' ' + QString::number(number);
    return free;
}

} // namespace

CategoriesDialog::CategoriesDialog(QWidget* parent, CLMAnnotationStore& store)
    : CLMVistaDialog(parent)
    , m_store(store)
    , m_list(new QListWidget)
    , m_delete(new QPushButton(tr("&Delete")))
{
    setWindowTitle(tr("Categories"));
    SetMainInstruction(tr("Categories of Bookmarks"));
    SetMainIcon("bookmarks");
    setExplanation(tr("A double click changes a name. Bookmarks of a deleted category stay, without one."));
    auto* const addition = new QPushButton(tr("&Add"));
    for (QPushButton* const button : {addition, m_delete}) {
        // Otherwise Enter in the dialog could press one of these buttons.
        button->setAutoDefault(false);
        button->setProperty(DoubleClicks::isOneClick, true);
    }

    auto* const buttons = new QVBoxLayout;
    buttons->addWidget(addition);
    buttons->addWidget(m_delete);
    buttons->addStretch(1);
    auto* const row = new QHBoxLayout;
    row->setSpacing(look::gap);
    row->addWidget(m_list, 1);
    row->addLayout(buttons);
    body()->addLayout(row);
    addButton(tr("Close"), Accepted);

    m_list->setEditTriggers(QListWidget::DoubleClicked | QListWidget::EditKeyPressed);
    connect(m_list, &QListWidget::itemChanged, this, &CategoriesDialog::rename);
    connect(addition, &QPushButton::clicked, this, &CategoriesDialog::add);
    connect(m_delete, &QPushButton::clicked, this, &CategoriesDialog::remove);
    // Goes through the button, so the key does nothing while the button is disabled. The shortcut
    // works only when the list itself has the focus; in an open name editor, Delete still erases
    // text.
    connect(new QShortcut(QKeySequence::Delete, m_list, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated,
            m_delete, &QPushButton::click);
    load(0);
    m_list->setFocus();
}

void CategoriesDialog::load(int row)
{
    // The items are in the list already when their data and flags are set, which signals
    // itemChanged; unblocked, that would call rename() and from there load() again.
    const QSignalBlocker guard(m_list);
    m_list->clear();
    for (const CLMAnnotationStore::Category& category : m_store.GetCategories()) {
        auto* const item = new QListWidgetItem(QString::fromStdString(category.name), m_list);
        item->setData(Qt::UserRole, category.id);
        item->setFlags(item->flags() | Qt::ItemIsEditable);
    }
    // After the last of four rows is deleted, row 3 is asked for and row 2 is taken.
    m_list->setCurrentRow(qMin(row, m_list->count() - 1));
    // The last category can't be deleted here.
    m_delete->setEnabled(m_list->count() > 1);
}

void CategoriesDialog::add()
{
    // A negative result means that nothing was added.
    if (m_store.AddCategory(freeName(*m_list, tr("New Category")).toStdString()) < 0)
        return;
    // The count is still the old one, which is the index of the last row once the list has grown
    // by one. The new name is opened for editing there.
    load(m_list->count());
    m_list->editItem(m_list->currentItem());
}

void CategoriesDialog::remove()
{
    // Relies on a current item, which load() sets whenever the list has rows; with an empty list
    // the button is disabled.
    const int category = m_list->currentItem()->data(Qt::UserRole).toInt();
    const int bookmarks = int(m_store.GetBookmarksInCategory(category).size());
    const QString question = tr("Delete category \"%1\"?").arg(m_list->currentItem()->text());
    // A category without bookmarks is deleted unasked.
    if (bookmarks && ShowMessageTaskDialog(this, tr("%n bookmark(s) will be without a category.", nullptr, bookmarks),
                                           question, YesButton | NoButton, TaskIcon::warning) != idYes)
        return;
    m_store.DeleteCategory(category);
    load(m_list->currentRow());
}

/// Without a name, it keeps the one that it had.
void CategoriesDialog::rename(const QListWidgetItem* item)
{
    const QString name = item->text().trimmed();
    if (!name.isEmpty())
        m_store.RenameCategory(item->data(Qt::UserRole).toInt(), freeName(*m_list, name, item).toStdString());
    // Also after an empty name, since this brings the old one back from the store. It deletes the
    // item, so its row is taken first and the item must not be used afterwards.
    load(m_list->row(item));
}

} // namespace lm
