/*
 * Lets tests drive a web view with pages from the program's resources, a memory store or a table
 * keyed by full address. The handler serves from construction to destruction, so it has to outlive
 * the loads that need it. The load helpers share one wait that blocks until the view reports a
 * result, after which scripts can be evaluated.
 */
#include "PageTester.h"

#include "base/Resources.h"
#include "web/WebScheme.h"

#include <QSignalSpy>
#include <QTest>

TestPages::TestPages()
{
    lm::serveWebPages(*this, store);
}

TestPages::~TestPages()
{
    lm::stopServingWebPages();
}

CLMMemBufPtr TestPages::GetPage(std::string_view url)
{
    const QString address = QString::fromUtf8(url.data(), url.size());
    if (address.startsWith("lm://internal/"))
        return LoadResourceByName(address.section('_', 1));
    if (address.startsWith("lm://memory/"))
        return store.Get(address.section('/', -1).toUInt());
    const auto page = pages.find(address);
    return page == pages.end() ? nullptr : std::make_shared<CLMMemBuf>(*page);
}

static bool waitForPage(CLMHtmlView& view, const std::function<void()>& load)
{
    // The spy must exist before the load starts, or a signal sent during load() would be missed.
    QSignalSpy loaded(&view, &CLMHtmlView::loadFinished);
    load();
    // On a timeout the && stops before first() touches an empty list.
    return (!loaded.isEmpty() || loaded.wait(30000)) && loaded.first().first().toBool();
}

bool loadPage(CLMHtmlView& view, const std::string& url)
{
    return waitForPage(view, [&] { view.Navigate(url); });
}

bool showPage(CLMHtmlView& view, const QByteArray& html)
{
    return waitForPage(view, [&] { view.ShowPage(std::make_shared<CLMMemBuf>(html)); });
}

bool goOn(CLMHtmlView& view, const std::string& url)
{
    return waitForPage(view, [&] { view.GoOn(url); });
}

QVariant evaluate(CLMHtmlView& view, const QString& script)
{
    constexpr int patience = 30000; // thousands of lines take a busy machine long
    const auto ask = [&](const auto& take) { view.page()->runJavaScript(script, take); };
    const auto answer = waitForAnswer<QVariant>(ask, patience);
    // A string stands in for the missing value, so a script that really returns this text looks
    // the same.
    return answer.value_or(QVariant("no answer"));
}

int runWebTest(int argc, char** argv, const std::function<int(int, char**)>& test)
{
    lm::registerWebScheme();
    const QApplication application(argc, argv);
    // The macro creates the test object inside this call, so it is destroyed before the
    // application.
    return test(argc, argv);
}
