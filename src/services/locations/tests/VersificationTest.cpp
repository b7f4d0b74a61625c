/*
 * Checks how a versification map finds book names, lists the verses of ranges and carries places
 * from one translation's count to another's. The tests share one map, opened before the first of
 * them runs, though a few make their own. Places are written as short strings, which verse()
 * parses and text() turns back, so results compare as readable text. For Bibles that the map
 * doesn't list, a stub made from that same map is registered as the current BookLookup for the
 * length of one test.
 */
#include "locations/Versification.h"
#include "locations/BibleChapters.h"
#include "locations/BookLookup.h"
#include "locations/ChapterStart.h"
#include "locations/VersificationBooks.h"

#include "base/ProgramData.h"
#include "base/Sqlite.h"

#include <QTemporaryDir>
#include <QTest>

#include <atomic>
#include <set>
#include <thread>

namespace
{

/// "43 3:16" in the translation.
BCV verse(const char* text, const char* translation = "KJV")
{
    // sscanf leaves alone what the text doesn't give, so missing parts stay 0 and mean the whole:
    // "19 23" is a chapter, "66" a book, and "" becomes 0 0:0, no place at all.
    unsigned b = 0, c = 0, v = 0;
    std::sscanf(text, "%u %u:%u", &b, &c, &v);
    return BCV(b, c, v, translation);
}

// Leaves out the translation, so places of two translations can give the same text.
QString text(const BCV& verse)
{
    return QStringLiteral("%1 %2:%3").arg(verse.b).arg(verse.c).arg(verse.v);
}

// A passage can fall apart in another translation, so there may be several ranges. Their order
// counts in the comparison, and no ranges give an empty text.
QString text(const std::vector<BCVRange>& parts)
{
    QStringList texts;
    for (const auto& [start, end] : parts)
        texts += text(start) + " to " + text(end);
    return texts.join(", ");
}

/// A library with Bibles that the map doesn't know, made of the usual chapters and those that they count otherwise:
/// "book chapter:last verse", 0 for none.
class OtherBibles : public lm::BookLookup, public lm::BibleChapters
{
public:
    // Keeps only a reference: the map has to outlive this object and be open when lastVerses() is
    // called.
    explicit OtherBibles(const CLMBookMap& map)
        : m_map(map)
    {
    }
    QString folder(lm::BookId) const override { return {}; }
    std::optional<std::string> anchor(lm::BookId, std::int32_t) const override { return {}; }
    std::shared_ptr<CLMBookReference> reference(lm::BookId, std::int32_t) const override { return {}; }
    std::string defaultTranslation() const override { return "KJV"; }
    std::string printing(const std::string&) const override { return "first"; }
    std::vector<BCV> lastVerses(const std::string& name) const override
    {
        // Starts from the KJV. Its verses come in order, so each overwrites the one before and the
        // last of every chapter remains.
        std::map<std::pair<unsigned, unsigned>, unsigned> chapters;
        for (const BCV& verse : m_map.GetVerses("KJV", {BCV(1, 0, 0), BCV(66, 0, 0)}))
            chapters[{verse.b, verse.c}] = verse.v;
        // Replaces the ends from the given chapter on, one chapter per number: count(39, {24, 0},
        // 3) sets chapter 3 to 24 and chapter 4 to 0, which the loop at the end leaves out. Other
        // chapters keep the usual count.
        const auto count = [&](unsigned book, std::initializer_list<unsigned> verses, unsigned chapter = 1) {
            for (const unsigned last : verses)
                chapters[{book, chapter++}] = last;
        };
        // Only the beginning has to match, so "Hebrew count of another" is a second Bible with the
        // same chapters.
        if (name.starts_with("Hebrew count")) { // with Psalms that have titles, and a title of two verses
            count(19, {9, 9, 13, 11, 18, 10, 21}, 3);
            count(19, {9, 6}, 12);
            count(19, {21}, 51);
            // The usual chapter 2 of 32 verses is split into 27 and 5, which makes the usual
            // chapter 3 chapter 4. In the next line two chapters become one instead: 18 + 6 = 24.
            count(29, {20, 27, 5, 21});
            count(39, {24, 0}, 3);
        } else if (name.starts_with("Greek count")) { // of the Psalms; Joel as usual
            // Begins at Psalm 9, which takes in the usual Psalm 10: a title, 20 verses and 18 more
            // make 39. After it the numbers run one behind for most of the way, until 147 holds
            // just the last 9 verses of the usual 147.
            count(19, {39, 7,  9,  6,  7,  5,  11, 15, 51, 15, 10, 14, 32, 6,   10, 22, 12, 14, 9,  11, 13, 25, 11, 22,
                       23, 28, 13, 40, 23, 14, 18, 14, 12, 5,  27, 18, 12, 10,  15, 21, 23, 21, 11, 7,  9,  24, 14, 12,
                       12, 18, 14, 9,  13, 12, 11, 14, 20, 8,  36, 37, 6,  24,  20, 28, 23, 11, 13, 21, 72, 13, 20, 17,
                       8,  19, 13, 14, 17, 7,  19, 53, 17, 16, 16, 5,  23, 11,  13, 12, 9,  9,  5,  8,  29, 22, 35, 45,
                       48, 43, 14, 31, 7,  10, 10, 9,  26, 9,  10, 2,  29, 176, 7,  8,  9,  4,  8,  5,  6,  5,  6,  8,
                       8,  3,  18, 3,  3,  21, 26, 9,  8,  24, 14, 10, 8,  12,  15, 21, 10, 11, 9},
                  9);
        } else if (name.starts_with("Latin count")) {
            count(4, {15, 34}, 12);
            count(18, {35, 28, 25, 16}, 39);
            count(21, {17, 19, 11, 30}, 4);
            count(22, {17, 12}, 5);
            // Chapter 3 runs on to 100 because it includes verses that are a book of their own in
            // the usual count, where 3:24 is 76 1:1.
            count(27, {100, 34}, 3);
            count(41, {39, 49}, 8);
            count(43, {72}, 6);
        } else if (name == "With Baruch") { // whose last chapter is a letter of its own elsewhere
            count(74, {22, 35, 38, 37, 9, 73});
        } else if (name == "Usual count but for two verses") {
            // Chapter 12 ends at 15 as in the Latin count and Psalm 3 at 9 as in the Hebrew one.
            // Two such chapters must not be enough to shift the verses of others.
            count(4, {15}, 12);
            count(19, {9}, 3);
        } else if (name == "Own count") { // that is nobody else's
            count(43, {60}, 3);
            count(69, {22});
        } else if (name == "Notes on some verses") { // the last ones in some places by chance
            for (auto& [chapter, last] : chapters)
                last = std::max(1u, last - 3);
            // Set after the loop, which would lower these numbers too. Chapter 12 ends at 15 as in
            // the Latin count, but chapter 13 at the usual 33 and not at 34, so no verse has moved
            // over.
            count(4, {15, 33}, 12);
            count(28, {11, 14}, 11);
            count(44, {40}, 19);
            count(47, {13}, 13);
        } else if (name != "Usual count") {
            return {};
        }
        // The map's keys sort the result by book number and chapter, which needn't be the order of
        // a translation.
        std::vector<BCV> ends;
        for (const auto& [chapter, last] : chapters)
            if (last != 0)
                ends.emplace_back(chapter.first, chapter.second, last);
        return ends;
    }

private:
    const CLMBookMap& m_map;
};

} // namespace

// After initTestCase() the slots only ask m_map, so each can run alone. A failed check returns
// from its slot at once, which is why cleaning up is left to scope guards. A slot ending in _data
// supplies the rows for the slot named like it.
class VersificationTest : public QObject
{
    Q_OBJECT

private slots:
    // If this fails, Qt Test runs none of the other slots, so they can rely on an open map.
    void initTestCase() { QVERIFY(m_map.Open(lm::programDataFile("bookmap.db3"))); }

    // Book 0 means that the name wasn't found. A name has to match as a whole, but case and the
    // blank after a digit don't matter. A translation that isn't listed still finds Genesis, while
    // an empty one finds nothing.
    void booksAreFoundByAnyOfTheirNames_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("translation");
        QTest::addColumn<int>("book");
        QTest::newRow("full") << "Genesis"
                              << "KJV" << 1;
        QTest::newRow("short, in any case") << "gEN"
                                            << "kjv" << 1;
        QTest::newRow("of several words") << "song of solomon"
                                          << "KJV" << 22;
        QTest::newRow("with a digit") << "1 John"
                                      << "KJV" << 62;
        QTest::newRow("without the blank") << "1jn"
                                           << "KJV" << 62;
        QTest::newRow("part of a name") << "Gene"
                                        << "KJV" << 0;
        QTest::newRow("of another translation") << "Tobit"
                                                << "KJV" << 0;
        QTest::newRow("in that translation") << "Tobit"
                                             << "WEB" << 69;
        QTest::newRow("in ZID books") << "Tobit"
                                      << "ZID" << 69;
        QTest::newRow("in a translation that isn't listed") << "Genesis"
                                                            << "ASV" << 1;
        QTest::newRow("no translation") << "Genesis"
                                        << "" << 0;
    }
    void booksAreFoundByAnyOfTheirNames()
    {
        QFETCH(QString, name);
        QFETCH(QString, translation);
        QTEST(int(m_map.FindBookNumber(name.toStdString(), translation.toStdString())), "book");
    }

    void namesBeginWithTheFullAndHaveTheShortThird()
    {
        const std::vector<std::string> names = m_map.GetBookNames("KJV", 17);
        QVERIFY(names.size() >= 3);
        QCOMPARE(names[0], "Esther");
        QCOMPARE(names[2], "Est");
    }

    void listsShowTranslationsAndTheirBooksInOrder()
    {
        QCOMPARE(m_map.GetTranslations(), (std::vector<std::string>{"KJV", "WEB", "RV1909", "GNT"}));
        const std::vector<CLMBookMap::Book> books = m_map.GetBookList("WEB");
        // Numbers are no positions: Tobit has number 69 but stands at index 39, and the list ends
        // with number 66.
        QCOMPARE(books.size(), 83u);
        QCOMPARE(books[38].name, "Malachi");
        QCOMPARE(books[39].name, "Tobit");
        QCOMPARE(books.back().number, 66u);
    }

    void rangesListTheirVerses_data()
    {
        QTest::addColumn<QString>("translation");
        QTest::addColumn<QString>("start");
        QTest::addColumn<QString>("end");
        QTest::addColumn<int>("verses");
        QTest::addColumn<QString>("first");
        QTest::addColumn<QString>("last");
        QTest::newRow("the whole Bible") << "KJV"
                                         << "1"
                                         << "66" << 31102 << "1 1:1"
                                         << "66 22:21";
        QTest::newRow("a chapter") << "KJV"
                                   << "19 23"
                                   << "19 23" << 6 << "19 23:1"
                                   << "19 23:6";
        QTest::newRow("a verse") << "KJV"
                                 << "43 3:16"
                                 << "43 3:16" << 1 << "43 3:16"
                                 << "43 3:16";
        // Three verses: 39 4:6 is the last of its book, then come 40 1:1 and 1:2. The WEB has book
        // 69 next, so the same walk leads there in the following row.
        QTest::newRow("over the end of a book") << "KJV"
                                                << "39 4:6"
                                                << "40 1:2" << 3 << "39 4:6"
                                                << "40 1:2";
        QTest::newRow("the same in another order") << "WEB"
                                                   << "39 4:6"
                                                   << "69 1:2" << 3 << "39 4:6"
                                                   << "69 1:2";
        // 30 verses of chapter 39 and 19 of chapter 40 make 49. The KJV's chapter 40 has 24, so
        // the count has to come from the translation asked for.
        QTest::newRow("counted otherwise") << "RV1909"
                                           << "18 39"
                                           << "18 40" << 49 << "18 39:1"
                                           << "18 40:19";
        // An end without a verse reaches to the last one of its chapter: 3:36 and the 54 verses of
        // chapter 4 make 55.
        QTest::newRow("to a chapter") << "KJV"
                                      << "43 3:36"
                                      << "43 4" << 55 << "43 3:36"
                                      << "43 4:54";
        QTest::newRow("backward") << "KJV"
                                  << "43 3:16"
                                  << "43 3:1" << 0 << ""
                                  << "";
        QTest::newRow("a verse that isn't there") << "KJV"
                                                  << "43 3:37"
                                                  << "43 3:37" << 0 << ""
                                                  << "";
        QTest::newRow("a verse without a chapter") << "KJV"
                                                   << "43 0:5"
                                                   << "43 0:5" << 0 << ""
                                                   << "";
        QTest::newRow("no end") << "KJV"
                                << "43 3:16"
                                << "" << 0 << ""
                                << "";
        QTest::newRow("translation that isn't listed") << "ASV"
                                                       << "19 23"
                                                       << "19 23" << 6 << "19 23:1"
                                                       << "19 23:6";
    }
    void rangesListTheirVerses()
    {
        QFETCH(QString, translation);
        QFETCH(QString, start);
        QFETCH(QString, end);
        BCVRange range{verse(qPrintable(start), qPrintable(translation)),
                       verse(qPrintable(end), qPrintable(translation))};
        const std::vector<BCV> verses = m_map.GetVerses(translation.toStdString(), range);
        QTEST(int(verses.size()), "verses");

        // ResolveRange() changes its argument, turning whole books and chapters into their first
        // and last verses, and tells whether there are any. From 43 3:36 to 43 4 the end becomes
        // 43 4:54. On failure the range must stay as it was, hence the copy.
        const BCVRange before = range;
        QCOMPARE(m_map.ResolveRange(range), !verses.empty());
        if (verses.empty()) {
            QCOMPARE(range, before);
            return;
        }
        QTEST(text(verses.front()), "first");
        QTEST(text(verses.back()), "last");
        QTEST(text(range.start), "first");
        QTEST(text(range.end), "last");
        QCOMPARE(range.end.translation, translation.toStdString());
    }

    // ClipRange() only shortens: an end at 43 3:40 moves back to 43 3:36, and one at 43 99:1 to 43
    // 21:25. Unlike with ResolveRange(), a whole chapter keeps verse 0. If nothing is left, both
    // ends are 0 0:0.
    void rangesAreCutToWhatThereIs_data()
    {
        QTest::addColumn<QByteArray>("start");
        QTest::addColumn<QByteArray>("end");
        QTest::addColumn<QString>("cut");
        const auto row = [](const char* start, const char* end, const char* cut) {
            QTest::addRow("%s to %s", start, end) << QByteArray(start) << QByteArray(end) << QString(cut);
        };
        row("43 3:16", "43 3:18", "43 3:16 to 43 3:18");
        row("43 3:18", "43 3:16", "0 0:0 to 0 0:0");
        row("43 3:18", "43 2:99", "0 0:0 to 0 0:0");
        row("43 3", "43 3", "43 3:0 to 43 3:0");
        row("43 3:30", "43 3:40", "43 3:30 to 43 3:36");
        row("43 3:30", "43 99:1", "43 3:30 to 43 21:25");
        row("43 3:40", "43 3:40", "0 0:0 to 0 0:0");
        row("43 99", "0", "0 0:0 to 0 0:0");
    }
    void rangesAreCutToWhatThereIs()
    {
        QFETCH(QByteArray, start);
        QFETCH(QByteArray, end);
        const BCVRange cut = m_map.ClipRange("KJV", {verse(start), verse(end)});
        QTEST(text(cut.start) + " to " + text(cut.end), "cut");
    }

    void endsInTwoTranslationsAreNotResolved()
    {
        BCVRange range{verse("43 3", "KJV"), verse("43 3", "WEB")};
        QVERIFY(!m_map.ResolveRange(range));
        // Still verse 0, so the refused range wasn't filled in halfway.
        QCOMPARE(text(range.end), "43 3:0");
    }

    void versesAreFoundWhereOthersCountThem_data()
    {
        QTest::addColumn<QByteArray>("from");
        QTest::addColumn<QByteArray>("verse");
        QTest::addColumn<QByteArray>("to");
        QTest::addColumn<QString>("there");
        const auto row = [](const char* from, const char* verse, const char* to, const char* there) {
            QTest::addRow("%s %s in %s", from, verse, to)
                << QByteArray(from) << QByteArray(verse) << QByteArray(to) << QString(there);
        };
        // The RV1909 begins chapter 2 with the last verse of the KJV's chapter 1. The KJV's
        // chapter 2 is therefore only 2:2 to 2:10 there and needs its verses named, while the book
        // as a whole stays 0:0.
        row("KJV", "32 1:17", "RV1909", "32 2:1 to 32 2:1");
        row("RV1909", "32 2:1", "KJV", "32 1:17 to 32 1:17");
        row("WEB", "32 2:1", "RV1909", "32 2:2 to 32 2:2");
        row("KJV", "32 2", "RV1909", "32 2:2 to 32 2:10");
        row("KJV", "32", "RV1909", "32 0:0 to 32 0:0");
        // Divided there, or here.
        row("KJV", "11 22:43", "RV1909", "11 22:43 to 11 22:44");
        // One verse can answer to several, even across chapters; the range then runs from the
        // first to the last of them.
        row("RV1909", "18 39:30", "KJV", "18 39:27 to 18 40:5");
        row("KJV", "64 1:14", "GNT", "64 1:14 to 64 1:15");
        // Written down elsewhere.
        row("KJV", "40 23:13", "WEB", "40 23:14 to 40 23:14");
        row("KJV", "45 16:26", "WEB", "45 14:25 to 45 14:25");
        row("ZID", "75 1:3", "WEB", "74 6:3 to 74 6:3");
        // What two divide alike stays one verse, whatever a third one makes of it.
        row("ZID", "64 1:15", "GNT", "64 1:15 to 64 1:15");
        // The KJV has a single verse 14 for the 14 and 15 of the other two. Going by way of it
        // would widen the row before to 1:14 to 1:15.
        row("ZID", "64 1:15", "KJV", "64 1:14 to 64 1:14");
        // A whole chapter that is also one there keeps verse 0, even under another book number.
        // ZID 39 3 below covers two chapters of the KJV, so its ends are written out.
        row("ZID", "19 151", "WEB", "86 1:0 to 86 1:0");
        row("ZID", "17 10:4", "WEB", "95 10:4 to 95 10:4");
        row("ZID", "27 13:5", "WEB", "77 1:5 to 77 1:5");
        row("ZID", "29 4:1", "RV1909", "29 3:1 to 29 3:1");
        row("ZID", "39 3:24", "KJV", "39 4:6 to 39 4:6");
        row("ZID", "39 3", "KJV", "39 3:1 to 39 4:6");
        row("ZID", "45 14:24", "KJV", "45 16:25 to 45 16:25");
        row("ZID", "74 6", "WEB", "74 6:0 to 74 6:0");
        row("WEB", "86 1:2", "KJV", "19 151:2 to 19 151:2");
        // Lacking, or of books that don't say how they count.
        row("WEB", "73 24:1", "KJV", "73 24:1 to 73 24:1");
        // From the KJV the verses of this chapter move on by one, as above; without a translation
        // the place comes back unchanged.
        row("", "32 2:1", "RV1909", "32 2:1 to 32 2:1");
    }
    void versesAreFoundWhereOthersCountThem()
    {
        QFETCH(QByteArray, from);
        QFETCH(QByteArray, verse);
        QFETCH(QByteArray, to);
        const BCV place = ::verse(verse, from);
        QTEST(text(m_map.InTranslation(BCVRange{place, place}, to.toStdString())), "there");
    }

    // startIn() gives one place to open, not a range. Verse 0 remains if the chapters begin
    // together, as for 43 3. Otherwise the verse is named: the usual Psalm 10 opens at 9:22 in the
    // Greek count, after the 21 verses of Psalm 9.
    void chaptersOpenWhereTheirTextBegins()
    {
        const OtherBibles books(m_map);
        lm::BookLookup::setCurrent(&books);
        // Declared after books, so it runs before books is destroyed and no dangling pointer stays
        // registered, even if a failed check returns early. The tests below need the same order.
        const auto after = qScopeGuard([] { lm::BookLookup::setCurrent(nullptr); });
        for (const auto& [from, chapter, to, start] : {std::tuple("KJV", "32 2", "RV1909", "32 2:2"),
                                                       {"RV1909", "32 2", "KJV", "32 1:17"},
                                                       {"Hebrew count", "29 3", "KJV", "29 2:28"},
                                                       {"KJV", "39 4", "Hebrew count", "39 3:19"},
                                                       {"Hebrew count", "19 51", "KJV", "19 51:0"},
                                                       {"KJV", "19 51", "Hebrew count", "19 51:0"},
                                                       {"KJV", "19 10", "Greek count", "19 9:22"},
                                                       {"KJV", "43 3", "RV1909", "43 3:0"},
                                                       {"KJV", "32", "RV1909", "32 0:0"}})
            QCOMPARE(text(lm::startIn(m_map, verse(chapter, from), to)), start);
    }

    // Each row goes to the KJV's count and back again. It returns to where it began except for the
    // title at Hebrew 51:1: that becomes KJV 51:1, whose own counterpart is the text at 51:3.
    void unknownBiblesCountAsTheirChaptersSay_data()
    {
        QTest::addColumn<QByteArray>("bible");
        QTest::addColumn<QByteArray>("verse");
        QTest::addColumn<QString>("usual");
        QTest::addColumn<QString>("back");
        const auto row = [](const char* bible, const char* verse, const char* usual, const char* back) {
            QTest::addRow("%s %s", bible, verse) << QByteArray(bible) << QByteArray(verse) << usual << back;
        };
        row("Hebrew count", "29 3:1", "29 2:28", "29 3:1");
        row("Hebrew count", "29 4:21", "29 3:21", "29 4:21");
        row("Hebrew count", "39 3:24", "39 4:6", "39 3:24");
        row("Hebrew count", "19 51:3", "19 51:1", "19 51:3");
        row("Hebrew count", "19 51:21", "19 51:19", "19 51:21");
        row("Hebrew count", "19 51:1", "19 51:1", "19 51:3"); // the title
        // Both counts end this psalm at 6, so its length alone doesn't show that the verses are
        // shifted by one.
        row("Hebrew count", "19 13:2", "19 13:1", "19 13:2"); // has as many verses either way
        row("Hebrew count", "19 23:1", "19 23:1", "19 23:1");
        row("Hebrew count", "32 2:1", "32 2:1", "32 2:1"); // this Bible counts Jonah as usual
        row("Greek count", "19 9:22", "19 10:1", "19 9:22");
        row("Greek count", "19 22:1", "19 23:1", "19 22:1");
        row("Greek count", "19 50:3", "19 51:1", "19 50:3");
        row("Greek count", "19 147:1", "19 147:12", "19 147:1");
        row("Greek count", "29 2:28", "29 2:28", "29 2:28");
        row("Latin count", "4 13:1", "4 12:16", "4 13:1");
        // Chapters 39 and 40 hold 35 + 28 = 63 verses here, so 41:1 is the 64th. In the KJV they
        // hold 30 + 24 = 54, which makes it 41:10.
        row("Latin count", "18 41:1", "18 41:10", "18 41:1");
        row("Latin count", "21 4:17", "21 5:1", "21 4:17");
        row("Latin count", "22 6:1", "22 6:2", "22 6:1");
        row("Latin count", "27 3:24", "76 1:1", "27 3:24");
        row("Latin count", "27 4:1", "27 4:4", "27 4:1");
        row("Latin count", "41 9:1", "41 9:2", "41 9:1");
        row("Latin count", "43 6:53", "43 6:52", "43 6:53");
        row("With Baruch", "74 6:7", "75 1:7", "74 6:7");
        row("With Baruch", "74 5:9", "74 5:9", "74 5:9");
        row("Own count", "43 3:60", "43 3:60", "43 3:60");
        row("Own count", "69 1:22", "69 1:22", "69 1:22");
        row("Usual count but for two verses", "4 13:2", "4 13:2", "4 13:2");
        row("Usual count but for two verses", "19 13:2", "19 13:2", "19 13:2");
        row("Notes on some verses", "28 12:1", "28 12:1", "28 12:1");
        row("Usual count", "19 51:3", "19 51:3", "19 51:3");
        row("Nobody's", "19 51:3", "19 51:3", "19 51:3");
    }
    void unknownBiblesCountAsTheirChaptersSay()
    {
        QFETCH(QByteArray, bible);
        QFETCH(QByteArray, verse);
        const OtherBibles books(m_map);
        lm::BookLookup::setCurrent(&books);
        const auto after = qScopeGuard([] { lm::BookLookup::setCurrent(nullptr); });
        const BCV own = ::verse(verse, bible);
        const BCV usual = m_map.InTranslation(own, "KJV");
        QTEST(text(usual), "usual");
        QTEST(text(m_map.InTranslation(usual, bible.toStdString())), "back");
        // The Bible's own chapters have to decide here: 43 3:60 of "Own count" must be one verse,
        // though the KJV's chapter stops at 36.
        QCOMPARE(m_map.GetVerses(own.translation, {own, own}).size(), 1u); // so it can be typed
    }

    void biblesThatCountAlikeHaveEachVerseAtItsPlace()
    {
        const OtherBibles books(m_map);
        lm::BookLookup::setCurrent(&books);
        const auto after = qScopeGuard([] { lm::BookLookup::setCurrent(nullptr); });
        // Both names give the same chapters, so each verse must come back as one range at the same
        // place, neither moved nor widened.
        for (const std::string bible : {"Hebrew count", "Greek count", "Latin count"})
            for (BCV verse : m_map.GetVerses(bible, {BCV(1, 0, 0), BCV(66, 0, 0)})) {
                verse.translation = bible;
                const BCVRange place{verse, verse};
                QCOMPARE(text(m_map.InTranslation(place, bible + " of another")), text(std::vector{place}));
            }
    }

    // By way of the KJV, Hebrew 51:1 would become 51:1 and then Greek 50:3, as the rows above
    // show. Between two Bibles that both number the title it has to stay the title, 50:1.
    void aPsalmsTitleIsOneWhateverThePsalmsNumber()
    {
        const OtherBibles books(m_map);
        lm::BookLookup::setCurrent(&books);
        const auto after = qScopeGuard([] { lm::BookLookup::setCurrent(nullptr); });
        for (const auto& [greek, hebrew] :
             {std::pair("19 50:1", "19 51:1"), {"19 50:2", "19 51:2"}, {"19 50:3", "19 51:3"}}) {
            QCOMPARE(text(m_map.InTranslation(verse(greek, "Greek count"), "Hebrew count")), hebrew);
            QCOMPARE(text(m_map.InTranslation(verse(hebrew, "Hebrew count"), "Greek count")), greek);
        }
    }

    void aWholePsalmHasItsTitle()
    {
        const OtherBibles books(m_map);
        lm::BookLookup::setCurrent(&books);
        const auto after = qScopeGuard([] { lm::BookLookup::setCurrent(nullptr); });
        // Verses 1 to 19 are the KJV's whole Psalm 51, so the two verses of title are added and
        // the range is 1 to 21. Up to verse 18 it is only a part and starts at 3, unless the start
        // is given as the whole chapter.
        for (const auto& [first, last, there] : {std::tuple("19 51:1", "19 51:19", "19 51:1 to 19 51:21"),
                                                 {"19 51:1", "19 51:18", "19 51:3 to 19 51:20"},
                                                 {"19 51", "19 51:18", "19 51:1 to 19 51:20"},
                                                 {"19 3:1", "19 5:12", "19 3:1 to 19 5:13"},
                                                 {"1 1:1", "39 4:6", "1 1:1 to 39 3:24"}})
            QCOMPARE(text(m_map.InTranslation({verse(first, "KJV"), verse(last, "KJV")}, "Hebrew count")), there);
    }

    // ZID isn't among the listed translations, but has to know each of their verses under the same
    // numbers. An empty list for a range of one verse means that it is lacking.
    void allBooksHaveTheVersesOfEveryBible()
    {
        for (const std::string& translation : m_map.GetTranslations())
            for (const CLMBookMap::Book& book : m_map.GetBookList(translation))
                for (const BCV& verse : m_map.GetVerses(translation, {BCV(book.number, 0, 0), BCV(book.number, 0, 0)}))
                    QVERIFY2(!m_map.GetVerses("ZID", {verse, verse}).empty(),
                             qPrintable(QString::fromStdString(translation) + ' ' + text(verse)));
    }

    void aPassageIsWholeInAnotherOrder_data()
    {
        QTest::addColumn<QString>("there");
        // Verse 13 is verse 14 there. Converting just the two ends would give 14 to 15 and lose a
        // verse.
        QTest::newRow("40 23:13 to 40 23:15") << "40 23:13 to 40 23:15";
        // The KJV's 16:25 to 16:27 stand at the end of chapter 14 in the WEB. They lie within this
        // passage, so it stays in one piece and ends at 16:24.
        QTest::newRow("45 14:1 to 45 16:27") << "45 14:1 to 45 16:24";
        // Without chapter 14 around them the three verses are a piece of their own, and the pieces
        // come in the order of the WEB. The next row shows that an end past the last verse changes
        // nothing.
        QTest::newRow("45 16:23 to 45 16:27") << "45 14:24 to 45 14:26, 45 16:23 to 45 16:24";
        QTest::newRow("45 16:23 to 45 16:40") << "45 14:24 to 45 14:26, 45 16:23 to 45 16:24";
    }
    void aPassageIsWholeInAnotherOrder()
    {
        // The row's name is the input, so new rows have to keep the form "start to end". Places
        // contain blanks themselves, so " to " becomes a single character to split at.
        const QList<QByteArray> ends = QByteArray(QTest::currentDataTag()).replace(" to ", ";").split(';');
        QTEST(text(m_map.InTranslation({verse(ends[0], "KJV"), verse(ends[1], "KJV")}, "WEB")), "there");
    }

    void anotherMapIsReadAsItStands()
    {
        QTemporaryDir folder;
        const QString path = folder.filePath("map.db3");
        // The connection is a temporary, gone before the map opens the file. Quotes in a
        // translation's name are doubled inside a quoted table name, so A "B" has its verses in
        // "_trans_A ""B""". A closing bracket directly before a quote would end the raw string.
        sqlite3x::sqlite3_connection(path).run_script(R"(
            create table TRANSLATION(PKID, TRANSLATION); insert into TRANSLATION values(1, 'A "B"');
            create table BOOKNAME(PKID, BOOKNAME, FULLNAMEID);
            insert into BOOKNAME values(1, 'Jd', 3), (2, 'Jude', 3), (3, 'Judas', 3);
            create table BOOKMAP(TRANSLATIONID, BOOKNUMBER, BOOKNAMEID, BOOKORDER); insert into BOOKMAP values(1, 65, 3, 1);
            create table BCV(PKID, BOOKNUMBER, CHAPTER, VERSE); insert into BCV values(1, 65, 1, 1), (2, 65, 2, 1), (3, 65, 3, 1);
            create table BCV_ALIASING(TRANSLATIONID, BCVID, ALIASID, NEAR);
            insert into BCV_ALIASING values(1, 1, 2, 1), (1, 1, 3, 0);
            create table "_trans_A ""B"""(ORDERID, BOOKNUMBER, CHAPTER, VERSE);
            insert into "_trans_A ""B""" values(20, 65, 2, 1), (10, 65, 3, 1);)");
        CLMBookMap map;
        QVERIFY(map.Open(path));
        // The full name comes first, wherever it stands.
        QCOMPARE(map.GetBookNames("a \"b\"", 65), (std::vector<std::string>{"Judas", "Jd", "Jude"}));
        // Verses come in the order of the translation, not of their numbers.
        BCVRange book{BCV(65, 0, 0, "A \"B\""), BCV(65, 0, 0, "A \"B\"")};
        // ORDERID 10 belongs to 3:1 and 20 to 2:1, so the book begins in chapter 3 although that
        // row was inserted last.
        QVERIFY(map.ResolveRange(book));
        QCOMPARE(text(book.start), "65 3:1");
        QCOMPARE(text(book.end), "65 2:1");
        // A chapter of one verse ends where it begins.
        BCVRange chapter{BCV(65, 2, 0, "A \"B\""), BCV(65, 2, 0, "A \"B\"")};
        QVERIFY(map.ResolveRange(chapter));
        QCOMPARE(text(chapter.end), "65 2:1");
    }

    void withoutAMapNothingIsKnown()
    {
        QTemporaryDir folder;
        CLMBookMap map;
        QVERIFY(!map.Open(folder.filePath("none.db3")));
        // SQLite by default creates a database that doesn't exist, so a failed Open() could leave
        // an empty file behind. The map may still be asked afterwards and answers with 0 or an
        // empty list.
        QVERIFY(!QFile::exists(folder.filePath("none.db3")));
        QCOMPARE(map.FindBookNumber("Genesis", "KJV"), 0u);
        QVERIFY(map.GetVerses("KJV", {verse("1 1:1"), verse("1 1:1")}).empty());
    }

    void booksOfZidAndDodiHaveTheirPlace()
    {
        std::set<std::uint32_t> seen;
        for (std::uint32_t zid = 1; zid <= 84; ++zid) {
            const std::uint32_t book = lm::bookOfZid(zid);
            QVERIFY2(!m_map.GetBookNames("ZID", book).empty(), qPrintable(QString::number(zid)));
            // insert() reports false for a number seen before, so no two of the 84 may share a
            // book.
            QVERIFY(seen.insert(book).second);
            QCOMPARE(lm::zidOfBook(book), zid);
        }
        QCOMPARE(m_map.GetBookNames("ZID", lm::bookOfZid(61))[0], "John");
        QCOMPARE(m_map.GetBookNames("ZID", lm::bookOfZid(57))[0], "4 Maccabees");
        QCOMPARE(lm::bookOfZid(85), 0u);
        // This direction takes more numbers than there are results: 102 books share 84, as 67 and
        // 64 do. Going there and back therefore needn't return the book it started from. 0 marks a
        // number out of range.
        for (std::uint32_t dodi = 1; dodi <= 102; ++dodi)
            QVERIFY2(lm::zidOfBook(dodi) != 0, qPrintable(QString::number(dodi)));
        QCOMPARE(lm::zidOfBook(67), lm::zidOfBook(64));
        QCOMPARE(lm::zidOfBook(103), 0u);
    }

    void eightThreadsGetTheSameAnswers()
    {
        // A new map, so its first questions come from eight threads at once. The expected answers
        // come from m_map, asked on this thread alone.
        CLMBookMap map;
        QVERIFY(map.Open(lm::programDataFile("bookmap.db3")));
        const auto ask = [](const CLMBookMap& from) {
            std::vector<BCV> answers;
            for (const char* translation : {"WEB", "KJV", "RV1909"}) {
                // A name that isn't found adds an entry with book 0, so misses are compared as
                // well.
                answers.push_back(BCV(from.FindBookNumber("Acts", translation), 0, 0));
                const auto verses = from.GetVerses(translation, {verse("28 11"), verse("44 19")});
                answers.insert(answers.end(), verses.begin(), verses.end());
            }
            return answers;
        };
        const std::vector<BCV> expected = ask(m_map);
        // Two empty lists would be equal too, so the answers have to be plenty.
        QVERIFY(expected.size() > 10000);
        std::atomic<int> same = 0;
        std::vector<std::thread> threads;
        // The comparison binds more tightly than +=, so each thread adds 1 if its answers match.
        // The sum is checked only after the threads have ended.
        for (int i = 0; i < 8; ++i)
            threads.emplace_back([&] { same += ask(map) == expected; });
        // No check may stand between starting and joining: its early return would destroy joinable
        // threads, which terminates the program.
        for (std::thread& thread : threads)
            thread.join();
        QCOMPARE(same.load(), 8);
    }

private:
    CLMBookMap m_map;
};

// Runs without a GUI, so no display is needed. The moc file is included because the Q_OBJECT class
// is defined in this source file and not in a header.
QTEST_GUILESS_MAIN(VersificationTest)
#include "VersificationTest.moc"
