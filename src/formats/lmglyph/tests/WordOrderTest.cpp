/*
 * Checks the order of concordance words in English, Greek and Hebrew, and how GreekIsEq judges
 * marks. A table gives pairs of words with the sign expected, and its test compares them both ways
 * round; the last test uses literals.
 */
#include "lmglyph/WordOrder.h"
#include "lmglyph/LanguageTable.h"

#include <QtTest>

using namespace lm;

class WordOrderTest : public QObject
{
    Q_OBJECT

private slots:
    void wordsStandInTheOrderOfBooks_data();
    void wordsStandInTheOrderOfBooks();
    void marksMakeADifference();
};

void WordOrderTest::wordsStandInTheOrderOfBooks_data()
{
    QTest::addColumn<quint16>("language");
    QTest::addColumn<QString>("a");
    QTest::addColumn<QString>("b");
    QTest::addColumn<int>("order");
    const auto row = [](const char* name, quint16 language, const char* a, const char* b, int order) {
        // Decomposing turns é into e and U+0301, so accents reach the keys as characters of their
        // own, which the Greek and Hebrew keys drop.
        QTest::newRow(name) << language << QString::fromUtf8(a).normalized(QString::NormalizationForm_D)
                            << QString::fromUtf8(b).normalized(QString::NormalizationForm_D) << order;
    };
    row("capitals", LanguageId::English, "God", "god", 0);
    row("letters", LanguageId::English, "Ark", "ark's", -1);
    // The English key keeps U+0301, and the s of resume (U+0073) is lower than that.
    row("accents count in English", LanguageId::English, "resume", "résumé", -1);
    row("but not in Greek", LanguageId::Greek, "ἀρχή", "αρχη", 0);
    row("nor in lemmas", LanguageId::Lemma, "ἀλλά", "ἄλλα", 0);
    // Only A to Z are made small, so Λ (U+039B) stands before λ (U+03BB).
    row("Greek capitals do", LanguageId::Greek, "Λόγος", "λόγος", -1);
    row("points of Hebrew", LanguageId::Hebrew, "דָּבָר", "דבר", 0);
}

void WordOrderTest::wordsStandInTheOrderOfBooks()
{
    QFETCH(quint16, language);
    QFETCH(QString, a);
    QFETCH(QString, b);
    const auto sign = [](int order) { return (order > 0) - (order < 0); };
    QTEST(sign(ConcordCompare(language, a, b)), "order");
    QCOMPARE(sign(ConcordCompare(language, b, a)), -sign(ConcordCompare(language, a, b)));
}

void WordOrderTest::marksMakeADifference()
{
    const QStringView marked = u"λο\u0301γος";
    // At the third step U+0301 faces γ, and the first word alone moves on.
    QCOMPARE(GreekIsEq(marked, u"Λογος"), LMEqType::FirstHasMoreMarks);
    QCOMPARE(GreekIsEq(u"λογος", marked), LMEqType::SecondHasMoreMarks);
    QCOMPARE(GreekIsEq(u"λογος", u"λογ"), LMEqType::Same);
    QCOMPARE(GreekIsEq(u"λογος", u"λαγος"), LMEqType::Different);
    QCOMPARE(GreekIsEq(u"λογος", u"Λογος", Qt::CaseSensitive), LMEqType::Different);
}

QTEST_GUILESS_MAIN(WordOrderTest)
#include "WordOrderTest.moc"
