// How long a chapter takes from its address to a loaded page, and how long the bare engine takes for the same page.
//
//   chapters BOOK     the path of a Bible

#include "base/Resources.h"
#include "books/BookCache.h"
#include "books/zid/ZidBook.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "markup/PageFrames.h"
#include "pages/PageStore.h"
#include "pages/ProtocolHandler.h"
#include "views/View.h"
#include "web/WebScheme.h"
#include "words/SearchRuns.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QTemporaryDir>

#include <cstdio>
#include <limits>
#include <unistd.h>

namespace
{

double milliseconds(QWebEngineView& view, const std::function<void()>& load)
{
    QEventLoop loop;
    QObject::connect(&view, &QWebEngineView::loadFinished, &loop, &QEventLoop::quit);
    QElapsedTimer timer;
    timer.start();
    load();
    loop.exec();
    return timer.nsecsElapsed() / 1e6;
}

} // namespace

int main(int argc, char** argv)
{
    if (geteuid() == 0)
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    lm::registerWebScheme();
    const QApplication application(argc, argv);
    if (argc != 2) {
        std::fputs("chapters BOOK\n", stderr);
        return 2;
    }

    const lm::SearchRuns runs;
    CLMBookFactory factory;
    factory.AddKind(".zid", [&runs] { return std::make_shared<CLMZidBook>(runs); });
    CLMBookCache books(factory, [&](lm::BookId) { return std::string(argv[1]); });
    CLMMemBufMap store;
    CLMProtocolHandler handler(books, store);
    lm::serveWebPages(handler, store);
    const CLMBookPtr bible = books.OpenBook(CLMLibraryLocation(std::string(argv[1])));
    if (!bible)
        return 1;
    const lm::BookId id = bible->GetInformation()->GetBookId();

    CLMView view(books);
    QWebEngineView bare;
    for (QWidget* window : {static_cast<QWidget*>(&view), static_cast<QWidget*>(&bare)}) {
        window->resize(900, 800);
        window->show();
    }
    const QTemporaryDir folder;
    const struct {
        const char* name;
        BCV verse;
    } chapters[] = {{"Psalm 117", {19, 117, 1}}, {"Genesis 1", {1, 1, 1}}, {"Psalm 119", {19, 119, 1}}};
    for (const auto& chapter : chapters) {
        const std::string url = MakeBcvUrl(id, {chapter.verse, chapter.verse}, {});
        // The same page from a file, with its style sheet in it and without the program's scripts.
        QByteArray page = handler.GetPage(url)->bytes();
        page = "<html><head><meta charset=utf-8><style>" + handler.GetPage("lm://internal/html_lmstyle.css")->bytes() +
               "</style></head>" + page.mid(page.indexOf("<body"));
        const QUrl file = QUrl::fromLocalFile(folder.filePath("page.html"));
        CLMMemBuf(page).WriteToFile(file.toLocalFile());

        // Other work on the machine disturbs the best run least.
        double ours = std::numeric_limits<double>::max();
        double engines = ours;
        for (int run = 0; run < 30; ++run) {
            ours = std::min(ours, milliseconds(view, [&] { view.Open(url); }));
            engines = std::min(engines, milliseconds(bare, [&] { bare.load(file); }));
        }
        std::printf("%-10s %6.1f ms, bare engine %6.1f ms\n", chapter.name, ours, engines);
    }
    return 0;
}
