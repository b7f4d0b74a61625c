#pragma once

#include <QDockWidget>
#include <QPointer>

#include <utility>
#include <vector>

class QMainWindow;

namespace lm
{

/// Panes and docked documents give way in a window that is made smaller, and Qt leaves them narrow when it is large
/// again, as after a moment beside another program. Here they get back what they had, unless the reader has placed them
/// anew.
class DockLengths : public QObject
{
    Q_OBJECT

public:
    explicit DockLengths(QMainWindow& window);
    void forget() { m_before.clear(); }

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void keep(QSize whole);
    void giveBack();

    QMainWindow& m_window;
    QSize m_whole; ///< of the window, when they had these sizes
    std::vector<std::pair<QPointer<QDockWidget>, QSize>> m_before;
};

} // namespace lm
