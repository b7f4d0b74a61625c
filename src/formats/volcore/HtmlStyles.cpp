/*
 * Builds the opening HTML tags for a book's fonts, paragraphs, links, verse numbers and signs. The
 * constructor joins the book's records with the reader's wishes once; after that the getters look
 * up the ready tags or put a link or sign together from prepared parts. A text colour that the
 * reader has set wins over the book's. Attributes stand in single quotes, which is why link
 * targets go through attributeText() and not through htmlText() alone. A font or paragraph index
 * past the end gets a substitute tag.
 */
#include "volcore/HtmlStyles.h"

#include "base/FontFamily.h"

#include "volcore/BookFile.h"

namespace lm
{

namespace
{

constexpr int verseBook = 1;
constexpr RFontClut black{0, 0, 0};
constexpr RFontClut white{255, 255, 255};
constexpr RFontClut red{255, 0, 0};

QByteArray rgb(const RFontClut& colour)
{
    return QString::asprintf("rgb(%d,%d,%d)", colour.red, colour.green, colour.blue).toLatin1();
}

RFontClut wished(const RLookInfo::Colour& wish, const RFontClut& otherwise)
{
    return wish.set ? RFontClut{wish.red, wish.green, wish.blue} : otherwise;
}

QByteArray attributeText(std::string_view text)
{
    return htmlText(text).replace('\'', "&#39;");
}

/// What the page names in place of a font's face.
QByteArray family(const RLookInfo& look, const std::string& face)
{
    // Stays empty for a face that isn't listed here and for a listed one whose wish is empty; both
    // end up as Tahoma. Wingdings alone has its own fallback.
    std::string other;
    if (face == "Times New Roman")
        other = look.defaultFace;
    else if (face == "Wingdings")
        other = look.wingdingsFace.empty() ? "Times New Roman" : look.wingdingsFace;
    else if (face.starts_with("Courier"))
        other = look.fixedFace;
    else if (face == "Symbol")
        other = look.symbolFace;
    return lm::fontFamily(QString::fromStdString(other.empty() ? "Tahoma" : other));
}

/// Still legible where the reader wants small text and the book has smaller one, or where it is damaged.
int readableSize(int points)
{
    return std::clamp(points, 6, 100);
}

/// From twips. In a damaged book it would put the text out of sight.
int indent(int twips)
{
    constexpr int most = 400;
    // A twip is a twentieth of a point: 720 gives 36, while 9000 would give 450 and becomes 0.
    return std::abs(twips / 20) <= most ? twips / 20 : 0;
}

} // namespace

QByteArray htmlText(std::string_view text)
{
    QByteArray html;
    html.reserve(text.size());
    for (const char letter : text) {
        switch (letter) {
        case '&':
            html += "&amp;";
            break;
        case '<':
            html += "&lt;";
            break;
        case '>':
            html += "&gt;";
            break;
        default:
            // The bytes of longer UTF-8 sequences pass through here unchanged, since none of them
            // equals one of the three ASCII signs.
            html += letter;
        }
    }
    return html;
}

HtmlStyles::HtmlStyles(const BookFile& book, const RLookInfo& look)
    : m_look(look)
    , m_numberSize(readableSize(10 + look.morePoints))
{
    m_number = "<span style='font-size: " + QByteArray::number(m_numberSize) +
               "pt; color:" + rgb(wished(look.text, black)) + "; font-family: " +
               lm::fontFamily(QString::fromStdString(look.defaultFace.empty() ? "Times New Roman" : look.defaultFace)) +
               "'><sup>";

    // Each start breaks off inside href, where link() adds the target and m_linkEnd closes the
    // quote and the tag. A type that gets no start here stays empty, and link() gives nothing for
    // it.
    const auto setLink = [this](LinkType type, const char* name, const RLookInfo::Colour& colour) {
        m_linkStarts[static_cast<std::size_t>(type)] =
            "<a style='color:" + rgb({colour.red, colour.green, colour.blue}) +
            (colour.set ? ";" : ";text-decoration: none;") + "' href='" + name + ":data//";
    };
    setLink(LinkType::Sync, "linkToSync", look.syncLinks);
    setLink(LinkType::Book, "linkToBook", look.bookLinks);
    setLink(LinkType::Glossary, "linkToGlossary", look.glossaryLinks);
    setLink(LinkType::Level, "linkToLevel", look.syncLinks);
    setLink(LinkType::Media, "linkToMedia", look.mediaLinks);
    setLink(LinkType::Strongs, "linkToStrongs", look.bookLinks);
    m_linkEnd = ";vhid//" + QByteArray::number(static_cast<std::int32_t>(book.field(BookFile::VhId))) + ";/'>";

    // Kept in the book's order, so that a FontIndex is the place in the vector. makeFont() reads
    // m_look, which is set by then.
    for (int i = 0; i < book.fontCount(); ++i)
        m_fonts.push_back(makeFont(book, book.font(FontIndex{static_cast<std::uint8_t>(i)})));

    // With dividers, the paragraphs of such a book are made from default records, without the
    // book's own indents and alignments.
    const bool plain = look.layout == RLookInfo::WithDividers && book.field(BookFile::Kind) == verseBook;
    const char* alignment = "";
    for (int i = 0; i < book.paragraphCount(); ++i) {
        const RParaInfo paragraph = plain ? RParaInfo() : book.paragraph(ParagraphIndex{static_cast<std::uint8_t>(i)});
        static constexpr std::array alignments = {"left", "right", "center", "left"};
        // A value past the table keeps the alignment of the paragraph before.
        if (paragraph.alignment < static_cast<int>(alignments.size()))
            alignment = alignments[paragraph.alignment];
        const int left = indent(paragraph.leftIndent);
        m_paragraphs.push_back(QString::asprintf("<p style='margin-top: 4; margin-bottom: 4 margin-top: 0; "
                                                 "margin-bottom: 0; margin-left: %d; margin-right: %d; "
                                                 "text-indent: %d; text-align: %s; tabstops: %d'>\n",
                                                 left, indent(paragraph.rightIndent), indent(paragraph.firstLineIndent),
                                                 alignment, std::abs(left))
                                   .toLatin1());
    }
}

HtmlStyles::Font HtmlStyles::makeFont(const BookFile& book, const RFontInfo& font) const
{
    const QByteArray start =
        "<span style='font-size:" + QByteArray::number(readableSize(font.halfPoints / 2 + m_look.morePoints)) +
        "pt; font-family:" + family(m_look, font.face) + "; font-style:" + (font.italic ? "italic" : "normal") +
        "; font-weight:" + (font.bold ? "bold" : "normal") +
        "; text-decoration:" + (font.underline ? "underline" : "none") + "; color:";

    // The second colour decides whether the font counts as red; the text colour is what shows when
    // the matching wish isn't set.
    const bool isRed = book.colour(font.secondColour) == red;
    const auto coloured = [&](const RFontClut& own) {
        return start + rgb(wished(isRed ? m_look.red : m_look.text, own)) + "'>";
    };
    const RFontClut own = book.colour(font.textColour);
    // White text would vanish on a white page, so span takes black for it; spanOnColour keeps the
    // white for cells with a ground of their own. A wished colour replaces either.
    Font styles{.span = coloured(own == white ? black : own), .spanOnColour = coloured(own)};
    // Only one of the three can apply: superscript goes before capitals, and small capitals before
    // upper case.
    if (font.superscript) {
        styles.caseSpan = "<sup>";
        styles.caseEnd = "</sup>";
    } else if (font.smallCapitals || font.upperCase) {
        styles.caseSpan =
            font.smallCapitals ? "<span style='font-variant: small-caps'>" : "<span style='text-transform: uppercase'>";
        styles.caseEnd = "</span>";
    }
    return styles;
}

const HtmlStyles::Font& HtmlStyles::font(FontIndex index) const
{
    static const Font none{.span = "<span>", .spanOnColour = "<span>"};
    if (m_fonts.empty())
        return none;
    return static_cast<std::size_t>(index) < m_fonts.size() ? m_fonts[static_cast<std::size_t>(index)] : m_fonts[0];
}

const QByteArray& HtmlStyles::paragraph(ParagraphIndex index) const
{
    static const QByteArray none = "<p>\n";
    return static_cast<std::size_t>(index) < m_paragraphs.size() ? m_paragraphs[static_cast<std::size_t>(index)] : none;
}

QByteArray HtmlStyles::sign(int markId) const
{
    return "<span id='M:" + QByteArray::number(markId) + "' style='font-size: " + QByteArray::number(m_numberSize) +
           "pt; color:" + rgb(wished(m_look.text, black)) + "; font-family: Times New Roman'>\u25BA </span>\n";
}

QByteArray HtmlStyles::link(LinkType type, std::string_view target) const
{
    const auto index = static_cast<std::size_t>(type);
    // An index beyond the array and a type without a start both give an empty result, so a caller
    // must not write an end tag then.
    return index < m_linkStarts.size() && !m_linkStarts[index].isEmpty()
               ? m_linkStarts[index] + attributeText(target) + m_linkEnd
               : QByteArray();
}

} // namespace lm
