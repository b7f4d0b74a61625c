/*
 * Shows the notes as a tree of three levels: one root, the books under it, and the notes under
 * each book. Each book and note item carries an Entry, and nearly every method starts by reading
 * it back. Books are added at once but filled later, when the base asks for children through
 * childrenWanted. After that the signals of the store add and remove single items, and deleting
 * goes through the store as well. Selecting a note emits noteSelected unless m_isSyncing is set,
 * which marks changes that the program itself makes.
 */
#include "libraryui/AnnotLibTree.h"

#include "books/BookCache.h"
#include "books/user/SummaryInfo.h"
#include "books/user/UserBookStructure.h"
#include "kit/TaskDialog.h"
#include "library/Library.h"
#include "libraryui/BookNames.h"
#include "shell/OpenDocument.h"
#include "shell/SectionName.h"

#include <QContextMenuEvent>
#include <QMenu>

using lm::TreeIcon;

namespace
{

/// What an item stands for; without a note it is the book.
struct Entry {
    lm::BookId book;
    // Negative when the note has no section in the book as it is now; nameNote then adds a remark.
    std::int32_t section = -1;
    std::int32_t note = -1;
};

// No item, or one without an Entry, gives the default with note -1, so callers can pass
// currentItem() unchecked.
Entry entryOf(const QTreeWidgetItem* item)
{
    return item ? CLMAnnotLibTree::dataOf(item).value<Entry>() : Entry();
}

bool isBefore(const QTreeWidgetItem* item, const Entry& other)
{
    const Entry entry = entryOf(item);
    // Section first, then note: section 3, note 9 stands before section 4, note 2. The book is
    // left out, as siblings share it.
    return std::pair(entry.section, entry.note) < std::pair(other.section, other.note);
}

/// What a note is about, wherever its book may be.
QString nameSubject(const std::string& subject)
{
    const auto place = ParseBookLocationUrl(subject);
    return place ? GetPlaceName(*place->GetReference()) : QString();
}

/// Called by its section. When the book is gone or lacks that, by what the section was about.
QString nameNote(const Entry& entry, const CLMBookStructure& structure, const std::string& subject)
{
    QString title = GetSectionName(structure, entry.section);
    // The first title that isn't empty wins: the section's, then that of the subject, then the
    // number of the note.
    if (title.isEmpty())
        title = nameSubject(subject);
    if (title.isEmpty())
        title = CLMAnnotLibTree::tr("Note %1").arg(entry.note);
    // Null for a book that isn't the reader's own; this chooses between the remarks below.
    const auto* const ownBook = dynamic_cast<const CLMUserBookStructure*>(&structure);
    if (entry.section < 0 && structure.HasKey(0)) // else its book isn't here at all
        title = (ownBook ? CLMAnnotLibTree::tr("%1 (not in this book)")
                         : CLMAnnotLibTree::tr("%1 (not in this printing of the book)"))
                    .arg(title);
    else if (ownBook && entry.section > 0 && structure.GetTitle(entry.section).isEmpty())
        title = CLMAnnotLibTree::tr("%1 (deleted)").arg(title);
    return title;
}

// The item has no parent yet; the caller must insert it into a book, which then owns it.
QTreeWidgetItem* makeNote(const Entry& entry, const CLMBookStructure& structure, const std::string& subject = {})
{
    auto* const item = new QTreeWidgetItem({nameNote(entry, structure, subject)});
    CLMAnnotLibTree::setTreeIcon(item, TreeIcon::sectionWithNotes);
    item->setData(0, Qt::UserRole, QVariant::fromValue(entry));
    return item;
}

/// From the last on to the first, and back.
QTreeWidgetItem* neighbour(const QTreeWidgetItem* parent, int place, int step)
{
    const int count = parent->childCount();
    // Adding count keeps the sum from going negative: of 3 children, place 0 and step -1 give 2,
    // place 2 and step 1 give 0. Without children the division by zero is avoided.
    return count ? parent->child((place + step + count) % count) : nullptr;
}

} // namespace

// The store, the library and the cache are kept as references and must outlive the tree.
CLMAnnotLibTree::CLMAnnotLibTree(CLMAnnotationStore& notes, LMLibrary::CLibrary& library, CLMBookCache& books,
                                 QWidget* parent)
    : Tree(parent)
    , m_notes(notes)
    , m_library(library)
    , m_books(books)
{
    setTextElideMode(Qt::ElideMiddle); // what tells books of one title apart stands at the end
    connect(this, &Tree::childrenWanted, this, &CLMAnnotLibTree::FillBook);
    connect(this, &QTreeWidget::currentItemChanged, this, [this](const QTreeWidgetItem* item) {
        // The current item is null when the tree is emptied, and there is nothing to report then.
        if (!m_isSyncing && item)
            emit noteSelected(entryOf(item).note);
    });
    connect(this, &QTreeWidget::itemActivated, this, &CLMAnnotLibTree::OpenSelectedNote);
    connect(&notes, &CLMAnnotationStore::noteAdded, this, &CLMAnnotLibTree::AddNote);
    connect(&notes, &CLMAnnotationStore::noteDeleted, this, &CLMAnnotLibTree::RemoveNote);
    connect(&notes, &CLMAnnotationStore::opened, this, &CLMAnnotLibTree::Reload);
    Reload();
}

void CLMAnnotLibTree::Reload()
{
    // Clearing and refilling can change the current item, which must not be announced as a choice
    // of the reader.
    m_isSyncing = true;
    // Deletes all items, so a pointer fetched before a Reload must be looked up again; m_root is
    // replaced right after.
    clear();
    m_root = addItem(nullptr, tr("Annotations"), TreeIcon::sections);
    for (const lm::BookId book : m_notes.GetNotedBooks())
        AddBook(book);
    // The books come in with names of their own; this makes equal ones differ and sorts them.
    NameBooks();
    m_root->setExpanded(true);
    m_isSyncing = false;
}

/// The catalogue knows what a book is called, so none need be opened. One that was removed keeps its notes.
QString CLMAnnotLibTree::NameBook(lm::BookId id, LMLibrary::CLibrary& library, const CLMAnnotationStore& notes)
{
    // Tried in order: the library, the removed books, the first note whose subject can be named,
    // and last a general phrase.
    if (const LMLibrary::BookPtr book = library.FindBook(id))
        return lm::listedName(*book);
    if (const LMLibrary::BookPtr removed = library.FindRemovedBook(id))
        return tr("%1 (not in the library)").arg(lm::listedName(*removed));
    // Notes of a colleague come without the names of the books that she writes.
    for (const CLMAnnotationStore::NotePlace& note : notes.GetNotePlaces(id))
        if (const QString name = nameSubject(note.subject); !name.isEmpty())
            return tr("\"%1\", of a book that is not in the library").arg(name);
    return tr("A book that is not in the library");
}

QTreeWidgetItem* CLMAnnotLibTree::AddBook(lm::BookId id)
{
    QTreeWidgetItem* const item =
        addItem(m_root, NameBook(id, m_library, m_notes), TreeIcon::sections, QVariant::fromValue(Entry{id}));
    // Leaves the notes unread until the base asks for them, which leads to FillBook.
    expectChildren(item);
    return item;
}

/// So that those of one title can be told apart.
void CLMAnnotLibTree::NameBooks()
{
    // Both vectors grow together, so the name at an index belongs to the item at the same index.
    std::vector<LMLibrary::BookPtr> books;
    std::vector<QTreeWidgetItem*> items;
    for (int i = 0; i < m_root->childCount(); ++i)
        if (const LMLibrary::BookPtr book = m_library.FindBook(entryOf(m_root->child(i)).book)) {
            books.push_back(book);
            items.push_back(m_root->child(i));
        } else {
            // A book outside the library has no catalogue entry to compare, so it is named alone.
            m_root->child(i)->setText(0, NameBook(entryOf(m_root->child(i)).book, m_library, m_notes));
        }
    const std::vector<QString> names = lm::listedNames(books);
    for (std::size_t i = 0; i < items.size(); ++i)
        items[i]->setText(0, names[i]);
    // Has to come after the renaming, since the names decide the order.
    m_root->sortChildren(0, Qt::AscendingOrder);
}

/// What the reader has renamed or removed in his own books since he was here.
void CLMAnnotLibTree::showEvent(QShowEvent* event)
{
    Tree::showEvent(event);
    for (int i = 0; i < m_root->childCount(); ++i) {
        const QTreeWidgetItem* const item = m_root->child(i);
        const lm::BookId book = entryOf(item).book;
        // A book without items has no names to refresh, so its structure need not be fetched.
        if (item->childCount() == 0 || !LMUserBook::isUserBookNumber(book))
            continue;
        const std::shared_ptr<CLMBookStructure> structure = GetStructure(book);
        for (const CLMAnnotationStore::NotePlace& place : m_notes.GetNotePlaces(book))
            if (QTreeWidgetItem* const note = FindNote(item, place.note))
                note->setText(0, nameNote({book, place.section, place.note}, *structure, place.subject));
    }
}

// AddNote looks for a place by section and note, so it counts on the order in which the notes are
// put here.
void CLMAnnotLibTree::FillBook(QTreeWidgetItem* item)
{
    const lm::BookId book = entryOf(item).book;
    const std::shared_ptr<CLMBookStructure> structure = GetStructure(book);
    QList<QTreeWidgetItem*> notes;
    for (const CLMAnnotationStore::NotePlace& place : m_notes.GetNotePlaces(book))
        notes.append(makeNote({book, place.section, place.note}, *structure, place.subject));
    item->addChildren(notes);
}

std::shared_ptr<CLMBookStructure> CLMAnnotLibTree::GetStructure(lm::BookId id) const
{
    const CLMBookPtr book = m_books.GetBook(id);
    // A book that the cache can't give still yields a structure, so nameNote can fall back to the
    // subject or the number.
    return book ? book->GetStructure() : CLMBookStructure::None();
}

QTreeWidgetItem* CLMAnnotLibTree::FindBook(lm::BookId book) const
{
    for (int i = 0; i < m_root->childCount(); ++i)
        if (entryOf(m_root->child(i)).book == book)
            return m_root->child(i);
    return nullptr;
}

// Finds just what has been read into the tree; call loadChildren first if a note of an unread book
// is meant.
QTreeWidgetItem* CLMAnnotLibTree::FindNote(const QTreeWidgetItem* book, std::int32_t note)
{
    for (int i = 0; i < book->childCount(); ++i)
        if (entryOf(book->child(i)).note == note)
            return book->child(i);
    return nullptr;
}

/// A book that was never opened reads the note with the others.
void CLMAnnotLibTree::AddNote(const CLMNote& note)
{
    QTreeWidgetItem* const book = FindBook(note.GetBookId());
    if (!book) {
        AddBook(note.GetBookId());
        // The newcomer may share its title with a book that is already listed, so all are named
        // anew.
        NameBooks();
        return;
    }
    // The notes of this book are still unread. Inserting one now would show it twice once FillBook
    // appends them all.
    if (book->childIndicatorPolicy() == QTreeWidgetItem::ShowIndicator)
        return;
    const Entry entry{note.GetBookId(), note.GetSectionKey(), note.GetId()};
    int place = 0;
    // With (3,5), (7,2) and (7,8) present, section 7, note 4 stops at place 2, before the last.
    while (place < book->childCount() && isBefore(book->child(place), entry))
        ++place;
    book->insertChild(place, makeNote(entry, *GetStructure(entry.book)));
}

void CLMAnnotLibTree::RemoveNote(const CLMNote& note)
{
    QTreeWidgetItem* const book = FindBook(note.GetBookId());
    if (!book)
        return;
    // Deleting null is harmless here, when the note was never read into the tree. Deleting an item
    // also takes it out of its parent.
    delete FindNote(book, note.GetId());
    // An unread book has no children either, so the store is asked whether notes remain before the
    // book goes.
    if (book->childCount() == 0 && m_notes.GetNotePlaces(note.GetBookId()).empty())
        delete book;
}

void CLMAnnotLibTree::SyncToNote(const CLMNote& note)
{
    const auto find = [&]() -> QTreeWidgetItem* {
        QTreeWidgetItem* const book = FindBook(note.GetBookId());
        if (!book)
            return nullptr;
        // Without this a note in a book that was never opened would not be found.
        loadChildren(book);
        return FindNote(book, note.GetId());
    };
    QTreeWidgetItem* item = find();
    if (!item) { // the notes of a book have gone to its new edition, and this is still to hear of it
        Reload();
        // A second search is needed because Reload has destroyed the old items and left the books
        // unread.
        item = find();
    }
    // Set after the Reload and not before, because Reload ends by setting the flag back to false.
    m_isSyncing = true;
    setCurrentItem(item);
    m_isSyncing = false;
}

std::optional<CLMNote> CLMAnnotLibTree::GetSelectedNote() const
{
    const std::int32_t note = entryOf(currentItem()).note;
    // A book, the root or no selection at all has a note of -1 and gives nothing.
    return note < 0 ? std::nullopt : m_notes.GetNote(note);
}

void CLMAnnotLibTree::keyboardSearch(const QString& typed)
{
    // The search of the base can find just what is an item, so the notes of unread books are
    // fetched first.
    for (int i = 0; i < m_root->childCount(); ++i)
        loadChildren(m_root->child(i));
    Tree::keyboardSearch(typed);
}

std::int32_t CLMAnnotLibTree::textOf(const QTreeWidgetItem* item) const
{
    // The -1 of a book or the root becomes 0.
    return std::max(entryOf(item).note, 0);
}

bool CLMAnnotLibTree::isFolder(const QTreeWidgetItem& item) const
{
    return entryOf(&item).note < 0;
}

// Holds for a book or a note, not for the root, so StepBook and StepNote can rely on a parent.
bool CLMAnnotLibTree::HasSelection() const
{
    return currentItem() && currentItem() != m_root;
}

void CLMAnnotLibTree::OpenSelectedNote()
{
    if (const std::optional<CLMNote> note = GetSelectedNote())
        emit sourceWanted(note->GetLocation());
}

void CLMAnnotLibTree::StepBook(int step)
{
    if (!HasSelection())
        return;
    QTreeWidgetItem* const book = currentItem()->parent() == m_root ? currentItem() : currentItem()->parent();
    // With a single book the step comes back to it.
    setCurrentItem(neighbour(m_root, m_root->indexOfChild(book), step));
}

void CLMAnnotLibTree::StepNote(int step)
{
    if (!HasSelection())
        return;
    QTreeWidgetItem* const item = currentItem();
    const bool isBook = item->parent() == m_root;
    QTreeWidgetItem* const book = isBook ? item : item->parent();
    loadChildren(book);
    // From the book itself to its first note, or to its last.
    const int place = !isBook ? book->indexOfChild(item) : step > 0 ? -1 : 0;
    // Steps wrap within the one book; if it has no notes the selection stays.
    if (QTreeWidgetItem* const next = neighbour(book, place, step))
        setCurrentItem(next);
}

void CLMAnnotLibTree::contextMenuEvent(QContextMenuEvent* event)
{
    QTreeWidgetItem* const item = itemAt(event->pos());
    if (!item || item == m_root)
        return;
    // The actions work on the current item, so it has to be the one under the mouse before the
    // menu is built.
    setCurrentItem(item);
    auto* const menu = new QMenu(this);
    // popup() returns at once, so the menu must delete itself when it closes.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    if (GetSelectedNote()) {
        menu->addAction(tr("Go to source book"), this, &CLMAnnotLibTree::OpenSelectedNote);
        menu->addSeparator();
        menu->addAction(tr("Remove Annotation"), this, &CLMAnnotLibTree::DeleteNote);
    } else {
        menu->addAction(tr("Remove all Annotations"), this, &CLMAnnotLibTree::DeleteNotes);
    }
    menu->addSeparator();
    menu->addAction(tr("Collapse All"), this, [this] {
        collapseAll();
        // collapseAll closes the root too, which would hide the books.
        m_root->setExpanded(true);
    });
    menu->popup(event->globalPos());
}

void CLMAnnotLibTree::keyPressEvent(QKeyEvent* event)
{
    // On a book the key goes to the base, so removing all its notes takes the menu.
    if (event->key() == Qt::Key_Delete && GetSelectedNote())
        DeleteNote();
    else
        Tree::keyPressEvent(event);
}

void CLMAnnotLibTree::DeleteNote()
{
    const std::optional<CLMNote> note = GetSelectedNote();
    if (note && IsSure(tr("Delete this note?"),
                       tr("The note on \"%1\" will be deleted. It can't be brought back but from a backup.")))
        m_notes.DeleteNote(*note);
}

void CLMAnnotLibTree::DeleteNotes()
{
    // Read before the question, so that the answer applies to the book that was current when it
    // was asked.
    const lm::BookId id = entryOf(currentItem()).book;
    if (IsSure(tr("Delete these notes?"),
               tr("All notes on \"%1\" will be deleted. They can't be brought back but from a backup.")))
        m_notes.DeleteNotes(id);
}

bool CLMAnnotLibTree::IsSure(const QString& question, const QString& consequence)
{
    // Needs a current item, whose text fills the %1 of the consequence.
    return isLossWanted(window(), consequence.arg(currentItem()->text(0)), question);
}
