#pragma once

#include <QByteArray>
#include <QPointF>
#include <QRectF>
#include <QString>

#include <vector>

namespace lm
{

/// What stands on a map, as its table in maps/ says. Points are degrees: x is the longitude, y the latitude.
struct AtlasSheet {
    using Points = std::vector<QPointF>;
    struct Place {
        enum Size { City, Town, Village, Mountain };
        Size size;
        QString name;
        QPointF at;
        QByteArray passage; ///< that speaks of it, such as "Josh.6.1"
    };
    struct River {
        QString name; ///< may be empty
        Points points;
    };
    struct Heights {
        int width; ///< in pixels
        Points points;
    };
    struct Route {
        QString name;
        QString colour;
        Points points;
    };
    struct Label {
        QString text;
        QPointF at;
        int size;
        double angle;
    };

    QString title;
    QPointF titleCorner; ///< the upper left one
    QPointF southWest, northEast;
    double scale = 0; ///< pixels to a degree of latitude
    std::vector<Points> lands, lakes;
    std::vector<River> rivers;
    std::vector<Heights> heights;
    std::vector<Route> routes;
    std::vector<Label> regions, waters;
    std::vector<Place> places;
};

/// Throws FileError with the line that makes no sense.
AtlasSheet readAtlasSheet(const QString& path);

} // namespace lm
