/*
 * Shows a picture in a window and turns points of one into points of the other; zoom and scroll
 * decide both, so a click meets what was drawn. A map adds the places from the file beside its
 * picture: Open loads the picture, reads the places, hands picture and problem to SetBitmap, and
 * derives the degrees per pixel from two of the places. A click on a map goes from the window to
 * the picture and on to the units of the map file, in which the rectangles of the names are given.
 */
#include "books/maps/MapContainer.h"

#include "base/BookPath.h"
#include "base/SafeFile.h"
#include "books/DiriImageLoader.h"
#include "locations/BookLocation.h"

#include <QtGui/QPainter>

#include <cmath>

namespace
{

/// Along one axis: a picture that fits stands in the middle.
double startOf(int picture, int window, double zoom, double scroll)
{
    const int size = static_cast<int>(picture * zoom);
    // A picture of 1000 pixels at zoom 0.5 takes 500. In a window of 600 it starts at 50, whatever
    // the scroll; in one of 400 with scroll 100 it starts at -50.
    return size < window ? (window - size) / 2 : -scroll * zoom;
}

int toScreen(int pixel, int picture, int window, double zoom, double scroll)
{
    return qRound(startOf(picture, window, zoom, scroll) + zoom * pixel);
}

int toBitmap(int point, int picture, int window, double zoom, double scroll)
{
    constexpr double rounding = 1e-6;
    // floor keeps points left of or above the picture negative, where a plain cast would move some
    // of them to pixel 0. The small addition keeps a quotient like 2.9999999999, which stands for
    // 3, from becoming 2.
    return static_cast<int>(std::floor((point - startOf(picture, window, zoom, scroll)) / zoom + rounding));
}

} // namespace

QPoint CLM9BitmapContainer::ToScreen(QPoint point, QSize window) const
{
    return {toScreen(point.x(), GetWidth(), window.width(), m_zoom, m_scroll.x()),
            toScreen(point.y(), GetHeight(), window.height(), m_zoom, m_scroll.y())};
}

QPoint CLM9BitmapContainer::ToBitmap(QPoint point, QSize window) const
{
    return {toBitmap(point.x(), GetWidth(), window.width(), m_zoom, m_scroll.x()),
            toBitmap(point.y(), GetHeight(), window.height(), m_zoom, m_scroll.y())};
}

void CLM9BitmapContainer::Draw(QPainter& painter, QSize window) const
{
    const QRect whole(QPoint(), window);
    painter.fillRect(whole, painter.background());
    if (GetBitmap().isNull()) {
        constexpr int margin = 16;
        painter.drawText(whole.adjusted(margin, margin, -margin, -margin), Qt::AlignCenter | Qt::TextWordWrap,
                         m_problem);
        return;
    }
    const QImage& bitmap = FindBitmapFor(m_zoom);
    const QPoint corner = ToScreen({}, window);
    // The chosen bitmap may be a reduced one, so the zoom is converted to its size: at zoom 0.3 a
    // picture of 1000 pixels is drawn from the one with 500, at scale 0.6. Taking the real widths
    // also evens out halves that were rounded.
    const double scale = m_zoom * GetWidth() / bitmap.width();
    // Only what is seen, and a little more, so that its edges are smooth.
    constexpr int border = 2;
    // The window in pixels of the chosen bitmap. It may reach beyond the picture, so the next line
    // cuts it down to what exists.
    const QRectF seen(QPointF(-corner) / scale, QSizeF(window) / scale);
    const QRect part = seen.toAlignedRect().adjusted(-border, -border, border, border) & bitmap.rect();
    painter.setRenderHint(QPainter::SmoothPixmapTransform, scale != 1);
    const QRectF place(corner + QPointF(part.topLeft()) * scale, QSizeF(part.size()) * scale);
    painter.fillRect(place, Qt::white); // of pictures that are drawn on nothing
    painter.drawImage(place, bitmap, part);
}

void CLM9BitmapContainer::SetBitmap(QImage bitmap, const QString& problem)
{
    const auto format = bitmap.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32;
    // Replacing the whole list also drops the smaller copies, which were made from the picture
    // before. One entry stays even for a null picture, as GetBitmap() relies on it.
    m_bitmaps = {std::move(bitmap).convertToFormat(format)}; // which is drawn fastest
    m_problem = problem;
}

/// At most twice as large as it is seen.
const QImage& CLM9BitmapContainer::FindBitmapFor(double zoom) const
{
    std::size_t place = 0;
    // Each doubling of the zoom goes one bitmap further: 0.2 becomes 0.4 and then 0.8, which
    // selects the third, a quarter as wide as the picture. A missing one is made from its
    // predecessor. The returned reference holds only until the list grows or is replaced.
    for (; zoom <= 0.5; zoom *= 2) {
        if (++place == m_bitmaps.size())
            m_bitmaps.push_back(m_bitmaps.back().scaled((m_bitmaps.back().size() / 2).expandedTo({1, 1}),
                                                        Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    }
    return m_bitmaps[place];
}

void CLM9BitmapContainer::Print(QPainter& printer, int screenDpi) const
{
    const QRect paper = printer.viewport();
    const QPaintDevice& device = *printer.device();
    // Multiplying first keeps the whole-number division exact enough: 960 pixels at 96 dots per
    // inch become 960 * 600 / 96 = 6000 dots, or 10 inches, on a printer with 600.
    QSize size(GetWidth() * device.logicalDpiX() / screenDpi, GetHeight() * device.logicalDpiY() / screenDpi);
    if (size.width() > paper.width() || size.height() > paper.height())
        size.scale(paper.size(), Qt::KeepAspectRatio);
    QRect target(QPoint(), size);
    target.moveCenter(paper.center());
    printer.setRenderHint(QPainter::SmoothPixmapTransform);
    printer.drawImage(target, GetBitmap());
}

std::shared_ptr<CLMBookLocation> CLM9BitmapContainer::OnClick(QPoint, QSize) const
{
    return nullptr;
}

bool CLM9MapContainer::Open(lm::BookId book, const std::string& path, std::string* reason)
{
    const CLMMediaLocation picture(book, path, "Map Background");
    std::string problem;
    QImage bitmap;
    // Cleared here because loading can fail before ReadMapFile gets to empty it, and the places of
    // the last map would stay under the new picture.
    m_map = {};
    try {
        bitmap = LoadPicture(picture);
        // Comes after the picture has been stored in bitmap, so a fault in the map file leaves the
        // picture to be shown, with the names read up to there.
        ReadPlaces(picture);
    } catch (const std::exception& error) {
        problem = error.what();
        if (reason)
            *reason = problem;
    }
    SetBitmap(std::move(bitmap), QString::fromStdString(problem));
    Calibrate();
    return problem.empty();
}

QImage CLM9MapContainer::LoadPicture(const CLMMediaLocation& picture) const
{
    const QString folder = picture.GetFullPath();
    const CLMDiriImageLoader loader(folder);
    QImage bitmap = folder.isEmpty() || !loader.CanLoad(picture) ? QImage() : loader.GetBitmap(picture);
    if (bitmap.isNull())
        throw lm::FileError(QString::fromStdString(picture.GetPath()),
                            QStringLiteral("the picture of this map is missing, or can't be shown"));
    return bitmap;
}

void CLM9MapContainer::ReadPlaces(const CLMMediaLocation& picture)
{
    const QString name = QString::fromStdString(picture.GetPath());
    const QString folder = picture.GetFullPath();
    // The map of "ruth.new.jpg" is "ruth.new.map", or else "ruth.map".
    const qsizetype start = std::max(name.lastIndexOf(u'/'), name.lastIndexOf(u'\\')) + 1;
    QString map;
    // The second search begins behind the last separator, so a dot in a folder's name can't cut
    // the path short.
    for (const qsizetype dot : {name.lastIndexOf(u'.'), name.indexOf(u'.', start)}) {
        if (map.isEmpty())
            map = lm::findBookFile(folder, name.left(dot) + QStringLiteral(".map"));
    }
    if (map.isEmpty())
        throw lm::FileError(name, QStringLiteral("this picture has no map that knows its places"));
    ReadMapFile(map, m_map);
}

void CLM9MapContainer::Calibrate()
{
    m_calibration = {};
    const std::vector<CLM9PlaceName>& places = m_map.placeNames;
    if (places.empty())
        return;
    const CLM9PlaceName& first = places.front();
    const QPoint start = m_map.ToBitmap(first.position);
    // The first other place that tells something along both axes.
    for (const CLM9PlaceName& other : places) {
        const QPoint way = m_map.ToBitmap(other.position) - start;
        if (way.x() == 0 || way.y() == 0)
            continue;
        // Degrees are taken to grow evenly with pixels. Say the first place is at pixel (100, 200)
        // with latitude 32 and longitude 35, the other at (300, 600) with 31 and 36. A pixel then
        // has -1 / 400 = -0.0025 degrees of latitude and 1 / 200 = 0.005 of longitude, and the
        // corner lies at 32.5 and 34.5.
        const CLMCoordinates perPixel{(other.coordinates.latitude - first.coordinates.latitude) / way.y(),
                                      (other.coordinates.longitude - first.coordinates.longitude) / way.x()};
        m_calibration = {{first.coordinates.latitude - start.y() * perPixel.latitude,
                          first.coordinates.longitude - start.x() * perPixel.longitude},
                         perPixel};
        return;
    }
}

std::optional<CLMCoordinates> CLM9MapContainer::ToLatLong(QPoint pixel) const
{
    if (!m_calibration)
        return {};
    const auto& [origin, perPixel] = *m_calibration;
    return CLMCoordinates{pixel.y() * perPixel.latitude + origin.latitude,
                          pixel.x() * perPixel.longitude + origin.longitude};
}

std::shared_ptr<CLMBookLocation> CLM9MapContainer::OnClick(QPoint point, QSize window) const
{
    const QPoint inMap = m_map.FromBitmap(ToBitmap(point, window));
    // Where rectangles overlap, the first place in the file's order wins.
    for (const CLM9PlaceName& place : m_map.placeNames) {
        if (place.rectangle.contains(inMap))
            return std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(place.name));
    }
    return nullptr;
}
