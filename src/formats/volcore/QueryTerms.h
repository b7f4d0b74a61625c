#pragma once

#include "volcore/BookFile.h"

#include <vector>

namespace lm
{

/// The words of a book's dictionary, ready to be compared with what a user types.
class Dictionary
{
public:
    explicit Dictionary(const BookFile& book);

    /// Numbers of the words that a term means. It may hold "*" for any letters, "?" for one, "[a-c]" for one of a set
    /// and "[!a-c]" for any other.
    std::vector<std::size_t> FindComp(const QString& term, bool matchCase) const;
    std::size_t size() const { return m_ends.size(); }

private:
    const BookFile& m_book;
    QString m_letters; ///< of all words, in lower case, with a zero behind each
    std::vector<qsizetype> m_ends;
};

/// The terms of a query, by the words of the dictionary they match.
class QueryTerms
{
public:
    using Terms = std::uint32_t; ///< a bit for each term; those beyond don't count

    QueryTerms(const Dictionary& dictionary, const QString& query, bool matchCase);

    int count() const { return m_count; }
    /// A term that no word of the book matches.
    bool hasUnknown() const { return m_hasUnknown; }
    Terms all() const { return m_count == mostTerms ? ~Terms(0) : (Terms(1) << m_count) - 1; }
    Terms matching(WordIndex word) const
    {
        const auto index = static_cast<std::size_t>(word);
        return index < m_matches.size() ? m_matches[index] : 0;
    }

private:
    static constexpr int mostTerms = 32;

    void add(const Dictionary& dictionary, const QString& term, bool matchCase);

    std::vector<Terms> m_matches;
    int m_count = 0;
    bool m_hasUnknown = false;
};

} // namespace lm
