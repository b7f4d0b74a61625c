/*
 * Writes small books with DodiWriter and checks what cDodiBook reads back from them. initTestCase
 * fills the folders "plain", "packed" and "lexicon" inside one temporary directory before the
 * other tests run, and those tests only read them. The expected section keys, word positions and
 * links follow from the calls in smallBible and smallLexicon, so a change there changes the
 * numbers here. Several tests read both the plain and the packed book, which must give the same
 * answers. The last test uses a folder of its own for a book that can't be written.
 */
#include "SmallBooks.h"

#include "lmglyph/LanguageTable.h"
#include "voldata/DodiBook.h"

#include <QtTest>

using lm::DodiWriter;

Q_DECLARE_METATYPE(DodiWriter::Form)

class DodiWriterTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void tellsAboutTheBook();
    void contentsReadBack();
    void textReadsBack();
    void versesAndWordsLeadToTheirSections();
    void findsWordsWhereTheyStand_data();
    void findsWordsWhereTheyStand();
    void tellsWhoMentionsAPassage();
    void refusesWhatDoesNotFit();

private:
    QString folder(const char* name) const { return m_folder.filePath(QString::fromLatin1(name)); }

    QTemporaryDir m_folder;
};

void DodiWriterTest::initTestCase()
{
    smallBible().write(folder("plain"), DodiWriter::Form::Plain);
    smallBible().write(folder("packed"));
    smallLexicon().write(folder("lexicon"));
}

void DodiWriterTest::tellsAboutTheBook()
{
    const cDodiBook book(folder("plain"));
    QCOMPARE(book.GetHeaderControlWordData("Title"), "Greek Gospels");
    QCOMPARE(book.GetHeaderControlWordData("SyncType"), "verse");
    // The writer was given "Zoë {Žižka}": the closing brace comes back as a round bracket, the
    // opening one as it was.
    QCOMPARE(book.GetHeaderControlWordData("Author"), "Zoë {Žižka)");
    // 0x01F0 in decimal.
    QCOMPARE(book.GetHeaderControlWordData("BookID"), "496");
    QCOMPARE(book.GetHeaderControlWordData("ISBN"), "");
    QCOMPARE(book.GetTranslationID(), 1);
    // Key 0 is the entry of the book itself, the one section without a verse. The glossary entry
    // isn't listed.
    QCOMPARE(book.GetNonBibleSections(), std::vector({0}));
    // Ἐν, ἀρχῇ, ἦν, ὁ, λόγος, the, Word, was, God's, the, Lord's. The raised "1" and "G3056"
    // aren't counted.
    QCOMPARE(book.SectionWordCount(3), 11);
    // Key 9 is the glossary entry, which has no word count.
    QCOMPARE(book.SectionWordCount(9), std::nullopt);
}

void DodiWriterTest::contentsReadBack()
{
    const cDodiBook book(folder("plain"));
    // Keys 0 to 8; the glossary entry at key 9 is left out, though GetEntry knows it.
    QCOMPARE(book.GetSectionCount(), 9);
    QStringList tree;
    // Ends at the first key without an entry, so the comparison also notices an entry too many.
    for (int key = 0; const auto entry = book.GetEntry(key); ++key) {
        tree += QStringLiteral("%1 %2 ^%3 >%4 <%5 v%6 [%7-%8]")
                    .arg(entry->level)
                    .arg(entry->name)
                    .arg(entry->parent)
                    .arg(entry->next)
                    .arg(entry->previous)
                    .arg(entry->child)
                    .arg(entry->firstOfBlock)
                    .arg(entry->lastOfBlock);
    }
    // Level, name, then the keys of parent, next, previous and first child, with -1 for none, and
    // the first and last key on the same page. "2 John 1 ^1 >5 <-1 v3 [1-4]" has key 2: it lies in
    // John (1), is followed by John 2 (5), begins with John 1:1 (3) and shares its page with keys
    // 1 to 4.
    const QStringList expected = {"0 Greek Gospels ^-1 >-1 <-1 v1 [0-0]", "1 John ^0 >7 <-1 v2 [1-4]",
                                  "2 John 1 ^1 >5 <-1 v3 [1-4]",          "3 John 1:1 ^2 >4 <-1 v-1 [1-4]",
                                  "3 John 1:2 ^2 >-1 <3 v-1 [1-4]",       "2 John 2 ^1 >-1 <2 v6 [5-6]",
                                  "3 John 2:1 ^5 >-1 <-1 v-1 [5-6]",      "1 Acts ^0 >-1 <1 v8 [7-8]",
                                  "2 Acts 2 ^7 >-1 <-1 v-1 [7-8]",        "1 Cana ^-1 >-1 <-1 v-1 [9-9]"};
    QCOMPARE(tree, expected);
}

void DodiWriterTest::textReadsBack()
{
    const cDodiBook plain(folder("plain"));
    const cDodiBook packed(folder("packed"));
    for (int block = 0; block < 8; ++block)
        QCOMPARE(packed.GetViewableArea(block), plain.GetViewableArea(block));
    const QByteArray page = plain.GetViewableArea(2);
    QVERIFY(page.startsWith("{\\rtf1\\utfeight"));
    QVERIFY(page.contains("\\red255\\green0\\blue0;}\\diristartlevel0 John\\par"));
    // The lemma and the form follow the visible word as hidden text, in groups that a reader may
    // skip if it doesn't know them.
    QVERIFY(page.contains("{\\dirilang535\\f1 λόγος}{\\*\\diriconcordancelemma\\dirilang535\\v λόγος}"
                          "{\\*\\diriconcordancemorphology\\dirilang535\\v N-NM-S}, the"));
    // Of the two spaces before "Romans" the first ends the control word, and the second belongs to
    // the text of the link.
    QVERIFY(page.endsWith("{\\dirilink Genesis 1:1{\\dirilinkto4 1 1:1}}{\\dirilink  Romans{\\dirilinkto4 45}}}"));
    // A backslash and braces in the text get a backslash before them, and a line break becomes
    // \line. The space after the Hebrew word stays in the Hebrew run.
    QVERIFY(plain.GetViewableArea(3).contains("\\\\\\{brackets\\}\\line {\\dirilang13\\f2 דָּבָר }word"));
    // A block without text gives empty bytes, not an exception.
    QCOMPARE(plain.GetViewableArea(6), QByteArray());
}

void DodiWriterTest::versesAndWordsLeadToTheirSections()
{
    const cDodiBook bible(folder("packed"));
    // Sections 1, 2 and 3 all begin at 43 1:1; the innermost is the answer. For 43 2:1 it is 6
    // rather than 5 in the same way.
    QCOMPARE(bible.GetVSyncKey(43, 1, 1), 3);
    QCOMPARE(bible.GetVSyncKey(43, 2, 1), 6);
    QCOMPARE(bible.GetVSyncKey(44, 1, 1), 7);
    // A verse that the book lacks isn't replaced by the nearest one.
    QCOMPARE(bible.GetVSyncKey(43, 1, 3), std::nullopt);
    QCOMPARE(bible.GetVSyncKey(42, 1, 1), std::nullopt);
    QCOMPARE(bible.GetEntry(4)->verse, (std::array<quint16, 3>{43, 1, 2}));
    QVERIFY(bible.GetSyncKeys().empty());

    const cDodiBook lexicon(folder("lexicon"));
    // Sorted by word, while the numbers tell the order of writing: λόγος was written first and has
    // key 1. Greek comes before Latin, accents don't move ᾧ from its place after λόγος, and "Ark"
    // stands before "ark of Noah".
    const std::vector<std::pair<QString, int>> keys = {
        {"ἀρχή", 3}, {"λόγος", 1}, {"ᾧ", 5}, {"Ark", 2}, {"ark of Noah", 4}};
    QCOMPARE(lexicon.GetSyncKeys(), keys);
    QCOMPARE(lexicon.GetEntry(1)->name, "λόγος");
    QCOMPARE(lexicon.GetEntry(1)->verse, (std::array<quint16, 3>{}));
}

void DodiWriterTest::findsWordsWhereTheyStand_data()
{
    QTest::addColumn<quint16>("language");
    QTest::addColumn<QString>("word");
    QTest::addColumn<QString>("places"); // section:position,…
    using namespace lm::LanguageId;

    // Positions count the words of a section from 0: Ἐν 0, ἀρχῇ 1, ἦν 2, ὁ 3, λόγος 4. The raised
    // verse number before them takes no position.
    QTest::newRow("Greek") << quint16(Greek) << "λόγος"
                           << "3:4";
    // A lemma or form has the position of its word, here ἦν, and doesn't move the words after it.
    // A word may have two lemmas.
    QTest::newRow("its lemma") << quint16(Lemma) << "εἰμί"
                               << "3:2";
    QTest::newRow("its other lemma") << quint16(Lemma) << "εἶναι"
                                     << "3:2";
    QTest::newRow("its form") << quint16(Morphology) << "N-DF-S"
                              << "3:1";
    // The index has its words in normalization form C, so the literal is brought into it, whatever
    // the order of its marks.
    QTest::newRow("Hebrew") << quint16(Hebrew) << QString("דָּבָר").normalized(QString::NormalizationForm_C) << "6:9";
    QTest::newRow("in capitals and small letters") << quint16(English) << "the"
                                                   << "3:5 3:9 4:0 4:4 6:1";
    // Written as "the L" and "ord’s." in two runs, and found as one word with a straight
    // apostrophe.
    QTest::newRow("across two runs") << quint16(English) << "Lord's"
                                     << "3:10";
    QTest::newRow("raised numbers don't count") << quint16(English) << "was"
                                                << "3:7 4:2 6:5";
    // The text of a link counts as well: "The same was in the beginning with God." takes 0 to 7,
    // "Genesis" 8 and "1:1" 9.
    QTest::newRow("numbers do") << quint16(English) << "1:1"
                                << "4:9";
    QTest::newRow("not in the glossary") << quint16(English) << "town"
                                         << "";
}

void DodiWriterTest::findsWordsWhereTheyStand()
{
    QFETCH(quint16, language);
    QFETCH(QString, word);
    for (const char* name : {"plain", "packed"}) {
        const cDodiBook book(folder(name));
        QString places;
        for (int i = 0; i < book.WordCount(language); ++i) {
            // Goes on after a match, so a word listed twice in the index would show up with double
            // places.
            if (book.GetWord(language, i) != word)
                continue;
            for (const int key : book.GetKeysForWord(language, i)) {
                for (const int position : book.GetWordPositionList(language, i, key))
                    places += QStringLiteral("%1:%2 ").arg(key).arg(position);
            }
        }
        // A word that isn't in the index leaves the string empty, as the row for "town" expects.
        QTEST(places.trimmed(), "places");
    }
}

void DodiWriterTest::tellsWhoMentionsAPassage()
{
    for (const char* name : {"plain", "packed"}) {
        const cDodiBook book(folder(name));
        QCOMPARE(book.GetOccurrences(1, 1, 1), std::vector({4}));
        // Finds the link to the whole book 45, but not the one to verses of its chapter 8, which
        // is in section 6.
        QCOMPARE(book.GetOccurrences(45), std::vector({4}));
        QCOMPARE(book.GetOccurrences(45, 8), std::vector<int>());
        // The link in section 6 covers 8:28 to 8:30, so it answers for 29 and no longer for 31.
        QCOMPARE(book.GetOccurrences(45, 8, 29), std::vector({6}));
        QCOMPARE(book.GetOccurrences(45, 8, 31), std::vector<int>());
        // No link leads to this chapter; the section "Acts 2" counts because it was begun with the
        // verse 44 2:0.
        QCOMPARE(book.GetOccurrences(44, 2), std::vector({8}));
        // Takes in mentions of anything inside the book: the whole of it from section 4, the
        // verses from section 6.
        QCOMPARE(book.GetAllOccurrences(45), std::vector({4, 6}));
        QCOMPARE(book.GetAllOccurrences(43, 1), std::vector({1, 2, 3, 4}));
        QCOMPARE(book.GetAllOccurrences(46), std::vector<int>());
    }
}

void DodiWriterTest::refusesWhatDoesNotFit()
{
    DodiWriter book(
        {.publisher = 1, .book = 1, .syncType = {}, .title = "A", .translation = {}, .author = {}, .copyright = {}});
    // The title is taken without complaint; it is write that throws.
    book.beginSection(1, QString(70000, u'a'));
    QVERIFY_EXCEPTION_THROWN(book.write(folder("none")), std::length_error);
    // What the failed writing left behind must not open as a book.
    QVERIFY_EXCEPTION_THROWN(cDodiBook(folder("none")), std::runtime_error);
}

QTEST_GUILESS_MAIN(DodiWriterTest)
#include "DodiWriterTest.moc"
