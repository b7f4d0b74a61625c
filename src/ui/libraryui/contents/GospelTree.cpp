/*
 * Lists events as top items with their passages below them, and translates between items and
 * CLMGospelPair by position alone. An item's index is its section or entry number, so the items
 * must stay in the order in which the constructor adds them.
 */
#include "libraryui/contents/GospelTree.h"

#include "books/parallel/GospelList.h"
#include "locations/ReferenceFormatter.h"

using lm::TreeIcon;

CLMGospelTree::CLMGospelTree(const CLMGospelList& gospels, const CLMBookMap& map, QWidget* parent)
    : Tree(parent)
{
    for (int section = 0; section < gospels.GetSectionCount(); ++section) {
        QTreeWidgetItem* const event =
            addItem(nullptr, QString::fromStdString(gospels.GetSectionName(section)), TreeIcon::sections);
        for (const BCVRange& passage : gospels.GetSection(section))
            addItem(event, QString::fromStdString(FormatBCVRange(map, passage)), TreeIcon::section);
    }
    connect(this, &Tree::itemChosen, this, [this] { emit chosen(*GetSelectedPair()); });
}

std::optional<CLMGospelPair> CLMGospelTree::GetSelectedPair() const
{
    QTreeWidgetItem* const item = currentItem();
    if (!item)
        return {};
    // The second passage of the third event gives {2, 1}, the third event itself {2, -1}.
    QTreeWidgetItem* const event = item->parent() ? item->parent() : item;
    return CLMGospelPair{indexOfTopLevelItem(event), item == event ? -1 : event->indexOfChild(item)};
}

QTreeWidgetItem* CLMGospelTree::Find(const CLMGospelPair& place) const
{
    // An index out of range gives null, and SelectLocation() then leaves the current item as it
    // is.
    QTreeWidgetItem* const event = topLevelItem(place.section);
    return event && place.entry >= 0 ? event->child(place.entry) : event;
}

void CLMGospelTree::SelectLocation(const CLMGospelPair& place)
{
    if (QTreeWidgetItem* const item = Find(place)) {
        setCurrentItem(item);
        scrollToItem(item);
    }
}
