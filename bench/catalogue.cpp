// Measures the catalogue with 10,000 books in 500 folders, and how long 1,000 new books take to get into it.

#include "books/zid/ZidBook.h"
#include "volinstall/LibraryScanner.h"
#include "words/SearchRuns.h"
#include "zidwriter/ZidWriter.h"

#include <QElapsedTimer>
#include <QTemporaryDir>

#include <cstdio>

namespace
{

// Fills a catalogue in a temporary folder, times the search for each book by id and by path, and
// then times two scans over newly written book files. The environment is set before the paths
// object is made, so that the library and the new files end up in the temporary folder. The new
// books get ids from 10,001 on and so don't collide with those already in the catalogue. Nothing
// on the disk is changed between the two scans.
constexpr int folders = 500;
constexpr int books = 10000;
constexpr int newBooks = 1000;

// Drops what the scanner reports and answers true each time, so that reporting adds next to
// nothing to the time.
struct NoProgress : ILMProgressHandler {
    void OnStart() override {}
    void OnFinish() override {}
    bool OnProgress(float, const QString&) override { return true; }
};

// Filling and looking up both take the path from here, as a book is found by its path only if the
// two agree.
QString bookPath(int number)
{
    return QStringLiteral("/home/reader/.local/share/Lanternist/shared/books/book%1.zid").arg(number);
}

/// Each book once, in an order that jumps about.
template <class Find>
void measure(const char* name, Find find)
{
    std::vector<double> milliseconds;
    for (int i = 0; i < books; ++i) {
        // 7919 has no factor in common with 10,000, so the remainders hit each value from 0 to
        // 9,999 once, and adding 1 makes them ids: 1, 7920, 5839 and so on.
        const int number = i * 7919 % books + 1;
        QElapsedTimer timer;
        timer.start();
        const bool found = find(number);
        milliseconds.push_back(timer.nsecsElapsed() / 1e6);
        // Checked after the time is taken. A miss ends the program, since the time of a failed
        // search would say nothing.
        if (!found)
            qFatal("book %d is not found", number);
    }
    std::sort(milliseconds.begin(), milliseconds.end());
    std::printf("%-36s %8.4f ms (99 of 100 within %.4f)\n", name, milliseconds[books / 2],
                milliseconds[books * 99 / 100]);
}

// Books name their folder by its id, so the ids are collected first. Each folder gets 20 books;
// book 500 goes into the folder at index 0.
void fill(LMLibrary::CLibrary& library)
{
    std::vector<std::uint32_t> parents;
    for (int i = 0; i < folders; ++i)
        parents.push_back(library.AddFolder("Folder " + QString::number(i), 1));
    for (int i = 1; i <= books; ++i)
        library.AddBook(
            {0, lm::BookId(i), 1, "Book " + QString::number(i), bookPath(i), "", parents[i % folders], ebcBibles});
}

} // namespace

int main()
{
    const QTemporaryDir home;
    qputenv("LANTERNIST_SHARED", home.path().toUtf8());
    qputenv("LANTERNIST_DATA", home.path().toUtf8());
    const CLMAppPaths paths;
    LMLibrary::CLibrary library;
    library.Open(paths.GetLibraryFile());
    fill(library);
    measure("a book by its id", [&](int number) { return library.FindBook(number) != nullptr; });
    measure("a book by its path", [&](int number) { return library.FindBookByLocation(bookPath(number)) != nullptr; });

    const lm::SearchRuns runs;
    CLMBookFactory factory;
    factory.AddKind(".zid", [&runs] { return std::make_shared<CLMZidBook>(runs); });
    for (int i = 1; i <= newBooks; ++i) {
        lm::ZidWriter writer(
            {.id = books + i, .title = "New", .abbreviation = "N", .category = "Bibles", .syncType = "verse"});
        writer.beginNode({});
        writer.text("In the beginning");
        writer.write(paths.GetBooksFolder() + QStringLiteral("/%1.zid").arg(i));
    }
    for (const char* name : {"1,000 new books on the disk", "the same again"}) {
        NoProgress progress;
        QElapsedTimer timer;
        timer.start();
        const auto found = CLMLibraryScanner(library, factory, paths).Rescan(progress);
        std::printf("%-36s %8.1f ms, %zu books\n", name, timer.nsecsElapsed() / 1e6, found.books.size());
    }
}
