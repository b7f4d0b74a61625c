#include "kit/TypedAhead.h"

#include <QAbstractButton>
#include <QApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QTimer>

#include <xcb/xcb.h>

#include <algorithm>
#include <array>
#include <memory>
#include <optional>
#include <string_view>

namespace lm
{

namespace
{

constexpr int sentByProgram = 0x80;
constexpr int escape = 9; ///< as screens under X count
/// A window that hasn't the keys by then doesn't get them, in milliseconds.
constexpr int openingTime = 1'000;
/// Qt waits a tenth of a second for a screen reader. This program may be busy, too, and then finds the end of that time
/// before the answers. So the time is counted in moments in which it wasn't.
constexpr int hearingMoment = 50;
constexpr int hearingMoments = 8;

/// Null on other systems, and without a screen.
xcb_connection_t* connectionToSystem()
{
    const auto* const system = qApp->nativeInterface<QNativeInterface::QX11Application>();
    return system ? system->connection() : nullptr;
}

/// The keys are still elsewhere. A list that drops down has them by right, and belongs to no window.
bool isDialogOpening()
{
    const QWindow* const dialog = QGuiApplication::modalWindow();
    const QWindow* const focus = QGuiApplication::focusWindow();
    return dialog && focus && focus != dialog && focus->type() != Qt::Popup && !dialog->isAncestorOf(focus);
}

/// It closed when its work was done, and what was typed meanwhile still comes to it.
bool isClosed(xcb_window_t id)
{
    const auto isIt = [id](const QWindow* window) {
        return window->handle() && xcb_window_t(window->winId()) == id &&
               (window->isVisible() || window->type() == Qt::Popup);
    };
    return id && std::ranges::none_of(QGuiApplication::allWindows(), isIt);
}

/// The reader ends a window by its button or by a key of the desktop.
bool isEnd(const xcb_generic_event_t& event)
{
    xcb_connection_t* const system = connectionToSystem();
    if ((event.response_type & ~sentByProgram) != XCB_CLIENT_MESSAGE || !system)
        return false;
    static const xcb_atom_t end = [system] {
        constexpr std::string_view name = "WM_DELETE_WINDOW";
        const xcb_intern_atom_cookie_t asked = xcb_intern_atom(system, false, name.size(), name.data());
        const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> reply(
            xcb_intern_atom_reply(system, asked, nullptr), std::free);
        return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
    }();
    return reinterpret_cast<const xcb_client_message_event_t&>(event).data.data32[0] == end;
}

void endWindow(xcb_window_t id)
{
    const QWidget* const dialog = QApplication::activeModalWidget();
    for (QWindow* const window : QGuiApplication::topLevelWindows())
        if (window->handle() && xcb_window_t(window->winId()) == id && (!dialog || dialog->windowHandle() == window))
            return void(window->close());
}

bool isKey(const xcb_key_press_event_t& input)
{
    const int kind = input.response_type & ~sentByProgram;
    return kind == XCB_KEY_PRESS || kind == XCB_KEY_RELEASE;
}

/// Who switches the keyboard by Alt and Shift may hit the next letter before Alt is up again. It is for his text.
void forgetSwitch(xcb_key_press_event_t& key)
{
    constexpr int whichKeyboard = 0x6000; // as screens under X count
    static int before = 0;                // when Alt went down
    if (!isKey(key))
        return;
    const int keyboard = key.state & whichKeyboard;
    if (!(key.state & XCB_MOD_MASK_1))
        before = keyboard;
    else if (keyboard != before)
        key.state &= ~XCB_MOD_MASK_1;
}

/// Qt looks for such keys among the shortcuts. Function keys are counted as screens under X do.
bool isCommand(const xcb_key_press_event_t& key)
{
    constexpr int f1 = 67, f10 = 76, f11 = 95, f12 = 96;
    const bool isFunction = (key.detail >= f1 && key.detail <= f10) || key.detail == f11 || key.detail == f12;
    return (key.response_type & ~sentByProgram) == XCB_KEY_PRESS &&
           (isFunction || (key.state & (XCB_MOD_MASK_CONTROL | XCB_MOD_MASK_1)));
}

/// Keys by which one goes through a list, or leaves it, as screens under X count. Alt begins the way to another window,
/// and a backspace would take a letter from the text.
bool isForList(const xcb_key_press_event_t& key)
{
    constexpr int tab = 23, up = 111, pageUp = 112, left = 113, right = 114, down = 116, pageDown = 117, del = 119;
    constexpr int backspace = 22, alt = 64;
    constexpr std::array keys{escape, backspace, tab, alt, up, pageUp, left, right, down, pageDown, del};
    return std::ranges::find(keys, int(key.detail)) != keys.end();
}

/// How the system tells of a mouse button where there may be several mice: once for the pointer, once for the mouse
/// itself.
struct ButtonOfMouse {
    std::uint8_t response_type, extension;
    std::uint16_t sequence;
    std::uint32_t length;
    std::uint16_t kind, pointer;
    xcb_timestamp_t time;
    std::uint32_t button;
    xcb_window_t root, event, child;
    std::uint32_t full_sequence;
    std::int32_t root_x, root_y, event_x, event_y; ///< in parts of a pixel
    std::uint16_t buttons, valuators, mouse, unused;
    std::uint32_t flags, modifiers[4];
};

/// Keys, mouse buttons and the ends of windows, in one form. Turning a wheel isn't among them.
std::optional<xcb_key_press_event_t> readInput(const xcb_generic_event_t& event)
{
    constexpr int pixel = 1 << 16;
    constexpr std::uint32_t firstWheel = 4;
    constexpr std::uint32_t lastWheel = 7;
    const int kind = event.response_type & ~sentByProgram;
    if (kind >= XCB_KEY_PRESS && kind <= XCB_BUTTON_RELEASE)
        return reinterpret_cast<const xcb_key_press_event_t&>(event);
    if (isEnd(event)) {
        xcb_key_press_event_t end{};
        end.response_type = XCB_CLIENT_MESSAGE;
        end.event = reinterpret_cast<const xcb_client_message_event_t&>(event).window;
        return end;
    }
    const auto& mouse = reinterpret_cast<const ButtonOfMouse&>(event);
    if (kind != XCB_GE_GENERIC || mouse.pointer == mouse.mouse ||
        (mouse.kind != XCB_BUTTON_PRESS && mouse.kind != XCB_BUTTON_RELEASE) ||
        (mouse.button >= firstWheel && mouse.button <= lastWheel))
        return {};
    const int pressed = mouse.kind == XCB_BUTTON_RELEASE ? XCB_BUTTON_MASK_1 << (mouse.button - 1) : 0;
    return xcb_key_press_event_t{.response_type = std::uint8_t(mouse.kind),
                                 .detail = xcb_keycode_t(mouse.button),
                                 .sequence = mouse.sequence,
                                 .time = mouse.time,
                                 .root = mouse.root,
                                 .event = mouse.event,
                                 .child = mouse.child,
                                 .root_x = std::int16_t(mouse.root_x / pixel),
                                 .root_y = std::int16_t(mouse.root_y / pixel),
                                 .event_x = std::int16_t(mouse.event_x / pixel),
                                 .event_y = std::int16_t(mouse.event_y / pixel),
                                 .state = std::uint16_t(mouse.modifiers[3] | pressed),
                                 .same_screen = 1,
                                 .pad0 = 0};
}

} // namespace

TypedAhead::TypedAhead(QObject* parent)
    : QObject(parent)
{
    s_keys = this;
    QAccessible::installActivationObserver(this);
    qApp->installNativeEventFilter(this);
    qApp->installEventFilter(this);
    connect(&m_hearing, &QTimer::timeout, this, [this] {
        if (--m_momentsLeft > 0)
            return;
        m_hearing.stop();
        m_unheard = 0;
        handOn();
    });
    connect(qApp, &QGuiApplication::focusWindowChanged, this, [this](QWindow* window) {
        if (window == m_opening)
            m_opening = nullptr;
        std::erase_if(m_used, [window](const QWindow* used) { return !used || used == window; });
        if (window)
            m_isReturning = false;
        if (window && window->type() != Qt::Popup)
            m_used.emplace_back(window);
    });
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &TypedAhead::handOn, Qt::QueuedConnection);
}

TypedAhead::~TypedAhead()
{
    QAccessible::removeActivationObserver(this);
    qApp->removeNativeEventFilter(this);
    if (s_keys == this)
        s_keys = nullptr;
}

/// Such as a workbook or the help.
static bool willHaveKeys(const QWindow& window)
{
    return window.isTopLevel() && (window.type() == Qt::Window || window.type() == Qt::Dialog) &&
           !(window.flags() & Qt::WindowDoesNotAcceptFocus) && !window.property("_q_showWithoutActivating").toBool();
}

/// While the system looks for a window to give the keys to, they reach none.
bool TypedAhead::eventFilter(QObject* receiver, QEvent* event)
{
    const bool isHeard =
        event->type() == QEvent::Shortcut || (event->type() == QEvent::KeyPress && receiver->isWindowType());
    if (isHeard || event->type() == QEvent::MouseButtonPress)
        s_isByKeys = isHeard;
    if (isHeard && m_unheard && !--m_unheard)
        QMetaObject::invokeMethod(this, &TypedAhead::handOn, Qt::QueuedConnection);
    m_isDone = m_isDone || event->type() == QEvent::WindowBlocked || event->type() == QEvent::WindowUnblocked ||
               (event->type() == QEvent::Hide && qobject_cast<QMenu*>(receiver));
    // Only steps are meant to go on then.
    if (event->type() == QEvent::Shortcut && m_isHeldDown && !receiver->property("autoRepeat").toBool())
        return true;
    if (!receiver->isWindowType())
        return false;
    if (auto* const window = static_cast<QWindow*>(receiver); event->type() == QEvent::Show && willHaveKeys(*window)) {
        waitFor(window);
        connect(window, &QWindow::visibleChanged, this, &TypedAhead::leaveWindow, Qt::UniqueConnection);
    }
    return false;
}

/// The reader goes on where he was. Left to itself, the system gives the keys to no window for a while, or to another.
void TypedAhead::leaveWindow(bool isVisible)
{
    const QWindow* const closing = QGuiApplication::focusWindow();
    xcb_connection_t* const system = connectionToSystem();
    if (isVisible || !closing || closing != sender())
        return;
    const auto before = std::ranges::find_if(m_used.rbegin(), m_used.rend(), [closing](const QWindow* window) {
        return window && window != closing && window->isExposed();
    });
    if (before == m_used.rend())
        return;
    m_isReturning = true;
    (*before)->raise(); // a dialog that was called from the help takes the main window along
    if (!system)
        (*before)->requestActivate();
    else // at once, before the system chooses
        xcb_set_input_focus(system, XCB_INPUT_FOCUS_PARENT, xcb_window_t((*before)->winId()), XCB_CURRENT_TIME);
}

void TypedAhead::hold(const void* holder, int longest)
{
    if (!s_keys)
        return;
    const int number = ++s_keys->m_lastHold;
    s_keys->m_holds[holder] = {number, QGuiApplication::modalWindow()};
    QTimer::singleShot(longest, s_keys, [keys = s_keys, number] {
        if (std::erase_if(keys->m_holds, [number](const auto& hold) { return hold.second.number == number; }))
            keys->handOn();
    });
}

void TypedAhead::release(const void* holder)
{
    if (s_keys && s_keys->m_holds.erase(holder))
        s_keys->handOn();
}

void TypedAhead::actIfTypingOn(QObject* actor, const std::function<void()>& act)
{
    if (!s_keys)
        return;
    hold(s_keys);
    constexpr int moment = 50; // counted, as the program may be busy and find the keys later
    auto* const moments = new QTimer(s_keys);
    const auto look = [=, keys = s_keys, actor = QPointer(actor), left = typingTime / moment]() mutable {
        const auto next = std::ranges::find_if(keys->m_held, [keys](const xcb_key_press_event_t& key) {
            return (key.response_type & ~sentByProgram) == XCB_KEY_PRESS && key.detail != keys->m_last;
        });
        const bool isTyping = next != keys->m_held.end();
        if (!isTyping && --left > 0)
            return;
        moments->stop();
        moments->deleteLater();
        if (isTyping && !isForList(*next) && actor)
            act();
        release(keys);
    };
    connect(moments, &QTimer::timeout, s_keys, look);
    moments->start(moment);
}

bool TypedAhead::areHeld() const
{
    const QWindow* const dialog = QGuiApplication::modalWindow();
    return std::ranges::any_of(m_holds, [dialog](const auto& hold) { return !dialog || dialog == hold.second.dialog; });
}

void TypedAhead::holdForWork(bool isBreathing)
{
    if (!s_keys)
        return;
    s_keys->m_isBreathing = isBreathing;
    s_keys->handOn();
}

void TypedAhead::callForward(QWidget& window)
{
    window.activateWindow();
    QWindow* const called = window.window()->windowHandle();
    if (s_keys && called == s_keys->m_raised)
        s_keys->m_raised = nullptr;
    if (!s_keys || called == QGuiApplication::focusWindow())
        return;
    // Qt asks for it as of the last key, and the keys may have gone to another window since.
    xcb_connection_t* const system = connectionToSystem();
    if (system && called && called->isExposed() && (QGuiApplication::focusWindow() || s_keys->m_isReturning))
        xcb_set_input_focus(system, XCB_INPUT_FOCUS_PARENT, xcb_window_t(called->winId()), XCB_CURRENT_TIME);
    s_keys->waitFor(called);
}

void TypedAhead::raiseOnly(QWidget& window)
{
    constexpr int answerTime = 300; ///< of the desktop, in milliseconds
    window.raise();
    if (!s_keys)
        return;
    s_keys->m_raised = window.window()->windowHandle();
    QTimer::singleShot(answerTime, s_keys, [] { s_keys->m_raised = nullptr; });
}

/// Qt needn't know that another window had them for a moment.
bool TypedAhead::takeBack(std::uint32_t given)
{
    xcb_connection_t* const system = connectionToSystem();
    const QWindow* const window = QGuiApplication::focusWindow();
    if (!m_raised || !system || !window || window == m_raised || given != m_raised->winId())
        return false;
    xcb_set_input_focus(system, XCB_INPUT_FOCUS_PARENT, xcb_window_t(window->winId()), XCB_CURRENT_TIME);
    xcb_flush(system);
    return true;
}

bool TypedAhead::isPassing(const QWidget& window)
{
    return s_keys && s_keys->m_opening && s_keys->m_opening != window.window()->windowHandle();
}

void TypedAhead::waitFor(QWindow* window)
{
    m_opening = window;
    QTimer::singleShot(openingTime, this, [this, awaited = m_opening] {
        if (m_opening == awaited)
            m_opening = nullptr;
        handOn();
    });
}

bool TypedAhead::isWindowOpening() const
{
    return isDialogOpening() || (m_opening && m_opening->isVisible());
}

/// For what has the keys already, or a page that is still busy. A window that opens may need a click to get them.
bool TypedAhead::areWaiting() const
{
    const bool isInWindow = QGuiApplication::focusWindow() || m_isComingBack;
    return (m_coming || !m_held.empty()) && isInWindow && !isWindowOpening();
}

bool TypedAhead::isEarly(const xcb_key_press_event_t& key) const
{
    return m_unheard && isCommand(key);
}

bool TypedAhead::nativeEventFilter(const QByteArray& type, void* event, qintptr*)
{
    if (type != "xcb_generic_event_t")
        return false;
    forgetSwitch(*static_cast<xcb_key_press_event_t*>(event));
    // Qt hears of it when it has all that came with it, which may be a word and a click, after a dialog whose work took
    // long.
    const int kind = static_cast<const xcb_generic_event_t*>(event)->response_type & ~sentByProgram;
    if (kind == XCB_FOCUS_IN && takeBack(static_cast<const xcb_focus_in_event_t*>(event)->event))
        return true;
    if (kind == XCB_FOCUS_IN && !std::exchange(m_isComingBack, true))
        QMetaObject::invokeMethod(
            this, [this] { m_isComingBack = false; }, Qt::QueuedConnection);
    const std::optional<xcb_key_press_event_t> input = readInput(*static_cast<const xcb_generic_event_t*>(event));
    if (!input)
        return false;
    const xcb_key_press_event_t& key = *input;
    const bool isBack = m_coming && (key.response_type & sentByProgram);
    if (isBack)
        --m_coming;
    if (isKey(key) && key.event != m_closed && isClosed(key.event)) {
        m_closed = key.event;
        m_closer = m_last;
    }
    const bool isInWork = m_isBreathing && !QApplication::activeModalWidget();
    if (isInWork && (!isKey(key) || key.detail == escape))
        return false;
    // What was typed before a click, or before a window ends, belongs where the reader was then.
    const bool isHeld = isKey(key) ? isInWork || areHeld() || isWindowOpening() || isClosed(key.event) ||
                                         (!isBack && (m_isAtWork || m_coming || !m_held.empty() || isEarly(key)))
                                   : !isBack && areWaiting();
    if (isHeld) {
        isBack ? m_held.push_front(key) : m_held.push_back(key);
        handOn();
        return true;
    }
    const bool isPress = (key.response_type & ~sentByProgram) == XCB_KEY_PRESS;
    // Held down, it goes up and down again at the same time.
    if (isPress)
        m_isHeldDown = key.detail == m_last && key.time == m_lastTime;
    m_isDone = m_isDone && (!isPress || m_isHeldDown);
    m_last = key.detail;
    m_lastTime = key.time;
    if (isPress && m_isDone) {
        handOn();
        return true;
    }
    if (isPress && m_hasListener) {
        ++m_unheard;
        m_momentsLeft = hearingMoments;
        m_hearing.start(hearingMoment);
    }
    m_isAtWork = true;
    QMetaObject::invokeMethod(
        this,
        [this] {
            m_isAtWork = false;
            handOn();
        },
        Qt::QueuedConnection);
    return false;
}

void TypedAhead::handOn()
{
    xcb_connection_t* const system = connectionToSystem();
    const QWindow* const window = QGuiApplication::focusWindow();
    const QWidget* const dialog = QApplication::activeModalWidget();
    if (m_isAtWork || m_coming || !system || !window || areHeld() || isWindowOpening() || (m_isBreathing && !dialog) ||
        (!m_held.empty() && isEarly(m_held.front())))
        return;
    xcb_key_press_event_t key{};
    // Held down, a key goes up and down again at the same time, and has to be heard as one that repeats itself.
    const auto isRepeated = [&] { return m_held.front().time == key.time && m_held.front().detail == key.detail; };
    while (!m_held.empty() && (!m_coming || isRepeated())) {
        key = m_held.front();
        m_held.pop_front();
        // The key that closed a dialog was meant for it, however often it was pressed.
        if (isClosed(key.event) && (!isKey(key) || key.detail == m_closer))
            continue;
        m_closer = 0; // pressed again later, it's another one
        if (key.response_type == XCB_CLIENT_MESSAGE) {
            m_isAtWork = true;
            const auto end = [this, id = key.event] {
                m_isAtWork = false;
                QMetaObject::invokeMethod(this, &TypedAhead::handOn, Qt::QueuedConnection);
                endWindow(id);
            };
            QMetaObject::invokeMethod(this, end, Qt::QueuedConnection);
            return;
        }
        // Nobody answers a question before having seen it. A box that can be ticked is part of a form.
        const auto id = xcb_window_t(window->winId());
        const auto* const button = qobject_cast<const QAbstractButton*>(QApplication::focusWidget());
        if (dialog && key.event != id && button && !button->isCheckable())
            continue;
        if (isKey(key))
            key.event = id;
        xcb_send_event(system, false, key.event, XCB_EVENT_MASK_NO_EVENT, reinterpret_cast<const char*>(&key));
        xcb_flush(system);
        ++m_coming;
    }
}

} // namespace lm
