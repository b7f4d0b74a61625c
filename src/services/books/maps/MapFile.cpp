/*
 * Reads the places of a map from the streams of its compound file. ReadMapFile takes offset and
 * scale first, lets a table of the program correct them, then reads all rectangles, and last the
 * names, which refer to rectangles by number. It fills the caller's map as it goes, so what was
 * read before an error remains there; FindPlaceOnMaps and the map window count on that. ToBitmap
 * and FromBitmap later use offset and scale to change between the file's units and pixels of the
 * picture.
 */
#include "books/maps/MapFile.h"

#include "base/CodePages.h"
#include "base/ProgramData.h"
#include "base/SafeFile.h"
#include "base/Sqlite.h"
#include "books/maps/CompoundFile.h"

#include <QDataStream>
#include <QFileInfo>
#include <QIODevice>

#include <cmath>

namespace
{

/// Reads the numbers of a stream one after another. Behind its end there are only zeros, and the end is noticed.
class Numbers : public QDataStream
{
public:
    explicit Numbers(const QByteArray& bytes, int start = 0)
        : QDataStream(bytes)
    {
        setByteOrder(LittleEndian);
        skipRawData(start);
    }
    template <class T>
    T next()
    {
        T number{};
        *this >> number;
        return number;
    }
    QPoint nextPoint()
    {
        const auto x = next<qint32>();
        return {x, next<qint32>()};
    }
    // The stream keeps its first error, so one question after several reads covers them all.
    bool isPastEnd() const { return status() != Ok; }
};

/// Positions from files can be anything.
int toPixel(double value)
{
    constexpr double farthest = 1 << 30;
    // The limit has to come before the cast, because converting a double that doesn't fit into an
    // int is undefined. What isn't a finite number becomes 0.
    return std::isfinite(value) ? static_cast<int>(std::clamp(value, -farthest, farthest)) : 0;
}

void readProperties(const lm::CompoundFile& file, CLM9MapMetadata& map)
{
    constexpr int offsets = 4 + 264; // behind the record's length
    Numbers numbers(file.stream("MapProperties").value_or(QByteArray()), offsets);
    const QPoint offset = numbers.nextPoint();
    const auto percent = numbers.next<qint32>();
    // A missing or short stream ends here, before anything is assigned, so the map keeps its
    // default offset and scale together.
    if (numbers.isPastEnd())
        return;
    map.offset = offset;
    if (percent > 0)
        map.scale = percent / 100.0;
}

std::vector<QRect> readRectangles(const lm::CompoundFile& file)
{
    Numbers numbers(file.stream("MapOverlays/OverlayObjectArray").value_or(QByteArray()));
    std::vector<QRect> rectangles;
    // The count comes from the file and may be far too high; it reserves no memory, and the loop
    // stops where the bytes do. Each rectangle keeps its place in the list, since names refer to
    // it by that number.
    for (auto count = numbers.next<quint32>(); count > 0; --count) {
        numbers.skipRawData(8);
        const QPoint topLeft = numbers.nextPoint();
        const QPoint bottomRight = numbers.nextPoint();
        if (numbers.isPastEnd())
            break;
        rectangles.emplace_back(topLeft, bottomRight);
    }
    return rectangles;
}

/// Throws when the stream ends too early.
QStringList readTexts(const QByteArray& stream)
{
    Numbers numbers(stream);
    QStringList texts;
    for (auto count = numbers.next<quint32>(); count > 0; --count) {
        const auto length = numbers.next<quint32>();
        // The length is compared with what is left before anything is read, so a wrong one can't
        // ask for a huge block.
        if (numbers.isPastEnd() || length > numbers.device()->bytesAvailable())
            throw std::runtime_error("the names on the map are damaged");
        // Reading from the device moves the stream along too, so the next length is taken from
        // right behind this text.
        texts.append(lm::fromWindows1252(numbers.device()->read(length)));
    }
    return texts;
}

CLM9PlaceName readPlaceName(const lm::CompoundFile& file, const QString& folder, const std::vector<QRect>& rectangles)
{
    constexpr int recordSize = 208;
    const auto record = file.stream(folder + "/FixedSizeData1");
    const auto texts = file.stream(folder + "/VarSizeData1");
    if (!record || record->size() < recordSize || !texts)
        throw std::runtime_error("a name on the map is missing");

    CLM9PlaceName place;
    place.record = record->left(recordSize);
    place.furtherTexts = readTexts(*texts);
    // The first text is the name itself; only those after it stay in furtherTexts.
    if (!place.furtherTexts.isEmpty())
        place.name = place.furtherTexts.takeFirst();
    // The two numbers of 8 bytes stand at 78 and 86, the point at 182 to 189. All lie within the
    // 208 bytes checked above, so no end needs to be looked for.
    Numbers coordinates(*record, 78);
    place.coordinates.latitude = coordinates.next<double>();
    place.coordinates.longitude = coordinates.next<double>();
    place.position = Numbers(*record, 182).nextPoint();
    const auto rectangle = Numbers(*record).next<quint32>();
    // A number without a rectangle isn't an error: the place keeps its default one and is still
    // listed.
    if (rectangle < rectangles.size())
        place.rectangle = rectangles[rectangle];
    return place;
}

/// The pictures of some maps are cut differently than their files say.
void correctPlaces(const QString& mapName, CLM9MapMetadata& map)
{
    using namespace sqlite3x;
    sqlite3_connection table(lm::programDataFile("maps.db3"), sqlite3_connection::Access::readOnly);
    sqlite3_statement find(table, "select scale, rule, x, y from MapCalibration where name = ?");
    find.bind(1, mapName);
    sqlite3_cursor row = find.execute_reader();
    if (!row.read())
        return;
    // The new scale must be set before the rules, as rule 1 divides by it: a shift of (100, 40) at
    // scale 0.5 gives the offset (200, 80). Rule 0 adds the shift to the file's own offset, and
    // other rules put it in that offset's place.
    map.scale = row.get_double(0);
    const QPoint shift(row.get_int(2), row.get_int(3));
    switch (row.get_int(1)) {
    case 0:
        map.offset = {toPixel(double(map.offset.x()) + shift.x()), toPixel(double(map.offset.y()) + shift.y())};
        break;
    case 1:
        map.offset = {toPixel(shift.x() / map.scale), toPixel(shift.y() / map.scale)};
        break;
    default:
        map.offset = shift;
    }
}

} // namespace

QPoint CLM9MapMetadata::ToBitmap(QPoint place) const
{
    // With offset (200, 80) and scale 0.5, the place (600, 280) becomes pixel (200, 100), and
    // FromBitmap leads back to (600, 280). Subtracting as doubles avoids an overflow with extreme
    // positions.
    return {toPixel((double(place.x()) - offset.x()) * scale), toPixel((double(place.y()) - offset.y()) * scale)};
}

QPoint CLM9MapMetadata::FromBitmap(QPoint pixel) const
{
    return {toPixel(pixel.x() / scale + offset.x()), toPixel(pixel.y() / scale + offset.y())};
}

void ReadMapFile(const QString& path, CLM9MapMetadata& map)
{
    // Opened before the map is emptied: when this throws, the caller's map is still as it was.
    const lm::CompoundFile file(path);
    map = {};
    readProperties(file, map);
    // Has to follow readProperties, because a correction may build on the offset from the file.
    correctPlaces(QFileInfo(path).fileName(), map);

    const QString folder = "MapOverlays/PlaceNames";
    const std::vector<QRect> rectangles = readRectangles(file);
    const auto properties = file.stream(folder + "/PlaceNameProperties");
    if (!properties)
        throw lm::FileError(path, "it has no names of places");
    const auto count = Numbers(*properties).next<quint32>();
    try {
        // The names lie in folders PN0, PN1 and so on. The first that is missing or damaged ends
        // the loop with an error, so even a wildly wrong count stops there.
        for (quint32 i = 0; i < count; ++i)
            map.placeNames.push_back(readPlaceName(file, QStringLiteral("%1/PN%2").arg(folder).arg(i), rectangles));
    } catch (const std::runtime_error& error) {
        throw lm::FileError(path, QString::fromUtf8(error.what()));
    }
}

std::optional<CLMCoordinates> FindPlaceOnMaps(const QString& folder, const QString& name)
{
    for (const QFileInfo& file : QDir(folder).entryInfoList({QStringLiteral("*.map")}, QDir::Files)) {
        // A new map for each file, so that one that can't be opened doesn't offer the names of the
        // file before.
        CLM9MapMetadata map;
        try {
            ReadMapFile(file.filePath(), map);
        } catch (const lm::FileError&) {
            // The names before the fault are there.
        }
        // The first match ends the search, and later files aren't opened.
        for (const CLM9PlaceName& place : map.placeNames)
            if (place.name.compare(name, Qt::CaseInsensitive) == 0)
                return place.coordinates;
    }
    return {};
}
