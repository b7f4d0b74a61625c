/*
 * Checks how CLMXMLData loads, builds, saves and joins XML documents, and how the helper functions
 * read nodes and attributes. Each test works on documents of its own, and what goes wrong is
 * expected to show as false, a null node or a default value instead of an exception.
 */
#include "base/XmlData.h"
#include "base/SafeFile.h"

#include <QTemporaryDir>
#include <QTest>

class XmlDataTest : public QObject
{
    Q_OBJECT

private slots:
    void aDocumentIsSavedInUtf8()
    {
        QTemporaryDir folder;
        const QString path = folder.filePath("a.xml");
        CLMXMLData xml;
        QVERIFY(!xml.Save(path));
        QVERIFY(xml.LoadXml("<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?><?style a?><Caf\xE9>\xE9</Caf\xE9>"));
        QVERIFY(xml.Save(path));
        // Both the bytes and the declaration change to UTF-8: the single byte E9 becomes the two
        // of "é". The instruction before the root is kept.
        QCOMPARE(lm::readFile(path),
                 QByteArray("<?xml version=\"1.0\" encoding=\"utf-8\"?>\n<?style a?>\n<Café>é</Café>\n"));
        QVERIFY(xml.Load(path));
        QCOMPARE(GetXmlNodeText(xml.GetRoot()), "é");
        // A failed load also drops the document that was there before.
        QVERIFY(!xml.Load(path + "x"));
        QVERIFY(!xml.GetRoot());
    }

    void nodesMoveBetweenDocuments()
    {
        CLMXMLData from;
        QVERIFY(from.LoadXml("<books><book id='1'>A<i>b</i>c</book><book id='2'/></books>"));
        CLMXMLData to;
        // Without a root there is nothing to append to, so Create() has to come first.
        QVERIFY(!to.AppendDocument(from));
        QVERIFY(!to.Create("no name"));
        QVERIFY(to.Create("Root"));
        QVERIFY(!to.AppendSelected(from, "book[@id='3']"));
        QVERIFY(!to.AppendSelected(from, "no [path"));
        QVERIFY(to.AppendSelected(from, "book"));
        QVERIFY(to.AppendDocument(from));

        // One book comes from AppendSelected(), which takes the first match only, and two come
        // inside the appended "books". The source thus keeps the book that was selected from it.
        const CLMXMLNodeList books(to.GetRoot(), ".//book");
        QCOMPARE(books.GetLength(), 3);
        QVERIFY(!books.GetItem(3));
        // The text of the nested element, "b", is left out.
        QCOMPARE(GetXmlNodeText(books.GetItem(0)), "Ac");
        QCOMPARE(GetXmlNodeName(GetXmlParentNode(books.GetItem(0))), "Root");
        QCOMPARE(GetXmlNodeName(GetXmlParentNode(books.GetItem(2))), "books");
    }

    void attributesHaveDefaults()
    {
        CLMXMLData xml;
        QVERIFY(xml.LoadXml("<r xmlns:b='urn:b' n='12' bad='1x' none='' yes='TRUE' no='yes'><b:c/></r>"));
        xmlNode* const root = xml.GetRoot();
        QCOMPARE(GetXmlAttribute(root, "n", "x"), "12");
        // An empty attribute counts like a missing one.
        QCOMPARE(GetXmlAttribute(root, "none", "x"), "x");
        QCOMPARE(GetXmlAttribute(nullptr, "n", "x"), "x");
        QCOMPARE(GetXmlAttributeInt(root, "n", 3), 12);
        // A number must fill the whole value: "1x" gives the default, not 1.
        QCOMPARE(GetXmlAttributeInt(root, "bad", 3), 3);
        QCOMPARE(GetXmlAttributeLong(root, "none"), -1);
        QVERIFY(GetXmlAttributeBool(root, "yes", false));
        // The value "yes" is present but doesn't mean true, so the default isn't used. "TRUE"
        // does, whatever its case.
        QVERIFY(!GetXmlAttributeBool(root, "no", true));
        QVERIFY(GetXmlAttributeBool(root, "other", true));
        QCOMPARE(GetXmlNodeName(SelectXmlNode(root, "b:c")), "c");
    }

    void foreignTextReachesNothingOutsideIt_data()
    {
        QTest::addColumn<QByteArray>("text");
        QTest::newRow("file") << QByteArray("<!DOCTYPE r [<!ENTITY e SYSTEM 'file:///etc/passwd'>]><r>&e;</r>");
        QTest::newRow("attribute") << QByteArray("<!DOCTYPE r [<!ENTITY e 'x'>]><r a='&e;'/>");
        QTest::newRow("parameter") << QByteArray(
            "<!DOCTYPE r [<!ENTITY % p SYSTEM 'file:///etc/passwd'>%p;]><r>&e;</r>");
    }

    void foreignTextReachesNothingOutsideIt()
    {
        QFETCH(QByteArray, text);
        CLMXMLData xml;
        // Whether such a text loads is left open; what counts is that no entity shows up in the
        // text or the attribute.
        xml.LoadXml(text);
        QCOMPARE(GetXmlNodeText(xml.GetRoot()), "");
        QCOMPARE(GetXmlAttribute(xml.GetRoot(), "a"), "");
    }
};

QTEST_GUILESS_MAIN(XmlDataTest)
#include "XmlDataTest.moc"
