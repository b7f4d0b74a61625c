#pragma once

#include <QFlags>

#include <array>
#include <compare>
#include <cstdint>
#include <string>
#include <string_view>

/// What a ZID book is made of. Indexes count from 0; each kind of index is a type of its own.

/// A place in the text, counted in half bytes.
enum class TokenPosition : std::uint32_t {};
/// An entry of the dictionary, which holds the book's words and its markers.
enum class WordIndex : std::uint32_t {};
enum class StyleIndex : std::uint8_t {};
enum class FontIndex : std::uint8_t {};
enum class ParagraphIndex : std::uint8_t {};
enum class RectangleIndex : std::int32_t {};
/// Colours count from 1; 0 means "no colour".
enum class ColourIndex : std::uint16_t { None = 0 };

/// The passage or date a node belongs to. Books 58-84 are the New Testament, 85-96 the months.
struct RSync {
    std::uint8_t book = 0;
    std::uint8_t chapter = 0;
    std::uint8_t verse = 0;

    auto operator<=>(const RSync&) const = default;
};

/// From one passage to another, both included.
struct RSyncRange {
    RSync first;
    RSync last;

    bool has(const RSync& sync) const { return sync.book && first <= sync && sync <= last; }
};

/// A node of the book's tree: a book, chapter, verse, article or glossary entry.
struct RTreeInfo {
    TokenPosition position{};
    int level = 0;
    bool hasChildren = false;
    bool startsPage = false;
    bool startsParagraph = false;
    RSync sync;

    /// Stands among the verses of a chapter and is none, such as the title of a psalm.
    bool isHeading() const { return level > 3 && !hasChildren && sync.chapter != 0 && sync.verse == 0; }
};

enum class TokenKind : std::uint8_t {
    Word,
    Text,
    StrongsNumber,
    NodeStart,
    TitleEnd,
    LinkStart,
    LinkEnd,
    Style,
    Join,
    TableStart,
    TableEnd,
    RowStart,
    RowEnd,
    CellStart,
    CellEnd,
    Ignored,
    /// Not in the file: the text ends here, or what follows makes no sense.
    End
};

struct RListInfo {
    std::uint32_t offset = 0;
    int size = 0;
    TokenKind kind = TokenKind::End;
    std::uint8_t language = 0;
    bool listed = false;
};

struct Token {
    TokenPosition position{};
    /// Where the token after this one stands.
    TokenPosition next{};
    WordIndex word{};
    TokenKind kind = TokenKind::End;

    bool isWord() const { return kind == TokenKind::Word || kind == TokenKind::StrongsNumber; }
    /// Words and the pieces between them.
    bool isText() const { return kind <= TokenKind::StrongsNumber; }
    explicit operator bool() const { return kind != TokenKind::End; }
};

enum class LinkType : std::uint8_t { Sync = 1, Book, Glossary, Level, Media, Strongs };

struct RLinkInfo {
    LinkType type{};
    std::string text;
};

struct RCellInfo {
    int width = 0; ///< twips
    RectangleIndex rectangle{};
    int columns = 1;
};

struct RFontClut {
    std::uint8_t red = 0;
    std::uint8_t green = 0;
    std::uint8_t blue = 0;
    std::uint8_t unused = 0;

    bool operator==(const RFontClut&) const = default;
};

struct RFontInfo {
    std::string face;
    int halfPoints = 0;
    bool bold = false;
    bool italic = false;
    bool underline = false;
    bool upperCase = false;
    bool smallCapitals = false;
    bool superscript = false;
    ColourIndex textColour{};
    ColourIndex secondColour{};
};

struct RParaInfo {
    int alignment = 0;
    int leftIndent = 0; ///< this and the next two in twips
    int rightIndent = 0;
    int firstLineIndent = 0;
};

struct RStylInfo {
    ParagraphIndex paragraph{};
    FontIndex font{};
};

/// The frame of a table cell. Sides stand in the order top, bottom, left, right.
struct RRectInfo {
    ColourIndex background{};
    ColourIndex otherBackground{};
    std::array<ColourIndex, 4> borderColours{};
    std::array<int, 4> borderWidths{}; ///< tenths of a pixel
};

struct RWorkInfo {
    std::string name;
    int rank = 0;
    int section = 0;
    int task = 0;
    std::uint32_t item = 0;
};
