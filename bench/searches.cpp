// Searches as the program runs them: in one Bible beside a full-text table of SQLite with the same verses, and in a
// library of 200 Bibles.
//   searches BOOK.zid…      Bibles of the starter library; the large one is made of links to them
#include "base/ProgramData.h"
#include "base/Sqlite.h"
#include "books/BookCache.h"
#include "books/zid/ZidBook.h"
#include "locations/Versification.h"
#include "search/SearchRunner.h"
#include "search/SearchStore.h"
#include "volcore/TokenStream.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QTemporaryDir>

#include <cstdio>

namespace
{

// Times the same kind of search in two settings. For one Bible, its words are copied into an FTS5
// table and each query runs 99 times on both sides. For the library, links to the given Bibles
// stand in for 200 books, and a SearchRunner works through them while the event loop runs until it
// reports the end. Both build their searches with request, and the map has to be open before
// either starts.
constexpr int libraryBooks = 200;

// Takes the middle of the sorted times, index 49 of 99, so a few slow runs don't matter. With one
// run it is that run's time; runs must be at least 1.
double median(int runs, const std::function<void()>& work)
{
    std::vector<double> times;
    for (int i = 0; i < runs; ++i) {
        QElapsedTimer timer;
        timer.start();
        work();
        times.push_back(double(timer.nsecsElapsed()) / 1e6);
    }
    std::sort(times.begin(), times.end());
    return times[times.size() / 2];
}

/// The words of each verse, without Strong's numbers.
void fillTable(sqlite3x::sqlite3_connection& table, const QString& path)
{
    // With an empty content option FTS5 keeps only its index and not the text, which is enough to
    // get row numbers. The transaction stays open until the commit below; otherwise each insert
    // would be committed to disk by itself.
    table.run_script("create virtual table verses using fts5(words, content=''); begin;");
    sqlite3x::sqlite3_statement insert(table, "insert into verses(rowid, words) values(?, ?)");
    lm::BookFile book(path);
    book.load();
    std::string text;
    // Counts the node starts in the stream from 0, so that the number can be used with book.node
    // and as the row number.
    int node = -1;
    lm::TokenStream tokens(book, TokenPosition{0});
    for (Token token = tokens.next(); token; token = tokens.next()) {
        if (token.kind == TokenKind::NodeStart) {
            // At a new node the collected text still belongs to the one before, whose number node
            // still holds. It becomes a row only if that node has no children. At the very first
            // start node is -1 and nothing is written.
            if (node >= 0 && !book.node(node).hasChildren)
                insert.bind_all(std::int64_t(node), text).execute();
            ++node;
            text.clear();
        } else if (token.kind == TokenKind::Word) {
            // The space keeps neighbouring words apart for the tokenizer of FTS5.
            text.append(book.word(token.word)) += ' ';
        }
    }
    // Merges the pieces of the index into one, so that the queries aren't slowed by how the table
    // was filled.
    table.run_script("commit; insert into verses(verses) values('optimize');");
}

// Prepare comes last, when the range, the kind, the books and the text are all in place.
CLMSearchParams request(const CLMBookMap& map, const char* query, SearchKind kind, std::vector<lm::BookId> books = {})
{
    CLMSearchParams request(QStringLiteral("Genesis 1:1-Revelation 22:21"));
    request.kind = kind;
    request.books = std::move(books);
    request.AdjustDiacritics(QString::fromLatin1(query));
    request.Prepare(map, "KJV");
    return request;
}

void searchOneBible(const CLMBook& bible, const QString& path, const CLMBookMap& map)
{
    const QTemporaryDir folder;
    sqlite3x::sqlite3_connection table(folder.filePath(QStringLiteral("verses.db3")));
    fillTable(table, path);
    // Builds the request and the searcher anew each time, so their preparation is part of the
    // measured time. The SQLite statement below is prepared once, outside it.
    const auto search = [&](const char* query, SearchKind kind) {
        return CLMBookSearcher(request(map, query, kind), {map, "KJV", {}}).SearchBook(bible).sections.size();
    };
    // Has to come before the table of queries: it is the one search that meets the book as it was
    // just opened, so it is timed once and by itself.
    std::printf("first search                           %9.3f ms\n\n",
                median(1, [&] { search("shepherd", SearchKind::Text); }));

    struct Query {
        const char* text;
        SearchKind kind;
        const char* sql;
    };
    std::printf("%-38s %12s %12s\n", "", "here", "SQLite FTS5");
    // The phrases carry quotation marks inside the SQL text; without them FTS5 would accept the
    // words in any order and place.
    for (const Query& query :
         {Query{"shepherd", SearchKind::Text, "shepherd"}, Query{"love", SearchKind::Text, "love"},
          Query{"lord", SearchKind::Text, "lord"}, Query{"the", SearchKind::Text, "the"},
          Query{"lov*", SearchKind::Text, "lov*"}, Query{"faith AND hope", SearchKind::Text, "faith AND hope"},
          Query{"in the beginning", SearchKind::Phrase, "\"in the beginning\""},
          Query{"and the lord said unto", SearchKind::Phrase, "\"and the lord said unto\""}}) {
        std::size_t found = 0;
        const double here = median(99, [&] { found = search(query.text, query.kind); });
        std::size_t rows = 0;
        sqlite3x::sqlite3_statement select(table, "select rowid from verses where verses match ?");
        select.bind(1, query.sql);
        const double there = median(99, [&] {
            // Set back in each run, or the count would be 99 times too high. Reading to the last
            // row makes SQLite find every match within the measured time.
            rows = 0;
            for (sqlite3x::sqlite3_cursor row = select.execute_reader(); row.read();)
                ++rows;
        });
        std::printf("%-24s %5zu/%5zu  %9.3f ms %9.3f ms\n", query.text, found, rows, here, there);
    }
}

void searchLibrary(const QStringList& bibles, const CLMBookMap& map)
{
    const QTemporaryDir folder;
    CLMSearchStore store;
    store.Open(folder.filePath(QStringLiteral("userdata.db3")));
    CLMBookFactory factory;
    // The factory's function refers to store, which is declared before factory and books and so
    // outlives both.
    factory.AddKind(QStringLiteral(".zid"), [&store] { return std::make_shared<CLMZidBook>(store); });
    const auto path = [&](int id) { return folder.filePath(QStringLiteral("%1.zid").arg(id)); };
    std::vector<lm::BookId> ids;
    for (int id = 1; id <= libraryBooks; ++id) {
        // Goes round the given files: with three of them, id 1 links to the second, id 2 to the
        // third and id 3 to the first. The target must be absolute, since a relative one would be
        // looked up from the temporary folder.
        QFile::link(QFileInfo(bibles[id % bibles.size()]).absoluteFilePath(), path(id));
        ids.emplace_back(id);
    }
    CLMBookCache books(factory, [&](lm::BookId id) { return path(id).toStdString(); });
    lm::SearchRunner runner(books, map, store, {});

    std::printf("\n%d Bibles                      first hits          all\n", libraryBooks);
    QElapsedTimer timer;
    double firstHits = 0;
    // Only the first bookDone of a run sets the time, as 0 means that none has come yet. That is
    // why it is set to 0 before each start.
    QObject::connect(&runner, &lm::SearchRunner::bookDone, &runner, [&] {
        if (firstHits == 0)
            firstHits = double(timer.nsecsElapsed()) / 1e6;
    });
    QObject::connect(&runner, &lm::SearchRunner::finished, qApp, &QCoreApplication::quit);
    // One word comes twice in a row, which shows what a repeated search costs with the same store
    // and cache.
    for (const char* query : {"shepherd", "love", "love", "faith AND hope", "lov*", "lord"}) {
        firstHits = 0;
        // Started before the request is built, so preparing it counts in both times.
        timer.start();
        const lm::RunKey run = runner.start(request(map, query, SearchKind::Text, ids));
        QCoreApplication::exec();
        std::printf("%-28s %9.1f ms %9.1f ms\n", query, firstHits, double(timer.nsecsElapsed()) / 1e6);
        timer.start();
        // The result is kept before stop is called for the run, and the timer was restarted so
        // that this cost stands apart from the search.
        store.KeepResult(run);
        std::printf("%-28s %22.1f ms\n", "    kept for the next start", double(timer.nsecsElapsed()) / 1e6);
        runner.stop(run);
    }
    // Linux lists the memory a process has resident here; where the file can't be opened, the line
    // is left out. The text is cut after the label and at the line's end, so "VmRSS: 51200 kB"
    // gives "51200 kB".
    QFile status(QStringLiteral("/proc/self/status"));
    if (status.open(QFile::ReadOnly))
        std::printf("memory: %s\n", QString::fromLatin1(status.readAll())
                                        .section("VmRSS:", 1)
                                        .section('\n', 0, 0)
                                        .trimmed()
                                        .toUtf8()
                                        .constData());
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const QStringList bibles = QCoreApplication::arguments().sliced(1);
    CLMBookMap map;
    // Also opens the map for everything that follows. The list is checked first, and
    // bibles.front() and the remainder in searchLibrary rely on its not being empty.
    if (bibles.isEmpty() || !map.Open(lm::programDataFile(QStringLiteral("bookmap.db3")))) {
        std::puts("Which Bibles? See the first lines of bench/searches.cpp.");
        return 1;
    }
    {
        // The block destroys this store and the book before the library is searched, so neither is
        // still held when the memory is printed.
        CLMSearchStore store;
        CLMZidBook bible(store);
        bible.Open(CLMLibraryLocation(bibles.front()));
        searchOneBible(bible, bibles.front(), map);
    }
    searchLibrary(bibles, map);
}
