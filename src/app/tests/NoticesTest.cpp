/*
 * Drives lm::Notices with real windows and checks when a told text comes up, over which window,
 * and who gets the keys meanwhile. A test joins a window and a Notices with setWindow(), has a
 * text told, and looks for a CLMVistaDialog among the children of the window or of a form. A
 * message may come up later than the call, so the tests poll for it. What was typed, clicked or
 * closed shortly before tell() decides the outcome, so the order of these lines matters. Unread
 * texts live outside the Notices object and outlast it.
 */
#include "app/Notices.h"

#include "core/Unread.h"
#include "kit/VistaDialog.h"

#include <QLineEdit>
#include <QtTest>

class NoticesTest : public QObject
{
    Q_OBJECT

private slots:
    void whatFailsInAFormIsToldOverIt()
    {
        QWidget window;
        window.show();
        lm::Notices notices;
        notices.setWindow(&window);
        // Direct children only: a message over the form is a grandchild of the window and must not
        // count as one of the window's own.
        const auto message = [](const QWidget& parent) {
            return parent.findChild<CLMVistaDialog*>(QString(), Qt::FindDirectChildrenOnly);
        };
        notices.tell("The disk is full.");
        QTRY_VERIFY(message(window));

        CLMVistaDialog form(&window);
        bool isTold = false, isToldAgain = false;
        // exec() blocks, so these steps run from its event loop. The results go into flags, as a
        // QVERIFY would leave just the lambda, skip reject() and keep exec() from returning.
        QTimer::singleShot(0, this, [&] {
            notices.tell("The disk is full.");
            isTold = QTest::qWaitFor([&] { return message(form) != nullptr; });
            if (isTold)
                message(form)->reject();
            // Waits until the closed message is gone, or the next search would find it and take it
            // for the second one.
            std::ignore = QTest::qWaitFor([&] { return !message(form); });
            notices.tell("The disk is full.");
            isToldAgain = QTest::qWaitFor([&] { return message(form) != nullptr; });
            form.reject();
        });
        form.exec();
        QVERIFY(isTold && isToldAgain);
        QCOMPARE(message(window), &form); // no other one is left below
    }

    /// Such as after a kill.
    void whatNobodyHasReadIsToldAtTheNextStart()
    {
        lm::keepUntilRead("Your notes were damaged.");
        // The first pass destroys the window with the message unread, so the text has to come up
        // again in the second pass, which reads it. The other order would leave nothing to show.
        for (const bool isRead : {false, true}) {
            QWidget window;
            window.show();
            lm::Notices notices;
            notices.setWindow(&window);
            const auto message = [&window] {
                return window.findChild<CLMVistaDialog*>(QString(), Qt::FindDirectChildrenOnly);
            };
            QTRY_VERIFY(message());
            if (isRead)
                message()->reject();
            // Asked right after reject(), with no event loop between: closing the message has to
            // mark it as read at once.
            QCOMPARE(lm::findUnread().isEmpty(), isRead);
        }
    }

    /// He goes on typing, into what the form was to make.
    void whatFailsBehindAFormGetsTheKeys()
    {
        QWidget window;
        QLineEdit text(&window);
        window.show();
        lm::Notices notices;
        notices.setWindow(&window);
        const auto message = [&window] {
            return window.findChild<CLMVistaDialog*>(QString(), Qt::FindDirectChildrenOnly);
        };
        {
            CLMVistaDialog form(&window);
            QTimer::singleShot(0, &form, &QDialog::accept);
            form.exec();
        }
        // The form has just closed and is destroyed, so message() can't find it in place of the
        // notice. The keys follow at once and must not reach the text.
        notices.tell("The disk is full.");
        QTest::keyClicks(&text, "Our Father");
        QTRY_VERIFY(message());
        QVERIFY2(message()->isModal() && text.text().isEmpty(), "what he types goes nowhere else");
        QTRY_VERIFY(message()->isActiveWindow());
    }

    void whatACommandCantDoGetsTheKeysWhenTheReaderDoesntWrite()
    {
        QWidget window, other; // such as a book on its own
        QLineEdit text(&window);
        window.show();
        other.show();
        lm::Notices notices;
        notices.setWindow(&window);
        const auto message = [&window] { return window.findChild<CLMVistaDialog*>(); };
        for (QWidget* const active : {&window, &other}) {
            active->activateWindow();
            QTRY_VERIFY(active->isActiveWindow());
            // The last input before tell() is a click and not a letter, so the message needn't
            // wait and may take the keys.
            QTest::mouseClick(active, Qt::LeftButton); // the command
            notices.tell("The disk is full.");
            QTRY_VERIFY(message() && message()->isActiveWindow());
            QTest::keyClick(message(), Qt::Key_Escape);
            QTRY_VERIFY(!message());
        }
        window.activateWindow();
        QTest::keyClicks(&text, "Our Fa");
        notices.tell("The disk is full.");
        // The pauses let events run between the letters. A message that came up there would take
        // the rest of the word.
        QTest::keyClicks(&text, "ther", Qt::NoModifier, 200);
        QVERIFY(!message());
        QCOMPARE(text.text(), "Our Father");
        QTRY_VERIFY(message() && message()->isActiveWindow());
    }

    void messageWaitsWhileSomebodyWritesInAPage()
    {
        QWidget window;
        QLineEdit note(&window);
        window.show();
        lm::Notices notices;
        notices.setWindow(&window);
        QVERIFY(QTest::qWaitForWindowActive(&window));
        QTest::keyClick(&note, Qt::Key_O);
        QTest::qSleep(1'600); // a busy program hears of no key
        notices.tell("The disk is full.");
        QTest::qSleep(1'600);
        // None of these adds a letter, and none may count as the end of the writing. The last one
        // goes straight to the widget through sendEvent().
        for (const int key : {Qt::Key_Shift, Qt::Key_AltGr, Qt::Key_Dead_Acute, Qt::Key_Left, Qt::Key_F24}) {
            QTest::keyClick(&note, Qt::Key_O);
            QKeyEvent question(QEvent::KeyPress, key, Qt::NoModifier); // by the program, after each letter
            if (key == Qt::Key_F24)
                QCoreApplication::sendEvent(&note, &question);
            else
                QTest::sendKeyEvent(QTest::Click, &note, Qt::Key(key), QString(), Qt::NoModifier);
            QVERIFY2(!QTest::qWaitFor([&] { return window.findChild<CLMVistaDialog*>() != nullptr; }, 250),
                     qPrintable(QKeySequence(key).toString()));
        }
        // One letter before the loop and one in each of its five passes.
        QCOMPARE(note.text().size(), 6);
        QTRY_VERIFY(window.findChild<CLMVistaDialog*>());
    }

    void messageLeavesTheKeysToAnotherProgram()
    {
        QWidget window;
        window.show();
        lm::Notices notices;
        notices.setWindow(&window);
        QVERIFY(QTest::qWaitForWindowActive(&window));
        // A bare QWindow is no widget, so while it is active QApplication::activeWindow() is null,
        // as it is when another program is in front.
        QWindow other;
        other.show();
        other.requestActivate();
        QTRY_VERIFY(other.isActive() && !QApplication::activeWindow());
        notices.tell("The disk is full.");
        QTRY_VERIFY(window.findChild<CLMVistaDialog*>());
        // These tests have no window manager that heeds it.
        QVERIFY(window.findChild<CLMVistaDialog*>()->testAttribute(Qt::WA_ShowWithoutActivating));
    }

    void whoClosesTheWindowWhileAMessageWaitsReadsItFirst()
    {
        QWidget window;
        QLineEdit text(&window);
        window.show();
        lm::Notices notices;
        notices.setWindow(&window);
        QTest::keyClicks(&text, "Our Father");
        notices.tell("The disk is full.");
        bool isTold = false;
        // Runs only if close() keeps an event loop going while the message is open. Otherwise
        // isTold stays false.
        QTimer::singleShot(100, &window, [&] {
            auto* const message = window.findChild<CLMVistaDialog*>();
            isTold = message && window.isVisible();
            if (message)
                message->reject();
        });
        window.close();
        QVERIFY(isTold && !window.isVisible());
    }

    /// Such as a book in a window of its own.
    void whatFailsInFrontOfAnotherWindowIsToldAtOnce()
    {
        QWidget window, other;
        window.show();
        other.show();
        lm::Notices notices;
        notices.setWindow(&window);
        {
            CLMVistaDialog form(&other);
            QTimer::singleShot(0, &form, &QDialog::accept);
            form.exec();
        }
        other.activateWindow();
        QTRY_VERIFY(other.isActiveWindow());
        notices.tell("The disk is full.");
        // Nobody has typed, and the form lay over the other window, so there is nothing to wait
        // for and 100 ms have to do.
        QVERIFY(QTest::qWaitFor([&] { return window.findChild<CLMVistaDialog*>() != nullptr; }, 100));
    }

    void whatTheStartAsksIsAnsweredFirst()
    {
        QWidget window;
        window.show();
        lm::Notices notices;
        notices.tell("Your preferences were damaged.");
        // It is deleted when it closes, and the QPointer turns null then. So the last search can't
        // find the question in place of the message.
        const QPointer question = new CLMVistaDialog(&window);
        question->setAttribute(Qt::WA_DeleteOnClose);
        question->open();
        notices.setWindow(&window);
        QVERIFY(!QTest::qWaitFor([&] { return question->findChild<CLMVistaDialog*>() != nullptr; }, 500));
        question->accept();
        QTRY_VERIFY(!question && window.findChild<CLMVistaDialog*>());
    }
};

QTEST_MAIN(NoticesTest)
#include "NoticesTest.moc"
