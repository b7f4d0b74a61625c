/*
 * Tests that a later start with the same data folder hands its arguments to the program already
 * running and then ends, while starts with other data run by themselves. A CSingleInstance in the
 * test plays the running program: Create takes the folder, Listen begins to answer, and the signal
 * secondInstance brings the arguments that were handed over. Where a later start has to be
 * answered, it runs in a thread of its own while the test's thread turns the event loop.
 * XDG_RUNTIME_DIR, set in initTestCase, holds for the whole process, so a test that changes it
 * affects those after it.
 */
#include "app/SingleInstance.h"

#include "base/SafeFile.h"

#include <QtTest>

#include <thread>

class SingleInstanceTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void argumentsArrive_data();
    void argumentsArrive();
    void startsAtTheSameMomentAllArrive();
    void whoeverStartsItWhileItEndsHasHisOwn();
    void eachHasItsOwnUserData();
    void nobodyWaitsForAnotherComputer();
    void whoSeesAnotherScreenIsTold();
    void startsMeetWithoutRoomOnTheDisk();

private:
    /// What comes of starts that are made while the running program goes about its work.
    static QList<QStringList> startAgain(const QString& data, const QList<QStringList>& starts);

    QTemporaryDir m_home;
};

/// The programs meet in a folder that lies deep.
void SingleInstanceTest::initTestCase()
{
    // A name of 150 letters makes paths in this folder longer than the 108 bytes that Linux allows
    // for the address of a socket.
    const QString folder = m_home.filePath(QString(150, u'x'));
    QVERIFY(QDir().mkpath(folder));
    QVERIFY(QFile::setPermissions(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
    qputenv("XDG_RUNTIME_DIR", QFile::encodeName(folder));
}

// Gives back the arguments in the order they arrived. An empty list stands for failure: the first
// Create was refused, or 20 seconds went by before all starts had both ended and arrived.
QList<QStringList> SingleInstanceTest::startAgain(const QString& data, const QList<QStringList>& starts)
{
    CSingleInstance running;
    if (!running.Create(data, {}))
        return {};
    // Started elsewhere, as over the network, the others have another folder for their sockets.
    const QTemporaryDir elsewhere;
    const QByteArray folder = qgetenv("XDG_RUNTIME_DIR");
    QList<QStringList> arrived;
    connect(&running, &CSingleInstance::secondInstance, &running, [&](const QStringList& it) {
        // As when the user has to answer something first: the other start ends meanwhile.
        QTest::qWait(20);
        arrived.append(it);
    });

    std::atomic<int> ended = 0;
    std::vector<std::thread> others;
    // The arguments are copied into the thread, as the loop goes on meanwhile. The rest is taken
    // by reference, which holds because the threads are joined before the function returns.
    for (const QStringList& arguments : starts)
        others.emplace_back([&, arguments] {
            // False from Create means that the start was handed over. One that took itself for the
            // first wouldn't be counted, and the wait below would run out.
            if (!CSingleInstance().Create(data, arguments))
                ++ended;
        });
    running.Listen([] { return true; });
    qputenv("XDG_RUNTIME_DIR", QFile::encodeName(elsewhere.path()));
    const bool allEnded =
        QTest::qWaitFor([&] { return ended == starts.size() && arrived.size() == starts.size(); }, 20'000);
    for (std::thread& other : others)
        other.join();
    qputenv("XDG_RUNTIME_DIR", folder);
    return allEnded ? arrived : QList<QStringList>();
}

void SingleInstanceTest::argumentsArrive_data()
{
    QTest::addColumn<QStringList>("arguments");
    QTest::newRow("none") << QStringList();
    QTest::newRow("blanks, accents, line breaks")
        << QStringList{"/home/Zoë/Été à Paris.zid", "", " ", "a\nb", "“Ω” 文"};
    // 3,000,000 letters of two bytes each make 6 MB, far more than a socket takes in one piece;
    // 256 is the first length that doesn't fit into one byte.
    QTest::newRow("long ones") << QStringList{QString(3'000'000, u'é'), QString(256, u'x')};
}

void SingleInstanceTest::argumentsArrive()
{
    QFETCH(QStringList, arguments);
    const QTemporaryDir data;
    QCOMPARE(startAgain(data.path(), {arguments}), QList<QStringList>{arguments});
}

void SingleInstanceTest::startsAtTheSameMomentAllArrive()
{
    const QTemporaryDir data;
    QList<QStringList> starts;
    // The numbers 10 to 29 have two digits each, so that sorted as text they stand as they were
    // made; "9" would come after "10". Sorting is needed since the order of arrival is open.
    for (int i = 10; i < 30; ++i)
        starts.append({QString::number(i)});
    QList<QStringList> arrived = startAgain(data.path(), starts);
    std::sort(arrived.begin(), arrived.end());
    QCOMPARE(arrived, starts);
}

void SingleInstanceTest::whoeverStartsItWhileItEndsHasHisOwn()
{
    const QTemporaryDir data;
    auto ending = std::make_unique<CSingleInstance>();
    QVERIFY(ending->Create(data.path(), {}));
    const QSignalSpy arrived(ending.get(), &CSingleInstance::secondInstance);
    bool isAsked = false;
    // By answering false the running program says that it is about to end, so the other start must
    // not be handed over but become the running one.
    ending->Listen([&] {
        isAsked = true;
        return false;
    });
    bool runs = false;
    std::thread other([&] { runs = CSingleInstance().Create(data.path(), {}); });
    // The result is only kept here and checked after the join: a QVERIFY that fails leaves the
    // function, and destroying a thread that isn't joined would end the whole test program.
    const bool hasCome = QTest::qWaitFor([&] { return isAsked; }, 10'000);
    ending.reset();
    other.join();
    QVERIFY(hasCome);
    QVERIFY(runs);
    QCOMPARE(arrived.size(), 0);
}

void SingleInstanceTest::eachHasItsOwnUserData()
{
    const QTemporaryDir one;
    const QTemporaryDir other;
    CSingleInstance first;
    CSingleInstance second;
    QVERIFY(first.Create(one.path(), {}));
    QVERIFY(second.Create(other.path(), {}));
}

void SingleInstanceTest::nobodyWaitsForAnotherComputer()
{
    const QTemporaryDir data;
    CSingleInstance there;
    QVERIFY(there.Create(data.path(), {}));
    // The note now names another computer in its second line, so the start can't count on an
    // answer. It must run all the same, tell of a problem, and not take 10 seconds over it.
    lm::writeFile(data.filePath(QStringLiteral("running")), "/proc/1/fd/9/socket\nthe other computer");
    CSingleInstance here;
    QElapsedTimer time;
    time.start();
    QVERIFY(here.Create(data.path(), {}));
    QVERIFY(!here.GetProblem().isEmpty());
    QVERIFY(time.elapsed() < 10'000);
}

void SingleInstanceTest::whoSeesAnotherScreenIsTold()
{
    const auto restore = qScopeGuard([display = qgetenv("DISPLAY")] { qputenv("DISPLAY", display); });
    const QTemporaryDir data;
    qputenv("DISPLAY", ":5");
    CSingleInstance atHome;
    QVERIFY(atHome.Create(data.path(), {}));
    const QSignalSpy arrived(&atHome, &CSingleInstance::secondInstance);
    atHome.Listen([] { return true; });
    // Gives the problem that the start told, which is empty if there was none, or "late" if it
    // took more than 10 seconds. The text is read only after the join, so the thread is done with
    // it.
    const auto startOn = [&](const char* display) {
        qputenv("DISPLAY", display);
        QString problem;
        std::atomic<bool> hasEnded = false;
        std::thread other([&] {
            CSingleInstance start;
            start.Create(data.path(), {});
            problem = start.GetProblem();
            hasEnded = true;
        });
        const bool isInTime = QTest::qWaitFor([&] { return bool(hasEnded); }, 10'000);
        other.join();
        return isInTime ? problem : QStringLiteral("late");
    };
    // ":5.0" is screen 0 of display ":5" and thus the same screen. "localhost:10.0" is another
    // one, so that start is told and the count of arrivals stays at 1.
    QCOMPARE(startOn(":5.0"), QString());
    QCOMPARE(arrived.size(), 1);
    QVERIFY(startOn("localhost:10.0").contains(QStringLiteral("another screen")));
    QCOMPARE(arrived.size(), 1);
}

void SingleInstanceTest::startsMeetWithoutRoomOnTheDisk()
{
    const QTemporaryDir data;
    const QTemporaryDir sockets;
    qputenv("XDG_RUNTIME_DIR", QFile::encodeName(sockets.path()));
    QVERIFY(QDir(data.path()).mkdir("running")); // so that no file can be written there
    CSingleInstance running;
    QVERIFY(running.Create(data.path(), {}));
    QSignalSpy arrived(&running, &CSingleInstance::secondInstance);
    running.Listen([] { return true; });
    std::thread other([&] { CSingleInstance().Create(data.path(), {"kjv.zid"}); });
    const bool hasArrived = arrived.wait(10'000);
    other.join();
    QVERIFY(hasArrived);
}

QTEST_GUILESS_MAIN(SingleInstanceTest)
#include "SingleInstanceTest.moc"
