/*
 * Writes a small book to a temporary folder and searches it in different ways, reading the XML
 * back as another program would. Qt runs initTestCase once before the tests, so they share that
 * book and leave it unchanged. It has two sections below John 1, Grace and Logos, and both contain
 * "truth", which lets a range or an operator tell them apart. The names of Bible books are tested
 * without it, on the program's own data.
 */
#include "volumesearch/DiriSearch.h"
#include "dodiwriter/DodiWriter.h"
#include "volumesearch/BibleInfo.h"

#include <QXmlStreamReader>
#include <QtTest>

using Type = DIRISearch::SearchType;

class DiriSearchTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        // The & in the title shows whether the XML is escaped properly, and the numbers of
        // publisher and book come back in the id.
        lm::DodiWriter writer({.publisher = 2, .book = 3, .syncType = "verse", .title = "Letters & more"});
        writer.beginPage();
        writer.beginSection(1, "John");
        writer.beginSection(2, "1");
        writer.beginSection(3, "Grace", {43, 1, 17});
        writer.text("Grace and truth, see ");
        // The reference search finds the section Grace by this link, not by its own verse.
        writer.link(4, "43 3:16", "John 3:16");
        writer.beginSection(3, "Logos", {43, 1, 1});
        writer.greekWord("λόγος", "λόγος", "N-NM-S");
        writer.text(" the truth");
        writer.write(m_folder.path());
    }

    void tellsWhatItFound_data()
    {
        QTest::addColumn<Type>("type");
        QTest::addColumn<QString>("query");
        QTest::addColumn<QStringList>("sections");
        QTest::addColumn<QStringList>("words");
        const QStringList grace{"John | 1 | Grace"}, logos{"John | 1 | Logos"}, both = grace + logos;
        // The blanks around the word must vanish from the search string too. This type lists no
        // words.
        QTest::newRow("a word") << Type::Simple << " grace\t" << grace << QStringList();
        // "truth" is in both sections, and NOT takes Grace away. Only the term that was wanted is
        // listed.
        QTest::newRow("text") << Type::Text << "trut* NOT grace" << logos << QStringList{"word trut*"};
        QTest::newRow("reference") << Type::Reference << "John 3:16" << grace << QStringList{"reference John 3:16"};
        QTest::newRow("grammar") << Type::GreekMorpho << "N-N" << logos << QStringList{"morpho N-NM-S"};
        // Finding nothing is still an answer here: SearchWord is true and the count is 0.
        QTest::newRow("nothing") << Type::Text << "sin" << QStringList() << QStringList();
        // This type writes short section names, and the word found last comes first.
        QTest::newRow("of several languages") << Type::LM9Searcher << "truth and λόγος" << QStringList{"Logos"}
                                              << QStringList{"word λόγος", "word truth"};
        QTest::newRow("each operator counts for the word behind it")
            << Type::LM9Searcher << "λόγος and truth not grace" << QStringList{"Logos"}
            << QStringList{"word Grace", "word truth", "word λόγος"};
        // The book has no Hebrew, so the last word drops out together with its AND, and the
        // sections of "grace" remain.
        QTest::newRow("in no language of the book")
            << Type::LM9Searcher << "grace AND שלום" << QStringList{"Grace"} << QStringList{"word Grace"};
    }
    void tellsWhatItFound()
    {
        QFETCH(Type, type);
        QFETCH(QString, query);
        DIRISearch search{DIRIDocument(m_folder.path()), type};
        QVERIFY(search.SearchWord(query));

        // The count starts at -1, so that a missing element can't pass for a count of 0.
        QStringList sections, words;
        QString title, text;
        int id = 0, count = -1;
        QXmlStreamReader xml(search.SearchResults());
        while (!xml.atEnd()) {
            if (xml.readNext() != QXmlStreamReader::StartElement)
                continue;
            const auto value = [&xml](const char* name) { return xml.attributes().value(QLatin1String(name)); };
            if (xml.name() == u"SearchResults") {
                count = value("SectionsFound").toInt();
            } else if (xml.name() == u"SearchString") {
                text = xml.readElementText();
            } else if (xml.name() == u"book") {
                title = value("name").toString();
                id = value("id").toInt();
            } else if (xml.name() == u"section") {
                sections += value("name").toString();
            } else if (xml.name() == u"word") {
                words += value("type").toString() + ' ' + value("value").toString();
            }
        }
        // Reading also ends at an error, so without this check a broken document might look like a
        // short one.
        QVERIFY2(!xml.hasError(), qPrintable(xml.errorString()));
        QTEST(sections, "sections");
        QTEST(words, "words");
        QCOMPARE(count, sections.size());
        QCOMPARE(text, query.trimmed());
        QCOMPARE(title, "Letters & more");
        // The type of the book stands above bit 24, the publisher above bit 16 and the book below:
        // 16777216 + 131072 + 3 = 16908291.
        QCOMPARE(id, (1 << 24) + (2 << 16) + 3);
    }

    void keepsTheLastAnswer()
    {
        DIRISearch search{DIRIDocument(m_folder.path()), Type::Text};
        // Only Grace stands at John 1:17, so "truth" is found once, and twice when the range is
        // "All" again.
        QVERIFY(search.SetRange("John 1:17"));
        QVERIFY(search.SearchWord("truth"));
        const QByteArray results = search.SearchResults();
        QVERIFY(results.contains("SectionsFound=\"1\""));
        // Words that are no passage, a range that runs backwards and a query that ends with an
        // operator are all refused, and the results stay as they were.
        QVERIFY(!search.SetRange("here and there"));
        QVERIFY(!search.SetRange("John 3:5-4"));
        QVERIFY(!search.SearchWord("truth AND"));
        QCOMPARE(search.SearchResults(), results);
        QVERIFY(search.SetRange("All"));
        QVERIFY(search.SearchWord("truth"));
        QVERIFY(search.SearchResults().contains("SectionsFound=\"2\""));
    }

    void namesOfBooks()
    {
        const DIRIBibleInfo bible("KJV");
        // A short form, the full name and an abbreviation in small letters all lead to the same
        // book.
        for (const char* name : {"Gen", "Genesis", "gn"})
            QCOMPARE(bible.BookNumberByName(name), 1);
        QCOMPARE(bible.BookNumberByName("Revelation"), 66);
        QCOMPARE(bible.BookNumberByName("Hezekiah"), 0);
        QCOMPARE(bible.ChaptersInBook(bible.BookByIndex(1)), 50);
        // An unknown translation can be asked without harm and has no books.
        QCOMPARE(DIRIBibleInfo("no such").TotalBooks(), 0);
    }

private:
    // Removes the book from the disk when the test object goes.
    QTemporaryDir m_folder;
};

// Nothing is drawn here, so the test runs without a graphical application.
QTEST_GUILESS_MAIN(DiriSearchTest)
#include "DiriSearchTest.moc"
