/*
 * Clicks on small windows that a DoubleClicks object watches, and checks which clicks take effect:
 * those on something that has just appeared, repeated ones, and those after a pause. Clicks sent
 * to windowHandle() reach whatever widget lies at that point by then, as real ones do. The tests
 * wait in real time, so their pauses matter. In each, the DoubleClicks object is made after the
 * widget it is given, and so goes first.
 */
#include "kit/DoubleClicks.h"
#include "kit/TaskDialog.h"

#include <QCheckBox>
#include <QMenu>
#include <QPushButton>
#include <QSignalSpy>
#include <QTabBar>
#include <QTest>

using namespace lm;

class DoubleClicksTest : public QObject
{
    Q_OBJECT

private slots:
    void secondHalfIsLostOnWhatAppears()
    {
        QWidget window;
        window.resize(200, 200);
        // Without a layout both buttons lie in the window's upper left corner. The one made later
        // is on top once it is shown, so a click at (9, 9) then hits it instead of the first.
        QPushButton open(&window);
        QPushButton remove(&window);
        remove.hide();
        connect(&open, &QPushButton::clicked, &remove, &QWidget::show);
        const QSignalSpy removed(&remove, &QPushButton::clicked);
        window.show();
        open.setFocus();
        const DoubleClicks clicks(&window);

        doubleClick(window);
        QVERIFY(remove.isVisible());
        QCOMPARE(removed.size(), 0);
        // The lost half must not move the keyboard either, which is why the test gave it to this
        // button at the start.
        QCOMPARE(window.focusWidget(), &open);
        doubleClick(window);
        // Nothing new appears this time, so both halves count: 0 + 2.
        QCOMPARE(removed.size(), 2);
    }

    /// As on a slow computer: the second click was made while there was nothing to see yet.
    void whoClicksAgainHitsNothingThatHasJustAppeared()
    {
        QWidget window;
        window.resize(200, 200);
        QPushButton open(&window);
        QPushButton recolour(&window);
        recolour.hide();
        connect(&open, &QPushButton::clicked, &recolour, &QWidget::show);
        const QSignalSpy recoloured(&recolour, &QPushButton::clicked);
        window.show();
        QVERIFY(QTest::qWaitForWindowExposed(&window));
        const DoubleClicks clicks(&window);
        const auto click = [&] { QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, QPoint(9, 9)); };

        click();
        // Being visible is not enough: the button must also have a region in which it can be seen,
        // or the next click might not be meant for it.
        QTRY_VERIFY(recolour.isVisible() && !recolour.visibleRegion().isEmpty());
        QTest::qWait(50);
        click();
        // Two clicks in quick succession, so that the first lost one doesn't open the way for the
        // next.
        click();
        QCOMPARE(recoloured.size(), 0);
        QTest::qWait(aWhile);
        click();
        // After 650 ms of rest the same click counts, and is the first that does.
        QCOMPARE(recoloured.size(), 1);
    }

    /// A slow hand clicks a file three times, and the question lies where the file was.
    void aQuestionTakesNoClickThatWasMeantForWhatLayThere()
    {
        QPushButton file;
        file.resize(200, 200);
        file.show();
        QVERIFY(QTest::qWaitForWindowExposed(&file));
        const DoubleClicks clicks(&file);
        TaskDialog question(nullptr);
        question.addTaskButton("Restore", TaskDialog::Accepted, false);
        const QList<QPushButton*> buttons = question.findChildren<QPushButton*>();
        const QPushButton* const restore = *std::ranges::find(buttons, "Restore", &QPushButton::text);
        // Kept in screen coordinates, since the file is hidden later and the question is another
        // window.
        const QPoint place = file.mapToGlobal(file.rect().center());
        const auto click = [place](const QWidget& on) {
            QTest::mouseClick(on.window()->windowHandle(), Qt::LeftButton, {}, on.window()->mapFromGlobal(place));
        };

        click(file);
        question.show();
        QVERIFY(QTest::qWaitForWindowExposed(&question));
        // Shifts the dialog by the distance between its button and the place. With the button's
        // centre at (300, 400) and the place at (500, 250), it moves by (200, -150).
        question.move(question.pos() + place - restore->mapToGlobal(restore->rect().center()));
        file.hide();
        QTest::qWait(600);
        click(*restore);
        // Still open 600 ms after the file went: the click on the button was lost.
        QVERIFY(question.isVisible());
        QTest::qWait(600);
        click(*restore);
        // The same click after another 600 ms is accepted, and the button closes the dialog.
        QVERIFY(!question.isVisible());
    }

    /// Slower than the system takes for a double click.
    void aSlowHandClosesOneTab()
    {
        QTabBar tabs;
        tabs.setTabsClosable(true);
        // Tabs of equal text that don't stretch are equally wide. When the first one is removed,
        // the close button of the next comes to the same place, where a further click would close
        // it too.
        tabs.setExpanding(false);
        for (int tab = 0; tab < 3; ++tab)
            tabs.addTab(QStringLiteral("Psalm 1"));
        connect(&tabs, &QTabBar::tabCloseRequested, &tabs, &QTabBar::removeTab);
        tabs.show();
        QVERIFY(QTest::qWaitForWindowExposed(&tabs));
        const DoubleClicks clicks(&tabs);
        const QPoint place = tabs.tabButton(0, QTabBar::RightSide)->geometry().center();
        // Each pair is a pause and the number of tabs left after the click that follows. From 3
        // tabs the first click leaves 2, the one after 450 ms changes nothing, and the one after
        // 650 ms leaves 1.
        for (const auto& [pause, left] : {std::pair(0, 2), {slowPause, 2}, {aWhile, 1}}) {
            QTest::qWait(pause);
            QTest::mouseClick(tabs.windowHandle(), Qt::LeftButton, {}, place);
            QCOMPARE(tabs.count(), left);
        }
    }

    /// The hand slips a little while the button is down, and the menu lies under the pointer.
    void aMenuDoesntTakeTheEndOfTheClickThatOpenedIt()
    {
        QMenu menu;
        const QAction* const remove = menu.addAction(QStringLiteral("Delete"));
        const QSignalSpy removed(remove, &QAction::triggered);
        const DoubleClicks clicks(&menu);
        // popup() returns at once, where exec() would hold the test until the menu closes.
        menu.popup({50, 50});
        QVERIFY(QTest::qWaitForWindowExposed(&menu));
        const QPoint place = menu.actionGeometry(menu.actions().front()).center();
        // The pointer comes to the entry and slips 20 pixels along it with the right button held,
        // so the menu has the entry under the pointer when the button is released.
        for (const QPoint& way : {QPoint(0, 0), QPoint(20, 0)}) {
            QMouseEvent slip(QEvent::MouseMove, place + way, menu.mapToGlobal(place + way), Qt::NoButton,
                             Qt::RightButton, {});
            QApplication::sendEvent(&menu, &slip);
        }
        QTest::mouseRelease(&menu, Qt::RightButton, {}, place);
        QCOMPARE(removed.size(), 0);
        // Press and release both go to the menu now, so the click is one of its own and triggers
        // the entry.
        QTest::mouseClick(&menu, Qt::RightButton, {}, place);
        QCOMPARE(removed.size(), 1);
    }

    /// He writes a note, goes to the next window by Ctrl+Tab, and clicks into the note that is there now.
    void clicksIntoWhatAKeyHasBroughtCount()
    {
        QWidget window;
        window.resize(200, 200);
        QPushButton here(&window);
        QPushButton next(&window);
        next.hide();
        const QSignalSpy clicked(&next, &QPushButton::clicked);
        window.show();
        QVERIFY(QTest::qWaitForWindowExposed(&window));
        const DoubleClicks clicks(&window);
        const auto click = [&] { QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, QPoint(9, 9)); };

        click();
        // The key is what differs from whoClicksAgainHitsNothingThatHasJustAppeared(): there a
        // click 50 ms after the button came into sight is lost, here it has to count.
        QTest::keyClick(window.windowHandle(), Qt::Key_Tab, Qt::ControlModifier);
        next.show();
        QTRY_VERIFY(!next.visibleRegion().isEmpty());
        QTest::qWait(50);
        click();
        QCOMPARE(clicked.size(), 1);
    }

    void switchesStayOn_data()
    {
        QTest::addColumn<QAbstractButton*>("pane");
        QTest::newRow("button") << static_cast<QAbstractButton*>(new QPushButton);
        QTest::newRow("box") << static_cast<QAbstractButton*>(new QCheckBox("Pane"));
    }
    void switchesStayOn()
    {
        QFETCH(QAbstractButton*, pane);
        // The rows are made with new in switchesStayOn_data(), and each run takes over its own one
        // here.
        const std::unique_ptr<QAbstractButton> owner(pane);
        pane->setCheckable(true);
        pane->show();
        const DoubleClicks clicks(pane);
        doubleClick(*pane);
        // Had both halves counted, the second would have switched it off again.
        QVERIFY(pane->isChecked());
        QTest::qWait(slowPause);
        QTest::mouseClick(pane->windowHandle(), Qt::LeftButton, {}, QPoint(9, 9));
        // A click after 450 ms still belongs to the ones before, so the state stays on.
        QVERIFY(pane->isChecked());
        QTest::qWait(aWhile);
        doubleClick(*pane);
        // After 650 ms a double click is a new one and switches once, from on to off.
        QVERIFY(!pane->isChecked());
    }

    /// The program was busy, and gets at once what a calm hand did.
    void clicksThatHadToWaitCountEach()
    {
        QPushButton pane;
        pane.setCheckable(true);
        pane.show();
        QVERIFY(QTest::qWaitForWindowExposed(&pane));
        const DoubleClicks clicks(&pane);
        const QPoint place(9, 9);
        // The stamps are 800 ms apart although the events are sent without a pause. The time of
        // the click has to decide, not that of its arrival.
        for (const quint64 time : {10'000, 10'800}) {
            for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
                const bool isDown = type == QEvent::MouseButtonPress;
                QMouseEvent hand(type, place, pane.mapToGlobal(place), Qt::LeftButton,
                                 isDown ? Qt::LeftButton : Qt::NoButton, {});
                hand.setTimestamp(time);
                QApplication::sendEvent(pane.windowHandle(), &hand);
            }
        }
        // Both clicks counted: on, and off again.
        QVERIFY(!pane.isChecked());
    }

    void stepsAreTakenOneByOne()
    {
        QPushButton next;
        // A double click on a plain button counts twice, as the first test shows; with this
        // property it counts once.
        next.setProperty(DoubleClicks::isOneClick, true);
        next.show();
        const QSignalSpy steps(&next, &QPushButton::clicked);
        const DoubleClicks clicks(&next);
        doubleClick(next);
        QCOMPARE(steps.size(), 1);
    }

    void menusStayOpen()
    {
        QPushButton file;
        QMenu menu;
        menu.addAction("Open");
        // The menu opens on the press, so the rest of the double click comes while it is already
        // there. The menu is also the context of the connection, which ends with it.
        connect(&file, &QPushButton::pressed, &menu, [&] { menu.popup(file.mapToGlobal(QPoint(0, file.height()))); });
        file.show();
        const DoubleClicks clicks(&file);
        doubleClick(file);
        QVERIFY(menu.isVisible());
        QTest::mouseClick(file.windowHandle(), Qt::LeftButton, {}, QPoint(9, 9));
        // A single click beside the menu still closes it, even right after the double click.
        QVERIFY(!menu.isVisible());
    }

private:
    // The two pauses lie on either side of the limit that the tests expect: after 450 ms a
    // repeated click is still lost, after 650 ms it counts.
    static constexpr int slowPause = 450; // in milliseconds
    static constexpr int aWhile = 650;

    /// As the system tells it.
    static void doubleClick(QWidget& window)
    {
        // A failure here is recorded but leaves only this helper; the calling test goes on.
        QVERIFY(QTest::qWaitForWindowExposed(&window));
        // Goes to the point (9, 9), so what is to be hit must lie there.
        QTest::mouseDClick(window.windowHandle(), Qt::LeftButton, {}, QPoint(9, 9));
    }
};

// Makes the application object and runs the private slots as tests. A class with Q_OBJECT in a
// .cpp file needs the generated .moc included below it.
QTEST_MAIN(DoubleClicksTest)
#include "DoubleClicksTest.moc"
