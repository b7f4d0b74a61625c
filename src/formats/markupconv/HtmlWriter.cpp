/*
 * Writes a page of paragraphs and tables as HTML into m_out. The write for a page goes through its
 * blocks, and the overloads for smaller pieces are called from the larger ones, appending as they
 * go. m_isLineStart travels along: ordinary runs and pictures clear it, anchors and the ends of
 * paragraphs can set it, and writeAnchor asks it whether a verse still needs a break. Text is
 * escaped on its way out, by writeText between tags and by attributeText within attributes.
 */
#include "markupconv/HtmlWriter.h"

#include "base/FontFamily.h"
#include "markupconv/Names.h"

#include <charconv>

namespace lm
{

namespace
{

/// Their letters are signs, or have no other face.
bool keepsFace(const QString& face)
{
    return face == "LMGreekHebrew" || face == "Symbol" || face == "Wingdings";
}

/// Letters with their marks apart.
bool needsComposing(const QString& text)
{
    return std::ranges::any_of(text, [](QChar c) { return c >= u'\u0300' && c <= u'\u036F'; });
}

QByteArray attributeText(const QString& text)
{
    return text.toHtmlEscaped().toUtf8();
}

/// Books move what follows by several blanks at the end of a run, of which browsers show one.
QString withFirmBlanks(const QString& text)
{
    const auto end = std::find_if(text.rbegin(), text.rend(), [](QChar c) { return c != u' '; });
    const qsizetype blanks = end - text.rbegin();
    // Three blanks become two firm ones and a plain one. The plain one comes last so that the line
    // can still break there; a single blank needs no change.
    return blanks < 2 ? text : text.chopped(blanks) + QString(blanks - 1, QChar::Nbsp) + u' ';
}

bool hasBorder(const Cell& cell)
{
    return std::ranges::any_of(cell.borders, [](const Border& border) { return border.style != Border::None; });
}

} // namespace

// For "empty" and "Default" m_face stays empty, so appending it changes nothing. Otherwise it
// begins with a semicolon, because writeStyle puts it right behind the font size.
HtmlWriter::HtmlWriter(const PageWish& wish)
    : m_wish(wish)
    , m_face(wish.fontNameOverride == "empty" || wish.fontNameOverride == "Default"
                 ? QByteArray()
                 : "; font-family: " + fontFamily(wish.fontNameOverride))
{
}

// m_out is moved away at the end and m_isLineStart isn't reset, so a writer is meant for one page;
// ApplyTransform makes a new one each time.
QByteArray HtmlWriter::write(const RichPage& page)
{
    m_out.reserve(1 << 16);
    for (const auto& block : page)
        std::visit([this](const auto& part) { write(part); }, block);
    return std::move(m_out);
}

void HtmlWriter::write(const Paragraph& paragraph)
{
    const Parts& parts = paragraph.parts;
    const auto isAnchor = [](const auto& part) { return std::holds_alternative<Anchor>(part); };
    // Verses that have lines of their own aren't parted by the paragraphs of the book as well.
    const bool isOpen = m_wish.viewMode != PageWish::Paragraphs && std::ranges::any_of(parts, isAnchor);
    // In the views with verses apart, a paragraph that has an anchor gets no p element. Its text
    // runs on from what stands before, and the breaks come from writeAnchor alone.
    if (!isOpen) {
        const Placement& place = paragraph.place;
        m_out += place.isRightToLeft ? "<p dir=\"rtl\" style=\"" : "<p style=\"";
        if (place.back != noColour) {
            writeColour("background-color:", place.back);
            m_out += ';';
        }
        // In text from right to left, Left stands for the side where lines start, which is the
        // right one.
        const bool startsRight = place.isRightToLeft && place.alignment == Placement::Left;
        m_out.append("text-align:").append(startsRight ? "right" : alignmentNames[place.alignment]).append(';');
        if (place.left != 0)
            writeLength("margin-left:", place.left);
        if (place.first != 0)
            writeLength("text-indent:", place.first);
        // Both margins are written even when they are 0, since browsers would otherwise put their
        // own space around a paragraph.
        writeLength("margin-top:", place.before);
        writeLength("margin-bottom:", place.after);
        m_out += "\">";
    }
    for (std::size_t i = 0; i < parts.size(); ++i) {
        // writeAnchor may also have written the run behind the anchor. Taking over its answer
        // keeps the loop from writing the verse number twice.
        if (isAnchor(parts[i]))
            i = writeAnchor(parts, i);
        else if (std::holds_alternative<LineBreak>(parts[i]))
            m_out += "<br>";
        else if (const auto* run = std::get_if<Run>(&parts[i]))
            write(*run);
        else if (const auto* link = std::get_if<Link>(&parts[i]))
            write(*link);
        else
            write(std::get<Picture>(parts[i]));
    }
    if (!isOpen)
        m_out += "</p>\n";
    // Below a heading a verse needs no new line, but its divider.
    m_isLineStart |= !isOpen && m_wish.viewMode != PageWish::WithDividers;
}

/// A raised number behind the anchor is that of the verse, and part of the anchor: readers click on it. Answers the
/// last part written.
std::size_t HtmlWriter::writeAnchor(const Parts& parts, std::size_t index)
{
    if (!m_isLineStart && m_wish.viewMode != PageWish::Paragraphs)
        m_out += m_wish.viewMode == PageWish::VersePerLine ? "<br>" : "<hr class=\"divider\">";
    // Two anchors with no text between them thus get one break, not two. A verse number written
    // below clears the flag again.
    m_isLineStart = true;
    m_out += "<a name=\"";
    writeNumber(std::get<Anchor>(parts[index]).index);
    m_out += "\">";
    const auto* next = index + 1 < parts.size() ? std::get_if<Run>(&parts[index + 1]) : nullptr;
    // A raised "12" goes into the anchor, while a raised letter, such as the sign of a note, stays
    // outside as an ordinary run.
    const bool isNumbered = next && next->raised && !next->text.isEmpty() && next->text[0].isDigit();
    if (isNumbered)
        write(*next);
    m_out += "</a>";
    return index + (isNumbered ? 1 : 0);
}

void HtmlWriter::write(const Link& link)
{
    // The type is an index into linkKindNames, so it is checked at both ends before use. A link of
    // another type loses its a element, but its parts are still written.
    const bool isKnown = link.type >= 0 && static_cast<std::size_t>(link.type) < linkKindNames.size();
    if (isKnown) {
        m_out.append("<a class=\"").append(linkKindNames[link.type]).append("\" href=\"lm://dirilinkto");
        writeNumber(link.type);
        m_out += ' ' + attributeText(link.target) + '"';
        // The line below a sign that is raised would be in the midst of the letters beside it.
        const auto isRaised = [](const auto& part) {
            const auto* const run = std::get_if<Run>(&part);
            return run && run->raised;
        };
        // A picture is no run, so a link that contains one keeps its line.
        if (std::ranges::all_of(link.parts, isRaised))
            m_out += " style=\"text-decoration:none\"";
        m_out += '>';
    }
    for (const auto& part : link.parts) {
        // Without an a element around it, a run keeps its own colour.
        if (const auto* run = std::get_if<Run>(&part))
            write(*run, isKnown);
        else
            write(std::get<Picture>(part));
    }
    if (isKnown)
        m_out += "</a>";
}

void HtmlWriter::write(const Run& run, bool isLink)
{
    // These spans get no font or colour, and they leave m_isLineStart alone: a line that has
    // nothing else on it still counts as new.
    if (run.kind != Run::Normal) {
        m_out += run.kind == Run::Lemma ? "<span id=\"lemma\"" : "<span id=\"morphology\"";
        m_out += run.hidden ? " style=\"display: none\">" : ">";
        writeText(run.text);
        m_out += "</span>";
        return;
    }
    m_isLineStart = false;
    // The names lack their opening sign so that they serve for both ends of an element. Closing
    // goes backwards to nest properly: italic and raised give <i><sup>…</sup></i>.
    const std::array<std::pair<bool, const char*>, 5> marks = {
        {{run.italic, "i>"}, {run.bold, "b>"}, {run.raised, "sup>"}, {run.lowered, "sub>"}, {run.struck, "strike>"}}};
    writeStyle(run, isLink);
    for (const auto& [isSet, tag] : marks) {
        if (isSet)
            m_out.append('<').append(tag);
    }
    writeText(withFirmBlanks(run.text));
    for (auto mark = marks.rbegin(); mark != marks.rend(); ++mark) {
        if (mark->first)
            m_out.append("</").append(mark->second);
    }
    m_out += "</span>";
}

void HtmlWriter::writeStyle(const Run& run, bool isLink)
{
    m_out += "<span style=\"font-size: ";
    // Sizes come in half points, and raised text is made 2 points smaller: 24 raised gives (24 -
    // 4) / 2 = 10 before the reader's wish is added. The lower limit of 1 guards against a wish
    // that takes away too much.
    writeNumber(std::max((run.halfPoints - (run.raised ? 4 : 0)) / 2 + m_wish.fontSizeOverride, 1));
    m_out += "pt";
    writeFace(run.face);
    if (run.back != noColour)
        writeColour("; background-color:", run.back);
    if (!isLink) // links have the reader's own colour
        writeColour("; color:", run.colour);
    if (run.smallCapitals)
        m_out += "; font-variant: small-caps";
    if (run.hidden)
        m_out += "; display: none";
    m_out += "\">";
}

void HtmlWriter::writeFace(const QString& face)
{
    // A face of signs always wins. Then "empty" keeps the face of the run if it has one, and
    // everything else takes m_face, which adds nothing for "Default".
    if (keepsFace(face) || (m_wish.fontNameOverride == "empty" && !face.isEmpty()))
        m_out += "; font-family: " + attributeText(face);
    else
        m_out += m_face;
}

void HtmlWriter::writeText(const QString& text)
{
    // Browsers often place separate marks badly, so ο with U+0301 becomes the single letter ό
    // where Unicode has one. Text without such marks is spared the work.
    const QByteArray letters = (needsComposing(text) ? text.normalized(QString::NormalizationForm_C) : text).toUtf8();
    // Going byte by byte is enough, as the bytes of longer UTF-8 characters are all above 0x7F and
    // can't be taken for one of the three signs. Quotes aren't escaped, so this doesn't serve for
    // attributes.
    for (const char letter : letters) {
        switch (letter) {
        case '&':
            m_out += "&amp;";
            break;
        case '<':
            m_out += "&lt;";
            break;
        case '>':
            m_out += "&gt;";
            break;
        default:
            m_out += letter;
        }
    }
}

void HtmlWriter::write(const Picture& stored)
{
    // Unwanted pictures become an empty one, so they leave by the same way as those without a
    // type, and m_isLineStart stays as it was.
    const Picture picture = m_wish.hasPictures ? shownPicture(stored, m_drawingTime) : Picture();
    if (picture.type.isEmpty())
        return;
    m_isLineStart = false;
    // The file goes into the page itself, so nothing has to be loaded beside it.
    m_out += "<img style=\"max-width: 100%\" src=\"data:" + picture.type + ";base64," + picture.file.toBase64() + "\">";
}

void HtmlWriter::write(const Table& table)
{
    const bool hasBorders = std::ranges::any_of(
        table.rows, [](const std::vector<Cell>& row) { return std::ranges::any_of(row, hasBorder); });
    m_out += hasBorders ? "<table border=\"0\"" : "<table border=\"1\"";
    // With collapsed borders, neighbouring cells share one line instead of drawing two.
    m_out += " cellspacing=\"0\" cellpadding=\"3\" style=\"border-collapse: collapse\">\n";
    for (const std::vector<Cell>& row : table.rows) {
        m_out += "<tr>";
        for (const Cell& cell : row)
            write(cell);
        m_out += "</tr>\n";
    }
    m_out += "</table>\n";
}

void HtmlWriter::write(const Cell& cell)
{
    m_out += "<td colspan=\"" + QByteArray::number(cell.columns) + '"';
    // A percentage of 0 means that no width is given, and the browser chooses one.
    if (cell.percent != 0)
        m_out += " width=\"" + QByteArray::number(cell.percent) + "%\"";
    m_out += " style=\"";
    if (cell.back != noColour) {
        writeColour("background-color:", cell.back);
        m_out += ';';
    }
    // The same index reads sideNames and the cell's borders, so both must list the sides in the
    // same order.
    for (std::size_t side = 0; side < sideNames.size(); ++side) {
        const Border& border = cell.borders[side];
        if (border.style == Border::None)
            continue;
        // Thick lines are doubled while still in twips, before the division rounds down. A line
        // that would come to 0 pixels is drawn with 1, so that it doesn't vanish.
        const int width = border.width * (border.style == Border::Thick ? 2 : 1);
        m_out += QByteArray("border-") + sideNames[side] + ": " + borderStyleNames[border.style] + ' ' +
                 QByteArray::number(std::max(width / twipsPerPixel, 1)) + "px ";
        // The colour is the last value of the border property begun above, so it has no name of
        // its own.
        writeColour("", border.colour);
        m_out += ';';
        if (border.space != 0)
            writeLength((QByteArray("padding-") + sideNames[side] + ':').constData(), border.space);
    }
    m_out += "\">";
    for (const Paragraph& paragraph : cell.text)
        write(paragraph);
    // The firm blank gives a cell without text the height of a line.
    m_out += cell.text.empty() ? "&nbsp;</td>" : "</td>";
}

void HtmlWriter::writeNumber(int number)
{
    // The longest int, -2147483648, has 11 characters, so to_chars can't run out of room. It
    // writes no closing zero, hence the length is passed on.
    std::array<char, 12> digits;
    m_out.append(digits.data(), std::to_chars(digits.begin(), digits.end(), number).ptr - digits.data());
}

void HtmlWriter::writeLength(const char* name, int twips)
{
    m_out += name;
    // Whole pixels only: the division drops the rest, and a length below one pixel becomes 0.
    writeNumber(twips / twipsPerPixel);
    m_out += "px;";
}

/// The program's style sheet looks for black and red in this spelling.
void HtmlWriter::writeColour(const char* name, quint32 colour)
{
    // Red lies in bits 16 to 23, green below it and blue lowest, so 0xFF0000 gives rgb(255,0,0),
    // without blanks. Bits above these are ignored.
    m_out.append(name).append("rgb(");
    writeNumber(colour >> 16 & 0xFF);
    m_out += ',';
    writeNumber(colour >> 8 & 0xFF);
    m_out += ',';
    writeNumber(colour & 0xFF);
    m_out += ')';
}

} // namespace lm
