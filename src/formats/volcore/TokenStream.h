#pragma once

#include "volcore/BookFile.h"

namespace lm
{

/// Walks through the text of a book, token by token, up to the two title ends in a row that close it. A text that leads
/// outside the book ends there. The text stays on the disk; each stream reads its own piece of it. Where the disk gives
/// no more of it, because the file was cut or its drive taken out, the text ends too, and so it does at words that the
/// book doesn't have; isCut() tells.
class TokenStream
{
public:
    TokenStream(const BookFile& book, TokenPosition start);

    /// False, for ever, at the end of the text.
    Token next();
    /// Goes on from another place. Cheap when that is near.
    void seek(TokenPosition position);
    bool isCut() const { return m_isDamaged || m_size < m_book.textSize(); }

    // What stands with the last token, if it was the start of a link, a style, or the start of a cell.
    RLinkInfo link() const;
    StyleIndex style() const;
    RCellInfo cell() const;

private:
    const char* HeapRead(std::uint32_t length, std::uint32_t offset);
    void fillWindow(std::uint32_t offset);

    const BookFile& m_book;
    std::uint32_t m_size;     ///< of the text, in bytes
    std::uint32_t m_next = 0; ///< in half bytes
    bool m_afterTitle = false;
    bool m_isDamaged = false;
    const char* m_parameters = nullptr;

    std::uint32_t m_windowStart = 0;
    std::uint32_t m_windowEnd = 0;
    std::array<char, 4096> m_window;
};

} // namespace lm
