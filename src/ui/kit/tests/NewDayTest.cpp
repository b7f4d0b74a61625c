/*
 * Drives NewDay by a clock that the test sets and by events sent to the application, and counts
 * how often a new day begins. The date may change only once nobody has been reading for a while.
 */
#include "kit/NewDay.h"

#include <QApplication>
#include <QSignalSpy>
#include <QTest>

using namespace lm;

class NewDayTest : public QObject
{
    Q_OBJECT

private slots:
    void nothingMovesWhileSomebodyReads()
    {
        QDateTime now(QDate(2026, 12, 31), QTime(23, 50));
        NewDay day([&now] { return now; });
        const QSignalSpy begun(&day, &NewDay::begun);
        const auto happens = [](QEvent::Type type) {
            QEvent event(type);
            QCoreApplication::sendEvent(qApp, &event);
        };
        now = now.addSecs(15 * 60);
        happens(QEvent::Wheel);
        now = now.addSecs(60);
        happens(QEvent::ApplicationActivate); // he has looked something up elsewhere, and writes on
        now = now.addSecs(28 * 60);
        // It is 0:34, 29 minutes after the wheel turned at 0:05. The next look, at 0:35, is 30
        // minutes after it but only 29 after the activation, so activating doesn't count as
        // reading.
        day.look();
        QCOMPARE(begun.count(), 0);
        QCOMPARE(day.date(), QDate(2026, 12, 31));
        now = now.addSecs(60);
        day.look();
        day.look();
        QCOMPARE(begun.count(), 1);
        QCOMPARE(begun[0], QVariantList({QDate(2026, 12, 31), QDate(2027, 1, 1)}));
        QCOMPARE(day.date(), QDate(2027, 1, 1));

        happens(QEvent::Wheel);
        now = now.addDays(1);
        happens(QEvent::ApplicationActivate); // he comes back
        QCOMPARE(begun.count(), 2);
        happens(QEvent::Wheel);
        now = now.addDays(-5); // the clock was wrong
        day.look();
        QCOMPARE(begun.count(), 3);

        // The first input after a gap must bring the new date, not count as reading that holds it
        // back.
        for (const QEvent::Type first : {QEvent::MouseMove, QEvent::MouseButtonPress, QEvent::KeyPress}) {
            happens(QEvent::Wheel);
            now = now.addDays(1); // the machine slept
            happens(first);
            QCOMPARE(day.date(), now.date());
        }
    }
};

QTEST_MAIN(NewDayTest)
#include "NewDayTest.moc"
