#pragma once

#include "search/BookHits.h"
#include "search/BookSearcher.h"

#include <QObject>
#include <QThreadPool>

#include <deque>

class CLMBookCache;
class CLMSearchStore;

namespace lm
{

/// Runs one search after another in the background, and hands their hits to the store book by book. Called on the
/// window thread, where the signals come too, never before the call that causes them has returned.
class SearchRunner : public QObject
{
    Q_OBJECT

public:
    SearchRunner(CLMBookCache& books, const CLMBookMap& map, CLMSearchStore& store, QString thesaurus);
    /// Stops and waits: at most one look-up, 50 ms.
    ~SearchRunner() override;

    /// Unpacks the book, so that the first search in it is as quick as the next. The store tells the user when it is
    /// damaged.
    void prepare(lm::BookId book);
    /// Queues the run. `within`: keep only what that run found.
    lm::RunKey start(CLMSearchParams request, lm::RunKey within = {});
    /// At once, without the queue.
    lm::RunKey searchNotes(CLMSearchParams request, const CLMAnnotationStore& notes);
    /// Own books and notes change as the user writes: what the run found there is looked up anew, at once. What is
    /// gone is left out, what is new isn't added.
    void followWriting(lm::RunKey run, const CLMAnnotationStore& notes);
    /// Its window has closed: the run is dropped, and nothing more is heard of it.
    void stop(lm::RunKey run);

signals:
    void progress(lm::RunKey run, float percent, const QString& text);
    /// Its hits are in the store. Books come in the order of the request; 0 stands for notes.
    void bookDone(lm::RunKey run, lm::BookId book);
    void finished(lm::RunKey run);

private:
    struct Run;
    using RunPtr = std::shared_ptr<Run>;

    SearchHelp help() const;
    void startNext();
    /// On the threads of the pool.
    void searchBooks(const RunPtr& run);
    BookHits searchBook(const Run& run, CLMBookSearcher& searcher, std::size_t index) const;
    void take(const RunPtr& run, std::size_t index, const BookHitsPtr& hits);
    void finish(const RunPtr& run);
    void tellProgress(const Run& run);

    CLMBookCache& m_books;
    const CLMBookMap& m_map;
    CLMSearchStore& m_store;
    const QString m_thesaurus;
    std::deque<RunPtr> m_runs; ///< the first is under way
    QThreadPool m_pool;
};

/// Why hits can't be shown (any longer), for the user: the book is missing, damaged, or was replaced since it was
/// searched.
QString findProblem(CLMBookCache& books, const BookHits& hits);

} // namespace lm
