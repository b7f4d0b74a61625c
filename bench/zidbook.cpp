// Opening, reading and searching a whole Bible, next to a full-text table of SQLite with the same verses.
//   build/release/samples/make-library --only kjv /tmp && build/release/bench/zidbook /tmp/kjv.zid
#include "volcore/CoreDeco.h"
#include "volcore/TokenStream.h"

#include "base/Sqlite.h"

#include <QCoreApplication>
#include <QTemporaryDir>

#include <chrono>
#include <cstdio>

namespace
{

/// The best of several runs: other programs on the machine only ever make it slower.
double milliseconds(int runs, const std::function<void()>& work)
{
    double best = 1e9;
    for (int i = 0; i < runs; ++i) {
        const auto start = std::chrono::steady_clock::now();
        work();
        const std::chrono::duration<double, std::milli> spent = std::chrono::steady_clock::now() - start;
        best = std::min(best, spent.count());
    }
    return best;
}

// Gives the verses to SQLite under their node numbers as row ids. The tree comes from the book
// that is already open, the words from a second reading of the same file. With content='' the
// table keeps the index but not the text, which is enough because the queries ask for row ids
// only.
void fillTable(sqlite3x::sqlite3_connection& table, const CCoreDeco& bible, const QString& path)
{
    table.run_script("CREATE VIRTUAL TABLE verses USING fts5(words, content=''); BEGIN;");
    sqlite3x::sqlite3_statement insert(table, "INSERT INTO verses(rowid, words) VALUES(?, ?)");
    lm::BookFile book(path);
    book.load();
    for (int node = 0; node < bible.TreeSize(); ++node) {
        if (bible.TreeNode(node))
            continue;
        std::string text;
        bool inBody = false;
        lm::TokenStream tokens(book, bible.TreeIndx(node));
        // The words of the title are left out: collecting starts after TitleEnd. A NodeStart ends
        // the loop only once the body has begun, since the node's own NodeStart may come before
        // its title. In the last node the end of the tokens stops it.
        for (Token token = tokens.next(); token && !(inBody && token.kind == TokenKind::NodeStart);
             token = tokens.next()) {
            inBody |= token.kind == TokenKind::TitleEnd;
            if (inBody && token.kind == TokenKind::Word)
                text.append(book.word(token.word)) += ' ';
        }
        insert.bind_all(std::int64_t(node), text);
        insert.execute();
    }
    // Merges the parts of the full-text index into one, so that SQLite is measured at its best.
    table.run_script("COMMIT; INSERT INTO verses(verses) VALUES('optimize');");
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const QTemporaryDir folder;
    const QString path = argc > 1 ? QString(argv[1]) : QString("kjv.zid");

    CCoreDeco bible;
    // All runs open the same object, and what the last one opened serves the rest of the program.
    std::printf("open the book             %8.3f ms\n", milliseconds(20, [&] {
                    bible.BookOpen(path);
                    bible.FileOpen({.defaultFace = "Times New Roman"});
                }));
    // An empty tree is taken as a book that couldn't be opened.
    if (bible.TreeSize() == 0) {
        std::puts("Which book? See the first lines of bench/zidbook.cpp.");
        return 1;
    }

    double slowest = 0;
    int longest = 0;
    for (int node = 0; node < bible.TreeSize(); ++node) {
        if (!bible.TreePage(node))
            continue;
        // The best of five runs for each page, then the slowest page of all: a page has to be slow
        // every time to count as slow.
        const double time = milliseconds(5, [&] { bible.TreeHtml(node); });
        if (time > slowest) {
            slowest = time;
            longest = node;
        }
    }
    std::printf("slowest page              %8.3f ms   %s, %lld bytes\n", slowest, bible.TreeName(longest).c_str(),
                static_cast<long long>(bible.TreeHtml(longest).size()));
    // Must stay the first call of FindTerm(), and runs only once, so that later searches can't
    // hide what the first one costs.
    std::printf("first search              %8.3f ms\n\n", milliseconds(1, [&] { bible.FindTerm("shepherd"); }));

    sqlite3x::sqlite3_connection table(folder.filePath("verses.db3"));
    fillTable(table, bible, path);
    std::printf("%-40s %12s %12s\n", "", "here", "SQLite FTS5");
    struct Query {
        const char* text;
        FindFlags flags;
        const char* sql;
    };
    // The same question in two notations: a phrase is a flag here and a pair of double quotes in
    // FTS5, which otherwise wants all words in any order.
    for (const Query& query : {Query{"shepherd", {}, "shepherd"}, Query{"the", {}, "the"},
                               Query{"in the beginning", FindFlag::Phrase, "\"in the beginning\""},
                               Query{"and the lord said unto", FindFlag::Phrase, "\"and the lord said unto\""},
                               Query{"lov*", {}, "lov*"}, Query{"faith hope", {}, "faith hope"}}) {
        std::size_t found = 0;
        const double here = milliseconds(50, [&] { found = bible.FindTerm(query.text, query.flags).nodes.size(); });
        std::size_t rows = 0;
        // Prepared and bound outside the clock, so the time on SQLite's side is that of running
        // the query and reading its rows.
        sqlite3x::sqlite3_statement select(table, "SELECT rowid FROM verses WHERE verses MATCH ?");
        select.bind(1, query.sql);
        const double there = milliseconds(50, [&] {
            // Set back in each run; otherwise 10 verses would be counted as 500 after 50 runs.
            rows = 0;
            for (sqlite3x::sqlite3_cursor row = select.execute_reader(); row.read();)
                ++rows;
        });
        // Both counts are printed, as the times compare only where the two searches find about the
        // same.
        std::printf("%-24s %5zu/%5zu verses %9.3f ms %9.3f ms\n", query.text, found, rows, here, there);
    }
}
