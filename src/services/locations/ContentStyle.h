#pragma once

#include <memory>
#include <string>
#include <string_view>

/// How the page of a location is framed: "simple" pages have the plain head and tail, all others the book's own.
class CLMContentStyle
{
public:
    explicit CLMContentStyle(std::string name)
        : m_name(std::move(name))
    {
    }
    const std::string& GetName() const { return m_name; }

private:
    std::string m_name;
};

struct CLMDefaultContent : CLMContentStyle {
    CLMDefaultContent()
        : CLMContentStyle("default")
    {
    }
};

struct CLMNormalContent : CLMContentStyle {
    CLMNormalContent()
        : CLMContentStyle("normal")
    {
    }
};

struct CLMSimpleContent : CLMContentStyle {
    CLMSimpleContent()
        : CLMContentStyle("simple")
    {
    }
};

struct CLMRawContent : CLMContentStyle {
    CLMRawContent()
        : CLMContentStyle("raw")
    {
    }
};

using CLMContentStylePtr = std::shared_ptr<const CLMContentStyle>;

/// The style of that name, letter case included; null for any other name.
CLMContentStylePtr MakeContentStyle(std::string_view name);
