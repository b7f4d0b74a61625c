/*
 * Reads the table of books, chapters and verses once, in the constructor, and answers from memory
 * afterwards. The private chapter() and verse() check numbers against what was read, and the
 * public methods build on them, so a place outside the table ends in 0, an empty label or an empty
 * list. Labels are turned back into numbers by trying them in turn, and the aliases of verses are
 * gathered into those of chapters and books.
 */
#include "lmref/BibleReference.h"

#include "base/Bytes.h"
#include "base/SafeFile.h"
#include "lmref/Records.h"

#include <algorithm>

namespace lm
{

namespace
{

// The offset counts from the start of the bytes, as each call makes its own reader.
template <class Record>
Record recordAt(QByteArrayView bytes, qint64 offset)
{
    Record record;
    ByteReader reader(bytes);
    reader.skip(offset);
    io(reader, record);
    return record;
}

// The first character is in the lowest byte and a zero byte ends the text: 0x6231 gives "1b", and
// 0 an empty label.
QString labelText(quint64 label)
{
    QString text;
    for (; label % 0x100 != 0; label /= 0x100)
        text += QLatin1Char(char(label));
    return text;
}

/// The number that has the label. Zeros before a number say nothing.
template <class LabelOf>
int findLabel(QStringView label, int count, LabelOf labelOf)
{
    // The last character stays, so "007" becomes "7" but "0" remains "0".
    while (label.size() > 1 && label[0] == u'0')
        label = label.sliced(1);
    // Numbers start at 1, which leaves 0 to say that nothing fits. If two have the same label, the
    // lower number wins.
    for (int i = 1; i <= count; ++i) {
        if (label.compare(labelOf(i), Qt::CaseInsensitive) == 0)
            return i;
    }
    return 0;
}

std::vector<cBibleReference> readAliases(QByteArrayView bytes, qint64 offset, int count)
{
    std::vector<cBibleReference> aliases;
    // An alias takes six bytes: book, chapter and verse. One that would pass the end isn't read,
    // so a count of 2 with 10 bytes left gives one alias.
    for (int i = 0; i < count && offset + 6 <= bytes.size(); ++i, offset += 6) {
        aliases.push_back({numberAt<quint16>(bytes, offset), numberAt<quint16>(bytes, offset + 2),
                           numberAt<quint16>(bytes, offset + 4)});
    }
    return aliases;
}

} // namespace

BibleVerses::BibleVerses(const QString& path)
{
    const QByteArray bytes = readFile(path);
    const QByteArrayView signature(reference::versesSignature, sizeof reference::versesSignature);
    const auto header = recordAt<reference::VersesHeader>(bytes, signature.size());
    if (!bytes.startsWith(signature) || header.version != reference::formatVersion)
        throw FileError(path, QStringLiteral("this is no table of Bible verses"));

    qint64 chapters = 0;
    for (int i = 0; i < header.books; ++i) {
        const auto book = recordAt<reference::Book>(bytes, header.bookTable + 8 * i);
        // The sum is tested before the book gets its chapters, so a count beyond the header's
        // total allocates nothing. The loop then ends with a sum that is too large, and the test
        // behind it throws.
        chapters += book.chapterTable == 0 ? 0 : book.chapters;
        if (chapters > header.chapters)
            break;
        // A book without a table still takes its place, with no chapters; otherwise the books
        // behind it would get wrong numbers.
        Book& read = m_books.emplace_back(book.chapterTable == 0 ? 0 : book.chapters);
        for (std::size_t c = 0; c < read.size(); ++c) {
            const auto chapter = recordAt<reference::Chapter>(bytes, book.chapterTable + 16 * c);
            // This count is kept even if fewer verse records can be read; verses without one are
            // then called by their numbers.
            read[c].verseCount = chapter.verses;
            // Stored labels matter only if some chapters aren't called by their numbers; the same
            // holds for verses below.
            read[c].label = book.numbered == book.chapters ? QString::number(c + 1) : labelText(chapter.label);
            // Limits the verses to whole records of 24 bytes that fit behind the table's start:
            // 100 bytes have room for 4, whatever the count says.
            const qint64 room = chapter.verseTable == 0 ? 0 : std::max<qint64>(0, bytes.size() - chapter.verseTable);
            read[c].verses.resize(std::min<qint64>(chapter.verses, room / 24));
            for (std::size_t v = 0; v < read[c].verses.size(); ++v) {
                const auto verse = recordAt<reference::Verse>(bytes, chapter.verseTable + 24 * v);
                read[c].verses[v] = {chapter.numbered == chapter.verses ? QString::number(v + 1)
                                                                        : labelText(verse.label),
                                     readAliases(bytes, verse.aliasList, verse.aliases),
                                     readAliases(bytes, verse.nearAliasList, verse.nearAliases)};
            }
        }
    }
    if (chapters != header.chapters)
        throw FileError(path, QStringLiteral("the table of Bible verses is damaged"));
}

// Null when the chapter isn't there. A missing book counts 0 chapters, so the comparison guards
// both indexes. The pointer goes into m_books and holds as long as this object does.
const BibleVerses::Chapter* BibleVerses::chapter(int book, int chapter) const
{
    return chapter > 0 && chapter <= ChaptersInBook(book) ? &m_books[book - 1][chapter - 1] : nullptr;
}

// Null doesn't mean that the chapter lacks the verse: it may be counted without having a record.
const BibleVerses::Verse* BibleVerses::verse(const cBibleReference& verse) const
{
    const Chapter* in = chapter(verse.book, verse.chapter);
    return in && verse.verse > 0 && std::size_t(verse.verse) <= in->verses.size() ? &in->verses[verse.verse - 1]
                                                                                  : nullptr;
}

int BibleVerses::ChaptersInBook(int book) const
{
    return book > 0 && book <= GetNumberOfBooks() ? int(m_books[book - 1].size()) : 0;
}

int BibleVerses::VersesInChapter(int book, int number) const
{
    const Chapter* found = chapter(book, number);
    return found ? found->verseCount : 0;
}

// Stays in the book: behind its last chapter there is nothing. A chapter alone, with verse 0,
// leads to its verse 1, and a book alone to 1:1.
std::optional<cBibleReference> BibleVerses::GetNextVerse(const cBibleReference& verse) const
{
    if (verse.verse < VersesInChapter(verse.book, verse.chapter))
        return cBibleReference{verse.book, verse.chapter, verse.verse + 1};
    if (verse.chapter < ChaptersInBook(verse.book))
        return cBibleReference{verse.book, verse.chapter + 1, 1};
    return {};
}

QString BibleVerses::GetLabelForChapter(int book, int number) const
{
    const Chapter* found = chapter(book, number);
    return found ? found->label : QString();
}

QString BibleVerses::GetLabelForVerse(const cBibleReference& place) const
{
    // A record's label counts even when it is empty; the number steps in only where there is no
    // record.
    if (const Verse* found = verse(place))
        return found->label;
    const bool isNumbered = place.verse > 0 && place.verse <= VersesInChapter(place.book, place.chapter);
    return isNumbered ? QString::number(place.verse) : QString();
}

int BibleVerses::GetChapterIDForLabel(int book, QStringView label) const
{
    return findLabel(label, ChaptersInBook(book), [&](int chapter) { return GetLabelForChapter(book, chapter); });
}

// Goes through GetLabelForVerse, so verses without a record are found by their numbers.
int BibleVerses::GetVerseIDForLabel(int book, int chapter, QStringView label) const
{
    return findLabel(label, VersesInChapter(book, chapter), [&](int verse) {
        return GetLabelForVerse({book, chapter, verse});
    });
}

std::vector<cBibleReference> BibleVerses::GetListOfAliases(const cBibleReference& place, bool near) const
{
    const Verse* found = verse(place);
    std::vector<cBibleReference> aliases = found ? found->aliases : std::vector<cBibleReference>();
    // The exact places come first; a place that is in both lists is given twice.
    if (found && near)
        aliases.insert(aliases.end(), found->nearAliases.begin(), found->nearAliases.end());
    return aliases;
}

std::vector<cBibleReference> BibleVerses::GetSimilarChapters(int book, int chapter) const
{
    std::vector<cBibleReference> chapters;
    for (int verse = 1; verse <= VersesInChapter(book, chapter); ++verse) {
        for (const cBibleReference& alias : GetListOfAliases({book, chapter, verse})) {
            // Verse 0 makes aliases in the same chapter equal, so each chapter is listed once, in
            // the order they are met. The chapter asked about isn't left out if an alias leads to
            // it.
            const cBibleReference other{alias.book, alias.chapter, 0};
            if (std::ranges::find(chapters, other) == chapters.end())
                chapters.push_back(other);
        }
    }
    return chapters;
}

// Goes through all verses of the book on each call, as nothing is stored.
std::vector<int> BibleVerses::GetSimilarBooks(int book) const
{
    std::vector<int> books;
    for (int chapter = 1; chapter <= ChaptersInBook(book); ++chapter) {
        for (const cBibleReference& other : GetSimilarChapters(book, chapter)) {
            if (std::ranges::find(books, other.book) == books.end())
                books.push_back(other.book);
        }
    }
    return books;
}

} // namespace lm
