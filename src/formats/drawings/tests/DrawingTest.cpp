/*
 * Sends small drawings through drawingToSvg and so through the converter program, which has to
 * stand beside the test or one folder up. Good drawings must keep their text, size and colour.
 * Damaged or late ones must come back empty, never as broken XML.
 */
#include "drawings/Drawing.h"

#include "dodiwriter/SmallDrawings.h"

#include <QTest>
#include <QXmlStreamReader>

#include <random>

using namespace lm;

class DrawingTest : public QObject
{
    Q_OBJECT

private slots:
    void becomesSvg_data();
    void becomesSvg();
    void damagedOnesAreMissing();
    void nobodyWaitsLongerThanAllowed();
};

namespace
{

constexpr int longest = 20000; // milliseconds; machines may be busy
constexpr QSize twoInches(2880, 1440);

} // namespace

void DrawingTest::becomesSvg_data()
{
    QTest::addColumn<QByteArray>("file");
    QTest::addColumn<QSize>("wanted");
    QTest::addColumn<QString>("word");
    QTest::addColumn<QString>("size");
    // The outer size is 2880 / 15 = 192 by 1440 / 15 = 96 pixels. The viewBox is the drawing's own
    // size, so it differs for the "emf".
    const QString box = "width=\"192\" height=\"96\" viewBox=\"0 0 %1\"";
    QTest::newRow("wmf") << smallWmf("fill:no & <death>") << twoInches << "fill:no & <death>" << box.arg("192 96");
    QTest::newRow("Greek") << smallWmf("\xEB\xFC\xE3\xEF\xF2", 161) << twoInches << "λόγος" << box.arg("192 96");
    // The control character comes back as a blank, as readable() replaces it.
    QTest::newRow("emf") << smallEmf("λόγος & <\1>") << twoInches << "λόγος & < >" << box.arg("199 99");
    QTest::newRow("emf in its own size") << smallEmf("Ark") << QSize() << "Ark"
                                         << "width=\"199\" height=\"99\"";
}

void DrawingTest::becomesSvg()
{
    QFETCH(QByteArray, file);
    QFETCH(QSize, wanted);
    QFETCH(QString, size);
    QVERIFY(isDrawing(file));
    const QByteArray svg = drawingToSvg(file, wanted, QDeadlineTimer(longest));
    QVERIFY2(svg.contains(size.toUtf8()) && svg.contains("<ellipse") && svg.toLower().contains("#ffdc78"), svg);
    QXmlStreamReader xml(svg);
    while (!xml.atEnd() && xml.name() != u"text")
        xml.readNext();
    QTEST(xml.readElementText(), "word");
}

/// Whatever stands in the file: nobody sees half a picture or none that can be opened.
void DrawingTest::damagedOnesAreMissing()
{
    // A fixed seed, so each run damages the same bytes.
    std::mt19937 random(7);
    int missing = 0;
    for (const QByteArray& whole : {smallWmf("Ark"), smallEmf("Ark")}) {
        QVERIFY(drawingToSvg(whole.first(whole.size() / 2), {}, QDeadlineTimer(longest)).isEmpty());
        for (int i = 0; i < 50; ++i) {
            QByteArray file = whole;
            for (int change = 0; change < 3; ++change)
                file[random() % file.size()] = static_cast<char>(random());
            const QByteArray svg = drawingToSvg(file, twoInches, QDeadlineTimer(longest));
            QXmlStreamReader xml(svg);
            while (!xml.atEnd())
                xml.readNext();
            QVERIFY2(svg.isEmpty() || !xml.hasError(), svg);
            missing += svg.isEmpty();
        }
    }
    // Of 100 damaged files some must be refused and some still drawn; else the loop would have
    // tested one outcome only.
    QVERIFY(missing > 10 && missing < 90);
}

void DrawingTest::nobodyWaitsLongerThanAllowed()
{
    QVERIFY(drawingToSvg(smallEmf("late"), {}, QDeadlineTimer(0)).isEmpty());
    // The same drawing succeeds with more time, so the refusal was due to the deadline and wasn't
    // remembered.
    QVERIFY(!drawingToSvg(smallEmf("late"), {}, QDeadlineTimer(longest)).isEmpty());
}

QTEST_GUILESS_MAIN(DrawingTest)
#include "DrawingTest.moc"
