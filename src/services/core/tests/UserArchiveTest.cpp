/*
 * Exercises the user's archive, a zip file in the data folder, mostly through the free functions
 * that write, read, find and remove entries, and in places through lm::UserArchive itself. Before
 * a test runs, init gives it a new temporary folder, so entries of one test don't reach the next.
 * Besides plain storage, the tests imitate trouble: foreign or damaged files, a drive that is
 * away, a full disk and a killed writer. A slow disk is imitated by the fdatasync defined here,
 * which waits for a mutex that a test can hold.
 */
#include "core/UserArchive.h"
#include "base/SafeFile.h"
#include "base/tests/FullDisk.h"
#include "core/AppPaths.h"

#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QTest>

#include <csignal>
#include <mutex>

#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>
#include <zip.h>

/// Held by a test whose disk is slow.
static std::timed_mutex disk;

/// Takes the place of the system's own.
extern "C" int fdatasync(int file)
{
    // The wait ends after 30 seconds and the sync then goes on without the lock, so a test that
    // holds the mutex too long delays a writer but can't hang it.
    const std::unique_lock lock(disk, std::chrono::seconds(30));
    return int(syscall(SYS_fdatasync, file));
}

class UserArchiveTest : public QObject
{
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> m_folder;
    QString m_file;

    // The fixed seed gives the same bytes in every run. The values lie between 1 and 255, so the
    // text holds no zero byte that could be taken for its end.
    static std::string incompressible(std::size_t size)
    {
        QRandomGenerator random(1);
        std::string text(size, ' ');
        std::generate(text.begin(), text.end(), [&] { return char(random.bounded(1, 256)); });
        return text;
    }

private slots:
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        // This has to be set before the path of the archive is asked for in the next line.
        qputenv("LANTERNIST_DATA", m_folder->path().toUtf8());
        m_file = CLMAppPaths().GetUserArchiveFile();
    }

    void withoutAnArchiveNothingIsFoundOrMade()
    {
        // Neither looking nor removing may create the file, which the last check of this test
        // makes sure of.
        QVERIFY(!ReadUserArchiveEntry("settings\\a"));
        QVERIFY(!RemoveUserArchiveEntry("settings\\a"));
        QVERIFY(FindUserArchiveEntries("*").empty());
        QVERIFY(!QFile::exists(m_file));
    }

    void entriesAreReplacedAndRemoved()
    {
        QVERIFY(!WriteUserArchiveEntry("settings\\a", CLMMemBufPtr()));
        QVERIFY(WriteUserArchiveEntry("settings\\a", std::string("first")));
        QVERIFY(WriteUserArchiveEntry("settings\\b", std::string("other")));
        // A slash and a backslash name the same entry, so this replaces "first" instead of adding
        // a third entry.
        QVERIFY(WriteUserArchiveEntry("settings/a", std::string("abc")));
        QCOMPARE(FindUserArchiveEntries("*"), (std::vector<std::string>{"settings\\a", "settings\\b"}));
        // Text is stored with its closing zero: "abc" takes 4 bytes here and in the size below,
        // while ReadUserArchiveText gives back the 3 letters.
        QCOMPARE(ReadUserArchiveEntry("settings\\a")->bytes(), QByteArray("abc", 4));
        QCOMPARE(ReadUserArchiveText("settings\\a"), "abc");

        const std::optional<UserArchiveEntryInfo> info = GetUserArchiveEntryInfo("settings\\a");
        QVERIFY(info && info->size == 4 && std::abs(info->time - time(nullptr)) < 60);

        QVERIFY(RemoveUserArchiveEntry("settings\\a"));
        // Removing an entry that is already gone counts as success as long as there is an archive.
        // Without one, the same call returns false.
        QVERIFY(RemoveUserArchiveEntry("settings\\a"));
        QVERIFY(!FindUserArchiveEntry("settings\\a"));
        QVERIFY(FindUserArchiveEntry("settings\\b"));
        // This takes out the last entry, and the write after it shows that an emptied archive can
        // be filled again.
        QVERIFY(RemoveUserArchiveEntry("settings\\b"));
        QVERIFY(WriteUserArchiveEntry("settings\\b", std::string("back")));
    }

    void aSmallChangeLeavesLargeEntriesAlone()
    {
        const std::string large = incompressible(100'000);
        QVERIFY(WriteUserArchiveEntry("large", large));
        for (const char* text : {"1", "2", "3"})
            QVERIFY(WriteUserArchiveEntry("small", std::string(text)));
        // Compared inside QVERIFY, a mismatch doesn't print the 100'000 bytes.
        QVERIFY(ReadUserArchiveText("large") == large);
        QCOMPARE(ReadUserArchiveText("small"), "3");
    }

    void entriesAreFoundByPattern_data()
    {
        QTest::addColumn<QString>("pattern");
        QTest::addColumn<int>("count");
        // In the pattern itself these are two backslashes, and one in the next row. Both rows find
        // the same two names. The name ending in ".layout" is not among them, because a pattern
        // has to cover the whole name.
        QTest::newRow("two backslashes") << "studyview\\\\*.studyview" << 2;
        QTest::newRow("one") << "studyview\\*.studyview" << 2;
        QTest::newRow("one letter") << "studyview\\?.studyview" << 1;
        QTest::newRow("case") << "studyview\\*.STUDYVIEW" << 0;
    }

    void entriesAreFoundByPattern()
    {
        QFETCH(QString, pattern);
        for (const char* name : {"studyview\\a.studyview", "studyview\\λόγος.studyview",
                                 "studyview\\a.studyview.layout", "settings\\a.studyview"})
            QVERIFY(WriteUserArchiveEntry(name, std::string("x")));
        QTEST(int(FindUserArchiveEntries(pattern.toStdString()).size()), "count");
    }

    void namesOfOlderArchivesAreFound()
    {
        zip_t* const zip = zip_open(m_file.toUtf8(), ZIP_CREATE, nullptr);
        // The entry holds one byte and no closing zero, unlike those written above, and must still
        // be read as "x". The last argument of zip_source_buffer keeps libzip from freeing the
        // literal.
        zip_file_add(zip, "settings\\old", zip_source_buffer(zip, "x", 1, 0), 0);
        QCOMPARE(zip_close(zip), 0);
        QCOMPARE(ReadUserArchiveText("settings\\old"), "x");
        QVERIFY(WriteUserArchiveEntry("settings\\old", std::string("y")));
        QCOMPARE(FindUserArchiveEntries("*").size(), 1U);
    }

    void aFileThatIsNoArchiveIsKeptAside()
    {
        lm::writeFile(m_file, "not an archive");
        // Reading leaves the foreign file where it is. Only the write below moves it aside, and
        // takeKeptName then tells its new name once: the second call gives an empty string.
        QVERIFY(!ReadUserArchiveEntry("settings\\a"));
        QCOMPARE(lm::readFile(m_file), "not an archive");
        QVERIFY(WriteUserArchiveEntry("settings\\a", std::string("x")));
        QCOMPARE(ReadUserArchiveText("settings\\a"), "x");
        const QString kept = lm::UserArchive::takeKeptName();
        QCOMPARE(lm::readFile(m_folder->filePath(kept)), "not an archive");
        QCOMPARE(lm::UserArchive::takeKeptName(), QString());
    }

    void aDamagedEntryTakesNoOtherWithIt()
    {
        for (const char* name : {"changing", "bad", "good", "old"})
            QVERIFY(WriteUserArchiveEntry(name, std::string(name)));
        QByteArray bytes = lm::readFile(m_file);
        constexpr int header = 30;
        // The search starts at 1 to pass over the signature of the first entry at 0. As many bytes
        // are put in as are taken out, so the positions of the other entries stay right.
        bytes.replace(bytes.indexOf("PK\3\4", 1), header, QByteArray(header, '?')); // of the second entry
        lm::writeFile(m_file, bytes);

        QVERIFY(WriteUserArchiveEntry("changing", std::string("changed")));
        // The damaged file is kept byte for byte, while the new archive takes over what could
        // still be read. "bad" is lost, and "changing" now stands behind "good".
        QCOMPARE(lm::readFile(m_folder->filePath(lm::UserArchive::takeKeptName())), bytes);
        QVERIFY(RemoveUserArchiveEntry("old"));
        QCOMPARE(FindUserArchiveEntries("*"), (std::vector<std::string>{"good", "changing"}));
        QCOMPARE(ReadUserArchiveText("good"), "good");
        QCOMPARE(ReadUserArchiveText("changing"), "changed");
    }

    /// The folder in which it was mounted stays, and is empty.
    void nothingIsStoredWhereADriveIsAway()
    {
        const QString drive = m_folder->filePath("drive"), away = m_folder->filePath("away"), data = drive + "/data";
        qputenv("LANTERNIST_DATA", data.toUtf8());
        QVERIFY(WriteUserArchiveEntry("answers\\a", std::string("first")));
        // An empty folder in place of the renamed one looks like a mount point without its drive.
        // A write that simply made the missing folders would start a second archive there.
        QVERIFY(QDir().rename(drive, away) && QDir().mkdir(drive));
        QVERIFY(!WriteUserArchiveEntry("answers\\a", std::string("second")));
        QVERIFY2(ExplainUserArchive().contains("connect it again"), qPrintable(ExplainUserArchive()));
        QVERIFY(QDir(drive).isEmpty());
        QVERIFY(QDir().rmdir(drive) && QDir().rename(away, drive));
        QCOMPARE(ReadUserArchiveText("answers\\a"), "first");
        QVERIFY(WriteUserArchiveEntry("answers\\a", std::string("second")));
    }

    /// As on a disk that another computer has, too.
    void whatIsReplacedWhileItIsReadIsNotDamaged()
    {
        QVERIFY(WriteUserArchiveEntry("settings\\a", std::string("x")));
        const QByteArray whole = lm::readFile(m_file);
        // A zip file has its directory at the end, so the first half alone can't be read as an
        // archive.
        lm::writeFile(m_file, whole.first(whole.size() / 2));
        lm::UserArchive archive;
        QVERIFY(archive.isDamaged());
        lm::writeFile(m_file, whole);
        archive.write("settings\\b", "y");
        // The object saw the damage, but the file is whole again before it saves. Saving must go
        // by the file as it is now: nothing is set aside, and the entry already there is kept.
        archive.save();
        QCOMPARE(lm::UserArchive::takeKeptName(), QString());
        QCOMPARE(FindUserArchiveEntries("*").size(), 2U);
    }

    void nobodyWaitsForASlowDisk()
    {
        QVERIFY(WriteUserArchiveEntry("settings\\a", std::string("old")));
        const QByteArray before = lm::readFile(m_file);
        {
            const std::lock_guard slow(disk);
            // Locals end in reverse order, so this one ends while the disk is still held.
            const lm::StoredSoon soon;
            QVERIFY(WriteUserArchiveEntry("settings\\a", std::string("new")));
            QVERIFY(WriteUserArchiveEntry("settings\\b", std::string("other")));
            QCOMPARE(ReadUserArchiveText("settings\\a"), "new");
            QCOMPARE(ReadUserArchiveText("settings\\b"), "other");
            // The reads above already give the new text although the file has not changed yet.
            QVERIFY(lm::readFile(m_file) == before);
        }
        // Written without StoredSoon, this entry is in the file when the call returns, and so are
        // the two that were pending.
        QVERIFY(WriteUserArchiveEntry("settings\\c", std::string("last")));
        QFile::copy(m_file, m_file + ".copy"); // which has what is on the disk
        const lm::UserArchive stored(m_file + ".copy");
        QCOMPARE(stored.names(), (std::vector<std::string>{"settings\\a", "settings\\b", "settings\\c"}));
        QCOMPARE(stored.read("settings\\a")->bytes, QByteArray("new", 4));
    }

    void aFullDiskKeepsWhatWasThere_data()
    {
        QTest::addColumn<int>("room");
        QTest::newRow("none") << 0;
        QTest::newRow("too little") << 50'000;
    }

    void aFullDiskKeepsWhatWasThere()
    {
        QFETCH(int, room);
        QVERIFY(WriteUserArchiveEntry("settings\\a", std::string("old")));
        // The text is 1000 bytes larger than the room in both rows, 1000 against 0 and 51'000
        // against 50'000, and compression can't make it fit.
        const std::string text = incompressible(room + 1000);

        {
            const FullDisk full(room);
            QVERIFY(!WriteUserArchiveEntry("settings\\a", text));
        }
        QCOMPARE(ReadUserArchiveText("settings\\a"), "old");
        // No partly written file may stay behind beside the archive.
        QCOMPARE(QDir(m_folder->path()).entryList(QDir::Files), QStringList("user.db"));
    }

    void aKilledWriterLeavesTheOldOrTheNew()
    {
        const std::string other(1000, 'o');
        QVERIFY(WriteUserArchiveEntry("other", other));
        QVERIFY(WriteUserArchiveEntry("changing", std::string(200'000, 'a')));
        for (int round = 0; round < 30; ++round) {
            const pid_t writer = fork();
            if (writer == 0) {
                // The child never leaves this loop, so it can't run on into the rest of the tests.
                // It ends only by the signal.
                for (char letter = 'a';; letter = letter == 'z' ? 'a' : letter + 1)
                    WriteUserArchiveEntry("changing", std::string(200'000, letter));
            }
            // The pause grows from 1000 to 9700 microseconds over the 30 rounds, so that the
            // signal strikes at different moments of a write.
            usleep(1000 + round * 300);
            kill(writer, SIGKILL);
            waitpid(writer, nullptr, 0);
            const std::optional<std::string> text = ReadUserArchiveText("changing");
            // Each version consists of a single letter, so a mixture of two versions or a
            // shortened text would fail here.
            QVERIFY(text && *text == std::string(200'000, text->front()));
            QCOMPARE(ReadUserArchiveText("other"), other);
        }
    }
};

QTEST_GUILESS_MAIN(UserArchiveTest)
#include "UserArchiveTest.moc"
