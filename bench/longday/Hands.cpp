/*
 * Turns clicks, drags, wheel turns and key presses into Qt events for the program's windows. Mouse
 * buttons and moves pass through point(), which keeps the held buttons and steps a clock of its
 * own; keys go to whatever has the focus at that moment. What must follow a press is queued by
 * pointLater() first, so an event loop has to run before a click or drag is finished.
 */
#include "longday/Hands.h"

#include <QApplication>
#include <QClipboard>
#include <QPointer>
#include <QWheelEvent>
#include <QWindow>
#include <QtTest>

namespace longday
{

namespace
{

/// Clicks that are further from each other are no double click.
constexpr int longTime = 1000;
/// Longer texts are pasted.
constexpr int mostLetters = 100;

} // namespace

// A widget whose window has no native handle gets no click. The clock jumps a second ahead, so
// this press makes no double click with an earlier one, while the second press of a double click
// follows within a few ticks: from 0, the move is at 1001, the press at 1002, the release at 1003,
// the next press at 1004.
void Hands::click(const QWidget& widget, const QPoint& place, Qt::MouseButton button, bool twice)
{
    QWindow* const window = widget.window()->windowHandle();
    if (!window)
        return;
    const QPoint at = widget.mapTo(widget.window(), place);
    // On its way before the press, which may not return before a menu is closed.
    pointLater(5, *window, at, QEvent::MouseButtonRelease, button);
    if (twice) {
        pointLater(10, *window, at, QEvent::MouseButtonPress, button);
        pointLater(15, *window, at, QEvent::MouseButtonRelease, button);
    }
    m_time += longTime;
    point(*window, at, QEvent::MouseMove, Qt::NoButton);
    point(*window, at, QEvent::MouseButtonPress, button);
}

void Hands::drag(const QWidget& widget, const QPoint& from, const QPoint& to)
{
    QWindow* const window = widget.window()->windowHandle();
    if (!window)
        return;
    const QPoint end = widget.mapTo(widget.window(), to);
    // Queued before the press, as in click(). The move names no button, but the left one is still
    // held in m_buttons.
    pointLater(5, *window, end, QEvent::MouseMove, Qt::NoButton);
    pointLater(10, *window, end, QEvent::MouseButtonRelease, Qt::LeftButton);
    m_time += longTime;
    point(*window, widget.mapTo(widget.window(), from), QEvent::MouseButtonPress, Qt::LeftButton);
}

void Hands::turnWheel(const QWidget& widget, int turns, Qt::KeyboardModifiers modifiers)
{
    const QPointF place = widget.mapTo(widget.window(), widget.rect().center());
    // Qt scrolls down for a negative delta, so positive turns go down.
    const QPoint step(0, turns < 0 ? QWheelEvent::DefaultDeltasPerStep : -QWheelEvent::DefaultDeltasPerStep);
    for (int turn = std::abs(turns); turn > 0 && widget.window()->windowHandle(); --turn) {
        QWheelEvent event(place, widget.window()->mapToGlobal(place), {}, step, {}, modifiers, Qt::NoScrollPhase,
                          false);
        QCoreApplication::sendEvent(widget.window()->windowHandle(), &event);
    }
}

void Hands::press(int key, Qt::KeyboardModifiers modifiers, const QString& text)
{
    QObject* const focus = QGuiApplication::focusObject();
    // If a shortcut takes the key, the window mustn't get it as well.
    if (focus && qt_sendShortcutOverrideEvent(focus, ++m_time, key, modifiers, text))
        return;
    // The focus window is looked up for both halves, since the press may have closed it or moved
    // the focus.
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease})
        if (QWindow* const window = QGuiApplication::focusWindow())
            qt_handleKeyEvent(window, type, key, modifiers, text);
}

void Hands::type(const QString& text)
{
    if (text.size() > mostLetters) {
        QApplication::clipboard()->setText(text);
        return press(Qt::Key_V, Qt::ControlModifier);
    }
    // Below 128 the upper-case code is the Qt key too: 'a' gives 65, which is Qt::Key_A. Other
    // letters go as key 0 and are known by their text.
    for (const QChar letter : text)
        press(letter.unicode() < 128 ? letter.toUpper().unicode() : 0, {}, QString(letter));
}

void Hands::pointLater(int milliseconds, QWindow& window, const QPoint& place, QEvent::Type type,
                       Qt::MouseButton button)
{
    QTimer::singleShot(milliseconds, this, [=, this, guard = QPointer(&window)] {
        if (guard)
            point(*guard, place, type, button);
    });
}

void Hands::point(QWindow& window, const QPoint& place, QEvent::Type type, Qt::MouseButton button)
{
    // A release clears its button. NoButton clears nothing, so a move leaves the held ones alone.
    m_buttons.setFlag(button, type == QEvent::MouseButtonPress);
    qt_handleMouseEvent(&window, place, window.mapToGlobal(place), m_buttons, button, type, {}, ++m_time);
}

} // namespace longday
