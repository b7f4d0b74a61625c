#pragma once

#include "lmfind/Found.h"
#include "richtext/RtfDoc.h"

/// What a search has found in one book.
class cSearchCommon
{
public:
    cSearchCommon(cDodiBook book, lm::find::Found found);

    const cDodiBook& GetBook() const { return m_book; }
    QString GetBookName() const { return m_book.GetHeaderControlWordData("Title"); }
    bool IsBible() const { return m_book.GetTranslationID() != 0; }

    const lm::KeySet& GetSections() const { return m_found.sections; }
    int GetMatchCount() const { return int(GetSections().keys().size()); }
    bool IsMatch(int key) const { return GetSections().contains(key); }
    // Nothing beyond the ends.
    std::optional<int> FirstMatch() const { return NextMatch(-1); }
    std::optional<int> LastMatch() const;
    std::optional<int> NextMatch(int key) const;
    std::optional<int> PreviousMatch(int key) const;

    /// The places of the words found in a section, to be marked.
    std::vector<int> GetWordPositions(int key) const;
    /// Marks them on the page that has the section.
    void HighlightMatches(int key, CRtfDoc& page) const;
    /// What was searched for, without what the query excludes.
    const std::vector<cLanguageString>& GetTerms() const { return m_found.terms; }
    /// The words of the book that this has met.
    const std::vector<cLanguageString>& GetWords() const { return m_found.concordance; }

private:
    cDodiBook m_book;
    lm::find::Found m_found;
};

namespace lm::find
{

/// Asked once when a book can't be searched, unless it is the last: whether to go on without it.
using AskAboutBook = std::function<bool(const cDodiBook& book, const QString& problem)>;

struct Results {
    QueryError error = QueryError::None;
    std::vector<cSearchCommon> books; ///< those with most sections first; none when nothing could be searched
};

/// Searches each book once, in its order.
Results searchBooks(const std::vector<cDodiBook>& books, const cLanguageString& query,
                    const std::function<Found(const cDodiBook&, const Expression&)>& search, const AskAboutBook& ask);

/// A term that can't be searched for.
class RefusedTerm : public std::runtime_error
{
    using std::runtime_error::runtime_error;
};

/// The sections that a search in these passages may look at. Nothing for a book that doesn't go by verses.
std::optional<KeySet> sectionsOf(const cDodiBook& book, const std::vector<Range>& passages);
/// Without title pages, introductions, notes and glossary.
KeySet bibleText(const cDodiBook& book);

} // namespace lm::find
