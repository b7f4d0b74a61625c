// How long a book takes from the click to its page, when others are open: beside another window of the bare engine with
// the same page.
//
//   opening BOOK…     the paths of books; they are opened three times over

#include "ComparedPages.h"
#include "app/Bookshelf.h"
#include "app/Notices.h"
#include "app/Stores.h"
#include "core/GlobalObjects.h"
#include "pages/PageStore.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "views/Views.h"
#include "web/HtmlView.h"
#include "web/WebScheme.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QTabWidget>
#include <QTemporaryDir>
#include <QTimer>

#include <cstdio>
#include <unistd.h>

namespace
{

/// The reader looks for the next book.
void rest()
{
    // Runs a loop instead of sleeping, so that the windows go on handling events and finish what
    // the last opening left to do.
    QEventLoop loop;
    QTimer::singleShot(1500, &loop, &QEventLoop::quit);
    loop.exec();
}

// Milliseconds from the same start: drawn includes loaded and is not the time between the two.
struct Times {
    double loaded = 0;
    double drawn = 0;
};

/// Until the view has its page, and until it shows it.
Times measure(const std::function<QWebEngineView*()>& open)
{
    rest();
    QEventLoop loop;
    QElapsedTimer timer;
    timer.start();
    QWebEngineView* const view = open();
    const auto wait = [&] {
        loop.exec();
        return double(timer.nsecsElapsed()) / 1e6;
    };
    // There is no view to connect to until open has returned. This relies on loadFinished arriving
    // when the loop runs, not inside open.
    QObject::connect(view, &QWebEngineView::loadFinished, &loop, &QEventLoop::quit);
    Times times{.loaded = wait()};
    // The first callback runs before a frame is painted and the second before the next one, so the
    // title changes only after a frame with the page was produced.
    view->page()->runJavaScript(
        QStringLiteral("requestAnimationFrame(() => requestAnimationFrame(() => document.title = 'drawn'))"));
    QObject::connect(view, &QWebEngineView::titleChanged, &loop, [&](const QString& title) {
        if (title == u"drawn")
            loop.quit();
    });
    times.drawn = wait();
    return times;
}

} // namespace

int main(int argc, char** argv)
{
    // Chromium refuses to start as root with its sandbox on.
    if (geteuid() == 0)
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    qputenv("QTWEBENGINE_CHROMIUM_FLAGS", "--renderer-process-limit=4"); // as the program has it
    const QTemporaryDir home;
    // Keeps the library and user data of this run in a temporary folder, which goes when main
    // ends. The variables have to be set before openLibrary and openUserData.
    qputenv("LANTERNIST_DATA", home.filePath("data").toUtf8());
    qputenv("LANTERNIST_SHARED", home.filePath("shared").toUtf8());
    lm::registerWebScheme();
    const QApplication application(argc, argv);
    if (argc < 2) {
        std::fputs("opening BOOK…\n", stderr);
        return 2;
    }

    lm::Notices notices;
    lm::openLibrary(notices);
    lm::openUserData(notices);
    const LM::CLMGlobalObjects& services = *LM::CLMGlobalObjects::Get();
    const lm::Bookshelf shelf(*services.m_library, *services.m_bookFactory, *services.m_bookCache);
    lm::BookLookup::setCurrent(&shelf);
    CLMProtocolHandler handler(*services.m_bookCache, *services.m_pageStore);
    lm::serveWebPages(handler, *services.m_pageStore);
    {
        // The inner block destroys both windows with their views before the page server and the
        // global objects below are taken down.
        lm::MainWindow window(*services.m_syncObject);
        lm::addBookViews(window);
        window.resize(1100, 800);
        window.show();
        QTabWidget bare;
        bare.resize(1100, 800);
        bare.show();

        std::vector<double> loaded, drawn;
        // Goes round all books three times: with two books i runs from 0 to 5 and opens 1, 2, 1,
        // 2, 1, 2. The rounds with i = 0 and 1 are printed but left out of the medians.
        for (int i = 0; i < 3 * (argc - 1); ++i) {
            CLMDocBase* document = nullptr;
            const Times ours = measure([&] {
                document = OpenDocumentFile(QString::fromLocal8Bit(argv[1 + i % (argc - 1)]));
                return FindDocView<CLMHtmlView>(document);
            });
            // Written after our own opening was timed, as only then is there a document to ask for
            // its address. The number in the name gives the bare engine a new file each time.
            const QUrl file = writePage(handler, document->GetURL(), home.filePath(QStringLiteral("%1.html").arg(i)));
            const Times engines = measure([&] {
                auto* const view = new QWebEngineView;
                bare.setCurrentIndex(bare.addTab(view, QString()));
                view->load(file);
                return view;
            });
            if (i >= argc - 1) { // each book was open before
                // Takes the ratio for each opening, so a big book weighs no more than a small one:
                // 300 ms against 200 ms counts as 1.5.
                loaded.push_back(ours.loaded / engines.loaded);
                drawn.push_back(ours.drawn / engines.drawn);
            }
            std::printf("%-36s %6.1f ms, on the screen %6.1f ms; bare engine %6.1f and %6.1f ms\n",
                        qPrintable(document->GetTitle().left(36)), ours.loaded, ours.drawn, engines.loaded,
                        engines.drawn);
        }
        std::printf("median ratio %.2f, on the screen %.2f\n", median(loaded), median(drawn));
    }
    // Serving ends while handler and store still exist, and the pointer to shelf is cleared before
    // shelf goes out of scope.
    lm::stopServingWebPages();
    lm::BookLookup::setCurrent(nullptr);
    LM::CLMGlobalObjects::Release();
    return 0;
}
