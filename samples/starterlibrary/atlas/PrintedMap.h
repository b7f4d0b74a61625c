#pragma once

#include "starterlibrary/atlas/AtlasSheet.h"

#include <memory>

namespace lm
{

/// A map as the books have it.
struct PrintedMap {
    AtlasSheet sheet;
    QByteArray picture; ///< a JPEG file
    QByteArray places;  ///< the ".map" file beside it
};

/// Two books have the maps, and are made at the same time: each map is drawn once.
std::shared_ptr<const PrintedMap> printMap(const QString& table);

} // namespace lm
