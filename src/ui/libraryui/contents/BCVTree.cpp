#include "libraryui/contents/BCVTree.h"

#include "books/BookCache.h"
#include "core/GlobalObjects.h"
#include "libraryui/contents/TOCTree.h"
#include "locations/ReferenceGrammar.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QRegularExpression>
#include <QToolBar>

namespace
{

/// Letters lead to a book, and "John 3:16" to the verse.
class BibleTree : public CLMTOCTree
{
public:
    void LoadBook(const QString& title, std::shared_ptr<CLMBookStructure> structure) override
    {
        m_bible = structure;
        m_translation = title.toStdString();
        CLMTOCTree::LoadBook(title, std::move(structure));
    }

    void keyboardSearch(const QString& typed) override
    {
        constexpr int longestPause = 2'000; // of one who looks for his keys, in milliseconds
        static const QRegularExpression place("\\pL.*\\d");
        if (!m_sinceSign.isValid() || m_sinceSign.hasExpired(longestPause))
            m_text.clear();
        m_text += typed;
        m_sinceSign.start();
        if (!m_bible || !m_text.contains(place))
            return CLMTOCTree::keyboardSearch(typed);
        if (!typed.back().isDigit())
            return; // the verse follows
        const BCVRange verses = lm::readTypedPlace(m_text, *LM::services().m_bookMap, m_translation);
        const auto key = verses.IsEmpty() ? std::nullopt : m_bible->FindKey(CLMBookReference(verses.start), true);
        setCurrentItem(key ? FindItemForKey(*key) : nullptr); // Return leads to no other place
    }

protected:
    void keyPressEvent(QKeyEvent* event) override
    {
        const bool isStep = event->key() >= Qt::Key_Home && event->key() <= Qt::Key_PageDown;
        if (isStep || event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
            m_text.clear();
        CLMTOCTree::keyPressEvent(event);
    }

private:
    std::shared_ptr<const CLMBookStructure> m_bible;
    std::string m_translation;
    QString m_text; ///< in one go
    QElapsedTimer m_sinceSign;
};

} // namespace

CLMBCVTree::CLMBCVTree(LM::CLMGlobalObjects& services, QWidget* parent)
    : ContentsPane(services, &CLMBookCache::GetDefaultBible, new BibleTree, parent)
{
    auto* const bar = new QToolBar;
    for (const auto& [text, tip, level] : {std::tuple(tr("Books"), tr("Select Book"), Level::books),
                                           std::tuple(tr("Chapters"), tr("Select Chapter"), Level::chapters),
                                           std::tuple(tr("Verses"), tr("Select Verse"), Level::verses)})
        bar->addAction(text, this, [this, level = level] { ExpandLevel(level); })->setToolTip(tip);
    addBar(bar);
    FindBook();
}

void CLMBCVTree::ShowBook()
{
    if (!book())
        return tree()->LoadBook({}, nullptr);
    tree()->LoadBook(QString::fromStdString(book()->GetInformation()->GetAbbreviation()), book()->GetStructure());
    hideFrontMatter();
}

void CLMBCVTree::hideFrontMatter()
{
    QTreeWidgetItem* const root = tree()->topLevelItem(0);
    for (int i = root->childCount() - 1; i >= 0; --i) {
        const QString text = root->child(i)->text(0).trimmed();
        for (const char* start :
             {"copyrights and permissions", "preface", "foreword", "the translators to the reader"}) {
            if (text.startsWith(QLatin1String(start), Qt::CaseInsensitive)) {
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
        book->setExpanded(level != Level::books);
        for (int j = 0; level != Level::books && j < book->childCount(); ++j)
            book->child(j)->setExpanded(level == Level::verses);
    }
    root->setExpanded(true);
    tree()->scrollToTop();
    tree()->setUpdatesEnabled(true);
    QApplication::restoreOverrideCursor();
}
