#pragma once

#include "locations/ContentStyle.h"

#include <memory>
#include <string>

/// One thing that a window of the program can show: a place in a book, a note, a picture, a page of the web. Each kind
/// is a class of its own, told apart by dynamic_cast. Only the content style changes after construction.
class CLMLocation
{
public:
    CLMLocation() = default;
    virtual ~CLMLocation() = default;
    CLMLocation(const CLMLocation&) = default;
    CLMLocation& operator=(const CLMLocation&) = default;

    /// The address, from which CreateLocationFromUrl() makes the location again; empty for kinds that have none.
    virtual std::string GetURL() const { return m_strURL; }
    const std::string& GetTitle() const { return m_strDesc; }
    void SetContent(CLMContentStylePtr style) { m_content = std::move(style); }
    const CLMContentStylePtr& GetContent() const { return m_content; }

protected:
    explicit CLMLocation(std::string url)
        : m_strURL(std::move(url))
    {
    }

    std::string m_strURL;
    std::string m_strDesc;

private:
    CLMContentStylePtr m_content;
};

using CLMLocationPtr = std::shared_ptr<CLMLocation>;
