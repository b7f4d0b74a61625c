/*
 * Turns the typed query and range into what a search runs on: an expression or passages, and a
 * scope. AdjustDiacritics() cleans and stores the query; Prepare() parses that stored text, so it
 * comes second. It drops what an earlier call found. Two searches are compared by what was asked
 * and by the numbering, not by the parsed results.
 */
#include "words/SearchParams.h"

#include "base/Diacritics.h"
#include "locations/BookLookup.h"
#include "locations/ReferenceGrammar.h"
#include "locations/Versification.h"

#include <algorithm>
#include <set>
#include <tuple>

namespace
{

/// From the first verse to the last is all that a Bible has, with the books that others lack.
bool isWholeBible(const BCVRange& range)
{
    const auto& [start, end] = range;
    // A chapter or verse of 0 is one left out. An end at 22:21 reaches the end of the Bible, one
    // at 22:20 doesn't.
    const bool toTheEnd = end.c == 0 || (end.c == 22 && (end.v == 0 || end.v >= 21));
    return start.b == 1 && start.c <= 1 && start.v <= 1 && end.b == 66 && toTheEnd;
}

/// Whether its names mean others in most Bibles, or in the default one, as "1 Kings" does where it is 1 Samuel.
bool hasOtherBooks(const QString& text, const std::vector<BCVRange>& passages, const CLMBookMap& map)
{
    const auto bookOf = [](const BCVRange& passage) { return passage.start.b; };
    const std::string usual = CLMBookMap::usualNumbering;
    // A set, so that a default equal to the usual numbering is read once. Text that can't be read
    // there counts as different; chapters and verses aren't compared.
    return std::ranges::any_of(std::set{usual, lm::BookLookup::current().defaultTranslation()}, [&](const auto& other) {
        const auto there = lm::readTypedRange(text, map, other);
        return !there || !std::ranges::equal(*there, passages, {}, bookOf, bookOf);
    });
}

} // namespace

// Form C has to come after AdjustDiacriticalSymbols(), which writes alpha with an acute as U+1F71:
// it becomes U+03AC.
void CLMSearchParams::AdjustDiacritics(const QString& query)
{
    // Pasted words may stand in several lines. Copies of the query go to other programs, which know just one way to
    // write an accent.
    m_query = AdjustDiacriticalSymbols(query.simplified()).normalized(QString::NormalizationForm_C);
    m_query.removeIf([](QChar c) { return c.category() == QChar::Other_Format; }); // such as soft hyphens
}

SearchError CLMSearchParams::Prepare(const CLMBookMap& map, const std::string& translation)
{
    m_expression.clear();
    m_references.clear();
    m_scope.clear();
    m_isPhrase = false;
    numbering.clear();
    // Sets the numbering but never clears it, so one passage in the references or the scope is
    // enough. Aliases are looked up for the first and last verse, not for those between.
    const auto note = [&](const QString& text, const std::vector<BCVRange>& passages) {
        if (hasOtherBooks(text, passages, map))
            numbering = translation;
        for (const auto& [start, end] : passages)
            if (!map.GetAliasedVerses(start).empty() || !map.GetAliasedVerses(end).empty())
                numbering = translation;
    };

    bool isMissing = false;
    if (kind == SearchKind::References) {
        const auto references = lm::readTypedReferences(m_query, map, translation);
        if (!references)
            return SearchError::ReferenceRange;
        if (references->empty())
            return SearchError::EmptyQuery;
        note(m_query, *references);
        // Remembered rather than returned at once, so that the references and the scope still get
        // filled.
        isMissing = !lm::findMissing(*references, map).empty();
        for (const BCVRange& passage : *references) // as links in books count
            std::ranges::copy(map.InTranslation(passage, CLMBookMap::allBooks), std::back_inserter(m_references));
    } else {
        m_isPhrase = kind == SearchKind::Phrase || kind == SearchKind::GreekPhrase;
        QueryModes modes{.greek = kind == SearchKind::Greek || kind == SearchKind::GreekPhrase,
                         .lemma = lemma,
                         .phrase = m_isPhrase,
                         .titles = kind == SearchKind::Subject};
        SearchError error = ParseSearchExpression(m_query, modes, m_expression);
        // The second try reads words side by side as operands. If it works, the search is no
        // phrase any more; if not, the first error is returned, not the second.
        if (m_isPhrase && error == SearchError::InvalidWord) {
            modes.phrase = false;
            modes.phrases = true;
            m_isPhrase = ParseSearchExpression(m_query, modes, m_expression) != SearchError::None;
            error = m_isPhrase ? error : SearchError::None;
        }
        if (error != SearchError::None)
            return error;
    }

    auto scope = lm::readTypedRange(range, map, translation);
    if (!scope)
        return SearchError::ReferenceRange;
    // One passage that spans the Bible outweighs the others: the scope stays empty, and the range
    // doesn't affect the numbering.
    if (std::ranges::none_of(*scope, isWholeBible)) {
        note(range, *scope);
        m_scope = std::move(*scope);
    }
    return isMissing || !lm::findMissing(m_scope, map).empty() ? SearchError::ReferenceRange : SearchError::None;
}

bool operator==(const CLMSearchParams& a, const CLMSearchParams& b)
{
    const auto rest = [](const CLMSearchParams& params) {
        return std::tie(params.kind, params.m_query, params.books, params.range, params.proximity, params.within,
                        params.numbering);
    };
    // A wish added to lm::searchWishes is compared without a change here; other fields have to
    // join the tuple above.
    const auto isSame = [&](const lm::SearchWish& wish) { return a.*wish.wish == b.*wish.wish; };
    return rest(a) == rest(b) && std::ranges::all_of(lm::searchWishes, isSame);
}
