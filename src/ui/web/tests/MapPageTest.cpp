/*
 * Shows map pages in a real web view and checks what passes between page and program. A small
 * local server stands in for the tile and search services and records what is asked of it, while a
 * listener collects what the page reports. The settings must name the service before a page is
 * built from them.
 */
#include "PageTester.h"

#include "core/Settings.h"
#include "pages/MapPages.h"

#include <QTcpServer>
#include <QTcpSocket>
#include <QTest>

namespace
{

/// Finds every place in Rome, and has no pictures.
class MapService : public QTcpServer
{
public:
    MapService()
    {
        // Each request gets the same JSON, tiles included, so no tile becomes a picture. The page
        // comes from another origin and could not read the answer without the allowing header.
        connect(this, &QTcpServer::newConnection, this, [this] {
            QTcpSocket* socket = nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, socket, [this, socket] {
                requests += socket->readLine();
                socket->write("HTTP/1.1 200 OK\r\nAccess-Control-Allow-Origin: *\r\nConnection: close\r\n\r\n"
                              "[{\"lat\": \"41.9\", \"lon\": \"12.5\"}]");
                socket->disconnectFromHost();
            });
        });
        // Without a port given, the system picks a free one, which the test asks for later.
        listen(QHostAddress::LocalHost);
    }

    QByteArray requests;
};

struct Listener : CLMMapListener {
    void OnMoveEnd(double latitude, double longitude) override { moves += QPointF(latitude, longitude); }
    void OnZoomEnd(double zoom) override { zooms += zoom; }
    void OnGeoLookup(double latitude, double longitude) override { found = QPointF(latitude, longitude); }
    QList<QPointF> moves;
    QList<double> zooms;
    QPointF found;
};

} // namespace

class MapPageTest : public QObject
{
    Q_OBJECT

private slots:
    void mapFollowsTheUserAndTheProgram();
    void markTellsTheNameOfThePlace();

private:
    TestPages m_pages;
    MapService m_service;
};

void MapPageTest::mapFollowsTheUserAndTheProgram()
{
    const std::string service = "http://127.0.0.1:" + std::to_string(m_service.serverPort());
    CLMSettings::Instance()->m_mapservice = service + "/{z}/{x}/{y}.png";
    CLMSettings::Instance()->m_mapsearch = service + "/search?name=%term%";
    Listener listener;
    CLMHtmlView view;
    view.resize(600, 400);
    view.m_mapListener = &listener;
    QVERIFY(showPage(view, BuildInteractiveMapPage(31.5, 35.25, 8)->bytes()));
    // Column 153 is (35.25 + 180) / 360 * 256, rounded down. Row 103 lies just above the row of
    // the centre, 104, and is still within a view 400 pixels high.
    QTRY_VERIFY(m_service.requests.contains("GET /8/153/103.png"));

    view.CallPageScript("positionMap", {30, 35.25, 9});
    QTRY_COMPARE(listener.zooms, QList<double>{9});
    QCOMPARE(listener.moves, QList{QPointF(30, 35.25)});
    evaluate(view, "document.querySelector('#mapZoom button').click()");
    QTRY_COMPARE(listener.zooms, (QList<double>{9, 10}));

    // Dragging the tiles 50 pixels to the left moves the centre east, so the longitude grows. This
    // is only the second move: zooming by the button reported none.
    evaluate(view, "const mouse = (type, x) => document.getElementById('mapTiles').dispatchEvent("
                   "new MouseEvent(type, {bubbles: true, clientX: x, clientY: 100}));"
                   "mouse('mousedown', 100); mouse('mousemove', 50); mouse('mouseup', 50);");
    QTRY_COMPARE(listener.moves.size(), 2);
    QVERIFY(listener.moves.last().y() > 35.25);

    view.CallPageScript("geoLookup", {"Rome & Ostia"});
    QTRY_COMPARE(listener.found, QPointF(41.9, 12.5));
    QVERIFY(m_service.requests.contains("name=Rome%20%26%20Ostia"));
    QCOMPARE(evaluate(view, "getMapLatitude()").toDouble(), 41.9);
}

void MapPageTest::markTellsTheNameOfThePlace()
{
    CLMSettings::Instance()->m_mapservice = std::string("http://127.0.0.1:1/{z}/{x}/{y}.png");
    CLMHtmlView view;
    // Quotes, a closing script tag and a line break would each end the string or the script if
    // they were written into the page unescaped.
    const std::string name = "Jacob's \"well\" </script><b>\n";
    QVERIFY(showPage(view, BuildMapPage(32.2, 35.3, 8, name)->bytes()));
    evaluate(view, "document.querySelector('.mapMarker').click()");
    QCOMPARE(evaluate(view, "document.querySelector('.mapMarker.open').textContent").toString().toStdString(), name);
}

WEB_TEST_MAIN(MapPageTest)
#include "MapPageTest.moc"
