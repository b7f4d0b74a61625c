/*
 * Turns the HTML of book pages into the HTML that a reader copies, and compares it byte for byte.
 * Each row has letters for the copy options, which the test translates into a settings object; one
 * special word passes no settings at all. Whether numbers of words are shown comes from the
 * program-wide settings instead. The rows cover cutting out the book's column, breaking lines at
 * verses, and removing links, marks and fonts that mean nothing outside the program.
 */
#include "markup/PassageText.h"

#include "core/Settings.h"

#include <QTest>

class PassageTextTest : public QObject
{
    Q_OBJECT

private slots:
    void pageBecomesText_data();
    void pageBecomesText();
};

void PassageTextTest::pageBecomesText_data()
{
    // f: no formatting, l: a line for each verse, m: no marks, h: no links; "as it stands": no options
    QTest::addColumn<QByteArray>("options");
    QTest::addColumn<QByteArray>("html");
    QTest::addColumn<QByteArray>("text");
    const auto row = [](const char* name, const char* options, const char* html, const char* text) {
        QTest::newRow(name) << QByteArray(options) << QByteArray(html) << QByteArray(text);
    };
    // Only what lies between the start of the BookView cell and endofbody is kept, so the side bar
    // and the notes go. Cells that remain get a valign.
    row("the frame of a page", "",
        "<html><head><title>t</title></head><body class=\"bible\"><table><tr><td id=\"SideBar\"></td>"
        "<td id=\"BookView\" class=\"bookView\">In\n<table><td>the</td></table><a id=\"endofbody\"></a></td><td>notes"
        "</td></tr></table></body></html>",
        "In\n<table><td valign=\"top\">the</td></table>");
    // Tag case, missing quotes and the order of attributes must not matter.
    row("the same as older books have it", "", "<TD class=bookView id=BookView>beginning<A id=endofbody></A></TD>",
        "beginning");
    // Without endofbody there is nothing to stop at, and the rest of the page stays.
    row("a frame without an end", "", "<td id=BookView>God</td><td>notes</td>", "God</td><td valign=\"top\">notes");
    // The hidden text goes, its empty span stays.
    row("a part of a page", "", "<b>a</b> <span style='visibility: hidden;'>x</span>b", "<b>a</b> <span></span>b");
    row("formatting", "f", "<P class='a'>a <span style='b'>b</SPAN></P><pre>c</pre>", "a bc</pre>");
    // A number as the name makes a verse, with or without quotes; x1 is no verse and adds no line.
    row("lines", "l", "<a name=\"12\"></a>a<a name=13></a>b<a name=\"x1\"></a>c", "<br>a<br>bc");
    // Each div already starts a line, so a break would leave an empty one.
    row("verses of one column", "l",
        "<div lang=en><a name=1></a>a</div> <div lang=en><a name=2></a>b</div><br><div>c</div>",
        "<div lang=en>a</div> <div lang=en>b</div><br><div>c</div>");
    // Only b gets a break: a and c come first in their cells.
    row("verses side by side", "l",
        "<table><td><p><a name=1></a>a<a name=2></a>b</p></td><td><a name=1></a>c</td></table>",
        "<table><td valign=\"top\"><p>a<br>b</p></td><td valign=\"top\">c</td></table>");
    // The first verse of a paragraph needs no break either, even if a span stands before its
    // anchor.
    row("verses in paragraphs", "l",
        "<p><a name=1></a>a<a name=2></a>b</p>\n<p style='x'><span><a name=3></a>c</span></p>",
        "<p>a<br>b</p>\n<p style='x'><span>c</span></p>");
    // Bare numbers get px, also negative ones; 0 needs no unit.
    row("indents", "as it stands",
        "<p style='margin-left: 36; margin-right: 0; text-indent: -18; text-align: left'>a</p>",
        "<p style='margin-left: 36px; margin-right: 0; text-indent: -18px; text-align: left'>a</p>");
    row("numbers", "m", "<sup>16</sup>For God<sup><a href='linkToStrongs'>G2316</a></sup> so", "For God so");
    // Carriage return and line feed each become a space, hence the two before b. A tag may itself
    // run over two lines.
    row("links over two lines", "h", "<a name=1>a</a>\r\n<a\nhref='x'>b <i>c</i></a>", "a  b <i>c</i>");
    // This anchor's name is no number, yet the verse still gets its line.
    row("a verse of a ZID book", "flmh",
        "<p style='x'><span class='verse' id='S:7'><a name='SyncTree' id='T:7'><span style='y'><sup>1</sup></span></a>"
        "In</span>",
        "<br>In");
    // The hidden lemma repeats the word, which must come out only once.
    row("a verse of a tagged text", "flmh",
        "<p style=\"x\"><a name=\"2\"><span style=\"y\"><sup>1</sup></span></a><span style=\"y\">λόγος</span>"
        "<span id=\"lemma\" style=\"display: none\">λόγος</span>",
        "<br>λόγος");
    // Anchors with a style count as verses too, from 0 on. Bold letters stay although formatting
    // is omitted.
    row("the first verses in a window", "flmh",
        "<p><a name=\"0\" style=\"scroll-margin-top: 59px;\"></a><b>John</b></p>"
        "<p><a name=\"2\" style=\"scroll-margin-top: 96.5px;\"><span><sup>1</sup></span></a>a</p>",
        "<br><b>John</b><br>a");
    // Whatever the options say, nothing stays that only the program can follow.
    const char* const verse = "<p style='font-family:LMGreekHebrew, serif; color:red'><a name=1><sup>1</sup></a>In the"
                              " beginning<sup><a href='linkToStrongs H7225'>H7225</a></sup><span id=\"lemma\">x</span>"
                              " <a href='lm://x'>God</a><a href=dirilinkto3><sup>*</sup></a></p>";
    // Without options the program's own font, its links and the numbers of words go; the text of a
    // link stays, and a hard space keeps the verse number with its verse.
    row("a verse as it stands", "as it stands", verse,
        "<p style=' color:red'><sup>1</sup>&nbsp;In the beginning<span></span> God</p>");
    row("numbers of verses alone", "h", verse,
        "<p style=' color:red'><sup>1</sup>&nbsp;In the beginning<span></span> God</p>");
    // With formatting omitted, H7225 and the star stay as raised text, but their links still go.
    row("numbers of words too", "f", verse, "<sup>1</sup>&nbsp;In the beginning<sup>H7225</sup> God<sup>*</sup>");
    // The same options with word numbers switched off in the settings: now both are gone.
    row("numbers that windows hide", "f-", verse, "<sup>1</sup>&nbsp;In the beginning God");
    row("what the reader wrote", "as it stands", "<font face=\"Default\" size=\"3\">a</font>",
        "<font size=\"3\">a</font>");
    // Both ways of marking hits are undone, while the reader's red font keeps its start and end
    // tag.
    row("what a search found", "l",
        "a <font style=\"background-color: #0A246A; color: #FFFFFF;\">λό<b>γος</b></font> "
        "<span style='color:white; background-color:#0A246A'>b</span> <font color=red>c</font>",
        "a λό<b>γος</b> b <font color=red>c</font>");
    row("a question in Spanish", "h", "<a name=1><sup>1</sup></a>¿Quién?", "<sup>1</sup>&nbsp;¿Quién?");
    // Only the line with the class divider goes.
    row("lines that the window draws, and one of the text", "as it stands", "a<HR class='divider'>b<hr>c", "ab<hr>c");
    row("a place on the map", "as it stands",
        "<a href=\"http://lanternist/gmap/default/31.7709/35.2622/7/0/Bethany\">Bethany</a>", "Bethany");
    // A link to the web works anywhere and stays, even when raised. The program's font is taken
    // out of the middle of the list and the others remain.
    row("an article", "as it stands",
        "<p>on the 1<sup>st</sup> day<sup><a href=\"https://example.org\">2</a></sup></p>\n<p style=\"font-family: "
        "Arial, "
        "LMGreekHebrew, sans-serif\">b</p>",
        "<p>on the 1<sup>st</sup> day<sup><a href=\"https://example.org\">2</a></sup></p>\n<p style=\"font-family: "
        "Arial, "
        "sans-serif\">b</p>");
}

void PassageTextTest::pageBecomesText()
{
    QFETCH(QByteArray, options);
    QFETCH(QByteArray, html);
    QFETCH(QByteArray, text);
    LMEcSettings::CLMStandardCopySettings settings;
    settings.bOmitBibleFormatting.value.second = options.contains('f');
    settings.bVersePerLine.value.second = options.contains('l');
    settings.bRemoveVerseMarks.value.second = options.contains('m');
    settings.bRemoveHyperlinks.value.second = options.contains('h');
    // Set for every row, because the settings outlive it and a row with a minus would otherwise
    // affect those that follow.
    CLMSettings::Instance()->m_strongsnumbers = !options.contains('-');
    const bool hasOptions = options != "as it stands";
    // Null differs from an empty options column, which passes settings with these four choices
    // off.
    QCOMPARE(QByteArray::fromStdString(CleanPassageText(html.toStdString(), hasOptions ? &settings : nullptr)), text);
}

QTEST_GUILESS_MAIN(PassageTextTest)
#include "PassageTextTest.moc"
