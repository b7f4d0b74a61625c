/*
 * Paints an atlas sheet into a picture in layers, from the sea up to the names, and notes where
 * each place ended up. The constructor settles the scale, the map's rectangle and the outline of
 * the land, which the later steps share. draw() then calls the steps in a fixed order, since each
 * paints over those before it. River names, labels and the title report the room they take to one
 * LabelPlacer, and drawPlaces comes after them to ask it for what is left.
 */
#include "starterlibrary/atlas/MapPainter.h"

#include "starterlibrary/atlas/LabelPlacer.h"
#include "starterlibrary/atlas/Relief.h"

#include <QtGui/QFontMetricsF>
#include <QtGui/QPainter>
#include <QtGui/QPainterPath>

#include <cmath>
#include <numbers>

namespace lm
{

namespace
{

constexpr int frame = 70;             ///< around the map, for the degrees
constexpr double weightOfLabel = 0.2; ///< of a region or water, which a place may cover
// Also the step by which drawRoutes sets each further route aside, and the height of its line in
// the title's key.
constexpr double routeWidth = 5;
constexpr double milesToDegree = 69.09;

const QColor paper(0xFA, 0xF5, 0xE8), land(0xF7, 0xEF, 0xDA), sea(0xC9, 0xDE, 0xE8), shore(0xEA, 0xF3, 0xF4),
    coast(0x5F, 0x86, 0x9C);
// The fourth number of the grid's colour is its alpha: the lines are faint and let the ground show
// through.
const QColor river(0x6F, 0x9D, 0xB8), waterText(0x3F, 0x6F, 0x8C), hills(0xB5, 0x8A, 0x50),
    grid(0x80, 0x6A, 0x48, 0x38);
const QColor regionText(0x9A, 0x5B, 0x32), ink(0x2B, 0x24, 0x1C), cityRed(0xA8, 0x2F, 0x1E),
    mountainText(0x6B, 0x4E, 0x2A);

// Qt takes the first of these families that is installed. The size is in pixels, so the text keeps
// its proportion to the picture whatever the resolution of the screen is.
QFont makeFont(int pixels, bool isBold = false, bool isItalic = false)
{
    QFont font;
    font.setFamilies({"Gentium Plus", "Liberation Serif", "DejaVu Serif"});
    font.setPixelSize(pixels);
    font.setBold(isBold);
    font.setItalic(isItalic);
    return font;
}

// Sizes are in pixels. The radius is half the side of the square that signOf draws around a place.
struct PlaceStyle {
    int textSize;
    bool isBold;
    double radius;
};

PlaceStyle styleOf(AtlasSheet::Place::Size size)
{
    switch (size) {
    case AtlasSheet::Place::City:
        return {34, true, 9};
    case AtlasSheet::Place::Town:
        return {28, false, 6.5};
    case AtlasSheet::Place::Village:
        return {23, false, 4.5};
    case AtlasSheet::Place::Mountain:
        return {24, false, 9};
    }
    return {};
}

// Serves for one picture: draw() ends the painter and moves the result out, so it can be called
// only once.
class MapPainter
{
public:
    explicit MapPainter(const AtlasSheet& sheet);

    DrawnMap draw();

private:
    QPointF toPixel(const QPointF& degrees) const;
    QPointF toDegrees(const QPointF& pixel) const;
    std::vector<QPointF> toPixels(const AtlasSheet::Points& points) const;

    void drawSea();
    void drawHeights();
    void drawWaters();
    void drawRoutes();
    void drawGrid();
    void drawLabel(const AtlasSheet::Label& label, const QColor& color, bool isItalic);
    void drawPlaces();
    void drawSign(const AtlasSheet::Place& place, const QPointF& at);
    void drawText(const QRectF& place, const QFont& font, const QColor& color, const QString& text);
    void drawFrame();
    void drawTitle();

    // Only a reference, so the sheet must outlive the painter.
    const AtlasSheet& m_sheet;
    const bool m_isDetailed; ///< a land, not half the world
    const double m_xScale;   ///< pixels to a degree of longitude
    const QRectF m_map;
    // In pixels, all lands in one path. drawSea strokes and fills it, drawHeights clips the relief
    // to it.
    QPainterPath m_land;
    DrawnMap m_drawn;
    // Paints on the picture in m_drawn and is declared after it, so that it is destroyed first.
    QPainter m_painter;
    LabelPlacer m_labels;
};

// Degrees of longitude shrink with the cosine of the latitude, and the middle of the sheet stands
// for all of it. At a middle of 60 degrees and a scale of 600, a degree of longitude gets 300
// pixels.
double longitudeScale(const AtlasSheet& sheet)
{
    const double middle = (sheet.southWest.y() + sheet.northEast.y()) / 2;
    return sheet.scale * std::cos(middle * std::numbers::pi / 180);
}

// The members are set in the order of their declaration: m_map needs m_xScale, and m_labels needs
// m_map. The sides of the map are rounded to whole pixels, so the picture is exactly one frame
// larger on each side.
MapPainter::MapPainter(const AtlasSheet& sheet)
    : m_sheet(sheet)
    , m_isDetailed(sheet.scale > 500)
    , m_xScale(longitudeScale(sheet))
    , m_map(frame, frame, std::round((sheet.northEast.x() - sheet.southWest.x()) * m_xScale),
            std::round((sheet.northEast.y() - sheet.southWest.y()) * sheet.scale))
    , m_labels(m_map)
{
    m_drawn.picture = QImage(int(m_map.width()) + 2 * frame, int(m_map.height()) + 2 * frame, QImage::Format_RGB32);
    m_drawn.picture.fill(paper);
    m_painter.begin(&m_drawn.picture);
    m_painter.setRenderHint(QPainter::Antialiasing);
    for (const AtlasSheet::Points& land : sheet.lands) {
        const std::vector<QPointF> points = toPixels(land);
        m_land.addPolygon(QPolygonF(QList<QPointF>(points.begin(), points.end())));
        m_land.closeSubpath();
    }
}

// The title plate and all labels have to be registered before drawPlaces, or names of places would
// be put where these stand. Clipping keeps the layers inside the map and is lifted for the frame,
// whose degrees are written outside it.
DrawnMap MapPainter::draw()
{
    m_painter.setClipRect(m_map);
    drawSea();
    drawHeights();
    drawWaters();
    drawGrid();
    drawRoutes();
    for (const AtlasSheet::Label& label : m_sheet.regions)
        drawLabel(label, regionText, false);
    for (const AtlasSheet::Label& label : m_sheet.waters)
        drawLabel(label, waterText, true);
    drawTitle();
    drawPlaces();
    m_painter.setClipping(false);
    drawFrame();
    m_painter.end();
    return std::move(m_drawn);
}

// Pixels count downwards and latitudes upwards, hence the way from the bottom. With the south-west
// at (34, 31), scales of 500 and 600 and the bottom at 1270, the point (35, 32) lands on (570,
// 670).
QPointF MapPainter::toPixel(const QPointF& degrees) const
{
    return {m_map.left() + (degrees.x() - m_sheet.southWest.x()) * m_xScale,
            m_map.bottom() - (degrees.y() - m_sheet.southWest.y()) * m_sheet.scale};
}

// The exact inverse of toPixel, without rounding.
QPointF MapPainter::toDegrees(const QPointF& pixel) const
{
    return {(pixel.x() - m_map.left()) / m_xScale + m_sheet.southWest.x(),
            (m_map.bottom() - pixel.y()) / m_sheet.scale + m_sheet.southWest.y()};
}

/// Typed points are few, so what lies between them is rounded.
QPainterPath smoothPath(const std::vector<QPointF>& points, bool isClosed)
{
    // The inner points are only the handles of quadratic curves, which meet at the middles between
    // neighbours, so the line passes near the points and not through them. There must be at least
    // one point.
    QPainterPath path;
    const auto count = points.size();
    const auto middle = [&](std::size_t i) { return (points[i % count] + points[(i + 1) % count]) / 2; };
    path.moveTo(isClosed ? middle(0) : points.front());
    // With four points, an open path curves around 1 and 2 and ends with a straight piece to 3. A
    // closed one runs i from 1 to 4, where 4 wraps to point 0 and leads back to the start.
    for (std::size_t i = 1; i + (isClosed ? 0 : 1) < count + (isClosed ? 1 : 0); ++i)
        path.quadTo(points[i % count], middle(i));
    if (isClosed)
        path.closeSubpath();
    else
        path.lineTo(points.back());
    return path;
}

std::vector<QPointF> MapPainter::toPixels(const AtlasSheet::Points& points) const
{
    std::vector<QPointF> pixels;
    for (const QPointF& point : points)
        pixels.push_back(toPixel(point));
    return pixels;
}

/// The water grows lighter towards the shore in lines, as engravers drew it. A small picture of them is quickly drawn.
void MapPainter::drawSea()
{
    constexpr int part = 2;
    constexpr int lines = 5;
    const double distance = m_isDetailed ? 20 : 9;
    QImage water(m_drawn.picture.size() / part, QImage::Format_RGB32);
    water.fill(sea);
    QPainter painter(&water);
    painter.setRenderHint(QPainter::Antialiasing);
    // The water has half the size, but m_land and the widths can stay in pixels of the full
    // picture.
    painter.scale(1.0 / part, 1.0 / part);
    const auto blend = [](double share) {
        const auto mix = [share](int a, int b) { return int(a + (b - a) * share); };
        return QColor(mix(sea.red(), shore.red()), mix(sea.green(), shore.green()), mix(sea.blue(), shore.blue()));
    };
    // From the widest stroke to the narrowest, or the wide ones would hide the others. In detail
    // the first is 200 pixels wide with a share of 0.2, the last 40 with the full colour of the
    // shore. The half of each stroke that falls on land is covered at the end.
    for (int line = lines; line > 0; --line) {
        const double share = double(lines - line + 1) / lines;
        const auto stroke = [&](const QColor& color, double width) {
            painter.strokePath(m_land, QPen(color, width, Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin));
        };
        // Four pixels wider than the next stroke, which leaves a darker edge of two pixels on each
        // side.
        stroke(blend(share).darker(107), 2 * distance * line + 4);
        stroke(blend(share), 2 * distance * line);
    }
    painter.end();
    // This hint stays on, so drawHeights has its enlarged relief smoothed as well.
    m_painter.setRenderHint(QPainter::SmoothPixmapTransform);
    m_painter.drawImage(m_drawn.picture.rect(), water);
    m_painter.fillPath(m_land, land);
}

void MapPainter::drawHeights()
{
    constexpr int part = 3; // enlarged, the shades get soft
    std::vector<MountainRange> ranges;
    for (const AtlasSheet::Heights& heights : m_sheet.heights) {
        // The relief is computed at a third of the size, so widths and crests shrink with it: a
        // width of 30 becomes 12.
        MountainRange range{toPixels(heights.points), 1.2 * heights.width / part};
        for (QPointF& point : range.crest)
            point /= part;
        ranges.push_back(std::move(range));
    }
    m_painter.save();
    // Intersects with the clip of the map instead of replacing it. The restore below takes only
    // the land away again.
    m_painter.setClipPath(m_land, Qt::IntersectClip);
    m_painter.drawImage(m_drawn.picture.rect(), shadeRelief(m_drawn.picture.size() / part, ranges));
    m_painter.restore();
    // Comes after the restore, as the clip would cut off the outer half of the line, and after the
    // relief, which would tint it.
    m_painter.strokePath(m_land, QPen(coast, 2.5));
}

void MapPainter::drawWaters()
{
    // Streams come before lakes, so that a lake covers the part of a river that runs through it.
    // The names wait for a loop of their own, or a later stream could cross them.
    for (const AtlasSheet::River& stream : m_sheet.rivers) {
        const QPainterPath path = smoothPath(toPixels(stream.points), false);
        m_painter.strokePath(path, QPen(river, 3.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    }
    for (const AtlasSheet::Points& points : m_sheet.lakes) {
        const QPainterPath lake = smoothPath(toPixels(points), true);
        m_painter.fillPath(lake, sea);
        m_painter.strokePath(lake, QPen(coast, 2.5));
    }
    // The name follows the stream at its middle.
    for (const AtlasSheet::River& stream : m_sheet.rivers) {
        if (stream.name.isEmpty())
            continue;
        const QPainterPath path = smoothPath(toPixels(stream.points), false);
        // Qt measures the angle of a path counterclockwise, but rotate() turns clockwise.
        const double angle = -path.angleAtPercent(0.45);
        // Brings the angle between -90 and 90, so that no name stands on its head: -200 becomes
        // -20, along the same line.
        const double upright = std::remainder(angle, 180);
        const QFont font = makeFont(22, false, true);
        m_painter.save();
        m_painter.translate(path.pointAtPercent(0.45));
        m_painter.rotate(upright);
        m_painter.setFont(font);
        m_painter.setPen(waterText);
        const QRectF name = QFontMetricsF(font).boundingRect(stream.name);
        const QPointF start(-name.width() / 2, -7);
        m_painter.drawText(start, stream.name);
        // The placer knows only upright rectangles in pixels of the picture, so it gets the box
        // around the turned name. This must happen before the restore, while the transform still
        // holds.
        m_labels.keepFree(m_painter.transform().mapRect(name.translated(start)), weightOfLabel);
        m_painter.restore();
    }
}

/// Those that go the same way lie beside each other.
void MapPainter::drawRoutes()
{
    // The first route lies where its points are, the second 5 pixels to the right and down, the
    // third 10. Without this, a later route would hide an earlier one on a shared stretch.
    QPointF shift;
    for (const AtlasSheet::Route& route : m_sheet.routes) {
        const std::vector<QPointF> points = toPixels(route.points);
        QPainterPath path;
        path.addPolygon(QPolygonF(QList<QPointF>(points.begin(), points.end())));
        m_painter.strokePath(path.translated(shift),
                             QPen(QColor(route.colour), routeWidth, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        shift += QPointF(routeWidth, routeWidth);
    }
}

void MapPainter::drawGrid()
{
    m_painter.setPen(QPen(grid, 1.5));
    const double step = m_isDetailed ? 0.5 : 5;
    // Starts at the first multiple of the step inside the map: from 34.2 with a step of 0.5 that
    // is ceil(68.4) * 0.5 = 34.5. drawFrame counts the same way, so its numbers stand at these
    // lines.
    for (double x = std::ceil(m_sheet.southWest.x() / step) * step; x < m_sheet.northEast.x(); x += step)
        m_painter.drawLine(toPixel({x, m_sheet.southWest.y()}), toPixel({x, m_sheet.northEast.y()}));
    for (double y = std::ceil(m_sheet.southWest.y() / step) * step; y < m_sheet.northEast.y(); y += step)
        m_painter.drawLine(toPixel({m_sheet.southWest.x(), y}), toPixel({m_sheet.northEast.x(), y}));
}

void MapPainter::drawLabel(const AtlasSheet::Label& label, const QColor& color, bool isItalic)
{
    QFont font = makeFont(label.size, false, isItalic);
    font.setLetterSpacing(QFont::PercentageSpacing, isItalic ? 112 : 128);
    // Measured after the spacing is set, or the width would be too small and the label off its
    // centre.
    const QFontMetricsF metrics(font);
    const double width = metrics.horizontalAdvance(label.text);
    m_painter.save();
    m_painter.translate(toPixel(label.at));
    m_painter.rotate(label.angle);
    QColor ink = color;
    ink.setAlphaF(0.8F);
    m_painter.setFont(font);
    m_painter.setPen(ink);
    // The point of the label is now the origin, and the box is centred on it, so the text also
    // turns around its middle.
    const QRectF place(-width / 2, -metrics.ascent() / 2, width, metrics.ascent());
    m_painter.drawText(QPointF(place.left(), place.bottom() - metrics.descent() / 2), label.text);
    m_labels.keepFree(m_painter.transform().mapRect(place), weightOfLabel);
    m_painter.restore();
}

void MapPainter::drawPlaces()
{
    using Place = AtlasSheet::Place;
    std::vector<const Place*> places;
    for (const Place& place : m_sheet.places)
        places.push_back(&place);
    // Cities choose their room first, then towns, villages and mountains, as the enum lists them.
    // Places of one size keep the order of the table.
    std::ranges::stable_sort(places, {}, &Place::size);

    const auto signOf = [this](const Place& place) {
        const double radius = styleOf(place.size).radius;
        // Rounded to a whole pixel, so that the position handed out is the very centre of the
        // sign.
        const QPointF at = toPixel(place.at).toPoint();
        return QRectF(at - QPointF(radius, radius), at + QPointF(radius, radius));
    };
    // All signs are registered before the first name is placed, or an early name could settle on
    // the sign of a later place. The weight makes covering a sign four times as costly as covering
    // a name.
    for (const Place* const place : places)
        m_labels.keepFree(signOf(*place), 4);
    for (const Place* const place : places) {
        const PlaceStyle style = styleOf(place->size);
        const bool isMountain = place->size == Place::Mountain;
        const QString text = isMountain ? "Mount " + place->name : place->name;
        const QFont font = makeFont(style.textSize, style.isBold, isMountain);
        const QFontMetricsF metrics(font);
        const QRectF sign = signOf(*place);
        // The room is measured from the capitals, with some space above and below them. drawText
        // centres the capitals in it.
        const QRectF label = m_labels.place(sign, {metrics.horizontalAdvance(text), metrics.capHeight() * 1.7});
        drawSign(*place, sign.center());
        drawText(label, font, isMountain ? mountainText : ink, text);
        // As exact as the pixel, so that any two places give the same scale.
        const QPointF degrees = toDegrees(sign.center());
        // The name is stored without the "Mount" that was painted. The rectangle spans sign and
        // name and is widened to whole pixels.
        m_drawn.places.push_back({.name = place->name,
                                  .latitude = degrees.y(),
                                  .longitude = degrees.x(),
                                  .position = sign.center().toPoint(),
                                  .rectangle = (sign | label).toAlignedRect()});
    }
    std::ranges::sort(m_drawn.places, std::greater(), &MapPlace::name);
}

void MapPainter::drawSign(const AtlasSheet::Place& place, const QPointF& at)
{
    const double radius = styleOf(place.size).radius;
    m_painter.setPen(QPen(ink, 2));
    if (place.size == AtlasSheet::Place::Mountain) {
        m_painter.setBrush(hills);
        m_painter.drawPolygon(QPolygonF(
            {at + QPointF(-radius, radius * 0.7), at + QPointF(0, -radius), at + QPointF(radius, radius * 0.7)}));
        return;
    }
    m_painter.setBrush(place.size == AtlasSheet::Place::City ? cityRed : paper);
    m_painter.drawEllipse(at, radius, radius);
}

/// With a light seam, which keeps it apart from what it covers.
void MapPainter::drawText(const QRectF& place, const QFont& font, const QColor& color, const QString& text)
{
    QPainterPath letters;
    const QFontMetricsF metrics(font);
    // addText wants the baseline, which lies half the height of a capital below the centre.
    letters.addText(place.left(), place.center().y() + metrics.capHeight() / 2, font, text);
    QColor seam = land;
    seam.setAlphaF(0.85F);
    // Stroked before the fill: of its 6 pixels, 3 lie outside the letters, and the inner half
    // disappears under them.
    m_painter.strokePath(letters, QPen(seam, 6, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    m_painter.fillPath(letters, color);
}

void MapPainter::drawFrame()
{
    // drawSign leaves its brush set, and drawRect would fill the whole map with it.
    m_painter.setBrush(Qt::NoBrush);
    m_painter.setPen(QPen(ink, 3));
    m_painter.drawRect(m_map);
    m_painter.setPen(QPen(ink, 1.5));
    m_painter.drawRect(m_map.adjusted(-frame / 2, -frame / 2, frame / 2, frame / 2));
    m_painter.setFont(makeFont(22));
    const double step = m_isDetailed ? 0.5 : 5;
    // 34.5 gives round(2070) % 60 = 30 and so 34°30'E, while a whole degree such as 35 has no
    // minutes and gives 35°E.
    const auto name = [](double degrees, QChar side) {
        const int minutes = int(std::round(degrees * 60)) % 60;
        return QString::number(int(degrees)) + u'°' + (minutes ? QString::number(minutes) + u'\'' : QString()) + side;
    };
    for (double x = std::ceil(m_sheet.southWest.x() / step) * step; x < m_sheet.northEast.x(); x += step) {
        // Both boxes are half a frame high and touch the map, so the numbers stand between the two
        // lines of the frame. Only the x of toPixel counts here, so any latitude would do.
        for (const double y : {m_map.top() - frame / 2.0, m_map.bottom()})
            m_painter.drawText(QRectF(toPixel({x, 0}).x() - 60, y, 120, frame / 2.0), Qt::AlignCenter, name(x, 'E'));
    }
    for (double y = std::ceil(m_sheet.southWest.y() / step) * step; y < m_sheet.northEast.y(); y += step) {
        // These are the middles of the side strips. The text is turned around them and reads
        // upwards.
        for (const double x : {m_map.left() - frame / 4.0, m_map.right() + frame / 4.0}) {
            m_painter.save();
            m_painter.translate(x, toPixel({0, y}).y());
            m_painter.rotate(-90);
            m_painter.drawText(QRectF(-60, -frame / 4.0, 120, frame / 2.0), Qt::AlignCenter, name(y, 'N'));
            m_painter.restore();
        }
    }
}

void MapPainter::drawTitle()
{
    const QFont title = makeFont(58, true);
    const QFontMetricsF metrics(title);
    const double width = metrics.horizontalAdvance(m_sheet.title) + 80;
    constexpr double lineOfRoute = 38;
    const double routes = lineOfRoute * double(m_sheet.routes.size());
    // The plate grows by one line for each route: with three of them it is 190 + 114 = 304 pixels
    // high.
    const QRectF plate(toPixel(m_sheet.titleCorner), QSizeF(width, 190 + routes));
    m_painter.setPen(QPen(ink, 2));
    m_painter.setBrush(paper);
    m_painter.drawRect(plate);
    m_painter.drawRect(plate.adjusted(7, 7, -7, -7));
    m_painter.setFont(title);
    // Leaves a strip of 94 pixels at the top for the title, however many routes follow.
    m_painter.drawText(plate.adjusted(0, 16, 0, -80 - routes), Qt::AlignCenter, m_sheet.title);
    m_painter.setFont(makeFont(28));
    double line = plate.top() + 130;
    for (const AtlasSheet::Route& route : m_sheet.routes) {
        m_painter.fillRect(QRectF(plate.left() + 50, line - 11, 90, routeWidth), QColor(route.colour));
        m_painter.drawText(QPointF(plate.left() + 160, line), route.name);
        line += lineOfRoute;
    }

    const int miles = m_isDetailed ? 20 : 200;
    // At a scale of 600, 20 miles are 20 / 69.09 * 600, about 174 pixels. The scale of latitude
    // also fits a bar that lies east to west, at the middle latitude for which longitudeScale
    // corrects.
    const double length = miles / milesToDegree * m_sheet.scale;
    const QRectF bar(plate.center().x() - length / 2, plate.bottom() - 42, length, 9);
    m_painter.fillRect(bar, ink);
    // The second and fourth quarters become light, with 2 pixels of ink left above and below.
    for (const int part : {1, 3})
        m_painter.fillRect(QRectF(bar.left() + length / 4 * part, bar.top() + 2, length / 4, 5), paper);
    m_painter.setFont(makeFont(22));
    m_painter.drawText(QRectF(bar.left() - 40, bar.top() - 32, 80, 30), Qt::AlignCenter, "0");
    m_painter.drawText(QRectF(bar.right() - 80, bar.top() - 32, 160, 30), Qt::AlignCenter,
                       QString::number(miles) + " miles");
    m_labels.keepFree(plate, 4);
}

} // namespace

DrawnMap drawMap(const AtlasSheet& sheet)
{
    return MapPainter(sheet).draw();
}

} // namespace lm
