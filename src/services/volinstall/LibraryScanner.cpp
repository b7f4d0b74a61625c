#include "volinstall/LibraryScanner.h"

#include "base/BookPath.h"

CLMLibraryScanner::CLMLibraryScanner(LMLibrary::CLibrary& library, const CLMBookFactory& factory,
                                     const CLMAppPaths& paths)
    : m_library(library)
    , m_factory(factory)
    , m_installer(library, factory, paths.GetBooksFolder())
    , m_folders{paths.GetBooksFolder(), lm::findBookFile(paths.GetBaseFolder(), QStringLiteral("lmbooks")),
                lm::findBookFile(paths.GetProgramFolder(), QStringLiteral("lmbooks"))}
{
}

LMVolinstall::Installed CLMLibraryScanner::Rescan(ILMProgressHandler& progress)
{
    progress.OnStart();
    progress.OnProgress(0, "Scanning...");
    QFileInfoList books;
    for (const QString& folder : m_folders) {
        if (!folder.isEmpty())
            books += LMVolinstall::FindBooks(folder, m_factory);
    }

    LMVolinstall::Installed all;
    for (qsizetype i = 0; i < books.size(); ++i) {
        const std::string text = "Reading \"" + books[i].fileName().toStdString() + "\"";
        progress.OnProgress(100.0F * static_cast<float>(i) / static_cast<float>(books.size()), text);
        all.append(m_installer.InstallBook(books[i].filePath()));
    }
    m_library.SetFilled();
    progress.OnFinish();
    return all;
}
