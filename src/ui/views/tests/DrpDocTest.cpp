/*
 * Drives the reading plan's window from outside, by activating plans, choosing days and running
 * commands, and checks what its schedule and page then show. A test usually takes both views from
 * the plan's document with FindDocView, and the page's address tells which reading is in sight.
 * Pages load in their own time, so a wanted change is awaited with QTRY macros, while an unwanted
 * one is given a fixed wait to show itself. Services and settings are shared by the tests, so
 * history is emptied before each.
 */
#include "ReadingDesk.h"

#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/NewDay.h"
#include "kit/ProblemLine.h"
#include "libraryui/plans/DrpTree.h"
#include "libraryui/plans/ReadingPlans.h"
#include "locations/BookLocation.h"
#include "locations/DateLocation.h"
#include "locations/LocationKinds.h"
#include "markup/PageFrames.h"
#include "shell/CommandIds.h"
#include "shell/HistoryManager.h"
#include "shell/OpenDocument.h"
#include "views/BookDoc.h"
#include "views/DrpDoc.h"

#include <QSignalSpy>
#include <QTest>
#include <QTreeWidgetItemIterator>

using namespace lm;

namespace
{

constexpr std::uint32_t newTestament = 3, psalms = 5;

} // namespace

/// The window of the active reading plan.
class DrpDocTest : public DeskTest
{
    Q_OBJECT

private slots:
    void init()
    {
        // An event left by the test before could otherwise be found in place of the one that this
        // test causes.
        services().m_history->Clear();
        DeskTest::init();
    }

    // The second activation has to change the plan within the window that is there, so the pointer
    // found at first is asked for its title to the end.
    void thereIsOneWindowForTheActivePlan()
    {
        ActivatePlan(*services().m_plans->GetPlan(psalms));
        const CLMDocBase* const document = m_program->documents().find<CLMDrpDoc>();
        QVERIFY(document);
        QCOMPARE(document->GetTitle(), "Daily Reading - The Psalms in a Month");
        services().m_history->Clear(); // as when it comes with the start
        ActivatePlan(*services().m_plans->GetPlan(newTestament));
        QCOMPARE(m_program->documents().all().size(), size_t(1));
        QCOMPARE(document->GetTitle(), "Daily Reading - The New Testament in 90 Days");

        // History was emptied while the Psalms were shown, so their event has been recorded since
        // then, on the way to the other plan.
        const std::vector<CLMHistoryEvent>& events = services().m_history->GetEvents();
        const auto opened = std::ranges::find(events, std::int32_t(psalms), &CLMHistoryEvent::m_lPlanId);
        QVERIFY(opened != events.end());
        QCOMPARE(opened->m_address, "The Psalms in a Month");
        QVERIFY(services().m_history->ReplayEvent(opened->m_lSequence));
        QCOMPARE(document->GetTitle(), "Daily Reading - The Psalms in a Month");
    }

    void aChosenDayIsReadAndNothingElse()
    {
        ActivatePlan(*services().m_plans->GetPlan(newTestament));
        const auto* const document = m_program->documents().find<CLMDrpDoc>();
        auto* const schedule = FindDocView<CLMDrpTree>(document);
        const auto* const page = FindDocView<CLMHtmlView>(document);
        QTRY_VERIFY(page->GetURL().find("drp") != std::string::npos);
        const std::string today = page->GetURL();
        services().m_syncObject->SyncLocation(
            std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(BCV(43, 3, 16))), nullptr, true);
        // No signal tells that a page stays, so a wrong change gets some time to show.
        QTest::qWait(100);
        QCOMPARE(page->GetURL(), today);
        const auto levelOf = [](const QTreeWidgetItem* item) {
            int level = 0;
            while ((item = item->parent()))
                ++level;
            return level;
        };
        // The iterator goes down the tree line by line, so headings can stand between two days.
        // Items are passed over until one is as deep as the current day; a later day has to exist,
        // as nothing else ends the loop.
        QTreeWidgetItemIterator next(schedule->currentItem()); // it may be in the next month or year
        do
            ++next;
        while (levelOf(*next) != levelOf(schedule->currentItem()));
        schedule->chooseItem(*next);
        QTRY_VERIFY(page->GetURL() != today);
        QVERIFY(m_program->commands().action(markReadCommand)->isEnabled());
    }

    /// Else another plan's text would stand under this one's name, day and tick.
    void theWayBackLeadsToNoOtherPlan()
    {
        ActivatePlan(*services().m_plans->GetPlan(psalms));
        const auto* const document = m_program->documents().find<CLMDrpDoc>();
        const auto* const page = FindDocView<CLMHtmlView>(document);
        // The psalm has to be loaded to the end, or there might be no earlier page to go back to
        // and the check of the command would prove nothing.
        QTRY_VERIFY(page->GetURL().find("drp") != std::string::npos && !page->IsLoading());
        const std::string psalm = page->GetURL();
        ActivatePlan(*services().m_plans->GetPlan(newTestament));
        QTRY_VERIFY(page->GetURL() != psalm && !page->IsLoading());
        const QAction* const back = m_program->commands().action(backCommand);
        QTRY_VERIFY(!back->isEnabled());

        // Within one plan the way back is kept: tomorrow is chosen by its date, and the command
        // leads to today's page again.
        const std::string gospel = page->GetURL();
        FindDocView<CLMDrpTree>(document)->OnSync(std::make_shared<CLMDateLocation>(QDate::currentDate().addDays(1)),
                                                  true);
        QTRY_VERIFY(page->GetURL() != gospel && !page->IsLoading());
        QTRY_VERIFY(back->isEnabled());
        m_program->commands().run(backCommand);
        QTRY_COMPARE(page->GetURL(), gospel);
    }

    void behindItsLastDayAPlanSaysThatItHasEnded()
    {
        ActivatePlan(*services().m_plans->GetPlan(psalms));
        const auto* const document = m_program->documents().find<CLMDrpDoc>();
        auto* const schedule = FindDocView<CLMDrpTree>(document);
        // The page hands over its text later, through the callback, so events run for 50 ms before
        // the answer is returned. QTRY_VERIFY calls this again until the words are there.
        const auto text = [page = FindDocView<CLMHtmlView>(document)] {
            QString shown;
            page->page()->toPlainText([&shown](const QString& text) { shown = text; });
            QTest::qWait(50);
            return shown;
        };
        const QDate today = QDate::currentDate();
        QVERIFY(schedule->CanToggleRead());
        // The signal is sent by hand with a day one year ahead as the new one. The clock stays as
        // it is, and a plan of one month lies well behind that day.
        emit NewDay::watch().begun(today, today.addYears(1));
        QTRY_VERIFY(text().contains("has come to its end"));
        QVERIFY(!schedule->CanToggleRead());
        QVERIFY(schedule->GetSelectedRangeText().isEmpty());
    }

    /// As by one who writes on when Ctrl+W has closed his note.
    void wordsTickNothing()
    {
        ActivatePlan(*services().m_plans->GetPlan(psalms));
        auto* const schedule = FindDocView<CLMDrpTree>(m_program->documents().find<CLMDrpDoc>());
        QTest::keyClick(schedule, Qt::Key_Space);
        QVERIFY(schedule->IsRead());
        // The blank between the words is the same key that has ticked the day above; taken as a
        // command it would remove the tick.
        QTest::keyClicks(schedule, "we wept");
        QVERIFY(schedule->IsRead());
        QVERIFY(GetActiveDocument()->GetMainView()->findChild<ProblemLine*>()->isVisible()); // he is told
    }

    void withoutItsScheduleTheReadingHasTheKeys()
    {
        OpenActiveReadingPlan();
        CLMDocBase* const plan = GetActiveDocument();
        QTRY_COMPARE(QApplication::focusWidget(), FindDocView<CLMDrpTree>(plan));
        m_program->commands().run(lm::toggleContentsCommand);
        CLMDocBase* const bible = m_program->open(kingJames);
        for (CLMDocBase* const next : {plan, bible, plan}) {
            m_program->documents().activate(next);
            // A web view passes the focus to a widget inside it, hence the question for an
            // ancestor instead of the view itself.
            QTRY_VERIFY(FindDocView<CLMHtmlView>(next)->isAncestorOf(QApplication::focusWidget()));
            QCOMPARE(GetActiveDocument(), next);
        }
    }

    void aReadingShownAgainHasTheSameLinesInSight()
    {
        ReadingPage page;
        page.resize(500, 300);
        page.show();
        const auto top = [&page] { return qRound(page.page()->scrollPosition().y()); };
        QString text;
        for (int line = 0; line < 100; ++line)
            text += QStringLiteral("<p>Line %1</p>").arg(line);
        QSignalSpy loads(&page, &CLMHtmlView::loadFinished);
        page.ShowPage(makePage(text.toStdString()));
        QTRY_COMPARE(loads.size(), 1);
        const std::string reading = page.GetURL();
        page.page()->runJavaScript("window.scrollTo(0, 700)");
        QTRY_VERIFY(!page.GetReadingPlace().empty());
        const std::string place = page.GetReadingPlace();

        page.ShowPage(makePage(text.toStdString()));
        // The text is the same but the page is a new one, and the place belongs to the first. It
        // must not scroll this one, which stays at 0.
        page.SetReadingPlace(place); // as if the next day had begun
        QTRY_COMPARE(loads.size(), 2);
        QTest::qWait(300);
        QCOMPARE(top(), 0);

        page.back();
        QTRY_COMPARE(page.GetReadingPlace(), place);

        page.Navigate(reading);
        page.SetReadingPlace(place);
        QTRY_COMPARE(top(), 700);
        QCOMPARE(page.GetReadingPlace(), place);
    }

    void whoReadTheEveningsHalfIsBackInIt()
    {
        CLMSettings::Instance()->m_drpsettings.m_isMorningEvening = true;
        // A failing check leaves the test at once; the guard puts the setting back even then, so
        // that later tests have undivided days.
        const auto restore = qScopeGuard([] { CLMSettings::Instance()->m_drpsettings.m_isMorningEvening = false; });
        ActivatePlan(*services().m_plans->GetPlan(psalms));
        const auto* const document = m_program->documents().find<CLMDrpDoc>();
        auto* const schedule = FindDocView<CLMDrpTree>(document);
        auto* const window = FindDocView<CLMLanternistView>(document);
        QTreeWidgetItem* const day = schedule->currentItem();
        // With divided days a day has its parts as children, and the last of them is the evening.
        QTreeWidgetItem* const part = day->child(day->childCount() - 1);
        const auto* const page = FindDocView<CLMHtmlView>(document);
        QTRY_VERIFY(page->GetURL().find("drp") != std::string::npos);
        const std::string whole = page->GetURL();
        schedule->chooseItem(part);
        QTRY_VERIFY(page->GetURL() != whole);
        // A place is written as two numbers, a blank and the page's address, and by that address
        // the schedule can find the part again.
        const std::string place = "3,0 " + page->GetURL();
        schedule->chooseItem(day); // as a start does
        window->SetReadingPlace(place);
        QCOMPARE(schedule->currentItem(), part);
        QCOMPARE(window->GetReadingPlace(), place);
    }

    void withoutAPlanTheUserIsToldSo()
    {
        CLMSettings::Instance()->m_drpsettings.m_planId = 0;
        bool isTold = false;
        // The answer is prepared first, as the dialog would otherwise hold up the call below until
        // somebody closes it.
        answerDialog([&isTold](QDialog& dialog) {
            isTold = true;
            dialog.accept();
        });
        OpenActiveReadingPlan();
        QVERIFY(isTold);
        QVERIFY(m_program->documents().all().empty());
    }

private:
    static const LM::CLMGlobalObjects& services() { return LM::services(); }
};

int main(int argc, char** argv)
{
    return runTest<DrpDocTest>(argc, argv);
}
#include "DrpDocTest.moc"
