#pragma once

#include <QString>

#include <vector>

class CLMAppPaths;

namespace lm
{

/// The files of another data folder of this program: of an old disk, of another user, or a backup. Those that aren't
/// there have no name.
struct EarlierData {
    QString place;          ///< what was looked at
    QString catalogue = {}; ///< or a folder with own books alone
    QString userData = {};  ///< notes, bookmarks and highlights
    QString archive = {};   ///< study views and answers
    QString settings = {};  ///< the same file, for its preferences
    QString numbers = {};   ///< the catalogue that tells which books the others are about, wanted or not

    bool isEmpty() const
    {
        return catalogue.isEmpty() && userData.isEmpty() && archive.isEmpty() && settings.isEmpty();
    }
};

/// In a data folder, in one that holds it, such as a home folder, or of one file alone. `problem` says why there is
/// nothing.
EarlierData findEarlierData(const QString& path, const CLMAppPaths& ours, QString& problem);

} // namespace lm

/// Looks for earlier installations where they usually are: with other users, and on other disks.
class CLMLibraryVersionDetect
{
public:
    /// False when there is none.
    bool Detect();
    /// Their folders.
    const std::vector<QString>& GetFolders() const { return m_folders; }

private:
    std::vector<QString> m_folders;
};
