#pragma once

#include "base/Sqlite.h"

#include <QString>

#include <optional>
#include <utility>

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

/// What tells this state of a book from all others, which FindState() finds again in later ones. Empty when the book
/// has not been changed since they are told apart: then it is its fingerprint. The file is only read. Throws a
/// std::exception when it can't be.
QString GetState(const QString& database);

/// When a book was in a state: the later, the greater. Nothing when it never was, or nobody can tell.
std::optional<std::pair<int, int>> FindState(const QString& database, const QString& state);

/// The book says what it said in that state, so it is in that state again.
void ReturnToState(const QString& database, const QString& state);

/// Whether a book was in that state, and since then only the present user has written in it, on whatever computer.
bool IsContinuedByUser(const QString& database, const QString& state);

/// Whether whoever had written the one state has written on until the other one, and nobody else.
bool IsOfOneWriter(const QString& database, const QString& state, const QString& later);

/// The book takes the place of a former one: those who have got that since the state will find it in this one.
void KeepRunsSince(const QString& database, const QString& former, const QString& state);

/// Whether the two were once one book.
bool HaveCommonRun(const QString& database, const QString& other);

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
