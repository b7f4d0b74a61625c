/*
 * Shows what the user's books say about a location, in tabs, with a way back and a memory of the
 * last place. Lookups, links, the back button and the restored place all go through
 * ShowLocationUrl(), which changes the pane only if there is something to show. The constructor
 * puts off restore(), and the destructor stores the last url for the next start.
 */
#include "views/information/InfoPane.h"

#include "base/RecordArchive.h"
#include "books/DefaultBooks.h"
#include "core/GlobalObjects.h"
#include "core/UserArchive.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "views/Links.h"
#include "views/information/TabbedPage.h"

#include <QApplication>
#include <QKeyEvent>
#include <QTimer>
#include <QToolButton>
#include <QVBoxLayout>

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

} // namespace

CLMInfoPane::CLMInfoPane(lm::MainWindow& window)
    : m_window(window)
    , m_page(new lm::TabbedPage(window, paneId))
    , m_back(m_page->addButton("back", tr("Back")))
{
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_page);
    setFocusProxy(m_page);
    m_back->setEnabled(false);
    // A shortcut reaches its action as an event, so a filter on the action sees the key before the
    // window's command runs.
    if (QAction* const back = window.commands().action(lm::backCommand))
        back->installEventFilter(this);
    connect(m_back, &QToolButton::clicked, this, [this] { ShowLocationUrl(m_way.Step(-1)); });
    connect(m_page, &lm::TabbedPage::linkClicked, this, [this](const std::string& url) {
        // What the pane has no tabs for is opened as an ordinary link.
        if (!ShowLocationUrl(url))
            OpenUrl(url);
    });
    // Whoever opened the pane to show something does so first.
    QTimer::singleShot(0, this, &CLMInfoPane::restore);
}

CLMInfoPane::~CLMInfoPane()
{
    const lm::StoredSoon soon;
    // If nothing was shown, the stored entry stays as it is. If the last lookup had no real find,
    // an empty url replaces it.
    if (!m_url.empty())
        WriteUserArchiveEntry(entryName(),
                              lm::writeRecord(recordName, LastPlace{m_isFound ? m_url : ""}).toStdString());
}

/// The key of the window's command is for what he is reading here.
bool CLMInfoPane::eventFilter(QObject* command, QEvent* event)
{
    // With the focus elsewhere, the key goes on to the window's command. Inside the pane it is
    // used up even if the back button is disabled, so the window doesn't go back instead.
    if (event->type() != QEvent::Shortcut || !isAncestorOf(QApplication::focusWidget()))
        return QWidget::eventFilter(command, event);
    m_back->click();
    return true;
}

/// It comes here where the window itself can't go back.
void CLMInfoPane::keyPressEvent(QKeyEvent* event)
{
    event->matches(QKeySequence::Back) ? m_back->click() : QWidget::keyPressEvent(event);
}

void CLMInfoPane::restore()
{
    // Something was shown before the timer fired, and the old place must not replace it.
    if (!m_url.empty())
        return;
    LastPlace last;
    if (const auto text = ReadUserArchiveText(entryName()))
        lm::readRecord(*text, recordName, last);
    if (!ShowLocationUrl(last.url))
        m_page->showMessage(tr("Nothing looked up yet"),
                            tr("Right-click a word in a text and choose Quick Define, or rest the pointer on a link "
                               "while you read: your books explain it here."));
}

bool CLMInfoPane::ShowLocationUrl(const std::string& url)
{
    const CLMLocationPtr location = CreateLocationFromUrl(url);
    // Both early returns come before any member is changed, so a failed lookup leaves the pane and
    // its history as they were.
    if (!location)
        return false;
    const LM::CLMGlobalObjects& services = LM::services();
    InfoTabs found = BuildInfoTabs(*location, *services.m_library, *services.m_bookCache);
    if (found.tabs.empty())
        return false;
    m_url = url;
    // A quick-define location in the first tab counts as nothing found. Must be read before the
    // tabs are moved away below.
    m_isFound = !dynamic_cast<const CLMQuickDefineLocation*>(found.tabs.front().location.get());
    m_way.GoOn(url);
    m_back->setEnabled(m_way.CanStep(-1));
    const QString title = GetInfoTitle(*location, *services.m_bookMap);
    m_window.pane(paneId)->setWindowTitle(title.isEmpty() ? tr("Quick Information") : title);
    // A missing book gives an empty id, so the comparison also notices when a default book appears
    // or goes.
    const auto idOf = [](const LMLibrary::BookPtr& book) { return book ? book->BOOKID : lm::BookId(); };
    const std::pair defaults(idOf(FindDefaultBible(*services.m_library)),
                             idOf(FindDefaultDictionary(*services.m_library)));
    // The chosen book is dropped once a default Bible or dictionary has changed, and before the
    // new tabs are set.
    if (std::exchange(m_defaults, defaults) != defaults)
        m_page->chooseBook({});
    m_page->setTabs(std::move(found.tabs), found.defaultIndex);
    return true;
}

void CLMInfoPane::ReadAloud()
{
    m_page->readPage();
}

void lm::addInformationPane(MainWindow& window)
{
    // The pane is built when create is called, not here. It keeps a reference to the window, which
    // must therefore outlive it.
    window.addPane({.id = CLMInfoPane::paneId,
                    .title = CLMInfoPane::tr("Quick Information"),
                    .create = [&window] { return new CLMInfoPane(window); },
                    .commands = {lm::informationCommand, lm::informationBox},
                    .area = Qt::RightDockWidgetArea});
}
