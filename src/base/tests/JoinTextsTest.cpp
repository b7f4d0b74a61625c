#include "base/JoinTexts.h"

#include <QRandomGenerator>
#include <QRegularExpression>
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
        row("one takes out what he wrote, and the other the next words", "<p>Bring: bread! wine!</p>",
            "<p>Bring: wine!</p>", "<p>Bring: bread!</p>", "<p>Bring: </p>");
        row("a new line behind the first one", "<div><br></div>", "<div>one</div><div><br></div>", "",
            "<div>one</div><div><br></div>");
        row("each takes out a line of his own", "<div>one</div><div>two</div><div>three</div>",
            "<div>one</div><div>three</div>", "<div>one</div><div>two</div>", "<div>one</div>");
        row("a picture that is taken out", "<p>one</p><p><img src=\"<0>\"></p>", "<p>one</p>",
            "<p>one, I</p><p><img src=\"<0>\"></p>", "<p>one, I</p>");
        row("at one place", "<p>one</p>", "<p>one, I</p>", "<p>one, 1</p>", "<p>one, I, 1</p>");
        row("behind words that are taken out", "<p>one two</p>", "<p>one two three</p>", "<p>one</p>",
            "<p>one three</p>");
        row("before words that are taken out", "<p>two three</p>", "<p>one two three</p>", "<p>three</p>",
            "<p>one three</p>");
        row("taken out behind which they wrote", "<p>one two</p>", "<p>one</p>", "<p>one two three</p>",
            "<p>one three</p>");
        row("a new line, and the end of the last one", "<p>one</p>", "<p>one</p><p>two</p>", "<p>one, I</p>",
            "<p>one, I</p><p>two</p>");
        row("a new line behind a changed one", "<p>one two</p>", "<p>one 2</p><p>new</p>", "<p>One two</p>",
            "<p>One 2</p><p>new</p>");
        row("a new line before one", "<p>one</p>", "<p>new</p><p>one</p>", "<p>one, I</p>", "<p>new</p><p>one, I</p>");
        row("in lists", "<ul><li>A</li></ul>", "<ul><li>A</li><li>C</li></ul>",
            "<ul><li>A<ul><li>B</li></ul></li></ul>", "<ul><li>A<ul><li>B</li></ul></li><li>C</li></ul>");
        row("a line that becomes two, and its end", "<p>one two three four</p>", "<p>one two three 4, I</p>",
            "<p>one two</p><p>three four</p>", "<p>one two</p><p>three 4, I</p>");
        row("two lines that become one, and a new one", "<p>one</p><p>two</p>", "<p>one</p><p>two, I</p><p>new</p>",
            "<p>one two</p>", "<p>one two, I</p><p>new</p>");
        row("a line that becomes two, and a new one", "<p>one two</p>", "<p>one two</p><p>new</p>",
            "<p>one</p><p>two</p>", "<p>one</p><p>two</p><p>new</p>");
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

    /// Each takes out words and lines, and writes new ones.
    void noWordIsLost()
    {
        QRandomGenerator random(1);
        const auto render = [](const QList<QStringList>& lines) {
            QString html;
            for (const QStringList& line : lines)
                html += "<p>" + line.join(' ') + "</p>";
            return html;
        };
        int number = 0;
        const auto word = [&] {
            return QString("%1%2").arg(QStringList{"light", "love", "lord", "word"}[++number % 4]).arg(number);
        };
        const auto change = [&](QList<QStringList> lines) {
            for (int steps = random.bounded(1, 4); steps > 0; --steps) {
                const int line = random.bounded(int(lines.size()));
                const int at = random.bounded(int(lines[line].size()));
                switch (random.bounded(4)) {
                case 0:
                    lines.insert(line, {word(), word()});
                    break;
                case 1:
                    if (lines.size() > 1)
                        lines.removeAt(line);
                    break;
                case 2:
                    lines[line].insert(at, word());
                    break;
                default:
                    if (lines[line].size() > 1)
                        lines[line].removeAt(at);
                }
            }
            return lines;
        };
        for (int time = 0; time < 2000; ++time) {
            QList<QStringList> known;
            for (int line = random.bounded(1, 5); line > 0; --line)
                known += {word(), word(), word()};
            const QString before = render(known), theirs = render(change(known)), mine = render(change(known));
            const QString joined = lm::joinTexts(before, theirs, mine);
            const auto wordsOf = [](const QString& html) {
                static const QRegularExpression other("<[^>]*>|\\s");
                return html.split(other, Qt::SkipEmptyParts);
            };
            const QStringList was = wordsOf(before), first = wordsOf(theirs), second = wordsOf(mine);
            QStringList wanted;
            for (const QString& one : was + first + second)
                if (!wanted.contains(one) && (was.contains(one) ? first.contains(one) && second.contains(one) : true))
                    wanted += one;
            // Words that one has taken out may stay where the other has written at the same place.
            const QStringList found = wordsOf(joined);
            QCOMPARE(QSet(found.begin(), found.end()).size(), found.size());
            for (const QString& one : wanted)
                QVERIFY2(found.contains(one), qPrintable(before + '\n' + theirs + '\n' + mine + '\n' + joined));
            QCOMPARE(joined.count("<p>"), joined.count("</p>"));
        }
    }

    /// Each sees every few letters what the other has written, and goes on behind his own.
    void whoWriteAtOnePlaceAtOnceEachHaveTheirSentence()
    {
        struct Writer {
            QString sentence, known, text;
            int written = 0;
        };
        for (const char* const begun : {"<p>One.</p>", "<p><br></p>"}) {
            Writer writers[] = {{" Pablo: todas las cosas por él fueron hechas, y sin él nada", begun, begun},
                                {" Marta: en él estaba la vida, y la vida era la luz de todos", begun, begun}};
            QString stored = begun;
            for (int time = 0; time < 40; ++time) {
                Writer& one = writers[time % 2];
                const QString now = one.sentence.first(std::min(one.written + 3 + time % 4, int(one.sentence.size())));
                if (one.written > 0)
                    one.text.replace(one.sentence.first(one.written), now);
                else
                    one.text = QString(one.text).replace("<br>", "").replace("</p>", now + "</p>");
                one.written = int(now.size());
                one.text = one.known = stored = lm::joinTexts(one.known, one.text, stored);
            }
            for (const Writer& one : writers)
                QVERIFY2(stored.contains(one.sentence), qPrintable(stored));
        }
    }
};

QTEST_GUILESS_MAIN(JoinTextsTest)
#include "JoinTextsTest.moc"
