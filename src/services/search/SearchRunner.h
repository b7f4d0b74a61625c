#pragma once

#include "search/BookHits.h"
#include "words/SearchParams.h"

#include <QObject>

class CLMAnnotationStore;
class CLMBookCache;
class CLMSearchStore;

namespace lm
{

class SearchRunner : public QObject
{
    Q_OBJECT

public:
    SearchRunner(CLMBookCache& books, const CLMBookMap& map, CLMSearchStore& store, QString thesaurus);
    ~SearchRunner() override; // stops and waits: at most one look-up, 50 ms
    /// Queues the run. `within`: keep only what that run found.
    lm::RunKey start(CLMSearchParams request, lm::RunKey within = {});
    lm::RunKey searchNotes(CLMSearchParams request, const CLMAnnotationStore& notes); // at once, without the queue
    void stop(lm::RunKey run); // its window has closed: the run is dropped
signals:
    void progress(lm::RunKey run, float percent, const QString& text);
    void bookDone(lm::RunKey run, lm::BookId book); // "1837", and "1840" with book 0
    void finished(lm::RunKey run);                  // "1838"
};

/// Why hits can't be shown (any longer), for the user: the book is missing, damaged, or was replaced since it was
/// searched.
QString findProblem(CLMBookCache& books, const BookHits& hits);

} // namespace lm
