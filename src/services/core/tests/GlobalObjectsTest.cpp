/*
 * Checks the order in which CLMGlobalObjects lets go of its services. The two service classes are
 * defined here, and their destructors write into one list that the test compares after Release.
 */
#include "core/GlobalObjects.h"

#include <QTest>

static QStringList ended;

class CLMBookMap
{
public:
    ~CLMBookMap() { ended << "map"; }
};

class CLMBookCache
{
public:
    // Get must already be null while a service ends, so the plain "cache" is expected.
    ~CLMBookCache() { ended << (LM::CLMGlobalObjects::Get() ? "cache, table open" : "cache"); }
};

class GlobalObjectsTest : public QObject
{
    Q_OBJECT

private slots:
    void servicesEndBeforeThoseTheyUse()
    {
        QVERIFY(!LM::CLMGlobalObjects::Get());
        LM::CLMGlobalObjects& objects = LM::CLMGlobalObjects::Instance();
        objects.m_bookCache = std::make_shared<CLMBookCache>();
        objects.m_bookMap = std::make_shared<CLMBookMap>();
        QCOMPARE(&LM::CLMGlobalObjects::Instance(), &objects);
        QCOMPARE(LM::CLMGlobalObjects::Get(), &objects);

        LM::CLMGlobalObjects::Release();
        QCOMPARE(ended, QStringList({"cache", "map"}));
        QVERIFY(!LM::CLMGlobalObjects::Get());
        // Releasing again with nothing left must do no harm.
        LM::CLMGlobalObjects::Release();
    }
};

QTEST_GUILESS_MAIN(GlobalObjectsTest)
#include "GlobalObjectsTest.moc"
