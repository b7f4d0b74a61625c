#include "kit/HistoryBox.h"

#include <QLineEdit>

lm::HistoryBox::HistoryBox(QWidget* parent)
    : QComboBox(parent)
{
    setEditable(true);
    setInsertPolicy(NoInsert);
    setCompleter(nullptr);
    // Qt looks a typed text up in the list when Enter is pressed, and when the keys go elsewhere.
    setDuplicatesEnabled(true);
    disconnect(lineEdit(), &QLineEdit::editingFinished, this, nullptr);
}
