/*
 * Feeds small rich and plain texts to the reader and checks the letters, words and hits that come
 * out. Where there are tables, a slot ending in _data fills the rows and the slot of the same name
 * runs once for each. Writing is tested as a round trip, which can't show an error that reader and
 * writer share; the rows of readsText() pin down the reader by itself.
 */
#include "richtext/RtfDoc.h"

#include <QTest>

using namespace lm::rich;

namespace
{

QStringList spellings(const CRtfDoc& doc, int level = 0)
{
    QStringList words;
    for (const CRtfDoc::Word& word : doc.GetAllWordSpellings(level))
        words += word.spelling.text();
    return words;
}

} // namespace

class RtfDocTest : public QObject
{
    Q_OBJECT

private slots:
    void readsText_data()
    {
        QTest::addColumn<QByteArray>("source");
        QTest::addColumn<QString>("text");
        const auto row = [](const char* name, const QByteArray& source, const QString& text) {
            QTest::newRow(name) << source << text;
        };
        row("rich text", "{\\rtf1\\ansi Hello\\par}", "Hello\u2029");
        row("windows letters", "{\\rtf1\\ansi caf\\'e9 \\'93a\\'94}", "café “a”");
        row("utf-8", "{\\rtf1\\utfeight λόγος}", "λόγος");
        // The size is given since the text has zero bytes in it, and the literal is cut before the
        // 1 since \01 would be read as one octal escape. The bytes B1 03 are U+03B1, low byte
        // first.
        row("utf-16",
            QByteArray("{\0\\\0r\0t\0f\0"
                       "1\0 \0\xB1\x03}\0",
                       18),
            "α");
        // Without the sign of rich text at its start, braces are letters like others, and the two
        // bytes of the line end make one paragraph mark.
        row("plain text", "a {b}\r\nc", "a {b}\u2029c");
        row("signs of their own", "{\\rtf1\\ansi a\\~b\\_c\\-d\\tab e\\line\\emdash}", "a\u00A0b\u2011cd\te\u2028—");
        // In this font and language the bytes stand for Greek: the slash becomes an accent behind
        // its vowel and j a final sigma. Outside the group such letters stay Latin.
        row("greek as bytes",
            "{\\rtf1\\ansi{\\fonttbl{\\f0 Times;}{\\f1\\fcharset2 LM GreekTimes Ancient;}}"
            "{\\f1\\dirilang535 lo/goj} logos}",
            "λο\u0301γος logos");
        row("what is no text", "{\\rtf1\\ansi{\\stylesheet{\\s1 Heading;}}{\\*\\unknown x{y}}{\\header h}a}", "a");
        row("text for searches only", "{\\rtf1\\ansi a{\\diriconcordanceon hidden{x}}b{\\diriconcordanceon}c}", "abc");
        row("link", "{\\rtf1\\ansi see {\\dirilink John{\\dirilinkto4 43 3:16}}.}", "see John.");
        row("braces that nobody opened", "{\\rtf1 a}}b", "ab");
    }
    void readsText()
    {
        QFETCH(QByteArray, source);
        CRtfDoc doc;
        doc.SetText(source);
        QTEST(doc.document().text, "text");
    }

    void writesWhatItReads_data()
    {
        QTest::addColumn<QByteArray>("body");
        QTest::newRow("letters") << QByteArray("caf\\'e9 \\{\\u945 \\u-10179 \\u-8704 \\} a\\~b\\_c\\enspace\\line d");
        QTest::newRow("looks") << QByteArray(
            "\\b b\\i\\fs30 bi{\\cf1\\ul\\super x}{\\f1\\cb2\\scaps y}\\plain\\expnd4\\kerning8 z");
        QTest::newRow("paragraphs") << QByteArray(
            "\\pard\\qc\\li720\\fi-360\\tqr\\tldot\\tx4000\\tx900\\box\\brdrdb\\brdrw20\\brdrcf1 a\\tab b\\par"
            "\\pard\\shading2500\\bgdkhoriz\\cfpat2\\brdrt\\brdrs c\\par\\pard\\sect\\sectd\\lndscpsxn\\sbknone d");
        QTest::newRow("table") << QByteArray(
            "\\trowd\\trgaph108\\trleft-"
            "108\\trbrdrt\\brdrs\\clbrdrl\\brdrdot\\clshdng5000\\clbgdkhor\\clcbpat1\\cellx2000"
            "\\cellx4000\\pard\\intbl A\\cell B\\cell\\row\\trowd\\cellx4000\\intbl C\\cell\\row\\pard after");
        QTest::newRow("picture") << QByteArray("a{\\pict\\pngblip\\picw3\\pich4\\picwgoal60\\picscalex50 89504e47}b");
        // The first link's target holds backslashes, which have to be escaped again in writing,
        // and the last level begins where the text ends, with nothing in it.
        QTest::newRow("sections, words and links") << QByteArray(
            "\\diristartlevel0 T\\par\\diristartlevel1 {\\dirilang535 \\u955 "
            "}{\\*\\diriconcordancelemma\\dirilang535\\v "
            "\\u955 }{\\*\\diriconcordancemorphology\\dirilang535\\v N-}{\\diriconcordanceoff}x{\\diriconcordanceon}"
            "{\\dirilink see {\\b John}{\\dirilinkto3 1\\\\2\\\\a}}{\\diribiblelinksoff Gen 1:1}\\diristartlevel2");
    }
    void writesWhatItReads()
    {
        QFETCH(QByteArray, body);
        const Document document =
            readText("{\\rtf1\\ansi\\deff0\\deflang1032{\\fonttbl{\\f0\\froman Times;}{\\f1\\fswiss\\fcharset2"
                     " Arial{\\*\\falt Helvetica};}}{\\colortbl;\\red255;\\green9\\blue7;}\\margl900 " +
                     body + '}');
        const Part all{0, document.text.size()};
        // Whole documents are compared, not texts alone, so a lost format shows up too, whichever
        // way the letters are kept.
        for (const auto letters : {FORMAT::OneByte, FORMAT::Utf8, FORMAT::Utf16}) {
            const QByteArray written = writeText(document, all, {letters});
            QVERIFY2(readText(written) == document, written);
        }
    }

    void readsWords_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QStringList>("words");
        QTest::newRow("signs inside") << "3.14, don't-stop! 1,000." << QStringList{"3.14", "don't-stop", "1,000"};
        QTest::newRow("other dashes") << "well\u2013known—and ‘so’ on…" << QStringList{"well-known", "and", "so", "on"};
        // The maqaf has an empty spelling but keeps its place, so "ים" is word 2 and not 1.
        QTest::newRow("maqaf") << "כל־ים" << QStringList{"כל", "", "ים"};
        QTest::newRow("paragraphs") << "a\nb" << QStringList{"a", "b"};
        QTest::newRow("places") << "Ps 40 (41):12; 14:5f 1/2 and/or"
                                << QStringList{"Ps", "40", "41", "12", "14:5f", "1/2", "and/or"};
        // A raised digit ends a word and is left out, but raised letters belong to it.
        QTest::newRow("raised numbers") << "{\\rtf1{\\super 1}In the{\\super 7} 5{\\super th}}"
                                        << QStringList{"In", "the", "5th"};
        QTest::newRow("signs of another language")
            << "{\\rtf1\\utfeight{\\dirilang535 κατ}\u2019 {\\dirilang535 α}-{\\dirilang535 γω}}"
            << QStringList{"κατ", "α-γω"};
        QTest::newRow("none") << " … !" << QStringList();
    }
    void readsWords()
    {
        QFETCH(QString, text);
        const CRtfDoc doc(readText(text.toUtf8()));
        QTEST(spellings(doc), "words");
    }

    void readsWhatIsSaidOfWords()
    {
        CRtfDoc doc;
        // The hidden "secret" is no word, "3 of" is one word without a spelling, and the semicolon
        // parts the morphology into two.
        doc.SetText(
            "{\\rtf1\\utfeight\\diristartlevel0 Title\\par\\diristartlevel1 {\\dirilang535 ἐν}"
            "{\\*\\diriconcordancelemma\\dirilang535\\v ἐν}{\\*\\diriconcordancemorphology\\dirilang535\\v PD;C} "
            "{\\v secret}{\\diriconcordanceoff}3 of{\\diriconcordanceon} end}");
        QCOMPARE(spellings(doc, 0), QStringList{"Title"});
        const auto words = doc.GetAllWordSpellings(1);
        QCOMPARE(spellings(doc, 1), (QStringList{"ε\u0313ν", "", "end"}));
        QCOMPARE(words[0].lemmas, std::vector{cLanguageString("ε\u0313ν", lm::LanguageId::Lemma)});
        QCOMPARE(words[0].morphologies, (std::vector{cLanguageString("PD", lm::LanguageId::Morphology),
                                                     cLanguageString("C", lm::LanguageId::Morphology)}));
    }

    void marksHits()
    {
        CRtfDoc doc(readPlainText("In the beginning, in the end the end"));
        const auto hits = [&doc] {
            QStringList texts;
            for (const Part& hit : doc.hits())
                texts += doc.document().text.sliced(hit.start, hit.end - hit.start);
            return texts;
        };
        // Words count from 0: 1 and 2 are neighbours and make one hit, 7 is the last "end", and 99
        // is passed over as there is no such word.
        doc.MarkWords(0, {1, 2, 7, 99});
        QCOMPARE(hits(), (QStringList{"the beginning", "end"}));
        doc.UnmarkAll();
        doc.MarkPhrases(0, {{"in"}, {"the"}}, false);
        QCOMPARE(hits(), (QStringList{"In the", "in the"}));
        // The earlier hits stay. "the end" at words 4 and 5 overlaps "in the" at 3 and 4, so the
        // two become one hit.
        doc.MarkPhrases(0, {{"the"}, {"e*"}}, true);
        QCOMPARE(hits(), (QStringList{"In the", "in the end", "the end"}));
    }

    void marksLinks()
    {
        CRtfDoc doc;
        doc.SetText("{\\rtf1\\ansi {\\dirilink a{\\dirilinkto4 43 3:16}} {\\dirilink b{\\dirilinkto4 43 3:1-43 3:36}} "
                    "{\\dirilink c{\\dirilinkto4 1 1:1-43 21:25}} {\\dirilink d{\\dirilinkto1 43 3:16}}");
        const Range verse({43, 3, 16}, {43, 3, 17});
        doc.MarkRanges(0, {verse}, false);
        QCOMPARE(doc.hits(), (std::vector<Part>{{0, 1}}));
        // Now links whose ranges reach beyond the verses count too, which brings in b and c. The
        // target of d has another type, so it is left out both times.
        doc.MarkRanges(0, {verse}, true);
        QCOMPARE(doc.hits(), (std::vector<Part>{{0, 1}, {2, 3}, {4, 5}}));
    }
};

QTEST_GUILESS_MAIN(RtfDocTest)
#include "RtfDocTest.moc"
