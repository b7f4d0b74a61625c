// Writes the tables of verses and of translations that readers of DODI books use, from the texts beside this file.
#include "VersificationText.h"

#include "base/Bytes.h"
#include "base/SafeFile.h"
#include "lmref/Records.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <iostream>
#include <map>

using namespace versification;
using namespace lm::reference;

namespace
{

/// Those that Bibles on the shelf carry.
const char* const numberings[] = {"KJV", "WEB", "RV1909"};

using Place = std::array<quint16, 3>;

/// Each book has the chapters and verses that any of the numberings has.
std::vector<std::vector<int>> allVerses(const std::filesystem::path& data)
{
    std::vector<std::vector<int>> books;
    const auto add = [&books](const BookVerses& book) {
        // Book n stands at n - 1, whatever order the numberings have. A number that none of them
        // uses stays as a book without chapters.
        books.resize(std::max<std::size_t>(books.size(), book.number));
        std::vector<int>& chapters = books[book.number - 1];
        chapters.resize(std::max(chapters.size(), book.chapters.size()));
        for (std::size_t i = 0; i < book.chapters.size(); ++i)
            chapters[i] = std::max(chapters[i], book.chapters[i]);
    };
    // "ZID" adds its verses here although it has no record in the table of translations.
    for (const char* name : {"KJV", "WEB", "RV1909", "ZID"}) {
        for (const BookVerses& book : readNumbering(data, name))
            add(book);
    }
    return books;
}

/// This table knows no numberings: a verse that the usual one has under the same number is taken for that one.
std::map<Place, std::vector<Place>> allAliases(const std::filesystem::path& data)
{
    const std::vector<BookVerses> usual = readNumbering(data, "KJV");
    // Looks only at the first verse of a run, and so keeps or drops the run as a whole.
    const auto isUsual = [&usual](const AliasRun& run) {
        return std::ranges::any_of(usual, [&run](const BookVerses& book) {
            return book.number == run.book && run.chapter <= int(book.chapters.size()) &&
                   run.verse <= book.chapters[run.chapter - 1];
        });
    };
    std::map<Place, std::vector<Place>> aliases;
    for (const AliasRun& run : readAliases(data)) {
        if (run.numbering == "ZID" || isUsual(run)) // that one repeats others
            continue;
        // Each pair is entered in both directions. A run of 3 from verse 5 to verse 4 pairs 5 with
        // 4, 6 with 5 and 7 with 6. A verse named by several runs gathers all their places.
        for (int i = 0; i < run.verses; ++i) {
            const Place one{quint16(run.book), quint16(run.chapter), quint16(run.verse + i)};
            const Place other{quint16(run.otherBook), quint16(run.otherChapter), quint16(run.otherVerse + i)};
            aliases[one].push_back(other);
            aliases[other].push_back(one);
        }
    }
    return aliases;
}

/// Writes the verses of a chapter behind the lists that they point to. Returns where they start, or 0 when no verse has
/// another number elsewhere.
quint32 writeVerses(lm::ByteWriter& file, const std::map<Place, std::vector<Place>>& aliases, Place chapter, int count)
{
    // The chapter comes with verse 0, so this finds its first verse with an alias. If that lies in
    // another chapter or book, this one has none.
    const auto first = aliases.lower_bound(chapter);
    if (first == aliases.end() || first->first[0] != chapter[0] || first->first[1] != chapter[1])
        return 0;
    // Kept apart because the lists go into the file meanwhile, while the records of a chapter must
    // stand together without gaps.
    lm::ByteWriter verses;
    for (int i = 1; i <= count; ++i) {
        Verse verse;
        if (const auto found = aliases.find({chapter[0], chapter[1], quint16(i)}); found != aliases.end()) {
            verse.aliases = quint16(found->second.size());
            // Taken before the list is written, so that it points to the list's first entry.
            verse.aliasList = quint32(file.bytes.size());
            for (const Place& alias : found->second)
                file(alias[0], alias[1], alias[2]);
        }
        // Verses without aliases get an empty record too, so that a verse can be found by its
        // number.
        verses.record(verse);
    }
    const auto start = quint32(file.bytes.size());
    file.bytes += verses.bytes;
    return start;
}

// Everything that is pointed to is written before what points to it: lists, verses, chapters, then
// books. Only the header, which points to the books, stands in front and is therefore written
// twice.
QByteArray verseTable(const std::filesystem::path& data)
{
    const auto aliases = allAliases(data);
    VersesHeader header;
    lm::ByteWriter file;
    const auto writeStart = [&header](lm::ByteWriter& start) {
        start.bytes.append(versesSignature, sizeof versesSignature);
        start.record(header);
    };
    // Holds the place of the header, so that the size of the file so far is already the right
    // offset for whatever comes next. Its counts are still 0.
    writeStart(file);
    lm::ByteWriter books;
    for (const std::vector<int>& chapters : allVerses(data)) {
        // Counted up first, because the loop below uses it as the number of the current book,
        // beginning with 1.
        ++header.books;
        lm::ByteWriter records;
        for (quint16 i = 1; i <= chapters.size(); ++i) {
            const auto verses = quint16(chapters[i - 1]);
            // Has to run before the chapter's record is made, which needs the offset. It writes to
            // the file itself; the chapter records wait until the book is complete.
            const quint32 table = writeVerses(file, aliases, {header.books, i, 0}, verses);
            records.record(Chapter{.verses = verses, .numbered = verses, .verseTable = table});
        }
        const auto count = quint16(chapters.size());
        header.chapters += count;
        // The offset is that of the chapter records added on the next line. A book without
        // chapters gets 0.
        books.record(Book{count, count, count == 0 ? 0 : quint32(file.bytes.size())});
        file.bytes += records.bytes;
    }
    // The books are appended last, right at this offset.
    header.bookTable = quint32(file.bytes.size());
    lm::ByteWriter start;
    writeStart(start);
    // The finished header replaces the first one. Both have the same length, so no offset moves.
    return start.bytes + file.bytes.sliced(start.bytes.size()) + books.bytes;
}

QByteArray translationTable(const std::filesystem::path& data)
{
    // In bytes: two for each number of the record filled below.
    constexpr quint32 recordSize = 2 * (1 + 2 * booksOfTranslation);
    lm::ByteWriter file;
    file.bytes.append(translationsSignature, sizeof translationsSignature);
    TranslationsHeader header{.translations = 56, .count = quint16(std::size(numberings))};
    // The names follow the records directly. With three numberings they start at 56 + 3 *
    // recordSize.
    header.names = header.translations + header.count * recordSize;
    file.record(header);
    for (const char* name : numberings) {
        // First the count of books, then the place of each book by its number, then the book's
        // number by its place. If book 40 comes first, record[40] is 1 and
        // record[booksOfTranslation + 1] is 40. Books that the numbering lacks keep place 0.
        // Numbers must lie between 1 and booksOfTranslation, or the two lists would run into each
        // other.
        std::array<quint16, 1 + 2 * booksOfTranslation> record{};
        for (const BookVerses& book : readNumbering(data, name)) {
            const quint16 place = ++record[0];
            record[book.number] = place;
            record[booksOfTranslation + place] = quint16(book.number);
        }
        for (const quint16 number : record)
            file(number);
    }
    // In the order of the records, so that the same index finds both. Each name is filled up to a
    // fixed length but not cut, so none may be longer than that.
    for (const char* name : numberings)
        file.bytes += QByteArray(name).leftJustified(longestTranslationName, '\0');
    return file.bytes;
}

} // namespace

int main(int argc, char** argv)
try {
    if (argc != 3)
        throw std::runtime_error("call with SOURCE TABLE");
    // The name of the target alone decides which table is built, and any other name gets the
    // translations.
    const bool ofVerses = std::strstr(argv[2], "LMBREF.DAT") != nullptr;
    lm::writeFile(QString::fromLocal8Bit(argv[2]), ofVerses ? verseTable(argv[1]) : translationTable(argv[1]));
    return 0;
} catch (const std::exception& error) {
    std::cerr << argv[0] << ": " << error.what() << '\n';
    return 1;
}
