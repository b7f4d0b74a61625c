/*
 * Searches two books on one thread while the test's own thread opens the same books from the same
 * cache and keeps changing the settings, until the searching thread clears a flag; the hits are
 * then compared with the known count.
 */
#include "SmallLibrary.h"

#include "core/Settings.h"
#include "locations/BookLocation.h"
#include "search/BookSearcher.h"

#include <QtTest>

#include <thread>

/// Means most when run with the thread sanitizer.
class WhileReadingTest : public QObject
{
    Q_OBJECT

private slots:
    void theReaderGoesOnWhileAThreadSearches();
};

void WhileReadingTest::theReaderGoesOnWhileAThreadSearches()
{
    SmallLibrary library;
    constexpr int rounds = 200;
    int hits = 0;
    std::atomic isSearching = true;
    // A failing QVERIFY below returns early; the jthread then joins in its destructor, before the
    // variables it uses go.
    std::jthread search([&] {
        for (int round = 0; round < rounds; ++round) {
            for (const char* query : {"love", "lov*", "never fails"}) {
                const lm::BookId id = round % 2 ? library.bible : library.otherBible;
                CLMBookSearcher searcher(library.request(query, {id}), {library.map, "KJV", {}});
                hits += static_cast<int>(searcher.SearchBook(*library.books.GetBook(id)).sections.size());
            }
        }
        isSearching = false;
    });

    const auto settings = CLMSettings::Instance();
    for (int step = 0; isSearching; ++step) {
        settings->m_bookfontface = 120 + step % 5;
        settings->m_bookfontsize = 168 + step % 6;
        settings->m_masterBible = std::int32_t(step % 2 ? library.bible : library.otherBible);
        const lm::BookId id = step % 2 ? library.otherBible : library.bible;
        QVERIFY(library.books.GetBook(id)->GetContent(CLMBookLocation(id, 3), {.wholePage = true}));
    }
    search.join();
    // In two rounds the first Bible gives 2, 2 and 1 verses and the second 1 for each query: 8
    // hits, so 800 in 200 rounds.
    QCOMPARE(hits, rounds / 2 * (2 + 2 + 1 + 1 + 1 + 1));
}

QTEST_GUILESS_MAIN(WhileReadingTest)
#include "WhileReadingTest.moc"
