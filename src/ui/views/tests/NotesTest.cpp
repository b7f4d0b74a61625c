/*
 * Types notes into the pane beside a book and checks where the text is stored, what the pane shows
 * and which widget has the keys while the reader scrolls, jumps, switches or closes windows. Many
 * tests open the King James with openAt() and type with write(); stored() then reads the
 * annotation store, while noteText() reads the editor's page. Pages answer scripts and pass on
 * their text with a delay, so much is polled up to the limit in patience. The tests share one
 * store, from which cleanup() takes the notes on the King James.
 */
#include "ReadingDesk.h"

#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/TaskDialog.h"
#include "libraryui/ownbooks/UserBookTOCView.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "shell/CommandIds.h"
#include "shell/OpenDocument.h"
#include "shell/StudyView.h"
#include "shell/UIEvents.h"
#include "userdata/NewPrinting.h"
#include "userdata/NotesManager.h"
#include "views/BookDoc.h"
#include "views/FontControls.h"
#include "views/HtmlEditWindow.h"
#include "views/HtmlEditorPane.h"
#include "views/QuickFind.h"
#include "web/tests/Answer.h"
#include "zidwriter/ZidWriter.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QLabel>
#include <QPushButton>
#include <QSignalSpy>
#include <QTest>
#include <QTreeWidget>
#include <QWebEngineSettings>

using Act = std::function<void(CLMBookDoc&)>;

/// Notes beside the text, as the reader writes them.
class NotesTest : public DeskTest
{
    Q_OBJECT

private slots:
    // This slot hides the one of the base class, which therefore has to be called here. It goes
    // first, as the notes manager is built on the annotation store, whose pointer is followed at
    // once.
    void initTestCase()
    {
        DeskTest::initTestCase();
        LM::CLMGlobalObjects& services = LM::CLMGlobalObjects::Instance();
        services.m_notes = std::make_shared<lmnotes::CNotesManager>(*services.m_annotations);
    }
    // Leaves no note on the King James for the next test, as many of them begin at John 3:16 and
    // expect an empty pane there. The loop doesn't touch notes on other books.
    void cleanup()
    {
        DeskTest::cleanup();
        for (const CLMNote& note : notes().GetNotesInRange(kingJames))
            notes().DeleteNote(note);
    }

    void aNoteIsKeptWhileItIsWritten()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        write(*bible, "Loved");
        // Nothing here asks for saving; the text has to reach the store by itself while the pane
        // stays open.
        QTRY_VERIFY_WITH_TIMEOUT(stored(*bible).contains("Loved"), patience);
        QTRY_VERIFY(askPage(*bible, "notePlaces.length").toInt() == 1);
        QVERIFY(askPage(*bible, "getPlaceText()").toString().contains("with notes"));

        // The page wasn't loaded anew, and the caret is where it was.
        write(*bible, " first");
        // The jump comes right after the last key, before those letters are likely to be saved.
        // They must arrive at 3:16 and not at 3:17, which is checked from both sides.
        QVERIFY(QuickFind("John 3:17"));
        QVERIFY(stored(*bible).isEmpty());
        QTRY_COMPARE_WITH_TIMEOUT(noteText(*bible), "", patience);
        QVERIFY(QuickFind("John 3:16"));
        QTRY_VERIFY_WITH_TIMEOUT(stored(*bible).contains("Loved first"), patience);
        QTRY_COMPARE_WITH_TIMEOUT(noteText(*bible), "Loved first", patience);
        QTRY_VERIFY(askPage(*bible, "external.GetNoteText(0)").toString().contains("Loved first"));
    }

    /// That is where he looks for it when he comes back verse by verse.
    void aNoteBegunAtAChapterIsAboutItsFirstVerse()
    {
        CLMBookDoc* const bible = openAt("John 3:1");
        const std::int32_t verse = bible->GetLocation()->GetSection();
        // The first section of the page is the chapter itself. It has to lie before the verse, or
        // the two cases below couldn't be told apart.
        const std::int32_t chapter = bible->GetBook()->GetStructure()->GetPageRange(verse).first;
        QVERIFY(chapter < verse);
        // The text stands at the chapter's own section, yet the note is expected at the section of
        // verse 1.
        bible->GoToSection(chapter);
        write(*bible, "Night");
        QTRY_VERIFY_WITH_TIMEOUT(stored({kingJames, verse}).contains("Night"), patience);
        // One on the chapter itself may have come from elsewhere.
        QVERIFY(QuickFind("John 4:1"));
        // This note is put into the store directly, at the chapter's own section. When the reader
        // comes from another chapter, the pane has to show it instead of the one on verse 1.
        CLMNote whole({kingJames, chapter}, "Whole");
        QVERIFY(notes().UpdateNote(whole));
        bible->GoToSection(chapter);
        QTRY_COMPARE_WITH_TIMEOUT(noteText(*bible), "Whole", patience);
    }

    void theFirstLettersWaitForThePage()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        m_program->commands().run(lm::addNoteCommand);
        // Unlike write(), this waits only for a pane and some widget with the keys, not for the
        // editor's script, so the letters can come before the page is ready.
        QTRY_VERIFY_WITH_TIMEOUT(paneOf(*bible) && QApplication::focusWidget(), patience);
        // An accent comes by another way, which has to be open.
        QInputMethodQueryEvent query(Qt::ImEnabled);
        // Asks the widget as Qt does before it lets an input method in; without ImEnabled an
        // accent couldn't be composed there.
        QCoreApplication::sendEvent(QApplication::focusWidget(), &query);
        QVERIFY(query.value(Qt::ImEnabled).toBool());
        // The first letter comes as a committed text and the others as keys. Both ways have to be
        // held back and played in one order, or the note would not begin with "Ét".
        QInputMethodEvent accent;
        accent.setCommitString("É");
        QCoreApplication::sendEvent(QApplication::focusWidget(), &accent);
        QTest::keyClicks(QApplication::focusWidget(), "t Dieu");
        QTRY_VERIFY_WITH_TIMEOUT(stored(*bible).contains("Ét Dieu"), patience);
        QTRY_COMPARE_WITH_TIMEOUT(noteText(*bible), "Ét Dieu", patience);
    }

    void theNextStartLeadsToTheNoteThatOneWrote_data()
    {
        QTest::addColumn<bool>("isDetached");
        QTest::addColumn<bool>("isScrolled");
        QTest::addColumn<bool>("isBehind");
        // At most one of the flags is set in each row, so a failing row points to the one
        // circumstance that matters.
        QTest::newRow("in a tab") << false << false << false;
        QTest::newRow("in a window of its own") << true << false << false;
        QTest::newRow("on a verse out of sight") << false << true << false;
        QTest::newRow("behind another tab") << false << false << true;
    }
    void theNextStartLeadsToTheNoteThatOneWrote()
    {
        QFETCH(bool, isDetached);
        QFETCH(bool, isScrolled);
        QFETCH(bool, isBehind);
        CLMBookDoc* const written = openAt("John 3:16");
        openAt("John 3:16");
        m_program->documents().activate(written);
        if (isDetached)
            m_program->floatView(written);
        write(*written, "Loved");
        if (isScrolled) {
            // The note has to count as begun before the page is turned, because otherwise the pane
            // may go along with the text.
            QTRY_VERIFY(paneOf(*written)->IsBegun());
            askPage(*written, "external.GoNextPage()"); // by the wheel
            QTRY_VERIFY(written->GetLocation()->GetSection() != paneOf(*written)->GetLocation()->GetSection());
        }
        if (isBehind)
            m_program->open(easton);
        // Capturing the desk and applying it again stands for closing the program and starting it
        // anew.
        CLMStudyView study;
        study.Capture(*m_program);
        QStringList problems;
        QVERIFY(study.Apply(*m_program, problems));
        // After the start the dictionary is in front, so the Bible is brought forward before the
        // keys are looked for.
        if (isBehind)
            m_program->documents().activate(FindOpenBookDocument(kingJames));
        auto& bible = dynamic_cast<CLMBookDoc&>(*m_program->documents().active());
        // The keys must be in the note without a click or a command.
        QTRY_VERIFY(paneOf(bible) && paneOf(bible)->isAncestorOf(QApplication::focusWidget()));
        // The text may be elsewhere after the start, but the key for a note must not lead out of
        // the note or to another verse.
        if (isScrolled) // by habit
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_F4);
        // The letters have to follow "Loved", so the caret has to be at the end of the restored
        // text.
        QTest::keyClicks(QApplication::focusWidget(), " first");
        QTRY_VERIFY_WITH_TIMEOUT(stored(bible).contains("Loved first"), patience);
    }

    void aNoteThatOneHasLeftComesBackWhereverOneHasScrolled_data()
    {
        QTest::addColumn<int>("command");
        // Both commands leave the note on the first run and return to it on the second: one by
        // hiding the pane, the other by moving the keys.
        QTest::newRow("closed") << int(lm::noteBarCommand);
        QTest::newRow("left for the text") << int(lm::addNoteCommand);
    }
    void aNoteThatOneHasLeftComesBackWhereverOneHasScrolled()
    {
        QFETCH(int, command);
        CLMBookDoc* const bible = openAt("John 3:16");
        const std::int32_t section = bible->GetLocation()->GetSection();
        write(*bible, "Loved");
        QTRY_VERIFY(paneOf(*bible)->IsBegun());
        askPage(*bible, "external.GoNextPage()"); // by the wheel
        QTRY_VERIFY(bible->GetLocation()->GetSection() != section);
        const auto isInNote = [&] { return paneOf(*bible)->isAncestorOf(QApplication::focusWidget()); };
        // The text has been scrolled before the note is left, so the second run has two places to
        // choose from, and the note's own section has to win.
        bible->GetCommands().at(command).run();
        QTRY_VERIFY(!isInNote());
        bible->GetCommands().at(command).run();
        QTRY_VERIFY(isInNote());
        QCOMPARE(paneOf(*bible)->GetLocation()->GetSection(), section);
    }

    void whoHasReadOnSinceHeClosedANoteWritesAnother()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        const std::int32_t section = bible->GetLocation()->GetSection();
        write(*bible, "Loved");
        const lm::Command& note = bible->GetCommands().at(lm::noteBarCommand);
        note.run();
        // Here the pane is closed before the page is turned, the reverse of the test above. The
        // reader has then read on without a note, so opening the pane belongs to the new place.
        QTRY_VERIFY(!note.isChecked());
        askPage(*bible, "external.GoNextPage()"); // by the wheel
        QTRY_VERIFY(bible->GetLocation()->GetSection() != section);
        const std::int32_t next = bible->GetLocation()->GetSection();
        note.run();
        QTRY_VERIFY(note.isChecked());
        // Opening the pane must neither pull the text back to the old verse nor bring up the old
        // note.
        QCOMPARE(bible->GetLocation()->GetSection(), next);
        QVERIFY(paneOf(*bible)->GetLocation()->GetSection() != section);
    }

    void whoTypesOverTheTextGoesOnWithHisNote()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        const std::int32_t section = bible->GetLocation()->GetSection();
        write(*bible, "Loved");
        QTRY_VERIFY(paneOf(*bible)->IsBegun());
        // The focus proxy is the widget inside the view that takes the keys; they are sent there
        // directly.
        QWidget* const text = FindDocView<CLMView>(bible)->focusProxy();
        text->setFocus();
        askPage(*bible, "external.GoNextPage()"); // by the wheel
        QTRY_VERIFY(bible->GetLocation()->GetSection() != section);
        // The next page may not be there yet.
        QTRY_VERIFY(
            (askPage(*bible, "external.VerseClicked(getAnchorName(last))"), FindDocView<CLMView>(bible)->HasClicked()));
        // A letter typed over the text can't be written there. Instead of being lost without a
        // word it makes the window say how to go on with the note.
        QTest::keyClick(text, 'a');
        // The labels are collected once and then polled, so the line for such messages has to
        // exist already and just gets its text.
        const auto lines = bible->GetMainView()->findChildren<QLabel*>("problem");
        QTRY_VERIFY(std::ranges::any_of(lines, [](const QLabel* line) { return line->text().contains("go on"); }));
        // A verse has been clicked on the new page, yet the command goes back to the note that was
        // begun, since the reader has just been told so.
        m_program->commands().run(lm::addNoteCommand);
        QTRY_VERIFY(paneOf(*bible)->isAncestorOf(QApplication::focusWidget()));
        QCOMPARE(paneOf(*bible)->GetLocation()->GetSection(), section);
    }

    void whoTypesOverAnArticleIsToldItsName()
    {
        CLMBookDoc* const dictionary = m_program->open(easton);
        dictionary->GoToSection(2);
        write(*dictionary, "Loved");
        QTRY_VERIFY(paneOf(*dictionary)->IsBegun());
        QWidget* const text = FindDocView<CLMView>(dictionary)->focusProxy();
        text->setFocus();
        QTest::keyClick(text, 'a');
        // An article has no verse to name, so the message has to carry the title of section 2,
        // followed by a colon.
        const QString told = "note on " + dictionary->GetBook()->GetStructure()->GetTitle(2) + ':';
        const auto lines = dictionary->GetMainView()->findChildren<QLabel*>("problem");
        QTRY_VERIFY(std::ranges::any_of(lines, [&](const QLabel* line) { return line->text().contains(told); }));
    }

    void whoClosesABookByAccidentFindsHisNote()
    {
        // Both turns scroll away from the note before closing. The difference is who has the keys
        // at that time: the note, or the text.
        for (const bool isReadingOn : {false, true}) {
            CLMBookDoc* const bible = openAt("John 3:16");
            const std::int32_t section = bible->GetLocation()->GetSection();
            write(*bible, "Loved");
            QTRY_VERIFY(paneOf(*bible)->IsBegun());
            if (isReadingOn)
                FindDocView<CLMView>(bible)->focusProxy()->setFocus();
            askPage(*bible, "external.GoNextPage()"); // by the wheel
            QTRY_VERIFY(bible->GetLocation()->GetSection() != section);
            const std::int32_t next = bible->GetLocation()->GetSection();
            QVERIFY(m_program->documents().close(bible));
            // With the keys in the note the book opens again at the note's section; with the keys
            // in the text it opens at the page that was turned to.
            QCOMPARE(m_program->open(kingJames)->GetLocation()->GetSection(), isReadingOn ? next : section);
        }
    }

    void whoClosesHisNoteAndTypesOnIsLedBackToIt_data()
    {
        QTest::addColumn<bool>("isInOtherNote");
        QTest::newRow("behind it is a text") << false;
        QTest::newRow("behind it is another note") << true;
    }
    void whoClosesHisNoteAndTypesOnIsLedBackToIt()
    {
        QFETCH(bool, isInOtherNote);
        CLMBookDoc* const other = m_program->open(easton);
        // Section 1 or 2 of the dictionary gets a note as well. Then the keys either stay in that
        // note or go to the text, which are the two things that can lie behind the closed Bible.
        other->GoToSection(isInOtherNote ? 2 : 1);
        write(*other, "Brother");
        if (!isInOtherNote)
            FindDocView<CLMView>(other)->setFocus();
        CLMBookDoc* const bible = openAt("John 3:16");
        const std::int32_t section = bible->GetLocation()->GetSection();
        write(*bible, "Loved");
        QTRY_VERIFY(paneOf(*bible)->IsBegun());
        m_program->documents().activate(bible);
        // Closing hands the keys to the dictionary while the writer's hands are still going.
        QVERIFY(m_program->documents().close(bible));
        // Neither these letters nor the Backspace may change the dictionary's note, which is still
        // "Brother" further down.
        QTest::keyClicks(QApplication::focusWidget(), " us");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Backspace);
        // The buttons are collected once, so the way back has to be a button that is there already
        // and is only made visible and named.
        const auto buttons = other->GetMainView()->findChildren<QPushButton*>();
        const auto isWay = [](const QPushButton* button) {
            return button->text() == "Go to KJV - Jn 3:16" && button->isVisible();
        };
        QTRY_VERIFY(std::ranges::any_of(buttons, isWay));
        QTRY_COMPARE_WITH_TIMEOUT(noteText(*other), "Brother", patience);
        // Shift+Tab and the space bar have to be enough to reach and press the button, as someone
        // who is typing has no hand on the mouse.
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Backtab);
        QCOMPARE(QApplication::focusWidget(), *std::ranges::find_if(buttons, isWay));
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Space);
        // The Bible is asked for again to get hold of its new document, as the pointer from before
        // belongs to the closed one.
        CLMBookDoc* const again = m_program->open(kingJames);
        QTRY_VERIFY(paneOf(*again) && paneOf(*again)->isAncestorOf(QApplication::focusWidget()));
        QCOMPARE(paneOf(*again)->GetLocation()->GetSection(), section);
        // The letters typed in vain are not added later: the stored note goes from "Loved"
        // straight on to " first".
        QTest::keyClicks(QApplication::focusWidget(), " first");
        QTRY_VERIFY_WITH_TIMEOUT(stored(*again).contains("Loved first"), patience);
    }

    /// He has looked something up, and goes on where he was.
    void whoClosesAnotherWindowWritesOn()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        write(*bible, "Loved");
        CLMBookDoc* const dictionary = m_program->open(easton);
        // The Bible is neither activated nor clicked after this, so closing the dictionary alone
        // has to bring the keys back into the note.
        QVERIFY(m_program->documents().close(dictionary));
        QTRY_VERIFY(paneOf(*bible)->isAncestorOf(QApplication::focusWidget()));
        QTest::keyClicks(QApplication::focusWidget(), " first");
        QTRY_VERIFY_WITH_TIMEOUT(stored(*bible).contains("Loved first"), patience);
    }

    void whoClicksTheNextVerseInTheContentsWritesOnThere()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        write(*bible, "Loved");
        QTRY_VERIFY(paneOf(*bible)->IsBegun());
        auto* const contents = bible->GetMainView()->findChild<CLMTOCTree*>();
        // The contents follow the text, so the item below the current one is the next verse. Its
        // section is read before the click, as the place to compare with.
        QTreeWidgetItem* const next = contents->itemBelow(contents->currentItem());
        const std::int32_t section = CLMTOCTree::KeyOf(next);
        contents->setFocus();
        // The click goes to the viewport, since that is the widget in which an item view gets its
        // mouse events and for which visualItemRect() counts.
        QTest::mouseClick(contents->viewport(), Qt::LeftButton, {}, contents->visualItemRect(next).center());
        QTest::qWait(300); // nobody is faster from the mouse to the keys
        // The focused widget is looked up anew for each letter, because the first one may move the
        // keys from the contents to the note. A single keyClicks() would send the whole word to
        // the first widget.
        for (const char letter : std::string("Sent"))
            QTest::keyClick(QApplication::focusWidget(), letter);
        QTRY_VERIFY_WITH_TIMEOUT(stored({kingJames, section}).contains("Sent"), patience);
        QCOMPARE(bible->GetLocation()->GetSection(), section);

        // By keys he comes there to look something up.
        QTest::keyClick(m_program.get(), Qt::Key_F6);
        QTRY_VERIFY(contents->hasFocus());
        QTest::keyClicks(contents, "John");
        QVERIFY(contents->hasFocus());
    }

    void escapeLeadsFromANoteToTheText()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        write(*bible, "Loved");
        QTRY_VERIFY(paneOf(*bible)->IsBegun());
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape);
        QTRY_VERIFY(FindDocView<CLMView>(bible)->isAncestorOf(QApplication::focusWidget()));
        // The pane stays open after Escape, so the command finds the same note again.
        m_program->commands().run(lm::addNoteCommand);
        QTRY_VERIFY(paneOf(*bible)->isAncestorOf(QApplication::focusWidget()));
    }

    void whoTypesInWhatHeHasLookedUpIsLedBackToHisNote()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        write(*bible, "Loved");
        CLMBookDoc* const dictionary = m_program->open(easton);
        // The dictionary's page has to be there before a letter is typed over it.
        QTRY_VERIFY(!pageText(*dictionary).isEmpty());
        QTest::keyClick(FindDocView<CLMView>(dictionary)->focusProxy(), 'a');
        const auto lines = dictionary->GetMainView()->findChildren<QLabel*>("problem");
        // The message has to name the Bible's window, as the note isn't in the window that the
        // reader types in.
        const auto isTold = [&](const QLabel* line) { return line->text().contains(bible->GetTitle()); };
        QTRY_VERIFY(std::ranges::any_of(lines, isTold));
        m_program->documents().activate(bible); // as told
        // Checked at once: activating the Bible has to clear the message in the same step.
        QVERIFY(std::ranges::none_of(lines, isTold));
    }

    void ofTwoNotesWhoTypesInVainIsLedToTheLastOne()
    {
        CLMBookDoc* const dictionary = m_program->open(easton);
        dictionary->GoToSection(2);
        CLMBookDoc* const bible = openAt("John 3:16");
        const auto lines = bible->GetMainView()->findChildren<QLabel*>("problem");
        for (CLMBookDoc* const last : {dictionary, bible}) {
            // The note that should win is written second. When last is the dictionary the order is
            // Bible, dictionary; when it is the Bible the order is the reverse.
            for (CLMBookDoc* const written : {last == bible ? dictionary : bible, last}) {
                m_program->documents().activate(written);
                write(*written, "Loved");
                QTRY_VERIFY(paneOf(*written)->IsBegun());
            }
            // In both turns the letter is typed over the Bible's text, so only the order of
            // writing differs.
            m_program->documents().activate(bible);
            QWidget* const text = FindDocView<CLMView>(bible)->focusProxy();
            text->setFocus();
            QTest::keyClick(text, 'a');
            // A note in this window is named by its verse, one in another window by that window's
            // title.
            const QString told = last == bible ? "your note on Jn 3:16" : dictionary->GetTitle();
            QTRY_VERIFY(std::ranges::any_of(lines, [&](const QLabel* line) { return line->text().contains(told); }));
        }
    }

    void aNoteStaysWhileOneReadsInAnotherBible()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        const std::int32_t section = bible->GetLocation()->GetSection();
        write(*bible, "Loved");
        QTRY_VERIFY(paneOf(*bible)->IsBegun());
        FindDocView<CLMView>(bible)->focusProxy()->setFocus(); // to read
        m_program->open(webster);
        QTRY_VERIFY(!FindDocView<CLMView>(bible)->isVisible());
        // A reader elsewhere reports John 3:18, with no document named as the source. A window
        // without a begun note might go along; this pane has to stay where it is.
        emit LM::services().m_events->verseRead(BCV(43, 3, 18), nullptr, true);
        QCOMPARE(paneOf(*bible)->GetLocation()->GetSection(), section);
    }

    void aNoteStaysWhileTheTextIsScrolledToAnotherChapter()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        // The place is taken before the page turns, because stored(*bible) would afterwards look
        // at the new chapter.
        const std::shared_ptr<CLMBookLocation> place = bible->GetLocation();
        write(*bible, "Loved");
        askPage(*bible, "external.GoNextPage()"); // by the wheel
        QTRY_VERIFY(bible->GetLocation()->GetSection() != place->GetSection());
        // These letters are typed with the text at another chapter and still have to continue the
        // note at the first place.
        write(*bible, " first");
        QTRY_VERIFY_WITH_TIMEOUT(stored(*place).contains("Loved first"), patience);
    }

    void whoReadsOnAfterWritingIsAtTheVerseOfHisNote()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        m_program->resize(1200, 1000); // with room for the text above the note
        write(*bible, "Loved");
        // A positive value shows that the page knows its current verse; moving the marker relative
        // to it makes no sense before that.
        QTRY_VERIFY(askPage(*bible, "last").toInt() > 0);
        askPage(*bible, "moveMarker(last + 1)"); // by the wheel
        QTRY_COMPARE(bible->GetTitle(), "KJV - Jn 3:17");
        // The keys were in the note, so the command leads to the text, and the text returns from
        // 3:17 to the note's verse 3:16.
        m_program->commands().run(lm::addNoteCommand);
        QTRY_COMPARE(bible->GetTitle(), "KJV - Jn 3:16");
        // From now on the pane shows the notes of what he reads.
        askPage(*bible, "moveMarker(last + 1)");
        QTRY_COMPARE(bible->GetTitle(), "KJV - Jn 3:17");
        // The same movement as before now takes the pane along, since the reader has left the note
        // for the text.
        QCOMPARE(paneOf(*bible)->GetLocation()->GetSection(), bible->GetLocation()->GetSection());
    }

    void backAndForwardLeadToTheNoteThatOneHasBegun()
    {
        CLMBookDoc* const bible = openAt("John 3:14");
        m_program->resize(1200, 1000); // with room for the text above the note
        // Gives the history two places, 3:14 and 3:16. Scrolling to 3:17 later must not count as a
        // third.
        QVERIFY(QuickFind("John 3:16"));
        const std::int32_t section = bible->GetLocation()->GetSection();
        write(*bible, "Loved");
        QTRY_VERIFY(paneOf(*bible)->IsBegun());
        QTRY_VERIFY(askPage(*bible, "last").toInt() > 0);
        askPage(*bible, "moveMarker(last + 1)"); // by the wheel
        QTRY_COMPARE(bible->GetTitle(), "KJV - Jn 3:17");
        FindDocView<CLMUserBookTOCView>(bible)->setFocus(); // to look something up in the contents
        bible->GetCommands().at(lm::backCommand).run();
        QTRY_COMPARE(bible->GetTitle(), "KJV - Jn 3:14");
        // Forward has to lead to 3:16, where the note was begun, and not to 3:17, which was merely
        // scrolled to. Text and pane are both compared with it.
        bible->GetCommands().at(lm::forwardCommand).run();
        QCOMPARE(bible->GetLocation()->GetSection(), section);
        QCOMPARE(paneOf(*bible)->GetLocation()->GetSection(), section);
    }

    /// In the midst of a sentence he clicks into the text, does that, clicks into the pane again, and writes on.
    void hisLettersStayTogetherUntilHeNamesAnotherVerse_data()
    {
        // Each row is an action between two halves of a sentence. isNamed tells whether that
        // action names another verse, to which the second half then belongs, or just moves the
        // text.
        QTest::addColumn<Act>("act");
        QTest::addColumn<bool>("isNamed");
        const auto in = [](const char* script) -> Act {
            return [script](CLMBookDoc& bible) { askPage(bible, script); };
        };
        // Presses the key three times, as one press may not carry the text beyond the current
        // verse, and the test requires that the section changes.
        const auto press = [](int key) -> Act {
            return [key](auto&) {
                for (int i = 0; i < 3; ++i)
                    QTest::keyClick(QApplication::focusWidget(), Qt::Key(key));
            };
        };
        const auto run = [this](int command) -> Act {
            return [=, this](auto&) { m_program->commands().run(command); };
        };
        // Calls the page's own wheel handler with a made-up event; a negative wheelDelta means
        // turning towards the reader, which scrolls down.
        const Act wheel = in("{ LoadTime = 0; ScrollNextAnchor({ wheelDelta: -120, preventDefault() {} }); }");
        // A click on the words of the verse two places on. By itself it leaves the current section
        // alone, so the rows combine it with something that moves.
        const Act words = in("external.VerseClicked(getAnchorName(last + 2))");
        QTest::newRow("wheel") << wheel << false;
        QTest::newRow("scroll bar") << in("window.scrollTo(0, document.body.scrollHeight)") << false;
        QTest::newRow("wheel at the chapter's end") << in("external.GoNextPage()") << false;
        QTest::newRow("Page Down") << press(Qt::Key_PageDown) << false;
        QTest::newRow("blank") << press(Qt::Key_Space) << false;
        QTest::newRow("arrow") << press(Qt::Key_Down) << false;
        QTest::newRow("arrow of who listens") << Act([=](CLMBookDoc& bible) {
            FindDocView<CLMView>(&bible)->setAccessibleName("KJV"); // without a screen reader it has none
            press(Qt::Key_Down)(bible);
        }) << false;
        QTest::newRow("words, then wheel") << Act([=](CLMBookDoc& bible) { words(bible), wheel(bible); }) << false;
        QTest::newRow("wheel, then words") << Act([=](CLMBookDoc& bible) { wheel(bible), words(bible); }) << false;
        // Clicks just inside the rectangle of the verse's number. Unlike its words, the number
        // stands for the verse, so this counts as naming it.
        QTest::newRow("number") << in("{ const { left, top } = anchors[last + 2].querySelector('sup')"
                                      ".getBoundingClientRect(); document.dispatchEvent("
                                      "new MouseEvent('click', { clientX: left + 1, clientY: top + 2 })); }")
                                << true;
        // The wheel alone names nothing, but the command for a note does. The title is awaited
        // first, so that the command finds the text at 3:17.
        QTest::newRow("F4 after the wheel") << Act([=](CLMBookDoc& bible) {
            wheel(bible);
            QTRY_COMPARE(bible.GetTitle(), "KJV - Jn 3:17");
            run(lm::addNoteCommand)(bible);
        }) << true;
        QTest::newRow("F4 after a click on words") << Act([=](CLMBookDoc& bible) {
            words(bible);
            run(lm::addNoteCommand)(bible);
        }) << true;
        QTest::newRow("Ctrl+Down") << run(lm::nextSectionCommand) << true;
        QTest::newRow("Ctrl+L") << Act([](auto&) { QuickFind("John 3:20"); }) << true;
        QTest::newRow("link") << Act([](CLMBookDoc& bible) {
            const BCV verse(43, 3, 20, "KJV");
            const std::string url = MakeBcvUrl(kingJames, {verse, verse}, "");
            emit FindDocView<CLMView>(&bible)->linkClicked(QString::fromStdString(url));
        }) << true;
        // Passes in a location as another window does when it shows a verse, without a click in
        // this one.
        QTest::newRow("another window") << Act([](CLMBookDoc& bible) {
            const CLMBookReference place(BCV(43, 3, 20, "KJV"));
            bible.OnSync(std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(place)), false);
        }) << true;
    }
    void hisLettersStayTogetherUntilHeNamesAnotherVerse()
    {
        QFETCH(Act, act);
        QFETCH(bool, isNamed);
        CLMBookDoc* const bible = openAt("John 3:16");
        const std::shared_ptr<CLMBookLocation> begun = bible->GetLocation();
        write(*bible, "I was afraid of the ");
        // The spy has to listen before the keys leave the pane, or the signal could be missed.
        const QSignalSpy left(paneOf(*bible)->GetEditor(), &lm::HtmlEditor::textLeft);
        FindDocView<CLMView>(bible)->setFocus();
        // Waits until the editor has told that its text was left, so that the action finds a note
        // that is really interrupted.
        QTRY_VERIFY(!left.empty()); // no hand is faster
        act(*bible);
        QTRY_VERIFY(bible->GetLocation()->GetSection() != begun->GetSection());
        write(*bible, "dark.");
        // The place is copied here, after the action and the second half. A named verse is where
        // the text now stands; otherwise it is where the sentence began.
        const CLMBookLocation place = isNamed ? *bible->GetLocation() : *begun;
        QTRY_VERIFY_WITH_TIMEOUT(stored(place).contains("dark."), patience);
        QCOMPARE(stored(*begun).contains("dark."), !isNamed);
    }

    void aNewNoteIsAboutTheVerseThatWasClicked()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        const std::int32_t section = bible->GetLocation()->GetSection();
        // Takes the last line that the verse covers and clicks 9 pixels before its right end, at
        // half its height, so that the click hits words and not the number.
        askPage(*bible, "{ const line = [...getVerseRange(last + 2).getClientRects()].at(-1);"
                        "document.dispatchEvent(new MouseEvent('click', { clientX: line.right - 9,"
                        "clientY: (line.top + line.bottom) / 2 })); }");
        // The click is remembered but doesn't move the text; the command below makes use of it and
        // goes from 3:16 to 3:18.
        QCOMPARE(bible->GetLocation()->GetSection(), section);
        m_program->commands().run(lm::addNoteCommand);
        QTRY_COMPARE(bible->GetTitle(), "KJV - Jn 3:18");
        // So is the next one, also with this one in sight.
        write(*bible, "Condemned");
        // The keys are in the note, so this run leads back to the text at the same verse. After a
        // click on the verse two before it, the next run begins a note at 3:16.
        m_program->commands().run(lm::addNoteCommand);
        QCOMPARE(bible->GetTitle(), "KJV - Jn 3:18");
        askPage(*bible, "external.VerseClicked(getAnchorName(last - 2))");
        m_program->commands().run(lm::addNoteCommand);
        QTRY_COMPARE(bible->GetTitle(), "KJV - Jn 3:16");
        // Who clicks into an empty note means the same as by the key, and stays with one that is there.
        for (const char* const title : {"KJV - Jn 3:17", "KJV - Jn 3:17"}) {
            auto* const view = FindDocView<CLMView>(bible);
            view->setFocus();
            // A page that is still on its way to a verse hears no click.
            const auto click = [&] { askPage(*bible, "external.VerseClicked(getAnchorName(last + 1))"); };
            bool isHeard = false;
            // Clicks again until the view has heard it and then remembers this in isHeard, since
            // the macro evaluates its condition more than once.
            QTRY_VERIFY(isHeard || (click(), isHeard = view->HasClicked()));
            paneOf(*bible)->GetPage()->setFocus();
            QTRY_COMPARE(bible->GetTitle(), title);
            write(*bible, "Sent");
            QTRY_VERIFY_WITH_TIMEOUT(stored(*bible).contains("Sent"), patience);
            QCOMPARE(bible->GetTitle(), title);
        }
    }

    void whoComesBackToHisNoteAndWantsToWriteStaysInIt()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        write(*bible, "Loved");
        CLMBookDoc* const other = m_program->open(webster);
        // Changing windows gives the keys back to the note, so F4 finds the writer already in it
        // and must not take him out. The second turn shows that this holds again after writing.
        for (const char* const word : {" first", " and last"}) {
            m_program->documents().activate(other);
            m_program->documents().activate(bible);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_F4);
            QTest::keyClicks(QApplication::focusWidget(), word);
        }
        QTRY_COMPARE_WITH_TIMEOUT(noteText(*bible), "Loved first and last", patience);
        // Now he reads on.
        m_program->commands().run(lm::addNoteCommand);
        // Once he has written, the same command leads from the note to the text.
        QVERIFY(FindDocView<CLMView>(bible)->hasFocus());
    }

    void whoClicksForANoteWhileHeWritesItStaysInIt()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        write(*bible, "Loved");
        QTest::mouseClick(m_program->windowHandle(), Qt::LeftButton, {}, QPoint(m_program->width() / 2, 3));
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_F24); // the program asks the page
        // The click on the window makes the reader's wish look new, but the keys are still in the
        // note. The command must leave them there, so " so" lands behind "Loved".
        m_program->commands().run(lm::addNoteCommand);
        QTest::keyClicks(QApplication::focusWidget(), " so");
        QTRY_COMPARE_WITH_TIMEOUT(noteText(*bible), "Loved so", patience);
    }

    void whoHitsTheMarkOfANoteWritesInItByTheKey()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        auto* const view = FindDocView<CLMView>(bible);
        write(*bible, "Loved");
        // The note has to be in the store first, because its id is fetched from there below and
        // the result is used without a check.
        QTRY_VERIFY_WITH_TIMEOUT(stored(*bible).contains("Loved"), patience);
        m_program->commands().run(lm::addNoteCommand);
        QTRY_VERIFY(view->hasFocus());
        view->EditNote(notes().GetSectionNotesAt(*bible->GetLocation())->GetId()); // by a click
        // The click on the mark has already opened the note. The key pressed out of habit must not
        // close it again; only the run after writing leads to the text.
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_F4);
        QTest::keyClicks(QApplication::focusWidget(), " first");
        QTRY_VERIFY_WITH_TIMEOUT(stored(*bible).contains("Loved first"), patience);
        m_program->commands().run(lm::addNoteCommand);
        QVERIFY(view->hasFocus());
    }

    void aPlaceTypedElsewhereIsForTheBibleThatHeReads()
    {
        openAt("John 3:16"); // the default one
        CLMBookDoc* const read = m_program->open(webster);
        QVERIFY(QuickFind("John 3:17"));
        write(*read, "Sent");
        m_program->open(easton);
        // Typed in the dictionary, the place can't be shown there. It has to go to Webster, which
        // was read last, and not to the King James, which is open too.
        QVERIFY(QuickFind("John 3:18"));
        QCOMPARE(m_program->documents().active(), read);
        QCOMPARE(read->GetTitle(), "WBS - Jn 3:18");
    }

    void otherWindowsFollowToTheVerseOfTheNote()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        const CLMBookDoc* const other = m_program->open(webster);
        m_program->documents().activate(bible);
        const auto scroll = [&] { askPage(*bible, "moveMarker(verses.indexOf(17))"); };
        // The comma expression scrolls and then yields false, so the macro looks at the title
        // again and repeats the scrolling until it has worked.
        QTRY_VERIFY(bible->GetTitle() == "KJV - Jn 3:17" || (scroll(), false)); // it may still be on its way
        // Scrolling alone doesn't take the other window along; beginning a note at the verse does.
        QCOMPARE(other->GetTitle(), "WBS - Jn 3:16");
        m_program->commands().run(lm::addNoteCommand);
        QTRY_COMPARE(other->GetTitle(), "WBS - Jn 3:17");
    }

    void whoClicksWhereTheNoteWillStandWritesInIt()
    {
        const CLMBookDoc* const bible = openAt("John 3:16");
        // The setting has to be on before the second window opens, since that window is meant to
        // have a place for a note but no pane yet.
        CLMSettings::Instance()->m_showinlinenotes = true;
        const auto restore = qScopeGuard([] { CLMSettings::Instance()->m_showinlinenotes = false; });
        auto* const other = dynamic_cast<CLMBookDoc*>(m_program->documents().open(bible->GetPathName()));
        QVERIFY(other && !paneOf(*other));
        QWidget* const window = other->GetMainView();
        // A point near the lower right corner, where the note will stand. childAt() finds the
        // widget there, and mapFrom() turns the point into that widget's own coordinates for the
        // click.
        const QPoint place = window->rect().bottomRight() - QPoint(50, 30);
        QWidget* const clicked = window->childAt(place);
        QTest::mouseClick(clicked, Qt::LeftButton, {}, clicked->mapFrom(window, place));
        // The letters follow the click at once, without waiting for a pane, so they have to be
        // kept until the editor is ready.
        QTest::keyClicks(QApplication::focusWidget(), "Early");
        QTRY_VERIFY_WITH_TIMEOUT(stored(*other).contains("Early"), patience);
    }

    void aSizeIsTypedInItsBox()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        write(*bible, "Loved");
        // The whole text is selected, so the size chosen in the box applies to words that are
        // already there.
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_A, Qt::ControlModifier);
        QComboBox* const sizes = paneOf(*bible)->findChild<lm::FontControls*>()->findChildren<QComboBox*>().back();
        sizes->setFocus();
        QTest::keyClicks(sizes, "20"); // 18 is nearest
        // Typing digits must not send the keys back to the note; only Return applies the size.
        QCOMPARE(QApplication::focusWidget(), sizes);
        QTest::keyClick(sizes, Qt::Key_Return);
        // In HTML, size 5 is 24 pixels, which is 18 points at 96 dots per inch, the nearest to the
        // 20 that was typed.
        QTRY_VERIFY_WITH_TIMEOUT(stored(*bible).contains("size=\"5\""), patience);
        QVERIFY(stored(*bible).contains("Loved"));
    }

    void whoLeavesAListOfFontsWritesOn()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        write(*bible, "For");
        for (QComboBox* const box : paneOf(*bible)->findChild<lm::FontControls*>()->findChildren<QComboBox*>()) {
            box->setFocus();
            box->showPopup();
            QTest::keyClick(box->view(), Qt::Key_Escape);
            m_program->activateWindow(); // as screens do it when a list closes
            // The box had the keys, so closing its list has to return them to the page and not to
            // the box.
            QTRY_VERIFY(paneOf(*bible)->GetPage()->isAncestorOf(QApplication::focusWidget()));
            QTest::keyClicks(QApplication::focusWidget(), "ever");
        }
        // "For" is followed by one "ever" from each box, so the expected text counts on two boxes.
        QTRY_VERIFY_WITH_TIMEOUT(stored(*bible).contains("Foreverever"), patience);
    }

    /// A page that doesn't know it has the keys takes no letters with accents.
    void whoChoosesASizeFromItsListWritesOn()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        write(*bible, "For");
        QComboBox* const sizes = paneOf(*bible)->findChild<lm::FontControls*>()->findChildren<QComboBox*>().back();
        QTest::mouseClick(sizes, Qt::LeftButton);
        QTRY_VERIFY(sizes->view()->isVisible());
        QTest::keyClick(sizes->view(), Qt::Key_Down);
        QTest::keyClick(sizes->view(), Qt::Key_Return);
        // Checked without waiting: choosing an entry doesn't move the keys by itself, and it is
        // the window's activation that brings them back.
        QVERIFY(!paneOf(*bible)->GetPage()->isAncestorOf(QApplication::focusWidget())); // while the list closes
        m_program->activateWindow(); // as screens do it when a list closes
        QTRY_VERIFY(paneOf(*bible)->GetPage()->isAncestorOf(QApplication::focusWidget()));
        // A widget with the focus isn't enough; the document inside has to know of it too, so the
        // page itself is asked.
        QTRY_VERIFY(askNote(*bible, "document.hasFocus()").toBool());
        QTest::keyClicks(QApplication::focusWidget(), "ever");
        // The new letters have to stand within the font tag of the chosen size and not behind it.
        QTRY_VERIFY_WITH_TIMEOUT(stored(*bible).contains("ever</font>"), patience);
    }

    void olderNotesHaveTheLettersThatOneWantsNow()
    {
        const auto restore = qScopeGuard([] { CLMSettings::Instance()->m_bookfontsize = 171; });
        CLMBookDoc* const bible = openAt("John 3:16");
        write(*bible, "Loved");
        QTRY_VERIFY_WITH_TIMEOUT(stored(*bible).contains("size=\"3\""), patience);
        const auto normal = [bible] {
            return paneOf(*bible)->GetPage()->settings()->fontSize(QWebEngineSettings::DefaultFontSize);
        };
        // A note in size 3, the normal one in HTML, is shown at the default of 16 pixels.
        QCOMPARE(normal(), 16);
        CLMSettings::Instance()->m_bookfontsize = 168;
        paneOf(*bible)->TakeNewStyles();
        // Size 5 is one and a half times the normal size, so raising the default to 16 * 1.5 = 24
        // shows the old size 3 as large as new letters.
        QCOMPARE(normal(), 24);
        QVERIFY(QuickFind("John 3:17"));
        write(*bible, "Sent");
        QTRY_VERIFY_WITH_TIMEOUT(stored(*bible).contains("size=\"5\""), patience);
        paneOf(*bible)->TakeNewStyles();
        // This note is stored with size 5 already. With a default of 24 it would be enlarged
        // twice, so the default goes back to 16.
        QCOMPARE(normal(), 16); // its own are large
    }

    void theLastLettersGoWhereTheyWereWritten()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        write(*bible, "For");
        // A copy, as the document's own location moves on to 3:17 before the check.
        const CLMBookLocation section = *bible->GetLocation();
        write(*bible, "ever"); // the page tells of it when the reader has gone on
        QVERIFY(QuickFind("John 3:17"));
        QTRY_VERIFY_WITH_TIMEOUT(stored(section).contains("Forever"), patience);
        QVERIFY(stored(*bible).isEmpty());
    }

    void notesThatCantBeStoredWaitEachAtItsVerse()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        const QString file = notes().GetPath();
        // With its file gone, the store can't take the notes, which then have to wait in memory.
        QVERIFY(QFile::rename(file, file + ".away"));
        write(*bible, "Loved");
        const CLMBookLocation first = *bible->GetLocation();
        QVERIFY(QuickFind("John 3:17"));
        QTRY_COMPARE_WITH_TIMEOUT(noteText(*bible), "", patience);
        write(*bible, "Sent");
        const CLMBookLocation second = *bible->GetLocation();
        QVERIFY(QuickFind("John 3:16"));
        // The text comes from what is waiting, as nothing was stored. The third verse has to be
        // empty, so a waiting text doesn't follow the reader around.
        QTRY_COMPARE_WITH_TIMEOUT(noteText(*bible), "Loved", patience);
        QVERIFY(QuickFind("John 3:18"));
        QTRY_COMPARE_WITH_TIMEOUT(noteText(*bible), "", patience);

        // Gathers the text of the dialog's labels and cancels it. The answer is arranged before
        // the call that asks.
        QString question;
        answerDialog([&question](QDialog& dialog) {
            for (const QLabel* const text : dialog.findChildren<QLabel*>())
                question += text->text();
            dialog.done(lm::idCancel);
        });
        // Cancelling means staying, so the function has to return false, and the question has to
        // name both verses that would be lost.
        QVERIFY(!lm::canLeaveWaitingTexts(m_program.get()));
        QVERIFY2(question.contains("3:16") && question.contains("3:17"), qPrintable(question));

        // Once the file is back, both notes have to reach the store without a key or a command.
        QVERIFY(QFile::rename(file + ".away", file));
        QTRY_VERIFY_WITH_TIMEOUT(stored(first).contains("Loved") && stored(second).contains("Sent"), patience);
        QTRY_VERIFY(WrittenText::GetWaiting().empty());
        // Each text has to be at its own verse, and 3:18, where nothing was typed, must have no
        // note.
        QVERIFY(!stored(second).contains("Loved") && stored(*bible).isEmpty());
    }

    void aNoteThatMadeRoomForTheTextComesAtOnce()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        write(*bible, "Loved");
        // At this height there is no room for both parts, so with the keys in the text the pane
        // shrinks to nothing.
        m_program->resize(m_program->width(), 200);
        bible->GetMainView()->setFocus();
        QTRY_COMPARE(paneOf(*bible)->height(), 0);
        QAction* const notes = m_program->commands().action(lm::noteBarCommand);
        // A pane without height counts as closed in the menu. If the action were still checked,
        // triggering it would close the pane instead of bringing it back.
        QTRY_VERIFY(!notes->isChecked());
        notes->trigger();
        QTRY_VERIFY(paneOf(*bible)->height() > 0 && notes->isChecked());
    }

    void everyWindowAtTheVerseShowsIt()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        // Opening by path gives a second document of the same book, whereas the test needs two
        // windows on one verse; the next line makes sure of it.
        auto* const other = dynamic_cast<CLMBookDoc*>(m_program->documents().open(bible->GetPathName()));
        QVERIFY(other && other != bible);
        m_program->dockView(other);
        QVERIFY(QuickFind("John 3:16"));
        m_program->documents().activate(other);
        // The other window shows its pane before anything is written, so what appears there later
        // has to come from the writing and not from loading.
        m_program->commands().run(lm::noteBarCommand);
        QTRY_VERIFY_WITH_TIMEOUT(paneOf(*other), patience);
        m_program->documents().activate(bible);
        write(*bible, "Seen");
        QTRY_COMPARE_WITH_TIMEOUT(noteText(*other), "Seen", patience);
    }

    void twoWindowsWriteOneNote()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        auto* const other = dynamic_cast<CLMBookDoc*>(m_program->documents().open(bible->GetPathName()));
        m_program->dockView(other);
        QVERIFY(QuickFind("John 3:16"));
        m_program->documents().activate(other);
        m_program->commands().run(lm::noteBarCommand);
        QTRY_VERIFY_WITH_TIMEOUT(paneOf(*other), patience);
        m_program->documents().activate(bible);
        m_program->commands().run(lm::addNoteCommand);
        QTRY_VERIFY_WITH_TIMEOUT(paneOf(*bible), patience);
        // Goes straight to the page and types, without the waiting in write(), so that the windows
        // take turns as quickly as possible.
        const auto type = [](const CLMBookDoc& document, const QString& words) {
            paneOf(document)->GetPage()->setFocus();
            QTest::keyClicks(QApplication::focusWidget(), words);
        };
        QString all;
        for (int i = 0; i < 20; ++i) {
            const QString word = QString("w%1.").arg(i);
            // Even numbers go to the first window and odd ones to the second, so the note should
            // read "w0.w1.w2." and so on to "w19.".
            type(i % 2 ? *other : *bible, word);
            all += word;
        }
        // Both editors are saved by hand, so the check right after it needs no waiting. The words
        // have to be found in one piece, which shows that neither window overwrote the other.
        QVERIFY(paneOf(*bible)->GetEditor()->Save() && paneOf(*other)->GetEditor()->Save());
        QVERIFY2(stored(*bible).contains(all), qPrintable(stored(*bible)));
    }

    void whoLooksAPassageUpBesideHisNoteWritesOn()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        auto* const other = dynamic_cast<CLMBookDoc*>(m_program->documents().open(bible->GetPathName()));
        m_program->dockView(other);
        QVERIFY(QuickFind("John 3:16"));
        m_program->documents().activate(bible);
        // The blank after the reference ends it, and the page then turns it into a link, which is
        // awaited next.
        write(*bible, "John 4:2 ");
        waitUntil([&] { return askNote(*bible, "document.links.length").toInt() == 1; });
        const int left = askNote(*bible, "document.links[0].getBoundingClientRect().left").toInt();
        const int top = askNote(*bible, "document.links[0].getBoundingClientRect().top").toInt();
        // The link's corner is asked of the page, and the click lands 9 pixels inside it. With
        // Ctrl held, a click follows the link instead of placing the caret.
        QTest::mouseClick(QApplication::focusWidget(), Qt::LeftButton, Qt::ControlModifier, {left + 9, top + 9});
        QTRY_VERIFY_WITH_TIMEOUT(other->GetLocation()->GetSection() != bible->GetLocation()->GetSection(), patience);
        // The passage has opened in the other window, and the keys must still be in the note, as
        // the focus isn't set here.
        QTest::keyClicks(QApplication::focusWidget(), "says");
        // simplified() evens out the whitespace, which an editor may store in another form beside
        // a link.
        QTRY_COMPARE_WITH_TIMEOUT(noteText(*bible).simplified(), "John 4:2 says", patience);
    }

    void whoLooksSomethingUpElsewhereComesBackToHisNote()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        CLMBookDoc* const other = m_program->open(webster);
        const auto goThere = [&](const QString& verse) {
            m_program->documents().activate(other);
            QVERIFY(QuickFind(verse));
        };
        m_program->documents().activate(bible);
        write(*bible, "Lov");
        const CLMBookLocation begun = *bible->GetLocation();
        goThere("John 4:2");
        // The other window has gone to John 4:2, but this one has an unfinished note with the keys
        // in it and stays.
        QCOMPARE(bible->GetTitle(), "KJV - Jn 3:16");
        m_program->documents().activate(bible);
        QTest::keyClicks(QApplication::focusWidget(), "ed");
        QTRY_VERIFY_WITH_TIMEOUT(stored(begun).contains("Loved"), patience);

        // He sees why he is still here, and how to go along.
        QPushButton* way = nullptr;
        for (auto* const button : bible->GetMainView()->findChildren<QPushButton*>())
            if (button->text() == "Go to John 4:2" && button->isVisible())
                way = button;
        QVERIFY(way);
        // Widgets that take no keys are skipped, as Tab does, to find out what really comes after
        // the button.
        const QWidget* next = way->nextInFocusChain();
        while (next->focusPolicy() == Qt::NoFocus)
            next = next->nextInFocusChain();
        QVERIFY(FindDocView<CLMView>(bible)->isAncestorOf(next)); // Shift+Tab leads there from the text
        // Going along is left to the reader: the button does what the window held back and then
        // disappears.
        way->click();
        QCOMPARE(bible->GetTitle(), "KJV - Jn 4:2");
        QVERIFY(!way->isVisible());

        // Where he has written nothing, or reads on, the window follows as ever.
        goThere("John 3:17");
        QCOMPARE(bible->GetTitle(), "KJV - Jn 3:17");
        m_program->documents().activate(bible);
        write(*bible, "Sent");
        // With the keys in the text he is reading and no longer writing, so a note at the verse
        // doesn't hold the window.
        FindDocView<CLMView>(bible)->setFocus();
        goThere("John 3:18");
        QCOMPARE(bible->GetTitle(), "KJV - Jn 3:18");
    }

    void aLinkIsFollowedByKeys()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        write(*bible, "John 4:2 says");
        QTRY_COMPARE_WITH_TIMEOUT(askNote(*bible, "document.links.length").toInt(), 1, patience);
        const int section = bible->GetLocation()->GetSection();
        // Home and Right put the caret inside the link, where Ctrl+Return can follow it.
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Home);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Right);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return, Qt::ControlModifier);
        QTRY_VERIFY_WITH_TIMEOUT(bible->GetLocation()->GetSection() != section, patience);

        m_program->commands().run(lm::backCommand);
        // Going back has to restore the keys as well as the verse, since the next letters are
        // typed without touching the pane.
        QCOMPARE(bible->GetLocation()->GetSection(), section);
        QTest::keyClicks(QApplication::focusWidget(), " more");
        QTRY_VERIFY_WITH_TIMEOUT(noteText(*bible).contains("more"), patience);
        QVERIFY(QuickFind("John 4:3")); // so is a place that one types
        m_program->commands().run(lm::backCommand);
        QCOMPARE(bible->GetLocation()->GetSection(), section);
        QTest::keyClicks(QApplication::focusWidget(), " still");
        QTRY_VERIFY_WITH_TIMEOUT(noteText(*bible).contains("still"), patience);
    }

    void whoClosesABibleByMistakeIsBackAtItsVerse()
    {
        // The note keeps the King James at 3:14, a different verse from the one Webster is sent
        // to. So the title after reopening tells whether Webster remembered its own place.
        write(*openAt("John 3:14"), "It stays there");
        CLMDocBase* const other = OpenBookById(webster);
        QVERIFY(QuickFind("John 3:16"));
        const QString title = other->GetTitle();
        QVERIFY(m_program->documents().close(other));
        QCOMPARE(OpenBookById(webster)->GetTitle(), title);
    }

    void closingKeepsTheLastWords()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        write(*bible, "Last");
        // Closing follows the last key directly, so it has to fetch what the page hasn't passed on
        // yet.
        QVERIFY(m_program->documents().closeAll());
        QCOMPARE(notes().GetNotesInRange(kingJames).size(), 1u);
        // An empty text makes write() delete the whole note, and closing then has to remove it
        // from the store instead of keeping an empty one.
        write(*openAt("John 3:16"), "");
        QVERIFY(m_program->documents().closeAll());
        QVERIFY2(notes().GetNotesInRange(kingJames).empty(), "a note without a word is none");
    }

    void aWindowWithChangesAsksBeforeItGoes()
    {
        CLMHtmlEditWindow window;
        window.SetHtml("<p>God</p>");
        window.show();
        QTRY_VERIFY(window.isActiveWindow() && QApplication::focusWidget());
        QTest::keyClicks(QApplication::focusWidget(), " loved");
        // Arranged before reject(), which asks about the changes. The answer Yes turns the refusal
        // into acceptance, and GetHtml() gives the new text.
        answerDialog([](QDialog& question) { question.done(lm::idYes); });
        window.reject();
        QCOMPARE(window.result(), int(QDialog::Accepted));
        QVERIFY2(window.GetHtml().contains("loved"), qPrintable(window.GetHtml()));
    }

    void aSecondNoteIsKeptWhileItIsWritten()
    {
        CLMBookDoc* const bible = openAt("John 3:16");
        CLMNote first(*bible->GetLocation(), "First");
        CLMNote second(*bible->GetLocation(), "Second");
        // Two notes lie on the same section. The second one is opened by its id in a window of its
        // own.
        QVERIFY(notes().UpdateNote(first) && notes().UpdateNote(second));
        const auto text = [&] { return QString::fromStdString(notes().GetNote(second.GetId())->GetText()); };
        QString kept;
        // Runs while the window for the note is open. It types, waits until the store has the
        // letters, and arranges the answer No before closing, so that the question finds it.
        answerDialog([&](QDialog& window) {
            waitUntil([&] { return window.isActiveWindow() && QApplication::focusWidget(); });
            QTest::keyClicks(QApplication::focusWidget(), "More");
            waitUntil([&] { return text().contains("More"); });
            kept = text();
            answerDialog([](QDialog& question) { question.done(lm::idNo); });
            window.reject();
        });
        FindDocView<CLMView>(bible)->EditNote(second.GetId());
        // kept was read while the window was open and shows that the text was stored during
        // writing. After No the store has to have the old text again.
        QVERIFY2(kept.contains("More"), qPrintable(kept));
        QCOMPARE(text(), "Second");
    }

    void aLowWindowHasRoomForTheNoteOrTheText()
    {
        m_program->resize(900, 180);
        CLMBookDoc* const bible = openAt("John 3:16");
        const QWidget* const text = FindDocView<CLMView>(bible);
        constexpr int line = 30;
        // The command is run twice in each turn: first the note takes the room from the text, then
        // the text takes it back. The second turn shows that nothing has shifted, with the verse
        // still 3:16.
        for (int i = 0; i < 2; ++i) {
            m_program->commands().run(lm::addNoteCommand);
            waitUntil([&] { return paneOf(*bible) && paneOf(*bible)->height() > line && text->height() < line; });
            QTest::qWait(200); // the page, which nobody sees, must not take another verse for the current one
            m_program->commands().run(lm::addNoteCommand);
            waitUntil([&] { return text->height() > line; });
            QCOMPARE(bible->GetTitle(), "KJV - Jn 3:16");
        }
    }

    void theAnnotationLibraryFindsANoteThatHasGoneToANewEdition()
    {
        CLMNote loved({kingJames, 3}, "Loved");
        QVERIFY(notes().UpdateNote(loved));
        CLMDocBase* const library = OpenDocumentByType(dtAnnotationLibrary, nullptr);
        // The note moves after the library has opened, so its list was made with the King James.
        // Showing the note by its id has to find it in Webster all the same.
        QVERIFY(notes().MoveMarks(kingJames, webster)); // its list is still to hear of it
        library->ShowLocation(std::make_shared<CLMAnnotLibLocation>(loved.GetId()));
        const auto* const pane = library->GetMainView()->findChild<CLMHtmlEditorPane*>();
        QVERIFY(pane->GetLocation());
        QCOMPARE(pane->GetLocation()->GetBookId(), webster);
    }

    void backLeadsFromANotesVerseToTheAnnotationLibrary()
    {
        CLMNote loved({kingJames, 3}, "Loved");
        QVERIFY(notes().UpdateNote(loved));
        CLMDocBase* const library = OpenDocumentByType(dtAnnotationLibrary, nullptr);
        library->ShowLocation(std::make_shared<CLMAnnotLibLocation>(loved.GetId()));
        m_program->commands().run(lm::sourceBookCommand);
        QVERIFY(GetActiveDocument() != library);
        m_program->commands().run(lm::backCommand);
        QCOMPARE(GetActiveDocument(), library);
    }

    void whoClicksANoteInTheAnnotationLibraryWritesInIt()
    {
        CLMNote loved({kingJames, 3}, "Loved");
        QVERIFY(notes().UpdateNote(loved));
        CLMDocBase* const library = OpenDocumentByType(dtAnnotationLibrary, nullptr);
        library->ShowLocation(std::make_shared<CLMAnnotLibLocation>(loved.GetId()));
        auto* const tree = library->GetMainView()->findChild<QTreeWidget*>();
        tree->setFocus();
        QTRY_VERIFY(tree->hasFocus());
        // The click hits the entry that is current already, so it can't count on a change of the
        // selection to move the keys.
        QTest::mouseClick(tree->viewport(), Qt::LeftButton, {}, tree->visualItemRect(tree->currentItem()).center());
        // As in the contents of a book, each letter goes to the widget that has the keys at that
        // moment.
        for (const char letter : {'x', 'y'})
            QTest::keyClick(QApplication::focusWidget(), letter);
        QTRY_COMPARE_WITH_TIMEOUT(stored({kingJames, 3}), "Lovedxy", patience);

        // From here Escape leads back to the tree, as the library has no text beside the note.
        // Reached by key, the tree keeps the letters.
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape);
        QTRY_VERIFY(tree->hasFocus());
        QTest::keyClick(tree, 'a');
        QVERIFY(tree->hasFocus()); // letters look for names
    }

    void aNoteIsWrittenOnWhereANewPrintingHasIt()
    {
        CLMNote loved({kingJames, 3}, "Loved");
        CLMNote world({kingJames, 4}, "World");
        QVERIFY(notes().UpdateNote(loved) && notes().UpdateNote(world));
        CLMDocBase* const library = OpenDocumentByType(dtAnnotationLibrary, nullptr);
        library->ShowLocation(std::make_shared<CLMAnnotLibLocation>(loved.GetId()));
        auto* const pane = library->GetMainView()->findChild<CLMHtmlEditorPane*>();
        // The pane belongs to the library and not to a book, so write() of the class, which looks
        // for a book's pane, can't be used.
        const auto write = [&](const QString& text) {
            pane->setFocus();
            QTRY_VERIFY_WITH_TIMEOUT(pane->GetPage()->hasFocus(), patience);
            QTest::keyClicks(QApplication::focusWidget(), text);
        };
        m_program->commands().run(lm::addNoteCommand);
        QTRY_VERIFY_WITH_TIMEOUT(pane->GetPage()->hasFocus(), patience);
        write(" first");
        // Moves both notes one section on, from 3 to 4 and from 4 to 5. The first note thus comes
        // to the place that the second had, where a pane that went by its section would write into
        // the wrong one.
        std::vector<CLMAnnotationStore::Mark> marks;
        for (const CLMNote& note : {loved, world})
            marks.push_back({.kind = CLMAnnotationStore::Mark::Kind::Note,
                             .id = note.GetId(),
                             .section = note.GetSectionKey() + 1});
        // The marks are placed right after typing, so the last letters may still be on their way
        // and have to follow the note.
        QVERIFY(notes().PlaceMarks(marks, "with a preface"));
        QTRY_COMPARE_WITH_TIMEOUT(pane->GetLocation()->GetSection(), 4, patience);
        write(" always");
        QTRY_COMPARE_WITH_TIMEOUT(stored({kingJames, 4}), "Loved first always", patience);
        QCOMPARE(stored({kingJames, 5}), "World");
        // Still two: the move must not leave a copy behind at the old section.
        QCOMPARE(notes().GetNotesInRange(kingJames).size(), 2u);
    }

    void aBegunNoteIsWrittenOnWhenANewEditionComes_data()
    {
        QTest::addColumn<QStringList>("verses");
        QTest::addColumn<QString>("place");
        QTest::addColumn<bool>("isEmptied");
        // A verse is put in before the others, so the words of the note's verse go from 4:3 to
        // 4:4, and the note goes with them.
        QTest::newRow("with a verse more, while he looks at another one")
            << QStringList{"Now Jacob's well was there", woman, drink, disciples} << "WBS - Jn 4:4" << false;
        // The note's verse is missing from the new edition, so the window is expected at 4:1, the
        // verse that he was looking at.
        QTest::newRow("without the verse") << QStringList{woman, drink} << "WBS - Jn 4:1" << false;
        QTest::newRow("and emptied") << QStringList{woman, drink} << "WBS - Jn 4:1" << true;
    }
    void aBegunNoteIsWrittenOnWhenANewEditionComes()
    {
        QFETCH(QStringList, verses);
        QFETCH(bool, isEmptied);
        const LM::CLMGlobalObjects& services = LM::services();
        const QString file = services.m_library->FindBook(webster)->LOCATION;
        // Webster's own file is put aside, as the test writes its small editions in the same
        // place, and it is put back at the end.
        QVERIFY(QFile::rename(file, file + ".kept"));
        // Writes an edition with a title, chapter 4 of John and the given verses, numbered from 1
        // in their order, and then makes the program show it.
        const auto print = [&file](const QStringList& verses) {
            lm::ZidWriter writer({.id = webster,
                                  .kind = lm::ZidWriter::Kind::Verses,
                                  .title = "Webster",
                                  .abbreviation = "WBS",
                                  .category = "Bibles",
                                  .syncType = "verse"});
            // The writer's number for John, which differs from the 43 that BCV takes.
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
        // Carries the marks over to the edition that is now in the cache. It is run for the first
        // edition too, so that the second has something to be compared with.
        const auto followPrinting = [&services] {
            const CLMBookPtr book = services.m_bookCache->GetBook(webster);
            const std::string printing = services.m_bookCache->GetPrinting(webster);
            lm::outlineOf(*services.m_annotations, *book, printing);
            lm::followNewPrinting(*services.m_annotations, *book, printing);
            services.m_annotations->Finish();
        };
        print({woman, drink, disciples});
        CLMBookDoc* const bible = m_program->open(webster);
        QVERIFY(QuickFind("John 4:3"));
        waitUntil([&] { return pageText(*bible).contains("disciples"); });
        write(*bible, "Loved");
        QTRY_VERIFY_WITH_TIMEOUT(stored(*bible).contains("Loved"), patience);
        // The id is kept, because the note may change its section with the new edition while its
        // id stays.
        const std::int32_t note = notes().GetSectionNotesAt(*bible->GetLocation())->GetId();
        followPrinting();
        auto* const text = FindDocView<CLMView>(bible);
        // Tells the view that the text has moved two sections up, as scrolling does. The note
        // stays at 4:3 while the title says 4:1.
        text->AnchorChanged(bible->GetBook()->GetStructure()->GetAnchor(bible->GetLocation()->GetSection() - 2), false);
        QCOMPARE(bible->GetTitle(), "WBS - Jn 4:1");

        print(verses);
        followPrinting();
        // QTEST compares with the column of that name directly, which is why "place" isn't fetched
        // above.
        QTEST(bible->GetTitle(), "place");
        // The note has to be open for writing still, also if its verse is gone.
        QVERIFY(paneOf(*bible)->IsBegun());
        if (isEmptied) {
            write(*bible, "");
            // An emptied note whose verse is missing has nothing left to stand for: the pane gives
            // up the keys, the old verse leaves the page, and the store drops the note.
            QTRY_VERIFY_WITH_TIMEOUT(!paneOf(*bible)->isAncestorOf(QApplication::focusWidget()), patience);
            waitUntil([&] { return !pageText(*bible).contains(disciples); });
            QTRY_VERIFY_WITH_TIMEOUT(!notes().GetNote(note), patience);
            // The test's edition has to be removed first, because QFile::rename() doesn't
            // overwrite a file that exists.
            QVERIFY(QFile::remove(file) && QFile::rename(file + ".kept", file));
            return ShowNewPrinting(webster);
        }
        // Typed without setting the focus, so the keys have to have stayed in the note through the
        // change of editions.
        QTest::keyClicks(QApplication::focusWidget(), " first");
        const auto written = [note] { return QString::fromStdString(notes().GetNote(note)->GetText()); };
        QTRY_VERIFY_WITH_TIMEOUT(written().contains("Loved first"), patience);
        text->setFocus();
        QTEST(bible->GetTitle(), "place");
        // Waits for the page of the new edition: its last verse has to be there, and the words of
        // the note's verse just if this edition has them.
        waitUntil([&] {
            const QString page = pageText(*bible);
            return page.contains(verses.back()) && page.contains(disciples) == verses.contains(disciples);
        });
        QVERIFY(QFile::remove(file) && QFile::rename(file + ".kept", file));
        ShowNewPrinting(webster);
    }

private:
    static inline const QString woman = "There cometh a woman of Samaria to draw water",
                                drink = "Jesus saith unto her, Give me to drink",
                                disciples = "For his disciples were gone away unto the city to buy meat";

    /// Other tests are busy with pages too.
    static constexpr int patience = 30000;

    template <class Condition>
    static void waitUntil(Condition condition)
    {
        bool isMet = false; // a busy page may not answer a second time
        QTRY_VERIFY_WITH_TIMEOUT(isMet = isMet || condition(), patience);
    }

    static CLMAnnotationStore& notes() { return *LM::services().m_annotations; }
    // Null as long as the document has no pane for notes, which tests use to learn whether one has
    // been opened.
    static CLMHtmlEditorPane* paneOf(const CLMBookDoc& document) { return FindDocView<CLMHtmlEditorPane>(&document); }

    CLMBookDoc* openAt(const QString& verse)
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        QuickFind(verse);
        // Waits for the text of the page, so that scripts sent to it afterwards find their verses.
        waitUntil([&] { return pageText(*bible).contains("KJV verse"); });
        return bible;
    }

    // A missing note and one without text both give an empty string, so isEmpty() covers either
    // case.
    static QString stored(const CLMBookLocation& section)
    {
        const auto note = notes().GetSectionNotesAt(section);
        return note ? QString::fromStdString(note->GetText()) : QString();
    }
    // Goes by where the text stands now. If it has scrolled away from the note, the location has
    // to be taken beforehand and given to the other overload.
    static QString stored(const CLMBookDoc& document) { return stored(*document.GetLocation()); }

    /// What the note's page answers.
    static QVariant askNote(const CLMBookDoc& document, const QString& script)
    {
        const auto ask = [&](const auto& take) { paneOf(document)->GetPage()->page()->runJavaScript(script, take); };
        // Waits 30000 / 30 = 1000 ms for one answer. Without one it gives an invalid QVariant,
        // which reads as 0, false or an empty string, so a polling caller just asks again.
        return waitForAnswer<QVariant>(ask, patience / 30).value_or(QVariant());
    }

    static QString noteText(const CLMBookDoc& document)
    {
        return askNote(document, "document.body.innerText").toString().trimmed();
    }

    /// By keys, as scripts of the test could come behind them; an empty text takes the whole note away.
    void write(const CLMBookDoc& document, const QString& text)
    {
        // An open pane is left alone, since the command would move the keys or choose another
        // verse; the text then continues the note that is there.
        if (!paneOf(document))
            m_program->commands().run(lm::addNoteCommand);
        // The pane is checked first because askNote() follows its pointer. The editor's function
        // exists once the page's script has run, and from then on keys are taken.
        waitUntil([&] { return paneOf(document) && askNote(document, "Boolean(window.runEditorCommand)").toBool(); });
        paneOf(document)->GetPage()->setFocus();
        if (!text.isEmpty())
            return QTest::keyClicks(QApplication::focusWidget(), text);
        // There has to be a text to take away, so an empty argument needs a note with words;
        // deleting before they are loaded would change nothing.
        waitUntil([&] { return !noteText(document).isEmpty(); });
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_A, Qt::ControlModifier);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Delete);
    }
};

int main(int argc, char** argv)
{
    return runTest<NotesTest>(argc, argv);
}
#include "NotesTest.moc"
