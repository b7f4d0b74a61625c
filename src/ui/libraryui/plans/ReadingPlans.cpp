/*
 * Opens, activates and describes the active reading plan, whose id is kept in the settings.
 * ActivatePlan writes that id and then goes the same way as OpenActiveReadingPlan: the plan is
 * looked up by the id, its window opened and refreshed, and the plan noted in the history. Where
 * no plan is found the user gets a message, and nothing further happens.
 */
#include "libraryui/plans/ReadingPlans.h"

#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/TaskDialog.h"
#include "libraryui/plans/DrpPropertiesDialog.h"
#include "shell/HistoryManager.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"

using LM::services;
using namespace lm;

namespace
{

/// Tells the user when there is none.
std::optional<LMDRP::_sPlan> findActivePlan()
{
    // The id may belong to no plan, and then the result is empty. The message has been shown by
    // the time this returns, so callers just stop.
    const std::optional<LMDRP::_sPlan> plan =
        services().m_plans->GetPlan(CLMSettings::Instance()->m_drpsettings.m_planId);
    if (!plan)
        ShowMessageTaskDialog(MainWindow::get(), QObject::tr("Please select active reading plan in DRP pane"),
                              QObject::tr("Error open DRP"), OkButton, lm::TaskIcon::warning);
    return plan;
}

} // namespace

void OpenActiveReadingPlan()
{
    const std::optional<LMDRP::_sPlan> plan = findActivePlan();
    // Null without a plan, or when no window was opened. In both cases nothing goes into the
    // history.
    CLMDocBase* const document = plan ? OpenDocumentByType(dtReadingPlan, nullptr) : nullptr;
    if (!document)
        return;
    document->Refresh(); // the window may be open with another plan
    RememberPlan(*plan);
}

void RememberPlan(const LMDRP::_sPlan& plan)
{
    services().m_history->AddEvent({.m_lType = htOpenReadingPlan,
                                    .m_address = QString::fromStdString(plan.NAME),
                                    .m_lPlanId = std::int32_t(plan.PKID)});
}

void ActivatePlan(const LMDRP::_sPlan& plan)
{
    // Must come first, since the next call gets its plan through this setting and not through the
    // parameter.
    CLMSettings::Instance()->m_drpsettings.m_planId = plan.PKID;
    OpenActiveReadingPlan();
}

void ShowActivePlanProperties(QWidget* parent)
{
    if (const std::optional<LMDRP::_sPlan> plan = findActivePlan())
        CLMDrpPropertiesDialog(parent, services(), *plan).exec();
}
