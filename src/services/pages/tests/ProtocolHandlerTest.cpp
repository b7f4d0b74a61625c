#include "pages/ProtocolHandler.h"
#include "books/BookCache.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "pages/PageStore.h"

#include <QTemporaryDir>
#include <QTest>

namespace
{

/// Tells which section it was asked for; has no page for section 9.
class SmallBook : public CLMBook
{
public:
    void Open(const CLMLibraryLocation&) override {}
    CLMMemBufPtr GetContent(const CLMLocation& location, CLMPageRequest request) const override
    {
        const auto& place = dynamic_cast<const CLMBookLocation&>(location);
        if (place.GetSection() == 9 || !request.withHead || !request.withTail || !request.wholePage)
            return nullptr;
        return std::make_shared<CLMMemBuf>("section " + QByteArray::number(place.GetSection()));
    }
    bool CanDisplay(const CLMLocation&) const override { return true; }
    CLMMemBufPtr GetRangeContent(const BCVRange&) const override { return nullptr; }
    std::shared_ptr<const CLMBookInformation> GetInformation() const override
    {
        return std::make_shared<CLMBookInformation>(lm::BookFacts{.id = lm::BookId(5)});
    }
    std::shared_ptr<CLMBookStructure> GetStructure() const override { return nullptr; }
};

} // namespace

class ProtocolHandlerTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void pageOfAddress_data();
    void pageOfAddress();
    void styleSheetEndsWithTheReadersColours();
    void memoryPageStaysUntilTaken();

private:
    QTemporaryDir m_folder;
    CLMBookFactory m_factory;
    CLMBookCache m_books{m_factory, [this](lm::BookId id) {
                             return id == 5 ? m_folder.filePath("a.small").toStdString() : std::string();
                         }};
    CLMMemBufMap m_store;
    CLMProtocolHandler m_handler{m_books, m_store};
};

void ProtocolHandlerTest::initTestCase()
{
    m_factory.AddKind(".small", [] { return std::make_shared<SmallBook>(); });
    for (const char* name : {"a.small", "picture.png"}) {
        QFile file(m_folder.filePath(name));
        QVERIFY(file.open(QIODevice::WriteOnly) && file.write(name));
    }
}

void ProtocolHandlerTest::pageOfAddress_data()
{
    QTest::addColumn<QByteArray>("url");
    QTest::addColumn<QByteArray>("start"); // null: there is no page at all
    const QByteArray picturePage = "<html><img src=\"lm://internal/image_nocontent.png\">";
    const auto url = [](const std::string& text) { return QByteArray::fromStdString(text); };

    QTest::newRow("place in a book") << url(MakeBookUrl(lm::BookId(5), 3, "x")) << QByteArray("section 3");
    QTest::newRow("place that the book lacks") << url(MakeBookUrl(lm::BookId(5), 9, "x")) << QByteArray();
    QTest::newRow("book that the library lacks") << url(MakeBookUrl(lm::BookId(6), 3, "x")) << QByteArray();
    const std::string file = m_folder.filePath("picture.png").toStdString();
    QTest::newRow("file") << url(MakeFileUrl(file)) << QByteArray("picture.png");
    QTest::newRow("file that isn't there") << url(MakeFileUrl(file + "x")) << picturePage;
    QTest::newRow("picture by name") << QByteArray("lm://internal/image_place.bmp") << QByteArray("BM");
    QTest::newRow("page by number") << QByteArray("lm://internal/html_457") << QByteArray("<html>");
    QTest::newRow("resource without a kind") << QByteArray("lm://internal/place.bmp") << picturePage;
    QTest::newRow("resource of an unknown kind") << QByteArray("lm://internal/sound_place.bmp") << QByteArray();
    QTest::newRow("resource that isn't there") << QByteArray("lm://internal/image_nothing.png") << QByteArray();
    QTest::newRow("no address") << QByteArray("lm://nothing/default/1") << picturePage;
}

void ProtocolHandlerTest::pageOfAddress()
{
    QFETCH(QByteArray, url);
    QFETCH(QByteArray, start);
    const CLMMemBufPtr page = m_handler.GetPage(url.toStdString());
    QCOMPARE(page == nullptr, start.isNull());
    if (page)
        QCOMPARE(page->bytes().left(start.size()), start);
}

void ProtocolHandlerTest::styleSheetEndsWithTheReadersColours()
{
    QVERIFY(m_handler.GetPage("lm://internal/html_lmstyle.css")->bytes().endsWith(".jesustext { color:#FF0000; }"));
}

void ProtocolHandlerTest::memoryPageStaysUntilTaken()
{
    const std::uint32_t first = m_store.Store(std::make_shared<CLMMemBuf>("first"));
    const std::uint32_t second = m_store.Store(std::make_shared<CLMMemBuf>("second"));
    for (int visit = 0; visit < 2; ++visit)
        QCOMPARE(m_handler.GetPage(MakeMemoryUrl(first))->bytes(), QByteArray("first"));
    m_store.Take(first);
    QCOMPARE(m_handler.GetPage(MakeMemoryUrl(first))->GetSize(), 0u);
    QCOMPARE(m_handler.GetPage(MakeMemoryUrl(second))->bytes(), QByteArray("second"));
}

QTEST_GUILESS_MAIN(ProtocolHandlerTest)
#include "ProtocolHandlerTest.moc"
