#include "views/BookWindow.h"

#include "core/GlobalObjects.h"
#include "kit/Theme.h"
#include "libraryui/UserBookTOCView.h"
#include "views/HtmlEditorPane.h"

#include <QSplitter>
#include <QToolBar>
#include <QVBoxLayout>

using namespace lm;

BookWindow::BookWindow(CLMBookCache& books)
    : m_view(new CLMView(books))
    , m_contents(new CLMUserBookTOCView)
    , m_toolBar(new QToolBar)
    , m_panes(new QSplitter)
    , m_reading(new QSplitter(Qt::Vertical))
{
    m_reading->setHandleWidth(1);
    m_reading->addWidget(m_view);
    m_panes->setHandleWidth(1);
    m_panes->addWidget(m_contents);
    m_panes->addWidget(m_reading);
    m_panes->setStretchFactor(1, 1);
    connect(m_panes, &QSplitter::splitterMoved, this, [this](int position) { m_contentsWidth = position; });
    m_toolBar->setIconSize({look::smallIcon, look::smallIcon});

    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(m_toolBar);
    layout->addWidget(m_panes, 1);
    setFocusProxy(m_view);

    connect(m_view, &CLMView::bookChanged, this, &BookWindow::loadContents);
    connect(m_view, &CLMView::sectionChanged, this, &BookWindow::followReader);
}

void BookWindow::SetTOCVisible(bool visible)
{
    m_isTOCVisible = visible;
    m_contents->setVisible(visible);
    followReader();
}

void BookWindow::SetNotesVisible(bool visible)
{
    if (std::exchange(m_areNotesVisible, visible) == visible)
        return;
    if (m_notes)
        m_notes->setVisible(visible);
    else if (m_view->url().isEmpty() || m_view->page()->isLoading()) // the text comes first
        connect(m_view, &CLMView::loadFinished, this, &BookWindow::makeNotes, Qt::SingleShotConnection);
    else
        makeNotes();
}

void BookWindow::makeNotes()
{
    lmnotes::CNotesManager* const notes = LM::CLMGlobalObjects::Get()->m_notes.get();
    if (m_notes || !m_areNotesVisible || !notes)
        return;
    m_notes = new CLMHtmlEditorPane(*notes);
    m_reading->addWidget(m_notes);
    m_reading->setStretchFactor(0, 1);
    m_reading->setSizes({height() * 2 / 3, height() / 3});
    emit notesMade();
}

void BookWindow::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    followReader();
}

/// However narrow the window, most of it is for the page.
void BookWindow::resizeEvent(QResizeEvent* event)
{
    QWidget::resizeEvent(event);
    const int contents = std::min(m_contentsWidth, width() / 3);
    m_panes->setSizes({contents, width() - contents});
}

void BookWindow::loadContents()
{
    const CLMBookPtr& book = m_view->GetBook();
    if (!book) {
        m_contents->LoadBook({}, nullptr);
        return;
    }
    const CLMBookInformation& information = *book->GetInformation();
    if (CLMAnnotationStore* const notes = LM::CLMGlobalObjects::Get()->m_annotations.get())
        m_contents->MarkNotes(*notes, information.GetBookId());
    m_contents->SetSortChildren(information.GetCategory() == ebcUserBooks &&
                                information.GetSyncType() == SyncType::Word);
    m_contents->LoadBook(QString::fromStdString(information.GetTitle()), book->GetStructure());
}

/// Contents that nobody sees wait until they are shown.
void BookWindow::followReader()
{
    if (m_contents->isVisible())
        m_contents->SyncToSection(m_view->GetSection());
}
