/*
 * Loads generated pages into a web view and checks what their scripts do with words, selections,
 * marks, notes and the reader's place. A test sets marks, notes or an anchor on the recording
 * view, shows a page, then acts on it by script, by made-up events or by real keys. It reads the
 * outcome either from JavaScript or from what the page has told the view, and often has to wait
 * for the latter, as it arrives later. The view and the page share the marks, so a bookmark made
 * by the page is stored in the view and drawn from there. Many expected numbers follow from the
 * text that page() builds: eight counted words a verse, and anchors two ahead of the printed verse
 * numbers.
 */
#include "PageTester.h"

#include "markup/PageFrames.h"

#include "base/Resources.h"

#include <QRandomGenerator>
#include <QRegularExpression>
#include <QSignalSpy>
#include <QTest>

using Ranges = QVector<QPair<int, int>>;

namespace
{

/// Keeps bookmarks and notes as a book's view does, and writes down what the page tells it.
class RecordingView : public CLMHtmlView
{
public:
    // The place is handed back by GetReadingPlace(), so a page shown later in the same test can
    // return to where an earlier one was. It is kept out of told, as scrolling would fill that
    // list.
    void ReadingPlaceChanged(const std::string& newPlace) override { place = newPlace; }
    std::string GetReadingPlace() override { return place; }
    void GoNextPage() override { told.append("next page"); }
    void GoPrevPage() override { told.append("previous page"); }
    // A verse the reader chose himself is written down as "T:6 chosen", one that scrolling led to
    // as "T:6", so a test can tell the two apart. The parameter hides the member of the same name:
    // what the page reports doesn't change what GetDefaultAnchor() answers.
    void AnchorChanged(const std::string& anchor, bool isChosen) override
    {
        told.append(QString::fromStdString(anchor) + (isChosen ? " chosen" : ""));
    }
    void VerseContextMenu(const std::string& anchor) override { told.append("menu " + QString::fromStdString(anchor)); }
    std::string GetDefaultAnchor() override { return anchor; }

    // Kept apart from told, so a test can demand that a click changed no current verse by
    // comparing told with an empty list.
    void VerseClicked(const std::string& anchor) override { clicked = anchor; }

    std::vector<lm::PageMark> GetBookmarks() override { return marks; }
    // Besides storing the mark, it notes which verse had been clicked by then. A test can so check
    // the order of the calls: VerseClicked() has to come before this one. Ids are derived from the
    // word, so word 17 gets 117.
    bool CreateBookmark(int word) override
    {
        calledAfter = clicked;
        marks.push_back({.id = 100 + word, .position = word});
        return true;
    }
    // The page supplies the words and their text, the view the colour. A highlight has start and
    // end where a bookmark has a position; words 4 to 6 become the mark 204.
    bool CreateHighlight(const lm::WordsToMark& words) override
    {
        marks.push_back(
            {.id = 200 + words.first, .start = words.first, .end = words.last, .colour = 0x80FFFF, .text = words.text});
        return true;
    }
    // Removes whatever marks have this id, and answers false where there was none. Marks set up
    // without an id share the default one, so tests that delete give ids of their own.
    bool DeleteBookmark(std::int32_t id) override
    {
        return std::erase_if(marks, [id](const lm::PageMark& mark) { return mark.id == id; }) > 0;
    }

    std::vector<lm::PageNote> GetNotes() override { return notes; }
    // Only writes the call down and leaves notes as they are. A test has to look for the new text
    // in the page, not here.
    bool UpdateNote(std::int32_t id, const QString& html) override
    {
        told.append(QString("note %1: %2").arg(id).arg(html));
        return true;
    }
    bool CommentsEnabled() override { return true; }
    bool IsInplaceEditorEnabled() override { return true; }

    // Where the next page is to open. It has to be set before the page is shown.
    std::string anchor;
    // A word's number and its distance from the top of the window in pixels: "297,20" means that
    // word 297 stands 20 pixels down. A page that hasn't scrolled tells "0,0". It is empty until a
    // page has told a place.
    std::string place;
    std::string clicked;
    std::string calledAfter; ///< the last bookmark
    std::vector<lm::PageMark> marks;
    std::vector<lm::PageNote> notes;
    // Changes of verse, menus, turned pages and edited notes in the order in which they came.
    // Tests compare the whole list, so an unwanted extra call makes them fail too.
    QStringList told;
};

} // namespace

// Qt Test runs the private slots as tests, and init() before each of them and before each row of a
// table. A slot whose name ends in _data fills the table for the slot with the same name without
// that ending.
class PageScriptTest : public QObject
{
    Q_OBJECT

private slots:
    void init();
    void wordsAreCountedWithoutNumbers();
    void formsOfGreekWordsStayHidden();
    void highlightsCoverTheirWords_data();
    void highlightsCoverTheirWords();
    void selectionStaysWhenHighlightsChange();
    void highlightOfTheSelectionIsKept();
    void wordsAreChosenByKeys();
    void twoClicksChooseAWordWithoutItsNumbers();
    void selectionEndsWithItsVerse();
    void selectedVersesAreThoseOfTheWords();
    void thePageStandsWhileTheMouseMarksWordsInIt();
    void selectionEndsInItsColumn();
    void itemsKeepTheirNumbersAsPlainText();
    void booksSideBySideAreHeardWithTheirNames();
    void aLongTextIsHeardFromWhereItWasOpened();
    void aHitIsHeardWithItsVerseAndWords();
    void hitsOfALongArticleComeOneAfterAnother();
    void aReadingIsHeardVerseByVerse();
    void eachGospelIsHeardWithItsName();
    void selectionMayBeginBehindAWord();
    void selectionEndsInItsLine_data();
    void selectionEndsInItsLine();
    void whatASearchFoundIsInSight();
    void whatASearchFoundStandsOutOnDarkPages();
    void theWordsOfJesusArePrintedInTheirColour();
    void articlesKeepTheirFirstLine();
    void theFirstLineStays_data();
    void theFirstLineStays();
    void bookmarksStandBesideTheirLine();
    void aVerseHasItsOwnBookmark_data();
    void aVerseHasItsOwnBookmark();
    void deletingABookmarkLeavesTheOthers();
    void markerStandsAtTheReadersVerse();
    void theMenuOfATitleIsForItsFirstVerse();
    void aBookmarkIsForTheVerseThatWasClicked();
    void aBookmarkIsForTheLineThatWasClicked();
    void keysSelectInTheVerseThatWasClicked();
    void theMenuKeyLeavesTheReaderAtHisVerse();
    void wheelMovesTheMarkerAndTurnsThePage();
    void theCurrentVerseIsOneInSight();
    void upLeadsBackAsDownLedOn();
    void whoListensStaysAtHisVerse();
    void otherPagesAreHeardVerseByVerse();
    void anotherWindowSizeKeepsTheVersesInSight();
    void aWindowThatFindsItsSizeShowsTheSectionAskedFor_data();
    void aWindowThatFindsItsSizeShowsTheSectionAskedFor();
    void otherLettersKeepTheReadersPlace();
    void aNarrowerWindowKeepsItsFirstLine();
    void aPlaceWithoutScrollingIsTold();
    void theLastColoursHold();
    void aPaneBelowTheTextLeavesTheCurrentVerse();
    void aLowWindowStaysAtItsVerse_data();
    void aLowWindowStaysAtItsVerse();
    void headingsLeaveRoomForTheFirstVerse();
    void linksAndWordsAreThoseWhereOneReads();
    void versesOfSeveralBooksLeadToTheirPlaces();
    void theSameLinesComeBack();
    void anotherTextHasItsOwnMarks();
    void anotherTextHasItsOwnHeadings();
    void paperShowsTheTextAlone();
    void notesStandBesideTheirVerse();
    void editedNoteIsKeptOnlyWhenAccepted();
    void scriptsOfOnePageHaveNamesOfTheirOwn();

private:
    /// Verses of eight words each, with a Strong's number behind the second.
    static QByteArray page(int verses);
    // The highlighted pieces in the order of the page, with a bar between them. One highlight
    // gives several pieces where it runs through several elements. A piece directly within another
    // highlight is left out, as its text is already part of the outer one.
    QString highlightedText()
    {
        return evaluate(*m_view, "[...document.querySelectorAll('.highlight')]"
                                 ".filter(e => e.parentElement.className !== 'highlight')"
                                 ".map(e => e.textContent).join('|')")
            .toString();
    }
    void drag(const QPoint& start, const QPoint& end);
    // Rounds to whole pixels, so positions that differ by a fraction compare as equal. An answer
    // that isn't a number comes out as 0, which is worth knowing where a test expects 0.
    int number(const QString& script) { return qRound(evaluate(*m_view, script).toDouble()); }
    /// By the script, and waits until the page has come to rest, and has told where.
    void scroll(const QString& script)
    {
        // The old place has to be emptied first, or the wait below could end at once with the
        // place from before the scrolling.
        evaluate(*m_view, "readingPlace = ''; " + script);
        // Both sides have to agree: the page has worked out a new place, and the view has received
        // that same one. The second comes later than the first.
        const auto isTold = [this] {
            const std::string place = evaluate(*m_view, "readingPlace").toString().toStdString();
            return !place.empty() && place == m_view->place;
        };
        QTRY_VERIFY(isTold());
    }

    // Pages by their address. It stays for the whole run while the view is made anew, so a test
    // that uses an address puts its own page there first. Being declared before the view, it is
    // destroyed after it.
    TestPages m_pages;
    std::unique_ptr<RecordingView> m_view;
};

// Verse 2 has the anchor T:4 and reads "In the LORD's house, 200 men sang well", which are words 9
// to 16. In general verse n is T:(n+2) and begins with word 8(n-1)+1, so T:40 is verse 38 and
// begins with word 297. In the script's list of anchors, which starts at 0, entry i is T:(i+3).
// Neither the verse number nor the H1 behind "the" counts as a word. Changing this text changes
// expected numbers throughout the tests.
QByteArray PageScriptTest::page(int verses)
{
    QByteArray text;
    for (int verse = 1; verse <= verses; ++verse)
        text += "<p><a name='SyncTree' id='T:" + QByteArray::number(verse + 2) + "'><sup>" + QByteArray::number(verse) +
                "</sup></a>In the<sup><a href='x'>H1</a></sup> <b>LORD's</b> house, " + QByteArray::number(verse) +
                "00 men sang well</p>";
    return LoadBookPageHeadBible()->bytes() + text + LoadBookPageTail()->bytes();
}

void PageScriptTest::init()
{
    // A new view for each test, so no marks, place or calls are left from the one before.
    m_view = std::make_unique<RecordingView>();
    // Tests count on this size: several compare positions with a height of 500, and line breaks
    // depend on the width.
    m_view->resize(700, 500);
    m_view->show();
}

void PageScriptTest::wordsAreCountedWithoutNumbers()
{
    // Both bookmarks are on the page while its words are counted, so their signs must not count as
    // words or move the numbers.
    m_view->marks = {{.id = 1, .position = 1}, {.id = 2, .position = 9}};
    QVERIFY(showPage(*m_view, page(3)));
    // Words are numbered from 1, and the list has one entry more than there are words. Three
    // verses of eight words give 24.
    QCOMPARE(evaluate(*m_view, "getPageWords().length - 1").toInt(), 24);
    // Between words 2 and 3 stands the Strong's number; it takes up no number of its own.
    QCOMPARE(evaluate(*m_view, "GetTextByWordNumbers(3, 5)").toString(), "LORD's house, 100");
    QCOMPARE(evaluate(*m_view, "GetTextByWordNumbers(9, 9)").toString(), "In");
    // A range that goes beyond the last word, here 24, gives nothing at all rather than the part
    // that exists.
    QCOMPARE(evaluate(*m_view, "GetTextByWordNumbers(24, 25)").toString(), "");
}

void PageScriptTest::formsOfGreekWordsStayHidden()
{
    // Behind each Greek word stand its lemma and its form in hidden elements. They must not be
    // counted, so word 2 is "word" and word 3 the first of the second paragraph.
    const QByteArray text = "<p><span>λόγος</span><span id=\"lemma\" style=\"display: none\">x</span>"
                            "<span id=\"morphology\" style=\"display: none\">N-NM-S</span><span>, word</span></p>"
                            "<p><span>ἀλλ</span><span>’</span><span id=\"lemma\" style=\"display: none\">ἀλλά</span>"
                            "<span id=\"morphology\" style=\"display: none\">CH</span></p>";
    QVERIFY(showPage(*m_view, LoadBookPageHeadBible()->bytes() + text + LoadBookPageTail()->bytes()));
    QCOMPARE(evaluate(*m_view, "GetTextByWordNumbers(1, 2)").toString(), "λόγος, word");
    // A highlighted word is still known, and so is one among others.
    const auto form =
        evaluate(*m_view, "HighlightRangeByWordNumbers(1, 1, 255); HighlightRangeByWordNumbers(1, 2, 255);"
                          "const box = getWordRange(1).getBoundingClientRect();"
                          "GetMorphoInfo(box.x + 4, box.y + 8)");
    // The word, its form and its lemma, in this order. The word had been highlighted twice by
    // then, once alone and once with its neighbour, and is still found with the hidden elements
    // behind it.
    QCOMPARE(form.toString(), "λόγος,N-NM-S,x");
    const auto elided = evaluate(*m_view, "const place = getWordRange(3).getBoundingClientRect();"
                                          "GetMorphoInfo(place.x + 4, place.y + 8)");
    QCOMPARE(elided.toString(), "ἀλλ,CH,ἀλλά");
    // Two pixels to the right of the word's range the answer is still this word. The apostrophe is
    // in an element of its own, between the word and what is known about it.
    QCOMPARE(evaluate(*m_view, "GetMorphoInfo(place.right + 2, place.y + 8)").toString(), "ἀλλ,CH,ἀλλά");
    QCOMPARE(evaluate(*m_view, "GetWordUnderCursor(place.right + 2, place.y + 8)").toString(), "ἀλλ");
    // Drawing a highlight across the hidden lemma put no elements into it.
    QCOMPARE(evaluate(*m_view, "document.querySelector('#lemma').innerHTML").toString(), "x");
}

void PageScriptTest::highlightsCoverTheirWords_data()
{
    QTest::addColumn<Ranges>("ranges");
    QTest::addColumn<QString>("text");
    QTest::newRow("one word") << Ranges{{4, 4}} << "house";
    // A highlight is drawn for each stretch of text separately, as the words lie in different
    // elements: "the", the number H1, the space behind it, the bold "LORD's" and the beginning of
    // the rest. The number gets its colour although it isn't counted.
    QTest::newRow("across marks") << Ranges{{2, 4}} << "the|H1| |LORD's| house";
    // The pieces come out in the order of the page, whatever the order of the marks. Word 10 is
    // the "the" of the second verse.
    QTest::newRow("several, in any order") << Ranges{{4, 5}, {10, 10}, {7, 8}} << "house, 100|sang well|the";
    // The inner highlight divides the outer one into what comes before it and what comes after it,
    // with no text drawn twice.
    QTest::newRow("one in another") << Ranges{{4, 7}, {5, 6}} << "house, |100 men| sang";
    // Two verses have only 16 words, so this mark lies wholly outside and must be passed over
    // without harm to the page.
    QTest::newRow("words that the page lacks") << Ranges{{90, 95}} << "";
}

void PageScriptTest::highlightsCoverTheirWords()
{
    QFETCH(Ranges, ranges);
    for (const auto& [first, last] : ranges)
        m_view->marks.push_back({.start = first, .end = last, .colour = 0x80FFFF});
    QVERIFY(showPage(*m_view, page(2)));
    QTEST(highlightedText(), "text");
    // Drawn again they cover the same words, and without them the text is as it was.
    evaluate(*m_view, "ReloadBookmarks()");
    QTEST(highlightedText(), "text");
    // Drawing highlights cuts the text into smaller pieces. The count must still be two times
    // eight, or later marks would land on other words.
    QCOMPARE(evaluate(*m_view, "getPageWords().length - 1").toInt(), 16);
}

void PageScriptTest::selectionStaysWhenHighlightsChange()
{
    // The selected words 5 and 6 lie within this highlight. The marks set afterwards leave just
    // words 4 and 7 coloured, so the elements around the selection are taken away while it stands.
    m_view->marks = {{.start = 4, .end = 7, .colour = 0x80FFFF}};
    QVERIFY(showPage(*m_view, page(2)));
    const QString selected =
        evaluate(*m_view, "document.getSelection().addRange(getWordRange(5, 6)); GetSelectedText()").toString();
    m_view->marks = {{.start = 4, .end = 4, .colour = 0x80FFFF}, {.start = 7, .end = 7, .colour = 0x80FFFF}};
    // selectedText is emptied so that the answer has to come from the selection in the page, not
    // from a text remembered before the change.
    QCOMPARE(evaluate(*m_view, "ReloadBookmarks(); selectedText = null; GetSelectedText()").toString(), selected);
}

void PageScriptTest::highlightOfTheSelectionIsKept()
{
    QVERIFY(showPage(*m_view, page(2)));
    // With nothing selected, Shift and the right arrow begin with the first word of the verse
    // where the reader is.
    const QString arrow = "document.dispatchEvent(new KeyboardEvent('keydown', {key: 'ArrowRight', shiftKey: true}));";
    QCOMPARE(evaluate(*m_view, arrow + "GetSelectedText()").toString(), "In");
    const QString escape = "document.dispatchEvent(new KeyboardEvent('keydown', {key: 'Escape'}));";
    QCOMPARE(evaluate(*m_view, escape + "selectedText = null; GetSelectedText()").toString(), "");
    // The old ranges have to go first, as addRange() doesn't replace a range that is already
    // there.
    evaluate(*m_view, "document.getSelection().removeAllRanges();"
                      "document.getSelection().addRange(getWordRange(4, 6)); HighlightSelection()");
    // The highlight makes a round trip: the page asks the view to store it, and draws what the
    // view then has.
    QTRY_COMPARE(m_view->marks.size(), 1u);
    QCOMPARE(m_view->marks[0].start, 4);
    QCOMPARE(m_view->marks[0].end, 6);
    QCOMPARE(m_view->marks[0].text, "house, 100 men");
    QCOMPARE(highlightedText(), "house, 100 men");
}

void PageScriptTest::wordsAreChosenByKeys()
{
    QVERIFY(showPage(*m_view, page(2)));
    // Such made-up events reach the scripts, but the engine doesn't act on them by itself. What
    // changes in the selection is thus the work of the scripts. The key and one modifier are
    // filled in, and the text selected afterwards is returned.
    const auto press = [&](const char* key, const char* with) {
        const QString event = "document.dispatchEvent(new KeyboardEvent('keydown', {key: '%1', %2: true}));"
                              "selectedText = null; GetSelectedText()";
        return evaluate(*m_view, event.arg(key, with)).toString();
    };
    // The words are taken from the page itself: "In", "the" and "LORD's". None contains a space,
    // so joining and splitting gives them back one by one.
    const QStringList words =
        evaluate(*m_view, "[1, 2, 3].map(i => getWordRange(i).toString()).join(' ')").toString().split(' ');
    QCOMPARE(press("ArrowRight", "ctrlKey"), words[0]);
    QCOMPARE(press("ArrowRight", "ctrlKey"), words[1]);
    QCOMPARE(press("ArrowRight", "ctrlKey"), words[2]);
    QCOMPARE(press("ArrowLeft", "ctrlKey"), words[1]);
    // Shift alone is left to the engine once something is selected. As the engine ignores this
    // made-up event, the selection has to be the same as before.
    QCOMPARE(press("ArrowRight", "shiftKey"), words[1]); // the engine goes on from there
    // The text given for the modifier becomes "shiftKey: true, ctrlKey: true" when it is filled
    // in, which sets both.
    const auto pressWithBoth = [&](const char* key) { return press(key, "shiftKey: true, ctrlKey"); };
    QCOMPARE(pressWithBoth("ArrowRight"), words[1] + ' ' + words[2]); // and not the Strong's number between them
    // The selection grows and shrinks from the word where it began. From "the" it went right to
    // "the LORD's"; one step left takes "LORD's" away, the next adds "In", and a step right takes
    // that away again.
    QCOMPARE(pressWithBoth("ArrowLeft"), words[1]);
    QCOMPARE(pressWithBoth("ArrowLeft"), words[0] + ' ' + words[1]);
    QCOMPARE(pressWithBoth("ArrowRight"), words[1]);
    evaluate(*m_view, "document.getSelection().removeAllRanges()");
    // A real key this time, sent to the widget within the view that takes its input, so that the
    // engine acts on it.
    QTest::keyClick(m_view->focusProxy(), Qt::Key_End, Qt::ShiftModifier);
    // Only the beginning is compared, as the end of the line depends on the letters and the width.
    QTRY_VERIFY(evaluate(*m_view, "GetSelectedText()").toString().startsWith("In the LORD's house, 100"));
    // Up to the end of the last verse, he stays there.
    QVERIFY(showPage(*m_view, page(80)));
    // T:82 is the last of the 80 verses.
    scroll("GoToAnchor('T:82')");
    const int top = number("window.scrollY");
    for (int line = 0; line < 6; ++line)
        QTest::keyClick(m_view->focusProxy(), Qt::Key_Down, Qt::ShiftModifier);
    // Six steps down are more than the last verse has lines. The selection has to stop with its
    // last word and not go on into what stands below.
    QTRY_VERIFY(evaluate(*m_view, "GetSelectedText()").toString().endsWith("sang well"));
    // Selecting must not make the page jump back up.
    QVERIFY(number("window.scrollY") >= top);
    // The second word is selected, so Ctrl and the right arrow have to go on from there to the
    // third, although beginReading() was called in between.
    evaluate(*m_view, "document.getSelection().removeAllRanges(); document.getSelection().addRange(getWordRange(2))");
    evaluate(*m_view, "beginReading('')"); // as reading plans do
    QCOMPARE(press("ArrowRight", "ctrlKey"), words[2]);
    // A letter would take the place of a word that nobody has chosen to write over.
    evaluate(*m_view, "document.getSelection().removeAllRanges(); beginReading('', true)");
    // With true as the second argument the page is one to write in. Nothing is selected there, and
    // the key leaves it so.
    QCOMPARE(press("ArrowRight", "ctrlKey"), "");
}

void PageScriptTest::twoClicksChooseAWordWithoutItsNumbers()
{
    QVERIFY(showPage(*m_view, page(2)));
    // Selects what a double click may have caught, then sends the event after which the script
    // corrects it. The first two raised elements of the text are the verse number and the Strong's
    // number, and the node behind the verse's anchor is "In the". The braces keep the constants
    // local, since the script runs several times in one page and couldn't declare them twice.
    const QString choose = "{ const [verse, strongs] = document.querySelectorAll('#BookView sup');"
                           "const text = verse.parentNode.nextSibling;"
                           "document.getSelection().setBaseAndExtent(%1);"
                           "document.dispatchEvent(new MouseEvent('dblclick')); }"
                           "document.getSelection().toString()";
    const auto chosen = [&](const char* range) { return evaluate(*m_view, choose.arg(range)).toString(); };
    // From the verse number to behind the second letter: the number is cut off in front.
    QCOMPARE(chosen("verse.firstChild, 0, text, 2"), "In");
    // From the third letter on and into H1: the number is cut off behind.
    QCOMPARE(chosen("text, 3, strongs.firstChild.firstChild, 2"), "the");
    // Where only the number is chosen there is no word to keep, and it stays selected.
    QCOMPARE(chosen("verse.firstChild, 0, verse.firstChild, 1"), "1");
}

void PageScriptTest::selectionEndsWithItsVerse()
{
    QVERIFY(showPage(*m_view, page(80)));
    // Word 4 is "house," of the first verse and word 12 the same word of the second, so the
    // selection crosses from T:3 into T:4.
    evaluate(*m_view, "document.getSelection().addRange(getWordRange(4, 12))"); // in the first and the second verse
    const char* const selected = "house, 100 men sang well In the LORD's house";
    // Going to T:3, where the selection begins, keeps it. Going to T:4 drops it, although four of
    // its words stand there: the verse it begins in decides.
    for (const auto& [verse, text] : {std::pair("T:3", selected), std::pair("T:4", "")}) {
        evaluate(*m_view, QString("GoToAnchor('%1')").arg(verse));
        QTRY_COMPARE(evaluate(*m_view, "GetSelectedText()").toString(), text);
    }
}

void PageScriptTest::selectedVersesAreThoseOfTheWords()
{
    const QByteArray heading = "<p><a name='SyncTree' id='T:%1'></a>Selah</p>";
    // A heading with an anchor of its own, T:9, now stands before each verse. The anchors are thus
    // the heading, T:3, the heading again and T:4, numbered 0 to 3.
    QVERIFY(showPage(*m_view, page(2).replace("<p>", QByteArray(heading).replace("%1", "9") + "<p>")));
    // Selects from one place to another, each given as a node and an offset, and returns the first
    // and the last section with a comma between them.
    const auto sections = [this](const QString& start, const QString& end) {
        return evaluate(*m_view, "{ const range = document.createRange(); range.setStart(" + start +
                                     "); range.setEnd(" + end +
                                     "); getSelection().removeAllRanges(); getSelection().addRange(range); }"
                                     "getSelectedSections().join()")
            .toString();
    };
    const QString heading1 = "bookView.querySelectorAll('p')[0], 1", verse1 = "anchors[1], 1";
    // From the first heading to just before the second: the words belong to T:3, and the heading
    // they begin with doesn't count.
    QCOMPARE(sections(heading1, "anchors[2], 0"), "T:3,T:3");
    QCOMPARE(sections(verse1, "anchors[3], 1"), "T:3,T:3"); // drawn too far, over a heading to the next number
    // Just the number of the verse is selected, which has to be enough to name it.
    QCOMPARE(sections("anchors[3], 0", "anchors[3], 1"), "T:4,T:4");
    // With nothing but the heading selected, its own section comes first and the second part stays
    // empty.
    QCOMPARE(sections(heading1, "anchors[1], 0"), "T:9,");
}

// Presses at the start, moves to the middle and to the end, and lets go there. The moves go out as
// events of their own because they have to say that the left button is held down; without it they
// would select nothing. The pauses let the page handle each move before the next one.
void PageScriptTest::drag(const QPoint& start, const QPoint& end)
{
    QWidget* const page = m_view->focusProxy();
    QTest::mousePress(page, Qt::LeftButton, {}, start);
    for (const QPoint point : {(start + end) / 2, end}) {
        QMouseEvent move(QEvent::MouseMove, point, page->mapToGlobal(point), Qt::NoButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(page, &move);
        QTest::qWait(50);
    }
    QTest::mouseRelease(page, Qt::LeftButton, {}, end);
}

/// The engine would scroll near its edge already, and mark other words.
void PageScriptTest::thePageStandsWhileTheMouseMarksWordsInIt()
{
    QVERIFY(showPage(*m_view, page(80)));
    evaluate(*m_view, "scrollTo(0, 500)");
    // Scrolling is told to the script later. Only when it has noted the new position can it hold
    // the page there.
    QTRY_VERIFY(evaluate(*m_view, "markedPageAt").toInt() == 500);
    const int height = m_view->focusProxy()->height();
    // Six pixels from the upper and from the lower edge, where a drag would otherwise set the page
    // in motion.
    for (const int line : {6, height - 6}) {
        drag({100, line}, {300, line});
        QTest::qWait(50);
        QCOMPARE(evaluate(*m_view, "scrollY").toInt(), 500);
    }
}

void PageScriptTest::itemsKeepTheirNumbersAsPlainText()
{
    // The second item holds only a line break and the third only a picture. Both have to keep
    // their numbers, or the fourth would be copied as the second.
    const QByteArray text = "<div class='bookView'><ol><li>one</li><li><br></li><li><img></li><li>four</li></ol></div>";
    QVERIFY(showPage(*m_view, lm::framePage(text, lm::Frame::Plain, true, true)->bytes()));
    // Line breaks and runs of spaces become single spaces, so that only the words and the numbers
    // are compared.
    const QString copied = "range = document.createRange(), range.selectNodeContents(getTextElement()),"
                           "getLines(getContents(range)).replace(/\\s+/g, ' ').trim()";
    QCOMPARE(evaluate(*m_view, copied).toString(), "1. one 2. 3. 4. four");
}

void PageScriptTest::selectionEndsInItsColumn()
{
    const QByteArray row = "<tr><td width='50%'>And <b>God</b> said</td><td width='50%'>Y <b>dijo</b> Dios</td></tr>";
    const QByteArray names = "<tr><td><h4>KJV</h4></td><td><h4>RV</h4></td></tr>";
    const QByteArray text = "<table class='parallel bookView'>" + names + row.repeated(3) + "</table>";
    // A word to begin at, how far to the left or right the mouse goes, what should be selected,
    // and the column beside it, counted from 0. The first drag goes from "dijo" to the right edge,
    // the second from "said" back to the left edge; neither may take words of the other column.
    for (const auto& [word, end, selected, other] :
         {std::tuple("dijo", 695, "dijo Dios", 0), std::tuple("said", 2, "And God ", 1)}) {
        QVERIFY(showPage(*m_view, lm::framePage(text, lm::Frame::Plain, true, true)->bytes()));
        evaluate(*m_view, QString("find('%1'); find('%1')").arg(word)); // in the second row
        // Eight pixels below the upper edge of the found word is within its line, and the left
        // edge is where the word begins.
        const QString place = "getSelection().getRangeAt(0).getBoundingClientRect().";
        const QPoint start(number(place + "left"), number(place + "top + 8"));
        // Whatever was selected beside it
        evaluate(*m_view, QString("cells = document.querySelectorAll('td:nth-child(%1)');"
                                  "getSelection().setBaseAndExtent(cells[1].firstChild, 0, cells[3].firstChild, 1)")
                              .arg(other + 1));
        // The script has to have marked the cells that don't belong to the old selection first.
        // The drag then has to undo this for its own column.
        QTRY_VERIFY(evaluate(*m_view, "document.querySelector('.unselected') !== null").toBool());
        drag(start, {end, start.y()});
        QTRY_COMPARE(evaluate(*m_view, "getSelection().toString()").toString(), selected);
    }
    // From the gap above the second row, where the words of the first one end
    const QString fromGap = "cells = document.querySelectorAll('td');"
                            "getSelection().setBaseAndExtent(cells[%1].lastChild, 5, cells[%2].lastChild, 5);"
                            "getRangeText(getSelectionRange())";
    // The first two cells hold the names, so 2 and 4 are the left cells of the first and the
    // second row. The last piece of text in a cell has five characters, " said" or " Dios", so
    // offset 5 is its end and nothing of the first row is selected.
    QCOMPARE(evaluate(*m_view, fromGap.arg(2).arg(4)).toString(), "And God said");
    QCOMPARE(evaluate(*m_view, fromGap.arg(3).arg(5)).toString(), "Y dijo Dios");
    // From the left column into the right one: now both count, each with its name, but still only
    // the second row.
    QCOMPARE(evaluate(*m_view, fromGap.arg(2).arg(5)).toString(), "KJV: And God said RV: Y dijo Dios");
    // To the gap below it, where those of the third one begin
    const QString toGap = "getSelection().setBaseAndExtent(cells[%1].firstChild, 0, cells[%2].firstChild, 0);"
                          "getRangeText(getSelectionRange())";
    // The list of cells is still the one that the script above has left. Offset 0 in the third row
    // selects none of its words, so only the second row is given.
    QCOMPARE(evaluate(*m_view, toGap.arg(4).arg(6)).toString(), "And God said");
    QCOMPARE(evaluate(*m_view, toGap.arg(5).arg(7)).toString(), "Y dijo Dios");
}

void PageScriptTest::booksSideBySideAreHeardWithTheirNames()
{
    const QByteArray names = "<tr><td><h4>KJV</h4></td><td><h4>RV</h4></td></tr>";
    // The second row has no text on the left. There the name of the right column is said without
    // the other one.
    const QByteArray rows = "<tr><td>And God said</td><td>Y dijo Dios</td></tr><tr><td></td><td>Sea la luz</td></tr>";
    const QByteArray text = "<table class='parallel bookView'>" + names + rows + "</table>";
    QVERIFY(showPage(*m_view, lm::framePage(text, lm::Frame::Plain, true, true)->bytes()));
    // Only the end is compared, since the title of the page comes before it.
    QVERIFY(
        evaluate(*m_view, "getPlaceText()").toString().endsWith(": KJV: And God said RV: Y dijo Dios RV: Sea la luz"));
}

void PageScriptTest::aLongTextIsHeardFromWhereItWasOpened()
{
    // Only the second paragraph has an anchor; the others have to be reached in other ways.
    const QByteArray text = "<p>Peace</p><p><a name='3'><sup>3</sup></a>Joy</p><p>Love</p>";
    QVERIFY(showPage(*m_view, lm::framePage(text, lm::Frame::Plain, true, true)->bytes()));
    QVERIFY(evaluate(*m_view, "getPlaceText()").toString().endsWith(": Peace Joy Love"));
    QVERIFY(evaluate(*m_view, "scrollToAnchor('3'); getPlaceText()").toString().endsWith(": Joy Love"));
    // Without an anchor the third paragraph is found by its number.
    QVERIFY(
        evaluate(*m_view, "goOnAt(null, '', 3); getPlaceText()").toString().endsWith(": Love")); // found in an own text
    // Who has gone on reads on from there.
    QCOMPARE(evaluate(*m_view, "stepInReading('Home'); getTextToReadOn()").toString(), "Peace Joy Love");
    // From the last paragraph only that one is left to read.
    QCOMPARE(evaluate(*m_view, "stepInReading('End'); getTextToReadOn()").toString(), "Love");
    // So does who has let a voice read on and stopped it, but not where a key has led elsewhere meanwhile.
    const QString readToJoy =
        "stepInReading('Home'); getTextToReadOn(); %1; followVoice('Peace '.length); getTextToReadOn()";
    QCOMPARE(evaluate(*m_view, readToJoy.arg("")).toString(), "Joy Love");
    // The key has led to "Love", and how far the voice had come no longer matters.
    QCOMPARE(evaluate(*m_view, readToJoy.arg("stepInReading('End')")).toString(), "Love");
}

void PageScriptTest::aHitIsHeardWithItsVerseAndWords()
{
    // The background colour is what marks a word as found by a search. Here only verse 4 has one.
    const QByteArray text =
        "<p><a name='3'><sup>3</sup></a>Joy</p><p><a name='4'><sup>4</sup></a>Peace and "
        "<font style='background-color: #0A246A'>Love</font></p><p><a name='5'><sup>5</sup></a>Joy</p>";
    QVERIFY(showPage(*m_view, lm::framePage(text, lm::Frame::Plain, true, true)->bytes()));
    // What was found is said in small letters, before the verse, and takes the place of the verse
    // number.
    QVERIFY(
        evaluate(*m_view, "scrollToAnchor('4'); getPlaceText()").toString().endsWith(", found love: Peace and Love"));
    // A verse without a hit is introduced by its number as usual.
    QVERIFY(evaluate(*m_view, "scrollToAnchor('3'); getPlaceText()").toString().endsWith(": 3: Joy"));
}

void PageScriptTest::hitsOfALongArticleComeOneAfterAnother()
{
    // The tall block behind each hit puts about 3000 pixels between one hit and the next. Dividing
    // the scroll position by 3000 therefore tells at which hit the window stands.
    const QByteArray hit =
        "<p><font style='background-color: #0A246A'>Love</font></p><div style='height: 3000px'></div>";
    const QByteArray text = "<a name='3'></a>" + hit + hit + "<p><a name='4'></a>Peace</p>" + hit;
    QVERIFY(showPage(*m_view, lm::framePage(text, lm::Frame::Plain, true, true)->bytes()));
    // Goes one hit forward or back within the section from anchor 3 to anchor 4. The answer has
    // two parts: the number of the hit, or 0 if there is none in that direction, and the hit at
    // which the window stands, counted from 0.
    const auto go = [this](int by) {
        const QString step = QString("[goToNextMark(%1, '3', '4'), Math.round(window.scrollY / 3000)].join()").arg(by);
        return evaluate(*m_view, step).toString();
    };
    // The window is at the first hit to begin with, so the next is number 2, one block further
    // down.
    QCOMPARE(go(1), "2,1");
    QCOMPARE(go(1), "0,1"); // the next one belongs to another section
    // The failed step before has left the window at the second hit, so one back is the first.
    QCOMPARE(go(-1), "1,0");
    // Before the first hit there is nothing, and the page stays at the top.
    QCOMPARE(go(-1), "0,0");
}

void PageScriptTest::eachGospelIsHeardWithItsName()
{
    const auto verse = [](const QByteArray& number, const QByteArray& words) {
        return "<p><a name='" + number + "' data-verse='" + number + "'><sup>" + number + "</sup></a>" + words + "</p>";
    };
    const QByteArray text = "<table class='gospels parallel bookView'><tr><td><h4>Matthew 5</h4></td><td><h4>Mark 1"
                            "</h4></td></tr><tr><td>" +
                            verse("1", "Joy") + verse("2", "Love") + "</td><td>" + verse("3", "Peace") +
                            verse("4", "Hope") + "</td></tr></table>";
    QVERIFY(showPage(*m_view, lm::framePage(text, lm::Frame::Plain, true, true)->bytes()));
    // The name in the head of the column is said with the verse, so that one hears which Gospel it
    // is from.
    QVERIFY(evaluate(*m_view, "scrollToVerse('3'); getPlaceText()").toString().endsWith(": Mark 1, 3: Peace"));
    // Each step goes on from the one before. The name is said with verse 3, where the second
    // column begins, and not again with verse 4.
    QCOMPARE(evaluate(*m_view, "scrollToVerse('1'); [1, 1, 1].map(() => stepInReading('ArrowDown')).join()"),
             "2: Love,Mark 1, 3: Peace,4: Hope");

    // Where nobody was led to a place, he chooses the first word.
    evaluate(*m_view, "destination = undefined; describePage('Gospels', 'en')");
    // Real keys, as the page has to choose the word by itself: it is the first one behind the
    // number of the first verse.
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Right, Qt::ControlModifier);
    QTRY_COMPARE(evaluate(*m_view, "GetSelectedText()"), "Joy");
}

void PageScriptTest::aReadingIsHeardVerseByVerse()
{
    // Both psalms have a verse with the name 1. A step that looked for the next verse by its name
    // would go back to the first psalm, so the steps have to follow the order of the page.
    const QByteArray text = "<h2>Psalm 1</h2><p><a name='1'><sup>1</sup></a>Peace</p><p><a name='2'><sup>2</sup></a>Joy"
                            "</p><h2>Psalm 2</h2><p><a name='1'><sup>1</sup></a>Love</p>";
    QVERIFY(showPage(*m_view, lm::framePage(text, lm::Frame::Plain, true, true)->bytes()));
    // Eight steps: the heading, verses 1 and 2, back to 1, again 2, the second heading and its
    // verse. The last step finds nothing more and gives an empty text, hence the comma at the end.
    QCOMPARE(evaluate(*m_view,
                      "[1, 1, 1, -1, 1, 1, 1, 1].map(step => stepInReading(step > 0 ? 'ArrowDown' : 'ArrowUp')).join()")
                 .toString(),
             "Psalm 1,1: Peace,2: Joy,1: Peace,2: Joy,Psalm 2,1: Love,");
    QVERIFY(showPage(*m_view, lm::framePage("<div class='bookView'><h1>Psalm 1-2</h1>" + text + "</div>",
                                            lm::Frame::Plain, true, true)
                                  ->bytes()));
    // The heading of the whole, that of the first psalm and its first verse are read together.
    QVERIFY(evaluate(*m_view, "getPlaceText()").toString().endsWith(": Psalm 1-2 Psalm 1 Peace"));
    QVERIFY(evaluate(*m_view, "['ArrowDown', 'ArrowDown', 'ArrowDown'].map(stepInReading); getPlaceText()")
                .toString()
                .contains(": Joy"));
    const QByteArray written = "<h2>Sermon</h2><div>Peace</div><ul><li>Joy</li></ul><div>Love</div>"; // by a reader
    QVERIFY(showPage(*m_view, lm::framePage(written, lm::Frame::Plain, true, true)->bytes()));
    // Headings, plain blocks and items of a list are each a step of their own, and an item is
    // announced as a bullet. From the end, one step up leads back to the item.
    QCOMPARE(
        evaluate(*m_view, "['Home', 'ArrowDown', 'ArrowDown', 'End', 'ArrowUp'].map(stepInReading).join()").toString(),
        "Sermon,Peace,bullet Joy,Love,bullet Joy");
}

void PageScriptTest::selectionMayBeginBehindAWord()
{
    QVERIFY(showPage(*m_view, page(5)));
    const QString place = "document.querySelector('a[href]').getBoundingClientRect().";
    // Just within the left edge of the first Strong's number, right behind the word "the". Drawing
    // to the left from there has to take that word and leave the number out.
    const QPoint start(number(place + "left") + 2, number(place + "top + 5"));
    drag(start, start - QPoint(60, 0));
    QTRY_VERIFY(evaluate(*m_view, "getSelection().toString()").toString().endsWith("the"));
    // Or behind a link, such as the number of a word
    const QPoint behind(number(place + "right") - 2, number(place + "top + 5"));
    evaluate(*m_view, "getSelection().removeAllRanges()");
    drag(behind, behind + QPoint(140, 0));
    QTRY_VERIFY(evaluate(*m_view, "getSelection().toString()").toString().startsWith(" LORD's house"));
}

void PageScriptTest::selectionEndsInItsLine_data()
{
    QTest::addColumn<QString>("from");
    QTest::addColumn<QString>("to");
    QTest::addColumn<QString>("selected");

    // Word 14 is "men", the sixth word of the second verse.
    const QString word = "getWordRange(14)";
    // Drawn to the left beyond the text, the selection takes in the line from its beginning up to
    // "men", and nothing of the lines above it.
    QTest::newRow("into the side bar") << word << "sideBar"
                                       << "In the LORD's house, 200";
    QTest::newRow("beyond the text") << word << "document.body"
                                     << "men";
    // A drag that begins in the side bar selects no words.
    QTest::newRow("from the side bar") << "sideBar" << word << "";
}

void PageScriptTest::selectionEndsInItsLine()
{
    QFETCH(QString, from);
    QFETCH(QString, to);
    QFETCH(QString, selected);
    QVERIFY(showPage(*m_view, page(5)));
    // In the line of the second verse
    const auto place = [this](const QString& part) {
        // A range of words ends with a bracket and gives its own height. The side bar and the body
        // are much taller than a line, so for these the height comes from word 9, the first of the
        // second verse.
        const QString line = part.endsWith(')') ? part : "getWordRange(9)";
        const QString side = part == "document.body" ? "right - 20" : "left + 3";
        return QPoint(number(part + ".getBoundingClientRect()." + side),
                      number("(r => r.top + r.height / 2)(" + line + ".getBoundingClientRect())"));
    };
    drag(place(from), place(to));
    QTRY_COMPARE(evaluate(*m_view, "GetSelectedText()").toString().trimmed(), selected);
}

void PageScriptTest::whatASearchFoundIsInSight()
{
    const QByteArray found = "<span style=\"color:white; background-color:#0A246A\">found</span>";
    // The only anchor is at the very beginning and the hit is behind 200 paragraphs. The page has
    // to scroll to the hit by itself after loading.
    const QByteArray text = "<a name='T:1'></a>" + QByteArray("<p>text</p>").repeated(200) + found;
    QVERIFY(showPage(*m_view, lm::framePage(text, lm::Frame::Plain, true, true)->bytes()));
    QTRY_VERIFY(
        evaluate(*m_view, "(y => y > 0 && y < innerHeight)(document.querySelector('span').getBoundingClientRect().top)")
            .toBool());
}

void PageScriptTest::whatASearchFoundStandsOutOnDarkPages()
{
    const QByteArray text = "<p>was <font style='background-color: #0A246A; color: #FFFFFF;'>found</font></p>";
    QVERIFY(showPage(*m_view, lm::framePage(text, lm::Frame::Plain, true, true)->bytes()));
    // Puts the page into its dark colours the way a style sheet would, by its custom properties,
    // and then has the script adjust the colours that the text brought along.
    const QString dark =
        "for (const [name, value] of Object.entries({'is-dark': 'true', link: '#93abb9', paper: '#232629'}))"
        "document.documentElement.style.setProperty('--' + name, value);"
        "AdjustDocumentColors(); getComputedStyle(document.querySelector('font')).backgroundColor";
    // This is the link colour #93abb9 written in decimal numbers, in place of the dark blue that
    // came with the text.
    QCOMPARE(evaluate(*m_view, dark).toString(), "rgb(147, 171, 185)");
}

/// Whatever a dark page makes of it.
void PageScriptTest::theWordsOfJesusArePrintedInTheirColour()
{
    const QByteArray text = "<p>He saith, <span style='font-size:12pt; color:rgb(255,0,0)'>Come <b>and see</b></span>";
    QVERIFY(showPage(*m_view, lm::framePage(text, lm::Frame::Plain, true, true)->bytes()));
    // The colour is read from the bold words within, which have none of their own and inherit it.
    const QString pale = "document.documentElement.style.setProperty('--jesus', '#D9A09A'); AdjustDocumentColors();"
                         "getComputedStyle(document.querySelector('b')).color";
    // The same as #D9A09A.
    QCOMPARE(evaluate(*m_view, pale).toString(), "rgb(217, 160, 154)");
    const QString changed = "[...ownColours.cssRules].flatMap(rule => [...rule.cssRules]).length";
    // The style sheet for colours that the script adjusted holds no rule: these words get their
    // colour from the property alone.
    QCOMPARE(evaluate(*m_view, changed).toInt(), 0);
}

void PageScriptTest::articlesKeepTheirFirstLine()
{
    // Thirty times five words make 150 words a paragraph. Word 3001 is therefore the first word of
    // the twenty-first of the 40 paragraphs.
    const QByteArray text =
        QByteArray("<p>" + QByteArray("some words of an article ").repeated(30) + "</p>").repeated(40);
    QVERIFY(showPage(*m_view, lm::framePage(text, lm::Frame::Plain, true, true)->bytes()));
    scroll("window.scrollTo(0, getTop(getWordRange(3001)) - 20)");
    // First narrower, which moves the lines far down, and then back to the first width. Both times
    // the word has to be 20 pixels below the top again, give or take two.
    for (const int width : {400, 700}) {
        m_view->resize(width, 500);
        QTRY_COMPARE(number("window.innerWidth"), width);
        QTRY_VERIFY(qAbs(number("getWordRange(3001).getBoundingClientRect().top") - 20) <= 2);
    }
}

void PageScriptTest::theFirstLineStays_data()
{
    QTest::addColumn<QByteArray>("head");
    QTest::newRow("Bible") << LoadBookPageHeadBible()->bytes();
    QTest::newRow("dictionary") << LoadBookPageHeadNonBible()->bytes();
    // An empty head stands for an article, which is put into its own frame instead.
    QTest::newRow("article") << QByteArray();
}

/// Whatever sizes the window and the letters have, one after the other.
void PageScriptTest::theFirstLineStays()
{
    QFETCH(const QByteArray, head);
    QByteArray text;
    for (int verse = 1; verse <= 60; ++verse)
        text += "<p><a name='" + QByteArray::number(verse) + "'><sup>" + QByteArray::number(verse) + "</sup></a>" +
                QByteArray("<i>some</i> <i>words</i> <i>of</i> <i>length</i> ").repeated(9) + "</p>";
    const QByteArray article = lm::framePage(text, lm::Frame::Plain, true, true)->bytes();
    QVERIFY(showPage(*m_view, head.isEmpty() ? article : head + text + LoadBookPageTail()->bytes()));
    // Each word is an element of its own, so its position can be asked for. The first word in the
    // window may lie up to two pixels above its edge, as positions aren't whole pixels. The names
    // are declared without const, because later scripts in the same page use them again.
    evaluate(*m_view, "words = [...document.querySelectorAll('i')]; topOf = word => word.getBoundingClientRect().top;"
                      "findFirst = () => words.find(word => topOf(word) > -2)");
    // A fixed seed, so each run meets the same sizes and a failure can be repeated.
    QRandomGenerator random(5);
    for (int place = 0; place < 3; ++place) {
        // The way back to the top comes first, so that each round begins from the same place, then
        // down by 200 to 1699 pixels.
        scroll(QString("scrollTo(0, 0); scrollTo(0, %1)").arg(200 + random.bounded(1500)));
        evaluate(*m_view, "first = findFirst()");
        for (int change = 0; change < 3; ++change) {
            const QSize size(560 + random.bounded(400), 300 + random.bounded(400));
            m_view->resize(size);
            evaluate(*m_view,
                     QString("document.documentElement.style.setProperty('--letters', %1)").arg(1 + random.bounded(2)));
            QTRY_COMPARE(number("innerWidth"), size.width());
            // Compares lines, not words. With other line breaks the line may begin with an earlier
            // word, but the remembered one has to stand in it, so the tops of both have to be
            // equal.
            QTRY_VERIFY2(evaluate(*m_view, "Math.abs(topOf(first) - topOf(findFirst())) < 2").toBool(),
                         qPrintable(QString("place %1, change %2").arg(place).arg(change)));
        }
    }
}

void PageScriptTest::bookmarksStandBesideTheirLine()
{
    QVERIFY(showPage(*m_view, page(5)));
    // Word 17 is the first of the third verse, whose anchor is T:5.
    const int line = number("getWordRange(17).getBoundingClientRect().top");
    evaluate(*m_view, QString("sideBar.dispatchEvent(new MouseEvent('click', {clientY: %1}))").arg(line + 5));
    QTRY_COMPARE(m_view->marks.size(), 1u);
    QCOMPARE(m_view->marks[0].position, 17);
    // The page told which verse was clicked before it asked for the bookmark.
    QCOMPARE(m_view->calledAfter, "T:5");
    QVERIFY(qAbs(number("document.querySelector('.bookmark').getBoundingClientRect().top") - line) <= 1);
}

void PageScriptTest::aVerseHasItsOwnBookmark_data()
{
    QTest::addColumn<QByteArray>("html");
    // With the paragraphs joined, a verse may begin in the middle of a line. A bookmark that only
    // went by the line could then belong to the verse before.
    QTest::newRow("within a line") << page(3).replace("</p><p>", " ");
    QTest::newRow("below letters that reach into its line")
        << page(3).replace("<p>", "<p style='margin: 0; line-height: 1'>");
}

void PageScriptTest::aVerseHasItsOwnBookmark()
{
    QFETCH(QByteArray, html);
    QVERIFY(showPage(*m_view, html));
    evaluate(*m_view, "GoToAnchor('T:4'); sidebarclicked()");
    QTRY_COMPARE(m_view->marks.size(), 1u);
    // The first word of T:4, not the first of the line in which the verse begins.
    QCOMPARE(m_view->marks[0].position, 9);
    // The bookmark is announced with its own verse and not with the next one, which is asked for
    // below.
    QVERIFY(evaluate(*m_view, "getPlaceText()").toString().startsWith(", with a bookmark: In the"));
    QVERIFY(evaluate(*m_view, "GoToAnchor('T:5'); getPlaceText()").toString().startsWith(": In the"));
    // A click beside another verse leaves him at his, about which he may be writing.
    evaluate(*m_view, "AddBookmarkSideBar(anchors[0].getBoundingClientRect().top + 5)");
    QTRY_COMPARE(m_view->marks.size(), 2u);
    // For this bookmark the clicked verse was T:3, beside which the click was made.
    QCOMPARE(m_view->calledAfter, "T:3");
    QVERIFY(m_view->told.isEmpty());
    // Once the bookmark is made, the page names the reader's own verse T:5 as the clicked one
    // again, so what follows refers to that.
    QTRY_COMPARE(m_view->clicked, "T:5");
    // Words 5 to 12 are the end of T:3 and the beginning of T:4. T:5 begins with word 17 and has
    // no part in it, so nothing is announced there.
    m_view->marks = {{.id = 1, .start = 5, .end = 12}};
    for (const auto& [verse, sign] :
         {std::pair("T:3", ", with a highlight: "), {"T:4", ", with a highlight: "}, {"T:5", ": "}})
        QVERIFY(evaluate(*m_view, QString("ReloadBookmarks(); GoToAnchor('%1'); getPlaceText()").arg(verse))
                    .toString()
                    .startsWith(sign));
}

void PageScriptTest::deletingABookmarkLeavesTheOthers()
{
    m_view->marks = {{.id = 7, .position = 1}, {.id = 8, .position = 9}, {.id = 9, .position = 17}};
    QVERIFY(showPage(*m_view, page(3)));
    // The number passed to the page is the mark's place in the list, not its id. After reloading,
    // the next mark has moved up to 0, so the marks 7 and 8 go one after the other.
    for (int i = 0; i < 2; ++i)
        evaluate(*m_view, "external.RemoveBookmark(0); ReloadBookmarks()");
    QCOMPARE(m_view->marks.size(), 1u);
    QCOMPARE(m_view->marks[0].id, 9);
    QCOMPARE(number("document.querySelectorAll('.bookmark').length"), 1);
}

void PageScriptTest::markerStandsAtTheReadersVerse()
{
    m_view->anchor = "T:5";
    QVERIFY(showPage(*m_view, page(4)));
    // How far the marker stands from a verse, with the verse filled in.
    const QString distance =
        "marker.getBoundingClientRect().top - document.getElementById('%1').getBoundingClientRect().top";
    QTRY_VERIFY(qAbs(number(distance.arg("T:5"))) < 10);
    // The verse is chosen by its id as an attribute, since the colon in T:6 would have another
    // meaning behind a # in a selector.
    evaluate(*m_view, "document.querySelector('[id=\"T:6\"] sup').dispatchEvent(new MouseEvent('click', {bubbles: true,"
                      "clientX: document.getElementById('T:6').getBoundingClientRect().left + 2,"
                      "clientY: document.getElementById('T:6').getBoundingClientRect().top + 8}))");
    QTRY_COMPARE(m_view->told, QStringList("T:6 chosen"));
    QVERIFY(qAbs(number(distance.arg("T:6"))) < 10);

    // Its menu is that of its verse.
    evaluate(*m_view, "marker.dispatchEvent(new MouseEvent('contextmenu', {bubbles: true, cancelable: true,"
                      "clientX: marker.getBoundingClientRect().left + 5,"
                      "clientY: marker.getBoundingClientRect().top + 5}))");
    QTRY_COMPARE(m_view->told, QStringList({"T:6 chosen", "menu T:6"}));

    // So is the menu that a key opens, wherever the engine puts it.
    evaluate(*m_view, "document.body.dispatchEvent(new PointerEvent('contextmenu', {bubbles: true, cancelable: true,"
                      "button: -1, clientX: document.getElementById('T:5').getBoundingClientRect().left + 2,"
                      "clientY: document.getElementById('T:5').getBoundingClientRect().top + 8}))");
    QTRY_COMPARE(m_view->told, QStringList({"T:6 chosen", "menu T:6", "menu T:6"}));

    // In the text of another verse it is about that one, and leaves the reader at his own.
    evaluate(*m_view, "document.body.dispatchEvent(new MouseEvent('contextmenu', {bubbles: true, cancelable: true,"
                      "clientX: document.getElementById('T:5').getBoundingClientRect().left + 60,"
                      "clientY: document.getElementById('T:5').getBoundingClientRect().top + 8}))");
    QTRY_COMPARE(m_view->told.size(), 4);
    QCOMPARE(m_view->told.back(), "menu T:5");

    // Unless words are chosen: then it is about these.
    evaluate(*m_view, "const word = document.querySelector('b').firstChild;"
                      "document.getSelection().setBaseAndExtent(word, 0, word, 4);"
                      "document.body.dispatchEvent(new PointerEvent('contextmenu', {bubbles: true, cancelable: true,"
                      "button: -1, clientX: 2, clientY: word.parentElement.getBoundingClientRect().bottom + 1}))");
    // The first bold word of the page is that of T:3, while the reader is at T:6. What the view
    // knows of the place comes from the selection, not from where the menu opened.
    QTRY_COMPARE(m_view->GetHitInfo().m_word, "LORD's");
    QTRY_COMPARE(m_view->told.size(), 5);
    QCOMPARE(m_view->told.back(), "menu T:3");

    // Who lets go of them over the next number doesn't want to go there.
    evaluate(*m_view, "document.querySelector('[id=\"T:4\"] sup').dispatchEvent(new MouseEvent('click', {bubbles: true,"
                      "clientX: document.getElementById('T:4').getBoundingClientRect().left + 2,"
                      "clientY: document.getElementById('T:4').getBoundingClientRect().top + 8}))");
    // The click on the number of T:4 found words selected, so the reader's verse is still T:6.
    QCOMPARE(evaluate(*m_view, "getAnchorName(last)").toString(), "T:6");
}

void PageScriptTest::theMenuOfATitleIsForItsFirstVerse()
{
    m_view->anchor = "T:5";
    QVERIFY(showPage(*m_view, page(4)));
    // The heading is put in only when the page has settled at T:5, as the menu must not depend on
    // the reader's verse.
    QTRY_COMPARE(evaluate(*m_view, "getAnchorName(last)"), "T:5");
    evaluate(*m_view,
             "anchors[0].closest('p').before(Object.assign(document.createElement('h2'), { textContent: 'A' }))");
    evaluate(*m_view, "{ const { left, top } = document.querySelector('h2').getBoundingClientRect();"
                      "document.querySelector('h2').dispatchEvent(new MouseEvent('contextmenu',"
                      "{ bubbles: true, cancelable: true, clientX: left + 200, clientY: top + 5 })); }");
    // The heading has no anchor of its own, nor is there one before it, so the menu is for the
    // first verse below it.
    QTRY_COMPARE(m_view->told, QStringList("menu T:3"));
}

void PageScriptTest::aBookmarkIsForTheVerseThatWasClicked()
{
    QVERIFY(showPage(*m_view, page(4)));
    // The reader is at T:3 and the bookmark is asked for T:5, whose first word is 17.
    evaluate(*m_view, "GoToAnchor('T:3'); bookmarkClickedVerse('T:5')");
    QCOMPARE(m_view->marks.size(), 1u);
    QCOMPARE(m_view->marks[0].position, 17);
    QCOMPARE(m_view->calledAfter, "T:5");
    QVERIFY(m_view->told.isEmpty()); // he stays at his own
}

void PageScriptTest::aBookmarkIsForTheLineThatWasClicked()
{
    // With another class the page doesn't count as a Bible, and a bookmark is for a line rather
    // than for a verse.
    QVERIFY(showPage(*m_view, page(4).replace("class=\"bible\"", "class=\"book\"")));
    // The right button goes down over word 20, in the third verse. The event is sent to the first
    // paragraph, so the script has to go by the position of the mouse and not by the element.
    evaluate(*m_view, "GoToAnchor('T:3'); { const word = getWordRange(20).getBoundingClientRect();"
                      "document.querySelector('p').dispatchEvent(new MouseEvent('mousedown', {bubbles: true, button: 2,"
                      "clientX: word.left + 3, clientY: word.top + 8})) } sidebarclicked()");
    QCOMPARE(m_view->marks.size(), 1u);
    // The line begins with word 17; the bookmark goes there and not to the word under the mouse.
    QCOMPARE(m_view->marks[0].position, 17);
}

void PageScriptTest::keysSelectInTheVerseThatWasClicked()
{
    QVERIFY(showPage(*m_view, page(4)));
    const auto selected = [this] {
        // Without a selection getSelectedWords() gives nothing, and the question mark turns that
        // into an empty answer instead of an error.
        return evaluate(*m_view, "document.dispatchEvent(new KeyboardEvent('keydown', {key: 'ArrowRight', shiftKey: "
                                 "true})); getSelectedWords()?.join()")
            .toString();
    };
    evaluate(*m_view, "GoToAnchor('T:3'); { const word = getWordRange(20).getBoundingClientRect();"
                      "document.body.dispatchEvent(new MouseEvent('click', {bubbles: true, clientX: word.left + 3,"
                      "clientY: word.top + 8})) }");
    QTRY_COMPARE(m_view->clicked, "T:5");
    // The click was on word 20, the fourth of T:5, but the selection begins with the first word of
    // that verse.
    QCOMPARE(selected(), "17,17");
    // Going to another verse has to win over the earlier click.
    evaluate(*m_view, "document.getSelection().removeAllRanges(); GoToAnchor('T:4')");
    QCOMPARE(selected(), "9,9");
}

void PageScriptTest::theMenuKeyLeavesTheReaderAtHisVerse()
{
    QVERIFY(showPage(*m_view, page(80)));
    // The focus is set without scrolling, so any movement measured below comes from the key alone.
    evaluate(*m_view, "GoToAnchor('T:9'); document.body.focus({preventScroll: true})"); // as a click does
    const int top = number("window.scrollY");
    // The page has to be scrolled at all, or the comparison at the end would prove nothing.
    QVERIFY(top > 0);
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Menu);
    QTRY_VERIFY(m_view->told.contains("menu T:9"));
    QCOMPARE(number("window.scrollY"), top);
}

void PageScriptTest::wheelMovesTheMarkerAndTurnsThePage()
{
    QVERIFY(showPage(*m_view, page(2)));
    // The function gets a plain object with just the two things it needs, so no real wheel event
    // is required.
    const auto turn = [this](int delta) {
        evaluate(*m_view, QString("ScrollNextAnchor({wheelDelta: %1, preventDefault() {}})").arg(delta));
    };
    evaluate(*m_view, "LoadTime = Date.now(); ScrollNextAnchor({wheelDelta: -120, preventDefault() {}})");
    QVERIFY2(m_view->told.isEmpty(), "the wheel that turned the page is still turning");
    // A loading time long past ends the pause in which the wheel is ignored.
    evaluate(*m_view, "LoadTime = 0");
    // Fine wheels send small pieces. Four times 30 make one full step of 120, which moves the
    // marker by one verse only.
    for (int piece = 0; piece < 4; ++piece)
        turn(-30);
    QTRY_COMPARE(m_view->told, QStringList("T:4"));
    // At the end of the text a further step turns the page instead of moving the marker.
    evaluate(*m_view, "window.scrollTo(0, document.body.scrollHeight)");
    turn(-120);
    QTRY_COMPARE(m_view->told.last(), "next page");
    evaluate(*m_view, "window.scrollTo(0, 0)");
    turn(120);
    turn(120);
    // From T:4 the first step up leads to T:3, and only the second one, with no verse left above,
    // turns the page back.
    QTRY_COMPARE(m_view->told, QStringList({"T:4", "next page", "T:3", "previous page"}));
}

void PageScriptTest::theCurrentVerseIsOneInSight()
{
    QVERIFY(showPage(*m_view, page(80)));
    const QString top = "document.getElementById('%1').getBoundingClientRect().top";
    for (const int distance : {1500, 300}) { // down, and up again
        // The list is emptied before each scrolling, so one entry means that the page told its new
        // verse once, not for every verse on the way.
        m_view->told.clear();
        evaluate(*m_view, QString("window.scrollTo(0, %1)").arg(distance));
        QTRY_COMPARE(m_view->told.size(), 1);
        const int place = number(top.arg(m_view->told.first()));
        QVERIFY(place >= 0 && place < 500);
    }
    // Also for whoever asks at once, as for a note.
    const QString asked = "window.scrollTo(0, getTop(anchors[40])); reportHit(); getAnchorName(last)";
    // All of this runs in one script, before the page hears that it was scrolled. reportHit() has
    // to work out the verse by itself. Entry 40 of the anchors is T:43.
    QCOMPARE(evaluate(*m_view, asked).toString(), "T:43");
}

void PageScriptTest::upLeadsBackAsDownLedOn()
{
    QVERIFY(showPage(*m_view, page(80)));
    // The scripts see this key, but the engine doesn't scroll for it. The test scrolls by itself
    // and so decides how late the movement comes.
    const QString up = "document.dispatchEvent(new KeyboardEvent('keydown', {key: 'ArrowUp'}));";
    // The difference is negative, so this scrolls up by the height of two verses.
    const QString twoVerses = "window.scrollBy(0, getTop(anchors[30]) - getTop(anchors[32]));";
    scroll("GoToAnchor('T:40')");
    evaluate(*m_view, up + twoVerses);
    // From T:40 two verses up: the marker follows the page although T:40 may still be in the
    // window, because a key asked for it.
    QTRY_COMPARE(m_view->told, QStringList("T:38"));
    evaluate(*m_view, up);
    QTest::qWait(200); // the page may take its time
    evaluate(*m_view, twoVerses);
    QTRY_COMPARE(m_view->told, QStringList({"T:38", "T:36"}));
    evaluate(*m_view, twoVerses); // not by a key: the verse can still be seen
    QTest::qWait(300);
    // T:36 is still current.
    QCOMPARE(m_view->told.size(), 2);
}

void PageScriptTest::whoListensStaysAtHisVerse()
{
    QVERIFY(showPage(*m_view, page(80)));
    evaluate(*m_view, "describePage('KJV', 'en')");
    // He chooses words where he is, also when he has chosen some before.
    for (const QString verse : {"T:13", "T:14"}) {
        evaluate(*m_view, QString("GoToAnchor('%1')").arg(verse));
        QTest::keyClick(m_view->focusProxy(), Qt::Key_Right, Qt::ControlModifier);
        // Both times the chosen word is in the verse the reader was led to, so the selection from
        // the first round doesn't hold him back.
        QTRY_COMPARE(evaluate(*m_view, "GetFirstSelectionAnchor()"), verse);
    }
    // With a page down, what was cut off below comes to the top, and with one up, what was on top is still seen.
    evaluate(*m_view, "GoToAnchor('T:40')");
    // How many verses a page down goes on: as many as still begin within one window height below
    // the current verse.
    const int down = number("countVersesOfPage(1)");
    const QString isOnPage = "getTop(anchors[last + %1]) - getTop(anchors[last]) < innerHeight";
    QVERIFY(evaluate(*m_view, isOnPage.arg(down)).toBool());
    QVERIFY(!evaluate(*m_view, isOnPage.arg(down + 1)).toBool());
    // All verses near here are equally high, so the way up has the same length.
    QCOMPARE(number("countVersesOfPage(-1)"), down);

    // From wherever he came to, the Tab key leads to the next link, and on from there.
    const QString atLink = "anchors.findLastIndex(e => e.compareDocumentPosition(document.activeElement) & 4)";
    evaluate(*m_view, "window.scrollTo(0, getTop(anchors[40]))");
    QTRY_COMPARE(m_view->told, QStringList("T:43"));
    // Each verse has one link, its Strong's number, so each press leads on by one verse, from
    // entry 40 to entry 59.
    for (int verse = 40; verse < 60; ++verse) {
        QTest::keyClick(m_view->focusProxy(), Qt::Key_Tab);
        QTRY_COMPARE(number(atLink), verse);
        // Waits only at every eighth verse, which keeps the test short and still gives the page
        // time to scroll.
        QTest::qWait(verse % 8 ? 0 : 150); // the page has scrolled
    }

    // He is at the verse of that link, in sight or not, also where it begins further up than the window.
    evaluate(*m_view, "anchors[20].parentElement.append('Peace to you. '.repeat(1000), "
                      "anchors[0].nextElementSibling.cloneNode(true));"
                      "GoToAnchor('T:22')");
    // T:23 has become much taller than the window and has got a second link at its end. That is
    // why it comes twice, the second time with its beginning far out of sight.
    for (const QString verse : {"T:22", "T:23", "T:23", "T:24"}) {
        QTest::keyClick(m_view->focusProxy(), Qt::Key_Tab);
        QTest::qWait(200); // as above
        QCOMPARE(evaluate(*m_view, "getAnchorName(last)"), verse);
    }
    QCOMPARE(m_view->told.last(), "T:24");
}

void PageScriptTest::otherPagesAreHeardVerseByVerse()
{
    const auto show = [this](const QByteArray& text) {
        return showPage(*m_view, lm::framePage(text, lm::Frame::Plain, true, true)->bytes());
    };
    QVERIFY(show("<p><a name='3'><sup>3</sup></a>Joy</p><p><a name='4'><sup>4</sup></a>Peace</p>"));
    // The key and the question run in one script. What is given as the second argument is done
    // before the key.
    const auto hear = [this](const QString& key, const QString& before = {}) {
        const QString press = "document.body.dispatchEvent(new KeyboardEvent('keydown', {key: '%1', bubbles: true}));";
        return evaluate(*m_view, before + press.arg(key) + "getHeardSelection()").toString();
    };
    QCOMPARE(hear("ArrowDown", "describePage('Found', 'en'); scrollToAnchor('3');"), "4: Peace");
    QVERIFY(show("<p>Outline</p><p><a name='3'></a>Joy</p><p>Peace</p>")); // too short to bring it to the top
    QCOMPARE(hear("ArrowDown", "describePage('Found', 'en'); scrollToAnchor('3');"), "Joy");
    QVERIFY(show("<p>Joy</p><p>Peace</p><p>Love</p>"));
    evaluate(*m_view, "describePage('Article', 'en')");
    for (const auto& [key, text] :
         {std::pair("End", "Love"), {"ArrowUp", "Peace"}, {"Home", "Joy"}, {"PageDown", "Love"}})
        QCOMPARE(hear(key), text);
    // In an own book, what one types goes on from there.
    QCOMPARE(hear("ArrowUp", "beginReading('', true);"), "Peace");
    // The text is typed where the caret is, so the result shows that the caret went along with
    // what was heard: to the end of "Peace".
    evaluate(*m_view, "document.body.contentEditable = true; document.execCommand('insertText', false, ' and')");
    QCOMPARE(evaluate(*m_view, "document.body.innerText").toString().simplified(), "Joy Peace and Love");
    QVERIFY(show("<p>Joy</p><p>Peace</p>"));
    evaluate(*m_view, "describePage('Mine', 'en'); beginReading('', true)");
    // The last of these keys finds no line above and has to leave the caret at the end of "Joy",
    // where the typing goes on.
    for (const char* const key : {"ArrowDown", "ArrowUp", "ArrowUp"}) // from the first line no way leads up
        hear(key);
    evaluate(*m_view, "document.body.contentEditable = true; document.execCommand('insertText', false, ' and')");
    QCOMPARE(evaluate(*m_view, "document.body.innerText").toString().simplified(), "Joy and Peace");
    QVERIFY(show("<h2>Joy</h2><p>Peace</p><h2>Love</h2><p>Hope</p>"));
    // With headings a page is a section: its heading and its text are heard together, and the
    // caret goes behind them.
    QCOMPARE(hear("PageUp", "describePage('Mine', 'en'); beginReading('', true);"), "Joy Peace");
    evaluate(*m_view, "document.body.contentEditable = true; document.execCommand('insertText', false, ' and')");
    QCOMPARE(evaluate(*m_view, "document.body.innerText").toString().simplified(), "Joy Peace and Love Hope");
    QVERIFY(show("<p>Joy</p><p>Peace</p>"));
    // With Home the caret goes to the very beginning, before the first word rather than behind it.
    QCOMPARE(hear("Home", "describePage('Mine', 'en'); beginReading('', true);"), "Joy");
    evaluate(*m_view, "document.body.contentEditable = true; document.execCommand('insertText', false, 'My ')");
    QCOMPARE(evaluate(*m_view, "document.body.innerText").toString().simplified(), "My Joy Peace");

    QVERIFY(show("<table class='parallel bookView'><tr><td><h4>KJV</h4></td></tr><tr><td>Joy</td></tr>"
                 "<tr id='wanted'><td>Peace</td></tr><tr><td>Love</td></tr></table>"));
    // With an empty anchor the page goes to the row that is marked as wanted.
    QVERIFY(evaluate(*m_view, "describePage('Bibles', 'en'); scrollToAnchor(''); getPlaceText()")
                .toString()
                .endsWith(": Peace"));
    for (const auto& [key, text] : {std::pair("End", "Love"), {"Home", "Joy"}})
        QCOMPARE(hear(key), text);
    // Beside these keys, which stay in the page, the arrows turn the pages of a table of Bibles.
    // The view does so, and the list must hold just these two calls.
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Down);
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Up);
    QTRY_COMPARE(m_view->told, QStringList({"next page", "previous page"}));
}

void PageScriptTest::linksAndWordsAreThoseWhereOneReads()
{
    const QByteArray text = "<p><a name='3'><sup>3</sup></a>Joy <a href='lm:3'>one</a></p>"
                            "<p><a name='4'><sup>4</sup></a>Peace <a href='lm:4'>two</a></p>"
                            "<p><a name='5'><sup>5</sup></a>Love <a href='lm:5'>three</a></p>"
                            "<p><a name='6'><sup>6</sup></a>Hope <a href='lm:6'>four</a></p>";
    QVERIFY(showPage(*m_view, lm::framePage(text, lm::Frame::Plain, true, true)->bytes()));
    evaluate(*m_view, "describePage('Topic', 'en')");
    const auto press = [this](Qt::Key key, Qt::KeyboardModifiers with = {}) {
        QTest::keyClick(m_view->focusProxy(), key, with);
        QTest::qWait(100); // the engine, and then the page, have gone there
    };
    const auto link = [this] { return evaluate(*m_view, "document.activeElement.textContent").toString(); };
    press(Qt::Key_Tab);
    QCOMPARE(link(), "one");
    press(Qt::Key_Tab);
    QCOMPARE(link(), "two");
    // The Tab key had led to the link in verse 4, so the reader is there and the next verse down
    // is 5.
    press(Qt::Key_Down);
    QCOMPARE(evaluate(*m_view, "getHeardSelection()"), "5: Love three");
    QVERIFY(
        !evaluate(*m_view, "document.activeElement.matches('a')").toBool()); // Enter would follow the one that he left
    // The link in verse 5 comes next, neither the first one of the page nor the one after "two" by
    // mere chance of the focus.
    press(Qt::Key_Tab);
    QCOMPARE(link(), "three");
    press(Qt::Key_Home, Qt::ControlModifier);
    press(Qt::Key_Tab);
    QCOMPARE(link(), "one");
    // From one verse that was found to the next.
    evaluate(*m_view, "scrollToAnchor('5')");
    press(Qt::Key_Right, Qt::ControlModifier);
    QTRY_COMPARE(evaluate(*m_view, "GetSelectedText()"), "Love");
    press(Qt::Key_Tab);
    QCOMPARE(link(), "three");
}

void PageScriptTest::versesOfSeveralBooksLeadToTheirPlaces()
{
    QByteArray rows;
    // Both columns have the same names for their verses and differ only in data-verse. What is
    // found by the name alone could be in the wrong column. A height of 400 lets a row be scrolled
    // out of sight.
    for (const QByteArray verse : {"1", "2", "3"})
        rows += "<tr style='height: 400px'><td><a name='" + verse + "' data-verse='lm:a" + verse + "'><sup>" + verse +
                "</sup></a>Joy</td><td><a name='" + verse + "' data-verse='lm:b" + verse + "'><sup>" + verse +
                "</sup></a>Peace</td></tr>";
    QVERIFY(showPage(
        *m_view,
        lm::framePage("<table class='parallel bookView'>" + rows + "</table>", lm::Frame::Plain, true, true)->bytes()));
    const auto ask = [this](const QString& before) {
        return evaluate(*m_view, before + "; getReadersVerse()").toString();
    };
    // The 0 does nothing: at the top, with nothing selected, the first verse of the left column is
    // meant.
    QCOMPARE(ask("0"), "lm:a1");
    // A constant declared here stays known to the later scripts in this page, which use words()
    // too.
    QCOMPARE(ask("const words = name => document.querySelector(`[data-verse='${name}']`).nextSibling;"
                 "document.getSelection().collapse(words('lm:b1'), 2)"),
             "lm:b1");
    // After copying, all is still selected.
    QCOMPARE(ask("document.getSelection().setBaseAndExtent(words('lm:a1'), 0, words('lm:b2'), 1);"
                 "const word = document.createRange(); word.selectNode(words('lm:b1'));"
                 "const { left: clientX, top: clientY } = word.getBoundingClientRect();"
                 "document.dispatchEvent(new MouseEvent('mousedown', { button: 2, clientX, clientY }))"),
             "lm:b1");
    // Forgets where the mouse was pressed last. Otherwise that place would go before the selection
    // below.
    evaluate(*m_view, "menuPlace = null");
    // Of several selected verses the first one counts.
    QCOMPARE(ask("document.getSelection().setBaseAndExtent(words('lm:a1'), 1, words('lm:a2'), 2)"), "lm:a1");
    // The caret is in the first row again, which the next step scrolls out of sight, so it must no
    // longer count.
    evaluate(*m_view, "document.getSelection().collapse(words('lm:b1'), 2)");
    QCOMPARE(ask("scrollTo(0, 500)"), "lm:a3"); // of the second, the number is out of sight
    // The spy has to be there before the click, as it only catches what comes after it was made.
    QSignalSpy followed(m_view.get(), &CLMHtmlView::linkClicked);
    evaluate(*m_view, "document.querySelector('[data-verse] sup').click()");
    QTRY_COMPARE(followed.size(), 1);
    QCOMPARE(followed[0][0].toString(), "lm:a1");
}

void PageScriptTest::theSameLinesComeBack()
{
    const QString top = "document.getElementById('T:40').getBoundingClientRect().top";
    QVERIFY(showPage(*m_view, page(80)));
    evaluate(*m_view, "GoToAnchor('T:40'); window.scrollBy(0, 70)");
    const int before = number(top);
    QTRY_VERIFY(!m_view->place.empty());
    // If the 70 pixels made another verse the current one, the page has told it, and that is where
    // the program would open it next time. Otherwise it is still T:40.
    m_view->anchor = m_view->told.value(0, "T:40").toStdString();
    QVERIFY(showPage(*m_view, page(80)));
    // The place the view has kept decides about the lines: the verse is again where it was, not at
    // the top as the anchor alone would have it.
    QVERIFY(qAbs(number(top) - before) <= 1);
}

void PageScriptTest::anotherTextHasItsOwnMarks()
{
    // The second text has 60 verses, the first 80, so numbers left over from the first would show.
    m_pages.pages["lm://book/default/1/2/x"] = page(60);
    m_view->marks = {{.id = 1, .position = 17}, {.start = 1, .end = 2}};
    QVERIFY(showPage(*m_view, page(80)));
    evaluate(*m_view, "window.scrollTo(0, 900)"); // which it would soon tell the program
    // These are for the second text: word 9 begins its second verse and word 473, 59 times 8 and
    // 1, its last.
    m_view->marks = {{.id = 2, .position = 9}, {.id = 3, .position = 473}, {.start = 4, .end = 5}};
    m_view->anchor = "T:40";
    // Emptied, so that a place found below can only have been told after this.
    m_view->place.clear();
    QVERIFY(goOn(*m_view, "lm://book/default/1/2/x#T:40"));
    m_view->told.clear(); // of the text before
    // Words 1 and 2, highlighted in the text before, are plain here.
    QCOMPARE(highlightedText(), "house, 100");
    QCOMPARE(number("document.querySelectorAll('.bookmark').length"), 2);
    QCOMPARE(number("getPageWords().length - 1"), 480);
    const int verse = number("document.getElementById('T:40').getBoundingClientRect().top");
    QVERIFY(verse >= 0 && verse < 60);
    QVERIFY(qAbs(number("marker.getBoundingClientRect().top") - verse) < 10);
    // Word 297 is the first of T:40. The page must not tell the place in the old text, from which
    // it had just been scrolled.
    QTRY_VERIFY(m_view->place.starts_with("297,"));
    QCOMPARE(m_view->told, QStringList());
    // The last verse finds room at the top of the window, as it does on a page that is loaded.
    evaluate(*m_view, "GoToAnchor('T:62')");
    QVERIFY(number("document.getElementById('T:62').getBoundingClientRect().top") < 60);
}

void PageScriptTest::anotherTextHasItsOwnHeadings()
{
    // The class of the block changes with the text, not just what it contains, since the looks of
    // the headings depend on it.
    m_pages.pages["lm://book/default/1/2/x"] =
        lm::makePage("<div id=BookView class='text contents'><h3>Topic</h3></div>")->bytes();
    QVERIFY(showPage(*m_view, lm::makePage("<div id=BookView class=text>Item</div>")->bytes()));
    QVERIFY(goOn(*m_view, "lm://book/default/1/2/x"));
    QCOMPARE(evaluate(*m_view, "document.querySelector('h3').parentElement.className"), "text contents");
}

void PageScriptTest::paperShowsTheTextAlone()
{
    m_view->resize(700, 1600); // there is room for the last verse at the top of the window
    QVERIFY(showPage(*m_view, page(60)));
    // Prints to a PDF and counts its pages. The line break in the pattern keeps "/Type /Pages",
    // the list of the pages, from being counted. Without an answer within 20 seconds the count is
    // 0.
    const auto print = [this] {
        const auto ask = [this](const auto& take) { m_view->page()->printToPdf(take); };
        return waitForAnswer<QByteArray>(ask, 20000).value_or(QByteArray()).count("/Type /Page\n");
    };
    evaluate(*m_view, "GoToAnchor('T:60')");
    const QString top = "document.getElementById('T:60').getBoundingClientRect().top";
    const int before = number(top);
    const auto sheets = print();
    QVERIFY(sheets > 0);
    // For printing the page is laid out anew; afterwards the reader has to be where he was.
    QTRY_COMPARE(number(top), before);
    evaluate(*m_view, "bookView.style.paddingBottom = 0");
    // The room below the last verse is needed only on the screen. Without it the number of sheets
    // has to be the same.
    QCOMPARE(print(), sheets);
}

void PageScriptTest::anotherWindowSizeKeepsTheVersesInSight()
{
    QVERIFY(showPage(*m_view, page(80)));
    const QString top = "getWordRange(297).getBoundingClientRect().top"; // the first of the verse
    evaluate(*m_view, "GoToAnchor('T:40')");
    // The page has to know its place before the size changes, as it returns to it afterwards.
    QTRY_VERIFY(evaluate(*m_view, "readingPlace !== ''").toBool());
    const int before = number(top);
    // At this width the verses above take many more lines, so the same scroll position would show
    // quite another verse.
    m_view->resize(260, 500);
    QTRY_COMPARE(number("window.innerWidth"), 260);
    QTRY_VERIFY(qAbs(number(top) - before) <= 2);
}

void PageScriptTest::aWindowThatFindsItsSizeShowsTheSectionAskedFor_data()
{
    QTest::addColumn<QString>("way");
    QTest::newRow("of a new page") << "readingPlace = ''";
    QTest::newRow("further on in it") << "GoToAnchor('T:60')";
}

/// A page may be led to its section before it hears that its lines are others.
void PageScriptTest::aWindowThatFindsItsSizeShowsTheSectionAskedFor()
{
    QFETCH(const QString, way);
    m_pages.pages["lm://book/default/1/2/x"] = page(80).replace("class=\"bible\"", "class=\"book\"");
    m_view->anchor = "T:40";
    QVERIFY(loadPage(*m_view, "lm://book/default/1/2/x#T:40"));
    QTRY_VERIFY(!m_view->place.empty());
    // Makes the page believe that its lines were laid out for another size. It then has to find
    // the section it was led to and not the place of the old lines.
    evaluate(*m_view, "shownSize = 'another'; " + way);
    m_view->resize(260, 500);
    QTRY_COMPARE(number("window.innerWidth"), 260);
    // Where the page was led further on, that later section counts and not the one it was opened
    // with.
    const QString section = way.contains("60") ? "T:60" : "T:40";
    const QString top = QString("document.getElementById('%1').getBoundingClientRect().top").arg(section);
    QTRY_VERIFY2(number(top) >= 0 && number(top) < 60, qPrintable(QString::number(number(top))));
}

void PageScriptTest::otherLettersKeepTheReadersPlace()
{
    m_view->anchor = "T:40";
    // The first word of T:40, 20 pixels below the top of the window.
    m_view->place = "297,20";
    QVERIFY(showPage(*m_view, page(80)));
    const QString top = "Math.round(getWordRange(297).getBoundingClientRect().top)";
    QTRY_COMPARE(number(top), 20);
    for (const char* const size : {"27px", "11px", "16px"}) {
        evaluate(*m_view, QString("bookView.style.fontSize = '%1'").arg(size));
        QTest::qWait(300); // the page tells where the reader is once scrolling has ended
        QVERIFY(qAbs(number(top) - 20) <= 1);
        // The place has to be exactly the same after each change, or small errors would add up and
        // move the reader away step by step.
        QCOMPARE(evaluate(*m_view, "readingPlace").toString(), "297,20");
    }
    QCOMPARE(m_view->told, QStringList());
}

void PageScriptTest::aNarrowerWindowKeepsItsFirstLine()
{
    QVERIFY(showPage(*m_view, page(80)));
    m_view->resize(601, 500);
    QTRY_COMPARE(number("window.innerWidth"), 601);
    // The verse begins in the last line but one.
    evaluate(*m_view, "last = 1; const padding = parseInt(getComputedStyle(bookView).paddingTop);"
                      "bookView.style.paddingTop = 450 - getMarkerTop() + padding + 'px'");
    // The padding has pushed the text down until the second verse, entry 1, begins at 450 of 500
    // pixels.
    QCOMPARE(number("getMarkerTop()"), 450);
    // Part of the verse lies below the window. That alone must not be a reason to scroll when the
    // width changes.
    QVERIFY(number("getVerseRange(last).getBoundingClientRect().bottom") > 500);
    m_view->resize(600, 500);
    QTRY_COMPARE(number("window.innerWidth"), 600);
    QTest::qWait(100);
    // One pixel less in width leaves the first line where it is, at the top of the page.
    QCOMPARE(number("window.scrollY"), 0);
    // Narrower still, the page has to go down to it, and comes back.
    m_view->resize(521, 500);
    QTRY_VERIFY(number("window.scrollY") > 0);
    QTest::qWait(200); // the page tells where the reader is once scrolling has ended
    m_view->resize(600, 500);
    QTRY_COMPARE(number("window.scrollY"), 0);
}

/// The program forgets it with each way to another verse, and asks for it at the next start.
void PageScriptTest::aPlaceWithoutScrollingIsTold()
{
    QVERIFY(showPage(*m_view, page(80)));
    // The marker moves to another verse that is already in sight, so no scrolling tells the place;
    // the page has to do it by itself.
    evaluate(*m_view, "moveMarker(4)");
    QTRY_COMPARE(m_view->place, "0,0");
    m_view->place.clear();
    evaluate(*m_view, "GoToAnchor('T:3', true)");
    // The place is the same as before, but since the view has lost it, it has to be told again.
    QTRY_COMPARE(m_view->place, "0,0");
}

/// Others may come before those before them are there.
void PageScriptTest::theLastColoursHold()
{
    QVERIFY(showPage(*m_view, page(1)));
    // Three changes in one go, before any of the sheets is loaded. In the end just the third may
    // be left.
    evaluate(*m_view, "takeNewStyles('1'); takeNewStyles('2'); takeNewStyles('3')");
    const QString sheets = "[...document.querySelectorAll('link[href*=lmstyle]')].map(sheet => sheet.href).join()";
    QTRY_COMPARE(evaluate(*m_view, sheets).toString(), "lm://internal/html_lmstyle.css?3");
}

void PageScriptTest::aPaneBelowTheTextLeavesTheCurrentVerse()
{
    QVERIFY(showPage(*m_view, page(80)));
    evaluate(*m_view, "GoToAnchor('T:12', true)");
    const QString top = "document.getElementById('T:12').getBoundingClientRect().top";
    // The verse has to be below what the lower window will show, or nothing would have to move.
    QVERIFY(number(top) > 150);
    m_view->resize(700, 150);
    QTRY_VERIFY(number(top) >= 0 && number(top) < 150);
    QTest::qWait(300); // the page tells where the reader is once scrolling has ended
    // The page scrolled to keep the verse in sight. That is no step of the reader's, so no change
    // of verse may be told.
    QVERIFY(m_view->told.isEmpty());
}

void PageScriptTest::aLowWindowStaysAtItsVerse_data()
{
    QTest::addColumn<int>("height");
    // The lowest of these may not even hold one whole line, so that no verse fits into the window
    // completely.
    for (const int height : {12, 18, 24, 50})
        QTest::addRow("%d", height) << height;
}

void PageScriptTest::aLowWindowStaysAtItsVerse()
{
    QFETCH(const int, height);
    // Verses go on in the same line.
    QVERIFY(showPage(*m_view, page(60).replace("</p><p>", " ")));
    m_view->resize(700, height);
    QTRY_COMPARE(number("innerHeight"), height);
    // Near the beginning, in the middle and the last one, T:62 being verse 60.
    for (const QString verse : {"T:9", "T:40", "T:62"}) {
        evaluate(*m_view, QString("GoToAnchor('%1')").arg(verse));
        QTest::qWait(200); // the page tells where the reader is once scrolling has ended
        // Narrower by 100 in each round, from 700 down to 400, so the lines break anew each time.
        m_view->resize(m_view->width() - 100, height);
        QTest::qWait(200);
        QCOMPARE(m_view->told, QStringList());
    }
}

void PageScriptTest::headingsLeaveRoomForTheFirstVerse()
{
    // Of 180 pixels the heading takes 150, which leaves little more than a line for the first
    // verse.
    m_view->resize(700, 180);
    const QByteArray heading = "<p style='height: 150px'>The Gospel</p><p><a name='SyncTree' id='T:3'>";
    // The order matters: the verses are joined first and the heading is put in afterwards. The
    // other way round, the heading would be joined with the first verse.
    QByteArray text = page(60).replace("</p><p>", " ").replace("<p><a name='SyncTree' id='T:3'>", heading);
    const auto isFirstVerseShown = [this] {
        const QString verse = "document.getElementById('T:3').getBoundingClientRect()";
        return evaluate(*m_view, verse + ".top >= 0 && " + verse + ".bottom <= innerHeight").toBool();
    };
    QVERIFY(showPage(*m_view, text));
    QTest::qWait(200); // the page tells where the reader is once scrolling has ended
    QVERIFY(isFirstVerseShown());
    evaluate(*m_view, "GoToAnchor('T:40')");
    QTest::qWait(200);
    evaluate(*m_view, "GoToAnchor('T:3', true)");
    QTest::qWait(200);
    // Coming back from far below has to show the same as opening the page: the whole verse number
    // within the window.
    QVERIFY(isFirstVerseShown());
    QCOMPARE(m_view->told, QStringList());
}

void PageScriptTest::notesStandBesideTheirVerse()
{
    const QString longNote = "long<br>" + QString("line<br>").repeated(12);
    // The page has the anchors T:3 to T:32, so the second note has no place on it.
    m_view->notes = {{.id = 1, .anchor = "T:3", .html = longNote},
                     {.id = 2, .anchor = "T:99", .html = "on another page"},
                     {.id = 3, .anchor = "T:4", .html = "pushed down"},
                     {.id = 4, .anchor = "T:20", .html = "beside"}};
    QVERIFY(showPage(*m_view, page(30)));
    QCOMPARE(number("document.querySelectorAll('.annotationContainer').length"), 3);
    // The notes keep their numbers from the list although the second isn't shown, so this is the
    // one for T:4. The long note above reaches past that verse, and this one begins exactly where
    // it ends.
    QCOMPARE(number("annotContainer2.getBoundingClientRect().top - annotContainer0.getBoundingClientRect().bottom"), 0);
    QCOMPARE(number("annotContainer3.getBoundingClientRect().top - "
                    "document.getElementById('T:20').getBoundingClientRect().top"),
             0);
}

void PageScriptTest::editedNoteIsKeptOnlyWhenAccepted()
{
    m_view->notes = {{.id = 5, .anchor = "T:3", .html = "old"}};
    QVERIFY(showPage(*m_view, page(3)));
    // The answer is passed as a text, not as a truth value. With 'false' the new text is dropped
    // and the view isn't told.
    evaluate(*m_view, "EditAnnotation(0); editorBody.innerHTML = 'first'; CloseEditor('false')");
    evaluate(*m_view, "EditAnnotation(0); editorBody.innerHTML = 'second'; CloseEditor('true')");
    // Only the second text is in the list, so closing the editor the first time told nothing.
    QTRY_COMPARE(m_view->told, QStringList("note 5: second"));
    QCOMPARE(evaluate(*m_view, "ann0.innerHTML").toString(), "second");
}

/// Of two functions with one name, the later script's would be called everywhere.
void PageScriptTest::scriptsOfOnePageHaveNamesOfTheirOwn()
{
    // Finds functions only where they begin at the start of a line. Those within other functions
    // are indented and can't collide.
    static const QRegularExpression declaration("^(?:async )?function (\\w+)", QRegularExpression::MultilineOption);
    QStringList names;
    for (const char* const script : {"lmpage.js", "lmscript.js", "lmedit.js"})
        for (const auto& found : declaration.globalMatch(QString::fromUtf8(LoadResourceByName(script)->bytes())))
            names += found.captured(1);
    // If the pattern or the scripts changed so that hardly any name was found, the comparison
    // below would succeed without having checked anything.
    QVERIFY(names.size() > 100);
    // Only neighbours are compared, so equal names have to stand next to each other.
    names.sort();
    const auto twice = std::ranges::adjacent_find(names);
    // The message names the function that is there twice. Where there is none, the iterator is at
    // the end and must not be read.
    QVERIFY2(twice == names.end(), qPrintable(twice == names.end() ? QString() : *twice));
}

// The class with Q_OBJECT is defined in this source file and not in a header, so the code
// generated for it has to be included after it.
WEB_TEST_MAIN(PageScriptTest)
#include "PageScriptTest.moc"
