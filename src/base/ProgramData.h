#pragma once

#include <QString>

namespace lm
{

/// A reference table that comes with the program, such as "bookmap.db3". They lie in $LANTERNIST_PROGRAM_DATA, else
/// in "data" beside the program or one folder up, else in the system's share/lanternist.
QString programDataFile(const QString& name);

} // namespace lm
