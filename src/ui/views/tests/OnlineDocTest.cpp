/*
 * These tests open documents on pages that a web server inside the test hands out, then wait until
 * the page text, the title or a label shows the expected result. A record made from a category and
 * an address is turned into a document, and textOf() and says() read back what the reader would
 * see. Loading goes on in the background, so results are mostly polled with QTRY macros, and an
 * answer is registered before the document that asks for it is opened. The desk and the server
 * last for the whole run, while the program is made anew for each test.
 */
#include "ReadingDesk.h"

#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/ReportTable.h"
#include "libraryui/WebProviders.h"
#include "locations/BookLocation.h"
#include "shell/OpenDocument.h"
#include "shell/StudyView.h"
#include "userdata/tests/WebServer.h"
#include "web/HtmlView.h"
#include "web/tests/Answer.h"

#include <QBuffer>
#include <QClipboard>
#include <QImage>
#include <QLabel>
#include <QMimeData>
#include <QtTest>

#include <csignal>

using namespace lm;

namespace
{

// The record is built by hand and not entered in the library here. The id is the same for all of
// them, so two documents in one test differ only by category and location.
LMLibrary::BookPtr record(_EBookCategory category, const QString& location)
{
    auto book = std::make_shared<LMLibrary::_sBook>();
    book->BOOKID = lm::BookId(4711);
    book->TITLE = "From outside";
    book->CATEGORY = category;
    book->LOCATION = location;
    return book;
}

// The category goes into both the document type and the record, so the two can't disagree.
CLMDocBase* open(_EBookCategory category, const QString& location)
{
    return OpenDocumentByType(GetDocumentTypeForCategory(category), record(category, location));
}

// A range whose start and end are the same verse: john(3, 16) is 43, 3, 16 in the numbering of the
// KJV.
CLMLocationPtr john(std::uint32_t chapter, std::uint32_t verse)
{
    const BCV place(43, chapter, verse, "KJV");
    return std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(BCVRange{place, place}));
}

// Only labels on the screen count. A hidden label may well hold the words already.
bool says(const CLMDocBase* document, const QString& words)
{
    return std::ranges::any_of(document->GetMainView()->findChildren<QLabel*>(), [&](const QLabel* label) {
        return label->isVisible() && label->text().contains(words);
    });
}

// The page hands over its text through a callback, so this waits for the answer and gives an empty
// string when none comes. Callers ask again with QTRY_COMPARE until the text is there.
QString textOf(const CLMDocBase* document)
{
    const auto ask = [&](const auto& take) { FindDocView<CLMHtmlView>(document)->page()->toPlainText(take); };
    return waitForAnswer<QString>(ask).value_or(QString());
}

} // namespace

/// Windows with what comes from the web, read from a server on this computer.
class OnlineDocTest : public QObject
{
    Q_OBJECT

private slots:
    // This also runs before each data row, so no row finds the windows of the one before.
    void init() { m_program = std::make_unique<Program>(); }
    void cleanup() { m_program.reset(); }

    void aBibleOnTheWebGoesWhereTheOthersGo()
    {
        // arg() fills the marker with the lowest number, so %1 is replaced and the %20 in the path
        // stays. The text of each page is its own encoded passage, which tells later which address
        // was asked for.
        for (const char* const page : {"Gen%201", "Jn%203%3A16", "Jn%204%3A2"})
            m_web.page(QString("bible%20text?q=%1&v=x").arg(page), page);
        // The passage takes the place of %1% in the address. No place has been announced yet, and
        // the page that comes is the one for Genesis 1.
        CLMDocBase* const bible = open(ebcOnlineBooks, m_web.address("bible%20text?q=%1%&v=x"));
        QVERIFY(bible);
        QTRY_COMPARE(textOf(bible), "Gen%201");
        // Even when nothing else follows.
        SetGlobalSyncMode(SyncMode::none);
        CLMSyncObject& windows = *LM::services().m_syncObject;
        windows.SyncLocation(john(3, 16));
        // Set back before the wait, because the mode is global and a failing QTRY_COMPARE leaves
        // the test at once.
        SetGlobalSyncMode(SyncMode::individual);
        QTRY_COMPARE(textOf(bible), "Jn%203%3A16");
        windows.SyncLocation(john(4, 2));
        QTRY_COMPARE(textOf(bible), "Jn%204%3A2");
    }

    void pagesOfTheWebReachNothingOfTheReaders()
    {
        // The script tries an internal page, a local file and a question to the program through
        // prompt(). A fetch that fails gives 'nothing', and the three results become the title,
        // joined by commas.
        m_web.page("spy", "<script>"
                          "const read = address => fetch(address).then(answer => answer.text()).catch(() => 'nothing');"
                          "Promise.all([read('lm://page/internal/css_lmstyle.css'), read('file:///etc/hostname'),"
                          "             prompt('GetNotesCount', '[]')]).then(found => document.title = found);"
                          "</script>");
        CLMDocBase* const page = open(ebcWebPages, m_web.address("spy"));
        // Two refused fetches give "nothing,nothing," and a null from prompt() adds no characters
        // after the last comma. An answer to one of the three would change the title.
        QTRY_COMPARE(FindDocView<CLMHtmlView>(page)->title(), "nothing,nothing,");
        // Nor does it go where the other windows go.
        page->OnSync(john(3, 16), false);
        QCOMPARE(page->GetURL(), m_web.address("spy").toStdString());
    }

    void aPageThatAsksBeforeItIsLeftLetsOneGo()
    {
        // The link is stretched over the whole window, so a click in the middle is sure to hit it.
        m_web.page("form", "<script>onbeforeunload = event => { event.preventDefault(); return 'stay'; }</script>"
                           "<a href='next' style='position: fixed; inset: 0'>form</a>");
        m_web.page("next", "next page");
        const CLMDocBase* const page = open(ebcWebPages, m_web.address("form"));
        QTRY_COMPARE(textOf(page), "form");
        auto* const view = FindDocView<CLMHtmlView>(page);
        // The web view's focus proxy is the widget that takes the input, so the click is sent
        // there and not to the view itself.
        QTest::mouseClick(view->focusProxy(), Qt::LeftButton, {}, view->rect().center());
        QTRY_COMPARE(textOf(page), "next page");
    }

    void lookUpsOpenWhereTheReaderWantsThem()
    {
        // The term "love & hate" has to arrive encoded. A bare & would end the parameter q after
        // "love ".
        m_web.page("define?q=love%20%26%20hate&x=1", "what it means");
        CLMSettings& settings = *CLMSettings::Instance();
        settings.m_useexternalbrowser = false;
        settings.m_webdefine.m_dictionaries = {{m_web.address("define?q=%term%&x=1").toStdString(), "Ours"},
                                               {"http://127.0.0.1:9/", "Other"}};
        QString selection = "love & hate";
        const auto term = [&selection] { return selection; };
        // The result tells whether the commands have changed: true at first, false when the same
        // dictionaries are entered again, and true once more below when one of them has been taken
        // away.
        QVERIFY(EnterWebProviders(*m_program, term));
        QVERIFY(!EnterWebProviders(*m_program, term));
        m_program->commands().run(firstWebDefineCommand);
        QTRY_COMPARE(textOf(GetActiveDocument()), "what it means");

        settings.m_webdefine.m_dictionaries.pop_back();
        QVERIFY(EnterWebProviders(*m_program, term));
        // The command of the dictionary that was dropped still exists, but its text is emptied.
        // With two dictionaries before and one now, that is the command at offset 1.
        QCOMPARE(m_program->commands().action(firstWebDefineCommand + 1)->text(), "");
    }

    void whatFailsIsExplained_data()
    {
        QTest::addColumn<QString>("address");
        QTest::addColumn<QString>("words");
        // This answer redirects to its own address, so following it never arrives at a page.
        m_web.raw("loop", "HTTP/1.1 302 Found\r\nConnection: close\r\nLocation: /loop\r\n\r\n");
        // The body is empty, so the words that the reader sees can't come from the server.
        m_web.raw("gone", "HTTP/1.1 404 Not Found\r\nConnection: close\r\nContent-Length: 0\r\n\r\n");
        m_web.raw("empty", "");
        QTest::newRow("redirections without end") << m_web.address("loop") << "in circles";
        QTest::newRow("no such page") << m_web.address("gone") << "no such page";
        QTest::newRow("nothing") << m_web.address("empty") << "sent nothing";
        QTest::newRow("nobody there") << "http://127.0.0.1:9/"
                                      << "error";
    }

    void whatFailsIsExplained()
    {
        QFETCH(QString, address);
        QFETCH(QString, words);
        const CLMDocBase* const page = open(ebcWebPages, address);
        // The words are looked for in the labels of the window, not in the text of the page.
        QTRY_VERIFY(says(page, words));
    }

    void aPageThatBreaksDownAgainWaitsForTheReader()
    {
        m_web.page("heavy", "text");
        CLMDocBase* const page = open(ebcWebPages, m_web.address("heavy"));
        // The same page object is kept over both breakdowns; only the process behind it is
        // replaced.
        QWebEnginePage* const shown = FindDocView<CLMHtmlView>(page)->page();
        // After the first breakdown nobody here loads the page again, yet the second round must
        // find its text. So one breakdown is repaired silently, and the message may come only
        // after the second.
        for (int i = 0; i < 2; ++i) {
            QTRY_COMPARE(textOf(page), "text");
            QVERIFY(!says(page, "broken down"));
            // The spy has to listen before the process is killed, or the signal could be missed.
            QSignalSpy ended(shown, &QWebEnginePage::renderProcessTerminated);
            ::kill(pid_t(shown->renderProcessPid()), SIGKILL);
            // The next round may ask for the text only when the old process is known to be gone.
            QTRY_VERIFY(!ended.empty());
        }
        QTRY_VERIFY_WITH_TIMEOUT(says(page, "broken down"), 15'000);
    }

    void pagesKeepTheirTitlesUntilTheyAreSeenAgain()
    {
        m_web.page("light", "<title>Light of the world</title>text");
        // Opened by the name of its type, without a book record; the address follows with Sync().
        CLMDocBase* const page = OpenDocumentFile(GetDocTypePseudoName(dtOnlinePage));
        page->Sync(m_web.address("light").toStdString(), true);
        QTRY_COMPARE(page->GetTitle(), "Light of the world");
        CLMStudyView windows;
        windows.Capture(*m_program);
        QStringList problems;
        QVERIFY(windows.Apply(*m_program, problems));
        // There is no waiting here: the title has to come with the captured windows, before the
        // page has been loaded again.
        QCOMPARE(m_program->documents().all().back()->GetTitle(), "Light of the world");
    }

    /// Pages share processes, and one whose script never ends keeps the others waiting.
    void whoClosesAPageIsRidOfIt()
    {
        m_web.page("endless", "<script>while (true);</script>");
        m_web.page("other", "<title>other</title>harmless");
        CLMDocBase* const endless = open(ebcWebPages, m_web.address("endless"));
        // Once the request has arrived, the half second below gives the script time to start and
        // block its process.
        QTRY_VERIFY(m_web.requests.join().contains("endless"));
        QTest::qWait(500);
        const CLMDocBase* const other = open(ebcWebPages, m_web.address("other"));
        QTest::qWait(1000);
        // The second page shares the one process that main() allows. Had its title arrived by now,
        // the endless page would not be blocking it and the rest would prove nothing.
        QVERIFY(FindDocView<CLMHtmlView>(other)->title() != "other"); // it may show the address meanwhile
        // Where no events are awaited, the program would be ending.
        QEventLoop loop;
        connect(FindDocView<CLMHtmlView>(other), &QWebEngineView::titleChanged, &loop, &QEventLoop::quit);
        // Gives up after 15 seconds, so that a page that stays blocked fails in the comparison
        // below and doesn't hang the test.
        QTimer::singleShot(15'000, &loop, &QEventLoop::quit);
        // A timer of zero fires only when loop.exec() is running, so the window is closed inside a
        // running event loop.
        QTimer::singleShot(0, &loop, [&] { m_program->documents().close(endless); });
        loop.exec();
        // The title may have changed to something else first and ended the loop, hence another
        // wait.
        QTRY_COMPARE(FindDocView<CLMHtmlView>(other)->title(), "other");
    }

    void aFeedShowsItsArticles()
    {
        // The second article has a date that can't be read and no description, but must get its
        // row all the same.
        m_web.page("feed", "<rss><channel><title>Light</title>"
                           "<item><title>Old</title><guid>1</guid><pubDate>Mon, 21 Dec 2026 07:00:00 +0000</pubDate>"
                           "<description>&lt;p&gt;the old text</description></item>"
                           "<item><title>Undated</title><guid>2</guid><pubDate>some day</pubDate></item>"
                           "</channel></rss>");
        // Number 0 stands for the feed as a whole; the address of an article carries the article's
        // own number, as is checked after the click.
        const QString address = QString::fromStdString(MakeRssUrl(m_web.address("feed").toStdString(), 0));
        CLMDocBase* const feed = open(ebcRssFeeds, address);
        QTRY_COMPARE(feed->GetTitle(), "Light");
        auto* const list = FindDocView<ReportTable>(feed);
        const QAbstractItemModel& rows = *list->model();
        QCOMPARE(rows.rowCount(), 2);
        QCOMPARE(list->accessibleName(), "Light");
        // Found by its title, so the test doesn't depend on the order of the rows.
        const QModelIndex old = rows.match(rows.index(0, 0), Qt::DisplayRole, "Old").value(0);
        // The font is asked for anew at each call. Bold marks an article as unread, and the click
        // has to end that.
        const auto isBold = [&] { return rows.data(old, Qt::FontRole).value<QFont>().bold(); };
        QVERIFY(isBold());
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualRect(old).center());
        QVERIFY(!isBold());
        const int item = rows.data(old, Qt::UserRole).toInt();
        QTRY_COMPARE(feed->GetURL(), MakeRssUrl(m_web.address("feed").toStdString(), item));

        // The server is gone in the next hour: all that was read stays, and the reader is told.
        m_web.raw("feed", "HTTP/1.1 500 No\r\nConnection: close\r\n\r\n");
        // Setting the record again makes the window read the feed anew, this time from the server
        // that only gives an error.
        feed->SetBookRecord(record(ebcRssFeeds, address));
        const auto* const problem = feed->GetMainView()->findChild<QLabel*>("problem");
        QTRY_VERIFY(problem->isVisible());
        QCOMPARE(rows.rowCount(), 2);

        // Of an address that none can answer nobody says that the answer will come.
        feed->SetBookRecord(record(ebcRssFeeds, QString::fromStdString(MakeRssUrl("feed://light.example", 0))));
        // Taken without waiting, because such an address is refused at once and not after a failed
        // request.
        const QString reason = problem->text();
        QVERIFY(reason.contains("feed://light.example"));
        // Long enough to notice if a later attempt replaced the message.
        QTest::qWait(3'500);
        QCOMPARE(problem->text(), reason);
    }

    void whatIsCopiedFromAPageFindsItsPicturesAndLinksElsewhere()
    {
        QByteArray picture;
        QBuffer file(&picture);
        QImage(2, 2, QImage::Format_RGB32).save(&file, "PNG");
        // Sent raw because the answer needs the content type of a picture.
        m_web.raw("camel.png", "HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Type: image/png\r\n\r\n" + picture);
        m_web.page("camels", "<title>camels</title><a href='more'>ten camels</a><img src='camel.png'>");
        auto* const page = FindDocView<CLMHtmlView>(open(ebcWebPages, m_web.address("camels")));
        // The end of loading is awaited as well as the title, since the title can be known before
        // the picture has arrived.
        QTRY_VERIFY(!page->page()->isLoading() && page->title() == "camels");
        page->SelectAll();
        QTRY_VERIFY(page->hasSelection());
        page->CopySelection();
        const auto copied = [] {
            const QMimeData* const data = QApplication::clipboard()->mimeData();
            return data ? data->html() : QString();
        };
        // The link was written as 'more' and must leave with the full address of the server. The
        // picture must travel as data, so that the program that receives it needn't fetch it.
        QTRY_VERIFY2(copied().contains("href=\"" + m_web.address("more")), qPrintable(copied()));
        QVERIFY2(copied().contains("src=\"data:image/png;base64,"), qPrintable(copied()));
    }

private:
    // Members are destroyed in reverse order, so the desk and the server outlive a program that is
    // still there.
    ReadingDesk m_desk;
    WebServer m_web;
    std::unique_ptr<Program> m_program;
};

// The web engine reads this variable when it starts, so it is set before runTest(). Flags that the
// caller has set are kept behind our own.
int main(int argc, char** argv)
{
    // As when many windows are open.
    qputenv("QTWEBENGINE_CHROMIUM_FLAGS", "--renderer-process-limit=1 " + qgetenv("QTWEBENGINE_CHROMIUM_FLAGS"));
    return runTest<OnlineDocTest>(argc, argv);
}
#include "OnlineDocTest.moc"
