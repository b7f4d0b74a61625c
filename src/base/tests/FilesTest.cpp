/*
 * Checks the file helpers of lm against a real file system: finding files by names that books
 * give, reading and writing, folders whose drive has gone, and text in Windows-1252. Tests that
 * touch the disk build their own temporary folder, call the helpers in it and look at what is
 * there afterwards. Failures are expected as lm::FileError, and a failed write has to leave the
 * earlier contents alone. followDrive and makeFolder have effects that later calls go by, so their
 * order within a test matters.
 */
#include "base/BookPath.h"
#include "base/CodePages.h"
#include "base/Drive.h"
#include "base/DriveTimer.h"
#include "base/SafeFile.h"
#include "base/tests/FullDisk.h"

#include <QProcess>
#include <QSignalSpy>
#include <QStorageInfo>
#include <QTemporaryDir>
#include <QTest>

#include <csignal>

#include <sys/stat.h>

class FilesTest : public QObject
{
    Q_OBJECT

private slots:
    // An empty `found` stands for a name that must not lead to any file.
    void namesOutOfBooksFindTheirFile_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("found");
        QTest::newRow("exact") << "maps/Jerusalem.jpg"
                               << "maps/Jerusalem.jpg";
        // The name differs from the file in its separator and in letter case, and neither may
        // matter.
        QTest::newRow("written elsewhere") << "Maps\\JERUSALEM.JPG"
                                           << "maps/Jerusalem.jpg";
        // two.txt and TWO.TXT both exist, so this row and the next need the exact spelling to win
        // over a match that ignores case. That takes a file system that keeps the two apart.
        QTest::newRow("exact spelling first") << "two.txt"
                                              << "two.txt";
        QTest::newRow("other spelling") << "TWO.TXT"
                                        << "TWO.TXT";
        // The name has É as one character, the file has E and a combining accent.
        QTest::newRow("accents apart") << QStringLiteral("maps/\u00C9t\u00E9.txt")
                                       << QStringLiteral("maps/E\u0301te\u0301.txt");
        QTest::newRow("detour inside") << "maps\\..\\two.txt"
                                       << "two.txt";
        QTest::newRow("climbs out") << "..\\outside.txt"
                                    << "";
        // The path ends inside the folder again, but leaving it on the way is enough to be
        // refused.
        QTest::newRow("climbs out and back") << "maps/../../books/two.txt"
                                             << "";
        QTest::newRow("absolute") << "/etc/passwd"
                                  << "";
        QTest::newRow("drive") << "C:\\two.txt"
                               << "";
        // A colon alone makes no drive; the row above has a single letter before it.
        QTest::newRow("title with a colon") << "maps/Faith: its meaning.zid"
                                            << "maps/Faith: its meaning.zid";
        QTest::newRow("missing") << "three.txt"
                                 << "";
        QTest::newRow("nothing") << ""
                                 << "";
    }

    void namesOutOfBooksFindTheirFile()
    {
        QFETCH(QString, name);
        QFETCH(QString, found);
        QTemporaryDir root;
        const QString folder = root.filePath(QStringLiteral("books"));
        // This file exists, so the empty answer for a name that climbs out to it doesn't come from
        // a missing file.
        lm::writeFile(root.filePath(QStringLiteral("outside.txt")), "x");
        for (const char* const file :
             {"maps/Jerusalem.jpg", "maps/Faith: its meaning.zid", "two.txt", "TWO.TXT", "maps/E\u0301te\u0301.txt"})
            lm::writeFile(folder + u'/' + QString::fromUtf8(file), "x");
        QCOMPARE(lm::findBookFile(folder, name), found.isEmpty() ? QString() : folder + u'/' + found);
    }

    void nobodyWaitsForAPipe()
    {
        QTemporaryDir folder;
        const QString path = folder.filePath(QStringLiteral("pipe"));
        // Opening a pipe for reading normally blocks until someone opens it for writing. Nobody
        // does here, so a plain open would hang the test instead of failing.
        QCOMPARE(mkfifo(QFile::encodeName(path), S_IRWXU), 0);
        QCOMPARE(lm::findBookFile(folder.path(), QStringLiteral("pipe")), QString());
        QVERIFY_EXCEPTION_THROWN(lm::readFile(path), lm::FileError);
    }

    void aFileThatCannotBeWrittenKeepsTheOldOne()
    {
        QTemporaryDir folder;
        const QString path = folder.filePath(QStringLiteral("a"));
        lm::writeFile(path, "old");
        lm::writeFile(path, "new");
        QCOMPARE(lm::readFile(path), QByteArray("new"));
        // `a` is a file, so it can't become the folder that this path needs.
        QVERIFY_EXCEPTION_THROWN(lm::writeFile(path + QStringLiteral("/below a file"), "x"), lm::FileError);
        QCOMPARE(lm::readFile(path), QByteArray("new"));
        QVERIFY_EXCEPTION_THROWN(lm::readFile(path + u'b'), lm::FileError);
    }

    void aFolderWhoseDriveIsAwayIsNotMadeAnew()
    {
        const QTemporaryDir place;
        const QString data = place.filePath(QStringLiteral("data")), file = data + QStringLiteral("/answers/a");
        lm::writeFile(file, "before");
        lm::followDrive(data);
        QVERIFY(!lm::isDriveAway(file));
        // Moving the folder away plays the part of a drive that is unplugged.
        QVERIFY(QDir().rename(data, data + u'-'));
        QVERIFY_EXCEPTION_THROWN(lm::writeFile(file, "lost"), lm::FileError);
        QVERIFY(lm::explainDriveAway(file).startsWith(data + QStringLiteral(" isn't there")));
        // The moved folder's path begins with the same letters as the followed one, so comparing
        // bare prefixes would wrongly call it away.
        QVERIFY(lm::isDriveAway(file) && !lm::isDriveAway(data + QStringLiteral("-/answers/a")));
        QVERIFY(!QFile::exists(data));
        QVERIFY(QDir().rename(data + u'-', data));
        // Once the folder is back, writing works again without another followDrive.
        lm::writeFile(file, "after");
        QCOMPARE(lm::readFile(file), QByteArray("after"));
    }

    void nobodyWaitsForASleepingDrive()
    {
        // Declared first and so destroyed last: the mount inside it has ended by the time the
        // folder is removed.
        const QTemporaryDir place;
        const QString drive = place.filePath(QStringLiteral("drive")), disk = place.filePath(QStringLiteral("disk"));
        QVERIFY(QDir().mkpath(drive) && QDir().mkpath(disk));
        QProcess server;
        server.start(QStringLiteral("bindfs"), {QStringLiteral("-f"), disk, drive});
        const auto wakeAndEnd = qScopeGuard([&] {
            if (server.state() != QProcess::Running)
                return;
            // A stopped process acts on SIGTERM only once it continues, so without this
            // waitForFinished would wait in vain.
            kill(pid_t(server.processId()), SIGCONT);
            server.terminate();
            server.waitForFinished();
        });
        // Until the mount stands, the root is that of the file system around the folder.
        const auto isThere = [&] { return QStorageInfo(drive).rootPath() == drive; };
        if (!server.waitForStarted() || !QTest::qWaitFor(isThere))
            QSKIP("No drive that sleeps can be had here: that takes bindfs and the right to mount");
        lm::followDrive(drive);
        // With its server stopped, the mount answers nobody, and whoever asks it for a file hangs.
        kill(pid_t(server.processId()), SIGSTOP);
        lm::DriveTimer timer;
        const QSignalSpy due(&timer, &lm::DriveTimer::due);
        timer.start(1);
        // Far longer than the timer was given, so silence means that it is waiting for the drive.
        QTest::qWait(100);
        QVERIFY(due.isEmpty());
        kill(pid_t(server.processId()), SIGCONT);
        QTRY_VERIFY(!due.isEmpty());
    }

    void emptyFoldersThatWereMadeAreRemoved()
    {
        const QTemporaryDir place;
        QVERIFY(!lm::makeFolder(place.filePath(QStringLiteral("library/books"))));
        QVERIFY(!lm::makeFolder(place.filePath(QStringLiteral("data/log"))));
        // This file keeps `data` from being removed; `library` holds nothing but an empty folder
        // and goes with it.
        lm::writeFile(place.filePath(QStringLiteral("data/notes")), "x");
        lm::removeMadeFolders();
        QCOMPARE(QDir(place.path()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot), QStringList("data"));
        QVERIFY(QFile::exists(place.filePath(QStringLiteral("data/notes"))));
    }

    void aFullDiskIsNamed()
    {
        QTemporaryDir folder;
        const QString path = folder.filePath(QStringLiteral("a"));
        lm::writeFile(path, "old");
        const FullDisk full(5'000);
        // Both sizes exceed the limit of 5,000 bytes. FullDisk ignores SIGXFSZ, so the write fails
        // with EFBIG and the process isn't killed.
        for (const int size : {10'000, 100'000}) {
            try {
                lm::writeFile(path, QByteArray(size, 'x'));
                QFAIL("written");
            } catch (const lm::FileError& error) {
                // The system's words for a file that may not grow.
                QVERIFY2(QString::fromUtf8(error.what()).endsWith(qt_error_string(EFBIG)), error.what());
            }
        }
        const lm::FileError told("/notes", qt_error_string(ENOSPC)); // as the system has it
        QCOMPARE(QString::fromUtf8(told.what()), QStringLiteral("/notes: the disk is full; make room on it"));
        QCOMPARE(lm::readFile(path), QByteArray("old"));
    }

    void olderTextsKeepTheirLetters()
    {
        QCOMPARE(lm::fromWindows1252("\x93\xE9\x94 \x80"), QStringLiteral("“é” €"));
        // Windows-1252 has no α, so a question mark takes its place.
        QCOMPARE(lm::toWindows1252(u"“é” €α"), QByteArray("\x93\xE9\x94 \x80?"));
    }
};

QTEST_GUILESS_MAIN(FilesTest)
#include "FilesTest.moc"
