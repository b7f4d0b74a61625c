#include "frame/MainFrame.h"

#include "base/RecordArchive.h"
#include "base/Version.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "core/SettingsFile.h"
#include "core/UserArchive.h"
#include "frame/FrameCommands.h"
#include "frame/HistoryPane.h"
#include "frame/Lookups.h"
#include "frame/Panes.h"
#include "frame/RibbonContent.h"
#include "frame/StudyOpenDlg.h"
#include "frame/TasksPane.h"
#include "kit/Icons.h"
#include "kit/Ribbon.h"
#include "kit/ScreenReader.h"
#include "kit/StatusBar.h"
#include "kit/TaskDialog.h"
#include "kit/WindowPos.h"
#include "libraryui/LibraryUi.h"
#include "locations/BookLocation.h"
#include "migration/Migration.h"
#include "searchui/Search.h"
#include "shell/CommandIds.h"
#include "shell/OpenDocument.h"
#include "shell/UIEvents.h"
#include "studytools/StudyTools.h"
#include "studytools/WorkbookDialogs.h"
#include "views/HtmlEditor.h"
#include "views/View.h"
#include "views/Views.h"
#include "views/information/InfoPane.h"
#include "views/panes/CommentaryPane.h"
#include "views/panes/ImagePane.h"
#include "views/panes/MapView.h"
#include "web/WebScheme.h"
#include "web/WrittenText.h"

#include <QCloseEvent>
#include <QDateTime>
#include <QLocale>
#include <QScopedValueRollback>
#include <QScreen>
#include <QShortcut>
#include <QThread>

using LM::services;
using namespace lm;

namespace
{

constexpr char placeName[] = "MainWindow";
constexpr QSize firstSize{1280, 800};
/// A crash takes no more than the moves and choices of this time, in milliseconds.
constexpr int saveInterval = 2'000;
/// What the reader opens, closes or pulls to another size is stored once its page is on its way, in milliseconds.
constexpr int openingPause = 200;
constexpr int connectionDelay = 1'000;
constexpr int ribbonPause = 50;

/// What the user made of the ribbon.
struct CommandBars {
    std::vector<int> quickAccess = {};
    std::vector<std::pair<int, QString>> keys = {};
    bool isFolded = false;
};

template <class Archive>
void members(Archive& archive, CommandBars& bars)
{
    archive("QuickAccess", bars.quickAccess);
    archive("Keys", bars.keys);
    archive("Folded", bars.isFolded);
}

/// Where a new user starts to read.
CLMLocationPtr firstVerse()
{
    const BCV genesis(1, 1, 1);
    return std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(BCVRange{genesis, genesis}));
}

/// On a small screen, a window of the first size would hide its end: its frame needs room, too.
void takeFirstPlace(QWidget& window)
{
    const QSize room = window.screen()->availableSize();
    window.resize(firstSize.boundedTo(room * 0.9));
    if (window.size() != firstSize)
        window.setWindowState(Qt::WindowMaximized);
}

/// Tells of letters, whoever gets them.
class Typing : public QObject
{
public:
    Typing(QObject* parent, std::function<void()> tell)
        : QObject(parent)
        , m_tell(std::move(tell))
    {
        qApp->installEventFilter(this);
    }

    bool eventFilter(QObject*, QEvent* event) override
    {
        const auto* const key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
        if (key && !key->text().isEmpty() && key->text().front().isPrint())
            m_tell();
        return false;
    }

private:
    const std::function<void()> m_tell;
};

} // namespace

CMainFrame::CMainFrame(Arrangement arrangement)
    : MainWindow(*services().m_syncObject)
{
    showTitle();
    setWindowIcon(icon(QStringLiteral("lanternist")));
    if (!CLMWindowPos(this).Restore(placeName))
        takeFirstPlace(*this);

    addRooms();
    if (arrangement == Arrangement::fresh)
        setWorkspaceAside();
    // A page takes longest, so the first one is on its way before the window is built around it.
    restoreWorkspace();
    addRibbon();
    addStatusBar();
    // These take their room from docks that stand below each other, and Qt doesn't share that fairly.
    m_workspace.Arrange(*this);
    followChanges();
}

CMainFrame::~CMainFrame()
{
    services().m_events->SetProgressHost(nullptr);
}

void CMainFrame::addStatusBar()
{
    auto* const status = new CLMStatusBar(this);
    setStatusBar(status);
    // Qt asks this bar how wide the window has to be, but not the ribbon. With many buttons that may be too much.
    status->setMinimumWidth(std::min(m_ribbon->leastWidth(), screen()->availableSize().width() * 2 / 3));
    services().m_events->SetProgressHost(status);
    // To ask the system takes a while, and the first page comes first.
    QTimer::singleShot(connectionDelay, status, &CLMStatusBar::ShowConnectionState);
}

void CMainFrame::addRooms()
{
    addBookViews(*this);
    addLibraryUi(*this, services());
    addSearch(*this);
    addPane({.id = tasksPane,
             .title = tr("Tasks"),
             .create = [this] { return new TasksPane(*this); },
             .commands = {tasksCommand, tasksBox}});
    addPane({.id = historyPane,
             .title = tr("History"),
             .create = [] { return new CLMHistoryPane(*services().m_history); },
             .commands = {historyCommand, historyBox},
             .area = Qt::BottomDockWidgetArea});
    addInformationPane(*this);
    addCommentaryPane(*this);
    addPicturePane(*this);
    addMapPane(*this);
    // It comes while the user reads on.
    pane(informationPane)->setAttribute(Qt::WA_ShowWithoutActivating);
    connect(&m_leaveTimer, &QTimer::timeout, this, &CMainFrame::hideLeftInformation);
    new Typing(this, [this] { // it would lie on the words of a reader who writes on
        const QWidget* const text = QApplication::focusWidget();
        const QDockWidget* const popup = pane(informationPane);
        const bool isBeside = text && !popup->geometry().intersects(QRect(text->mapToGlobal(QPoint()), text->size()));
        if (!popup->isActiveWindow() && !isBeside)
            hideInformationPopup();
    });
    auto* const escape = new QShortcut(Qt::Key_Escape, this, [this] {
        readOn(); // before the system gives the keys to another window
        pane(informationPane)->hide();
    });
    escape->setEnabled(false);
    connect(pane(informationPane), &QDockWidget::visibilityChanged, escape,
            [this, escape](bool isVisible) { escape->setEnabled(isVisible && isInformationPopup()); });
    addLayouts(*this);
    addFrameCommands(*this);
    addLookups(*this);
    addStudyTools(*this);
    addMigration(*this);
}

void CMainFrame::ShowWorkbook(const QString& path, int question)
{
    OpenWorkbook(this, path, question);
}

void CMainFrame::RefreshWebServices()
{
    // The preferences may have come from a menu of the ribbon, which isn't done before they are. It would be deleted.
    if (QThread::currentThread()->loopLevel() > 1)
        return m_ribbonTimer.start(ribbonPause);
    if (!enterWebLookups(*this))
        return;
    const int tab = m_ribbon->currentTab();
    addRibbon();
    m_ribbon->setCurrentTab(tab);
}

void CMainFrame::setWorkspaceAside()
{
    CLMStudyView former;
    if (!former.Load()) {
        // A start before this one set it aside, and was ended before the reader had read that.
        if (!studyViewEntries().empty())
            m_problems.append(tr("The last starts didn't come to their end. Your windows are arranged as at the first "
                                 "start; \"Open Study View\" brings back what you had open."));
        return;
    }
    former.m_name =
        tr("Windows of %1").arg(QLocale().toString(QDateTime::currentDateTime(), QLocale::ShortFormat)).toStdString();
    const std::string entry = std::exchange(former.m_strEntryName, newStudyViewEntry());
    if (!former.Save())
        return;
    RemoveUserArchiveEntry(entry);
    m_problems.append(tr("The last start didn't come to its end. Your windows are arranged as at the first start; what "
                         "you had open is kept as the study view \"%1\".")
                          .arg(QString::fromStdString(former.m_name)));
}

void CMainFrame::restoreWorkspace()
{
    if (m_workspace.Load()) {
        m_workspace.Apply(*this, m_problems);
    } else {
        if (CLMDocBase* const bible = OpenDefaultBook(ebcBibles))
            bible->OnSync(firstVerse(), true);
        applyDefaultLayout(*this);
    }
    bool isLoading = false;
    for (const CLMDocBase* const document : documents().all()) {
        auto* const view = FindDocView<CLMView>(document);
        if (!view || !view->isVisibleTo(this))
            continue;
        view->Load();
        isLoading = true;
    }
    if (isLoading)
        letEngineAskForPage();
}

void CMainFrame::followChanges()
{
    m_saveTimer.setSingleShot(true);
    connect(&m_saveTimer, &DriveTimer::due, this, [this] {
        if (WrittenText::IsStoring()) // whoever asks its book what is open there would wait, too
            return m_saveTimer.start(openingPause);
        saveWorkspace();
    });
    m_ribbonTimer.setSingleShot(true);
    connect(&m_ribbonTimer, &QTimer::timeout, this, &CMainFrame::RefreshWebServices);
    connect(&tabs(), &QSplitter::splitterMoved, this, &CMainFrame::saveSoon);
    const auto saveAtOnce = [this] { m_saveTimer.start(openingPause); };
    connect(&documents(), &Documents::opened, this, saveAtOnce);
    connect(&documents(), &Documents::closed, this, saveAtOnce);
    // The rules of commands are asked again whenever a window, a pane or the passage changes.
    connect(&commands(), &Commands::updated, this, [this] {
        showTitle();
        if (windowTitle() != m_explainedAt)
            hideInformationPopup();
        saveSoon();
    });
}

void CMainFrame::saveSoon()
{
    if (!m_saveTimer.isActive())
        m_saveTimer.start(saveInterval);
}

bool CMainFrame::saveWorkspace(bool isEnd)
{
    m_workspace.Capture(*this);
    if (isEnd)
        m_workspace.CaptureThumbnail(*this);
    std::optional<StoredSoon> soon;
    if (!isEnd)
        soon.emplace(); // the reader goes on meanwhile
    SaveSettings();     // the program tells at its end what it can't store of them
    return m_workspace.Save() && CLMWindowPos(this).Save(placeName);
}

bool CMainFrame::storeAtEnd()
{
    while (!saveWorkspace(true) && !m_isToldToEnd) {
        const int choice = ShowMessageTaskDialog(
            this,
            ExplainUserArchive() + u' ' +
                tr("If you close it now, the next start shows windows and places as they were before."),
            tr("Your open windows can't be stored"), RetryButton | CloseButton | CancelButton, TaskIcon::warning);
        if (choice != idRetry)
            return choice == idClose;
    }
    return true;
}

void CMainFrame::End()
{
    m_isToldToEnd = true;
    close();
}

bool CMainFrame::event(QEvent* event)
{
    const bool isPlaced =
        event->type() == QEvent::Move || event->type() == QEvent::Resize || event->type() == QEvent::WindowStateChange;
    if (isVisible() && isPlaced)
        saveSoon();
    if (event->type() == QEvent::MouseButtonRelease) // a border between panes was dragged
        m_saveTimer.start(openingPause);
    return MainWindow::event(event);
}

void CMainFrame::showTitle()
{
    const CLMDocBase* const document = documents().active();
    const QString program = CLMVersion::GetTitle();
    changeTitle(*this, document ? QStringLiteral("%1 – %2").arg(document->GetTitle(), program) : program);
}

void CMainFrame::addRibbon()
{
    m_ribbon = makeRibbon(*this);
    setMenuWidget(m_ribbon);
    CommandBars bars;
    const std::string entry = CLMSettings::Instance()->m_commandbarsfile.m_value.toStdString();
    const std::optional<std::string> text = ReadUserArchiveText(entry);
    if (text && readRecord(QByteArray::fromStdString(*text), "Settings", bars) == RecordState::complete) {
        QList<QAction*> actions;
        for (const int command : bars.quickAccess)
            if (QAction* const action = commands().action(command); !action->text().isEmpty())
                actions += action;
        m_ribbon->setQuickAccess(actions);
        KeyMap keys;
        for (const auto& [command, key] : bars.keys)
            keys[command] = QKeySequence::fromString(key);
        commands().setChosenKeys(std::move(keys));
        m_ribbon->setFolded(bars.isFolded);
    }
    connect(m_ribbon, &Ribbon::quickAccessChanged, this, &CMainFrame::saveCommandBars);
    connect(m_ribbon, &Ribbon::foldedChanged, this, &CMainFrame::saveCommandBars);
    connect(m_ribbon, &Ribbon::foldedChanged, &commands(), &Commands::refresh);
    connect(m_ribbon, &Ribbon::left, this, &CMainFrame::leaveRibbon);
    connect(&documents(), &Documents::closed, m_ribbon, &Ribbon::keepTab);
}

void CMainFrame::saveCommandBars()
{
    CommandBars bars{.isFolded = m_ribbon->isFolded()};
    for (const QAction* const action : m_ribbon->quickAccess())
        bars.quickAccess.push_back(action->objectName().toInt());
    for (const auto& [command, key] : commands().chosenKeys())
        bars.keys.emplace_back(command, key.toString());
    const StoredSoon soon;
    WriteUserArchiveEntry(CLMSettings::Instance()->m_commandbarsfile.m_value.toStdString(),
                          writeRecord("Settings", bars).toStdString());
}

void CMainFrame::closeEvent(QCloseEvent* event)
{
    const QScopedValueRollback closing(m_isClosing, true);
    // Searches come back as they are, saved or not.
    const auto canEnd = [](CLMDocBase& document) {
        return document.GetDocumentKind() == dtSearchResults || document.CanClose();
    };
    const QList<CLMWorkbookDialog*> workbooks = findChildren<CLMWorkbookDialog*>();
    if (!documents().allAgree(canEnd) || !std::ranges::all_of(workbooks, &CLMWorkbookDialog::CanClose))
        return event->ignore();
    if (!canLeaveWaitingTexts(this))
        return event->ignore();
    // What shows up beside the pointer is none of the user's panes.
    if (isInformationPopup())
        showPane(informationPane, false);
    if (!storeAtEnd())
        return event->ignore();
    MainWindow::closeEvent(event);
}
