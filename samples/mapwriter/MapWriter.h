#pragma once

#include <QByteArray>
#include <QPoint>
#include <QRect>
#include <QString>

#include <vector>

namespace lm
{

struct MapPlace {
    QString name;
    double latitude = 0, longitude = 0; ///< north and east of zero
    QPoint position;
    QRect rectangle; ///< that answers clicks
    QString remark = {};
};

/// The ".map" file that stands beside the picture of a map and knows its places. Positions are in units of the file, of
/// which the picture shows those from the offset on, a hundred of them as `percent` pixels.
QByteArray writeMap(const std::vector<MapPlace>& places, QPoint offset = {}, int percent = 100);

} // namespace lm
