/*
 * Checks how a search request is made ready: the range, kind and query are set first, then
 * Prepare() turns them into terms, references and a scope with the help of the verse map. The
 * requests share one map, opened before the first test. Further tests cover verse numbers that
 * differ between Bibles, the spelling of accents, and which fields make two requests equal.
 */
#include "words/SearchParams.h"

#include "base/ProgramData.h"
#include "locations/Versification.h"

#include <QTest>

class SearchParamsTest : public QObject
{
    Q_OBJECT

private slots:
    // If the map can't be opened, Qt Test runs none of the tests below, which need it.
    void initTestCase() { QVERIFY(m_map.Open(lm::programDataFile("bookmap.db3"))); }

    void requestsArePrepared_data()
    {
        QTest::addColumn<SearchKind>("kind");
        QTest::addColumn<QString>("query");
        QTest::addColumn<QString>("range");
        QTest::addColumn<int>("error");
        QTest::addColumn<int>("terms");
        QTest::addColumn<int>("references");
        QTest::addColumn<int>("scope");
        const auto row = [](const char* name, SearchKind kind, const char* query, const char* range, SearchError error,
                            int terms, int references, int scope) {
            QTest::newRow(name) << kind << query << range << int(error) << terms << references << scope;
        };
        using enum SearchKind;
        using enum SearchError;
        // Operators count as terms, so two words with OR between them make three.
        row("words", Text, "love OR peace", "", None, 3, 0, 0);
        // A range over the whole Bible gives an empty scope, the same as no range; a testament, in
        // the next row, is a real limit and gives one.
        row("whole Bible", Text, "love", "Genesis 1:1-Revelation 22:21", None, 1, 0, 0);
        row("a testament", Text, "love", "Matthew 1:1-Revelation 22:21", None, 1, 0, 1);
        row("references", References, "John 3:16; Rom 8", "Matthew; John", None, 0, 2, 2);
        row("book phrase with an operator", BookPhrase, "love AND peace", "", None, 3, 0, 0);
        row("phrase with an operator", Phrase, "love AND peace", "", None, 3, 0, 0);
        row("Greek tag", Greek, "λόγος N-GSM", "", None, 2, 0, 0);
        // The query is already parsed when the range fails, so its term is there beside the error.
        row("unknown book", Text, "love", "Nowhere 3", ReferenceRange, 1, 0, 0);
        // Both ranges stay in the scope although Genesis has no chapter 60. Callers must go by the
        // error, not by whether the scope is filled.
        row("no such chapter", Text, "love", "John 3; Gen 60", ReferenceRange, 1, 0, 2);
        row("no such verse", References, "John 3:99", "", ReferenceRange, 0, 1, 0);
        row("no reference", References, "love", "", ReferenceRange, 0, 0, 0);
        // A blank query is reported as empty, not as a wrong reference.
        row("nothing", References, " ", "", EmptyQuery, 0, 0, 0);
    }

    void requestsArePrepared()
    {
        QFETCH(SearchKind, kind);
        QFETCH(QString, query);
        QFETCH(QString, range);
        CLMSearchParams params(range);
        params.kind = kind;
        params.AdjustDiacritics(query);
        // A request may be prepared again. The second time must give the same counts, so Prepare()
        // has to replace its lists, not add to them.
        for (int time = 0; time < 2; ++time) {
            QTEST(int(params.Prepare(m_map, "KJV")), "error");
            QTEST(int(params.GetExpression().size()), "terms");
            QTEST(int(params.GetReferences().size()), "references");
            QTEST(int(params.GetScope().size()), "scope");
        }
    }

    void passagesAreThoseOfTheReadersBible()
    {
        CLMSearchParams params("Jonah 2:1");
        params.kind = SearchKind::References;
        params.AdjustDiacritics("Jonah 2:1");
        QCOMPARE(params.Prepare(m_map, "RV1909"), SearchError::None);
        // Jonah 2:1 in this Bible is the verse that the KJV counts as 1:17. Had the range been
        // read by the KJV's own count, it would come out as 32,2,1.
        QCOMPARE(m_map.InTranslation(params.GetScope().at(0).start, "KJV"), BCV(32, 1, 17, "KJV"));
        // Links in books don't say how they count.
        QCOMPARE(params.GetReferences().at(0).start.ToString(), "32,1,17");
    }

    void accentsStayAsOtherProgramsWriteThem()
    {
        CLMSearchParams params;
        // Three ways to write ό: one character with tonos, one with oxia, and omicron with a
        // separate accent. They must end as the same text, or equal queries would differ.
        for (const char* const query : {"λ\u03CCγος", "λ\u1F79γος", "λο\u0301γος"}) {
            params.AdjustDiacritics(QString::fromUtf8(query));
            QCOMPARE(params.GetSearchString(), QString::fromUtf8("λ\u03CCγος"));
        }
    }

    void aRepeatedSearchIsRecognised()
    {
        CLMSearchParams first;
        first.AdjustDiacritics("love");
        // The copy differs in id, origin and Bibles and still counts as the same search; synonyms
        // do make another one.
        CLMSearchParams second = first;
        second.id = 7;
        second.origin = SearchOrigin::Ribbon;
        second.bibles = {lm::BookId(3)};
        QVERIFY(first == second);
        second.synonyms = true;
        QVERIFY(!(first == second));
    }

private:
    CLMBookMap m_map;
};

QTEST_GUILESS_MAIN(SearchParamsTest)
#include "SearchParamsTest.moc"
