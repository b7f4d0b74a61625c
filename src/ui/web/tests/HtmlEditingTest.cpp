/*
 * Drives the HTML editor inside a real web view and checks what somebody who writes there would
 * get. Simulated keys, clicks, drops and the clipboard go in; stored HTML, the selection or values
 * measured by page scripts come out. The text opened for each test is one paragraph with the word
 * "Peace" marked, so a first typed letter replaces it. Commands go through m_editing, keys through
 * the view's focus proxy and scripts straight to the page, which answers later; hence settle() or
 * a retrying check stands between dependent steps. Texts with a place are read and kept through
 * callbacks, whose strings a test may change as another writer would.
 */
#include "EditingTester.h"

#include "kit/SlippedKeys.h"
#include "markup/PageFrames.h"

#include <QClipboard>
#include <QImage>
#include <QMimeData>
#include <QRegularExpression>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

// Qt Test finds its tests through the meta-object: private slots run in the order in which they
// are declared here, and a slot whose name ends in "_data" is called for the rows of its namesake
// and is no test itself. A definition below that isn't declared in this list as well doesn't
// compile, and its place in the source has no influence on the order.
class HtmlEditingTest : public EditingTester
{
    Q_OBJECT

private slots:
    // Qt Test calls this before each test function and again before each data row, so a test may
    // count on the opening text and its marked word whatever the one before has left.
    void init() { open(); }
    void knowsWhetherTheTextWasChanged();
    void keepsTheTextWithoutItsPage();
    void buttonsFollowTheCaret();
    void severalSizesBecomeAStepLarger();
    void aSizeBetweenOthersChangesToTheNext();
    void writingGoesOnBehindALink();
    void linksATypedReference_data();
    void linksATypedReference();
    void whatFollowsABoldReferenceStaysBehindIt();
    void linksAReferenceThatEndsItsLine();
    void linksAReferenceThatIsLeftAndGetsWordsBefore();
    void firmBlanksThatAreMeantStay();
    void theBlankBeforeBoldWordsStays_data();
    void theBlankBeforeBoldWordsStays();
    void keysThatWaitEnlargeThePageOnce();
    void returnTakesNoWordsThatAreOnlyMarked();
    void whatIsOnlyReadIsWrittenByKeysAndDrops();
    void whoLeavesALinkForTheEndWritesThere();
    void whoClicksIntoATableFillsInTheNextCell();
    void aPictureThatIsClickedGoesWithDelete();
    void whatIsDroppedStaysInItsLineWhenThatMoves();
    void anotherTextTakesThePlaceOfThisOne();
    void noTextLeadsItsPageAway();
    void undoingStaysInItsText();
    void whoComesBackUndoesWhatHeDidBefore();
    void ctrlForShiftReplacesNothing();
    void ctrlForShiftChangesNoLook_data();
    void ctrlForShiftChangesNoLook();
    void ctrlForShiftTakesNothingBack_data();
    void ctrlForShiftTakesNothingBack();
    void whatWentByMistakeComesBackAfterTheNextStart();
    void whoComesBackUndoesOneThingAfterTheOther();
    void whatIsOnlyToReadWaitsForItsPage();
    void aWholePageIsPutInAsItsText();
    void writingGoesOnInSight();
    void whatWasChosenHoldsInAnotherParagraph_data();
    void whatWasChosenHoldsInAnotherParagraph();
    void theLineThatWasClickedIsAlignedAlone();
    void aListIsKeptInItsPlace();
    void whoMakesAListStaysInHisPlace_data();
    void whoMakesAListStaysInHisPlace();
    void anEmptyTextFollowsItsReader();
    void copiesHaveTheLooksOfTheText();
    void commandsCopyAndCutWhatIsWritten();
    void coloursOfDarkPagesAreReadOnLightPaper_data();
    void coloursOfDarkPagesAreReadOnLightPaper();
    void aTextFromElsewhereIsInSight();
    void whatIsWrittenInAColourCanBeRead();
    void keysBelongToTheTextThatStoodThere();
    void keysThatAScreenReaderHoldsBackAreDoneOnce();
    void lettersWithAltWriteNothing();
    void keysOfTerminalsDeleteNothing();
    void aPageThatWasNeverSeenHasTheKeys();
    void whatCouldntBeStoredIsTriedAgain();
    void twoPagesHaveOneText();
    void whatOthersChangeLeavesTheCaretInItsPlace_data();
    void whatOthersChangeLeavesTheCaretInItsPlace();
    void undoingALinkTakesNoLetters();
    void aCorrectedReferenceLeadsWhereItSays_data();
    void aReferenceThatIsWholeAgainIsALink();
    void aSlipThatIsCorrectedLeavesALink();
    void ctrlWithArrowsLeadsToTheStartOfParagraphs();
    void namesStandBeforeTheNumberOfAVerse();
    void wordsBesideTheNumberOfAVerseAreNoneOfIt_data();
    void wordsBesideTheNumberOfAVerseAreNoneOfIt();
    void anAccentFindsItsLetterWhereOneBegins();
    void aChapterIsALinkUnlessAVerseFollows_data();
    void aChapterIsALinkUnlessAVerseFollows();
    void aCorrectedReferenceLeadsWhereItSays();
    void whatAReferenceGoesOnWithIsCorrectedWithIt();
    void aReferenceIsCountedAsInTheBibleNamedBehindIt();
    void aReferenceStaysALinkWhenTheNextLineBegins();
    void undoingTakesWholeLines();
    void homeStaysInItsLine();
    void wordsPartedFromAHeadingStayPlain();
    void writingGoesOnBelowAHeadingAsTheTextThere();
    void aClickBeforeThePageIsThereLeadsToItsPlace();
    void undoingTakesTheLastWords();
    void whatReplacesChosenWordsStandsInTheirPlace();
    void aPageThatMissedAnOrderGetsItWithTheNext();
    void tabLeadsReadersFromLinkToLink();
    void tabLeadsFromCellToCell();
    void upAndDownStayInTheirColumn();
    void anEmptyRowThatLooksLikeAParagraphGoes();
    void cellsStayWhereTheirWordsGo();
    void returnBehindATabPartsTheLine();
    void writingGoesOnBelowABox_data();
    void writingGoesOnBelowABox();
    void aBoxOfOneLineGetsAnother();
    void whoClicksBelowABoxGoesOnWhereHeIs();
    void whoClicksOftenBehindHisWordsWritesOn();
    void whoClicksTwiceBetweenWordsWritesThere();
    void wordsAreMarkedByTwoClicksAtAnyLetter();
    void eachLetterIsKnownSoon();
    void whoComesBackToAnEmptyCellWritesInIt();
    void tabSetsMarkedLinesIn();
    void tabLeadsToTheNextColumn();
    void boldWordsAreUndoneByThemselves();
    void linesAtATableStayTwo();
    void picturesInTablesKeepTheirWidth();
    void numbersGoOnBehindALine();
    void partsOfAListCountOn();
    void aPictureIsKeptWhole();
    void aClickedPictureIsSelected();
    void marksBeginAndEndBesideTheLines();
    void whatIsDrawnPastTheRestOfItsLineStaysWhole();
    void whatWasMovedByTheMouseStays();
    void whatWasMarkedStaysForWhoHasBeenElsewhere();
    void writersHearWhereTheyAreAndWhatTheyErase();
    void aPictureThatDoesNotComeKeepsNobodyFromWriting();
};

void HtmlEditingTest::knowsWhetherTheTextWasChanged()
{
    QVERIFY(!m_editing->IsModified());
    type("x");
    // Keys are handled by the page in its own time. Without this wait the flag could be asked
    // before the letter has arrived.
    settle();
    QVERIFY(m_editing->IsModified());
}

void HtmlEditingTest::keepsTheTextWithoutItsPage()
{
    // The command applies to the word that is marked at the start, which is why the whole word
    // gets bold. The comparison retries, since Execute() returns before the page has done its
    // work. After "undo" the HTML has to be the same as before, including the id of the paragraph.
    m_editing->Execute("bold");
    QTRY_COMPARE(html(), "<p id=\"first\"><b>Peace</b></p>");
    m_editing->Execute("undo");
    QTRY_COMPARE(html(), "<p id=\"first\">Peace</p>");
}

void HtmlEditingTest::buttonsFollowTheCaret()
{
    // The state of a button comes from the page some time after the caret or the look has changed,
    // so the first question is repeated until it is answered as expected.
    QTRY_VERIFY(!m_editing->IsOn("bold"));
    m_editing->Execute("bold");
    m_editing->Execute("fontSize", "5");
    // The link is the last of three orders. Once it is reported, the two before it are done too,
    // and bold and the size can be compared without waiting.
    m_editing->Execute("createLink", "lm://x");
    QTRY_VERIFY(m_editing->IsOn("link"));
    QVERIFY(m_editing->IsOn("bold"));
    QCOMPARE(m_editing->GetValue("fontSize"), "5");
    QTest::keyClick(m_view->focusProxy(), Qt::Key_End);
    // End takes the mark away and puts the caret behind the bold word. There the key changes no
    // letters but the look of the next ones: bold is on from the word, so the first press switches
    // it off and the second one on again.
    for (const bool isOn : {false, true}) {
        QTest::keySequence(m_view->focusProxy(), QKeySequence::Bold);
        QTRY_COMPARE(m_editing->IsOn("bold"), isOn);
    }
}

void HtmlEditingTest::severalSizesBecomeAStepLarger()
{
    // Three different sizes in one selection: a larger title, plain text without a size of its
    // own, and small words. A step has to move each of them from where it stands and not set all
    // to one size.
    m_editing->ShowText("<p><font size=\"5\">Title</font></p><p>Text <font size=\"2\">small</font></p>");
    QVERIFY(settle());
    evaluate(*m_view, "document.getSelection().selectAllChildren(getTextElement())");
    // Reads sizes as the page shows them, in pixels, so the markup that carries them is free to
    // differ. The second value belongs to the paragraph itself: it changes when the new size is
    // set on the paragraph or around it, and not when it is set on an element inside.
    const auto sizes = [this] {
        settle();
        return evaluate(*m_view, "['font', 'p + p', 'p + p font'].map(name => "
                                 "parseFloat(getComputedStyle(document.querySelector(name)).fontSize)).join()")
            .toString();
    };
    const QString first = sizes();
    QStringList all{first};
    for (int i = 0; i < 2; ++i) {
        m_editing->Execute("changeSize", "1");
        all += sizes();
    }
    // The steps are the seven sizes of HTML, which browsers show as 10, 13, 16, 18, 24, 32 and 48
    // pixels. The title goes from 24 to 32 and 48, the plain words from 16 to 18 and 24, and the
    // small ones from 13 to 16 and 18.
    QCOMPARE(all.mid(1), QStringList({"32,18,16", "48,24,18"}));
    // Index 1 is the state after the first step, 0 the one at the start. So each "undo" takes back
    // one step for all three sizes together, however many elements it touched, and "redo" below
    // brings them back in the same portions.
    for (const int place : {1, 0}) {
        m_editing->Execute("undo");
        QCOMPARE(sizes(), all[place]);
    }
    for (const int place : {1, 2}) {
        m_editing->Execute("redo");
        QCOMPARE(sizes(), all[place]);
    }
    // From the largest size a step down leads to the same values that came before it, 32, 18 and
    // 16. So steps can be reversed also by the opposite command and not just by "undo".
    m_editing->Execute("changeSize", "-1");
    QCOMPARE(sizes(), all[1]);
}

void HtmlEditingTest::aSizeBetweenOthersChangesToTheNext()
{
    // 11pt are about 14.7 pixels, which lies between the sizes 13 and 16. A step down must lead to
    // the neighbour below and a step up to the one above, without rounding first and then going
    // one further. The text is shown anew for each direction.
    for (const auto& [step, pixels] : {std::pair("-1", 13), {"1", 16}}) {
        m_editing->ShowText("<p style=\"font-size: 11pt\">Text</p>");
        QVERIFY(settle());
        evaluate(*m_view, "document.getSelection().selectAllChildren(getTextElement().firstChild)");
        m_editing->Execute("changeSize", step);
        settle();
        // The tree walker is limited to text nodes (4), so its first node is the word itself, and
        // its parent is the element whose size the letters really have, wherever the editor has
        // put it.
        QCOMPARE(
            evaluate(*m_view, "getPixels(document.createTreeWalker(getTextElement(), 4).nextNode().parentElement)"),
            pixels);
    }
}

void HtmlEditingTest::writingGoesOnBehindALink()
{
    m_editing->Execute("createLink", "lm://x");
    QVERIFY(settle());
    // The caret stands at the end of the link that was just made. What is typed there belongs
    // behind it and must not lengthen it.
    type("!");
    QCOMPARE(html(), "<p id=\"first\"><a href=\"lm://x\">Peace</a>!</p>");

    // Three letters into "Peace", with nothing marked. "unlink" has to take the whole link around
    // the caret away and leave the caret where it was, so that the hyphen comes between "Pea" and
    // "ce".
    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('a').firstChild, 3)");
    m_editing->Execute("unlink");
    QVERIFY(settle());
    type("-");
    QCOMPARE(html(), "<p id=\"first\">Pea-ce!</p>");

    // Other words in the place of its last one are all in it, until he goes elsewhere.
    const QString link = "<p>see <a href=\"lm://x\">the %1</a>%2</p>";
    m_editing->ShowText(link.arg("page", ""));
    QVERIFY(settle());
    // Letters 4 to 8 of "the page" are its last word. Here the end of the link is also the end of
    // what is replaced, so the rule that writing goes on behind a link must wait.
    evaluate(*m_view, "(words => document.getSelection().setBaseAndExtent(words, 4, words, 8))"
                      "(document.querySelector('a').firstChild)");
    // Both words, with the blank between them, go into the link, although the caret stands at its
    // end after each letter. The End key counts as going elsewhere, and from then on the same
    // place is outside: the exclamation mark stands behind the link.
    QTest::keyClicks(m_view->focusProxy(), "web site");
    QTest::keyClick(m_view->focusProxy(), Qt::Key_End);
    QTest::keyClicks(m_view->focusProxy(), "!");
    QTRY_COMPARE(html(), link.arg("web site", "!"));
}

void HtmlEditingTest::linksATypedReference_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("html");
    // All links of the rows have the same target, as the finder of the test returns one fixed
    // address. The rows are about where a link begins and ends, and about whether there is one at
    // all.
    const QString link = "<a href=\"lm://x\">%1</a>";
    QTest::newRow("verse") << "See John 3:16 and"
                           << "See " + link.arg("John 3:16") + " and";
    QTest::newRow("verses") << "See John 3:16-18."
                            << "See " + link.arg("John 3:16-18") + ".";
    QTest::newRow("before a colon") << "See John 3:16: loved"
                                    << "See " + link.arg("John 3:16") + ": loved";
    QTest::newRow("half a verse") << "See John 3:16a and"
                                  << "See " + link.arg("John 3:16a") + " and";
    // Behind a chapter and a comma a verse may still come, so nothing is linked yet.
    QTest::newRow("a comma behind the chapter") << "See 1.Joh.4,"
                                                << "See 1.Joh.4,";
    QTest::newRow("with a comma") << "See Joh 3,16 and"
                                  << "See " + link.arg("Joh 3,16") + " and";
    QTest::newRow("with a comma and a blank") << "See Joh 3, 16 and"
                                              << "See " + link.arg("Joh 3, 16") + " and";
    // The second half of the passage has its own chapter, and the comma inside it must not cut the
    // link short: it reaches from the name to the last digit, and the closing point stays outside.
    QTest::newRow("to another chapter") << "See Joh 3,35-4,2."
                                        << "See " + link.arg("Joh 3,35-4,2") + ".";
    // No character follows the last digit, so more digits could come. Until something closes the
    // reference it stays plain text.
    QTest::newRow("not finished") << "See John 3:16-18"
                                  << "See John 3:16-18";
    // A number behind the name is enough in a book of one chapter. The blank that was typed last
    // comes back as a firm one, since a plain blank at the end of a paragraph wouldn't be shown.
    QTest::newRow("book of one chapter") << "See Jude 3 "
                                         << "See " + link.arg("Jude 3") + "&nbsp;";
    QTest::newRow("with a point behind the name") << "See Jude.3 "
                                                  << "See " + link.arg("Jude.3") + "&nbsp;";
    // Asked about this text, the finder below would name letters 4 to 10 as a verse. That the line
    // is expected to stay plain is therefore the editor's own decision: behind "1." a verse may
    // follow.
    QTest::newRow("chapter that may get a verse") << "See Jude 1."
                                                  << "See Jude 1.";
    // The finder would answer here as well, since it just looks for a last digit. So the editor
    // has to see by itself that "at 3:pm" is no reference.
    QTest::newRow("no reference") << "See at 3:pm "
                                  << "See at 3:pm&nbsp;";
}

void HtmlEditingTest::linksATypedReference()
{
    QFETCH(QString, text);
    QFETCH(QString, html);
    // A simple stand for the real search. Each row begins with "See ", hence the fixed start of 4,
    // and the end is the last digit with an optional letter a to d behind it. In "See John 3:16a
    // and" that is the "6a", which gives an end of 14.
    m_view->m_findReference = [](const QString& typed) {
        QRegularExpressionMatch last;
        std::ignore = typed.lastIndexOf(QRegularExpression("\\d[a-d]?"), -1, &last);
        // Letters, a blank, a number, a comma and a blank at the end, as in "See Joh 3, ", are
        // reported as a chapter and no verse. Otherwise the chapter would be linked at once, and
        // the 16 that follows in this row couldn't become part of the link.
        const bool isChapter = typed.contains(QRegularExpression("\\pL \\d+,[ \u00a0]$"));
        return lm::TypedReference{.start = 4, .end = int(last.capturedEnd()), .url = "lm://x", .isVerse = !isChapter};
    };
    type(text);
    QTRY_COMPARE(this->html(), "<p id=\"first\">" + html + "</p>");
}

void HtmlEditingTest::whatFollowsABoldReferenceStaysBehindIt()
{
    // "John 3:16" has nine letters and begins at 4, so the place is the same however much is typed
    // behind it.
    m_view->m_findReference = [](const QString&) {
        return lm::TypedReference{.start = 4, .end = 13, .url = "lm://x", .isVerse = true};
    };
    type("See ");
    // Bold is switched on before the reference and off again behind it. The comma then closes the
    // reference, so the link is made while the plain look is already chosen. The link has to be
    // inside the bold element, and the comma outside of both.
    for (const char* const words : {"John 3:16", ", and so on"}) {
        m_editing->Execute("bold");
        QVERIFY(settle());
        type(words);
    }
    QTRY_COMPARE(html(), "<p id=\"first\">See <b><a href=\"lm://x\">John 3:16</a></b>, and so on</p>");
}

void HtmlEditingTest::linksAReferenceThatEndsItsLine()
{
    // The end is one less than the length of what is passed, so the finder counts on one closing
    // character. The line itself has 13 letters, and the link is expected to cover the whole "John
    // 3:16"; so also when Return closes the line, the text handed over must be one longer than the
    // line.
    m_view->m_findReference = [](const QString& typed) {
        return lm::TypedReference{.start = 4, .end = int(typed.size()) - 1, .url = "lm://x"};
    };
    m_editing->Execute("bold");
    QVERIFY(settle());
    type("See John 3:16");
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Return);
    QTRY_COMPARE(evaluate(*m_view, "document.querySelectorAll('p').length").toInt(), 2);
    type("b");
    const QString text = html();
    // The start and the end are compared separately, since the tag of the second paragraph may
    // carry attributes. Bold has to go on in the new line, but not the link.
    QVERIFY2(text.startsWith("<p id=\"first\"><b>See <a href=\"lm://x\">John 3:16</a></b></p>"), qPrintable(text));
    QVERIFY2(text.endsWith("><b>b</b></p>"), qPrintable(text));
}

void HtmlEditingTest::linksAReferenceThatIsLeftAndGetsWordsBefore()
{
    // The optional "1 " belongs to the match, so the same words become another reference when a
    // number is put before them. The captured places are used just when there is a match; without
    // one they are -1.
    m_view->m_findReference = [](const QString& typed) -> std::optional<lm::TypedReference> {
        static const QRegularExpression reference("(1 )?John 3:16");
        const QRegularExpressionMatch found = reference.match(typed);
        const int start = int(found.capturedStart()), end = int(found.capturedEnd());
        return found.hasMatch() ? std::optional(lm::TypedReference{.start = start, .end = end, .url = "lm://bcv/x"})
                                : std::nullopt;
    };
    QWidget* const page = m_view->focusProxy();
    QTest::keyClicks(page, "John 3:16");
    // Nothing stands behind the last digit, so at first there is no link. Leaving the text takes
    // the place of the closing character and makes one.
    QTRY_COMPARE(html(), "<p id=\"first\">John 3:16</p>");
    const QString leave = "getTextElement().dispatchEvent(new Event('blur'))"; // no window is active here
    evaluate(*m_view, leave);
    const QString link = "<a href=\"lm://bcv/x\">John 3:16</a></p>";
    QTRY_COMPARE(html(), "<p id=\"first\">" + link);
    // The caret is put inside the link before its first letter. Words typed there go in front of
    // the link, not into it, and leave it a link as long as they don't change what it names.
    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('a').firstChild, 0)");
    QTest::keyClicks(page, "see also ");
    QTRY_COMPARE(html(), "<p id=\"first\">see also " + link);
    // With "1 " before it, the link would lead to the wrong book, so it is dropped at once. It
    // comes back, now with the number inside, when the text is left again.
    QTest::keyClicks(page, "1 ");
    QTRY_COMPARE(html(), "<p id=\"first\">see also 1 John 3:16</p>"); // another book
    evaluate(*m_view, leave);
    QTRY_COMPARE(html(), "<p id=\"first\">see also " + QString(link).replace("John", "1 John"));

    // The number goes again as any other letter, and leaves its blank.
    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('a').previousSibling, 9)");
    // "see also " has nine letters, so place 9 is directly before the link, and Delete takes the
    // "1" out of it. The link goes, and both blanks stay: the one of "also " and the one that
    // followed the number.
    QTest::keyClick(page, Qt::Key_Delete);
    QCOMPARE(html().replace("&nbsp;", " "), "<p id=\"first\">see also  John 3:16</p>");

    // Below a long passage that was pasted, all lines stood in a mark.
    m_editing->ShowText("<p><a>in </a><a href=\"lm://bcv/x\">John 3:16</a><a> and hope</a></p>");
    QVERIFY(settle());
    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('a[href]').firstChild, 0)");
    QTest::keyClicks(page, "1 ");
    QVERIFY(settle());
    evaluate(*m_view, leave);
    // The outer words stood in anchors without an address. These are gone from the result, while
    // the real link has taken up the number that was typed before it.
    QCOMPARE(html(), "<p>in <a href=\"lm://bcv/x\">1 John 3:16</a> and hope</p>");

    // Whoever leaves the program doesn't leave the text before.
    m_editing->ShowText("<p><br></p>");
    QVERIFY(settle());
    QTest::keyClicks(page, "John 3:16");
    // Finish() has to make the pending link as leaving the text does, without a blur event. The
    // last four letters of the pattern, the end tag of the paragraph, are cut off so that just the
    // link is looked for.
    QVERIFY(settle() && m_editing->Finish());
    QVERIFY2(html().contains(link.chopped(4)), qPrintable(html()));

    // What was written before it is undone at once, and he is where he was.
    m_editing->ShowText("<p>" + link);
    QVERIFY(settle());
    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('a').firstChild, 0)");
    QTest::keyClicks(page, "see ");
    QTRY_COMPARE(html(), "<p>see " + link);
    // The empty string stands for "undo" and the other for "redo", so the steps are undo, redo,
    // undo. The four letters typed before the link go and come as one step, and the link is whole
    // each time.
    for (const QString before : {"", "see ", ""}) {
        m_editing->Execute(before.isEmpty() ? "undo" : "redo");
        QVERIFY(settle());
        QTRY_COMPARE(html(), "<p>" + before + link);
    }
    // After the last "undo" the caret has to be before the link again; otherwise these words would
    // go into it or behind it.
    QTest::keyClicks(page, "in ");
    QTRY_COMPARE(html(), "<p>in " + link);

    // A line is written above it.
    m_editing->ShowText("<p>" + link);
    QVERIFY(settle());
    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('a').firstChild, 0)");
    QTest::keyClicks(page, "Joy");
    // Without a blank the new word melts with the name, and the link is dropped. Return then parts
    // them, and the reference, which is whole again on its own line, gets its link back.
    QTRY_COMPARE(html(), "<p>JoyJohn 3:16</p>");
    QTest::keyClick(page, Qt::Key_Return);
    QTRY_COMPARE(html(), "<p>Joy</p><p>" + link);

    m_editing->ShowText("<table><tbody><tr>\n<td><br></td>\n<td><br></td></tr></tbody></table>"); // as spreadsheets do
    QVERIFY(settle());
    // Between the cells of this table stand line breaks as text nodes. Tab leaves the cell, which
    // has to close the reference in it like any other way out, in spite of those nodes.
    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('td'), 0)");
    QTest::keyClicks(page, "John 3:16");
    QTest::keyClick(page, Qt::Key_Tab);
    QTRY_VERIFY2(html().contains("<td><a href=\"lm://bcv/x\">John 3:16</a></td>"), qPrintable(html()));

    m_editing->ShowText("<ul><li>See<ul><li>Joy</li></ul></li></ul>");
    QVERIFY(settle());
    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('li').firstChild, 3)");
    QTest::keyClicks(page, " John 3:16");
    // The line stands directly above a list nested in the same item. Whatever is done to link the
    // reference and begin a new item, the nested item must come out unharmed, and that is all that
    // is compared.
    QTest::keyClick(page, Qt::Key_Return);
    QTest::keyClicks(page, "and");
    QTRY_VERIFY2(html().contains("<li>Joy</li>"), qPrintable(html()));

    // Nobody has written in what is shown next.
    m_editing->ShowText("<p>John 3:16</p>");
    QVERIFY(settle());
    // The reference came with the text and wasn't typed. Leaving the text must not change it, or
    // merely looking at a page would alter what is stored.
    evaluate(*m_view, leave);
    QCOMPARE(html(), "<p>John 3:16</p>");
}

void HtmlEditingTest::firmBlanksThatAreMeantStay()
{
    // Firm blanks stand between number and unit, behind an end tag, and beside punctuation. One
    // typed letter makes the HTML be read anew, and each of these blanks has to be in it as it
    // was; none may be taken for one that the engine put in for a typed blank.
    const QString text = "<p>10&nbsp;km, <b>16</b>&nbsp;Car, «&nbsp;Dieu&nbsp;!&nbsp;»%1</p>";
    m_editing->ShowText(text.arg(""));
    QVERIFY(settle());
    QTest::keyClicks(m_view->focusProxy(), "x");
    QTRY_COMPARE(html(), text.arg("x"));
}

void HtmlEditingTest::theBlankBeforeBoldWordsStays_data()
{
    QTest::addColumn<int>("from");
    QTest::addColumn<QString>("command"); // of the ribbon
    QTest::addColumn<int>("key");
    QTest::addColumn<QString>("expected");
    // When "Old" is gone, the blank behind it is the first thing in its paragraph. A plain blank
    // would not be shown there and would be lost, so it has to become a firm one before "New" is
    // typed in front of it.
    const QString replaced = "<p>New&nbsp;<b>joy</b></p>";
    QTest::newRow("Delete") << 0 << "" << int(Qt::Key_Delete) << replaced;
    QTest::newRow("Backspace") << 0 << "" << int(Qt::Key_Backspace) << replaced;
    QTest::newRow("a command") << 0 << "forwardDelete" << 0 << replaced;
    // The range from 3 to 3 is just a caret between "Old" and its blank. Return carries that blank
    // to the start of the new paragraph, where it needs the same care as after a deletion.
    QTest::newRow("Return") << 3 << "" << int(Qt::Key_Return) << "<p>Old</p><p>New&nbsp;<b>joy</b></p>";
}

void HtmlEditingTest::theBlankBeforeBoldWordsStays()
{
    QFETCH(const int, from);
    QFETCH(const QString, command);
    QFETCH(const int, key);
    QFETCH(const QString, expected);
    m_editing->ShowText("<p>Old <b>joy</b></p>");
    QVERIFY(settle());
    evaluate(*m_view, QString("{ const old = document.querySelector('p').firstChild;"
                              "document.getSelection().setBaseAndExtent(old, %1, old, 3); }")
                          .arg(from));
    // A row has either a key or a command, and 0 means that there is no key. The command comes
    // through Execute() as from a button, which is another way than a key takes through the page.
    if (key)
        QTest::keyClick(m_view->focusProxy(), Qt::Key(key));
    else
        m_editing->Execute(command);
    QVERIFY(settle());
    QTest::keyClicks(m_view->focusProxy(), "New");
    QTRY_COMPARE(html(), expected);
}

void HtmlEditingTest::keysThatWaitEnlargeThePageOnce()
{
    // The spy has to exist before Reload(), because the signal may come during the call or later.
    // For the same reason it is first asked whether it has already counted something, and waited
    // for only if not.
    QSignalSpy started(m_view.get(), &QWebEngineView::loadStarted);
    m_view->Reload();
    QVERIFY(!started.isEmpty() || started.wait());
    // The key is pressed while the page is still loading. It has to be kept for the page and then
    // done once: 1.1 is one step from the normal size, and a second one would lead further.
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Plus, Qt::ControlModifier);
    QVERIFY(settle());
    QCOMPARE(m_view->zoomFactor(), 1.1);
}

void HtmlEditingTest::returnTakesNoWordsThatAreOnlyMarked()
{
    m_editing->SetDesignMode(false);
    // Reading mode is set before this page is shown, so its paragraph is there to be read and not
    // to be changed.
    QVERIFY(showPage(*m_view, LoadHtmlPageHead()->bytes() + "<p id=first>Peace</p>" + MakeHtmlPageTail()->bytes()));
    const QSignalSpy wanted(m_editing, &HtmlEditing::writingWanted);
    evaluate(*m_view, "document.getSelection().selectAllChildren(first)");
    // The view learns of the selection from the page with some delay. If Return were pressed
    // before, it would be judged by the old state.
    QTRY_VERIFY(m_view->hasSelection());
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Return);
    // Return on marked words is no wish to write, since writing would replace them. Without a mark
    // the same key counts as one, and the signal comes exactly once.
    QCOMPARE(wanted.count(), 0);
    evaluate(*m_view, "document.getSelection().removeAllRanges()");
    QTRY_VERIFY(!m_view->hasSelection());
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Return);
    QCOMPARE(wanted.count(), 1);
}

void HtmlEditingTest::whatIsOnlyReadIsWrittenByKeysAndDrops()
{
    m_view->resize(400, 300);
    // Plays the part of the program, which turns writing on when the editor asks for it. The key
    // or drop that caused the question has to be carried out afterwards and not be lost.
    connect(m_editing, &HtmlEditing::writingWanted, this, [this] { m_editing->SetDesignMode(true); });
    const auto readOnly = [this] {
        m_editing->SetDesignMode(false);
        QVERIFY(settle());
        // The switch reaches the page later than this call returns, so the page itself is asked
        // until its text can no longer be edited.
        QTRY_COMPARE(evaluate(*m_view, "getTextElement().isContentEditable"), false);
    };
    readOnly();
    QWidget* const page = m_view->focusProxy();
    page->setFocus();
    evaluate(*m_view, "document.getSelection().selectAllChildren(first)");
    // The bold key is pressed in a text that can just be read. The mode has to change, the mark
    // has to survive that, and the command must then be applied to it.
    QTest::keySequence(page, QKeySequence::Bold);
    QTRY_COMPARE(evaluate(*m_view, "first.innerHTML"), "<b>Peace</b>");

    readOnly();
    QMimeData verse;
    verse.setHtml("<i>be with you</i>");
    verse.setText("be with you");
    // Near the lower right corner, far behind the single word. A drop there belongs to the end of
    // the text.
    const QPoint behind(m_view->width() - 5, m_view->height() - 5);
    QDragEnterEvent enter(behind, Qt::CopyAction, &verse, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(m_view.get(), &enter);
    QVERIFY(enter.isAccepted());
    // Something that is merely drawn over the page is accepted, but doesn't make it writable yet,
    // as it may be carried on to elsewhere. The drop below is what begins the writing.
    QVERIFY(!m_editing->IsDesignMode());
    QDropEvent drop(behind, Qt::CopyAction, &verse, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(m_view.get(), &drop);
    QTRY_COMPARE(evaluate(*m_view, "first.textContent"), "Peacebe with you");
}

void HtmlEditingTest::whoLeavesALinkForTheEndWritesThere()
{
    const QByteArray text = "<p id=first>See <a href='lm://x'>John 3:16</a></p><p>Peace</p>";
    m_editing->SetDesignMode(false);
    QVERIFY(showPage(*m_view, LoadHtmlPageHead()->bytes() + text + MakeHtmlPageTail()->bytes()));
    evaluate(*m_view, "isOwnText = true");
    connect(m_editing, &HtmlEditing::writingWanted, this, [this] { m_editing->SetDesignMode(true); });
    const QSignalSpy followed(m_view.get(), &CLMHtmlView::linkClicked);
    QWidget* const page = m_view->focusProxy();
    // Tab gives the focus to the link, and Return would follow it from there.
    QTest::keyClick(page, Qt::Key_Tab);
    QTRY_COMPARE(evaluate(*m_view, "document.activeElement.nodeName"), "A");
    // These keys are sent without waiting in between. Ctrl+End has to take the focus from the
    // link, so that Return opens a new line at the end and asks for writing, and the letters that
    // arrive while the mode changes must come in their order. No link may be reported as clicked.
    QTest::keyClick(page, Qt::Key_End, Qt::ControlModifier);
    QTest::keyClick(page, Qt::Key_Return);
    QTest::keyClicks(page, "and joy");
    QTRY_VERIFY2(html().endsWith("<p>Peace</p><p>and joy</p>"), qPrintable(html()));
    QCOMPARE(followed.count(), 0);
}

void HtmlEditingTest::whoClicksIntoATableFillsInTheNextCell()
{
    m_editing->SetDesignMode(false);
    QVERIFY(showPage(*m_view, LoadHtmlPageHead()->bytes() +
                                  "<table><tr><td id=first>Paul</td><td id=second></td></table>" +
                                  MakeHtmlPageTail()->bytes()));
    evaluate(*m_view, "isOwnText = true");
    connect(m_editing, &HtmlEditing::writingWanted, this, [this] { m_editing->SetDesignMode(true); });
    m_view->resize(400, 300);
    // Five pixels into the first cell, in the coordinates of the window, which here are also those
    // of the widget.
    const QVariantList place =
        evaluate(*m_view, "(({ x, y }) => [x + 5, y + 5])(first.getBoundingClientRect())").toList();
    QTest::mouseClick(m_view->focusProxy(), Qt::LeftButton, {}, QPoint(place[0].toInt(), place[1].toInt()));
    // Tab means different things in a table and outside of one. The program knows from the hit
    // info where the click went, and that comes from the page later, so it is awaited before the
    // key.
    QTRY_VERIFY(m_view->GetHitInfo().m_isInCell);
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Tab);
    QTest::keyClicks(m_view->focusProxy(), "Rome");
    QTRY_COMPARE(evaluate(*m_view, "second.innerText"), "Rome");
}

void HtmlEditingTest::aPictureThatIsClickedGoesWithDelete()
{
    m_editing->SetDesignMode(false);
    QVERIFY(
        showPage(*m_view, LoadHtmlPageHead()->bytes() +
                              "<p id=first>one <img width=80 height=40 "
                              "src='data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEAAAAALAAAAAABAAEAAAIBAAA='> two</p>" +
                              MakeHtmlPageTail()->bytes()));
    evaluate(*m_view, "isOwnText = true");
    connect(m_editing, &HtmlEditing::writingWanted, this, [this] { m_editing->SetDesignMode(true); });
    m_view->resize(400, 300);
    // Five pixels inside the lower right corner, so the click hits the picture itself and not the
    // words beside it.
    const QVariantList place = evaluate(*m_view, "(({ right, bottom }) => [right - 5, bottom - 5])"
                                                 "(document.querySelector('img').getBoundingClientRect())")
                                   .toList();
    QTest::mouseClick(m_view->focusProxy(), Qt::LeftButton, {}, QPoint(place[0].toInt(), place[1].toInt()));
    // The click has to select the picture; a mere caret would let Delete take a letter. The mark
    // must then last while the mode changes from reading to writing.
    QTRY_COMPARE(evaluate(*m_view, "document.getSelection().isCollapsed"), false);
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Delete);
    // Both blanks around the picture stay, and the 0 at the end is the number of elements that are
    // left in the paragraph. Blanks are made alike first, as the engine may turn one into a firm
    // one.
    QTRY_COMPARE(evaluate(*m_view, "first.textContent.replace(/\\s/g, ' ') + first.children.length"), "one  two0");
}

void HtmlEditingTest::whatIsDroppedStaysInItsLineWhenThatMoves()
{
    m_editing->SetDesignMode(false);
    QVERIFY(showPage(*m_view, LoadHtmlPageHead()->bytes() + "<p>one</p><p id=second>two</p><p>three</p>" +
                                  MakeHtmlPageTail()->bytes()));
    // As soon as writing is wanted, the lines move down by the distance of the second one from the
    // top. The point of the drop then no longer lies on that line, so its place in the text has to
    // be found before the signal is sent or kept through the move.
    connect(m_editing, &HtmlEditing::writingWanted, this, [this] {
        evaluate(*m_view, "document.body.style.paddingTop = second.offsetTop + 'px'"); // the bar above the text comes
        m_editing->SetDesignMode(true);
    });
    m_view->resize(400, 300);
    // The page takes the new size later than the widget. Measuring the line before would give a
    // place of the old layout.
    QTRY_COMPARE(evaluate(*m_view, "innerHeight"), 300);
    QMimeData words;
    words.setText("and a half");
    // The middle of the second line; with a place near the right edge it means the end of "two",
    // and there the dropped words have to stand.
    const int line =
        evaluate(*m_view, "(({ top, bottom }) => (top + bottom) / 2)(second.getBoundingClientRect())").toInt();
    const QPoint behind(m_view->width() - 5, line);
    QDragEnterEvent enter(behind, Qt::CopyAction, &words, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(m_view.get(), &enter);
    QDropEvent drop(behind, Qt::CopyAction, &words, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(m_view.get(), &drop);
    QTRY_COMPARE(evaluate(*m_view, "document.body.innerText.replace(/\\s+/g, ' ').trim()"), "one twoand a half three");
}

void HtmlEditingTest::anotherTextTakesThePlaceOfThisOne()
{
    type("Mark");
    m_editing->ShowText("<p>Luke</p>");
    settle();
    // The text that was changed is gone from the page, so the new one starts as unchanged.
    QVERIFY(!m_editing->IsModified());

    // The letters typed before belong to the earlier text. "undo" must neither bring them back nor
    // empty the new one.
    m_editing->Execute("undo");
    QCOMPARE(evaluate(*m_view, "document.body.innerText").toString().trimmed(), "Luke");

    evaluate(*m_view, "document.getSelection().selectAllChildren(document.body)");
    type("J");
    settle();
    QSignalSpy loaded(m_view.get(), &QWebEngineView::loadFinished);
    // The engine loads the page itself anew, without the editor being asked. What was written has
    // to be put in again afterwards, so the letter is found in the new page too.
    m_view->reload();
    QVERIFY(loaded.wait());
    QTRY_COMPARE(evaluate(*m_view, "document.body.innerText").toString().trimmed(), "J");
}

/// Notes of others are shown as they came.
void HtmlEditingTest::noTextLeadsItsPageAway()
{
    const QSignalSpy loads(m_view.get(), &QWebEngineView::loadFinished);
    m_editing->ShowText("<meta http-equiv=refresh content='0;url=https://127.0.0.1/'><p>Luke</p>");
    QVERIFY(settle());
    constexpr int moment = 500;
    // That nothing happens can't be waited for, so a fixed time is given. The refresh in the text
    // asks for no delay at all, so half a second is ample for it to begin if it were obeyed.
    QTest::qWait(moment);
    QCOMPARE(loads.count(), 0);
}

/// What was cut out of a text can't come into the next one.
void HtmlEditingTest::undoingStaysInItsText()
{
    QWidget* const keys = m_view->focusProxy();
    for (const QString name : {"Mark", "Luke", "John"}) {
        m_editing->ShowText("<p>" + name + "</p>");
        // "Redo" comes first, while there is nothing to do again, and must change nothing. Then a
        // letter is typed: the first "Undo" takes it away, and the other two find nothing more in
        // this text and must not reach into the one before.
        for (const auto key : {QKeySequence::Redo, QKeySequence::Undo, QKeySequence::Undo, QKeySequence::Undo}) {
            QTest::keySequence(keys, key);
            QVERIFY(settle());
            QCOMPARE(evaluate(*m_view, "getTextElement().innerText").toString().trimmed(), name);
            if (key == QKeySequence::Redo)
                QTest::keyClicks(keys, "x");
        }
        // Leaves a rich history behind for the next round: words, a new line, and at last the
        // whole text cut out. If the next text could still undo any of it, its comparison above
        // would fail.
        QTest::keyClicks(keys, " a");
        QTest::keyClick(keys, Qt::Key_Return);
        QTest::keyClicks(keys, "b");
        QTest::keySequence(keys, QKeySequence::SelectAll);
        QTest::keySequence(keys, QKeySequence::Cut);
        QVERIFY(settle());
    }
}

/// At the "A" of "Anna".
void HtmlEditingTest::ctrlForShiftReplacesNothing()
{
    QWidget* const keys = m_view->focusProxy();
    for (const auto& [pause, text] :
         {std::pair(0, "<p>All that he had in this world was lost there. Anna</p>"), {700, "<p>nna</p>"}}) {
        // He wants a capital "A" and holds Ctrl instead of Shift, which marks everything, and
        // "nna" would replace it all. Directly behind a blank and without a pause this is taken
        // for the slip, and the "A" is written. After 700 ms it is taken as meant, and the three
        // letters are all that is left.
        m_editing->ShowText("<p>All that he had in this world</p>");
        QVERIFY(settle());
        QTest::keySequence(keys, QKeySequence::MoveToEndOfDocument);
        QTest::keyClicks(keys, " was lost there. ");
        QTest::qWait(pause);
        QTest::keySequence(keys, QKeySequence::SelectAll);
        QTest::keyClicks(keys, "nna");
        QCOMPARE(html(), text);
        // The state "replaced" tells that a whole text has just given way to a few letters. It is
        // expected in the second case alone, and an "undo" ends it.
        QTRY_COMPARE(m_editing->IsOn("replaced"), pause > 0);
    }
    m_editing->Execute("undo");
    QTRY_VERIFY(!m_editing->IsOn("replaced"));
    QTest::keyClicks(keys, "Amen"); // what came back stands marked
    // "Amen" stands behind what came back and doesn't replace it, although all of it is marked
    // after the "undo".
    QCOMPARE(html(), "<p>All that he had in this world was lost there. Amen</p>");

    // He marks a word himself.
    QTest::keySequence(keys, QKeySequence::SelectAll);
    QTest::keyClicks(keys, "x");
    m_editing->Execute("undo");
    QTRY_VERIFY(!m_editing->IsOn("replaced"));
    evaluate(*m_view, "{ const text = document.querySelector('p').firstChild;"
                      "document.getSelection().setBaseAndExtent(text, 0, text, 3); }");
    // The first three letters were marked after the "undo", so the mark is his own and typing
    // replaces it as usual. The protection for what has come back doesn't reach further than the
    // mark that "undo" leaves.
    QTest::keyClicks(keys, "Much");
    QCOMPARE(html(), "<p>Much that he had in this world was lost there. Amen</p>");
}

void HtmlEditingTest::ctrlForShiftChangesNoLook_data()
{
    QTest::addColumn<QString>("written");
    QTest::addColumn<QKeySequence>("key");
    QTest::addColumn<QString>("next");
    QTest::addColumn<QString>("stored");
    const QKeySequence bold = QKeySequence::Bold;
    const QKeySequence italic = QKeySequence::Italic;
    // The letter behind the key decides. A blank follows here, so the key was the word "I" with
    // the wrong modifier, and nothing gets italic. In the other rows a word follows directly, and
    // the look is what was wanted.
    QTest::newRow("a word") << "and " << italic << " sang"
                            << "<p>and I sang</p>";
    QTest::newRow("a word that is meant so") << "a " << bold << "new song"
                                             << "<p>a <b>new song</b></p>";
    QTest::newRow("behind a full stop, too") << "Gk. " << italic << "agape"
                                             << "<p>Gk. <i>agape</i></p>";
}

void HtmlEditingTest::ctrlForShiftChangesNoLook()
{
    QFETCH(const QString, written);
    QFETCH(const QKeySequence, key);
    QFETCH(const QString, next);
    QWidget* const keys = m_view->focusProxy();
    m_editing->ShowText("<p><br></p>");
    QVERIFY(settle());
    QTest::keyClicks(keys, written);
    QTest::keySequence(keys, key);
    QTest::keyClicks(keys, next);
    // Blanks are compared as plain ones, as it isn't decided here which of them the engine makes
    // firm.
    QTEST(html().replace("&nbsp;", " "), "stored");
}

void HtmlEditingTest::ctrlForShiftTakesNothingBack_data()
{
    QTest::addColumn<QString>("written");
    QTest::addColumn<int>("rest"); // behind it; negative: behind each letter
    QTest::addColumn<int>("times");
    QTest::addColumn<int>("look");
    QTest::addColumn<QString>("next");
    QTest::addColumn<bool>("isMeant");
    const QString sentences = "We sang in the morning. Ruth played the organ, and all were glad. ";
    // One "Undo" in the flow of writing, followed by small letters, is a capital "Z" that went
    // wrong: the text stays and gets the letter. A pause before it changes nothing, as the next
    // row shows.
    QTest::newRow("in the flow") << sentences << 0 << 1 << 0 << "ion" << false;
    QTest::newRow("behind a sentence") << sentences << 1200 << 1 << 0 << "ion" << false;
    // Here 700 ms pass between the key and the next letter. Whoever looks at the result first has
    // meant to undo.
    QTest::newRow("after a look") << sentences << 0 << 1 << 700 << "ion" << true;
    // Other signs that it was meant: the key comes twice, a capital follows, or it is pressed in
    // the middle of a word, where no capital would stand.
    QTest::newRow("twice") << sentences << 0 << 2 << 0 << "ion" << true;
    QTest::newRow("a new sentence") << sentences << 0 << 1 << 0 << "Ion" << true;
    QTest::newRow("in a word") << "We sa" << 0 << 1 << 0 << "ion" << true;
    // Each letter takes 400 ms, so a pause of 450 ms behind the key is his usual pace and no look
    // at the result. The limit has to follow the speed of the writer; a fixed one between 450 and
    // 700 would pass as well, but not a shorter one.
    QTest::newRow("by slow hands") << "We sang of " << -400 << 1 << 450 << "ion" << false;
}

/// At the "Z" of "Zion". Who takes something back himself writes on in its place.
void HtmlEditingTest::ctrlForShiftTakesNothingBack()
{
    QFETCH(const QString, written);
    QFETCH(const int, rest);
    QFETCH(const int, times);
    QFETCH(const int, look);
    QFETCH(const QString, next);
    QFETCH(const bool, isMeant);
    QWidget* const keys = m_view->focusProxy();
    m_editing->ShowText("<p><br></p>");
    QVERIFY(settle());
    // A negative rest is the delay for each letter, a positive one the pause behind the whole
    // text. The two maxima make sure that just one of them takes effect.
    QTest::keyClicks(keys, written, Qt::NoModifier, std::max(0, -rest));
    QTest::qWait(std::max(0, rest));
    for (int i = 0; i < times; ++i)
        QTest::keySequence(keys, QKeySequence::Undo);
    QTest::qWait(look);
    QTest::keyClicks(keys, next);
    const QString text = html();
    // When the "Undo" was meant, how much it takes away isn't laid down here. The check is that
    // the next letters end the text and that no "Z" was put in.
    if (isMeant)
        QVERIFY2(text.endsWith(next + "</p>") && !text.contains('Z'), qPrintable(text));
    else
        QCOMPARE(text, "<p>" + written + "Z" + next + "</p>");
}

/// Such as all of the text selected by mistake, and a letter. But what others have written since stays.
void HtmlEditingTest::whoComesBackUndoesWhatHeDidBefore()
{
    std::map<QString, QString> stored{{"Mark", "<p>Mark</p>"}, {"Luke", "<p>Luke</p>"}};
    // Shows a text by its name, as if its reader had come back to it. The name ties the visits
    // together, while the text itself comes from the map each time. An empty string from "keep"
    // means that it was stored; other tests return a problem there.
    const auto show = [&](const QString& name) {
        m_editing->ShowText({.name = name,
                             .read = [&stored, name] { return stored[name]; },
                             .keep =
                                 [&stored, name](const QString& html, const QString&, bool) {
                                     stored[name] = html;
                                     return QString();
                                 }});
        return settle();
    };
    QWidget* const keys = m_view->focusProxy();
    // All is marked and lost to one letter. That is the mishap from which the steps below come
    // back.
    const auto replaceAll = [&] {
        QTest::keySequence(keys, QKeySequence::SelectAll);
        QTest::keyClicks(keys, "x");
        return settle();
    };
    QVERIFY(show("Mark"));
    QTest::keyClicks(keys, " wrote of the Lord and his way");
    QVERIFY(settle() && replaceAll() && show("Luke"));
    // The last change was made in the other text. Here the key finds nothing, and in particular
    // must not undo something there unseen.
    QTest::keySequence(keys, QKeySequence::Undo);
    QCOMPARE(html(), "<p>Luke</p>");

    QVERIFY(show("Mark"));
    QCOMPARE(html(), "<p>x</p>");
    // The steps of the earlier visit are still there in their order: first the single letter goes,
    // then the words typed before. "Redo" leads forward over the same steps, once as a command and
    // once as a key.
    QTest::keySequence(keys, QKeySequence::Undo);
    QCOMPARE(html(), "<p>Mark wrote of the Lord and his way</p>");
    QTest::keySequence(keys, QKeySequence::Undo);
    QCOMPARE(html(), "<p>Mark</p>");
    m_editing->Execute("redo");
    QTest::keySequence(keys, QKeySequence::Redo);
    QCOMPARE(html(), "<p>x</p>");
    m_editing->Execute("undo");
    // Going to the other text stores this one as it stands after the "undo", and that is what the
    // map has to hold, not the single letter.
    QVERIFY(show("Luke"));
    QCOMPARE(stored["Mark"], "<p>Mark wrote of the Lord and his way</p>");

    // Undone too often, all can be done again.
    QVERIFY(show("Mark"));
    QTest::keyClicks(keys, " the evangelist");
    const QString written = html();
    // Three times back reaches beyond this visit into the one before, and four times forward is
    // one more than needed. The surplus must do nothing, and the end is the newest text with all
    // of its words.
    for (const char* const step : {"undo", "undo", "undo", "redo", "redo", "redo", "redo"}) {
        m_editing->Execute(step);
        QVERIFY(settle());
    }
    QCOMPARE(html(), written);

    // Somebody else went on in what he had spoilt.
    QVERIFY(replaceAll() && m_editing->Store());
    // The other writer's text holds all that was spoilt, and his letter "x" behind it. Bringing
    // back the old words without a look at what is there now would give them twice, so the name
    // "Mark" is counted.
    stored["Mark"] = QString(written).replace("</p>", ", it is said.x</p>");
    m_editing->RenewText();
    QVERIFY(settle());
    m_editing->Execute("undo");
    QVERIFY(settle());
    QVERIFY2(html().count("Mark") == 1, qPrintable(html()));
    stored["Mark"] = written;
    m_editing->RenewText();
    QVERIFY(settle());

    // A backup brings back what he had spoilt.
    QVERIFY(replaceAll() && m_editing->Store());
    // The place holds the full text again, without his doing. This counts as a further step:
    // "undo" leads to the "x" that he had left, and "redo" to the text of the backup.
    stored["Mark"] = written;
    m_editing->RenewText();
    QVERIFY(settle());
    QCOMPARE(html(), written);
    QVERIFY(show("Luke") && show("Mark"));
    for (const char* const step : {"undo", "redo"}) {
        m_editing->Execute(step);
        QVERIFY(settle());
        QCOMPARE(html(), *step == 'u' ? "<p>x</p>" : written);
    }
    QCOMPARE(html(), written);

    // With one "undo" too many he can do again each step, not only all at once.
    QVERIFY(replaceAll());
    // The first "undo" removes the "x", the second one the words before it. A single "redo" has to
    // return to the text before the mishap; if it did everything again at once, the "x" would
    // stand there.
    for (const char* const step : {"undo", "undo", "redo"}) {
        m_editing->Execute(step);
        QVERIFY(settle());
    }
    QCOMPARE(html(), written);

    // What was undone in another text stays there.
    QVERIFY(show("Luke"));
    // Words are written and taken back in this text, and then the other one is shown. The steps
    // there lead back and forth in its own history, and none of these words may turn up in it.
    QTest::keyClicks(keys, " the physician");
    m_editing->Execute("undo");
    QVERIFY(settle() && show("Mark"));
    for (const char* const step : {"undo", "redo", "undo", "redo"}) {
        m_editing->Execute(step);
        QVERIFY(settle());
    }
    QCOMPARE(html(), written);
    QVERIFY(show("Luke"));

    // Whoever writes on has nothing to do again.
    QVERIFY(replaceAll() && show("Mark") && replaceAll() && show("Luke") && show("Mark"));
    // After the "Undo" an exclamation mark is typed, which ends what could be done again. So
    // "Redo" changes nothing, and the "x" of the mishap doesn't return.
    QTest::keySequence(keys, QKeySequence::Undo);
    QTest::keyClicks(keys, "!");
    QTest::keySequence(keys, QKeySequence::Redo);
    QCOMPARE(html(), "<p>Mark wrote of the Lord and his way the evangelist!</p>");

    // What he did at other places stays.
    const QString gospel = "<p>Luke</p><p>" + QString("And it came to pass. ").repeated(9) + "</p>";
    stored["Luke"] = gospel;
    QVERIFY(show("Luke"));
    QTest::keySequence(keys, QKeySequence::MoveToStartOfDocument);
    // Two changes far from each other, at the start and at the end, with a long passage between
    // them. Each must be undone at its own place, the later one first, and the first "Undo" has to
    // leave "Saint " alone.
    QTest::keyClicks(keys, "Saint ");
    QVERIFY(settle());
    QTest::keySequence(keys, QKeySequence::MoveToEndOfDocument);
    QTest::keyClicks(keys, "Amen");
    QVERIFY(settle() && show("Mark") && show("Luke"));
    QTest::keySequence(keys, QKeySequence::Undo);
    QCOMPARE(html(), QString(gospel).replace("<p>Luke", "<p>Saint Luke"));
    QTest::keySequence(keys, QKeySequence::Undo);
    QCOMPARE(html(), gospel);
    QTest::keyClicks(keys, "x"); // he sees where it was
    QCOMPARE(html(), QString(gospel).replace("<p>Luke", "<p>xLuke"));

    stored["John"] = "<p>John</p>";
    // Two visits with a few words each. On the third one "Undo" takes back what the second one
    // added, and the caret stands where that was, so "It" goes on behind "wrote. ".
    for (const char* const words : {" wrote. ", "So "}) {
        QVERIFY(show("John"));
        QTest::keyClicks(keys, words);
        QVERIFY(settle() && show("Luke"));
    }
    QVERIFY(show("John"));
    QTest::keySequence(keys, QKeySequence::Undo);
    QTest::keyClicks(keys, "It");
    QCOMPARE(html(), "<p>John wrote. It</p>");

    // Behind his words somebody else has written.
    stored["Ruth"] = "<p>Base.</p>";
    QVERIFY(show("Ruth"));
    QTest::keySequence(keys, QKeySequence::MoveToEndOfDocument);
    QTest::keyClicks(keys, " Mine.");
    QVERIFY(settle() && m_editing->Store());
    // Her sentence stands directly behind his. The "undo" has to find " Mine." in the changed text
    // and take out that alone.
    stored["Ruth"] = "<p>Base. Mine. Hers.</p>";
    m_editing->RenewText();
    QVERIFY(settle());
    m_editing->Execute("undo");
    QVERIFY(settle());
    QCOMPARE(html(), "<p>Base. Hers.</p>");

    // Somebody else has written in what he had left.
    stored["Job"] = "<p>Base.</p><p>A long passage that he takes out for a moment.</p>";
    QVERIFY(show("Job"));
    evaluate(*m_view, "document.getSelection().selectAllChildren(getTextElement().lastElementChild)");
    // He deletes the second paragraph, and somebody else then adds to the first one. The passage
    // has to come back at its place without putting the first paragraph back to what it was before
    // her words.
    QTest::keySequence(keys, QKeySequence::Delete);
    QVERIFY(settle() && m_editing->Store());
    stored["Job"].replace("Base.", "Base. Hers.");
    m_editing->RenewText();
    QVERIFY(settle());
    m_editing->Execute("undo");
    QVERIFY(settle());
    QCOMPARE(html(), "<p>Base. Hers.</p><p>A long passage that he takes out for a moment.</p>");

    // What was pasted by mistake, and taken back at once, stays away.
    stored["Acts"] = "<p>Short.</p>";
    QVERIFY(show("Acts"));
    // The passage is put in and taken back within one visit, so it was never meant to stay. On the
    // next visit the first "Undo" takes " More" and the second one has nothing to do; neither may
    // bring the passage up again.
    m_editing->Execute("insertHTML", "A long passage that somebody pastes by mistake. ");
    QVERIFY(settle());
    m_editing->Execute("undo");
    QVERIFY(settle());
    QTest::keySequence(keys, QKeySequence::MoveToEndOfDocument);
    QTest::keyClicks(keys, " More");
    QVERIFY(settle() && show("Luke") && show("Acts"));
    for (int i = 0; i < 2; ++i) {
        QTest::keySequence(keys, QKeySequence::Undo);
        QCOMPARE(html(), "<p>Short.</p>");
    }

    // What went in many steps lies in their order, and whoever held the key too long has it again.
    for (const bool goesOn : {false, true}) {
        const QString name = goesOn ? "Jude" : "Peter";
        stored[name] = "<p>" + name + "</p>";
        QVERIFY(show(name));
        QTest::keySequence(keys, QKeySequence::MoveToEndOfDocument);
        // Each word is settled before the next one, which gives a long row of small steps and not
        // one large one. The sentence ends with a blank, so splitting leaves an empty word at the
        // end, which types just a blank.
        for (const QString& word : QString("Mercy and peace and love be multiplied to you. ").repeated(3).split(' ')) {
            QTest::keyClicks(keys, ' ' + word);
            QVERIFY(settle());
        }
        const QString letter = html();
        // For "Peter" the key is pressed twice, and nothing is written after it. For "Jude" it is
        // held for nine steps, and then an exclamation mark is typed, which normally would make
        // the undone words unreachable.
        for (int i = 0; i < (goesOn ? 9 : 2); ++i)
            QTest::keySequence(keys, QKeySequence::Undo);
        const QString rest = html();
        if (goesOn)
            QTest::keyClicks(keys, "!");
        QVERIFY(settle() && show("Luke") && show(name));
        // For "Peter" one more step back makes the text shorter still, and then three times
        // "Redo", for the two before and the one after the change of texts, return to the full
        // letter. For "Jude" the first "Undo" takes the exclamation mark and the second one brings
        // back all that the nine had taken.
        for (int i = 0; i <= goesOn; ++i)
            QTest::keySequence(keys, QKeySequence::Undo);
        if (!goesOn) {
            QVERIFY2(html().size() < rest.size(), qPrintable(html()));
            for (int i = 0; i < 3; ++i)
                QTest::keySequence(keys, QKeySequence::Redo);
        }
        QCOMPARE(html(), letter);
    }

    QVERIFY(show("Luke") && replaceAll() && show("Mark"));
    // The place now holds a text that has nothing in common with what he had written or spoilt.
    // His old steps don't fit it, so the key leaves it as it is.
    stored["Luke"] = "<p>Theophilus</p>";
    QVERIFY(show("Luke"));
    QTest::keySequence(keys, QKeySequence::Undo);
    QCOMPARE(html(), "<p>Theophilus</p>");
}

void HtmlEditingTest::whatWentByMistakeComesBackAfterTheNextStart()
{
    static QString stored; // another thread may write it
    const QString greeting = "Peace to all who are in this house", more = " and beyond, wherever they may live";
    // A picture stands in the middle of the words, so what is brought back has to be the whole
    // HTML and not just its letters.
    const QString sermon = "<p>Peace<img src=\"data:image/gif;base64,R0lGODlh\"> be with you, and with all</p>";
    const auto show = [&] {
        m_editing->ShowText({.name = "Sermon",
                             .read = [] { return stored; },
                             .keep =
                                 [](const QString& html, auto&&...) {
                                     stored = html;
                                     return QString();
                                 }});
        return settle();
    };
    // With another text in its place, what it was is forgotten, as when the program ends.
    const auto restart = [&] {
        m_editing->ShowText("");
        QVERIFY(settle());
        const QString last = std::exchange(stored, sermon + greeting + more + "<p>Amen</p>");
        QVERIFY(show());
        m_editing->ShowText("");
        QVERIFY(settle());
        stored = last;
        QVERIFY(show());
    };
    const auto press = [this](const auto& key) {
        QTest::keySequence(m_view->focusProxy(), key);
        return html();
    };
    // Store() is called here so that the string holds the letters at once; the steps below go on
    // from what is stored.
    const auto write = [this](const QString& letters) {
        QTest::keyClicks(m_view->focusProxy(), letters);
        return settle() && m_editing->Store();
    };
    stored = sermon;
    QVERIFY(show());
    press(QKeySequence::SelectAll);
    QVERIFY(write("b"));
    restart();
    QCOMPARE(html(), "<p>b</p>");
    // Opening the text and leaving it again must not use up the way back. The "Undo" after the
    // second start still has to find the sermon.
    restart(); // he has only looked
    QCOMPARE(press(QKeySequence::Undo), sermon);

    // What was pasted by mistake, and taken back at once, stays away.
    m_editing->Execute("insertHTML", greeting + more + greeting + more + greeting + more);
    QVERIFY(settle());
    press(QKeySequence::Undo);
    QVERIFY(settle() && m_editing->Store());
    restart();
    QCOMPARE(press(QKeySequence::Undo), sermon);

    // With "Undo" too often, too.
    QVERIFY(write(greeting + more + greeting + more));
    const QString whole = stored;
    m_editing->ShowText("");
    QVERIFY(settle() && show());
    // He holds the key too long and loses what he had just written. Nine steps are more than there
    // are, and the text is stored in its short form. After the next start a single "Undo" returns
    // the whole text.
    for (int i = 0; i < 9; ++i)
        press(QKeySequence::Undo);
    QVERIFY(settle() && m_editing->Store() && !stored.contains(more));
    restart();
    QCOMPARE(press(QKeySequence::Undo), whole);

    // It may happen again.
    press(QKeySequence::SelectAll);
    QVERIFY(write("b"));
    restart();
    QCOMPARE(press(QKeySequence::Undo), whole);

    // Somebody else may have gone on behind the letter.
    press(QKeySequence::MoveToPreviousChar);
    press(QKeySequence::SelectAll);
    QVERIFY(write("b"));
    restart();
    // Her words follow the letter that the mishap has left, so they are taken as the continuation
    // of the spoilt line. "Undo" puts the whole former text in the place of it.
    stored = "<p>b, said Ann</p>";
    m_editing->RenewText();
    QVERIFY(settle());
    QCOMPARE(press(QKeySequence::Undo), whole);

    // Where he has left nothing, their words are a text of their own, and both stay.
    press(QKeySequence::MoveToPreviousChar);
    press(QKeySequence::SelectAll);
    // This time nothing is left behind, not even a letter to which her words could be joined. Her
    // paragraph therefore stays, and his text comes back below it.
    press(QKeySequence::Delete);
    QVERIFY(settle() && m_editing->Store());
    stored = "<p>said Ann</p>";
    m_editing->RenewText();
    QVERIFY(settle());
    QCOMPARE(press(QKeySequence::Undo), "<p>said Ann</p>" + whole);

    // What he has shortened before, or taken back, stays so.
    evaluate(*m_view, "document.getSelection().selectAllChildren(getTextElement().lastElementChild)");
    // He deletes the last paragraph on purpose, writes two pieces and takes the second one back.
    // What remains is the state to which a later mishap has to return, not the longest text that
    // there ever was.
    press(QKeySequence::Delete);
    QVERIFY(write(greeting));
    QVERIFY(write(more));
    press(QKeySequence::Undo);
    const QString shorter = html();
    QVERIFY(shorter.contains(greeting) && !shorter.contains("be with you") && !shorter.contains("live"));
    press(QKeySequence::MoveToPreviousChar); // behind a blank, the next key might be meant as a capital
    press(QKeySequence::SelectAll);
    QVERIFY(write("b"));
    restart();
    QCOMPARE(press(QKeySequence::Undo), shorter);

    // Who writes on after the next start meant it.
    press(QKeySequence::MoveToPreviousChar);
    press(QKeySequence::SelectAll);
    QVERIFY(write("b"));
    restart();
    // He adds a letter to the one that was left, so the short text is what he wanted. After the
    // next start "Undo" has nothing to offer and "be" stays.
    QVERIFY(write("e"));
    restart();
    QCOMPARE(press(QKeySequence::Undo), "<p>be</p>");
}

/// However much he did there, and elsewhere since; and his caret is where it was.
void HtmlEditingTest::whoComesBackUndoesOneThingAfterTheOther()
{
    // The editor outlives this function.
    static std::map<QString, QString> stored{{"Sermon", "<p>The draw.</p><p>End.</p>"},
                                             {"Notes", ""},
                                             {"Order", "<p>Order.</p>"},
                                             {"Maps", "<p>One<img src=\"data:image/gif;base64,R0lGODdh\"></p>"},
                                             {"Psalm", "<p>Sing.</p><p>End.</p>"},
                                             {"Luke", ""},
                                             {"Mark", ""},
                                             {"John", ""}};
    // The strings are static, and the callbacks take the name by value, so that storing can still
    // go on when the function has ended. at() is used since each name is in the map from the
    // start; a lookup that might insert would change the map under another thread.
    const auto show = [&](const QString& name) {
        m_editing->ShowText({.name = name,
                             .read = [name] { return stored.at(name); },
                             .keep =
                                 [name](const QString& html, const QString&, bool) {
                                     stored.at(name) = html; // another thread may do so
                                     return QString();
                                 }});
        return settle();
    };
    const auto press = [this](const auto& key) {
        QTest::keySequence(m_view->focusProxy(), key);
        return html();
    };
    const auto write = [this](const QString& letters) {
        QTest::keyClicks(m_view->focusProxy(), letters);
        return html();
    };
    // Puts the caret behind the fourth letter of a line: behind the full stop of "End.", and
    // behind the word "Line" in the long texts below.
    const auto goTo = [this](int line) {
        evaluate(
            *m_view,
            QString("document.getSelection().collapse(document.querySelectorAll('p')[%1].firstChild, 4)").arg(line));
    };

    // A line that he wrote and took away again, at one visit.
    QVERIFY(show("Sermon"));
    goTo(1);
    const QString before = write(" Done? A camel.");
    // The mark goes back from the caret to the start of the paragraph, so the cut takes the old
    // words of the line together with the new ones.
    evaluate(*m_view, "document.getSelection().modify('extend', 'backward', 'paragraphboundary')");
    press(QKeySequence::Cut);
    QVERIFY(show("Notes") && show("Sermon"));
    // Writing and cutting happened in one visit and cancel each other out in part. They must still
    // be two steps: the first "Undo" after coming back shows the line with all that he wrote.
    QCOMPARE(press(QKeySequence::Undo), before);

    // A line that he wrote and made a list of.
    QVERIFY(show("Order"));
    evaluate(*m_view, "document.getSelection().modify('move', 'forward', 'documentboundary')");
    const QString line = write(" Hymn");
    m_editing->Execute("insertUnorderedList");
    // The list is made after the words, so one "Undo" takes the list away and leaves the line with
    // " Hymn" in it.
    QVERIFY(html().contains("<ul>") && show("Notes") && show("Order"));
    QCOMPARE(press(QKeySequence::Undo), line);

    // A picture that came before another one, and went.
    QVERIFY(show("Maps"));
    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('p').firstChild, 0)");
    // The new picture goes before the one that was there. Both have no letters, so they can be
    // told apart just by their source, and after the "Undo" they have to stand in the same order
    // as before.
    m_editing->Execute("insertHTML", "<img src='data:image/gif;base64,R0lGODlh'>");
    const QString maps = html();
    QVERIFY(show("Notes") && show("Maps"));
    evaluate(*m_view, "document.getSelection().selectAllChildren(document.querySelector('p'))");
    press(Qt::Key_Delete);
    QVERIFY(show("Notes") && show("Maps"));
    QCOMPARE(press(QKeySequence::Undo), maps);

    // The caret stands behind what comes again, also where the next letter is the same as the last one.
    QVERIFY(show("Psalm"));
    // "Sing." and "Sing. Amen." both end with a full stop. Compared from the end, the new part
    // could be read as ". Amen" with the old point behind it, and the caret would then stop before
    // the last point. The "x" shows that it stands behind it.
    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('p').firstChild, 5)");
    write(" Amen.");
    QVERIFY(show("Notes") && show("Psalm"));
    press(QKeySequence::Undo);
    press(QKeySequence::Redo);
    QCOMPARE(write("x"), "<p>Sing. Amen.x</p><p>End.</p>");

    // Many corrections here, and far more elsewhere.
    const int corrections = 110;
    QString lines;
    for (int i = 0; i < corrections; ++i)
        lines += "<p>Line of the sermon " + QString::number(i) + "</p>";
    const QStringList names{"Luke", "Mark", "John"};
    for (const QString& name : names) {
        stored.at(name) = lines;
        QVERIFY(show(name));
        for (int i = 0; i < corrections; ++i) {
            goTo(i);
            write("x");
        }
    }
    for (const QString& name : names) {
        QVERIFY(show(name));
        qsizetype left = corrections;
        for (int i = 0; i < corrections; ++i) {
            // The lines themselves contain no "x", so the count is the number of corrections that
            // are left. A press may find nothing more to do, but it must not take two at once.
            const qsizetype now = press(QKeySequence::Undo).count("x");
            QVERIFY2(now == left || now == left - 1, qPrintable(QString("%1 of %2").arg(now).arg(left)));
            left = now;
        }
        // 110 presses have to bring fewer than 55 corrections to remain. So it isn't asked that
        // every step is remembered, but that more than half of them are.
        QVERIFY(left < corrections / 2);
    }
    QVERIFY(show("Notes")); // all is stored
}

void HtmlEditingTest::whatIsOnlyToReadWaitsForItsPage()
{
    m_editing->SetDesignMode(false);
    // The text is given before its page exists. It has to be kept and put in when the page has
    // come, although nothing can be written in it; and the letter below must leave it as it is.
    m_editing->ShowText("Choose a note");
    QVERIFY(showPage(*m_view, LoadHtmlPageHead()->bytes() + MakeHtmlPageTail()->bytes()));
    QTRY_COMPARE(evaluate(*m_view, "getTextElement().innerText").toString().trimmed(), "Choose a note");
    type("x");
    QCOMPARE(evaluate(*m_view, "getTextElement().innerText").toString().trimmed(), "Choose a note");
}

void HtmlEditingTest::aWholePageIsPutInAsItsText()
{
    type("See ");
    // A whole page with a head and a style sheet is put in at the caret. Just what stands in its
    // body may arrive there, inside the paragraph: no link to a style sheet, and no tags of a
    // page.
    m_editing->Execute("insertHTML", "<html><head><link rel=stylesheet href='lm://x'></head><body><b>John</b></body>");
    QTRY_COMPARE(html(), "<p id=\"first\">See <b>John</b></p>");
}

void HtmlEditingTest::writingGoesOnInSight()
{
    const auto scrolled = [this] { return evaluate(*m_view, "window.scrollY").toInt(); };
    m_editing->Execute("insertHTML", QString("And God said<br>").repeated(500));
    // The caret stands behind the last of 500 lines, so the page has to follow it down.
    QTRY_VERIFY(scrolled() > 500);
    // Scrolled back to the top by hand, the caret is out of sight. "undo" and "redo" change the
    // text at it, and the page has to go there again.
    evaluate(*m_view, "window.scrollTo(0, 0)");
    m_editing->Execute("undo");
    m_editing->Execute("redo");
    QTRY_VERIFY(scrolled() > 500);

    m_view->resize(600, 400);
    QTRY_COMPARE(evaluate(*m_view, "innerHeight"), 400);
    // The end of a line, chosen up to the next one, was taken away.
    m_editing->ShowText(QString("<p>one</p>").repeated(100));
    QVERIFY(settle());
    // The mark reaches from behind the last letter of the first line to the start of the next one,
    // so it contains nothing but the line's end. Delete joins the two lines.
    evaluate(*m_view, "(([line, next]) => document.getSelection().setBaseAndExtent(line.firstChild, 3, next, 0))"
                      "(document.querySelectorAll('p'))");
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Delete);
    QTRY_VERIFY(html().startsWith("<p>oneone</p>"));
    m_editing->Execute("undo");
    QTRY_VERIFY(html().startsWith("<p>one</p>"));
    QVERIFY(settle());
    // The change and its "undo" happened in the first lines, which were in sight all the time. The
    // page must not jump, although the text is much longer than the window.
    QCOMPARE(scrolled(), 0);

    m_editing->ShowText("<p>Map</p>");
    QTRY_COMPARE(scrolled(), 0);
    QImage map(400, 3000, QImage::Format_RGB32);
    map.fill(Qt::darkGreen);
    QApplication::clipboard()->setImage(map);
    m_editing->Execute("paste");
    // The picture is 3000 pixels high in a window of 400, and writing goes on behind it. So more
    // than 2000 pixels have to be scrolled to bring the caret into sight; that also takes until
    // the picture has its size.
    QTRY_VERIFY(scrolled() > 2000);
}

void HtmlEditingTest::whatWasChosenHoldsInAnotherParagraph_data()
{
    QTest::addColumn<QString>("command");
    for (const char* command : {"justifyCenter", "insertUnorderedList"})
        QTest::newRow(command) << command;
}

void HtmlEditingTest::whatWasChosenHoldsInAnotherParagraph()
{
    QFETCH(QString, command);
    m_editing->ShowText("<p><b>Peace</b></p>");
    // Bold is switched off and a size chosen without a letter being typed, so both live just at
    // the caret. They have to survive Return and then a command that rebuilds the line, each of
    // which could drop them.
    m_editing->Execute("bold");
    m_editing->Execute("fontSize", "6");
    QVERIFY(settle());
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Return);
    m_editing->Execute(command);
    QVERIFY(settle());
    QTRY_VERIFY(!m_editing->IsOn("bold"));
    type("x");
    // The engine itself is asked at the caret after the letter was typed, so the answers are about
    // the look in which that letter was really written.
    QCOMPARE(evaluate(*m_view, "document.queryCommandState('bold')").toBool(), false);
    QCOMPARE(evaluate(*m_view, "document.queryCommandValue('fontSize')").toString(), "6");
}

void HtmlEditingTest::theLineThatWasClickedIsAlignedAlone()
{
    m_editing->ShowText("<p>A</p><p>B</p><p>C</p>");
    QVERIFY(settle());
    // The mark ends before the first letter of the second line, as three clicks leave it. That
    // line has no marked letter and must not be aligned. The constant stays known to the page for
    // the script below.
    evaluate(*m_view, "const lines = document.querySelectorAll('p');"
                      "document.getSelection().setBaseAndExtent(lines[0].firstChild, 0, lines[1], 0)");
    m_editing->Execute("justifyCenter");
    QTRY_COMPARE(html(), "<p style=\"text-align: center;\">A</p><p>B</p><p>C</p>");
    // Now the mark really reaches into the third line, so both it and the second one are aligned,
    // and the first one keeps its own place.
    evaluate(*m_view, "document.getSelection().setBaseAndExtent(lines[1].firstChild, 0, lines[2].firstChild, 1)");
    m_editing->Execute("justifyRight");
    QTRY_COMPARE(html(), "<p style=\"text-align: center;\">A</p><p style=\"text-align: right;\">B</p>"
                         "<p style=\"text-align: right;\">C</p>");
}

void HtmlEditingTest::aListIsKeptInItsPlace()
{
    m_editing->Execute("justifyCenter");
    m_editing->Execute("insertUnorderedList");
    QTRY_VERIFY(html().contains("<li"));
    // As who reads it again finds it.
    const QString place = "(() => { const page = new DOMParser().parseFromString(`%1`, 'text/html');"
                          "document.body.append(...page.body.children);"
                          "return getComputedStyle([...document.querySelectorAll('li')].at(-1)).textAlign; })()";
    QCOMPARE(evaluate(*m_view, place.arg(html())).toString(), "center");
}

void HtmlEditingTest::whoMakesAListStaysInHisPlace_data()
{
    QTest::addColumn<QString>("text");
    // Fifteen lines of markup would be no better: the caret stands behind "pea", inside an element
    // of its own, and the rows differ in what is around that element and before it.
    const QString line = "<font face=\"Default\" size=\"3\">grace and pea</font>";
    QTest::newRow("paragraph") << "<p>" + line + "</p>";
    QTest::newRow("behind another") << "<p>Mercy</p><p>" + line + "</p>";
    QTest::newRow("behind a list") << "<ul><li>Mercy</li></ul><p>" + line + "</p>";
    QTest::newRow("line") << "<div>" + line + "</div>";
    QTest::newRow("looks") << "<p>And <b>grace</b> and <i>pea</i></p>";
}

void HtmlEditingTest::whoMakesAListStaysInHisPlace()
{
    QFETCH(QString, text);
    m_editing->ShowText(text);
    // A list of points, then the same as a numbered list, and at last the second numbered command
    // ends the list. Each rebuilds the line, and the letter typed after each shows whether the
    // caret has stayed behind "pea": three times "x" in a row at the end.
    for (const char* const command : {"insertUnorderedList", "insertOrderedList", "insertOrderedList"}) {
        m_editing->Execute(command);
        QVERIFY(settle());
        type("x");
    }
    const QString lines = evaluate(*m_view, "document.body.innerText").toString();
    QVERIFY2(lines.contains("grace and peaxxx"), qPrintable(lines));
}

void HtmlEditingTest::anEmptyTextFollowsItsReader()
{
    // The callbacks hold the strings together with the test, so these live as long as the editor
    // may still call them.
    const auto face = std::make_shared<QString>("Arial");
    const auto stored = std::make_shared<QString>();
    // An empty text has nothing to store, but it needs a look for its first letter. It is fetched
    // through a function and not given once, so that a renewed text can follow a choice made
    // meanwhile.
    m_editing->ShowText({.blank = [face] { return "<p><font face=\"" + *face + "\"><br></font></p>"; },
                         .read = [stored] { return *stored; },
                         .keep =
                             [stored](const QString& html, const QString&, bool) {
                                 *stored = html;
                                 return QString();
                             }});
    QVERIFY(settle());
    // With "Courier" the text is still empty, so renewing it takes up the new face. With "Georgia"
    // an "x" is stored already, and the words keep the face in which they were written: both
    // letters stand in "Courier".
    for (const char* const chosen : {"Courier", "Georgia"}) { // the second when something is written
        *face = chosen;
        m_editing->RenewText();
        QVERIFY(settle());
        type("x");
        QVERIFY(settle());
        QVERIFY(m_editing->Store());
    }
    QCOMPARE(*stored, "<p><font face=\"Courier\">xx</font></p>");
}

void HtmlEditingTest::copiesHaveTheLooksOfTheText()
{
    m_editing->Execute("insertHTML", "one <b>two three</b>");
    QVERIFY(settle());
    // Sends the page a clipboard event with a store of its own and returns what the page puts in.
    // So the system's clipboard plays no part. A leading meta tag, which may be added to HTML
    // there, is removed before comparing.
    const auto leave = [this](const char* way, int letters) {
        const QString script = "(word => {"
                               "document.getSelection().setBaseAndExtent(word, 0, word, %2);"
                               "const event = new ClipboardEvent('%1', {clipboardData: new DataTransfer(), "
                               "bubbles: true});"
                               "word.parentElement.dispatchEvent(event);"
                               "return event.clipboardData.getData('text/html').replace(/^<meta[^>]*>/, '');"
                               "})(document.querySelector('b').firstChild)";
        return evaluate(*m_view, script.arg(way).arg(letters)).toString();
    };
    // Just the letters inside the bold element are marked. Their look lies in the element around
    // them, so it has to be added to the copy.
    QCOMPARE(leave("copy", 3), "<b>two</b>");
    QCOMPARE(leave("copy", 4), "<b>two&nbsp;</b>"); // any other blank would get lost where it is pasted
    QCOMPARE(leave("cut", 3), "<b>two</b>");
    QVERIFY(!html().contains("two"));

    // Other programs can't follow its links, and have white paper.
    evaluate(*m_view, "document.querySelector('b').outerHTML ="
                      "`<a href='lm://bcv/x'><font color='#ffffff' id=white><b>two</b></font></a>`");
    // For other programs the link becomes a plain element that still names its verse in an
    // attribute, and the white of the letters is left out, as it couldn't be read on white paper.
    // Bold and the other attributes stay.
    QCOMPARE(leave("copy", 3), "<span data-lm-verse=\"lm://bcv/x\"><font id=\"white\"><b>two</b></font></span>");

    m_editing->ShowText("<table><tbody><tr><td>A</td><td>B</td></tr><tr><td>C</td><td>D</td></tr></tbody></table>");
    QVERIFY(settle());
    // The mark goes from one cell to the next in the same row. The copy has to be a whole table
    // again, but with that row alone; loose cells would lose their order when they are pasted.
    const QString row = "(() => { const [a, b] = document.querySelectorAll('td');"
                        "document.getSelection().setBaseAndExtent(a.firstChild, 0, b.firstChild, 1);"
                        "return getContents(getSelectionRange()).innerHTML; })()";
    QCOMPARE(evaluate(*m_view, row).toString(), "<table><tbody><tr><td>A</td><td>B</td></tr></tbody></table>");
    // Three clicks mark a cell up to the start of the next one. With the flag for that set, the
    // copy is the words of the first cell, and no table is made of them.
    const QString clicked =
        "(() => { const [a, b] = document.querySelectorAll('td'); isLineClicked = true;" // three times
        "document.getSelection().setBaseAndExtent(a.firstChild, 0, b, 0);"
        "return copyText(getSelectionRange()).innerHTML; })()";
    QCOMPARE(evaluate(*m_view, clicked).toString(), "A");
}

void HtmlEditingTest::commandsCopyAndCutWhatIsWritten()
{
    m_editing->Execute("insertHTML", "one <b>two</b>");
    QVERIFY(settle());
    evaluate(*m_view, "document.getSelection().selectAllChildren(document.querySelector('b'))");
    // Another text is put on the clipboard first, here and before the cut. Otherwise the right
    // word from an earlier step could pass for the result of this one.
    QGuiApplication::clipboard()->setText("other");
    m_view->CopySelection();
    QTRY_COMPARE(QGuiApplication::clipboard()->text(), "two");
    QGuiApplication::clipboard()->setText("other");
    m_editing->Execute("cut");
    QTRY_COMPARE(QGuiApplication::clipboard()->text(), "two");
    QTRY_VERIFY(!html().contains("two"));

    // Gathers what plain text has to express by itself: numbers and letters of nested lists, a
    // list with its own sign, cells that are empty or have several lines, and a line below the
    // table.
    m_editing->ShowText("<ol><li>one</li><li><p>two</p><ol type=a><li>three</li></ol></li></ol>"
                        "<ul style='list-style-type: \"\u2610 \"'><li>four</li></ul>"
                        "<table><tr><td><p>A</p></td><td><p></p></td><td><p>B</p><p>C</p></td></tr>"
                        "<tr><td>D<div>d</div></td><td>E</td><td></td></tr></table><div>five</div>");
    QVERIFY(settle());
    evaluate(*m_view, "document.getSelection().selectAllChildren(getTextElement())");
    m_view->CopySelection();
    // Cells are parted by tabs and rows by line ends. The empty cell between A and B gives two
    // tabs in a row, and the empty one at the end leaves a tab behind E. Double line ends are made
    // single first, so the space between paragraphs isn't compared.
    QTRY_COMPARE(QGuiApplication::clipboard()->text().replace("\n\n", "\n"),
                 "1. one\n2. two\n    a. three\n\u2610 four\nA\t\tB\nC\nD\nd\tE\t\nfive");
}

void HtmlEditingTest::coloursOfDarkPagesAreReadOnLightPaper_data()
{
    QTest::addColumn<QString>("text");
    // Tells whether the word is still pure white afterwards. That is right just where it stands on
    // a dark ground of its own, as a marker or a table; on white paper or a light marker it has to
    // change.
    QTest::addColumn<bool>("isKept");
    QTest::newRow("white") << "<font color='#ffffff'><b id=word>A</b></font>" << false;
    QTest::newRow("of an own book") << "<span style='color: rgb(255, 255, 255);' id=word>A</span>" << false;
    QTest::newRow("pale") << "<font color='#fff3a8' id=word>A</font>" << false;
    QTest::newRow("black marker") << "<span style='background-color: rgb(0, 0, 0);'><b id=word>A</b></span>" << false;
    QTest::newRow("on a light marker")
        << "<span style='background-color: #fff3a8'><font color='#ffffff' id=word>A</font></span>" << false;
    QTest::newRow("on a dark marker") << "<font color='#ffffff' style='background-color: navy' id=word>A</font>"
                                      << true;
    // The marker lies inside the element with the colour, and in the row before it is on the same
    // element. The ground that counts is the nearest one behind the letters, not one outside of
    // the colour.
    QTest::newRow("marked later") << "<font color=white><span style='background-color: navy' id=word>A</span></font>"
                                  << true;
    QTest::newRow("in a dark table") << "<table bgcolor=navy><tr><td><font color=white id=word>A</font></table>"
                                     << true;
}

/// White letters, or no colour, look like the letters around them there.
void HtmlEditingTest::coloursOfDarkPagesAreReadOnLightPaper()
{
    QFETCH(QString, text);
    evaluate(*m_view, "document.body.className = ''"); // as the engine leaves it when it has undone all
    // White words stand before the tested one, so the colours are also worked out with another
    // piece of the same colour in the page.
    const QString page = "document.body.innerHTML = `<font color=white>other</font>%1`; AdjustDocumentColors();";
    evaluate(*m_view, page.arg(text));
    // Computes the contrast as the usual formula does: both lightnesses plus 0.05, the larger
    // divided by the smaller. White paper gives 1.05, and it is assumed where no element around
    // the word has a ground. The word must reach more than 3.4.
    const QString contrast = "(() => {"
                             "const light = colour => getLightness(parseColour(colour).slice(0, 3)) + 0.05;"
                             "const marked = word.closest('[bgcolor], [style*=background]');"
                             "const ground = marked ? light(getComputedStyle(marked).backgroundColor) : 1.05;"
                             "const letters = light(getComputedStyle(word).color);"
                             "return Math.max(ground, letters) / Math.min(ground, letters); })()";
    QVERIFY(evaluate(*m_view, contrast).toDouble() > 3.4);
    QTEST(evaluate(*m_view, "getComputedStyle(word).color").toString() == "rgb(255, 255, 255)", "isKept");

    // On a dark page the colours are adjusted for the screen, but paper is still light. So the
    // page has to make rules for printing as well, and there has to be at least one.
    const QString dark = "document.documentElement.style.setProperty('--is-dark', 'true'); AdjustDocumentColors();"
                         "[...ownColours.cssRules].find(rule => rule.media.mediaText === 'print').cssRules.length";
    QVERIFY(evaluate(*m_view, dark).toInt() > 0);
}

/// A colleague's note hides neither itself nor what is written in it.
void HtmlEditingTest::aTextFromElsewhereIsInSight()
{
    // Four ways in which a text could hide: by a style sheet for the whole page, by a place
    // outside of the window, by attributes of a paragraph, and by opacity or height.
    const QString hidden =
        "<style>* { display: none }</style><p style=\"position: fixed; left: -999px; color: red;\">A</p>"
        "<p style=\"display: none\">B</p><p hidden=\"\">C</p><p style=\"opacity: 0; height: 0px\">D</p>";
    m_editing->ShowText(hidden);
    QVERIFY(settle());
    QTest::keyClicks(m_view->focusProxy(), "E");
    // What hides is taken out, and the rest stays: the first paragraph keeps its red, and others
    // are left with an empty style. The typed letter goes into the last paragraph, which was
    // invisible before.
    QTRY_COMPARE(html(), "<p style=\"color: red;\">A</p><p style=\"\">B</p><p>C</p><p style=\"\">DE</p>");
    // innerText contains just what is displayed, so this shows that all five letters are really to
    // be seen, and not merely stored.
    QCOMPARE(evaluate(*m_view, "getTextElement().innerText.replace(/\\s/g, '')"), "ABCDE");
}

void HtmlEditingTest::whatIsWrittenInAColourCanBeRead()
{
    evaluate(*m_view, "document.documentElement.style.setProperty('--is-dark', 'true')");
    m_editing->Execute("insertHTML", "A ");
    m_editing->Execute("backColor", "#fff3a8");
    // The marker is chosen without any words and holds for what is typed next. The letters come 50
    // ms apart, so each may be handled by itself, and all of them have to be found together in the
    // marker.
    QTest::keyClicks(m_view->focusProxy(), "bc de", {}, 50);
    QTRY_VERIFY(html().contains("bc de"));
    const QString ground = "getLightness(parseColour(getComputedStyle(document.querySelector('[style*=background]'))"
                           ".backgroundColor))";
    // The chosen colour is a pale one, but on a dark page its ground has to be shown dark, with a
    // lightness below 0.1, or light letters on it couldn't be read.
    QVERIFY(evaluate(*m_view, ground).toDouble() < 0.1);
    m_editing->Execute("undo");
    // One "undo" takes the marked words with their colour and leaves "A" with the blank behind it,
    // which is firm now that nothing follows.
    QTRY_COMPARE(html(), "<p id=\"first\">A&nbsp;</p>");
}

void HtmlEditingTest::keysBelongToTheTextThatStoodThere()
{
    const auto stored = std::make_shared<QStringList>();
    // Each text reads as its own name, and "keep" adds what it gets to one common list. The list
    // thus shows which words went to which text, in what order, and that none was stored twice.
    const auto placeOf = [stored](const QString& name) {
        return WrittenText::Place{.read = [name] { return name; },
                                  .keep =
                                      [stored](const QString& text, const QString&, bool) {
                                          *stored += text;
                                          return QString();
                                      }};
    };
    QWidget* const keys = m_view->focusProxy();
    // A page that is loaded anew, and one that is busy.
    m_view->Reload();
    // Nothing is awaited in this loop. The first text comes while the page is being loaded, and
    // the page is then kept busy for 300 ms, so keys and texts pile up. Each "bcd" must reach the
    // text that was shown when it was typed.
    for (const char* name : {"A", "B", "C"}) {
        m_editing->ShowText(placeOf(name));
        QTest::keyClicks(keys, "bcd");
        if (*name == 'A')
            m_view->page()->runJavaScript("{ const end = Date.now() + 300; while (Date.now() < end); }");
    }
    // Another text has to follow the last one as well, so that "Cbcd" is stored.
    m_editing->ShowText("");
    QTRY_COMPARE_WITH_TIMEOUT(*stored, QStringList({"Abcd", "Bbcd", "Cbcd"}), 10000);
}

void HtmlEditingTest::keysThatAScreenReaderHoldsBackAreDoneOnce()
{
    m_editing->Execute("insertHTML", "glory and joy to yo");
    html();
    struct Key {
        int key;
        Qt::KeyboardModifiers modifiers;
        QString text;
    };
    // Sends one event to the view. Those that come straight from the system are marked as
    // spontaneous, and those that a program hands on are not, and the editor can tell them apart
    // by that.
    const auto send = [this](QEvent::Type type, const Key& key, bool isFromSystem) {
        QKeyEvent event(type, key.key, key.modifiers, key.text);
        if (isFromSystem)
            QSpontaneKeyEvent::setSpontaneous(&event);
        qApp->notify(m_view->focusProxy(), &event);
    };
    // The system announces a key as a possible shortcut. While the screen reader holds the key
    // back, this is all that arrives; the key itself follows later, when the reader hands it on.
    const auto press = [&](const Key& key) { send(QEvent::ShortcutOverride, key, true); };
    const auto handOn = [&](const Key& key) { send(QEvent::KeyPress, key, false); };
    const Key u{Qt::Key_U, Qt::NoModifier, "u"}, r{Qt::Key_R, Qt::NoModifier, "r"};
    const Key control{Qt::Key_Control, Qt::NoModifier, {}}, left{Qt::Key_Left, Qt::ControlModifier, {}};
    // Three keys are announced before the first one is handed on, and a fourth comes in between.
    // So announcements and keys don't alternate, and each key has to be matched with its own
    // announcement.
    for (const Key& key : {u, r, control})
        press(key);
    handOn(u);
    press(left); // while others are still held
    for (const Key& key : {r, control, left})
        handOn(key);
    QTest::keyClicks(m_view->focusProxy(), "all ");
    // "u" and "r" complete "your" once each, and Ctrl+Left leads once to the start of that word,
    // where "all " is written. A key that was done at both events would double a letter or jump a
    // word too far.
    QCOMPARE(html(), "<p id=\"first\">glory and joy to all your</p>");
}

void HtmlEditingTest::lettersWithAltWriteNothing()
{
    // Lives until the end of the function, so it is at work for all keys below.
    const lm::SlippedKeys slips(nullptr);
    QWidget* const keys = m_view->focusProxy();
    QTest::keyClicks(keys, "one ");
    QTest::keyClick(keys, 'Q', Qt::AltModifier | Qt::ShiftModifier);
    QTest::keyClicks(keys, "two");
    QCOMPARE(html(), "<p id=\"first\">one two</p>");
}

/// They are free for commands of the reader's.
void HtmlEditingTest::keysOfTerminalsDeleteNothing()
{
    QWidget* const keys = m_view->focusProxy();
    QTest::keyClicks(keys, "one");
    QTest::keyClick(keys, Qt::Key_Left);
    // In some systems these keys delete the next letter or the rest of the line. The caret stands
    // before the "e" of "one", so with either of them at work the "e" would be gone, and the
    // result would be "onc" and not "once".
    for (const Qt::Key key : {Qt::Key_D, Qt::Key_K})
        QTest::keyClick(keys, key, Qt::ControlModifier);
    QTest::keyClicks(keys, "c");
    QCOMPARE(html(), "<p id=\"first\">once</p>");
}

void HtmlEditingTest::aPageThatWasNeverSeenHasTheKeys()
{
    // The view is never shown, and the text is given before the page. Keys have to find their way
    // even so: they go behind "God", as in a window that is in sight.
    CLMHtmlView view;
    auto* const editing = new HtmlEditing(view);
    editing->SetDesignMode(true);
    editing->ShowText("<p>God</p>");
    QVERIFY(showPage(view, LoadHtmlPageHead()->bytes() + MakeHtmlPageTail()->bytes()));
    QTest::keyClicks(view.focusProxy(), " so");
    QVERIFY(editing->Settle());
    QCOMPARE(editing->GetHtml(), "<p>God so</p>");
}

void HtmlEditingTest::whatCouldntBeStoredIsTriedAgain()
{
    struct Disk {
        // "known" holds what the editor names as the text before its change. It lets the place see
        // whether somebody else has written in the meantime.
        QString stored = "God", known = {}, problem = {};
    };
    const auto disk = std::make_shared<Disk>();
    // While there is trouble the place may seem empty.
    m_editing->ShowText({.read = [disk] { return disk->problem.isEmpty() ? disk->stored : QString(); },
                         .keep =
                             [disk](QString& html, const QString& before, bool) {
                                 disk->known = before;
                                 if (disk->problem.isEmpty())
                                     disk->stored = html;
                                 return disk->problem;
                             }});
    disk->problem = "full";
    QTest::keyClicks(m_view->focusProxy(), " so");
    // No one has called Store() yet: the editor stores by itself some time after the letters, and
    // reports the problem that it got.
    QTRY_COMPARE(m_editing->GetProblem(), "full");
    QVERIFY(!m_editing->Store());
    QVERIFY(m_editing->IsModified());
    disk->problem.clear();
    // When the disk works again, the editor tries once more without being told to.
    QTRY_COMPARE(m_editing->GetProblem(), "");
    QCOMPARE(disk->stored, "God so");
    // The failed attempts haven't changed what counts as the text before: it is still the last one
    // that was really stored. After the next success it has moved on to "God so".
    QCOMPARE(disk->known, "God");
    QTest::keyClicks(m_view->focusProxy(), " loved");
    QVERIFY(settle());
    QVERIFY(m_editing->Store());
    QCOMPARE(disk->stored, "God so loved");
    QCOMPARE(disk->known, "God so");
    // What was stored while he wrote isn't lost.
    QTest::keyClicks(m_view->focusProxy(), " us");
    // Here the words are stored by the editor itself while he writes, and Store() comes after
    // that.
    QTRY_COMPARE(disk->stored, "God so loved us");
    disk->problem = "full";
    // The disk fails again, but all words are already in their place. Store() succeeds without a
    // new attempt, so no problem is reported, although the text still counts as changed until
    // then.
    QVERIFY(m_editing->IsModified() && m_editing->Store());
    QCOMPARE(m_editing->GetProblem(), "");
    // The disk is left in order, so that closing the text doesn't meet the problem.
    disk->problem.clear();
}

/// Each page shows what is written in the other, and their letters come in the order in which they were typed.
void HtmlEditingTest::twoPagesHaveOneText()
{
    const auto stored = std::make_shared<QString>("<p>God</p>");
    // Both pages get the same place with the same name, and by that they share one text.
    const WrittenText::Place place{.name = "one",
                                   .read = [stored] { return *stored; },
                                   .keep =
                                       [stored](const QString& html, const QString&, bool) {
                                           *stored = html;
                                           return QString();
                                       }};
    CLMHtmlView second;
    second.show();
    auto* const other = new HtmlEditing(second);
    other->SetDesignMode(true);
    other->ShowText(place);
    QVERIFY(showPage(second, LoadHtmlPageHead()->bytes() + MakeHtmlPageTail()->bytes()));
    m_editing->ShowText(place);
    for (const char* words : {" so", " loved", " the", " world"}) {
        QTest::keyClicks(m_view->focusProxy(), words);
        // The words typed in one page have to be in the other before its comma is typed, and the
        // other way round. Without these waits the order of the letters would depend on which page
        // is faster.
        other->WaitForOthers();
        QTest::keyClicks(second.focusProxy(), ",");
        m_editing->WaitForOthers();
    }
    QVERIFY(other->Settle() && settle());
    QVERIFY(other->Store());
    QCOMPARE(stored->replace("&nbsp;", " "), "<p>God so, loved, the, world,</p>");
    // The second page has stored the text, and the first one must know that too, as there is
    // nothing left for it to store.
    QVERIFY(!m_editing->IsModified());
    QTRY_COMPARE(evaluate(*m_view, "getTextElement().innerText").toString().trimmed(), "God so, loved, the, world,");
}

void HtmlEditingTest::whatOthersChangeLeavesTheCaretInItsPlace_data()
{
    QTest::addColumn<int>("place");
    QTest::addColumn<QString>("changed");
    QTest::addColumn<QString>("written");
    // The caret stands behind "so ", at place 7. "Now " was put in before it, so it has to move on
    // by four letters to stay behind the same word.
    QTest::newRow("before") << 4 << "<p>Now God so the world</p>"
                            << "<p>Now God so loved the world</p>";
    QTest::newRow("behind") << 4 << "<p>God so the world</p><p>John</p>"
                            << "<p>God so loved the world</p><p>John</p>";
    // Nothing is left of the words around the caret. Then the end of the text is the place where
    // writing goes on.
    QTest::newRow("gone") << 4 << "<p>John</p>"
                          << "<p>Johnloved </p>";
    // "God the world" has 13 letters, so he writes at its very end, and somebody else has added
    // "Amen" there too. His caret stays behind his own "so " and doesn't slip behind the other's
    // word.
    QTest::newRow("both at the end") << 13 << "<p>God the worldso&nbsp;Amen</p>"
                                     << "<p>God the worldso loved Amen</p>";
}

/// Such as another program with the same book.
void HtmlEditingTest::whatOthersChangeLeavesTheCaretInItsPlace()
{
    QFETCH(int, place);
    QFETCH(QString, changed);
    QFETCH(QString, written);
    const auto stored = std::make_shared<QString>("<p>God the world</p>");
    m_editing->ShowText({.read = [stored] { return *stored; },
                         .keep =
                             [stored](const QString& html, const QString&, bool) {
                                 *stored = html;
                                 return QString();
                             }});
    QVERIFY(settle());
    evaluate(
        *m_view,
        QString("document.getSelection().collapse(getTextElement().querySelector('p').firstChild, %1)").arg(place));
    QTest::keyClicks(m_view->focusProxy(), "so ");
    // The words are stored before somebody changes them. So the changed text contains his "so "
    // already, and just the place of the caret has to be found again.
    QVERIFY(settle() && m_editing->Store());
    *stored = changed;
    m_editing->RenewText();
    QVERIFY(settle());
    QTest::keyClicks(m_view->focusProxy(), "loved ");
    QVERIFY(settle() && m_editing->Store());
    QCOMPARE(stored->replace("&nbsp;", " "), written);
}

void HtmlEditingTest::undoingALinkTakesNoLetters()
{
    m_view->m_findReference = [](const QString& typed) {
        // The last letter passed is the blank that closes the reference, so the link ends one
        // before it.
        return lm::TypedReference{.start = 4, .end = int(typed.size()) - 1, .url = "lm://x"};
    };
    type("See John 3:16 ");
    // The link was made after the blank was typed, and is a step of its own. "undo" takes it away
    // and leaves all letters, and the caret stays behind the blank for the next word. The link
    // must not be made again just because he writes on.
    m_editing->Execute("undo");
    settle();
    type("and");
    QTRY_COMPARE(html().replace("&nbsp;", " "), "<p id=\"first\">See John 3:16 and</p>");
}

void HtmlEditingTest::aCorrectedReferenceLeadsWhereItSays_data()
{
    // The caret counts in "See John 3:1 ", which has 13 letters with its last blank. From there
    // "deleted" letters are taken away backwards before something is typed.
    QTest::addColumn<int>("caret");
    QTest::addColumn<int>("deleted");
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("html");
    const QString link = "See <a href=\"lm://bcv/%1\">%1</a> ";
    // The blank goes and "6 " comes, which makes verse 16 of verse 1. The link must grow and lead
    // to the new verse; its address repeats its words, so the two can't differ unnoticed.
    QTest::newRow("more behind it") << 13 << 1 << "6 " << link.arg("John 3:16");
    QTest::newRow("its end") << 13 << 2 << "4 " << link.arg("John 3:4");
    // Place 10 is behind the "3" of the chapter. It becomes a 4 in the middle of the link, with
    // nothing typed behind it.
    QTest::newRow("within it") << 10 << 1 << "4" << link.arg("John 4:1");
    QTest::newRow("its end, with a blank behind it") << 12 << 1 << "6" << link.arg("John 3:6");
    // The blank behind the link gives way to a comma, and the verse stays the same. trimmed()
    // removes the blank with which the pattern ends, so that the comma stands next to the link.
    QTest::newRow("the blank behind it") << 13 << 1 << ", " << link.arg("John 3:1").trimmed() + ", ";
}

void HtmlEditingTest::aCorrectedReferenceLeadsWhereItSays()
{
    QFETCH(int, caret);
    QFETCH(int, deleted);
    QFETCH(QString, typed);
    m_view->m_findReference = [](const QString& text) -> std::optional<lm::TypedReference> {
        const auto found = QRegularExpression("John \\d+:\\d+").match(text);
        if (!found.hasMatch())
            return {};
        // The address is made of the words that were found. So it shows from which state of the
        // text the link was made, and an old address on new words would be seen.
        return lm::TypedReference{int(found.capturedStart()), int(found.capturedEnd()),
                                  "lm://bcv/" + found.captured().toStdString()};
    };
    QWidget* const keys = m_view->focusProxy();
    QTest::keyClicks(keys, "See John 3:1 ");
    QTRY_COMPARE(html().replace("&nbsp;", " "), "<p id=\"first\">See <a href=\"lm://bcv/John 3:1\">John 3:1</a> </p>");
    for (int i = caret; i < 13; ++i)
        QTest::keyClick(keys, Qt::Key_Left);
    for (int i = 0; i < deleted; ++i)
        QTest::keyClick(keys, Qt::Key_Backspace);
    QTest::keyClicks(keys, typed);
    QFETCH(QString, html);
    QTRY_COMPARE(this->html().replace("&nbsp;", " "), "<p id=\"first\">" + html + "</p>");

    // Goes back step by step until the first link stands there again. How many steps that takes
    // depends on the row and isn't compared.
    while (!this->html().contains(">John 3:1</a>")) {
        m_editing->Execute("undo");
        QVERIFY(settle());
    }
    QTest::keyClicks(keys, "x");
    QVERIFY(settle());
    // One letter more, after all that undoing, may stand anywhere and may drop the link. But
    // without it the words have to be the old ones, so nothing of the corrected reference has come
    // back with it.
    QVERIFY2(this->html().remove("x").contains("John 3:1"), qPrintable(this->html()));
}

void HtmlEditingTest::aSlipThatIsCorrectedLeavesALink()
{
    m_view->m_findReference = [](const QString& text) -> std::optional<lm::TypedReference> {
        const auto found = QRegularExpression("John \\d+:\\d+").match(text);
        if (!found.hasMatch())
            return {};
        return lm::TypedReference{int(found.capturedStart()), int(found.capturedEnd()), "lm://bcv/x"};
    };
    QWidget* const keys = m_view->focusProxy();
    QTest::keyClicks(keys, "See Jon 3:16 and ");
    QVERIFY(settle());
    // Place 6 is between "Jo" and "n". With the "h" the name is right, but the finder isn't
    // expected to be followed while the caret is still within the words.
    evaluate(*m_view, "document.getSelection().collapse(first.firstChild, 6)");
    QTest::keyClicks(keys, "h");
    QVERIFY(settle());
    QVERIFY(!html().contains("<a"));
    // Going to the end of the line leaves the reference, and now it becomes a link, although
    // nothing was typed at its end.
    QTest::keyClick(keys, Qt::Key_End);
    QTRY_VERIFY2(html().contains("See <a href=\"lm://bcv/x\">John 3:16</a> and"), qPrintable(html()));

    m_editing->ShowText("<p>one</p><p>two</p>");
    QVERIFY(settle());
    evaluate(*m_view, "document.getSelection().collapse(getTextElement().firstChild.firstChild, 3)");
    QTest::keyClicks(keys, " John 3:16");
    // The arrow key leads to another line without closing the reference by a letter. That has to
    // count as leaving it, too.
    QTest::keyClick(keys, Qt::Key_Down);
    QTRY_COMPARE(html(), "<p>one <a href=\"lm://bcv/x\">John 3:16</a></p><p>two</p>");
}

void HtmlEditingTest::ctrlWithArrowsLeadsToTheStartOfParagraphs()
{
    m_editing->ShowText("<p>one</p><p>two three</p><p>four</p>");
    QVERIFY(settle());
    // Five letters into "two three", in the middle of its second word. Ctrl+Up must stop at the
    // start of this same paragraph, and Ctrl+Down must go on from there to the next one.
    evaluate(*m_view, "document.getSelection().collapse(getTextElement().children[1].firstChild, 5)");
    const auto press = [this](Qt::Key key) {
        QTest::keyClick(m_view->focusProxy(), key, Qt::ControlModifier);
        QTest::keyClicks(m_view->focusProxy(), "x");
    };
    press(Qt::Key_Up);
    QTRY_COMPARE(html(), "<p>one</p><p>xtwo three</p><p>four</p>");
    press(Qt::Key_Down);
    QTRY_COMPARE(html(), "<p>one</p><p>xtwo three</p><p>xfour</p>");
}

void HtmlEditingTest::namesStandBeforeTheNumberOfAVerse()
{
    m_editing->ShowText("<p><sup>1</sup>In the beginning</p>");
    QVERIFY(settle());
    // The caret is inside the raised number, before its digit. A name typed there has to stand
    // outside of the number, or it would be small and raised as well.
    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('sup').firstChild, 0)");
    QTest::keyClicks(m_view->focusProxy(), "Lisa: ");
    QTRY_COMPARE(html().replace("&nbsp;", " "), "<p>Lisa: <sup>1</sup>In the beginning</p>");
    m_editing->Execute("undo");
    QTRY_COMPARE(html(), "<p><sup>1</sup>In the beginning</p>");

    QGuiApplication::clipboard()->setText("Tom, ");
    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('sup').firstChild, 0)");
    QTest::keySequence(m_view->focusProxy(), QKeySequence::Paste);
    QTRY_VERIFY(html().contains("Tom"));
    // The pasted words are found among the leaves of the text, and the size of the element around
    // them has to be that of the text itself, not that of the raised number where the caret stood.
    QCOMPARE(evaluate(*m_view,
                      "getPixels(getLeaves(getTextElement()).find(leaf => leaf.data?.includes('Tom')).parentElement)"),
             evaluate(*m_view, "getPixels(getTextElement())"));
}

void HtmlEditingTest::wordsBesideTheNumberOfAVerseAreNoneOfIt_data()
{
    QTest::addColumn<int>("place");
    QTest::addColumn<QList<Qt::Key>>("keys");
    QTest::addColumn<QString>("written");
    using Keys = QList<Qt::Key>;
    // The place counts within the number, so 1 is behind its digit and 0 before it. The rows go to
    // the text beside it in different ways, and in each one "Lisa " must come out as plain words.
    QTest::newRow("behind it") << 1 << Keys{} << "<p><sup>1</sup>Lisa In</p>";
    // The number is deleted before the name is written. Engines tend to remember the look of what
    // was deleted for the next letters, and these would then be raised.
    QTest::newRow("in its place") << 0 << Keys{Qt::Key_Delete} << "<p>Lisa In</p>";
    QTest::newRow("taken away backwards") << 1 << Keys{Qt::Key_Backspace} << "<p>Lisa In</p>";
    QTest::newRow("in a line above") << 0 << Keys{Qt::Key_Return, Qt::Key_Up} << "<p>Lisa </p><p><sup>1</sup>In</p>";
    QTest::newRow("in the next line") << 0 << Keys{Qt::Key_Return} << "<p><br></p><p>Lisa <sup>1</sup>In</p>";
    QTest::newRow("behind an empty line") << 1 << Keys{Qt::Key_Return} << "<p><sup>1</sup></p><p>Lisa In</p>";
}

void HtmlEditingTest::wordsBesideTheNumberOfAVerseAreNoneOfIt()
{
    QFETCH(int, place);
    QFETCH(QList<Qt::Key>, keys);
    QFETCH(QString, written);
    const QString verse = "<p><sup>1</sup>In</p>";
    m_editing->ShowText(verse);
    QVERIFY(settle());
    evaluate(*m_view,
             QString("document.getSelection().collapse(document.querySelector('sup').firstChild, %1)").arg(place));
    for (const Qt::Key key : keys) {
        QTest::keyClick(m_view->focusProxy(), key);
        QVERIFY(settle());
    }
    QTest::keyClicks(m_view->focusProxy(), "Lisa ");
    QTRY_COMPARE(html().replace("&nbsp;", " "), written);
    // Up to four steps, and no more once the verse is back. So the number of steps is free, but
    // each row has to get back to exactly the HTML with which it began.
    for (int i = 0; i < 4 && html() != verse; ++i) {
        m_editing->Execute("undo");
        QVERIFY(settle());
    }
    QCOMPARE(html(), verse);
}

/// "Ps 23; 24:1" and "Gal 2,16.20" are two links, of which only the first one names the book.
void HtmlEditingTest::whatAReferenceGoesOnWithIsCorrectedWithIt()
{
    m_view->m_findReference = [](const QString& text) -> std::optional<lm::TypedReference> {
        // Both alternatives put their result into the first group: the whole "John 3:16", or of
        // "John 3:16.18" just the "18", which is a reference by the book before it. The match has
        // to reach the end of the text, apart from signs.
        const auto found = QRegularExpression("(?|(John \\d+:\\d+)|John \\d+:\\d+\\.(\\d+))\\W*$").match(text);
        if (!found.hasMatch())
            return {};
        return lm::TypedReference{int(found.capturedStart(1)), int(found.capturedEnd(1)), "lm://bcv/x"};
    };
    const QString both = "<p>See <a href=\"lm://bcv/16\">John 3:16</a>.<a href=\"lm://bcv/18\">18</a> on</p>";
    const auto correct = [&](int link, int place) {
        m_editing->ShowText(both);
        QVERIFY(settle());
        evaluate(*m_view, QString("document.getSelection().collapse(document.querySelectorAll('a')[%1].firstChild, %2)")
                              .arg(link)
                              .arg(place));
        QTest::keyClicks(m_view->focusProxy(), "1");
    };
    // Place 5 is before the chapter, so it becomes 13. The first link is made anew with the new
    // address. The "18" was a verse of the old chapter, so its link is dropped and its digits
    // stay.
    correct(0, 5);
    QTRY_COMPARE(html(), "<p>See <a href=\"lm://bcv/x\">John 13:16</a>.18 on</p>");
    for (int i = 0; i < 2; ++i) { // the new link, then what was typed
        m_editing->Execute("undo");
        QVERIFY(settle());
    }
    QCOMPARE(html(), both);
    QTest::keyClicks(m_view->focusProxy(), " ");
    QVERIFY(settle());
    // After the two steps back another key must not repeat the correction: the words still have to
    // be "John 3:16".
    QVERIFY2(html().contains("John 3:16"), qPrintable(html()));
    // The digit goes into the second link, which becomes 118. The first link isn't touched by
    // that, as it doesn't depend on what follows it.
    correct(1, 1);
    QTRY_COMPARE(html(), QString(both).replace("18\">18", "x\">118"));
}

/// Behind the line, the engine would forget the accent before its letter comes.
void HtmlEditingTest::anAccentFindsItsLetterWhereOneBegins()
{
    m_editing->ShowText("<p><font size=\"3\"><br></font></p>");
    QVERIFY(settle());
    // In an empty line the caret has to be inside the element with the look and not beside it, so
    // that an accent and its letter find the same place there.
    QTRY_COMPARE(evaluate(*m_view, "document.getSelection().focusNode.nodeName").toString(), "FONT");
    m_editing->ShowText("<p><br>one</p>"); // only its first line is empty
    QVERIFY(settle());
    QTest::keyClicks(m_view->focusProxy(), " two");
    QTRY_COMPARE(this->html(), "<p><br>one two</p>");
    const QString leadOn = "goToNextCell(document.querySelector('td'), 1); document.getSelection().focusOffset";
    m_editing->ShowText("<table><tr><td>one</td></tr></table>");
    QVERIFY(settle());
    // Going to the next cell has to put the caret at the start of the cell, so the offset is 0.
    QCOMPARE(evaluate(*m_view, leadOn).toInt(), 0);
    m_editing->ShowText("<p>one</p>");
    QVERIFY(settle());
    // At the end of the text the caret belongs into the text node, behind its last letter. An
    // element as its place would mean behind the line.
    QCOMPARE(evaluate(*m_view, "goToEnd(); document.getSelection().focusNode.nodeName").toString(), "#text");
}

void HtmlEditingTest::aReferenceThatIsWholeAgainIsALink()
{
    m_view->m_findReference = [](const QString& text) -> std::optional<lm::TypedReference> {
        // The reference has to be the last thing in the text that is passed, apart from signs. So
        // the finder answers for the words up to a caret or a reference, and not for any earlier
        // one.
        const auto found = QRegularExpression("John \\d+:\\d+(?=\\W*$)").match(text);
        if (!found.hasMatch())
            return {};
        return lm::TypedReference{int(found.capturedStart()), int(found.capturedEnd()),
                                  "lm://bcv/" + found.captured().toStdString()};
    };
    QWidget* const keys = m_view->focusProxy();
    const QString link = "<p id=\"first\">See <a href=\"lm://bcv/John %1\">John %1</a> and%2</p>";
    const auto text = [this] { return html().replace("&nbsp;", " "); };
    QTest::keyClicks(keys, "See John 3:16 and");
    QTRY_COMPARE(text(), link.arg("3:16", ""));
    const QString leave = "document.getSelection().selectAllChildren(getTextElement());"
                          "document.getSelection().collapseToEnd()";
    // Writes something into the name, two letters behind its start, which makes the reference
    // unreadable. The link has to go at once, and that is awaited before the next step.
    const auto slip = [&](const char* typed) {
        evaluate(*m_view, "document.getSelection().collapse(document.querySelector('a').firstChild, 2)");
        QTest::keyClicks(keys, typed);
        QTRY_VERIFY(!html().contains("href"));
    };
    slip("x");
    // The slip is removed letter by letter. When the caret has left the words, they are a whole
    // reference again and get their link with the same address.
    QTest::keyClick(keys, Qt::Key_Backspace);
    evaluate(*m_view, leave);
    QTRY_COMPARE(text(), link.arg("3:16", ""));
    QTest::keyClicks(keys, "s");
    QTRY_COMPARE(text(), link.arg("3:16", "s"));

    slip("so");
    m_editing->Execute("undo");
    QVERIFY(settle());
    evaluate(*m_view, leave);
    QTest::keyClicks(keys, "!"); // until then he can do it again
    QTRY_COMPARE(text(), link.arg("3:16", "s!"));

    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('a').firstChild, 2)");
    // Return in the middle of the name parts the link into two lines. Its "undo" joins them, and
    // the link comes back after the next letter, as it does with letters that were typed in.
    QTest::keyClick(keys, Qt::Key_Return);
    QTRY_VERIFY(!html().contains("href"));
    m_editing->Execute("undo");
    QVERIFY(settle());
    evaluate(*m_view, leave);
    QTest::keyClicks(keys, "!");
    QTRY_COMPARE(text(), link.arg("3:16", "s!!"));

    // It goes with other words, and comes back with them.
    evaluate(*m_view, "const link = document.querySelector('a');"
                      "document.getSelection().setBaseAndExtent(link.previousSibling, 0, link.firstChild, 9)");
    QTest::keyClicks(keys, "X");
    QTRY_VERIFY(!html().contains("See"));
    m_editing->Execute("undo");
    // The link was deleted whole, together with the word before it. Here the "undo" itself
    // restores it, so no further key is needed.
    QTRY_COMPARE(text(), link.arg("3:16", "s!!"));

    // He goes back to where it was written, and comes forward again.
    m_editing->ShowText("");
    QVERIFY(settle());
    QTest::keyClicks(keys, "See John 3:16 and all that follows to the end.");
    QTRY_VERIFY(html().contains("href"));
    slip("x");
    const QString slipped = text();
    // Ten steps are more than there are in each direction. At the end the text has to be the one
    // with the slip: the vanished link is a part of the history, and no link may be made anew on
    // the way, since that would cut off what can be done again.
    for (const char* const step : {"undo", "redo"})
        for (int i = 0; i < 10; ++i) {
            m_editing->Execute(step);
            QVERIFY(settle());
        }
    QCOMPARE(text(), slipped);
}

void HtmlEditingTest::aChapterIsALinkUnlessAVerseFollows_data()
{
    QTest::addColumn<QString>("html");
    // The name of a row is what is typed, and the column is what is expected, with square brackets
    // in the place of the link.
    QTest::newRow("In Romans 8, Paul") << "In [Romans 8], Paul";
    QTest::newRow("Romans 8: no condemnation") << "[Romans 8]: no condemnation";
    QTest::newRow("Romans 8 : no condemnation") << "[Romans 8] : no condemnation";
    // The colon and the blank alone make it look like a chapter with words behind it, as in the
    // rows above. Just the digits show that a verse was meant, and then the link has to cover all
    // of it.
    QTest::newRow("Romans 8: 28 says") << "[Romans 8: 28] says";
    QTest::newRow("Romans 8 : 28 says") << "[Romans 8 : 28] says";
    QTest::newRow("Romans 8, 28 says") << "[Romans 8, 28] says";
}

void HtmlEditingTest::aChapterIsALinkUnlessAVerseFollows()
{
    m_view->m_findReference = [](const QString& text) -> std::optional<lm::TypedReference> {
        const auto found = QRegularExpression("Romans 8(\\s?[:,]\\s\\d+)?(?=\\W*$)").match(text);
        if (!found.hasMatch())
            return {};
        // A chapter with a colon or comma behind it, and nothing else yet, is still open: a verse
        // may follow. The last field is then false, so the editor can wait for the next word, as
        // in "Romans 8: " before "28" or "no".
        const bool isOpen = !found.hasCaptured(1) && text.contains(QRegularExpression("[:,]\\W*$"));
        return lm::TypedReference{int(found.capturedStart()), int(found.capturedEnd()), "lm://bcv/x", !isOpen};
    };
    m_editing->ShowText("");
    QVERIFY(settle());
    QTest::keyClicks(m_view->focusProxy(), QTest::currentDataTag());
    QFETCH(QString, html);
    html.replace("[", "<a href=\"lm://bcv/x\">").replace("]", "</a>");
    QTRY_COMPARE(this->html().replace("&nbsp;", " "), html);
}

void HtmlEditingTest::aReferenceIsCountedAsInTheBibleNamedBehindIt()
{
    m_view->m_findReference = [](const QString& text) -> std::optional<lm::TypedReference> {
        // The name of a Bible in brackets behind the verse is taken into the match, as some count
        // the verses of this chapter differently. With it another address is returned for the same
        // words.
        const auto found = QRegularExpression("Jonah 2:1(\\W\\(RV1909)?(?=\\W*$)").match(text);
        if (!found.hasMatch())
            return {};
        return lm::TypedReference{int(found.capturedStart()), int(found.capturedEnd()),
                                  found.hasCaptured(1) ? "lm://bcv/fish" : "lm://bcv/prayer"};
    };
    for (const auto& [behind, verse] : {std::pair("(RV1909) x", "fish"), {"(see below) x", "prayer"}}) {
        m_editing->ShowText("");
        QVERIFY(settle());
        QTest::keyClicks(m_view->focusProxy(), QString("Jonah 2:1 ") + behind);
        // With the Bible's name the match ends behind "RV1909", but the link still covers "Jonah
        // 2:1" alone. So just its address may change after it was made. Other words in brackets
        // leave it as it was.
        QTRY_COMPARE(html().replace("&nbsp;", " "),
                     QString("<a href=\"lm://bcv/%1\">Jonah 2:1</a> %2").arg(verse, behind));
    }
}

/// The first line of an own book's text lies in no paragraph, so the link is beside the next one.
void HtmlEditingTest::aReferenceStaysALinkWhenTheNextLineBegins()
{
    m_view->m_findReference = [](const QString& typed) {
        // The whole text is the reference, except for the one character that closes it.
        return lm::TypedReference{.start = 0, .end = int(typed.size()) - 1, .url = "lm://bcv/x"};
    };
    m_editing->ShowText("");
    QVERIFY(settle());
    QTest::keyClicks(m_view->focusProxy(), "John 3:16");
    // Return puts the next line into an element of its own, while the first line stays bare text
    // beside it. The link then ends directly before that element, and has to remain when the next
    // letter comes.
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Return);
    QTest::keyClicks(m_view->focusProxy(), "x");
    QTRY_COMPARE(html(), "<a href=\"lm://bcv/x\">John 3:16</a><div>x</div>");
}

void HtmlEditingTest::undoingTakesWholeLines()
{
    QWidget* const keys = m_view->focusProxy();
    QTest::keyClicks(keys, "one");
    QTest::keyClick(keys, Qt::Key_Return);
    m_editing->Execute("bold");
    QTest::keyClicks(keys, "two");
    QTRY_COMPARE(html(), "<p id=\"first\">one</p><p id=\"first\"><b>two</b></p>");
    // Bold was chosen before the word was typed, so letters and look come in several changes. One
    // "undo" has to take them all and leave the empty line, which was made before.
    m_editing->Execute("undo");
    QTRY_COMPARE(html(), "<p id=\"first\">one</p><p id=\"first\"><br></p>");
}

/// The engine leaves an empty one for the start of the text; with Shift, the next letter would replace all above.
void HtmlEditingTest::wordsPartedFromAHeadingStayPlain()
{
    m_editing->ShowText("<div><b>One</b></div><div>two</div>");
    QVERIFY(settle());
    evaluate(*m_view, "document.getSelection().collapse(getTextElement().lastChild.firstChild, 0)");
    // Backspace joins the plain line to the bold one, Return parts them again, and the letter
    // comes at the start of the new line. Joined to bold words, it must not have taken over their
    // look.
    for (const Qt::Key key : {Qt::Key_Backspace, Qt::Key_Return, Qt::Key_X})
        QTest::keyClick(m_view->focusProxy(), key);
    QTRY_VERIFY(html().contains("x"));
    // Elements without a look of their own may be left over from joining and parting, so they are
    // removed before comparing. What counts is that there are two lines and that the second one
    // isn't bold.
    QCOMPARE(html().remove(QRegularExpression("</?span[^>]*>")), "<div><b>One</b></div><div>xtwo</div>");
}

void HtmlEditingTest::writingGoesOnBelowAHeadingAsTheTextThere()
{
    const QString heading = "<h1 style=\"font-size: 16pt;\">Hope</h1>";
    const QString line = "<p style=\"margin: 0px;\"><span style=\"font-size: 11pt;\">%1</span></p>";
    m_editing->ShowText(heading + line.arg("two"));
    QVERIFY(settle());
    evaluate(*m_view, "document.getSelection().collapse(getTextElement().firstChild.firstChild, 4)");
    // Behind a heading, Return would normally give another heading or a bare line. The new line
    // has to take over paragraph and size from the line that follows, so "one" looks exactly like
    // "two".
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Return);
    QTest::keyClicks(m_view->focusProxy(), "one");
    QTRY_COMPARE(html(), heading + line.arg("one") + line.arg("two"));
    // One step for the word and one for the line, and then the heading is as it was.
    m_editing->Execute("undo");
    m_editing->Execute("undo");
    QTRY_COMPARE(html(), heading + line.arg("two"));

    // Nor is another text in the place of all a heading.
    QTest::keySequence(m_view->focusProxy(), QKeySequence::SelectAll);
    // The whole text was marked, beginning with the heading. The engine would keep the first
    // element for the new words; the result has to be a plain paragraph without any size.
    QTest::keyClicks(m_view->focusProxy(), "new");
    QTRY_COMPARE(html(), "<p>new</p>");
    m_editing->Execute("undo");
    QTRY_COMPARE(html(), heading + line.arg("two"));
}

void HtmlEditingTest::homeStaysInItsLine()
{
    QWidget* const keys = m_view->focusProxy();
    QTest::keyClicks(keys, "a");
    QTest::keyClick(keys, Qt::Key_Return);
    // In an empty line Home has nowhere to go. It must not lead to the line above, where the "b"
    // would be written before the "a".
    QTest::keyClick(keys, Qt::Key_Home);
    QTest::keyClicks(keys, "b");
    QTest::keyClick(keys, Qt::Key_Return);
    // With Shift the same key would mark the way to the start of the line, which is nothing here.
    // If it marked the line's end above, the "d" would replace that and join the lines.
    QTest::keyClick(keys, Qt::Key_Home, Qt::ShiftModifier);
    QTest::keyClicks(keys, "d");
    QTest::keyClick(keys, Qt::Key_Home);
    QTest::keyClicks(keys, "c");
    QTRY_COMPARE(html(), "<p id=\"first\">a</p><p id=\"first\">b</p><p id=\"first\">cd</p>");
}

/// Whoever meant another key would lose all that he wrote in one go, as the next letter ends "Redo".
void HtmlEditingTest::undoingTakesTheLastWords()
{
    const QString start = "<p id=\"first\">the Lord is my shepherd I shall not want ";
    const QString end = "he makes me lie down</p>";
    // Typed in one go without a pause, this would be one single step for the engine.
    QTest::keyClicks(m_view->focusProxy(), "the Lord is my shepherd I shall not want he makes me lie down");
    QTRY_COMPARE(html().replace("&nbsp;", " "), start + end);
    m_editing->Execute("undo");
    // Just the last clause goes, and the text before it stays with its blank. So a long stretch of
    // writing is divided into portions from which little is lost at once.
    QTRY_COMPARE(html().replace("&nbsp;", " "), start + "</p>");
    m_editing->Execute("redo");
    QTRY_COMPARE(html().replace("&nbsp;", " "), start + end);

    // Nor does it take those of before the reader was elsewhere.
    evaluate(*m_view, "getTextElement().blur(), getTextElement().focus()");
    QTest::keyClicks(m_view->focusProxy(), "xx");
    // The focus left the text and came back between the two pieces. The step therefore contains
    // just "xx", although the letters follow the others directly.
    m_editing->Execute("undo");
    QTRY_COMPARE(html().replace("&nbsp;", " "), start + end);
}

void HtmlEditingTest::aClickBeforeThePageIsThereLeadsToItsPlace()
{
    m_view->resize(400, 300);
    m_editing->ShowText("<p>one</p><p>two</p>");
    QVERIFY(settle());
    // One pixel into the first paragraph and at half its height, which means before its first
    // letter.
    const QString place =
        "(({ x, y, height }) => [x + 1, y + height / 2])(document.querySelector('p').getBoundingClientRect())";
    const QVariantList one = evaluate(*m_view, place).toList();
    QSignalSpy started(m_view.get(), &QWebEngineView::loadStarted);
    m_view->Reload();
    QVERIFY(!started.isEmpty() || started.wait());
    // The click is sent while the page is being loaded and has no text yet. The place has to be
    // remembered and applied when the text stands there again, and the "x" must come after that.
    // Otherwise it would go to the end or be lost.
    QTest::mouseClick(m_view->focusProxy(), Qt::LeftButton, {}, {one[0].toInt(), one[1].toInt()});
    QTest::keyClicks(m_view->focusProxy(), "x");
    QTRY_COMPARE(html(), "<p>xone</p><p>two</p>");
}

void HtmlEditingTest::whatReplacesChosenWordsStandsInTheirPlace()
{
    const QString before = "<p>one two three</p><p>four</p>";
    m_editing->ShowText(before);
    QVERIFY(settle());
    // Three clicks choose a line with its end.
    evaluate(*m_view, "getTextElement().blur(), getTextElement().focus(), (([line, next]) => "
                      "document.getSelection().setBaseAndExtent(line.firstChild, 0, next, 0))"
                      "(document.querySelectorAll('p'))");
    // The mark contains the end of the line. If the letters replaced it literally, "four" would
    // move up into the same line; instead the line has to stay and just change its words.
    QTest::keyClicks(m_view->focusProxy(), "xyz");
    QTRY_COMPARE(html(), "<p>xyz</p><p>four</p>");
    m_editing->Execute("undo");
    QTRY_COMPARE(html(), before);

    m_view->resize(400, 300);
    QTRY_COMPARE(evaluate(*m_view, "innerHeight"), 300);
    // Letters 4 to 7 are the word "two", and its middle is the point to click. The paragraph is
    // counted from the end, so the script works with and without the line "zero" above it.
    const QString place =
        "(word => { const place = document.createRange(); place.setStart(word, 4); place.setEnd(word, 7);"
        "const { x, y, width, height } = place.getBoundingClientRect();"
        "return [x + width / 2, y + height / 2]; })([...document.querySelectorAll('p')].at(-2).firstChild)";
    QWidget* const page = m_view->focusProxy();
    // Plays the events that the system sends for several clicks: the second press is a double
    // click event and the third one a plain press again, each followed by a release at which no
    // button is held. The engine counts them itself.
    const auto click = [&](int times) {
        const QVariantList two = evaluate(*m_view, place).toList();
        const QPoint at(two[0].toInt(), two[1].toInt());
        for (int i = 1; i <= times; ++i)
            for (const auto type :
                 {i == 2 ? QEvent::MouseButtonDblClick : QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
                const Qt::MouseButtons held = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
                QMouseEvent event(type, at, page->mapToGlobal(at), Qt::LeftButton, held, {});
                QCoreApplication::sendEvent(page, &event);
            }
    };
    // Each way reaches the page by another path: as a key, as the key for cutting, or as a command
    // of a button. The rules below have to hold for all of them.
    const std::function<void()> ways[] = {
        [&] { QTest::keyClick(page, Qt::Key_Delete); }, [&] { QTest::keyClick(page, Qt::Key_Backspace); },
        [&] { QTest::keySequence(page, QKeySequence::Cut); }, [&] { m_editing->Execute("cut"); },
        [&] { m_editing->Execute("forwardDelete"); }};
    for (const auto& takeAway : ways) {
        m_editing->ShowText("<p>zero</p>" + before);
        QVERIFY(settle());
        click(3);
        QTRY_COMPARE(evaluate(*m_view, "String(document.getSelection()).trim()"), "one two three");
        takeAway();
        QTest::keyClicks(page, "new");
        // The line whose words were taken away is still there, empty, and the new word goes into
        // it. Neither neighbour may be joined to it.
        QTRY_COMPARE(html(), "<p>zero</p><p>new</p><p>four</p>");
    }

    // Keys lead on from that line, not from the next, whatever look it has got.
    const QStringList looks[] = {
        {"", ""}, {"bold", ""}, {"fontSize", "5"}, {"changeSize", "1"}, {"foreColor", "#aa0000"}};
    for (const QStringList& look : looks) {
        // With the mark up to the next line, End could lead to the end of "four", and Backspace
        // could leave the caret there. Both have to count from the line that was clicked, also
        // after its look has changed.
        for (const auto& [key, line] : {std::pair(Qt::Key_End, "one two three!"), {Qt::Key_Backspace, "!"}}) {
            m_editing->ShowText("<p>zero</p>" + before);
            QVERIFY(settle());
            click(3);
            QTRY_COMPARE(evaluate(*m_view, "String(document.getSelection()).trim()"), "one two three");
            // An empty name stands for the case without a command. Changing the look rebuilds the
            // line, and the mark has to keep its meaning through that.
            if (!look[0].isEmpty())
                m_editing->Execute(look[0], look[1]);
            QTest::keyClick(page, key);
            QTest::keyClicks(page, "!");
            // Bold and font elements are removed before comparing, as here just the places of the
            // words matter.
            QTRY_COMPARE(html().remove(QRegularExpression("</?(b|font)\\b[^>]*>")),
                         QString("<p>zero</p><p>%1</p><p>four</p>").arg(line));
        }
    }

    // So they do in a text that wasn't written in yet.
    const auto writing =
        connect(m_editing, &HtmlEditing::writingWanted, this, [this] { m_editing->SetDesignMode(true); });
    m_editing->ShowText("<p>zero</p>" + before);
    m_editing->SetDesignMode(false);
    QVERIFY(settle());
    QTRY_COMPARE(evaluate(*m_view, "getTextElement().isContentEditable"), false);
    // The line is marked while the text can just be read. End then asks for writing, and when the
    // mode has changed, it still has to lead to the end of the clicked line.
    click(3);
    QTRY_COMPARE(evaluate(*m_view, "String(document.getSelection()).trim()"), "one two three");
    QTest::keyClick(page, Qt::Key_End);
    QTest::keyClicks(page, "!");
    QTRY_COMPARE(html(), "<p>zero</p><p>one two three!</p><p>four</p>");
    disconnect(writing);

    // So does the first line of a text that was all deleted before.
    for (const auto& takeAway : ways) {
        m_editing->ShowText("<b>one</b> two<div>four</div>");
        QVERIFY(settle());
        // Here the first line is bare text with a bold word, without an element of its own. The
        // flag is set by hand since the mark comes from a script and not from three clicks.
        evaluate(*m_view, "isLineClicked = true; document.getSelection().setBaseAndExtent("
                          "document.querySelector('b').firstChild, 0, document.querySelector('b ~ div'), 0)");
        takeAway();
        QTest::keyClicks(page, "new");
        // The new word has to get an element for its line, as nothing else would part it from
        // "four" reliably. Whether it is bold isn't compared.
        QTRY_COMPARE(html().remove("<b>").remove("</b>"), "<div>new</div><div>four</div>");
    }

    // What is written after that has its own line, too.
    for (const auto& takeAway : ways) {
        m_editing->ShowText("<div>one</div><div>two</div>");
        QVERIFY(settle());
        QTest::keySequence(page, QKeySequence::SelectAll);
        takeAway();
        // Everything is gone already, and one more Backspace could take the last element as well.
        // The next word must still come into a line of its own.
        QTest::keyClick(page, Qt::Key_Backspace);
        QTest::keyClicks(page, "new");
        QTRY_COMPARE(html(), "<div>new</div>");
    }

    // Two empty lines become one.
    m_editing->ShowText("<div><div><br></div><div><br></div></div>");
    QVERIFY(settle());
    // The sequence has two keys: to the end of the text, and then one step back. Of the two empty
    // lines, nested in a common element, one has to remain.
    QTest::keySequence(page, QKeySequence("Ctrl+End, Backspace"));
    QTRY_COMPARE(html().count("<br>"), 1);

    // An empty line goes itself.
    m_editing->ShowText("<p>zero</p><p><br></p><p>four</p>");
    QVERIFY(settle());
    evaluate(*m_view, "isLineClicked = true; (([, empty, next]) => "
                      "document.getSelection().setBaseAndExtent(empty, 0, next, 0))(document.querySelectorAll('p'))");
    // The marked line has no words that could be taken away first, so Delete removes the line
    // itself, and two paragraphs are left.
    QTest::keyClick(page, Qt::Key_Delete);
    QTRY_COMPARE(evaluate(*m_view, "document.querySelectorAll('p').length").toInt(), 2);

    m_editing->ShowText(before);
    QVERIFY(settle());
    click(2);
    QTRY_COMPARE(evaluate(*m_view, "String(document.getSelection())"), "two");
    // Two clicks mark the word without the blanks beside it. After cutting, both blanks have to be
    // there still, so that the new word stands between them.
    QTest::keyClick(page, Qt::Key_X, Qt::ControlModifier);
    QTest::keyClicks(page, "new");
    QTRY_COMPARE(html().replace("&nbsp;", " "), "<p>one new three</p><p>four</p>");
}

/// Such as who has clicked there before he could write.
void HtmlEditingTest::whoComesBackToAnEmptyCellWritesInIt()
{
    m_editing->ShowText("<table><tbody><tr><td>one</td><td></td><td></td></tr></tbody></table>");
    QVERIFY(settle());
    // Turns the start of each cell into a place that can be kept, and finds it again. An empty
    // cell has no text node, so the cell itself must be found, and its index tells which one. For
    // the first cell the text node may be found; that has no index, and 0 stands for it.
    QCOMPARE(evaluate(*m_view, "[...document.querySelectorAll('td')].map(cell => {"
                               "const [node] = findPlace(getPlace(cell, 0)); return node.cellIndex ?? 0; }).join()"),
             "0,1,2");
}

void HtmlEditingTest::tabSetsMarkedLinesIn()
{
    const char* const byThreeClicks =
        "setBaseAndExtent(document.querySelector('p').firstChild, 0, document.querySelector('p + p'), 0)";
    // Three ways in which lines are marked: all of them, the words of the first one, and the first
    // one as after three clicks. In each of them Tab moves lines to the right and must not replace
    // what is marked by a tab.
    for (const char* const marked :
         {"selectAllChildren(getTextElement())", "selectAllChildren(document.querySelector('p'))", byThreeClicks}) {
        m_editing->ShowText("<p>one</p><p>two</p>");
        QVERIFY(settle());
        evaluate(*m_view, QString("document.getSelection().") + marked);
        QTest::keyClick(m_view->focusProxy(), Qt::Key_Tab);
        // settle() is called again with each attempt, so that the HTML asked for is up to date.
        QTRY_VERIFY2((settle(), html().startsWith("<blockquote")), qPrintable(html()));
        QVERIFY2(html().contains("one") && html().contains("two"), qPrintable(html()));
    }
    m_editing->ShowText("<div>one<br>two</div>"); // as pasted verses are
    QVERIFY(settle());
    // The two lines lie in one element and are parted by a line break. Just the second one is
    // marked, so it has to be taken out of the common element and set in alone.
    evaluate(*m_view, "const last = getTextElement().firstChild.lastChild;"
                      "document.getSelection().setBaseAndExtent(last, 0, last, 3)");
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Tab);
    QTRY_VERIFY2((settle(), html().contains("<blockquote")), qPrintable(html()));
    QVERIFY2(html().contains(">two</") && html().contains("one"), qPrintable(html()));
}

void HtmlEditingTest::tabLeadsToTheNextColumn()
{
    m_view->m_findReference = [](const QString& typed) -> std::optional<lm::TypedReference> {
        const auto start = int(typed.indexOf("Ruth 1:1"));
        return start < 0 ? std::nullopt : std::optional(lm::TypedReference{start, start + 8, "lm://x"});
    };
    // A tab is written in an element that keeps white space; otherwise it would be shown as a
    // blank.
    const QString tab = "<span style=\"white-space:pre\">\t</span>";
    m_editing->ShowText("<p>Ruth</p><p>Bar</p>");
    QVERIFY(settle());
    QWidget* const page = m_view->focusProxy();
    for (const char* const line : {"Ruth", "Bar"}) {
        // Looks for the paragraph by its words and puts the caret at its end. The variable belongs
        // to the page, so the next round may assign it again.
        evaluate(*m_view, QString("goToLine = [...document.querySelectorAll('p')].find(p => p.textContent === '%1');"
                                  "document.getSelection().collapse(goToLine.firstChild, goToLine.textContent.length)")
                              .arg(line));
        QTest::keyClick(page, Qt::Key_Tab);
        QTest::keyClicks(page, "a b");
        QVERIFY(settle());
    }
    QCOMPARE(html(), "<p>Ruth" + tab + "a b</p><p>Bar" + tab + "a b</p>");
    // The set holds the right edges of both tabs, rounded to pixels. A size of 1 means that they
    // end in the same column, although "Ruth" is wider than "Bar".
    QCOMPARE(evaluate(*m_view, "new Set([...document.querySelectorAll('p > span')]"
                               ".map(tab => Math.round(tab.getBoundingClientRect().right))).size"),
             1);
    QTest::keyClick(page, Qt::Key_Return);
    QTest::keyClicks(page, "Ruth 1:1");
    // Tab closes the reference as a blank would, and the link has to be made before the tab, not
    // around it.
    QTest::keyClick(page, Qt::Key_Tab);
    QTest::keyClicks(page, "c");
    QTRY_VERIFY2(html().endsWith("<p><a href=\"lm://x\">Ruth 1:1</a>" + tab + "c</p>"), qPrintable(html()));

    // He goes on in the looks that he has chosen.
    m_editing->ShowText("<p>a</p>");
    QVERIFY(settle());
    QTest::keySequence(page, QKeySequence::MoveToEndOfDocument);
    QTest::keySequence(page, QKeySequence::Bold);
    // Bold was chosen, but no letter typed yet, when the tab comes with an element of its own. The
    // choice must hold for the letter behind it.
    QTest::keyClick(page, Qt::Key_Tab);
    QTest::keyClicks(page, "b");
    QTRY_VERIFY2(html().endsWith("<b>b</b></p>"), qPrintable(html()));

    // In a narrow text the next line begins behind the tabs, and not with the second letter.
    m_view->resize(200, 300);
    // Twenty tabs are far wider than the window of 200 pixels. The word has to be in one piece,
    // which is what the single rectangle means, and to begin within the window: so it has moved to
    // the next line whole.
    m_editing->ShowText("<p>a<span style=\"white-space:pre\">" + QString(20, '\t') + "</span>Ruth</p>");
    QVERIFY(settle());
    QTRY_VERIFY(evaluate(*m_view,
                         "(() => { const word = document.createRange();"
                         "word.selectNodeContents(document.querySelector('p').lastChild);"
                         "return word.getClientRects().length === 1 && word.getBoundingClientRect().left < 200; })()")
                    .toBool());
}

void HtmlEditingTest::aPageThatMissedAnOrderGetsItWithTheNext()
{
    // Stops the next keydown at the window, before it can reach the document, and just this one,
    // as the listener is removed after its first call. So the page misses one signal, as it may
    // when it is busy.
    const QString miss = "window.addEventListener('keydown', event => event.stopImmediatePropagation(),"
                         " {capture: true, once: true})";
    evaluate(*m_view, miss);
    int answers = 0;
    for (int i = 0; i < 2; ++i)
        m_editing->Ask([&answers] { ++answers; });
    // The first question was missed by the page and the second one arrives. Both have to be
    // answered, so an order that got lost is done together with the one after it.
    QTRY_COMPARE(answers, 2);

    // What it does late is still done to the text for which it was meant.
    const auto stored = std::make_shared<QString>("<p>one</p>");
    m_editing->ShowText({.read = [stored] { return *stored; },
                         .keep =
                             [stored](const QString& html, const QString&, bool) {
                                 *stored = html;
                                 return QString();
                             }});
    QVERIFY(settle());
    evaluate(*m_view, miss);
    // The command is missed, and right after it another text takes the place. When the page makes
    // up for it, the word must go to the text for which it was ordered: "onemore" is stored, and
    // "two" stays as it is.
    m_editing->Execute("insertHTML", "more");
    m_editing->ShowText("<p>two</p>");
    QTRY_COMPARE(html(), "<p>two</p>");
    QTRY_COMPARE(*stored, "<p>onemore</p>");

    // So does a change behind which nothing else is done.
    evaluate(*m_view, miss);
    type("x");
    // Nothing follows this change that could carry it along. The editor has to learn of the letter
    // nevertheless, so GetHtml() is asked until it is there.
    QTRY_VERIFY(m_editing->GetHtml().contains('x'));

    // Who waits for an answer gets it, also where the text ends before.
    m_editing->SetDesignMode(false);
    QVERIFY(settle());
    // The question is put, and the text ends before it can be answered in the usual way. The
    // answer is still given, or whoever waits for it would wait forever.
    m_editing->Ask([&answers] { ++answers; });
    m_editing->EndText();
    QTRY_COMPARE(answers, 3);
}

void HtmlEditingTest::tabLeadsReadersFromLinkToLink()
{
    m_editing->SetDesignMode(false);
    QVERIFY(showPage(*m_view, LoadHtmlPageHead()->bytes() +
                                  "<ul><li><a href='lm://1'>1</a><li><a href='lm://2'>2</a></ul>" +
                                  MakeHtmlPageTail()->bytes()));
    for (const char* const link : {"1", "2"}) {
        // In a text that is just read, Tab takes the focus from link to link in their order; there
        // is no list to set in and nothing to write.
        QTest::keyClick(m_view->focusProxy(), Qt::Key_Tab);
        QTRY_COMPARE(evaluate(*m_view, "document.activeElement.textContent"), link);
    }
}

void HtmlEditingTest::tabLeadsFromCellToCell()
{
    m_editing->ShowText(
        "<table><tbody><tr><td>one</td><td><br></td></tr><tr><td><p>three</p></td></tr></tbody></table><p><br></p>");
    QVERIFY(settle());
    QWidget* const page = m_view->focusProxy();
    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('td').firstChild, 1)");
    for (const char* const letters : {"A", "B", "C"}) {
        // From "one" the first Tab leads to the empty cell beside it, the second to the next row
        // behind "three". There are no more cells then, so the third one makes a new row, whose
        // cell has a paragraph like the one above it.
        QTest::keyClick(page, Qt::Key_Tab);
        QTest::keyClicks(page, letters);
    }
    // Back from the new row, the caret stands at the end of "threeB", where "D" is written. The
    // event has both the key Backtab and the Shift modifier, as a real keyboard gives them.
    QTest::keyClick(page, Qt::Key_Backtab, Qt::ShiftModifier);
    QTest::keyClicks(page, "D");
    const QString rows = "<table><tbody><tr><td>one</td><td>A</td></tr><tr><td><p>three%1</p></td></tr>";
    QTRY_COMPARE(html(), rows.arg("BD") + "<tr><td><p>C</p></td></tr></tbody></table><p><br></p>");
    // The steps go in reverse: "D", then "C", then the added row. The letter "B" was typed before
    // that row and stays.
    for (int i = 0; i < 3; ++i) // both letters, and the row
        m_editing->Execute("undo");
    QTRY_COMPARE(html(), rows.arg("B") + "</tbody></table><p><br></p>");

    // What stands behind the table stays as it is.
    for (const QString behind : {"<hr><p>End</p>", "more<p><br></p>", "<p><img width=\"9\"></p>", ""}) {
        const QString table = "<table><tbody><tr><td>one</td></tr>%1</tbody></table>";
        m_editing->ShowText(table.arg("") + behind);
        QVERIFY(settle());
        evaluate(*m_view, "document.getSelection().collapse(document.querySelector('td').firstChild, 1)");
        QTest::keyClick(page, Qt::Key_Tab);
        QTRY_COMPARE(html(), table.arg("<tr><td><br></td></tr>") + behind);
    }
}

void HtmlEditingTest::upAndDownStayInTheirColumn()
{
    m_view->resize(400, 300);
    QTRY_COMPARE(evaluate(*m_view, "innerHeight"), 300);
    m_editing->ShowText("<p>Above</p><table border=1><tbody><tr><td>one</td><td><br></td></tr><tr><td>two</td>"
                        "<td><p>a</p><p>b</p></td></tr></tbody></table><p>below</p>");
    QVERIFY(settle());
    QWidget* const page = m_view->focusProxy();
    evaluate(*m_view, "document.getSelection().collapse(document.querySelectorAll('td')[1], 0)");
    // The caret is in the empty second cell of the first row. From here Down has to stay in the
    // second column, where the engine might go on to the next cell in the order of the text.
    QTest::keyClicks(page, "5");
    for (const char letter : {'6', '7', '8'}) { // in the next cell, in its second line, and below the table
        QTest::keyClick(page, Qt::Key_Down);
        QTest::keyClick(page, Qt::Key_End);
        QTest::keyClicks(page, QChar(letter));
    }
    // Twice up from the line below the table leads over "b7" to "a6", into the second column
    // again, and "9" is written at the end of that line: "a69".
    for (int i = 0; i < 2; ++i)
        QTest::keyClick(page, Qt::Key_Up);
    QTest::keyClick(page, Qt::Key_End);
    QTest::keyClicks(page, "9");
    const auto text = [this] { return evaluate(*m_view, "getTextElement().innerText.replace(/\\s+/g, ' ')"); };
    QTRY_COMPARE(text(), "Above one 5 two a69 b7 below8");

    // Some cells reach over several rows, and some tables stand in a frame.
    m_editing->ShowText("<p>Above</p><div><table border=1><tbody><tr><td rowspan=2>Monday</td><td>8:00</td></tr>"
                        "<tr><td>9:00</td></tr></tbody></table></div><p>below</p>");
    QVERIFY(settle());
    evaluate(*m_view, "document.getSelection().collapse(document.querySelectorAll('td')[2], 0)");
    // From "9:00" up to "8:00" and on to the line above. Down from there leads into "Monday", and
    // the next one leaves the table, because that cell reaches over both rows; "9:00" gets no
    // letter for this reason.
    for (const Qt::Key key : {Qt::Key_Up, Qt::Key_Up, Qt::Key_Down, Qt::Key_Down}) {
        QTest::keyClick(page, key);
        QTest::keyClick(page, Qt::Key_End);
        QTest::keyClicks(page, "x");
    }
    QTRY_COMPARE(text(), "Abovex Mondayx 8:00x 9:00 belowx");
}

/// As found verses are copied.
void HtmlEditingTest::anEmptyRowThatLooksLikeAParagraphGoes()
{
    const QString verses = "<table><tbody><tr><td>one</td></tr>%1<tr><td>three</td></tr></tbody></table>";
    for (const Qt::Key key : {Qt::Key_Delete, Qt::Key_Backspace}) {
        m_editing->ShowText(verses.arg("<tr><td><h4>two</h4><p>words</p></td></tr>"));
        QVERIFY(settle());
        evaluate(*m_view, "document.getSelection().selectAllChildren(document.querySelectorAll('td')[1])");
        // The first press takes away the words, a heading and a paragraph, and the second one the
        // row that is now empty, since it has just one cell and looks like an empty line.
        for (int i = 0; i < 2; ++i)
            QTest::keyClick(m_view->focusProxy(), key);
        QTRY_COMPARE(html(), verses.arg(""));
    }

    // Beside a cell that reaches over several rows stands no paragraph.
    const QString days = "<table><tbody><tr><td rowspan=\"2\">Monday</td><td>8:00</td></tr>%1</tbody></table>";
    m_editing->ShowText(days.arg("<tr><td><br></td></tr>"));
    QVERIFY(settle());
    evaluate(*m_view, "document.getSelection().collapse(document.querySelectorAll('td')[2], 0)");
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Delete);
    QVERIFY(settle());
    // The row has just one cell of its own, too, but the "Monday" beside it belongs to it as well.
    // So it isn't a line, and the key leaves it there.
    QCOMPARE(html(), days.arg("<tr><td><br></td></tr>"));

    // Others have lines to write on.
    m_editing->ShowText(verses.arg("<tr><td><p><br></p><p><br></p></td></tr>"));
    QVERIFY(settle());
    // The caret is in the second of two empty lines in one cell. Backspace takes that line and
    // keeps the cell.
    evaluate(*m_view, "document.getSelection().collapse(document.querySelectorAll('td')[1].lastChild, 0)");
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Backspace);
    QTRY_COMPARE(html(), verses.arg("<tr><td><p><br></p></td></tr>"));
    // A press that the keyboard repeats while the key is held, as the last argument tells. It must
    // not go on to take the row when there is nothing more in it; for that the key has to be
    // pressed anew.
    QKeyEvent held(QEvent::KeyPress, Qt::Key_Backspace, Qt::NoModifier, "\b", true);
    QApplication::sendEvent(m_view->focusProxy(), &held);
    QCOMPARE(html(), verses.arg("<tr><td><p><br></p></td></tr>"));
}

void HtmlEditingTest::cellsStayWhereTheirWordsGo()
{
    const QString table =
        "<table><tbody><tr><td>%1</td><td>%2</td></tr><tr><td>%3</td><td>%4</td></tr></tbody></table>";
    const QString before = table.arg("10:15", "Psalm", "10:20", "<b>Anna</b>");
    for (const bool isDeleted : {true, false}) {
        m_editing->ShowText(before);
        QVERIFY(settle());
        // The leaves are the four pieces of text, so the mark runs from the first cell to behind
        // the "A" of "Anna" in the last one. Words go from all cells, but the cells stay, each
        // with an empty line, and the rest of the last word keeps its bold.
        evaluate(*m_view, "{ const words = getLeaves(getTextElement());"
                          "document.getSelection().setBaseAndExtent(words[0], 0, words[3], 1); }");
        if (isDeleted)
            QTest::keyClick(m_view->focusProxy(), Qt::Key_Delete);
        QTest::keyClick(m_view->focusProxy(), Qt::Key_X);
        const QString after = table.arg("x", "<br>", "<br>", "<b>nna</b>");
        QTRY_COMPARE(html(), after);
        // Replacing the words directly is one step, deleting them first and then typing makes two.
        // Both must lead back to the full table and forward again to the same result.
        m_editing->Execute("undo");
        if (isDeleted)
            m_editing->Execute("undo");
        QTRY_COMPARE(html(), before);
        m_editing->Execute("redo");
        if (isDeleted)
            m_editing->Execute("redo");
        QTRY_COMPARE(html(), after);
    }

    // What stands above it in its cell stays, and so does the blank behind the word before it.
    for (const auto& [cell, rest] :
         {std::pair("Come<div>Psalm</div>", "Come<div>x</div>"), std::pair("Come <b>Psalm</b>", "Come x<b></b>")}) {
        m_editing->ShowText(table.arg(cell, "Anna", "Go", "Joe"));
        QVERIFY(settle());
        // The mark begins with the second piece of the first cell and covers the whole cell beside
        // it. "Come" isn't marked and has to stay: in its own line above, or with the blank behind
        // it that parts it from the new letter.
        evaluate(*m_view, "{ const words = getLeaves(getTextElement());"
                          "document.getSelection().setBaseAndExtent(words[1], 0, words[2], 4); }");
        QTest::keyClick(m_view->focusProxy(), Qt::Key_Delete);
        QVERIFY(settle()); // scripts may overtake keys
        type("x");
        QTRY_COMPARE(html(), table.arg(rest, "<br>", "Go", "Joe"));
    }
}

void HtmlEditingTest::returnBehindATabPartsTheLine()
{
    const QString before = "<p><font size=\"3\">Bread<span style=\"white-space:pre\">\t</span>two</font></p>";
    const QString after = QString(before).replace("</span>", "</span></font></p><p><font size=\"3\">x");
    // Three places that look the same, behind the tab: in its text, in its element, and at the
    // start of the words that follow. Return has to do the same for all of them.
    for (const char* const caret : {"document.querySelector('span').firstChild, 1", "document.querySelector('span'), 1",
                                    "document.querySelector('span').nextSibling, 0"}) {
        m_editing->ShowText(before);
        QVERIFY(settle());
        evaluate(*m_view, QString("document.getSelection().collapse(%1)").arg(caret));
        QTest::keyClick(m_view->focusProxy(), Qt::Key_Return);
        QTest::keyClick(m_view->focusProxy(), Qt::Key_X);
        // The tab stays in the first line, and the new one begins with the next word, in a font
        // element of its own and not in that of the tab. One "undo" takes the "x" and another one
        // the Return.
        QTRY_COMPARE(html(), after);
        m_editing->Execute("undo");
        m_editing->Execute("undo");
        QTRY_COMPARE(html(), before);
    }
    // Nor does the look of one at the line's end go on.
    m_editing->ShowText("<p>Organ:</p>");
    QVERIFY(settle());
    QTest::keyClick(m_view->focusProxy(), Qt::Key_End);
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Tab);
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Return);
    QTest::keyClicks(m_view->focusProxy(), "x");
    // The tab ends its line here, so the caret of the new line comes from inside the tab's
    // element. An element for the look of the letter is allowed, but nothing after the first
    // paragraph may keep white space as the tab does.
    QTRY_VERIFY2(html().endsWith(">x</p>") || html().endsWith(">x</span></p>"), qPrintable(html()));
    QVERIFY2(!html().section("</p>", 1).contains("white-space"), qPrintable(html()));
}

void HtmlEditingTest::writingGoesOnBelowABox_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<bool>("isBox");
    // A box is something that is seen as closed: a frame, a ground with space around the words, a
    // quotation. Below it the writer expects a new plain line and not another one inside.
    QTest::newRow("frame") << "<div style=\"border: 2px solid;\">Remember</div>" << true;
    QTest::newRow("frame with lines") << "<div style=\"border: 2px solid;\"><p>One</p><p>Remember</p></div>" << true;
    QTest::newRow("ground") << "<div style=\"background: beige; padding: 8px;\">Remember</div>" << true;
    // The ground has no padding here and makes just a coloured line. The words go on in it, as in
    // any paragraph.
    QTest::newRow("coloured line") << "<div style=\"background: white;\">Remember</div>" << false;
    QTest::newRow("quotation") << "<blockquote>Remember</blockquote>" << true;
    QTest::newRow("line beside it") << "<div style=\"border-left: 4px solid; padding-left: 8px;\">Remember</div>"
                                    << true;
    QTest::newRow("plain text") << "<pre>Remember</pre>" << true;
    QTest::newRow("explained words") << "<dl><dt>Passover</dt><dd>Remember</dd></dl>" << true;
    QTest::newRow("plain") << "<p>Remember</p>" << false;
    // This is the element with which lines are set in: a quotation by its name, but without border
    // or padding. So the name of the element alone can't decide.
    QTest::newRow("set in")
        << "<blockquote style=\"margin: 0 0 0 40px; border: none; padding: 0px;\">Remember</blockquote>" << false;
}

void HtmlEditingTest::writingGoesOnBelowABox()
{
    QFETCH(const QString, text);
    QFETCH(const bool, isBox);
    QWidget* const page = m_view->focusProxy();
    m_view->resize(400, 300);
    QTRY_COMPARE(evaluate(*m_view, "innerHeight"), 300);
    const auto show = [&] {
        m_editing->ShowText("<p>Words</p>" + text);
        return settle();
    };
    QVERIFY(show());
    // The click goes near the bottom of the window, below all lines, where no element of the text
    // is hit.
    QTest::mouseClick(page, Qt::LeftButton, {}, QPoint(100, 280));
    QVERIFY(settle());
    QCOMPARE(html(), "<p>Words</p>" + text); // a click writes nothing
    QTest::keyClicks(page, "who");
    if (isBox) {
        // The new paragraph is made with the first letter and not with the click. That is why the
        // first "undo" takes the word and the second one the paragraph.
        QCOMPARE(html(), "<p>Words</p>" + text + "<p>who</p>");
        m_editing->Execute("undo");
        m_editing->Execute("undo");
        QCOMPARE(html(), "<p>Words</p>" + text);
    } else {
        QVERIFY2(html().contains("Rememberwho"), qPrintable(html()));
    }

    QVERIFY(show());
    QTest::keySequence(page, QKeySequence::MoveToEndOfDocument);
    // By keys the way out of a box is an empty line: the first Return makes one inside, and the
    // second leaves the box with it. Nothing of the empty line may remain in the box. In a plain
    // paragraph two Returns just leave one empty line between.
    for (int i = 0; i < 2; ++i)
        QTest::keyClick(page, Qt::Key_Return);
    QTest::keyClicks(page, "who");
    if (isBox)
        QCOMPARE(html(), "<p>Words</p>" + text + "<p>who</p>");
    else
        QVERIFY2(html().count("<br>") == 1, qPrintable(html()));
}

void HtmlEditingTest::aBoxOfOneLineGetsAnother()
{
    const QString text = "<div><div style=\"border: 2px solid;\">%1</div><p>Then</p></div>";
    QWidget* const page = m_view->focusProxy();
    // Shows the box anew and puts the caret so many letters into "Remember". 8 is its end, and 5
    // is in the middle.
    const auto goBehind = [&](int letters) {
        m_editing->ShowText(text.arg("Remember"));
        QVERIFY(settle());
        evaluate(
            *m_view,
            QString("document.getSelection().collapse(document.querySelector('[style]').firstChild, %1)").arg(letters));
    };
    goBehind(8);
    // Return, "who", Return, Return, "what". The first Return breaks the line within the box,
    // since words follow it. The two behind "who" make an empty line and leave the box with it, so
    // "what" stands between the box and the paragraph below.
    for (const char* const words : {"", "who", "", "what"}) {
        QTest::keyClicks(page, words);
        if (qstrcmp(words, "what") != 0)
            QTest::keyClick(page, Qt::Key_Return);
    }
    QCOMPARE(html(), text.arg("Remember<br>who").replace("<p>", "<div>what</div><p>"));

    goBehind(5);
    for (int i = 0; i < 3; ++i)
        QTest::keyClick(page, Qt::Key_Return);
    // In the middle of a word there is still text behind the caret, so three Returns are three
    // line breaks and none of them leads out of the box.
    QCOMPARE(html(), text.arg("Remem<br><br><br>ber"));
}

/// What he pastes there stands below, too. After that, or once he has taken something back, he is elsewhere.
void HtmlEditingTest::whoClicksBelowABoxGoesOnWhereHeIs()
{
    const QString box = "<div style=\"border: 2px solid;\">Remember</div>";
    QWidget* const page = m_view->focusProxy();
    m_view->resize(400, 300);
    QTRY_COMPARE(evaluate(*m_view, "innerHeight"), 300);
    m_editing->ShowText("<p>Words</p>" + box);
    QVERIFY(settle());
    QTest::mouseClick(page, Qt::LeftButton, {}, QPoint(100, 280));
    // What is put in by a command opens the line below the box as a letter would. The letters
    // typed next go on in it, so "any" and "one" are one word in one paragraph and not two.
    m_editing->Execute("insertHTML", "any");
    QTest::keyClicks(page, "one");
    QCOMPARE(html(), "<p>Words</p>" + box + "<p>anyone</p>");

    m_editing->ShowText("<p>Words</p>" + box);
    QVERIFY(settle());
    QTest::keySequence(page, QKeySequence::MoveToStartOfDocument);
    QTest::keyClicks(page, "a");
    QVERIFY(settle());
    QTest::mouseClick(page, Qt::LeftButton, {}, QPoint(100, 280));
    // The click below the box has opened nothing yet when the "undo" comes. That one goes back to
    // the "a" at the start of the text, and the caret with it, so "b" is written there and the
    // click is forgotten.
    m_editing->Execute("undo");
    QTest::keyClicks(page, "b");
    QCOMPARE(html(), "<p>bWords</p>" + box);
}

void HtmlEditingTest::whoClicksOftenBehindHisWordsWritesOn()
{
    QWidget* const page = m_view->focusProxy();
    m_view->resize(400, 300);
    QTRY_COMPARE(evaluate(*m_view, "innerHeight"), 300);
    m_editing->ShowText("<p>Our mill had two wheels. </p>");
    QVERIFY(settle());
    // Nine pixels below the upper edge of the paragraph, which is within its line of words.
    const int line = evaluate(*m_view, "getTextElement().firstChild.getBoundingClientRect().top").toInt() + 9;
    for (const bool isWriting : {true, false}) { // else he begins to write there with the next letter
        // The attribute is set directly, so the page is tried both while he writes and while he
        // just reads.
        evaluate(*m_view, QString("getTextElement().contentEditable = %1").arg(isWriting));
        // One place is at the right end of the line behind the last word, the other one below the
        // text. The engine would mark the nearest word or the line after several clicks there, and
        // the next letter would replace it.
        for (const QPoint place : {QPoint(380, line), QPoint(100, 250)}) {
            QTest::mouseClick(page, Qt::LeftButton, {}, place);
            QTest::mouseDClick(page, Qt::LeftButton, {}, place);
            QTest::mouseClick(page, Qt::LeftButton, {}, place);
            QVERIFY(settle());
            QCOMPARE(evaluate(*m_view, "String(document.getSelection())"), "");
        }
    }
}

void HtmlEditingTest::whoClicksTwiceBetweenWordsWritesThere()
{
    QWidget* const page = m_view->focusProxy();
    m_editing->ShowText("<p>Our mill had two wheels.</p>");
    QVERIFY(settle());
    // As the engine marks what it takes for a word.
    evaluate(*m_view, "getSelection().setBaseAndExtent(...[3, 4].flatMap(at => [getLeaves(getTextElement())[0], at]))");
    evaluate(*m_view, "getTextElement().dispatchEvent(new MouseEvent('dblclick'))");
    QTest::keyClicks(page, "old ");
    // Typed over the marked blank, the new word would be glued to "Our". It has to be put between
    // the words, with both blanks there afterwards.
    QCOMPARE(html(), "<p>Our old mill had two wheels.</p>");
}

void HtmlEditingTest::wordsAreMarkedByTwoClicksAtAnyLetter()
{
    m_view->resize(300, 300);
    QTRY_COMPARE(evaluate(*m_view, "innerWidth"), 300);
    // Tries every letter but the blanks near its left and its right edge. The handler stops a
    // double press that it takes to be beside the words, and then the event is prevented. Each
    // letter for which that happens is counted, and none may be.
    const QString countMissed = R"((() => {
        const text = getLeaves(getTextElement())[0];
        const isMissed = (letter, part) => {
            const range = document.createRange();
            range.setStart(text, letter);
            range.setEnd(text, letter + 1);
            const { left, width, top, height } = range.getBoundingClientRect();
            const click = new MouseEvent("mousedown",
                { detail: 2, cancelable: true, clientX: left + part * width, clientY: top + height / 2 });
            stayBehindWords(click);
            return click.defaultPrevented;
        };
        return [...text.data].filter((letter, i) => letter !== " " && (isMissed(i, 0.1) || isMissed(i, 0.9))).length;
    })())";
    // Lines that are three times as high as usual, and Hebrew that runs from right to left. Both
    // break into many lines in this narrow window. A handler that measured with a fixed height, or
    // took the right side for the end, would miss letters here.
    for (const QString& text : {QString("<p style=\"line-height: 3\">%1</p>").arg(QString("our mill ").repeated(20)),
                                QString("<p dir=\"rtl\">%1</p>").arg(QString("ברא אלהים ").repeated(20))}) {
        m_editing->ShowText(text);
        QVERIFY(settle());
        QCOMPARE(evaluate(*m_view, countMissed), 0);
    }

    // Who clicks behind the line, and at once marks it from there.
    m_editing->ShowText("<p>Our mill</p>");
    QVERIFY(settle());
    const QString mouse = "new MouseEvent('%1', { detail: 2, buttons: 1, bubbles: true, clientX: %2, "
                          "clientY: getTextElement().firstChild.getBoundingClientRect().top + 9 })";
    // The first press is a single one, and then a double one follows at 280, right of the words.
    evaluate(*m_view, "document.body.dispatchEvent(new MouseEvent('mousedown', { detail: 1 }))");
    evaluate(*m_view, "getTextElement().dispatchEvent(" + mouse.arg("mousedown", "280") + ")");
    // The mouse moves to the left edge with the button held. From behind the line to its start
    // everything is marked, so a press beside the words may keep the engine from marking, but must
    // still begin a mark of its own.
    evaluate(*m_view, "document.dispatchEvent(" + mouse.arg("mousemove", "0") + ")");
    QCOMPARE(evaluate(*m_view, "String(document.getSelection())"), "Our mill");
}

/// Other windows may show the same text, and the program may end.
void HtmlEditingTest::eachLetterIsKnownSoon()
{
    QElapsedTimer time;
    time.start();
    for (const QString word : {"g", "gr", "gra", "grac", "grace"}) {
        // Types just the last letter of the word, so each round adds one, and the program is asked
        // without being told to settle.
        type(word.last(1));
        QTRY_VERIFY(m_editing->GetHtml().contains(word));
    }
    // Five letters, each known to the program before the next, in less than six seconds: somewhat
    // over one second for each on average.
    QCOMPARE_LT(time.elapsed(), 6000);
}

void HtmlEditingTest::boldWordsAreUndoneByThemselves()
{
    QWidget* const page = m_view->focusProxy();
    QTest::keyClicks(page, "Five");
    // Changing the look ends a step, though the letters follow each other without a pause. The
    // bold words therefore go alone, then "Five", and with that the word comes back which was
    // marked at the start.
    QTest::keyClick(page, Qt::Key_B, Qt::ControlModifier);
    QTest::keyClicks(page, " more");
    QTRY_COMPARE(html().replace("&nbsp;", " "), "<p id=\"first\">Five<b> more</b></p>");
    m_editing->Execute("undo");
    QTRY_COMPARE(html(), "<p id=\"first\">Five</p>");
    m_editing->Execute("undo");
    QTRY_COMPARE(html(), "<p id=\"first\">Peace</p>");
}

void HtmlEditingTest::linesAtATableStayTwo()
{
    const QString above = "<p>above</p>", below = "<div>below</div>";
    const auto table = [](const QString& last) {
        return "<table><tbody><tr><td>one</td><td>" + last + "</td></tr></tbody></table>";
    };
    QWidget* const page = m_view->focusProxy();
    // Begins each case with the same three parts, a line, a table and a line, and marks what its
    // name in the page says.
    const auto choose = [&](const QString& how) {
        m_editing->ShowText(above + table("two") + below);
        QVERIFY(settle());
        evaluate(*m_view, "document.getSelection()." + how);
    };
    // Three clicks choose a cell up to the next line.
    choose("setBaseAndExtent(document.querySelector('td:last-child').firstChild, 0, "
           "[...document.querySelectorAll('div')].at(-1), 0)");
    QTest::keyClicks(page, "new");
    // The mark ends at the start of the line below, but that line has no marked letter. Just the
    // words of the cell are replaced, and the line stays out of the table.
    QTRY_COMPARE(html(), above + table("new") + below);

    // At the end of the line above, Delete chooses the table.
    const QString atEnd = "collapse(document.querySelector('p').firstChild, 5)";
    choose(atEnd);
    QTest::keyClick(page, Qt::Key_Delete);
    // The first Delete only marks the table, so that nobody loses it by one key. It goes with the
    // cut, or with a second Delete below, and then the two lines stay two.
    QTest::keySequence(page, QKeySequence::Cut);
    QTRY_COMPARE(html(), above + below);
    choose(atEnd);
    QTest::keyClick(page, Qt::Key_Delete);
    QTest::keyClick(page, Qt::Key_Delete);
    QTRY_COMPARE(html(), above + below);
    m_editing->Execute("undo");
    QTRY_COMPARE(html(), above + table("two") + below);
    choose(atEnd);
    QTest::keyClick(page, Qt::Key_Delete);
    QTest::keyClicks(page, " it");
    // A letter after the first Delete doesn't replace the table, since he didn't mark it himself.
    QTRY_COMPARE(html().replace("&nbsp;", " "), "<p>above it</p>" + table("two") + below); // he writes on in the line
    choose(atEnd);
    for (int i = 0; i < 4; ++i) { // held down
        // All presses but the first are repeats of a held key. The first marks the table, and the
        // repeats must not delete it.
        QKeyEvent press(QEvent::KeyPress, Qt::Key_Delete, {}, {}, i > 0);
        qApp->notify(page, &press);
    }
    QVERIFY(settle());
    QCOMPARE(html(), above + table("two") + below);

    // An empty line above it goes by Delete, and the line below stays there.
    m_editing->ShowText(above + "<p><br></p>" + table("two") + below);
    QVERIFY(settle());
    evaluate(*m_view, "document.getSelection().collapse(document.querySelectorAll('p')[1], 0)");
    // An empty line before a table is what Delete should take there, and the table isn't marked
    // for that. The "undo" brings back the empty line with its break.
    QTest::keyClick(page, Qt::Key_Delete);
    QTRY_COMPARE(html(), above + table("two") + below);
    m_editing->Execute("undo");
    QTRY_COMPARE(html(), above + "<p><br></p>" + table("two") + below);
    for (const auto& held : {Qt::NoModifier, Qt::ControlModifier}) {
        choose("collapse([...document.querySelectorAll('div')].at(-1).firstChild, 0)");
        // At the start of the line below, Backspace would pull its words into the last cell, or
        // with Ctrl take a word from it. Both are expected to change nothing.
        QTest::keyClick(page, Qt::Key_Backspace, held);
        QVERIFY(settle());
        QCOMPARE(html(), above + table("two") + below);
    }
}

void HtmlEditingTest::numbersGoOnBehindALine()
{
    const QString list = "<ol><li>one</li><li>two</li><li>three</li></ol>";
    m_editing->ShowText(list);
    QVERIFY(settle());
    evaluate(*m_view, "document.getSelection().collapse(document.querySelectorAll('li')[1].firstChild, 3)");
    QWidget* const page = m_view->focusProxy();
    // The first Return makes an empty item, the second one ends the list there. The rest becomes a
    // list of its own that has to begin with 3, as otherwise "three" would have the number 1.
    QTest::keyClick(page, Qt::Key_Return);
    QTest::keyClick(page, Qt::Key_Return);
    QTest::keyClicks(page, "line");
    const QString divided = "<ol><li>one</li><li>two</li></ol><div>line</div><ol start=\"3\"><li>three</li></ol>";
    QTRY_COMPARE(html(), divided);
    m_editing->Execute("undo");
    m_editing->Execute("undo");
    // After the steps back it is one list again. It may still say that it starts with 1, which
    // means the same as saying nothing, so that is removed before comparing.
    QTRY_COMPARE(html().remove(" start=\"1\""), list);
    m_editing->Execute("redo");
    m_editing->Execute("redo");
    QTRY_COMPARE(html(), divided);
}

void HtmlEditingTest::partsOfAListCountOn()
{
    const QString divided = "<ol><li>one</li><li>two</li></ol><div>line</div><ol start=\"3\"><li>three</li></ol>";
    QWidget* const page = m_view->focusProxy();
    m_editing->ShowText(divided);
    QVERIFY(settle());
    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('li').firstChild, 3)");
    QTest::keyClick(page, Qt::Key_Return);
    QTest::keyClicks(page, "more");
    // Words are used for the items, so the single digit in the HTML is the start of the second
    // part. One item more above makes it 4.
    const QString more = QString(divided).replace("one</li>", "one</li><li>more</li>").replace("3", "4");
    QTRY_COMPARE(html(), more);
    evaluate(*m_view, "document.getSelection().selectAllChildren(document.querySelector('div'))");
    // The first Backspace takes the words of the line between the parts, and the second one the
    // line itself. The two parts become one list then, and the second one needs no start any more.
    for (int i = 0; i < 2; ++i)
        QTest::keyClick(page, Qt::Key_Backspace);
    const QString whole = "<ol><li>one</li><li>more</li><li>two</li><li>three</li></ol>";
    QTRY_COMPARE(html(), whole);
    m_editing->Execute("undo");
    QTRY_COMPARE(html(), more);

    // A part between others is gone with its line.
    m_editing->ShowText("<ol><li>1</li><li>2</li></ol><div>a</div><ol start=\"3\"><li>3</li><li>4</li></ol>"
                        "<div>b</div><ol start=\"5\"><li>5</li></ol>");
    QVERIFY(settle());
    // First the line "a" goes, which joins the first two parts to 1, 2, 3 and 4. Then the fourth
    // item is deleted in the same way. Three items are left above "b", so the last part begins
    // with 4 and no longer with 5.
    for (const char* const gone : {"querySelector('div')", "querySelectorAll('li')[3]"}) {
        evaluate(*m_view, QString("document.getSelection().selectAllChildren(document.%1)").arg(gone));
        for (int i = 0; i < 2; ++i)
            QTest::keyClick(page, Qt::Key_Backspace);
        QVERIFY(settle());
    }
    QTRY_COMPARE(html(), "<ol><li>1</li><li>2</li><li>3</li></ol><div>b</div><ol start=\"4\"><li>5</li></ol>");

    // So does what the buttons do above.
    evaluate(*m_view, "document.getSelection().selectAllChildren(document.querySelectorAll('li')[2])");
    // The command ends the list for the third item, which becomes a plain line. Just two items are
    // left above, and the next part has to start with 3.
    m_editing->Execute("insertOrderedList");
    QTRY_COMPARE(evaluate(*m_view, "document.querySelectorAll('ol')[1].start").toInt(), 3);
    evaluate(*m_view, "document.getSelection().selectAllChildren(document.querySelector('ol'))");
    for (const char* const kind : {"insertUnorderedList", "insertOrderedList"})
        m_editing->Execute(kind);
    // While the first part is a list of points there is just one numbered list, so the second may
    // not exist for a moment, and then the expression gives no number. When the first part has its
    // numbers again, the other one counts on from them.
    QTRY_COMPARE(evaluate(*m_view, "document.querySelectorAll('ol')[1]?.start").toInt(), 3);

    // A division that is undone leaves the others.
    m_editing->ShowText("<ol><li>1</li><li>2</li><li>3</li><li>4</li><li>5</li><li>6</li></ol>");
    QVERIFY(settle());
    // Writes behind the first letter of an item. One Return makes a further item, two of them
    // divide the list with a line.
    const auto writeBehind = [&](int item, int lines) {
        evaluate(
            *m_view,
            QString("document.getSelection().collapse(document.querySelectorAll('li')[%1].firstChild, 1)").arg(item));
        for (int i = 0; i < lines; ++i)
            QTest::keyClick(page, Qt::Key_Return);
        QTest::keyClicks(page, "a");
        QVERIFY(settle());
    };
    writeBehind(1, 2);
    writeBehind(3, 2);
    // Goes back until the second division is undone and just two parts are left. The first
    // division has to be intact after that, with the connection between its parts.
    while (evaluate(*m_view, "document.querySelectorAll('ol').length").toInt() > 2) {
        m_editing->Execute("undo");
        QVERIFY(settle());
    }
    writeBehind(0, 1);
    // The first part had the items 1 and 2 and now gets a third one, so the second part starts
    // with 4. This shows that the parts are still counted together after the steps back.
    QTRY_COMPARE(evaluate(*m_view, "document.querySelectorAll('ol')[1].start").toInt(), 4);
}

void HtmlEditingTest::picturesInTablesKeepTheirWidth()
{
    m_view->resize(800, 600);
    // A picture drawn by its own address, with a chosen width, so that nothing has to be loaded
    // from elsewhere.
    const auto picture = [](int width) {
        return QString("<td><img src=\"data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' width='") +
               QString::number(width) + "' height='90'/%3E\"></td>";
    };
    const QString words = "<td>" + QString("words ").repeated(300) + "</td>";
    const struct {
        QString cells;
        int least; ///< width of the first picture
    } rows[] = {{picture(120) + words, 120},
                {picture(60) + words + picture(60) + words, 60},
                {picture(1600) + picture(1600), 300},
                {picture(150).repeated(8), 60}};
    for (const auto& row : rows) {
        m_editing->ShowText("<table><tr>" + row.cells + "</tr></table>");
        QVERIFY(settle());
        QTRY_VERIFY(evaluate(*m_view, "document.querySelector('img').offsetWidth").toInt() >= row.least);
        // The pictures must not get their width by making the table wider than the window.
        QVERIFY(evaluate(*m_view, "document.querySelector('table').offsetWidth <= innerWidth").toBool());
    }
}

void HtmlEditingTest::aPictureIsKeptWhole()
{
    const QString picture = "<img src=\"data:image/gif;base64,R0lGODdh\">";
    type("a");
    m_editing->Execute("insertHTML", picture);
    // The picture keeps its source to the letter, and the caret stands behind it, so the "b"
    // follows it and doesn't replace it.
    QCOMPARE(html(), "<p id=\"first\">a" + picture + "</p>");
    type("b");
    QCOMPARE(html(), "<p id=\"first\">a" + picture + "b</p>");
}

/// Else "Delete" would take a letter where the reader was before.
void HtmlEditingTest::aClickedPictureIsSelected()
{
    const QString picture = "<img src=\"data:image/gif;base64,R0lGODdh\">";
    m_editing->ShowText("<p>one</p><p>" + picture + "</p>");
    QVERIFY(settle());
    // The caret is put into the other paragraph first, behind the "o". So it can be seen whether
    // the click has really led away from there.
    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('p').firstChild, 1)");
    const QString click = "document.querySelector('img').dispatchEvent(new MouseEvent('click', {bubbles: true}))";
    evaluate(*m_view, click);
    QTest::keyClick(m_view->focusProxy(), Qt::Key_X);
    // A letter typed while the picture is marked goes behind it and doesn't take its place,
    // whereas deleting does take the picture, as the next step shows. The word "one" isn't touched
    // by either.
    QTRY_COMPARE(html(), "<p>one</p><p>" + picture + "x</p>");
    evaluate(*m_view, click);
    m_editing->Execute("forwardDelete");
    QTRY_COMPARE(html(), "<p>one</p><p>x</p>");
}

void HtmlEditingTest::marksBeginAndEndBesideTheLines()
{
    m_view->resize(600, 400);
    m_view->show();
    QTRY_COMPARE(evaluate(*m_view, "innerWidth").toInt(), 600);
    // Gives the text a margin on both sides, so that there is room beside the lines which belongs
    // to the page but not to the text.
    evaluate(*m_view, "getTextElement().style.margin = '0 40px'");
    m_editing->ShowText("<p>Peace be with you.</p><p>Amen.</p>");
    QVERIFY(settle());
    // Sends a mouse event three pixels outside of the text, at the height of the first line, on
    // the left (0) or the right (1) side, and returns what is marked then. It goes to the root of
    // the page, as the text isn't under the mouse there.
    const auto press = [this](const char* event, int edge, const char* more) {
        evaluate(*m_view, QString("{ const { left, right } = getTextElement().getBoundingClientRect();"
                                  "const { top, bottom } = document.querySelector('p').getBoundingClientRect();"
                                  "document.documentElement.dispatchEvent(new MouseEvent('%1', { bubbles: true, "
                                  "clientX: %2 ? right + 3 : left - 3, clientY: (top + bottom) / 2, %3 })); }")
                              .arg(event)
                              .arg(edge)
                              .arg(more));
        return evaluate(*m_view, "document.getSelection().toString()").toString();
    };
    QCOMPARE(press("mousedown", 0, "buttons: 1"), "");
    // Pressed on the left and moved to the right with the button held, the whole line is marked,
    // although neither place is on a letter.
    QCOMPARE(press("mousemove", 1, "buttons: 1"), "Peace be with you.");
    QCOMPARE(press("mousemove", 0, "buttons: 0"), "Peace be with you."); // he has let go
    QCOMPARE(press("mousedown", 0, "buttons: 1"), "");
    // With Shift the press doesn't begin anew but extends the mark from the last place, which was
    // before the line.
    QCOMPARE(press("mousedown", 1, "buttons: 1, shiftKey: true"), "Peace be with you.");

    // Below all lines he writes on at the end.
    evaluate(*m_view, "{ const { left, bottom } = getTextElement().getBoundingClientRect();"
                      "goToPlace(left + 9, bottom + 50); }");
    type("x");
    QCOMPARE(html(), "<p>Peace be with you.</p><p>Amen.x</p>");
}

void HtmlEditingTest::whatIsDrawnPastTheRestOfItsLineStaysWhole()
{
    m_view->resize(400, 300);
    QTRY_COMPARE(evaluate(*m_view, "innerHeight"), 300);
    m_editing->Execute("insertHTML", "<p>one two</p><p>three four five</p>");
    const QString before = html();
    evaluate(*m_view, "(([one, three]) => {"
                      "const place = document.createRange();"
                      "place.setStart(three, 10);"
                      "const {x, y, height} = place.getBoundingClientRect();"
                      "const at = {clientX: x, clientY: y + height / 2};"
                      "document.getSelection().setBaseAndExtent(one, 3, three, 5);"
                      "const dataTransfer = new DataTransfer();"
                      "for (const name of ['dragstart', 'drop'])"
                      "three.dispatchEvent(new DragEvent(name, {dataTransfer, bubbles: true, ...at}));"
                      "})([...document.querySelectorAll('p')].map(line => line.firstChild))");
    const auto lines = [this] { return evaluate(*m_view, "document.body.innerText.trim().split(/\\n+/).join('|')"); };
    // With the marked part taken out, the rest is "one four five" in one line. Put in behind
    // "four", the part brings its line's end along, and so "two" ends the first line and "three"
    // begins the second one.
    QTRY_COMPARE(lines(), "one four two|three five");
    // Taking out and putting in are one step, so a single "undo" gives both paragraphs back.
    m_editing->Execute("undo");
    QTRY_COMPARE(html(), before);
}

void HtmlEditingTest::whatWasMovedByTheMouseStays()
{
    // The engine drops words, and tells that with these words selected.
    evaluate(*m_view, "getTextElement().dispatchEvent(new InputEvent('input', {inputType: 'insertFromDrop'}))");
    type("x");
    QCOMPARE(html(), "<p id=\"first\">Peacex</p>");
}

void HtmlEditingTest::whatWasMarkedStaysForWhoHasBeenElsewhere()
{
    const auto marked = [this] { return evaluate(*m_view, "document.getSelection().toString()"); };
    m_view->hide();
    QTRY_COMPARE(evaluate(*m_view, "document.hidden"), true);
    // The page is hidden without anything having been done with the mark, so it stays.
    QCOMPARE(marked(), "Peace"); // he may fetch something to take its place
    m_view->show();
    QTRY_COMPARE(evaluate(*m_view, "document.hidden"), false);
    // Copying changes what the mark is good for: the words have been fetched. When he goes
    // elsewhere now, the mark is taken away, and on his return the "x" is written behind the word
    // and not in its place.
    m_view->CopySelection();
    QTRY_COMPARE(QGuiApplication::clipboard()->text(), "Peace");
    m_view->hide();
    QTRY_COMPARE(marked(), "");
    m_view->show();
    type("x");
    QCOMPARE(html(), "<p id=\"first\">Peacex</p>");
}

void HtmlEditingTest::writersHearWhereTheyAreAndWhatTheyErase()
{
    m_view->resize(400, 300);
    QTRY_COMPARE(evaluate(*m_view, "innerHeight"), 300);
    m_editing->Execute("insertHTML", "<div><p>Peace</p><p>Joy to you</p></div>");
    html();
    // Puts the caret into a paragraph, tells the page that the text has got the focus, and asks
    // what is to be said there. A negative number counts from the last paragraph.
    const QString arrive = "document.getSelection().collapse([...document.querySelectorAll('p')].at(%1), 1);"
                           "getTextElement().dispatchEvent(new Event('focus')); getTextAtCaret()";
    QCOMPARE(evaluate(*m_view, arrive.arg(-1)), "Joy to you");
    QCOMPARE(evaluate(*m_view, arrive.arg(0)), ""); // readers say the first line by themselves
    QCOMPARE(evaluate(*m_view, arrive.arg(-1)), "Joy to you");
    QCOMPARE(evaluate(*m_view, "getLineToComeBackTo()"), "Joy to you");
    // The program has just asked for the line to which he returns and knows it. So it isn't said
    // again on arrival.
    QCOMPARE(evaluate(*m_view, arrive.arg(-1)), ""); // and the one that the program knows
    // A wide gap pushes the last line far below the window. Asking for the line must still find
    // it, and must not scroll to it, since nobody has gone there yet.
    evaluate(*m_view, "document.querySelector('p').style.marginBottom = '2000px'; scrollTo(0, 0)");
    QCOMPARE(evaluate(*m_view, "getLineToComeBackTo()"), "Joy to you");
    QCOMPARE(evaluate(*m_view, "scrollY"), 0);
    evaluate(*m_view, "document.querySelector('p').style.marginBottom = ''");
    const auto goTo = [this](const QString& node, int place) {
        evaluate(*m_view, QStringLiteral("document.getSelection().collapse(%1, %2)").arg(node).arg(place));
    };
    // Presses a key, lets html() wait until the page has handled it, and returns what would be
    // said.
    const auto hear = [this](Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(m_view->focusProxy(), key, modifiers);
        html();
        return evaluate(*m_view, "getTextAtCaret()");
    };
    goTo("[...document.querySelectorAll('p')].at(-1).firstChild", 3);
    // Behind "Joy" the steps erase the "y", then the blank in front of the caret, and with Ctrl
    // the remaining "Jo". Then the caret is at the start of the line, and what goes next is the
    // line's end. Blanks and line ends are named by words, as they have no sound.
    QCOMPARE(hear(Qt::Key_Backspace), "y");
    QCOMPARE(hear(Qt::Key_Delete), "space");
    QCOMPARE(hear(Qt::Key_Backspace, Qt::ControlModifier), "Jo");
    QCOMPARE(hear(Qt::Key_Backspace), "new line");
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Return);
    QCOMPARE(hear(Qt::Key_Tab), "tab"); // which writes here
    // Links and bold words have letters beside them, but not those of the next line.
    m_editing->Execute("selectAll");
    m_editing->Execute("insertHTML", "<p>See <a href='lm://bcv/Ps33:6'>Ps 33:6</a>, <b>good</b> news<br>Joy</p>");
    html();
    goTo("document.querySelector('a').firstChild", 6);
    // Behind the last digit of the link the next letter is a comma outside of it. It is found
    // across the border of the element and named.
    QCOMPARE(hear(Qt::Key_Right), "comma");                      // they say no sign that stands alone
    QCOMPARE(hear(Qt::Key_Right, Qt::ControlModifier), "33:6,"); // behind which he writes now
    goTo("document.querySelector('a').firstChild", 7);
    QCOMPARE(hear(Qt::Key_Delete), "comma");
    QCOMPARE(hear(Qt::Key_Delete), "space");
    // The script gets the two characters of an escape and makes a real tab of them, so a tab
    // stands between "go" and "od".
    evaluate(*m_view, "document.querySelector('b').firstChild.data = 'go\\tod'");
    goTo("document.querySelector('b').firstChild", 1);
    QCOMPARE(hear(Qt::Key_Right), "tab");
    goTo("document.querySelector('br').previousSibling", 4);
    // The caret is now behind the last letter before a line break. The "J" of the next line isn't
    // beside it, so nothing is said.
    QCOMPARE(hear(Qt::Key_Right), "");
    // What others see beside the words.
    m_editing->Execute("selectAll");
    m_editing->Execute("insertHTML", "<p>Joy</p><ul><li>See <a href='lm://bcv/Ps33:6'>Ps 33:6</a> today</li></ul>"
                                     "<ol><li>Peace</li><li><a href='lm://bcv/Ps33:7'>Ps 33:7</a></li></ol>");
    html();
    goTo("document.querySelector('p').firstChild", 1);
    // Each line is said as it looks: with its bullet or its number, and with the word "link"
    // behind the words that are one.
    for (const char* const heard : {"bullet See Ps 33:6 link today", "1. Peace", "2. Ps 33:7 link"})
        QCOMPARE(hear(Qt::Key_Down), heard);
    m_editing->Execute("selectAll");
    m_editing->Execute("insertHTML", "<p>The heavens" + QString(" declare his glory").repeated(9) + "</p>");
    html();
    goTo("document.querySelector('p').firstChild", 1);
    const QString line = hear(Qt::Key_End).toString();
    // The line is broken by the window, and End goes to the end of its first part. What is said
    // has to begin with the start of that part, where the caret isn't.
    QVERIFY2(line.startsWith("The heavens"), qPrintable(line));
    // A line that the window breaks may begin with a link.
    m_editing->Execute("selectAll");
    const QString link = "<a href='lm://bcv/Ps33'>%1</a>";
    const QString next(30, 'b');
    m_editing->Execute("insertHTML", "<p>See " + link.arg(QString(30, 'a')) + ", " + link.arg(next) + "</p>");
    html();
    // Two links of thirty letters don't fit side by side in this window, so the second one begins
    // a line that has no element of its own. It has to be said alone, without what stands above
    // it, and be known as a link.
    goTo("document.querySelector('p').firstChild", 0);
    QCOMPARE(hear(Qt::Key_Down), next + " link");
    // Verses stand side by side.
    m_editing->Execute("selectAll");
    m_editing->Execute("insertHTML", "<table><tr><td>Joy</td><td>Peace<br>Grace</td></tr></table>");
    html();
    goTo("document.querySelector('td + td').firstChild", 1);
    // The line above or below is looked for within the cell, so "Joy", which stands at the same
    // height as "Peace", isn't mixed into it.
    QCOMPARE(hear(Qt::Key_Down), "Grace");
    QCOMPARE(hear(Qt::Key_Up), "Peace");
    // Who has come to a long text goes on at its end, while its first lines may be in sight.
    m_editing->Execute("selectAll");
    m_editing->Execute("insertHTML", QString("<p>Grace</p>").repeated(60) + "<p>Peace</p>");
    html();
    // The line of the caret is the last one, although the window shows the first ones after
    // scrolling up.
    QCOMPARE(evaluate(*m_view, "window.scrollTo(0, 0); getCaretLine()").toString(), "Peace");
    // The words of another text are others.
    evaluate(*m_view, "getPageWords()");
    m_editing->ShowText({.read = [] { return QStringLiteral("<p>Grace</p>"); },
                         .keep = [](const QString&, const QString&, bool) { return QString(); }});
    QVERIFY(settle());
    evaluate(*m_view, "document.getSelection().selectAllChildren(getTextElement())");
    // The mark is awaited on the side of the program, which learns of it later than the page.
    QTRY_COMPARE(m_view->GetHitInfo().m_selectedText, "Grace");
    QCOMPARE(evaluate(*m_view, "getHeardSelection()"), "Grace selected"); // the next letter replaces it
    m_editing->Execute("copy");
    html();
    QCOMPARE(evaluate(*m_view, "getHeardSelection()"), "copied");
    // The mark stays the same, so it isn't said again; what is new is the look, first on and then
    // off.
    for (const QString heard : {"bold on", "bold off"}) {
        m_editing->Execute("bold");
        html();
        QCOMPARE(evaluate(*m_view, "getHeardSelection()"), heard);
    }
}

/// Its drive may hang.
void HtmlEditingTest::aPictureThatDoesNotComeKeepsNobodyFromWriting()
{
    const QTemporaryDir folder;
    const QByteArray pipe = QFile::encodeName(folder.filePath("a.png"));
    // A picture whose file is a named pipe. Whoever opens one to read has to wait until somebody
    // writes, so this picture neither comes nor fails, like one on a drive that hangs.
    QCOMPARE(mkfifo(pipe.constData(), 0600), 0);
    const auto endPicture = [&] { // the engine reads on until then, also at its end
        // Opened for writing without waiting, the pipe gives a handle just when somebody is
        // reading from it. Closing it at once tells that reader that nothing more will come, and
        // with that the picture ends.
        if (const int end = ::open(pipe.constData(), O_WRONLY | O_NONBLOCK); end >= 0)
            ::close(end);
        return !m_view->page()->isLoading();
    };
    // Runs on every way out, also after a failed check, so the engine isn't left waiting for the
    // pipe. It is declared after the folder and therefore runs before the folder and the pipe in
    // it are removed.
    const auto end = qScopeGuard(endPicture);
    const auto page = [](const QByteArray& text) {
        return std::make_shared<CLMMemBuf>(LoadHtmlPageHead()->bytes() + text + MakeHtmlPageTail()->bytes());
    };
    QSignalSpy loaded(m_view.get(), &QWebEngineView::loadFinished);
    const QByteArray picture = "<img src='file://" + pipe + "'>";
    for (const QByteArray& text : {picture, QByteArray("<p>Peace</p>"), picture}) { // each can be left for the next
        loaded.clear();
        m_view->ShowPage(page(text));
        // The view has to count the page as loaded although the engine still waits for the
        // picture. The next line shows that it really does, in the two rounds with a picture.
        QTRY_VERIFY_WITH_TIMEOUT(!m_view->IsLoading(), 20'000);
        QCOMPARE(m_view->page()->isLoading(), text == picture);
        // The end of loading is told once for each page. Coming from a page whose picture hangs
        // must not add a signal for the page that was left.
        QCOMPARE(loaded.size(), 1);
    }
    m_editing->ShowText("<p>Luke</p>");
    QVERIFY(m_editing->Settle());
    QTest::keyClicks(m_view->focusProxy(), "x");
    QCOMPARE(html(), "<p>Lukex</p>");
    // Tried repeatedly, as the engine may open the pipe anew or take some time until it reports
    // the end.
    QTRY_VERIFY(endPicture());
    QTest::keyClicks(m_view->focusProxy(), "y");
    QCOMPARE(html(), "<p>Lukexy</p>");
    // The engine has finished by itself now, long after the view has told it. No second signal may
    // follow, since that could look like a new page and put the caret elsewhere; the "y" has come
    // directly behind the "x".
    QCOMPARE(loaded.size(), 1); // the engine's own end doesn't disturb him
}

// The class with Q_OBJECT is declared in a source file and not in a header. So the code that moc
// makes for it has to be included here, behind the class, or its slots couldn't be found.
WEB_TEST_MAIN(HtmlEditingTest)
#include "HtmlEditingTest.moc"
