/*
 * Checks where the caret stands and moves in a line that runs in two directions, and that drawing
 * stays inside the rectangle it is given.
 */
#include "richtextview/LanguageLine.h"

#include <QPainter>
#include <QTest>

class LanguageLineTest : public QObject
{
    Q_OBJECT

private slots:
    void caretGoesThroughBothDirections()
    {
        cLanguageString text("ab ");
        text += cLanguageString(QStringLiteral("\u05D0\u05B8\u05D1"), lm::LanguageId::Hebrew);
        const LanguageLine line(text, 20);
        QCOMPARE(line.GetPixelPosition(0), 0.0);
        QCOMPARE(line.GetPositionAtOffset(1), 0);
        QCOMPARE(line.MovedRight(0), 1);
        // Between the Hebrew letters; the first one has a point.
        QVERIFY(line.GetPixelPosition(6) < line.GetPixelPosition(5));
        // Alef is letter 3, its point 4 and bet 5, so 6 is the left end of the line. To the right
        // of 5 comes 3, as the caret doesn't stop between a letter and its point.
        QCOMPARE(line.MovedLeft(5), 6);
        QCOMPARE(line.MovedRight(5), 3);
        QVERIFY(line.GetTextPixelWidth() > 20);
    }

    void drawsWithinItsPlace()
    {
        QImage image(100, 30, QImage::Format_RGB32);
        image.fill(Qt::white);
        QPainter painter(&image);
        // Fifteen wide letters overfill 20 pixels; aligned right, they would spill out to the left
        // if they weren't clipped.
        LanguageLine({"WWWWWWWWWWWWWWW"}, 20).DrawString(painter, {50, 0, 20, 30}, Qt::AlignRight);
        painter.end();
        const auto isEmpty = [&image](int from, int to) {
            const QImage part = image.copy(from, 0, to - from, image.height());
            QImage empty(part.size(), part.format());
            empty.fill(Qt::white);
            return part == empty;
        };
        QVERIFY(isEmpty(0, 50) && !isEmpty(50, 70) && isEmpty(70, 100));
    }
};

QTEST_MAIN(LanguageLineTest)
#include "LanguageLineTest.moc"
