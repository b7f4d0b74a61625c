/*
 * Writes small books into a temporary folder and checks the XML that DocumentStructure() makes of
 * them: its nesting and attributes, when the kept file is used again, and what becomes of damaged
 * links. The tests share one folder, so init() writes the book anew before each of them.
 */
#include "volumectl/DocumentStructure.h"

#include "base/SafeFile.h"
#include "base/XmlData.h"
#include "dodiwriter/DodiWriter.h"
#include "voldata/Records.h"

#include <QTest>
#include <QtEndian>

class DocumentStructureTest : public QObject
{
    Q_OBJECT

private slots:
    void init() { write("Letters & more"); }

    void sectionsStandInEachOther()
    {
        const DIRIDocument book(m_folder.path());
        QCOMPARE(book.SummaryInfo().publisherId, 2);
        CLMXMLData xml;
        QVERIFY(xml.LoadXml(DocumentStructure(book)));
        const xmlNode* const about = SelectXmlNode(xml.GetRoot(), "/DiriBook/book");
        QCOMPARE(GetXmlAttribute(about, "location"), "file://" + m_folder.path());
        // Publisher 2 and book 3 come from write(); the leading 01 is the edition, which write()
        // leaves to the writer.
        QCOMPARE(GetXmlAttributeInt(about, "id", 0), 0x01020003);
        QCOMPARE(GetXmlAttribute(about, "name"), "Letters & more");

        const CLMXMLNodeList verses(xml.GetRoot(), "//section[@name='John']/section[@name='3']/section");
        QCOMPARE(verses.GetLength(), 2);
        // The two numbers differ in use: "sectionkey" finds the section again, while "key" is the
        // block that holds its page.
        const auto verse = book.SectionByKey(GetXmlAttributeInt(verses.GetItem(1), "sectionkey", -1));
        QVERIFY(verse);
        QCOMPARE(verse->name, "17");
        QCOMPARE(GetXmlAttributeInt(verses.GetItem(1), "key", -1), verse->block);
        QCOMPARE(GetXmlAttributeInt(verses.GetItem(1), "level", -1), 3);
    }

    void aKeptOneServesUntilItIsDamagedOrTheBookIsNew()
    {
        const QString kept = m_folder.filePath("vsections.xml");
        const QByteArray whole = DocumentStructure(DIRIDocument(m_folder.path()));
        QCOMPARE(lm::readFile(kept), whole);
        lm::writeFile(kept, whole.first(whole.size() / 2));
        QCOMPARE(DocumentStructure(DIRIDocument(m_folder.path())), whole);
        // Well-formed and newer than the book, so it is handed out as it stands. That shows that
        // the file is really read, and that its contents aren't compared with the book.
        lm::writeFile(kept, "<DiriBook/>");
        QCOMPARE(DocumentStructure(DIRIDocument(m_folder.path())), "<DiriBook/>");

        // The kept file is dropped only when a book file has a later time, not an equal one, so
        // the clock must move on first.
        QTest::qWait(20);
        write("Gospels");
        QVERIFY(DocumentStructure(DIRIDocument(m_folder.path())).contains("Gospels"));
    }

    void eachSectionOfADamagedBookIsToldOnce()
    {
        // If the walk followed both links of each section, every level would double the work,
        // about 2^40 steps in all. It ends because children are written only up to the key of the
        // next neighbour, which here leaves none.
        constexpr int levels = 40;
        lm::DodiWriter writer({.title = "Deep"});
        writer.beginPage();
        for (int level = 1; level <= levels; ++level)
            writer.beginSection(level, "deeper");
        writer.text("There is no end");
        writer.write(m_folder.path());

        // Each section also has the one below it as its neighbour.
        const QString path = m_folder.filePath("sections.idx");
        QByteArray index = lm::readFile(path);
        const lm::dodi::SectionsHeader header;
        const qsizetype records = lm::dodi::Version().size + header.size;
        for (int key = 0; key < levels; ++key) {
            const qsizetype record = records + key * header.recordSize;
            // Links in the index are byte positions in the file, not keys. The neighbour's is the
            // third 32-bit number of a record.
            qToLittleEndian(quint32(record + header.recordSize), index.data() + record + 2 * sizeof(quint32));
        }
        lm::writeFile(path, index);
        QCOMPARE(DocumentStructure(DIRIDocument(m_folder.path())).count("deeper"), levels);
    }

private:
    void write(const QString& title)
    {
        lm::DodiWriter writer({.publisher = 2, .book = 3, .syncType = "verse", .title = title});
        writer.beginPage();
        writer.beginSection(1, "John");
        writer.beginSection(2, "3");
        writer.beginSection(3, "16", {43, 3, 16});
        writer.beginSection(3, "17", {43, 3, 17});
        writer.text("For God sent not his Son into the world to condemn the world");
        writer.write(m_folder.path());
    }

    QTemporaryDir m_folder;
};

QTEST_GUILESS_MAIN(DocumentStructureTest)
#include "DocumentStructureTest.moc"
