#include "kit/HistoryBox.h"

#include <QLineEdit>

constexpr int leastLetters = 15;

lm::HistoryBox::HistoryBox(QWidget* parent)
    : QComboBox(parent)
{
    setEditable(true);
    setInsertPolicy(NoInsert);
    setCompleter(nullptr);
    // A paragraph that was once pasted here would make every dialog as wide.
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(leastLetters);
    // Qt looks a typed text up in the list when Enter is pressed, and when the keys go elsewhere.
    setDuplicatesEnabled(true);
    disconnect(lineEdit(), &QLineEdit::editingFinished, this, nullptr);
}
