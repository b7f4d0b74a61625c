/*
 * Checks how a query is read back to the reader in words, and that Greek words and their Latin
 * spellings have the same sound. Each reading follows one path: set the fields of a request, give
 * it the query by AdjustDiacritics, call Prepare, and let readOut put it in words. Nothing is
 * searched, so an empty map of books is enough and no window is needed.
 */
#include "searchui/QueryReading.h"
#include "locations/Versification.h"
#include "searchui/Transliteration.h"

#include <QTest>

class QueryReadingTest : public QObject
{
    Q_OBJECT

private slots:
    void tellsWhatIsSearched_data();
    void tellsWhatIsSearched();
    void otherFormsAreToldWhereTheyAreFound();
    void phrasesStandInOneVerse();
    void greekWordsAreKnownByTheirSound();
};

void QueryReadingTest::tellsWhatIsSearched_data()
{
    QTest::addColumn<SearchKind>("kind");
    QTest::addColumn<QString>("query");
    QTest::addColumn<QString>("reading");

    const auto row = [](SearchKind kind, const char* query, const char* reading) {
        // The kind is part of the name, so one query may stand in several rows. The texts go
        // through UTF-8, as queries may be Greek.
        QTest::addRow("%d %s", int(kind), query) << kind << QString::fromUtf8(query) << QString::fromUtf8(reading);
    };
    // Words without an operator between them are alternatives, and the reading says so by OR.
    row(SearchKind::Text, "sabbath day's journey", "sabbath OR day's OR journey");
    // Quotation marks make no phrase here; the kind of the search alone does.
    row(SearchKind::Text, "\"faith and hope\"", "faith OR and OR hope");
    // The words that stand side by side are joined first and AND works on the group, hence the
    // brackets in the reading.
    row(SearchKind::Text, "faith hope AND love", "(faith OR hope) AND love");
    row(SearchKind::Text, "faith AND (hope love) NOT fear", "(faith AND (hope OR love)) NOT fear");
    // The operator lacks its second side, and a query with an error has an empty reading.
    row(SearchKind::Text, "faith AND", "");
    // Punctuation between the words is dropped, but the ? of the row after next stays, since it
    // stands for a letter.
    row(SearchKind::Phrase, "Hear, O Israel: The LORD", "\"Hear O Israel The LORD\" in a row");
    row(SearchKind::Phrase, "(living water OR bread of life) NOT faith",
        "(\"living water\" OR \"bread of life\") NOT faith");
    row(SearchKind::Phrase, "Whom shall I send?", "\"Whom shall I send?\" in a row; ? stands for one letter");
    row(SearchKind::Text, "lov* AND (hop? faith)",
        "lov* AND (hop? OR faith); * stands for any letters; ? stands for one letter");
    row(SearchKind::Titles, "faith hope", "titles with faith OR hope");
}

void QueryReadingTest::tellsWhatIsSearched()
{
    QFETCH(SearchKind, kind);
    QFETCH(QString, query);
    CLMSearchParams request;
    request.kind = kind;
    request.AdjustDiacritics(query);
    // What Prepare answers is not looked at, because one row is wrong on purpose and shows it by
    // its empty reading.
    request.Prepare(CLMBookMap(), "KJV");
    QTEST(lm::readOut(request), "reading");
}

void QueryReadingTest::otherFormsAreToldWhereTheyAreFound()
{
    const auto read = [](const QString& query) {
        CLMSearchParams request;
        // Both options are on for each query, so the difference below comes from the Greek letters
        // alone.
        request.wordForms = request.synonyms = true;
        request.AdjustDiacritics(query);
        request.Prepare(CLMBookMap(), "KJV");
        return lm::readOut(request);
    };
    QCOMPARE(read("love"), "love; in other forms too; words of the same meaning too");
    QVERIFY(read("λόγος").startsWith("λόγος; Greek words only as typed"));
    // "too" ends both remarks about other words, so its absence shows that neither is made for
    // Greek.
    QVERIFY(!read("λόγος").contains("too"));
}

void QueryReadingTest::phrasesStandInOneVerse()
{
    CLMSearchParams request;
    request.proximity = SearchProximity::Chapter;
    request.AdjustDiacritics("faith AND hope");
    request.Prepare(CLMBookMap(), "KJV");
    QCOMPARE(lm::readOut(request), "faith AND hope; anywhere in a chapter");
    // The same request goes on with its proximity still set to the chapter. The phrase must not
    // mention it, as its words stand in a row anyway.
    request.kind = SearchKind::Phrase;
    request.AdjustDiacritics("faith hope");
    request.Prepare(CLMBookMap(), "KJV");
    QCOMPARE(lm::readOut(request), "\"faith hope\" in a row");
}

void QueryReadingTest::greekWordsAreKnownByTheirSound()
{
    // The pairs cover capitals, accents, γγ written as ng, a breathing written as h, and long
    // vowels with and without a stroke. υ is y in "psyche" and u in "hupakoē", and both have to
    // match. The first pair names the type and the others take it over.
    for (const auto& [greek, latin] : {std::pair("θεός", "Theos"),
                                       {"ἄγγελος", "angelos"},
                                       {"ψυχή", "psyche"},
                                       {"ὑπακοή", "hupakoē"},
                                       {"πίστεως", "pisteōs"},
                                       {"ἁμαρτία", "hamartia"},
                                       {"ῥῆμα", "rhema"},
                                       {"ἀγάπη", "agape"}})
        QCOMPARE(lm::SoundOf(greek), lm::SoundOf(latin));
}

// Runs without a graphical application, since nothing here makes a widget.
QTEST_GUILESS_MAIN(QueryReadingTest)
#include "QueryReadingTest.moc"
