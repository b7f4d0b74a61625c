#pragma once

#include "volcore/Find.h"
#include "volcore/QueryTerms.h"
#include "volcore/SearchText.h"

#include <mutex>

namespace lm
{

/// Finds words and passages in a book. The first search unpacks the book's words, those after it are quick. May be used
/// by several threads at once.
class WordSearch
{
public:
    explicit WordSearch(std::shared_ptr<const BookFile> book);

    RFindInfo FindWord(std::string_view query, FindFlags flags, int startNode) const;
    RFindInfo FindVers(std::string_view query) const;
    RFindInfo FindPassages(RSync first, RSync last) const;

private:
    struct Content {
        SearchText text;
        Dictionary dictionary;
    };
    /// Nodes to search in, and the books they belong to.
    struct Scope {
        int first = 0;
        int end = 0;
        int firstBook = 0;
        int lastBook = 255;
    };

    const Content& content() const;
    Scope FindSect(FindFlags flags, int startNode) const;
    /// The nodes whose own passage, and those with a link whose target, passes the test.
    template <class IsWanted, class IsTarget>
    RFindInfo findPassages(IsWanted isWanted, IsTarget isTarget) const;

    std::shared_ptr<const BookFile> m_book;
    mutable std::once_flag m_unpacked;
    mutable std::unique_ptr<const Content> m_content;
};

} // namespace lm
