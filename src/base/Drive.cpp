#include "base/Drive.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QPromise>

#include <filesystem>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

namespace
{

std::mutex guard;
std::map<QString, QString> drives; ///< the folders, and where their drives are mounted
std::vector<std::filesystem::path> made;

/// Empty when there is no such folder.
QString findDrive(const QString& folder)
{
    struct stat facts {
    };
    const auto isThere = [&](const QString& path) { return stat(QFile::encodeName(path), &facts) == 0; };
    if (!isThere(folder))
        return {};
    QString drive = QDir::cleanPath(folder);
    const dev_t device = facts.st_dev;
    while (drive != QDir::rootPath()) {
        const QString above = QDir::cleanPath(drive + QStringLiteral("/.."));
        if (!isThere(above)) // the drive is just going away, and the system remembered the rest
            return {};
        if (facts.st_dev != device)
            break;
        drive = above;
    }
    return drive;
}

} // namespace

void lm::followDrive(const QString& folder)
{
    const QString now = findDrive(folder);
    const std::lock_guard lock(guard);
    // It may be connected only now. A shorter path is the place that it has left.
    if (QString& drive = drives[folder]; now.size() > drive.size())
        drive = now;
}

/// A copy: one drive may let whoever asks for it wait, and nobody else waits for that.
static std::map<QString, QString> knownDrives()
{
    const std::lock_guard lock(guard);
    return drives;
}

/// Where it was mounted, or the folder that was moved away on it; empty while that is there.
static QString findDriveAway(const QString& path)
{
    for (const auto& [folder, drive] : knownDrives())
        if ((path + u'/').startsWith(folder + u'/') && findDrive(folder).size() < drive.size())
            return findDrive(drive) == drive ? folder : drive;
    return {};
}

bool lm::isDriveAway(const QString& path)
{
    return !findDriveAway(path).isEmpty();
}

std::uint64_t lm::diskOf(const char* path)
{
    struct stat facts {
    };
    return stat(path, &facts) == 0 ? facts.st_dev : 0;
}

QFuture<void> lm::askInThread(std::function<void()> question)
{
    QPromise<void> answer;
    answer.start();
    const QFuture<void> future = answer.future();
    std::thread([answer = std::move(answer), question = std::move(question)]() mutable {
        question();
        answer.finish();
    }).detach();
    return future;
}

void lm::askForDrives(const QStringList& files)
{
    struct statfs facts {
    };
    const auto ask = [&](const QString& file) { statfs(QFile::encodeName(file), &facts); }; // never out of a cache
    for (const auto& [folder, drive] : knownDrives())
        ask(folder);
    std::ranges::for_each(files, ask);
}

std::error_code lm::makeFolder(const QString& folder)
{
    namespace fs = std::filesystem;
    const fs::path path = QFile::encodeName(folder).toStdString();
    std::error_code error;
    std::vector<fs::path> missing;
    for (fs::path part = path; !part.empty() && !fs::exists(part, error); part = part.parent_path())
        missing.push_back(part);
    fs::create_directories(path, error);
    const std::lock_guard lock(guard);
    if (!error)
        made.insert(made.end(), missing.rbegin(), missing.rend());
    return error;
}

void lm::removeMadeFolders()
{
    const std::lock_guard lock(guard);
    for (; !made.empty(); made.pop_back())
        rmdir(made.back().c_str());
}

QString lm::explainDriveAway(const QString& path)
{
    const QString drive = findDriveAway(path); // told once, and not for each of its files
    return QCoreApplication::translate("DatabaseOwner",
                                       "%1 isn't there. If its disk was taken out, connect it again; if its folder has "
                                       "another name now, give it the old one.")
        .arg(QDir::toNativeSeparators(drive.isEmpty() ? path : drive));
}
