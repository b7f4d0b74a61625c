/*
 * Drives the real main window with keys, clicks and commands and looks at what a user would see.
 * Each test begins in a new window with two Bibles open, but the library and its data folder last
 * for the whole run, so what one test stores the next can find. A restart is close() followed by
 * start(); start() alone stands for a program that died. Modal dialogs block the test that opens
 * them, so their answers are queued beforehand with answerDialogs().
 */
#include "FrameLibrary.h"

#include "base/SafeFile.h"
#include "base/tests/FullDisk.h"
#include "core/AppPaths.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "core/UserArchive.h"
#include "frame/CustomizeDialog.h"
#include "frame/FrameCommands.h"
#include "frame/MainFrame.h"
#include "frame/Panes.h"
#include "frame/QuickFindBox.h"
#include "frame/StudyOpenDlg.h"
#include "frame/StudySaveDlg.h"
#include "kit/ReportTable.h"
#include "kit/Ribbon.h"
#include "kit/StatusBar.h"
#include "kit/TaskDialog.h"
#include "kit/Theme.h"
#include "locations/BookLocation.h"
#include "search/SearchStore.h"
#include "shell/CommandIds.h"
#include "shell/OpenDocument.h"
#include "studytools/WorkbookDialogs.h"
#include "userdata/AnnotationStore.h"
#include "views/BookSearch.h"
#include "views/PageDocument.h"
#include "web/WebScheme.h"
#include "web/WrittenText.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QEventLoop>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QPointer>
#include <QPushButton>
#include <QScreen>
#include <QTabBar>
#include <QTest>
#include <QTimer>

#include <set>

#include <sys/syscall.h>
#include <unistd.h>

using namespace lm;

/// How often the thread of the windows has waited for the disk.
static int waits = 0;

/// Takes the place of the system's own.
extern "C" int fdatasync(int file)
{
    // On Linux the main thread has the number of its process, so the comparison adds 1 there and 0
    // in other threads. The system call below still does the real work.
    waits += gettid() == getpid();
    return int(syscall(SYS_fdatasync, file));
}

namespace
{

using Panes = std::vector<int>;

QStringList titles(const MainWindow& window)
{
    QStringList titles;
    for (const CLMDocBase* const document : window.documents().all())
        titles += document->GetTitle();
    return titles;
}

// Asks whether a pane itself was hidden, not whether it can be seen, so one behind the tab of
// another counts too. The result has the order of the list below, and expected values must be
// written in that order.
Panes visiblePanes(const MainWindow& window)
{
    Panes panes;
    for (const int id : {libraryPane, indexPane, topicsPane, informationPane, tasksPane, historyPane})
        if (!window.pane(id)->isHidden())
            panes.push_back(id);
    return panes;
}

// A range of a single verse in book 1, Genesis: (2, 3) is Gen 2:3.
CLMLocationPtr genesis(std::uint32_t chapter, std::uint32_t verse)
{
    const BCV place(1, chapter, verse);
    return std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(BCVRange{place, place}));
}

// Takes the first button with exactly this text. The callers use the result unchecked, so a wrong
// text ends in a null pointer.
QPushButton* button(const QWidget& dialog, const QString& text)
{
    for (auto* const button : dialog.findChildren<QPushButton*>())
        if (button->text() == text)
            return button;
    return nullptr;
}

} // namespace

class MainFrameTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        applyTheme(Theme::blue);
        m_library = std::make_unique<FrameLibrary>();
    }
    void cleanupTestCase()
    {
        // The window goes before the library, because it uses services that the library releases.
        m_frame.reset();
        m_library.reset();
    }
    void init()
    {
        // The settings are replaced before the window is made, so that it starts with the defaults
        // and not with what another test has chosen.
        CLMSettings::Reset(std::make_unique<CLMSettings>());
        start();
        m_frame->documents().closeAll();
        m_frame->commands().run(defaultLayoutCommand); // another test's panes may have been saved in the middle of it
        // In the written library the first Bible is the ASV and the second the KJV. The ASV stands
        // at Gen 2:2, the KJV at 2:3 and, opened last, in front. Titles in the tests below depend
        // on this.
        const auto bibles = LM::services().m_library->FindBooksByCategory(ebcBibles);
        OpenBookById(bibles[0]->BOOKID)->OnSync(genesis(2, 2), true);
        OpenBookById(bibles[1]->BOOKID)->OnSync(genesis(2, 3), true);
    }

    void windowsThatAFullDiskDoesntTakeAreNotLostSilently()
    {
        m_frame->commands().run(tileVerticallyCommand);
        {
            // Lives until the end of the block, so the second close() finds room again.
            const FullDisk full(0);
            // Retry meets the same full disk and leads to a second question; Cancel there has to
            // keep the window open.
            answerDialogs({[](QDialog& question) { question.done(idRetry); },
                           [](QDialog& question) { question.done(idCancel); }});
            QVERIFY(!m_frame->close());
        }
        QVERIFY(m_frame->isVisible());
        QVERIFY(m_frame->close());
        start();
        // The two tiles are back, so the close that succeeded did store them.
        QCOMPARE(m_frame->tabs().GetWorkspaceCount(), 2);
    }

    void aLayoutFitsTheScreen()
    {
        // Fifty pixels more than the screen has. The layout has to maximise the window instead of
        // leaving its lower edge out of reach.
        m_frame->resize(780, m_frame->screen()->availableGeometry().height() + 50); // as many panes make it
        m_frame->commands().run(defaultLayoutCommand);
        QVERIFY(m_frame->isMaximized());
    }

    void everythingIsBackAfterARestart()
    {
        m_frame->commands().run(tileVerticallyCommand);
        m_frame->commands().run(hidePanesCommand);
        m_frame->showPane(historyPane);
        m_frame->resize(780, 700);
        // This ribbon is destroyed with its window in start(). What is checked afterwards has to
        // be looked up again.
        auto* const ribbon = m_frame->findChild<Ribbon*>();
        ribbon->setFolded(true);
        const QKeySequence key(Qt::CTRL | Qt::Key_J);
        // Print gets a new key, while the empty sequence takes the one of Copy away. Both kinds of
        // choice have to survive.
        m_frame->commands().setChosenKeys({{printCommand, key}, {copyCommand, {}}});
        ribbon->setQuickAccess({m_frame->commands().action(helpCommand)});
        const QStringList before = titles(*m_frame);

        QVERIFY(m_frame->close());
        start();
        QCOMPARE(titles(*m_frame), before);
        QCOMPARE(m_frame->tabs().GetWorkspaceCount(), 2);
        QCOMPARE(visiblePanes(*m_frame), Panes{historyPane});
        QCOMPARE(m_frame->size(), QSize(780, 700));
        QVERIFY(m_frame->findChild<Ribbon*>()->isFolded());
        QCOMPARE(m_frame->findChild<Ribbon*>()->quickAccess(), {m_frame->commands().action(helpCommand)});
        QCOMPARE(m_frame->commands().action(printCommand)->shortcut(), key);
        QVERIFY(m_frame->commands().action(copyCommand)->shortcut().isEmpty());
    }

    void keysGoToTheCommandThatWasSearchedFor()
    {
        m_frame->commands().setChosenKeys({});
        CustomizeDialog dialog(*m_frame, {{.title = "Home", .commands = {printCommand, copyCommand}}}, {}, {});
        // The first field searches for a command, the second takes the keys for the one found.
        const QList<QLineEdit*> fields = dialog.findChildren<QLineEdit*>();
        // No command fits this text, so the keys pressed next belong to nobody and the map stays
        // empty.
        fields[0]->setText("nothing");
        QTest::keyClick(fields[1], Qt::Key_J, Qt::ControlModifier);
        QVERIFY(dialog.keys().empty());
        fields[0]->setText(m_frame->commands().action(copyCommand)->iconText());
        QTest::keyClick(fields[1], Qt::Key_J, Qt::ControlModifier);
        QCOMPARE(dialog.keys(), (KeyMap{{copyCommand, QKeySequence(Qt::CTRL | Qt::Key_J)}}));

        // Those of another command, which were only tried, go back to it.
        QTest::keyClick(fields[1], Qt::Key_P, Qt::ControlModifier);
        // Taking Ctrl+P for Copy leaves Print with an empty entry. Once Copy moves on to Ctrl+J
        // that entry is gone, and the map holds Copy alone.
        QVERIFY(dialog.keys().at(printCommand).isEmpty());
        QTest::keyClick(fields[1], Qt::Key_J, Qt::ControlModifier);
        QCOMPARE(dialog.keys(), (KeyMap{{copyCommand, QKeySequence(Qt::CTRL | Qt::Key_J)}}));

        // They would no longer open a tab of the ribbon.
        QTest::keyClick(fields[1], Qt::Key_H, Qt::AltModifier);
        // Alt+H is refused and the earlier choice stays.
        QCOMPARE(dialog.keys().at(copyCommand), QKeySequence(Qt::CTRL | Qt::Key_J));

        // Of two that could have them back, the one that had them last gets them.
        m_frame->commands().setChosenKeys({{copyCommand, QKeySequence(Qt::CTRL | Qt::Key_P)}, {printCommand, {}}});
        CustomizeDialog again(*m_frame, {{.title = "Home", .commands = {closeAllCommand}}}, {}, {});
        QLineEdit* const field = again.findChildren<QLineEdit*>()[1];
        QTest::keyClick(field, Qt::Key_P, Qt::ControlModifier);
        QTest::keyClick(field, Qt::Key_Backspace);
        QCOMPARE(again.keys(), m_frame->commands().chosenKeys());
    }

    void panesBelowEachOtherKeepTheirHeights_data()
    {
        QTest::addColumn<bool>("isMaximized");
        QTest::newRow("normal") << false;
        QTest::newRow("maximised") << true;
    }
    void panesBelowEachOtherKeepTheirHeights()
    {
        QFETCH(const bool, isMaximized);
        // Reads m_frame at each call, so the same function measures the old window and the one
        // after the restart.
        const auto heights = [this] {
            std::vector<int> heights;
            for (const int id : {searchPane, topicsPane, libraryPane})
                heights.push_back(m_frame->pane(id)->height());
            return heights;
        };
        if (isMaximized)
            m_frame->showMaximized();
        m_frame->commands().run(topicalLayoutCommand);
        m_frame->showPane(searchPane);
        // The sizes are a request, which the main window fits into the room it has. That is why
        // the check below asks only for the lower topics pane and the higher library pane, not for
        // 150 and 250.
        m_frame->resizeDocks({m_frame->pane(topicsPane), m_frame->pane(libraryPane)}, {150, 250}, Qt::Vertical);
        QCoreApplication::processEvents();
        const std::vector<int> before = heights();
        QVERIFY(before[1] < before[2]);
        QVERIFY(m_frame->close());
        start();
        // Heights may still change while the window settles, so this waits for the right ones. The
        // second look, 200 ms later, catches a late event that would move them again.
        QTRY_COMPARE(heights(), before);
        QTest::qWait(200);
        QCOMPARE(heights(), before);
    }

    void anArrangementThatEndedTheStartIsKeptAside()
    {
        // Stores the arrangement of two documents, which the fresh start must not load but put
        // aside as a study view.
        QVERIFY(m_frame->close());
        start(CMainFrame::Arrangement::fresh);
        QCOMPARE(m_frame->documents().all().size(), 1U);
        QCOMPARE(studyViewEntries().size(), 1U);
        CLMStudyView former(studyViewEntries().front(), {});
        QVERIFY(former.Load());
        QCOMPARE(former.m_documents.size(), 2U);
        QVERIFY(m_frame->GetProblems().join(' ').contains(QString::fromStdString(former.m_name)));

        // That start was ended, too, before anybody could read it.
        QVERIFY(m_frame->close());
        // Takes away the stored arrangement of the last windows. What the next start reports can
        // then only come from the earlier one, whose message nobody has seen.
        RemoveUserArchiveEntry(CLMStudyView().m_strEntryName);
        start(CMainFrame::Arrangement::fresh);
        QVERIFY(!m_frame->GetProblems().isEmpty());
        // Cleans up, as the count of exactly one view above holds only if none is left over.
        RemoveUserArchiveEntry(former.m_strEntryName);
    }

    void theWindowIsAsLargeAsTheReaderMadeIt()
    {
        // More windows than fit side by side at this size, so that tiling has to put several into
        // one workspace.
        constexpr int windows = 9;
        while (m_frame->documents().all().size() < windows)
            QVERIFY(m_frame->documents().open(GetDocTypePseudoName(dtSearchResults)));
        m_frame->commands().run(hidePanesCommand);
        const QSize size(780, 700);
        m_frame->resize(size);
        // A text this long would push the window wider if the status bar claimed room for all of
        // it.
        m_frame->findChild<CLMStatusBar*>()->SetText(std::string(5000, 'x'));
        // Collects the documents in front of their workspaces; those behind another tab aren't
        // visible.
        const auto inSight = [this] {
            std::set<const CLMDocBase*> documents;
            for (const CLMDocBase* const document : m_frame->documents().all())
                if (document->GetMainView()->isVisible())
                    documents.insert(document);
            return documents;
        };
        std::set<const CLMDocBase*> before = inSight();
        for (const int command : {tileHorizontallyCommand, tileVerticallyCommand, tileHorizontallyCommand}) {
            m_frame->commands().run(command);
            QCoreApplication::processEvents();
            QCOMPARE(m_frame->size(), size);
            QVERIFY(m_frame->tabs().GetWorkspaceCount() > 1 && m_frame->tabs().GetWorkspaceCount() < windows);
            const std::set<const CLMDocBase*> now = inSight();
            // The number of workspaces may differ between two arrangements. Going from four to
            // two, the two in front must have been among the four; going back, the four must
            // include the two. Both sets are sorted by address, as std::ranges::includes needs.
            QVERIFY2(std::ranges::includes(now, before) || std::ranges::includes(before, now), "others are in front");
            before = now;
        }
    }

    void tiledWindowsKeepTheirOrder()
    {
        while (m_frame->documents().all().size() < 7)
            QVERIFY(m_frame->documents().open(GetDocTypePseudoName(dtSearchResults)));
        m_frame->resize(1000, 700);
        const std::vector<CLMDocBase*> before = m_frame->documentsInOrder();
        // Makes the order of use differ from the order of the tabs, so that a command which mixes
        // up the two is noticed.
        m_frame->documents().activate(before[2]);
        m_frame->documents().activate(before[5]);
        const std::vector<CLMDocBase*> recent = m_frame->documents().recent(); // who closes one is in the one before
        for (const int command : {tileVerticallyCommand, tileHorizontallyCommand, undockAllCommand}) {
            m_frame->commands().run(command);
            QCOMPARE(m_frame->documents().recent(), recent);
            // Tiling makes several workspaces, and undocking all leads back to one.
            QCOMPARE(m_frame->tabs().GetWorkspaceCount() > 1, command != undockAllCommand);
            QCOMPARE(m_frame->documentsInOrder(), before);
        }
        // Closing all asks first, and after No nothing may have been closed or moved.
        answerDialogs({[](QDialog& question) { question.done(idNo); }});
        m_frame->commands().run(closeAllCommand); // a letter beside the one he meant
        QCOMPARE(m_frame->documentsInOrder(), before);
    }

    void arrangesThePanes_data()
    {
        QTest::addColumn<int>("command");
        QTest::addColumn<Panes>("panes");
        // The panes are listed in the order in which visiblePanes() returns them.
        QTest::newRow("default") << int(defaultLayoutCommand) << Panes{libraryPane, indexPane, topicsPane};
        QTest::newRow("topical") << int(topicalLayoutCommand) << Panes{libraryPane, topicsPane, tasksPane};
        QTest::newRow("generic") << int(genericLayoutCommand) << Panes{libraryPane, tasksPane};
        QTest::newRow("none") << int(hidePanesCommand) << Panes{};
    }
    void arrangesThePanes()
    {
        QFETCH(int, command);
        QFETCH(Panes, panes);
        // A pane that belongs to none of the four arrangements, opened first so that one left
        // behind shows up in the comparison.
        m_frame->dockPane(historyPane, Qt::BottomDockWidgetArea);
        m_frame->commands().run(command);
        QCOMPARE(visiblePanes(*m_frame), panes);
        // A pane behind another tab isn't hidden but has an empty visible region. This asks for a
        // library pane that can really be seen.
        if (!panes.empty())
            QTRY_VERIFY(m_frame->pane(libraryPane)->isVisible() &&
                        !m_frame->pane(libraryPane)->visibleRegion().isEmpty());
    }

    void whoArrangesThePanesReadsOn()
    {
        for (const int id : {libraryPane, topicsPane}) {
            m_frame->commands().run(defaultLayoutCommand);
            m_frame->showPane(id);
            // Puts the keyboard into the pane. The change of layout then has to hand it back to a
            // document, or the reader's keys would go to a pane he has left.
            giveKeys(*m_frame->pane(id)->widget());
            QTRY_VERIFY(m_frame->pane(id)->isAncestorOf(QApplication::focusWidget()));
            m_frame->commands().run(commentaryLayoutCommand);
            QTRY_VERIFY(m_frame->documentOf(QApplication::focusWidget()));
        }
    }

    void tabsLeadToTheirPanes()
    {
        // The last of the three shows the library and the tasks. The ones before it are run to see
        // whether tab bars of theirs remain.
        for (const int command : {commentaryLayoutCommand, bibleLayoutCommand, genericLayoutCommand}) {
            m_frame->commands().run(command);
            QCoreApplication::processEvents();
        }
        int tabs = 0;
        // Qt makes the tab bars of docked panes direct children of the main window, so bars deeper
        // inside are left out.
        for (QTabBar* const bar : m_frame->findChildren<QTabBar*>(Qt::FindDirectChildrenOnly)) {
            for (int tab = 0; bar->isVisible() && tab < bar->count(); ++tab, ++tabs) {
                const QPoint place = bar->mapTo(m_frame.get(), bar->tabRect(tab).center());
                // Clicks whatever widget lies at that place. If something covers the tab, it gets
                // the click and the pane stays behind.
                QTest::mouseClick(m_frame->childAt(place), Qt::LeftButton, {}, bar->tabRect(tab).center());
                const int id = bar->tabText(tab) == "Library" ? libraryPane : tasksPane;
                QVERIFY(!m_frame->pane(id)->visibleRegion().isEmpty());
            }
        }
        // One tab for each of the two panes. The count also fails if no bar was visible and the
        // loop checked nothing.
        QCOMPARE(tabs, 2);
    }

    void panesTakenOutHideNoneOfThem()
    {
        m_frame->commands().run(defaultLayoutCommand);
        std::vector<QRect> places;
        for (const int id : {libraryPane, indexPane}) {
            m_frame->showPane(id);
            // The name that Qt gives to the button in the title bar of a dock. A click on it takes
            // the pane out as a user would.
            m_frame->pane(id)->findChild<QAbstractButton*>("qt_dockwidget_floatbutton")->click();
            places.push_back(m_frame->pane(id)->geometry());
        }
        QVERIFY(m_frame->pane(indexPane)->isFloating());
        // The second pane taken out must not cover the first.
        QVERIFY(!places[0].intersects(places[1]));
        m_frame->commands().run(defaultLayoutCommand);
        QVERIFY(!m_frame->pane(libraryPane)->isFloating());
    }

    void aWindowOfItsOwnIsWhereItWasMovedWhenTheProgramDied()
    {
        constexpr int untilSaved = 3000;
        // Looks the dock up at each call, as the one from before the restart is gone with its
        // window.
        const auto dock = [this] {
            return static_cast<QDockWidget*>(m_frame->documents().all().front()->GetMainView()->parentWidget());
        };
        m_frame->floatView(m_frame->documents().all().front());
        // Lets the storing caused by taking the window out pass first. The move below must then
        // lead to storing by itself.
        QTest::qWait(untilSaved);
        // Left +60, top -40, right +30, bottom -70: the window moves and loses 30 pixels in width
        // and in height, so place and size are both put to the test.
        const QRect place = dock()->geometry().adjusted(60, -40, 30, -70);
        dock()->setGeometry(place);
        QTest::qWait(untilSaved);
        start(); // it wasn't closed
        QVERIFY(dock()->isFloating());
        QCOMPARE(dock()->geometry(), place);
    }

    void theReaderWaitsForNoDiskWhileHisWindowsAreStored()
    {
        constexpr int untilSaved = 3000;
        // What init() has changed is stored in this time; otherwise it might be taken for the
        // effect of the resizing.
        QTest::qWait(untilSaved);
        const QString file = CLMAppPaths().GetUserArchiveFile();
        const QByteArray before = readFile(file);
        // Set back just before the change, so that waiting during the start doesn't count.
        waits = 0;
        m_frame->resize(790, 710);
        // The file has changed, so something was stored, and the zero below can't come from
        // nothing having happened.
        QTRY_VERIFY_WITH_TIMEOUT(readFile(file) != before, 20'000);
        QCOMPARE(waits, 0);
    }

    void keepsStudyViewsByName()
    {
        const auto names = [](const CLMStudyOpenDlg& dialog) {
            QStringList names;
            const QAbstractItemModel& rows = *dialog.findChild<ReportTable*>()->model();
            for (int row = 0; row < rows.rowCount(); ++row)
                names += rows.index(row, 0).data().toString();
            return names;
        };
        CLMStudySaveDlg save(*m_frame);
        auto* const name = save.findChild<QLineEdit*>();
        name->clear();
        // A view without a name can't be saved.
        QVERIFY(!button(save, "Save")->isEnabled());
        QTest::keyClicks(name, "Morning");
        button(save, "Save")->click();
        QCOMPARE(save.result(), int(QDialog::Accepted));
        // The dialog only captures. Storing is left to its caller, here the test.
        QVERIFY(save.GetStudyView().Save());

        const QStringList windows = titles(*m_frame);
        m_frame->documents().closeAll();
        // Leaves a search that isn't saved. Its results arrive later, so the test waits until the
        // command that saves them is enabled.
        SearchWord("light", {BookId(1)});
        const QAction* const saveSearch = m_frame->commands().action(saveResultsCommand);
        QTRY_VERIFY(saveSearch->isEnabled());
        // Fails if the list has no "Morning" or if its picture wasn't stored with it.
        const auto choose = [&names](QDialog& dialog) {
            auto& open = dynamic_cast<CLMStudyOpenDlg&>(dialog);
            auto* const table = open.findChild<ReportTable*>();
            table->setCurrentIndex(table->model()->index(int(names(open).indexOf("Morning")), 0));
            QVERIFY(!open.GetStudyView()->GetThumbnail().isNull());
        };
        // Nothing is asked then, and nothing lost, whatever is open: who types on is in the windows that come.
        const std::size_t saved = LM::services().m_searches->LoadAllResults().size();
        answerDialogs({[&choose](QDialog& dialog) {
            choose(dialog);
            button(dialog, "Open")->click();
        }});
        m_frame->commands().run(openStudyViewCommand);
        QCOMPARE(titles(*m_frame), windows);
        // The search that was open has been stored without a question, which makes one more than
        // before.
        QCOMPARE(LM::services().m_searches->LoadAllResults().size(), saved + 1);

        CLMStudyOpenDlg open(*m_frame);
        choose(open);
        button(open, "Remove")->click();
        // A new dialog reads the archive again, so this shows that the entry is gone and not just
        // its row.
        QVERIFY(!names(CLMStudyOpenDlg(*m_frame)).contains("Morning"));
    }

    void goesToWhatIsTyped()
    {
        auto* const box = m_frame->findChild<QuickFindBox*>();
        // The second round types the same again, which must add no second line to the list of the
        // box.
        for (int time = 0; time < 2; ++time) {
            box->lineEdit()->clear();
            QTest::keyClicks(box->lineEdit(), "Gen 3:2");
            QTest::keyClick(box->lineEdit(), Qt::Key_Return);
        }
        // Both Bibles have gone to the passage, though only one was in front.
        QCOMPARE(titles(*m_frame), QStringList({"ASV - Gen 3:2", "KJV - Gen 3:2"}));
        QCOMPARE(box->count(), 1);
        // What was typed before is chosen from the list.
        QTest::keyClick(box->lineEdit(), Qt::Key_Down);
        QVERIFY(box->view()->isVisible());
        box->hidePopup();
        // Who types on without looking up has his sentence in sight, and not over the place at which it isn't.
        box->setFocus();
        answerDialogs({[](QDialog& dialog) {
            QTest::keyClick(dialog.focusWidget(), Qt::Key_F4);
            QTest::keyClicks(dialog.focusWidget(), "In the beginning. ");
            dialog.reject();
        }});
        // The chapters written for the test end at verse 3, so this place doesn't exist and a
        // dialog opens.
        box->lineEdit()->setText("Gen 3:99");
        QTest::keyClick(box, Qt::Key_Return);
        // What was typed into the dialog has to arrive in the box. It mustn't be selected there,
        // or the next letter would replace the sentence.
        QCOMPARE(box->currentText(), "In the beginning. ");
        QVERIFY(!box->lineEdit()->hasSelectedText());
    }

    void bookmarksComeBackFromTheirBackup()
    {
        const QTemporaryDir folder;
        // The dot at the end of the name could pass for the start of an extension; ".db3" has to
        // be added all the same. The other file has the extension but isn't a database.
        const QString wrong = folder.filePath("wrong.db3"), backup = folder.filePath("mine of 26.12.");
        QFile file(wrong);
        QVERIFY(file.open(QFile::WriteOnly) && file.write("no database") > 0);
        file.close();
        const auto choose = [](const QString& path) {
            // Copies the path, because the answer is used after choose() has returned.
            return [path](QDialog& dialog) {
                dialog.findChild<QLineEdit*>()->setFocus();
                dialog.findChild<QLineEdit*>()->setText(path);
                dialog.accept();
            };
        };
        const auto press = [](int answer) { return [answer](QDialog& dialog) { dialog.done(answer); }; };
        CLMAnnotationStore& store = *LM::services().m_annotations;
        CLMBookMark bookmark({BookId(1), 2}, 3);
        QVERIFY(store.UpdateBookmark(bookmark));
        answerDialogs({choose(backup)});
        m_frame->commands().run(backupNotesCommand);
        QVERIFY(QFile::exists(backup + ".db3"));
        {
            // A note whose storing fails, with the reason as the returned text. After the change
            // below it holds words that exist nowhere else.
            const WrittenTextPtr note =
                WrittenText::Open({.name = "unstored",
                                   .title = "Ps 50:1",
                                   .read = [] { return QString(); },
                                   .keep = [](auto&&...) { return QString("The disk is full."); }});
            int version = note->GetVersion();
            note->Change(version, {}, "Words", true);
            QString told;
            // The backup is chosen first; then the message has to name the note and the reason.
            // Its text may be spread over several labels, so they are joined.
            answerDialogs({choose(backup + "2"), [&told](QDialog& dialog) {
                               for (const QLabel* const label : dialog.findChildren<QLabel*>())
                                   told += label->text();
                               dialog.done(idOk);
                           }});
            m_frame->commands().run(backupNotesCommand);
            QVERIFY2(told.contains("Ps 50:1. The disk is full."), qPrintable(told));
        }
        // One that fails isn't where the next begins.
        QString begins;
        const auto look = [&begins](QDialog& dialog) {
            begins = static_cast<QFileDialog&>(dialog).directory().path();
            dialog.reject();
        };
        // Nobody can create a file in this folder of the kernel, so the first run fails. The
        // second one is only looked at and cancelled, and must begin in the folder of the last
        // backup that worked.
        answerDialogs({choose("/sys/kernel/mine.db3"), press(idOk), look});
        m_frame->commands().run(backupNotesCommand);
        m_frame->commands().run(backupNotesCommand);
        QCOMPARE(begins, folder.path());

        // With the bookmark gone, the one found at the end can only come from the backup.
        QVERIFY(store.DeleteBookmark(bookmark));
        answerDialogs({choose(wrong), press(idClose)});
        m_frame->commands().run(restoreNotesCommand);
        // A usable file, but the question is answered with No, so the store must still be empty.
        answerDialogs({choose(backup + ".db3"), press(idNo)});
        m_frame->commands().run(restoreNotesCommand);
        QVERIFY(store.GetAllBookmarks().empty());
        // Yes after the wrong file leads back to the choice of a file. The right one follows, then
        // the consent and the final message, which makes five dialogs for one command.
        answerDialogs({choose(wrong), press(idYes), choose(backup + ".db3"), press(idYes), press(idOk)});
        m_frame->commands().run(restoreNotesCommand);
        QCOMPARE(store.GetAllBookmarks().size(), size_t(1));
    }

    void operatorsCountAlsoWhereWholePhrasesAreLookedFor()
    {
        // With this setting, words typed side by side are looked for as one phrase. AND has to
        // keep its meaning nevertheless.
        CLMSettings::Instance()->m_wholephrase = true;
        m_frame->commands().run(findInBookCommand);
        auto* const box = m_frame->findChild<QuickFindBox*>();
        box->lineEdit()->clear();
        QTest::keyClicks(box, "shone AND light");
        QTest::keyClick(box, Qt::Key_Return);
        CLMSettings::Instance()->m_wholephrase = false;
        QCOMPARE(GetActiveDocument()->GetTitle(), "Search for \"shone AND light\" in KJV");
        m_frame->documents().close(GetActiveDocument());
    }

    void theSameBoxSearchesInTheBook()
    {
        auto* const box = m_frame->findChild<QuickFindBox*>();
        // The second round finds a search with the same title already open and has to open
        // another.
        for (int time = 0; time < 2; ++time) {
            m_frame->commands().run(findInBookCommand);
            box->lineEdit()->clear();
            QTest::keyClicks(box, "light shone");
            QTest::keyClick(box, Qt::Key_Return);
        }
        const QString search = "Search for \"light shone\" in KJV";
        QCOMPARE(titles(*m_frame), QStringList({"ASV - Gen 2:2", "KJV - Gen 2:3", search, search}));
        // Nobody wants to be asked about them.
        while (GetActiveDocument()->GetTitle() == search)
            m_frame->documents().close(GetActiveDocument());
        // It goes to passages all the same.
        box->lineEdit()->clear();
        QTest::keyClicks(box, "Gen 3:2");
        QTest::keyClick(box, Qt::Key_Return);
        QCOMPARE(titles(*m_frame), QStringList({"ASV - Gen 3:2", "KJV - Gen 3:2"}));
        // And searches on.
        box->lineEdit()->clear();
        QTest::keyClicks(box, "light shone");
        QTest::keyClick(box, Qt::Key_Return);
        QCOMPARE(GetActiveDocument()->GetTitle(), search);
        // Without a Bible in front, too, unless something is found there.
        m_frame->documents().closeAll();
        // With no document left, a passage still opens a Bible, here the first one.
        box->lineEdit()->clear();
        QTest::keyClicks(box, "Gen 3:2");
        QTest::keyClick(box, Qt::Key_Return);
        QTRY_COMPARE(titles(*m_frame), QStringList("ASV - Gen 3:2"));
    }

    void informationComesToThePointer()
    {
        const std::string verse = genesis(1, 2)->GetURL();
        const QRect room = m_frame->screen()->availableGeometry();
        // One point has room around it. The other lies five pixels from the corner, where the pane
        // must open to the upper left to stay on the screen.
        for (const QPoint point : {room.center() / 2, room.bottomRight() - QPoint(5, 5)}) {
            m_frame->ShowHoverInfo(point, verse);
            const QRect place = m_frame->pane(informationPane)->geometry();
            QVERIFY(room.contains(place));
            // No more than 20 pixels from the pointer, yet not under it, where the pane would be
            // in the way.
            QVERIFY(place.adjusted(-20, -20, 20, 20).contains(point));
            QVERIFY(!place.contains(point));
        }
        // The menu belongs to the pane. The first Escape may close the menu alone, and the second,
        // sent to the main window, the pane.
        QMenu menu(m_frame->pane(informationPane));
        menu.addAction("Copy");
        menu.popup(room.center());
        QTest::keyClick(&menu, Qt::Key_Escape);
        QVERIFY(menu.isHidden());
        QVERIFY(!m_frame->pane(informationPane)->isHidden());
        QTest::keyClick(m_frame.get(), Qt::Key_Escape);
        QVERIFY(m_frame->pane(informationPane)->isHidden());
        // Where the user docks it, it stays.
        m_frame->dockPane(informationPane, Qt::RightDockWidgetArea);
        m_frame->ShowHoverInfo(room.center(), verse);
        QVERIFY(!m_frame->pane(informationPane)->isFloating());
    }

    void anExplanationGoesWhenTheReaderGoesOn()
    {
        const QDockWidget* const popup = m_frame->pane(informationPane);
        const auto explain = [&] { m_frame->ShowGlossary(m_frame->geometry().center(), genesis(1, 2)->GetURL()); };
        explain();
        m_frame->activateWindow();
        // Gives late events time to arrive: activating the window isn't yet going on, whereas a
        // key or a new passage is.
        QTest::qWait(100);
        QVERIFY(!popup->isHidden());
        QTest::keyClicks(m_frame.get(), "a");
        QVERIFY(popup->isHidden());
        explain();
        QVERIFY(GoToReference(CLMBookReference(BCV(1, 3, 2))));
        QTRY_VERIFY(popup->isHidden());
    }

    void whatIsSelectedCanBeLookedUpBesideAnOpenNote()
    {
        m_frame->commands().run(noteBarCommand);
        const QAction* const define = m_frame->commands().action(defineSelectionCommand);
        QVERIFY(!define->isEnabled());
        auto* const page = dynamic_cast<const PageDocument&>(*GetActiveDocument()).GetPage()->page();
        // Selects the whole text of the page through the element with this id.
        const auto select = [page] { page->runJavaScript("document.getSelection().selectAllChildren(bookView)"); };
        // The comma selects again at each attempt, since a selection made before the page has
        // loaded would be lost.
        QTRY_VERIFY((select(), define->isEnabled()));
        m_frame->commands().run(noteBarCommand);
        // The keys that lead to the button open its menu.
        auto* const ribbon = m_frame->findChild<Ribbon*>();
        ribbon->setCurrentTab(4); // Dictionaries
        // The command has to be in a menu of the ribbon, whichever one it is.
        const QList<QMenu*> menus = ribbon->findChildren<QMenu*>();
        QVERIFY(std::ranges::any_of(menus, [define](const QMenu* menu) { return menu->actions().contains(define); }));
    }

    void theRibbonWaitsForItsMenusBeforeItIsMadeAnew()
    {
        const QPointer<Ribbon> before = m_frame->findChild<Ribbon*>();
        CLMSettings::Instance()->m_webdefine.m_searchengines.push_back({"http://127.0.0.1:9/%term%", "Ours"});
        bool wasThere = false;
        // The inner loop stands for an open menu. The ribbon is asked to renew itself inside it
        // and must still exist 300 ms later, when the loop ends.
        QTimer::singleShot(0, m_frame.get(), [&] {
            QEventLoop menu;
            QTimer::singleShot(0, m_frame.get(), &CMainFrame::RefreshWebServices);
            QTimer::singleShot(300, &menu, &QEventLoop::quit);
            menu.exec();
            wasThere = before;
        });
        // Back in an outer loop the old ribbon may go, which ends the waiting. The timer ends it
        // after five seconds if that doesn't happen, and the QPointer, which turns null on
        // destruction, tells the two cases apart.
        QEventLoop program;
        connect(before, &QObject::destroyed, &program, &QEventLoop::quit);
        QTimer::singleShot(5'000, &program, &QEventLoop::quit);
        program.exec();
        QVERIFY(wasThere);
        QVERIFY(!before);
    }

    void anOpenWorkbookIsAmongTheWindows()
    {
        // Relies on a library in which at least one workbook is listed.
        const Workbook workbook = listWorkbooks().front();
        OpenWorkbook(m_frame.get(), workbook.path);
        auto* const dialog = m_frame->findChild<CLMWorkbookDialog*>();
        QMenu* const windows = m_frame->commands().action(windowListCommand)->menu();
        m_frame->findChild<Ribbon*>()->setCurrentTab(1);          // has the button
        m_frame->commands().action(windowListCommand)->trigger(); // as by a key of one's own
        QTest::qWait(50);
        QVERIFY(windows->isVisible());
        windows->close();
        // Fetched after the menu has been shown, with the rows it had then.
        const QList<QAction*> rows = windows->actions();
        const auto row = std::ranges::find(rows, workbook.title, &QAction::text);
        QVERIFY(row != rows.end());
        // The dialog must first lose its place in front, or the row could do nothing and the check
        // would still pass.
        m_frame->activateWindow();
        QTRY_VERIFY(!dialog->isActiveWindow());
        (*row)->trigger();
        QTRY_VERIFY(dialog->isActiveWindow());
        dialog->close();
    }

    void everyButtonShowsWhatItDoes()
    {
        for (const auto* const button : m_frame->findChild<Ribbon*>()->findChildren<RibbonButton*>()) {
            QVERIFY(!button->text().isEmpty());
            // Those that stand for whole groups of galleries have none.
            const bool isCommand = button->action()->objectName().toInt();
            // toInt() gives 0 for a name that is no number, and such a button needs a text but no
            // icon.
            QVERIFY2(!isCommand || !button->icon().isNull(), qPrintable(button->text()));
        }
    }

private:
    using Answers = std::vector<std::function<void(QDialog&)>>;
    /// One after another, as they open, perhaps at the address of the one before.
    static void answerDialogs(Answers answers, const QPointer<QDialog>& before = {})
    {
        if (answers.empty())
            return;
        // Looks every 20 ms for the dialog in front, from within the event loop that the dialog
        // itself runs. An answer whose dialog doesn't come keeps waiting and would meet the next
        // one to open, even in a later test.
        QTimer::singleShot(20, qApp, [answers = std::move(answers), before]() mutable {
            auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
            // The dialog answered last may still be closing. The QPointer turns null once it is
            // destroyed, so a new dialog at the same address isn't mistaken for it.
            if (!dialog || dialog == before)
                return answerDialogs(std::move(answers), before);
            const auto answer = answers.front();
            answers.erase(answers.begin());
            // The next answer is queued before this one is given, because giving it may open
            // another dialog and not return until that is closed.
            answerDialogs(std::move(answers), dialog);
            answer(*dialog);
        });
    }

    void start(CMainFrame::Arrangement arrangement = CMainFrame::Arrangement::last)
    {
        // Destroys the old window before the new one is made, so that two never share the
        // services. It isn't closed here; a test that wants its windows stored calls close()
        // first.
        m_frame.reset();
        m_frame = std::make_unique<CMainFrame>(arrangement);
        m_frame->show();
        QVERIFY(QTest::qWaitForWindowExposed(m_frame.get()));
    }

    // Declared before the window, so that it is destroyed after it, even if cleanupTestCase()
    // hasn't run.
    std::unique_ptr<FrameLibrary> m_library;
    std::unique_ptr<CMainFrame> m_frame;
};

int main(int argc, char** argv)
{
    // Qt WebEngine takes schemes of one's own only before the application object exists.
    registerWebScheme();
    QApplication application(argc, argv);
    MainFrameTest test;
    return QTest::qExec(&test, argc, argv);
}

#include "MainFrameTest.moc"
