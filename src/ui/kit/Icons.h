#pragma once

#include <QIcon>
#include <QString>

namespace lm
{

/// A drawing of resources/icons by its file name, in the colours of the theme and sharp at any size. A second drawing
/// shows while a tree item is open or a button is on. Null when there is no such drawing.
QIcon icon(const QString& name, const QString& nameWhenOpen = {});

/// A square of one colour, for commands that choose one.
QIcon colorIcon(const QColor& color);
/// Highlights are softer on the page than the colour that they are kept as.
QColor markerColor(std::int32_t color);
QIcon highlightIcon(std::int32_t color);

/// What the program's trees show before an item.
enum class TreeIcon {
    folder,
    book,
    webLink,
    feed,
    plan1, ///< a reading plan with one segment
    plan2,
    plan3,
    plan4,
    planN,
    activePlan1,
    activePlan2,
    activePlan3,
    activePlan4,
    activePlanN,
    sections, ///< a section with others below it
    sectionsWithNotes,
    section,
    sectionWithNotes,
    year,
    month,
    day,
    dayRead,
    partOfDay,
    partOfDayRead,
    reading,
    readingRead,
};
QIcon treeIcon(TreeIcon icon);

} // namespace lm
