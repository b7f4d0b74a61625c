/*
 * Feeds small pieces of rich text through the converter and compares what comes out. The tests put
 * a shared header in front, parse with ConvertData and write HTML with ApplyTransform; one also
 * writes raw XML and runs style sheets made on the spot, and two cut out verses before writing. Qt
 * Test pairs a slot with the one named alike plus _data, which fills the rows that QFETCH then
 * reads by column name and type. The structure of a page is compared whole with its styles
 * stripped, while styles are looked up as parts of the full HTML.
 */
#include "markupconv/Converter.h"

#include "base/SafeFile.h"
#include "markupconv/XmlWriter.h"

#include <QRegularExpression>
#include <QTemporaryDir>
#include <QTest>

using namespace lm;

// Lets a PageWish stand in a column of a test table. It has to come before the first such use and
// outside any namespace.
Q_DECLARE_METATYPE(PageWish)

class ConverterTest : public QObject
{
    Q_OBJECT

private slots:
    void writesPages_data();
    void writesPages();
    void writesStyles_data();
    void writesStyles();
    void readersWriteTheirOwnStyleSheets();
    void extractsVerses_data();
    void extractsVerses();
    void outlivesDamage();
};

namespace
{

// The outer group is left open, so each test adds its own text and, where it wants a whole
// document, the closing brace. The colour table starts with an empty entry before its first
// semicolon, which makes red number 1.
constexpr char header[] =
    "{\\rtf1\\utfeight{\\fonttbl{\\f0\\froman Times New Roman;}{\\f1\\fnil ZIVedez{\\*\\falt X};}}"
    "{\\colortbl;\\red255\\green0\\blue0;}{\\stylesheet{\\s1 Heading;}}";

QByteArray toHtml(const QByteArray& rtf, const PageWish& wish = {})
{
    return ApplyTransform(ConvertData(header + rtf + '}'), wish);
}

/// Without styles and line ends.
QString plain(const QByteArray& html)
{
    // Line ends go too, so the expected pages can be written in one piece.
    static const QRegularExpression styles(" style=\"[^\"]*\"|\n");
    return QString::fromUtf8(html).remove(styles);
}

} // namespace

void ConverterTest::writesPages_data()
{
    QTest::addColumn<QByteArray>("rtf");
    QTest::addColumn<QString>("html");
    // The expected page is decoded as UTF-8, but the rich text stays bytes, because some rows hold
    // bytes that aren't UTF-8.
    const auto row = [](const char* name, QByteArray rtf, const char* html) {
        QTest::newRow(name) << rtf << QString::fromUtf8(html);
    };
    // The blank behind the bold word is a run of its own, and three paragraph ends in a row leave
    // no empty paragraphs.
    row("text", "\\b Hello\\b0  {\\i w\\'f6rld}\\par\\par\\par x & y",
        "<p><span><b>Hello</b></span><span> </span><span><i>wörld</i></span></p><p><span>x &amp; y</span></p>");
    row("characters", "\\u945 \\{\\rquote\\emdash\\~\\uc1\\u946?\\u947\\'3f\\'80", "<p><span>α{’—\u00A0βγʽ</span></p>");
    row("optional hyphen", "exam\\-ple", "<p><span>example</span></p>");
    // The first of the four blanks ends the word \i, and three are left as text. HTML would fold
    // them into one, so the earlier two become no-break spaces.
    row("blanks", "\\i    \\i0 a  b  ", "<p><span><i>\u00A0\u00A0 </i></span><span>a  b\u00A0 </span></p>");
    // An unknown group marked with \* goes with all in it, even the group inside, while an unknown
    // word outside takes just itself and its number.
    row("unknown words", "a{\\*\\foo {inner} tail}\\bar3 b{\\field{\\*\\fldinst LINK}{\\fldrslt c}}",
        "<p><span>a</span><span>b</span><span>c</span></p>");
    row("both spellings", "{\\upr{a?}{\\*\\ud{aλ}}}", "<p><span>aλ</span></p>");
    // The target stands behind the link's text, yet has to end up in the opening tag. Its number
    // picks the class: 4 gives NormalLink here, 2 gives MediaLink below.
    row("link", "{\\dirilink see \\b here{\\dirilinkto4 43 3:16}} after",
        "<p><a class=\"NormalLink\" href=\"lm://dirilinkto4 43 3:16\"><span>see </span><span><b>here</b></span></a>"
        "<span> after</span></p>");
    row("media link", "{\\dirilink map{\\dirilinkto2 \"a\\\\b.png\", \"A map\"}}",
        "<p><a class=\"MediaLink\" href=\"lm://dirilinkto2 &quot;a\\b.png&quot;, &quot;A map&quot;\">"
        "<span>map</span></a></p>");
    row("linked picture", "{\\dirilink{\\pict\\pngblip 89504E47}{\\dirilinkto2 \"a.png\", \"A map\"}}b",
        "<p><a class=\"MediaLink\" href=\"lm://dirilinkto2 &quot;a.png&quot;, &quot;A map&quot;\">"
        "<img src=\"data:image/png;base64,iVBORw==\"></a><span>b</span></p>");
    row("verse number", "\\diristartlevel1{\\super 1}In",
        "<p><a name=\"1\"><span><sup>1</sup></span></a><span>In</span></p>");
    row("tagged word",
        "{\\f1\\dirilang535 λόγος}{\\*\\diriconcordancelemma\\dirilang535\\v λόγος}"
        "{\\*\\diriconcordancemorphology\\dirilang535\\v N-NM-S}",
        "<p><span>λόγος</span><span id=\"lemma\">λόγος</span><span id=\"morphology\">N-NM-S</span></p>");
    row("footnote", "word{\\footnote \\pard a note\\par}.", "<p><span>word [a note]</span><span>.</span></p>");
    // Widths come from the right edges: 1440 of 4320 is 33%, and the other 2880 are 67%. The
    // second row has one cell up to 4320, so it spans both columns.
    row("table",
        "\\trowd\\cellx1440\\cellx4320\\pard\\intbl a\\cell b\\cell\\row\\trowd\\cellx4320\\intbl c\\cell\\row\\pard d",
        "<table border=\"1\" cellspacing=\"0\" cellpadding=\"3\">"
        "<tr><td colspan=\"1\" width=\"33%\"><p><span>a</span></p></td>"
        "<td colspan=\"1\" width=\"67%\"><p><span>b</span></p></td></tr>"
        "<tr><td colspan=\"2\" width=\"100%\"><p><span>c</span></p></td></tr></table><p><span>d</span></p>");
    row("row without cells", "a\\par\\trowd\\row b", "<p><span>a</span></p><p><span>b</span></p>");
    // The hex digits and the four raw bytes behind \bin4 are the same data and give the same
    // base64. The metafile leaves nothing.
    row("picture", "a{\\pict\\pngblip 89504E47}b{\\pict\\pngblip\\bin4 \x89PNG}{\\pict\\wmetafile8 0100}d",
        "<p><span>a</span><img src=\"data:image/png;base64,iVBORw==\"><span>b</span>"
        "<img src=\"data:image/png;base64,iVBORw==\"><span>d</span></p>");
    row("Hebrew", "\\pard\\rtlpar בראשית", "<p dir=\"rtl\"><span>בראשית</span></p>");
    // With \pc and this font, Latin bytes stand for Greek letters: the slash is the accent on the
    // o before it, and j is the sigma at a word's end.
    row("letters that a font made", "\\pc\\f1\\dirilang535 lo/goj", "<p><span>λόγος</span></p>");
    // The raw byte and the escaped one must go through the same code page, which replaces the
    // header's encoding.
    row("other code page", "\\ansicpg1251 \xC8\\'c8", "<p><span>ИИ</span></p>");
}

void ConverterTest::writesPages()
{
    QFETCH(QByteArray, rtf);
    QFETCH(QString, html);
    QCOMPARE(plain(toHtml(rtf)), html);
}

void ConverterTest::writesStyles_data()
{
    QTest::addColumn<QByteArray>("rtf");
    QTest::addColumn<PageWish>("wish");
    QTest::addColumn<QByteArray>("part");
    // Hides the function plain() in here; it's the wish that asks for nothing.
    const PageWish plain;
    // The size is added to the text's own: 12 points, as in the row on the page's face, and 2 make
    // 14.
    const PageWish arial{.fontNameOverride = "Arial", .fontSizeOverride = 2};
    QTest::newRow("size and face") << QByteArray("\\f0 a") << arial
                                   << QByteArray("font-size: 14pt; font-family: Arial, LMGreekHebrew, serif;");
    QTest::newRow("Greek face") << QByteArray("\\f1 a") << arial << QByteArray("font-family: LMGreekHebrew;");
    QTest::newRow("page's face") << QByteArray("\\f0 a") << PageWish{.fontNameOverride = "Default"}
                                 << QByteArray("font-size: 12pt; color:");
    QTest::newRow("colour") << QByteArray("\\cf1 a") << plain << QByteArray(" color:rgb(255,0,0)\"");
    QTest::newRow("unknown colour") << QByteArray("\\cf9 a") << plain << QByteArray(" color:rgb(0,0,0)\"");
    // Twips become pixels at 15 to one, so 720 give 48 and 60 give 4.
    QTest::newRow("place") << QByteArray("\\pard\\qc\\li720\\sb60 a") << plain
                           << QByteArray("text-align:center;margin-left:48px;margin-top:4px;");
    // Shading counts in hundredths of a percent: 5000 is half, and half of 255 without the
    // fraction is 127.
    QTest::newRow("shading") << QByteArray("\\trowd\\clshdng5000\\cellx1000\\intbl a\\cell\\row") << plain
                             << QByteArray("background-color:rgb(127,127,127)");
    // 15 twips are one pixel, which \brdrth doubles.
    QTest::newRow("border") << QByteArray("\\trowd\\clbrdrt\\brdrth\\brdrw15\\brdrcf1\\cellx1000\\intbl a\\cell\\row")
                            << plain << QByteArray("border-top: solid 2px rgb(255,0,0);");
    const QByteArray verses = "\\diristartlevel1 a\\diristartlevel2 b";
    QTest::newRow("verse a line") << verses << PageWish{.viewMode = PageWish::VersePerLine}
                                  << QByteArray("<br><a name=\"2\">");
    QTest::newRow("dividers") << verses << PageWish{.viewMode = PageWish::WithDividers}
                              << QByteArray("<hr class=\"divider\"><a name=\"2\">");
    // The heading's paragraph is closed first, so the divider has to stand between the paragraphs
    // and not within one.
    QTest::newRow("divider below a heading")
        << QByteArray("Heading\\par\\diristartlevel1 a") << PageWish{.viewMode = PageWish::WithDividers}
        << QByteArray("</p>\n<hr class=\"divider\"><a name=\"1\">");
}

void ConverterTest::writesStyles()
{
    QFETCH(QByteArray, rtf);
    QFETCH(PageWish, wish);
    QFETCH(QByteArray, part);
    const QByteArray html = toHtml(rtf, wish);
    QVERIFY2(html.contains(part), html);
}

void ConverterTest::readersWriteTheirOwnStyleSheets()
{
    // This text brings its own closing brace. The empty cell at the end is on purpose: it still
    // gets a paragraph with a string in it.
    const RichPage page =
        ConvertData(header + QByteArray("\\qc\\cf1\\b a & b {\\dirilink see{\\dirilinkto1 5 Ark}}\\par"
                                        "\\pard\\brdrb\\brdrs x\\par"
                                        "\\trowd\\clbrdrt\\brdrth\\brdrw15\\cellx1440\\intbl\\cell\\row}"));
    const QString xml = QString::fromUtf8(ConvertToRawXML(page));
    for (const char* part :
         {"<text><par><placement align=\"center\" paddingtop=\"0px\" paddingbottom=\"0px\" tabstops=\"19px\"/>",
          "<string visible=\"true\" bold=\"true\"><font color=\"ff0000\" height=\"12\" fontname=\"Times New Roman\"/>"
          "a &amp; b<nbsp/></string>",
          "<ref><link type=\"GlossaryLink\">dirilinkto1 5 Ark</link><string",
          "<par><border type=\"bottom\"/><placement",
          "<cellborder><brdrtop style=\"solid\" color=\"000000\" width=\"2px\" padding=\"0\"/></cellborder>"
          "<par><string><nbsp/></string></par></cell>"})
        QVERIFY2(xml.contains(part), qPrintable(xml));

    const QTemporaryDir folder;
    const QString sheet = folder.filePath("own.xsl");
    // Left open inside the template's paragraph, for each sheet below to finish.
    const QByteArray start = "<xsl:stylesheet version=\"1.0\" xmlns:xsl=\"http://www.w3.org/1999/XSL/Transform\">"
                             "<xsl:output method=\"html\"/><xsl:template match=\"/\"><p>";
    writeFile(sheet, start + "<xsl:value-of select=\"count(//string)\"/></p></xsl:template></xsl:stylesheet>");
    // The four are the text before the link, the link's text, the x and the blank in the empty
    // cell.
    QCOMPARE(ApplyStyleSheet(page, sheet).trimmed(), "<p>4</p>");
    // The sheet asks for itself, a file that is there and well-formed, so the error doesn't come
    // from a missing or broken document.
    writeFile(sheet, start + "<xsl:copy-of select=\"document('" + sheet.toUtf8() +
                         "')\"/></p></xsl:template></xsl:stylesheet>");
    QVERIFY_EXCEPTION_THROWN(ApplyStyleSheet(page, sheet), FileError); // it reads no other files
    writeFile(sheet, "<p>");
    QVERIFY_EXCEPTION_THROWN(ApplyStyleSheet(page, sheet), FileError);
}

void ConverterTest::extractsVerses_data()
{
    QTest::addColumn<int>("start");
    QTest::addColumn<int>("end");
    QTest::addColumn<QString>("text");
    // The start is included and the end is not. Verse 0 also takes the title, which stands before
    // any verse mark.
    QTest::newRow("first, with what stands above") << 0 << 1 << "title head";
    QTest::newRow("one") << 1 << 2 << "one and";
    QTest::newRow("several") << 1 << 12 << "one and two";
    QTest::newRow("in a table, to the end") << 12 << 13 << "twelve";
    QTest::newRow("none") << 7 << 8 << "";
}

void ConverterTest::extractsVerses()
{
    QFETCH(int, start);
    QFETCH(int, end);
    // Verse 1 runs on over a paragraph end, and verse 12 starts inside a cell. The header's group
    // is left unclosed, so the text also has to end well without its brace.
    const QByteArray rtf = "title\\par\\diristartlevel0 head\\par\\diristartlevel1 one\\par and\\diristartlevel2  two"
                           "\\trowd\\cellx900\\pard\\intbl\\diristartlevel12 twelve\\cell\\row";
    const QByteArray html = ApplyTransform(ExtractVerses(ConvertData(header + rtf), start, end), {});
    // Tags become blanks, not nothing, or the words of neighbouring paragraphs would run together.
    QTEST(QString::fromUtf8(html).replace(QRegularExpression("<[^>]*>"), " ").simplified(), "text");
}

/// Means most when run with the address sanitizer.
void ConverterTest::outlivesDamage()
{
    // Holds one of each thing that needs a partner or a length: rows, links, notes, pictures,
    // binary data and escapes.
    const QByteArray rtf =
        header + QByteArray("\\trowd\\clbrdrt\\brdrs\\cellx99\\intbl a\\cell\\row{\\dirilink b"
                            "{\\dirilinkto1 5}}\\diristartlevel1{\\super 1}{\\footnote c}"
                            "{\\pict\\dibitmap 2800000001000000}{\\*\\x\\bin4 1234}\\'80\\u9\\uc1 ?}");
    // Each step tries the text cut off before byte i, then whole but with byte i replaced. Nothing
    // is compared; it's enough that the calls return.
    for (qsizetype i = 0; i < rtf.size(); ++i) {
        ApplyTransform(ExtractVerses(ConvertData(rtf.first(i)), 0, 1), {});
        // Braces upset the nesting, a backslash makes new words, a 9 changes numbers and lengths,
        // and the last two are bytes that plain text lacks.
        for (const char byte : {'{', '}', '\\', '9', '\xFF', '\0'}) {
            QByteArray damaged = rtf;
            damaged[i] = byte;
            ApplyTransform(ConvertData(damaged), {});
        }
    }
    // A million open groups must not exhaust the stack, and the letter inside them must not reach
    // the page.
    QCOMPARE(ApplyTransform(ConvertData(QByteArray(1 << 20, '{') + "a"), {}), QByteArray());
}

// Starts without a GUI, so no display is needed. The class stands in a source file, so its moc
// output has to be included below.
QTEST_GUILESS_MAIN(ConverterTest)
#include "ConverterTest.moc"
