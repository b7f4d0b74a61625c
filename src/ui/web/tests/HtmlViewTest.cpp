#include "web/HtmlView.h"
#include "markup/PageFrames.h"
#include "pages/PageStore.h"
#include "pages/ProtocolHandler.h"
#include "web/WebScheme.h"

#include <QSignalSpy>
#include <QTest>

namespace
{

/// Serves the program's resources, and whatever a test puts under an address.
class Pages : public ILMProtocolHandler
{
public:
    CLMMemBufPtr GetPage(std::string_view url) override
    {
        const QString address = QString::fromUtf8(url.data(), url.size());
        asked.append(address);
        if (address.startsWith("lm://internal/"))
            return LoadResourceByName(address.section('_', 1));
        if (address.startsWith("lm://memory/"))
            return store.Get(address.section('/', -1).toUInt());
        const auto page = pages.find(address);
        return page == pages.end() ? nullptr : std::make_shared<CLMMemBuf>(*page);
    }

    QHash<QString, QByteArray> pages;
    QStringList asked;
    CLMMemBufMap store;
};

} // namespace

class HtmlViewTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void loadsPagesUnderTheirAddress();

private:
    static QVariant evaluate(CLMHtmlView& view, const QString& script);
    static bool loads(CLMHtmlView& view, const std::string& url);

    Pages m_pages;
};

void HtmlViewTest::initTestCase()
{
    lm::serveWebPages(m_pages, m_pages.store);
}

QVariant HtmlViewTest::evaluate(CLMHtmlView& view, const QString& script)
{
    std::optional<QVariant> answer;
    view.page()->runJavaScript(script, [&](const QVariant& value) { answer = value; });
    return QTest::qWaitFor([&] { return answer.has_value(); }) ? *answer : QVariant("no answer");
}

bool HtmlViewTest::loads(CLMHtmlView& view, const std::string& url)
{
    QSignalSpy loaded(&view, &CLMHtmlView::loadFinished);
    view.Navigate(url);
    return loaded.wait(20000) && loaded.first().first().toBool();
}

void HtmlViewTest::loadsPagesUnderTheirAddress()
{
    m_pages.pages["lm://book/default/5/7/Gen+1"] = LoadHtmlPageHead()->bytes() + "In the beginning</body></html>";
    CLMHtmlView view;
    QVERIFY(loads(view, "lm://book/default/5/7/Gen+1#T:1"));
    QCOMPARE(view.GetURL(), "lm://book/default/5/7/Gen+1#T:1");
    QCOMPARE(evaluate(view, "document.body.innerText").toString(), "In the beginning");
}

int main(int argc, char** argv)
{
    lm::registerWebScheme();
    QApplication app(argc, argv);
    HtmlViewTest test;
    return QTest::qExec(&test, argc, argv);
}
#include "HtmlViewTest.moc"
