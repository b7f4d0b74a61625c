/*
 * Checks that spoken words are looked up without regard to letter case, and that a missing table
 * means no word rather than an error. The lookup works in two steps: a word leads to a number, and
 * the number to the sound data.
 */
#include "books/sounds/Pronunciation.h"

#include "core/AppPaths.h"

#include <QTemporaryDir>
#include <QtTest>

class PronunciationTest : public QObject
{
    Q_OBJECT

private slots:
    void aWordIsFoundInAnyLetterCase()
    {
        // The table that comes with the program, with a few words in place of its own.
        QTemporaryDir folder;
        const QString path = folder.filePath("words.db3");
        QVERIFY(QFile::copy(CLMAppPaths().GetPronunciationFile(), path));
        // The copy takes over the permissions of its source, which may be read-only, and the
        // script below has to write.
        QFile(path).setPermissions(QFile::ReadOwner | QFile::WriteOwner);
        // Ba'al has the number 4 but no sound under it, so HasWord finds it while GetWave gives
        // null.
        sqlite3x::sqlite3_connection(path).run_script("delete from words; delete from waves;"
                                                      "insert into words values ('Jerusalem', 3), ('Ba''al', 4);"
                                                      "insert into waves values (3, x'494433');");
        CLMPronunciationDatabase words;
        QVERIFY(words.Open(path));
        QVERIFY(words.HasWord("JERUSALEM"));
        const CLMMemBufPtr wave = words.GetWave("jerusalem");
        QVERIFY(wave);
        QCOMPARE(wave->bytes(), QByteArray("ID3"));
        QVERIFY(!words.HasWord(""));
        // This compares pointers, so the second call must hand out the very buffer of the first,
        // although the letter case differs.
        QCOMPARE(words.GetWave("Jerusalem"), wave);
        QCOMPARE(words.GetPronounceLink("Jerusalem"), "lm://pronounce/default/3");
        QVERIFY(words.HasWord("ba'al"));
        QVERIFY(!words.GetWave("ba'al"));
        QVERIFY(!words.HasWord("Babel"));
        QCOMPARE(words.GetPronounceLink("Babel"), "");
    }

    void withoutTheTableNoWordIsSpoken()
    {
        CLMPronunciationDatabase words;
        QVERIFY(!words.Open("/nowhere/words.db3"));
        QVERIFY(!words.HasWord("Jerusalem"));
        QVERIFY(!words.GetWave("Jerusalem"));
    }
};

QTEST_GUILESS_MAIN(PronunciationTest)
#include "PronunciationTest.moc"
