/*
 * Tells which sections mention a passage, by going down through sorted records of books, their
 * chapters and their verses. The records hold offsets of lists of section keys, which list reads
 * in one of two forms, as the header says. sections picks a single list, allSections merges those
 * of a whole book or chapter. Counts and offsets come straight from the file, so table, all and
 * list bound them, and a passage that isn't found ends as an empty list.
 */
#include "voldata/MentionsIndex.h"

#include "voldata/Golomb.h"

#include <algorithm>
#include <ranges>
#include <set>

namespace lm::dodi
{

// The header is read from m_file, as the parameter has been moved from by then; so m_file has to
// stay declared before m_header.
MentionsIndex::MentionsIndex(IndexFile file, int sections)
    : m_file(std::move(file))
    , m_header(m_file.header<MentionsHeader>())
    , m_sections(sections)
{
}

template <class Record>
MentionsIndex::Table<Record> MentionsIndex::table(qint64 start, int recordSize, int count) const
{
    // A record size of 0 counts as 1, so nothing is divided by 0. A start behind the end of the
    // file leaves room for no records.
    const qint64 room = std::max<qint64>(0, m_file.size() - start) / std::max(1, recordSize);
    return {start, recordSize, int(std::min<qint64>(count, room))};
}

MentionsIndex::Table<MentionedBook> MentionsIndex::books() const
{
    return table<MentionedBook>(m_file.headerOffset() + m_header.size, m_header.bookSize, m_header.books);
}

MentionsIndex::Table<MentionedChapter> MentionsIndex::chapters(const MentionedBook& book) const
{
    return table<MentionedChapter>(book.chapterRecords, m_header.chapterSize, book.chapters);
}

MentionsIndex::Table<MentionedVerse> MentionsIndex::verses(const MentionedChapter& chapter) const
{
    return table<MentionedVerse>(chapter.verseRecords, m_header.verseSize, chapter.verses);
}

template <class Record>
Record MentionsIndex::record(const Table<Record>& table, int index) const
{
    return m_file.record<Record>(table.start + qint64(index) * table.recordSize, table.recordSize);
}

template <class Record>
Record MentionsIndex::find(const Table<Record>& table, int number) const
{
    const auto all = std::views::iota(0, table.count);
    // Reads just the records that the binary search touches; they have to ascend by number.
    const auto at = std::ranges::lower_bound(all, number, {}, [&](int i) { return int(record(table, i).number); });
    const Record found = at == all.end() ? Record() : record(table, *at);
    // The search gives the first number that isn't lower, which may be another one: among 4 and 7,
    // looking for 5 finds 7.
    return found.number == number ? found : Record();
}

template <class Record>
std::vector<Record> MentionsIndex::all(const Table<Record>& table) const
{
    std::vector<Record> records;
    for (int i = 0; i < table.count; ++i) {
        const Record next = record(table, i);
        if (!records.empty() && next.number <= records.back().number)
            break; // damaged: what follows may be anything, and a lot of it
        records.push_back(next);
    }
    return records;
}

std::vector<int> MentionsIndex::list(quint32 offset) const
{
    if (offset == 0)
        return {};
    const auto count = m_file.number<quint32>(offset);
    if (m_header.golomb != 0) {
        // Starting from -1 lets section 0 be in the list. The size may reach beyond the file, as
        // bytes cuts it off there; count ends the list.
        const auto keys = readGaps(m_file.bytes(offset + 4, m_file.size()), count, expectedGap(m_header.range, count),
                                   -1, m_sections);
        return {keys.begin(), keys.end()};
    }
    std::vector<int> keys;
    for (qint64 at = offset + 4; keys.size() < count && at < m_file.size(); at += 4) {
        const auto key = m_file.number<quint32>(at);
        // Keys have to ascend and lie within the book's sections. The first that doesn't ends the
        // list, and those before it are kept.
        if (key >= quint32(m_sections) || (!keys.empty() && int(key) <= keys.back()))
            break;
        keys.push_back(int(key));
    }
    return keys;
}

std::vector<int> MentionsIndex::sections(int bookNumber, int chapterNumber, int verse, cMention mention) const
{
    const MentionedBook book = find(books(), bookNumber);
    // Chapter 0 asks for the book as a whole, and verse 0 further down for the chapter as a whole.
    // A book that isn't found has no chapters, so the searches below find nothing either.
    if (chapterNumber == 0) {
        return list(mention == cMention::Itself        ? book.itself
                    : mention == cMention::AllChapters ? book.allChapters
                                                       : book.allVerses);
    }
    const MentionedChapter chapter = find(chapters(book), chapterNumber);
    // A chapter has no list for AllChapters, which gets allVerses here.
    if (verse == 0)
        return list(mention == cMention::Itself ? chapter.itself : chapter.allVerses);
    // For a single verse, mention makes no difference.
    return list(find(verses(chapter), verse).itself);
}

std::vector<int> MentionsIndex::allSections(int bookNumber, int chapterNumber) const
{
    // Puts the keys in order and keeps one of those that several lists share.
    std::set<int> sections;
    const auto add = [&](std::initializer_list<quint32> lists) {
        for (const quint32 offset : lists)
            std::ranges::copy(list(offset), std::inserter(sections, sections.end()));
    };
    const auto addChapter = [&](const MentionedChapter& chapter) {
        add({chapter.itself, chapter.allVerses});
        for (const MentionedVerse& verse : all(verses(chapter)))
            add({verse.itself});
    };
    const MentionedBook book = find(books(), bookNumber);
    if (chapterNumber != 0) {
        // The book's own lists stay out when a chapter is asked for.
        addChapter(find(chapters(book), chapterNumber));
    } else {
        add({book.itself, book.allChapters, book.allVerses});
        for (const MentionedChapter& chapter : all(chapters(book)))
            addChapter(chapter);
    }
    return {sections.begin(), sections.end()};
}

} // namespace lm::dodi
