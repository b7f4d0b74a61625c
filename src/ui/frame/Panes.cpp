#include "frame/Panes.h"

#include "kit/Icons.h"
#include "kit/ScreenReader.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"

#include <QScreen>

#include <algorithm>
#include <vector>

namespace lm
{

namespace
{

constexpr int sideWidth = 240;
constexpr int readingWidth = 340; ///< on the right are panes to read in

/// Panes in one place, the first one in front.
struct Stack {
    Qt::DockWidgetArea area;
    std::vector<int> panes;
};

struct Layout {
    int command;
    const char* icon;
    const char* name;
    std::vector<Stack> stacks; ///< those of one side stand below each other
};

const std::vector<Layout>& layouts()
{
    constexpr auto left = Qt::LeftDockWidgetArea;
    constexpr auto right = Qt::RightDockWidgetArea;
    static const std::vector<Layout> all = {
        {defaultLayoutCommand,
         "layout-default",
         QT_TR_NOOP("Default Layout"),
         {{left, {libraryPane, indexPane, topicsPane}}}},
        {bibleLayoutCommand,
         "layout-bible",
         QT_TR_NOOP("Bible Reading"),
         {{left, {indexPane, tasksPane}}, {right, {picturePane, commentaryPane}}}},
        {commentaryLayoutCommand,
         "layout-commentary",
         QT_TR_NOOP("Commentary Reading"),
         {{right, {informationPane}}, {right, {picturePane}}}},
        {topicalLayoutCommand,
         "layout-topical",
         QT_TR_NOOP("Topical Reading"),
         {{left, {topicsPane}}, {left, {libraryPane, tasksPane}}}},
        {genericLayoutCommand, "layout-generic", QT_TR_NOOP("Generic Reading"), {{left, {libraryPane, tasksPane}}}},
        {hidePanesCommand, "layout-none", QT_TR_NOOP("Hide All Panes"), {}},
    };
    return all;
}

void apply(MainWindow& window, const Layout& layout)
{
    window.hidePanes();
    // Out of sight, panes stay in their groups of tabs, and Qt mixes those up with the ones that are made here.
    for (QDockWidget* const pane : window.findChildren<QDockWidget*>(Qt::FindDirectChildrenOnly))
        if (pane->isHidden() && !pane->isFloating())
            window.addDockWidget(window.dockWidgetArea(pane), pane);
    for (const Stack& stack : layout.stacks) {
        QDockWidget* front = nullptr;
        for (const int id : stack.panes) {
            QDockWidget* const pane = window.pane(id);
            if (!pane)
                continue;
            window.dockPane(id, stack.area);
            if (front)
                window.tabifyDockWidget(front, pane);
            else
                front = pane;
        }
        if (front) {
            front->raise();
            // Where letters are large, the window has fewer of these pixels, and some are for the book.
            const int width =
                std::min(stack.area == Qt::RightDockWidgetArea ? readingWidth : sideWidth, window.width() / 3);
            window.resizeDocks({front}, {width}, Qt::Horizontal);
        }
    }
    // Panes that want more height than the screen has have made it taller.
    if (window.frameGeometry().height() > window.screen()->availableGeometry().height())
        window.setWindowState(window.windowState() | Qt::WindowMaximized);
}

void sayPanes(const MainWindow& window, const Layout& layout)
{
    QStringList titles;
    for (const Stack& stack : layout.stacks)
        for (const int id : stack.panes)
            if (const QDockWidget* const pane = window.pane(id))
                titles += pane->windowTitle();
    say(titles.isEmpty() ? MainWindow::tr("No panes") : MainWindow::tr("Panes: %1").arg(titles.join(", ")));
}

/// Without the panes that make it what it is, an arrangement is none.
bool isPossible(const MainWindow& window, const Layout& layout)
{
    return std::ranges::all_of(layout.stacks, [&](const Stack& stack) { return window.pane(stack.panes.front()); });
}

} // namespace

void addLayouts(MainWindow& window)
{
    for (const Layout& layout : layouts())
        if (isPossible(window, layout))
            window.commands().add(layout.command, icon(layout.icon), MainWindow::tr(layout.name), {[&window, &layout] {
                                      apply(window, layout);
                                      sayPanes(window, layout);
                                  }});
}

void applyDefaultLayout(MainWindow& window)
{
    apply(window, layouts().front());
}

} // namespace lm
