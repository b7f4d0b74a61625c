#include "shell/Focus.h"

#include "kit/TypedAhead.h"
#include "kit/WindowPos.h"
#include "kit/WritersClicks.h"
#include "shell/Dock.h"
#include "shell/Docks.h"
#include "shell/MainWindow.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QDialog>
#include <QFocusEvent>
#include <QInputMethod>
#include <QScopeGuard>
#include <QTimer>
#include <QToolBar>
#include <QWindow>

#include <algorithm>

namespace lm
{

namespace
{

/// Within this time a click follows the window that it brings forward, in milliseconds.
constexpr int clickTime = 100;
/// Within this time the window that had the keys before the ribbon has them again, in milliseconds.
constexpr int leavingTime = 300;
/// Until the system has put a window that was maximised to its place.
constexpr int placingTime = 300;
/// How often to look whether a menu has closed, in milliseconds.
constexpr int menuTime = 50;

/// The active one, with its window, also when the keys are in another one. A message goes first, and what a dialog has
/// opened.
void comeForward(Documents& documents)
{
    CLMDocBase* const active = documents.active();
    if (!active || QApplication::activeModalWidget() || qobject_cast<QDialog*>(QApplication::activeWindow()) ||
        isWindowOpening())
        return;
    documents.activate(active);
    TypedAhead::callForward(*active->GetMainView());
}

/// Comes forward by the program itself, with the keys where they are to be: by no click, and from no other program.
QPointer<QWidget> calledWindow;

/// As long as a menu is open, Qt takes no notice of the window that gets the keys. It would count the one before as the
/// active one then, and letters with accents would never come to a page again.
void takeNoticeOfWindow()
{
    if (QApplication::activePopupWidget())
        return QTimer::singleShot(menuTime, qApp, takeNoticeOfWindow);
    const QWindow* const focus = QGuiApplication::focusWindow();
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (focus && window->windowHandle() == focus && window->isVisible() && !window->isActiveWindow())
            return QApplication::setActiveWindow(window);
}

} // namespace

/// Docks behind others lie outside the window, and folded parts have no width.
bool isInSight(const QWidget& widget)
{
    const QRect place(widget.mapTo(widget.window(), QPoint()), widget.size());
    return widget.isVisible() && !place.isEmpty() && widget.window()->rect().intersects(place);
}

bool isWindowOpening()
{
    return std::ranges::any_of(QApplication::topLevelWidgets(), [](const QWidget* window) {
        const QWindow* const handle = window->windowHandle();
        return window->isVisible() && handle && !handle->isExposed() && !window->isMinimized() &&
               (window->windowType() == Qt::Window || window->windowType() == Qt::Dialog);
    });
}

/// Qt only notes the focus of a window that isn't the active one. It is set first, or the window would come forward
/// with the keys on another document.
void giveKeys(QWidget& widget)
{
    // Nobody writes where he doesn't see it.
    for (QWidget* part = &widget; part; part = part->parentWidget())
        if (auto* const dock = qobject_cast<QDockWidget*>(part); dock && dock->isVisible() && !isInSight(*dock))
            bringForward(*dock);
    widget.setFocus();
    // A reader who is in another program stays there, and what a command has just opened goes first.
    if (!QApplication::activeWindow() || QApplication::activeModalWidget() || isWindowOpening())
        return;
    calledWindow = widget.window()->isActiveWindow() ? nullptr : widget.window();
    TypedAhead::callForward(widget);
}

/// The boxes of a tool bar are reached from what it is for.
static bool isTool(const QWidget* part, const QWidget* widget)
{
    while (widget != part && widget && !qobject_cast<const QToolBar*>(widget))
        widget = widget->parentWidget();
    return widget != part && widget;
}

QWidget* focusOf(QWidget* part)
{
    QWidget* const last = part->focusWidget();
    const bool isThere = last && (part->isVisible() ? isInSight(*last) : last->isVisibleTo(part)); // to come into sight
    if (isThere && !isTool(part, last))
        return last;
    if (QWidget* const text = part->focusProxy(); text && isInSight(*text))
        return text;
    QWidget* first = part;
    while (first->focusPolicy() == Qt::NoFocus || !isInSight(*first) || !first->isEnabled() || isTool(part, first)) {
        first = first->nextInFocusChain();
        if (!part->isAncestorOf(first))
            return part;
    }
    return first;
}

FocusKeeper::FocusKeeper(MainWindow& window)
    : m_window(window)
{
    connect(QGuiApplication::inputMethod(), &QInputMethod::cursorRectangleChanged, this, &FocusKeeper::uncover);
    connect(qGuiApp, &QGuiApplication::focusWindowChanged, this, [] {
        if (QApplication::activePopupWidget())
            takeNoticeOfWindow();
    });
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget* before, QWidget* focus) {
        if (isPassedOn(before, focus))
            QTimer::singleShot(0, this, [this, next = QPointer(focus)] {
                if (next && next == QApplication::focusWidget())
                    m_window.readOn();
            });
        else if (focus && !TypedAhead::isPassing(*focus))
            follow(focus);
        if (m_window.isReaderInPane())
            m_inPane = focus;
        else if (m_window.documentOf(focus))
            m_inPane = nullptr;
        m_left = !focus && before ? before->window() : nullptr;
        uncover();
        if (const auto* const list = qobject_cast<const QAbstractItemView*>(focus); list && list->selectionModel())
            connect(list->selectionModel(), &QItemSelectionModel::currentChanged, this, &FocusKeeper::uncover,
                    Qt::UniqueConnection);
        if (focus)
            calledWindow = nullptr;
        else // what had the keys is hidden, as a pane
            QTimer::singleShot(0, this, &FocusKeeper::returnKeys);
    });
}

/// What is being hidden hands its keys to a neighbour, as a pane, or a text of which the tab goes behind another one.
/// The reader isn't there.
bool FocusKeeper::isPassedOn(const QWidget* before, const QWidget* focus) const
{
    const CLMDocBase* const document = m_window.documentOf(focus);
    return before && document && !before->isVisibleTo(before->window()) && before->window() == focus->window() &&
           document != m_window.documents().active();
}

void FocusKeeper::hear(const QEvent& event)
{
    switch (event.type()) {
    case QEvent::WindowActivate:
        if (QWidget* const dialog = QApplication::activeModalWidget())
            dialog->activateWindow();
        else if (calledWindow != &m_window)
            awaitClick();
        break;
    case QEvent::FocusIn:
        if (static_cast<const QFocusEvent&>(event).reason() == Qt::PopupFocusReason) // a menu has closed
            QTimer::singleShot(0, this, &FocusKeeper::returnKeys);
        break;
    case QEvent::WindowBlocked:
        m_wasInPane = m_window.isReaderInPane() || isReaderBeside(); // as in the find box
        m_beside = qobject_cast<QDialog*>(QApplication::activeWindow());
        // A click in the ribbon leaves him the keys, until the dialog gives them to the text that it leads to. In a
        // list he goes on himself, as with the next item that he deletes.
        if (QWidget* const text = WritersClicks::textLeft(); text && !m_beside) {
            const QWidget* const focus = text->window()->focusWidget();
            if (focus != text && !qobject_cast<const QAbstractItemView*>(focus))
                m_beside = text;
        }
        break;
    case QEvent::WindowUnblocked:
        endDialog();
        break;
    default:
        break;
    }
}

/// The window from which a dialog was called has the keys again. What the dialog opens comes forward; else the active
/// document does, unless the reader called it from a pane, to go on there.
void FocusKeeper::endDialog()
{
    const bool wasElsewhere = isActiveElsewhere();
    m_isClickAwaited = m_isClickAwaited || wasElsewhere;
    QTimer::singleShot(0, this, [this, wasElsewhere, behind = m_window.documents().active()] {
        if (wasElsewhere && !m_areWindowsComing)
            m_isClickAwaited = false;
        const QPointer<QWidget> beside = std::exchange(m_beside, {});
        if (beside && beside->isWindow() && beside->isVisible())
            return beside->activateWindow();
        // The dialog may have led to another document.
        const CLMDocBase* const active = m_window.documents().active();
        if (beside && active && m_window.documentOf(beside) == active && isInSight(*beside))
            return giveKeys(*beside);
        const bool hasLedOn = active != behind;
        if (hasLedOn || (isActiveElsewhere() && !m_wasInPane))
            comeForward(m_window.documents());
    });
}

/// In a window of its own.
bool FocusKeeper::isActiveElsewhere() const
{
    const CLMDocBase* const document = m_window.documents().active();
    return document && document->GetMainView() && document->GetMainView()->window() != &m_window;
}

/// He may type where to go before all windows are there.
bool FocusKeeper::isReaderBeside() const
{
    const QWidget* const focus = QApplication::focusWidget();
    return focus && focus != &m_window && focus->window() == &m_window && !m_window.documentOf(focus);
}

void FocusKeeper::leaveRibbon()
{
    // What he types to find a book there mustn't go into a note.
    if (m_inPane && isInSight(*m_inPane))
        return giveKeys(*m_inPane);
    if (!isActiveElsewhere())
        return m_window.readOn();
    if (m_window.menuWidget() && m_window.menuWidget()->isAncestorOf(m_window.focusWidget()))
        m_window.setFocus();
    // The system gives the keys to this window first, and only after the ribbon's menu has closed.
    m_isLeavingRibbon = true;
    TypedAhead::hold(&m_isLeavingRibbon);
    QTimer::singleShot(leavingTime, this, [this] {
        m_isLeavingRibbon = false;
        TypedAhead::release(&m_isLeavingRibbon);
    });
    QTimer::singleShot(0, this, &FocusKeeper::returnKeys);
}

/// The main window comes forward where the reader clicks, and the system gives the keys to the document that had them
/// there last. But a click on the ribbon or into a pane is meant for the active one, in its own window.
void FocusKeeper::awaitClick()
{
    if (m_isClickAwaited || !isActiveElsewhere())
        return;
    m_isClickAwaited = true;
    TypedAhead::hold(&m_isClickAwaited); // who types at once is where he will have the keys
    qApp->installEventFilter(this);
    // From other programs some systems lead back to this window, wherever the reader was. He goes on there, unless he
    // is somewhere in this window by then, as in the find box.
    const QPointer<QWidget> left = m_left != &m_window ? m_left : nullptr;
    if (left)
        m_window.setFocus();
    // And not from a window that has closed, as the print preview: it leads back to where the reader opened it.
    const bool isFromDocument = m_window.documentOf(QApplication::focusWidget());
    QTimer::singleShot(clickTime, this, [this, left, isFromDocument] {
        const auto go = qScopeGuard([this] { TypedAhead::release(&m_isClickAwaited); });
        if (m_areWindowsComing || !std::exchange(m_isClickAwaited, false))
            return;
        qApp->removeEventFilter(this);
        if (left && left->isVisible() && m_window.hasFocus())
            return left->activateWindow();
        // The window came by the keys, or by its title. Nobody may have them here, after the find box and the ribbon.
        const bool isNobodys =
            isFromDocument && m_window.hasFocus() && !m_isLeavingRibbon && !QApplication::activePopupWidget();
        follow(isNobodys ? m_window.tabs().GetCurrentTab() : QApplication::focusWidget());
        returnKeys();
        uncover();
    });
}

void FocusKeeper::watchClicks()
{
    if (!m_isClickAwaited)
        return;
    // Without a page in it, this window would begin with a pane, as if the reader had gone there.
    if (!m_window.focusWidget())
        m_window.setFocus();
    qApp->installEventFilter(this);
}

void FocusKeeper::release()
{
    m_areWindowsComing = false;
    if (!std::exchange(m_isClickAwaited, false))
        return;
    qApp->removeEventFilter(this);
    if (!isReaderBeside())
        comeForward(m_window.documents());
}

bool FocusKeeper::eventFilter(QObject* object, QEvent* event)
{
    const auto* const widget = qobject_cast<QWidget*>(object);
    if (widget && event->type() == QEvent::MouseButtonPress && std::exchange(m_isClickAwaited, false)) {
        const QWidget* const focus = QApplication::focusWidget();
        if (m_window.documentOf(widget))
            follow(widget);
        else if (!focus || (focus != widget && !focus->isAncestorOf(widget)))
            m_window.setFocus(); // until the click has done its work
    } else if (widget && event->type() == QEvent::MouseButtonRelease) {
        qApp->removeEventFilter(this);
        QTimer::singleShot(0, this, &FocusKeeper::returnKeys);
    }
    return false;
}

void FocusKeeper::returnKeys()
{
    const bool hasNobody = m_window.hasFocus() || (m_window.isActiveWindow() && !QApplication::focusWidget());
    if (!hasNobody || QApplication::activeModalWidget())
        return;
    if (QApplication::activePopupWidget()) // with a command that has hidden what had them, as in the folded ribbon
        return QTimer::singleShot(menuTime, this, &FocusKeeper::returnKeys);
    m_window.readOn();
}

/// Where the reader writes in this window, or is in a list, on the screen.
QRect FocusKeeper::usedPlace() const
{
    QWidget* const part = QApplication::focusWidget();
    if (!part || part->window() != &m_window)
        return {};
    if (const auto* const list = qobject_cast<const QAbstractItemView*>(part)) {
        const QRect marked = list->visualRect(list->currentIndex()) & list->viewport()->rect();
        const QRect used = marked.isEmpty() ? list->viewport()->rect() : marked;
        return {list->viewport()->mapToGlobal(used.topLeft()), used.size()};
    }
    if (!m_window.documentOf(part))
        return {};
    QInputMethodQueryEvent caret(Qt::ImEnabled | Qt::ImCursorRectangle | Qt::ImCurrentSelection);
    QCoreApplication::sendEvent(part, &caret);
    const QRect place = caret.value(Qt::ImCursorRectangle).toRect();
    // It has been scrolled away, or is none: a page in which nobody writes yet names its corner, and marked words, such
    // as a whole text, their end.
    if (!caret.value(Qt::ImEnabled).toBool() || !part->rect().contains(place.topLeft()) || place.topLeft().isNull() ||
        !caret.value(Qt::ImCurrentSelection).toString().isEmpty())
        return {};
    return {part->mapToGlobal(place.topLeft()), place.size().expandedTo({1, 1})};
}

bool FocusKeeper::isInTheWay(const QDockWidget& dock, const QRect& place) const
{
    constexpr int border = 8;
    const QRect used = usedPlace();
    const bool isList = qobject_cast<const QAbstractItemView*>(QApplication::focusWidget()); // a part is enough
    if (isList ? place.contains(used) : place.adjusted(-border, -border, border, border).intersects(used))
        return !dock.testAttribute(Qt::WA_ShowWithoutActivating); // that goes by itself
    return place.contains(m_window.geometry().center()) &&
           (dock.isMaximized() || place.adjusted(-border, -border, border, border).contains(m_window.geometry()));
}

/// As large as the reader has made it, if that leaves him what he needs.
QRect FocusKeeper::placeAside(const QDockWidget& dock) const
{
    const QRect least = placeBesideTexts(m_window, usedPlace());
    QRect place(least.topLeft(), dock.size());
    if (least.center().y() > m_window.geometry().center().y())
        place.moveBottom(least.bottom());
    place = onScreen(place);
    return isInTheWay(dock, place) ? least : place;
}

/// Windows of their own lie above the main one. A large one may have come over it with the screen that it was on. The
/// others stay where the reader has put them, until he writes below one.
void FocusKeeper::uncover()
{
    const QWidget* const focus = QApplication::focusWidget();
    if (m_isClickAwaited || !focus || focus->window() != &m_window)
        return;
    const bool isInList = qobject_cast<const QAbstractItemView*>(focus);
    if (!isInList && std::exchange(m_hasUncoveredList, false))
        bringHome(m_window);
    for (QDockWidget* const dock : floatingDocks(m_window)) {
        if (!isInTheWay(*dock, dock->geometry()))
            continue;
        if (dock->isMaximized())
            dock->showNormal();
        // The system may remember a place on a screen that is gone, and after a start it knows no other than this one.
        QTimer::singleShot(placingTime, dock, [this, dock, isInList] {
            if (!isInTheWay(*dock, dock->geometry()))
                return gatherFloatingDocks(m_window);
            if (QRect& home = static_cast<Dock*>(dock)->home; isInList && home.isNull())
                home = dock->geometry();
            m_hasUncoveredList = m_hasUncoveredList || isInList;
            dock->setGeometry(placeAside(*dock));
            gatherFloatingDocks(m_window, dock);
        });
    }
}

void FocusKeeper::takeScreens()
{
    uncover();
    gatherFloatingDocks(m_window);
}

void FocusKeeper::follow(const QWidget* focus)
{
    if (m_isClickAwaited)
        return;
    if (CLMDocBase* const document = m_window.documentOf(focus); document && document != m_window.documents().active())
        m_window.documents().activate(document);
}

} // namespace lm
