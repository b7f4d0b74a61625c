/*
 * Tests a tree of reading-plan days, the dialog that edits a plan and the library branch that
 * lists the plans. The services and the listener are made once, while init gives each test and
 * each data row fresh settings, a new database file and a new tree. Tests of the tree call fill,
 * which stores a start date and loads the plan, then pick a day with goTo or chooseItem and
 * compare texts, fonts or the passages that reached m_listener. A modal dialog blocks its caller,
 * so its answer is queued with a zero timer before the call that opens it.
 */
#include "libraryui/plans/DateBox.h"
#include "libraryui/plans/DrpPropertiesDialog.h"
#include "libraryui/plans/DrpTree.h"
#include "libraryui/plans/PlanBranch.h"

#include "core/Settings.h"
#include "kit/TaskDialog.h"
#include "library/Library.h"
#include "locations/DateLocation.h"
#include "locations/LocationKinds.h"
#include "locations/Versification.h"
#include "shell/tests/SharedServices.h"

#include <QApplication>
#include <QCheckBox>
#include <QLineEdit>
#include <QMenu>
#include <QScrollBar>
#include <QTemporaryDir>
#include <QTest>

using namespace lm;

namespace
{

// Ids of plans in the database, passed to GetPlan and CreateSchedule. The tests count on the first
// having two parts a day, and on the second running for 90 days.
constexpr std::uint32_t sideBySide = 2, newTestament = 3;

/// The window that shows readings.
class Listener : public CLMSyncable
{
public:
    // Other kinds of location leave `passages` as it was, so a test sees the last reading that was
    // announced.
    void OnSync(const CLMLocationPtr& location, bool) override
    {
        if (const auto* const reading = dynamic_cast<const CLMDrpRangeLocation*>(location.get()))
            passages = reading->GetPassages();
    }
    std::vector<BCVRange> passages;
};

} // namespace

class ReadingPlansTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        // The plan database is only constructed here; init opens it on a new file for each test.
        // The listener is registered once for the whole run, so it must live as long as this
        // object does.
        LM::CLMGlobalObjects& services = makeServices();
        services.m_plans = std::make_shared<LMDRP::CLMPlanDatabase>(*services.m_bookMap);
        services.m_syncObject->Register(&m_listener);
    }
    void cleanupTestCase() { LM::CLMGlobalObjects::Release(); }
    void init()
    {
        // Settings are global, and some tests switch on morning and evening readings or choose a
        // plan. Without this reset the next test would start with those values. The tree comes
        // last, when settings and plans are ready for it.
        CLMSettings::Reset(std::make_unique<CLMSettings>());
        m_folder = std::make_unique<QTemporaryDir>();
        QVERIFY(plans().Open(m_folder->filePath("userdata.db3")));
        m_tree = std::make_unique<CLMDrpTree>(LM::CLMGlobalObjects::Instance());
    }
    // The tree goes before the next init exchanges the settings and the database under it.
    void cleanup() { m_tree.reset(); }

    // The plan has 90 days, so a start 40 days ago makes today day 41, and one 89 days ago makes
    // it day 90. At 90 days ago the plan is over, and the 0 stands for no selected day. A plan
    // still to come opens at its first day.
    void opensAtToday_data()
    {
        QTest::addColumn<int>("start"); // in days from today
        QTest::addColumn<int>("day");
        QTest::newRow("begins today") << 0 << 1;
        QTest::newRow("under way") << -40 << 41;
        QTest::newRow("last day") << -89 << 90;
        QTest::newRow("still to come") << 10 << 1;
        QTest::newRow("over") << -90 << 0;
    }
    void opensAtToday()
    {
        QFETCH(int, start);
        QFETCH(int, day);
        fill(newTestament, QDate::currentDate().addDays(start));
        QCOMPARE(m_tree->currentItem() != nullptr, day > 0);
        // For day 0 there is no text to compare, as nothing is selected.
        QVERIFY(!day || m_tree->GetSelectedRangeText().startsWith(QString("Day %1: ").arg(day)));
    }

    void aLeapDayIsADayOfThePlan()
    {
        // January 15 is day 1, so January 31 is day 17 and February 29 is day 17 + 29 = 46. March
        // 1 must then be 47; a plan that left out the leap day would be one behind.
        fill(newTestament, QDate(2028, 1, 15));
        goTo(QDate(2028, 2, 29));
        QCOMPARE(m_tree->currentItem()->text(0), "29, Tuesday");
        QCOMPARE(m_tree->currentItem()->parent()->text(0), "February");
        QVERIFY2(m_tree->GetSelectedRangeText().startsWith("Day 46: Tuesday, 2028-Feb-29 ("),
                 qPrintable(m_tree->GetSelectedRangeText()));
        goTo(QDate(2028, 3, 1));
        QVERIFY(m_tree->GetSelectedRangeText().startsWith("Day 47: Wednesday"));
    }

    void aDayIsReadWhenAllOfItIs()
    {
        // Starting three days ago puts the first day in the past, so it counts as missed until it
        // is ticked.
        const QDate start = QDate::currentDate().addDays(-3);
        fill(sideBySide, start);
        goTo(start);
        QTreeWidgetItem* const day = m_tree->currentItem();
        QCOMPARE(day->childCount(), 2);
        QVERIFY(day->font(0).bold()); // missed
        // A copy, because choosing a part below makes the listener overwrite its passages. The day
        // as a whole sends both parts: one starts in book 1, the other in book 40.
        const std::vector<BCVRange> whole = m_listener.passages;
        QVERIFY(whole.size() == 2 && whole[0].start.b == 1 && whole[1].start.b == 40);
        QVERIFY2(m_tree->GetSelectedRangeText().contains("; Matthew 1"), qPrintable(m_tree->GetSelectedRangeText()));
        m_tree->chooseItem(day->child(0));
        QVERIFY(m_listener.passages == std::vector{whole[0]});
        m_tree->ToggleRead();
        // One of two parts is ticked, so the day is still missed and stays bold.
        QVERIFY(day->font(0).bold());
        m_tree->chooseItem(day->child(1));
        QVERIFY(m_listener.passages == std::vector{whole[1]});
        m_tree->ToggleRead();
        QVERIFY(!day->font(0).bold());
        QVERIFY(m_tree->topLevelItem(0)->font(0).bold()); // other days are still to be read

        // Reads the ticks back from the database rather than from the tree. Items up to the second
        // day are taken: two days with two parts each give four flags, in the order of the
        // schedule.
        const auto isRead = [start] {
            std::vector<bool> read;
            const auto schedule = plans().CreateSchedule(sideBySide, false);
            for (const LMDRP::_sScheduleItem& item : schedule->items)
                if (item.STARTDATE <= start.addDays(1))
                    read.push_back(item.READ);
            return read;
        };
        // Both parts of the first day were ticked one by one; the second day is untouched.
        // Toggling the whole day, which is now read, takes both ticks away again.
        QCOMPARE(isRead(), std::vector<bool>({true, true, false, false}));
        m_tree->chooseItem(day);
        m_tree->ToggleRead();
        QCOMPARE(isRead(), std::vector<bool>({false, false, false, false}));
    }

    void theWholeDayIsShownWhereItHasTwoParts()
    {
        // Set before fill, so that the tree is built with two parts under each day.
        CLMSettings::Instance()->m_drpsettings.m_isMorningEvening = true;
        fill(newTestament, QDate::currentDate());
        const QTreeWidgetItem* const day = m_tree->currentItem();
        QCOMPARE(day->child(0)->text(0), "Morning reading");
        QCOMPARE(day->child(1)->text(0), "Evening reading");
        QCOMPARE(m_listener.passages.size(), std::size_t(1));
        const BCVRange whole = m_listener.passages[0];
        m_tree->chooseItem(day->child(0));
        // Morning and evening split one passage: the morning keeps its start and ends earlier, the
        // evening starts later and keeps its end.
        QVERIFY(m_listener.passages[0].start == whole.start && m_listener.passages[0].end != whole.end);
        m_tree->chooseItem(day->child(1));
        QVERIFY(m_listener.passages[0].start != whole.start && m_listener.passages[0].end == whole.end);
        fill(newTestament, QDate::currentDate()); // as when the Bible is another one
        // Filling the tree again keeps the chosen part, and the evening passage is what the
        // listener has, not the whole day.
        QCOMPARE(m_tree->currentItem()->text(0), "Evening reading");
        QVERIFY(m_listener.passages[0].start != whole.start);
    }

    void theNextDayComesWhereTodaysWasShown()
    {
        const QDate today = QDate::currentDate(), tomorrow = today.addDays(1);
        fill(newTestament, today);
        QTreeWidgetItem* const first = m_tree->currentItem();
        QVERIFY(!first->font(0).bold());
        // Midnight passes while today's reading is selected: the old day turns bold as missed, and
        // the selection goes on to day 2.
        m_tree->moveOn(today, tomorrow);
        QVERIFY(first->font(0).bold());
        QVERIFY(m_tree->GetSelectedRangeText().startsWith("Day 2: "));
        // Day 2 is selected now, which isn't the day that is said to end, so the selection must
        // stay there.
        m_tree->moveOn(today, tomorrow.addDays(1)); // while the reader looks at another day
        QVERIFY(m_tree->GetSelectedRangeText().startsWith("Day 2: "));
    }

    // An answer of 0 means that no question is expected. The first time covers the days 0 to 89
    // after its start, so a start 7 days later still falls within it and keeps the ticks. A start
    // 90 days later is the first one beyond it, and there the user is asked whether to clear them.
    void whoReadsAPlanOnceMoreBeginsWithoutTicks_data()
    {
        QTest::addColumn<int>("start"); // of the second time, in days from the first
        QTest::addColumn<int>("answer");
        QTest::addColumn<bool>("isTicked");
        QTest::newRow("late by a week") << 7 << 0 << true;
        QTest::newRow("once more") << 90 << int(idYes) << false;
        QTest::newRow("with ticks") << 90 << int(idNo) << true;
    }
    void whoReadsAPlanOnceMoreBeginsWithoutTicks()
    {
        QFETCH(int, start);
        QFETCH(int, answer);
        const QDate first(2027, 1, 1);
        fill(newTestament, first);
        // Ticks the first day, whose item is the one at the front of the schedule looked at below.
        goTo(first);
        m_tree->ToggleRead();
        CLMDrpPropertiesDialog dialog(nullptr, LM::services(), *plans().GetPlan(newTestament));
        dialog.findChild<CLMDateBox*>()->setDate(first.addDays(start));
        // Queued before accept(), which doesn't return while the question is open. The timer fires
        // in the event loop of that question and closes it with the answer.
        if (answer)
            QTimer::singleShot(0,
                               [answer] { qobject_cast<QDialog*>(QApplication::activeModalWidget())->done(answer); });
        dialog.accept();
        QCOMPARE(plans().GetPlan(newTestament)->STARTDATE, first.addDays(start));
        QTEST(plans().CreateSchedule(newTestament, false)->items.front().READ, "isTicked");
    }

    void aDayOutsideThePlanIsRefused()
    {
        fill(newTestament, QDate::currentDate());
        const QTreeWidgetItem* const before = m_tree->currentItem();
        // The refusal comes as a modal message inside goTo; without this queued answer the test
        // would hang there.
        QTimer::singleShot(0, [] { qobject_cast<QDialog*>(QApplication::activeModalWidget())->accept(); });
        goTo(QDate(2001, 1, 1));
        // The same item, by its address: the refused date neither moved the selection nor rebuilt
        // the tree.
        QCOMPARE(m_tree->currentItem(), before);
    }

    // Accepting saves without a question. Rejecting after a change asks, and only Yes then keeps
    // the values.
    void propertiesAreKeptWhenTheUserWantsThem_data()
    {
        QTest::addColumn<int>("answer"); // to the question whether to save; 0 for none
        QTest::addColumn<bool>("isKept");
        QTest::newRow("OK") << 0 << true;
        QTest::newRow("cancelled, then saved") << int(idYes) << true;
        QTest::newRow("cancelled") << int(idNo) << false;
    }
    void propertiesAreKeptWhenTheUserWantsThem()
    {
        QFETCH(int, answer);
        QFETCH(bool, isKept);
        CLMDrpPropertiesDialog dialog(nullptr, LM::services(), *plans().GetPlan(newTestament));
        // Both a plan's own value and a general setting are changed, as the two are stored in
        // different places and must be kept or dropped together.
        dialog.findChild<CLMDateBox*>()->setDate(QDate(2028, 2, 29));
        dialog.findChild<QCheckBox*>()->setChecked(true);
        if (answer) {
            QTimer::singleShot(0,
                               [answer] { qobject_cast<QDialog*>(QApplication::activeModalWidget())->done(answer); });
            dialog.reject();
        } else {
            dialog.accept();
        }
        // Whoever only looks doesn't start the plan.
        QCOMPARE(plans().GetPlan(newTestament)->STARTDATE, isKept ? QDate(2028, 2, 29) : QDate());
        QCOMPARE(CLMSettings::Instance()->m_drpsettings.m_isMorningEvening.m_value, isKept);
    }

    // An invalid QDate marks input that must be refused: a day the month doesn't have, or a date
    // whose year is still to be typed. The German rows put the day first, so 5.3.2027 is March 5.
    void theFirstDayIsReadAsItIsTyped_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QDate>("day");
        QTest::addColumn<QLocale>("country");
        const QLocale english = QLocale::c(), german("de_DE");
        QTest::newRow("as shown") << "5 March 2027" << QDate(2027, 3, 5) << english;
        QTest::newRow("month first") << "march 15, 2027" << QDate(2027, 3, 15) << english;
        QTest::newRow("short month") << "25 Dec 2027" << QDate(2027, 12, 25) << english;
        QTest::newRow("digits") << "2027-03-05" << QDate(2027, 3, 5) << english;
        QTest::newRow("no such day") << "30 February 2027" << QDate() << english;
        QTest::newRow("begun") << "5 March" << QDate() << english;
        QTest::newRow("German") << "5. Mai 2027" << QDate(2027, 5, 5) << german;
        QTest::newRow("German digits") << "5.3.2027" << QDate(2027, 3, 5) << german;
    }
    void theFirstDayIsReadAsItIsTyped()
    {
        QFETCH(QString, typed);
        QFETCH(QDate, day);
        QFETCH(QLocale, country);
        // Restores the default locale even when a failed comparison leaves the function early;
        // otherwise the following rows would run in German.
        const auto back = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
        QLocale::setDefault(country);
        CLMDrpPropertiesDialog dialog(nullptr, LM::services(), *plans().GetPlan(newTestament));
        dialog.show();
        QLineEdit* const field = dialog.findChild<CLMDateBox*>()->lineEdit();
        // The typed text must replace the date in the field, not be added to it.
        field->selectAll();
        QTest::keyClicks(field, typed);
        dialog.accept();
        QCOMPARE(dialog.isVisible(), !day.isValid()); // What isn't understood can still be mended.
        // For refused input `day` is invalid, which equals the start date of a plan that hasn't
        // been started.
        QCOMPARE(plans().GetPlan(newTestament)->STARTDATE, day);
    }

    void thePlansOfTheLibraryAreSortedByTheirLength()
    {
        Tree tree;
        CLMPlanTreeBranch branch(LM::CLMGlobalObjects::Instance(), tree);
        const QTreeWidgetItem* const root = tree.topLevelItem(0);
        // One child for each length that occurs, the shortest first.
        QCOMPARE(root->childCount(), 7);
        QCOMPARE(root->child(0)->text(0), "1 Month Reading Plans");
        QCOMPARE(root->child(6)->text(0), "2 Years Reading Plans");

        QMenu ofDuration, ofPlan;
        // The branch answers that the item is its own although it has nothing to offer for a
        // duration, so the result and the emptiness of the menu are checked separately.
        QVERIFY(branch.FillMenu(ofDuration, root->child(0)) && ofDuration.isEmpty());
        const QTreeWidgetItem* const plan = root->child(0)->child(0);
        QVERIFY(branch.FillMenu(ofPlan, plan));
        ofPlan.actions().first()->trigger();
        // The first action makes the plan the current one. The item's data is the plan id, which
        // is what the settings must hold afterwards.
        QCOMPARE(CLMSettings::Instance()->m_drpsettings.m_planId.m_value, Tree::dataOf(plan).toUInt());
    }

    void theLibraryStaysWhereItIsWhenAPlanChanges()
    {
        Tree tree;
        const CLMPlanTreeBranch branch(LM::CLMGlobalObjects::Instance(), tree);
        QTreeWidgetItem* const duration = tree.topLevelItem(0)->child(0);
        // Small enough that the plans don't fit, so there is something to scroll.
        tree.resize(200, 90);
        tree.show();
        tree.setCurrentItem(duration->child(0));
        tree.scrollToItem(duration->child(0), Tree::PositionAtTop);
        const int scrolled = tree.verticalScrollBar()->value();
        // With a position of 0 the last comparison would prove nothing, as a tree that jumped back
        // to its top would pass too.
        QVERIFY(scrolled > 0);
        // The plan is written back as it was read; what counts is that the branch hears of an
        // update.
        QVERIFY(plans().UpdatePlan(*plans().GetPlan(newTestament)));
        QCOMPARE(tree.verticalScrollBar()->value(), scrolled);
    }

private:
    static LMDRP::CLMPlanDatabase& plans() { return *LM::services().m_plans; }
    // Stores the start date first and then loads the same plan into the tree, so that database and
    // tree agree. The plan is a copy, changed here and written back by UpdatePlan.
    void fill(std::uint32_t id, QDate start)
    {
        LMDRP::_sPlan plan = *plans().GetPlan(id);
        plan.STARTDATE = start;
        QVERIFY(plans().UpdatePlan(plan));
        m_tree->FillPlan(plan);
    }
    // Hands the date to the tree directly, as if another window had moved there.
    void goTo(QDate date) { m_tree->OnSync(std::make_shared<CLMDateLocation>(date), true); }

    std::unique_ptr<QTemporaryDir> m_folder;
    std::unique_ptr<CLMDrpTree> m_tree;
    Listener m_listener;
};

QTEST_MAIN(ReadingPlansTest)
#include "ReadingPlansTest.moc"
