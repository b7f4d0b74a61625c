/*
 * Checks that source lines of a Greek text become words with a grammatical tag, and that a lexicon
 * in XML becomes a book whose entries are found by lemma. The readers are given small files that
 * each test writes into its own temporary folder, so no installed text is needed. The tag test is
 * driven by a table, while the others compare the whole result of one call and then probe single
 * details.
 */
#include "starterlibrary/GreekBooks.h"

#include "base/SafeFile.h"
#include "lmglyph/LanguageTable.h"
#include "starterlibrary/GreekText.h"
#include "voldata/DodiBook.h"

#include <QTemporaryDir>
#include <QtTest>

using namespace lm;

class GreekBooksTest : public QObject
{
    Q_OBJECT

private slots:
    void formsGetTheProgramsTags_data();
    void formsGetTheProgramsTags();
    void readsWordsWithTheirSigns();
    void aLexiconIsFoundByItsWords();
};

void GreekBooksTest::formsGetTheProgramsTags_data()
{
    QTest::addColumn<QByteArray>("line");
    QTest::addColumn<QByteArray>("tag");
    // The explicit QByteArray matters: Qt streams a plain const char* as a QString, which would
    // not fit the columns.
    const auto row = [](const char* name, const char* line, const char* tag) {
        QTest::newRow(name) << QByteArray(line) << QByteArray(tag);
    };
    row("noun", "N- ----NSM- λόγος", "N-NM-S");
    // The tag puts mood, tense and voice before person and number: 3AAI-S becomes I, A, A, then
    // 3S. Some letters change on the way, as D to M in the imperative and X to R in the perfect.
    row("verb", "V- 3AAI-S-- λέγω", "VIAA--3S");
    row("perfect participle", "V- -XPPNPM- λέγω", "VPRPNM-P");
    row("imperative", "V- 2PAD-P-- λέγω", "VMPA--2P");
    row("comparative", "A- ----ASNC μέγας", "A-MAN-S");
    row("pronoun of the second person", "RP ----GP-- σύ", "NPG-2P");
    row("article", "RA ----DSF- ὁ", "DDFS");
    // This row and the next differ in nothing but the accent of the lemma, so the lemma must be
    // compared with its accents.
    row("indefinite pronoun", "RI ----NSM- τις", "APINM-S");
    row("question", "RI ----NSM- τίς", "APTNM-S");
    row("adverb", "D- -------- νῦν", "AB-----");
    row("conjunction", "C- -------- ἵνα", "CS");
    row("negation", "D- -------- οὐ", "QN");
    row("negation in a question", "X- -------- οὐ", "QN");
}

void GreekBooksTest::formsGetTheProgramsTags()
{
    QFETCH(QByteArray, line);
    const QList<QByteArray> parts = line.split(' ');
    // The three parts are the part of speech, the parsing code and the lemma. QTEST compares the
    // result with the column "tag" of the current row.
    QTEST(morphologyTag(parts[0], parts[1], QString::fromUtf8(parts[2])), "tag");
}

void GreekBooksTest::readsWordsWithTheirSigns()
{
    const QTemporaryDir folder;
    // A line holds place, part of speech, parsing, text with signs, word, normalized word and
    // lemma. The sign ⸀ is dropped, while brackets and commas go into before and after. The
    // preposition gets its D from the dative article that follows it.
    writeFile(folder.filePath("61-Mt.txt"), "010203 P- -------- ⸀(ἐν ἐν ἐν ἐν\n"
                                            "010203 RA ----DSF- τῇ τῇ τῇ ὁ\n"
                                            "010203 D- -------- οὕτως), οὕτως οὕτω(ς) οὕτω(ς)\n");
    QStringList words;
    for (const GreekWord& word : readGreekText(folder.path()))
        words += word.before + '|' + word.form + '|' + word.after + '|' + word.lemma + '|' + word.tag;
    QCOMPARE(words, QStringList({"(|ἐν||ἐν|PD", "|τῇ||ὁ|DDFS", "|οὕτως|),|οὕτω|AB-----"}));
    // The lemma οὕτω(ς) is kept in two forms, without and with the letter in brackets.
    QCOMPARE(readGreekText(folder.path()).back().longLemma, "οὕτως");

    // Luke 13:21, 2 Peter 2:16 and Matthew 26:58.
    writeFile(folder.filePath("61-Mt.txt"), "031321 P- -------- εἰς εἰς εἰς εἰς\n"
                                            "031321 N- ----GSN- ἀλεύρου ἀλεύρου ἀλεύρου ἄλευρον\n"
                                            "031321 N- ----APN- σάτα σάτα σάτα σάτον\n"
                                            "220216 P- -------- ἐν ἐν ἐν ἐν\n"
                                            "220216 N- ----GSM- ἀνθρώπου ἀνθρώπου ἀνθρώπου ἄνθρωπος\n"
                                            "220216 N- ----DSF- φωνῇ. φωνῇ φωνῇ φωνή\n"
                                            "012658 P- -------- ἀπὸ ἀπὸ ἀπό ἀπό\n"
                                            "012658 D- -------- μακρόθεν μακρόθεν μακρόθεν μακρόθεν\n"
                                            "012658 RA ----NSM- ὁ ὁ ὁ ὁ\n");
    // The case of a preposition is not simply that of the next word. The genitive after εἰς is
    // passed over for the accusative σάτα, and the one after ἐν for the dative φωνῇ. A nominative
    // gives no case, so ἀπό ends as "P-".
    QByteArrayList tags;
    for (const GreekWord& word : readGreekText(folder.path()))
        if (word.tag.startsWith('P'))
            tags += word.tag;
    QCOMPARE(tags, QByteArrayList({"PA", "PD", "P-"}));

    // The line breaks off after two fields. One such file makes the whole folder fail, though the
    // other file in it can be read.
    writeFile(folder.filePath("62-Mk.txt"), "010203 P-");
    QVERIFY_EXCEPTION_THROWN(readGreekText(folder.path()), FileError);
}

void GreekBooksTest::aLexiconIsFoundByItsWords()
{
    const QTemporaryDir folder;
    writeFile(folder.filePath("lexicon.xml"),
              "<entry lemma=\"ἀγάπη\" strong=\"G26\"><note type=\"occurrencesNT\">116</note>\n"
              "<form><orth>ἀγάπη</orth>, -ης</form>\n<sense n=\"1.\"><gloss>love</gloss>, <ref osisRef=\"John.13.35\">"
              "Jo 13:35</ref>, <ref osisRef=\"2Cor.13.13\">II Co 13:13</ref>, like <ref><foreign>ἄγω</foreign></ref>, "
              "for<foreign>אָהֵב</foreign>etc.<note>Typed "
              "twice</note></sense></entry>\n"
              "<entry lemma=\"ἄγω_1|G71\"><form><orth>ἄγω</orth></form></entry><entry><form>-βαίνω</form></entry>"
              "<entry lemma=\"ἕνεκα\"><form><orth>ἕνεκα</orth> (elsewhere <foreign>ἕνεκεν</foreign>)</form></entry>");
    // Neither word is the lemma of an entry. The first must be led to ἄγω, the second to the entry
    // that mentions it within its form.
    GreekWord middle, named;
    middle.lemma = "ἄγομαι";
    named.lemma = "ἕνεκεν";
    makeGreekLexicon({.book = 1, .syncType = "word", .title = "Lexicon"}, folder.filePath("lexicon.xml"),
                     {middle, named})
        .write(folder.filePath("book"));
    const cDodiBook book(folder.filePath("book"));
    // Entries count from 2 here, in the order of the source. The one without a lemma takes number
    // 4 but gets no key, so ἕνεκα is 5.
    const std::vector<std::pair<QString, int>> keys = {
        {"ἄγομαι", 3}, {"ἄγω", 3}, {"ἀγάπη", 2}, {"ἕνεκα", 5}, {"ἕνεκεν", 5}};
    QCOMPARE(book.GetSyncKeys(), keys);
    const QByteArray page = book.GetViewableArea(book.GetEntry(2)->block);
    // The shown text of a link stays as the source has it, but its target may move: II Co 13:13
    // leads to 13:14.
    for (const char* part : {" (116 times)", "{\\b 1. }", "{\\dirilink Jo 13:35{\\dirilinkto4 43 13:35}}",
                             "{\\dirilink II Co 13:13{\\dirilinkto4 47 13:14}}", "{\\dirilinkto0 3 ἄγω}"})
        QVERIFY2(page.contains(part), page);
    QVERIFY2(!page.contains("Typed"), page);
    QCOMPARE(book.WordCount(LanguageId::Hebrew), 1);
}

QTEST_GUILESS_MAIN(GreekBooksTest)
#include "GreekBooksTest.moc"
