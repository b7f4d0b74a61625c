/*
 * Fills a table with one row per saved search, and opens or deletes the one that is current. A row
 * carries its run key as data, and the menu, the keys and a double click read it from there rather
 * than from the visible text. The table is rebuilt as a whole when the store reports a saved
 * result or has been opened, and after a deletion. Open windows are looked up by the same key, so
 * that a search is brought forward instead of opened twice.
 */
#include "searchui/SearchPane.h"

#include "kit/TaskDialog.h"
#include "locations/LocationKinds.h"
#include "searchui/QueryReading.h"
#include "searchui/SearchResultDoc.h"
#include "shell/Focus.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "views/BookSearch.h"

#include <QContextMenuEvent>
#include <QHeaderView>
#include <QMenu>

#include <algorithm>

using namespace lm;

namespace
{

// Null when no open document shows this run. Documents of other kinds fail the cast and are passed
// over.
CLMSearchResultDoc* findOpenSearchDoc(RunKey run)
{
    for (CLMDocBase* const document : MainWindow::get()->documents().all())
        if (auto* const search = dynamic_cast<CLMSearchResultDoc*>(document); search && search->GetRun() == run)
            return search;
    return nullptr;
}

} // namespace

CLMSearchPane::CLMSearchPane(const SearchServices& services)
    : ReportTable({tr("Search for"), tr("Save Time")})
    , m_services(services)
{
    setSelectionMode(SingleSelection);
    setTextElideMode(Qt::ElideMiddle); // the end tells where the search looked
    remember(QStringLiteral("searches"));
    setEmptyText(tr("Search results that you save are kept here."));
    connect(&services.store, &CLMSearchStore::resultSaved, this, &CLMSearchPane::Refill);
    connect(&services.store, &UserDataStore::opened, this, &CLMSearchPane::Refill);
    connect(this, &QTreeView::activated, this, [this] {
        if (const std::optional<RunKey> run = GetCurrentRun())
            OpenSavedSearch(*run);
    });
    Refill();
}

void CLMSearchPane::Refill()
{
    clear();
    for (auto& [run, request] : m_services.store.LoadAllResults()) {
        PrepareSearch(request); // its name tells how the words were read
        addRow({request.GetSearchString() + readOutPlace(request, m_services.library), CLMSearchStore::GetTime(run)},
               std::int32_t(run));
    }
    sortByColumn(header()->sortIndicatorSection(), header()->sortIndicatorOrder()); // as the heading says
}

// Empty when no row is current, as in an empty table, so callers test it before they use it.
std::optional<RunKey> CLMSearchPane::GetCurrentRun() const
{
    const QVariant run = currentData();
    return run.isValid() ? std::optional(RunKey(run.toInt())) : std::nullopt;
}

void CLMSearchPane::OpenSavedSearch(RunKey run)
{
    if (CLMSearchResultDoc* const open = findOpenSearchDoc(run))
        MainWindow::get()->documents().activate(open);
    else if (CLMDocBase* const document = OpenDocumentFile(GetDocTypePseudoName(dtSearchResults)))
        document->ShowLocation(std::make_shared<CLMSearchLocation>(run, BookId(), -1));
}

void CLMSearchPane::DeleteSavedSearch(RunKey run)
{
    MainWindow* const window = MainWindow::get();
    if (ShowAppTaskDialog(window, QStringLiteral("SearchPaneConfirmDelete")) != idYes)
        return;
    // Both questions come before anything is deleted, so that a no to either leaves the search as
    // it was.
    if (CLMSearchResultDoc* const open = findOpenSearchDoc(run)) {
        if (ShowAppTaskDialog(window, QStringLiteral("SearchPaneConfirmClose")) != idYes)
            return;
        open->GiveUpChanges();
        window->documents().close(open);
    }
    // Taken before Refill clears the table. Afterwards the same number means the search that moved
    // up. When the last of three rows, row 2, is deleted, min(2, 1) selects the new last one; with
    // none left, -1 gives an invalid index, and nothing is current.
    const int row = currentIndex().row();
    m_services.store.DeleteResultRows(run);
    Refill();
    setCurrentIndex(model()->index(std::min(row, model()->rowCount() - 1), 0));
    giveKeys(*this); // the window behind the closed one would take the next Delete
}

void CLMSearchPane::contextMenuEvent(QContextMenuEvent* event)
{
    const std::optional<RunKey> run = GetCurrentRun();
    if (!run)
        return;
    QMenu menu;
    menu.addAction(tr("Open"), this, [this, run] { OpenSavedSearch(*run); });
    menu.addAction(tr("Delete"), this, [this, run] { DeleteSavedSearch(*run); });
    menu.exec(event->globalPos());
}

void CLMSearchPane::keyPressEvent(QKeyEvent* event)
{
    const std::optional<RunKey> run = GetCurrentRun();
    // Without a current row, Delete goes to the table like other keys.
    if (run && event->matches(QKeySequence::Delete))
        DeleteSavedSearch(*run);
    else
        ReportTable::keyPressEvent(event);
}
