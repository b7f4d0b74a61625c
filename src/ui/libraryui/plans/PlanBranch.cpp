/*
 * Keeps a folder in a tree that lists the reading plans, grouped by duration. Refresh rebuilds the
 * folder from the plan database when that is opened or changed, or when the active plan in the
 * settings differs from the one shown, and then restores what the user had open, marked and
 * scrolled to. planOf leads from an item back to its plan, and both the activation of an item and
 * the context menu rest on it. Items lie in a fixed order of depth: the root, the durations, the
 * plans.
 */
#include "libraryui/plans/PlanBranch.h"

#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "libraryui/plans/DrpPropertiesDialog.h"
#include "libraryui/plans/ReadingPlans.h"
#include "locations/LibraryLocation.h"
#include "shell/MainWindow.h"

#include <QMenu>
#include <QScrollBar>

#include <algorithm>

using namespace lm;

namespace
{

/// By the number of readings a day.
TreeIcon iconOf(std::size_t segments, bool isActive)
{
    // Needs five icons in a row in TreeIcon for each of the two sets. One to four segments take
    // the first four, so three give first + 2; none, or more than four, give the fifth.
    const int first = int(isActive ? TreeIcon::activePlan1 : TreeIcon::plan1);
    return TreeIcon(first + (segments >= 1 && segments <= 4 ? int(segments) - 1 : 4));
}

std::uint32_t activePlan()
{
    return CLMSettings::Instance()->m_drpsettings.m_planId;
}

} // namespace

CLMPlanTreeBranch::CLMPlanTreeBranch(LM::CLMGlobalObjects& services, Tree& tree)
    : QObject(&tree)
    , m_services(services)
    , m_tree(tree)
    , m_root(tree.addItem(nullptr, CLMLibraryLocation::CategoryName(ebcDailyReadingPlans), TreeIcon::folder))
{
    // Hears of items in the whole tree. For a folder or an item of another branch planOf gives
    // nothing, and nothing happens.
    connect(&tree, &QTreeWidget::itemActivated, this, [this](const QTreeWidgetItem* item) {
        if (const std::optional<LMDRP::_sPlan> plan = planOf(item))
            ActivatePlan(*plan);
    });
    connect(services.m_plans.get(), &LMDRP::CLMPlanDatabase::opened, this, &CLMPlanTreeBranch::Refresh);
    connect(services.m_plans.get(), &LMDRP::CLMPlanDatabase::planChanged, this, &CLMPlanTreeBranch::Refresh);
    // Compares the setting with the plan that was shown last, so an update that has nothing to do
    // with the plans doesn't rebuild the branch.
    if (MainWindow* const window = MainWindow::get())
        connect(&window->commands(), &Commands::updated, this, [this] {
            if (m_active != activePlan())
                Refresh();
        });
    Refresh();
}

void CLMPlanTreeBranch::Refresh()
{
    // The items are about to be deleted, so the open folders are remembered by their text.
    QStringList opened;
    for (int i = 0; i < m_root->childCount(); ++i)
        if (m_root->child(i)->isExpanded())
            opened += m_root->child(i)->text(0);
    const QTreeWidgetItem* const marked = m_tree.currentItem();
    // Just a marked plan is found again, by its id. In other cases markedPlan stays an invalid
    // QVariant, which equals no plan's data.
    const bool isPlanMarked = marked && marked->parent() && marked->parent()->parent() == m_root;
    const QVariant markedPlan = isPlanMarked ? Tree::dataOf(marked) : QVariant();
    const int scrolled = m_tree.verticalScrollBar()->value();
    qDeleteAll(m_root->takeChildren());

    // Has to be set before the loop, which chooses the icons by it.
    m_active = activePlan();
    std::vector<LMDRP::_sDuration> durations = m_services.m_plans->GetDurations();
    // Durations stand from short to long, while the plans within one are sorted by name further
    // down.
    std::ranges::sort(durations, {}, &LMDRP::_sDuration::DAYS);
    for (const LMDRP::_sDuration& duration : durations) {
        QTreeWidgetItem* const item =
            m_tree.addItem(m_root, QString::fromStdString(duration.DESCRIPTION), TreeIcon::folder);
        for (const LMDRP::_sPlan& plan : m_services.m_plans->GetPlansByDuration(duration)) {
            QTreeWidgetItem* const below = m_tree.addItem(
                item, QString::fromStdString(plan.NAME),
                iconOf(m_services.m_plans->GetSegments(plan.PKID).size(), plan.PKID == m_active), plan.PKID);
            if (Tree::dataOf(below) == markedPlan)
                m_tree.setCurrentItem(below);
        }
        item->setExpanded(opened.contains(item->text(0)));
        item->sortChildren(0, Qt::AscendingOrder);
    }
    // A scroll bar cuts a value to its range. The layout is brought up to date first, so that the
    // range already covers the new items.
    m_tree.doItemsLayout();
    m_tree.verticalScrollBar()->setValue(scrolled); // the next click hits what stands there
}

std::optional<LMDRP::_sPlan> CLMPlanTreeBranch::planOf(const QTreeWidgetItem* item) const
{
    // Two steps below the root is where Refresh puts the plans. The plan itself is fetched from
    // the database again, not kept in the item.
    const bool isPlan = item && item->parent() && item->parent()->parent() == m_root;
    return isPlan ? m_services.m_plans->GetPlan(Tree::dataOf(item).toUInt()) : std::nullopt;
}

bool CLMPlanTreeBranch::FillMenu(QMenu& menu, const QTreeWidgetItem* item)
{
    // Climbs to the top of the item's branch. No item at all ends as null, which isn't the root,
    // and gives false.
    const QTreeWidgetItem* top = item;
    while (top && top->parent())
        top = top->parent();
    if (top != m_root)
        return false;
    // A folder of this branch adds no entries but still gives true, since it belongs here.
    if (const std::optional<LMDRP::_sPlan> plan = planOf(item)) {
        // The plan is captured by value, because the action may run after this call has returned.
        menu.addAction(tr("Set as Active Plan"), this, [plan] { ActivatePlan(*plan); });
        menu.addSeparator();
        menu.addAction(tr("Properties..."), this,
                       [this, plan] { CLMDrpPropertiesDialog(&m_tree, m_services, *plan).exec(); });
    }
    return true;
}
