/*
 * Scores eight spots around a sign and takes the cheapest. The score sums what a spot covers, what
 * hangs over the map's edge and how late it comes in the order. The winner is remembered, so names
 * placed earlier push later ones away.
 */
#include "starterlibrary/atlas/LabelPlacer.h"

#include <limits>

namespace lm
{

namespace
{

double areaOf(const QRectF& rectangle)
{
    return rectangle.isEmpty() ? 0 : rectangle.width() * rectangle.height();
}

} // namespace

QRectF LabelPlacer::place(const QRectF& sign, const QSizeF& name)
{
    constexpr double gap = 3;
    const double left = sign.left() - name.width() - gap;
    const double right = sign.right() + gap;
    const double middle = sign.center().x() - name.width() / 2;
    const double above = sign.top() - name.height() + gap;
    const double level = sign.center().y() - name.height() / 2;
    const double below = sign.bottom() - gap;
    // In the order in which readers expect them.
    const QPointF corners[] = {{right, level}, {right, above}, {right, below},  {left, level},
                               {left, above},  {left, below},  {middle, above}, {middle, below}};
    // A corner one step later must save more than 12 weighted pixels of overlap to win.
    constexpr double costOfOrder = 12;

    QRectF best;
    double lowest = std::numeric_limits<double>::max();
    double order = 0;
    for (const QPointF& corner : corners) {
        const QRectF label(corner, name);
        const double cost = costOf(label | sign, sign) + order; // both answer a click
        order += costOfOrder;
        if (cost < lowest) {
            lowest = cost;
            best = label;
        }
    }
    keepFree(best | sign);
    return best;
}

double LabelPlacer::costOf(const QRectF& place, const QRectF& sign) const
{
    constexpr double outside = 100;
    double cost = outside * (areaOf(place) - areaOf(place & m_map));
    for (const Thing& thing : m_things) {
        // The caller has registered the sign too, and it would count against each spot, so it has
        // to come here as the same rectangle.
        if (thing.place != sign)
            cost += areaOf(place & thing.place) * thing.weight;
    }
    return cost;
}

} // namespace lm
