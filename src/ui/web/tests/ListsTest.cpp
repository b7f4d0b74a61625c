/*
 * Drives the page's text editor with typed keys, program commands and synthetic drag events, and
 * compares the HTML that is left with the HTML that is wanted. A test puts its text in with
 * show(), whose brackets become the selection, then takes each step with change(), which waits
 * until the page has settled. Tables of texts cover lists, tabs and dragging; their test functions
 * also undo and redo, so a step that splits into two undo entries fails as well. Qt calls init()
 * before each test function and each row of a table, so the rows share no text.
 */
#include "EditingTester.h"

#include <QTest>

class ListsTest : public EditingTester
{
    Q_OBJECT

private slots:
    void init() { open(); }
    void markedLinesBecomeItemsOrParagraphs_data();
    void markedLinesBecomeItemsOrParagraphs();
    void eachStepIsUndoneByItself();
    void whoComesBackMakesAListOfTheLastLine();
    void linesBelowAListAreLikeTheOthers();
    void markedRowsAreEmptiedAndThenGo();
    void numbersAreAsLargeAsTheirWords();
    void whatIsDraggedMoves_data();
    void whatIsDraggedMoves();
    void whatIsMarkedStaysWhereOtherWordsAreDropped();

private:
    /// What stands between the brackets is marked.
    void show(const QString& text);
    void change(const QString& name);
};

void ListsTest::show(const QString& text)
{
    m_editing->ShowText(text);
    QVERIFY(settle());
    // The opening bracket is taken out before the closing one is looked for, so both places count
    // letters of the text as it will be: in "[b]" they are 0 and 1, in "[]b" both are 0, which
    // gives a caret. Each sign adds a node and an offset, and the four values are the arguments of
    // setBaseAndExtent().
    evaluate(*m_view, "{ const ends = [];"
                      "for (const sign of '[]') for (const text of getLeaves(getTextElement())) {"
                      "const place = text.data?.indexOf(sign) ?? -1;"
                      "if (place >= 0) { text.deleteData(place, 1); ends.push(text, place); } }"
                      "document.getSelection().setBaseAndExtent(...ends); }");
}

void ListsTest::change(const QString& name)
{
    // Keys go to the focus proxy because the web view hands its keyboard input to a child widget.
    // Qt reports Tab with Shift as Key_Backtab.
    if (name.startsWith("Tab"))
        QTest::keyClick(m_view->focusProxy(), Qt::Key_Tab);
    else if (name.startsWith("Shift"))
        QTest::keyClick(m_view->focusProxy(), Qt::Key_Backtab, Qt::ShiftModifier);
    else
        m_editing->Execute(name == "1." ? "insertOrderedList" : name == "•" ? "insertUnorderedList" : name);
    QVERIFY(settle());
}

void ListsTest::markedLinesBecomeItemsOrParagraphs_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QStringList>("steps");
    QTest::addColumn<QString>("result");
    const auto add = [](const char* name, const char* text, const QStringList& steps, const char* result) {
        QTest::newRow(name) << text << steps << result;
    };
    // Lists of one step each, so that in + out makes a row of two steps.
    const QStringList number = {"1."}, bullet = {"•"}, in = {"Tab"}, out = {"Shift+Tab"};
    add("lines", "<p>a</p><p>[b</p><p>c]</p>", number, "<p>a</p><ol><li>b</li><li>c</li></ol>");
    add("there and back", "<p>a</p><p>[b</p><p>c]</p>", {"1.", "1."}, "<p>a</p><p>b</p><p>c</p>");
    // The marks reach over two lists of different kinds, and the outcome is one list, not two
    // neighbours of the same kind.
    add("two kinds", "<ul><li>a</li><li>[b</li></ul><ol><li>c]</li></ol>", bullet,
        "<ul><li>a</li><li>b</li><li>c</li></ul>");
    // The inner list changes its kind along with the outer one, and the disc that was written into
    // an item goes, since it would hide the number.
    add("two levels", "<ul><li style=\"list-style-type: disc;\">[a</li><ul><li>b</li></ul><li>c]</li></ul>", number,
        "<ol><li>a</li><ol><li>b</li></ol><li>c</li></ol>");
    // One item of another kind splits the list in three. The last part starts at 2 because b no
    // longer counts between a and c.
    add("one of them", "<ol><li>a</li><li>[b]</li><li>c</li></ol>", bullet,
        "<ol><li>a</li></ol><ul><li>b</li></ul><ol start=\"2\"><li>c</li></ol>");
    // The reverse of the split above: the line between closes the gap, and the start number of the
    // second part goes.
    add("between two parts", "<ol><li>a</li></ol><p>[b]</p><ol start=\"2\"><li>c</li></ol>", number,
        "<ol><li>a</li><li>b</li><li>c</li></ol>");
    // An inner list stands directly in the outer one, between its items, and not within the item
    // before it.
    add("in", "<ol><li>a</li><li>[b</li><li>c]</li><li>d</li></ol>", in,
        "<ol><li>a</li><ol><li>b</li><li>c</li></ol><li>d</li></ol>");
    add("in and out", "<ol><li>a</li><li>[b</li><li>c]</li></ol>", in + out, "<ol><li>a</li><li>b</li><li>c</li></ol>");
    // Only c moves, from the second level to the first. Item b stays in the list although it is
    // marked, whereas in the next row, where no deeper item is marked, b leaves it.
    add("out of two levels", "<ol><li>a</li><li>[b<ul><li>c]</li></ul></li></ol>", out,
        "<ol><li>a</li><li>b</li><li>c</li></ol>");
    add("out of the list", "<ol><li>a</li><li>[b]</li></ol>", out, "<ol><li>a</li></ol><div>b</div>");
    // With the caret before the first letter Tab moves the item in; behind a letter it writes a
    // tab character, in a span that keeps it from collapsing to a blank.
    add("before the words", "<ol><li>a</li><li>[]b</li></ol>", in, "<ol><li>a</li><ol><li>b</li></ol></ol>");
    add("behind a word", "<ul><li>a[]b</li></ul>", in, "<ul><li>a<span style=\"white-space:pre\">\t</span>b</li></ul>");
    // The alignment chosen while the lines were items has to outlast the list.
    add("alignment", "<p>[a</p><p>b]</p>", {"justifyCenter", "1.", "justifyLeft", "1."},
        "<p style=\"text-align: left;\">a</p><p style=\"text-align: left;\">b</p>");
    // The three lines share one bold element, which has to be split so that the list isn't inside
    // it and each line stays bold.
    add("lines with breaks", "<div><b>a<br>[b]<br>c</b></div>", bullet,
        "<div><b>a<br></b></div><ul><li><b>b<br></b></li></ul><div><b>c</b></div>");
    // A list can't reach across cells, so each cell gets one of its own.
    add("cells", "<table><tbody><tr><td>[a</td><td>b]</td></tr></tbody></table>", bullet,
        "<table><tbody><tr><td><ul><li>a</li></ul></td><td><ul><li>b</li></ul></td></tr></tbody></table>");
    add("a blank before the words", "<p>a</p><p> [b]</p>", number, "<p>a</p><ol><li>b</li></ol>");
    // The words after the inner list belong to the outer item, but come out as an item of their
    // own, so that they stay below b.
    add("words behind an inner list", "<ul><li>a<ul><li>[b]</li></ul>c</li></ul>", number,
        "<ul><li>a</li><ol><li>b</li></ol><li>c</li></ul>");
    // Typed numbers go where the list counts the same: 1 and 2 here, 3 and 4 with a start number
    // below. Behind item z the lines would be numbered 2 and 3, so there the typed numbers stay as
    // words. Years stay too, and the list begins at 1.
    add("lines numbered by hand", "<p>[1. a</p><p>2. <b>b</b>]</p>", number, "<ol><li>a</li><li><b>b</b></li></ol>");
    add("such lines behind an item", "<ol><li>z</li></ol><p>[1. a</p><p>2. b]</p>", number,
        "<ol><li>z</li><li>1. a</li><li>2. b</li></ol>");
    add("questions that go on", "<p>[3. a</p><p>4. b]</p>", number, "<ol start=\"3\"><li>a</li><li>b</li></ol>");
    add("years", "<p>[1912. a</p><p>1913. b]</p>", number, "<ol><li>1912. a</li><li>1913. b</li></ol>");
    add("quoted words", "<blockquote>[a]</blockquote>", bullet, "<blockquote><ul><li>a</li></ul></blockquote>");
    // Nested blocks give one item for each line, not one for each outer block.
    add("pasted lines", "<div>[a</div><div><div>b</div><div>c</div></div><div>d]</div>", number,
        "<ol><li>a</li><li>b</li><li>c</li><li>d</li></ol>");
    // After the last step each line has its own element back, the heading included, although both
    // were items of two kinds in between.
    add("heading", "<h2>[a</h2><p>b]</p>", {"•", "1.", "1."}, "<h2>a</h2><p>b</p>");
}

void ListsTest::markedLinesBecomeItemsOrParagraphs()
{
    QFETCH(QString, text);
    QFETCH(QStringList, steps);
    QFETCH(QString, result);
    show(text);
    // Read after show() has taken the brackets out, so the undone text can be compared letter by
    // letter.
    const QString before = evaluate(*m_view, "getTextElement().innerHTML").toString();
    for (const QString& step : steps)
        change(step);
    QTRY_COMPARE(html(), result);
    // As many undos as steps: a step that needed two of them would leave the text short of its
    // first state.
    for (qsizetype i = 0; i < steps.size(); ++i)
        change("undo");
    QCOMPARE(evaluate(*m_view, "getTextElement().innerHTML").toString(), before);
    for (qsizetype i = 0; i < steps.size(); ++i)
        change("redo");
    QCOMPARE(html(), result);
}

/// Steps of the engine and others by chance. No word is lost, and what was undone can be done again.
void ListsTest::eachStepIsUndoneByItself()
{
    // Each letter stands in a text of its own and the source has no blanks, so the text content
    // "abcdefg" shows at once whether a word was lost, doubled or moved.
    show("<p>[a]</p><p>b<br>c</p><ol><li>d<ul><li>e</li></ul></li><li>f</li></ol><p>g</p>");
    // The fixed seed makes each run take the same 60 steps. Its first values are 16807, 282475249
    // and 1622650073; divided by 65536 and reduced they give 0, 5 and 4, so the first step centres
    // a to f. sort() compares strings, which is enough for the single digits 0 to 6. States are
    // kept only when the HTML has changed; the walk back and forth allows up to nine commands from
    // one to the next. The script returns "none" or a description, which the comparison below then
    // prints.
    const QString fault = evaluate(*m_view, R"((() => {
        const editedText = getTextElement();
        let seed = 1;
        const chance = most => Math.floor((seed = seed * 16807 % 2147483647) / 65536) % most;
        const selection = document.getSelection();
        const steps = ["insertOrderedList", "insertUnorderedList", "indent", "outdent", "justifyCenter"];
        const states = [editedText.innerHTML];
        for (let i = 0; i < 60; ++i) {
            const words = getLeaves(editedText).filter(leaf => leaf.data?.trim());
            const [first, last] = [chance(words.length), chance(words.length)].sort();
            selection.setBaseAndExtent(words[first], 0, words[last], words[last].length);
            const chosen = selection.toString().replace(/\s/g, "");
            const step = steps[chance(steps.length)];
            changeParagraph(step);
            const isChosen = step === "justifyCenter" // the engine's own, which may choose less
                || selection.toString().replace(/\s/g, "") === chosen;
            if (editedText.textContent !== "abcdefg" || !isChosen)
                return `${states.at(-1)} became ${editedText.innerHTML}`;
            if (editedText.innerHTML !== states.at(-1))
                states.push(editedText.innerHTML);
        }
        for (const [name, wanted] of [["undo", [...states].reverse()], ["redo", states]])
            for (const state of wanted) {
                for (let i = 0; i < 9 && editedText.innerHTML !== state; ++i)
                    document.execCommand(name);
                if (editedText.innerHTML !== state)
                    return `${name}: ${editedText.innerHTML} instead of ${state}`;
            }
        return "none";
    })())")
                              .toString();
    QCOMPARE(fault, "none");
}

/// Behind the whole text is no line.
void ListsTest::whoComesBackMakesAListOfTheLastLine()
{
    show("<p>[a]</p><p>b</p>");
    // The mark was on a, so a list made of b alone shows that the caret has moved to the end.
    evaluate(*m_view, "goToEnd()");
    change("•");
    QCOMPARE(html(), "<p>a</p><ul><li>b</li></ul>");
}

void ListsTest::linesBelowAListAreLikeTheOthers()
{
    for (const QString name : {"p", "div"}) {
        // The first arg() fills both %1 and leaves %2 for the caret, or for nothing in the
        // expected text.
        const QString text = QString("<%1>a</%1><ul><li>b%2</li></ul>").arg(name);
        show(text.arg("[]"));
        // The first Return opens an empty item, the second one leaves the list from it. The line
        // that follows must use the same element as the line above the list.
        QTest::keyClick(m_view->focusProxy(), Qt::Key_Return);
        QTest::keyClick(m_view->focusProxy(), Qt::Key_Return);
        QTest::keyClicks(m_view->focusProxy(), "c");
        QTRY_COMPARE(html(), text.arg("") + QString("<%1>c</%1>").arg(name));
    }
}

void ListsTest::markedRowsAreEmptiedAndThenGo()
{
    const QString rows = "<table><tbody><tr><td>a</td><td>b</td></tr>%1</tbody></table>";
    const QString full = "<tr><td>c</td><td><i>d</i></td></tr><tr><td>e</td><td><i>f</i></td></tr>";
    const QString empty = "<tr><td><br></td><td><i><br></i></td></tr>"; // who writes there goes on as before
    // No tag here contains a c or an f, so the brackets land at those two words alone. replace()
    // changes the string itself, hence the copy.
    show(rows.arg(QString(full).replace("c", "[c").replace("f", "f]")));
    // The same marks serve twice: the first Delete empties the cells and keeps both rows, the
    // second takes the rows away.
    for (const QString& left : {empty + empty, QString()}) {
        QTest::keyClick(m_view->focusProxy(), Qt::Key_Delete);
        QTRY_COMPARE(html(), rows.arg(left));
    }
    change("undo");
    change("undo");
    QCOMPARE(html(), rows.arg(full));
}

void ListsTest::numbersAreAsLargeAsTheirWords()
{
    show("<ol><li>[one]</li></ol>");
    m_editing->Execute("fontSize", "6");
    QVERIFY(settle());
    // The number is drawn by the marker of the item, which takes its size from the item and not
    // from an element within it. Size 6 is 32 pixels, and one undo must take it from words and
    // number alike.
    QCOMPARE(evaluate(*m_view, "getComputedStyle(document.querySelector('li'), '::marker').fontSize"), "32px");
    m_editing->Execute("undo");
    QCOMPARE(html(), "<ol><li>one</li></ol>");
}

void ListsTest::whatIsDraggedMoves_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("result");
    const auto add = [](const char* name, const char* text, const char* result) {
        QTest::newRow(name) << text << result;
    };
    // The brackets mark what is dragged, the stroke is where it is dropped.
    add("centred line", "<div>a<br><div style=\"text-align: center;\">[b]</div>c<br>|d</div>",
        "<div>a<br>c<br><div style=\"text-align: center;\">b</div>d</div>");
    add("last line up", "<p>|a</p><p>b</p><p>[c]</p>", "<p>c</p><p>a</p><p>b</p>");
    // The mark ends before the first letter of b, as after a triple click. Only a moves, and it
    // stays a paragraph though it is dropped behind the last letter of c.
    add("clicked line down", "<p>[a</p><p>]b</p><p>c|</p>", "<p>b</p><p>c</p><p>a</p>");
    add("words", "<p>a [<b>b</b> ]c</p><p>|d</p>", "<p>a c</p><p><b>b</b> d</p>");
    add("words within their line", "<p>a| b[ c]</p>", "<p>a c b</p>");
    // Blanks are evened out: moved letter by letter, the line would read "sing  songs twobefore
    // it".
    add("a word before another", "<p>we sing [two] songs |before it</p>", "<p>we sing songs two before it</p>");
    add("a word behind another", "<p>we [two] sing songs|.</p>", "<p>we sing songs two.</p>");
    add("a line's last word", "<p>we |sing [two].</p>", "<p>we two sing .</p>");
    add("a line into another", "<p>[a]</p><p>b |c</p>", "<p>b ac</p>");
    // The line break between b and c is dragged too, so it splits the line "e f" where it is
    // dropped.
    add("parts of two lines", "<p>a [b</p><p>c] d</p><p>e |f</p>", "<p>a  d</p><p>e b</p><p>cf</p>");
    add("item", "<ol><li>a</li><li>[b]</li></ol><ol><li>c</li><li>|d</li></ol>",
        "<ol><li>a</li></ol><ol><li>c</li><li>b</li><li>d</li></ol>");
    add("first item", "<ol><li>[a]</li><li>b</li><li>c|</li></ol>", "<ol><li>b</li><li>c</li><li>a</li></ol>");
    // An item may be dropped inside its own inner list; it moves alone, and that list stays.
    add("item below its own list", "<ol><li>[a]<ul><li>b|</li></ul></li><li>c</li></ol>",
        "<ol><ul><li>b</li></ul><li>a</li><li>c</li></ol>");
    add("inner item up", "<ol><li>|a<ul><li>[b]</li><li>c</li></ul></li></ol>",
        "<ol><ul><li>b</li></ul><li>a<ul><li>c</li></ul></li></ol>");
    // A line break alone between the marks moves nothing, and the text stays as it was.
    add("a line's end", "<p><b>a</b>[<br>]b</p><p>c|</p>", "<p><b>a</b><br>b</p><p>c</p>");
    add("cell", "<table><tbody><tr><td>[a]</td><td>b |c</td></tr></tbody></table>",
        "<table><tbody><tr><td><br></td><td>b ac</td></tr></tbody></table>");
    // Cells are dropped cell by cell into the row below, and the emptied ones keep a break so that
    // they can be written in.
    add("a row's cells",
        "<table><tbody><tr><td>[a</td><td>b]</td></tr><tr><td>|&nbsp;</td><td></td></tr></tbody></table>",
        "<table><tbody><tr><td><br></td><td><br></td></tr><tr><td>a</td><td>b</td></tr></tbody></table>");
}

void ListsTest::whatIsDraggedMoves()
{
    QFETCH(QString, text);
    QFETCH(QString, result);
    m_view->resize(400, 300);
    // The drop is found by its coordinates, so the page must have its final size before they are
    // measured.
    QTRY_COMPARE(evaluate(*m_view, "innerHeight"), 300);
    show(text);
    // Finds the stroke, removes it and measures the empty range left in its place. The result is
    // kept on window because the constants end with their block, while the events are sent by a
    // later script.
    evaluate(
        *m_view,
        "{ const goal = getLeaves(getTextElement()).find(({ data }) => data?.includes('|'));"
        "const place = document.createRange();"
        "place.setStart(goal, goal.data.indexOf('|'));"
        "goal.deleteData(place.startOffset, 1);"
        "const { x, y, height } = place.getBoundingClientRect();"
        "window.drop = { clientX: x, clientY: y + height / 2, dataTransfer: new DataTransfer(), bubbles: true }; }");
    const QString before = evaluate(*m_view, "getTextElement().innerHTML").toString();
    // Both events share one DataTransfer, as in a real drag. Their handlers run before
    // dispatchEvent() returns, so the text can be compared right away.
    evaluate(*m_view, "for (const name of ['dragstart', 'drop'])"
                      "getTextElement().dispatchEvent(new DragEvent(name, window.drop))");
    QCOMPARE(html(), result);
    m_editing->Execute("undo");
    QCOMPARE(html(), before);
    m_editing->Execute("redo");
    QCOMPARE(html(), result);
}

/// The page may not have heard how the drag before ended: the words with which it began are others now.
void ListsTest::whatIsMarkedStaysWhereOtherWordsAreDropped()
{
    m_view->resize(400, 300);
    QTRY_COMPARE(evaluate(*m_view, "innerHeight"), 300);
    show("<p>[a]</p><p>b</p>");
    // The point lies one pixel from the right edge and five from the bottom of the last line, so
    // what is dropped there goes behind its words.
    const auto send = [this](const QString& event) {
        evaluate(*m_view, QString("{ const { right, bottom } = getTextElement().lastChild.getBoundingClientRect();"
                                  "getTextElement().dispatchEvent(new DragEvent('%1', { clientX: right - 1, "
                                  "clientY: bottom - 5, dataTransfer: new DataTransfer(), bubbles: true })); }")
                              .arg(event));
    };
    send("dragstart");
    send("drop");
    QCOMPARE(html(), "<p>b</p><p>a</p>");
    // Now b is marked, and a drop arrives without a dragstart of its own. Nothing may move.
    evaluate(*m_view, "document.getSelection().selectAllChildren(getTextElement().firstChild)");
    send("drop");
    QCOMPARE(html(), "<p>b</p><p>a</p>");
}

WEB_TEST_MAIN(ListsTest)
#include "ListsTest.moc"
