#pragma once

#include <QtGlobal>

// What the files of a DODI book are made of, for readers and writers alike: `b` is a ByteReader or a ByteWriter.
// Readers give each record a view of its stored size, since some books have shorter records; what is missing there is
// 0.
namespace lm::dodi
{
struct Version {
    quint16 size = 18, publisher = 0, book = 0;
    quint8 major = 2, minor = 0, edition = 1;
    quint16 translation = 0;
};
struct BlocksHeader {
    quint16 size = 16;
    quint32 blocks = 0, glossary = 0;
    quint8 packed = 1;
    quint16 recordSize = 12;
};
struct Block {
    quint32 offset = 0, textSize = 0, storedSize = 0;
};
struct SectionsHeader {
    quint16 size = 20;
    quint32 sections = 0, glossary = 0;
    quint16 recordSize = 29;
    quint32 notBible = 0, wordCounts = 0;
};
struct Section {
    quint32 parent = 0, previous = 0, next = 0, block = 0;
    qint16 ordinal = 0;
    quint8 level = 0;
    quint32 name = 0;
    quint16 sync[3] = {};
};
constexpr int longestWord = 1000; ///< what is longer is no word, but damage

struct WordsHeader {
    quint16 size = 8, languages = 0, recordSize = 16;
    quint8 golomb = 0;
};
struct Language {
    quint16 id = 0;
    quint32 words = 0, records = 0;
    quint16 recordSize = 18, positionBase = 0;
};
/// Of plain lists.
struct Word {
    quint32 longKeys = 0, text = 0;
    quint16 shortKeys = 0;
    quint32 positions = 0;
};
/// Where WordsHeader::golomb is set; the base of all key lists, a quint32, stands before the languages then.
struct GolombWord {
    quint32 keys = 0, text = 0, positions = 0;
};
struct VerseSyncHeader {
    quint16 size = 16, firstBook = 0, lastBook = 0, bookSize = 6, entrySize = 8;
};
struct VerseSyncBook {
    quint32 entries = 0;
    quint16 count = 0;
};
struct VerseEntry {
    quint16 chapter = 0, verse = 0;
    quint32 section = 0;
};
/// Of verses.idx: the sections that mention a passage. A list at 0 is none.
struct MentionsHeader {
    quint16 size = 14, books = 0, bookSize = 20, chapterSize = 16, verseSize = 6;
    quint8 golomb = 0;
    quint16 range = 0;
};
struct MentionedBook {
    quint16 number = 0, chapters = 0;
    quint32 chapterRecords = 0, itself = 0, allChapters = 0, allVerses = 0;
};
struct MentionedChapter {
    quint16 number = 0, verses = 0;
    quint32 verseRecords = 0, itself = 0, allVerses = 0;
};
struct MentionedVerse {
    quint16 number = 0;
    quint32 itself = 0;
};
struct KeysHeader {
    quint16 size = 16;
    quint32 count = 0;
    quint16 entrySize = 8;
};
struct KeyEntry {
    quint32 section = 0, text = 0;
};

template <class B>
void io(B& b, Version& r)
{
    b(r.size, r.publisher, r.book);
    b.skip(4);
    b(r.major, r.minor);
    b.skip(1);
    b(r.edition);
    b.skip(2);
    b(r.translation);
}
template <class B>
void io(B& b, BlocksHeader& r)
{
    b(r.size, r.blocks, r.glossary, r.packed);
    b.skip(1);
    b(r.recordSize);
    b.skip(2);
}
template <class B>
void io(B& b, Block& r)
{
    b(r.offset, r.textSize, r.storedSize);
}
template <class B>
void io(B& b, SectionsHeader& r)
{
    b(r.size, r.sections, r.glossary, r.recordSize, r.notBible, r.wordCounts);
}
template <class B>
void io(B& b, Section& r)
{
    b(r.parent, r.previous, r.next, r.block, r.ordinal, r.level, r.name, r.sync[0], r.sync[1], r.sync[2]);
}
template <class B>
void io(B& b, WordsHeader& r)
{
    b(r.size, r.languages, r.recordSize, r.golomb);
    b.skip(1);
}
template <class B>
void io(B& b, Language& r)
{
    b(r.id, r.words, r.records, r.recordSize, r.positionBase);
    b.skip(2);
}
template <class B>
void io(B& b, Word& r)
{
    b.skip(4);
    b(r.longKeys, r.text, r.shortKeys, r.positions);
}
template <class B>
void io(B& b, GolombWord& r)
{
    b.skip(4);
    b(r.keys, r.text, r.positions);
}
template <class B>
void io(B& b, VerseSyncBook& r)
{
    b(r.entries, r.count);
}
template <class B>
void io(B& b, VerseSyncHeader& r)
{
    b(r.size, r.firstBook, r.lastBook, r.bookSize, r.entrySize);
    b.skip(6);
}
template <class B>
void io(B& b, VerseEntry& r)
{
    b(r.chapter, r.verse, r.section);
}
template <class B>
void io(B& b, MentionsHeader& r)
{
    b(r.size, r.books, r.bookSize, r.chapterSize, r.verseSize, r.golomb, r.range);
    b.skip(1);
}
template <class B>
void io(B& b, MentionedBook& r)
{
    b(r.number, r.chapters, r.chapterRecords, r.itself, r.allChapters, r.allVerses);
}
template <class B>
void io(B& b, MentionedChapter& r)
{
    b(r.number, r.verses, r.verseRecords, r.itself, r.allVerses);
}
template <class B>
void io(B& b, MentionedVerse& r)
{
    b(r.number, r.itself);
}
template <class B>
void io(B& b, KeysHeader& r)
{
    b(r.size);
    b.skip(2);
    b(r.count, r.entrySize);
    b.skip(6);
}
template <class B>
void io(B& b, KeyEntry& r)
{
    b(r.section, r.text);
}
} // namespace lm::dodi
