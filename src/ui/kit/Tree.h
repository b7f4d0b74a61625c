#pragma once

#include "kit/Icons.h"

#include <QTreeWidget>

namespace lm
{

/// The tree of library, contents, topics and reading plans. Enter or a double click emits itemActivated().
class Tree : public QTreeWidget
{
    Q_OBJECT

public:
    explicit Tree(QWidget* parent = nullptr);

    /// `parent` is null for an item at the top; `data` is whatever belongs to the item.
    QTreeWidgetItem* addItem(QTreeWidgetItem* parent, const QString& text, TreeIcon icon, const QVariant& data = {});
    /// The item can be opened before it has anything below it; childrenWanted() then asks for that, once.
    static void expectChildren(QTreeWidgetItem* item);

    static QVariant dataOf(const QTreeWidgetItem* item) { return item->data(0, Qt::UserRole); }
    static void setTreeIcon(QTreeWidgetItem* item, TreeIcon icon) { item->setIcon(0, treeIcon(icon)); }

signals:
    void childrenWanted(QTreeWidgetItem* item);
};

} // namespace lm
