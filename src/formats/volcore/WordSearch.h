#pragma once

#include "volcore/Find.h"
#include "volcore/UnpackedBooks.h"

#include <span>

namespace lm
{

/// Finds words and passages in a book. The first search unpacks the book's words, those after it are quick. May be used
/// by several threads at once.
class WordSearch
{
public:
    explicit WordSearch(std::shared_ptr<const BookFile> book);
    ~WordSearch();

    RFindInfo FindWord(const QueryTerms::Query& query, FindFlags flags, int startNode) const;
    RFindInfo FindVers(std::string_view query) const;
    RFindInfo FindPassages(std::span<const RSyncRange> passages, const RSyncRange& targets) const;

private:
    /// Nodes to search in, and the books they belong to.
    struct Scope {
        int first = 0;
        int end = 0;
        int firstBook = 0;
        int lastBook = 255;

        bool isPartOfBible() const { return firstBook > 0 || lastBook < 255; }
        bool has(int node, int book) const
        {
            return node >= first && node < end && book >= firstBook && book <= lastBook;
        }
    };

    UnpackedBookPtr unpacked() const;
    Scope FindSect(FindFlags flags, int startNode) const;
    /// The nodes whose own passage, and those with a link whose target, passes the test.
    template <class IsWanted, class IsTarget>
    RFindInfo findPassages(IsWanted isWanted, IsTarget isTarget) const;

    RSync lastVerse(const SearchText::SyncLink& link) const;

    std::shared_ptr<const BookFile> m_book;
    mutable std::mutex m_unpacking;
};

} // namespace lm
