// Writes a database from an SQL script: "maps.db3", how place names lie on maps.
#include "BuildDatabase.h"

#include "base/SafeFile.h"

int main(int argc, char** argv)
{
    return buildDatabase(argc, argv, [](const std::filesystem::path& script, sqlite3x::sqlite3_connection& database) {
        database.run_script(lm::readFile(QString::fromStdString(script.string())).toStdString());
    });
}
