/*
 * Finds out what another data folder, or one file alone, has to offer an import. findEarlierData()
 * looks for the known file names first, then for folders with own books; a file with another name
 * has to pass as a backup of notes. What turns up goes into one EarlierData, and when nothing
 * does, the user gets a text that says why. CLMLibraryVersionDetect::Detect() puts the usual
 * places on this machine through the same test and keeps the folders that pass.
 */
#include "migration/EarlierData.h"

#include "core/AppPaths.h"
#include "migration/LibraryImport.h"
#include "userdata/UserDataBackup.h"

#include <QCoreApplication>
#include <QDir>
#include <QSet>

#include <algorithm>
#include <functional>
#include <glob.h>

namespace lm
{

namespace
{

QString tr(const char* text)
{
    return QCoreApplication::translate("Import", text);
}

/// The first of this name in one of the folders that a data folder may consist of; never the user's own.
QString findPlace(const QString& folder, const QString& own, const std::function<bool(const QFileInfo&)>& isMeant)
{
    // The empty place comes first, so the folder itself wins over those below it. With "/mnt/old"
    // and an own file called "lib.db3" this tries "/mnt/old/lib.db3", then
    // "/mnt/old/shared/lib.db3", and so on to where a home folder would have it.
    for (const char* const place : {"", "shared", "data", "Lanternist/shared", "Lanternist/data",
                                    ".local/share/Lanternist/shared", ".local/share/Lanternist/data"}) {
        const QFileInfo found(QDir(QDir(folder).filePath(QLatin1String(place))), QFileInfo(own).fileName());
        if (isMeant(found) && found != QFileInfo(own))
            return found.absoluteFilePath();
    }
    return {};
}

QString findFile(const QString& folder, const QString& own)
{
    return findPlace(folder, own, &QFileInfo::isFile);
}

/// Where books lie that somebody has written himself, though their catalogue is missing.
QString findOwnBooksFolder(const QString& folder, const QString& own)
{
    return findPlace(folder, own, [](const QFileInfo& books) { return !findOwnBooks(books.filePath()).isEmpty(); });
}

/// The last backup of notes in the folder.
QString findBackup(const QString& folder)
{
    // QDir::Time puts the newest first, so the first file to pass the check is the last backup. A
    // newer one that fails is passed over for an older one.
    for (const QFileInfo& file : QDir(folder).entryInfoList({QStringLiteral("*.db3")}, QDir::Files, QDir::Time))
        if (checkUserDataBackup(file.filePath()).isEmpty())
            return file.absoluteFilePath();
    return {};
}

/// Books as their makers give them away: this file, or some in the folder or in one of its own folders.
bool holdsBooks(const QString& place)
{
    QStringList names{QStringLiteral("*.zid"), QStringLiteral("*.lm")};
    if (QFileInfo(place).isFile())
        return QDir::match(names, QFileInfo(place).fileName());
    names += QStringLiteral("book.dat"); // the folder is the book
    const auto has = [&names](const QString& folder) { return !QDir(folder).entryList(names, QDir::Files).isEmpty(); };
    // The search ends one level down: with "a" as the place, "a/b/c.zid" counts, but "a/b/c/d.zid"
    // doesn't.
    const QFileInfoList below = QDir(place).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot);
    return has(place) || std::ranges::any_of(below, has, &QFileInfo::filePath);
}

} // namespace

EarlierData findEarlierData(const QString& path, const CLMAppPaths& ours, QString& problem)
{
    EarlierData found{path};
    const QFileInfo place(path);
    problem.clear();
    if (path.isEmpty() || !(place.isFile() || place.isDir())) { // whoever opens a pipe waits for ever
        problem = tr("There is no such folder or file.");
    } else if (place.isDir()) {
        // Each kind is looked for by itself, so the three may come from different places below the
        // folder, and some may be missing.
        found.catalogue = findFile(path, ours.GetLibraryFile());
        found.userData = findFile(path, ours.GetUserDataFile());
        found.archive = findFile(path, ours.GetUserArchiveFile());
        if (found.catalogue.isEmpty())
            found.catalogue = findOwnBooksFolder(path, ours.GetBooksFolder());
        // What somebody has written himself, with his notes beside it.
        if (found.isEmpty() && !findOwnBooks(path).isEmpty()) {
            found.catalogue = path;
            found.userData = findBackup(path);
        }
    } else if (place.fileName() == QFileInfo(ours.GetUserArchiveFile()).fileName()) {
        found.archive = path;
    } else if (place.fileName().startsWith(QFileInfo(ours.GetLibraryFile()).fileName())) { // or one that was kept
        found.catalogue = path;
    } else if (const QString reason = checkUserDataBackup(path); reason.isEmpty()) {
        found.userData = path;
    } else if (place.fileName().contains(QStringLiteral(".db3"))) { // as all backups are called
        problem = reason;
    }
    found.settings = found.archive;
    found.numbers = found.catalogue;
    // Notes or answers alone don't tell which books their numbers mean. For
    // "/mnt/old/backup/notes.db3" a catalogue is looked for from "/mnt/old/backup", then from
    // "/mnt/old".
    for (const QString& folder : {place.path(), QFileInfo(place.path()).path()})
        if (place.isFile() && found.numbers.isEmpty())
            found.numbers = findFile(folder, ours.GetLibraryFile());
    if (place.isFile() && found.numbers.isEmpty() && !found.userData.isEmpty() && !findOwnBooks(place.path()).isEmpty())
        found.numbers = place.path(); // somebody sends his notes on a book with the book
    // isEmpty() doesn't count `numbers`, so a file that merely lies near a catalogue still gets a
    // text here. A problem told above is kept.
    if (problem.isEmpty() && found.isEmpty() && holdsBooks(path))
        problem = tr("Copy %1 into %2, and choose \"Re-scan library folder\" in the menu of \"Bibles\".")
                      .arg(place.isDir() ? tr("these books") : tr("this book"),
                           QDir::toNativeSeparators(ours.GetBooksFolder()));
    else if (problem.isEmpty() && found.isEmpty())
        problem = place.isDir() ? tr("This folder holds no other data of Lanternist: \"lib.db3\", \"userdata.db3\" or "
                                     "\"user.db\".")
                                : tr("Lanternist doesn't know this kind of file. It reads \"lib.db3\", \"user.db\", "
                                     "\"userdata.db3\" and backups of notes.");
    return found;
}

} // namespace lm

bool CLMLibraryVersionDetect::Detect()
{
    m_folders.clear();
    const CLMAppPaths ours;
    QSet<QString> seen;
    for (const char* const homes : {"/home/*", "/media/*/*", "/media/*/*/home/*", "/run/media/*/*",
                                    "/run/media/*/*/home/*", "/mnt/*", "/mnt/*/home/*"}) {
        glob_t matches;
        const QByteArray pattern = QByteArray(homes) + "/.local/share/Lanternist";
        // GLOB_ONLYDIR is no more than a hint to glob(), so findEarlierData() has the last word.
        // Where nothing matches, the result isn't 0 and the next pattern has its turn.
        if (glob(pattern.constData(), GLOB_ONLYDIR, nullptr, &matches) == 0) {
            for (std::size_t i = 0; i < matches.gl_pathc; ++i) {
                const QString folder = QFile::decodeName(matches.gl_pathv[i]);
                QString problem;
                // Links can lead to one folder by two paths. Its real path is noted even when it
                // holds nothing, so a second path to it is neither examined nor listed.
                const QString real = QFileInfo(folder).canonicalFilePath();
                if (!seen.contains(real) && !lm::findEarlierData(folder, ours, problem).isEmpty())
                    m_folders.push_back(folder);
                seen.insert(real);
            }
            globfree(&matches);
        }
    }
    return !m_folders.empty();
}
