#pragma once

#include "libraryui/TOCTree.h"

class CLMUserBookStructure;
class QMenu;

/// The contents of a book that the user writes. They rename and delete what is in it, and drag sections to other
/// subtopics. Other books show as in any tree of contents.
class CLMUserBookTOCView : public CLMTOCTree
{
    Q_OBJECT

public:
    explicit CLMUserBookTOCView(QWidget* parent = nullptr);

    void LoadBook(const QString& title, std::shared_ptr<CLMBookStructure> structure) override;

    /// Stays empty for other books.
    void FillMenu(QMenu& menu);
    /// Whether what is chosen can be renamed and deleted.
    bool CanRemoveItem() const;
    void RemoveItem();
    void RenameItem();

    bool canMove(const QTreeWidgetItem* item) const override;
    bool canDropOn(const QTreeWidgetItem* target, const QTreeWidgetItem* item) const override;
    void move(QTreeWidgetItem* target, QTreeWidgetItem* item) override;

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    std::shared_ptr<CLMUserBookStructure> m_book;
};
