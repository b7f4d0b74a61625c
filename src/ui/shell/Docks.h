#pragma once

#include "shell/Dock.h"

#include <functional>
#include <utility>

class CLMDocBase;
class QMainWindow;

namespace lm
{

class MainWindow;

/// Holds a tool pane, whose widget is made when it is first seen.
class PaneDock : public Dock
{
    Q_OBJECT

public:
    PaneDock(int id, const QString& title, std::function<QWidget*()> create, QWidget* parent);
    void makeWidget();
    /// Shown by floatPane() for the moment.
    bool isPassing() const { return allowedAreas() == Qt::NoDockWidgetArea; }
    /// Whether somebody has chosen something in it since this was asked last.
    bool wasUsed() { return std::exchange(m_isUsed, false); }

private:
    std::function<QWidget*()> m_create;
    bool m_isUsed = false;
};

/// Holds the window of a document. It is closed with the document only.
class ViewDock : public Dock
{
    Q_OBJECT

public:
    /// The id tells the dock from others in a stored layout.
    ViewDock(CLMDocBase* document, std::int32_t id, QWidget* parent);
    std::int32_t id() const { return m_id; }

    /// Taken out of the tabs, it goes back there, and not to a side of the main window.
    bool belongsToTabs = false;

signals:
    void closeRequested();
    void menuRequested(const QPoint& globalPosition);

protected:
    void closeEvent(QCloseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    const std::int32_t m_id;
};

/// While a pane is placed, it leaves the docked documents some lines. The user can make them lower.
class RoomToRead
{
public:
    explicit RoomToRead(const QWidget& window);
    ~RoomToRead();
    Q_DISABLE_COPY_MOVE(RoomToRead)

private:
    const QList<ViewDock*> m_docks;
};

/// That can be seen.
std::vector<QDockWidget*> floatingDocks(const QWidget& window);

/// Those whose screen is there again, and that the reader hasn't moved meanwhile, go back to it.
void bringHome(const QWidget& window);

/// Windows of their own come with the main one. Before it, they would take the keys, and lose them again.
void holdDocks(const QWidget& window, bool areHeld = true);

/// With more docks than there is room for, the window would grow, and its lower edge would lie below the screen. A dock
/// that doesn't fit beside the others where `place` puts it becomes a tab behind the last one.
void placeDock(QMainWindow& window, QDockWidget& dock, const std::function<void()>& place);
/// The same for all, once the window has its size: the screen may be smaller than last time, or the letters larger.
void fitDocks(QMainWindow& window);

/// For a document on its own: on another screen, or beside the texts in the window and their notes. Without room there,
/// it covers the upper right of the text, or the lower one if the reader writes there, in `line`.
QRect placeBesideTexts(const MainWindow& window, const QRect& line = {});
/// Those of a screen that has gone, and the one that was just moved: they would lie out of reach, or right on top of
/// others.
void gatherFloatingDocks(const MainWindow& window, const QDockWidget* moved = nullptr);

} // namespace lm
