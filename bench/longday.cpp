// A reader's long day, made up from a number: actions at random in the real program, with all that he may do wrong, and
// starts, ends and kills in between. Says what broke, what was lost and what it cost.
//
//   longday SEED ACTIONS [HOME [STARTS]]
//
// HOME is a folder to begin with, and to go on with another time; it needs books. Nothing outside it is changed, and
// the web isn't reached. STARTS is how often the program is started on the way.

#include "longday/Reader.h"
#include "longday/Records.h"
#include "longday/Watch.h"

#include "app/Application.h"
#include "app/SingleInstance.h"
#include "core/AppPaths.h"
#include "web/WebScheme.h"

#include <QApplication>
#include <QDir>
#include <QNetworkProxy>
#include <QProcess>

#include <csignal>
#include <cstdio>
#include <filesystem>
#include <map>
#include <thread>

#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace
{

constexpr auto lifeSwitch = "--life";

/// One start of the program, until the reader or something else ends it.
int live(int argc, char** argv)
{
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    CSingleInstance instance;
    {
        const QCoreApplication application(argc, argv);
        if (!instance.Create(CLMAppPaths().GetDataFolder(), {}))
            return EXIT_FAILURE;
    }
    lm::registerWebScheme();
    QApplication application(argc, argv);
    QApplication::setQuitOnLastWindowClosed(false);
    QNetworkProxy::setApplicationProxy({QNetworkProxy::HttpProxy, QStringLiteral("127.0.0.1"), 9});
    const longday::Watch watch;
    setvbuf(stdout, nullptr, _IOLBF, 0);
    const longday::Reader reader(QString::fromLocal8Bit(argv[2]).toUInt(), QString::fromLocal8Bit(argv[3]).toInt());
    return CLMApp().Run(instance, {}, CLMApp::Mode::window);
}

/// The program in a home of its own.
void moveInto(const QDir& home)
{
    const auto folder = [&](const char* variable, const char* name) {
        home.mkpath(QLatin1String(name));
        qputenv(variable, home.absoluteFilePath(QLatin1String(name)).toUtf8());
    };
    folder("HOME", "home");
    folder("XDG_DATA_HOME", "data");
    folder("XDG_CONFIG_HOME", "config");
    folder("XDG_CACHE_HOME", "cache");
    folder("XDG_RUNTIME_DIR", "run");
    folder("TMPDIR", "tmp");
    home.mkpath(QStringLiteral("files"));
    QDir::setCurrent(home.path());
    std::filesystem::permissions(home.filePath(QStringLiteral("run")).toStdString(), std::filesystem::perms::owner_all);
    // What the desktop would open elsewhere.
    qputenv("BROWSER", "true");
    qputenv("QT_LOGGING_RULES", "qt.webenginecontext=false");
    if (geteuid() == 0)
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
}

/// Waits for the processes that the program leaves behind, and ends those that stay.
int countLeftovers()
{
    using namespace std::chrono_literals;
    std::vector<longday::Process> left;
    for (int tries = 0; tries < 50; ++tries, std::this_thread::sleep_for(100ms)) {
        while (waitpid(-1, nullptr, WNOHANG) > 0) {
        }
        left = longday::childrenOf(getpid());
        if (left.empty())
            return 0;
    }
    for (const longday::Process& process : left) {
        std::printf("left behind: %s\n", process.name.c_str());
        kill(process.id, SIGKILL);
    }
    return static_cast<int>(left.size());
}

} // namespace

int main(int argc, char** argv)
{
    if (argc > 3 && !qstrcmp(argv[1], lifeSwitch))
        return live(argc, argv);
    if (argc < 3) {
        std::fputs("longday SEED ACTIONS [HOME [STARTS]]\n", stderr);
        return 2;
    }
    const QCoreApplication application(argc, argv);
    const unsigned seed = QByteArray(argv[1]).toUInt();
    const int actions = QByteArray(argv[2]).toInt();
    QDir home(argc > 3 ? QString::fromLocal8Bit(argv[3]) : QStringLiteral("longday"));
    const int starts = argc > 4 ? QByteArray(argv[4]).toInt() : 10;
    moveInto(home);
    // Processes of the engine whose program was killed come to this one.
    prctl(PR_SET_CHILD_SUBREAPER, 1);
    setvbuf(stdout, nullptr, _IOLBF, 0);

    std::map<QByteArray, int> faults;
    int done = 0;
    for (unsigned start = 0; done < actions; ++start) {
        QProcess program;
        program.setProcessChannelMode(QProcess::MergedChannels);
        program.start(QCoreApplication::applicationFilePath(),
                      {QLatin1String(lifeSwitch), QString::number(seed + start), QString::number(actions / starts)});
        while (program.waitForReadyRead(-1) || program.canReadLine())
            while (program.canReadLine()) {
                const QByteArray line = program.readLine();
                std::fputs(line.constData(), stdout);
                done += line[0] >= '0' && line[0] <= '9';
                if (line[0] == '!')
                    ++faults[line];
            }
        program.waitForFinished(-1);
        std::printf("= seed %u %s %d\n", seed + start,
                    program.exitStatus() == QProcess::NormalExit ? "ended with" : "was ended by signal",
                    program.exitCode());
        if (const int left = countLeftovers())
            ++faults["! left processes behind: " + QByteArray::number(left) + '\n'];
    }
    std::printf("= %d actions from seed %u on\n", done, seed);
    for (const auto& [fault, times] : faults)
        std::printf("%d times %s", times, fault.constData());
    return !faults.empty();
}
