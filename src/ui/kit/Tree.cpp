#include "kit/Tree.h"

#include "kit/Theme.h"

namespace lm
{

Tree::Tree(QWidget* parent)
    : QTreeWidget(parent)
{
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setIndentation(look::smallIcon + look::tight);
    setIconSize({look::smallIcon, look::smallIcon});
    connect(this, &QTreeWidget::itemExpanded, this, [this](QTreeWidgetItem* item) {
        if (item->childIndicatorPolicy() != QTreeWidgetItem::ShowIndicator)
            return;
        item->setChildIndicatorPolicy(QTreeWidgetItem::DontShowIndicatorWhenChildless);
        emit childrenWanted(item);
    });
}

QTreeWidgetItem* Tree::addItem(QTreeWidgetItem* parent, const QString& text, TreeIcon icon, const QVariant& data)
{
    auto* const item = new QTreeWidgetItem(parent ? parent : invisibleRootItem(), {text});
    setTreeIcon(item, icon);
    item->setData(0, Qt::UserRole, data);
    return item;
}

void Tree::expectChildren(QTreeWidgetItem* item)
{
    item->setChildIndicatorPolicy(QTreeWidgetItem::ShowIndicator);
}

} // namespace lm
