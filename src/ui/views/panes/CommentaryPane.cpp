/*
 * Shows the commentaries on the current verse as tabs in a dockable pane. A new verse comes
 * through OnSync and the checks of the base class to showPassage, which keeps the passage and
 * calls RebuildTabs. The kept passage is also used to build the tabs again when the commentaries
 * are configured or the library changes. Scrolling in a Bible takes the same way, but with
 * m_isReadingOn set, so that the tabs are updated rather than set anew.
 */
#include "views/panes/CommentaryPane.h"

#include "core/GlobalObjects.h"
#include "core/UserArchive.h"
#include "kit/Icons.h"
#include "libraryui/BookChoiceDialog.h"
#include "locations/BookLocation.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "shell/UIEvents.h"
#include "views/Links.h"
#include "views/information/TabbedPage.h"

#include <QScopedValueRollback>
#include <QToolButton>
#include <QVBoxLayout>

namespace
{

/// The commentary in front, until the next start.
std::string entryName()
{
    return MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), QStringLiteral("commentary.txt"));
}

} // namespace

CLMCommentaryPane::CLMCommentaryPane(lm::MainWindow& window)
    : m_page(new lm::TabbedPage(window, lm::commentaryPane))
{
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_page);
    setFocusProxy(m_page);
    connect(m_page->addButton("settings", tr("Configure commentary list")), &QToolButton::clicked, this,
            &CLMCommentaryPane::OnConfigure);
    connect(m_page, &lm::TabbedPage::linkClicked, this, [](const std::string& url) { OpenUrl(url); });
    // The stored choice is set before bookChosen is connected, so that restoring it can't write it
    // back. Without an entry, or with one that isn't a number, the book id is 0.
    m_page->chooseBook(lm::BookId(QString::fromStdString(ReadUserArchiveText(entryName()).value_or("")).toInt()));
    connect(m_page, &lm::TabbedPage::bookChosen, this,
            [](lm::BookId book) { WriteUserArchiveEntry(entryName(), std::to_string(book)); });
    connect(LM::services().m_events.get(), &LMUI::CEventsManager::verseRead, this,
            [this](const BCV& verse, const CLMDocBase*, bool isClicked) {
                if (isClicked) // he may only copy a word while he reads here
                    return;
                // The flag holds just for this call, as RebuildTabs reads it while OnSync runs. If
                // the pane is hidden, the verse waits and is later shown with the flag down, by
                // setTabs.
                const QScopedValueRollback readingOn(m_isReadingOn, true);
                OnSync(std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(verse)), false);
            });
    // Some ways lead only the Bible in front, as from a reading plan.
    connect(&window.documents(), &lm::Documents::activated, this, &CLMCommentaryPane::followActiveWindow);
    // The preferences choose commentaries, too.
    connect(LM::services().m_events.get(), &LMUI::CEventsManager::libraryChanged, this,
            [this] { RebuildTabs(Rebuild::withOtherBooks); });
}

void CLMCommentaryPane::showPassage(const std::shared_ptr<CLMBookLocation>& passage)
{
    m_passage = passage;
    RebuildTabs();
}

void CLMCommentaryPane::RebuildTabs(Rebuild when)
{
    // The library may change, or the dialog be closed, before the first verse has come.
    if (!m_passage)
        return;
    const LM::CLMGlobalObjects& services = LM::services();
    std::vector<TabLocation> tabs =
        BuildCommentaryTabs(*m_passage->GetReference(), *services.m_library, *services.m_bookCache);
    std::vector<lm::BookId> books;
    std::ranges::transform(tabs, std::back_inserter(books), &TabLocation::book);
    // The exchange stands first, so that m_books is kept current in both modes. The order counts,
    // too: after {3, 8} a library change that gives {3, 8} again leaves the tabs alone, while {8,
    // 3} rebuilds them.
    if (std::exchange(m_books, books) == books && when == Rebuild::withOtherBooks)
        return;
    if (tabs.empty())
        m_page->showMessage(tr("No commentary"), tr("None of your chosen commentaries speaks of this verse. The last "
                                                    "button above chooses others."));
    else if (m_isReadingOn)
        m_page->updateTabs(std::move(tabs));
    else
        m_page->setTabs(std::move(tabs));
}

void CLMCommentaryPane::OnConfigure()
{
    if (ShowSelectCommentariesDialog(this))
        RebuildTabs();
}

void lm::addCommentaryPane(MainWindow& window)
{
    window.addPane({.id = commentaryPane,
                    .title = QObject::tr("Commentaries"),
                    .icon = icon("commentaries"),
                    .create = [&window] { return new CLMCommentaryPane(window); },
                    .commands = {commentariesCommand, commentariesBox},
                    .area = Qt::RightDockWidgetArea});
}
