#pragma once

#include "kit/VistaDialog.h"

class CLMAnnotationStore;
class QListWidget;
class QListWidgetItem;

namespace lm
{

/// The categories of bookmarks: names are changed in the list, and stored at once.
class CategoriesDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    CategoriesDialog(QWidget* parent, CLMAnnotationStore& store);

private:
    void load(int row);
    void add();
    void remove();
    void rename(const QListWidgetItem* item);

    CLMAnnotationStore& m_store;
    QListWidget* m_list;
    QPushButton* m_delete;
};

} // namespace lm
