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
/// The same for a file that is to be opened once more: it would be made anew.
void requireFileInPlace(const QString& path);

/// Some disks, most of them on other computers, can't. There every database looks as if somebody used it.
bool canLockFiles(const QString& folder);

/// What to do about a database that is locked, as a sentence for the user.
QString explainLocked(const QString& path);

} // namespace lm
