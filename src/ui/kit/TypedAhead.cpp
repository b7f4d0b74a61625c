#include "kit/TypedAhead.h"

#include <QAbstractButton>
#include <QApplication>
#include <QWindow>

#include <xcb/xcb.h>

#include <algorithm>

namespace lm
{

namespace
{

constexpr int sentByProgram = 0x80;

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

} // namespace

TypedAhead::TypedAhead(QObject* parent)
    : QObject(parent)
{
    qApp->installNativeEventFilter(this);
    qApp->installEventFilter(this);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &TypedAhead::handOn, Qt::QueuedConnection);
}

TypedAhead::~TypedAhead()
{
    qApp->removeNativeEventFilter(this);
}

/// While the system looks for a window to give the keys to, they reach none.
bool TypedAhead::eventFilter(QObject* receiver, QEvent* event)
{
    if (event->type() != QEvent::WindowUnblocked || !receiver->isWindowType())
        return false;
    xcb_connection_t* const system = connectionToSystem();
    const auto* const window = static_cast<const QWindow*>(receiver);
    const QWindow* const closing = QGuiApplication::focusWindow();
    if (system && closing && closing->transientParent() == window && window->isExposed())
        xcb_set_input_focus(system, XCB_INPUT_FOCUS_POINTER_ROOT, xcb_window_t(window->winId()), XCB_CURRENT_TIME);
    return false;
}

bool TypedAhead::nativeEventFilter(const QByteArray& type, void* event, qintptr*)
{
    if (type != "xcb_generic_event_t")
        return false;
    const auto& key = *static_cast<const xcb_key_press_event_t*>(event);
    const int kind = key.response_type & ~sentByProgram;
    if (kind != XCB_KEY_PRESS && kind != XCB_KEY_RELEASE)
        return false;
    const bool isBack = m_coming && (key.response_type & sentByProgram);
    if (isBack)
        --m_coming;
    if (isDialogOpening() || isClosed(key.event) || (!isBack && (m_isAtWork || m_coming || !m_held.empty()))) {
        isBack ? m_held.push_front(key) : m_held.push_back(key);
        handOn();
        return true;
    }
    m_last = key.detail;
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
    if (m_isAtWork || m_coming || !system || !window || isDialogOpening())
        return;
    xcb_key_press_event_t key{};
    // Held down, a key goes up and down again at the same time, and has to be heard as one that repeats itself.
    const auto isRepeated = [&] { return m_held.front().time == key.time && m_held.front().detail == key.detail; };
    while (!m_held.empty() && (!m_coming || isRepeated())) {
        key = m_held.front();
        m_held.pop_front();
        // The key that closed a dialog was meant for it, however often it was pressed.
        if (isClosed(key.event) && key.detail == m_last)
            continue;
        // Nobody answers a question before having seen it.
        const auto id = xcb_window_t(window->winId());
        if (dialog && key.event != id && qobject_cast<const QAbstractButton*>(QApplication::focusWidget()))
            continue;
        key.event = id;
        xcb_send_event(system, false, id, XCB_EVENT_MASK_NO_EVENT, reinterpret_cast<const char*>(&key));
        xcb_flush(system);
        ++m_coming;
    }
}

} // namespace lm
