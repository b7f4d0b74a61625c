/*
 * Asks the protocol handler for pages by address and looks for telling fragments in what comes
 * back. All tests share one set of stores and one handler, which initTestCase has to fill before
 * any address is resolved. The table of addresses is built afterwards and itself adds a note and a
 * feed item, because their ids are part of the addresses. Two smaller tests cover the order inside
 * the style sheet and the life of pages kept in memory.
 */
#include "pages/ProtocolHandler.h"

#include "TestSources.h"
#include "core/Settings.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "markup/DocumentStyleSheet.h"

#include <QTest>

namespace
{

// The properties page is expected to show such an id in two halves, the lower one signed: 0x0012
// is 18 and 0x8001 is -32767. In the next id, 0x0345 gives 837.
constexpr std::int32_t small = 0x0012'8001;
constexpr std::int32_t missing = 0x0012'0345;
constexpr std::int32_t lexicon = 0x023F'01F1;
constexpr std::int32_t grammar = 0x0228'0187;

QByteArray url(const std::string& text)
{
    return QByteArray::fromStdString(text);
}

} // namespace

class ProtocolHandlerTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void pageOfAddress_data();
    void pageOfAddress();
    void styleSheetEndsWithTheReadersColours();
    void memoryPageStaysUntilTaken();

private:
    std::int32_t addNote(const char* html);
    std::int32_t addFeedItem();

    TestSources m_test;
    CLMProtocolHandler m_handler{m_test.books, m_test.pages};
};

// The id is read only after the store has taken the note, since the addresses of the rows need it;
// -1 stands for a note that couldn't be stored.
std::int32_t ProtocolHandlerTest::addNote(const char* html)
{
    CLMNote note({lm::BookId(small), 0}, html);
    return m_test.notes.UpdateNote(note) ? note.GetId() : -1;
}

// Writes through a connection of its own into the database file that the page sources name, so the
// tables must exist by then. The link holds a quotation mark and a tag, and the text a style
// element whose end tag contains a space: the page must escape the one and drop the other.
std::int32_t ProtocolHandlerTest::addFeedItem()
{
    sqlite3x::sqlite3_connection database(m_test.path("userdata.db3"));
    sqlite3x::sqlite3_statement(database, "insert into RSSCHANNEL values(1, 'u', 't', 'l', '')").execute();
    sqlite3x::sqlite3_statement(database, "insert into RSSITEM values(5, 1, 'g', 'News', 'http://x/?a\"><script>', "
                                          "'<STYLE>* {display: none}\n</style ><b>Some</b>', '', 'Monday', '', 0, 0)")
        .execute();
    return 5;
}

void ProtocolHandlerTest::initTestCase()
{
    m_handler.SetSources(m_test.sources());
    // The page of books side by side is expected to show this Bible, so the list has to be set
    // before that row is run.
    CLMSettings::Instance()->m_parallel.m_TranslationList = {small};
    m_test.addBook(small, "Small & Co", "43 3:16\tFor God\n43 3:17\tFor also", "KJV", ebcBibles);
    // The record exists but no file is written. That differs from book 6 in the rows below, which
    // has no record either.
    m_test.addBook(missing, "Gone", {});
    m_test.addBook(lexicon, "Lexicon", "<Greek:logoj\ta word");
    m_test.addBook(grammar, "Grammar", "Verb\ta verb\nNoun\ta noun");
    QFile file(m_test.path("picture.png"));
    QVERIFY(file.open(QIODevice::WriteOnly) && file.write("picture"));
}

void ProtocolHandlerTest::pageOfAddress_data()
{
    QTest::addColumn<QByteArray>("url");
    QTest::addColumn<QList<QByteArray>>("parts"); // of the page, in this order; none: there is no page at all
    using Parts = QList<QByteArray>;
    const Parts picturePage{"<img src=\"lm://internal/image_nocontent.png\">"};
    const lm::BookId book(small);
    const auto row = [](const char* name, const std::string& address, const Parts& parts) {
        QTest::newRow(name) << url(address) << parts;
    };

    // Sections count from 0, so section 1 is the second line, verse 17. Section 9 lies past the
    // end, where the test book returns null, and the handler is expected to pass that on as no
    // page.
    row("place in a book", MakeBookUrl(book, 1, "x"), {"For also"});
    row("place that the book lacks", MakeBookUrl(book, 9, "x"), {});
    row("book that the library lacks", MakeBookUrl(lm::BookId(6), 3, "x"), {});
    row("what a book has at a verse", MakeInfoUrl(MakeBcvUrl(book, {{43, 3, 17}, {43, 3, 17}}, {}), {}), {"For also"});
    row("nothing that could be looked up", MakeInfoUrl("lm://nothing", {}), picturePage);

    const std::string file = m_test.path("picture.png").toStdString();
    row("file", MakeFileUrl(file), {"picture"});
    row("file that isn't there", MakeFileUrl(file + "x"), picturePage);
    row("picture by name", "lm://internal/image_place.bmp", {"BM"});
    row("page by number", "lm://internal/html_457", {"<html>"});
    row("resource without a kind", "lm://internal/place.bmp", picturePage);
    row("resource of an unknown kind", "lm://internal/sound_place.bmp", {});
    row("resource that isn't there", "lm://internal/image_nothing.png", {});
    row("no address", "lm://nothing/default/1", picturePage);

    const std::int32_t note = addNote("<p>one <i>two</i> three</p>");
    row("note", MakeAnnotLibUrl(note), {"<p>one <i>two</i> three</p>", "</body></html>"});
    // OneRun knows run 7 only and reports word 1 as its hit. Words count from 0, so "two" is
    // marked, and the mark has to go inside the existing italics. For run 8 there is no request,
    // and the note comes unmarked.
    row("note with a hit", MakeSearchUrl(lm::RunKey(7), lm::BookId(0), note),
        {"one <i><font style=", ">two</font></i>"});
    row("note of a search that is forgotten", MakeSearchUrl(lm::RunKey(8), lm::BookId(0), note), {"one <i>two</i>"});

    const std::int32_t item = addFeedItem();
    row("feed item", MakeRssUrl("u", item),
        {"img-src lm: data: http: https:", "News", "Monday</p>\n<b>Some</b>",
         "href=\"http://x/?a&quot;&gt;&lt;script&gt;\""});
    row("no feed item", MakeRssUrl("u", -1), {"<html><body></body></html>"});
    // Item 5 belongs to the feed "u". Asked for under another feed, it must give the same empty
    // page as an item that doesn't exist.
    row("item of another feed", MakeRssUrl("v", item), {"<html><body></body></html>"});

    row("book that can be opened", MakePropertiesUrl(book),
        {"<b>Small &amp; Co</b>", "KJV", "A. Writer", "Verse", "0x00128001", "-32767", "18", "Bibles", "1212417.text"});
    row("book whose file is gone", MakePropertiesUrl(lm::BookId(missing)), {"Gone", "0x00120345", "837"});
    row("book that is gone", MakePropertiesUrl(lm::BookId(6)), {"Information not available"});

    const auto passage = [](const BCV& first, const BCV& last) { return BCVRange{first, last}; };
    row("reading", MakeDrpRangeUrl({passage({43, 3, 16}, {43, 3, 17})}, book), {"3:16-17", "For God", "For also"});
    // Readings appear in the order of the address, not of the Bible: verse 17 comes before verse
    // 16, in the heading as well as in the text.
    row("readings", MakeDrpRangeUrl({passage({43, 3, 17}, {43, 3, 17}), passage({43, 3, 16}, {43, 3, 16})}, book),
        {"3:17; ", "3:16", "<h2>", "For also", "<h2>", "For God"});
    // The test Bible has no mark for this verse or its chapter, so its range content is empty, and
    // the page has to say so.
    row("reading that the Bible lacks", MakeDrpRangeUrl({passage({1, 1, 1}, {1, 1, 2})}, book),
        {"The plan's Bible doesn't have", "1:1-2"});

    row("books side by side", MakeParallelUrl({43, 3, 16}), {"KJV", "For God"});
    row("event of the gospels", MakeGospelUrl(*m_test.gospels.FindPair({43, 3, 1})), {"John 3:1-21"});
    row("no event", MakeGospelUrl({-1, 0}), {"Information not available"});
    // The link to the part of speech leads into the grammar book: 0x02280187 is 36176263, and
    // "Noun" is its second line, section 1. The meaning comes from the lexicon's only entry.
    row("morphology", MakeMorphoUrl(u"λόγῳ"_qs, u"N-DM-S"_qs, u"λογος"_qs),
        {"λόγῳ", "N-DM-S", "<a href=\"lm://book/default/36176263/1", "Noun</a>", "Dative", "Singular", "λογος",
         "a word"});

    row("word without a definition", MakeQuickDefineUrl("<b>"), {"&lt;b&gt;", "not available"});
    row("Greek word without a definition", MakeQuickDefineUrl("λόγῳ"),
        {"<span class=\"greek\">λόγῳ</span>", "first form"});
    // The sign of a coordinate turns into a letter: -35.25 becomes 35.25° W.
    row("map without a service", MakeMapUrl(31.5, -35.25, 7, false, "Bethel"), {"Bethel", "31.5° N, 35.25° W"});
    row("PDF file", "lm://pdf/default/%2Fa%20b.pdf", {"<embed src=\"lm://file/"});
}

void ProtocolHandlerTest::pageOfAddress()
{
    QFETCH(QByteArray, url);
    QFETCH(QList<QByteArray>, parts);
    const CLMMemBufPtr page = m_handler.GetPage(url.toStdString());
    // A row without parts expects null. The comparison ends the test on a mismatch, so the loop
    // below never touches a null page.
    QCOMPARE(page == nullptr, parts.isEmpty());
    qsizetype at = 0;
    for (const QByteArray& part : parts) {
        // The search goes on from the start of the previous match, not from its end. This keeps
        // the parts in order, but two equal parts in a row would be met by one place; the row of
        // readings therefore has text between its two headings.
        at = page->bytes().indexOf(part, at);
        QVERIFY2(at >= 0, part + " in " + page->bytes());
    }
}

// Of CSS rules with equal weight the last one wins, so the reader's colours must stand at the very
// end to override the built-in ones.
void ProtocolHandlerTest::styleSheetEndsWithTheReadersColours()
{
    const QByteArray colours = BuildDocumentStyleSheet(*CLMSettings::Instance())->bytes();
    QVERIFY(m_handler.GetPage("lm://internal/html_lmstyle.css")->bytes().endsWith(colours));
}

// Fetching a page leaves it in the store, so a second visit still finds it. Only Take removes it;
// its address then gives an empty buffer, not null, and the other page stays.
void ProtocolHandlerTest::memoryPageStaysUntilTaken()
{
    const std::uint32_t first = m_test.pages.Store(std::make_shared<CLMMemBuf>("first"));
    const std::uint32_t second = m_test.pages.Store(std::make_shared<CLMMemBuf>("second"));
    for (int visit = 0; visit < 2; ++visit)
        QCOMPARE(m_handler.GetPage(MakeMemoryUrl(first))->bytes(), QByteArray("first"));
    m_test.pages.Take(first);
    QCOMPARE(m_handler.GetPage(MakeMemoryUrl(first))->GetSize(), 0u);
    QCOMPARE(m_handler.GetPage(MakeMemoryUrl(second))->bytes(), QByteArray("second"));
}

QTEST_GUILESS_MAIN(ProtocolHandlerTest)
#include "ProtocolHandlerTest.moc"
