#include "kit/ProblemLine.h"

#include <QTest>
#include <QVBoxLayout>

using namespace lm;

class ProblemLineTest : public QObject
{
    Q_OBJECT

private slots:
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
