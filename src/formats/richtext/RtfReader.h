#pragma once

#include "richtext/RtfWords.h"

namespace lm::rich
{

/// Reads rich text. What it doesn't know, it passes over.
class RtfReader
{
public:
    explicit RtfReader(QByteArrayView rtf);
    Document read();

private:
    friend struct RtfActions;

    /// What holds in a group, and ends with it.
    struct State {
        CharFormat character;
        ParaFormat paragraph;
        SectionFormat section;
        bool isLegacy = false; ///< the font's bytes are letters of another language
    };
    struct FontEntry {
        Font font;
        bool isLegacy = false;
    };

    void startGroup();
    void endGroup();
    void skipGroup();
    void readWord();
    int number(int absent = 0) const; ///< behind the word
    template <class Format>
    bool apply(std::string_view word, Format& format);
    bool applyShading(std::string_view word);
    bool selectBorder(std::string_view word);

    void readFonts();
    void readColours();
    void readPicture();
    void readLinkTarget();
    /// The rest of the group and all in it; without a word it's text.
    template <class Read>
    void readGroup(Read read);

    void addText(const QString& text);
    QString fromLegacy(const QString& text) const;
    void selectFont(int number);
    void addTab(int kind);

    RtfTokens m_tokens;
    bool m_isUtf8 = false;

    std::map<int, FontEntry> m_fonts;
    int m_defaultFont = 0;
    std::vector<Colour> m_colours;

    State m_state;
    std::vector<State> m_outer;
    TableRow m_row;
    TableCell m_cell;
    TabStop m_tab;
    std::span<Border> m_borders; ///< that the next words are about
    std::optional<qsizetype> m_linkStart;

    Document m_document;
};

} // namespace lm::rich
