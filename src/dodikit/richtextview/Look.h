/*
 * Gives the Qt formats and pens for the formats of a text, measured for one zoom and one set of
 * colours, so that TextPage can both build its document and draw what Qt doesn't.
 */
#pragma once

#include "richtext/Document.h"
#include "richtextview/Colours.h"

#include <QPen>
#include <QTextTable>

namespace lm::rich
{

/// How a text's formats look in Qt's words.
class Look
{
public:
    Look(const Colours& colours, qreal zoom);

    QTextCharFormat charFormat(const CharFormat& format, const Link* link = nullptr) const;
    QTextBlockFormat blockFormat(const ParaFormat& format) const;
    QTextTableFormat tableFormat(const TableRow& row, std::size_t columns) const;
    QTextTableCellFormat cellFormat(const TableRow& row, std::size_t column) const;
    QPen pen(const Border& border) const;
    // The zoom is already in it, so results mustn't be multiplied by it again.
    qreal pixels(qreal twips) const { return twips * m_pixelsPerTwip; }
    const Colours& colours() const { return m_colours; }

private:
    QBrush brush(const Shading& shading) const;

    const Colours m_colours;
    const qreal m_zoom;
    const qreal m_pixelsPerTwip;
};

} // namespace lm::rich
