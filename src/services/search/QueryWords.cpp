/*
 * Turns one term of a query into the spellings to look up in the present book. choices begins with
 * the term itself and adds to it by fixed rules, from the book's word list and from the thesaurus.
 * Word forms depend on the book given to setBook and are gathered anew at each call, while
 * synonyms stay in m_known as long as the object lives.
 */
#include "search/QueryWords.h"

#include "base/FoldDiacritics.h"
#include "search/Thesaurus.h"
#include "search/WordForms.h"

#include <QRegularExpression>

namespace lm
{

QueryWords::QueryWords(const CLMSearchParams& request, QString thesaurus)
    : m_wordForms(request.wordForms)
    , m_synonyms(request.synonyms)
    , m_letterCase(request.caseSensitive ? Qt::CaseSensitive : Qt::CaseInsensitive)
    , m_thesaurus(std::move(thesaurus))
{
}

QStringList QueryWords::choices(const CLMSearchTerm& term)
{
    QStringList words = {term.text};
    if (term.isPattern || term.kind != CLMSearchTerm::Kind::Word)
        return words;
    // Of a Strong's number: dictionaries may write G0026, Bibles G26.
    static const QRegularExpression zeros("^[GH]\\K0+(?=[1-9]\\d*$)", QRegularExpression::CaseInsensitiveOption);
    if (const QString number = QString(term.text).remove(zeros); number != term.text)
        words += number;
    // In French and Italian it stands behind "l'", "qu'" or "dell'", and the index has both as one word.
    static const QRegularExpression vowel("^[aeiouyh]", QRegularExpression::CaseInsensitiveOption);
    // Folding lets "été" pass as beginning with a vowel. What is added is a pattern, not a plain
    // word: for "ami" it also matches "l'ami".
    if (FoldDiacritics(term.text).contains(vowel))
        words += QStringLiteral("*[cdjlmnstuvzCDJLMNSTUVZ]'") + term.text;
    if (m_wordForms && m_bookWords)
        words += wordForms(term.text);
    if (m_synonyms)
        words += synonyms(term.text);
    return words;
}

QStringList QueryWords::wordForms(const QString& word) const
{
    constexpr int english = 1;
    const WordStem stem = StemWord(word);
    QStringList forms;
    for (int i = 0, count = m_bookWords->GetWordCount(english); i < count; ++i) {
        const QString candidate = m_bookWords->GetWord(english, i);
        if (MatchesWordForm(stem, candidate, m_letterCase))
            forms += candidate;
    }
    return forms;
}

// The reference points into m_known and holds only until the next insertion; choices copies the
// list at once.
const QStringList& QueryWords::synonyms(const QString& word)
{
    const auto known = m_known.find(word);
    return known != m_known.end() ? *known : *m_known.insert(word, CLMThesaurus(m_thesaurus).GetSynonyms(word));
}

} // namespace lm
