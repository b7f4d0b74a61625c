/*
 * Checks reading plans against a Bible in which each chapter has the same number of verses, so
 * that the expected days can be worked out by hand. open() builds and opens it; PlanCalc() then
 * divides the wished sections over the days, and PlanTree() gives the nodes to read on one day.
 * The tests share one reader, so those that read verses call open() first. The test of the end
 * dates asks for no sections and needs no book.
 */
#include "SmallBook.h"

#include "volcore/CoreDeco.h"

#include <QTemporaryDir>
#include <QTest>

class ReadingPlanTest : public QObject
{
    Q_OBJECT

private slots:
    void readsEveryVerseOnce_data();
    void readsEveryVerseOnce();
    void endsOnTime_data();
    void endsOnTime();
    void beginsWithAChapterNearby();

private:
    /// Two books in each testament.
    void open(int chapters, int verses);

    QTemporaryDir m_folder;
    CCoreDeco m_reader;
};

// Writes the levels as root, book, chapter and verse, which makes 4 * chapters * verses verses in
// all. Each call replaces both the file and the book that the shared reader has open.
void ReadingPlanTest::open(int chapters, int verses)
{
    SmallBook bible;
    bible.header[42] = 1;
    bible.node(0, {}, SmallBook::Children);
    for (const int book : {1, 2, 58, 59}) {
        bible.node(1, {book, 0, 0}, SmallBook::Children);
        for (int chapter = 1; chapter <= chapters; ++chapter) {
            bible.node(2, {book, chapter, 0}, SmallBook::Children);
            for (int verse = 1; verse <= verses; ++verse)
                bible.node(3, {book, chapter, verse}).words("text");
        }
    }
    QCOMPARE(m_reader.BookOpen(bible.save(m_folder.filePath("bible.zid"))), CCoreDeco::Result::Ok);
    QCOMPARE(m_reader.FileOpen(), CCoreDeco::Result::Ok);
}

void ReadingPlanTest::readsEveryVerseOnce_data()
{
    QTest::addColumn<int>("verses");
    QTest::addColumn<unsigned>("weekdays");
    QTest::addColumn<int>("readingDays");

    // Four books of four chapters make 16 chapters, so this row has 80 verses for 31 days and the
    // next one 1120.
    QTest::newRow("few verses a day") << 5 << 0u << 31;
    QTest::newRow("many verses a day") << 70 << 0u << 31;
    // Bit 0 stands for Sunday and bit 1 for Monday, and 0 sets no limit. January 2023 has five of
    // each, which makes 10 reading days.
    QTest::newRow("Sundays and Mondays") << 33 << 3u << 10;
    // The whole Bible has 32 verses here, just enough for 31 days. The New Testament has 16, so
    // its readings end after 16 days.
    QTest::newRow("more days than verses") << 2 << 0u << 31;
}

void ReadingPlanTest::readsEveryVerseOnce()
{
    QFETCH(int, verses);
    QFETCH(unsigned, weekdays);
    QFETCH(int, readingDays);

    open(4, verses);
    const QDate start(2023, 1, 1); // a Sunday
    // The sections overlap on purpose: each is divided over the days on its own, so the New
    // Testament is read in both.
    const RPlanData plan = m_reader.PlanCalc({.sections = {RPlanSection::wholeBible(), RPlanSection::newTestament()},
                                              .duration = RPlanWish::Month,
                                              .start = start,
                                              .weekdays = weekdays});
    QCOMPARE(plan.dayCount(), 31u);
    for (std::size_t section = 0; section < 2; ++section) {
        int days = 0;
        QList<int> read;
        for (std::size_t day = 0; day < plan.dayCount(); ++day) {
            // There is no reading on days off, nor when a section has fewer verses than there are
            // days.
            const std::optional<RPlanTree> reading = m_reader.PlanTree(plan, day, section);
            if (!reading)
                continue;
            ++days;
            if (weekdays != 0)
                QVERIFY(start.addDays(day).dayOfWeek() == Qt::Sunday || start.addDays(day).dayOfWeek() == Qt::Monday);
            // Both ends belong to the reading. Book and chapter nodes within it are passed over,
            // which leaves the verses.
            for (int node = reading->first; node <= reading->last; ++node) {
                if (!m_reader.TreeNode(node))
                    read += node;
            }
        }
        QList<int> expected;
        for (int node = 0; node < m_reader.TreeSize(); ++node) {
            if (m_reader.TreeSync(node).verse != 0 && (section == 0 || m_reader.TreeSync(node).book >= 58))
                expected += node;
        }
        // Comparing the whole list in order finds gaps, repeats and verses out of order.
        QCOMPARE(read, expected);
        QCOMPARE(days, std::min<int>(readingDays, expected.size()));
    }
    // Days count from 0 to 30 and sections from 0 to 1, so both calls ask for one too many.
    QCOMPARE(m_reader.PlanTree(plan, 31, 0), std::nullopt);
    QCOMPARE(m_reader.PlanTree(plan, 0, 2), std::nullopt);
}

void ReadingPlanTest::endsOnTime_data()
{
    QTest::addColumn<RPlanWish::Duration>("duration");
    QTest::addColumn<QDate>("start");
    QTest::addColumn<QDate>("lastDay");

    QTest::newRow("week") << RPlanWish::Week << QDate(2023, 12, 28) << QDate(2024, 1, 3);
    // The plan ends on the day before the same date a month later. February 31 counts on into
    // March as March 3, so the last day is March 2.
    QTest::newRow("a month from the 31st") << RPlanWish::Month << QDate(2023, 1, 31) << QDate(2023, 3, 2);
    // Nine months lead to March 1, and the day before that is the 29th, as 2024 is a leap year.
    QTest::newRow("nine months") << RPlanWish::NineMonths << QDate(2023, 6, 1) << QDate(2024, 2, 29);
    QTest::newRow("eighteen months") << RPlanWish::EighteenMonths << QDate(2023, 7, 15) << QDate(2025, 1, 14);
}

void ReadingPlanTest::endsOnTime()
{
    QFETCH(RPlanWish::Duration, duration);
    QFETCH(QDate, start);
    QFETCH(QDate, lastDay);
    const RPlanData plan = m_reader.PlanCalc({.sections = {}, .duration = duration, .start = start});
    QCOMPARE(plan.lastDay, lastDay);
    // The last day is itself part of the plan, hence the 1.
    QCOMPARE(start.addDays(plan.dayCount() - 1), lastDay);
}

void ReadingPlanTest::beginsWithAChapterNearby()
{
    // 300 verses of 25 a chapter in 7 days: without that, days begin with verses 1, 19, 12, 5, 22, 15 and 8.
    open(3, 25);
    const RPlanData plan = m_reader.PlanCalc(
        {.sections = {RPlanSection::wholeBible()}, .duration = RPlanWish::Week, .start = QDate(2023, 1, 1)});
    QList<int> verses;
    for (std::size_t day = 0; day < plan.dayCount(); ++day)
        verses += m_reader.TreeSync(plan.startNodes[day][0]).verse;
    // A day has 300 / 7, about 42.9 verses. Day 2 would begin after 43 of them, one chapter and 18
    // verses, and so with verse 19; it moves to the start of a chapter, as do days 4, 5 and 6.
    // Days 3 and 7 keep their verses 12 and 8.
    QCOMPARE(verses, QList<int>({1, 1, 12, 1, 1, 1, 8}));
}

QTEST_GUILESS_MAIN(ReadingPlanTest)
#include "ReadingPlanTest.moc"
