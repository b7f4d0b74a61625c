#pragma once

#include <QRectF>
#include <QSizeF>

#include <vector>

namespace lm
{

/// Finds room for the names beside their signs on a map.
class LabelPlacer
{
public:
    explicit LabelPlacer(const QRectF& map)
        : m_map(map)
    {
    }

    /// Nothing may cover this; a light thing may be covered when there is no better place.
    void keepFree(const QRectF& thing, double weight = 1) { m_things.push_back({thing, weight}); }
    /// Where a name of that size stands best beside its sign. It is kept free from then on.
    QRectF place(const QRectF& sign, const QSizeF& name);

private:
    struct Thing {
        QRectF place;
        double weight;
    };
    double costOf(const QRectF& place, const QRectF& sign) const;

    const QRectF m_map;
    std::vector<Thing> m_things;
};

} // namespace lm
