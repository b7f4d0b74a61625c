#pragma once

#include "base/Sqlite.h"

#include <QString>

namespace lm
{

/// How many milliseconds one waits for another program that has "userdata.db3".
constexpr int userDataPatience = 5000;

/// Opens "userdata.db3", makes it when there is none, and brings its tables up to date. Answers with what keeps it from
/// being used, as a sentence for the user; the connection is closed then.
QString openUserData(sqlite3x::sqlite3_connection& database, const QString& path, int patience = userDataPatience);

/// Throws when the file isn't new, and lacks the tables that all versions have.
void requireOwnTables(sqlite3x::sqlite3_connection& database);
/// Whether a newer version of the program wrote it.
bool isOfNewerVersion(sqlite3x::sqlite3_connection& database);
/// Enters the words of all notes, for searches.
void indexNotes(sqlite3x::sqlite3_connection& database);
/// Rolls back a change that failed on the way.
void undo(sqlite3x::sqlite3_connection& database);

bool isDiskFull(const QString& path);

} // namespace lm
