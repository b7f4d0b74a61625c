/*
 * Tables tie control words of rich text to the members they set, and small helpers cover what a
 * table can't express: shading words that differ in cells, letters that have a name, and what
 * outlasts a closing brace. RtfWriter walks a table with words(), compares each member with what
 * the reader already has, and writes the entries that differ from top to bottom. The order of
 * entries is therefore the order in the output. The tables are static, so spans and pointers into
 * them stay valid after the call.
 */
#include "richtext/RtfWords.h"

namespace lm::rich
{

// Sizes are kept in twips and divided by the unit when written: a size of 240 becomes fs24, as fs
// counts in steps of 10 twips. RtfWriter doesn't get the last two choices from here. It brings the
// concordance into line before it calls words(), and writePiece opens the groups for them itself.
template <>
std::span<const Word<CharFormat>> wordsOf()
{
    using F = CharFormat;
    // The exact word for spacing has to follow the rounded one. A spacing of 12 gives expnd2,
    // since 12 / 5 drops the remainder, and then expndtw12, so a reader that knows both ends with
    // 12. Both directions have an entry because characters are compared with the former format and
    // may have to change back.
    static constexpr Word<F> words[] = {
        {"v", &F::isHidden},
        {"dirilang", &F::language},
        choice("nosupersub", &F::position, F::Level),
        choice("sub", &F::position, F::Subscript),
        choice("super", &F::position, F::Superscript),
        {"b", &F::isBold},
        {"caps", &F::isCapitals},
        {"scaps", &F::isSmallCapitals},
        {"i", &F::isItalic},
        {"strike", &F::isStruck},
        {"ul", &F::isUnderlined},
        {"cb", &F::ground},
        {"cf", &F::colour},
        {"fs", &F::size, 24, 10},
        {"kerning", &F::kerning, 0, 10},
        {"expnd", &F::spacing, 0, 5}, // for older readers, and less exact
        {"expndtw", &F::spacing},
        choice("rtlch", &F::isRightToLeft, true),
        choice("ltrch", &F::isRightToLeft, false),
        choice("diribiblelinkson", &F::hasReferences, true),
        choice("diribiblelinksoff", &F::hasReferences, false),
        choice("diriconcordancelemma", &F::concordance, F::Lemma),
        choice("diriconcordancemorphology", &F::concordance, F::Morphology),
    };
    return words;
}

// These follow pard and are compared with an unset format, so only what departs from the defaults
// is written. Borders, tab stops, shading and the row take more than one word each, and
// writeParagraph deals with them.
template <>
std::span<const Word<ParaFormat>> wordsOf()
{
    using F = ParaFormat;
    static constexpr Word<F> words[] = {
        {"fi", &F::first},
        {"li", &F::left},
        {"ri", &F::right},
        choice("rtlpar", &F::isRightToLeft, true),
        choice("ltrpar", &F::isRightToLeft, false),
        choice("ql", &F::alignment, F::AtLeft),
        choice("qr", &F::alignment, F::AtRight),
        choice("qc", &F::alignment, F::Centred),
        choice("qj", &F::alignment, F::Justified),
        {"sb", &F::before},
        {"sa", &F::after},
    };
    return words;
}

// These follow trowd and stand before the row's borders and cells. Cells have no table of their
// own; writeRow puts them together.
template <>
std::span<const Word<TableRow>> wordsOf()
{
    using F = TableRow;
    static constexpr Word<F> words[] = {
        {"trgaph", &F::gap},
        choice("trql", &F::alignment, F::AtLeft),
        choice("trqr", &F::alignment, F::AtRight),
        choice("trqc", &F::alignment, F::Centred),
        choice("rtlrow", &F::isRightToLeft, true),
        choice("ltrrow", &F::isRightToLeft, false),
        {"trleft", &F::left},
        {"trrh", &F::height},
        {"trhdr", &F::isHeader},
        {"trkeep", &F::isKeptTogether},
    };
    return words;
}

// Landscape has another word here than in the document's table: lndscpsxn for one section,
// landscape for the whole. Of the five words for the start, at most one is written.
template <>
std::span<const Word<SectionFormat>> wordsOf()
{
    using F = SectionFormat;
    static constexpr Word<F> words[] = {
        {"lndscpsxn", &F::isLandscape},
        choice("sbknone", &F::start, F::SameColumn),
        choice("sbkcol", &F::start, F::NewColumn),
        choice("sbkpage", &F::start, F::NewPage),
        choice("sbkeven", &F::start, F::EvenPage),
        choice("sbkodd", &F::start, F::OddPage),
        choice("rtlsect", &F::isRightToLeft, true),
        choice("ltrsect", &F::isRightToLeft, false),
    };
    return words;
}

// Lengths are in twips, 1440 to the inch, so paperw and paperh without a number mean 8.5 by 11
// inches. RtfWriter writes these words after the colour table is closed, so an entry with a colour
// would come too late to be listed there.
template <>
std::span<const Word<DocFormat>> wordsOf()
{
    using F = DocFormat;
    static constexpr Word<F> words[] = {
        {"deflang", &F::language},
        {"deftab", &F::tabWidth, 720},
        {"landscape", &F::isLandscape},
        {"margb", &F::bottom, 1440},
        {"margt", &F::top, 1440},
        {"margl", &F::left, 1800},
        {"margr", &F::right, 1800},
        {"paperh", &F::paperHeight, 15840},
        {"paperw", &F::paperWidth, 12240},
        choice("rtldoc", &F::isRightToLeft, true),
        choice("ltrdoc", &F::isRightToLeft, false),
    };
    return words;
}

// Written inside the font's own group in the font table, between its number and its name.
template <>
std::span<const Word<Font>> wordsOf()
{
    using F = Font;
    static constexpr Word<F> words[] = {
        choice("fnil", &F::family, F::Nil),
        choice("froman", &F::family, F::Roman),
        choice("fswiss", &F::family, F::Swiss),
        choice("fmodern", &F::family, F::Modern),
        choice("fscript", &F::family, F::Script),
        choice("fdecor", &F::family, F::Decorative),
        choice("ftech", &F::family, F::Technical),
        choice("fbidi", &F::family, F::Bidirectional),
        {"fcharset", &F::characterSet},
        {"fprq", &F::pitch},
    };
    return words;
}

// None of these words says which side it is about. The word for the side, such as brdrl or
// clbrdrt, has to come first.
template <>
std::span<const Word<Border>> wordsOf()
{
    using F = Border;
    static constexpr Word<F> words[] = {
        choice("brdrs", &F::style, F::Single),
        choice("brdrth", &F::style, F::Thick),
        choice("brdrsh", &F::style, F::Shadowed),
        choice("brdrdb", &F::style, F::Double),
        choice("brdrdot", &F::style, F::Dotted),
        choice("brdrdash", &F::style, F::Dashed),
        choice("brdrhair", &F::style, F::Hairline),
        {"brdrw", &F::width},
        {"brsp", &F::space},
        {"brdrcf", &F::colour},
    };
    return words;
}

// Kind and leader come before the position that completes the stop. A bar has no entry because its
// position word, tb, already says so.
template <>
std::span<const Word<TabStop>> wordsOf()
{
    using F = TabStop;
    static constexpr Word<F> words[] = {
        choice("tqc", &F::kind, F::Centred),      choice("tqr", &F::kind, F::AtRight),
        choice("tqdec", &F::kind, F::Decimal),    choice("tldot", &F::leader, F::Dots),
        choice("tlhyph", &F::leader, F::Hyphens), choice("tlul", &F::leader, F::Underline),
        choice("tlth", &F::leader, F::ThickLine), choice("tleq", &F::leader, F::EqualsSigns),
    };
    return words;
}

// The scales are percentages, hence 100 without a number. The kind of picture goes before these
// words and the data behind them, both by way of writePicture.
template <>
std::span<const Word<Picture>> wordsOf()
{
    using F = Picture;
    static constexpr Word<F> words[] = {
        {"picw", &F::width},
        {"pich", &F::height},
        {"picwgoal", &F::wantedWidth},
        {"pichgoal", &F::wantedHeight},
        {"picscalex", &F::scaleX, 100},
        {"picscaley", &F::scaleY, 100},
    };
    return words;
}

// The names are those for paragraphs. For cells, words() puts "cl" in front of what cellShading
// returns: cfpat becomes clcfpat, but shading becomes clshdng. A new entry whose name differs in
// cells needs a pair in renamedShadings as well.
template <>
std::span<const Word<Shading>> wordsOf()
{
    using F = Shading;
    static constexpr Word<F> words[] = {
        {"shading", &F::strength},
        choice("bghoriz", &F::pattern, F::Horizontal),
        choice("bgvert", &F::pattern, F::Vertical),
        choice("bgfdiag", &F::pattern, F::ForwardDiagonal),
        choice("bgbdiag", &F::pattern, F::BackwardDiagonal),
        choice("bgcross", &F::pattern, F::Cross),
        choice("bgdcross", &F::pattern, F::DiagonalCross),
        choice("bgdkhoriz", &F::pattern, F::DarkHorizontal),
        choice("bgdkvert", &F::pattern, F::DarkVertical),
        choice("bgdkfdiag", &F::pattern, F::DarkForwardDiagonal),
        choice("bgdkbdiag", &F::pattern, F::DarkBackwardDiagonal),
        choice("bgdkcross", &F::pattern, F::DarkCross),
        choice("bgdkdcross", &F::pattern, F::DarkDiagonalCross),
        {"cfpat", &F::colour},
        {"cbpat", &F::ground},
    };
    return words;
}

namespace
{

// The paragraph's name comes first, then the cell's without its "cl". The list is searched from
// both sides, so a name may appear only once on either.
constexpr std::pair<std::string_view, std::string_view> renamedShadings[] = {{"shading", "shdng"},
                                                                             {"bgdkhoriz", "bgdkhor"}};

} // namespace

// Whole names are compared: bgdkhoriz becomes bgdkhor, while bghoriz comes back as it is.
std::string_view cellShading(std::string_view ofParagraph)
{
    for (const auto& [name, nameOfCell] : renamedShadings) {
        if (name == ofParagraph)
            return nameOfCell;
    }
    return ofParagraph;
}

// Expects the word with "cl" already taken off, so shdng gives shading. A name that isn't listed
// is returned as the same view, and its letters must live as long as the result is used.
std::string_view paragraphShading(std::string_view ofCell)
{
    for (const auto& [name, nameOfCell] : renamedShadings) {
        if (nameOfCell == ofCell)
            return name;
    }
    return ofCell;
}

// Backslash and braces have to be here. RtfWriter asks this table before it lets plain ASCII
// through, and a bare brace in the text would open or close a group.
std::span<const RtfTokens::NamedLetter> namedLetters()
{
    static constexpr RtfTokens::NamedLetter letters[] = {
        {"par", u"\u2029"},
        {"line", u"\u2028"},
        {"tab", u"\t"},
        {"\\", u"\\"},
        {"{", u"{"},
        {"}", u"}"},
        {"~", u"\u00A0"},
        {"_", u"\u2011"},
        {"enspace", u"\u2002"},
        {"emspace", u"\u2003"},
        {"endash", u"\u2013"},
        {"emdash", u"\u2014"},
        {"lquote", u"\u2018"},
        {"rquote", u"\u2019"},
        {"ldblquote", u"\u201C"},
        {"rdblquote", u"\u201D"},
        {"bullet", u"\u2022"},
    };
    return letters;
}

// The outer format comes back except for two things that last beyond the brace. If the inner text
// is bold, has references on and is a Lemma, only the references stay. RtfWriter relies on this
// when it switches the concordance in a small group of its own.
CharFormat afterGroup(CharFormat outer, const CharFormat& inner)
{
    outer.hasReferences = inner.hasReferences;
    // Lemma and Morphology lie above Word. They describe their own group and end with it.
    if (inner.concordance <= CharFormat::Word)
        outer.concordance = inner.concordance;
    return outer;
}

} // namespace lm::rich
