#include "base/DatabasePlace.h"

#include "base/Sqlite.h"

#include <sqlite3.h>

void lm::requireFileInPlace(const sqlite3x::sqlite3_connection& database)
{
    int hasMoved = 0;
    sqlite3_file_control(database.handle(), "main", SQLITE_FCNTL_HAS_MOVED, &hasMoved);
    if (hasMoved)
        throw std::runtime_error("it was deleted or replaced while the program had it open. Copy what you are writing "
                                 "to another program, then start this one again");
}
