/*
 * Makes the other starter books and checks them from inside: numbers and links must lead to
 * entries that exist, verses must be counted as the program's map counts them, and chosen places
 * must hold chosen texts. The tests get a book through nodes(), which makes it at first use and
 * keeps it for the tests that follow. A test whose book is not installed is skipped by itself, and
 * the rest still run.
 */
#include "starterlibrary/StarterLibrary.h"

#include "base/ProgramData.h"
#include "locations/Versification.h"
#include "locations/VersificationBooks.h"
#include "zidwriter/tests/ZidText.h"

#include <QRegularExpression>
#include <QSet>
#include <QtTest>

/// The books that stand beside the King James Version, and the links from one to another.
class OtherBooksTest : public QObject
{
    Q_OBJECT

private slots:
    void strongsNumbersHaveEntries();
    void topicsHaveTheirPages();
    void everyVerseFindsItsComment();
    void versesAreCountedAsTheMapSays_data();
    void versesAreCountedAsTheMapSays();
    void saysWhatItsSourceSays_data();
    void saysWhatItsSourceSays();

private:
    /// Makes each book once; skips the test when its text is not installed.
    const std::vector<ZidText::Node>& nodes(const QString& name);

    // Gathers the first captured group of each match. Repeated targets stay in the list, so its
    // size counts links and not different targets.
    static QStringList targets(const std::vector<ZidText::Node>& nodes, const char* pattern)
    {
        QStringList found;
        for (const ZidText::Node& node : nodes)
            for (const auto& match : QRegularExpression(pattern).globalMatch(node.text))
                found += match.captured(1);
        return found;
    }

    // An empty list stands for a book whose text is not installed. The references that nodes()
    // gives out stay valid while other books are added, as a std::map doesn't move its values.
    std::map<QString, std::vector<ZidText::Node>> m_books;
};

// This has to be a macro, since QSKIP returns from the function it stands in, and that must be the
// test itself.
#define REQUIRE_TEXTS(name)                                                                                            \
    if (nodes(name).empty())                                                                                           \
    QSKIP("its text is not installed")

const std::vector<ZidText::Node>& OtherBooksTest::nodes(const QString& name)
{
    if (!m_books.contains(name)) {
        const auto& all = lm::starterBooks();
        // The name must be one of starterBooks(), as the iterator is used without a look at end().
        const auto book = std::find_if(all.begin(), all.end(), [&](const auto& b) { return b.name == name; });
        m_books[name] = book->canBeMade() ? ZidText(std::get<0>(book->make)(book->texts).bytes()).nodes()
                                          : std::vector<ZidText::Node>();
    }
    return m_books[name];
}

void OtherBooksTest::strongsNumbersHaveEntries()
{
    REQUIRE_TEXTS("strongs");
    REQUIRE_TEXTS("kjv");
    QSet<QString> entries;
    for (const ZidText::Node& node : nodes("strongs"))
        entries += node.title;
    // The first pattern takes H7225 out of {H7225} in the Bible, the second takes G3588 out of
    // [G3588|G3588 ] in the dictionary itself.
    QStringList numbers = targets(nodes("kjv"), "\\{(\\w+)\\}") + targets(nodes("strongs"), "\\[(\\w+)\\|");
    // A lower bound, so that a pattern that matches nothing can't let the loop below pass without
    // a check.
    QVERIFY(numbers.size() > 360'000);
    for (const QString& number : numbers)
        QVERIFY2(entries.contains(number), qPrintable(number));
}

void OtherBooksTest::topicsHaveTheirPages()
{
    REQUIRE_TEXTS("nave");
    QSet<QString> topics;
    // The title of the last node of level 1. Links name a topic by letter and title, as in
    // C\Colors, so the set is built in the same form.
    QString letter;
    for (const ZidText::Node& node : nodes("nave")) {
        letter = node.level == 1 ? node.title : letter;
        topics += letter + '\\' + node.title;
    }
    // Takes links to topics and leaves out links to verses: [[84,9,11]| has no backslash after its
    // first character.
    const QStringList links = targets(nodes("nave"), "\\[\\[(\\w\\\\[^\\]]+)\\]\\|");
    QVERIFY(links.size() > 4'200);
    for (const QString& link : links)
        QVERIFY2(topics.contains(link), qPrintable(link));
}

void OtherBooksTest::everyVerseFindsItsComment()
{
    REQUIRE_TEXTS("mhcc");
    std::map<std::array<int, 3>, QString> comments;
    QString section;
    for (const ZidText::Node& node : nodes("mhcc")) {
        // A verse without a text of its own belongs to the comment that began before it, so the
        // last text is carried on.
        section = node.text.isEmpty() ? section : node.text;
        // If a verse comes twice, emplace() keeps the first comment.
        if (node.verse > 0)
            comments.emplace(std::array{node.book, node.chapter, node.verse}, section);
    }
    QVERIFY(comments.size() > 31'000);
    // The second pair of parentheses keeps the macro from taking the commas within the braces as
    // its own. These three lines hold the border of two sections: verses 3 and 5 share one, verse
    // 6 has the next.
    QVERIFY((comments[{1, 1, 3}].contains("Let there be light")));
    QVERIFY((comments[{1, 1, 5}].contains("Let there be light")));
    QVERIFY((comments[{1, 1, 6}].contains("The earth was emptiness")));
    QVERIFY(comments.contains({39, 4, 6}));
    QVERIFY(!comments.contains({39, 4, 7}));                  // Malachi's end
    QVERIFY((comments[{61, 3, 16}].contains("John 3:1-21"))); // where the source says "Verses 1-8"
}

void OtherBooksTest::versesAreCountedAsTheMapSays_data()
{
    QTest::addColumn<QString>("name");
    // These are the abbreviations that the map knows. In lower case they are the names of the
    // starter books.
    for (const char* name : {"KJV", "WEB", "RV1909"})
        QTest::newRow(name) << name;
}

void OtherBooksTest::versesAreCountedAsTheMapSays()
{
    QFETCH(QString, name);
    REQUIRE_TEXTS(name.toLower());
    std::map<std::pair<int, int>, int> chapters; // by book and number, and their last verses
    for (const ZidText::Node& node : nodes(name.toLower())) {
        // The place of a verse that stands elsewhere has nothing but a note.
        static const QRegularExpression marks("\\[[^\\]]*\\]|\\{[^}]*\\}|<[^>]*>");
        // The marks are taken off a copy, and a verse without any letter left is not counted. Of
        // [[Sirach 19:19]|<6>* ] nothing remains but signs.
        if (!QString(node.text).remove(marks).contains(QRegularExpression("\\pL")))
            continue;
        // The book's own numbering is turned into that of the map, so that both sides use the same
        // key. A new chapter starts at 0, and the maximum makes the order of the nodes irrelevant.
        int& last = chapters[{lm::bookOfZid(node.book), node.chapter}];
        last = std::max(last, node.verse);
    }
    CLMBookMap map;
    QVERIFY(map.Open(lm::programDataFile("bookmap.db3")));
    for (const CLMBookMap::Book& book : map.GetBookList(name.toStdString())) {
        // Chapter 0 and verse 0 ask for the whole book.
        const BCV whole(book.number, 0, 0);
        std::map<int, int> counted;
        // Later verses overwrite earlier ones, so what remains is the last verse listed for each
        // chapter.
        for (const BCV& verse : map.GetVerses(name.toStdString(), {whole, whole}))
            counted[verse.c] = verse.v;
        for (const auto& [chapter, verses] : counted) {
            // A chapter that the book lacks gives 0 here and fails below, unless it is one of the
            // additions.
            const int last = chapters[{book.number, chapter}];
            // The additions to Daniel have no numbers in this text.
            const bool isWithoutNumbers = last == 0 && book.number >= 76 && book.number <= 78;
            QVERIFY2(last == verses || isWithoutNumbers, qPrintable(QStringLiteral("%1 %2: %3 verses, the map says %4")
                                                                        .arg(book.name.c_str())
                                                                        .arg(chapter)
                                                                        .arg(last)
                                                                        .arg(verses)));
        }
    }
}

void OtherBooksTest::saysWhatItsSourceSays_data()
{
    QTest::addColumn<QString>("name");
    // Both forms are tried on each node. The rows of the Spanish Bible go by title, such as
    // "Génesis 1:1", and those of the English ones by numbers, where verse 0 stands for what
    // precedes the first verse.
    QTest::addColumn<QString>("place"); ///< a title, or book, chapter and verse
    QTest::addColumn<QString>("text");
    QTest::newRow("Hebrew entry") << "strongs"
                                  << "H3777"
                                  << "כּשׂד \n<3>keśed <4>keh'-sed \n<2>From an unused root of uncertain meaning; "
                                     "<4>Kesed, <2>a relative of Abraham: — Chesed.";
    QTest::newRow("Greek entry")
        << "strongs"
        << "G2316"
        << "θεός \n<3>theós <4>theh'-os \n<2>of uncertain affinity; a deity, especially (with [G3588|G3588 ])";
    QTest::newRow("topic") << "nave"
                           << "Abaddon"
                           << "<1>Abaddon \n<2>The angel of the bottomless pit [[84,9,11]|Re 9:11 ]";
    QTest::newRow("poetry in lines") << "web"
                                     << "19:3:1"
                                     << "have increased! \n<8>Many are those";
    QTest::newRow("a word behind a footnote") << "web"
                                              << "1:1:1"
                                              << "God[[Genesis 1:1]|<6>* ] <2>created";
    QTest::newRow("a book hidden in another's heading") << "web"
                                                        << "48:1:0"
                                                        << "A man lived in Babylon, and his name was Joakim.";
    QTest::newRow("the title of a psalm") << "kjv"
                                          << "19:3:0"
                                          << "when he fled{H1272} from{H6440} Absalom{H53} his son{H1121}.";
    QTest::newRow("blanks that the source has lost") << "rv1909"
                                                     << "Génesis 12:9"
                                                     << "Abram{H87} <5>de allí <2>, caminando";
    QTest::newRow("a pronoun at its verb") << "rv1909"
                                           << "Génesis 19:12"
                                           << ", sácalo <";
    // This verse has a node but no words, the case that versesAreCountedAsTheMapSays() leaves out
    // of its count.
    QTest::newRow("a verse that is a footnote only") << "web"
                                                     << "44:19:19"
                                                     << "[[Sirach 19:19]|";
    QTest::newRow("a footnote in the title of a psalm") << "web"
                                                        << "19:46:0"
                                                        << "By the sons of Korah";
    QTest::newRow("a topic of two entries") << "nave"
                                            << "Sin"
                                            << "MISCELLANY OF MINOR SUB-TOPICS";
    // The target must be the title under which the topic really stands, whatever the source calls
    // it. Otherwise topicsHaveTheirPages() would not find it.
    QTest::newRow("a link to a topic whose name has another form") << "nave"
                                                                   << "Blackness"
                                                                   << "[[C\\Colors]|";
    QTest::newRow("a link to a topic whose name is longer") << "nave"
                                                            << "Pain"
                                                            << "[[A\\Afflictions and Adversities]|";
    // Jude has one chapter, so the link has to name chapter 1 before the verse.
    QTest::newRow("links to a book of one chapter") << "nave"
                                                    << "Adultery"
                                                    << ",1,7]|Jude 1:7 ]";
    QTest::newRow("the outline of a chapter") << "mhcc"
                                              << "1:1:0"
                                              << "Genesis is a name taken from the Greek";
    QTest::newRow("Spanish") << "rv1909"
                             << "Génesis 1:1"
                             << "EN el principio{H7225} crió{H1254} Dios{H430}";
}

void OtherBooksTest::saysWhatItsSourceSays()
{
    QFETCH(QString, name);
    QFETCH(QString, place);
    QFETCH(QString, text);
    REQUIRE_TEXTS(name);
    QStringList found; // a chapter may have several headings
    for (const ZidText::Node& node : nodes(name)) {
        if (node.title == place || QString("%1:%2:%3").arg(node.book).arg(node.chapter).arg(node.verse) == place)
            found += node.text;
    }
    // One fitting node is enough. If no node has this place, the list is empty, any_of() is false
    // and the test fails.
    QVERIFY2(std::ranges::any_of(found, [&](const QString& node) { return node.contains(text); }),
             qPrintable(found.join('\n')));
}

QTEST_GUILESS_MAIN(OtherBooksTest)
#include "OtherBooksTest.moc"
