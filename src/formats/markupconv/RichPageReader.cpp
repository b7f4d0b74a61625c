/*
 * Turns rich text into a RichPage. The base class walks through the groups and hands over words
 * and text; words change m_state or start an action, and addText puts text with the style of
 * m_state into m_paragraph. A paragraph that ends goes to m_table while a row is open or the state
 * says so, otherwise to m_page. Three fields tie this together: m_hasText, m_startsRun and
 * m_linkStart must be right whenever a part is added. read() flushes what is left at the end and
 * gives the page away, so it is for one call.
 */
#include "markupconv/RichPageReader.h"

#include "lmglyph/LanguageTable.h"
#include "markupconv/PictureFile.h"

#include <unordered_map>

namespace lm
{

constexpr int largestSize = 0x7FFF; // of pictures, in twips

/// What each word does. The parameter is -1 when the text gives none, which switches things on.
struct RichWords {
    using Action = void (*)(RichPageReader& reader, int parameter);

    template <bool Run::*Member>
    static void setStyle(RichPageReader& reader, int parameter)
    {
        // With -1 for a missing number, \b switches on and \b0 switches off.
        reader.m_state.style.*Member = parameter != 0;
    }
    template <int Placement::*Member>
    static void setPlace(RichPageReader& reader, int parameter)
    {
        reader.m_state.place.*Member = parameter;
    }
    template <Placement::Alignment alignment>
    static void align(RichPageReader& reader, int)
    {
        reader.m_state.place.alignment = alignment;
    }
    template <Border::Style style>
    static void setBorder(RichPageReader& reader, int)
    {
        // This changes the border selected last: a side of a cell, a line of the paragraph, or the
        // spare one that nobody reads.
        reader.m_table.border().style = style;
    }
    template <int side>
    static void selectBorder(RichPageReader& reader, int)
    {
        reader.m_table.selectBorder(side);
    }
    template <Border Placement::*side>
    static void selectLine(RichPageReader& reader, int)
    {
        // Cleared first, so that a line named again doesn't keep its former style or width. The
        // selected border then lies within m_state itself, and the border words that follow change
        // the place of the next text.
        reader.m_state.place.*side = {};
        reader.m_table.selectBorder(reader.m_state.place.*side);
    }
    // Left and right lines of paragraphs have no field in Placement. Their style and width go to
    // the spare border, or they would change the one selected before.
    static void deselectBorder(RichPageReader& reader, int) { reader.m_table.deselectBorder(); }
    static void skip(RichPageReader& reader, int) { reader.skipGroup(); }
    static void ignore(RichPageReader&, int) {}
    static void skipNextGroup(RichPageReader& reader, int)
    {
        // The token is used up here, so the end of a group must be handled here too; otherwise the
        // reader would stay in a group that is already closed.
        const auto next = reader.m_tokens.next();
        if (next == RtfTokens::Kind::GroupStart)
            reader.m_tokens.skipGroup();
        else if (next == RtfTokens::Kind::GroupEnd)
            reader.endGroup();
    }
    static void startFootnote(RichPageReader& reader, int)
    {
        // The bracket is added before the flag is set, as startParagraph does nothing within a
        // footnote. This way the note has a paragraph to stand in, even at the start of the text.
        // leaveGroup adds the closing bracket.
        reader.addText(QStringLiteral(" ["));
        reader.m_state.isFootnote = true;
    }
    static void resetStyle(RichPageReader& reader, int)
    {
        reader.m_state.style = {};
        // These two stand outside the style but belong to the letters as well. Without a face
        // there is no legacy font either.
        reader.m_state.isCapitals = reader.m_state.isLegacy = false;
    }
    static void resetPlace(RichPageReader& reader, int)
    {
        reader.m_state.place = {};
        reader.m_state.shading = {};
        reader.m_state.isInTable = false;
    }
    static void breakLine(RichPageReader& reader, int)
    {
        // A break counts as text, unlike an anchor, so a paragraph with nothing but a break is
        // kept.
        reader.startParagraph();
        reader.add(LineBreak());
    }
    static void startRow(RichPageReader& reader, int)
    {
        // Text before the row must leave while the row is not open yet, because endParagraph asks
        // isInRow() where to put it.
        reader.endParagraph();
        reader.m_table.startRow();
    }
    static void endCell(RichPageReader& reader, int)
    {
        // Set first, so that the text goes into the cell even if no \trowd or \intbl came before
        // it. A cell without text still becomes a cell, which keeps the later ones in their
        // columns.
        reader.m_state.isInTable = true;
        reader.endParagraph();
        reader.m_table.endCell();
    }
    static void endRow(RichPageReader& reader, int)
    {
        // The last text has to go to the table before endRow closes the row.
        reader.endParagraph();
        reader.m_table.endRow();
    }

    static const std::unordered_map<std::string_view, Action>& letters();
    static const std::unordered_map<std::string_view, Action>& others();
};

/// Words about letters: what follows them is a run of its own.
const std::unordered_map<std::string_view, RichWords::Action>& RichWords::letters()
{
    using Reader = RichPageReader;
    // readWord starts a new run after each of these words, since addText would otherwise append to
    // a run with the old look. Sizes are in half points and kept from 2 to 400, which is 1 to 200
    // points.
    static const std::unordered_map<std::string_view, Action> words = {
        {"b", setStyle<&Run::bold>},
        {"i", setStyle<&Run::italic>},
        {"v", setStyle<&Run::hidden>},
        {"scaps", setStyle<&Run::smallCapitals>},
        {"caps", [](Reader& r, int n) { r.m_state.isCapitals = n != 0; }},
        {"sub", [](Reader& r, int) { r.m_state.style.lowered = true; }},
        {"super", [](Reader& r, int) { r.m_state.style.raised = true; }},
        {"nosupersub", [](Reader& r, int) { r.m_state.style.lowered = r.m_state.style.raised = false; }},
        {"strike", setStyle<&Run::struck>},
        {"cf", [](Reader& r, int n) { r.m_state.style.colour = r.colourOf(n); }},
        {"cb", [](Reader& r, int n) { r.m_state.style.back = r.colourOf(n); }},
        {"f", [](Reader& r, int n) { r.selectFont(n); }},
        {"fs", [](Reader& r, int n) { r.m_state.style.halfPoints = std::clamp(n, 2, 400); }},
        {"plain", resetStyle},
        {"dirilang", [](Reader& r, int n) { r.m_state.language = static_cast<quint16>(n); }},
        {"dirilink", [](Reader& r, int) { r.m_state.isLink = true; }},
        {"diriconcordancelemma", [](Reader& r, int) { r.m_state.style.kind = Run::Lemma; }},
        {"diriconcordancemorphology", [](Reader& r, int) { r.m_state.style.kind = Run::Morphology; }},
    };
    return words;
}

const std::unordered_map<std::string_view, RichWords::Action>& RichWords::others()
{
    using Reader = RichPageReader;
    // Words handled here leave the current run open unless their action ends it. The ignored ones
    // count as known, and the content of their groups is read as usual, while skip drops the whole
    // group. Shadings come in hundredths of a percent: \shading2500 gives 25.
    static const std::unordered_map<std::string_view, Action> words = {
        // of the text's parts
        {"fonttbl", [](Reader& r, int) { r.readFonts(); }},
        {"colortbl", [](Reader& r, int) { r.m_colours = r.readColours(); }},
        {"deff", [](Reader& r, int n) { r.m_defaultFont = n; }},
        {"pict", [](Reader& r, int) { r.readPicture(); }},
        {"shppict", ignore},
        {"nonshppict", skip}, // the picture before, for older readers
        {"stylesheet", skip},
        {"listtable", skip},
        {"revtbl", skip},
        {"filetbl", skip},
        {"generator", skip},
        {"info", skip},
        {"pn", skip},
        {"pntext", skip},
        {"pnseclvl", skip},
        {"fldinst", skip},
        {"annotation", skip},
        // {\upr{for older readers}{\*\ud{the text}}}
        {"upr", skipNextGroup},
        {"ud", ignore},
        {"footnote", startFootnote},

        // of DODI books
        {"diristartlevel", [](Reader& r, int n) { r.add(Anchor{n}); }},
        {"dirilinkto", [](Reader& r, int n) { r.readLink(n); }},

        // of paragraphs
        {"par", [](Reader& r, int) { r.endParagraph(); }},
        {"line", breakLine},
        {"pard", resetPlace},
        {"intbl", [](Reader& r, int n) { r.m_state.isInTable = n != 0; }},
        {"ql", align<Placement::Left>},
        {"qc", align<Placement::Centre>},
        {"qr", align<Placement::Right>},
        {"qj", align<Placement::Justified>},
        {"fi", setPlace<&Placement::first>},
        {"li", setPlace<&Placement::left>},
        {"ri", setPlace<&Placement::right>},
        {"sb", setPlace<&Placement::before>},
        {"sa", setPlace<&Placement::after>},
        {"tx", setPlace<&Placement::tab>},
        {"rtlpar", [](Reader& r, int) { r.m_state.place.isRightToLeft = true; }},
        {"ltrpar", [](Reader& r, int) { r.m_state.place.isRightToLeft = false; }},
        {"shading", [](Reader& r, int n) { r.m_state.shading.percent = n / 100; }},
        {"cfpat", [](Reader& r, int n) { r.m_state.shading.pattern = r.colourOf(n); }},
        {"cbpat", [](Reader& r, int n) { r.m_state.shading.ground = r.colourOf(n); }},

        // of tables
        {"trowd", startRow},
        {"cell", endCell},
        {"row", endRow},
        {"cellx", [](Reader& r, int n) { r.m_table.endCellLook(n); }},
        {"clshdng", [](Reader& r, int n) { r.m_table.shading.percent = n / 100; }},
        {"clcfpat", [](Reader& r, int n) { r.m_table.shading.pattern = r.colourOf(n); }},
        {"clcbpat", [](Reader& r, int n) { r.m_table.shading.ground = r.colourOf(n); }},
        {"clbrdrt", selectBorder<0>},
        {"clbrdrb", selectBorder<1>},
        {"clbrdrl", selectBorder<2>},
        {"clbrdrr", selectBorder<3>},
        {"brdrt", selectLine<&Placement::above>},
        {"brdrb", selectLine<&Placement::below>},
        {"brdrl", deselectBorder},
        {"brdrr", deselectBorder},
        {"box", deselectBorder},
        {"brdrs", setBorder<Border::Solid>},
        {"brdrth", setBorder<Border::Thick>},
        {"brdrdb", setBorder<Border::Double>},
        {"brdrdot", setBorder<Border::Dotted>},
        {"brdrdash", setBorder<Border::Dashed>},
        {"brdrengrave", setBorder<Border::Groove>},
        {"brdremboss", setBorder<Border::Ridge>},
        {"brdrinset", setBorder<Border::Inset>},
        {"brdroutset", setBorder<Border::Outset>},
        {"brdrnone", setBorder<Border::None>},
        {"brdrw", [](Reader& r, int n) { r.m_table.border().width = n; }},
        {"brdrcf", [](Reader& r, int n) { r.m_table.border().colour = r.colourOf(n); }},
        {"brsp", [](Reader& r, int n) { r.m_table.border().space = n; }},
    };
    return words;
}

RichPageReader::RichPageReader(QByteArrayView rtf)
    : RtfGroups(rtf)
{
}

RichPage RichPageReader::read()
{
    // The order matters: the last text may lack its \par, the table must come out before what
    // stands behind it, and anchors at the very end have no later text to join, so they get a
    // paragraph of their own.
    readAll();
    endParagraph();
    m_table.finish(m_page);
    if (!m_paragraph.parts.empty())
        m_page.emplace_back(std::move(m_paragraph));
    return std::move(m_page);
}

void RichPageReader::leaveGroup(RichTextState& outer)
{
    // Only the group that began the footnote closes the bracket; in a group nested within it, the
    // outer state is still that of a footnote.
    if (m_state.isFootnote && !outer.isFootnote)
        addText(QStringLiteral("]"));
    // The outer group may have another style, so the next text can't continue the last run.
    m_startsRun = true;
}

bool RichPageReader::readWord(std::string_view word)
{
    // The -1 keeps \b apart from \b0.
    const int parameter = m_tokens.parameter(-1);
    if (const auto found = RichWords::letters().find(word); found != RichWords::letters().end()) {
        found->second(*this, parameter);
        m_startsRun = true;
    } else if (const auto other = RichWords::others().find(word); other != RichWords::others().end()) {
        other->second(*this, parameter);
    } else {
        // Tells the caller that the word is in neither table.
        return false;
    }
    return true;
}

/// {\fonttbl{\f0\froman Times;}{\f1\fnil Arial{\*\falt Helvetica};}}, with or without the braces around each.
void RichPageReader::readFonts()
{
    // A number holds until the next \f, so braces don't matter. From "Times;" the part before the
    // semicolon is kept. The first name for a number wins, and later text under the same number
    // changes nothing.
    int font = 0;
    readGroup([&](std::string_view word) {
        if (word.empty())
            m_fonts.try_emplace(font, m_tokens.text().section(u';', 0, 0).trimmed());
        else if (word == "f")
            font = m_tokens.parameter(0);
        return word == "f";
    });
}

void RichPageReader::readPicture()
{
    QByteArray data;
    // Without a scale the goal size stands as it is; without a goal the wanted size is 0.
    std::map<std::string_view, int> sizes = {{"picwgoal", 0}, {"pichgoal", 0}, {"picscalex", 100}, {"picscaley", 100}};
    // An empty word stands for text, here the hexadecimal digits of the picture; after \bin the
    // bytes come as they are.
    readGroup([&](std::string_view word) {
        if (word.empty())
            data += QByteArray::fromHex(m_tokens.text().toLatin1());
        else if (word == "bin")
            data += m_tokens.binary();
        else if (const auto size = sizes.find(word); size != sizes.end())
            size->second = std::clamp(m_tokens.parameter(0), 0, largestSize);
        return false;
    });
    // Scales are percentages: a goal of 1440 at 50 gives 720 twips. Both factors are at most
    // 0x7FFF, so the product stays below 2^31 and fits an int.
    const QSize wanted(sizes["picwgoal"] * sizes["picscalex"] / 100, sizes["pichgoal"] * sizes["picscaley"] / 100);
    Picture picture = pictureFile(std::move(data), wanted);
    // Data of an unknown kind leaves no trace, not even the start of a paragraph.
    if (!picture.type.isEmpty()) {
        // startParagraph may end the paragraph so far, so it has to come before findLinkStart,
        // which counts the parts of the current one.
        startParagraph();
        findLinkStart();
        m_paragraph.parts.emplace_back(std::move(picture));
        // addText takes the last part for a Run when this is false, and would throw on a picture.
        m_startsRun = true;
    }
}

/// {\dirilink John 3:16{\dirilinkto4 43 3:16}}: the target stands in a group of its own behind the link's text.
void RichPageReader::readLink(int type)
{
    // The link's text is already in the paragraph as ordinary parts. Once the target is known, the
    // parts from m_linkStart on move into the link, which takes their place.
    Link link;
    link.type = type;
    const bool isWhole = readGroup([&](std::string_view word) {
        if (word.empty())
            link.target += m_tokens.text();
        return false;
    });
    m_state.isLink = false;
    // With a broken target, or no text or picture to click on, there is no link, and the parts
    // stay in the paragraph as they are.
    if (!isWhole || m_linkStart == noLink)
        return;
    const auto start = m_paragraph.parts.begin() + static_cast<std::ptrdiff_t>(m_linkStart);
    // Only runs and pictures can stand here, since add() forgets the link's start with each
    // anchor, break or link. That is why std::get<Run> can't fail.
    for (auto part = start; part != m_paragraph.parts.end(); ++part) {
        if (auto* const picture = std::get_if<Picture>(&*part))
            link.parts.emplace_back(std::move(*picture));
        else
            link.parts.emplace_back(std::get<Run>(std::move(*part)));
    }
    // The emptied parts must go before the link is added behind them.
    m_paragraph.parts.erase(start, m_paragraph.parts.end());
    add(std::move(link));
}

template <class Part>
void RichPageReader::add(Part part)
{
    // This doesn't set m_hasText, so an anchor alone waits for the text it belongs to. The two
    // fields below are reset because the part is no Run that could grow, and no part that a link
    // could hold.
    m_paragraph.parts.emplace_back(std::move(part));
    m_linkStart = noLink;
    m_startsRun = true;
}

/// Before each text and picture: the first one in a link begins it.
void RichPageReader::findLinkStart()
{
    // With two parts in the paragraph, the first run of a link sets the start to 2, and the runs
    // after it leave it there. Outside a link the start is forgotten, so a later \dirilinkto can't
    // take in older text.
    if (!m_state.isLink)
        m_linkStart = noLink;
    else if (m_linkStart == noLink)
        m_linkStart = m_paragraph.parts.size();
}

void RichPageReader::addText(QString text)
{
    startParagraph();
    // The letters must be converted before toUpper below, which would otherwise change codes of
    // the old font rather than letters. Text in UTF-8 is left as it is.
    if (m_state.isLegacy && !m_tokens.isUtf8())
        text = fromLegacyFont(m_state.language, text);
    // Browsers would draw a tab or several plain blanks as a single one.
    if (text.contains(u'\t'))
        text.replace(u'\t', QString(4, QChar::Nbsp));
    if (m_state.isCapitals)
        text = text.toUpper();
    // Looked at only after startParagraph, which may have begun an empty paragraph and set this.
    // When it is false, the last part is a Run of the same look.
    if (!m_startsRun) {
        std::get<Run>(m_paragraph.parts.back()).text += text;
        return;
    }
    findLinkStart();
    std::get<Run>(m_paragraph.parts.emplace_back(m_state.style)).text = std::move(text);
    m_startsRun = false;
}

/// Before each text: another place on the page makes another paragraph.
void RichPageReader::startParagraph()
{
    // The text of a footnote stays within the paragraph that refers to it, whatever place its own
    // words ask for.
    if (m_state.isFootnote)
        return;
    // The ground is part of the place, so it has to be known before the comparison. A percentage
    // of 0 means no ground at all, whatever the two colours are.
    m_state.place.back = m_state.shading.percent != 0 ? m_state.shading.colour() : noColour;
    // If \li changes from 0 to 720 after some text, the next text starts a new paragraph even
    // without \par. As long as there is no text, the paragraph just takes the new place.
    if (m_hasText && m_state.place != m_paragraph.place)
        endParagraph();
    m_paragraph.place = m_state.place;
    m_hasText = true;
}

/// A paragraph without text is none; its anchors belong to the next.
void RichPageReader::endParagraph()
{
    if (!m_hasText || m_state.isFootnote)
        return;
    const bool isInTable = m_table.isInRow() || m_state.isInTable;
    // Text outside the table ends it, and the table must be on the page before that text.
    if (!isInTable)
        m_table.finish(m_page);
    // The exchange leaves an empty paragraph behind for the next text.
    if (isInTable)
        m_table.addText(std::exchange(m_paragraph, {}));
    else
        m_page.emplace_back(std::exchange(m_paragraph, {}));
    m_hasText = false;
    // The new paragraph has no run to append to, and no link reaches over its border.
    m_startsRun = true;
    m_linkStart = noLink;
}

void RichPageReader::selectFont(int number)
{
    // A number that the font table lacks falls back to the font of \deff, and to no face if that
    // is missing as well.
    auto font = m_fonts.find(number);
    if (font == m_fonts.end())
        font = m_fonts.find(m_defaultFont);
    const QString face = font == m_fonts.end() ? QString() : font->second;
    // addText turns the codes of such a font into ordinary letters, which need a face that has
    // them.
    m_state.isLegacy = isLegacyFace(face);
    m_state.style.face = m_state.isLegacy ? ancientFace : face;
}

quint32 RichPageReader::colourOf(int entry) const
{
    // Numbers outside the table, -1 among them, and entries without a colour of their own all give
    // black.
    return entry >= 0 && static_cast<std::size_t>(entry) < m_colours.size() ? m_colours[entry].value_or(0) : 0;
}

} // namespace lm
