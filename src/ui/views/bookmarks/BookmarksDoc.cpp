/*
 * Shows the bookmark list with its filter boxes and carries out the commands on what is selected.
 * Changes in the store or the library reach Refresh(), which marks the view stale and puts off
 * load() until control is back in the event loop; a hidden view stays stale until the table is
 * about to show. load() reads the model, refills the boxes and hands their choice to the model as
 * a filter. The document's commands change the store rather than the list.
 */
#include "views/bookmarks/BookmarksDoc.h"

#include "core/GlobalObjects.h"
#include "kit/TaskDialog.h"
#include "kit/Theme.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "shell/UIEvents.h"
#include "userdata/HighlightColors.h"
#include "views/BookDoc.h"
#include "views/BookmarkDialog.h"
#include "views/Menus.h"
#include "views/bookmarks/CategoriesDialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QMenu>
#include <QTimer>
#include <QVBoxLayout>

using namespace lm;

namespace
{

/// Behind its caption. However narrow the window, it finds room.
QComboBox* addBox(QWidgetList& choices, const QString& caption)
{
    // Label and box are appended as a pair, on which the arithmetic in placeChoices() rests. They
    // get a parent when their layout is given to the view.
    auto* const label = new QLabel(caption);
    auto* const box = new QComboBox;
    label->setBuddy(box);
    // The width follows the minimum length set below instead of the longest book title.
    box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    box->setMinimumContentsLength(6);
    choices += {label, box};
    return box;
}

using Choices = std::vector<std::pair<QString, QVariant>>;

/// What was chosen stays so, as long as it is there; else everything is.
void fill(QComboBox& box, const QString& everything, const Choices& choices)
{
    // Clearing and adding move the current index, which would run applyFilter() on a half-filled
    // box. load() applies the filter once when the boxes are done.
    const QSignalBlocker guard(box);
    const QVariant chosen = box.currentData();
    box.clear();
    // This entry carries no data, which is how chosen() tells it from a book or category.
    box.addItem(everything);
    for (const auto& [text, data] : choices)
        box.addItem(text, data);
    // The entry for everything is sorted among the others by its text and need not come first, so
    // it is looked up by text below. If category 7 was chosen and is now gone, findData() gives -1
    // and that entry is taken.
    box.model()->sort(0);
    const int place = box.findData(chosen);
    box.setCurrentIndex(chosen.isValid() && place >= 0 ? place : box.findText(everything));
}

// No data means no limit: the empty optional leaves this part of the filter out.
std::optional<std::int32_t> chosen(const QComboBox& box)
{
    const QVariant data = box.currentData();
    return data.isValid() ? std::optional(data.toInt()) : std::nullopt;
}

} // namespace

// --- the list

CLMBookmarksView::CLMBookmarksView(const CLMAnnotationStore& store, LMLibrary::CLibrary& library)
    : m_store(store)
    , m_bookmarks(store, library, this)
    , m_table(new BookmarkTable(m_bookmarks))
    , m_grid(new QGridLayout)
{
    m_table->setEmptyText(tr("Bookmarks and highlights that you make in your books are listed here.\n"
                             "For a bookmark, click a verse with the right button and choose Add Bookmark. "
                             "For a highlight, select text and choose Highlight Selection."));
    m_grid->setContentsMargins(look::gap, look::gap, look::gap, look::gap);
    m_grid->setSpacing(look::gap);
    m_grid->setColumnStretch(1, 1);
    m_kinds = addBox(m_choices, tr("Displa&y:"));
    m_kinds->addItem(tr("Bookmarks"), BookmarkFilter::bookmarks);
    m_kinds->addItem(tr("Bookmarks & Highlights"), BookmarkFilter::both);
    m_kinds->addItem(tr("Highlights"), BookmarkFilter::highlights);
    // Matches the model's default filter, and is set before the signals are connected, so nothing
    // is filtered yet.
    m_kinds->setCurrentIndex(1);
    m_books = addBox(m_choices, tr("Fro&m:"));
    m_categories = addBox(m_choices, tr("&Category:"));
    auto* const preview = new QCheckBox(tr("Show Item &Preview"));
    preview->setChecked(true);
    connect(preview, &QCheckBox::toggled, m_table, &BookmarkTable::setPreviewShown);
    m_choices += preview;
    placeChoices();

    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addLayout(m_grid);
    layout->addWidget(m_table, 1);
    setFocusProxy(m_table);

    // Connected only after the boxes and the table exist, since applyFilter() reads the three
    // boxes together.
    for (const QComboBox* const box : {m_kinds, m_books, m_categories})
        connect(box, &QComboBox::currentIndexChanged, this, &CLMBookmarksView::applyFilter);
    // A direct call while the table is being shown, so the rows are there before the columns take
    // their widths. The store's signals below go through Refresh() instead, which waits.
    connect(m_table, &BookmarkTable::aboutToShow, this, &CLMBookmarksView::load);
    connect(&store, &CLMAnnotationStore::bookmarksChanged, this, &CLMBookmarksView::Refresh);
    connect(&store, &CLMAnnotationStore::categoriesChanged, this, &CLMBookmarksView::Refresh);
    connect(&store, &CLMAnnotationStore::opened, this, &CLMBookmarksView::Refresh);
}

void CLMBookmarksView::resizeEvent(QResizeEvent* event)
{
    QWidget::resizeEvent(event);
    placeChoices();
}

/// Two in a row, where both can be read, and in a low window, where they would lie over each other.
void CLMBookmarksView::placeChoices()
{
    constexpr int besideTexts = 230; // captions, arrows and distances
    // Measured by the text for both kinds: if it is 150 pixels wide, two pairs side by side need
    // 530, and at 529 each pair gets its own row unless the window is low.
    const int readable = 2 * fontMetrics().horizontalAdvance(m_kinds->itemText(1)) + besideTexts;
    const bool isLow = height() < 8 * m_kinds->sizeHint().height(); // four rows and some of the list
    const int inRow = width() < readable && !isLow ? 1 : 2;
    // Resizing calls this often, but the grid is only rebuilt when the number changes. The field
    // starts at 0, so the first call places the widgets.
    if (std::exchange(m_choicesInRow, inRow) == inRow)
        return;
    for (int i = 0; i < m_choices.size(); ++i) {
        // The check box has no caption and takes the columns of both caption and box.
        const int columns = m_choices[i] == m_choices.back() ? 2 : 1;
        // i / 2 is the pair and i % 2 the box within it. With two in a row, the category box (i =
        // 5) is in pair 2 and goes to row 1, column 1; with one, to row 2, column 1. Adding a
        // widget that the grid already holds moves it.
        m_grid->addWidget(m_choices[i], i / 2 / inRow, i / 2 % inRow * 2 + i % 2, 1, columns);
    }
    // The second column of boxes shares the spare width only when it is in use.
    m_grid->setColumnStretch(3, inRow - 1);
}

void CLMBookmarksView::Refresh()
{
    // One change is often told in several signals.
    if (!std::exchange(m_isStale, true))
        QTimer::singleShot(0, this, &CLMBookmarksView::load);
}

void CLMBookmarksView::load()
{
    // Visibility is tested first, so that a hidden view keeps its stale mark and loads when it is
    // shown. The mark starts as true, which makes the first showing load.
    if (!m_table->isVisible() || !std::exchange(m_isStale, false))
        return;
    m_bookmarks.load();
    // The titles come from the model, so it must be loaded before the boxes are filled. Their
    // order doesn't matter, since fill() sorts.
    Choices books;
    for (const auto& [book, title] : m_bookmarks.titles())
        books.emplace_back(title, book);
    fill(*m_books, tr("All Books"), books);
    Choices categories;
    for (const CLMAnnotationStore::Category& category : m_store.GetCategories())
        categories.emplace_back(QString::fromStdString(category.name), category.id);
    fill(*m_categories, tr("All Categories"), categories);
    // Needed even if nobody touched a box: fill() may have fallen back to everything, and its
    // signals were blocked.
    applyFilter();
}

void CLMBookmarksView::applyFilter()
{
    const std::optional<std::int32_t> book = chosen(*m_books);
    m_bookmarks.setFilter({.kind = BookmarkFilter::Kind(m_kinds->currentData().toInt()),
                           .book = book ? std::optional(BookId(*book)) : std::nullopt,
                           .category = chosen(*m_categories)});
}

// --- the document

CLMBookmarksDoc::CLMBookmarksDoc(CLMAnnotationStore& store, LMLibrary::CLibrary& library)
    : CLMDocBase(new CLMBookmarksView(store, library))
    , m_store(store)
    , m_view(static_cast<CLMBookmarksView*>(GetMainView()))
{
    AddBookmarkCommands();
    BookmarkTable* const table = m_view->table();
    table->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(table, &QWidget::customContextMenuRequested, this, &CLMBookmarksDoc::ShowMenu);
    connect(table, &BookmarkTable::activated, this, &CLMBookmarksDoc::GoToBookmark);
    connect(table, &BookmarkTable::deleteWanted, this, &CLMBookmarksDoc::DeleteBookmarks);
    connect(table, &BookmarkTable::editWanted, this, &CLMBookmarksDoc::EditBookmarks);
    // Whether the commands are enabled or checked depends on the selection, so the window has to
    // ask again after each change.
    connect(table->selectionModel(), &QItemSelectionModel::selectionChanged, this, [] {
        if (MainWindow* const window = MainWindow::get())
            window->commands().refresh();
    });
    const LMUI::CEventsManager* const events = LM::services().m_events.get();
    // The model leaves out bookmarks of books that the library lacks, so a change of the library
    // can change the rows.
    connect(events, &LMUI::CEventsManager::libraryChanged, m_view, &CLMBookmarksView::Refresh);
}

void CLMBookmarksDoc::AddBookmarkCommands()
{
    const auto isSelected = [this] { return m_view->GetSelectedBookmark() != nullptr; };
    const auto hasHighlights = [this] { return m_view->table()->hasSelected(true); };
    const auto hasBookmarks = [this] { return m_view->table()->hasSelected(false); };
    AddCommand(goToListedCommand, {[this] { GoToBookmark(); }, isSelected});
    // The note belongs to the book, so the book is opened first and the same command is then run
    // there. If this document is still the active one, because no book was opened, running it
    // would end up here again without end; hence the check.
    AddCommand(addNoteCommand, {[this] {
                                    GoToBookmark();
                                    if (GetActiveDocument() != this)
                                        MainWindow::get()->commands().run(addNoteCommand);
                                },
                                isSelected});
    AddCommand(editListedCommand, {[this] { EditBookmarks(); }, hasBookmarks});
    AddCommand(deleteListedCommand, {[this] { DeleteBookmarks(); }, isSelected});
    AddCommand(categoriesCommand, {[this] { CategoriesDialog(m_view, m_store).exec(); }});
    // The colour applies to all selected highlights, while the check mark tells only the colour of
    // the current one.
    for (const HighlightColor& color : highlightColors())
        AddCommand(color.command, {.run = [this, chosen = color.color] { SetColor(chosen); },
                                   .isEnabled = hasHighlights,
                                   .isChecked =
                                       [this, chosen = color.color] {
                                           const CLMBookMark* const mark = m_view->GetSelectedBookmark();
                                           return mark && mark->IsHighlight() && mark->GetColor() == chosen;
                                       }});
}

void CLMBookmarksDoc::GoToBookmark()
{
    const CLMBookMark* const selected = m_view->GetSelectedBookmark();
    if (!selected)
        return;
    const CLMBookMark mark = *selected; // opening a book may change the list
    // A negative key means that this printing has no place to go to, so the user is told and no
    // book is opened.
    if (mark.GetSectionKey() < 0) {
        ShowMessageTaskDialog(m_view->window(), tr("The bookmark comes back with a printing that has its words."),
                              tr("This printing of the book has no such place"), OkButton, TaskIcon::information);
    } else if (auto* const book = dynamic_cast<CLMBookDoc*>(OpenBookById(mark.GetBookId()))) {
        // A highlight is entered at its first word, a bookmark at its single position. If no book
        // document was opened, the cast gives null and nothing happens.
        book->GoToWord(mark.GetSectionKey(), mark.IsHighlight() ? mark.GetStart() : mark.GetWordPosition());
        book->ComeFrom(this);
    }
}

void CLMBookmarksDoc::EditBookmarks()
{
    std::vector<CLMBookMark> marks = m_view->table()->selected();
    // A mixed selection is allowed: the highlights in it are dropped and the dialog gets the
    // bookmarks alone.
    std::erase_if(marks, &CLMBookMark::IsHighlight);
    if (!marks.empty())
        CLMBookmarkDialog(m_view, m_store, marks).exec();
}

void CLMBookmarksDoc::DeleteBookmarks()
{
    // These are copies, so they last even if the list is loaded anew while the question is open.
    const std::vector<CLMBookMark> marks = m_view->table()->selected();
    if (marks.empty())
        return;
    QWidget* const window = m_view->window();
    // Several records are asked about by their number, a single one by what it is.
    if (marks.size() > 1 ? isLossWanted(window, tr("They can't be brought back but from a backup."),
                                        tr("Delete these %1 bookmarks and highlights?").arg(marks.size()))
                         : isDeletionWanted(window, marks.front()))
        m_store.DeleteBookmarks(marks);
}

void CLMBookmarksDoc::SetColor(std::int32_t color)
{
    std::vector<CLMBookMark> marks = m_view->table()->selected();
    // The reverse of EditBookmarks(): plain bookmarks are dropped and keep their colour.
    std::erase_if(marks, std::not_fn(&CLMBookMark::IsHighlight));
    for (CLMBookMark& mark : marks)
        mark.SetColor(color);
    m_store.UpdateBookmarks(marks);
}

void CLMBookmarksDoc::ShowMenu(const QPoint& position)
{
    // Used only for the texts of the menu. The actions look the selection up again when they run,
    // so the pointer needn't outlast exec().
    const CLMBookMark* const mark = m_view->GetSelectedBookmark();
    if (!mark)
        return;
    QMenu menu;
    menu.addAction(mark->IsHighlight() ? tr("Go to Highlight") : tr("Go to Bookmark"), this,
                   &CLMBookmarksDoc::GoToBookmark);
    menu.addSeparator();
    if (m_view->table()->hasSelected(true))
        addColourMenu(menu);
    if (m_view->table()->hasSelected(false))
        menu.addAction(tr("Edit Bookmark..."), this, &CLMBookmarksDoc::EditBookmarks);
    menu.addSeparator();
    const bool isOne = m_view->table()->selected().size() == 1;
    menu.addAction(!isOne                ? tr("Delete Selected")
                   : mark->IsHighlight() ? tr("Delete Highlight")
                                         : tr("Delete Bookmark"),
                   this, &CLMBookmarksDoc::DeleteBookmarks);
    // A scroll area reports the position relative to its viewport; mapping from the table itself
    // would be off by its header.
    menu.exec(m_view->table()->viewport()->mapToGlobal(position));
}
