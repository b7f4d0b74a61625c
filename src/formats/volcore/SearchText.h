#pragma once

#include "volcore/BookFile.h"

#include <vector>

namespace lm
{

/// The words of a book's tree one after the other, so that a search need not unpack the text each time.
class SearchText
{
public:
    explicit SearchText(const BookFile& book);

    class Word
    {
    public:
        Word(WordIndex index, bool isNumber, bool isRed)
            : m_bits(static_cast<std::uint32_t>(index) | (isNumber ? number : 0) | (isRed ? red : 0))
        {
        }
        std::size_t index() const { return m_bits & ~(number | red); }
        bool isNumber() const { return (m_bits & number) != 0; }
        bool isRed() const { return (m_bits & red) != 0; }

    private:
        static constexpr std::uint32_t number = 1u << 30;
        static constexpr std::uint32_t red = 1u << 31;
        std::uint32_t m_bits;
    };

    /// A node's title runs from `title` to `body`, its text from `body` to `end`.
    struct Node {
        std::size_t title;
        std::size_t body;
        std::size_t end;
        TokenPosition titleEnd;
    };
    struct SyncLink {
        std::size_t node;
        std::size_t word; ///< the one after the start of the link
        TokenPosition position;
    };

    std::vector<Word> words;
    std::vector<TokenPosition> positions; ///< of the words
    std::vector<Node> nodes;
    std::vector<SyncLink> links;

    /// Where the `count`-th last word before `word` stands, or the end of the title.
    TokenPosition before(const Node& node, std::size_t word, std::size_t count) const
    {
        return word >= node.body + count ? positions[word - count] : node.titleEnd;
    }
};

} // namespace lm
