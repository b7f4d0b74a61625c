/*
 * Finds the icon of a web site in a table in memory, then in the user archive, and at last by
 * download. LoadFaviconIcon uses only the first two and falls back to a globe; FetchFavicon
 * downloads the picture and writes it to both stores, where the next LoadFaviconIcon finds it.
 * Entries are keyed by host, so the pages of a site share one icon.
 */
#include "libraryui/SiteIcons.h"

#include "core/AppPaths.h"
#include "core/UserArchive.h"
#include "kit/Icons.h"
#include "userdata/Download.h"

#include <QHash>
#include <QPixmap>
#include <QPointer>

#include <set>

#include <zlib.h>

namespace
{

constexpr DownloadLimits iconLimits{
    .bytes = 1 << 20, .silence = std::chrono::seconds(5), .whole = std::chrono::seconds(20)};

/// The archive is slow for lists of many sites.
QHash<std::string, QIcon>& knownIcons()
{
    static QHash<std::string, QIcon> icons;
    return icons;
}

/// Null for what is no picture.
QIcon readPicture(const QByteArray& bytes)
{
    QPixmap picture;
    return picture.loadFromData(bytes) ? QIcon(picture) : QIcon();
}

} // namespace

std::string GetUrlHostName(const std::string& url)
{
    return QUrl(QString::fromStdString(url)).host().toStdString();
}

std::string GetFaviconEntryName(const std::string& host)
{
    const auto number = crc32(0, reinterpret_cast<const Bytef*>(host.data()), uInt(host.size()));
    return MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), QString::number(number) + QStringLiteral(".fic"));
}

QIcon LoadFaviconIcon(const std::string& host)
{
    const auto known = knownIcons().constFind(host);
    if (known != knownIcons().cend())
        return *known;
    const CLMMemBufPtr bytes = host.empty() ? nullptr : ReadUserArchiveEntry(GetFaviconEntryName(host));
    const QIcon picture = bytes ? readPicture(bytes->bytes()) : QIcon();
    // The globe is remembered too, so a host without a picture costs one look into the archive;
    // FetchFavicon overwrites it once a real picture comes.
    return knownIcons()[host] = picture.isNull() ? lm::icon(QStringLiteral("globe")) : picture;
}

void FetchFavicon(const std::string& url, QObject* receiver, std::function<void()> arrived)
{
    // A site that has none is not asked again before the next start.
    static std::set<std::string> asked;
    const std::string host = GetUrlHostName(url);
    // The insertion stands last, so a host is marked as asked only when a download follows.
    if (host.empty() || FindUserArchiveEntry(GetFaviconEntryName(host)) || !asked.insert(host).second)
        return;
    auto* const download = new CLMDownload(iconLimits);
    QObject::connect(download, &CLMDownload::finished, download,
                     [=, guard = QPointer(receiver)](const QByteArray& bytes, const QString&) {
                         // Deferred, because the download is still emitting the signal that runs
                         // this.
                         download->deleteLater();
                         const QIcon picture = readPicture(bytes);
                         if (picture.isNull())
                             return;
                         knownIcons()[host] = picture;
                         WriteUserArchiveEntry(GetFaviconEntryName(host), std::make_shared<CLMMemBuf>(bytes));
                         // The picture is stored even if the receiver has gone; only the callback
                         // is left out.
                         if (guard)
                             arrived();
                     });
    QUrl address(QString::fromStdString(url));
    // Scheme, host and port stay: a page at "/a?q=1#x" leads to "/favicon.ico".
    address.setPath(QStringLiteral("/favicon.ico"));
    address.setQuery(QString());
    address.setFragment(QString());
    address.setUserInfo(QString());
    download->Start(address);
}
