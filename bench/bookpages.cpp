// Measures what opening a place in a book costs the program, without the browser engine.
//   bookpages BOOK
// The book is a Bible of the starter library: a ZID file, or the folder of the Greek New Testament.

#include "books/BookCache.h"
#include "books/WordFinder.h"
#include "books/zid/ZidBook.h"
#include "dodibooks/DiriBookModule.h"
#include "locations/InternalUrl.h"
#include "locations/Versification.h"
#include "words/SearchRuns.h"

#include <QElapsedTimer>

#include <cstdio>

namespace
{

// Opens one book and times the steps behind showing a place in it and searching it, printing the
// median, the fastest and the slowest run. The work returns a size or a count, and the last one is
// printed behind the times, so that an empty result is noticed. Opening is timed on the factory
// alone. Pages, texts and searches go through one cache in which the book has been opened
// beforehand.
template <class Work>
void measure(const char* name, int times, Work work)
{
    std::vector<double> milliseconds;
    qsizetype size = 0;
    for (int i = 0; i < times; ++i) {
        QElapsedTimer timer;
        timer.start();
        size = work();
        milliseconds.push_back(timer.nsecsElapsed() / 1e6);
    }
    std::sort(milliseconds.begin(), milliseconds.end());
    std::printf("%-36s %8.3f ms (fastest %.3f, slowest %.3f) %lld\n", name, milliseconds[times / 2],
                milliseconds.front(), milliseconds.back(), static_cast<long long>(size));
}

/// The longest chapter, and words to look for.
struct Examples {
    std::uint32_t book, chapter, verses;
    CLMSearchTerm::Kind kind;
    const char *rare, *word, *frequent, *pattern;
};
// Psalm 119 with its 176 verses.
constexpr Examples english = {19, 119, 176, CLMSearchTerm::Kind::Word, "grace", "love", "the", "lov*"};
// Luke 1 with its 80 verses. The kind of term has to fit the script of the words.
constexpr Examples greek = {42, 1, 80, CLMSearchTerm::Kind::GreekWord, "χάρις", "λόγος", "καί", "λογ*"};

} // namespace

int main(int argc, char** argv)
{
    // The comma drops the result of fprintf and makes 2 the exit code.
    if (argc != 2)
        return std::fprintf(stderr, "usage: bookpages BOOK\n"), 2;
    // The functions given to the factory keep references to this object, and later to the program
    // structure, so both are declared in main and outlast the books made there.
    const lm::SearchRuns runs;
    CLMBookFactory factory;
    factory.AddKind(".zid", [&runs] { return std::make_shared<CLMZidBook>(runs); });
    const CLMBookMap map;
    const CLMDiriBookModule::Program program{runs, map, [](lm::BookId) { return nullptr; }};
    factory.AddKind("book.dat", [&program] { return std::make_shared<CLMDiriBookModule>(program); });
    // An empty result means that the argument itself is the book's file. Otherwise the main file
    // found in the folder is opened, and the Greek examples are used.
    const QString folderFile = factory.FindMainFile(argv[1]);
    const CLMLibraryLocation file{folderFile.isEmpty() ? std::string(argv[1]) : folderFile.toStdString()};
    // The number printed in this row is the id of the book, not a size.
    measure("open the book", 9, [&] { return qsizetype(factory.OpenBook(file)->GetInformation()->GetBookId()); });

    // There is only one book, so each id leads to the same path.
    CLMBookCache cache(factory, [&](lm::BookId) { return file.BookPath(); });
    const auto id = cache.OpenBook(file)->GetInformation()->GetBookId();
    // Goes the whole way from the text of an address to the HTML. A book that gives no content for
    // the place counts as 0 bytes.
    const auto page = [&](const std::string& url) {
        const CLMLocationPtr location = CreateLocationFromUrl(url);
        const auto html = cache.GetBook(id)->GetContent(*location, {true, true, true});
        return html ? html->bytes().size() : 0;
    };
    // A range from a verse to itself. The calls below build the address inside the timed work, so
    // that is part of the time.
    const auto verse = [&](const BCV& verse) { return MakeBcvUrl(id, {verse, verse}, {}); };
    const bool isGreek = !folderFile.isEmpty();
    const auto& [book, chapter, verses, kind, rare, word, frequent, pattern] = isGreek ? greek : english;
    measure("address of the longest chapter -> HTML", 99, [&] { return page(verse({book, chapter, 1})); });
    measure("address of its last verse -> HTML", 99, [&] { return page(verse({book, chapter, verses})); });
    measure("address of John 3:16 -> HTML", 99, [&] { return page(verse({43, 3, 16})); });
    // Verses 10 to 20, both included. The two example chapters are long enough for them.
    measure("text of eleven verses", 99, [&] {
        return cache.GetBook(id)->GetRangeContent({{book, chapter, 10}, {book, chapter, 20}})->bytes().size();
    });

    // Fetches the finder and sets its range anew in each run, so both belong to the time. The
    // result is the number of sections in the hits.
    const auto search = [&](const char* word, bool isPattern = false) {
        const auto finder = cache.GetBook(id)->GetWordFinder();
        finder->SetSearchRange({});
        const QString text = QString::fromUtf8(word);
        return qsizetype(
            (isPattern ? finder->FindWordPattern(text, kind) : finder->FindWord(text, kind)).sections.size());
    };
    // A second run would no longer be a first search. With one run the median, the fastest and the
    // slowest are the same value.
    measure("first search", 1, [&] { return search(rare); });
    measure("one word, all hits", 99, [&] { return search(word); });
    measure("the most frequent word, all hits", 99, [&] { return search(frequent); });
    measure("wildcard", 99, [&] { return search(pattern, true); });
    measure("phrase", 99, [&] {
        const auto finder = cache.GetBook(id)->GetWordFinder();
        finder->SetSearchRange({});
        // The finder may return no hits object at all, which counts as 0.
        const auto hits = finder->FindPhrase({{"in"}, {"the"}, {"beginning"}});
        return hits ? qsizetype(hits->sections.size()) : 0;
    });
}
