#include "views/online/OnlineView.h"

#include "kit/Icons.h"
#include "kit/ShellOpen.h"
#include "kit/Theme.h"
#include "views/Menus.h"
#include "web/OutsidePage.h"

#include <QContextMenuEvent>
#include <QHBoxLayout>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QWebEngineLoadingInfo>

using namespace lm;

CLMSimpleOnlineView::CLMSimpleOnlineView(QWidget* parent)
    : ParallelPage(parent, [](CLMHtmlView& view) -> HtmlPage* { return new OutsidePage(view, &view); })
    , m_page(static_cast<OutsidePage*>(page()))
{
}

std::string CLMSimpleOnlineView::GetPlace() const
{
    return IsWaiting() || url().isEmpty() ? GetAddress() : GetURL();
}

void CLMSimpleOnlineView::CopySelection()
{
    m_page->CopySelection();
}

void CLMSimpleOnlineView::contextMenuEvent(QContextMenuEvent* event)
{
    if (const QWebEngineContextMenuRequest* const request = lastContextMenuRequest())
        m_page->FindHit(*request, [this, position = event->globalPos()] { emit contextMenuRequested(position); });
}

QWebEngineView* CLMSimpleOnlineView::createWindow(QWebEnginePage::WebWindowType)
{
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

    connect(m_page, &QWebEngineView::loadProgress, m_progress, &QProgressBar::setValue);
    connect(m_page->page(), &QWebEnginePage::loadingChanged, this, [this](const QWebEngineLoadingInfo& loading) {
        const auto status = loading.status();
        m_progress->setVisible(status == QWebEngineLoadingInfo::LoadStartedStatus);
        m_wanted = loading.url();
        tell(status == QWebEngineLoadingInfo::LoadFailedStatus ? explainFailure(loading) : QString());
    });
}

QWidget* OnlineWindow::makeNotice()
{
    auto* const notice = new QWidget;
    auto* const sign = new QLabel;
    sign->setPixmap(icon(QStringLiteral("warning")).pixmap(look::largeIcon));
    m_problem->setTextFormat(Qt::PlainText);
    m_problem->setWordWrap(true);
    m_problem->setTextInteractionFlags(Qt::TextSelectableByMouse);
    auto* const again = new QPushButton(tr("&Try Again"));
    connect(again, &QPushButton::clicked, this, [this] { m_page->load(m_wanted); });
    m_outside = new QPushButton(tr("Open in &Browser"));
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
}

/// As in any browser.
void OnlineWindow::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Escape && m_progress->isVisible())
        m_page->stop();
    else
        QWidget::keyPressEvent(event);
}

} // namespace lm
