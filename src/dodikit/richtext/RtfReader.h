#pragma once

#include "richtext/RtfWords.h"

#include "base/RtfGroups.h"

namespace lm::rich
{

struct RtfState {
    CharFormat character;
    ParaFormat paragraph;
    SectionFormat section;
    bool isLegacy = false; ///< the font's bytes are letters of another language
};

/// Reads rich text. What it doesn't know, it passes over.
class RtfReader : private RtfGroups<RtfState>
{
public:
    explicit RtfReader(QByteArrayView rtf);
    Document read();

private:
    friend struct RtfActions;

    struct FontEntry {
        Font font;
        bool isLegacy = false;
    };

    bool readWord(std::string_view word) override;
    void readText() override { addText(withoutMarks(m_tokens.text())); }
    void leaveGroup(RtfState& outer) override;

    int number(int absent = 0) const; ///< behind the word
    template <class Format>
    bool apply(std::string_view word, Format& format);
    bool applyShading(std::string_view word);
    bool selectBorder(std::string_view word);

    void readFonts();
    void readPicture();
    void readLinkTarget();

    void addText(const QString& text);
    void selectFont(int number);
    void addTab(int kind);

    std::map<int, FontEntry> m_fonts;
    int m_defaultFont = 0;
    std::vector<Colour> m_colours;

    TableRow m_row;
    TableCell m_cell;
    TabStop m_tab;
    std::span<Border> m_borders; ///< that the next words are about
    std::optional<qsizetype> m_linkStart;

    Document m_document;
};

} // namespace lm::rich
