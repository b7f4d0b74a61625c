/*
 * Asks before a bookmark or highlight is deleted, and lets the reader edit one bookmark or several
 * at once. A single one gets fields for name and notes, while several share only the category. The
 * dialog works on the caller's bookmarks through a span: accept changes copies, has the store save
 * them, and only then writes them back. The fields for name and notes exist together or not at
 * all, and the code tests for them before use.
 */
#include "views/BookmarkDialog.h"

#include "kit/TaskDialog.h"
#include "kit/WritingField.h"
#include "userdata/AnnotationStore.h"

#include <QComboBox>
#include <QFormLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>

bool isDeletionWanted(QWidget* parent, const CLMBookMark& bookmark)
{
    const bool isHighlight = bookmark.IsHighlight();
    lm::TaskDialog question(parent, isHighlight ? QStringLiteral("ConfirmDeleteHighlight")
                                                : QStringLiteral("ConfirmDeleteBookmark"));
    // Notes would be lost with the bookmark, so Enter alone shouldn't delete them. Highlights and
    // bookmarks without text keep the usual default.
    if (!isHighlight && !bookmark.GetText().empty())
        question.setDefault(lm::idNo);
    return question.exec() == lm::idYes;
}

// The span points to the caller's bookmark, which has to outlive the dialog.
CLMBookmarkDialog::CLMBookmarkDialog(QWidget* parent, CLMAnnotationStore& store, CLMBookMark& bookmark)
    : CLMBookmarkDialog(parent, store, std::span(&bookmark, 1))
{
}

CLMBookmarkDialog::CLMBookmarkDialog(QWidget* parent, CLMAnnotationStore& store, std::span<CLMBookMark> bookmarks)
    : CLMVistaDialog(parent)
    , m_store(store)
    , m_bookmarks(bookmarks)
    , m_category(new QComboBox)
{
    // The span must not be empty. Its first bookmark alone decides which category is shown, but
    // accept gives the chosen one to all.
    const CLMBookMark& first = bookmarks.front();
    const int count = int(bookmarks.size());
    setWindowTitle(count > 1       ? tr("Edit %1 Bookmarks").arg(count)
                   : first.GetId() ? tr("Edit Bookmark")
                                   : tr("Add Bookmark"));
    SetMainInstruction(windowTitle());
    SetMainIcon("bookmark");
    for (const CLMAnnotationStore::Category& category : store.GetCategories())
        m_category->addItem(QString::fromStdString(category.name), category.id);
    // A category that is no longer listed yields -1 from findData, and qMax turns that into 0, the
    // first entry.
    m_category->setCurrentIndex(qMax(0, m_category->findData(first.GetCategory())));
    m_category->setEditable(true);
    // Typed text doesn't enter the list by itself; GetCategoryId deals with it on accept.
    m_category->setInsertPolicy(QComboBox::NoInsert);
    m_category->installEventFilter(this);
    m_category->setToolTip(tr("Type a new name for a category that isn't there yet."));
    form()->addRow(tr("&Category:"), m_category);
    if (count == 1)
        AddTexts(first);
    else
        m_category->lineEdit()->selectAll();
    auto* const ok = addOkCancel();
    if (m_name)
        lm::needText(ok, m_name);
}

void CLMBookmarkDialog::AddTexts(const CLMBookMark& bookmark)
{
    m_name = new QLineEdit(QString::fromStdString(bookmark.GetName()));
    m_name->setPlaceholderText(tr("A bookmark needs a name"));
    m_notes = new lm::WritingField<QPlainTextEdit>(QString::fromStdString(bookmark.GetText()));
    m_notes->setTabChangesFocus(true);
    m_notes->setFixedHeight(m_notes->fontMetrics().lineSpacing() * 6);
    form()->insertRow(0, tr("&Name:"), m_name);
    form()->addRow(tr("N&otes:"), m_notes);
    // The name was made after the category but stands above it, so Tab has to be told the order.
    setTabOrder(m_name, m_category);
    m_name->setFocus();
    m_name->selectAll();
}

bool CLMBookmarkDialog::eventFilter(QObject* receiver, QEvent* event)
{
    // A field keeps the Enter for itself while the letters that it completed are selected.
    if (event->type() == QEvent::KeyPress &&
        static_cast<QKeyEvent*>(event)->matches(QKeySequence::InsertParagraphSeparator))
        m_category->lineEdit()->end(false);
    return CLMVistaDialog::eventFilter(receiver, event);
}

/// A name that is new makes a category.
std::int32_t CLMBookmarkDialog::GetCategoryId()
{
    const QString name = m_category->currentText().trimmed();
    // The match ignores case: "prayer" finds "Prayer" and makes no second category. An empty field
    // gives -1.
    const int known = m_category->findText(name, Qt::MatchFixedString);
    if (known >= 0)
        return m_category->itemData(known).toInt();
    return name.isEmpty() ? -1 : m_store.AddCategory(name.toStdString());
}

void CLMBookmarkDialog::accept()
{
    std::vector<CLMBookMark> changed(m_bookmarks.begin(), m_bookmarks.end());
    // Fetched once, before the loop, since a new name is added to the store by this call.
    const std::int32_t category = GetCategoryId();
    for (CLMBookMark& bookmark : changed)
        bookmark.SetCategory(category);
    if (m_name) {
        // The old name is read before SetName replaces it. A new bookmark "John 3:16" renamed
        // "Promise" without notes gets "John 3:16" as its text; renamed "Promise of john 3:16", it
        // keeps its empty notes.
        CLMBookMark& bookmark = changed.front();
        const QString name = m_name->text().simplified(), place = QString::fromStdString(bookmark.GetName());
        // A new one is called by its place. Behind a name of his own, lists would no longer show it.
        const bool isHidden = bookmark.GetId() == 0 && m_notes->toPlainText().trimmed().isEmpty() &&
                              !name.contains(place, Qt::CaseInsensitive);
        bookmark.SetName(name.toStdString());
        bookmark.SetText((isHidden ? place : m_notes->toPlainText()).toStdString());
    }
    // The store tells the user itself what went wrong.
    if (!m_store.UpdateBookmarks(changed))
        return;
    // Reached only after the store has agreed; until then the caller's bookmarks are unchanged and
    // the dialog stays open.
    std::ranges::copy(changed, m_bookmarks.begin());
    CLMVistaDialog::accept();
}

void CLMBookmarkDialog::reject()
{
    // Only notes that were changed and aren't blank raise the question; a new name or category is
    // dropped without one.
    const bool hasNewNotes =
        m_notes && m_notes->document()->isModified() && !m_notes->toPlainText().trimmed().isEmpty();
    const int answer = hasNewNotes ? ShowMessageTaskDialog(this, tr("You have written notes."), tr("Save bookmark?"),
                                                           YesButton | NoButton | CancelButton)
                                   : lm::idNo;
    // Yes can only come from the question, so m_name exists here. Cancel matches no branch and
    // leaves the dialog open.
    if (answer == lm::idYes && m_name->text().trimmed().isEmpty())
        m_name->setFocus(); // and reads there what lacks
    else if (answer == lm::idYes)
        accept();
    else if (answer == lm::idNo)
        CLMVistaDialog::reject();
}
