#include "app/Application.h"
#include "app/Registration.h"
#include "app/SingleInstance.h"
#include "app/Stores.h"
#include "base/Drive.h"
#include "base/SafeFile.h"
#include "core/AppPaths.h"
#include "kit/Splash.h"
#include "kit/TaskDialog.h"
#include "kit/Theme.h"
#include "web/WebScheme.h"

#include <QApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QFutureWatcher>
#include <QImageReader>
#include <QLoggingCategory>
#include <QStorageInfo>
#include <QTimer>

#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <thread>

#include <unistd.h>

namespace
{

const QString automationSwitch = QStringLiteral("--automation");
const QString registerSwitch = QStringLiteral("--register");
const QString unregisterSwitch = QStringLiteral("--unregister");

void setDefault(const char* variable, const char* value)
{
    if (!qEnvironmentVariableIsSet(variable))
        qputenv(variable, value);
}

bool hasGraphicsCard()
{
    return !QDir(QStringLiteral("/dev/dri")).entryList({QStringLiteral("renderD*")}, QDir::System).isEmpty() ||
           QFile::exists(QStringLiteral("/dev/nvidiactl"));
}

/// Without a graphics card OpenGL is a program, too, and starts longer than the engine that draws with it.
void drawWithoutOpenGL()
{
    setDefault("QT_QUICK_BACKEND", "software");
    setDefault("QT_XCB_GL_INTEGRATION", "none");
    // Qt and the engine would say at each start that there is none.
    static QtMessageHandler show = nullptr;
    show = qInstallMessageHandler([](QtMsgType type, const QMessageLogContext& context, const QString& message) {
        if (!message.contains(u"OpenGL context") && !message.startsWith(u"No suitable graphics backend"))
            show(type, context, message);
    });
}

/// Where the engine keeps what it paints, unless there is little of it, as in containers: then its pages would stay
/// blank.
bool hasSharedMemory()
{
    constexpr qint64 enough = 256 << 20;
    return QStorageInfo(QStringLiteral("/dev/shm")).bytesAvailable() >= enough;
}

/// Before anything of Qt exists.
void prepareEnvironment()
{
    // The engine refuses to run as root with its sandbox.
    if (geteuid() == 0)
        setDefault("QTWEBENGINE_DISABLE_SANDBOX", "1");
    if (!hasGraphicsCard())
        drawWithoutOpenGL();
    // Linked books follow a passage side by side, each in a process of its own. Further windows share those processes:
    // they open sooner, and fifty of them take little more than half the memory.
    QByteArray flags = "--renderer-process-limit=4 ";
    if (!hasSharedMemory())
        flags += "--disable-dev-shm-usage "; // it takes the folder for temporary files
    qputenv("QTWEBENGINE_CHROMIUM_FLAGS", flags + qgetenv("QTWEBENGINE_CHROMIUM_FLAGS"));
    // Without it, the engine tells screen readers nothing of its pages.
    setDefault("QTWEBENGINE_ENABLE_LINUX_ACCESSIBILITY", "1");
    // The engine describes the graphics card at each start. (The rules of the environment were read before main.)
    QLoggingCategory::setFilterRules(QStringLiteral("qt.webenginecontext=false"));
    // Wayland lets no program place its windows, and a study view is made of placed windows.
    if (qEnvironmentVariableIsSet("DISPLAY"))
        setDefault("QT_QPA_PLATFORM", "xcb");
}

/// What failed unforeseen is told, and takes nothing along that is being written in other windows.
class Program : public QApplication
{
public:
    using QApplication::QApplication;

    bool notify(QObject* receiver, QEvent* event) override
    try {
        return QApplication::notify(receiver, event);
    } catch (const std::exception& error) {
        qWarning("%s", error.what());
        const auto tellIt = [this, reason = QString::fromUtf8(error.what())] { tell(reason); };
        QMetaObject::invokeMethod(this, tellIt, Qt::QueuedConnection);
        return false;
    }

private:
    void tell(const QString& reason)
    {
        constexpr int pause = 60'000; // in milliseconds: a timer would tell it again and again
        if (reason == m_told && !m_sinceTold.hasExpired(pause))
            return;
        m_told = reason;
        m_sinceTold.start();
        const QString advice =
            QObject::tr("%1\n\nYou can go on. If it happens again, end the program and start it anew.").arg(reason);
        ShowMessageTaskDialog(activeWindow(), advice, QObject::tr("Something went wrong"), OkButton,
                              lm::TaskIcon::warning);
        m_sinceTold.start();
    }

    QString m_told{};
    QElapsedTimer m_sinceTold{};
};

/// Books and addresses. The running program may have been started in another folder.
QStringList readArguments()
{
    QStringList arguments = QCoreApplication::arguments().mid(1);
    arguments.removeAll(automationSwitch);
    for (QString& argument : arguments) {
        if (!argument.startsWith(QStringLiteral("lm:")))
            argument = QDir::current().absoluteFilePath(argument);
    }
    return arguments;
}

int changeRegistration(void (*change)())
{
    try {
        change();
        return EXIT_SUCCESS;
    } catch (const lm::FileError& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return EXIT_FAILURE;
    }
}

/// False when time is up, in milliseconds.
bool waitFor(const QFuture<void>& answer, int time)
{
    QEventLoop loop;
    QFutureWatcher<void> watcher;
    QObject::connect(&watcher, &QFutureWatcherBase::finished, &loop, &QEventLoop::quit);
    watcher.setFuture(answer);
    QTimer::singleShot(time, &loop, &QEventLoop::quit);
    loop.exec();
    return answer.isFinished();
}

/// The drive of the user's folders sleeps. False when he doesn't want to wait for it.
bool waitWithPicture(const QFuture<void>& folders)
{
    constexpr int waking = 3'000;
    lm::applyTheme(lm::Theme::blue);
    CLMSplash splash;
    splash.Show();
    if (waitFor(folders, waking))
        return true;
    lm::TaskDialog note(nullptr);
    note.SetMainInstruction(QObject::tr("The drive of your books or notes doesn't answer yet"));
    note.setContent(QObject::tr("It may be waking up. The program goes on as soon as it's there."));
    note.setIcon(lm::TaskIcon::information);
    note.addTaskButton(QObject::tr("Close"), lm::idCancel, true);
    QFutureWatcher<void> watcher;
    QObject::connect(&watcher, &QFutureWatcherBase::finished, &note, &QDialog::accept);
    watcher.setFuture(folders);
    return note.exec() != lm::idCancel;
}

/// Nothing when the program has to run: no other one has the user's folders.
std::optional<int> takeFolders(CSingleInstance& instance)
{
    const CLMAppPaths paths;
    const bool canBegin = lm::findFolderProblem(paths).isEmpty();
    if (canBegin && !instance.Create(paths.GetDataFolder(), readArguments()))
        return EXIT_SUCCESS;
    if (canBegin)
        changeRegistration(lm::registerServer);
    return {};
}

/// What needs no window, and no display either. Nothing when the program has to run; `sleeping` are the user's folders
/// if they don't answer.
std::optional<int> runWithoutWindow(int argc, char** argv, CSingleInstance& instance,
                                    std::optional<QFuture<void>>& sleeping)
{
    constexpr int patience = 800;
    const QCoreApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    if (arguments.contains(registerSwitch))
        return changeRegistration(lm::registerServer);
    if (arguments.contains(unregisterSwitch))
        return changeRegistration(lm::unregisterServer);
    const QFuture<void> folders = lm::askInThread([] { CLMAppPaths(); });
    const bool isAutomation = arguments.contains(automationSwitch);
    if (waitFor(folders, isAutomation ? std::numeric_limits<int>::max() : patience))
        return takeFolders(instance);
    sleeping = folders;
    return {};
}

} // namespace

int main(int argc, char** argv)
{
    std::signal(SIGXFSZ, SIG_IGN); // a file that may not grow any more is told like a full disk
    CSingleInstance instance;
    std::optional<QFuture<void>> sleeping;
    if (const std::optional<int> result = runWithoutWindow(argc, argv, instance, sleeping))
        return *result;

    prepareEnvironment();
    lm::registerWebScheme();
    const Program application(argc, argv);
    QApplication::setApplicationName(QStringLiteral("Lanternist"));
    QApplication::setQuitOnLastWindowClosed(false);
    constexpr int mostMegabytes = 512; // of a sheet that was scanned with 600 dpi
    QImageReader::setAllocationLimit(mostMegabytes);
    if (sleeping) {
        if (!waitWithPicture(*sleeping))
            return EXIT_SUCCESS;
        if (const std::optional<int> result = takeFolders(instance))
            return *result;
    }
    const bool isAutomation = QCoreApplication::arguments().contains(automationSwitch);
    const int result =
        CLMApp::Run(instance, readArguments(), isAutomation ? CLMApp::Mode::automation : CLMApp::Mode::window);
    // All is stored by now. The engine may still wait for a picture on a drive that doesn't answer, and nobody could
    // start the program again.
    std::thread([result] {
        std::this_thread::sleep_for(std::chrono::seconds(10));
        std::_Exit(result);
    }).detach();
    return result;
}
