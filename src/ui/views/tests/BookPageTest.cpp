/*
 * Opens books in a running program and checks that a page, its view and the annotation store agree
 * after a reader's action. A test usually shows a verse, waits for the chapter text, selects or
 * points at words by script through askPage, and then runs a command. Script, view and store catch
 * up with one another at their own pace, so results are mostly polled with the QTRY macros. A step
 * that needs a selection has to wait until the view has heard of it. Dialogs are answered by a
 * function that is handed over before the step that opens them.
 */
#include "ReadingDesk.h"

#include "core/GlobalObjects.h"
#include "kit/TaskDialog.h"
#include "locations/BookLocation.h"
#include "shell/CommandIds.h"
#include "shell/OpenDocument.h"
#include "userdata/AnnotationStore.h"
#include "userdata/HighlightColors.h"
#include "views/BookDoc.h"
#include "views/QuickFind.h"

#include <QApplication>
#include <QLineEdit>
#include <QMenu>
#include <QPlainTextEdit>
#include <QTest>

namespace
{

// These go to run() and action() as command numbers; GetHighlightColorFromCommand turns the two
// colours into the value that the store keeps.
constexpr int red = 459, green = 463, hugeSize = 168; // commands

} // namespace

/// What readers do with the text in front of them: mark it, ask for its menu, change its letters.
class BookPageTest : public DeskTest
{
    Q_OBJECT

private slots:
    // The same book is open twice at different verses of chapter 3, so the words marked in one
    // window are on the other's page too. Both making and deleting the highlight have to arrive
    // there without a reload.
    void highlightsShowInEveryWindowAtOnce()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        bible->ShowLocation(verse(3, 16));
        auto* const again = static_cast<CLMBookDoc*>(OpenDocumentFile(bible->GetPathName()));
        again->ShowLocation(verse(3, 1));
        m_program->tabs().MoveToNewWorkspace(again->GetMainView(), 1);
        // The two pages load independently, so both are awaited before anything is marked.
        QTRY_VERIFY(pageText(*bible).contains("chapter 3"));
        QTRY_VERIFY(pageText(*again).contains("chapter 3"));

        // Commands are run without naming a document, so the one they are meant for has to be the
        // active one.
        m_program->documents().activate(bible);
        askPage(*bible, "document.getSelection().selectAllChildren(document.getElementById('BookView'))");
        // The script selects inside the page, and the view learns of it later. Run before that,
        // the command would find nothing to mark.
        QTRY_VERIFY(FindDocView<CLMView>(bible)->HtmlHasTextSelection());
        m_program->commands().run(green);
        // Until a highlight is drawn, the body stands in for it, so the script yields some colour
        // instead of failing on null and the comparison can be repeated.
        const QString colour =
            "getComputedStyle(document.querySelector('.highlight') ?? document.body).backgroundColor";
        QTRY_COMPARE(askPage(*bible, colour).toString(), "rgb(163, 255, 163)");
        QTRY_COMPARE(askPage(*again, colour).toString(), "rgb(163, 255, 163)");

        // The words are selected afresh, because making a highlight gives up the selection.
        askPage(*bible, "document.getSelection().selectAllChildren(document.getElementById('BookView'))");
        QTRY_VERIFY(FindDocView<CLMView>(bible)->CanDeleteHighlight());
        m_program->commands().run(lm::deleteHighlightCommand);
        QTRY_VERIFY(askPage(*again, "document.querySelector('.highlight') === null").toBool());
    }

    // Two highlights are made, and a context menu event on the second one must aim both the new
    // colour and the deletion at it, although nothing is selected any more.
    void theHighlightThatIsPointedAtChangesItsColourAndIsDeleted()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        bible->ShowLocation(verse(3, 16));
        QTRY_VERIFY(pageText(*bible).contains("chapter 3"));
        // The end of getWordRange is included: 2 gives words 2 to 4 and 12 gives words 12 to 14.
        // QString::arg fills both places of %1 at once.
        for (const int word : {2, 12}) { // with some between them
            askPage(*bible, QString("document.getSelection().removeAllRanges(),"
                                    "document.getSelection().addRange(getWordRange(%1, %1 + 2))")
                                .arg(word));
            QTRY_VERIFY(FindDocView<CLMView>(bible)->HtmlHasTextSelection());
            m_program->commands().run(green);
            // Wait for the selection to go. In the second round the old one would otherwise
            // satisfy the wait above before the new words are known.
            QTRY_VERIFY(!FindDocView<CLMView>(bible)->HtmlHasTextSelection());
        }
        const CLMAnnotationStore& store = *LM::services().m_annotations;
        QTRY_COMPARE(store.FindBookmarks("").size(), size_t(2));
        // Returns the first word of the highlight under the pointer, or -1 if there is none. The
        // event goes to the body, so the page has to find the word by the coordinates, two pixels
        // inside its box. Scrolling comes before measuring, as the box is relative to the window.
        // The braces keep box local, so the script can run again while QTRY repeats it.
        const auto canDeleteAt = [&](int word) {
            askPage(*bible, QString("{ scrollTo(0, 0); const box = getWordRange(%1).getBoundingClientRect();"
                                    "document.body.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true,"
                                    "clientX: box.left + 2, clientY: box.top + 2 })); }")
                                .arg(word));
            return FindDocView<CLMView>(bible)->GetHitInfo().m_firstHighlightedWord;
        };
        // Word 8 lies between the highlights. Word 13 is in the middle of the second one, and the
        // answer is 12, where that highlight begins, not the word pointed at.
        QTRY_COMPARE(canDeleteAt(8), -1);
        QTRY_COMPARE(canDeleteAt(13), 12);
        QMenu menu;
        QVERIFY(bible->BuildContextMenu(menu));
        // The pointer was last at word 13, so red goes to the second highlight, the last in the
        // store, while the first keeps its green.
        m_program->commands().action(red)->trigger();
        QCOMPARE(store.FindBookmarks("").front().GetColor(), GetHighlightColorFromCommand(green));
        QCOMPARE(store.FindBookmarks("").back().GetColor(), GetHighlightColorFromCommand(red));
        // The deletion goes through the action of this menu, found by its caption. It takes the
        // highlight that begins at word 12, so the one left over begins at 2.
        for (QAction* const action : menu.actions())
            if (action->text() == "Delete Highlight")
                action->trigger();
        QTRY_COMPARE(store.FindBookmarks("").size(), size_t(1));
        QCOMPARE(store.FindBookmarks("").front().GetStart(), 2);
    }

    // Here the caret alone decides: the selection is collapsed and no menu event is sent, yet the
    // view must know which highlight the caret stands in.
    void aClickIntoAHighlightIsEnoughToDeleteIt()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        CLMView& view = *FindDocView<CLMView>(bible);
        bible->ShowLocation(verse(3, 16));
        QTRY_VERIFY(pageText(*bible).contains("chapter 3"));
        const CLMAnnotationStore& store = *LM::services().m_annotations;
        for (const int word : {2, 12}) {
            askPage(*bible, QString("document.getSelection().removeAllRanges(),"
                                    "document.getSelection().addRange(getWordRange(%1, %1 + 2))")
                                .arg(word));
            QTRY_VERIFY(view.HtmlHasTextSelection());
            m_program->commands().run(green);
            QTRY_VERIFY(!view.HtmlHasTextSelection());
        }
        QTRY_COMPARE(store.FindBookmarks("").size(), size_t(2));
        // Puts the caret before the last letter of the word, so that it stands within the word's
        // text and not behind it.
        const auto clickInto = [&](int word) {
            askPage(*bible, QString("{ const word = getWordRange(%1);"
                                    "document.getSelection().collapse(word.endContainer, word.endOffset - 1); }")
                                .arg(word));
        };
        // The step outside, to word 8, makes the view say no in between. Without it the last wait
        // could be met by what was left over from word 13. Word 14 is the last one of its
        // highlight and still counts.
        clickInto(13);
        QTRY_VERIFY(view.CanDeleteHighlight());
        clickInto(8);
        QTRY_VERIFY(!view.CanDeleteHighlight());
        clickInto(14);
        QTRY_VERIFY(view.CanDeleteHighlight());
        askPage(*bible, "ReloadBookmarks()"); // as after each change of one
        QMenu menu;                           // opened elsewhere, it isn't about the highlight with the caret
        QVERIFY(bible->BuildContextMenu(menu));
        // The entry may be absent or disabled; either will do.
        for (const QAction* const action : menu.actions())
            QVERIFY(action->text() != "Delete Highlight" || !action->isEnabled());
        // The caret is still at word 14 after the reload, so the second highlight goes and the one
        // from word 2 stays.
        m_program->commands().run(lm::deleteHighlightCommand);
        QTRY_COMPARE(store.FindBookmarks("").size(), size_t(1));
        QCOMPARE(store.FindBookmarks("").front().GetStart(), 2);
    }

    void aBookmarkIsMadeChangedAndRemoved()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        bible->ShowLocation(verse(4, 2));
        QTRY_VERIFY(pageText(*bible).contains("chapter 4"));

        // The answer is arranged first, because the dialog opens while the command runs. Its name
        // field must already propose the verse that the page was sent to.
        answerDialog([](QDialog& dialog) {
            QCOMPARE(dialog.findChild<QLineEdit*>()->text(), "John 4:2");
            dialog.findChild<QPlainTextEdit*>()->setPlainText("At the well");
            dialog.accept();
        });
        m_program->commands().run(lm::addBookmarkCommand);
        const CLMAnnotationStore& store = *LM::services().m_annotations;
        QTRY_COMPARE(store.FindBookmarks("At the well").size(), size_t(1));
        QTRY_COMPARE(askPage(*bible, ribbons).toInt(), 1);

        CLMView& view = *FindDocView<CLMView>(bible);
        const std::int32_t id = view.GetBookmarks().front().id;
        // Rejecting the question makes DeleteBookmark return false and keeps the bookmark, which
        // is why the second call can still use the same id. The ribbon must then vanish from the
        // page.
        answerDialog([](QDialog& dialog) { dialog.reject(); });
        QVERIFY(!view.DeleteBookmark(id));
        answerDialog([](QDialog& dialog) { dialog.done(lm::idYes); });
        QVERIFY(view.DeleteBookmark(id));
        QTRY_COMPARE(askPage(*bible, ribbons).toInt(), 0);
    }

    // A focused link would keep the keys for itself, so going to another verse has to take the
    // focus away from it.
    void anotherVerseTakesTheKeysFromALink()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        bible->ShowLocation(verse(3, 1));
        QTRY_VERIFY(pageText(*bible).contains("chapter 3"));
        askPage(*bible,
                "bookView.insertAdjacentHTML('afterbegin', '<a href=\"#\">*</a>'); bookView.firstChild.focus()");
        // The link was inserted as the first child, so this expression finds it again. It must
        // hold before the move, or its denial afterwards would prove nothing.
        const QString isOnLink = "document.activeElement === bookView.firstChild";
        QVERIFY(askPage(*bible, isOnLink).toBool());
        bible->ShowLocation(verse(3, 16));
        QTRY_VERIFY(!askPage(*bible, isOnLink).toBool());
    }

    // Replaces the page by a small text with three verses and two headings, and asks which verse a
    // heading belongs to, both for reading aloud and for a selection.
    void headingsBelongToTheVerseBelowThem()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        bible->ShowLocation(verse(3, 1));
        QTRY_VERIFY(pageText(*bible).contains("chapter 3"));
        // Builds the anchor of a verse: 2 becomes an anchor named v2 with a raised 2 in it. The
        // raised numbers must not turn up in the text that is heard.
        const auto number = [](int verse) { return QString("<a name=v%1><sup>%1</sup></a>").arg(verse); };
        const QString text = "<p><i>Of David.</i></p><p>" + number(1) + "Happy</p><p>is he.</p><p><b>Beth</b></p><p>" +
                             number(2) + "How " + number(3) + "shall</p>";
        // findAnchors() has to follow the new content, since the anchors found before are no
        // longer in the page. last is an index into them, so 0 means verse 1. The text is filled
        // in first and must hold no % marker of its own, or the next arg() would write into it.
        const QString heard = "bookView.innerHTML = '%1'; findAnchors(); last = %2; getRangeText(getHeardVerse())";
        // Index 0 takes the heading above it and both paragraphs, but stops before Beth, which is
        // heard with verse 2. Verse 3 begins in the middle of a paragraph and is still cut off
        // from How.
        QCOMPARE(askPage(*bible, heard.arg(text).arg(0)).toString(), "Of David. Happy is he.");
        QCOMPARE(askPage(*bible, heard.arg(text).arg(1)).toString(), "Beth How");
        QCOMPARE(askPage(*bible, heard.arg(text).arg(2)).toString(), "shall");
        // range is assigned without a declaration, so it outlives this script and the next one can
        // change its ends.
        const QString clicked =
            "range = document.createRange(), range.selectNodeContents(bookView.querySelector('%1')),"
            "findVerseOf(range)";
        QCOMPARE(askPage(*bible, clicked.arg("i")).toInt(), 0);
        QCOMPARE(askPage(*bible, clicked.arg("b")).toInt(), 1);
        // Stretches the range from behind the first anchor to the end of the page, across the
        // three verses; the answer is the index of the first.
        const QString marked =
            "range.setStartAfter(anchors[0]), range.setEndAfter(bookView.lastChild), findVerseOf(range)";
        QCOMPARE(askPage(*bible, marked).toInt(), 0); // words of several verses belong to the first one
    }

    void theVerseThatAVoiceHasReadToIsTheCurrentOne()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        bible->ShowLocation(verse(3, 16));
        QTRY_VERIFY(pageText(*bible).contains("chapter 3"));
        const auto* const view = FindDocView<CLMView>(bible);
        const std::int32_t first = view->GetSection();
        // The position handed to followVoice is one character past the text of the current verse,
        // so it lies in the next one, and the section must go up by one. getTextToReadOn() has to
        // come first, to begin the reading that is followed.
        const QString follow = "getTextToReadOn(); followVoice(getRangeText(getVerseRange(last)).length + 1); %1";
        QVERIFY(askPage(*bible, follow.arg("hasVoiceLedHere()")).toBool()); // and it says nothing into the text
        QTRY_COMPARE(view->GetSection(), first + 1);
    }

    // The page stays at John 3:16 while the menu is asked for at 4:2, so the proposal shows which
    // of the two the command uses.
    void theMenuOfAVerseProposesThatVerse()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        bible->ShowLocation(verse(3, 16));
        const auto key = bible->GetBook()->GetStructure()->FindKey(CLMBookReference(BCV(43, 4, 2)), true);
        // Emits what the view would send for a click on the verse. The menu is up when this
        // returns, so it can be fetched without waiting.
        emit FindDocView<CLMView>(bible)->verseMenuRequested(key.value());
        auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        QVERIFY(menu && captions(*menu).contains("Send Passage..."));
        // The menu is closed before the command runs, so the verse has to be remembered beyond it.
        menu->close();
        answerDialog([](QDialog& dialog) {
            QCOMPARE(dialog.findChild<QLineEdit*>()->text(), "John 4:2");
            dialog.reject();
        });
        m_program->commands().run(lm::sendVersesCommand);
    }

    void theMenuFitsWhatIsUnderThePointer()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        m_program->commands().add(lm::searchForCommand, "Search for");
        m_program->commands().add(lm::searchBibleCommand, "Search whole Bible");
        // The optional call yields undefined as long as the page lacks the function, which counts
        // as false, so the line is tried again until the page is ready.
        QTRY_VERIFY(askPage(*bible, "external.SetHitInfo?.({word: 'loved'})").toBool());
        QMenu ofWord;
        QVERIFY(bible->BuildContextMenu(ofWord));
        const QStringList word = captions(ofWord);
        QCOMPARE(word.first(), "Search for \"loved\"");
        QVERIFY(word.contains("Quick Define \"loved\""));
        QVERIFY(word.contains("Bible View"));
        QVERIFY(!word.contains("Morphological Information"));
        QVERIFY(!word.contains("")); // commands that nobody answers are left out
    }

    // One window lies in a workspace of its own and two share the other, so a new size must reach
    // pages in view as well as one that is brought to the front later.
    void fontsChangeInEveryWindowAtOnce()
    {
        CLMBookDoc* const behind = m_program->open(henry);
        CLMBookDoc* const beside = m_program->open(webster);
        CLMBookDoc* const bible = m_program->open(kingJames);
        m_program->tabs().MoveToNewWorkspace(bible->GetMainView(), 1);
        QVERIFY(QuickFind("John 3:16"));
        QTRY_VERIFY(pageText(*beside).contains("chapter 3"));

        // The computed size is text such as 16px, of which parseFloat keeps the number. The value
        // is taken from one book and is the measure for the other two, so the comparison rests on
        // a common starting size.
        const QString size = "parseFloat(getComputedStyle(document.querySelector('#BookView span span')).fontSize)";
        const double before = askPage(*beside, size).toDouble();
        m_program->commands().run(hugeSize);
        QTRY_VERIFY(askPage(*beside, size).toDouble() > before);
        QTRY_VERIFY(askPage(*bible, size).toDouble() > before);
        // This page is asked after it has been activated; the change was made while another
        // document was active.
        m_program->documents().activate(behind);
        QTRY_VERIFY(askPage(*behind, size).toDouble() > before);
        QVERIFY(m_program->commands().action(hugeSize)->isChecked());
    }

private:
    // Counts the bookmarks drawn in the page, which shows that a change in the store has got
    // there.
    static constexpr const char* ribbons = "document.querySelectorAll('.bookmark').length";

    // Leaves out separators and hidden actions. A separator usually has no text and would look
    // like a command without a caption.
    static QStringList captions(const QMenu& menu)
    {
        QStringList texts;
        for (const QAction* const action : menu.actions())
            if (!action->isSeparator() && action->isVisible())
                texts += action->text();
        return texts;
    }
    // 43 is John, as the dialogs show: verse(4, 2) comes out as John 4:2.
    static CLMLocationPtr verse(std::uint32_t chapter, std::uint32_t verse)
    {
        return std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(BCV(43, chapter, verse)));
    }
};

// The .moc file is included below because a class with Q_OBJECT is declared in this source file
// and not in a header.
int main(int argc, char** argv)
{
    return runTest<BookPageTest>(argc, argv);
}
#include "BookPageTest.moc"
