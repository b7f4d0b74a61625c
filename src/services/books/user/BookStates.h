#pragma once

#include "base/Sqlite.h"

#include <QString>

#include <optional>
#include <vector>

/// How a user book is told from others, and its later states from earlier ones, on whatever computer they were written.
namespace LMUserBook
{

/// Tells the present user from others, without his name. Empty when he has none.
QString GetSignOfUser();

/// What tells the text of a book from that of others, whatever has become of its file. The file is only read. Throws a
/// std::exception when it can't be.
QString GetFingerprint(const QString& database);

/// Whether a book is an earlier state of another one: each of its items stands there in its place, with all its words,
/// though somebody may have written on. Both files are only read. Throws a std::exception when one can't be.
bool IsEarlierState(const QString& database, const QString& later);

/// What tells this state of a book from all others, which GetRunsSince() finds again in later ones. Empty when the book
/// has not been changed since they are told apart: then it is its fingerprint. The file is only read. Throws a
/// std::exception when it can't be.
QString GetState(const QString& database);

/// The book says what it said in that state, so it is in that state again.
void ReturnToState(const QString& database, const QString& state);

/// A part of a book's history. Its name is nowhere else: books that have it were one until then.
struct Run {
    QString name;
    int changes; ///< 0 for what the book said before its changes were counted; less where it came into another library
    bool isArrival() const { return changes < 0; }
    QString writer() const; ///< see GetSignOfUser()
};

/// From the first to the last. Of a book that was never changed, its fingerprint alone. Throws a std::exception when it
/// can't be read.
std::vector<Run> GetRuns(const QString& database);
/// Those in which something has come since the book was in that state. Nothing when it never was, or nobody can tell.
std::optional<std::vector<Run>> GetRunsSince(const QString& database, const QString& state);

/// Whether the book has that state of itself behind it, so that nobody misses the other file.
bool GoesOnFrom(const QString& database, sqlite3x::sqlite3_connection& state);

/// The book has come into a library: what is written here is told from what those write from whom it came. Where it
/// takes the place of a former one, that had come before.
void NoteArrival(const QString& database, const QString& former = {});

/// What was a copy is a book of its own from now on.
void ForgetRuns(const QString& database);

/// Whether a book still has all items of a former state, whatever they say now.
bool HasItemsOf(const QString& database, const QString& former);

/// How often somebody has written in the book: of a book and its safety copy, the one with more has what was written
/// last. 0 when nobody can tell.
std::uint32_t CountChanges(const QString& database);

/// Each run of changes has a name that is nowhere else: a book that has it goes on from there. It ends when somebody
/// else may have written in the book.
class BookHistory
{
public:
    explicit BookHistory(sqlite3x::sqlite3_connection& database)
        : m_database(database)
    {
    }

    /// Within the change that comes next. What the book said before is kept, for copies that were given away by then.
    void begin();
    void noteChange();
    void interrupt() { m_run.clear(); }

private:
    sqlite3x::sqlite3_connection& m_database;
    QString m_run;
};

} // namespace LMUserBook
