/*
 * Checks that lm::IniFile reads values by the rules of Windows, changes them without disturbing
 * the rest of a file, and gets back what it wrote. Reading is tested on bytes in memory, writing
 * by way of files in a temporary folder that are loaded, changed, saved and read again.
 */
#include "base/Ini.h"
#include "base/SafeFile.h"

#include <QTemporaryDir>
#include <QTest>

class IniTest : public QObject
{
    Q_OBJECT

private slots:
    void valuesAreReadAsWindowsReadsThem_data()
    {
        QTest::addColumn<QByteArray>("file");
        QTest::addColumn<QString>("text");
        QTest::addColumn<int>("number");
        QTest::newRow("plain") << QByteArray("[Book 1]\r\nName=12\r\n") << "12" << 12;
        // The number ends at the first character that is no digit, so "12 pages" gives 12.
        QTest::newRow("case, blanks") << QByteArray("[ BOOK 1 ]\n  name = 12 pages \n") << "12 pages" << 12;
        // The outer quotes go, the blanks within them stay. No digit leads the text, so the number
        // is the fallback 7.
        QTest::newRow("quotes") << QByteArray("[Book 1]\nName=\" it's \"\n") << " it's " << 7;
        QTest::newRow("equals sign") << QByteArray("[Book 1]\nName=a=b") << "a=b" << 7;
        // A key with nothing behind it is found: the text is empty and not "none", while the
        // number still falls back.
        QTest::newRow("empty") << QByteArray("[Book 1]\nName=\n") << "" << 7;
        // Neither the key behind a semicolon nor that of [Book 10] may answer for [Book 1].
        QTest::newRow("missing") << QByteArray("[Book 1]\n;Name=1\n[Book 10]\nName=2\n") << "none" << 7;
        QTest::newRow("first counts") << QByteArray("[Book 1]\nName=1\nName=2\n[Book 1]\nName=3") << "1" << 1;
        QTest::newRow("old letters") << QByteArray("[Book 1]\nName=\xC9tude") << "Étude" << 7;
        QTest::newRow("UTF-8") << QByteArray("\xEF\xBB\xBF[Book 1]\nName=\xC3\x89tude") << "Étude" << 7;
        // The length is given because the text is full of zero bytes: 2 for the byte order mark
        // and 30 for 15 characters.
        QTest::newRow("UTF-16") << QByteArray("\xFF\xFE[\0b\0o\0o\0k\0 \0001\0]\0\n\0n\0a\0m\0e\0=\0\xB1\x03", 32)
                                << "α" << 7;
        QTest::newRow("signed") << QByteArray("[Book 1]\nName=-16711933") << "-16711933" << -16711933;
        // Beyond the signed range the value wraps: 4278255363 - 4294967296 = -16711933.
        QTest::newRow("the same unsigned") << QByteArray("[Book 1]\nName=4278255363") << "4278255363" << -16711933;
    }

    void valuesAreReadAsWindowsReadsThem()
    {
        QFETCH(QByteArray, file);
        const lm::IniFile ini(file);
        QTEST(ini.text("Book 1", "Name", "none"), "text");
        QTEST(ini.number("Book 1", "Name", 7), "number");
    }

    void aChangedValueLeavesTheRestAlone()
    {
        QTemporaryDir folder;
        const QString path = folder.filePath("KD4.dsc");
        lm::writeFile(path,
                      "; mine\r\n[Other]\r\nBookName=x\r\n\r\n[KD4Data]\r\nbookname=old\r\n\r\n[Last]\r\nz=1\r\n");
        lm::IniFile ini = lm::IniFile::load(path);
        ini.setText("KD4Data", "BookName", "new");
        // A new key goes behind the last one of its section, before the blank line.
        ini.setText("KD4Data", "BookId", "5");
        ini.save(path);
        QCOMPARE(lm::readFile(path), "; mine\r\n[Other]\r\nBookName=x\r\n\r\n"
                                     "[KD4Data]\r\nBookName=new\r\nBookId=5\r\n\r\n[Last]\r\nz=1\r\n");
    }

    void whatIsWrittenComesBack_data()
    {
        QTest::addColumn<QString>("value");
        // Reading strips outer quotes and blanks, so values that have their own must be written in
        // a way that survives it.
        for (const char* value : {"", "Λόγος", "\"quoted\"", " 'a' ", "it's"})
            QTest::newRow(value) << QString(value);
    }

    void whatIsWrittenComesBack()
    {
        QFETCH(QString, value);
        QTemporaryDir folder;
        const QString path = folder.filePath("new.ini");
        // The file doesn't exist yet; loading it gives an empty one.
        lm::IniFile ini = lm::IniFile::load(path);
        QVERIFY(!ini.hasSection("S"));
        ini.setText("S", "Key", value);
        ini.save(path);
        const lm::IniFile read = lm::IniFile::load(path);
        QVERIFY(read.hasSection("s"));
        QCOMPARE(read.text("S", "Key", "none"), value);
    }

    void aValueCannotBringItsOwnKeys()
    {
        lm::IniFile ini;
        // Written as it stands, the value would open a section T with a key in it.
        ini.setText("S", "Name", "a\r\n[T]\r\nKey=1");
        QVERIFY(!ini.hasSection("T"));
    }
};

QTEST_GUILESS_MAIN(IniTest)
#include "IniTest.moc"
