/*
 * Shows a book's contents as a tree and, on OK or a double click, keeps the title and lasting
 * address of the current section for the caller. The root is current from the start, so OK without
 * a further choice means the root.
 */
#include "libraryui/contents/SelectTopicDialog.h"

#include "books/Subjects.h"
#include "libraryui/contents/TOCTree.h"

#include <QFormLayout>
#include <QLineEdit>
#include <QTreeWidgetItemIterator>
#include <QVBoxLayout>

CLMSelectTopicDialog::CLMSelectTopicDialog(const CLMBook& book, QWidget* parent)
    : CLMVistaDialog(parent)
    , m_book(book)
    , m_topics(new CLMTOCTree)
{
    const QString title = QString::fromStdString(book.GetInformation()->GetTitle());
    setWindowTitle(tr("Select Topic"));
    SetMainInstruction(title);
    SetMainIcon(QStringLiteral("topics"));
    auto* const topic = new QLineEdit;
    topic->setEnabled(false); // it is chosen below
    form()->addRow(tr("Topic"), topic);
    body()->addWidget(m_topics, 1);
    addOkCancel();
    setHelpTopic(508);

    // Connected before the book is loaded, so that the field also gets the title of the root made
    // current below.
    connect(m_topics, &QTreeWidget::currentItemChanged, topic,
            [topic](const QTreeWidgetItem* item) { topic->setText(item ? item->text(0) : QString()); });
    connect(m_topics, &QTreeWidget::itemDoubleClicked, this, &CLMSelectTopicDialog::accept);
    m_topics->LoadBook(title, book.GetStructure());
    if (QTreeWidgetItem* const root = m_topics->topLevelItem(0)) {
        root->setExpanded(true);
        m_topics->setCurrentItem(root);
    }
    // What the reader wrote himself is not much, and his typing finds what is open.
    if (book.GetInformation()->GetCategory() == ebcUserBooks)
        for (QTreeWidgetItemIterator item(m_topics); *item; ++item)
            (*item)->setExpanded(true);
    m_topics->setFocus();
    resize(480, 560);
}

void CLMSelectTopicDialog::accept()
{
    // Without a current item, title and address stay as they were. The book is used here once
    // more, so it has to outlive the dialog.
    if (const QTreeWidgetItem* const item = m_topics->currentItem()) {
        m_title = item->text(0);
        m_url = lm::lastingAddress(m_book, CLMTOCTree::KeyOf(item));
    }
    CLMVistaDialog::accept();
}
