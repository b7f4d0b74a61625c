#pragma once

#include "volcore/Look.h"

#include <QByteArray>

namespace lm
{

class BookFile;

QByteArray htmlText(std::string_view text);

/// The opening tags of a book's pages, made once for the user's wishes.
class HtmlStyles
{
public:
    struct Font {
        QByteArray span;
        QByteArray spanOnColour;  ///< in table cells with a ground of their own
        QByteArray caseSpan = {}; ///< upper case, small capitals or superscript; often empty
        const char* caseEnd = "";
    };

    HtmlStyles(const BookFile& book, const RLookInfo& look);

    /// The first one for an index past the end.
    const Font& font(FontIndex index) const;
    const QByteArray& paragraph(ParagraphIndex index) const;
    /// Before a verse number or a Strong's number; "</sup></span>" ends it.
    const QByteArray& number() const { return m_number; }
    /// A sign before a marked node.
    QByteArray sign(int markId) const;
    /// "<a …>", or nothing for a type that doesn't exist.
    QByteArray link(LinkType type, std::string_view target) const;

private:
    Font makeFont(const BookFile& book, const RFontInfo& font) const;

    RLookInfo m_look;
    int m_numberSize;
    QByteArray m_number;
    std::array<QByteArray, 7> m_linkStarts; ///< by type
    QByteArray m_linkEnd;
    std::vector<Font> m_fonts;
    std::vector<QByteArray> m_paragraphs;
};

} // namespace lm
