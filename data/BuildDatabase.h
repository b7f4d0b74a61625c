#pragma once

#include "base/Sqlite.h"

#include <filesystem>
#include <iostream>

/// The main function of a program that is called with a source and the database to make of it. Where write(source,
/// database) throws, the build fails, and an older database stays.
template <class Write>
int buildDatabase(int argc, char** argv, Write write)
try {
    if (argc != 3)
        throw std::runtime_error("call with SOURCE DATABASE");
    const QString target = QString::fromLocal8Bit(argv[2]);
    const QString unfinished = target + QStringLiteral(".new");
    QFile::remove(unfinished);
    {
        sqlite3x::sqlite3_connection database(unfinished);
        sqlite3x::sqlite3_txn transaction(database);
        write(std::filesystem::path(argv[1]), database);
        transaction.commit();
    }
    std::filesystem::rename(unfinished.toStdString(), target.toStdString());
    return 0;
} catch (const std::exception& error) {
    std::cerr << argv[0] << ": " << error.what() << '\n';
    return 1;
}
