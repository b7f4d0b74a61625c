/*
 * Checks how lm::SearchRunner works through searches in the background and what reaches the result
 * store. Runs are queued by start, and their signals arrive only while the event loop turns, which
 * QTRY_COMPARE does as it waits. A Listener writes the signals down as short texts, so that a test
 * can compare their order in one go. The hits themselves are then read from library.searches.
 * Other tests cover stopping a run, searching within another, saved hits after edits, and the use
 * of books, notes and store from several threads.
 */
#include "SmallLibrary.h"

#include "books/user/UserBookManager.h"
#include "locations/LocationKinds.h"
#include "search/SearchRunner.h"

#include <QtTest>

#include <thread>

using lm::BookId;
using lm::RunKey;

namespace
{

/// What a window hears of the runs.
class Listener : public QObject
{
public:
    // The listener is the context of each connection, so they end with it. A run is told by its
    // distance from first: book 2 of the first run is "0:2", and book 1 of the run after it "1:1".
    explicit Listener(const lm::SearchRunner& runner)
    {
        connect(&runner, &lm::SearchRunner::bookDone, this,
                [this](RunKey run, BookId book) { heard.append(QStringLiteral("%1:%2").arg(run - first).arg(book)); });
        connect(&runner, &lm::SearchRunner::finished, this,
                [this](RunKey run) { heard.append(QStringLiteral("%1 ends").arg(run - first)); });
        connect(&runner, &lm::SearchRunner::progress, this, [this](RunKey, float percent, const QString& text) {
            shown.append(QStringLiteral("%1 %2").arg(int(percent)).arg(text));
        });
    }

    // Must be set before the event loop turns, because the texts are made when the signals arrive.
    RunKey first;
    QStringList heard;
    QStringList shown;
};

} // namespace

// Each test makes a SmallLibrary of its own, so no run or note of one test is there in the next.
class SearchRunnerTest : public QObject
{
    Q_OBJECT

private slots:
    void booksComeInOrderAndOneRunAfterAnother();
    void aBookThatCantBeReadCostsItsOwnHitsOnly();
    void aStoppedRunIsGone();
    void aRunWithinAnotherKeepsWhatBothFound();
    void notesAreSearchedAtOnce();
    void savedHitsFollowWhatTheUserWrites();
    void readingAndWritingGoOnMeanwhile();
};

void SearchRunnerTest::booksComeInOrderAndOneRunAfterAnother()
{
    SmallLibrary library;
    lm::SearchRunner runner(library.books, library.map, library.searches, {});
    Listener listener(runner);
    const RunKey love = runner.start(library.request("love", {library.otherBible, library.bible}));
    const RunKey hope = runner.start(library.request("hope", {library.bible}));
    // This is early enough although both runs have started, since no signal has been delivered
    // yet.
    listener.first = love;
    QVERIFY(hope > love);
    // Books come in the order of the request, here 2 before 1, and the second run begins after the
    // first has ended.
    QTRY_COMPARE(listener.heard, QStringList({"0:2", "0:1", "0 ends", "1:1", "1 ends"}));
    // Two books get half of the way each: the first goes from 32 to 50, the second from 50 + 32 =
    // 82 to 100. Only the texts of the first run are compared.
    QCOMPARE(listener.shown.first(5),
             QStringList({"32 Search In Sections \"love\"", "50 Search Intersect \"love\"",
                          "82 Search In Sections \"love\"", "100 Search Intersect \"love\"", "100 Ready"}));
    // The store lists the books by number, not in the order they were asked for.
    QCOMPARE(library.searches.GetBooks(love), (std::vector{library.bible, library.otherBible}));
    QCOMPARE(library.searches.GetHits(love, library.bible)->sections, SectionList({4, 5}));
    QCOMPARE(library.searches.GetHits(hope, library.bible)->sections, SectionList({3}));
}

void SearchRunnerTest::aBookThatCantBeReadCostsItsOwnHitsOnly()
{
    SmallLibrary library;
    lm::SearchRunner runner(library.books, library.map, library.searches, {});
    Listener listener(runner);
    listener.first = runner.start(library.request("love", {library.damaged, library.missing, library.bible}));
    // The two books that can't be read are reported as done like the others, and the run goes on
    // to the next.
    QTRY_COMPARE(listener.heard, QStringList({"0:3", "0:4", "0:1", "0 ends"}));
    const auto hits = [&](BookId book) { return library.searches.GetHits(listener.first, book); };
    QVERIFY(hits(library.damaged)->problem.contains("3.zid"));
    QVERIFY(!hits(library.missing)->problem.isEmpty());
    QVERIFY(hits(library.bible)->problem.isEmpty());
    QCOMPARE(hits(library.bible)->sections.size(), 2u);

    // Hits fit as long as the book can be opened and has the section count they were found with. A
    // hundred sections more, or a book that isn't there, has to give a problem.
    QCOMPARE(lm::findProblem(library.books, *hits(library.bible)), QString());
    lm::BookHits replaced = *hits(library.bible);
    replaced.sectionCount += 100;
    QVERIFY(!lm::findProblem(library.books, replaced).isEmpty());
    replaced.book = library.missing;
    QVERIFY(!lm::findProblem(library.books, replaced).isEmpty());
}

void SearchRunnerTest::aStoppedRunIsGone()
{
    SmallLibrary library;
    lm::SearchRunner runner(library.books, library.map, library.searches, {});
    Listener listener(runner);
    // The same book a hundred times makes the run long enough to be still at work when it is
    // stopped.
    const RunKey love = runner.start(library.request("love", std::vector(100, library.bible)));
    const RunKey hope = runner.start(library.request("hope", {library.bible}));
    const RunKey faith = runner.start(library.request("faith", {library.bible}));
    listener.first = love;
    // A window that closes when it hears of the first book.
    connect(&runner, &lm::SearchRunner::bookDone, &listener, [&] { runner.stop(love); });
    // This run is stopped while it waits, so nothing at all is heard of it.
    runner.stop(hope);
    // The listener was connected before the stopping lambda and so still hears of the first book.
    // No end is told for a stopped run. The lambda also runs for the book of the third run, so
    // stop has to bear a run that is gone.
    QTRY_COMPARE(listener.heard, QStringList({"0:1", "2:1", "2 ends"}));
    QVERIFY(!library.searches.request(love));
    QVERIFY(!library.searches.request(hope));
    QVERIFY(library.searches.request(faith));
}

void SearchRunnerTest::aRunWithinAnotherKeepsWhatBothFound()
{
    SmallLibrary library;
    lm::SearchRunner runner(library.books, library.map, library.searches, {});
    Listener listener(runner);
    const RunKey love = runner.start(library.request("love", {library.bible}));
    // One book and the end make two messages. The runs below add three and two, so 5 and 7 are
    // awaited.
    QTRY_COMPARE(listener.heard.size(), 2);
    const RunKey within = runner.start(library.request("never is charity", {library.bible, library.otherBible}), love);
    // The earlier result goes before the new run has reported anything. The run must have what it
    // needs of it by the time start returns.
    library.searches.RemoveResult(love);
    QTRY_COMPARE(listener.heard.size(), 5);
    QCOMPARE(library.searches.GetHits(within, library.bible)->sections, SectionList({4, 5}));
    // The earlier run didn't search this book, so nothing in it can be common to both.
    QCOMPARE(library.searches.GetHits(within, library.otherBible)->sections, SectionList());
    QCOMPARE(library.searches.GetHits(within, library.otherBible)->words, PositionTable());

    // What a saved search found in a book that has been replaced since is unknown, not nothing.
    CLMSearchParams request = library.request("love", {library.bible});
    const RunKey saved = library.searches.RegisterRun(request);
    // Hits that hold only a problem stand for the replaced book. The run within them has to pass
    // the problem on.
    library.searches.AddBookHits(saved, {.book = library.bible, .problem = "replaced"});
    const RunKey unknown = runner.start(library.request("never", {library.bible}), saved);
    QTRY_COMPARE(listener.heard.size(), 7);
    QCOMPARE(library.searches.GetHits(unknown, library.bible)->problem, "replaced");
}

void SearchRunnerTest::notesAreSearchedAtOnce()
{
    SmallLibrary library;
    // The number is read after UpdateNote, when the note is stored.
    const auto add = [&](BookId book, const char* text) {
        CLMNote note({book, 4}, text);
        library.notes.UpdateNote(note);
        return note.GetId();
    };
    const std::int32_t first = add(library.bible, "What <b>love</b> is");
    add(library.otherBible, "Of love, too");
    lm::SearchRunner runner(library.books, library.map, library.searches, {});
    Listener listener(runner);
    // The hits are in the store when this returns, and only the signals come later. They are filed
    // under the empty BookId, which the listener shows as 0. The note in the other Bible isn't
    // found, as the request names only the first.
    listener.first = runner.searchNotes(library.request("lov*", {library.bible}), library.notes);
    QCOMPARE(library.searches.GetHits(listener.first, BookId())->sections, SectionList({first}));
    // Words count from 0 and tags don't count, so "love" in "What love is" is word 1.
    QCOMPARE(library.searches.sectionHits(listener.first, BookId(), first), std::vector<std::int32_t>({1}));
    QTRY_COMPARE(listener.heard, QStringList({"0:0", "0 ends"}));

    // Strong's numbers are written with and without zeros.
    const std::int32_t number = add(library.bible, "G26 agape");
    const RunKey padded = runner.searchNotes(library.request("G0026", {library.bible}), library.notes);
    QCOMPARE(library.searches.GetHits(padded, BookId())->sections, SectionList({number}));
}

void SearchRunnerTest::savedHitsFollowWhatTheUserWrites()
{
    SmallLibrary library;
    const BookId own{0xFF0010};
    LMUserBook::CSummaryInfo header(library.path("own"));
    header.SetBookId(own);
    LMUserBook::CreateUserBook(header);
    LMUserBook::CLMUserBookManager book(header.GetDatabasePath());
    const std::int32_t topic = book.AddSubtopic(0, "topic");
    // Gives the number of the new section, or 0 if its text couldn't be stored.
    const auto write = [&](const char* text) {
        const std::int32_t section = book.InsertSection(topic, "caption");
        return book.SetSectionData(section, text) ? section : 0;
    };
    const std::int32_t kept = write("love");
    const std::int32_t changed = write("love");
    QVERIFY(library.books.OpenBook(CLMLibraryLocation(header.GetDatabasePath())));
    CLMNote note({library.bible, 4}, "love");
    QVERIFY(library.notes.UpdateNote(note));

    const auto printingOf = [&](BookId id) { return library.books.GetPrinting(id); };
    // Set before the runs, so that the hits are kept together with the printing they were found
    // in.
    library.searches.SetPrintingOf(printingOf);
    lm::SearchRunner runner(library.books, library.map, library.searches, {});
    Listener listener(runner);
    const RunKey run = runner.start(library.request("love", {own, library.bible}));
    const RunKey inNotes = runner.searchNotes(library.request("love", {library.bible}), library.notes);
    // Three messages come from the run with two books and two from the notes.
    QTRY_COMPARE(listener.heard.size(), 5);
    QVERIFY(library.searches.SaveResult(run) && library.searches.SaveResult(inNotes));

    // The dots make the section very long without adding a word. "love" moves from word 0 to word
    // 4, behind of, faith, hope and and.
    QVERIFY(book.SetSectionData(kept, "of faith, hope and love" + std::string(5'000'000, '.')));
    QVERIFY(book.SetSectionData(changed, "hope"));
    QVERIFY(write("love"));
    note.SetText("what love is");
    QVERIFY(library.notes.UpdateNote(note));
    library.notes.MoveMarks(library.bible, library.otherBible); // as to a new edition

    // A second store on the same file stands for the program after a restart. It knows nothing but
    // what was saved.
    CLMSearchStore restarted;
    restarted.Open(library.path("userdata.db3"));
    restarted.SetPrintingOf(printingOf);
    lm::SearchRunner next(library.books, library.map, restarted, {});
    for (const RunKey saved : {run, inNotes}) {
        // A result has to be loaded before followWriting can bring it up to date.
        QVERIFY(restarted.LoadResult(saved, library.map));
        next.followWriting(saved, library.notes);
    }
    QCOMPARE(lm::findProblem(library.books, *restarted.GetHits(run, own)), QString());
    // The section changed to "hope" drops out. The one written after the search isn't added, since
    // following only looks again at what was found.
    QCOMPARE(restarted.GetHits(run, own)->sections, SectionList({kept}));
    QCOMPARE(restarted.sectionHits(run, own, kept), std::vector<std::int32_t>({4}));
    QCOMPARE(restarted.GetHits(run, library.bible)->sections, SectionList({4, 5}));
    // The note is still found by its number, although it has moved to another Bible than the
    // request names.
    QCOMPARE(restarted.sectionHits(inNotes, BookId(), note.GetId()), std::vector<std::int32_t>({1}));
}

/// Without the runner, whose events the thread sanitizer can't follow.
void SearchRunnerTest::readingAndWritingGoOnMeanwhile()
{
    SmallLibrary library;
    CLMSearchParams request = library.request("loving AND (never OR hope)", {library.bible});
    request.wordForms = true;
    const RunKey run = library.searches.RegisterRun(request);
    // Must equal the number of threads started below, as the main loop runs until it is zero.
    std::atomic<int> searching = 4;
    // Stands behind all that the threads use by reference. It is destroyed first and joins them,
    // even if a check leaves the test early.
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([&] {
            // Each thread has a searcher of its own. The map, books, notes and store are shared.
            CLMBookSearcher searcher(request, {library.map, "KJV", {}});
            for (int round = 0; round < 20; ++round) {
                // The books are asked for anew in each round, because the main thread has one of
                // them forgotten meanwhile.
                for (const BookId book : {library.bible, library.otherBible})
                    library.searches.AddBookHits(run, searcher.SearchBook(*library.books.GetBook(book)));
                searcher.SearchAnnotations(library.notes);
            }
            --searching;
        });
    }
    // The checks stay in the main thread. In a worker, QVERIFY would only leave the lambda before
    // it counts down, and this loop would never end.
    while (searching > 0) {
        QVERIFY(library.books.GetBook(library.bible)->GetContent(CLMSearchLocation(run, library.bible, 4), {}));
        CLMNote note({library.bible, 4}, "love");
        QVERIFY(library.notes.UpdateNote(note));
        QVERIFY(library.searches.SaveResult(run));
        library.books.Forget(library.otherBible);
    }
    // By now each thread has added its last hits. The same book was added many times to one run,
    // and its sections still stand there once.
    QCOMPARE(library.searches.GetHits(run, library.bible)->sections, SectionList({4}));
    QCOMPARE(library.searches.GetHits(run, library.otherBible)->sections, SectionList());
}

QTEST_GUILESS_MAIN(SearchRunnerTest)
#include "SearchRunnerTest.moc"
