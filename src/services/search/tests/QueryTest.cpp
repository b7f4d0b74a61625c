/*
 * Checks the indexed book search against a plain one, with texts and queries drawn by chance.
 * initTestCase fills a Bible, a user book and the notes with random words and keeps the same texts
 * in memory as PlainBook lists. The main test then makes 500 random requests, gives each to
 * CLMBookSearcher and to PlainSearch, and compares the sections and words they find. As the random
 * numbers start from a fixed seed, a failure comes again in the next run. A last test has fixed
 * cases for words behind French and Italian articles.
 */
#include "PlainSearch.h"
#include "SmallLibrary.h"

#include "base/ProgramData.h"
#include "books/user/UserBookManager.h"
#include "search/BookSearcher.h"
#include "zidwriter/ZidWriter.h"

#include <QtTest>

#include <random>

namespace
{

/// Texts and queries by chance, but the same each time.
class Chance
{
public:
    // Gives 0 to end - 1, so end must be above zero. The remainder is taken by hand because the
    // standard fixes the numbers of std::mt19937 but not those of its distributions, which would
    // differ between platforms.
    int below(int end) { return int(m_numbers() % std::uint32_t(end)); }
    bool oneIn(int count) { return below(count) == 0; }
    QString oneOf(const QStringList& texts) { return texts[below(int(texts.size()))]; }

    // With zero words the text is empty, which writeBible and the user book both use.
    QString text(int words)
    {
        // Words that stand here twice come up more often. The pairs that differ only in case or
        // accents make those two options of a request matter.
        static const QStringList all = {"faith", "Faith", "hope", "love",       "Love",  "loved", "beloved", "holy",
                                        "holy",  "sixty", "five", "Sixty-five", "Jesús", "Jesus", "king's",  "día",
                                        "señor", "3",     "God",  "the",        "the",   "and"};
        QStringList text;
        // Two words in five get a comma or full stop, which the search has to tell from the word.
        while (words-- > 0)
            text += oneOf(all) + oneOf({"", "", "", ",", "."});
        return text.join(u' ');
    }

    // Beside words of the texts there are wildcards, unaccented spellings, "nowhere", which no
    // text has, and the Strong's number that writeBible puts in.
    QString term()
    {
        return oneOf({"faith", "hope",  "Love",    "lov*", "*love?", "holy",  "sixty-five", "five",
                      "jesus", "Jesús", "king's",  "dia",  "senor",  "señor", "3",          "God",
                      "the",   "and",   "nowhere", "h*",   "?h*",    "H430"});
    }

    // Each level has one to three operands, and an operand is a bracket only while depth is above
    // zero. So expression(2) nests brackets two deep at most, and the recursion ends.
    QString expression(int depth)
    {
        QString text = depth > 0 && oneIn(3) ? u'(' + expression(depth - 1) + u')' : term();
        for (int more = below(3); more > 0; --more)
            text += oneOf({" ", " AND ", " OR ", " NOT ", " XOR "}) +
                    (depth > 0 && oneIn(3) ? u'(' + expression(depth - 1) + u')' : term());
        return text;
    }

    CLMSearchParams request(const SmallLibrary& library)
    {
        CLMSearchParams request;
        // Text stands twice, so half of the requests are of this kind and a quarter each are
        // phrases and titles.
        request.kind = std::array{SearchKind::Text, SearchKind::Text, SearchKind::Phrase, SearchKind::Titles}[below(4)];
        request.caseSensitive = oneIn(4);
        request.diacritics = oneIn(4);
        request.jesusWords = oneIn(6);
        request.proximity = static_cast<SearchProximity>(below(3));
        // Three of the seven choices set no range. One range names its passages out of the order
        // of the Bible.
        request.range =
            oneOf({"", "", "", "Genesis 1:1-Revelation 22:21", "Gen 1:2-2:3", "Matthew; Genesis 2", "Exodus 1"});
        // A phrase gets up to two more terms, without operators. For the other kinds this query is
        // dropped below and an expression is used.
        QString query = term();
        for (int more = below(3); request.kind == SearchKind::Phrase && more > 0; --more)
            query += u' ' + term();
        request.AdjustDiacritics(request.kind == SearchKind::Phrase ? query : expression(2));
        // All queries made here have to parse. QFAIL can't be used in a function that returns a
        // value, so a bad one ends the program with its text.
        if (request.Prepare(library.map, "KJV") != SearchError::None)
            qFatal("%s", qPrintable(request.GetSearchString()));
        return request;
    }

private:
    std::mt19937 m_numbers{7};
};

// Writes 4 books of 3 chapters with 8 verses. The levels are 1 for a book, 2 for a chapter, 3 for
// a verse and 4 for a hidden node. Chance comes by reference, so the texts made afterwards go on
// in the same series.
void writeBible(const QString& path, Chance& chance)
{
    lm::ZidWriter book({.id = 9,
                        .kind = lm::ZidWriter::Kind::Verses,
                        .title = "Bible",
                        .abbreviation = "KJV",
                        .category = "bibles",
                        .syncType = "verse"});
    const std::uint8_t black = book.style({}, {});
    const std::uint8_t red = book.style({.colour = 0xFF0000}, {});
    book.setStyle(black);
    book.beginNode({.level = 0, .title = "Bible", .startsPage = true});
    for (const std::uint8_t number : {1, 2, 58, 59}) {
        book.beginNode({.level = 1, .sync = {number, 0, 0}, .startsPage = true});
        for (std::uint8_t chapter = 1; chapter < 4; ++chapter) {
            book.beginNode({.level = 2, .title = chance.text(1), .sync = {number, chapter, 0}});
            for (std::uint8_t verse = 1; verse < 9; ++verse) {
                // A hidden node may stand before a verse or, further down, at the end of a
                // chapter. It carries the place of the chapter, with verse 0.
                if (chance.oneIn(4)) {
                    book.beginNode({.level = 4, .sync = {number, chapter, 0}, .hidden = true});
                    book.text(chance.text(3));
                }
                book.beginNode(
                    {.level = 3, .title = chance.oneIn(4) ? chance.text(2) : "", .sync = {number, chapter, verse}});
                // Three pieces of up to three words make a verse of 0 to 9 words, whose colour can
                // change in the middle. Red occurs only in books above 57.
                for (int piece = 0; piece < 3; ++piece) {
                    book.setStyle(number > 57 && chance.oneIn(3) ? red : black);
                    // The space keeps the last word of a piece from growing together with the
                    // first word of the next.
                    book.text(chance.text(chance.below(4)) + u' ');
                    if (chance.oneIn(3))
                        book.strongsNumber("H430");
                }
            }
            if (chance.oneIn(2)) {
                book.beginNode({.level = 4, .sync = {number, chapter, 0}, .hidden = true});
                book.text(chance.text(3));
            }
        }
    }
    book.write(path);
}

} // namespace

class QueryTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void everyQueryFindsWhatAPlainSearchFinds();
    void wordsAreFoundBehindAnArticleThatIsWrittenWithThem();

private:
    SmallLibrary m_library;
    std::vector<PlainBook> m_texts; ///< of the books, and of the notes
    // Has the same order as m_texts, which is longer by one entry, the notes.
    std::vector<CLMBookPtr> m_books;
};

// Qt Test runs this once before the tests, and skips them if a check fails here.
void QueryTest::initTestCase()
{
    QVERIFY(m_library.map.Open(lm::programDataFile("bookmap.db3")));
    Chance chance;

    const QString bible = m_library.path("bible.zid");
    writeBible(bible, chance);
    m_texts = {readZidBook(bible), {}, {}};
    m_books.push_back(m_library.books.OpenBook(CLMLibraryLocation(bible)));

    LMUserBook::CSummaryInfo header(m_library.path("userbook"));
    header.SetBookId(lm::BookId(0xFF0010));
    LMUserBook::CreateUserBook(header);
    // Both references stay valid because m_texts got its three entries above and doesn't grow any
    // more.
    PlainBook& userBook = m_texts[1];
    PlainBook& notes = m_texts[2];
    {
        // The block ends the manager before the finished book is opened for the search below.
        LMUserBook::CLMUserBookManager book(header.GetDatabasePath());
        const std::int32_t topic = book.AddSubtopic(0, "topic");
        for (int i = 0; i < 60; ++i) {
            const QString html = "<p>" + chance.text(chance.below(12)) + "<b>" + chance.text(2) + "</b></p>";
            const QString caption = chance.text(2);
            const std::int32_t section = book.InsertSection(topic, caption);
            QVERIFY(section && book.SetSectionData(section, html.toStdString()));
            userBook.sections.push_back(readHtml(section, html));
            userBook.sections.back().title = readHtml(section, caption).words;

            // The notes go to books 1, 2 and 3 in turn, so i = 4 gives book 2. Notes of book 2 are
            // stored but not expected, since the requests ask for books 1 and 3 only: 40 of the 60
            // count.
            CLMNote note({lm::BookId(i % 3 + 1), i}, html.toStdString());
            QVERIFY(m_library.notes.UpdateNote(note));
            if (note.GetBookId() != 2)
                notes.sections.push_back(readHtml(note.GetId(), html));
        }
    }
    m_books.push_back(m_library.books.OpenBook(CLMLibraryLocation(header.GetDatabasePath())));
}

void QueryTest::everyQueryFindsWhatAPlainSearchFinds()
{
    Chance chance;
    for (int i = 0; i < 500; ++i) {
        CLMSearchParams request = chance.request(m_library);
        request.books = {lm::BookId(1), lm::BookId(3)}; // for notes
        // One searcher serves all three texts, so nothing it keeps from one may change what it
        // finds in the next.
        CLMBookSearcher searcher(request, {m_library.map, "KJV", {}});
        for (std::size_t book = 0; book < m_texts.size(); ++book) {
            // The index just behind the last book stands for the notes.
            const bool isNotes = book == m_books.size();
            const lm::BookHits hits =
                isNotes ? searcher.SearchAnnotations(m_library.notes) : searcher.SearchBook(*m_books[book]);
            const PlainSearch plain(m_texts[book], request);
            if (hits.sections == plain.sections() && hits.words == plain.words())
                continue;
            // The first difference ends the test. The message has all options of the request, so
            // that it can be repeated alone.
            QFAIL(qPrintable(
                QStringLiteral("query %1 in text %2, kind %3, case %4, accents %5, red %6, nearness %7, range "
                               "\"%8\": %9")
                    .arg(i)
                    .arg(book)
                    .arg(int(request.kind))
                    .arg(request.caseSensitive)
                    .arg(request.diacritics)
                    .arg(request.jesusWords)
                    .arg(int(request.proximity))
                    .arg(request.range, request.GetSearchString())));
        }
    }
}

/// In French and Italian.
void QueryTest::wordsAreFoundBehindAnArticleThatIsWrittenWithThem()
{
    SmallLibrary library;
    CLMNote note({SmallLibrary::bible, 1}, "<p>L’espérance d'Abraham, puisqu'Élie le dit; aujourd'hui all'anima</p>");
    QVERIFY(library.notes.UpdateNote(note));
    // A word is found without its article, or with it whichever apostrophe is typed. A part of a
    // word, or another article than the one written, finds nothing. The first pair names its type
    // for the others.
    for (const auto& [query, count] : {std::pair("espérance", 1),
                                       {"Abraham Élie", 1},
                                       {"anima", 1},
                                       {"l'espérance", 1},
                                       {"érance", 0},
                                       {"d'espérance", 0}}) {
        CLMBookSearcher searcher(library.request(query, {SmallLibrary::bible}), {library.map, "KJV", {}});
        // The query stands on both sides so that a failure shows which one it was.
        QCOMPARE(std::pair(query, searcher.SearchAnnotations(library.notes).sections.size()),
                 std::pair(query, std::size_t(count)));
    }
}

QTEST_GUILESS_MAIN(QueryTest)
#include "QueryTest.moc"
