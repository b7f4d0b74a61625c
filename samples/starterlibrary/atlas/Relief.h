#pragma once

#include <QPointF>
#include <QtGui/QImage>

#include <vector>

namespace lm
{

/// Mountains along a line of points of the picture.
struct MountainRange {
    std::vector<QPointF> crest;
    double width;
};

/// The ranges as a draughtsman shades them, lit from the upper left. Their single peaks are made up, but the same each
/// time.
QImage shadeRelief(QSize size, const std::vector<MountainRange>& ranges);

} // namespace lm
