/*
 * Exercises the reading plan database against a real database file and the program's own book map.
 * The map is opened once and shared, while each test function and data row starts with a new
 * temporary folder and a newly opened plan database. The tests mostly call CreateSchedule, change
 * something through the API or by direct SQL, then call it again and compare the items. What has
 * to hold throughout is that schedules cover their segments exactly and that read marks survive
 * reopening, splitting, joining and damage.
 */
#include "userdata/PlanDatabase.h"

#include "base/ProgramData.h"
#include "locations/Versification.h"

#include <QTemporaryDir>
#include <QTest>

#include <set>

using namespace LMDRP;

namespace
{

// Keys handed to CreateSchedule and GetPlan, so they have to match the plans present in a newly
// opened database.
constexpr std::uint32_t wholeBible = 1, sideBySide = 2, newTestament = 3, fourReadings = 4, psalms = 5;

} // namespace

class PlanDatabaseTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { QVERIFY(m_map.Open(lm::programDataFile(QStringLiteral("bookmap.db3")))); }
    // Qt Test runs this before every test function and again for every data row, so no read mark
    // or changed plan carries over.
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        reopen();
    }

    void plansAreListedByTheirDuration()
    {
        QStringList texts;
        for (const _sDuration& duration : m_plans->GetDurations()) {
            texts += QString::fromStdString(duration.DESCRIPTION);
            const std::vector<_sPlan> plans = m_plans->GetPlansByDuration(duration);
            QVERIFY(!plans.empty());
            for (const _sPlan& plan : plans)
                QVERIFY2(!m_plans->GetSegments(plan.PKID).empty(), plan.NAME.c_str());
        }
        // The order counts as well as the texts: the list runs from the longest duration down to
        // the shortest.
        QCOMPARE(texts, QStringList({"2 Years Reading Plans", "1 Year Reading Plans", "9 Months Reading Plans",
                                     "6 Months Reading Plans", "3 Months Reading Plans", "2 Months Reading Plans",
                                     "1 Month Reading Plans"}));
    }

    void aPlanReadsEachVerseOnceAndEveryDay_data()
    {
        QTest::addColumn<std::uint32_t>("plan");
        QTest::addColumn<bool>("isMorningEvening");
        QTest::addColumn<int>("days");
        // The limit applies to one schedule item, not to a whole day, so the morning and evening
        // row has a lower one than the same plan undivided.
        QTest::addColumn<int>("longest"); // in verses: twice the share of a day
        QTest::newRow("Bible") << wholeBible << false << 365 << 170;
        QTest::newRow("Bible, morning and evening") << wholeBible << true << 365 << 90;
        QTest::newRow("both Testaments") << sideBySide << false << 365 << 126;
        QTest::newRow("four parts") << fourReadings << false << 365 << 90;
        QTest::newRow("Psalms") << psalms << false << 30 << 176;
        QTest::newRow("New Testament") << newTestament << false << 90 << 176;
    }

    void aPlanReadsEachVerseOnceAndEveryDay()
    {
        QFETCH(std::uint32_t, plan);
        QFETCH(bool, isMorningEvening);
        QFETCH(int, days);
        QFETCH(int, longest);
        const auto schedule = m_plans->CreateSchedule(plan, isMorningEvening);
        QVERIFY(schedule);
        QCOMPARE(schedule->plan.STARTDATE, QDate::currentDate());

        // A set, because several items can share a date, such as the two halves of a day or
        // readings from different segments.
        std::set<QDate> dates;
        // Segment numbers start at 1 but the vector at 0, hence the segment - 1 below.
        for (int segment = 1; segment <= int(schedule->segments.size()); ++segment) {
            std::vector<BCV> read;
            for (const _sScheduleItem& item : schedule->items) {
                if (item.SEGMENT != segment)
                    continue;
                const std::vector<BCV> verses = m_map.GetVerses("KJV", item.RANGE);
                QVERIFY2(!verses.empty() && int(verses.size()) <= longest, qPrintable(QString::number(verses.size())));
                read.insert(read.end(), verses.begin(), verses.end());
                dates.insert(item.STARTDATE);
            }
            // Joining the items in schedule order must give exactly the verses of the segment, so
            // a gap, a repeated verse or a swapped reading fails here.
            QVERIFY(read == m_map.GetVerses("KJV", schedule->segments[segment - 1].RANGE));
        }
        QCOMPARE(int(dates.size()), days);
        // The first day counts as day one, so a 30 day plan ends 29 days after today.
        QCOMPARE(*dates.rbegin(), QDate::currentDate().addDays(days - 1));
    }

    void whatWasReadStaysRead()
    {
        auto schedule = m_plans->CreateSchedule(newTestament, false);
        const _sScheduleItem second = schedule->items.at(1);
        QVERIFY(m_plans->SetItemsRead({second.PKID}, true));
        schedule->plan.STARTDATE = QDate(2027, 1, 1);
        schedule->plan.NAME = "Mine";
        QVERIFY(m_plans->UpdatePlan(schedule->plan));
        // A new database object on the same file shows that the mark, name and start date were
        // stored and not just held in memory.
        reopen();

        schedule = m_plans->CreateSchedule(newTestament, false);
        QCOMPARE(schedule->plan.NAME, "Mine");
        QCOMPARE(schedule->items.at(1).PKID, second.PKID);
        // Item 1 is the second day, so a start on 1 January puts it on 2 January.
        QCOMPARE(schedule->items.at(1).STARTDATE, QDate(2027, 1, 2));
        QVERIFY(!schedule->items.at(0).READ && schedule->items.at(1).READ);

        // Splitting turns day item n into items 2n and 2n + 1. The read item 1 becomes items 2 and
        // 3, the two values for which i / 2 is 1.
        schedule = m_plans->CreateSchedule(newTestament, true);
        for (int i = 0; i < 6; ++i) {
            QCOMPARE(schedule->items.at(i).PARTOFTHEDAY, i % 2 + 1);
            QCOMPARE(schedule->items.at(i).READ, i / 2 == 1);
        }
        // Unticking one half is enough to make the joined day unread, although its other half
        // stays read.
        QVERIFY(m_plans->SetItemsRead({schedule->items.at(2).PKID}, false));
        schedule = m_plans->CreateSchedule(newTestament, false);
        QVERIFY(schedule->items.at(1).RANGE == second.RANGE);
        QVERIFY(!schedule->items.at(1).READ);

        // He joined the halves by mistake.
        schedule = m_plans->CreateSchedule(newTestament, true);
        // Each half keeps its own mark while the day is shown joined, so splitting again brings
        // back the unread morning and the read evening.
        QVERIFY(!schedule->items.at(2).READ && schedule->items.at(3).READ);
        QVERIFY(m_plans->SetItemsRead({schedule->items.at(0).PKID}, true));
        QVERIFY(!m_plans->CreateSchedule(newTestament, false)->items.at(0).READ);
        schedule = m_plans->CreateSchedule(newTestament, true);
        QVERIFY(schedule->items.at(0).READ && !schedule->items.at(1).READ);
    }

    void noDayIsTickedThatWasNotReadWhereTheFirstDayIsLost()
    {
        const auto whole = m_plans->CreateSchedule(psalms, false);
        QVERIFY(m_plans->SetItemsRead({whole->items.at(8).PKID}, true));
        // The second connection is a temporary that closes at the end of this statement, before
        // the schedule is built again.
        sqlite3x::sqlite3_connection(m_plans->GetPath()).execute("update PLAN set STARTDATE = null");
        const auto schedule = m_plans->CreateSchedule(psalms, false);
        QVERIFY(schedule->plan.STARTDATE.isValid());
        // Exactly one mark, still on item 8, shows that a replaced start date neither moves marks
        // nor adds any.
        QCOMPARE(std::ranges::count(schedule->items, true, &_sScheduleItem::READ), 1);
        QVERIFY(schedule->items.at(8).READ);
    }

    void lostAndDamagedReadingsAreLaidOutAgain()
    {
        const auto whole = m_plans->CreateSchedule(sideBySide, false);
        QVERIFY(m_plans->SetItemsRead({whole->items.at(8).PKID}, true));
        {
            sqlite3x::sqlite3_connection file(m_plans->GetPath());
            // SQLite enforces foreign keys per connection; with that off here, they cannot refuse
            // the SEGMENTID values written below.
            file.execute("pragma foreign_keys = off");
            file.execute("update SCHEDULE_ITEM set SEGMENTID = -1 where PKID = 1");
            file.execute("update SCHEDULE_ITEM set SEGMENTID = 2000000000 where PKID = 2");
            // Both ends are included, so 141 days lose their items.
            file.execute("delete from SCHEDULE_ITEM where DAY between 100 and 240");
        }
        const auto schedule = m_plans->CreateSchedule(sideBySide, false);
        QCOMPARE(schedule->items.size(), whole->items.size());
        for (std::size_t i = 0; i < whole->items.size(); ++i) {
            QCOMPARE(schedule->items[i].SEGMENT, whole->items[i].SEGMENT);
            QVERIFY(schedule->items[i].RANGE == whole->items[i].RANGE);
            // Restored items come back unread, and the mark set before the damage stays where it
            // was.
            QCOMPARE(schedule->items[i].READ, i == 8);
        }
    }

    void plansOfTheProgramAreReadInTheDefaultBible()
    {
        QVERIFY(m_plans->SetSystemPlansSourceBook(lm::BookId(77)));
        QCOMPARE(m_plans->GetPlan(newTestament)->SOURCEBOOK, lm::BookId(77));
        // A key without a plan gives an empty result from both calls.
        QVERIFY(!m_plans->GetPlan(99));
        QVERIFY(!m_plans->CreateSchedule(99, false));
    }

private:
    void reopen()
    {
        // The assignment destroys the previous database object before Open is called on the file.
        m_plans = std::make_unique<CLMPlanDatabase>(m_map);
        QVERIFY(m_plans->Open(m_folder->filePath(QStringLiteral("userdata.db3"))));
    }

    // Members are destroyed in reverse order, so m_plans goes before the folder that holds its
    // file and before the map it was constructed with.
    CLMBookMap m_map;
    std::unique_ptr<QTemporaryDir> m_folder;
    std::unique_ptr<CLMPlanDatabase> m_plans;
};

QTEST_GUILESS_MAIN(PlanDatabaseTest)
#include "PlanDatabaseTest.moc"
