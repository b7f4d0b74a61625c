/*
 * Checks how references to Bible verses are found, both in queries and in prose, and how ranges
 * walk, tell their type and are read from links. Ranges are turned into short strings such as "43
 * 3:16-43 3:18", book number first, so that the tables can hold what is expected as plain text.
 * Queries are read leniently and tell where they failed; prose must look more like a reference
 * before it counts.
 */
#include "richtext/ReferenceFinder.h"

#include <QtTest>

namespace
{

QString shown(const Range& range)
{
    const auto place = [](const cBibleReference& at) {
        return QStringLiteral("%1 %2:%3").arg(at.book).arg(at.chapter).arg(at.verse);
    };
    const QString start = place(range.start);
    return range.end == range.start ? start : start + u'-' + place(range.end);
}

QString shown(const std::vector<Range>& ranges)
{
    QStringList texts;
    std::ranges::transform(ranges, std::back_inserter(texts), [](const Range& range) { return shown(range); });
    return texts.join(QStringLiteral(", "));
}

} // namespace

class ReferenceFinderTest : public QObject
{
    Q_OBJECT

private slots:
    void readsQueries_data();
    void readsQueries();
    void findsReferencesInProse_data();
    void findsReferencesInProse();
    void passesOverHiddenTextAndLinks();
    void knowsItsPlaceAndTranslation();
    void walksThroughRanges();
    void rangesOfBooksAndChapters();
    void readsLinks();
};

void ReferenceFinderTest::readsQueries_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("ranges");
    QTest::addColumn<int>("error");
    // The error is the place of the first sign that couldn't be used, or -1 when all was read.
    const auto row = [](const char* text, const char* ranges, int error = -1) {
        QTest::newRow(text) << QString::fromUtf8(text) << QString::fromLatin1(ranges) << error;
    };
    row("", "");
    row("john 3:16", "43 3:16");
    row("John 3.16", "43 3:16");
    row("Gen 1:1-Rev 22:21", "1 1:1-66 22:21");
    row("John 3:16, 18; 4:1-5 WEB", "43 3:16, 43 3:18, 43 4:1-43 4:5");
    row("Jn 3:16-18", "43 3:16-43 3:18");
    row("John 3-5", "43 3:1-43 5:47");
    row("John 3", "43 3:1-43 3:36");
    // A book with one chapter takes the number as a verse.
    row("Jude 5", "65 1:5");
    row("Genesis, Exodus", "1 1:1-1 50:26, 2 1:1-2 40:38");
    row("Genesis and Exodus", "1 1:1-1 50:26, 2 1:1-2 40:38");
    row("Genesis through Exodus", "1 1:1-2 40:38");
    // What was read before the error is kept. A bare number can't follow a whole book, and 7 is
    // the place of the comma, not of the 5.
    row("Genesis, 5", "1 1:1-1 50:26", 7);
    // Blanks around the hyphen break the range, though "3:16-18" is one; 10 is the place of the
    // hyphen.
    row("John 3:16 - 18", "43 3:16", 10);
    row("John 3:16a", "43 3:16");
    // Chapter 3 has 36 verses, so the chapter alone stands and the reading stops at the colon,
    // place 6.
    row("John 3:99", "43 3:1-43 3:36", 6);
    row("john chapter 3", "43 3:1-43 3:36");
    row("john chapter 3 verse 16", "43 3:16");
    row("nonsense", "", 0);
    row("1 Jn 2:3; 2 sam 1", "62 2:3, 10 1:1-10 1:27");
    row("Wisdom 3:1", "72 3:1");
    row("Wis Sol 3:1", "72 3:1");
    row("S of S 3:1", "22 3:1");
    // The longer name has to win over "Pr", which alone is book 20. With its one chapter, 3 is
    // again a verse.
    row("Pr Man 3", "82 1:3");
    row("Pr 3:5", "20 3:5");
    row("Baruch 6:2", "74 6:2");
}

void ReferenceFinderTest::readsQueries()
{
    QFETCH(QString, text);
    const lm::ParsedReferences parsed = lm::ParseReferences(text);
    QTEST(shown(parsed.ranges), "ranges");
    // QTEST wants exactly the type of the column, hence the int.
    QTEST(int(parsed.error), "error");
}

void ReferenceFinderTest::findsReferencesInProse_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("ranges");
    const auto row = [](const char* text, const char* ranges) {
        QTest::newRow(text) << QString::fromUtf8(text) << QString::fromLatin1(ranges);
    };
    row("see john 3:16", "");
    row("see John 3:16.", "43 3:16");
    // Without a number a full name is no reference in prose, but an abbreviation with its full
    // stop, as in "Jer." below, is one.
    row("the Exodus and John the Baptist", "");
    row("a Jer of wine", "");
    row("as Jer. says", "24 1:1-24 52:34");
    row("Mark 5 says", "41 5:1-41 5:43");
    // A reference without a book takes the last one named, but a book named in brackets is
    // forgotten behind them: 3:18 and 3:20 are both in John, not in Romans.
    row("John 3:16 (compare 3:18; Rom 8:1) and 3:20", "43 3:16, 43 3:18, 45 8:1, 43 3:20");
    row("Denmark 5", "");
    row("John 3:16\n\nverse 17", "43 3:16, 43 3:17");
}

void ReferenceFinderTest::findsReferencesInProse()
{
    QFETCH(QString, text);
    QTEST(shown(lm::ParseEnglish(text)), "ranges");
}

void ReferenceFinderTest::passesOverHiddenTextAndLinks()
{
    const QString text = QStringLiteral("John#lemma# 3:16 and @Mark 1:1@");
    std::vector<lm::Letter> letters;
    lm::Letter letter = lm::Letter::Plain;
    for (const QChar c : text) {
        const lm::Letter marked = c == u'#' ? lm::Letter::Hidden : c == u'@' ? lm::Letter::Linked : letter;
        // A sign at either end belongs to the marked stretch: it takes the mark itself and then
        // switches the letters behind it on or off.
        if (c == u'#' || c == u'@')
            letter = letter == lm::Letter::Plain ? marked : lm::Letter::Plain;
        letters.push_back(marked);
    }
    const auto ranges = lm::ParseEnglish(text, letters);
    QCOMPARE(shown(ranges), "43 3:16");
    QCOMPARE(text.sliced(ranges[0].textStart, ranges[0].textEnd - ranges[0].textStart), "John#lemma# 3:16");
}

void ReferenceFinderTest::knowsItsPlaceAndTranslation()
{
    const lm::BibleData& data = lm::BibleData::ofProgram();
    // One translation at the end holds for both references. Tobit without one still gets WEB
    // below, but isn't said to have it named.
    const auto named = lm::ParseReferences(QStringLiteral("Gen 1:1; Tobit 2:3 (web)")).ranges;
    QCOMPARE(named.size(), std::size_t(2));
    QCOMPARE(named[1].translation, data.GetTranslationIDFromName(u"WEB"));
    QVERIFY(named[0].isTranslationNamed && named[1].isTranslationNamed);
    const auto found = lm::ParseReferences(QStringLiteral("Tobit 2:3")).ranges;
    QCOMPARE(found[0].translation, data.GetTranslationIDFromName(u"WEB"));
    QVERIFY(!found[0].isTranslationNamed);
}

void ReferenceFinderTest::walksThroughRanges()
{
    const Range range({43, 3, 35}, {43, 4, 2}, 1);
    QStringList verses;
    for (auto verse = std::optional(range.start); verse; verse = range.GetNextVerse(*verse))
        verses += QStringLiteral("%1:%2").arg(verse->chapter).arg(verse->verse);
    QCOMPARE(verses.join(u' '), "3:35 3:36 4:1 4:2");

    const Range books({39, 4, 5}, {41, 1, 1}, 1);
    QCOMPARE(books.GetNextVerse({39, 4, 6}), (cBibleReference{40, 1, 1}));
    QCOMPARE(books.GetNextChapter({39, 4, 5}), (cBibleReference{40, 1, 1}));
    QCOMPARE(books.GetNextBook({40, 1, 1}), (cBibleReference{41, 1, 1}));
    QCOMPARE(books.GetNextBook({41, 1, 1}), std::nullopt);
    QVERIFY(!books.IsBackward());
    QVERIFY(Range({43, 3, 5}, {43, 3, 4}).IsBackward());
    QVERIFY(Range({41, 1, 1}, {39, 4, 5}, 1).IsBackward());
}

void ReferenceFinderTest::rangesOfBooksAndChapters()
{
    const auto type = [](const char* text) {
        return lm::ParseReferences(QString::fromLatin1(text)).ranges.at(0).GetRangeType();
    };
    QCOMPARE(type("John 3:1-5"), Range::RangeType::Verse);
    QCOMPARE(type("John 3"), Range::RangeType::Chapter);
    QCOMPARE(type("John"), Range::RangeType::Book);
    Range chapter({43, 3, 1}, {43, 3, 36});
    chapter.SetRangeType(Range::RangeType::Verse);
    QCOMPARE(chapter.GetRangeType(), Range::RangeType::Verse);
    // The type can't be wider than the verses: 3:1-3:36 fills a chapter but not the book, so Book
    // comes back as Chapter.
    chapter.SetRangeType(Range::RangeType::Book);
    QCOMPARE(chapter.GetRangeType(), Range::RangeType::Chapter);
}

void ReferenceFinderTest::readsLinks()
{
    QCOMPARE(shown(Range::fromString(QStringLiteral("43 3:16")).value()), "43 3:16");
    QCOMPARE(shown(Range::fromString(QStringLiteral("43 3:16-43 3:18 2")).value()), "43 3:16-43 3:18");
    QVERIFY(!Range::fromString(QStringLiteral("43 3")));
}

QTEST_GUILESS_MAIN(ReferenceFinderTest)
#include "ReferenceFinderTest.moc"
