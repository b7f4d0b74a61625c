#include "libraryui/contents/SelectTopicDialog.h"

#include "books/Subjects.h"
#include "libraryui/contents/TOCTree.h"
#include "locations/InternalUrl.h"

#include <QFormLayout>
#include <QLineEdit>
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
    topic->setReadOnly(true);
    topic->setFocusPolicy(Qt::NoFocus);
    form()->addRow(tr("Topic"), topic);
    body()->addWidget(m_topics, 1);
    addOkCancel();
    setHelpTopic(508);

    connect(m_topics, &QTreeWidget::currentItemChanged, topic,
            [topic](const QTreeWidgetItem* item) { topic->setText(item ? item->text(0) : QString()); });
    connect(m_topics, &QTreeWidget::itemDoubleClicked, this, &CLMSelectTopicDialog::accept);
    m_topics->LoadBook(title, book.GetStructure());
    if (QTreeWidgetItem* const root = m_topics->topLevelItem(0)) {
        root->setExpanded(true);
        m_topics->setCurrentItem(root);
    }
    m_topics->setFocus();
    resize(480, 560);
}

void CLMSelectTopicDialog::accept()
{
    if (const QTreeWidgetItem* const item = m_topics->currentItem()) {
        const auto information = m_book.GetInformation();
        const std::int32_t key = CLMTOCTree::KeyOf(item);
        // What the reader writes himself keeps its keys, whatever he calls it.
        const bool isOwn = information->GetCategory() == ebcUserBooks;
        m_title = item->text(0);
        m_url = MakeBookUrl(information->GetBookId(), key,
                            isOwn ? std::string() : lm::subjectOf(*m_book.GetStructure(), key));
    }
    CLMVistaDialog::accept();
}
