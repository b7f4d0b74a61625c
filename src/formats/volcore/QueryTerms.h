#pragma once

#include "base/WordMatching.h"
#include "volcore/BookFile.h"

#include <vector>

namespace lm
{

/// The words of a book's dictionary, ready to be compared with what a user types.
class Dictionary
{
public:
    explicit Dictionary(const BookFile& book);

    /// The words that a term means, ascending. It may be a pattern. A Strong's number is only meant where a digit is
    /// asked for.
    std::vector<WordIndex> FindComp(const QString& term, WordMatching matching) const;
    /// Of the memory that it takes.
    std::size_t bytes() const { return m_letters.size() * sizeof(QChar) + m_ends.size() * sizeof(qsizetype); }

private:
    const BookFile& m_book;
    QString m_letters; ///< of the keys of all words, one behind the other
    std::vector<qsizetype> m_ends;
};

/// The terms of a query, by the words of the dictionary they match.
class QueryTerms
{
public:
    /// Any of these words, ascending.
    using Words = std::vector<WordIndex>;
    /// One after the other.
    using Row = std::vector<Words>;
    /// Whichever of these stands there: a book has "sixty-five" as one word or as two in a row.
    using Term = std::vector<Row>;

    /// For each term the texts that may stand for it.
    using Query = std::vector<QStringList>;
    /// The terms as a user types them. Signs end a term, but for those within a word: "king's", "Beth-el", "1.5".
    static Query cut(const QString& query);

    QueryTerms(const Dictionary& dictionary, const Query& query, WordMatching matching);

    /// Those that the book has words for.
    const std::vector<Term>& terms() const { return m_terms; }
    /// There was a term that it has no words for.
    bool hasUnknown() const { return m_hasUnknown; }

private:
    std::vector<Term> m_terms;
    bool m_hasUnknown = false;
};

} // namespace lm
