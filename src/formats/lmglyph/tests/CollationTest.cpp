/*
 * Checks how words and texts in several languages are ordered, searched, tested for marks that
 * fit, and taken apart. The first three tests are driven by tables: a _data slot fills the rows,
 * and the slot of the same name runs once for each of them. The last two compare fixed results
 * directly. Where an order is tested, its sign matters and not its size.
 */
#include "lmglyph/Collation.h"
#include "lmglyph/Characters.h"

#include <QtTest>

using namespace lm;

class CollationTest : public QObject
{
    Q_OBJECT

private slots:
    void dictionariesHaveTheirOrder_data();
    void dictionariesHaveTheirOrder();
    void textsAreSearchedByTheirLetters_data();
    void textsAreSearchedByTheirLetters();
    void lettersHaveOnlyMarksThatFit_data();
    void lettersHaveOnlyMarksThatFit();
    void findsPartsOfTexts();
    void marksStandInOneOrder();
};

void CollationTest::dictionariesHaveTheirOrder_data()
{
    QTest::addColumn<int>("language");
    QTest::addColumn<QString>("strictness"); // "c": letter case counts, "m": marks do
    QTest::addColumn<QStringList>("words");  // in ascending order; "=" for equal ones
    const auto row = [](const char* name, int language, const char* strictness, const QStringList& words) {
        QTest::newRow(name) << language << QString::fromLatin1(strictness) << words;
    };
    // The third and fourth words differ by a blank alone, and the one without it comes first.
    row("Greek letters", LanguageId::Greek, "", {"αγαπη", "αγιος", "λογοσα", "λογο σα", "ὡς"});
    row("Greek marks", LanguageId::Greek, "m", {"α", "ἀ", "ἄ", "ἁ", "ᾳ", "ά", "ὰ", "ᾶ"});
    row("Greek without them", LanguageId::Greek, "", {"ἄλλα", "=ἀλλά", "=ΑΛΛΑ"});
    row("Greek capitals", LanguageId::Lemma, "c", {"Λογος", "λογος"});
    row("Hebrew letters", LanguageId::Hebrew, "", {"אב", "בן", "בנ", "דָבָר", "=דבר", "תם"});
    row("Hebrew points", LanguageId::Hebrew, "m", {"דבר", "דָבר", "דֶבר"});
    row("sin and shin", LanguageId::Hebrew, "m", {"ש", "שׂ", "שׁ"});
    row("Latin", LanguageId::Latin, "", {"resume", "=résumé", "=Resume", "rex"});
    row("Latin marks", LanguageId::Latin, "m", {"cote", "coté", "côte", "côté"});
    // French weighs marks from the end of the word: côte comes before coté because its last letter
    // is plain, whereas the Latin row above, weighed from the front, has coté first.
    row("French marks", LanguageId::French, "m", {"cote", "côte", "coté", "côté"});
    // ñ is a letter of its own behind n. Taken as a plain n, caña would stand before canoa.
    row("Spanish", LanguageId::Spanish, "", {"cana", "canoa", "caña", "capa"});
    // ß counts as ss first and makes a difference only in a tie: Straße stands right behind
    // Strasse, but still before Strassen.
    row("German", LanguageId::German, "", {"Strasse", "Straße", "Strassen", "Straßen", "Strom"});
    row("transliterated", 0x8217, "", {"hagıos", "=Hagios", "=hágios", "logos"});
    row("transliterated marks", 0x8217, "m", {"hagios", "hágios"});
    row("English", LanguageId::English, "", {"Ark", "=ark", "arm"});
    row("English capitals", LanguageId::English, "c", {"Ark", "Arm", "ark"});
}

void CollationTest::dictionariesHaveTheirOrder()
{
    QFETCH(int, language);
    QFETCH(QString, strictness);
    QFETCH(QStringList, words);
    const Strictness strict{.letterCase = strictness.contains(u'c'), .marks = strictness.contains(u'm')};
    // The leading = is a note for this test, so it has to go before the words are compared.
    const auto plain = [](QString word) { return word.remove(u'='); };
    for (qsizetype i = 1; i < words.size(); ++i) {
        const int expected = words[i].startsWith(u'=') ? 0 : -1;
        const int order = LngStringCompare(quint16(language), plain(words[i - 1]), plain(words[i]), strict);
        // Both directions are tried, so an order that contradicts itself fails even if one of its
        // answers is right.
        const int reverse = LngStringCompare(quint16(language), plain(words[i]), plain(words[i - 1]), strict);
        // A positive order is left as it is and so matches neither 0 nor -1. The reverse is turned
        // round: above 0 becomes -1, 0 stays 0, and a negative one turns positive and fails.
        QVERIFY2((order < 0 ? -1 : order) == expected && (reverse > 0 ? -1 : -reverse) == expected,
                 qPrintable(words[i - 1] + u' ' + words[i]));
    }
}

void CollationTest::textsAreSearchedByTheirLetters_data()
{
    QTest::addColumn<cLanguageString>("a");
    QTest::addColumn<cLanguageString>("b");
    QTest::addColumn<bool>("marks");
    QTest::addColumn<int>("order");
    const auto greek = [](const char* text) { return cLanguageString(QString::fromUtf8(text), LanguageId::Greek); };
    const auto hebrew = [](const char* text) { return cLanguageString(QString::fromUtf8(text), LanguageId::Hebrew); };
    const auto english = [](const char* text) { return cLanguageString(QString::fromUtf8(text)); };
    // The first text comes in by value, so the joining happens in a copy.
    const auto both = [](cLanguageString a, const cLanguageString& b) { return a += b; };

    QTest::newRow("Greek") << greek("ἀρχή") << greek("αρχη") << false << 0;
    QTest::newRow("Greek with marks") << greek("ἀρχή") << greek("αρχη") << true << -1;
    QTest::newRow("no points asked") << hebrew("דבר") << hebrew("דָּבָר") << false << 0;
    // The left text has the vowels but lacks the dagesh, and that alone makes no difference.
    // Another vowel, as in the next row, does.
    QTest::newRow("only vowels asked") << hebrew("דָבָר") << hebrew("דָּבָר") << false << 0;
    QTest::newRow("other vowels asked") << hebrew("דֶבֶר") << hebrew("דָּבָר") << false << 1;
    QTest::newRow("languages") << hebrew("ת") << english("a") << false << -1;
    // Accents don't count here, so the English parts decide: x stands before Y whatever their
    // case, though its code is higher (0x78 against 0x59).
    QTest::newRow("two languages") << both(greek("λόγος"), english(" x")) << both(greek("λογος"), english(" Y"))
                                   << false << -1;
    QTest::newRow("a longer text") << both(greek("λόγος"), english("x")) << greek("λογος") << false << 1;
    QTest::newRow("nothing") << cLanguageString() << cLanguageString() << false << 0;
}

void CollationTest::textsAreSearchedByTheirLetters()
{
    QFETCH(cLanguageString, a);
    QFETCH(cLanguageString, b);
    QFETCH(bool, marks);
    const int order = Compare(a, b, {.marks = marks});
    // The expected values are -1, 0 and 1, so the answer is reduced to its sign first.
    QTEST((order > 0) - (order < 0), "order");
}

void CollationTest::lettersHaveOnlyMarksThatFit_data()
{
    QTest::addColumn<QString>("word");
    QTest::addColumn<int>("language");
    QTest::addColumn<bool>("isValid");
    QTest::newRow("Greek as typed") << "ἄνθρωπος ῗ ᾧ" << int(LanguageId::Greek) << true;
    QTest::newRow("two breathings") << QString("α\u0313\u0314") << int(LanguageId::Greek) << false;
    QTest::newRow("Hebrew") << "בְּרֵאשִׁ֖ית" << int(LanguageId::Hebrew) << true;
    QTest::newRow("two vowels") << QString("ב\u05B0\u05B7") << int(LanguageId::Hebrew) << false;
    QTest::newRow("English") << "Noël" << int(LanguageId::English) << true;
    // ǖ carries a diaeresis and a macron. English refuses the pair, while 0x8217 in the next row
    // takes it.
    QTest::newRow("two accents") << "ǖ" << int(LanguageId::English) << false;
    QTest::newRow("transliterated") << "ǖ" << 0x8217 << true;
}

void CollationTest::lettersHaveOnlyMarksThatFit()
{
    QFETCH(QString, word);
    QFETCH(int, language);
    QTEST(ValidateWord({word, quint16(language)}), "isValid");
}

void CollationTest::findsPartsOfTexts()
{
    const cLanguageString text(QStringLiteral("ἐν ἀρχῇ ἦν"), LanguageId::Greek);
    const auto find = [&](const char* part, bool marks) {
        return FindLetters(text, {QString::fromUtf8(part), LanguageId::Greek}, {.marks = marks});
    };
    // Places count from 1, and 0 means not found: ἀρχῇ begins at index 3, which gives 4. Once
    // marks count, the bare αρχη no longer fits it.
    QCOMPARE(find("αρχη", false), 4);
    QCOMPARE(find("αρχη", true), 0);
    QCOMPARE(find("ἦν", true), 9);
    QCOMPARE(FindLetters(text, {QStringLiteral("ν")}, {}), 0); // in English
    // An empty part counts as not found, rather than as found at the start.
    QCOMPARE(FindLetters(text, {}, {}), 0);
}

void CollationTest::marksStandInOneOrder()
{
    // The iota below (U+0345) comes first, ahead of breathing and circumflex, where Unicode's
    // canonical order has it last. The next line feeds in that canonical order and must get the
    // same result.
    QCOMPARE(Decompose(u"ᾧ"), QString("ω\u0345\u0314\u0342"));
    QCOMPARE(Decompose(u"ω\u0314\u0342\u0345"), Decompose(u"ᾧ"));
    // The no-break space becomes a plain blank, but the ellipsis isn't taken apart into three
    // dots.
    QCOMPARE(Decompose(u"a\u00A0…"), "a …");
}

// The class has Q_OBJECT in a .cpp file, so the moc output must be included behind it, or its
// meta-object would be undefined when linking.
QTEST_GUILESS_MAIN(CollationTest)
#include "CollationTest.moc"
