/*
 * Plays a writer against TextHistory and checks which of his texts undo and redo can still reach.
 * Page acts as the editor: m_engine holds the texts since he came, m_versions those from the
 * history, and each write, undo and redo is also reported to the history. comeBack() drops the
 * engine's texts and rebuilds m_versions from the history, so what is reachable afterwards is what
 * TextHistory kept. Two tests follow fixed paths, the last one random paths from fixed seeds.
 */
#include "web/TextHistory.h"

#include <QRandomGenerator>
#include <QTest>

using lm::TextHistory;

namespace
{

/// A page in which somebody writes. Its engine can undo what was done since he came; the rest it has from the history.
class Page
{
public:
    explicit Page(const QString& begun)
        : m_text(begun)
    {
        comeBack();
    }

    const QString& text() const { return m_text; }

    void write(const QString& text)
    {
        // The history gets the old text before m_text changes; undo() and redo() keep the same
        // order.
        m_history.keep({.html = m_text});
        m_engine.resize(m_at + 1);
        m_engine += text;
        ++m_at;
        // Writing cuts off what lay ahead in both lists. So once the engine holds more than one
        // text, m_version is the last version, and redo() never has to choose between two futures.
        m_versions.resize(m_version + 1);
        m_text = text;
        m_history.goOn(text);
    }

    bool undo()
    {
        if (m_at == 0 && m_version == 0)
            return false;
        m_history.keep({.html = m_text});
        if (m_at > 0) {
            m_text = m_engine[--m_at];
        } else {
            m_versions[m_version] = m_text;
            // show() will empty the engine, so its later texts move behind the current version
            // first. With versions A, B and engine B, C, an undo at B makes the versions A, B, C
            // and shows A; redo can then still get to B and C.
            if (m_engine.size() > 1)
                m_versions = m_versions.first(m_version + 1) + m_engine.sliced(1);
            show(m_version - 1);
        }
        m_history.undo(m_text);
        return true;
    }

    bool redo()
    {
        if (m_at + 1 == m_engine.size() && m_version + 1 == m_versions.size())
            return false;
        m_history.keep({.html = m_text});
        if (m_at + 1 < m_engine.size()) {
            m_text = m_engine[++m_at];
        } else {
            m_versions[m_version] = m_text;
            show(m_version + 1);
        }
        m_history.redo(m_text);
        return true;
    }

    /// After a look at another text.
    void comeBack()
    {
        m_history.keep({.html = m_text});
        m_history.leave();
        m_versions.clear();
        for (const TextHistory::State& state : m_history.before())
            m_versions += state.html;
        // The last state of before() is taken as the text on show, so before() must not be empty
        // here.
        m_version = m_versions.size() - 1;
        for (const TextHistory::State& state : m_history.ahead())
            m_versions += state.html;
        show(m_version);
    }

    /// All that he gets to by "Undo" and "Redo".
    QStringList reachable() const
    {
        QStringList all{m_text};
        // Each direction starts from a fresh copy, so the page itself stays where it is. The list
        // has the current text first, then the undo steps and then the redo steps, nearest first.
        for (bool (Page::*const step)() : {&Page::undo, &Page::redo})
            for (Page page = *this; (page.*step)();)
                all += page.text();
        return all;
    }

private:
    void show(qsizetype version)
    {
        m_version = version;
        m_text = m_versions[version];
        m_engine = {m_text};
        m_at = 0;
    }

    TextHistory m_history;
    QString m_text;
    QStringList m_engine;
    qsizetype m_at = 0;
    QStringList m_versions;
    qsizetype m_version = 0;
};

} // namespace

class TextHistoryTest : public QObject
{
    Q_OBJECT

private slots:
    // The passage is undone and written over within one visit, so it must be gone after the
    // return.
    void whatWasPastedByMistakeStaysAway()
    {
        Page page("Short.");
        page.write("Short. A long passage that somebody pastes by mistake.");
        page.undo();
        page.write("Short. More.");
        page.comeBack();
        QCOMPARE(page.reachable(), QStringList({"Short. More.", "Short."}));
    }

    // Here he looks elsewhere between writing and undoing, and that makes the difference: the
    // sermon must survive although "Peace. x" was written over it.
    void oneUndoTooManyLosesNothing()
    {
        Page page("Peace.");
        const QString sermon = "Peace. He is our peace, who hath made both one.";
        page.write(sermon);
        page.comeBack();
        page.undo();
        page.write("Peace. x");
        page.comeBack();
        QVERIFY(page.reachable().contains(sermon));
    }

    /// However carelessly he writes, goes back and forth, and looks elsewhere.
    void whatHeLeftIsWithinReach_data()
    {
        QTest::addColumn<int>("seed");
        for (int seed = 0; seed < 500; ++seed)
            QTest::addRow("%d", seed) << seed;
    }
    void whatHeLeftIsWithinReach()
    {
        QFETCH(int, seed);
        QRandomGenerator random(seed);
        int words = 0;
        // The counter runs on through the whole test, so no word comes twice and a text found
        // again is really the old one.
        const auto write = [&](int count) {
            QString text;
            for (; count > 0; --count)
                text += QStringLiteral(" word%1").arg(++words);
            return text;
        };
        Page page("Begun" + write(3));
        QStringList left, steps;
        QString last;     // what he has written last, since he looked elsewhere
        int undone = 0;   // steps since then
        QStringList gone; // what he has taken back at once, and written something else
        const auto goOn = [&](const char* step, const QString& text) {
            steps += step;
            // Only a text undone by exactly one step counts as taken back. The size check leaves
            // out "x", which may be written again, and the empty value after a look elsewhere,
            // when undone is not reset.
            if (undone == 1 && last.size() > 1)
                gone += last;
            undone = 0;
            page.write(last = text);
        };
        for (int step = 0; step < 30; ++step) {
            switch (random.bounded(8)) {
            case 0:
            case 1:
                goOn("word", page.text() + write(1));
                break;
            case 2:
                goOn("passage", page.text() + write(12));
                break;
            case 3:
                goOn("all", "x");
                break;
            case 4:
            case 5:
                for (int often = 1 + int(random.bounded(3)); often > 0 && page.undo(); --often, ++undone)
                    steps += "undo";
                break;
            case 6:
                if (page.redo()) {
                    steps += "redo";
                    --undone;
                }
                break;
            default:
                steps += "look elsewhere";
                if (page.text().size() > 30) // less is soon written again
                    left += page.text();
                page.comeBack();
                last.clear();
            }
            // Going back to the very first text and forward by as many steps must end at the same
            // text. A copy does the walking, so the random path is not disturbed.
            Page other = page;
            int back = 0;
            while (other.undo())
                ++back;
            while (back-- > 0)
                QVERIFY(other.redo());
            QVERIFY2(other.text() == page.text(), qPrintable(steps.join(", ")));
            other = page;
            other.comeBack();
            const QStringList reachable = other.reachable();
            for (const QString& text : gone)
                QVERIFY2(!reachable.contains(text), qPrintable(steps.join(", ") + ": " + text));
            for (const QString& text : left) {
                const QStringList all = text.split(u' ');
                const auto hasSome = [&all](const QString& other) { // a part that he took back himself is forgotten
                    // A third of the words is enough: of 12 words, 4 must occur in one reachable
                    // text, as 4 * 3 >= 12.
                    return std::ranges::count_if(all, [&other](const QString& word) { return other.contains(word); }) *
                               3 >=
                           all.size();
                };
                QVERIFY2(std::ranges::any_of(reachable, hasSome), qPrintable(steps.join(", ") + ": " + text));
            }
        }
    }
};

QTEST_GUILESS_MAIN(TextHistoryTest)
#include "TextHistoryTest.moc"
