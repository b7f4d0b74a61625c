#pragma once

#include <QString>

namespace lm
{

/// Copies a database that may lie where nothing can be written, with what its journal holds. The copy can be written.
/// False when the file can't be read, or there is no room.
bool copyDatabase(const QString& from, const QString& to);

} // namespace lm
