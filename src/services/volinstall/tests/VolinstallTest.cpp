#include "volinstall/Volinstall.h"

#include "StandIns.h"
#include "base/SafeFile.h"
#include "base/tests/ReadOnlyFolder.h"
#include "books/parallel/ParallelBookFile.h"
#include "books/user/UserBook.h"
#include "books/user/UserBookManager.h"
#include "books/zid/ZidBook.h"
#include "volinstall/LibraryScanner.h"
#include "words/SearchRuns.h"
#include "zidwriter/ZidWriter.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>
#include <QUrl>

#include <sys/wait.h>
#include <unistd.h>

using namespace LMLibrary;
using namespace LMVolinstall;

namespace
{

// Takes the progress of a scan and drops it. OnProgress answers false, and with that answer the
// scans below run to their end.
struct NoProgress : ILMProgressHandler {
    void OnStart() override {}
    void OnFinish() override {}
    bool OnProgress(float, const QString&) override { return false; }
};

} // namespace

class VolinstallTest : public QObject
{
    Q_OBJECT

private slots:
    // Qt runs this before each test, and before each row of a test with data. The environment
    // variable is set before anything else, because CLMAppPaths has to lead the scanner into the
    // temporary folder and not into a real library. Each test thus starts with one book, number 1
    // in books/OTHER, which is why "Another book" heads so many expected lists.
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        qputenv("LANTERNIST_SHARED", path("").toUtf8());
        m_library = std::make_unique<CLibrary>();
        m_library->Open(path("lib.db3"));
        write("books/OTHER/book.dat", "1 Another book");
        write("books/OTHER/Map.jpg", "a map");
        QCOMPARE(install("books/OTHER").books.size(), 1u);
    }

    // Closes the catalogue while its folder is still there. The folder itself goes when the next
    // init() puts another one into m_folder, or at the end with the test object.
    void cleanup() { m_library.reset(); }

    void aBookComesIntoTheFolderOfItsCategory()
    {
        const lm::SearchRuns runs;
        CLMBookFactory factory;
        factory.AddKind(".zid", [&runs] { return std::make_shared<CLMZidBook>(runs); });
        CLMVolinstall installer(*m_library, factory, path("books"));

        lm::ZidWriter writer({.id = 355,
                              .edition = 2,
                              .title = "Wörter",
                              .abbreviation = "W",
                              .category = "Dictionaries",
                              .syncType = "word"});
        writer.beginNode({});
        writer.text("In the beginning");
        writer.write(path("WORDS.ZID"));
        const QString before = QDir::currentPath();
        // The book is given by a bare name here, so the current folder has to be the temporary
        // one. LOCATION must still come out as a full path, or the entry would depend on where the
        // program was started. The old folder is set again at once, since it holds for the whole
        // process.
        QDir::setCurrent(path(""));
        const Installed first = installer.InstallBook("WORDS.ZID");
        QDir::setCurrent(before);
        QCOMPARE(first.problems, QStringList());
        const _sBook& book = first.books.at(0);
        QCOMPARE(book.BOOKID, 355);
        QCOMPARE(book.EDITIONID, 2);
        QCOMPARE(book.TITLE, "Wörter");
        QCOMPARE(book.TRANSLATION, "W");
        QCOMPARE(book.LOCATION, path("WORDS.ZID"));
        QCOMPARE(m_library->GetFolderInfo(book.PARENTID)->TITLE, "Dictionaries");
        // The second time the full path is given. The same PKID shows that the two spellings lead
        // to one entry.
        QCOMPARE(installer.InstallBook(path("WORDS.ZID")).books.at(0).PKID, book.PKID);

        // Cuts the file down to 300 bytes, which leaves a book that can't be read. The entry is
        // deleted too, so that the installer can't fall back on what it knew; the problem has to
        // name the file.
        QFile(path("WORDS.ZID")).resize(300);
        m_library->DeleteBook(book.PKID);
        QVERIFY(installer.InstallBook(path("WORDS.ZID")).problems.at(0).contains("WORDS.ZID"));
        // Kinds that the program lacks.
        for (const QString& name : {path("books/OTHER"), path("books/OTHER/Map.jpg"), path("missing.zid"), QString()})
            QCOMPARE(installer.InstallBook(name).problems.size(), 1);
        QCOMPARE(titles(), QStringList("Another book"));
    }

    // A file in the system's temporary folder may vanish, so its book is expected below books/
    // afterwards. The two editions have file names of their own, "words 1.zid" and "words 2.zid",
    // and after each round the entry found by the title must have the edition just installed.
    void aNewerEditionIsTakenOutOfTheDownloads()
    {
        // Makes path("tmp") the temporary folder as Qt sees it, for QDir::tempPath() reads this
        // variable on Unix. Without it the installer would take tmp for an ordinary folder and
        // leave the book where it is.
        qputenv("TMPDIR", path("tmp").toUtf8());
        // The variable belongs to the process, and a failed QCOMPARE returns from the test early.
        // The guard unsets it on that way too, so the next tests don't inherit a folder that is
        // gone.
        const auto after = qScopeGuard([] { qunsetenv("TMPDIR"); });
        const lm::SearchRuns runs;
        CLMBookFactory factory;
        factory.AddKind(".zid", [&runs] { return std::make_shared<CLMZidBook>(runs); });
        for (const int edition : {1, 2}) {
            lm::ZidWriter writer({.id = 355, .edition = edition, .title = "Words", .category = "Dictionaries"});
            writer.beginNode({});
            writer.text("In the beginning");
            const QString file = path("tmp/words %1.zid").arg(edition);
            QVERIFY(QDir().mkpath(path("tmp")));
            writer.write(file);
            CLMVolinstall(*m_library, factory, path("books")).InstallBook(file);
            const BookPtr book = m_library->FindBook("Words");
            QCOMPARE(book->EDITIONID, std::uint32_t(edition));
            QVERIFY2(book->LOCATION.startsWith(path("books/")), qPrintable(book->LOCATION));
        }
    }

    // The folder is given, and the entry has to point to the database in it. Folder and book are
    // named differently, "My thoughts" and "Thoughts", so the title can't have been taken from the
    // folder.
    void aBookThatTheUserWroteIsTaken()
    {
        const LMUserBook::CSummaryInfo header = beginOwnBook("My thoughts", "Thoughts");

        const CLMBookFactory factory = ownBookFactory();
        const Installed result = CLMVolinstall(*m_library, factory, path("books")).InstallBook(header.GetFolder());
        QCOMPARE(result.problems, QStringList());
        QCOMPARE(result.books.at(0).TITLE, "Thoughts");
        QCOMPARE(result.books.at(0).CATEGORY, int(ebcUserBooks));
        QCOMPARE(result.books.at(0).LOCATION, header.GetDatabasePath());
    }

    // Three cases: a book in a folder of its own below the temporary one, a book that lies
    // directly in the temporary folder, and two different files with one name.
    void whatLiesInTheTemporaryFolderIsCopied()
    {
        write("tmp/mail/KD4.udf", "7 Lessons");
        write("tmp/mail/lamb.png", "a picture");
        qputenv("TMPDIR", path("tmp").toUtf8());
        const auto after = qScopeGuard([] { qunsetenv("TMPDIR"); });
        // In the second round the copy is there already. It must be recognised, with the same
        // LOCATION and no folder such as "mail-2".
        for (int times = 0; times < 2; ++times) {
            const Installed result = install("tmp/mail/KD4.udf");
            QCOMPARE(result.problems, QStringList());
            QCOMPARE(result.books.at(0).LOCATION, path("books/mail/KD4.udf"));
        }
        QCOMPARE(files("books/mail"), QStringList({"KD4.udf", "lamb.png"}));

        // Directly in the temporary folder the neighbours belong to anybody, so only files with
        // the same base name come along: KD4.udf takes KD4.dsc with it but not the folder mail.
        // The new folder is called after the file, as "tmp" would tell nothing.
        write("tmp/KD4.udf", "8 Psalms");
        write("tmp/KD4.dsc", "its name");
        QCOMPARE(install("tmp/KD4.udf").books.at(0).LOCATION, path("books/KD4/KD4.udf"));
        QCOMPARE(files("books/KD4"), QStringList({"KD4.dsc", "KD4.udf"})); // and nothing else that lies there

        // The May file makes books/News. The June file has the same name but other contents, so it
        // gets books/News-2. Installing each twice shows that the number is counted up for new
        // contents only: June stays in News-2 and doesn't move on to News-3.
        for (const auto& [text, location] :
             {std::pair("%PDF-1.4 May", "books/News/News.pdf"), std::pair("%PDF-1.4 June", "books/News-2/News.pdf")}) {
            write("tmp/News.pdf", text);
            for (int times = 0; times < 2; ++times)
                QCOMPARE(install("tmp/News.pdf").books.at(0).LOCATION, path(location));
        }
    }

    // Each row has what is handed to the installer and where LOCATION must point afterwards. The
    // names mix upper and lower case on purpose, since the expected path has to repeat the
    // spelling on the disk.
    void everyFormOfABookIsTaken_data()
    {
        QTest::addColumn<QString>("given");
        QTest::addColumn<QString>("location");
        QTest::newRow("folder") << "DODI/"
                                << "DODI/BOOK.DAT";
        QTest::newRow("file in it") << "DODI/BOOK.DAT"
                                    << "DODI/BOOK.DAT";
        QTest::newRow("user book") << "FF0010_u"
                                   << "FF0010_u/kd4.udf";
        QTest::newRow("user book's file") << "FF0010_u/kd4.udf"
                                          << "FF0010_u/kd4.udf";
        QTest::newRow("folder around a book") << "Downloads"
                                              << "Downloads/Words.Zid";
        QTest::newRow("folder around a book's folder") << "Discs"
                                                       << "Discs/One/Book.dat";
        // Seven folders lie between the one given and the book, so a search that stops after a few
        // levels fails here.
        QTest::newRow("folder far above a book") << "Archive"
                                                 << "Archive/a/b/c/d/e/f/g/Words.zid";
        // The only row in which the book changes its place: a package is unpacked into books/, in
        // a folder named after the package, and the folder ABC inside of it is dropped.
        QTest::newRow("package") << "ABC_L.LM"
                                 << "books/ABC_L/BOOK.DAT";
    }

    // The books of all rows are written for every row and share the number 7. A search that strays
    // from the given path would therefore find the wrong location, which the comparison with
    // LOCATION tells.
    void everyFormOfABookIsTaken()
    {
        QFETCH(QString, given);
        QFETCH(QString, location);
        write("DODI/BOOK.DAT", "7 New");
        write("FF0010_u/kd4.udf", "7 New");
        write("Downloads/Words.Zid", "7 New");
        // A file of the system beside the book; it must neither be taken for a book nor cause a
        // problem.
        write("Downloads/desktop.ini", "[.ShellClassInfo]\r\nIcon=1\r\n");
        write("Discs/One/Book.dat", "7 New");
        write("Archive/a/b/c/d/e/f/g/Words.zid", "7 New");
        writePackage(path("ABC_L.LM"), {{"ABC\\BOOK.DAT", "7 New"}});

        const Installed result = install(given);
        QCOMPARE(result.problems, QStringList());
        QCOMPARE(result.books.at(0).LOCATION, path(location));
        QCOMPARE(titles(), QStringList({"Another book", "New"}));
    }

    // Follows one package folder through several installations, so the steps depend on one
    // another: number 7 is unpacked, then replaced by a newer package, and then other numbers come
    // beside it.
    void packagesOfOtherSystemsUnpackFlat()
    {
        // Tries what such packages bring along: an entry for the folder itself, backslashes
        // between folders, and names in the old DOS code page, where 0x82 is "é". The two maps
        // differ in case alone. They must end as one file, with the name of the first and the
        // contents of the last, so that the result is the same on any file system.
        writePackage(path("ABC_L.lm"), {{"ABC/", ""},
                                        {"ABC\\BOOK.DAT", "7 New"},
                                        {"ABC\\maps\\J\x82rusalem.jpg", "old"},
                                        {"ABC\\maps\\j\x82RUSALEM.jpg", "map"}});
        QCOMPARE(install("ABC_L.lm").problems, QStringList());
        QCOMPARE(files("books/ABC_L"), QStringList({".package", "BOOK.DAT", "Jérusalem.jpg"}));
        QCOMPARE(lm::readFile(path("books/ABC_L/Jérusalem.jpg")), "map");

        // A newer package of the same book takes its place, whatever the file is called.
        writePackage(path("newer.lm"), {{"book.dat", "7 Newer"}});
        // Number 7 lies in books/ABC_L, so newer.lm is unpacked there and makes no folder "newer".
        // BOOK.DAT has to go although the new file is spelled book.dat; otherwise the folder would
        // hold the book twice where case matters. LOCATION must follow the new spelling.
        QCOMPARE(install("newer.lm").problems, QStringList());
        QCOMPARE(files("books/ABC_L"), QStringList({".package", "book.dat"}));
        QCOMPARE(files("books"), QStringList({"ABC_L", "OTHER"}));
        QVERIFY(QFile::exists(m_library->FindBook(7)->LOCATION));

        // Another book doesn't, even under the same name.
        writePackage(path("other.lm"), {{"book.dat", "8 Eighth"}});
        // Number 8 isn't in the library, so its folder comes from the package name. For number 9
        // that name is OTHER, which number 1 occupies; it gets OTHER-2, and the old book.dat must
        // keep its text.
        QCOMPARE(install("other.lm").books.at(0).LOCATION, path("books/other/book.dat"));
        writePackage(path("OTHER.lm"), {{"book.dat", "9 Ninth"}});
        QCOMPARE(install("OTHER.lm").books.at(0).LOCATION, path("books/OTHER-2/book.dat"));
        QCOMPARE(lm::readFile(path("books/OTHER/book.dat")), "1 Another book");

        // Not in a hidden folder, which scans pass over, and least of all in that of the installer.
        writePackage(path(".installing.lm"), {{"book.dat", "10 Tenth"}});
        QCOMPARE(install(".installing.lm").books.at(0).LOCATION, path("books/_.installing/book.dat"));
        QVERIFY(QFile::exists(path("books/_.installing/book.dat")));
    }

    // hasList tells whether the .package file that unpacking leaves in the folder is still there.
    // Without it the installer has to judge a file beside the book in another way, and it must be
    // just as careful.
    void whatLiesBesideABookStays_data()
    {
        QTest::addColumn<QString>("mine");
        QTest::addColumn<bool>("hasList");
        QTest::newRow("text") << "thoughts.odt" << true;
        QTest::newRow("picture") << "holiday.jpg" << true;
        QTest::newRow("picture, unpacked by an earlier version") << "holiday.jpg" << false;
    }
    // Replacing a package means replacing its folder, so a file that didn't come from the package
    // would be lost. The installation has to be refused instead, with a problem that names the
    // folder.
    void whatLiesBesideABookStays()
    {
        QFETCH(QString, mine);
        QFETCH(bool, hasList);
        writePackage(path("abc.lm"), {{"book.dat", "7 New"}});
        install("abc.lm");
        if (!hasList)
            QVERIFY(QFile::remove(path("books/abc/.package")));
        write("books/abc/" + mine, "mine");
        // The list is taken after the reader's file was added, so that both a lost file and a
        // leftover of the refused unpacking make it differ.
        const QStringList withMine = files("books/abc");
        writePackage(path("abc.lm"), {{"book.dat", "7 Newest"}});
        QVERIFY(install("abc.lm").problems.at(0).contains(path("books/abc")));
        QCOMPARE(files("books/abc"), withMine);
        // Now a book lies one folder deeper. files() lists one level only, so sermons/one.zid
        // needs its own check below. The two rounds make sure that a refused attempt doesn't clear
        // the way for the next one.
        write("books/abc/sermons/one.zid", "8 Sermon");
        const QStringList before = files("books/abc");
        writePackage(path("abc.lm"), {{"book.dat", "7 Newer"}});
        for (int i = 0; i < 2; ++i) {
            QVERIFY(install("abc.lm").problems.at(0).contains(path("books/abc")));
            QCOMPARE(files("books/abc"), before);
            QVERIFY(QFile::exists(path("books/abc/sermons/one.zid")));
        }
        // A refusal must not hide what is in the folder: the scan still finds number 8 there.
        rescan();
        QVERIFY(titles().contains("Sermon"));

        // Maps are of a book, and the system's own files nobody's.
        for (const char* const text : {"9 Atlas", "9 New Atlas"}) {
            // The counterpart of the refusals above. In the second round the folder holds
            // land.map, which came with the package, and .directory, written at the end of the
            // first round; neither may keep "9 New Atlas" from taking the place of "9 Atlas".
            writePackage(path("atlas.lm"), {{"book.dat", text}, {"land.map", "map"}});
            QCOMPARE(install("atlas.lm").problems, QStringList());
            QCOMPARE(lm::readFile(path("books/atlas/book.dat")), text);
            write("books/atlas/.directory", "[Dolphin]");
        }
    }

    // Package and user book agree in both number and folder name, the two things by which a
    // package finds the folder to replace. Even so KD4.udf has to stay alone in its folder, and no
    // second folder may appear beside it.
    void aPackageNeverReplacesTheUsersOwnBook()
    {
        write("books/FF0010_u/KD4.udf", "7 My thoughts");
        install("books/FF0010_u");
        writePackage(path("FF0010_u.lm"), {{"book.dat", "7 Evil"}});
        install("FF0010_u.lm");
        QCOMPARE(files("books/FF0010_u"), QStringList("KD4.udf"));
        QCOMPARE(files("books"), QStringList({"FF0010_u", "OTHER"}));
    }

    // Each row has the bytes of a package and a part of the message expected for it. The damaged
    // ones are made from a good package by changing a few bytes, so that nothing but the intended
    // damage can be the cause.
    void badPackagesLeaveNothing_data()
    {
        QTest::addColumn<QByteArray>("package");
        QTest::addColumn<QString>("reason");
        // Writes the package into a folder of its own and returns its bytes; the folder is deleted
        // on return. Rows are made before the test itself runs, so they carry bytes and no paths.
        const auto pack = [](const std::vector<PackedFile>& files) {
            const QTemporaryDir folder;
            writePackage(folder.filePath("x.lm"), files);
            return lm::readFile(folder.filePath("x.lm"));
        };
        const PackedFile book = {"book.dat", "7 New"};
        // Text that repeats itself, 31 bytes 50 times, so the packed data is much shorter than the
        // 1550 bytes it stands for.
        const QByteArray text = QByteArray("In the beginning was the Word. ").repeated(50);
        const QByteArray good = pack({book, {"text.dat", text}});
        QByteArray changed = good;
        // The first "text.dat" is the name in front of the packed data. It is 8 bytes long, so 10
        // from its start lies just behind it, and one bit is turned there while the directory at
        // the end stays as it was.
        changed[good.indexOf("text.dat") + 10] ^= 1;
        QByteArray claims = good;
        // The last "text.dat" is the one in the directory at the end of a ZIP file. An entry there
        // has 46 bytes before the name and the unpacked size at byte 24, hence 46 - 24 = 22 back.
        // The size is stored lowest byte first, so 00 00 00 40 reads 0x40000000, a gigabyte.
        claims.replace(good.lastIndexOf("text.dat") - 22, 4, QByteArray::fromHex("00000040"));
        QByteArray empty = good;
        // The same field set to zero: the entry claims to be empty although 1550 bytes come out of
        // it.
        empty.replace(good.lastIndexOf("text.dat") - 22, 4, QByteArray(4, '\0'));

        // A ZIP file ends with a record of at least 22 bytes by which the directory is found.
        // Cutting 30 removes that and a bit of the directory.
        QTest::newRow("torn") << good.chopped(30) << "a part of it is missing";
        QTest::newRow("changed") << changed << "the package is damaged";
        QTest::newRow("encrypted") << pack({book, {"text.dat", text, "secret"}}) << "encrypted";
        QTest::newRow("climbs out") << pack({book, {"../OTHER/book.dat", "7 Evil"}}) << "outside of its own folder";
        // Here the name ends with the step upwards and no file name follows: into ABC, back, and
        // once more out of the folder. A check that looks only for ".." at the start would pass
        // it.
        QTest::newRow("climbs out in the end")
            << pack({book, {"ABC\\..\\..", "7 Evil"}}) << "outside of its own folder";
        QTest::newRow("names a drive") << pack({book, {"C:\\OTHER\\book.dat", "7 Evil"}})
                                       << "outside of its own folder";
        // 20 megabytes of blanks pack into very little. The next row has the same message without
        // the data, from the claimed size alone, so a gigabyte need not be written first to find
        // out.
        QTest::newRow("bomb") << pack({book, {"text.dat", QByteArray(20 << 20, ' ')}}) << "more than it can";
        QTest::newRow("claims a gigabyte") << claims << "more than it can";
        QTest::newRow("claims nothing") << empty << "the package is damaged";
        QTest::newRow("no book") << pack({{"text.dat", text}}) << "no book in this package";
        // The message has to name the package and the file in it, as the reader knows only the
        // package.
        QTest::newRow("damaged book") << pack({{"book.dat", "torn"}}) << "x.lm: book.dat: the file is damaged";
        QTest::newRow("book without number") << pack({{"book.dat", "0 New"}}) << "no number";
    }

    // Whatever the reason for the refusal, the package must have left no trace.
    // nothingHasChanged() looks at hidden names too, so a working folder of the installer that is
    // left behind is found.
    void badPackagesLeaveNothing()
    {
        QFETCH(QByteArray, package);
        QFETCH(QString, reason);
        lm::writeFile(path("x.lm"), package);
        const Installed result = install("x.lm");
        QVERIFY(result.books.empty());
        QVERIFY2(result.problems.at(0).contains(reason), qPrintable(result.problems.at(0)));
        nothingHasChanged();
    }

    // An immediate transaction takes SQLite's lock for writing, so the installer can unpack the
    // book but can't enter it. It has to say why and take the unpacked folder away again, since
    // books/ may not hold a book that the catalogue lacks after a failure.
    void aLibraryThatTakesNoBookKeepsTheOldOne()
    {
        writePackage(path("x.lm"), {{"book.dat", "7 New"}});
        sqlite3x::sqlite3_connection other(path("lib.db3"));
        other.execute("begin immediate");
        const QString problem = install("x.lm").problems.at(0);
        QVERIFY2(problem.contains("another program"), qPrintable(problem));
        other.execute("rollback");
        nothingHasChanged();
    }

    void aKilledInstallationLeavesACleanLibrary()
    {
        // The order in the package matters: text.dat is unpacked before book.dat, whose contents
        // end the program when it is opened. The process thus dies with files on the disk and no
        // entry.
        writePackage(path("x.lm"), {{"text.dat", "half a book"}, {"book.dat", "kill"}});
        const pid_t child = installElsewhere("x.lm", false);
        int status = 0;
        waitpid(child, &status, 0);
        // Confirms that the child died by a signal. Had it ended normally, the check for a
        // leftover would test nothing.
        QVERIFY(WIFSIGNALED(status));
        // The folder OTHER and what the killed installer left. The second has to be there now, so
        // that its absence after startAgain() means something.
        QCOMPARE(files("books").size(), 2);
        startAgain();
        nothingHasChanged();
    }

    // Kills the installer in the short time between moving the book into its place and entering
    // it. The child holds the catalogue's lock itself through a second connection, which stretches
    // that time until the parent has seen the file.
    void aKilledInstallationIsFinishedWhenTheBookIsInItsPlace()
    {
        writePackage(path("x.lm"), {{"book.dat", "7 New"}});
        const pid_t child = installElsewhere("x.lm", true);
        const bool isInPlace = QTest::qWaitFor([&] { return QFile::exists(path("books/x/book.dat")); });
        // Comes before the check of isInPlace, because a failed check returns and would leave the
        // child running. waitpid() makes sure that the child, and its lock on the catalogue with
        // it, is gone before startAgain() opens it.
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        QVERIFY(isInPlace);
        startAgain();
        // The entry was never written by the child; it comes from the next installer, which
        // finishes what it finds in place.
        QCOMPARE(m_library->FindBook(7)->LOCATION, path("books/x/book.dat"));
        QVERIFY(!QFile::exists(path("books/.installing")));
    }

    // A second copy changes nothing as long as the first can be read: LOCATION stays in usb/. When
    // that file is gone, the same entry is turned to the copy and keeps folder 5, where the reader
    // had put it.
    void aBookThatWasMovedIsFoundAgain()
    {
        write("usb/new.zid", "7 New");
        const _sBook book = install("usb/new.zid").books.at(0);
        m_library->MoveBook(book.PKID, 5);
        write("copy.zid", "7 New");
        QCOMPARE(install("copy.zid").books.at(0).LOCATION, book.LOCATION);
        QFile::remove(path("usb/new.zid"));
        QCOMPARE(install("copy.zid").books.at(0).LOCATION, path("copy.zid"));
        QCOMPARE(m_library->FindBook(7)->PARENTID, 5u);

        // It could be listed, but nothing could open it.
        write("a.zid", "0 No number");
        QVERIFY(install("a.zid").books.empty());
    }

    // Both files are number 7 in the same edition with different titles, so neither is newer. The
    // library stays with the one it has, and the other isn't listed as known, since it isn't the
    // same book, but reported.
    void anotherPrintingIsNoCopy()
    {
        write("one.zid", "7 Seven");
        install("one.zid");
        write("reprint.zid", "7 Seven, corrected");
        const Installed installed = install("reprint.zid");
        QCOMPARE(installed.books.at(0).LOCATION, path("one.zid"));
        QVERIFY(installed.known.isEmpty());
        QVERIFY(installed.problems.join("").contains("Another printing"));
        QVERIFY(installed.problems.join("").contains(path("reprint.zid"))); // among several, he sees which it is
        // Raises the edition in the library to 2 by changing the file in its place. The unchanged
        // reprint.zid is now plainly older, and the message has to say that instead of calling it
        // another printing.
        write("one.zid", "7.2 Seven");
        install("one.zid");
        QVERIFY(install("reprint.zid").problems.join("").startsWith(path("reprint.zid") + " is an older edition"));
    }

    // The damaged file comes last in the list of names, yet its problem must stand first. The two
    // odd printings share a single message, so two problems are expected for three files.
    void aScanTellsOfDamagedBooksFirst()
    {
        for (const char* const book : {"7 Seven", "8 Eight"}) {
            write(QStringLiteral("books/%1.zid").arg(book[0]), book);
            write(QStringLiteral("books/%1-old.zid").arg(book[0]), book + QByteArray(", once"));
        }
        write("books/x.zid", "torn");
        const QStringList problems = rescan().problems;
        QCOMPARE(problems.size(), 2);
        QVERIFY(problems[0].contains("x.zid"));
        QVERIFY(problems[1].contains("7-old.zid") && problems[1].contains("7.zid"));
        QVERIFY(problems[1].contains("8-old.zid") && problems[1].contains("8.zid"));
    }

    // Loose files and packages go different ways through the installer, so the comparison of two
    // books is tried for each and for a package against a loose file.
    void anotherBookOfTheSameNumberReplacesNothing_data()
    {
        QTest::addColumn<QString>("present");
        QTest::addColumn<QString>("other");
        QTest::newRow("files") << ".zid"
                               << ".zid";
        QTest::newRow("packages") << ".lm"
                                  << ".lm";
        QTest::newRow("file and package") << ".zid"
                                          << ".lm";
    }

    /// Of another maker. A new edition may well have another title.
    void anotherBookOfTheSameNumberReplacesNothing()
    {
        // Numbers are the same throughout, 355, and only title, headings and text can tell whether
        // a book is a later edition or a different work. The steps build on one another: each
        // accepted book is what the next one is compared with.
        QFETCH(QString, present);
        QFETCH(QString, other);
        const lm::SearchRuns runs;
        CLMBookFactory factory;
        // A package has its book as book.dat and a loose file ends in .zid; both are opened by the
        // ZID reader, since print() packs the very bytes of a ZID file.
        for (const char* const kind : {".zid", "book.dat"})
            factory.AddKind(kind, [&runs] { return std::make_shared<CLMZidBook>(runs); });
        CLMVolinstall installer(*m_library, factory, path("books"));
        const QString sermon = "Have faith in God, and let us love one another, as he has loved us from the beginning";
        const QString prayer = "Stay with us, Lord, for the evening comes; the day is far spent, and we are tired";
        // Writes a book with one top node and a node for each heading, all with the same text, and
        // installs it. Edition 4 gets a Strong's number after each word, which breaks up the text
        // without changing what is read.
        const auto print = [&](const QString& kind, const char* title, int edition, const QStringList& headings,
                               const QString& text) {
            lm::ZidWriter writer({.id = 355, .edition = edition, .title = title, .abbreviation = "S", .category = ""});
            writer.beginNode({.level = 0, .title = title, .startsPage = true});
            for (const QString& heading : headings) {
                writer.beginNode({.level = 1, .title = heading, .startsPage = true});
                for (const QString& word : text.split(u' ')) {
                    writer.text(word + u' ');
                    if (edition == 4)
                        writer.strongsNumber("G25");
                }
            }
            const QString file = path(title + kind);
            writer.write(file);
            // Reads the finished ZID file and writes the package over it under the same name. The
            // bytes are in memory before the package is written, so this order works.
            if (kind == ".lm")
                writePackage(file, {{"book.dat", lm::readFile(file)}});
            return installer.InstallBook(file);
        };
        // Asks the book at LOCATION for its title and not the catalogue, which shows whose file is
        // really there.
        const auto titleThere = [&] {
            const QString file = m_library->FindBook(355)->LOCATION;
            return factory.OpenBook(CLMLibraryLocation(file))->GetInformation()->GetTitle();
        };
        QCOMPARE(print(present, "Sermons", 1, {"Faith", "Hope", "Love"}, sermon).problems, QStringList());
        for (const int edition : {1, 2}) {
            // The first has one heading in common with the sermons, the second has all three, and
            // both have another text. So equal headings alone don't make an edition, and neither
            // does the higher number of edition 2.
            for (const Installed& refused : {print(other, "Gardening", edition, {"Apples", "Pears", "Hope"}, prayer),
                                             print(other, "Gardening", edition, {"Faith", "Hope", "Love"}, prayer)}) {
                QVERIFY(refused.books.empty());
                QVERIFY(refused.problems.at(0).contains(path("Gardening" + other)));
                QVERIFY(refused.problems.at(0).contains("Sermons"));
                QCOMPARE(titleThere(), "Sermons");
            }
        }
        // From here on books are accepted. This one has a new title and one heading more, but the
        // three old headings and their text remain.
        QCOMPARE(print(other, "Old Preaching", 2, {"Faith", "Hope", "Love", "Joy"}, sermon).problems, QStringList());
        QCOMPARE(titleThere(), "Old Preaching");
        // Numbering, capitals and an accent differ: "1. FAITH" has to count as "Faith" and "II.
        // Hópe" as "Hope". Compared letter by letter, a new layout would look like a different
        // book.
        QCOMPARE(print(other, "Preaching", 3, {"1. FAITH", "II. H\u00f3pe", "3 Love", "Peace"}, sermon).problems,
                 QStringList());
        QCOMPARE(titleThere(), "Preaching");
        QCOMPARE(print(other, "Preaching with Numbers", 4, {"Faith", "Hope", "Love"}, sermon).problems, QStringList());
        QCOMPARE(titleThere(), "Preaching with Numbers");
        QCOMPARE(print(other, "Daily 2026", 5, {"Faith", "Hope", "Love"}, sermon).problems, QStringList());
        // Headings stay and the whole text changes, as with the refused "Gardening". What is
        // different here is the title, which agrees with that of the present book except for the
        // year.
        QCOMPARE(print(other, "Daily 2027", 6, {"Faith", "Hope", "Love"}, prayer).problems, QStringList());
        QCOMPARE(titleThere(), "Daily 2027");
    }

    // The reverse of a copy that is merely known: the entry's file is still there but can't be
    // read any more. That it exists must not be enough to keep it; the copy takes over the entry
    // along with folder 5.
    void aGoodCopyTakesThePlaceOfADamagedOne()
    {
        write("one.zid", "7 Seven");
        const _sBook book = install("one.zid").books.at(0);
        m_library->MoveBook(book.PKID, 5);
        write("copy.zid", "7 Seven");
        write("one.zid", "torn");
        QVERIFY(install("copy.zid").known.isEmpty());
        QCOMPARE(m_library->FindBook(7)->LOCATION, path("copy.zid"));
        QCOMPARE(m_library->FindBook(7)->PARENTID, 5u);
    }

    void booksWhoseFilesChangeNamesAreFollowed()
    {
        write("books/a.zid", "7 Seven");
        write("books/b.zid", "8 Eight");
        rescan();
        m_library->MoveBook(m_library->FindBook(7)->PKID, 5);
        // Now a.zid and b.zid are both number 8. Number 7 has no file left and keeps its entry
        // with an empty LOCATION, so that its folder isn't forgotten. Number 8 stays with b.zid,
        // which is still right.
        write("books/a.zid", "8 Eight");
        install("books/a.zid");
        QCOMPARE(m_library->FindBook(7)->LOCATION, "");
        QCOMPARE(m_library->FindBook(8)->LOCATION, path("books/b.zid"));
        // Completes the exchange of names. The scan has to give number 7 its file again, in folder
        // 5, and send number 8 to a.zid, all without making new entries; the list of titles below
        // would show a double.
        write("books/b.zid", "7 Seven");
        rescan();
        QCOMPARE(m_library->FindBook(7)->LOCATION, path("books/b.zid"));
        QCOMPARE(m_library->FindBook(7)->PARENTID, 5u);
        QCOMPARE(m_library->FindBook(8)->LOCATION, path("books/a.zid"));
        QCOMPARE(titles(), QStringList({"Another book", "Seven", "Eight"}));
    }

    // Number, edition and path are unchanged and only the title was corrected, so an installer
    // that skips known books too early would keep "Sevn".
    void aBookIsCalledAsItCallsItself()
    {
        write("one.zid", "7 Sevn");
        install("one.zid");
        write("one.zid", "7 Seven");
        install("one.zid");
        QCOMPARE(m_library->FindBook(7)->TITLE, "Seven");
    }

    // The old package stays in books/ while its unpacked book is replaced by a newer one. A scan
    // meets that package each time and may not unpack it over the newer text, neither for a higher
    // edition, 7.2, nor for a corrected printing of the same one, 7.1.
    void aScanLeavesNewerBooksThanThoseOfItsPackages()
    {
        for (const char* const newer : {"7.2 Newer", "7.1 Corrected"}) {
            writePackage(path("books/x.lm"), {{"book.dat", "7.1 First"}});
            install("books/x.lm");
            writePackage(path("newer.lm"), {{"book.dat", newer}});
            QCOMPARE(install("newer.lm").books.at(0).LOCATION, path("books/x/book.dat"));
            rescan();
            QCOMPARE(lm::readFile(path("books/x/book.dat")), newer);
            // Removed from the library, it is still on the disk.
            QVERIFY(m_library->DeleteBook(m_library->FindBook(7)->PKID));
            rescan();
            QCOMPARE(lm::readFile(path("books/x/book.dat")), newer);
            // The next round begins with the first package again and needs the place empty.
            QVERIFY(QDir(path("books/x")).removeRecursively());
        }
    }

    // PDF files have no number, so they get their title from the file name and are recognised by
    // other means. The test moves one file, then renames the whole folder, and expects the old
    // entries to follow each time.
    void pdfFilesOfAFolderAreTaken()
    {
        write("Papers/One.pdf", "%PDF-1.4");
        // An ending in capitals and a line break before the mark of a PDF file; both still have to
        // pass.
        write("Papers/More/Two.PDF", "\n%PDF-1.7");
        for (int time = 0; time < 2; ++time) {
            QCOMPARE(install("Papers").problems, QStringList());
            QCOMPARE(titles(), QStringList({"Another book", "One", "Two"}));
        }
        QVERIFY(QDir().mkdir(path("Documents")) && QFile::rename(path("Papers/One.pdf"), path("Documents/One.pdf")));
        install("Documents");
        QCOMPARE(titles(), QStringList({"Another book", "One", "Two"}));
        QCOMPARE(m_library->FindBook("One")->LOCATION, path("Documents/One.pdf"));
        QVERIFY(QDir().rename(path("Papers"), path("Articles")));
        install("Articles");
        QCOMPARE(titles(), QStringList({"Another book", "One", "Two"}));
        QCOMPARE(m_library->FindBook("Two")->LOCATION, path("Articles/More/Two.PDF"));
        // The ending promises a PDF file and the contents aren't one. It is reported and not
        // entered.
        write("Articles/Letter.pdf", "PK"); // only called so
        QVERIFY(install("Articles").problems.join("").contains("Letter.pdf"));
        QCOMPARE(titles(), QStringList({"Another book", "One", "Two"}));
    }

    // A file is gone only when its folder can be seen and lacks it. If the folder itself is
    // missing, as for Papers/One.pdf, the whole disk may just be out, and the entry must not be
    // given up.
    void whatLiesOnADiskThatIsOutIsntGone()
    {
        const QTemporaryDir disk;
        const CLMBookFactory factory = standInFactory();
        const CLMVolinstall installer(*m_library, factory, path("books"));
        QVERIFY(installer.IsGone(disk.filePath("One.pdf")));
        QVERIFY(!installer.IsGone(disk.filePath("Papers/One.pdf")));
        QVERIFY(QDir(disk.path()).mkdir("Other disk"));
        // With a parent that can't be written to, the answer for One.pdf changes to false as well,
        // although the folder is there. The folder "Other disk" has to be made before this line,
        // while writing is still possible.
        const ReadOnlyFolder disks(disk.path());
        QVERIFY(!installer.IsGone(disk.filePath("One.pdf")));
        QVERIFY(!installer.IsGone(disk.filePath("Papers/One.pdf")));
    }

    void whatLiesInAFolderThatMayNotBeReadIsntGone()
    {
        const CLMBookFactory factory = standInFactory();
        const CLMVolinstall installer(*m_library, factory, path("books"));
        const QString closed = path("books/Closed");
        QVERIFY(QDir().mkpath(closed + "/One"));
        // First the answer with the folder readable, where the file is really missing. After the
        // rights are taken away the same question must be answered with false, since nothing can
        // be seen there.
        QVERIFY(installer.IsGone(closed + "/One/x.zid"));
        QVERIFY(QFile::setPermissions(closed, {}));
        {
            const QTemporaryDir other;
            const ReadOnlyFolder asReader(other.path());
            QVERIFY(!installer.IsGone(closed + "/One/x.zid"));
        }
        // Gives the rights back, as the temporary folder couldn't be emptied otherwise.
        QVERIFY(QFile::setPermissions(closed, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
    }

    void namesThatCantBeReadAreTold()
    {
        write("books/Old/x.zid", "7 Seven");
        const QByteArray folder = path("books/Old").toUtf8();
        // Makes a name that isn't valid UTF-8: 0xFC is "ü" in Latin-1. Qt's own functions would
        // encode the name properly, hence std::rename with raw bytes. The literal is in two parts
        // because the "c" of "cher" is a hexadecimal digit and would be read as part of the
        // escape.
        QCOMPARE(std::rename(folder + "/x.zid", folder + "/B\xFC" + "cher.zid"), 0);
        const QStringList problems = rescan().problems;
        QCOMPARE(problems.size(), 1);
        // The message shows the name as it was meant and advises to rename the file. Installing
        // the folder has to lead to the very same message as the scan.
        QVERIFY2(problems[0].contains("Bücher.zid") && problems[0].contains("Rename"), qPrintable(problems[0]));
        QCOMPARE(install("books/Old").problems, problems);
    }

    // Editions 1, 2 and 3 come in turn, the last as a package. Each is new and becomes the
    // library's. When edition 2 is offered again it is listed as known, by the location of the
    // book the library has in its stead.
    void theNewestEditionIsTheLibrarys()
    {
        write("one/first.zid", "7.1 Words");
        write("two/second.zid", "7.2 More Words");
        writePackage(path("third.lm"), {{"book.dat", "7.3 All Words"}});
        QVERIFY(install("one/first.zid").known.isEmpty());
        for (const char* const name : {"two/second.zid", "third.lm"}) {
            const Installed newer = install(name);
            QVERIFY(newer.known.isEmpty());
            QCOMPARE(newer.books.at(0).TITLE, m_library->FindBook(7)->TITLE);
        }
        QCOMPARE(m_library->FindBook(7)->TITLE, "All Words");
        QCOMPARE(install("two/second.zid").known, QStringList(path("books/third/book.dat")));
        QCOMPARE(m_library->FindBook(7)->EDITIONID, 3);
    }

    // The upper byte of these numbers is the edition: 16777223 is 1 * 2^24 + 7 and 33554439 is 2 *
    // 2^24 + 7. They are therefore different entries of one book, number 7, and the second is put
    // into the folder to which the reader moved the first.
    void aNewEditionStandsBesideTheOldOne()
    {
        write("one/first.zid", "16777223.1 Words");
        write("two/second.zid", "33554439.2 More Words");
        const _sBook old = install("one/first.zid").books.at(0);
        const std::uint32_t mine = m_library->AddFolder("Mine", old.PARENTID);
        QVERIFY(m_library->MoveBook(old.PKID, mine));
        const _sBook added = install("two/second.zid").books.at(0);
        QVERIFY(added.PKID != old.PKID);
        QCOMPARE(added.PARENTID, mine);
    }

    /// Notes are on the edition that has the entry.
    void aNewerEditionTakesTheNotesOfOneThatIsGone_data()
    {
        QTest::addColumn<QString>("newer");
        QTest::addColumn<QString>("movedTo");
        QTest::addColumn<bool>("isScanned");
        QTest::newRow("renamed, and one comes into its place") << "first"
                                                               << "books/renamed" << false;
        QTest::newRow("the same by a scan") << "first"
                                            << "books/renamed" << true;
        QTest::newRow("put on a shelf, and one comes beside it") << "second"
                                                                 << "books/Shelf/first" << false;
        QTest::newRow("the same by a scan, also") << "second"
                                                  << "books/Shelf/first" << true;
        QTest::newRow("taken out, and one comes into its place") << "first"
                                                                 << "elsewhere" << false;
        QTest::newRow("taken out, and one comes beside it") << "second"
                                                            << "elsewhere" << false;
    }
    void aNewerEditionTakesTheNotesOfOneThatIsGone()
    {
        QFETCH(QString, newer);
        QFETCH(QString, movedTo);
        QFETCH(bool, isScanned);
        // Edition 1 is installed properly and its PKID kept, for that is what notes hang on. Then
        // its folder is moved behind the library's back, before edition 2 turns up.
        writePackage(path("first.lm"), {{"book.dat", "16777223.1 Words"}});
        const std::uint32_t entry = install("first.lm").books.at(0).PKID;
        QVERIFY(QDir().mkpath(path("books/Shelf")));
        QVERIFY(QFile::rename(path("books/first"), path(movedTo)));
        // A scan only sees what is below books/, whereas an installation gets its package from a
        // folder outside.
        const QString package = (isScanned ? "books/" : "new/") + newer + ".lm";
        QVERIFY(QDir().mkpath(path("new")));
        writePackage(path(package), {{"book.dat", "33554439.2 More Words"}});
        QStringList titles; // of the entry
        // Collects the entry's title at each change and not just at the end. An entry that is
        // given to the new edition for a moment and then back would pass a final check, but
        // anybody listening would have seen the wrong book.
        connect(m_library.get(), &CLibrary::changed, this, [&] { titles += m_library->GetBookInfo(entry)->TITLE; });
        isScanned ? rescan() : install(package);
        const bool isThere = movedTo.startsWith("books");
        // If the old book is still in books/, the entry must have been "Words" at every signal; if
        // it was taken out, "More Words". The count equals the size only when no other title
        // occurred.
        QCOMPARE(titles.count(isThere ? "Words" : "More Words"), titles.size());
        // For "elsewhere" and "second" this gives books/second/book.dat: the entry went over to
        // the new edition. For "books/renamed" it is books/renamed/book.dat: the entry followed
        // its own book.
        QCOMPARE(m_library->GetBookInfo(entry)->LOCATION, path((isThere ? movedTo : "books/" + newer) + "/book.dat"));
        QVERIFY(m_library->FindEdition(33554439));
    }

    /// The highest bit of its number belongs to the edition.
    void aBookMayHaveMoreThan127Editions()
    {
        write("one/first.zid", "2130706439.127 Old");
        const std::uint32_t entry = install("one/first.zid").books.at(0).PKID;
        write("two/second.zid", "-2147483641.128 New");
        QCOMPARE(install("two/second.zid").books.size(), 1u);
        QCOMPARE(m_library->FindBook(7)->TITLE, "New");
        QVERIFY(m_library->DeleteBook(m_library->FindBook(7)->PKID));
        // The new edition now comes into the file of the old one, after its own entry was deleted.
        // It has to take over the entry of edition 127, whose file no longer exists in that form.
        write("one/first.zid", "-2147483641.128 New");
        QCOMPARE(install("one/first.zid").books.at(0).PKID, entry);
    }

    void aVolumeIniFileListsBooks()
    {
        // Each section tries something else. Book 1 has a publisher, a path in the wrong case and
        // backslashes; Book 2 lies under LMBooks, which its path doesn't mention; Book 3 has a
        // path that leaves the folder; Book 5 has no path at all. Total_Count is 0 and must not
        // stop the reading.
        write("cd/VOLUME.INI", "[Stats]\r\nTotal_Count=0\r\n"
                               "[Book 1]\r\nName=One\r\nPath=\\BIBLES\\One\r\nBookID=1\r\nPubID=5\r\nType=Bible\r\n"
                               "[Book 2]\r\nName=Two\r\nPath=/two/\r\nBookID=2\r\nType=Greek\r\nSyncType=WORD\r\n"
                               "[Book 3]\r\nName=Three\r\nPath=..\\..\\three\r\nBookID=3\r\nType=Bibles\r\n"
                               "[Book 5]\r\nName=Five\r\nBookID=5\r\n");
        write("cd/Bibles/ONE/Book.Dat", "");
        write("cd/LMBooks/Two/book.dat", "");
        for (int time = 0; time < 2; ++time) {
            const Installed result = install("cd/VOLUME.INI");
            // One, Two and Three are entered, Three without a location and with a problem. Five
            // isn't, and a second round adds nothing.
            QCOMPARE(result.books.size(), 3u);
            QCOMPARE(result.problems.size(), 1);
            QVERIFY(result.problems[0].contains("Three"));
            QCOMPARE(titles(), QStringList({"Another book", "One", "Two", "Three", "Lanternist Homepage"}));
        }
        // PubID is in the upper part of the number and BookID in the lower: 5 * 65536 + 1 =
        // 0x050001. Book 2 has no PubID and is plain 2.
        const BookPtr one = m_library->FindBook(0x050001);
        QCOMPARE(one->LOCATION, path("cd/Bibles/ONE/Book.Dat"));
        QCOMPARE(one->CATEGORY, int(ebcBibles));
        QCOMPARE(m_library->GetFolderInfo(one->PARENTID)->TITLE, "Bible");
        const BookPtr two = m_library->FindBook(2);
        QCOMPARE(two->LOCATION, path("cd/LMBooks/Two/book.dat"));
        // The type "Greek" alone is no kind of book here; together with SyncType=WORD it makes a
        // dictionary.
        QCOMPARE(two->CATEGORY, int(ebcDictionaries));
        QCOMPARE(m_library->FindBook(3)->LOCATION, "");
    }

    // Six readable books have to be found in quite different places, while a hidden folder and the
    // program's own parallel books are passed over. All of it must come out the same on a second
    // scan and after the catalogue was lost.
    void aScanFindsEachBookOnce()
    {
        write("books/kjv.ZID", "2 Two");
        write("books/FF0003_u/KD4.udf", "3 Three");
        write("books/.trash/book.dat", "4 Thrown away");
        write("books/parallel/Mine.zid", "9 The program's own");
        write("books/Greek/Lexica/seven.zid", "7 Seven");
        write("LMBooks/Fünf/book.dat", "5 Five");
        write("books/torn.zid", "torn");
        writePackage(path("books/SIX_L.lm"), {{"SIX/book.dat", "6 Six"}});
        const CLMBookFactory factory = standInFactory();
        NoProgress progress;
        for (int time = 0; time < 3; ++time) {
            // The last time the catalogue was lost, and what had been unpacked is still there.
            if (time == 2) {
                // Closed before the file is removed, or the open connection would go on with the
                // deleted catalogue.
                m_library->Close();
                QFile::remove(path("lib.db3"));
            }
            // A program that is killed before its first scan is through scans again.
            QCOMPARE(int(m_library->Open(path("lib.db3"))),
                     int(time == 1 ? CLibrary::State::opened : CLibrary::State::created));
            // The torn file is told of in each of the three rounds, and nothing else is. In the
            // last one SIX_L is on the disk already though the new catalogue knows nothing of it;
            // it has to be taken as it is and not unpacked into SIX_L-2.
            const Installed result = CLMLibraryScanner(*m_library, factory, CLMAppPaths()).Rescan(progress);
            QCOMPARE(result.problems.size(), 1);
            QStringList found = titles();
            // Sorted, because the order in which the books were entered isn't what is tested.
            found.sort();
            QCOMPARE(found, QStringList({"Another book", "Five", "Seven", "Six", "Three", "Two"}));
            QVERIFY(files("books").contains("SIX_L"));
            QVERIFY(!files("books").contains("SIX_L-2"));
        }
    }

    void aRepairedLibraryHasItsParallelBooks()
    {
        for (const char* const title : {"Mine", "Removed"}) {
            const auto file = CreateParallelBookFile(*m_library);
            const lm::BookId id(file->GetDescriptor().m_lBookId);
            // The book's number is read before the title and kind are set, and is handed back with
            // them, so that file and entry agree.
            file->SetDescriptor({title, ParallelBibles, id});
            QVERIFY(file->Save());
            const auto entry = m_library->AddBook({0, id, 0, title, file->GetFileName(), {}, 1, ebcParallelBooks});
            // The "or" deletes only the second book, as its right side isn't reached for "Mine".
            // QByteArray makes it a comparison of the letters; two plain literals would be
            // compared by address.
            QVERIFY(title == QByteArray("Mine") || m_library->DeleteBook(entry));
        }
        m_library->Close();
        // Empties the table through a connection of its own while the library is closed, as the
        // library's own methods would record a removal.
        sqlite3x::sqlite3_connection(path("lib.db3")).execute("delete from LIBRARY"); // as damage does
        m_library->Open(path("lib.db3"));
        // Only "Mine" comes back: the parallel book that the user deleted stays away, and "Another
        // book" isn't this method's business.
        CLMLibraryScanner(*m_library, standInFactory(), CLMAppPaths()).RestoreParallelBooks();
        QCOMPARE(titles(), QStringList("Mine"));
    }

    // Two editions of number 7, and the older one is removed by the reader. After the damage and
    // the rescue the file old.zid is still in books/, but the next scan has to honour the removal.
    // FindEdition is asked, since FindBook(7) would be answered by either edition.
    void aRepairedLibraryHasTheEditionsThatWereKept()
    {
        write("books/old.zid", "7.1 One");
        write("books/new.zid", "16777223.2 One, revised");
        rescan();
        QVERIFY(m_library->DeleteBook(m_library->FindEdition(7)->PKID));
        m_library->Close();
        sqlite3x::sqlite3_connection(path("lib.db3")).execute("delete from LIBRARY"); // as damage does
        QVERIFY(!CLibrary::Rescue(path("lib.db3")).isEmpty());
        QCOMPARE(m_library->Open(path("lib.db3")), CLibrary::State::created);
        rescan();
        QVERIFY(!m_library->FindEdition(7));
        QVERIFY(m_library->FindEdition(16777223));
    }

    // The book lies outside of books/, where a scan doesn't search. It is read again because the
    // library has an entry for it, and so its new title and edition arrive.
    void aScanReadsWhatTheLibraryHasElsewhere()
    {
        write("mine/One.zid", "7.1 One");
        install("mine/One.zid");
        write("mine/One.zid", "7.2 One, revised");
        QCOMPARE(rescan().problems, QStringList());
        QCOMPARE(m_library->FindBook(7)->TITLE, "One, revised");
    }

    // An older edition beside the newer one is ordinary and gives no problem. The one with a quite
    // different title is reported by its path, since it may be another book under the same number.
    void aScanPassesOverOlderEditions()
    {
        write("books/new.zid", "7.2 One, revised");
        write("books/old.zid", "7.01 One");
        QCOMPARE(rescan().problems, QStringList());
        QCOMPARE(m_library->FindBook(7)->LOCATION, path("books/new.zid"));
        write("books/other.zid", "7.1 Of another maker");
        QVERIFY(rescan().problems.join("").contains(path("books/other.zid")));
    }

    // A removed book stays out of the library while its file lies in books/, and is listed in
    // removed instead so that it can be offered. This holds for later editions too: the last
    // number is 16777223, 1 * 2^24 + 7, and so still book 7.
    void aScanLeavesWhatTheReaderHasRemoved()
    {
        write("books/One.zid", "7.1 One");
        rescan();
        QVERIFY(m_library->DeleteBook(m_library->FindBook(7)->PKID));
        for (const char* const edition : {"7.1 One", "7.2 One, revised", "16777223.3 One, once more"}) {
            write("books/One.zid", edition);
            QCOMPARE(rescan().removed.size(), 1u);
            QVERIFY(!m_library->FindBook(7));
        }
    }

    void aScanThatIsKilledBringsNothingBack()
    {
        write("books/One.zid", "7.1 One");
        rescan();
        QVERIFY(m_library->DeleteBook(m_library->FindBook(7)->PKID));
        write("books/Two.zid", "kill");
        // The catalogue is closed before the fork, because an SQLite connection may not be carried
        // over into a child. Parent and child each open it anew.
        m_library.reset();
        const pid_t child = fork();
        if (!child) {
            m_library = std::make_unique<CLibrary>();
            m_library->Open(path("lib.db3"));
            rescan();
            // Leaves without destructors. Otherwise the child could run on into the remaining
            // tests and delete the temporary folder that the parent still uses.
            _exit(0);
        }
        int status = 0;
        waitpid(child, &status, 0);
        // Two.zid ends the program when it is opened, in the middle of the scan. What the scan had
        // gathered about number 7 until then must not show up as an entry at the next start.
        QVERIFY(WIFSIGNALED(status));
        startAgain();
        QVERIFY(!m_library->FindBook(7));
    }

    // A removed package is offered again in two states: with its folder still unpacked, and with
    // the package alone. In both cases the location in removed must be enough for the installer to
    // bring back books/x/book.dat.
    void removedPackagesComeBackWhole()
    {
        writePackage(path("books/x.lm"), {{"book.dat", "7.1 One"}});
        rescan();
        QVERIFY(m_library->DeleteBook(m_library->FindBook(7)->PKID));
        for (const bool isUnpacked : {true, false}) {
            const std::vector<_sBook> removed = rescan().removed;
            QCOMPARE(removed.size(), 1u);
            const CLMBookFactory factory = standInFactory();
            CLMVolinstall(*m_library, factory, path("books")).InstallBook(removed[0].LOCATION);
            QCOMPARE(m_library->FindBook(7)->LOCATION, path("books/x/book.dat"));
            QVERIFY(QFile::exists(path("books/x/book.dat")));
            QVERIFY(m_library->DeleteBook(m_library->FindBook(7)->PKID));
            // Prepares the second round, in which only x.lm is left.
            QVERIFY(!isUnpacked || QDir(path("books/x")).removeRecursively());
        }
    }

    // Four processes scan the same 190 books, 10 to 199, into one catalogue at the same time. None
    // may fail because another is writing, and no book may be entered twice.
    void severalProgramsEnterEachBookOnce()
    {
        for (int i = 10; i < 200; ++i)
            write(QString("books/%1.zid").arg(i), QByteArray::number(i) + " Title");
        m_library.reset();
        std::vector<pid_t> children(4);
        for (pid_t& child : children) {
            child = fork();
            if (child)
                continue;
            CLibrary library;
            library.Open(path("lib.db3"));
            NoProgress progress;
            const Installed result = CLMLibraryScanner(library, standInFactory(), CLMAppPaths()).Rescan(progress);
            // The number of problems becomes the exit code, so the parent can count a child as
            // failed both when it had problems and when it died by a signal.
            _exit(int(result.problems.size()));
        }
        int failed = 0;
        for (const pid_t child : children) {
            int status = 0;
            waitpid(child, &status, 0);
            failed += status != 0;
        }
        QCOMPARE(failed, 0);
        m_library = std::make_unique<CLibrary>();
        m_library->Open(path("lib.db3"));
        // 190 books and the one from init(). Doubled folders at the top would show in the next
        // line, as each process may want to create them.
        QCOMPARE(titles().size(), 191);
        QCOMPARE(m_library->GetChildren(0)->folders.size(), 10u);
    }

    // Own books can have one number and still be different books, as every one from beginOwnBook()
    // does. What is written in them decides: "b" becomes a further book, while "copy" says the
    // same as "a" and is none.
    void ownBooksOfOneNumberAllComeBack()
    {
        // Hides the member of the same name: it begins an own book and puts one section with the
        // given text under its first topic.
        const auto write = [this](const char* folder, const char* text) {
            LMUserBook::CLMUserBookManager book(beginOwnBook(QString("books/") + folder, "Thoughts").GetDatabasePath());
            return book.SetSectionData(book.InsertSection(book.GetTopics().front().key, "One"), text);
        };
        QVERIFY(write("a", "text"));
        // 16711696 is 0xFF0010, the number of the book itself, so this link leads into its own
        // text.
        QVERIFY(write("b", "<a href=\"lm://book/default/16711696/0\">other text</a>"));
        QVERIFY(write("copy", "text"));
        const CLMBookFactory factory = ownBookFactory();
        NoProgress progress;
        for (int time = 0; time < 2; ++time) {
            QCOMPARE(CLMLibraryScanner(*m_library, factory, CLMAppPaths()).Rescan(progress).problems, QStringList());
            QCOMPARE(titles(), QStringList({"Another book", "Thoughts", "Thoughts (2)"}));
        }
        // From a stick, for example.
        QVERIFY(write("../stick/a", "text written on elsewhere"));
        QVERIFY(write("../stick/copy", "text"));
        CLMVolinstall installer(*m_library, factory, CLMAppPaths().GetBooksFolder());
        // An installation doesn't decide by itself here: another text under a number in use is
        // reported, and a text that the library has counts as known.
        QVERIFY(installer.InstallBook(path("stick/a")).problems.join("").contains("another text"));
        QCOMPARE(installer.InstallBook(path("stick/copy")).known.size(), 1);
        const BookPtr other = m_library->FindBook("Thoughts (2)");
        QCOMPARE(other->LOCATION, path("books/b/KD4.udf"));
        LMUserBook::CLMUserBookManager book(other->LOCATION);
        const std::string text = book.GetSectionData(book.GetParentLinks().front().key).value_or("");
        // "b" had to get a new number, as "a" keeps the old one. The link in its text must have
        // been changed along with it, or it would now lead into the other book.
        QVERIFY(QString::fromStdString(text).contains(QString("/%1/").arg(std::int32_t(other->BOOKID))));
        // A copy of the other one that still has its old number, and what the first said before, are no further books.
        QVERIFY(write("copy of b", text.c_str()));
        const QString first = m_library->FindBook("Thoughts")->LOCATION;
        // The first book now says more than its copies. They are no longer equal, but nothing they
        // say is missing in it, so they bring no new book.
        QVERIFY(LMUserBook::CLMUserBookManager(first).SetSectionData(1, "text and more"));
        QVERIFY(installer.InstallBook(path("stick/copy")).problems.join("").contains("says all"));
        QCOMPARE(CLMLibraryScanner(*m_library, factory, CLMAppPaths()).Rescan(progress).problems, QStringList());
        QCOMPARE(titles(), QStringList({"Another book", "Thoughts", "Thoughts (2)"}));
    }

    /// Its folder has another name now, behind that of an old safety copy.
    void noSafetyCopyTakesThePlaceOfAnOwnBook()
    {
        const LMUserBook::CSummaryInfo header = beginOwnBook("books/own", "Diary");
        const CLMBookFactory factory = ownBookFactory();
        CLMLibraryScanner scanner(*m_library, factory, CLMAppPaths());
        NoProgress progress;
        // The first scan enters the own book before there is a copy, so the catalogue knows what
        // was in it.
        scanner.Rescan(progress);
        for (const char* const file : {"/KD4.dsc", "/KD4.udf"})
            lm::writeFile(path("books/copy") + file, lm::readFile(path("books/own") + file));
        // Makes the two differ: the copy keeps the former state and the real book goes on. After
        // the renaming the scan meets "copy" before "diary", and the order of names must not
        // decide which one keeps the entry.
        QVERIFY(LMUserBook::CLMUserBookManager(header.GetDatabasePath()).InsertSection(0, "Written since"));
        QVERIFY(QFile::rename(path("books/own"), path("books/diary")));
        QCOMPARE(scanner.Rescan(progress).problems, QStringList());
        QCOMPARE(m_library->FindBook(0xFF0010)->LOCATION, path("books/diary/KD4.udf"));
        // The copy isn't dropped either. It becomes a book of its own, with a title that tells it
        // apart.
        QCOMPARE(m_library->FindBook("Diary (2)")->LOCATION, path("books/copy/KD4.udf"));
    }

    void anOwnBookOutlivesItsHeader()
    {
        // Verses is chosen because beginOwnBook() makes Words by default; a header restored with
        // mere defaults would be noticed.
        const LMUserBook::CSummaryInfo header = beginOwnBook("books/own", "Thoughts", LMUserBook::Organisation::Verses);
        const CLMBookFactory factory = ownBookFactory();
        CLMLibraryScanner scanner(*m_library, factory, CLMAppPaths());
        NoProgress progress;
        scanner.Rescan(progress);
        QVERIFY(QFile::remove(path("books/own/KD4.dsc")));
        // The name and the kind are no longer in the folder once KD4.dsc is gone. The scan has to
        // write them there again, which the last two comparisons ask of the header and not of the
        // catalogue.
        scanner.Rescan(progress);
        QCOMPARE(m_library->FindBook(0xFF0010)->TITLE, "Thoughts");
        QCOMPARE(header.GetBookName(), "Thoughts");
        QCOMPARE(header.GetUserBookType(), LMUserBook::Organisation::Verses);
    }

    // The first start only takes note of what lies in lmbooks, so number 21 isn't forced on the
    // reader. After that a book counts as new once: 22 comes at the next start and not again when
    // it has been deleted.
    void booksOfALaterVersionComeOnce()
    {
        const auto start = [this] {
            std::vector<int> came;
            for (const _sBook& book :
                 CLMLibraryScanner(*m_library, standInFactory(), CLMAppPaths()).AddNewBooks().books)
                came.push_back(book.BOOKID);
            return came;
        };
        write("lmbooks/OLD/book.dat", "21 The reader has removed it");
        QCOMPARE(start(), std::vector<int>());
        write("lmbooks/NEW/book.dat", "22 A new one");
        QCOMPARE(start(), std::vector<int>{22});
        QVERIFY(m_library->DeleteBook(m_library->FindBook(22)->PKID));
        QCOMPARE(start(), std::vector<int>());
    }

    // The part of a path behind "books/" is looked for in the present books folder, so
    // /home/former/books/One.zid leads to books/One.zid. The number has to agree too: 17 has the
    // same file name, but the book there says 11, and it keeps its path.
    void booksAreFoundInAMovedFolder()
    {
        const auto enter = [this](int id, const QString& location) {
            m_library->AddBook({.BOOKID = lm::BookId(id), .LOCATION = location});
        };
        write("books/One.zid", "11 One");
        write("books/greek/book.dat", "12 Greek");
        write("elsewhere/books/One.zid", "4 Another one");
        enter(11, "/home/former/books/One.zid");
        enter(12, "/home/former/books/greek/book.dat");
        // The next entries have to stay as they are: 13 has no counterpart here, 14 still exists
        // where it is, 15 is a web address, and 16 has nothing behind "books/".
        enter(13, "/media/stick/books/not here.zid");
        enter(14, path("elsewhere/books/One.zid"));
        enter(15, "https://example.org/books/One.zid");
        enter(16, "/home/former/books/");
        enter(17, "/media/stick/books/One.zid"); // of the same name
        CLMLibraryScanner(*m_library, standInFactory(), CLMAppPaths()).FollowMovedBooks();

        const auto location = [this](int id) { return m_library->FindBook(id)->LOCATION; };
        QCOMPARE(location(11), path("books/One.zid"));
        QCOMPARE(location(12), path("books/greek/book.dat"));
        QCOMPARE(location(13), "/media/stick/books/not here.zid");
        QCOMPARE(location(14), path("elsewhere/books/One.zid"));
        QCOMPARE(location(15), "https://example.org/books/One.zid");
        QCOMPARE(location(16), "/home/former/books/");
        QCOMPARE(location(17), "/media/stick/books/One.zid");
    }

    /// Its open file was kept, and an older copy of the book doesn't take its place.
    void anOwnBookDeletedWhileItWasOpenIsThereAgain_data()
    {
        QTest::addColumn<bool>("isTrashed");
        QTest::addColumn<bool>("isEmptied");
        QTest::newRow("at once") << false << false;
        QTest::newRow("to the trash") << true << false;
        QTest::newRow("with the trash") << true << true;
    }
    void anOwnBookDeletedWhileItWasOpenIsThereAgain()
    {
        QFETCH(const bool, isTrashed);
        QFETCH(const bool, isEmptied);
        const CLMBookFactory factory = ownBookFactory();
        const QString file = beginOwnBook("books/Diary", "Diary").GetDatabasePath();
        CLMVolinstall(*m_library, factory, path("books")).InstallBook(file);
        // An older copy with the same number, which a search by number would take for the missing
        // book.
        beginOwnBook("books/Diary (copy)", "Former");
        const QString another = beginOwnBook("books/Diary 2", "Another").GetDatabasePath();
        {
            // On Unix an open file lives on after its folder is deleted. Both managers are closed
            // at the end of this block, so RestoreHeaders() below comes after that.
            const LMUserBook::CLMUserBookManager openToo(another), open(file);
            const QString trash = path("Trash");
            if (!isTrashed)
                QVERIFY(QDir(path("books/Diary")).removeRecursively());
            else
                for (const QString& name : {"Diary", "Diary 2"}) {
                    // Builds the trash as Linux desktops do: the folder itself under files/, and
                    // under info/ a note of the same name with the former path, percent-encoded.
                    // The ".2" is what a name gets that was there already, so the path can't be
                    // derived from it. Two open books are put in, which must not be mistaken for
                    // each other.
                    QVERIFY(QDir().mkpath(trash + "/files") && QDir().mkpath(trash + "/info"));
                    lm::writeFile(trash + "/info/" + name + ".2.trashinfo",
                                  "[Trash Info]\nPath=" + QUrl::toPercentEncoding(path("books/" + name), "/") + '\n');
                    QVERIFY(QFile::rename(path("books/" + name), trash + "/files/" + name + ".2"));
                }
            QVERIFY(!isEmptied || QDir(trash).removeRecursively());
        }
        CLMLibraryScanner(*m_library, factory, CLMAppPaths()).RestoreHeaders();
        QCOMPARE(m_library->FindBook("Diary")->LOCATION, file);
        QCOMPARE(LMUserBook::CSummaryInfo(path("books/Diary")).GetBookName(), "Diary");
        QVERIFY(QFile::exists(file));
    }

    /// By somebody who shares the library: whoever was writing in it can have it again.
    void anOwnBookRemovedAndDeletedWhileItWasOpenIsOffered()
    {
        const CLMBookFactory factory = ownBookFactory();
        const QString file = beginOwnBook("books/FF0010_u", "Diary").GetDatabasePath();
        const _sBook book = CLMVolinstall(*m_library, factory, path("books")).InstallBook(file).books.at(0);
        {
            const LMUserBook::CLMUserBookManager open(file);
            // The entry is deleted first and the folder after it, both while the book is open. The
            // removal is respected, so the book isn't entered again, but the scan lists it with
            // its title in removed.
            QVERIFY(m_library->DeleteBook(book.PKID));
            QVERIFY(QDir(path("books/FF0010_u")).removeRecursively());
        }
        NoProgress progress;
        const Installed found = CLMLibraryScanner(*m_library, factory, CLMAppPaths()).Rescan(progress);
        QCOMPARE(found.removed.size(), 1u);
        QCOMPARE(found.removed[0].TITLE, "Diary");
    }

    // The two books have different numbers, 0xFF0010 and 0xFF0011, and one title. The first is
    // removed, the second takes the title, and when the first returns it has to be told apart.
    void anOwnBookThatComesBackBesideOneOfItsNameHasAnother()
    {
        const CLMBookFactory factory = ownBookFactory();
        const LMUserBook::CSummaryInfo former = beginOwnBook("books/FF0010_u", "Diary");
        LMUserBook::CSummaryInfo present = beginOwnBook("books/FF0011_u", "Diary");
        present.SetBookId(lm::BookId(0xFF0011));
        CLMVolinstall installer(*m_library, factory, path("books"));
        QVERIFY(m_library->DeleteBook(installer.InstallBook(former.GetFolder()).books.at(0).PKID));
        for (const auto& header : {present, former})
            QCOMPARE(installer.InstallBook(header.GetFolder()).books.size(), 1u);
        QCOMPARE(m_library->FindEdition(former.GetBookId())->TITLE, "Diary (2)");
        // The new name must be in the book's header as well as in the catalogue, or the next
        // reading of the book would bring the old one back.
        QCOMPARE(former.GetBookName(), "Diary (2)");
    }

    // If the folder leaves the library, the library is to have the book in its old place again; if
    // it only moves within books/, the entry is to follow it.
    void anOwnBookMovedOutWhileItIsOpenStaysTheSame_data()
    {
        QTest::addColumn<QString>("place");
        QTest::addColumn<QString>("found");
        QTest::newRow("out of the library") << "Documents"
                                            << "books/Diary";
        QTest::newRow("within it") << "books/Old"
                                   << "books/Old/Diary";
    }
    void anOwnBookMovedOutWhileItIsOpenStaysTheSame()
    {
        QFETCH(const QString, place);
        QFETCH(const QString, found);
        const CLMBookFactory factory = ownBookFactory();
        const QString file = beginOwnBook("books/Diary", "Diary").GetDatabasePath();
        CLMVolinstall(*m_library, factory, path("books")).InstallBook(file);
        beginOwnBook("books/Diary (copy)", "Former");
        LMUserBook::CLMUserBookManager open(file);
        // Written before the move, so that the open book differs from the empty "Former", which
        // has the same number and must not be taken for it.
        QVERIFY(open.SetSectionData(open.InsertSection(open.GetTopics().front().key, "One"), "Today"));
        QVERIFY(QDir().mkpath(path(place)) && QDir().rename(path("books/Diary"), path(place + "/Diary")));
        NoProgress progress;
        CLMLibraryScanner(*m_library, factory, CLMAppPaths()).Rescan(progress);
        const QString now = m_library->FindBooksByCategory(ebcUserBooks).front()->LOCATION;
        QCOMPARE(now, path(found + "/KD4.udf"));
        // Both places must say the same. This counts in the first row, where the book is in
        // Documents and in books/Diary; in the second row both paths are one file.
        QCOMPARE(LMUserBook::GetFingerprint(now), LMUserBook::GetFingerprint(path(place + "/Diary/KD4.udf")));
    }

    // "Former" has nothing written in it, shares its number with "Diary" and comes first by name;
    // still it is "Diary" that must be entered. "Old" was removed by the reader and stays away.
    // The second start finds nothing more to add.
    void ownBooksThatTheCatalogueLacksAreThereAtTheNextStart()
    {
        const CLMBookFactory factory = ownBookFactory();
        beginOwnBook("books/A former Diary", "Former");
        const LMUserBook::CSummaryInfo diary = beginOwnBook("books/Diary", "Diary");
        LMUserBook::CLMUserBookManager book(diary.GetDatabasePath());
        QVERIFY(book.SetSectionData(book.InsertSection(book.GetTopics().front().key, "One"), "Today"));
        LMUserBook::CSummaryInfo removed = beginOwnBook("books/Old", "Old");
        removed.SetBookId(lm::BookId(0xFF0011));
        CLMVolinstall installer(*m_library, factory, path("books"));
        m_library->DeleteBook(installer.InstallBook(removed.GetFolder()).books.at(0).PKID);
        for (int start = 0; start < 2; ++start) {
            QCOMPARE(CLMLibraryScanner(*m_library, factory, CLMAppPaths()).AddNewBooks().books.size(), start ? 0u : 1u);
            QCOMPARE(titles(), QStringList({"Another book", "Diary"}));
        }
        // Changes the header alone. No book is new, so the count is 0, yet the catalogue has to
        // take over the title.
        LMUserBook::CSummaryInfo(diary.GetFolder()).SetBookName("Journal");
        QCOMPARE(CLMLibraryScanner(*m_library, factory, CLMAppPaths()).AddNewBooks().books.size(), 0u);
        QCOMPARE(titles(), QStringList({"Another book", "Journal"}));
    }

    void aCopiedLibraryHasItsOwnBooks()
    {
        write("books/FF0003_u/KD4.udf", "3 Mine");
        write("usb/books/One.zid", "7 One");
        install("usb/books/One.zid");
        install("books/FF0003_u");
        // Done once in the first place, before the copy is made, so that the catalogue has seen
        // its own books folder.
        CLMLibraryScanner(*m_library, standInFactory(), CLMAppPaths()).FollowMovedBooks();
        m_library->Close();

        const QTemporaryDir copy;
        for (const char* const name : {"lib.db3", "books/FF0003_u/KD4.udf"})
            lm::writeFile(copy.filePath(name), lm::readFile(path(name)));
        // A trap: the same path behind "books/" as the book on the stick, but number 8. Number 7
        // must stay with usb/books/One.zid, while number 3 moves along into the copy.
        lm::writeFile(copy.filePath("books/One.zid"), "8 Another one");
        // Has to be changed before the next CLMAppPaths is made, for that is where the scanner
        // gets the books folder from.
        qputenv("LANTERNIST_SHARED", copy.path().toUtf8());
        m_library->Open(copy.filePath("lib.db3"));
        CLMLibraryScanner(*m_library, standInFactory(), CLMAppPaths()).FollowMovedBooks();
        QCOMPARE(m_library->FindBook(3)->LOCATION, copy.filePath("books/FF0003_u/KD4.udf"));
        QCOMPARE(m_library->FindBook(7)->LOCATION, path("usb/books/One.zid"));
    }

    void aSharedLibraryMayHaveAnotherPathForEverybody()
    {
        const QString others = "/media/bob/NAS/books";
        // A second connection to the same catalogue plays the other reader, for whom the shared
        // books lie under another path.
        CLibrary other;
        other.Open(path("lib.db3"));
        other.AddBook({.BOOKID = lm::BookId(7), .LOCATION = others + "/One.zid"});
        QVERIFY(other.SetBooksFolder(others));
        write("books/One.zid", "7 One");
        write("books/Two.zid", "8 Two");
        CLMLibraryScanner(*m_library, standInFactory(), CLMAppPaths()).FollowMovedBooks();
        install("books/Two.zid");
        // Number 7 was entered by the other reader and number 8 by this one. Each side must see
        // both below its own folder, so what is shared can't be a full path.
        for (const auto& [id, name] : {std::pair(7, "/One.zid"), std::pair(8, "/Two.zid")}) {
            QCOMPARE(m_library->FindBook(id)->LOCATION, path("books") + name);
            QVERIFY(m_library->FindBookByLocation(path("books") + name));
            QCOMPARE(other.FindBook(id)->LOCATION, others + name);
        }
        QVERIFY(m_library->FindBooksOutside(path("books")).empty());
    }

    void aSharedLibraryIsReadWhereverItLies()
    {
        write("books/One.zid", "7 One");
        write("books/Two.zid", "8 Two");
        install("books/One.zid");
        install("books/Two.zid");
        CLMLibraryScanner(*m_library, standInFactory(), CLMAppPaths()).FollowMovedBooks();
        m_library->SetFilled();
        m_library->Close();

        const QTemporaryDir copy;
        // Copied only after Close(), when everything is in the file. The second book has another
        // name in the copy, so it can't be found by its path but only by a scan.
        lm::writeFile(copy.filePath("lib.db3"), lm::readFile(path("lib.db3")));
        lm::writeFile(copy.filePath("books/One.zid"), "7 One");
        lm::writeFile(copy.filePath("books/new name.zid"), "8 Two");
        qputenv("LANTERNIST_SHARED", copy.path().toUtf8());
        // Declared after the folder it protects, so it ends first and the folder can be deleted
        // afterwards.
        const ReadOnlyFolder shared(copy.path());
        QCOMPARE(m_library->Open(copy.filePath("lib.db3")), CLibrary::State::readOnly);
        QSignalSpy trouble(m_library.get(), &CLibrary::failed);
        CLMLibraryScanner(*m_library, standInFactory(), CLMAppPaths()).FollowMovedBooks();
        QCOMPARE(m_library->FindBook(7)->LOCATION, copy.filePath("books/One.zid"));
        QCOMPARE(rescan().problems, QStringList());
        // The scan finds number 8 under its new name and this connection has to know it, although
        // nothing can be written into lib.db3. No failure may be signalled either, as the reader
        // couldn't do anything about it.
        QCOMPARE(m_library->FindBook(8)->LOCATION, copy.filePath("books/new name.zid"));
        QCOMPARE(trouble.size(), 0);
    }

private:
    // Cleaned, so that results can be compared as plain text: path("") has no slash at the end and
    // "books/../stick/a" becomes "stick/a".
    QString path(const QString& name) const { return QDir::cleanPath(m_folder->filePath(name)); }
    void write(const QString& name, const QByteArray& bytes) const { lm::writeFile(path(name), bytes); }

    /// All have one number.
    LMUserBook::CSummaryInfo beginOwnBook(const QString& folder, const QString& title,
                                          LMUserBook::Organisation type = LMUserBook::Organisation::Words) const
    {
        // The header is filled before the book is created from it. Tests that need another number
        // set it afterwards with SetBookId.
        LMUserBook::CSummaryInfo header(path(folder));
        header.SetBookName(title);
        header.SetBookId(lm::BookId(0xFF0010));
        header.SetUserBookType(type);
        LMUserBook::CreateUserBook(header);
        return header;
    }

    CLMBookFactory ownBookFactory() const
    {
        CLMBookFactory factory;
        factory.AddKind("KD4.udf", [this] { return std::make_shared<CLMUserBook>(m_runs); });
        return factory;
    }

    // Makes a new installer each time, so nothing is remembered between two calls except what is
    // in the catalogue and on the disk.
    Installed install(const QString& name)
    {
        const CLMBookFactory factory = standInFactory();
        return CLMVolinstall(*m_library, factory, path("books")).InstallBook(path(name));
    }

    // Searches the folder that the environment variable names, which tests may have changed since
    // init(), whereas install() stays with path("books").
    Installed rescan()
    {
        const CLMBookFactory factory = standInFactory();
        NoProgress progress;
        return CLMLibraryScanner(*m_library, factory, CLMAppPaths()).Rescan(progress);
    }

    /// In a process that may end in the middle. A busy catalogue can't take the book, so the installer waits.
    pid_t installElsewhere(const QString& name, bool isCatalogueBusy)
    {
        // The catalogue must be closed before the fork, as SQLite doesn't allow a connection in
        // two processes. The parent has no library afterwards, so callers go on with startAgain().
        m_library.reset();
        const pid_t child = fork();
        if (child)
            return child;
        CLibrary library;
        library.Open(path("lib.db3"));
        const CLMBookFactory factory = standInFactory();
        CLMVolinstall installer(library, factory, path("books"));
        // Opened in any case, but it takes the lock only on request. It belongs to the child, so
        // killing the child releases the lock.
        sqlite3x::sqlite3_connection other(path("lib.db3"));
        if (isCatalogueBusy)
            other.execute("begin immediate");
        installer.InstallBook(path(name));
        // Ends the child here and now; returning would let it go on with the tests and remove the
        // parent's folder.
        _exit(0);
    }

    void startAgain()
    {
        m_library = std::make_unique<CLibrary>();
        m_library->Open(path("lib.db3"));
        const CLMBookFactory factory = standInFactory();
        // Creating an installer is all that happens here. Its constructor clears away or finishes
        // what a killed one left, and that is what the callers test.
        CLMVolinstall(*m_library, factory, path("books"));
    }

    // In the order in which the library gives them, which several expected lists rely on; tests
    // that don't care sort the result.
    QStringList titles()
    {
        QStringList titles;
        for (const BookPtr& book : m_library->GetBooks())
            titles += book->TITLE;
        return titles;
    }

    /// Hidden ones too.
    QStringList files(const QString& folder) const
    {
        // One level only, folders included and sorted by name. Hidden names are needed to see
        // .package and the installer's working folder.
        return QDir(path(folder)).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot, QDir::Name);
    }

    void nothingHasChanged()
    {
        QCOMPARE(files("books"), QStringList("OTHER"));
        QCOMPARE(lm::readFile(path("books/OTHER/book.dat")), "1 Another book");
        QCOMPARE(titles(), QStringList("Another book"));
    }

    // Members are destroyed from the last to the first: the library closes before its folder is
    // deleted, and the search runs outlast both.
    const lm::SearchRuns m_runs;
    std::unique_ptr<QTemporaryDir> m_folder;
    std::unique_ptr<CLibrary> m_library;
};

// Gives the tests an application without a window system, so they also run where there is no
// display.
QTEST_GUILESS_MAIN(VolinstallTest)
#include "VolinstallTest.moc"
