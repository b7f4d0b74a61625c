#include "userdata/FeedReader.h"

#include "base/SafeFile.h"

#include <QTest>
#include <QUrl>

#include <set>

class FeedReaderTest : public QObject
{
    Q_OBJECT

private slots:
    void feedsAreReadAsTheyAreFound_data()
    {
        QTest::addColumn<QString>("items"); // title | link | description | enclosure | time
        QTest::newRow("rss-2") << "Tom & Jerry|http://example.org/1?a=1&b=2|<p>a & b&nbsp;</p>|"
                                  "http://example.org/feeds/talk.mp3|2009-01-05T14:03:00Z";
        QTest::newRow("rss-1") << "One|http://example.org/1|||2009-01-05T00:00:00Z";
        QTest::newRow("faulty") << "Café R&D &unknown; x|http://example.org/2|<a href=\"?a&b\">x</a>||";
        QTest::newRow("latin-1") << "Grüß Gott||||";
        QTest::newRow("latin-1-untold") << "Grüß Gott||||";
        QTest::newRow("atom") << "A<B|http://example.org/3|<div><b>bold</b> text</div>|http://example.org/a.mp3|"
                                 "2009-01-05T14:03:00Z\nPlain||1 &lt; 2||";
    }

    void feedsAreReadAsTheyAreFound()
    {
        QFETCH(QString, items);
        const QByteArray text = lm::readFile(QStringLiteral(TEST_DATA "/%1.xml").arg(QTest::currentDataTag()));
        const auto feed = lm::readFeed(text, QUrl(QStringLiteral("http://example.org/feeds/daily.xml")));
        QVERIFY(feed);
        QCOMPARE(feed->title, "Daily");
        QCOMPARE(feed->link, "http://example.org/");
        QStringList found;
        for (const lm::FeedItem& item : feed->items) {
            const std::string texts = item.title + '|' + item.link + '|' + item.description + '|' + item.enclosureUrl;
            found += QString::fromStdString(texts) + u'|' + item.published().toUTC().toString(Qt::ISODate);
        }
        QCOMPARE(found.join(u'\n'), items);
    }

    void titlesAreText_data()
    {
        QTest::addColumn<QByteArray>("item");
        QTest::addColumn<QString>("title");
        QTest::newRow("html") << QByteArray("<title type='html'>Don&amp;#8217;t &lt;em>fear&lt;/em></title>")
                              << QStringLiteral("Don’t fear");
        QTest::newRow("xhtml") << QByteArray("<title type='xhtml'><div>The <b>Word</b></div></title>") << "The Word";
        QTest::newRow("twice") << QByteArray("<title>Faith &amp;amp; works</title>") << "Faith & works";
        QTest::newRow("text") << QByteArray("<title type='text'>&lt;b> means bold</title>") << "<b> means bold";
        QTest::newRow("signs") << QByteArray("<title>1 &lt; 2 & 3 > 2</title>") << "1 < 2 & 3 > 2";
        QTest::newRow("names") << QByteArray("<title><![CDATA[Gr&ouml;&szlig;e der B&uuml;cher]]></title>")
                               << QStringLiteral("Größe der Bücher");
        QTest::newRow("names and signs") << QByteArray("<title>Stra&amp;szlig;e &amp;amp; R&amp;D &amp;so;</title>")
                                         << QStringLiteral("Straße & R&D &so;");
        QTest::newRow("none") << QByteArray("<description>&lt;p>Good &amp;amp; sch&amp;ouml;n&lt;/p></description>")
                              << QStringLiteral("Good & schön");
    }

    void titlesAreText()
    {
        QFETCH(QByteArray, item);
        QFETCH(QString, title);
        const auto feed = lm::readFeed("<rss><channel><item>" + item + "</item></channel></rss>", QUrl());
        QVERIFY(feed);
        QCOMPARE(QString::fromStdString(feed->items.at(0).title), title);
    }

    void articlesOfOnePageAreSeveral()
    {
        const auto item = [](const char* title) {
            return QByteArray("<item><title>") + title + "</title><link>http://example.org/</link></item>";
        };
        const auto feed = lm::readFeed("<rss><channel>" + item("a") + item("b") + "</channel></rss>", QUrl());
        QVERIFY(feed && feed->items.at(0).guid != feed->items.at(1).guid);

        const auto sermon = [](const char* title, const char* link) {
            return QByteArray("<item><guid>http://church.example</guid><title>") + title + "</title><link>" + link +
                   "</link></item>";
        };
        const auto sermons = lm::readFeed("<rss><channel>" + sermon("May 3", "/1") + sermon("Easter", "/2") +
                                              sermon("Easter", "/3") + "</channel></rss>",
                                          QUrl("http://church.example"));
        QVERIFY(sermons);
        std::set<std::string> names;
        for (const lm::FeedItem& item : sermons->items)
            names.insert(item.guid);
        QCOMPARE(names.size(), 3u);
    }

    void whatIsNoFeedIsRefused_data()
    {
        QTest::addColumn<QByteArray>("text");
        QTest::newRow("nothing") << QByteArray();
        QTest::newRow("a web page") << QByteArray("<html><title>Log in</title><body><br></body></html>");
        QTest::newRow("text") << QByteArray("404");
        QTest::newRow("torn off before the first article") << QByteArray("<rss><channel><title>Light");
        QTest::newRow("zero bytes") << QByteArray(100, '\0');
        // The time grows with the length of the text, no faster: these would take a quarter of an hour.
        QTest::newRow("comments without end") << QByteArray("<!--").repeated(500'000);
        QTest::newRow("a comment full of hyphens")
            << "<html><!-- " + QByteArray("-- ").repeated(700'000) + "--></html>";
        QByteArray attributes;
        for (int i = 0; i < 700'000; ++i)
            attributes += " a" + QByteArray::number(i) + "='>'";
        QTest::newRow("an element of attributes") << "<rss><item" + attributes + "/></rss>";
    }

    void whatIsNoFeedIsRefused()
    {
        QFETCH(QByteArray, text);
        QVERIFY(!lm::readFeed(text, QUrl()));
    }

    void timesKeepTheirZone_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("time");
        QTest::newRow("zone") << "Mon, 05 Jan 2009 14:03:07 -0330"
                              << "2009-01-05T14:03:07-03:30";
        QTest::newRow("named zone") << "mon, 5 jan 2009 9:03 EST"
                                    << "2009-01-05T09:03:00-05:00";
        QTest::newRow("short year") << "5 Jan 09 14:03:00 GMT"
                                    << "2009-01-05T14:03:00Z";
        QTest::newRow("Atom") << "2009-01-05T14:03:00.25+01:00"
                              << "2009-01-05T14:03:00+01:00";
        QTest::newRow("another language") << "Mo, 05 Mai 2009 14:03:00 GMT"
                                          << "";
        QTest::newRow("no date") << "yesterday"
                                 << "";
    }

    void timesKeepTheirZone()
    {
        QFETCH(QString, text);
        QFETCH(QString, time);
        QCOMPARE(lm::readFeedTime(text).toString(Qt::ISODate), time);
    }
};

QTEST_GUILESS_MAIN(FeedReaderTest)
#include "FeedReaderTest.moc"
