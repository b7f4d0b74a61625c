/*
 * Gives docked panes their sizes back when the main window grows again after it was made smaller.
 * A filter on the whole application sees the resize that shrinks the window while the docks still
 * have their old sizes, and notes these. Later resizes share out the present room in the same
 * proportions, until the window is as large as before. A drag in between drops the notes.
 */
#include "shell/DockLengths.h"

#include "shell/Focus.h"

#include <QApplication>
#include <QMainWindow>
#include <QMouseEvent>
#include <QTimer>

#include <algorithm>

namespace lm
{

DockLengths::DockLengths(QMainWindow& window)
    : m_window(window)
{
    qApp->installEventFilter(this); // the window itself hears of its size when they have given way
}

bool DockLengths::eventFilter(QObject* object, QEvent* event)
{
    if (object != &m_window || !m_window.isVisible())
        return false;
    if (event->type() == QEvent::MouseMove &&
        static_cast<QMouseEvent*>(event)->buttons()) // the border of one is dragged
        forget();
    if (event->type() != QEvent::Resize)
        return false;
    const auto& resize = static_cast<const QResizeEvent&>(*event);
    // Put off until the event is done, as the layout hasn't taken the new size yet.
    if (!m_before.empty())
        QTimer::singleShot(0, this, &DockLengths::giveBack);
    else if (resize.size() != resize.size().expandedTo(resize.oldSize()))
        keep(resize.oldSize());
    return false;
}

void DockLengths::keep(QSize whole)
{
    m_whole = whole;
    for (QDockWidget* const dock : m_window.findChildren<QDockWidget*>(Qt::FindDirectChildrenOnly))
        if (!dock->isFloating() && isInSight(*dock))
            m_before.emplace_back(dock, dock->size());
}

/// While the window is smaller than it was, they have their share of it.
void DockLengths::giveBack()
{
    const QSize now = m_window.size().boundedTo(m_whole);
    QList<QDockWidget*> docks;
    QList<int> widths;
    QList<int> heights;
    for (const auto& [dock, size] : m_before)
        if (dock && !dock->isFloating() && isInSight(*dock)) {
            docks += dock;
            // A dock 300 wide in a window of 1200 gets 300 * 800 / 1200 = 200 at 800. Qt wants
            // sizes above 0, hence the 1.
            widths += std::max(1, size.width() * now.width() / m_whole.width());
            heights += std::max(1, size.height() * now.height() / m_whole.height());
        }
    m_window.resizeDocks(docks, widths, Qt::Horizontal);
    m_window.resizeDocks(docks, heights, Qt::Vertical);
    if (now == m_whole)
        forget();
}

} // namespace lm
