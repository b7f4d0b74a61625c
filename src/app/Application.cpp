#include "app/Application.h"

#include "app/Bookshelf.h"
#include "app/EndSignals.h"
#include "app/FirstRun.h"
#include "app/SingleInstance.h"
#include "app/StartMark.h"
#include "app/Stores.h"
#include "books/BookCache.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "core/SettingsFile.h"
#include "frame/MainFrame.h"
#include "kit/ProgressWnd.h"
#include "kit/Splash.h"
#include "kit/TaskDialog.h"
#include "kit/TextKeys.h"
#include "kit/Theme.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "pages/PageStore.h"
#include "pages/ProtocolHandler.h"
#include "search/SearchStore.h"
#include "shell/Focus.h"
#include "shell/OpenDocument.h"
#include "shell/SyncObject.h"
#include "shell/UIEvents.h"
#include "userdata/NotesManager.h"
#include "userdata/PlanDatabase.h"
#include "views/HtmlEditorPane.h"
#include "views/Links.h"
#include "web/HtmlView.h"
#include "web/PageOutput.h"
#include "web/PageWindow.h"
#include "web/WebScheme.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QSet>
#include <QThread>
#include <QTimer>
#include <QWindow>

#include <malloc.h>

using LM::CLMGlobalObjects;

/// A page that takes longer comes into a window that is there already. In milliseconds.
static constexpr int longestWait = 1'000;
static constexpr int paintingTime = 20;
static constexpr int longestPaintingTime = 100;
static constexpr int settlingTime = 1'000;
static constexpr int longestPrinting = 300'000;
/// A start that takes so long shows a picture.
static constexpr int longStart = 800;
/// So does one whose preferences are read for so long: they lie on a slow disk, and all the rest, too.
static constexpr int slowReading = 50;

static bool isAddress(const QString& argument)
{
    return argument.startsWith(QStringLiteral("lm:"));
}

/// When its display goes away, the program is ended by exit() out of the event loop.
static void saveWithoutDisplay()
{
    if (CLMGlobalObjects::Get())
        ::SaveSettings();
}

/// Until the pages in sight are painted, at the place where the reader was: they go there once they are loaded.
static void waitForPages(CMainFrame& frame)
{
    QEventLoop loop;
    QTimer end;
    end.setSingleShot(true);
    QObject::connect(&end, &QTimer::timeout, &loop, &QEventLoop::quit);
    QObject::connect(&frame, &QObject::destroyed, &loop, &QEventLoop::quit);
    const auto endWithin = [&end](int time) { end.start(std::min(time, end.remainingTime())); };
    QSet<const CLMHtmlView*> loading;
    QSet<const CLMHtmlView*> unpainted;
    const auto endWhenDone = [&] {
        if (loading.isEmpty())
            endWithin(unpainted.isEmpty() ? paintingTime : longestPaintingTime);
    };
    for (const CLMDocBase* const document : frame.documents().all()) {
        const auto* const view = FindDocView<CLMHtmlView>(document);
        if (!view || !view->isVisible())
            continue;
        unpainted.insert(view);
        if (view->IsLoading()) // maybe the engine has not begun yet
            loading.insert(view);
        // The size of a text is known once it is being painted. One as small as the window tells none.
        QObject::connect(view->page(), &QWebEnginePage::contentsSizeChanged, &end, [&, view] {
            if (unpainted.remove(view))
                endWhenDone();
        });
        QObject::connect(view, &CLMHtmlView::loadFinished, &end, [&, view] {
            if (loading.remove(view))
                endWhenDone();
        });
    }
    end.start(loading.isEmpty() ? longestPaintingTime : longestWait);
    loop.exec(QEventLoop::ExcludeUserInputEvents);
}

CLMApp::CLMApp()
{
    // Texts of pages come and go by the thousand. Large blocks go back to the system only while this size is a fixed
    // one: else the program keeps some 200 MB of gaps between smaller ones after a day's reading.
    mallopt(M_MMAP_THRESHOLD, 128 * 1024);
    connect(&m_server, &CLMServer::runRequested, this, [this] { CreateMainWindow(); });
    connect(&m_server, &CLMServer::released, this, &CLMApp::EndWhenUnused);
    // The session may go on after all, so this is not the end yet.
    connect(
        qApp, &QGuiApplication::commitDataRequest, this, [] { ::SaveSettings(); }, Qt::DirectConnection);
}

CLMApp::~CLMApp()
{
    m_server.End();
    delete m_frame;
    if (m_pages)
        lm::stopServingWebPages();
    lm::BookLookup::setCurrent(nullptr);
    CLMGlobalObjects::Release();
}

int CLMApp::Run(CSingleInstance& instance, const QStringList& arguments, Mode mode)
{
    for (QStringList next = arguments;; mode = Mode::window) {
        CLMApp program;
        const int result = program.RunOnce(instance, next, mode);
        if (!program.m_next || program.m_isToldToEnd)
            return result;
        next = *program.m_next;
    }
}

int CLMApp::RunOnce(CSingleInstance& instance, const QStringList& arguments, Mode mode)
{
    const QString folders = lm::findFolderProblem(CLMGlobalObjects::Instance().m_paths);
    if (const QString problem = folders.isEmpty() ? instance.GetProblem() : folders; !problem.isEmpty()) {
        lm::applyTheme(lm::Theme::blue);
        ShowMessageTaskDialog(nullptr, problem, {}, OkButton, lm::TaskIcon::error);
        return EXIT_FAILURE;
    }
    const lm::EndSignals system;
    connect(&system, &lm::EndSignals::endRequested, this, &CLMApp::End);
    connect(&instance, &CSingleInstance::secondInstance, this, &CLMApp::ProcessCommandLine);

    OpenLibrary(mode);
    if (mode == Mode::window)
        ProcessCommandLine(arguments);
    else
        OpenUserData();
    m_server.Register(QDBusConnection::sessionBus());
    instance.Listen([app = QPointer(this)] { return app && app->IsReady(); });
    std::atexit(saveWithoutDisplay);
    if (!m_isToldToEnd)
        QCoreApplication::exec();
    SaveSettings();
    return EXIT_SUCCESS;
}

bool CLMApp::IsReady() const
{
    // A window that closes may wait for its pages first, and would go with all that comes meanwhile. A question waits
    // for the user, and he for the window.
    const bool isWaiting = QThread::currentThread()->loopLevel() > 1 && !QApplication::activeModalWidget() &&
                           !QApplication::activePopupWidget();
    return !m_isOver && !m_splash && !isWaiting && (!m_frame || m_frame->isVisible());
}

void CLMApp::OpenLibrary(Mode mode)
{
    QElapsedTimer time;
    time.start();
    m_notices.tell(LoadSettings());
    lm::applyTheme(lm::themeOf(CLMSettings::Instance()->m_ribbontheme));
    if (mode == Mode::window && time.hasExpired(slowReading)) {
        m_earlySplash = std::make_unique<CLMSplash>();
        m_earlySplash->Show();
    }
    m_notices.tell(lm::openLibrary(m_notices).join(u'\n'));
    const CLMGlobalObjects& objects = LM::services();
    m_books = std::make_unique<lm::Bookshelf>(*objects.m_library, *objects.m_bookFactory, *objects.m_bookCache);
    lm::BookLookup::setCurrent(m_books.get());
}

void CLMApp::OpenUserData()
{
    m_notices.tell(lm::openUserData(m_notices).join(u'\n'));
    const CLMGlobalObjects& objects = LM::services();
    m_pages = std::make_unique<CLMProtocolHandler>(*objects.m_bookCache, *objects.m_pageStore);
    lm::serveWebPages(*m_pages, *objects.m_pageStore);
    m_pages->SetSources({*objects.m_library, *objects.m_bookMap, *objects.m_gospels, *objects.m_annotations,
                         *objects.m_searches, objects.m_paths.GetUserDataFile()});
}

bool CLMApp::IsClosing() const
{
    return m_frame && (m_frame->IsClosing() || !m_frame->isVisible());
}

void CLMApp::ProcessCommandLine(const QStringList& arguments)
{
    // What he opens elsewhere comes to him, unless he already writes on here.
    QWidget* const focus = QApplication::focusWidget();
    const QPointer<QWidget> written = focus && m_notices.isTyping() && lm::takesText(*focus) ? focus : nullptr;
    // A window that closes may ask something first.
    if (QWidget* const question = QApplication::activeModalWidget())
        question->activateWindow();
    if (IsClosing()) {
        const bool isFirst = !m_next;
        m_next = m_next.value_or(QStringList()) + arguments;
        if (isFirst)
            OpenNext();
        return;
    }
    std::string address;
    std::vector<lm::BookId> books;
    std::vector<std::pair<QString, LMLibrary::_sBook>> files;
    for (const QString& argument : arguments) {
        if (isAddress(argument)) {
            address = argument.toStdString();
            continue;
        }
        const LMVolinstall::Installed installed = EnterBooks(argument);
        if (installed.books.size() == 1) {
            books.emplace_back(installed.books.front().BOOKID);
            files.emplace_back(argument, installed.books.front());
        }
        m_notices.tell(installed.problems.join(u'\n'));
    }
    CreateMainWindow(address, books, written);
    for (const auto& [path, book] : files)
        if (m_frame)
            SayWhereTextsGo(path, book);
}

/// The question before that may stay open for long, while the reader is in another program.
void CLMApp::OpenNext()
{
    if (IsClosing())
        QTimer::singleShot(longestWait, this, &CLMApp::OpenNext);
    else
        ProcessCommandLine(*std::exchange(m_next, {}));
}

static bool isInNote(const QWidget* text)
{
    while (text && !qobject_cast<const CLMHtmlEditorPane*>(text))
        text = text->parentWidget();
    return text;
}

/// He would write on at the other place.
static bool isInSameBook(const QWidget* text, const CLMDocBase* read, const std::string& address)
{
    const auto place = std::dynamic_pointer_cast<CLMBookLocation>(CreateLocationFromUrl(address));
    return text && read && place && read->GetBookId() == place->GetBookId() && read->GetMainView()->isAncestorOf(text);
}

void CLMApp::CreateMainWindow(const std::string& address, const std::vector<lm::BookId>& books,
                              const QPointer<QWidget>& written)
{
    // The window lets events through while it is made, another request among them. One that was closed goes first.
    if (m_splash || IsClosing()) {
        ++m_requests;
        QTimer::singleShot(longestWait, this, [=, this] {
            --m_requests;
            CreateMainWindow(address, books, written);
        });
        return;
    }
    if (!m_frame && !m_isToldToEnd)
        MakeFrame();
    if (m_isToldToEnd)
        return;
    const QPointer<CLMDocBase> read = m_frame->documents().active();
    const bool isOffered = isInNote(written) || isInSameBook(written, read, address);
    if (isOffered && IsPlaceInBooks(address)) { // by the window in which he writes
        LM::services().m_syncObject->SyncText(address);
    } else if (!address.empty()) {
        OpenUrl(address);
        if (const CLMDocBase* const place = m_frame->documents().active(); place && IsPlaceInBooks(address))
            place->GetMainView()->setFocus(); // also when a note beside the text had the keys
    }
    for (const lm::BookId book : books)
        OpenBookById(book);
    if (written) {
        if (read)
            m_frame->documents().activate(read);
        return lm::giveKeys(*written);
    }
    m_frame->setWindowState(m_frame->windowState() & ~Qt::WindowMinimized);
    m_frame->show();
    m_frame->raise();
    m_frame->activateWindow();
}

void CLMApp::MakeFrame()
{
    m_splash = m_earlySplash ? std::move(m_earlySplash) : std::make_unique<CLMSplash>();
    QTimer::singleShot(longStart, m_splash.get(), &CLMSplash::Show);
    if (!LM::services().m_annotations)
        OpenUserData();
    m_startMark = std::make_unique<lm::StartMark>(LM::services().m_paths.GetDataFolder());
    m_frame = new CMainFrame(m_startMark->wasThere() ? CMainFrame::Arrangement::fresh : CMainFrame::Arrangement::last);
    m_frame->setAttribute(Qt::WA_DeleteOnClose);
    const auto end = [this] {
        m_printingEnd.setRemainingTime(longestPrinting);
        EndWhenUnused();
    };
    connect(m_frame, &QObject::destroyed, this, end, Qt::QueuedConnection);
    ShowWithPage();
    // The desktop gives it its final size only now.
    QTimer::singleShot(settlingTime, this, [this] { m_startMark.reset(); });
    m_splash.reset();
    if (m_isToldToEnd)
        return;
    m_notices.tell(m_frame->GetProblems().join(QStringLiteral("\n\n")));
    CLMFirstRun(m_frame.data());
    m_notices.setWindow(m_frame);
}

void CLMApp::ShowWithPage()
{
    const auto* const view = FindDocView<CLMHtmlView>(m_frame->documents().active());
    if (!view) {
        lm::prepareForPages(*m_frame);
        m_frame->show();
        return;
    }
    // Started later, the engine would make another window of the frame, which hears nothing of its size off the screen.
    view->page()->runJavaScript({});
    // The engine paints only what counts as shown.
    m_frame->setAttribute(Qt::WA_DontShowOnScreen);
    m_frame->winId(); // takes a while, too
    lm::letEngineAskForParts();
    if (!m_frame)
        return;
    m_frame->show();
    waitForPages(*m_frame);
    if (!m_frame)
        return;
    m_frame->setAttribute(Qt::WA_DontShowOnScreen, false);
    // Hidden and shown again, the page would begin anew.
    m_frame->windowHandle()->setVisible(true);
}

bool CLMApp::IsUsed() const
{
    return m_frame || m_splash || m_requests || m_server.HasClients();
}

void CLMApp::EndWhenUnused()
{
    if (IsUsed())
        return;
    // A long text takes a minute until it is on paper. Who starts the program meanwhile has it at once.
    if (lm::isPrinting() && !m_printingEnd.hasExpired()) {
        QTimer::singleShot(longestWait, this, &CLMApp::EndWhenUnused);
        return;
    }
    m_server.Unregister();
    // Calls that came before that are heard of now.
    QTimer::singleShot(0, this, [this] {
        if (IsUsed())
            m_server.Register(QDBusConnection::sessionBus());
        else
            Quit();
    });
}

void CLMApp::End()
{
    m_isToldToEnd = true;
    // First of all: the system may not wait for windows that ask something.
    ::SaveSettings();
    CProgressWnd::StopAll();
    m_notices.setWindow(nullptr);
    // It takes its floating windows along. Closed on their own, they would be missing at the next start.
    if (m_frame)
        m_frame->End();
    Quit();
}

void CLMApp::Quit()
{
    m_isOver = true;
    QCoreApplication::exit();
}

void CLMApp::SaveSettings() const
{
    QString problem = ::SaveSettings();
    while (!problem.isEmpty() && !m_isToldToEnd &&
           ShowMessageTaskDialog(nullptr, problem, {}, RetryButton | CloseButton, lm::TaskIcon::warning) == lm::idRetry)
        problem = ::SaveSettings();
}
