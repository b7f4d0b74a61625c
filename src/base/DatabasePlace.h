#pragma once

#include <QString>

namespace sqlite3x
{
class sqlite3_connection;
}

namespace lm
{

/// Throws when the file of an open database was deleted, or replaced as programs do that keep folders alike: what is
/// written then goes to a file that nobody finds again.
void requireFileInPlace(const sqlite3x::sqlite3_connection& database);

/// Before a database is closed: where another one has taken the place of its file, what SQLite keeps beside the old one
/// goes, as it would be read into the new one. The old one is kept beside it for tellReplaced().
void leaveReplacedFile(sqlite3x::sqlite3_connection& database);
/// Gives the version that was replaced while the program had it open a name for good, and tells the user so. Empty when
/// there is none.
QString tellReplaced(const QString& path, const QString& name = {});

/// Some disks, most of them on other computers, can't. There every database looks as if somebody used it.
bool canLockFiles(const QString& folder);

/// What to do about a database that is locked, as a sentence for the user.
QString explainLocked(const QString& path);

} // namespace lm
