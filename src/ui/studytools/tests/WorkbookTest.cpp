#include "studytools/WorkbookDialogs.h"

#include "base/SafeFile.h"
#include "core/AppPaths.h"
#include "core/UserArchive.h"

#include <QTextEdit>
#include <QtTest>

class WorkbookTest : public QObject
{
    Q_OBJECT

private slots:
    void answersAreKept()
    {
        const auto workbooks = lm::listWorkbooks();
        QVERIFY(workbooks.size() >= 2);
        std::vector<QString> answers = lm::readAnswers(workbooks.front());
        QCOMPARE(answers.size(), workbooks.front().questions.size());
        answers[1] = "Ἐν ἀρχῇ <b> & two\nlines";
        QVERIFY(lm::writeAnswers(workbooks.front(), answers));
        QCOMPARE(lm::readAnswers(workbooks.front()), answers);
        QCOMPARE(lm::readAnswers(workbooks.back())[1], "");

        lm::Workbook shortened = workbooks.front();
        shortened.questions.pop_back();
        QVERIFY(lm::writeAnswers(shortened, lm::readAnswers(shortened)));
        QCOMPARE(lm::readAnswers(workbooks.front()), answers);
    }

    void workbooksOfOneNameHaveAnswersOfTheirOwn()
    {
        for (const std::string& entry : // of the last run
             FindUserArchiveEntries(MakeUserArchiveName(CLMAppPaths::GetAnswersFolder(), "lesson*.xml")))
            RemoveUserArchiveEntry(entry);
        QTemporaryDir folder;
        const auto make = [&](const char* place) {
            const QString path = folder.filePath(place) + "/lesson.wbk";
            lm::writeFile(path, "<Workbook Title='Lesson'><Question>Why?</Question></Workbook>");
            return lm::readWorkbook(path);
        };
        const lm::Workbook one = make("one"), other = make("other");
        const std::string entry = MakeUserArchiveName(CLMAppPaths::GetAnswersFolder(), "lesson.xml");
        QVERIFY(WriteUserArchiveEntry(entry, "<Answers><Answer><count>1</count><item>old</item></Answer></Answers>"));
        QVERIFY(lm::writeAnswers(one, {"mine"}));
        QCOMPARE(lm::readAnswers(other)[0], "old");
        QVERIFY(lm::writeAnswers(other, {"yours"}));
        QCOMPARE(lm::readAnswers(one)[0], "mine");
        QCOMPARE(lm::readAnswers(other)[0], "yours");

        QVERIFY(QDir(folder.path()).rename("one", "moved"));
        QCOMPARE(lm::readAnswers(make("moved"))[0], "mine");
    }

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
        QTest::newRow("one comes, one is reworded") << sea + "<Question>How?</Question><Question Header='Light'>At what "
                                                             "time?</Question>" + end
                                                    << QStringList{"b", "", "a", "c"};
        QTest::newRow("reworded") << light + "<Question>At what place?</Question>" + end << QStringList{"a", "b", "c"};
    }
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

    void answersAreKeptHoweverItsWindowEnds()
    {
        QWidget window;
        const QString path = lm::listWorkbooks().front().path;
        const auto answer = [&window, path] {
            OpenWorkbook(&window, path, 1);
            return window.findChildren<QTextEdit*>();
        };
        answer().front()->setPlainText("first");
        QCOMPARE(answer().size(), 1);                  // a second one would write its older answers over these
        delete window.findChild<CLMWorkbookDialog*>(); // as when the program ends
        QCOMPARE(answer().front()->toPlainText(), "first");
    }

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

QTEST_MAIN(WorkbookTest)
#include "WorkbookTest.moc"
