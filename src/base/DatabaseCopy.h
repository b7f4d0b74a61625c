#pragma once

#include <QString>

namespace lm
{

/// Copies a database that may lie where nothing can be written, with what its journal holds. The copy can be written.
/// False when the file can't be read, or there is no room.
bool copyDatabase(const QString& from, const QString& to);

/// Gives a damaged database another name, and to the journal beside it, which would be read into the next file of the
/// old name. Answers with the new path; empty when that can't be done.
QString setAside(const QString& path);

} // namespace lm
