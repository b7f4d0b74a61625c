/*
 * Checks the HTML that CCoreDeco writes for a page, by building small books, saving them and
 * reading them back. A test fills a SmallBook and hands it to page(), which saves it, opens it
 * with a new reader and returns the HTML, or a text that says what failed. On the way wrongTag()
 * looks at the nesting of the tags, so a test that goes through page() checks this as well. Many
 * tests then compare the short form made by plain(), while others look for exact markup. The saved
 * book stays in the temporary folder until the next one replaces it.
 */
#include "SmallBook.h"

#include "volcore/CoreDeco.h"

#include <QRegularExpression>
#include <QTemporaryDir>
#include <QTest>

namespace
{

constexpr auto paragraphTag =
    "<p style='margin-top: 4; margin-bottom: 4 margin-top: 0; margin-bottom: 0; margin-left: 0; "
    "margin-right: 0; text-indent: 0; text-align: left; tabstops: 0'>\n";
// The anchor expected at the end of a page. The first rule of plain() drops it, so only the exact
// comparison in writesAPage() sees it.
constexpr auto end = "<a name='SyncTree' id='X:X'></a>\n";

/// A page as a reader sees it: tags that only carry looks become short, or vanish.
QString plain(QString page)
{
    // The rules run from top to bottom, each on what the one before has left. The anchor around a
    // raised number must become "(1)" before the shorter rule for raised text gets at it, and the
    // rule that drops spans has to follow those that look for one. The space after "font-size:"
    // tells the span of a raised number from that of ordinary text, which has none there. Newlines
    // go last because the paragraph rule needs the one behind its tag.
    static const std::initializer_list<std::pair<const char*, const char*>> shortForms = {
        {"<a name='SyncTree'[^>]*></a>", ""},
        {"<span style='background-color", "<mark"},
        {"<span style='color:white; background-color:#0A246A'>([^<]*)</span>", "{\\1}"},
        {"<a name='SyncTree'[^>]*><span style='font-size: [^>]*><sup>(\\d+)</sup></span></a>", "(\\1)"},
        {"<a style=[^>]* href='([^']*)'>", "<\\1>"},
        {"<span style='font-size: [^>]*><sup>", "^"},
        {"</sup></span>", ""},
        {"<p [^>]*>\n", "<p>"},
        {"</?span[^>]*>", ""},
        {" class='divider'", ""},
        {"\n", ""}};
    for (const auto& [pattern, replacement] : shortForms)
        page.replace(QRegularExpression(pattern), replacement);
    return page;
}

/// The first tag that closes another one than it should, or an empty text.
QString wrongTag(const QString& page)
{
    // Names of the tags not closed yet, the innermost last. If a paragraph holds an open link, the
    // closing paragraph tag takes the link's name from the list, finds that it differs and returns
    // the page up to and including that tag. Tags still open at the end of the page come back as a
    // list of names, so an empty text means that the nesting is right.
    QStringList open;
    static const QRegularExpression tags("<(/?)([A-Za-z]+)[^>]*>");
    for (auto tag = tags.globalMatch(page); tag.hasNext();) {
        const QRegularExpressionMatch match = tag.next();
        // These two have no closing tag. On the list they would make the next closing tag look
        // wrong.
        if (match.captured(2) == "BR" || match.captured(2) == "HR")
            continue;
        if (match.captured(1).isEmpty())
            open += match.captured(2);
        else if (open.isEmpty() || open.takeLast() != match.captured(2))
            return page.left(match.capturedEnd());
    }
    return open.join(' ');
}

} // namespace

class PageTest : public QObject
{
    Q_OBJECT

private slots:
    void writesAPage();
    void writesTheBody_data();
    void writesTheBody();
    void endsWhereThePageEnds();
    void choosesFonts_data();
    void choosesFonts();
    void keepsStylesAfterSmallCapitals();
    void damagedIndentsKeepTheTextInSight();
    void numbersAreNoPartOfRaisedWords();
    void separatesVersesOnWish();
    void writesTables();
    void highlightsHits();
    void showsMarks();
    void leavesNoWayOutOfAttributes();

private:
    QString page(const SmallBook& book, int node = 0, const RLookInfo& look = {}, PageFlags flags = {},
                 const std::vector<TokenPosition>& hits = {}, const RMarkInfo& marks = {});

    // Holds book.zid, which each call of page() writes anew. The folder and its contents go when
    // the test object does.
    QTemporaryDir m_folder;
};

QString PageTest::page(const SmallBook& book, int node, const RLookInfo& look, PageFlags flags,
                       const std::vector<TokenPosition>& hits, const RMarkInfo& marks)
{
    // A new reader for each page, so that no open book or style is carried over from the page
    // before.
    CCoreDeco reader;
    // FileOpen is tried only after BookOpen has succeeded. Failures are returned as text because
    // the checking macros of Qt Test leave with a plain return, which does not fit a function that
    // returns a QString. The caller's comparison then fails on that text.
    if (reader.BookOpen(book.save(m_folder.filePath("book.zid"))) != CCoreDeco::Result::Ok ||
        reader.FileOpen(look) != CCoreDeco::Result::Ok)
        return "not opened";
    const QString html = QString::fromUtf8(reader.TreeHtml(node, flags, hits, marks));
    return wrongTag(html).isEmpty() ? html : "wrong tag: " + wrongTag(html);
}

void PageTest::writesAPage()
{
    SmallBook book;
    // In this file the tests that set this byte are the ones that expect verse numbers.
    book.header[42] = 1;
    // This node becomes T:0, an anchor without a number, since its verse is 0. The two verses
    // below are nodes 1 and 2, which gives the ids S:1, T:1 and S:2, T:2.
    book.node(2, {1, 1, 0}, SmallBook::Children | SmallBook::Page | SmallBook::Paragraph, "1");
    // The Join mark takes away the space that would follow "beginning", so that the comma stands
    // right behind it.
    book.node(3, {1, 1, 1}).style(0).words("In the beginning").mark(SmallBook::Join).words(",", SmallBook::Text);
    book.words("God").node(3, {1, 1, 2}).style(0).words("the earth");

    const QString font = "<span style='font-size:12pt; font-family:Georgia, LMGreekHebrew, serif; font-style:normal; "
                         "font-weight:normal; "
                         "text-decoration:none; color:rgb(0,0,0)'>";
    const QString number =
        "<span style='font-size: 10pt; color:rgb(0,0,0); font-family: Georgia, LMGreekHebrew, serif'><sup>";
    const QString expected = QString(paragraphTag) + "<span class='verse' id='S:1'>" + font +
                             "<a name='SyncTree' id='T:0'></a><a name='SyncTree' id='T:1'>" + number +
                             "1</sup></span></a>In the beginning, God </span></span>\n<span class='verse' id='S:2'>" +
                             font + "<a name='SyncTree' id='T:2'>" + number +
                             "2</sup></span></a>the earth </span></span>\n</p>\n" + end;
    // Compared without plain(), so this is where the order of spans, anchors and newlines is fixed
    // to the letter. The face given here must turn up in both the text and the raised numbers.
    QCOMPARE(page(book, 0, {.defaultFace = "Georgia"}), expected);
}

void PageTest::writesTheBody_data()
{
    QTest::addColumn<SmallBook>("book");
    QTest::addColumn<QString>("text");

    using Kind = SmallBook::Kind;
    // Each row continues the text of one paragraph node that fill() receives already styled. The
    // node's title must not show up in the page, and therefore no row expects it.
    const auto row = [](const char* name, const char* text, auto fill) {
        SmallBook book;
        // This value comes back as "vhid//7" in the links. Books that leave it alone get
        // "vhid//0", as in highlightsHits().
        book.header[5] = 7;
        book.node(1, {}, SmallBook::Page | SmallBook::Paragraph, "not shown").style(0);
        fill(book);
        QTest::newRow(name) << book << text;
    };
    // The number given to link() chooses the kind of link: 1 gives linkToSync, 2 linkToBook and 3
    // linkToGlossary. The link ends before the Join mark, so the full stop stands outside it but
    // without a space.
    row("sync link with what follows it", "<p>see <linkToSync:data//[1,2,3];vhid//7;/>Gen 2:3</a>. </p>",
        [](SmallBook& b) {
            b.words("see")
                .link(1, "[1,2,3]")
                .words("Gen 2:3")
                .mark(Kind::LinkEnd)
                .mark(Kind::Join)
                .words(".", Kind::Text);
        });
    // Neither the start nor the end of such a link may leave a tag. A closing tag on its own would
    // make page() return "wrong tag".
    row("unknown link", "<p>word </p>", [](SmallBook& b) { b.link(7, "x").words("word").mark(Kind::LinkEnd); });
    row("Strong's number", "<p>God^<linkToStrongs:data//H430;vhid//7;/>H430</a> said </p>",
        [](SmallBook& b) { b.words("God").mark(Kind::Join).words("H430", Kind::Strongs).words("said"); });
    // HTML links cannot contain one another. The outer link is therefore closed before the number,
    // which has a link of its own, and opened again with the same target for "said".
    row("Strong's number in a link",
        "<p><linkToBook:data//x;vhid//7;/>God</a> ^<linkToStrongs:data//H430;vhid//7;/>H430</a> "
        "<linkToBook:data//x;vhid//7;/>said</a> </p>",
        [](SmallBook& b) {
            b.link(2, "x").words("God").words("H430", Kind::Strongs).words("said").mark(Kind::LinkEnd);
        });
    // A tab becomes six non-breaking spaces, and a carriage return closes the paragraph and opens
    // another.
    row("tab and line end", "<p>a &nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;b  </p><p>c </p>",
        [](SmallBook& b) { b.words("a \t b \r c"); });
    row("signs of HTML", "<p>R&amp;D a&lt;b&gt; </p>", [](SmallBook& b) { b.words("R&D a<b>"); });
    // The sign is replaced only when it is a whole word; in front of the 5 it stays a pound sign.
    row("pound sign alone stands for another", "<p>\u25D9 \u00A35 </p>",
        [](SmallBook& b) { b.words("\u00A3 \u00A35"); });
    // Stored as printed: first the last letter (bet), then alef with its point.
    row("Hebrew", "<p>\u05D0\u05B8\u05D1 \u05D0 </p>",
        [](SmallBook& b) { b.words("\u05D1\u05D0\u05B8 \u05D0", Kind::Word, 5); });
}

void PageTest::writesTheBody()
{
    QFETCH(SmallBook, book);
    QFETCH(QString, text);
    QCOMPARE(plain(page(book)), text);
}

void PageTest::endsWhereThePageEnds()
{
    SmallBook book;
    // Nodes 0 and 2 begin pages, node 1 does not. Page 0 therefore runs on through "two" and stops
    // before "three", while a page asked for at node 1 begins there.
    book.node(1, {}, SmallBook::Page).words("one").node(2, {}).words("two").node(1, {}, SmallBook::Page).words("three");
    QCOMPARE(plain(page(book, 0)), "one two ");
    QCOMPARE(plain(page(book, 1)), "two ");
    QCOMPARE(plain(page(book, 2)), "three ");
    // There is no node 3. The result is wholly empty, without even the closing anchor, which is
    // why plain() is not used here.
    QCOMPARE(page(book, 3), "");
    // Opens the file that the last call of page() left in the folder.
    CCoreDeco reader;
    QVERIFY(reader.BookOpen(m_folder.filePath("book.zid")) == CCoreDeco::Result::Ok);
    QVERIFY(reader.FileOpen({}) == CCoreDeco::Result::Ok);
    // The last node of a range is included, as the range from 0 to 0 gives "one". The range from 0
    // to 2 still lacks "three" because it ends with the page it began in.
    QCOMPARE(plain(QString::fromUtf8(reader.RangeHtml(0, 0))), "one ");
    QCOMPARE(plain(QString::fromUtf8(reader.RangeHtml(0, 2))), "one two ");
}

void PageTest::choosesFonts_data()
{
    QTest::addColumn<QString>("face");
    QTest::addColumn<int>("flags");
    QTest::addColumn<int>("colour");
    QTest::addColumn<RLookInfo>("look");
    QTest::addColumn<QString>("style");

    // Used as the user's text colour in two rows. It replaces colour 2 of the book but leaves
    // colour 1, the red, as it is; that one changes only when the look has a red of its own.
    const RLookInfo::Colour blue{0, 0, 255, true};
    QTest::newRow("other faces") << "Arial" << 3 << 0 << RLookInfo{}
                                 << "font-size:12pt; font-family:Tahoma, Verdana, DejaVu Sans, LMGreekHebrew, "
                                    "sans-serif; font-style:italic; font-weight:bold; "
                                    "text-decoration:none; color:rgb(0,0,0)";
    // Sizes are stored in half points: 24 gives 12pt, and two points less make 10pt. Without a
    // symbol face in the look, Wingdings falls back to a serif face.
    QTest::newRow("symbols") << "Wingdings" << 0 << 0 << RLookInfo{.morePoints = -2}
                             << "font-size:10pt; font-family:Times New Roman, Liberation Serif, LMGreekHebrew, serif; "
                                "font-style:normal; font-weight:normal; "
                                "text-decoration:none; color:rgb(0,0,0)";
    QTest::newRow("the book's red")
        << "Courier New" << 4 << 1 << RLookInfo{.fixedFace = "Mono", .text = blue}
        << "font-size:12pt; font-family:Mono, LMGreekHebrew, serif; font-style:normal; font-weight:normal; "
           "text-decoration:underline; color:rgb(255,0,0)";
    QTest::newRow("the user's red")
        << "Symbol" << 0 << 1 << RLookInfo{.symbolFace = "S", .red = {1, 2, 3, true}}
        << "font-size:12pt; font-family:S, LMGreekHebrew, serif; font-style:normal; font-weight:normal; "
           "text-decoration:none; color:rgb(1,2,3)";
    QTest::newRow("the user's colour")
        << "Symbol" << 0 << 2 << RLookInfo{.symbolFace = "S", .text = blue}
        << "font-size:12pt; font-family:S, LMGreekHebrew, serif; font-style:normal; font-weight:normal; "
           "text-decoration:none; color:rgb(0,0,255)";
}

void PageTest::choosesFonts()
{
    QFETCH(QString, face);
    QFETCH(int, flags);
    QFETCH(int, colour);
    QFETCH(RLookInfo, look);
    QFETCH(QString, style);

    SmallBook book;
    // Colours are numbered from 1 in the order of these calls, and the rows rely on it: 1 is red
    // and 2 is green. A 0 stands for no colour and is written as black here.
    book.colour(255, 0, 0);
    book.colour(0, 128, 0);
    const int font = book.font(face.toUtf8(), 24, flags, colour, colour);
    book.node(1, {}).style(book.styleOf(0, font)).words("word");
    QVERIFY2(page(book, 0, look).contains("<span style='" + style + "'>"), qPrintable(page(book, 0, look)));
}

void PageTest::keepsStylesAfterSmallCapitals()
{
    SmallBook book;
    // The font flag 16 gives small capitals and 2 gives italics.
    const int capitals = book.styleOf(0, book.font("Times New Roman", 24, 16));
    const int italic = book.styleOf(0, book.font("Times New Roman", 24, 2));
    book.node(1, {})
        .style(capitals)
        .words("LORD")
        .style(italic)
        .words("is")
        .style(capitals)
        .words("GOD")
        .style(0)
        .words("my");

    QString html = page(book);
    // Cuts each font style down to the word that matters here, "italic" or "normal". The next line
    // removes what comes before the first word, including the first font span, whose end is
    // therefore seen without its beginning.
    html.replace(QRegularExpression("font-size[^>]*font-style:(\\w+)[^>']*"), "\\1");
    html.remove(QRegularExpression("^.*?</a>|<span class[^>]*>"));
    // Small capitals are a span inside the font span and end before the space. Leaving them for
    // italics has to close both. No new font span stands between "GOD" and "my", as style 0
    // differs from the style before it only in the small capitals.
    QCOMPARE(html.left(html.indexOf("my")), "<span style='font-variant: small-caps'>LORD</span> </span><span "
                                            "style='italic'>is </span><span style='normal'>"
                                            "<span style='font-variant: small-caps'>GOD</span> ");
}

void PageTest::damagedIndentsKeepTheTextInSight()
{
    SmallBook book;
    // Indents are stored in twentieths: 480 comes out as 24. The outsized values would give 1500
    // and -1500, far enough to push the word out of view, and are written as 0 instead.
    const int style = book.styleOf(book.paragraph(0, 30'000, 480, -30'000), 0);
    book.node(1, {}, SmallBook::Page | SmallBook::Paragraph).style(style).words("word");
    QVERIFY2(page(book).contains("margin-left: 0; margin-right: 24; text-indent: 0;"), qPrintable(page(book)));
}

void PageTest::numbersAreNoPartOfRaisedWords()
{
    SmallBook book;
    book.header[42] = 1;
    // The font flag 32 raises the text.
    const int raised = book.styleOf(0, book.font("Times New Roman", 24, 32));
    book.node(3, {1, 1, 1}, SmallBook::Page).style(raised).words("*").style(0).words("In the beginning");
    // plain() makes "(1)" only from a number whose anchor is closed right behind it. The result
    // thus shows that the raised asterisk begins after the number is complete, in a raised span of
    // its own.
    QCOMPARE(plain(page(book)), "(1)<sup>*</sup> In the beginning ");
}

void PageTest::separatesVersesOnWish()
{
    SmallBook book;
    book.header[42] = 1;
    // The nodes lack the Paragraph flag, so the paragraphs expected further down come from the
    // chosen layout alone. With dividers, the last verse is followed by one too.
    book.node(3, {1, 1, 1}, SmallBook::Page).style(0).words("one").node(3, {1, 1, 2}).style(0).words("two");
    QCOMPARE(plain(page(book)), "(1)one (2)two ");
    QCOMPARE(plain(page(book, 0, {.layout = RLookInfo::VersePerLine})), "<p>(1)one </p><p>(2)two </p>");
    QCOMPARE(plain(page(book, 0, {.layout = RLookInfo::WithDividers})), "<p>(1)one </p><HR><p>(2)two </p><HR>");
}

void PageTest::writesTables()
{
    using Kind = SmallBook::Kind;
    SmallBook book;
    book.colour(0, 0, 128);
    // The 1s refer to the colour just added, for the ground and the top border. Of the last four
    // numbers, 5 gives a top border of 1px, 25 a bottom border of 2px, and the zeros leave the
    // sides at 0px. Borders without a colour are written as white.
    const int frame = book.rectangle({1, 0, 1, 0, 0, 0, 5, 25, 0, 0});
    book.node(1, {}, SmallBook::Page | SmallBook::Paragraph).style(0).words("before").mark(Kind::TableStart);
    // The cell spans two columns, to match the two cells of the next row. Inside a cell, the
    // carriage return writes a line break before it ends the paragraph.
    book.mark(Kind::RowStart).cell(1440, frame, 2).style(0).words("a \r b").mark(Kind::CellEnd).mark(Kind::RowEnd);
    book.mark(Kind::RowStart).cell(720).mark(Kind::CellEnd).cell(720).words("c").mark(Kind::CellEnd).mark(Kind::RowEnd);
    book.mark(Kind::TableEnd).words("after");

    const QString html = page(book);
    // Removes the attributes of table, row and cell tags so that the structure can be read; those
    // of the first cell are checked below. The empty cell still gets its paragraph.
    QCOMPARE(plain(html).replace(QRegularExpression("<(t\\w+) [^>]*>"), "<\\1>"),
             "<p>before <table><tr><td><p>a <BR></p><p>b </p></td></tr>"
             "<tr><td><p></p></td><td><p>c </p></td></tr></table>after </p>");
    QVERIFY2(html.contains("<td colspan='2' width='91' valign='top' bgcolor='#000080' style='"
                           "border-top:1px solid rgb(0,0,128); border-bottom:2px solid rgb(255,255,255); "
                           "border-left:0px solid rgb(255,255,255); border-right:0px solid rgb(255,255,255);'>"),
             qPrintable(html));
    // Text without a colour is white on a coloured ground only.
    QVERIFY(html.contains(QRegularExpression("rgb\\(255,255,255\\)'>a")));
    // The white text of the first cell must not carry over: "c" stands in a cell without a ground
    // and has no style mark of its own.
    QVERIFY(html.contains(QRegularExpression("rgb\\(0,0,0\\)'>c")));
}

void PageTest::highlightsHits()
{
    SmallBook book;
    book.node(1, {}).words("and");
    // The list is in ascending order of position. The writer has to pass over this first entry, or
    // it would miss the hits that belong to the page.
    std::vector<TokenPosition> hits = {TokenPosition{0}}; // before the page
    book.node(1, {}, SmallBook::Page).style(0);
    for (const char* word : {"God", "created", "the"}) {
        // A hit is the place where the next token will go, so it must be noted before the word is
        // added.
        if (word != std::string("the"))
            hits.push_back(TokenPosition{book.position()});
        book.words(word);
    }
    book.mark(SmallBook::Join).words(",", SmallBook::Text);
    hits.push_back(TokenPosition{book.position()});
    // The Join mark is a token as well. It has to be written before the position is taken, or the
    // hit would point to the mark and not to the number.
    book.words("earth").mark(SmallBook::Join);
    hits.push_back(TokenPosition{book.position()});
    book.words("H776", SmallBook::Strongs).mark(SmallBook::Join).words(".", SmallBook::Text);
    // Between two hits in a row the space is highlighted too, as in "{God }"; before a word that
    // is no hit it stays outside. The highlight of a number lies within its link.
    QCOMPARE(plain(page(book, 1, {}, {}, hits)),
             "{God }{created} the, {earth}^<linkToStrongs:data//H776;vhid//0;/>{H776}</a>. ");
}

void PageTest::showsMarks()
{
    SmallBook book;
    book.node(1, {}, SmallBook::Page).style(0).words("a b c").node(2, {}).style(0).words("d e f");
    // Mark 4 is given with its start behind its end and still runs from "b" into the second node.
    // At "c" both marks apply and 5, which has the later time, is shown; 4 is opened again after
    // it. Mark 6 carries another book's id and leaves nothing, and the sign comes before the first
    // word of its node.
    const RMarkInfo marks = {
        {.id = 4, .time = 1, .colour = 4, .start = {.node = 1, .value = 1}, .end = {.node = 0, .value = 1}},
        {.id = 5, .time = 2, .colour = 6, .start = {.node = 0, .value = 2}, .end = {.node = 0, .value = 3}},
        {.id = 6, .bookId = 1, .start = {.node = 0}, .end = {.node = 1}},
        {.id = 7, .type = RMarkData::Sign, .start = {.node = 1}}};
    QString html = page(book, 0, {}, {}, {}, marks);
    // Must happen before plain(), which drops the spans and the ids with them.
    html.replace(QRegularExpression("<span id='M:(\\d)' style='background[^>]*>"), "[\\1:");
    QCOMPARE(plain(html), "a [4:b [5:c \u25BA [4:d e f ");
}

void PageTest::leavesNoWayOutOfAttributes()
{
    SmallBook book;
    book.node(1, {})
        .style(book.styleOf(0, book.font("Courier'><script>", 24)))
        .link(3, "[Solomon's <Temple>]")
        .words("x");
    // Both the book's face and the user's contain an apostrophe that would end the attribute,
    // followed by a tag. Neither tag may reach the page, whichever face is chosen. In the link the
    // apostrophe and the angle brackets are written as entities.
    const QString html = page(book, 0, {.fixedFace = "a'><b>"});
    QVERIFY(html.contains("href='linkToGlossary:data//[Solomon&#39;s &lt;Temple&gt;];vhid//0;/'>"));
    QVERIFY(!html.contains("<b>") && !html.contains("<script"));
}

// Runs without a GUI, so no display is needed. The moc file is included below because the Q_OBJECT
// class is declared in this source file and must be known by then.
QTEST_GUILESS_MAIN(PageTest)
#include "PageTest.moc"
