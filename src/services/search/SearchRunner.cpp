/*
 * Searches books on a pool of threads and brings their hits back in the order of the request.
 * start queues a Run, startNext sets the first one going, and the workers in searchBooks share out
 * its books by a common counter. Each result returns to the window thread as a queued call of
 * take, which hands it to the store and tells the listeners; finish then drops the run and begins
 * the next. The queue, the waiting hits and booksDone belong to the window thread, so they need no
 * lock.
 */
#include "search/SearchRunner.h"

#include "books/BookCache.h"
#include "books/WordFinder.h"
#include "locations/BookLookup.h"
#include "search/SearchStore.h"

#include <QThread>

#include <atomic>

namespace lm
{

namespace
{

QString missing()
{
    return SearchRunner::tr("This book is no longer in the library.");
}

QString replaced()
{
    return SearchRunner::tr("This book was replaced since it was searched. Search again.");
}

} // namespace

// Shared by the queue, the workers and the queued calls of take, so it lives on after stop has
// removed it from m_runs.
struct SearchRunner::Run {
    RunKey key;
    CLMSearchParams request;
    SearchHelp help;
    /// For each book of the request the sections to keep; empty unless the run searches within another.
    std::vector<BookHitsPtr> within = {};

    std::atomic<std::size_t> nextBook = 0;
    std::atomic<bool> isStopped = false;

    /// Hits of books that were quicker than those before them. Window thread only.
    std::map<std::size_t, BookHitsPtr> waiting = {};
    std::size_t booksDone = 0;
    bool isStarted = false;
};

SearchRunner::SearchRunner(CLMBookCache& books, const CLMBookMap& map, CLMSearchStore& store, QString thesaurus)
    : m_books(books)
    , m_map(map)
    , m_store(store)
    , m_thesaurus(std::move(thesaurus))
{
    // One core is left for the windows.
    m_pool.setMaxThreadCount(std::max(QThread::idealThreadCount() - 1, 1));
    m_pool.setThreadPriority(QThread::LowPriority);
}

SearchRunner::~SearchRunner()
{
    // Workers look at the flag between books and pass it on to the searcher; without it the wait
    // below would last until the whole request is done.
    for (const RunPtr& run : m_runs)
        run->isStopped = true;
    m_pool.waitForDone();
}

SearchHelp SearchRunner::help() const
{
    return {m_map, BookLookup::current().defaultTranslation(), m_thesaurus};
}

void SearchRunner::prepare(BookId id)
{
    m_pool.start([this, id] {
        const CLMBookPtr book = m_books.GetBook(id);
        try {
            if (const auto finder = book ? book->GetWordFinder() : nullptr)
                finder->FindWord(QStringLiteral("amen"), CLMSearchTerm::Kind::Word);
        } catch (const std::exception& error) {
            emit m_store.failed(
                tr("\"%1\" can't be searched, and parts of it may be missing or wrong. Put a good copy in "
                   "the place of its file; your notes and marks in it stay.\n\n%2")
                    .arg(QString::fromStdString(book->GetInformation()->GetTitle()), QString::fromUtf8(error.what())));
        }
    });
}

RunKey SearchRunner::start(CLMSearchParams request, RunKey within)
{
    const RunKey key = m_store.RegisterRun(request);
    const auto run = std::shared_ptr<Run>(new Run{.key = key, .request = std::move(request), .help = help()});
    if (within != 0) {
        // One entry for each book in the same order, as searchBook reads both lists at one index.
        // A book unknown to the earlier run gets empty hits, not a gap.
        for (const BookId book : run->request.books) {
            const BookHitsPtr hits = m_store.GetHits(within, book);
            run->within.push_back(hits ? hits : std::make_shared<BookHits>());
        }
    }
    m_runs.push_back(run);
    // A longer queue is moved on by finish and stop. If two of these calls are waiting, isStarted
    // makes the second do nothing.
    if (m_runs.size() == 1)
        QMetaObject::invokeMethod(this, &SearchRunner::startNext, Qt::QueuedConnection);
    return key;
}

RunKey SearchRunner::searchNotes(CLMSearchParams request, const CLMAnnotationStore& notes)
{
    const RunKey key = m_store.RegisterRun(request);
    m_store.AddBookHits(key, CLMBookSearcher(std::move(request), help()).SearchAnnotations(notes));
    const auto tell = [this, key] {
        emit bookDone(key, BookId());
        emit finished(key);
    };
    QMetaObject::invokeMethod(this, tell, Qt::QueuedConnection);
    return key;
}

void SearchRunner::followWriting(RunKey key, const CLMAnnotationStore& notes)
{
    std::optional<CLMSearchParams> request = m_store.request(key);
    if (!request)
        return;
    request->books.clear(); // notes have gone along with a book to its new edition, which has another number
    CLMBookSearcher searcher(*request, help());
    // searchBook asks this run only for its books, the sections to keep and the stop flag; the
    // query is in the searcher.
    Run own{.key = key, .request = {}, .help = help()};
    for (const BookId id : m_store.GetBooks(key)) {
        const BookHitsPtr hits = m_store.GetHits(key, id);
        if (!hits->problem.isEmpty())
            continue;
        // The sections found earlier are passed as the limit of the new look-up, and its result
        // takes the place of the old entry.
        if (id == 0) {
            m_store.AddBookHits(key, searcher.SearchAnnotations(notes, &hits->sections));
        } else if (const CLMBookPtr book = hits->printing.empty() ? m_books.GetBook(id) : nullptr; // own ones have none
                   book && book->GetInformation()->GetCategory() == ebcUserBooks) {
            own.request.books.push_back(id);
            own.within.push_back(hits);
        }
    }
    for (std::size_t i = 0; i < own.within.size(); ++i)
        m_store.AddBookHits(key, searchBook(own, searcher, i));
}

void SearchRunner::stop(RunKey key)
{
    m_store.RemoveResult(key);
    const auto run = std::ranges::find(m_runs, key, [](const RunPtr& run) { return run->key; });
    if (run == m_runs.end())
        return;
    (*run)->isStopped = true;
    // Workers may still be at a book of this run; take drops what they bring. If another run is in
    // front, startNext finds it started and leaves it alone.
    m_runs.erase(run);
    startNext();
}

void SearchRunner::startNext()
{
    if (m_runs.empty() || m_runs.front()->isStarted)
        return;
    const RunPtr run = m_runs.front();
    run->isStarted = true;
    tellProgress(*run);
    // No worker would report back on an empty request, so it ends here, and the loop below starts
    // no thread.
    if (run->request.books.empty())
        finish(run);
    for (int i = std::min(int(run->request.books.size()), m_pool.maxThreadCount()); i > 0; --i)
        m_pool.start([this, run] { searchBooks(run); });
}

void SearchRunner::searchBooks(const RunPtr& run)
{
    CLMBookSearcher searcher(run->request, run->help);
    const std::size_t count = run->request.books.size();
    // Reading the number and raising it is one atomic step, so no two workers get the same book.
    // One that is done early simply takes the next.
    for (std::size_t i = run->nextBook++; i < count && !run->isStopped; i = run->nextBook++) {
        const auto hits = std::make_shared<const BookHits>(searchBook(*run, searcher, i));
        QMetaObject::invokeMethod(
            this, [this, run, i, hits] { take(run, i, hits); }, Qt::QueuedConnection);
    }
}

BookHits SearchRunner::searchBook(const Run& run, CLMBookSearcher& searcher, std::size_t index) const
{
    const BookId id = run.request.books[index];
    // What the earlier search doesn't know, this one can't say either.
    if (!run.within.empty() && !run.within[index]->problem.isEmpty())
        return {.book = id, .problem = run.within[index]->problem};
    try {
        std::string reason;
        const CLMBookPtr book = m_books.GetBook(id, &reason);
        if (!book)
            return {.book = id, .problem = reason.empty() ? missing() : QString::fromStdString(reason)};
        BookHits hits = searcher.SearchBook(
            *book, [&run] { return run.isStopped.load(); },
            run.within.empty() ? nullptr : &run.within[index]->sections);
        hits.book = id;
        return hits;
    } catch (const std::exception& error) {
        // Each book needs an answer, even a failure, or take would wait for it and hold back those
        // behind it.
        return {.book = id, .problem = QString::fromUtf8(error.what())};
    }
}

// If book 2 is done first, it waits. Book 0 is handed on as it comes, and book 1 then brings 2
// along, so listeners hear of 0, 1, 2.
void SearchRunner::take(const RunPtr& run, std::size_t index, const BookHitsPtr& hits)
{
    run->waiting[index] = hits;
    const std::size_t count = run->request.books.size();
    for (auto next = run->waiting.begin(); next != run->waiting.end() && next->first == run->booksDone;
         next = run->waiting.begin()) {
        // Whoever hears of a book may stop the run.
        if (run->isStopped)
            return;
        m_store.AddBookHits(run->key, *next->second);
        const BookId book = next->second->book;
        run->waiting.erase(next);
        ++run->booksDone;
        emit bookDone(run->key, book);
        if (!run->isStopped)
            tellProgress(*run);
    }
    if (run->booksDone == count && !run->isStopped)
        finish(run);
}

void SearchRunner::finish(const RunPtr& run)
{
    // Removed before the signal, so that a listener may start or stop runs and startNext sees the
    // queue as it then is.
    std::erase(m_runs, run);
    emit finished(run->key);
    startNext();
}

// With 2 of 4 books done this tells 50 percent, then 66.25, as the next book counts as 0.65 done.
// For an empty request only the last branch runs, so nothing is divided by zero.
void SearchRunner::tellProgress(const Run& run)
{
    const auto tell = [&](float books, const QString& text) {
        emit progress(run.key, 100 * books / float(run.request.books.size()), text);
    };
    const QString& query = run.request.GetSearchString();
    const auto done = float(run.booksDone);
    if (run.booksDone > 0)
        tell(done, tr("Search Intersect \"%1\"").arg(query));
    if (run.booksDone < run.request.books.size())
        tell(done + 0.65F, tr("Search In Sections \"%1\"").arg(query));
    else
        emit progress(run.key, 100, tr("Ready"));
}

QString findProblem(CLMBookCache& books, const BookHits& hits)
{
    if (!hits.problem.isEmpty() || hits.book == 0)
        return hits.problem;
    std::string reason;
    const CLMBookPtr book = books.GetBook(hits.book, &reason);
    if (!book)
        return reason.empty() ? missing() : QString::fromStdString(reason);
    const auto finder = book->GetWordFinder();
    // A book without a finder counts as replaced, like one whose number of sections differs from
    // that of the search.
    return finder && finder->GetSectionCount() == hits.sectionCount ? QString() : replaced();
}

} // namespace lm
