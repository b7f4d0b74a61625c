#pragma once

#include "base/MemBuf.h"
#include "locations/Ids.h"

#include <functional>
#include <string_view>
#include <typeindex>
#include <unordered_map>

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

/// The one place where an address becomes a page, made by whoever serves its kind of location. Window thread only.
class CLMProtocolHandler : public ILMProtocolHandler
{
public:
    CLMProtocolHandler(CLMBookCache& books, const CLMMemBufMap& pages);

    /// The first page, that of a book, needs none of them, so they may be opened while it is on its way.
    void SetSources(const lm::PageSources& sources);

    /// Makes the pages of one kind of location, in place of who did before. Null for no page.
    template <class Location, class Maker>
    void serve(Maker maker)
    {
        m_makers[typeid(Location)] = [maker](const CLMLocation& place) {
            return maker(static_cast<const Location&>(place));
        };
    }

    CLMMemBufPtr GetPage(std::string_view url) override;

private:
    CLMMemBufPtr GetBookPage(lm::BookId book, const CLMLocation& location) const;

    CLMBookCache& m_books;
    std::unordered_map<std::type_index, std::function<CLMMemBufPtr(const CLMLocation&)>> m_makers;
};
