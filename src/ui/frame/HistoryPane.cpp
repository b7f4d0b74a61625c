/*
 * Shows the history as a table, one row for each event, and lets the user replay or delete
 * entries. The history manager owns the events, and the pane follows its signals: a new event adds
 * a row, any other change fills the table afresh. Each row carries its event's sequence number, by
 * which opening and deleting name the event to the manager.
 */
#include "frame/HistoryPane.h"

#include "books/BookCache.h"
#include "books/parallel/ParallelBook.h"
#include "core/GlobalObjects.h"
#include "libraryui/ownbooks/ParallelBookDialog.h"
#include "locations/BookLocation.h"
#include "locations/GospelLocation.h"
#include "locations/LocationKinds.h"
#include "shell/HistoryManager.h"

#include <QContextMenuEvent>
#include <QMenu>

namespace
{

/// Books side by side go by their kind.
QString titleOf(lm::BookId id)
{
    // An id of 0 isn't looked up, and a book that isn't found gives an empty title, which bookOf
    // relies on for Gospels.
    const CLMBookPtr book = id ? LM::services().m_bookCache->GetBook(id) : nullptr;
    if (const auto* parallel = dynamic_cast<const CLMParallelBook*>(book.get()))
        return GetParallelBookKindName(parallel->GetParallelBookFile()->GetDescriptor().m_eType);
    return book ? QString::fromStdString(book->GetInformation()->GetTitle()) : QString();
}

/// The book of the event, or what stands for one.
QString bookOf(const CLMHistoryEvent& event)
{
    // The location decides first, and the type of event only where that names no book. An event
    // without a location fails each cast and so reaches the switch.
    if (const auto* place = dynamic_cast<const CLMBookLocation*>(event.m_location.get()))
        return titleOf(place->GetBookId());
    if (const auto* gospel = dynamic_cast<const CLMGospelLocation*>(event.m_location.get())) {
        const QString title = titleOf(gospel->GetBookId());
        return title.isEmpty() ? CLMHistoryPane::tr("Parallel Gospels") : title;
    }
    if (const auto* verse = dynamic_cast<const CLMParallelLocation*>(event.m_location.get());
        verse && verse->GetBookId())
        return titleOf(verse->GetBookId());
    switch (event.m_lType) {
    case htOpenReadingPlan:
    case htReadingPlanDate:
        return CLMHistoryPane::tr("Daily Reading");
    case htOpenParallel:
        return CLMHistoryPane::tr("Parallel View");
    default:
        return {};
    }
}

} // namespace

CLMHistoryPane::CLMHistoryPane(CLMHistoryManager& history)
    : ReportTable({tr("Date"), tr("Book"), tr("Address"), tr("Action")})
    , m_history(history)
{
    setSelectionMode(SingleSelection);
    setNewestLast();
    remember(QStringLiteral("history"));
    connect(&history, &CLMHistoryManager::eventAdded, this, &CLMHistoryPane::AddEventRow);
    // Queued, so that the table scrolls after the new row is in it.
    connect(&history, &CLMHistoryManager::eventAdded, this, &CLMHistoryPane::scrollToBottom, Qt::QueuedConnection);
    connect(&history, &CLMHistoryManager::changed, this, &CLMHistoryPane::Refill);
    connect(this, &CLMHistoryPane::activated, this, &CLMHistoryPane::OpenEntry);
    // Events from before the pane existed sent it no signal, so they are fetched here.
    Refill();
}

void CLMHistoryPane::AddEventRow(const CLMHistoryEvent& event)
{
    // The cells follow the order of the headings in the constructor.
    addRow({event.m_time, bookOf(event), event.m_address, event.GetName()}, event.m_lSequence);
}

void CLMHistoryPane::Refill()
{
    clear();
    for (const CLMHistoryEvent& event : m_history.GetEvents())
        AddEventRow(event);
    QMetaObject::invokeMethod(this, &CLMHistoryPane::scrollToBottom, Qt::QueuedConnection);
}

void CLMHistoryPane::OpenEntry()
{
    m_history.ReplayEvent(currentData().toInt());
}

void CLMHistoryPane::contextMenuEvent(QContextMenuEvent* event)
{
    // Without a current row there is nothing to open or delete, so no menu comes, not even for
    // "Clear All".
    if (currentData().isNull())
        return;
    QMenu menu;
    menu.addAction(tr("Open"), this, &CLMHistoryPane::OpenEntry);
    // Deleting goes to the manager, not to the table, so that the two can't differ.
    menu.addAction(tr("Delete"), this, [this] { m_history.RemoveEvent(currentData().toInt()); });
    menu.addSeparator();
    menu.addAction(tr("Clear All"), &m_history, &CLMHistoryManager::Clear);
    menu.exec(event->globalPos());
}
