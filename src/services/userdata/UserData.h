#pragma once

#include "base/DatabaseOwner.h"
#include "base/Sqlite.h"
#include "userdata/ComingChanges.h"

#include <QTimer>

#include <functional>
#include <mutex>
#include <type_traits>
#include <vector>

namespace lm
{

/// Runs one statement. True when it added, changed or deleted something.
template <class... Values>
bool changeRows(sqlite3x::sqlite3_connection& database, std::string_view sql, const Values&... values)
{
    sqlite3x::sqlite3_statement(database, sql).bind_all(values...).execute();
    return database.changes() > 0;
}

/// One owner's way to "userdata.db3", which notes, reading plans, feeds and saved searches share. Each owner has a
/// connection of its own; any thread may use it. What is stored survives a killed program and a power cut.
///
/// While the file can't be used there is nothing to read, and every change fails. One that a full disk, another
/// program or missing rights kept from being opened is opened as soon as that has passed.
class UserDataStore : public DatabaseOwner
{
    Q_OBJECT

public:
    UserDataStore();
    ~UserDataStore() override;

    /// Makes the file when there is none, and brings the tables of all owners up to date. When this fails the file
    /// stays as it is, and GetProblem() tells the user why. For another program that holds it one waits some seconds.
    bool Open(const QString& path, bool waits = true);
    void Close();
    /// Waits until all is stored that anybody has changed in this program.
    void Finish() const;
    static void Finish(const QString& path);
    bool IsOpen() const;
    QString GetPath() const;
    /// Throws when another file lies at the path now, or none.
    void RequireFileInPlace() const;
    /// As backUpUserData() of the open file, whatever has become of its drive or its folder since.
    QString BackUp(const QString& backup) const;
    /// A sentence for the user about what failed last; empty after a good start.
    QString GetProblem() const;

signals:
    /// Everything may have changed: the store has just been opened, perhaps on a restored backup.
    void opened();

protected:
    using Connection = sqlite3x::sqlite3_connection;

    /// What `work` reads from the database; an empty answer when it can't.
    template <class Work>
    auto read(Work work) const
    {
        std::invoke_result_t<Work, Connection&> result{};
        tryRead([&](Connection& database) { result = work(database); });
        return result;
    }
    /// Does `work` as a whole or not at all. False when it failed, of which the user is told, or when `work` itself
    /// found nothing to do. It may be done twice: where the disk is slow, others read the change in memory before it is
    /// stored.
    bool change(const std::function<bool(Connection&)>& work, bool isTold = true);
    /// The same for what the reader does while he reads: the window's thread doesn't wait for a slow disk. Should it
    /// refuse the change later, he is told, and everybody reads anew what there is. `work` owns all that it uses.
    bool changeWhileReading(std::function<bool(Connection&)> work);
    /// The same a moment later and on a thread, for what nobody waits to see. Changes keep the order of their calls.
    /// `then` gets a sentence for the user about what went wrong, if anything did; the store is then opened again as
    /// soon as there is room. An owner whose own members are used there calls Finish() at his end.
    void changeSoon(std::function<void(Connection&)> work, std::function<void(const QString& problem)> then = {});
    /// For a change that the program makes by itself, whenever the store has been opened: when a full disk has kept it
    /// from that, the store is opened again as soon as there is room.
    void WaitForRoom() const;

private:
    void tryRead(const std::function<void(Connection&)>& work) const;
    bool changeFile(const std::function<bool(Connection&)>& work, QString& problem);
    static bool tryChange(Connection& database, const QString& path, const std::function<bool(Connection&)>& work,
                          QString& problem);
    static QString write(const QString& path, const std::vector<ComingChanges::Change>& changes);
    static ComingChanges& comingTo(const QString& path);

    mutable std::mutex m_mutex;
    mutable Connection m_database;
    mutable QString m_problem = tr("The notes, bookmarks and reading plans are closed.");
    QString m_path;
    mutable bool m_isLost = false; ///< it couldn't be read the last time
    mutable QTimer m_waitForRoom;
    ComingChanges* m_coming = nullptr; ///< to the path
    QTimer m_comingTimer;
};

} // namespace lm
