/*
 * Checks three converters for the text of old books: Greek typed in Latin letters to Unicode and
 * back, titles with language tags to plain strings, and the escaped text of links to file names.
 * Each result is compared character by character, so even the form of an accent counts.
 */
#include "words/GreekFont.h"
#include "words/LinkText.h"

#include <QTest>

/// Texts as older books write them.
class OldTextTest : public QObject
{
    Q_OBJECT

private slots:
    void greekFont()
    {
        // The two directions don't mirror each other. Reading "/" leaves the accent as a character
        // of its own, U+0301, behind the omicron; writing takes ό and gives "&". So "lo/goj" would
        // come back as "lo&goj".
        QCOMPARE(ConvertGreekFontToUnicode("lo/goj"), "λο\u0301γος");
        QCOMPARE(ConvertUnicodeToGreekFont("λόγος"), "lo&goj");
        // A dash is written as a space, and marks follow their letter: ᾧ becomes "w", then "[" for
        // breathing and accent, then "|" for the iota below.
        QCOMPARE(ConvertUnicodeToGreekFont("ἄ\u2014ᾧ"), "a! w[|");
    }

    void taggedTitles_data()
    {
        QTest::addColumn<QByteArray>("text");
        QTest::addColumn<QString>("title");
        // The tags leave nothing behind: the space is the one after "<English:". An "s" gives σ
        // even at the end of a word, since ς has its own letter, "j".
        QTest::newRow("two languages") << QByteArray("<Greek:lo/gos<English: word") << "λο\u0301γοσ word";
        QTest::newRow("text before") << QByteArray("see <Greek:qeo/s") << "see θεο\u0301σ";
        QTest::newRow("text before English") << QByteArray("see <English:God") << "see God";
        // An unknown tag ends the Greek and stays in the title; otherwise "God" would turn into
        // Greek letters.
        QTest::newRow("another tag") << QByteArray("<Greek:qeo/s<b>God") << "θεο\u0301σ<b>God";
        QTest::newRow("no tags") << QByteArray("Größe < 3") << "Größe < 3";
    }

    void taggedTitles()
    {
        QFETCH(QByteArray, text);
        QFETCH(QString, title);
        QCOMPARE(SplitGreekEnglishText(text), title);
    }

    void pictureNames_data()
    {
        QTest::addColumn<QByteArray>("text");
        QTest::addColumn<QString>("name");
        const auto row = [](const char* text, const char* name) { QTest::newRow(text) << QByteArray(text) << name; };
        row("my%20picture.jpg", "my picture.jpg");
        row("Abraham&#39;s%20tent.png", "Abraham's tent.png");
        row("a&amp;b", "a&b");
        row("a&nbsp;b", "anbsp;b");
        row("a & b", "a & b");
        row("%C3%A9t%C3%A9.png", "été.png");
        row("&#233;t&#xE9;.png", "été.png");
        // A second digit that isn't hexadecimal counts as 0, so "%4G" is read as 0x40, "@". A "%"
        // with no digit behind it stays.
        row("%4G", "@");
        row("100%", "100%");
        // Zero and numbers beyond Unicode each give one replacement character, even with more
        // digits than an integer holds.
        row("&#0;&#99999999999999999999999;", "\uFFFD\uFFFD");
        row("", "");
    }

    void pictureNames()
    {
        QFETCH(QByteArray, text);
        QFETCH(QString, name);
        QCOMPARE(DecodeLinkText(text), name);
    }
};

QTEST_GUILESS_MAIN(OldTextTest)
#include "OldTextTest.moc"
