#include "searchui/SearchTextView.h"

#include "books/BookCache.h"
#include "core/GlobalObjects.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "markup/PageFrames.h"

#include <QWebEngineHistory>

CLMSearchTextView::CLMSearchTextView(QWidget* parent)
    : CLMHtmlView(parent)
{
    connect(this, &QWebEngineView::loadStarted, this, [this] { m_isLoading = true; });
    connect(this, &QWebEngineView::loadFinished, this, [this] {
        m_isLoading = false;
        // The way back starts at the hit: from hit to hit the list leads.
        if (!m_shownPage.empty() && GetURL().starts_with(m_url))
            history()->clear();
        showWanted();
    });
    // The reader may follow a link, or go back.
    connect(this, &QWebEngineView::urlChanged, this, [this] {
        if (!m_isWanted && !GetURL().starts_with(m_url)) {
            m_shownPage.clear();
            parentWidget()->setWindowTitle({});
        }
    });
}

void CLMSearchTextView::ShowHit(const std::string& url, const std::string& anchor, const std::string& page)
{
    m_url = url;
    m_anchor = anchor;
    m_page = page;
    m_isWanted = true;
    showWanted();
}

void CLMSearchTextView::ShowMessage(const QString& title, const QString& text)
{
    m_isWanted = false;
    m_shownPage.clear();
    parentWidget()->setWindowTitle({});
    ShowPage(lm::makeMessagePage(title, text));
}

/// Links lead from the hit to other books. Notes are in none.
static std::optional<int> findCategory(const std::string& address)
{
    const CLMLocationPtr place = CreateLocationFromUrl(address);
    const auto* const hit = dynamic_cast<const CLMSearchLocation*>(place.get());
    const auto* const link = dynamic_cast<const CLMBookLocation*>(place.get());
    const lm::BookId id = hit ? hit->GetBookId() : link ? link->GetBookId() : lm::BookId();
    const CLMBookPtr book = id ? LM::services().m_bookCache->GetBook(id) : nullptr;
    return book ? std::optional<int>(book->GetInformation()->GetCategory()) : std::nullopt;
}

bool CLMSearchTextView::ShowsBible() const
{
    return findCategory(GetURL()) == ebcBibles;
}

bool CLMSearchTextView::ShowsOwnText() const
{
    return findCategory(GetURL()).value_or(ebcUserBooks) == ebcUserBooks;
}

void CLMSearchTextView::showEvent(QShowEvent* event)
{
    CLMHtmlView::showEvent(event);
    showWanted();
}

/// One page at a time: while the reader runs down the list, those in between are left out. The engine would also drop a
/// page that is asked for while another is on its way.
void CLMSearchTextView::showWanted()
{
    if (!m_isWanted || m_isLoading || !isVisible())
        return;
    m_isWanted = false;
    if (m_page == m_shownPage) // he means the hit now, and not the verse in which he has clicked before
        page()->runJavaScript("document.getSelection().removeAllRanges()");
    if (m_page == m_shownPage && m_anchor.empty()) {
        CallPageScript("beginAnew");
    } else if (m_page == m_shownPage) {
        CallPageScript("scrollToAnchor", {QString::fromStdString(m_anchor)});
    } else {
        m_shownPage = m_page;
        m_isLoading = true;
        Navigate(m_anchor.empty() ? m_url : m_url + '#' + m_anchor);
    }
}
