#include "base/JoinTexts.h"

#include <QTest>

class JoinTextsTest : public QObject
{
    Q_OBJECT

private slots:
    void whatTwoWriteStandsWhereTheyWroteIt_data()
    {
        QTest::addColumn<QString>("known");
        QTest::addColumn<QString>("theirs");
        QTest::addColumn<QString>("mine");
        QTest::addColumn<QString>("joined");
        const auto row = [](const char* name, const char* known, const char* theirs, const char* mine,
                            const char* joined) { QTest::newRow(name) << known << theirs << mine << joined; };
        row("in two lines", "<p>one</p><p>two</p>", "<p>one, I</p><p>two</p>", "<p>one</p><p>two, II</p>",
            "<p>one, I</p><p>two, II</p>");
        row("at one place", "<p>one</p>", "<p>one, I</p>", "<p>one, 1</p>", "<p>one, I, 1</p>");
        row("a new line, and the end of the last one", "<p>one</p>", "<p>one</p><p>two</p>", "<p>one, I</p>",
            "<p>one, I</p><p>two</p>");
        row("a new line behind a changed one", "<p>one two</p>", "<p>one 2</p><p>new</p>", "<p>One two</p>",
            "<p>One 2</p><p>new</p>");
        row("a new line before one", "<p>one</p>", "<p>new</p><p>one</p>", "<p>one, I</p>", "<p>new</p><p>one, I</p>");
        row("in lists", "<ul><li>A</li></ul>", "<ul><li>A</li><li>C</li></ul>",
            "<ul><li>A<ul><li>B</li></ul></li></ul>", "<ul><li>A<ul><li>B</li></ul></li><li>C</li></ul>");
        row("where nothing stood", "<p><br></p>", "<p>one</p>", "<p>two</p>", "<p>one</p><p>two</p>");
        row("and takes away", "<p>one two three</p>", "<p>one three</p>", "<p>one two three four</p>",
            "<p>one three four</p>");
    }
    void whatTwoWriteStandsWhereTheyWroteIt()
    {
        QFETCH(QString, known);
        QFETCH(QString, theirs);
        QFETCH(QString, mine);
        QTEST(lm::joinTexts(known, theirs, mine), "joined");
    }
};

QTEST_GUILESS_MAIN(JoinTextsTest)
#include "JoinTextsTest.moc"
