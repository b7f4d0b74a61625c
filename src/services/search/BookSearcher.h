#pragma once

#include "search/BookHits.h"
#include "search/QueryWords.h"
#include "words/SearchParams.h"

#include <functional>
#include <string>

class CLMAnnotationStore;
class CLMBook;
class CLMSearchWordFinder;

namespace lm
{

class Nearness;

/// What a search needs beside its request.
struct SearchHelp {
    const CLMBookMap& map;
    std::string translation; // of the default Bible, asked for on the window thread
    QString thesaurus;       // path; a missing file gives no synonyms
};

} // namespace lm

/// One run in one thread: no global and no setting is read in here.
class CLMBookSearcher
{
public:
    /// The request is prepared.
    CLMBookSearcher(CLMSearchParams request, lm::SearchHelp help);

    /// Asks `isStopped` before each term. A book that can't be searched has no hits. `within`: only in these sections.
    lm::BookHits SearchBook(const CLMBook& book, const std::function<bool()>& isStopped = {},
                            const SectionList* within = nullptr);
    /// In notes on the books of the request, or on any book when it names none.
    lm::BookHits SearchAnnotations(const CLMAnnotationStore& notes, const SectionList* within = nullptr);

private:
    lm::BookHits search(lm::BookId book, CLMSearchWordFinder& finder, const lm::Nearness& nearness,
                        const std::function<bool()>& isStopped, const SectionList* within);

    CLMSearchParams m_request;
    lm::SearchHelp m_help;
    lm::QueryWords m_words;
};
