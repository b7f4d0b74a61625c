/*
 * Checks texts whose letters each carry a language: joining, cutting and changing them, counting
 * letters with their marks, splitting them into words and query tokens, matching patterns, and two
 * stored forms. Several tests rest on mixed(), a text of 13 characters in English, Greek and
 * English again, made anew at each call so that a test can change its own. Tests with a _data slot
 * run once for each row of it.
 */
#include "lmglyph/StoredText.h"

#include <QtTest>

using namespace lm;

class LanguageStringTest : public QObject
{
    Q_OBJECT

private slots:
    void keepsTheLanguageOfEachLetter();
    void canBeChanged();
    void countsLettersWithTheirMarks();
    void cutsWords_data();
    void cutsWords();
    void cutsQueries();
    void matchesPatterns_data();
    void matchesPatterns();
    void storedTextReadsBack_data();
    void storedTextReadsBack();

private:
    static cLanguageString mixed()
    {
        cLanguageString text("the ");
        text += cLanguageString("λόγος", LanguageId::Greek);
        return text += cLanguageString(" was");
    }
};

void LanguageStringTest::keepsTheLanguageOfEachLetter()
{
    const cLanguageString text = mixed();
    // The answer is 0 because no single language holds for the whole text.
    QCOMPARE(text.GetLanguage(), 0);
    QCOMPARE(text.Mid(4, 3), cLanguageString("λόγ", LanguageId::Greek));
    // Mid(2, 3) is "e λ", so the blank at 1 is English and the letter at 2 is Greek.
    QCOMPARE(text.Mid(2, 3).languageAt(1), LanguageId::English);
    QCOMPARE(text.Mid(2, 3).languageAt(2), LanguageId::Greek);
    QCOMPARE(text.Mid(0, 3) += text.Mid(3), text);
    QCOMPARE(text.languageAt(text.GetLength()), 0);
    QVERIFY(text.Mid(50).IsEmpty());
    cLanguageString twice = text;
    // Source and target are one object here. What stands behind the first 13 characters must equal
    // them, languages included.
    QCOMPARE((twice += twice).Mid(text.GetLength()), text);
}

void LanguageStringTest::canBeChanged()
{
    cLanguageString text = mixed();
    text.InsertAt(4, cLanguageString("old ", LanguageId::Latin));
    QCOMPARE(text.text(), "the old λόγος was");
    QCOMPARE(text.languageAt(5), LanguageId::Latin);
    // The o of "old" is Latin and the ο of λόγος is a Greek character, so there is no English one
    // to find.
    QCOMPARE(text.Find(u"o", LanguageId::English), -1);
    text.RemoveAt(4, 4);
    QCOMPARE(text, mixed());
    // A text in several languages keeps its case. Once the removals below leave only Greek, the
    // same call makes capitals.
    text.ChangeCase(true);
    QCOMPARE(text, mixed());
    // First "the " goes, then " wa" from index 5, then the s that has moved up to 5.
    text.RemoveAt(0, 4);
    text.RemoveAt(5, 3);
    text.RemoveAt(5);
    QCOMPARE(text, cLanguageString("λόγος", LanguageId::Greek));
    text.ChangeCase(true);
    QCOMPARE(text.text(), "ΛΌΓΟΣ");

    cLanguageString blanks("\t a b ");
    blanks.TrimLeft();
    blanks.TrimRight();
    QCOMPARE(blanks.text(), "a b");
}

void LanguageStringTest::countsLettersWithTheirMarks()
{
    // Five characters but three letters, since a mark counts with the letter before it.
    const cLanguageString word(QStringLiteral("ב\u05BCר\u05B8א"), LanguageId::Hebrew);
    QCOMPARE(word.GetNumLetters(), 3);
    QCOMPARE(word.MidLetters(2, 1).text(), QStringLiteral("ר\u05B8"));
    QCOMPARE(word.LeftLetters(1).text(), QStringLiteral("ב\u05BC"));
    QCOMPARE(word.RightLetters(2), word.MidLetters(2));
    QCOMPARE(word.RightLetters(9), word);
    // Letters are counted from 1, so 0 is as much out of range as 4 and gives an empty text.
    // RightLetters differs: asked for too many, it gives the whole word.
    QVERIFY(word.MidLetters(4).IsEmpty() && word.MidLetters(0).IsEmpty() && word.LeftLetters(-1).IsEmpty());

    cLanguageString text("in ");
    // Only the Hebrew is turned round, letters taking their marks along, and a second turn
    // restores it. The argument also extends text itself, which the last comparison relies on.
    const cLanguageString reversed = ReverseHebrew(text += word);
    QCOMPARE(reversed.text(), QStringLiteral("in אר\u05B8ב\u05BC"));
    QCOMPARE(ReverseHebrew(reversed), text);
}

void LanguageStringTest::cutsWords_data()
{
    QTest::addColumn<cLanguageString>("text");
    QTest::addColumn<QString>("words");
    // An apostrophe between letters stays in the word, but between x and 1 it cuts. The opening
    // bracket stays, the closing one goes.
    QTest::newRow("punctuation") << cLanguageString("Don't (well-known) stop, x'1. End")
                                 << "Don't|(well-known|stop|x|1|End";
    QTest::newRow("numbers") << cLanguageString("3,000 men, 2.5 - 4") << "3,000|men|2.5|4";
    QTest::newRow("patterns") << cLanguageString("*'s wh? ab-*") << "*'s|wh?|ab-*";
    QTest::newRow("languages") << mixed() << "the|λόγος|was";
    QTest::newRow("maqaf") << cLanguageString("על־פני", LanguageId::Hebrew) << "על|־|פני";
    // In tags the comma stays with its word, and neither hyphen nor plus cuts.
    QTest::newRow("tags") << cLanguageString("N-NM-S, V+", LanguageId::Morphology) << "N-NM-S,|V+";
    QTest::newRow("nothing") << cLanguageString(" , ") << "";
}

void LanguageStringTest::cutsWords()
{
    QFETCH(cLanguageString, text);
    QStringList words;
    // GetNextWord moves the position on, which is what ends the loop. It can give an empty word,
    // as for the row " , ", and those are skipped.
    for (qsizetype at = 0; at < text.GetLength();) {
        const cLanguageString word = text.GetNextWord(at);
        if (!word.IsEmpty())
            words += word.text();
    }
    QTEST(words.join(u'|'), "words");
}

void LanguageStringTest::cutsQueries()
{
    const cLanguageString query(QString::fromUtf8(" (“law*” AND don’t) ?"));
    QStringList tokens;
    for (qsizetype at = 0; at < query.GetLength();) {
        const cLanguageString token = query.GetNextToken(at, true);
        // Tokens are listed as found, cleaned with true, and cleaned with false: “law*” gives law*
        // and then law, because false drops the star too. A bracket comes out empty both ways.
        tokens += token.text() + u'>' + token.CleanupToken(true).text() + u'>' + token.CleanupToken(false).text();
    }
    QCOMPARE(tokens.join(u' '), "(>> “law*”>law*>law AND>AND>AND don't>don't>don't )>> ?>?>");
}

void LanguageStringTest::matchesPatterns_data()
{
    QTest::addColumn<QString>("pattern");
    QTest::addColumn<QString>("text");
    QTest::addColumn<bool>("matches");
    const auto row = [](const char* pattern, const char* text, bool matches) {
        QTest::addRow("%s in %s", pattern, text) << QString(pattern) << QString(text) << matches;
    };
    row("ab*", "abc", true);
    row("ab*", "ab", true);
    row("ab*", "xab", false);
    row("ab*", "abc and more", true);
    row("a?c", "abc", true);
    row("a?c", "ac", false);
    row("*b", "AB", true);
    row("a*b*c", "axbxbxc", true);
    // The star stands for letters but not for a blank.
    row("a*b", "ac b", false);
    // Two blanks in the text pass for the one in the pattern.
    row("a* b", "abc  b", true);
    row("a b", "a bc", false);
    row("law", "law of Moses", true);
    row("law", "laws", false);
    row("", "law", false);
    // No b ever comes, so a matcher that tried each star at each place again would need
    // exponential time to say no.
    row("*a*a*a*a*a*a*a*a*a*a*a*a*b", "aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa", false);
}

void LanguageStringTest::matchesPatterns()
{
    QFETCH(QString, pattern);
    QFETCH(QString, text);
    QTEST(WildStringCompare(text, pattern, false), "matches");
}

void LanguageStringTest::storedTextReadsBack_data()
{
    QTest::addColumn<cLanguageString>("text");
    QTest::addColumn<int>("size");
    QTest::addColumn<int>("compressed");
    // The stored form takes 6 bytes and 2 for each character, here 6 + 4 * 2 = 14, and the
    // compressed one 5 + 4 = 9. The long text compresses to 7 + 300. With two languages a
    // character takes 4 bytes, and Compress gives nothing.
    QTest::newRow("one language") << cLanguageString("word") << 14 << 9;
    QTest::newRow("a long text") << cLanguageString(QString(300, u'a')) << 606 << 307;
    QTest::newRow("letters far from each other") << cLanguageString("a\u0301b", LanguageId::Greek) << 12 << 12;
    QTest::newRow("two languages") << mixed() << 6 + 4 * 13 << 0;
    QTest::newRow("nothing") << cLanguageString() << 6 << 0;
}

void LanguageStringTest::storedTextReadsBack()
{
    QFETCH(cLanguageString, text);
    const QByteArray stored = storedText(text);
    QTEST(int(stored.size()), "size");
    QCOMPARE(fromStoredText(stored), text);
    // A single missing byte already has to count as damage.
    QVERIFY(fromStoredText(stored.chopped(1)).IsEmpty());

    const QByteArray small = Compress(text);
    QTEST(int(small.size()), "compressed");
    // Texts in several languages compress to nothing, so there is nothing to read back, and the
    // loop below has no rounds for them.
    if (text.GetLanguage() != 0)
        QCOMPARE(Uncompress(small), text);
    for (qsizetype size = 0; size < small.size(); ++size)
        QVERIFY(Uncompress(small.first(size)).IsEmpty());
}

QTEST_GUILESS_MAIN(LanguageStringTest)
#include "LanguageStringTest.moc"
