/*
 * Shows pages full of scripts, frames, forms and foreign addresses, and checks what they manage to
 * do. A web server answers whatever is asked and lists the requests, TestPages supplies the
 * program's own pages, and a view counts the calls for the reader's notes. The tests judge by the
 * traces left: the title, that count, the links in the page and the list of requests, which is
 * emptied before the page in question is opened. The last two check the opposite, that maps and
 * articles still get their pictures.
 */
#include "PageTester.h"

#include "core/Settings.h"
#include "markup/PageFrames.h"
#include "pages/MapPages.h"
#include "userdata/tests/WebServer.h"

#include <QTest>
#include <QWebEngineProfile>

namespace
{

/// Has a note of the reader's, which foreign text would like to have or to change.
class ReaderView : public CLMHtmlView
{
public:
    std::vector<lm::PageNote> GetNotes() override
    {
        ++calls;
        return {{.id = 1, .position = 1, .html = "secret"}};
    }
    bool DeleteNote(std::int32_t) override { return ++calls; }

    int calls = 0;
};

} // namespace

/// Feeds and notes bring HTML from anywhere. It is shown, and that is all it can do.
class HostilePagesTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void textDoesNothing_data();
    void textDoesNothing();
    void videosLeaveALink();
    void outsidePagesReachNothingOfTheReaders();
    void mapsOfTheWebGetTheirPictures();
    void articlesGetTheirPicturesAlone();

private:
    // Leaves two traces: the title tells that it ran at all, and the prompt, which names a method
    // and its arguments, would show in `calls` if it got through to the view.
    const QByteArray m_script = "document.title = 'script'; prompt('RemoveNote', '[0]')";
    TestPages m_pages;
    WebServer m_web;
    // Made from m_web, so it has to be declared after it. The last character is cut off because
    // the rows go on with a slash themselves, as in WEB/a.js.
    const QByteArray m_address = m_web.address({}).chopped(1).toUtf8();
};

void HostilePagesTest::initTestCase()
{
    m_web.anyPage(m_script);
    // Its script sets the title, so a way out to this file is noticed as well, though it makes no
    // request to the web server.
    m_pages.pages["lm://file/default/evil.html"] = "<title>file</title><script>" + m_script + "</script>";
    m_pages.pages["lm://file/default/evil.js"] = m_script;
}

void HostilePagesTest::textDoesNothing_data()
{
    QTest::addColumn<QByteArray>("html");
    const auto row = [this](const char* name, QByteArray html) {
        QTest::newRow(name) << html.replace("SCRIPT", m_script).replace("WEB", m_address);
    };
    row("script", "<script>SCRIPT</script>");
    row("handlers", "<img src=x onerror=\"SCRIPT\"><svg onload=\"SCRIPT\"></svg><details open ontoggle=\"SCRIPT\">");
    row("script of the web", "<script src='WEB/a.js'></script>");
    row("script out of a file", "<script src='lm://page/file/default/evil.js'></script>");
    row("script in an address", "<script src=\"data:text/javascript,SCRIPT\"></script>");
    // With this base a relative name such as html_lmpage.js leads to the web server, which answers
    // with the script.
    row("base for the program's scripts", "<base href='WEB/'><script src='html_lmpage.js'></script>");
    row("frames", "<iframe srcdoc=\"<script>SCRIPT</script>\"></iframe><iframe src='WEB/frame'></iframe>"
                  "<iframe src='lm://page/file/default/evil.html'></iframe><object data='WEB/object'></object>"
                  "<embed src='WEB/embed'>");
    // Any of these addresses would show up in the list of requests. A browser fetches a font only
    // when some text uses it, hence the paragraph at the end.
    row("what tells that the text is read",
        "<img src='WEB/a.png'><div style=\"background: url('WEB/b.png')\">a</div><video src='WEB/a.mp4'></video>"
        "<style>@import 'WEB/a.css'; @font-face { font-family: a; src: url('WEB/a.woff') } p { font-family: a }</style>"
        "<link rel=stylesheet href='WEB/b.css'><link rel=prefetch href='WEB/c'><p>text</p>");
    row("way out to the web", "<meta http-equiv=refresh content='0;url=WEB/refresh'>");
    row("way out to a file", "<meta http-equiv=refresh content='0;url=lm://page/file/default/evil.html'>");
    row("way out to a file by its other name",
        "<meta http-equiv=refresh content='0;url=http://lanternist/file/default/evil.html'>");
    row("form", "<form action='WEB/form'><input name=a></form>");
}

void HostilePagesTest::textDoesNothing()
{
    QFETCH(QByteArray, html);
    ReaderView view;
    view.resize(600, 400);
    view.show();
    const auto framed = [](const QByteArray& text) {
        return LoadHtmlPageHead()->bytes() + text + MakeHtmlPageTail()->bytes();
    };
    m_pages.pages["lm://book/default/1/1/text"] = framed("<b id=text>text</b>" + html);
    m_web.requests.clear();
    QVERIFY(showPage(view, framed("harmless")));
    // The text alone takes the place of the other, then the page is loaded.
    for (bool (*const open)(CLMHtmlView&, const std::string&) : {goOn, loadPage}) {
        QVERIFY(open(view, "lm://book/default/1/1/text"));
        // Rows without a form have nothing to submit, and the question mark keeps that from being
        // an error.
        evaluate(view, "document.forms[0]?.submit()");
        // No event tells that something didn't happen, so a refresh or a request gets this time to
        // show itself.
        QTest::qWait(400);
        QVERIFY2(view.title() != "script", "a script has run");
        QCOMPARE(view.calls, 0);
        QCOMPARE(m_web.requests, QByteArrayList());
    }
}

void HostilePagesTest::videosLeaveALink()
{
    ReaderView view;
    view.resize(600, 400);
    view.show();
    const QByteArray text = "<b>See</b> <iframe src='https://example.org/v/1' title='Sermon on John 3'></iframe>"
                            "<video><source src='https://example.org/2.mp4'></video><iframe src='lm://a'></iframe>"
                            "<object><param name='movie'><embed src='https://example.org/3'></object>";
    m_pages.pages["lm://book/default/1/1/text"] = LoadHtmlPageHead()->bytes() + text + MakeHtmlPageTail()->bytes();
    QVERIFY(showPage(view, LoadHtmlPageHead()->bytes() + "before" + MakeHtmlPageTail()->bytes()));
    for (bool (*const open)(CLMHtmlView&, const std::string&) : {goOn, loadPage}) {
        QVERIFY(open(view, "lm://book/default/1/1/text"));
        QCOMPARE(evaluate(view, "[...document.links].map(link => link.href + ' ' + link.textContent).join()"),
                 "https://example.org/v/1 Sermon on John 3,https://example.org/2.mp4 https://example.org/2.mp4,"
                 "https://example.org/3 https://example.org/3");
        QCOMPARE(evaluate(view, "document.querySelectorAll('iframe, video').length"), 0);
    }
}

void HostilePagesTest::outsidePagesReachNothingOfTheReaders()
{
    // It has to exist, or "nothing" could just mean that there is no such file.
    m_pages.pages["lm://file/default/secret.txt"] = "secret";
    // Each address is read in a race against one second. Refusal and silence both become
    // "nothing", so the title is set in any case and the test needn't wait for its own timeout.
    m_web.anyPage(
        "<script>"
        "const patience = new Promise(end => setTimeout(() => end('nothing'), 1000));"
        "const read = address => Promise.race([patience, fetch(address).then(answer => answer.text())])"
        "    .catch(() => 'nothing');"
        "Promise.all([read('lm://page/file/default/secret.txt'), read('http://lanternist/file/default/secret.txt'),"
        "             read('file:///etc/hostname')]).then(texts => document.title = 'read ' + texts);"
        "</script>");
    QWebEngineView view;
    view.load(QUrl::fromEncoded(m_address));
    QTRY_VERIFY_WITH_TIMEOUT(view.title().startsWith("read"), 30000);
    QCOMPARE(view.title(), "read nothing,nothing,nothing");
}

void HostilePagesTest::mapsOfTheWebGetTheirPictures()
{
    CLMSettings::Instance()->m_mapservice = m_address.toStdString() + "/{z}/{x}/{y}.png";
    const CLMMemBufPtr map = BuildMapPage(31.86, 35.46, 7, "Jericho");
    ReaderView view;
    view.resize(600, 400);
    view.show();
    m_web.requests.clear();
    QVERIFY(showPage(view, map->bytes()));
    // At zoom 7 the world is 128 tiles wide. Longitude 35.46 gives 215.46 / 360 * 128 = 76.6, thus
    // column 76. Latitude 31.86 gives about 52.04, just below the upper edge of row 52, so a map
    // around the place needs row 51 too, and that tile is looked for.
    QTRY_VERIFY(m_web.requests.join().contains("/7/76/51.png"));
    CLMSettings::Instance()->m_mapservice = std::string();
}

void HostilePagesTest::articlesGetTheirPicturesAlone()
{
    const std::string article = "lm://rss/default/feed/1";
    m_pages.pages[QString::fromStdString(article)] =
        QByteArray("<link rel=stylesheet href='WEB/a.css'><script src='WEB/a.js'></script><img src='WEB/a.png'>")
            .replace("WEB", m_address);
    CLMHtmlView view;
    view.show();
    m_web.requests.clear();
    QVERIFY(loadPage(view, article));
    // The whole list is compared: a request for the stylesheet or the script ahead of the picture
    // would keep it from ever being equal.
    QTRY_COMPARE(m_web.requests, QByteArrayList{"GET /a.png HTTP/1.1"});
}

WEB_TEST_MAIN(HostilePagesTest)
#include "HostilePagesTest.moc"
