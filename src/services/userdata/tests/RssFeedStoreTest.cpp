/*
 * Runs the feed store and the download class against a local web server, with a new store in a new
 * temporary folder before each test. A test publishes a page, built by feed() or given as a raw
 * answer, then calls refresh(), which waits for the store's signal and hands back the problem
 * text, empty on success. Afterwards titles() shows what the store holds. Two tests leave later
 * fetches to the store's own timer, and the last one drives a download directly.
 */
#include "userdata/RssFeedStore.h"
#include "userdata/Download.h"

#include "WebServer.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

using namespace std::chrono_literals;

namespace
{

// Each title is also the guid, so the same title in a later feed stands for the same item. Titles
// go in unescaped and must contain no markup characters.
QByteArray feed(const QStringList& titles)
{
    QString text = QStringLiteral("<rss><channel><title>Daily</title>");
    for (const QString& title : titles)
        text += QStringLiteral("<item><title>%1</title><guid>%1</guid></item>").arg(title);
    return text.toUtf8() + "</channel></rss>";
}

} // namespace

class RssFeedStoreTest : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        m_store = std::make_unique<CLMRssFeedStore>(path());
        QVERIFY(m_store->IsOpen());
    }

    void itemsStayReadAndRemovedWhenTheFeedIsFetchedAgain()
    {
        m_server.page(QStringLiteral("daily"), feed({"a", "b", "c"}));
        QCOMPARE(refresh("daily"), QString());
        QCOMPARE(m_store->GetChannel().title, "Daily");
        QCOMPARE(titles(), QStringList({"a", "b", "c"}));
        const std::int32_t b = m_store->GetItems()[1].PKID;
        QVERIFY(m_store->MarkItemRead(b));
        QVERIFY(m_store->DeleteItem(m_store->GetItems()[0].PKID));

        // The second feed has dropped c, still lists the deleted a, and adds d. Expected are b
        // still read, c kept, d new and a not back. Opening a new store on the same file shows
        // that this state comes from disk and not from memory.
        m_server.page(QStringLiteral("daily"), feed({"d", "a", "b"}));
        m_store = std::make_unique<CLMRssFeedStore>(path());
        QCOMPARE(refresh("daily"), QString());
        QCOMPARE(titles(), QStringList({"b (read)", "c", "d"}));
        QCOMPARE(m_store->GetItemById(m_store->GetChannel().url, b).title, "b");
        // A PKID of -1 means not found: b exists, but not under this channel address.
        QCOMPARE(m_store->GetItemById("another", b).PKID, -1);

        // The second time is how long items are kept. With a negative one even an item that the
        // feed lists right now is too old, so nothing remains.
        m_store->SetTimes(0min, -1h); // everything is old
        QCOMPARE(refresh("daily"), QString());
        QVERIFY(titles().isEmpty());
    }

    void anAnswerThatIsNoFeedChangesNothing_data()
    {
        QTest::addColumn<QString>("page");
        QTest::newRow("not there") << "missing";
        QTest::newRow("a web page") << "login";
        QTest::newRow("a file of this computer") << "redirect";
    }

    void anAnswerThatIsNoFeedChangesNothing()
    {
        QFETCH(QString, page);
        m_server.page(QStringLiteral("daily"), feed({"a"}));
        QCOMPARE(refresh("daily"), QString());
        // The row only picks the answer. The address asked for stays the same, so the bad answer
        // meets a channel that already holds an item.
        const QByteArray bad = page == QLatin1String("missing") ? "HTTP/1.1 404 Not Found\r\nConnection: close\r\n\r\n"
                               : page == QLatin1String("login")
                                   ? "HTTP/1.1 200 OK\r\nConnection: close\r\n\r\n<html><p>Log in</html>"
                                   : "HTTP/1.1 302 Found\r\nLocation: file:///etc/passwd\r\nConnection: close\r\n\r\n";
        m_server.raw(QStringLiteral("daily"), bad);
        QVERIFY(!refresh("daily").isEmpty());
        QCOMPARE(titles(), QStringList({"a"}));
    }

    void anEndlessFeedIsCut()
    {
        QStringList many;
        for (int i = 0; i < 1100; ++i)
            many += QStringLiteral("item %1").arg(i);
        // 1100 items are more than the 1000 that are kept. That is no problem text, only IsCut()
        // tells of it.
        m_server.page(QStringLiteral("daily"), feed(many));
        QCOMPARE(refresh("daily"), QString());
        QVERIFY(m_store->IsCut());
        QCOMPARE(titles().size(), 1000);
    }

    void aFeedIsFetchedAgainAfterItsTime()
    {
        m_server.page(QStringLiteral("daily"), feed({"a"}));
        QCOMPARE(refresh("daily"), QString());
        // Made after the first refresh has ended, so the spy sees only fetches that the timer
        // starts. The second wait shows that the timer goes on after one of them.
        QSignalSpy refreshed(m_store.get(), &CLMRssFeedStore::refreshed);
        m_store->SetTimes(50ms, 24h);
        QVERIFY(refreshed.wait());
        QVERIFY(refreshed.wait());
    }

    void aNewFeedIsFoundOnceItsServerIsThere()
    {
        m_server.raw(QStringLiteral("daily"), "HTTP/1.1 503 Busy\r\nConnection: close\r\n\r\n");
        QVERIFY(!refresh("daily").isEmpty());
        m_server.page(QStringLiteral("daily"), feed({"a"}));
        // Nobody calls refresh() again here, so the store must have kept the address although its
        // first fetch failed.
        m_store->SetTimes(50ms, 24h);
        QTRY_COMPARE(titles(), QStringList({"a"}));
    }

    void downloadsEnd_data()
    {
        QTest::addColumn<QString>("address");
        QTest::addColumn<bool>("arrives");
        // Exactly at the limit of 1000 bytes and one byte above it. Qt Test runs this before
        // init(), so m_store can't be used here.
        m_server.page(QStringLiteral("short"), QByteArray(1000, 'x'));
        m_server.page(QStringLiteral("long"), QByteArray(1001, 'x'));
        QTest::newRow("short enough") << m_server.address(QStringLiteral("short")) << true;
        QTest::newRow("too long") << m_server.address(QStringLiteral("long")) << false;
        QTest::newRow("silent server") << m_server.address(QStringLiteral("silent")) << false;
        QTest::newRow("no server") << "http://127.0.0.1:1/" << false;
        QTest::newRow("a file") << "file:///etc/passwd" << false;
        QTest::newRow("no address") << "" << false;
    }

    void downloadsEnd()
    {
        QFETCH(QString, address);
        QFETCH(bool, arrives);
        CLMDownload download({1000, 1s, 5s});
        QSignalSpy finished(&download, &CLMDownload::finished);
        download.Start(QUrl(address));
        // A download may finish within Start(), and wait() only notices signals that come after it
        // is called.
        QVERIFY(finished.size() == 1 || finished.wait());
        QCOMPARE(finished.at(0).at(0).toByteArray().size(), arrives ? 1000 : 0);
        QCOMPARE(finished.at(0).at(1).toString().isEmpty(), arrives);
    }

private:
    QString path() const { return m_folder->filePath(QStringLiteral("userdata.db3")); }

    /// The problem.
    QString refresh(const char* page)
    {
        QSignalSpy refreshed(m_store.get(), &CLMRssFeedStore::refreshed);
        m_store->Refresh(m_server.address(QLatin1String(page)).toStdString());
        // When the wait runs out the text isn't empty, so a test that expects success fails.
        return refreshed.wait() ? refreshed.at(0).at(0).toString() : QStringLiteral("no answer");
    }

    QStringList titles() const
    {
        // Read items get a suffix, so one comparison checks order, content and read state.
        QStringList titles;
        for (const CLMRssItem& item : m_store->GetItems())
            titles += QString::fromStdString(item.title) + (item.read ? QStringLiteral(" (read)") : QString());
        return titles;
    }

    // Members are destroyed in reverse order, so the store goes before the folder that holds its
    // file.
    WebServer m_server;
    std::unique_ptr<QTemporaryDir> m_folder;
    std::unique_ptr<CLMRssFeedStore> m_store;
};

QTEST_GUILESS_MAIN(RssFeedStoreTest)
#include "RssFeedStoreTest.moc"
