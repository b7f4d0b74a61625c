#pragma once

#include "locations/Location.h"

#include <QDateTime>
#include <QObject>

#include <functional>
#include <map>
#include <vector>

/// What the user did to get somewhere.
enum CLMHistoryType : std::int32_t {
    htOpenBook = 0,
    htOpenUserBook = 1,
    htActivateBook = 2,
    htVerse = 3,
    htWord = 4,
    htDate = 5,
    htStrong = 7,
    htBook = 8, ///< chose a section in a table of contents
    htSection = 17,
    htOpenReadingPlan = 19,
    htReadingPlanDate = 20,
    htOpenGospels = 21,
    htGospel = 22,
    htParallelVerse = 23,
    htOpenParallel = 24,
};

struct CLMHistoryEvent {
    std::int32_t m_lType = -1;
    CLMLocationPtr m_location = {};
    std::string m_subject = {};   ///< of a section, which may have another key when the book is printed anew
    QString m_address = {};       ///< what the user reads; left empty, it is made from the location
    std::int32_t m_lPlanId = -1;  ///< of a reading plan
    std::int32_t m_lSequence = 0; ///< given when the event is recorded
    QDateTime m_time = {};        ///< likewise
    bool m_isClosed = false;      ///< he was there when the book was closed

    QString GetName() const { return GetTypeName(m_lType); }
    static QString GetTypeName(std::int32_t type);
};

/// Where the user has been since the program started, oldest first.
class CLMHistoryManager : public QObject
{
    Q_OBJECT

public:
    /// Goes to an event's place again. False when there is no way back; the event then stays in the list.
    using Replay = std::function<bool(const CLMHistoryEvent&)>;

    CLMHistoryManager();
    /// For a type of one's own.
    void SetReplay(std::int32_t type, Replay replay) { m_replays[type] = std::move(replay); }

    void AddEvent(CLMHistoryEvent event);
    const std::vector<CLMHistoryEvent>& GetEvents() const { return m_events; }
    const CLMHistoryEvent* GetEventBySequence(std::int32_t sequence) const;
    bool RemoveEvent(std::int32_t sequence);
    void Clear();

    /// Goes there again, and moves the event to the end of the list.
    bool ReplayEvent(std::int32_t sequence);

signals:
    void eventAdded(const CLMHistoryEvent& event);
    /// Events were removed.
    void changed();

private:
    std::vector<CLMHistoryEvent> m_events;
    std::map<std::int32_t, Replay> m_replays;
    std::int32_t m_lNextSequence = 1;
    bool m_isReplaying = false;
};
