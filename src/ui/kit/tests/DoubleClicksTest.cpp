#include "kit/DoubleClicks.h"

#include <QCheckBox>
#include <QPushButton>
#include <QSignalSpy>
#include <QTest>

using namespace lm;

class DoubleClicksTest : public QObject
{
    Q_OBJECT

private slots:
    void secondHalfIsLostOnWhatAppears()
    {
        QWidget window;
        window.resize(200, 200);
        QPushButton open(&window);
        QPushButton remove(&window);
        remove.hide();
        connect(&open, &QPushButton::clicked, &remove, &QWidget::show);
        const QSignalSpy removed(&remove, &QPushButton::clicked);
        window.show();
        const DoubleClicks clicks(&window);

        QTest::mouseClick(&open, Qt::LeftButton);
        sendSecondHalf(remove);
        QCOMPARE(removed.size(), 0);
        QTest::mouseClick(&remove, Qt::LeftButton);
        sendSecondHalf(remove);
        QCOMPARE(removed.size(), 2);
    }

    void switchesStayOn()
    {
        QPushButton pane;
        pane.setCheckable(true);
        pane.show();
        const DoubleClicks clicks(&pane);
        QTest::mouseClick(&pane, Qt::LeftButton);
        sendSecondHalf(pane);
        QVERIFY(pane.isChecked());
        QTest::mouseClick(&pane, Qt::LeftButton);
        QVERIFY(!pane.isChecked());
    }

private:
    static void sendSecondHalf(QWidget& widget)
    {
        const QPointF middle = QRectF(widget.rect()).center();
        QMouseEvent press(QEvent::MouseButtonDblClick, middle, widget.mapToGlobal(middle), Qt::LeftButton,
                          Qt::LeftButton, {});
        press.setTimestamp(QTest::lastMouseTimestamp + 100);
        QCoreApplication::sendEvent(&widget, &press);
        QTest::mouseRelease(&widget, Qt::LeftButton);
    }
};

QTEST_MAIN(DoubleClicksTest)
#include "DoubleClicksTest.moc"
