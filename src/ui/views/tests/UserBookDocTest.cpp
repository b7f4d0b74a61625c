/*
 * Drives the window of a book that the reader writes himself, by real keys, clicks and commands,
 * and checks what reaches the file. Before each test init() makes a new verse book with empty
 * items for John 3:16 and 3:17; cleanup() closes the window before the folder goes. A typical test
 * opens an item with edit(), types with write(), and compares stored() or the text of the page.
 * Pages and storing run asynchronously, so most checks wait; where one compares at once, it claims
 * that the text was stored before the call returned. Changes by others are made through a second
 * manager on the same file.
 */
#include "ReadingDesk.h"

#include "books/ContentFormat.h"
#include "books/user/UserBook.h"
#include "books/user/UserBookManager.h"
#include "books/user/UserBookStructure.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/NewDay.h"
#include "kit/PartNames.h"
#include "kit/ProblemLine.h"
#include "kit/SlippedKeys.h"
#include "kit/TaskDialog.h"
#include "kit/TypedAhead.h"
#include "libraryui/ownbooks/UserBookTOCView.h"
#include "locations/BookLocation.h"
#include "locations/LocationKinds.h"
#include "search/SearchStore.h"
#include "shell/CommandIds.h"
#include "shell/HistoryManager.h"
#include "shell/OpenDocument.h"
#include "shell/UIEvents.h"
#include "userdata/NotesManager.h"
#include "userdata/OwnBookNotes.h"
#include "views/ContentsWindow.h"
#include "views/HtmlEditor.h"
#include "views/HtmlEditorPane.h"
#include "views/Links.h"
#include "views/QuickFind.h"
#include "views/UserBookDoc.h"
#include "web/HtmlEditing.h"
#include "web/tests/Answer.h"
#include "words/HtmlWords.h"

#include <QAbstractEventDispatcher>
#include <QClipboard>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSignalSpy>
#include <QSplitter>
#include <QStatusBar>
#include <QTest>

#include <csignal>

#include <xcb/xcb.h>

#include <map>

/// A book that the reader writes, in its window.
class UserBookDocTest : public DeskTest
{
    Q_OBJECT

private slots:
    // This hides the slot of the base class, so that one is called by hand. It has to come first,
    // since it makes the desk whose services are used here.
    void initTestCase()
    {
        DeskTest::initTestCase();
        // The search store is taken by reference, but the map of verses is looked up anew whenever
        // a book is opened.
        LM::services().m_bookFactory->AddKind("KD4.udf", [&runs = *LM::services().m_searches] {
            return std::make_shared<CLMUserBook>(runs, LM::services().m_bookMap.get());
        });
    }
    void init()
    {
        // The base class makes the main window, in which the new book is then opened. Each book
        // has an id of its own, from 0xFF0001 on, so nothing that is remembered by id can pass
        // from one test to the next.
        DeskTest::init();
        m_folder = std::make_unique<QTemporaryDir>();
        LMUserBook::CSummaryInfo header(m_folder->path());
        header.SetBookId(lm::BookId(0xFF0000 + ++m_books));
        header.SetBookName("Mine");
        header.SetUserBookType(LMUserBook::Organisation::Verses);
        LMUserBook::CreateUserBook(header);
        m_window = open();
        m_book = m_window->GetBook();
        const auto structure = book().GetUserBookStructure();
        // Verse 0 stands for the chapter. Its key is the parent of both items, which are added
        // straight to the structure after the window was opened; tests that need them in the
        // contents call Refresh() first.
        const std::int32_t chapter = *structure->FindKey(CLMBookReference(BCV(43, 3, 0)), true);
        m_sixteen = structure->AddItem(chapter, "John 3:16", CLMBookReference(BCV(43, 3, 16)));
        m_seventeen = structure->AddItem(chapter, "John 3:17", CLMBookReference(BCV(43, 3, 17)));
    }
    void cleanup()
    {
        // The window goes first and its last texts are stored while the file still exists. Only
        // then the notes and the folder may go.
        DeskTest::cleanup();
        LM::CLMGlobalObjects::Instance().m_notes.reset();
        m_folder.reset();
    }

    void contentsAboveTheTextKeepTheirHeight()
    {
        auto* const contents = new QWidget;
        auto* const text = new QWidget;
        lm::ContentsWindow window(contents, text);
        // In a window 300 wide there is no room for contents of 150 beside the text, so they lie
        // above it in full width and with the height that was asked for.
        window.SetLeastContentsWidth(150);
        window.SetTOCHeight(250);
        window.resize(300, 600);
        window.show();
        QCOMPARE(contents->size(), QSize(300, 250));
        window.resize(300, 700);
        QCOMPARE(contents->height(), 250);
        QCOMPARE(window.GetTOCHeight(), 250);
        // Of 700 pixels the text now takes 500, so the contents have to shrink. That is only for
        // as long as it is needed: once the text asks for nothing, the 250 of before are back.
        window.SetLeastTextHeight(500); // with notes below it
        QCOMPARE(text->height(), 500);
        window.SetLeastTextHeight(0);
        QCOMPARE(contents->height(), 250);

        // Dragged away, they are hidden, and come back as they were.
        auto* const panes = window.findChild<QSplitter*>();
        // The events go to the window, as from a real mouse, and not to the handle. The pointer
        // moves up in steps of 10 pixels, so the splitter sees a drag and not one jump.
        const auto drag = [&](int to) {
            QSplitterHandle* const border = panes->handle(1);
            const QPoint from = border->mapTo(&window, border->rect().center());
            QTest::mousePress(window.windowHandle(), Qt::LeftButton, {}, from);
            for (int y = from.y(); y > to; y -= 10)
                QTest::mouseMove(window.windowHandle(), {from.x(), y});
            QTest::mouseRelease(window.windowHandle(), Qt::LeftButton, {}, {from.x(), to});
        };
        drag(1);
        QVERIFY(!window.IsTOCVisible());
        // The height from before the drag has to come back, not the one at which the contents
        // vanished.
        window.contentsCommand().run();
        QCOMPARE(contents->height(), 250);
    }

    void contentsThatWereAskedForStayAboveTheText()
    {
        lm::ContentsWindow window(new QWidget, new QWidget);
        window.resize(300, 600);
        window.show();
        // In this narrow window the command shows the contents above the text, and that choice is
        // what is carried over below.
        window.contentsCommand().run();
        QVERIFY(window.IsTOCVisible() && window.IsTOCAbove());

        // After a restart it has all the room at first.
        auto* const contents = new QWidget;
        lm::ContentsWindow again(contents, new QWidget);
        // The choice is set while the window is still wide and has to hold when it gets narrow.
        // The comparison takes the height from the contents themselves, so it checks the width
        // alone; the height need only be more than a strip.
        again.SetTOCAbove(window.IsTOCAbove());
        again.resize(900, 600);
        again.show();
        again.resize(300, 600);
        QCOMPARE(contents->size(), QSize(300, contents->height()));
        QVERIFY(contents->height() > 50);
    }

    void contentsThatAreHiddenLeaveTheKeysToTheText()
    {
        QWidget program;
        auto* const contents = new QLineEdit;
        auto* const text = new QLineEdit;
        auto* const window = new lm::ContentsWindow(contents, text);
        auto* const pane = new QLineEdit(&program);
        window->setParent(&program);
        // The pane comes right after the contents in the tab order, so it would get the focus if
        // hiding them left that to Qt. The text has to have it instead.
        QWidget::setTabOrder(contents, pane);
        program.show();
        // Without an active window there is no focus widget, and the check below would say
        // nothing.
        QVERIFY(QTest::qWaitForWindowActive(&program));
        contents->setFocus();
        window->SetTOCVisible(false);
        QCOMPARE(QApplication::focusWidget(), text);
    }

    /// He would send back the file that he has got, without what he has written.
    void whoOpensABookOutOfAMailReadsWhereItsCopyIs()
    {
        const QTemporaryDir mail;
        LMUserBook::CSummaryInfo header(mail.filePath("hers"));
        header.SetBookId(lm::BookId(0xFF7000));
        header.SetBookName("Hers");
        header.SetUserBookType(LMUserBook::Organisation::None);
        LMUserBook::CreateUserBook(header);
        // The folder of the mail passes for the system's temporary one, as where mail programs put
        // what is opened out of them. The guard sets it back even if a check ends the test early.
        qputenv("TMPDIR", mail.path().toUtf8());
        const auto after = qScopeGuard([] { qunsetenv("TMPDIR"); });
        QStringList problems;
        const CLMDocBase* const document = OpenChosenFile(header.GetDatabasePath(), problems);
        QVERIFY(document);
        const QString folder = QFileInfo(document->GetPathName()).path();
        // The window shows a copy in the folder for books, and the status bar says where that is.
        QVERIFY(folder.startsWith(LM::services().m_paths.GetBooksFolder()));
        QVERIFY(m_program->statusBar()->currentMessage().contains(folder));
        // The desk and its library are shared by the tests, so the entry is taken out again.
        QVERIFY(LM::services().m_library->DeleteBook(LM::services().m_library->FindEdition(0xFF7000)->PKID));
    }

    void whatIsWrittenWhileTheFolderGetsAnotherNameIsStoredThere()
    {
        const QTemporaryDir books;
        // The folder is about to be renamed, so this book lies in one of its own and not in that
        // of init(). m_book is pointed at it, because stored() and book() read through that.
        CLMUserBookDoc* const window = enter(books.filePath("old"), "KJV");
        m_book = window->GetBook();
        const std::int32_t chapter = *book().GetUserBookStructure()->FindKey(CLMBookReference(BCV(43, 3, 0)), true);
        const std::int32_t item =
            book().GetUserBookStructure()->AddItem(chapter, "John 3:18", CLMBookReference(BCV(43, 3, 18)));
        edit(*window, item);
        // From here on the path that the open book knows is wrong. What is typed next can't be
        // stored until the library has followed the file and the book is told of it.
        QVERIFY(QFile::rename(books.filePath("old"), books.filePath("new")));
        write(*window, "Loved");
        LMLibrary::CLibrary& library = *LM::services().m_library;
        const LMLibrary::BookPtr record = library.FindBook(*window->GetBookId());
        QVERIFY(library.FollowFile(record->PKID, books.filePath("new/KD4.udf"))); // as a scan does
        ShowNewPrinting(record->BOOKID);
        QTRY_VERIFY(stored(item).contains("Loved"));
        // A separate manager reads the file under its new name, so the text isn't merely in the
        // memory of the open book.
        const LMUserBook::CLMUserBookManager there(books.filePath("new/KD4.udf"));
        QVERIFY(QString::fromStdString(there.GetSectionData(item).value_or("")).contains("Loved"));
    }

    void aWindowIsCalledAsItsBookIsNow()
    {
        const QTemporaryDir books;
        CLMUserBookDoc* const window = enter(books.filePath("renamed"), "KJV");
        LMLibrary::CLibrary& library = *LM::services().m_library;
        const LMLibrary::BookPtr record = library.FindBook(*window->GetBookId());
        record->TITLE = "Last week";
        // An import changes the name in the file and in the library. The open window has to take
        // it over on the signal, without being opened again.
        LMUserBook::CSummaryInfo(books.filePath("renamed")).SetBookName(record->TITLE);
        QVERIFY(library.UpdateBook(*record)); // as an import does
        emit LM::services().m_events->libraryChanged();
        QCOMPARE(window->GetTitle(), "Last week");
    }

    /// Whether the pencil is on or not: the next letter would turn it on.
    void whatIsTypedBehindAClosedWindowGoesIntoNoOtherText()
    {
        QTemporaryDir folder;
        for (const bool isOn : {false, true}) {
            edit(*m_window, m_sixteen);
            // edit() has turned the pencil on, and the command is a switch: run once more, it
            // turns it off.
            if (!isOn)
                m_window->GetCommands().at(lm::editItemCommand).run();
            CLMUserBookDoc* const other = enter(folder.filePath(QString::number(isOn)), "KJV");
            const auto structure = std::dynamic_pointer_cast<CLMUserBook>(other->GetBook())->GetUserBookStructure();
            const std::int32_t chapter = *structure->FindKey(CLMBookReference(BCV(43, 3, 0)), true);
            edit(*other, structure->AddItem(chapter, "John 3:18", CLMBookReference(BCV(43, 3, 18))));
            write(*other, "Loved");
            QVERIFY(m_program->documents().close(other));
            // The other window was in front and is closed, which brings this one forward. Keys
            // that were meant for the closed one must not end up here: a button is offered
            // instead, and the item stays empty.
            write(*m_window, "us");
            const auto buttons = m_window->GetMainView()->findChildren<QPushButton*>();
            QTRY_VERIFY(std::ranges::any_of(buttons, [](const QPushButton* way) { return way->isVisible(); }));
            QCOMPARE(stored(m_sixteen), "");
            // The click says that the reader does mean this window. After the last round the
            // letters typed below are therefore written.
            QTest::mouseClick(m_program->windowHandle(), Qt::LeftButton, {}, {isOn ? 30 : 1, 1}); // no double click
        }
        write(*m_window, "us");
        QTRY_VERIFY_WITH_TIMEOUT(stored(m_sixteen).contains("us"), patience);
    }

    void whatIsWrittenIsKept()
    {
        edit(*m_window, m_sixteen);
        write(*m_window, "Loved");
        // Here the text is stored by itself after a while, without leaving the item.
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>Loved</div>", patience);

        // By going on, and by closing the window.
        write(*m_window, " first");
        // Going on has to store at once. The comparison right after it doesn't wait, so text that
        // was still on its way would be noticed; the same is done below for closing.
        QVERIFY(QuickFind("John 3:17"));
        QCOMPARE(stored(m_sixteen), "<div>Loved first</div>");
        QTRY_COMPARE_WITH_TIMEOUT(pageText(*m_window), "", patience);
        edit(*m_window, m_seventeen);
        write(*m_window, "Sent");
        QVERIFY(m_program->documents().closeAll());
        QCOMPARE(stored(m_seventeen), "<div>Sent</div>");
    }

    void whoLooksSomethingUpComesBackToWhatHeWrites()
    {
        edit(*m_window, m_sixteen);
        write(*m_window, "Lov");
        const auto next = std::make_shared<CLMBookLocation>(*m_window->GetBookId(), m_seventeen);
        // Another window is in front when the sync comes. As the reader is in the midst of
        // writing, his window must not follow to 3:17, and "ed" completes the word that he began.
        CLMDocBase* const other = m_program->open(webster);
        m_window->OnSync(next, false);
        m_program->documents().activate(m_window);
        write(*m_window, "ed");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>Loved</div>", patience);
        QCOMPARE(stored(m_seventeen), "");

        // After a restart, too.
        const CLMStudyViewEntry left = *m_window->CreateStudyViewEntry();
        QVERIFY(m_program->documents().close(m_window));
        m_window = open();
        m_window->Sync(left.m_strURL, true);
        m_window->GoOnFrom(left);
        m_program->documents().activate(other);
        m_window->OnSync(next, false);
        QCOMPARE(FindDocView<CLMView>(m_window)->GetSection(), m_sixteen);
        m_program->documents().activate(m_window);
        edit(*m_window, m_sixteen);
        write(*m_window, " us");
        QTRY_VERIFY_WITH_TIMEOUT(stored(m_sixteen).contains("us"), patience);

        // Docked, both windows are in sight at once, and still the text that is being written
        // stays. Once the pencil is off the same sync is followed.
        m_program->dockView(other); // beside it, too
        m_window->OnSync(next, false);
        QCOMPARE(FindDocView<CLMView>(m_window)->GetSection(), m_sixteen);
        m_window->GetCommands().at(lm::editItemCommand).run();
        m_window->OnSync(next, false);
        QCOMPARE(FindDocView<CLMView>(m_window)->GetSection(), m_seventeen);
    }

    /// He reads the passage beside it, also when he hasn't written yet. If he has written on that, he goes there.
    void whoLooksUpAPassageStaysInHisText()
    {
        // The Bible beside the book is where passages without an item can be read.
        m_program->dockView(m_program->open(webster));
        for (const bool isWriting : {true, false}) {
            edit(*m_window, m_sixteen);
            if (!isWriting)
                m_window->GetCommands().at(lm::editItemCommand).run();
            // None of these has an item in the book: a verse of another chapter, one of the same
            // chapter, and the chapter itself. The Bible goes there and becomes the active window,
            // while the book stays at 3:16. The next round needs the focus back in the book, since
            // QuickFind depends on where one is.
            for (const QString passage : {"John 4:2", "John 3:18", "John 3"}) {
                QVERIFY(QuickFind(passage));
                QCOMPARE(FindDocView<CLMView>(m_window)->GetSection(), m_sixteen);
                QCOMPARE(GetActiveDocument()->GetBookId(), webster);
                m_program->documents().activate(m_window);
                m_window->GetMainView()->setFocus();
            }
            // This verse has its own item, so the window leaves the text for it.
            QVERIFY(QuickFind("John 3:17"));
            QCOMPARE(FindDocView<CLMView>(m_window)->GetSection(), m_seventeen);
        }
    }

    void itOpensWhereHeWrote()
    {
        edit(*m_window, m_sixteen);
        QVERIFY(m_program->documents().closeAll());
        // The history still knows the item that was being written. When it is cleared, the book
        // opens at 3:17 instead, the item that init() added last.
        QCOMPARE(FindDocView<CLMView>(open())->GetSection(), m_sixteen);
        QVERIFY(m_program->documents().closeAll());
        LM::services().m_history->Clear(); // the next day
        QCOMPARE(FindDocView<CLMView>(open())->GetSection(), m_seventeen);
    }

    void whoTypesWhereNothingCanBeWrittenIsTold()
    {
        // The page of a chapter lists its items and has no text of its own. Typing there brings up
        // the line that tells so, and going to an item takes it away.
        m_window->GoToSection(*m_book->GetStructure()->FindKey(CLMBookReference(BCV(43, 3, 0)), true));
        waitUntil(*m_window, "getTextElement().innerText.includes('John 3')");
        QVERIFY(!isTold(*m_window));
        write(*m_window, "God");
        QVERIFY(isTold(*m_window));
        m_window->GoToSection(m_sixteen);
        QVERIFY(!isTold(*m_window));
    }

    void whoAddsAVerseThatHasItsItemGoesOnThere()
    {
        edit(*m_window, m_seventeen);
        // The dialog is answered while the add command below waits for it. If Return didn't close
        // it, it is rejected, for otherwise the command would never come back and the test would
        // hang.
        answerDialog([](QDialog& dialog) {
            QTest::keyClicks(dialog.findChild<QComboBox*>(), "16");
            QTest::keyClick(&dialog, Qt::Key_Return);
            if (dialog.isVisible())
                dialog.reject();
        });
        m_program->commands().run(lm::addItemCommand);
        QTRY_VERIFY(QApplication::focusWidget());
        // The verse has an item already, so no second one is made: the window goes to the first,
        // which is ready for writing.
        write(*m_window, "Loved");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>Loved</div>", patience);
    }

    void whosePageBreaksDownGoesOnBehindHisLastWord()
    {
        edit(*m_window, m_sixteen);
        write(*m_window, "one");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>one</div>", patience);
        write(*m_window, " two");
        auto* const page = FindDocView<CLMView>(m_window);
        auto* const editing = page->findChild<HtmlEditing*>();
        // " two" has come from the page to the program, but needn't be stored yet. That is the
        // state in which the page breaks down.
        QTRY_VERIFY_WITH_TIMEOUT(editing->GetHtml().contains("two"), patience);
        // The spy is set up before the process is killed, so the load of the new page can't be
        // missed.
        QSignalSpy loaded(page, &QWebEngineView::loadFinished);
        ::kill(pid_t(page->page()->renderProcessPid()), SIGKILL);
        QVERIFY(loaded.wait());
        QTRY_VERIFY(QApplication::focusWidget());
        // The new page has both words and the caret behind them. With the stored text alone it
        // would have been "onex", and with the caret at the start "xone two".
        write(*m_window, "x");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>one twox</div>", patience);
    }

    void whoComesBackGoesOnWhereHeWas()
    {
        edit(*m_window, m_sixteen);
        write(*m_window, "one two");
        // The caret goes back over one word, to before "two". That place has to be found again
        // after another item was shown in between.
        QTest::keySequence(QApplication::focusWidget(), QKeySequence("Ctrl+Left"));
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>one two</div>", patience);
        m_window->GoToSection(m_seventeen);
        waitUntil(*m_window, QString("location.href.includes('/%1/')").arg(m_seventeen));
        // The way back leads to the item as a page that is loaded anew; "and " lands before "two"
        // only if the caret was kept with the item.
        m_window->GetCommands().at(lm::backCommand).run();
        waitUntil(*m_window, "getTextElement().innerText.includes('two')");
        write(*m_window, "and ");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>one and two</div>", patience);
    }

    void aNoteIsWrittenToItsEndWhenOthersDeleteItsItem()
    {
        LM::CLMGlobalObjects& services = LM::CLMGlobalObjects::Instance();
        // Only this test needs the manager of notes, and cleanup() takes it away again.
        services.m_notes = std::make_shared<lmnotes::CNotesManager>(*services.m_annotations);
        m_program->documents().activate(m_window);
        m_window->GoToSection(m_sixteen);
        waitUntil(*m_window, QString("location.href.includes('/%1/')").arg(m_sixteen));
        m_window->GetCommands().at(lm::addNoteCommand).run();
        // The pane for notes appears only after the command, so it is looked for on each call and
        // may be null at first.
        const auto notes = [this] { return FindDocView<CLMHtmlEditorPane>(m_window); };
        QTRY_VERIFY_WITH_TIMEOUT(notes() && !notes()->GetPage()->IsLoading(), patience);
        notes()->GetPage()->setFocus();
        QTest::keyClicks(QApplication::focusWidget(), "The first");
        QTRY_VERIFY_WITH_TIMEOUT(notes()->IsBegun(), patience);
        // The item is deleted through another manager on the same file while its note has been
        // begun. The window tells of it but stays, so that the note isn't torn from its place.
        QVERIFY(LMUserBook::CLMUserBookManager(m_folder->filePath("KD4.udf")).DeleteItem(m_sixteen));
        QTRY_VERIFY_WITH_TIMEOUT(isTold(*m_window), patience);
        QCOMPARE(m_window->GetLocation()->GetSection(), m_sixteen);
    }

    void whatOthersDeleteComesBackWithWhatIsWritten()
    {
        m_window->Refresh(); // the contents show the items, and so miss them
        edit(*m_window, m_sixteen);
        // The new name isn't what AddItem() was given, so the check at the end shows that the item
        // comes back with the name that it had last.
        QVERIFY(book().GetUserBookStructure()->RenameItem(m_sixteen, "The love of God", {}));
        write(*m_window, "Loved");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>Loved</div>", patience);
        LMUserBook::CLMUserBookManager others(m_folder->filePath("KD4.udf"));
        // Both items are deleted, but only the one that is being written may come back.
        QVERIFY(others.DeleteItem(m_sixteen) && others.DeleteItem(m_seventeen));
        auto* const contents = m_window->GetMainView()->findChild<CLMUserBookTOCView*>();
        QTRY_VERIFY_WITH_TIMEOUT(!contents->currentItem(), patience);
        QVERIFY(isTold(*m_window)); // he may go elsewhere now
        // The next letters make the item again under the same key, with its verse and its name.
        // Its parent then has one child, so 3:17 stays deleted, and the line with the problem goes
        // away.
        write(*m_window, " first");
        QTRY_VERIFY_WITH_TIMEOUT(others.HasItem(m_sixteen), patience);
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>Loved first</div>", patience);
        QCOMPARE(others.GetVerseSync(m_sixteen).v, 16U);
        QTRY_VERIFY(contents->currentItem() && contents->currentItem()->text(0) == "The love of God");
        QCOMPARE(contents->currentItem()->parent()->childCount(), 1);
        QVERIFY(!isTold(*m_window));
    }

    /// So he reads, prints and deletes what is there now.
    void whatSomebodyElseWritesComesIntoSight()
    {
        // This manager stands for another program: it writes to the file without telling the
        // window, which has to notice the change by itself.
        LMUserBook::CLMUserBookManager others(m_folder->filePath("KD4.udf"));
        m_window->GoToSection(m_sixteen);
        waitUntil(*m_window, QString("location.href.includes('/%1/')").arg(m_sixteen));
        QVERIFY(others.SetSectionData(m_sixteen, "<div>One three</div>"));
        QTRY_COMPARE_WITH_TIMEOUT(pageText(*m_window), "One three", patience);

        edit(*m_window, m_sixteen);
        // The caret stands behind "One". When the other text puts "Zero, " before it, the caret
        // moves along with its word, so " two" becomes "Zero, One two three" and doesn't land
        // within the new beginning.
        QTest::keySequence(QApplication::focusWidget(), QKeySequence("Ctrl+Home, Ctrl+Right"));
        QVERIFY(others.SetSectionData(m_sixteen, "<div>Zero, One three</div>"));
        QTRY_COMPARE_WITH_TIMEOUT(pageText(*m_window), "Zero, One three", patience);
        write(*m_window, " two");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>Zero, One two three</div>", patience);
    }

    /// Another window may have written there since.
    void whoComesBackToAnotherTextGoesOnBehindTheSameWords()
    {
        // In each round he leaves with the caret at the end of the first text, others change it to
        // the second, and ", two" has to land at the end of that. An offset that was kept as a
        // number would go wrong: 3 in "No one" lies right before "one".
        for (const auto& [before, now, then] : {std::tuple("", "one", "one, two"),
                                                {"one", "one more", "one more, two"},
                                                {"one", "No one", "No one, two"}}) {
            edit(*m_window, m_sixteen);
            // The rounds share one item, so the text of the round before is deleted first.
            QTest::keySequence(QApplication::focusWidget(), QKeySequence("Ctrl+A, Del"));
            write(*m_window, before);
            m_window->GoToSection(m_seventeen);
            waitUntil(*m_window, QString("location.href.includes('/%1/')").arg(m_seventeen));
            LMUserBook::CLMUserBookManager others(m_folder->filePath("KD4.udf"));
            QVERIFY(others.SetSectionData(m_sixteen, std::string("<div>") + now + "</div>"));
            edit(*m_window, m_sixteen);
            write(*m_window, ", two");
            QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), QString("<div>%1</div>").arg(then), patience);
        }
    }

    /// The second line doesn't take its place.
    void whoDeletesHisFirstLineWritesItAnew()
    {
        edit(*m_window, m_sixteen);
        write(*m_window, "a");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        write(*m_window, "two");
        // The first line is a single letter, so one Del empties it and leaves an empty line with
        // the caret in it. "one" has to go there, and "two" has to remain a line of its own.
        QTest::keySequence(QApplication::focusWidget(), QKeySequence("Ctrl+Home, Del"));
        write(*m_window, "one");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>one</div><div>two</div>", patience);
    }

    /// On paper, too, letters have other sizes than in a window.
    void joinedLinesAreOfOneSize()
    {
        edit(*m_window, m_sixteen);
        write(*m_window, "one");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        write(*m_window, "two");
        // Backspace at the start of the second line joins it to the first. The browser then wraps
        // the moved words in a span with the style that they had; it may not contain a size.
        QTest::keySequence(QApplication::focusWidget(), QKeySequence("Home, Backspace"));
        QTRY_VERIFY_WITH_TIMEOUT(stored(m_sixteen).startsWith("<div>one<span"), patience);
        const QString joined = stored(m_sixteen);
        QVERIFY2(!joined.contains("size"), qPrintable(joined));
        // Undo splits the lines again, and Redo has to give exactly the HTML from before, so
        // whatever is taken out of the joined line isn't a step of its own.
        QTest::keySequence(QApplication::focusWidget(), QKeySequence::Undo);
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>one</div><div>two</div>", patience);
        QTest::keySequence(QApplication::focusWidget(), QKeySequence::Redo);
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), joined, patience);
    }

    /// Also while the page still goes from the one state to the other.
    void whoTypesBeginsToWrite()
    {
        edit(*m_window, m_sixteen);
        write(*m_window, "Loved");
        QString typed = "Loved";
        for (const QString words : {"first", "and", "last"}) {
            // The pencil is switched off and the letters follow at once, 2 ms apart, while the
            // page still changes its state. The first one switches it on again, and none may be
            // lost or change places: "Loved" becomes "Lovedfirst", then "Lovedfirstand".
            m_window->GetCommands().at(lm::editItemCommand).run();
            for (const QChar letter : words) {
                write(*m_window, letter);
                QTest::qWait(2);
            }
            typed += words;
            QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>" + typed + "</div>", patience);
            QTRY_COMPARE_WITH_TIMEOUT(pageText(*m_window), typed, patience);
        }
    }

    /// Whoever goes there with the keys looks for a name by its letters.
    void whoClicksAnItemInTheContentsWritesInIt()
    {
        edit(*m_window, m_sixteen);
        write(*m_window, "Loved");
        auto* const contents = m_window->GetMainView()->findChild<CLMUserBookTOCView*>();
        m_window->Refresh(); // shows the items, as when they came with an import
        // The item is made the current one and scrolled into sight before its row is clicked,
        // since visualItemRect() gives a place to click only for a row that is shown.
        const auto click = [&](std::int32_t section) {
            contents->SyncToSection(section);
            contents->setFocus();
            QTest::mouseClick(contents->viewport(), Qt::LeftButton, {},
                              contents->visualItemRect(contents->currentItem()).center());
        };
        const auto type = [](const std::string& letters) {
            // The widget with the focus is asked for at each letter: the first one goes to the
            // contents, and the focus may move to the text because of it.
            for (const char letter : letters)
                QTest::keyClick(QApplication::focusWidget(), letter);
        };
        click(m_seventeen);
        type("Sent");
        // 3:16 has "Loved" already, so the letters go behind it; 3:17 is empty and gets just what
        // was typed.
        click(m_sixteen);
        type("Jo");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>LovedJo</div>", patience);
        QCOMPARE(stored(m_seventeen), "<div>Sent</div>");

        click(m_seventeen);
        QApplication::clipboard()->setText(" his Son");
        QTest::keySequence(QApplication::focusWidget(), QKeySequence::Paste);
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_seventeen), "<div>Sent his Son</div>", patience);
        // The whole text is deleted and the item left. Undo, pressed in the contents after coming
        // back, has to bring the text back.
        QTest::keySequence(QApplication::focusWidget(), QKeySequence("Ctrl+A, Del"));
        QTRY_COMPARE_WITH_TIMEOUT(pageText(*m_window), "", patience);
        click(m_sixteen);
        click(m_seventeen);
        QTest::keySequence(contents, QKeySequence::Undo);
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_seventeen), "<div>Sent his Son</div>", patience);
        click(m_seventeen);
        // After a change in the contents Undo belongs to them and not to the text, so the focus
        // stays where it is.
        contents->ShowChanges(); // he has renamed it
        QTest::keySequence(contents, QKeySequence::Undo);
        QVERIFY(contents->hasFocus());

        // The arrows above the text lead to another one, and he goes on where he was.
        click(m_seventeen);
        // This command leads from 3:17 back to 3:16, where the caret was last behind "LovedJo".
        m_window->GetCommands().at(lm::previousSectionCommand).run();
        type(" first");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>LovedJo first</div>", patience);
        click(m_sixteen);
        // Keys that move the caret work from the contents, too, after an item was clicked: the
        // text begins with "So " and not with letters looked for in the list.
        QTest::keySequence(contents, QKeySequence::MoveToStartOfDocument);
        type("So ");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>So LovedJo first</div>", patience);

        click(m_seventeen);
        // The same for the End key: the full stop goes behind the last word.
        QTest::keyClick(contents, Qt::Key_End);
        type(".");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_seventeen), "<div>Sent his Son.</div>", patience);
        click(m_seventeen);
        QApplication::clipboard()->setText("We");
        // A blank could scroll as well as be written. As pasted words follow at once, it has to
        // stand before them.
        QTest::keyClick(contents, Qt::Key_Space);
        QTest::keySequence(contents, QKeySequence::Paste);
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_seventeen), "<div>Sent his Son. We</div>", patience);

        // A look into another window.
        click(m_sixteen);
        m_program->open(kingJames);
        m_program->documents().activate(m_window);
        // The caret was left behind "So ", and a look at another book must not move it: the mark
        // goes there and not to the end.
        type("!");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>So !LovedJo first</div>", patience);

        click(m_seventeen);
        // With an arrow key he walks through the contents, and from then on letters look for a
        // name there. The item called "John 3:17" becomes the current one, and nothing is written.
        QTest::keyClick(contents, Qt::Key_Up);
        type("John 3:17");
        QCOMPARE(CLMTOCTree::KeyOf(contents->currentItem()), m_seventeen);
    }

    /// It comes by another way than plain letters, which has to be open.
    void aLetterWithAnAccentBeginsToWrite()
    {
        edit(*m_window, m_sixteen);
        write(*m_window, "Loved");
        m_window->GetCommands().at(lm::editItemCommand).run();
        waitUntil(*m_window, "!getTextElement().isContentEditable");
        for (const QString letter : {"ά", "έ"}) { // the second one before the page can be written in
            // An input method delivers text only to a widget that says it is enabled. The page
            // isn't editable here, so this has to be answered with yes all the same, before and
            // after the first letter.
            QInputMethodQueryEvent query(Qt::ImEnabled);
            QCoreApplication::sendEvent(QApplication::focusWidget(), &query);
            QVERIFY(query.value(Qt::ImEnabled).toBool());
            QInputMethodEvent accent;
            accent.setCommitString(letter);
            QCoreApplication::sendEvent(QApplication::focusWidget(), &accent);
        }
        write(*m_window, "x");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), QString("<div>Lovedάέx</div>"), patience);

        // Where he has clicked, or in place of a marked word.
        m_window->GetCommands().at(lm::editItemCommand).run();
        waitUntil(*m_window, "!getTextElement().isContentEditable");
        askPage(
            *m_window,
            "{const text = getTextElement().firstChild.firstChild; getSelection().setBaseAndExtent(text, 2, text, 5)}");
        QInputMethodEvent accent;
        accent.setCommitString("ά");
        QCoreApplication::sendEvent(QApplication::focusWidget(), &accent);
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), QString("<div>Loάάέx</div>"), patience);
    }

    /// As if the reader had been writing already, at the place that he sees.
    void theFirstKeyBeginsToWriteInItsPlace()
    {
        QString text = "<div>one two</div><div><br></div><div>three <span style=\"color: #0A246A\">four</span></div>";
        const CLMBookLocation place(*m_window->GetBookId(), m_sixteen);
        // The item gets its text straight through the book, without a window, so that no caret is
        // remembered from writing it.
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        edit(*m_window, m_sixteen);
        QApplication::clipboard()->setText("and");
        // Each step gives a selection in the page, the keys, and the lines that must be there
        // afterwards, joined by "|". A step starts with the text that the one before has left. In
        // the first, "two" is marked in "one two" and X replaces it: "one x". Return within "four"
        // then makes a fourth line, and Backspace at its start joins it again. Steps with End,
        // Ctrl+End or PgDown move away from a marked part first, so nothing of it may be replaced.
        const std::tuple<const char*, QKeySequence, const char*> steps[]{
            {"setBaseAndExtent(lines[0].firstChild, 4, lines[0].firstChild, 7)", Qt::Key_X, "one x||three four"},
            {"collapse(lines[1], 0)", Qt::Key_Y, "one x|y|three four"},
            {"collapse(lines[2].lastChild.firstChild, 2)", Qt::Key_Return, "one x|y|three fo|ur"},
            {"collapse(lines[3], 0)", Qt::Key_Backspace, "one x|y|three four"},
            {"setBaseAndExtent(lines[0].firstChild, 2, lines[2].firstChild, 2)", Qt::Key_Delete, "onree four"},
            {"collapse(lines[0].firstChild, 2)", QKeySequence::Paste, "onandree four"},
            {"collapse(lines[0].firstChild, 2)", QKeySequence("End, Z"), "onandree fourz"},
            {"collapse(lines[0].firstChild, 2)", QKeySequence("Ctrl+End, Y"), "onandree fourzy"},
            {"setBaseAndExtent(lines[0].firstChild, 0, lines[0].firstChild, 2)", QKeySequence("Ctrl+End, X"),
             "onandree fourzyx"},
            {"collapse(lines[0].firstChild, 2)", QKeySequence("Shift+Right, W"), "onwndree fourzyx"},
            {"setBaseAndExtent(lines[0].firstChild, 0, lines[0].firstChild, 2)", QKeySequence("PgDown, V"),
             "onvwndree fourzyx"},
        };
        for (const auto& [select, key, written] : steps) {
            // The pencil is switched off before each step, so the key meets a page that is only
            // being read and has to switch it on itself.
            m_window->GetCommands().at(lm::editItemCommand).run();
            waitUntil(*m_window, "!getTextElement().isContentEditable");
            askPage(*m_window, QString("{const lines = getTextElement().children; getSelection().%1}").arg(select));
            QTest::keySequence(QApplication::focusWidget(), key);
            const QString lines = "[...getTextElement().children].map(line => line.textContent).join('|')";
            QTRY_COMPARE_WITH_TIMEOUT(askPage(*m_window, lines), written, patience);
            // Waiting until the page can be written in makes sure that the command at the start of
            // the next round switches it off and not on.
            waitUntil(*m_window, "getTextElement().isContentEditable");
        }
    }

    /// He has no mouse, or hasn't used it since he came there.
    void whoComesByKeysGoesOnAtTheEnd()
    {
        QApplication::clipboard()->setText("and");
        const CLMBookLocation place(*m_window->GetBookId(), m_seventeen);
        QString text = "<div>one two</div>";
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        // The steps add up: Return opens a second line for "x", pasted words go behind it, and
        // Delete at the end finds nothing to delete, so only "y" is added. The last column is the
        // text after each.
        const std::tuple<QKeySequence, const char*, const char*> steps[]{{Qt::Key_Return, "x", "one two|x"},
                                                                         {QKeySequence::Paste, "", "one two|xand"},
                                                                         {Qt::Key_Delete, "y", "one two|xandy"}};
        for (const auto& [key, more, written] : steps) {
            m_window->GoToSection(m_seventeen);
            waitUntil(*m_window, "getTextElement().innerText.includes('one two')");
            FindDocView<CLMView>(m_window)->setFocus();
            QTest::keySequence(QApplication::focusWidget(), key);
            write(*m_window, more);
            const QString lines = "[...getTextElement().children].map(line => line.textContent).join('|')";
            QTRY_COMPARE_WITH_TIMEOUT(askPage(*m_window, lines), written, patience);
            // Leaving the item means that each round comes to it anew, without a click there.
            m_window->GoToSection(m_sixteen);
            waitUntil(*m_window, QString("location.href.includes('/%1/')").arg(m_sixteen));
        }
    }

    void keysLeadOnFromTheEndAfterAStart()
    {
        const CLMBookLocation place(*m_window->GetBookId(), m_seventeen);
        QString text = "<div>one</div><div>two</div>";
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        // Each round goes on with the text of the one before. The three with Home lead to the
        // start of the first line. The others count from the end of the text: two steps left of
        // "two" is behind its "t", Backspace takes the "o" of "tAwo", and Ctrl+Shift+Left marks
        // the whole last word, which the letter then replaces.
        const std::pair<QKeySequence, const char*> steps[]{
            {QKeySequence("Ctrl+Home"), "Aone|two"},     {QKeySequence("Home"), "AAone|two"},
            {QKeySequence("Up, Home"), "AAAone|two"},    {QKeySequence("Left, Left"), "AAAone|tAwo"},
            {QKeySequence("Backspace"), "AAAone|tAwA"},  {QKeySequence("Ctrl+Shift+Left"), "AAAone|A"},
            {QKeySequence("Ctrl+B"), "AAAone|A<b>A</b>"}};
        for (const auto& [key, written] : steps) {
            // The documents are closed before their window goes, and a new window stands for a new
            // start. Nothing that lived only in the old page can help to find the caret.
            QVERIFY(m_program->documents().closeAll());
            m_program.reset();
            m_program = std::make_unique<Program>();
            CLMUserBookDoc* const window = open();
            window->GoToSection(m_seventeen);
            waitUntil(*window, "isOwnText && getTextElement().innerText.includes('one')");
            FindDocView<CLMView>(window)->setFocus();
            QTest::keySequence(QApplication::focusWidget(), key);
            write(*window, "A");
            // The HTML is compared and not the text alone, because the last step has to show that
            // the letter is bold.
            const QString lines = "[...getTextElement().children].map(line => line.innerHTML).join('|')";
            QTRY_COMPARE_WITH_TIMEOUT(askPage(*window, lines), written, patience);
        }
    }

    void aReferenceIsFinishedByLeavingTheText()
    {
        edit(*m_window, m_sixteen);
        write(*m_window, "See John 3:16");
        // The page has to know of its focus before it can lose it; otherwise clearFocus() would
        // change nothing there, and the reference would not become a link.
        waitUntil(*m_window, "document.hasFocus()");
        QApplication::focusWidget()->clearFocus();
        waitUntil(*m_window, "getTextElement().querySelector('a')?.textContent === 'John 3:16'");
    }

    void whoDeletesAnItemAndTypesOnWritesInNoOther()
    {
        edit(*m_window, m_sixteen);
        write(*m_window, "Loved");
        // The answer Yes is queued before the command asks whether the item shall be removed.
        answerDialog([](QDialog& dialog) { dialog.done(lm::idYes); });
        m_window->GetCommands().at(lm::removeItemCommand).run();
        auto* const page = FindDocView<CLMView>(m_window);
        // The window moves on to the next item by itself. The reader hasn't chosen it, so the
        // letters that he still types are reported by typedInVain and written nowhere.
        QTRY_COMPARE(page->GetSection(), m_seventeen);
        QSignalSpy told(page, &CLMHtmlView::typedInVain);
        QTest::keyClick(page->focusProxy(), 'S');
        QVERIFY(told.count() > 0);
        told.clear();
        auto* const contents = m_window->GetMainView()->findChild<CLMUserBookTOCView*>();
        // Letters out of the contents are refused in the same way, with one message for the one
        // signal.
        emit contents->writingWanted(m_seventeen);
        QCOMPARE(told.count(), 1);
        // With this signal he has asked for the item, and from then on his letters are written.
        emit contents->editWanted(m_seventeen);
        QTest::keyClicks(page->focusProxy(), "Sent");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_seventeen), "<div>Sent</div>", patience);
    }

    /// The page waits for nothing meanwhile.
    void whoWritesAddsTheNextItemByAKey()
    {
        edit(*m_window, m_sixteen);
        write(*m_window, "Loved");
        // The dialog for a new item is filled with verse 18, which has no item yet.
        answerDialog([](QDialog& dialog) {
            dialog.findChild<QComboBox*>()->setCurrentText("18");
            dialog.accept();
        });
        // The key is sent to the window and not to a widget, so it takes the way through shortcuts
        // as a pressed key does.
        QTest::keyClick(m_program->windowHandle(), Qt::Key_Insert);
        // Keys of items grow, so the new one is greater than that of 3:17, which was the last so
        // far.
        QTRY_VERIFY_WITH_TIMEOUT(FindDocView<CLMView>(m_window)->GetSection() > m_seventeen, patience);
        write(*m_window, "Next");
        const std::int32_t next = FindDocView<CLMView>(m_window)->GetSection();
        QTRY_COMPARE_WITH_TIMEOUT(stored(next), "<div>Next</div>", patience);
        QCOMPARE(stored(m_sixteen), "<div>Loved</div>");
    }

    /// The key lies beside the one that deletes letters.
    void whoHitsThatKeyInASentenceWritesOn()
    {
        edit(*m_window, m_sixteen);
        // Both objects work on the main window while they live. Insert alone would open the dialog
        // for a new item; between two letters in quick succession it must be dropped, and neither
        // of the letters may be lost.
        const lm::SlippedKeys slipped(m_program.get());
        const lm::TypedAhead typed(m_program.get());
        QWindow* const keys = m_program->windowHandle();
        for (const auto key : {Qt::Key_A, Qt::Key_Insert, Qt::Key_B})
            QTest::keyClick(keys, key);
        QTRY_COMPARE_WITH_TIMEOUT(pageText(*m_window), "ab", patience);
        QVERIFY(!QApplication::activeModalWidget());
    }

    void whoStoppedInTheMidstOfATextGoesOnThereAfterAStart_data()
    {
        // The first column is what the item contains when he comes back, the second what it must
        // contain after " he" was typed. If the words around the caret are still there it goes
        // between them; if not, the letters go to the end.
        QTest::addColumn<QString>("later");
        QTest::addColumn<QString>("written");
        QTest::newRow("the same") << "So loved"
                                  << "So he loved";
        QTest::newRow("written on since the study view was saved") << "So loved us"
                                                                   << "So he loved us";
        QTest::newRow("other words") << "For God"
                                     << "For God he";
    }
    void whoStoppedInTheMidstOfATextGoesOnThereAfterAStart()
    {
        QFETCH(QString, later);
        QFETCH(QString, written);
        edit(*m_window, m_sixteen);
        write(*m_window, "So loved");
        // "So loved" has eight letters, so six steps left put the caret behind "So".
        for (int i = 0; i < 6; ++i)
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Left);
        const auto findLines = [this] { return FindDocView<CLMLanternistView>(m_window)->GetReadingPlace(); };
        QTRY_VERIFY_WITH_TIMEOUT(findLines().starts_with("0,0,6,"), patience);
        const std::string lines = findLines();
        QVERIFY(m_program->documents().close(m_window));
        QString text = "<div>" + later + "</div>";
        const CLMBookLocation place(m_book->GetInformation()->GetBookId(), m_sixteen);
        // The text is changed while no window shows it, as by another program after the study view
        // was saved. The last argument is the text that it replaces.
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, "<div>So loved</div>"), "");
        m_window = open();
        m_window->GoToSection(m_sixteen);
        // The place comes back as the string that was read from the old window, and it has to be
        // matched with a text that may have changed.
        FindDocView<CLMLanternistView>(m_window)->SetReadingPlace(lines);
        waitUntil(*m_window, "getSelection().focusNode?.data?.includes('o')");
        QTest::mouseClick(m_window->GetMainView(), Qt::LeftButton, {}, {1, 1}); // else it isn't his choice
        write(*m_window, " he");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>" + written + "</div>", patience);
    }

    void whatWasOnlyMarkedToBeCopiedIsNoPlaceToWrite()
    {
        const CLMBookLocation place(*m_window->GetBookId(), m_sixteen);
        QString text("<div>So loved</div>");
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        m_window->GoToSection(m_sixteen);
        waitUntil(*m_window, "document.body.innerText.includes('loved')");
        // The script makes the selection and then yields true, so waitUntil() is satisfied by the
        // first answer and the selection is made once.
        waitUntil(*m_window, "(getSelection().setBaseAndExtent(getTextElement(), 0, ...findPlace(4)), true)");
        m_window->GoToSection(m_seventeen);
        waitUntil(*m_window, QString("location.href.includes('/%1/')").arg(m_seventeen));
        m_window->GoToSection(m_sixteen);
        waitUntil(*m_window, "document.body.innerText.includes('loved')");
        QTest::mouseClick(m_window->GetMainView(), Qt::LeftButton, {}, {1, 1}); // else it isn't his choice
        // On coming back neither the marked part may be replaced nor its end be taken for the
        // caret: " us" goes to the end.
        write(*m_window, " us");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>So loved us</div>", patience);
    }

    void whoClicksTheItemThatHeReadsStaysAtItsLines()
    {
        QString text = QString("<div>line</div>").repeated(200);
        const CLMBookLocation place(*m_window->GetBookId(), m_sixteen);
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        m_window->GoToSection(m_sixteen);
        auto* const page = FindDocView<CLMView>(m_window);
        // The page has to be laid out at more than twice the height of the window before it can be
        // scrolled that far. Until then the scrolling below would do nothing.
        QTRY_VERIFY_WITH_TIMEOUT(page->page()->contentsSize().height() > 2 * page->height(), patience);
        askPage(*m_window, "window.scrollTo(0, 1000)");
        // The page tells its place with some delay, so the test waits until there is one to
        // compare with. Going to the same item again must leave it as it is.
        QTRY_VERIFY_WITH_TIMEOUT(page->GetReadingPlace().size() > 3, patience);
        const std::string lines = page->GetReadingPlace();
        m_window->GoToSection(m_sixteen);
        QCOMPARE(page->GetReadingPlace(), lines);
    }

    void keysForTheTextReachItFromTheContents()
    {
        const CLMBookLocation place(*m_window->GetBookId(), m_sixteen);
        QString text("<div>So</div>");
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        edit(*m_window, m_sixteen);
        write(*m_window, " loved");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>So loved</div>", patience);
        // " loved" is taken back here, so there is something to do again by Ctrl+Y from the
        // contents.
        QTest::keySequence(QApplication::focusWidget(), QKeySequence::Undo);
        QTRY_COMPARE_WITH_TIMEOUT(pageText(*m_window), "So", patience);
        auto* const contents = m_window->GetMainView()->findChild<CLMUserBookTOCView*>();
        const auto press = [&](const QKeySequence& keys) {
            // Going to the other item and back loads the text anew. The keys therefore can't rely
            // on a page that still has the caret, and what can be done again must have been kept
            // with the item.
            for (const std::int32_t text : {m_seventeen, m_sixteen}) {
                m_window->GoToSection(text);
                waitUntil(*m_window, QString("location.href.includes('/%1/')").arg(text));
            }
            contents->setFocus();
            const QPoint item = contents->visualItemRect(contents->currentItem()).center();
            QTest::mouseClick(contents->viewport(), Qt::LeftButton, {}, item);
            // Bold and Delete need marked words, and marking all is itself a command given from
            // the contents. Ctrl+Y is pressed with nothing marked.
            if (keys != QKeySequence("Ctrl+Y"))
                m_window->GetCommands().at(lm::selectAllCommand).run();
            QTest::keySequence(QApplication::focusWidget(), keys);
        };
        press(QKeySequence("Ctrl+Y"));
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>So loved</div>", patience);
        press(QKeySequence::Bold);
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div><b>So loved</b></div>", patience);
        press(QKeySequence::Delete);
        QTRY_COMPARE_WITH_TIMEOUT(pageText(*m_window), "", patience);
    }

    /// And he writes the same, however large he reads.
    void allSizesOfATextGrowTogether()
    {
        auto& size = CLMSettings::Instance()->m_bookfontsize;
        // The guard puts the size back and shows the styles again even if a check fails, since
        // pages take them from a place that all tests share.
        const auto restore = qScopeGuard([&size, before = size.m_value] {
            size = before;
            CLMHtmlView::ShowNewStyles();
        });
        size = CLMContentFormat::Huge;
        CLMHtmlView::ShowNewStyles();
        edit(*m_window, m_sixteen);
        // The size in the page stays at 16 pixels and the view is enlarged as a whole. So sizes
        // set within a text grow with it, and the reader's choice doesn't get into what he writes.
        waitUntil(*m_window, "getComputedStyle(getTextElement()).fontSize === '16px'");
        QVERIFY(FindDocView<CLMView>(m_window)->zoomFactor() > 1.5);
    }

    void whoMakesMarkedWordsBoldByTheRibbonBeginsToWrite()
    {
        QString text = "<div>God so loved</div>";
        const CLMBookLocation place(*m_window->GetBookId(), m_sixteen);
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        m_window->GoToSection(m_sixteen);
        waitUntil(*m_window, "getTextElement().innerText.includes('loved')");
        const lm::Command& bold = m_window->GetCommands().at(lm::boldCommand);
        // The pencil is off and nothing is marked, so there is nothing to make bold. The command
        // becomes available as soon as the page has reported marked words.
        QVERIFY(!bold.isEnabled());
        m_window->GetMainView()->findChild<CLMView*>()->setFocus();
        waitUntil(*m_window, "(getSelection().selectAllChildren(getTextElement()), true)");
        QTRY_VERIFY_WITH_TIMEOUT(m_window->HasMarkedWords() && bold.isEnabled(), patience);
        // The command switches the pencil on by itself and has to keep the selection meanwhile;
        // otherwise there would be nothing for it to act on.
        bold.run();
        waitUntil(*m_window, "getTextElement().querySelector('b')?.innerText === 'God so loved'");
    }

    void whoPastesByTheMenuBeginsToWrite()
    {
        QApplication::clipboard()->setText("and");
        m_window->GoToSection(m_sixteen);
        waitUntil(*m_window, QString("location.href.includes('/%1/')").arg(m_sixteen));
        const lm::Command& paste = m_window->GetCommands().at(lm::pasteCommand);
        // The item is only being read, but it is one that can be written in, so pasting is offered
        // and begins to write.
        QVERIFY(paste.isEnabled());
        paste.run();
        QTRY_VERIFY_WITH_TIMEOUT(stored(m_sixteen).contains("and"), patience);
    }

    void whoComesBackCanTakeBackWhatHeDid()
    {
        edit(*m_window, m_sixteen);
        write(*m_window, "Loved");
        // Leaving and returning once before the deletion puts a change of page between the typing
        // and the deleting.
        m_window->GoToSection(m_seventeen);
        edit(*m_window, m_sixteen);
        QTest::keySequence(QApplication::focusWidget(), QKeySequence("Ctrl+A, Del"));
        QTRY_COMPARE_WITH_TIMEOUT(pageText(*m_window), "", patience);
        m_window->GoToSection(m_seventeen);
        waitUntil(*m_window, QString("location.href.includes('/%1/')").arg(m_seventeen));
        m_window->GoToSection(m_sixteen);
        waitUntil(*m_window, QString("location.href.includes('/%1/')").arg(m_sixteen));
        FindDocView<CLMView>(m_window)->setFocus();
        // The page is new and only has the focus; the pencil wasn't switched on. Undo has to know
        // what was deleted before the item was left.
        QTest::keySequence(QApplication::focusWidget(), QKeySequence::Undo);
        QTRY_COMPARE_WITH_TIMEOUT(pageText(*m_window), "Loved", patience);
    }

    void whatWasTakenBackDoesntComeByUndoLater()
    {
        edit(*m_window, m_sixteen);
        write(*m_window, "For God so loved the world");
        QTest::keySequence(QApplication::focusWidget(), QKeySequence("Ctrl+A"));
        // Everything is marked and replaced by "He", and then taken back. This replacement is a
        // step that mustn't turn up again.
        write(*m_window, "He");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>He</div>", patience);
        QTest::keySequence(QApplication::focusWidget(), QKeySequence::Undo);
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>For God so loved the world</div>", patience);
        for (const std::int32_t text : {m_seventeen, m_sixteen}) {
            m_window->GoToSection(text);
            waitUntil(*m_window, QString("location.href.includes('/%1/')").arg(text));
        }
        edit(*m_window, m_sixteen);
        write(*m_window, " that he gave");
        // The first Undo takes back " that he gave". The second must not change the text into
        // "He", which had been taken back before he left. " now" therefore follows the full
        // sentence.
        for (int i = 0; i < 2; ++i)
            QTest::keySequence(QApplication::focusWidget(), QKeySequence::Undo);
        write(*m_window, " now");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>For God so loved the world now</div>", patience);
    }

    void whoDidItAgainBeforeHasNothingToDoAgain()
    {
        edit(*m_window, m_sixteen);
        write(*m_window, "God so loved");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        // Each word is waited for in the store before the next is typed, so they become steps of
        // their own and Undo takes back the last one alone.
        for (const char* const word : {"the", " world", " of men"}) { // not all at once
            QTest::keyClicks(QApplication::focusWidget(), word);
            QTRY_VERIFY_WITH_TIMEOUT(stored(m_sixteen).contains(word), patience);
        }
        // After Undo the last words are gone, after Redo they are there again. The comparison is
        // with whether the key was Redo, so one line serves both.
        for (const QKeySequence::StandardKey key : {QKeySequence::Undo, QKeySequence::Redo}) {
            QTest::keySequence(QApplication::focusWidget(), key);
            QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen).contains("of men"), key == QKeySequence::Redo, patience);
        }
        for (const std::int32_t text : {m_seventeen, m_sixteen}) {
            m_window->GoToSection(text);
            waitUntil(*m_window, QString("location.href.includes('/%1/')").arg(text));
        }
        edit(*m_window, m_sixteen);
        waitUntil(*m_window, "getTextElement().isContentEditable");
        // Everything was done again before he left, so this key has nothing to do. If an old step
        // were done here once more, the last words could be replaced; they must still be there.
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Y, Qt::ControlModifier);
        write(*m_window, "!");
        QTRY_VERIFY_WITH_TIMEOUT(pageText(*m_window).contains("!"), patience);
        QVERIFY2(pageText(*m_window).contains("of men"), qPrintable(pageText(*m_window)));
    }

    void whoComesBackCanDoAgainWhatHeTookBack()
    {
        QString text = "<div>God</div>";
        const CLMBookLocation place(*m_window->GetBookId(), m_sixteen);
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        edit(*m_window, m_sixteen);
        write(*m_window, " so loved the world");
        QTRY_VERIFY_WITH_TIMEOUT(stored(m_sixteen).contains("so loved the world"), patience);
        QTest::keySequence(QApplication::focusWidget(), QKeySequence::Undo);
        QTRY_COMPARE_WITH_TIMEOUT(pageText(*m_window), "God", patience);
        m_window->GoToSection(m_seventeen);
        // The text has to be out of sight before he comes back, or the comparison after it would
        // be met by the old page.
        QTRY_VERIFY_WITH_TIMEOUT(pageText(*m_window) != "God", patience);
        m_window->GoToSection(m_sixteen);
        QTRY_COMPARE_WITH_TIMEOUT(pageText(*m_window), "God", patience);
        FindDocView<CLMView>(m_window)->setFocus();
        // What was taken back before he left has to be kept with the item, since the page that
        // could do it again is gone.
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Y, Qt::ControlModifier);
        QTRY_COMPARE_WITH_TIMEOUT(pageText(*m_window).simplified(), "God so loved the world", patience);
    }

    /// It would turn the page of a longer text.
    void aBlankAloneDeletesNothing()
    {
        QString text = "<div>one two</div>";
        const CLMBookLocation place(*m_window->GetBookId(), m_sixteen);
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        edit(*m_window, m_sixteen);
        // edit() switched the pencil on, and this switches it off: the text is only being read
        // when the blank comes.
        m_window->GetCommands().at(lm::editItemCommand).run();
        waitUntil(*m_window, "!getTextElement().isContentEditable");
        click(*m_window, 0, 1);
        askPage(*m_window, "getSelection().selectAllChildren(getTextElement().firstChild)");
        // The view has to know of the selection before the key is pressed, for the question is
        // whether a blank would replace the marked line.
        QTRY_VERIFY_WITH_TIMEOUT(FindDocView<CLMView>(m_window)->hasSelection(), patience);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Space);
        QVERIFY(!m_window->GetCommands().at(lm::editItemCommand).isChecked());
    }

    /// He hasn't clicked anywhere, and a blank alone would have turned the page.
    void whoGoesOnWithABlankKeepsIt()
    {
        const CLMBookLocation place(*m_window->GetBookId(), m_seventeen);
        QString text = "<div>God</div>";
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        m_window->GoToSection(m_seventeen);
        waitUntil(*m_window, "getTextElement().innerText.includes('God')");
        // The blank comes first, while the pencil is off. When letters follow, it belongs to them
        // and has to be written, so the text becomes "God So loved".
        write(*m_window, " So loved");
        QTRY_COMPARE_WITH_TIMEOUT(pageText(*m_window).simplified(), "God So loved", patience);

        // At once behind an item that is longer than its window.
        const CLMBookLocation other(*m_window->GetBookId(), m_sixteen);
        QString lines = QString("<div>line</div>").repeated(200);
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(other, lines, {}), "");
        m_window->GetCommands().at(lm::editItemCommand).run();
        m_window->GoToSection(m_sixteen);
        const auto* const page = FindDocView<CLMView>(m_window);
        QTRY_VERIFY_WITH_TIMEOUT(page->page()->contentsSize().height() > 2 * page->height(), patience);
        // The spy is set before going on, so a load that starts at once is seen. The words are
        // typed while the short item is still loading, when the long one before it could still be
        // taken for what a blank would scroll.
        QSignalSpy started(page, &QWebEngineView::loadStarted);
        m_window->GoToSection(m_seventeen);
        QVERIFY(!started.isEmpty() || started.wait());
        write(*m_window, " the");
        QTRY_COMPARE_WITH_TIMEOUT(pageText(*m_window).simplified(), "God So loved the", patience);

        // The blank has turned the page.
        m_window->GetCommands().at(lm::editItemCommand).run();
        m_window->GoToSection(m_sixteen);
        QTRY_VERIFY_WITH_TIMEOUT(page->page()->contentsSize().height() > 2 * page->height(), patience);
        // In an item of 200 lines the blank does scroll first. Once "end" follows it is written
        // all the same, at the end of the last line and not where the page was turned to.
        write(*m_window, " end");
        QTRY_VERIFY_WITH_TIMEOUT(stored(m_sixteen).endsWith("<div>line end</div>"), patience);
    }

    /// Else it would have turned the page.
    void whoClicksIntoALongTextWritesABlankThere()
    {
        const CLMBookLocation place(*m_window->GetBookId(), m_sixteen);
        QString text = "<div>God</div>" + QString("<div>line</div>").repeated(200);
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        m_window->GoToSection(m_sixteen);
        const auto* const page = FindDocView<CLMView>(m_window);
        QTRY_VERIFY_WITH_TIMEOUT(page->page()->contentsSize().height() > 2 * page->height(), patience);
        // Letter 3 is the end of "God". After this click the blank is meant for the text, although
        // the item is long enough to scroll.
        click(*m_window, 0, 3);
        write(*m_window, " so");
        QTRY_VERIFY_WITH_TIMEOUT(stored(m_sixteen).startsWith("<div>God so</div>"), patience);
    }

    void aMissingBlankIsWrittenInALongText_data()
    {
        // The columns are the first line of the item, the letter before which he clicks, the keys,
        // and the line afterwards. In typed a blank stands for Space, \b for Backspace and v for
        // Paste, with "He" in the clipboard. So "inthe", clicked at 2 with blank, Backspace and
        // blank, gives "in the".
        QTest::addColumn<QString>("text");
        QTest::addColumn<int>("place");
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("written");

        QTest::newRow("between sentences") << "sheep.He" << 6 << " "
                                           << "sheep. He";
        QTest::newRow("taken back where it turned the page") << "sheep." << 6 << " \b"
                                                             << "sheep.";
        QTest::newRow("and written then") << "inthe" << 2 << " \b "
                                          << "in the";
        QTest::newRow("before pasted words") << "sheep" << 5 << " v"
                                             << "sheep He";
    }

    void aMissingBlankIsWrittenInALongText()
    {
        QFETCH(QString, text);
        QFETCH(int, place);
        QFETCH(QString, typed);
        // The 200 lines make the item longer than its window, so that a blank could turn the page.
        QString item = "<div>" + text + "</div>" + QString("<div>line</div>").repeated(200);
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(
                     CLMBookLocation(*m_window->GetBookId(), m_sixteen), item, {}),
                 "");
        m_window->GoToSection(m_sixteen);
        const auto* const page = FindDocView<CLMView>(m_window);
        QTRY_VERIFY_WITH_TIMEOUT(page->page()->contentsSize().height() > 2 * page->height(), patience);
        click(*m_window, 0, place);
        QTest::qWait(300); // the page tells where the caret is
        QApplication::clipboard()->setText("He");
        const std::map<QChar, QKeySequence> keys{
            {u' ', Qt::Key_Space}, {u'\b', Qt::Key_Backspace}, {u'v', QKeySequence::Paste}};
        for (const QChar key : typed)
            QTest::keySequence(QApplication::focusWidget(), keys.at(key));
        QTRY_VERIFY_WITH_TIMEOUT(m_window->GetCommands().at(lm::editItemCommand).isChecked(), patience);
        QFETCH(QString, written);
        // The lines that fill the item are cut off, so only the first one is compared.
        QTRY_COMPARE_WITH_TIMEOUT(pageText(*m_window).section(" line", 0, 0), written, patience);
    }

    void anItemOfTheContentsIsCopiedWithItsText()
    {
        QString text = "<div>God so loved</div>";
        const CLMBookLocation place(*m_window->GetBookId(), m_sixteen);
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        m_window->GoToSection(m_sixteen);
        waitUntil(*m_window, "getTextElement().innerText.includes('loved')");
        // The clipboard is emptied first, or words that another test has left there could be taken
        // for the copy.
        QGuiApplication::clipboard()->clear();
        // The key goes to the contents, where an item is current and nothing of the text is
        // marked. The text of the item is copied, not its name.
        QTest::keySequence(m_window->GetMainView()->findChild<CLMUserBookTOCView*>(), QKeySequence::Copy);
        QTRY_COMPARE_WITH_TIMEOUT(QGuiApplication::clipboard()->text().trimmed(), "God so loved", patience);
    }

    void whoClicksInTheNextItemWritesThere()
    {
        QString text = "<div>one</div><div>two</div><div>three</div>";
        const CLMBookLocation place(*m_window->GetBookId(), m_seventeen);
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        QString before = "<div>God so</div>";
        const CLMBookLocation other(*m_window->GetBookId(), m_sixteen);
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(other, before, {}), "");
        edit(*m_window, m_sixteen);
        write(*m_window, " loved");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>God so loved</div>", patience);
        // The pencil is off when he goes to the next item, and the first item still has a caret of
        // its own. The click decides: behind the first letter of "two" comes "xyz".
        m_window->GetCommands().at(lm::editItemCommand).run();
        m_window->GoToSection(m_seventeen);
        waitUntil(*m_window, "getTextElement().innerText.includes('three')");
        click(*m_window, 1, 1);
        write(*m_window, "xyz");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_seventeen), "<div>one</div><div>txyzwo</div><div>three</div>", patience);
    }

    void whoComesByALinkGoesOnAtTheEnd()
    {
        QString text =
            "<div>one two three four five six seven eight nine ten</div>" + QString("<div>line</div>").repeated(9);
        const CLMBookLocation place(*m_window->GetBookId(), m_seventeen);
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        // The page of the chapter has a link to each item, and the last one leads to 3:17.
        m_window->GoToSection(*book().GetUserBookStructure()->FindKey(CLMBookReference(BCV(43, 3, 0)), true));
        waitUntil(*m_window, "document.querySelectorAll('a').length > 1");
        auto* const page = FindDocView<CLMView>(m_window);
        // The place of the link is read from the page. The click goes a little inside its upper
        // left corner, as its exact edge might not belong to it.
        const QVariantMap link =
            askPage(*m_window, "[...document.querySelectorAll('a')].at(-1).getBoundingClientRect().toJSON()").toMap();
        QTest::mouseClick(page->focusProxy(), Qt::LeftButton, {},
                          QPoint(link["x"].toInt() + 30, link["y"].toInt() + 5));
        waitUntil(*m_window, "getTextElement().innerText.includes('ten')");
        // The click was on the page before and says nothing about a place in this text, though the
        // same point may now lie on its long first line. The letters go to the end.
        m_window->GetCommands().at(lm::editItemCommand).run();
        QTest::keyClicks(QApplication::focusWidget(), "xyz");
        QTRY_VERIFY2_WITH_TIMEOUT(stored(m_seventeen).endsWith("<div>linexyz</div>"), qPrintable(stored(m_seventeen)),
                                  patience);
    }

    /// The link is no place to write at, whether the page hears keys by then or the contents still had them.
    void whoFollowsAReferenceGoesOnAtTheEnd()
    {
        QString text = "<div>as in <a href=\"refor 43 3:16\">John 3:16</a> it is</div><div>end</div>";
        const CLMBookLocation place(*m_window->GetBookId(), m_seventeen);
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        QApplication::clipboard()->setText("y");
        // In the first round a letter is typed, in the second "y" is pasted. Both go to the end of
        // the same item, which gives "endx" and then "endxy".
        for (const QKeySequence& key : {QKeySequence(Qt::Key_X), QKeySequence(QKeySequence::Paste)}) {
            // The focus starts in the contents, so the page needn't have it yet when the link is
            // clicked.
            m_window->GetMainView()->findChild<CLMUserBookTOCView*>()->setFocus();
            m_window->GoToSection(m_seventeen);
            waitUntil(*m_window, "getTextElement().innerText.includes('end')");
            const QVariantMap link =
                askPage(*m_window, "document.querySelector('a').getBoundingClientRect().toJSON()").toMap();
            auto* const page = FindDocView<CLMView>(m_window);
            page->AfterKeys([] {});
            page->setFocus();
            QTest::mouseClick(page->focusProxy(), Qt::LeftButton, {},
                              QPoint(link["x"].toInt() + 30, link["y"].toInt() + 5));
            // Going to the other book and back stands for having followed the reference. The click
            // on the link must not be kept as the place of the caret.
            m_program->open(kingJames);
            m_program->documents().activate(m_window);
            QTest::keySequence(QApplication::focusWidget(), key);
            waitUntil(*m_window, "getTextElement().isContentEditable");
            m_window->GoToSection(m_sixteen);
            waitUntil(*m_window, QString("location.href.includes('/%1/')").arg(m_sixteen));
        }
        QVERIFY2(stored(m_seventeen).endsWith("<div>endxy</div>"), qPrintable(stored(m_seventeen)));
    }

    void whatHeDoesBeforeThePageIsThereKeepsItsOrder()
    {
        QString text = "<div>one</div><div>two</div><div>three</div>";
        const CLMBookLocation place(*m_window->GetBookId(), m_seventeen);
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        m_window->GoToSection(m_seventeen);
        waitUntil(*m_window, "getTextElement().innerText.includes('three')");
        auto* const page = FindDocView<CLMView>(m_window);
        // The spy is set before Reload(), which may start loading at once.
        QSignalSpy started(page, &QWebEngineView::loadStarted);
        page->Reload();
        QVERIFY(!started.isEmpty() || started.wait());
        // Both the click and the keys come while the page is being loaded. If the click were
        // carried out last, X would land in the first line; in the right order Ctrl+End wins and
        // gives "threex".
        QTest::mouseClick(page->focusProxy(), Qt::LeftButton, {}, {12, 12});
        QTest::keySequence(QApplication::focusWidget(), QKeySequence("Ctrl+End, X"));
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_seventeen), "<div>one</div><div>two</div><div>threex</div>", patience);
    }

    /// The index and the pages don't count the same words.
    void aHitIsShownWhereItStands()
    {
        const QStringList others{
            "23:1", "3,000",       "1.5",      "this/that", "don't",     "well-known",       "1-2",    "3\u2013f",
            "5th",  "LORD\u2019s", "a\u2026b", "&lt;p&gt;", "9/10/2009", "<b>Beth</b>lehem", "Jude 3."};
        QString text;
        // After each odd word comes one that can be recognised, from "founda" to "foundo". If the
        // page counted an odd word as one more or one less than the index does, each later word
        // would be missed.
        for (qsizetype i = 0; i < others.size(); ++i)
            text += others[i] + " found" + QChar(int(u'a' + i)) + ' ';
        const CLMBookLocation place(*m_window->GetBookId(), m_sixteen);
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        m_window->GoToSection(m_sixteen);
        waitUntil(*m_window, "getTextElement().innerText.includes('foundo')");
        for (const LMUserBook::_sWordEntry& hit : TokenizeHtmlWords(text, false)) {
            if (!hit.word.startsWith("found"))
                continue;
            // The position is the one of the index. What the page marks is read back as a word, so
            // a difference in counting shows as the wrong one.
            m_window->ShowWord(hit.position);
            const QString shown = "String(getWordRange(parseInt(readingPlace)))";
            QTRY_COMPARE_WITH_TIMEOUT(askPage(*m_window, shown), hit.word, patience);
        }
        const QString frames = "String(document.querySelectorAll('html > .onScreen > div').length)"; // with a caret
        QTRY_COMPARE_WITH_TIMEOUT(askPage(*m_window, frames), "1", patience);
        // The frame around the hit belongs to its item and must be gone in the next one.
        m_window->GoToSection(m_seventeen);
        QTRY_COMPARE_WITH_TIMEOUT(askPage(*m_window, frames), "0", patience);
    }

    void keysWaitForTheHit()
    {
        const CLMBookLocation place(*m_window->GetBookId(), m_sixteen);
        QString text = "<div>One found word</div>";
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        m_window->GoToSection(m_seventeen);
        waitUntil(*m_window, "!getTextElement().innerText.includes('found')");
        const lm::TypedAhead typed(m_program.get());
        m_window->GoToSection(m_sixteen);
        // The words count from 0, so at(1) is "found". Showing the word is asked for while the
        // item is still loading.
        m_window->ShowWord(TokenizeHtmlWords(text, false).at(1).position);
        xcb_key_press_event_t key{.response_type = XCB_KEY_PRESS};
        // The event is offered to the native filters as the platform would do it. That it is
        // filtered means that the key is held back and not yet given to the window.
        QVERIFY(QAbstractEventDispatcher::instance()->filterNativeEvent("xcb_generic_event_t", &key, nullptr));
        const QString before = "getSelection().focusNode?.data?.slice(0, getSelection().focusOffset)";
        // The caret ends up behind the hit, so keys that were held back go on there and not at the
        // start of the text.
        QTRY_COMPARE_WITH_TIMEOUT(askPage(*m_window, before), "One found", patience);
    }

    void itemsAreHeardWithTheirNames()
    {
        // The title is made of the book's name and the item's, and has to change with the item.
        for (const auto& [item, name] : {std::pair(m_sixteen, "Mine: John 3:16"), {m_seventeen, "Mine: John 3:17"}}) {
            edit(*m_window, item);
            QTRY_COMPARE_WITH_TIMEOUT(lm::titleAbove(FindDocView<CLMView>(m_window)), name, patience);
        }
        answerDialog([](QDialog& dialog) {
            // The last field of the dialog is the one for the name. After it the title has to be
            // new at once, so this comparison doesn't wait.
            dialog.findChildren<QLineEdit*>().back()->setText("Judged");
            dialog.accept();
        });
        QTest::keyClick(FindDocView<CLMUserBookTOCView>(m_window), Qt::Key_F2);
        QCOMPARE(lm::titleAbove(FindDocView<CLMView>(m_window)), "Mine: Judged");
    }

    void aTopicHasItsTextsOnPaper()
    {
        for (const auto& [item, text] : {std::pair(m_sixteen, "<div>God so loved</div>"),
                                         {m_seventeen, "<div>John 3:17</div><div>Not to condemn</div>"}})
            LMUserBook::CLMUserBookManager(m_folder->filePath("KD4.udf")).SetSectionData(item, text);
        FindDocView<CLMView>(m_window)->GoToSection(
            *book().GetUserBookStructure()->FindKey(CLMBookReference(BCV(43, 3, 0)), true));
        QTRY_VERIFY_WITH_TIMEOUT(pageText(*m_window).contains("John 3:16"), patience);
        m_program->commands().run(lm::printPreviewCommand);
        // On paper each name is followed by its text. The whole content is compared as one string,
        // so the order is checked as well.
        QTRY_COMPARE_WITH_TIMEOUT(askPage(*m_window, "document.querySelector('.onPaper')?.textContent").toString(),
                                  "John 3:16God so lovedJohn 3:17Not to condemn", patience);

        // The whole book begins with them, and not with the place of its file.
        FindDocView<CLMView>(m_window)->GoToSection(0);
        QTRY_VERIFY_WITH_TIMEOUT(pageText(*m_window).contains("Book Path"), patience);
        m_program->commands().run(lm::printPreviewCommand);
        QTRY_VERIFY_WITH_TIMEOUT(askPage(*m_window, "Boolean(document.querySelector('.onPaper'))").toBool(), patience);
        QCOMPARE(askPage(*m_window, "[...getTextElement().children].filter(part => !part.matches('.onScreen'))"
                                    ".map(part => part.tagName).join()"),
                 "H1,DIV");
    }

    void twoWindowsShowOneText()
    {
        // Both windows show the same file, so each of them has to take over what the other stores,
        // and add to it instead of replacing it.
        CLMUserBookDoc* const other = open();
        m_program->dockView(other);
        edit(*m_window, m_sixteen);
        write(*m_window, "One");
        edit(*other, m_sixteen);
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>One</div>", patience);
        write(*other, ", two");
        // The first window has to have ", two" when it is written in again. Its own last state was
        // "One", and storing that with ", three" would lose the words of the other.
        edit(*m_window, m_sixteen);
        write(*m_window, ", three");
        m_program->commands().run(lm::saveCommand);
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>One, two, three</div>", patience);
        QTRY_COMPARE_WITH_TIMEOUT(pageText(*other), "One, two, three", patience);
    }

    void aTextThatCameWithAnImportIsShownWhereOneWrites()
    {
        edit(*m_window, m_sixteen);
        write(*m_window, "One");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>One</div>", patience);
        LMUserBook::CLMUserBookManager(m_folder->filePath("KD4.udf")).SetSectionData(m_sixteen, "<div>One, two</div>");
        // The file was changed while the item was open for writing. Refreshing has to bring the
        // new text into that page, too, not only into one that is being read.
        m_window->Refresh();
        QTRY_COMPARE_WITH_TIMEOUT(pageText(*m_window), "One, two", patience);
    }

    void whatOthersWriteLeavesTheReaderInHisPlace()
    {
        const CLMBookLocation place(*m_window->GetBookId(), m_sixteen);
        QString text = "<div>One three</div>";
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        CLMUserBookDoc* const other = open();
        m_program->dockView(other);
        edit(*other, m_sixteen);
        other->GetCommands().at(lm::editItemCommand).run();
        edit(*m_window, m_sixteen);
        write(*m_window, " four");
        // The caret is put before "three" in a window that is only being read. Meanwhile " four"
        // arrives from the other one, and the caret must keep its place: "two " goes between "One"
        // and "three".
        askPage(*other, "getSelection().collapse(getTextElement().firstElementChild.firstChild, 4)");
        m_program->documents().activate(other);
        write(*other, "two ");
        QTRY_COMPARE_WITH_TIMEOUT(pageText(*other).simplified(), "One two three four", patience);

        // Also where the words before him are others now.
        other->GetCommands().at(lm::editItemCommand).run();
        m_program->documents().activate(m_window);
        askPage(*m_window, "getSelection().collapse(getTextElement().firstElementChild.firstChild, 0)");
        write(*m_window, "Zero ");
        // Offset 14 is the place before "four" in "One two three four". "Zero " hasn't arrived
        // there yet; when it does, the same place is five letters further on, so "and " has to
        // move along with it.
        askPage(*other, "getSelection().collapse(getTextElement().firstElementChild.firstChild, 14)");
        m_program->documents().activate(other);
        write(*other, "and ");
        QTRY_COMPARE_WITH_TIMEOUT(pageText(*other).simplified(), "Zero One two three and four", patience);
    }

    void whatOthersWriteLeavesTheWriterHisUndo()
    {
        edit(*m_window, m_sixteen);
        write(*m_window, "One");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        write(*m_window, "The second line");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>One</div><div>The second line</div>", patience);
        // The words of the second line are deleted but the line stays, empty. This is the step
        // that Undo has to take back below.
        QTest::keySequence(QApplication::focusWidget(), QKeySequence("Shift+Home, Del"));
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>One</div><div><br></div>", patience);
        LMUserBook::CLMUserBookManager others(m_folder->filePath("KD4.udf"));
        // Another program adds a third line. Taking it over must not empty the list of steps: Undo
        // brings the second line back and keeps the new one.
        QVERIFY(others.SetSectionData(m_sixteen, "<div>One</div><div><br></div><div>Mine</div>"));
        QTRY_VERIFY_WITH_TIMEOUT(pageText(*m_window).contains("Mine"), patience);
        m_program->commands().run(lm::undoCommand);
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>One</div><div>The second line</div><div>Mine</div>",
                                  patience);
    }

    /// Two windows show the item, and he has never written in the other one.
    void whoClicksWhereOthersWriteWritesThere()
    {
        const CLMBookLocation place(*m_window->GetBookId(), m_sixteen);
        QString text = "<div>one</div><div>two</div><div>three</div>";
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        CLMUserBookDoc* const other = open();
        m_program->dockView(other);
        other->GoToSection(m_sixteen);
        waitUntil(*other, "getTextElement().innerText.includes('three')");
        edit(*m_window, m_sixteen);
        click(*m_window, 0, 1);
        write(*m_window, "A");
        // The click comes while the text from the other window may still be on its way. Only when
        // that has arrived "B" is typed, and it must still go to the place that was clicked.
        click(*other, 2, 1);
        waitUntil(*other, "getTextElement().innerText.includes('oAne')");
        write(*other, "B");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>oAne</div><div>two</div><div>tBhree</div>", patience);
    }

    void keysLeadOnFromAClickBeforeHeWrites_data()
    {
        QTest::addColumn<int>("key");
        QTest::addColumn<QString>("written");
        // The click goes behind the first letter of "two". From there End leads behind the word,
        // Home before it, and Down to the same place in "three", behind its "t".
        QTest::newRow("End") << int(Qt::Key_End) << "<div>one</div><div>twoA</div><div>three</div>";
        QTest::newRow("Home") << int(Qt::Key_Home) << "<div>one</div><div>Atwo</div><div>three</div>";
        QTest::newRow("Down") << int(Qt::Key_Down) << "<div>one</div><div>two</div><div>tAhree</div>";
    }
    void keysLeadOnFromAClickBeforeHeWrites()
    {
        QFETCH(int, key);
        const CLMBookLocation place(*m_window->GetBookId(), m_sixteen);
        QString text = "<div>one</div><div>two</div><div>three</div>";
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        m_window->GoToSection(m_sixteen);
        waitUntil(*m_window, "getTextElement().innerText.includes('three')");
        askPage(*m_window, "describePage('Mine', 'en')"); // as other programs may ask for, also when nobody listens
        click(*m_window, 1, 1);
        // The pencil is off, so the key could scroll instead. It has to count from the click,
        // though nothing was written yet.
        QTest::keyClick(QApplication::focusWidget(), Qt::Key(key));
        write(*m_window, "A");
        QTRY_VERIFY_WITH_TIMEOUT(stored(m_sixteen).contains('A'), patience);
        QTEST(stored(m_sixteen), "written");
    }

    void whoClicksIntoTheChosenWordWritesThere()
    {
        const CLMBookLocation place(*m_window->GetBookId(), m_sixteen);
        QString text = "<div>one</div><div>two</div><div>three</div>";
        QCOMPARE(std::dynamic_pointer_cast<CLMUserBook>(m_book)->SaveSection(place, text, {}), "");
        m_window->GoToSection(m_sixteen);
        waitUntil(*m_window, "getTextElement().innerText.includes('three')");
        // The word is marked first. A click within marked words drops the selection, so "A" has to
        // go between the letters and not replace the word.
        askPage(*m_window, "getSelection().selectAllChildren(getTextElement().children[1])");
        waitUntil(*m_window, "getSelection().toString() === 'two'");
        click(*m_window, 1, 1);
        write(*m_window, "A");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>one</div><div>tAwo</div><div>three</div>", patience);
    }

    void whatIsDeletedWhileItIsWrittenIsNoLoss()
    {
        CLMUserBookDoc* const other = open();
        m_program->dockView(other);
        edit(*other, m_sixteen);
        write(*other, "One");
        int questions = 0;
        // A question would stop the test, as its window waits for an answer. The timer closes any
        // that comes and counts it; none is expected.
        QTimer answering;
        connect(&answering, &QTimer::timeout, this, [&] {
            if (auto* const question = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
                ++questions;
                question->done(lm::idClose);
            }
        });
        answering.start(50);
        QVERIFY(book().GetUserBookStructure()->DeleteItem(m_sixteen));
        // The item was deleted through the structure, past the contents, so their signal is given
        // by hand. The other window then leaves the item for the page of the book, without asking
        // about the text that is lost with it.
        emit m_window->GetMainView()->findChild<CLMUserBookTOCView*>()->contentsChanged();
        QCOMPARE(FindDocView<CLMView>(other)->GetSection(), 0);
        QCOMPARE(questions, 0);
    }

    void theWayBackLeadsPastWhatWasDeleted()
    {
        const auto structure = book().GetUserBookStructure();
        const std::int32_t chapter = *structure->FindKey(CLMBookReference(BCV(43, 3, 0)), true);
        // The three places are visited in turn, and each is waited for, so each of them is on the
        // way back.
        for (const std::int32_t section : {chapter, m_sixteen, m_seventeen}) {
            m_window->GoToSection(section);
            waitUntil(*m_window, QString("location.href.includes('/%1/')").arg(section));
        }
        QVERIFY(structure->DeleteItem(m_sixteen));
        emit m_window->GetMainView()->findChild<CLMUserBookTOCView*>()->contentsChanged();
        m_window->GetCommands().at(lm::backCommand).run();
        // One step back from 3:17 would be 3:16. That is gone, so the same step leads on to the
        // chapter.
        QCOMPARE(FindDocView<CLMView>(m_window)->GetSection(), chapter);
    }

    void whatWasDeletedIsMissed()
    {
        m_window->GoToSection(m_seventeen);
        QVERIFY(book().GetUserBookStructure()->DeleteItem(m_sixteen));
        // The place may come out of an old link. The window stays where it is and tells that the
        // item is missing, instead of showing an empty one.
        m_window->OnSync(std::make_shared<CLMBookLocation>(*m_window->GetBookId(), m_sixteen), true);
        QCOMPARE(FindDocView<CLMView>(m_window)->GetSection(), m_seventeen);
        QVERIFY(isTold(*m_window));
    }

    void whatIsRemovedIsTheEntryInSight()
    {
        // The contents are hidden, so what they have as their current item can't be seen. The
        // question must be about the item in the text, whose name is looked for in the labels of
        // the dialog.
        dynamic_cast<lm::ContentsWindow*>(m_window->GetMainView())->SetTOCVisible(false);
        m_window->GoToSection(m_sixteen);
        m_window->GoToSection(m_seventeen);
        QString question;
        // The timer runs out once the dialog has its own event loop, so it is open by then.
        QTimer::singleShot(0, this, [&] {
            auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
            for (const auto* const label : dialog->findChildren<QLabel*>())
                question += label->text();
            dialog->reject();
        });
        m_window->GetCommands().at(lm::removeItemCommand).run();
        QVERIFY2(question.contains("John 3:17"), qPrintable(question));
    }

    void notesOnWhatIsRemovedKnowItsLastName()
    {
        CLMAnnotationStore& notes = *LM::services().m_annotations;
        CLMNote note({*m_window->GetBookId(), m_seventeen}, "text");
        notes.UpdateNote(note);
        // From here on the notes follow what happens in the book.
        lm::followOwnBook(notes, *m_book);
        QVERIFY(book().GetUserBookStructure()->RenameItem(m_seventeen, "The only Son"));
        m_window->GoToSection(m_seventeen);
        // The question is answered with no, so the item stays. The name that the note keeps for
        // its place must be the new one all the same.
        answerDialog([](QDialog& dialog) { dialog.reject(); });
        m_window->GetCommands().at(lm::removeItemCommand).run();
        // The store finishes its work before it is read, and the note is deleted at the end
        // because the store belongs to the desk and outlives this test.
        notes.Finish();
        const auto subject = ParseBookLocationUrl(notes.GetNotePlaces(*m_window->GetBookId()).front().subject);
        QCOMPARE(GetPlaceName(*subject->GetReference()), "The only Son");
        notes.DeleteNote(note);
    }

    void thatATextWasReplacedIsToldOnlyAboveIt()
    {
        edit(*m_window, m_sixteen);
        write(*m_window, "For God so loved the world that he gave his only begotten Son");
        QTest::qWait(700); // else the key was meant for a capital letter
        QTest::keySequence(QApplication::focusWidget(), QKeySequence::SelectAll);
        // A long text is replaced by one word, which might have been a mistake. A line above the
        // text says so, and it has to go when another item is shown.
        write(*m_window, "Loved");
        QTRY_VERIFY_WITH_TIMEOUT(isTold(*m_window), patience);
        m_window->GoToSection(m_seventeen);
        waitUntil(*m_window, QString("location.href.includes('/%1/')").arg(m_seventeen));
        QVERIFY(!isTold(*m_window));
    }

    void whatIsRemovedHasTheWordsThatWereTypedLast()
    {
        edit(*m_window, m_sixteen);
        write(*m_window, "So loved");
        QString question;
        answerDialog([&question](QDialog& dialog) {
            for (const auto* const label : dialog.findChildren<QLabel*>())
                question += label->text();
            QTest::keyClick(&dialog, Qt::Key_Return); // he wanted the plus sign beside it
        });
        // Nothing waits for the text to be stored, so the two words are counted only if the
        // command fetches them from the page first.
        m_window->GetCommands().at(lm::removeItemCommand).run();
        QVERIFY2(question.contains("Words in it: 2"), qPrintable(question));
        // Return takes the button that is set as the default, and that one must keep the item. It
        // is looked up again, and the window still shows it.
        QVERIFY(book().GetUserBookStructure()->GetReference(m_sixteen));
        QCOMPARE(FindDocView<CLMView>(m_window)->GetSection(), m_sixteen);
    }

    void placesAreNamedAsTheBookCountsThem()
    {
        const QTemporaryDir folder;
        CLMUserBookDoc* const spanish = enter(folder.path(), "RV1909");
        const auto structure = dynamic_cast<const CLMUserBook&>(*spanish->GetBook()).GetUserBookStructure();
        // In this numbering Jonah 2:1 is what the KJV counts as 1:17. The book is made with the
        // numbering, so its item has the verse as counted there.
        const BCV fish(32, 2, 1, "RV1909");
        const std::int32_t chapter = *structure->FindKey(CLMBookReference(BCV(32, 2, 0)), true);
        const std::int32_t item = structure->AddItem(chapter, "Jonah 2:1", CLMBookReference(fish));
        m_program->documents().activate(spanish);
        QVERIFY(QuickFind("Jonah 2:1"));
        QCOMPARE(FindDocView<CLMView>(spanish)->GetSection(), item);
        const BCV usual(32, 1, 17, "KJV");
        // The link has the verse in the counting of the KJV, yet it is named as the active book
        // counts it.
        QCOMPARE(DescribeLink(MakeBcvUrl(kingJames, {usual, usual}, "fish")), "Jonah 2:1");
    }

    void aNewItemIsForTheVerseThatTheReaderWentTo()
    {
        // The verse that the dialog offers is read while the command waits for it, and the dialog
        // is then closed without adding anything. The command returns only after that, so the
        // value is there by then.
        const auto offered = [this] {
            QString verse;
            answerDialog([&verse](QDialog& dialog) {
                verse = dialog.findChild<QComboBox*>()->currentText();
                dialog.reject();
            });
            m_program->commands().run(lm::addItemCommand);
            return verse;
        };
        QVERIFY(QuickFind("John 3:18"));
        // There is no item for 3:18, so the book itself can't show where the reader went. The
        // verse has to be remembered beside the page.
        QCOMPARE(offered(), "18");
        // Also when the Bible and this book have come back after a start.
        CLMBookDoc* const bible = m_program->open(kingJames);
        bible->OnSync(std::make_shared<CLMParallelLocation>(BCV(43, 3, 18)), true);
        m_program->documents().activate(m_window);
        const std::int32_t chapter = *book().GetUserBookStructure()->FindKey(CLMBookReference(BCV(43, 3, 0)), true);
        // The book comes back at the chapter, which has no verse of its own; 18 is taken from
        // where the Bible is.
        m_window->Sync(CLMBookLocation(*m_window->GetBookId(), chapter).GetURL(), true);
        QCOMPARE(offered(), "18");
        m_program->documents().close(bible);
        QVERIFY(QuickFind("John 4:2"));
        QCOMPARE(offered(), "2");
        m_window->OnSync(std::make_shared<CLMParallelLocation>(BCV(43, 4, 5)), false);
        QCOMPARE(offered(), "5");
        QVERIFY(QuickFind("John 3:16")); // it has its item
        QCOMPARE(offered(), "16");

        // Also where he was writing elsewhere.
        edit(*m_window, m_sixteen);
        m_program->open(webster);
        m_window->OnSync(std::make_shared<CLMParallelLocation>(BCV(43, 4, 5)), false);
        m_program->documents().activate(m_window);
        // While the book stood behind another window it didn't leave the text that was being
        // written, but it has to remember the verse that was read. After he has written on, the
        // item's own verse is offered again.
        QCOMPARE(offered(), "5");
        m_program->activateWindow();
        FindDocView<CLMView>(m_window)->setFocus();
        QTRY_VERIFY(QApplication::focusWidget());
        write(*m_window, "Loved");
        QTRY_COMPARE_WITH_TIMEOUT(stored(m_sixteen), "<div>Loved</div>", patience);
        QCOMPARE(offered(), "16");

        const QTemporaryDir folder;
        CLMUserBookDoc* const spanish = enter(folder.path(), "RV1909");
        m_program->documents().activate(spanish);
        spanish->OnSync(std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(BCV(32, 2, 3, "KJV"))),
                        true);
        // The KJV's Jonah 2:3 is verse 4 in this numbering, which counts 1:17 as 2:1.
        QCOMPARE(offered(), "4");
    }

    void anItemStaysWhileOthersReadTheVersesThatItIsAbout()
    {
        const auto followTo = [this](const BCV& verse) {
            m_window->OnSync(std::make_shared<CLMParallelLocation>(verse), false);
            return FindDocView<CLMView>(m_window)->GetSection();
        };
        QCOMPARE(followTo(BCV(43, 3, 16)), m_sixteen);
        QCOMPARE(followTo(BCV(43, 3, 17)), m_seventeen);
        // No item is for verse 20. Coming from 3:17 the window stays there, because that item may
        // go on over the verses up to the next one.
        QCOMPARE(followTo(BCV(43, 3, 20)), m_seventeen);
        // Verse 2 lies before the first item, so the chapter itself is shown.
        const std::int32_t chapter = followTo(BCV(43, 3, 2));
        QCOMPARE(LMUserBook::KindOf(chapter), LMUserBook::ItemKind::Subtopic);
        QCOMPARE(followTo(BCV(43, 3, 16)), m_sixteen);
        // The same verse 20, but now he comes from 3:16. To that item it can't belong, as 3:17
        // lies between, so the chapter is shown and not the item.
        QCOMPARE(followTo(BCV(43, 3, 20)), chapter); // it would be the next one's

        // What leads to the others isn't offered any more when they have come back.
        edit(*m_window, m_sixteen);
        write(*m_window, "Loved");
        const auto buttons = m_window->GetMainView()->findChildren<QPushButton*>();
        const auto isOffered = [&] {
            return std::ranges::any_of(buttons, [](const auto* b) {
                // The line that holds the button is hidden or shown, not the button, so its parent
                // is asked.
                return b->text().startsWith("Go to ") && !b->parentWidget()->isHidden();
            });
        };
        // He is writing and stays at his item while the others go to another chapter, but the way
        // there is offered. When they return to his verse the offer has to go.
        QCOMPARE(followTo(BCV(43, 4, 1)), m_sixteen);
        QVERIFY(isOffered());
        followTo(BCV(43, 3, 16));
        QVERIFY(!isOffered());
    }

    void whatIsWrittenAtMidnightStays()
    {
        const QTemporaryDir folder;
        LMUserBook::CSummaryInfo header(folder.path());
        header.SetBookId(lm::BookId(0xFF0000 + ++m_books));
        header.SetBookName("Days");
        header.SetUserBookType(LMUserBook::Organisation::Dates);
        LMUserBook::CreateUserBook(header);
        auto* const diary = dynamic_cast<CLMUserBookDoc*>(m_program->documents().open(folder.filePath("KD4.udf")));
        const auto structure = dynamic_cast<const CLMUserBook&>(*diary->GetBook()).GetUserBookStructure();
        const QDate today = QDate::currentDate();
        const auto keyOf = [&](QDate day) { return *structure->FindKey(CLMBookReference(day), true); };
        // The entry is put under yesterday, so it is what somebody wrote before midnight.
        const std::int32_t evening = structure->AddItem(keyOf(today.addDays(-1)), "Evening", {});
        edit(*diary, evening);
        write(*diary, "It is late");
        // Others come to the day that it belongs to.
        const auto yesterday = std::make_shared<CLMBookReference>(today.addDays(-1));
        diary->OnSync(std::make_shared<CLMBookLocation>(yesterday), false);
        const auto buttons = diary->GetMainView()->findChildren<QPushButton*>();
        const auto offer = std::ranges::find_if(buttons, [](const auto* b) { return b->text().startsWith("Go to "); });
        // The others have come to the day of this entry, so there is nothing to offer yet. The
        // button exists already, in a hidden line.
        QVERIFY(offer != buttons.end() && (*offer)->parentWidget()->isHidden());
        // The signal stands for midnight. The entry must stay in sight while it is being written,
        // and the new day is offered instead of being shown.
        emit lm::NewDay::watch().begun(today.addDays(-1), today);
        const auto* const page = FindDocView<CLMView>(diary);
        QCOMPARE(page->GetSection(), evening);
        QVERIFY(!(*offer)->parentWidget()->isHidden());
        (*offer)->click();
        QCOMPARE(page->GetSection(), keyOf(today));

        // Who has begun an entry of the new day is there already.
        const std::int32_t early = structure->AddItem(keyOf(today), "Early", {});
        diary->GoToSection(early);
        emit lm::NewDay::watch().begun(today.addDays(-1), today);
        QCOMPARE(page->GetSection(), early);
    }

    void anEntryCountsAsItsDay()
    {
        const QTemporaryDir folders[2];
        CLMUserBookDoc* diaries[2];
        for (int i = 0; i < 2; ++i) {
            LMUserBook::CSummaryInfo header(folders[i].path());
            header.SetBookId(lm::BookId(0xFF0000 + ++m_books));
            header.SetBookName("Days");
            header.SetUserBookType(LMUserBook::Organisation::Dates);
            LMUserBook::CreateUserBook(header);
            diaries[i] = dynamic_cast<CLMUserBookDoc*>(m_program->documents().open(folders[i].filePath("KD4.udf")));
        }
        const auto structure = dynamic_cast<const CLMUserBook&>(*diaries[0]->GetBook()).GetUserBookStructure();
        const auto keyOf = [&](int day) { return *structure->FindKey(CLMBookReference(QDate(2009, 1, day)), true); };
        // The entry has a name but no date of its own: it is known only by the day that it lies
        // under.
        const std::int32_t entry = structure->AddItem(keyOf(4), "Monday", {});
        const auto* const other = FindDocView<CLMView>(diaries[1]);
        // The first diary goes to a day and then to the entry, and the second has to follow both
        // times. For the entry it must come to January 4, the day above it.
        for (const auto& [place, day] : {std::pair(keyOf(9), 9), std::pair(entry, 4)}) {
            diaries[0]->GoToSection(place);
            const QDate shown = other->GetBook()->GetStructure()->GetReference(other->GetSection())->GetDate();
            QCOMPARE(shown.day(), day);
        }
    }

    void aDayIsFoundHoweverItIsWritten()
    {
        const QTemporaryDir folder;
        LMUserBook::CSummaryInfo header(folder.path());
        header.SetBookId(lm::BookId(0xFF0000 + ++m_books));
        header.SetBookName("Days");
        header.SetUserBookType(LMUserBook::Organisation::Dates);
        LMUserBook::CreateUserBook(header);
        auto* const diary = dynamic_cast<CLMUserBookDoc*>(m_program->documents().open(folder.filePath("KD4.udf")));
        // The texts are in the order of their days, from January 1 to 6, so counting up gives the
        // day that each must lead to. The day alone is compared, since some of them name no year.
        int day = 0;
        for (const char* const typed :
             {"Jan 1", "2nd of January", "January 3rd", "January 4, 2010", "5 January 2010", "2010-01-06"}) {
            QVERIFY2(QuickFind(typed), typed);
            QCOMPARE(diary->GetSectionLocation()->GetReference()->GetDate().day(), ++day);
        }
    }

    void whoLooksForAVerseIsLedToABible()
    {
        QVERIFY(m_program->documents().closeAll());
        const QTemporaryDir folder;
        enter(folder.path(), "KJV");
        m_program->open(webster);
        // The Strong's dictionary was opened last and is in front, and a book of the reader's own
        // is open, too. Neither has the verse to read, so the Bible has to come forward.
        m_program->open(strongs);
        QVERIFY(QuickFind("John 3:16"));
        QCOMPARE(GetActiveDocument()->GetBookId(), webster);
    }

    void whatCantBeStoredIsToldAndTriedAgain()
    {
        CLMUserBookDoc* const other = open();
        m_program->dockView(other);
        edit(*m_window, m_sixteen);
        edit(*other, m_sixteen);
        const QString file = m_folder->filePath("KD4.udf");
        // Under another name the file can't be found, so storing fails in both windows while they
        // stay open.
        QVERIFY(QFile::rename(file, file + 'x'));
        write(*m_window, "One");
        write(*other, ", two");
        // Each window has a text that it couldn't store, and each tells so for itself.
        QTRY_VERIFY_WITH_TIMEOUT(isTold(*m_window) && isTold(*other), patience);

        // Whoever goes on in another window isn't asked, and finds the text here later.
        bool isAsked = false;
        QTimer answering;
        connect(&answering, &QTimer::timeout, this, [&] {
            if (auto* const question = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
                isAsked = true;
                question->done(lm::idCancel);
            }
        });
        answering.start(50);
        // The sync comes from elsewhere. Following it would drop the text that isn't stored or
        // need a question, so the window stays at its item.
        m_window->OnSync(std::make_shared<CLMBookLocation>(*m_window->GetBookId(), m_seventeen), false);
        QVERIFY(!isAsked);
        QCOMPARE(FindDocView<CLMView>(m_window)->GetSection(), m_sixteen);

        // Once the file is back, storing is tried again without the reader's doing, and the texts
        // of both windows have to be in it.
        QVERIFY(QFile::rename(file + 'x', file));
        QTRY_VERIFY_WITH_TIMEOUT(!isTold(*m_window) && !isTold(*other), patience);
        QVERIFY(stored(m_sixteen).contains("One") && stored(m_sixteen).contains(", two"));
    }

private:
    /// Other tests are busy with pages too.
    static constexpr int patience = 30000;

    CLMUserBookDoc* open()
    {
        // Called again while the book is open, it gives a further window on the same file, which
        // the tests with two windows use. A document of another kind gives null.
        return dynamic_cast<CLMUserBookDoc*>(m_program->documents().open(m_folder->filePath("KD4.udf")));
    }

    /// Another one, which the library knows.
    CLMUserBookDoc* enter(const QString& folder, const std::string& numbering)
    {
        // Unlike the book of init(), this one is entered in the library, so FindBook() finds it,
        // and its numbering of verses can be chosen.
        LMUserBook::CSummaryInfo header(folder);
        header.SetBookId(lm::BookId(0xFF0000 + ++m_books));
        header.SetBookName("Another");
        header.SetUserBookType(LMUserBook::Organisation::Verses);
        header.SetNumbering(numbering);
        LMUserBook::CreateUserBook(header);
        LMLibrary::_sBook record;
        record.BOOKID = header.GetBookId();
        record.CATEGORY = ebcUserBooks;
        record.TITLE = "Another";
        record.LOCATION = folder + "/KD4.udf";
        LM::services().m_library->AddBook(record);
        return dynamic_cast<CLMUserBookDoc*>(m_program->documents().open(record.LOCATION));
    }

    // The cast is to a reference, so a book of another kind would throw instead of giving null.
    const CLMUserBook& book() const { return dynamic_cast<const CLMUserBook&>(*m_book); }

    QString stored(std::int32_t section) const
    {
        const CLMBookLocation place(m_book->GetInformation()->GetBookId(), section);
        // This reads through the book and not the page, so it shows what was stored. The editor
        // writes some blanks as &nbsp;, depending on where they stand, and they are made equal
        // here.
        return QString::fromUtf8(m_book->GetContent(place, {})->bytes()).replace("&nbsp;", " ");
    }

    /// As the reader does it: he clicks into the window first.
    void edit(CLMUserBookDoc& document, std::int32_t section)
    {
        m_program->documents().activate(&document);
        document.GoToSection(section);
        document.GetMainView()->setFocus();
        // Until the address has the key of the item, the page of the one before may still be in
        // sight and would answer for it.
        waitUntil(document, QString("location.href.includes('/%1/')").arg(section));
        const lm::Command& editItem = document.GetCommands().at(lm::editItemCommand);
        // The command is a switch, so it is run only if the pencil is off; otherwise this would
        // end the writing.
        if (!editItem.isChecked())
            editItem.run();
        // The text can be written in only when the editor's script has been loaded as well. Keys
        // that are sent after this reach an editor that is ready.
        waitUntil(document, "Boolean(window.runEditorCommand) && getTextElement().isContentEditable");
    }

    /// Before a letter of one of its lines.
    void click(CLMUserBookDoc& document, int line, int letter)
    {
        // The page is asked where the letter stands, so no test depends on fonts or on the zoom of
        // the machine. The line is a child of the text that must begin with a text node; letter 0
        // is the place before the first one. The height is halved to hit the middle of the line.
        const QVariantMap at = askPage(document, QString("(() => { const range = document.createRange();"
                                                         "range.setStart(getTextElement().children[%1].firstChild, %2);"
                                                         "const { left, top, height } = range.getBoundingClientRect();"
                                                         "return { x: left, y: top + height / 2 }; })()")
                                                     .arg(line)
                                                     .arg(letter))
                                   .toMap();
        m_program->documents().activate(&document);
        FindDocView<CLMView>(&document)->setFocus();
        // Mouse events have to go to the focus proxy, the widget within the view that takes input
        // for the page.
        QTest::mouseClick(FindDocView<CLMView>(&document)->focusProxy(), Qt::LeftButton, {},
                          QPoint(at["x"].toInt(), at["y"].toInt()));
    }

    /// What the page is asked must hold once: on a busy machine it may be too late to answer a second time.
    static void waitUntil(const CLMUserBookDoc& document, const QString& condition)
    {
        const auto holds = [&] {
            // While a page is loading it isn't asked at all, since the script might be run by the
            // page that is about to go.
            return !FindDocView<CLMView>(&document)->page()->isLoading() && askPage(document, condition).toBool();
        };
        // A failure here is recorded but returns only from this function, so the test that called
        // it runs on to its next check.
        QVERIFY(waitFor(holds, patience));
    }

    /// Whether a line above the text says what is wrong.
    static bool isTold(const CLMUserBookDoc& window)
    {
        const auto lines = window.GetMainView()->findChildren<lm::ProblemLine*>();
        // A line counts as shown unless it was hidden itself, even when its window is behind
        // another one.
        return std::ranges::any_of(lines, [](const QWidget* line) { return !line->isHidden(); });
    }

    /// At the end of the text.
    static void write(const CLMUserBookDoc& document, const QString& text)
    {
        // The keys go to wherever the caret is or will be put by the window; nothing here moves it
        // to the end. The function doesn't wait for the text to arrive or to be stored.
        FindDocView<CLMView>(&document)->setFocus();
        QTest::keyClicks(QApplication::focusWidget(), text);
    }

    // It counts over all tests and is never set back, so no two books of this run share an id.
    int m_books = 0;
    // It must outlive the main window, which still stores texts when it closes.
    std::unique_ptr<QTemporaryDir> m_folder;
    // The document belongs to the main window. After it was closed the pointer is no longer valid
    // until open() has given a new one.
    CLMUserBookDoc* m_window = nullptr;
    // The share keeps the book alive after its window was closed, so stored() still works then.
    CLMBookPtr m_book;
    // The keys of the items for John 3:16 and 3:17, set anew by init() for each book.
    std::int32_t m_sixteen = 0;
    std::int32_t m_seventeen = 0;
};

int main(int argc, char** argv)
{
    return runTest<UserBookDocTest>(argc, argv);
}
#include "UserBookDocTest.moc"
