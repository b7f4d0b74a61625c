/*
 * Shows one page at a time out of a row of tabs and keeps the reader's book in front when the tabs
 * change. New tabs come in through setTabs or updateTabs; both refill the bar with fillTabBar,
 * which picks the front tab, and load its page with showTab. Two memories steer the pick:
 * m_chosen, the book whose tab the reader took, and m_shown, the tab that was loaded last. Links
 * and word commands of the page are passed on from here.
 */
#include "views/information/TabbedPage.h"

#include "books/sounds/Pronunciation.h"
#include "core/GlobalObjects.h"
#include "libraryui/SpokenWords.h"
#include "libraryui/WebProviders.h"
#include "locations/InternalUrl.h"
#include "locations/LinkInfo.h"
#include "markup/PageFrames.h"
#include "shell/MainWindow.h"
#include "views/BookSearch.h"
#include "views/panes/PaneButtons.h"
#include "web/HtmlCtrl.h"

#include <QHBoxLayout>
#include <QSignalBlocker>
#include <QTabBar>

#include <algorithm>

using LM::services;

namespace lm
{

namespace
{

class InfoPage : public CLMHtmlCtrl
{
public:
    std::string GetPronounceUrl(const std::string& word) override
    {
        return services().m_pronunciations->GetPronounceLink(word);
    }
};

} // namespace

TabbedPage::TabbedPage(MainWindow& window, int paneId)
    : m_tabBar(new QTabBar)
    , m_buttons(new QHBoxLayout)
    , m_page(new InfoPage)
{
    setAttribute(Qt::WA_StyledBackground); // behind the tabs
    m_tabBar->setExpanding(false);
    m_tabBar->setUsesScrollButtons(true);

    auto* const top = new QHBoxLayout;
    top->setSpacing(0);
    top->addWidget(m_tabBar, 1);
    top->addLayout(m_buttons);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addLayout(top);
    layout->addWidget(m_page, 1);
    setFocusProxy(m_page);
    connect(addButton("refresh", tr("Refresh")), &QToolButton::clicked, m_page, &QWebEngineView::reload);
    m_buttons->addWidget(makeDockButton(window, paneId));

    // Only a change by the reader arrives here, as fillTabBar blocks the signal. showTab has to
    // run first, because it sets the m_shown that the choice is read from.
    connect(m_tabBar, &QTabBar::currentChanged, this, [this](int index) {
        showTab(index);
        m_chosen = m_shown.book;
        emit bookChosen(m_chosen);
    });
    connect(m_page, &CLMHtmlView::linkClicked, this, [this](const QString& address) {
        const std::string link = address.toStdString();
        // The book of the shown tab is needed to make sense of the book's own links; what can't be
        // converted goes out unchanged.
        emit linkClicked(ConvertBookLinkToUrl(link, m_shown.book).value_or(link));
    });
    connect(m_page, &CLMHtmlCtrl::wordCommandChosen, this, &TabbedPage::runWordCommand);
}

QToolButton* TabbedPage::addButton(const char* icon, const QString& text)
{
    QToolButton* const button = makePaneButton(icon, text);
    // Each new button goes to the left of the earlier ones, so the dock button stays at the right
    // end.
    m_buttons->insertWidget(0, button);
    return button;
}

void TabbedPage::setTabs(std::vector<TabLocation> tabs, std::optional<int> defaultIndex)
{
    fillTabBar(std::move(tabs), defaultIndex);
    showTab(m_tabBar->currentIndex());
}

void TabbedPage::updateTabs(std::vector<TabLocation> tabs)
{
    fillTabBar(std::move(tabs), {});
    const int front = m_tabBar->currentIndex();
    // Loading the same address again would lose the place the reader scrolled to. After
    // showMessage there is no location, so the page is loaded in any case.
    if (front >= 0 && !(m_shown.location && m_shown.location->GetURL() == m_tabs[front].location->GetURL()))
        showTab(front);
}

void TabbedPage::fillTabBar(std::vector<TabLocation> tabs, std::optional<int> defaultIndex)
{
    m_tabs = std::move(tabs);
    // The chosen book comes first, then the default index, then the book shown last, then the
    // first tab. With tabs of the books 3 and 5, 7 chosen, 5 shown and no default, the front is 1.
    int front = findTab(m_chosen);
    if (front < 0)
        front = defaultIndex.value_or(std::max(findTab(m_shown.book), 0));
    {
        // Emptying and filling the bar changes its current tab several times. Each change would
        // load a page and pass for a choice of the reader.
        const QSignalBlocker blocker(m_tabBar);
        // A single long name needs no buttons to scroll to its end.
        m_tabBar->setElideMode(m_tabs.size() == 1 ? Qt::ElideRight : Qt::ElideNone);
        while (m_tabBar->count())
            m_tabBar->removeTab(m_tabBar->count() - 1);
        for (const TabLocation& tab : m_tabs)
            m_tabBar->addTab(QString(tab.name).replace(u'&', QStringLiteral("&&")));
        m_tabBar->setCurrentIndex(front);
    }
}

void TabbedPage::showMessage(const QString& title, const QString& text)
{
    setTabs({});
    // Without tabs, setTabs leaves m_shown alone. Only the location is dropped, so that the next
    // update loads its page; the book stays as a fallback for the front tab.
    m_shown.location = nullptr;
    m_page->ShowLocation(makeMessagePage(title, text));
}

void TabbedPage::readPage()
{
    m_page->SayNextPage();
}

/// -1 when the book has nothing about this place.
int TabbedPage::findTab(BookId book) const
{
    // Book 0 stands for no book, so it is never found, even where a tab without a book carries it.
    const auto found = std::ranges::find(m_tabs, book, &TabLocation::book);
    return !book || found == m_tabs.end() ? -1 : int(found - m_tabs.begin());
}

void TabbedPage::showTab(int index)
{
    if (index < 0)
        return;
    m_shown = m_tabs[index];
    m_page->SetWebDictionaries(GetQuickDefineTitles());
    m_page->Navigate(m_shown.location->GetURL());
}

void TabbedPage::runWordCommand(int command, const QString& word)
{
    if (command == CLMHtmlCtrl::searchForCommand) {
        SearchWord(word, GetDefaultBible());
        return;
    }
    if (command == CLMHtmlCtrl::quickDefineCommand) {
        MainWindow::get()->ShowQuickDefine(QCursor::pos(), MakeQuickDefineUrl(word.toStdString()));
        return;
    }
    if (command == CLMHtmlCtrl::pronounceCommand) {
        Pronounce(word);
        return;
    }
    // Any other number is handed on as it is, together with the word.
    QuickDefineTerm(word, command);
}

} // namespace lm
