/*
 * Checks how links found in books are sorted into kinds and turned into internal addresses. The
 * text of a link is the name of its row, so the tests read it with currentDataTag. Parse tells the
 * kind, ConvertBookLinkToUrl makes an address where the kind has one, and NameBookInLinks does
 * this within a whole text. A library that knows only its default translation is current
 * throughout, as verse links without a translation need one.
 */
#include "locations/LinkInfo.h"
#include "locations/BookLookup.h"

#include <QTest>

namespace
{

class KingJames : public lm::BookLookup
{
public:
    QString folder(lm::BookId) const override { return {}; }
    std::optional<std::string> anchor(lm::BookId, std::int32_t) const override { return {}; }
    std::shared_ptr<CLMBookReference> reference(lm::BookId, std::int32_t) const override { return {}; }
    // The source of "KJV" in the addresses below; everything else is answered with nothing.
    std::string defaultTranslation() const override { return "KJV"; }
};

} // namespace

class LinkInfoTest : public QObject
{
    Q_OBJECT

private slots:
    // Once for all tests is enough, as the library has no state. It has to be taken away at the
    // end, since it is a member of this object.
    void initTestCase() { lm::BookLookup::setCurrent(&m_books); }
    void cleanupTestCase() { lm::BookLookup::setCurrent(nullptr); }

    void linksOfBooksGetAnAddress_data()
    {
        QTest::addColumn<int>("kind");
        QTest::addColumn<QString>("address");
        const auto row = [](const char* link, int kind, const char* address) {
            QTest::newRow(link) << kind << QString::fromUtf8(address);
        };
        // The text is taken from right after the number, so its first blank stays and becomes a
        // plus.
        row("dirilinkto0 12 Génesis", 3, "lm://book/default/7/12/+G%C3%A9nesis");
        row("about:  dirilinkto1 5 Ark/", 4, "lm://glossary/default/7/5/+Ark");
        // Quotes are removed, and a third part that is missing leaves an empty segment.
        row(R"(lm://dirilinkto2 "Maps\a.jpg", "A map")", 5, "lm://media/default/7/Maps%5Ca.jpg/A+map/");
        // Fields after the third are dropped.
        row(R"(dirilinkto2 "a.wbk", "3", "more",x/)", 5, "lm://media/default/7/a.wbk/3/more");
        // The first two numbers are left out, the rest is the text, and its last part is also the
        // Strong's number.
        row(R"(dirilinkto3 1\2\a\b\c\G25/)", 6, "lm://strong/default/7/G25/a%5Cb%5Cc%5CG25");
        // A link without an end has zeros for it, and a verse that is missing is 0, too.
        row("lm://dirilinkto4 43 3:16", 7, "lm://bcv/default/7/43/3/16/0/0/0/KJV/");
        row("dirilinkto4 43", 7, "lm://bcv/default/7/43/0/0/0/0/0/KJV/");
        row("dirilinkto4 43 3:16 - 43 4:1 John", 7, "lm://bcv/default/7/43/3/16/43/4/1/KJV/John");
        // Escapes in the link are decoded before it is taken apart.
        row("lm://dirilinkto4%2043%203:16", 7, "lm://bcv/default/7/43/3/16/0/0/0/KJV/");
        // The address names book 7, which the caller gave, not the 9 in the link; in syncglossary
        // the link's own 9 is used.
        row("LMB/9/ synclink 43,3,16-43,3,18 John/", 8, "lm://bcv/default/7/43/3/16/43/3/18/KJV/John");
        row("lm://LMB/9/syncglossary/4 Ark", 9, "lm://glossary/default/9/4/Ark");
        // These links count books as ZID does: 61 - 18 = 43. The next rows try the edges of that
        // count: 58 becomes 40, 39 stays, and 40 is Tobit, 69.
        row("linkToSync:data//[61,3,16];vhid//7;/", 13, "lm://bcv/default/7/43/3/16/43/3/16/ZID/");
        row("linktosync:data//[58,1,1];vhid//7;/", 13, "lm://bcv/default/7/40/1/1/40/1/1/ZID/");
        row("linktosync:data//[39,1,1];vhid//7;/", 13, "lm://bcv/default/7/39/1/1/39/1/1/ZID/");
        row("linktosync:data//[40,1,1];vhid//7;/", 13, "lm://bcv/default/7/69/1/1/69/1/1/ZID/");
        // Only the part after the last backslash is the word.
        row(R"(linkToLevel:data//[Top\Grace];vhid//7;/)", 14, "lm://word/default/7/Grace/");
        row("linkToStrongs:data//H1254;vhid//7;/", 16, "lm://strong/default/7/H1254/");
        row("linkToMedia:data//[a b.mp3], [A sound];vhid//7;/", 17, "lm://media/default/7/a+b.mp3/A+sound/");
        // Valid escapes are decoded, a plus stays a plus, and the percent sign before ".jpg" is
        // kept because no hex digits follow. UrlDecode would treat the last two differently.
        row("linkToMedia:data//[a%20b%C3%A9+100%.jpg],[x];vhid//7;/", 17,
            "lm://media/default/7/a+b%C3%A9%2B100%25.jpg/x/");
        // The link has only a word, so the number of the entry is 0.
        row("linkToGlossary:data//[Ark];vhid//7;/", 18, "lm://glossary/default/7/0/Ark");
    }

    void linksOfBooksGetAnAddress()
    {
        QFETCH(int, kind);
        QFETCH(QString, address);
        CLMLinkInfo link;
        QVERIFY(link.Parse(QTest::currentDataTag()));
        QCOMPARE(int(link.GetKind()), kind);
        QCOMPARE(ConvertBookLinkToUrl(QTest::currentDataTag(), lm::BookId(7)), address.toStdString());
    }

    void otherLinksStayAsTheyAre_data()
    {
        QTest::addColumn<int>("kind");
        QTest::newRow("lm://") << 0;
        QTest::newRow("about:blank") << 0;
        QTest::newRow("http://a.org:8080/b/c.htm?d=e") << 1;
        QTest::newRow("mailto:a.b@c.org") << 2;
        QTest::newRow("LMB/9/ wordsynclink Ark") << 10;
        QTest::newRow("file://readme") << 11;
        QTest::newRow("lmd/12") << 12;
        QTest::newRow("lm://bcv/default/3/1/1/1/1/1/31/KJV/x") << 19;
        QTest::newRow("lm://parallelplus/default/3/1/1/1/x") << 20;
        // The same link is known when it starts the text; with a word before it, it is not.
        QTest::newRow("see dirilinkto4 43 3:16") << 20;
        QTest::newRow("javascript:void(0)") << 20;
        QTest::newRow("") << 20;
    }

    void otherLinksStayAsTheyAre()
    {
        QFETCH(int, kind);
        CLMLinkInfo link;
        // Kind 20 is what remains when nothing fits, and the one for which Parse gives false.
        QCOMPARE(link.Parse(QTest::currentDataTag()), kind != 20);
        QCOMPARE(int(link.GetKind()), kind);
        QVERIFY(!ConvertBookLinkToUrl(QTest::currentDataTag(), lm::BookId(7)));
    }

    void textsBesideOthersKeepTheirBook()
    {
        // Three cases: a link in single quotes that names book 9, one whose quotes are written as
        // entities, and a verse link.
        const std::string text =
            "<a href='linkToGlossary:data//[Ark];vhid//9;/'>*</a> <a href=\"lm://dirilinkto2 "
            "&quot;a.jpg&quot;, &quot;Ark&quot;\">b</a> <a href=\"lm://dirilinkto4 43 3:16\">c</a>";
        // Book 7 replaces the 9, and changed links come out in double quotes. The verse link
        // depends on no book and stays as it was, letter by letter.
        QCOMPARE(NameBookInLinks(text, lm::BookId(7)),
                 "<a href=\"lm://glossary/default/7/0/Ark\">*</a> <a href=\"lm://media/default/7/a.jpg/Ark/\">b</a> "
                 "<a href=\"lm://dirilinkto4 43 3:16\">c</a>");
    }

    /// A pattern that goes back and forth over such a text would run into the time limit of the tests.
    void endlessLinksAreAnswered_data()
    {
        QTest::addColumn<std::string>("link");
        QTest::addColumn<int>("kind");
        const std::string letters(100000, 'a');
        // Each "/a" is one more point at which a pattern could divide the path, so the ways to try
        // grow quickly.
        std::string steps;
        for (int i = 0; i < 50000; ++i)
            steps += "/a";
        QTest::newRow("internal") << "lm://info/default/" + letters << 19;
        QTest::newRow("web") << "http://a.org" + steps << 1;
        // The "!" spoils the match at the very last character, when a pattern would begin to go
        // back over everything.
        QTest::newRow("web, refused at its end") << "http://a.org" + steps + '!' << 20;
        QTest::newRow("book") << "dirilinkto4 43 3:16 " + letters + '!' << 20;
        QTest::newRow("blanks") << "LMB/1/ synclink 1,1,1" + std::string(100000, ' ') + '!' << 20;
    }

    void endlessLinksAreAnswered()
    {
        QFETCH(std::string, link);
        QFETCH(int, kind);
        CLMLinkInfo info;
        // The result is not needed: a refusal shows as kind 20.
        info.Parse(link);
        QCOMPARE(int(info.GetKind()), kind);
    }

private:
    KingJames m_books;
};

QTEST_GUILESS_MAIN(LinkInfoTest)
#include "LinkInfoTest.moc"
