/*
 * Carries out a search of one book in the way its type demands and keeps the answer as XML.
 * SearchWord hands the query and the public settings, as they are at that moment, to one of the
 * finders. Each finder's outcome becomes a SearchAnswer of section keys and words, which
 * ResultDocument writes out. An absent answer means that the search failed, which differs from an
 * answer without sections.
 */
#include "volumesearch/DiriSearch.h"

#include "lmfind/GreekSearch.h"
#include "lmfind/ReferenceSearch.h"
#include "lmfind/TextSearch.h"
#include "richtext/ReferenceFinder.h"
#include "volumesearch/ResultDocument.h"
#include "volumesearch/WordSearch.h"

using lm::find::Results;

namespace
{

QString typeOf(quint16 language)
{
    constexpr quint16 transliteration = 0x8217;
    switch (language) {
    case lm::LanguageId::Morphology:
        return QStringLiteral("morpho");
    case lm::LanguageId::Lemma:
        return QStringLiteral("lemma");
    case transliteration:
        return QStringLiteral("translit");
    default:
        return QStringLiteral("word");
    }
}

/// Nothing when the book or the query can't be searched.
std::optional<SearchAnswer> answerOf(const Results& results)
{
    // One book is searched at a time, so the first entry holds all there is. A book without hits
    // still gives an answer, with no sections.
    if (results.error != lm::find::QueryError::None || results.books.empty())
        return {};
    return SearchAnswer{.sections = results.books.front().GetSections().keys()};
}

std::optional<SearchAnswer> findText(const cTextInput& input)
{
    const Results results = SearchText(input);
    std::optional<SearchAnswer> answer = answerOf(results);
    // A term may be a phrase, but the list names single words, so it is split at the spaces.
    if (answer)
        for (const cLanguageString& term : results.books.front().GetTerms())
            for (const QString& word : term.text().split(u' ', Qt::SkipEmptyParts))
                answer->words.push_back({word, QStringLiteral("word")});
    return answer;
}

std::optional<SearchAnswer> findReference(const cRefInput& input)
{
    std::optional<SearchAnswer> answer = answerOf(SearchReferences(input));
    if (answer)
        answer->words = {{input.query.text(), QStringLiteral("reference")}};
    return answer;
}

std::optional<SearchAnswer> findGreek(const cGreekMorphInput& input)
{
    const Results results = SearchGreek(input);
    std::optional<SearchAnswer> answer = answerOf(results);
    // The words found may be lemmas, grammar or plain words, so each one's type follows from its
    // own language.
    if (answer)
        for (const cLanguageString& word : results.books.front().GetWords())
            answer->words.push_back({word.text(), typeOf(word.GetLanguage())});
    return answer;
}

cLanguageString inLanguages(const QString& text, quint16 language, const std::vector<quint16>& languages)
{
    // Languages for letters count only if there is exactly one for each. With three languages for
    // four letters, the whole query is in the one language.
    if (text.isEmpty() || languages.size() != std::size_t(text.size()))
        return {text, language};
    cLanguageString query;
    for (qsizetype i = 0; i < text.size(); ++i)
        query += {text[i], languages[std::size_t(i)]};
    return query;
}

} // namespace

// A search for grammar starts out in the language of grammar, so that a query such as "N-N" is
// read as a code and not as English. Callers may still change Language afterwards.
DIRISearch::DIRISearch(DIRIDocument book, SearchType type)
    : Language(type == SearchType::GreekMorpho ? lm::LanguageId::Morphology : lm::LanguageId::English)
    , m_book(std::move(book))
    , m_type(type)
{
}

bool DIRISearch::SetRange(const QString& range)
{
    if (range == "All") {
        m_passages.clear();
        return true;
    }
    lm::ParsedReferences references = lm::ParseReferences(range);
    if (!references.canBeSearched())
        return false;
    // Replaced only after the check, so that a range that can't be read leaves the former one in
    // force.
    m_passages = std::move(references.ranges);
    return true;
}

bool DIRISearch::SearchWord(const QString& text)
{
    const cDodiBook& book = m_book.GetBook();
    QString query = text;
    std::optional<SearchAnswer> answer;
    switch (m_type) {
    case SearchType::Simple:
        // The trimmed word is also what the results repeat as the search string; the other types
        // repeat the text as it came.
        query = text.trimmed();
        // This always gives an answer, even without sections, and takes no notice of the passages.
        answer = {.sections = FindWord(book, query).sections};
        break;
    case SearchType::Advanced:
    case SearchType::GreekMorpho:
        answer = findGreek({.query = inLanguages(text, Language, LanguageArray),
                            .books = {book},
                            .passages = m_passages,
                            .unit = Proximity,
                            .inOrder = Order,
                            .exact = Exact});
        break;
    case SearchType::Reference:
        answer = findReference({.query = {text}, .books = {book}, .exhaustive = Exact});
        break;
    case SearchType::Text:
        // Other endings of a word are found only while both CaseSensitive and Exact are off;
        // either of them limits the search to the form given.
        answer = findText({.query = {text},
                           .books = {book},
                           .passages = m_passages,
                           .titles = InTitles,
                           .caseSensitive = CaseSensitive,
                           .allEndings = !CaseSensitive && !Exact});
        break;
    case SearchType::LM9Searcher:
        answer = FindWords(book, text);
        break;
    }
    // Without an answer the former results aren't touched.
    if (answer)
        m_results = ResultDocument(m_book, query, *answer, m_type == SearchType::LM9Searcher);
    return answer.has_value();
}
