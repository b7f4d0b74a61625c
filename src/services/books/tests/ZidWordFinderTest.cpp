/*
 * Checks word, title and reference searches and the word list against one small Bible that the
 * test object opens for all its tests, and against a commentary that one test writes itself. A
 * search test gets a finder from the book, sets the range, and compares the sections it returns,
 * or their titles, with a fixed list. The word search is driven by a table: Qt Test runs the slot
 * ending in _data first, then calls the slot of the same name once for each row.
 */
#include "SmallBooks.h"

#include "books/BookStructure.h"
#include "books/WordFinder.h"
#include "books/WordList.h"
#include "locations/Versification.h"
#include "zidwriter/ZidWriter.h"

#include <QtTest>

class ZidWordFinderTest : public QObject
{
    Q_OBJECT

private slots:
    void wordsAreFoundWhereTheSearchLooks_data();
    void wordsAreFoundWhereTheSearchLooks();
    void accentsCountWhenTheRequestSaysSo();
    void chaptersAreFoundByTheirPlace();
    void passagesAreFoundWithWhatLinksToThem();
    void commentsAreFoundByAllTheirVerses();
    void theWordListHasTheWordsInOrder();

private:
    // Must stay above m_bible: members are initialised in the order of declaration, and the
    // initialiser of m_bible calls m_books.open().
    SmallBooks m_books;
    const std::shared_ptr<CLMZidBook> m_bible = m_books.open("bible.zid");
    const CLMBookMap m_map;
};

void ZidWordFinderTest::wordsAreFoundWhereTheSearchLooks_data()
{
    // The names and types here have to agree with the QFETCH lines of the test, and the order with
    // the one in which row() streams its values.
    QTest::addColumn<QString>("query");
    QTest::addColumn<std::vector<BCVRange>>("scope");
    QTest::addColumn<bool>("caseSensitive");
    QTest::addColumn<SectionList>("sections");
    QTest::addColumn<int>("words");

    const BCVRange exodusToRevelation{{2, 1, 1}, {66, 22, 21}};
    const BCVRange genesis2{{1, 2, 1}, {1, 2, 25}};
    const BCVRange matthew{{40, 1, 1}, {40, 28, 20}};
    const auto row = [](const char* name, const char* query, std::vector<BCVRange> scope, bool caseSensitive,
                        SectionList sections,
                        int words) { QTest::newRow(name) << query << scope << caseSensitive << sections << words; };
    // An empty scope sets no limit. In this table the number of words found equals the number of
    // sections.
    row("everywhere", "god", {}, false, {3, 4, 8}, 3);
    // Section 8 drops out against the row above and is back in the next one, where case is ignored
    // again.
    row("letter case matters", "God", {}, true, {3, 4}, 2);
    row("one chapter", "god", {genesis2}, false, {8}, 1);
    row("pattern", "*a1*", {}, false, {3, 7, 14, 15}, 4);
    // The ranges are given with Matthew first, yet the sections have to come in rising order.
    // Section 3, which the unlimited pattern finds, lies outside both ranges.
    row("passages out of order", "*a1*", {matthew, genesis2}, false, {7, 14, 15}, 3);
    row("passages that the book has only parts of", "*a1*", {exodusToRevelation}, false, {14, 15}, 2);
    // A range without any text in the book has to give an empty result, not an error.
    row("passages that the book lacks", "*a1*", {{{41, 1, 1}, {66, 22, 21}}}, false, {}, 0);
    row("unknown word", "nowhere", {}, false, {}, 0);
}

void ZidWordFinderTest::wordsAreFoundWhereTheSearchLooks()
{
    QFETCH(QString, query);
    QFETCH(std::vector<BCVRange>, scope);
    QFETCH(bool, caseSensitive);
    QFETCH(SectionList, sections);
    QFETCH(int, words);
    const auto finder = m_bible->GetWordFinder();
    CLMSearchParams params;
    params.caseSensitive = caseSensitive;
    finder->SetParams(params);
    finder->SetSearchRange(scope);
    const WordHits hits = finder->FindWordPattern(query, CLMSearchTerm::Kind::Word);
    QCOMPARE(hits.sections, sections);
    QCOMPARE(static_cast<int>(hits.words.size()), words);
}

void ZidWordFinderTest::accentsCountWhenTheRequestSaysSo()
{
    const auto finder = m_bible->GetWordFinder();
    const auto sections = [&](const char* word, bool diacritics) {
        // Fresh params for each call, so that the two searches differ in nothing but the
        // diacritics.
        CLMSearchParams params;
        params.diacritics = diacritics;
        finder->SetParams(params);
        finder->SetSearchRange({});
        return finder->FindWord(QString::fromUtf8(word), CLMSearchTerm::Kind::Word).sections;
    };
    // The query has an i with an acute accent. Ignoring accents it matches a word in section 11;
    // when they count, nothing matches.
    QCOMPARE(sections("tob\u00EDt1", false), SectionList{11});
    QCOMPARE(sections("tob\u00EDt1", true), SectionList());
}

void ZidWordFinderTest::chaptersAreFoundByTheirPlace()
{
    const auto finder = m_bible->GetWordFinder();
    finder->SetSearchRange({});
    // Joins the titles into one string, so a comparison covers both which sections are found and
    // their order.
    const auto titles = [&](const char* word) {
        QStringList titles;
        for (const std::int32_t section : finder->FindInTitles(word))
            titles += m_bible->GetStructure()->GetTitle(section);
        return titles.join(", ");
    };
    QCOMPARE(titles("genesis"), "Genesis, Genesis 1, Genesis 2");
    QCOMPARE(titles("2"), "Genesis 2");
    // The finder keeps its range from one search to the next, so this call narrows the one below:
    // the book's own title and that of chapter 1 no longer count.
    finder->SetSearchRange({{{1, 2, 1}, {1, 2, 25}}});
    QCOMPARE(titles("genesis"), "Genesis 2");
}

void ZidWordFinderTest::passagesAreFoundWithWhatLinksToThem()
{
    const auto finder = m_bible->GetWordFinder();
    finder->SetSearchRange({});
    const auto sections = [&](BCV start, BCV end) {
        return finder->FindReferences({{start, end}}, m_map, {}).sections;
    };
    // Section 4 is the verse itself. Section 15 lies outside Genesis, as the word search from
    // Exodus to Revelation shows, and is here for its link.
    QCOMPARE(sections({1, 1, 2}, {1, 1, 2}), SectionList({4, 15}));
    // Section 2 answers to the whole chapter, but not to verse 1 alone, as the next line shows.
    QCOMPARE(sections({1, 1, 1}, {1, 1, 31}), SectionList({2, 3, 4, 5, 15}));
    QCOMPARE(sections({1, 1, 1}, {1, 1, 1}), SectionList({3}));
    QCOMPARE(sections({40, 1, 18}, {40, 1, 18}), SectionList({14}));
    QCOMPARE(sections({66, 1, 1}, {66, 1, 1}), SectionList());
}

void ZidWordFinderTest::commentsAreFoundByAllTheirVerses()
{
    // Sections are numbered from 0 in the order of beginNode(), so the comment titled "Genesis
    // 1:1-2" is section 3, the one expected below.
    lm::ZidWriter writer({.title = "On Genesis", .category = "Commentaries/Study Bibles", .syncType = "verse"});
    writer.beginNode({.level = 0, .title = "On Genesis", .startsPage = true});
    writer.beginNode({.level = 1, .sync = {1}, .startsPage = true});
    writer.beginNode({.level = 2, .sync = {1, 1}});
    writer.beginNode({.level = 3, .title = "Genesis 1:1-2", .sync = {1, 1, 1}});
    writer.text("On both verses; see");
    // The target names the first verse only; the end of the passage is in the link's text. So 2:5
    // has to be found, but neither 2:2 nor 2:6.
    writer.beginLink(lm::ZidWriter::Link::Verse, "[1,2,3]");
    writer.text("2:3-5");
    writer.endLink();
    // With 0 as its verse the link means the whole chapter, so Exodus 3:4 finds it.
    writer.beginLink(lm::ZidWriter::Link::Verse, "[2,3,0]");
    writer.text("Exodus 3");
    writer.endLink();
    // A hidden node adds a second verse to the comment above it: a search for 1:2 has to give
    // section 3, not the hidden one.
    writer.beginNode({.level = 4, .sync = {1, 1, 2}, .hidden = true});
    // Declared before the book, so that the folder is removed only after the book has been
    // destroyed.
    const QTemporaryDir folder;
    writer.write(folder.filePath("comments.zid"));
    CLMZidBook comments(m_books.run);
    comments.Open(CLMLibraryLocation(folder.filePath("comments.zid")));

    const auto finder = comments.GetWordFinder();
    finder->SetSearchRange({});
    const auto sections = [&](BCV verse) { return finder->FindReferences({{verse, verse}}, m_map, {}).sections; };
    QCOMPARE(sections({1, 1, 1}), SectionList({3}));
    QCOMPARE(sections({1, 1, 2}), SectionList({3}));
    QCOMPARE(sections({1, 2, 2}), SectionList());
    QCOMPARE(sections({1, 2, 5}), SectionList({3}));
    QCOMPARE(sections({1, 2, 6}), SectionList());
    QCOMPARE(sections({2, 3, 4}), SectionList({3}));
    // A section that has others below it has a text, too.
    QCOMPARE(finder->FindWord("both", CLMSearchTerm::Kind::Word).sections, SectionList({3}));
}

void ZidWordFinderTest::theWordListHasTheWordsInOrder()
{
    const auto list = m_bible->GetWordList();
    QCOMPARE(list->GetLanguages(), std::vector<int>{1});
    QCOMPARE(wordListLanguages[1].name, "English");
    QStringList words;
    for (int i = 0; i < list->GetWordCount(1); ++i)
        words += list->GetWord(1, i);
    QVERIFY(words.contains("alpha2") && words.contains("God"));
    // QString compares by code units, so capitals come before small letters: "God" stands before
    // "alpha2".
    QVERIFY(std::is_sorted(words.begin(), words.end()));
    // One past the last index gives a null string, and a language that the book lacks has a count
    // of 0.
    QVERIFY(list->GetWord(1, words.size()).isNull());
    QCOMPARE(list->GetWordCount(2), 0);
    QCOMPARE(list->GetWordCount(99), 0);
}

QTEST_GUILESS_MAIN(ZidWordFinderTest)
#include "ZidWordFinderTest.moc"
