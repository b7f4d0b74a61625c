/*
 * Keeps the way through passages, where one that nobody saw is replaced instead of added, and
 * empties the reading place at each change.
 */
#include "views/parallel/PassagesPage.h"

#include "shell/CommandIds.h"
#include "shell/MainWindow.h"

void lm::PassagesPage::Navigate(const std::string& url)
{
    if (IsWaiting())
        m_way.Correct(url); // nobody saw the passage before
    else
        m_way.GoOn(url);
    m_place.Set({});
    ParallelPage::Navigate(url);
}

void lm::PassagesPage::Rearrange()
{
    m_place.Set({});
    if (IsWaiting())
        return;
    // Connected before the load and for one time, so later loads don't begin anew.
    connect(
        this, &QWebEngineView::loadFinished, this, [this] { CallPageScript("beginAnew"); }, Qt::SingleShotConnection);
    CLMHtmlView::Navigate(GetAddress());
}

void lm::PassagesPage::GoNextPage()
{
    MainWindow::get()->commands().run(nextSectionCommand);
}

void lm::PassagesPage::GoPrevPage()
{
    MainWindow::get()->commands().run(previousSectionCommand);
}
