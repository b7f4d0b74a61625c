/*
 * Reads small RTF texts and checks that the page and the view agree with them about positions,
 * selections, links, hits and scrolling. Positions count the letters of the document's text, in
 * which marks that end cells, rows and paragraphs count too. The page has positions of its own,
 * and toPage and toText lead from one count to the other. The other tests use the view alone, and
 * show it where a click or scrolling needs a real layout.
 */
#include "richtextview/RtfView.h"

#include "richtext/TextForms.h"
#include "richtextview/TextPage.h"

#include <QClipboard>
#include <QMimeData>
#include <QScrollBar>
#include <QSignalSpy>
#include <QTest>

using namespace lm::rich;

namespace
{

// Two rows of two cells. The second cell holds two paragraphs, and the second row relies on the
// cell widths of the first, as it has no \trowd of its own.
const QByteArray table =
    "\\trowd\\cellx2000\\cellx4000\\pard\\intbl a\\cell b\\par c\\cell\\row\\intbl d\\cell e\\cell\\row\\pard ";

// Adds the header and the last closing brace, so the braces within a body must balance.
Document rich(const QByteArray& body)
{
    return readText("{\\rtf1\\ansi " + body + '}');
}

} // namespace

class RtfViewTest : public QObject
{
    Q_OBJECT

private slots:
    void pageAndTextHaveTheSameLetters_data()
    {
        QTest::addColumn<QByteArray>("body");
        QTest::newRow("hidden text") << QByteArray("one{\\v two}three\\par\\par{\\v x}four\\line five");
        QTest::newRow("table") << "before\\par " + table + "after";
        QTest::newRow("tables behind each other") << table + "\\trowd\\cellx900\\intbl f\\cell\\row" + table;
        // Cells and rows end before any table was begun, and the last one stays open. The letters
        // must keep their places even so.
        QTest::newRow("broken tables") << QByteArray(
            "\\cell\\row\\row a\\cell\\trowd\\intbl b\\par\\pard c\\row d\\intbl e");
        QTest::newRow("picture that can't be drawn") << QByteArray("a{\\pict\\wmetafile8 0102}b");
    }
    void pageAndTextHaveTheSameLetters()
    {
        QFETCH(QByteArray, body);
        const Document text = rich(body);
        const TextPage page(text, {}, 1);
        for (qsizetype letter = 0; letter < text.text.size(); ++letter) {
            // Hidden letters have no place of their own on the page, and marks may look different
            // there, so neither is compared.
            if (!text.text[letter].isLetter() || text.characters.at(letter).format.isHidden)
                continue;
            QCOMPARE(page.characterAt(page.toPage(letter)), text.text[letter]);
            QCOMPARE(page.toText(page.toPage(letter)), letter);
        }
    }

    void copiesWholeRows()
    {
        CRtfView view;
        view.SetDocument(rich("x\\par " + table + "y"));
        view.SetSelection({2, 3});
        QCOMPARE(view.GetSelectedText(), "a");
        // In the text, x is 0, its paragraph mark 1, a 2, the cell mark 3 and b 4. The part from 2
        // to 6 reaches into a second cell and so grows to the whole row, c included, while 2 to 3
        // stays within one cell and remains as it is.
        view.SetSelection({2, 6});
        QCOMPARE(view.GetSelectedText(), "a b c ");
        view.EditCopy();
        const QByteArray copy = QGuiApplication::clipboard()->mimeData()->data("text/rtf");
        QCOMPARE(readText(copy).text, QStringView(u"a\u0003b\u2029c\u0003\u0002"));
    }

    void followsLinks()
    {
        CRtfView view;
        view.SetDocument(rich("see {\\dirilink John{\\dirilinkto4 43 3:16}}"));
        view.resize(400, 300);
        view.show();
        QSignalSpy activated(&view, &CRtfView::linkActivated);
        QTextCursor cursor = view.textCursor();
        // "John" takes the letters 4 to 7, so 6 lies inside the link.
        cursor.setPosition(6);
        const QPoint inLink = view.cursorRect(cursor).center();
        QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, inLink);
        QCOMPARE(activated.size(), 1);
        QCOMPARE(activated[0][0].value<Link>().target, "43 3:16");
        // Far below the only line there is no link, so the count of signals stays at 1.
        QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, {200, 200});
        QCOMPARE(activated.size(), 1);
        view.SetSelection({4, 8});
        QCOMPARE(view.GetSelectedRange()->start, (cBibleReference{43, 3, 16}));
    }

    void goesFromHitToHit()
    {
        CRtfView view;
        view.SetDocument(rich("\\diristartlevel0 hit" + QByteArray("\\par line").repeated(100) +
                              "\\diristartlevel1 hit" + QByteArray("\\par line").repeated(100) + "hit\\par"));
        const qsizetype second = view.GetDocument().levels[1];
        // The text ends with "hit" and a paragraph mark, four letters in all.
        const qsizetype third = view.GetDocument().text.size() - 4;
        view.resize(400, 300);
        view.show();
        view.SetHits({{0, 3}, {second, second + 3}, {third, third + 3}});
        using Match = CRtfView::Match;
        // Level 0 has a single hit and so no next one. Level 1 has two, so Next succeeds twice and
        // then ends.
        QVERIFY(!view.IsSearchMatch(0, Match::Next));
        QSignalSpy levelChanged(&view, &CRtfView::levelChanged);
        QVERIFY(view.GoToSearchMatch(1, Match::Next));
        const int middle = view.verticalScrollBar()->value();
        QVERIFY(middle > 0);
        QVERIFY(view.GoToSearchMatch(1, Match::Next));
        QVERIFY(!view.IsSearchMatch(1, Match::Next));
        QCOMPARE(view.GetLevel(), 1);
        // Two letters before the start of level 1 and one after it, so the selection touches both
        // levels.
        view.SetSelection({second - 2, second + 1});
        QCOMPARE(view.GetSelectionLevels(), std::pair(0, 1));
        QVERIFY(view.GoToSearchMatch(1, Match::Last));
        QCOMPARE(levelChanged.last()[0], 1);
        QVERIFY(view.GoToSearchMatch(1, Match::Previous));
        QCOMPARE(view.verticalScrollBar()->value(), middle);
        view.SetDocument(rich("without hits"));
        QVERIFY(!view.IsSearchMatch(0, Match::First));
    }

    void keepsItsPlaceWhenZoomed()
    {
        CRtfView view;
        view.SetDocument(rich(QByteArray("\\par line of words").repeated(200)));
        view.resize(400, 300);
        view.show();
        view.SetSelection({500, 520});
        view.SetCaretPos(1000);
        // The place is read back after the jump, since zooming has to keep what the view reports,
        // whether or not that is exactly 1000.
        const qsizetype top = view.GetCaretPos();
        view.SetScaling(200);
        QCOMPARE(view.GetCaretPos(), top);
        QCOMPARE(view.GetSelection(), (Part{500, 520}));
        // 201 isn't accepted and leaves the scaling at 200.
        view.SetScaling(201);
        QCOMPARE(view.GetScaling(), 200);
    }
};

QTEST_MAIN(RtfViewTest)
#include "RtfViewTest.moc"
