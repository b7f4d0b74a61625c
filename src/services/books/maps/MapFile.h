#pragma once

#include "books/maps/Coordinates.h"

#include <QByteArray>
#include <QPoint>
#include <QRect>
#include <QStringList>

#include <optional>
#include <vector>

/// A name that stands on a map. Its place and the rectangle that answers clicks are in the units of the map file.
struct CLM9PlaceName {
    QString name;
    QStringList furtherTexts;
    CLMCoordinates coordinates;
    QPoint position;
    QRect rectangle;
    QByteArray record; ///< as stored; not all of it is understood
};

/// What the ".map" file beside a picture says: the names that stand on it, and how the file's units become pixels.
struct CLM9MapMetadata {
    QPoint offset;
    double scale = 1;
    std::vector<CLM9PlaceName> placeNames;

    QPoint ToBitmap(QPoint inMapFile) const;
    QPoint FromBitmap(QPoint inBitmap) const;
};

/// Throws lm::FileError when the file isn't there or makes no sense; `map` then holds the names before the fault.
void ReadMapFile(const QString& path, CLM9MapMetadata& map);

/// Where a place lies, as the maps in that folder tell.
std::optional<CLMCoordinates> FindPlaceOnMaps(const QString& folder, const QString& name);
