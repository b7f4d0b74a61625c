#pragma once

#include "lmglyph/LanguageString.h"

#include <algorithm>
#include <array>
#include <map>
#include <optional>
#include <vector>

/// Rich text as data: a plain text, and what holds for which part of it. Lengths are in twips, 1440 to the inch.
namespace lm::rich
{

/// Letters of the text that are none.
namespace Mark
{
constexpr QChar sectionEnd = u'\u0001', rowEnd = u'\u0002', cellEnd = u'\u0003', picture = u'\u0004',
                lineBreak = u'\u2028', paragraphEnd = u'\u2029';
}
/// Of a text from elsewhere, where they mean nothing.
QString withoutMarks(QString text);

using Colour = std::optional<quint32>; ///< 0xRRGGBB; none is the reader's own

struct Font {
    enum Family { Nil, Roman, Swiss, Modern, Script, Decorative, Technical, Bidirectional };
    QString face = QStringLiteral("Times New Roman");
    QString alternative = {}; ///< where the face is missing
    int family = Nil;
    int characterSet = 0;
    int pitch = 0;
    bool operator==(const Font&) const = default;
};

struct CharFormat {
    enum Position { Level, Subscript, Superscript };
    /// What a word is to those who search: itself, or what is said of the word before it.
    enum Concordance { Ignored, Word, Lemma = 4, Morphology = 5 };

    Font font;
    int size = 240;
    int language = 0; ///< 0 for the document's own
    Colour colour, ground;
    int position = Level;
    int kerning = 0, spacing = 0;
    bool isBold = false, isItalic = false, isUnderlined = false, isStruck = false, isCapitals = false,
         isSmallCapitals = false, isRightToLeft = false, isHidden = false;
    int concordance = Word;
    bool hasReferences = true; ///< what reads like a reference is one
    bool operator==(const CharFormat&) const = default;
};

struct Border {
    enum Style { None, Single, Thick, Shadowed, Double, Dotted, Dashed, Hairline };
    int style = None;
    int width = 0, space = 0;
    Colour colour;
    bool operator==(const Border&) const = default;
};
enum Side { Left, Top, Right, Bottom, InnerHorizontal, InnerVertical };

struct Shading {
    enum Pattern {
        Plain,
        Horizontal,
        Vertical,
        ForwardDiagonal,
        BackwardDiagonal,
        Cross,
        DiagonalCross,
        DarkHorizontal,
        DarkVertical,
        DarkForwardDiagonal,
        DarkBackwardDiagonal,
        DarkCross,
        DarkDiagonalCross
    };
    int strength = 0; ///< of the pattern's colour, in hundredths of a percent
    int pattern = Plain;
    Colour colour, ground;
    bool operator==(const Shading&) const = default;
};

struct TableCell {
    int right = 0; ///< edge, from the margin
    std::array<Border, 4> borders;
    Shading shading;
    bool operator==(const TableCell&) const = default;
};
struct TableRow {
    enum Alignment { AtLeft, AtRight, Centred };
    std::vector<TableCell> cells;
    int gap = 0, left = 0, height = 0;
    int alignment = AtLeft;
    std::array<Border, 6> borders;
    bool isHeader = false, isKeptTogether = false, isRightToLeft = false;
    bool operator==(const TableRow&) const = default;
};

struct TabStop {
    enum Kind { AtLeft, Centred, AtRight, Decimal, Bar };
    enum Leader { Nothing, Dots, Hyphens, Underline, ThickLine, EqualsSigns };
    int position = 0;
    int kind = AtLeft;
    int leader = Nothing;
    bool operator==(const TabStop&) const = default;
};

struct ParaFormat {
    enum Alignment { AtLeft, AtRight, Centred, Justified };
    int alignment = AtLeft;
    int first = 0, left = 0, right = 0, before = 0, after = 0;
    bool isRightToLeft = false;
    std::vector<TabStop> tabs; ///< from left to right
    std::array<Border, 4> borders;
    Shading shading;
    std::optional<TableRow> row; ///< of the table that it stands in
    bool operator==(const ParaFormat&) const = default;
};

struct SectionFormat {
    enum Start { SameColumn = 1, NewColumn, NewPage, EvenPage, OddPage };
    int start = NewPage;
    bool isLandscape = false, isRightToLeft = false;
    bool operator==(const SectionFormat&) const = default;
};

struct DocFormat {
    int language = 0;
    int tabWidth = 720;
    int top = 1440, bottom = 1440, left = 1800, right = 1800; ///< margins
    int paperWidth = 12240, paperHeight = 15840;
    bool isLandscape = false, isRightToLeft = false;
    bool operator==(const DocFormat&) const = default;
};

/// As the text has it, whatever the program can draw.
struct Picture {
    QByteArray kind; ///< the word that says so, such as "pngblip"
    QByteArray data;
    int width = 0, height = 0, wantedWidth = 0, wantedHeight = 0, scaleX = 100, scaleY = 100;
    bool operator==(const Picture&) const = default;
};

/// What holds for each letter. Neighbours never have the same value.
template <class Format>
class Runs
{
public:
    struct Run {
        qsizetype end = 0;
        Format format;
        bool operator==(const Run&) const = default;
    };

    void append(const Format& format, qsizetype length)
    {
        if (length > 0 && (m_runs.empty() || m_runs.back().format != format))
            m_runs.push_back({length + (m_runs.empty() ? 0 : m_runs.back().end), format});
        else if (length > 0)
            m_runs.back().end += length;
    }
    /// The letter is one of the text.
    const Run& at(qsizetype letter) const { return *std::ranges::upper_bound(m_runs, letter, {}, &Run::end); }
    auto begin() const { return m_runs.begin(); }
    auto end() const { return m_runs.end(); }
    bool operator==(const Runs&) const = default;

private:
    std::vector<Run> m_runs;
};

struct Part {
    qsizetype start = 0;
    qsizetype end = 0;
    bool operator==(const Part&) const = default;
};

/// As DODI books have them: type 4 leads to "43 3:16", for one.
struct Link {
    Part text;
    int type = 5;
    QString target;
    bool operator==(const Link&) const = default;
};

struct Document {
    QString text;
    Runs<CharFormat> characters;
    Runs<ParaFormat> paragraphs;
    Runs<SectionFormat> sections;
    std::vector<Link> links;               ///< one behind the other
    std::map<qsizetype, Picture> pictures; ///< by their places in the text
    std::vector<qsizetype> levels;         ///< where the sections of a DODI book begin
    DocFormat format;
    bool operator==(const Document&) const = default;

    void append(const QString& part, const CharFormat& format, const ParaFormat& paragraph = {},
                const SectionFormat& section = {});

    /// A section of the book. Without any, all is level 0.
    Part level(int number) const;

    /// Null outside of links.
    const Link* linkAt(qsizetype letter) const;
    const Link* nextLink(qsizetype letter) const;
    quint16 languageAt(qsizetype letter) const;
    /// What people see of it, in one line.
    cLanguageString visibleText(Part part) const;
};

} // namespace lm::rich
