/*
 * Checks that answers to workbooks are stored, found again and kept apart while the workbook files
 * are renamed, copied, edited, cut short or opened in a window. The tests typically write or pick
 * a .wbk file, store a list of answers for it, change something and compare what is then read
 * back. That list runs parallel to the questions, with an empty string where nothing was answered.
 * Answers live in the user archive and outlast the temporary folders, so tests that need a fresh
 * start under a fixed file name call forgetLastRun first. The window tests go through OpenWorkbook
 * and look at the same store.
 */
#include "studytools/WorkbookDialogs.h"

#include "base/SafeFile.h"
#include "base/tests/FullDisk.h"
#include "core/AppPaths.h"
#include "core/UserArchive.h"

#include <QRandomGenerator>
#include <QTextEdit>
#include <QtTest>

#include <set>

// Answers stored by an earlier run would otherwise be found again and break checks that expect an
// empty one. Callers pass a pattern such as "lesson*.xml", so that entries whose names go on after
// the workbook's own name are removed too.
static void forgetLastRun(const QString& answers)
{
    for (const std::string& entry :
         FindUserArchiveEntries(MakeUserArchiveName(CLMAppPaths::GetAnswersFolder(), answers)))
        RemoveUserArchiveEntry(entry);
}

// Qt Test runs the private slots in the order of their declaration and calls a slot ending in
// _data first to get the rows for its namesake. A failed QVERIFY or QCOMPARE returns from the
// function it stands in, so whatever must be put back in any case needs a scope guard or a
// destructor.
class WorkbookTest : public QObject
{
    Q_OBJECT

private slots:
    void answersAreKept()
    {
        const auto workbooks = lm::listWorkbooks();
        // Two are needed so that front and back are different files: the second is used below to
        // see that an answer doesn't turn up in the wrong workbook.
        QVERIFY(workbooks.size() >= 2);
        std::vector<QString> answers = lm::readAnswers(workbooks.front());
        QCOMPARE(answers.size(), workbooks.front().questions.size());
        // Letters outside Latin, markup characters and a line break must all come back unchanged
        // from the XML in which answers are stored.
        answers[1] = "Ἐν ἀρχῇ <b> & two\nlines";
        QVERIFY(lm::writeAnswers(workbooks.front(), answers));
        QCOMPARE(lm::readAnswers(workbooks.front()), answers);
        QCOMPARE(lm::readAnswers(workbooks.back())[1], "");

        // Storing answers for a workbook that lacks its last question must not cut the stored
        // list: the whole workbook still gets the same answers afterwards.
        lm::Workbook shortened = workbooks.front();
        shortened.questions.pop_back();
        QVERIFY(lm::writeAnswers(shortened, lm::readAnswers(shortened)));
        QCOMPARE(lm::readAnswers(workbooks.front()), answers);
    }

    // Both files have the same name, title and question and differ just in their folder, so only
    // the place can tell their answers apart.
    void workbooksOfOneNameHaveAnswersOfTheirOwn()
    {
        forgetLastRun("lesson*.xml");
        QTemporaryDir folder;
        const auto make = [&](const char* place) {
            const QString path = folder.filePath(place) + "/lesson.wbk";
            lm::writeFile(path, "<Workbook Title='Lesson'><Question>Why?</Question></Workbook>");
            return lm::readWorkbook(path);
        };
        const lm::Workbook one = make("one"), other = make("other");
        // An entry named after the file alone, put there by hand, serves a workbook that has no
        // answers of its own yet. Storing "mine" for the first must neither overwrite it nor hide
        // it from the second, which still reads "old" until "yours" is stored.
        const std::string entry = MakeUserArchiveName(CLMAppPaths::GetAnswersFolder(), "lesson.xml");
        QVERIFY(WriteUserArchiveEntry(entry, "<Answers><Answer><count>1</count><item>old</item></Answer></Answers>"));
        QVERIFY(lm::writeAnswers(one, {"mine"}));
        QCOMPARE(lm::readAnswers(other)[0], "old");
        QVERIFY(lm::writeAnswers(other, {"yours"}));
        QCOMPARE(lm::readAnswers(one)[0], "mine");
        QCOMPARE(lm::readAnswers(other)[0], "yours");

        // After the folder is renamed nothing is left at the old path, so the workbook at the new
        // one is taken for the same and keeps "mine", not "yours" from the file that stayed.
        QVERIFY(QDir(folder.path()).rename("one", "moved"));
        QCOMPARE(lm::readAnswers(make("moved"))[0], "mine");
    }

    // Follows one workbook through class.wbk, class 2027.wbk and back to class.wbk. Its answers
    // may follow it to a new name only once the file of the old name is gone, and only if the
    // title fits as well.
    void answersStayWithAFileThatGetsAnotherName()
    {
        forgetLastRun("class*.xml");
        QTemporaryDir folder;
        const auto read = [&](const char* name) { return lm::readWorkbook(folder.filePath(name)); };
        const auto make = [&](const char* name, const char* title) {
            lm::writeFile(folder.filePath(name), QByteArray("<Workbook Title='") + title +
                                                     "'><Question>Who?</Question><Question>Why?</Question></Workbook>");
            return read(name);
        };
        const auto rename = [&](const char* from, const char* to) { return QDir(folder.path()).rename(from, to); };
        QVERIFY(lm::writeAnswers(make("class.wbk", "Mark"), {"a", "b"}));
        QCOMPARE(lm::readAnswers(make("class copy.wbk", "Mark"))[0], ""); // the other one is still there
        QVERIFY(QFile::remove(folder.filePath("class copy.wbk")));
        // From here no class.wbk exists, so its answers are free to be claimed. The Luke workbook
        // has the same questions but another title and must get none of them, although it is read
        // first.
        QVERIFY(rename("class.wbk", "class 2027.wbk"));
        QCOMPARE(lm::readAnswers(make("class luke.wbk", "Luke"))[0], "");
        QCOMPARE(lm::readAnswers(read("class 2027.wbk")), (std::vector<QString>{"a", "b"}));
        QVERIFY(lm::writeAnswers(read("class 2027.wbk"), {"a", "later"}));
        QCOMPARE(lm::readAnswers(read("class 2027.wbk")), (std::vector<QString>{"a", "later"}));
        // The first name may still have "a", "b" stored under it. The newer "later" has to win
        // when the file returns to that name.
        QVERIFY(rename("class 2027.wbk", "class.wbk"));
        QCOMPARE(lm::readAnswers(read("class.wbk")), (std::vector<QString>{"a", "later"}));
    }

    // An emptied answer counts as an answer given: the copy that stores "" must go on reading ""
    // and not fall back to the "a" of the file it was copied from.
    void whoBeginsAnewInACopyLosesNoAnswers()
    {
        forgetLastRun("class*.xml");
        const QByteArray before = qgetenv("LANTERNIST_SHARED");
        // Runs also when a check fails and returns early, so that later tests don't work in a
        // folder that is gone. A null array means the variable wasn't set, which differs from one
        // set to an empty value.
        const auto restore = qScopeGuard(
            [&before] { before.isNull() ? qunsetenv("LANTERNIST_SHARED") : qputenv("LANTERNIST_SHARED", before); });
        QTemporaryDir shared;
        qputenv("LANTERNIST_SHARED", QFile::encodeName(shared.path()));
        const QDir folder(CLMAppPaths().GetWorkbooksFolder());
        const auto read = [&](const char* name) { return lm::readWorkbook(folder.filePath(name)); };
        lm::writeFile(folder.filePath("class.wbk"), "<Workbook Title='Mark'><Question>Who?</Question></Workbook>");
        QVERIFY(lm::writeAnswers(read("class.wbk"), {"a"}));
        // The answer "a" was stored under class.wbk, which now is gone, while two files with the
        // same content could both lay claim to it.
        QVERIFY(QFile::rename(folder.filePath("class.wbk"), folder.filePath("class 2026.wbk")));
        QVERIFY(QFile::copy(folder.filePath("class 2026.wbk"), folder.filePath("class 2027.wbk")));
        QVERIFY(lm::writeAnswers(read("class 2027.wbk"), {""}));
        QCOMPARE(lm::readAnswers(read("class 2026.wbk"))[0], "a");
        QCOMPARE(lm::readAnswers(read("class 2027.wbk"))[0], "");
        // The last answers are those of the file's last name.
        QVERIFY(lm::writeAnswers(read("class 2026.wbk"), {"later"}));
        QVERIFY(QFile::rename(folder.filePath("class 2026.wbk"), folder.filePath("class of old.wbk")));
        QCOMPARE(lm::readAnswers(read("class of old.wbk"))[0], "later");
        // Also when that is the first one again.
        QVERIFY(QFile::rename(folder.filePath("class of old.wbk"), folder.filePath("class.wbk")));
        QCOMPARE(lm::readAnswers(read("class.wbk"))[0], "later");
        QCOMPARE(lm::readAnswers(read("class 2027.wbk"))[0], "");
    }

    // Here the path stays and the content changes. A new title with the same question is still the
    // same workbook, and so is the question; a new title with a new question is another workbook,
    // even though the header "Day 1" is the same in both.
    void aFileThatBecameAnotherWorkbookHasNoAnswers()
    {
        forgetLastRun("monthly*.xml");
        QTemporaryDir folder;
        const auto make = [&](const char* title, const char* question) {
            const QString path = folder.filePath("monthly.wbk");
            lm::writeFile(path, QByteArray("<Workbook Title='") + title + "'><Question Header='Day 1'>" + question +
                                    "</Question></Workbook>");
            return lm::readWorkbook(path);
        };
        QVERIFY(lm::writeAnswers(make("Mark", "Who?"), {"John Mark"}));
        QCOMPARE(lm::readAnswers(make("Mark, mended", "Who?"))[0], "John Mark");
        const lm::Workbook next = make("Luke", "When?");
        QCOMPARE(lm::readAnswers(next)[0], "");
        QVERIFY(lm::writeAnswers(next, {"In the days of Herod"}));
        // The answers to the earlier workbook weren't overwritten by those to the next one at the
        // same path: with the old content back, they are found again.
        QCOMPARE(lm::readAnswers(make("Mark", "Who?"))[0], "John Mark");
    }

    // A workbook below the program's data folder is known by its place within that folder. The
    // first file still exists in the second pass, so this is no move as in the tests above, and
    // yet "mine" must be found from the other folder.
    void answersAreThereInEachInstallation()
    {
        QTemporaryDir folder;
        for (const char* const place : {"built", "installed"}) {
            const QString path = folder.filePath(place) + "/workbooks/twice.wbk";
            lm::writeFile(path, "<Workbook Title='Twice'><Question>Why?</Question></Workbook>");
            qputenv("LANTERNIST_PROGRAM_DATA", QFile::encodeName(folder.filePath(place)));
            const lm::Workbook workbook = lm::readWorkbook(path);
            // Stores in the first pass only; the second has to find the answer without having
            // written it. The std::string makes this a comparison of text, not of pointers.
            if (place == std::string("built"))
                QVERIFY(lm::writeAnswers(workbook, {"mine"}));
            QCOMPARE(lm::readAnswers(workbook)[0], "mine");
        }
        qunsetenv("LANTERNIST_PROGRAM_DATA");
    }

    // The same as for two installations, but for the folder of shared data: the original stays
    // where it is, and the copy at the same place within the other folder still has its answers.
    void answersGoAlongWhenAllDataIsCopied()
    {
        forgetLastRun("copied*.xml");
        const QByteArray before = qgetenv("LANTERNIST_SHARED");
        const auto restore = qScopeGuard(
            [&before] { before.isNull() ? qunsetenv("LANTERNIST_SHARED") : qputenv("LANTERNIST_SHARED", before); });
        QTemporaryDir folder;
        for (const char* const place : {"original", "copy"}) {
            qputenv("LANTERNIST_SHARED", QFile::encodeName(folder.filePath(place)));
            const QString path = CLMAppPaths().GetWorkbooksFolder() + "/copied.wbk";
            lm::writeFile(path, "<Workbook Title='Copied'><Question>Why?</Question></Workbook>");
            const lm::Workbook workbook = lm::readWorkbook(path);
            if (place == std::string("original"))
                QVERIFY(lm::writeAnswers(workbook, {"mine"}));
            QCOMPARE(lm::readAnswers(workbook)[0], "mine");
        }
    }

    // Each row gives the questions after a change and the answers expected for them, in their new
    // order. Before the change "a" belongs to Light, "b" to the question without a header and "c"
    // to End.
    void answersStayWithTheirQuestions_data()
    {
        QTest::addColumn<QByteArray>("questions");
        QTest::addColumn<QStringList>("answers");
        const QByteArray light = "<Question Header='Light'>When?</Question>", sea = "<Question>Where?</Question>",
                         end = "<Question Header='End'>Why?</Question>";
        QTest::newRow("one comes first") << "<Question Header='New'>Who?</Question>" + light + sea + end
                                         << QStringList{"", "a", "b", "c"};
        QTest::newRow("one goes") << sea + end << QStringList{"b", "c"};
        QTest::newRow("moved") << end + light + sea << QStringList{"c", "a", "b"};
        // Two questions are unknown by their text here. "At what time?" has the header Light and
        // so takes "a", while "How?" has none and stays empty; "b" and "c" go with their unchanged
        // texts.
        QTest::newRow("one comes, one is reworded") << sea +
                                                           "<Question>How?</Question><Question Header='Light'>At what "
                                                           "time?</Question>" +
                                                           end
                                                    << QStringList{"b", "", "a", "c"};
        // The reworded question has no header to know it by. It is the one that came where one
        // went, between two unchanged neighbours, and so takes "b".
        QTest::newRow("reworded") << light + "<Question>At what place?</Question>" + end << QStringList{"a", "b", "c"};
    }
    // The file is written anew at the same path with the same title, so that only the questions
    // change between storing and reading.
    void answersStayWithTheirQuestions()
    {
        QFETCH(QByteArray, questions);
        QFETCH(QStringList, answers);
        QTemporaryDir folder;
        const auto make = [&](const QByteArray& text) {
            lm::writeFile(folder.filePath("course.wbk"), "<Workbook Title='Course'>" + text + "</Workbook>");
            return lm::readWorkbook(folder.filePath("course.wbk"));
        };
        const QByteArray first = "<Question Header='Light'>When?</Question><Question>Where?</Question>"
                                 "<Question Header='End'>Why?</Question>";
        QVERIFY(lm::writeAnswers(make(first), {"a", "b", "c"}));
        const std::vector<QString> found = lm::readAnswers(make(questions));
        QCOMPARE(QStringList(found.begin(), found.end()), answers);

        // None is lost by going on with the other ones.
        QVERIFY(lm::writeAnswers(make(questions), found));
        QCOMPARE(lm::readAnswers(make(first)), (std::vector<QString>{"a", "b", "c"}));
    }

    /// While the reader answers, workbooks come, go, move and are copied, and so do their questions.
    ///
    ///     LM_SEED=7 LM_STEPS=1000 build/release/tests/studytools-WorkbookTest
    void eachQuestionHasTheAnswerThatWasGivenToIt()
    {
        // The defaults give the same run each time; another seed or more steps can be set from
        // outside, and a failure is repeated with the same two numbers.
        const auto number = [](const char* name, int otherwise) {
            return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : otherwise;
        };
        QRandomGenerator random(number("LM_SEED", 1));
        const auto chance = [&](std::size_t below) { return random.bounded(int(below)); };
        forgetLastRun("chance*.xml");

        struct Question {
            QString header, text, answer;
        };
        struct Course {
            QString title;
            std::vector<Question> questions;
        };
        // What should be found: the test changes this model and the files side by side and
        // compares them after each step. Copies keep the title of the original, so several folders
        // may share one.
        std::map<QString, Course> courses; // by their folders
        std::set<QString> removed;         // titles: what was answered there may belong to a copy
        QTemporaryDir folder;
        QStringList steps;
        // One counter serves questions, folders and answers, so that no text is used twice and a
        // mixed-up answer can't look right by accident.
        int count = 0;
        // Half of the questions have no header, and the others share three, so a header may occur
        // more than once in a workbook and can't be enough to know a question by.
        const auto newQuestion = [&] {
            const QString header = chance(2) ? QString() : QString("Chapter %1").arg(1 + chance(3));
            return Question{header, QString("Why %1?").arg(++count), {}};
        };
        const auto read = [&](const QString& place) {
            return lm::readWorkbook(folder.filePath(place + "/chance.wbk"));
        };
        // The reader goes on between two changes: else one that goes and one that comes are a question reworded.
        const auto write = [&](const QString& place) {
            QString text = "<Workbook Title='" + courses[place].title + "'>";
            for (const Question& question : courses[place].questions)
                text += QString("<Question Header='%1'>%2</Question>").arg(question.header, question.text);
            QDir(folder.path()).mkpath(place);
            lm::writeFile(folder.filePath(place + "/chance.wbk"), (text + "</Workbook>").toUtf8());
            QVERIFY(lm::writeAnswers(read(place), lm::readAnswers(read(place))));
        };
        const auto remove = [&](const QString& place) {
            courses.erase(place);
            QDir(folder.filePath(place)).removeRecursively();
        };

        for (int step = 0; step < number("LM_STEPS", 80); ++step) {
            const auto newPlace = [&] { return QString("folder %1").arg(++count); };
            // Keeps at least two workbooks, so that answers could be mixed up, and makes no new
            // one beyond five.
            if (courses.size() < 2 || (courses.size() < 5 && chance(20) == 0)) {
                const QString place = newPlace();
                courses[place] = {"Course " + place, {newQuestion(), newQuestion(), newQuestion()}};
                write(place);
            }
            const QString other = newPlace();
            // A copy of the key, not a reference to it: the name is still needed after the course
            // has been erased from the map.
            const QString place = std::next(courses.begin(), chance(courses.size()))->first;
            Course& course = courses[place];
            // Once a workbook of this title was removed, a moved or copied one might rightly get
            // the answers left behind by it, so the model couldn't tell what to expect. Such
            // workbooks are no longer moved or copied, but still edited and answered.
            const bool hasRemains = removed.contains(course.title);
            const auto at = chance(course.questions.size());
            Question& question = course.questions[at];
            // Numbers 0 to 5 change the files, 6 to 11 give an answer, so about half of the steps
            // answer. If the condition of a number isn't met, as for 1 with a single question
            // left, the step changes nothing and the check still runs.
            const int what = chance(12);
            steps += QString("%1 in %2, \"%3\"").arg(what).arg(place, question.text);
            if (what == 0) {
                // Inserting or erasing may invalidate the reference "question", which is why the
                // step was noted before and the reference isn't used again here.
                course.questions.insert(course.questions.begin() + at, newQuestion());
                write(place);
            } else if (what == 1 && course.questions.size() > 1) {
                course.questions.erase(course.questions.begin() + at);
                write(place);
            } else if (what == 2) {
                std::swap(question, course.questions.front());
                write(place);
            } else if (what == 3 && !hasRemains) {
                courses[other] = course;
                // The old folder must be gone before the new one is written, since write() reads
                // the answers at once: with both there, the new one would be a copy and start
                // empty. The course is copied first, as remove() erases it from the map.
                remove(place);
                write(other);
            } else if (what == 4 && !hasRemains && courses.size() < 5) {
                courses[other] = course;
                // The original still exists, so the copy is expected to begin without answers, as
                // "class copy.wbk" does above.
                for (Question& copied : courses[other].questions)
                    copied.answer.clear();
                write(other);
            } else if (what == 5 && chance(3) == 0) {
                // The title is noted before remove() destroys the course it is taken from.
                removed.insert(course.title);
                remove(place);
            } else if (what > 5) {
                std::vector<QString> answers = lm::readAnswers(read(place));
                question.answer = answers[at] = QString("because %1").arg(++count);
                QVERIFY(lm::writeAnswers(read(place), answers));
            }
            // Compares all workbooks, not just the one that was changed, so that an answer that
            // went to or was taken from another is seen at once. On failure the last twenty steps
            // are named.
            for (const auto& [where, known] : courses) {
                std::vector<QString> given;
                std::ranges::transform(known.questions, std::back_inserter(given), &Question::answer);
                QVERIFY2(
                    lm::readAnswers(read(where)) == given,
                    qPrintable(where + " after " + steps.mid(std::max<qsizetype>(0, steps.size() - 20)).join("; ")));
            }
        }
    }

    // A workbook cut in half is still listed, but without questions and answers. Listing and
    // reading it in that state must not harm what was stored: with the whole text back, "Bread" is
    // there again.
    void answersToADamagedWorkbookAreSeenWithAWholeOne()
    {
        // The name sorts before the other workbooks, so the file is the front one of the list. The
        // whole text is read in the next line before this file exists, and the file is removed at
        // the end because other tests use the front one too.
        const QString path = CLMAppPaths().GetWorkbooksFolder() + "/0.wbk";
        const QByteArray whole = lm::readFile(lm::listWorkbooks().front().path);
        lm::writeFile(path, whole);
        std::vector<QString> answers = lm::readAnswers(lm::readWorkbook(path));
        answers[0] = "Bread";
        QVERIFY(lm::writeAnswers(lm::readWorkbook(path), answers));
        lm::writeFile(path, whole.first(whole.size() / 2));
        const lm::Workbook damaged = lm::listWorkbooks().front();
        QCOMPARE(damaged.path, path);
        QVERIFY(damaged.questions.empty() && lm::readAnswers(damaged).empty());
        lm::writeFile(path, whole);
        QCOMPARE(lm::readAnswers(lm::readWorkbook(path)), answers);
        QVERIFY(QFile::remove(path));
    }

    void answersAreKeptHoweverItsWindowEnds()
    {
        QWidget window;
        const QString path = lm::listWorkbooks().front().path;
        // Each call opens the workbook at its first question, the number counting from one, and
        // returns the text fields then found in the window. Opening it again must bring back the
        // same dialog.
        const auto answer = [&window, path] {
            OpenWorkbook(&window, path, 1);
            return window.findChildren<QTextEdit*>();
        };
        answer().front()->setPlainText("first");
        QCOMPARE(answer().size(), 1);                  // a second one would write its older answers over these
        delete window.findChild<CLMWorkbookDialog*>(); // as when the program ends
        QCOMPARE(answer().front()->toPlainText(), "first");
    }

    // Going to another question and back fills the same text field anew. The field must
    // nevertheless offer the stored answer as the one step to undo.
    void whatWasTypedOverAnAnswerCanBeUndoneLater()
    {
        QWidget window;
        const QString path = lm::listWorkbooks().back().path;
        QVERIFY(lm::writeAnswers(lm::readWorkbook(path), {"Bread and salt", ""}));
        OpenWorkbook(&window, path, 1);
        auto* const answer = window.findChild<QTextEdit*>();
        answer->selectAll();
        QTest::keyClicks(answer, "n"); // Ctrl+A in place of a capital
        OpenWorkbook(&window, path, 2);
        QCOMPARE(answer->toPlainText(), "");
        OpenWorkbook(&window, path, 1);
        QCOMPARE(answer->toPlainText(), "n");
        answer->undo();
        QCOMPARE(answer->toPlainText(), "Bread and salt");
        answer->undo(); // no further than to what was stored
        QCOMPARE(answer->toPlainText(), "Bread and salt");
    }

    void aLongAnswerTypedOverComesBackAlsoWhenItsWindowWasClosed()
    {
        const QString path = lm::listWorkbooks().back().path;
        // 296 characters, replaced by two typed letters. Each letter is stored by itself, so the
        // stored answer goes from the long text to "n" and then to "no"; undoing in a new window
        // must lead back to the long text, not to "n".
        const QString written = QString("He made her glean among the sheaves. ").repeated(8);
        QVERIFY(lm::writeAnswers(lm::readWorkbook(path), {written, ""}));
        const auto open = [&path](QWidget& window) {
            OpenWorkbook(&window, path, 1);
            return window.findChild<QTextEdit*>();
        };
        {
            QWidget window;
            QTextEdit* const answer = open(window);
            answer->selectAll();
            for (const char* const letter : {"n", "o"}) {
                QTest::keyClicks(answer, letter);
                // Opening at the same question also has to leave the cursor after the "n", or the
                // "o" typed next would not make "no".
                OpenWorkbook(&window, path, 1); // stores it
            }
        }
        QWidget window;
        QTextEdit* const answer = open(window);
        QCOMPARE(answer->toPlainText(), "no");
        answer->undo();
        QCOMPARE(answer->toPlainText(), written);
    }

    void anAnswerThatCantBeStoredStaysInItsWindow()
    {
        QWidget window;
        const QString path = lm::listWorkbooks().front().path;
        OpenWorkbook(&window, path, 2);
        const QPointer<CLMWorkbookDialog> dialog = window.findChild<CLMWorkbookDialog*>();
        // A new number in each run, so that an answer stored by an earlier run can't satisfy the
        // last check.
        const QString answer = QString("precious %1").arg(QRandomGenerator::global()->generate());
        dialog->findChild<QTextEdit*>()->setPlainText(answer);
        {
            const FullDisk full(0);
            bool isAsked = false;
            // Has to be set up before reject(), which doesn't return while its question is open.
            // The timer fires within that question's event loop and turns it down, which means
            // staying in the dialog.
            QTimer::singleShot(0, this, [&isAsked] {
                auto* const question = qobject_cast<QDialog*>(QApplication::activeModalWidget());
                isAsked = question != nullptr;
                if (question)
                    question->reject();
            });
            dialog->reject();
            QVERIFY(isAsked);
            // The pointer becomes null if the dialog is deleted, so this covers both a closed and
            // a destroyed one. When the block ends, the disk takes data again and the next
            // reject() stores the answer.
            QVERIFY(dialog && dialog->isVisible());
        }
        dialog->reject();
        QCOMPARE(lm::readAnswers(lm::readWorkbook(path))[1], answer);
    }

    // Well-formed XML isn't enough: the root must be a Workbook and hold at least one question.
    // Reading such a file directly throws, whereas listWorkbooks above still lists a damaged one
    // without questions.
    void whatIsNoWorkbookIsRefused_data()
    {
        QTest::addColumn<QByteArray>("text");
        QTest::newRow("empty") << QByteArray();
        QTest::newRow("other XML") << QByteArray("<Plan><Question>?</Question></Plan>");
        QTest::newRow("no questions") << QByteArray("<Workbook Title='a'/>");
        QTest::newRow("cut off") << QByteArray("<Workbook><Question>Why");
    }
    void whatIsNoWorkbookIsRefused()
    {
        QFETCH(QByteArray, text);
        QTemporaryDir folder;
        lm::writeFile(folder.filePath("a.wbk"), text);
        QVERIFY_EXCEPTION_THROWN(lm::readWorkbook(folder.filePath("a.wbk")), lm::FileError);
    }
};

// Makes a QApplication, which the tests with windows need. The .moc file has to be included after
// the class, because a class with Q_OBJECT is declared in this source file and not in a header.
QTEST_MAIN(WorkbookTest)
#include "WorkbookTest.moc"
