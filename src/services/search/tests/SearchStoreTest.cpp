/*
 * Checks how search results are turned into bytes, saved in the user database and read back. Most
 * tests follow one path: RegisterRun gives a key, AddBookHits collects hits in memory, SaveResult
 * writes them, and a second CLMSearchStore on the same file must load the same. Around this come
 * damaged bytes, books replaced by another edition, results taken over from a second file and a
 * save that fails halfway. The last tests are about the history of requests and the times told by
 * run keys.
 */
#include "SmallLibrary.h"

#include "base/ProgramData.h"
#include "search/ResultData.h"

#include <QtEndian>
#include <QtTest>

using lm::BookHits;
using lm::BookId;
using lm::RunKey;

class SearchStoreTest : public QObject
{
    Q_OBJECT

private slots:
    void hitsAreStoredAsNumbers_data();
    void hitsAreStoredAsNumbers();
    void damagedHitsAreRefused();
    void aSavedRunComesBack();
    void hitsInABookThatWasReplacedAreUnknown();
    void savedRunsComeFromAnotherFileOnce();
    void aRunThatCantBeSavedLeavesTheOldOneWhole();
    void passagesOfASavedRunStayThoseVerses();
    void theHistoryHasEachRequestOnce();
    void savedRunsTellTheirTimeForEver();
    void theHistoryDoesntGoByTheClock();
};

// The rows show the format. First come the counts of sections found, of sections in the book and
// of words, then each section with its word count and words. In the first row "4, 2, 2, 5" is
// section 4 with the two words 2 and 5.
void SearchStoreTest::hitsAreStoredAsNumbers_data()
{
    QTest::addColumn<SectionList>("sections");
    QTest::addColumn<PositionTable>("words");
    QTest::addColumn<std::vector<std::int32_t>>("numbers");
    using Numbers = std::vector<std::int32_t>;
    QTest::newRow("words of sections") << SectionList{4, 9} << PositionTable{{4, 2}, {4, 5}, {9, 1}}
                                       << Numbers{2, 12, 3, 4, 2, 2, 5, 9, 1, 1};
    // Words of the whole book have section 0. As 0 isn't among the sections found here, they
    // follow behind the last section without a count.
    QTest::newRow("words of the whole book")
        << SectionList{7} << PositionTable{{0, 70}, {0, 71}, {0, 80}} << Numbers{1, 12, 3, 7, 0, 70, 71, 80};
    // Here section 0 is a hit itself, so the same kind of words stands under it with its count.
    QTest::newRow("words of the whole book, found at its start")
        << SectionList{0, 7} << PositionTable{{0, 1}, {0, 80}} << Numbers{2, 12, 2, 0, 2, 1, 80, 7, 0};
    QTest::newRow("nothing") << SectionList{} << PositionTable{} << Numbers{0, 12, 0};
}

void SearchStoreTest::hitsAreStoredAsNumbers()
{
    QFETCH(SectionList, sections);
    QFETCH(PositionTable, words);
    QFETCH(std::vector<std::int32_t>, numbers);
    const QByteArray bytes =
        lm::EncodeResData({.book = BookId(5), .sections = sections, .words = words, .sectionCount = 12});
    // Each number takes four bytes, the lowest first on any machine.
    QByteArray expected(qsizetype(numbers.size()) * 4, 0);
    qToLittleEndian<std::int32_t>(numbers.data(), qsizetype(numbers.size()), expected.data());
    QCOMPARE(bytes, expected);
    // The number of the book isn't among the bytes and has to be given again.
    const auto decoded = lm::DecodeResData(BookId(5), bytes);
    QVERIFY(decoded);
    QCOMPARE(decoded->sections, sections);
    QCOMPARE(decoded->words, words);
    QCOMPARE(decoded->sectionCount, 12);
}

void SearchStoreTest::damagedHitsAreRefused()
{
    // These are the ten numbers of the first row above, 40 bytes.
    const QByteArray bytes =
        lm::EncodeResData({.sections = {4, 9}, .words = {{4, 2}, {4, 5}, {9, 1}}, .sectionCount = 12});
    // Some lengths are those of a shorter record, but none may read beyond the end.
    for (const qsizetype length : {0, 3, 8, 11, 13, 16, 24, 32, 39})
        QVERIFY2(!lm::DecodeResData(BookId(), bytes.first(length)), qPrintable(QString::number(length)));
    // The numbers at 0, 4 and 8 are counts: of the sections, of the words in section 4 and of the
    // words in section 9. The largest value would overflow 32 bits if multiplied by four bytes.
    for (const int word : {0, 4, 8}) {
        for (const std::int32_t count : {-1, 1000, std::numeric_limits<std::int32_t>::max()}) {
            QByteArray damaged = bytes;
            qToLittleEndian(count, damaged.data() + 4 * word);
            QVERIFY(!lm::DecodeResData(BookId(), damaged));
        }
    }
}

void SearchStoreTest::aSavedRunComesBack()
{
    SmallLibrary library;
    CLMSearchStore& store = library.searches;
    CLMSearchParams request = library.request("love AND hope", {library.bible, library.otherBible});
    request.proximity = SearchProximity::Chapter;
    request.within = "faith";
    const RunKey run = store.RegisterRun(request);
    // The same request again gets a higher key of its own.
    const RunKey next = store.RegisterRun(request);
    QVERIFY(next > run);
    store.AddBookHits(run, {.book = library.bible, .sections = {4, 5}, .words = {{0, 40}}, .sectionCount = 6});
    // A book without hits is kept as well, so that it is known to have been searched.
    store.AddBookHits(run, {.book = library.otherBible, .sectionCount = 6});
    // Up to SaveResult the hits are in memory only.
    QVERIFY(!store.HasSavedResult(run));
    QVERIFY(store.SaveResult(run));
    QVERIFY(store.HasSavedResult(run));

    // Changed, and kept beside the old one.
    QCOMPARE(store.RemoveSectionHit(run, library.bible, 9), -1);
    // The -1 above tells that section 9 was no hit. Taking out 4 leaves section 5.
    QCOMPARE(store.RemoveSectionHit(run, library.bible, 4), 1);
    // The run in memory moves to a new key and the old key is no longer known there. What was
    // saved under the old key stays in the file.
    const RunKey changed = store.ReRegisterRun(run);
    QVERIFY(changed > next);
    QVERIFY(!store.request(run));
    QVERIFY(store.SaveResult(changed));

    CLMSearchStore later;
    QVERIFY(later.Open(library.path("userdata.db3")));
    // The second run was never saved, so it is neither listed nor loaded.
    const std::vector<CLMSearchStore::SavedSearch> saved = {{run, request}, {changed, request}};
    QVERIFY(later.LoadAllResults() == saved);
    QVERIFY(!later.LoadResult(next, library.map));
    QVERIFY(later.LoadResult(run, library.map));
    QVERIFY(later.LoadResult(changed, library.map));
    QVERIFY(*later.request(run) == request);
    QCOMPARE(later.request(run)->GetExpression().size(), 3u);
    QCOMPARE(later.GetBooks(run), request.books);
    QCOMPARE(later.GetHits(run, library.bible)->sections, SectionList({4, 5}));
    QCOMPARE(later.GetHits(changed, library.bible)->sections, SectionList({5}));
    QCOMPARE(later.sectionHits(run, library.bible, 0), std::vector<std::int32_t>({40}));
    // Saved results go by key: the same request under a new key doesn't count as saved.
    QVERIFY(!later.HasSavedResult(later.RegisterRun(request)));
    // Without hits, too.
    later.RemoveBookHits(changed, library.bible);
    later.RemoveBookHits(changed, library.otherBible);
    // A run with no books left can still be saved and stays in the list.
    QVERIFY(later.SaveResult(changed));
    QVERIFY(later.LoadAllResults() == saved);
    QVERIFY(later.DeleteResultRows(run));
    QVERIFY(!later.HasSavedResult(run));
}

void SearchStoreTest::hitsInABookThatWasReplacedAreUnknown()
{
    SmallLibrary library;
    std::string printing = "100 1";
    // Takes the string by reference, so each change below is what the store sees at its next call.
    const auto printingOf = [&printing](BookId) { return printing; };
    CLMSearchStore& store = library.searches;
    store.SetPrintingOf(printingOf);
    CLMSearchParams request = library.request("love", {library.bible});
    const RunKey run = store.RegisterRun(request);
    store.AddBookHits(run, {.book = library.bible, .sections = {4, 5}, .words = {{4, 2}}, .sectionCount = 6});
    // A change in the second number alone leaves the hits valid, one in the first makes them
    // unknown.
    printing = "100 2"; // only copied
    QCOMPARE(store.GetHits(run, library.bible)->sections, SectionList({4, 5}));
    printing = "200 3";
    QVERIFY(!store.GetHits(run, library.bible)->problem.isEmpty());
    // The old word positions aren't given out either, as they would mark wrong words.
    QVERIFY(store.sectionHits(run, library.bible, 4).empty());

    // Hits that don't fit at the moment are saved nevertheless, together with the printing they
    // belong to. This is why they can come back at the end.
    QVERIFY(store.SaveResult(run));
    CLMSearchStore later;
    later.SetPrintingOf(printingOf);
    QVERIFY(later.Open(library.path("userdata.db3")) && later.LoadResult(run, library.map));
    QVERIFY(!later.GetHits(run, library.bible)->problem.isEmpty());
    printing = "100 4"; // the old edition is back
    QCOMPARE(later.GetHits(run, library.bible)->sections, SectionList({4, 5}));
}

/// There the Bible is number 9, and the note number 5 is number 50 here. Book 10 comes again with another number.
void SearchStoreTest::savedRunsComeFromAnotherFileOnce()
{
    SmallLibrary there, here;
    // Registers, fills and saves a run for one book and gives its key.
    const auto save = [](SmallLibrary& library, const char* query, BookId book, SectionList sections) {
        CLMSearchParams request = library.request(query, {book});
        const RunKey run = library.searches.RegisterRun(request);
        library.searches.AddBookHits(run, {.book = book, .sections = std::move(sections)});
        library.searches.SaveResult(run);
        return run;
    };
    // The third run of the other file becomes the same as this one once book 9 is read as 1, so it
    // isn't taken over.
    save(here, "faith", BookId(1), {4});
    const RunKey love = save(there, "love", BookId(10), {4, 5});
    save(there, "hope", BookId(), {5, 6});
    save(there, "faith", BookId(9), {4});
    sqlite3x::sqlite3_connection(there.path("userdata.db3")).execute("update RESULT set ID = ID - 100"); // long ago

    QString problem;
    // The first round takes two runs. The second gives book 10 another number, yet takes none,
    // because both are known already.
    for (const auto& [book, count] : {std::pair(1, 2), std::pair(2, 0)})
        QCOMPARE(here.searches.TakeOver(there.path("userdata.db3"), {{9, 1}, {10, book}}, {{5, 50}}, problem), count);
    QCOMPARE(problem, QString());
    const std::vector<CLMSearchStore::SavedSearch> saved = here.searches.LoadAllResults();
    QCOMPARE(saved.size(), 3u);
    // A run keeps the key it had in the other file, which was lowered by 100 above.
    QCOMPARE(saved[1].run + 100, love);
    for (const auto& [run, request] : saved)
        QVERIFY(here.searches.LoadResult(run, here.map));
    QCOMPARE(here.searches.GetHits(saved[1].run, BookId(1))->sections, SectionList({4, 5}));
    // Note 5 becomes 50 and note 6, which has no new number, stays. The sections are in order
    // again afterwards.
    QCOMPARE(here.searches.GetHits(saved[2].run, BookId())->sections, SectionList({6, 50}));
}

void SearchStoreTest::aRunThatCantBeSavedLeavesTheOldOneWhole()
{
    SmallLibrary library;
    CLMSearchStore& store = library.searches;
    CLMSearchParams request = library.request("love", {library.bible});
    const RunKey run = store.RegisterRun(request);
    store.AddBookHits(run, {.book = library.bible, .sections = {4, 5}});
    QVERIFY(store.SaveResult(run));
    {
        // For book 2 the index has to work out abs(2 - 3 - 9223372036854775807), the one 64-bit
        // value without a positive counterpart, and SQLite refuses the row. Other books aren't
        // touched by it. The block closes this connection before the store writes.
        sqlite3x::sqlite3_connection database(library.path("userdata.db3"));
        // No such number can be told, so nothing of this book can be stored.
        database.execute("create index FULL on RESULT (abs(BOOKID - 3 - 9223372036854775807)) where BOOKID = 2");
    }
    // These hits could be stored by themselves. As the other book fails, they must not replace the
    // old ones.
    store.AddBookHits(run, {.book = library.bible, .sections = {4}});
    store.AddBookHits(run, {.book = library.otherBible, .sections = {4}});
    QSignalSpy failures(&store, &lm::UserDataStore::failed);
    QVERIFY(!store.SaveResult(run));
    // The failure is told once, not once for each book.
    QCOMPARE(failures.size(), 1);

    CLMSearchStore later;
    later.Open(library.path("userdata.db3"));
    QVERIFY(later.LoadResult(run, library.map));
    // Nothing of the failed save is left: neither the second book nor the shorter list for the
    // first.
    QCOMPARE(later.GetBooks(run), std::vector{library.bible});
    QCOMPARE(later.GetHits(run, library.bible)->sections, SectionList({4, 5}));
}

/// Whatever the default Bible is by then.
void SearchStoreTest::passagesOfASavedRunStayThoseVerses()
{
    SmallLibrary library;
    QVERIFY(library.map.Open(lm::programDataFile("bookmap.db3")));
    CLMSearchParams request = library.request("Jonah 2:1", {library.bible});
    request.kind = SearchKind::References;
    // Prepare turns the text into verses by the numbering of the Bible named here. In Jonah 2
    // Bibles differ in this.
    QCOMPARE(request.Prepare(library.map, "RV1909"), SearchError::None);
    const RunKey run = library.searches.RegisterRun(request);
    library.searches.AddBookHits(run, {.book = library.bible});
    QVERIFY(library.searches.SaveResult(run));

    CLMSearchStore later;
    QVERIFY(later.Open(library.path("userdata.db3")));
    // No Bible is named for loading, so the verses have to come from what was saved.
    QVERIFY(later.LoadResult(run, library.map));
    QVERIFY(later.request(run)->GetReferences() == request.GetReferences());

    // The same text then asks for something else, unless all count alike.
    CLMSearchParams other = request;
    other.Prepare(library.map, "KJV");
    // Requests are equal only if their verses are too, not just their text.
    QVERIFY(!(other == request));
    // Pointers, because a list of the requests themselves would hold copies and leave both
    // unchanged.
    for (CLMSearchParams* const wish : {&other, &request})
        wish->AdjustDiacritics("Genesis 1:1-Revelation 22:21");
    other.Prepare(library.map, "KJV");
    request.Prepare(library.map, "WEB");
    // The whole Bible is the same passage in both numberings.
    QVERIFY(other == request);
}

void SearchStoreTest::theHistoryHasEachRequestOnce()
{
    SmallLibrary library;
    CLMSearchStore& store = library.searches;
    // Lists the queries from the oldest to the newest.
    const auto history = [&] {
        QStringList queries;
        for (const CLMSearchParams& request : store.LoadAllParams())
            queries.append(request.GetSearchString());
        return queries;
    };
    // Two windows in one second.
    CLMSearchParams love = library.request("love", {library.bible});
    CLMSearchParams hope = library.request("hope", {library.bible});
    // With equal times only the order of the calls can tell which request came last.
    love.id = hope.id = 1000;
    store.RegisterRun(love);
    store.RegisterRun(hope);
    store.RegisterRun(love);
    // Asking for "love" again moves it to the end and doesn't list it twice.
    QCOMPARE(history(), QStringList({"hope", "love"}));

    const RunKey kept = store.RegisterRun(hope);
    store.AddBookHits(kept, {.book = library.bible});
    store.SaveResult(kept);
    for (int i = 0; i < 120; ++i) {
        CLMSearchParams other = library.request(QStringLiteral("word%1").arg(i), {library.bible});
        store.RegisterRun(other);
    }
    // The history is cut although 120 more requests came. The bound leaves room for a hundred of
    // them beside the saved one.
    QVERIFY(history().size() <= 101);
    // Older than all the others, but kept because its result is saved.
    QVERIFY(history().contains("hope"));
}

void SearchStoreTest::savedRunsTellTheirTimeForEver()
{
    constexpr qint64 year = 31'556'952;
    // A key has 31 bits for the seconds, so it starts again from 0 at this time.
    constexpr qint64 keysBeginAnew = qint64(1) << 31; // in 2038
    for (const qint64 now : {keysBeginAnew - 12 * year, keysBeginAnew - 1, keysBeginAnew + 3 * year}) {
        // A key is read as the time nearest to now that fits. One second before the turn, a run
        // made 60 seconds ahead has key 59 and must give 2147483707, not 59. A run from 14 years
        // ago has to be told from one to come.
        for (const qint64 made : {now - 14 * year, now, now + 60}) {
            const RunKey run(std::int32_t(made % keysBeginAnew));
            QCOMPARE(CLMSearchStore::GetTime(run, now).toSecsSinceEpoch(), made);
        }
    }
}

void SearchStoreTest::theHistoryDoesntGoByTheClock()
{
    SmallLibrary library;
    CLMSearchStore& store = library.searches;
    // More requests than the history holds, so that each further one pushes out another.
    for (int i = 0; i < 120; ++i) {
        CLMSearchParams request = library.request(QStringLiteral("word%1").arg(i), {library.bible});
        store.RegisterRun(request);
    }
    // All that was before the clock was put back a year.
    sqlite3x::sqlite3_connection(library.path("userdata.db3"))
        .execute("update PARAM set LASTTIME = LASTTIME + 31536000");
    // By their times these two are older than all the rest. They must neither be dropped first nor
    // be sorted to the front.
    for (const char* query : {"first", "last"}) {
        CLMSearchParams request = library.request(QLatin1String(query), {library.bible});
        store.RegisterRun(request);
    }
    const std::vector<CLMSearchParams> history = store.LoadAllParams();
    // The newest stand last, in the order they were registered.
    QCOMPARE(history.at(history.size() - 2).GetSearchString(), "first");
    QCOMPARE(history.back().GetSearchString(), "last");
}

QTEST_GUILESS_MAIN(SearchStoreTest)
#include "SearchStoreTest.moc"
