#pragma once

#include "base/RtfGroups.h"
#include "markupconv/RichPage.h"
#include "markupconv/TableMaker.h"

#include <map>

namespace lm
{

struct RichTextState {
    Run style;
    Placement place;
    Shading shading;
    quint16 language = 0;
    bool isLegacy = false; ///< the font's bytes are letters of another language
    bool isInTable = false;
    bool isLink = false;
    bool isCapitals = false;
    bool isFootnote = false;
};

/// Reads the rich text of DODI books: that of other programs, with words of its own for sections, links and the forms
/// of Greek words.
class RichPageReader : private RtfGroups<RichTextState>
{
public:
    explicit RichPageReader(QByteArrayView rtf);
    RichPage read();

private:
    friend struct RichWords;

    bool readWord(std::string_view word) override;
    void readText() override { addText(m_tokens.text()); }
    void leaveGroup(RichTextState& outer) override;

    void readFonts();
    void readPicture();
    void readLink(int type);

    template <class Part>
    void add(Part part);
    void addText(QString text);
    void findLinkStart();
    void startParagraph();
    void endParagraph();

    void selectFont(int number);
    quint32 colourOf(int entry) const;

    std::map<int, QString> m_fonts; ///< their faces
    int m_defaultFont = 0;
    std::vector<std::optional<quint32>> m_colours;

    RichPage m_page;
    TableMaker m_table;
    Paragraph m_paragraph;
    bool m_hasText = false;           ///< the paragraph has more than anchors
    bool m_startsRun = true;          ///< the next text stands apart from the last
    std::size_t m_linkStart = noLink; ///< where the text of a link begins in the paragraph
    static constexpr std::size_t noLink = -1;
};

} // namespace lm
