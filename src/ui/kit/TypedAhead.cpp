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
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, const QWidget* focus) { handOn(focus); });
}

TypedAhead::~TypedAhead()
{
    qApp->removeNativeEventFilter(this);
}

bool TypedAhead::nativeEventFilter(const QByteArray& type, void* event, qintptr*)
{
    if (type != "xcb_generic_event_t")
        return false;
    const auto& key = *static_cast<const xcb_key_press_event_t*>(event);
    const int kind = key.response_type & ~sentByProgram;
    if (kind != XCB_KEY_PRESS && kind != XCB_KEY_RELEASE)
        return false;
    if (m_onTheirWay && (key.response_type & sentByProgram)) {
        --m_onTheirWay;
        return false;
    }
    const bool isForClosed = isClosed(key.event);
    if (!m_onTheirWay && !isDialogOpening() && !isForClosed) {
        m_last = key.detail;
        return false;
    }
    // The key that closed a dialog was meant for it, however often it was pressed.
    if (isForClosed && !m_onTheirWay && m_held.empty() && key.detail == m_last)
        return true;
    m_onTheirWay ? sendAgain(key) : m_held.push_back(key);
    if (isForClosed)
        handOn(QApplication::focusWidget());
    return true;
}

void TypedAhead::handOn(const QWidget* focus)
{
    if (!focus || isDialogOpening())
        return;
    const std::vector<xcb_key_press_event_t> keys = std::exchange(m_held, {});
    // Nobody answers a question before having seen it.
    const QWidget* const dialog = QApplication::activeModalWidget();
    if (dialog && (focus->window() != dialog || qobject_cast<const QAbstractButton*>(focus)))
        return;
    for (const xcb_key_press_event_t& key : keys)
        sendAgain(key);
}

void TypedAhead::sendAgain(xcb_key_press_event_t key)
{
    const auto* const system = qApp->nativeInterface<QNativeInterface::QX11Application>();
    const QWindow* const window = QGuiApplication::focusWindow();
    if (!system || !window)
        return;
    key.event = xcb_window_t(window->winId());
    xcb_send_event(system->connection(), false, key.event, XCB_EVENT_MASK_NO_EVENT,
                   reinterpret_cast<const char*>(&key));
    xcb_flush(system->connection());
    ++m_onTheirWay;
}

} // namespace lm
