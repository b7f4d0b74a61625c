/*
 * Sorts key presses for code that must tell typing from commands, and asks a widget whether it
 * takes text. The functions keep no state.
 */
#include "kit/TextKeys.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QWidget>

#include <algorithm>

namespace lm
{

bool takesText(QWidget& widget)
{
    if (qobject_cast<QAbstractItemView*>(&widget)) // there, letters with accents look for a name, too
        return false;
    // The widget answers while sendEvent() runs; a value it doesn't fill in reads as false.
    QInputMethodQueryEvent isText(Qt::ImEnabled | Qt::ImReadOnly);
    QCoreApplication::sendEvent(&widget, &isText);
    return isText.value(Qt::ImEnabled).toBool() && !isText.value(Qt::ImReadOnly).toBool();
}

bool typesLetter(const QKeyEvent& key)
{
    // Shift is allowed, for capitals. The text must be known not to be empty before front() is
    // called.
    return !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier)) && !key.text().isEmpty() &&
           key.text().front().isPrint();
}

bool isModifier(const QKeyEvent& key)
{
    switch (key.key()) {
    // Keys that Qt has no name for count here too.
    case 0:
    case Qt::Key_unknown:
    case Qt::Key_Shift:
    case Qt::Key_Control:
    case Qt::Key_Meta:
    case Qt::Key_Alt:
    case Qt::Key_AltGr:
    case Qt::Key_CapsLock:
    case Qt::Key_Super_L:
    case Qt::Key_Super_R:
    case Qt::Key_Mode_switch:
        return true;
    default:
        return false;
    }
}

bool isTextCommand(const QKeyEvent& key)
{
    // Copying isn't among them, as it changes nothing.
    constexpr QKeySequence::StandardKey commands[] = {QKeySequence::Cut,      QKeySequence::Paste, QKeySequence::Undo,
                                                      QKeySequence::Redo,     QKeySequence::Bold,  QKeySequence::Italic,
                                                      QKeySequence::Underline};
    return key.keyCombination() == (Qt::CTRL | Qt::Key_Y) || // whatever the desktop's key for "Redo" is
           std::ranges::any_of(commands, [&](QKeySequence::StandardKey command) { return key.matches(command); });
}

bool isReadersKey(const QObject& receiver, const QEvent& key)
{
    // An event that the program sends or posts itself isn't spontaneous.
    return key.spontaneous() || receiver.inherits("QWidgetWindow");
}

} // namespace lm
