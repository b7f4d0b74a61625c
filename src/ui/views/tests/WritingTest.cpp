/*
 * Drives the running program through a random walk and checks that no written word is lost,
 * doubled or moved. Each step draws one action: type, paste, undo, change window, keep a page busy
 * or kill its process. Before a word is written, the place that has the focus is looked up, and
 * the word is added to the text expected there. When the walk is over, all windows are closed, the
 * book is opened afresh, and the stored text of each place is compared with the expected one. A
 * log of the steps serves the failure message.
 */
#include "ReadingDesk.h"

#include "books/user/UserBook.h"
#include "books/user/UserBookManager.h"
#include "books/user/UserBookStructure.h"
#include "kit/SlippedKeys.h"
#include "locations/BookLocation.h"
#include "search/SearchStore.h"
#include "shell/CommandIds.h"
#include "userdata/NotesManager.h"
#include "views/HtmlEditorPane.h"
#include "views/QuickFind.h"
#include "views/UserBookDoc.h"

#include <QClipboard>
#include <QElapsedTimer>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <QSignalSpy>
#include <QTest>

#include <csignal>

/// Words are typed as fast as the program takes them, in notes and in a book of the reader's own, while he goes from
/// verse to verse and from window to window, and pages are slow or die. In the end each word stands where the reader
/// saw his caret, once, in its order.
///
///     LM_SEED=7 LM_STEPS=5000 build/release/tests/views-WritingTest
class WritingTest : public DeskTest
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        // The base class has to run first: the lines below dereference the annotations, the book
        // factory and the searches of the services.
        DeskTest::initTestCase();
        LM::CLMGlobalObjects& services = LM::CLMGlobalObjects::Instance();
        services.m_notes = std::make_shared<lmnotes::CNotesManager>(*services.m_annotations);
        // Registered under the same file name that ownPath() ends in, and before a window opens
        // that path.
        services.m_bookFactory->AddKind("KD4.udf",
                                        [&runs = *services.m_searches] { return std::make_shared<CLMUserBook>(runs); });
        LMUserBook::CSummaryInfo header(m_folder.path());
        header.SetBookId(ownBook);
        header.SetBookName("Mine");
        header.SetUserBookType(LMUserBook::Organisation::Verses);
        LMUserBook::CreateUserBook(header);
        CLMUserBook book(*services.m_searches);
        book.Open(CLMLibraryLocation(ownPath()));
        const auto structure = book.GetUserBookStructure();
        const std::int32_t chapter = *structure->FindKey(CLMBookReference(BCV(43, 3, 0)), true);
        // The same three verses that takeStep() goes to: 16 + chance(3) gives 16, 17 or 18.
        for (const std::uint8_t verse : {16, 17, 18})
            QVERIFY(structure->AddItem(chapter, QString::number(verse), CLMBookReference(BCV(43, 3, verse))));
    }

    void everyWordIsKeptWhereItWasWritten()
    {
        // A variable that is set but holds no number counts as 0, so LM_STEPS=many would take no
        // step at all.
        const auto number = [](const char* name, int otherwise) {
            return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : otherwise;
        };
        m_chance.seed(number("LM_SEED", 1));
        const int steps = number("LM_STEPS", 300);
        for (int step = 0; step < steps; ++step) {
            takeStep();
            // A failed QVERIFY inside takeStep() leaves only that function. Without this question
            // the walk would go on after the failure and bury its cause under later steps.
            if (QTest::currentTestFailed())
                return;
        }
        QVERIFY(m_program->documents().closeAll());
        // Whatever was handed to deleteLater() is destroyed now and not at some later turn of the
        // event loop, so that what it does at its end is done before the book is opened again.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        CLMUserBook book(*LM::services().m_searches);
        book.Open(CLMLibraryLocation(ownPath()));
        // Only places that got at least one lasting word are in the map; the others aren't looked
        // at.
        for (const auto& [place, written] : m_written) {
            const CLMBookLocation section(place.book, place.section);
            const auto note = LM::services().m_annotations->GetSectionNotesAt(section);
            // A note that doesn't exist is read as empty text, so a lost note fails with the
            // message below.
            const QString stored = textOf(!place.isNote ? book.GetContent(section, {})->ToString()
                                          : note        ? note->GetText()
                                                        : "");
            QVERIFY2(stored == written, qPrintable(tellDifference(place, stored, written)));
        }
    }

private:
    static constexpr int patience = 60000; ///< the machine may be busy with other tests
    static constexpr lm::BookId ownBook{0xFF0001};
    QString ownPath() const { return m_folder.filePath("KD4.udf"); }

    struct Place {
        bool isNote;
        lm::BookId book;
        std::int32_t section;
        // Lets Place be the key of m_written: ordered by isNote, then book, then section.
        auto operator<=>(const Place&) const = default;
        // A short name for the log: a note at section 316 is "note16". Sections whose numbers
        // differ by a multiple of 100 share a name, which matters to messages only.
        QString name() const { return (isNote ? "note" : "own") + QString::number(section % 100); }
    };
    /// Where the reader's letters go.
    struct Caret {
        Place place;
        lm::HtmlEditor* editor;
    };

    static QString textOf(const std::string& html)
    {
        // The test's words consist of letters and commas, so tags and spaces can go without loss:
        // "<p>b, c,&nbsp;</p>" becomes "b,c,". How the editor wraps the words isn't compared, only
        // their letters and order.
        static const QRegularExpression tags("<[^>]*>|&nbsp;|\\s");
        return QString::fromStdString(html).remove(tags);
    }

    QString tellDifference(const Place& place, const QString& stored, const QString& written) const
    {
        const auto at = std::ranges::mismatch(stored, written).in2 - written.begin();
        // Goes back from the first difference to the beginning of its word. With "b,c,d," written
        // and "b,d," stored, they differ at 2, the last comma before that is at 1, and the word
        // begins at 2. Without a comma before it, -1 + 1 gives the beginning of the text.
        const qsizetype word = written.lastIndexOf(',', std::max<qsizetype>(0, at - 1)) + 1;
        // Looks in the log for the step that wrote the word of this text at that position, and
        // shows up to 30 steps from 15 before it. If there is no such step, the walk's first steps
        // are shown.
        const auto stepsAround = [&](const QString& text) {
            const QString step = place.name() + ':' + text.mid(word, text.indexOf(',', word) + 1 - word);
            return m_steps.mid(std::max<qsizetype>(0, m_steps.indexOf(step) - 15), 30).join(' ');
        };
        return QString("%1: \"…%2\" is stored, not \"…%3\", after %4; and %5")
            .arg(place.name(), stored.mid(word, 60), written.mid(word, 60), stepsAround(written), stepsAround(stored));
    }

    // From 0 to below - 1. Each draw moves the generator on, so one more or one less changes the
    // whole walk that a seed stands for.
    int chance(int below) { return m_chance.bounded(below); }

    std::vector<CLMBookDoc*> windows() const
    {
        // Callers use these pointers unchecked, which holds as long as each open document is a
        // CLMBookDoc.
        std::vector<CLMBookDoc*> all;
        for (CLMDocBase* const document : m_program->documents().all())
            all.push_back(dynamic_cast<CLMBookDoc*>(document));
        return all;
    }

    std::vector<lm::HtmlEditor*> editors() const
    {
        std::vector<lm::HtmlEditor*> all;
        for (const CLMBookDoc* const window : windows())
            for (auto* const editor : window->GetMainView()->findChildren<lm::HtmlEditor*>())
                all.push_back(editor);
        return all;
    }

    std::optional<Caret> findCaret() const
    {
        for (CLMBookDoc* const window : windows()) {
            // The notes of a window come first. Their place is the location that the pane shows
            // now, so it has to be asked before each word and can't be kept.
            if (auto* const pane = FindDocView<CLMHtmlEditorPane>(window); pane && pane->GetPage()->hasFocus())
                return Caret{{true, pane->GetLocation()->GetBookId(), pane->GetLocation()->GetSection()},
                             pane->GetEditor()};
            auto* const page = FindDocView<CLMView>(window);
            // A page can have the focus while it is only read; it takes letters only while it is
            // edited. Its editor is a sibling of the page, hence the search among the direct
            // children of their parent.
            if (page->hasFocus() && isWritten(*window))
                return Caret{{false, ownBook, page->GetSection()},
                             page->parentWidget()->findChild<lm::HtmlEditor*>({}, Qt::FindDirectChildrenOnly)};
        }
        return {};
    }

    static bool isWritten(const CLMBookDoc& window)
    {
        const auto command = window.GetCommands().find(lm::editItemCommand);
        // A command that is missing, or has nothing to tell whether it is checked, counts as not
        // being edited.
        return command != window.GetCommands().end() && command->second.isChecked && command->second.isChecked();
    }

    static void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {})
    {
        if (QWidget* const focused = QApplication::focusWidget())
            QTest::keyClick(focused, key, modifiers);
    }

    QString nextWord()
    {
        QString word;
        // The counter in base 26, lowest digit first, with a for 0: 1 is "b,", 26 is "ab,", 27 is
        // "bb,". As it grows with each word, no two are alike, and a doubled or displaced word can
        // be told from its neighbours. The comma marks the end, since textOf() removes spaces.
        for (int rest = ++m_words; rest > 0; rest /= 26)
            word += QChar('a' + rest % 26);
        return word + ',';
    }

    enum class Way { typed, pasted, undone, redone };
    void write(Way way)
    {
        const std::optional<Caret> caret = findCaret();
        // Nowhere to write: the key takes the place of the word, which is neither counted nor
        // expected.
        if (!caret)
            return press(Qt::Key_F4);
        if (lm::SlippedKeys::hasLostText()) // behind a closed window he chooses where he writes
            QTest::mouseClick(static_cast<QWidget*>(m_program.get()), Qt::LeftButton);
        const QString word = nextWord();
        m_steps += caret->place.name() + ':' + word;
        if (way == Way::typed) {
            // The focus is asked for at each letter, since the one before may have moved it. The
            // word is expected at the place found above all the same.
            for (const QChar letter : word)
                QTest::keyClick(QApplication::focusWidget(), letter.toLatin1());
        } else {
            QApplication::clipboard()->setText(word);
            press(Qt::Key_V, Qt::ControlModifier);
            // Undone and redone words are both pasted first and then taken back; the redone one is
            // brought back after that.
            if (way != Way::pasted)
                press(Qt::Key_Z, Qt::ControlModifier);
            if (way == Way::redone)
                press(Qt::Key_Z, Qt::ControlModifier | Qt::ShiftModifier);
            // The page reads the clipboard when it gets there.
            QTRY_VERIFY_WITH_TIMEOUT(caret->editor->Save(), patience);
        }
        // An undone word must leave no trace, so it isn't expected anywhere, though the log has
        // it.
        if (way != Way::undone)
            m_written[caret->place] += word;
    }

    /// What the page had told outlives it.
    void endProcess(const CLMHtmlView& view)
    {
        constexpr int often = 6000; // pages that die more often aren't loaded again
        const qint64 process = view.page()->renderProcessPid();
        // No process yet, or the last one was ended less than six seconds ago. Before the first
        // end the timer isn't valid, and nothing holds it back.
        if (process == 0 || (m_sinceEnd.isValid() && !m_sinceEnd.hasExpired(often)))
            return;
        m_steps += "end";
        // Every editor is saved, not only that of this page, because pages can share a process and
        // would die together.
        for (lm::HtmlEditor* const editor : editors())
            QTRY_VERIFY_WITH_TIMEOUT(editor->Save(), patience);
        // The spy has to listen before the process is killed, or the signal could be missed.
        QSignalSpy ended(view.page(), &QWebEnginePage::renderProcessTerminated);
        ::kill(pid_t(process), SIGKILL);
        QTRY_VERIFY(!ended.empty());
        m_sinceEnd.start();
    }

    void takeStep()
    {
        std::vector<CLMBookDoc*> open = windows();
        // At the beginning, or when the last window has been closed, a step only opens a Bible.
        if (open.empty()) {
            m_program->open(kingJames);
            return;
        }
        const int number = chance(int(open.size()));
        CLMBookDoc* const window = open[number];
        CLMHtmlEditorPane* const pane = FindDocView<CLMHtmlEditorPane>(window);
        // Logs the step with the window's position in the list at this moment; after a window is
        // closed, the same number may mean another.
        const auto tell = [&](const char* step) { m_steps += step + QString::number(number); };
        // Cases 0 to 15 have their own actions; the other 14 of 30 type a word, so that nearly
        // half of the steps write.
        switch (chance(30)) {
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
            tell("window");
            m_program->documents().activate(window);
            (pane && pane->isVisible() ? static_cast<QWidget*>(pane) : window->GetMainView())->setFocus();
            break;
        case 7: {
            tell("busy");
            const CLMHtmlView* const page = pane && chance(2) ? pane->GetPage() : FindDocView<CLMView>(window);
            // The script keeps the page from handling keys for up to 199 ms. The call itself
            // doesn't wait for it, so the next steps already meet a busy page.
            page->page()->runJavaScript(
                QString("{const end = performance.now() + %1; while (performance.now() < end);}").arg(chance(200)));
            break;
        }
        case 8:
            m_steps += "wait";
            // Here the event loop runs for a while, half of the time under 20 ms and otherwise
            // under 400, so pages catch up to a different extent.
            QTest::qWait(chance(chance(2) ? 20 : 400));
            break;
        case 9:
            // Windows are opened up to four; from then on one is closed in a quarter of these
            // draws.
            if (open.size() < 4) {
                m_steps += "open";
                auto* const other = m_program->documents().open(chance(2) ? ownPath() : window->GetPathName());
                m_program->dockView(other);
            } else if (chance(4) == 0) {
                tell("close");
                QVERIFY(m_program->documents().close(window));
            }
            break;
        case 10:
            m_steps += "paste";
            write(Way::pasted);
            break;
        case 11:
            m_steps += "undo";
            write(chance(2) ? Way::undone : Way::redone);
            break;
        case 12:
        case 13:
            // Does nothing, and logs nothing, where the window has no such command or it is
            // disabled.
            if (const auto edit = window->GetCommands().find(lm::editItemCommand);
                edit != window->GetCommands().end() && edit->second.isEnabled()) {
                tell("edit");
                m_program->documents().activate(window);
                edit->second.run();
            }
            break;
        case 14:
            tell("float");
            if (chance(2))
                m_program->floatView(window);
            else
                m_program->dockView(window);
            break;
        case 15:
            endProcess(pane && chance(2) ? *pane->GetPage() : *FindDocView<CLMView>(window));
            break;
        default:
            write(Way::typed);
        }
    }

    QTemporaryDir m_folder;
    QRandomGenerator m_chance;
    // Runs since the last process was ended; invalid before that.
    QElapsedTimer m_sinceEnd;
    int m_words = 0;
    // What each place should hold: its words in the order of writing, with their commas and
    // without spaces, as textOf() gives them.
    std::map<Place, QString> m_written;
    QStringList m_steps;
};

int main(int argc, char** argv)
{
    return runTest<WritingTest>(argc, argv);
}
#include "WritingTest.moc"
