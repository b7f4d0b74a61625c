#include "ReadingDesk.h"

#include "locations/BookLocation.h"
#include "shell/CommandIds.h"
#include "userdata/NotesManager.h"
#include "views/BookDoc.h"
#include "views/HtmlEditorPane.h"
#include "views/QuickFind.h"

#include <QClipboard>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <QTest>

/// Words are typed as fast as the program takes them, while the reader goes from verse to verse and from window to
/// window, and pages are slow. In the end each word stands where the reader saw his caret, once, in its order.
///
///     LM_SEED=7 LM_STEPS=5000 build/release/tests/views-WritingTest
class WritingTest : public DeskTest
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        DeskTest::initTestCase();
        LM::CLMGlobalObjects& services = LM::CLMGlobalObjects::Instance();
        services.m_notes = std::make_shared<lmnotes::CNotesManager>(*services.m_annotations);
    }

    void everyWordIsKeptWhereItWasWritten()
    {
        const auto number = [](const char* name, int otherwise) {
            return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : otherwise;
        };
        m_chance.seed(number("LM_SEED", 1));
        const int steps = number("LM_STEPS", 400);
        for (int step = 0; step < steps; ++step) {
            takeStep();
            if (QTest::currentTestFailed())
                return;
        }
        QVERIFY(m_program->documents().closeAll());
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        for (const auto& [section, written] : m_written) {
            const auto note = notes().GetSectionNotesAt(CLMBookLocation(kingJames, section));
            const QString stored = note ? textOf(note->GetText()) : QString();
            QVERIFY2(stored == written, qPrintable(tellDifference(section, stored, written)));
        }
    }

private:
    static CLMAnnotationStore& notes() { return *LM::services().m_annotations; }

    static QString textOf(const std::string& html)
    {
        static const QRegularExpression tags("<[^>]*>|&nbsp;|\\s");
        return QString::fromStdString(html).remove(tags);
    }

    QString tellDifference(std::int32_t section, const QString& stored, const QString& written) const
    {
        const auto at = std::ranges::mismatch(stored, written).in2 - written.begin();
        const qsizetype word = written.lastIndexOf(',', std::max<qsizetype>(0, at - 1)) + 1;
        const QString step =
            QString("%1:%2").arg(section % 100).arg(written.mid(word, written.indexOf(',', word) + 1 - word));
        return QString("section %1: \"…%2\" is stored, not \"…%3\", after %4")
            .arg(section)
            .arg(stored.mid(word, 60), written.mid(word, 60),
                 m_steps.mid(std::max<qsizetype>(0, m_steps.indexOf(step) - 15), 30).join(' '));
    }

    int chance(int below) { return m_chance.bounded(below); }

    std::vector<CLMBookDoc*> windows() const
    {
        std::vector<CLMBookDoc*> all;
        for (CLMDocBase* const document : m_program->documents().all())
            all.push_back(dynamic_cast<CLMBookDoc*>(document));
        return all;
    }

    CLMHtmlEditorPane* paneWithKeys() const
    {
        for (const CLMBookDoc* const window : windows())
            if (auto* const pane = FindDocView<CLMHtmlEditorPane>(window); pane && pane->GetPage()->hasFocus())
                return pane;
        return nullptr;
    }

    static void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {})
    {
        if (QWidget* const focused = QApplication::focusWidget())
            QTest::keyClick(focused, key, modifiers);
    }

    QString nextWord()
    {
        QString word;
        for (int rest = ++m_words; rest > 0; rest /= 26)
            word += QChar('a' + rest % 26);
        return word + ',';
    }

    void write(bool isPasted)
    {
        const CLMHtmlEditorPane* const pane = paneWithKeys();
        if (!pane)
            return press(Qt::Key_F4);
        const std::int32_t section = pane->GetLocation()->GetSection();
        const QString word = nextWord();
        m_steps += QString::number(section % 100) + ':' + word;
        m_written[section] += word;
        if (isPasted) {
            QApplication::clipboard()->setText(word);
            press(Qt::Key_V, Qt::ControlModifier);
            pane->GetEditor()->Save(); // the page reads the clipboard when it gets there
        } else {
            for (const QChar letter : word)
                QTest::keyClick(QApplication::focusWidget(), letter.toLatin1());
        }
    }

    void takeStep()
    {
        std::vector<CLMBookDoc*> open = windows();
        if (open.empty()) {
            m_program->open(kingJames);
            return;
        }
        CLMBookDoc* const window = open[chance(int(open.size()))];
        CLMHtmlEditorPane* const pane = FindDocView<CLMHtmlEditorPane>(window);
        switch (chance(24)) {
        case 0:
        case 1: {
            const QString verse = QString("John 3:%1").arg(16 + chance(3));
            m_steps += verse;
            QuickFind(verse);
            break;
        }
        case 2:
        case 3:
            m_steps += "F4";
            press(Qt::Key_F4);
            break;
        case 4:
            m_steps += "save";
            press(Qt::Key_S, Qt::ControlModifier);
            break;
        case 5:
        case 6:
            m_steps += QString("window%1").arg(std::ranges::find(open, window) - open.begin());
            m_program->documents().activate(window);
            (pane && pane->isVisible() ? static_cast<QWidget*>(pane) : window->GetMainView())->setFocus();
            break;
        case 7:
            m_steps += QString("busy%1").arg(std::ranges::find(open, window) - open.begin());
            if (pane)
                pane->GetPage()->page()->runJavaScript(
                    QString("{const end = performance.now() + %1; while (performance.now() < end);}").arg(chance(200)));
            break;
        case 8:
            m_steps += "wait";
            QTest::qWait(chance(chance(2) ? 20 : 400));
            break;
        case 9:
            if (open.size() < 2) {
                m_steps += "open";
                auto* const other = m_program->documents().open(window->GetPathName());
                m_program->dockView(other);
            } else if (chance(4) == 0) {
                m_steps += "close";
                QVERIFY(m_program->documents().close(window));
            }
            break;
        case 10:
            m_steps += "paste";
            write(true);
            break;
        default:
            write(false);
        }
    }

    QRandomGenerator m_chance;
    int m_words = 0;
    std::map<std::int32_t, QString> m_written; ///< by the section
    QStringList m_steps;
};

int main(int argc, char** argv)
{
    return runTest<WritingTest>(argc, argv);
}
#include "WritingTest.moc"
