/*
 * Keeps pages as tabs in groups, which are the splitter's children; a group's number is its index
 * there. From the constructor on there is a group and a current one, even without tabs. Changes of
 * the current group run through SetCurrentGroup(), which marks it and tells of its front page;
 * only Move() sets it by hand, while a page is between two groups. Groups that lose their last tab
 * are taken out at once as long as another remains. While a tab is dragged, the mark and the drop
 * both ask PlaceAt(), so they agree.
 */
#include "shell/TabClientWnd.h"

#include "kit/WholeText.h"
#include "kit/WritersClicks.h"
#include "shell/Focus.h"
#include "shell/TabGroup.h"

#include <QRubberBand>
#include <QScopeGuard>

#include <algorithm>
#include <cmath>
#include <numeric>

using lm::TabGroup;

namespace
{

/// How near to the border of a group, as a share of it, a dropped tab opens a new group.
constexpr double edge = 0.25;
/// What the shares of the groups are parts of; the splitter scales it to the space there is.
constexpr int wholeSpace = 100000;

/// "&" in a caption would underline the next letter.
QString escaped(QString caption)
{
    return caption.replace(u'&', QStringLiteral("&&"));
}

} // namespace

CLMTabClientWnd::CLMTabClientWnd(QWidget* parent)
    : QSplitter(parent)
{
    // Otherwise the user could drag a group down to no size at all.
    setChildrenCollapsible(false);
    SetCurrentGroup(AddGroup(0));
}

void CLMTabClientWnd::AddTab(QWidget* page, const QIcon& icon, const QString& caption)
{
    // An empty group has the current index -1, so its first tab gets 0.
    const int tab = m_current->insertTab(m_current->currentIndex() + 1, page, icon, escaped(caption));
    m_current->setTabToolTip(tab, lm::plainTip(page->windowTitle()));
    SetCurrentTab(page);
    // The tab gives the keyboard to whatever stands first in the page, such as a table of contents.
    page->setFocus();
}

void CLMTabClientWnd::RemoveTab(QWidget* page)
{
    TabGroup* const group = GroupOf(page);
    if (!group)
        return;
    group->removeTab(group->indexOf(page));
    // The page would otherwise still be a child within the group, and be deleted along with it if
    // the group ends now.
    page->setParent(nullptr);
    RemoveEmptyGroups();
}

void CLMTabClientWnd::SetTabCaption(QWidget* page, const QString& caption)
{
    if (TabGroup* const group = GroupOf(page)) {
        const int tab = group->indexOf(page);
        group->setTabText(tab, escaped(caption));
        group->setTabToolTip(tab, lm::plainTip(page->windowTitle()));
    }
}

QWidget* CLMTabClientWnd::GetCurrentTab() const
{
    return m_current->currentWidget();
}

void CLMTabClientWnd::SetCurrentTab(QWidget* page)
{
    TabGroup* const group = GroupOf(page);
    if (!group)
        return;
    group->setCurrentWidget(page);
    SetCurrentGroup(group);
}

CLMWorkspaceInfo CLMTabClientWnd::GetTabPosition(const QWidget* page) const
{
    TabGroup* const group = GroupOf(page);
    return group ? CLMWorkspaceInfo{indexOf(group), group->indexOf(const_cast<QWidget*>(page))} : CLMWorkspaceInfo();
}

bool CLMTabClientWnd::HasTabsAt(const QPoint& globalPosition) const
{
    for (int i = 0; i < count(); ++i) {
        const QPoint position = Group(i)->mapFromGlobal(globalPosition);
        if (Group(i)->rect().contains(position) && position.y() < Group(i)->bar()->height())
            return true;
    }
    return false;
}

std::vector<int> CLMTabClientWnd::GetFrontTabs() const
{
    // An empty group gives -1.
    std::vector<int> tabs;
    for (int i = 0; i < count(); ++i)
        tabs.push_back(Group(i)->currentIndex());
    return tabs;
}

void CLMTabClientWnd::SetFrontTabs(const std::vector<int>& tabs, int currentWorkspace)
{
    // A tab that comes to the front makes its group the current one, by way of currentChanged. So
    // the wanted group is set last.
    for (int i = 0; i < count() && i < static_cast<int>(tabs.size()); ++i)
        Group(i)->setCurrentIndex(tabs[i]);
    if (currentWorkspace >= 0 && currentWorkspace < count())
        SetCurrentGroup(Group(currentWorkspace));
}

std::vector<double> CLMTabClientWnd::GetWorkspaceSizes() const
{
    const QList<int> sizes = this->sizes();
    // All sizes can be 0 before there is a layout; the 1 avoids a division by zero. Sizes of 300
    // and 100 give 0.75 and 0.25.
    const double sum = std::max(1, std::accumulate(sizes.begin(), sizes.end(), 0));
    std::vector<double> shares;
    for (const int size : sizes)
        shares.push_back(size / sum);
    return shares;
}

void CLMTabClientWnd::SetWorkspaceSizes(const std::vector<double>& shares)
{
    QList<int> sizes;
    for (const double share : shares)
        sizes.push_back(std::lround(std::clamp(share, 0.0, 1.0) * wholeSpace));
    // Shares for another number of groups are ignored as a whole.
    if (sizes.size() == count())
        setSizes(sizes);
}

void CLMTabClientWnd::MoveToWorkspace(QWidget* page, int workspace)
{
    if (workspace >= 0 && workspace < count())
        Move(page, Group(workspace));
}

void CLMTabClientWnd::MoveToNewWorkspace(QWidget* page, int workspace)
{
    if (!GroupOf(page))
        return;
    // The page's old group may end within Move(), so the equal shares are counted only afterwards:
    // two groups become three, but stay two if the page was the only tab of its group.
    Move(page, AddGroup(std::clamp(workspace, 0, count())));
    SetWorkspaceSizes(std::vector<double>(count(), 1.0 / count()));
}

void CLMTabClientWnd::JoinWorkspaces()
{
    while (count() > 1) {
        // AddTab() inserts behind the current tab. With A and B here and A in front, C would land
        // between them. The loop ends because each move takes a tab from group 1, which goes once
        // it is empty.
        Group(0)->setCurrentIndex(Group(0)->count() - 1);
        Move(Group(1)->widget(0), Group(0));
    }
}

TabGroup* CLMTabClientWnd::Group(int workspace) const
{
    // The cast holds because only AddGroup() puts widgets into the splitter.
    return static_cast<TabGroup*>(widget(workspace));
}

TabGroup* CLMTabClientWnd::GroupOf(const QWidget* page) const
{
    for (int i = 0; i < count(); ++i)
        if (Group(i)->indexOf(const_cast<QWidget*>(page)) >= 0)
            return Group(i);
    return nullptr;
}

TabGroup* CLMTabClientWnd::AddGroup(int workspace)
{
    auto* const group = new TabGroup(this);
    insertWidget(workspace, group);
    connect(group, &QTabWidget::currentChanged, this, [this, group] { SetCurrentGroup(group); });
    connect(group, &QTabWidget::tabBarClicked, this, [this, group](int tab) {
        SetCurrentGroup(group);
        if (tab >= 0)
            emit tabClicked();
    });
    // Only asks: the tab stays until RemoveTab() is called.
    connect(group, &QTabWidget::tabCloseRequested, this, [this, group](int tab) {
        if (!group->bar()->isSlip(tab))
            emit closeRequested(group->widget(tab));
    });
    connect(group, &TabGroup::menuRequested, this, &CLMTabClientWnd::menuRequested);
    connect(group->bar(), &lm::TabBar::draggedOutside, this, &CLMTabClientWnd::ShowDropPlace);
    // The dragged tab is taken to be the one in front of its group.
    connect(group->bar(), &lm::TabBar::droppedOutside, this,
            [this, group](const QPoint& position) { Drop(group->currentWidget(), position); });
    return group;
}

void CLMTabClientWnd::Move(QWidget* page, TabGroup* target)
{
    TabGroup* const source = GroupOf(page);
    if (!source || source == target)
        return;
    const lm::KeptFocus focus(*page); // who comes back to a note writes on there
    const int tab = source->indexOf(page);
    const QIcon icon = source->tabIcon(tab);
    // AddTab() escapes the caption again; without this, each move would double every "&".
    const QString caption = source->tabText(tab).replace(QStringLiteral("&&"), QStringLiteral("&"));
    // Removing the tab changes the source's front tab, and its signal would make the source
    // current and announce a page that nobody chose.
    m_isMoving = true;
    source->removeTab(tab);
    m_isMoving = false;
    m_current = target;
    AddTab(page, icon, caption);
    RemoveEmptyGroups();
}

void CLMTabClientWnd::RemoveEmptyGroups()
{
    // Backwards, so that a group taken out doesn't shift those still to be looked at.
    for (int i = count(); i-- > 0 && count() > 1;) {
        TabGroup* const group = Group(i);
        if (group->count())
            continue;
        // A tab's own mouse event may have emptied the group, so it ends later.
        group->hide();
        // Leaves the splitter now, so that count() and the numbers are right before the group is
        // deleted.
        group->setParent(nullptr);
        group->deleteLater();
        // A former group that has left the splitter has the index -1, which becomes 0, the first
        // group.
        if (group == m_current) // a click on its last tab's cross has made it so
            SetCurrentGroup(Group(std::max(0, m_former ? indexOf(m_former) : 0)));
    }
}

void CLMTabClientWnd::SetCurrentGroup(TabGroup* group)
{
    if (m_isMoving)
        return;
    // Another tab of the same group leaves the former one as it is.
    if (m_current != group)
        m_former = m_current;
    m_current = group;
    MarkGroups();
    // Sent even if the group was current already, so receivers may hear of the same page twice;
    // null for an empty group.
    emit currentTabChanged(group->currentWidget());
}

void CLMTabClientWnd::SetActive(bool isActive)
{
    m_isActive = isActive;
    MarkGroups();
}

void CLMTabClientWnd::MarkGroups()
{
    for (int i = 0; i < count(); ++i)
        lm::markActive(Group(i), Group(i)->bar(), m_isActive && Group(i) == m_current);
}

CLMTabClientWnd::DropPlace CLMTabClientWnd::PlaceAt(const QPoint& globalPosition) const
{
    for (int i = 0; i < count(); ++i) {
        TabGroup* const group = Group(i);
        const QPoint position = group->mapFromGlobal(globalPosition);
        if (!group->rect().contains(position))
            continue;
        DropPlace place{.group = group, .area = group->rect()};
        // In a group 800 wide, x = 150 gives 0.19: a new group before it, marked on the left half.
        // x = 650 gives 0.81: one behind it, marked on the right half.
        const double x = double(position.x()) / group->width();
        const double y = double(position.y()) / group->height();
        // All groups stand in one direction, which is free while there is but one.
        const bool canBeBeside = count() == 1 || !IsHorizSplit();
        const bool canBeBelow = count() == 1 || IsHorizSplit();
        // The sides are asked first, so with a single group a lower corner opens a group beside
        // it. The upper edge opens none; a tab dropped there joins the group.
        if (canBeBeside && (x < edge || x > 1 - edge)) {
            place.isNewGroup = true;
            place.isBefore = x < edge;
            place.area.setWidth(group->width() / 2);
            place.area.moveLeft(place.isBefore ? 0 : group->width() / 2);
        } else if (canBeBelow && y > 1 - edge) {
            place.isNewGroup = true;
            place.isHorizSplit = true;
            place.area.setTop(group->height() / 2);
        }
        return place;
    }
    return {};
}

void CLMTabClientWnd::ShowDropPlace(const QPoint& globalPosition)
{
    // A child of the window, not of this splitter, which would lay it out as one more group.
    if (!m_dropMark)
        m_dropMark = new QRubberBand(QRubberBand::Rectangle, window());
    const DropPlace place = PlaceAt(globalPosition);
    m_dropMark->setVisible(place.group);
    if (place.group)
        m_dropMark->setGeometry({place.group->mapTo(window(), place.area.topLeft()), place.area.size()});
}

void CLMTabClientWnd::Drop(QWidget* page, const QPoint& globalPosition)
{
    delete m_dropMark;
    const DropPlace place = PlaceAt(globalPosition);
    if (!place.group || !page)
        return;
    // Who puts a book beside what he writes goes on writing.
    const auto writeOn = qScopeGuard([written = QPointer(lm::WritersClicks::textLeft())] {
        if (written && lm::isInSight(*written))
            lm::giveKeys(*written);
    });
    if (!place.isNewGroup) {
        Move(page, place.group);
        return;
    }
    // The only tab there is needs no other group.
    if (GroupOf(page)->count() == 1 && count() == 1)
        return;
    // The direction can change only while there is one group; PlaceAt() offers no other one later.
    if (count() == 1)
        SetHorizSplit(place.isHorizSplit);
    // At group 1, the left edge gives the number 1 and pushes that group on; the right or lower
    // edge gives 2.
    MoveToNewWorkspace(page, indexOf(place.group) + !place.isBefore);
}
