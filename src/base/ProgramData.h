#pragma once

#include <QString>

namespace lm
{

/// What comes with the program, such as the table "bookmap.db3". It lies in $LANTERNIST_PROGRAM_DATA, else in "data"
/// beside the program or one folder up, else in the system's share/lanternist.
QString programDataFile(const QString& name);

} // namespace lm
