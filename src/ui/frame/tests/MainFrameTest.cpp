#include "frame/MainFrame.h"
#include "books/zid/ZidBook.h"
#include "locations/InternalUrl.h"
#include "pages/PageStore.h"
#include "pages/ProtocolHandler.h"
#include "views/View.h"
#include "web/WebScheme.h"
#include "words/SearchRuns.h"
#include "zidwriter/ZidWriter.h"

#include <QApplication>
#include <QTemporaryDir>
#include <QTest>

namespace
{

class NoRuns : public lm::SearchRuns
{
public:
    std::optional<CLMSearchParams> request(lm::RunKey) const override { return {}; }
    std::vector<std::int32_t> sectionHits(lm::RunKey, lm::BookId, std::int32_t) const override { return {}; }
};

constexpr lm::BookId bible(7);

} // namespace

class MainFrameTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void comesBackWhereItWasLeft();
    void forgetsABookThatWasNotThere();

private:
    void openAndClose(lm::BookId book);

    QTemporaryDir m_folder;
    NoRuns m_runs;
    CLMBookFactory m_factory;
    CLMBookCache m_books{
        m_factory, [this](lm::BookId book) { return m_folder.filePath(QString::number(book) + ".zid").toStdString(); }};
    CLMMemBufMap m_pages;
    CLMProtocolHandler m_handler{m_books, m_pages};
};

void MainFrameTest::initTestCase()
{
    lm::ZidWriter writer({.id = bible,
                          .kind = lm::ZidWriter::Kind::Verses,
                          .title = "Small Bible",
                          .abbreviation = "KJV",
                          .category = "Bibles",
                          .syncType = "verse"});
    writer.beginNode({.level = 0, .title = "Small Bible", .startsPage = true});
    writer.beginNode({.level = 1, .sync = {1}, .startsPage = true});
    for (std::uint8_t chapter = 1; chapter <= 2; ++chapter) {
        writer.beginNode({.level = 2, .sync = {1, chapter}, .startsPage = chapter > 1});
        writer.beginNode({.level = 3, .sync = {1, chapter, 1}});
        writer.text("A verse.");
    }
    writer.write(m_folder.filePath("7.zid"));
    m_factory.AddKind(".zid", [this] { return std::make_shared<CLMZidBook>(m_runs); });
    lm::serveWebPages(m_handler, m_pages);
}

void MainFrameTest::openAndClose(lm::BookId book)
{
    auto* view = new CLMView(m_books);
    view->Open(MakeBcvUrl(book, {BCV(1, 2, 1), BCV(1, 2, 1)}, {}));
    CMainFrame window(view, [](const CLMBookLocation&) { return nullptr; });
    window.show();
    QVERIFY(window.close());
}

void MainFrameTest::comesBackWhereItWasLeft()
{
    openAndClose(bible);
    auto* view = new CLMView(m_books);
    view->Open(lm::lastAddress());
    const CMainFrame window(view, [](const CLMBookLocation&) { return nullptr; });
    QCOMPARE(view->GetSectionTitle(), "Genesis 2:1");
    QCOMPARE(window.windowTitle(), "Genesis 2:1 – Small Bible – Lanternist");
}

/// Else each start would show the same message.
void MainFrameTest::forgetsABookThatWasNotThere()
{
    openAndClose(lm::BookId(99));
    QCOMPARE(lm::lastAddress(), "");
}

int main(int argc, char** argv)
{
    lm::registerWebScheme();
    const QApplication application(argc, argv);
    MainFrameTest test;
    return QTest::qExec(&test, argc, argv);
}
#include "MainFrameTest.moc"
