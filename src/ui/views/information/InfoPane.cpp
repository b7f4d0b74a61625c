#include "views/information/InfoPane.h"

#include "base/RecordArchive.h"
#include "books/sounds/Pronunciation.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "core/UserArchive.h"
#include "kit/Icons.h"
#include "kit/ShellOpen.h"
#include "kit/TaskDialog.h"
#include "locations/InternalUrl.h"
#include "locations/LinkInfo.h"
#include "markup/PageFrames.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "views/BookSearch.h"
#include "web/HtmlCtrl.h"

#include <QHBoxLayout>
#include <QSignalBlocker>
#include <QTabBar>
#include <QTimer>
#include <QToolButton>
#include <QUrl>

#include <algorithm>

namespace
{

/// What is kept until the next start.
struct LastPlace {
    std::string url;
};

template <class Archive>
void members(Archive& archive, LastPlace& place)
{
    archive("m_strLocationUrl", place.url);
}

constexpr const char* recordName = "location";

std::string entryName()
{
    return MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), QStringLiteral("info.window.xml"));
}

const LM::CLMGlobalObjects& services()
{
    return *LM::CLMGlobalObjects::Get();
}

class InfoPage : public CLMHtmlCtrl
{
public:
    std::string GetPronounceUrl(const std::string& word) override
    {
        return services().m_pronunciations->GetPronounceLink(word);
    }
};

} // namespace

CLMInfoPane::CLMInfoPane(lm::MainWindow& window)
    : m_window(window)
    , m_tabBar(new QTabBar)
    , m_page(new InfoPage)
{
    m_tabBar->setExpanding(false);
    m_tabBar->setDrawBase(false);
    m_tabBar->setUsesScrollButtons(true);

    auto* const top = new QHBoxLayout;
    top->setSpacing(0);
    top->addWidget(m_tabBar, 1);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addLayout(top);
    layout->addWidget(m_page, 1);
    addButtons(*top);

    connect(m_tabBar, &QTabBar::currentChanged, this, &CLMInfoPane::showTab);
    connect(m_page, &CLMHtmlView::linkClicked, this, &CLMInfoPane::followLink);
    connect(m_page, &CLMHtmlCtrl::wordCommandChosen, this, &CLMInfoPane::runWordCommand);
    // Whoever opened the pane to show something does so first.
    QTimer::singleShot(0, this, &CLMInfoPane::restore);
}

CLMInfoPane::~CLMInfoPane()
{
    if (!m_url.empty())
        WriteUserArchiveEntry(entryName(), lm::writeRecord(recordName, LastPlace{m_url}).toStdString());
}

void CLMInfoPane::addButtons(QHBoxLayout& row)
{
    const auto add = [&](const char* icon, const QString& text) {
        auto* const button = new QToolButton;
        button->setIcon(lm::icon(icon));
        button->setToolTip(text);
        button->setAccessibleName(text);
        button->setAutoRaise(true);
        row.addWidget(button);
        return button;
    };
    connect(add("refresh", tr("Refresh")), &QToolButton::clicked, m_page, &QWebEngineView::reload);

    QToolButton* const dock = add("undock", tr("Dock/Undock window"));
    dock->setObjectName(QStringLiteral("dockButton"));
    dock->setCheckable(true);
    dock->setChecked(isDocked());
    connect(dock, &QToolButton::clicked, this, &CLMInfoPane::toggleDocked);
    connect(m_window.pane(paneId), &QDockWidget::topLevelChanged, dock,
            [dock](bool isFloating) { dock->setChecked(!isFloating); });
}

void CLMInfoPane::restore()
{
    if (!m_url.empty())
        return;
    LastPlace last;
    if (const auto text = ReadUserArchiveText(entryName()))
        lm::readRecord(*text, recordName, last);
    if (!ShowLocationUrl(last.url))
        m_page->ShowLocation(lm::makeMessagePage(
            tr("Nothing looked up yet"), tr("What you look up in a text is explained here, out of all your books.")));
}

bool CLMInfoPane::ShowLocationUrl(const std::string& url)
{
    const CLMLocationPtr location = CreateLocationFromUrl(url);
    if (!location)
        return false;
    InfoTabs found = BuildInfoTabs(*location, *services().m_library, *services().m_bookCache);
    if (found.tabs.empty())
        return false;
    m_url = url;
    m_tabs = std::move(found.tabs);
    const QString title = GetInfoTitle(*location, *services().m_bookMap);
    m_window.pane(paneId)->setWindowTitle(title.isEmpty() ? tr("Quick Information") : title);

    const int shown = findShownTab();
    {
        const QSignalBlocker blocker(m_tabBar);
        while (m_tabBar->count())
            m_tabBar->removeTab(m_tabBar->count() - 1);
        for (const TabLocation& tab : m_tabs)
            m_tabBar->addTab(QString(tab.name).replace(u'&', QStringLiteral("&&")));
        m_tabBar->setCurrentIndex(shown < 0 ? found.defaultIndex : shown);
    }
    showTab(m_tabBar->currentIndex());
    return true;
}

/// The user stays with a book from place to place; -1 when it has nothing about this one.
int CLMInfoPane::findShownTab() const
{
    const auto found = std::ranges::find_if(
        m_tabs, [this](const TabLocation& tab) { return tab.name == m_shown.name && tab.book == m_shown.book; });
    return found == m_tabs.end() ? -1 : int(found - m_tabs.begin());
}

void CLMInfoPane::showTab(int index)
{
    if (index < 0)
        return;
    m_shown = m_tabs[index];
    QStringList dictionaries;
    for (const auto& dictionary : CLMSettings::Instance()->m_webdefine.m_dictionaries)
        dictionaries += dictionary.title;
    m_page->SetWebDictionaries(dictionaries);
    m_page->Navigate(m_shown.location->GetURL());
}

void CLMInfoPane::followLink(const QString& address)
{
    const std::string link = address.toStdString();
    const std::string url = ConvertBookLinkToUrl(link, m_shown.book).value_or(link);
    if (!ShowLocationUrl(url))
        ShellOpen(QString::fromStdString(url));
}

void CLMInfoPane::runWordCommand(int command, const QString& word)
{
    if (command == CLMHtmlCtrl::searchForCommand) {
        lm::SearchWord(word, lm::GetDefaultBible());
        return;
    }
    if (command == CLMHtmlCtrl::quickDefineCommand) {
        m_window.ShowQuickDefine(QCursor::pos(), MakeQuickDefineUrl(word.toStdString()));
        return;
    }
    if (command == CLMHtmlCtrl::pronounceCommand) {
        if (const CLMMemBufPtr recording = services().m_pronunciations->GetWave(word.toStdString()))
            PlayPronunciation(recording, [](const QString& reason) {
                ShowMessageTaskDialog(lm::MainWindow::get(), reason, tr("Pronounce"));
            });
        return;
    }
    const auto& dictionaries = CLMSettings::Instance()->m_webdefine.m_dictionaries;
    const int number = command - CLMHtmlCtrl::firstWebDefineCommand;
    if (number >= 0 && number < int(dictionaries.size()))
        ShellOpen(QString::fromStdString(dictionaries[number].urlpattern)
                      .replace(QStringLiteral("%term%"), QString::fromUtf8(QUrl::toPercentEncoding(word))));
}

bool CLMInfoPane::isDocked() const
{
    return !m_window.pane(paneId)->isFloating();
}

void CLMInfoPane::toggleDocked()
{
    const QDockWidget* const dock = m_window.pane(paneId);
    if (isDocked())
        m_window.floatPane(paneId, QRect(dock->mapToGlobal(QPoint()), dock->size()));
    else
        m_window.dockPane(paneId, Qt::RightDockWidgetArea);
}

void lm::addInformationPane(MainWindow& window)
{
    window.addPane({.id = CLMInfoPane::paneId,
                    .title = CLMInfoPane::tr("Quick Information"),
                    .create = [&window] { return new CLMInfoPane(window); },
                    .commands = {lm::informationCommand, lm::informationBox},
                    .area = Qt::RightDockWidgetArea});
}
