#pragma once

#include <QDockWidget>

#include <utility>

namespace lm
{

/// In front of those that share its place. Qt does that only for a dock that wasn't the last one raised.
void bringForward(QDockWidget& dock);

/// Tells what the reader does with its title; the main window knows where the dock belongs.
class Dock : public QDockWidget
{
    Q_OBJECT

public:
    Dock(const QString& title, QWidget* parent);

    /// By the reader's hand, since this was last asked.
    bool wasMoved() { return std::exchange(m_wasMoved, false); }

    /// Where the reader has put it, while the screen there is gone.
    QRect home{};

signals:
    void clicked();
    /// He wants it on its own, or back.
    void toggled();
    /// On its own it follows the pointer, and has been let go.
    void dragged();
    void dropped();
    /// On its own it has another place or size, by whatever hand, or has come forward or gone behind.
    void placed();

protected:
    bool event(QEvent* event) override;

private:
    QPointF m_pressed; ///< where the mouse has taken hold of it
    bool m_isDragged = false;
    bool m_wasMoved = false;
};

} // namespace lm
