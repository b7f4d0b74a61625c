#pragma once

#include "base/Sqlite.h"

namespace lm
{

/// Enters the words of a note, so that searches need not read it.
void indexNote(sqlite3x::sqlite3_connection& database, std::int32_t note, const std::string& html);

} // namespace lm
