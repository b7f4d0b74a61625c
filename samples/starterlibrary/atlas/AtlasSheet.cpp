/*
 * Reads the description of a map line by line. The first word of a line chooses a reader from a
 * table, and that reader takes the fields behind it one by one and adds them to the sheet. A sheet
 * can also borrow land and names from another, which is read by the same function. Whatever is
 * thrown while a line is read leaves as a FileError with the path and the number of the line.
 */
#include "starterlibrary/atlas/AtlasSheet.h"

#include "base/SafeFile.h"

#include <QFileInfo>

#include <map>

namespace lm
{

namespace
{

/// Numbers and texts that follow the first word of a line, divided by ";".
class Fields
{
public:
    explicit Fields(const QByteArray& line)
        : m_fields(line.split(';'))
    {
    }

    // Takes the field off the list, so the order of the calls is the order in the line. An empty
    // field between two semicolons is returned as empty; only a line that has run out throws.
    QByteArray next()
    {
        if (m_fields.isEmpty())
            throw std::runtime_error("something is missing");
        return m_fields.takeFirst().trimmed();
    }
    QString text() { return QString::fromUtf8(next()); }
    double number() { return toNumber(next()); }
    QPointF point() { return toPoint(next()); }
    AtlasSheet::Points points()
    {
        AtlasSheet::Points points;
        // Exactly one blank may stand between points: a second one gives an empty point, which
        // throws as no number.
        for (const QByteArray& point : next().split(' '))
            points.push_back(toPoint(point));
        return points;
    }

private:
    static double toNumber(const QByteArray& text)
    {
        bool isNumber = false;
        const double number = text.toDouble(&isNumber);
        if (!isNumber)
            throw std::runtime_error('"' + text.toStdString() + "\" is no number");
        return number;
    }
    static QPointF toPoint(const QByteArray& text)
    {
        const qsizetype comma = text.indexOf(',');
        // The file has y before x: "31.8,35.2" becomes x = 35.2 and y = 31.8.
        return {toNumber(text.mid(comma + 1)), toNumber(text.left(comma))};
    }

    QList<QByteArray> m_fields;
};

using Reader = void (*)(AtlasSheet& sheet, Fields& fields);

// The size is a template argument, so that each kind of place has a plain function that fits the
// table.
template <AtlasSheet::Place::Size size>
void readPlace(AtlasSheet& sheet, Fields& fields)
{
    const QString name = fields.text();
    const QPointF at = fields.point();
    sheet.places.push_back({size, name, at, fields.next()});
}

// The list to be filled is a template argument for the same reason. The size of the label loses
// its fraction: 12.7 becomes 12.
template <std::vector<AtlasSheet::Label> AtlasSheet::*labels>
void readLabel(AtlasSheet& sheet, Fields& fields)
{
    const QString text = fields.text();
    const QPointF at = fields.point();
    const int size = int(fields.number());
    (sheet.*labels).push_back({text, at, size, fields.number()});
}

const std::map<QByteArray, Reader>& readers()
{
    using Place = AtlasSheet::Place;
    static const std::map<QByteArray, Reader> readers = {
        {"title",
         [](AtlasSheet& sheet, Fields& fields) {
             sheet.title = fields.text();
             sheet.titleCorner = fields.point();
         }},
        {"area",
         [](AtlasSheet& sheet, Fields& fields) {
             // Only the first and the last point count. The list has at least one, since a bad
             // point throws before.
             const AtlasSheet::Points corners = fields.points();
             sheet.southWest = corners.front();
             sheet.northEast = corners.back();
         }},
        {"scale", [](AtlasSheet& sheet, Fields& fields) { sheet.scale = fields.number(); }},
        {"land", [](AtlasSheet& sheet, Fields& fields) { sheet.lands.push_back(fields.points()); }},
        {"lake", [](AtlasSheet& sheet, Fields& fields) { sheet.lakes.push_back(fields.points()); }},
        {"river",
         [](AtlasSheet& sheet, Fields& fields) {
             const QString name = fields.text();
             sheet.rivers.push_back({name, fields.points()});
         }},
        {"heights",
         [](AtlasSheet& sheet, Fields& fields) {
             const int width = int(fields.number());
             sheet.heights.push_back({width, fields.points()});
         }},
        {"route",
         [](AtlasSheet& sheet, Fields& fields) {
             const QString name = fields.text();
             const QString colour = fields.text();
             sheet.routes.push_back({name, colour, fields.points()});
         }},
        {"region", readLabel<&AtlasSheet::regions>},
        {"water", readLabel<&AtlasSheet::waters>},
        {"city", readPlace<Place::City>},
        {"town", readPlace<Place::Town>},
        {"village", readPlace<Place::Village>},
        {"mountain", readPlace<Place::Mountain>},
    };
    return readers;
}

/// What the map shares with another one: the land and, as far as they lie in its area, the names.
void takeFrom(const AtlasSheet& other, AtlasSheet& sheet)
{
    // The corners must be known by now, so the area has to stand above "land-of" in the file. With
    // y growing to the north, the south-west corner is the one with the smallest x and y.
    const QRectF area(sheet.southWest, sheet.northEast);
    const auto takeNames = [&area](const auto& from, auto& to, double margin = 0) {
        const QRectF inner = area.adjusted(margin, margin, -margin, -margin);
        std::ranges::copy_if(from, std::back_inserter(to),
                             [&inner](const auto& name) { return inner.contains(name.at); });
    };
    // A label needs room around its point. In an area from 30 to 40 a region must lie between 31.2
    // and 38.8, a water between 30.6 and 39.4; places may lie up to the edge.
    constexpr double halfName = 1.2; // in degrees
    // Lands, lakes, rivers and heights replace those read so far, while names are added to them.
    // Title, scale and routes are not taken over.
    sheet.lands = other.lands;
    sheet.lakes = other.lakes;
    sheet.rivers = other.rivers;
    sheet.heights = other.heights;
    takeNames(other.regions, sheet.regions, halfName);
    takeNames(other.waters, sheet.waters, halfName / 2);
    takeNames(other.places, sheet.places);
}

} // namespace

AtlasSheet readAtlasSheet(const QString& path)
{
    AtlasSheet sheet;
    int number = 0;
    for (const QByteArray& line : readFile(path).split('\n')) {
        // Blank lines and remarks count too, so that the number in an error is that of the line in
        // the file.
        ++number;
        if (line.trimmed().isEmpty() || line.startsWith('#'))
            continue;
        const QByteArray word = line.left(line.indexOf(' '));
        try {
            Fields fields(line.mid(word.size()));
            // This word stands outside the table because it needs the path: the other sheet is
            // looked up in the folder of this one.
            if (word == "land-of")
                takeFrom(readAtlasSheet(QFileInfo(path).dir().filePath(fields.text())), sheet);
            else
                readers().at(word)(sheet, fields);
        } catch (const std::exception& error) {
            throw FileError(path, QStringLiteral("line %1: %2").arg(number).arg(QString::fromUtf8(error.what())));
        }
    }
    return sheet;
}

} // namespace lm
