#pragma once

#include <QEvent>
#include <QObject>

class QWidget;
class QWindow;

namespace longday
{

/// Mouse and keys. They reach the program by its windows, as those of a user do: whoever is in them, and whatever lies
/// over them.
class Hands : public QObject
{
public:
    void click(const QWidget& widget, const QPoint& place, Qt::MouseButton button = Qt::LeftButton, bool twice = false);
    /// With the button held down.
    void drag(const QWidget& widget, const QPoint& from, const QPoint& to);
    void turnWheel(const QWidget& widget, int turns, Qt::KeyboardModifiers modifiers);
    void press(int key, Qt::KeyboardModifiers modifiers = {}, const QString& text = {});
    void type(const QString& text);

private:
    /// A moment later, unless the window has gone by then.
    void pointLater(int milliseconds, QWindow& window, const QPoint& place, QEvent::Type type, Qt::MouseButton button);
    void point(QWindow& window, const QPoint& place, QEvent::Type type, Qt::MouseButton button);

    Qt::MouseButtons m_buttons;
    int m_time = 0;
};

} // namespace longday
