/*
 * Shows the sections of a book structure as a tree that makes the items of a branch when they are
 * wanted. Each item carries its section's key, by which choices are reported and places found.
 * Typed text is taken as a title or, with a translation set, as a place in the Bible. Icons tell
 * which sections have notes, from a set that MarkNotes() fills and the store's signals keep up to
 * date.
 */
#include "libraryui/contents/TOCTree.h"

#include "books/user/UserBookStructure.h"
#include "core/GlobalObjects.h"
#include "kit/MenuSearch.h"
#include "locations/ReferenceGrammar.h"
#include "locations/Versification.h"
#include "userdata/AnnotationStore.h"

#include <QKeyEvent>
#include <QRegularExpression>
#include <QTreeWidgetItemIterator>

#include <algorithm>
#include <vector>

using lm::TreeIcon;

CLMTOCTree::CLMTOCTree(QWidget* parent)
    : Tree(parent)
{
    setFrameShape(NoFrame);
    setTextElideMode(Qt::ElideMiddle); // neighbours differ at their ends: Romans 8:1, Romans 8:2
    connect(this, &Tree::childrenWanted, this, &CLMTOCTree::FillChildren);
    connect(this, &Tree::itemChosen, this, [this](const QTreeWidgetItem* item) { emit sectionSelected(KeyOf(item)); });
}

// Items already made keep their icons, so this is called before LoadBook(), as ContentsPane does.
void CLMTOCTree::MarkNotes(CLMAnnotationStore& notes, lm::BookId book)
{
    // A second call, as from the handler for opened below, would otherwise connect everything
    // twice.
    if (m_notes)
        m_notes->disconnect(this);
    m_notes = &notes;
    m_book = book;
    m_sectionsWithNotes.clear();
    for (const CLMAnnotationStore::NotePlace& place : notes.GetNotePlaces(book))
        m_sectionsWithNotes.insert(place.section);
    for (const auto signal : {&CLMAnnotationStore::noteAdded, &CLMAnnotationStore::noteDeleted})
        connect(&notes, signal, this,
                [this](const CLMNote& note) { UpdateNote(note.GetBookId(), note.GetSectionKey()); });
    // Many may have come at once, out of a backup or another library.
    connect(&notes, &CLMAnnotationStore::opened, this, [this] {
        // Items not made yet get the right icon in MakeItem(); the root has no parent and keeps
        // its folder.
        MarkNotes(*m_notes, m_book);
        for (QTreeWidgetItemIterator i(this); *i; ++i)
            if ((*i)->parent())
                setTreeIcon(*i, GetSectionIcon(KeyOf(*i)));
    });
}

void CLMTOCTree::UpdateNote(lm::BookId book, std::int32_t key)
{
    if (book != m_book)
        return;
    // The store is asked anew, since a section with two notes still has one when the other is
    // deleted.
    if (m_notes->GetSectionNotes(book, key))
        m_sectionsWithNotes.insert(key);
    else
        m_sectionsWithNotes.erase(key);
    for (QTreeWidgetItemIterator i(this); *i; ++i)
        if (KeyOf(*i) == key && (*i)->parent())
            setTreeIcon(*i, GetSectionIcon(key));
}

void CLMTOCTree::keyPressEvent(QKeyEvent* event)
{
    // Qt numbers Home, End, the four arrows, Page Up and Page Down in one row. A move with them,
    // or Enter, ends the typed place, and the next sign begins a new one.
    const bool isStep = event->key() >= Qt::Key_Home && event->key() <= Qt::Key_PageDown;
    if (isStep || event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        m_place.clear();
    lm::Tree::keyPressEvent(event);
}

// Text with a letter and a later digit is read as a place. Other text searches the titles, first
// by the base class and then, through FindClosed(), in the structure, where branches not yet made
// are found too.
void CLMTOCTree::keyboardSearch(const QString& typed)
{
    constexpr int longestPause = 2'000; // of one who looks for his keys, in milliseconds
    static const QRegularExpression place("\\pL.*\\d");
    if (!m_sinceSign.isValid() || m_sinceSign.hasExpired(longestPause))
        m_place.clear();
    const bool isWhole = m_place.contains(place);
    m_place += typed;
    if (isWhole && typed.front().isLetter()) // "romans 8", and after a look at it "john 4", but not "john 3v16"
        m_place = lm::ListSearch::typed();
    m_sinceSign.start();
    if (m_translation.empty() || !m_structure || !m_place.contains(place)) {
        lm::Tree::keyboardSearch(typed);
        const bool isFound = currentItem() && lm::ListSearch::isMeant(currentItem()->text(0));
        // 0 is the root's key and means here that there is nothing to go to.
        if (const std::int32_t key = isFound || lm::ListSearch::isRepeated() ? 0 : FindClosed())
            setCurrentItem(FindItemForKey(key));
        return;
    }
    // "john 3" moves at once to the chapter, "john 3:" waits, then "john 3:1" and "john 3:16" each
    // move again.
    if (!typed.back().isDigit())
        return; // the verse follows
    BCVRange verses = lm::readTypedPlace(m_place, *LM::services().m_bookMap, m_translation);
    if (verses.IsEmpty()) { // "mark", and then "psalm 23"
        m_place = lm::ListSearch::typed();
        verses = lm::readTypedPlace(m_place, *LM::services().m_bookMap, m_translation);
    }
    const auto key = verses.IsEmpty() ? std::nullopt : m_structure->FindKey(CLMBookReference(verses.start), true);
    setCurrentItem(key ? FindItemForKey(*key) : nullptr); // Return leads to no other place
}

std::int32_t CLMTOCTree::FindClosed() const
{
    constexpr std::size_t most = 500; // each is read from the book
    // Serves as a queue: branches found are searched after those before them, so the match closest
    // to the root wins. Titles come from the structure, and no items are made. After 500 branches
    // the search gives up with 0.
    std::vector<std::int32_t> branches{0};
    for (std::size_t i = 0; m_structure && i < std::min(branches.size(), most); ++i) {
        for (const CLMBookStructure::Child& child : m_structure->GetChildKeys(branches[i])) {
            if (lm::ListSearch::isMeant(child.title))
                return child.key;
            if (m_structure->HasKey(child.key))
                branches.push_back(child.key);
        }
    }
    return 0;
}

void CLMTOCTree::LoadBook(const QString& title, std::shared_ptr<CLMBookStructure> structure)
{
    clear();
    m_structure = std::move(structure);
    if (!m_structure)
        return;
    QTreeWidgetItem* const root = addItem(nullptr, title, TreeIcon::folder, 0);
    QFont bold; // in all else the list's own
    bold.setBold(true);
    root->setFont(0, bold);
    FillChildren(root);
    root->setExpanded(true);
}

void CLMTOCTree::InsertSection(QTreeWidgetItem* parent, std::int32_t key)
{
    // All siblings are made anew to learn the place of the new one. takeAt() removes it from this
    // list, so that qDeleteAll() spares it; with an unknown key all are deleted and the tree stays
    // as it was.
    QList<QTreeWidgetItem*> children = MakeChildren(KeyOf(parent));
    for (int place = 0; place < children.size(); ++place) {
        if (KeyOf(children[place]) == key) {
            parent->insertChild(std::min(place, parent->childCount()), children[place]);
            setCurrentItem(children.takeAt(place));
            break;
        }
    }
    qDeleteAll(children);
}

void CLMTOCTree::ShowSectionChildren(std::shared_ptr<const CLMBookStructure> structure, std::int32_t key)
{
    clear();
    m_structure = std::move(structure);
    addTopLevelItems(MakeChildren(key));
}

void CLMTOCTree::SyncToSection(std::int32_t key)
{
    QTreeWidgetItem* const item = FindItemForKey(key);
    if (!item || item == currentItem())
        return;
    // Asked first: a tree brings its current item into view by itself, but only to the edge.
    const bool isVisible = viewport()->rect().contains(visualItemRect(item));
    setCurrentItem(item);
    if (!isVisible)
        scrollToItem(item, PositionAtCenter);
}

void CLMTOCTree::CollapseChildren(QTreeWidgetItem* item, bool recursive)
{
    // Items not made yet aren't asked for. Without recursive, deeper branches keep their state and
    // show it again when their parent is opened.
    for (int i = 0; i < item->childCount(); ++i) {
        if (recursive)
            CollapseChildren(item->child(i), true);
        item->child(i)->setExpanded(false);
    }
}

void CLMTOCTree::FillChildren(QTreeWidgetItem* item)
{
    const QList<QTreeWidgetItem*> children = MakeChildren(KeyOf(item));
    // Below "2. Könige" and "2. Könige 5", books have no name for verses but the English one: "2 Kings 5:1".
    const QString chapter = item->text(0), book = item->parent() ? item->parent()->text(0) : QString();
    // "2. Könige 5" without "2. Könige" leaves " 5", blank included, as captured(1) has it. So "2
    // Kings 5:1" becomes "2. Könige 5:1". Below the root the number is empty, and no title fits.
    const QString number = !book.isEmpty() && chapter.startsWith(book) ? chapter.sliced(book.size()) : QString();
    static const QRegularExpression verse("( \\d+)(:\\d+)$");
    for (QTreeWidgetItem* const child : children) {
        const auto match = verse.match(child->text(0));
        if (!match.hasMatch() || match.captured(1) != number || child->text(0).startsWith(chapter))
            continue;
        const std::string name = child->text(0).first(match.capturedStart()).toStdString();
        if (LM::services().m_bookMap->FindBookNumber(name, CLMBookMap::allBooks)) // not "Justified by faith, Romans"
            child->setText(0, chapter + match.captured(2));
    }
    item->addChildren(children);
}

QList<QTreeWidgetItem*> CLMTOCTree::MakeChildren(std::int32_t key) const
{
    QList<QTreeWidgetItem*> items;
    if (!m_structure)
        return items;
    for (const CLMBookStructure::Child& child : m_structure->GetChildKeys(key))
        items += MakeItem(child.key, child.title);
    return items;
}

QTreeWidgetItem* CLMTOCTree::MakeItem(std::int32_t key, const QString& title) const
{
    auto* const item = new QTreeWidgetItem({title});
    setTreeIcon(item, GetSectionIcon(key));
    item->setData(0, Qt::UserRole, key);
    if (m_structure->HasKey(key))
        expectChildren(item);
    return item;
}

TreeIcon CLMTOCTree::GetSectionIcon(std::int32_t key) const
{
    const bool hasNotes = m_sectionsWithNotes.contains(key);
    if (m_structure->IsValidKey(key))
        return hasNotes ? TreeIcon::sectionsWithNotes : TreeIcon::sections;
    return hasNotes ? TreeIcon::sectionWithNotes : TreeIcon::section;
}

QTreeWidgetItem* CLMTOCTree::FindBelow(QTreeWidgetItem* item, std::int32_t key)
{
    if (KeyOf(item) == key)
        return item;
    // Children are made as the search goes down, so a late or missing key may load the whole tree.
    loadChildren(item);
    for (int i = 0; i < item->childCount(); ++i)
        if (QTreeWidgetItem* const found = FindBelow(item->child(i), key))
            return found;
    return nullptr;
}

/// Sections are numbered in reading order, so each level's last one that doesn't lie behind the key leads to it. Only
/// the books of the user number them as they come.
QTreeWidgetItem* CLMTOCTree::FindItemForKey(std::int32_t key)
{
    QTreeWidgetItem* item = topLevelItem(0);
    if (item && dynamic_cast<const CLMUserBookStructure*>(m_structure.get()))
        return FindBelow(item, key);
    while (item && KeyOf(item) != key) {
        loadChildren(item);
        QTreeWidgetItem* next = nullptr;
        for (int i = 0; i < item->childCount(); ++i) {
            QTreeWidgetItem* const child = item->child(i);
            // With children 1, 40 and 90, key 57 leads to 40, and from there on among the children
            // of 40.
            if (KeyOf(child) <= key && (!next || KeyOf(child) > KeyOf(next)))
                next = child;
        }
        // No child begins at or before the key, so the section reached so far is the nearest one
        // and becomes the answer.
        if (!next)
            break;
        item = next;
    }
    return item;
}
