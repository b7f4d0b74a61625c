#pragma once

#include "richtext/RtfWords.h"

namespace lm::rich
{

/// Writes a part of a document so that reading gives the same again. Other programs leave out what only DODI books
/// have.
class RtfWriter
{
public:
    enum class Letters { Ascii, Utf8 };
    RtfWriter(const Document& document, Letters letters);
    /// The banner is rich text that comes first.
    QByteArray write(Part part, const QByteArray& banner);

private:
    template <class Format>
    static inline const Format unset{};

    /// What a reader knows at this point.
    struct State {
        CharFormat character;
        ParaFormat paragraph;
        SectionFormat section;
    };

    /// How far nothing changes but the letters.
    qsizetype endOfPiece(qsizetype at) const;
    void writePiece(Part piece);
    void writeSection(const SectionFormat& section);
    void writeParagraph(const ParaFormat& paragraph);
    void writeRow(const TableRow& row);
    void writeCharacter(const CharFormat& format);
    void writePicture(const Picture& picture);
    void writeText(QStringView text);
    void startGroup(const char* start);
    void endGroup();
    QByteArray header();

    void word(std::string_view name);
    void word(std::string_view name, int number);
    /// Those that differ.
    template <class Format>
    void words(const Format& format, const Format& former = unset<Format>, std::string_view prefix = {});
    template <std::size_t count>
    void borders(const std::array<const char*, count>& sides, const std::array<Border, count>& borders);

    const Document& m_document;
    const Letters m_letters;
    QByteArray m_text;
    State m_state;
    std::vector<State> m_outer;
    TableRow m_row;
    std::vector<Font> m_fonts{Font()};
    std::vector<quint32> m_colours; ///< from 1
};

} // namespace lm::rich
