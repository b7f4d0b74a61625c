/*
 * Finds the sections of books that mention Bible passages. SearchReferences gives searchBooks a
 * function that evaluates the query for one book: a term is read into ranges, a range is taken
 * apart into verses, chapters or books along with their counterparts in other countings, and these
 * are looked up in the book. GetSearchedRanges evaluates the same kind of query without a book and
 * gathers the ranges themselves. A term that is no reference throws RefusedTerm, which ends the
 * evaluation on both paths.
 */
#include "lmfind/ReferenceSearch.h"

#include "richtext/ReferenceFinder.h"

using namespace lm::find;

namespace
{

const lm::BibleVerses& verses()
{
    return lm::BibleData::ofProgram().verses;
}

/// Throws when the term is no reference.
std::vector<Range> readRanges(const cLanguageString& term)
{
    const lm::ParsedReferences references = lm::ParseReferences(term.text());
    if (!references.canBeSearched())
        throw RefusedTerm("no reference");
    return references.ranges;
}

/// The same verse, chapter or book as others count it; only itself when the translation is named.
std::vector<cBibleReference> sameVerse(const Range& range, const cBibleReference& verse)
{
    std::vector<cBibleReference> all{verse};
    if (!range.isTranslationNamed)
        std::ranges::copy(verses().GetListOfAliases(verse), std::back_inserter(all));
    return all;
}

std::vector<cBibleReference> sameChapter(const Range& range, const cBibleReference& verse)
{
    // The verse is left out so that findMentions looks up the chapter as a whole.
    std::vector<cBibleReference> all{{verse.book, verse.chapter}};
    if (!range.isTranslationNamed)
        std::ranges::copy(verses().GetSimilarChapters(verse.book, verse.chapter), std::back_inserter(all));
    return all;
}

std::vector<cBibleReference> sameBook(const Range& range, const cBibleReference& verse)
{
    std::vector<cBibleReference> all{{verse.book}};
    if (!range.isTranslationNamed)
        for (const int book : verses().GetSimilarBooks(verse.book))
            all.push_back({book});
    return all;
}

/// Each verse, chapter or book of the range, whichever it is made of.
template <class Visit>
void forEachPart(const Range& range, Visit visit)
{
    // Pairs the step to the next part with the function that lists its counterparts. The walk ends
    // when the range gives no next part.
    const auto walk = [&](auto next, auto same) {
        for (std::optional<cBibleReference> part = range.start; part; part = (range.*next)(*part))
            for (const cBibleReference& reference : same(range, *part))
                visit(reference);
    };
    switch (range.GetRangeType()) {
    case Range::RangeType::Verse:
        return walk(&Range::GetNextVerse, sameVerse);
    case Range::RangeType::Chapter:
        return walk(&Range::GetNextChapter, sameChapter);
    case Range::RangeType::Book:
        return walk(&Range::GetNextBook, sameBook);
    }
}

/// A passage that ends with its last number that isn't 0, and all larger ones that it lies in.
std::vector<int> findMentions(const cDodiBook& book, const cBibleReference& r, bool exhaustive)
{
    // Without a verse, everything below the chapter or book counts as well.
    std::vector<int> sections =
        r.verse ? book.GetOccurrences(r.book, r.chapter, r.verse) : book.GetAllOccurrences(r.book, r.chapter);
    const auto add = [&](const std::vector<int>& more) { sections.insert(sections.end(), more.begin(), more.end()); };
    // For John 3:16 this adds the places that give John 3 or John with all verses; for John 3,
    // those that give John with all chapters.
    if (r.verse) {
        add(book.GetOccurrences(r.book, r.chapter, 0, cMention::AllVerses));
        add(book.GetOccurrences(r.book, 0, 0, cMention::AllVerses));
    } else if (r.chapter) {
        add(book.GetOccurrences(r.book, 0, 0, cMention::AllChapters));
    }
    // An exhaustive search also takes places that name only the chapter or only the book. A verse
    // gets both, a chapter just the book, and a book has nothing above it.
    if (exhaustive && r.verse)
        add(book.GetOccurrences(r.book, r.chapter));
    if (exhaustive && r.chapter)
        add(book.GetOccurrences(r.book));
    return sections;
}

Found findTerm(const cDodiBook& book, const cLanguageString& term, bool exhaustive)
{
    Found found;
    // Such a term finds nothing but isn't refused, so the rest of the query still counts.
    if (term.GetLanguage() != lm::LanguageId::English)
        return found;
    // Ranges, counterparts and larger passages can give a section several times and in any order;
    // the KeySet made below holds each once, ascending.
    std::vector<int> sections;
    for (const Range& range : readRanges(term))
        forEachPart(range, [&](const cBibleReference& reference) {
            std::ranges::copy(findMentions(book, reference, exhaustive), std::back_inserter(sections));
        });
    found.sections = lm::KeySet(std::move(sections));
    found.terms = {term};
    return found;
}

} // namespace

Results SearchReferences(const cRefInput& input, const AskAboutBook& ask)
{
    return searchBooks(
        input.books, input.query,
        [&input](const cDodiBook& book, const Expression& query) {
            // Each section is a unit of its own here, so the operators work on single sections.
            const Units units(book, Units::Kind::Section);
            return evaluateQuery<Found>(
                query, [&](const cLanguageString& term) { return findTerm(book, term, input.exhaustive); },
                [&](Found& left, Operator operation, Found right) {
                    combine(left, operation, std::move(right), units);
                });
        },
        ask);
}

std::vector<Range> GetSearchedRanges(const cLanguageString& query)
{
    const Query parsed = parseQuery(query);
    if (parsed.error != QueryError::None)
        return {};
    using Ranges = std::vector<Range>;
    const auto read = [](const cLanguageString& term) {
        Ranges ranges;
        for (const Range& range : readRanges(term)) {
            ranges.push_back(range);
            // Only a range that starts and ends at the same reference gets its counterparts, each
            // as a range of its own. Longer ranges stay as they were written.
            if (!range.isTranslationNamed && range.start == range.end)
                for (const cBibleReference& alias : verses().GetListOfAliases(range.start))
                    ranges.emplace_back(alias, alias);
        }
        return ranges;
    };
    try {
        return evaluateQuery<Ranges>(parsed.expression, read, [](Ranges& left, Operator operation, Ranges right) {
            // What the query excludes isn't to be marked: "a NOT b OR c" gives a and c. The
            // excluded term has been read by then, so it can still be refused.
            if (operation != Operator::Not)
                std::ranges::copy(right, std::back_inserter(left));
        });
    } catch (const RefusedTerm&) {
        // One refused term empties the whole result, even when others could be read.
        return {};
    }
}
