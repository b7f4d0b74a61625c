/*
 * Feeds made-up xcb events straight into TypedAhead and checks which keys and clicks it holds
 * back; a return of true from nativeEventFilter means the event goes no further for now. The
 * helpers isHeld and isClickHeld at the end build these events, and the tests set the scene with
 * windows, dialogs and the static calls of TypedAhead. A key that has passed makes the next one
 * wait until events are processed, so tests call processEvents between keys unless that wait is
 * what they test. Focus comes from the window system, so many tests first wait until a window is
 * active.
 */
#include "kit/TypedAhead.h"

#include <QAbstractItemView>
#include <QAccessible>
#include <QAction>
#include <QCompleter>
#include <QDialog>
#include <QLineEdit>
#include <QTest>
#include <QThread>
#include <QWindow>

#include <xcb/xcb.h>

using namespace lm;

// Asking isHeld is itself a key press that the filter remembers. Tests therefore build a second
// filter where the answer must not depend on keys that were sent before.
class TypedAheadTest : public QObject
{
    Q_OBJECT

private slots:
    void onlyWindowsBehindDialogsHearNoKeys()
    {
        QWidget behind;
        behind.show();
        TypedAhead typed(&behind);
        QDialog dialog(&behind);
        QLineEdit name(&dialog);
        name.setCompleter(new QCompleter({"Annotations.db3"}, &dialog));
        dialog.setModal(true);
        dialog.show();
        QVERIFY(QTest::qWaitForWindowActive(&dialog));
        // The dialog belongs to the window that the filter was made for and has the focus, so its
        // keys pass.
        QVERIFY(!isHeld(typed));
        QCoreApplication::processEvents();

        QTest::keyClicks(&name, "An");
        QWidget* const list = name.completer()->popup();
        // The list of completions is a window of its own. It takes the focus from the dialog, and
        // keys must still pass while it has it.
        QTRY_COMPARE(QGuiApplication::focusWindow(), list->windowHandle());
        QVERIFY(!isHeld(typed));
        QCoreApplication::processEvents();
        list->close();

        // The modal dialog is still open and blocks this window, so a key that arrives here has to
        // wait although the window has the focus.
        behind.windowHandle()->requestActivate();
        QTRY_COMPARE(QGuiApplication::focusWindow(), behind.windowHandle());
        QVERIFY(isHeld(typed));
    }

    void lettersWaitForAWindowThatOpens()
    {
        QWidget behind;
        behind.show();
        QVERIFY(QTest::qWaitForWindowActive(&behind));
        TypedAhead typed(&behind);
        // Hears no key until the workbook is active. By then typed has a key waiting, so its
        // answer would say nothing about the focus alone.
        TypedAhead unhurried(&behind);
        QDialog workbook(&behind);
        workbook.show();
        // The dialog is shown but not active yet: a letter typed now would land in the window
        // behind it.
        QVERIFY(isHeld(typed));
        QTRY_COMPARE(QGuiApplication::focusWindow(), workbook.windowHandle());
        QVERIFY(!isHeld(unhurried));
    }

    void theLetterBehindASwitchOfTheKeyboardIsForTheText()
    {
        constexpr std::uint16_t alt = XCB_MOD_MASK_1, greek = 0x2000;
        TypedAhead typed(this);
        // One filter hears all five states in turn, so the order counts. Alt together with greek
        // loses its alt right after alt was pressed alone, as this was the switch of the keyboard.
        // After greek alone, the same combination keeps both bits, as alt is then meant.
        for (const auto& [state, heard] : {std::pair<std::uint16_t, std::uint16_t>(0, 0),
                                           {alt, alt},
                                           {alt | greek, greek},
                                           {greek, greek},
                                           {alt | greek, alt | greek}}) {
            xcb_key_press_event_t key{.response_type = XCB_KEY_PRESS, .detail = 38, .state = state};
            static_cast<QAbstractNativeEventFilter&>(typed).nativeEventFilter("xcb_generic_event_t", &key, nullptr);
            // The filter changes the event in place, so what the text gets is read from the struct
            // that was passed in.
            QCOMPARE(key.state, heard);
        }
    }

    void theKeyThatClosedADialogReachesNothingBehindIt()
    {
        QWidget behind;
        behind.show();
        TypedAhead typed(&behind);
        xcb_key_press_event_t key{};
        key.detail = 36;
        // Names the window that the key is sent to. The time stays 0, since isHeld works on a copy
        // and gives each press a new time there.
        key.event = xcb_window_t(behind.winId());
        QVERIFY(!isHeld(typed, key));
        QCoreApplication::processEvents();
        // The temporary dialog is gone at the end of this line, so the id is that of a window that
        // no longer exists, as for a key that was on its way when its dialog closed.
        key.event = xcb_window_t(QDialog().winId());
        QVERIFY(isHeld(typed, key));
    }

    /// Return on a finger that rests names a bookmark, and writes no empty lines.
    void aKeyHeldDownEndsWithTheDialogThatItAnswers()
    {
        QWidget note;
        note.show();
        QVERIFY(QTest::qWaitForWindowActive(&note));
        TypedAhead typed(&note);
        xcb_key_press_event_t key{};
        key.event = xcb_window_t(note.winId());
        // Sends a press at a time given by hand, then processes events, so that a later key isn't
        // held merely because this one came just before.
        const auto isLost = [&](int time) {
            key.time = xcb_timestamp_t(time);
            const bool isLost = isHeld(typed, key);
            QCoreApplication::processEvents();
            return isLost;
        };
        // X11 reports a key held down as a release and a press with the same time. The release
        // goes to the filter directly, as isHeld turns whatever it gets into a press.
        const auto isLostHeldDown = [&](int time) {
            key.time = xcb_timestamp_t(time);
            key.response_type = XCB_KEY_RELEASE;
            static_cast<QAbstractNativeEventFilter&>(typed).nativeEventFilter("xcb_generic_event_t", &key, nullptr);
            QCoreApplication::processEvents();
            return isLost(time);
        };
        QVERIFY(!isLost(1));
        QVERIFY(!isLostHeldDown(2));
        QDialog dialog(&note);
        dialog.open();
        dialog.accept();
        QCoreApplication::processEvents();
        // Times 3 and 4 still belong to the press at 1, which was down before the dialog came and
        // went. Its repetitions are dropped for as long as the key stays down.
        QVERIFY(isLostHeldDown(3));
        QVERIFY(isLostHeldDown(4));
        // The last release was at 4 and this press is at 5. The times differ, so it is a new key,
        // and its own repetition at 6 passes as well.
        QVERIFY(!isLost(5));
        QVERIFY(!isLostHeldDown(6));
    }

    /// Where Qt takes its repetitions for new keys, too.
    void aCommandIsDoneOnceWhileItsKeyIsHeldDown()
    {
        TypedAhead typed(this);
        QAction close, step;
        close.setAutoRepeat(false);
        std::map<const QAction*, int> done;
        for (QAction* const action : {&close, &step})
            connect(action, &QAction::triggered, this, [&done, action] { ++done[action]; });
        // Presses at 1 and 4 are new keys. The one at 2 has the time of the release before it and
        // so is a repetition. The action that doesn't repeat is done at 1 and 4, which makes 2,
        // and the other at 1, 2 and 4, which makes 3.
        for (const auto& [kind, time] : {std::pair(XCB_KEY_PRESS, 1),
                                         {XCB_KEY_RELEASE, 2},
                                         {XCB_KEY_PRESS, 2},
                                         {XCB_KEY_RELEASE, 3},
                                         {XCB_KEY_PRESS, 4}}) {
            xcb_key_press_event_t key{.response_type = std::uint8_t(kind), .detail = 25, .time = xcb_timestamp_t(time)};
            static_cast<QAbstractNativeEventFilter&>(typed).nativeEventFilter("xcb_generic_event_t", &key, nullptr);
            QCoreApplication::processEvents();
            for (QAction* const action : {&close, &step}) {
                // A shortcut event doesn't say whether its key repeats. That can only be known
                // from the native event just before it.
                QShortcutEvent command({}, 0);
                if (kind == XCB_KEY_PRESS)
                    QCoreApplication::sendEvent(action, &command);
            }
        }
        QCOMPARE(done[&close], 2);
        QCOMPARE(done[&step], 3);
    }

    void aKeyWaitsForWhatTheOneBeforeItOpens()
    {
        QWidget window;
        window.show();
        TypedAhead typed(&window);
        xcb_key_press_event_t key{};
        key.event = xcb_window_t(window.winId());
        QVERIFY(!isHeld(typed, key));
        // No events were processed since the first key, so whatever it opens can't be there yet,
        // and the second has to wait.
        QVERIFY(isHeld(typed, key));

        TypedAhead unhurried(&window);
        QVERIFY(!isHeld(unhurried, key));
        QCoreApplication::processEvents();
        QVERIFY(!isHeld(unhurried, key));
    }

    void commandsWaitForLettersThatAScreenReaderHears()
    {
        QWidget window;
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        xcb_key_press_event_t command{};
        command.state = XCB_MOD_MASK_CONTROL;
        // The first round leaves the letter undelivered and the command waits; the second delivers
        // it to the window, and the command passes.
        for (const bool isHeard : {false, true}) {
            TypedAhead typed(&window);
            QAccessible::setActive(true);
            QVERIFY(!isHeld(typed));
            QCoreApplication::processEvents();
            QKeyEvent letter(QEvent::KeyPress, Qt::Key_A, Qt::NoModifier, "a");
            if (isHeard)
                QCoreApplication::sendEvent(window.windowHandle(), &letter);
            // The state with Control marks this key as a command. Events were processed before it,
            // so it is the missing letter that holds it, not the rule that a key waits for the one
            // before.
            QCOMPARE(isHeld(typed, command), !isHeard);
        }

        // A busy program finds the answers later.
        TypedAhead typed(&window);
        QAccessible::setActive(true);
        QVERIFY(!isHeld(typed));
        // Sleeping runs no event loop, so time passes while no answer can be noticed. The command
        // must not be let go just because that time is over.
        QThread::msleep(600);
        QCoreApplication::processEvents();
        QVERIFY(isHeld(typed, command));
    }

    void keysWaitForTheLastWindowOfAStart()
    {
        QWidget window;
        window.show();
        TypedAhead typed(&window);
        TypedAhead::hold(&window);
        QVERIFY(isHeld(typed));
        QCoreApplication::processEvents();
        // Processing events frees a key that waits for the one before it, but not one that waits
        // for a hold.
        QVERIFY(isHeld(typed));

        TypedAhead later(&window);
        TypedAhead::hold(&window);
        TypedAhead::release(&window);
        QVERIFY(!isHeld(later));
    }

    void whatIsDoneLetsNoKeysGoThatWaitForSomethingLater()
    {
        QWidget window;
        window.show();
        // Only the addresses matter: they tell apart those who hold the keys, and the values are
        // never read.
        const int bookmark = 0, note = 0;
        for (const int* const last : {&note, &bookmark}) {
            TypedAhead typed(&window);
            TypedAhead::hold(&bookmark);
            TypedAhead::hold(&note);
            // Releases the one that isn't last. In the first round bookmark is released and note
            // remains, in the second the other way round, so the order in which they were held
            // makes no difference.
            TypedAhead::release(last == &note ? &bookmark : &note);
            QVERIFY(isHeld(typed));
            TypedAhead later(&window);
            TypedAhead::hold(last);
            TypedAhead::release(last);
            QVERIFY(!isHeld(later));
        }
    }

    void aDialogGetsItsKeysWhateverElseIsAwaited()
    {
        QWidget window;
        window.show();
        TypedAhead typed(&window);
        TypedAhead::hold(&window);
        QDialog dialog(&window);
        dialog.open();
        QVERIFY(QTest::qWaitForWindowActive(&dialog));
        // The hold is for the window behind. A dialog in front of it has to be answered first, so
        // its keys pass.
        QVERIFY(!isHeld(typed));
        QCoreApplication::processEvents();
        dialog.accept();
        // The hold was never released and counts again as soon as the dialog is closed.
        QVERIFY(isHeld(typed));
    }

    void whatIsTypedIsForTheWindowThatWasCalledForward()
    {
        QWidget window;
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        QWidget slow;
        // Never gets the focus, and so stands for a window that was called forward and takes its
        // time.
        slow.setWindowFlag(Qt::WindowDoesNotAcceptFocus);
        slow.show();
        TypedAhead typed(&window);
        TypedAhead::callForward(window);
        QVERIFY(!isHeld(typed));
        QCoreApplication::processEvents();
        TypedAhead::callForward(slow);
        QVERIFY(isHeld(typed));
    }

    void aKeyHitTwiceIsMeantWhereOneTypesOn()
    {
        QWidget window;
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        constexpr int backspace = 22, enter = 36, letter = 38, alt = 64, down = 116;
        for (const auto& [next, isMeant] :
             {std::pair(letter, true), {down, false}, {enter, false}, {backspace, false}, {alt, false}}) {
            TypedAhead typed(&window);
            QVERIFY(!isHeld(typed, {.detail = enter}));
            bool isDone = false;
            // The action notes whether keys are still held while it runs, so isDone becomes true
            // only if it ran and the key typed after Enter was still waiting.
            TypedAhead::actIfTypingOn(&window, [&] { isDone = isHeld(typed); });
            // This key decides: a letter shows that one types on, while an arrow, another Enter,
            // Backspace or Alt doesn't, and the action is left undone.
            QVERIFY(isHeld(typed, {.detail = xcb_keycode_t(next)}));
            QTest::qWait(700); // longer than between two letters
            QCOMPARE(isDone, isMeant);
        }
    }

    void keysAndClicksKeepTheirOrder()
    {
        QWidget window;
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        TypedAhead typed(&window);
        QVERIFY(!isHeld(typed));
        QVERIFY(isHeld(typed));
        QVERIFY(isClickHeld(typed));
        // The second report of the same click, by the mouse itself, passes even while a key waits.
        QVERIFY(!isClickHeld(typed, mouse));

        TypedAhead clicked(&window);
        QVERIFY(!isClickHeld(clicked));
        QVERIFY(isHeld(clicked));

        // Behind what waits for a busy page, too: else it would be written where the click leads.
        TypedAhead busy(&window);
        TypedAhead::hold(&window);
        // A hold alone stops no click. Only once a key waits does the click behind it have to wait
        // too.
        QVERIFY(!isClickHeld(busy));
        QVERIFY(isHeld(busy));
        QVERIFY(isClickHeld(busy));
    }

    /// A word typed behind a dialog whose work takes long isn't for the item that is clicked next.
    void clicksStayBehindKeysAlsoWhileAWindowGetsThemBack()
    {
        QWidget window;
        TypedAhead typed(&window);
        // The window is never shown, so nothing has the focus and the keys have nowhere to go.
        QVERIFY(!QGuiApplication::focusWindow());
        QVERIFY(!isHeld(typed));
        QVERIFY(isHeld(typed));
        QVERIFY2(!isClickHeld(typed), "a window may need it to get the keys");
        xcb_focus_in_event_t back{};
        back.response_type = XCB_FOCUS_IN;
        // Only the filter hears of this focus, and Qt doesn't know of it yet. The keys are on
        // their way back to a window, so a click must not overtake them.
        static_cast<QAbstractNativeEventFilter&>(typed).nativeEventFilter("xcb_generic_event_t", &back, nullptr);
        QVERIFY(isClickHeld(typed));
        QCoreApplication::processEvents();
        QVERIFY(!isClickHeld(typed));
    }

private:
    static constexpr std::uint32_t pointer = 2;
    static constexpr std::uint32_t mouse = 6;

    /// The system tells of each click twice: of the pointer's, and of the mouse's own.
    static bool isClickHeld(QAbstractNativeEventFilter& typed, std::uint32_t source = pointer)
    {
        // Laid out like a button press of XInput 2 in words of 32 bits: the third has the type in
        // its lower half and the reporting device in its upper half, and the fifth is the button,
        // here 1.
        std::uint32_t click[32]{XCB_GE_GENERIC, 0, XCB_BUTTON_PRESS | source << 16, 0, 1};
        // The device that the click really came from. With source set to mouse both are the same,
        // which marks the mouse's own report.
        click[14] = mouse;
        return typed.nativeEventFilter("xcb_generic_event_t", click, nullptr);
    }

    static bool isHeld(QAbstractNativeEventFilter& typed, xcb_key_press_event_t key = {})
    {
        // Shared by all tests and only ever rising, so a key without a time of its own counts as a
        // new press.
        static xcb_timestamp_t now = 100;
        key.time = key.time ? key.time : ++now; // at the same time as before, it would be held down
        key.response_type = XCB_KEY_PRESS;
        return typed.nativeEventFilter("xcb_generic_event_t", &key, nullptr);
    }
};

QTEST_MAIN(TypedAheadTest)
#include "TypedAheadTest.moc"
