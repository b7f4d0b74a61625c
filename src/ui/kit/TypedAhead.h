#pragma once

#include <QAbstractNativeEventFilter>
#include <QAccessible>
#include <QObject>
#include <QPointer>
#include <QTimer>
#include <QWindow>

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <vector>

struct xcb_key_press_event_t;

namespace lm
{

/// For fast typists and slow machines: each key waits until what the one before it has opened or closed has the keys.
/// Otherwise Qt drops what is typed while a dialog opens or closes. Clicks, and the end of a window, wait behind the
/// keys that were typed before: those belong into the text that the reader had then. Commands wait for the letters that
/// a screen reader still hears. And no key that is held down goes on behind the dialog or menu that it has opened or
/// closed.
class TypedAhead : public QObject, public QAbstractNativeEventFilter, private QAccessible::ActivationObserver
{
    Q_OBJECT

public:
    static constexpr int typingTime = 600; ///< between two letters, in milliseconds

    explicit TypedAhead(QObject* parent);
    ~TypedAhead() override;

    /// Keys wait while several windows come and take them from each other, or for what the last one will show, until
    /// that is over, and all else that holds them. It may never come, such as a window that the reader has put away at
    /// once: `longest` is in milliseconds. A dialog that opens meanwhile gets its keys.
    static void hold(const void* holder, int longest = 5'000);
    static void release(const void* holder);
    /// While long work lets the program breathe, keys wait for what comes after it. Escape, which ends it, doesn't, nor
    /// do clicks and the answers to a question.
    static void holdForWork(bool isBreathing);
    /// Brings it forward. What is typed from now on is for it, also before the system has given it the keys.
    static void callForward(QWidget& window);
    /// Brings it to sight above others. Some desktops would give it the keys, too.
    static void raiseOnly(QWidget& window);
    /// Whether the keys are still to come to another window than this one, which has them on the way.
    static bool isPassing(const QWidget& window);
    /// A key that may have been hit twice in haste does something only for who types on at once: he knows where it
    /// leads, and what he types waits for that. Who walks on in the list in which he is hasn't meant it.
    static void actIfTypingOn(QObject* actor, const std::function<void()>& act);
    /// Whether the last thing that the reader did was to press a key, and no click.
    static bool isByKeys() { return s_isByKeys; }
    /// Whether a finger rests on the key that was pressed last. Qt doesn't mark all of its repetitions.
    static bool isHeldDown() { return s_keys && s_keys->m_isHeldDown; }

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;
    bool nativeEventFilter(const QByteArray& type, void* event, qintptr* result) override;

private:
    void accessibilityActiveChanged(bool isActive) override { m_hasListener = isActive; }
    void waitFor(QWindow* window);
    void leaveWindow(bool isVisible);
    bool takeBack(std::uint32_t window);
    bool areHeld() const;
    bool isWindowOpening() const;
    bool areWaiting() const;
    /// A command that would overtake letters.
    bool isEarly(const xcb_key_press_event_t& key) const;
    void handOn();

    QPointer<QWindow> m_opening;           ///< was shown or called forward, and the system hasn't given it the keys yet
    std::vector<QPointer<QWindow>> m_used; ///< that had the keys, the last one at the end
    QPointer<QWindow> m_raised;            ///< that isn't to have them
    std::deque<xcb_key_press_event_t> m_held;
    int m_last = 0;               ///< key that took its way
    std::uint32_t m_lastTime = 0; ///< when it did, by the system's clock
    std::uint32_t m_closed = 0;   ///< the last window that did while keys came to it
    int m_closer = 0;             ///< the key that closed it, until another one was pressed
    bool m_isHeldDown = false;    ///< the last one that was pressed
    bool m_isAtWork = false;      ///< the key that took its way
    bool m_isReturning = false;   ///< a window has closed, and the one before it gets the keys
    bool m_isComingBack = false;  ///< the system has just given the keys to a window
    bool m_isDone = false;        ///< a dialog has come or gone, or a menu gone, since a key was pressed
    int m_coming = 0;             ///< keys that were sent again
    struct Hold {
        int number;
        const QWindow* dialog; ///< that was open by then
    };
    std::map<const void*, Hold> m_holds; ///< by their holders
    int m_lastHold = 0;
    bool m_isBreathing = false;                   ///< in the midst of long work
    bool m_hasListener = QAccessible::isActive(); ///< such as a screen reader
    int m_unheard = 0;                            ///< keys that may be with it
    QTimer m_hearing;                             ///< what it has kept by the last moment was for itself
    int m_momentsLeft = 0;

    static inline TypedAhead* s_keys = nullptr;
    static inline bool s_isByKeys = false;
};

} // namespace lm
