#pragma once

#include "base/Ini.h"
#include "library/Library.h"

namespace LMVolinstall
{

/// A book as a volume ini file lists it. Its LOCATION, PARENTID and CATEGORY are for the installer to find out.
struct CVolumeSectionInfo : LMLibrary::_sBook {
    QString Type; ///< the title of the folder for such books, such as "Bibles"
    QString SyncType;
    QString Path; ///< of the book's folder, below that of the ini file; written as on Windows
};

/// Reads volume ini files, which list DODI books that were copied to the disk together.
class CLMVolumeIniReader
{
public:
    /// An absent file reads as an empty one; throws lm::FileError when it can't be read.
    explicit CLMVolumeIniReader(const QString& path);

    /// 0 when the file doesn't say.
    int TotalCount() const;
    /// Books are numbered from 1 without gaps.
    std::optional<CVolumeSectionInfo> Section(int number) const;

private:
    QString CurrentPath(const QString& path) const;

    QString m_folder;
    lm::IniFile m_ini;
};

} // namespace LMVolinstall
