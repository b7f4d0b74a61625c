/*
 * Checks which folders CLMAppPaths picks from the environment and what it makes on disk. The tests
 * set their variables first and construct the object afterwards, then compare the returned paths,
 * the problem text and the folders that really exist. The environment belongs to the whole
 * process, so what one test sets is still there for the next unless init clears it.
 */
#include "core/AppPaths.h"

#include <QDirIterator>
#include <QTemporaryDir>
#include <QTest>

class AppPathsTest : public QObject
{
    Q_OBJECT

    static QStringList below(const QString& folder)
    {
        // Paths are relative to the folder; the extra 1 drops the slash behind it. Sorting is
        // needed because QDirIterator promises no order.
        QStringList names;
        for (QDirIterator it(folder, QDir::AllEntries | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
             it.hasNext();)
            names << it.next().mid(folder.size() + 1);
        names.sort();
        return names;
    }

private slots:
    void init()
    {
        // HOME isn't cleared here, so a test that depends on it has to set or unset it itself.
        for (const char* name : {"XDG_DATA_HOME", "LANTERNIST_SHARED", "LANTERNIST_DATA"})
            qunsetenv(name);
    }

    void foldersAppearInTheHomeFolder()
    {
        QTemporaryDir home;
        qputenv("HOME", home.path().toUtf8());
        const CLMAppPaths paths;
        QCOMPARE(paths.GetProblem(), QString());
        const QString product = home.path() + "/.local/share/Lanternist";
        // The whole tree is compared, so one folder too many fails as well. The two files named
        // below must not exist yet.
        QCOMPARE(below(product), QStringList({"data", "shared", "shared/books", "shared/books/log",
                                              "shared/books/parallel", "shared/mailtempl", "shared/workbooks"}));
        QCOMPARE(paths.GetLibraryFile(), product + "/shared/lib.db3");
        QCOMPARE(paths.GetUserArchiveFile(), product + "/data/user.db");
    }

    void foldersCanBeChosen()
    {
        QTemporaryDir root;
        qputenv("HOME", root.path().toUtf8());
        qputenv("LANTERNIST_SHARED", root.filePath("s").toUtf8());
        // The slash at the end must not turn up twice in the path of the file.
        qputenv("LANTERNIST_DATA", root.filePath("d/").toUtf8());
        const CLMAppPaths paths;
        QCOMPARE(paths.GetBaseFolder(), root.filePath("s"));
        QCOMPARE(paths.GetUserDataFile(), root.filePath("d/userdata.db3"));
        // HOME is the same folder, so a default folder made in spite of the variables would show
        // here.
        QVERIFY(!QDir(root.filePath(".local")).exists());
    }

    void whoMayWriteInASharedFolderWritesInThoseBelow()
    {
        const QTemporaryDir shared;
        constexpr QFile::Permissions others = QFile::WriteGroup | QFile::WriteOther;
        // QTemporaryDir makes its folder for the owner alone. The bits have to be added before
        // CLMAppPaths makes the folders below it.
        QVERIFY(QFile::setPermissions(shared.path(), QFile::permissions(shared.path()) | others));
        qputenv("LANTERNIST_SHARED", shared.path().toUtf8());
        qputenv("LANTERNIST_DATA", shared.filePath("mine").toUtf8());
        const CLMAppPaths paths;
        for (const QString& folder : {paths.GetBooksFolder(), paths.GetLogFolder(), paths.GetWorkbooksFolder()})
            QCOMPARE(QFile::permissions(folder) & others, others);
        // The data folder lies in the same shared folder, yet it must not take over the write
        // bits.
        QCOMPARE(QFile::permissions(shared.filePath("mine")) & others, QFile::Permissions());
    }

    void withoutAHomeNothingIsMadeElsewhere_data()
    {
        QTest::addColumn<QByteArray>("home");
        QTest::newRow("unset") << QByteArray();
        QTest::newRow("gone") << QByteArray("/nonexistent/home");
        // A relative home must not be resolved against the working folder, which the last check of
        // the test looks at.
        QTest::newRow("relative") << QByteArray("home");
    }

    void withoutAHomeNothingIsMadeElsewhere()
    {
        QFETCH(QByteArray, home);
        if (home.isEmpty())
            qunsetenv("HOME");
        else
            qputenv("HOME", home);
        const CLMAppPaths paths;
        QVERIFY(paths.GetProblem().contains("LANTERNIST_DATA"));
        QCOMPARE(paths.GetBooksFolder(), QString());
        QCOMPARE(paths.GetUserArchiveFile(), QString());
        QVERIFY(!QDir("/.local").exists() && !QDir("/nonexistent").exists() && !QDir("home").exists());
    }

    void aFolderThatCannotBeMadeIsNamed()
    {
        qputenv("HOME", "/");
        QTemporaryDir root;
        // A plain file where a parent folder should be makes the system answer "Not a directory".
        QFile file(root.filePath("file"));
        QVERIFY(file.open(QIODevice::WriteOnly));
        qputenv("LANTERNIST_SHARED", root.path().toUtf8());
        qputenv("LANTERNIST_DATA", root.filePath("file/data").toUtf8());
        QString problem = CLMAppPaths().GetProblem();
        QVERIFY2(problem.contains(root.filePath("file/data") + " can't be used: Not a directory"), qPrintable(problem));

        // The first argument is the target. Nothing exists there, so the link leads nowhere, and
        // the message has to speak of a missing disk instead.
        QVERIFY(QFile::link(root.filePath("disk/that/is/out"), root.filePath("link")));
        qputenv("LANTERNIST_DATA", root.filePath("link/data").toUtf8());
        problem = CLMAppPaths().GetProblem();
        QVERIFY2(problem.contains(root.filePath("link/data") + " isn't there. If its disk was taken out, connect it"),
                 qPrintable(problem));
    }
};

QTEST_GUILESS_MAIN(AppPathsTest)
#include "AppPathsTest.moc"
