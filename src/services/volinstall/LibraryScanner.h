#pragma once

#include "base/Progress.h"
#include "core/AppPaths.h"
#include "volinstall/Volinstall.h"

/// Fills the catalogue with the books that lie on the disk. Those it has already stay as they are, so a scan may run
/// any number of times.
class CLMLibraryScanner
{
public:
    CLMLibraryScanner(LMLibrary::CLibrary& library, const CLMBookFactory& factory, const CLMAppPaths& paths);

    /// For a catalogue that is new, and when the user asks for it. It can't be stopped halfway.
    LMVolinstall::Installed Rescan(ILMProgressHandler& progress);
    /// The catalogue notes whole paths. After a move to another home folder, as on a new computer, the books lie in the
    /// present books folder as they did in the former one; there they are found again. Of a books folder that was
    /// copied together with its catalogue, the copies are meant from then on, so that nobody writes into the former
    /// ones.
    void FollowMovedBooks();

private:
    LMLibrary::CLibrary& m_library;
    const CLMBookFactory& m_factory;
    LMVolinstall::CLMVolinstall m_installer;
    const QStringList m_folders;
    const QString m_parallelFolder;
};
