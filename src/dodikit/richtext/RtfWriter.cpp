/*
 * Turns a part of a document into rich text and keeps track of what a reader knows, so that mostly
 * changes are written. write() cuts the part into pieces within which no format, level or link
 * begins or ends, and writePiece brings section, paragraph and characters up to date, in that
 * order, before the letters. m_state follows the reader's formats and is saved and restored with
 * groups, while fonts and colours collect in tables along the way. The header lists those tables,
 * so it is made last although it comes first.
 */
#include "richtext/RtfWriter.h"

namespace lm::rich
{

namespace
{

// Gives the item's place and appends it if it is new: in a list of two, a third item gets 2.
// Places go straight into the text, so items must not be moved or removed afterwards.
template <class T>
int numberIn(std::vector<T>& list, const T& item)
{
    const auto found = std::ranges::find(list, item);
    // Worked out before push_back, which may move the elements and make the iterators invalid.
    const auto number = static_cast<int>(found - list.begin());
    if (found == list.end())
        list.push_back(item);
    return number;
}

constexpr std::string_view cellPrefix = "cl";
constexpr std::pair<QChar, const char*> marks[] = {
    {Mark::sectionEnd, "sect"}, {Mark::rowEnd, "row"}, {Mark::cellEnd, "cell"}};

// Null if the letter has no name. The pointer leads into a static table and so stays valid.
const RtfTokens::NamedLetter* namedLetter(QChar letter)
{
    const auto letters = namedLetters();
    const auto found = std::ranges::find(letters, QStringView(&letter, 1), &RtfTokens::NamedLetter::text);
    return found == letters.end() ? nullptr : &*found;
}

} // namespace

// Only a reference is kept, so the document must outlive the writer.
RtfWriter::RtfWriter(const Document& document, Letters letters)
    : m_document(document)
    , m_letters(letters)
{
}

// The body is written first because it fills the tables that header() needs. A writer is meant for
// one call, as its text, state and tables are not reset.
QByteArray RtfWriter::write(Part part, const QByteArray& banner)
{
    // Brings the reader to the defaults that m_state starts with. The banner ends up in front of
    // these words, so they also end the section, paragraph and character formats it has set.
    word("sectd");
    word("pard");
    word("plain");
    const auto& levels = m_document.levels;
    // Levels before the part are skipped but still count, since the number written is the index in
    // the whole list. With levels at 0, 10 and 10, a part from 5 to 20 writes 1 and 2 at 10.
    auto level = std::ranges::lower_bound(levels, part.start);
    const auto writeLevels = [&](qsizetype at) {
        for (; level != levels.end() && *level == at; ++level)
            word("diristartlevel", static_cast<int>(level - levels.begin()));
    };
    for (qsizetype at = part.start; at < part.end;) {
        writeLevels(at);
        const Link* const link = m_document.linkAt(at);
        // A part may begin or end inside a link, and the group covers what they share: with a link
        // from 10 to 20 and a part from 15 to 30, it opens at 15 and closes at 20.
        if (link && at == std::max(link->text.start, part.start))
            startGroup("{\\dirilink ");
        const qsizetype end = std::min(endOfPiece(at), part.end);
        writePiece({at, end});
        if (link && end == std::min(link->text.end, part.end)) {
            m_text += "{\\*";
            word("dirilinkto", link->type);
            writeText(link->target);
            m_text += '}';
            endGroup();
        }
        at = end;
    }
    // A level at the end of the part belongs to the part that follows, unless the document ends
    // here too.
    if (part.end == m_document.text.size())
        writeLevels(part.end);
    return header() + banner + m_text + '}';
}

qsizetype RtfWriter::endOfPiece(qsizetype at) const
{
    qsizetype end =
        std::min({m_document.characters.at(at).end, m_document.paragraphs.at(at).end, m_document.sections.at(at).end});
    // Searches strictly behind the present place. A level that starts right here would otherwise
    // make an empty piece, and write() would not move on.
    const auto level = std::ranges::upper_bound(m_document.levels, at);
    if (level != m_document.levels.end())
        end = std::min(end, *level);
    // Finds the first link that ends behind the present place. With a link from 10 to 20, place 5
    // gives its start, 10, and place 12 gives its end, 20. This needs links in order and without
    // overlap.
    const auto link = std::ranges::upper_bound(m_document.links, at, {}, [](const Link& l) { return l.text.end; });
    if (link != m_document.links.end())
        end = std::min(end, link->text.start > at ? link->text.start : link->text.end);
    return end;
}

// Section and paragraph are written before a group for the word opens, or its closing brace would
// take them back.
void RtfWriter::writePiece(Part piece)
{
    writeSection(m_document.sections.at(piece.start).format);
    writeParagraph(m_document.paragraphs.at(piece.start).format);

    const CharFormat& format = m_document.characters.at(piece.start).format;
    const bool isAboutWord = format.concordance > CharFormat::Word;
    if (isAboutWord) {
        startGroup("{\\*");
        word(format.concordance == CharFormat::Lemma ? "diriconcordancelemma" : "diriconcordancemorphology");
        // Set here so that writeCharacter finds no difference and doesn't add a group that
        // switches the concordance on or off.
        m_state.character.concordance = format.concordance;
    }
    writeCharacter(format);
    // A picture at the end of the piece is left for the next one. Each takes the place of one
    // letter, which is skipped: with a picture at 8 in a piece from 5 to 12, the text written is 5
    // to 8 and 9 to 12.
    const auto firstPicture = m_document.pictures.lower_bound(piece.start);
    const auto lastPicture = m_document.pictures.lower_bound(piece.end);
    const QStringView text = m_document.text;
    qsizetype at = piece.start;
    for (auto picture = firstPicture; picture != lastPicture; ++picture) {
        writeText(text.sliced(at, picture->first - at));
        writePicture(picture->second);
        at = picture->first + 1;
    }
    writeText(text.sliced(at, piece.end - at));
    if (isAboutWord)
        endGroup();
}

// The order of the cases matters: named letters come before the rest of ASCII, so that braces and
// backslashes are escaped.
void RtfWriter::writeText(QStringView text)
{
    for (const QChar letter : text) {
        const char16_t code = letter.unicode();
        if (code == u' ' || (code < 0x80 && letter.isLetterOrNumber())) {
            m_text += static_cast<char>(code);
        } else if (const auto* named = std::ranges::find(marks, letter, &std::pair<QChar, const char*>::first);
                   named != std::end(marks)) {
            word(named->second);
        } else if (const RtfTokens::NamedLetter* known = namedLetter(letter)) {
            const std::string_view name(known->name.data(), static_cast<std::size_t>(known->name.size()));
            // This line end only divides the source. Readers pass over it, and the word that
            // follows makes the break.
            m_text += letter >= Mark::lineBreak && letter <= Mark::paragraphEnd ? "\r\n" : "";
            word(name);
        } else if (code > ' ' && code < 0x7F) {
            m_text += static_cast<char>(code);
        } else if (m_letters == Letters::Utf8 && code >= 0xA0 && !letter.isSurrogate()) {
            // Letters are converted one at a time, and half of a surrogate pair has no UTF-8 form,
            // so halves go on to the numbered form below.
            m_text += QString(letter).toUtf8();
        } else if (code >= 0xA0 && code <= 0xFF) {
            m_text += "\\'" + QByteArray::number(code, 16);
        } else {
            // The number is a signed one of 16 bits: U+05D0 becomes u1488, but U+FB2A, 64298,
            // becomes u-1238. No substitute letter follows, as uc0 in the header announces.
            word("u", static_cast<qint16>(code));
        }
    }
}

// sectd clears the former section, so the words are compared with an unset format and not with
// m_state.
void RtfWriter::writeSection(const SectionFormat& section)
{
    if (section == m_state.section)
        return;
    word("sectd");
    words(section);
    m_state.section = section;
}

void RtfWriter::writeParagraph(const ParaFormat& paragraph)
{
    // A closing brace puts back m_state.paragraph but not m_row, so even an equal paragraph may
    // need its row defined again.
    const bool isInOtherRow = paragraph.row && *paragraph.row != m_row;
    if (paragraph == m_state.paragraph && !isInOtherRow)
        return;
    if (isInOtherRow)
        writeRow(*paragraph.row);
    word("pard");
    if (paragraph.row)
        word("intbl");
    words(paragraph);
    borders(paragraphSides, paragraph.borders);
    for (const TabStop& tab : paragraph.tabs) {
        words(tab);
        word(tab.kind == TabStop::Bar ? "tb" : "tx", tab.position);
    }
    words(paragraph.shading);
    m_state.paragraph = paragraph;
}

// cellx completes a cell with its right edge, so the cell's borders and shading have to stand
// before it.
void RtfWriter::writeRow(const TableRow& row)
{
    word("trowd");
    words(row);
    borders(rowSides, row.borders);
    for (const TableCell& cell : row.cells) {
        borders(cellSides, cell.borders);
        words(cell.shading, unset<Shading>, cellPrefix);
        word("cellx", cell.right);
    }
    m_row = row;
}

// The concordance is switched in a group of its own and outlasts it, as afterGroup provides.
void RtfWriter::writeCharacter(const CharFormat& format)
{
    CharFormat& former = m_state.character;
    if (format.concordance != former.concordance) {
        m_text += '{';
        word(format.concordance == CharFormat::Ignored ? "diriconcordanceoff" : "diriconcordanceon");
        m_text += '}';
        former.concordance = format.concordance;
    }
    if (format.font != former.font)
        word("f", numberIn(m_fonts, format.font));
    // former refers to m_state itself, so it may be overwritten only after this comparison.
    words(format, former);
    former = format;
}

void RtfWriter::writePicture(const Picture& picture)
{
    m_text += "{\\pict";
    // No space follows the kind, because the next backslash or line end finishes the word.
    m_text += picture.kind.isEmpty() ? QByteArray() : '\\' + picture.kind;
    words(picture);
    m_text += "\r\n" + picture.data.toHex() + '}';
}

void RtfWriter::startGroup(const char* start)
{
    m_text += start;
    m_outer.push_back(m_state);
}

// Needs a matching startGroup. What outlasts the brace comes from the inner format, so it is
// worked out before m_state is replaced.
void RtfWriter::endGroup()
{
    m_text += '}';
    m_outer.back().character = afterGroup(m_outer.back().character, m_state.character);
    m_state = std::move(m_outer.back());
    m_outer.pop_back();
}

// Borrows m_text so that word() and writeText() serve the header too, then puts the body back. The
// first brace stays open until write() closes it.
QByteArray RtfWriter::header()
{
    const QByteArray text = std::exchange(m_text, {});
    m_text = "{";
    word("rtf", 1);
    word(m_letters == Letters::Utf8 ? "utfeight" : "ansi");
    word("uc", 0);
    word("deff", 0);
    m_text += "{\\fonttbl";
    for (int number = 0; const Font& font : m_fonts) {
        m_text += '{';
        word("f", number++);
        words(font);
        writeText(font.face);
        if (!font.alternative.isEmpty()) {
            m_text += "{\\*";
            word("falt");
            writeText(font.alternative);
            m_text += '}';
        }
        m_text += ";}";
    }
    // The lone semicolon is entry 0, which has no colour, so the first of m_colours is number 1.
    m_text += "}{\\colortbl;";
    for (const quint32 colour : m_colours) {
        // For 0x1F4E79 the three words get 31, 78 and 121.
        word("red", colour >> 16 & 0xFF);
        word("green", colour >> 8 & 0xFF);
        word("blue", colour & 0xFF);
        m_text += ';';
    }
    m_text += '}';
    words(m_document.format);
    return std::exchange(m_text, text);
}

void RtfWriter::word(std::string_view name)
{
    m_text += '\\';
    m_text.append(name.data(), static_cast<qsizetype>(name.size()));
    // The space ends a word of letters and isn't shown. After a symbol such as an escaped brace it
    // would count as text.
    if (name[0] >= 'a' && name[0] <= 'z')
        m_text += ' ';
}

void RtfWriter::word(std::string_view name, int number)
{
    m_text += '\\';
    m_text.append(name.data(), static_cast<qsizetype>(name.size()));
    m_text += QByteArray::number(number) + ' ';
}

// A switch is written bare when on and with 0 when off, as in b and b0. Numbers are divided by
// their unit, and the remainder is dropped. Of the entries for a choice, only the one with the
// member's value is written; a value without an entry gives no word.
template <class Format>
void RtfWriter::words(const Format& format, const Format& former, std::string_view prefix)
{
    for (const Word<Format>& word : wordsOf<Format>()) {
        const auto write = [&](auto member) {
            const auto& value = format.*member;
            if (value == former.*member)
                return;
            const std::string name = std::string(prefix) += prefix.empty() ? word.name : cellShading(word.name);
            if constexpr (std::is_same_v<decltype(member), Colour Format::*>)
                this->word(name, value ? numberIn(m_colours, *value) + 1 : 0);
            else if (!word.isChoice && (value == 0 || std::is_same_v<decltype(member), int Format::*>))
                this->word(name, value / word.unit);
            else if (!word.isChoice || value == word.value)
                this->word(name);
        };
        std::visit(write, word.member);
    }
}

// Sides and borders are matched by place, so both arrays need the same order. An unset border is
// left out along with the word for its side.
template <std::size_t count>
void RtfWriter::borders(const std::array<const char*, count>& sides, const std::array<Border, count>& borders)
{
    for (std::size_t side = 0; side < count; ++side) {
        if (borders[side] == unset<Border>)
            continue;
        word(sides[side]);
        words(borders[side]);
    }
}

} // namespace lm::rich
