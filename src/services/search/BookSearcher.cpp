/*
 * Runs one search request over a book or over the notes and returns the sections and word
 * positions that match. The searcher first sets up a finder with the request and its range, then
 * an Evaluation walks the expression, asks the finder for its terms and joins the lists. Last, the
 * result is cut down to the allowed sections and to the words that stand in them. The query words
 * are kept between calls and are tuned to one book at a time, so they are set anew before each
 * search.
 */
#include "search/BookSearcher.h"

#include "books/Book.h"
#include "books/WordFinder.h"
#include "locations/Versification.h"
#include "search/Nearness.h"
#include "search/NoteFinder.h"
#include "search/WordRuns.h"

namespace
{

using Kind = CLMSearchTerm::Kind;
using Operator = CLMSearchTerm::Operator;

/// Asks a finder for the terms of a request, and puts together what it finds.
class Evaluation
{
public:
    // Keeps references only, so it must not outlive its arguments. It is used as a temporary
    // within one expression, which also keeps an empty `isStopped` passed in place alive long
    // enough.
    Evaluation(const CLMSearchParams& request, lm::QueryWords& words, CLMSearchWordFinder& finder,
               const lm::Nearness& nearness, const std::function<bool()>& isStopped)
        : m_request(request)
        , m_words(words)
        , m_finder(finder)
        , m_nearness(nearness)
        , m_isStopped(isStopped)
    {
    }

    WordHits search(const lm::SearchHelp& help)
    {
        switch (m_request.kind) {
        case SearchKind::References:
            return m_finder.LimitToRange(
                m_finder.FindReferences(m_request.GetReferences(), help.map, help.translation));
        case SearchKind::BookPhrase:
            // The finder may look up the whole string itself. Without a value it leaves the work
            // to the general evaluation below; an empty result, in contrast, is an answer.
            if (auto hits = m_finder.FindPhrase({{m_request.GetSearchString()}}))
                return std::move(*hits);
            return evaluate(m_request.GetExpression());
        default:
            return m_request.IsPhrase() ? findPhrase(m_request.GetExpression()) : evaluate(m_request.GetExpression());
        }
    }

private:
    /// From left to right. Words side by side are alternatives.
    WordHits evaluate(const CLMSearchExpression& expression)
    {
        // Starting from nothing with Or takes over the first term as it is. No operator binds more
        // strongly than another: a Or b And c means (a Or b) And c, unless a group says otherwise.
        WordHits hits;
        Operator op = Operator::Or;
        for (const CLMSearchTerm& term : expression) {
            if (term.kind == Kind::Operator) {
                op = term.op;
                continue;
            }
            WordHits found = term.kind == Kind::Phrase ? findPhrase(*term.group)
                             : term.group              ? evaluate(*term.group)
                                                       : find(term);
            if (expression.size() == 1)
                return found;
            hits.sections = m_nearness.combine(op, hits.sections, found.sections);
            // Words of an excluded term are nothing to mark. With the other operators words may
            // remain in sections that have dropped out; the searcher removes them at the end.
            if (op != Operator::Not)
                hits.words = UniteSorted(hits.words, found.words);
            // An operator counts for the next term only; without a new one, the term after that is
            // an alternative again.
            op = Operator::Or;
        }
        return hits;
    }

    WordHits find(const CLMSearchTerm& term)
    {
        if (m_request.kind == SearchKind::Titles)
            return {m_finder.FindInTitles(term.text), {}};
        return findPhrase({term});
    }

    /// The words that are both.
    lm::WordRuns findLemmaWithTag(const CLMSearchTerm& term)
    {
        // Both tables hold positions in the text, so their intersection leaves the places where
        // one and the same word has the lemma as well as the tag.
        const PositionTable lemmas = lm::WordRuns(m_finder, term.text, Kind::GreekLemma).words();
        const PositionTable tags = m_finder.FindWordPattern(term.tag, Kind::MorphTag).words;
        return lm::WordRuns(IntersectSorted(lemmas, tags));
    }

    /// The terms where they follow each other.
    WordHits findPhrase(const CLMSearchExpression& terms)
    {
        // Checked once per phrase or single term. After a stop the remaining terms find nothing,
        // so what comes out is incomplete: in "a Not b" the sections of b might not have been
        // taken away. The caller must not treat it as a finished result.
        if (m_isStopped && m_isStopped())
            return {};
        std::vector<QStringList> words;
        // Keeps one list per term in the same order, so that words[i] are the choices for terms[i]
        // further down.
        std::ranges::transform(terms, std::back_inserter(words),
                               [this](const auto& term) { return m_words.choices(term); });
        const auto isWord = [](const CLMSearchTerm& term) {
            return term.kind == Kind::Word || term.kind == Kind::GreekWord || term.kind == Kind::HebrewWord;
        };
        // Lemmas, tags and other special terms can't be handed over as mere words, since their
        // kind would be lost. They go through the runs below, as does a phrase for which the
        // finder returns no value.
        if (std::ranges::all_of(terms, isWord)) {
            if (auto hits = m_finder.FindPhrase(words))
                return std::move(*hits);
        }

        lm::WordRuns runs;
        for (std::size_t i = 0; i < terms.size(); ++i) {
            // Gathers the places of all choices for this term before joining. With the choices
            // "go" and "went" followed by "up", both "go up" and "went up" are kept.
            lm::WordRuns next;
            if (terms[i].kind == Kind::LemmaWithTag)
                next = findLemmaWithTag(terms[i]);
            else
                for (const QString& word : words[i])
                    next.add(lm::WordRuns(m_finder, word, terms[i].kind));
            // The first term has nothing before it that it could follow, so its runs are the
            // start; each further term keeps only the runs it continues.
            runs = i == 0 ? std::move(next) : runs.followedBy(next);
        }
        return m_finder.LimitToRange(WordHits::Of(runs.words()));
    }

    const CLMSearchParams& m_request;
    lm::QueryWords& m_words;
    CLMSearchWordFinder& m_finder;
    const lm::Nearness& m_nearness;
    const std::function<bool()>& m_isStopped;
};

} // namespace

// The query words are built from the members, not from the parameters, which have been moved from
// by then. This relies on the members being declared in this order.
CLMBookSearcher::CLMBookSearcher(CLMSearchParams request, lm::SearchHelp help)
    : m_request(std::move(request))
    , m_help(std::move(help))
    , m_words(m_request, m_help.thesaurus)
{
}

lm::BookHits CLMBookSearcher::SearchBook(const CLMBook& book, const std::function<bool()>& isStopped,
                                         const SectionList* within)
{
    const auto information = book.GetInformation();
    const lm::BookId id = information->GetBookId();
    const auto finder = book.GetWordFinder();
    if (!finder)
        return {.book = id, .problem = QObject::tr("This book has no text that can be searched.")};
    // Without word forms the list is null, which also clears the one left from the book before.
    m_words.setBook(m_request.wordForms ? book.GetWordList() : nullptr);
    const bool isBible = information->GetCategory() == ebcBibles;
    std::vector<BCVRange> scope;
    for (const BCVRange& range : m_request.GetScope()) {
        // A range of the request may become several in the numbering of this book. Only a Bible
        // passes its translation; for other books the name is empty.
        for (BCVRange& own :
             m_help.map.InTranslation(range, isBible ? information->GetAbbreviation() : std::string())) {
            m_help.map.ResolveRange(own);
            scope.push_back(std::move(own));
        }
    }
    finder->SetParams(m_request);
    finder->SetSearchRange(scope);
    // Chapters and books as units are for Bibles only; elsewhere words have to meet in one
    // section.
    const lm::Nearness nearness(book.GetStructure(), isBible ? m_request.proximity : SearchProximity::Section);
    return search(id, *finder, nearness, isStopped, within);
}

lm::BookHits CLMBookSearcher::SearchAnnotations(const CLMAnnotationStore& notes, const SectionList* within)
{
    lm::NoteFinder finder(notes);
    finder.SetParams(m_request);
    // The note finder ignores the range but builds its list of notes here, from the books in the
    // request. The call can't be left out and has to follow SetParams.
    finder.SetSearchRange({});
    m_words.setBook(nullptr);
    return search({}, finder, {CLMBookStructure::None(), SearchProximity::Section}, {}, within);
}

lm::BookHits CLMBookSearcher::search(lm::BookId book, CLMSearchWordFinder& finder, const lm::Nearness& nearness,
                                     const std::function<bool()>& isStopped, const SectionList* within)
{
    WordHits found = Evaluation(m_request, m_words, finder, nearness, isStopped).search(m_help);
    if (within)
        found.sections = IntersectSorted(found.sections, *within);
    // Words that were found where others were missing are no hits.
    const auto& terms = m_request.GetExpression();
    // A single plain term needs no trimming, as its words and sections come from one lookup. For
    // "a And b" with a in sections 2 and 5 and b in 5, only section 5 is left, but the words still
    // include a in section 2.
    if (within || terms.size() > 1 || (terms.size() == 1 && terms.front().group))
        found.words = finder.GetWordsIn(found.sections, found.words);
    return {.book = book,
            .sections = std::move(found.sections),
            .words = std::move(found.words),
            .sectionCount = finder.GetSectionCount()};
}
