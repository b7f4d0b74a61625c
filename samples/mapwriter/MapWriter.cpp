/*
 * Turns a list of places into the streams of a map file and has writeCompoundFile pack them. Two
 * streams hold properties of the map and the number of places, one holds the clickable rectangles
 * in the order of the list, and each place has a folder of its own, numbered by its index, with
 * its numbers and its texts. Numbers are little-endian and stand at fixed offsets.
 */
#include "mapwriter/MapWriter.h"

#include "mapwriter/CompoundFileWriter.h"

#include <QtEndian>

namespace lm
{

namespace
{

// The width follows from the type: an int takes 4 bytes, a double 8. Another argument type would
// move all that follows.
template <class... Numbers>
QByteArray packed(Numbers... numbers)
{
    QByteArray bytes;
    const auto add = [&bytes](auto number) {
        char little[sizeof number];
        qToLittleEndian(number, little);
        bytes.append(little, sizeof number);
    };
    (add(numbers), ...);
    return bytes;
}

/// Fields whose meaning isn't known.
QByteArray gap(int size)
{
    return QByteArray(size, '\0');
}

} // namespace

QByteArray writeMap(const std::vector<MapPlace>& places, QPoint offset, int percent)
{
    QMap<QString, QByteArray> streams;
    streams["MapProperties"] = packed(276) + gap(264) + packed(offset.x(), offset.y(), percent);
    const QString folder = "MapOverlays/PlaceNames/";
    streams[folder + "PlaceNameProperties"] = packed(int(places.size()));
    QByteArray rectangles = packed(int(places.size()));
    for (int i = 0; i < int(places.size()); ++i) {
        const MapPlace& place = places[i];
        const QRect& area = place.rectangle;
        // QRect counts its last pixel in: from left 10 and width 5 comes right 14.
        rectangles += packed(0, 0, area.left(), area.top(), area.right(), area.bottom());
        const QString own = QStringLiteral("%1PN%2/").arg(folder).arg(i);
        // The gaps bring the latitude to byte 78, the longitude to 86 and the position to 182, of
        // 208 in all.
        streams[own + "FixedSizeData1"] = packed(i) + gap(74) + packed(place.latitude, place.longitude) + gap(88) +
                                          packed(place.position.x(), place.position.y()) + gap(18);
        QByteArray texts = packed(2);
        // Lengths count Latin-1 bytes, so name and remark must keep to that character set.
        for (const QByteArray& text : {place.name.toLatin1(), place.remark.toLatin1()})
            texts += packed(int(text.size())) + text;
        streams[own + "VarSizeData1"] = texts;
    }
    // Long enough to lie in sectors of its own, as it does in most maps.
    constexpr int leastSize = 4096;
    // 4 bytes and 24 for each place: up to 170 places are filled up to 4096, and a longer list
    // stays as it is.
    streams["MapOverlays/OverlayObjectArray"] = rectangles.leftJustified(leastSize, '\0');
    return writeCompoundFile(streams);
}

} // namespace lm
