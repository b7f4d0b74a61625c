#pragma once

#include "web/HtmlPage.h"

#include <functional>
#include <memory>

class QWebEngineContextMenuRequest;
class QWebEngineLoadingInfo;

namespace lm
{

/// Ends after the page that uses it, so it comes first among the bases.
struct OutsideProfile {
    OutsideProfile();
    std::shared_ptr<QWebEngineProfile> m_outside;
};

/// What isn't the program's: pages of the web, and files of the reader's. They live in a profile of their own, in which
/// there are no "lm:" addresses, and reach no book, note or file. Dialogs of theirs are never shown.
///
/// The view hears of links, words and selections as from the program's own pages.
class OutsidePage : private OutsideProfile, public HtmlPage
{
public:
    OutsidePage(CLMExternalImpl& view, QObject* parent);

    /// Finds out what is at the point of the view; the view's GetHitInfo() knows it when `done` is called.
    void FindHit(const QWebEngineContextMenuRequest& request, std::function<void()> done);
    void CopySelection();

protected:
    bool acceptNavigationRequest(const QUrl& url, NavigationType type, bool isMainFrame) override;
    void javaScriptAlert(const QUrl&, const QString&) override {}
    bool javaScriptConfirm(const QUrl&, const QString&) override { return false; }

private:
    /// The engine's part of the page still answers when this one has gone.
    const std::shared_ptr<void> m_life = std::make_shared<char>();
};

/// Why a page isn't there, for the reader; empty when he stopped it himself.
QString explainFailure(const QWebEngineLoadingInfo& loading);

} // namespace lm
