/*
 * Puts words, pictures, files and tables before an editor page in the ways a reader can: by the
 * clipboard, by a drop or by an insert command. A case mostly fills a QMimeData, sends the Paste
 * key or a command, polls until the page has changed, and compares the HTML, the page's own
 * measurements or the count of signals. Nearly all of this goes through m_view and m_editing,
 * which open() sets up before each run; the opened text is one paragraph, "Peace", which an
 * immediate paste replaces. The page lives in a process of its own, so settle() or a QTRY macro
 * has to stand between an act and what is read from it. The clipboard outlives a case, so whoever
 * pastes fills it first.
 */
#include "EditingTester.h"

#include "core/Settings.h"
#include "kit/ProgressWnd.h"

#include <QBuffer>
#include <QClipboard>
#include <QImage>
#include <QImageReader>
#include <QMimeData>
#include <QPushButton>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <QSemaphore>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>
#include <QThreadPool>

#include <csignal>

/// What comes into a text from elsewhere.
class PastingTest : public EditingTester
{
    Q_OBJECT

private slots:
    // Qt Test calls this before each test function and again for each row of its data, so no row
    // sees the text that another one left behind.
    void init() { open(); }
    // A slot whose name ends in _data is no test. Qt Test calls it to fill a table and then runs
    // the slot of the same name once for each row, so both have to be renamed together.
    void whatIsPastedKeepsItsLooksOnly_data();
    void whatIsPastedKeepsItsLooksOnly();
    void framesKeepTheirRoom();
    void referencesBecomeLinksAsIfTheyWereTyped_data();
    void referencesBecomeLinksAsIfTheyWereTyped();
    void referencesAreWrittenInALongPassage();
    void allReferencesOfALongStudyBecomeLinks();
    void whatHasNoSizeTakesThatOfItsText();
    void referencesBehindALinkLeadWhereTheySay();
    void wordsBehindALinkAreNoPartOfIt();
    void thousandsOfLevelsArePastedAsSome();
    void aLongLineIsPastedAndUndone();
    void aLongPlainLineIsPastedAndUndone();
    void aLongTableKeepsItsCells();
    void writingGoesOnBehindLinesOfAPlainPage();
    void lineEndsInWordsAreBlanks();
    void manyLinesArePastedAndUndone_data();
    void manyLinesArePastedAndUndone();
    void whatLayOnTheClipboardIsPastedThoughThePageWasBusy_data();
    void whatLayOnTheClipboardIsPastedThoughThePageWasBusy();
    void whatABusyPageHasYetToCopyIsPasted();
    void aPictureFromTheWebIsPasted();
    void aCopiedPhotoComesAsItIs();
    void aScannedSheetComesAsAPageCanShowIt();
    void whoPastesNothingWritesOnAsHeChooses();
    void whatIsWrittenBehindPastedWordsHasItsOwnLooks_data();
    void whatIsWrittenBehindPastedWordsHasItsOwnLooks();
    void whatIsWrittenBehindALinePastedAtAHeadingIsNoHeading();
    void wordsStandInTheLineOfAQuotation();
    void wordsOfATextGoElsewhereInItInItsLetters();
    void aPastedBoxKeepsItsColours();
    void writingGoesOnBehindWhatWasPastedFirst();
    void linesMayBreakAtEachBlankThatIsTyped();
    void aLineIsPastedWithItsEnd_data();
    void aLineIsPastedWithItsEnd();
    void aListOfAWordProcessorBecomesAnother_data();
    void aListOfAWordProcessorBecomesAnother();
    void theLastLineMovesAsAnother();
    void aPassageHasItsLinesForItself();
    void cellsGoIntoCells_data();
    void cellsGoIntoCells();
    void rowsKeepTheirColumns_data();
    void rowsKeepTheirColumns();
    void pastedLinesAreOfTheirOwnKind_data();
    void pastedLinesAreOfTheirOwnKind();
    void linesOfANoteHaveNoGapsAmongThoseThatHaveNone();
    void picturesOfAWordProcessorArePasted();
    void copiedFilesOfPicturesArePasted();
    void filesOfPicturesAreDropped();
    void theReaderWritesOnWhilePicturesAreRead_data();
    void theReaderWritesOnWhilePicturesAreRead();
    void photosOfACameraFitIntoTheText();
    void aLargePictureStaysInTheTextThatIsLeftAtOnce();
    void aPictureThatCannotBeReadIsTold();
    void picturesThatStayBehindAreTold();
    void filesOfOtherProgramsAreTold();
    void aProgramThatHangsIsAskedOnce();
};

// A row holds a name, the HTML that is copied and the HTML that the text must have afterwards. The
// two are compared letter by letter, so the second one has to be written as the page writes it:
// align='center' comes back as align="center", and a table gets its tbody. Where "first" appears
// as an id, loose words went into the paragraph that was open already.
void PastingTest::whatIsPastedKeepsItsLooksOnly_data()
{
    QTest::addColumn<QString>("pasted");
    QTest::addColumn<QString>("kept");
    // QString copies the letters at once. So the calls below may pass qPrintable of a text that is
    // built on the spot, whose buffer lasts just until the call is over.
    const auto row = [](const char* name, const char* pasted, const char* kept) {
        QTest::newRow(name) << QString(pasted) << QString(kept);
    };
    row("looks", "<h2 align='center'><font face='Arial' color='#ff0000'>A</font></h2>",
        "<h2 align=\"center\"><font face=\"Arial\" color=\"#ff0000\">A</font></h2>");
    // The size that the div gives to both lines ends up at the paragraph alone. At the heading it
    // would take away what makes it larger than the rest.
    row("the size of a text with headings", "<div style='font-size: 14px'><h2>A</h2><p>B</p></div>",
        "<div><h2>A</h2><p style=\"font-size: 14px;\">B</p></div>");
    // Paragraphs within items dissolve, and the inner list becomes a neighbour of the items
    // instead of a part of item B.
    row("items whose words are paragraphs", "<ol><li><p>A</p></li><li><p>B</p><ul><li><p>C</p></li></ul></li></ol>",
        "<ol><li>A</li><li>B</li><ul><li>C</li></ul></ol>");
    // The line height goes and the lower margin stays. The upper margin of 0px is new: the source
    // names none, and the paragraph would otherwise take that of its surroundings.
    row("lines of Writer",
        "<meta name=generator content='LibreOffice 7.4'/><p style='line-height: 100%; margin-bottom: 0cm'>A</p>",
        "<p style=\"margin-bottom: 0cm; margin-top: 0px;\">A</p>");
    // The style sheet doesn't come along, so what its rules say has to be written into the
    // elements that they match: p.x gives its red to the paragraph itself.
    row("rules of a word processor",
        "<html><head><style>p.x { color: red }</style></head><body><p class=x style='margin: 0px'>A<o:p></o:p></p>",
        "<p style=\"color: red; margin: 0px;\">A</p>");
    // Both rules match the paragraph. Red counts, as a class outweighs the name of an element and
    // as its rule also stands last.
    row("rules of a table's program, of which the last one counts",
        "<html><head><style>p { color: blue } .x { color: red }</style></head><body><p class=x>A</p>",
        "<p style=\"color: red;\">A</p>");
    // The script goes with its content, the handler and the link's address go alone: the words A
    // and B have to stay.
    row("scripts", "<p onclick='alert(1)'>A</p><script>alert(1)</script><p><a href='javascript:alert(1)'>B</a></p>",
        "<p>A</p><p>B</p>");
    // A picture that would have to be fetched gives way to its alternative text. Of a style, just
    // the part with the address goes, so the red beside it is kept.
    row("things from outside",
        "<p><img src='http://x/y.png' alt='C'></p><p style=\"color: red; background: url('http://x')\">A</p>"
        "<iframe src='http://x'></iframe><link href='http://x'>",
        "<p>C</p><p style=\"color: red;\">A</p>");
    // An empty paragraph has no height in a browser. The line break gives the last line its room
    // and the caret a place.
    row("the end of its last line", "<p>A</p><p><font size='3'></font></p>",
        "<p>A</p><p><font size=\"3\"><br></font></p>");
    // Behind a table at the end, there would be no line in which to write on, so an empty one is
    // added.
    row("a table, with a line below",
        "<table><colgroup span='2' width='85'></colgroup><tbody><tr><td>A</td><td>B</td></tr></tbody></table>",
        "<table><colgroup span=\"2\" width=\"85\"></colgroup><tbody><tr><td>A</td><td>B</td></tr></tbody></table>"
        "<div><br></div>");
    // The word processor's own empty paragraph counts as the line below the table. It is replaced
    // by one of this text, so there is one such line and not two.
    row("a table of a word processor, with a line of this text below",
        "<table><tr><td>A</td></tr></table>\n<p style='margin-bottom: 8pt'>&nbsp;</p>\n",
        "<table><tbody><tr><td>A</td></tr></tbody></table><div><br></div>");
    // The table is the last thing even though two divs enclose it. The new line stands outside of
    // them, at the level of the text.
    row("a table of an online document, with a line below",
        "<p>A</p><div><div><table><tr><td>B</td></tr></table></div></div>",
        "<p>A</p><div><div><table><tbody><tr><td>B</td></tr></tbody></table></div></div><div><br></div>");
    // Builds a list item as a word processor writes it: a paragraph that names its list and level,
    // as in "l0 level2", with the visible sign in a span to be ignored by other programs. The
    // three values are filled in at one go, so a percent sign in one of them isn't taken for a
    // place of the next.
    const auto item = [](const char* place, const char* number, const char* text) {
        return QString("<p class=x style='margin-left:36pt;text-indent:-18pt;mso-list:%1 lfo1'><![if !supportLists]>"
                       "<span><span style='mso-list:Ignore'>%2<span>&nbsp; </span></span></span><![endif]>%3</p>\n")
            .arg(place, number, text);
    };
    // Levels 1, 2, 1 of list l0 make one list with another in it. List l1 begins a new one, whose
    // first sign "3." becomes start="3"; "4." just follows and needs no number of its own. The
    // signs · and o make lists without numbers.
    const QString paragraphs = item("l0 level1", "·", "A") + item("l0 level2", "o", "B") + item("l0 level1", "·", "C") +
                               item("l1 level1", "3.", "D") + item("l1 level1", "4.", "E") + "<p>F</p>";
    // The place %1 stands for the beginning of each item; arg() replaces each occurrence of it at
    // once.
    row("lists that a word processor writes as paragraphs", qPrintable(paragraphs),
        qPrintable(QString("<ul>%1A</li><ul>%1B</li></ul>%1C</li></ul><ol start=\"3\">%1D</li>%1E</li></ol><p>F</p>")
                       .arg("<li style=\"margin: 0px;\">")));
    // The paragraph B ends the first list, so "II." has to go on in another one with start="2".
    // "III." follows "II." in spite of the level between them. "2." and "5." belong to one list of
    // the source, but 5 doesn't follow 2, so each gets a list of its own.
    const QString outline = item("l0 level1", "I.", "A") + "<p>B</p>" + item("l0 level1", "II.", "C") +
                            item("l0 level2", "a)", "D") + item("l0 level1", "III.", "E") +
                            item("l1 level1", "2.", "F") + item("l1 level1", "5.", "G");
    row("an outline with text between its points", qPrintable(outline),
        qPrintable(
            QString(
                "<ol type=\"I\">%1A</li></ol><p>B</p><ol start=\"2\" type=\"I\">%1C</li><ol type=\"a\">%1D</li></ol>"
                "%1E</li></ol><ol start=\"2\">%1F</li></ol><ol start=\"5\">%1G</li></ol>")
                .arg("<li style=\"margin: 0px;\">")));
    // "IV." has to be read as the Roman number 4 and not as letters. "V." is the 5 behind it, so
    // both share a list that starts at 4.
    const QString rest = item("l0 level1", "IV.", "A") + item("l0 level1", "V.", "B");
    row("the rest of an outline", qPrintable(rest),
        qPrintable(QString("<ol start=\"4\" type=\"I\">%1A</li>%1B</li></ol>").arg("<li style=\"margin: 0px;\">")));
    // Where the sign can't be turned into a list, the line stays a paragraph with its indent, and
    // the sign becomes words in front of the text, so that nothing the author numbered is lost.
    for (const char* const sign : {"2.1", "Step 1:", "1:", "א.", "B."})
        row(qPrintable(QString("a sign that no list has: ") + sign), qPrintable(item("l0 level1", sign, "A")),
            qPrintable(QString("<p style=\"margin-left:36pt;text-indent:-18pt;mso-list:l0 level1 lfo1\">%1&nbsp; A</p>")
                           .arg(sign)));
    // The letter q is a box in the font Wingdings. As a letter it would be shown as q here, so the
    // list gets the box itself as its sign, with a wide blank behind it. The box that stands in a
    // paragraph of its own stays as it is.
    row("boxes to tick of a word processor",
        qPrintable("<p>☐</p>" + item("l0 level1", "<span style='font-family:Wingdings'>q</span>", "A")),
        "<p>☐</p><ul style=\"list-style-type: &quot;❑\u2002&quot;;\"><li style=\"margin: 0px;\">A</li></ul>");
    // Fields and pictures that serve as boxes become signs, followed by a blank where the word
    // stood close. Whether a picture shows a ticked box is told by its alternative text.
    row("boxes to tick of other pages",
        "<p><input type=checkbox>A</p><p><img aria-roledescription='checkbox' alt='checked' src='data:image/x'>B</p>",
        "<p>☐ A</p><p>☑ B</p>");
    // The fixed layout goes, so the equal widths have to be written down: two columns get 50%
    // each, at the cells of the first row.
    row("a table with equal columns",
        "<table style='table-layout:fixed;width:468pt'><col><col><tr><td>Why?</td><td></td></tr></table>",
        "<table style=\"width: 468pt;\"><colgroup><col><col></colgroup><tbody><tr><td width=\"50%\">Why?</td>"
        "<td width=\"50%\"></td></tr></tbody></table><div><br></div>");
    // 584.5 of 1176 pixels are 49.7 percent, which are kept as 50%. A share still fits where the
    // page is narrower than the window from which the table was copied.
    row("equal frames of a wider window",
        "<table style='width: 1176px'><tr><td style='width: 584.5px'>Draw Samuel</td><td>Draw Eli</td></tr></table>",
        "<table style=\"width: 1176px\"><tbody><tr><td style=\"width: 50%;\">Draw Samuel</td><td>Draw Eli</td></tr>"
        "</tbody></table><div><br></div>");
    // The height becomes a least height, so that the line stays visible while empty and still
    // grows when somebody writes in it.
    row("lines to write on", "<div style='border-bottom: 1px solid; height: 28px'></div>A",
        "<div style=\"border-bottom-width: 1px; border-bottom-style: solid; min-height: 28px;\"></div><p "
        "id=\"first\">A</p>");
    // A browser folds a tab into a blank, so one between words is put into a span that preserves
    // it. The tab and the line ends at the edges of a paragraph are just the layout of the source
    // and go.
    row("columns made by tabs", "<p>\n\tOne\tflight</p><p><b>Two</b>\trest\n</p>",
        "<p>One<span style=\"white-space:pre\">\t</span>flight</p>"
        "<p><b>Two</b><span style=\"white-space:pre\">\t</span>rest</p>");
    // The page pushes the two spans to the edges by flex. The tab stands for the distance, without
    // which the words would run into "Name:Class:".
    row("words at both ends of a line",
        "<div style='display: flex; justify-content: "
        "space-between'><span>Name:</span><span>Class:</span></div><p>A</p>",
        "<div>Name:<span style=\"white-space:pre\">\t</span>Class:</div><p>A</p>");
    // Between cells a tab shows nothing, and in a pre it is shown already. A span would be wrong
    // in either place.
    row("tabs that make no columns", "<table><tr>\t<td>A</td>\t<td>B</td></tr></table><pre>1\t2</pre>",
        "<table><tbody><tr><td>A</td>\t<td>B</td></tr></tbody></table><pre>1\t2</pre>");
    row("a frame to draw in", "<div style='border: 1px solid; height: 200px'>Draw the ark here</div>",
        "<div style=\"border-width: 1px; border-style: solid; min-height: 200px;\">Draw the ark here</div>");
    row("an empty frame", "<div style='border: 2px dashed; min-height: 90px'></div><p>A</p>",
        "<div style=\"border-width: 2px; border-style: dashed; min-height: 90px;\"></div><p>A</p>");
    // What can be filled in on a page has to be a gap that can be filled in on paper: fields and
    // underlined empty boxes become underscores, a choice becomes its options with strokes between
    // them, and an underlined tab becomes blanks that keep the underline.
    row("fields of a worksheet",
        "<p>The LORD sent <input type='text'> plagues by <select><option>Aaron<option>Hur</select>.</p>"
        "<p><input type=radio>A <span style='border-bottom: 2px solid; display: inline-block; min-width: "
        "99px'></span></p>"
        "<p>by<u>\t</u>and</p>",
        "<p>The LORD sent ____________ plagues by Aaron / Hur.</p><p>○ A ____________</p>"
        "<p>by<u>&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;</u>and</p>");
    row("signs that are letters of a font",
        "<p>J <span style='font-family:Wingdings'><span style='font-family:Wingdings'>JV\uf04a?</span></span></p>",
        "<p>J ☺✞☺?</p>");
    // The inner font ends the reach of Wingdings, so Joe keeps his J. The font named for Far
    // Eastern letters doesn't count either, as these words aren't shown in it.
    row("words beside such signs",
        "<p><span style='font-family: Wingdings'>J<font face=Arial> Joe</font></span>"
        "<span style='mso-fareast-font-family:Wingdings'> Joe</span></p>",
        "<p>☺<font face=\"Arial\"> Joe</font> Joe</p>");
    // An end of a sheet becomes a rule that breaks the page behind it. The first paragraph gets
    // none, as no sheet comes before it. The last one keeps its red, though the break stood in the
    // same style.
    row("ends of sheets",
        "<p style='page-break-before: always'>A</p><span><br style='page-break-before: always'></span>"
        "<p>B</p><p style='page-break-before: always; color: red'>C</p>",
        "<p>A</p><hr style=\"break-after: page;\"><p>B</p><hr style=\"break-after: page;\"><p style=\"color: "
        "red;\">C</p>");
    // Black is what letters have anyway, so naming it is dropped. Within red words it makes a
    // difference, which is why D keeps it.
    row("black letters, which are like any others there",
        "<p style='color: rgb(0, 0, 0)'>A<font color='#000000'>B</font><b style='color: red'>C<i style='color: black'>D"
        "</i></b></p>",
        "<p>AB<b style=\"color: red\">C<i style=\"color: black\">D</i></b></p>");
    // Item 4 follows 3 by itself, so its number goes. 7 doesn't follow 4, so a second list begins
    // there, in which D becomes 8 without being told.
    row("numbers set by hand", "<ol start=3><li>A</li><li value=4>B</li><li value=7>C</li><li>D</li></ol><p>E</p>",
        "<ol start=\"3\"><li>A</li><li>B</li></ol><ol start=\"7\"><li>C</li><li>D</li></ol><p>E</p>");
    // A line height and a margin to the left of the edge are made for the page of the source, and
    // are dropped; the size of the letters is a look and stays.
    row("larger letters in a line",
        "<p style='line-height: 115%; margin-left: -9px'><font style='font-size: 36pt'>A</font></p>",
        "<p><font style=\"font-size: 36pt\">A</font></p>");
    // Light letters would hardly be seen on a light page, so A and B lose their colour. C brings
    // its navy ground along and needs its white.
    row("letters of a dark page",
        "<p style='color: #e6edf3'>A<font color='white'>B</font><b style='color: #fff; background: navy'>C</b></p>",
        "<p>AB<b style=\"color: rgb(255, 255, 255); background-color: navy;\">C</b></p>");
    // Ground and letters of the dark page go together; dropping just one of them would leave words
    // that can't be read. The link's blue and the yellow behind C are looks of these words and
    // stay.
    row("paragraphs with the ground of a dark page",
        "<p style='color: rgb(232, 230, 227); background-color: rgb(24, 26, 27)'>A <a href='lm:x' style='color: "
        "rgb(90, 170, "
        "250)'>B"
        "</a><span style='background-color: yellow; color: black'>C</span></p>",
        "<p>A <a href=\"lm:x\" style=\"color: rgb(90, 170, 250)\">B</a><span style=\"background-color: "
        "yellow;\">C</span></p>");
    // Words copied from the middle of a line bring the ground of their page in a span. Here it
    // counts as the page's and not as the writer's choice, so the span goes as a whole.
    row("words of a line of a dark page",
        "<span style='color: #fff; background-color: #111; float: none; display: inline !important'>A</span>",
        "<p id=\"first\">A</p>");
    // The white comes from the font around both letters. A has no ground of its own and loses it,
    // so it has to be written anew at B, which has one. The red without a number sign is kept as
    // it was written.
    row("white letters on a ground of their own",
        "<p><font color='white'>A<span style='background-color: navy'>B</span></font><font color='ff0000'>C</font></p>",
        "<p>A<span style=\"background-color: navy; color: white;\">B</span><font color=\"ff0000\">C</font></p>");
    // Pages hide words until they are scrolled to, or push them out of sight. Pasted like this,
    // they would be in the text without anyone seeing them. A small indent of -24px is a hanging
    // line and stays.
    row("words that can't be seen yet",
        "<p style='opacity: 0; color: red'>A</p><p style='font-size: 0'>B</p><p style='text-indent: -9999px'>C</p>"
        "<p style='text-indent: -24px; font-size: 0.9em'>D</p>",
        "<p style=\"color: red;\">A</p><p>B</p><p>C</p><p style=\"text-indent: -24px; font-size: 0.9em\">D</p>");
    // The letters are transparent so that the gradient behind them shows through. Without the
    // gradient nothing would be left to see, so the transparent colours go as well.
    row("a heading of coloured lights",
        "<h2 style='background: linear-gradient(red, blue); -webkit-background-clip: text; color: transparent; "
        "-webkit-text-fill-color: transparent; filter: blur(9px); font-weight: 500'>A</h2>",
        "<h2 style=\"font-weight: 500;\">A</h2>");
    row("lines of a psalm", "<p><span style='display: block'>A</span><span style='display: block'>B</span></p>",
        "<p><span style=\"display: block\">A</span><span style=\"display: block\">B</span></p>");
    // The source shows its line ends and blanks, which would be folded here. So line ends become
    // br elements, and of three blanks in a row two become no-break spaces. "1." within the line
    // makes no list.
    row("lines of a mail", "<p><span style='color: red; white-space: pre-wrap'>A\n1. B   C\nD</span></p>",
        "<p><span style=\"color: red;\">A<br>1. B&nbsp;&nbsp; C<br>D</span></p>");
    row("lines of a mail in a newer browser",
        "<p><span style='color: red; white-space-collapse: preserve;'>A\nB</span></p>",
        "<p><span style=\"color: red;\">A<br>B</span></p>");
    // The four underlined blanks are the gap. As three no-break spaces and a blank they keep their
    // width and can still break at the end.
    row("a gap to be filled in",
        "<p><span style='white-space: pre-wrap'>A </span><u style='white-space: pre-wrap'>    </u> B</p>",
        "<p>A <u>&nbsp;&nbsp;&nbsp; </u> B</p>");
    row("what the page doesn't show", "<p>A<span style='display: none'>B</span></p>", "<p>A</p>");
    row("what can be folded", "<details open><summary>Question</summary><p>Answer</p></details>",
        "<div><div>Question</div><p>Answer</p></div>");
    // A button within a heading is the heading's text. One that opens what is below stands for a
    // heading and becomes a line of its own, while the buttons in the row with answers further
    // down stay in their line.
    row("headings that open what is below",
        "<h2><button>Question</button></h2><p>Answer</p><button aria-expanded='false'>Next</button><p>Answer</p>",
        "<h2>Question</h2><p>Answer</p><p id=\"first\">Next</p><p>Answer</p>");
    // For an HTML parser everything behind a plaintext tag is text, even its end tag and the
    // paragraphs that follow. Here the text has to end where its tag does, so that C is a
    // paragraph again.
    row("what stands behind plain text", "<p>A</p><plaintext>B</plaintext><p>C</p>", "<p>A</p><pre>B</pre><p>C</p>");
    row("words beside plain text", "A<pre>B</pre>C", "<p id=\"first\">A</p><pre>B</pre><p>C</p>");
    // A plain blank at the end of a paragraph isn't shown, so it becomes a no-break space.
    row("blanks around words", "A<b>B</b> ", "<p id=\"first\">A<b>B</b>&nbsp;</p>");
    // This is the way out and back in: what the program copies must have no links for others, but
    // pasted again, as the row "verses that a book names" does, it has to have them. So the copy
    // carries the places in another form than href. The third address comes back just as it was.
    const std::string copied =
        CLMExternalImpl().CleanCopy("<p>A <a href=\"linktosync:data//[2,6,16];vhid//7;/\">Ex "
                                    "6:16</a><a href=\"lm://dirilinkto4 43 3:16\">B</a>"
                                    "<a href=\"lm://bcv/default/0/5/33/27/5/33/27//\">C</a></p>");
    QCOMPARE(copied.find("href"), std::string::npos); // other programs can't follow it
    // The setting is shared by the whole program, so it is changed for this one copy and put back
    // before anything is checked, as a failing check would leave the function. The copy has to
    // follow the setting, 12pt, and not the 20pt of the span.
    const std::int32_t usual = std::exchange(CLMSettings::Instance()->m_bookfontsize.m_value, 168);
    const std::string large = CLMExternalImpl().CleanCopy(
        "<span style='font-size:20pt; font-family:Times New Roman, LMGreekHebrew, serif'>A</span>");
    CLMSettings::Instance()->m_bookfontsize.m_value = usual;
    QVERIFY2(large.find("font-size:12pt") != std::string::npos, large.c_str()); // as the book has it
    row("verses that a book names", copied.c_str(),
        "<p>A <a href=\"lm://bcv/default/0/2/6/16/2/6/16/ZID/\">Ex 6:16</a>"
        "<a href=\"lm://bcv/default/0/43/3/16/0/0/0/KJV/\">B</a>"
        "<a href=\"lm://bcv/default/0/5/33/27/5/33/27//\">C</a></p>");
    // The width of the page's main part would reach beyond the edge here, so it goes. The narrow
    // part that floats at the side has a width of its own, which stays.
    row("a page as wide as a window",
        "<main style='width: 1140px'><div style='float: right; width: 9px'>A</div><p>B</p></main>",
        "<div><div style=\"float: right; width: 9px\">A</div><p>B</p></div>");
    // The span is empty, small, as high as wide and has a border on each side: drawn like this, it
    // is a box to tick.
    row("a box to tick that is drawn",
        "<p><span style='display: inline-block; width: 14px; height: 14px; border: 1px solid'></span> yes</p>",
        "<p>☐ yes</p>");
    // Floating parts would draw the following paragraph up beside them. In a flex box of their own
    // they stay beside each other, and C begins below. Their 45% become the share by which they
    // grow, from a base of 8em, so they wrap where the page is too narrow.
    row("cards beside each other, and what follows below",
        "<div style='float: left; width: 45%'>A</div><div style='float: left; width: 45%'>B</div><p>C</p>",
        "<div style=\"display: flex; flex-wrap: wrap;\"><div style=\"flex: 45 1 8em;\">A</div>"
        "<div style=\"flex: 45 1 8em;\">B</div></div><p>C</p>");
    // Parts as wide as the page stand below each other already, so there is no row to build.
    row("floating parts as wide as the page",
        "<div style='float: left; width: 100%'>A</div><div style='float: left; width: 100%'>B</div>",
        "<div style=\"float: left; width: 100%\">A</div><div style=\"float: left; width: 100%\">B</div>");
    // The middle 0 forbids the cards to shrink. It is left out, so that the usual 1 counts again
    // and two cards of 900px fit into a narrower page.
    row("cards that would reach beyond the edge",
        "<div style='display: flex'><div style='flex: 0 0 900px'>A</div><div style='flex: 0 0 900px'>B</div></div>",
        "<div style=\"display: flex\"><div style=\"flex-grow: 0; flex-basis: 900px;\">A</div>"
        "<div style=\"flex-grow: 0; flex-basis: 900px;\">B</div></div><div><br></div>");
    // Like the box to tick, this is an empty span with borders, but with no room within: the
    // borders themselves are the picture. It must become neither a box nor a gap.
    row("an arrow that is drawn by borders",
        "<p>Menu<span style='display: inline-block; width: 0; height: 0; border-top: 4px solid red; "
        "border-left: 4px solid transparent'></span></p>",
        "<p>Menu<span style=\"display: inline-block; border-top: 4px solid red; border-left: 4px solid transparent;\">"
        "</span></p>");
    // The dark ground of a list counts as the page's and goes together with its white letters. The
    // div of the row "a dark box" keeps both, as a box is meant to look like that.
    row("a list of a dark page", "<ul style='background-color: #123; color: white; padding-left: 40px'><li>A</li></ul>",
        "<ul style=\"padding-left: 40px;\"><li>A</li></ul>");
    row("lines of a column", "<div style='display: flex; flex-direction: column'><p>A</p><p>B</p></div>",
        "<div style=\"display: flex; flex-direction: column\"><p>A</p><p>B</p></div>");
    row("words below each other",
        "<div style='display: flex; flex-direction: column'><span>A</span><span>B</span></div>",
        "<div style=\"display: flex; flex-direction: column\"><span style=\"display: block;\">A</span><span "
        "style=\"display: block;\">B</span></div>");
    row("a dark box", "<div style='background: #123; color: white; padding: 8px'>A</div>",
        "<div style=\"background-color: rgb(17, 34, 51); color: white; padding: 8px;\">A</div>");
    // The width that this program notes at a picture outweighs the one beside it, so 450 replaces
    // 300. An empty note says that the picture had no width, so it gets none, not even the 300.
    row("pictures of a text of this program",
        "<p><img data-lm-width='450' width='300' src='data:image/gif;base64,R0lGODdh'>"
        "<img data-lm-width='' width='300' src='data:image/gif;base64,R0lGODdh'></p>",
        "<p><img width=\"450\" src=\"data:image/gif;base64,R0lGODdh\">"
        "<img src=\"data:image/gif;base64,R0lGODdh\"></p>");
    // With a fixed layout, a width of 0px means as narrow as the columns allow. Both go, and the
    // width of the column decides.
    row("a table that an online worksheet makes as narrow as can be",
        "<table style='table-layout: fixed; width: 0px'><col width=100><tr><td>A</td></tr></table>",
        "<table><colgroup><col width=\"100\"></colgroup><tbody><tr><td>A</td></tr></tbody>"
        "</table><div><br></div>");
    // The same letter means another sign in each font, so the font has to be known before it is
    // replaced: £ is a box in one, c in another, and in Symbol the sign ® is an arrow and a is
    // alpha.
    row("signs of other fonts",
        "<p><span style='font-family:\"Wingdings 2\"'>£</span> yes <span style='font-family:Webdings'>c</span> no "
        "<span style='font-family:Symbol'>® a</span></p>",
        "<p>☐ yes ☐ no → α</p>");
    // The link leads to a place within the source, which isn't copied with it. The raised number
    // itself is part of the text and stays.
    row("the number of a footnote, which leads nowhere here",
        "<p>A<a style='color: blue' href='#_ftn1' name='_ftnref1'><sup>1</sup></a></p>", "<p>A<sup>1</sup></p>");
    // Raised and small by its style, the number becomes a sup element, which needs neither. Blanks
    // and line ends before it shrink to one blank.
    row("the number of a verse that a look raises",
        "<p>want.   \n\n <span style='font-size: 10px; vertical-align: super; color: #999'>2</span>He</p>",
        "<p>want. <sup style=\"color: rgb(153, 153, 153);\">2</sup>He</p>");
    row("answers to choose from", "<p>How many? <button>7 days</button><button>40 days</button></p>",
        "<p>How many? 7 days 40 days</p>");
    // Menus, tools, buttons and words for screen readers go. What can't be marked is the hard
    // case: "[edit]" is such a tool, but the 1 between "so" and "loved" is the number of a verse
    // and has to stay.
    row("what a page has for its own use",
        "<nav><a href='https://x/'>Home</a></nav><h3>John<a aria-hidden=true href='#'>#</a></h3>"
        "<div role=toolbar>Notes</div><p><span>John 3:16</span><button>Listen</button>For God <a role=button>Share "
        "verse"
        "</a><i class='material-icons'>share</i><span style='user-select: none'>[edit]</span></p>"
        "<p>so<span style='user-select: none'>1</span><span class=sr-only>Verse</span> loved</p>"
        "<p style='position: absolute; width: 1px; overflow: hidden'>Skip to content</p>",
        "<h3>John</h3><p>John 3:16 For God</p><p>so1 loved</p>");
    // The rule against menus has an end: if nothing else was copied, it is just what the reader
    // wanted.
    row("a way through the page that is all there is", "<nav><p>Genesis</p></nav>", "<nav><p>Genesis</p></nav>");
    // Browsers wrap a blank beside a link into a span as a no-break space, at which the line
    // couldn't break. It becomes a plain blank; alone in a paragraph it is an empty line.
    row("blanks that a browser keeps beside links",
        "<p>See<span>&nbsp;</span><a href='https://x/'>Ruth</a><span>&nbsp;</span>(4)</p><p><span>&nbsp;</span></p>",
        "<p>See <a href=\"https://x/\">Ruth</a> (4)</p><p><br></p>");
    // Before the first word, the tab is an indent and stays as blanks. Between words it makes
    // columns, and the number given in the style, 2, says how many tabs to write.
    row("tabs of a word processor",
        "<p><span style='mso-tab-count:1'>&nbsp;&nbsp; </span>A<span style='mso-tab-count:2'>&nbsp;&nbsp; </span>B</p>",
        "<p>&nbsp; &nbsp;A<span style=\"white-space:pre\">\t\t</span>B</p>");
    // The text has no formulas, so they are written in a line: powers are raised, a fraction gets
    // a stroke, and signs get blanks around them.
    row("formula",
        "<p>Loaves: <math><mn>5</mn><mo>+</mo><msup><mi>x</mi><mn>2</mn></msup></math>, <math><mfrac><mn>1</mn><mn>2"
        "</mn></mfrac></math> each</p>",
        "<p>Loaves: 5 + x<sup>2</sup>, 1/2 each</p>");
    // A blank has to part 2 from 1/2, as 21/2 would be another number. The degree of the root
    // comes second in the source but is written first, raised before the sign.
    row("parts of a formula",
        "<p><math><mn>2</mn><mfrac><mn>1</mn><mn>2</mn></mfrac><mtext> if </mtext><msubsup><mi>x</mi><mn>1</mn><mn>2"
        "</mn></msubsup><mo>=</mo><mroot><mn>8</mn><mn>3</mn></mroot></math></p>",
        "<p>2 1/2 if x<sub>1</sub><sup>2</sup> = <sup>3</sup>√8</p>");
    // Pages have a formula twice, once for screen readers and once drawn. Just one of them may
    // come along, or the text would read "xx".
    row("a formula that the page draws beside it",
        "<p>So <span><span><math><mi>x</mi></math></span><span aria-hidden=true><i>x</i></span></span> is</p>",
        "<p>So x is</p>");
    // Four ways in which a page draws its signs: small by its size, with no size at all, drawn by
    // reference to another file, and as large as whatever holds it. In none of them may a picture
    // be left beside the word.
    for (const char* const sign :
         {"width='16' height='16'><path d='M0 0h9'/>", "viewBox='0 0 512 512'><path d='M0 0h9'/>",
          "width='99' height='99'><use href='/signs.svg#fish'/>", "width='100%' height='100%'><path d='M0 0h9'/>"})
        row(qPrintable(QString("sign of a page: ") + sign), qPrintable(QString("<p><svg %1</svg>Fish</p>").arg(sign)),
            "<p>Fish</p>");
    // The ground stays at the link, but the white moves to a span within it, next to the letters
    // that it colours.
    row("button", "<p><a href='https://x/' style='background-color: green; color: white'>Go</a></p>",
        "<p><a href=\"https://x/\" style=\"background-color: green;\"><span style=\"color: white;\">Go</span></a></p>");
    row("picture of its own", "<p><img src='data:image/gif;base64,R0lGODdh'></p>",
        "<p><img src=\"data:image/gif;base64,R0lGODdh\"></p>");
}

void PastingTest::whatIsPastedKeepsItsLooksOnly()
{
    QFETCH(QString, pasted);
    // The clipboard takes the data over and deletes it, so it is made with new and not freed here.
    // Each case needs another one, as one that was handed over may be gone with the next.
    auto* const data = new QMimeData;
    data->setHtml(pasted);
    QApplication::clipboard()->setMimeData(data);
    m_editing->Execute("paste");
    // The paste is carried out in the page some time later. The comma lets settle() run again at
    // each try; its result is dropped, and IsModified() alone decides.
    QTRY_VERIFY((settle(), m_editing->IsModified()));
    QTEST(html(), "kept");
}

void PastingTest::framesKeepTheirRoom()
{
    m_view->resize(400, 300);
    // The page hears of its new size later than the widget. The heights below are measured against
    // these 300 pixels, so the page has to know them first.
    QTRY_COMPARE(evaluate(*m_view, "innerHeight"), 300);
    const QString frame = "<div style='border: 1px solid; height: 200px'>%1</div>";
    auto* const data = new QMimeData;
    // Four lines: a frame with few words, one with twenty paragraphs that can't fit into 200
    // pixels, a line to write on, and a high div without any border.
    data->setHtml(frame.arg("Draw the ark here") + frame.arg(QString("<p>Noah</p>").repeated(20)) +
                  "<div style='border-bottom: 1px solid; height: 28px'></div><div style='height: 900px'>A</div>");
    QApplication::clipboard()->setMimeData(data);
    m_editing->Execute("paste");
    QTRY_VERIFY((settle(), m_editing->IsModified()));
    // clientHeight leaves out the border, so a frame of 200 pixels with a line around it gives 200
    // and not 202.
    const auto height = [this](int line) {
        return evaluate(*m_view, QString("getTextElement().children[%1].clientHeight").arg(line)).toInt();
    };
    QCOMPARE(height(0), 200);
    QVERIFY(height(1) > 300); // which its words need
    QCOMPARE(height(2), 28);
    // Without a border nobody sees the 900 pixels as a frame; they would be a large hole in the
    // text, so the height isn't kept.
    QVERIFY(height(3) < 50);
}

// Each text has its place behind five letters, "Peace" or "See 1", where the test puts the caret.
// What is expected is the text with "shown" at that place, and after Undo the text with nothing
// there.
void PastingTest::referencesBecomeLinksAsIfTheyWereTyped_data()
{
    QTest::addColumn<QString>("text"); // in which %1 is the place
    QTest::addColumn<QString>("html"); // or plain text
    QTest::addColumn<QString>("shown");
    const QString line = "<p>Peace%1 here</p>", item = "<ul><li>Peace%1 here</li></ul>";
    const QString john = "<a href=\"lm://x\">John 3:16</a>", psalm = "<a href=\"lm://x\">Psalm 23:1-3</a>";
    const QString other = "<a href=\"http://example.org/\">John 3:16</a>";
    const QString plain = " (John 3:16, at 10:30) and Psalm 23:1-3", linked = " (%1, at 10:30) and %2";
    QTest::newRow("plain") << line << plain << linked.arg(john, psalm);
    QTest::newRow("plain, in a list") << item << plain << linked.arg(john, psalm);
    QTest::newRow("with looks") << line << "<b>See John 3:16</b> and"
                                << "<b>See " + john + "</b> and";
    QTest::newRow("in pieces") << line << "<b>See <span class=SpellE>John</span> 3:16</b>"
                               << "<b>See " + john + "</b>";
    QTest::newRow("a link already") << line << other << other;
    // Together with what stands before the place, the text reads "See 1 John 3:16", another book
    // than John. So the pasted words may get no link, though they look like a reference by
    // themselves.
    QTest::newRow("of another book by what stands before it") << "<p>See 1%1 here</p>"
                                                              << " John 3:16"
                                                              << " John 3:16";
    // With the words behind it, the reference is "John 3:1-6". A link at the pasted part alone
    // would lead to less than what is written.
    QTest::newRow("of another verse by what stands behind it") << "<p>Peace%1-6 here</p>"
                                                               << " John 3:1"
                                                               << " John 3:1";
    // The outer a element has no address and leads nowhere; such a mark also surrounds the long
    // lines further down. The link ends before the hyphen, as the other half stands in the next
    // line.
    QTest::newRow("that goes on in the next line") << line << "<b>See John 3:16-</b><br>17 and"
                                                   << "<a><b>See " + john + "-</b><br>17 and</a>"; // in one paragraph
    // The bold 1 belongs to the first reference, although it is in another element. The second one
    // has no number before it and becomes a link.
    QTest::newRow("of another book by bold words") << line << "<b>See 1</b> John 3:16, John 3:16"
                                                   << "<b>See 1</b> John 3:16, " + john;
    // The finder of this test would take "John.3.16" with its dots, so what keeps the address free
    // of links is the editor.
    QTest::newRow("in an address") << line << " at x.org/1/John.3.16.NIV"
                                   << " at x.org/1/John.3.16.NIV";
    // The name in brackets decides where the link leads but isn't part of it: the link ends behind
    // 3:16.
    QTest::newRow("counted as in the Bible that is named") << line << "<b>John 3:16 (WLC)</b>"
                                                           << "<b><a href=\"lm://wlc\">John 3:16</a> (WLC)</b>";
    // A single paragraph pasted in the midst of a line gives just its words; it would split the
    // line otherwise. The same goes for the one cell below.
    QTest::newRow("a paragraph that goes on behind a word") << line << "<p> and more</p>"
                                                            << " and more";
    QTest::newRow("one cell of a table") << line << "<table><tr><td><p>ful</p></td></tr></table>"
                                         << "ful";
    QTest::newRow("behind a tab") << line << "\tJohn"
                                  << "<span style=\"white-space:pre\">\t</span>John";
}

/// A chapter comes in one piece, in which the reader writes as anywhere.
void PastingTest::referencesAreWrittenInALongPassage()
{
    // Gets the words up to where the reader is and finds a reference just when nothing but blanks
    // and punctuation follows it. For "so John 3:16 " it gives 3 and 12, the first letter and the
    // one behind the last.
    m_view->m_findReference = [](const QString& typed) -> std::optional<lm::TypedReference> {
        const auto found = QRegularExpression("John \\d+:\\d+(?=\\W*$)").match(typed);
        if (!found.hasMatch())
            return {};
        return lm::TypedReference{int(found.capturedStart()), int(found.capturedEnd()), "lm://x"};
    };
    m_editing->ShowText("<p>Read:</p>");
    QVERIFY(settle());
    auto* const data = new QMimeData;
    // Sixty numbered pieces in one div, without a break between them, so the page has a single
    // long line to work in.
    data->setHtml("<div>" + QString("<b>1</b> killed all the day, ").repeated(60) + "</div>");
    QApplication::clipboard()->setMimeData(data);
    m_editing->Execute("paste");
    QTRY_VERIFY((settle(), m_editing->IsModified()));
    // The braces keep the constant out of the page's global scope, where a second script with the
    // same name would fail. The caret goes into the 31st piece, behind the eight letters of "
    // killed ".
    evaluate(*m_view, "{ const words = document.querySelectorAll('b')[30].nextSibling;"
                      "document.getSelection().collapse(words, ' killed '.length); }");
    QTest::keyClicks(m_view->focusProxy(), "so John 3:16 which is old, ");
    QVERIFY(settle());
    // Compared without tags, as the point is the order of the letters: a link that is made while
    // somebody writes mustn't move the caret away from the words that follow.
    const QString text = evaluate(*m_view, "document.body.innerText").toString();
    QVERIFY2(text.contains("1 killed so John 3:16 which is old, all the day, 1"), qPrintable(text));
}

void PastingTest::referencesBecomeLinksAsIfTheyWereTyped()
{
    QFETCH(QString, text);
    QFETCH(QString, html);
    QFETCH(QString, shown);
    // A 1 before the book is taken into the match, so that 1 John isn't mistaken for John. "
    // (WLC)" may follow, but being a lookahead it isn't part of the range; it just changes the
    // address, which shows that the finder got to see it.
    m_view->m_findReference = [](const QString& typed) -> std::optional<lm::TypedReference> {
        const auto found =
            QRegularExpression("(1\\W)?(John|Psalm)[ .]\\d+[:.]\\d+(-\\d+)?(?=( \\(WLC\\))?\\W*$)").match(typed);
        if (!found.hasMatch())
            return {};
        const bool isNamed = typed.endsWith(u')');
        return lm::TypedReference{int(found.capturedStart()), int(found.capturedEnd()),
                                  isNamed ? "lm://wlc" : "lm://x"};
    };
    m_editing->ShowText(text.arg(""));
    QVERIFY(settle());
    // Offset 5 is behind "Peace" in most rows and behind "See 1" in the one about the other book.
    // In a list the caret goes into the item instead of a paragraph.
    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('p, li').firstChild, 5)");
    auto* const data = new QMimeData;
    // The first letter of a row tells which form is offered. Just one is there, so plain text
    // can't be overtaken by HTML or the other way round.
    if (html.startsWith(u'<'))
        data->setHtml(html);
    else
        data->setText(html);
    QApplication::clipboard()->setMimeData(data);
    m_editing->Execute("paste");
    QTRY_VERIFY((settle(), m_editing->IsModified()));
    // Beside pasted words a blank may be written as a no-break space. Which of them it is doesn't
    // matter here, so they are made equal first.
    QCOMPARE(this->html().replace("&nbsp;", " "), text.arg(shown));
    m_editing->Execute("undo"); // in one step with the paste
    QCOMPARE(this->html(), text.arg(""));
}

void PastingTest::allReferencesOfALongStudyBecomeLinks()
{
    m_view->m_findReference = [](const QString& typed) {
        return lm::TypedReference{int(typed.indexOf("John")), int(typed.indexOf("16") + 2), "lm://x"};
    };
    auto* const data = new QMimeData;
    data->setText(QString("See John 3:16 on grace.\n").repeated(700));
    QApplication::clipboard()->setMimeData(data);
    m_editing->Execute("paste");
    // One link for each of the 700 lines, none missing and none twice. The count is polled for up
    // to 10 seconds instead of the usual 5, as the lines are many.
    QTRY_COMPARE_WITH_TIMEOUT(html().count("<a href=\"lm://x\">John 3:16</a>"), 700, 10000);
}

void PastingTest::whatHasNoSizeTakesThatOfItsText()
{
    constexpr int huge = 168;
    // The check macros leave the function when they fail. The guard puts the setting back even
    // then, or the cases after this one would run with the large size.
    const auto restore = qScopeGuard([before = CLMSettings::Instance()->m_bookfontsize.m_value] {
        CLMSettings::Instance()->m_bookfontsize = before;
    });
    CLMSettings::Instance()->m_bookfontsize = huge;
    m_editing->ShowText("<p><font size=\"5\">Grace and</font></p>");
    QVERIFY(settle());
    evaluate(*m_view, "getTextElement().style.fontSize = '27px'; goToEnd()"); // a note
    m_editing->Execute("insertHTML", "<p>&nbsp;peace</p><p>and <b>joy</b> <font size=\"2\">today</font></p>");
    QTRY_VERIFY((settle(), m_editing->IsModified()));
    // Words without a size take that of the text, 5, which a browser calls x-large. "today" has
    // its own size and keeps it. The second paragraph is a new one, so the size has to be written
    // there too.
    QCOMPARE(html(), "<p><font size=\"5\">Grace and</font><span style=\"font-size: x-large;\"> peace</span></p>"
                     "<p><font size=\"5\">and <b>joy</b></font> <font size=\"2\">today</font></p>");
}

void PastingTest::referencesBehindALinkLeadWhereTheySay()
{
    m_view->m_findReference = [](const QString& typed) -> std::optional<lm::TypedReference> {
        const auto found = QRegularExpression("John \\d+:\\d+(?=\\W*$)").match(typed);
        if (!found.hasMatch())
            return {};
        return lm::TypedReference{int(found.capturedStart()), int(found.capturedEnd()), "lm://x"};
    };
    m_editing->ShowText("<div>Rejoice. <a href=\"lm://phil\">Phil 4:4</a></div>");
    QVERIFY(settle());
    // The text ends with the link, so the caret stands right behind it. Words put in there easily
    // become part of it.
    evaluate(*m_view, "goToEnd()");
    QApplication::clipboard()->setText("See John 3:16.\nAnd John 3:17.");
    m_editing->Execute("paste");
    QTRY_VERIFY((settle(), m_editing->IsModified()));
    // "See" stands outside the old link, each reference gets its own, and the second line becomes
    // a div like the line in which it was pasted.
    QCOMPARE(html(), "<div>Rejoice. <a href=\"lm://phil\">Phil 4:4</a>See <a href=\"lm://x\">John 3:16</a>.</div>"
                     "<div>And <a href=\"lm://x\">John 3:17</a>.</div>");
    QTest::keyClicks(m_view->focusProxy(), " Amen"); // in no link's colour
    QTRY_VERIFY2(html().endsWith("John 3:17</a>. Amen</div>"), qPrintable(html()));

    // Whoever takes the link off and moves the words has none there either.
    evaluate(*m_view, "document.getSelection().collapse([...document.querySelectorAll('a')].at(-1).firstChild, 3)");
    m_editing->Execute("unlink");
    evaluate(*m_view, "goToEnd()");
    // The clipboard still has the same two lines as before. Now John 3:17 has to come without a
    // link, so the editor has to remember that the reader took it off.
    m_editing->Execute("paste");
    QTRY_VERIFY2(html().endsWith("And John 3:17.</div>"), qPrintable(html()));
}

void PastingTest::wordsBehindALinkAreNoPartOfIt()
{
    m_editing->ShowText("<div>Rejoice. <a href=\"lm://phil\">Phil 4:4</a></div>");
    QVERIFY(settle());
    evaluate(*m_view, "goToEnd()");
    QApplication::clipboard()->setText(" and again");
    m_editing->Execute("paste");
    QTRY_VERIFY((settle(), m_editing->IsModified()));
    // There is no reference in these words, so any link around them could just be the one before
    // the caret, grown longer.
    QCOMPARE(html().replace("&nbsp;", " "), "<div>Rejoice. <a href=\"lm://phil\">Phil 4:4</a> and again</div>");
}

/// The engine alone would take minutes.
void PastingTest::thousandsOfLevelsArePastedAsSome()
{
    constexpr int levels = 3000;
    // None of the quotations is closed, so each stands within the one before, 3000 levels deep.
    m_editing->Execute("insertHTML", QString("<blockquote>word ").repeated(levels));
    QTRY_COMPARE_WITH_TIMEOUT(html().count("word"), levels, 30000);
    // All words have to come, which the line above has counted, but in a hundred levels at most.
    // Exactly how many are left isn't fixed here.
    QVERIFY2(html().count("<blockquote") <= 100, qPrintable(QString::number(html().count("<blockquote"))));
}

void PastingTest::aLongLineIsPastedAndUndone()
{
    m_editing->Execute("insertHTML", "And " + QString("<b>God</b> said ").repeated(5000));
    QVERIFY(settle()); // on a busy machine, the letter would come first
    type("x");
    QCOMPARE(html().count("<b>God</b> said"), 5000);
    // The letter goes into the same mark as the line, right behind its last blank. Did it land
    // before the mark or outside, the end would look different.
    QVERIFY(html().endsWith("said x</a></p>"));
    // One step for the letter and one for the whole paste, however long it is.
    for (int i = 0; i < 2; ++i)
        m_editing->Execute("undo");
    QCOMPARE(html(), "<p id=\"first\">Peace</p>");
}

/// In a mark, which the engine puts in at once. For the text itself it would take a minute.
void PastingTest::aLongPlainLineIsPastedAndUndone()
{
    constexpr int words = 20000;
    auto* const data = new QMimeData;
    data->setText(QString("grace ").repeated(words));
    QApplication::clipboard()->setMimeData(data);
    m_editing->Execute("paste");
    QTRY_VERIFY((settle(), m_editing->IsModified()));
    type("x");
    QCOMPARE(html().count("grace"), words);
    // The text has some 120000 letters, so a failure shows the last 50 alone.
    QVERIFY2(html().endsWith("x</a></p>"), qPrintable(html().right(50)));
    for (int i = 0; i < 2; ++i)
        m_editing->Execute("undo");
    QCOMPARE(html(), "<p id=\"first\">Peace</p>");
}

void PastingTest::aLongTableKeepsItsCells()
{
    constexpr int rows = 1000;
    auto* const data = new QMimeData;
    data->setHtml("<table>" + QString("<tr><td>grace and truth</td><td>peace</td></tr>").repeated(rows) + "</table>");
    QApplication::clipboard()->setMimeData(data);
    m_editing->Execute("paste");
    QTRY_VERIFY((settle(), m_editing->IsModified()));
    // Counts the ends of rows along with the second cell, so a row that lost a cell or ran into
    // the next one is missed at once.
    QCOMPARE(html().count("<td>peace</td></tr>"), rows);
    // The mark that holds long lines is an a element, which doesn't belong around a table.
    QVERIFY2(!html().contains("<a"), qPrintable(html().left(200)));
}

void PastingTest::writingGoesOnBehindLinesOfAPlainPage()
{
    auto* const data = new QMimeData;
    data->setHtml("<meta charset='utf-8'><pre style=\"white-space: pre-wrap;\">one\ntwo\nthree\n</pre>");
    QApplication::clipboard()->setMimeData(data);
    // In the midst of the word, so that it can be seen on which side of the caret things land.
    evaluate(*m_view, "document.getSelection().collapse(first.firstChild, 3)"); // Pea|ce
    QTest::keySequence(m_view->focusProxy(), QKeySequence::Paste);
    QTRY_VERIFY((settle(), m_editing->IsModified()));
    type("x");
    // The first line joins "Pea". The third one has its line end, so the x begins a new line, in
    // which "ce" follows it. Folding the line ends into blanks leaves the order to be compared.
    QCOMPARE(evaluate(*m_view, "getTextElement().innerText").toString().simplified(), "Peaone two three xce");
}

/// But for texts that keep them.
void PastingTest::lineEndsInWordsAreBlanks()
{
    // Here the text is shown and not pasted. normal and nowrap fold a line end, pre-wrap and pre
    // keep it.
    for (const auto& [look, shown] : {std::pair("normal", "one two"), std::pair("nowrap", "one two"),
                                      std::pair("pre-wrap", "one\ntwo"), std::pair("pre", "one\ntwo")}) {
        for (const char* const text : {"<ul style='white-space: %1'><li>one\ntwo</li></ul>",
                                       "<table><tr><td style='white-space:%1'>one\ntwo</td></tr></table>"}) {
            m_editing->ShowText(QString(text).arg(look));
            QVERIFY(settle());
            // innerText follows what is drawn, so a folded line end reads as a blank and a kept
            // one as a line end.
            QCOMPARE(evaluate(*m_view, "document.querySelector('li, td').innerText"), shown);
        }
    }
}

// Each text begins with "God ", as the test puts the caret behind the third letter of the first
// text that it finds. "Peace" stands where something follows the place, to see whether it
// survives.
void PastingTest::manyLinesArePastedAndUndone_data()
{
    QTest::addColumn<QString>("text");
    QTest::newRow("in a paragraph") << "<p>God </p><p>Peace</p>";
    QTest::newRow("without one") << "God ";
    QTest::newRow("with looks") << "<p align=\"center\"><b>God </b></p>";
    QTest::newRow("in a list") << "<ul><li>God </li><li>Peace</li></ul>";
    QTest::newRow("in a table") << "<table><tbody><tr><td>God </td><td>Peace</td></tr></tbody></table>";
    QTest::newRow("in a heading") << "<h2>God </h2>";
}

/// The engine alone would take minutes.
void PastingTest::manyLinesArePastedAndUndone()
{
    QFETCH(QString, text);
    constexpr int count = 3000;
    QString lines;
    // Two blanks and something that looks like a tag: as words, they have to come out the way they
    // went in, whichever form they are copied in.
    for (int i = 0; i < count; ++i)
        lines += QStringLiteral("\nline %1  <b>").arg(i);
    // Without the first line end, 3000 lines have 2999 ends between them, and the first line can
    // join the word before the caret.
    lines.remove(0, 1);
    const auto words = [this] { return evaluate(*m_view, "getTextElement().innerText").toString().simplified(); };
    for (const bool isHtml : {false, true}) {
        m_editing->ShowText(text);
        QVERIFY(settle());
        const QString before = words();
        evaluate(*m_view, "{ const walker = document.createTreeWalker(getTextElement(), NodeFilter.SHOW_TEXT);"
                          "document.getSelection().collapse(walker.nextNode(), 3); }");
        auto* const data = new QMimeData;
        // The same lines once as plain text and once as paragraphs. They are escaped before the
        // line ends become tags, so the <b> stays a word while the paragraphs are real.
        if (isHtml)
            data->setHtml("<p>" + lines.toHtmlEscaped().replace('\n', "</p><p>") + "</p>");
        else
            data->setText(lines);
        QApplication::clipboard()->setMimeData(data);
        m_editing->Execute("paste");
        QTRY_VERIFY((settle(), m_editing->IsModified()));
        type("x");
        QCOMPARE(words().left(30), QString("Godline 0 <b> line 1 <b> line 2 <b>").left(30));
        const QString all = words();
        QCOMPARE(all.count("line "), count);
        // The x comes right behind the last line: the caret has to be at the end of the paste and
        // before what follows.
        QVERIFY(all.contains("line 2999 <b>x"));
        QCOMPARE(all.contains("Peace"), text.contains("Peace"));
        // One step for the x and one for all 3000 lines. More steps than that would leave lines
        // behind, which the comparison below would show.
        for (int i = 0; i < 2; ++i)
            m_editing->Execute("undo");
        QVERIFY(settle());
        QCOMPARE(words(), before);
    }
}

void PastingTest::whatLayOnTheClipboardIsPastedThoughThePageWasBusy_data()
{
    // A row holds a function that fills the data. The data itself is a QObject and can't be copied
    // into a table.
    QTest::addColumn<std::function<void(QMimeData&)>>("copy");
    QTest::addColumn<bool>("isByKey");
    QTest::addColumn<QString>("pasted");
    const auto row = [](const char* name, bool isByKey, const QString& pasted, std::function<void(QMimeData&)> copy) {
        QTest::newRow(name) << std::move(copy) << isByKey << pasted;
    };
    row("words by the key", true, "<p id=\"first\">Shalom and</p>", [](QMimeData& data) { data.setText("Shalom"); });
    // By the button the bold goes on into what is typed next, so " and" stands within it as well.
    row("words by a button", false, "<p id=\"first\"><b>Shalom and</b></p>",
        [](QMimeData& data) { data.setHtml("<b>Shalom</b>"); });
    row("a picture", true, "<p id=\"first\"><img src=x> and</p>",
        [](QMimeData& data) { data.setImageData(QImage(2, 2, QImage::Format_RGB32)); });
}

void PastingTest::whatLayOnTheClipboardIsPastedThoughThePageWasBusy()
{
    QFETCH(std::function<void(QMimeData&)>, copy);
    QFETCH(bool, isByKey);
    auto* const data = new QMimeData;
    copy(*data);
    QApplication::clipboard()->setMimeData(data);
    // The page's process is halted, so it can do nothing with the keys below until it goes on.
    // This is what a page looks like from outside when it is busy. It works by POSIX signals.
    const auto process = pid_t(m_view->page()->renderProcessPid());
    ::kill(process, SIGSTOP);
    // A failing check must not leave the process halted. If it runs again already, another SIGCONT
    // does nothing.
    const auto goOn = qScopeGuard([process] { ::kill(process, SIGCONT); });
    if (isByKey)
        QTest::keySequence(m_view->focusProxy(), QKeySequence::Paste);
    else
        m_editing->Execute("paste");
    // Typed behind the paste while the page stands still, so the order of both has to be kept as
    // well.
    QTest::keyClicks(m_view->focusProxy(), " and");
    QTest::qWait(300);
    // This is the trap: when the page goes on, the clipboard has other words. A paste that asks
    // for them only then would bring these, but what lay there as the key was pressed is expected.
    QApplication::clipboard()->setText("copied since");
    ::kill(process, SIGCONT);
    QTRY_VERIFY(html().contains("and"));
    // The data of a picture is long and depends on how it is written, so it is replaced by an x
    // before the comparison.
    static const QRegularExpression source("\"data:[^\"]*\"");
    QTEST(html().replace(source, "x").replace("&nbsp;", " "), "pasted");
}

/// He has copied it before, whenever the page comes to that.
void PastingTest::whatABusyPageHasYetToCopyIsPasted()
{
    QApplication::clipboard()->setText("Shalom");
    const auto process = pid_t(m_view->page()->renderProcessPid());
    ::kill(process, SIGSTOP);
    const auto goOn = qScopeGuard([process] { ::kill(process, SIGCONT); });
    // While the page is halted it can't have cut anything yet, and the clipboard still says
    // "Shalom". Both pastes still have to bring "Peace", the word that the cut before them takes,
    // so they have to wait for the page in this case.
    for (const auto key : {QKeySequence::Cut, QKeySequence::Paste, QKeySequence::Paste})
        QTest::keySequence(m_view->focusProxy(), key);
    QTest::qWait(300);
    ::kill(process, SIGCONT);
    QTRY_COMPARE(html(), "<p id=\"first\">PeacePeace</p>");
}

void PastingTest::aPictureFromTheWebIsPasted()
{
    auto* const data = new QMimeData;
    data->setHtml("<img src='https://x/y.png' alt='undefined'>");
    // The picture lies beside the HTML, so its address needn't be asked. It has to be preferred to
    // the alternative text, which here is the mere word "undefined".
    data->setImageData(QImage(2, 2, QImage::Format_RGB32));
    QApplication::clipboard()->setMimeData(data);
    m_editing->Execute("paste");
    QTRY_VERIFY2(html().contains("<img src=\"data:image/png;base64,"), qPrintable(html()));
    QVERIFY(!html().contains("undefined"));
}

void PastingTest::aCopiedPhotoComesAsItIs()
{
    QImage photo(2, 2, QImage::Format_RGB32);
    photo.fill(Qt::red);
    QByteArray file;
    QBuffer buffer(&file);
    QVERIFY(photo.save(&buffer, "JPEG"));
    auto* const data = new QMimeData;
    data->setImageData(photo);
    // The clipboard has the photo twice, as points and as the file that it was. Writing the points
    // anew would cost quality or size.
    data->setData("image/jpeg", file);
    QApplication::clipboard()->setMimeData(data);
    m_editing->Execute("paste");
    // Comparing the whole file in base64 shows that its bytes came through unchanged; a newly
    // written JPEG would hardly have the same ones.
    QTRY_VERIFY2(html().contains("<img src=\"data:image/jpeg;base64," + file.toBase64()), qPrintable(html()));
}

void PastingTest::aScannedSheetComesAsAPageCanShowIt()
{
    QTemporaryDir folder;
    // Browsers mostly can't show a TIFF, so it has to be turned into something else on its way;
    // the check below expects a JPEG.
    const QString sheet = folder.filePath("sheet.tif");
    QImage scan(2, 2, QImage::Format_RGB32);
    scan.fill(Qt::red);
    QVERIFY(scan.save(sheet, "TIFF"));
    auto* const data = new QMimeData;
    data->setUrls({QUrl::fromLocalFile(sheet)});
    QApplication::clipboard()->setMimeData(data);
    m_editing->Execute("paste");
    QTRY_VERIFY2(html().contains("<img src=\"data:image/jpeg;base64,"), qPrintable(html()));

    QFile photo(folder.filePath("photo.avif")); // which Qt may not know
    // Three letters that are no picture at all. That they come as image/avif nevertheless shows
    // that a file of this kind is handed on without being read as a picture.
    QVERIFY(photo.open(QIODevice::WriteOnly) && photo.write("sky") == 3);
    photo.close();
    auto* const another = new QMimeData;
    another->setUrls({QUrl::fromLocalFile(photo.fileName())});
    QApplication::clipboard()->setMimeData(another);
    m_editing->Execute("paste");
    QTRY_VERIFY2(html().contains("<img src=\"data:image/avif;base64,"), qPrintable(html()));
}

void PastingTest::whatIsWrittenBehindPastedWordsHasItsOwnLooks_data()
{
    QTest::addColumn<bool>("isPassage");
    QTest::addColumn<bool>("isLeft");
    QTest::newRow("from the clipboard") << false << false;
    QTest::newRow("a passage") << true << false;
    QTest::newRow("after a look at what stands before it") << false << true;
}

void PastingTest::whatIsWrittenBehindPastedWordsHasItsOwnLooks()
{
    QFETCH(bool, isPassage);
    QFETCH(bool, isLeft);
    // The opened text is marked, and a paste would replace it. "Peace" has to stay, as its looks
    // are what the new words are compared with.
    evaluate(*m_view, "document.getSelection().collapseToEnd()");
    const QString words = "<font color='#ff0000' size='5'><b>Go</b></font>";
    if (isPassage) {
        m_editing->Execute("insertHTML", words);
    } else {
        auto* const data = new QMimeData;
        data->setHtml(words);
        QApplication::clipboard()->setMimeData(data);
        QTest::keySequence(m_view->focusProxy(), QKeySequence::Paste);
    }
    QTRY_VERIFY((settle(), m_editing->IsModified()));
    // Going to the start of the line and back makes the page choose anew which looks count at the
    // end, which is where the red letters are closest.
    if (isLeft) {
        QTest::keySequence(m_view->focusProxy(), QKeySequence::MoveToStartOfLine);
        QTest::keySequence(m_view->focusProxy(), QKeySequence::MoveToEndOfLine);
    }
    QTest::keyClicks(m_view->focusProxy(), "on");
    QTRY_VERIFY(html().contains("on"));
    // Walks through the text nodes, 4 being NodeFilter.SHOW_TEXT, up to the first one with the
    // word, and joins the colour, size and weight that its parent is shown with. Computed values
    // are compared, so it doesn't matter by which tags they came about.
    const auto looks = [this](const QString& word) {
        return evaluate(*m_view, QString("{ const walker = document.createTreeWalker(getTextElement(), 4); let node;"
                                         "do node = walker.nextNode(); while (!node.data.includes('%1'));"
                                         "const { color, fontSize, fontWeight } = getComputedStyle(node.parentElement);"
                                         "[color, fontSize, fontWeight].join() }")
                                     .arg(word))
            .toString();
    };
    QCOMPARE(looks("on"), looks("Peace"));
    // Without this the comparison above would prove nothing: it would hold as well if the paste
    // had lost its looks.
    QVERIFY(looks("Go") != looks("Peace"));
}

void PastingTest::whatIsWrittenBehindALinePastedAtAHeadingIsNoHeading()
{
    m_editing->ShowText("<h2>one</h2><p>two</p>");
    QVERIFY(settle());
    // Behind "one", at the end of the heading.
    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('h2').firstChild, 3)");
    auto* const data = new QMimeData;
    data->setHtml("<h3>new</h3><p>text</p>");
    QApplication::clipboard()->setMimeData(data);
    QTest::keySequence(m_view->focusProxy(), QKeySequence::Paste);
    QTRY_VERIFY(html().contains("text"));
    QTest::keyClicks(m_view->focusProxy(), "s");
    // The pasted heading stands as a line of its own instead of joining "one", and the s shows
    // that writing goes on in the last pasted paragraph, not in a heading.
    QTRY_COMPARE(html(), "<h2>one</h2><h3>new</h3><p>texts</p><p>two</p>");
}

void PastingTest::wordsStandInTheLineOfAQuotation()
{
    m_editing->ShowText("<blockquote><p>Go to the city</p></blockquote>");
    QVERIFY(settle());
    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('p').firstChild, 5)");
    m_editing->Execute("insertHTML", " <b>now</b>");
    // No slash may stand between "Go to" and the bold word, so no element is closed there: the
    // words are still in the same paragraph. Which blanks or spans the page puts around them is
    // left open.
    QVERIFY2(html().contains(QRegularExpression("^<blockquote><p>Go to[^/]*<b>now</b>.*the city.*</p></blockquote>$")),
             qPrintable(html()));
}

void PastingTest::wordsOfATextGoElsewhereInItInItsLetters()
{
    const QString line = "<p style=\"font-size: 11pt; font-family: Arial;\">%1</p>";
    m_editing->ShowText(line.arg("one two") + line.arg("three"));
    QVERIFY(settle());
    // Marks letters 4 to 7 of the first line, "two".
    evaluate(*m_view, "document.getSelection().setBaseAndExtent(getTextElement().firstChild.firstChild, 4, "
                      "getTextElement().firstChild.firstChild, 7)");
    QTest::keySequence(m_view->focusProxy(), QKeySequence::Copy);
    QVERIFY(settle());
    QTest::keySequence(m_view->focusProxy(), QKeySequence::MoveToEndOfDocument);
    QTest::keySequence(m_view->focusProxy(), QKeySequence::Paste);
    // Copied words bring size and font along. Both are those of the line in which they land, so no
    // span may be left around them.
    QTRY_COMPARE(html(), line.arg("one two") + line.arg("threetwo"));

    auto* const data = new QMimeData;
    data->setHtml("<b style='font-size: 16px'>four</b>");
    QApplication::clipboard()->setMimeData(data);
    QTest::keySequence(m_view->focusProxy(), QKeySequence::Paste);
    QTRY_VERIFY(html().contains("four"));
    // Typed behind words of another size, the letters have to return to that of the line.
    QTest::keyClicks(m_view->focusProxy(), "five");
    QTRY_VERIFY(html().contains("five"));
    // Finds the first leaf with the word and asks for the size of its parent. A leaf such as a
    // line break has no data, hence the question mark.
    const auto sizeOf = [this](const QString& word) {
        return evaluate(*m_view, QString("getPixels(getLeaves(getTextElement()).find(leaf => leaf.data?.includes('%1'))"
                                         ".parentElement)")
                                     .arg(word));
    };
    QCOMPARE(sizeOf("five"), sizeOf("three"));
}

void PastingTest::aPastedBoxKeepsItsColours()
{
    evaluate(*m_view, "document.getSelection().collapseToEnd()");
    // A new line below "Peace", so that the box doesn't come into the midst of a line with words.
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Return);
    auto* const data = new QMimeData;
    data->setHtml("<div style='border: 2px solid; padding: 8px; background: #123456; color: #ffffff'>Remember</div>");
    QApplication::clipboard()->setMimeData(data);
    QTest::keySequence(m_view->focusProxy(), QKeySequence::Paste);
    QTRY_VERIFY(html().contains("Remember"));
    // Written right behind the word, these letters have to end up within the box, which the
    // closing tag behind them shows.
    QTest::keyClicks(m_view->focusProxy(), "ed");
    QTRY_VERIFY2(html().contains("Remembered</div>"), qPrintable(html()));
    // The ground #123456 as the page writes it: 0x12 is 18, 0x34 is 52, 0x56 is 86.
    QVERIFY2(html().contains("rgb(18, 52, 86)"), qPrintable(html()));

    // Who writes on there has the colour that he chooses.
    m_editing->ShowText("<div style=\"padding: 8px; background: beige; color: navy;\">Remember</div>");
    QVERIFY(settle());
    QTest::keyClicks(m_view->focusProxy(), " the morning in which we sang in the oldest ");
    // With nothing marked, the colour applies to what is typed next, and the box's own navy
    // mustn't push it aside.
    m_editing->Execute("foreColor", "#ff0000");
    QTest::keyClicks(m_view->focusProxy(), "x");
    QVERIFY2(html().contains("#ff0000"), qPrintable(html()));
}

void PastingTest::writingGoesOnBehindWhatWasPastedFirst()
{
    m_editing->Execute("bold");
    QApplication::clipboard()->setText("b ");
    // "Peace" is marked from the start, so bold applies to it. The key then puts the caret before
    // its first letter.
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Left);
    QTest::keySequence(m_view->focusProxy(), QKeySequence::Paste);
    // Both ways of writing the blank are accepted here, as the letter that follows settles it:
    // then a plain one is expected.
    QTRY_VERIFY2(html().contains("b&nbsp;Peace") || html().contains("b Peace"), qPrintable(html()));
    QTest::keyClicks(m_view->focusProxy(), "c");
    QTRY_COMPARE(html(), "<p id=\"first\"><b>b cPeace</b></p>");
}

void PastingTest::whoPastesNothingWritesOnAsHeChooses()
{
    // Data without any format: the clipboard has something, but nothing that could be pasted.
    QApplication::clipboard()->setMimeData(new QMimeData);
    QTest::keyClicks(m_view->focusProxy(), "ggg");
    m_editing->Execute("paste");
    QVERIFY(settle());
    evaluate(*m_view, "document.getSelection().selectAllChildren(document.querySelector('p'))");
    m_editing->Execute("bold");
    // The paste that brought nothing mustn't be left waiting, or what it has in store would get in
    // the way of the bold that comes after it.
    QTRY_COMPARE(html(), "<p id=\"first\"><b>ggg</b></p>");
}

void PastingTest::linesMayBreakAtEachBlankThatIsTyped()
{
    // This no-break space was set by the writer and has to survive, while those that a browser
    // makes of typed blanks may not.
    m_editing->ShowText("<p>10&nbsp;km</p>");
    QVERIFY(settle());
    // Plain text is there each time and HTML just if it is given, as programs offer both or the
    // plain one alone.
    const auto paste = [this](const QString& html, const QString& plain) {
        auto* const data = new QMimeData;
        if (!html.isEmpty())
            data->setHtml(html);
        data->setText(plain);
        QApplication::clipboard()->setMimeData(data);
        QTest::keySequence(m_view->focusProxy(), QKeySequence::Paste);
        QVERIFY(settle());
    };
    const auto write = [this](const QString& text) { QTest::keyClicks(m_view->focusProxy(), text); };
    write(" is ");
    paste("<span>created</span>", "created");
    write(" and ");
    paste({}, "plain");
    // Switches bold on for one word and off again, so blanks at the border between two looks are
    // tried as well.
    m_editing->Execute("bold");
    write(" bold");
    m_editing->Execute("bold");
    write(" end");
    QCOMPARE(html(), "<p>10&nbsp;km is created and plain<b> bold</b> end</p>");
    write(" ");
    paste("<i>new</i>", "new");
    // The state after Redo has to be the same down to the blanks, so it is noted before both
    // steps.
    const QString pasted = html();
    m_editing->Execute("undo");
    m_editing->Execute("redo");
    QVERIFY(settle());
    QCOMPARE(html(), pasted);
    // Takes back the pasted word alone. The blank typed before it stays, plain, and "last" follows
    // it.
    m_editing->Execute("undo");
    write("last");
    QCOMPARE(html(), "<p>10&nbsp;km is created and plain<b> bold</b> end last</p>");
}

void PastingTest::aLineIsPastedWithItsEnd_data()
{
    QTest::addColumn<QString>("place"); // from where to where
    QTest::addColumn<QString>("html");
    QTest::addColumn<QString>("plain");
    QTest::addColumn<QString>("expected");
    // Each place is written as the four arguments of setBaseAndExtent, with the lines called one,
    // two and three. The X in the result is typed after the paste: over a line it stands behind
    // "new", as that line had its end already, while in the other places the end of the pasted
    // line makes a new one for it.
    const char* const places[][3] = {
        {"over a line", "two, 0, three, 0", "<p>one</p><p>newX</p><p>three</p>"},
        {"over the last line", "three, 0, three, 1", "<p>one</p><p>two</p><p>newX</p>"},
        {"before a line", "three, 0, three, 0", "<p>one</p><p>two</p><p>new</p><p>Xthree</p>"},
        {"in a line", "three.firstChild, 2, three.firstChild, 2", "<p>one</p><p>two</p><p>thnew</p><p>Xree</p>"},
        {"at the end", "three, 1, three, 1", "<p>one</p><p>two</p><p>threenew</p><p>X</p>"}};
    // Six ways in which a copied line says that its end belongs to it, mostly by an empty line
    // behind it. The empty HTML stands for plain text, where the line end says it. All have to
    // give the same result, so each is tried at each of the five places.
    const char* const forms[][2] = {{"own", "<p>new</p><p></p>"},
                                    {"plain", ""},
                                    {"of a browser", "<p>new</p><br class=\"Apple-interchange-newline\">"},
                                    {"above a list", "<p>new</p><ul><li></li></ul>"},
                                    {"above a heading", "<p>new</p><h2></h2>"},
                                    {"of a word processor", "<p>new</p>\n<p><br/>\n\n</p>"}};
    for (const auto& [form, html] : forms)
        for (const auto& [name, place, expected] : places)
            QTest::addRow("%s %s", form, name) << place << html << "new\n" << expected;
    // Behind a table the X can't go on in the same line, so it gets a paragraph of its own before
    // "three".
    QTest::addRow("a table over a line")
        << places[0][1] << "<table><tbody><tr><td>new</td></tr></tbody></table>"
        << "new\n"
        << "<p>one</p><table><tbody><tr><td>new</td></tr></tbody></table><p>X</p><p>three</p>";
    // The result is that of the paragraphs, as the test turns items into paragraphs and takes the
    // lists off before it compares.
    QTest::addRow("in a list") << places[0][1] << "<ul><li>new</li><li></li></ul>"
                               << "new\n"
                               << places[0][2];
}

void PastingTest::aLineIsPastedWithItsEnd()
{
    QFETCH(QString, place);
    QFETCH(QString, html);
    QFETCH(QString, plain);
    // Both the opening and the closing tag end with "li>" or "div>", so one replacement serves for
    // both, and one expected text for lines of any kind.
    static const QRegularExpression blocks("(div|li)>");
    static const QRegularExpression lists("</?ul>");
    QString text = "<p>one</p><p>two</p><p>three</p>";
    if (html.startsWith("<ul>"))
        text = "<ul>" + text.replace("p>", "li>") + "</ul>";
    m_editing->ShowText(text);
    QVERIFY(settle());
    // Hands the three lines to a function under the names that the row's place uses.
    evaluate(*m_view, "isLineClicked = true; (([one, two, three]) => document.getSelection().setBaseAndExtent(" +
                          place + "))(document.querySelectorAll('p, li'))");
    auto* const data = new QMimeData;
    if (!html.isEmpty())
        data->setHtml(html);
    data->setText(plain);
    QApplication::clipboard()->setMimeData(data);
    QTest::keySequence(m_view->focusProxy(), QKeySequence::Paste);
    QTRY_VERIFY((settle(), m_editing->IsModified()));
    QTest::keyClicks(m_view->focusProxy(), "X");
    QTRY_VERIFY(this->html().contains("X"));
    QTEST(this->html().replace(blocks, "p>").remove(lists), "expected");
    // The X is one step, the pasted line with its end the other.
    for (int i = 0; i < 2; ++i)
        m_editing->Execute("undo");
    QCOMPARE(this->html(), text);
}

void PastingTest::theLastLineMovesAsAnother()
{
    // When the last line is taken out and put before the first, an empty one is left at the end,
    // just as the line end of any other would have gone with it.
    for (const auto& [text, moved] :
         {std::pair("<p>one</p><p>two</p>", "<p>two</p><p>one</p><p><br></p>"),
          std::pair("<ul><li>one</li><li>two</li></ul>", "<ul><li>two</li><li>one</li><li><br></li></ul>")}) {
        m_editing->ShowText(text);
        QVERIFY(settle());
        evaluate(*m_view, "isLineClicked = true; (([one, two]) => document.getSelection().setBaseAndExtent("
                          "two.firstChild, 0, two.firstChild, 3))(document.querySelectorAll('p, li'))");
        QTest::keySequence(m_view->focusProxy(), QKeySequence::Cut);
        // The page has to have cut the line before the caret is set, or the script would find the
        // old lines.
        QTRY_VERIFY((settle(), !html().contains("two")));
        evaluate(*m_view, "document.getSelection().collapse(document.querySelector('p, li').firstChild, 0)");
        QTest::keySequence(m_view->focusProxy(), QKeySequence::Paste);
        QTRY_COMPARE((settle(), html()), moved);
    }
}

void PastingTest::aPassageHasItsLinesForItself()
{
    const QString passage = "<b>Mark 4:1</b><br>And he";
    // In a line with words the passage begins its own, an empty line it replaces, and in an item
    // it is set off by line breaks, as another item would get a number. The word typed afterwards
    // shows where writing goes on: below, but within the item right behind it.
    for (const auto& [text, result] :
         {std::pair("<div>See </div>", "<div>See </div><div><b>Mark 4:1</b><br>And he</div><div>on</div>"),
          std::pair("<div><br></div>", "<div><b>Mark 4:1</b><br>And he</div><div>on</div>"),
          std::pair("<ol><li>Who?</li></ol>", "<ol><li>Who?<br><b>Mark 4:1</b><br>And heon</li></ol>")}) {
        m_editing->ShowText(text);
        QVERIFY(settle());
        evaluate(*m_view, "goToEnd()");
        m_editing->Execute("insertPassage", passage);
        QVERIFY(settle());
        type("on");
        QCOMPARE(html(), result);
    }

    // As the program copies it.
    m_editing->ShowText("<div>See </div>");
    QVERIFY(settle());
    evaluate(*m_view, "goToEnd()");
    auto* const copied = new QMimeData;
    // The class and the white space around the passage are there in the copy and must not show in
    // the text, nor be taken for another line.
    copied->setHtml("<meta charset=utf-8>\n<div class=\"passage\">\n" + passage + "   \n\n</div>\n");
    QApplication::clipboard()->setMimeData(copied);
    QTest::keySequence(m_view->focusProxy(), QKeySequence::Paste);
    QTRY_VERIFY((settle(), m_editing->IsModified()));
    QTest::keyClicks(m_view->focusProxy(), "on");
    QCOMPARE(html(), "<div>See </div><div><div><b>Mark 4:1</b><br>And he</div></div><div>on</div>");

    // The book's paragraphs are set in, his own aren't.
    m_editing->ShowText("<div>See</div>");
    QVERIFY(settle());
    evaluate(*m_view, "goToEnd()");
    m_editing->Execute("insertPassage", "<p style=\"text-indent: 16px\">And</p><p style=\"text-indent: 16px\">he</p>");
    QVERIFY(settle());
    type("on");
    // The new line has no indent, though the paragraph right before it has.
    QVERIFY2(html().endsWith(">he</p><div>on</div></div>"), qPrintable(html()));

    // What he writes behind it has the distances of his other lines.
    m_editing->ShowText("<p>See</p>");
    QVERIFY(settle());
    evaluate(*m_view, "goToEnd()");
    m_editing->Execute("insertPassage", passage);
    QVERIFY(settle());
    type("on");
    QCOMPARE(html(), "<p>See</p><p><b>Mark 4:1</b><br>And he</p><p>on</p>");

    // Each is one step of Undo.
    m_editing->ShowText("<div>See</div>");
    QVERIFY(settle());
    evaluate(*m_view, "goToEnd()");
    for (int i = 0; i < 3; ++i)
        m_editing->Execute("insertPassage", passage);
    QCOMPARE(html().count("Mark"), 3);
    for (int i = 0; i < 3; ++i) {
        m_editing->Execute("undo");
        QVERIFY(settle());
    }
    QCOMPARE(html(), "<div>See</div>");

    // In the midst of others, it stays one, and what stands around it what it was.
    for (const auto& [text, result] :
         {std::pair("<blockquote>Go on</blockquote>",
                    "<blockquote>Go</blockquote><blockquote><b>Mark 4:1</b><br>And he</blockquote>"
                    "<blockquote>now on</blockquote>"),
          std::pair("<h2>Go on</h2>", "<h2>Go</h2><p><b>Mark 4:1</b><br>And he</p><h2>now on</h2>")}) {
        m_editing->ShowText(text);
        QVERIFY(settle());
        // The first leaf is the text itself, and 2 is behind "Go".
        evaluate(*m_view, "document.getSelection().collapse(getLeaves(getTextElement())[0], 2)");
        m_editing->Execute("insertPassage", passage);
        QVERIFY(settle());
        // What follows the place keeps its own kind: "now" is written before " on", in a quotation
        // or a heading again. The passage in the midst of the heading becomes a paragraph.
        type("now");
        QCOMPARE(html(), result);
    }

    // In the midst of a sentence, one step of Undo joins that again.
    m_editing->ShowText("<p>and if you go</p>");
    QVERIFY(settle());
    // Behind the seven letters of "and if ", so the paragraph is split in two.
    evaluate(*m_view, "document.getSelection().collapse(document.querySelector('p').firstChild, 7)");
    m_editing->Execute("insertPassage", passage);
    QVERIFY(settle());
    QVERIFY(html().contains("Mark 4:1"));
    m_editing->Execute("undo");
    QTRY_COMPARE(html(), "<p>and if you go</p>");
    m_editing->Execute("redo");
    QTRY_VERIFY2(html().contains("Mark 4:1"), qPrintable(html()));
}

void PastingTest::cellsGoIntoCells_data()
{
    // The number counts through both rows: 0 is Psalm, 1 is Tom, 2 and 3 are the empty cells
    // below. In the expected text a comma parts cells and a semicolon rows, so ",": two empty
    // cells.
    QTest::addColumn<int>("cell");
    QTest::addColumn<QString>("pasted");
    QTest::addColumn<QString>("text"); // of the rows
    QTest::newRow("into empty ones") << 2 << "<table><tr><td>Hymn</td><td>Ann</td></tr></table>"
                                     << "Psalm,Tom;Hymn,Ann";
    // The row has words already, so the pasted one can't fill it and is put in before it.
    QTest::newRow("as a row between others") << 1 << "<table><tr><td>Hymn</td><td>Ann</td></tr></table>"
                                             << "Hymn,Ann;Psalm,Tom;,";
    QTest::newRow("one") << 3 << "<table><tr><td>Ann</td></tr></table>"
                         << "Psalm,Tom;,Ann";
    // A single cell gives its words to the cell with the caret and needs no room of its own.
    QTest::newRow("one, at words") << 1 << "<table><tr><td>Old</td></tr></table>"
                                   << "Psalm,OldTom;,";
    // Two cells below each other can't go into a column whose first cell is taken. They come as
    // lines into the one cell, before "Psalm".
    QTest::newRow("a column without room") << 0 << "<table><tr><td>A</td></tr><tr><td>B</td></tr></table>"
                                           << "A\nBPsalm,Tom;,";
    // A title has no place within a row, so the whole table comes as text: the title, then the
    // cells with a tab between them.
    QTest::newRow("with a title") << 2 << "<table><caption>Songs</caption><tr><td>Hymn</td><td>Ann</td></tr></table>"
                                  << "Psalm,Tom;Songs\nHymn\tAnn,";
    QTest::newRow("words") << 2 << "Ann"
                           << "Psalm,Tom;Ann,";
}

void PastingTest::cellsGoIntoCells()
{
    QFETCH(int, cell);
    QFETCH(QString, pasted);
    const QString before = "<table><tbody><tr><td>Psalm</td><td>Tom</td></tr>"
                           "<tr><td><br></td><td><br></td></tr></tbody></table>";
    m_editing->ShowText(before);
    QVERIFY(settle());
    evaluate(*m_view, QString("document.getSelection().collapse(document.querySelectorAll('td')[%1], 0)").arg(cell));
    auto* const data = new QMimeData;
    data->setHtml(pasted);
    QApplication::clipboard()->setMimeData(data);
    m_editing->Execute("paste");
    const auto rows = [this] {
        // Reads the table as the reader sees it. The line break in an empty cell is trimmed away
        // and gives nothing between the commas.
        return evaluate(*m_view, "[...document.querySelector('table').rows]"
                                 ".map(row => [...row.cells].map(cell => cell.innerText.trim()).join()).join(';')");
    };
    QFETCH(QString, text);
    QTRY_COMPARE(rows(), text);
    // One step, even where several cells were filled or a row was added.
    m_editing->Execute("undo");
    QTRY_COMPARE(rows(), "Psalm,Tom;,");
}

void PastingTest::rowsKeepTheirColumns_data()
{
    // The cells are counted through the table: 0 to 2 in the first row, 3 to 5 in the second, 6
    // and 7 in the third, which has just two of its own, as cell 3 reaches into it. A result such
    // as "10:20/2" is a cell over two rows.
    QTest::addColumn<int>("first"); // of the marked cells
    QTest::addColumn<int>("last");
    QTest::addColumn<QString>("act");  // keys, or what is pasted
    QTest::addColumn<QString>("text"); // of the rows, with the number of rows over which a cell reaches
    // The tab leaves the last cell, for which a new row is made. It gets three cells, as the cell
    // reaching down from the second row ends above it.
    QTest::newRow("a new one") << 7 << 7 << "\tx"
                               << "10:10,Hymn,all;10:20/2,Organ,;Blessing,;x,,";
    // The row goes in which the cell begins, but the one below still needs something in its first
    // column. An empty cell takes that place, so "Blessing" stays in the second.
    QTest::newRow("the one where a cell begins, deleted") << 3 << 5 << "\b\b"
                                                          << "10:10,Hymn,all;,Blessing,";
    // Here the lower row goes, so the cell reaches over one row less and is a plain one.
    QTest::newRow("the one where it ends, deleted") << 6 << 7 << "\b\b"
                                                    << "10:10,Hymn,all;10:20,Organ,";
    QTest::newRow("pasted before it") << 3 << 3 << "<tr><td>10:15</td><td>Psalm</td><td>Ann</td></tr>"
                                      << "10:10,Hymn,all;10:15,Psalm,Ann;10:20/2,Organ,;Blessing,";
    // Put in between the two rows that the cell spans: it reaches over three now, and the new row
    // brings just two cells.
    QTest::newRow("pasted beside it") << 6 << 6 << "<tr><td>Psalm</td><td>Ann</td></tr>"
                                      << "10:10,Hymn,all;10:20/3,Organ,;Psalm,Ann;Blessing,";
    QTest::newRow("pasted with such a cell")
        << 0 << 0 << "<tr><td rowspan=2>10:00</td><td>Bells</td><td>Tom</td></tr><tr><td>Psalm</td><td>Ann</td></tr>"
        << "10:00/2,Bells,Tom;Psalm,Ann;10:10,Hymn,all;10:20/2,Organ,;Blessing,";
    // Two cells below each other fill 5 and 7. Counted by their place within the row these are the
    // third and the second, so the columns have to be told by what reaches into them.
    QTest::newRow("into the empty cells of a column") << 5 << 5 << "<tr><td>Ruth</td></tr><tr><td>Ben</td></tr>"
                                                      << "10:10,Hymn,all;10:20/2,Organ,Ruth;Blessing,Ben";
}

/// Some cells reach over several rows.
void PastingTest::rowsKeepTheirColumns()
{
    m_editing->ShowText("<table><tbody><tr><td>10:10</td><td>Hymn</td><td>all</td></tr>"
                        "<tr><td rowspan=\"2\">10:20</td><td>Organ</td><td><br></td></tr>"
                        "<tr><td>Blessing</td><td><br></td></tr></tbody></table>");
    QVERIFY(settle());
    const QString before = html();
    QFETCH(int, first);
    QFETCH(int, last);
    evaluate(*m_view, QString("{ const cells = document.querySelectorAll('td');"
                              "document.getSelection().setBaseAndExtent(cells[%1], 0, cells[%2], 0); }")
                          .arg(first)
                          .arg(last));
    QFETCH(QString, act);
    // What begins with a tag is rows to be pasted, for which the table is added here. Anything
    // else is typed, with \t and \b as the keys Tab and Backspace.
    if (act.startsWith('<')) {
        auto* const data = new QMimeData;
        data->setHtml("<table>" + act + "</table>");
        QApplication::clipboard()->setMimeData(data);
        m_editing->Execute("paste");
    } else {
        QTest::keyClicks(m_view->focusProxy(), act);
    }
    const auto rows = [this] {
        return evaluate(*m_view,
                        "[...document.querySelector('table').rows].map(row => [...row.cells].map(cell =>"
                        "cell.innerText.trim() + (cell.rowSpan > 1 ? `/${cell.rowSpan}` : '')).join()).join(';')");
    };
    QFETCH(QString, text);
    QTRY_COMPARE(rows(), text);
    // Typing takes more steps than pasting, so steps are taken back until the table is as before,
    // three at most.
    for (int i = 0; i < 3 && html() != before; ++i) {
        m_editing->Execute("undo");
        QVERIFY(settle());
    }
    QCOMPARE(html(), before);
}

void PastingTest::pastedLinesAreOfTheirOwnKind_data()
{
    // "chosen" is a call on the page's selection. An empty "html" means that the lines are offered
    // as plain text alone, "new" and "text".
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("chosen");
    QTest::addColumn<QString>("html");
    QTest::addColumn<QString>("expected");
    const QString list = "<ol><li>one</li><li>two</li></ol><p>three</p>", heading = "<h2>one</h2><p>two</p>";
    const QString all = "selectAllChildren(getTextElement())";
    const QString lines = "<p>new</p><p>text</p>";
    QTest::newRow("for a list") << list << all << lines << lines;
    QTest::newRow("plain, for a list") << list << all << "" << lines; // the text has paragraphs
    QTest::newRow("for a heading") << heading << all << lines << lines;
    // The mark runs from the heading to the very start of the next paragraph. That one is touched
    // but not marked, so "two" has to stay.
    QTest::newRow("for a clicked heading") << heading
                                           << "setBaseAndExtent(document.querySelector('h2').firstChild, 0, "
                                              "document.querySelector('p'), 0)"
                                           << lines << lines + "<p>two</p>";
    // An emptied heading is still a heading to the page. Lines pasted there take its place and
    // don't become headings themselves.
    const QString emptied = "<h2><br></h2><p>two</p>", inHeading = "collapse(document.querySelector('h2'), 0)";
    QTest::newRow("in an emptied heading") << emptied << inHeading << lines << lines + "<p>two</p>";
    QTest::newRow("plain, in an emptied heading") << emptied << inHeading << "" << lines + "<p>two</p>";
    // Plain lines have no kind of their own, so in a list they become items. The first one gets an
    // item too and isn't joined to "one".
    QTest::newRow("plain, in a list") << list << "collapse(document.querySelector('li').firstChild, 3)"
                                      << ""
                                      << "<ol><li>one</li><li>new</li><li>text</li><li>two</li></ol><p>three</p>";
    QTest::newRow("plain, for an item") << list << "selectAllChildren(document.querySelector('li'))"
                                        << ""
                                        << "<ol><li>new</li><li>text</li><li>two</li></ol><p>three</p>";
    const QString row = "<table><tbody><tr><td>one%1</td><td>two</td></tr></tbody></table>";
    // In a cell the first line goes on behind "one" and the second gets a div, as a new line in a
    // cell has no paragraph to follow.
    QTest::newRow("plain, in a cell") << row.arg("") << "collapse(document.querySelector('td').firstChild, 3)"
                                      << "" << row.arg("new<div>text</div>");
}

void PastingTest::pastedLinesAreOfTheirOwnKind()
{
    QFETCH(QString, text);
    QFETCH(QString, chosen);
    QFETCH(QString, html);
    m_editing->ShowText(text);
    QVERIFY(settle());
    evaluate(*m_view, "document.getSelection()." + chosen);
    auto* const data = new QMimeData;
    if (!html.isEmpty())
        data->setHtml(html);
    // Programs that offer HTML offer plain text too, so it is there in each row, and has to be
    // passed over where there is HTML.
    data->setText("new\ntext");
    QApplication::clipboard()->setMimeData(data);
    QTest::keySequence(m_view->focusProxy(), QKeySequence::Paste);
    QTRY_VERIFY((settle(), m_editing->IsModified()));
    QTEST(this->html(), "expected");
    m_editing->Execute("undo"); // one step, however many the engine took
    QCOMPARE(this->html(), text);
    m_editing->Execute("redo");
    // Redo has to lead to the same text as the paste, with the kinds of the lines put right as
    // well.
    QTEST(this->html(), "expected");
}

void PastingTest::linesOfANoteHaveNoGapsAmongThoseThatHaveNone()
{
    m_editing->ShowText("<p>one</p><p align=\"center\">two</p>");
    QTest::keySequence(m_view->focusProxy(), QKeySequence("Ctrl+A"));
    m_editing->Execute("copy");
    QVERIFY(settle());
    // The lines were copied as paragraphs. In a text of divs they have to become divs, as a
    // browser leaves gaps around paragraphs; what else they have, such as being centred, stays.
    for (const QString line : {"p", "div"}) {
        m_editing->ShowText(QString("<%1>three</%1>").arg(line));
        QVERIFY(settle());
        QTest::keySequence(m_view->focusProxy(), QKeySequence("Ctrl+A"));
        QTest::keySequence(m_view->focusProxy(), QKeySequence::Paste);
        QTRY_COMPARE((settle(), html()), QString("<%1>one</%1><%1 align=\"center\">two</%1>").arg(line));
    }
}

void PastingTest::aListOfAWordProcessorBecomesAnother_data()
{
    QTest::addColumn<QString>("end"); // of each line
    QTest::addColumn<bool>("isPasted");
    // Three kinds of elements without words at the end of a line. Such things stand between the
    // item's text and the list within it.
    for (const char* const end : {"<o:p></o:p>", "<b><i></i></b>", "<a name=\"x\"></a>"}) {
        QTest::addRow("%s pasted", end) << end << true;
        QTest::addRow("%s kept by an earlier version", end) << end << false;
    }
}

void PastingTest::aListOfAWordProcessorBecomesAnother()
{
    QFETCH(QString, end);
    QFETCH(bool, isPasted);
    const QString html =
        QString("<p>Before</p><ol><li>one%1<ul><li>a%1</li><li>b%1</li></ul></li><li>two%1</li></ol>").arg(end);
    // The same HTML comes in by two ways, pasted or as a text that was kept like that, so putting
    // it right while pasting wouldn't be enough.
    m_editing->ShowText(isPasted ? "" : html);
    QVERIFY(settle());
    if (isPasted) {
        auto* const data = new QMimeData;
        data->setHtml(html);
        QApplication::clipboard()->setMimeData(data);
        QTest::keySequence(m_view->focusProxy(), QKeySequence::Paste);
        QTRY_VERIFY((settle(), m_editing->IsModified()));
    }
    evaluate(*m_view, "document.getSelection().selectAllChildren(getTextElement())");
    m_editing->Execute("insertOrderedList");
    QVERIFY(settle());
    // "Before" was the paragraph above the list. That it is an item now shows that the command
    // worked on the whole of what was marked.
    QTRY_VERIFY2(this->html().contains("<li>Before</li>"), qPrintable(this->html()));
}

void PastingTest::picturesOfAWordProcessorArePasted()
{
    const QTemporaryDir folder;
    // The blank in the name makes the address differ from the path: it is written as %20 and has
    // to be turned back before the file is found.
    const QString file = folder.filePath("a map.png");
    QVERIFY(QImage(2, 2, QImage::Format_RGB32).save(file));
    auto* const data = new QMimeData;
    data->setHtml("<p>See <img src='" + QUrl::fromLocalFile(file).toEncoded() + "'></p>");
    QApplication::clipboard()->setMimeData(data);
    m_editing->Execute("paste");
    QTRY_VERIFY2(html().contains("See <img src=\"data:image/png;base64,"), qPrintable(html()));
}

void PastingTest::copiedFilesOfPicturesArePasted()
{
    const QTemporaryDir folder;
    const QString file = folder.filePath("a map.png");
    QVERIFY(QImage(2, 2, QImage::Format_RGB32).save(file));
    auto* const data = new QMimeData;
    data->setUrls({QUrl::fromLocalFile(file)});
    QApplication::clipboard()->setMimeData(data);
    m_editing->Execute("paste");
    QTRY_VERIFY2(html().contains("<img src=\"data:image/png;base64,"), qPrintable(html()));
    // The name of the file mustn't come along as words. A copied file may be offered as text as
    // well.
    QVERIFY2(!html().contains("a map"), qPrintable(html()));
}

void PastingTest::filesOfPicturesAreDropped()
{
    const QTemporaryDir folder;
    const QString file = folder.filePath("a map.png");
    QVERIFY(QImage(2, 2, QImage::Format_RGB32).save(file));
    // Events of a drag don't take the data over as the clipboard does, so it can live here and is
    // gone with the function.
    QMimeData data;
    data.setUrls({QUrl::fromLocalFile(file)});
    // The address in the HTML would have to be fetched. The file lies ready and has to be
    // preferred.
    data.setHtml("<img src='https://x/a.png'>"); // as from a page
    m_view->resize(400, 300);
    QTRY_COMPARE(evaluate(*m_view, "innerHeight"), 300);
    // The caret stands after "Pe", while the drop comes at the lower right. The picture has to go
    // where it is dropped, behind "Peace", and not to the caret.
    evaluate(*m_view, "document.getSelection().collapse(first.firstChild, 2)");
    const QPoint behind(m_view->width() - 5, m_view->height() - 5);
    // A drop is taken just from a widget that has accepted the drag, so the entering comes first.
    QDragEnterEvent enter(behind, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(m_view.get(), &enter);
    QVERIFY(enter.isAccepted());
    QDropEvent drop(behind, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(m_view.get(), &drop);
    QTRY_VERIFY2(html().startsWith("<p id=\"first\">Peace<img src=\"data:image/png;base64,"), qPrintable(html()));
}

void PastingTest::theReaderWritesOnWhilePicturesAreRead_data()
{
    QTest::addColumn<bool>("isGivenUp");
    QTest::newRow("and waits") << false;
    QTest::newRow("and gives up") << true;
}

void PastingTest::theReaderWritesOnWhilePicturesAreRead()
{
    QFETCH(bool, isGivenUp);
    const QTemporaryDir folder;
    const QString file = folder.filePath("a.png");
    QVERIFY(QImage(2, 2, QImage::Format_RGB32).save(file));
    auto* const data = new QMimeData;
    data->setUrls({QUrl::fromLocalFile(file)});
    QApplication::clipboard()->setMimeData(data);
    m_editing->Execute("paste");
    // This first paste shows that the file can be read at all, and the threads that read pictures
    // are there for the next step.
    QTRY_VERIFY2(html().contains("<img src="), qPrintable(html()));

    auto* const readers = qApp->findChild<QThreadPool*>();
    QVERIFY(readers);
    // With one thread, the task below keeps all reading waiting until the semaphore is released.
    // So it is the test that decides when the disk answers.
    readers->setMaxThreadCount(1);
    const auto disk = std::make_shared<QSemaphore>();
    readers->start([disk] { disk->acquire(); }); // takes its time
    // If a check fails, the thread would otherwise wait on without end. The semaphore is shared
    // with the task, so it lasts as long as either needs it, and a second release does no harm, as
    // just one is waited for.
    const auto end = qScopeGuard([disk] { disk->release(); });
    // Shared as well, as the text is handed to keep() at a time that the editor chooses.
    const auto stored = std::make_shared<QString>();
    const auto keep = [stored](const QString& text, const QString&, bool) {
        *stored = text;
        return QString();
    };
    m_editing->ShowText({.read = [] { return QString("<p>See:</p>"); }, .keep = keep});
    QVERIFY(settle());
    QTest::keySequence(m_view->focusProxy(), QKeySequence::Paste);
    QTest::keyClicks(m_view->focusProxy(), "and read");
    // Another text is shown while the picture of the first is still to come, and that one has to
    // be kept first.
    m_editing->ShowText("<p>Another</p>");

    const auto findProgress = [this] { return m_view->findChild<CProgressWnd*>(); };
    QTRY_VERIFY(findProgress());
    // Nothing is stored as long as the picture is outstanding, or the text would be kept without
    // it.
    QVERIFY(stored->isEmpty());
    // The button of the progress window ends the waiting. The text is then kept with what is
    // there, and without the picture.
    if (isGivenUp)
        findProgress()->findChild<QPushButton*>()->click();
    disk->release();
    QVERIFY(settle());
    static const QRegularExpression source("\"data:[^\"]*\"");
    QCOMPARE(stored->replace(source, "x").replace("&nbsp;", " "),
             isGivenUp ? "<p>See:and read</p>" : "<p>See:<img src=x>and read</p>");
    QTRY_VERIFY(!findProgress());
}

/// As they are, a folder of them would stop the page.
void PastingTest::photosOfACameraFitIntoTheText()
{
    const QTemporaryDir folder;
    const QString photo = folder.filePath("a.jpg");
    const QString damaged = folder.filePath("b.jpg");
    QImage noise(4000, 3000, QImage::Format_RGB32);
    // Noise can't be compressed, so the file is about as large as a photo can be. The fixed seed
    // makes it the same in each run.
    QRandomGenerator(1).fillRange(reinterpret_cast<quint32*>(noise.bits()), noise.width() * noise.height());
    QVERIFY(noise.save(photo));
    // Opening it for writing creates the file and leaves it empty: a picture by its name alone.
    QVERIFY(QFile(damaged).open(QIODevice::WriteOnly));
    const CLMExternal& external = m_view->GetExternal();
    const QString source = external.ReadPicture(QUrl::fromLocalFile(photo).toString());
    // The picture comes as a data address; behind its first comma stands the file in base64.
    const QImage taken = QImage::fromData(QByteArray::fromBase64(source.section(u',', 1).toLatin1()));
    // 4000 by 3000 is shrunk by 0.4, so that the longer side has 1600 points.
    QCOMPARE(taken.size(), QSize(1600, 1200));

    // A sheet scanned with 600 dpi is small as a file.
    QImageReader::setAllocationLimit(512); // as at the program's start
    const QString sheet = folder.filePath("a.png");
    // 4960 times 7016 points of 4 bytes take about 133 MB once they are read, more than the 128 MB
    // that Qt usually allows, though the white sheet is a small file. Hence the higher limit
    // above.
    QImage white(4960, 7016, QImage::Format_RGB32);
    white.fill(Qt::white);
    QVERIFY(white.save(sheet));
    const QString page = external.ReadPicture(QUrl::fromLocalFile(sheet).toString());
    // Here the height is the longer side, so it is the one that becomes 1600.
    QCOMPARE(QImage::fromData(QByteArray::fromBase64(page.section(u',', 1).toLatin1())).height(), 1600);
    // What can't be read gives an empty text and no broken picture.
    QCOMPARE(external.ReadPicture(QUrl::fromLocalFile(damaged).toString()), QString());
}

void PastingTest::aLargePictureStaysInTheTextThatIsLeftAtOnce()
{
    constexpr int side = 800;
    QImage noise(side, side, QImage::Format_RGB32);
    // Noise again, so that the 640000 points stay large as a file and take their time on the way
    // into the page.
    QRandomGenerator(1).fillRange(reinterpret_cast<quint32*>(noise.bits()), side * side);
    auto* const data = new QMimeData;
    data->setHtml("<img src='https://x/y.png'>");
    data->setImageData(noise);
    QApplication::clipboard()->setMimeData(data);
    const auto stored = std::make_shared<QString>();
    m_editing->ShowText({.read = [] { return QString("<p>See:</p>"); },
                         .keep =
                             [stored](const QString& text, const QString&, bool) {
                                 *stored = text;
                                 return QString();
                             }});
    QVERIFY(settle());
    m_editing->Execute("paste");
    QTest::keyClicks(m_view->focusProxy(), "and read");
    // The text is left right behind the paste, without waiting for the picture to arrive in the
    // page.
    m_editing->ShowText("<p>Another</p>");
    QVERIFY(settle());
    static const QRegularExpression source("\"data:[^\"]*\"");
    // Both have to be in what was kept, in their order: the picture, then the words typed behind
    // it.
    QCOMPARE(stored->replace(source, "x").replace("&nbsp;", " "), "<p>See:<img src=x>and read</p>");
}

void PastingTest::aPictureThatCannotBeReadIsTold()
{
    const QSignalSpy told(m_editing, &HtmlEditing::pictureUnread);
    const auto paste = [this](const QImage& picture) {
        auto* const data = new QMimeData;
        data->setImageData(picture);
        QApplication::clipboard()->setMimeData(data);
        QTest::keySequence(m_view->focusProxy(), QKeySequence::Paste);
    };
    paste(QImage(2, 2, QImage::Format_RGB32));
    QTRY_VERIFY2(html().contains("<img src=\"data:image/png;base64,"), qPrintable(html()));
    QCOMPARE(told.count(), 0);
    // An empty image: the clipboard says that there is a picture, but gives none.
    paste(QImage());
    // Counted at once, without polling: the reader has to be told before the key's handling is
    // over. The command below does the same as the key.
    QCOMPARE(told.count(), 1);
    m_editing->Execute("paste");
    QCOMPARE(told.count(), 2);
    auto* const data = new QMimeData;
    data->setUrls({QUrl::fromLocalFile("/missing.png")});
    QApplication::clipboard()->setMimeData(data);
    m_editing->Execute("paste");
    // A file is missed only when it is read, which happens later than the paste, so this count is
    // polled.
    QTRY_COMPARE(told.count(), 3);
}

void PastingTest::picturesThatStayBehindAreTold()
{
    const QSignalSpy told(m_editing, &HtmlEditing::picturesLeft);
    const auto paste = [this](const QString& html) {
        auto* const data = new QMimeData;
        data->setHtml(html);
        QApplication::clipboard()->setMimeData(data);
        m_editing->Execute("paste");
    };
    // The picture is contained in the HTML, so nothing stays behind and nobody needs to be told.
    paste("<p>A</p><img src='data:image/gif;base64,R0lGODdh'>");
    QCOMPARE(told.count(), 0);
    paste("<p>A</p><img width=3 src='https://x/y.png'>");
    QCOMPARE(told.count(), 1);
    // A word processor names files in a folder that isn't there. Like the picture on the web
    // before it and the bare name after it, it can't be fetched, so each adds one to the count.
    paste("<p>A</p><img src='file:///C:/Temp/image001.png'>");
    QCOMPARE(told.count(), 2);
    paste("<p>A</p><img src=\"picture.png\">");
    QCOMPARE(told.count(), 3);

    QMimeData dragged;
    dragged.setHtml("<img src='https://x/y.png'>");
    QDragEnterEvent enter({9, 9}, Qt::CopyAction, &dragged, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(m_view.get(), &enter);
    QDropEvent drop({9, 9}, Qt::CopyAction, &dragged, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(m_view.get(), &drop);
    // A drop has to tell it just as a paste does.
    QCOMPARE(told.count(), 4);
}

void PastingTest::filesOfOtherProgramsAreTold()
{
    const QSignalSpy told(m_editing, &HtmlEditing::filesLeft);
    QMimeData file;
    file.setUrls({QUrl::fromLocalFile("/a worksheet.odt")});
    // The drag mustn't be accepted, so that it goes on to the window around the page.
    QDragEnterEvent enter({9, 9}, Qt::CopyAction, &file, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(m_view.get(), &enter);
    QVERIFY2(!enter.isAccepted(), "the window opens it, as it may be a book");
    // The clipboard would delete what it is given, and the data above belongs to this function. So
    // it gets its own with the same addresses.
    auto* const copied = new QMimeData;
    copied->setUrls(file.urls());
    QApplication::clipboard()->setMimeData(copied);
    m_editing->Execute("paste");
    QCOMPARE(told.count(), 1);
    QVERIFY(settle());
    // The marked word is still there: a paste that brings nothing may not delete what it would
    // have replaced.
    QCOMPARE(evaluate(*m_view, "first.textContent"), "Peace");
}

void PastingTest::aProgramThatHangsIsAskedOnce()
{
    // Stands for a program that doesn't answer: asking what it offers takes 2.1 seconds and brings
    // nothing. The counter is mutable, as formats() is const.
    struct Hanging : QMimeData {
        QStringList formats() const override
        {
            ++asked;
            QTest::qSleep(2100);
            return {};
        }
        mutable int asked = 0;
    };
    const QSignalSpy told(m_editing, &HtmlEditing::clipboardSilent);
    auto* const data = new Hanging;
    QApplication::clipboard()->setMimeData(data);
    // Putting it on the clipboard may ask for the formats already. Just what the paste asks is to
    // be counted.
    data->asked = 0;
    m_editing->Execute("paste");
    QTest::keyClicks(m_view->focusProxy(), "on");
    QTRY_VERIFY2(html().contains("on"), qPrintable(html()));
    QCOMPARE(told.count(), 1);
    // A second question would make the reader wait another 2.1 seconds, so the first answer, or
    // its lack, has to serve for the whole paste and for the typing behind it.
    QCOMPARE(data->asked, 1);
    // Whatever looks at the clipboard later would have to wait as well, so the slow data is taken
    // off.
    QApplication::clipboard()->clear();
}

// A class with Q_OBJECT that stands in a source file needs the code that moc makes for it included
// there, behind the class.
WEB_TEST_MAIN(PastingTest)
#include "PastingTest.moc"
