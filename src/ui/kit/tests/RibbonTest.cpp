/*
 * Plays a user of the ribbon: keys and clicks go to a real main window, and spies on the actions'
 * signals tell what was chosen. Before each test function and each of its data rows, init builds a
 * new window with the same two tabs, so nothing carries over from one to the next. Tests add tabs,
 * groups and actions of their own where they need them, and find the button of an action by
 * buttonOf. Several depend on the way an event is sent: through QTest, as if from the system, or
 * by sendEvent, as the program's own, and to a widget or to the window's handle.
 */
#include "kit/Ribbon.h"
#include "kit/DoubleClicks.h"
#include "kit/RibbonButton.h"
#include "kit/SlippedKeys.h"
#include "kit/TypedAhead.h"

#include <QAction>
#include <QDialog>
#include <QDockWidget>
#include <QLabel>
#include <QLineEdit>
#include <QMainWindow>
#include <QMenu>
#include <QShortcut>
#include <QSignalSpy>
#include <QStackedWidget>
#include <QTabBar>
#include <QTest>
#include <QTimer>
#include <QToolButton>

using namespace lm;

class RibbonTest : public QObject
{
    Q_OBJECT

private slots:
    // The window owns the ribbon and the actions, so replacing it ends all of them together, and
    // the plain pointers are set anew here. Keys only arrive dependably in an active window; if
    // the wait fails, Qt Test doesn't run the test function.
    void init()
    {
        m_window = std::make_unique<QMainWindow>();
        m_ribbon = new Ribbon;
        m_window->setMenuWidget(m_ribbon);
        m_home = m_ribbon->addTab(QStringLiteral("Home"));
        m_copy = new QAction(QStringLiteral("Copy Passage"), m_window.get());
        m_home->addGroup(QStringLiteral("Copy"))->addButton(m_copy);
        RibbonPage* const windows = m_ribbon->addTab(QStringLiteral("Windows"));
        // Twenty commands, enough to run out of room in a narrow window. The captions carry the
        // indices: \"Command 3 1\" lies in \"Group 3\", and everyCommandIsInReachAtAnyWidth reads
        // the group's number from there.
        for (int i = 0; i < 5; ++i) {
            RibbonGroup* const group = windows->addGroup(QStringLiteral("Group %1").arg(i));
            for (int k = 0; k < 4; ++k) {
                m_actions[i][k] = new QAction(QStringLiteral("Command %1 %2").arg(i).arg(k), m_window.get());
                group->addButton(m_actions[i][k]);
            }
        }
        m_window->resize(1200, 300);
        m_window->show();
        m_window->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(m_window.get()));
    }

    void worksByKeys()
    {
        const QSignalSpy chosen(m_copy, &QAction::triggered);
        QTest::keyClick(m_window.get(), Qt::Key_F10);
        QTest::keyClick(m_window.get(), Qt::Key_H);
        QTest::keyClick(m_window.get(), Qt::Key_C);
        QCOMPARE(chosen.size(), 1);
        // The letters are gone, and typed ones are text again.
        QTest::keyClick(m_window.get(), Qt::Key_H);
        // Without F10 before them, the same two keys must leave the count at 1.
        QTest::keyClick(m_window.get(), Qt::Key_C);
        QCOMPARE(chosen.size(), 1);
    }

    void worksByCapitalsAndArrows()
    {
        const QSignalSpy chosen(m_copy, &QAction::triggered);
        QTest::keyClick(m_window.get(), Qt::Key_F10);
        // Shift arrives as a key of its own before the capital, and must neither take the letters
        // away nor count as a wrong one.
        for (const Qt::Key key : {Qt::Key_H, Qt::Key_C}) {
            QTest::keyClick(m_window.get(), Qt::Key_Shift);
            QTest::keyClick(m_window.get(), key, Qt::ShiftModifier);
        }
        QCOMPARE(chosen.size(), 1);

        QTest::keyClick(m_window.get(), Qt::Key_F10);
        // Each arrow goes to whatever has the focus by then: along the tabs and back, then down
        // into the page, where a button has to have it.
        for (const Qt::Key key : {Qt::Key_Right, Qt::Key_Left, Qt::Key_Down})
            QTest::keyClick(m_window->focusWidget(), key);
        QVERIFY(qobject_cast<RibbonButton*>(m_window->focusWidget()));
    }

    // The ribbon emits left once for each choice by Return or Space, whether on a button of the
    // page, on the options button of a group or in the quick access. The spy lives through all
    // three, so the sizes 1, 2 and 3 are running totals.
    void whatIsChosenByKeysEndsTheVisit()
    {
        const QSignalSpy left(m_ribbon, &Ribbon::left);
        buttonOf(m_copy)->setFocus();
        QTest::keyClick(buttonOf(m_copy), Qt::Key_Return);
        QCOMPARE(left.size(), 1);

        auto* const options = new QAction(QStringLiteral("Options"), m_window.get());
        auto* const button =
            m_home->addGroup(QStringLiteral("Books"), options)->findChild<QToolButton*>("ribbonOptions");
        button->setFocus();
        QTest::keyClick(button, Qt::Key_Space);
        QCOMPARE(left.size(), 2);

        m_ribbon->setQuickAccess({options});
        auto* const always = buttonOf(options);
        always->setFocus();
        QTest::keyClick(always, Qt::Key_Return);
        QCOMPARE(left.size(), 3);
    }

    // Find moves the focus to a box by itself, so the ribbon must not emit left and call the keys
    // away from there; Copy Passage moves nothing, so left has to come. The visits are running
    // totals: 0 after Find, then 1 after the copy.
    void whatAFoldedRibbonOpensKeepsTheKeys()
    {
        QLineEdit findBox(m_window.get());
        findBox.show();
        auto* const find = new QAction(QStringLiteral("Find"), m_window.get());
        connect(find, &QAction::triggered, &findBox, [&findBox] { findBox.setFocus(); });
        m_home->addGroup(QStringLiteral("Search"))->addButton(find);
        m_ribbon->setFolded(true);
        const QSignalSpy left(m_ribbon, &Ribbon::left);
        auto* const tabs = m_ribbon->findChild<QTabBar*>();
        for (const auto& [action, visits] : {std::pair(find, 0), std::pair(m_copy, 1)}) {
            tabs->setFocus();
            QTest::mouseClick(tabs, Qt::LeftButton, {}, tabs->tabRect(0).center());
            buttonOf(action)->setFocus();
            QTest::keyClick(buttonOf(action), Qt::Key_Return);
            QVERIFY(!QApplication::activePopupWidget());
            QCOMPARE(left.size(), visits);
        }
        // Triggered without a visit to the ribbon, the action must not end one either, so the
        // total stays 1.
        find->trigger(); // by its own keys
        QCOMPARE(left.size(), 1);
    }

    /// Return behind the letter of a grey command does nothing else in its place.
    void menusChooseNothingInPlaceOfAGreyCommand()
    {
        QMenu menu;
        auto* const define = new QAction(QStringLiteral("Define"), m_window.get());
        menu.addAction(define);
        QAction* const options = menu.addAction(QStringLiteral("Options"));
        m_ribbon->addTab(QStringLiteral("Tools"))->addGroup(QStringLiteral("Words"))->addButton(define, &menu);
        const QSignalSpy opened(&menu, &QMenu::aboutToShow);
        // Define is both the command of the button and the first entry of its menu. If it can be
        // chosen, it is marked as the menu opens. If it is grey, the menu opens with nothing
        // marked, so that Return can't hit Options instead. If both are grey, the menu stays shut.
        for (const auto& [canDefine, hasOptions, chosen] :
             {std::tuple(true, true, define), {false, true, nullptr}, {false, false, nullptr}}) {
            define->setEnabled(canDefine);
            options->setEnabled(hasOptions);
            const qsizetype times = opened.size();
            const QAction* first = nullptr;
            // Set before the keys, because the last key returns only when the menu is closed
            // again. The timer notes the marked entry first, since closing would lose it.
            QTimer::singleShot(100, &menu, [&] {
                first = menu.activeAction();
                menu.close();
            });
            for (const Qt::Key key : {Qt::Key_F10, Qt::Key_T, Qt::Key_D})
                QTest::keyClick(m_window.get(), key);
            QVERIFY(!QApplication::activePopupWidget());
            // Where the menu never opened, the timer is still pending. It writes to a variable of
            // this turn of the loop, so it has to fire before the turn ends.
            QTest::qWait(150);
            QCOMPARE(first, chosen);
            // The bool adds 1 or 0: the menu opens in the first two rows and not in the third.
            QCOMPARE(opened.size(), times + (canDefine || hasOptions));
        }
    }

    /// Who goes through them by arrows passes over the others, and hears that they are grey.
    void buttonsAreInReachAsLongAsTheyHaveSomethingToChoose()
    {
        QMenu colours;
        QAction* const green = colours.addAction(QStringLiteral("Green"));
        QAction highlight(QStringLiteral("Highlight"));
        highlight.setEnabled(false);
        RibbonButton button(&highlight, &colours, RibbonButton::large, nullptr);
        // The command is grey, but Green can be chosen, and that is enough. Only when both are
        // grey is the button disabled, and enabling either one brings it back.
        QVERIFY(button.isEnabled());
        const QSignalSpy opened(&colours, &QMenu::aboutToShow);
        for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Space, Qt::Key_Down}) {
            // Queued before the key, so that an open menu closes by itself and the key click can
            // return.
            QTimer::singleShot(0, &colours, &QMenu::close);
            QTest::keyClick(&button, key);
        }
        QCOMPARE(opened.size(), 3);
        green->setEnabled(false);
        QVERIFY(!button.isEnabled());
        highlight.setEnabled(true);
        QVERIFY(button.isEnabled());
    }

    void f10LeadsOutOfAMenu()
    {
        QMenu menu;
        menu.addAction(QStringLiteral("Options"));
        menu.popup({});
        const QSignalSpy chosen(m_copy, &QAction::triggered);
        // The key goes to the popup, which holds the keyboard. It has to close the menu and show
        // the letters in the main window, so that H and C work without another F10.
        QTest::keyClick(&menu, Qt::Key_F10);
        QVERIFY(!menu.isVisible());
        QTest::keyClick(m_window.get(), Qt::Key_H);
        QTest::keyClick(m_window.get(), Qt::Key_C);
        QCOMPARE(chosen.size(), 1);
        // In a dialog, the ribbon behind it stays as it is.
        QDialog dialog(m_window.get());
        // Modal, so the main window can't be used. F10 still closes the menu, but no label named
        // keyTip may appear behind the dialog.
        dialog.setModal(true);
        dialog.show();
        menu.popup({});
        QTest::keyClick(&menu, Qt::Key_F10);
        QVERIFY(!menu.isVisible());
        QVERIFY(!m_window->findChild<QLabel*>(QStringLiteral("keyTip")));
    }

    /// Some commands take seconds, and whoever still sees the letters would press one again.
    void lettersAreGoneBeforeTheCommandBegins()
    {
        struct : QObject {
            // Only takes note of paint events; false lets them go on to the ribbon.
            bool eventFilter(QObject*, QEvent* event) override
            {
                isPainted = isPainted || event->type() == QEvent::Paint;
                return false;
            }
            bool isPainted = false;
        } watch;
        QTest::keyClick(m_window.get(), Qt::Key_F10);
        QTest::keyClick(m_window.get(), Qt::Key_H);
        // The paints that bring up the letters have to be over before the filter is installed.
        // What it notes afterwards then comes from taking them away.
        QTest::qWait(50);
        m_ribbon->installEventFilter(&watch);
        bool isSeen = false;
        // Copies the state at the moment when the command begins. A paint that came only after it
        // would be too late, and isSeen would stay false.
        connect(m_copy, &QAction::triggered, &watch, [&] { isSeen = watch.isPainted; });
        QTest::keyClick(m_window.get(), Qt::Key_C);
        QVERIFY(isSeen);
    }

    void lettersStayTheSameWhateverCanBeChosen()
    {
        const QSignalSpy chosen(m_actions[0][1], &QAction::triggered);
        // Both captions begin with \"Command\", and the second command has the letter O. If a grey
        // command gave up its letter, the one behind it could move up and O would miss it; it has
        // to be hit in both turns.
        for (const bool isEnabled : {true, false}) {
            m_actions[0][0]->setEnabled(isEnabled);
            for (const Qt::Key key : {Qt::Key_F10, Qt::Key_W, Qt::Key_O})
                QTest::keyClick(m_window.get(), key);
        }
        QCOMPARE(chosen.size(), 2);
    }

    /// Also in a group that has room for one button only, whether it was opened or not.
    void lettersStayTheSameInNarrowWindows()
    {
        RibbonPage* const page = m_ribbon->addTab(QStringLiteral("Panes"));
        auto* const library = new QAction(QStringLiteral("Library of the whole house"), m_window.get());
        page->addGroup(QStringLiteral("Lists"))->addCheckBox(library);
        auto* const close = new QAction(QStringLiteral("Close"), m_window.get());
        page->addGroup(QStringLiteral("Windows"))->addButton(close);
        const QSignalSpy chosen(library, &QAction::triggered);
        // At 1200 the check box is in sight; at 100 its group has shrunk to a single button. The
        // same three keys must choose it either way, without a stop at the group.
        for (const int width : {1200, 100}) {
            m_window->resize(width, 300);
            QTRY_COMPARE(m_window->width(), width);
            for (const Qt::Key key : {Qt::Key_F10, Qt::Key_P, Qt::Key_L})
                QTest::keyClick(m_window.get(), key);
        }
        QCOMPARE(chosen.size(), 2);

        for (const Qt::Key key : {Qt::Key_F10, Qt::Key_P, Qt::Key_I})
            QTest::keyClick(m_window.get(), key);
        QWidget* const group = QApplication::activePopupWidget();
        QVERIFY(group);
        QTest::keyClick(group, Qt::Key_L);
        QCOMPARE(chosen.size(), 3);
        QVERIFY(!group->isVisible());
    }

    void worksByKeysThatAScreenReaderHearsFirst()
    {
        const QSignalSpy chosen(m_copy, &QAction::triggered);
        for (const auto& [key, text] : {std::pair(Qt::Key_Alt, ""), {Qt::Key_H, "h"}, {Qt::Key_C, "c"}}) {
            // Press and release are sent by the program to the window's handle, so they aren't
            // marked as coming from the system. The ribbon has to take them all the same, and Alt
            // alone must show the letters like F10.
            for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
                QKeyEvent handedOn(type, key, Qt::NoModifier, QString::fromLatin1(text));
                QCoreApplication::sendEvent(m_window->windowHandle(), &handedOn);
            }
        }
        QCOMPARE(chosen.size(), 1);
    }

    void worksWithGreekLetters()
    {
        const QSignalSpy chosen(m_copy, &QAction::triggered);
        QTest::keyClick(m_window.get(), Qt::Key_F10);
        for (const auto& [place, text] : {std::pair(43, "η"), {54, "ψ"}}) { // of H and C
            // The key code is 0 and the text is Greek, so only the place on the keyboard, given as
            // the native scan code, can lead to H and C.
            QKeyEvent key(QEvent::KeyPress, 0, Qt::NoModifier, place, 0, 0, QString::fromUtf8(text));
            QCoreApplication::sendEvent(m_window->windowHandle(), &key);
        }
        QCOMPARE(chosen.size(), 1);
    }

    void worksByKeysFromADockOnItsOwn()
    {
        QDockWidget dock(m_window.get());
        m_window->addDockWidget(Qt::LeftDockWidgetArea, &dock);
        dock.setFloating(true);
        dock.show();
        dock.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&dock));
        const QSignalSpy chosen(m_copy, &QAction::triggered);
        QSignalSpy left(m_ribbon, &Ribbon::left);
        // A second F10 or a sign that is no letter of the ribbon ends the visit. The ribbon has to
        // emit left exactly once, the signal by which the keys can go back to the dock; the spy is
        // emptied for the next turn.
        for (const Qt::Key other : {Qt::Key_F10, Qt::Key_0}) { // he writes on
            QTest::keyClick(&dock, Qt::Key_F10);
            QTRY_VERIFY(m_window->isActiveWindow());
            QTest::keyClick(m_window.get(), other);
            QCOMPARE(left.size(), 1);
            left.clear();
            dock.activateWindow();
            QTRY_COMPARE(QApplication::activeWindow(), &dock);
        }
        QTest::keyClick(&dock, Qt::Key_F10);
        QTRY_VERIFY(m_window->isActiveWindow());
        // Choosing a tab is only halfway, so left must not come yet.
        QTest::keyClick(m_window.get(), Qt::Key_H);
        QCOMPARE(left.size(), 0);
        // A window that the command opens would lose the keys again.
        connect(m_copy, &QAction::triggered, &dock, [&left] { QCOMPARE(left.size(), 1); });
        QTest::keyClick(m_window.get(), Qt::Key_C);
        QCOMPARE(chosen.size(), 1);
        QCOMPARE(left.size(), 1);
    }

    void worksByF10FromADialogThatStaysOpen()
    {
        QDialog dialog(m_window.get());
        // Shown without being modal, so the main window can still be used. F10 has to activate it
        // and show its letters, unlike behind the modal dialog in f10LeadsOutOfAMenu.
        dialog.show();
        dialog.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&dialog));
        const QSignalSpy chosen(m_copy, &QAction::triggered);
        QTest::keyClick(&dialog, Qt::Key_F10);
        QTRY_VERIFY(m_window->isActiveWindow());
        QTest::keyClick(m_window.get(), Qt::Key_H);
        QTest::keyClick(m_window.get(), Qt::Key_C);
        QCOMPARE(chosen.size(), 1);
    }

    void foldedRibbonOpensForOneCommand()
    {
        const int height = m_ribbon->height();
        m_ribbon->setFolded(true);
        // The layout follows later, hence the repeated check. Less than half the height means that
        // only the tabs are left.
        QTRY_VERIFY(m_ribbon->height() < height / 2);
        QVERIFY(!buttonOf(m_copy)->isVisible());

        auto* const tabs = m_ribbon->findChild<QTabBar*>();
        const QSignalSpy chosen(m_copy, &QAction::triggered);
        // The click on a tab opens the page of the folded ribbon for a single command: the button
        // in it can be clicked, and the page is gone right after that.
        QTest::mouseClick(tabs, Qt::LeftButton, {}, tabs->tabRect(0).center());
        QTest::mouseClick(buttonOf(m_copy), Qt::LeftButton);
        QCOMPARE(chosen.size(), 1);
        QVERIFY(!buttonOf(m_copy)->isVisible());

        QTest::keyClick(m_window.get(), Qt::Key_F10);
        QTest::keyClick(m_window.get(), Qt::Key_H);
        // The open page is a window of its own and has the keys, so C goes there and not to the
        // main window.
        QTest::keyClick(buttonOf(m_copy)->window(), Qt::Key_C);
        QCOMPARE(chosen.size(), 2);

        // From one tab to the next it takes one click, though the open page gets it.
        QTest::mouseClick(tabs, Qt::LeftButton, {}, tabs->tabRect(1).center());
        QVERIFY(buttonOf(m_actions[0][0])->isVisible());
        // While a popup is open, it gets the clicks from outside too. The test therefore sends the
        // click to the page, at the place of the other tab mapped into the page's coordinates, and
        // one click has to close the page and open the next.
        QWidget* const page = buttonOf(m_actions[0][0])->window();
        QTest::mouseClick(page, Qt::LeftButton, {}, page->mapFromGlobal(tabs->mapToGlobal(tabs->tabRect(0).center())));
        QVERIFY(buttonOf(m_copy)->isVisible());

        // Likewise to the buttons beside the tabs.
        auto* const corner = new QAction("Fold", m_ribbon);
        m_ribbon->addCorner(corner);
        const QSignalSpy folded(corner, &QAction::triggered);
        QWidget* const button = buttonOf(corner);
        // The new corner button gets its place only when events are handled; mapped before that,
        // the click would miss it.
        QTest::qWait(0);
        QTest::mouseClick(page, Qt::LeftButton, {}, page->mapFromGlobal(button->mapToGlobal(button->rect().center())));
        QVERIFY(!page->isVisible());
        // The page closes at once, but the click may be passed on to the button only later, hence
        // the repeated check.
        QTRY_COMPARE(folded.size(), 1);

        m_ribbon->setFolded(false);
        QTRY_COMPARE(m_ribbon->height(), height);
        QVERIFY(buttonOf(m_copy)->isVisible());
        // With the page back in the window, Down leads from the tabs to its first button.
        tabs->setFocus();
        QTest::keyClick(tabs, Qt::Key_Down);
        QCOMPARE(m_window->focusWidget(), buttonOf(m_copy));
    }

    void foldedRibbonIsGoneAfterAMenuAndAfterEscape()
    {
        QMenu menu;
        QAction* const detach = menu.addAction(QStringLiteral("Detach"));
        const QSignalSpy detached(detach, &QAction::triggered);
        auto* const dock = new QAction(QStringLiteral("Dock"), m_window.get());
        m_ribbon->addTab(QStringLiteral("Tools"))->addGroup(QStringLiteral("Places"))->addButton(dock, &menu);
        m_ribbon->setFolded(true);
        const auto openPage = [&] {
            QTest::keyClick(m_window.get(), Qt::Key_F10);
            QTest::keyClick(m_window.get(), Qt::Key_T);
            QVERIFY(buttonOf(dock)->isVisible());
        };
        // The key is captured by value, because the timer fires after this lambda has returned. It
        // has to be set before the menu opens, since the key that opens it returns only when the
        // menu is closed.
        const auto pressInMenu = [&](Qt::Key key) {
            QTimer::singleShot(100, &menu, [&menu, detach, key] {
                menu.setActiveAction(detach);
                QTest::keyClick(&menu, key);
            });
        };
        for (const Qt::Key end : {Qt::Key_Return, Qt::Key_Escape}) {
            openPage();
            pressInMenu(end);
            QTest::keyClick(buttonOf(dock)->window(), Qt::Key_D);
            QVERIFY(!QApplication::activePopupWidget()); // it would take all that is typed
        }
        // Here no menu is opened: Escape on the page alone has to close it.
        openPage();
        QTest::keyClick(buttonOf(dock)->window(), Qt::Key_Escape);
        QVERIFY(!QApplication::activePopupWidget());

        // Without letters, as by the mouse:
        auto* const tabs = m_ribbon->findChild<QTabBar*>();
        // Takes away letters that may still be shown, so that what follows runs without them. Tab
        // 2 is \"Tools\", behind \"Home\" and \"Windows\".
        QTest::keyClick(m_window.get(), Qt::Key_Escape);
        QTest::mouseClick(tabs, Qt::LeftButton, {}, tabs->tabRect(2).center());
        pressInMenu(Qt::Key_Return);
        QTest::keyClick(buttonOf(dock), Qt::Key_Down);
        QVERIFY(!QApplication::activePopupWidget());
        // One from Return in the loop and one from Return after the mouse; Escape in the menu
        // chose nothing.
        QCOMPARE(detached.size(), 2);
    }

    /// After the first click nothing is marked that could be highlighted.
    void whoClicksTwiceGetsNoMenu()
    {
        QMenu colours;
        colours.addAction(QStringLiteral("Green"));
        const QSignalSpy opened(&colours, &QMenu::aboutToShow);
        // Queued, so the menu is closed once it is open and the last click can return.
        connect(&colours, &QMenu::aboutToShow, &colours, &QMenu::close, Qt::QueuedConnection);
        QAction highlight(QStringLiteral("Highlight"));
        // The first click greys the command while Green can still be chosen. The button thus stays
        // enabled, and the second click would open the menu if it weren't held off.
        connect(&highlight, &QAction::triggered, &highlight, [&highlight] { highlight.setEnabled(false); });
        RibbonButton button(&highlight, &colours, RibbonButton::large, nullptr);
        button.show();
        QVERIFY(QTest::qWaitForWindowExposed(&button));
        // The upper part of the large button, where a click is for the command as long as it isn't
        // grey.
        const QPoint icon(button.width() / 2, 9);
        QTest::mouseDClick(button.windowHandle(), Qt::LeftButton, {}, icon);
        QVERIFY(!highlight.isEnabled());
        QCOMPARE(opened.size(), 0);
        // Past the system's interval, the next click is a new one and not part of the double
        // click. The command is still grey, so now it opens the menu.
        QTest::qWait(QApplication::doubleClickInterval() + 50);
        QTest::mouseClick(button.windowHandle(), Qt::LeftButton, {}, icon);
        QCOMPARE(opened.size(), 1);
    }

    void doubleClickOnATabFoldsAndUnfolds()
    {
        const DoubleClicks clicks(m_window.get()); // takes some away, in every window of the program
        auto* const tabs = m_ribbon->findChild<QTabBar*>();
        const auto doubleClick = [&](int tab) { // as the system tells it
            // Longer than the double-click interval, so that the clicks of two calls never run
            // together. The events go to the window's handle, where the filter in clicks can see
            // them on their way to the tabs.
            QTest::qWait(QApplication::doubleClickInterval() + 50);
            QTest::mouseDClick(m_window->windowHandle(), Qt::LeftButton, {},
                               tabs->mapTo(m_window.get(), tabs->tabRect(tab).center()));
            QTest::qWait(0);
        };
        doubleClick(1); // whoever double-clicks everything only goes there
        QCOMPARE(tabs->currentIndex(), 1);
        QVERIFY(!m_ribbon->isFolded());
        // The tab is in front by now, so this time the double click folds the ribbon. The next one
        // is on another tab, and has to unfold it and show that page.
        doubleClick(1);
        QVERIFY(m_ribbon->isFolded());
        doubleClick(0);
        QVERIFY(!m_ribbon->isFolded());
        QVERIFY(buttonOf(m_copy)->isVisible());
    }

    void escapeGoesBackAStep()
    {
        const QSignalSpy chosen(m_copy, &QAction::triggered);
        QTest::keyClick(m_window.get(), Qt::Key_Alt);
        QTest::keyClick(m_window.get(), Qt::Key_W);
        // W has opened the second page with its letters. Escape leads back to the letters of the
        // tabs and not out of the ribbon, or H would do nothing.
        QTest::keyClick(m_window.get(), Qt::Key_Escape);
        QTest::keyClick(m_window.get(), Qt::Key_H);
        QTest::keyClick(m_window.get(), Qt::Key_C);
        QCOMPARE(chosen.size(), 1);
    }

    void clickOnALetterIsForTheCommandBelowIt()
    {
        const QSignalSpy chosen(m_copy, &QAction::triggered);
        QTest::keyClick(m_window.get(), Qt::Key_F10);
        QTest::keyClick(m_window.get(), Qt::Key_H);
        const QRect letter = m_window->findChild<QLabel*>(QStringLiteral("keyTip"))->geometry();
        // The label lies over the button. Sent to the window's handle, the click goes to whatever
        // Qt finds at that place, so it only reaches the command if the label lets it through.
        QTest::mouseClick(m_window->windowHandle(), Qt::LeftButton, {}, {letter.center().x(), letter.top() + 1});
        QCOMPARE(chosen.size(), 1);
    }

    void lettersStayWhenAPageHandsAltBack()
    {
        QTest::keyClick(m_window.get(), Qt::Key_Alt);
        // A page hands back a key that it has no use for. It comes by sendEvent to the window
        // itself and must not count as a second Alt, which would take the letters away.
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent returned(type, Qt::Key_Alt, Qt::NoModifier);
            QCoreApplication::sendEvent(m_window.get(), &returned);
        }
        QVERIFY(m_window->findChild<QLabel*>(QStringLiteral("keyTip")));
    }

    void lettersShowAlthoughAPageIsAskedMeanwhile()
    {
        QTest::keyPress(m_window.get(), Qt::Key_Alt, Qt::AltModifier);
        // Sent by the program between press and release of Alt. A real key there would make it a
        // combination, as in shortcutWithAltLeavesTheKeysToThePage, and no letters would come;
        // these must not count.
        for (const QEvent::Type type : {QEvent::ShortcutOverride, QEvent::KeyPress}) {
            QKeyEvent question(type, Qt::Key_F24, Qt::AltModifier); // its modifiers are a number
            QCoreApplication::sendEvent(m_window.get(), &question);
        }
        QTest::keyRelease(m_window.get(), Qt::Key_Alt);
        QVERIFY(m_window->findChild<QLabel*>(QStringLiteral("keyTip")));
    }

    /// In place of the blank, which is beside it, or together with it.
    void altInTheMidstOfWritingIsASlip_data()
    {
        QTest::addColumn<QString>("begun");
        QTest::addColumn<int>("rhythm"); // in milliseconds
        QTest::addColumn<int>("pauseBefore");
        QTest::addColumn<int>("pauseBehind");
        QTest::addColumn<QString>("written");
        // From the press of the N to the press of Alt it is 170 milliseconds: 10 to the release,
        // 150 of pause and 10 to the press. The row below has 420.
        QTest::newRow("slip") << "in" << 0 << 150 << 0 << "inh";
        QTest::newRow("meant, by quick hands") << "in" << 0 << 400 << 0 << "in";
        // The letters are 250 milliseconds apart here, and Alt follows after 320, which still
        // counts as a slip. After 420, in the next row, it doesn't.
        QTest::newRow("slip, by slower hands") << "in" << 230 << 300 << 0 << "inh";
        QTest::newRow("meant, by slower hands") << "in" << 230 << 400 << 0 << "in";
        QTest::newRow("he stops, and looks") << "in" << 0 << 150 << 800 << "in";
        QTest::newRow("calm") << "in" << 0 << 1'500 << 0 << "in";
        QTest::newRow("together with the blank") << "in " << 0 << 100 << 0 << "in h";
        QTest::newRow("meant, behind a blank") << "in " << 0 << 400 << 0 << "in ";
    }
    void altInTheMidstOfWritingIsASlip()
    {
        QFETCH(QString, begun);
        QFETCH(int, rhythm);
        QFETCH(int, pauseBefore);
        QFETCH(int, pauseBehind);
        QLineEdit note(m_window.get());
        note.show();
        note.setFocus();
        quint64 time = 10'000;
        // Each event is stamped 10 milliseconds after the one before, so a stroke takes 20, and
        // the test's own speed has no influence on the stamps.
        const auto press = [&](int key, const QString& text) {
            for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
                QKeyEvent event(type, key, Qt::NoModifier, text);
                event.setTimestamp(time += 10);
                QCoreApplication::sendEvent(m_window->windowHandle(), &event);
            }
        };
        for (const QChar sign : begun) {
            time += rhythm;
            // Qt's key codes for letters are those of the capitals, and the blank has its own
            // code, so the sign gives both the key and the text.
            press(sign.toUpper().unicode(), sign);
        }
        time += pauseBefore;
        press(Qt::Key_Alt, {});
        QTest::qWait(pauseBehind);
        press(Qt::Key_H, "h");
        QTEST(note.text(), "written");
    }

    void altForShiftWhereAWordBeginsIsASlip()
    {
        const SlippedKeys slips(nullptr);
        const TypedAhead typed(nullptr);
        // Qt asks the event filter that was installed last first. A new ribbon, built after the
        // other two filters, therefore hears of the keys before them.
        init(); // the ribbon hears of keys first, as in the program
        QLineEdit note(m_window.get());
        note.show();
        note.setFocus();
        const QSignalSpy copied(m_copy, &QAction::triggered);
        QWindow* const keys = m_window->windowHandle();
        // Types the beginning, then H with Alt after the pause, then a plain C, which tells where
        // the keys have gone: into the text or to the ribbon as the letter of the copy. The H
        // marks the slip, so the beginning must not contain one.
        const auto write = [&](const QString& begun, int pause) {
            note.clear();
            for (const QChar sign : begun + u'h') {
                const bool isSlip = sign == u'h';
                QTest::qWait(isSlip ? pause : 0);
                QTest::keyClick(keys, sign.toLatin1(), isSlip ? Qt::AltModifier : Qt::NoModifier);
            }
            QTest::keyClick(keys, 'c');
            return note.text();
        };
        // Right behind a blank, Alt was meant as Shift: the H becomes a capital and the C is text.
        // After 700 milliseconds, or without the blank, Alt and H open the tab and C copies, which
        // makes two copies in the end.
        QCOMPARE(write("fell. ", 0), "fell. Hc");
        QCOMPARE(copied.size(), 0);
        QCOMPARE(write("fell. ", 700), "fell. ");
        QCOMPARE(write("fell.", 0), "fell.");
        QCOMPARE(copied.size(), 2);
    }

    void altTakesLettersAwayAtOnce()
    {
        QLineEdit note(m_window.get());
        note.show();
        note.setFocus();
        quint64 time = 10'000;
        // H with Alt shows the letters of the page, and Alt alone takes them away. It follows
        // within milliseconds, but nothing was being written, so it must not pass for a slip; the
        // C is then text.
        for (const auto& [key, with, text] : {std::tuple(Qt::Key_H, Qt::AltModifier, "h"),
                                              {Qt::Key_Alt, Qt::NoModifier, ""},
                                              {Qt::Key_C, Qt::NoModifier, "c"}})
            for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
                QKeyEvent event(type, key, with, text);
                event.setTimestamp(time += 10);
                QCoreApplication::sendEvent(m_window->windowHandle(), &event);
            }
        QCOMPARE(note.text(), "c");
    }

    void whoGoesElsewhereTypesThere()
    {
        QLineEdit note(m_window.get());
        note.show();
        const QShortcut key(Qt::Key_F6, m_window.get(), [&note] { note.setFocus(); });
        QTest::keyClick(m_window.get(), Qt::Key_F10);
        // The user's own key moves the focus, which ends the visit to the ribbon. The word begins
        // with H, the letter of a tab, so it would lose its beginning if the letters were still in
        // force.
        QTest::keyClick(m_window.get(), Qt::Key_F6);
        QTest::keyClicks(&note, "halt");
        QCOMPARE(note.text(), "halt");
    }

    void lettersAreForTheRibbonWhereverTheProgramGivesTheKeysTo()
    {
        const QSignalSpy chosen(m_copy, &QAction::triggered);
        QLineEdit note(m_window.get());
        note.show();
        QTest::keyClick(m_window.get(), Qt::Key_F10);
        // Here the program moves the focus and no key of the user does, so the letters stay in
        // force and nothing reaches the box.
        note.setFocus(); // the one before it was just closed
        QTest::keyClicks(&note, "hc");
        QCOMPARE(chosen.size(), 1);
        QCOMPARE(note.text(), "");
    }

    void lettersWithAltAreNotTyped()
    {
        QLineEdit box(m_window.get());
        box.show();
        // No tab has this letter, but it must not fall through to the box as text either.
        QTest::keyClick(&box, Qt::Key_Z, Qt::AltModifier);
        QCOMPARE(box.text(), "");
    }

    void enterWithAltGoesWhereTheReaderIs()
    {
        QLineEdit box(m_window.get());
        box.show();
        const QSignalSpy entered(&box, &QLineEdit::returnPressed);
        QTest::keyClick(&box, Qt::Key_Return, Qt::AltModifier);
        QCOMPARE(entered.size(), 1);
    }

    void shortcutWithAltLeavesTheKeysToThePage()
    {
        QAction back;
        back.setShortcut(Qt::ALT | Qt::Key_Left);
        m_window->addAction(&back);
        const QSignalSpy went(&back, &QAction::triggered);
        QTest::keyPress(m_window.get(), Qt::Key_Alt, Qt::AltModifier);
        // A key between press and release of Alt makes a combination: the shortcut runs, and the
        // release must show no letters, even though Alt is handed back once more in between.
        QTest::keyClick(m_window.get(), Qt::Key_Left, Qt::AltModifier);
        QKeyEvent givenBack(QEvent::KeyPress, Qt::Key_Alt, Qt::AltModifier);
        QCoreApplication::sendEvent(m_window.get(), &givenBack);
        QTest::keyRelease(m_window.get(), Qt::Key_Alt);
        QCOMPARE(went.size(), 1);
        QVERIFY(!m_window->findChild<QLabel*>(QStringLiteral("keyTip")));
    }

    void everyCommandIsInReachAtAnyWidth_data()
    {
        QTest::addColumn<int>("width");
        for (const int width : {1600, 900, 600, 400})
            QTest::addRow("%d", width) << width;
    }

    void everyCommandIsInReachAtAnyWidth()
    {
        QFETCH(int, width);
        // The tab \"Windows\", which holds the twenty commands.
        m_ribbon->findChild<QTabBar*>()->setCurrentIndex(1);
        m_window->resize(width, 300);
        QCoreApplication::processEvents();
        for (auto& group : m_actions) {
            for (QAction* const action : group) {
                const QSignalSpy chosen(action, &QAction::triggered);
                RibbonButton* const button = buttonOf(action);
                if (!button->isVisible()) {
                    // One button stands for its group, and opens it.
                    const QString title = QStringLiteral("Group %1").arg(action->text().section(u' ', 1, 1));
                    // The search is by caption, since the button that stands for a group has no
                    // action known to the test. Word 1 of \"Command 2 3\" is \"2\", so its opener
                    // is called \"Group 2\".
                    for (auto* const opener : m_ribbon->findChildren<RibbonButton*>()) {
                        if (opener->text() == title)
                            QTest::mouseClick(opener, Qt::LeftButton);
                    }
                }
                QVERIFY(button->isVisible());
                const QWidget* const window = button->window();
                // Visible alone isn't enough: the whole button has to lie inside its window, be
                // that the main window or the opened group, and not be cut off at the edge.
                QVERIFY(window->rect().contains(QRect(button->mapTo(window, QPoint()), button->size())));
                QTest::mouseClick(button, Qt::LeftButton);
                QCOMPARE(chosen.size(), 1);
            }
        }
    }

    void captionThatGrowsGetsItsRoom()
    {
        const int before = buttonOf(m_copy)->width();
        m_copy->setText(QStringLiteral("Copyrightable Passages"));
        QCoreApplication::processEvents();
        QCOMPARE_GT(buttonOf(m_copy)->width(), before + 10);
        // At least as wide as the new caption asks for and no wider, so neither squeezed nor
        // stretched.
        QCOMPARE(buttonOf(m_copy)->width(), buttonOf(m_copy)->sizeHint().width());
    }

    void contextTabShowsOnlyWhenAsked()
    {
        RibbonPage* const edit = m_ribbon->addContextTab(QStringLiteral("Edit"), Qt::red);
        edit->addGroup(QStringLiteral("Edit"))->addButton(m_copy);
        auto* const tabs = m_ribbon->findChild<QTabBar*>();
        // Showing the context tab goes to it at once, as the user has just come to what it is for.
        // Hiding it has to lead back to the tab that was in front before.
        const int before = tabs->currentIndex();
        QVERIFY(!edit->isVisible());
        QCOMPARE(tabs->count(), 2); // nobody hears of the other
        m_ribbon->showContextTab(edit, true);
        QVERIFY(edit->isVisible());
        QVERIFY(tabs->tabIcon(0).isNull() && !tabs->tabIcon(2).isNull());
        m_ribbon->showContextTab(edit, false);
        QVERIFY(!edit->isVisible());
        QCOMPARE(tabs->currentIndex(), before);
    }

    void contextTabOfWhatAWindowLeadsBackToWaitsForTheWriter()
    {
        RibbonPage* const edit = m_ribbon->addContextTab(QStringLiteral("Edit"), Qt::red);
        auto* const tabs = m_ribbon->findChild<QTabBar*>();
        QLineEdit note(m_window.get());
        note.show();
        tabs->setCurrentIndex(1);
        // Called before the context tab is shown, it keeps the present tab in front: the new one
        // appears as the third, but is only opened when the user types in the window.
        m_ribbon->keepTab();
        QKeyEvent question(QEvent::KeyPress, Qt::Key_F24, Qt::NoModifier); // to a page, by the program
        // A key that the program itself sends isn't typing, so the tab has to stay.
        QCoreApplication::sendEvent(&note, &question);
        m_ribbon->showContextTab(edit, true);
        QCOMPARE(tabs->count(), 3);
        QCOMPARE(tabs->currentIndex(), 1);

        tabs->setCurrentIndex(0);
        QDialog dialog(m_window.get());
        QLineEdit answer(&dialog);
        dialog.open();
        // Typed in a dialog, which isn't the text that the tab belongs to, so this doesn't open it
        // either.
        QTest::keyClick(&answer, Qt::Key_A);
        QCOMPARE(tabs->currentIndex(), 0);
        dialog.close();

        QTest::keyClick(&note, Qt::Key_A);
        QCOMPARE(tabs->currentIndex(), 2);
        // The user went to tab 0 after keepTab was called at tab 1, and the later choice counts.
        m_ribbon->showContextTab(edit, false);
        QCOMPARE(tabs->currentIndex(), 0); // where he was last
    }

    void contextTabDoesntComeUnderTheHandThatHasCalledIt()
    {
        RibbonPage* const edit = m_ribbon->addContextTab(QStringLiteral("Edit"), Qt::red);
        auto* const tabs = m_ribbon->findChild<QTabBar*>();
        QLineEdit note(m_window.get());
        note.show();
        const auto* const page = m_ribbon->findChild<QStackedWidget*>();
        // With the mouse over the page, buttons that changed there would get a click meant for
        // others. The tab therefore appears without coming to the front, and the first key typed
        // in the window opens it.
        QTest::mouseMove(m_window->windowHandle(), page->mapTo(m_window.get(), page->rect().center()));
        QTRY_VERIFY(page->underMouse());
        m_ribbon->showContextTab(edit, true);
        QCOMPARE(tabs->currentIndex(), 0);
        QTest::keyClick(&note, Qt::Key_A);
        QCOMPARE(tabs->currentIndex(), 2);
    }

    void contextTabLeavesTheFirstTabsWhereTheyAre_data()
    {
        QTest::addColumn<QString>("title");
        QTest::newRow("short") << "Edit";
        QTest::newRow("long") << "Bookmarks and Highlights";
    }

    void contextTabLeavesTheFirstTabsWhereTheyAre()
    {
        QFETCH(QString, title);
        for (const char* const other : {"Library", "Bibles", "Dictionaries", "Search", "Annotations"})
            m_ribbon->addTab(QString(other));
        // Two tabs from init and five from here have the indices 0 to 6, so the context tab gets
        // 7. In 600 pixels it has to fit in at the end without moving the second tab, however long
        // its title is.
        RibbonPage* const context = m_ribbon->addContextTab(title, Qt::red);
        auto* const tabs = m_ribbon->findChild<QTabBar*>();
        m_window->resize(600, 300);
        QCoreApplication::processEvents();
        const QRect before = tabs->tabRect(1);
        m_ribbon->showContextTab(context, true);
        QCoreApplication::processEvents();
        QCOMPARE(tabs->tabRect(1), before);
        QCOMPARE_LE(tabs->tabRect(7).right(), tabs->width());
    }

    void tabsStayInReachWhereTheyDontFit()
    {
        for (const QString& title :
             {QStringLiteral("Bibles"), QStringLiteral("Dictionaries"), QStringLiteral("Search")})
            m_ribbon->addTab(title);
        m_ribbon->addContextTab(QStringLiteral("Edit"), Qt::red);
        auto* const tabs = m_ribbon->findChild<QTabBar*>();
        m_window->resize(250, 300);
        // Makes sure that the five tabs really are too wide for the window, or the checks below
        // would prove nothing.
        QTRY_COMPARE_GT(tabs->tabRect(4).right(), tabs->width());
        tabs->setCurrentIndex(1);
        // The first tab begins at the edge or left of it, so no gap is left there. For the last
        // one the bar has to scroll until its right end is in sight.
        QCOMPARE_LE(tabs->tabRect(0).left(), 0);
        tabs->setCurrentIndex(4);
        QCOMPARE_LE(tabs->tabRect(4).right(), tabs->width());
    }

private:
    // Searches all the ribbon's descendants, so it also finds buttons that are hidden. Where an
    // action has more than one button, the first found is returned; without any, the result is
    // null, and the callers use it unchecked, so the action has to be in the ribbon.
    RibbonButton* buttonOf(const QAction* action) const
    {
        for (auto* const button : m_ribbon->findChildren<RibbonButton*>()) {
            if (button->action() == action)
                return button;
        }
        return nullptr;
    }

    // Owns what the pointers below refer to; it lives until the next init replaces it.
    std::unique_ptr<QMainWindow> m_window;
    Ribbon* m_ribbon = nullptr;
    RibbonPage* m_home = nullptr;
    QAction* m_copy = nullptr;
    // By group, then by place in the group.
    QAction* m_actions[5][4] = {};
};

QTEST_MAIN(RibbonTest)
#include "RibbonTest.moc"
