#include "kit/HistoryBox.h"

#include "kit/TextKeys.h"

#include <QAbstractItemView>
#include <QCoreApplication>
#include <QKeyEvent>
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
    view()->installEventFilter(this);
}

/// A step through the list would put an earlier text over the one that is being written, for good. The list opens, and
/// Enter chooses.
void lm::HistoryBox::keyPressEvent(QKeyEvent* event)
{
    const int key = event->key();
    if (key == Qt::Key_Up || key == Qt::Key_Down || key == Qt::Key_PageUp || key == Qt::Key_PageDown)
        showPopup();
    else
        QComboBox::keyPressEvent(event);
}

/// Who types while the list is open writes on in the field, or something new where nothing was being written.
bool lm::HistoryBox::eventFilter(QObject* receiver, QEvent* event)
{
    if (receiver != view() || event->type() != QEvent::KeyPress)
        return QComboBox::eventFilter(receiver, event);
    if (!typesLetter(static_cast<const QKeyEvent&>(*event)))
        return false;
    hidePopup();
    if (!lineEdit()->isModified())
        lineEdit()->selectAll();
    QCoreApplication::sendEvent(lineEdit(), event);
    return true;
}
