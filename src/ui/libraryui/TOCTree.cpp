/*
 * Shows a book's sections as a tree that fills itself on demand. LoadBook creates the root and its
 * first level; after that, expanding an entry or looking for a key fills further levels through
 * FillChildren. Each item carries its section key, which leads back to the book structure. Loading
 * and syncing block signals, so that only other changes of the current entry emit sectionSelected.
 */
#include "libraryui/TOCTree.h"

#include <QSignalBlocker>

namespace
{

constexpr int keyRole = Qt::UserRole;
constexpr int filledRole = Qt::UserRole + 1;

std::int32_t keyOf(const QTreeWidgetItem* item)
{
    return item->data(0, keyRole).toInt();
}

} // namespace

CLMTOCTree::CLMTOCTree(QWidget* parent)
    : QTreeWidget(parent)
{
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setFrameShape(QFrame::NoFrame);
    connect(this, &QTreeWidget::itemExpanded, this, &CLMTOCTree::FillChildren);
    connect(this, &QTreeWidget::currentItemChanged, this, [this](const QTreeWidgetItem* item) {
        if (item)
            emit sectionSelected(keyOf(item));
    });
}

void CLMTOCTree::LoadBook(const QString& title, std::shared_ptr<const CLMBookStructure> structure)
{
    const QSignalBlocker quiet(this);
    clear();
    m_structure = std::move(structure);
    if (!m_structure)
        return;
    auto* root = new QTreeWidgetItem(this, {title});
    root->setData(0, keyRole, 0);
    QFont bold = font();
    bold.setBold(true);
    root->setFont(0, bold);
    // Called directly, because itemExpanded is blocked here and would not fill the root.
    FillChildren(root);
    root->setExpanded(true);
}

void CLMTOCTree::SyncToSection(std::int32_t key)
{
    const QSignalBlocker quiet(this);
    QTreeWidgetItem* item = FindItemForKey(key);
    if (!item || item == currentItem())
        return;
    setCurrentItem(item);
    if (!viewport()->rect().contains(visualItemRect(item)))
        scrollToItem(item, QAbstractItemView::PositionAtCenter);
    // Signals are blocked, so the view itself hears nothing of the change either.
    viewport()->update();
}

void CLMTOCTree::FillChildren(QTreeWidgetItem* item)
{
    // The mark keeps an entry that is opened again from getting its children twice.
    if (!m_structure || item->data(0, filledRole).toBool())
        return;
    item->setData(0, filledRole, true);
    QList<QTreeWidgetItem*> children;
    for (const CLMBookStructure::Child& child : m_structure->GetChildKeys(keyOf(item))) {
        auto* section = new QTreeWidgetItem({child.title});
        section->setData(0, keyRole, child.key);
        // The arrow shows before the children exist; without it the reader would have nothing to
        // open, and so to load them by.
        if (m_structure->HasKey(child.key))
            section->setChildIndicatorPolicy(QTreeWidgetItem::ShowIndicator);
        children.append(section);
    }
    item->addChildren(children);
}

/// Sections are numbered in reading order, so each level's last one that doesn't lie behind the key leads to it.
QTreeWidgetItem* CLMTOCTree::FindItemForKey(std::int32_t key)
{
    QTreeWidgetItem* item = topLevelItem(0);
    while (item && keyOf(item) != key) {
        FillChildren(item);
        QTreeWidgetItem* next = nullptr;
        // With the key 7 and children 1, 5 and 9, the loop stops at 9 and the search goes down
        // into 5; if that has 6 and 8, it ends at 6. When the first child already lies past the
        // key, the parent is the result.
        for (int i = 0; i < item->childCount() && keyOf(item->child(i)) <= key; ++i)
            next = item->child(i);
        if (!next)
            break;
        item = next;
    }
    return item;
}
