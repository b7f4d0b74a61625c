/*
 * Turns the formats of a rich text into the format objects of Qt's text documents. Lengths come in
 * as twips, 1440 to the inch, and leave as pixels through pixels(), which has the zoom in it
 * already. Colours that a format leaves open are taken from the Colours given at construction.
 * Borders of paragraphs and cells both go through pen(), so the room kept for a line and the line
 * itself agree. A Look doesn't change once it is built; another zoom or other colours need a new
 * one.
 */
#include "richtextview/Look.h"

#include <QFontDatabase>
#include <QGuiApplication>
#include <QScreen>

namespace lm::rich
{

namespace
{

// Limits for letters in twentieths of a point, so from 4 to 200 points before the zoom.
constexpr int smallestFont = 80;
constexpr int largestFont = 4000;
// In twips: the least width of a column, and the width of one for which the row's look has no
// right edge.
constexpr int narrowestColumn = 100;
constexpr int unknownColumn = 1440;

/// Patterns of lines, eight by eight; others are one mixed colour.
std::array<uchar, 8> linesOf(int pattern)
{
    // One byte for each row of pixels. Rows that are all zero tell brush that there is no such
    // pattern.
    switch (pattern) {
    case Shading::DarkHorizontal:
        return {0x00, 0x00, 0xFF, 0xFF, 0x00, 0x00, 0xFF, 0xFF};
    case Shading::DarkVertical:
        return {0x33, 0x33, 0x33, 0x33, 0x33, 0x33, 0x33, 0x33};
    case Shading::DarkForwardDiagonal:
        return {0x33, 0x99, 0xCC, 0x66, 0x33, 0x99, 0xCC, 0x66};
    case Shading::DarkBackwardDiagonal:
        return {0xCC, 0x99, 0x33, 0x66, 0xCC, 0x99, 0x33, 0x66};
    default:
        return {};
    }
}

QColor colour(Colour colour, const QColor& otherwise)
{
    return colour ? QColor::fromRgb(*colour) : otherwise;
}

// Goes from the ground towards the colour by hundredths of a percent. With white, black and 2500,
// each part is 255 + (0 - 255) * 0.25 = 191.25, rounded to 191. Strengths beyond 0 to 10000 count
// as the nearest limit.
QColor mixed(const QColor& ground, const QColor& colour, int hundredths)
{
    const qreal part = std::clamp(hundredths, 0, 10000) / 10000.0;
    const auto mix = [part](int a, int b) { return qRound(a + (b - a) * part); };
    return {mix(ground.red(), colour.red()), mix(ground.green(), colour.green()), mix(ground.blue(), colour.blue())};
}

} // namespace

// Needs a running QGuiApplication that has a screen. At 96 dots per inch and a zoom of 1.5, a twip
// is 1.5 * 96 / 1440 = 0.1 pixels.
Look::Look(const Colours& colours, qreal zoom)
    : m_colours(colours)
    , m_zoom(zoom)
    , m_pixelsPerTwip(zoom * QGuiApplication::primaryScreen()->logicalDotsPerInchX() / 1440)
{
}

// The order of the colours matters: a link's colour replaces that of the letters, and red is
// looked at last, so it can replace either. A link is only marked as an anchor here;
// TextPage::addParagraph adds the address.
QTextCharFormat Look::charFormat(const CharFormat& format, const Link* link) const
{
    QTextCharFormat look;
    // In the order of the values of font.family, which have to stay below 8.
    static constexpr std::array hints = {QFont::AnyStyle, QFont::Serif,   QFont::SansSerif, QFont::Monospace,
                                         QFont::Cursive,  QFont::Fantasy, QFont::AnyStyle,  QFont::AnyStyle};
    // Looked up once and kept, as this runs for each run of letters. A font that is added later
    // isn't noticed.
    static const bool hasAncientFace = QFontDatabase::hasFamily(ancientFace);
    QStringList faces{format.font.face, format.font.alternative};
    faces.removeAll(QString());
    if (!hasAncientFace && faces.size() > 1)
        faces.removeAll(ancientFace); // a missing one would keep the next from being looked at
    look.setFontFamilies(faces);
    look.setFontStyleHint(hints[static_cast<std::size_t>(format.font.family)]);
    // Twentieths of a point become points: 240 at a zoom of 1.5 gives 18.
    look.setFontPointSize(std::clamp(format.size, smallestFont, largestFont) * m_zoom / 20);
    look.setFontWeight(format.isBold ? QFont::Bold : QFont::Normal);
    look.setFontItalic(format.isItalic);
    look.setFontUnderline(format.isUnderlined);
    look.setFontStrikeOut(format.isStruck);
    if (format.isCapitals || format.isSmallCapitals)
        look.setFontCapitalization(format.isCapitals ? QFont::AllUppercase : QFont::SmallCaps);
    if (format.spacing != 0) {
        // Without this type Qt would take the amount for a percentage.
        look.setFontLetterSpacingType(QFont::AbsoluteSpacing);
        look.setFontLetterSpacing(pixels(format.spacing));
    }
    if (format.position != CharFormat::Level)
        look.setVerticalAlignment(format.position == CharFormat::Superscript ? QTextCharFormat::AlignSuperScript
                                                                             : QTextCharFormat::AlignSubScript);
    if (format.ground)
        look.setBackground(QColor::fromRgb(*format.ground));

    look.setForeground(colour(format.colour, m_colours.text));
    if (link) {
        const auto type = static_cast<std::size_t>(link->type);
        // A type of link that has no colour of its own looks like plain text.
        look.setForeground(type < m_colours.links.size() ? m_colours.links[type] : m_colours.text);
        look.setAnchor(true);
    }
    // Just the pure red of 255, 0, 0 is replaced; other shades stay as the text has them.
    if (m_colours.red && look.foreground().color() == QColor(Qt::red))
        look.setForeground(*m_colours.red);
    return look;
}

QTextBlockFormat Look::blockFormat(const ParaFormat& format) const
{
    static constexpr std::array alignments = {Qt::AlignLeft, Qt::AlignRight, Qt::AlignHCenter, Qt::AlignJustify};
    // Height that a border needs above or below the text. It goes into the margin, where
    // TextPage::drawBorders draws the line.
    const auto room = [this](const Border& border) {
        return border.style == Border::None ? 0 : pen(border).widthF() + pixels(border.space);
    };
    QTextBlockFormat look;
    // Without AlignAbsolute Qt would swap left and right in paragraphs that run from right to
    // left.
    look.setAlignment(alignments[static_cast<std::size_t>(format.alignment)] | Qt::AlignAbsolute);
    look.setLayoutDirection(format.isRightToLeft ? Qt::RightToLeft : Qt::LeftToRight);
    look.setLeftMargin(pixels(format.left));
    look.setRightMargin(pixels(format.right));
    look.setTextIndent(pixels(format.first));
    look.setTopMargin(pixels(format.before) + room(format.borders[Top]));
    look.setBottomMargin(pixels(format.after) + room(format.borders[Bottom]));
    look.setBackground(brush(format.shading));

    static constexpr std::array kinds = {QTextOption::LeftTab, QTextOption::CenterTab, QTextOption::RightTab,
                                         QTextOption::DelimiterTab};
    // With left 720 and first -360 the first line starts at 360, so a stop at 1440 is handed on as
    // 1080. A stop at or before the start is dropped by add.
    const int start = format.left + format.first; // from where Qt counts
    QList<QTextOption::Tab> tabs;
    const auto add = [&](int position, QTextOption::TabType kind) {
        if (position > start)
            tabs += QTextOption::Tab(pixels(position - start), kind, u'.');
    };
    // In a hanging paragraph the left indent works as a stop, so that text behind a number lines
    // up with the lines below. It is added unless a stop comes at or before it. Looking at the
    // front alone relies on stops sorted by position.
    if (format.first < 0 && (format.tabs.empty() || format.tabs.front().position > format.left))
        add(format.left, QTextOption::LeftTab);
    for (const TabStop& tab : format.tabs) {
        if (tab.kind != TabStop::Bar)
            add(tab.position, kinds[static_cast<std::size_t>(tab.kind)]);
    }
    look.setTabPositions(tabs);
    return look;
}

QBrush Look::brush(const Shading& shading) const
{
    const QColor ground = colour(shading.ground, m_colours.ground);
    const QColor lines = colour(shading.colour, m_colours.text);
    // Below five percent and without a ground of its own, a paragraph or cell stays unpainted, so
    // what lies behind it shows through.
    if (shading.pattern == Shading::Plain)
        return shading.strength < 500 && !shading.ground ? QBrush() : mixed(ground, lines, shading.strength);
    const std::array<uchar, 8> rows = linesOf(shading.pattern);
    if (rows == std::array<uchar, 8>())
        return {};
    QImage image(8, 8, QImage::Format_RGB32);
    for (int y = 0; y < 8; ++y) {
        // The highest bit is the pixel at the left. Set bits take the colour of the lines, the
        // others the ground.
        for (int x = 0; x < 8; ++x)
            image.setPixelColor(x, y, rows[static_cast<std::size_t>(y)] & 0x80 >> x ? lines : ground);
    }
    return image;
}

QPen Look::pen(const Border& border) const
{
    const qreal factor = border.style == Border::Thick ? 2 : border.style == Border::Hairline ? 0.5 : 1;
    const Qt::PenStyle style = border.style == Border::Dotted   ? Qt::DotLine
                               : border.style == Border::Dashed ? Qt::DashLine
                                                                : Qt::SolidLine;
    // At least one pixel wide, so a hairline doesn't vanish at a small zoom. A double border gets
    // a plain solid pen here; cellFormat asks Qt for the double style itself.
    return {colour(border.colour, m_colours.text), std::max(1.0, pixels(border.width) * factor), style, Qt::FlatCap};
}

QTextTableFormat Look::tableFormat(const TableRow& look, std::size_t columns) const
{
    QTextTableFormat format;
    format.setBorder(0);
    format.setCellSpacing(0);
    format.setCellPadding(0);
    // Neighbouring cells share one border, where two would stand side by side otherwise.
    format.setBorderCollapse(true);
    format.setLeftMargin(pixels(look.left));
    format.setAlignment(look.alignment == TableRow::Centred   ? Qt::AlignHCenter
                        : look.alignment == TableRow::AtRight ? Qt::AlignRight
                                                              : Qt::AlignLeft);
    format.setHeaderRowCount(look.isHeader ? 1 : 0);
    QList<QTextLength> widths;
    int left = look.left;
    for (std::size_t column = 0; column < columns; ++column) {
        // Edges become widths, and each column starts where the last one really ended. With left 0
        // and right edges 2000, 2050 and 4000, the second is pushed out to 2100, and the widths
        // are 2000, 100 and 1900.
        const int right = std::max(column < look.cells.size() ? look.cells[column].right : left + unknownColumn,
                                   left + narrowestColumn);
        widths += QTextLength(QTextLength::FixedLength, pixels(right - left));
        left = right;
    }
    format.setColumnWidthConstraints(widths);
    return format;
}

QTextTableCellFormat Look::cellFormat(const TableRow& row, std::size_t column) const
{
    QTextTableCellFormat format;
    format.setLeftPadding(pixels(row.gap));
    format.setRightPadding(pixels(row.gap));
    // A row can have fewer cells in its look than the table has columns; the rest get the padding
    // alone.
    if (column >= row.cells.size())
        return format;
    const TableCell& cell = row.cells[column];
    format.setBackground(brush(cell.shading));

    using Format = QTextTableCellFormat;
    // In the order of cell.borders: left, top, right, bottom. The loop below uses one index for
    // both.
    static constexpr std::tuple<void (Format::*)(qreal), void (Format::*)(QTextFrameFormat::BorderStyle),
                                void (Format::*)(const QBrush&)>
        setters[] = {{&Format::setLeftBorder, &Format::setLeftBorderStyle, &Format::setLeftBorderBrush},
                     {&Format::setTopBorder, &Format::setTopBorderStyle, &Format::setTopBorderBrush},
                     {&Format::setRightBorder, &Format::setRightBorderStyle, &Format::setRightBorderBrush},
                     {&Format::setBottomBorder, &Format::setBottomBorderStyle, &Format::setBottomBorderBrush}};
    for (std::size_t side = 0; side < std::size(setters); ++side) {
        const Border& border = cell.borders[side];
        if (border.style == Border::None)
            continue;
        const auto& [setWidth, setStyle, setBrush] = setters[side];
        (format.*setWidth)(pen(border).widthF());
        (format.*setStyle)(border.style == Border::Double   ? QTextFrameFormat::BorderStyle_Double
                           : border.style == Border::Dotted ? QTextFrameFormat::BorderStyle_Dotted
                           : border.style == Border::Dashed ? QTextFrameFormat::BorderStyle_Dashed
                                                            : QTextFrameFormat::BorderStyle_Solid);
        (format.*setBrush)(pen(border).color());
    }
    return format;
}

} // namespace lm::rich
