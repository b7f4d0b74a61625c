/*
 * Shades mountains by computing a field of heights and lighting its slopes. heightAt gives the
 * broad shape of the ranges from the distance to their crests, and ridges breaks it up with
 * repeatable noise. shadeRelief multiplies the two for each pixel, then compares neighbours to
 * choose colour and opacity.
 */
#include "starterlibrary/atlas/Relief.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>

namespace lm
{

namespace
{

/// A number from 0 to 1 for each point of a grid, without any order.
float scatter(int x, int y)
{
    // Unsigned numbers wrap around on overflow, so a point gives the same value in each run.
    auto bits = quint32(x) * 0x8DA6B343U ^ quint32(y) * 0xD8163841U;
    bits = (bits ^ bits >> 13) * 0x5BD1E995U;
    return float((bits ^ bits >> 15) & 0xFFFF) / 0xFFFF;
}

/// The same between the points.
float smoothScatter(float x, float y)
{
    const int left = int(std::floor(x));
    const int top = int(std::floor(y));
    // Flat at both ends, so no creases show where the cells of the grid meet: 0.25 becomes
    // 0.15625.
    const auto ease = [](float part) { return part * part * (3 - 2 * part); };
    const float right = ease(x - float(left));
    const float down = ease(y - float(top));
    return std::lerp(std::lerp(scatter(left, top), scatter(left + 1, top), right),
                     std::lerp(scatter(left, top + 1), scatter(left + 1, top + 1), right), down);
}

/// Ridges of several sizes, each with smaller ones on it.
float ridges(int x, int y)
{
    // Turned, or the grid would be seen.
    const float right = 0.8F * float(x) + 0.6F * float(y);
    const float down = 0.8F * float(y) - 0.6F * float(x);
    float sum = 0;
    float weight = 0.5F;
    // Runs with 44, 22, 11 and 5.5, so the weights add up to 0.9375 at most.
    for (float size = 44; size > 5; size /= 2) {
        // The fold makes a sharp crest where the noise passes 0.5, and falls to 0 at both 0 and 1.
        sum += weight * (1 - std::abs(2 * smoothScatter(right / size, down / size) - 1));
        weight /= 2;
    }
    return sum;
}

float squareOfDistance(QPointF point, QPointF from, QPointF to)
{
    const QPointF way = to - from;
    const double length = QPointF::dotProduct(way, way);
    // Clamped to the ends of the stretch: from (0, 0) to (10, 0), the point (13, 4) is measured
    // from (10, 0) and gives 25. Two equal points would divide by zero.
    const double share = length > 0 ? std::clamp(QPointF::dotProduct(point - from, way) / length, 0.0, 1.0) : 0;
    const QPointF rest = point - from - way * share;
    return float(QPointF::dotProduct(rest, rest));
}

/// Beyond it a range has no height worth painting.
QRectF reachOf(const MountainRange& range)
{
    // The crest needs at least one point.
    QRectF crest(range.crest.front(), range.crest.front());
    for (const QPointF& point : range.crest)
        crest = QRectF(QPointF(std::min(crest.left(), point.x()), std::min(crest.top(), point.y())),
                       QPointF(std::max(crest.right(), point.x()), std::max(crest.bottom(), point.y())));
    // At 2.4 widths the height is exp(-5.76), about 0.003, which is below the limit in
    // shadeRelief.
    const double distance = 2.4 * range.width;
    return crest.adjusted(-distance, -distance, distance, distance);
}

/// 1 on a crest, and less and less beside it.
float heightAt(QPointF point, const std::vector<MountainRange>& ranges, const std::vector<QRectF>& reaches)
{
    float flatness = 1;
    for (std::size_t place = 0; place < ranges.size(); ++place) {
        if (!reaches[place].contains(point))
            continue;
        const MountainRange& range = ranges[place];
        float nearest = std::numeric_limits<float>::max();
        for (std::size_t i = 1; i < range.crest.size(); ++i)
            nearest = std::min(nearest, squareOfDistance(point, range.crest[i - 1], range.crest[i]));
        // Multiplying what is flat lets ranges merge without exceeding 1: two heights of 0.5 give
        // 0.75.
        flatness *= 1 - std::exp(-nearest / float(range.width * range.width));
    }
    return 1 - flatness;
}

} // namespace

QImage shadeRelief(QSize size, const std::vector<MountainRange>& ranges)
{
    const int width = size.width();
    const int height = size.height();
    std::vector<float> heights(std::size_t(width) * height);
    std::vector<QRectF> reaches;
    std::ranges::transform(ranges, std::back_inserter(reaches), reachOf);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (const float range = heightAt(QPointF(x, y), ranges, reaches); range > 0.004F)
                heights[std::size_t(y) * width + x] = range * ridges(x, y);
    constexpr float steepness = 1100;
    constexpr float tint = 46;
    QImage shades(size, QImage::Format_ARGB32);
    shades.fill(Qt::transparent);
    // Starts at 1, as each pixel needs its left and upper neighbours. The first row and column
    // stay transparent.
    for (int y = 1; y < height; ++y) {
        auto* const line = reinterpret_cast<QRgb*>(shades.scanLine(y));
        for (int x = 1; x < width; ++x) {
            const auto at = std::size_t(y) * width + x;
            const float slope = 2 * heights[at] - heights[at - 1] - heights[at - width];
            // Positive where the ground rises to the right and downwards, and so faces the light.
            // With an alpha of 23, a light of -68 gives brown at 91, and 68 gives pale at 40.
            const int light = int(slope * steepness);
            const int alpha = int(heights[at] * tint);
            // Slopes away from the light are brown, the others pale.
            line[x] = light < 0 ? qRgba(92, 62, 28, std::min(alpha - light, 150))
                                : qRgba(196, 160, 108, std::min(alpha + light / 4, 120));
        }
    }
    return shades;
}

} // namespace lm
