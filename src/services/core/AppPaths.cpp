/*
 * Decides where the shared folder and the user's own data folder lie, makes what is missing there
 * and keeps the first problem as a text for the user. The constructor settles both roots before
 * createFolders touches the disk, and stops if either is unknown. The names of files and folders
 * are then put together from these roots by inBase, inData and reference.
 */
#include "core/AppPaths.h"

#include "base/Drive.h"
#include "base/ProgramData.h"
#include "base/SharedFolder.h"
#include "base/Version.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

#include <unistd.h>

namespace
{

constexpr char sharedVariable[] = "LANTERNIST_SHARED";
constexpr char dataVariable[] = "LANTERNIST_DATA";

/// Empty when the user has no home: a folder made up instead would land at the root of the disk.
QString userDataHome()
{
    // A relative path is ignored and the home folder decides instead: "/home/me" gives
    // "/home/me/.local/share". The home must exist, while a folder named here need not.
    const QString chosen = qEnvironmentVariable("XDG_DATA_HOME");
    if (QDir::isAbsolutePath(chosen))
        return QDir::cleanPath(chosen);
    const QString home = qEnvironmentVariable("HOME");
    return QDir::isAbsolutePath(home) && QFileInfo(home).isDir()
               ? QDir::cleanPath(home + QStringLiteral("/.local/share"))
               : QString();
}

QString ownFolder(const char* variable, const char* name)
{
    // The variable wins even when there is no home. A relative value is taken from the folder in
    // which the program was started.
    const QString chosen = qEnvironmentVariable(variable);
    if (!chosen.isEmpty())
        return QDir(chosen).absolutePath();
    const QString home = userDataHome();
    return home.isEmpty() ? home : home + u'/' + CLMVersion::GetProductName() + u'/' + QLatin1String(name);
}

/// What keeps a folder, made if missing, from being written to.
std::error_code prepare(const QString& folder)
{
    // Asked before makeFolder, so that nothing is made in the place of a drive that is away.
    if (lm::isDriveAway(folder))
        return std::make_error_code(std::errc::no_such_file_or_directory);
    std::error_code error = lm::makeFolder(folder);
    if (error == std::errc::file_exists) // a link to a disk that isn't there
        error = std::make_error_code(std::errc::no_such_file_or_directory);
    // Making a file in a folder takes the right to enter it as well as to write. The reason for a
    // refusal is in errno.
    if (!error && access(QFile::encodeName(folder), W_OK | X_OK) != 0)
        error.assign(errno, std::generic_category());
    return error;
}

} // namespace

CLMAppPaths::CLMAppPaths()
    : m_programFolder(QCoreApplication::applicationDirPath())
    , m_baseFolder(ownFolder(sharedVariable, "shared"))
    , m_dataFolder(ownFolder(dataVariable, "data"))
{
    // One missing root is enough to stop, so without a home both variables have to be set.
    if (m_baseFolder.isEmpty() || m_dataFolder.isEmpty()) {
        m_problem = QStringLiteral("You have no home folder for your books and notes. Name folders for them in the "
                                   "environment variables %1 and %2, then start the program again.")
                        .arg(QLatin1String(sharedVariable), QLatin1String(dataVariable));
        return;
    }
    createFolders();
}

void CLMAppPaths::createFolders()
{
    const auto require = [this](const QString& folder, const char* variable) {
        // Runs before the test for an earlier problem, so the remaining folders are still made
        // after a failure, though only the first one is reported.
        const std::error_code error = prepare(folder);
        if (!error || !m_problem.isEmpty())
            return;
        m_problem =
            error == std::errc::no_such_file_or_directory
                ? lm::explainDriveAway(folder)
                : QStringLiteral("The folder %1 can't be used: %2. Put that right, or name another folder in the "
                                 "environment variable %3, then start the program again.")
                      .arg(folder, QString::fromLocal8Bit(error.message().c_str()), QLatin1String(variable));
    };
    require(m_dataFolder, dataVariable);
    // The books folder has to come first. On a first run it doesn't exist, so it can't be read and
    // a failure to make it is reported. Once it can be read, failures in this list are passed
    // over.
    for (const QString& folder :
         {GetBooksFolder(), GetLogFolder(), GetParallelFolder(), GetMailTemplateFolder(), GetWorkbooksFolder()}) {
        // Has to be noted before the folder is made; only a folder that was missing is passed to
        // shareLikeFolder.
        const bool isNew = !QFileInfo::exists(folder);
        // What several users share may be somebody else's, who lets them read it only.
        if (QDir(GetBooksFolder()).isReadable())
            prepare(folder);
        else
            require(folder, sharedVariable);
        if (isNew)
            lm::shareLikeFolder(folder);
    }
    lm::followDrive(m_dataFolder);
    lm::followDrive(m_baseFolder);
}

QString CLMAppPaths::GetTempFolder() const
{
    return QDir::tempPath() + u'/';
}

QString CLMAppPaths::inBase(const char* name) const
{
    // Without the test an empty root would give "/books", at the root of the disk.
    return m_baseFolder.isEmpty() ? QString() : m_baseFolder + u'/' + QLatin1String(name);
}

QString CLMAppPaths::inData(const char* name) const
{
    return m_dataFolder.isEmpty() ? QString() : m_dataFolder + u'/' + QLatin1String(name);
}

QString CLMAppPaths::reference(const char* name) const
{
    // Looked up at each call, so a table that is put into the shared folder later takes precedence
    // from then on.
    const QString shared = inBase(name);
    return QFileInfo::exists(shared) ? shared : lm::programDataFile(QLatin1String(name));
}
