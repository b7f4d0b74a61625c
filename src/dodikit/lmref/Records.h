#pragma once

#include <QtGlobal>

// The files of Bible references, for their reader and for the program that makes them: see base/Bytes.h.
namespace lm::reference
{

constexpr quint16 formatVersion = 10;
constexpr char versesSignature[] = "Lanternist Bible Reference Conversion File\x1A";
constexpr char translationsSignature[] = "Lanternist Bible Translation Data File\x1A";
constexpr int longestTranslationName = 10;
constexpr int booksOfTranslation = 256;

/// Of LMBREF.DAT, behind the signature.
struct VersesHeader {
    quint16 version = formatVersion, books = 0, chapters = 0;
    quint32 bookTable = 0;
};
/// Chapters are called by their numbers when all of them are below `numbered`, and verses as well.
struct Book {
    quint16 chapters = 0, numbered = 0;
    quint32 chapterTable = 0;
};
struct Chapter {
    quint16 verses = 0, numbered = 0;
    quint64 label = 0;      ///< eight letters
    quint32 verseTable = 0; ///< 0 when there is nothing to say about them
};
struct Verse {
    quint16 aliases = 0;
    quint32 aliasList = 0;
    quint16 nearAliases = 0;
    quint32 nearAliasList = 0;
    quint64 label = 0;
};

/// Of LMTRANS.DAT, behind the signature. A translation has the place of each book, and the book at each place.
struct TranslationsHeader {
    quint32 version = formatVersion, translations = 0, names = 0;
    quint16 count = 0, books = booksOfTranslation;
};

template <class B>
void io(B& b, VersesHeader& r)
{
    b.skip(6);
    b(r.version, r.books, r.chapters);
    b.skip(4);
    b(r.bookTable);
    b.skip(4);
}
template <class B>
void io(B& b, Book& r)
{
    b(r.chapters, r.numbered, r.chapterTable);
}
template <class B>
void io(B& b, Chapter& r)
{
    b(r.verses, r.numbered, r.label, r.verseTable);
}
template <class B>
void io(B& b, Verse& r)
{
    b(r.aliases);
    b.skip(2);
    b(r.aliasList, r.nearAliases);
    b.skip(2);
    b(r.nearAliasList, r.label);
}
template <class B>
void io(B& b, TranslationsHeader& r)
{
    b(r.version, r.translations, r.names, r.count, r.books);
}

} // namespace lm::reference
