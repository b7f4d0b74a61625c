// How long the list of results takes to come up with all places of a common word, and what it halts for while somebody
// scrolls through it. BOOK is a Bible: resultlist BOOK.zid

#include "books/WordFinder.h"
#include "books/zid/ZidBook.h"
#include "kit/ProgressWnd.h"
#include "kit/Theme.h"
#include "library/Library.h"
#include "searchui/ResultPage.h"
#include "searchui/SearchResultView.h"
#include "userdata/AnnotationStore.h"
#include "words/SearchRuns.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QScrollBar>

#include <cstdio>

namespace
{

// Looks up one common word in a Bible, puts its hits into a result model and times the view on it:
// the first display, 300 jumps of the scroll bar and a single page with all results. The steps
// build on each other, as the model is filled inside the first timing and the later ones use what
// it holds.
constexpr int steps = 300;

const lm::SearchRuns noRuns;

double milliseconds(const std::function<void()>& work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e6;
}

} // namespace

int main(int argc, char** argv)
{
    const QApplication application(argc, argv);
    if (argc < 2)
        return EXIT_FAILURE;
    lm::applyTheme(lm::Theme::blue);
    CLMBookFactory factory;
    factory.AddKind(".zid", [] { return std::make_shared<CLMZidBook>(noRuns); });
    // Every id leads to the file from the command line; the code uses only id 1.
    CLMBookCache books(factory, [path = std::string(argv[1])](lm::BookId) { return path; });
    const CLMBookPtr bible = books.GetBook(lm::BookId(1));
    if (!bible)
        return EXIT_FAILURE;
    const auto finder = bible->GetWordFinder();
    finder->SetSearchRange({});
    const lm::BookHits hits{.book = lm::BookId(1),
                            .sections = finder->FindWord("the", CLMSearchTerm::Kind::Word).sections,
                            .sectionCount = finder->GetSectionCount()};

    LMLibrary::CLibrary library;
    library.Open(":memory:");
    const CLMAnnotationStore notes;
    lm::ResultModel results(books, library, notes);
    CLMSearchResultView view(results);
    view.resize(300, 700);
    view.show();
    // Filling the model counts too. grab paints the view at once, so the time includes drawing
    // without waiting for the event loop.
    std::printf("%7.1f ms  first seen\n", milliseconds([&] {
                    results.addBook(hits, {});
                    view.SelectFirstHit();
                    view.grab();
                }));

    std::vector<double> times;
    QScrollBar& bar = *view.verticalScrollBar();
    for (int step = 0; step < steps; ++step)
        times.push_back(milliseconds([&] {
            // Widened to 64 bits because maximum times step overflows an int once maximum passes
            // about seven million. With a maximum of 30000, step 150 goes to 15000 and the last
            // step to 29900.
            bar.setValue(int(qint64(bar.maximum()) * step / steps));
            view.viewport()->grab();
        }));
    // Once sorted, the value at index 150 is the median and the last one the worst.
    std::ranges::sort(times);
    std::printf("%7.1f ms  a jump to another place among %d, %.1f ms at worst\n", times[steps / 2], results.hitCount(),
                times.back());
    CProgressWnd progress(nullptr, "Generating Content");
    std::printf("%7.1f ms  all on one page\n", milliseconds([&] { makeResultsPage(results, {}, notes, progress); }));
}
