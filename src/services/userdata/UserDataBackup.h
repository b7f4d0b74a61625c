#pragma once

#include "base/Sqlite.h"

#include <QString>

/// Backups of "userdata.db3", and what becomes of a damaged one.
namespace lm
{

/// The name that annotations are kept under when others take their place.
QString pathForFormerAnnotations(const QString& userData);
/// The latest of these; empty when there is none.
QString findFormerAnnotations(const QString& userData);

/// Whether another program keeps the file from being read at this moment.
bool isLocked(const QString& userData);

/// Whatever came over the file, the program goes on: a damaged one is kept under another name, and what can still be
/// read is carried over. The answer tells the user so; it is empty when there was no need.
QString rescueUserData(const QString& userData);

/// Writes everything that "userdata.db3" holds into one file, replacing that one when all has gone well. These
/// answer with what went wrong, as a sentence for the user.
QString backUpUserData(const QString& userData, const QString& backup);
/// The same of a file that may be open in `source`, and moved since.
QString backUpUserData(sqlite3x::sqlite3_connection& source, const QString& userData, const QString& backup);
/// Looks whether the file is such a backup, and changes nothing. Of a damaged one, something can still be read.
QString checkUserDataBackup(const QString& backup);
/// Tells whoever got the content of a damaged backup that it isn't all; empty for a whole one.
QString tellDamagedBackup(const QString& backup);
/// Puts the notes, bookmarks and highlights of the backup in the place of the user's, whole or not at all; reading
/// plans, feeds and kept searches come along where he has none. What he had is written into the file `former` before,
/// unless that is empty. The stores may be open meanwhile; open them again afterwards, so that everybody hears of it.
QString restoreUserData(const QString& backup, const QString& userData, const QString& former = {});

/// Takes the reading plans of another attached database where the reader follows none. Answers how many he gets.
int takeMissingPlans(sqlite3x::sqlite3_connection& database, const std::string& other);

} // namespace lm
