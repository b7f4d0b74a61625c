/*
 * Builds a small ZID book in memory, byte by byte, for tests. Fonts, paragraphs, styles, nodes and
 * the like grow in tables of their own, while node, words, mark, link and cell add to one stream
 * of half bytes. A token in that stream is the index of a dictionary entry, made when a word or
 * mark is first used. At the end bytes joins the header, the tables and the packed stream, and
 * save writes them out.
 */
#include "SmallBook.h"

#include <QFile>

namespace
{

// Lowest byte first: 0x1234 in two bytes becomes 0x34, 0x12.
void append(QByteArray& bytes, quint32 number, int size)
{
    for (int i = 0; i < size; ++i)
        bytes += static_cast<char>(number >> (8 * i));
}

void put(QByteArray& bytes, int offset, quint32 number, int size)
{
    for (int i = 0; i < size; ++i)
        bytes[offset + i] = static_cast<char>(number >> (8 * i));
}

} // namespace

SmallBook::SmallBook()
{
    font("Times New Roman", 24);
    paragraph(0);
    styleOf(0, 0);
}

int SmallBook::font(const char* face, int halfPoints, int flags, int colour, int secondColour)
{
    // A record has 66 + 2 + 4 + 2 + 2 = 76 bytes. The padding doesn't cut, so a face must not be
    // longer than 66 bytes.
    m_fonts += QByteArray(face).leftJustified(66, '\0');
    append(m_fonts, halfPoints, 2);
    append(m_fonts, flags, 4);
    append(m_fonts, colour, 2);
    append(m_fonts, secondColour, 2);
    return m_fonts.size() / 76 - 1;
}

int SmallBook::paragraph(int alignment, int left, int right, int firstLine)
{
    for (const int value : {alignment, left, right, firstLine})
        append(m_paragraphs, value, 2);
    return m_paragraphs.size() / 8 - 1;
}

int SmallBook::styleOf(int paragraph, int font)
{
    append(m_styles, paragraph, 1);
    append(m_styles, font, 1);
    return m_styles.size() / 2 - 1;
}

int SmallBook::colour(int red, int green, int blue)
{
    append(m_colours, red | green << 8 | blue << 16, 4);
    // Counts from 1, unlike fonts and styles, so that 0, the default in font, points at no entry.
    // Rectangles do the same for cell.
    return m_colours.size() / 4;
}

int SmallBook::rectangle(const std::array<int, 10>& values)
{
    for (const int value : values)
        append(m_rectangles, value, 2);
    return m_rectangles.size() / 20;
}

SmallBook& SmallBook::node(int level, std::array<int, 3> sync, quint32 flags, const char* title)
{
    // Bits 0 to 24 hold the place of the node's first token, 25 to 28 the level, 29 to 31 the
    // flags. This must come before mark, which moves position on.
    append(m_nodes, position() | level << 25 | flags, 4);
    append(m_nodes, sync[0] | sync[1] << 8 | sync[2] << 16, 4);
    return mark(NodeStart).words(title).mark(TitleEnd);
}

SmallBook& SmallBook::glossary(const char* title)
{
    ++m_glossaryNodes;
    return node(1, {}, 0, title);
}

SmallBook& SmallBook::style(int index)
{
    mark(Style);
    parameters(QByteArray(1, static_cast<char>(index)));
    return *this;
}

SmallBook& SmallBook::words(const char* words, Kind kind, int language)
{
    for (const QByteArray& word : QByteArray(words).split(' ')) {
        if (!word.isEmpty())
            token(entry(word, kind, language));
    }
    return *this;
}

SmallBook& SmallBook::mark(Kind kind)
{
    token(entry({}, kind, 0));
    return *this;
}

SmallBook& SmallBook::link(int type, const QByteArray& target)
{
    mark(LinkStart);
    // The length counts itself and the type: a target of 4 bytes gets 6.
    parameters(QByteArray(1, static_cast<char>(target.size() + 2)) + static_cast<char>(type) + target);
    return *this;
}

SmallBook& SmallBook::cell(int width, int rectangle, int columns)
{
    mark(CellStart);
    // The width goes high byte first, unlike the numbers of append: 300 becomes 1, 44.
    const std::array<char, 4> bytes = {static_cast<char>(width >> 8), static_cast<char>(width),
                                       static_cast<char>(rectangle), static_cast<char>(columns)};
    parameters(QByteArray(bytes.data(), 4));
    return *this;
}

void SmallBook::skipDictionary(int entries, int textOffset)
{
    m_dictionary.resize(std::max<int>(m_dictionary.size(), 8 * entries), '\0');
    m_words.resize(std::max<int>(m_words.size(), textOffset), '\0');
}

int SmallBook::entry(const QByteArray& word, Kind kind, int language)
{
    // The index is taken before the record is added. The language isn't part of the key, so a
    // known word keeps the language it first came with.
    const auto [found, isNew] = m_entries.try_emplace({word, kind}, m_dictionary.size() / 8);
    if (isNew) {
        // 21 bits for the text's offset, 7 for its length, 4 for the kind: a word can have 127
        // bytes, its closing zero not counted.
        append(m_dictionary, m_words.size() | word.size() << 21 | static_cast<quint32>(kind) << 28, 4);
        append(m_dictionary, language | (kind == Word ? 1 << 8 : 0), 4);
        m_words += word + '\0';
    }
    return found->second;
}

void SmallBook::token(int index)
{
    struct Code {
        int end;
        int bias;
        int halfBytes;
    };
    // The low two bits choose the code, the others hold the index less its bias. Index 70 takes
    // code 2: (70 - 68) << 2 | 2 = 10, written as the half bytes 10, 0, 0. An index must be below
    // 263236, or the search runs out of codes.
    constexpr std::array<Code, 4> codes = {{{4, 0, 1}, {68, 4, 2}, {1092, 68, 3}, {263236, 1092, 5}}};
    int code = 0;
    while (index >= codes[code].end)
        ++code;
    const quint32 bits = static_cast<quint32>(index - codes[code].bias) << 2 | code;
    for (int i = 0; i < codes[code].halfBytes; ++i)
        m_text.push_back(bits >> (4 * i) & 15);
}

void SmallBook::parameters(const QByteArray& bytes)
{
    // Parameters begin on a whole byte, so an odd half byte is filled up first.
    if (m_text.size() % 2 != 0)
        m_text.push_back(0);
    for (const char byte : bytes) {
        m_text.push_back(byte & 15);
        m_text.push_back(byte >> 4 & 15);
    }
}

QByteArray SmallBook::bytes() const
{
    // The closing marks go into a copy, so the book itself can still grow and be asked again.
    SmallBook whole = *this;
    whole.mark(TitleEnd).mark(TitleEnd);
    QByteArray text;
    for (std::size_t i = 0; i < whole.m_text.size(); i += 2)
        text += static_cast<char>(whole.m_text[i] | (i + 1 < whole.m_text.size() ? whole.m_text[i + 1] << 4 : 0));

    QByteArray file(8216, '\0');
    QByteArray keyTexts;
    for (std::size_t i = 0; i < keys.size(); ++i) {
        // Number, text offset and length, then two zero bytes. 64 keys fit before byte 708, where
        // their count stands.
        const int entry = 196 + 8 * static_cast<int>(i);
        put(file, entry, keys[i].first, 2);
        put(file, entry + 2, keyTexts.size(), 2);
        put(file, entry + 4, keys[i].second.size(), 2);
        keyTexts += keys[i].second + '\0';
    }
    const std::array<QByteArray, 11> heaps = {keyTexts,           m_fonts,       m_paragraphs,  m_styles,
                                              m_rectangles,       m_colours,     whole.m_nodes, {},
                                              whole.m_dictionary, whole.m_words, text};
    std::map<int, quint32> numbers = {{0, 5016},
                                      {1, 112},
                                      {9, m_fonts.size() / 76},
                                      {10, m_paragraphs.size() / 8},
                                      {11, m_styles.size() / 2},
                                      {12, m_rectangles.size() / 20},
                                      {13, m_colours.size() / 4},
                                      {14, m_nodes.size() / 8},
                                      {15, whole.m_dictionary.size() / 8},
                                      {17, whole.m_text.size()},
                                      {177, keys.size()},
                                      {235, m_glossaryNodes}};
    // The header repeats the first 7168 bytes of the word texts. Cut or padded to just that size,
    // they leave the file at 8216 bytes, where the first heap begins.
    file.replace(1048, 7168, whole.m_words.left(7168).leftJustified(7168, '\0'));
    for (std::size_t i = 0; i < heaps.size(); ++i) {
        // The order of the heaps fixes their places: the fonts, at 1, have their size at 20 and
        // their offset at 32.
        numbers[19 + static_cast<int>(i)] = heaps[i].size();
        numbers[31 + static_cast<int>(i)] = file.size();
        file += heaps[i];
    }
    // Places that are already set keep their number; insert only adds the others.
    numbers.insert(header.begin(), header.end());
    for (const auto& [place, number] : numbers)
        put(file, 4 * place, number, 4);
    return file;
}

QString SmallBook::save(const QString& path) const
{
    QFile file(path);
    return file.open(QIODevice::WriteOnly) && file.write(bytes()) > 0 ? path : QString();
}
