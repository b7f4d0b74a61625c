#pragma once

#include "base/Progress.h"
#include "core/AppPaths.h"
#include "volinstall/Volinstall.h"

namespace lm
{
/// An own book may lie there with its safety copies. The library takes the first for the book.
QFileInfoList withLatestTextsFirst(const QFileInfoList& books);
} // namespace lm

/// Fills the catalogue with the books that lie on the disk. Those it has already stay as they are, so a scan may run
/// any number of times.
class CLMLibraryScanner
{
public:
    CLMLibraryScanner(LMLibrary::CLibrary& library, const CLMBookFactory& factory, const CLMAppPaths& paths);

    /// For a catalogue that is new, and when the user asks for it. It can't be stopped halfway. Books that he has
    /// removed stay away, in whatever edition their files are.
    LMVolinstall::Installed Rescan(ILMProgressHandler& progress);
    /// Enters the books that have come with the program since the last start. Those that it brought before, and the
    /// reader may have removed, stay as they are.
    LMVolinstall::Installed AddNewBooks();
    /// The catalogue notes whole paths. After a move to another home folder, as on a new computer, the books lie in the
    /// present books folder as they did in the former one; there they are found again. Of a books folder that was
    /// copied together with its catalogue, the copies are meant from then on, so that nobody writes into the former
    /// ones.
    void FollowMovedBooks();
    /// Scans pass over parallel books, as the program makes them itself. A catalogue that was repaired may have lost
    /// some.
    void RestoreParallelBooks();
    /// Own books whose headers were lost keep their titles and numbers: the catalogue has both.
    void RestoreHeaders();

private:
    void PutBackRemoved();
    static void PutBack(const LMLibrary::_sBook& ownBook, const QString& folder = {});
    LMVolinstall::Installed AddLostOwnBooks();
    bool GiveNumber(const QString& folder, LMVolinstall::Installed& installed);
    bool Holds(const QString& file, const LMLibrary::_sBook& book) const;

    LMLibrary::CLibrary& m_library;
    const CLMBookFactory& m_factory;
    LMVolinstall::CLMVolinstall m_installer;
    const QStringList m_folders; ///< the first one is the reader's, others came with the program
    const QString m_parallelFolder;
    const QString m_cameFile; ///< names the books that have come with the program, a line each
};
