#pragma once

#include <QByteArray>
#include <QSize>
#include <QString>

#include <variant>
#include <vector>

namespace lm
{

struct Run {
    enum Kind { Normal, Morphology, Lemma } kind = Normal;
    QString text, face;
    int halfPoints = 24;
    quint32 colour = 0, back = 0xFF000000;
    bool bold = false, italic = false, raised = false, lowered = false, struck = false, smallCapitals = false,
         hidden = false;
};
struct Anchor {
    int index = 0;
};
struct Link {
    int type = 0;
    QString target;
    std::vector<Run> runs;
};
struct LineBreak {
};
struct Paragraph {
    int alignment = 0, left = 0, right = 0, first = 0, before = 0, after = 0, tab = 288;
    std::vector<std::variant<Run, Anchor, Link, LineBreak>> parts;
};
struct Cell {
    int percent = 0, columns = 1;
    quint32 back = 0xFFFFFF;
    std::vector<Paragraph> text;
};
struct Table {
    std::vector<std::vector<Cell>> rows;
};
struct Picture {
    QByteArray file, type;
    QSize size;
};
using RichPage = std::vector<std::variant<Paragraph, Table, Picture>>;

struct PageWish {
    int viewMode = 1;
    QString fontNameOverride = "empty";
    int fontSizeOverride = 0, startVerse = -1, endVerse = -1;
};
RichPage ConvertData(QByteArrayView rtf);                           ///< what can't be read is left out
QString ApplyTransform(const RichPage& page, const PageWish& wish); ///< what stands in the page's body

} // namespace lm
