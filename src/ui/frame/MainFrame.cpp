#include "frame/MainFrame.h"

#include "base/RecordArchive.h"
#include "core/AppPaths.h"
#include "core/UserArchive.h"
#include "libraryui/TOCTree.h"
#include "views/View.h"

#include <QAction>
#include <QLabel>
#include <QScreen>
#include <QSplitter>
#include <QToolBar>
#include <QVBoxLayout>

namespace
{

/// How the window was left.
struct Place {
    std::string address;
    QString geometry; ///< of the window, as Qt packs it, in Base64
    QString panes;    ///< the same of the splitter
};

template <class Archive>
void members(Archive& archive, Place& place)
{
    archive("address", place.address);
    archive("geometry", place.geometry);
    archive("panes", place.panes);
}

std::string placeEntry()
{
    return MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), "mainframe.xml");
}

Place readPlace()
{
    Place place;
    if (const CLMMemBufPtr text = ReadUserArchiveEntry(placeEntry()))
        lm::readRecord(text->bytes(), "MainFrame", place);
    return place;
}

QString pack(const QByteArray& state)
{
    return QString::fromLatin1(state.toBase64());
}

QByteArray unpack(const QString& state)
{
    return QByteArray::fromBase64(state.toLatin1());
}

/// The panes around the page are of the same paper, a shade darker.
const char* const paneStyle = R"(
    QMainWindow, CLMTOCTree, QToolBar { background: #f7f5f0; }
    QToolBar { border: none; border-bottom: 1px solid #e6e2d9; padding: 3px; spacing: 2px; }
    QToolBar QLabel { color: #4a453d; padding: 0 10px; }
    QToolButton { color: #4a453d; border: none; border-radius: 4px; padding: 2px 10px; font-size: 20px; }
    QToolButton:hover { background: #eae6dc; }
    QToolButton:disabled { color: #cfcabf; }
    QSplitter::handle { background: #e6e2d9; }
    CLMTOCTree { border: none; color: #4a453d; padding: 8px 0 8px 6px; outline: none; show-decoration-selected: 1; }
    CLMTOCTree::item { padding: 3px 2px; border: none; }
    CLMTOCTree::item:hover { background: #eeeae1; }
    CLMTOCTree::item:selected, CLMTOCTree::branch:selected { background: #e2dccd; color: #24211d; }
    QScrollBar:vertical { background: transparent; width: 12px; margin: 0; }
    QScrollBar::handle:vertical { background: #d3cec3; border-radius: 3px; margin: 3px; min-height: 32px; }
    QScrollBar::handle:vertical:hover { background: #b3ac9d; }
    QScrollBar::add-line, QScrollBar::sub-line, QScrollBar::add-page, QScrollBar::sub-page { background: none; height: 0; }
)";

} // namespace

std::string lm::lastAddress()
{
    return readPlace().address;
}

CMainFrame::CMainFrame(CLMView* view)
    : m_view(view)
    , m_contents(new CLMTOCTree)
    , m_splitter(new QSplitter)
    , m_place(new QLabel)
{
    setStyleSheet(paneStyle);
    auto* page = new QWidget;
    auto* layout = new QVBoxLayout(page);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(makePageBar());
    layout->addWidget(m_view, 1);

    m_splitter->addWidget(m_contents);
    m_splitter->addWidget(page);
    m_splitter->setStretchFactor(1, 1);
    m_splitter->setHandleWidth(1);
    m_splitter->setSizes({240, 860});
    setCentralWidget(m_splitter);

    connect(m_contents, &CLMTOCTree::sectionSelected, m_view, &CLMView::GoToSection);
    connect(m_view, &CLMView::bookChanged, this, &CMainFrame::showBook);
    connect(m_view, &CLMView::sectionChanged, this, &CMainFrame::showSection);
    connect(m_view, &CLMView::linkClicked, this,
            [this](const QString& address) { m_view->Open(address.toStdString()); });
    showBook();
    showSection();
    restorePlace();
    m_view->setFocus();
}

QWidget* CMainFrame::makePageBar()
{
    auto* bar = new QToolBar;
    const auto addPageAction = [&](const QString& arrow, const QString& name, QKeySequence key, void (CLMView::*go)()) {
        QAction* action = bar->addAction(arrow, m_view, go);
        action->setShortcut(key);
        action->setToolTip(QString("%1 (%2)").arg(name, key.toString(QKeySequence::NativeText)));
        return action;
    };
    m_previousPage = addPageAction("‹", tr("Previous Chapter"), Qt::CTRL | Qt::Key_PageUp, &CLMView::GoPrevPage);
    bar->addWidget(m_place);
    m_nextPage = addPageAction("›", tr("Next Chapter"), Qt::CTRL | Qt::Key_PageDown, &CLMView::GoNextPage);
    return bar;
}

void CMainFrame::showBook()
{
    const CLMBookPtr& book = m_view->GetBook();
    const QString title = book ? QString::fromStdString(book->GetInformation()->GetTitle()) : QString();
    m_contents->LoadBook(title, book ? book->GetStructure() : nullptr);
    m_contents->setVisible(book != nullptr);
}

void CMainFrame::showSection()
{
    const CLMBookPtr& book = m_view->GetBook();
    const QString section = m_view->GetSectionTitle();
    m_place->setText(section);
    QStringList title{section, book ? QString::fromStdString(book->GetInformation()->GetTitle()) : QString(),
                      "Lanternist"};
    title.removeAll({});
    setWindowTitle(title.join(" – "));
    m_previousPage->setEnabled(m_view->HasPreviousPage());
    m_nextPage->setEnabled(m_view->HasNextPage());
    m_contents->SyncToSection(m_view->GetSection());
}

void CMainFrame::restorePlace()
{
    const Place place = readPlace();
    if (!restoreGeometry(unpack(place.geometry)))
        resize(QSize(1100, 800).boundedTo(screen()->availableSize()));
    m_splitter->restoreState(unpack(place.panes));
}

void CMainFrame::closeEvent(QCloseEvent* event)
{
    const Place place{m_view->GetAddress(), pack(saveGeometry()), pack(m_splitter->saveState())};
    WriteUserArchiveEntry(placeEntry(), std::make_shared<CLMMemBuf>(lm::writeRecord("MainFrame", place)));
    QMainWindow::closeEvent(event);
}
