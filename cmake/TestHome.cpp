// Linked into every test: a home of its own beside the test program, so that no test touches, or depends on, what the
// user has, also when it is started by hand.
#include <cstdlib>
#include <filesystem>

namespace {

namespace fs = std::filesystem;

const bool isAtHome = [] {
    const fs::path test = fs::read_symlink("/proc/self/exe");
    const fs::path home = test.parent_path() / "home" / test.filename();
    fs::create_directories(home / "run");
    fs::permissions(home / "run", fs::perms::owner_all);
    setenv("HOME", home.c_str(), 1);
    for (const auto& [name, folder] : {std::pair{"XDG_DATA_HOME", "data"}, {"XDG_CONFIG_HOME", "config"},
                                       {"XDG_CACHE_HOME", "cache"}, {"XDG_RUNTIME_DIR", "run"}})
        setenv(name, (home / folder).c_str(), 1);
    return true;
}();

} // namespace
