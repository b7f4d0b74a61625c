#include "kit/CheckListBox.h"

CLMCheckListBox::CLMCheckListBox(QWidget* parent)
    : QListWidget(parent)
{
    connect(this, &QListWidget::itemChanged, this, &CLMCheckListBox::OnCheckChanged);
}

QListWidgetItem* CLMCheckListBox::addCheckItem(const QString& text, bool checked, const QVariant& data)
{
    auto* const item = new QListWidgetItem(text);
    item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsUserCheckable);
    item->setCheckState(checked ? Qt::Checked : Qt::Unchecked);
    item->setData(Qt::UserRole, data);
    addItem(item);
    OnCheckChanged(item);
    return item;
}

int CLMCheckListBox::setAll(Qt::CheckState state, const QListWidgetItem* except)
{
    for (int i = 0; i < count(); ++i) {
        if (item(i) != except)
            item(i)->setCheckState(state);
    }
    return count();
}

void CLMCheckListBox::SetSingleCheck(bool single)
{
    m_isSingle = single;
    if (single)
        UncheckAll();
}

void CLMCheckListBox::OnCheckChanged(const QListWidgetItem* item)
{
    if (m_isSingle && item->checkState() == Qt::Checked)
        setAll(Qt::Unchecked, item);
}
