/*
 * Shows the contents of a book as a tree and, for books the user writes, lets him add, rename,
 * delete and move items. m_book is set for those books alone; null turns the commands off.
 * Commands change the book first and the tree after it, then tell the other windows by signals.
 * Rows are matched to the book by their keys, because ShowChanges rebuilds the tree and item
 * pointers don't outlast that. m_mark remembers which state of the book was shown, so that changes
 * made elsewhere can be noticed.
 */
#include "libraryui/ownbooks/UserBookTOCView.h"

#include "books/user/UserBookManager.h"
#include "books/user/UserBookStructure.h"
#include "core/GlobalObjects.h"
#include "kit/ScreenReader.h"
#include "kit/SlippedKeys.h"
#include "kit/TaskDialog.h"
#include "libraryui/ownbooks/UserBookDialogs.h"
#include "locations/BookLocation.h"
#include "locations/Versification.h"
#include "shell/Document.h"
#include "shell/OpenDocument.h"

#include <QKeyEvent>
#include <QMenu>
#include <QScrollBar>
#include <QTreeWidgetItemIterator>

using LMUserBook::ItemKind;

namespace
{

// No item counts as ItemKind::None, so callers may pass currentItem() without a test.
ItemKind kindOf(const QTreeWidgetItem* item)
{
    return item ? LMUserBook::KindOf(CLMTOCTree::KeyOf(item)) : ItemKind::None;
}

/// What gets the next item. Whoever has written one stands on it, and the next is to follow it; a new book begins with
/// its title selected.
QTreeWidgetItem* placeToAdd(QTreeWidgetItem* selected)
{
    // A section leads to the subtopic it stands in, and the root to its first child, which is null
    // in an empty book. Topics and subtopics stand for themselves, and null stays null.
    switch (kindOf(selected)) {
    case ItemKind::Section:
        return selected->parent();
    case ItemKind::Root:
        return selected->child(0);
    default:
        return selected;
    }
}

// Null gives false, so this can be asked without a book.
bool isOfWords(const CLMUserBookStructure* book)
{
    return dynamic_cast<const CLMWordUserBookStructure*>(book) != nullptr;
}

/// The verses of a chapter that have no item yet.
std::vector<BCV> findFreeVerses(const CLMUserBookStructure& book, std::int32_t chapter)
{
    // The chapter must have a reference, as it is dereferenced. Numbers are enough for the
    // comparison, since both lists are of the same chapter: of verses 1 to 5 with 2 and 4 taken,
    // 1, 3 and 5 are left.
    const BCVRange range = book.GetReference(chapter)->GetRange();
    std::vector<BCV> verses = LM::services().m_bookMap->GetVerses(range.start.translation, range);
    const std::vector<BCV> taken = book.GetSubtopicVerses(chapter);
    std::erase_if(verses, [&](const BCV& verse) { return std::ranges::count(taken, verse.v, &BCV::v); });
    return verses;
}

} // namespace

CLMUserBookTOCView::CLMUserBookTOCView(QWidget* parent)
    : CLMTOCTree(parent)
{
    connect(this, &QTreeWidget::itemActivated, this, [this](const QTreeWidgetItem* item) {
        if (m_book && kindOf(item) == ItemKind::Section)
            emit editWanted(KeyOf(item));
    });
    // A passage kept in m_verse gives way once a section is selected, so the next item goes by the
    // contents again. Add emits this signal as well and so clears it too.
    connect(this, &CLMTOCTree::sectionSelected, this, [this] { m_verse = {}; });
}

// Gives the key of the text to show. In the reader's own books only sections have one, and 0
// stands for none.
std::int32_t CLMUserBookTOCView::textOf(const QTreeWidgetItem* item) const
{
    if (!m_book) // it isn't the reader's
        return CLMTOCTree::textOf(item);
    return kindOf(item) == ItemKind::Section ? KeyOf(item) : 0;
}

/// Those of other books have a text.
bool CLMUserBookTOCView::isFolder(const QTreeWidgetItem& item) const
{
    return m_book && (kindOf(&item) == ItemKind::Topic || kindOf(&item) == ItemKind::Subtopic);
}

// m_book has to be set before the base loads the tree, because textOf and isFolder answer by it.
// The cast gives null for a book that isn't the user's, which also turns dragging off. The
// structure is moved away last, after the cast has taken its share.
void CLMUserBookTOCView::LoadBook(const QString& title, std::shared_ptr<CLMBookStructure> structure)
{
    m_book = std::dynamic_pointer_cast<CLMUserBookStructure>(structure);
    setDragEnabled(m_book != nullptr);
    setAcceptDrops(m_book != nullptr);
    m_mark = m_book ? m_book->GetItemsMark() : 0;
    CLMTOCTree::LoadBook(title, std::move(structure));
}

void CLMUserBookTOCView::ShowChanges()
{
    if (!m_book)
        return;
    // Scroll position, selection and open branches are kept as numbers and keys, since the rows
    // are about to be replaced. The branches open before the selection is restored, and the scroll
    // bar comes last, because both steps before it can move the view. Callers must fetch their
    // items anew afterwards.
    const int position = verticalScrollBar()->value();
    const std::int32_t selected = currentItem() ? KeyOf(currentItem()) : 0;
    const std::vector<std::int32_t> open = GetOpenBranches();
    LoadBook(topLevelItem(0)->text(0), m_book);
    OpenBranches(open);
    SyncToSection(selected);
    verticalScrollBar()->setValue(position);
}

std::vector<std::int32_t> CLMUserBookTOCView::GetOpenBranches()
{
    std::vector<std::int32_t> open;
    for (QTreeWidgetItemIterator i(this); *i; ++i)
        if ((*i)->isExpanded())
            open.push_back(KeyOf(*i));
    return open;
}

void CLMUserBookTOCView::OpenBranches(const std::vector<std::int32_t>& branches)
{
    const std::unordered_set<std::int32_t> open(branches.begin(), branches.end());
    // The walk comes to a parent before its children, so a branch is open by the time those below
    // it are looked at.
    for (QTreeWidgetItemIterator i(this); *i; ++i)
        if (open.contains(KeyOf(*i)))
            (*i)->setExpanded(true);
}

// Reloads the tree if the book's mark differs from the one last shown, and tells whether it did. A
// mark of 0 means there is nothing to compare.
bool CLMUserBookTOCView::ShowOthersChanges()
{
    const std::size_t mark = m_book ? m_book->GetItemsMark() : 0;
    if (!mark || mark == m_mark)
        return false;
    ShowChanges();
    // LoadBook has just stored the mark anew. Going back to the one read at the start means that a
    // change which came in between still differs at the next call and isn't missed.
    m_mark = mark;
    emit othersChangesShown();
    return true;
}

// --- commands

void CLMUserBookTOCView::FillMenu(QMenu& menu)
{
    // The menu stays empty for other books, which contextMenuEvent relies on.
    if (!m_book)
        return;
    const ItemKind kind = kindOf(currentItem());
    if ((kind == ItemKind::Topic || kind == ItemKind::Subtopic) && CanAddItem())
        menu.addAction(kind == ItemKind::Topic ? tr("Add Topic") : tr("Add Item"), Qt::Key_Insert, this,
                       &CLMUserBookTOCView::AddItem);
    if (kind == ItemKind::Section)
        menu.addAction(tr("Edit Item"), Qt::Key_Return, this, [this] { emit editWanted(KeyOf(currentItem())); });
    if (CanRemoveItem()) {
        menu.addSeparator();
        menu.addAction(tr("Rename"), Qt::Key_F2, this, &CLMUserBookTOCView::RenameItem);
        menu.addAction(tr("Delete"), Qt::Key_Delete, this, &CLMUserBookTOCView::RemoveItem);
    }
    if (canMove(currentItem())) {
        menu.addSeparator();
        // An entry appears only where there is a place to go: in the first subtopic the one
        // upwards is missing, in the last the one downwards.
        for (const auto& [step, key] : {std::pair(-1, Qt::Key_Up), std::pair(1, Qt::Key_Down)})
            if (const QTreeWidgetItem* const place = FindNextPlace(step))
                menu.addAction(tr("Move to \"%1\"").arg(place->text(0)), QKeySequence(Qt::ALT | key), this,
                               [this, step] { MoveItem(step); });
    }
    menu.addSeparator();
    menu.addAction(tr("Collapse All"), this, [this] {
        // The root becomes current first, so that the selection isn't left on a row that the
        // collapse hides.
        setCurrentItem(topLevelItem(0));
        CollapseChildren(topLevelItem(0), true);
    });
}

// Subtopics take items in all of the user's books; topics take something new only in a book of
// words, namely a word. It asks about the place where the item would go, so it also holds while a
// section is selected.
bool CLMUserBookTOCView::CanAddItem() const
{
    const ItemKind kind = m_book ? kindOf(placeToAdd(currentItem())) : ItemKind::None;
    return kind == ItemKind::Subtopic || (kind == ItemKind::Topic && isOfWords(m_book.get()));
}

// Call it only when CanAddItem is true, as the place may be null otherwise. The kind of place and
// of book decides which dialog asks.
void CLMUserBookTOCView::AddItem()
{
    QTreeWidgetItem* const item = placeToAdd(currentItem());
    if (kindOf(item) == ItemKind::Topic) {
        AddTopic(item);
    } else if (isOfWords(m_book.get())) {
        AddWordItem(item);
    } else if (dynamic_cast<const CLMVerseUserBookStructure*>(m_book.get())) {
        // What is being written stays while the reader goes on elsewhere.
        const std::string numbering = m_book->GetReference(KeyOf(item))->GetRange().start.translation;
        // m_verse may count verses in another way than this book, so it is converted before its
        // chapter is looked up with verse 0. If there is no passage, or the book has no such
        // chapter, the selected one is used.
        const BCV here = LM::services().m_bookMap->InTranslation(m_verse, numbering);
        const std::optional<std::int32_t> chapter =
            m_verse.b ? m_book->FindKey(CLMBookReference(BCV(here.b, here.c, 0, numbering)), true) : std::nullopt;
        AddVerseItem(chapter ? FindItemForKey(*chapter) : item);
    } else {
        AddDayItem(item);
    }
}

/// The word may begin with another letter than the selected one.
void CLMUserBookTOCView::AddTopic(QTreeWidgetItem* letter)
{
    CLMUserBookAddWordTopicDialog dialog(this, static_cast<const CLMWordUserBookStructure&>(*m_book), letter->text(0));
    // The same dialog is shown again while Add returns false, with all that was typed still in it.
    // Cancelling ends the loop, and so does a place that is gone, for which Add returns true.
    while (dialog.exec() == QDialog::Accepted && !Add(FindItemForKey(dialog.GetLetter().value_or(0)), dialog)) {
    }
}

void CLMUserBookTOCView::AddWordItem(const QTreeWidgetItem* topic)
{
    const auto& book = static_cast<const CLMWordUserBookStructure&>(*m_book);
    CLMUserBookAddWordItemDialog dialog(this, book, KeyOf(topic->parent()), KeyOf(topic));
    // One attempt to add the item; false brings the dialog back. A new topic is made first, under
    // the letter its name calls for, because the item needs its key as a parent.
    const auto add = [&] {
        std::int32_t place = dialog.GetTopic();
        if (const QString name = dialog.GetNewTopic(); !name.isEmpty()) {
            place = m_book->AddItem(book.FindLetterTopicOf(name).value_or(0), name, CLMBookReference(name));
            if (!place)
                return false;
        }
        if (!FindItemForKey(place)) // new, or somebody else has just added it
            ShowChanges();
        // Looked up after the possible reload, which would have made an earlier pointer useless.
        // If the topic still can't be found, the attempt ends without adding the item.
        QTreeWidgetItem* const chosen = FindItemForKey(place);
        return !chosen || Add(chosen, dialog);
    };
    while (dialog.exec() == QDialog::Accepted && !add()) {
    }
}

/// Where the reader's Bible is open.
static BCV findVerseRead()
{
    // Any missing link, be it the Bible, its window or a place in it, ends in an empty BCV, whose
    // verse AddVerseItem treats as not given.
    const LMLibrary::BookPtr bible = FindReadersBible();
    const CLMDocBase* const window = bible ? FindOpenBookDocument(bible->BOOKID) : nullptr;
    const auto place = window ? ParseBookLocationUrl(window->GetMeantURL()) : nullptr;
    return place ? place->GetReference()->GetRange().start : BCV();
}

void CLMUserBookTOCView::AddVerseItem(QTreeWidgetItem* chapter)
{
    const std::vector<BCV> verses = findFreeVerses(*m_book, KeyOf(chapter));
    const BCV here = m_book->GetReference(KeyOf(chapter))->GetRange().start;
    // Two cases leave no free verse. If the book's numbering has none in this chapter at all, the
    // message names that numbering; if all of them have their items, the next test says so.
    if (verses.empty() && LM::services().m_bookMap->GetVerses(here.translation, {here, here}).empty()) {
        ShowMessageTaskDialog(window(),
                              tr("This book counts verses as the %1 does, which has them in another chapter. Choose "
                                 "the one before or behind it.")
                                  .arg(QString::fromStdString(here.translation)),
                              tr("%1 has no verses").arg(chapter->text(0)), OkButton, lm::TaskIcon::information);
        return;
    }
    if (verses.empty()) {
        ShowMessageTaskDialog(window(), tr("Choose one of them in the contents and write on there."),
                              tr("Each verse of %1 has its item already").arg(chapter->text(0)), OkButton,
                              lm::TaskIcon::information);
        return;
    }
    const BCV shown = currentItem() ? m_book->GetReference(KeyOf(currentItem()))->GetRange().start : BCV();
    // The passage kept in m_verse goes first, then the verse of the selected item, then the place
    // where the reader's Bible is open. The first one with a verse number wins.
    const BCV meant = m_verse.v ? m_verse : shown.v ? shown : findVerseRead();
    const BCV wanted = LM::services().m_bookMap->InTranslation(meant, here.translation);
    // A wish outside this chapter is dropped: with chapter 3 chosen and 4:7 wanted, 0 is passed
    // and the dialog begins with the first free verse.
    const bool isHere = wanted.b == here.b && wanted.c == here.c;
    CLMUserBookAddVerseDialog dialog(this, chapter->text(0), verses, isHere ? wanted.v : 0,
                                     m_book->GetSubtopicVerses(KeyOf(chapter)));
    if (dialog.exec() != QDialog::Accepted)
        return;
    // He may have typed a verse that isn't offered because it has its item. That one is opened
    // instead of adding a second.
    if (const auto written = m_book->FindKey(dialog.CreateReference(), true)) { // he goes on there
        emit editWanted(*written);
    } else {
        Add(chapter, dialog);
    }
}

/// Whoever still has an old entry before him begins that of today; for another day he chooses it.
void CLMUserBookTOCView::AddDayItem(QTreeWidgetItem* day)
{
    // Today's entry is used only if a section is selected and the book already has today. Whoever
    // selects a day itself gets that day, even an old one.
    const auto today = m_book->FindKey(CLMBookReference(QDate::currentDate()), true);
    if (kindOf(currentItem()) == ItemKind::Section && today.value_or(0))
        day = FindItemForKey(*today);
    CLMUserBookAddDateDialog dialog(this, day->text(0));
    while (dialog.exec() == QDialog::Accepted && !Add(day, dialog)) {
    }
}

/// False when there is no room for it. The book tells so by itself, and what he has typed stays in its window.
bool CLMUserBookTOCView::Add(QTreeWidgetItem* parent, const CLMUserBookAddItemDialog& dialog)
{
    // Loaded before the book gets the new item, so that these rows are the old ones and
    // InsertSection alone brings in the new one.
    loadChildren(parent);
    const std::int32_t key = m_book->AddItem(KeyOf(parent), dialog.GetName(), dialog.CreateReference());
    // A key of 0 means that nothing was added. If the parent still has a title, false lets the
    // caller show its dialog again. An empty title means that the parent is gone: no new try there
    // could succeed, so the tree is reloaded and true ends the caller's loop.
    if (!key) {
        if (!m_book->GetTitle(KeyOf(parent)).isEmpty())
            return false;
        ShowMessageTaskDialog(
            window(), tr("It has been deleted elsewhere. Add \"%1\" in another place.").arg(dialog.GetName()),
            tr("\"%1\" is no longer in this book").arg(parent->text(0)), OkButton, lm::TaskIcon::information);
        ShowChanges();
        return true;
    }
    // The row must exist before the signals go out, since their receivers may look for the key.
    // The wish to edit comes last, after the selection has been told.
    InsertSection(parent, key);
    emit contentsChanged();
    emit sectionSelected(key);
    if (LMUserBook::KindOf(key) == ItemKind::Section)
        emit editWanted(key);
    else
        AddItem(); // a topic has no text of its own, and the reader is about to write
    return true;
}

// Serves renaming as well as deleting: the menu and the keys ask it for both. Chapters and days
// are subtopics too, but outside a book of words they stay.
bool CLMUserBookTOCView::CanRemoveItem() const
{
    const ItemKind kind = m_book ? kindOf(currentItem()) : ItemKind::None;
    return kind == ItemKind::Section || (kind == ItemKind::Subtopic && isOfWords(m_book.get()));
}

void CLMUserBookTOCView::RemoveItem()
{
    emit removalWanted();
    // The reload may leave the selection on another item or on none. So the test is made again
    // here, and the item is read only after it.
    ShowOthersChanges();
    if (!CanRemoveItem())
        return;
    QTreeWidgetItem* const item = currentItem();
    const std::int32_t key = KeyOf(item);
    const std::size_t below = m_book->GetChildKeys(key).size();
    const QString question = below ? tr("Are you sure you want to remove \"%1\"  and all of its descendants?") + u' ' +
                                         tr("Items in it: %1.").arg(below)
                                   : tr("Are you sure you want to remove \"%1\"\u00A0\u00A0?"); // stays in the line
    // Somebody else may have written there since the page came.
    const std::size_t words = m_book->CountWords(key);
    // Adds the words of the item's parts to its own: 0 of its own with parts of 3 and 4 makes 7.
    // The sum decides whether "No" is the default and serves to notice writing that goes on during
    // the question.
    const auto countWords = [this, key] {
        std::size_t words = m_book->CountWords(key);
        for (const std::int32_t part : m_book->GetItems(key))
            words += m_book->CountWords(part);
        return words;
    };
    const std::size_t written = countWords();
    const QString held = words ? tr("Words in it: %1.").arg(words) + u' ' : QString();
    lm::TaskDialog dialog(window(), QStringLiteral("ConfirmDeleteUserBookItem"));
    dialog.setContent(question.arg(item->text(0)) + u' ' + held + tr("What is written there can't be brought back."));
    if (written ||
        m_book->HasPictures(key)) // the minus sign stands beside the plus sign, behind which he presses Return
        dialog.setDefault(lm::idNo);
    if (dialog.exec() != lm::idYes)
        return;
    // The question named numbers that no longer hold, so it is asked again from the start, with a
    // fresh look at the book.
    if (countWords() != written) // while he was asked
        return RemoveItem();
    // The book gets the number of children that the question was about. If it refuses and others
    // have changed something, the user is asked anew; if nothing has changed, the item stays and
    // the command ends.
    if (!m_book->DeleteItem(key, below)) {
        if (ShowOthersChanges()) // while he was asked
            RemoveItem();
        return;
    }
    // Who deletes one item after the other must not come to the topic that holds them all.
    QTreeWidgetItem* const parent = item->parent();
    // The neighbour is chosen while the item still has its place. Of three sections, deleting the
    // one at 1 leads to 2, and deleting the last, at 2, leads back to 1. The only section, or a
    // whole topic, leads to its parent.
    const int place = parent->indexOfChild(item);
    QTreeWidgetItem* next = parent;
    if (kindOf(item) == ItemKind::Section && parent->childCount() > 1)
        next = parent->child(place + 1 < parent->childCount() ? place + 1 : place - 1);
    setCurrentItem(next);
    lm::SlippedKeys::loseText(); // who types on doesn't mean the next one
    // Deleting the item takes it out of the tree. The selection has moved on before, so the
    // signals below speak of a row that still exists.
    delete item;
    emit contentsChanged();
    emit sectionSelected(KeyOf(currentItem()));
}

void CLMUserBookTOCView::RenameItem()
{
    CLMRenameDialog dialog(this, currentItem()->text(0));
    if (dialog.exec() != QDialog::Accepted)
        return;
    const QString name = dialog.GetName();
    // In a book of words the name is also what the item is about, so the reference follows it.
    // Other books get an empty reference here.
    const CLMBookReference reference = isOfWords(m_book.get()) ? CLMBookReference(name) : CLMBookReference();
    if (!m_book->RenameItem(KeyOf(currentItem()), name, reference))
        return;
    const bool isOpen = currentItem()->isExpanded();
    // The reload selects the renamed item again by its key, so currentItem() below is its new row,
    // wherever that is.
    ShowChanges();
    // It may stand elsewhere now.
    currentItem()->setExpanded(isOpen);
    scrollToItem(currentItem());
    emit contentsChanged();
}

// --- the way through the book

namespace
{

/// In reading order.
void collect(CLMTOCTree& tree, QTreeWidgetItem* item, std::vector<QTreeWidgetItem*>& items)
{
    // The item comes before its children, and these are loaded before they are counted; branches
    // that were never opened would be missing otherwise. A with a1 and a2, then B with b1, gives
    // A, a1, a2, B, b1.
    items.push_back(item);
    tree.loadChildren(item);
    for (int i = 0; i < item->childCount(); ++i)
        collect(tree, item->child(i), items);
}

} // namespace

// Looks for the nearest section before or behind the given key, with step -1 or 1, and may leave
// the subtopic on its way. An unknown key or the end of the book gives nothing.
std::optional<std::int32_t> CLMUserBookTOCView::FindSection(std::int32_t from, int step, bool inOtherSubtopic)
{
    std::vector<QTreeWidgetItem*> items;
    collect(*this, topLevelItem(0), items);
    const auto start = std::ranges::find(items, from, &CLMTOCTree::KeyOf);
    if (start == items.end())
        return {};
    const QTreeWidgetItem* const subtopic = (*start)->parent();
    for (auto i = start - items.begin() + step; i >= 0 && i < std::ssize(items); i += step) {
        const QTreeWidgetItem* const parent = items[i]->parent();
        // When another subtopic is wanted, its first section is returned, not the one met first.
        // With A holding a1 and a2, and B holding b1, going back from b1 meets a2 but gives a1.
        if (kindOf(items[i]) == ItemKind::Section && !(inOtherSubtopic && parent == subtopic))
            return KeyOf(inOtherSubtopic ? parent->child(0) : items[i]);
    }
    return {};
}

// --- dragging

bool CLMUserBookTOCView::canMove(const QTreeWidgetItem* item) const
{
    return m_book && kindOf(item) == ItemKind::Section;
}

// The item's own subtopic is no target. FindNextPlace relies on that to pass over the place where
// the item already is.
bool CLMUserBookTOCView::canDropOn(const QTreeWidgetItem* target, const QTreeWidgetItem* item) const
{
    return canMove(item) && kindOf(target) == ItemKind::Subtopic && item->parent() != target;
}

void CLMUserBookTOCView::move(QTreeWidgetItem* target, QTreeWidgetItem* item)
{
    const std::int32_t section = KeyOf(item);
    // The target's rows are loaded before the book moves the section, so that they don't include
    // it yet; InsertSection adds it below. If the book refuses, the tree stays as it was.
    loadChildren(target);
    if (!m_book->MoveSection(section, KeyOf(target), *m_book->GetReference(section)))
        return;
    lm::say(target->text(0));
    // The old row goes before the new one with the same key comes. The pointer is dead from here
    // on, which is why the key was read at the start.
    delete item;
    InsertSection(target, section);
    emit contentsChanged();
}

/// The topic, chapter or day before the one in which the item stands, or behind it.
QTreeWidgetItem* CLMUserBookTOCView::FindNextPlace(int step)
{
    std::vector<QTreeWidgetItem*> items;
    collect(*this, topLevelItem(0), items);
    // Needs a current item with a parent; the menu and the keys ask canMove first. The walk starts
    // at that parent and passes over all that can't take the item, so it also gets from the last
    // subtopic of one topic to the first of the next.
    const auto from = std::ranges::find(items, currentItem()->parent()) - items.begin();
    for (auto i = from + step; i >= 0 && i < std::ssize(items); i += step)
        if (canDropOn(items[i], currentItem()))
            return items[i];
    return nullptr;
}

void CLMUserBookTOCView::MoveItem(int step)
{
    if (QTreeWidgetItem* const place = FindNextPlace(step))
        move(place, currentItem());
}

// The actions of the context menu exist only while it is open, so their keys are handled here,
// under the same conditions. Return isn't among them: it reaches the editor through itemActivated.
// A key whose condition fails goes on to the base class.
void CLMUserBookTOCView::keyPressEvent(QKeyEvent* event)
{
    const bool isUp = event->key() == Qt::Key_Up;
    const bool isMove = event->modifiers() == Qt::AltModifier && (isUp || event->key() == Qt::Key_Down);
    if (isMove && canMove(currentItem()))
        return MoveItem(isUp ? -1 : 1);
    if (event->key() == Qt::Key_F2 && CanRemoveItem())
        RenameItem();
    else if (event->key() == Qt::Key_Delete && CanRemoveItem())
        RemoveItem();
    else if (event->key() == Qt::Key_Insert && CanAddItem())
        AddItem();
    else if (event->matches(QKeySequence::Copy) && kindOf(currentItem()) == ItemKind::Section)
        emit copyWanted();
    else
        CLMTOCTree::keyPressEvent(event);
}

// Opened by the keyboard, an empty menu would leave the user without an answer, so it is said
// aloud; the mouse gets nothing.
void CLMUserBookTOCView::contextMenuEvent(QContextMenuEvent* event)
{
    QMenu menu;
    FillMenu(menu);
    if (!menu.isEmpty())
        menu.exec(event->globalPos());
    else if (event->reason() == QContextMenuEvent::Keyboard)
        lm::say(tr("no menu"));
}
