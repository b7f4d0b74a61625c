/*
 * Unpacks the text of a book once into a flat list of words, so that searches can work on word
 * numbers instead of tokens. The constructor walks the token stream, recording nodes, words and
 * links, and then listPlaces builds a packed index from each dictionary word to its places.
 * Positions aren't stored per word: each holds only its distance from the one before, and
 * positions, position and before add or subtract these distances within a node. All of them
 * therefore rely on the order in which the constructor filled the lists.
 */
#include "volcore/SearchText.h"

#include "base/SafeFile.h"
#include "volcore/TokenStream.h"

#include <bit>
#include <charconv>
#include <numeric>
#include <utility>

namespace lm
{

namespace
{

/// Reads "[43,3,16]"; empty for any other text.
RSync linkTarget(std::string_view text)
{
    std::array<std::uint8_t, 3> numbers{};
    const char* at = text.data();
    const char* const end = at + text.size();
    for (std::uint8_t& number : numbers) {
        if (at == end || *at != (&number == &numbers[0] ? '[' : ','))
            return {};
        // from_chars stops at the first sign that isn't a digit, so the next round, or the test
        // after the loop, checks what separates the numbers.
        at = std::from_chars(at + 1, end, number).ptr;
    }
    return at != end && *at == ']' ? RSync{numbers[0], numbers[1], numbers[2]} : RSync();
}

} // namespace

SearchText::SearchText(const BookFile& book)
{
    // A style is a single byte, so 256 entries cover whatever tokens.style() returns.
    std::array<bool, 256> isRed{};
    for (int i = 0; i < std::min<int>(book.styleCount(), isRed.size()); ++i) {
        const RFontInfo font = book.font(book.style(StyleIndex{static_cast<std::uint8_t>(i)}).font);
        isRed[i] = book.colour(font.textColour) == RFontClut{255, 0, 0, 0};
    }

    // Glossary entries are left out: the loop ends at the first node start after the last node of
    // the tree.
    const std::size_t treeSize = book.nodeCount() - book.glossaryCount();
    m_nodes.reserve(treeSize + 1);
    m_words.reserve(book.tokenCount()); // costs nothing where it isn't used
    bool red = false;
    bool inTitle = false; // more title ends follow the last node's text
    bool isWhole = true;
    std::uint32_t last = 0;
    TokenStream tokens(book, TokenPosition{0});
    std::uint32_t left = book.tokenCount();
    for (Token token = tokens.next(); token && left > 0; token = tokens.next(), --left) {
        const auto position = static_cast<std::uint32_t>(token.position);
        const auto words = static_cast<std::uint32_t>(m_words.size());
        if (token.kind == TokenKind::NodeStart) {
            if (m_nodes.size() == treeSize)
                break;
            const int node = static_cast<int>(m_nodes.size());
            isWhole = isWhole && book.startsAt(node, token.position);
            // Title and body begin at the same word until a title end moves the body on, so a node
            // without one counts as having no title words.
            m_nodes.push_back({words, words, token.position, token.position, book.node(node).hasChildren});
            inTitle = true;
            last = position;
        } else if (m_nodes.empty()) {
            continue;
        } else if (token.isWord()) {
            append(token.word, red, position - last);
            // Distances run from word to word, or from the start of the node; other tokens in
            // between must not change `last`.
            last = position;
        } else if (token.kind == TokenKind::TitleEnd && std::exchange(inTitle, false)) {
            m_nodes.back().body = words;
            m_nodes.back().titleEnd = token.position;
        } else if (token.kind == TokenKind::Style) {
            // Holds until the next style token, even across the start of a node.
            red = isRed[static_cast<std::size_t>(tokens.style())];
        } else if (token.kind == TokenKind::LinkStart && tokens.link().type == LinkType::Sync) {
            m_links.push_back(
                {static_cast<int>(m_nodes.size()) - 1, words, token.position, linkTarget(tokens.link().text)});
        }
    }
    if (tokens.isCut() || !isWhole || m_nodes.size() < treeSize)
        throw FileError(book.path(), QStringLiteral("the file is damaged, or can no longer be read"));
    const auto words = static_cast<std::uint32_t>(m_words.size());
    // Marks the end, so that end() also works for the last real node; nodeCount() doesn't count
    // it.
    m_nodes.push_back({words, words, {}, {}, false});
    listPlaces(book.wordCount());
}

void SearchText::listPlaces(std::size_t dictionarySize)
{
    // Runs through the places of all words in order of the text. The first distance of a word is
    // its place itself, since `last` begins at 0. Gap entries are passed over, their index being
    // beyond the dictionary.
    const auto forEachDistance = [&](auto function) {
        std::vector<std::uint32_t> last(dictionarySize);
        for (std::uint32_t i = 0; i < m_words.size(); ++i) {
            const auto word = static_cast<std::size_t>(m_words[i].index());
            if (word < dictionarySize)
                function(word, i - std::exchange(last[word], i));
        }
    };
    // The first pass counts the bytes of each word, one entry further on, so that the sums below
    // become the offsets where each word begins. The second pass must see the very same distances
    // to fill exactly that space.
    m_placesStart.resize(dictionarySize + 1);
    forEachDistance([this](std::size_t word, std::uint32_t distance) {
        // One byte for every seven bits begun; `| 1` gives distance 0 a byte too. 300 has 9 bits
        // and takes two: 0xAC, 0x02.
        m_placesStart[word + 1] += (std::bit_width(distance | 1) + 6) / 7;
    });
    std::partial_sum(m_placesStart.begin(), m_placesStart.end(), m_placesStart.begin());
    m_places.resize(m_placesStart.back());
    std::vector<std::uint32_t> next = m_placesStart;
    forEachDistance([&](std::size_t word, std::uint32_t distance) {
        for (; distance > 0x7F; distance >>= 7)
            m_places[next[word]++] = static_cast<std::uint8_t>(distance | 0x80);
        m_places[next[word]++] = static_cast<std::uint8_t>(distance);
    });
}

void SearchText::appendPlaces(WordIndex word, std::vector<std::uint32_t>& places) const
{
    const auto index = static_cast<std::size_t>(word);
    std::uint32_t place = 0;
    std::uint32_t distance = 0;
    int shift = 0;
    for (std::uint32_t i = m_placesStart[index]; i < m_placesStart[index + 1]; ++i) {
        // Undoes the packing: 0xAC, 0x02 gives 0x2C + (2 << 7) = 300, which is added to the place
        // before.
        distance |= (m_places[i] & 0x7Fu) << shift;
        shift += 7;
        if (m_places[i] > 0x7F)
            continue;
        places.push_back(place += distance);
        distance = 0;
        shift = 0;
    }
}

int SearchText::nodeOf(std::uint32_t word, int from) const
{
    // Those of a common word lie close together.
    int step = 1;
    // Doubles its steps: from node 10 to 17 it tests 11, 13, 17 and 25, then searches only 17 to
    // 24.
    for (; from + step < nodeCount() && m_nodes[from + step].title <= word; step *= 2)
        from += step;
    const auto begin = m_nodes.begin() + from;
    const auto end = m_nodes.begin() + std::min(from + step, nodeCount());
    // Nodes without words share their `title` with the node after them. Taking the one before the
    // first greater title picks the last of these, which holds the word.
    const auto behind =
        std::upper_bound(begin, end, word, [](std::uint32_t w, const Node& node) { return w < node.title; });
    return static_cast<int>(behind - m_nodes.begin()) - 1;
}

std::size_t SearchText::bytes() const
{
    return m_words.size() * sizeof(Word) + m_places.size() + m_nodes.size() * sizeof(Node) +
           m_links.size() * sizeof(SyncLink) + m_placesStart.size() * sizeof(std::uint32_t);
}

void SearchText::append(WordIndex word, bool isRed, std::uint32_t distance)
{
    // A distance has 12 bits. 10000 becomes two gaps of 4095 and a word with 1810, so the sum
    // stays right.
    for (; distance > Word::longestDistance; distance -= Word::longestDistance)
        m_words.emplace_back(Word::gap, isRed, Word::longestDistance);
    m_words.emplace_back(word, isRed, distance);
}

void SearchText::positions(int node, const std::vector<std::uint32_t>& words,
                           std::vector<TokenPosition>& positions) const
{
    std::uint32_t next = m_nodes[node].title;
    auto position = static_cast<std::uint32_t>(m_nodes[node].position);
    // `words` must be ascending: the sum only moves forward, which spares adding from the start of
    // the node for each word.
    for (const std::uint32_t word : words) {
        while (next <= word)
            position += m_words[next++].distance();
        positions.push_back(TokenPosition{position});
    }
}

TokenPosition SearchText::before(int node, std::uint32_t word, TokenPosition position, int count) const
{
    auto place = static_cast<std::uint32_t>(position);
    for (; count > 0 && word > m_nodes[node].body; --word) {
        place -= m_words[word].distance();
        // Gaps are crossed for their distance but don't count as words.
        count -= m_words[word - 1].index() != Word::gap;
    }
    return count > 0 ? m_nodes[node].titleEnd : TokenPosition{place};
}

TokenPosition SearchText::position(int node, std::uint32_t word) const
{
    auto position = static_cast<std::uint32_t>(m_nodes[node].position);
    for (std::uint32_t i = m_nodes[node].title; i <= word; ++i)
        position += m_words[i].distance();
    return TokenPosition{position};
}

} // namespace lm
