/*
 * Joins a tree of gospel events with a page that shows their passages side by side. A choice in
 * the tree runs through LeadTo(), which loads the page, sends the other windows to a verse and
 * records the step in the history. Requests from outside go through ShowEvent() or ShowEventOf(),
 * which move page and tree but lead no other window. The page's address serves as the record of
 * what is shown: IsAt() compares with it, and FollowPage() selects the tree's item from it after a
 * step back or forward.
 */
#include "views/parallel/HarmonyDocument.h"

#include "books/parallel/GospelList.h"
#include "core/GlobalObjects.h"
#include "kit/Theme.h"
#include "libraryui/contents/GospelTree.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "shell/CommandIds.h"
#include "shell/HistoryManager.h"
#include "views/ContentsWindow.h"
#include "views/Links.h"
#include "views/Menus.h"
#include "views/View.h"

#include <QLabel>
#include <QMenu>
#include <QToolBar>

using LM::services;
using namespace lm;

namespace
{

// Hands questions about the reading place on to the passages page, which keeps it; the window
// stores none itself.
class HarmonyWindow : public ContentsWindow
{
public:
    HarmonyWindow(CLMGospelTree* events, PassagesPage* page)
        : ContentsWindow(events, page)
        , m_page(page)
    {
    }

    void SetReadingPlace(const std::string& place) override { m_page->SetReadingPlace(place); }
    std::string GetReadingPlace() const override { return m_page->GetReadingPlace(); }

private:
    PassagesPage* m_page;
};

} // namespace

// The constructors delegate in a chain so that one tree and one page are created here and the same
// pointers then reach the window, the base class and the members.
HarmonyDocument::HarmonyDocument()
    : HarmonyDocument(new CLMGospelTree(*services().m_gospels, *services().m_bookMap), new PassagesPage)
{
}

HarmonyDocument::HarmonyDocument(CLMGospelTree* events, PassagesPage* page)
    : HarmonyDocument(new HarmonyWindow(events, page), events, page)
{
}

HarmonyDocument::HarmonyDocument(ContentsWindow* window, CLMGospelTree* events, PassagesPage* page)
    : PageDocument(window, page)
    , m_window(window)
    , m_events(events)
    , m_page(page)
{
    AddSyncCommand();
    LeadNotesToBooks();
    AddCommand(toggleContentsCommand, m_window->contentsCommand());
    // Retrace() has to come before GetURL(), since the tree is to follow the address to which the
    // page has gone back or forward.
    for (const auto& [command, step] : {std::pair(backCommand, -1), std::pair(forwardCommand, 1)})
        AddCommand(command, {.run =
                                 [this, step = step] {
                                     m_page->Retrace(step);
                                     FollowPage(GetURL());
                                 },
                             .isEnabled = [this, step = step] { return m_page->CanRetrace(step); }});
    connect(events, &CLMGospelTree::chosen, this, &HarmonyDocument::LeadTo);
    connect(page, &CLMHtmlView::linkClicked, this, &HarmonyDocument::FollowLink);
    connect(page, &CLMHtmlView::linkRested, this,
            [this](const QString& address) { ShowLinkHoverInfo(this, GetLinkTarget(address)); });
}

void HarmonyDocument::AddEventName()
{
    auto* const name = new QLabel;
    name->setTextFormat(Qt::PlainText);
    name->setIndent(look::gap);
    m_window->toolBar()->addWidget(name);
    // The label is the receiver of the connection, so the connection ends with it and the captured
    // pointer isn't used after that.
    connect(m_events, &QTreeWidget::currentItemChanged, name, [this, name] { name->setText(GetEventName()); });
}

QString HarmonyDocument::GetEventName() const
{
    const QTreeWidgetItem* const item = m_events->currentItem();
    // A passage lies beneath its event, so its parent gives the name; an item without a parent is
    // the event itself. With no current item the name is empty.
    const QTreeWidgetItem* const event = item && item->parent() ? item->parent() : item;
    return event ? event->text(0) : QString();
}

QString HarmonyDocument::GetPaperTitle() const
{
    const QString event = GetEventName();
    return event.isEmpty() ? GetTitle() : event;
}

QString HarmonyDocument::GetPaperSource() const
{
    QStringList books;
    // Books that the cache doesn't return are left out, so the list may be shorter than that of
    // the searched books.
    for (const BookId id : GetSearchedBooks())
        if (const CLMBookPtr book = services().m_bookCache->GetBook(id))
            books += QString::fromStdString(book->GetInformation()->GetTitle());
    return books.join(", ");
}

void HarmonyDocument::ShowEvent(CLMGospelPair place)
{
    m_page->Navigate(MakeEventUrl(place));
    m_events->SelectLocation(place);
    RefreshCommands();
}

void HarmonyDocument::FollowPage(const std::string& url)
{
    const CLMLocationPtr location = CreateLocationFromUrl(url);
    if (const auto* const event = dynamic_cast<const CLMGospelLocation*>(location.get()))
        m_events->SelectLocation(event->GetPair());
}

bool HarmonyDocument::ShowEventOf(BCV verse)
{
    // A place that names just a book or a chapter has zeros here, which are raised to 1: chapter
    // 5, verse 0 is looked up as 5:1.
    verse.c = std::max(verse.c, 1u);
    verse.v = std::max(verse.v, 1u);
    const std::optional<int> event = services().m_gospels->FindEvent(verse);
    if (!event)
        return false;
    // An event that is already on the page isn't loaded again; the page then just moves to the
    // verse.
    if (MakeEventUrl({*event, -1}) != GetURL())
        ShowEvent({*event, -1});
    GoToVerse(verse);
    return true;
}

void HarmonyDocument::GoToVerse(const BCV& verse)
{
    // The first book that has the verse decides where the page scrolls, and the loop ends there.
    // Books that are missing or lack the verse are passed over.
    for (const BookId id : GetSearchedBooks()) {
        const CLMBookPtr book = services().m_bookCache->GetBook(id);
        const auto section = book ? book->GetStructure()->FindKey(CLMBookReference(verse), true) : std::nullopt;
        if (!section)
            continue;
        const QString address = QString::fromStdString(MakeBookUrl(id, *section, {}));
        const auto go = [this, address] { m_page->CallPageScript("scrollToVerse", {address}); };
        // The script needs the loaded page. If a page is still on its way, the call waits for the
        // next loadFinished, and for that one alone.
        if (!m_page->IsWaiting() && !m_page->IsLoading())
            return go();
        // Emptied now, so that a place found there when loading ends must have been set in the
        // meantime; that one then wins over the verse.
        m_page->SetReadingPlace({});
        const auto goUnlessLed = [this, go] {
            if (m_page->GetReadingPlace().empty()) // else a study view has led him to the lines that he left
                go();
        };
        connect(m_page, &CLMHtmlView::loadFinished, this, goUnlessLed, Qt::SingleShotConnection);
        return;
    }
}

bool HarmonyDocument::IsAt(const CLMLocation& location) const
{
    const auto* const place = dynamic_cast<const CLMBookLocation*>(&location);
    const BCV verse = place ? place->GetReference()->GetRange().start : BCV();
    const std::optional<int> event =
        services().m_gospels->FindEvent({verse.b, std::max(verse.c, 1u), std::max(verse.v, 1u)});
    // The address is made with -1 for the passage, as ShowEventOf() and LeadTo() make theirs; with
    // another entry the comparison could fail for the same event.
    return event && MakeEventUrl({*event, -1}) == GetURL();
}

/// Of an event all passages are shown; the one that was chosen says where the others go.
void HarmonyDocument::LeadTo(CLMGospelPair place)
{
    m_page->Navigate(MakeEventUrl({place.section, -1}));
    const std::vector<BCVRange>& passages = services().m_gospels->GetSection(place.section);
    // The event itself has entry -1, which becomes passage 0, so the others go to its first
    // passage. Entry 2 leads them to the third. An entry past the end leads nobody, yet the event
    // is shown and recorded.
    const std::size_t passage = std::max(place.entry, 0);
    if (passage < passages.size()) {
        const BCV verse = passages[passage].start;
        const auto reference = std::make_shared<CLMBookReference>(BCVRange{verse, verse});
        services().m_syncObject->SyncLocation(std::make_shared<CLMBookLocation>(reference), this);
    }
    // The history keeps the chosen passage too, although the page was given the event with -1.
    services().m_history->AddEvent(
        {.m_lType = htGospel, .m_location = std::make_shared<CLMGospelLocation>(GetHarmonyBook(), place)});
    RefreshCommands();
}

void HarmonyDocument::FollowLink(const QString& address)
{
    const std::string url = GetLinkTarget(address);
    // The page follows the link itself just when OpenLinkFromBookView() returns true.
    if (OpenLinkFromBookView(this, url))
        m_page->Navigate(url);
}

bool HarmonyDocument::BuildContextMenu(QMenu& menu)
{
    addWordSearches(menu, *m_page);
    addWordCommands(menu, *m_page, {pronounceWordCommand, quickDefineWordCommand, webDefineCommand});
    addWebSearchMenu(menu, *m_page);
    addCommands(menu,
                {0, copyCommand, selectAllCommand, 0, addNoteCommand, 0, sendDocumentCommand, 0, printCommand, 0});
    addDisplayMenus(menu, fontMenus);
    return true;
}

bool HarmonyDocument::BuildTaskMenu(QMenu& menu)
{
    // The command is there in windows that have added it, as CLMParaDoc does; in the others the
    // menu begins with selecting.
    if (GetCommands().contains(editParallelBookCommand))
        addTasks(menu, tr("View Tasks"), {editParallelBookCommand, 0, selectAllCommand, copyCommand, 0, printCommand});
    else
        addTasks(menu, tr("View Tasks"), {selectAllCommand, 0, copyCommand, 0, printCommand});
    addPageTasks(menu, *m_page, false);
    return true;
}
