/*
 * Checks the typed tables of the maps and the pictures drawn from them. Each row names a table,
 * which is read and then drawn. The places must lie on the sheet and have a passage that dodiVerse
 * understands, and the drawn names must stay in the picture and hardly cover each other.
 */
#include "starterlibrary/BibleBooks.h"
#include "starterlibrary/atlas/MapPainter.h"

#include <QtGui/QGuiApplication>
#include <QtTest>

/// The maps that everybody starts with: their tables are typed by hand.
class AtlasTest : public QObject
{
    Q_OBJECT

private slots:
    void everyPlaceStandsWhereItCanBeRead_data();
    void everyPlaceStandsWhereItCanBeRead();
};

void AtlasTest::everyPlaceStandsWhereItCanBeRead_data()
{
    QTest::addColumn<int>("fewestPlaces");
    // The name of the row is also the name of the table's file.
    QTest::newRow("holy-land") << 100;
    QTest::newRow("bible-world") << 70;
    QTest::newRow("journeys-of-paul") << 45;
}

void AtlasTest::everyPlaceStandsWhereItCanBeRead()
{
    QFETCH(int, fewestPlaces);
    const lm::AtlasSheet sheet = lm::readAtlasSheet(
        QDir::cleanPath(QStringLiteral(TEST_DATA "/../../maps/%1.txt").arg(QTest::currentDataTag())));
    QVERIFY(int(sheet.places.size()) >= fewestPlaces);
    // In degrees, with the smaller values first, so width and height are positive.
    const QRectF area(sheet.southWest, sheet.northEast);
    for (const lm::AtlasSheet::Place& place : sheet.places) {
        QVERIFY2(area.contains(place.at), qPrintable(place.name));
        QVERIFY2(!lm::dodiVerse(place.passage).isEmpty(), qPrintable(place.name));
    }

    const lm::DrawnMap map = lm::drawMap(sheet);
    for (std::size_t i = 0; i < map.places.size(); ++i) {
        const QRect& name = map.places[i].rectangle;
        QVERIFY2(map.picture.rect().contains(name), qPrintable(map.places[i].name));
        for (std::size_t j = 0; j < i; ++j) {
            const QRect shared = name & map.places[j].rectangle;
            // A name of 90 by 40 pixels, its sign included, must share less than 1200 with an
            // earlier one. Rectangles that don't meet share 0.
            QVERIFY2(shared.width() * shared.height() < name.width() * name.height() / 3,
                     qPrintable(map.places[i].name + " and " + map.places[j].name));
        }
    }
}

int main(int argc, char** argv)
{
    const QGuiApplication application(argc, argv); // draws text
    AtlasTest test;
    return QTest::qExec(&test, argc, argv);
}
#include "AtlasTest.moc"
