#pragma once

#include "web/HtmlView.h"

namespace lm
{

/// Where the reader is in a page without verses and marks. Shown again, it has the same lines in sight.
class ReadingPlace
{
public:
    explicit ReadingPlace(CLMHtmlView& page)
        : m_page(page)
    {
        QObject::connect(&page, &QWebEngineView::loadFinished, &page, [this] {
            const std::size_t end = m_place.find(' ');
            const bool isHere = end != std::string::npos && m_place.substr(end + 1) == m_page.GetURL();
            m_page.CallPageScript("beginReading",
                                  {isHere ? QString::fromStdString(m_place.substr(0, end)) : QString()});
        });
    }

    /// He has scrolled there, and commentaries follow.
    void Note(const std::string& place);
    void Set(std::string place) { m_place = std::move(place); }
    const std::string& Get() const { return m_place; }

private:
    CLMHtmlView& m_page;
    std::string m_place; ///< with the address of its page: on another one there is another place
};

} // namespace lm
