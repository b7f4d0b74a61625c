#pragma once

#include "base/Sqlite.h"

#include <QTemporaryDir>

#include <chrono>
#include <memory>

namespace lm
{

/// Copies a database that may lie where nothing can be written, with what its journal holds. The copy can be written.
/// False when the file can't be read, or there is no room.
bool copyDatabase(const QString& from, const QString& to);

/// Copies a database that nobody writes meanwhile. False when that takes longer than one has patience, or there is no
/// room.
bool copyToMemory(sqlite3x::sqlite3_connection& from, sqlite3x::sqlite3_connection& to,
                  std::chrono::milliseconds patience);

/// Makes a database without tables where there is none. SQLite itself begins with an empty file, and one that a killed
/// program leaves would be taken for the rest of what the reader had.
void beginDatabase(const QString& path);

/// Whether the file is there, and SQLite can write it and the journal beside it.
bool canWriteDatabase(const QString& path);

/// Opens a database; where nothing can be written, a copy of it that can only be read. That one lives as long as the
/// answer, which is null for a database that was opened itself.
std::unique_ptr<QTemporaryDir> openWhereItLies(sqlite3x::sqlite3_connection& database, const QString& path,
                                               sqlite3x::sqlite3_connection::Access access);

/// Gives a damaged database another name, and to the journal beside it, which would be read into the next file of the
/// old name. Answers with the new path; empty when that can't be done.
QString setAside(const QString& path);

/// Removes what SQLite has left beside a database that is gone or replaced: it would go into the one that lies there
/// next.
void removeJournals(const QString& path);

/// What is made beside a database has one of these names until it is complete, and the database is there meanwhile. So
/// what a killed program left can go. These remove it, and answer with the name.
QString unfinished(const QString& path);
QString unfinishedCopy(const QString& path);
void removeUnfinished(const QString& path);

} // namespace lm
