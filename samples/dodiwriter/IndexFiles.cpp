/*
 * Builds the index files of a book as bytes in memory: version and header, then records of fixed
 * size, then what they point to. Places are counted from the start of a file, so the size of each
 * table is reckoned before what follows it is laid out. Sections are known by their index in
 * WrittenSections. What writeKeys() returns goes into writeSections(), so it has to run first.
 */
#include "dodiwriter/IndexFiles.h"

#include "base/Bytes.h"
#include "voldata/Golomb.h"
#include "voldata/TaggedText.h"

#include <algorithm>
#include <stdexcept>

namespace lm::dodi
{

namespace
{

// The length stands before the text in 16 bits, so 65,535 bytes are the most; more throws rather
// than write a wrong length.
void append(ByteWriter& file, const QByteArray& text)
{
    if (text.size() > 0xFFFF)
        throw std::length_error("a name is too long for the contents of a book");
    file(quint16(text.size()));
    file.bytes += text;
}

// Where the next byte will go. Taken before something is written, it is the place of that thing.
quint32 end(const ByteWriter& file)
{
    return quint32(file.bytes.size());
}

bool isAbove(const WrittenSection& a, const WrittenSection& b)
{
    return a.level < b.level;
}

} // namespace

QByteArray writeMentions(const Version& version, const Mentions& mentions, bool packed)
{
    // All lists, then the tables from the smallest to the largest, each with those below it; the books come first.
    std::map<quint16, std::map<quint16, std::vector<Mentions::const_iterator>>> books;
    // Keeps iterators into the mentions rather than copies of the lists. The maps keep books,
    // chapters and verses in rising order, with 0, the whole, first.
    for (auto mention = mentions.begin(); mention != mentions.end(); ++mention)
        books[mention->first[0]][mention->first[1]].push_back(mention);

    quint32 sections = 0;
    // One more than the highest key: if the last section mentioned is 11, this gives 12. No list
    // may be empty, as its last element is read.
    for (const auto& [passage, keys] : mentions)
        sections = std::max(sections, *keys.rbegin() + 1);
    MentionsHeader header{
        .books = quint16(books.size()), .golomb = packed, .range = quint16(std::min(sections, 0xFFFFu))};
    ByteWriter file;
    file.record(version);
    file.record(header);
    // The table of books has a known size, so the place of anything in rest is this plus its
    // offset there.
    const quint32 behindBooks = end(file) + header.books * header.bookSize;

    ByteWriter rest;
    const auto writeList = [&](const std::set<quint32>& sections) {
        const quint32 start = behindBooks + end(rest);
        const std::vector<quint32> keys(sections.begin(), sections.end());
        rest(quint32(keys.size()));
        // The expected gap is reckoned from the range in the header and the count before the list,
        // both of which a reader finds in the file. Unpacked, the keys follow as they are.
        if (packed)
            writeGaps(rest.bytes, keys, expectedGap(header.range, quint32(keys.size())), -1);
        else
            std::ranges::for_each(keys, [&](quint32 key) { rest(key); });
        return start;
    };
    for (const auto& [bookNumber, chapters] : books) {
        MentionedBook book{.number = bookNumber};
        ByteWriter chapterRecords;
        for (const auto& [chapterNumber, verses] : chapters) {
            MentionedChapter chapter{.number = chapterNumber};
            ByteWriter verseRecords;
            for (const auto& mention : verses) {
                const quint32 list = writeList(mention->second);
                // Zeros tell whom a list belongs to: {45, 0, 0} to the book, {45, 8, 0} to the
                // chapter, and {45, 8, 28} gets a verse record.
                if (chapterNumber == 0)
                    book.itself = list;
                else if (mention->first[2] == 0)
                    chapter.itself = list;
                else
                    verseRecords.record(MentionedVerse{mention->first[2], list});
            }
            // Chapter 0 stands for the book itself, whose list is noted above, so it gets no
            // record.
            if (chapterNumber == 0)
                continue;
            chapter.verses = quint16(verseRecords.bytes.size() / header.verseSize);
            // The lists of these verses are in rest already, so the records land behind them, and
            // this place must be noted before they are added. The chapters of a book follow in the
            // same way.
            chapter.verseRecords = behindBooks + end(rest);
            rest.bytes += verseRecords.bytes;
            chapterRecords.record(chapter);
        }
        book.chapters = quint16(chapterRecords.bytes.size() / header.chapterSize);
        book.chapterRecords = behindBooks + end(rest);
        rest.bytes += chapterRecords.bytes;
        file.record(book);
    }
    return file.bytes + rest.bytes;
}

QByteArray writeVerses(const Version& version, const WrittenSections& sections)
{
    // A verse's own section rather than that of its chapter or book.
    std::map<Passage, quint32> verses;
    for (quint32 key = 0; key < sections.size(); ++key) {
        if (sections[key].verse[0] == 0)
            continue;
        // The first section of a verse stays unless a later one lies deeper: a section on level 3
        // replaces one on level 2, but another on level 3 doesn't.
        quint32& leadsTo = verses.try_emplace(sections[key].verse, key).first->second;
        if (isAbove(sections[leadsTo], sections[key]))
            leadsTo = key;
    }

    VerseSyncHeader header;
    // Without verses, 1 and 0 make a table of no books, and the loop below doesn't run.
    header.firstBook = verses.empty() ? 1 : verses.begin()->first[0];
    header.lastBook = verses.empty() ? 0 : verses.rbegin()->first[0];
    ByteWriter file;
    file.record(version);
    file.record(header);
    // Every book from the first to the last has a record, even one without verses: 40 to 66 make
    // 27.
    const quint32 entries = end(file) + quint32(header.lastBook - header.firstBook + 1) * header.bookSize;
    ByteWriter list;
    for (quint16 book = header.firstBook; book <= header.lastBook; ++book) {
        VerseSyncBook record{.entries = entries + end(list)};
        for (auto verse = verses.lower_bound({book, 0, 0}); verse != verses.end() && verse->first[0] == book; ++verse) {
            list.record(VerseEntry{verse->first[1], verse->first[2], verse->second});
            ++record.count;
        }
        if (record.count == 0)
            record.entries = 0;
        file.record(record);
    }
    return file.bytes + list.bytes;
}

WrittenKeys writeKeys(const Version& version, const WrittenSections& sections)
{
    // Sorted as readers look for them: byte by byte, whatever the case of A to Z.
    std::vector<std::tuple<QByteArray, quint32, QByteArray>> keys;
    for (quint32 key = 0; key < sections.size(); ++key) {
        for (const QString& word : sections[key].syncKeys) {
            const QByteArray text = LangToTaggedString(word);
            // Sorted by the folded text, then by section, so a key that two sections share gives
            // two entries in the order of the sections. The text itself is kept as it was spelt.
            keys.emplace_back(text.toLower(), key, text);
        }
    }
    std::ranges::sort(keys);

    KeysHeader header{.count = quint32(keys.size())};
    ByteWriter file;
    file.record(version);
    file.record(header);
    const quint32 texts = end(file) + header.count * header.entrySize;
    ByteWriter list;
    WrittenKeys written;
    for (const auto& [folded, section, text] : keys) {
        // Only a section's first key is noted for writeSections(); the others just lead to it.
        if (text == LangToTaggedString(sections[section].syncKeys.front()))
            written.texts[section] = texts + end(list);
        file.record(KeyEntry{section, texts + end(list)});
        append(list, text);
    }
    written.file = file.bytes + list.bytes;
    return written;
}

QByteArray writeSections(const Version& version, const WrittenSections& sections, quint32 glossary,
                         const WrittenKeys& keys)
{
    SectionsHeader header{.sections = quint32(sections.size()) - glossary, .glossary = glossary};
    const quint32 first = version.size + header.size;
    const quint32 names = first + quint32(sections.size()) * header.recordSize;
    const auto offset = [&](quint32 key) { return first + key * header.recordSize; };

    // Made all at once, because a record's next is filled in later, when the following section of
    // its level turns up.
    std::vector<Section> records(sections.size());
    std::vector<quint32> path; // the last section of each level above
    ByteWriter texts;
    for (quint32 key = 0; key < sections.size(); ++key) {
        const WrittenSection& section = sections[key];
        Section& record = records[key];
        // The glossary starts here; its entries must not hang below the last sections of the book.
        if (key == header.sections)
            path.clear();
        quint32 previous = key;
        // Leaves the parent on top of the path; the last one taken off is the candidate for
        // previous. With levels 1, 2, 3, 3, 2 the fifth section takes off the fourth and the
        // second, and is linked to the second. With 1, 3, 2 the levels differ, so nothing is
        // linked.
        for (; !path.empty() && sections[path.back()].level >= section.level; path.pop_back())
            previous = path.back();
        if (previous != key && sections[previous].level == section.level) {
            record.previous = offset(previous);
            records[previous].next = offset(key);
        }
        // No record stands at place 0, so 0 can mean that there is no parent.
        record.parent = path.empty() ? 0 : offset(path.back());
        path.push_back(key);

        record.block = quint32(section.block);
        record.ordinal = qint16(section.ordinal);
        record.level = quint8(section.level);
        record.name = names + end(texts);
        append(texts, LangToTaggedString(section.name));
        std::ranges::copy(section.verse, record.sync);
        if (const auto text = keys.texts.find(key); text != keys.texts.end()) {
            // A section with a key holds the place of its text instead of a verse, low half first:
            // 0x12345 becomes 0x2345 and 0x1.
            record.sync[0] = quint16(text->second);
            record.sync[1] = quint16(text->second >> 16);
        }
    }

    header.notBible = names + end(texts);
    for (quint32 key = 0; key < header.sections; ++key) {
        if (sections[key].verse[0] == 0)
            texts(quint16(key));
    }
    header.wordCounts = names + end(texts);
    // One count for each section, in order, without the glossary. Without the limit a count of
    // 65,536 would become 0.
    for (quint32 key = 0; key < header.sections; ++key)
        texts(quint16(std::min(sections[key].wordCount, 0xFFFF)));

    ByteWriter file;
    file.record(version);
    // Written only now, since the places of the last two lists became known on the way.
    file.record(header);
    for (const Section& record : records)
        file.record(record);
    return file.bytes + texts.bytes;
}

} // namespace lm::dodi
