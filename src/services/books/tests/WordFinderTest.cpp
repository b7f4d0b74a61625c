/*
 * Checks how a search for a passage joins the sections that link to it with the hits on the name
 * of its book. A stub with fixed answers takes the place of a real commentary, so FindReferences
 * and KeepInRange of the base class work on known data.
 */
#include "books/WordFinder.h"

#include "base/ProgramData.h"
#include "locations/Versification.h"

#include <QtTest>

namespace
{

/// A commentary of five sections. Those with an even number link to the passage that is asked for.
class Commentary : public CLMSearchWordFinder
{
public:
    std::int32_t GetSectionCount() const override { return 5; }
    WordHits FindWord(const QString& word, CLMSearchTerm::Kind) override
    {
        if (word == "Ruth")
            return {{1, 2}, {{1, 10}, {2, 20}}};
        if (word == "John")
            return {{3, 4}, {{3, 30}, {4, 40}, {4, 41}}};
        return {};
    }
    WordHits FindWordPattern(const QString&, CLMSearchTerm::Kind) override { return {}; }
    SectionList FindInTitles(const QString&) override { return {}; }

protected:
    SectionList FindLinks(const std::vector<BCVRange>&) override { return {2, 4}; }
};

} // namespace

class WordFinderTest : public QObject
{
    Q_OBJECT

private slots:
    void linksAreFoundWhateverTheirTextSays()
    {
        CLMBookMap map;
        QVERIFY(map.Open(lm::programDataFile("bookmap.db3")));
        Commentary finder;
        const auto find = [&](BCV verse) { return finder.FindReferences({{verse, verse}}, map, "KJV"); };
        QCOMPARE(find({8, 1, 1}).sections, SectionList({2, 4}));
        // Ruth is also hit in section 1, but only hits in the linked sections 2 and 4 remain.
        QCOMPARE(find({8, 1, 1}).words, PositionTable({{2, 20}}));
        // "1 John" is two words.
        QCOMPARE(find({62, 4, 8}).words, PositionTable({{4, 40}, {4, 41}}));
        // No word is hit for Genesis, so there is nothing to mark.
        QCOMPARE(find({1, 1, 1}).words, PositionTable());
    }

    void aBookWithoutVersesIsSearchedWhole()
    {
        Commentary finder;
        finder.SetSearchRange({{{1, 1, 1}, {1, 1, 1}}});
        // The stub tells of no verses, so a range of one verse must not filter anything out.
        QCOMPARE(finder.KeepInRange({0, 1, 4}), SectionList({0, 1, 4}));
    }
};

QTEST_GUILESS_MAIN(WordFinderTest)
#include "WordFinderTest.moc"
