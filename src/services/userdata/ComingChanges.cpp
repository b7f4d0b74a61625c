/*
 * Queues database changes and stores them on one writer thread, while a copy in memory can already
 * show them to readers. Make() and Add() fill the queue, Start() sets write() going, and that
 * fetches batches with take() until none is left; then the copy goes and reads fall back to the
 * file. m_turn guards the queue and m_isWriting, and is taken before the lock of a copy.
 */
#include "userdata/ComingChanges.h"

#include "base/DatabaseCopy.h"
#include "base/DatabaseOwner.h"

#include <QElapsedTimer>

#include <sqlite3.h>

#include <algorithm>
#include <iterator>
#include <utility>

namespace lm
{

namespace
{

constexpr int quick = 100;                         ///< milliseconds that a reader doesn't notice
constexpr std::chrono::milliseconds patience(200); ///< with a file that lies far away

bool doAndCount(const ComingChanges::Change& change, ComingChanges::Connection& database,
                ComingChanges::Outcome& outcome)
{
    sqlite3* const handle = database.handle();
    // SQLite remembers the last row id of a connection, so without this a change that inserts
    // nothing would report the row of an earlier one.
    sqlite3_set_last_insert_rowid(handle, 0);
    // The counter runs on for the whole connection: 40 before and 43 after make 3 rows.
    const std::int64_t before = sqlite3_total_changes64(handle);
    const bool isDone = change.work(database);
    outcome = {sqlite3_total_changes64(handle) - before, sqlite3_last_insert_rowid(handle)};
    return isDone;
}

/// Null when there was nothing to do.
std::optional<ComingChanges::Outcome> doWhole(const ComingChanges::Change& change, ComingChanges::Connection& copy)
{
    sqlite3x::sqlite3_txn transaction(copy);
    ComingChanges::Outcome outcome;
    if (!doAndCount(change, copy, outcome))
        return {};
    transaction.commit();
    return outcome;
}

} // namespace

void ComingChanges::Change::Repeat(Connection& database) const
{
    Outcome now;
    // A change from Add() gets no outcome there, so only false fails it. With {1, 57} from the
    // copy, {1, 58} from the disk throws, as someone may already use 57.
    if (!doAndCount(*this, database, now) || (outcome && now != outcome))
        throw std::runtime_error("another program has changed it at the same moment. Look at what you did last");
}

// --- the copy

std::shared_ptr<ComingChanges::Copy> ComingChanges::getCopy() const
{
    const std::lock_guard lock(m_copyLock);
    return m_copy;
}

void ComingChanges::setCopy(std::shared_ptr<Copy> copy)
{
    const std::lock_guard lock(m_copyLock);
    m_copy.swap(copy);
}

/// Null where nobody needs one, or none can be made.
std::shared_ptr<ComingChanges::Copy> ComingChanges::makeCopy()
{
    std::shared_ptr<Copy> copy = getCopy();
    // Clearing the flag keeps a failed attempt from being repeated until measure() finds the disk
    // slow again; success sets it back below.
    if (copy || !m_isSlow.exchange(false))
        return copy;
    try {
        Connection file(m_path, Connection::Access::existing);
        const sqlite3x::sqlite3_txn nobodyWrites(file);
        copy = std::make_shared<Copy>();
        if (!copyToMemory(file, copy->database, patience))
            return nullptr;
        copy->database.execute("pragma foreign_keys = on");
        // The file lacks what still waits in the queue, so the copy gets it here, in order.
        for (const Change& change : m_changes)
            doWhole(change, copy->database);
    } catch (const std::exception&) {
        return nullptr; // whoever changes the file tells why
    }
    setCopy(copy);
    m_isSlow = true;
    return copy;
}

bool ComingChanges::Read(const std::function<void(Connection&)>& work) const
{
    // Sharing ownership keeps the copy alive here even if the writer drops it meanwhile.
    const std::shared_ptr<Copy> copy = getCopy();
    if (!copy)
        return false;
    const std::lock_guard lock(copy->lock);
    try {
        work(copy->database);
        return true;
    } catch (const std::exception&) {
        return false; // the file tells why
    }
}

// --- changes

std::optional<bool> ComingChanges::Make(Change change)
{
    const std::lock_guard turn(m_turn);
    const std::shared_ptr<Copy> copy = makeCopy();
    if (!copy)
        return {};
    const std::lock_guard lock(copy->lock);
    try {
        change.outcome = doWhole(change, copy->database);
        if (!change.outcome)
            return false;
    } catch (const std::exception&) {
        return {};
    }
    m_changes.push_back(std::move(change));
    return true;
}

void ComingChanges::Add(Change change)
{
    const std::lock_guard turn(m_turn);
    if (const std::shared_ptr<Copy> copy = getCopy()) {
        const std::lock_guard lock(copy->lock);
        try {
            doWhole(change, copy->database);
        } catch (const std::exception& error) {
            return change.then(explain(error, m_path)); // else it would take others with it
        }
    }
    m_changes.push_back(std::move(change));
}

void ComingChanges::Start()
{
    const std::lock_guard turn(m_turn);
    if (m_changes.empty() || m_isWriting)
        return;
    // Stays true until take() finds the queue empty, so another Start() begins no second run: the
    // loop in write() picks up what has been added.
    m_isWriting = true;
    m_writer.start([this] { write(); });
}

void ComingChanges::Finish()
{
    Start();
    m_writer.waitForDone();
}

void ComingChanges::ChangeFile(const std::function<void()>& work)
{
    std::unique_lock turn(m_turn);
    while (m_isWriting || !m_changes.empty()) {
        // take() needs the turn on the writer's thread, so waiting with it held would never end.
        // Others may add changes meanwhile, hence the loop.
        turn.unlock();
        Finish();
        turn.lock();
    }
    measure(work);
}

void ComingChanges::measure(const std::function<void()>& work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    m_isSlow = timer.elapsed() > quick;
}

/// Those that are next; the file has all when there are none.
std::vector<ComingChanges::Change> ComingChanges::take()
{
    const std::lock_guard turn(m_turn);
    m_isWriting = !m_changes.empty();
    // Comes before the queue is emptied, since makeCopy() replays it: a copy made afterwards would
    // lack the very changes being written.
    if (m_isWriting)
        makeCopy();
    else
        setCopy(nullptr);
    return std::exchange(m_changes, {});
}

void ComingChanges::write()
{
    for (std::vector<Change> changes; !(changes = take()).empty();) {
        QString problem;
        measure([&] { problem = m_write(m_path, changes); });
        if (!problem.isEmpty()) {
            const std::lock_guard turn(m_turn);
            std::ranges::move(std::exchange(m_changes, {}), std::back_inserter(changes)); // they build on these
            // It shows changes that the disk didn't take.
            setCopy(nullptr);
        }
        for (const Change& change : changes)
            change.then(problem);
    }
}

} // namespace lm
