#include "kit/SlippedKeys.h"

#include "kit/TextKeys.h"
#include "kit/TypedAhead.h"

#include <QAction>
#include <QApplication>
#include <QKeyEvent>

namespace lm
{

namespace
{

/// With Alt, letters are for buttons and menus. Where none has the letter, or it is grey, a text would take it.
bool isLostCommand(QObject* receiver, const QEvent& event)
{
    if (event.type() != QEvent::KeyPress || !receiver->isWidgetType())
        return false;
    const auto& key = static_cast<const QKeyEvent&>(event);
    if ((key.modifiers() & ~Qt::ShiftModifier) != Qt::AltModifier || key.text().isEmpty() ||
        !key.text().front().isPrint())
        return false;
    return takesText(*static_cast<QWidget*>(receiver));
}

/// Whether it leads him where he wants to be. Closing one more window doesn't.
bool isChoice(const QObject& receiver, const QEvent& event)
{
    if (event.type() == QEvent::MouseButtonPress)
        return true;
    if (event.type() == QEvent::Shortcut)
        return !QKeySequence::keyBindings(QKeySequence::Close)
                    .contains(static_cast<const QShortcutEvent&>(event).key());
    if (event.type() != QEvent::KeyPress || !receiver.isWindowType())
        return false;
    const int key = static_cast<const QKeyEvent&>(event).key();
    return key == Qt::Key_Escape || key == Qt::Key_Alt || (key >= Qt::Key_Home && key <= Qt::Key_PageDown) ||
           (key >= Qt::Key_F1 && key <= Qt::Key_F35);
}

/// The one that was meant, before the next letter. Keyboards of other scripts have others there.
void writeCapital(QObject& window, int letter, const QKeyEvent& next)
{
    if (letter < Qt::Key_A || letter > Qt::Key_Z || next.text().front().script() != QChar::Script_Latin)
        return;
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        QKeyEvent capital(type, letter, Qt::ShiftModifier, QString(QChar(letter)));
        QCoreApplication::sendEvent(&window, &capital);
    }
}

} // namespace

SlippedKeys::SlippedKeys(QObject* parent)
    : QObject(parent)
{
    s_keys = this;
    qApp->installEventFilter(this);
    m_pause.setSingleShot(true);
    connect(&m_pause, &QTimer::timeout, this, [this] { endPause(false); });
}

SlippedKeys::~SlippedKeys()
{
    if (s_keys == this)
        s_keys = nullptr;
}

bool SlippedKeys::eventFilter(QObject* receiver, QEvent* event)
{
    if (isLostCommand(receiver, *event))
        return true;
    const bool leadsOn = isChoice(*receiver, *event);
    if (leadsOn)
        m_isWordBegun = false;
    if (leadsOn && !isSecondHalf(*event))
        m_isTextLost = false;
    if (event->type() == QEvent::Shortcut || event->type() == QEvent::MouseButtonPress)
        endPause(false); // it was meant for what is in front until then
    if (event->type() == QEvent::Shortcut) {
        m_command = static_cast<const QShortcutEvent*>(event)->key()[0].key();
        if (isHitTwice(m_command))
            return true;
        // A switch, hit twice, would be as before.
        if (const auto* const action = qobject_cast<const QAction*>(receiver); action && action->isCheckable())
            meanOnce();
    }
    return event->type() == QEvent::KeyPress && receiver->isWindowType() &&
           hear(*receiver, static_cast<const QKeyEvent&>(*event));
}

/// Of a double click. The first one may have closed the text, and this one leads nowhere.
bool SlippedKeys::isSecondHalf(const QEvent& event)
{
    if (event.type() != QEvent::MouseButtonPress)
        return false;
    const QPoint place = static_cast<const QMouseEvent&>(event).globalPosition().toPoint();
    const bool isSamePlace =
        (place - std::exchange(m_clickedAt, place)).manhattanLength() < QApplication::startDragDistance();
    const bool isQuick = m_sinceClick.isValid() && !m_sinceClick.hasExpired(QApplication::doubleClickInterval());
    m_sinceClick.start();
    return isSamePlace && isQuick;
}

/// Answers whether it goes no further.
bool SlippedKeys::hear(QObject& window, const QKeyEvent& key)
{
    const bool isPlain = !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
    const bool isLetter = typesLetter(key);
    const bool isEscape = key.key() == Qt::Key_Escape; // takes back what waits, and does no more
    if (!isModifier(key) && !key.isAutoRepeat() && endPause(isLetter || isEscape)) {
        if (isEscape)
            return true;
        if (isLetter)
            writeCapital(window, m_command, key);
    }
    if (!isPlain)
        m_command = key.key();
    if (isHitTwice(key.key(), key.isAutoRepeat()))
        return true;
    if (!isModifier(key) && isPlain)
        m_isWordBegun = key.key() != Qt::Key_Space && key.key() != Qt::Key_Return && key.key() != Qt::Key_Enter;
    if (isLetter)
        m_sinceLetter.start();
    return false;
}

bool SlippedKeys::isHitTwice(int key, bool isRepeated)
{
    m_pressed = key;
    const bool isInHaste =
        isRepeated || TypedAhead::isHeldDown() || !m_sinceThat.hasExpired(QApplication::doubleClickInterval());
    if (m_meantOnce && m_pressed == m_meantOnce && isInHaste)
        return true;
    m_meantOnce = 0;
    return false;
}

void SlippedKeys::actUnlessWriting(const std::function<void()>& act)
{
    const bool isKnown = s_keys && TypedAhead::isByKeys() && s_keys->m_sinceLetter.isValid();
    if (isKnown && !s_keys->m_sinceLetter.hasExpired(TypedAhead::typingTime))
        s_keys->waitForPause(act);
    else
        act();
}

void SlippedKeys::closeUnlessWriting(const std::function<void()>& close)
{
    QWidget* const text = QApplication::focusWidget();
    if (s_keys && TypedAhead::isByKeys() && !s_keys->m_isWordBegun && text && takesText(*text))
        s_keys->waitForPause(close);
    else
        actUnlessWriting(close);
}

void SlippedKeys::meanOnce()
{
    if (!s_keys || !TypedAhead::isByKeys()) // a click leads there, too
        return;
    s_keys->m_meantOnce = s_keys->m_pressed;
    s_keys->m_sinceThat.start();
}

void SlippedKeys::loseText()
{
    if (s_keys)
        s_keys->m_isTextLost = true;
}

void SlippedKeys::findText()
{
    if (s_keys)
        s_keys->m_isTextLost = false;
}

void SlippedKeys::waitForPause(const std::function<void()>& act)
{
    m_afterPause = act;
    m_pause.start(TypedAhead::typingTime);
}

/// What waits for a pause comes now, unless he writes on or takes it back. Answers whether something waited.
bool SlippedKeys::endPause(bool isUnmeant)
{
    m_pause.stop();
    const auto act = std::exchange(m_afterPause, {});
    if (act && !isUnmeant)
        act();
    return bool(act);
}

} // namespace lm
