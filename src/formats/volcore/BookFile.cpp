#include "volcore/BookFile.h"

#include "base/SafeFile.h"
#include "volcore/CorePort.h"

#include <QtEndian>

namespace lm
{

namespace
{

constexpr std::uint32_t magic = 5016;
constexpr qint64 headerSize = 8216;
constexpr qint64 padding = 8;

// Places in the header, in bytes.
constexpr int heapSizes = 76;
constexpr int heapOffsets = 124;
constexpr int keyDirectory = 196;
constexpr int keyDirectoryEntries = 64;
constexpr int nameField = 760;
constexpr int nameLength = 96;
constexpr int abbreviationField = 856;
constexpr int abbreviationLength = 16;
constexpr int firstWordTexts = 1048;
/// Words that start before this offset are read from the copy in the header.
constexpr std::uint32_t firstWordTextsEnd = 6912;

/// Bytes of a record of each heap.
constexpr std::array recordSizes = {1, 76, 8, 2, 20, 4, 8, 72, 8, 1, 1};

template <class Number>
Number number(const char* bytes)
{
    return qFromLittleEndian<Number>(bytes);
}

std::uint8_t byte(const char* bytes)
{
    return static_cast<std::uint8_t>(*bytes);
}

/// The text up to its zero byte, or all of it.
std::string text(const char* bytes, std::size_t length)
{
    return std::string(bytes, qstrnlen(bytes, length));
}

} // namespace

BookFile::BookFile()
    : m_bytes(headerSize + padding, '\0')
{
}

BookFile::BookFile(const QString& path)
    : m_path(path)
{
    read(headerSize);
}

void BookFile::read(qint64 size)
{
    CCorePort file;
    file.fileopen(m_path);
    if (size == 0)
        size = std::max(headerSize, file.filesize());
    QByteArray bytes(size + padding, Qt::Uninitialized);
    file.fileread({bytes.data(), static_cast<std::size_t>(size)}, 0);
    std::fill(bytes.end() - padding, bytes.end(), '\0');
    if (number<std::uint32_t>(bytes.constData()) != magic)
        throw NotAZidBook(m_path.toStdString() + " is not a ZID book.");
    m_bytes = std::move(bytes);
}

void BookFile::load()
{
    if (m_loaded)
        return;
    read(0);
    const qint64 size = m_bytes.size() - padding;
    for (int heap = 0; heap < HeapCount; ++heap) {
        const qint64 length = number<std::uint32_t>(m_bytes.constData() + heapSizes + 4 * heap);
        const qint64 offset = number<std::uint32_t>(m_bytes.constData() + heapOffsets + 4 * heap);
        if (length != 0 && offset + length > size)
            throw FileError(m_path, QStringLiteral("the file is damaged"));
        m_heaps[heap] = length == 0 ? QByteArrayView() : QByteArrayView(m_bytes.constData() + offset, length);
    }
    m_nodes = recordCount(Nodes, NodeCount);
    m_glossary = static_cast<int>(std::min<std::uint32_t>(field(GlossaryCount), m_nodes));
    m_words = recordCount(Words, WordCount);
    m_loaded = true;
}

std::uint32_t BookFile::field(int index) const
{
    return index < 0 || index >= headerSize / 4 ? 0 : number<std::uint32_t>(m_bytes.constData() + 4 * index);
}

std::string BookFile::name() const
{
    return text(m_bytes.constData() + nameField, nameLength);
}

std::string BookFile::abbreviation() const
{
    return text(m_bytes.constData() + abbreviationField, abbreviationLength);
}

std::string BookFile::keyedText(int key) const
{
    const int entries = std::min<std::uint32_t>(field(KeyCount), keyDirectoryEntries);
    for (int i = 0; i < entries; ++i) {
        const char* entry = m_bytes.constData() + keyDirectory + 8 * i;
        if (number<std::uint16_t>(entry) != key)
            continue;
        const int offset = number<std::uint16_t>(entry + 2);
        const int length = number<std::uint16_t>(entry + 4);
        return offset + length <= m_heaps[Keys].size() ? text(m_heaps[Keys].data() + offset, length) : std::string();
    }
    return {};
}

int BookFile::recordCount(Heap heap, Field count) const
{
    return static_cast<int>(std::min<qint64>(field(count), m_heaps[heap].size() / recordSizes[heap]));
}

const char* BookFile::record(Heap heap, std::int64_t index) const
{
    const int size = recordSizes[heap];
    return index >= 0 && index < m_heaps[heap].size() / size ? m_heaps[heap].data() + index * size : nullptr;
}

RTreeInfo BookFile::node(int index) const
{
    const char* bytes = index < m_nodes ? record(Nodes, index) : nullptr;
    if (!bytes)
        return {};
    const auto word = number<std::uint32_t>(bytes);
    return {.position = TokenPosition{word & 0x1FFFFFF},
            .level = static_cast<int>(word >> 25 & 15),
            .hasChildren = (word >> 29 & 1) != 0,
            .startsPage = (word >> 30 & 1) != 0 || index >= m_nodes - m_glossary,
            .startsParagraph = (word >> 31 & 1) != 0,
            .sync = {byte(bytes + 4), byte(bytes + 5), byte(bytes + 6)}};
}

RFontInfo BookFile::font(FontIndex index) const
{
    const char* bytes = record(Fonts, static_cast<int>(index));
    if (!bytes)
        return {};
    const int flags = byte(bytes + 68);
    return {.face = text(bytes, 66),
            .halfPoints = number<std::uint16_t>(bytes + 66),
            .bold = (flags & 1) != 0,
            .italic = (flags & 2) != 0,
            .underline = (flags & 4) != 0,
            .upperCase = (flags & 8) != 0,
            .smallCapitals = (flags & 16) != 0,
            .superscript = (flags & 32) != 0,
            .textColour = ColourIndex{number<std::uint16_t>(bytes + 72)},
            .secondColour = ColourIndex{number<std::uint16_t>(bytes + 74)}};
}

RParaInfo BookFile::paragraph(ParagraphIndex index) const
{
    const char* bytes = record(Paragraphs, static_cast<int>(index));
    if (!bytes)
        return {};
    return {.alignment = number<std::uint16_t>(bytes),
            .leftIndent = number<std::int16_t>(bytes + 2),
            .rightIndent = number<std::int16_t>(bytes + 4),
            .firstLineIndent = number<std::int16_t>(bytes + 6)};
}

RStylInfo BookFile::style(StyleIndex index) const
{
    const char* bytes = record(Styles, static_cast<int>(index));
    return bytes ? RStylInfo{ParagraphIndex{byte(bytes)}, FontIndex{byte(bytes + 1)}} : RStylInfo{};
}

RRectInfo BookFile::rectangle(RectangleIndex index) const
{
    const char* bytes = record(Rectangles, static_cast<int>(index));
    if (!bytes)
        return {};
    const auto value = [bytes](int i) { return number<std::uint16_t>(bytes + 2 * i); };
    RRectInfo rectangle{.background = ColourIndex{value(0)}, .otherBackground = ColourIndex{value(1)}};
    for (int side = 0; side < 4; ++side) {
        rectangle.borderColours[side] = ColourIndex{value(2 + side)};
        rectangle.borderWidths[side] = value(6 + side);
    }
    return rectangle;
}

RFontClut BookFile::colour(ColourIndex index) const
{
    const char* bytes = record(Colours, static_cast<int>(index) - 1);
    return bytes ? RFontClut{byte(bytes), byte(bytes + 1), byte(bytes + 2), byte(bytes + 3)} : RFontClut{255, 255, 255};
}

RWorkInfo BookFile::work(int index) const
{
    const char* bytes = record(Works, index);
    if (!bytes)
        return {};
    return {.name = text(bytes, 64),
            .rank = byte(bytes + 64),
            .section = byte(bytes + 65),
            .task = byte(bytes + 66),
            .item = number<std::uint32_t>(bytes + 68)};
}

RListInfo BookFile::wordInfo(WordIndex index) const
{
    const char* bytes = static_cast<int>(index) < m_words ? record(Words, static_cast<int>(index)) : nullptr;
    if (!bytes)
        return {};
    const auto word = number<std::uint32_t>(bytes);
    return {.offset = word & 0x1FFFFF,
            .size = static_cast<int>(word >> 21 & 127),
            .kind = static_cast<TokenKind>(word >> 28),
            .language = byte(bytes + 4),
            .listed = byte(bytes + 5) != 0};
}

std::string_view BookFile::word(WordIndex index) const
{
    const RListInfo info = wordInfo(index);
    if (info.offset < firstWordTextsEnd)
        return {m_bytes.constData() + firstWordTexts + info.offset, static_cast<std::size_t>(info.size)};
    if (info.offset + info.size > m_heaps[WordTexts].size())
        return {};
    return {m_heaps[WordTexts].data() + info.offset, static_cast<std::size_t>(info.size)};
}

Token BookFile::token(TokenPosition position) const
{
    struct Code {
        int halfBytes;
        std::uint32_t mask;
        std::uint32_t bias;
    };
    static constexpr std::array<Code, 4> codes = {{{1, 0x3, 0}, {2, 0x3F, 4}, {3, 0x3FF, 68}, {5, 0x3FFFF, 1092}}};

    const auto start = static_cast<std::uint32_t>(position);
    const Token end{.position = position, .next = position};
    const auto size = static_cast<std::uint32_t>(m_heaps[Text].size());
    if (start / 2 >= size)
        return end;

    const std::uint32_t bits = number<std::uint32_t>(m_heaps[Text].data() + start / 2) >> (start % 2 * 4);
    const Code& code = codes[bits & 3];
    const std::uint32_t index = (bits >> 2 & code.mask) + code.bias;
    std::uint32_t next = start + code.halfBytes;
    if (next > 2 * size || index >= static_cast<std::uint32_t>(m_words))
        return end;

    const auto kind = static_cast<TokenKind>(number<std::uint32_t>(m_heaps[Words].data() + 8 * index) >> 28);
    std::uint32_t parameters = 0;
    int length = 0;
    switch (kind) {
    case TokenKind::LinkStart:
    case TokenKind::Style:
    case TokenKind::CellStart:
    case TokenKind::Ignored:
        parameters = (next + 1) / 2;
        if (parameters >= size)
            return end;
        length = kind == TokenKind::LinkStart   ? std::max<int>(byte(m_heaps[Text].data() + parameters), 2)
                 : kind == TokenKind::CellStart ? 4
                                                : 1;
        if (parameters + length > size)
            return end;
        next = 2 * (parameters + length);
        break;
    default:
        break;
    }
    return {position, TokenPosition{next}, WordIndex{index}, kind, parameters};
}

RLinkInfo BookFile::link(const Token& start) const
{
    const char* bytes = m_heaps[Text].data() + start.parameters;
    return {LinkType{byte(bytes + 1)}, {bytes + 2, static_cast<std::size_t>(std::max<int>(byte(bytes), 2) - 2)}};
}

StyleIndex BookFile::styleIndex(const Token& change) const
{
    return StyleIndex{byte(m_heaps[Text].data() + change.parameters)};
}

RCellInfo BookFile::cell(const Token& start) const
{
    const char* bytes = m_heaps[Text].data() + start.parameters;
    return {.width = byte(bytes) * 256 + byte(bytes + 1),
            .rectangle = RectangleIndex{byte(bytes + 2) - 1},
            .columns = byte(bytes + 3)};
}

} // namespace lm
