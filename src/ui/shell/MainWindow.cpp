#include "shell/MainWindow.h"

#include "core/Settings.h"
#include "kit/DoubleClicks.h"
#include "kit/PartNames.h"
#include "kit/ScreenReader.h"
#include "kit/SlippedKeys.h"
#include "kit/TypedAhead.h"
#include "kit/WindowPos.h"
#include "kit/WritersClicks.h"
#include "shell/CommandIds.h"
#include "shell/Docks.h"
#include "shell/OpenDocument.h"
#include "shell/Screens.h"
#include "shell/TabGroup.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QDragEnterEvent>
#include <QLayout>
#include <QLineEdit>
#include <QMimeData>
#include <QTabBar>
#include <QTimer>
#include <QWindow>

#include <algorithm>
#include <optional>

using namespace lm;

namespace
{

MainWindow* theWindow = nullptr;

/// A docked document takes this part of the window, or less.
constexpr int newDockShare = 3;
constexpr int readingPaneWidth = 320;
constexpr int readingPaneHeight = 200;
constexpr int leastPaneHeight = 180; ///< the first lines of a list below its buttons
/// Within this time a window that opens has its last size, in milliseconds.
constexpr int openingTime = 1'000;
/// Within this time all windows of a start are shown, in milliseconds.
constexpr int showingTime = 250;
/// So near to an edge of the middle Qt docks what is dropped.
constexpr int dockReach = 80;
/// From one floating document to the next, and how often before the first place is taken again.
constexpr int floatingStep = 32;
constexpr int mostSteps = 8;

/// Where one types to find something; null where a pane is only read.
QWidget* findChoice(const QDockWidget& pane)
{
    const auto isToChoose = [](const QWidget* part) {
        return qobject_cast<const QAbstractItemView*>(part) || qobject_cast<const QLineEdit*>(part) ||
               qobject_cast<const QComboBox*>(part);
    };
    QWidget* const first = pane.widget() ? focusOf(pane.widget()) : nullptr;
    if (isToChoose(first))
        return first;
    QWidget* const list = pane.widget() ? pane.widget()->focusProxy() : nullptr; // he has used a button above it
    return isToChoose(list) ? list : nullptr;
}

/// A key that nobody has answered may be that of a command that can't be chosen now.
void explainKey(QMainWindow& window, const QKeyEvent& key)
{
    if (key.matches(QKeySequence::Copy) && qobject_cast<QAbstractItemView*>(QApplication::focusWidget()))
        return; // a list has copied the name of its item
    if (key.key() == 0)
        return; // the keyboard's layout has no sign for it
    for (const QAction* const action : window.actions())
        if (!action->isEnabled() && action->shortcut() == QKeySequence(key.keyCombination()))
            sayInStatusBar(window, MainWindow::tr("%1 isn't possible here").arg(action->iconText()));
}

} // namespace

MainWindow::MainWindow(CLMSyncObject& syncObject)
    : m_focus(std::make_unique<FocusKeeper>(*this))
    , m_documents(syncObject)
    , m_tabs(new CLMTabClientWnd(this))
{
    theWindow = this;
    setDockNestingEnabled(true);
    setTabPosition(Qt::AllDockWidgetAreas, QTabWidget::North);
    // Panes at the sides, such as the library, are as high as the window.
    for (const auto& [corner, area] :
         {std::pair(Qt::TopLeftCorner, Qt::LeftDockWidgetArea), std::pair(Qt::BottomLeftCorner, Qt::LeftDockWidgetArea),
          std::pair(Qt::TopRightCorner, Qt::RightDockWidgetArea),
          std::pair(Qt::BottomRightCorner, Qt::RightDockWidgetArea)})
        setCorner(corner, area);
    setCentralWidget(m_tabs);

    connect(&m_documents, &Documents::opened, this, &MainWindow::placeView);
    connect(&m_documents, &Documents::activated, this, &MainWindow::showActive);
    connect(&m_documents, &Documents::closed, this, &KeepLinesLeft);
    connect(&m_documents, &Documents::closed, this, &MainWindow::removeView);
    connect(m_tabs, &CLMTabClientWnd::currentTabChanged, m_focus.get(), &FocusKeeper::follow);
    // The keys may be in a pane, while its page is the active one.
    connect(m_tabs, &CLMTabClientWnd::tabClicked, this, &MainWindow::readOn, Qt::QueuedConnection);
    connect(m_tabs, &CLMTabClientWnd::closeRequested, this,
            [this](QWidget* page) { m_documents.close(documentOf(page)); });
    connect(m_tabs, &CLMTabClientWnd::menuRequested, this, &MainWindow::showTabMenu);
    connect(&m_commands, &Commands::added, this, [this](QAction* action) { addAction(action); });
    addCommands();
    addWindowKeys();
    setAcceptDrops(true);
    new DoubleClicks(this);
    new SlippedKeys(this);
    new TypedAhead(this);
    new WritersClicks(this);
    new Screens(this, [this] { m_focus->takeScreens(); });
}

MainWindow::~MainWindow()
{
    // The documents end before the tabs and docks that show them, and those needn't hear of it.
    for (QObject* const listener : {static_cast<QObject*>(this), static_cast<QObject*>(m_focus.get())}) {
        m_tabs->disconnect(listener);
        disconnect(qApp, nullptr, listener, nullptr);
    }
    if (theWindow == this)
        theWindow = nullptr;
}

MainWindow* MainWindow::get()
{
    return theWindow;
}

bool MainWindow::event(QEvent* event)
{
    // A maximised window gets its size once it is shown. What was fitted into less before doesn't grow with it.
    if (event->type() == QEvent::Resize && isVisible() && !m_layoutToCome.isEmpty())
        QTimer::singleShot(0, this, [this] {
            // A book that the program was started with is in front by now.
            CLMDocBase* const active = m_documents.active();
            if (!LoadDockingLayout(std::exchange(m_layoutToCome, {})))
                reclaimFloatingDocks();
            if (active && !m_focus->isReaderBeside())
                m_documents.activate(active);
        });
    // Qt makes one wherever panes lie behind each other. Who clicks there looks for something, also while he writes.
    if (event->type() == QEvent::ChildPolished)
        if (auto* const tabs = qobject_cast<QTabBar*>(static_cast<QChildEvent*>(event)->child()))
            connect(
                tabs, &QTabBar::tabBarClicked, this,
                [this, tabs](int tab) {
                    for (const auto& [id, pane] : m_panes)
                        if (QWidget* const choice =
                                pane->windowTitle() == tabs->tabText(tab) ? findChoice(*pane) : nullptr)
                            giveKeys(*choice);
                    for (const auto& [document, dock] : m_viewDocks)
                        if (dock->windowTitle() == tabs->tabText(tab) && isInSight(*dock))
                            return m_documents.activate(document);
                },
                Qt::QueuedConnection);
    if (event->type() == QEvent::KeyPress) {
        const auto& key = static_cast<const QKeyEvent&>(*event);
        const bool isReturn = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
        // Here it has no other meaning, such as the "OK" of a dialog.
        if (auto* const button = qobject_cast<QAbstractButton*>(QApplication::focusWidget());
            button && isReturn && !key.isAutoRepeat() && !TypedAhead::isHeldDown()) {
            button->click();
            return true;
        }
        if (key.key() == Qt::Key_Escape && isReaderInPane()) {
            readOn();
            return true;
        }
        explainKey(*this, key);
    }
    const bool isNew = event->type() == QEvent::WinIdChange;
    if (QWindow* const window = isNew ? windowHandle() : nullptr)
        window->setWindowStates(windowState()); // the new one is neither maximised nor full screen
    if (isNew || (event->type() == QEvent::Show && !event->spontaneous()))
        QTimer::singleShot(0, this, &MainWindow::reclaimFloatingDocks);
    m_focus->hear(*event);
    return QMainWindow::event(event);
}

bool MainWindow::isReaderInPane() const
{
    const QWidget* const focus = QApplication::focusWidget();
    return std::ranges::any_of(m_panes, [focus](const auto& pane) { return pane.second->isAncestorOf(focus); });
}

void MainWindow::dragEnterEvent(QDragEnterEvent* event)
{
    event->setDropAction(Qt::CopyAction); // some programs delete what they gave away to be moved
    // A picture in a page is dragged as a file when the mouse slips on it.
    event->setAccepted(!event->source() && std::ranges::any_of(event->mimeData()->urls(), &QUrl::isLocalFile));
}

void MainWindow::dropEvent(QDropEvent* event)
{
    event->setDropAction(Qt::CopyAction);
    event->accept();
    QStringList paths;
    for (const QUrl& file : event->mimeData()->urls())
        if (file.isLocalFile())
            paths += file.toLocalFile();
    // A message about a file would hold the program that it comes from.
    QTimer::singleShot(0, this, [paths] { OpenChosenFiles(paths); });
}

/// With the first page in it this becomes another window for the system. What floats above the old one would lie below
/// the new one, unseen; and so would what was shown before this window.
void MainWindow::reclaimFloatingDocks()
{
    if (!isVisible() || testAttribute(Qt::WA_DontShowOnScreen))
        return;
    if (!m_layoutToCome.isEmpty()) {
        // They come with it, or where the window doesn't grow any more.
        QTimer::singleShot(openingTime, this, [this] {
            if (!std::exchange(m_layoutToCome, {}).isEmpty())
                reclaimFloatingDocks();
        });
        return;
    }
    holdDocks(*this, false);
    std::vector<std::pair<QPointer<QDockWidget>, QRect>> places;
    for (QDockWidget* const dock : floatingDocks(*this)) {
        places.emplace_back(dock, dock->geometry());
        m_focus->hold();
        dock->hide();
        dock->windowHandle()->setTransientParent(windowHandle());
        dock->windowHandle()->setProperty("_q_showWithoutActivating", true); // a reader may be typing already
        dock->show();
        dock->windowHandle()->setProperty("_q_showWithoutActivating", {});
    }
    m_focus->watchClicks();
    auto* const shown = new QTimer(this);
    shown->start(showingTime);
    connect(shown, &QTimer::timeout, this, [this, shown, places] {
        const auto isThere = [](const QWidget* window) { return window->windowHandle()->isExposed(); };
        if (m_focus->isHeld() && !(isThere(this) && std::ranges::all_of(floatingDocks(*this), isThere)))
            return;
        shown->deleteLater();
        // While the system puts a frame around a window, Qt may take it for moved.
        for (const auto& [dock, place] : places)
            if (dock && dock->isFloating() && dock->geometry() != place)
                dock->setGeometry(place);
        m_focus->release();
        TypedAhead::release(this);
        fitDocks(*this);
    });
}

void MainWindow::addPane(ToolPane pane)
{
    auto* const dock = new PaneDock(pane.id, pane.title, std::move(pane.create), this);
    m_panes[pane.id] = dock;
    addDockWidget(pane.area, dock);
    dock->hide();
    connect(dock, &QDockWidget::visibilityChanged, &m_commands, &Commands::refresh);
    connect(dock, &Dock::placed, &m_commands, &Commands::refresh);
    connect(dock, &QDockWidget::topLevelChanged, dock, [dock](bool isFloating) {
        if (isFloating)
            return;
        // What showed up for a moment has come to stay, and not behind those that are docked there.
        dock->setAllowedAreas(Qt::AllDockWidgetAreas);
        bringForward(*dock);
    });
    // As by its command: who had the keys in it reads on.
    if (auto* const cross = dock->findChild<QAbstractButton*>(QStringLiteral("qt_dockwidget_closebutton"))) {
        cross->disconnect(dock);
        connect(cross, &QAbstractButton::clicked, this, [this, id = pane.id] { showPane(id, false); });
    }
    connect(dock, &Dock::toggled, this, [this, dock] {
        const QRect place = placeAside(*dock);
        placeDock(*this, *dock, [&] { dock->setFloating(!dock->isFloating()); });
        if (dock->isFloating())
            dock->setGeometry(place);
    });
    const auto isOpen = [dock] { return isInSight(*dock) && !dock->isPassing(); };
    for (const int command : pane.commands)
        m_commands.add(command, pane.icon, pane.title,
                       {.run =
                            [this, dock, isOpen, id = pane.id] {
                                const bool wasOpen = isOpen();
                                const bool isInRibbon = menuWidget() && menuWidget()->isAncestorOf(focusWidget());
                                // With no window open, the program has led him there, and he may not know it. And who
                                // has looked something up there wants to do so again.
                                const bool isThere = !dock->wasUsed() && m_focus->isIn(*dock) &&
                                                     (isInRibbon || !m_documents.all().empty());
                                // By keys he has no other way there.
                                const bool isMeant = wasOpen && TypedAhead::isByKeys() && findChoice(*dock) && !isThere;
                                const bool isWanted = !wasOpen || isMeant;
                                if (dock->isPassing()) // now it is to stay
                                    dockPane(id, dockWidgetArea(dock));
                                else
                                    showPane(id, isWanted);
                                // By keys, to look for something there. Where there is nothing to choose from, he
                                // reads on.
                                QWidget* const choice = isWanted ? findChoice(*dock) : nullptr;
                                if (choice && isInRibbon)
                                    m_focus->goOnIn(choice); // the ribbon leads there when it is done
                                else if (choice && TypedAhead::isByKeys())
                                    giveKeys(*choice);
                                if (!isMeant)
                                    say((isWanted ? tr("%1 opened") : tr("%1 closed")).arg(dock->windowTitle()));
                            },
                        .isChecked = isOpen});
}

QDockWidget* MainWindow::pane(int id) const
{
    const auto found = m_panes.find(id);
    return found == m_panes.end() ? nullptr : found->second;
}

void MainWindow::hidePanes()
{
    for (const auto& [id, dock] : m_panes)
        dock->hide();
}

void MainWindow::showPane(int id, bool visible)
{
    auto* const dock = static_cast<PaneDock*>(pane(id));
    if (!dock)
        return;
    const bool isNew = visible && !dock->widget();
    if (isNew)
        dock->makeWidget();
    const bool hadKeys = dock->isAncestorOf(QApplication::focusWidget());
    const RoomToRead room(*this);
    placeDock(*this, *dock, [&] { dock->setVisible(visible); });
    if (!visible) {
        if (hadKeys)
            readOn(); // they would go to the next pane
        return;
    }
    bringForward(*dock);
    if (dock->isFloating())
        return;
    // On the right are panes to read in. Where letters are large, the window has fewer pixels, and some of them are for
    // the book. One that joins others there, such as a docked book, takes their width if it is enough.
    const bool isToRead = isNew && dockWidgetArea(dock) == Qt::RightDockWidgetArea;
    const int enough = std::min(readingPaneWidth, width() / newDockShare);
    const auto isThere = [&](QDockWidget* other) {
        return other != dock && !other->isFloating() && isInSight(*other) && other->width() >= enough &&
               dockWidgetArea(other) == Qt::RightDockWidgetArea;
    };
    if (isToRead && std::ranges::none_of(findChildren<QDockWidget*>(Qt::FindDirectChildrenOnly), isThere))
        resizeDocks({dock}, {enough}, Qt::Horizontal);
    // Among others there may be next to nothing left for it.
    layout()->activate();
    const int share = height() / newDockShare;
    const bool isBelow = isNew && dockWidgetArea(dock) == Qt::BottomDockWidgetArea; // takes its room from the book
    if (dock->height() < (isToRead ? share : leastPaneHeight) || (isBelow && dock->height() > share))
        resizeDocks({dock}, {share}, Qt::Vertical);
    layout()->activate(); // while there is room to read
}

void MainWindow::dockPane(int id, Qt::DockWidgetArea area)
{
    if (QDockWidget* const dock = pane(id)) {
        dock->setAllowedAreas(Qt::AllDockWidgetAreas);
        placeDock(*this, *dock, [&] {
            addDockWidget(area, dock);
            dock->setFloating(false);
        });
        showPane(id);
    }
}

void MainWindow::floatPane(int id, const QRect& screenPlace)
{
    if (QDockWidget* const dock = pane(id)) {
        dock->setAllowedAreas(Qt::NoDockWidgetArea);
        dock->setFloating(true);
        dock->setGeometry(screenPlace);
        showPane(id);
    }
}

QRect MainWindow::placeAside(const QDockWidget& dock) const
{
    QRect place(dock.mapToGlobal(QPoint()), dock.size());
    const bool isAtRight = dockWidgetArea(const_cast<QDockWidget*>(&dock)) == Qt::RightDockWidgetArea;
    const int step = isAtRight ? -dock.width() : dock.width();
    place.translate(step, 0);
    const std::vector<QDockWidget*> others = floatingDocks(*this);
    const auto coveredWidth = [&](const QRect& there) {
        int width = 0;
        for (const QDockWidget* const other : others)
            width += other->frameGeometry().intersected(there).width();
        return width;
    };
    const QRect room = screen()->availableGeometry();
    for (QRect beside = place; room.left() <= beside.left() && beside.right() <= room.right();
         beside.translate(step, 0))
        if (coveredWidth(beside) < coveredWidth(place))
            place = beside;
    // Where there is no room, each title can be seen.
    const auto isTaken = [&](const QDockWidget* other) { return other->pos() == place.topLeft(); };
    while (std::ranges::any_of(others, isTaken))
        place.translate(floatingStep, floatingStep);
    place.setBottom(std::min(place.bottom(), room.bottom()));
    return onScreen(place);
}

void MainWindow::dockView(CLMDocBase* document, Qt::DockWidgetArea area, std::int32_t id)
{
    const KeptFocus focus(*document->GetMainView());
    if (!dockId(document))
        m_viewDocks[document] = makeViewDock(document, id ? id : freeDockId());
    ViewDock* const dock = m_viewDocks.at(document);
    dock->belongsToTabs = false;
    const bool isBeside = area == Qt::LeftDockWidgetArea || area == Qt::RightDockWidgetArea;
    const auto lengthOf = [isBeside](const QWidget* widget) { return isBeside ? widget->width() : widget->height(); };
    // The documents in the middle make room; the panes keep their sizes, unless they are too narrow to read in.
    QList<QDockWidget*> docks{dock};
    QList<int> sizes{lengthOf(this) / newDockShare};
    for (QDockWidget* const other : findChildren<QDockWidget*>(Qt::FindDirectChildrenOnly)) {
        if (other == dock || other->isFloating() || !isInSight(*other))
            continue;
        if (dockWidgetArea(other) == area) {
            sizes.front() = std::max(lengthOf(other), isBeside ? readingPaneWidth : readingPaneHeight);
        } else {
            docks += other;
            sizes += lengthOf(other);
        }
    }
    dock->setAllowedAreas(Qt::AllDockWidgetAreas);
    placeDock(*this, *dock, [&] {
        addDockWidget(area, dock);
        dock->setFloating(false);
        dock->show();
        document->GetMainView()->show();
    });
    if (isBeside) // among panes
        resizeDocks({dock}, {height() / newDockShare}, Qt::Vertical);
    resizeDocks(docks, sizes, isBeside ? Qt::Horizontal : Qt::Vertical);
    m_documents.activate(document);
}

ViewDock* MainWindow::makeViewDock(CLMDocBase* document, std::int32_t id)
{
    m_tabs->RemoveTab(document->GetMainView());
    auto* const dock = new ViewDock(document, id, this);
    connect(dock, &ViewDock::closeRequested, this, [this, document] { m_documents.close(document); });
    connect(dock, &ViewDock::menuRequested, this, [this, document](const QPoint& position) {
        m_documents.activate(document);
        showMenu({closeDockedCommand, 0, attachCommand}, position);
    });
    connect(dock, &Dock::clicked, this, [this, document] { m_documents.activate(document); });
    connect(dock, &Dock::toggled, this, [this, document] { toggleView(document); });
    connect(dock, &Dock::placed, &m_commands, &Commands::refresh);
    // Who drags it to the tabs wants it there again, not docked at that side.
    const auto isOnItsOwn = [dock] { return !dock->belongsToTabs || CLMSettings::Instance()->m_detachedfloatonly; };
    connect(dock, &Dock::dragged, this, [this, dock, isOnItsOwn] {
        if (isOnItsOwn())
            return;
        const QRect upperEdge(0, 0, m_tabs->width(), dockReach);
        const bool isAtTabs = upperEdge.contains(m_tabs->mapFromGlobal(QCursor::pos()));
        dock->setAllowedAreas(isAtTabs ? Qt::NoDockWidgetArea : Qt::AllDockWidgetAreas);
    });
    connect(dock, &Dock::dropped, this, [this, document, isOnItsOwn] {
        if (!isOnItsOwn() && m_tabs->HasTabsAt(QCursor::pos()))
            undockView(document);
    });
    connect(dock, &QDockWidget::topLevelChanged, this, [this, dock](bool isFloating) {
        if (!isFloating)
            fitDock(dock);
    });
    // Nobody writes where he doesn't see it: what has come in front of it takes the keys.
    connect(
        dock, &QDockWidget::visibilityChanged, this,
        [this, dock] {
            if (isInSight(*dock) || !dock->isAncestorOf(QApplication::focusWidget()))
                return;
            for (const QDockWidget* const other : tabifiedDockWidgets(dock))
                if (other->widget() && isInSight(*other))
                    return giveKeys(*focusOf(other->widget()));
        },
        Qt::QueuedConnection);
    // Qt takes the keys from a dock that goes elsewhere, and another document becomes the active one.
    const auto keepKeys = [this, dock, document] {
        // It may have closed since.
        if (dockId(document) && (dock->wasMoved() || document == m_documents.active()))
            m_documents.activate(document);
    };
    connect(dock, &QDockWidget::dockLocationChanged, dock, keepKeys, Qt::QueuedConnection);
    connect(dock, &QDockWidget::topLevelChanged, dock, keepKeys, Qt::QueuedConnection);
    return dock;
}

QRect MainWindow::floatingPlace() const
{
    const QPoint corner(width() / 2, height() / 3);
    return {mapToGlobal(corner), QSize(width() - corner.x(), height() - corner.y())};
}

void MainWindow::floatView(CLMDocBase* document)
{
    const ManyWindows moving; // the keys pass through others
    const KeptFocus focus(*document->GetMainView());
    const std::vector<CLMDocBase*> recent = m_documents.recent();
    const bool wasTab = !dockId(document);
    const QRect place = placeBesideTexts(*this); // while the texts stand where they will again
    if (wasTab)
        dockView(document);
    ViewDock* const dock = m_viewDocks.at(document);
    if (dock->isFloating()) // where the reader has put it
        return m_documents.activate(document);
    dock->belongsToTabs = wasTab || dock->belongsToTabs;
    if (CLMSettings::Instance()->m_detachedfloatonly)
        dock->setAllowedAreas(Qt::NoDockWidgetArea);
    dock->setFloating(true);
    const auto isHere = [this](const CLMDocBase* other) { return other->GetMainView()->window() == this; };
    const bool isRead = std::ranges::any_of(m_documents.all(), isHere);
    QRect room = isRead ? place : placeBesideTexts(*this);
    const auto isThere = [dock, middle = room.center()](const auto& view) {
        return view.second != dock && view.second->isFloating() && view.second->geometry().contains(middle);
    };
    // The titles of the others can be seen. Only at the lower end of the screen it is less high.
    room.translate(0, int(std::ranges::count_if(m_viewDocks, isThere)) % mostSteps * floatingStep);
    const int hidden = room.bottom() - onScreen(room).bottom();
    room.setHeight(std::clamp(room.height() - hidden, room.height() / 2, room.height()));
    dock->setGeometry(onScreen(room));
    // Taken out of this window, it lost the keyboard. Here it goes to the text that one sees, not to the tabs.
    if (const QWidget* const left = focusWidget(); left && m_tabs->isAncestorOf(left))
        setFocus();
    m_documents.recall(recent);
    m_documents.activate(document);
    giveKeys(*document->GetMainView());
}

void MainWindow::toggleView(CLMDocBase* document)
{
    ViewDock* const dock = m_viewDocks.at(document);
    if (!dock->isFloating())
        floatView(document);
    else if (dock->belongsToTabs)
        undockView(document);
    else
        placeDock(*this, *dock, [&] { dock->setFloating(false); });
}

/// Dropped at a side, it brings along the size that it had on its own. The rest is to be read, too.
void MainWindow::fitDock(QDockWidget* dock)
{
    const Qt::DockWidgetArea area = dockWidgetArea(dock);
    const bool isBeside = area == Qt::LeftDockWidgetArea || area == Qt::RightDockWidgetArea;
    layout()->activate();
    const int room = isBeside ? width() : height();
    if ((isBeside ? dock->width() : dock->height()) > room / 2)
        resizeDocks({dock}, {room / newDockShare}, isBeside ? Qt::Horizontal : Qt::Vertical);
}

void MainWindow::undockView(CLMDocBase* document)
{
    const auto found = m_viewDocks.find(document);
    if (found == m_viewDocks.end())
        return;
    const KeptFocus focus(*document->GetMainView());
    ViewDock* const dock = found->second;
    m_viewDocks.erase(found);
    m_tabs->AddTab(document->GetMainView(), document->GetIcon(), document->GetCaption());
    nameParts(*document->GetMainView());
    tellParent(*document->GetMainView());
    removeDock(dock);
    showActive(document);
}

/// It ends later, since its own button may have asked for that. By then a layout that is restored must not take it for
/// the new dock of that name.
void MainWindow::removeDock(ViewDock* dock)
{
    removeDockWidget(dock);
    dock->setObjectName({});
    dock->deleteLater();
}

std::int32_t MainWindow::dockId(const CLMDocBase* document) const
{
    const auto found = m_viewDocks.find(document);
    return found == m_viewDocks.end() ? 0 : found->second->id();
}

std::int32_t MainWindow::freeDockId() const
{
    std::int32_t highest = 0;
    for (const auto& [document, dock] : m_viewDocks)
        highest = std::max(highest, dock->id());
    return highest + 1;
}

void MainWindow::placeView(CLMDocBase* document)
{
    m_tabs->AddTab(document->GetMainView(), document->GetIcon(), document->GetCaption());
    nameParts(*document->GetMainView());
    connect(document, &CLMDocBase::titleChanged, this, [this, document] {
        m_tabs->SetTabCaption(document->GetMainView(), document->GetCaption());
        commands().refresh(); // the title bar has it, too
    });
}

void MainWindow::removeView(CLMDocBase* document)
{
    m_tabs->RemoveTab(document->GetMainView());
    if (const auto found = m_viewDocks.find(document); found != m_viewDocks.end()) {
        // The system gives the keys to this window, where a pane would hold them. They are for the next document.
        if (found->second->isFloating() && !m_documents.all().empty() && !isReaderInPane())
            setFocus();
        removeDock(found->second);
        m_viewDocks.erase(found);
    }
    m_commands.refresh();
}

void MainWindow::showActive(CLMDocBase* document)
{
    m_commands.setDocument(document ? &document->GetCommands() : nullptr);
    m_tabs->SetActive(!dockId(document));
    for (const auto& [docked, dock] : m_viewDocks)
        markActive(dock, dock, docked == document);
    static const CLMDocBase* last = nullptr;
    const bool isOther = std::exchange(last, document) != document;
    if (!document)
        return;
    QWidget* const view = document->GetMainView();
    std::optional<ManyWindows> passing(std::in_place); // the keys are in another part for a moment
    if (dockId(document)) {
        m_viewDocks.at(document)->show();
        bringForward(*m_viewDocks.at(document));
    } else {
        m_tabs->SetCurrentTab(view);
    }
    QWidget* const part = focusOf(view);
    if (!view->isAncestorOf(QApplication::focusWidget()))
        giveKeys(*part);
    passing.reset();
    if (isOther && qobject_cast<QAbstractItemView*>(part)) // a text says by itself what it belongs to
        say(document->GetTitle());
}

CLMDocBase* MainWindow::documentOf(const QWidget* widget) const
{
    for (CLMDocBase* const document : m_documents.all())
        if (document->GetMainView()->isAncestorOf(widget))
            return document;
    return nullptr;
}
