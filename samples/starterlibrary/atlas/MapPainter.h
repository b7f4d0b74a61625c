#pragma once

#include "mapwriter/MapWriter.h"
#include "starterlibrary/atlas/AtlasSheet.h"

#include <QtGui/QImage>

namespace lm
{

struct DrawnMap {
    QImage picture;
    std::vector<MapPlace> places; ///< where they stand in it, the last name of the alphabet first
};

/// Draws a sheet as a plate of a printed atlas. Degrees lie evenly on it, so that two places tell where all others are.
DrawnMap drawMap(const AtlasSheet& sheet);

} // namespace lm
