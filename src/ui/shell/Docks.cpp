/*
 * Fits docks into the main window and finds places on the screens for those that float. Docked
 * ones are placed while the layout may not enlarge the window; what exceeds it then is stacked
 * into tabs, and only afterwards is the usual constraint set again. Floating ones may have a home,
 * their place on a screen that is absent: bringHome() uses it up once the screen is there, and
 * gatherFloatingDocks() brings those still waiting for it within reach.
 */
#include "shell/Docks.h"

#include "kit/PartNames.h"
#include "kit/WindowPos.h"
#include "shell/Document.h"
#include "shell/MainWindow.h"
#include "shell/TabGroup.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QContextMenuEvent>
#include <QLayout>
#include <QLineEdit>
#include <QScreen>

#include <algorithm>

using namespace lm;

namespace
{

constexpr int leastHeight = 80;
constexpr int leastViewHeight = 240; ///< some lines of a book below its title and its tools

/// Panes shrink further than they like to, so that the window stays on the screen however many are open.
void setContents(QDockWidget& dock, QWidget* contents)
{
    contents->setMinimumHeight(leastHeight);
    dock.setWidget(contents);
}

/// The tabs of those that share a place need room, too: it may take more than two of one side.
void stackIfTooMany(QMainWindow& window, QDockWidget& dock)
{
    const auto isFitting = [&window] {
        const QSize least = window.layout()->totalMinimumSize();
        return least.width() <= window.width() && least.height() <= window.height();
    };
    // Pairs compare the side first, so a dock at the same side beats those at others. Then the
    // larger x + y wins: one at (0, 600) comes before one at (200, 100), with 600 against 300.
    const auto nearness = [&](QDockWidget* other) {
        const bool isAtSameSide = window.dockWidgetArea(other) == window.dockWidgetArea(&dock);
        return std::pair(isAtSameSide, other->x() + other->y());
    };
    // Each round joins the group of tabs to one more dock, so the loop ends at the latest when
    // none is left to join.
    while (!dock.isFloating() && !dock.isHidden() && !isFitting()) {
        const QList<QDockWidget*> stack = window.tabifiedDockWidgets(&dock) << &dock;
        QDockWidget* last = nullptr;
        for (QDockWidget* const other : window.findChildren<QDockWidget*>(Qt::FindDirectChildrenOnly))
            if (!stack.contains(other) && !other->isFloating() && isInSight(*other) &&
                (!last || nearness(last) < nearness(other)))
                last = other;
        // A single dock may go to another side. Once it has tabs beside it, the group stays at its
        // side, even if the window is still too small.
        if (!last || (stack.size() > 1 && !nearness(last).first))
            return;
        for (QDockWidget* const moved : stack)
            window.tabifyDockWidget(last, moved);
    }
}

} // namespace

PaneDock::PaneDock(int id, const QString& title, std::function<QWidget*()> create, QWidget* parent)
    : Dock(title, parent)
    , m_create(std::move(create))
{
    // A stored layout finds the pane by this name, so an id must mean the same pane in the next
    // run.
    setObjectName(QString("pane.%1").arg(id));
    connect(this, &QDockWidget::visibilityChanged, this, [this](bool isInSight) {
        // A pane behind another counts as shown, but nobody sees it.
        if (isInSight)
            makeWidget();
        // There it would still take the keyboard, and act unseen.
        if (widget())
            widget()->setEnabled(isInSight);
    });
    // Texts and pictures don't show by themselves that they have the keys.
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, const QWidget* focus) {
        // Focus is null when no widget has it, as while another program is in front; the mark then
        // stays as it was.
        if (focus)
            markActive(this, this, isAncestorOf(focus));
    });
}

void PaneDock::makeWidget()
{
    // Emptied before it is called, so the widget is made once, even if making it leads back here.
    const auto create = std::exchange(m_create, nullptr);
    if (!create)
        return;
    setContents(*this, create());
    nameParts(*this);
    for (const auto* const list : findChildren<QAbstractItemView*>())
        connect(list, &QAbstractItemView::activated, this, [this] { m_isUsed = true; });
    for (const auto* const field : findChildren<QLineEdit*>())
        connect(field, &QLineEdit::returnPressed, this, [this] { m_isUsed = true; });
}

ViewDock::ViewDock(CLMDocBase* document, std::int32_t id, QWidget* parent)
    : Dock(document->GetTitle(), parent)
    , m_id(id)
{
    setObjectName(QString("view.%1").arg(id));
    setContents(*this, document->GetMainView());
    connect(document, &CLMDocBase::titleChanged, this, [this, document] { setWindowTitle(document->GetTitle()); });
}

void ViewDock::closeEvent(QCloseEvent* event)
{
    event->ignore();
    emit closeRequested();
}

void ViewDock::contextMenuEvent(QContextMenuEvent* event)
{
    // On the title: the document has a menu of its own.
    if (!widget()->geometry().contains(event->pos()))
        emit menuRequested(event->globalPos());
}

RoomToRead::RoomToRead(const QWidget& window)
    : m_docks(window.findChildren<ViewDock*>(Qt::FindDirectChildrenOnly))
{
    // One that is already lower keeps its height: 600 gives a minimum of 240, but 150 gives 150,
    // and nothing is pushed aside to enlarge it. The docks must outlive this object, which resets
    // them through plain pointers.
    for (ViewDock* const dock : m_docks)
        dock->setMinimumHeight(std::min(dock->height(), leastViewHeight));
}

RoomToRead::~RoomToRead()
{
    for (ViewDock* const dock : m_docks)
        dock->setMinimumHeight(0);
}

std::vector<QDockWidget*> lm::floatingDocks(const QWidget& window)
{
    std::vector<QDockWidget*> docks;
    for (QDockWidget* const dock : window.findChildren<QDockWidget*>(Qt::FindDirectChildrenOnly))
        if (dock->isFloating() && dock->isVisible())
            docks.push_back(dock);
    return docks;
}

void lm::bringHome(const QWidget& window)
{
    // A home without a screen is kept for a later call. One that is used is emptied, so the dock
    // isn't pulled back there after the reader has moved it.
    for (QDockWidget* const floating : floatingDocks(window))
        if (auto* const dock = static_cast<Dock*>(floating);
            !dock->home.isNull() && QGuiApplication::screenAt(dock->home.center()))
            dock->setGeometry(std::exchange(dock->home, {}));
}

void lm::holdDocks(const QWidget& window, bool areHeld)
{
    for (QDockWidget* const dock : window.findChildren<QDockWidget*>(Qt::FindDirectChildrenOnly))
        dock->setAttribute(Qt::WA_DontShowOnScreen, areHeld);
}

void lm::placeDock(QMainWindow& window, QDockWidget& dock, const std::function<void()>& place)
{
    // No stacking yet: fitDocks() does that once the window is shown and has its size.
    if (!window.isVisible())
        return place();
    window.layout()->setSizeConstraint(QLayout::SetNoConstraint);
    place();
    stackIfTooMany(window, dock);
    window.layout()->setSizeConstraint(QLayout::SetDefaultConstraint);
}

void lm::fitDocks(QMainWindow& window)
{
    for (QDockWidget* const dock : window.findChildren<QDockWidget*>(Qt::FindDirectChildrenOnly))
        stackIfTooMany(window, *dock);
    // LoadDockingLayout() lifted the constraint before it restored the docks. Set any earlier than
    // here, it would let them enlarge the window.
    window.layout()->setSizeConstraint(QLayout::SetDefaultConstraint);
}

/// The corner in which the least of the others lies.
static QRect freeCorner(const MainWindow& window, const QScreen& screen)
{
    const QRect room = screen.availableGeometry();
    QRect place = window.floatingPlace();
    place.setSize(place.size().boundedTo(room.size()));
    std::vector<QRect> corners;
    // QRect::bottom() is the last row inside: in a room from 0 to 999, a height of 300 gives the
    // top 999 + 1 - 300 = 700.
    for (const int top : {room.top(), room.bottom() + 1 - place.height()})
        for (const int left : {room.left(), room.right() + 1 - place.width()})
            corners.push_back(onScreen({QPoint(left, top), place.size()}));
    return std::ranges::min(corners, {}, [&window](const QRect& corner) {
        int hidden = 0;
        for (const QDockWidget* const dock : floatingDocks(window)) {
            const QRect part = corner.intersected(dock->geometry());
            hidden += part.width() * part.height();
        }
        return hidden;
    });
}

QRect lm::placeBesideTexts(const MainWindow& window, const QRect& line)
{
    constexpr int leastWidth = 320;
    constexpr int leastHeight = 340; // for a text with its note
    const QRect whole(window.mapToGlobal(QPoint()), window.size());
    for (const QScreen* const other : QGuiApplication::screens())
        if (!other->availableGeometry().intersects(whole))
            return freeCorner(window, *other);
    // What is read in this window has its notes below it, and panes and contents mostly at its left.
    int text = whole.right();
    for (const CLMDocBase* const document : window.documents().all()) {
        const QWidget* const view = document->GetMainView();
        const QWidget* const part = view->focusProxy() ? view->focusProxy() : view;
        if (view->window() == &window && isInSight(*view))
            text = std::min(text, part->mapToGlobal(QPoint()).x());
    }
    if (text == whole.right()) // nobody reads there
        return window.floatingPlace();
    const QWidget* const tab = window.tabs().GetCurrentTab();
    const int top = (tab ? tab : &window.tabs())->mapToGlobal(QPoint()).y(); // the tabs stay in sight
    // With 400 free at the left, it gets the lower half of the window at that width. Where this
    // would cover the line, it gets the part from the tabs down to the middle.
    if (const int beside = text - whole.left(); beside >= leastWidth) {
        const QRect below(whole.left(), whole.center().y(), beside, whole.height() / 2);
        return below.intersects(line) ? QRect(QPoint(whole.left(), top), below.topRight()) : below;
    }
    const int part = whole.height() / 3;
    // In a window 900 high, with enough room below the tabs, this is max(300, 340) = 340. If it
    // covers the line, it shrinks to 300, and if that isn't enough, it goes to the lower edge.
    QRect corner(whole.center().x(), top, whole.width() / 2,
                 std::max(part, std::min(leastHeight, whole.bottom() - top)));
    if (corner.intersects(line))
        corner.setHeight(part);
    if (corner.intersects(line))
        corner.moveBottom(whole.bottom());
    return corner;
}

void lm::gatherFloatingDocks(const MainWindow& window, const QDockWidget* moved)
{
    constexpr QPoint step(-32, 32);
    const auto isInReach = [](const QRect& place) {
        return QGuiApplication::screenAt({place.center().x(), place.top()}) != nullptr;
    };
    std::vector<QDockWidget*> docks = floatingDocks(window);
    // Those that stay come first, the ones to be placed after them. A dock that waits for its home
    // is among the latter, even if it lies within reach at the moment.
    const auto others = std::ranges::stable_partition(docks, [&](const QDockWidget* dock) {
        return dock != moved && static_cast<const Dock*>(dock)->home.isNull() && isInReach(dock->geometry());
    });
    std::vector<QPoint> taken; // by the reader, who may have put one right over another
    std::transform(docks.begin(), others.begin(), std::back_inserter(taken), [](auto* dock) { return dock->pos(); });
    for (QDockWidget* const dock : others) {
        QRect place = dock->geometry();
        if (!isInReach(place)) {
            place = onScreen(place);
            if (place.intersects(window.frameGeometry())) { // below the ribbon, whose letters he needs without a mouse
                place.moveTop(std::max(place.top(), window.tabs().mapToGlobal(QPoint()).y()));
                place.setBottom(onScreen(place).bottom()); // as high as there is room for
            }
        }
        // Less than 32 in sum counts as right on top: 10 aside and 10 down make 20.
        const auto isTaken = [&](QPoint corner) { return (corner - place.topLeft()).manhattanLength() < step.y(); };
        for (int tries = 0; tries < 20 && std::ranges::any_of(taken, isTaken); ++tries) {
            const QRect next = place.translated(step);
            // Steps go left and down, as from (100, 100) to (68, 132). Where that would leave the
            // screen, it goes 96 right and 32 up instead.
            place = onScreen(next) == next ? next : onScreen(place.translated(-3 * step.x(), -step.y()));
        }
        taken.push_back(place.topLeft());
        if (place != dock->geometry())
            dock->setGeometry(place);
    }
}
