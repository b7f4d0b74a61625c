/*
 * Checks the verse and translation tables that come with the program, by way of
 * BibleData::ofProgram, against known numbers, and then feeds damaged copies of both files to
 * their readers. The first three tests need the real data files, since the expected values are
 * facts of these. The last one writes its copies to a temporary folder and accepts a FileError as
 * an answer.
 */
#include "base/ProgramData.h"
#include "base/SafeFile.h"
#include "lmref/Translation.h"

#include <QtTest>

using lm::BibleData;
using lm::BibleVerses;

class BibleDataTest : public QObject
{
    Q_OBJECT

private slots:
    void knowsChaptersAndVerses();
    void findsVersesThatOthersCountElsewhere();
    void knowsTranslations();
    void outlivesDamage();
};

void BibleDataTest::knowsChaptersAndVerses()
{
    const BibleVerses& verses = BibleData::ofProgram().verses;
    QCOMPARE(verses.ChaptersInBook(1), 50);
    QCOMPARE(verses.VersesInChapter(43, 3), 36);
    QCOMPARE(verses.ChaptersInBook(0), 0);
    // Book 43 has 21 chapters, so chapter 22 has no verses rather than being an error.
    QCOMPARE(verses.VersesInChapter(43, 22), 0);
    QCOMPARE(verses.GetChapterIDForLabel(43, u"03"), 3);
    // The label has to fit as a whole: "16a" isn't cut down to "16" here.
    QCOMPARE(verses.GetVerseIDForLabel(43, 3, u"16a"), 0);
    QCOMPARE(verses.GetLabelForVerse({43, 3, 16}), "16");
    QCOMPARE(verses.GetLabelForVerse({43, 3, 37}), "");
    QCOMPARE(verses.GetNextVerse({43, 3, 36}), (cBibleReference{43, 4, 1}));
    QCOMPARE(verses.GetNextVerse({43, 21, 25}), std::nullopt);
}

void BibleDataTest::findsVersesThatOthersCountElsewhere()
{
    const BibleVerses& verses = BibleData::ofProgram().verses;
    QCOMPARE(verses.GetListOfAliases({75, 1, 73}), std::vector({cBibleReference{74, 6, 73}}));
    QVERIFY(verses.GetListOfAliases({45, 14, 1}).empty());
    QCOMPARE(verses.GetSimilarBooks(75), std::vector({74}));
    // Verse 0 means the chapter as a whole.
    QCOMPARE(verses.GetSimilarChapters(45, 16), std::vector({cBibleReference{45, 14, 0}}));
}

void BibleDataTest::knowsTranslations()
{
    const BibleData& data = BibleData::ofProgram();
    const cTranslation* web = data.translation(data.GetTranslationIDFromName(u"web"));
    QVERIFY(web);
    QCOMPARE(web->GetTranslationName(), "WEB");
    QCOMPARE(web->GetNextBook(39), 69); // Tobit behind Malachi
    QCOMPARE(web->GetNextBook(66), 0);
    QCOMPARE(web->GetPrevBook(69), 39);
    QCOMPARE(web->GetPrevBook(1), 0);
    // This translation has only book 74, so the verse of book 75 can be found by its alias alone.
    QCOMPARE(data.GetReferenceAlias({75, 1, 73}, cTranslation("X", {74})), (cBibleReference{74, 6, 73}));
    QCOMPARE(data.GetReferenceAlias({43, 3, 16}, *web), (cBibleReference{43, 3, 16}));
    // Translation 1 has neither 75 nor 74, so the alias doesn't help.
    QCOMPARE(data.GetReferenceAlias({75, 1, 73}, *data.translation(1)), std::nullopt);
    QCOMPARE(data.translation(1)->books().size(), std::size_t(66));
    QCOMPARE(data.translation(1)->GetBookPosition(69), 0);
    QCOMPARE(data.translation(0), nullptr);
    QCOMPARE(data.GetTranslationIDFromName(u"NONE"), 0);
}

/// Means most when run with the address sanitizer.
void BibleDataTest::outlivesDamage()
{
    QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("table"));
    // Only a FileError is swallowed; another exception still fails the test.
    const auto read = [&path](auto&& table) {
        try {
            table(path);
        } catch (const lm::FileError&) {
        }
    };
    for (const char* name : {"LMBREF.DAT", "LMTRANS.DAT"}) {
        const QByteArray whole = lm::readFile(lm::programDataFile(QString::fromLatin1(name)));
        // Takes each of the first 100 bytes, where signature and header lie, and then every 397th,
        // to keep the number of runs low.
        for (qsizetype i = 0; i < whole.size(); i += i < 100 ? 1 : 397) {
            QByteArray changed = whole;
            // Turns all bits of one byte round, so the byte surely differs from what it was.
            changed[i] = char(~changed[i]);
            // Each place gives two damaged files: one with the changed byte, and one that ends
            // just before it, which is empty for i = 0.
            for (const QByteArray& bytes : {changed, whole.first(i)}) {
                QFile file(path);
                QVERIFY(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
                file.close();
                // Both readers get each file, so each also meets the other's format.
                read([](const QString& path) { BibleVerses(path).GetSimilarBooks(45); });
                read(lm::readTranslations);
            }
        }
    }
}

QTEST_GUILESS_MAIN(BibleDataTest)
#include "BibleDataTest.moc"
