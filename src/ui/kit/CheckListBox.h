#pragma once

#include <QListWidget>

/// A list of items to check, all of them or one at a time.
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

private:
    int setAll(Qt::CheckState state, const QListWidgetItem* except = nullptr);
    void OnCheckChanged(const QListWidgetItem* item);

    bool m_isSingle = false;
};
