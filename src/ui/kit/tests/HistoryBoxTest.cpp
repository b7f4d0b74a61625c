/*
 * Checks that letters typed into the open list of a history box close it and go on into the edit
 * line.
 */
#include "kit/HistoryBox.h"

#include <QAbstractItemView>
#include <QLineEdit>
#include <QTest>

class HistoryBoxTest : public QObject
{
    Q_OBJECT

private slots:
    void lettersAreWrittenWhileTheListIsOpen_data()
    {
        QTest::addColumn<QString>("before");
        QTest::addColumn<QString>("after");
        QTest::newRow("an earlier text") << QString() << "lk";
        QTest::newRow("one that is being written") << "mk "
                                                   << "mk lk";
    }
    void lettersAreWrittenWhileTheListIsOpen()
    {
        QFETCH(QString, before);
        lm::HistoryBox box;
        box.addItem("mk 10 14");
        box.show();
        QVERIFY(QTest::qWaitForWindowExposed(&box));
        // With nothing typed before, the line holds the first item, which a combo box makes
        // current by itself, and "lk" replaces it. After "mk " the letters are added instead.
        if (!before.isEmpty()) {
            box.lineEdit()->clear();
            QTest::keyClicks(&box, before);
        }
        box.showPopup();
        QTest::keyClick(box.view(), Qt::Key_L);
        QVERIFY(!box.view()->isVisible());
        QTest::keyClick(&box, Qt::Key_K);
        QTEST(box.currentText(), "after");
    }
};

QTEST_MAIN(HistoryBoxTest)
#include "HistoryBoxTest.moc"
