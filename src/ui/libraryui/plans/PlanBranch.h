#pragma once

#include "kit/Tree.h"
#include "userdata/PlanDatabase.h"

class QMenu;
namespace LM
{
class CLMGlobalObjects;
}

/// The branch of a tree that lists the reading plans by how long they take. The active one has a tick, and a double
/// click makes another the active one.
class CLMPlanTreeBranch : public QObject
{
    Q_OBJECT

public:
    /// Adds itself at the end of the tree.
    CLMPlanTreeBranch(LM::CLMGlobalObjects& services, lm::Tree& tree);

    /// Shows the plans as they are now.
    void Refresh();
    /// False for an item of another branch.
    bool FillMenu(QMenu& menu, const QTreeWidgetItem* item);

private:
    std::optional<LMDRP::_sPlan> planOf(const QTreeWidgetItem* item) const;

    LM::CLMGlobalObjects& m_services;
    lm::Tree& m_tree;
    QTreeWidgetItem* m_root;
    std::uint32_t m_active = 0; ///< as shown
};
