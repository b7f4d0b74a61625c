#pragma once

#include "kit/Tree.h"
#include "library/Library.h"
#include "shell/SyncObject.h"
#include "userdata/PlanDatabase.h"

#include <QElapsedTimer>

#include <map>
#include <span>

namespace LM
{
class CLMGlobalObjects;
}

/// The readings of a plan by year, month and day. Choosing one passes it on to the window that shows readings; days of
/// the past that still have something to read stand out.
class CLMDrpTree : public lm::Tree, public CLMSyncable
{
    Q_OBJECT

public:
    explicit CLMDrpTree(LM::CLMGlobalObjects& services, QWidget* parent = nullptr);
    ~CLMDrpTree() override;

    /// Opens at today, or at the first day if that is still to come; nothing is chosen once the plan has ended.
    void FillPlan(const LMDRP::_sPlan& plan);

    /// A day, a part of one, or a reading.
    bool CanToggleRead() const;
    bool IsRead() const { return CanToggleRead() && isRead(currentItem()); }
    /// With all below it.
    void ToggleRead();
    /// The day and the passage of the reading chosen last, such as "Day 60: Friday, 2008-Feb-29 (Genesis 50)".
    const QString& GetSelectedRangeText() const { return m_selectedRangeText; }

    /// Of the items with these passages, the one nearest to the last is chosen. It isn't passed on.
    void SelectPassages(const std::vector<BCVRange>& passages);

    /// Goes to the part of the chosen day that has these passages, if there is one.
    void GoToPart(const std::vector<BCVRange>& passages);

    /// Goes to a day.
    void OnSync(const CLMLocationPtr& location, bool force) override;
    /// Another day has begun.
    void moveOn(QDate before, QDate today);

signals:
    /// What CanToggleRead() and GetSelectedRangeText() answer has changed.
    void chosen();
    /// He writes words, and the keys are here.
    void typedInVain();

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void addItem(const LMDRP::_sScheduleItem& reading, int number);
    void markDays(QDate today);
    void goToDay(QDate today);
    void choose(const QTreeWidgetItem* item);
    void describe(const QTreeWidgetItem* item);
    const LMDRP::_sScheduleItem& readingOf(const QTreeWidgetItem* item) const;
    std::span<LMDRP::_sScheduleItem> readingsOf(const QTreeWidgetItem* item);
    std::vector<BCVRange> passagesOf(const QTreeWidgetItem* item);
    LMLibrary::BookPtr findBible();
    QString nameInBible(const std::vector<BCVRange>& passages) const;
    bool isRead(const QTreeWidgetItem* item) const;
    void showState(QTreeWidgetItem* item);

    LM::CLMGlobalObjects& m_services;
    LMDRP::CLMPlanSchedule m_schedule;
    std::string m_translation; ///< that the plan is read in
    std::map<QDate, QTreeWidgetItem*> m_days;
    QDate m_today;    ///< for which the tree was last marked
    QDate m_lastDate; ///< in the history
    QString m_selectedRangeText;
    QElapsedTimer m_sinceLetter;
};
