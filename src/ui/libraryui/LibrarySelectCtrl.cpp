/*
 * Builds a tree of the library in which books and folders have boxes, and translates between
 * checked boxes and ids. Filling goes down the folders recursively, drops those that end up
 * without a book, and enters the items in two maps by id, which the other methods use to read and
 * set the boxes. Folder boxes follow from the boxes below them. The derived control narrows the
 * tree to books with notes and appends those that the library doesn't know.
 */
#include "libraryui/LibrarySelectCtrl.h"

#include "libraryui/AnnotLibTree.h"
#include "userdata/AnnotationStore.h"

#include <algorithm>
#include <set>

using namespace lm;

namespace
{

// Used in two ways: isShown drops the folders that bear these categories' names, and IsSearchable
// drops single books wherever they lie.
constexpr _EBookCategory unsearchable[] = {ebcOnlineBooks, ebcPdfBooks, ebcRssFeeds, ebcWebPages, ebcParallelBooks};

// Goes by the title alone, so a folder at any depth with such a name is left out with all that is
// in it.
bool isShown(const LMLibrary::_sFolder& folder)
{
    return std::ranges::none_of(unsearchable, [&](_EBookCategory category) {
        return folder.TITLE == CLMLibraryLocation::CategoryName(category);
    });
}

} // namespace

CLMLibrarySelectCtrl::CLMLibrarySelectCtrl(LMLibrary::CLibrary& library, QWidget* parent)
    : CLMLibrarySelectCtrl(
          library, [](const LMLibrary::_sBook&) { return true; }, parent)
{
}

CLMLibrarySelectCtrl::CLMLibrarySelectCtrl(LMLibrary::CLibrary& library, Choice choice, QWidget* parent)
    : Tree(parent)
    , m_library(library)
    , m_choice(std::move(choice))
{
    setTextElideMode(Qt::ElideMiddle); // what tells books of one title apart stands at the end
    Reload();
}

bool CLMLibrarySelectCtrl::IsSearchable(std::int32_t category)
{
    return std::ranges::find(unsearchable, category) == std::end(unsearchable);
}

void CLMLibrarySelectCtrl::Reload()
{
    // This deletes the items, so both maps must be emptied along with it, or they would point to
    // what is gone.
    clear();
    m_books.clear();
    m_folders.clear();
    FillChildren(0, invisibleRootItem());
}

void CLMLibrarySelectCtrl::FillChildren(std::uint32_t folder, QTreeWidgetItem* parent)
{
    const std::optional<LMLibrary::FolderContent> content = m_library.GetChildren(folder);
    if (!content)
        return;
    for (const LMLibrary::_sFolder& child : content->folders) {
        if (!isShown(child))
            continue;
        QTreeWidgetItem* const item = addItem(parent, child.TITLE, TreeIcon::folder);
        // With the automatic third state Qt derives the folder's box from its children, and passes
        // a click on it down to them.
        item->setFlags(item->flags() | Qt::ItemIsUserCheckable | Qt::ItemIsAutoTristate);
        FillChildren(child.PKID, item);
        // Whether a folder leads to any book is known only after its children are filled in.
        // Deleting an item also takes it out of the tree.
        if (item->childCount())
            m_folders[child.PKID] = item;
        else
            delete item;
    }
    std::vector<LMLibrary::BookPtr> books;
    for (const LMLibrary::_sBook& book : content->books)
        if (IsSearchable(book.CATEGORY) && m_choice(book))
            books.push_back(std::make_shared<LMLibrary::_sBook>(book));
    for (const NamedBook& book : listByName(books))
        AddBook(parent, book);
    parent->sortChildren(0, Qt::AscendingOrder);
}

void CLMLibrarySelectCtrl::AddBook(QTreeWidgetItem* parent, const NamedBook& book)
{
    QTreeWidgetItem* const item = addItem(parent, book.name, TreeIcon::book, int(book.id));
    item->setCheckState(0, Qt::Unchecked);
    m_books[book.id] = item;
}

void CLMLibrarySelectCtrl::SetCheckedBooks(const std::vector<BookId>& books)
{
    std::set<std::int32_t> chosen;
    for (const BookId id : books) {
        const LMLibrary::BookPtr book = m_library.FindBook(id); // perhaps in another edition by now
        // An id that the library doesn't know is kept, since the list of noted books has items for
        // such ids.
        chosen.insert(book ? book->BOOKID : id);
    }
    // Goes through all items, not just the given ones: whatever isn't in the list loses its check.
    for (const auto& [id, item] : m_books) {
        const bool isChecked = chosen.contains(id);
        item->setCheckState(0, isChecked ? Qt::Checked : Qt::Unchecked);
        // What is chosen shows.
        for (QTreeWidgetItem* above = item->parent(); isChecked && above; above = above->parent())
            above->setExpanded(true);
    }
}

std::vector<BookId> CLMLibrarySelectCtrl::GetCheckedBooks() const
{
    std::vector<BookId> books;
    for (const auto& [id, item] : m_books)
        if (item->checkState(0) == Qt::Checked)
            books.emplace_back(id);
    return books;
}

bool CLMLibrarySelectCtrl::IsAllChecked() const
{
    // Also true when the tree has no books at all.
    return std::ranges::all_of(m_books, [](const auto& book) { return book.second->checkState(0) == Qt::Checked; });
}

std::vector<std::uint32_t> CLMLibrarySelectCtrl::GetCheckedFolders() const
{
    std::vector<std::uint32_t> folders;
    // Children may be books or folders. With 3 children, all checked, the folder is listed; with a
    // single checked child it isn't. A listed folder doesn't keep the folders within it from being
    // listed as well.
    for (const auto& [id, item] : m_folders)
        if (item->childCount() > 1 && item->checkState(0) == Qt::Checked)
            folders.push_back(id);
    return folders;
}

void CLMLibrarySelectCtrl::CompleteFolders(const std::vector<std::uint32_t>& folders)
{
    // Works on what SetCheckedBooks left: a folder with nothing checked stays so, and one partly
    // checked passes the check on to everything below it.
    for (const std::uint32_t id : folders)
        // A new folder may have the number of one that is gone.
        if (const auto folder = m_folders.find(id);
            folder != m_folders.end() && folder->second->checkState(0) == Qt::PartiallyChecked)
            folder->second->setCheckState(0, Qt::Checked);
}

// The list of noted books is taken once and kept in the choice, which the base class applies while
// it fills the tree.
CLMAnnotSelectCtrl::CLMAnnotSelectCtrl(LMLibrary::CLibrary& library, const CLMAnnotationStore& notes, QWidget* parent)
    : CLMLibrarySelectCtrl(
          library,
          [noted = notes.GetNotedBooks()](const LMLibrary::_sBook& book) {
              return std::ranges::find(noted, book.BOOKID) != noted.end();
          },
          parent)
{
    for (const BookId book : notes.GetNotedBooks())
        if (!library.FindBook(book))
            AddBook(invisibleRootItem(), {CLMAnnotLibTree::NameBook(book, library, notes), book});
}
