/*
 * Shows the active reading plan, with its schedule of days and the page of a reading. The plan's
 * number comes from the settings: OpenActivePlan() looks it up and LoadPlan() fills the schedule.
 * The schedule's chosen signal then updates the caption, the spoken text and the commands. In the
 * other direction, FollowPage() selects in the schedule what the page has gone to. Refresh() loads
 * the plan again when the plan or the default Bible differs from what was remembered at loading,
 * and otherwise just reloads the page.
 */
#include "views/DrpDoc.h"

#include "books/DefaultBooks.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/ScreenReader.h"
#include "kit/Theme.h"
#include "libraryui/plans/DrpTree.h"
#include "libraryui/plans/ReadingPlans.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "markup/PageFrames.h"
#include "shell/CommandIds.h"
#include "shell/HistoryManager.h"
#include "shell/MainWindow.h"
#include "views/Links.h"
#include "views/Menus.h"

#include <QLabel>
#include <QMenu>
#include <QToolBar>
#include <QWebEngineHistory>

#include <algorithm>

using namespace lm;

// As the contents get at most a third of the window, the schedule has its 250 from a window width
// of 750 on, if its names need no more. Below 450 a third is less than 150, and it can't stand
// beside the reading.
static constexpr int scheduleWidth = 250;
static constexpr int leastScheduleWidth = 150;

// --- the text

void ReadingPage::Navigate(const std::string& url)
{
    // Emptied before the page changes, so that a place set for the last reading isn't looked for
    // in the next one.
    m_place.Set({});
    CLMHtmlView::Navigate(url);
}

// --- the window

ReadingPlanWindow::ReadingPlanWindow(LM::CLMGlobalObjects& services)
    : ReadingPlanWindow(new CLMDrpTree(services), new ReadingPage)
{
}

// The widgets are made by the public constructor, so that the base class and the members get the
// same two.
ReadingPlanWindow::ReadingPlanWindow(CLMDrpTree* schedule, ReadingPage* page)
    : ContentsWindow(schedule, page, scheduleWidth,
                     CLMDrpTree::tr("Evening reading") + QStringLiteral("mm")) // what was missed is in bold letters
    , m_schedule(schedule)
    , m_page(page)
{
    // A least width also makes placeContents() put the schedule above the reading where there is
    // no room beside it, instead of leaving it out.
    SetLeastContentsWidth(leastScheduleWidth);
    BeginInContents();
}

/// He may have been in the evening's half of the day.
void ReadingPlanWindow::SetReadingPlace(const std::string& place)
{
    // The address follows the first space. Without a space, find() returns npos, and npos + 1
    // wraps to 0, so the whole text is taken as the address.
    const CLMLocationPtr location = CreateLocationFromUrl(place.substr(place.find(' ') + 1));
    if (const auto* const reading = dynamic_cast<const CLMDrpRangeLocation*>(location.get()))
        m_schedule->GoToPart(reading->GetPassages());
    // Comes last, because Navigate() empties the place: were the page to navigate on the way to
    // the part, a place set earlier would be lost.
    m_page->SetReadingPlace(place);
}

// --- the document

CLMDrpDoc::CLMDrpDoc(LM::CLMGlobalObjects& services)
    : CLMDrpDoc(new ReadingPlanWindow(services), services)
{
}

// Needs the main window to exist, since the schedule's menu takes its action from there.
CLMDrpDoc::CLMDrpDoc(ReadingPlanWindow* window, LM::CLMGlobalObjects& services)
    : PageDocument(window, window->page())
    , m_services(services)
    , m_window(window)
{
    AddPlanCommands();
    LeadNotesToBooks();
    fillToolBar(*window->toolBar(), *this,
                {markReadCommand, 0, toggleContentsCommand, 0, verticalLayoutCommand, horizontalLayoutCommand, 0});
    auto* const caption = new QLabel;
    caption->setIndent(look::tight);
    caption->setMinimumWidth(1); // else a narrow window offers it in a menu, which can't show it
    window->toolBar()->addWidget(caption);
    connect(window->schedule(), &CLMDrpTree::chosen, this, [this, caption] {
        const CLMDrpTree* const days = m_window->schedule();
        // The caption still holds the previous day here, so this has to be compared before
        // setText(). A day is spoken only when it is new and the schedule has the keys.
        if (days->hasFocus() && caption->text() != days->GetSelectedRangeText())
            sayAtPause(days->GetSelectedRangeText());
        caption->setText(days->GetSelectedRangeText());
        m_window->schedule()->setAccessibleName(caption->text()); // heard when the list gets the keys
        if (!days->currentItem())
            SayWhyNothingIsRead();
        // Whether a day can be marked, and whether it is marked as read, depends on the day now
        // chosen.
        RefreshCommands();
    });
    connect(window->schedule(), &CLMDrpTree::typedInVain, window->page(), &CLMHtmlView::AnswerTypist);
    // With this policy, Qt builds the context menu from the widget's own actions, here the one
    // added next.
    window->schedule()->setContextMenuPolicy(Qt::ActionsContextMenu);
    window->schedule()->addAction(MainWindow::get()->commands().action(markReadCommand));

    connect(window->page(), &CLMHtmlView::linkClicked, this, &CLMDrpDoc::FollowLink);
    connect(window->page(), &CLMHtmlView::linkRested, this,
            [this](const QString& address) { ShowLinkHoverInfo(this, GetLinkTarget(address)); });
    connect(window->page(), &CLMHtmlView::loadFinished, this, [this](bool isLoaded) {
        // The flag is tested second, so a failed load leaves it set and the next page that does
        // load clears the history.
        if (isLoaded && std::exchange(m_isNewSchedule, false))
            m_window->page()->history()->clear();
    });
    // Some of what is chosen for one plan holds for all.
    connect(services.m_plans.get(), &LMDRP::CLMPlanDatabase::planChanged, this, &CLMDrpDoc::OpenActivePlan);
    // The result isn't needed here: without an active plan, the window stays as it is.
    connect(services.m_plans.get(), &LMDRP::CLMPlanDatabase::opened, this, &CLMDrpDoc::OpenActivePlan);
}

void CLMDrpDoc::AddPlanCommands()
{
    AddCommand(markReadCommand, {.run = [this] { m_window->schedule()->ToggleRead(); },
                                 .isEnabled = [this] { return m_window->schedule()->CanToggleRead(); },
                                 .isChecked = [this] { return m_window->schedule()->IsRead(); }});
    AddCommand(toggleContentsCommand, m_window->contentsCommand());
    for (const auto& [command, key] :
         {std::pair(previousSectionCommand, "ArrowUp"), std::pair(nextSectionCommand, "ArrowDown")})
        AddCommand(command, {[this, key = key] {
                       // The key is copied into the lambda, which outlives the loop. The script's
                       // answer arrives later, in the callback, and is spoken there.
                       m_window->page()->CallPageScript("stepInReading", {key},
                                                        [](const QVariant& text) { say(text.toString()); });
                   }});
    for (const auto& [command, layout] :
         {std::pair(verticalLayoutCommand, ParallelTable), std::pair(horizontalLayoutCommand, ParallelList)})
        AddCommand(command,
                   {.run =
                        [this, layout = layout] {
                            // The layout is kept in the common settings, and the page has to be
                            // loaded again to be set in it. Both commands compare with this one
                            // value, so they are never checked together.
                            CLMSettings::Instance()->m_parallel.m_layout = layout;
                            m_window->page()->reload();
                        },
                    .isEnabled = [] { return CLMSettings::Instance()->m_drpsettings.HasAlternateTranslations(); },
                    .isChecked = [layout = layout] { return CLMSettings::Instance()->m_parallel.m_layout == layout; }});
}

// The path isn't used, as the settings say which plan is meant. When none is found, the exception
// carries the database's own problem, or else the request to select a plan.
void CLMDrpDoc::OnOpenDocument(const QString&)
{
    if (OpenActivePlan())
        return;
    const QString problem = m_services.m_plans->GetProblem(); // there are no plans to select
    throw std::runtime_error(
        (problem.isEmpty() ? tr("Please select active reading plan in DRP pane") : problem).toStdString());
}

bool CLMDrpDoc::OpenActivePlan()
{
    const std::optional<LMDRP::_sPlan> plan =
        m_services.m_plans->GetPlan(CLMSettings::Instance()->m_drpsettings.m_planId);
    if (plan)
        LoadPlan(*plan);
    return plan.has_value();
}

lm::BookId CLMDrpDoc::defaultBible() const
{
    // Without a Bible this is an empty BookId, which Refresh() can compare like any other.
    const LMLibrary::BookPtr bible = FindDefaultBible(*m_services.m_library);
    return bible ? bible->BOOKID : lm::BookId();
}

void CLMDrpDoc::LoadPlan(const LMDRP::_sPlan& plan)
{
    // Who slips onto another plan looks for his own, which may have come with the start.
    const bool isKnown = std::ranges::any_of(m_services.m_history->GetEvents(), [this](const CLMHistoryEvent& event) {
        return event.m_lPlanId == std::int32_t(m_plan);
    });
    // Going from plan 3 to plan 7, plan 3 is remembered unless the history has an event of it.
    // Loading 7 over 7 remembers nothing. This needs the old number, so it stands before m_plan is
    // set.
    if (const auto left = isKnown || m_plan == plan.PKID ? std::nullopt : m_services.m_plans->GetPlan(m_plan))
        RememberPlan(*left);
    m_plan = plan.PKID;
    m_bible = defaultBible();
    // Set before the schedule is filled, so that the flag is ready for whatever page is loaded as
    // a result.
    m_isNewSchedule = true;
    SetTitle(tr("Daily Reading - %1").arg(QString::fromStdString(plan.NAME)));
    m_window->schedule()->FillPlan(plan);
}

void CLMDrpDoc::SayWhyNothingIsRead()
{
    const QString problem = m_services.m_plans->GetProblem();
    // Both must hold. A schedule that has days but none chosen gets the other message, even if the
    // database reports a problem.
    if (IsEmpty() && !problem.isEmpty())
        m_window->page()->ShowPage(
            makeMessagePage(tr("This plan can't begin yet"), tr("%1 Then press F5.").arg(problem)));
    else
        m_window->page()->ShowPage(makeMessagePage(tr("This plan has come to its end"),
                                                   tr("Give it a new first day in its properties, choose another plan "
                                                      "in the library, or one of its days.")));
}

void CLMDrpDoc::OnSync(const CLMLocationPtr& location, bool)
{
    // Other kinds of location, and a null one, fail the cast and leave the page alone.
    if (dynamic_cast<const CLMDrpRangeLocation*>(location.get()))
        m_window->page()->Navigate(location->GetURL());
}

std::optional<CLMStudyViewEntry> CLMDrpDoc::CreateStudyViewEntry() const
{
    auto entry = PageDocument::CreateStudyViewEntry();
    entry->m_strURL.clear();
    return entry;
}

QString CLMDrpDoc::GetPaperTitle() const
{
    // Takes what stands before the first " (": "Day 12 (John 3)" would give "Day 12". A text
    // without it is kept whole, and with no day chosen the document's title is used.
    const QString day = m_window->schedule()->GetSelectedRangeText().section(QStringLiteral(" ("), 0, 0);
    return day.isEmpty() ? GetTitle() : day;
}

void CLMDrpDoc::FollowPage(const std::string& url)
{
    const CLMLocationPtr location = CreateLocationFromUrl(url);
    // An address that isn't a reading leaves the chosen day as it is.
    if (const auto* const reading = dynamic_cast<const CLMDrpRangeLocation*>(location.get()))
        m_window->schedule()->SelectPassages(reading->GetPassages());
}

bool CLMDrpDoc::IsEmpty() const
{
    return m_window->schedule()->topLevelItemCount() == 0;
}

/// Another plan may have become the active one, another Bible that in which it is read, and the disk may have room now.
void CLMDrpDoc::Refresh()
{
    // Loading the plan fills the schedule anew and lets the way back be cleared, so it is kept for
    // these cases.
    if (IsEmpty() || m_plan != CLMSettings::Instance()->m_drpsettings.m_planId || m_bible != defaultBible())
        OpenActivePlan();
    else
        m_window->page()->reload();
}

void CLMDrpDoc::FollowLink(const QString& address)
{
    const std::string url = GetLinkTarget(address);
    // True means that the link is left to this page; otherwise there is nothing more to do here.
    if (OpenLinkFromBookView(this, url))
        m_window->page()->Navigate(url);
}

bool CLMDrpDoc::BuildContextMenu(QMenu& menu)
{
    const CLMHtmlView& page = *m_window->page();
    addWordCommands(menu, page, {pronounceWordCommand, quickDefineWordCommand, webDefineCommand});
    addWebSearchMenu(menu, page);
    addCommands(menu,
                {0, copyCommand, selectAllCommand, 0, addNoteCommand, 0, sendDocumentCommand, 0, printCommand, 0});
    addDisplayMenus(menu, fontMenus);
    return true;
}

bool CLMDrpDoc::BuildTaskMenu(QMenu& menu)
{
    addTasks(menu, tr("View Tasks"), {selectAllCommand, 0, copyCommand, 0, printCommand});
    addPageTasks(menu, *m_window->page(), false);
    return true;
}
