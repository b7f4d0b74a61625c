#pragma once

#include "shell/MainWindow.h"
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
            m_page.CallPageScript("beginReading", {isHere ? QString::fromStdString(m_place.substr(0, end)) : QString()});
        });
    }

    void Note(const std::string& place)
    {
        if (m_page.IsLoading())
            return;
        m_place = place + ' ' + m_page.GetURL();
        if (MainWindow* const window = MainWindow::get())
            window->commands().refresh(); // it is kept soon after
    }
    void Set(std::string place) { m_place = std::move(place); }
    const std::string& Get() const { return m_place; }

private:
    CLMHtmlView& m_page;
    std::string m_place; ///< with the address of its page: on another one there is another place
};

} // namespace lm
