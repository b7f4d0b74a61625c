/*
 * Finds the neighbours of an item in a tree of chapters and sections, and moves the tree to them.
 * The finding functions only return an item; the TreeGoTo functions start from the current item
 * and pass what they find to choose, which ignores null.
 */
#include "libraryui/contents/TreeMoves.h"

#include "kit/Tree.h"

namespace
{

QTreeWidgetItem* chapterOf(QTreeWidgetItem* item)
{
    return item && item->parent() ? item->parent() : item;
}

// Qt answers an index out of range with null, so both ends of the tree need no check. Only two
// levels work: the parent of a deeper item has the top-level index -1, and a step of 1 would lead
// to the first chapter.
QTreeWidgetItem* chapterBeside(const QTreeWidget& tree, QTreeWidgetItem* item, int step)
{
    return item ? tree.topLevelItem(tree.indexOfTopLevelItem(chapterOf(item)) + step) : nullptr;
}

QTreeWidgetItem* sectionBeside(QTreeWidgetItem* item, int step)
{
    return item && item->parent() ? item->parent()->child(item->parent()->indexOfChild(item) + step) : nullptr;
}

void choose(lm::Tree& tree, QTreeWidgetItem* item)
{
    if (item)
        tree.chooseItem(item);
}

void enter(lm::Tree& tree, QTreeWidgetItem* chapter)
{
    choose(tree, chapter && chapter->childCount() ? chapter->child(0) : chapter);
}

} // namespace

QTreeWidgetItem* TreeGetNextChapterItem(const QTreeWidget& tree, QTreeWidgetItem* item)
{
    return chapterBeside(tree, item, 1);
}

QTreeWidgetItem* TreeGetPrevChapterItem(const QTreeWidget& tree, QTreeWidgetItem* item)
{
    return chapterBeside(tree, item, -1);
}

QTreeWidgetItem* TreeGetNextSectionItem(const QTreeWidget& tree, QTreeWidgetItem* item)
{
    if (item && !item->parent() && item->childCount())
        return item->child(0);
    if (QTreeWidgetItem* const next = sectionBeside(item, 1))
        return next;
    QTreeWidgetItem* const chapter = TreeGetNextChapterItem(tree, item);
    return chapter ? chapter->child(0) : nullptr;
}

QTreeWidgetItem* TreeGetPrevSectionItem(const QTreeWidget& tree, QTreeWidgetItem* item)
{
    if (QTreeWidgetItem* const previous = sectionBeside(item, -1))
        return previous;
    // From a chapter itself this also leads to the last section of the chapter before; if that has
    // none, child(-1) is null.
    QTreeWidgetItem* const chapter = TreeGetPrevChapterItem(tree, item);
    return chapter ? chapter->child(chapter->childCount() - 1) : nullptr;
}

void TreeGoToNextChapter(lm::Tree& tree)
{
    enter(tree, TreeGetNextChapterItem(tree, tree.currentItem()));
}

void TreeGoToPreviousChapter(lm::Tree& tree)
{
    QTreeWidgetItem* const previous = TreeGetPrevChapterItem(tree, tree.currentItem());
    // In the first chapter this goes back to its first section.
    enter(tree, previous ? previous : chapterOf(tree.currentItem()));
}

void TreeGoToNextSection(lm::Tree& tree)
{
    choose(tree, TreeGetNextSectionItem(tree, tree.currentItem()));
}

void TreeGoToPreviousSection(lm::Tree& tree)
{
    choose(tree, TreeGetPrevSectionItem(tree, tree.currentItem()));
}
