/*
 * Adds editing to the table of contents for books that the user writes. LoadBook keeps such a book
 * in m_book; null there switches off menu, editing keys and dragging. Rename, delete and move
 * share one order: the book changes first, and the tree follows only if the book accepted it, so
 * the two stay in step. What may be done with an entry depends on the kind that its key stands
 * for.
 */
#include "libraryui/UserBookTOCView.h"

#include "books/user/UserBookManager.h"
#include "books/user/UserBookStructure.h"
#include "kit/TaskDialog.h"
#include "libraryui/ItemDialogs.h"

#include <QKeyEvent>
#include <QMenu>

using LMUserBook::ItemKind;

namespace
{

ItemKind kindOf(const QTreeWidgetItem* item)
{
    return item ? LMUserBook::KindOf(CLMTOCTree::KeyOf(item)) : ItemKind::None;
}

bool isOfWords(const CLMUserBookStructure* book)
{
    return dynamic_cast<const CLMWordUserBookStructure*>(book) != nullptr;
}

} // namespace

CLMUserBookTOCView::CLMUserBookTOCView(QWidget* parent)
    : CLMTOCTree(parent)
{
}

void CLMUserBookTOCView::LoadBook(const QString& title, std::shared_ptr<CLMBookStructure> structure)
{
    // The cast gives null for other kinds of book. It has to come before the last line, which
    // moves the structure away.
    m_book = std::dynamic_pointer_cast<CLMUserBookStructure>(structure);
    SetSortChildren(isOfWords(m_book.get()));
    setDragEnabled(m_book != nullptr);
    setAcceptDrops(m_book != nullptr);
    CLMTOCTree::LoadBook(title, std::move(structure));
}

void CLMUserBookTOCView::FillMenu(QMenu& menu)
{
    if (!m_book)
        return;
    menu.addAction(tr("&Rename"), Qt::Key_F2, this, &CLMUserBookTOCView::RenameItem)->setEnabled(CanRemoveItem());
    menu.addAction(tr("&Delete"), Qt::Key_Delete, this, &CLMUserBookTOCView::RemoveItem)->setEnabled(CanRemoveItem());
    menu.addSeparator();
    menu.addAction(tr("Collapse All"), this, [this] {
        // Keeps the current entry out of the branches that are about to close.
        setCurrentItem(topLevelItem(0));
        CollapseChildren(topLevelItem(0), true);
    });
}

/// The chapters and days of the other books are given.
bool CLMUserBookTOCView::CanRemoveItem() const
{
    const ItemKind kind = m_book ? kindOf(currentItem()) : ItemKind::None;
    return kind == ItemKind::Section || (kind == ItemKind::Subtopic && isOfWords(m_book.get()));
}

// Like RenameItem, it needs CanRemoveItem to hold, as the menu and the keys ensure: the book and
// the current entry are used unchecked.
void CLMUserBookTOCView::RemoveItem()
{
    const QTreeWidgetItem* const item = currentItem();
    const std::int32_t key = KeyOf(item);
    const QString question = m_book->HasKey(key)
                                 ? tr("Are you sure you want to remove \"%1\"  and all of its descendants?")
                                 : tr("Are you sure you want to remove \"%1\"  ?");
    const int answer = ShowAppTaskDialogWithContent(window(), QStringLiteral("ConfirmDeleteUserBookItem"),
                                                    question.arg(item->text(0)));
    if (answer == lm::idYes && m_book->DeleteItem(key))
        delete currentItem();
}

void CLMUserBookTOCView::RenameItem()
{
    CLMRenameDialog dialog(this, currentItem()->text(0));
    if (dialog.exec() != QDialog::Accepted)
        return;
    const QString name = dialog.GetName();
    // In a book of words the name also makes the reference, so both change together; elsewhere a
    // default one goes along.
    const CLMBookReference reference = isOfWords(m_book.get()) ? CLMBookReference(name) : CLMBookReference();
    if (m_book->RenameItem(KeyOf(currentItem()), name, reference))
        currentItem()->setText(0, name);
}

bool CLMUserBookTOCView::canMove(const QTreeWidgetItem* item) const
{
    return m_book && kindOf(item) == ItemKind::Section;
}

bool CLMUserBookTOCView::canDropOn(const QTreeWidgetItem* target, const QTreeWidgetItem* item) const
{
    // The section's present parent is no target, since the section is already there.
    return canMove(item) && kindOf(target) == ItemKind::Subtopic && item->parent() != target;
}

void CLMUserBookTOCView::move(QTreeWidgetItem* target, QTreeWidgetItem* item)
{
    const std::int32_t section = KeyOf(item);
    // Done while the book still has the section in its old place. Children loaded after the move
    // would include it, and the insertion below would show it twice.
    loadChildren(target);
    if (!m_book->MoveSection(section, KeyOf(target), *m_book->GetReference(section)))
        return;
    const Quiet quiet(*this);
    // This takes the item out without deleting it, so the same one can go in under the target.
    item->parent()->removeChild(item);
    insertSorted(target, item);
    setCurrentItem(item);
}

void CLMUserBookTOCView::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_F2 && CanRemoveItem())
        RenameItem();
    else if (event->key() == Qt::Key_Delete && CanRemoveItem())
        RemoveItem();
    else
        CLMTOCTree::keyPressEvent(event);
}

void CLMUserBookTOCView::contextMenuEvent(QContextMenuEvent* event)
{
    QMenu menu;
    FillMenu(menu);
    if (!menu.isEmpty())
        menu.exec(event->globalPos());
}
