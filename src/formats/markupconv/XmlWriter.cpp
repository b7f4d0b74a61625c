/*
 * Writes a page as the XML that style sheets work on. The page's blocks and their parts are
 * visited in order, and an overload of write for each type adds its elements to one
 * QXmlStreamWriter. Attributes belong to the element begun last, so within each method they have
 * to be written before any child element or text. Lengths come out in whole pixels, and values
 * equal to "none" are mostly left out.
 */
#include "markupconv/XmlWriter.h"

#include "markupconv/Names.h"
#include "markupconv/PictureFile.h"

#include <QXmlStreamWriter>

namespace lm
{

namespace
{

QString colourText(quint32 colour)
{
    // Six digits with leading zeros, so that 0xFF becomes "0000ff". The mask drops the top byte,
    // and noColour would look like black; writeBack sorts it out beforehand.
    return QStringLiteral("%1").arg(colour & 0xFFFFFF, 6, 16, QLatin1Char('0'));
}

QString pixels(int twips)
{
    // The division cuts off the rest: 288 twips are 19 pixels, and 10 are 0.
    return QString::number(twips / twipsPerPixel) + "px";
}

class XmlWriter
{
public:
    QByteArray write(const RichPage& page)
    {
        m_xml.writeStartElement("text");
        for (const auto& block : page)
            std::visit([this](const auto& part) { write(part); }, block);
        m_xml.writeEndElement();
        // The text is moved out, so one writer serves for one page.
        return std::move(m_text);
    }

private:
    void write(const Paragraph& paragraph);
    void write(const Table& table);
    void write(const Cell& cell);
    void write(const Run& run);
    void write(const Link& link);
    void write(const Anchor& anchor);
    void write(const LineBreak&) { m_xml.writeEmptyElement("line"); }
    void write(const Picture& stored);
    void writeFont(const Run& run);
    void writeText(const QString& text);
    void writeFlag(const char* name, bool isSet);
    void writeLength(const char* name, int twips);
    void writeBack(quint32 colour);

    QByteArray m_text;
    // Declared after m_text, whose address it takes.
    QXmlStreamWriter m_xml{&m_text};
    // The time runs from the making of the writer and is shared by all pictures of the page, those
    // in links and tables included.
    const QDeadlineTimer m_drawingTime{longestDrawing};
};

void XmlWriter::write(const Paragraph& paragraph)
{
    const Placement& place = paragraph.place;
    m_xml.writeStartElement("par");
    // Only the side is told, not the style, width or colour of the line.
    for (const auto& [border, side] : {std::pair(place.above, "top"), {place.below, "bottom"}}) {
        if (border.style == Border::None)
            continue;
        m_xml.writeEmptyElement("border");
        m_xml.writeAttribute("type", side);
    }
    m_xml.writeEmptyElement("placement");
    m_xml.writeAttribute("align", alignmentNames[place.alignment]);
    m_xml.writeAttribute("paddingtop", pixels(place.before));
    m_xml.writeAttribute("paddingbottom", pixels(place.after));
    // These are left out when they are 0, while the two paddings above are always there.
    writeLength("leftindent", place.left);
    writeLength("rightindent", place.right);
    writeLength("tabstops", place.tab);
    writeLength("firstlineindent", place.first);
    // This begins an element of its own, so the attributes of the placement must be complete by
    // now.
    writeBack(place.back);
    for (const auto& part : paragraph.parts)
        std::visit([this](const auto& item) { write(item); }, part);
    m_xml.writeEndElement();
}

void XmlWriter::write(const Run& run)
{
    // An empty run would leave an empty element.
    if (run.text.isEmpty())
        return;
    m_xml.writeStartElement("string");
    // Hidden text is written too, so the style sheet can decide about it.
    m_xml.writeAttribute("visible", run.hidden ? "false" : "true");
    // Forms and lemmas carry their kind in place of a font, and the sheet chooses how they look.
    if (run.kind == Run::Normal)
        writeFont(run);
    else
        m_xml.writeTextElement("nodetype", run.kind == Run::Lemma ? "lemma" : "morphology");
    writeText(run.text);
    m_xml.writeEndElement();
}

void XmlWriter::writeFont(const Run& run)
{
    // The flags are attributes of the enclosing "string", so they come before writeBack and the
    // font, which are its children.
    writeFlag("bold", run.bold);
    writeFlag("italics", run.italic);
    writeFlag("subscript", run.lowered);
    writeFlag("superscript", run.raised);
    writeFlag("strike", run.struck);
    writeBack(run.back);
    m_xml.writeEmptyElement("font");
    m_xml.writeAttribute("color", colourText(run.colour));
    // Half points become points, and raised letters are 2 points smaller: 24 gives 12, or 10 when
    // raised.
    m_xml.writeAttribute("height", QString::number((run.halfPoints - (run.raised ? 4 : 0)) / 2));
    if (run.smallCapitals)
        m_xml.writeAttribute("variant", "small-caps");
    m_xml.writeAttribute("fontname", run.face.isEmpty() ? "Times New Roman" : run.face);
}

/// Browsers would drop blanks at the end.
void XmlWriter::writeText(const QString& text)
{
    // "ab" with two blanks behind it becomes the characters "ab" and two "nbsp" elements. Blanks
    // within the text stay as they are.
    qsizetype end = text.size();
    while (end > 0 && text[end - 1] == u' ')
        --end;
    m_xml.writeCharacters(text.first(end));
    for (; end < text.size(); ++end)
        m_xml.writeEmptyElement("nbsp");
}

void XmlWriter::write(const Anchor& anchor)
{
    m_xml.writeEmptyElement("anchor");
    m_xml.writeAttribute("index", QString::number(anchor.index));
}

void XmlWriter::write(const Link& link)
{
    // The type comes from the text and may be any number, so it is checked before it serves as an
    // index. A link of unknown type keeps its text and pictures but gets no "ref" around them.
    const bool isKnown = link.type >= 0 && static_cast<std::size_t>(link.type) < linkKindNames.size();
    if (isKnown) {
        m_xml.writeStartElement("ref");
        m_xml.writeStartElement("link");
        m_xml.writeAttribute("type", linkKindNames[link.type]);
        // The target is written like the word in rich text, such as "dirilinkto4 43 3:16".
        m_xml.writeCharacters(QStringLiteral("dirilinkto%1 ").arg(link.type) + link.target);
        // Closes only "link"; "ref" stays open to take in the visible parts.
        m_xml.writeEndElement();
    }
    for (const auto& part : link.parts)
        std::visit([this](const auto& it) { write(it); }, part);
    if (isKnown)
        m_xml.writeEndElement();
}

void XmlWriter::write(const Picture& stored)
{
    // A drawing that is damaged or comes after the time is up has no type here and is left out.
    const Picture picture = shownPicture(stored, m_drawingTime);
    if (picture.type.isEmpty())
        return;
    m_xml.writeEmptyElement("picture");
    // The picture stands in the page itself as a data URI, so no file has to be written.
    m_xml.writeAttribute("filename", "data:" + picture.type + ";base64," + picture.file.toBase64());
}

void XmlWriter::write(const Table& table)
{
    m_xml.writeStartElement("table");
    for (const std::vector<Cell>& row : table.rows) {
        m_xml.writeStartElement("row");
        for (const Cell& cell : row)
            write(cell);
        m_xml.writeEndElement();
    }
    m_xml.writeEndElement();
}

void XmlWriter::write(const Cell& cell)
{
    m_xml.writeStartElement("cell");
    m_xml.writeAttribute("width", QString::number(cell.percent) + '%');
    m_xml.writeAttribute("colspan", QString::number(cell.columns));
    // Child elements begin here, so the width and the span have to be written before.
    writeBack(cell.back);
    const auto isDrawn = [](const Border& border) { return border.style != Border::None; };
    // The enclosing element appears only if at least one side has a line.
    if (std::ranges::any_of(cell.borders, isDrawn)) {
        m_xml.writeStartElement("cellborder");
        for (std::size_t side = 0; side < cell.borders.size(); ++side) {
            const Border& border = cell.borders[side];
            if (!isDrawn(border))
                continue;
            // The index works for both arrays, as the borders are in the order of sideNames.
            m_xml.writeEmptyElement(QStringLiteral("brdr") + sideNames[side]);
            m_xml.writeAttribute("style", borderStyleNames[border.style]);
            m_xml.writeAttribute("color", colourText(border.colour).toUpper());
            // Thick shares the name "solid" with the plain style, so only the doubled width tells
            // them apart: 15 twips give 1 pixel, or 2 when thick.
            m_xml.writeAttribute("width", pixels(border.width * (border.style == Border::Thick ? 2 : 1)));
            m_xml.writeAttribute("padding", QString::number(border.space / twipsPerPixel));
        }
        m_xml.writeEndElement();
    }
    for (const Paragraph& paragraph : cell.text)
        write(paragraph);
    // A cell without paragraphs gets one with a single blank, so that it isn't empty in the page.
    if (cell.text.empty()) {
        m_xml.writeStartElement("par");
        m_xml.writeStartElement("string");
        m_xml.writeEmptyElement("nbsp");
        m_xml.writeEndElement();
        m_xml.writeEndElement();
    }
    m_xml.writeEndElement();
}

void XmlWriter::writeFlag(const char* name, bool isSet)
{
    if (isSet)
        m_xml.writeAttribute(name, "true");
}

void XmlWriter::writeLength(const char* name, int twips)
{
    if (twips != 0)
        m_xml.writeAttribute(name, pixels(twips));
}

void XmlWriter::writeBack(quint32 colour)
{
    // Black is 0 and so differs from noColour, which has bits above the 24 of a colour.
    if (colour == noColour)
        return;
    m_xml.writeEmptyElement("backcolor");
    m_xml.writeAttribute("value", colourText(colour));
}

} // namespace

QByteArray ConvertToRawXML(const RichPage& page)
{
    // A new writer for each page starts with empty text and the full time for drawings.
    return XmlWriter().write(page);
}

} // namespace lm
