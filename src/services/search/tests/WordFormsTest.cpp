/*
 * Checks how a search gets from a word to its other forms and to its synonyms. StemWord and
 * MatchesWordForm are tested alone with a table of words, GetDictionaryForms with a list of pairs.
 * The search test then puts forms and synonyms together on the second small Bible, with a
 * thesaurus of two rows written for it. The last test reads the thesaurus in the program's data
 * instead.
 */
#include "SmallLibrary.h"

#include "base/ProgramData.h"
#include "search/BookSearcher.h"
#include "search/Thesaurus.h"
#include "search/WordForms.h"

#include <QtTest>

class WordFormsTest : public QObject
{
    Q_OBJECT

private slots:
    void formsShareTheStem_data();
    void formsShareTheStem();
    void dictionariesHaveWordsByTheirBaseForm();
    void aSearchFindsFormsAndSynonyms();
    void theThesaurusKnowsOldWords();
};

void WordFormsTest::formsShareTheStem_data()
{
    // The name of a row is the word to be stemmed. In "stem" a space parts the text that StemWord
    // keeps from what it dropped: "lov e" is text "lov" and dropped "e", and "lov" alone is no
    // form of it.
    QTest::addColumn<QString>("stem");
    QTest::addColumn<QStringList>("forms");
    QTest::addColumn<QStringList>("others");
    QTest::newRow("love") << "lov e" << QStringList{"love", "loved", "loves", "loveth", "unloved", "loving"}
                          << QStringList{"glove", "lov", "clover", "lo"};
    QTest::newRow("Loved") << "Lov e" << QStringList{"love", "LOVES"} << QStringList{"glove"};
    QTest::newRow("righteousness") << "righteous" << QStringList{"righteous", "unrighteous", "righteously"}
                                   << QStringList{"right"};
    QTest::newRow("sanctification") << "sanctif" << QStringList{"sanctify"} << QStringList{"sanctuary"};
    QTest::newRow("hopping") << "hop" << QStringList{"hop", "hops"} << QStringList{"shop"};
    QTest::newRow("hopefulness") << "hop e" << QStringList{"hope", "hopeful", "hopeless"} << QStringList{"shop"};
    QTest::newRow("conditional") << "condit" << QStringList{"condition"} << QStringList{"con"};
    QTest::newRow("ponies") << "pon i" << QStringList{"ponies"} << QStringList{"upon"};
    // The stem "king" takes "kings", yet not the word "king's" that it came from.
    QTest::newRow("king's") << "king" << QStringList{"kings", "kingly"} << QStringList{"king's", "taking"};
    QTest::newRow("of") << "of" << QStringList{"of"} << QStringList{"off", "oft"};
}

void WordFormsTest::formsShareTheStem()
{
    QFETCH(QString, stem);
    QFETCH(QStringList, forms);
    QFETCH(QStringList, others);
    const WordStem found = StemWord(QString::fromUtf8(QTest::currentDataTag()));
    QCOMPARE(found.dropped.isNull() ? found.text : found.text + u' ' + found.dropped, stem);
    for (const QString& word : forms)
        QVERIFY2(MatchesWordForm(found, word), qPrintable(word));
    for (const QString& word : others)
        QVERIFY2(!MatchesWordForm(found, word), qPrintable(word));
}

void WordFormsTest::dictionariesHaveWordsByTheirBaseForm()
{
    // The first pair sets the type, which lets the others be bare braces. The entry can also be
    // the longer word, as with "mourn" and "mourning".
    for (const auto& [word, entry] : {std::pair("loved", "love"),
                                      {"mourn", "mourning"},
                                      {"prophecies", "prophecy"},
                                      {"LORD's", "LORD"},
                                      {"sinned", "sin"}})
        QVERIFY2(GetDictionaryForms(word).contains(QString(entry), Qt::CaseInsensitive), word);
}

void WordFormsTest::aSearchFindsFormsAndSynonyms()
{
    SmallLibrary library;
    {
        // The block closes this connection before a searcher gets the file.
        sqlite3x::sqlite3_connection thesaurus(library.path("thesaurus.db3"));
        thesaurus.run_script("create table ENGLISH (WORD, WORDTYPE, SYNONYMS);"
                             "insert into ENGLISH values ('fail', 'verb', 'end|come to nothing'),"
                             "('loving', 'KJV', 'charity')");
    }
    const auto find = [&](const char* query, auto change) {
        CLMSearchParams request = library.request(query, {});
        change(request);
        // request() prepared the parameters before change() set its options, so they have to be
        // prepared again.
        request.Prepare(library.map, "KJV");
        CLMBookSearcher searcher(request, {library.map, "KJV", library.path("thesaurus.db3")});
        return searcher.SearchBook(*library.books.GetBook(library.otherBible)).sections;
    };
    const auto plain = [](CLMSearchParams&) {};
    const auto forms = [](CLMSearchParams& request) { request.wordForms = true; };
    const auto synonyms = [](CLMSearchParams& request) { request.synonyms = true; };
    QCOMPARE(find("loving fail", plain), SectionList());
    // "fails" in section 4 is a form of "fail", and "love" in section 5 one of "loving". With
    // synonyms alone, "charity" in section 4 stands for "loving".
    QCOMPARE(find("loving fail", forms), SectionList({4, 5}));
    QCOMPARE(find("loving fail", synonyms), SectionList({4}));
    // Each word fits in its own way: "charity" as a synonym, "never" as it is, "fails" as a form.
    QCOMPARE(find("loving never fail",
                  [](CLMSearchParams& request) {
                      request.kind = SearchKind::Phrase;
                      request.wordForms = request.synonyms = true;
                  }),
             SectionList({4}));
    const auto phrases = [](CLMSearchParams& request) { request.kind = SearchKind::Phrase; };
    QCOMPARE(find("never love OR never fails", phrases), SectionList({4})); // but not "love" alone
    // The capital has to fit as well, so the form "love" isn't found.
    QCOMPARE(find("Loving", [](CLMSearchParams& request) { request.wordForms = request.caseSensitive = true; }),
             SectionList());
}

void WordFormsTest::theThesaurusKnowsOldWords()
{
    CLMThesaurus thesaurus(lm::programDataFile("thesaurus.db3"));
    QVERIFY(thesaurus.GetSynonyms("Has").contains("hath"));
    QCOMPARE(thesaurus.GetSynonyms("thou"), QStringList({"you", "thee", "ye"}));
    QVERIFY(thesaurus.GetSynonyms("love").contains("beloved"));
    QVERIFY(thesaurus.GetSynonyms("word").contains("Logos"));
    // A file that isn't there gives no synonyms, and no failure.
    QCOMPARE(CLMThesaurus("missing.db3").GetSynonyms("love"), QStringList());
}

QTEST_GUILESS_MAIN(WordFormsTest)
#include "WordFormsTest.moc"
