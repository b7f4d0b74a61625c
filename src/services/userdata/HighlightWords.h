#pragma once

#include "base/Sqlite.h"
#include "userdata/BookMark.h"

namespace lm
{

/// Splits, shortens or deletes the highlights of a section that cover any of the words. What is left of them behind the
/// words gets that name, unless it is empty. Another attached database goes by its name there. Those up to the number
/// `kept` stay as they are.
void clearWords(sqlite3x::sqlite3_connection& database, BookId book, std::int32_t section, WordRange words,
                const std::string& nameBehind = {}, const std::string& schema = "main", std::int32_t kept = 0);

} // namespace lm
