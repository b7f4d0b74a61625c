#pragma once

#include "books/WordList.h"
#include "words/SearchParams.h"

#include <QHash>
#include <QStringList>

#include <memory>

namespace lm
{

/// What may stand for a word of the query: the word itself and, as the request wishes, other forms of it and words that
/// mean the same.
class QueryWords
{
public:
    QueryWords(const CLMSearchParams& request, QString thesaurus);

    /// Names the book that is searched. Forms are those that its list has.
    void setBook(std::shared_ptr<const CLMBookWordList> words) { m_bookWords = std::move(words); }
    QStringList choices(const CLMSearchTerm& term);

private:
    QStringList wordForms(const QString& word) const;
    /// They are the same in all books, so each word is looked up once.
    const QStringList& synonyms(const QString& word);

    const bool m_wordForms;
    const bool m_synonyms;
    const Qt::CaseSensitivity m_letterCase;
    const QString m_thesaurus;
    std::shared_ptr<const CLMBookWordList> m_bookWords;
    QHash<QString, QStringList> m_known;
};

} // namespace lm
