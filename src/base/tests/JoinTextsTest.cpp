/*
 * Checks lm::joinTexts, which takes a text that two writers both knew and what each has made of
 * it, and joins their changes in one text. A table fixes the outcome for chosen cases. Three
 * further tests play the writers: one with random changes to a known text, one with undo and redo
 * across repeated joins, and one with two people typing at the same spot. They give each word or
 * sentence an identity of its own, so that they can tell from the result alone what was kept, lost
 * or doubled.
 */
#include "base/JoinTexts.h"

#include <QRandomGenerator>
#include <QRegularExpression>
#include <QTest>

class JoinTextsTest : public QObject
{
    Q_OBJECT

private slots:
    // In these rows what either adds stays, what either takes out goes, and at one place theirs
    // comes before mine.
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
        // Each takes out a different word and so keeps the one that the other dropped; both words
        // go.
        row("one takes out what he wrote, and the other the next words", "<p>Bring: bread! wine!</p>",
            "<p>Bring: wine!</p>", "<p>Bring: bread!</p>", "<p>Bring: </p>");
        // Mine has lost even the empty line, but that takes nothing from what they wrote there.
        row("a new line behind the first one", "<div><br></div>", "<div>one</div><div><br></div>", "",
            "<div>one</div><div><br></div>");
        row("each takes out a line of his own", "<div>one</div><div>two</div><div>three</div>",
            "<div>one</div><div>three</div>", "<div>one</div><div>two</div>", "<div>one</div>");
        // The src holds angle brackets within its quotes, which must not be taken for the end of
        // the tag.
        row("a picture that is taken out", "<p>one</p><p><img src=\"<0>\"></p>", "<p>one</p>",
            "<p>one, I</p><p><img src=\"<0>\"></p>", "<p>one, I</p>");
        row("at one place", "<p>one</p>", "<p>one, I</p>", "<p>one, 1</p>", "<p>one, I, 1</p>");
        // "three" was written behind "two". With "two" gone it needs another place, next to "one".
        row("behind words that are taken out", "<p>one two</p>", "<p>one two three</p>", "<p>one</p>",
            "<p>one three</p>");
        row("before words that are taken out", "<p>two three</p>", "<p>one two three</p>", "<p>three</p>",
            "<p>one three</p>");
        row("taken out behind which they wrote", "<p>one two</p>", "<p>one</p>", "<p>one two three</p>",
            "<p>one three</p>");
        // Both changes come behind "one", but mine belongs within its paragraph and theirs after
        // it.
        row("a new line, and the end of the last one", "<p>one</p>", "<p>one</p><p>two</p>", "<p>one, I</p>",
            "<p>one, I</p><p>two</p>");
        row("a new line behind a changed one", "<p>one two</p>", "<p>one 2</p><p>new</p>", "<p>One two</p>",
            "<p>One 2</p><p>new</p>");
        row("a new line before one", "<p>one</p>", "<p>new</p><p>one</p>", "<p>one, I</p>", "<p>new</p><p>one, I</p>");
        row("in lists", "<ul><li>A</li></ul>", "<ul><li>A</li><li>C</li></ul>",
            "<ul><li>A<ul><li>B</li></ul></li></ul>", "<ul><li>A<ul><li>B</li></ul></li><li>C</li></ul>");
        row("one takes out a list's line, and the other writes in the next",
            "<ul><li>one two</li><li>three four</li></ul>", "<ul><li>one two</li></ul>",
            "<ul><li>one I two</li><li>three four</li></ul>", "<ul><li>one I two</li></ul>");
        row("words that one has taken out, between the other's", "<p>one two three</p>", "<p>three</p>",
            "<p>1 two 2 three</p>", "<p>1 2 three</p>");
        row("in an empty line, and below it", "<p>one</p><p><br></p>", "<p>one</p><p><br></p><p>three</p>",
            "<p>one</p><p>two</p>", "<p>one</p><p>two</p><p>three</p>");
        row("a line that becomes two, and its end", "<p>one two three four</p>", "<p>one two three 4, I</p>",
            "<p>one two</p><p>three four</p>", "<p>one two</p><p>three 4, I</p>");
        row("two lines that become one, and a new one", "<p>one</p><p>two</p>", "<p>one</p><p>two, I</p><p>new</p>",
            "<p>one two</p>", "<p>one two, I</p><p>new</p>");
        row("a line that becomes two, and a new one", "<p>one two</p>", "<p>one two</p><p>new</p>",
            "<p>one</p><p>two</p>", "<p>one</p><p>two</p><p>new</p>");
        // Both fill the same empty line. The texts become two lines and don't run together in one.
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
        // The seed is fixed, so a failure comes back with the same texts on the next run.
        QRandomGenerator random(1);
        const auto render = [](const QList<QStringList>& lines) {
            QString html;
            for (const QStringList& line : lines)
                html += "<p>" + line.join(' ') + "</p>";
            return html;
        };
        // It counts on through all rounds, so no word is made twice: love1, lord2, word3, light4,
        // love5. The checks below rely on that.
        int number = 0;
        const auto word = [&] {
            return QString("%1%2").arg(QStringList{"light", "love", "lord", "word"}[++number % 4]).arg(number);
        };
        // Takes the lines by value, so both writers start from the same known text. The upper
        // bound is exclusive, which makes one to three steps.
        const auto change = [&](QList<QStringList> lines) {
            for (int steps = random.bounded(1, 4); steps > 0; --steps) {
                const int line = random.bounded(int(lines.size()));
                const int at = random.bounded(int(lines[line].size()));
                switch (random.bounded(4)) {
                case 0:
                    lines.insert(line, {word(), word()});
                    break;
                case 1:
                    // The last line and the last word of a line are never taken out, because
                    // bounded() needs at least one to choose from.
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
            // A new word is wanted whoever wrote it, a known one only if both have kept it. From
            // "a b", theirs "a" and mine "a b c" make "a" and "c" wanted; "b" may stay or go.
            for (const QString& one : was + first + second)
                if (!wanted.contains(one) && (was.contains(one) ? first.contains(one) && second.contains(one) : true))
                    wanted += one;
            // Words that one has taken out may stay where the other has written at the same place.
            const QStringList found = wordsOf(joined);
            // A set drops repeated words, so equal sizes mean that none was doubled.
            QCOMPARE(QSet(found.begin(), found.end()).size(), found.size());
            for (const QString& one : wanted)
                QVERIFY2(found.contains(one), qPrintable(before + '\n' + theirs + '\n' + mine + '\n' + joined));
            QCOMPARE(joined.count("<p>"), joined.count("</p>"));
        }
    }

    /// They write, take out, undo and redo in lines or a list, and hear of each other now and then.
    void eachTakesBackHisOwnWords()
    {
        using Words = QSet<QString>;
        // One change that can be undone. Its words are kept beside the text so that `count` can
        // book them again in either direction.
        struct Step {
            QString html; ///< before it, or of one taken back, after it
            Words written, takenOut;
        };
        // `known` is the text as of this writer's last join, `text` what he has in front of him
        // now. The two lists are his undo and redo stacks, with the latest step at the end.
        struct Writer {
            QString known, text;
            QList<Step> done, takenBack;
        };
        const auto wordsOf = [](const QString& html) {
            static const QRegularExpression other("<[^>]*>|\\s");
            return html.split(other, Qt::SkipEmptyParts);
        };
        QRandomGenerator random(1);
        for (int time = 0; time < 400; ++time) {
            // Odd rounds use a list, even ones paragraphs. `tag` includes the closing bracket, so
            // it serves for both the opening and the closing tag.
            const QString start = time % 2 ? "<ul>" : "", end = time % 2 ? "</ul>" : "", tag = time % 2 ? "li>" : "p>";
            int number = 0;
            QMap<QString, int> written, takenOut; // how often now
            QMap<QString, QSet<int>> takers;      // what both have taken out may stay or go
            const auto write = [&](Words& words) { return *words.insert("w" + QString::number(++number)); };
            // `more` is 1 for a step that is done or redone and -1 for one that is undone. A word
            // vanishes when a step that took it out is done, or one that wrote it is undone; `who`
            // is then noted among its takers.
            const auto count = [&](const Step& step, int more, int who = 0) {
                for (const QString& word : step.written)
                    written[word] += more;
                for (const QString& word : step.takenOut)
                    takenOut[word] += more;
                for (const QString& word : more > 0 ? step.takenOut : step.written)
                    takers[word] += who;
            };
            // The starting text counts as a step of its own: three lines of eight words, w1 to
            // w24, each written once.
            Step first;
            QStringList lines{"", "", ""};
            for (QString& line : lines)
                for (int i = 0; i < 8; ++i)
                    line += write(first.written) + ' ';
            count(first, 1);
            const auto render = [&](const QStringList& lines) {
                return start + '<' + tag + lines.join("</" + tag + '<' + tag) + "</" + tag + end;
            };
            QString stored = render(lines);
            Writer writers[] = {{stored, stored, {}, {}}, {stored, stored, {}, {}}};
            QStringList all{stored};
            const auto store = [&](Writer& one) {
                // Here the writer's own text goes in as theirs and the stored one as mine.
                const QString joined = lm::joinTexts(one.known, one.text, stored);
                // The saved texts of his history get the same news from the other writer, with his
                // present text as the common ground. Otherwise his next undo would bring back a
                // text without the other's words. This has to happen before one.text is replaced
                // below.
                for (auto* const steps : {&one.done, &one.takenBack})
                    for (Step& step : *steps)
                        step.html = lm::joinTexts(one.text, joined, step.html);
                all += "stored: " + joined;
                one.text = one.known = stored = joined;
            };
            for (int i = 0; i < 8; ++i) {
                const int who = random.bounded(2);
                Writer& one = writers[who];
                // 0 undoes, 1 redoes, 2 writes a line, 3 takes one out, 4 takes out a word and 5
                // writes one.
                const int what = random.bounded(6);
                if (what < 2) {
                    auto &from = what == 0 ? one.done : one.takenBack, &to = what == 0 ? one.takenBack : one.done;
                    if (from.isEmpty())
                        continue;
                    Step step = from.takeLast();
                    count(step, what == 0 ? -1 : 1, who);
                    // The step gives its text away and keeps the present one, which is just what
                    // the opposite move will need.
                    std::swap(one.text, step.html);
                    to += step;
                } else {
                    Step step{one.text, {}, {}};
                    // Undoes `render`: the first cut is "<p>" or "<ul><li>", 3 or 8 characters,
                    // and the one at the end "</p>" or "</li></ul>", 4 or 10.
                    lines = one.text.mid(start.size() + 1 + tag.size()).split("</" + tag + '<' + tag);
                    lines.last().chop(2 + tag.size() + end.size());
                    const int line = random.bounded(int(lines.size()));
                    QStringList words = wordsOf(lines[line]);
                    // One more than the words there are, so that a word can also go behind the
                    // last one, or into an empty line.
                    const int at = random.bounded(int(words.size()) + 1);
                    if (what == 2)
                        lines.insert(line, write(step.written));
                    else if (what == 3 && lines.size() > 1)
                        for (const QString& word : wordsOf(lines.takeAt(line)))
                            step.takenOut += word;
                    else {
                        // Whatever can't be taken out becomes a word written instead: a place
                        // behind the last word, or the only line left.
                        if (what == 4 && at < words.size())
                            step.takenOut += words.takeAt(at);
                        else
                            words.insert(at, write(step.written));
                        lines[line] = words.join(' ');
                    }
                    count(step, 1, who);
                    one.done += step;
                    // A new change ends what could be redone, as in any editor.
                    one.takenBack.clear();
                    one.text = render(lines);
                }
                all += QString::number(who) + ": " + one.text;
                // Whoever stores need not be the one who has just written, so changes pile up on
                // both sides between joins.
                if (random.bounded(2))
                    store(writers[random.bounded(2)]);
            }
            // The first store brings in the changes of writer 0, the second adds those of writer
            // 1, and the third lets writer 0 hear of them.
            for (const int last : {0, 1, 0})
                store(writers[last]);
            const QStringList found = wordsOf(stored);
            // The comparison turns true into 1: a word that is written and not taken out stands
            // there exactly once, any other not at all. A word that both have made vanish at some
            // time isn't checked.
            for (const auto& [word, times] : written.asKeyValueRange())
                if (takers[word].size() < 2)
                    QVERIFY2(found.count(word) == (times > 0 && takenOut[word] == 0),
                             qPrintable(word + '\n' + all.join('\n')));
            QCOMPARE(stored.count('<' + tag), stored.count("</" + tag));
        }
    }

    /// Each sees every few letters what the other has written, and goes on behind his own.
    void whoWriteAtOnePlaceAtOnceEachHaveTheirSentence()
    {
        struct Writer {
            QString sentence, known, text;
            int written = 0;
        };
        // One start has words to write behind, the other only an empty line that both fill at
        // once.
        for (const char* const begun : {"<p>One.</p>", "<p><br></p>"}) {
            Writer writers[] = {{" Pablo: todas las cosas por él fueron hechas, y sin él nada", begun, begun},
                                {" Marta: en él estaba la vida, y la vida era la luz de todos", begun, begun}};
            QString stored = begun;
            // Twenty turns each are enough for the 59 letters of either sentence: the first grows
            // by 3 or 5 a turn, up to 80, and the second by 4 or 6, up to 100.
            for (int time = 0; time < 40; ++time) {
                Writer& one = writers[time % 2];
                const QString now = one.sentence.first(std::min(one.written + 3 + time % 4, int(one.sentence.size())));
                // Lengthening works only while what he wrote before still stands in one piece. If
                // a join had put the other's letters into it, nothing would be replaced and the
                // final check would fail.
                if (one.written > 0)
                    one.text.replace(one.sentence.first(one.written), now);
                else
                    one.text = QString(one.text).replace("<br>", "").replace("</p>", now + "</p>");
                one.written = int(now.size());
                // He hears of the other only here, on his own turn. The second writer thus begins
                // on the untouched start although the first has already stored some letters.
                one.text = one.known = stored = lm::joinTexts(one.known, one.text, stored);
            }
            for (const Writer& one : writers)
                QVERIFY2(stored.contains(one.sentence), qPrintable(stored));
        }
    }
};

QTEST_GUILESS_MAIN(JoinTextsTest)
#include "JoinTextsTest.moc"
