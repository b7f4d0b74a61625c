/*
 * Shows the default Bible as a tree, with a bar that opens it as far as books, chapters or verses.
 * The base class finds the Bible and calls ShowBook(), which loads the tree, gives it the
 * translation and takes out introductions. ExpandLevel() works on whatever tree is loaded then.
 */
#include "libraryui/contents/BCVTree.h"

#include "books/BookCache.h"
#include "libraryui/contents/TOCTree.h"

#include <QApplication>
#include <QToolBar>

CLMBCVTree::CLMBCVTree(LM::CLMGlobalObjects& services, QWidget* parent)
    : ContentsPane(services, &CLMBookCache::GetDefaultBible, new CLMTOCTree, parent)
{
    auto* const bar = new QToolBar;
    for (const auto& [text, tip, level] : {std::tuple(tr("Books"), tr("Select Book"), Level::books),
                                           std::tuple(tr("Chapters"), tr("Select Chapter"), Level::chapters),
                                           std::tuple(tr("Verses"), tr("Select Verse"), Level::verses)})
        bar->addAction(text, this, [this, level = level] { ExpandLevel(level); })->setToolTip(tip);
    addBar(bar);
    // Called here and not by the base class, whose constructor can't reach this class's
    // ShowBook().
    FindBook();
}

void CLMBCVTree::ShowBook()
{
    if (!book())
        return tree()->LoadBook({}, nullptr);
    const std::string& translation = book()->GetInformation()->GetAbbreviation();
    tree()->LoadBook(QString::fromStdString(translation), book()->GetStructure());
    tree()->SetTranslation(translation);
    hideFrontMatter();
}

void CLMBCVTree::hideFrontMatter()
{
    QTreeWidgetItem* const root = tree()->topLevelItem(0);
    // Backwards, so that taking an item out doesn't shift those still to be looked at.
    for (int i = root->childCount() - 1; i >= 0; --i) {
        const QString text = root->child(i)->text(0).trimmed();
        for (const char* start :
             {"copyrights and permissions", "preface", "foreword", "the translators to the reader"}) {
            if (text.startsWith(QLatin1String(start), Qt::CaseInsensitive)) {
                // takeChild() hands the item over, so it is deleted here.
                delete root->takeChild(i);
                break;
            }
        }
    }
}

void CLMBCVTree::ExpandLevel(Level level)
{
    QTreeWidgetItem* const root = tree()->topLevelItem(0);
    if (!root)
        return;
    QApplication::setOverrideCursor(Qt::WaitCursor);
    tree()->setUpdatesEnabled(false);
    // While the root is closed, opening thousands of items below it costs the view nothing.
    root->setExpanded(false);
    for (int i = 0; i < root->childCount(); ++i) {
        QTreeWidgetItem* const book = root->child(i);
        // The tree makes children on demand, so the book is opened before they are counted. At
        // Level::books the chapters keep their own state, hidden under the closed book.
        book->setExpanded(level != Level::books);
        for (int j = 0; level != Level::books && j < book->childCount(); ++j)
            book->child(j)->setExpanded(level == Level::verses);
    }
    root->setExpanded(true);
    tree()->scrollToTop();
    tree()->setUpdatesEnabled(true);
    QApplication::restoreOverrideCursor();
}
