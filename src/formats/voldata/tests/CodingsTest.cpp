/*
 * Pins down how book files pack their data: ascending numbers as coded gaps, text as LZSS, and
 * letters of several languages as tagged 8-bit text. Small samples fix the exact bits or bytes,
 * and round trips show that what is written can be read again. Qt Test runs a slot ending in _data
 * first, then its partner once for each row.
 */
#include "voldata/Golomb.h"
#include "voldata/Lzss.h"
#include "voldata/TaggedText.h"

#include <QtTest>

using namespace lm::dodi;

Q_DECLARE_METATYPE(std::vector<quint32>)

class CodingsTest : public QObject
{
    Q_OBJECT

private slots:
    void gapsTakeFewBits_data();
    void gapsTakeFewBits();
    void unpacksText_data();
    void unpacksText();
    void packedTextIsSmallAndTheSame();
    void textChangesItsLanguage_data();
    void textChangesItsLanguage();
    void readsAnyWayToWriteALetter();
};

void CodingsTest::gapsTakeFewBits_data()
{
    QTest::addColumn<std::vector<quint32>>("numbers");
    QTest::addColumn<quint32>("gap");
    QTest::addColumn<QByteArray>("bits");
    // A number is stored as its distance from the one before, less one, starting from -1: 0, 1, 4
    // become 0, 0, 2. With a gap of 1 there is no remainder, so 2 is two ones and a closing zero.
    // Zeros fill the last byte.
    QTest::newRow("ones only") << std::vector<quint32>{0, 1, 4} << 1u
                               << QByteArray("0"
                                             "0"
                                             "110"
                                             "000");
    // The distances 2 and 5 are divided by 4: 5 has quotient 1, written 10, and remainder 1 in two
    // bits, 01.
    QTest::newRow("a power of two") << std::vector<quint32>{2, 8} << 4u
                                    << QByteArray("010"
                                                  "1001"
                                                  "0");
    // The distances are 1, 3 and 8. Remainders below 3 take two bits; the others are raised by 3
    // and take three, so 8 is 10 for the quotient and 110 for remainder 3.
    QTest::newRow("remainders of two lengths") << std::vector<quint32>{1, 5, 14} << 5u
                                               << QByteArray("001"
                                                             "0110"
                                                             "10110"
                                                             "0000");
}

void CodingsTest::gapsTakeFewBits()
{
    QFETCH(std::vector<quint32>, numbers);
    QFETCH(quint32, gap);
    QFETCH(QByteArray, bits);
    QByteArray bytes;
    writeGaps(bytes, numbers, gap, -1);
    QByteArray written;
    for (const char byte : bytes)
        written += QByteArray::number(uchar(byte), 2).rightJustified(8, '0');
    QCOMPARE(written, bits);
    QCOMPARE(readGaps(bytes, quint32(numbers.size()), gap, -1, 100), numbers);
    // The limit is exclusive: reading stops before the last number, although 100 were asked for.
    QCOMPARE(readGaps(bytes, 100, gap, -1, numbers.back()).size(), numbers.size() - 1);
}

void CodingsTest::unpacksText_data()
{
    QTest::addColumn<QByteArray>("packed");
    QTest::addColumn<QByteArray>("text");
    // Flag bits count from the lowest: three ones for letters, then a zero for a copy. It takes
    // five bytes from where the text began, where just three stand, so it reads on into what it is
    // writing.
    QTest::newRow("letters and what came before") << QByteArray("\x07"
                                                                "abc"
                                                                "\xEE\xF2",
                                                                6)
                                                  << QByteArray("abcabcab").first(8);
    // What lies before the text counts as blanks. The size is given because the bytes contain
    // zeros.
    QTest::newRow("blanks before the start") << QByteArray("\x02\x00\x00x", 4) << QByteArray("   x");
    // The flags promise three letters but two follow; what was unpacked so far is kept.
    QTest::newRow("torn") << QByteArray("\x07"
                                        "ab",
                                        3)
                          << QByteArray("ab");
    QTest::newRow("nothing") << QByteArray() << QByteArray();
}

void CodingsTest::unpacksText()
{
    QFETCH(QByteArray, packed);
    QTEST(unpackLzss(packed, 1000), "text");
    QCOMPARE(unpackLzss(packed, 2).size(), std::min<qsizetype>(2, unpackLzss(packed, 1000).size()));
}

void CodingsTest::packedTextIsSmallAndTheSame()
{
    QByteArray text;
    for (int i = 0; i < 20000; ++i)
        text += "verse " + QByteArray::number(i * 7919 % 1000) + (i % 3 ? " of the chapter" : "\n");
    text += QByteArray(10000, 'a');
    const QByteArray packed = packLzss(text);
    QVERIFY(packed.size() < text.size() / 3);
    QCOMPARE(unpackLzss(packed, text.size()), text);
}

void CodingsTest::textChangesItsLanguage_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QByteArray>("tagged");
    QTest::newRow("English") << "Noël’s Ark" << QByteArray("No\xEBl\x92s Ark");
    QTest::newRow("Greek") << "λόγος" << QByteArray("<Greek:lo/goj");
    QTest::newRow("with many accents") << "ᾧ ἄνθρωπε ΐ" << QByteArray("<Greek:w[| a!nqrwpe i%");
    QTest::newRow("Hebrew in between") << "word שלום, peace" << QByteArray("word <Hebrew:#lwM<English:, peace");
    QTest::newRow("no language of ours") << "a <b: c" << QByteArray("a <b: c");
}

void CodingsTest::textChangesItsLanguage()
{
    QFETCH(QString, text);
    QTEST(lm::LangToTaggedString(text), "tagged");
    QCOMPARE(lm::TaggedStringToLang(lm::LangToTaggedString(text)), text);
    QCOMPARE(lm::TaggedStringToLang(lm::LangToPackagedString(text)), text);
}

void CodingsTest::readsAnyWayToWriteALetter()
{
    // AD stands in the place of the accent, and AC opens the list of its spellings, & or /.
    QCOMPARE(lm::LangToPackagedString("λόγος"), QByteArray("<Greek:lo\xADgoj\xAC&/"));
    QCOMPARE(lm::TaggedStringToLang("<Greek:lo&goj"), "λόγος");
    QCOMPARE(lm::TaggedStringToLang("not \xAC and soft\xADly"), "not ¬ and soft\u00ADly");
    QCOMPARE(lm::toPlainBytes("šālôm Ж"), QByteArray("\x9A"
                                                     "al\xF4m ?"));
}

QTEST_GUILESS_MAIN(CodingsTest)
#include "CodingsTest.moc"
