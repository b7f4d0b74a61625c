/*
 * Checks the ways in which text leaves a page: to the clipboard, by dragging, as HTML for the
 * program, to paper and to PDF files. Tasks without a window go through the queue, where Enqueue()
 * takes them in and Wait() runs until one has ended; pages in a view are asked by script or
 * printed through the view. Printed results are read back as PDF, by their text, by their pixels
 * or by the raw names in the file. Print dialogs block, so whatever answers them has to be
 * scheduled before the call that opens them.
 */
#include "PageTester.h"

#include "core/Settings.h"
#include "kit/ProgressWnd.h"
#include "markup/PageFrames.h"
#include "userdata/tests/WebServer.h"
#include "web/OfflineDocument.h"
#include "web/OutsidePage.h"
#include "web/PageOutput.h"
#include "web/SheetFooters.h"

#include <QAbstractScrollArea>
#include <QBuffer>
#include <QClipboard>
#include <QDialog>
#include <QMainWindow>
#include <QMimeData>
#include <QPainter>
#include <QPrintDialog>
#include <QPrinter>
#include <QPushButton>
#include <QRegularExpression>
#include <QStatusBar>
#include <QTcpServer>
#include <QTemporaryDir>
#include <QTest>
#include <QtPdf/QPdfDocument>
#include <QtPdf/QPdfSelection>

namespace
{

using TaskPtr = std::shared_ptr<CLMMSHtmlTask>;

TaskPtr makeTask(CLMMSHtmlTask::Kind kind, const QByteArray& body)
{
    return std::make_shared<CLMMSHtmlTask>(
        kind, std::make_shared<CLMMemBuf>("<html><head><meta charset=utf-8></head><body>" + body + "</body></html>"));
}

class Sheets : public QPdfDocument
{
public:
    explicit Sheets(const QByteArray& pdf)
    {
        // The buffer must stay open as long as the document reads from it, so it is a member and
        // not a local of the constructor.
        m_file.setData(pdf);
        m_file.open(QIODevice::ReadOnly);
        load(&m_file);
    }
    // Prints the page as it now stands and waits for the bytes. If no answer comes, the document
    // is empty and has no pages.
    explicit Sheets(const CLMHtmlView& view)
        : Sheets(waitForAnswer<QByteArray>([&view](const auto& take) { view.page()->printToPdf(take); })
                     .value_or(QByteArray()))
    {
    }
    ~Sheets() override { close(); } // while the file is there

private:
    QBuffer m_file;
};

/// Whether "Day" ends a sheet, maybe above the name of the text.
bool hasLonelyHeading(const QByteArray& pdf)
{
    Sheets sheets(pdf);
    // A file of fewer than four sheets counts as a failure too. An empty or unreadable PDF has no
    // headings to find and would otherwise pass.
    bool isLonely = sheets.pageCount() < 4;
    for (int sheet = 0; sheet < sheets.pageCount(); ++sheet)
        isLonely |= sheets.getAllText(sheet).text().contains(QRegularExpression("Day\\s*(lm:.*)?$"));
    return isLonely;
}

/// The user chooses a PDF file as soon as he is asked.
void printTo(const QString& path, const QPageRanges& sheets = {})
{
    // Until the dialog is there, the function calls itself again every 50 milliseconds. It runs
    // inside the dialog's own event loop, since the caller is blocked by then.
    auto* const dialog = qobject_cast<QPrintDialog*>(QApplication::activeModalWidget());
    if (!dialog) {
        QTimer::singleShot(50, [=] { printTo(path, sheets); });
        return;
    }
    // The file name must be set before the dialog is accepted, as the print goes on from there
    // with this printer.
    dialog->printer()->setOutputFileName(path);
    dialog->printer()->setPageRanges(sheets);
    dialog->done(QDialog::Accepted);
}

} // namespace

class PageOutputTest : public QObject
{
    Q_OBJECT

private slots:
    void copiesFormattedAndPlainText();
    void whoGivesUpACopyKeepsHisClipboard();
    void allWaysOutOfAPageTakeTheSame();
    void aCopyOfAGapLeavesTheClipboardAlone();
    void linesOfPlainTextAreCopiedAsLines();
    void largePicturesAreCopiedAsWideAsTheyAreShown();
    void ownTextsAreCopiedAsTheyAreWritten_data();
    void ownTextsAreCopiedAsTheyAreWritten();
    void booksSideBySideAreCopiedByBook_data();
    void booksSideBySideAreCopiedByBook();
    void versesSideBySideAreNamedTogether();
    void aSingleColumnIsCopiedWithItsHeading();
    void fetchesNothingFromOutside();
    void endsEachTaskInItsTurn();
    void countsWordsAsPagesDo_data();
    void countsWordsAsPagesDo();
    void writesTheUsersColoursIntoTheText_data();
    void writesTheUsersColoursIntoTheText();
    void printsToFiles();
    void passagesPrintWidePicturesWhole();
    void ownTextsGetTheirTitlesOnPaper();
    void headingsAreInProportionToTheirText();
    void noHeadingEndsASheet();
    void smallTablesAndHandoutsStandOnOneSheet();
    void longWordsSideBySideEndOnTheSheet();
    void longAddressesGoOnInTheNextLine();
    void aTableWiderThanTheSheetIsAsWide();
    void anEmptyLastLineNeedsNoSheet();
    void aFrameToDrawInIsOnOneSheet();
    void previewsWhatWillBePrinted();
    void nothingForPaperOpensLate();
    void aPageMayCloseWhileItIsPrinted();
    void whoPrintsAPageTwiceAtOnceIsTold();
    void whoPrintsTooMuchIsTold();
    void whoGivesUpALongPrintGetsNoFile();

private:
    TestPages m_pages;
    CLMMSHtmlQueue m_queue;
};

void PageOutputTest::copiesFormattedAndPlainText()
{
    // The script would replace the whole text by "x" if it were run, so the expected text also
    // proves that it isn't. The paragraphs without margins must follow each other without an empty
    // line, and the break between them gives exactly one.
    const TaskPtr copy =
        makeTask(CLMMSHtmlTask::taskCopy, "<b>John 1:1</b><br>Ἐν ἀρχῇ<script>document.body.innerText = 'x'</script>"
                                          "<p style='margin: 0'>ἦν</p><p style='margin: 0'>ὁ</p><br><p>λόγος</p>");
    m_queue.Enqueue(copy);
    QVERIFY(m_queue.Wait(*copy));
    const QMimeData* const copied = QApplication::clipboard()->mimeData();
    QCOMPARE(copied->text(), "John 1:1\nἘν ἀρχῇ\nἦν\nὁ\n\nλόγος");
    QVERIFY(copied->html().contains("<b>John 1:1</b><br>Ἐν ἀρχῇ"));
}

void PageOutputTest::whoGivesUpACopyKeepsHisClipboard()
{
    // Answers each report of progress with false, which gives up the wait.
    struct Reader : ILMProgressHandler {
        void OnStart() override {}
        void OnFinish() override {}
        bool OnProgress(float, const QString&) override { return false; }
    } reader;
    QApplication::clipboard()->setText("mine");
    // Large enough that it is still being worked on when the wait for it is given up.
    const TaskPtr copy = makeTask(CLMMSHtmlTask::taskCopy, QByteArray("<p>too long</p>").repeated(100'000));
    const TaskPtr waiting = makeTask(CLMMSHtmlTask::taskCopy, "not begun");
    const TaskPtr next = makeTask(CLMMSHtmlTask::taskBodyHtml, "next");
    for (const TaskPtr& task : {copy, waiting, next})
        m_queue.Enqueue(task);
    // The task that hasn't begun is given up first, then the one before it. The third must still
    // end well, which shows that neither blocks the queue, and the clipboard must keep its text.
    m_queue.Wait(*waiting, reader, {});
    m_queue.Wait(*copy, reader, {});
    QVERIFY(m_queue.Wait(*next));
    QCOMPARE(QApplication::clipboard()->text(), "mine");
}

/// Of all that is in a page, the program's command, the keys and the mouse take the text.
void PageOutputTest::allWaysOutOfAPageTakeTheSame()
{
    CLMHtmlView view;
    // The page holds a number in raised letters and a link, neither of which belongs to the text:
    // the number must go whole, the link must leave its word.
    QVERIFY(showPage(view,
                     LoadBookPageHeadNonBible()->bytes() +
                         "<p>God<sup><a href='linkToStrongs G2316'>G2316</a></sup> so <a href='lm://x'>loved</a></p>" +
                         LoadBookPageTail()->bytes()));
    evaluate(view, "document.getSelection().selectAllChildren(document.body)");
    // A template for both events: %1 is the constructor with its first argument, %2 the name under
    // which the event carries its data. It returns the HTML and the plain text that the page's
    // handler has put there, one behind the other.
    const QString take = "(() => { const data = new DataTransfer();"
                         "document.querySelector('p').firstChild.dispatchEvent(new %1, {bubbles: true, %2: data}));"
                         "return (data.getData('text/html') + data.getData('text/plain')).trim(); })()";
    const QString copied = "<meta http-equiv=\"Content-Type\" content=\"text/html; charset=utf-8\">\n"
                           "<p>God so loved</p>God so loved";
    QCOMPARE(evaluate(view, take.arg("ClipboardEvent('copy'", "clipboardData")).toString(), copied);
    QString drag = take.arg("DragEvent('dragstart'", "dataTransfer");
    QCOMPARE(evaluate(view, drag).toString(), copied);
    // remove() changes the script itself: the event now starts at the paragraph and no longer at
    // its text.
    QCOMPARE(evaluate(view, drag.remove(".firstChild")).toString(), copied); // seized where no letters are
    view.CopySelection();
    QTRY_COMPARE(QApplication::clipboard()->text().trimmed(), "God so loved");
}

void PageOutputTest::aCopyOfAGapLeavesTheClipboardAlone()
{
    CLMHtmlView view;
    QVERIFY(showPage(view, lm::makePage("<p>God so loved</p>")->bytes()));
    QApplication::clipboard()->setText("mine");
    // From letter 3 to 4 there is just the blank behind "God", which must not replace the
    // clipboard; up to 6 the selection also holds "so". The order matters, since the second case
    // overwrites "mine".
    for (const auto& [end, copied] : {std::pair(4, "mine"), std::pair(6, "so")}) {
        evaluate(view, QString("{ const text = document.querySelector('p').firstChild;"
                               "document.getSelection().setBaseAndExtent(text, 3, text, %1); }")
                           .arg(end));
        view.CopySelection();
        // Scripts are answered in their order, so once this one has returned, the copy before it
        // has been through the page. Without it the first comparison could pass before anything
        // was copied.
        evaluate(view, "0"); // comes after it
        QTRY_COMPARE(QApplication::clipboard()->text().trimmed(), copied);
    }
}

void PageOutputTest::linesOfPlainTextAreCopiedAsLines()
{
    CLMHtmlView view;
    const QString lines = "Abide<b> with</b> me;\n  fast falls\nthe eventide";
    // Where the style keeps lines, each new line becomes a break. Where it keeps blanks too, the
    // first of two becomes a fixed one, as the place where it is pasted would fold them. In normal
    // text both stay as they are.
    for (const auto& [look, copied] : {std::pair("pre-wrap", "Abide<b> with</b> me;<br>&nbsp; fast falls<br>the"),
                                       std::pair("pre-line", "Abide<b> with</b> me;<br>  fast falls<br>the"),
                                       std::pair("normal", "Abide<b> with</b> me;\n  fast falls\nthe")}) {
        const QString page = QString("<pre style='white-space: %1'>%2</pre>").arg(look, lines);
        QVERIFY(showPage(view, lm::makePage(page.toStdString())->bytes()));
        // The last node ends with " eventide", which has nine letters with its blank, so the
        // selection stops behind "the", in the midst of a line.
        evaluate(view, "{ const { firstChild, lastChild } = document.querySelector('pre');"
                       "document.getSelection().setBaseAndExtent(firstChild, 0, lastChild, lastChild.length - 9); }");
        QCOMPARE(evaluate(view, "GetSelectedHtml()"), copied);
    }

    // Between cells there are none.
    const QString table = "<table>\n<tbody>\n<tr>\n<td>b</td>\n</tr>\n</tbody>\n</table>";
    // The container keeps its new lines, but those between the tags of a table are not lines of
    // text. Only the one behind "a" becomes a break.
    const QString page = "<div id=text style='white-space: pre-wrap'>a\n" + table + "</div>";
    QVERIFY(showPage(view, lm::makePage(page.toStdString())->bytes()));
    evaluate(view, "document.getSelection().selectAllChildren(document.getElementById('text'))");
    QCOMPARE(evaluate(view, "GetSelectedHtml()"), "a<br>" + table);
}

void PageOutputTest::largePicturesAreCopiedAsWideAsTheyAreShown()
{
    CLMHtmlView view;
    QVERIFY(showPage(view,
                     lm::makePage("<p style='width: 300px'>A map<img style='max-width: 100%' src=\"data:image/svg+xml,"
                                  "<svg xmlns='http://www.w3.org/2000/svg' width='1600' height='900'/>\"></p>")
                         ->bytes()));
    // The picture is 1600 wide by itself and 300 on the page. The copy must wait until it is laid
    // out, because it takes the width from there.
    QTRY_COMPARE(evaluate(view, "document.images[0].width"), 300);
    // The first entry of the answer is the HTML, the second the plain text.
    const QString copied = evaluate(view, "document.getSelection().selectAllChildren(document.body);"
                                          "getSelectionToCopy()[0]")
                               .toString();
    QVERIFY2(copied.contains("width=\"300\""), qPrintable(copied));

    // Those of a note that is copied with its verse fit on a sheet.
    const TaskPtr copy =
        makeTask(CLMMSHtmlTask::taskCopy, "<p><img width=1600 height=900 src=\"data:image/svg+xml,"
                                          "<svg xmlns='http://www.w3.org/2000/svg' width='1600' height='900'/>\"></p>");
    m_queue.Enqueue(copy);
    QVERIFY(m_queue.Wait(*copy));
    const QString html = QApplication::clipboard()->mimeData()->html();
    // A sheet has room for a little over 600 pixels. The height attribute must be gone, as 900
    // beside the smaller width would stretch the picture.
    const int width = QRegularExpression("width=\"(\\d+)\"").match(html).captured(1).toInt();
    QVERIFY2(width > 600 && width < 650 && !html.contains("height=\""), qPrintable(html));
}

void PageOutputTest::ownTextsAreCopiedAsTheyAreWritten_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<int>("first"); // words
    QTest::addColumn<int>("last");
    QTest::addColumn<QString>("copied");
    // The words are counted from 1, and the range between them leaves out the elements around it.
    // The copy must bring back the bold and the size, or the title would lose its look.
    QTest::newRow("a bold title") << "<div><b><font size=5>Joy today</font></b></div><p>Peace</p>" << 1 << 2
                                  << "<b><font size=\"5\">Joy today</font></b>";
    // Links of the program become spans that carry the address as data, so that other programs
    // don't offer a link that they can't open.
    QTest::newRow("a link to a picture") << "<p><a href='lm://media/0/Ark.png///'>The ark</a> here</p>" << 1 << 3
                                         << "<span data-lm-verse=\"lm://media/0/Ark.png///\">The ark</span> here";
    QTest::newRow("a link to a map") << "<p>To <a href='http://lanternist/gmap/default/31/35/7/0/Zion'>Zion</a></p>"
                                     << 1 << 2
                                     << "To <span data-lm-verse=\"http://lanternist/gmap/default/31/35/7/0/Zion\">"
                                        "Zion</span>";
    // The colours mark a hit of the search and are no part of the text, so they stay behind.
    QTest::newRow("a word that a search has found")
        << "<p>One <font style='background-color: #0A246A; color: #FFFFFF;'>two</font></p>" << 2 << 2 << "two";
    // The words 2 to 5 are 12, 1, Ben and 9. The first cell of the first row is kept empty so that
    // 12 stays in its column; the cell with 3, behind the last word, is left out.
    QTest::newRow("cells from the midst of a row")
        << "<table><tbody><tr><th>Anna<td>12<td>1</tr><tr><td>Ben<td>9<td>3</table>" << 2 << 5
        << "<table><tbody><tr><th></th><td>12</td><td>1</td></tr><tr><td>Ben</td><td>9</td></tr></tbody></table>";
}

void PageOutputTest::ownTextsAreCopiedAsTheyAreWritten()
{
    QFETCH(QString, text);
    QFETCH(int, first);
    QFETCH(int, last);
    CLMHtmlView view;
    QVERIFY(showPage(view, lm::makePage("<div id=BookView class=text>" + text.toStdString() + "</div>")->bytes()));
    // addRange() does nothing while another range is selected, so the old ones are removed first.
    const QString script = "beginReading('', true); document.getSelection().removeAllRanges();"
                           "document.getSelection().addRange(getWordRange(%1, %2)); getSelectionToCopy()[0]";
    QTEST(evaluate(view, script.arg(first).arg(last)).toString(), "copied");
}

void PageOutputTest::booksSideBySideAreCopiedByBook_data()
{
    QTest::addColumn<int>("first"); // words, counted line by line
    QTest::addColumn<int>("last");
    QTest::addColumn<QString>("text");
    // The words are KJV 1, WEB 2, one two 3 and 4, three four 5 and 6, five six 7 and 8, seven
    // eight 9 and 10. From 4 to 7 both ends lie in the left column, so the words of the right one
    // between them are left out and no heading is needed.
    QTest::newRow("down one column") << 4 << 7 << "two five";
    // The ends lie in different columns, so the text goes book by book, each below its heading.
    // The right one names its verses, 16 and 17 joined; the left one has no names and shows only
    // its book.
    QTest::newRow("across") << 4 << 9 << "KJV\ntwo\nfive six\n\nJohn 3:16-17 (WEB)\nthree four\nseven";
    QTest::newRow("all") << 1 << 10 << "KJV\none two\nfive six\n\nJohn 3:16-17 (WEB)\nthree four\nseven eight";
}

void PageOutputTest::versesSideBySideAreNamedTogether()
{
    CLMHtmlView view;
    QVERIFY(showPage(view, lm::makePage("")->bytes()));
    // The function is given bare objects that carry a name as a cell does, so no table is needed.
    const auto name = [&](const QString& first, const QString& last) {
        return evaluate(
                   view,
                   QString("getPassage(['%1', '%2'].map(name => ({ cell: { dataset: { name } } })))").arg(first, last))
            .toString();
    };
    QCOMPARE(name("Psalm 92,1-2", "Psalm 92,1-2"), "Psalm 92,1-2");
    // Within one chapter only the last verse is added: the range 1-2 and verse 4 give 1-4.
    QCOMPARE(name("Psalm 92,1-2", "Psalm 92,4"), "Psalm 92,1-4");
    // The chapters differ, so the end is written out in full.
    QCOMPARE(name("Revelation 12:18-Revelation 13:1", "Revelation 13:18"), "Revelation 12:18-Revelation 13:18");
    // The second place comes before the first in the book, so it is no range and both are named.
    QCOMPARE(name("Romans 16:24", "Romans 14:24"), "Romans 16:24; Romans 14:24");
    // The full stop behind the number of the book and the comma behind the chapter must not be
    // taken for parts of the verse.
    QCOMPARE(name("1. Mose 1,31", "1. Mose 2,1"), "1. Mose 1,31-1. Mose 2,1");
}

void PageOutputTest::booksSideBySideAreCopiedByBook()
{
    QFETCH(int, first);
    QFETCH(int, last);
    CLMHtmlView view;
    // Only the right column has names of verses, so one table covers books with and without them.
    QVERIFY(showPage(view, lm::makePage("<table class=parallel><tr><td><h4>KJV</h4><td><h4>WEB</h4>"
                                        "<tr><td>one two<td data-name='John 3:16'>three four"
                                        "<tr><td>five six<td data-name='John 3:17'>seven eight</table>")
                               ->bytes()));
    QTEST(
        evaluate(view, QString("document.getSelection().addRange(getWordRange(%1, %2)); getSelectionToCopy()[1].trim()")
                           .arg(first)
                           .arg(last))
            .toString(),
        "text");
}

void PageOutputTest::aSingleColumnIsCopiedWithItsHeading()
{
    CLMHtmlView view;
    QVERIFY(showPage(view, lm::makePage("<table class=parallel><tr><td><h4>John 1:1-18</h4>"
                                        "<tr><td>In the beginning</table>")
                               ->bytes()));
    // With one column there is nothing to sort by book, and the heading, which is itself a passage
    // here, must stay as it is.
    QCOMPARE(evaluate(view, "document.getSelection().selectAllChildren(document.body);"
                            "getSelectionToCopy()[1].replace(/\\s+/g, ' ').trim()")
                 .toString(),
             "John 1:1-18 In the beginning");
}

void PageOutputTest::fetchesNothingFromOutside()
{
    // The server listens but answers nobody. A page that asked it for the style sheet would show
    // up as a waiting connection and might never finish loading.
    QTcpServer silent; // whoever asks it waits for ever
    QVERIFY(silent.listen(QHostAddress::LocalHost));
    const QByteArray address = "http://127.0.0.1:" + QByteArray::number(silent.serverPort());
    const TaskPtr task =
        makeTask(CLMMSHtmlTask::taskBodyHtml, "<link rel=stylesheet href='" + address + "/a.css'>text");
    m_queue.Enqueue(task);
    QVERIFY(m_queue.Wait(*task));
    QVERIFY(!silent.hasPendingConnections());
}

void PageOutputTest::endsEachTaskInItsTurn()
{
    std::vector<TaskPtr> tasks;
    // An empty text is a task like the others and must end as done, not as failed.
    for (const char* text : {"first", "second", ""}) {
        tasks.push_back(makeTask(CLMMSHtmlTask::taskBodyHtml, text));
        m_queue.Enqueue(tasks.back());
    }
    const TaskPtr failing = makeTask(CLMMSHtmlTask::taskAnchorWords, "no anchor");
    m_queue.Enqueue(failing);
    // This task stands last in the queue, so when the wait for it ends, the three before it have
    // ended and can be checked without waiting.
    QVERIFY(!m_queue.Wait(*failing));
    QCOMPARE(tasks[0]->m_text, "first");
    QCOMPARE(tasks[1]->m_text, "second");
    QCOMPARE(tasks[2]->m_state, CLMMSHtmlTask::done);
}

void PageOutputTest::countsWordsAsPagesDo_data()
{
    QTest::addColumn<QByteArray>("body");
    QTest::addColumn<int>("start"); // letters; -1 asks for the words of anchor 3
    QTest::addColumn<int>("end");
    QTest::addColumn<int>("firstWord");
    QTest::addColumn<int>("lastWord");
    const QByteArray verses = "<a name=3><sup>3</sup>And God</a> said, <a name=4><sup>4</sup></a>Let there be light";
    // Letters 4 to 12 are "God said", without the letter at 12: the second word and the third.
    QTest::newRow("no anchors") << QByteArray("And God said, Let there") << 4 << 12 << 2 << 3;
    // Each anchor counts as one letter, and so does the number in it. Thus "said" begins at 10,
    // the second anchor is 16, its number 17, and "Let" ends before 21. The raised numbers are
    // letters but no words, so "said" is word 3.
    QTest::newRow("anchors count as letters") << verses << 10 << 21 << 3 << 4;
    // Without letters the task looks for the words inside anchor 3, here the first two.
    QTest::newRow("first anchor") << verses << -1 << 0 << 1 << 2;
    QTest::newRow("later anchor") << QByteArray("And <i>God</i> <a name=3>said</a>") << -1 << 0 << 3 << 3;
}

void PageOutputTest::countsWordsAsPagesDo()
{
    QFETCH(QByteArray, body);
    QFETCH(int, start);
    QFETCH(int, end);
    // The start decides which task is made. The anchor is set in both cases, though the rows with
    // letters don't ask for it.
    const TaskPtr task = makeTask(start < 0 ? CLMMSHtmlTask::taskAnchorWords : CLMMSHtmlTask::taskWordOffsets, body);
    task->m_start = start;
    task->m_end = end;
    task->m_anchor = 3;
    m_queue.Enqueue(task);
    QVERIFY(m_queue.Wait(*task));
    // The task counts from 0 and its end lies behind the last word: words 2 and 3 are start 1 and
    // end 3. One is added to the start so that the table can count both from 1.
    QTEST(task->m_start + 1, "firstWord");
    QTEST(task->m_end, "lastWord");
}

void PageOutputTest::writesTheUsersColoursIntoTheText_data()
{
    QTest::addColumn<QByteArray>("body");
    QTest::addColumn<bool>("replacesText");
    QTest::addColumn<QByteArray>("coloured");
    const auto row = [](const char* name, const char* body, bool replacesText, const char* coloured) {
        QTest::newRow(name) << QByteArray(body) << replacesText << QByteArray(coloured);
    };
    // The class is compared with its capitals, as the next row shows.
    row("link", "<a class=\"InternalLink\">a</a>", false,
        "<a class=\"InternalLink\" style=\"color: rgb(0, 0, 255); text-decoration: underline;\">a</a>");
    row("other link", "<a class=\"internallink\">a</a>", false, "<a class=\"internallink\">a</a>");
    // Pure red written as a number marks the words of Jesus, which get their own colour when the
    // user's colours replace the text's.
    row("words of Jesus", "<span style=\"color:#FF0000\">a</span>", true,
        "<span style=\"color: rgb(1, 2, 3); background-color: rgb(255, 255, 255);\">a</span>");
    // Inside a link the same red is no mark for such words and stays red.
    row("red link", "<a><span style=\"color:#ff0000\">a</span></a>", true,
        "<a><span style=\"color: rgb(255, 0, 0); background-color: rgb(255, 255, 255);\">a</span></a>");
    // The name "red" is a colour like any other: it stays unless the user's colours replace it,
    // and then it becomes that of ordinary text.
    row("colour of the book", "<span style=\"color:red\">a</span>", false,
        "<span style=\"color: red; background-color: rgb(255, 255, 255);\">a</span>");
    row("colour of the user", "<span style=\"color:red\">a</span>", true,
        "<span style=\"color: rgb(0, 0, 192); background-color: rgb(255, 255, 255);\">a</span>");
}

void PageOutputTest::writesTheUsersColoursIntoTheText()
{
    QFETCH(QByteArray, body);
    QFETCH(bool, replacesText);
    QFETCH(QByteArray, coloured);
    const auto settings = CLMSettings::Instance();
    settings->m_doccolors.m_override_text_color = replacesText;
    // The lowest byte is red, so this value is rgb(1, 2, 3), a colour that can't be confused with
    // the others in the table.
    settings->m_doccolors.m_color_text_jesus = 0x00030201;
    // Switched off, the setting must leave the text exactly as it came; the colours are written in
    // only when it is on.
    for (const bool isOn : {false, true}) {
        settings->m_stretainformat = isOn;
        const TaskPtr task = makeTask(CLMMSHtmlTask::taskBodyHtml, body);
        m_queue.Enqueue(task);
        QVERIFY(m_queue.Wait(*task));
        QCOMPARE(QByteArray::fromStdString(task->m_text), isOn ? coloured : body);
    }
}

void PageOutputTest::printsToFiles()
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.pdf");
    const QByteArray sheet = "<p style='break-after: page'>In the beginning</p>";
    // Three sheets, of which the reader asks for the last two.
    const TaskPtr task = makeTask(CLMMSHtmlTask::taskPrint, sheet + sheet + "God");
    // Nobody passes this window on: the print has to find it by itself to show its message there.
    QMainWindow window;
    QTimer::singleShot(0, [path] { printTo(path, QPageRanges::fromString("2-3")); });
    m_queue.Enqueue(task);
    QVERIFY(m_queue.Wait(*task));
    QFile file(path);
    QVERIFY(file.open(QIODevice::ReadOnly));
    const QByteArray pdf = file.readAll();
    QVERIFY(pdf.startsWith("%PDF"));
    QVERIFY2(pdf.contains("/Font"), "the text has become a picture");
    // The blank behind the name keeps "/Type /Pages", the list of all sheets, from being counted.
    // Each of the two sheets must also have its footer.
    QCOMPARE(pdf.count("/Type /Page "), 2);
    QCOMPARE(pdf.count("/Footer1 "), 2);
    QVERIFY2(window.statusBar()->currentMessage().contains(path), "the reader must learn where it is");
    // The file has two sheets, so the fourth doesn't exist. Asking for it must fail instead of
    // giving a shorter file.
    QVERIFY_EXCEPTION_THROWN(lm::takeSheets(pdf, QPageRanges::fromString("3-4")), std::runtime_error);
}

/// They stand in notes and in books that the reader writes.
void PageOutputTest::passagesPrintWidePicturesWhole()
{
    // Only the last 200 of its 2400 pixels are blue. If the sheet cut the picture off, the red
    // would be there and the blue would not.
    QImage picture(2400, 200, QImage::Format_RGB32);
    picture.fill(Qt::red);
    QPainter(&picture).fillRect(2200, 0, 200, 200, Qt::blue);
    QBuffer png;
    picture.save(&png, "PNG");
    const TaskPtr task =
        makeTask(CLMMSHtmlTask::taskPrint, "<div class=passage><img width=2400 height=200 src='data:image/png;base64," +
                                               png.data().toBase64() + "'></div>");
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.pdf");
    QTimer::singleShot(0, [path] { printTo(path); });
    m_queue.Enqueue(task);
    QVERIFY(m_queue.Wait(*task));
    QPdfDocument sheets;
    sheets.load(path);
    // The size has the proportions of an A4 sheet. Only pixels of the pure colours are counted, so
    // blended ones at the edges don't matter.
    const QImage sheet = sheets.render(0, {420, 594});
    int red = 0;
    int blue = 0;
    for (int y = 0; y < sheet.height(); ++y)
        for (int x = 0; x < sheet.width(); ++x) {
            red += sheet.pixelColor(x, y) == Qt::red;
            blue += sheet.pixelColor(x, y) == Qt::blue;
        }
    QVERIFY2(red > 0 && blue > 0, "its right edge is missing");
}

void PageOutputTest::ownTextsGetTheirTitlesOnPaper()
{
    CLMHtmlView view;
    // Loads the text, asks for a title and returns the one the page has noted for its sheets. The
    // text "not shown" can't equal an expected title, so a page that fails to load fails the test.
    const auto title = [&view](const char* text) {
        return showPage(view, lm::makePage(text)->bytes())
                   ? evaluate(view, "document.body.classList.add('following'); /* Ctrl is down */"
                                    "setPaperTitle('The garden'); document.body.dataset.title")
                         .toString()
                   : "not shown";
    };
    QCOMPARE(title("<p>The garden was quiet.</p>"), "The garden");
    // The text already begins with its title, though with another capital, so paper must not show
    // it twice.
    QCOMPARE(title("<h1>The Garden</h1><p>was quiet.</p>"), "");
}

void PageOutputTest::headingsAreInProportionToTheirText()
{
    CLMHtmlView view;
    for (const std::string holder : {"class=text", "contenteditable=true"}) { // of own books, and of notes
        const std::string text = "<div id=BookView style='font-size: 20px' " + holder +
                                 "><h1>1</h1><h2>2</h2><h3>3</h3><h4>4</h4><h5>5</h5><h6>6</h6><p>7</p></div>";
        QVERIFY(showPage(view, lm::makePage(text)->bytes()));
        // At 20 pixels the first three headings are 1.6, 1.3 and 1.15 times as large. The lower
        // ones stay at the size of the text and don't fall below it, as those of the browser
        // would.
        QCOMPARE(evaluate(view,
                          "[...getTextElement().children].map(line => parseFloat(getComputedStyle(line).fontSize))"
                          ".join()"),
                 "32,26,23,20,20,20,20");
    }
}

void PageOutputTest::smallTablesAndHandoutsStandOnOneSheet()
{
    std::string text;
    // The heights grow from 20 to 118 pixels, so the ends of the sheets fall at many different
    // places among the tables, and some would run through one if nothing held it together.
    for (int i = 0; i < 99; ++i)
        text += "<div style='height: " + std::to_string(20 + i) +
                "px'>Lesson</div><table border=1><tr><td>Name<tr><td>Place</table>";
    // Nine texts named "Name", each with "Place" as its last line. They are added by the script,
    // so the page itself begins empty.
    const QString handouts = "addTextsForPaper(Array(9).fill(['Name', '<p>Lesson</p>'.repeat(12) + '<p>Place</p>']));";
    for (const auto& [page, script] : {std::pair(text, QString()), {"", handouts}}) {
        CLMHtmlView view;
        QVERIFY(showPage(view, lm::makePage("<div class=text>" + page + "</div>")->bytes()));
        evaluate(view, script + "layOutForPaper('')");
        Sheets sheets(view);
        QVERIFY(sheets.pageCount() > 3);
        for (int sheet = 0; sheet < sheets.pageCount(); ++sheet) {
            const QString words = sheets.getAllText(sheet).text();
            // Each table or handout has both words, one at its top and one at its bottom. Unequal
            // counts mean that one was divided between two sheets.
            QCOMPARE(words.count("Name"), words.count("Place"));
        }
    }
}

void PageOutputTest::noHeadingEndsASheet()
{
    const std::string text = "<p>And God said,<br>Let there be light:<br>and there was light.</p>";
    std::string page;
    // By turns a real heading and a paragraph that is bold from end to end, which looks like one
    // and must be treated alike.
    for (int i = 0; i < 60; ++i)
        page += (i % 2 ? "<h3>Day</h3>" : "<p><span style='font-weight: bold'>Day</span></p>") + text;
    std::string written; // so the engine keeps it
    for (int i = 0; i < 60; ++i)
        written +=
            "<div><b>Day</b></div><div>And God said,<br>Let there be light:</div><div>and there was light.</div>";
    std::string topics; // each above its first text, which may begin with a heading of its own
    for (int i = 0; i < 200; ++i) {
        topics += "<div><h1>Day</h1></div><div><h2>Day</h2>" + std::string(i % 2 ? "<h2>Day</h2>" : "");
        // Between one and seven texts follow, so the headings come at varying heights on the
        // sheets. Every second topic has one heading more, which makes three in a row that must
        // stay together with the text.
        for (int part = 0; part <= i % 7; ++part)
            topics += text;
        topics += "</div>";
    }
    std::string photos;
    // A picture of one pixel stretched to 500 leaves much room unused when it moves to the next
    // sheet, and its heading has to go with it.
    for (int i = 0; i < 6; ++i)
        photos += "<h3>Day</h3><p><img width=500 height=500 src='data:image/gif;base64,"
                  "R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs='><br>And God said</p>";
    // The text written in blocks is tried twice, once as a page to read and once as one that can
    // be edited.
    for (const std::string& each :
         {page, topics, written, "<div contenteditable id=BookView>" + written + "</div>", photos}) {
        CLMHtmlView view;
        QVERIFY(showPage(view, lm::makePage(each)->bytes()));
        evaluate(view, "layOutForPaper('')");
        const auto ask = [&](const auto& take) { view.page()->printToPdf(take); };
        QVERIFY(!hasLonelyHeading(waitForAnswer<QByteArray>(ask).value_or(QByteArray())));
    }

    // Upright photos don't fit below their heading on a low sheet.
    const QString upright =
        QString::fromStdString(photos).replace("height=500", "height=1000").replace("<p>", "<p>Evening<p>");
    CLMHtmlView view;
    QVERIFY(showPage(view, lm::makePage(upright.toStdString())->bytes()));
    evaluate(view, "layOutForPaper('')");
    // The margins are in points, which is the default when no unit is given.
    const QPageLayout low(QPageSize(QPageSize::A4), QPageLayout::Landscape, QMarginsF(15, 15, 15, 15));
    const auto ask = [&](const auto& take) { view.page()->printToPdf(take, low); };
    QVERIFY(!hasLonelyHeading(waitForAnswer<QByteArray>(ask).value_or(QByteArray())));

    // Passages and results are printed without a window.
    QByteArray passages;
    for (int i = 0; i < 200; ++i)
        passages +=
            "<span class=passage><b>Day</b>" + QByteArray("<br>And God said").repeated(3 + i % 7) + "<br><br></span>";
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.pdf");
    const TaskPtr task = makeTask(CLMMSHtmlTask::taskPrint, passages);
    QTimer::singleShot(0, [path] { printTo(path); });
    m_queue.Enqueue(task);
    QVERIFY(m_queue.Wait(*task));
    QFile file(path);
    QVERIFY(file.open(QIODevice::ReadOnly));
    QVERIFY(!hasLonelyHeading(file.readAll()));
}

/// What lies beyond its edges isn't on it.
template <class Take = decltype(&QPdfSelection::text)>
static auto textOfFirstSheet(const CLMHtmlView& view, Take take = &QPdfSelection::text)
{
    // invoke() accepts both a pointer to a member, which is the default, and a function given by
    // the caller. The document lives until the end of this statement and the result is returned by
    // value, so nothing refers to it afterwards.
    return std::invoke(take, Sheets(view).getAllText(0));
}

void PageOutputTest::longWordsSideBySideEndOnTheSheet()
{
    // The word has no place to break, and four such cells side by side are wider than a sheet. The
    // end of each is looked for, since that is what would be cut off.
    const std::string cell = "<td>MesopotamiaCappadociaPontus</td>";
    CLMHtmlView view;
    QVERIFY(
        showPage(view, lm::makePage("<table class=parallel><tr>" + cell + cell + cell + cell + "</table>")->bytes()));
    QCOMPARE(textOfFirstSheet(view).count("Pontus"), 4);
}

/// Also in a text that is being written.
void PageOutputTest::longAddressesGoOnInTheNextLine()
{
    CLMHtmlView view;
    // The 300 equal letters give no place for a break, so "end" is on the sheet only if the line
    // is broken within the word.
    const std::string address = "https://example.org/" + std::string(300, 'x') + "end";
    QVERIFY(showPage(view, lm::makePage("<div id=BookView class=text>" + address + "</div>")->bytes()));
    evaluate(view, "getTextElement().contentEditable = true");
    const QString text = textOfFirstSheet(view);
    QVERIFY2(text.contains("end"), qPrintable(text));
}

/// Its empty cells are to be written in.
void PageOutputTest::aTableWiderThanTheSheetIsAsWide()
{
    CLMHtmlView view;
    // At 1110 pixels the table is about 830 points wide, while an A4 sheet has 595, so it has to
    // be made smaller.
    QVERIFY(showPage(view, lm::makePage("<div id=BookView class=text><table style='width: 1110px' border=1>"
                                        "<tr><th>Day<th>Read<th>Learned<th>Prayer<tr><td>Monday<td>Ruth 1<td><td>"
                                        "</table></div>")
                               ->bytes()));
    evaluate(view, "layOutForPaper('')");
    // The words must still spread over more than 400 points. A table that shrank to its words
    // would be narrower, and its empty cells would have no room.
    QVERIFY(textOfFirstSheet(view, [](const QPdfSelection& text) { return text.boundingRectangle().width(); }) > 400);
}

void PageOutputTest::anEmptyLastLineNeedsNoSheet()
{
    CLMHtmlView view;
    // With margins of 15 millimetres the sheet has about 1009 pixels. Pictures of 700 and 290
    // nearly fill it, so the empty line behind them would start a second one. With 250 there is
    // room for a last bold line, but little below it.
    const std::string full = "<div><img width=10 height=700></div><div><img width=10 height=%1></div>";
    // Nor does a bold one need room below it for a text.
    for (const auto& [height, last] :
         {std::pair("290", "<div><br></div>"), std::pair("250", "<div><b>End</b></div>")}) {
        const std::string text = std::string(full).replace(full.find("%1"), 2, height) + last;
        QVERIFY(showPage(view, lm::makePage("<div id=BookView class=text>" + text + "</div>")->bytes()));
        evaluate(view, "layOutForPaper('')");
        // The size is fixed, and the margins are in millimetres, because the heights above are
        // reckoned for just this sheet.
        const QPageLayout paper(QPageSize(QPageSize::A4), QPageLayout::Portrait, {15, 15, 15, 15},
                                QPageLayout::Millimeter);
        const auto ask = [&](const auto& take) { view.page()->printToPdf(take, paper); };
        // Here the engine's own bytes are searched, where a new line follows the name, not a blank
        // as in the file that the queue has written.
        QCOMPARE(waitForAnswer<QByteArray>(ask).value_or(QByteArray()).count("/Type /Page\n"), 1);
    }
}

void PageOutputTest::aFrameToDrawInIsOnOneSheet()
{
    CLMHtmlView view;
    // Picture and frame need more than 1150 pixels together, so the frame can't stand on the first
    // sheet. It must go to the next as a whole, and the first shows no word of it.
    QVERIFY(showPage(view, lm::makePage("<div id=BookView class=text><p>Noah<br><img width=10 height=750></p>"
                                        "<div style='border: 1px solid; min-height: 400px'>Draw the ark</div></div>")
                               ->bytes()));
    evaluate(view, "layOutForPaper('')");
    QCOMPARE(textOfFirstSheet(view).trimmed(), "Noah");
}

void PageOutputTest::previewsWhatWillBePrinted()
{
    const QByteArray text = "<p style='margin-top: 4pt'>In the beginning</p>";
    // Once a plain page and once one with the head and tail of a book, which bring their own
    // styles and scripts.
    for (const QByteArray& page : {text, LoadBookPageHeadBible()->bytes() + text + LoadBookPageTail()->bytes()}) {
        CLMHtmlView view;
        view.resize(900, 750);
        QVERIFY(showPage(view, page));
        view.PrintPreview();
        // The area for the sheets exists as soon as the preview is asked for, but stays hidden
        // until they are ready.
        const auto* const sheets = view.findChild<QAbstractScrollArea*>();
        QVERIFY(sheets && !sheets->isVisible()); // it says that they are being made
        QTRY_VERIFY_WITH_TIMEOUT(sheets->isVisible(), 20000);
        // The document is read by the names of its properties. A text this short must fill a
        // single sheet, so a second, empty one would be noticed.
        QTRY_COMPARE(sheets->property("document").value<QObject*>()->property("pageCount").toInt(), 1);
    }
}

/// A slow picture of a page keeps nobody from printing it, and who has clicked again has no second window.
void PageOutputTest::nothingForPaperOpensLate()
{
    WebServer web;
    web.page("Peace", "<p>Peace<img src=never.png>");
    // The view is given a page of the kind used for foreign sites instead of its usual one.
    CLMHtmlView view(nullptr, [](CLMHtmlView& view) -> lm::HtmlPage* { return new lm::OutsidePage(view, &view); });
    view.Navigate(web.address("Peace").toStdString());
    // The second call comes while the first is still waiting for the page, and must not make a
    // second area.
    view.PrintPreview();
    view.PrintPreview();
    const QList<QAbstractScrollArea*> sheets = view.findChildren<QAbstractScrollArea*>();
    QCOMPARE(sheets.size(), 1);
    QTRY_VERIFY_WITH_TIMEOUT(sheets.front()->isVisible(), 20'000);

    // The page before isn't taken for one that doesn't come.
    view.Navigate(web.address("never").toStdString());
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.pdf");
    // Scheduled before Print(), which may not return until the dialog has been answered.
    QTimer::singleShot(0, [path] { printTo(path); });
    view.Print();
    // Five seconds are enough to show that the print is still waiting. A file at this point would
    // hold the page before.
    QTest::qWait(5'000);
    QVERIFY(lm::isPrinting() && !QFile::exists(path));
}

void PageOutputTest::aPageMayCloseWhileItIsPrinted()
{
    // Held by a pointer so that the view can be destroyed in the midst of the test, while both a
    // print and a preview depend on it.
    auto view = std::make_unique<CLMHtmlView>();
    QVERIFY(showPage(*view, "In the beginning"));
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.pdf");
    QTimer::singleShot(0, [path] { printTo(path); });
    view->Print();
    view->PrintPreview();
    view.reset();
    // The print must outlive its view. finishPrinting() then waits for its end, and the file must
    // not be empty.
    QVERIFY(lm::isPrinting());
    QVERIFY(lm::finishPrinting());
    QVERIFY(QFileInfo(path).size() > 0);
}

void PageOutputTest::whoPrintsAPageTwiceAtOnceIsTold()
{
    CLMHtmlView view;
    // Fifty sheets keep the first print busy long enough for the second to meet it.
    QVERIFY(showPage(view, QByteArray("<p style='break-after: page'>In the beginning</p>").repeated(50)));
    const QTemporaryDir folder;
    QTimer::singleShot(0, [&] { printTo(folder.filePath("a.pdf")); });
    view.Print();

    bool isTold = false;
    QTimer message;
    connect(&message, &QTimer::timeout, [&] {
        auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        // Print dialogs are left to printTo(); another modal dialog is taken for the message. It
        // is closed at once, because the call that opened it doesn't return before.
        if (dialog && !qobject_cast<QPrintDialog*>(dialog)) {
            isTold = true;
            dialog->reject();
        }
    });
    message.start(20);
    // Answers a print dialog for the second call, should one appear. The first print must still
    // write its file after the message.
    QTimer::singleShot(0, [&] { printTo(folder.filePath("b.pdf")); });
    view.Print();
    QVERIFY(isTold);
    QTRY_VERIFY_WITH_TIMEOUT(QFile::exists(folder.filePath("a.pdf")), 30000);
}

void PageOutputTest::whoPrintsTooMuchIsTold()
{
    // The body alone reaches the limit, and the tags that makeTask() puts around it go beyond.
    const TaskPtr task = makeTask(CLMMSHtmlTask::taskPrint, QByteArray(CLMMSHtmlTask::mostBytes, 'x'));
    m_queue.Enqueue(task);
    // The task fails within Enqueue(), before the event loop runs. The message comes later, so the
    // timer that waits for it can still be started afterwards.
    QCOMPARE(task->m_state, CLMMSHtmlTask::failed);
    bool isTold = false;
    QTimer message;
    connect(&message, &QTimer::timeout, [&] {
        if (auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
            isTold = true;
            dialog->reject();
        }
    });
    message.start(20);
    QTRY_VERIFY(isTold);
}

void PageOutputTest::whoGivesUpALongPrintGetsNoFile()
{
    const QTemporaryDir folder;
    // The first print is given up, the second runs to its end. The second proves that the same
    // print does leave a file if nobody stops it.
    for (const QString name : {"given up.pdf", "a.pdf"}) {
        auto view = std::make_unique<CLMHtmlView>();
        view->show();
        // With 600 sheets the print takes long enough for the progress window to appear, which the
        // test needs for its button.
        QVERIFY(showPage(*view, QByteArray("<p style='break-after: page'>In the beginning</p>").repeated(600)));
        QTimer::singleShot(0, [&] { printTo(folder.filePath(name)); });
        view->Print();
        QTRY_VERIFY(view->findChild<CProgressWnd*>());
        if (name != "a.pdf") {
            view->findChild<CProgressWnd*>()->findChild<QPushButton*>()->click();
            // Leaves the click time to take effect before the view goes.
            QTest::qWait(100);
            view.reset(); // and the progress with it
        }
        // The next round, and the look into the folder, must wait for the end of the print, or a
        // file written late would be missed.
        QTRY_VERIFY_WITH_TIMEOUT(!lm::isPrinting(), 60000);
    }
    // Only whole names count here: a leftover of the first print under its own or another name
    // would make the list longer.
    QCOMPARE(QDir(folder.path()).entryList(QDir::Files), QStringList("a.pdf"));
}

WEB_TEST_MAIN(PageOutputTest)
#include "PageOutputTest.moc"
