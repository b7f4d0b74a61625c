/*
 * Reads a book of tables ("heaps") and text, all little-endian, from one file. The constructor
 * reads and checks the header, which is enough for the name and abbreviation; load() has to follow
 * before nodes, words, styles or text are asked for. It keeps the heaps in memory, except the
 * text, which readText() fetches from the file piece by piece. Lookups go through record(), which
 * checks the index against the heap, so a bad index gives an empty or default value and not an
 * error.
 */
#include "volcore/BookFile.h"

#include "base/SafeFile.h"

#include <QtEndian>

namespace lm
{

namespace
{

constexpr std::uint32_t magic = 5016;
constexpr qint64 headerSize = 8216;

// Places in the header, the first two in fours of bytes.
constexpr int firstHeapSize = 19;
// Sizes and offsets are two parallel lists with one number for each heap, in the order of the
// enumeration, as are the record sizes below.
constexpr int firstHeapOffset = 31;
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

// The bytes may lie at any address, so they aren't read through a cast pointer.
template <class Number>
Number number(const char* bytes)
{
    return qFromLittleEndian<Number>(bytes);
}

// Goes through an unsigned type, or bytes above 127 would come out negative where char is signed.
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
    : m_header(headerSize, '\0')
{
}

BookFile::BookFile(const QString& path)
    : BookFile()
{
    m_file.fileopen(path);
    // Checked before the magic number, so that a short file is reported as such.
    if (m_file.fileread({m_header.data(), headerSize}, 0) != headerSize)
        throw FileError(path, QStringLiteral("the file is too short"));
    if (field(Magic) != magic)
        throw NotAZidBook(path.toStdString() + " is not a ZID book.");
}

void BookFile::load()
{
    // Set at the very end, so after an exception the next call starts over.
    if (m_loaded)
        return;
    const qint64 fileSize = m_file.filesize();
    for (int heap = 0; heap < HeapCount; ++heap) {
        const qint64 size = field(firstHeapSize + heap);
        const qint64 offset = field(firstHeapOffset + heap);
        if (size == 0)
            continue;
        // Both numbers come from 32 bits and are added in 64, so the sum can't wrap round and slip
        // under the file's size.
        if (offset + size > fileSize)
            throw DamagedBook("A part of the ZID book is missing.");
        // Only the place of the text is kept.
        if (heap == Text) {
            m_textSize = static_cast<std::uint32_t>(size);
            m_textOffset = offset;
            continue;
        }
        QByteArray bytes(size, Qt::Uninitialized);
        if (m_file.fileread({bytes.data(), static_cast<std::size_t>(size)}, offset) != static_cast<std::size_t>(size))
            throw DamagedBook("A part of the ZID book can't be read.");
        m_heaps[heap] = std::move(bytes);
    }
    m_nodes = recordCount(Nodes, NodeCount);
    // Capped by the nodes, so that node() can subtract it without going below zero.
    m_glossary = static_cast<int>(std::min<std::uint32_t>(field(GlossaryCount), m_nodes));
    m_words = recordCount(Words, WordCount);
    m_loaded = true;
}

std::uint32_t BookFile::field(int index) const
{
    // The header holds 2054 such numbers; outside them the answer is 0.
    return index < 0 || index >= headerSize / 4 ? 0 : number<std::uint32_t>(m_header.constData() + 4 * index);
}

std::string BookFile::name() const
{
    return text(m_header.constData() + nameField, nameLength);
}

std::string BookFile::abbreviation() const
{
    return text(m_header.constData() + abbreviationField, abbreviationLength);
}

std::string BookFile::keyedText(int key) const
{
    // The directory has room for 64 entries in the header, whatever count the book gives.
    const int entries = std::min<std::uint32_t>(field(KeyCount), keyDirectoryEntries);
    for (int i = 0; i < entries; ++i) {
        // An entry takes 8 bytes, of which the key, offset and length are the first three numbers
        // of 16 bits. The first entry with the key decides, even if its text lies outside the heap
        // and the answer is empty.
        const char* entry = m_header.constData() + keyDirectory + 8 * i;
        if (number<std::uint16_t>(entry) != key)
            continue;
        const int offset = number<std::uint16_t>(entry + 2);
        const int length = number<std::uint16_t>(entry + 4);
        return offset + length <= m_heaps[Keys].size() ? text(m_heaps[Keys].constData() + offset, length)
                                                       : std::string();
    }
    return {};
}

int BookFile::recordCount(Heap heap, Field count) const
{
    // The smaller of what the header claims and what the heap holds: 4000 bytes of 8-byte records
    // are 500, even if the header says 1000.
    return static_cast<int>(std::min<qint64>(field(count), m_heaps[heap].size() / recordSizes[heap]));
}

const char* BookFile::record(Heap heap, std::int64_t index) const
{
    const int size = recordSizes[heap];
    // The division drops an incomplete record at the end, so a pointer returned here has a whole
    // record behind it.
    return index >= 0 && index < m_heaps[heap].size() / size ? m_heaps[heap].constData() + index * size : nullptr;
}

RTreeInfo BookFile::node(int index) const
{
    const char* bytes = index < m_nodes ? record(Nodes, index) : nullptr;
    if (!bytes)
        return {};
    // 25 bits of position, 4 of level and three flags. 0x62000005 is position 5 on level 1, with
    // children, at the start of a page.
    const auto word = number<std::uint32_t>(bytes);
    return {.position = TokenPosition{word & 0x1FFFFFF},
            .level = static_cast<int>(word >> 25 & 15),
            .hasChildren = (word >> 29 & 1) != 0,
            .startsPage = (word >> 30 & 1) != 0 || index >= m_nodes - m_glossary,
            .startsParagraph = (word >> 31 & 1) != 0,
            .sync = {byte(bytes + 4), byte(bytes + 5), byte(bytes + 6)}};
}

bool BookFile::startsAt(int node, TokenPosition position) const
{
    // True for the last node at or before the position. Of nodes that share a position, just the
    // last one matches, and the book's final node takes all that follows. The parameter hides the
    // method, hence this->.
    return this->node(node).position <= position && (node + 1 >= m_nodes || position < this->node(node + 1).position);
}

int BookFile::pageEnd(int node, std::optional<int> last) const
{
    // The given last node is included, the result is not. With node 4 and the next page at 7 this
    // is 7, or 6 if the last is 5. The step comes before the test, so a page has at least its own
    // node.
    const int end = last ? std::min(m_nodes, *last + 1) : m_nodes;
    do
        ++node;
    while (node < end && !this->node(node).startsPage);
    return node;
}

RFontInfo BookFile::font(FontIndex index) const
{
    // A record is 66 bytes of face, the size in half points (24 for 12 points), the flags at 68
    // and two colours at 72 and 74.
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
    // Each index is a single byte, so a style can reach paragraphs and fonts 0 to 255.
    return bytes ? RStylInfo{ParagraphIndex{byte(bytes)}, FontIndex{byte(bytes + 1)}} : RStylInfo{};
}

RRectInfo BookFile::rectangle(RectangleIndex index) const
{
    const char* bytes = record(Rectangles, static_cast<int>(index));
    if (!bytes)
        return {};
    // The record is ten numbers of 16 bits: two backgrounds, then four border colours, then the
    // four widths in the same order of sides.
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
    // Colours count from 1. Index 0 becomes -1, for which there is no record, and so gives white,
    // as an index past the end does.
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
    // Checked against the word count as well, which may be lower than the number of records in the
    // heap.
    const char* bytes = static_cast<int>(index) < m_words ? record(Words, static_cast<int>(index)) : nullptr;
    if (!bytes)
        return {};
    // 21 bits of offset, 7 of size and 4 of kind: 0x10A00064 is offset 100, size 5, kind 1.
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
    // Offsets count alike in both places, so nothing is subtracted for the heap. The header's copy
    // needs no check of the end: at most 1048 + 6911 + 127 = 8086 of its 8216 bytes are reached.
    const bool isFirst = info.offset < firstWordTextsEnd;
    if (!isFirst && info.offset + info.size > m_heaps[WordTexts].size())
        return {};
    const char* const start = isFirst ? m_header.constData() + firstWordTexts : m_heaps[WordTexts].constData();
    // A view into this book's own memory, so it mustn't outlive the book.
    const std::string_view word(start + info.offset, static_cast<std::size_t>(info.size));
    return word.substr(0, word.find('\0')); // whoever lists words puts it between them
}

std::size_t BookFile::readText(std::span<char> buffer, std::uint32_t offset) const
{
    // Where another book was copied over this one, the text is that book's, and its numbers mean other words here.
    std::array<char, firstWordTexts> header;
    // Reads the header's first 1048 bytes anew on each call. The length is tested first, as the
    // array is unset where the file gave nothing.
    if (m_file.fileread(header, 0) != header.size() || !m_header.startsWith(QByteArrayView(header)))
        return 0;
    // Past the text's end nothing is left, which keeps the subtraction from wrapping. Near it the
    // buffer is filled in part, so callers must go by the returned count.
    const std::size_t left = offset < m_textSize ? m_textSize - offset : 0;
    return m_file.fileread(buffer.first(std::min(buffer.size(), left)), m_textOffset + offset);
}

std::uint32_t BookFile::tokenCount() const
{
    // Allows two tokens for each byte of text at most, so 100 bytes cap a larger count at 200. The
    // doubling is done in 64 bits, since a large text's size would overflow 32.
    return static_cast<std::uint32_t>(std::min<std::uint64_t>(field(TokenCount), 2 * std::uint64_t(m_textSize)));
}

} // namespace lm
