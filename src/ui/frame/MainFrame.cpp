#include "frame/MainFrame.h"

#include "base/RecordArchive.h"
#include "core/AppPaths.h"
#include "core/UserArchive.h"
#include "kit/Icons.h"
#include "kit/ShellOpen.h"
#include "libraryui/TOCTree.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "views/InfoPopup.h"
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

} // namespace

std::string lm::lastAddress()
{
    return readPlace().address;
}

CMainFrame::CMainFrame(CLMView* view, FindBook findBook)
    : m_view(view)
    , m_findBook(std::move(findBook))
    , m_contents(new CLMTOCTree)
    , m_splitter(new QSplitter)
    , m_place(new QLabel)
{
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
    connect(m_view, &CLMView::linkClicked, this, &CMainFrame::followLink);
    showBook();
    showSection();
    restorePlace();
    m_view->setFocus();
}

QWidget* CMainFrame::makePageBar()
{
    auto* bar = new QToolBar;
    const auto addPageAction = [&](const QString& icon, const QString& name, QKeySequence key, void (CLMView::*go)()) {
        QAction* action = bar->addAction(lm::icon(icon), name, m_view, go);
        action->setShortcut(key);
        action->setToolTip(QString("%1 (%2)").arg(name, key.toString(QKeySequence::NativeText)));
        return action;
    };
    m_previousPage =
        addPageAction("chapter-previous", tr("Previous Chapter"), Qt::CTRL | Qt::Key_PageUp, &CLMView::GoPrevPage);
    bar->addWidget(m_place);
    m_nextPage = addPageAction("chapter-next", tr("Next Chapter"), Qt::CTRL | Qt::Key_PageDown, &CLMView::GoNextPage);
    return bar;
}

/// Within the book a link leads to its place; what lies in other books, and footnotes, show beside the pointer.
void CMainFrame::followLink(const QString& address)
{
    const std::string url = m_view->GetLinkTarget(address.toStdString());
    const CLMLocationPtr location = CreateLocationFromUrl(url);
    const auto* place = dynamic_cast<const CLMBookLocation*>(location.get());
    if (dynamic_cast<const CLMInternetLocation*>(location.get())) {
        ShellOpen(QString::fromStdString(url));
    } else if (place && m_view->GetBook() && m_view->GetBook()->CanDisplay(*place)) {
        m_view->Open(url);
    } else if (place) {
        const CLMBookPtr book = m_findBook(*place);
        const auto key = book ? book->GetStructure()->FindKey(*place->GetReference(), false) : std::nullopt;
        if (key)
            showBesidePointer(MakeBookUrl(book->GetInformation()->GetBookId(), *key, {}, CLMSimpleContent()));
    } else if (dynamic_cast<const CLMGlossaryLocation*>(location.get())) {
        showBesidePointer(url);
    }
}

void CMainFrame::showBesidePointer(const std::string& url)
{
    if (!m_popup) {
        m_popup = new InfoPopup(this);
        connect(m_popup, &InfoPopup::linkClicked, this, &CMainFrame::followLink);
    }
    m_popup->Show(QCursor::pos(), url);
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
