/*
 * Shows pages from outside in a web view, with a notice and a progress bar above it. The view
 * finds text, passes on context menus and new windows, and reloads a page that broke down, unless
 * the same one did so the time before. OnlineWindow listens to the view's signals: each change of
 * loading sets the bar, the Escape shortcut, the waiting timer and the address that the notice's
 * buttons use. Every text for the reader goes through tell(), which reads that address, so it has
 * to be set first.
 */
#include "views/online/OnlineView.h"

#include "kit/Icons.h"
#include "kit/ScreenReader.h"
#include "kit/ShellOpen.h"
#include "kit/Sign.h"
#include "kit/Theme.h"
#include "shell/MainWindow.h"
#include "views/Menus.h"
#include "web/OutsidePage.h"

#include <QContextMenuEvent>
#include <QHBoxLayout>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QShortcut>
#include <QWebEngineDownloadRequest>
#include <QWebEngineFindTextResult>
#include <QWebEngineLoadingInfo>
#include <QWebEngineProfile>

using namespace lm;

// The cast holds because the function given to the base makes an OutsidePage and nothing else.
CLMSimpleOnlineView::CLMSimpleOnlineView(QWidget* parent)
    : ParallelPage(parent, [](CLMHtmlView& view) -> HtmlPage* { return new OutsidePage(view, &view); })
    , m_page(static_cast<OutsidePage*>(page()))
{
}

std::string CLMSimpleOnlineView::GetPlace() const
{
    // Until a page has come, url() may be empty or still that of the page before, so the address
    // asked for is given instead.
    return IsWaiting() || url().isEmpty() ? GetAddress() : GetURL();
}

void CLMSimpleOnlineView::CopySelection()
{
    m_page->CopySelection();
}

void CLMSimpleOnlineView::FindNext(const QString& text, bool matchCase)
{
    // The engine answers later, when the caller's string may be gone; so the text is captured as a
    // copy.
    const auto tell = [text](const QWebEngineFindTextResult& found) {
        if (found.numberOfMatches() == 0)
            sayInStatusBar(*MainWindow::get(), tr("\"%1\" isn't in this text").arg(text));
    };
    // Empty flags search forward and take large and small letters as the same.
    findText(text, matchCase ? QWebEnginePage::FindCaseSensitively : QWebEnginePage::FindFlags(), tell);
}

void CLMSimpleOnlineView::LoadAgain()
{
    // The exchange stores the present address and gives back the one stored before. If page A
    // breaks down, A is stored and loaded again; if A is also the next to break down, the two are
    // equal and brokeDown() is sent, which keeps a page from being reloaded without end. If B
    // breaks down in between, A gets another try.
    if (std::exchange(m_broken, url()) == url())
        emit brokeDown();
    else
        reload();
}

void CLMSimpleOnlineView::contextMenuEvent(QContextMenuEvent* event)
{
    // The hit is looked up first and the menu asked for in the callback. The position is copied,
    // as the event doesn't outlive this method.
    if (const QWebEngineContextMenuRequest* const request = lastContextMenuRequest())
        m_page->FindHit(*request, [this, position = event->globalPos()] { emit contextMenuRequested(position); });
}

QWebEngineView* CLMSimpleOnlineView::createWindow(QWebEnginePage::WebWindowType)
{
    // Null tells the engine that no window is opened, which is also the answer as long as
    // SetWindowMaker() hasn't been called.
    return m_makeWindow ? m_makeWindow() : nullptr;
}

namespace lm
{

OnlineWindow::OnlineWindow()
    : m_page(new CLMSimpleOnlineView)
    , m_problem(new QLabel)
    , m_notice(makeNotice())
    , m_progress(new QProgressBar)
{
    m_progress->setObjectName(QStringLiteral("pageProgress"));
    m_progress->setTextVisible(false);
    m_progress->setFixedHeight(look::tight / 2);
    // Else the page would jump whenever one loads.
    QSizePolicy place = m_progress->sizePolicy();
    place.setRetainSizeWhenHidden(true);
    m_progress->setSizePolicy(place);
    m_progress->hide();
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(m_progress);
    layout->addWidget(m_notice);
    layout->addWidget(m_page, 1);
    setFocusProxy(m_page);

    // The page keeps its keys to itself, all but those of shortcuts.
    auto* const escape = new QShortcut(Qt::Key_Escape, this, m_page, [this] { m_page->stop(); });
    // The focus is mostly in a child that the engine puts into the view, so the shortcut has to
    // hold for children, too.
    escape->setContext(Qt::WidgetWithChildrenShortcut);
    // Enabled just while a page loads; at other times Escape is left to the page.
    escape->setEnabled(false);

    // A server that doesn't answer yet is shown, too.
    static constexpr int beginning = 10;
    // Never below the beginning: 0 and 7 both show as 10, while 37 shows as 37. So a value of 10
    // means that hardly anything has come, which the timer below relies on.
    connect(m_page, &QWebEngineView::loadProgress, m_progress,
            [this](int percent) { m_progress->setValue(std::max(percent, beginning)); });
    m_patience.setSingleShot(true);
    m_patience.setInterval(std::chrono::seconds(10));
    connect(&m_patience, &QTimer::timeout, this, [this] {
        // A page that has got beyond the beginning is on its way, and nothing is said.
        if (m_progress->value() == beginning)
            tell(tr("The server has not answered yet. The page comes as soon as it does. Escape stops the waiting."));
    });
    connect(m_page, &CLMSimpleOnlineView::brokeDown, this, [this] {
        m_progress->hide();
        m_patience.stop();
        // Try Again is to load the page that broke down, so this stands before tell().
        m_wanted = m_page->url();
        tell(tr("This page has broken down again. It may need more memory than there is."));
    });
    // The engine gives up such pages in silence, and says so after this.
    connect(m_page->page()->profile(), &QWebEngineProfile::downloadRequested, this,
            [this](const QWebEngineDownloadRequest* file) {
                // The signal belongs to the profile, which other pages may share; their files are
                // no matter of this window.
                if (file->page() != m_page->page())
                    return;
                // Put off until the event loop runs again, since the handler of loadingChanged
                // below sets the notice anew and would take this text away. The address is copied,
                // as the request may be gone by then.
                QTimer::singleShot(0, this, [this, url = file->url()] {
                    m_wanted = url;
                    tell(tr("This is no page but a file to be stored, which a browser does."));
                });
            });
    connect(m_page->page(), &QWebEnginePage::loadingChanged, this,
            [this, escape](const QWebEngineLoadingInfo& loading) {
                const auto status = loading.status();
                const bool isLoading = status == QWebEngineLoadingInfo::LoadStartedStatus;
                m_progress->setVisible(isLoading);
                escape->setEnabled(isLoading);
                // Set before tell(), which decides by it whether the browser is offered.
                m_wanted = loading.url();
                if (isLoading)
                    m_progress->setValue(beginning);
                isLoading ? m_patience.start() : m_patience.stop();
                // Any status but a failure gives an empty text. So a new start, a success or a
                // stop by Escape takes the old notice away, that of the waiting included.
                tell(status == QWebEngineLoadingInfo::LoadFailedStatus ? explainFailure(loading) : QString());
            });
}

// Called while the members are being initialized. It needs m_problem and sets m_outside, so both
// have to stay declared before m_notice in the class.
QWidget* OnlineWindow::makeNotice()
{
    auto* const notice = new QWidget;
    auto* const sign = new Sign(look::largeIcon);
    sign->setIcon(QStringLiteral("warning"));
    // Signs that look like markup are shown as they are.
    m_problem->setTextFormat(Qt::PlainText);
    m_problem->setWordWrap(true);
    m_problem->setTextInteractionFlags(Qt::TextSelectableByMouse);
    auto* const again = new QPushButton(tr("&Try Again"));
    // The address is read at the click, not when the button is made, so it is that of the last
    // attempt.
    connect(again, &QPushButton::clicked, this, [this] { m_page->load(m_wanted); });
    m_outside = new QPushButton(tr("Open in B&rowser"));
    connect(m_outside, &QPushButton::clicked, this, [this] { ShellOpen(m_wanted.toString()); });

    auto* const layout = new QHBoxLayout(notice);
    layout->setContentsMargins(look::margin, look::gap, look::margin, look::gap);
    layout->setSpacing(look::gap);
    layout->addWidget(sign);
    layout->addWidget(m_problem, 1);
    layout->addWidget(again);
    layout->addWidget(m_outside);
    notice->hide();
    return notice;
}

void OnlineWindow::tell(const QString& problem)
{
    m_problem->setText(problem);
    m_outside->setVisible(isOutsideAddress(m_wanted.toString()));
    m_notice->setVisible(!problem.isEmpty());
    // The label is visible only if the notice and the window around it are. So this comes after
    // setVisible(), and a screen reader hears nothing of a window that is hidden or of an empty
    // text.
    if (m_problem->isVisible())
        sayNow(*m_problem);
}

} // namespace lm
