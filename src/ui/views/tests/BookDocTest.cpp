/*
 * Drives the main window as a reader would, with typed places, commands, clicks in the page and
 * study views, and checks titles, page text, history and the active window. Pages load and answer
 * asynchronously, so what comes from them is awaited with the QTRY macros, while titles that a
 * command sets at once are compared directly. A dialog is answered by a callback that has to be
 * set before the step that opens it. Where a test moves a book's file or enters a book in a folder
 * of its own, the end of the test mostly puts files and library back for the next one.
 */
#include "ReadingDesk.h"

#include "books/parallel/GospelList.h"
#include "books/parallel/ParallelBook.h"
#include "books/parallel/ParallelBookFile.h"
#include "books/user/UserBook.h"
#include "books/user/UserBookManager.h"
#include "books/user/UserBookStructure.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/NewDay.h"
#include "kit/ProblemLine.h"
#include "kit/TaskDialog.h"
#include "libraryui/contents/TOCTree.h"
#include "locations/BookLocation.h"
#include "locations/LocationKinds.h"
#include "locations/Versification.h"
#include "shell/CommandIds.h"
#include "shell/HistoryManager.h"
#include "shell/OpenDocument.h"
#include "shell/StudyView.h"
#include "shell/UIEvents.h"
#include "userdata/AnnotationStore.h"
#include "userdata/NewPrinting.h"
#include "views/BookDoc.h"
#include "views/QuickFind.h"
#include "views/parallel/ParaDoc.h"
#include "words/SearchRuns.h"
#include "zidwriter/ZidWriter.h"

#include <QLabel>
#include <QSignalSpy>
#include <QStatusBar>
#include <QTest>

#include <csignal>

namespace
{

// It stands outside the tests because the lambdas that make user books have no captures and can
// still name an object of static storage.
const lm::SearchRuns noRuns;

/// Another printing of that Bible.
lm::ZidWriter::About newWebster()
{
    // The id is that of the Webster on the desk, so a file written with it to that book's place
    // counts as the same book in another printing, and an open window goes over to it.
    return {.id = webster,
            .kind = lm::ZidWriter::Kind::Verses,
            .title = "Webster",
            .abbreviation = "WBS",
            .category = "Bibles",
            .syncType = "verse"};
}

} // namespace

/// Books in the main window, as the reader uses them.
class BookDocTest : public DeskTest
{
    Q_OBJECT

private slots:
    // The path of a typed place: the Bible in front goes to it even with following switched off,
    // other windows by their own rules, and the history can lead back. Passages go to a Bible,
    // words to the dictionary in front.
    void aTypedPassageMovesEveryWindowInItsOwnWay()
    {
        QVERIFY(m_program->documents().closeAll());
        QVERIFY(QuickFind("John 3:1")); // opens a Bible
        QCOMPARE(GetActiveDocument()->GetTitle(), "KJV - Jn 3:1");
        QVERIFY(m_program->documents().closeAll());

        CLMBookDoc* const dictionary = m_program->open(easton);
        CLMBookDoc* const commentary = m_program->open(henry);
        CLMBookDoc* const second = m_program->open(webster);
        CLMBookDoc* const first = m_program->open(kingJames);
        // Opened last, the King James is in front when the passage is typed. The Webster shows
        // that following is really off: its title stays the bare WBS.
        second->SetSyncEnabled(false);
        first->SetSyncEnabled(false); // he types for the one in front

        QVERIFY(QuickFind("John 3:16"));
        QCOMPARE(first->GetTitle(), "KJV - Jn 3:16");
        QCOMPARE(second->GetTitle(), "WBS");
        QTRY_VERIFY(pageText(*first).contains("KJV verse 16 of chapter 3"));

        // Pages behind others wait until they are seen.
        QVERIFY(!pageText(*commentary).contains("chapter"));
        // The commentary already follows to John 3, yet its page is loaded on being shown, hence
        // no text before this line and a wait after it.
        m_program->documents().activate(commentary);
        QTRY_VERIFY(pageText(*commentary).contains("On chapter 3"));

        m_program->documents().activate(dictionary);
        QVERIFY(QuickFind("love"));
        QTRY_VERIFY(pageText(*dictionary).contains("What Love means"));
        QCOMPARE(first->GetTitle(), "KJV - Jn 3:16");
        // An article about John isn't his gospel.
        first->SetSyncEnabled(true);
        // The word John is also the name of a gospel. This location names the dictionary and holds
        // a word instead of a BCV, so the Bible has to stay at 3:16 although it follows again.
        first->OnSync(std::make_shared<CLMBookLocation>(easton, std::make_shared<CLMBookReference>(QString("John"))),
                      false);
        QCOMPARE(first->GetTitle(), "KJV - Jn 3:16");
        first->SetSyncEnabled(false);

        CLMHistoryManager& history = *LM::services().m_history;
        QCOMPARE(history.GetEvents().back().m_address, "love");
        // The word was entered last, so the passage is one before it, at end() - 2. It is copied,
        // so that it holds whatever the steps below do to the list.
        const CLMHistoryEvent passage = *(history.GetEvents().end() - 2);
        QCOMPARE(passage.m_address, "John 3:16");
        // Leads the Bible away first. Without this the title would be Jn 3:16 even if the replay
        // did nothing.
        first->GoToSection(0);
        QVERIFY(history.ReplayEvent(passage.m_lSequence));
        QCOMPARE(GetActiveDocument(), first);
        QCOMPARE(first->GetTitle(), "KJV - Jn 3:16");
    }

    // Form D splits ñ and ú into a letter and a combining mark, so the five letters arrive as
    // seven characters. The look-up has to treat both spellings as one.
    void accentsMayStandApartFromTheirLetters()
    {
        CLMBookDoc* const dictionary = m_program->open(easton);
        QVERIFY(QuickFind(QString("ñandú").normalized(QString::NormalizationForm_D)));
        QTRY_VERIFY(pageText(*dictionary).contains("What Ñandú means"));
    }

    // A passage typed while a dictionary is in front goes to the open Bible and brings it to the
    // reader, whether it lies behind, in a workspace beside, or under another dock.
    void aPlaceComesToSightInTheBookThatHasIt()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        CLMBookDoc* const dictionary = m_program->open(easton);
        QVERIFY(QuickFind("jn 3,16"));
        QCOMPARE(GetActiveDocument(), bible);
        QCOMPARE(bible->GetTitle(), "KJV - Jn 3:16");
        // The change from one window to the other counts as a step here, so back returns to the
        // dictionary and forward to the Bible, and not to another verse.
        m_program->commands().run(lm::backCommand);
        QCOMPARE(GetActiveDocument(), dictionary);
        m_program->commands().run(lm::forwardCommand);
        QCOMPARE(GetActiveDocument(), bible);

        // Beside the window in front, he reads on there.
        QTRY_VERIFY(pageText(*bible).contains("KJV verse 16"));
        // Side by side, both windows are in sight. The Bible's own back command then leads through
        // its own places, from 4:1 to 3:16, instead of to the dictionary.
        m_program->tabs().MoveToNewWorkspace(dictionary->GetMainView(), 1);
        m_program->documents().activate(dictionary);
        QVERIFY(QuickFind("jn 4,1"));
        QCOMPARE(GetActiveDocument(), bible);
        bible->GetCommands().at(lm::backCommand).run();
        QCOMPARE(bible->GetTitle(), "KJV - Jn 3:16");

        // The active one, too, when it lies behind another.
        m_program->dockView(bible);
        m_program->dockView(dictionary);
        // Tabbed docks share one place, and raise() puts the dictionary on top while the Bible
        // stays the active document. The wait after it makes sure that the Bible is hidden, or its
        // later return to sight would prove nothing.
        m_program->tabifyDockWidget(dockOf(*bible), dockOf(*dictionary));
        m_program->documents().activate(bible);
        dockOf(*dictionary)->raise();
        QTRY_VERIFY(!lm::isInSight(*bible->GetMainView()));
        QVERIFY(QuickFind("John 4:2"));
        QTRY_VERIFY(lm::isInSight(*bible->GetMainView()));
    }

    // Going to a place in a detached book lifts its window in the stack, but leaves the active
    // document as it was.
    void aDetachedBookComesFromBelowOthersWithWhatIsChosen()
    {
        CLMBookDoc* const dictionary = m_program->open(easton);
        m_program->commands().run(lm::detachCommand);
        QWidget* const window = dictionary->GetMainView()->window();
        QVERIFY(window != m_program.get());
        QWidget over;
        over.setGeometry(window->frameGeometry());
        over.show();
        CLMBookDoc* const bible = m_program->open(kingJames);
        // Qt sends ZOrderChange to a widget whose place in the stack changes. The filter notes it
        // and returns false, so the window still handles its events.
        struct : QObject {
            bool eventFilter(QObject*, QEvent* event) override
            {
                isRaised = isRaised || event->type() == QEvent::ZOrderChange;
                return false;
            }
            bool isRaised = false;
        } order;
        // The main window has to be active before the filter goes in, so that the filter sees what
        // GoToPlace does and not the changes before it.
        m_program->activateWindow();
        QTRY_VERIFY(m_program->isActiveWindow());
        window->installEventFilter(&order);
        // The place is the section that the dictionary shows already, so the raising is what this
        // step has to add.
        QVERIFY(GoToPlace(std::make_shared<CLMBookLocation>(easton, dictionary->GetSectionLocation()->GetSection())));
        QVERIFY(order.isRaised);
        QCOMPARE(GetActiveDocument(), bible); // the keys stay where they are
    }

    // Puts a shorter Webster in the file's place while the book is open, then the former file
    // again. The window has to find John 4:2 in both, though its section number differs, and keep
    // its way back.
    void aNewPrintingTakesThePlaceOfAnOpenBook()
    {
        CLMBookDoc* const bible = m_program->open(webster);
        // Two verses in this order give the way a step: 4:3 lies behind 4:2 and is looked for
        // again after the change.
        QVERIFY(QuickFind("John 4:3"));
        QTRY_VERIFY(pageText(*bible).contains("verse 3"));
        QVERIFY(QuickFind("John 4:2"));
        const std::int32_t before = bible->GetLocation()->GetSection();
        const QString file = LM::services().m_library->FindBook(webster)->LOCATION;
        const QString kept = file + ".kept";
        // Moved aside and not overwritten, so it can come back. QFile::rename fails if the new
        // name exists, which is why the other file is removed below before this one returns.
        QVERIFY(QFile::rename(file, kept));
        lm::ZidWriter writer(newWebster());
        // Book files count John as 61, where BCV counts it as 43.
        constexpr std::uint8_t john = 61;
        writer.setStyle(writer.style({}, {}));
        writer.beginNode({.level = 0, .title = "Webster", .startsPage = true});
        writer.beginNode({.level = 1, .title = "John", .sync = {john}, .startsPage = true});
        writer.beginNode({.level = 2, .sync = {john, 4}, .startsPage = true});
        // Counted from 0, the title is section 0, John 1, chapter 4 is section 2 and its verses
        // are 3 to 5, so 4:2 is section 4 in this printing.
        for (const std::uint8_t verse : {1, 2, 3}) {
            writer.beginNode({.level = 3, .sync = {john, 4, verse}});
            writer.text("new verse " + QString::number(verse));
        }
        writer.write(file);

        ShowNewPrinting(webster);
        QTRY_VERIFY(pageText(*bible).contains("new verse 2"));
        QCOMPARE(bible->GetTitle(), "WBS - Jn 4:2");
        QVERIFY(bible->GetLocation()->GetSection() != before); // notes go there, too
        bible->GetCommands().at(lm::backCommand).run();
        QCOMPARE(bible->GetTitle(), "WBS - Jn 4:3");
        // Returns to 4:2, since the last comparison needs the section that was saved there.
        bible->GetCommands().at(lm::forwardCommand).run();

        // A colleague may do the same, and nobody tells.
        QVERIFY(QFile::remove(file) && QFile::rename(kept, file));
        // ShowReplacedBooks gets no book id, unlike ShowNewPrinting, and has to notice the changed
        // file itself. After two rounds the window has the section it had before the first change.
        ShowReplacedBooks();
        ShowReplacedBooks();
        QCOMPARE(bible->GetLocation()->GetSection(), before);
    }

    /// What one is writing there goes on in the same note.
    void aVerseInABibleWithNotesMayGetAnotherNumber()
    {
        // A verse put in before the others shifts their numbers. The open window has to stay with
        // its text and so change its title, from Jn 4:3 to Jn 4:4.
        const QString file = LM::services().m_library->FindBook(webster)->LOCATION;
        const QString kept = file + ".kept";
        QVERIFY(QFile::rename(file, kept));
        // Writes the given texts as verses 1, 2, 3 and so on of John 4 to the book's place and
        // then announces the printing, so an open window goes over to it before the lambda
        // returns.
        const auto print = [&file](const QStringList& verses) {
            lm::ZidWriter writer(newWebster());
            constexpr std::uint8_t john = 61;
            writer.beginNode({.level = 0, .title = "Webster", .startsPage = true});
            writer.beginNode({.level = 1, .sync = {john, 4}, .startsPage = true});
            for (std::uint8_t verse = 1; const QString& text : verses) {
                writer.beginNode({.level = 2, .sync = {john, 4, verse++}});
                writer.text(text);
            }
            writer.write(file);
            ShowNewPrinting(webster);
        };
        const QStringList verses{"There cometh a woman of Samaria to draw water",
                                 "Jesus saith unto her, Give me to drink",
                                 "For his disciples were gone away unto the city to buy meat"};
        print(verses);
        const CLMBookDoc* const bible = m_program->open(webster);
        QVERIFY(QuickFind("John 4:3"));
        const LM::CLMGlobalObjects& services = LM::services();
        // The outline is asked for while the first printing still lies in the file, and Finish is
        // called before print replaces it: afterwards the earlier texts could no longer be read
        // there.
        lm::outlineOf(*services.m_annotations, *services.m_bookCache->GetBook(webster),
                      services.m_bookCache->GetPrinting(webster));
        services.m_annotations->Finish();
        // Four verses now: the disciples, once third, stand fourth. Going by the number would
        // leave the window at verse 3, which is now what Jesus said to the woman.
        print(QStringList("Now Jacob's well was there") + verses);
        QCOMPARE(bible->GetTitle(), "WBS - Jn 4:4");
        QVERIFY(QFile::remove(file) && QFile::rename(kept, file));
        // The Bible is still open, so the return of the former file has to be announced as well.
        ShowNewPrinting(webster);
    }

    /// The reader closes the program, and the new edition comes before he starts it again.
    void aWindowLeftOpenComesBackAtItsTextInANewEdition()
    {
        // A study view taken with one edition is applied to the next. The responses all bear the
        // same heading, so their text alone can tell which of them the window had.
        const QString file = LM::services().m_library->FindBook(henry)->LOCATION;
        const QString kept = file + ".kept";
        QVERIFY(QFile::rename(file, kept));
        const auto print = [&file](const QStringList& responses) {
            lm::ZidWriter writer({.id = henry, .title = "Prayers", .abbreviation = "P", .category = "Other Books"});
            writer.beginNode({.level = 0, .title = "Prayers", .startsPage = true});
            for (const QString& text : responses) {
                writer.beginNode({.level = 1, .title = "Response", .startsPage = true});
                writer.text(text);
            }
            writer.write(file);
            // No window is open when the file changes, so the cached book is dropped here, and the
            // next opening reads the new file.
            LM::services().m_bookCache->Forget(henry);
        };
        const QStringList responses{"The Lord is my shepherd and I shall not want for anything",
                                    "Make a joyful noise unto the Lord all ye lands and serve him with gladness",
                                    "I will lift up mine eyes unto the hills from whence cometh my help"};
        print(responses);
        const LM::CLMGlobalObjects& services = LM::services();
        // The title page is section 0 and the responses are 1 to 3, so this is the joyful noise.
        m_program->open(henry)->GoToSection(2);
        lm::outlineOf(*services.m_annotations, *services.m_bookCache->GetBook(henry),
                      services.m_bookCache->GetPrinting(henry));
        services.m_annotations->Finish();
        CLMStudyView study;
        study.Capture(*m_program);
        // A reading place that belongs to the earlier page. It must not pull the window off its
        // section when the new page has loaded.
        study.m_documents.front().m_strReadingPlace = "7,0"; // in the page as it was
        QVERIFY(m_program->documents().closeAll());

        // Two new responses in front move the joyful noise from section 2 to section 4.
        print(QStringList{"Praise waiteth for thee O God in Sion", "Sing aloud unto God our strength"} + responses);
        QStringList problems;
        QVERIFY(study.Apply(*m_program, problems));
        const auto* const view = FindDocView<CLMView>(m_program->documents().active());
        QCOMPARE(view->GetSection(), 4);
        // The section is compared before and after this wait, since a page can report another
        // place once it has loaded.
        QTRY_VERIFY(pageText(*m_program->open(henry)).contains("joyful noise"));
        QCOMPARE(view->GetSection(), 4);
        QVERIFY(m_program->documents().closeAll());
        QVERIFY(QFile::remove(file) && QFile::rename(kept, file));
        // The cache has to let go of the edition made here, or a later test could get it instead
        // of the restored file.
        services.m_bookCache->Forget(henry);
    }

    // A spare page is made ready ahead of time and becomes the view of the next book. The test
    // checks that it is used, and that a book still opens if the process behind the spare has
    // died.
    void theNextBookIsPutIntoAPageThatIsThere()
    {
        // A spare belongs to no document yet: it is a CLMView directly under the main window. One
        // that is still loading counts as absent, so the waits go on until it is ready.
        const auto findSpare = [this] {
            auto* const view = m_program->findChild<CLMView*>(QString(), Qt::FindDirectChildrenOnly);
            return view && !view->IsLoading() ? view : nullptr;
        };
        m_program->open(kingJames);
        QVERIFY(QuickFind("John 3:16"));
        // Starting a page can take long on a busy machine, so this waits up to 30 seconds instead
        // of the 5 that QTRY_VERIFY allows.
        QTRY_VERIFY_WITH_TIMEOUT(findSpare(), 30000);
        const CLMView* const spare = findSpare();
        CLMBookDoc* const commentary = m_program->open(henry);
        // Comparing the pointers shows that the commentary got this very view and not a new one.
        QCOMPARE(FindDocView<CLMView>(commentary), spare);
        QTRY_VERIFY(pageText(*commentary).contains("On chapter 3"));
        QCOMPARE(askPage(*commentary, "document.body.className"), "book");

        // Its process may have died.
        QTRY_VERIFY(findSpare());
        // The first spare went to the commentary, so the wait above is for a second one. SIGKILL
        // ends its renderer at once, while the view object lives on in this process.
        kill(static_cast<pid_t>(findSpare()->page()->renderProcessPid()), SIGKILL);
        CLMBookDoc* const bible = m_program->open(webster);
        // No passage was typed for the Webster. It opens at John 3:16 because the reader is there,
        // and its text shows that a dead renderer doesn't leave the window empty.
        QTRY_VERIFY(pageText(*bible).contains("verse 16 of chapter 3"));
    }

    /// As happens while other windows find their places.
    void aSqueezedPageStaysAtItsVerse()
    {
        // Text flows anew at each width, which moves the lines under the reader. That must not be
        // taken for his scrolling, or the title would leave verse 16.
        CLMBookDoc* const bible = m_program->open(kingJames);
        QWidget* const page = FindDocView<CLMView>(bible);
        // The passage has to be taken in while the page has no width. The loop then gives it room
        // twice, first little and then more.
        page->setFixedWidth(0);
        QVERIFY(QuickFind("John 3:16"));
        QTRY_VERIFY(pageText(*bible).contains("KJV verse 16"));
        for (const int width : {99, 440}) {
            page->setFixedWidth(width);
            // A fixed wait, because the point is that nothing happens. A QTRY comparison would
            // pass at once, before a late report from the page could change the title.
            QTest::qWait(250);
            QCOMPARE(bible->GetTitle(), "KJV - Jn 3:16");
        }
    }

    // The King James alone is open and has no Tobit, so the Webster is opened and comes to the
    // front, instead of a message that nothing was found.
    void aPassageThatTheReadersBibleLacksOpensAnother()
    {
        m_program->open(kingJames);
        QVERIFY(QuickFind("Tobit 1:1"));
        QCOMPARE(GetActiveDocument()->GetBookId(), webster);
    }

    // The program asks whether a name close to a known one is meant. No leaves the Bible at 4:2
    // and QuickFind returns false; yes leads to 3:16. No comes first, since after a yes the Bible
    // would already stand at 3:16.
    void aMisspeltBookOpensWhenItIsMeant()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        QVERIFY(QuickFind("John 4:2"));
        for (const bool isMeant : {false, true}) {
            // Set before QuickFind, whose result depends on the answer and so has to wait for it.
            answerDialog([isMeant](QDialog& dialog) { dialog.done(isMeant ? lm::idYes : lm::idNo); });
            QCOMPARE(QuickFind("Jhon 3:16"), isMeant);
            QCOMPARE(bible->GetTitle(), isMeant ? "KJV - Jn 3:16" : "KJV - Jn 4:2");
        }
    }

    void aPlaceIsFoundWithTheGreekKeyboardOn()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        // On a Greek layout the keys j, o, h and n give ξ, ο, η and ν, so this is John typed
        // without switching the keyboard.
        QVERIFY(QuickFind("ξοην 3 16"));
        QCOMPARE(bible->GetTitle(), "KJV - Jn 3:16");
        // A look-up that fails shows a dialog, which has to be closed before QuickFind can return
        // its false.
        const auto isFound = [](const QString& word) {
            answerDialog([](QDialog& dialog) { dialog.accept(); });
            return QuickFind(word);
        };
        // A real Greek word that the open Bible can't look up. It must not be bent into a passage
        // by the keys it lies on.
        QVERIFY(!isFound("λόγος"));
        m_program->open(easton);
        QVERIFY(!isFound("γαλα")); // milk, and the keys of "Gala"
    }

    // Typed Greek goes to the dictionary that has the word, even if another one is in front. The
    // same word in Latin letters brings advice instead, and a number goes to the book that counts
    // by numbers.
    void greekWordsAreFoundInTheLexicon()
    {
        constexpr lm::BookId lexicon(0x013F01F1);
        const QTemporaryDir folder;
        lm::ZidWriter book({.id = lexicon, .title = "Lexicon", .category = "Dictionaries", .syncType = "word"});
        book.beginNode({.level = 0, .title = "Lexicon", .startsPage = true});
        book.text("Lexicon");
        book.beginNode({.level = 1, .title = "λόγος", .startsPage = true});
        book.text("word");
        LMLibrary::_sBook record;
        record.BOOKID = lexicon;
        record.CATEGORY = ebcDictionaries;
        record.TITLE = "Lexicon";
        record.LOCATION = folder.filePath("lexicon.zid");
        book.write(record.LOCATION);
        // The number is kept for the end, when the record is deleted: the folder goes with the
        // test, and a record left behind would point to a file that is gone.
        const auto entered = LM::services().m_library->AddBook(record);

        m_program->open(strongs);
        QVERIFY(QuickFind("λόγος"));
        QCOMPARE(GetActiveDocument()->GetBookId(), lexicon);
        QCOMPARE(GetActiveDocument()->GetTitle(), "Lexicon");
        // A second record with the same title. Its file need not exist, as nothing opens it; the
        // equal title is enough to make a window add the name of its own file.
        record.BOOKID = lm::BookId(0x013F01F2);
        record.LOCATION = "/elsewhere/other.zid";
        const auto other = LM::services().m_library->AddBook(record);
        QVERIFY(m_program->documents().closeAll());
        m_program->open(lexicon);
        QCOMPARE(GetActiveDocument()->GetTitle(), "Lexicon (lexicon.zid)"); // else nobody could tell the two apart
        LM::services().m_library->DeleteBook(other);
        QString advice;
        // Joins the text of all labels, so the check doesn't depend on which of them has the
        // advice.
        answerDialog([&advice](QDialog& dialog) {
            for (const QLabel* const label : dialog.findChildren<QLabel*>())
                advice += label->text();
            dialog.accept();
        });
        // Sounds like λόγος, but the entry is spelled in Greek, so QuickFind returns false and the
        // dialog has to say what to type.
        QVERIFY(!QuickFind("logos"));
        QVERIFY(advice.contains("Greek letters"));
        // The lexicon is in front and has no such entry. The other dictionary was closed above, so
        // the number has to open it again.
        QVERIFY(QuickFind("g0025"));
        QCOMPARE(GetActiveDocument()->GetBookId(), strongs);
        QVERIFY(m_program->documents().closeAll());
        LM::services().m_library->DeleteBook(entered);
    }

    // A word is looked up by what an entry says and not just by its title: several titles here are
    // numbers, while the Greek and Hebrew words stand in the text.
    void entriesAreFoundByTheirWordsAndBeginnings()
    {
        constexpr lm::BookId numbers(0x013F01F3);
        const QTemporaryDir folder;
        lm::ZidWriter book({.id = numbers, .title = "Numbers", .category = "Dictionaries", .syncType = "word"});
        book.beginNode({.level = 0, .title = "Numbers", .startsPage = true});
        book.text("Numbers");
        // G26 names ἀγαπάω, too, as its origin, and stands before G25, so taking the first entry
        // that has the word would miss. G1752 gives a second form after the first, and H530 has
        // its word with and without the vowel letter, once with a point in it.
        for (const auto& [title, text] : {std::pair("G26", "G26 ἀγάπη love, from G25 ἀγαπάω"),
                                          {"G25", "G25 ἀγαπάω to love"},
                                          {"G1752", "G1752 ἕνεκα héneka or ἕνεκεν héneken"},
                                          {"H530", "H530 אמנה אמוּנה faith"},
                                          {"Cœur", "heart"},
                                          {"Strong, James", "who counted them"}}) {
            book.beginNode({.level = 1, .title = title, .startsPage = true});
            book.text(text);
        }
        LMLibrary::_sBook record;
        record.BOOKID = numbers;
        record.CATEGORY = ebcDictionaries;
        record.TITLE = "Numbers";
        record.LOCATION = folder.filePath("numbers.zid");
        book.write(record.LOCATION);
        const auto entered = LM::services().m_library->AddBook(record);
        const CLMBookDoc* const document = m_program->open(numbers);
        // The second Greek form, the Hebrew word without its point, the number without its letter
        // and oe for œ all have to lead to the entry.
        for (const auto& [typed, entry] :
             {std::pair("ἀγαπάω", "G25"), {"ἕνεκεν", "G1752"}, {"אמונה", "H530"}, {"530", "H530"}, {"coeur", "Cœur"}}) {
            QVERIFY2(QuickFind(typed), typed);
            QCOMPARE(document->GetSectionLocation()->GetReference()->GetWord(), entry);
        }
        // The beginning of a title is less than the title, so the program asks first, and the
        // answer here is yes.
        answerDialog([](QDialog& dialog) { dialog.done(lm::idYes); });
        QVERIFY(QuickFind("strong, j"));
        QCOMPARE(document->GetSectionLocation()->GetReference()->GetWord(), "Strong, James");
        QVERIFY(m_program->documents().closeAll());
        LM::services().m_library->DeleteBook(entered);
    }

    void aPassageThatDoesNotExistIsNotFound()
    {
        m_program->open(kingJames);
        answerDialog([](QDialog& dialog) { dialog.accept(); });
        // John has 21 chapters, so there is neither such a chapter nor such a verse.
        QVERIFY(!QuickFind("John 99:99"));
        // The message names the last verse there is: John 3 ends at 36, Psalm 23 at 6 and Jude at
        // 25. A comma does as well as a colon, with or without a space, and since Jude has one
        // chapter, its 30 is read as a verse.
        for (const auto& [typed, end] : {std::pair("John 3:40", "verse 36"),
                                         {"Jn 3,40", "verse 36"},
                                         {"Ps 23, 7", "verse 6"},
                                         {"Jude 30", "verse 25"}}) {
            QString told;
            answerDialog([&told](QDialog& dialog) {
                for (const QLabel* const label : dialog.findChildren<QLabel*>())
                    told += label->text();
                dialog.accept();
            });
            QVERIFY(!QuickFind(typed));
            QVERIFY2(told.contains(end), qPrintable(told));
        }
        // The range begins at a verse that exists, which is enough, although 40 lies beyond the
        // last verse, 36.
        QVERIFY(QuickFind("John 3:30-40"));
    }

    void ofManyFilesOnlySomeOpen()
    {
        const QTemporaryDir folder(QStringLiteral("books-XXXXXX")); // not in the system's, out of which books are taken
        QStringList paths;
        // Twelve files are two more than are opened in one go. Their ids follow each other, so
        // they are twelve different books.
        for (int i = 0; i < 12; ++i) {
            lm::ZidWriter book({.id = 0x01190200 + i, .title = QString("Sermon %1").arg(i)});
            book.beginNode({.level = 0, .title = "Sermon", .startsPage = true});
            book.text("text");
            paths += folder.filePath(QString("%1.zid").arg(i));
            book.write(paths.back());
        }
        const std::size_t before = m_program->documents().all().size();
        // Ten windows open, and the two files left over are entered in the library without one,
        // which the status bar tells.
        OpenChosenFiles(paths);
        QCOMPARE(m_program->documents().all().size(), before + 10);
        QVERIFY(m_program->statusBar()->currentMessage().contains("in your library: 2"));
        // All twelve have to be in the library, opened or not. A window is closed before its
        // record is deleted.
        for (const QString& path : paths) {
            const LMLibrary::BookPtr book = LM::services().m_library->FindBookByLocation(path);
            QVERIFY2(book, qPrintable(path));
            if (CLMDocBase* const window = FindOpenBookDocument(book->BOOKID))
                m_program->documents().close(window);
            LM::services().m_library->DeleteBook(book->PKID);
        }
    }

    void anotherEditionOpenedFromAFileIsABookOfItsOwn()
    {
        // The two ids differ in their highest byte, 01 and 02; the rest, 190117, is equal, as is
        // the title. Neither book may be taken for the other.
        constexpr lm::BookId first(0x01190117), second(0x02190117);
        const QTemporaryDir folder(QStringLiteral("books-XXXXXX"));
        for (const auto& [id, name] : {std::pair(first, "first.zid"), std::pair(second, "second.zid")}) {
            lm::ZidWriter book({.id = id, .title = "Sermons", .abbreviation = {}, .category = {}, .syncType = {}});
            book.beginNode({.level = 0, .title = "Sermons", .startsPage = true});
            book.text("text");
            book.write(folder.filePath(name));
        }
        QStringList problems;
        QVERIFY(OpenChosenFile(folder.filePath("first.zid"), problems));
        QVERIFY(OpenChosenFile(folder.filePath("second.zid"), problems));
        // Taken and applied again, the study view has to bring back both windows, with the file
        // that belongs to each id, and leave the library's records at the same files.
        CLMStudyView study;
        study.Capture(*m_program);
        QVERIFY(study.Apply(*m_program, problems));
        for (const auto& [id, name] : {std::pair(first, "first.zid"), std::pair(second, "second.zid")}) {
            QCOMPARE(FindOpenBookDocument(id)->GetPathName(), folder.filePath(name));
            QCOMPARE(LM::services().m_library->FindBook(id)->LOCATION, folder.filePath(name)); // searches look there
        }
        QVERIFY(m_program->documents().closeAll());
        for (const lm::BookId id : {first, second})
            LM::services().m_library->DeleteBook(LM::services().m_library->FindEdition(id)->PKID);
    }

    // The folder gets another name while the book is closed. The study view still holds the former
    // path and has to open the file at the new one without reporting a problem.
    void aStudyViewFindsItsBooksInAFolderThatWasRenamed()
    {
        constexpr lm::BookId sermons(0x01190119);
        const QString folder = LM::services().m_paths.GetBooksFolder() + "/Grandpa", now = folder + "'s";
        QVERIFY(QDir().mkpath(folder));
        lm::ZidWriter book({.id = sermons, .title = "Sermons", .abbreviation = {}, .category = {}, .syncType = {}});
        book.beginNode({.level = 0, .title = "Sermons", .startsPage = true});
        book.text("text");
        book.write(folder + "/sermons.zid");
        QStringList problems;
        QVERIFY(OpenChosenFile(folder + "/sermons.zid", problems));
        CLMStudyView study;
        study.Capture(*m_program);
        QVERIFY(m_program->documents().closeAll());
        QVERIFY(QDir().rename(folder, now));
        QVERIFY(study.Apply(*m_program, problems));
        QCOMPARE(problems, QStringList());
        QCOMPARE(FindOpenBookDocument(sermons)->GetPathName(), now + "/sermons.zid");
        QVERIFY(m_program->documents().closeAll());
        LM::services().m_library->DeleteBook(LM::services().m_library->FindEdition(sermons)->PKID);
        // This lies in the program's books folder and not in a QTemporaryDir, so nothing else
        // would remove it.
        QVERIFY(QDir(now).removeRecursively());
    }

    // The original of an own book is gone, and a copy from before the last change is left. A study
    // view that wants the latest state has to report the copy as a problem; one that was taken in
    // the earlier state opens it.
    void anEarlierStateOfAnOwnBookDoesntTakeItsPlaceUnasked()
    {
        constexpr lm::BookId sermons(0xFF0119);
        LMLibrary::CLibrary& library = *LM::services().m_library;
        const QString folder = LM::services().m_paths.GetBooksFolder() + "/FF0119_u", copy = folder + " (copy)";
        QVERIFY(QDir().mkpath(folder));
        LMUserBook::CSummaryInfo header(folder);
        header.SetBookName("Sermons");
        header.SetBookId(sermons);
        header.SetUserBookType(LMUserBook::Organisation::Words);
        LMUserBook::CreateUserBook(header);
        LM::CLMGlobalObjects::Instance().m_bookFactory->AddKind("KD4.udf",
                                                                [] { return std::make_shared<CLMUserBook>(noRuns); });
        QCOMPARE(EnterBooks(header.GetDatabasePath()).problems, QStringList());
        // Adds a section and returns the state that the book then has, so two calls give two
        // different states of the same book.
        const auto write = [&header] {
            LMUserBook::CLMUserBookManager(header.GetDatabasePath()).InsertSection(0, "Easter");
            return LMUserBook::GetState(header.GetDatabasePath()).toStdString();
        };
        const std::string earlier = write();
        QVERIFY(QDir().mkpath(copy));
        // Copied between the two calls of write, the copy stays in the earlier state while the
        // original goes on to the latest.
        for (const QString& file : QDir(folder).entryList(QDir::Files))
            QVERIFY(QFile::copy(folder + u'/' + file, copy + u'/' + file));
        const std::string latest = write();
        QVERIFY(QDir(folder).removeRecursively());

        CLMStudyView study;
        // Put together here and not captured, to name the path that is gone together with the last
        // state of the book that lay there.
        study.m_documents = {{.m_strFileName = header.GetDatabasePath().toStdString(),
                              .m_eDocType = dtBook,
                              .m_lBookId = sermons,
                              .m_strPrinting = latest}};
        QStringList problems;
        QVERIFY(study.Apply(*m_program, problems));
        QVERIFY2(problems.join(u' ').contains(copy), qPrintable(problems.join(u' ')));
        QCOMPARE(library.FindBook(sermons)->LOCATION, header.GetDatabasePath()); // where it may come back

        // Now the wanted state is the very one that the copy has, so it is opened and no problem
        // is reported.
        study.m_documents.front().m_strPrinting = earlier;
        problems.clear();
        QVERIFY(study.Apply(*m_program, problems));
        QCOMPARE(problems, QStringList());
        QVERIFY(FindOpenBookDocument(sermons));
        // Nothing was written since, so a new capture has to note the state of the copy that is
        // open now.
        study.Capture(*m_program);
        QCOMPARE(study.m_documents.back().m_strPrinting, earlier);
        QVERIFY(m_program->documents().closeAll());
        library.DeleteBook(library.FindBook(sermons)->PKID);
        QVERIFY(QDir(copy).removeRecursively());
    }

    // The record is deleted while the file stays where it was. Applying the study view opens the
    // book from there and enters it again, so that FindEdition has it.
    void aRemovedBookThatAStudyViewOpensIsInTheLibraryAgain()
    {
        constexpr lm::BookId sermons(0x01190118);
        LMLibrary::CLibrary& library = *LM::services().m_library;
        const QTemporaryDir folder(QStringLiteral("books-XXXXXX"));
        lm::ZidWriter book({.id = sermons, .title = "Sermons", .abbreviation = {}, .category = {}, .syncType = {}});
        book.beginNode({.level = 0, .title = "Sermons", .startsPage = true});
        book.text("text");
        book.write(folder.filePath("sermons.zid"));
        QStringList problems;
        QVERIFY(OpenChosenFile(folder.filePath("sermons.zid"), problems));
        CLMStudyView study;
        study.Capture(*m_program);
        QVERIFY(m_program->documents().closeAll());
        QVERIFY(library.DeleteBook(library.FindEdition(sermons)->PKID));
        QVERIFY(study.Apply(*m_program, problems));
        QVERIFY(FindOpenBookDocument(sermons));
        QVERIFY(library.FindEdition(sermons));
        QVERIFY(m_program->documents().closeAll());
        library.DeleteBook(library.FindEdition(sermons)->PKID);
    }

    void aBookWithoutSectionsOpens()
    {
        QTemporaryDir folder;
        const LMUserBook::CSummaryInfo header(folder.path());
        auto book = header;
        book.SetBookName("Thoughts");
        book.SetUserBookType(LMUserBook::Organisation::None);
        book.SetBookId(lm::BookId(0xFF0001));
        LMUserBook::CreateUserBook(header);
        // Has to come before OpenDocumentFile, which needs a maker for this kind of book.
        LM::CLMGlobalObjects::Instance().m_bookFactory->AddKind("KD4.udf",
                                                                [] { return std::make_shared<CLMUserBook>(noRuns); });
        auto* const document = dynamic_cast<CLMBookDoc*>(OpenDocumentFile(header.GetDatabasePath()));
        QVERIFY(document);
        // Without sections there is nowhere to go, forward or back. The commands have to leave the
        // window and its title as they are.
        for (const int command : {lm::nextChapterCommand, lm::previousSectionCommand, lm::backCommand})
            m_program->commands().run(command);
        QCOMPARE(document->GetTitle(), "Thoughts");
    }

    // A study view without a name goes to today's page if the window stood on the page of the
    // view's day, or if it is a day old, but on the same day it keeps the page the reader turned
    // to. One saved by name keeps its page later, too. Setting m_day back by one makes a view look
    // as if it had been taken yesterday.
    void aStudyViewOpensABookOfDaysAtToday()
    {
        QTemporaryDir folder;
        LMUserBook::CSummaryInfo header(folder.path());
        header.SetBookName("Days");
        header.SetBookId(lm::BookId(0xFF0002));
        header.SetUserBookType(LMUserBook::Organisation::Dates);
        LMUserBook::CreateUserBook(header);
        LM::CLMGlobalObjects::Instance().m_bookFactory->AddKind("KD4.udf",
                                                                [] { return std::make_shared<CLMUserBook>(noRuns); });
        const QDate today = QDate::currentDate();
        CLMDocBase* const document = OpenDocumentFile(header.GetDatabasePath());
        QVERIFY(document);
        document->ShowLocation(
            std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(today.addDays(-1))));
        CLMStudyView study;
        study.Capture(*m_program);
        QStringList problems;
        // Looks up the active view at each call, since Apply may put another window in the place
        // of the one before.
        const auto shown = [this] {
            const auto* const view = FindDocView<CLMView>(m_program->documents().active());
            return view->GetBook()->GetStructure()->GetReference(view->GetSection())->GetDate();
        };
        QVERIFY(study.Apply(*m_program, problems));
        QCOMPARE(shown(), today.addDays(-1)); // where he had turned to
        study.m_day -= 1;                     // it was the page of that day
        QVERIFY(study.Apply(*m_program, problems));
        QCOMPARE(shown(), today);

        // What he wrote on it goes with the day, too.
        const auto* const view = FindDocView<CLMView>(m_program->documents().active());
        // An entry is a section of its own below the day. The view captures the section of the
        // entry and still has to see that it belongs to the day it was taken on, so that today's
        // page comes up.
        const auto diary = std::dynamic_pointer_cast<CLMUserBook>(view->GetBook())->GetUserBookStructure();
        const std::int32_t day = diary->FindKey(CLMBookReference(today.addDays(-1)), true).value();
        const std::int32_t entry = diary->AddItem(day, "Rain", {});
        m_program->documents().active()->ShowLocation(std::make_shared<CLMBookLocation>(lm::BookId(0xFF0002), entry));
        QCOMPARE(view->GetSection(), entry);
        study.Capture(*m_program);
        study.m_day -= 1;
        QVERIFY(study.Apply(*m_program, problems));
        QCOMPARE(shown(), today);

        // Where other windows led it, it doesn't stay.
        const auto april = std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(today.addDays(100)));
        // m_day isn't set back here: a place that was reached by following is given up even on the
        // same day.
        m_program->documents().active()->OnSync(april, false);
        QVERIFY(shown() != today);
        study.Capture(*m_program);
        QVERIFY(study.Apply(*m_program, problems));
        QCOMPARE(shown(), today);

        // Nor does it where he has looked up what he wrote long ago, on another day, or when the program runs on.
        const auto lookUp = [&] {
            // The same day, a hundred from now, but reached by ShowLocation as when the reader
            // looks it up, and not by OnSync. The check makes sure that the page really turned.
            m_program->documents().active()->ShowLocation(april);
            QVERIFY(shown() != today);
        };
        lookUp();
        study.Capture(*m_program);
        study.m_day -= 1;
        QVERIFY(study.Apply(*m_program, problems));
        QCOMPARE(shown(), today);
        lookUp();
        // Plays midnight while the program runs: the signal carries the former day and the new
        // one, and the open window has to turn to today without any study view.
        emit lm::NewDay::watch().begun(today.addDays(-1), today);
        QCOMPARE(shown(), today);

        // It does in a study view that he has saved by name.
        lookUp();
        const QDate lookedUp = shown();
        // A file name and a title make this a view that the reader saved. Though it counts as a
        // day old, it opens at the day that was looked up.
        CLMStudyView saved("april.studyview", "April");
        saved.Capture(*m_program);
        saved.m_day -= 1;
        QVERIFY(saved.Apply(*m_program, problems));
        QCOMPARE(shown(), lookedUp);

        // Restores the locale also when a failed check leaves the function early; later tests
        // would otherwise read dates in the French way.
        const auto back = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
        // These all mean 24 December, whatever the order and the country: 24 can't be a month, so
        // 12/24 and 24/12 are both clear. A typed year, such as 2009, doesn't count, and the page
        // in the current year is expected.
        const std::pair<const char*, QStringList> typedDays[] = {
            {"en_US", {"24.12.2009", "24. 12. 09", "12/24/2009", "12/24 2009", "24/12"}},
            {"fr_FR", {"24/12", "24-12-2009", "24 décembre", "12/24"}}};
        for (const auto& [system, days] : typedDays)
            for (const QString& typed : days) {
                QLocale::setDefault(QLocale(system));
                // Goes back to today before each entry, or one that isn't understood would go
                // unnoticed on the page that the entry before it opened.
                document->ShowLocation(std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(today)));
                QVERIFY2(QuickFind(typed), qPrintable(typed));
                QCOMPARE(shown(), QDate(today.year(), 12, 24));
            }
        // Here the order matters. The locale is still fr_FR, the last one of the loop, so 1/4 is 1
        // April; with the month first it would be 4 January.
        for (const char* const typed : {"1/4", "1er avril"}) {
            QVERIFY2(QuickFind(typed), typed);
            QCOMPARE(shown(), QDate(today.year(), 4, 1));
        }
    }

    // Chapter 2 of Jonah begins a verse earlier in the Spanish Bible: its 2:1 is 1:17 in the King
    // James, and its 2:2 is 2:1 there. A typed place is read, and a title written, as the default
    // Bible counts, if the parallel book contains that Bible.
    void versesSideBySideAreNamedAsInTheDefaultBible()
    {
        constexpr lm::BookId spanish(0x01190116);
        QTemporaryDir folder;
        lm::ZidWriter bible({.id = spanish,
                             .kind = lm::ZidWriter::Kind::Verses,
                             .title = "Reina",
                             .abbreviation = "RV1909",
                             .category = "Bibles",
                             .syncType = "verse"});
        bible.beginNode({.level = 0, .title = "Reina", .startsPage = true});
        bible.text("Reina");
        bible.beginNode({.level = 1, .title = "Jonah", .sync = {32}, .startsPage = true});
        bible.text("Jonah");
        bible.beginNode({.level = 2, .sync = {32, 1}, .startsPage = true});
        bible.text("Jonah 1");
        // Chapter 1 ends with this verse here, so 1:17 of the King James has to be looked for in
        // chapter 2.
        bible.beginNode({.level = 3, .sync = {32, 1, 16}});
        bible.text("verse");
        bible.beginNode({.level = 2, .sync = {32, 2}, .startsPage = true});
        bible.text("Jonah 2");
        for (std::uint8_t verse = 1; verse <= 3; ++verse) {
            bible.beginNode({.level = 3, .sync = {32, 2, verse}});
            bible.text("verse");
        }
        bible.write(folder.filePath("reina.zid"));
        auto& services = LM::services();
        addParallelBooks();
        CLMParallelBookFile file(folder.filePath("both.lmp"));
        // The last number is the id under which the file is entered in the library below; the
        // other file has 79 in both places.
        file.SetDescriptor({"Both", ParallelBibles, 78});
        file.SetSettings({{kingJames, spanish}});
        QVERIFY(file.Save());
        CLMParallelBookFile oneBible(folder.filePath("one.lmp"));
        oneBible.SetDescriptor({"One", ParallelBibles, 79});
        oneBible.SetSettings({{spanish}});
        QVERIFY(oneBible.Save());
        const std::array entered{enter(folder, spanish, ebcBibles, "reina.zid"),
                                 enter(folder, lm::BookId(78), ebcParallelBooks, "both.lmp"),
                                 enter(folder, lm::BookId(79), ebcParallelBooks, "one.lmp")};
        CLMSettings::Instance()->m_masterBible = std::int32_t(kingJames);
        auto* const alone = dynamic_cast<CLMParaDoc*>(OpenDocumentFile(oneBible.GetFileName()));
        // The place is 1:17 as the King James counts. This book has the Spanish Bible alone, so
        // the title takes its number, 2:1, although the King James is the default.
        alone->OnSync(std::make_shared<CLMParallelLocation>(BCV(32, 1, 17, "KJV")), true);
        QCOMPARE(alone->GetTitle(), "One : Jon 2:1"); // the default Bible isn't there
        auto* const parallel = dynamic_cast<CLMParaDoc*>(OpenDocumentFile(file.GetFileName()));
        // The book has to have a place of its own before anything is typed, or its first passage
        // could come in between.
        QTRY_VERIFY(parallel->GetCurrentBCV().b);

        // One typed text means two verses: with the King James as default it is 2:1 itself, with
        // the Spanish Bible it is 1:17 of the King James. The title reads Jon 2:1 both times.
        const std::pair<std::int32_t, BCV> verses[] = {{kingJames, {32, 2, 1, "KJV"}}, {spanish, {32, 1, 17, "KJV"}}};
        for (const auto& [book, verse] : verses) {
            CLMSettings::Instance()->m_masterBible = book;
            QVERIFY(QuickFind("Jonah 2:1"));
            QCOMPARE(parallel->GetCurrentBCV(), verse);
            QCOMPARE(parallel->GetTitle(), "Both : Jon 2:1");
        }

        // Verse by verse he misses none.
        QVERIFY(QuickFind("Jonah 1:16"));
        // The Spanish Bible is still the default from the loop above. The steps from 1:16 lead to
        // 1:17 and 2:1 of the King James, which are 2:1 and 2:2 in its count.
        for (const char* const place : {"Both : Jon 2:1", "Both : Jon 2:2"}) {
            m_program->commands().run(lm::nextSectionCommand);
            QCOMPARE(parallel->GetTitle(), place);
        }

        // Nobody can write there: who comes from a Bible that lacks the place goes on in another.
        m_program->open(kingJames);
        // Opened last, the Spanish Bible is in front, and it has nothing but Jonah. The passage
        // has to go to the window of the King James and not to the parallel book that contains it,
        // too.
        m_program->open(spanish);
        QVERIFY(QuickFind("John 3:16"));
        QCOMPARE(GetActiveDocument()->GetBookId(), kingJames);
        for (const auto& record : entered)
            services.m_library->DeleteBook(record);
    }

    // Two Bibles have different verses in one chapter. Steps through the parallel book have to
    // stop at each verse from 1 to 14, forward and back, even where one of the two has none.
    void verseByVerseNoneIsLeftOutSideBySide()
    {
        QTemporaryDir folder;
        auto& services = LM::services();
        addParallelBooks();
        constexpr std::uint8_t corinthians = 65; // the second letter, as book files count
        constexpr std::uint8_t leftOut = 5;
        // Writes a Bible with the given number of verses in 2 Corinthians 13 and enters it in the
        // library. The chapter before it, 1 Corinthians 16, gets text but no verses, so that the
        // step back out of chapter 13 meets a chapter of that sort.
        const auto addBible = [&](lm::BookId id, const char* abbreviation, std::uint8_t verses) {
            lm::ZidWriter bible({.id = id,
                                 .kind = lm::ZidWriter::Kind::Verses,
                                 .title = abbreviation,
                                 .abbreviation = abbreviation,
                                 .category = "Bibles",
                                 .syncType = "verse"});
            bible.beginNode({.level = 0, .title = abbreviation, .startsPage = true});
            bible.beginNode({.level = 1, .title = "1 Corinthians", .sync = {corinthians - 1}, .startsPage = true});
            bible.beginNode({.level = 2, .sync = {corinthians - 1, 16}, .startsPage = true});
            bible.text("a chapter without marked verses");
            bible.beginNode({.level = 1, .title = "2 Corinthians", .sync = {corinthians}, .startsPage = true});
            bible.beginNode({.level = 2, .sync = {corinthians, 13}, .startsPage = true});
            for (std::uint8_t verse = 1; verse <= verses; ++verse) {
                // The number of verses tells the two Bibles apart: the one with 13 lacks verse 5,
                // so there the other one alone can provide a stop.
                if (verse == leftOut && verses == 13)
                    continue;
                bible.beginNode({.level = 3, .sync = {corinthians, 13, verse}});
                bible.text("verse");
            }
            bible.write(folder.filePath(QString(abbreviation) + ".zid"));
            return enter(folder, id, ebcBibles, QString(abbreviation) + ".zid");
        };
        constexpr std::int32_t spanish = 81, english = 82;
        CLMParallelBookFile file(folder.filePath("both.lmp"));
        file.SetDescriptor({"Both", ParallelBibles, 83});
        file.SetSettings({{english, spanish}});
        QVERIFY(file.Save());
        const std::array entered{addBible(lm::BookId(spanish), "RV1909", 13), // which has the verses 12 and 13 as one
                                 addBible(lm::BookId(english), "ASV", 14),
                                 enter(folder, lm::BookId(83), ebcParallelBooks, "both.lmp")};
        // The default is the Bible with fewer verses. Steps by its structure alone would miss
        // verse 5 and pass over one of the verses it has joined.
        CLMSettings::Instance()->m_masterBible = spanish;
        auto* const parallel = dynamic_cast<CLMParaDoc*>(OpenDocumentFile(file.GetFileName()));
        QTRY_VERIFY(parallel->GetCurrentBCV().b);
        // BCV counts 2 Corinthians as 47, where the book files count it as 65.
        parallel->OnSync(std::make_shared<CLMParallelLocation>(BCV(47, 13, 1)), true);
        // Checks the verses 1 to 13 and steps on after each, so the last step arrives at 14, where
        // the way back begins.
        for (std::uint32_t verse = 1; verse < 14; ++verse) {
            QCOMPARE(parallel->GetCurrentBCV().v, verse);
            m_program->commands().run(lm::nextSectionCommand);
        }
        // Checks 14 down to 1. The step after verse 1 is one more than the chapter has and leaves
        // it.
        for (std::uint32_t verse = 14; verse > 0; --verse) {
            QCOMPARE(parallel->GetCurrentBCV().v, verse);
            m_program->commands().run(lm::previousSectionCommand);
        }
        // Book 46 is 1 Corinthians. The step has to arrive there although the chapter before has
        // no marked verse.
        QCOMPARE(parallel->GetCurrentBCV().b, 46U);
        for (const auto& record : entered)
            services.m_library->DeleteBook(record);
    }

    // Follows one parallel book through its use: it starts where the reader is, leads the Bible
    // and follows it, hands notes over to it, keeps its layout in its file, and becomes a harmony
    // of the gospels when its kind is changed.
    void booksStandSideBySide()
    {
        QTemporaryDir folder;
        addParallelBooks();
        CLMParallelBookFile file(folder.filePath("both.lmp"));
        file.SetDescriptor({"Both", ParallelBibles, 77});
        file.SetSettings({{kingJames}});
        QVERIFY(file.Save());

        CLMBookDoc* const bible = m_program->open(kingJames);
        QVERIFY(QuickFind("John 3:2"));
        auto* const parallel = dynamic_cast<CLMParaDoc*>(OpenDocumentFile(file.GetFileName()));
        QVERIFY(parallel);
        QTRY_COMPARE(parallel->GetCurrentBCV(), BCV(43, 3, 2, "KJV")); // where the reader was
        QTRY_VERIFY(m_program->commands().action(lm::nextSectionCommand)->isEnabled());
        // The parallel book was opened last and is in front, so the step is its own, and the Bible
        // has to come along.
        m_program->commands().run(lm::nextSectionCommand);
        QCOMPARE(parallel->GetTitle(), "Both : Jn 3:3");
        QCOMPARE(bible->GetTitle(), "KJV - Jn 3:3");
        QVERIFY(QuickFind("John 4:1"));
        QCOMPARE(parallel->GetTitle(), "Both : Jn 4:1");
        QCOMPARE(parallel->GetPaperTitle(), "John 4:1");

        // These are to read. What he writes about a verse is written in its own book.
        const auto* const line = parallel->GetMainView()->findChild<lm::ProblemLine*>();
        parallel->OnSync(std::make_shared<CLMParallelLocation>(BCV(43, 4, 16)), true);
        // Takes the place of typing over the page. The line that comes up names F4, and the note
        // command then brings the Bible to the front at the same verse with its notes open, after
        // which the line is gone.
        parallel->GetPage()->AnswerTypist();
        QVERIFY(line->isVisible());
        QVERIFY(line->findChild<QLabel*>("problem")->text().contains("F4"));
        m_program->commands().run(lm::addNoteCommand);
        QTRY_COMPARE(GetActiveDocument(), bible);
        QCOMPARE(bible->GetTitle(), "KJV - Jn 4:16");
        QTRY_VERIFY(FindDocView<CLMLanternistView>(bible)->IsNotesVisible());
        QVERIFY(!line->isVisible());

        // The signal names the Bible as the window where the verse was read, so the parallel book
        // is the one that has to move.
        emit LM::services().m_events->verseRead(BCV(43, 4, 1), bible, true); // a click there
        QCOMPARE(parallel->GetTitle(), "Both : Jn 4:1");
        m_program->documents().activate(parallel);
        QVERIFY(QuickFind("John 4:1"));
        // Its one Bible has no book 73. The place has to stay at John 4:1 even though the move is
        // forced, instead of leaving an empty page.
        parallel->OnSync(std::make_shared<CLMParallelLocation>(BCV(73, 24, 1)), true); // which its books lack
        QCOMPARE(parallel->GetTitle(), "Both : Jn 4:1");
        // One page has the book's title and its first chapter.
        for (const auto& [command, place] :
             {std::pair(lm::previousChapterCommand, "Both : Jn 3:1"),
              std::pair(lm::previousChapterCommand, "Both : Jn 1:1"),
              std::pair(lm::nextChapterCommand, "Both : Jn 3:1"), std::pair(lm::nextChapterCommand, "Both : Jn 4:1")}) {
            // The King James on the desk goes from chapter 3 straight to chapter 1, so two steps
            // back reach its beginning and two steps forward return to 4:1.
            m_program->commands().run(command);
            QCOMPARE(parallel->GetTitle(), place);
        }
        // With 0 as the second setting the paper title names the chapter alone, John 4, where it
        // was John 4:1 before.
        parallel->GetParallelBook()->GetParallelBookFile()->SetSettings({{kingJames}, 0});
        QCOMPARE(parallel->GetPaperTitle(), "John 4");

        // Other books begin with the passage, wherever the reader was in these.
        const auto place = std::make_shared<double>(-1);
        // The page answers later, so this returns what an earlier call has brought, at first -1,
        // and is of use inside a QTRY comparison, which asks again. The number is shared with the
        // callback, so an answer that comes after the test has ended still has a place to go.
        const auto ask = [place, page = parallel->GetPage()->page()](const QString& script) {
            page->runJavaScript(script, [place](const QVariant& now) { *place = now.toDouble(); });
            return *place;
        };
        m_program->commands().run(lm::verticalLayoutCommand);
        // Scrolls once a table is there, which shows that the new layout has come. The comma makes
        // scrollY the answer in either case, so the comparison goes on until it is 300.
        QTRY_COMPARE(ask("document.querySelector('table') && scrollTo(0, 300), scrollY"), 300.);
        parallel->GetParallelBook()->GetParallelBookFile()->SetSettings({{kingJames, webster}, 0});
        // Made before Refresh, so that the end of the load can't be missed.
        QSignalSpy loads(parallel->GetPage(), &QWebEngineView::loadFinished);
        parallel->Refresh();
        QVERIFY(loads.wait());
        // At the beginning of the passage the page is near its top. Had it kept the reader's
        // place, it would still be near 300.
        QTRY_VERIFY(ask("scrollY") < 100);

        m_program->commands().run(lm::horizontalLayoutCommand);
        // This object still has the settings it was saved with, so it has to read the file again
        // to see that the layout command wrote its choice there.
        QVERIFY(file.Load());
        QCOMPARE(file.GetSettings().m_layout.m_value, ParallelList);

        // The reader may make something else of it in the library.
        QVERIFY(!parallel->GetCommands().at(lm::toggleContentsCommand).isEnabled());
        // Changes the kind in the book's file and not through the window. Refresh has to notice
        // it: title and commands go over to the new kind, and the contents, which parallel Bibles
        // don't offer, can be switched on.
        parallel->GetParallelBook()->GetParallelBookFile()->SetDescriptor({"Events", ParallelGospels, 77});
        parallel->Refresh();
        QVERIFY2(parallel->GetTitle().contains("Events"), qPrintable(parallel->GetTitle()));
        QVERIFY(parallel->GetCommands().at(lm::toggleContentsCommand).isEnabled());
    }

    // Chapter 4 on the desk ends with verse 36. Asked for 4:40, the Bible goes to that last verse
    // and names the one it lacks, until a verse is typed that it has.
    void saysThatABibleLacksTheVerse()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        const auto* const problem = bible->GetMainView()->findChild<lm::ProblemLine*>();
        // A hidden line may still hold its last text, so it counts as empty.
        const auto told = [&] { return problem->isVisible() ? problem->findChild<QLabel*>("problem")->text() : ""; };
        QVERIFY(QuickFind("John 4:40"));
        QCOMPARE(bible->GetTitle(), "KJV - Jn 4:36");
        QVERIFY2(told().contains("John 4:40"), qPrintable(told()));
        // The page loads after the message has come up, and its loading must not take the message
        // away.
        QTRY_VERIFY(pageText(*bible).contains("Chapter 4"));
        QVERIFY(!told().isEmpty());
        QVERIFY(QuickFind("John 4:36"));
        QCOMPARE(told(), "");
    }

    void whoTypesOverATextToReadIsTold()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        QVERIFY(QuickFind("John 3:16"));
        QTRY_VERIFY(pageText(*bible).contains("KJV verse 16"));
        const auto* const problem = bible->GetMainView()->findChild<lm::ProblemLine*>();
        // A web view hands its focus to a widget inside it, so the keys have to be sent there to
        // arrive as the reader's would.
        QWidget* const page = FindDocView<CLMView>(bible)->focusProxy();
        // An arrow key moves through the text and must bring no message. A letter can only be
        // meant as writing, and does.
        QTest::keyClick(page, Qt::Key_Down);
        QVERIFY(!problem->isVisible());
        QTest::keyClick(page, 'a');
        QTRY_VERIFY(problem->isVisible());
        QVERIFY(problem->findChild<QLabel*>("problem")->text().contains("F4"));
    }

    // Return and Escape both hand the focus from the contents to the text. It lands on a widget
    // inside the view and not on the view, hence isAncestorOf.
    void keysLeadFromTheContentsToTheText()
    {
        const CLMBookDoc* const bible = m_program->open(kingJames);
        QTRY_VERIFY(!pageText(*bible).isEmpty());
        auto* const contents = bible->GetMainView()->findChild<CLMTOCTree*>();
        for (const auto key : {Qt::Key_Return, Qt::Key_Escape}) {
            contents->setFocus();
            QTest::keyClick(contents, key);
            QVERIFY(FindDocView<CLMView>(bible)->isAncestorOf(QApplication::focusWidget()));
        }
    }

    // Back and forward in the Bible in front lead the Webster, which follows, along with it. At
    // the end of the way another forward changes nothing.
    void backAndForwardRetraceTheWay()
    {
        CLMBookDoc* const other = m_program->open(webster);
        CLMBookDoc* const bible = m_program->open(kingJames);
        for (const char* chapter : {"3", "4"}) {
            QVERIFY(QuickFind(QString("John %1:2").arg(chapter)));
            QTRY_VERIFY(pageText(*bible).contains(QString("Chapter ") + chapter));
        }
        lm::Commands& commands = m_program->commands();
        commands.run(lm::backCommand);
        QCOMPARE(bible->GetTitle(), "KJV - Jn 3:2");
        QCOMPARE(other->GetTitle(), "WBS - Jn 3:2");
        commands.run(lm::forwardCommand);
        QCOMPARE(bible->GetTitle(), "KJV - Jn 4:2");
        commands.run(lm::forwardCommand);
        QCOMPARE(bible->GetTitle(), "KJV - Jn 4:2");
        // Both Bibles stood at 4:2. The chapter before is entered at its beginning and not at the
        // same verse, so the Webster shows 3:1.
        commands.run(lm::previousChapterCommand);
        QCOMPARE(other->GetTitle(), "WBS - Jn 3:1");

        // New colours don't make it a place that nobody saw.
        QTRY_VERIFY(pageText(*bible).contains("Chapter 3"));
        // Behind the Webster, a refreshed page could pass for one that waits to be seen, and the
        // next passage would take its place in the way instead of being added. The reader had seen
        // chapter 3, so back from 4:1 has to find it.
        m_program->documents().activate(other);
        bible->Refresh();
        QVERIFY(QuickFind("John 4:1"));
        bible->GetCommands().at(lm::backCommand).run();
        QCOMPARE(bible->GetTitle(), "KJV - Jn 3");
    }

    // Closing a book adds an event with the place where it stood, so replaying that event opens it
    // again at 4:2 and not at its beginning.
    void whatWasClosedIsInTheHistoryWhereItStood()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        bible->ShowLocation(std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(BCV(43, 4, 2))));
        CLMHistoryManager& history = *LM::services().m_history;
        history.Clear(); // as after a start
        QVERIFY(m_program->documents().close(bible));
        QCOMPARE(history.GetEvents().size(), 1u);
        QVERIFY(history.ReplayEvent(history.GetEvents().back().m_lSequence));
        QCOMPARE(GetActiveDocument()->GetTitle(), "KJV - Jn 4:2");
    }

    void placesThatOneOnlyPassesAreNotInTheHistory()
    {
        CLMHistoryManager& history = *LM::services().m_history;
        history.Clear();
        // A second place in the same book takes the place of the first, so one event is left.
        // Another book adds one, which makes two, and the closed windows below are both kept
        // although they are of one book, which makes four.
        for (const std::int32_t section : {5, 7})
            history.AddEvent({.m_lType = htBook, .m_location = std::make_shared<CLMBookLocation>(kingJames, section)});
        QCOMPARE(history.GetEvents().size(), 1u);
        history.AddEvent({.m_lType = htBook, .m_location = std::make_shared<CLMBookLocation>(webster, 5)});
        QCOMPARE(history.GetEvents().size(), 2u);
        for (const std::int32_t section : {5, 7}) // two windows closed at once, which he may want back
            history.AddEvent({.m_lType = htBook,
                              .m_location = std::make_shared<CLMBookLocation>(kingJames, section),
                              .m_isClosed = true});
        QCOMPARE(history.GetEvents().size(), 4u);
    }

    // A click in a verse changes the reader's passage, from which the commands go on, but not the
    // place that the window itself shows in its title.
    void whoClicksInAVerseMeansIt()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        bible->ShowLocation(std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(BCV(43, 4, 2))));
        // The page marks the verse it stands at, here 4:2, and last is its number, so last + 1 is
        // 4:3. The script is sent again until the page has a marker, and a second click on the
        // same verse changes nothing.
        QTRY_COMPARE(askPage(*bible, "external.VerseClicked(getAnchorName(last + 1)), last > 0").toBool(), true);
        QTRY_COMPARE(GetReadersPassage().v, 3);
        QCOMPARE(bible->GetTitle(), "KJV - Jn 4:2");

        // He goes on from there, and back, too.
        m_program->commands().run(lm::previousSectionCommand);
        // Verse 2 is one before the clicked verse 3. Counted from the 4:2 in the title, the step
        // would have led to verse 1.
        QTRY_COMPARE(GetReadersPassage().v, 2);
        QTRY_COMPARE(askPage(*bible, "external.VerseClicked(getAnchorName(last + 1)), last > 0").toBool(), true);
        QTRY_COMPARE(GetReadersPassage().v, 3);
        // Again the step starts at the clicked verse 3 and leads to 4; from the title's 4:2 it
        // would have reached 3.
        m_program->commands().run(lm::nextSectionCommand);
        QTRY_COMPARE(bible->GetTitle(), "KJV - Jn 4:4");
    }

    void aClickOnAVersesNumberLeadsAllWindows()
    {
        CLMBookDoc* const other = m_program->open(webster);
        CLMBookDoc* const bible = m_program->open(kingJames);
        QVERIFY(QuickFind("John 4:2"));
        QTRY_VERIFY(pageText(*bible).contains("Chapter 4"));
        QCOMPARE(other->GetTitle(), "WBS - Jn 4:2");
        // With true as second argument the marker moves as by a click on the verse's number. That
        // moves the window itself, unlike a click in the text, and the Webster follows from 4:2 to
        // 4:3.
        askPage(*bible, "moveMarker(last + 1, true)");
        QTRY_COMPARE(bible->GetTitle(), "KJV - Jn 4:3");
        QTRY_COMPARE(other->GetTitle(), "WBS - Jn 4:3");
    }

    // Two Bibles take turns in leading. The one where the reader moves or clicks tells his
    // passage, and the other goes along, unless it was sent to a place of its own in the meantime.
    void aWindowThatComesToSightIsWhereTheReaderIs()
    {
        CLMBookDoc* const other = m_program->open(webster);
        CLMBookDoc* const bible = m_program->open(kingJames);
        QVERIFY(QuickFind("John 4:2"));
        QTRY_VERIFY(pageText(*bible).contains("Chapter 4"));
        askPage(*bible, "moveMarker(last + 1)"); // by the wheel
        QTRY_COMPARE(other->GetTitle(), "WBS - Jn 4:3");
        m_program->documents().activate(other);
        QTRY_VERIFY(pageText(*other).contains("hapter 4"));
        // The Webster shows 4:3, so the verse after its marker is 4:4. The King James goes there,
        // while the title of the Webster stays.
        askPage(*other, "external.VerseClicked(getAnchorName(last + 1))");
        QTRY_COMPARE(bible->GetTitle(), "KJV - Jn 4:4");
        QCOMPARE(other->GetTitle(), "WBS - Jn 4:3"); // which he sees
        // A place that was chosen for the King James itself holds against the next click in the
        // Webster: the reader's passage becomes 4:3 again, but the King James stays at 3:16.
        bible->ShowLocation(std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(BCV(43, 3, 16))));
        askPage(*other, "external.VerseClicked(getAnchorName(last)), last");
        QTRY_COMPARE(GetReadersPassage().v, 3);
        QCOMPARE(bible->GetTitle(), "KJV - Jn 3:16"); // where he wants to find it again
    }

    // The place of a closed book is remembered, and the book opens there again. The way that led
    // to it is not, so there is nothing to go back to.
    void whoClosesABookByAccidentReadsOnWhereHeWas()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        bible->ShowLocation(std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(BCV(43, 4, 2))));
        QVERIFY(m_program->documents().close(bible));
        CLMBookDoc* const again = m_program->open(kingJames);
        QCOMPARE(again->GetTitle(), "KJV - Jn 4:2");
        QVERIFY(!FindDocView<CLMView>(again)->CanGoBack());
        // Section 0 is a place like others. Taken for the lack of one, it would let the book open
        // at 4:2 again or wherever the reader is.
        again->GoToSection(0);
        QVERIFY(m_program->documents().close(again));
        QCOMPARE(m_program->open(kingJames)->GetLocation()->GetSection(), 0);
    }

    void whoClosesHisDiaryGoesOnInTheItemOfTheDay()
    {
        QTemporaryDir folder;
        LMUserBook::CSummaryInfo header(folder.path());
        header.SetBookId(lm::BookId(0xFF0003));
        header.SetUserBookType(LMUserBook::Organisation::Dates);
        LMUserBook::CreateUserBook(header);
        LM::CLMGlobalObjects::Instance().m_bookFactory->AddKind("KD4.udf",
                                                                [] { return std::make_shared<CLMUserBook>(noRuns); });
        LMLibrary::_sBook record;
        record.BOOKID = lm::BookId(0xFF0003);
        record.CATEGORY = ebcUserBooks;
        record.TITLE = "Diary";
        record.LOCATION = header.GetDatabasePath();
        // OpenBookById looks the book up in the library, so the diary needs a record there first.
        QVERIFY(LM::services().m_library->AddBook(record));
        CLMDocBase* const diary = OpenBookById(lm::BookId(0xFF0003));
        const auto* const view = FindDocView<CLMView>(diary);
        const auto structure = std::dynamic_pointer_cast<CLMUserBook>(view->GetBook())->GetUserBookStructure();
        // The entry goes below the section at which the new diary opened. Together with the
        // reading place that is set next, it tells afterwards whether the diary came back to the
        // entry or just to the day.
        const std::int32_t evening = structure->AddItem(view->GetSection(), "Evening", {});
        diary->ShowLocation(std::make_shared<CLMBookLocation>(lm::BookId(0xFF0003), evening));
        FindDocView<CLMView>(diary)->SetReadingPlace("7,0");
        QVERIFY(m_program->documents().close(diary));
        // Opened again on the same day, the diary has to return to the entry and to the lines in
        // sight, instead of starting at the page of the day.
        const auto* const again = FindDocView<CLMView>(OpenBookById(lm::BookId(0xFF0003)));
        QCOMPARE(again->GetSection(), evening);
        QCOMPARE(FindDocView<CLMLanternistView>(GetActiveDocument())->GetReadingPlace(), "7,0");
    }

    // A study view holds more than the verse: after Apply the section and the lines in sight have
    // to be the same as when it was taken.
    void aStudyViewShowsTheSameLines()
    {
        m_program->open(kingJames)->ShowLocation(verse(3, 1));
        const auto view = [this] { return FindDocView<CLMView>(m_program->documents().active()); };
        QTRY_VERIFY(pageText(*m_program->open(kingJames)).contains("chapter 3"));
        // The page reports its reading place some time after it has loaded. Without a first one to
        // compare with, the change after the scrolling couldn't be told from that first report.
        QTRY_VERIFY(!view()->GetReadingPlace().empty());
        const std::string before = view()->GetReadingPlace();
        askPage(*m_program->open(kingJames), "window.scrollTo(0, 400)");
        QTRY_VERIFY(view()->GetReadingPlace() != before);
        const std::int32_t section = view()->GetSection();
        const std::string place = view()->GetReadingPlace();

        CLMStudyView study;
        study.Capture(*m_program);
        QStringList problems;
        QVERIFY(study.Apply(*m_program, problems));
        QCOMPARE(view()->GetSection(), section);
        // Asks the page and not the view, which could simply have kept what the study view gave it
        // without any scrolling.
        QTRY_COMPARE(askPage(*m_program->open(kingJames), "readingPlace").toString().toStdString(), place);
    }

    void followsAsTheUserWishes_data()
    {
        // The mode for all windows goes before a window's own switch: in mode 0 the switch
        // decides, in mode 1 the window follows with its switch off, and in mode 2 it stays with
        // its switch on.
        QTest::addColumn<int>("mode");
        QTest::addColumn<bool>("own");
        QTest::addColumn<bool>("follows");
        QTest::newRow("individual, on") << 0 << true << true;
        QTest::newRow("individual, off") << 0 << false << false;
        QTest::newRow("all") << 1 << false << true;
        QTest::newRow("none") << 2 << true << false;
    }
    void followsAsTheUserWishes()
    {
        QFETCH(int, mode);
        QFETCH(bool, own);
        QFETCH(bool, follows);
        // Opened before the King James, the Webster lies behind when the step is taken, so it can
        // move by following alone.
        CLMBookDoc* const follower = m_program->open(webster);
        m_program->open(kingJames)->ShowLocation(verse(3, 16));
        follower->SetSyncEnabled(own);
        SetGlobalSyncMode(SyncMode(mode));
        m_program->commands().run(lm::nextSectionCommand);
        // The King James steps from 3:16 to 3:17. A window that doesn't follow still has the bare
        // title it opened with.
        QCOMPARE(follower->GetTitle(), follows ? "WBS - Jn 3:17" : "WBS");
    }

private:
    // Teaches the factory to make parallel books from .lmp files, out of the shared cache and the
    // list of gospels. Has to be called before such a file is opened. The lambda refers to the
    // program's services and not to a local copy, so it can be used after this function has
    // returned.
    static void addParallelBooks()
    {
        auto& services = LM::services();
        services.m_bookFactory->AddKind(".lmp", [&services] {
            return std::make_shared<CLMParallelBook>(*services.m_bookCache, *services.m_gospels);
        });
    }

    /// The library's number of a book in the folder.
    static std::uint32_t enter(const QTemporaryDir& folder, lm::BookId id, _EBookCategory category, const QString& name)
    {
        // The file's name serves as its title, too. The caller has to delete the record at the
        // end, as the folder goes with the test.
        LMLibrary::_sBook record;
        record.BOOKID = id;
        record.CATEGORY = category;
        record.TITLE = name;
        record.LOCATION = folder.filePath(name);
        return LM::services().m_library->AddBook(record);
    }

    static QDockWidget* dockOf(const CLMBookDoc& document)
    {
        // Null unless the view's parent is a dock, so dockView has to come first.
        return qobject_cast<QDockWidget*>(document.GetMainView()->parent());
    }

    static CLMLocationPtr verse(std::uint32_t chapter, std::uint32_t verse)
    {
        // Book 43 is John, so callers give just the chapter and the verse.
        return std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(BCV(43, chapter, verse)));
    }
};

int main(int argc, char** argv)
{
    return runTest<BookDocTest>(argc, argv);
}
#include "BookDocTest.moc"
