#pragma once

#include "base/Sqlite.h"

#include <functional>
#include <vector>

/// Databases that the program keeps may come to harm. Whatever did it, a damaged one is kept under another name, and a
/// new one goes on with all that can still be read.
namespace lm
{

/// Whether nothing is left in the file, as after a power cut or a copy onto a full disk. SQLite would take it for a new
/// one. Another program that is making it at this moment is waited for.
bool isEmptied(const QString& path);

/// Whether the file is damaged. `tables` names those of the open database that have to be whole; it answers with none
/// for a file that is to be left alone, and throws when something else lies there. All is looked
/// through after suspectDamage(). What a killed program left beside a whole file goes.
using TablesToCheck = std::function<std::vector<std::string>(sqlite3x::sqlite3_connection& database)>;
bool needsRescue(const QString& path, const TablesToCheck& tables);

/// Has the whole file looked through next time.
void suspectDamage(const QString& path);

/// Puts a new database in the place of a damaged one, and answers with the name that the damaged one is kept under.
/// `make` makes the new one at the path that it gets. Throws when that can't be done; the file then stays as it is.
QString rescueDatabase(const QString& path, const std::function<void(const QString& path)>& make);

/// Copies the rows that can still be read in a damaged database into the tables of a new one, in the place of rows with
/// the same keys. Tables without row numbers are left out. Throws when there is no room for it.
void carryOver(const QString& damaged, sqlite3x::sqlite3_connection& database);

} // namespace lm
