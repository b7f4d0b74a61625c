#pragma once

#include "locations/GospelLocation.h"
#include "views/PageDocument.h"
#include "views/parallel/PassagesPage.h"

class CLMGospelTree;

namespace lm
{
class ContentsWindow;

/// What the windows have in common that show passages beside each other: the page, and the events of the gospels at the
/// left, which lead the other windows to their first verse.
class HarmonyDocument : public PageDocument
{
    Q_OBJECT

public:
    bool IsAt(const CLMLocation& location) const override;
    std::string GetURL() const override { return m_page->GetAddress(); }
    void Refresh() override { m_page->Renew(); }

    bool BuildContextMenu(QMenu& menu) override;
    bool BuildTaskMenu(QMenu& menu) override;

protected:
    HarmonyDocument();

    PassagesPage& GetPassages() const { return *m_page; }
    ContentsWindow& GetWindow() const { return *m_window; }
    CLMGospelTree& GetEvents() const { return *m_events; }

    /// At the end of the tool bar: the name of the event, for which the page and the tree may lack room.
    void AddEventName();

    /// The event with its passages, in the window's own form.
    virtual std::string MakeEventUrl(CLMGospelPair place) const = 0;
    /// Of the parallel book to which the events belong; 0 for the program's own harmony.
    virtual BookId GetHarmonyBook() const { return {}; }

    /// The event.
    QString GetPaperTitle() const override;
    /// The books whose texts stand there.
    QString GetPaperSource() const override;
    void FollowPage(const std::string& url) override;

    void ShowEvent(CLMGospelPair place);
    /// The event that tells of the verse; false when none does.
    bool ShowEventOf(BCV verse);

private:
    HarmonyDocument(CLMGospelTree* events, PassagesPage* page);
    HarmonyDocument(ContentsWindow* window, CLMGospelTree* events, PassagesPage* page);
    QString GetEventName() const;
    void LeadTo(CLMGospelPair place);
    /// The passages of an event may be longer than the window.
    void GoToVerse(const BCV& verse);
    void FollowLink(const QString& address);

    ContentsWindow* m_window;
    CLMGospelTree* m_events;
    PassagesPage* m_page;
};

} // namespace lm
