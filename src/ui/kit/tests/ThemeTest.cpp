#include "kit/Theme.h"

#include <QRegularExpression>
#include <QtTest>

class ThemeTest : public QObject
{
    Q_OBJECT

private slots:
    void picturesOfControlsAreThere_data();
    void picturesOfControlsAreThere();
};

void ThemeTest::picturesOfControlsAreThere_data()
{
    QTest::addColumn<lm::Theme>("theme");
    QTest::newRow("light") << lm::Theme::blue;
    QTest::newRow("dark") << lm::Theme::black;
}

void ThemeTest::picturesOfControlsAreThere()
{
    QFETCH(lm::Theme, theme);
    lm::applyTheme(theme);
    static const QRegularExpression picture("url\\((:[^)]+)\\)");
    auto pictures = picture.globalMatch(qApp->styleSheet());
    QVERIFY(pictures.hasNext());
    while (pictures.hasNext()) {
        const QString file = pictures.next().captured(1);
        QVERIFY2(QFile::exists(file), qPrintable(file));
    }
}

QTEST_MAIN(ThemeTest)
#include "ThemeTest.moc"
