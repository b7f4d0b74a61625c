/*
 * Builds small books in memory with the writer and reads them back through ZidText, so no file is
 * written. One test pins the exact bytes of a tiny book, another sends thousands of nodes through
 * both sides, and the rest look at the header and dictionary, at how text is cut into words, and
 * at the limits that make the writer throw. The tests share nothing but the description from
 * about(), whose values some of them expect to find again.
 */
#include "zidwriter/ZidWriter.h"

#include "ZidText.h"

#include <QtTest>

using lm::ZidWriter;

class ZidWriterTest : public QObject
{
    Q_OBJECT

private slots:
    void packsTokensAndNodesToTheBit();
    void everyNodeReadsBack();
    void tellsAboutTheBook();
    // Qt Test pairs this with the slot of the same name without "_data" and runs that slot once
    // for each row.
    void cutsWordsAsTheSearchDoes_data();
    void cutsWordsAsTheSearchDoes();
    void refusesWhatDoesNotFit();

private:
    static ZidWriter::About about()
    {
        return {.id = 0x01190115,
                .edition = 1,
                .title = "Psalms",
                .abbreviation = "PS",
                .category = "Bibles",
                .syncType = "verse"};
    }
};

void ZidWriterTest::packsTokensAndNodesToTheBit()
{
    ZidWriter book(about());
    const std::uint8_t plain = book.style({}, {});
    book.beginNode({.level = 0, .startsPage = true});
    book.beginNode({.level = 1, .sync = {19, 1, 2}, .startsParagraph = false});
    book.setStyle(plain);
    book.text("he, he, he");
    const ZidText file(book.bytes());

    // By use: "he" 0, node start 1, title end 2, join 3, "," 4, style 5. One nibble each for 0 to 3: value * 4.
    // Start, end, start, end; style (two nibbles, 0x05) and its number; he; join; "," (0x01); he; join; ","; he; end,
    // end.
    QCOMPARE(file.word(0), "he");
    QCOMPARE(file.heap(10).toHex(' '), "84 84 05 00 c0 01 c0 01 80 08");
    // This counts tokens, not nibbles: the style's number belongs to its token, and the last
    // nibble only fills up the byte.
    QCOMPARE(file.header(17), 14u);
    // Little-endian, the first record is 0xE0000000: three flags, level 0, nibble 0. The second is
    // 0x02000002: level 1, no flags, nibble 2, just behind the first node's start and end. Its 13
    // 01 02 is book 19, chapter 1, verse 2.
    QCOMPARE(file.heap(6).toHex(' '), "00 00 00 e0 00 00 00 00 02 00 00 02 13 01 02 00");
    QCOMPARE(file.heap(9), QByteArray("he\0\0\0\0,\0\0", 9));
}

void ZidWriterTest::everyNodeReadsBack()
{
    // Enough words for tokens of every width, and for words behind the part that the header repeats.
    ZidWriter book(about());
    // Styles are numbered from 0 in the order they are asked for; the expected <0> and <1> below
    // depend on it.
    const std::uint8_t plain = book.style({}, {});
    const std::uint8_t italic = book.style({.italic = true}, {});
    book.beginNode({.level = 0, .title = "All words", .startsPage = true});
    QStringList texts;
    // The words and the numbers in the titles make about 6000 different entries, well past index
    // 1092, where tokens of five nibbles begin.
    for (int i = 0; i < 3000; ++i) {
        texts += QString("word%1 (word%2)").arg(i).arg(i / 3);
        book.beginNode({.level = 1, .title = QString("No. %1").arg(i)});
        book.setStyle(i % 2 ? plain : italic);
        book.text(texts.back());
        book.strongsNumber("H430");
        book.text("; ");
        book.beginLink(ZidWriter::Link::Verse, "[19,1,2]");
        book.text("see");
        book.endLink();
    }
    book.beginGlossaryEntry("Selah");
    // This break leaves no trace in the expected text because the entry starts there anyway; the
    // one after "A rest." does.
    book.newParagraph();
    book.text("A rest.");
    book.newParagraph();
    book.setStyle(italic);
    book.text("Or so.");

    const ZidText file(book.bytes());
    QCOMPARE(file.nodes().size(), 3002u);
    QCOMPARE(file.header(235), 1u);
    QCOMPARE(file.nodes()[0].title, "All words");
    QVERIFY(file.nodes()[0].hasChildren && !file.nodes()[1].hasChildren);
    // The blank before "]" stays because the reader puts one behind "see" and no join precedes the
    // link's end.
    for (int i = 0; i < 3000; ++i) {
        const ZidText::Node& node = file.nodes()[i + 1];
        QCOMPARE(node.title, QString("No. %1").arg(i));
        QCOMPARE(node.text, QString("<%1>%2{H430}; [[19,1,2]|see ] ").arg(i % 2 ? 0 : 1).arg(texts[i]));
    }
    QCOMPARE(file.nodes().back().title, "Selah");
    // The entry sets no style at first, so <0> is carried over from the last node, number 2999,
    // which is odd and therefore plain.
    QCOMPARE(file.nodes().back().text, "<0>A rest. \n<1>Or so. ");
}

void ZidWriterTest::tellsAboutTheBook()
{
    ZidWriter book(about());
    book.beginNode({.level = 0});
    book.text("The god of the Jews is the God of gods. God and the gods");
    const ZidText file(book.bytes());
    QCOMPARE(file.header(5), 0x01190115u);
    // The same id in decimal: 0x01190115 is 18415893.
    QCOMPARE(file.keyedString(1000), "18415893");
    QCOMPARE(file.keyedString(1030), "Psalms");
    QCOMPARE(file.keyedString(1080), "Bibles");
    QCOMPARE(file.keyedString(1090), "verse");
    QCOMPARE(file.keyedString(1160), "");

    QStringList listed;
    const QByteArray dictionary = file.heap(8);
    // Byte 5 of an entry is not zero for listed words. Spellings that differ only in case share
    // one listing, here the more frequent: "God" stands twice against "god" once, "the" three
    // times against "The" once. "gods" is a word of its own.
    for (std::uint32_t i = 0; i < file.header(15); ++i)
        if (dictionary[8 * i + 5])
            listed += file.word(i);
    listed.sort();
    QCOMPARE(listed.join(' '), "God Jews and gods is of the");
    QCOMPARE(file.header(218 + 1), 7u);
}

void ZidWriterTest::cutsWordsAsTheSearchDoes_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("words");
    QTest::newRow("a name keeps its hyphen") << "to Beth-el."
                                             << "to Beth-el";
    QTest::newRow("other words don't") << "first-born"
                                       << "first born";
    QTest::newRow("an apostrophe as it is typed") << "the king’s sons’ wives"
                                                  << "the king's sons wives";
    // A colon or point between digits holds a number together, while a hyphen parts it.
    QTest::newRow("numbers go from one to another") << "3:16-18, 1.5"
                                                    << "3:16 18 1.5";
    QTest::newRow("dashes and quotes part") << "“Ho!”—he…said"
                                            << "Ho he said";
    QTest::newRow("other letters") << "crió Ἀαρών אֱלֹהִים"
                                   << "crió Ἀαρών אֱלֹהִים";
}

// The node has no title, so the words found come from the text alone; kind 0 leaves out
// punctuation and joins. The dictionary holds a repeated word once, so a row should not repeat
// one. Both lists are sorted because dictionary order is not text order.
void ZidWriterTest::cutsWordsAsTheSearchDoes()
{
    QFETCH(QString, text);
    QFETCH(QString, words);
    ZidWriter book(about());
    book.beginNode({.level = 0});
    book.text(text);
    const ZidText file(book.bytes());
    QStringList found;
    for (std::uint32_t i = 0; i < file.header(15); ++i) {
        int kind;
        const QByteArray word = file.word(i, &kind);
        if (kind == 0)
            found += word;
    }
    found.sort();
    QStringList expected = words.split(' ');
    expected.sort();
    QCOMPARE(found, expected);
}

void ZidWriterTest::refusesWhatDoesNotFit()
{
    ZidWriter book(about());
    // A book without nodes cannot be packed.
    QVERIFY_THROWS_EXCEPTION(std::logic_error, book.bytes());
    // The level has four bits in the node record, so 15 is the deepest. The refused call leaves
    // the writer usable for the next one.
    QVERIFY_THROWS_EXCEPTION(std::length_error, book.beginNode({.level = 16}));
    book.beginNode({.level = 15});
    // An entry's length has seven bits, which end at 127.
    QVERIFY_THROWS_EXCEPTION(std::length_error, book.text(QString(128, 'a')));
    // The length byte also counts itself and one byte more, so 254 + 2 = 256 no longer fits; 253
    // would be the longest target.
    QVERIFY_THROWS_EXCEPTION(std::length_error, book.beginLink(ZidWriter::Link::Glossary, QByteArray(254, 'a')));
}

QTEST_GUILESS_MAIN(ZidWriterTest)
#include "ZidWriterTest.moc"
