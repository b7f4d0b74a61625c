// How long a passage that the user types takes to move three open books, and how long the bare engine takes to load the
// same three pages.
//
//   passages BOOK BOOK BOOK     the paths of Bibles or commentaries

#include "app/Bookshelf.h"
#include "app/Notices.h"
#include "app/Stores.h"
#include "core/GlobalObjects.h"
#include "pages/PageStore.h"
#include "pages/ProtocolHandler.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "views/BookDoc.h"
#include "views/QuickFind.h"
#include "views/Views.h"
#include "web/WebScheme.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QSplitter>
#include <QTemporaryDir>

#include <algorithm>
#include <cstdio>
#include <unistd.h>

namespace
{

using Views = std::vector<QWebEngineView*>;

/// Until each view has loaded a page.
double milliseconds(const Views& views, const std::function<void()>& load)
{
    QEventLoop loop;
    std::size_t loaded = 0;
    for (QWebEngineView* const view : views)
        QObject::connect(view, &QWebEngineView::loadFinished, &loop, [&] {
            if (++loaded == views.size())
                loop.quit();
        });
    QElapsedTimer timer;
    timer.start();
    load();
    loop.exec();
    return static_cast<double>(timer.nsecsElapsed()) / 1e6;
}

/// The page as a file, with its style sheet in it and without the program's scripts.
QUrl writePage(CLMProtocolHandler& handler, const std::string& url, const QString& path)
{
    QByteArray page = handler.GetPage(url)->bytes();
    page = "<html><head><meta charset=utf-8><style>" + handler.GetPage("lm://internal/html_lmstyle.css")->bytes() +
           "</style></head>" + page.mid(page.indexOf("<body"));
    CLMMemBuf(page).WriteToFile(path);
    return QUrl::fromLocalFile(path);
}

} // namespace

int main(int argc, char** argv)
{
    if (geteuid() == 0)
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    const QTemporaryDir home;
    qputenv("LANTERNIST_DATA", home.filePath("data").toUtf8());
    qputenv("LANTERNIST_SHARED", home.filePath("shared").toUtf8());
    lm::registerWebScheme();
    const QApplication application(argc, argv);
    if (argc != 4) {
        std::fputs("passages BOOK BOOK BOOK\n", stderr);
        return 2;
    }

    lm::Notices notices;
    lm::openLibrary(notices);
    lm::openUserData();
    const LM::CLMGlobalObjects& services = *LM::CLMGlobalObjects::Get();
    const lm::Bookshelf shelf(*services.m_library, *services.m_bookFactory, *services.m_bookCache);
    lm::BookLookup::setCurrent(&shelf);
    CLMProtocolHandler handler(*services.m_bookCache, *services.m_pageStore);
    lm::serveWebPages(handler, *services.m_pageStore);
    {
        lm::MainWindow window(*services.m_syncObject);
        lm::addBookViews(window);
        window.resize(1500, 800);
        window.show();
        Views ours;
        for (int book = 0; book < 3; ++book) {
            const std::string path = argv[book + 1];
            LMLibrary::_sBook record;
            record.BOOKID = services.m_bookCache->OpenBook(CLMLibraryLocation(path))->GetInformation()->GetBookId();
            record.LOCATION = path;
            services.m_library->AddBook(record);
            CLMDocBase* const document = OpenDocumentFile(QString::fromStdString(path));
            window.tabs().MoveToNewWorkspace(document->GetMainView(), book);
            ours.push_back(FindDocView<CLMView>(document));
        }
        QSplitter bare;
        Views engines;
        for (int view = 0; view < 3; ++view) {
            engines.push_back(new QWebEngineView);
            bare.addWidget(engines.back());
        }
        bare.resize(1500, 800);
        bare.show();

        std::vector<double> ratios;
        for (const char* passage :
             {"Gen 1", "John 3", "Ps 119", "Rom 8", "Gen 2", "John 4", "Ps 23", "Rom 9", "Is 53"}) {
            const double typed = milliseconds(ours, [&] { QuickFind(passage); });
            std::vector<QUrl> files;
            for (std::size_t view = 0; view < 3; ++view)
                files.push_back(writePage(handler, static_cast<CLMView*>(ours[view])->GetAddress(),
                                          home.filePath(QStringLiteral("%1%2.html").arg(passage).arg(view))));
            const double plain = milliseconds(engines, [&] {
                for (std::size_t view = 0; view < 3; ++view)
                    engines[view]->load(files[view]);
            });
            ratios.push_back(typed / plain);
            std::printf("%-8s %6.1f ms, bare engine %6.1f ms\n", passage, typed, plain);
        }
        std::ranges::sort(ratios);
        std::printf("median ratio %.2f\n", ratios[ratios.size() / 2]);
    }
    lm::stopServingWebPages();
    lm::BookLookup::setCurrent(nullptr);
    LM::CLMGlobalObjects::Release();
    return 0;
}
