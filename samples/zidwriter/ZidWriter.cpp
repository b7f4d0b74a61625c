/*
 * Collects a book piece by piece and turns it into the bytes of one file. The calls that add
 * nodes, text, numbers and links append items to a list, and each item points to an entry that
 * equal words share and that counts its uses. Blanks are not stored: a flag remembers them, and a
 * Join is put where two tokens touch. bytes() hands all this to Packer, which numbers the entries
 * by use, writes the heaps and then the header. A style set by setStyle() waits until the next
 * text, and glossary entries must come after all nodes.
 */
#include "zidwriter/ZidWriter.h"

#include "base/SafeFile.h"

#include <QtEndian>

#include <array>
#include <stdexcept>

namespace lm
{

// The values go into the file, in the top four bits of a dictionary entry, so they must not be
// renumbered.
enum class ZidWriter::Token : std::uint8_t {
    Word = 0,
    Piece = 1,
    StrongsNumber = 2,
    NodeStart = 3,
    TitleEnd = 4,
    LinkStart = 5,
    LinkEnd = 6,
    Style = 7,
    Join = 8,
};

namespace
{

constexpr int headerSize = 8216;
constexpr int wordsInHeader = 1048; // the header repeats the start of the word space from here to its end
// The length has the seven bits between the offset and the kind in a dictionary entry.
constexpr int longestWord = 127;
// The records of eight bytes start at byte 196, and 64 of them end at byte 708, where dword 177
// holds their count.
constexpr int mostKeyedStrings = 64;

// Guards the limits of the file format, so that a value too large for its field throws instead of
// spilling into its neighbour. Calls in a wrong order throw std::logic_error instead.
void require(bool fits, const char* what)
{
    if (!fits)
        throw std::length_error(what);
}

// The lower 16 bits are kept, so a negative number is stored as its two's complement.
void append16(QByteArray& heap, int value)
{
    const auto little = qToLittleEndian(static_cast<std::uint16_t>(value));
    heap.append(reinterpret_cast<const char*>(&little), sizeof little);
}

void append32(QByteArray& heap, std::uint32_t value)
{
    const auto little = qToLittleEndian(value);
    heap.append(reinterpret_cast<const char*>(&little), sizeof little);
}

template <class T>
int indexIn(std::vector<T>& list, const T& item)
{
    const auto found = std::find(list.begin(), list.end(), item);
    // Taken before push_back(), which may invalidate the iterators. For a new item it is the old
    // size, and so already the index of the item to come.
    const auto index = found - list.begin();
    if (found == list.end())
        list.push_back(item);
    return static_cast<int>(index);
}

/// Cut so that a character of several bytes is not torn.
QByteArray cut(const QString& text, qsizetype most)
{
    QString shorter = text;
    // Whole characters go, and the size is measured again in UTF-8. "abé" has four bytes, so a
    // limit of three leaves "ab".
    while (shorter.toUtf8().size() > most)
        shorter.chop(1);
    return shorter.toUtf8();
}

// Combining marks count too, or a word with separate accents or vowel points would fall apart at
// each of them.
bool isWordCharacter(QChar c)
{
    return c.isLetterOrNumber() || c.isMark();
}

// The ASCII digits alone, unlike isLetterOrNumber().
bool isDigit(QChar c)
{
    return c >= u'0' && c <= u'9';
}

bool isApostrophe(QChar c)
{
    return c == u'\'' || c == u'\u2019';
}

/// Whether a mark between two letters belongs to the word. The search cuts what a person types by the same rule,
/// so a word cut otherwise would never be found.
bool staysInWord(QStringView word, QChar mark, QChar next)
{
    if (isApostrophe(mark))
        return true;
    // "3.14" stays whole, while in "end.Next" the word ends at the dot.
    if (mark == u'.')
        return isDigit(word.back()) && isDigit(next);
    // The first letter of the word decides: "Beth-el" is one word, "well-known" is cut at the
    // hyphen.
    if (mark == u'-')
        return word.front() >= u'A' && word.front() <= u'Z';
    return mark == u':' || mark == u'/';
}

// Gives the length of the word at the very start, or 0 if the text starts with something else. A
// mark counts when a word character stands on both sides of it, so "day's," gives 5, and two marks
// in a row end the word.
qsizetype wordLength(QStringView text)
{
    qsizetype length = 0;
    while (length < text.size()) {
        const bool inside = isWordCharacter(text[length]) ||
                            (length > 0 && length + 1 < text.size() && isWordCharacter(text[length + 1]) &&
                             staysInWord(text.first(length), text[length], text[length + 1]));
        if (!inside)
            break;
        ++length;
    }
    return length;
}

// The first letter decides for the whole word.
ZidWriter::Language languageOf(QChar letter, ZidWriter::Language usual)
{
    if (letter.script() == QChar::Script_Greek)
        return ZidWriter::Language::Greek;
    // The reader turns words marked as Hebrew round, as old fonts need it. Ours are stored as they are read.
    return letter.script() == QChar::Script_Hebrew ? ZidWriter::Language::None : usual;
}

} // namespace

ZidWriter::ZidWriter(const About& about)
    : m_about(about)
{
}

// Equal fonts, paragraphs and pairs share one index, so the same style may be asked for again and
// again. The limit of 256 comes from the file, where each index has one byte.
std::uint8_t ZidWriter::style(const ZidFont& font, const ZidParagraph& paragraph)
{
    const int fontIndex = indexIn(m_fonts, font);
    const int paragraphIndex = indexIn(m_paragraphs, paragraph);
    require(fontIndex < 256 && paragraphIndex < 256, "too many fonts or paragraph shapes for one book");
    const int index = indexIn(m_styles, std::pair(std::uint8_t(paragraphIndex), std::uint8_t(fontIndex)));
    require(index < 256, "too many styles for one book");
    return static_cast<std::uint8_t>(index);
}

void ZidWriter::beginNode(const Node& node)
{
    // The header tells nodes and glossary apart by two counts, so all glossary entries must stand
    // together at the end.
    if (m_glossaryEntries > 0)
        throw std::logic_error("the glossary ends a book, no node can follow it");
    start(node, node.title);
}

void ZidWriter::beginGlossaryEntry(const QString& title)
{
    ++m_glossaryEntries;
    start({.level = 1, .startsPage = true}, title);
}

void ZidWriter::start(const Node& node, const QString& title)
{
    require(node.level >= 0 && node.level < 16, "a book has at most 16 levels");
    // The record is made before the NodeStart is appended, so the size of the list is the index of
    // that very item. The place is packed as book, chapter and verse from the lowest byte up: 1,
    // 2, 3 gives 0x030201.
    m_nodes.push_back({static_cast<std::uint32_t>(m_items.size()),
                       std::uint32_t(node.sync.book | node.sync.chapter << 8 | node.sync.verse << 16),
                       static_cast<std::uint8_t>(node.level), node.startsPage, node.startsParagraph, node.hidden});
    append(Token::NodeStart);
    // With both styles at -1 the title gets no Style token. The wanted style is put back at the
    // end, and as it differs from -1, the first text of the node writes it anew.
    const int style = std::exchange(m_wantedStyle, -1); // titles have none
    m_style = -1;
    m_paragraphAwaited = false;
    m_blankBefore = true;
    // A place is cut at blanks alone, and its parts are pieces: "Genesis 1:1" gives two. Thus they
    // stay out of the word list, which takes nothing but words.
    if (node.isPlace) {
        for (const QString& part : title.split(u' ', Qt::SkipEmptyParts))
            append(Token::Piece, part.toUtf8());
    } else {
        text(title);
    }
    append(Token::TitleEnd);
    m_blankBefore = true;
    // Writing the title may have set this. It must be false again, or a paragraph awaited before
    // the first text would put an empty line at the top.
    m_nodeHasText = false;
    m_wantedStyle = style;
}

void ZidWriter::setStyle(std::uint8_t style)
{
    m_wantedStyle = style;
}

void ZidWriter::newParagraph()
{
    // Just a wish until the next text comes: several calls give one break, and none is written at
    // the start or the end of a node.
    m_paragraphAwaited = true;
}

/// A word may come in pieces, such as "tear" and "s". What doesn't belong to the last one is returned.
QStringView ZidWriter::continueWord(QStringView text)
{
    // After a blank or at a new paragraph a new word begins, so nothing can be continued.
    if (m_blankBefore || m_paragraphAwaited || m_items.empty())
        return text;
    const auto entry = [this](std::size_t item) -> const Entry& { return m_entries[m_items[item].entry]; };
    std::size_t start = m_items.size() - 1;
    // For a token without a word, such as the end of a link, this is empty and the kind below
    // stops the search.
    QString begun = QString::fromUtf8(entry(start).word);
    // The apostrophe may have come alone: "day", "’" and "s".
    if (start >= 2 && begun.size() == 1 && isApostrophe(begun[0]) && entry(start - 1).kind == Token::Join) {
        // Steps back over the apostrophe and its Join to the word before them, so that "day", "’"
        // and "s" become one.
        start -= 2;
        begun.prepend(QString::fromUtf8(entry(start).word));
    }
    if (entry(start).kind != Token::Word)
        return text;
    const Language language = entry(start).language;
    const QString whole = begun + text.toString();
    const qsizetype length = wordLength(whole);
    // The word must grow by at least one character. After "tear", the text "s fell" gives "tears"
    // with length 5, but ", and" leaves 4 and goes on as usual.
    if (length <= begun.size())
        return text;
    // The old tokens are taken back, and with them their uses. An entry may be left with none, and
    // packWords() then leaves it out of the file.
    for (; m_items.size() > start; m_items.pop_back())
        --m_entries[m_items.back().entry].uses;
    // Appended directly, since the Style or Join before the first piece is still in place. The
    // whole word keeps the style of its beginning.
    append(Token::Word, whole.first(length).replace(u'\u2019', u'\'').toUtf8(), language);
    return text.sliced(length - begun.size());
}

void ZidWriter::text(const QString& running)
{
    QStringView text = continueWord(running);
    while (!text.isEmpty()) {
        // A blank leaves no token, it just keeps the next one from being joined to the last.
        if (text.front().isSpace()) {
            m_blankBefore = true;
            text = text.sliced(1);
        } else if (const qsizetype length = wordLength(text); length > 0) {
            // Both apostrophes are stored as the straight one, so the two spellings share an
            // entry. A replacement of one character by one leaves the length valid.
            const QString word = text.first(length).toString().replace(u'\u2019', u'\'');
            appendGlued(Token::Word, word.toUtf8(), languageOf(word.front(), m_about.language));
            text = text.sliced(length);
        } else {
            // A piece runs to the next blank or word character, so signs in a row, such as ".)",
            // make one token.
            const auto end =
                std::find_if(text.begin(), text.end(), [](QChar c) { return c.isSpace() || isWordCharacter(c); });
            appendGlued(Token::Piece, text.first(end - text.begin()).toUtf8());
            text = text.sliced(end - text.begin());
        }
    }
}

void ZidWriter::strongsNumber(const QByteArray& number)
{
    // The first number is joined to its word, a further one gets a blank before it.
    const bool followsNumber = !m_items.empty() && m_entries[m_items.back().entry].kind == Token::StrongsNumber;
    m_blankBefore = followsNumber;
    appendGlued(Token::StrongsNumber, number);
}

void ZidWriter::beginLink(Link type, const QByteArray& target)
{
    // A byte for the length and one for the type are added, which makes 255, the most that the
    // length byte can tell.
    require(target.size() <= 253, "a link's target is too long");
    // Style and Join go before the start of the link. The flag is then set to "blank before", so
    // the first word inside gets no second Join.
    prepareForText();
    m_links.push_back(char(type) + target);
    append(Token::LinkStart, {}, Language::None, static_cast<std::uint32_t>(m_links.size() - 1));
}

void ZidWriter::endLink()
{
    // The blank flag is left alone, so a comma after the link is still joined to the word within
    // it.
    append(Token::LinkEnd);
}

/// Each node opens with its style, or the page would carry its text over into the node before it.
void ZidWriter::prepareForText()
{
    // The break comes before the new style and counts as a blank, so the paragraph doesn't open
    // with a Join. A node without text needs no break.
    if (m_paragraphAwaited && m_nodeHasText) {
        append(Token::Piece, "\r");
        m_blankBefore = true;
    }
    if (m_style != m_wantedStyle)
        append(Token::Style, {}, Language::None, static_cast<std::uint32_t>(m_wantedStyle));
    if (!m_blankBefore)
        append(Token::Join);
    m_style = m_wantedStyle;
    m_paragraphAwaited = false;
    m_nodeHasText = true;
    // What follows stands right behind the Join or Style. appendGlued() resets this after its
    // token, beginLink() leaves it for its first word.
    m_blankBefore = true;
}

void ZidWriter::appendGlued(Token kind, const QByteArray& word, Language language)
{
    prepareForText();
    append(kind, word, language);
    m_blankBefore = false;
}

void ZidWriter::append(Token kind, const QByteArray& word, Language language, std::uint32_t parameter)
{
    require(word.size() <= longestWord, "a word is longer than 127 bytes");
    // Kind and language are part of the key, so the same letters as a word and as a piece have
    // separate entries.
    const QByteArray key = char(kind) + (char(language) + word);
    auto number = m_entryNumbers.constFind(key);
    if (number == m_entryNumbers.cend()) {
        number = m_entryNumbers.insert(key, static_cast<std::uint32_t>(m_entries.size()));
        m_entries.push_back({word, kind, language});
    }
    ++m_entries[*number].uses;
    // The parameter belongs to the item and not to the entry. All Style tokens thus share one
    // entry, whatever style they switch to.
    m_items.push_back({*number, parameter});
}

/// Turns what was told into the heaps of the file.
class ZidWriter::Packer
{
public:
    explicit Packer(const ZidWriter& book)
        : m_book(book)
    {
    }

    QByteArray pack()
    {
        // The order counts: packWords() gives the indexes that packTokens() writes, and
        // packTokens() the positions that packNodes() needs. The sizes and offsets are known when
        // all heaps are filled, so join() comes last.
        m_header.fill('\0', headerSize);
        packWords();
        packTokens();
        packNodes();
        packStyles();
        packAbout();
        return join();
    }

private:
    /// In the order of the header's size and offset tables.
    enum Heap {
        KeyedStrings,
        Fonts,
        Paragraphs,
        Styles,
        // Nothing is put into this heap or into Works. They keep their places because the heap's
        // number selects its fields in the header.
        Rectangles,
        Colours,
        Tree,
        Works,
        Dictionary,
        Words,
        Tokens,
        Heaps
    };

    // Counts in units of four bytes, so 15 is byte 60, whereas setText() takes an offset in bytes.
    void set(int dword, std::uint32_t value) { qToLittleEndian(value, m_header.data() + 4 * dword); }
    // Writes no zero at the end; the header is filled with zeros beforehand, so the text must be
    // shorter than its field.
    void setText(int offset, const QByteArray& text) { std::copy(text.begin(), text.end(), m_header.begin() + offset); }

    void packWords();
    std::vector<bool> listedWords() const;
    void packTokens();
    void putToken(std::uint32_t index);
    void putBlock(const QByteArray& bytes);
    void packNodes();
    void packStyles();
    void packAbout();
    void putKeyedString(int key, const QByteArray& text);
    QByteArray join();

    const ZidWriter& m_book;
    QByteArray m_header;
    std::array<QByteArray, Heaps> m_heaps;
    std::vector<std::uint32_t> m_indexes;      ///< of an entry in the file's dictionary
    std::vector<std::uint32_t> m_itemPosition; ///< of each item in the token stream, in nibbles
    std::uint32_t m_position = 0;
    int m_keyedStrings = 0;
};

/// The commonest words come first: they get the shortest tokens, and the header keeps them in memory.
void ZidWriter::Packer::packWords()
{
    const auto& entries = m_book.m_entries;
    std::vector<std::uint32_t> order;
    for (std::uint32_t i = 0; i < entries.size(); ++i) {
        if (entries[i].uses > 0) // else it was the first piece of words only
            order.push_back(i);
    }
    // Entries with equal counts stay in the order of their first use, so the same input gives the
    // same file.
    std::stable_sort(order.begin(), order.end(), [&](auto a, auto b) { return entries[a].uses > entries[b].uses; });

    const std::vector<bool> listed = listedWords();
    std::array<std::uint32_t, 16> wordsOfLanguage{};
    m_indexes.resize(entries.size());
    for (std::uint32_t index = 0; index < order.size(); ++index) {
        const Entry& entry = entries[order[index]];
        m_indexes[order[index]] = index;
        // Bits 0 to 20 hold the offset of the word, 21 to 27 its length and 28 to 31 its kind.
        append32(m_heaps[Dictionary], std::uint32_t(m_heaps[Words].size()) | std::uint32_t(entry.word.size()) << 21 |
                                          std::uint32_t(entry.kind) << 28);
        append32(m_heaps[Dictionary], std::uint32_t(entry.language) | (listed[order[index]] ? 0x100u : 0u));
        m_heaps[Words] += entry.word;
        m_heaps[Words] += '\0';
        wordsOfLanguage[std::size_t(entry.language)] += listed[order[index]];
    }
    // The longest token has 18 bits for the index and starts at 1092, and 1092 + 262,144 is
    // 263,236. The other limit is what 21 bits of offset can reach.
    require(order.size() <= 263'236 && m_heaps[Words].size() <= 2'097'152, "the book has too many different words");

    set(15, static_cast<std::uint32_t>(order.size()));
    setText(wordsInHeader,
            m_heaps[Words].first(std::min<qsizetype>(m_heaps[Words].size(), headerSize - wordsInHeader)));
    for (int language = 0; language < 16; ++language)
        set(218 + language, wordsOfLanguage[language]);
}

/// The word list shows each word once, in its commonest spelling: "and", but "God".
std::vector<bool> ZidWriter::Packer::listedWords() const
{
    const auto& entries = m_book.m_entries;
    QHash<QString, std::uint32_t> commonest;
    for (std::uint32_t i = 0; i < entries.size(); ++i) {
        const QString word = QString::fromUtf8(entries[i].word);
        // The kind is tested before front() is called, since the tokens that aren't words may be
        // empty. Hebrew words have the language None and are left out, and so are numbers.
        if (entries[i].uses == 0 || entries[i].kind != Token::Word || entries[i].language == Language::None ||
            !word.front().isLetter())
            continue;
        const QString folded = word.toCaseFolded();
        const auto best = commonest.constFind(folded);
        // On a tie the earlier entry stays. With 10 uses of "And" and 500 of "and" the list shows
        // "and".
        if (best == commonest.cend() || entries[i].uses > entries[*best].uses)
            commonest.insert(folded, i);
    }
    // Indexed like m_entries, not by the sorted order of the file.
    std::vector<bool> listed(entries.size());
    for (const std::uint32_t i : std::as_const(commonest))
        listed[i] = true;
    return listed;
}

void ZidWriter::Packer::packTokens()
{
    m_itemPosition.reserve(m_book.m_items.size());
    for (const Item& item : m_book.m_items) {
        // Noted before the token is written, so a node points to the very nibble where its
        // NodeStart begins.
        m_itemPosition.push_back(m_position);
        putToken(m_indexes[item.entry]);
        const Token kind = m_book.m_entries[item.entry].kind;
        if (kind == Token::Style) {
            putBlock(QByteArray(1, char(item.parameter)));
        } else if (kind == Token::LinkStart) {
            const QByteArray& link = m_book.m_links[item.parameter];
            // The first byte counts the whole block, itself included: a type and a target of 9
            // characters give 11.
            putBlock(char(link.size() + 1) + link);
        }
    }
    // Two title ends in a row close the stream.
    const auto titleEnd = m_book.m_entryNumbers.value(QByteArray(1, char(Token::TitleEnd)) + '\0');
    putToken(m_indexes[titleEnd]);
    putToken(m_indexes[titleEnd]);
    // The tree has 25 bits for a position, which is counted in half bytes.
    require(m_position < 1u << 25, "the book's text is too long");
    set(17, static_cast<std::uint32_t>(m_book.m_items.size() + 2));
}

// Writes an index in one, two, three or five nibbles, the shorter the smaller it is. The lowest
// two bits tell the width, the others count from the first index of that width. Index 5 has code 1
// and gives 1 | 1 << 2 = 5, written as the nibbles 5 and 0.
void ZidWriter::Packer::putToken(std::uint32_t index)
{
    struct Width {
        std::uint32_t firstIndex;
        int nibbles;
    };
    static constexpr std::array<Width, 4> widths{{{0, 1}, {4, 2}, {68, 3}, {1092, 5}}};
    std::uint32_t code = 3;
    while (index < widths[code].firstIndex)
        --code;
    std::uint32_t bits = code | (index - widths[code].firstIndex) << 2;
    QByteArray& tokens = m_heaps[Tokens];
    for (int i = 0; i < widths[code].nibbles; ++i, bits >>= 4, ++m_position) {
        // The lower half of a byte is filled first, so an even position opens a new byte and an
        // odd one completes the last.
        if (m_position % 2 == 0)
            tokens.append(char(bits & 15));
        else
            tokens.back() = char(tokens.back() | (bits & 15) << 4);
    }
}

/// What belongs to a token starts and ends at a whole byte.
void ZidWriter::Packer::putBlock(const QByteArray& bytes)
{
    m_heaps[Tokens] += bytes;
    // If the last token ended in the middle of a byte, its upper half stays 0 and is passed over.
    // From position 7 the heap has four bytes, a block of one makes five, and the next token
    // starts at 10.
    m_position = static_cast<std::uint32_t>(2 * m_heaps[Tokens].size());
}

void ZidWriter::Packer::packNodes()
{
    const auto& nodes = m_book.m_nodes;
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        const NodeRecord& node = nodes[i];
        // Hidden nodes are passed over, so a node whose deeper followers are all hidden is not
        // marked as having children.
        const auto next =
            std::find_if(nodes.begin() + i + 1, nodes.end(), [](const NodeRecord& n) { return !n.hidden; });
        const bool hasChildren = next != nodes.end() && next->level > node.level;
        // Position in bits 0 to 24, level in 25 to 28, then the three flags.
        append32(m_heaps[Tree], m_itemPosition[node.firstItem] | std::uint32_t(node.level) << 25 |
                                    std::uint32_t(hasChildren) << 29 | std::uint32_t(node.startsPage) << 30 |
                                    std::uint32_t(node.startsParagraph) << 31);
        append32(m_heaps[Tree], node.sync);
    }
    const auto count = static_cast<std::uint32_t>(nodes.size());
    set(14, count);
    set(234, count - m_book.m_glossaryEntries);
    set(235, m_book.m_glossaryEntries);
}

void ZidWriter::Packer::packStyles()
{
    std::vector<std::uint32_t> colours;
    for (const ZidFont& font : m_book.m_fonts) {
        // Colours are numbered from 1 in the font records, though the list itself starts at 0.
        const int colour = indexIn(colours, font.colour) + 1;
        QByteArray& heap = m_heaps[Fonts];
        // The field has 66 bytes, and a shorter name leaves at least one zero at its end.
        require(font.face.size() < 66, "the name of a font is too long");
        heap += font.face.leftJustified(66, '\0');
        append16(heap, font.halfPoints);
        append32(heap, (font.bold ? 1u : 0u) | (font.italic ? 2u : 0u) | (font.raised ? 32u : 0u));
        append16(heap, colour);
        append16(heap, colour);
    }
    for (const ZidParagraph& paragraph : m_book.m_paragraphs) {
        append16(m_heaps[Paragraphs], paragraph.alignment);
        append16(m_heaps[Paragraphs], paragraph.leftIndent);
        append16(m_heaps[Paragraphs], 0);
        append16(m_heaps[Paragraphs], paragraph.firstLineIndent);
    }
    // The paragraph takes the lower byte and the font the upper one: paragraph 1 with font 2 is
    // 0x0201.
    for (const auto& [paragraph, font] : m_book.m_styles)
        append16(m_heaps[Styles], paragraph | font << 8);
    // Red and blue change places, so 0x112233 is written as 0x332211.
    for (const std::uint32_t colour : colours)
        append32(m_heaps[Colours], (colour >> 16 & 0xFF) | (colour & 0xFF00) | (colour & 0xFF) << 16);

    set(9, static_cast<std::uint32_t>(m_book.m_fonts.size()));
    set(10, static_cast<std::uint32_t>(m_book.m_paragraphs.size()));
    set(11, static_cast<std::uint32_t>(m_book.m_styles.size()));
    set(13, static_cast<std::uint32_t>(colours.size()));
}

void ZidWriter::Packer::packAbout()
{
    const About& about = m_book.m_about;
    set(0, 5016);
    set(1, 112);
    set(5, static_cast<std::uint32_t>(about.id));
    set(8, static_cast<std::uint32_t>(about.edition));
    set(42, static_cast<std::uint32_t>(about.kind));
    // The fields have 96 and 16 bytes, and the cut leaves a zero at the end of each. The full
    // texts follow below as keyed strings.
    setText(760, cut(about.title, 95));
    setText(856, cut(about.abbreviation, 15));

    putKeyedString(1000, QByteArray::number(about.id));
    putKeyedString(1030, about.title.toUtf8());
    putKeyedString(1050, about.abbreviation.toUtf8());
    putKeyedString(1060, QByteArray::number(about.edition));
    putKeyedString(1080, about.category.toUtf8());
    putKeyedString(1090, about.syncType.toUtf8());
    putKeyedString(1110, about.publisher.toUtf8());
    putKeyedString(1140, about.copyright.toUtf8());
    putKeyedString(1160, about.author.toUtf8());
    putKeyedString(1300, about.permission.toUtf8());
    set(177, static_cast<std::uint32_t>(m_keyedStrings));
}

void ZidWriter::Packer::putKeyedString(int key, const QByteArray& text)
{
    // An empty text gets no record at all and doesn't count.
    if (text.isEmpty())
        return;
    QByteArray& heap = m_heaps[KeyedStrings];
    // Offset and length have 16 bits each in the record.
    require(m_keyedStrings < mostKeyedStrings && heap.size() + text.size() < 65'535, "too much is told about the book");
    QByteArray record;
    append16(record, key);
    append16(record, static_cast<int>(heap.size()));
    append16(record, static_cast<int>(text.size()));
    // The record fills six of its eight bytes, and the last two stay zero.
    setText(196 + 8 * m_keyedStrings++, record);
    heap += text;
    heap += '\0';
}

QByteArray ZidWriter::Packer::join()
{
    // The heaps follow the header in the order of the enum, without gaps. An empty one gets size 0
    // and the offset of the next.
    std::uint32_t offset = headerSize;
    for (int heap = 0; heap < Heaps; ++heap) {
        const auto size = static_cast<std::uint32_t>(m_heaps[heap].size());
        set(19 + heap, size);
        set(31 + heap, offset);
        offset += size;
    }
    // Copied after the loop, when the sizes and offsets have been written into it.
    QByteArray file = m_header;
    file.reserve(offset);
    for (const QByteArray& heap : m_heaps)
        file += heap;
    return file;
}

QByteArray ZidWriter::bytes() const
{
    if (m_nodes.empty())
        throw std::logic_error("a book needs at least one node");
    // The writer itself is not changed, so more can be added and the bytes made again.
    return Packer(*this).pack();
}

void ZidWriter::write(const QString& path) const
{
    // The bytes are complete before the file is touched, so a book that breaks a limit throws
    // without writing anything.
    writeFile(path, bytes());
}

} // namespace lm
