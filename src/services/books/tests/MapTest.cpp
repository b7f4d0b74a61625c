/*
 * Writes small maps into a temporary folder and reads them back through the map container,
 * checking places, coordinates, clicks, corrected values and the handling of damaged or absent
 * files. A map is a pair of files with one base name, a PNG picture and a .map file, which addMap
 * writes together. The container reaches the folder through the current book lookup, which is set
 * before the first test and cleared after the last.
 */
#include "base/SafeFile.h"
#include "books/maps/MapContainer.h"
#include "locations/BookLocation.h"
#include "locations/BookLookup.h"
#include "mapwriter/MapWriter.h"

#include <QTemporaryDir>
#include <QtGui/QGuiApplication>
#include <QtGui/QPainter>
#include <QtTest>

namespace
{

constexpr lm::BookId atlas(7);

// The points are map positions before offset and scale are applied. Each rectangle is 11 by 11
// with its point in the middle: 95 to 105 around 100.
const std::vector<lm::MapPlace> places = {
    {"Jerusalem", 31.78, 35.22, {100, 200}, {95, 195, 11, 11}, "more"},
    {QString::fromUtf8("Jéricho"), 31.86, 35.46, {200, 100}, {195, 95, 11, 11}, "more"},
};

/// One book, whose folder holds the maps.
class OneFolder : public lm::BookLookup
{
public:
    explicit OneFolder(QString path)
        : m_path(std::move(path))
    {
    }
    QString folder(lm::BookId book) const override { return book == atlas ? m_path : QString(); }
    std::optional<std::string> anchor(lm::BookId, std::int32_t) const override { return {}; }
    std::shared_ptr<CLMBookReference> reference(lm::BookId, std::int32_t) const override { return {}; }
    std::string defaultTranslation() const override { return {}; }

private:
    QString m_path;
};

} // namespace

class MapTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { lm::BookLookup::setCurrent(&m_books); }
    // The lookup points to a member of this test object, so it must be cleared before the object
    // goes.
    void cleanupTestCase() { lm::BookLookup::setCurrent(nullptr); }

    void aMapKnowsItsPlaces()
    {
        addMap("Judaea.new", lm::writeMap(places, {20, 40}, 50));
        CLM9MapContainer map;
        std::string reason;
        // The name is asked for in other letter case than the files were written in, so the search
        // has to ignore case.
        QVERIFY2(map.Open(atlas, "JUDAEA.NEW.png", &reason), reason.c_str());
        QCOMPARE(map.GetWidth(), 400);
        QCOMPARE(map.GetPlaceNames().size(), 2u);
        QCOMPARE(map.GetPlaceNames()[1].name, QString::fromUtf8("Jéricho"));
        QCOMPARE(map.GetPlaceNames()[1].furtherTexts, QStringList("more"));
        // Minutes are cut off, not rounded: 0.78 * 60 = 46.8 gives 46, and 0.22 * 60 = 13.2 gives
        // 13.
        QCOMPARE(FormatCoordinates(map.GetPlaceNames()[0].coordinates), QString::fromUtf8("31°46'N 35°13'E"));

        const QPoint jerusalem(40, 80); // ((100, 200) - (20, 40)) * 0.5
        const auto found = map.ToLatLong(jerusalem);
        QVERIFY(found);
        QCOMPARE(found->latitude, 31.78);
        QCOMPARE(found->longitude, 35.22);
        // This is the second place: ((200, 100) - (20, 40)) * 0.5 = (90, 30).
        const auto other = map.ToLatLong({90, 30});
        QCOMPARE(int(GetMapDistance(*found, *other)), 15);

        // Twice as large, and scrolled to the right.
        const QSize window(300, 1000);
        map.SetZoom(2);
        map.SetScroll({10, 0});
        // At zoom 2 the 400 by 300 picture takes 800 by 600. It is wider than the window, so x is
        // 40 * 2 less the scroll of 10 * 2, which is 60. It is lower than the window, so it is
        // centred with (1000 - 600) / 2 = 200 above it, and y is 80 * 2 + 200 = 360.
        const QPoint clicked = map.ToScreen(jerusalem, window);
        QCOMPARE(clicked, QPoint(60, 360));
        QCOMPARE(map.ToBitmap(clicked, window), jerusalem);
        const auto location = map.OnClick(clicked, window);
        QVERIFY(location);
        QCOMPARE(location->GetReference()->GetWord(), "Jerusalem");
        // This corner lies in the empty band above the centred picture.
        QVERIFY(!map.OnClick({0, 0}, window));
    }

    void knownMapsAreCorrected_data()
    {
        // Every row starts from the same map file, with offset (10, 20) and a scale of 125
        // percent. The columns tell what Open must make of these for the given name.
        QTest::addColumn<QString>("name");
        QTest::addColumn<QPoint>("offset");
        QTest::addColumn<double>("scale");
        QTest::newRow("its own offset") << "Ruth" << QPoint(1190, 835) << 1.16;
        QTest::newRow("added to the file's") << "SAMSON" << QPoint(10, 20) << 1.4;
        QTest::newRow("divided by the scale") << "Times of the Patriarchs" << QPoint(91, 3) << 0.765625;
        QTest::newRow("apostrophe") << "Saul's Death" << QPoint(1070, 650) << 1.2;
        // A name without a correction keeps the values of the file, 125 percent being read as
        // 1.25.
        QTest::newRow("unknown") << "Atlantis" << QPoint(10, 20) << 1.25;
    }
    void knownMapsAreCorrected()
    {
        QFETCH(QString, name);
        addMap(name, lm::writeMap(places, {10, 20}, 125));
        CLM9MapContainer map;
        QVERIFY(map.Open(atlas, name.toStdString() + ".png"));
        QTEST(map.GetMetadata().offset, "offset");
        QTEST(map.GetMetadata().scale, "scale");
    }

    void whatIsMissingIsSaid()
    {
        CLM9MapContainer map;
        std::string reason;
        QVERIFY(!map.Open(atlas, "nowhere.png", &reason));
        QVERIFY(QString::fromStdString(reason).contains("nowhere.png"));
        // The map is captured by reference, so the same lambda draws it first after a failed Open
        // and later with the plain picture.
        const auto draw = [&map] {
            QImage window(400, 300, QImage::Format_RGB32);
            QPainter painter(&window);
            map.Draw(painter, window.size());
            return window;
        };
        QImage blank(400, 300, QImage::Format_RGB32);
        blank.fill(Qt::white);
        QVERIFY(draw() != blank);

        // A picture without a map is still a picture.
        savePicture("plain");
        QVERIFY(!map.Open(atlas, "plain.png"));
        QCOMPARE(map.GetWidth(), 400);
        QVERIFY(!map.ToLatLong({1, 1}));
        // The window is as large as the picture, so its middle pixel must show the green.
        QCOMPARE(draw().pixelColor(200, 150), QColor(Qt::green));

        QVERIFY(!map.Open(atlas, "../plain.png"));
        // OneFolder has no folder for any book but the atlas, so the existing picture isn't found
        // here.
        QVERIFY(!map.Open(lm::BookId(8), "plain.png"));
    }

    void aDamagedMapIsReadAsFarAsItMakesSense()
    {
        const QByteArray whole = lm::writeMap(places, {20, 40}, 50);
        const QString path = m_folder.filePath("damaged.map");
        // Replaces the file with these bytes and reads it. A FileError is an accepted outcome,
        // provided that no more places than were written are left in the map. Other exceptions
        // aren't caught.
        const auto read = [&](const QByteArray& bytes) {
            QFile file(path);
            QVERIFY(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
            file.close();
            CLM9MapMetadata map;
            try {
                ReadMapFile(path, map);
            } catch (const lm::FileError&) {
                QVERIFY(map.placeNames.size() <= places.size());
            }
        };
        // Cuts the file off at every multiple of 256 bytes, beginning with an empty file.
        for (qsizetype size = 0; size < whole.size(); size += 256)
            read(whole.left(size));
        // Wrong numbers in the header, the table of followers, the folders and the streams.
        for (qsizetype at = 0; at + 4 <= whole.size(); at += 4) {
            const QByteArray number = whole.mid(at, 4);
            // Filler words are passed over, which keeps the number of files to write and read
            // down.
            if (number == QByteArray(4, '\0') || number == "xxxx" || number == "\xFF\xFF\xFF\xFF")
                continue;
            // Four equal bytes give the same number in either byte order: 0, 0x01010101,
            // 0x7F7F7F7F and 0xFFFFFFFF, which is -1 when signed.
            for (const char value : {'\0', '\1', '\x7F', '\xFF'})
                read(QByteArray(whole).replace(at, 4, QByteArray(4, value)));
        }
    }

    void directionsAreNamed()
    {
        // The sign becomes the letter and must not shift the minutes: -6.5 is 6°30' south, not 7°.
        QCOMPARE(FormatCoordinates({-6.5, -20.25}), QString::fromUtf8("6°30'S 20°15'W"));
        QCOMPARE(GetMapDistance({31.5, 35}, {31.5, 35}), 0.0);
        // Half way round the earth is about 12,436 miles, which fixes the unit of the distance.
        QCOMPARE(int(GetMapDistance({0, 0}, {0, 180})), 12436);
    }

private:
    void savePicture(const QString& name)
    {
        QImage picture(400, 300, QImage::Format_RGB32);
        picture.fill(Qt::green);
        QVERIFY(picture.save(m_folder.filePath(name + ".png")));
    }
    void addMap(const QString& name, const QByteArray& map)
    {
        savePicture(name);
        lm::writeFile(m_folder.filePath(name + ".map"), map);
    }

    QTemporaryDir m_folder;
    // Takes its path from m_folder, which must therefore be declared first.
    OneFolder m_books{m_folder.path()};
};

int main(int argc, char** argv)
{
    QGuiApplication application(argc, argv); // draws text
    MapTest test;
    return QTest::qExec(&test, argc, argv);
}
#include "MapTest.moc"
