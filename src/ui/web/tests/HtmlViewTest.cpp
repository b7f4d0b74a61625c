#include "PageTester.h"

#include "core/Settings.h"
#include "kit/TypedAhead.h"
#include "kit/WritersClicks.h"
#include "markup/PageFrames.h"
#include "web/HtmlCtrl.h"
#include "web/HtmlEditing.h"

#include <QAbstractEventDispatcher>
#include <QAccessible>
#include <QClipboard>
#include <QDialog>
#include <QEventLoop>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QMenu>
#include <QSignalSpy>
#include <QTest>
#include <QTimer>
#include <QWebEngineHistory>
#include <QWebEngineScript>
#include <QWebEngineSettings>

#include <xcb/xcb.h>

#include <csignal>

// QtTest runs the private slots in the order of their declaration on one object, and a slot with
// the ending _data fills the table for its namesake. Pages and settings changed by one slot are
// therefore still there in the next, so a slot sets the pages that it reads. A failed check
// returns from its slot at once.
class HtmlViewTest : public QObject
{
    Q_OBJECT

private slots:
    void loadsPagesUnderTheirAddress();
    void exchangesTheTextWithinAFrame();
    void whatWasFoundStaysInSight();
    void lastAddressAskedForIsShown();
    void addressAskedForTwiceIsLoadedOnce();
    void everythingHasItsTrueType_data();
    void everythingHasItsTrueType();
    void newColoursShowAtOnce();
    void readersWhoDontSeeHearWhereTheyAre();
    void aDoubleClickOnALinkEndsWhereItLeads();
    void allKindsOfPagesShareOneProcess();
    void aPageOutlivesItsProcess();
    void servesTheWebAlias();
    void keepsAPageWhileTheReaderCanGoBackToIt();
    void foreignScriptsDoNotRun();
    void foreignHtmlLeadsNowhere();
    void scriptsOfFilesDoNotRun();
    void followsLinksAsTheyAreWritten_data();
    void followsLinksAsTheyAreWritten();
    void knowsWhatLiesUnderThePointer();
    void tellsWhenAFunctionIsMissing();
    void aViewThatIsGoneHearsNoAnswer();
    void aPageStaysUntilItsScriptsAskNothingMore();
    void aPageIsKnownToScreenReadersUntilItsEnd();
    void menuNamesTheWord();
    void keysWaitForTheMenu();
    void keysWaitForWhatALinkLeadsTo();
    void keysWaitForNoViewThatIsGone();
    void commandsWaitForTheClicksBeforeThem();
    void keysLeaveAPageAlsoAfterAMenu();
    void whoScrollsAPageByItsBarWritesOn();
    void fieldsOfADialogAreReplacedByWhatIsTyped();

private:
    // The text goes in unescaped, so callers can pass markup. Pages made here share one head and
    // tail, which is what lets a view swap their text without loading a new document.
    static QByteArray simplePage(const QByteArray& text)
    {
        return LoadHtmlPageHead()->bytes() + text + MakeHtmlPageTail()->bytes();
    }

    // Keys are addresses without their fragment: a page kept under ".../Gen+1" also answers a
    // request for ".../Gen+1#T:1".
    TestPages m_pages;
};

void HtmlViewTest::loadsPagesUnderTheirAddress()
{
    m_pages.pages["lm://book/default/5/7/Gen+1"] = simplePage("In the beginning");
    CLMHtmlView view;
    QVERIFY(loadPage(view, "lm://book/default/5/7/Gen+1#T:1"));
    // The fragment is no part of the key above, but the view has to keep it in the address that it
    // reports.
    QCOMPARE(view.GetURL(), "lm://book/default/5/7/Gen+1#T:1");
    QCOMPARE(evaluate(view, "document.body.innerText").toString(), "In the beginning");
}

void HtmlViewTest::exchangesTheTextWithinAFrame()
{
    m_pages.pages["lm://book/default/1/1/a"] = simplePage("<p>first</p>");
    // The anchor lies below 3000 pixels of text in a view 400 high, so a scrollY above 2000 can
    // come only from a jump to it.
    m_pages.pages["lm://book/default/1/2/b"] =
        simplePage("<p style='height: 3000px'>second</p><a name='T:7'>λόγος</a>");
    // Another head than that of the two pages before, so exchanging the text would not be enough
    // here.
    m_pages.pages["lm://book/default/1/3/c"] = LoadBookPageHeadBible()->bytes() + "third" + LoadBookPageTail()->bytes();
    // The mark is set on the window by script and dies with the document. After a real load it is
    // undefined, and the comparison gives false.
    const auto isSamePage = [](CLMHtmlView& view) { return evaluate(view, "window.isSame === true").toBool(); };
    // Paragraph breaks come out of innerText as line feeds; simplified() turns them into single
    // spaces, hence "second λόγος".
    const auto text = [](CLMHtmlView& view) {
        return evaluate(view, "getTextElement().innerText").toString().simplified();
    };
    CLMHtmlView view;
    view.resize(600, 400);
    view.show();
    QVERIFY(goOn(view, "lm://book/default/1/1/a"));
    evaluate(view, "window.isSame = true");

    QVERIFY(goOn(view, "lm://book/default/1/2/b#T:7"));
    QVERIFY(isSamePage(view));
    QCOMPARE(text(view), "second λόγος");
    QVERIFY(evaluate(view, "scrollY").toInt() > 2000);
    QTRY_COMPARE(view.GetURL(), "lm://book/default/1/2/b#T:7");
    // An exchange of the text adds no entry to the engine's history, so after going from a to b
    // there is still nothing to go back to.
    QVERIFY(!view.page()->history()->canGoBack());

    QVERIFY(goOn(view, "lm://book/default/1/3/c"));
    QVERIFY2(!isSamePage(view), "this page has another frame");
    QCOMPARE(text(view), "third");
}

void HtmlViewTest::whatWasFoundStaysInSight()
{
    // 11,000 characters before the anchor and as many after it. Each change of width breaks these
    // lines anew and moves the anchor far up or down, so a view that merely kept its scroll
    // position would lose it.
    const QByteArray words = QByteArray("many words ").repeated(1000);
    m_pages.pages["lm://book/default/1/4/d"] = simplePage(words + "<a name='T:7'>λόγος</a> " + words);
    CLMHtmlView view;
    view.resize(800, 400);
    view.show();
    QVERIFY(loadPage(view, "lm://book/default/1/4/d#T:7"));
    // The anchor's top must lie between the edges of the window; up to 2 pixels above the upper
    // edge still pass.
    const auto isInSight = [&view] {
        const QString top = "document.getElementsByName('T:7')[0].getBoundingClientRect().top";
        return evaluate(view, top + " > -2 && " + top + " < innerHeight").toBool();
    };
    QTRY_VERIFY(isInSight());
    for (const QSize size : {QSize(300, 400), QSize(900, 100)}) {
        view.resize(size);
        // Wait until the page has taken the new width. Before that the old layout would still have
        // the anchor in sight and the next check would prove nothing.
        QTRY_COMPARE(evaluate(view, "innerWidth").toInt(), size.width());
        QTRY_VERIFY(isInSight());
    }
    // Once the page has been scrolled away from the anchor, a change of size must no longer bring
    // it back.
    evaluate(view, "scrollTo(0, 0)");
    QTRY_VERIFY(!isInSight());
    QTest::qWait(200); // the page hears of it a moment later
    view.resize(800, 400);
    QTRY_COMPARE(evaluate(view, "innerWidth").toInt(), 800);
    // Time for an unwanted scroll to show itself, since a check made at once would pass too early.
    QTest::qWait(100);
    QCOMPARE(evaluate(view, "scrollY").toInt(), 0);
}

void HtmlViewTest::lastAddressAskedForIsShown()
{
    for (const char* const name : {"a", "b", "c", "d"})
        m_pages.pages[QString("lm://book/default/1/1/") + name] = simplePage(name);
    const auto address = [](char name) { return std::string("lm://book/default/1/1/") + name; };
    CLMHtmlView view;
    QVERIFY(loadPage(view, address('a')));
    // Three requests without a wait between them, by both ways of opening a page. Whichever answer
    // comes in last, the address asked for last has to win.
    view.GoOn(address('b'));
    view.Navigate(address('c'));
    view.GoOn(address('d'));
    // The body can be missing while one document gives way to the next; with ?. the script then
    // yields undefined instead of throwing.
    QTRY_COMPARE(evaluate(view, "document.body?.innerText").toString(), "d");
    // An answer to b or c that comes late would replace the text within this time.
    QTest::qWait(300);
    QCOMPARE(evaluate(view, "document.body.innerText").toString(), "d");
}

void HtmlViewTest::addressAskedForTwiceIsLoadedOnce()
{
    for (const char* const name : {"a", "b"})
        m_pages.pages[QString("lm://book/default/1/1/") + name] = simplePage(name);
    CLMHtmlView view;
    QVERIFY(loadPage(view, "lm://book/default/1/1/a"));
    // Set up after page a has loaded, so that the count covers b alone. A second load of b would
    // make it 2.
    const QSignalSpy loaded(&view, &QWebEngineView::loadFinished);
    view.GoOn("lm://book/default/1/1/b");
    view.GoOn("lm://book/default/1/1/b");
    QTRY_COMPARE(evaluate(view, "document.body?.innerText").toString(), "b");
    QTest::qWait(300);
    QCOMPARE(loaded.count(), 1);
}

void HtmlViewTest::everythingHasItsTrueType_data()
{
    QTest::addColumn<QByteArray>("content"); // of a file; empty for what is built in
    QTest::addColumn<QString>("type");
    const auto row = [](const char* url, const QByteArray& content, const char* type) {
        QTest::newRow(url) << content << QString(type);
    };
    row("lm://internal/html_lmstyle.css", {}, "text/css");
    row("lm://internal/html_lmscript.js", {}, "text/javascript");
    row("lm://internal/html_editor.htm", {}, "text/html");
    row("lm://internal/image_ribbonorm.png", {}, "image/png");
    row("lm://internal/image_place.bmp", {}, "image/bmp");
    // The ending in the address counts for nothing here: a book page is HTML even if its last part
    // looks like the name of a picture.
    row("lm://book/default/5/7/x.png", "a page", "text/html");
    // The space stays encoded: the same text serves as key of the page and as address.
    row("lm://file/default/a%20b.txt", "λόγος", "text/plain");
    row("lm://file/default/a.html", "<p>λόγος", "text/html");
    row("lm://file/default/a.svg", "<svg xmlns='http://www.w3.org/2000/svg'/>", "image/svg+xml");
    // With no ending to go by, the type has to come from the content, here the signature that
    // begins each PNG file.
    row("lm://file/default/without-ending", "\x89PNG\r\n\x1a\n", "image/png");
}

void HtmlViewTest::everythingHasItsTrueType()
{
    QFETCH(QByteArray, content);
    // The name of a row is the address itself, so the table needs no column for it.
    const QString url = QTest::currentDataTag();
    if (!content.isEmpty())
        m_pages.pages[url] = content;
    CLMHtmlView view;
    loadPage(view, url.toStdString());
    // Qt's switch for JavaScript governs the main world only. A script in the application world
    // sees the same document and answers even where the page's own scripts are turned off.
    const auto ask = [&](const auto& take) {
        view.page()->runJavaScript("[document.contentType, document.characterSet]", QWebEngineScript::ApplicationWorld,
                                   take);
    };
    // Without an answer this becomes an empty list, and the check of its size returns before
    // answer[0] is touched.
    const QVariantList answer = waitForAnswer<QVariant>(ask).value_or(QVariant()).toList();
    QCOMPARE(answer.size(), 2);
    QTEST(answer[0].toString(), "type");
    if (url.endsWith(".txt"))
        QCOMPARE(answer[1].toString(), "UTF-8");
}

/// Starting one would take longer than all the rest.
void HtmlViewTest::newColoursShowAtOnce()
{
    CLMHtmlView view;
    // Gives the address of the style sheet and the number of sheets loaded, such as "address 1".
    // New colours have to change the address, because the engine may reuse what it has kept under
    // the old one.
    const QString styleSheet = "document.querySelector('link').href + ' ' + document.styleSheets.length";
    QVERIFY(showPage(view, simplePage("text")));
    const QString before = evaluate(view, styleSheet).toString();
    // An ending of " 0" would mean that the link is there but no rules were loaded.
    QVERIFY(!before.endsWith(" 0"));
    CLMSettings::Instance()->m_doccolors.m_color_background = 0x00203040;
    QVERIFY(showPage(view, simplePage("text")));
    const QString after = evaluate(view, styleSheet).toString();
    QVERIFY2(after != before, "the engine would take the rules that it has kept");
    // This text exists in the live document and nowhere else. It is still there at the end only if
    // the new styles came without loading the page again.
    evaluate(view, "document.body.append('written by now')");
    CLMSettings::Instance()->m_doccolors.m_color_background = 0x00304050;
    // Called without a view: the pages that are already open have to take the new colours by
    // themselves.
    CLMHtmlView::ShowNewStyles();
    QTRY_VERIFY(evaluate(view, styleSheet) != after);
    QVERIFY(evaluate(view, "document.body.innerText").toString().contains("written by now"));
    m_pages.pages["lm://book/default/5/7/x"] = simplePage("other text");
    CLMSettings::Instance()->m_doccolors.m_color_background = 0x00405060;
    QVERIFY(goOn(view, "lm://book/default/5/7/x"));
    QVERIFY2(evaluate(view, styleSheet) != after, "the text alone would keep the colours before");
}

void HtmlViewTest::readersWhoDontSeeHearWhereTheyAre()
{
    CLMHtmlView view;
    // A small book page with the cases that need a name: titles known by their size alone, a note
    // marked by a star, two numbers after one word, a picture, and a reference that leaves out its
    // book.
    m_pages.pages["lm://book/default/1/4/d"] =
        LoadBookPageHeadBible()->bytes() +
        "<p><span style='font-size:20pt'>Genesis</span></p><p><span style='font-size:16pt'>Genesis 1</span></p>"
        "<p><span style='font-size:12pt'><a name='SyncTree' id='T:3'><sup>1</sup></a>In the "
        "beginning<sup><a href='x'>*</a></sup> God <i>created</i>,<sup><a href='y'>H853</a></sup> <sup><a "
        "href='z'>H1254</a></sup> <a href='lm://media/default/7/ark.png/Noah%27s+ark/'>▸</a> "
        "<a href='v'>Gen 1</a>; <a href='w'>2</a></span></p>" +
        LoadBookPageTail()->bytes();
    QVERIFY(loadPage(view, "lm://book/default/1/4/d"));
    view.CallPageScript("describePage", {"KJV - Gen 1:1", "en"}); // without a screen reader nobody does
    QCOMPARE(evaluate(view, "document.title").toString(), "KJV - Gen 1:1");
    // Joins level and text of each heading. The size decides the level: 20pt gives 1, 16pt gives
    // 2, and the 12pt text of the verse is no heading.
    const QString headings = "[...document.querySelectorAll('[role=heading]')]"
                             ".map(one => one.ariaLevel + ' ' + one.innerText.trim()).join()";
    QCOMPARE(evaluate(view, headings).toString(), "1 Genesis,2 Genesis 1");
    // The anchor around the verse number has no href, so the first match is the star, which is
    // named after the verse that it stands in.
    QCOMPARE(evaluate(view, "document.querySelector('a[href]').ariaLabel").toString(), "Note on verse 1");
    // Both numbers belong to "created". The second must look past the first one to find its word.
    QCOMPARE(evaluate(view, "document.querySelector('a[href=y]').ariaLabel").toString(), "created H853");
    QCOMPARE(evaluate(view, "document.querySelector('a[href=z]').ariaLabel").toString(), "created H1254");
    // The link says just "2" and takes its book from the reference before it, "Gen 1".
    QCOMPARE(evaluate(view, "document.querySelector('a[href=w]').ariaLabel").toString(), "Gen 2");
    // The name is the last part of the link, decoded: %27 becomes an apostrophe and + a space.
    QCOMPARE(evaluate(view, "document.querySelector('a[href*=media]').ariaLabel").toString(), "Picture: Noah's ark");
}

void HtmlViewTest::aDoubleClickOnALinkEndsWhereItLeads()
{
    CLMHtmlView view;
    const auto framed = [](const QByteArray& text) {
        return LoadHtmlPageHead()->bytes() + text + MakeHtmlPageTail()->bytes();
    };
    m_pages.pages["lm://book/default/1/5/d"] = framed("<a href='x'>Snow and Anna</a>");
    QVERIFY(showPage(view, framed("harmless")));
    // dispatchEvent returns false when a handler has cancelled the event, so true here means that
    // the page swallowed it. The detail is the number of the click within a series: 2 is the
    // second half of a double click.
    const QString isLost = "!document.body.dispatchEvent(new MouseEvent('%1', { detail: %2, cancelable: true }))";
    // goOn can exchange the text within the same document, while loadPage loads. The rule must
    // hold after either.
    for (bool (*const open)(CLMHtmlView&, const std::string&) : {goOn, loadPage}) {
        QVERIFY(open(view, "lm://book/default/1/5/d"));
        // The page has just come and has seen no first half, so this second half belongs to a
        // click on the page before. Let through, it would follow a link that merely happens to lie
        // there now.
        for (const char* const name : {"mousedown", "click"})
            QCOMPARE(evaluate(view, isLost.arg(name).arg(2)), true);
        // A double click that begins on this page is left alone in both halves.
        for (const int half : {1, 2})
            QCOMPARE(evaluate(view, isLost.arg("mousedown").arg(half)), false);
    }
}

void HtmlViewTest::allKindsOfPagesShareOneProcess()
{
    CLMHtmlView view;
    // A set, so four loads in the same process leave one entry.
    QSet<qint64> processes;
    for (const char* url : {"lm://book/default/5/7/x", "lm://search/default/1/5/7/2",
                            "lm://bcv/default/5/1/1/1/1/1/1//", "lm://drprange/default/1/1/1/1/1/2/5"}) {
        m_pages.pages[url] = simplePage("page");
        QVERIFY(loadPage(view, url));
        processes += view.page()->renderProcessPid();
    }
    QCOMPARE(processes.size(), 1);
}

void HtmlViewTest::aPageOutlivesItsProcess()
{
    m_pages.pages["lm://book/default/5/7/x"] = simplePage("still here");
    // Declared before the widgets that it adopts. They are destroyed first and take themselves off
    // their parent, which would otherwise delete objects on the stack.
    QWidget window;
    QHBoxLayout layout(&window);
    CLMHtmlView view;
    QLineEdit other;
    layout.addWidget(&view);
    layout.addWidget(&other);
    // Otherwise the engine gives the view the focus with each navigation, also with the one that
    // brings the page back.
    view.page()->settings()->setAttribute(QWebEngineSettings::FocusOnNavigationEnabled, false);
    QVERIFY(loadPage(view, "lm://book/default/5/7/x"));
    window.show();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    other.setFocus();
    // Starts after the focus was set, so that each move counted is one caused by the lost process.
    const QSignalSpy moved(qApp, &QApplication::focusChanged);
    for (int i = 0; i < 2; ++i) { // as when the memory is short
        QSignalSpy loaded(&view, &CLMHtmlView::loadFinished);
        // SIGKILL can't be caught, so the process gets no chance to say goodbye. The second round
        // shows that the process started as a replacement can be lost as well.
        kill(view.page()->renderProcessPid(), SIGKILL);
        // The death may first be reported as a failed load, so wait until the latest report is a
        // success. A new process has to start, hence the longer limit.
        QTRY_VERIFY_WITH_TIMEOUT(!loaded.isEmpty() && loaded.back()[0].toBool(), 10'000);
        QCOMPARE(evaluate(view, "document.body.innerText").toString(), "still here");
    }
    QCOMPARE(moved.size(), 0); // whoever writes elsewhere goes on there
}

void HtmlViewTest::servesTheWebAlias()
{
    m_pages.pages["lm://gmap/default/1/2"] = simplePage("a map");
    CLMHtmlView view;
    QVERIFY(loadPage(view, "http://lanternist/gmap/default/1/2"));
    QCOMPARE(evaluate(view, "document.body.innerText").toString(), "a map");
}

void HtmlViewTest::keepsAPageWhileTheReaderCanGoBackToIt()
{
    const auto text = [](CLMHtmlView& view) { return evaluate(view, "document.body?.innerText").toString(); };
    std::uint32_t first = 0;
    {
        CLMHtmlView view;
        QVERIFY(showPage(view, simplePage("first")));
        // The address of a page shown from memory ends with its number in the store.
        first = QString::fromStdString(view.GetURL()).section('/', -1).toUInt();
        QVERIFY(showPage(view, simplePage("second")));
        // back() returns to the first page and reload() fetches it once more. Both need the
        // content in the store, although another page was shown in between.
        for (const auto go : {&CLMHtmlView::back, &CLMHtmlView::reload}) {
            QSignalSpy loaded(&view, &CLMHtmlView::loadFinished);
            (view.*go)();
            QVERIFY(loaded.wait());
            QCOMPARE(text(view), "first");
        }
        QVERIFY(m_pages.store.Get(first)->GetSize() > 0);
    }
    // The history went with the view, so nothing can ask for the page now. For a number that it no
    // longer has, the store gives an object of size 0.
    QCOMPARE(m_pages.store.Get(first)->GetSize(), 0u);
}

/// Notes and feeds bring their own HTML. Their scripts could call the program, and read files.
void HtmlViewTest::foreignScriptsDoNotRun()
{
    CLMHtmlView view;
    // Two ways for a script to start: its own element, and the handler of a picture that can't be
    // loaded. Each would write another text over "safe".
    QVERIFY(showPage(view, simplePage("<b id=text>safe</b><script>text.innerText = 'script'</script>"
                                      "<img src=x onerror=\"text.innerText = 'handler'\">")));
    QTest::qWait(200);
    QCOMPARE(evaluate(view, "text.innerText").toString(), "safe");
}

void HtmlViewTest::foreignHtmlLeadsNowhere()
{
    CLMHtmlView view;
    // One attempt to leave needs no reader at all, the refresh after 0 seconds; the other is a
    // form, sent further down by script.
    QVERIFY(showPage(view, simplePage("<meta http-equiv=refresh content='0;url=https://127.0.0.1/'>"
                                      "<form action='https://127.0.0.1/'><input name=a></form>text")));
    const std::string address = view.GetURL();
    QTest::qWait(200);
    evaluate(view, "document.forms[0].submit()");
    QTest::qWait(200);
    QCOMPARE(view.GetURL(), address);
    QCOMPARE(evaluate(view, "document.body.innerText").toString().trimmed(), "text");
}

void HtmlViewTest::scriptsOfFilesDoNotRun()
{
    m_pages.pages["lm://file/default/a.html"] = "<b id=text>safe</b><script>text.innerText = 'script'</script>";
    // toPlainText asks the engine for the text, so no script has to run in the file's page for
    // this check.
    const auto text = [](CLMHtmlView& view) {
        const auto ask = [&](const auto& take) { view.page()->toPlainText(take); };
        return waitForAnswer<QString>(ask).value_or("no answer").trimmed();
    };
    CLMHtmlView view;
    QVERIFY(loadPage(view, "lm://file/default/a.html"));
    QCOMPARE(text(view), "safe");
    QVERIFY(showPage(view, simplePage("page")));
    // Pages of the program still need their scripts, so the ban on those of files must not outlast
    // the file.
    QCOMPARE(evaluate(view, "typeof getHit").toString(), "function");
    // Going back has to bring the ban back too, though the page in between was allowed scripts.
    view.back();
    QTRY_COMPARE(text(view), "safe");
}

void HtmlViewTest::followsLinksAsTheyAreWritten_data()
{
    // Some of these are no valid addresses, with spaces, quotes or no scheme. They have to arrive
    // letter by letter, not as the engine would normalise them.
    QTest::addColumn<QString>("address");
    QTest::newRow("internal") << "lm://bcv/default/5/1/1/1/1/1/1//";
    QTest::newRow("older book, with a file name") << "lm://dirilinkto2 \"maps\\a b.jpg\", \"A map\"";
    QTest::newRow("older book, without a scheme") << "dirilinkto4 43 3:16";
    QTest::newRow("web") << "https://example.org/a?b=c";
}

void HtmlViewTest::followsLinksAsTheyAreWritten()
{
    QFETCH(QString, address);
    CLMHtmlView view;
    // The click goes to an element inside the link, so the page has to look for the link around
    // it.
    QVERIFY(showPage(view, simplePage("<a href='" + address.toUtf8() + "'>go <b id=word>there</b></a>")));
    const std::string url = view.GetURL();
    QSignalSpy clicked(&view, &CLMHtmlView::linkClicked);
    evaluate(view, "word.click()");
    QTRY_COMPARE(clicked.size(), 1);
    QCOMPARE(clicked.first().first().toString(), address);
    // The view reports the link but doesn't go there itself.
    QCOMPARE(view.GetURL(), url);
}

void HtmlViewTest::knowsWhatLiesUnderThePointer()
{
    CLMHtmlView view;
    view.resize(600, 400);
    view.show();
    // Large letters make the fixed points below fall on known words. The hidden elements after
    // "Grace" carry its morphology and lemma; the number after "peace" stands in a link of its
    // own.
    QVERIFY(showPage(view, simplePage("<div style='font: 40px Serif, LMGreekHebrew'><a href='lm://x'>Grace</a>"
                                      "<i id=morphology hidden>N-NSF</i><i id=lemma hidden>grace</i>, peace"
                                      "<sup><a href='linktostrongs:data//G1515;vhid//1;'>G1515</a></sup></div>")));
    // x is put into the script as it stands, so it may be a number or an expression. The hit is
    // read right after the call, so the page must have reported it before the script's answer
    // arrives.
    const auto pointAt = [&view](const char* x) {
        evaluate(view, QString("document.querySelector('div').dispatchEvent(new MouseEvent('contextmenu',"
                               "{bubbles: true, clientX: %1, clientY: 40}))")
                           .arg(x));
    };
    pointAt("50");
    QCOMPARE(view.GetHitInfo().m_word, "Grace");
    QCOMPARE(view.GetHitInfo().m_link, "lm://x");
    QCOMPARE(view.GetHitInfo().m_morphology, "N-NSF");
    QCOMPARE(view.GetHitInfo().m_strongsNumber, "");
    // "peace" takes its number from the link that follows it, yet the pointer isn't over that
    // link. The comma is no part of the word, and nothing may remain from the hit on "Grace".
    pointAt("170");
    QCOMPARE(view.GetHitInfo().m_word, "peace");
    QCOMPARE(view.GetHitInfo().m_strongsNumber, "G1515");
    QVERIFY(!view.GetHitInfo().m_bOverLink);
    QCOMPARE(view.GetHitInfo().m_morphology, "");
    pointAt("document.querySelector('sup').getBoundingClientRect().left + 9");
    QCOMPARE(view.GetHitInfo().m_word, "G1515");
    QCOMPARE(view.GetHitInfo().m_strongsNumber, "G1515");
    // Right of the text but still on its line: the nearest word must not be taken for the one
    // pointed at.
    pointAt("500");
    QCOMPARE(view.GetHitInfo().m_word, "");
}

void HtmlViewTest::tellsWhenAFunctionIsMissing()
{
    CLMHtmlView view;
    QVERIFY(showPage(view, simplePage("text")));
    // Tells three cases apart: a result, an invalid value for a missing function, and "no answer"
    // if the callback is never called. The last is a valid string, so silence can't pass for a
    // missing function.
    const auto call = [&](const QString& function, const QVariantList& arguments) {
        const auto ask = [&](const auto& take) { view.CallPageScript(function, arguments, take); };
        return waitForAnswer<QVariant>(ask).value_or("no answer");
    };
    QVERIFY(!call("noSuchFunction", {1, "a"}).isValid());
    QCOMPARE(call("cleanWord", {"peace, "}).toString(), "peace");
}

void HtmlViewTest::aViewThatIsGoneHearsNoAnswer()
{
    auto view = std::make_unique<CLMHtmlView>();
    QVERIFY(showPage(*view, simplePage("text")));
    int answers = 0;
    // Both questions are still open when the view goes. An answer given during its destruction
    // would count as well, for the number is read right after it.
    view->CallPageScript("cleanWord", {"peace"}, [&](const QVariant&) { ++answers; });
    view->GetBodyInnerHtml([&](const QString&) { ++answers; });
    view.reset();
    QCOMPARE(answers, 0);
}

/// One that went earlier could leave a script waiting for its answer for ever, and the other pages of its process with
/// it.
void HtmlViewTest::aPageStaysUntilItsScriptsAskNothingMore()
{
    auto view = std::make_unique<CLMHtmlView>();
    QVERIFY(showPage(*view, simplePage("text")));
    // Becomes null by itself when the page is deleted, and so tells when that happens.
    const QPointer<QWebEnginePage> page = view->page();
    bool isThere = false;
    QEventLoop program;
    // The view is destroyed within a running event loop, right after its page was made to call the
    // program. The page must still exist at that moment and go later, once the loop has had its
    // turns.
    QTimer::singleShot(0, &program, [&] {
        view->page()->runJavaScript("external.GetPageState()");
        view.reset();
        isThere = page;
        program.quit();
    });
    program.exec();
    QVERIFY(isThere);
    QTRY_VERIFY(!page);
}

/// The engine goes on telling them of it for a moment after its window was closed.
void HtmlViewTest::aPageIsKnownToScreenReadersUntilItsEnd()
{
    // The engine describes its pages to screen readers only while accessibility is active.
    QAccessible::setActive(true);
    auto view = std::make_unique<CLMHtmlView>();
    view->show();
    QVERIFY(showPage(*view, simplePage("text")));
    QAccessibleInterface* const window = QAccessible::queryAccessibleInterface(view.get());
    QTRY_VERIFY(window->childCount() > 0 && window->child(0)->role() == QAccessible::WebDocument);
    // The id is kept instead of the pointer: for an interface that is gone the lookup gives null,
    // where the pointer would dangle.
    const QAccessible::Id document = QAccessible::uniqueId(window->child(0));
    const QPointer<QWebEnginePage> page = view->page();
    bool isKnown = false;
    QEventLoop program;
    QTimer::singleShot(0, &program, [&] {
        view.reset();
        isKnown = page && QAccessible::accessibleInterface(document);
        program.quit();
    });
    program.exec();
    // Turned off before the checks, since a failing one returns and would leave it on for the
    // slots that follow.
    QAccessible::setActive(false);
    QVERIFY(isKnown);
    QTRY_VERIFY(!page);
}

void HtmlViewTest::menuNamesTheWord()
{
    CLMHtmlCtrl control;
    control.SetWebDictionaries({"A dictionary"});
    QVERIFY(showPage(control, simplePage("<p style='font-size:40px'>Grace</p>")));
    // Fills a new menu each time and marks disabled entries with " -", so one list shows both
    // names and states. Only the first four are compared.
    const auto captions = [&control] {
        QMenu menu;
        control.FillWordMenu(menu);
        QStringList texts;
        for (const QAction* action : menu.actions())
            texts.append(action->text() + (action->isEnabled() ? "" : " -"));
        return texts.mid(0, 4);
    };
    QCOMPARE(captions(), QStringList({"Search for -", "Pronounce -", "Quick Define -", "Web Define -"}));
    // Puts the page's pointer 60 pixels to the right and 20 below the top of the paragraph, inside
    // "Grace", and has the page report what is there. first() can be used before its definition
    // because function declarations are hoisted.
    evaluate(control, "pointer.x = 60; pointer.y = first().top + 20; reportHit();"
                      "function first() { return document.querySelector('p').getBoundingClientRect(); }");
    QCOMPARE(captions(), QStringList({"Search for \"Grace\"", "Pronounce \"Grace\" -", "Quick Define \"Grace\"",
                                      "Web Define \"Grace\""}));
}

void HtmlViewTest::keysWaitForTheMenu()
{
    // Sends a made-up key press through the native event filters. True means that a filter took
    // it, which is how a key is held back until later.
    const auto isKeyHeld = [] {
        xcb_key_press_event_t key{.response_type = XCB_KEY_PRESS};
        return QAbstractEventDispatcher::instance()->filterNativeEvent("xcb_generic_event_t", &key, nullptr);
    };
    CLMHtmlCtrl control;
    QVERIFY(showPage(control, simplePage("Grace")));
    for (const bool isOpen : {false, true}) {
        // A new one for each round, made before the key is pressed, so that it sees this key and
        // carries nothing over.
        const lm::TypedAhead typed(&control);
        QSignalSpy menu(&control, &CLMHtmlView::contextMenuRequested);
        // The focus proxy is the engine's inner widget, which is the one that takes the keys.
        QTest::keyClick(control.focusProxy(), Qt::Key_Menu);
        if (isOpen)
            QVERIFY(menu.wait());
        // Keys are held from the press of the menu key until the page has asked for its menu.
        QCOMPARE(isKeyHeld(), !isOpen);
    }
}

void HtmlViewTest::keysWaitForWhatALinkLeadsTo()
{
    const auto isKeyHeld = [] {
        xcb_key_press_event_t key{.response_type = XCB_KEY_PRESS};
        return QAbstractEventDispatcher::instance()->filterNativeEvent("xcb_generic_event_t", &key, nullptr);
    };
    CLMHtmlView view;
    view.show();
    for (const bool isFollowed : {false, true}) {
        const lm::TypedAhead typed(nullptr);
        QVERIFY(showPage(view, simplePage("<a href='lm://x'>Grace</a>")));
        QSignalSpy link(&view, &CLMHtmlView::linkClicked);
        // Tab moves to the link and Return follows it. In the first round nothing waits after
        // this, so the key must still be held.
        QTest::keyClick(view.focusProxy(), Qt::Key_Tab);
        QTest::keyClick(view.focusProxy(), Qt::Key_Return);
        if (isFollowed) {
            // The signal may have come already, and wait() would then wait for another one.
            QVERIFY(!link.isEmpty() || link.wait());
            bool isDone = false;
            // Following the link isn't the end: the keys are free once the view has come to what
            // was queued behind them.
            view.AfterKeys([&isDone] { isDone = true; });
            QTRY_VERIFY(isDone);
        }
        QCOMPARE(isKeyHeld(), !isFollowed);
    }
}

void HtmlViewTest::keysWaitForNoViewThatIsGone()
{
    const auto isKeyHeld = [] {
        xcb_key_press_event_t key{.response_type = XCB_KEY_PRESS};
        return QAbstractEventDispatcher::instance()->filterNativeEvent("xcb_generic_event_t", &key, nullptr);
    };
    const lm::TypedAhead typed(nullptr);
    auto view = std::make_unique<CLMHtmlView>();
    m_pages.pages["lm://book/default/1/1/a"] = simplePage("Grace");
    view->Navigate("lm://book/default/1/1/a");
    // The function does nothing; what matters is that the view goes while this wait is still open.
    // Keys held for it would otherwise never be released.
    view->AfterKeys([] {});
    view.reset();
    QVERIFY(!isKeyHeld());
}

/// A busy page gets to the clicks behind the scripts that are called later.
void HtmlViewTest::commandsWaitForTheClicksBeforeThem()
{
    CLMHtmlView view;
    view.resize(600, 400);
    view.show();
    QVERIFY(showPage(view, simplePage("<p style='font-size: 40px; margin: 0'>Grace<br>peace</p>")));
    const auto choose = [&view](double y) {
        const auto process = pid_t(view.page()->renderProcessPid());
        // Stops the page's process for 300 ms, so the clicks pile up there while the program goes
        // on to its next command.
        kill(process, SIGSTOP);
        QTimer::singleShot(300, &view, [process] { kill(process, SIGCONT); });
        // The order in which Qt reports a double click: press, release, double click, release. On
        // a release no button is down any more.
        for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease,
                                        QEvent::MouseButtonDblClick, QEvent::MouseButtonRelease}) {
            const bool isUp = type == QEvent::MouseButtonRelease;
            QMouseEvent part(type, {40., y}, view.mapToGlobal(QPointF(40, y)), Qt::LeftButton,
                             isUp ? Qt::NoButton : Qt::LeftButton, {});
            QCoreApplication::sendEvent(view.focusProxy(), &part);
        }
    };
    // With letters of 40 pixels, y 30 lies in the first line, "Grace", and y 80 in the second,
    // "peace". Several rounds give an error of timing more chances to show.
    for (int i = 0; i < 3; ++i) {
        choose(30);
        // Emptied so that "Grace" from the round before can't satisfy the check.
        QGuiApplication::clipboard()->clear();
        // Called while the process stands still, so nothing is selected yet. The copy has to wait
        // for the double click before it.
        view.CopySelection();
        QTRY_COMPARE(QGuiApplication::clipboard()->text().trimmed(), "Grace");
        choose(80);
        QString selected;
        // The selection is read inside the callback, after the clicks have been dealt with; read
        // directly, it would be that of an earlier moment.
        view.AfterKeys([&] { selected = view.GetHitInfo().m_selectedText; });
        QTRY_VERIFY(!selected.isEmpty());
        QCOMPARE(selected, "peace");
    }
}

void HtmlViewTest::keysLeaveAPageAlsoAfterAMenu()
{
    QWidget window;
    auto* const layout = new QHBoxLayout(&window);
    CLMHtmlView view;
    QLineEdit field;
    layout->addWidget(&view);
    layout->addWidget(&field);
    m_pages.pages["lm://book/default/1/1/a"] = simplePage("Grace");
    QVERIFY(loadPage(view, "lm://book/default/1/1/a"));
    window.show();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    view.setFocus();
    // The page hears of the focus later than the widget. Without this wait, the last check could
    // pass on a page that never had it.
    QTRY_VERIFY(evaluate(view, "document.hasFocus()").toBool());
    QMenu menu;
    menu.addAction("Bold");
    // The menu takes over the keyboard while the page has the focus and gives it back on closing.
    // After that the page must still hear that the focus moves on to the field.
    menu.popup({});
    QTest::qWait(100);
    menu.close();
    QTest::qWait(100);
    field.setFocus();
    QTRY_VERIFY(!evaluate(view, "document.hasFocus()").toBool());
}

void HtmlViewTest::whoScrollsAPageByItsBarWritesOn()
{
    const lm::WritersClicks clicks(nullptr);
    QWidget window;
    auto* const layout = new QVBoxLayout(&window);
    CLMHtmlView view;
    QLineEdit note;
    layout->addWidget(&view);
    layout->addWidget(&note);
    m_pages.pages["lm://book/default/1/1/a"] = simplePage("<p style='height: 3000px'>Grace</p>");
    window.resize(400, 300);
    window.show();
    QVERIFY(loadPage(view, "lm://book/default/1/1/a"));
    QTRY_VERIFY(view.page()->contentsSize().height() > view.height());
    QVERIFY(QTest::qWaitForWindowActive(&window));
    // Sent to the window rather than to a widget, so that Qt finds the receiver and handles the
    // focus as for a real click. The point is given in the coordinates of the view.
    const auto click = [&](int left) {
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, view.mapTo(&window, QPoint(left, 50)));
        QTest::qWait(100);
    };
    note.setFocus();
    // Four pixels from the right edge is the scroll bar, which exists because the text is higher
    // than the view. Using it leaves the focus in the note, while a click into the text takes it
    // away.
    click(view.width() - 4);
    QVERIFY(note.hasFocus());
    click(view.width() / 2);
    QVERIFY(!note.hasFocus());

    CLMHtmlView own;
    HtmlEditing editing(own);
    connect(&editing, &HtmlEditing::writingWanted, &editing, [] {});
    layout->addWidget(&own);
    // With a third widget in a window 300 high, the view could shrink until a click at a height of
    // 50 missed it.
    view.setMinimumHeight(150);
    QVERIFY(loadPage(own, "lm://book/default/1/1/a"));
    // A page that is merely read loses the focus to the view whose bar is used; one being written
    // in keeps it, as the note did.
    for (const bool isWritten : {false, true}) {
        editing.SetDesignMode(isWritten);
        own.setFocus();
        QTRY_VERIFY(own.focusProxy() && own.focusProxy()->hasFocus());
        click(view.width() - 4);
        QCOMPARE(own.focusProxy()->hasFocus(), isWritten);
    }
}

void HtmlViewTest::fieldsOfADialogAreReplacedByWhatIsTyped()
{
    CLMHtmlView view;
    QDialog dialog(&view);
    QLineEdit name("John 3:16", &dialog);
    QLineEdit category("Default", &dialog);
    dialog.show();
    QVERIFY(QTest::qWaitForWindowActive(&dialog));
    name.setFocus();
    // QLineEdit selects its whole text when it gets the focus by Tab, so the next letter typed
    // replaces "Default".
    QTest::keyClick(&name, Qt::Key_Tab);
    QCOMPARE(category.selectedText(), "Default");
}

// The class has Q_OBJECT and is defined in a source file, so the output of moc has to be included
// below it.
WEB_TEST_MAIN(HtmlViewTest)
#include "HtmlViewTest.moc"
