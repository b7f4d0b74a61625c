/*
 * Reads, changes and generates the schedules of reading plans in an SQLite database. The public
 * methods pass lambdas to read(), change() or changeWhileReading(), and the helpers above them
 * work on the connection that these supply. CreateSchedule() ties them together: it returns the
 * stored schedule if that is complete and of the wanted form, and otherwise has writeItems() make
 * a new one and loads it again. The table counts days from the start of the plan and names
 * segments by key, while the loaded items have dates and the position of their segment, from 1;
 * readItems() and writeItems() must agree on this.
 */
#include "userdata/PlanDatabase.h"

#include "userdata/Readings.h"

#include "locations/Versification.h"

#include <map>
#include <set>

using namespace sqlite3x;
using lm::changeRows;

namespace LMDRP
{

namespace
{

using Connection = sqlite3_connection;

// The segments, the verses asked of the map and the stored readings all use this one, so that
// their numbers fit together.
const std::string numbering = "KJV";

// The condition becomes part of the SQL as it stands, so values belong in the parameters. A
// missing or unreadable STARTDATE gives an invalid QDate.
template <class... Values>
std::vector<_sPlan> readPlans(Connection& database, const std::string& condition, const Values&... values)
{
    sqlite3_statement statement(database, "select PKID, NAME, STARTDATE, SOURCEBOOK from PLAN " + condition);
    sqlite3_cursor rows = statement.bind_all(values...).execute_reader();
    std::vector<_sPlan> plans;
    while (rows.read()) {
        plans.push_back({std::uint32_t(rows.get_int(0)), rows.get_string(1),
                         QDate::fromString(rows.get_qstring(2), Qt::ISODate), lm::BookId(rows.get_int(3))});
    }
    return plans;
}

// The order by PKID is needed: the position in this list is the segment number that items carry.
// Only books are stored, so chapter and verse are 0.
std::vector<_sScheduleSegment> readSegments(Connection& database, std::uint32_t plan)
{
    sqlite3_statement statement(database,
                                "select PKID, NAME, FIRSTBOOK, LASTBOOK from SEGMENT where PLANID = ? order by PKID");
    sqlite3_cursor rows = statement.bind_all(plan).execute_reader();
    std::vector<_sScheduleSegment> segments;
    while (rows.read()) {
        const BCVRange books{BCV(rows.get_int(2), 0, 0, numbering), BCV(rows.get_int(3), 0, 0, numbering)};
        segments.push_back({std::uint32_t(rows.get_int(0)), rows.get_string(1), books});
    }
    return segments;
}

/// Those of parts that the plan doesn't have, in a damaged file, have no place in it.
std::vector<_sScheduleItem> readItems(Connection& database, const CLMPlanSchedule& schedule)
{
    // The count turns the segment's key into its position: with the keys 7, 9 and 12, an item of 9
    // gets 2.
    sqlite3_statement statement(
        database, "select PKID, (select count(*) from SEGMENT where PLANID = ITEM.PLANID and PKID <= ITEM.SEGMENTID), "
                  "DAY, PARTOFTHEDAY, TRANSLATION, B1, C1, V1, B2, C2, V2, READ from SCHEDULE_ITEM as ITEM "
                  "where PLANID = ? and SEGMENTID in (select PKID from SEGMENT where PLANID = ITEM.PLANID) "
                  "order by DAY, PARTOFTHEDAY, SEGMENTID");
    sqlite3_cursor rows = statement.bind_all(schedule.plan.PKID).execute_reader();
    std::vector<_sScheduleItem> items;
    while (rows.read()) {
        const std::string translation = rows.get_string(4);
        // Takes book, chapter and verse from three columns in a row, beginning with the given one.
        const auto verse = [&](int column) {
            return BCV(rows.get_int(column), rows.get_int(column + 1), rows.get_int(column + 2), translation);
        };
        // READ holds two things: 0 is unread, 1 is read, and 2 or 3 say that only part 1 or 2 of a
        // whole day has been read. So 3 gives READ false and READPART 2.
        items.push_back({std::uint32_t(rows.get_int(0)), rows.get_int(1),
                         schedule.plan.STARTDATE.addDays(rows.get_int(2)), rows.get_int(3),
                         BCVRange{verse(5), verse(8)}, rows.get_int(11) == 1, std::max(0, rows.get_int(11) - 1)});
    }
    return items;
}

std::optional<CLMPlanSchedule> readSchedule(Connection& database, std::uint32_t plan)
{
    const std::vector<_sPlan> plans = readPlans(database, "where PKID = ?", plan);
    if (plans.empty())
        return {};
    CLMPlanSchedule schedule{plans.front(), readSegments(database, plan), {}};
    // Comes after the plan has been loaded, because the dates of the items are counted from its
    // STARTDATE.
    schedule.items = readItems(database, schedule);
    return schedule;
}

int readDays(Connection& database, std::uint32_t plan)
{
    // The max() yields a row even when the plan or its duration is missing, and coalesce() makes
    // that 0.
    return sqlite3_statement(database, "select coalesce(max(DAYS), 0) from DURATION, PLAN "
                                       "where DURATION.PKID = DURATIONID and PLAN.PKID = ?")
        .bind_all(plan)
        .execute_int();
}

/// A damaged file may have lost some days.
bool hasAllDays(const CLMPlanSchedule& schedule, int days)
{
    // A set, so that morning and evening of a day count once: 365 days with two segments need 730
    // entries. Without a valid start date all days fall together, and a plan of several days fails
    // the check.
    std::set<std::pair<QDate, int>> found;
    for (const _sScheduleItem& item : schedule.items)
        found.emplace(item.STARTDATE, item.SEGMENT);
    return found.size() >= days * schedule.segments.size();
}

/// Replaces the readings of the plan, if any. Days that have been read stay so. False when the map knows no verses.
bool writeItems(Connection& database, const CLMPlanSchedule& schedule, const CLMBookMap& map, bool isMorningEvening)
{
    const std::uint32_t plan = schedule.plan.PKID;
    // Kept by date and segment, since the rows and their keys are about to be deleted. A whole day
    // that has been read counts as both parts, so what has been read survives a change between the
    // two forms.
    std::map<std::pair<QDate, int>, std::set<int>> partsRead;
    for (const _sScheduleItem& item : schedule.items)
        for (const int part : {1, 2})
            if (item.READ ? item.PARTOFTHEDAY == 0 || item.PARTOFTHEDAY == part : item.READPART == part)
                partsRead[{item.STARTDATE, item.SEGMENT}].insert(part);

    changeRows(database, "delete from SCHEDULE_ITEM where PLANID = ?", plan);
    const int days = readDays(database, plan);
    sqlite3_statement insert(database, "insert into SCHEDULE_ITEM (PLANID, SEGMENTID, DAY, PARTOFTHEDAY, TRANSLATION, "
                                       "B1, C1, V1, B2, C2, V2, READ) values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)");
    int number = 0;
    for (const _sScheduleSegment& segment : schedule.segments) {
        const std::vector<BCV> verses = map.GetVerses(numbering, segment.RANGE);
        // The old rows are already deleted here, so the caller has to heed the false.
        if (verses.empty())
            return false;
        int day = 0;
        // Counts like the subquery in readItems(), from 1 in the order of the keys; otherwise the
        // lookup in partsRead would miss.
        ++number;
        for (const lm::Verses ofDay : lm::splitReadings(verses, days)) {
            const std::set<int>& parts = partsRead[{schedule.plan.STARTDATE.addDays(day), number}];
            // The reverse of what readItems() decodes: no part gives 0, part 1 gives 2, part 2
            // gives 3, and both give 1.
            const int wholeDay = parts.size() == 1 ? 1 + *parts.begin() : int(!parts.empty());
            // 0 stands for a whole day, 1 and 2 for its halves.
            int part = isMorningEvening ? 1 : 0;
            for (const lm::Verses reading : lm::splitReadings(ofDay, isMorningEvening ? 2 : 1)) {
                // Skips the counting of parts, too, so the only reading of a short day gets number
                // 1. The day itself is still counted below, and later readings keep their dates.
                if (reading.empty())
                    continue;
                const BCV &first = reading.front(), &last = reading.back();
                // Only the first and last verse are stored. A half day is just read or not, 1 or
                // 0; the values 2 and 3 occur with part 0 alone.
                insert
                    .bind_all(plan, segment.PKID, day, part, numbering, first.b, first.c, first.v, last.b, last.c,
                              last.v, part ? int(parts.contains(part)) : wholeDay)
                    .execute();
                ++part;
            }
            ++day;
        }
    }
    return true;
}

} // namespace

CLMPlanDatabase::CLMPlanDatabase(const CLMBookMap& map)
    : m_map(map)
{
}

std::vector<_sDuration> CLMPlanDatabase::GetDurations() const
{
    return read([](Connection& database) {
        // The longest come first.
        sqlite3_statement statement(database, "select PKID, DAYS, DESCRIPTION from DURATION order by DAYS desc");
        sqlite3_cursor rows = statement.execute_reader();
        std::vector<_sDuration> durations;
        while (rows.read())
            durations.push_back({std::uint32_t(rows.get_int(0)), rows.get_int(1), rows.get_string(2)});
        return durations;
    });
}

std::vector<_sPlan> CLMPlanDatabase::GetPlansByDuration(const _sDuration& duration) const
{
    return read(
        [&](Connection& database) { return readPlans(database, "where DURATIONID = ? order by PKID", duration.PKID); });
}

std::optional<_sPlan> CLMPlanDatabase::GetPlan(std::uint32_t plan) const
{
    const std::vector<_sPlan> found =
        read([&](Connection& database) { return readPlans(database, "where PKID = ?", plan); });
    return found.empty() ? std::nullopt : std::optional(found.front());
}

std::vector<_sScheduleSegment> CLMPlanDatabase::GetSegments(std::uint32_t plan) const
{
    return read([&](Connection& database) { return readSegments(database, plan); });
}

int CLMPlanDatabase::GetDays(std::uint32_t plan) const
{
    return read([&](Connection& database) { return readDays(database, plan); });
}

bool CLMPlanDatabase::UpdatePlan(const _sPlan& plan)
{
    const bool isStored = change([&](Connection& database) {
        // An invalid date becomes an empty string, which nullif() stores as null; CreateSchedule()
        // then fills in the current day. A new date moves the whole schedule without touching its
        // rows, as these hold only day numbers.
        return changeRows(database,
                          "update PLAN set NAME = ?, STARTDATE = nullif(?, ''), SOURCEBOOK = ? where PKID = ?",
                          plan.NAME, plan.STARTDATE.toString(Qt::ISODate), plan.SOURCEBOOK, plan.PKID);
    });
    // Sent after change() has returned, and not when it reports false.
    if (isStored)
        emit planChanged(plan.PKID);
    return isStored;
}

bool CLMPlanDatabase::SetSystemPlansSourceBook(lm::BookId book)
{
    // Concerns all plans marked ISSYSTEM at once, and unlike UpdatePlan() sends no planChanged.
    return change([&](Connection& database) {
        return changeRows(database, "update PLAN set SOURCEBOOK = ? where ISSYSTEM", book);
    });
}

std::optional<CLMPlanSchedule> CLMPlanDatabase::CreateSchedule(std::uint32_t plan, bool isMorningEvening)
{
    const auto load = [plan](Connection& database) { return readSchedule(database, plan); };
    const std::optional<CLMPlanSchedule> stored = read(load);
    // An unknown plan returns empty here. The first item is enough to tell the form, since
    // writeItems() gives all rows of a plan the same one.
    if (!stored || (!stored->items.empty() && (stored->items.front().PARTOFTHEDAY != 0) == isMorningEvening &&
                    hasAllDays(*stored, GetDays(plan))))
        return stored;

    change([&](Connection& database) {
        // Without a date, also where a damaged file has lost it, all days would be the same one.
        changeRows(database, "update PLAN set STARTDATE = ? where PKID = ? and date(STARTDATE) is null",
                   QDate::currentDate().toString(Qt::ISODate), plan);
        // Read again after the update, because the item dates depend on STARTDATE. With the
        // undated schedule from above, all days would share one key in partsRead, and what has
        // been read would be lost.
        const std::optional<CLMPlanSchedule> dated = readSchedule(database, plan);
        return dated && writeItems(database, *dated, m_map, isMorningEvening);
    });
    // Loads whatever is stored now, whether or not the change succeeded; new rows also have new
    // keys, which SetItemsRead() needs.
    return read(load);
}

bool CLMPlanDatabase::SetItemsRead(const std::vector<std::uint32_t>& items, bool read)
{
    // Captures copies, so the lambda doesn't depend on the caller's list. It writes only 0 or 1,
    // which also replaces the 2 or 3 of a half-read day. An empty list reports false.
    return changeWhileReading([=](Connection& database) {
        sqlite3_statement update(database, "update SCHEDULE_ITEM set READ = ? where PKID = ?");
        for (const std::uint32_t item : items)
            update.bind_all(int(read), item).execute();
        return !items.empty();
    });
}

} // namespace LMDRP
