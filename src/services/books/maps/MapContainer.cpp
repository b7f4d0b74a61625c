#include "books/maps/MapContainer.h"

#include "base/BookPath.h"
#include "base/SafeFile.h"
#include "books/DiriImageLoader.h"
#include "locations/BookLocation.h"

#include <QtGui/QPainter>

namespace
{

/// Along one axis: a picture that fits stands in the middle.
int toScreen(int pixel, int picture, int window, double zoom, int scroll)
{
    const int size = static_cast<int>(picture * zoom);
    return static_cast<int>(size < window ? (window - size) / 2 + zoom * pixel : (pixel - scroll) * zoom);
}

int toBitmap(int point, int picture, int window, double zoom, int scroll)
{
    const int size = static_cast<int>(picture * zoom);
    return static_cast<int>(size < window ? (point - (window - size) / 2) / zoom : point / zoom + scroll);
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
    painter.fillRect(whole, Qt::white);
    if (m_bitmap.isNull()) {
        constexpr int margin = 16;
        painter.setPen(Qt::darkGray);
        painter.drawText(whole.adjusted(margin, margin, -margin, -margin), Qt::AlignCenter | Qt::TextWordWrap,
                         m_problem);
        return;
    }
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    const QPoint corner = ToScreen({}, window);
    const QPoint opposite = ToScreen({GetWidth(), GetHeight()}, window);
    painter.drawImage(QRect(corner, QSize(opposite.x() - corner.x(), opposite.y() - corner.y())), m_bitmap);
}

void CLM9BitmapContainer::Print(QPainter& printer, int screenDpi) const
{
    const QRect paper = printer.viewport();
    const QPaintDevice& device = *printer.device();
    QSize size(GetWidth() * device.logicalDpiX() / screenDpi, GetHeight() * device.logicalDpiY() / screenDpi);
    if (size.width() > paper.width() || size.height() > paper.height())
        size.scale(paper.size(), Qt::KeepAspectRatio);
    QRect target(QPoint(), size);
    target.moveCenter(paper.center());
    printer.setRenderHint(QPainter::SmoothPixmapTransform);
    printer.drawImage(target, m_bitmap);
}

std::shared_ptr<CLMBookLocation> CLM9BitmapContainer::OnClick(QPoint, QSize) const
{
    return nullptr;
}

bool CLM9MapContainer::Open(lm::BookId book, const std::string& picture, std::string* reason)
{
    m_bitmap = {};
    m_problem.clear();
    m_map = {};
    try {
        OpenFiles(CLMMediaLocation(book, picture, "Map Background"));
    } catch (const std::exception& error) {
        m_problem = QString::fromUtf8(error.what());
        if (reason)
            *reason = error.what();
    }
    Calibrate();
    return m_problem.isEmpty();
}

void CLM9MapContainer::OpenFiles(const CLMMediaLocation& picture)
{
    const QString name = QString::fromStdString(picture.GetPath());
    const QString folder = picture.GetFullPath();
    const CLMDiriImageLoader loader(folder);
    if (!folder.isEmpty() && loader.CanLoad(picture))
        m_bitmap = loader.GetBitmap(picture);
    if (m_bitmap.isNull())
        throw lm::FileError(name, QStringLiteral("the picture of this map is missing, or can't be shown"));

    // The map of "ruth.new.jpg" is "ruth.new.map", or else "ruth.map".
    const qsizetype start = std::max(name.lastIndexOf(u'/'), name.lastIndexOf(u'\\')) + 1;
    QString map;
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
    for (const CLM9PlaceName& place : m_map.placeNames) {
        if (place.rectangle.contains(inMap))
            return std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(place.name));
    }
    return nullptr;
}
