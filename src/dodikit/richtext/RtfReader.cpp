/*
 * Builds a Document from RTF, mostly by looking up control words in tables. readWord() offers a
 * word to the borders chosen just before, then to the actions, and then to one format after
 * another, where apply() sets the member that the word stands for. Fonts, pictures and link
 * targets are read as whole groups by functions of their own. The formats gather in m_state, and
 * addText() passes them on with the text it appends; the looks of rows and cells wait in m_row and
 * m_cell until a word puts them to use.
 */
#include "richtext/RtfReader.h"

#include <unordered_map>

namespace lm::rich
{

namespace
{

// No real text comes near them; those that do are damaged.
constexpr std::size_t mostFonts = 1000;
// Cells beyond this are dropped, as are tabs beyond theirs, and reading goes on.
constexpr std::size_t mostCells = 100;
constexpr std::size_t mostTabs = 100;
constexpr int largestNumber = 0xFFFF;

// The index is made once for each format, at its first use. It holds views of and pointers to the
// entries of wordsOf(), so these must last as long as the program.
template <class Format>
const Word<Format>* findWord(std::string_view name)
{
    static const auto words = [] {
        std::unordered_map<std::string_view, const Word<Format>*> index;
        for (const Word<Format>& word : wordsOf<Format>())
            index.emplace(word.name, &word);
        return index;
    }();
    const auto found = words.find(name);
    return found == words.end() ? nullptr : found->second;
}

} // namespace

/// Words that do more than set a value.
struct RtfActions {
    using Reader = RtfReader;
    using Action = void (*)(Reader& reader);

    static void skip(Reader& r) { r.skipGroup(); }
    // Makes the word a known one and leaves the rest of its group to be read, such as the picture
    // behind \shppict.
    static void ignore(Reader&) {}

    /// The end of a cell or a row, which stands in the table whatever its paragraph says.
    template <char16_t mark>
    static void endInRow(Reader& r)
    {
        // The mark gets the row's present look even where the paragraph has no \intbl, and the
        // paragraph then gets back what it had.
        const auto outside = std::exchange(r.m_state.paragraph.row, r.m_row);
        r.addText(QChar(mark));
        r.m_state.paragraph.row = outside;
    }
    // \cellx comes last in the description of a cell: the borders and shading gathered in m_cell
    // go into the row with it. m_cell starts anew even when the cell is dropped.
    static void endCellLook(Reader& r)
    {
        r.m_cell.right = r.number();
        if (r.m_row.cells.size() < mostCells)
            r.m_row.cells.push_back(r.m_cell);
        r.m_cell = {};
    }
    static void startLevel(Reader& r) { r.m_document.levels.push_back(r.m_document.text.size()); }
    static void startLink(Reader& r)
    {
        const int kind = r.number(1);
        r.m_linkStart.reset();
        // For 0 and 9 the start stays empty, so readLinkTarget() finds no text between start and
        // end and adds no link.
        if (kind != 0 && kind != 9)
            r.m_linkStart = r.m_document.text.size();
    }
    static void startConcordance(Reader& r)
    {
        r.m_state.character.concordance = CharFormat::Word;
        const bool isInWholeText = r.m_outer.size() <= 1;
        if (isInWholeText)
            return;
        const auto next = r.m_tokens.next(); // the rest of the group is for searches only
        // The start of this inner group has been taken from the tokens already, so it is skipped
        // by itself before the rest of the outer one.
        if (next == RtfTokens::Kind::GroupStart)
            r.m_tokens.skipGroup();
        // The group's end has been taken here and won't come again, so it must be acted on here.
        if (next == RtfTokens::Kind::GroupEnd)
            r.endGroup();
        else
            r.skipGroup();
    }
    static void resetCharacter(Reader& r)
    {
        const CharFormat former = std::exchange(r.m_state.character, {});
        // Must follow the exchange, which empties the font too. What the former format hands on is
        // decided by afterGroup(), just as at the end of a group.
        r.selectFont(r.m_defaultFont);
        r.m_state.character = afterGroup(r.m_state.character, former);
    }

    static const std::unordered_map<std::string_view, Action>& all();
};

// Words listed here don't reach the formats in readWord(). \intbl gives the paragraph a copy of
// the row as described so far; what is described later shows only in the marks of \cell and \row.
const std::unordered_map<std::string_view, RtfActions::Action>& RtfActions::all()
{
    static const std::unordered_map<std::string_view, Action> actions = {
        {"deff", [](Reader& r) { r.m_defaultFont = r.number(); }},
        {"fonttbl", [](Reader& r) { r.readFonts(); }},
        {"colortbl", [](Reader& r) { r.m_colours = r.readColours(); }},
        {"pict", [](Reader& r) { r.readPicture(); }},

        {"plain", resetCharacter},
        {"f", [](Reader& r) { r.selectFont(r.number()); }},
        {"pard", [](Reader& r) { r.m_state.paragraph = {}; }},
        {"tx", [](Reader& r) { r.addTab(r.m_tab.kind); }},
        {"tb", [](Reader& r) { r.addTab(TabStop::Bar); }},
        {"sectd", [](Reader& r) { r.m_state.section = {}; }},
        {"sect", [](Reader& r) { r.addText(Mark::sectionEnd); }},

        {"trowd", [](Reader& r) { r.m_row = {}, r.m_cell = {}; }},
        {"cellx", endCellLook},
        {"intbl", [](Reader& r) { r.m_state.paragraph.row = r.m_row; }},
        {"cell", endInRow<u'\u0003'>},
        {"row", endInRow<u'\u0002'>},

        // of DODI books
        {"diristartlevel", startLevel},
        {"dirilink", startLink},
        {"dirilinkto", [](Reader& r) { r.readLinkTarget(); }},
        {"diriconcordanceon", startConcordance},
        {"diriconcordanceoff", [](Reader& r) { r.m_state.character.concordance = CharFormat::Ignored; }},

        // what isn't part of the text
        {"stylesheet", skip},
        {"filetbl", skip},
        {"revtbl", skip},
        {"info", skip},
        {"header", skip},
        {"headerf", skip},
        {"headerl", skip},
        {"headerr", skip},
        {"footer", skip},
        {"footerf", skip},
        {"footerl", skip},
        {"footerr", skip},
        {"nextfile", skip},
        {"template", skip},
        {"ftncn", skip},
        {"ftnsep", skip},
        {"ftnsepc", skip},
        {"aftncn", skip},
        {"aftnsep", skip},
        {"aftnsepc", skip},
        {"shppict", ignore},
        {"nonshppict", skip}, // the picture before, for older readers
    };
    return actions;
}

RtfReader::RtfReader(QByteArrayView rtf)
    : RtfGroups(rtf, namedLetters())
{
}

Document RtfReader::read()
{
    readAll();
    // The document is moved out, so a reader is good for one reading.
    return std::move(m_document);
}

void RtfReader::leaveGroup(RtfState& outer)
{
    // The chosen borders may lie in the paragraph of the state that ends here.
    m_borders = {};
    outer.character = afterGroup(outer.character, m_state.character);
}

bool RtfReader::readWord(std::string_view word)
{
    if (!m_borders.empty() && apply(word, m_borders.front())) {
        // With \box several sides are chosen: the word is applied to the first, which is then
        // copied to all. The copy is made beforehand because the first is overwritten as well.
        std::ranges::fill(m_borders, Border(m_borders.front()));
        return true;
    }
    // A word that isn't about borders ends the choice. This comes before the actions, as they may
    // reset the row, cell or paragraph in which the chosen borders lie.
    m_borders = {};
    if (const auto action = RtfActions::all().find(word); action != RtfActions::all().end()) {
        action->second(*this);
        return true;
    }
    // The order counts for words that more than one format knows: the first one takes them. False
    // means that none did.
    return apply(word, m_state.character) || apply(word, m_state.paragraph) || selectBorder(word) ||
           apply(word, m_tab) || apply(word, m_row) || applyShading(word) || apply(word, m_state.section) ||
           apply(word, m_document.format);
}

int RtfReader::number(int absent) const
{
    // Keeps damaged numbers within bounds: 99999 becomes 65535.
    return std::clamp(m_tokens.parameter(absent), -largestNumber, largestNumber);
}

template <class Format>
bool RtfReader::apply(std::string_view name, Format& format)
{
    const Word<Format>* word = findWord<Format>(name);
    if (!word)
        return false;
    const auto set = [&](auto member) {
        auto& value = format.*member;
        // A word without a number gets the value that its entry names.
        const int number = this->number(word->value);
        // A number is a place in the colour table. 0 and places behind the table's end give the
        // default colour, which is also what comes of a colour used before the table was read.
        if constexpr (std::is_same_v<decltype(member), Colour Format::*>) {
            const bool isInTable = number > 0 && static_cast<std::size_t>(number) < m_colours.size();
            value = isInTable ? m_colours[static_cast<std::size_t>(number)] : Colour();
        } else if (word->isChoice) {
            // The word itself is the choice, and a number behind it makes no difference.
            value = word->value;
        } else if constexpr (std::is_same_v<decltype(member), bool Format::*>) {
            // \b switches on and \b0 off.
            value = m_tokens.parameter(1) != 0;
        } else {
            value = number * word->unit;
        }
    };
    std::visit(set, word->member);
    return true;
}

bool RtfReader::applyShading(std::string_view word)
{
    if (!word.starts_with("cl"))
        return apply(word, m_state.paragraph.shading);
    // A cell's words are led back to those of a paragraph, with "cl" cut off, so one table of
    // words serves both.
    return apply(paragraphShading(word.substr(2)), m_cell.shading);
}

/// The borders that the next words are about lose what they were.
bool RtfReader::selectBorder(std::string_view word)
{
    const auto select = [&](const auto& sides, auto& borders) {
        const auto side = std::ranges::find(sides, word);
        if (side == sides.end())
            return false;
        // The place of the word among the sides is the place of its border, so both lists must
        // have the same order.
        m_borders = std::span(borders).subspan(static_cast<std::size_t>(side - sides.begin()), 1);
        return true;
    };
    if (word == "box")
        m_borders = m_state.paragraph.borders;
    else if (!select(paragraphSides, m_state.paragraph.borders) && !select(cellSides, m_cell.borders) &&
             !select(rowSides, m_row.borders))
        return false;
    std::ranges::fill(m_borders, Border());
    return true;
}

void RtfReader::addTab(int kind)
{
    // Kind and leader hold for one tab only: m_tab is reset as its leader is taken.
    const TabStop tab{number(), kind, std::exchange(m_tab, {}).leader};
    auto& tabs = m_state.paragraph.tabs;
    // Tabs stay sorted by position, and one at the same position goes behind those already there.
    if (tabs.size() < mostTabs)
        tabs.insert(std::ranges::upper_bound(tabs, tab.position, {}, &TabStop::position), tab);
}

/// {\fonttbl{\f0\froman Times;}{\f1\fnil Arial{\*\falt Helvetica};}}, with or without the braces around each.
void RtfReader::readFonts()
{
    // Takes the fonts beyond the limit, so that their words and names are still read but go
    // nowhere.
    FontEntry surplus;
    FontEntry* entry = &surplus;
    QString* name = nullptr;
    readGroup([&](std::string_view word) {
        if (word == "f") {
            // A number that comes again empties its former entry. \falt has no entry of its own
            // and adds to the one opened last.
            entry = m_fonts.size() < mostFonts ? &m_fonts[m_tokens.parameter(0)] : &surplus;
            *entry = {{.face = {}}};
            name = &entry->font.face;
        } else if (word == "falt") {
            name = &entry->font.alternative;
        } else if (!word.empty()) {
            return apply(word, entry->font);
        } else if (name) {
            *name += withoutMarks(m_tokens.text()).section(u';', 0, 0).trimmed();
            // One piece of text makes a name, cut off at the semicolon: "Times;" gives "Times".
            // Further text is passed over until the next \f or \falt.
            name = nullptr;
        }
        return true;
    });
    // Faces can be judged only now that their names are complete. A legacy one is replaced, and
    // its mark lets addText() convert the letters written in it.
    for (auto& [number, font] : m_fonts) {
        if (isLegacyFace(font.font.face))
            font = {{.face = ancientFace, .alternative = Font().face}, true};
    }
    // \deff stands before the font table, so the default font can be looked up only now.
    selectFont(m_defaultFont);
}

void RtfReader::selectFont(int number)
{
    auto found = m_fonts.find(number);
    // An unknown number falls back to the default font, and without that to an empty entry.
    if (found == m_fonts.end())
        found = m_fonts.find(m_defaultFont);
    const FontEntry entry = found == m_fonts.end() ? FontEntry() : found->second;
    m_state.character.font = entry.font;
    m_state.isLegacy = entry.isLegacy;
}

void RtfReader::readPicture()
{
    static constexpr std::string_view kinds[] = {"wmetafile", "dibitmap", "wbitmap", "pngblip", "jpegblip", "emfblip"};
    Picture picture;
    readGroup([&](std::string_view word) {
        // Text is the picture in hexadecimal digits, while \bin brings the bytes as they are. Both
        // may add to the same picture.
        if (word.empty())
            picture.data += QByteArray::fromHex(m_tokens.text().toLatin1());
        else if (word == "bin")
            picture.data += m_tokens.binary();
        else if (std::ranges::find(kinds, word) != std::end(kinds))
            picture.kind = QByteArray(word.data(), static_cast<qsizetype>(word.size())) +
                           (m_tokens.parameter(0) > 0 ? QByteArray::number(m_tokens.parameter(0)) : QByteArray());
        else
            return apply(word, picture);
        return true;
    });
    // Must come before addText(): the picture is found by the place of its mark, which is the
    // text's length until the mark is added.
    m_document.pictures.emplace(m_document.text.size(), std::move(picture));
    addText(Mark::picture);
}

/// {\dirilink John 3:16{\dirilinkto4 43 3:16}}
void RtfReader::readLinkTarget()
{
    // If the example above opens a document, the link covers 0 to 9, "John 3:16", with type 4 and
    // the target "43 3:16". The start is used up here, so a second target in the same link gets an
    // empty part and is dropped.
    Link link{{m_linkStart.value_or(m_document.text.size()), m_document.text.size()}, number(Link().type), {}};
    m_linkStart.reset();
    readGroup([&](std::string_view word) {
        if (word.empty())
            link.target += withoutMarks(m_tokens.text());
        return true;
    });
    if (link.text.start < link.text.end)
        m_document.links.push_back(std::move(link));
}

void RtfReader::addText(const QString& text)
{
    const CharFormat& format = m_state.character;
    // The document's language stands in where the text names none; the conversion of legacy
    // letters depends on it. Text that is already UTF-8 is left as it is, whatever its font.
    const int language = format.language != 0 ? format.language : m_document.format.language;
    m_document.append(m_state.isLegacy && !m_tokens.isUtf8() ? fromLegacyFont(static_cast<quint16>(language), text)
                                                             : text,
                      format, m_state.paragraph, m_state.section);
}

} // namespace lm::rich
