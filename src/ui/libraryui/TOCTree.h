#pragma once

#include "books/BookStructure.h"

#include <QTreeWidget>

/// The table of contents of a book, loaded level by level as it is opened.
class CLMTOCTree : public QTreeWidget
{
    Q_OBJECT

public:
    explicit CLMTOCTree(QWidget* parent = nullptr);

    /// Null empties the tree.
    void LoadBook(const QString& title, std::shared_ptr<const CLMBookStructure> structure);
    /// Selects the section, or the nearest one that the tree shows, and tells nobody.
    void SyncToSection(std::int32_t key);

signals:
    /// The reader chose it.
    void sectionSelected(std::int32_t key);

private:
    void FillChildren(QTreeWidgetItem* item);
    QTreeWidgetItem* FindItemForKey(std::int32_t key);

    std::shared_ptr<const CLMBookStructure> m_structure;
};
