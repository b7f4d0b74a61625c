#pragma once

#include <QByteArray>
#include <QSize>
#include <QString>

#include <array>
#include <variant>
#include <vector>

namespace lm
{

/// Rich text as data: paragraphs and tables in the order of the page. Lengths are in twips, 1440 to the inch;
/// colours are 0xRRGGBB.

constexpr quint32 noColour = 0xFF000000;

/// Letters that look alike.
struct Run {
    enum Kind { Normal, Morphology, Lemma } kind = Normal;
    QString text = {}, face = {};
    int halfPoints = 24;
    quint32 colour = 0, back = noColour;
    bool bold = false, italic = false, raised = false, lowered = false, struck = false, smallCapitals = false,
         hidden = false;
};
/// A section of the book starts here.
struct Anchor {
    int index = 0;
};
struct LineBreak {
};
/// A file and what kind it is, such as "image/png". Browsers show all but the drawings of older systems.
struct Picture {
    QByteArray file, type;
    QSize wanted = {}; ///< in twips, as far as the text says it
};
struct Link {
    int type = 0;
    QString target;
    std::vector<std::variant<Run, Picture>> parts;
};

struct Border {
    enum Style { None, Solid, Thick, Double, Dotted, Dashed, Groove, Ridge, Inset, Outset } style = None;
    int width = 0, space = 0;
    quint32 colour = 0;
    friend bool operator==(const Border&, const Border&) = default;
};

struct Placement {
    enum Alignment { Left, Centre, Right, Justified } alignment = Left;
    int left = 0, right = 0, first = 0, before = 0, after = 0, tab = 288;
    quint32 back = noColour;
    bool isRightToLeft = false;
    Border above = {}, below = {}; ///< for style sheets of readers; pages don't draw them
    friend bool operator==(const Placement&, const Placement&) = default;
};
struct Paragraph {
    Placement place;
    std::vector<std::variant<Run, Anchor, Link, LineBreak, Picture>> parts;
};

struct Cell {
    std::vector<Paragraph> text;
    int percent = 0, columns = 1;
    quint32 back = noColour;
    std::array<Border, 4> borders; ///< top, bottom, left, right
};
struct Table {
    std::vector<std::vector<Cell>> rows;
};
using RichPage = std::vector<std::variant<Paragraph, Table>>;

} // namespace lm
