/*
 * Shows the library's folders and books as a tree and lets the user rearrange them. The items are
 * made from the catalogue; after a move the whole tree is built again, with open folders, choice,
 * cut item and scroll position carried over by id because the old items are deleted. Moves are
 * judged by category, derived from the book itself or from the folders above. Drags from within
 * the tree go to the base class, while files from other programs are announced by a signal. Items
 * of another type may stand in the same tree, so code casts through asLibraryItem and copes with
 * null.
 */
#include "libraryui/LibraryTree.h"

#include "base/TextOrder.h"
#include "kit/MenuSearch.h"
#include "kit/Theme.h"
#include "libraryui/BookNames.h"
#include "libraryui/SiteIcons.h"

#include <QApplication>
#include <QDropEvent>
#include <QKeyEvent>
#include <QMimeData>
#include <QScrollBar>
#include <QTreeWidgetItemIterator>

#include <algorithm>

using namespace lm;

namespace
{

QString nameOf(_EBookCategory category)
{
    return CLMLibraryLocation::CategoryName(category);
}

QIcon iconOf(const LMLibrary::_sBook& book)
{
    switch (book.CATEGORY) {
    case ebcRssFeeds:
        return treeIcon(TreeIcon::feed);
    case ebcWebPages:
    case ebcOnlineBooks:
        return LoadFaviconIcon(GetUrlHostName(book.LOCATION.toStdString()));
    default:
        return treeIcon(TreeIcon::book);
    }
}

/// Whose books a folder of that title takes at the top.
_EBookCategory categoryNamed(const QString& title)
{
    // Case doesn't matter. A title that matches none of these gives ebcOtherBooks; so does a
    // folder of commentaries or dictionaries, which is enough because canDropOn treats those kinds
    // alike.
    for (const _EBookCategory category : {ebcUserBooks, ebcRssFeeds, ebcPdfBooks, ebcOnlineBooks, ebcWebPages,
                                          ebcBibles, ebcParallelBooks, ebcDailyReadingPlans})
        if (title.compare(nameOf(category), Qt::CaseInsensitive) == 0)
            return category;
    return ebcOtherBooks;
}

/// Their books may lie in each other's folders.
bool isOrdinaryBook(_EBookCategory category)
{
    return category == ebcOtherBooks || category == ebcCommentaries || category == ebcDevotionals ||
           category == ebcDictionaries;
}

QStringList pathsOf(const QMimeData* data)
{
    // Only local files count; web addresses that are dragged here give an empty list.
    QStringList paths;
    for (const QUrl& url : data->urls())
        if (url.isLocalFile())
            paths += url.toLocalFile();
    return paths;
}

/// Some programs delete what they gave away to be moved.
void acceptAsCopy(QDropEvent* event)
{
    event->setDropAction(Qt::CopyAction);
    event->accept();
}

} // namespace

// --- LibraryItem

LibraryItem::LibraryItem(LMLibrary::BookPtr book, const QString& name)
    : QTreeWidgetItem({name}, typeNumber)
    , m_order(textOrder().sortKey(text(0)))
{
    // Must come before the move, which leaves the parameter null.
    setIcon(0, iconOf(*book));
    m_book = std::move(book);
}

LibraryItem::LibraryItem(const LMLibrary::_sFolder& folder)
    : QTreeWidgetItem({folder.TITLE}, typeNumber)
    , m_folder(folder.PKID)
    , m_order(textOrder().sortKey(text(0)))
{
    setIcon(0, treeIcon(TreeIcon::folder));
}

// Compares sort keys that were computed once in the constructor. The type is checked before the
// cast, because an item of another class has no such key.
bool LibraryItem::operator<(const QTreeWidgetItem& other) const
{
    return other.type() == typeNumber ? m_order < static_cast<const LibraryItem&>(other).m_order
                                      : QTreeWidgetItem::operator<(other);
}

// --- LibraryTree

LibraryTree::LibraryTree(LMLibrary::CLibrary& library, QWidget* parent)
    : Tree(parent)
    , m_library(library)
{
    setDragEnabled(true);
    setAcceptDrops(true);
    setAutoExpandDelay(700);
    reload();
}

/// What tells books of one title apart stands at the end. But where letters are large and only a few fit, the first
/// ones tell the most.
void LibraryTree::cutNames()
{
    // With letters 7 pixels wide on average, names are cut in the middle from 196 pixels of width
    // on, and at the end below that.
    constexpr int lettersForBothEnds = 28;
    const bool isWide = viewport()->width() >= lettersForBothEnds * fontMetrics().averageCharWidth();
    setTextElideMode(isWide ? Qt::ElideMiddle : Qt::ElideRight);
}

void LibraryTree::resizeEvent(QResizeEvent* event)
{
    cutNames();
    Tree::resizeEvent(event);
}

void LibraryTree::changeEvent(QEvent* event)
{
    Tree::changeEvent(event);
    // A larger font changes how many letters fit, even when the width stays the same.
    if (event->type() == QEvent::FontChange)
        cutNames();
}

void LibraryTree::reload()
{
    // A catalogue that can't be read at the moment isn't an empty one.
    if (!m_library.GetChildren(0))
        return;
    // From here to the scroll position, everything is noted by id or number, since the pointers
    // die with the items.
    QList<std::uint32_t> opened;
    for (auto [folder, item] : m_folders.asKeyValueRange())
        if (item->isExpanded())
            opened += folder;
    const Entry before = entryOf(chosen());
    const Entry parent = chosen() ? entryOf(chosen()->parent()) : Entry();
    const int row = chosen() ? indexFromItem(chosen()).row() : 0;
    const Entry wasCut = entryOf(m_cut);
    const int position = verticalScrollBar()->value();

    // Runs backwards because taking an item out moves up those after it. Items of other types stay
    // where they are.
    for (int i = topLevelItemCount() - 1; i >= 0; --i)
        if (asLibraryItem(topLevelItem(i)))
            delete takeTopLevelItem(i);
    m_books.clear();
    m_folders.clear();
    // The cut item has just been deleted, and cut() would otherwise reset the colour of a dead
    // item.
    m_cut = nullptr;
    // At the front, so that items of other types come after those of the library.
    insertTopLevelItems(0, makeItems(0));
    m_categories.clear();
    for (int category = ebcBibles; category <= ebcDailyReadingPlans; ++category)
        if (const LMLibrary::FolderPtr folder = m_library.FindCategoryFolder(_EBookCategory(category)))
            m_categories.insert(folder->PKID);

    for (const std::uint32_t id : opened)
        if (LibraryItem* const item = findFolder(id))
            item->setExpanded(true);
    // When the cut item no longer exists, find gives null and nothing is cut.
    cut(find(wasCut));
    QTreeWidgetItem* item = find(before);
    // Where it is gone, the one that has moved up to its place.
    if (LibraryItem* const folder = item ? nullptr : find(parent))
        item = folder->childCount() ? folder->child(std::min(row, folder->childCount() - 1)) : folder;
    if (item)
        setCurrentItem(item);
    // Last, because making an item current can scroll the tree.
    verticalScrollBar()->setValue(position);
}

// Two zeros stand for no item, or for one that isn't from the library.
LibraryTree::Entry LibraryTree::entryOf(const QTreeWidgetItem* item)
{
    const LibraryItem* const own = asLibraryItem(item);
    return {own && own->book() ? own->book()->BOOKID : 0, own ? own->folder() : 0};
}

LibraryItem* LibraryTree::find(const Entry& entry) const
{
    return entry.book ? findBook(BookId(entry.book)) : findFolder(entry.folder);
}

/// Everything in the folder and below it, sorted by text on each level.
QList<QTreeWidgetItem*> LibraryTree::makeItems(std::uint32_t folder)
{
    // Also enters each item in m_folders or m_books, so reload has to empty these maps before it
    // calls this for the top level.
    QList<QTreeWidgetItem*> items;
    const std::optional<LMLibrary::FolderContent> content = m_library.GetChildren(folder);
    if (!content)
        return items;
    for (const LMLibrary::_sFolder& child : content->folders) {
        auto* const item = new LibraryItem(child);
        m_folders[child.PKID] = item;
        item->addChildren(makeItems(child.PKID));
        items += item;
    }
    std::vector<LMLibrary::BookPtr> books;
    for (const LMLibrary::_sBook& book : content->books)
        books.push_back(std::make_shared<LMLibrary::_sBook>(book));
    // Books and names belong together by index, so the list of books must not be reordered between
    // here and the loop.
    const std::vector<QString> names = listedNames(books);
    for (std::size_t i = 0; i < books.size(); ++i)
        items += m_books[books[i]->BOOKID] = new LibraryItem(books[i], names[i]);
    // Folders and books are sorted together. The items are dereferenced, as comparing the pointers
    // would order them by address.
    std::sort(items.begin(), items.end(), [](const auto* a, const auto* b) { return *a < *b; });
    return items;
}

std::vector<LibraryItem*> LibraryTree::bookItems() const
{
    std::vector<LibraryItem*> items;
    // The iterator wants a tree that isn't const, though nothing is changed here. It visits the
    // items from top to bottom, including those in closed folders.
    for (QTreeWidgetItemIterator i(const_cast<LibraryTree*>(this)); *i; ++i)
        if (LibraryItem* const item = asLibraryItem(*i); item && item->book())
            items.push_back(item);
    return items;
}

LibraryItem* LibraryTree::asLibraryItem(QTreeWidgetItem* item)
{
    // The type number stands in for a dynamic cast; null and items of other types both give null.
    return item && item->type() == LibraryItem::typeNumber ? static_cast<LibraryItem*>(item) : nullptr;
}

const LibraryItem* LibraryTree::asLibraryItem(const QTreeWidgetItem* item)
{
    return asLibraryItem(const_cast<QTreeWidgetItem*>(item));
}

void LibraryTree::choose(QTreeWidgetItem* item)
{
    setCurrentItem(item);
    // Without an item the selection is cleared as well, so that nothing looks chosen.
    if (item)
        scrollToItem(item);
    else
        clearSelection();
}

_EBookCategory LibraryTree::categoryOf(const QTreeWidgetItem* item) const
{
    if (!item)
        return ebcNone;
    // A book's own category counts, whatever folder it lies in.
    if (const LibraryItem* const own = asLibraryItem(item); own && own->book())
        return _EBookCategory(own->book()->CATEGORY);
    // The reader's own folders may have any name.
    const auto isCategory = [this](const LibraryItem* folder) { return folder && !isUserFolder(*folder); };
    // Climbs to the nearest folder that isn't the user's own, or to the top. A user folder called
    // "News" within the folder of feeds thus gives ebcRssFeeds, and the same one at the top is
    // judged by its own title.
    while (item->parent() && !isCategory(asLibraryItem(item)))
        item = item->parent();
    return categoryNamed(item->text(0));
}

// --- moving

bool LibraryTree::canMove(const QTreeWidgetItem* item) const
{
    const LibraryItem* const own = asLibraryItem(item);
    return own && (own->book() || isUserFolder(*own));
}

bool LibraryTree::canDropOn(const QTreeWidgetItem* target, const QTreeWidgetItem* item) const
{
    // What lies directly in the target already has nowhere to go.
    if (!canMove(item) || item->parent() == target)
        return false;
    // Beside all items is the top, where folders are.
    const LibraryItem* const folder = asLibraryItem(target ? target : item);
    if (!folder || !folder->folder())
        return false;
    // A folder can go neither into itself nor into one below it.
    for (const QTreeWidgetItem* above = target; above; above = above->parent())
        if (above == item)
            return false;
    const _EBookCategory from = categoryOf(item);
    // At the top no folder above gives the category, so the title decides. A folder called "News"
    // counts as ebcOtherBooks there, and can come only from among ordinary books.
    const _EBookCategory to = target ? categoryOf(target) : categoryNamed(item->text(0));
    return from == to || (isOrdinaryBook(from) && isOrdinaryBook(to));
}

void LibraryTree::move(QTreeWidgetItem* target, QTreeWidgetItem* item)
{
    LibraryItem* const folder = asLibraryItem(target);
    LibraryItem* const moved = asLibraryItem(item);
    // Of what the library refuses it tells by itself; of one that is read-only, that's once too often.
    bool isTold = false;
    // The connection ends with this object when the function returns, so the lambda can't touch
    // isTold after it is gone.
    const QObject listener;
    connect(&m_library, &LMLibrary::CLibrary::failed, &listener, [&isTold] { isTold = true; });
    const std::uint32_t parent = folder ? folder->folder() : 0;
    // If the library has a problem it isn't asked to move anything. Then no failed signal comes
    // from a move, and moveRefused tells the user instead.
    const bool isMoved =
        m_library.GetProblem().isEmpty() && (moved->book() ? m_library.MoveBook(moved->book()->PKID, parent)
                                                           : m_library.MoveFolder(moved->folder(), parent));
    if (!isMoved && !isTold)
        emit moveRefused();
    if (!isMoved)
        return;
    // Before reload, which opens again the folders that it finds open.
    if (folder)
        folder->setExpanded(true);
    // The move completes the cut. Done later, reload would have marked the item as cut again.
    if (item == m_cut)
        cut(nullptr);
    // Makes reload carry the choice over by id. Afterwards the pointer may be dead, hence chosen()
    // in the last line.
    choose(item);
    reload();
    scrollToItem(chosen());
}

void LibraryTree::cut(QTreeWidgetItem* item)
{
    // An empty value removes the colour, and the item goes back to that of the tree.
    if (m_cut)
        m_cut->setData(0, Qt::ForegroundRole, {});
    m_cut = item;
    if (m_cut)
        m_cut->setForeground(0, colors().dim);
}

void LibraryTree::dragEnterEvent(QDragEnterEvent* event)
{
    // Drags that begin in the tree are moves within the library. From elsewhere only those with
    // local files are let in.
    if (event->source() == this)
        Tree::dragEnterEvent(event);
    else if (!pathsOf(event->mimeData()).isEmpty())
        acceptAsCopy(event);
}

void LibraryTree::dragMoveEvent(QDragMoveEvent* event)
{
    // No second look at the files is needed: Qt sends move events only for a drag that was
    // accepted on entering.
    if (event->source() == this)
        Tree::dragMoveEvent(event);
    else
        acceptAsCopy(event);
}

void LibraryTree::dropEvent(QDropEvent* event)
{
    if (event->source() == this) {
        Tree::dropEvent(event);
    } else {
        acceptAsCopy(event);
        const LibraryItem* folder = asLibraryItem(itemAt(event->position().toPoint()));
        // A drop on a book means the folder it lies in. A drop on empty space or on an item of
        // another type gives folder 0.
        if (folder && folder->book())
            folder = asLibraryItem(folder->parent());
        emit filesDropped(pathsOf(event->mimeData()), folder ? folder->folder() : 0);
    }
}

/// Bibles are listed by their abbreviations.
QString LibraryTree::titleOf(const QTreeWidgetItem& item) const
{
    const auto* const entry = asLibraryItem(&item);
    // The full title comes first, then the name that the tree shows, on a line of its own.
    return entry && entry->book() ? entry->book()->TITLE + u'\n' + entry->text(0) : QString(); // with its abbreviation
}

bool LibraryTree::isFolder(const QTreeWidgetItem& item) const
{
    const LibraryItem* const entry = asLibraryItem(&item);
    return entry ? !entry->book() : item.childCount() > 0; // or one of reading plans
}

void LibraryTree::keyPressEvent(QKeyEvent* event)
{
    // Only while something is cut; otherwise Escape goes on to the base class like any other key.
    if (m_cut && event->key() == Qt::Key_Escape)
        return cut(nullptr); // else it would lead out of the pane
    Tree::keyPressEvent(event);
}

void LibraryTree::mousePressEvent(QMouseEvent* event)
{
    // A click on empty space clears the choice, so that what follows applies to no book or folder.
    if (!itemAt(event->position().toPoint()))
        choose(nullptr);
    Tree::mousePressEvent(event);
}
