/*
 * Lets a click anywhere in a row switch its check, and in single mode lets a new check replace the
 * old one. Changed items come back through itemChanged to OnCheckChanged(), which unchecks the
 * others. The press notes item and state, and the release compares them with what it finds.
 */
#include "kit/CheckListBox.h"

#include <QMouseEvent>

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
    // Until addItem() the item belonged to no list, so itemChanged told nothing of its check.
    // Without this call, a second checked item could stay beside the first in single mode.
    OnCheckChanged(item);
    return item;
}

int CLMCheckListBox::setAll(Qt::CheckState state, const QListWidgetItem* except)
{
    // In single mode, checking all leaves just the last item checked, as each new check unchecks
    // the others.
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
    // The unchecking comes back here too, but with Unchecked, so it goes no deeper.
    if (m_isSingle && item->checkState() == Qt::Checked)
        setAll(Qt::Unchecked, item);
}

void CLMCheckListBox::mousePressEvent(QMouseEvent* event)
{
    const QListWidgetItem* const item = itemAt(event->position().toPoint());
    // With another button this is null, so its release switches nothing.
    m_pressed = event->button() == Qt::LeftButton ? item : nullptr;
    m_stateWhenPressed = item ? item->checkState() : Qt::Unchecked;
    QListWidget::mousePressEvent(event);
}

void CLMCheckListBox::mouseReleaseEvent(QMouseEvent* event)
{
    QListWidget::mouseReleaseEvent(event);
    QListWidgetItem* const item = itemAt(event->position().toPoint());
    // A click on the box has changed it by now.
    if (item && item == std::exchange(m_pressed, nullptr) && !m_isCheckedByBoxOnly &&
        item->checkState() == m_stateWhenPressed &&
        item->flags().testFlags(Qt::ItemIsEnabled | Qt::ItemIsUserCheckable))
        item->setCheckState(m_stateWhenPressed == Qt::Checked ? Qt::Unchecked : Qt::Checked);
}
