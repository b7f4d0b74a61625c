/*
 * Turns runs of text into rich text. write() cuts a run where the language changes and puts each
 * piece with its style into a group of its own. On the way styleWords() enters new fonts and
 * colours in the tables of the object, and header() writes these out. So the header must be made
 * after all text, or it lacks what later runs use.
 */
#include "dodiwriter/RichText.h"

#include "lmglyph/LanguageTable.h"

#include <algorithm>

namespace lm
{

namespace
{

// Numbers in the font table, so the order must be that of the first three fonts in m_fonts.
enum Font { Plain, Greek, Hebrew };

// Gives the number of an item and adds it if it is new. The index is taken before push_back(),
// which may make the iterator invalid.
template <class T>
QByteArray numberIn(std::vector<T>& list, const T& item, int first)
{
    const auto found = std::ranges::find(list, item);
    const auto index = found - list.begin();
    if (found == list.end())
        list.push_back(item);
    return QByteArray::number(qint64(index) + first);
}

/// How much of the text is in the language of its first letter.
qsizetype lengthInLanguage(QStringView text, quint16 language)
{
    qsizetype end = 0;
    // The first letter must be taken again here: write() moves on by this length and would stand
    // still at 0.
    while (end < text.size() && languageOfLetter(text[end], language) == language)
        ++end;
    return end;
}

} // namespace

QByteArray escapedRichText(const QString& text)
{
    QByteArray escaped;
    // Going byte by byte is enough, as no byte of a longer UTF-8 sequence equals one of these
    // signs.
    for (const char c : text.toUtf8()) {
        if (c == '\n')
            escaped += "\\line ";
        else if (c == '\t')
            escaped += "\\tab ";
        else if (c == '\\' || c == '{' || c == '}')
            (escaped += '\\') += c;
        else
            escaped += c;
    }
    return escaped;
}

QByteArray placeWords(const Placement& place)
{
    static constexpr std::array alignments = {"", "\\qc", "\\qr", "\\qj"};
    // The alignment is used as an index, so its values must be 0 to 3 in the order of this list.
    QByteArray words = alignments[place.alignment];
    const std::pair<const char*, int> lengths[] = {{"\\li", place.left},
                                                   {"\\ri", place.right},
                                                   {"\\fi", place.first},
                                                   {"\\sb", place.before},
                                                   {"\\sa", place.after}};
    // Lengths of 0 are left out, since the \pard that newParagraph() writes before has reset them.
    for (const auto& [word, length] : lengths)
        words += length != 0 ? word + QByteArray::number(length) : QByteArray();
    return words;
}

QByteArray RichText::write(const QString& text, const Run& style)
{
    QByteArray written;
    for (QStringView rest = text; !rest.isEmpty();) {
        const quint16 language = languageOfLetter(rest[0]);
        const qsizetype length = lengthInLanguage(rest, language);
        const QByteArray words = styleWords(style, language);
        const QByteArray part = escapedRichText(rest.first(length).toString());
        // The braces keep the style to this piece: a bold "Ark" becomes {\b Ark}. English text in
        // the ordinary style needs none.
        written += words.isEmpty() ? part : '{' + words + ' ' + part + '}';
        rest = rest.sliced(length);
    }
    return written;
}

QByteArray RichText::styleWords(const Run& style, quint16 language)
{
    const Run plain;
    QByteArray words;
    if (language != LanguageId::English)
        words += "\\dirilang" + QByteArray::number(language);
    // A face that is asked for wins over the font of the language. Otherwise Greek gets its own
    // font and any other language but English the Hebrew one.
    if (!style.face.isEmpty())
        words += "\\f" + numberIn(m_fonts, style.face, 0);
    else if (language != LanguageId::English)
        words += "\\f" + QByteArray::number(language == LanguageId::Greek ? Greek : Hebrew);
    if (style.halfPoints != plain.halfPoints)
        words += "\\fs" + QByteArray::number(style.halfPoints);
    // Counted from 1, because the header starts the colour table with an empty entry, number 0.
    // Text and background share one table.
    if (style.colour != plain.colour)
        words += "\\cf" + numberIn(m_colours, style.colour, 1);
    if (style.back != plain.back)
        words += "\\cb" + numberIn(m_colours, style.back, 1);

    const std::pair<bool, const char*> switches[] = {{style.bold, "\\b"},        {style.italic, "\\i"},
                                                     {style.raised, "\\super"},  {style.lowered, "\\sub"},
                                                     {style.struck, "\\strike"}, {style.smallCapitals, "\\scaps"},
                                                     {style.hidden, "\\v"}};
    for (const auto& [isOn, word] : switches)
        words += isOn ? word : "";
    return words;
}

QByteArray RichText::header() const
{
    QByteArray header = "{\\rtf1\\utfeight\\deff0{\\fonttbl";
    for (std::size_t i = 0; i < m_fonts.size(); ++i)
        header += "{\\f" + QByteArray::number(i) + "\\fnil " + escapedRichText(m_fonts[i]) + ";}";
    header += "}{\\colortbl;";
    for (const quint32 colour : m_colours) {
        // Red is the highest of the three bytes: 0x800000 gives red 128, green 0 and blue 0.
        header += "\\red" + QByteArray::number(colour >> 16 & 0xFF) + "\\green" +
                  QByteArray::number(colour >> 8 & 0xFF) + "\\blue" + QByteArray::number(colour & 0xFF) + ';';
    }
    // This brace closes the colour table only. The group of the whole document stays open for the
    // pages that follow.
    return header + '}';
}

} // namespace lm
