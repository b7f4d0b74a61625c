#pragma once

namespace sqlite3x
{
class sqlite3_connection;
}

namespace lm
{

/// Throws when the file of an open database was deleted, or replaced as programs do that keep folders alike: what is
/// written then goes to a file that nobody finds again.
void requireFileInPlace(const sqlite3x::sqlite3_connection& database);

} // namespace lm
