/*
 * Drives the progress window as a long command would and checks what reaches the rest of the
 * program meanwhile. Input is queued by a zero-delay timer before OnProgress or PeekAndPump is
 * called, so that it arrives while that call handles events. Blocks in braces destroy one progress
 * window before the check behind them. Test functions run in the order of their declaration, so
 * the one that calls StopAll has to stay at the end.
 */
#include "kit/ProgressWnd.h"
#include "kit/TypedAhead.h"

#include <QAction>
#include <QDialog>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QTest>
#include <QTimer>

#include <xcb/xcb.h>

using namespace lm;

class ProgressWndTest : public QObject
{
    Q_OBJECT

private slots:
    // With an upper end of 200, 1 is half a percent and shows as 1%, and 84 is 42%. At position 0
    // the caption stays bare, as it does with an upper end of 0, where there is nothing to divide
    // by.
    void captionTellsThePercentage_data()
    {
        QTest::addColumn<int>("upper");
        QTest::addColumn<int>("position");
        QTest::addColumn<QString>("caption");
        QTest::newRow("start") << 200 << 0 << "Reading";
        QTest::newRow("half a percent counts as one") << 200 << 1 << "Reading [1%]";
        QTest::newRow("two fifths") << 200 << 84 << "Reading [42%]";
        QTest::newRow("end") << 200 << 200 << "Reading [100%]";
        QTest::newRow("nothing to do") << 0 << 7 << "Reading";
    }

    void captionTellsThePercentage()
    {
        QFETCH(int, upper);
        QFETCH(int, position);
        QFETCH(QString, caption);
        CProgressWnd progress(nullptr, QStringLiteral("Reading"));
        progress.SetRange(0, upper);
        progress.SetPos(position);
        QCOMPARE(progress.windowTitle(), caption);
    }

    void cancelEndsTheWork()
    {
        CProgressWnd progress(nullptr, QStringLiteral("Reading"));
        QVERIFY(progress.OnProgress(10, "Genesis"));
        auto* const cancel = progress.findChild<QPushButton*>();
        // Queued before the second OnProgress, which handles the click and then answers false.
        // Advance must not bring the window back afterwards.
        QTimer::singleShot(0, cancel, [=] { QTest::mouseClick(cancel, Qt::LeftButton); });
        QVERIFY(!progress.OnProgress(20, "Exodus"));
        QVERIFY(!progress.isVisible());
        progress.Advance();
        QVERIFY(!progress.isVisible());
    }

    void escapeCancelsWhereItMay()
    {
        QWidget window;
        window.show();
        CProgressWnd progress(&window, QStringLiteral("Reading"));
        QTimer::singleShot(0, &window, [&] { QTest::keyClick(&window, Qt::Key_Escape); });
        // The argument decides whether Escape counts: the same key, sent to the window behind,
        // leaves the work going after false and cancels it after true.
        progress.PeekAndPump(false);
        QVERIFY(!progress.cancelled());
        QTimer::singleShot(0, &window, [&] { QTest::keyClick(&window, Qt::Key_Escape); });
        progress.PeekAndPump(true);
        QVERIFY(progress.cancelled());
    }

    void nothingElseStartsMeanwhile()
    {
        QPushButton other(QStringLiteral("Delete"));
        other.show();
        int clicks = 0;
        connect(&other, &QPushButton::clicked, &other, [&] { ++clicks; });
        {
            CProgressWnd progress(nullptr, QStringLiteral("Reading"));
            QTimer::singleShot(0, &other, [&] { QTest::mouseClick(&other, Qt::LeftButton); });
            progress.PeekAndPump();
        }
        // The click was swallowed, not put off: the count is still 0 with the progress window
        // gone. The next click shows that the button itself works.
        QCOMPARE(clicks, 0);
        QTest::mouseClick(&other, Qt::LeftButton);
        QCOMPARE(clicks, 1);
    }

    void keysWaitForWhatComesAfterIt()
    {
        QWidget window;
        window.show();
        TypedAhead typed(&window);
        // Hands the filter a bare X11 key press for the window. True from a native event filter
        // means that Qt doesn't get the event.
        const auto isHeld = [&](std::uint8_t button) {
            xcb_key_press_event_t key{.response_type = XCB_KEY_PRESS, .detail = button};
            key.event = xcb_window_t(window.winId());
            return static_cast<QAbstractNativeEventFilter&>(typed).nativeEventFilter("xcb_generic_event_t", &key,
                                                                                     nullptr);
        };
        constexpr std::uint8_t escape = 9;
        constexpr std::uint8_t f10 = 76;
        // A QVERIFY that fails in the lambda leaves only the lambda, and one that never runs fails
        // nothing, so the count proves that both questions were asked.
        int asked = 0;
        QTimer::singleShot(0, &window, [&] {
            ++asked;
            QVERIFY(!isHeld(escape));
            QVERIFY(isHeld(f10));
        });
        CProgressWnd(&window, QStringLiteral("Copying")).PeekAndPump();
        QCOMPARE(asked, 1);
    }

    void noShortcutRunsMeanwhile()
    {
        QWidget window;
        QAction close(&window);
        close.setShortcut(QKeySequence(QStringLiteral("Ctrl+W")));
        window.addAction(&close);
        int runs = 0;
        connect(&close, &QAction::triggered, &window, [&] { ++runs; });
        window.show();
        // Used during the work and after it, so that the 0 can't come from a shortcut that never
        // worked.
        const auto press = [&] {
            window.activateWindow();
            QTest::keyClick(&window, Qt::Key_W, Qt::ControlModifier);
        };
        {
            CProgressWnd progress(&window, QStringLiteral("Reading"));
            QTimer::singleShot(0, &window, press);
            progress.PeekAndPump();
        }
        QCOMPARE(runs, 0);
        press();
        QCOMPARE(runs, 1);
    }

    void theMenuOfTheCommandStays()
    {
        const QPointer<QMenu> menu = new QMenu;
        // Closing such a menu queues its deletion. The events handled for the progress window must
        // not carry that out while the menu's own command is running; the QPointer would turn
        // null.
        menu->setAttribute(Qt::WA_DeleteOnClose);
        bool isThere = false;
        QAction* const copy = menu->addAction(QStringLiteral("Copy"), menu, [&] {
            CProgressWnd progress(nullptr, QStringLiteral("Copying"));
            progress.PeekAndPump();
            isThere = menu;
        });
        menu->popup({});
        menu->setActiveAction(copy);
        QTest::keyClick(menu, Qt::Key_Return);
        QVERIFY(isThere);
        QTRY_VERIFY(!menu);
    }

    void theProgramsOwnKeysArrive()
    {
        QLineEdit field;
        field.show();
        CProgressWnd progress(nullptr, QStringLiteral("Reading"));
        // Keys from QTest count as spontaneous, like those of the system, while sendEvent marks
        // its events as the program's own. So only the B arrives.
        QTimer::singleShot(0, &field, [&] {
            QTest::keyClick(&field, Qt::Key_A);
            QKeyEvent own(QEvent::KeyPress, Qt::Key_B, Qt::NoModifier, "b");
            QCoreApplication::sendEvent(&field, &own);
        });
        progress.PeekAndPump();
        QCOMPARE(field.text(), "b");
    }

    void comesBackWhereItWas()
    {
        {
            CProgressWnd progress(nullptr, QStringLiteral("Reading"));
            progress.move(123, 45);
        }
        const CProgressWnd next(nullptr, QStringLiteral("Reading"));
        QCOMPARE(next.pos(), QPoint(123, 45));
    }

    void leavesADialogToBeRead()
    {
        {
            CProgressWnd progress(nullptr, QStringLiteral("Reading"));
            progress.move(200, 300);
        }
        // Both places cover the remembered point 200, 300. Evading a dialog must not replace that
        // point, which is checked behind the loop.
        for (const QRect place : {QRect(150, 250, 400, 300), QRect(20, 60, 300, 500)}) { // the second has no room above
            QDialog dialog;
            dialog.setGeometry(place);
            dialog.open();
            const CProgressWnd next(nullptr, QStringLiteral("Reading"));
            QVERIFY(!dialog.frameGeometry().intersects(next.geometry()));
        }
        const CProgressWnd next(nullptr, QStringLiteral("Reading"));
        QCOMPARE(next.pos(), QPoint(200, 300));
    }

    void comesToTheMiddleWhenItsScreenIsGone()
    {
        {
            CProgressWnd progress(nullptr, QStringLiteral("Reading"));
            progress.move(50000, 50000);
        }
        QWidget window;
        window.setGeometry(100, 100, 600, 500);
        window.show();
        const CProgressWnd next(&window, QStringLiteral("Reading"));
        QVERIFY(window.frameGeometry().contains(next.geometry()));
    }

    /// The last one: nothing follows the end of the program.
    void windowsCloseWhenTheProgramHasToEnd()
    {
        struct Window : QWidget {
            void closeEvent(QCloseEvent*) override { isStored = true; }
            bool isStored = false;
        } window;
        window.show();
        CProgressWnd progress(&window, QStringLiteral("Reading"));
        // Although other input is held off during the work, the window must still get its
        // closeEvent here.
        QTimer::singleShot(0, &window, [&] {
            CProgressWnd::StopAll();
            window.close();
        });
        QVERIFY(!progress.OnProgress(10, "Genesis"));
        QVERIFY(window.isStored);
    }
};

QTEST_MAIN(ProgressWndTest)
#include "ProgressWndTest.moc"
