/*
 * Checks marking in both directions. Words are marked by their numbers, counted from 0, and links
 * are marked when their passage meets a searched one; both results are compared with brackets in
 * place of the marks. The other way round, readMarkedText gets HTML that already has marks and
 * must return plain text with the ranges of the hits in it.
 */
#include "markup/HitMarks.h"

#include <QTest>

namespace
{

/// With brackets for the marks.
QString readable(QString html)
{
    // Only this exact style counts as a mark, so a change of the mark's colours or spacing must be
    // repeated here.
    return html
        .replace(QStringLiteral("<font style=\"background-color: #0A246A; color: #FFFFFF;\">"), QStringLiteral("["))
        .replace(QStringLiteral("</font>"), QStringLiteral("]"));
}

} // namespace

class HitMarksTest : public QObject
{
    Q_OBJECT

private slots:
    void wordsAreMarkedByTheirNumbers_data()
    {
        QTest::addColumn<QString>("html");
        QTest::addColumn<std::vector<std::int32_t>>("words");
        QTest::addColumn<QString>("marked");
        using Numbers = std::vector<std::int32_t>;
        QTest::newRow("two of four") << "<p>Jesus wept, and said</p>" << Numbers{0, 2}
                                     << "<p>[Jesus] wept, [and] said</p>";
        // Both hits are marked, the first in two pieces, so that no mark reaches across a tag.
        QTest::newRow("a tag inside") << "Je<i>sus</i> wept" << Numbers{0, 1} << "[Je]<i>[sus]</i> [wept]";
        QTest::newRow("a large initial") << "<span>J</span>esus wept" << Numbers{0} << "<span>[J]</span>[esus] wept";
        // The 's goes with light although a tag stands between them, so glory is 1.
        QTest::newRow("an apostrophe behind a tag") << "<i>light</i>'s glory" << Numbers{1} << "<i>light</i>'s [glory]";
        // The entity is no word: two is 1, and the numbers 2 and 9, which have no word, are passed
        // over.
        QTest::newRow("beyond the last") << "one &amp; two" << Numbers{1, 2, 9} << "one &amp; [two]";
    }

    void wordsAreMarkedByTheirNumbers()
    {
        QFETCH(QString, html);
        QFETCH(std::vector<std::int32_t>, words);
        QFETCH(QString, marked);
        QCOMPARE(readable(MarkPlainWordHits(html, words)), marked);
    }

    void markedWordsAreFoundAgainInThePlainText()
    {
        // Two ways of writing a mark are read here, a span and a font. The raised 16 drops out of
        // the text and the entity becomes a plain &.
        const auto [text, hits] = lm::readMarkedText(
            u"<p><sup>16</sup>For <i>God</i> <span style='color:white; background-color:#0A246A'>so loved </span>the "
            "<font style=\"background-color: #0A246A; color: #FFFFFF;\">wo</font><b>"
            "<font style=\"background-color: #0A246A; color: #FFFFFF;\">rld</font></b>&amp;</p>");
        QCOMPARE(text, "For God so loved the world&");
        // The marks on wo and rld touch in the plain text and make one hit, despite the tags
        // between them.
        QCOMPARE(hits.size(), 2u);
        // The end of a range lies behind its last character. Trimmed because the marked span also
        // holds the space behind "loved".
        QCOMPARE(text.sliced(hits[0].begin, hits[0].end - hits[0].begin).trimmed(), "so loved");
        QCOMPARE(text.sliced(hits[1].begin, hits[1].end - hits[1].begin), "world");

        // Here the mark is on a raised number, which isn't in the plain text; the hit moves to the
        // word before it, "form".
        const auto [verse, words] = lm::readMarkedText(
            u"<p>without <b>form</b><span class='n'><sup><a href='x'><span style='color:white; "
            "background-color:#0A246A'>H8414</span></a></sup></span>, and void<sup><a>H922</a></sup></p>");
        QCOMPARE(verse, "without form, and void");
        QCOMPARE(words.size(), 1u);
        QCOMPARE(verse.sliced(words[0].begin, words[0].end - words[0].begin), "form");
    }

    void linksIntoPassagesAreMarked_data()
    {
        QTest::addColumn<QString>("html");
        QTest::addColumn<QString>("marked");
        const auto row = [](const char* name, const char* html, const char* marked) {
            QTest::newRow(name) << html << marked;
        };
        // 3:16 lies within 3:14 to 3:17, so a link is marked even if it names neither end.
        row("one of two", "<a href='dirilinkto4 43 4:1'>a</a> <a href='dirilinkto4 43 3:14-43 3:17'>b c</a>.",
            "<a href='dirilinkto4 43 4:1'>a</a> <a href='dirilinkto4 43 3:14-43 3:17'>[b c]</a>.");
        // The address is also part of the visible text, where it must be marked like other words.
        row("an address in the text", "<a href='dirilinkto4 43 3:16'>dirilinkto4 43 3:16 <b>x</b></a>",
            "<a href='dirilinkto4 43 3:16'>[dirilinkto4 43 3:16 ]<b>[x]</b></a>");
        // A tag that never ends leaves the HTML unchanged.
        row("cut off", "<a href='dirilinkto4 43 3:16", "<a href='dirilinkto4 43 3:16");
    }

    void linksIntoPassagesAreMarked()
    {
        QFETCH(QString, html);
        QFETCH(QString, marked);
        // The range starts and ends with the same verse.
        QCOMPARE(readable(MarkReferenceHits(html, {{{43, 3, 16}, {43, 3, 16}}})), marked);
    }
};

QTEST_GUILESS_MAIN(HitMarksTest)
#include "HitMarksTest.moc"
