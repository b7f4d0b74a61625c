/*
 * Looks up the words of a book and where they stand, in an index that is either plain or packed
 * with Golomb codes. The constructor keeps the table of languages. From there a word's record
 * leads to its text, to the section keys right behind that, and to the places of its position
 * lists. What sections returns is what positions needs to decode one such list. Counts from the
 * file are capped, since a damaged one could be huge.
 */
#include "voldata/Concordance.h"

#include "base/CodePages.h"
#include "lmglyph/LanguageTable.h"
#include "voldata/Golomb.h"

namespace lm::dodi
{

namespace
{

constexpr quint16 shortestRecord = 12; // up to where a word's text is told

} // namespace

Concordance::Concordance(IndexFile file, int sections)
    : m_file(std::move(file))
    , m_sections(sections)
{
    const auto header = m_file.header<WordsHeader>();
    qint64 at = m_file.headerOffset() + header.size;
    m_packed = header.golomb != 0;
    // Only packed files have this number between the header and the languages, so the table begins
    // four bytes later.
    if (m_packed) {
        m_keyRange = m_file.number<quint32>(at);
        at += sizeof m_keyRange;
    }
    for (int i = 0; i < header.languages && at < m_file.size(); ++i, at += header.recordSize) {
        auto language = m_file.record<Language>(at, header.recordSize);
        // The test for a repeated id also ends the loop when recordSize is 0 and the same record
        // is read again.
        if (language.id == 0 || find(language.id))
            break; // what follows is no language
        // No more words than fit into the rest of the file: with 1000 bytes, records at 400 and 20
        // bytes each, at most 600 / 20 = 30. The lower bound of 12 also prevents a division by
        // zero.
        const qint64 room = std::max<qint64>(0, m_file.size() - language.records);
        language.words =
            quint32(std::min<qint64>(language.words, room / std::max(shortestRecord, language.recordSize)));
        m_languages.push_back(language);
    }
}

std::vector<quint16> Concordance::languages() const
{
    std::vector<quint16> ids;
    std::ranges::transform(m_languages, std::back_inserter(ids), &Language::id);
    return ids;
}

const Language* Concordance::find(quint16 language) const
{
    const auto found = std::ranges::find(m_languages, language, &Language::id);
    return found == m_languages.end() ? nullptr : &*found;
}

int Concordance::wordCount(quint16 language) const
{
    const Language* found = find(language);
    return found ? int(found->words) : 0;
}

// Doesn't check the index; callers compare it with the language's words first.
template <class Record>
Record Concordance::wordRecord(const Language& language, int index) const
{
    return m_file.record<Record>(language.records + qint64(index) * language.recordSize, language.recordSize);
}

QString Concordance::word(quint16 language, int index) const
{
    const Language* found = find(language);
    if (!found || index < 0 || quint32(index) >= found->words)
        return {};
    const qint64 text = wordRecord<Word>(*found, index).text; // at the same place in both kinds of record
    if (m_file.number<quint16>(text) > longestWord)
        return {};
    if (language == LanguageId::English)
        return fromWindows1252(m_file.text(text));
    const QByteArrayView letters = m_file.text(text, 2);
    QString word(letters.size() / 2, Qt::Uninitialized);
    qFromLittleEndian<char16_t>(letters.data(), word.size(), word.data());
    // Joins letters and separate accents where a single character exists, so that equal words
    // compare equal.
    return word.normalized(QString::NormalizationForm_C);
}

std::vector<Concordance::Section> Concordance::sections(quint16 language, int index) const
{
    const Language* found = find(language);
    if (!found || index < 0 || quint32(index) >= found->words)
        return {};
    const int letterSize = language == LanguageId::English ? 1 : 2;
    // The keys begin where the text ends, behind its two bytes of length. For a text at 1000 with
    // five letters that is 1007 in English, and 1012 in other languages, whose letters take two
    // bytes.
    const auto behindText = [&](qint64 text) { return text + 2 + m_file.text(text, letterSize).size(); };
    if (m_packed) {
        const auto word = wordRecord<GolombWord>(*found, index);
        return packedSections(word, behindText(word.text));
    }
    const auto word = wordRecord<Word>(*found, index);
    return plainSections(word, behindText(word.text));
}

std::vector<Concordance::Section> Concordance::plainSections(const Word& word, qint64 keys) const
{
    std::vector<Section> sections;
    // Keys ascend and stay below m_sections, so there can't be more of them than sections.
    const qint64 count = std::min<qint64>(qint64(word.shortKeys) + word.longKeys, m_sections);
    for (qint64 i = 0; i < count; ++i) {
        const bool isShort = i < word.shortKeys;
        // The two-byte keys come first, then those of four. With two short keys and one long, the
        // keys lie at 0, 2 and 4 from the start, their places at 0, 4 and 8 from word.positions.
        const quint32 key = isShort ? m_file.number<quint16>(keys) : m_file.number<quint32>(keys);
        keys += isShort ? 2 : 4;
        // The first key out of order or range ends the list; those before it are kept.
        if (key >= quint32(m_sections) || (!sections.empty() && key <= quint32(sections.back().key)))
            break;
        sections.push_back({int(key), m_file.number<quint32>(word.positions + 4 * i)});
    }
    return sections;
}

std::vector<Concordance::Section> Concordance::packedSections(const GolombWord& word, qint64 at) const
{
    const auto bits = [this](qint64 offset) { return m_file.bytes(offset, m_file.size()); };
    const auto keys = readGaps(bits(at), word.keys, expectedGap(m_keyRange, word.keys), -1, m_sections);

    // Of the places of the position lists, the first and the last are told, and those between them packed.
    qint64 offset = word.positions;
    // With one key, only the first place is stored. With more, the span from first to last comes
    // before it, and exchange reads it while moving the offset on. Four keys give the span at 0,
    // the first place at 4 and two packed ones from 8; the last is first + span.
    const quint32 span = word.keys > 1 ? m_file.number<quint32>(std::exchange(offset, offset + 4)) : 0;
    const auto first = m_file.number<quint32>(offset);
    std::vector<quint32> places{first};
    if (word.keys > 2) {
        const auto between =
            readGaps(bits(offset + 4), word.keys - 2, expectedGap(span, word.keys), first, m_file.size());
        places.insert(places.end(), between.begin(), between.end());
    }
    if (word.keys > 1)
        places.push_back(first + span);

    std::vector<Section> sections;
    // A list may come out short, so the shorter one decides.
    for (std::size_t i = 0; i < std::min(keys.size(), places.size()); ++i)
        sections.push_back({int(keys[i]), places[i]});
    return sections;
}

std::vector<int> Concordance::positions(quint16 language, const Section& section, int words) const
{
    const qint64 list = section.positions;
    std::vector<int> positions;
    if (m_packed) {
        const Language* found = find(language);
        const auto count = m_file.number<quint16>(list);
        // The gap comes from the stored count, not the capped one, because the numbers were packed
        // with it. The cap only ends the reading sooner.
        const quint32 gap = expectedGap(found ? found->positionBase : 0, count);
        const auto numbers =
            readGaps(m_file.bytes(list + 2, m_file.size()), std::min<quint32>(count, words), gap, -1, 0x10000);
        return {numbers.begin(), numbers.end()};
    }
    // One byte counts the one-byte positions, the next two count the two-byte ones. With 2 and 1,
    // the positions lie at 3, 4 and 5 from the start of the list.
    const int shorts = m_file.number<quint8>(list);
    const int count = std::min(shorts + m_file.number<quint16>(list + 1), words);
    qint64 at = list + 3;
    for (int i = 0; i < count && at < m_file.size(); ++i) {
        const int position = i < shorts ? m_file.number<quint8>(at) : m_file.number<quint16>(at);
        if (!positions.empty() && position <= positions.back())
            break; // no list of positions
        positions.push_back(position);
        at += i < shorts ? 1 : 2;
    }
    return positions;
}

} // namespace lm::dodi
