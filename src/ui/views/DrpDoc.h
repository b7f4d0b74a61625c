#pragma once

#include "userdata/PlanDatabase.h"
#include "views/ContentsWindow.h"
#include "views/PageDocument.h"
#include "views/ReadingPlace.h"

class CLMDrpTree;
namespace LM
{
class CLMGlobalObjects;
}

namespace lm
{

/// The text of a reading. Shown again, it has the same lines in sight.
class ReadingPage : public CLMHtmlView
{
public:
    void Navigate(const std::string& url) override;
    bool ShowsBible() const override { return true; }
    void ReadingPlaceChanged(const std::string& place) override { m_place.Note(place); }
    std::string GetReadingPlace() override { return m_place.Get(); }
    void SetReadingPlace(std::string place) { m_place.Set(std::move(place)); }

private:
    ReadingPlace m_place{*this};
};

/// The window of a reading plan: a tool bar, the schedule at the left, and the reading.
class ReadingPlanWindow : public ContentsWindow
{
public:
    explicit ReadingPlanWindow(LM::CLMGlobalObjects& services);

    ReadingPage* page() const { return m_page; }
    CLMDrpTree* schedule() const { return m_schedule; }

    void SetReadingPlace(const std::string& place) override;
    std::string GetReadingPlace() const override { return m_page->GetReadingPlace(); }

private:
    ReadingPlanWindow(CLMDrpTree* schedule, ReadingPage* page);

    CLMDrpTree* m_schedule;
    ReadingPage* m_page;
};

} // namespace lm

/// The active reading plan, opened at today's reading.
class CLMDrpDoc : public lm::PageDocument
{
    Q_OBJECT

public:
    explicit CLMDrpDoc(LM::CLMGlobalObjects& services);

    void OnOpenDocument(const QString& path) override;
    /// False when there is none; the window then stays as it is.
    bool OpenActivePlan();

    /// Shows a reading, whatever the user's mode for following others is.
    void OnSync(const CLMLocationPtr& location, bool force) override;
    /// Without an address: the next start opens at the reading of its own day.
    std::optional<CLMStudyViewEntry> CreateStudyViewEntry() const override;
    /// The day: each has a sheet of its own.
    QString GetPaperTitle() const override;
    void Refresh() override;

    bool BuildContextMenu(QMenu& menu) override;
    bool BuildTaskMenu(QMenu& menu) override;

protected:
    void FollowPage(const std::string& url) override;

private:
    explicit CLMDrpDoc(lm::ReadingPlanWindow* window, LM::CLMGlobalObjects& services);

    void AddPlanCommands();
    lm::BookId defaultBible() const;
    void LoadPlan(const LMDRP::_sPlan& plan);
    void SayWhyNothingIsRead();
    void FollowLink(const QString& address);
    bool IsEmpty() const;

    LM::CLMGlobalObjects& m_services;
    lm::ReadingPlanWindow* m_window;
    std::uint32_t m_plan = 0;
    lm::BookId m_bible;           ///< the default one when the plan was loaded
    bool m_isNewSchedule = false; ///< its first reading is to come; the way back leads to no other schedule
};
