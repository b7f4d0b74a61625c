#pragma once

#include "base/Sqlite.h"

#include <QString>
#include <QThreadPool>

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

namespace lm
{

class UserDataStore;

/// Changes of a database on their way to the disk, in the order in which they were made. Some disks take seconds for
/// each, and nobody can read the file meanwhile. So until it has them, a copy in memory does, which all read.
///
/// Any thread may call.
class ComingChanges
{
public:
    using Connection = sqlite3x::sqlite3_connection;

    /// How many rows a change touched, and the number of the last new one.
    using Outcome = std::pair<std::int64_t, std::int64_t>;
    struct Change {
        const UserDataStore* owner; ///< is there until Finish()
        /// Done in the copy and on the disk, as a whole or not at all. False when there was nothing to do.
        std::function<bool(Connection&)> work;
        /// Told on a thread why it couldn't be stored; empty when it was.
        std::function<void(const QString& problem)> then;
        /// What the reader or a later change may know by now. The disk has to get the same.
        std::optional<Outcome> outcome{};

        /// Throws when another program was quicker, and the outcome is another one.
        void Repeat(Connection& database) const;
    };
    /// Stores all of them or none, and answers why it couldn't.
    using Writer = std::function<QString(const QString& path, const std::vector<Change>& changes)>;

    ComingChanges(QString path, Writer write)
        : m_path(std::move(path))
        , m_write(std::move(write))
    {
        m_writer.setMaxThreadCount(1);
    }

    /// Does it in the copy, where all see it at once, and stores it after Start(). Null when the file itself has to be
    /// changed: its disk is quick, or it can't be written just now.
    std::optional<bool> Make(Change change);
    /// Stores it after Start().
    void Add(Change change);
    void Start();
    /// Waits until all is stored.
    void Finish();
    /// Changes the file itself, when it has all that was made before.
    void ChangeFile(const std::function<void()>& work);
    /// False when there is no copy: the file has it all.
    bool Read(const std::function<void(Connection&)>& work) const;

private:
    struct Copy {
        std::mutex lock;
        Connection database;
    };
    std::shared_ptr<Copy> getCopy() const;
    void setCopy(std::shared_ptr<Copy> copy);
    std::shared_ptr<Copy> makeCopy();
    std::vector<Change> take();
    void write();
    void measure(const std::function<void()>& work);

    const QString m_path;
    const Writer m_write;
    std::recursive_mutex m_turn; ///< of whoever makes a change
    std::vector<Change> m_changes;
    bool m_isWriting = false;
    std::atomic<bool> m_isSlow = true; ///< the disk, until it has shown that it isn't
    mutable std::mutex m_copyLock;
    std::shared_ptr<Copy> m_copy;
    QThreadPool m_writer;
};

} // namespace lm
