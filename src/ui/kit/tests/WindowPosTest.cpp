/*
 * Stores the places of windows with CLMWindowPos and reads them back, either into another window
 * or as the raw text of the entry in the user archive. Places are kept by name within one entry,
 * which init() removes so that the tests don't see each other's places. Each call uses a new
 * CLMWindowPos, so what is remembered between calls can't come from that object.
 */
#include "kit/WindowPos.h"
#include "core/UserArchive.h"

#include <QGuiApplication>
#include <QRegularExpression>
#include <QScreen>
#include <QTest>
#include <QWidget>

static const std::string entry = "settings\\windowpos.xml";

class WindowPosTest : public QObject
{
    Q_OBJECT

private slots:
    // QTest calls this before each test and each of its data rows.
    void init() { RemoveUserArchiveEntry(entry); }

    void windowStaysPutWithoutAStoredPlace()
    {
        QWidget window;
        window.setGeometry(10, 20, 300, 200);
        QVERIFY(!CLMWindowPos(&window).Restore("MainWindow"));
        QCOMPARE(window.geometry(), QRect(10, 20, 300, 200));
    }

    void windowComesBack_data()
    {
        QTest::addColumn<int>("endedAs");
        QTest::addColumn<bool>("isMaximized");
        QTest::newRow("normal") << int(Qt::WindowNoState) << false;
        QTest::newRow("maximised") << int(Qt::WindowMaximized) << true;
        // A window that ended minimised comes back in its normal state, not hidden from the
        // reader.
        QTest::newRow("minimised") << int(Qt::WindowMinimized) << false;
    }

    void windowComesBack()
    {
        QFETCH(int, endedAs);
        QFETCH(bool, isMaximized);
        // As high as the screen, below a title bar.
        const QRect place = QGuiApplication::primaryScreen()->availableGeometry().adjusted(40, 20, -40, -1);
        QWidget window;
        window.setGeometry(place);
        window.show();
        window.setWindowState(Qt::WindowState(endedAs));
        QVERIFY(CLMWindowPos(&window).Save("MainWindow"));

        QWidget next;
        // The entry exists by now, but holds no place under this name.
        QVERIFY(!CLMWindowPos(&next).Restore("OtherWindow"));
        QVERIFY(CLMWindowPos(&next).Restore("MainWindow"));
        next.show();
        QCOMPARE(next.isMaximized(), isMaximized);
        next.showNormal();
        // Holds for the maximised row too, so Save has to store the normal place and not the one
        // that fills the screen.
        QCOMPARE(next.geometry(), place);
    }

    void placeIsStoredInItsForm()
    {
        QWidget window;
        window.setGeometry(10, 20, 300, 200);
        QVERIFY(CLMWindowPos(&window).Save("MainWindow"));
        const QString text = QString::fromStdString(ReadUserArchiveText(entry).value());
        QStringList values;
        // Finds only elements that hold a whole number; of a name with dots just the last part is
        // kept.
        static const QRegularExpression element(QStringLiteral("<([\\w.]+)>(-?\\d+)</"));
        for (const QRegularExpressionMatch& match : element.globalMatch(text))
            values += match.captured(1).section(u'.', -1) + u'=' + match.captured(2);
        // The right and lower edges are left + width and top + height, so 10 + 300 = 310 and 20 +
        // 200 = 220, one more than QRect::right() and bottom() give.
        QCOMPARE(values.join(u' '),
                 QStringLiteral("flags=0 showCmd=1 x=0 y=0 x=0 y=0 left=10 right=310 top=20 bottom=220"));
    }

    void windowOfAScreenThatIsGoneCanBeSeen()
    {
        QWidget window;
        window.setGeometry(50000, -3000, 400, 300);
        QVERIFY(CLMWindowPos(&window).Save("MainWindow"));
        QWidget next;
        QVERIFY(CLMWindowPos(&next).Restore("MainWindow"));
        const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
        QVERIFY(screen.contains(next.geometry()));
        // The geometry of a QWidget leaves out its frame, so there must be room above it for the
        // title bar.
        QVERIFY2(next.geometry().top() > screen.top() + 20, "its title bar is above the screen");

        const auto stored = ReadUserArchiveText(entry); // for the day when the screen is there again
        // The window is still where Restore moved it, so saving keeps the far place instead of the
        // makeshift one.
        QVERIFY(CLMWindowPos(&next).Save("MainWindow"));
        QCOMPARE(ReadUserArchiveText(entry), stored);
        next.setGeometry(100, 200, 300, 200); // the reader has moved it
        QVERIFY(CLMWindowPos(&next).Save("MainWindow"));
        QVERIFY(ReadUserArchiveText(entry) != stored);
    }
};

QTEST_MAIN(WindowPosTest)
#include "WindowPosTest.moc"
