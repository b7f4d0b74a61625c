#pragma once

#include "base/MemBuf.h"

#include <cstdint>
#include <string>

/// Maps of the world, drawn by the service on the web that the user has chosen. Without one the page says so, and where
/// the place lies.

/// With a mark at the place, which tells its name.
CLMMemBufPtr BuildMapPage(double latitude, double longitude, std::int32_t zoom, const std::string& place);

/// The user chooses a place by moving the map, which tells the program of every move.
CLMMemBufPtr BuildInteractiveMapPage(double latitude, double longitude, std::int32_t zoom);
