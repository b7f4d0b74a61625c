#pragma once

#include <QString>

#include <exception>

namespace sqlite3x
{
class sqlite3_connection;
}

namespace lm
{

/// For a database that holds what the reader wrote: all of it lies in the one file whenever nothing is being changed.
/// Whoever copies or replaces the file while the program is open, or after it was killed, does so with the whole.
void keepInOneFile(sqlite3x::sqlite3_connection& database);

/// Throws when the file of an open database was deleted, or replaced as programs do that keep folders alike: what is
/// written then goes to a file that nobody finds again.
void requireFileInPlace(const sqlite3x::sqlite3_connection& database);

/// Of a disk that was away for a moment, the connection stays dead when it is back. Whether work failed for that, and
/// will go on once the database is opened anew.
bool isConnectionDead(sqlite3x::sqlite3_connection& database, const std::exception& failure);

/// Where a database was deleted or replaced while this program has it open, nobody else has its content: it is kept
/// beside it for tellReplaced(), as soon as that happens and at the latest before it is closed.
void keepReplacedFile(const sqlite3x::sqlite3_connection& database);
/// Whether there is such a one.
bool keepReplacedFile(const QString& path);
/// Where it is kept until then.
QString replacedFile(const QString& path);
/// Where the file is still missing, what was kept so is there again; so is one that was moved out of the folder, if
/// one is given, while this program has it open.
void putBackDeletedFile(const QString& path, const QString& folder = {});
/// Gives what was kept so a name for good, and tells the user. Empty when there is none.
QString tellReplaced(const QString& path, const QString& name = {});

/// Some disks, most of them on other computers, can't. There every database looks as if somebody used it.
bool canLockFiles(const QString& folder);

/// What to do about a database that is locked, as a sentence for the user.
QString explainLocked(const QString& path);

} // namespace lm
