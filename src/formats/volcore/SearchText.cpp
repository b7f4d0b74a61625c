#include "volcore/SearchText.h"

namespace lm
{

SearchText::SearchText(const BookFile& book)
{
    std::array<bool, 256> isRed{};
    for (int i = 0; i < std::min<int>(book.styleCount(), isRed.size()); ++i) {
        const RFontInfo font = book.font(book.style(StyleIndex{static_cast<std::uint8_t>(i)}).font);
        isRed[i] = book.colour(font.textColour) == RFontClut{255, 0, 0, 0};
    }

    const std::size_t treeSize = book.nodeCount() - book.glossaryCount();
    nodes.reserve(treeSize);
    bool red = false;
    TokenStream tokens(book, TokenPosition{0});
    std::uint32_t count = book.field(BookFile::TokenCount);
    for (Token token = tokens.next(); token && count > 0; token = tokens.next(), --count) {
        if (token.isWord()) {
            words.emplace_back(token.word, token.kind == TokenKind::StrongsNumber, red);
            positions.push_back(token.position);
        } else if (token.kind == TokenKind::NodeStart) {
            if (nodes.size() == treeSize)
                break;
            nodes.push_back({words.size(), words.size(), words.size(), token.position});
        } else if (token.kind == TokenKind::TitleEnd && !nodes.empty()) {
            nodes.back().body = words.size();
            nodes.back().titleEnd = token.position;
        } else if (token.kind == TokenKind::Style) {
            red = isRed[static_cast<std::size_t>(book.styleIndex(token))];
        } else if (token.kind == TokenKind::LinkStart && !nodes.empty() && book.link(token).type == LinkType::Sync) {
            links.push_back({nodes.size() - 1, words.size(), token.position});
        }
    }
    for (std::size_t i = 0; i < nodes.size(); ++i)
        nodes[i].end = i + 1 < nodes.size() ? nodes[i + 1].title : words.size();
}

} // namespace lm
