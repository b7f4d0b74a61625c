#include "app/Application.h"
#include "app/Registration.h"
#include "app/SingleInstance.h"
#include "app/Stores.h"
#include "base/SafeFile.h"
#include "core/AppPaths.h"
#include "web/WebScheme.h"

#include <QApplication>
#include <QDir>
#include <QImageReader>
#include <QLoggingCategory>
#include <QStorageInfo>

#include <cstdio>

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

/// What needs no window, and no display either. Nothing when the program has to run.
std::optional<int> runWithoutWindow(int argc, char** argv, CSingleInstance& instance)
{
    const QCoreApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    if (arguments.contains(registerSwitch))
        return changeRegistration(lm::registerServer);
    if (arguments.contains(unregisterSwitch))
        return changeRegistration(lm::unregisterServer);
    const CLMAppPaths paths;
    const bool canBegin = lm::findFolderProblem(paths).isEmpty();
    if (canBegin && !instance.Create(paths.GetDataFolder(), readArguments()))
        return EXIT_SUCCESS;
    if (canBegin)
        changeRegistration(lm::registerServer);
    return {};
}

} // namespace

int main(int argc, char** argv)
{
    CSingleInstance instance;
    if (const std::optional<int> result = runWithoutWindow(argc, argv, instance))
        return *result;

    prepareEnvironment();
    lm::registerWebScheme();
    QApplication application(argc, argv);
    QApplication::setApplicationName(QStringLiteral("Lanternist"));
    QApplication::setQuitOnLastWindowClosed(false);
    constexpr int mostMegabytes = 512; // of a sheet that was scanned with 600 dpi
    QImageReader::setAllocationLimit(mostMegabytes);
    const bool isAutomation = QCoreApplication::arguments().contains(automationSwitch);
    return CLMApp().Run(instance, readArguments(), isAutomation ? CLMApp::Mode::automation : CLMApp::Mode::window);
}
