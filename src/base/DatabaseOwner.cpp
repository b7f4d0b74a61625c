/*
 * Turns failures of database work into sentences for the user. explain() asks first whether the
 * disk is gone, since that can look like any other error, and then chooses by the reason that the
 * exception carries. explainTrouble() handles damage itself, passing the path to suspectDamage(),
 * and leaves the rest to explain(). tellOnce() compares a sentence with the last one told, which
 * m_lock guards, before it emits the signal.
 */
#include "base/DatabaseOwner.h"

#include "base/DatabasePlace.h"
#include "base/DatabaseRescue.h"
#include "base/Drive.h"
#include "base/Sqlite.h"

#include <QDir>
#include <QFileInfo>

#include <cerrno>
#include <cstdlib>
#include <utility>

#include <unistd.h>

namespace lm
{

/// Whatever the system calls that, nothing is damaged.
static bool isDiskGone(const QString& path)
{
    if (isDriveAway(path) || !QFileInfo::exists(QFileInfo(path).path()))
        return true;
    // For a moment the system still shows the files of a disk that was pulled out.
    QByteArray name = QFile::encodeName(path) + "-XXXXXX";
    // Making a file forces the system to turn to the disk. Only errors of the device count: a
    // folder that merely forbids writing gives EACCES, and the answer is false.
    const int file = mkstemp(name.data());
    if (file < 0)
        return errno == EIO || errno == ENXIO || errno == ENODEV;
    close(file);
    unlink(name.constData());
    return false;
}

/// The file or its folder, in which the database needs room for a while, may be somebody else's.
static QString explainRefusal(const QString& path)
{
    const QFileInfo file(path);
    // If the file itself can be written, the folder is to blame, where the journal has to be made.
    const QFileInfo refusing = file.isWritable() ? QFileInfo(file.path()) : file;
    const QString name = QDir::toNativeSeparators(refusing.filePath());
    // An owner is named only when it is another user whose name is known.
    if (refusing.isWritable() || refusing.ownerId() == geteuid() || refusing.owner().isEmpty())
        return DatabaseOwner::tr("%1 can't be written. Make sure that it isn't read-only, nor its disk.").arg(name);
    return DatabaseOwner::tr("%1 can't be written: it belongs to %2, who has to let you write there.")
        .arg(name, refusing.owner());
}

QString explain(const std::exception& error, const QString& path)
{
    using Reason = sqlite3x::database_error::Reason;
    const auto tr = [](const char* text) { return DatabaseOwner::tr(text); };
    const QString file = QDir::toNativeSeparators(path);
    if (isDiskGone(path))
        return explainDriveAway(path);
    const auto* const refusal = dynamic_cast<const sqlite3x::database_error*>(&error);
    // An exception that isn't from the database counts as Reason::other and is told in its own
    // words.
    switch (refusal ? refusal->reason() : Reason::other) {
    case Reason::notOpened:
        return tr("%1 can't be opened. Do its folder and the right to use it exist?").arg(file);
    case Reason::busy:
        return explainLocked(path);
    case Reason::diskFull:
        return tr("The disk is full, so %1 can't take anything more. Make room on it.").arg(file);
    case Reason::damaged:
        return tr("%1 is damaged. It was left as it is; a backup can take its place.").arg(file);
    case Reason::notWritable:
        return explainRefusal(path);
    case Reason::other:
        break;
    }
    // One arg() call fills both places at once, so a "%2" in the file's name isn't replaced.
    return tr("%1 can't be used: %2.").arg(file, QString::fromUtf8(error.what()));
}

QString DatabaseOwner::explainTrouble(const std::exception& error, const QString& path)
{
    const auto* const refusal = dynamic_cast<const sqlite3x::database_error*>(&error);
    if (!refusal || refusal->reason() != sqlite3x::database_error::Reason::damaged || isDiskGone(path))
        return explain(error, path);
    suspectDamage(path);
    return tr("%1 is damaged. Copy what you are writing to another program, then start this one again: it keeps the "
              "damaged file and goes on with all that can still be read.")
        .arg(QDir::toNativeSeparators(path));
}

void DatabaseOwner::tellOnce(const QString& problem) const
{
    {
        const std::lock_guard lock(m_lock);
        // Stores the new sentence and compares the old one in a single step: A, A, B, A is told as
        // A, B, A.
        if (std::exchange(m_told, problem) == problem)
            return;
    }
    // Emitted after the lock is released: a directly connected slot that calls tellOnce() again
    // would otherwise wait for its own thread.
    emit failed(problem);
}

} // namespace lm
