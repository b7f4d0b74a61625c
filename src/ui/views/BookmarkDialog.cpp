#include "views/BookmarkDialog.h"

#include "userdata/AnnotationStore.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QPlainTextEdit>

CLMBookmarkDialog::CLMBookmarkDialog(QWidget* parent, CLMAnnotationStore& store, CLMBookMark& bookmark)
    : CLMVistaDialog(parent)
    , m_store(store)
    , m_bookmark(bookmark)
    , m_name(new QLineEdit(QString::fromStdString(bookmark.GetName())))
    , m_category(new QComboBox)
    , m_notes(new QPlainTextEdit(QString::fromStdString(bookmark.GetText())))
{
    setWindowTitle(bookmark.GetId() ? tr("Edit Bookmark") : tr("Add Bookmark"));
    SetMainInstruction(windowTitle());
    SetMainIcon("bookmark");
    for (const CLMAnnotationStore::Category& category : store.GetCategories())
        m_category->addItem(QString::fromStdString(category.name), category.id);
    m_category->setCurrentIndex(qMax(0, m_category->findData(bookmark.GetCategory())));
    m_category->setEditable(true);
    m_category->setInsertPolicy(QComboBox::NoInsert);
    m_category->setToolTip(tr("Type a new name for a category that isn't there yet."));
    m_notes->setTabChangesFocus(true);
    m_notes->setFixedHeight(m_notes->fontMetrics().lineSpacing() * 6);

    form()->addRow(tr("&Name:"), m_name);
    form()->addRow(tr("&Category:"), m_category);
    form()->addRow(tr("N&otes:"), m_notes);
    lm::needText(addOkCancel(), m_name);
    m_name->setFocus();
    m_name->selectAll();
}

/// A name that is new makes a category.
std::int32_t CLMBookmarkDialog::GetCategoryId()
{
    const QString name = m_category->currentText().trimmed();
    const int known = m_category->findText(name, Qt::MatchFixedString);
    if (known >= 0)
        return m_category->itemData(known).toInt();
    return name.isEmpty() ? -1 : m_store.AddCategory(name.toStdString());
}

void CLMBookmarkDialog::accept()
{
    CLMBookMark changed = m_bookmark;
    changed.SetName(m_name->text().trimmed().toStdString());
    changed.SetCategory(GetCategoryId());
    changed.SetText(m_notes->toPlainText().toStdString());
    // The store tells the user itself what went wrong.
    if (!m_store.UpdateBookmark(changed))
        return;
    m_bookmark = changed;
    CLMVistaDialog::accept();
}
