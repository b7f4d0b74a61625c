// How long the list of bookmarks takes to come up with 100,000 highlights, and to be sorted and filtered.

#include "core/GlobalObjects.h"
#include "kit/Theme.h"
#include "views/bookmarks/BookmarksDoc.h"

#include <QApplication>
#include <QComboBox>
#include <QElapsedTimer>
#include <QTemporaryDir>

#include <cstdio>

namespace
{

// Fills a fresh database with made-up highlights and times the bookmarks view on it, with the
// median of nine runs for each measurement. The store has to open the database first, because fill
// inserts into a table that it doesn't create itself. The views are built after that, so they find
// the rows. Opening is measured with a new view in each run, while sorting and filtering share one
// that is already painted.
constexpr int marks = 100'000;
constexpr int books = 20;
constexpr int runs = 9;

/// In one transaction: one by one each would wait for the disk.
void fill(const QString& path)
{
    sqlite3x::sqlite3_connection database(path);
    sqlite3x::sqlite3_txn transaction(database);
    sqlite3x::sqlite3_statement mark(database, "insert into BOOKMARKS (BOOKID, SECTIONKEY, MSTART, MEND, WORDCOUNTER, "
                                               "COLOR, NAME, MTEXT, CREATED) values (?, ?, ?, ?, 1, 8454143, ?, ?, ?)");
    // Each book gets 5,000 highlights. The factor 7919 scatters the verse numbers, so that the
    // names don't arrive sorted: 1, 2 and 3 give Genesis 1:14, 2:28 and 3:11.
    for (int i = 0; i < marks; ++i)
        mark.bind_all(1 + i % books, i % 31102, i % 900, i % 900 + 5,
                      "Genesis " + std::to_string(i % 50) + ":" + std::to_string(i * 7919 % 31),
                      "In the beginning God created the heaven and the earth", "2026-01-31T09:30:00Z")
            .execute();
    transaction.commit();
}

template <class Work>
void measure(const char* text, Work work)
{
    std::vector<double> times;
    for (int run = 0; run < runs; ++run) {
        QElapsedTimer timer;
        timer.start();
        work();
        times.push_back(double(timer.nsecsElapsed()) / 1e6);
    }
    // The middle one of nine, at index 4, isn't moved by a single slow run.
    std::ranges::sort(times);
    std::printf("%7.1f ms  %s\n", times[runs / 2], text);
}

} // namespace

int main(int argc, char** argv)
{
    const QTemporaryDir home;
    qputenv("LANTERNIST_SHARED", home.path().toUtf8());
    qputenv("LANTERNIST_DATA", home.path().toUtf8());
    const QApplication application(argc, argv);
    lm::applyTheme(lm::Theme::blue);
    LM::CLMGlobalObjects::Instance();

    LMLibrary::CLibrary library;
    library.Open(home.filePath("lib.db3"));
    for (int id = 1; id <= books; ++id)
        library.AddBook({0, lm::BookId(id), 1, "Book " + QString::number(id), "/books/" + QString::number(id) + ".zid",
                         "KJV", library.CategoryFolder(ebcBibles), ebcBibles});
    CLMAnnotationStore store;
    store.Open(home.filePath("userdata.db3"));
    fill(home.filePath("userdata.db3"));

    const auto paint = [](QWidget& view) {
        view.resize(1000, 800);
        view.show();
        // Grabbing paints the widget at once, so the time includes the painting without an event
        // loop.
        view.grab();
    };
    measure("the list, opened and painted", [&] {
        CLMBookmarksView view(store, library);
        paint(view);
    });
    CLMBookmarksView view(store, library);
    paint(view);
    // The temporary text behind qPrintable lives until the whole call is over, so measure can
    // still print it at its end.
    for (const int column : {0, 1, 2})
        measure(qPrintable("sorted by " + view.table()->model()->headerData(column, Qt::Horizontal).toString()), [&] {
            // Each run sorts twice and paints once. Ending with descending order makes the
            // ascending one a real change in the next run.
            view.table()->sortByColumn(column, Qt::AscendingOrder);
            view.table()->sortByColumn(column, Qt::DescendingOrder);
            view.grab();
        });
    measure("one book", [&, box = view.findChildren<QComboBox*>()[1]] {
        // Switches between entries 2 and 3, because setting the index that is already current
        // would signal no change and filter nothing.
        box->setCurrentIndex(box->currentIndex() == 2 ? 3 : 2);
        view.grab();
    });
}
