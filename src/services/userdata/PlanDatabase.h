#pragma once

#include "userdata/UserData.h"

#include "locations/BibleReference.h"
#include "locations/Ids.h"

#include <optional>
#include <vector>

class CLMBookMap;

/// Reading plans: which passages to read on which day, and which have been read.
namespace LMDRP
{

struct _sDuration {
    std::uint32_t PKID = 0;
    int DAYS = 0;
    std::string DESCRIPTION;
};

struct _sPlan {
    std::uint32_t PKID = 0;
    std::string NAME;
    QDate STARTDATE;       ///< invalid until the plan's schedule is first asked for
    lm::BookId SOURCEBOOK; ///< the Bible to read it in; 0 is the default one
};

/// A part of the Bible that is read from beginning to end, beside the other segments of the plan.
struct _sScheduleSegment {
    std::uint32_t PKID = 0;
    std::string NAME;
    BCVRange RANGE; ///< of whole books
};

/// One reading.
struct _sScheduleItem {
    std::uint32_t PKID = 0;
    int SEGMENT = 0; ///< counts from 1
    QDate STARTDATE;
    int PARTOFTHEDAY = 0; ///< 1 in the morning, 2 in the evening, 0 at any time
    BCVRange RANGE;
    bool READ = false;
    int READPART = 0; ///< of a whole day: the only part of it that was read, when it still had two
};

struct CLMPlanSchedule {
    _sPlan plan;
    std::vector<_sScheduleSegment> segments;
    std::vector<_sScheduleItem> items; ///< by day, part of the day and segment
};

class CLMPlanDatabase : public lm::UserDataStore
{
    Q_OBJECT

public:
    /// Readings are worked out with the map, which has to outlive this.
    explicit CLMPlanDatabase(const CLMBookMap& map);

    /// The longest first.
    std::vector<_sDuration> GetDurations() const;
    std::vector<_sPlan> GetPlansByDuration(const _sDuration& duration) const;
    std::optional<_sPlan> GetPlan(std::uint32_t plan) const;
    std::vector<_sScheduleSegment> GetSegments(std::uint32_t plan) const;
    /// How long it takes; 0 when there is no such plan.
    int GetDays(std::uint32_t plan) const;

    /// Stores the name, the first day and the source book. The readings move with the first day.
    bool UpdatePlan(const _sPlan& plan);
    /// For the plans that came with the program.
    bool SetSystemPlansSourceBook(lm::BookId book);

    /// Worked out and stored when the plan is first asked for, which then begins today. Days are split into morning and
    /// evening, or joined again, as the caller wants them; what has been read stays read. Nothing when there is no such
    /// plan.
    std::optional<CLMPlanSchedule> CreateSchedule(std::uint32_t plan, bool isMorningEvening);
    bool SetItemsRead(const std::vector<std::uint32_t>& items, bool read);

signals:
    /// A plan was given another name, first day or book.
    void planChanged(std::uint32_t plan);

private:
    const CLMBookMap& m_map;
};

} // namespace LMDRP
