#pragma once

#include "pages/PageStore.h"
#include "pages/ProtocolHandler.h"
#include "web/HtmlView.h"
#include "web/tests/Answer.h"

#include <QApplication>

/// Serves the program's resources, and the pages that a test puts under an address.
class TestPages : public ILMProtocolHandler
{
public:
    /// Answers every view from now on.
    TestPages();
    ~TestPages() override;

    CLMMemBufPtr GetPage(std::string_view url) override;

    QHash<QString, QByteArray> pages;
    CLMMemBufMap store;
};

/// Waits until the page is there; false when it couldn't be loaded.
bool loadPage(CLMHtmlView& view, const std::string& url);
bool showPage(CLMHtmlView& view, const QByteArray& html);
bool goOn(CLMHtmlView& view, const std::string& url);

/// The value of an expression in the page.
QVariant evaluate(CLMHtmlView& view, const QString& script);

/// main() of a test with pages: the engine wants to know of them before the application is there.
int runWebTest(int argc, char** argv, const std::function<int(int, char**)>& test);

#define WEB_TEST_MAIN(TestClass)                                                                                       \
    int main(int argc, char** argv)                                                                                    \
    {                                                                                                                  \
        return runWebTest(argc, argv, [](int count, char** arguments) {                                                \
            TestClass test;                                                                                            \
            return QTest::qExec(&test, count, arguments);                                                              \
        });                                                                                                            \
    }
