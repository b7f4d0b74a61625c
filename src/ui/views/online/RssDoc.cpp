/*
 * Shows the articles of a feed in a list, with the chosen one as a page below it. The document
 * asks the feed store for a feed, shows the articles it has at once, and fills the list again when
 * the store reports that it is done. A chosen article is marked as read in the store and in the
 * list, then the page goes to its address. The page's change of address in turn sets the selected
 * row and m_item, so the list follows back and forward as well. The selected row, not m_item,
 * decides what the article commands work on.
 */
#include "views/online/RssDoc.h"

#include "core/Settings.h"
#include "kit/ProblemLine.h"
#include "kit/ReportTable.h"
#include "kit/ShellOpen.h"
#include "kit/Theme.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "shell/CommandIds.h"
#include "views/Links.h"
#include "views/Menus.h"

#include <QHeaderView>
#include <QMenu>
#include <QScrollBar>
#include <QShortcut>
#include <QSplitter>
#include <QStyledItemDelegate>
#include <QVBoxLayout>

using namespace lm;

namespace
{

// In the order of the headings and of the values given to addRow().
enum Column { subjectColumn, sentColumn };

/// What was read steps back, in whatever theme there is by then.
class ArticleDelegate : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override
    {
        // The base takes the font from the model, so it has to run before the font is asked for.
        QStyledItemDelegate::initStyleOption(option, index);
        // The bold font that showRead() sets is the only sign in the list that an article is
        // unread. The colour is chosen at each painting and not stored, so a change of theme needs
        // no new rows.
        if (!option->font.bold())
            option->palette.setColor(QPalette::Text, colors().dim);
    }
};

/// With the time that stands in the feed, whatever its zone.
class DateDelegate : public ArticleDelegate
{
public:
    using ArticleDelegate::ArticleDelegate;

    QString displayText(const QVariant& value, const QLocale& locale) const override
    {
        // Only the text to be painted is made here; the model keeps its value. The time isn't
        // converted to the reader's zone, and a date that can't be read gives the substitute text.
        const QDateTime time = value.toDateTime();
        return time.isValid() ? locale.toString(time, QLocale::ShortFormat) : CLMRssReportView::tr("[Not available]");
    }
};

void showRead(QAbstractItemModel& items, const QModelIndex& row, bool isRead)
{
    // Each cell has a font of its own, so both columns are set, whichever of them the index names.
    for (const int column : {subjectColumn, sentColumn})
        items.setData(row.siblingAtColumn(column), isRead ? QFont() : look::strong(), Qt::FontRole);
}

} // namespace

// --- the list

CLMRssReportView::CLMRssReportView()
    : m_problem(new ProblemLine)
    , m_list(new ReportTable({tr("Subject"), tr("Sent")}))
    , m_page(new CLMHtmlView)
{
    m_list->setSelectionMode(QAbstractItemView::SingleSelection);
    m_list->setItemDelegateForColumn(subjectColumn, new ArticleDelegate(m_list));
    m_list->setItemDelegateForColumn(sentColumn, new DateDelegate(m_list));
    m_list->setAlternatingRowColors(true);
    // Else the last column, the date, would take the spare width that is meant for the subject.
    m_list->header()->setStretchLastSection(false);
    m_list->header()->setSectionResizeMode(subjectColumn, QHeaderView::Stretch);
    m_list->header()->setSectionResizeMode(sentColumn, QHeaderView::ResizeToContents);
    m_list->sortByColumn(sentColumn, Qt::AscendingOrder);
    m_list->remember(QStringLiteral("Feed"));

    auto* const panes = new QSplitter(Qt::Vertical);
    panes->setHandleWidth(1);
    panes->setChildrenCollapsible(false);
    panes->addWidget(m_list);
    panes->addWidget(m_page);
    panes->setSizes({300, 500});
    m_problem->setContentsMargins(look::gap, look::gap, look::gap, look::gap);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(m_problem);
    layout->addWidget(panes, 1);
    setFocusProxy(m_list);

    // The value is the PKID that RefreshItems() gave to the row, not a row number, which would
    // change with the sorting.
    connect(m_list, &ReportTable::rowChosen, this, [this](const QVariant& item) { emit itemChosen(item.toInt()); });
}

void CLMRssReportView::RefreshItems(const std::vector<CLMRssItem>& items)
{
    // Clearing the list loses the selection and the scrolling, so both are noted before.
    const std::optional<std::int32_t> chosen = GetSelectedItem();
    const int place = m_list->verticalScrollBar()->value();
    m_list->clear();
    // With sorting on, a new row could move to its place at once, and the last row, whose font is
    // set below, would be another one.
    m_list->setSortingEnabled(false);
    for (const CLMRssItem& item : items) {
        m_list->addRow({QString::fromStdString(item.title), item.published()}, item.PKID);
        showRead(*m_list->model(), m_list->model()->index(m_list->model()->rowCount() - 1, 0), item.read);
    }
    // Sorts the rows by the column in use, before the selection and the scrolling are restored.
    m_list->setSortingEnabled(true);
    if (chosen)
        SelectItemById(*chosen);
    // Last, because selecting a row may scroll the list to it.
    m_list->verticalScrollBar()->setValue(place);
}

void CLMRssReportView::SelectItemById(std::int32_t item)
{
    // Looks from the first row on for the number of the article and stops at one hit. If it isn't
    // there, as with -1 or a removed article, the selection stays as it is.
    const QModelIndexList found =
        m_list->model()->match(m_list->model()->index(0, 0), Qt::UserRole, item, 1, Qt::MatchExactly);
    if (!found.isEmpty())
        m_list->setCurrentIndex(found.first());
}

std::optional<std::int32_t> CLMRssReportView::GetSelectedItem() const
{
    // Without a current row the data is invalid; toInt() alone would make a 0 of it, which looks
    // like an article's number.
    const QVariant item = m_list->currentData();
    return item.isValid() ? std::optional(item.toInt()) : std::nullopt;
}

void CLMRssReportView::MarkRead()
{
    // Changes just the fonts of the current row. The store has to be told separately, as
    // ShowItem() and OpenFullArticle() do.
    showRead(*m_list->model(), m_list->currentIndex(), true);
}

void CLMRssReportView::tell(const QString& problem)
{
    m_problem->tell(problem, false); // feeds are read anew by themselves, too
}

// --- the document

CLMRssReportDoc::CLMRssReportDoc(const QString& userData)
    : CLMRssReportDoc(new CLMRssReportView, userData)
{
}

// The base wants the view and its page before m_view exists, so the public constructor makes the
// view and hands it over.
CLMRssReportDoc::CLMRssReportDoc(CLMRssReportView* view, const QString& userData)
    : PageDocument(view, view->page())
    , m_view(view)
    , m_feeds(userData)
{
    AddArticleCommands();
    connect(this, &CLMDocBase::titleChanged, this, // readers hear it when they come to the list
            [this] { m_view->list()->setAccessibleName(GetTitle()); });
    m_patience.setSingleShot(true);
    m_patience.setInterval(std::chrono::seconds(3));
    connect(&m_patience, &QTimer::timeout, this,
            [this] { m_view->tell(tr("The server has not answered yet. New articles come as soon as it does.")); });
    connect(&m_feeds, &CLMRssFeedStore::refreshed, this, &CLMRssReportDoc::ShowFeed);
    connect(view, &CLMRssReportView::itemChosen, this, &CLMRssReportDoc::ShowItem);
    // For a click on a row that is selected though its article wasn't the last one shown. If it
    // was, nothing is loaded again.
    connect(view->list(), &QAbstractItemView::clicked, this, [this] {
        if (const auto item = m_view->GetSelectedItem(); item && *item != m_item)
            ShowItem(*item);
    });
    connect(view->list(), &ReportTable::activated, this, &CLMRssReportDoc::OpenFullArticle);
    // RemoveItem() reads the selected article without asking whether there is one, so that is
    // tested here.
    auto* const remove = new QShortcut(QKeySequence::Delete, view->list(), this, [this] {
        if (m_view->GetSelectedItem())
            RemoveItem();
    });
    // Only when the list itself has the focus, so that the key removes nothing while the reader is
    // in the page.
    remove->setContext(Qt::WidgetShortcut);
    view->list()->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(view->list(), &QWidget::customContextMenuRequested, this, [this](const QPoint& position) {
        // A scrolling widget gives this position in points of its viewport, not of the whole
        // widget with its header.
        ShowMenu(m_view->list()->viewport()->mapToGlobal(position), [this](QMenu& menu) {
            addCommands(
                menu, {openArticleCommand, openFullArticleCommand, 0, removeArticleCommand, removeAllArticlesCommand});
            return m_view->GetSelectedItem().has_value();
        });
    });
    connect(view->page(), &CLMHtmlView::linkClicked, this, [this](const QString& address) {
        const QUrl link(address);
        // The article is shown under an address of the program, so a relative link is resolved
        // against the article's own address. In an article at /news/a.html, ../b.html becomes
        // /b.html.
        FollowLinkFromOutside(link.isRelative() ? QUrl(GetFullArticle()).resolved(link).toString() : address);
    });
    // Wherever the reader goes, back and forward too, the list is there.
    connect(view->page(), &QWebEngineView::urlChanged, this, [this] {
        const CLMLocationPtr location = CreateLocationFromUrl(m_view->page()->GetURL());
        // The number is stored even if the list has no such row. An address that is no feed
        // location changes neither m_item nor the selection.
        if (const auto* const article = dynamic_cast<const CLMRssLocation*>(location.get()))
            m_view->SelectItemById(m_item = article->GetItem());
    });
}

void CLMRssReportDoc::AddArticleCommands()
{
    AddCommand(refreshBooksCommand, {[this] { LoadFeed(m_feeds.GetChannel().url); }});
    // Commands that read the selected article without a test of their own need this condition.
    const auto isChosen = [this] { return m_view->GetSelectedItem().has_value(); };
    AddCommand(openArticleCommand, {[this] { ShowItem(*m_view->GetSelectedItem()); }, isChosen});
    AddCommand(openFullArticleCommand, {[this] { OpenFullArticle(); }, [this] { return !GetFullArticle().isEmpty(); }});
    AddCommand(removeArticleCommand, {[this] { RemoveItem(); }, isChosen});
    // Also bound to a selection, though it removes the articles of the whole channel.
    AddCommand(removeAllArticlesCommand, {[this] { RemoveAllItems(); }, isChosen});
}

void CLMRssReportDoc::SetBookRecord(const LMLibrary::BookPtr& record)
{
    // The base gets a null record, too; the feed and the title then stay as they are.
    PageDocument::SetBookRecord(record);
    if (!record)
        return;
    if (const auto feed =
            std::dynamic_pointer_cast<CLMRssLocation>(CreateLocationFromUrl(record->LOCATION.toStdString())))
        LoadFeed(feed->GetFeed());
    // Stands until ShowFeed() finds a title in the feed itself.
    SetTitle(record->TITLE);
}

void CLMRssReportDoc::ShowLocation(const CLMLocationPtr& location)
{
    const auto* const feed = dynamic_cast<const CLMRssLocation*>(location.get());
    // The same feed isn't fetched again. Which article to show is left to OnSync().
    if (feed && feed->GetFeed() != m_feeds.GetChannel().url)
        LoadFeed(feed->GetFeed());
}

void CLMRssReportDoc::LoadFeed(const std::string& url)
{
    SetTimes();
    // Cleared before the request, as an answer that comes at once may already have something to
    // tell.
    m_view->tell({});
    // Were the timer started after Refresh(), an answer given at once would stop it too early, and
    // three seconds later the reader would be told that the server is silent.
    m_patience.start(); // an address that can't be right is answered at once
    m_feeds.Refresh(url);
    m_view->RefreshItems(m_feeds.GetItems()); // of the last time, until the answer comes
}

void CLMRssReportDoc::Refresh()
{
    // The settings are read anew each time, so that changed ones count from the next refresh on.
    SetTimes();
    PageDocument::Refresh();
}

void CLMRssReportDoc::SetTimes()
{
    const std::shared_ptr<CLMSettings> settings = CLMSettings::Instance();
    // The first setting is in minutes, the second in days.
    m_feeds.SetTimes(std::chrono::minutes(settings->m_rssrefreshtime), std::chrono::days(settings->m_rsslivetime));
}

void CLMRssReportDoc::ShowFeed(const QString& problem)
{
    // Any answer ends the waiting, a failure as well.
    m_patience.stop();
    m_view->RefreshItems(m_feeds.GetItems());
    // A failure goes before the remark that the feed was cut, and with neither the line is
    // emptied.
    m_view->tell(!problem.isEmpty() ? tr("The feed could not be read anew. %1").arg(problem)
                 : m_feeds.IsCut()  ? tr("This feed holds more than can be shown. You see its beginning.")
                                    : QString());
    // A feed without a title leaves the one from the record.
    if (const std::string& title = m_feeds.GetChannel().title; !title.empty())
        SetTitle(QString::fromStdString(title));
    // The new list may have lost the selected article, on which the commands depend.
    RefreshCommands();
}

void CLMRssReportDoc::OnSync(const CLMLocationPtr& location, bool force)
{
    const auto* const article = dynamic_cast<const CLMRssLocation*>(location.get());
    // Without force nothing happens, so callers in this class pass true.
    if (!force || !article)
        return;
    // m_item isn't set here but when the page reports its new address.
    m_view->page()->Navigate(MakeRssUrl(article->GetFeed(), article->GetItem()));
}

std::string CLMRssReportDoc::GetURL() const
{
    // Of the article shown last, which needn't be the selected one; -1 stands for the feed without
    // an article.
    return MakeRssUrl(m_feeds.GetChannel().url, m_item);
}

// --- articles

void CLMRssReportDoc::ShowItem(std::int32_t item)
{
    // The item should be the selected one: the store goes by its number, but MarkRead() by the
    // current row.
    m_feeds.MarkItemRead(item);
    m_view->MarkRead();
    OnSync(std::make_shared<CLMRssLocation>(m_feeds.GetChannel().url, item), true);
    RefreshCommands();
}

QString CLMRssReportDoc::GetFullArticle() const
{
    const std::optional<std::int32_t> item = m_view->GetSelectedItem();
    const QString link =
        item ? QString::fromStdString(m_feeds.GetItemById(m_feeds.GetChannel().url, *item).link) : QString();
    // The link comes from the feed. What isOutsideAddress() refuses counts as no link, so it
    // disables the command and never gets to ShellOpen().
    return isOutsideAddress(link) ? link : QString();
}

void CLMRssReportDoc::OpenFullArticle()
{
    const QString link = GetFullArticle();
    if (link.isEmpty())
        return;
    // A link that isn't empty proves that an article is selected, so the value can be read.
    m_feeds.MarkItemRead(*m_view->GetSelectedItem());
    m_view->MarkRead();
    ShellOpen(link);
}

void CLMRssReportDoc::RemoveItem()
{
    // The row is noted before the list is filled anew, which drops the selection of the removed
    // article.
    const int row = m_view->list()->currentIndex().row();
    m_feeds.DeleteItem(*m_view->GetSelectedItem());
    m_view->RefreshItems(m_feeds.GetItems());
    const QAbstractItemModel& items = *m_view->list()->model();
    if (items.rowCount()) {
        // The article that moves up takes its place, or the new last one if the last was removed.
        // Of five rows, removing row 1 selects row 1 again; removing row 4 leaves four rows, and
        // min(4, 3) selects row 3.
        m_view->list()->setCurrentIndex(items.index(std::min(row, items.rowCount() - 1), 0));
        ShowItem(*m_view->GetSelectedItem());
    } else {
        // With -1 the page leaves the removed article and goes to the feed's address without one.
        OnSync(std::make_shared<CLMRssLocation>(m_feeds.GetChannel().url, -1), true);
    }
}

void CLMRssReportDoc::RemoveAllItems()
{
    // The store wants the channel's number here, not its address.
    m_feeds.DeleteChannelItems(m_feeds.GetChannel().PKID);
    m_view->RefreshItems(m_feeds.GetItems());
    OnSync(std::make_shared<CLMRssLocation>(m_feeds.GetChannel().url, -1), true);
}

bool CLMRssReportDoc::BuildContextMenu(QMenu& menu)
{
    addWordCommands(menu, *m_view->page(),
                    {searchForCommand, pronounceWordCommand, quickDefineWordCommand, webDefineCommand});
    addCommands(menu, {0, copyCommand, selectAllCommand, 0, sendDocumentCommand, printCommand});
    return true;
}

bool CLMRssReportDoc::BuildTaskMenu(QMenu& menu)
{
    // Whether the full article can be opened is decided by the condition given in
    // AddArticleCommands(), so it isn't asked here.
    addTasks(menu, tr("View Tasks"), {openFullArticleCommand, 0, selectAllCommand, copyCommand, 0, printCommand});
    addPageTasks(menu, *m_view->page(), false);
    return true;
}
