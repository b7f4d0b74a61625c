#pragma once

#include "shell/StudyViewEntry.h"

#include <QPointer>
#include <QSplitter>

#include <vector>

class QRubberBand;
namespace lm
{
class TabGroup;
}

/// The documents' windows as tabs, in one group or in several beside each other. A tab is dragged with the mouse:
/// within its group, to another one, or to the edge of a group, where it opens a new one.
class CLMTabClientWnd : public QSplitter
{
    Q_OBJECT

public:
    explicit CLMTabClientWnd(QWidget* parent = nullptr);

    /// Behind the current tab, and becomes the current one. The page's whole title is shown where the pointer rests.
    void AddTab(QWidget* page, const QIcon& icon, const QString& caption);
    /// The page stays, without a parent. Nothing happens when it is in no tab.
    void RemoveTab(QWidget* page);
    void SetTabCaption(QWidget* page, const QString& caption);
    /// The tab that was used last; null without tabs.
    QWidget* GetCurrentTab() const;
    void SetCurrentTab(QWidget* page);
    /// Whether the current tab is the active document; else that is somewhere outside.
    void SetActive(bool isActive);
    CLMWorkspaceInfo GetTabPosition(const QWidget* page) const;
    /// Whether a point of the screen lies in a row of tabs, or beside them.
    bool HasTabsAt(const QPoint& globalPosition) const;

    int GetWorkspaceCount() const { return count(); }
    /// The tab that is in front in each group.
    std::vector<int> GetFrontTabs() const;
    void SetFrontTabs(const std::vector<int>& tabs, int currentWorkspace);
    /// Each group's share of the space, from 0 to 1.
    std::vector<double> GetWorkspaceSizes() const;
    void SetWorkspaceSizes(const std::vector<double>& sizes);

    /// The tab becomes the current one.
    void MoveToWorkspace(QWidget* page, int workspace);
    /// Into a new group of this number.
    void MoveToNewWorkspace(QWidget* page, int workspace);
    /// All tabs stand in one group again, in their order.
    void JoinWorkspaces();
    /// Whether groups stand on top of each other, not side by side.
    bool IsHorizSplit() const { return orientation() == Qt::Vertical; }
    void SetHorizSplit(bool horizontal) { setOrientation(horizontal ? Qt::Vertical : Qt::Horizontal); }

signals:
    void currentTabChanged(QWidget* page);
    /// Also when that page was in front already.
    void tabClicked();
    void closeRequested(QWidget* page);
    /// `page` is null beside the tabs.
    void menuRequested(QWidget* page, const QPoint& globalPosition);

private:
    struct DropPlace {
        lm::TabGroup* group = nullptr;
        QRect area = {};
        bool isNewGroup = false;
        bool isBefore = false;
        bool isHorizSplit = false;
    };

    lm::TabGroup* Group(int workspace) const;
    lm::TabGroup* GroupOf(const QWidget* page) const;
    lm::TabGroup* AddGroup(int workspace);
    void Move(QWidget* page, lm::TabGroup* target);
    void RemoveEmptyGroups();
    void SetCurrentGroup(lm::TabGroup* group);
    void MarkGroups();
    DropPlace PlaceAt(const QPoint& globalPosition) const;
    void ShowDropPlace(const QPoint& globalPosition);
    void Drop(QWidget* page, const QPoint& globalPosition);

    lm::TabGroup* m_current = nullptr;
    QPointer<QWidget> m_former; ///< the group that was the current one before
    /// Only while a tab is dragged.
    QPointer<QRubberBand> m_dropMark;
    bool m_isMoving = false;
    bool m_isActive = true;
};
