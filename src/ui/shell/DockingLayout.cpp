// How the arrangement of the main window becomes text and comes back.

#include "base/RecordArchive.h"
#include "kit/SavedState.h"
#include "kit/TypedAhead.h"
#include "shell/Docks.h"
#include "shell/MainWindow.h"

#include <QGuiApplication>
#include <QLayout>
#include <QScreen>

#include <algorithm>

using namespace lm;

namespace
{

/// Of a window on the screen.
struct Place {
    QString name;
    int left = 0;
    int top = 0;
    int width = 0;
    int height = 0;

    Place() = default;
    Place(QString window, const QRect& place)
        : name(std::move(window))
        , left(place.left())
        , top(place.top())
        , width(place.width())
        , height(place.height())
    {
    }
    QRect rect() const { return {left, top, width, height}; }
};

template <class Archive>
void members(Archive& archive, Place& place)
{
    archive("Name", place.name);
    archive("Left", place.left);
    archive("Top", place.top);
    archive("Width", place.width);
    archive("Height", place.height);
}

struct Layout {
    std::string panes;            ///< of tool panes and docked documents
    std::int32_t activeDock = 0;  ///< of the document that is in front, if it is in none of the tabs
    std::vector<QString> passing; ///< panes that floatPane() showed for the moment: they don't come back
    Place window;
    std::vector<Place> floating; ///< also those whose screen is gone, which Qt forgets
};

template <class Archive>
void members(Archive& archive, Layout& layout)
{
    archive("DockPanes", layout.panes);
    archive("ActiveDock", layout.activeDock);
    archive("PassingPanes", layout.passing);
    archive("Window", layout.window);
    archive("FloatingPanes", layout.floating);
}

/// Beside the main window, as they were: it may be on another screen now, where they'd lie on top of it.
void placeFloatingDocks(const MainWindow& window, const Layout& layout)
{
    const QScreen* const before = QGuiApplication::screenAt(layout.window.rect().center());
    const QScreen* const now = QGuiApplication::screenAt(window.geometry().center());
    for (const Place& place : layout.floating)
        if (auto* const dock = window.findChild<Dock*>(place.name); dock && dock->isFloating()) {
            dock->home = place.rect();
            if (before && now && before != now && QGuiApplication::screenAt(dock->home.center()) == now)
                dock->home.translate(before->geometry().topLeft() - now->geometry().topLeft());
        }
    bringHome(window);
}

/// Where all panes of a group of tabs are hidden, Qt notes "none" as the one in front. Read again in a window that
/// starts maximised, that ends the program.
QByteArray withFrontTabs(QByteArray state)
{
    return state.replace(QByteArrayLiteral("\xfa\xff\xff\xff\xff"), QByteArrayLiteral("\xfa\0\0\0\0"));
}

} // namespace

QByteArray MainWindow::SaveDockingLayout() const
{
    Layout layout{packState(saveState()), dockId(m_documents.active()), {}, {{}, geometry()}, {}};
    for (const PaneDock* const dock : findChildren<PaneDock*>())
        if (dock->isPassing())
            layout.passing.push_back(dock->objectName());
    for (QDockWidget* const dock : floatingDocks(*this)) {
        const QRect home = static_cast<Dock*>(dock)->home;
        layout.floating.emplace_back(dock->objectName(), home.isNull() ? dock->geometry() : home);
    }
    return writeRecord("LayoutRoot", layout);
}

bool MainWindow::LoadDockingLayout(const QByteArray& text)
{
    Layout layout;
    if (readRecord(text, "LayoutRoot", layout) != RecordState::complete)
        return false;
    m_dockLengths.forget();
    QMainWindow::layout()->setSizeConstraint(QLayout::SetNoConstraint); // until all docks fit
    // Before it is first shown, a window has laid nothing out, and would fit the panes into Qt's first size. They have
    // what the ribbon leaves: fitted into more, they would share the loss unfairly, at each start again.
    QMainWindow::layout()->invalidate();
    QMainWindow::layout()->activate();
    CLMDocBase* const before = m_documents.active();
    // Qt would keep a copy of it for the time when the window has grown, even if its panes are laid out anew by then.
    const Qt::WindowStates state = windowState();
    if (!isVisible())
        setWindowState(state & ~Qt::WindowMaximized);
    holdDocks(*this); // each would take the keys for a moment, and what is typed then reaches nobody
    const bool isRestored = restoreState(withFrontTabs(unpackState(layout.panes)));
    setWindowState(state);
    if (isVisible())
        fitDocks(*this);
    if (!isRestored) {
        reclaimFloatingDocks();
        return false;
    }
    if (!isVisible() && isMaximized())
        m_layoutToCome = text;
    for (const QString& name : layout.passing)
        if (auto* const dock = findChild<QDockWidget*>(name)) {
            dock->hide();
            dock->setAllowedAreas(Qt::NoDockWidgetArea);
        }
    placeFloatingDocks(*this, layout);
    gatherFloatingDocks(*this);
    m_focus->hold(false);
    for (const auto& [document, dock] : m_viewDocks)
        dock->belongsToTabs = dock->isFloating();
    const auto active =
        std::ranges::find(m_viewDocks, layout.activeDock, [](const auto& view) { return view.second->id(); });
    if (active != m_viewDocks.end())
        m_documents.activate(active->first);
    else if (before && before != m_documents.active()) // docks that come and go take the keys along
        m_documents.activate(before);
    // Until this window is there, those beside it take the keys by themselves. They come anew, one after the other.
    const bool areBeside = !floatingDocks(*this).empty();
    m_focus->hold(!isVisible() && areBeside);
    if (areBeside)
        TypedAhead::hold(this);
    if (isVisible())
        reclaimFloatingDocks(); // or the one that is shown last would be in front
    m_commands.refresh();
    return true;
}
