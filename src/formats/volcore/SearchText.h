#pragma once

#include "volcore/BookFile.h"
#include "volcore/LargePages.h"

#include <vector>

namespace lm
{

/// The words of a book's tree one after the other, and for each word of its dictionary where it stands, so that a
/// search need not unpack the text each time. Some six bytes a word: a Bible has more than a million.
class SearchText
{
public:
    /// Throws FileError when a part of the text can't be read: what stands there would count as not found.
    explicit SearchText(const BookFile& book);

    class Word
    {
    public:
        /// `distance` is that from the word before, or from the start of the node.
        Word(WordIndex index, bool isRed, std::uint32_t distance)
            : m_bits(distance << 20 | static_cast<std::uint32_t>(isRed) << 19 | static_cast<std::uint32_t>(index))
        {
        }
        WordIndex index() const { return WordIndex{m_bits & 0x7FFFF}; }
        bool isRed() const { return (m_bits >> 19 & 1) != 0; }
        std::uint32_t distance() const { return m_bits >> 20; }

        static constexpr std::uint32_t longestDistance = 0xFFF;
        /// Stands for no word, where the next one is too far away.
        static constexpr WordIndex gap{0x7FFFF};

    private:
        std::uint32_t m_bits;
    };

    /// The words of a node's title begin at `title`, those of its text at `body`.
    struct Node {
        std::uint32_t title;
        std::uint32_t body;
        TokenPosition position;
        TokenPosition titleEnd;
        bool hasChildren;
    };
    struct SyncLink {
        int node;
        std::uint32_t word; ///< the one after the start of the link
        TokenPosition position;
        RSync target;
    };

    int nodeCount() const { return static_cast<int>(m_nodes.size()) - 1; }
    const Node& node(int index) const { return m_nodes[index]; }
    /// Where the words of the next node begin.
    std::uint32_t end(int node) const { return m_nodes[node + 1].title; }
    const Word& word(std::uint32_t index) const { return m_words[index]; }
    std::uint32_t wordCount() const { return static_cast<std::uint32_t>(m_words.size()); }
    const std::vector<SyncLink>& links() const { return m_links; }
    /// Appends where the book has the word, in its order.
    void appendPlaces(WordIndex word, std::vector<std::uint32_t>& places) const;
    /// Grows with the number of its places.
    std::size_t frequency(WordIndex word) const
    {
        const auto index = static_cast<std::size_t>(word);
        return m_placesStart[index + 1] - m_placesStart[index];
    }
    /// The node that the word belongs to, which is `from` or a later one.
    int nodeOf(std::uint32_t word, int from) const;
    /// Of the memory that all this takes.
    std::size_t bytes() const;

    /// Appends where some words of a node stand.
    void positions(int node, const std::vector<std::uint32_t>& words, std::vector<TokenPosition>& positions) const;
    TokenPosition position(int node, std::uint32_t word) const;
    /// The place some words before a word of a node's text that stands at `position`, or the end of the title where
    /// there are fewer.
    TokenPosition before(int node, std::uint32_t word, TokenPosition position, int count) const;

private:
    void append(WordIndex word, bool isRed, std::uint32_t distance);
    void listPlaces(std::size_t dictionarySize);

    std::vector<Word, LargePages<Word>> m_words;
    std::vector<Node> m_nodes; ///< and one more, which marks the end
    std::vector<SyncLink> m_links;
    /// Of all words of the dictionary: the distance from place to place, seven bits a byte, the lowest first. All but
    /// the last byte of a distance have the highest bit set.
    std::vector<std::uint8_t> m_places;
    std::vector<std::uint32_t> m_placesStart; ///< where those of a word begin
};

} // namespace lm
