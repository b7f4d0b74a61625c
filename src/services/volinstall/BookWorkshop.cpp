/*
 * Puts a new book together in a hidden folder and moves it into place by renaming, with a lock on
 * the books folder to keep others waiting. The first swap notes the destination in the workshop,
 * so that clearAway can tell after a crash which book had got there. The destructor removes
 * whatever the workshop holds by then, such as the former book after an exchange.
 */
#include "volinstall/BookWorkshop.h"

#include "base/SafeFile.h"

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace lm
{

namespace
{

// The re-scan passes over names that begin with a dot.
QString workshopIn(const QString& booksFolder)
{
    return booksFolder + QStringLiteral("/.installing");
}

/// Tells which folder the new book takes.
QString noteIn(const QDir& workshop)
{
    return workshop.filePath(QStringLiteral("place"));
}

/// Some file systems can't exchange two folders at once; there it takes three quick steps, within the workshop.
bool exchange(const QByteArray& one, const QByteArray& other)
{
    if (renameat2(AT_FDCWD, one, AT_FDCWD, other, RENAME_EXCHANGE) == 0)
        return true;
    const QByteArray aside = one + "-old";
    return std::rename(other, aside) == 0 && std::rename(one, other) == 0 && std::rename(aside, one) == 0;
}

} // namespace

// Members are set in the order of their declaration: flock needs the open handle, and errno has to
// be read right after it.
FolderLock::FolderLock(const QString& folder, Patience patience)
    : m_handle(::open(QFile::encodeName(folder), O_RDONLY | O_DIRECTORY | O_CLOEXEC))
    , m_held(::flock(m_handle, patience == Patience::wait ? LOCK_EX : LOCK_EX | LOCK_NB) == 0)
    , m_taken(!m_held && errno == EWOULDBLOCK)
{
}

FolderLock::~FolderLock()
{
    ::close(m_handle);
}

BookWorkshop::BookWorkshop(const QString& booksFolder)
    : m_workshop(workshopIn(booksFolder))
    , m_folder(m_workshop.filePath(QStringLiteral("book")))
    , m_lock(booksFolder, FolderLock::Patience::wait)
{
    // By now m_lock has waited for its turn, so this doesn't sweep away a workshop that is still
    // in use.
    m_workshop.removeRecursively();
    if (!QDir().mkpath(m_folder))
        throw FileError(booksFolder, QStringLiteral("no book can be added to this folder"));
}

BookWorkshop::~BookWorkshop()
{
    // The lock is released only after this body, when the members are destroyed.
    m_workshop.removeRecursively();
}

QString BookWorkshop::clearAway(const QString& booksFolder)
{
    QDir leftover(workshopIn(booksFolder));
    if (!leftover.exists() || !FolderLock(booksFolder, FolderLock::Patience::giveUp).isHeld())
        return {};
    // The note lies in the folder that is about to be removed, so it is read first.
    QFile note(noteIn(leftover));
    const QString place = note.open(QIODevice::ReadOnly) ? QString::fromUtf8(note.readAll()) : QString();
    const bool isInPlace = !place.isEmpty() && QFile::exists(place);
    leftover.removeRecursively();
    return isInPlace ? place : QString();
}

void BookWorkshop::flush() const
{
    ::syncfs(m_lock.handle());
}

void BookWorkshop::swap(const QString& other)
{
    const QByteArray here = QFile::encodeName(m_folder);
    const QByteArray there = QFile::encodeName(other);
    // Undoing it has to succeed on a full disk, too.
    if (!QFile::exists(noteIn(m_workshop)))
        writeFile(noteIn(m_workshop), other.toUtf8());
    flush();
    // After a move into a free place, a second call finds nothing here and moves the book back.
    bool done = false;
    if (!QFile::exists(other))
        done = std::rename(here, there) == 0;
    else if (!QFile::exists(m_folder))
        done = std::rename(there, here) == 0;
    else
        done = exchange(here, there);
    if (!done)
        throw FileError(other, qt_error_string(errno));
}

} // namespace lm
