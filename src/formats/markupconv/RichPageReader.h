#pragma once

#include "base/RtfTokens.h"
#include "markupconv/RichPage.h"
#include "markupconv/TableMaker.h"

#include <map>

namespace lm
{

/// Reads the rich text of DODI books: that of other programs, with words of its own for sections, links and the forms
/// of Greek words.
class RichPageReader
{
public:
    explicit RichPageReader(QByteArrayView rtf);
    RichPage read();

private:
    friend struct RichWords;

    /// What holds in a group, and ends with it.
    struct State {
        Run style;
        Placement place;
        Shading shading;
        bool isInTable = false;
        bool isLink = false;
        bool isCapitals = false;
        bool isFootnote = false;
    };

    void startGroup();
    void endGroup();
    void skipGroup();
    void readWord();

    template <class Read>
    bool readGroup(Read read);
    void readFonts();
    void readColours();
    void readPicture();
    void readLink(int type);

    template <class Part>
    void add(Part part);
    void addText(QString text);
    void startParagraph();
    void endParagraph();

    QString faceOf(int font) const;
    quint32 colourOf(int entry) const;

    RtfTokens m_tokens;
    std::map<int, QString> m_fonts;
    int m_defaultFont = 0;
    std::vector<quint32> m_colours;

    State m_state;
    std::vector<State> m_outer;

    RichPage m_page;
    TableMaker m_table;
    Paragraph m_paragraph;
    bool m_hasText = false;           ///< the paragraph has more than anchors
    bool m_startsRun = true;          ///< the next text stands apart from the last
    std::size_t m_linkStart = noLink; ///< where the text of a link begins in the paragraph
    static constexpr std::size_t noLink = -1;
};

} // namespace lm
