#include "views/parallel/PassagesPage.h"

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
    connect(
        this, &QWebEngineView::loadFinished, this, [this] { CallPageScript("beginAnew"); }, Qt::SingleShotConnection);
    CLMHtmlView::Navigate(GetAddress());
}
