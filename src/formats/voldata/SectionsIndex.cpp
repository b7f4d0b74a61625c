/*
 * Checks once that all records fit into the file, then reads them by key when asked. Links between
 * records are stored as file offsets; linked turns them into keys and drops those that lead the
 * wrong way, so following parents or next sections comes to an end. The constructor also notes
 * where each block starts, from which entry tells the first and last key of a block.
 */
#include "voldata/SectionsIndex.h"

#include "base/SafeFile.h"
#include "voldata/TaggedText.h"

#include <algorithm>

namespace lm::dodi
{

SectionsIndex::SectionsIndex(const QString& folder, const Version& book, bool hasVerses)
    : m_file(folder, QStringLiteral("sections.idx"), book)
    , m_header(m_file.header<SectionsHeader>())
    , m_records(m_file.headerOffset() + m_header.size)
    , m_hasVerses(hasVerses)
{
    if (!m_file)
        return;
    const qint64 entries = qint64(m_header.sections) + m_header.glossary;
    // Reading by key relies on this, and linked divides by the record size.
    if (m_header.recordSize == 0 || m_records + entries * m_header.recordSize > m_file.size())
        throw FileError(folder, QStringLiteral("the contents of this book are damaged"));
    m_sections = int(m_header.sections);
    m_entries = int(entries);

    for (int key = 0; key < m_entries; ++key) {
        if (key == 0 || record(key).block != record(key - 1).block)
            m_blockStarts.push_back(key);
    }
    // Closes the last block: entries in blocks 0, 0, 1, 1, 1 give the starts 0, 2, 5.
    m_blockStarts.push_back(m_entries);
}

Section SectionsIndex::record(int key) const
{
    return m_file.record<Section>(m_records + qint64(key) * m_header.recordSize, m_header.recordSize);
}

int SectionsIndex::linked(quint32 link, int first, int end) const
{
    // With records of 29 bytes from offset 38, link 96 leads to key 58 / 29 = 2.
    const qint64 key = link == 0 ? -1 : (link - m_records) / m_header.recordSize;
    return key >= first && key < end ? int(key) : -1;
}

std::optional<cSectionsData> SectionsIndex::entry(int key) const
{
    if (!hasEntry(key))
        return {};
    const Section section = record(key);
    // The start of the block behind this one, or the closing entry. With starts 0, 2, 5, key 3
    // finds 5: its block runs from 2 to 5 - 1 = 4.
    const auto blockEnd = std::ranges::upper_bound(m_blockStarts, key);
    cSectionsData data;
    data.key = key;
    data.parent = linked(section.parent, 0, key);
    data.previous = linked(section.previous, 0, key);
    // The next of a section has to be a section too, so it can't lead into the glossary.
    data.next = linked(section.next, key + 1, key < m_sections ? m_sections : m_entries);
    // In reading order a first child stands right behind its parent, at a deeper level.
    data.child = key + 1 < m_sections && record(key + 1).level > section.level ? key + 1 : -1;
    data.level = section.level;
    data.block = int(section.block);
    data.firstOfBlock = *std::prev(blockEnd);
    data.lastOfBlock = *blockEnd - 1;
    if (section.name != 0)
        data.name = TaggedStringToLang(m_file.text(section.name));
    if (m_hasVerses)
        std::ranges::copy(section.sync, data.verse.begin());
    return data;
}

std::optional<int> SectionsIndex::wordCount(int key) const
{
    const qint64 at = m_header.wordCounts + 2 * qint64(key);
    // Just sections have a count, two bytes each; entries of the glossary have none.
    if (key < 0 || key >= m_sections || m_header.wordCounts == 0 || at + 2 > m_file.size())
        return {};
    return m_file.number<quint16>(at);
}

/// Their list ends where the word counts start.
std::vector<int> SectionsIndex::notBible() const
{
    std::vector<int> keys;
    // Where a book has no word counts, this is 0 and the result is empty.
    const qint64 end = std::min<qint64>(m_header.wordCounts, m_file.size());
    for (qint64 at = m_header.notBible; m_header.notBible != 0 && at + 2 <= end; at += 2) {
        const int key = m_file.number<quint16>(at);
        if (key < m_sections)
            keys.push_back(key);
    }
    return keys;
}

} // namespace lm::dodi
