#pragma once

#include <QString>

class QRect;
class QScreen;
class QSize;
class QWidget;

namespace lm
{

/// The place, or the next one on a screen that is there.
QRect onScreen(QRect place);

/// What the frame of a window that isn't there yet will leave to its content.
QSize roomOn(const QScreen& screen);

/// Puts a new window in the middle of another, or of the screen that the other is about to fill.
void centerOn(QWidget& window, const QWidget& other);

} // namespace lm

/// Keeps where a window was, and whether it was maximised, from one start to the next. There is one stored place.
class CLMWindowPos
{
public:
    explicit CLMWindowPos(QWidget* window)
        : m_window(window)
    {
    }

    /// False when it could not be stored.
    bool Save(const char* name) const;
    /// False, and nothing changes, when nothing readable is stored under the name. A place on a screen that is gone is
    /// moved to one that is there.
    bool Restore(const char* name) const;

private:
    QWidget* const m_window;
};
