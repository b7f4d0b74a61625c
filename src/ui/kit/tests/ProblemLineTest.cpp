#include "kit/ProblemLine.h"
#include "kit/ScreenReader.h"

#include <QTest>
#include <QVBoxLayout>

using namespace lm;

class ProblemLineTest : public QObject
{
    Q_OBJECT

private slots:
    /// Whoever does the same again wants an answer again, and the last key would have cut it off.
    void isHeardAtThePauseBehindEachTry()
    {
        QWidget window;
        auto* const layout = new QVBoxLayout(&window);
        auto* const line = new ProblemLine;
        layout->addWidget(line);
        window.show();
        const QString problem = "Type what to look for.";
        for (int i = 0; i < 2; ++i) {
            line->tell(problem);
            QCOMPARE(takeRemarks(), problem);
        }
        line->tell(problem, false); // it goes on by itself
        QCOMPARE(takeRemarks(), "");
        line->tell(problem);
        line->tell({}); // over by then
        QCOMPARE(takeRemarks(), "");
    }

    void leavesRoomForTheTextBelow_data()
    {
        QTest::addColumn<int>("timesBefore");
        QTest::newRow("told in sight") << 0;
        QTest::newRow("told before") << 1;
        QTest::newRow("told again before") << 2;
    }

    void leavesRoomForTheTextBelow()
    {
        QFETCH(int, timesBefore);
        const QString problem = QString("What you write here isn't stored yet. ").repeated(5);
        QWidget window;
        window.resize(900, 200);
        auto* const layout = new QVBoxLayout(&window);
        auto* const line = new ProblemLine;
        auto* const text = new QWidget;
        layout->addWidget(line);
        layout->addWidget(text, 1);
        for (int i = 0; i < timesBefore; ++i)
            line->tell(problem);
        window.show();
        line->tell(problem);
        QTRY_VERIFY2(text->height() > 100, qPrintable(QString::number(text->height())));
        QVERIFY(line->height() >= line->heightForWidth(line->width()));

        // Nor does it keep the room that it had in a narrow window.
        const int wide = line->height();
        window.resize(250, 600);
        QTRY_VERIFY(line->height() > wide);
        window.resize(900, 200);
        QTRY_COMPARE(line->height(), wide);
    }
};

QTEST_MAIN(ProblemLineTest)
#include "ProblemLineTest.moc"
