/*
 * Exercises the widgets around the text: task panel, report table, tree, check list, status bar,
 * animation and icons, and the search by typed letters that lists share. Each test builds its own
 * widgets, sends them real key, mouse or timer events and compares what the user would then see.
 * Typed letters form one word until a pause, so tests wait longer than the keyboard interval
 * wherever a new word should begin. Tables that use remember() under the same name pass their
 * state on to the next one.
 */
#include "base/Resources.h"
#include "kit/CheckListBox.h"
#include "kit/Icons.h"
#include "kit/MenuSearch.h"
#include "kit/ReportTable.h"
#include "kit/RibbonButton.h"
#include "kit/StatusBar.h"
#include "kit/TaskPanel.h"
#include "kit/Theme.h"
#include "kit/Tree.h"
#include "kit/WndAnimate.h"

#include <QHeaderView>
#include <QLabel>
#include <QMenu>
#include <QProgressBar>
#include <QPushButton>
#include <QScrollBar>
#include <QSignalSpy>
#include <QStyleHints>
#include <QTest>
#include <QThread>
#include <QToolButton>
#include <QVBoxLayout>

using namespace lm;

class PanesTest : public QObject
{
    Q_OBJECT

private slots:
    void panelShowsAGroupForEachMenu()
    {
        QMenu menu;
        menu.addAction(QStringLiteral("Not in a group"));
        QMenu* const tasks = menu.addMenu(QStringLiteral("&View Tasks"));
        QAction* const print = tasks->addAction(QStringLiteral("&Print...\tCtrl+P"));
        tasks->addSeparator();
        tasks->addMenu(QStringLiteral("More"))->addAction(QStringLiteral("Inner"));
        menu.addMenu(QStringLiteral("Search Tasks"))->addAction(QStringLiteral("Find"));

        CLMTaskPanel panel;
        // The second load must replace the first. findChildren() also sees widgets that merely
        // wait for deletion, so the old ones have to be gone when LoadFromMenu() returns.
        for (int time = 0; time < 2; ++time) {
            panel.LoadFromMenu(menu);
            QStringList shown;
            for (const auto* const title : panel.findChildren<QToolButton*>())
                shown += title->text();
            for (const auto* const link : panel.findChildren<RibbonButton*>())
                shown += link->text();
            // Titles are collected before links, hence this order. The action outside a submenu
            // and the separator yield nothing, and the inner menu gives only its entry, without
            // its own name.
            QCOMPARE(shown.join(u'|'), QStringLiteral("View Tasks|Search Tasks|Print...|Inner|Find"));
        }
        // The link follows its action after loading too. The first button found is Print, the one
        // disabled here.
        print->setEnabled(false);
        QVERIFY(!panel.findChild<RibbonButton*>()->isEnabled());
    }

    /// Also when they are made anew, as with each window that the reader goes to.
    void keysGoFromTaskToTask()
    {
        QMenu menu;
        QMenu* const tasks = menu.addMenu("Tasks");
        const std::vector<QAction*> actions{tasks->addAction("Copy"), tasks->addAction("Print")};
        QWidget window;
        QVBoxLayout layout(&window);
        // These have no parent yet; addWidget() puts them into the window, which then deletes
        // them.
        auto* const before = new QPushButton;
        auto* const panel = new CLMTaskPanel;
        auto* const behind = new QPushButton;
        for (QWidget* const part : std::initializer_list<QWidget*>{before, panel, behind})
            layout.addWidget(part);
        panel->LoadFromMenu(menu);
        window.show();
        window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        for (int time = 0; time < 2; ++time) {
            before->setFocus();
            QStringList passed;
            // Five steps at most, so a Tab order that never reaches the last button ends in a
            // failed comparison and not in an endless loop.
            for (QWidget* focus = nullptr; focus != behind && passed.size() < 5;) {
                QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
                focus = QApplication::focusWidget();
                // The cast holds only while every Tab stop in this window is a button. The last
                // one has no text, which gives the empty string at the end.
                passed += static_cast<QAbstractButton*>(focus)->text();
            }
            QCOMPARE(passed, QStringList({"Tasks", "Copy", "Print", ""}));
            panel->LoadFromMenu(menu);
            QCoreApplication::processEvents(); // layouts show them later
        }
    }

    void aTableOfOneRowIsEnteredByKeys()
    {
        ReportTable table({QStringLiteral("Book")});
        table.addRow({QStringLiteral("Genesis")}, 7);
        table.show();
        table.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&table));
        table.setFocus(Qt::TabFocusReason);
        // This is the value given to addRow() beside the texts. Focus alone must have made the row
        // current, as no arrow key was pressed.
        QCOMPARE(table.currentData(), QVariant(7));
    }

    void lettersFindRowsOfATableByWhateverColumnHasThem()
    {
        ReportTable table({QStringLiteral("Book"), QStringLiteral("Name")});
        table.show();
        QFocusEvent byKeys(QEvent::FocusIn, Qt::TabFocusReason);
        QApplication::sendEvent(&table, &byKeys); // still empty
        for (const char* const name : {"Rest", "Vine jn", "Vine ps", "Vine rom", "Grace"})
            table.addRow({"Vulgate", name}, name);
        QApplication::sendEvent(&table, &byKeys);
        QCOMPARE(table.currentData(), "Rest");
        QTest::keyClick(&table, Qt::Key_End);
        QCOMPARE(table.currentData(), "Grace");
        // The first column is the same in every row, so only the second can tell them apart, and
        // the blank belongs to the word.
        QTest::keyClicks(&table, "vine r");
        QCOMPARE(table.currentData(), "Vine rom");
        // After the pause "ps" is a word of its own, and it is found inside a name, not just at
        // its start.
        QTest::qWait(QApplication::keyboardInputInterval() + 1);
        QTest::keyClicks(&table, "ps");
        QCOMPARE(table.currentData(), "Vine ps");
        // Typed without a pause, this makes "psx", which no row has.
        QTest::keyClicks(&table, "x"); // Enter opens nothing that wasn't meant
        QVERIFY(table.currentData().isNull());
        // Gives the table a current row again, so that the next check shows "zz" taking it away.
        table.setCurrentIndex(table.model()->index(0, 0));
        QTest::qWait(QApplication::keyboardInputInterval() + 1);
        QTest::keyClicks(&table, "zz");
        QVERIFY(table.currentData().isNull());
        QTest::qWait(QApplication::keyboardInputInterval() + 1);
        QTest::keyClicks(&table, "vine r");
        QCOMPARE(table.currentData(), "Vine rom");

        for (const char* const name : {"Desk", "Desk B"})
            table.addRow({"Vulgate", name}, name);
        QTest::qWait(QApplication::keyboardInputInterval() + 1);
        QTest::keyClicks(&table, "desk b");
        // "desk" fits both new names, but the one that is exactly that must win. The first round
        // starts from "Desk B", the second from "Desk" itself.
        for (int time = 0; time < 2; ++time) { // wherever he was
            QTest::qWait(QApplication::keyboardInputInterval() + 1);
            QTest::keyClicks(&table, "desk");
            QCOMPARE(table.currentData(), "Desk");
        }

        ReportTable history({QStringLiteral("Address")});
        // Now focus goes to the last row, and of several matches the lowest wins: "john" finds
        // 15:5 before 3:16 and 10:11.
        history.setNewestLast();
        for (const char* const name : {"Acts 10", "John 10:11", "John 3:16", "John 15:5", "Psalm 80:8"})
            history.addRow({name}, name);
        history.show();
        QApplication::sendEvent(&history, &byKeys);
        QCOMPARE(history.currentData(), "Psalm 80:8");
        QTest::keyClicks(&history, "john");
        QCOMPARE(history.currentData(), "John 15:5");
        // Follows without a pause and narrows the word to "john 3".
        QTest::keyClicks(&history, " 3");
        QCOMPARE(history.currentData(), "John 3:16");
        QTest::qWait(QApplication::keyboardInputInterval() + 1);
        // "Acts 10" has this too, but it stands higher up.
        QTest::keyClicks(&history, "10");
        QCOMPARE(history.currentData(), "John 10:11");
    }

    /// It would stay marked until the mouse has passed over the list.
    void whatScrollsBeforeItIsSeenIsNotBelowTheMouse()
    {
        Tree tree;
        tree.resize(200, 200);
        for (int i = 0; i < 50; ++i)
            tree.addItem(nullptr, QString::number(i), TreeIcon::section);
        const QSignalSpy passed(&tree, &QAbstractItemView::entered);
        // The pointer rests over the middle of the list, so scrolling brings other rows beneath
        // it.
        QCursor::setPos(tree.mapToGlobal(QPoint(100, 100)));
        tree.scrollToItem(tree.topLevelItem(40));
        // Makes sure that the list did scroll; otherwise the missing signal would prove nothing.
        QVERIFY(tree.verticalScrollBar()->value() > 0);
        QCOMPARE(passed.count(), 0);
    }

    void aTreeTellsWhatTheReaderChose()
    {
        struct : Tree {
            using Tree::startDrag;
            // Lets every item be dragged, while the using-declaration makes startDrag() callable
            // from the test.
            bool canMove(const QTreeWidgetItem*) const override { return true; }
        } tree;
        QTreeWidgetItem* const one = tree.addItem(nullptr, "one", TreeIcon::section);
        QTreeWidgetItem* const two = tree.addItem(nullptr, "two", TreeIcon::section);
        QStringList chosen;
        connect(&tree, &Tree::itemChosen, [&](const QTreeWidgetItem* item) { chosen += item->text(0); });
        tree.show();
        tree.setCurrentItem(one); // only marks it
        // The second click hits an item that is already current and must be told all the same.
        for (int time = 0; time < 2; ++time)
            QTest::mouseClick(tree.viewport(), Qt::LeftButton, {}, tree.visualItemRect(one).center());
        QTest::keyClick(&tree, Qt::Key_Down);
        QTest::keyClick(&tree, Qt::Key_Return);
        // Two clicks give "one" twice; Down tells "two" and Return tells it again. Marking by
        // setCurrentItem() adds nothing.
        QCOMPARE(chosen, QStringList({"one", "one", "two", "two"}));

        // A menu acts on what is marked, and what is marked is what one sees.
        QTest::mousePress(tree.windowHandle(), Qt::RightButton, {},
                          tree.viewport()->mapTo(&tree, tree.visualItemRect(one).center()));
        QCOMPARE(tree.currentItem(), one);
        QCOMPARE(chosen.mid(4), QStringList("one"));
        QTest::mouseRelease(tree.windowHandle(), Qt::RightButton, {}, {1, 1});
        QTest::keyClick(&tree, Qt::Key_Down);
        QCOMPARE(chosen.mid(5), QStringList("two"));
        // Back to the first four entries, so that mid(4) again shows only what follows.
        chosen = chosen.mid(0, 4);

        // The mark follows a hand that slides.
        const auto placeOf = [&](QTreeWidgetItem* item) {
            return tree.viewport()->mapTo(&tree, tree.visualItemRect(item).center());
        };
        QTest::mousePress(tree.windowHandle(), Qt::LeftButton, {}, placeOf(two));
        QTest::mouseMove(tree.windowHandle(), placeOf(one));
        QTest::mouseRelease(tree.windowHandle(), Qt::LeftButton, {}, placeOf(one));
        QCOMPARE(tree.currentItem(), one);
        // Only the item under the released button is told, not the one where the press began.
        QCOMPARE(chosen.mid(4), QStringList("one"));
        chosen.removeLast();

        tree.setCurrentItem(one); // as the mouse does before it drags
        // startDrag() returns only when the drag has ended, so the key that cancels it is queued
        // beforehand.
        QTimer::singleShot(0, &tree, [&] { QTest::keyClick(&tree, Qt::Key_Escape); });
        tree.startDrag(Qt::MoveAction);
        // A cancelled drag still tells the marked item.
        QCOMPARE(chosen.mid(4), QStringList("one"));
    }

    void cleansMenuTexts_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("clean");
        QTest::newRow("key and shortcut") << "&Print...\tCtrl+P"
                                          << "Print...";
        // A tab normally starts the shortcut, which is cut off. At the very start it stays, as
        // nothing would be left, and only the key mark goes.
        QTest::newRow("tab at the start") << "\tCtrl+&P"
                                          << "\tCtrl+P";
        QTest::newRow("a real one") << "Copy && Paste"
                                    << "Copy & Paste";
    }

    void cleansMenuTexts()
    {
        QFETCH(QString, text);
        QFETCH(QString, clean);
        QCOMPARE(CleanMenuText(text), clean);
    }

    void statusBarFollowsOtherThreads()
    {
        CLMStatusBar bar;
        ILMStatusBar& status = bar;
        // The worker uses only the Post calls. It ends before events are processed here, so the
        // bar must still be unchanged after wait().
        const std::unique_ptr<QThread> worker(QThread::create([&] {
            status.PostShowProgress();
            status.PostSetProgress(42.9F);
            status.PostSetText("Genesis");
            status.PostSetText("Exodus \xC3\xA9");
        }));
        worker->start();
        worker->wait();
        QVERIFY(bar.findChild<QProgressBar*>()->isHidden());
        QCoreApplication::processEvents();
        // The fraction is cut off, not rounded: 42.9 shows as 42.
        QCOMPARE(bar.findChild<QProgressBar*>()->value(), 42);
        // Of two posted texts the later one stays, and its bytes are read as UTF-8.
        QCOMPARE(bar.findChild<QLabel*>()->text(), QStringLiteral("Exodus é"));
        // The results tell whether anything changed: progress is already shown by the posted call,
        // so showing it again gives false and hiding it true.
        QVERIFY(!status.ShowProgress());
        QVERIFY(status.HideProgress());
        QVERIFY(!status.HideAnimation());
        QVERIFY(status.ShowAnimation());
        QVERIFY(!status.ShowAnimation());
        QVERIFY(status.HideAnimation());
    }

    void animationTurnsInItsRange()
    {
        CLMXWndAnimate animation;
        QVERIFY(!animation.LoadFrames(QStringLiteral("no such drawing")));
        QVERIFY(!animation.Play());
        QVERIFY(animation.LoadFrames(QStringLiteral("busy")));
        // With an hour between ticks its own timer stays out of the way, and each step comes from
        // an event sent below.
        animation.SetInterval(3600000);
        // -1 as the end means the last frame. After 7 it goes back to 5, the start of the range,
        // and not to 0.
        animation.Play(5, -1);
        QList<int> frames{animation.currentFrame()};
        while (frames.size() < 5) {
            QTimerEvent tick(0);
            QCoreApplication::sendEvent(&animation, &tick);
            frames += animation.currentFrame();
        }
        QCOMPARE(frames, (QList<int>{5, 6, 7, 5, 6}));
        animation.Stop(true);
        QCOMPARE(animation.currentFrame(), -1);
    }

    void aClickAnywhereInARowChecksIt()
    {
        CLMCheckListBox list;
        QListWidgetItem* const item = list.addCheckItem("King James Version");
        list.show();
        const QRect row = list.visualItemRect(item);
        const QPoint title(row.center());
        // Eight pixels from the left edge lies the check box itself. If both the box and the row
        // reacted to one click there, the state would end where it began.
        const QPoint box(row.left() + 8, title.y());
        for (const QPoint& place : {title, box, title, box}) {
            const Qt::CheckState before = item->checkState();
            QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, place);
            QVERIFY(item->checkState() != before);
        }
    }

    void lettersTypedAfterAClickLeadToNamesOnly()
    {
        lm::ListSearch search;
        Tree tree;
        tree.installEventFilter(&search);
        for (const char* name : {"Amos", "Isaiah", "Titus"})
            tree.addItem(nullptr, name, TreeIcon::section);
        tree.show();
        QSignalSpy inVain(&tree, &Tree::typedInVain);
        // The first text finds nothing although Titus also begins with t: Amos stays current and
        // typedInVain is sent. A missing letter ("isaih") or a repeated one ("tttt") still leads
        // to a name.
        for (const auto& [typed, found, isTold] : {std::tuple("The Lord", "Amos", true),
                                                   {"isaih", "Isaiah", false},
                                                   {"tit", "Titus", false},
                                                   {"tttt", "Titus", false}}) {
            QTest::mouseClick(tree.viewport(), Qt::LeftButton, {}, tree.visualItemRect(tree.topLevelItem(0)).center());
            QTest::keyClick(&tree, Qt::Key_Left); // another word begins
            QTest::mouseClick(tree.viewport(), Qt::LeftButton, {}, tree.visualItemRect(tree.topLevelItem(0)).center());
            QTest::keyClicks(&tree, typed);
            QCOMPARE(tree.currentItem()->text(0), found);
            QCOMPARE(!inVain.empty(), isTold);
            inVain.clear();
        }
    }

    void aBlankWithinATypedNameChecksNothing()
    {
        CLMCheckListBox list;
        for (const char* const name : {"King James Version", "King of Kings", "World English Bible"})
            list.addCheckItem(name);
        lm::ListSearch search;
        list.installEventFilter(&search);
        list.setCurrentRow(2);
        // Both King names have a blank here, so it must count as part of the word. Row 0 left
        // unchecked, below, shows that it did.
        QTest::keyClicks(&list, "king o");
        QCOMPARE(list.currentRow(), 1);
        QTest::keyClick(&list, Qt::Key_Space); // no name has one there
        QCOMPARE(list.item(1)->checkState(), Qt::Checked);
        QCOMPARE(list.item(0)->checkState(), Qt::Unchecked);
        QTest::keyClicks(&list, "king ");
        QTRY_COMPARE(list.currentItem()->checkState(), Qt::Checked); // unless letters follow

        list.addCheckItem("GNT - Greek New Testament");
        QTest::qWait(QApplication::keyboardInputInterval() + 1);
        // After "GNT" the name goes on with a dash, so the blank isn't held back as part of a name
        // and checks the row at once, without a wait.
        QTest::keyClicks(&list, "gnt ");
        QCOMPARE(list.item(3)->checkState(), Qt::Checked); // nobody types the dash
    }

    void anyWordFindsANameInAList()
    {
        QListWidget list;
        list.addItems({"Ruth", "The Sermon on the Mount\n2 of 7 answered", "Seven Letters"});
        lm::ListSearch search;
        list.installEventFilter(&search);
        list.setCurrentRow(0);
        // The word stands in the middle of its name, behind an article.
        QTest::keyClicks(&list, "sermon");
        QCOMPARE(list.currentRow(), 1);
        QTest::keyClick(&list, Qt::Key_Home);
        QTest::qWait(2);
        // A word of row 1 begins with these letters too, and that row comes first in the list.
        QTest::keyClicks(&list, "se");
        QCOMPARE(list.currentRow(), 2); // a name that begins so goes first
    }

    void namesAreFoundByTheLettersOfOnesKeyboard()
    {
        QListWidget list;
        list.addItems({"Usage", "L’œuvre 1", "L’œuvre 2"});
        lm::ListSearch search;
        list.installEventFilter(&search);
        // The names have a typographic apostrophe, the keyboard a straight one; both must count as
        // the same.
        QTest::keyClicks(&list, "l'");
        // The modifier is part of how this letter is typed and must not make it a shortcut. The
        // final digit alone tells the two names apart.
        QTest::sendKeyEvent(QTest::Click, &list, Qt::Key_O, "œ", Qt::GroupSwitchModifier);
        QTest::keyClicks(&list, "uvre 2");
        QCOMPARE(list.currentRow(), 2);
    }

    void lettersBelongTogetherByTheTimeOfTheirKeys()
    {
        QListWidget list;
        list.addItems({"Genesis", "Job", "Judges", "John", "Obadiah"});
        lm::ListSearch search;
        list.installEventFilter(&search);
        const auto type = [&list](char letter, int time) {
            // Key codes follow the alphabet: 'j' is 9 letters after 'a', which gives Key_J.
            QKeyEvent key(QEvent::KeyPress, letter - 'a' + Qt::Key_A, {}, QString(QLatin1Char(letter)));
            key.setTimestamp(quint64(time));
            QCoreApplication::sendEvent(&list, &key);
        };
        type('j', 1'000);
        // The real wait is longer than the interval, but the keys' own times are only 100 ms
        // apart, so "joh" must remain one word. By the clock, "o" would begin a new one.
        QTest::qWait(QApplication::styleHints()->keyboardInputInterval() + 100); // what it has found opens
        type('o', 1'100);
        type('h', 1'200);
        QCOMPARE(list.currentItem()->text(), "John");
        QTest::qWait(2);
        // 7800 ms after the last key by its timestamp, though hardly any time has passed: a new
        // word.
        type('o', 9'000);
        QCOMPARE(list.currentItem()->text(), "Obadiah");
    }

    void oneCheckTakesThePlaceOfAnother()
    {
        CLMCheckListBox list;
        for (int i = 0; i < 5; ++i)
            list.addCheckItem(QString::number(i), true);
        // All five are checked when this is set, and in the end only the last one checked may
        // remain.
        list.SetSingleCheck(true);
        list.item(2)->setCheckState(Qt::Checked);
        list.item(4)->setCheckState(Qt::Checked);
        QString checks;
        for (int i = 0; i < 5; ++i)
            checks += list.item(i)->checkState() == Qt::Checked ? u'x' : u'-';
        QCOMPARE(checks, QStringLiteral("----x"));
    }

    void tableSortsByValueAndKeepsItsColumns()
    {
        {
            // The inner block destroys this table before the next one asks for what was
            // remembered.
            ReportTable table({QStringLiteral("Book"), QStringLiteral("Hits")});
            table.remember(QStringLiteral("test"));
            for (const int hits : {9, 10, 100})
                table.addRow({QStringLiteral("Genesis"), hits}, hits);
            table.show();
            table.sortByColumn(1, Qt::DescendingOrder);
            table.setCurrentIndex(table.model()->index(0, 1));
            // As numbers 100 comes first in descending order; as texts it would be 9.
            QCOMPARE(table.currentData().toInt(), 100);
            table.setColumnWidth(0, 234);
            table.hide();
        }
        ReportTable next({QStringLiteral("Book"), QStringLiteral("Hits")});
        next.remember(QStringLiteral("test"));
        next.show();
        QCOMPARE(next.columnWidth(0), 234);
        QCOMPARE(next.header()->sortIndicatorSection(), 1);
    }

    void tableSortsTextsAsPeopleDo()
    {
        const QStringList sorted{"ἀγάπη", "ζωή", "λόγος", "ὥρα"};
        ReportTable table({QStringLiteral("Word")});
        // The rows go in out of order. By code points ζωή and λόγος would come first, since ἀ and
        // ὥ lie in a later block than plain Greek letters.
        for (const int i : {2, 0, 3, 1})
            table.addRow({sorted[i]});
        table.sortByColumn(0, Qt::AscendingOrder);
        for (int i = 0; i < sorted.size(); ++i)
            QCOMPARE(table.model()->index(i, 0).data().toString(), sorted[i]);
    }

    /// Windows are tiled anew, and the program starts again: what nobody chose follows the room there is.
    void columnsThatNobodyChoseFollowTheRoom()
    {
        // Each table starts from what the one before remembered: after a narrow one the columns
        // must still grow, after a wide one still shrink.
        for (const int width : {60, 400, 60}) {
            ReportTable table({QStringLiteral("Book"), QStringLiteral("Hits")});
            table.remember(QStringLiteral("fitted"));
            table.addRow({QStringLiteral("Song of Solomon"), 9});
            table.resize(width, 100);
            table.show();
            // Sorting is the only choice made here; it must not fix the widths as if they had been
            // chosen too.
            table.sortByColumn(1, Qt::DescendingOrder);
            table.resize(400, 100);
            const int wanted = table.fontMetrics().horizontalAdvance(QStringLiteral("Song of Solomon"));
            QTRY_VERIFY(table.columnWidth(0) >= wanted);
            table.resize(150, 100);
            QTRY_COMPARE(table.header()->length(), table.viewport()->width()); // nothing to scroll sideways
            table.resize(width, 100);
            // At 400 the first half is true and nothing more is asked; at 60 the column must have
            // become narrower than its text.
            QTRY_VERIFY(width > wanted || table.columnWidth(0) < wanted);
            table.hide();
        }
    }

    /// As History beside panes on both sides, where letters are large.
    void narrowTablesCanBeRead()
    {
        const QString place = QStringLiteral("Psalm 23");
        ReportTable table(
            {QStringLiteral("Date"), QStringLiteral("Book"), QStringLiteral("Address"), QStringLiteral("Action")});
        table.addRow({place, place, place, place});
        // Room for two texts in four columns. Here the columns keep the width of their text and
        // the table scrolls sideways instead.
        table.resize(table.fontMetrics().horizontalAdvance(place) * 2, 100);
        table.show();
        for (int column = 0; column < 4; ++column)
            QTRY_COMPARE_GE(table.columnWidth(column), table.fontMetrics().horizontalAdvance(place));
        QVERIFY(table.horizontalScrollBar()->isVisible());
    }

    void everyIconIsDrawn()
    {
        for (const Theme theme : {Theme::blue, Theme::black}) {
            applyTheme(theme);
            const auto isDrawn = [](const QIcon& icon) {
                // Drawn for a pixel ratio of 1, so that 16 by 16 is expected on any screen. The
                // corner is looked at only once the size is known to fit, and must not be opaque.
                const QImage image = icon.pixmap(QSize(16, 16), 1).toImage();
                const QImage blank = QImage(image.size(), image.format());
                return !icon.isNull() && image.size() == QSize(16, 16) && image.pixelColor(0, 0).alpha() < 255 &&
                       image != blank;
            };
            // Counts up from 0 to readingRead, so an icon placed behind that value would not be
            // checked here.
            for (int i = 0; i <= static_cast<int>(TreeIcon::readingRead); ++i)
                QVERIFY2(isDrawn(treeIcon(static_cast<TreeIcon>(i))), qPrintable(QString::number(i)));
            const QStringList drawings = QDir(GetResourceFile("icons")).entryList({"*.svg"});
            // An empty folder would let the loop below pass without a single drawing.
            QVERIFY(!drawings.isEmpty());
            for (const QString& drawing : drawings)
                QVERIFY2(isDrawn(icon(drawing.chopped(4))), qPrintable(drawing));
        }
    }
};

QTEST_MAIN(PanesTest)
#include "PanesTest.moc"
