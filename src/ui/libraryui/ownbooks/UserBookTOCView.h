#pragma once

#include "libraryui/contents/TOCTree.h"

class CLMUserBookAddItemDialog;
class CLMUserBookStructure;
class QMenu;

/// The contents of a book that the user writes, where he adds, renames, deletes and moves what is in it. All commands
/// act on what is selected. Other books show as in any tree of contents.
class CLMUserBookTOCView : public CLMTOCTree
{
    Q_OBJECT

public:
    explicit CLMUserBookTOCView(QWidget* parent = nullptr);

    void LoadBook(const QString& title, std::shared_ptr<CLMBookStructure> structure) override;
    /// Another window has changed the contents. What was open stays open.
    void ShowChanges();
    /// The same if somebody else has changed them, who writes in the same file. Whether it was so.
    bool ShowOthersChanges();
    /// By their keys.
    std::vector<std::int32_t> GetOpenBranches();
    void OpenBranches(const std::vector<std::int32_t>& branches);

    /// What can be done with the selected item; stays empty for other books.
    void FillMenu(QMenu& menu);

    /// To which the reader went, whether or not it has its item: a new one is offered for it.
    void SetVerse(const BCV& verse) { m_verse = verse; }
    /// To a chapter, a day or a word, or beside one of its items; under a letter, this adds a word.
    void AddItem();
    bool CanAddItem() const;
    /// The chapters and days of a book are given, only words come and go.
    void RemoveItem();
    void RenameItem();
    bool CanRemoveItem() const;

    /// The section before or behind another one, in reading order; in another subtopic, if that is wanted.
    std::optional<std::int32_t> FindSection(std::int32_t from, int step, bool inOtherSubtopic);

    std::int32_t textOf(const QTreeWidgetItem* item) const override;
    bool isFolder(const QTreeWidgetItem& item) const override;
    bool canMove(const QTreeWidgetItem* item) const override;
    bool canDropOn(const QTreeWidgetItem* target, const QTreeWidgetItem* item) const override;
    void move(QTreeWidgetItem* target, QTreeWidgetItem* item) override;

signals:
    /// The user has changed them here.
    void contentsChanged();
    void othersChangesShown();
    /// What is written there counts as it stands now.
    void removalWanted();
    /// He wants to write in the section.
    void editWanted(std::int32_t section);
    /// He wants its text elsewhere, and not only its name.
    void copyWanted();

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void AddTopic(QTreeWidgetItem* letter);
    void AddWordItem(const QTreeWidgetItem* topic);
    void AddVerseItem(QTreeWidgetItem* chapter);
    void AddDayItem(QTreeWidgetItem* day);
    bool Add(QTreeWidgetItem* parent, const CLMUserBookAddItemDialog& dialog);
    QTreeWidgetItem* FindNextPlace(int step);
    void MoveItem(int step);

    std::shared_ptr<CLMUserBookStructure> m_book;
    BCV m_verse;
    std::size_t m_mark = 0; ///< of the items that are shown
};
