/*
 * Writes places as degrees and minutes, and measures the way between two of them on a ball by the
 * spherical law of cosines.
 */
#include "books/maps/Coordinates.h"

#include <cmath>
#include <numbers>

namespace
{

constexpr double earthRadius = 3958.75390625; // miles

QString format(double angle, char positive, char negative)
{
    const double size = std::abs(angle);
    const int degrees = static_cast<int>(size);
    // Minutes are cut, not rounded: 31.77 leaves 0.77 * 60 = 46.2, which is written as 31°46'N.
    const int minutes = static_cast<int>((size - degrees) * 60);
    return QStringLiteral("%1°%2'%3")
        .arg(degrees)
        .arg(minutes, 2, 10, QLatin1Char('0'))
        .arg(QLatin1Char(angle < 0 ? negative : positive));
}

double radians(double degrees)
{
    return degrees * std::numbers::pi / 180;
}

} // namespace

QString FormatCoordinates(const CLMCoordinates& place)
{
    return format(place.latitude, 'N', 'S') + u' ' + format(place.longitude, 'E', 'W');
}

double GetMapDistance(const CLMCoordinates& from, const CLMCoordinates& to)
{
    // For equal places rounding could leave the cosine a little below 1, and so a distance above
    // 0.
    if (from == to)
        return 0;
    const double first = radians(from.latitude);
    const double second = radians(to.latitude);
    const double cosine = std::sin(first) * std::sin(second) +
                          std::cos(first) * std::cos(second) * std::cos(radians(from.longitude - to.longitude));
    // Rounding may lead out of what has an angle.
    return std::acos(std::clamp(cosine, -1.0, 1.0)) * earthRadius;
}
