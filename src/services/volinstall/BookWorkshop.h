#pragma once

#include <QDir>

namespace lm
{

/// Keeps other threads and programs from locking the folder. The system takes the lock back from a program that dies.
class FolderLock
{
public:
    enum class Patience { wait, giveUp };
    FolderLock(const QString& folder, Patience patience);
    ~FolderLock();
    FolderLock(const FolderLock&) = delete;
    FolderLock& operator=(const FolderLock&) = delete;

    bool isHeld() const { return m_held; }
    /// Somebody else has it. Network folders may know no locks: there it is neither held nor taken.
    bool isTaken() const { return m_taken; }
    int handle() const { return m_handle; }

private:
    int m_handle;
    bool m_held;
    bool m_taken;
};

/// A hidden folder among the books where a new one is put together, out of sight, before it takes its place whole.
/// There is one at a time; whoever needs another waits.
class BookWorkshop
{
public:
    explicit BookWorkshop(const QString& booksFolder);
    ~BookWorkshop();
    BookWorkshop(const BookWorkshop&) = delete;
    BookWorkshop& operator=(const BookWorkshop&) = delete;

    /// Removes what an installation left that was killed. The answer is the folder of the book that it had put into its
    /// place, and perhaps not entered into the library; else empty.
    static QString clearAway(const QString& booksFolder);

    /// Empty at first; removed in the end.
    const QString& folder() const { return m_folder; }
    /// Before a book takes its place: otherwise a power cut might leave it there, and its files empty.
    void flush() const;
    /// The folder here and the one there change places, in one step; either may be missing. Doing it again undoes it.
    void swap(const QString& other);

private:
    QDir m_workshop;
    QString m_folder;
    FolderLock m_lock;
};

} // namespace lm
