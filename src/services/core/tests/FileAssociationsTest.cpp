/*
 * Feeds CLMFileAssociations::Load with descriptions built in memory and checks what it reads and
 * what it refuses. Up to 48 verbs for an extension are accepted; more, or text that was cut off,
 * end in a std::runtime_error.
 */
#include "core/FileAssociations.h"

#include <QTest>

class FileAssociationsTest : public QObject
{
    Q_OBJECT

    static QByteArray description(int verbs)
    {
        // The escaped "&amp;Open" has to come back as "&Open".
        const QByteArray verb = "<item><m_verb>open</m_verb><m_verbdesc>&amp;Open</m_verbdesc><m_cmdswitch/></item>";
        return "<boost_serialization signature='serialization::archive' version='3'><FileAssociations><m_extensions>"
               "<count>1</count><item><m_ext>.lm</m_ext><m_progid>LM.Book</m_progid><m_iconindex>2</m_iconindex><m_arr>"
               "<count>" +
               QByteArray::number(verbs) + "</count>" + verb.repeated(verbs) +
               "</m_arr></item></m_extensions></FileAssociations></boost_serialization>";
    }

private slots:
    void verbsAreRead_data()
    {
        QTest::addColumn<int>("verbs");
        QTest::newRow("none") << 0;
        QTest::newRow("most") << 48;
    }

    void verbsAreRead()
    {
        QFETCH(int, verbs);
        const CLMExtensionInfo extension = CLMFileAssociations::Load(description(verbs)).m_extensions.at(0);
        QCOMPARE(extension.m_progid, "LM.Book");
        QCOMPARE(extension.m_iconindex, 2);
        QCOMPARE(int(extension.m_arr.size()), verbs);
        // The test for zero comes first because back() must not be called on an empty list.
        QVERIFY(verbs == 0 || extension.m_arr.back().m_verbdesc == "&Open");
    }

    void badDescriptionsAreRefused()
    {
        QVERIFY_EXCEPTION_THROWN(CLMFileAssociations::Load(description(49)), std::runtime_error);
        // The closing tags take 71 characters, so cutting 60 leaves every value in place and
        // breaks only the end.
        QVERIFY_EXCEPTION_THROWN(CLMFileAssociations::Load(description(1).chopped(60)), std::runtime_error);
    }
};

QTEST_GUILESS_MAIN(FileAssociationsTest)
#include "FileAssociationsTest.moc"
