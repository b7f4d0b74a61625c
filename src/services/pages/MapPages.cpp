/*
 * Fills the map template with a position, a zoom and the addresses of the tile and search services
 * from the settings. The address of the tiles decides the path: unless it is a web address with a
 * host, the reader gets a message with the coordinates instead. The interactive map takes the same
 * path with an empty place name.
 */
#include "pages/MapPages.h"

#include "core/Settings.h"
#include "markup/PageFrames.h"
#include "markup/Template.h"

#include <QUrl>

namespace
{

constexpr int mapTemplate = 429;

/// "https://maps.example.org", for the policy of the page; empty when this is no address of the web.
std::string originOf(const std::string& address)
{
    const QUrl url(QString::fromStdString(address));
    // A host is required as well as the scheme, so an address that is only begun counts as none.
    if ((url.scheme() != u"https" && url.scheme() != u"http") || url.host().isEmpty())
        return {};
    // The port isn't among the parts removed, because it belongs to an origin.
    constexpr auto noOrigin = QUrl::RemovePath | QUrl::RemoveUserInfo | QUrl::RemoveQuery | QUrl::RemoveFragment;
    return url.toString(QUrl::FullyEncoded | noOrigin).toStdString();
}

// The sign becomes a letter: -33.8688 with N and S gives 33.8688° S. Zero takes the positive
// letter. Six significant digits are kept.
std::string degrees(double value, const char* positive, const char* negative)
{
    return QByteArray::number(std::abs(value), 'g', 6).toStdString() + "° " + (value < 0 ? negative : positive);
}

CLMMemBufPtr makePageWithoutMap(double latitude, double longitude, const std::string& place)
{
    const std::string where = degrees(latitude, "N", "S") + ", " + degrees(longitude, "E", "W");
    return lm::makeMessagePage(
        QString::fromStdString(place.empty() ? where : place),
        QStringLiteral("%1. Maps are drawn by a service on the web, and none has been chosen in the preferences yet.")
            .arg(QString::fromStdString(where)));
}

} // namespace

CLMMemBufPtr BuildMapPage(double latitude, double longitude, std::int32_t zoom, const std::string& place)
{
    const auto settings = CLMSettings::Instance();
    const std::string& tiles = settings->m_mapservice;
    const std::string& search = settings->m_mapsearch;
    // Only the tiles are needed for a map. Without a usable search address the page is built all
    // the same, with an empty SEARCHORIGIN.
    if (originOf(tiles).empty())
        return makePageWithoutMap(latitude, longitude, place);

    lm::TemplateValues values;
    // QByteArray::number() writes a point whatever the locale, so the number stays readable for a
    // script.
    values.set("LATITUDE", QByteArray::number(latitude, 'g', 6).toStdString());
    values.set("LONGITUDE", QByteArray::number(longitude, 'g', 6).toStdString());
    values.set("ZOOM", std::to_string(zoom));
    values.set("PLACENAME", lm::toHtml(place));
    values.set("TILES", lm::toHtml(tiles));
    values.set("TILESORIGIN", lm::toHtml(originOf(tiles)));
    values.set("SEARCH", lm::toHtml(search));
    values.set("SEARCHORIGIN", lm::toHtml(originOf(search)));
    return std::make_shared<CLMMemBuf>(
        QByteArray::fromStdString(lm::fillTemplate(LoadBinaryResource(mapTemplate), values)));
}

CLMMemBufPtr BuildInteractiveMapPage(double latitude, double longitude, std::int32_t zoom)
{
    // The empty name leaves PLACENAME empty; without a tile service, the coordinates become the
    // heading of the message.
    return BuildMapPage(latitude, longitude, zoom, {});
}
