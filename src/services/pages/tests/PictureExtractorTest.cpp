/*
 * Checks that picture links in book pages lead to the right image file, and what is left when they
 * don't. The test data gives a few small books with such links and, in a temporary folder, images
 * that can be told apart by their size alone. The verse test puts a picture into the extractor
 * directly and then replaces it by way of a page. The map test starts from a Bible verse and needs
 * the Bible's text to reach the entry in the atlas.
 */
#include "pages/PictureExtractor.h"

#include "TestSources.h"

#include <QTest>
#include <QtGui/QImage>

class PictureExtractorTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void pictureOfAVerse_data();
    void pictureOfAVerse();
    void mapOfAPlaceInAVerse();

private:
    static constexpr lm::BookId pictures{395};
    static constexpr lm::BookId atlas{392};
    TestSources m_test;
};

void PictureExtractorTest::initTestCase()
{
    m_test.addBook(
        pictures, "Pictures",
        "1 6:14\t<head>dirilinkto2 &quot;x.bmp&quot;</head><BODY><a href='dirilinkto2 &quot;The%20Ark.xyz&quot;'>"
        "\n1 7:1\tdirilinkto2 &quot;gone.jpg&quot;\n1 8:1\tdirilinkto2 &quot;broken.gif&quot;\n1 9:1\ttext");
    m_test.addBook(1, "Bible", "1 2:14\tThe name of <i>the</i> third is Hiddekel\n1 2:15\tThe garden", "KJV",
                   ebcBibles);
    m_test.addBook(atlas, "Atlas", "Hiddekel\tdirilinkto2 &quot;the ark.jpg&quot;");
    QVERIFY(QDir(m_test.path("")).mkdir("more"));
    // The name "the ark" exists with two endings. The tests expect 30 x 20, so the bitmap has to
    // win, even where the atlas names the jpg of 10 x 10.
    QImage(30, 20, QImage::Format_RGB32).save(m_test.path("the ark.BMP"));
    QImage(10, 10, QImage::Format_RGB32).save(m_test.path("the ark.jpg"));
    QImage(5, 6, QImage::Format_RGB32).save(m_test.path("more/map.jpeg"));
    QFile broken(m_test.path("broken.gif"));
    QVERIFY(broken.open(QIODevice::WriteOnly) && broken.write("no picture"));
}

void PictureExtractorTest::pictureOfAVerse_data()
{
    QTest::addColumn<int>("chapter");
    QTest::addColumn<QSize>("size"); // invalid: there is no picture
    QTest::newRow("the first of the endings, in other letters") << 6 << QSize(30, 20);
    QTest::newRow("a file that is gone") << 7 << QSize();
    QTest::newRow("a file that is no picture") << 8 << QSize();
    QTest::newRow("a page without a picture") << 9 << QSize();
}

void PictureExtractorTest::pictureOfAVerse()
{
    QFETCH(int, chapter);
    QFETCH(QSize, size);
    const BCV verse(1, chapter, chapter == 6 ? 14 : 1);
    QString file;
    {
        CLM9PictureExtractor extractor;
        // The extractor starts with another picture, found as map.jpeg although map.bmp is asked
        // for. A later failure must then clear the size of 5 x 6 instead of keeping it.
        QVERIFY(extractor.SetPicture("file://more/map.bmp", m_test.path("395.text")));
        QCOMPARE(extractor.GetSize(), QSize(5, 6));
        QCOMPARE(ExtractPicturePage(extractor, m_test.library, m_test.books, pictures, verse), size.isValid());
        if (chapter == 9)
            return;
        file = extractor.GetImagePath();
        // An image that can't be loaded has the size 0 x 0, while a default QSize is -1 x -1, so
        // the expected value has to be converted.
        QCOMPARE(QImage(file, "JPG").size(), size.isValid() ? size : QSize(0, 0));
        QCOMPARE(extractor.GetSize(), size);
        const QString start = size.isValid() ? "<table height=50% width=100%>" : "Unable to find a file ";
        QVERIFY(extractor.GetPictureHtml(100, 50).startsWith(start));
    }
    // The path was copied out of the inner block because the extractor is destroyed there, and its
    // image file has to go with it.
    QVERIFY(!QFile::exists(file));
}

void PictureExtractorTest::mapOfAPlaceInAVerse()
{
    CLM9PictureExtractor map;
    QVERIFY(ExtractPicturePage(map, m_test.library, m_test.books, atlas, BCV(1, 2, 14)));
    QCOMPARE(map.GetSize(), QSize(30, 20));
    // Verse 15 names no place of the atlas. The extractor still holds the map of verse 14, which
    // must not count as success.
    QVERIFY(!ExtractPicturePage(map, m_test.library, m_test.books, atlas, BCV(1, 2, 15)));
}

QTEST_GUILESS_MAIN(PictureExtractorTest)
#include "PictureExtractorTest.moc"
