// How long a passage that the user types takes to move the open books, and how long the bare engine takes to load the
// same pages: once with a window for each book, once with all books side by side in one, whole chapters.
//
//   passages BOOK BOOK…     the paths of Bibles or commentaries

#include "ComparedPages.h"
#include "app/Bookshelf.h"
#include "app/Notices.h"
#include "app/Stores.h"
#include "books/parallel/ParallelBookFile.h"
#include "core/GlobalObjects.h"
#include "pages/PageStore.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "views/QuickFind.h"
#include "views/Views.h"
#include "web/WebScheme.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QRandomGenerator>
#include <QSplitter>
#include <QTemporaryDir>
#include <QTimer>
#include <QWebEngineView>

#include <cstdio>
#include <unistd.h>

namespace
{

using Views = std::vector<QWebEngineView*>;

/// Windows go on painting for a while when their pages are there.
void rest()
{
    QEventLoop loop;
    QTimer::singleShot(250, &loop, &QEventLoop::quit);
    loop.exec();
}

// Milliseconds since load was called. Both count from that one start, so drawn is never less than
// loaded.
struct Times {
    double loaded = 0;
    double drawn = 0;
};

/// Until all views have a page, and until all show it.
Times measure(const Views& views, const std::function<void()>& load)
{
    rest();
    QEventLoop loop;
    // Shared by the handlers of all views. The connections are bound to loop and end with it, so
    // none of them touches these counters after measure has returned.
    std::size_t loaded = 0, drawn = 0;
    // The same views are measured for passage after passage. A new number each time keeps a title
    // left from an earlier round from being counted as this one's.
    const QString isDrawn = QStringLiteral("drawn %1").arg(QRandomGenerator::global()->generate());
    for (QWebEngineView* const view : views) {
        // Connected before load is called, so that no quick page is missed. It counts signals and
        // not views: each view has to finish exactly one load, and with three views the third
        // signal ends the wait.
        QObject::connect(view, &QWebEngineView::loadFinished, &loop, [&] {
            if (++loaded == views.size())
                loop.quit();
        });
        QObject::connect(view, &QWebEngineView::titleChanged, &loop, [&](const QString& title) {
            // The title is compared first, so the page's own title doesn't raise the count.
            if (title == isDrawn && ++drawn == views.size())
                loop.quit();
        });
    }
    Times times;
    QElapsedTimer timer;
    timer.start();
    const auto wait = [&] {
        loop.exec();
        return static_cast<double>(timer.nsecsElapsed()) / 1e6;
    };
    load();
    times.loaded = wait();
    // The engine begins a second picture when the first is on its way to the screen.
    for (QWebEngineView* const view : views)
        view->page()->runJavaScript(
            QStringLiteral("requestAnimationFrame(() => requestAnimationFrame(() => document.title = '%1'))")
                .arg(isDrawn));
    times.drawn = wait();
    return times;
}

/// Shows the passages in both, one after the other. Of these, one can be all that counts.
void compare(const char* title, CLMProtocolHandler& handler, const std::vector<CLMDocBase*>& documents,
             const std::vector<std::string>& passages, const std::string& counted = {})
{
    // Holds the pages for the bare engine and is removed when compare returns, so the files last
    // through all passages.
    const QTemporaryDir folder;
    QSplitter bare;
    Views ours, engines;
    for (CLMDocBase* const document : documents) {
        ours.push_back(FindDocView<QWebEngineView>(document));
        // The splitter becomes the parent in addWidget and deletes these views with itself, while
        // those in ours stay with their documents.
        engines.push_back(new QWebEngineView);
        bare.addWidget(engines.back());
    }
    // Gives the bare views together as much room as our window has, to keep the work of layout and
    // painting comparable.
    bare.resize(ours.front()->window()->size());
    bare.show();

    std::vector<double> loaded, drawn;
    for (const std::string& passage : passages) {
        // One call has to move every open book, since measure waits for all views in ours.
        const Times typed = measure(ours, [&] { QuickFind(QString::fromStdString(passage)); });
        std::vector<QUrl> files;
        // Follows the typed passage because GetURL is asked for the page the document shows now.
        // Each view has one file, overwritten for every passage.
        for (std::size_t view = 0; view < ours.size(); ++view)
            files.push_back(
                writePage(handler, documents[view]->GetURL(), folder.filePath(QStringLiteral("%1.html").arg(view))));
        // All bare views start loading together, as our books do, so both sides share the
        // processor among the same number of pages.
        const Times plain = measure(engines, [&] {
            for (std::size_t view = 0; view < ours.size(); ++view)
                engines[view]->load(files[view]);
        });
        // The other passages are still shown and printed but stay out of the medians. At least one
        // passage has to equal counted, or the lists stay empty.
        if (counted.empty() || passage == counted) {
            loaded.push_back(typed.loaded / plain.loaded);
            drawn.push_back(typed.drawn / plain.drawn);
        }
        std::printf("%-8s %6.1f ms, on the screen %6.1f ms; bare engine %6.1f and %6.1f ms\n", passage.c_str(),
                    typed.loaded, typed.drawn, plain.loaded, plain.drawn);
    }
    std::printf("%s: median ratio %.2f, on the screen %.2f\n\n", title, median(loaded), median(drawn));
}

// Opens the book to learn its id, then records that id with the path in the library. The id is
// what the parallel settings list in place of a path.
std::int32_t addToLibrary(const std::string& path)
{
    const LM::CLMGlobalObjects& services = *LM::CLMGlobalObjects::Get();
    LMLibrary::_sBook record;
    record.BOOKID = services.m_bookCache->OpenBook(CLMLibraryLocation(path))->GetInformation()->GetBookId();
    record.LOCATION = QString::fromStdString(path);
    services.m_library->AddBook(record);
    return record.BOOKID;
}

} // namespace

int main(int argc, char** argv)
{
    if (geteuid() == 0)
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    // The run gets an empty library and fresh user data, which is why the books are added by hand
    // below.
    const QTemporaryDir home;
    qputenv("LANTERNIST_DATA", home.filePath("data").toUtf8());
    qputenv("LANTERNIST_SHARED", home.filePath("shared").toUtf8());
    lm::registerWebScheme();
    const QApplication application(argc, argv);
    if (argc < 2) {
        std::fputs("passages BOOK BOOK…\n", stderr);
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
    const std::vector<std::string> paths(argv + 1, argv + argc);
    CLMParallelSettings settings;
    settings.m_verseCount = 0;
    // The list keeps the order of the command line. All books must be in the library before the
    // parallel file is made from it.
    for (const std::string& path : paths)
        settings.m_TranslationList.push_back(addToLibrary(path));
    {
        lm::MainWindow window(*services.m_syncObject);
        lm::addBookViews(window);
        window.resize(1500, 800);
        window.show();
        std::vector<CLMDocBase*> documents;
        for (const std::string& path : paths) {
            CLMDocBase* const document = OpenDocumentFile(QString::fromStdString(path));
            // The number of documents so far serves as the index: the first book goes to 0, the
            // second to 1. It has to be read before push_back.
            window.tabs().MoveToNewWorkspace(document->GetMainView(), int(documents.size()));
            documents.push_back(document);
        }
        // Neighbouring passages lie in different books of the Bible, so each step is a long jump,
        // unlike the steps to the next chapter further down.
        compare("a window for each", handler, documents,
                {"Gen 1", "John 3", "Ps 119", "Rom 8", "Gen 2", "John 4", "Ps 23", "Rom 9", "Is 53"});
    }
    {
        // The file is saved with its settings before it is opened, because OpenDocumentFile gets
        // nothing but its name. The first window is gone by now, so its views don't compete with
        // this one.
        const std::unique_ptr<CLMParallelBookFile> file = CreateParallelBookFile(*services.m_library);
        file->SetSettings(settings);
        file->Save();
        lm::MainWindow window(*services.m_syncObject);
        lm::addBookViews(window);
        window.resize(1500, 800);
        window.show();
        // One document holds all books here, so measure waits for a single view on either side.
        const std::vector documents{OpenDocumentFile(file->GetFileName())};
        compare("side by side, a step", handler, documents,
                {"Gen 1", "Gen 2", "Gen 3", "John 3", "John 4", "John 5", "Rom 8", "Rom 9", "Rom 10"});
        std::vector<std::string> psalm;
        // Builds Gen 1, Ps 119, Gen 2, Ps 119 and so on. The chapter in between makes every Ps 119
        // a real move; of the 18 passages the nine psalms count.
        for (int chapter = 1; chapter <= 9; ++chapter)
            psalm.insert(psalm.end(), {"Gen " + std::to_string(chapter), "Ps 119"});
        compare("side by side, Psalm 119", handler, documents, psalm, "Ps 119");
    }
    // Both windows are closed by now, so no view can ask for a page while serving stops and the
    // shared objects are released.
    lm::stopServingWebPages();
    lm::BookLookup::setCurrent(nullptr);
    LM::CLMGlobalObjects::Release();
    return 0;
}
