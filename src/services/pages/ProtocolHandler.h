#pragma once

#include "base/MemBuf.h"
#include "locations/Ids.h"

#include <string_view>

class CLMBookCache;
class CLMLocation;
class CLMMemBufMap;

/// Answers the browsers of the program.
class ILMProtocolHandler
{
public:
    virtual ~ILMProtocolHandler() = default;
    /// What lies at an internal address: a page, a picture, a script. Null when there is nothing.
    virtual CLMMemBufPtr GetPage(std::string_view url) = 0;
};

/// The one place where an address becomes a page: it asks the book, the page store or the builder that the kind of
/// location belongs to. Window thread only.
class CLMProtocolHandler : public ILMProtocolHandler
{
public:
    CLMProtocolHandler(CLMBookCache& books, const CLMMemBufMap& pages);

    CLMMemBufPtr GetPage(std::string_view url) override;

private:
    CLMMemBufPtr GetBookPage(lm::BookId book, const CLMLocation& location) const;

    CLMBookCache& m_books;
    const CLMMemBufMap& m_pages;
};
