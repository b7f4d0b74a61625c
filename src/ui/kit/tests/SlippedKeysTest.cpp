/*
 * Checks that keys and clicks which slip in while the user writes do no harm. Each test puts a
 * SlippedKeys on a widget, most of them a TypedAhead as well, and then plays keys in the order a
 * hurried user would hit them. The static functions of SlippedKeys are called where a command
 * would call them, and what is typed just before and just after decides the outcome. Keys mostly
 * go to the window handle, so that they take the whole way from the window to the field with the
 * focus.
 */
#include "kit/SlippedKeys.h"

#include "kit/TypedAhead.h"

#include <QAction>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTest>

using namespace lm;

class SlippedKeysTest : public QObject
{
    Q_OBJECT

private slots:
    void lettersWithAltWriteNothing()
    {
        QLineEdit name("Sermons");
        // With everything selected, a single letter let through would replace the whole name.
        name.selectAll();
        const SlippedKeys keys(&name);
        for (const Qt::KeyboardModifier other : {Qt::NoModifier, Qt::ShiftModifier}) {
            // The event carries the text "q" although Alt is held, so a field that looked only at
            // the text would write it.
            QKeyEvent command(QEvent::KeyPress, Qt::Key_Q, Qt::AltModifier | other, "q");
            QCoreApplication::sendEvent(&name, &command);
            QCOMPARE(name.text(), "Sermons");
        }
    }

    void aCommandHitInPlaceOfACapitalDoesNothing()
    {
        QWidget window;
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        const SlippedKeys keys(&window);
        const TypedAhead typed(&window);
        // Each case gives the key that follows and whether the command then runs: after the letter
        // A, an E carries the word on and Escape takes the command back, while Return confirms it.
        for (const auto& [next, closed] :
             {std::pair(Qt::Key_E, false), {Qt::Key_Escape, false}, {Qt::Key_Return, true}}) {
            bool isClosed = false;
            QTest::keyClick(window.windowHandle(), Qt::Key_A);
            // The letter just typed counts as writing, so the action is held back here and the
            // next key decides about it.
            SlippedKeys::actUnlessWriting([&isClosed] { isClosed = true; });
            QVERIFY(!isClosed);
            QTest::keyClick(window.windowHandle(), next);
            QCOMPARE(isClosed, closed);
        }
    }

    void afterARestNothingClosesWhereAWordBegins()
    {
        QLineEdit text;
        text.show();
        text.setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&text));
        const SlippedKeys keys(&text);
        const TypedAhead typed(&text);
        constexpr int rest = 700; // longer than between two letters
        // Each case gives the last key before the rest, the key after it and whether the text
        // closes. After a blank an E begins a new word, so nothing closes; Left writes nothing, so
        // it does. After an A the rest has ended the writing, and even an E doesn't stop the
        // closing.
        for (const auto& [last, next, closed] : {std::tuple(Qt::Key_Space, Qt::Key_E, false),
                                                 {Qt::Key_Space, Qt::Key_Left, true},
                                                 {Qt::Key_A, Qt::Key_E, true}}) {
            bool isClosed = false;
            QTest::keyClick(text.windowHandle(), last);
            QTest::qWait(rest);
            SlippedKeys::closeUnlessWriting([&isClosed] { isClosed = true; });
            QTest::keyClick(text.windowHandle(), next);
            QCOMPARE(isClosed, closed);
        }
        // A click and Ctrl+W write nothing themselves, yet the H that follows shows that a word
        // was about to begin in the text.
        QTest::mouseClick(text.windowHandle(), Qt::LeftButton, {}, text.rect().center());
        QTest::keyClick(text.windowHandle(), Qt::Key_W, Qt::ControlModifier);
        bool isClosed = false;
        SlippedKeys::closeUnlessWriting([&isClosed] { isClosed = true; });
        QTest::keyClick(text.windowHandle(), Qt::Key_H);
        QVERIFY(!isClosed);
    }

    void returnThatLedIntoATextWritesNoLineThere()
    {
        QPlainTextEdit text;
        text.show();
        text.setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&text));
        const SlippedKeys keys(&text);
        const TypedAhead typed(&text);
        QTest::keyClick(text.windowHandle(), Qt::Key_Return);
        // The first Return has written a line of its own; clearing it leaves only what the later
        // keys write to be compared.
        text.clear();
        // The last key was a Return, so the next one is taken for its repetition and must not
        // write a line.
        SlippedKeys::meanOnce();
        QTest::keyClick(text.windowHandle(), Qt::Key_Return);
        QTest::qWait(QApplication::doubleClickInterval() + 50);
        // The last argument marks the event as a repeat of a key held down. It is dropped even
        // after the double click interval, since the key was never let go in between.
        QKeyEvent heldDown(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier, "\r", true);
        QCoreApplication::sendEvent(text.windowHandle(), &heldDown);
        // A letter ends the watch: the Return after it is meant, which gives "a" and one line
        // break.
        QTest::keyClick(text.windowHandle(), 'a');
        QTest::keyClick(text.windowHandle(), Qt::Key_Return);
        QCOMPARE(text.toPlainText(), "a\n");

        // Now a click led into the text and not a Return, so the first Return is wanted and adds
        // the second line break.
        QTest::mouseClick(text.windowHandle(), Qt::LeftButton, {}, text.rect().center());
        SlippedKeys::meanOnce();
        QTest::keyClick(text.windowHandle(), Qt::Key_Return);
        QCOMPARE(text.toPlainText(), "a\n\n");
    }

    void theKeyOfASwitchHitTwiceSwitchesOnce()
    {
        QWidget window;
        const SlippedKeys keys(&window);
        const TypedAhead typed(&window);
        QAction notes, step;
        notes.setCheckable(true);
        int steps = 0;
        connect(&step, &QAction::triggered, this, [&steps] { ++steps; });
        const auto press = [](QAction& action, Qt::Key key) {
            // QAction triggers itself on a shortcut event, so the test needs neither a visible
            // window nor real shortcuts.
            QShortcutEvent command(key, 0);
            QCoreApplication::sendEvent(&action, &command);
        };
        // Two quick hits of F4 count as one for an action that can be checked, else the second
        // would undo the first. F6 belongs to a plain step, and there both hits count.
        press(notes, Qt::Key_F4);
        press(notes, Qt::Key_F4);
        QVERIFY(notes.isChecked());
        press(step, Qt::Key_F6);
        press(step, Qt::Key_F6);
        QCOMPARE(steps, 2);
        // F6 came in between, so this F4 is a new command, however quick. After the pause below
        // the same key counts again, too.
        press(notes, Qt::Key_F4);
        QVERIFY(!notes.isChecked());
        QTest::qWait(QApplication::doubleClickInterval() + 50);
        press(notes, Qt::Key_F4);
        QVERIFY(notes.isChecked());
    }

    void whoClosesATextByADoubleClickHasChosenNoOther()
    {
        QWidget window;
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        const SlippedKeys keys(&window);
        const TypedAhead typed(&window);
        const auto click = [&](QPoint place = {50, 50}) {
            QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, place);
        };
        click();
        // Called right after a click, as when that click closed a text. From here on hasLostText()
        // holds until the user chooses something else.
        SlippedKeys::loseText();
        click({90, 90}); // however quick: he has chosen that
        QVERIFY(!SlippedKeys::hasLostText());
        click();
        SlippedKeys::loseText();
        // Same place and within the double click interval: this is the second half of a double
        // click and no choice. Once the interval has passed, the same click does count.
        click();
        QVERIFY(SlippedKeys::hasLostText());
        QTest::qWait(QApplication::doubleClickInterval() + 50);
        click();
        QVERIFY(!SlippedKeys::hasLostText());
    }
};

QTEST_MAIN(SlippedKeysTest)
#include "SlippedKeysTest.moc"
