/*
 * Collects the words of a book by language and lays them out as one block of bytes. add files each
 * occurrence under the word's small letters; bytes then writes the header, the language records,
 * the word records and last the lists that these point to. Since the records hold offsets from the
 * start of the file, their total size is worked out before the first list is written. Lists writes
 * the data of one word at a time and hands back its record, either packed as Golomb-coded gaps or
 * with plain short and long numbers.
 */
#include "dodiwriter/ConcordanceWriter.h"

#include "base/Bytes.h"
#include "lmglyph/LanguageTable.h"
#include "lmglyph/WordOrder.h"
#include "voldata/Golomb.h"
#include "voldata/Records.h"
#include "voldata/TaggedText.h"

#include <stdexcept>

namespace lm
{

namespace
{

// The order here is the order in the file, since m_languages is sorted by the index in this array.
// A language must be listed before add is called with it.
constexpr quint16 languages[] = {LanguageId::English, LanguageId::Greek, LanguageId::Hebrew, LanguageId::Lemma,
                                 LanguageId::Morphology};

// Used to pack the positions and also written as positionBase, so the file itself tells which
// value they were packed with.
constexpr quint16 positionRange = 40; // words in a verse, or so

/// As the file holds it: accents of Greek and points of Hebrew stand behind their letters.
QString storedForm(quint16 language, const QString& word)
{
    return word.normalized(language == LanguageId::English ? QString::NormalizationForm_C
                                                           : QString::NormalizationForm_D);
}

QString smallLetters(QString word)
{
    for (QChar& c : word) {
        // Only these letters: "É" and "é" remain two words.
        if (c >= u'A' && c <= u'Z')
            c = QChar(c.unicode() + 0x20);
    }
    return word;
}

void appendText(ByteWriter& file, quint16 language, const QString& text)
{
    // Measured after storedForm, so in Greek and Hebrew accents and points count as characters of
    // their own.
    if (text.size() > dodi::longestWord)
        throw std::length_error("a word is too long for the concordance");
    file(quint16(text.size()));
    if (language == LanguageId::English) {
        file.bytes += toPlainBytes(text);
        return;
    }
    for (const QChar c : text)
        file(quint16(c.unicode()));
}

} // namespace

void ConcordanceWriter::add(quint16 language, const QString& word, quint32 section, quint16 position)
{
    const int place = int(std::ranges::find(languages, language) - std::begin(languages));
    const QString text = storedForm(language, word);
    // "The" and "the" share the entry "the". Small letters have higher codes than capitals, so the
    // greater of two spellings is the one with the small letter.
    Word& entry = m_languages[place][smallLetters(text)];
    // "the" rather than "The", but "Abraham".
    entry.text = std::max(entry.text, text);
    // Compares with the last place only. This relies on words coming in the order of the text,
    // which also keeps sections and positions ascending, as the lists need them.
    if (entry.places.empty() || entry.places.back().section != section)
        entry.places.push_back({section, {}});
    entry.places.back().positions.push_back(position);
}

/// The texts of the words and their lists, in either coding.
class ConcordanceWriter::Lists
{
public:
    // The offset is where the first byte of these lists will stand in the file; end() adds it to
    // what has been written so far.
    Lists(quint32 offset, quint32 sections, bool packed)
        : m_offset(offset)
        , m_sections(sections)
        , m_packed(packed)
    {
    }

    const QByteArray& bytes() const { return m_file.bytes; }

    /// Returns the word's record.
    QByteArray add(quint16 language, const Word& word)
    {
        std::vector<quint32> keys;
        std::vector<quint32> lists;
        for (const Place& place : word.places) {
            keys.push_back(place.section);
            // Noted before the positions are written, so that it points to their start.
            lists.push_back(end());
            addPositions(place.positions);
        }
        ByteWriter record;
        if (m_packed) {
            // The positions field points to the places of the lists, written next, not to the
            // positions themselves, which are already in the file.
            dodi::GolombWord entry{.keys = quint32(keys.size()), .positions = end()};
            addPlacesOfLists(lists);
            entry.text = end();
            appendText(m_file, language, word.text);
            // Starts from -1, the value before the first possible section, 0.
            dodi::writeGaps(m_file.bytes, keys, dodi::expectedGap(m_sections, entry.keys), -1);
            record.record(entry);
            // Fills the record up to the one size that bytes counts with for both codings.
            record.skip(2);
        } else {
            // Sections below 0x10000 take two bytes, the others four. The number of short ones
            // must itself fit two bytes: if all sections from 0 to 65535 occur, 65535 are short
            // and the last is written long.
            const auto firstLong = std::ranges::lower_bound(keys, 0x10000u);
            const auto shorts = std::min<std::ptrdiff_t>(firstLong - keys.begin(), 0xFFFF);
            dodi::Word entry{
                .longKeys = quint32(keys.size() - shorts), .shortKeys = quint16(shorts), .positions = end()};
            for (const quint32 list : lists)
                m_file(list);
            entry.text = end();
            appendText(m_file, language, word.text);
            for (std::size_t i = 0; i < keys.size(); ++i)
                i < std::size_t(shorts) ? m_file(quint16(keys[i])) : m_file(keys[i]);
            record.record(entry);
        }
        return record.bytes;
    }

private:
    quint32 end() const { return m_offset + quint32(m_file.bytes.size()); }

    void addPositions(const std::vector<quint32>& positions)
    {
        if (m_packed) {
            m_file(quint16(positions.size()));
            dodi::writeGaps(m_file.bytes, positions, dodi::expectedGap(positionRange, quint32(positions.size())), -1);
            return;
        }
        // The same split for positions, one byte or two, with at most 255 short ones. Positions 0
        // to 255 thus give 255 short and one long.
        const auto shorts =
            std::min<std::ptrdiff_t>(std::ranges::lower_bound(positions, 0x100u) - positions.begin(), 0xFF);
        m_file(quint8(shorts), quint16(positions.size() - shorts));
        for (std::size_t i = 0; i < positions.size(); ++i)
            i < std::size_t(shorts) ? m_file(quint8(positions[i])) : m_file(quint16(positions[i]));
    }

    // The last list isn't written, as it follows from the first and the span. Lists at 100, 110
    // and 130 give the span 30, the first place 100, and the gap from there to 110. A single list
    // needs only its place. The argument is never empty, since add gives every word a place.
    void addPlacesOfLists(const std::vector<quint32>& lists)
    {
        const quint32 span = lists.back() - lists.front();
        if (lists.size() > 1)
            m_file(span);
        m_file(lists.front());
        if (lists.size() > 2) {
            dodi::writeGaps(m_file.bytes, std::span(lists).subspan(1, lists.size() - 2),
                            dodi::expectedGap(span, quint32(lists.size())), lists.front());
        }
    }

    ByteWriter m_file;
    const quint32 m_offset;
    const quint32 m_sections;
    const bool m_packed;
};

QByteArray ConcordanceWriter::bytes(quint32 offset, quint32 sections, bool packed) const
{
    dodi::WordsHeader header{.languages = quint16(m_languages.size()), .golomb = packed};
    // The word records begin behind the header, the number of sections if packed, and one record
    // for each language.
    quint32 records =
        offset + header.size + quint32(packed ? sizeof sections : 0) + header.languages * header.recordSize;
    quint32 words = 0;
    for (const auto& [place, entries] : m_languages)
        words += quint32(entries.size());

    ByteWriter start;
    start.record(header);
    if (packed)
        start(sections);
    QByteArray table;
    // The lists begin behind the word records of all languages, so the words had to be counted
    // first.
    Lists lists(records + words * dodi::Language().recordSize, sections, packed);
    for (const auto& [place, entries] : m_languages) {
        const quint16 language = languages[place];
        dodi::Language entry{
            .id = language, .words = quint32(entries.size()), .records = records, .positionBase = positionRange};
        start.record(entry);
        // Moves on to where the word records of the next language begin.
        records += entry.words * entry.recordSize;

        // A hash has no order of its own. Words are sorted by their key for the language, and
        // those with equal keys by their small letters, which are unique, so the pointers are
        // never compared.
        std::vector<std::pair<std::pair<QString, QString>, const Word*>> sorted;
        for (auto word = entries.begin(); word != entries.end(); ++word)
            sorted.push_back({{concordanceKey(language, word->text), word.key()}, &*word});
        std::ranges::sort(sorted);
        for (const auto& [key, word] : sorted)
            table += lists.add(language, *word);
    }
    // Must keep the order from which the offsets were reckoned.
    return start.bytes + table + lists.bytes();
}

} // namespace lm
