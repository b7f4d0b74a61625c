/*
 * Fills one temporary folder before the tests and checks which file of a book's folder is found
 * for a requested picture name. Every data row pairs a name with the file expected for it, or with
 * nothing. The same loader is then asked for the path and for the image data. The small files hold
 * their own names as content, so a wrong match also shows in the bytes.
 */
#include "books/DiriImageLoader.h"

#include <QtTest>

class DiriImageLoaderTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        QVERIFY(QDir(m_folder.path()).mkpath("book/Maps"));
        for (const char* name : {"secret.jpg", "book/map12.bmp", "book/map13.gif", "book/map13.bmp", "book/fig3.cmp",
                                 "book/Maps/Jerusalem.JPG"}) {
            QFile file(m_folder.filePath(name));
            QVERIFY(file.open(QIODevice::WriteOnly) && file.write(name) > 0);
        }
        QVERIFY(QImage(1, 1, QImage::Format_RGB32).save(m_folder.filePath("book/fig4.png")));
        // fig4.cmp gets the bytes of fig3.cmp, which are no picture, while fig4.png is a real one.
        // So the row that asks for fig4.cmp shows that an existing file is passed over for one
        // that can be drawn.
        QVERIFY(QFile::copy(m_folder.filePath("book/fig3.cmp"), m_folder.filePath("book/fig4.cmp")));
    }

    void theFolderMayHaveAnotherKindOfFile_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("file");
        QTest::newRow("as named") << "map13.gif"
                                  << "map13.gif";
        QTest::newRow("other ending") << "map12.gif"
                                      << "map12.bmp";
        QTest::newRow("no ending") << "fig3"
                                   << "fig3.cmp";
        QTest::newRow("folder, letter case") << "maps\\jerusalem.png"
                                             << "Maps/Jerusalem.JPG";
        QTest::newRow("one that can be drawn") << "fig4.cmp"
                                               << "fig4.png";
        QTest::newRow("none") << "map14.gif"
                              << "";
        QTest::newRow("outside the book") << "../secret.jpg"
                                          << "";
    }
    void theFolderMayHaveAnotherKindOfFile()
    {
        QFETCH(QString, name);
        QFETCH(QString, file);
        const CLMDiriImageLoader loader(m_folder.filePath("book"));
        const CLMMediaLocation picture(lm::BookId(1), name.toStdString(), {});
        const QString expected = file.isEmpty() ? QString() : "book/" + file;
        QCOMPARE(QDir(m_folder.path()).relativeFilePath(loader.FindDiriPictureFile(picture)), expected);
        // Without an expected file this path is the folder itself, which can't be opened as a
        // file, so the data must be empty.
        QFile found(m_folder.filePath(expected));
        QCOMPARE(loader.GetImageData(picture).bytes(),
                 found.open(QIODevice::ReadOnly) ? found.readAll() : QByteArray());
    }

private:
    QTemporaryDir m_folder;
};

QTEST_GUILESS_MAIN(DiriImageLoaderTest)
#include "DiriImageLoaderTest.moc"
