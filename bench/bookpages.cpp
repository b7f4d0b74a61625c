// Measures what opening a place in a book costs the program, without the browser engine.
//   bookpages BOOK.zid
// The book has to be a Bible of the starter library.

#include "books/BookCache.h"
#include "books/WordFinder.h"
#include "books/zid/ZidBook.h"
#include "locations/InternalUrl.h"
#include "words/SearchRuns.h"

#include <QElapsedTimer>

#include <cstdio>

namespace
{

struct NoRuns : lm::SearchRuns {
    std::optional<CLMSearchParams> request(lm::RunKey) const override { return {}; }
    std::vector<std::int32_t> sectionHits(lm::RunKey, lm::BookId, std::int32_t) const override { return {}; }
};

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

} // namespace

int main(int argc, char** argv)
{
    if (argc != 2)
        return std::fprintf(stderr, "usage: bookpages BOOK.zid\n"), 2;
    const NoRuns runs;
    CLMBookFactory factory;
    factory.AddKind(".zid", [&runs] { return std::make_shared<CLMZidBook>(runs); });
    const CLMLibraryLocation file{std::string(argv[1])};
    measure("open the book", 9, [&] { return qsizetype(factory.OpenBook(file)->GetInformation()->GetBookId()); });

    CLMBookCache cache(factory, [&](lm::BookId) { return file.BookPath(); });
    const auto id = cache.OpenBook(file)->GetInformation()->GetBookId();
    const auto page = [&](const std::string& url) {
        const CLMLocationPtr location = CreateLocationFromUrl(url);
        const auto html = cache.GetBook(id)->GetContent(*location, {true, true, true});
        return html ? html->bytes().size() : 0;
    };
    const auto verse = [&](const BCV& verse) { return MakeBcvUrl(id, {verse, verse}, {}); };
    measure("address of Psalm 119:1 -> HTML", 99, [&] { return page(verse({19, 119, 1})); });
    measure("address of Psalm 119:176 -> HTML", 99, [&] { return page(verse({19, 119, 176})); });
    measure("address of John 3:16 -> HTML", 99, [&] { return page(verse({43, 3, 16})); });
    measure("text of Psalm 119:10-20", 99, [&] {
        return cache.GetBook(id)->GetRangeContent({{19, 119, 10}, {19, 119, 20}})->bytes().size();
    });

    const auto search = [&](const QString& word) {
        const auto finder = cache.GetBook(id)->GetWordFinder();
        finder->SetSearchRange({});
        return qsizetype(finder->FindWord(word, CLMSearchTerm::Kind::Word).sections.size());
    };
    measure("first search", 1, [&] { return search("grace"); });
    measure("one word, all hits", 99, [&] { return search("love"); });
    measure("\"the\", all hits", 99, [&] { return search("the"); });
    measure("wildcard lov*", 99, [&] { return search("lov*"); });
    measure("phrase", 99, [&] {
        const auto finder = cache.GetBook(id)->GetWordFinder();
        finder->SetSearchRange({});
        return qsizetype(finder->FindPhrase({{"in"}, {"the"}, {"beginning"}})->sections.size());
    });
}
