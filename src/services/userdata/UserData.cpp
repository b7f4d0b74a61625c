/*
 * Keeps one SQLite file of user data open behind m_mutex and runs reads and transactions on it. A
 * change is either waited for, or queued in a ComingChanges that stores on the same path share;
 * after a short pause the queue is handed to write, which puts it into the file over a second
 * connection. A failed attempt is repeated once if the connection was dead and could be opened
 * again; otherwise its explanation becomes the problem text. Queued changes must be finished
 * before the file is switched, closed or copied.
 */
#include "userdata/UserData.h"

#include "base/DatabaseCopy.h"
#include "base/DatabasePlace.h"
#include "userdata/UserDataBackup.h"
#include "userdata/UserDataFile.h"

#include <QScopeGuard>
#include <QThread>

#include <sqlite3.h>

#include <future>
#include <map>

using sqlite3x::database_error;
using Connection = sqlite3x::sqlite3_connection;

namespace lm
{

namespace
{

constexpr int writersPatience = 1000;
constexpr int moment = 300; ///< in which windows read what has just changed

/// Another program may have the file for minutes. The reader is told so, and goes on meanwhile; his texts wait.
void beginChange(Connection& database)
{
    // The shorter wait holds for this one statement: a usual 5000 ms becomes 1000, while 0 stays
    // 0. The guard puts the old value back even when begin throws. An immediate begin takes the
    // write lock at once, so a busy file fails here, before any work has run.
    const int usual = database.execute_int("pragma busy_timeout"); // 0 where waiting is no use
    const auto restore = qScopeGuard([&] { sqlite3_busy_timeout(database.handle(), usual); });
    sqlite3_busy_timeout(database.handle(), std::min(usual, writersPatience));
    database.execute("begin immediate");
}

/// By what may pass: a full disk, another program, or its rights.
bool isHeldUp(const QString& path)
{
    if (isDiskFull(path))
        return true;
    try {
        // Only a probe: the temporary connection ends with the statement, and its open transaction
        // is rolled back with it.
        Connection(path, Connection::Access::existing).execute("begin immediate");
        return false;
    } catch (const database_error& error) {
        // Damage does not pass by itself, so waiting for it would be endless.
        return error.reason() != database_error::Reason::damaged;
    }
}

/// Whether what has failed can be done now.
bool reconnect(Connection& database, const QString& path, const std::exception& failure)
{
    if (!isConnectionDead(database, failure))
        return false;
    database.close();
    return openUserData(database, path).isEmpty();
}

} // namespace

// --- one owner

UserDataStore::UserDataStore()
{
    // Each start begins the interval anew, so changes close together are written together: with
    // starts at 0, 200 and 400 ms it fires at 700.
    m_comingTimer.setSingleShot(true);
    m_comingTimer.setInterval(moment);
    connect(&m_comingTimer, &QTimer::timeout, this, [this] { m_coming->Start(); });
    m_waitForRoom.setInterval(userDataPatience);
    // Repeats until nothing holds the file up. Open then stops the timer, and WaitForRoom starts
    // it again only if there is still something to wait for.
    connect(&m_waitForRoom, &QTimer::timeout, this, [this] {
        if (!isHeldUp(m_path))
            Open(m_path);
    });
}

UserDataStore::~UserDataStore()
{
    Finish();
}

bool UserDataStore::Open(const QString& path, bool waits)
{
    // Must come before the lock: write calls RequireFileInPlace on the owner, which takes the same
    // mutex.
    Finish();
    {
        const std::lock_guard lock(m_mutex);
        m_coming = &comingTo(path);
        m_database.close();
        m_path = path;
        m_problem = openUserData(m_database, path, waits ? userDataPatience : 0);
    }
    m_waitForRoom.stop();
    const bool isOpen = IsOpen();
    if (isOpen)
        emit opened();
    else
        WaitForRoom();
    return isOpen;
}

void UserDataStore::WaitForRoom() const
{
    if (isHeldUp(m_path))
        m_waitForRoom.start();
}

QString UserDataStore::BackUp(const QString& backup) const
{
    Finish();
    const std::lock_guard lock(m_mutex);
    Connection closed;
    // Without an open database an unopened connection is passed, and the path alone tells which
    // file is meant.
    return backUpUserData(m_database.is_open() ? m_database : closed, m_path, backup);
}

void UserDataStore::Close()
{
    Finish();
    // Otherwise the timer could open the file again after it was closed.
    m_waitForRoom.stop();
    const std::lock_guard lock(m_mutex);
    m_database.close();
    m_problem = tr("The notes, bookmarks and reading plans are closed.");
}

bool UserDataStore::IsOpen() const
{
    const std::lock_guard lock(m_mutex);
    return m_database.is_open();
}

QString UserDataStore::GetPath() const
{
    const std::lock_guard lock(m_mutex);
    return m_path;
}

void UserDataStore::RequireFileInPlace() const
{
    const std::lock_guard lock(m_mutex);
    requireFileInPlace(m_database);
}

QString UserDataStore::GetProblem() const
{
    const std::lock_guard lock(m_mutex);
    return m_problem;
}

void UserDataStore::tryRead(const std::function<void(Connection&)>& work) const
{
    QString problem;
    {
        const std::lock_guard lock(m_mutex);
        // Where the coming changes can serve the read themselves, the file is not touched.
        if (!m_database.is_open() || m_coming->Read(work))
            return;
        for (bool isAgain = false;; isAgain = true) {
            try {
                // Thrown so that a connection cut off takes the same way through reconnect as a
                // failed read. The work may therefore run twice and must not build on what a first
                // run left.
                if (m_database.is_cut_off())
                    throw std::runtime_error("its disk was away");
                work(m_database);
                m_isLost = false;
                return;
            } catch (const std::exception& error) {
                if (!isAgain && reconnect(m_database, m_path, error))
                    continue;
                problem = m_problem = explainTrouble(error, m_path);
                // Its disk may come back while nobody reads.
                const auto* const refusal = dynamic_cast<const database_error*>(&error);
                // Only the first such failure starts the timer; a successful read resets m_isLost.
                // The start goes through invokeMethod because a read may come from another thread,
                // and a QTimer must be started in its own.
                if (refusal && refusal->reason() == database_error::Reason::other && !std::exchange(m_isLost, true))
                    QMetaObject::invokeMethod(&m_waitForRoom, qOverload<>(&QTimer::start));
                break;
            }
        }
    }
    tellOnce(problem);
}

bool UserDataStore::change(const std::function<bool(Connection&)>& work, bool isTold)
{
    QString problem;
    std::promise<QString> answer;
    const auto then = [&answer](const QString& trouble) { answer.set_value(trouble); };
    // No value means the change was not taken, so it goes straight to the file. False means the
    // work declined, and there is nothing to wait for. With true the writing starts at once, and
    // this blocks until the answer comes; an empty one is success.
    const std::optional<bool> isMade =
        IsOpen() ? m_coming->Make({.owner = this, .work = work, .then = then}) : std::nullopt;
    bool isDone = isMade.value_or(false);
    if (!isMade) {
        isDone = changeFile(work, problem);
    } else if (isDone) {
        m_coming->Start();
        problem = answer.get_future().get();
        isDone = problem.isEmpty();
    }
    if (!problem.isEmpty()) {
        const std::lock_guard lock(m_mutex);
        m_problem = problem;
    }
    // Sent after the lock is released, as a listener that calls GetProblem would otherwise block
    // on it.
    if (!problem.isEmpty() && isTold)
        emit failed(problem);
    return isDone;
}

bool UserDataStore::changeFile(const std::function<bool(Connection&)>& work, QString& problem)
{
    bool isDone = false;
    const auto change = [&] {
        const std::lock_guard lock(m_mutex);
        // For a closed database the stored reason is kept, since tryChange returns false there
        // without setting one.
        problem = m_database.is_open() ? QString() : m_problem;
        isDone = tryChange(m_database, m_path, work, problem);
    };
    m_coming ? m_coming->ChangeFile(change) : change();
    return isDone;
}

// False with an empty problem means that the work declined and was rolled back; with a text, that
// something failed. The work can run a second time after a reconnect, but undo has taken back the
// first run.
bool UserDataStore::tryChange(Connection& database, const QString& path, const std::function<bool(Connection&)>& work,
                              QString& problem)
{
    for (bool isAgain = false;; isAgain = true) {
        try {
            // Whoever was told that it can't be written may have seen to that.
            if (database.is_open() && sqlite3_db_readonly(database.handle(), "main") && canWriteDatabase(path)) {
                // A connection opened read-only stays so, hence the new one.
                database.close();
                problem = openUserData(database, path);
            }
            if (!database.is_open())
                return false;
            requireFileInPlace(database);
            beginChange(database);
            const bool isDone = work(database);
            database.execute(isDone ? "commit" : "rollback");
            return isDone;
        } catch (const std::exception& error) {
            undo(database);
            if (!isAgain && reconnect(database, path, error))
                continue;
            problem = explainTrouble(error, path);
            return false;
        }
    }
}

// Returns what the work answered without waiting for the disk. A later failure arrives through
// failed, followed by opened from the event loop of the store's thread.
bool UserDataStore::changeWhileReading(std::function<bool(Connection&)> work)
{
    // There the reader is told at once.
    if (!IsOpen() || QThread::currentThread() != thread() || isDiskFull(m_path))
        return change(work);
    const auto then = [this](const QString& problem) {
        if (problem.isEmpty())
            return;
        emit failed(problem);
        QMetaObject::invokeMethod(this, &UserDataStore::opened, Qt::QueuedConnection);
    };
    // The work is copied, not moved, because change still needs it if it isn't taken here.
    const std::optional<bool> isMade = m_coming->Make({.owner = this, .work = work, .then = then});
    if (!isMade)
        return change(work);
    m_comingTimer.start();
    return *isMade;
}

void UserDataStore::changeSoon(std::function<void(Connection&)> work, std::function<void(const QString&)> then)
{
    if (!IsOpen())
        return;
    m_coming->Add({.owner = this,
                   .work =
                       [work = std::move(work)](Connection& database) {
                           work(database);
                           return true;
                       },
                   .then =
                       [this, then = std::move(then)](const QString& problem) {
                           // WaitForRoom starts a timer, so it is run in that timer's thread.
                           if (!problem.isEmpty())
                               QMetaObject::invokeMethod(&m_waitForRoom, [this] { WaitForRoom(); });
                           if (then)
                               then(problem);
                       }});
    m_comingTimer.start();
}

ComingChanges& UserDataStore::comingTo(const QString& path)
{
    static std::mutex opening;
    static auto* const all = new std::map<QString, ComingChanges>; // whoever closes last still needs it
    const std::lock_guard lock(opening);
    // An existing entry is returned unchanged. Entries of a map stay where they are when others
    // are added, so the pointers kept in m_coming remain valid.
    return all->try_emplace(path, path, write).first->second;
}

void UserDataStore::Finish() const
{
    if (m_coming)
        m_coming->Finish();
}

void UserDataStore::Finish(const QString& path)
{
    comingTo(path).Finish();
}

/// With a connection of its own, so that nobody who reads waits.
QString UserDataStore::write(const QString& path, const std::vector<ComingChanges::Change>& changes)
{
    QString problem;
    try {
        // Needs at least one change. It throws before a second connection is opened if the owner's
        // file is no longer in place.
        changes.front().owner->RequireFileInPlace();
        Connection database;
        problem = openUserData(database, path);
        // The whole batch is one transaction: if the third of five changes throws, the first two
        // are undone as well, and one problem is returned for all.
        const auto work = [&changes](Connection& target) {
            for (const ComingChanges::Change& change : changes)
                change.Repeat(target);
            return true;
        };
        if (problem.isEmpty())
            tryChange(database, path, work, problem);
    } catch (const std::exception& error) {
        problem = explainTrouble(error, path);
    }
    return problem;
}

} // namespace lm
