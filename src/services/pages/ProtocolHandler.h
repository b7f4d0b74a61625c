#pragma once

#include "base/MemBuf.h"
#include "locations/Ids.h"

#include <optional>
#include <string_view>

class CLMAnnotationStore;
class CLMBookCache;
class CLMBookMap;
class CLMGospelList;
class CLMLocation;
class CLMMemBufMap;
namespace LMLibrary
{
class CLibrary;
}

/// Answers the browsers of the program.
class ILMProtocolHandler
{
public:
    virtual ~ILMProtocolHandler() = default;
    /// What lies at an internal address: a page, a picture, a script. Null when there is nothing.
    virtual CLMMemBufPtr GetPage(std::string_view url) = 0;
};

namespace lm
{
class SearchRuns;

/// What pages about the library and the user's own things are made from.
struct PageSources {
    LMLibrary::CLibrary& library;
    const CLMBookMap& bookMap;
    const CLMGospelList& gospels;
    const CLMAnnotationStore& notes;
    const SearchRuns& runs;
    QString userData; ///< the file with the feeds
};

} // namespace lm

/// The one place where an address becomes a page: it asks the book, the page store or the builder that the kind of
/// location belongs to. Window thread only.
class CLMProtocolHandler : public ILMProtocolHandler
{
public:
    CLMProtocolHandler(CLMBookCache& books, const CLMMemBufMap& pages);

    /// The first page, that of a book, needs none of them, so they may be opened while it is on its way.
    void SetSources(const lm::PageSources& sources) { m_sources.emplace(sources); }

    CLMMemBufPtr GetPage(std::string_view url) override;

private:
    /// Null for places of other kinds, too.
    CLMMemBufPtr GetSourcePage(const CLMLocation& location) const;
    CLMMemBufPtr GetBookPage(lm::BookId book, const CLMLocation& location) const;

    CLMBookCache& m_books;
    const CLMMemBufMap& m_pages;
    std::optional<lm::PageSources> m_sources;
};
