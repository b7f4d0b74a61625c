/*
 * Checks how books get from a server to the disk: reading the lists of what is on offer, fetching
 * files with a dialog, cancelling, and fetching the icon of a site. A server within the test plays
 * the other side, so it can also send broken answers. The tests share this server and one data
 * folder, whose path is put into the environment before the first of them runs.
 */
#include "core/UserArchive.h"
#include "libraryui/SiteIcons.h"
#include "libraryui/downloads/DownloadDialog.h"
#include "libraryui/downloads/DownloadLibrary.h"
#include "userdata/tests/WebServer.h"

#include <QTemporaryDir>
#include <QtTest>

namespace
{

// Gives back the path, so that a call can stand where a file name is wanted. When the file can't
// be opened or takes fewer bytes than given, the path is empty.
QString write(const QString& path, const QByteArray& text)
{
    QFile file(path);
    return file.open(QIODevice::WriteOnly) && file.write(text) == text.size() ? path : QString();
}

} // namespace

/// Books from a server on this computer: the lists of them, and their files.
class DownloadTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { qputenv("LANTERNIST_DATA", QFile::encodeName(m_folder.path())); }

    void aListOffersWhatCanBeFetched()
    {
        // Two addresses are listed; the book address checked below is built on the first.
        const QString version = write(m_folder.filePath("version.xml"),
                                      "<a><ROW PrimaryURL='http://127.0.0.1/books/'/><ROW PrimaryURL='other'/></a>");
        const QString list = write(m_folder.filePath("list.xml"),
                                   "<a><b><ROW Title='One' Package_Code='ONE 1' Type='B'/></b>"
                                   "<ROW Package_Code='TWO' Type='A' Download='false'/>"
                                   "<ROW Package_Code='THREE' Type='B'/><ROW Package_Code='FOUR' Download='FALSE'/>"
                                   "<ROW Package_Code='../FIVE'/><ROW Package_Code='..\\SIX'/><ROW Package_Code='C:7'/>"
                                   "</a>");
        CLMDownloadLibrary library;
        QVERIFY(library.LoadBookList(list, version));
        // ONE 1, TWO and THREE remain, in the order of the file; a small "false" doesn't keep TWO
        // out. Codes with parts of a path, such as ../FIVE, are not among them.
        QCOMPARE(library.GetBooks().size(), std::size_t(3));
        // Types come in the order in which they first appear. The numbers for a type are positions
        // in GetBooks: ONE 1 is at 0 and THREE at 2.
        QCOMPARE(library.GetTypes(), (std::vector<QString>{"B", "A"}));
        QCOMPARE(library.GetBooksOfType("B"), (std::vector<int>{0, 2}));
        QCOMPARE(library.GetBooks()[1].title, "<unknown>");
        const CLMDownloadBookInfo& one = library.GetBooks().front();
        // The space in the code is written as %20 in the address but stays a space in the name of
        // the file.
        QCOMPARE(library.GetBookUrl(one).toEncoded(), "http://127.0.0.1/books/ONE%201_L.zip");
        QCOMPARE(CLMDownloadLibrary::GetBookFileName(one), "ONE 1_L.lm");

        // What can't be read takes nothing away.
        QVERIFY(!library.LoadBookList(write(m_folder.filePath("torn.xml"), "<a><ROW"), version));
        QCOMPARE(library.GetBooks().size(), std::size_t(3));
        // Both files are needed: a good list is refused too when the one with the addresses is
        // missing.
        QVERIFY(!library.LoadBookList(list, m_folder.filePath("no such file")));
    }

    void onlyWholeFilesArrive()
    {
        m_server.page("whole", "book");
        // The header promises 100 bytes, but the connection closes after the 11 of "half a book".
        // Only the length shows that something is missing.
        m_server.raw("cut", "HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: 100\r\n\r\nhalf a book");
        // This page sends the reader back to itself, so the download has to give up at some point.
        m_server.raw("loop", "HTTP/1.1 302 Found\r\nConnection: close\r\nLocation: /loop\r\n\r\n");
        const QTemporaryDir folder;
        // A file from before lies at the target of the cut download and must outlive its failure.
        write(folder.filePath("cut"), "before");
        std::vector<CLMDownloadRequest> requests;
        for (const char* const name : {"cut", "loop", "whole"})
            requests.push_back({m_server.address(name), folder.filePath(name), name});
        // The folder "no" doesn't exist, so here the server answers well and the disk is what
        // fails.
        requests.push_back({m_server.address("whole"), folder.filePath("no/folder"), "nowhere to put it"});
        const std::vector<CLMDownloadResult> results = DownloadFiles(nullptr, "Download", requests);

        using enum CLMDownloadResult::State;
        // There is one result for each request, in the same order, and one failure doesn't stop
        // those that follow.
        QCOMPARE(results.size(), requests.size());
        QCOMPARE(results[0].state, failed);
        QCOMPARE(results[1].state, failed);
        QCOMPARE(results[2].state, completed);
        QCOMPARE(results[3].state, failed);
        QVERIFY(!results[3].problem.isEmpty());
        // Hidden files are listed too, so that a partial file left under another name would show
        // up.
        QCOMPARE(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden), QStringList({"cut", "whole"}));
        QFile old(folder.filePath("cut"));
        QVERIFY(old.open(QIODevice::ReadOnly));
        QCOMPARE(old.readAll(), "before");
    }

    void cancelLeavesNothingBehind()
    {
        const QTemporaryDir folder;
        CLMMultiDownloadDlg dialog(nullptr, "Download",
                                   {{m_server.address("silent"), folder.filePath("a"), "a"},
                                    {m_server.address("whole"), folder.filePath("b"), "b"}});
        // exec() returns only when the dialog closes, so the cancel has to be arranged before it.
        // After 100 ms the first file is still on its way and the second has not begun.
        QTimer::singleShot(100, &dialog, &QDialog::reject);
        dialog.exec();
        QCOMPARE(dialog.GetResults()[0].state, CLMDownloadResult::canceled);
        QCOMPARE(dialog.GetResults()[1].state, CLMDownloadResult::notStarted);
        QVERIFY(QDir(folder.path()).isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot));
    }

    void aSiteHasItsOwnIconOnceTheReaderWentThere()
    {
        QByteArray picture;
        QBuffer buffer(&picture);
        QImage image(16, 16, QImage::Format_RGB32);
        image.fill(Qt::red);
        QVERIFY(image.save(&buffer, "PNG"));
        m_server.page("favicon.ico", picture);
        const std::string url = m_server.address("page?a=b").toStdString();
        // Loads the icon anew at each call and looks at a pixel in its middle, so it shows what is
        // stored at that moment.
        const auto color = [&] { return LoadFaviconIcon(GetUrlHostName(url)).pixmap(16).toImage().pixelColor(8, 8); };
        // Before the fetch the colour must be another one, or the red seen later would prove
        // nothing.
        QVERIFY(color() != Qt::red);
        bool hasArrived = false;
        FetchFavicon(url, this, [&] { hasArrived = true; });
        // The icon comes while events are handled, so the test has to wait for the callback before
        // it looks again.
        QTRY_VERIFY(hasArrived);
        QCOMPARE(color(), Qt::red);
        // The icon is kept under the host alone, so the page and its query play no part.
        QVERIFY(FindUserArchiveEntry(GetFaviconEntryName("127.0.0.1")));
    }

private:
    QTemporaryDir m_folder;
    WebServer m_server;
};

QTEST_MAIN(DownloadTest)
#include "DownloadTest.moc"
