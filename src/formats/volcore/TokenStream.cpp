/*
 * Decodes the packed text of a book into tokens, one for each call of next(). A code of one to
 * five half bytes gives a dictionary entry, whose kind decides whether parameter bytes follow. The
 * text is read through a window that fillWindow moves as needed. link(), style() and cell() read
 * the parameters of the latest token from that window, so they must be called before the next call
 * of next(), and only for a token of their kind.
 */
#include "volcore/TokenStream.h"

#include <QtEndian>

namespace lm
{

namespace
{

std::uint8_t byte(const char* bytes)
{
    return static_cast<std::uint8_t>(*bytes);
}

} // namespace

TokenStream::TokenStream(const BookFile& book, TokenPosition start)
    : m_book(book)
    , m_size(book.textSize())
    , m_next(static_cast<std::uint32_t>(start))
{
}

void TokenStream::seek(TokenPosition position)
{
    m_next = static_cast<std::uint32_t>(position);
    // Otherwise a title end at the new position could be taken for the second in a row, which ends
    // the text.
    m_afterTitle = false;
}

void TokenStream::fillWindow(std::uint32_t offset)
{
    const std::size_t size = m_book.readText(m_window, offset);
    std::fill(m_window.begin() + size, m_window.end(), '\0');
    // Less came than was asked for, so the text is taken to end there and next() won't decode the
    // zeros as tokens.
    if (size < m_window.size())
        m_size = std::min<std::uint32_t>(m_size, offset + size);
    m_windowStart = offset;
    m_windowEnd = offset + m_window.size();
}

/// The bytes at an offset of the text; zeros behind its end.
inline const char* TokenStream::HeapRead(std::uint32_t length, std::uint32_t offset)
{
    if (offset < m_windowStart || offset + length > m_windowEnd) [[unlikely]]
        fillWindow(offset);
    return m_window.data() + (offset - m_windowStart);
}

Token TokenStream::next()
{
    struct Code {
        std::uint32_t halfBytes;
        std::uint32_t mask;
        std::uint32_t bias;
    };
    // The lowest two bits choose the row. Each bias goes on where the row before ends: 0-3, 4-67,
    // 68-1091, and from 1092. Byte 0x15 at an even position means row 1, and 5 + 4 = entry 9.
    static constexpr std::array<Code, 4> codes = {{{1, 0x3, 0}, {2, 0x3F, 4}, {3, 0x3FF, 68}, {5, 0x3FFFF, 1092}}};

    const std::uint32_t start = m_next;
    const Token end{.position = TokenPosition{start}, .next = TokenPosition{start}};
    if (start / 2 >= m_size)
        return end;
    // An odd start loses four bits to the shift; the 28 left still hold the longest code of 20.
    const std::uint32_t bits = qFromLittleEndian<std::uint32_t>(HeapRead(4, start / 2)) >> (start % 2 * 4);
    const Code& code = codes[bits & 3];
    const WordIndex word{(bits >> 2 & code.mask) + code.bias};
    const TokenKind kind = m_book.wordKind(word);
    std::uint32_t next = start + code.halfBytes;

    // Parameters begin and end between two bytes.
    const std::uint32_t parameters = (next + 1) / 2;
    std::uint32_t length = 0;
    if (kind == TokenKind::LinkStart)
        length = std::max<std::uint32_t>(byte(HeapRead(1, parameters)), 2);
    else if (kind == TokenKind::CellStart)
        length = 4;
    else if (kind == TokenKind::Style || kind == TokenKind::Ignored)
        length = 1;
    if (length > 0) {
        // Fetched again in full, as the window may have to move to hold all of them.
        m_parameters = HeapRead(length, parameters);
        next = 2 * (parameters + length);
    }

    m_isDamaged = m_isDamaged || kind == TokenKind::End;
    // m_next stays put here, so further calls return the end again until seek() is called.
    if (next > 2 * m_size || kind == TokenKind::End || (m_afterTitle && kind == TokenKind::TitleEnd))
        return end;
    m_afterTitle = kind == TokenKind::TitleEnd;
    m_next = next;
    return {end.position, TokenPosition{next}, word, kind};
}

RLinkInfo TokenStream::link() const
{
    // The length byte counts itself and the type: 11 stands for nine letters of text. Less than 2
    // is read as 2, which keeps the subtraction from wrapping.
    const std::size_t size = std::max<std::size_t>(byte(m_parameters), 2) - 2;
    return {LinkType{byte(m_parameters + 1)}, std::string(m_parameters + 2, size)};
}

StyleIndex TokenStream::style() const
{
    return StyleIndex{byte(m_parameters)};
}

RCellInfo TokenStream::cell() const
{
    // The width has its high byte first: 0x05, 0xA0 is 1440 twips. Rectangles count from 1 in the
    // text, so 0 becomes -1.
    return {.width = byte(m_parameters) * 256 + byte(m_parameters + 1),
            .rectangle = RectangleIndex{byte(m_parameters + 2) - 1},
            .columns = byte(m_parameters + 3)};
}

} // namespace lm
