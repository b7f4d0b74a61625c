#pragma once

#include "web/HtmlView.h"

/// The page beside the results, which shows the chosen hit in its place.
class CLMSearchTextView : public CLMHtmlView
{
    Q_OBJECT

public:
    explicit CLMSearchTextView(QWidget* parent = nullptr);

    /// `page` names all that the address shows; to go on within the page that is there already only scrolls it.
    void ShowHit(const std::string& url, const std::string& anchor, const std::string& page);
    /// The page is another by now, and the next hit shows it anew.
    void Forget() { m_shownPage.clear(); }
    /// Where there is no hit to show.
    void ShowMessage(const QString& title, const QString& text);

    std::string GetDefaultAnchor() override { return m_anchor; }
    bool ShowsBible() const override;
    bool ShowsOwnText() const override;

protected:
    void VerseContextMenu(const std::string&) override { emit contextMenuRequested(QCursor::pos()); }
    void showEvent(QShowEvent* event) override;

private:
    void showWanted();

    std::string m_url;
    std::string m_anchor;
    std::string m_page;
    std::string m_shownPage;
    bool m_isWanted = false; ///< the hit is still to be shown
    bool m_isLoading = false;
};
