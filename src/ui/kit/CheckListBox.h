#pragma once

#include <QListWidget>

/// A list of items to check, all of them or one at a time, by a click anywhere in their row.
class CLMCheckListBox : public QListWidget
{
    Q_OBJECT

public:
    explicit CLMCheckListBox(QWidget* parent = nullptr);

    QListWidgetItem* addCheckItem(const QString& text, bool checked = false, const QVariant& data = {});
    /// These answer the number of items.
    int CheckAll() { return setAll(Qt::Checked); }
    int UncheckAll() { return setAll(Qt::Unchecked); }
    /// On, it starts with nothing checked, and a new check takes the place of the old one.
    void SetSingleCheck(bool single);
    /// For lists whose rows are chosen for something else, too: only a click on its box checks an item.
    void SetCheckedByBoxOnly() { m_isCheckedByBoxOnly = true; }

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    int setAll(Qt::CheckState state, const QListWidgetItem* except = nullptr);
    void OnCheckChanged(const QListWidgetItem* item);

    bool m_isSingle = false;
    bool m_isCheckedByBoxOnly = false;
    const QListWidgetItem* m_pressed = nullptr; ///< only compared
    Qt::CheckState m_stateWhenPressed{};
};
