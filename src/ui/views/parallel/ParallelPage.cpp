/*
 * Loads an address at once when the page is visible, otherwise keeps the latest one until
 * showEvent first reveals it.
 */
#include "views/parallel/ParallelPage.h"

using namespace lm;

void ParallelPage::Navigate(const std::string& url)
{
    m_address = url;
    m_isWaiting = !isVisible();
    if (!m_isWaiting)
        Load(url);
}

void ParallelPage::Renew()
{
    if (!m_isWaiting)
        reload();
}

void ParallelPage::showEvent(QShowEvent* event)
{
    CLMHtmlView::showEvent(event);
    if (std::exchange(m_isWaiting, false))
        Load(m_address);
}
