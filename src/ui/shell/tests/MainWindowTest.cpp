/*
 * Drives a main window with keys, clicks and commands, and checks where documents, panes and the
 * keyboard focus end up, also after a layout or a study view is brought back. The tests build
 * their own Program, which knows the passage documents and the window list; the services live for
 * the whole run, and the settings are replaced before each test. The window system passes on
 * activation and focus later, so a test waits with QTRY_COMPARE where that is allowed, and
 * compares at once where the change must already have happened. A fixed wait before a comparison
 * means that nothing may change the result afterwards.
 */
#include "PassageRoom.h"
#include "SharedServices.h"
#include "WindowListRoom.h"

#include "core/Settings.h"
#include "kit/Theme.h"
#include "kit/TypedAhead.h"
#include "shell/CommandIds.h"
#include "shell/Docks.h"
#include "shell/HistoryManager.h"
#include "shell/OpenDocument.h"
#include "shell/StudyView.h"

#include <QCheckBox>
#include <QClipboard>
#include <QComboBox>
#include <QDialog>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QStatusBar>
#include <QTabWidget>
#include <QTemporaryDir>
#include <QToolBar>
#include <QVBoxLayout>
#include <QtTest>

namespace
{

struct Program : lm::MainWindow {
    // Without showing it, a test can load a layout before the window is first on the screen, as at
    // a start.
    explicit Program(bool isShown = true)
        : MainWindow(*LM::services().m_syncObject)
    {
        addPassages(*this);
        addWindowList(*this);
        // Tests measure the room there is: ten tabs with long titles, for example, must not fit
        // into this width.
        resize(1000, 700);
        if (isShown)
            show();
    }

    PassageDoc* open(const QString& path = "passage.lanternist")
    {
        // The cast isn't checked, so the path must name a document that is a PassageDoc. Null
        // stays null where nothing could be opened.
        return static_cast<PassageDoc*>(documents().open(path));
    }
};

// The object that the windows are built on, so a passage sent through it reaches their documents.
CLMSyncObject& others()
{
    return *LM::services().m_syncObject;
}

} // namespace

class MainWindowTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        lm::applyTheme(lm::Theme::blue);
        makeServices();
    }
    // By now the windows are gone, each with its test. They hold on to the sync object, so the
    // order matters.
    void cleanupTestCase() { LM::CLMGlobalObjects::Release(); }
    // Settings are shared by the whole process, and everythingIsBackAfterARestart() changes one,
    // which the next test must not inherit.
    void init() { CLMSettings::Reset(std::make_unique<CLMSettings>()); }

    void aMenuIsntInTheWayOfWhatAKeyOpens()
    {
        Program program;
        program.open();
        // Whether a command is enabled is brought up to date later, and a disabled action wouldn't
        // be triggered below.
        QCoreApplication::processEvents();
        QMenu menu;
        menu.addAction("Copy");
        menu.popup({});
        QVERIFY(menu.isVisible());
        // Triggered as its shortcut would do it, while the popup still has the keyboard.
        program.commands().action(lm::closeCommand)->trigger();
        QVERIFY(!menu.isVisible());
    }

    void opensWhatAPathNames_data()
    {
        // kind is what GetDocumentKind() must return, or -1 where nothing may open.
        QTest::addColumn<QString>("path");
        QTest::addColumn<int>("kind");
        QTest::newRow("name") << "passage.lanternist" << 1000;
        QTest::newRow("name behind a folder, in other letters") << "C:\\Books\\Passage.Lanternist" << 1000;
        QTest::newRow("unknown name") << "other.lanternist" << -1;
        QTest::newRow("file") << "john.passage" << 1001;
        QTest::newRow("missing file") << "luke.passage" << -1;
        QTest::newRow("damaged file") << "damaged.passage" << -1;
        QTest::newRow("file that no window shows") << "john.txt" << -1;
    }
    void opensWhatAPathNames()
    {
        QFETCH(QString, path);
        QFETCH(int, kind);
        QTemporaryDir folder;
        // "luke.passage" and the names that end in "lanternist" are not made: the first is missed
        // as a file, the others are known or unknown by name alone.
        for (const QString name : {"john.passage", "john.txt", "damaged.passage"}) {
            QFile file(folder.filePath(name));
            QVERIFY(file.open(QFile::WriteOnly));
            file.write(name == "damaged.passage" ? "damaged" : "John");
        }
        Program program;
        QString reason;
        // A path with a backslash is passed on as it stands, the others are put into the folder.
        // So "passage.lanternist", too, arrives with a folder before it in which there is no such
        // file.
        const CLMDocBase* const document =
            program.documents().open(path.contains('\\') ? path : folder.filePath(path), &reason);
        QCOMPARE(document ? int(document->GetDocumentKind()) : -1, kind);
        // A reason is given exactly when nothing was opened.
        QCOMPARE(reason.isEmpty(), document != nullptr);
        // The bool becomes 1 or 0: a failed attempt leaves neither a document nor a tab behind.
        QCOMPARE(program.documents().all().size(), size_t(document != nullptr));
        QCOMPARE(program.tabs().GetCurrentTab() != nullptr, document != nullptr);
    }

    void aFileHasOneWindow()
    {
        QTemporaryDir folder;
        QFile file(folder.filePath("john.passage"));
        QVERIFY(file.open(QFile::WriteOnly));
        Program program;
        const CLMDocBase* const first = program.open(file.fileName());
        // A name without a file behind it opens a new window with each call.
        QVERIFY(program.open() != program.open());
        QCOMPARE(program.open(file.fileName()), first);
        QCOMPARE(GetActiveDocument(), first);
        // The file's one window and the two without a file; the second call for the file has added
        // none.
        QCOMPARE(program.documents().all().size(), size_t(3));
    }

    void tabsStayInTheirPlaceWhileTheOneChosenIsInSight()
    {
        Program program;
        for (int i = 0; i < 10; ++i)
            program.tabs().SetTabCaption(program.open()->GetMainView(), "A book with a long title");
        // Until the window is exposed, the bar isn't laid out, and the places of its tabs mean
        // nothing.
        QVERIFY(QTest::qWaitForWindowExposed(&program));
        auto* const bar = program.findChild<QTabBar*>();
        // Returns the tab's left edge after the click. Repainting at once makes sure that the bar
        // has done what it does when drawn before its place is read.
        const auto click = [bar](int tab) {
            QTest::mouseClick(bar, Qt::LeftButton, {}, bar->tabRect(tab).center());
            bar->repaint();
            return bar->tabRect(tab).left();
        };
        // The bar scrolls to its end for the last tab. After that, 8 and 6 are in sight, and
        // choosing them must not move anything.
        click(9);
        click(8);
        const int place = bar->tabRect(6).left();
        // Makes sure that tab 6 isn't cut off at the left, in which case the bar would be right to
        // scroll.
        QVERIFY(place > 0);
        QCOMPARE(click(6), place);
        // A new caption for the current tab changes the bar as well, and mustn't make it jump
        // either.
        program.tabs().SetTabCaption(program.tabs().GetCurrentTab(), "Its next page, with a long title");
        QCOMPARE(bar->tabRect(6).left(), place);
        // Both rectangles are in the bar's coordinates, so a cross that was left behind when its
        // tab moved would lie outside it.
        for (int tab = 0; tab < bar->count(); ++tab)
            QVERIFY(bar->tabRect(tab).contains(bar->tabButton(tab, QTabBar::RightSide)->geometry()));
        // The first tab lies wholly to the left of the bar's edge. Choosing it is the case in
        // which the bar has to scroll, and it stops where the tab just begins.
        QVERIFY(bar->tabRect(0).right() < 0);
        QCOMPARE(click(0), 0);
    }

    void keysGoFromWindowToWindow()
    {
        Program program;
        const std::vector<PassageDoc*> documents{program.open(), program.open(), program.open()};
        // Acts on the active document, which is documents[2], the one opened last.
        program.commands().run(lm::dockRightCommand);
        program.tabs().MoveToNewWorkspace(documents[1]->GetMainView(), 1);
        program.documents().activate(documents[0]);
        QVERIFY(QTest::qWaitForWindowActive(&program));
        // Docked documents have the position -1 and come first, then the groups by number, which
        // gives 2, 0, 1 as the order. From documents[0] the steps are therefore 1, 2, around the
        // end to 0, and 1 again.
        for (const int next : {1, 2, 0, 1}) {
            QTest::keyClick(&program, Qt::Key_F6, Qt::ControlModifier);
            QCOMPARE(GetActiveDocument(), documents[next]);
        }
    }

    void whoClosesAnotherWindowGoesOnWhereHeWas()
    {
        Program program;
        const std::vector<PassageDoc*> documents{program.open(), program.open(), program.open()};
        program.tabs().MoveToNewWorkspace(documents[1]->GetMainView(), 1);
        program.tabs().MoveToNewWorkspace(documents[2]->GetMainView(), 2);
        // Makes documents[1] the one used before the last. Without that, going back to the first
        // group would look right as well.
        program.documents().activate(documents[1]);
        program.documents().activate(documents[2]); // as a click on its cross does
        QVERIFY(program.documents().close(documents[2]));
        QCOMPARE(GetActiveDocument(), documents[1]);
    }

    void regroupingEndsTiles()
    {
        Program program;
        const std::vector<PassageDoc*> documents{program.open(), program.open(), program.open()};
        program.tabs().MoveToNewWorkspace(documents[1]->GetMainView(), 1);
        program.tabs().MoveToNewWorkspace(documents[2]->GetMainView(), 2);
        program.documents().activate(documents[1]);
        QVERIFY(QTest::qWaitForWindowActive(&program));
        // The note has the keys and not the page, so that it isn't enough to give them to the
        // document as a whole.
        auto* const note = new QLineEdit(documents[1]->page());
        note->show();
        note->setFocus();
        program.commands().run(lm::undockAllCommand);
        QCOMPARE(QApplication::focusWidget(), note);
        // Three groups with a tab each become one group, in which they stand in the order of the
        // groups.
        for (int tab = 0; tab < 3; ++tab)
            QCOMPARE(program.tabs().GetTabPosition(documents[tab]->GetMainView()), (CLMWorkspaceInfo{0, tab}));
        QCOMPARE(GetActiveDocument(), documents[1]);
    }

    void keysGoFromPartToPart()
    {
        Program program;
        auto* const first = new QLineEdit;
        program.addPane({.id = 1, .title = "Library", .create = [=] {
                             // The pane's own widget is only a frame, and the keys have to find
                             // their way to the line in it.
                             auto* const pane = new QScrollArea; // which shows no focus
                             pane->setWidget(first);
                             return pane;
                         }});
        program.showPane(1);
        const PassageDoc* const left = program.open();
        const PassageDoc* const right = program.open();
        program.tabs().MoveToNewWorkspace(right->GetMainView(), 1);
        QVERIFY(QTest::qWaitForWindowActive(&program));
        QCOMPARE(QApplication::focusWidget(), right->page());
        // In the order in which F6 reaches them, from left to right: the pane, the first group,
        // the second group.
        const QWidget* const parts[] = {first, left->page(), right->page()};
        // The keys begin in the last of three parts, and the next one is (2 + 3 + 1) % 3 = 0.
        for (const int next : {0, 1, 2, 0}) {
            QTest::keyClick(&program, Qt::Key_F6);
            QCOMPARE(QApplication::focusWidget(), parts[next]);
        }
        // Backwards from the first part: (0 + 3 - 1) % 3 = 2. The count is added so that the
        // number doesn't go below zero.
        QTest::keyClick(&program, Qt::Key_F6, Qt::ShiftModifier);
        QCOMPARE(QApplication::focusWidget(), parts[2]);

        QDialog workbook(&program);
        QLineEdit answer(&workbook);
        // Parts are sorted by their left edge and then by their top. At the left edge, but lower
        // than the pane, the dialog comes between the pane and the documents.
        workbook.move(0, 500);
        workbook.show();
        QVERIFY(QTest::qWaitForWindowExposed(&workbook));
        // The dialog became active when it was shown, and the walk has to begin in the main
        // window.
        program.activateWindow();
        QTRY_VERIFY(program.isActiveWindow());
        lm::giveKeys(*first);
        QTest::keyClick(&program, Qt::Key_F6);
        // The keys go to another window here, which takes the window system a moment.
        QTRY_COMPARE(QApplication::focusWidget(), &answer);
        QTest::keyClick(&answer, Qt::Key_F6);
        QTRY_COMPARE(QApplication::focusWidget(), left->page());
    }

    void keysGoToAPaneWhenNoWindowIsLeft()
    {
        Program program;
        auto* const first = new QLineEdit;
        program.addPane({.id = 1, .title = "Library", .create = [=] { return first; }});
        program.showPane(1);
        // Both commands call readOn() when no document is left. Closing all asks no question here,
        // since one window is not more than two.
        for (const int command : {lm::closeCommand, lm::closeAllCommand}) {
            const PassageDoc* const last = program.open();
            QVERIFY(QTest::qWaitForWindowActive(&program));
            QCOMPARE(QApplication::focusWidget(), last->page());
            program.commands().run(command);
            QTRY_COMPARE(QApplication::focusWidget(), first);
        }
        // By the cross on its tab, and when the panes are arranged anew.
        PassageDoc* const last = program.open();
        // No command runs here that would call readOn(), so the window has to notice by itself
        // that its last document is gone.
        program.documents().close(last);
        QTRY_COMPARE(QApplication::focusWidget(), first);
        // The pane that had the keys disappears and comes back, and there is still no document to
        // take them.
        program.hidePanes();
        program.showPane(1);
        QTRY_COMPARE(QApplication::focusWidget(), first);
    }

    void panesAreAsWideAsBeforeTheWindowWasSmall()
    {
        Program program;
        program.open();
        program.resize(1200, 800);
        QVERIFY(QTest::qWaitForWindowActive(&program));
        program.addPane({.id = 1, .title = "Library", .create = [] { return new QLineEdit; }});
        program.addPane(
            {.id = 2, .title = "Image View", .create = [] { return new QLineEdit; }, .area = Qt::RightDockWidgetArea});
        program.showPane(1);
        program.showPane(2);
        // Set as a reader would do with the mouse; these are the widths to which the panes must
        // return.
        program.resizeDocks({program.pane(1), program.pane(2)}, {250, 400}, Qt::Horizontal);
        QTRY_COMPARE(program.pane(1)->width(), 250);
        // The heights are 725, 605 and 800, so the last step is the first size again. At a width
        // of 420 the panes' 250 and 400 can't both fit, and they have to be squeezed in between.
        for (const int width : {900, 420, 1200})
            program.resize(width, 500 + width / 4);
        QTRY_COMPARE(program.pane(1)->width(), 250);
        QCOMPARE(program.pane(2)->width(), 400);
    }

    void aDocumentBehindAPaneHasNoKeys()
    {
        Program program;
        auto* const first = new QLineEdit;
        program.addPane({.id = 1, .title = "Library", .create = [=] { return first; }});
        program.showPane(1);
        PassageDoc* const document = program.open();
        program.dockView(document);
        // Puts the docked document into the same place as the pane, so that only one of the two
        // can be seen.
        program.tabifyDockWidget(program.pane(1), qobject_cast<QDockWidget*>(document->GetMainView()->parentWidget()));
        program.readOn();
        QVERIFY(QTest::qWaitForWindowActive(&program));
        QTRY_COMPARE(QApplication::focusWidget(), document->page());
        // The pane covers the document, which would still receive what is typed if the keys stayed
        // with it.
        program.showPane(1);
        QTRY_COMPARE(QApplication::focusWidget(), first);

        // The other way round: giving keys to what lies behind a tab has to bring it to the front.
        lm::giveKeys(*document->page()); // as a command does
        QTRY_VERIFY(lm::isInSight(*document->page()));
        QCOMPARE(QApplication::focusWidget(), document->page());
    }

    void keysThatNobodyHasBelowAMenuGoToTheText()
    {
        Program program;
        const PassageDoc* const document = program.open();
        QVERIFY(QTest::qWaitForWindowActive(&program));
        QMenu menu;
        menu.addAction("Topics");
        menu.popup({});
        // The popup is still open, so nobody has the keys and the window can't give them to the
        // text yet.
        QApplication::focusWidget()->clearFocus(); // as what a command of the menu has put behind another pane
        QApplication::processEvents();
        QVERIFY(!QApplication::focusWidget());
        // Only the end of the menu gives the occasion to look for someone who takes the keys.
        menu.close();
        QTRY_COMPARE(QApplication::focusWidget(), document->page());
    }

    void theKeysOfAPaneThatIsOpenLeadThereFirst()
    {
        Program program;
        const lm::TypedAhead typed(&program);
        auto* const first = new QLineEdit;
        program.addPane({.id = 1, .title = "Library", .create = [=] { return first; }, .commands = {1}});
        program.showPane(1);
        const PassageDoc* const document = program.open();
        QVERIFY(QTest::qWaitForWindowActive(&program));
        QCOMPARE(QApplication::focusWidget(), document->page());
        // Any key will do: it tells the program that the reader works with the keyboard, on which
        // the pane's command depends.
        QTest::keyClick(program.windowHandle(), Qt::Key_Shift);
        // The pane is open, but the keys are in the document. So the first run only leads into it,
        // the second one puts it away, and the third one opens it again with the keys in it.
        for (const bool isOpen : {true, false, true}) {
            program.commands().run(1);
            QCOMPARE(program.pane(1)->isVisible(), isOpen);
            QTRY_COMPARE(first->hasFocus(), isOpen);
        }
        program.readOn();
        // After a press of the mouse the same command no longer leads into the open pane first,
        // but puts it away at once.
        QTest::mousePress(program.windowHandle(), Qt::LeftButton, {}, {1, 1});
        program.commands().run(1);
        QVERIFY(!program.pane(1)->isVisible());
    }

    void keysGoThroughOneDocumentAfterTheOther()
    {
        Program program;
        std::vector<QWidget*> parts;
        for (int i = 0; i < 2; ++i) {
            PassageDoc* const document = program.open();
            // A splitter's widgets count as parts of their own, so each document has two stations.
            auto* const parted = new QSplitter(document->page());
            parted->setGeometry(0, 0, 400, 100);
            for (int part = 0; part < 2; ++part) {
                parted->addWidget(new QLineEdit);
                parts.push_back(parted->widget(part));
            }
            parted->show();
        }
        // The parts of both documents now begin at the same left edges. By place alone the order
        // would be 0, 2, 1, 3; it is 0, 1, 2, 3 because the document's place is compared before
        // that of its part.
        program.tabs().SetHorizSplit(true); // one above the other
        program.tabs().MoveToNewWorkspace(GetActiveDocument()->GetMainView(), 1);
        QVERIFY(QTest::qWaitForWindowActive(&program));
        parts[0]->setFocus();
        for (const int next : {1, 2, 3, 0}) {
            QTest::keyClick(&program, Qt::Key_F6);
            QCOMPARE(QApplication::focusWidget(), parts[next]);
        }
        // A child of the page and not of the splitter: it lies in the document, but is none of the
        // parts. From there F6 doesn't go on, but leads to the document's first part.
        auto* const tools = new QLineEdit(parts[2]->parentWidget()->parentWidget());
        tools->show();
        tools->setFocus();
        QTest::keyClick(&program, Qt::Key_F6);
        QCOMPARE(QApplication::focusWidget(), parts[2]);

        // From a text to the contents beside it first.
        program.documents().all().front()->GetMainView()->setFocusProxy(parts[1]);
        // The document now has a text of its own to begin with. What lies before it on the screen
        // is put behind it, so the order is 1, 0, 2, 3.
        parts[1]->setFocus();
        for (const int next : {0, 2}) {
            QTest::keyClick(&program, Qt::Key_F6);
            QCOMPARE(QApplication::focusWidget(), parts[next]);
        }
    }

    void whoPassesAPartComesBackToWhereHeWas()
    {
        Program program;
        program.addPane({.id = 1, .title = "Library", .create = [] { return new QLineEdit; }});
        program.showPane(1);
        PassageDoc* const document = program.open();
        auto* const parted = new QSplitter(document->page());
        parted->setGeometry(0, 0, 400, 100);
        for (int part = 0; part < 2; ++part)
            parted->addWidget(new QLineEdit);
        parted->show();
        QVERIFY(QTest::qWaitForWindowActive(&program));
        // The second part is passed without a key, then with a letter typed in it. Only the letter
        // makes it the place to come back to.
        for (const bool isWriting : {false, true}) {
            // The first F6 notes this line as the reader's place, because the step stays in the
            // same document.
            parted->widget(0)->setFocus();
            QTest::keyClick(&program, Qt::Key_F6);
            QCOMPARE(QApplication::focusWidget(), parted->widget(1));
            if (isWriting)
                QTest::keyClick(parted->widget(1), Qt::Key_A);
            // Before the keys leave the document, the noted place gets the focus back, so the
            // document remembers it. A letter has made the program forget the note, and then the
            // second part keeps the focus.
            QTest::keyClick(&program, Qt::Key_F6);
            // The order is the pane, the first part, the second part, so the step from the last
            // one goes around to the pane.
            QVERIFY(program.isReaderInPane());
            program.readOn();
            QCOMPARE(QApplication::focusWidget(), parted->widget(isWriting ? 1 : 0));
        }
    }

    void theActiveWindowHasTheKeys()
    {
        Program program;
        PassageDoc* const inTabs = program.open();
        PassageDoc* const detached = program.open();
        QVERIFY(QTest::qWaitForWindowActive(&program));
        program.floatView(detached);
        QTRY_COMPARE(QApplication::focusWidget(), detached->page());
        for (PassageDoc* const next : {inTabs, detached, inTabs}) {
            // Sent to whichever window is active, which is the detached one and the main one in
            // turn: the key has to work in both.
            QTest::keyClick(QApplication::activeWindow(), Qt::Key_Tab, Qt::ControlModifier);
            QTRY_COMPARE(QApplication::focusWidget(), next->page());
            QCOMPARE(GetActiveDocument(), next);
        }
    }

    /// Be it a window of its own, and whatever he has passed on his way.
    void whoClosesAWindowIsBackWhereHeWorked()
    {
        Program program;
        PassageDoc* const first = program.open();
        program.open();
        PassageDoc* const detached = program.open();
        PassageDoc* const last = program.open();
        program.floatView(detached);
        // This order makes detached the one that was used before the last.
        program.documents().activate(detached);
        program.documents().activate(last);
        QVERIFY(program.documents().close(last));
        QCOMPARE(GetActiveDocument(), detached);

        program.documents().activate(first);
        // Lets what is still waiting in the event queue happen before the windows are passed.
        QTest::qWait(0);
        // A copy of the list, so that the loop doesn't depend on what passing does to the
        // original. passTo() is what Ctrl+Tab calls.
        for (const auto& document : std::vector(program.documents().all()))
            program.documents().passTo(document);
        QCOMPARE(GetActiveDocument(), detached);
        QVERIFY(program.documents().close(detached));
        // Not the document in between, which was only passed: first was the last one that was
        // chosen before that.
        QCOMPARE(GetActiveDocument(), first);
    }

    /// On its way there, the main window would call for the keys, too, and might get them last.
    void whoClosesADetachedWindowIsBackInTheOtherOneAtOnce()
    {
        Program program;
        program.open();
        PassageDoc* const written = program.open();
        PassageDoc* const read = program.open();
        program.floatView(read);
        // Both are windows of their own, and a third document stays in the main window. That one
        // is what must not become active in between.
        program.floatView(written);
        program.documents().activate(read);
        // Notes each change of the active document, as the end result alone wouldn't show a
        // detour.
        std::vector<const CLMDocBase*> active;
        connect(&program.documents(), &lm::Documents::activated, this,
                [&active](const CLMDocBase* document) { active.push_back(document); });
        QVERIFY(program.documents().close(read));
        // First none, because the active one is gone, then at once the right one.
        QCOMPARE(active, (std::vector<const CLMDocBase*>{nullptr, written}));
    }

    void whoComesBackFromAnotherProgramGoesOnWhereHeWas()
    {
        Program program;
        PassageDoc* const inTabs = program.open();
        QVERIFY(QTest::qWaitForWindowActive(&program));
        QTRY_COMPARE(QApplication::focusWidget(), inTabs->page());
        PassageDoc* const detached = program.open();
        program.floatView(detached);
        QTRY_COMPARE(QApplication::focusWidget(), detached->page());
        // No window of the program is active any more, as when the reader has gone to another
        // program.
        QApplication::setActiveWindow(nullptr);
        program.activateWindow(); // as some systems do
        // A fixed wait, since the main window is active first and the keys have to find their way
        // back to the detached one and stay there.
        QTest::qWait(300);
        QCOMPARE(QApplication::focusWidget(), detached->page());
        QCOMPARE(GetActiveDocument(), detached);

        // He is faster than this window, and types where to go.
        auto* const place = new QLineEdit;
        program.addPane({.id = 1, .title = "Place", .create = [=] { return place; }});
        program.showPane(1);
        QApplication::setActiveWindow(nullptr);
        program.activateWindow();
        QTRY_COMPARE(QApplication::activeWindow(), &program);
        // The reader is in the pane before the window has given the keys back. What he has chosen
        // counts, and the later attempt must not take it from him.
        place->setFocus();
        QTest::qWait(300);
        QCOMPARE(QApplication::focusWidget(), place);
    }

    void theWindowThatIsCalledForwardHasTheKeys()
    {
        Program program;
        PassageDoc* const inTabs = program.open();
        PassageDoc* const detached = program.open();
        QVERIFY(QTest::qWaitForWindowActive(&program));
        QTRY_COMPARE(QApplication::focusWidget(), detached->page());
        program.floatView(detached);
        QTRY_COMPARE(QApplication::focusWidget(), detached->page());
        QTest::qWait(300); // now all windows are there
        // The detached window was active just before, so this isn't a return from another program:
        // who calls the main window forward wants its own document, wherever its focus was.
        for (const bool wasInRibbon : {false, true}) {
            if (wasInRibbon)
                program.setFocus(); // as after a search there
            program.activateWindow();
            QTest::qWait(300);
            QCOMPARE(GetActiveDocument(), inTabs);
            QCOMPARE(QApplication::focusWidget(), inTabs->page());
            // Back to the detached window, so that the second round starts like the first.
            program.documents().activate(detached);
            QTRY_COMPARE(QApplication::focusWidget(), detached->page());
        }
    }

    void whoWritesGoesOnThereWhereverTheWindowGoes()
    {
        Program program;
        PassageDoc* const other = program.open();
        PassageDoc* const document = program.open();
        // It is declared after the program and therefore destroyed before it, and so leaves its
        // parent in time. In the other order the page would delete an object on the stack.
        QLineEdit note(document->page());
        note.show();
        QVERIFY(QTest::qWaitForWindowActive(&program));
        note.setFocus();
        // From the tabs to a dock, to another side, out into a window, back into the tabs, and
        // once more: each way gives the page another parent, and with that Qt takes the focus from
        // what is in it.
        for (const int command : {lm::dockRightCommand, lm::dockLeftCommand, lm::detachCommand, lm::attachCommand,
                                  lm::dockBottomCommand, lm::undockAllCommand, lm::detachCommand}) {
            program.commands().run(command);
            QTest::qWait(0);
            if (!QApplication::activeWindow()) // as the system does when one has closed
                program.activateWindow();
            QTRY_COMPARE(QApplication::focusWidget(), &note);
        }
        program.documents().activate(other);
        QTRY_COMPARE(QApplication::focusWidget(), other->page());
        // The document is left and entered again after all these moves, and must still know its
        // note and not just its page.
        program.documents().activate(document);
        QTRY_COMPARE(QApplication::focusWidget(), &note);
    }

    void ctrlTabGoesFromTabToTab()
    {
        Program program;
        PassageDoc* const first = program.open();
        PassageDoc* const last = program.open();
        // The next document opens beside this one, so the tabs are first, between, last. From
        // between the key leads to last, around the end to first, and back.
        program.documents().activate(first);
        PassageDoc* const between = program.open(); // beside the active one
        QVERIFY(QTest::qWaitForWindowActive(&program));
        for (const PassageDoc* const next : {last, first, between}) {
            QTest::keyClick(&program, Qt::Key_Tab, Qt::ControlModifier);
            QCOMPARE(GetActiveDocument(), next);
        }
    }

    void aClickBesideTheDocumentsIsForTheActiveOne()
    {
        Program program;
        auto* const button = new QPushButton;
        program.addPane({.id = 1, .title = "Pane", .create = [=] { return button; }});
        program.showPane(1);
        // Without a focus of its own, the button leaves the keys where they are, and only the
        // activation of the main window could change them.
        button->setFocusPolicy(Qt::NoFocus);
        // Filled during the click, as a command would ask for the document it is meant for.
        // Afterwards it would be too late to see a wrong one.
        const CLMDocBase* answering = nullptr;
        connect(button, &QPushButton::clicked, &program, [&] { answering = GetActiveDocument(); });
        program.open();
        PassageDoc* const detached = program.open();
        program.floatView(detached);
        QTRY_COMPARE(QApplication::focusWidget(), detached->page());

        // The system activates a window before the click arrives in it, and the main window's own
        // document must not become the active one by that.
        program.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&program));
        QTest::mouseClick(button, Qt::LeftButton);
        QCOMPARE(answering, detached);
        QTRY_COMPARE(QApplication::focusWidget(), detached->page());
    }

    void whoWorksInTheMainWindowSeesIt()
    {
        // The reader goes either into the text in the tabs or into a box in the place of the
        // ribbon; both lie behind the large window.
        for (const bool isInText : {true, false}) {
            Program program;
            auto* const findBox = new QLineEdit;
            // The main window owns it from here on and deletes it.
            program.setMenuWidget(findBox);
            program.open();
            PassageDoc* const detached = program.open();
            program.floatView(detached);
            QTRY_COMPARE(QApplication::focusWidget(), detached->page());
            QWidget* const window = detached->page()->window();
            window->showMaximized();
            QTRY_VERIFY(window->geometry().contains(program.geometry().center()));
            program.activateWindow();
            auto* const text = dynamic_cast<PassageDoc*>(program.documents().all().front());
            lm::giveKeys(isInText ? static_cast<QWidget&>(*text->page()) : *findBox);
            // A maximised window would cover what he works in, so it has to give that up.
            QTRY_VERIFY(!window->isMaximized());
            // After a start it is only as large.
            lm::giveKeys(*detached->page());
            QTRY_COMPARE(QApplication::focusWidget(), detached->page());
            // Not maximised, yet it covers the main window exactly, so its state alone doesn't
            // tell whether it is in the way.
            window->setGeometry(program.geometry());
            program.activateWindow();
            lm::giveKeys(isInText ? static_cast<QWidget&>(*text->page()) : *findBox);
            QTRY_VERIFY(!window->geometry().contains(program.geometry()));
        }
    }

    void afterADialogTheKeysAreWhereTheyWere()
    {
        Program program;
        auto* const list = new QLineEdit;
        program.addPane({.id = 1, .title = "Pane", .create = [=] { return list; }});
        program.showPane(1);
        auto* const findBox = new QLineEdit;
        program.setMenuWidget(findBox);
        PassageDoc* const detached = program.open();
        program.floatView(detached);
        QTRY_COMPARE(QApplication::focusWidget(), detached->page());
        QDialog workbook(&program);
        QLineEdit answer(&workbook);
        // A pane, the ribbon, a window of its own and another dialog: four places with different
        // ways back.
        for (QWidget* const reader : std::initializer_list<QWidget*>{list, findBox, detached->page(), &answer}) {
            // The dialog in the list isn't shown yet, and a hidden window can't have the keys. For
            // the others this changes nothing.
            reader->window()->show();
            lm::giveKeys(*reader);
            QTRY_COMPARE(QApplication::focusWidget(), reader);
            QDialog question(&program);
            // exec() doesn't return until the dialog is closed, so the answer has to be arranged
            // before it.
            QTimer::singleShot(100, &question, &QDialog::accept);
            question.exec();
            if (!QApplication::activeWindow()) // as the system does when one has closed
                program.activateWindow();
            // Long enough for a late attempt to move the keys, which would still count as wrong.
            QTest::qWait(300);
            QCOMPARE(QApplication::focusWidget(), reader);
        }
    }

    void whoClicksBesideHisNoteForADialogWritesOn()
    {
        Program program;
        PassageDoc* const document = program.open();
        QLineEdit note(document->page());
        note.show();
        QVERIFY(QTest::qWaitForWindowActive(&program));
        note.setFocus();
        // The middle of the page lies beside the note, which sits in its upper left corner. The
        // click is sent to the window, so that it moves the focus as a real one does.
        QTest::mouseClick(program.windowHandle(), Qt::LeftButton, {},
                          document->page()->mapTo(&program, document->page()->rect().center()));
        QCOMPARE(QApplication::focusWidget(), document->page());
        QDialog bookmark(&program);
        // Escape is sent from within the dialog's own event loop, which runs until it is closed.
        QTimer::singleShot(100, &bookmark, [&bookmark] { QTest::keyClick(&bookmark, Qt::Key_Escape); });
        bookmark.exec();
        if (!QApplication::activeWindow()) // as the system does when one has closed
            program.activateWindow();
        // The page had the keys when the dialog opened, but the note is where he wrote, and the
        // keys go there.
        QTRY_COMPARE(QApplication::focusWidget(), &note);
    }

    void whoDeletesInAListGoesOnThere()
    {
        Program program;
        PassageDoc* const document = program.open();
        QLineEdit note(document->page());
        QListWidget contents(document->page());
        contents.setGeometry(100, 100, 100, 100);
        note.show();
        contents.show();
        QVERIFY(QTest::qWaitForWindowActive(&program));
        note.setFocus();
        // The point is in the middle of the list, translated into the window's coordinates.
        QTest::mouseClick(program.windowHandle(), Qt::LeftButton, {}, contents.mapTo(&program, QPoint(50, 50)));
        QCOMPARE(QApplication::focusWidget(), &contents);
        QDialog question(&program);
        QTimer::singleShot(100, &question, &QDialog::accept);
        question.exec();
        if (!QApplication::activeWindow()) // as the system does when one has closed
            program.activateWindow();
        QTest::qWait(300);
        // Unlike the page in the test before, the list is a place to work in. The keys stay there
        // and don't go back to the note.
        QCOMPARE(QApplication::focusWidget(), &contents);
    }

    void theKeysGoToTheTextAndNotToItsTools()
    {
        QWidget note;
        auto* const layout = new QVBoxLayout(&note);
        auto* const tools = new QToolBar;
        auto* const fonts = new QComboBox;
        auto* const text = new QLineEdit;
        tools->addWidget(fonts);
        layout->addWidget(tools);
        layout->addWidget(text);
        note.show();
        // Nothing has been chosen yet, and the combo box in the tool bar comes first in the
        // layout; it is passed over all the same.
        QCOMPARE(lm::focusOf(&note), text);
        fonts->setFocus();
        // Even the last focus in the note doesn't count if it was in its tools.
        QCOMPARE(lm::focusOf(&note), text);
    }

    void aWindowOfItsOwnLeavesTheTextInSight()
    {
        Program program;
        program.addPane({.id = 1, .title = "Library", .create = [] { return new QWidget; }});
        program.showPane(1);
        // The pane takes 340 of the 1000 pixels, so there is something other than the text that
        // the new window may cover.
        program.resizeDocks({program.pane(1)}, {340}, Qt::Horizontal);
        PassageDoc* const read = program.open();
        PassageDoc* const detached = program.open();
        QVERIFY(QTest::qWaitForWindowActive(&program));
        program.floatView(detached);
        QTRY_COMPARE(QApplication::focusWidget(), detached->page());
        QWidget* const window = detached->page()->window();
        // In the coordinates of the screen, as the other window's geometry is.
        const QRect text(read->page()->mapToGlobal(QPoint()), read->page()->size());
        QVERIFY(!window->geometry().intersects(text));
        // It stays where the reader puts it.
        const QRect place = text.adjusted(60, 0, 0, 0);
        // Covers the text but for a strip of 60 pixels at its left, and is chosen by the reader,
        // so it isn't corrected.
        window->setGeometry(place);
        program.activateWindow();
        lm::giveKeys(*read->page());
        QTRY_COMPARE(QApplication::focusWidget(), read->page());
        // A window that goes aside does so after a delay, so a comparison at once would prove
        // nothing.
        QTest::qWait(500);
        QCOMPARE(window->geometry(), place);
    }

    void aWindowOfItsOwnGoesAsideWhereOneWrites()
    {
        Program program;
        PassageDoc* const written = program.open();
        QPlainTextEdit text(written->page());
        text.setGeometry(written->page()->rect());
        text.show();
        PassageDoc* const detached = program.open();
        QVERIFY(QTest::qWaitForWindowActive(&program));
        program.floatView(detached);
        QTRY_COMPARE(QApplication::focusWidget(), detached->page());
        QWidget* const window = detached->page()->window();
        // Leaves the first 150 pixels of the lines free and covers what is to the right of them.
        const QRect place(text.mapToGlobal(QPoint(150, 0)), QSize(300, 250));
        window->setGeometry(place);
        // Whether the cursor, in the coordinates of the screen, lies beneath the window.
        const auto isWrittenBelow = [&] {
            return window->geometry().contains(text.mapToGlobal(text.cursorRect().topLeft()));
        };
        program.activateWindow();
        lm::giveKeys(text);
        QTRY_COMPARE(QApplication::focusWidget(), &text);
        // Six letters stay within the free 150 pixels, so there is no reason to move.
        QTest::keyClicks(&text, "Short.");
        QTest::qWait(500);
        QCOMPARE(window->geometry(), place);
        // Fifty letters reach under the window. With the whole text selected, the cursor is at its
        // end, but a selection alone is not writing, and the window stays.
        text.setPlainText(QString(50, 'a'));
        text.selectAll();
        QTest::qWait(500);
        QCOMPARE(window->geometry(), place);
        // Ends the selection and leaves the cursor at the end of the line, beneath the window.
        QTest::keyClick(&text, Qt::Key_End);
        QVERIFY(isWrittenBelow());
        // The window may take its time until it goes, so the test waits much longer than the usual
        // five seconds.
        QTRY_VERIFY_WITH_TIMEOUT(!isWrittenBelow(), 30000);
        // It has been moved and not made smaller.
        QCOMPARE(window->size(), place.size());
    }

    void aWindowOfItsOwnGoesAsideWhereOneChooses()
    {
        Program program;
        auto* const list = new QListWidget;
        program.addPane({.id = 1, .title = "Searches", .create = [=] { return list; }});
        program.showPane(1);
        program.open();
        PassageDoc* const detached = program.open();
        QVERIFY(QTest::qWaitForWindowActive(&program));
        program.floatView(detached);
        QTRY_COMPARE(QApplication::focusWidget(), detached->page());
        QWidget* const window = detached->page()->window();
        const QRect rows(list->mapToGlobal(QPoint()), list->size());
        const auto isHidden = [&] { return window->geometry().contains(rows); };
        // First the window leaves the left half of the rows free, then nothing.
        for (const int seen : {rows.width() / 2, 0}) {
            // It begins as far from the list's left edge as is to be seen, reaches 100 pixels
            // beyond its right edge, and 20 above and below.
            const QRect place = rows.adjusted(seen, -20, 100, 20);
            window->setGeometry(place);
            QCOMPARE(isHidden(), seen == 0);
            // The keys have to come into the list from elsewhere, because it is on their arrival
            // that the window is asked to go.
            lm::giveKeys(*detached->page());
            QTRY_COMPARE(QApplication::focusWidget(), detached->page());
            lm::giveKeys(*list);
            QTRY_COMPARE(QApplication::focusWidget(), list);
            QTest::qWait(500);
            QVERIFY(!isHidden());
            // It has moved only where nothing of the rows could be seen; half of them is enough to
            // choose from.
            QCOMPARE(window->geometry() == place, seen > 0);
        }
    }

    void aWindowOfItsOwnStaysWhereOneOnlyReads()
    {
        struct Page : QWidget {
            using QWidget::QWidget;
            QVariant inputMethodQuery(Qt::InputMethodQuery query) const override
            {
                // Claims a cursor in its upper left corner, though nobody can write there.
                return query == Qt::ImCursorRectangle ? QRect(0, 0, 1, 10) : QWidget::inputMethodQuery(query);
            }
        };
        Program program;
        PassageDoc* const read = program.open();
        Page text(read->page());
        // With this attribute the page looks to Qt like one that takes text, and has to be told
        // from a real one by other means.
        text.setAttribute(Qt::WA_InputMethodEnabled);
        text.setFocusPolicy(Qt::StrongFocus);
        text.setGeometry(read->page()->rect());
        text.show();
        PassageDoc* const detached = program.open();
        QVERIFY(QTest::qWaitForWindowActive(&program));
        program.floatView(detached);
        QTRY_COMPARE(QApplication::focusWidget(), detached->page());
        QWidget* const window = detached->page()->window();
        // A quarter of the page from its upper left corner, and so right over the cursor that it
        // claims.
        const QRect place(text.mapToGlobal(QPoint()), text.size() / 2);
        window->setGeometry(place);
        program.activateWindow();
        lm::giveKeys(text);
        QTRY_COMPARE(QApplication::focusWidget(), &text);
        QTest::qWait(500);
        QCOMPARE(window->geometry(), place);
    }

    void manyWindowsOfTheirOwnAreAllLargeEnough()
    {
        Program program;
        program.open();
        std::vector<PassageDoc*> detached;
        for (int i = 0; i < 5; ++i)
            detached.push_back(program.open());
        for (PassageDoc* const document : detached)
            program.floatView(document);
        // Where the first and the last window were put. They are laid below each other in steps,
        // and the last must not become a mere strip: half the first one's height is the least.
        const QRect first = detached.front()->page()->window()->geometry();
        const QRect last = detached.back()->page()->window()->geometry();
        QCOMPARE_GT(last.top(), first.top());
        QCOMPARE_GE(last.height(), first.height() / 2);
    }

    void aDoubleClickOnItsNameLeavesAPaneInItsPlace()
    {
        Program program;
        program.addPane({.id = 1, .title = "Library", .create = [] { return new QWidget; }});
        program.showPane(1);
        // The point is in the pane's title. Qt by itself makes a dock float on a double click
        // there.
        QTest::mouseDClick(program.pane(1), Qt::LeftButton, {}, {20, 5});
        QVERIFY(!program.pane(1)->isFloating());
    }

    void aTremblingHandLeavesAPaneInItsPlace()
    {
        Program program;
        program.addPane({.id = 1, .title = "Library", .create = [] { return new QWidget; }});
        program.showPane(1);
        QDockWidget* const pane = program.pane(1);
        const QPoint title(20, 5);
        // The first step is 12 + 4 = 16 pixels long, more than the 10 at which Qt begins to drag
        // by default, and still counts as trembling. The second one is meant.
        for (const QPoint step : {QPoint(12, 4), QPoint(100, 100)}) {
            QTest::mousePress(pane, Qt::LeftButton, {}, title);
            // The way is made in two moves, as a hand would do it, for one move may only begin the
            // drag.
            QTest::mouseMove(pane, title + step / 2);
            QTest::mouseMove(pane, title + step);
            // Asked while the button is still down. The comparison is true for the long step
            // alone.
            QCOMPARE(pane->isFloating(), step.x() == 100);
            // Ends the drag, so that the next press begins anew.
            QTest::mouseRelease(pane, Qt::LeftButton, {}, title + step);
        }
    }

    void returnPressesTheButtonsOfPanes()
    {
        Program program;
        auto* const box = new QCheckBox;
        program.addPane({.id = 1, .title = "Pane", .create = [=] { return box; }});
        program.showPane(1);
        // The same box is pressed in both rounds: checked after the first one, unchecked after the
        // second. So Return works in a docked pane and in a floating one.
        for (const bool isFloating : {false, true}) {
            program.pane(1)->setFloating(isFloating);
            lm::giveKeys(*box);
            QTRY_COMPARE(QApplication::focusWidget(), box);
            QTest::keyClick(box, Qt::Key_Return);
            QCOMPARE(box->isChecked(), !isFloating);
        }
    }

    void escapeLeadsFromAPaneToTheText()
    {
        Program program;
        auto* const list = new QListWidget;
        program.addPane({.id = 1, .title = "Pane", .create = [=] { return list; }});
        program.showPane(1);
        QWidget* const page = program.open()->page();
        // In the second round the pane is a window of its own, and Escape has to lead into another
        // window.
        for (const bool isFloating : {false, true}) {
            program.pane(1)->setFloating(isFloating);
            lm::giveKeys(*list);
            QTRY_COMPARE(QApplication::focusWidget(), list);
            QTest::keyClick(list, Qt::Key_Escape);
            QTRY_COMPARE(QApplication::focusWidget(), page);
        }
    }

    void theRibbonLeadsBackToThePane()
    {
        constexpr int command = 1;
        Program program;
        auto* const ribbon = new QLineEdit;
        program.setMenuWidget(ribbon);
        auto* const list = new QLineEdit;
        program.addPane({.id = 1, .title = "Pane", .create = [=] { return list; }, .commands = {command}});
        program.showPane(1);
        PassageDoc* const document = program.open();
        // The ribbon takes the keys in between, so the program has to remember whether they came
        // from the pane or from the document.
        for (QWidget* const reader : std::initializer_list<QWidget*>{list, document->page(), list}) {
            lm::giveKeys(*reader);
            QTRY_COMPARE(QApplication::focusWidget(), reader);
            ribbon->setFocus();
            program.leaveRibbon();
            QTRY_COMPARE(QApplication::focusWidget(), reader);
        }
        // The pane that he came from is put away while he is in the ribbon, so the way back ends
        // in the document.
        ribbon->setFocus();
        program.showPane(1, false);
        program.leaveRibbon();
        QTRY_COMPARE(QApplication::focusWidget(), document->page());
        // Here the command itself has opened the pane, and leaving the ribbon must not lead him
        // away from it to the text.
        ribbon->setFocus();
        program.commands().run(command);
        program.leaveRibbon();
        QTRY_COMPARE(QApplication::focusWidget(), list);
    }

    void whoPutsAwayHisPaneReadsOn()
    {
        Program program;
        QLineEdit* const lists[] = {new QLineEdit, new QLineEdit};
        for (const int id : {0, 1}) {
            program.addPane({.id = id, .title = QString::number(id), .create = [=] { return lists[id]; }});
            program.showPane(id);
        }
        QWidget* const page = program.open()->page();
        const auto cross = [&](int id) {
            // This is the name that Qt gives to the button in a dock's title.
            program.pane(id)->findChild<QAbstractButton*>("qt_dockwidget_closebutton")->click();
        };
        for (const int id : {0, 1})
            for (const bool isByMouse : {false, true}) {
                lm::giveKeys(*lists[id]);
                QTRY_COMPARE(QApplication::focusWidget(), lists[id]);
                // A click on the cross reaches the dock without the program's own call, so the
                // window has to notice it by itself.
                isByMouse ? cross(id) : program.showPane(id, false);
                QTRY_COMPARE(QApplication::focusWidget(), page);
                // Open again for the next round, which expects to find the keys in it.
                program.showPane(id);
            }
    }

    void whoOpensAPaneByKeysIsInIt()
    {
        constexpr int command = 1;
        for (const bool isByKeys : {false, true}) {
            Program program;
            auto* const list = new QLineEdit;
            program.addPane({.id = 1, .title = "Pane", .create = [=] { return list; }, .commands = {command}});
            QWidget* const page = program.open()->page();
            QTRY_COMPARE(QApplication::focusWidget(), page);
            // What was used last decides, the keyboard or the mouse. The letter and the point have
            // no meaning of their own.
            isByKeys ? QTest::keyClick(program.windowHandle(), Qt::Key_V)
                     : QTest::mouseClick(program.windowHandle(), Qt::LeftButton, {}, {1, 1});
            program.commands().run(command);
            // Compared at once: whoever types on after the command must not lose his first letters
            // to the text.
            QCOMPARE(QApplication::focusWidget(), isByKeys ? list : page);
        }
    }

    void whoHasLookedSomethingUpInAPaneIsLedThereAgain()
    {
        constexpr int command = 1;
        Program program;
        program.open();
        auto* const list = new QLineEdit;
        program.addPane({.id = 1, .title = "Pane", .create = [=] { return list; }, .commands = {command}});
        program.showPane(1);
        lm::giveKeys(*list);
        QTRY_COMPARE(QApplication::focusWidget(), list);
        // Return in the list stands for having looked something up there. After that the pane's
        // command is taken as the wish to go there again.
        QTest::keyClick(list, Qt::Key_Return);
        // So the first run leaves the pane open, and only the second one puts it away.
        for (const bool isShown : {true, false}) {
            QTest::keyClick(program.windowHandle(), Qt::Key_F12);
            program.commands().run(command);
            QCOMPARE(list->isVisible(), isShown);
        }
    }

    void withNoWindowOpenItsKeysLeadToAPaneThatHasThem()
    {
        constexpr int command = 1;
        Program program;
        auto* const list = new QLineEdit;
        program.addPane({.id = 1, .title = "Pane", .create = [=] { return list; }, .commands = {command}});
        program.showPane(1);
        // Without a document the pane is all there is to work in, and its command leaves it open.
        // With one, the same command from within the pane puts it away.
        for (const bool hasWindow : {false, true}) {
            if (hasWindow)
                program.open();
            lm::giveKeys(*list);
            QTRY_COMPARE(QApplication::focusWidget(), list);
            QTest::keyClick(program.windowHandle(), Qt::Key_F12);
            program.commands().run(command);
            QCOMPARE(list->isVisible(), !hasWindow);
        }
    }

    void whoClicksTheTabOfAPaneTypesInItsList()
    {
        Program program;
        QLineEdit* const lists[] = {new QLineEdit, new QLineEdit};
        for (const int id : {0, 1})
            program.addPane({.id = id, .title = QString::number(id), .create = [=] { return lists[id]; }});
        for (const int id : {0, 1})
            program.showPane(id);
        program.tabifyDockWidget(program.pane(0), program.pane(1));
        QWidget* const page = program.open()->page();
        // The bar for docks that share a place is a direct child of the main window, while those
        // of the documents lie deeper. So there is just one to be found.
        const auto all = program.findChildren<QTabBar*>(Qt::FindDirectChildrenOnly);
        QCOMPARE(all.size(), 1);
        // The last click is on the tab that is already in front. Nothing changes in the bar then,
        // and the keys have to move nevertheless.
        for (const int tab : {0, 1, 1}) {
            lm::giveKeys(*page);
            QTRY_COMPARE(QApplication::focusWidget(), page);
            QTest::mouseClick(all[0], Qt::LeftButton, {}, all[0]->tabRect(tab).center());
            // The title is the pane's id, so the test needn't know in which order the tabs stand.
            QTRY_COMPARE(QApplication::focusWidget(), lists[all[0]->tabText(tab).toInt()]);
        }
    }

    void whoClicksTheTabOfADockedWindowReadsThere()
    {
        Program program;
        PassageDoc* const docked[] = {program.open(), program.open()};
        PassageDoc* const document = program.open();
        for (const int i : {0, 1}) {
            docked[i]->SetTitle(QString::number(i));
            program.dockView(docked[i], Qt::BottomDockWidgetArea);
        }
        const auto dockOf = [](PassageDoc* window) {
            return static_cast<QDockWidget*>(window->GetMainView()->parentWidget());
        };
        program.tabifyDockWidget(dockOf(docked[0]), dockOf(docked[1]));
        QVERIFY(QTest::qWaitForWindowActive(&program));
        QTabBar* bar = nullptr;
        // The assignment is meant: it is repeated until the window has made the bar for the two
        // docks.
        QTRY_VERIFY(bar = program.findChild<QTabBar*>({}, Qt::FindDirectChildrenOnly));
        for (const int tab : {0, 1, 1}) {
            // Takes the keys back to the tabs before each click, or the second click on the same
            // tab would prove nothing.
            program.documents().activate(document);
            QTest::mouseClick(bar, Qt::LeftButton, {}, bar->tabRect(tab).center());
            // As with the panes, the title says which document belongs to the tab.
            QTRY_COMPARE(QApplication::focusWidget(), docked[bar->tabText(tab).toInt()]->page());
        }
    }

    void whoClosesAPaneIsBackWhereHeWas()
    {
        Program program;
        auto* const list = new QLineEdit;
        program.addPane({.id = 1, .title = "Pane", .create = [=] { return list; }});
        program.showPane(1);
        const PassageDoc* const documents[] = {program.open(), program.open()};
        program.tabs().MoveToNewWorkspace(documents[1]->GetMainView(), 1);
        QVERIFY(QTest::qWaitForWindowActive(&program));
        // Both ways to close are tried from both documents. With two groups in sight, the way back
        // isn't simply the one visible document.
        for (const bool isByCross : {false, true})
            for (const PassageDoc* const document : documents) { // side by side
                lm::giveKeys(*document->page());
                QTRY_COMPARE(GetActiveDocument(), document);
                lm::giveKeys(*list);
                QTRY_COMPARE(QApplication::focusWidget(), list);
                // close() returns a bool and showPane() nothing, so the cast gives both branches
                // the same type.
                isByCross ? void(program.pane(1)->close()) : program.showPane(1, false);
                QTRY_COMPARE(QApplication::focusWidget(), document->page());
                // Being in a pane leaves the document active, and closing the pane must not choose
                // its neighbour.
                QCOMPARE(GetActiveDocument(), document);
                program.showPane(1);
            }
    }

    void aClickOnItsTitleGivesAWindowTheKeys()
    {
        Program program;
        auto* const list = new QLineEdit;
        program.addPane({.id = 1, .title = "Pane", .create = [=] { return list; }});
        program.showPane(1);
        PassageDoc* const document = program.open();
        QVERIFY(QTest::qWaitForWindowExposed(&program));
        // Begins in the pane, so that the click has something to change, and expects the keys in
        // the text.
        const auto click = [&](QWidget* titles, QPoint place) {
            lm::giveKeys(*list);
            QTRY_COMPARE(QApplication::focusWidget(), list);
            QTest::mouseClick(titles, Qt::LeftButton, {}, place);
            QTRY_COMPARE(QApplication::focusWidget(), document->page());
        };
        auto* const bar = program.findChild<QTabBar*>();
        click(bar, bar->tabRect(0).center());
        program.commands().run(lm::dockRightCommand);
        // After docking, the view's parent is the dock, and the point lies in its title.
        click(document->GetMainView()->parentWidget(), {20, 5});
    }

    void whatTheRibbonOpensHasTheKeys()
    {
        Program program;
        PassageDoc* const detached = program.open();
        program.floatView(detached);
        QTRY_COMPARE(QApplication::focusWidget(), detached->page());
        // The main window is in front while the detached document is still the active one. Leaving
        // the ribbon sends the keys back there, and that may arrive late.
        program.activateWindow(); // as the letters of the ribbon do
        program.setFocus();
        program.leaveRibbon();
        PassageDoc* const opened = program.open();
        // The way back to the detached window must not win over the document that was opened after
        // it.
        QTest::qWait(300);
        QCOMPARE(GetActiveDocument(), opened);
        QCOMPARE(QApplication::focusWidget(), opened->page());
    }

    void whoComesBackToAMovedTabWritesOnWhereHeWas()
    {
        Program program;
        QVERIFY(QTest::qWaitForWindowActive(&program));
        PassageDoc* const written = program.open();
        QLineEdit note(written->GetMainView());
        note.show();
        note.setFocus();
        PassageDoc* const read = program.open();
        // The other group gives the view a new parent, and Qt forgets the focus of a widget that
        // is taken out of its window's order.
        program.tabs().MoveToNewWorkspace(written->GetMainView(), 1);
        program.documents().activate(read);
        program.documents().activate(written);
        QCOMPARE(QApplication::focusWidget(), &note);
    }

    void aLayoutBringsBackWhatWasInFront()
    {
        Program program;
        PassageDoc* const inTabs = program.open();
        PassageDoc* const detached = program.open();
        QVERIFY(QTest::qWaitForWindowActive(&program));
        program.floatView(detached);
        program.documents().activate(inTabs);
        QTRY_COMPARE(QApplication::focusWidget(), inTabs->page());
        const QByteArray layout = program.SaveDockingLayout();
        // Hidden, so that loading the layout has to show it again, which is when a window could
        // take the keys.
        detached->page()->window()->hide();
        // A key that is pressed while one window takes the keys from the other reaches neither.
        struct Takers : QObject {
            int count = 0;
            bool eventFilter(QObject* window, QEvent* event) override
            {
                // Counts the windows that are shown and would become active by it. Qt marks a
                // window that is shown without being activated with this property; widgets send
                // Show as well, but are no windows of the system.
                count += event->type() == QEvent::Show && window->isWindowType() &&
                         !window->property("_q_showWithoutActivating").toBool();
                // Only looks on, and every event goes its way.
                return false;
            }
        } takers;
        // Installed just before the loading, so that the windows shown until now don't count. Qt
        // drops the filter when the object ends with the test.
        qApp->installEventFilter(&takers);
        QVERIFY(program.LoadDockingLayout(layout));
        QCOMPARE(takers.count, 0);
        QVERIFY(detached->page()->window()->windowHandle()->isVisible());
        // Even if the window does become active, the keys have to come back to the document that
        // was in front when the layout was saved.
        detached->page()->window()->activateWindow(); // as the system does with one that is shown
        QTRY_COMPARE(QApplication::focusWidget(), inTabs->page());
        QTest::qWait(300);
        QCOMPARE(QApplication::focusWidget(), inTabs->page());
        QCOMPARE(GetActiveDocument(), inTabs);
    }

    void aPaneComesForwardWhicheverWasRaisedLast()
    {
        Program program;
        for (const int id : {1, 2}) {
            program.addPane({.id = id, .title = "Pane", .create = [] { return new QWidget; }});
            program.showPane(id);
        }
        program.tabifyDockWidget(program.pane(1), program.pane(2));
        // Both share one place, and showing one that was hidden must bring it to the front. The
        // last step does so for the pane that was in front already.
        for (const int id : {2, 1, 2, 2}) {
            program.showPane(id, false);
            program.showPane(id);
            QTRY_VERIFY(lm::isInSight(*program.pane(id)));
        }
    }

    void aNewPaneLeavesRoomToReadInASmallWindow()
    {
        Program program;
        program.resize(660, 500);
        program.open();
        const auto right = Qt::RightDockWidgetArea;
        program.addPane({.id = 1, .title = "Map", .create = [] { return new QWidget; }, .area = right});
        program.showPane(1);
        // A third of 660 pixels is 220. The text keeps the rest.
        QTRY_VERIFY(program.pane(1)->width() <= program.width() / 3);
    }

    /// Its lower edge would lie below the screen.
    void manyPanesDoNotMakeTheWindowTaller()
    {
        const std::vector<int> panes{1, 2, 3, 4, 5};
        for (const int height : {300, 320, 340, 360, 380, 400}) { // in some, there would be room but for the tabs
            Program program;
            program.resize(660, height);
            program.open();
            for (const int id : panes)
                program.addPane(
                    {.id = id, .title = "Pane", .create = [] { return new QWidget; }, .area = Qt::RightDockWidgetArea});
            // Shown, hidden and shown again, as a pane that comes back finds other neighbours than
            // one that is new.
            for (const bool isShown : {true, false, true})
                for (const int id : panes) {
                    program.showPane(id, isShown);
                    // The layout is done when events are processed. A window that has grown shows
                    // it only after that.
                    QCoreApplication::processEvents();
                    QCOMPARE(program.height(), height);
                }
        }
    }

    void panesLeaveADockedWindowRoomToReadIn()
    {
        Program program;
        program.resize(1000, 700);
        program.open();
        PassageDoc* const document = program.open();
        program.commands().run(lm::dockRightCommand);
        // Makes the docked document 450 pixels wide; the 430 below leave room for its frame.
        program.resizeDocks({program.findChild<lm::ViewDock*>()}, {450}, Qt::Horizontal);
        QTRY_VERIFY(document->page()->width() > 430);
        for (const int id : {1, 2, 3, 4}) {
            program.addPane(
                {.id = id, .title = "Pane", .create = [] { return new QWidget; }, .area = Qt::RightDockWidgetArea});
            // Each pane comes to the same side as the document and wants a share of its height.
            // Below 180 pixels they have to find another place.
            program.showPane(id);
            QCoreApplication::processEvents();
            QVERIFY(document->page()->height() >= 180);
            QVERIFY(document->page()->width() > 430);
        }
        // The room was not gained by making the window taller.
        QCOMPARE(program.height(), 700);
    }

    void aWindowDockedBesideAPaneHasRoomToReadIn()
    {
        Program program;
        program.resize(1000, 700);
        program.addPane(
            {.id = 1, .title = "Pane", .create = [] { return new QWidget; }, .area = Qt::RightDockWidgetArea});
        program.showPane(1);
        QCoreApplication::processEvents();
        program.open();
        const PassageDoc* const document = program.open();
        // The reverse of the test before: the pane is there first, and it is the document that has
        // to find its room.
        program.commands().run(lm::dockRightCommand);
        QCoreApplication::processEvents();
        QCOMPARE_GE(document->page()->height(), 180);
    }

    void aDockedWindowIsAsLowAsItsUserWants()
    {
        Program program;
        program.resize(1000, 768);
        program.addPane({.id = 1, .title = "Pane", .create = [] { return new QWidget; }});
        program.open();
        QList<QDockWidget*> docks;
        for (int i = 0; i < 3; ++i) {
            const PassageDoc* const document = program.open();
            program.commands().run(lm::dockRightCommand);
            // The view's parent is the dock that was just made for it.
            docks += qobject_cast<QDockWidget*>(document->GetMainView()->parentWidget());
        }
        // The last one gets 110 pixels, less than the 180 that a document has when it is newly
        // docked. What the reader has set himself is respected.
        program.resizeDocks(docks, {300, 300, 110}, Qt::Vertical);
        QCoreApplication::processEvents();
        QCOMPARE_LT(docks.back()->height(), 130);
        // Another pane gives the docks a reason to be arranged again, in which the low one must
        // not be raised.
        program.showPane(1);
        QCoreApplication::processEvents();
        QCOMPARE_LT(docks.back()->height(), 130);
        // Nor does fitting them turn the low one into a tab behind its neighbour.
        lm::fitDocks(program);
        for (const QDockWidget* const docked : docks)
            QVERIFY(lm::isInSight(*docked));
    }

    void aNewPaneIsWideEnoughBesideANarrowOne()
    {
        Program program;
        // In the second round there is already a pane on that side, made narrow by the first one,
        // and the new pane must not take over its width.
        for (const int id : {1, 2}) {
            program.addPane(
                {.id = id, .title = "Pane", .create = [] { return new QWidget; }, .area = Qt::RightDockWidgetArea});
            program.showPane(id);
            QCoreApplication::processEvents();
            QCOMPARE_GE(program.pane(id)->width(), 300);
            // Asks for 150; the content may need a little more, so the check is for less than 200.
            program.resizeDocks({program.pane(id)}, {150}, Qt::Horizontal);
            QCoreApplication::processEvents();
            QCOMPARE_LT(program.pane(id)->width(), 200);
        }
    }

    void panesKeepTheirSizesBesideADockedWindow()
    {
        Program program;
        program.addPane({.id = 1, .title = "Library", .create = [] { return new QWidget; }});
        program.showPane(1);
        program.resizeDocks({program.pane(1)}, {240}, Qt::Horizontal);
        program.open();
        program.open();
        program.commands().run(lm::dockRightCommand);
        // A few pixels may go to the handles between the docks.
        QTRY_VERIFY(qAbs(program.pane(1)->width() - 240) < 5);
    }

    void aWindowKeepsItsPageWhereverItGoes()
    {
        Program program;
        program.open();
        PassageDoc* const document = program.open();
        QPlainTextEdit* const page = document->page();
        // Stands for the place in the text. It would be lost if a move made a new page instead of
        // taking the old one along.
        page->verticalScrollBar()->setValue(100);

        lm::Commands& commands = program.commands();
        commands.run(lm::dockBottomCommand);
        QVERIFY(program.dockId(document));
        // A document outside the tabs has the position that a CLMWorkspaceInfo begins with.
        QCOMPARE(program.tabs().GetTabPosition(page), CLMWorkspaceInfo());
        QVERIFY(page->isVisible());

        commands.run(lm::detachCommand);
        // Detached, the page belongs to a window of its own.
        QVERIFY(page->window() != &program);
        QVERIFY(page->isVisible());

        commands.run(lm::attachCommand);
        QVERIFY(!program.dockId(document));
        program.tabs().MoveToNewWorkspace(page, 1);
        QCOMPARE(program.tabs().GetTabPosition(page), (CLMWorkspaceInfo{1, 0}));
        QVERIFY(page->isVisible());
        // Still where it was, after the dock, the window of its own, the tabs and another group.
        QCOMPARE(page->verticalScrollBar()->value(), 100);

        commands.run(lm::closeCommand);
        // It was the only tab in the second group, which goes with it.
        QCOMPARE(program.tabs().GetWorkspaceCount(), 1);
        QCOMPARE(program.documents().all().size(), size_t(1));
        QVERIFY(GetActiveDocument());
    }

    void whatIsInFrontClosesFirst()
    {
        Program program;
        program.open();
        // A window that the main one knows nothing about. The command closes whatever is active,
        // unless that is the main window or a document's own.
        QWidget help;
        help.show();
        help.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&help));
        program.commands().run(lm::closeCommand);
        QVERIFY(!help.isVisible());
        // A pane may float as well, and is then closed before any document.
        program.floatPane(windowListPane, {200, 200, 300, 200});
        QDockWidget* const pane = program.pane(windowListPane);
        pane->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(pane));
        program.commands().run(lm::closeCommand);
        QVERIFY(!pane->isVisible());
        // Two runs of the command have closed the help and the pane, and the document is still
        // there.
        QCOMPARE(program.documents().all().size(), size_t(1));
        // With nothing in front of it, the same command now closes the document.
        program.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&program));
        program.commands().run(lm::closeCommand);
        QVERIFY(program.documents().all().empty());
    }

    void aKeyThatCanDoNothingSaysSo()
    {
        Program program;
        QVERIFY(QTest::qWaitForWindowActive(&program));
        QTRY_VERIFY(!program.commands().action(lm::closeCommand)->isEnabled());
        // A disabled action without a shortcut. It must not be taken for the one that the unknown
        // key below was meant for.
        QAction withoutKey("Without a key");
        withoutKey.setEnabled(false);
        program.addAction(&withoutKey);
        // Its code is 0, so it equals no shortcut, and there is nothing to report.
        QKeyEvent unknown(QEvent::KeyPress, 0, Qt::NoModifier); // the keyboard's layout has no sign for it
        QApplication::sendEvent(&program, &unknown);
        QCOMPARE(program.statusBar()->currentMessage(), QString());
        // The shortcut's action is disabled, and Qt would let the key pass in silence.
        QTest::keySequence(&program, QKeySequence::Close);
        QCOMPARE(program.statusBar()->currentMessage(), "Close isn't possible here");
    }

    void aListThatCopiesANameDoesNotSayThatItCannot()
    {
        Program program;
        // It has the same shortcut as the list's own copying, and is disabled.
        QAction copy("Copy");
        copy.setShortcut(QKeySequence::Copy);
        copy.setEnabled(false);
        program.addAction(&copy);
        // On the stack after the program, so it is destroyed first.
        QListWidget list(&program);
        list.addItem("John 1:14");
        list.setCurrentRow(0);
        list.show();
        list.setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&program));
        // Qt's item views copy the current item's text themselves. The key has done something, and
        // no message may deny it.
        QTest::keySequence(&list, QKeySequence::Copy);
        QCOMPARE(QApplication::clipboard()->text(), "John 1:14");
        QCOMPARE(program.statusBar()->currentMessage(), "");
    }

    void closingADockedWindowClosesItsDocument()
    {
        Program program;
        PassageDoc* const document = program.open();
        program.dockView(document);
        // The page's parent is the dock, which is closed here as by the cross in its title.
        document->page()->parentWidget()->close();
        QVERIFY(program.documents().all().empty());
        QVERIFY(!GetActiveDocument());
    }

    void closingADockedWindowLeavesTheTabsAsTheyAre()
    {
        Program program;
        const std::vector<PassageDoc*> documents{program.open(), program.open(), program.open()};
        // The document in front isn't the neighbour of the one that is docked, so choosing the
        // nearest tab would be noticed.
        program.documents().activate(documents[0]);
        program.dockView(documents[2]);
        QVERIFY(program.documents().close(documents[2]));
        QCOMPARE(GetActiveDocument(), documents[0]);
    }

    void aStudyViewReplacesItsOwnDocks()
    {
        Program program;
        program.open();
        program.dockView(program.open(), Qt::BottomDockWidgetArea);
        CLMStudyView view;
        // Taken from the same window to which it is applied, so its docks exist already and have
        // to make way for the new ones.
        view.Capture(program);
        QStringList problems;
        QVERIFY(view.Apply(program, problems));
        CLMDocBase* const active = GetActiveDocument();
        // Asked of the document that is active now, since the one from before has been replaced.
        QVERIFY(program.dockId(active));
        auto* const dock = static_cast<QDockWidget*>(active->GetMainView()->parentWidget());
        QCOMPARE(program.dockWidgetArea(dock), Qt::BottomDockWidgetArea);
    }

    void aStudyViewLeavesTheWindowAsLargeAsItIs()
    {
        Program program;
        const QSize size(1000, 400);
        program.resize(size);
        // Six docks on three sides, in a window that is only 400 pixels high, need more than there
        // is and would push its edges outwards.
        for (int i = 0; i < 2; ++i)
            for (const int side : {lm::dockLeftCommand, lm::dockRightCommand, lm::dockTopCommand}) {
                program.open();
                program.commands().run(side);
            }
        // The layout works on after the last command, and the size has to be right when it has
        // finished.
        QTest::qWait(100);
        QCOMPARE(program.size(), size);
        CLMStudyView view;
        view.Capture(program);
        QStringList problems;
        QVERIFY(view.Apply(program, problems));
        QTest::qWait(100);
        QCOMPARE(program.size(), size);
    }

    void allWindowsCloseOrNone()
    {
        Program program;
        PassageDoc* const kept = program.open();
        program.open();
        // Makes the document refuse to close, as one would with changes that the reader wants to
        // keep.
        kept->isKept = true;
        QVERIFY(!program.documents().closeAll());
        // The other one would have agreed, but is still open: nothing is closed until everyone has
        // been asked.
        QCOMPARE(program.documents().all().size(), 2u);
        kept->isKept = false;
        QVERIFY(program.documents().closeAll());
        QVERIFY(program.documents().all().empty());
    }

    /// By another program, while the question is on the screen.
    void whatOpensDuringAQuestionIsAskedToo()
    {
        Program program;
        PassageDoc* const first = program.open();
        // Called when this document is asked whether it may close. During that, ten more are
        // opened, and they refuse.
        first->whenAsked = [&] {
            first->whenAsked = {};
            for (int i = 0; i < 10; ++i)
                program.open()->isKept = true;
        };
        QVERIFY(!program.documents().closeAll());
        // The first one and the ten new ones. Had only the list from the beginning been asked, the
        // first would be closed.
        QCOMPARE(program.documents().all().size(), 11u);
    }

    void aTabIsDraggedToTheEdgeOfItsGroup()
    {
        Program program;
        QWidget* const page = program.open()->page();
        QLineEdit note(program.open()->page());
        // Has the keys before the drag and must have them afterwards, though the press on a tab
        // takes them away.
        note.show();
        note.setFocus();
        QTRY_VERIFY(note.hasFocus());
        auto* const group = program.findChild<QTabWidget*>();
        QTabBar* const bar = group->findChild<QTabBar*>();
        const QPoint start = bar->tabRect(0).center();
        // 20 pixels from the group's right edge and halfway down, in the bar's coordinates, as the
        // bar receives the moves.
        const QPoint end = bar->mapFromGlobal(group->mapToGlobal(QPoint(group->width() - 20, group->height() / 2)));
        // Sent to the window, so that the focus changes as with a real press.
        QTest::mousePress(program.windowHandle(), Qt::LeftButton, {}, bar->mapTo(&program, start));
        QTRY_VERIFY(!note.hasFocus());
        const auto drag = [bar](const QPoint& place) {
            // No button has changed during a move, but the left one is held down, and without that
            // it would be no drag.
            QMouseEvent move(QEvent::MouseMove, place, bar->mapToGlobal(place), Qt::NoButton, Qt::LeftButton, {});
            QCoreApplication::sendEvent(bar, &move);
        };
        // First out of the bar downwards, so that it isn't taken for a change of the tabs' order,
        // and then to the edge.
        drag(start + QPoint(0, 40));
        drag(end);
        QTest::mouseRelease(bar, Qt::LeftButton, {}, end);
        // The tab is the first one in a new group.
        QCOMPARE(program.tabs().GetTabPosition(page), (CLMWorkspaceInfo{1, 0}));
        // Dropped at the right edge, the new group lies beside the old one and not below it.
        QVERIFY(!program.tabs().IsHorizSplit());
        QTRY_VERIFY(note.hasFocus());
    }

    void aCrossThatComesUnderThePointerClosesNothingAtFirst()
    {
        Program program;
        program.open();
        program.open();
        auto* const group = program.findChild<QTabWidget*>();
        QTabBar* const bar = group->findChild<QTabBar*>();
        const QPoint place = bar->tabRect(1).center();
        // The pointer really has to be there, since the program can only tell from its place
        // whether the cross has come to it by itself.
        QCursor::setPos(bar->mapToGlobal(place));
        QTest::mouseClick(bar, Qt::LeftButton, {}, place);
        // As if the bar had moved after the click, and the second click of a hasty hand had met a
        // cross.
        emit bar->tabCloseRequested(0);
        QCOMPARE(group->count(), 2);
        // The same once more is taken as meant.
        emit bar->tabCloseRequested(0);
        QTRY_COMPARE(group->count(), 1);
    }

    void commandsGoToTheActiveDocumentFirst()
    {
        Program program;
        int answered = 0;
        QAction* const action = program.commands().action(verseCommand);
        // Without a document nobody answers this command.
        QTRY_VERIFY(!action->isEnabled());

        PassageDoc* const document = program.open();
        QTRY_VERIFY(action->isEnabled());
        action->trigger();
        // The document has carried it out and moved to that verse.
        QCOMPARE(document->GetTitle(), QString("John 3:16"));

        // Now the main window has an answer of its own to the same command.
        program.commands().add(verseCommand, action->text(), {[&] { ++answered; }});
        action->trigger();
        // The document still comes first.
        QCOMPARE(answered, 0);
        // With it gone, the command falls to the main window.
        program.documents().close(document);
        action->trigger();
        QCOMPARE(answered, 1);
    }

    void aPassageMovesTheWindowsThatFollow_data()
    {
        // mode is 0 for each window by its own choice, 1 for all and 2 for none. A window follows
        // if the passage is forced, if the mode is 1, or if the mode is 0 and its own switch is
        // on.
        QTest::addColumn<int>("mode");
        QTest::addColumn<bool>("own");
        QTest::addColumn<bool>("force");
        QTest::addColumn<bool>("follows");
        QTest::newRow("individual, on") << 0 << true << false << true;
        QTest::newRow("individual, off") << 0 << false << false << false;
        QTest::newRow("individual, off, asked for") << 0 << false << true << true;
        QTest::newRow("all") << 1 << false << false << true;
        QTest::newRow("none") << 2 << true << false << false;
        QTest::newRow("none, asked for") << 2 << true << true << true;
    }
    void aPassageMovesTheWindowsThatFollow()
    {
        QFETCH(int, mode);
        QFETCH(bool, own);
        QFETCH(bool, force);
        QFETCH(bool, follows);
        Program program;
        PassageDoc* const sender = program.open();
        PassageDoc* const follower = program.open();
        // Acts on the active document, which is the follower, as it was opened last.
        if (!own)
            program.commands().run(lm::toggleSyncCommand);
        SetGlobalSyncMode(SyncMode(mode));
        others().SyncLocation(passage(4, 7), sender, force);
        // Whoever sends a passage isn't moved by it.
        QCOMPARE(sender->GetTitle(), QString("John 1:1"));
        QCOMPARE(follower->GetTitle(), QString(follows ? "John 4:7" : "John 1:1"));
    }

    void panesAreMadeWhenTheyAreSeen()
    {
        Program program;
        program.open();
        QDockWidget* const pane = program.pane(windowListPane);
        // The dock is there from the start, but its content isn't made before someone looks at it.
        QVERIFY(!pane->widget());
        program.commands().run(windowListCommand);
        QVERIFY(pane->isVisible());
        // One row for the one document that was opened before the list existed.
        QCOMPARE(qobject_cast<QListWidget*>(pane->widget())->count(), 1);
        // The check mark follows the pane a little later.
        QTRY_VERIFY(program.commands().action(windowListCommand)->isChecked());
        program.commands().run(windowListCommand);
        QVERIFY(!pane->isVisible());
    }

    void everythingIsBackAfterARestart()
    {
        {
            // Closed at the end of this block, so that the second one starts from what was saved
            // and nothing else.
            Program program;
            program.open();
            program.open()->OnSync(passage(3, 16), true);
            PassageDoc* const right = program.open();
            right->OnSync(passage(5, 24), true);
            // Must come back switched off, which is checked below.
            right->SetSyncEnabled(false);
            program.tabs().MoveToNewWorkspace(right->page(), 1);
            program.tabs().SetWorkspaceSizes({0.7, 0.3});
            PassageDoc* const docked = program.open();
            docked->OnSync(passage(21, 25), true);
            program.dockView(docked, Qt::BottomDockWidgetArea);
            PassageDoc* const floating = program.open();
            floating->OnSync(passage(10, 11), true);
            program.floatView(floating);
            program.showPane(windowListPane);
            // Neither the last one opened nor a window of its own, so coming back to it can't be
            // chance.
            program.documents().activate(program.documents().all().front());
            CLMStudyView view;
            view.Capture(program);
            view.CaptureThumbnail(program);
            QVERIFY(view.Save());
        }
        // In this mode windows don't follow a passage, so the places below have to be restored by
        // other means.
        CLMSettings::Instance()->m_globalsyncmode = 2;
        Program program(false);
        CLMStudyView view;
        QVERIFY(view.Load());
        QCOMPARE(view.GetThumbnail().size(), QSize(320, 240));
        QStringList problems;
        // A file that isn't there: it is reported, and the other documents come back nevertheless.
        view.m_documents.push_back({.m_strFileName = "/gone/book.zid"});
        QVERIFY(view.Apply(program, problems));
        QCOMPARE(problems.size(), 1);
        QVERIFY(problems.front().contains("/gone/book.zid"));
        // It has its place until the file is back, and the user hears of it once.
        view.Capture(program);
        QCOMPARE(view.m_documents.front().m_strFileName, "/gone/book.zid");
        QVERIFY(view.Apply(program, problems));
        QCOMPARE(problems.size(), 1);
        program.show();

        QStringList windows;
        for (const CLMDocBase* const document : program.documents().all()) {
            // -1 stands for a document that is in no group, because it is docked or has its own
            // window.
            const CLMWorkspaceInfo place = program.tabs().GetTabPosition(document->GetMainView());
            windows << QString("%1 in %2,%3")
                           .arg(document->GetTitle())
                           .arg(place.m_lWorkspaceIndex)
                           .arg(place.m_lWorkspaceTabIndex);
        }
        QCOMPARE(windows, QStringList({"John 21:25 in -1,-1", "John 10:11 in -1,-1", "John 1:1 in 0,0",
                                       "John 3:16 in 0,1", "John 5:24 in 1,0"}));
        // The last in the list is the one in the second group.
        QVERIFY(!program.documents().all().back()->IsSyncEnabled());
        const auto dockOf = [&program](int document) {
            return static_cast<QDockWidget*>(program.documents().all()[document]->GetMainView()->parentWidget());
        };
        // The first two in the list are the docked and the floating one, in this order.
        QCOMPARE(program.dockWidgetArea(dockOf(0)), Qt::BottomDockWidgetArea);
        QVERIFY(!dockOf(0)->isFloating());
        QVERIFY(dockOf(1)->isFloating() && dockOf(1)->isVisible());
        QVERIFY(program.pane(windowListPane)->isVisible());
        QCOMPARE(GetActiveDocument()->GetTitle(), QString("John 1:1"));
        // The sizes are rounded to pixels, so they can't be compared exactly.
        QVERIFY(std::abs(program.tabs().GetWorkspaceSizes().front() - 0.7) < 0.02);
    }

    void windowsOfTheirOwnKeepTheirOrderAfterARestart()
    {
        Program program;
        for (const int chapter : {1, 2, 3}) {
            PassageDoc* const document = program.open();
            document->OnSync(passage(chapter, 1), true);
            // No group and no tab tells these windows apart, so their order rests on the ids of
            // their docks alone.
            program.floatView(document);
        }
        const auto titles = [&program] {
            QStringList all;
            for (const CLMDocBase* const document : program.documentsInOrder())
                all << document->GetTitle();
            return all;
        };
        const QStringList before = titles();
        // Another one is in front than the one opened last, and that must not change the order.
        program.documents().activate(program.documents().all().front());
        CLMStudyView view;
        view.Capture(program);
        QStringList problems;
        QVERIFY(view.Apply(program, problems));
        QCOMPARE(titles(), before);
    }

    void whoClosesAWindowIsBackWhereHeWorkedAfterARestart()
    {
        Program program;
        for (const int chapter : {1, 2, 3})
            program.open()->OnSync(passage(chapter, 1), true);
        const std::vector<CLMDocBase*> all = program.documents().all();
        // Taken before the view is applied, after which the pointers in the list may no longer be
        // valid.
        const QString before = all[0]->GetTitle();
        // The first one is used before the last one, and the one between them isn't used again.
        program.documents().activate(all[0]);
        program.documents().activate(all[2]);
        CLMStudyView view;
        view.Capture(program);
        QStringList problems;
        QVERIFY(view.Apply(program, problems));
        QVERIFY(program.documents().close(GetActiveDocument()));
        QCOMPARE(GetActiveDocument()->GetTitle(), before);
    }

    /// A passage that is typed at once would go to the first window that there is.
    void windowsOfTheirOwnComeWithTheMainOneAndStayInTheirPlaces()
    {
        Program program;
        program.floatView(program.open());
        CLMStudyView arrangement;
        arrangement.Capture(program);
        // Not shown yet, as at a start while the study view is being loaded.
        Program next(false);
        QStringList problems;
        QVERIFY(arrangement.Apply(next, problems));
        QWidget* const window = next.documents().all().front()->GetMainView()->window();
        QVERIFY(window != &next);
        // On the screen before the main window, it would be the first one to take the keys.
        QVERIFY(!window->windowHandle()->isVisible());
        // Where the layout has put it, before the system had a say.
        const QRect place = window->geometry();
        next.show();
        QTRY_VERIFY(window->windowHandle()->isExposed());
        // Its place has to be put right again after that.
        window->move(0, 0); // as the system does for a moment
        QTRY_COMPARE(window->geometry(), place);
    }

    void theSameTabIsInFrontWhateverDoesNotComeBack_data()
    {
        // front counts from 0, so 2 is "John 1:3"; gone lists the titles that don't come back.
        QTest::addColumn<int>("front");
        QTest::addColumn<QStringList>("gone");
        QTest::addColumn<QString>("found");
        QTest::newRow("all are back") << 2 << QStringList() << "John 1:3";
        // "John 1:3" was the third tab and is now the second, so the old number would lead to
        // "John 1:4".
        QTest::newRow("one before it is gone") << 2 << QStringList("John 1:2") << "John 1:3";
        // The active one itself is missing, and the next that is there takes its place.
        QTest::newRow("itself") << 1 << QStringList("John 1:2") << "John 1:3";
        // Nothing comes after "John 1:4", so the choice falls on the last one before it, and "John
        // 1:2" is gone as well.
        QTest::newRow("the last one") << 3 << QStringList({"John 1:2", "John 1:4"}) << "John 1:3";
    }
    void theSameTabIsInFrontWhateverDoesNotComeBack()
    {
        QFETCH(int, front);
        QFETCH(QStringList, gone);
        Program program;
        for (const int verse : {1, 2, 3, 4})
            program.open()->OnSync(passage(1, verse), true);
        program.documents().activate(program.documents().all()[front]);
        CLMStudyView view;
        view.Capture(program);
        // Taken out of the view, as if they couldn't be opened; the description holds the title.
        std::erase_if(view.m_documents, [&](const CLMStudyViewEntry& entry) {
            return gone.contains(QString::fromStdString(entry.m_strDesc));
        });
        QStringList problems;
        QVERIFY(view.Apply(program, problems));
        QTEST(GetActiveDocument()->GetTitle(), "found");
        // The tab in front and the active document have to be the same.
        QCOMPARE(program.tabs().GetCurrentTab(), GetActiveDocument()->GetMainView());
    }

    void hiddenTabsDoNotEndAMaximisedWindow()
    {
        const auto addPanes = [](Program& program) {
            for (const int id : {1, 2, 3})
                program.addPane({.id = id, .title = "Pane", .create = [] { return new QListWidget; }});
        };
        Program program;
        addPanes(program);
        for (const int id : {1, 2, 3})
            program.showPane(id);
        // Two panes share a place and are then hidden, so the layout holds tabs of which none can
        // be seen.
        program.tabifyDockWidget(program.pane(1), program.pane(2));
        program.showPane(1, false);
        program.showPane(2, false);
        QCoreApplication::processEvents();

        Program next(false);
        addPanes(next);
        // Much smaller than the window that the layout comes from, while the state says that it
        // will be maximised.
        next.resize(500, 300);
        next.setWindowState(Qt::WindowMaximized);
        QVERIFY(next.LoadDockingLayout(program.SaveDockingLayout()));
        next.show();
        QCoreApplication::processEvents();
        // The one pane that was open is back, and a hidden one stays hidden.
        QVERIFY(next.pane(3)->isVisible() && next.pane(1)->isHidden());
    }

    /// As after a start with larger letters.
    void panesThatNeedMoreRoomDoNotEndAMaximisedWindow()
    {
        // The height is the least that each list needs. The layout is saved with 20 and loaded
        // where it is 2000, so the saved sizes can't be kept.
        const auto addPanes = [](Program& program, int height) {
            for (const int id : {1, 2, 3}) {
                program.addPane({.id = id, .title = "Pane", .create = [height] {
                                     auto* const list = new QListWidget;
                                     list->setMinimumHeight(height);
                                     return list;
                                 }});
                program.showPane(id);
            }
        };
        Program program;
        addPanes(program, 20);

        Program next(false);
        addPanes(next, 2000);
        next.resize(500, 300);
        next.setWindowState(Qt::WindowMaximized);
        const QByteArray layout = program.SaveDockingLayout();
        QVERIFY(next.LoadDockingLayout(layout));
        next.show();
        // Loaded once more while the window is on the screen, which takes another way than before
        // it is shown.
        QVERIFY(next.LoadDockingLayout(layout));
        // Grows by 60 pixels in three steps, as a system may do it while it arranges the window.
        for (const int wider : {10, 20, 30}) {
            next.resize(next.size() + QSize(wider, wider));
            QCoreApplication::processEvents();
        }
        QVERIFY(next.pane(3)->isVisible());
    }

    void panesThatDoNotFitAreTabs()
    {
        const auto addPanes = [](Program& program) {
            for (int id = 1; id <= 9; ++id)
                program.addPane({.id = id, .title = "Pane", .create = [] { return new QListWidget; }});
        };
        // Counts the panes that can be seen; one that lies behind a tab doesn't count.
        const auto columnOf = [](Program& program) {
            int parts = 0;
            for (int id = 1; id <= 9; ++id)
                parts += lm::isInSight(*program.pane(id));
            return parts;
        };
        Program program;
        addPanes(program);
        const QSize size = program.size();
        for (int id = 1; id <= 9; ++id) {
            program.showPane(id);
            QCoreApplication::processEvents();
            QCOMPARE(program.size(), size);
            // The newest one is in sight, even when it had to be put into another one's place as a
            // tab.
            QVERIFY(lm::isInSight(*program.pane(id)));
        }
        // Not everything may become a tab as soon as it gets narrow: in this height, more than
        // three stand below each other.
        QCOMPARE_GT(columnOf(program), 3);

        Program smaller(false);
        addPanes(smaller);
        smaller.resize(800, 400);
        QVERIFY(smaller.LoadDockingLayout(program.SaveDockingLayout()));
        smaller.show();
        // With 400 pixels in height instead of 700, the same layout has to put more of them behind
        // each other.
        QTRY_COMPARE_LT(columnOf(smaller), 4);
        QCOMPARE(smaller.size(), QSize(800, 400));
    }

    void windowsOfAScreenThatIsGoneComeBackSideBySide()
    {
        Program program;
        std::vector<const QWidget*> windows;
        for (int i = 0; i < 2; ++i) {
            program.floatView(program.open());
            windows.push_back(GetActiveDocument()->GetMainView()->window());
        }
        // The screen that is left; the windows are moved 500 pixels beyond its right edge.
        const QRect screen = program.screen()->geometry();
        for (const QWidget* const window : windows)
            const_cast<QWidget*>(window)->setGeometry(screen.right() + 500, 50, 300, 300);
        // Its own layout, loaded again, names a place that no screen shows any more.
        QVERIFY(program.LoadDockingLayout(program.SaveDockingLayout()));
        for (const QWidget* const window : windows)
            QVERIFY(screen.contains(window->geometry()));
        // Both had the same place and would otherwise lie exactly on each other, the lower one
        // unseen.
        QVERIFY(windows[0]->pos() != windows[1]->pos());
    }

    void oneThatTheReaderHasLaidRightOverAnotherStaysThere()
    {
        Program program;
        // The same place for both again, but one on the screen. There is nothing to gather, so it
        // counts as chosen.
        constexpr QRect place(50, 60, 300, 250);
        for (int i = 0; i < 2; ++i) {
            program.floatView(program.open());
            GetActiveDocument()->GetMainView()->window()->setGeometry(place);
        }
        QVERIFY(program.LoadDockingLayout(program.SaveDockingLayout()));
        for (const CLMDocBase* const document : program.documents().all())
            QCOMPARE(document->GetMainView()->window()->geometry(), place);
    }

    void theyGoBackToItOnceItIsThereAgain()
    {
        Program program;
        std::vector<QWidget*> windows;
        for (const int left : {50, 500}) {
            program.floatView(program.open());
            windows.push_back(GetActiveDocument()->GetMainView()->window());
            windows.back()->setGeometry(left, 60, 300, 250);
        }
        // The signal alone, as the screen is in fact still there; the places from before have to
        // be remembered at this moment.
        emit qApp->screenRemoved(program.screen());
        for (QWidget* const window : windows)
            window->move(window->pos() + QPoint(20, 100)); // by the system
        constexpr int settled = 2'500;
        // Gives the windows time to come to rest, so that what the system moved isn't mixed up
        // with what the reader does next.
        QTest::qWait(settled);
        const QRect chosen(450, 120, 310, 260);
        // The button is down while the window moves, which tells the reader's hand from the
        // system's.
        QTest::mousePress(windows[1], Qt::LeftButton, {}, {50, 5}); // by the reader
        windows[1]->setGeometry(chosen);
        QTest::mouseRelease(windows[1], Qt::LeftButton, {}, {50, 5});
        emit qApp->screenAdded(program.screen());
        // The first one was moved by the system alone and returns. The second one stays where the
        // reader has put it since.
        QTRY_COMPARE(windows[0]->geometry(), QRect(50, 60, 300, 250));
        QCOMPARE(windows[1]->geometry(), chosen);
    }

    void aStartWithoutTheirScreenKeepsItInMind()
    {
        Program program;
        // The part of the layout from the floating panes to the end, as the rest may differ
        // between two savings.
        const auto placeIn = [](const QByteArray& layout) { return layout.mid(layout.indexOf("<FloatingPanes>")); };
        program.floatView(program.open());
        QWidget* const window = GetActiveDocument()->GetMainView()->window();
        window->setGeometry(program.screen()->geometry().right() + 500, 50, 300, 300);
        const QByteArray layout = program.SaveDockingLayout();
        QVERIFY(program.LoadDockingLayout(layout));
        // For now the window is where it can be seen.
        QVERIFY(program.screen()->geometry().contains(window->geometry()));
        // What is saved still names the old place. Otherwise one start without the screen would be
        // enough to lose it.
        QCOMPARE(placeIn(program.SaveDockingLayout()), placeIn(layout));
    }

    void theyComeBackBelowTheRibbonAsHighAsTheyWere()
    {
        Program program;
        // Low enough on the screen that the window's old top, at 50, would be above the ribbon.
        program.setGeometry(0, 150, 800, 600);
        program.floatView(program.open());
        QWidget* const window = GetActiveDocument()->GetMainView()->window();
        window->setGeometry(program.screen()->geometry().right() + 500, 50, 300, 300);
        gatherFloatingDocks(program);
        // Its top is moved to where the documents begin.
        QCOMPARE(window->geometry().y(), program.tabs().mapToGlobal(QPoint()).y());
        QCOMPARE(window->height(), 300);
    }

    void whatFloatedForTheMomentDoesNotComeBack()
    {
        Program program;
        // Shown in a small window of its own for the moment, which is no arrangement to keep.
        program.floatPane(windowListPane, {200, 200, 300, 200});
        const QByteArray layout = program.SaveDockingLayout();
        Program next;
        QVERIFY(next.LoadDockingLayout(layout));
        QVERIFY(!next.pane(windowListPane)->isVisible());
        // Who asks for the pane itself has it at its side, be the small window open or not.
        for (Program* const window : {&program, &next}) {
            window->commands().run(windowListCommand);
            QVERIFY(window->pane(windowListPane)->isVisible());
            QVERIFY(!window->pane(windowListPane)->isFloating());
            // Now that it is at its side, the same command puts it away.
            window->commands().run(windowListCommand);
            QVERIFY(!window->pane(windowListPane)->isVisible());
        }
    }

    void aDamagedLayoutIsNoLayout()
    {
        Program program;
        QByteArray layout = program.SaveDockingLayout();
        QVERIFY(program.LoadDockingLayout(layout));
        // A count in there, taken at its word, would keep the next start busy for minutes.
        const qsizetype panes = layout.indexOf("<DockPanes>") + 20;
        // Changes one character in the content behind the tag, and makes sure that it really is
        // another one. The length stays the same, so only its content can give the damage away.
        layout[panes] = layout[panes] == 'A' ? 'B' : 'A';
        QVERIFY(!program.LoadDockingLayout(layout));
        // This attribute keeps a widget off the screen. Left behind by the failed attempt, it
        // would make the pane invisible for good.
        QVERIFY(!program.pane(windowListPane)->testAttribute(Qt::WA_DontShowOnScreen));
    }

    void historyGoesBackToAPlace()
    {
        Program program;
        CLMHistoryManager& history = *LM::services().m_history;
        // The history is shared with the tests before, and the events are counted below.
        history.Clear();
        // Says how an event of this kind is replayed. It adds a new event for the place, as
        // opening a document does, but without an address.
        history.SetReplay(1000, [](const CLMHistoryEvent& event) {
            OpenDocumentFile("passage.lanternist")->OnSync(event.m_location, true);
            LM::services().m_history->AddEvent({.m_lType = 1000, .m_location = event.m_location});
            return true;
        });
        history.AddEvent({.m_lType = 1000, .m_location = passage(3, 16), .m_address = "John 3:16"});
        history.AddEvent({.m_lType = htOpenBook});
        // The sequence number and not the index names an event, because replaying changes the
        // order.
        const std::int32_t first = history.GetEvents().front().m_lSequence;

        QVERIFY(history.ReplayEvent(first));
        QCOMPARE(GetActiveDocument()->GetTitle(), QString("John 3:16"));
        // The replayed event has moved to the end instead of standing there twice.
        QCOMPARE(history.GetEvents().size(), size_t(2));
        // The new event brought no address, so it has taken over the one from the old event.
        QCOMPARE(history.GetEvents().back().m_address, QString("John 3:16"));
        // The two events had first and first + 1, so the new one gets the number after them.
        QCOMPARE(history.GetEvents().back().m_lSequence, first + 2);

        // Without a book there is no way back, and nothing is lost.
        QVERIFY(!history.ReplayEvent(first + 1));
        QCOMPARE(history.GetEvents().size(), size_t(2));
    }
};

QTEST_MAIN(MainWindowTest)
#include "MainWindowTest.moc"
