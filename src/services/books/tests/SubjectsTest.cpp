#include "books/Subjects.h"

#include "BookStandIn.h"

#include <QTest>

/// Its keys are days of the year; those above have none, as what is written in a diary.
class Days : public BookStandIn, public CLMBookStructure
{
public:
    explicit Days(_EBookCategory category, SyncType type = SyncType::Date)
        : BookStandIn({.syncType = type, .category = category})
    {
    }
    std::shared_ptr<CLMBookStructure> GetStructure() const override
    {
        return std::make_shared<Days>(GetInformation()->GetCategory());
    }
    std::shared_ptr<CLMBookReference> GetReference(std::int32_t key) const override
    {
        // Key 1 is January 1 and key 365 is December 31, in 2026 whatever year the caller has in
        // mind.
        return key > 365 ? std::make_shared<CLMBookReference>()
                         : std::make_shared<CLMBookReference>(QDate(2026, 1, 1).addDays(key - 1));
    }
};

/// Its chapters have 18 verses, which it counts anew in each. It has the first one of Revelation 13 in chapter 12.
class Chapters : public BookStandIn, public CLMBookStructure
{
public:
    CLMMemBufPtr GetRangeContent(const BCVRange&) const override
    {
        return std::make_shared<CLMMemBuf>("<a name=\"18\"></a>And I stood<a name=\"1\"></a>and saw");
    }
    std::shared_ptr<CLMBookStructure> GetStructure() const override { return std::make_shared<Chapters>(); }
    std::optional<std::int32_t> FindKey(const CLMBookReference& place, bool) const override
    {
        return (place.GetRange().start.c - 1) * 18 + place.GetRange().start.v;
    }
    KeyRange GetPageRange(std::int32_t key) const override
    {
        // Integer division makes blocks of 18: key 217, which is Revelation 13:1, has the page 217
        // to 234, and key 216 the page 199 to 216.
        return {(key - 1) / 18 * 18 + 1, (key - 1) / 18 * 18 + 18};
    }
    std::optional<std::int32_t> ParseAnchor(const std::string& anchor, std::int32_t keyOfPage) const override
    {
        return (keyOfPage - 1) / 18 * 18 + std::stoi(anchor);
    }
};

class SubjectsTest : public QObject
{
    Q_OBJECT

private slots:
    void onAnotherDayABookIsAtTodaysPage_data()
    {
        QTest::addColumn<_EBookCategory>("category");
        QTest::addColumn<QDate>("left");
        QTest::addColumn<QDate>("shown"); ///< invalid: no day
        QTest::addColumn<bool>("isForToday");
        const QDate newYear(2027, 1, 1), may(2026, 5, 9);
        QTest::newRow("devotional of the day") << ebcDevotionals << may << may << true;
        QTest::newRow("the day before was looked up") << ebcDevotionals << may << may.addDays(-1) << true;
        QTest::newRow("in the old year") << ebcDevotionals << newYear << QDate(2026, 12, 30) << true;
        // Key 1 comes back as January 1, 2026, though the book was left on December 28, 2026, so
        // the distance has to be taken across the turn of the year.
        QTest::newRow("in the new year") << ebcDevotionals << QDate(2026, 12, 28) << newYear << true;
        QTest::newRow("read from January 1") << ebcDevotionals << may << QDate(2026, 1, 3) << false;
        QTest::newRow("preface") << ebcDevotionals << may << QDate() << false;
        QTest::newRow("diary") << ebcUserBooks << may << QDate(2026, 1, 3) << true;
        QTest::newRow("entry of a diary") << ebcUserBooks << may << QDate() << true;
    }
    void onAnotherDayABookIsAtTodaysPage()
    {
        QFETCH(const _EBookCategory, category);
        QFETCH(const QDate, left);
        QFETCH(const QDate, shown);
        QFETCH(const bool, isForToday);
        // 400 lies above 365, so Days answers with a reference that has no date.
        const int key = shown.isValid() ? shown.dayOfYear() : 400;
        QCOMPARE(lm::isLeftForToday(Days(category), key, left), isForToday);
        QVERIFY(!lm::isLeftForToday(Days(category, SyncType::Verse), key, left));
    }

    void aPassageThatBeginsInTheChapterBeforeKnowsItsVerses()
    {
        const std::string text = lm::passageOf(Chapters(), {{66, 13, 1}, {66, 13, 1}});
        // Anchor 18 must count in chapter 12, 198 + 18 = 216, and anchor 1 in chapter 13, 216 + 1
        // = 217. If the first is missing, npos is the greatest size and fails the comparison.
        const std::size_t first = text.find("0/216/"), second = text.find("0/217/");
        QVERIFY2(first < second && second != text.npos, text.c_str());
    }
};

QTEST_APPLESS_MAIN(SubjectsTest)
#include "SubjectsTest.moc"
