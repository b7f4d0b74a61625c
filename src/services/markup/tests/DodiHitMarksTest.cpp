#include "markup/DodiHitMarks.h"

#include "words/SearchRuns.h"

#include <QTest>

namespace
{

// Gives the same hits for whatever run, book and section it is asked about.
struct OneRun : lm::SearchRuns {
    std::optional<CLMSearchParams> request(lm::RunKey) const override { return CLMSearchParams(); }
    std::vector<std::int32_t> sectionHits(lm::RunKey, lm::BookId, std::int32_t) const override { return hits; }
    std::vector<std::int32_t> hits;
};

/// With brackets for the marks.
QString readable(QString html)
{
    // The mark must match to the letter. Each closing font tag turns into a bracket, so the rows
    // can't have font tags of their own.
    return html
        .replace(QStringLiteral("<font style=\"background-color: #0A246A; color: #FFFFFF;\">"), QStringLiteral("["))
        .replace(QStringLiteral("</font>"), QStringLiteral("]"));
}

} // namespace

class DodiHitMarksTest : public QObject
{
    Q_OBJECT

private slots:
    void wordsAreCountedAsTheBooksIndexDoes_data();
    void wordsAreCountedAsTheBooksIndexDoes();
    void onlyTheSectionIsMarked();
};

void DodiHitMarksTest::wordsAreCountedAsTheBooksIndexDoes_data()
{
    QTest::addColumn<QString>("html");
    QTest::addColumn<std::vector<std::int32_t>>("hits");
    QTest::addColumn<QString>("marked");
    QTest::addColumn<int>("book");
    using Hits = std::vector<std::int32_t>;
    const auto row = [](const char* name, const char* html, Hits hits, const char* marked, int book = 1) {
        QTest::newRow(name) << QString(html) << hits << QString(marked) << book;
    };
    row("plain words", "Jesus wept, and said", {0, 2, 9}, "[Jesus] wept, [and] said");
    // God is 0, the raised a is 1 and so is 2; 16 and G2316 take no number.
    row("raised numbers don't count, letters do", "<sup>16</sup>God<sup>G2316</sup> <sup>a</sup> so", {1, 2},
        "<sup>16</sup>God<sup>G2316</sup> <sup>[a]</sup> [so]");
    row("hidden and lowered words", "<span style='display: none'>x</span> <sub>y</sub> a b", {1},
        "<span style='display: none'>x</span> <sub>y</sub> a [b]");
    // Je and sus are word 0 across the italics, but the line break starts word 1, which runs on
    // through the span. A mark ends before each tag and begins again behind it.
    row("words go on behind most tags", "Je<i>sus</i><br>one<span>two</span> x", {0, 1},
        "[Je]<i>[sus]</i><br>[one]<span>[two]</span> x");
    row("a hyphen between tags", "<b>first</b>-<b>born</b> son", {0, 1}, "<b>[first]</b>[-]<b>[born]</b> [son]");
    // λογος and θεος are 0 and 1, while isOneWord keeps αγιο-ς together as 2.
    row("Greek with hyphens", "λογος-θεος αγιο-ς", {1, 2}, "λογος-[θεος] [αγιο-ς]");
    // על is 0 and פני is 2: the maqaf uses up a number.
    row("Hebrew with maqafs", "על־פני מים", {2, 3}, "על־[פני] [מים]");
    row("Arabic digits", "one ٣ two", {1}, "one ٣ [two]");
    // In book 0x81 the two words in brackets take one number between them, so three is 1 and not
    // 2.
    row("notes in italics", "(<i>one</i> <i>two</i>) <i>three</i>", {1}, "(<i>one</i> <i>two</i>) <i>[three]</i>",
        0x81);
}

void DodiHitMarksTest::wordsAreCountedAsTheBooksIndexDoes()
{
    QFETCH(QString, html);
    QFETCH(QString, marked);
    QFETCH(int, book);
    OneRun run;
    QFETCH(std::vector<std::int32_t>, hits);
    run.hits = hits;
    // No row contains this anchor; their words are counted from the beginning of the text.
    const CLMDodiSection section{.anchor = "a1", .isOneWord = [](const QString& word) { return word == u"αγιο-ς"; }};
    const CLMSearchLocation place(lm::RunKey(1), lm::BookId(book), 5);
    QCOMPARE(readable(MarkDodiHits(html, section, place, run)), marked);
}

void DodiHitMarksTest::onlyTheSectionIsMarked()
{
    OneRun run;
    // Word 0 is the first behind a2, which is "two", not the first of the page.
    run.hits = {0};
    const CLMSearchLocation place(lm::RunKey(1), lm::BookId(1), 5);
    const QString page =
        "<html><body><a name=\"a1\"></a>one<a name=\"a2\"></a>two<a name=\"a3\"></a>three</body></html>";
    QCOMPARE(readable(MarkDodiHits(page, {.anchor = "a2"}, place, run)),
             "<html><body><a name=\"a1\"></a>one<a name=\"a2\"></a>[two]<a name=\"a3\"></a>three</body></html>");
    // With alone set, the text of the neighbouring sections is left out as well.
    const QString alone = readable(MarkDodiHits(page, {.anchor = "a2", .alone = true}, place, run));
    QVERIFY2(alone.contains("[two]") && !alone.contains("one") && !alone.contains("three"), qPrintable(alone));
}

QTEST_GUILESS_MAIN(DodiHitMarksTest)
#include "DodiHitMarksTest.moc"
