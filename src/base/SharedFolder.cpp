/*
 * Adds to a path, and to what lies directly in it if it is a folder, the group's and others'
 * rights that the parent folder grants. No right is taken away.
 */
#include "base/SharedFolder.h"

#include <QFile>

#include <filesystem>

namespace fs = std::filesystem;

void lm::shareLikeFolder(const QString& path)
{
    const fs::path fresh = QFile::encodeName(path).toStdString();
    std::error_code ignored; // it is its maker's in any case
    const fs::perms folder = fs::status(fresh.parent_path(), ignored).permissions();
    if (ignored)
        return;
    const auto share = [&](const fs::path& path) {
        constexpr fs::perms entering = fs::perms::group_exec | fs::perms::others_exec;
        // Under a folder with 0775, a new folder gets 0075 and a file 0064.
        const fs::perms rights = folder & (fs::perms::group_all | fs::perms::others_all);
        fs::permissions(path, fs::is_directory(path, ignored) ? rights : rights & ~entering, fs::perm_options::add,
                        ignored);
    };
    share(fresh);
    for (const fs::directory_entry& file : fs::directory_iterator(fresh, ignored))
        share(file.path());
}
