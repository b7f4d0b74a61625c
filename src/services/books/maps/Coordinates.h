#pragma once

#include <QString>

/// A place on the earth, in degrees; south and west are negative.
struct CLMCoordinates {
    double latitude = 0;
    double longitude = 0;
    friend bool operator==(const CLMCoordinates&, const CLMCoordinates&) = default;
};

/// "31°46'N 35°13'E"
QString FormatCoordinates(const CLMCoordinates& place);

/// In miles, along the surface.
double GetMapDistance(const CLMCoordinates& from, const CLMCoordinates& to);
