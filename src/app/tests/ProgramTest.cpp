/*
 * Runs the built program as a child process on a private session bus and judges it from outside,
 * by its D-Bus replies, its exit code and the files it leaves. The bus is started once, while each
 * test gets fresh data folders through environment variables that the child inherits. A test
 * starts the program, waits until its service name is on the bus, talks to it as a client and
 * waits for its end. After each test the name has to be free again, or the next program would meet
 * the old one.
 */
#include "app/Server.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "core/SettingsFile.h"
#include "library/Library.h"
#include "shell/StudyView.h"
#include "zidwriter/ZidWriter.h"

#include <QDBusConnectionInterface>
#include <QDBusInterface>
#include <QDBusReply>
#include <QProcess>
#include <QtTest>

#include <csignal>

/// Starts the program itself, on a session bus of its own.
class ProgramTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanupTestCase();
    void init();
    void cleanup();

    void aSecondStartHandsItsBookOver();
    void afterAKillTheNextStartWorks();
    void systemEndsIt_data();
    void systemEndsIt();
    void itLivesWhileAClientHoldsIt();
    void aCallStartsIt();
    void itAnswersOtherPrograms();
    void nobodyBlocksIt();

private:
    // Milliseconds. It is an upper limit for processes, replies and polls and not a delay: a wait
    // ends as soon as its condition holds.
    static constexpr int patience = 30'000;

    std::unique_ptr<QProcess> start(const QStringList& arguments = {}, const QString& folder = {});
    /// Another program of the session.
    QDBusConnection client() const { return QDBusConnection::connectToBus(m_address, "client"); }
    // Tells whether somebody owns the service name, not which process it is. A started program
    // counts as ready from then on.
    bool isRunning() const;
    /// Of the interface "lanternist." and what stands before the dot, unless it has a name of its own.
    QDBusMessage ask(const QString& object, const QString& method, const QVariantList& arguments = {}) const;
    /// Its place is free for the next one.
    static bool hasEnded(QProcess& program) { return program.waitForFinished(patience); }

    // Keeps the private bus alive for the whole run.
    QProcess m_bus;
    QString m_address;
    // Replaced before each test, which deletes the folder of the previous one.
    std::unique_ptr<QTemporaryDir> m_home;
};

// Returns without waiting, so the caller has to wait for isRunning() or hasEnded(). The result
// must be kept as long as the program is needed, since the destructor of QProcess kills a process
// that still runs. An empty folder means the working directory of the test.
std::unique_ptr<QProcess> ProgramTest::start(const QStringList& arguments, const QString& folder)
{
    auto program = std::make_unique<QProcess>();
    program->setProcessChannelMode(QProcess::ForwardedChannels);
    program->setWorkingDirectory(folder);
    program->start(QCoreApplication::applicationDirPath() + "/../lm", arguments);
    return program;
}

bool ProgramTest::isRunning() const
{
    return client().interface()->isServiceRegistered(CLMServer::serviceName);
}

// Runs before the first init(), so "--register" still sees the environment in which the test was
// started. It has to end before the bus starts.
void ProgramTest::initTestCase()
{
    // The bus reads what can be started when it starts itself.
    QVERIFY(hasEnded(*start({"--register"})));
    // dbus-run-session keeps its bus as long as its command runs. The shell prints the address and
    // turns into cat, which waits until its input is closed.
    m_bus.start("dbus-run-session", {"--", "sh", "-c", "echo $DBUS_SESSION_BUS_ADDRESS; exec cat"});
    QVERIFY(m_bus.waitForReadyRead(patience));
    m_address = QString::fromUtf8(m_bus.readLine().trimmed());
    // Children find the bus through this variable. The connections made here pass the address
    // themselves.
    qputenv("DBUS_SESSION_BUS_ADDRESS", m_address.toUtf8());
}

void ProgramTest::cleanupTestCase()
{
    QDBusConnection::disconnectFromBus("client");
    // cat reaches the end of its input and exits, and the bus goes with it.
    m_bus.closeWriteChannel();
    m_bus.waitForFinished(patience);
}

void ProgramTest::init()
{
    m_home = std::make_unique<QTemporaryDir>();
    // A child gets its environment when it starts, so both variables have to be set before a test
    // calls start().
    qputenv("LANTERNIST_SHARED", m_home->filePath("shared").toUtf8());
    qputenv("LANTERNIST_DATA", m_home->filePath("data").toUtf8());
}

// The client goes first, because the program may live as long as a client holds it. The name on
// the bus is asked and not a process, since aCallStartsIt() has no QProcess to wait for.
void ProgramTest::cleanup()
{
    QDBusConnection::disconnectFromBus("client");
    QTRY_VERIFY_WITH_TIMEOUT(!isRunning(), patience);
}

void ProgramTest::aSecondStartHandsItsBookOver()
{
    const auto first = start();
    QTRY_VERIFY_WITH_TIMEOUT(isRunning(), patience);

    // Spaces and letters beyond ASCII have to survive the way from one process to the other.
    const QString folder = m_home->filePath("Bücher für Zoë");
    QVERIFY(QDir().mkpath(folder));
    lm::ZidWriter writer(
        {.id = 4711, .title = "Small", .abbreviation = "S", .category = "Bibles", .syncType = "verse"});
    writer.beginNode({});
    writer.text("In the beginning");
    writer.write(folder + "/Été à Paris.zid");
    // The name is relative and means something only in the second program's working directory. The
    // first one runs elsewhere, so the name alone wouldn't do.
    const auto second = start({"Été à Paris.zid"}, folder);
    QVERIFY(hasEnded(*second));
    QCOMPARE(second->exitCode(), 0);

    const CLMAppPaths paths;
    LMLibrary::CLibrary library;
    // The second program may end before the first has taken the book in, so the library file is
    // opened again until the book is there.
    QTRY_VERIFY_WITH_TIMEOUT(
        library.Open(paths.GetLibraryFile()) == LMLibrary::CLibrary::State::opened && library.FindBook(4711), patience);
    QCOMPARE(first->state(), QProcess::Running);
    // The open windows are read from disk below, so the first program has to have ended by then.
    first->terminate();
    QVERIFY(hasEnded(*first));

    CLMStudyView windows;
    QVERIFY(windows.Load());
    QCOMPARE(windows.m_documents.size(), 1U);
    QCOMPARE(windows.m_documents.front().m_lBookId, 4711);
}

void ProgramTest::afterAKillTheNextStartWorks()
{
    const auto killed = start();
    QTRY_VERIFY_WITH_TIMEOUT(isRunning(), patience);
    // This is SIGKILL, which leaves the program no chance to tidy up or save.
    killed->kill();
    QVERIFY(hasEnded(*killed));

    const auto next = start();
    QTRY_VERIFY_WITH_TIMEOUT(isRunning(), patience);
    next->terminate();
    QVERIFY(hasEnded(*next));
    QCOMPARE(next->exitCode(), 0);
}

void ProgramTest::systemEndsIt_data()
{
    QTest::addColumn<int>("signal");
    QTest::newRow("terminated") << SIGTERM;
    QTest::newRow("its terminal is closed") << SIGHUP;
}

void ProgramTest::systemEndsIt()
{
    QFETCH(int, signal);
    const auto program = start();
    QTRY_VERIFY_WITH_TIMEOUT(isRunning(), patience);
    // SIGXFSZ is sent first. Its default action ends a process, so a program that didn't handle it
    // would show a CrashExit below and not a NormalExit.
    const auto process = static_cast<pid_t>(program->processId());
    ::kill(process, SIGXFSZ); // one of its files has grown to its limit, which is no end
    ::kill(process, signal);
    QVERIFY(hasEnded(*program));
    QCOMPARE(program->exitStatus(), QProcess::NormalExit);
    QCOMPARE(program->exitCode(), 0);

    // Fresh settings replace those of this process, so that the flag below comes from the file the
    // program wrote and not from an earlier row.
    CLMSettings::Reset(std::make_unique<CLMSettings>());
    QCOMPARE(LoadSettings(), QString());
    QVERIFY2(!CLMSettings::Instance()->m_firstrun.m_value, "the preferences were not saved");
}

void ProgramTest::itLivesWhileAClientHoldsIt()
{
    const auto program = start({"--automation"});
    QTRY_VERIFY_WITH_TIMEOUT(isRunning(), patience);
    {
        // Both interfaces are gone at the end of this block, but the connection "client" stays
        // open. It alone has to keep the program alive through the 300 ms below.
        QDBusInterface server(CLMServer::serviceName, "/LMServer", {}, client());
        const QDBusReply<QDBusObjectPath> root = server.call("Application");
        QVERIFY2(root.isValid(), qPrintable(root.error().message()));
        QCOMPARE(QDBusReply<QDBusObjectPath>(server.call("Application")).value(), root.value());
        // The box is open while the program goes on answering.
        QVERIFY(QDBusReply<void>(server.call("About")).isValid());
        const QDBusReply<QString> version = server.call("Version");
        QDBusInterface automation(CLMServer::serviceName, root.value().path(), "lanternist.ILanternist12", client());
        QCOMPARE(automation.property("Version").toString(), version.value());
        QVERIFY(automation.property("TranslationList").toString().contains("KJV;"));
    }
    QVERIFY(!program->waitForFinished(300));
    // No signal is sent: losing its last client has to be enough to end the program. Nothing here
    // closes the box of About either.
    QDBusConnection::disconnectFromBus("client");
    QVERIFY(hasEnded(*program));
    QCOMPARE(program->exitCode(), 0);
}

// Nothing calls start() here. The bus starts the program by what "--register" left, and holds the
// call back until the service name is taken.
void ProgramTest::aCallStartsIt()
{
    QDBusInterface server(CLMServer::serviceName, "/LMServer", {}, client());
    QVERIFY(QDBusReply<QString>(server.call("Version")).isValid());
    QVERIFY(QDBusReply<void>(server.call("Release")).isValid());
}

// The method is given as "ILM12Book.ContentByRef": what stands before the dot completes the
// interface "lanternist.ILM12Book", the rest is the member. The message is built by hand, without
// a proxy, so wrong objects and argument types reach the program as they are. An error comes back
// as a message too.
QDBusMessage ProgramTest::ask(const QString& object, const QString& method, const QVariantList& arguments) const
{
    QDBusMessage call =
        QDBusMessage::createMethodCall(CLMServer::serviceName, "/Lanternist12" + object,
                                       "lanternist." + method.section('.', 0, 0), method.section('.', 1));
    call.setArguments(arguments);
    return client().call(call, QDBus::Block, patience);
}

void ProgramTest::itAnswersOtherPrograms()
{
    QVERIFY(QDir().mkpath(m_home->filePath("shared/books")));
    lm::ZidWriter writer({.id = 4711,
                          .kind = lm::ZidWriter::Kind::Verses,
                          .title = "Small",
                          .abbreviation = "KJV",
                          .category = "Bibles",
                          .syncType = "verse"});
    writer.beginNode({.sync = {1, 1, 1}});
    writer.text("In the beginning");
    writer.beginNode({.sync = {1, 1, 2}});
    writer.text("And the earth");
    writer.write(m_home->filePath("shared/books/small.zid"));
    const auto program = start({"--automation"});
    QTRY_VERIFY_WITH_TIMEOUT(isRunning(), patience);

    // Asks for an object and cuts the 13 characters of "/Lanternist12" off its path, because ask()
    // puts them in front again: "/Lanternist12/Books/Default" becomes "/Books/Default".
    const auto path = [this](const QString& method, const QVariantList& arguments = {}) {
        return ask({}, "ILanternist12." + method, arguments)
            .arguments()
            .value(0)
            .value<QDBusObjectPath>()
            .path()
            .mid(13);
    };
    const QString popup = path("PopupWindow");
    const QString invalid = "org.freedesktop.DBus.Error.InvalidArgs";
    const QString failed = "org.freedesktop.DBus.Error.Failed";
    // The order counts for the popup: ShowBCV has to fail before LM9CreateWindow and work after
    // it. The path() calls run while the array is built, before the first row is checked. An empty
    // answer means neither a value nor an error.
    const struct {
        QString object;
        QString method;
        QVariantList arguments;
        QString answer; ///< part of it, or the name of the error
    } calls[] = {
        {"/Books/Default", "ILM12Book.ContentByRef", {"Genesis 1:2"}, "And the earth"},
        {"/Books/Default", "ILM12Book.ContentByRef", {"Genesis 1"}, "And the earth"},
        {"/Books/Default", "ILM12Book.ContentByRef", {"Genesis 2"}, failed},
        {path("GetBibleByTrans", {""}), "ILM12Book.ContentByRef", {"Genesis 1:2"}, "And the earth"},
        {path("DefaultBible"), "ILM12Book.ContentByRefBCV", {1, 1, 1}, "In the beginning"},
        {path("GetBibleByTrans", {"KJV"}), "ILM12Book.ContentByRef", {"Gen 1:1; 1:2"}, "In the beginning"},
        {"/Books/Default",
         "ILM12Book.ContentByRef",
         {"Genesis-Revelation"},
         "org.freedesktop.DBus.Error.LimitsExceeded"},
        {"/Books/Default", "ILM12Book.ContentByRef", {"a cake"}, invalid},
        {"/Books/Default", "ILM12Book.ContentByRef", {5}, invalid},
        {"/Books/Default", "ILM12Book.ContentByRefBCV", {1, -1, 1}, invalid},
        {"/Books/12", "ILM12Book.ContentByRef", {"Genesis 1:2"}, "org.freedesktop.DBus.Error.UnknownObject"},
        {"/ReferenceRecognizer", "ILM12RefRecognizer.GetBCV", {"John 3:16-18; Acts 2"}, "43 3 16"},
        {"/ReferenceRecognizer", "ILM12RefRecognizer.Parsed", {"John 3:16"}, "true"},
        {"/ReferenceRecognizer", "ILM12RefRecognizer.Parsed", {""}, "false"},
        {path("PictureBook"), "ILM12PictureBook.PicturePath", {1, 1, 1}, failed},
        {"/Importer", "ILMImporter.ImportNotes", {""}, invalid},
        {popup, "ILM12PopupWindow.ShowBCV", {1, 1, 1}, failed}, // no window yet
        {popup, "ILM12PopupWindow.LM9CreateWindow", {0U}, {}},
        {popup, "ILM12PopupWindow.ShowBCV", {1, 1, 1}, {}},
        {popup, "ILM12PopupWindow.ShowBCV", {1, 1, 200}, invalid},
        {popup, "ILM12PopupWindow.ShowPictureReference", {""}, invalid},
    };
    for (const auto& call : calls) {
        const QDBusMessage reply = ask(call.object, call.method, call.arguments);
        // The error name comes first and is empty on success. So the numbers 43, 3 and 16 give "
        // 43 3 16", a refused call gives its error name and message, and a reply without values
        // gives an empty text.
        QStringList values{reply.errorName()};
        for (const QVariant& value : reply.arguments())
            values += value.toString();
        const QString answer = values.join(' ');
        QVERIFY2(call.answer.isEmpty() ? answer.isEmpty() : answer.contains(call.answer),
                 qPrintable(call.method + ": " + answer));
    }
    QDBusConnection::disconnectFromBus("client");
    QVERIFY(hasEnded(*program));
}

void ProgramTest::nobodyBlocksIt()
{
    const auto program = start({"--automation"});
    QTRY_VERIFY_WITH_TIMEOUT(isRunning(), patience);
    // One asks much and waits for nothing; another one dies while the user is to choose a verse for him.
    {
        // The connection stays open when this variable goes, until disconnectFromBus("flood")
        // below. None of the 10,000 replies is waited for.
        QDBusConnection flood = QDBusConnection::connectToBus(m_address, "flood");
        for (int i = 0; i < 10'000; ++i)
            flood.send(QDBusMessage::createMethodCall(CLMServer::serviceName, "/Lanternist12",
                                                      "lanternist.ILanternist12", "VerseFinder"));
    }
    const QString finder = ask({}, "ILanternist12.VerseFinder").arguments().value(0).value<QDBusObjectPath>().path();
    QDBusMessage execute =
        QDBusMessage::createMethodCall(CLMServer::serviceName, finder, "lanternist.ILM12VerseFinder", "Execute");
    execute.setArguments({0U});
    // Sent without waiting, since the reply depends on a choice by the user. The next question
    // goes over the same connection and has to be answered all the same.
    QVERIFY(client().send(execute));
    QVERIFY(ask({}, "ILanternist12.DefaultBible").type() == QDBusMessage::ReplyMessage);

    QDBusConnection::disconnectFromBus("flood");
    QDBusConnection::disconnectFromBus("client");
    QVERIFY(hasEnded(*program));
    QCOMPARE(program->exitCode(), 0);
}

// The test itself shows no window, so it runs with a QCoreApplication and needs no display of its
// own.
QTEST_GUILESS_MAIN(ProgramTest)
#include "ProgramTest.moc"
