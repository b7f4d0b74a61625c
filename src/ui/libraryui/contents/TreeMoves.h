#pragma once

class QTreeWidget;
class QTreeWidgetItem;
namespace lm
{
class Tree;
}

// The way through a tree of two levels, chapters and their sections, such as the events of the gospels with their
// passages. Null items lead to null.

QTreeWidgetItem* TreeGetNextChapterItem(const QTreeWidget& tree, QTreeWidgetItem* item);
QTreeWidgetItem* TreeGetPrevChapterItem(const QTreeWidget& tree, QTreeWidgetItem* item);
/// On to the sections of the next chapter, and back to those of the one before.
QTreeWidgetItem* TreeGetNextSectionItem(const QTreeWidget& tree, QTreeWidgetItem* item);
QTreeWidgetItem* TreeGetPrevSectionItem(const QTreeWidget& tree, QTreeWidgetItem* item);

// These choose the item that they lead to, and stay where there is none. A chapter is entered at its first section.
void TreeGoToNextChapter(lm::Tree& tree);
void TreeGoToPreviousChapter(lm::Tree& tree);
void TreeGoToNextSection(lm::Tree& tree);
void TreeGoToPreviousSection(lm::Tree& tree);
