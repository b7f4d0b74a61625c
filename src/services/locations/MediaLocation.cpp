/*
 * Sorts a book's linked media by the ending of its path and finds the file on disk. GetMediaType
 * goes through WorkOutType, which asks HasMap about pictures only. HasMap and FindFile both start
 * from GetFullPath, which takes the folder from the current BookLookup; when that is empty, the
 * path is tested as it stands.
 */
#include "locations/MediaLocation.h"

#include "base/BookPath.h"
#include "locations/BookLookup.h"
#include "locations/InternalUrl.h"

#include <QFileInfo>

namespace
{

struct Ending {
    QLatin1String text;
    _EMediaType type;
};

// Each ending starts with its only dot, so no path can match two of them and their order doesn't
// matter.
constexpr Ending endings[] = {
    {QLatin1String(".bmp"), emtImage},  {QLatin1String(".cmp"), emtImage}, {QLatin1String(".jpg"), emtImage},
    {QLatin1String(".jpeg"), emtImage}, {QLatin1String(".gif"), emtImage}, {QLatin1String(".tif"), emtImage},
    {QLatin1String(".tiff"), emtImage}, {QLatin1String(".png"), emtImage}, {QLatin1String(".wmf"), emtImage},
    {QLatin1String(".emf"), emtImage},  {QLatin1String(".snd"), emtSound}, {QLatin1String(".wav"), emtSound},
    {QLatin1String(".mp3"), emtSound},  {QLatin1String(".wma"), emtSound}, {QLatin1String(".mpg"), emtVideo},
    {QLatin1String(".avi"), emtVideo},  {QLatin1String(".mov"), emtVideo}, {QLatin1String(".wbk"), emtWorkbook},
};

} // namespace

// The base is built before the members, so the URL still gets the whole caption before it is moved
// away.
CLMMediaLocation::CLMMediaLocation(lm::BookId book, std::string path, std::string caption)
    : CLMFileLocation(path, MakeMediaUrl(book, path, caption, {}))
    , m_book(book)
    , m_caption(std::move(caption))
{
}

QString CLMMediaLocation::GetFullPath() const
{
    const auto folder = m_folder.value([this]() -> std::optional<QString> {
        QString found = m_book ? lm::BookLookup::current().folder(m_book) : QString();
        return found.isEmpty() ? std::nullopt : std::optional(std::move(found));
    });
    return folder.value_or(QString());
}

QString CLMMediaLocation::FindFile() const
{
    const QString path = QString::fromStdString(GetPath());
    const QString folder = GetFullPath();
    // Once a folder is known its answer is final: a failed search doesn't fall back to the bare
    // path.
    if (!folder.isEmpty())
        return lm::findBookFile(folder, path);
    return QFileInfo::exists(path) ? path : QString();
}

_EMediaType CLMMediaLocation::GetMediaType() const
{
    return m_type.value([this] { return WorkOutType(); }).value_or(emtOther);
}

std::optional<_EMediaType> CLMMediaLocation::WorkOutType() const
{
    const QString path = QString::fromStdString(GetPath());
    for (const Ending& ending : endings)
        if (path.endsWith(ending.text, Qt::CaseInsensitive))
            return ending.type == emtImage && HasMap() ? emtMap : ending.type;
    return std::nullopt;
}

bool CLMMediaLocation::HasMap() const
{
    // The map of "maps/x.new.jpg" is "maps/x.map"; dots in the names of folders don't count.
    const QString path = QString::fromStdString(GetPath()).replace(u'\\', u'/');
    // In "maps/x.new.jpg" the slash is at 4 and the first dot behind it at 6, which leaves
    // "maps/x". Without a slash, -1 + 1 starts the search at 0.
    const QString map = path.left(path.indexOf(u'.', path.lastIndexOf(u'/') + 1)) + QStringLiteral(".map");
    const QString folder = GetFullPath();
    return folder.isEmpty() ? QFileInfo::exists(map) : !lm::findBookFile(folder, map).isEmpty();
}
