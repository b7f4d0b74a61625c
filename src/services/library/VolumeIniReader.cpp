#include "library/VolumeIniReader.h"

#include "base/BookPath.h"

#include <QFileInfo>

namespace LMVolinstall
{

namespace
{

/// The publisher's number keeps the books of different publishers apart, the edition those of one book.
lm::BookId packBookId(std::uint32_t book, std::uint32_t publisher, std::uint32_t edition)
{
    return lm::BookId((book & 0xFFFF) | (publisher & 0xFF) << 16 | (edition & 0xFF) << 24);
}

} // namespace

CLMVolumeIniReader::CLMVolumeIniReader(const QString& path)
    : m_folder(QFileInfo(path).absolutePath())
    , m_ini(lm::IniFile::load(path))
{
}

int CLMVolumeIniReader::TotalCount() const
{
    return m_ini.number(QStringLiteral("Stats"), QStringLiteral("Total_Count"));
}

std::optional<CVolumeSectionInfo> CLMVolumeIniReader::Section(int number) const
{
    const QString section = QStringLiteral("Book %1").arg(number);
    if (!m_ini.hasSection(section))
        return {};
    const auto text = [&](const char* key) { return m_ini.text(section, QLatin1String(key), QStringLiteral("NULL")); };
    const auto value = [&](const char* key) { return m_ini.number(section, QLatin1String(key)); };

    CVolumeSectionInfo book;
    book.EDITIONID = value("EditionID");
    book.BOOKID = packBookId(value("BookID"), value("PubID"), book.EDITIONID);
    book.TITLE = text("Name");
    book.TRANSLATION = m_ini.text(section, QStringLiteral("Translation")).toUpper();
    book.Type = text("Type");
    book.SyncType = text("SyncType");
    book.Path = CurrentPath(text("Path"));
    return book;
}

/// Books of earlier versions lay in a folder of another name, which their lists still tell.
QString CLMVolumeIniReader::CurrentPath(const QString& path) const
{
    const QString former = QStringLiteral("\\diri\\");
    if (!path.startsWith(former) || !lm::findBookFile(m_folder, path.mid(1) + QStringLiteral("\\book.dat")).isEmpty())
        return path;
    return QStringLiteral("\\LMBooks\\") + path.mid(former.size());
}

} // namespace LMVolinstall
