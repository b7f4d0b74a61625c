/*
 * Checks the library pane as a reader works with it: folders and books in a tree inside a real
 * window, moved, opened, renamed, removed and installed by keys, mouse, dropped files and menu.
 * Each test starts with four books whose empty files lie in a temporary folder, and compares the
 * tree with the records of the library. Changes of the library reach the tree by events, so a test
 * that makes them directly reloads the pane or waits for the tree to catch up. Questions block the
 * code that asks them, so timers set beforehand give the answers.
 */
#include "libraryui/LibMan.h"
#include "libraryui/BookChoiceDialog.h"

#include "books/BookCache.h"
#include "books/DefaultBooks.h"
#include "books/user/UserBook.h"
#include "books/user/UserBookManager.h"
#include "core/Settings.h"
#include "kit/Theme.h"
#include "libraryui/BookNames.h"
#include "libraryui/LibraryTree.h"
#include "libraryui/LibraryUi.h"
#include "locations/BookLocation.h"
#include "shell/CommandIds.h"
#include "shell/HistoryManager.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "shell/tests/SharedServices.h"
#include "words/SearchRuns.h"

#include <QAbstractButton>
#include <QDropEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QTemporaryDir>
#include <QtTest>

using namespace lm;

namespace
{

// Stands outside the test class so that the function that makes user books can use it without a
// capture.
const SearchRuns noRuns;

struct BookDoc : CLMDocBase {
    BookDoc()
        : CLMDocBase(new QWidget)
    {
    }
    // These tests ask which book is open, not at which place, so a sync may pass unheeded.
    void OnSync(const CLMLocationPtr&, bool) override {}
};

/// Fills in the dialog that comes next and presses a button. The answer is its heading, empty when none came.
QString inDialog(const std::function<void()>& open, const QString& name, const QString& button)
{
    QString heading;
    QTimer timer;
    // open() doesn't return while its dialog is up. The timer runs inside the dialog's own event
    // loop and looks again every few milliseconds until there is one.
    timer.callOnTimeout([&] {
        QWidget* const dialog = QApplication::activeModalWidget();
        if (!dialog)
            return;
        // Stopped before anything is pressed, because the press may lead to a further dialog that
        // is not meant to be answered here.
        timer.stop();
        heading = dialog->findChild<QLabel*>("mainInstruction")->text();
        // Each enabled field gets the same text, and an empty name clears them.
        for (QLineEdit* const field : dialog->findChildren<QLineEdit*>())
            if (field->isEnabled())
                field->setText(name);
        for (QAbstractButton* const choice : dialog->findChildren<QAbstractButton*>())
            if (choice->text() == button)
                return choice->click();
        // Without the wanted button the dialog is closed all the same, so that open() can return
        // and the test fails instead of waiting on.
        dialog->close();
        QFAIL(qPrintable("no button " + button));
    });
    timer.start(5);
    open();
    return heading;
}

} // namespace

class LibManTest : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        // New settings for each test, since some of the tests change them.
        CLMSettings::Reset(std::make_unique<CLMSettings>());
        m_folder = std::make_unique<QTemporaryDir>();
        // Set before the services are made, so that what they read from it already points to the
        // temporary folder.
        qputenv("LANTERNIST_SHARED", m_folder->path().toUtf8());
        LM::CLMGlobalObjects& services = makeServices();
        services.m_bookFactory->AddKind("KD4.udf", [] { return std::make_shared<CLMUserBook>(noRuns); });
        // Needed before the lines below, because id() and addBook() both go through it.
        m_library = services.m_library.get();

        m_notes = m_library->AddFolder("My Notes", id("Commentaries"));
        addBook(1, "King James Version", ebcBibles, id("Bibles"), "KJV", 2);
        addBook(2, "Matthew Henry", ebcCommentaries, id("Commentaries"));
        addBook(3, "Easton", ebcDictionaries, id("Dictionaries"));
        addBook(4, "henry's Sermons", ebcOtherBooks, id("Other Books"));
        // Following begins only now, so the books above are not announced. They are in the library
        // before the pane is made.
        services.m_events->Follow(*m_library);

        m_window = std::make_unique<MainWindow>(*services.m_syncObject);
        // Allowing several windows is what lets the menu open a book a second time.
        m_window->documents().add({.type = dtBook, .title = "Book", .severalWindows = true, .create = [] {
                                       return std::make_unique<BookDoc>();
                                   }});
        addLibraryUi(*m_window, services);
        m_window->resize(900, 560);
        m_window->show();
        m_window->showPane(4000);
        // Both belong to the window and are looked up only after the pane is on show. They are
        // valid until cleanup destroys the window.
        m_pane = m_window->findChild<CLMLibMan*>();
        m_tree = m_pane->findChild<LibraryTree*>();
        m_tree->setFocus();
        // Without an active window the focus set above would not take effect, and keys would go
        // astray.
        QVERIFY(QTest::qWaitForWindowActive(m_window.get()));
    }
    void cleanup()
    {
        // The window uses objects of the services, so it goes first.
        m_window.reset();
        LM::CLMGlobalObjects::Release();
    }

    void showsBooksInTheirFolders()
    {
        // A Bible is shown with abbreviation and edition, while the commentary, also of edition 1,
        // has its title alone.
        QCOMPARE(text(1), "KJV - King James Version, Ed.2");
        QCOMPARE(text(2), "Matthew Henry");
        QCOMPARE(m_tree->findBook(BookId(3))->parent()->text(0), "Dictionaries");
        QStringList top;
        for (int i = 0; i < m_tree->topLevelItemCount(); ++i)
            top += m_tree->topLevelItem(i)->text(0);
        // By the codes of the letters, "PDF" would come before "Parallel", since D is 0x44 and a
        // is 0x61. The check below wants them the other way round.
        QCOMPARE(top.first(), "Bibles");
        // Capital letters make no difference to the order.
        QVERIFY(top.indexOf("Parallel Books") < top.indexOf("PDF Books"));

        // Another one of that title, in another printing.
        addBook(5, "Matthew Henry", ebcCommentaries, id("Commentaries"));
        // The newcomer changes the name of the book that was there before, too, so the tree has to
        // renew more than the one item.
        QTRY_COMPARE(text(2), "Matthew Henry (2.zid)");
        QCOMPARE(text(5), "Matthew Henry (5.zid)");
    }

    void typingLeadsToABibleByItsTitle()
    {
        addBook(5, "Deutsche Hausbibel", ebcBibles, id("Bibles"), "HB");
        m_pane->ReloadTree();
        item("Bibles")->setExpanded(true);
        // The text of the item begins with "HB", so it is found here by the title that follows the
        // abbreviation.
        QTest::keyClicks(m_tree, "deu");
        QCOMPARE(m_tree->chosen(), item("HB - Deutsche Hausbibel, Ed.1"));
        // The click takes the choice away from the Bible, so that finding it again proves
        // something.
        QTest::mouseClick(m_tree->viewport(), Qt::LeftButton, {}, m_tree->visualItemRect(item("Bibles")).center());
        // Otherwise the new letters would be added to the old ones, and the search would be for
        // "deuhausbibel".
        QTest::qWait(QApplication::keyboardInputInterval() + 1);
        QTest::keyClicks(m_tree, "hausbibel"); // behind a click, letters may be meant for a text
        QCOMPARE(m_tree->chosen(), item("HB - Deutsche Hausbibel, Ed.1"));
    }

    void typingLeadsToABookByAWordOfItsTitle()
    {
        item("Other Books")->setExpanded(true);
        // The title begins with "henry's"; the letters match the start of its second word.
        QTest::keyClicks(m_tree, "serm");
        QCOMPARE(m_tree->chosen(), item("henry's Sermons"));
    }

    void aBookWithoutTitleIsCalledByItsFile()
    {
        addBook(5, "", ebcDictionaries, id("Dictionaries"));
        m_pane->ReloadTree();
        QCOMPARE(text(5), "5.zid");
        QCOMPARE(m_pane->FindBooksByTitle("5.zid", false, false).size(), 1u);
    }

    void takesBooksWhereTheyFit_data()
    {
        // Source and target are the texts of items. An empty target finds no item, and a null item
        // means the top level.
        QTest::addColumn<QString>("source");
        QTest::addColumn<QString>("target");
        QTest::addColumn<bool>("fits");
        const auto row = [](const char* name, const char* source, const char* target, bool fits) {
            QTest::newRow(name) << QString(source) << QString(target) << fits;
        };
        row("commentary to Bibles", "Matthew Henry", "Bibles", false);
        // A commentary may lie among dictionaries but not among Bibles, and a Bible must not leave
        // for another kind of folder. Books need a folder, while folders of the user may stand at
        // the top.
        row("commentary to dictionaries", "Matthew Henry", "Dictionaries", true);
        row("to the folder it is in", "Matthew Henry", "Commentaries", false);
        row("folder of the user", "My Notes", "Dictionaries", true);
        row("folder into itself", "My Notes", "Inner", false);
        row("folder of the program", "Commentaries", "Other Books", false);
        // This folder is made by the test and differs from the program's "Bibles" only in its
        // first letter. Inside "Other Books" it counts as an ordinary folder, so it may be moved
        // and takes no Bibles.
        row("user's folder named as a category", "bibles", "Dictionaries", true);
        row("Bible to such a folder", "KJV - King James Version, Ed.2", "bibles", false);
        row("folder to the top", "My Notes", "", true);
        row("book to the top", "Easton", "", false);
        row("folder to the top, where it would be for Bibles", "bibles", "", false);
    }
    void takesBooksWhereTheyFit()
    {
        QFETCH(QString, source);
        QFETCH(QString, target);
        QFETCH(bool, fits);
        // These two exist for this test only, and the tree must be reloaded before item() can find
        // them.
        m_library->AddFolder("Inner", m_notes);
        m_library->AddFolder("bibles", id("Other Books"));
        m_pane->ReloadTree();
        // The rule is asked first; then cutting and pasting by keys must come to the same result.
        QCOMPARE(m_tree->canDropOn(item(target), item(source)), fits);

        QTreeWidgetItem* const before = item(source)->parent();
        m_tree->choose(item(source));
        QTest::keyClick(m_tree, Qt::Key_X, Qt::ControlModifier);
        m_tree->choose(item(target));
        QTest::keyClick(m_tree, Qt::Key_V, Qt::ControlModifier);
        // A refused paste has to leave the item under the parent that it had before.
        QCOMPARE(item(source)->parent(), fits ? item(target) : before);
        // The name is kept, not the item, because reloading may replace the items. The tree is
        // then built from the library, so an equal name shows that the move was stored and not
        // just drawn.
        const QString parent = item(source)->parent() ? item(source)->parent()->text(0) : QString();
        m_pane->ReloadTree();
        QCOMPARE(item(source)->parent() ? item(source)->parent()->text(0) : QString(), parent);
    }

    void pastesBesideABook()
    {
        m_tree->choose(item("Easton"));
        QTest::keyClick(m_tree, Qt::Key_X, Qt::ControlModifier);
        m_tree->choose(item("Matthew Henry"));
        // Dropping on a book is refused, but pasting while a book is chosen means the folder in
        // which that book lies.
        QVERIFY(!m_tree->canDropOn(item("Matthew Henry"), item("Easton")));
        QTest::keyClick(m_tree, Qt::Key_V, Qt::ControlModifier);
        QCOMPARE(item("Easton")->parent(), item("Matthew Henry")->parent());
    }

    void escapeTakesBackWhatWasCut()
    {
        m_tree->choose(item("Easton"));
        QTest::keyClick(m_tree, Qt::Key_X, Qt::ControlModifier);
        // Escape forgets the cut item, so the paste that follows has nothing to move. It must not
        // take the focus from the tree either.
        QTest::keyClick(m_tree, Qt::Key_Escape);
        m_tree->choose(item("Commentaries"));
        QTest::keyClick(m_tree, Qt::Key_V, Qt::ControlModifier);
        QCOMPARE(item("Easton")->parent(), item("Dictionaries"));
        QVERIFY(m_tree->hasFocus());
    }

    void aCategoryMayLieBelowAnotherFolder()
    {
        const std::uint32_t other = id("Other Books");
        // Moved below another folder, "Bibles" is still the program's own: it can't be moved by
        // the reader, takes no commentary and keeps its category.
        QVERIFY(m_library->MoveFolder(id("Bibles"), other));
        m_pane->ReloadTree();
        QVERIFY(!m_tree->canMove(item("Bibles")));
        QVERIFY(!m_tree->canDropOn(item("Bibles"), item("Matthew Henry")));
        QCOMPARE(m_tree->categoryOf(item("Bibles")), ebcBibles);
        // Once a folder of that name stands at the top (parent 0), the one below "Other Books" may
        // be moved like a folder of the user.
        m_library->AddFolder("Bibles", 0);
        m_pane->ReloadTree();
        QVERIFY(m_tree->canMove(m_tree->findFolder(m_library->FindFolder("Bibles", other)->PKID)));
    }

    void aRefusedMoveLeavesTheTreeAsItIs()
    {
        // The folder is shown in the tree and then deleted from the library. No events are handled
        // in between, so the tree still offers a target that is gone.
        const std::uint32_t folder = m_library->AddFolder("Gone", id("Commentaries"));
        m_pane->ReloadTree();
        QVERIFY(m_library->DeleteFolder(folder));
        const auto move = [this](const char* target) { m_tree->move(item(target), item("Matthew Henry")); };
        QCOMPARE(inDialog([=] { move("Gone"); }, {}, "OK"), "This could not be moved");
        QCOMPARE(item("Matthew Henry")->parent(), item("Commentaries"));
        m_library->Close(); // the reason is told where all such are
        // With the library closed, the move fails for another reason. It must be reported once by
        // this signal, and the book stays where it was in the tree.
        const QSignalSpy failed(m_library, &LMLibrary::CLibrary::failed);
        move("Dictionaries");
        QCOMPARE(failed.size(), 1);
        QCOMPARE(item("Matthew Henry")->parent(), item("Commentaries"));
    }

    void opensABookByMouseAndKeys()
    {
        m_tree->choose(item("Easton"));
        QTest::keyClick(m_tree, Qt::Key_Return);
        // The book opens after the key press has been dealt with, so the test waits for a
        // document.
        QTRY_VERIFY(GetActiveDocument());
        QCOMPARE(GetActiveDocument()->GetBookId(), BookId(3));
        // A document attached to the main window has no dock of its own, so its id is zero.
        QVERIFY(!m_window->dockId(GetActiveDocument()));
        // What is open already comes forward; the menu opens it a second time.
        QTest::keyClick(m_tree, Qt::Key_Return);
        // Gives a second opening the time to happen, or the count of one would prove nothing.
        QCoreApplication::processEvents();
        QCOMPARE(m_window->documents().all().size(), 1u);
        run("Open Attached");
        QCOMPARE(m_window->documents().all().size(), 2u);

        // With this setting a double click opens the book in a dock of its own, which then has an
        // id.
        CLMSettings::Instance()->m_detachedbydoubleclick = true;
        m_tree->choose(item("Matthew Henry"));
        const QPoint place = m_tree->visualItemRect(item("Matthew Henry")).center();
        QTest::mouseClick(m_tree->viewport(), Qt::LeftButton, {}, place);
        QTest::mouseDClick(m_tree->viewport(), Qt::LeftButton, {}, place);
        QTRY_COMPARE(GetActiveDocument()->GetBookId(), BookId(2));
        QVERIFY(m_window->dockId(GetActiveDocument()));
    }

    void theBibleThatIsReadIsAmongTheParallelOnes()
    {
        // None of these is the default Bible, and 13 is the last of them, so it could not come to
        // the front of the list by its order alone.
        for (const std::uint32_t bible : {11, 12, 13})
            addBook(bible, qPrintable(QString("Bible %1").arg(bible)), ebcBibles, id("Bibles"));
        m_pane->ReloadTree();
        m_tree->choose(m_tree->findBook(BookId(13)));
        QTest::keyClick(m_tree, Qt::Key_Return);
        QTRY_VERIFY(GetActiveDocument());
        // The dialog is accepted as it comes up, so the list shows what it proposes by itself.
        inDialog([] { QVERIFY(ShowSelectParallelBiblesDialog(nullptr)); }, {}, "OK");
        QCOMPARE(CLMSettings::Instance()->m_parallel.m_TranslationList.front(), 13);
    }

    void foldersAreMadeRenamedAndRemoved()
    {
        m_tree->choose(item("Commentaries"));
        // The new folder goes into the chosen one and becomes the choice, which the renaming and
        // deleting below rely on.
        QCOMPARE(inDialog([this] { run("Add Folder..."); }, "Old Ones", "Add"), "Specify new folder name");
        QCOMPARE(item("Old Ones")->parent(), item("Commentaries"));
        QCOMPARE(m_tree->chosen(), item("Old Ones"));
        QCOMPARE(m_pane->GetSelectedFolder()->TITLE, "Old Ones");

        inDialog([this] { QTest::keyClick(m_tree, Qt::Key_F2); }, "Older Ones", "OK");
        QVERIFY(m_library->FindFolder("Older Ones"));
        // The library knows the new name at once, while the tree learns of it by an event. The
        // choice has to survive that renewal.
        QTRY_VERIFY(item("Older Ones"));
        QCOMPARE(m_tree->chosen(), item("Older Ones"));

        QCOMPARE(inDialog([this] { QTest::keyClick(m_tree, Qt::Key_Delete); }, {}, "Delete"), "Delete folder?");
        QVERIFY(!m_library->FindFolder("Older Ones"));
        QTRY_VERIFY(!item("Older Ones"));

        m_tree->choose(item("Other Books"));
        QCOMPARE(inDialog([this] { QTest::keyClick(m_tree, Qt::Key_Delete); }, {}, "OK"), "Cannot delete folder");
        // The program's own folders stay, whatever is pressed.
        m_tree->choose(item("User Books"));
        // No timer waits for an answer here, so this key must do nothing at all: a question would
        // stay open.
        QTest::keyClick(m_tree, Qt::Key_Delete);
        QVERIFY(item("User Books"));

        // With nothing chosen, a new folder goes to the top. With a book chosen, the action is not
        // available.
        m_tree->choose(nullptr);
        inDialog([this] { run("Add Folder..."); }, "Top", "Add");
        QVERIFY(!item("Top")->parent());
        m_tree->choose(item("Easton"));
        QVERIFY(!action("Add Folder...")->isEnabled());
    }

    void openFoldersAreOpenAtTheNextStart()
    {
        m_tree->findFolder(id("Commentaries"))->setExpanded(true);
        m_tree->findFolder(id("Dictionaries"))->setExpanded(false);
        // By the time the pane is hidden, the open folders must be stored. A second pane, made
        // while the first still exists, has to start with the same ones open.
        m_window->hide();
        const CLMLibMan next(LM::CLMGlobalObjects::Instance());
        const auto* const tree = next.findChild<LibraryTree*>();
        QVERIFY(tree->findFolder(id("Commentaries"))->isExpanded());
        QVERIFY(!tree->findFolder(id("Dictionaries"))->isExpanded());
    }

    void anOpenBookIsNotRemoved()
    {
        m_tree->choose(item("Easton"));
        // Opening the book may take the focus, so it is given back to the tree before Delete is
        // pressed.
        CLMDocBase* const document = OpenBookById(BookId(3));
        m_tree->setFocus();
        const auto remove = [this] { QTest::keyClick(m_tree, Qt::Key_Delete); };
        // As long as a document shows the book, Delete brings an error and the record stays. After
        // the document is closed, the same key brings the question.
        QCOMPARE(inDialog(remove, {}, "OK"), "Error modifying book");
        QVERIFY(m_library->FindBook(3));
        m_window->documents().close(document);
        QCOMPARE(inDialog(remove, {}, "Remove"), "Remove book?");
        QVERIFY(!m_library->FindBook(3));
        QTRY_VERIFY(!item("Easton"));
    }

    void theBibleThatIsReadStandsInForTheDefaultOne()
    {
        addBook(5, "Reina-Valera", ebcBibles, id("Bibles"), "RV");
        addBook(6, "World English Bible", ebcBibles, id("Bibles"), "WEB");
        // The dictionary is opened last, so the active document is not a Bible and can't be the
        // one that decides.
        for (const int book : {5, 6, 3})
            OpenBookById(BookId(book));
        // The history now says that Bible 6 was read last, though 5 is open as well.
        LM::services().m_history->AddEvent(
            {.m_lType = htBook, .m_location = std::make_shared<CLMBookLocation>(BookId(6), 1), .m_address = "Genesis"});
        QTRY_VERIFY(m_tree->findBook(BookId(6)));
        // Chooses the book, gives the tree the focus that an open document may have, and answers
        // the question with Remove.
        const auto remove = [this](int book) {
            m_tree->choose(m_tree->findBook(BookId(book)));
            m_tree->setFocus();
            inDialog([this] { QTest::keyClick(m_tree, Qt::Key_Delete); }, {}, "Remove");
            QVERIFY(!m_library->FindBook(book));
        };
        // Removing a commentary doesn't touch the default, which stays Bible 1. Without Bible 1 it
        // becomes 6, the one that was read, and not 5, and it goes back to 1 when that book
        // returns.
        remove(2);
        QCOMPARE(FindDefaultBible(*m_library)->BOOKID, BookId(1));
        remove(1);
        QCOMPARE(FindDefaultBible(*m_library)->BOOKID, BookId(6));
        addBook(1, "King James Version", ebcBibles, id("Bibles"), "KJV", 2);
        QTRY_COMPARE(FindDefaultBible(*m_library)->BOOKID, BookId(1));
    }

    void booksDeletedOnTheDiskGoTogether()
    {
        // Open while its file disappears, so this record can't be removed until the document is
        // closed.
        CLMDocBase* const document = OpenBookById(BookId(3));
        for (const int gone : {1, 2, 3})
            QVERIFY(QFile::remove(m_library->FindBook(gone)->LOCATION));
        const QString question = "These books are no longer on the disk";
        // One question covers the three books, and No leaves all four records. Yes removes 1 and 2
        // and then reports the open one.
        QCOMPARE(scan({"No"}), QStringList(question));
        QCOMPARE(m_library->GetBooks().size(), 4u);
        QCOMPARE(scan({"Yes", "OK"}), QStringList({question, "Error modifying book"}));
        QCOMPARE(m_library->GetBooks().size(), 2u); // one is open, and one there
        m_window->documents().close(document);
        QCOMPARE(scan({"Yes"}), QStringList(question));
        QCOMPARE(m_library->GetBooks().size(), 1u);
        // Nothing is missing any more, so the scan ends without a question.
        QCOMPARE(scan({}), QStringList());

        // The file of one has become another book. That of the next comes back before the reader has answered.
        addBook(1, "King James Version", ebcBibles, id("Bibles"));
        addBook(2, "Matthew Henry", ebcCommentaries, id("Commentaries"));
        LMLibrary::_sBook replaced = *m_library->FindBook(1);
        // Without a location, the record of book 1 has no file, though 1.zid itself is back on the
        // disk.
        replaced.LOCATION.clear();
        QVERIFY(m_library->UpdateBook(replaced));
        const QString file = m_library->FindBook(2)->LOCATION;
        // The file is away when the scan looks for it and returns just before Yes is pressed. The
        // disk has to be looked at again after the answer, so book 2 stays and only book 1 goes.
        QVERIFY(QFile::rename(file, file + ".away"));
        QCOMPARE(scan({"Yes"}, [&file] { QFile::rename(file + ".away", file); }), QStringList(question));
        QVERIFY(!m_library->FindBook(1));
        QVERIFY(m_library->FindBook(2));
    }

    void severalAreRemovedInARow()
    {
        // Presses Delete and, after the pause, Return in the question that came. The answer tells
        // whether the book is gone.
        const auto remove = [this](int book, int pause) {
            m_tree->choose(m_tree->findBook(BookId(book)));
            // Set before Delete is pressed, because that key press returns only when the question
            // is closed.
            QTimer::singleShot(pause, this, [] {
                QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
                // If Return came too early, the question is still open. Closing it counts as a
                // refusal and lets the key press return.
                if (QWidget* const question = QApplication::activeModalWidget())
                    question->close();
            });
            QTest::keyClick(m_tree, Qt::Key_Delete);
            return !m_library->FindBook(book);
        };
        QVERIFY(!remove(2, 100)); // he can't have read the question
        // After this longer pause Return is accepted. For the next book 100 ms are enough, since
        // the reader has just answered the same question.
        QVERIFY(remove(2, QApplication::doubleClickInterval() + 200));
        QTRY_VERIFY(!m_tree->findBook(BookId(2)));
        QVERIFY(remove(3, 100));
    }

    /// Their files stay, and each scan finds them.
    void removedBooksComeBackWhenTheReaderWantsIt()
    {
        // This book lies in the folder that a scan looks through, so the first scan takes it in
        // without a question.
        LMUserBook::CSummaryInfo header(CLMAppPaths().GetBooksFolder() + "/own");
        header.SetBookId(BookId(0xFF0001));
        header.SetBookName("Sermons");
        LMUserBook::CreateUserBook(header);
        QCOMPARE(scan({}), QStringList());
        const std::uint32_t mine = m_library->AddFolder("Mine", id("User Books"));
        // The book gets a place other than the usual one, to see later whether it returns there.
        QVERIFY(m_library->MoveBook(m_library->FindBook("Sermons")->PKID, mine));
        // Waits until the tree shows the book, since it comes and goes by events, and then removes
        // it as the reader would.
        const auto remove = [this] {
            QTRY_VERIFY(item("Sermons"));
            m_tree->choose(item("Sermons"));
            QCOMPARE(inDialog([this] { QTest::keyClick(m_tree, Qt::Key_Delete); }, {}, "Remove"), "Remove book?");
        };
        remove();

        const QString question = "You have removed these books";
        // No holds for this one scan only: the next asks again, and the book stays out both times.
        for (int time = 0; time < 2; ++time) {
            QCOMPARE(scan({"No"}), QStringList(question));
            QVERIFY(!m_library->FindBook("Sermons"));
        }
        // Installing the book by name is a clear wish, so it returns without the question and can
        // be removed once more.
        m_pane->InstallBooks({header.GetFolder()});
        remove();
        QCOMPARE(scan({"Yes"}), QStringList(question));
        QVERIFY(m_library->FindBook("Sermons"));
        // The book comes back to the folder from which it was removed, not to "User Books".
        QCOMPARE(m_library->FindBook("Sermons")->PARENTID, mine);
        QCOMPARE(scan({}), QStringList());

        // Of several, those that he ticks.
        LMUserBook::CSummaryInfo other(CLMAppPaths().GetBooksFolder() + "/other");
        other.SetBookId(BookId(0xFF0002));
        other.SetBookName("Diary");
        LMUserBook::CreateUserBook(other);
        QCOMPARE(scan({}), QStringList());
        // Removed directly from the library, so that one scan has two books to ask about.
        for (const char* const title : {"Sermons", "Diary"})
            m_library->DeleteBook(m_library->FindBook(title)->PKID);
        // Runs just before OK is pressed and changes the tick at the focus of the dialog. Diary
        // then returns and Sermons does not.
        const auto tickFirst = [] { QTest::keyClick(QApplication::activeModalWidget()->focusWidget(), Qt::Key_Space); };
        QCOMPARE(scan({"OK"}, tickFirst), QStringList(question));
        QVERIFY(m_library->FindBook("Diary") && !m_library->FindBook("Sermons"));
    }

    void followsTheLibrary()
    {
        LMUI::CEventsManager& events = *LM::services().m_events;
        addBook(5, "Webster", ebcDictionaries, m_notes);
        // The event is sent by hand. It has to bring the book into the tree and make it the
        // choice.
        emit events.bookAdded(BookId(5));
        QCOMPARE(m_tree->findBook(BookId(5))->parent(), m_tree->findFolder(m_notes));
        QCOMPARE(m_pane->GetSelectedItem()->BOOKID, 5);

        // A copy is changed and handed back, so the library can tell the new title from the old.
        LMLibrary::_sBook record = *m_library->FindBook(1);
        record.TITLE = "Authorised Version";
        m_library->UpdateBook(record);
        QTRY_COMPARE(text(1), "KJV - Authorised Version, Ed.2");

        // Folders stay open, and the choice what it was.
        m_tree->findFolder(m_notes)->setExpanded(true);
        m_library->DeleteBook(m_library->FindBook(2)->PKID);
        QTRY_VERIFY(!m_tree->findBook(BookId(2)));
        QVERIFY(m_tree->findFolder(m_notes)->isExpanded());
        // Removing another book renews the tree, but book 5 is still chosen. The selected folder
        // is then the one in which that book lies.
        QCOMPARE(m_pane->GetSelectedItem()->BOOKID, 5);
        QCOMPARE(LM::services().m_query->GetSelectedFolder()->PKID, m_notes);
    }

    void booksWithOneTitleCanBeToldApart()
    {
        // Makes records that differ only in file and edition, without a library behind them.
        const auto sermons = [](const char* file, int edition = 0) {
            LMLibrary::_sBook book;
            book.EDITIONID = edition;
            book.TITLE = "Sermons";
            book.LOCATION = file;
            book.CATEGORY = ebcPdfBooks;
            return std::make_shared<LMLibrary::_sBook>(book);
        };
        // The file name is enough for 1.pdf. The two called 2.pdf need their folders.
        QCOMPARE(listedNames({sermons("/a/1.pdf"), sermons("/a/2.pdf"), sermons("/b/2.pdf")}),
                 (std::vector<QString>{"Sermons (1.pdf)", "Sermons (/a)", "Sermons (/b)"}));
        // Both files are called 1.zid, but the editions differ and tell them apart before folders
        // are needed.
        QCOMPARE(listedNames({sermons("/a/1.zid", 1), sermons("/b/1.zid", 2)}),
                 (std::vector<QString>{"Sermons, Ed.1", "Sermons, Ed.2"}));
        // Without a title, the file name alone is the name, without its folder.
        LMLibrary::_sBook untitled = *sermons("/a/3.pdf");
        untitled.TITLE.clear();
        QCOMPARE(uniqueName({}, untitled, *m_library), "3.pdf");
    }

    void findsBooksByTitle_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<bool>("matchCase");
        QTest::addColumn<bool>("wholeWord");
        QTest::addColumn<int>("category");
        QTest::addColumn<int>("count");
        // The counts refer to the four books from init: "henry" is in "Matthew Henry" and "henry's
        // Sermons", and with a capital only in the first. A category of -1 means all categories.
        QTest::newRow("any case") << "henry" << false << false << -1 << 2;
        QTest::newRow("case") << "Henry" << true << false << -1 << 1;
        QTest::newRow("part of a word") << "hen" << false << false << -1 << 2;
        QTest::newRow("whole word") << "hen" << false << true << -1 << 0;
        QTest::newRow("category") << "e" << false << false << int(ebcDictionaries) << 1;
        QTest::newRow("accents") << "Hénry" << false << false << -1 << 2;
        // Each word is looked for by itself, so order and double spaces don't matter, but one
        // missing word is enough to find nothing.
        QTest::newRow("words in any order") << "version  james" << false << true << -1 << 1;
        QTest::newRow("one word is missing") << "version henry" << false << false << -1 << 0;
        QTest::newRow("a folder") << "Dictionaries" << false << false << -1 << 0;
        // As a pattern the dot would match the commentary; as plain text it is in no title there.
        QTest::newRow("no pattern") << "." << false << false << int(ebcCommentaries) << 0;
    }
    void findsBooksByTitle()
    {
        QFETCH(QString, text);
        QFETCH(bool, matchCase);
        QFETCH(bool, wholeWord);
        QFETCH(int, category);
        QFETCH(int, count);
        const auto wanted = category < 0 ? std::nullopt : std::optional(_EBookCategory(category));
        QCOMPARE(int(m_pane->FindBooksByTitle(text, matchCase, wholeWord, wanted).size()), count);
    }

    void droppedFilesAreInstalled()
    {
        // Made outside the folder of books, so it can only come into the library by the drop.
        LMUserBook::CSummaryInfo header(m_folder->filePath("mine"));
        header.SetBookId(BookId(77));
        header.SetBookName("My Thoughts");
        header.SetUserBookType(LMUserBook::Organisation::Words);
        LMUserBook::CreateUserBook(header);

        QMimeData files;
        // The missing file comes first, to show that it doesn't keep the second from being
        // installed.
        files.setUrls(
            {QUrl::fromLocalFile(m_folder->filePath("missing.zid")), QUrl::fromLocalFile(m_folder->filePath("mine"))});
        QDragEnterEvent enter(QPoint(20, 20), Qt::CopyAction, &files, Qt::LeftButton, {});
        QDropEvent drop(QPointF(20, 20), Qt::CopyAction, &files, Qt::LeftButton, {});
        const QString heading = inDialog(
            [&] {
                // Views take drops at their viewport, and a drop follows an enter event, so both
                // go there in this order.
                QApplication::sendEvent(m_tree->viewport(), &enter);
                QApplication::sendEvent(m_tree->viewport(), &drop);
                // The files may be installed after the drop has returned. Waiting inside this
                // function keeps the timer of inDialog alive for the message that comes then.
                QTRY_VERIFY(item("My Thoughts"));
            },
            {}, "OK");
        QCOMPARE(heading, "Some books are not in the library");
        QCOMPARE(m_pane->GetSelectedItem()->TITLE, "My Thoughts");
        QCOMPARE(m_tree->chosen()->parent()->text(0), "User Books");
        // Books of the user get another name by the same key as folders.
        inDialog([this] { QTest::keyClick(m_tree, Qt::Key_F2); }, "My Second Thoughts", "OK");
        QTRY_VERIFY(item("My Second Thoughts"));
    }

    void aFileGoesWhereItIsDropped()
    {
        const std::uint32_t folder = m_library->AddFolder("Maps", id("PDF Books"));
        m_pane->ReloadTree();
        QFile file(m_folder->filePath("Holy Land.pdf"));
        // Flushed because the file object stays open during the test, and the installer must
        // already find the text on the disk.
        QVERIFY(file.open(QFile::WriteOnly) && file.write("%PDF-1.4") > 0 && file.flush());
        // A folder given along decides the place, so the book goes to "Maps" and not just to "PDF
        // Books" above it.
        m_pane->InstallBooks({file.fileName()}, folder);
        QCOMPARE(m_pane->GetSelectedItem()->TITLE, "Holy Land");
        QCOMPARE(m_tree->chosen()->parent()->text(0), "Maps");
        // Among Bibles it has no place.
        m_pane->InstallBooks({file.fileName()}, id("Bibles"));
        QCOMPARE(m_tree->chosen()->parent()->text(0), "Maps");
        // Whoever brings a whole shelf again keeps the order that he gave it.
        m_pane->InstallBooks({file.fileName()}, id("PDF Books"));
        QCOMPARE(m_tree->chosen()->parent()->text(0), "Maps");
    }

    void theTreeMayBeLoadedAnewWhileABookOpens()
    {
        bool isThere = false;
        // Connected after the pane's own slots, so it runs after them. If one of them had opened
        // the book at once, the tree would have been reloaded by now and this item would no longer
        // be the one that findBook gives.
        connect(m_tree, &QTreeWidget::itemActivated, this,
                [&](const QTreeWidgetItem* item) { isThere = item == m_tree->findBook(BookId(2)); });
        m_tree->choose(item("Matthew Henry"));
        // Makes the harshest case: the tree is loaded anew as soon as a document becomes active.
        // The opening therefore has to wait until the activation of the item is over.
        connect(&m_window->documents(), &Documents::activated, m_pane, &CLMLibMan::ReloadTree);
        QTest::keyClick(m_tree, Qt::Key_Return);
        QVERIFY(isThere);
        QTRY_VERIFY(GetActiveDocument());
    }

    void menuHasWhatCanBeDone()
    {
        m_tree->choose(item("Commentaries"));
        // The menu offers the search only when the window has a command for it; once it is added,
        // the entry appears.
        QVERIFY(!texts().contains("Search Library..."));
        QVERIFY(texts().contains("Re-scan library folder"));
        m_window->commands().add(findBookCommand, "Search Library...", {[] {}});
        m_tree->choose(item("User Books"));
        QVERIFY(texts().contains("Search Library..."));
        // What the menu holds depends on the chosen item: the scan is offered for "Commentaries"
        // but not for "User Books".
        QVERIFY(!texts().contains("Re-scan library folder"));
    }

private:
    // The folder must exist, since its record is read without a check.
    std::uint32_t id(const char* folder) { return m_library->FindFolder(folder)->PKID; }
    // Makes an empty file named after the number, such as 5.zid, and adds a record that points to
    // it. The tree is not touched; it follows by events or a reload.
    void addBook(int id, const char* title, _EBookCategory category, std::uint32_t folder, const char* translation = "",
                 int edition = 1)
    {
        const QString path = m_folder->filePath(QString("%1.zid").arg(id));
        QVERIFY(QFile(path).open(QFile::WriteOnly));
        QVERIFY(m_library->AddBook({0, lm::BookId(id), edition, title, path, translation, folder, category}));
    }
    // The text shown in the tree, not the title in the library. The book must already be in the
    // tree.
    QString text(int book) { return m_tree->findBook(BookId(book))->text(0); }
    // Finds an item on any level by its whole text, with capitals minded, so that "bibles" and
    // "Bibles" stay apart. The answer is null when there is none, which also stands for the top
    // level.
    QTreeWidgetItem* item(const QString& text)
    {
        return m_tree->findItems(text, Qt::MatchExactly | Qt::MatchCaseSensitive | Qt::MatchRecursive).value(0);
    }
    // Searches the actions that belong to the pane. run() needs a match, because it uses the
    // answer without a check.
    QAction* action(const QString& text)
    {
        for (QAction* const action : m_pane->findChildren<QAction*>())
            if (action->text() == text)
                return action;
        return nullptr;
    }
    void run(const QString& text) { action(text)->trigger(); }
    /// Presses these buttons in the questions that come, and answers with their headings. Something may happen before.
    QStringList scan(
        const QStringList& buttons, const std::function<void()>& before = [] {})
    {
        QStringList headings;
        QTimer timer;
        // Unlike the timer of inDialog, this one goes on, because one scan may ask several
        // questions in a row.
        timer.callOnTimeout([&] {
            QWidget* const dialog = QApplication::activeModalWidget();
            for (QAbstractButton* const choice :
                 dialog ? dialog->findChildren<QAbstractButton*>() : QList<QAbstractButton*>())
                if (choice->text().remove('&') == buttons.value(headings.size())) {
                    // The number of headings tells which button is next. It is raised before the
                    // click, since the click may bring up the next question before it returns.
                    headings += dialog->findChild<QLabel*>("mainInstruction")->text();
                    before();
                    // Leaves the loop at once, because the dialog and its buttons may be gone
                    // after the click.
                    return choice->click();
                }
        });
        timer.start(5);
        // Returns when the scan and its questions are over, so the headings are complete by then.
        // A scan without questions gives an empty list.
        run("Re-scan library folder");
        return headings;
    }
    QStringList texts()
    {
        // Filled anew at each call, so it shows the menu for what is chosen at that moment.
        QMenu menu;
        m_pane->FillMenu(menu);
        QStringList texts;
        for (const QAction* const action : menu.actions())
            texts += action->text();
        return texts;
    }

    std::unique_ptr<QTemporaryDir> m_folder;
    // Belongs to the services; here it is only a shortcut that each init sets again.
    LMLibrary::CLibrary* m_library = nullptr;
    std::unique_ptr<MainWindow> m_window;
    CLMLibMan* m_pane = nullptr;
    LibraryTree* m_tree = nullptr;
    std::uint32_t m_notes = 0;
};

int main(int argc, char** argv)
{
    // The application must exist before the theme is applied and before a test makes widgets. That
    // is why this main is written out, with the theme set once for all tests.
    QApplication application(argc, argv);
    applyTheme(Theme::blue);
    LibManTest test;
    return QTest::qExec(&test, argc, argv);
}

#include "LibManTest.moc"
