// Measures how long the library pane takes to come up with 10,000 books, and to show the largest folder.

#include "libraryui/LibraryTree.h"
#include "core/GlobalObjects.h"
#include "kit/Theme.h"
#include "libraryui/LibMan.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QTemporaryDir>

#include <cstdio>

namespace
{

// Fills a library with many books and times the pane that shows it: built from nothing, loaded
// anew, and with its largest folder closed and opened. The pane takes its services from the global
// object, so the events, the query and the filled library are put there before the first pane is
// made. Grabbing the widget paints it at once, without an event loop.
constexpr int folders = 500;
constexpr int books = 10000;
constexpr int runs = 11;

/// Half of the books lie in one folder, the others in 500.
void fill(LMLibrary::CLibrary& library)
{
    // Relies on a newly opened library having a folder of this name, whose id then serves as the
    // parent.
    const std::uint32_t bibles = library.FindFolder("Bibles")->PKID;
    std::vector<std::uint32_t> parents;
    for (int i = 0; i < folders; ++i)
        parents.push_back(library.AddFolder("Folder " + QString::number(i), bibles));
    for (int i = 1; i <= books; ++i) {
        // Scatters the numbers without repeating one, so that names and paths are unique but don't
        // come in order: books 1 and 2 get 7919 and 5838.
        const QString number = QString::number(i * 7919 % books);
        library.AddBook({0, lm::BookId(i), 1, "The Collected Works, Volume " + number, "/books/book" + number + ".zid",
                         "KJV", i % 2 ? bibles : parents[i % folders], i % 2 ? ebcBibles : ebcCommentaries});
    }
}

/// The median in milliseconds.
template <class Work>
double measure(Work work)
{
    std::vector<double> times;
    for (int run = 0; run < runs; ++run) {
        QElapsedTimer timer;
        timer.start();
        work();
        times.push_back(timer.nsecsElapsed() / 1e6);
    }
    std::sort(times.begin(), times.end());
    // The sixth of eleven sorted times, at index 5.
    return times[runs / 2];
}

} // namespace

int main(int argc, char** argv)
{
    const QTemporaryDir home;
    qputenv("LANTERNIST_SHARED", home.path().toUtf8());
    qputenv("LANTERNIST_DATA", home.path().toUtf8());
    QApplication application(argc, argv);
    lm::applyTheme(lm::Theme::blue);

    LM::CLMGlobalObjects& services = LM::CLMGlobalObjects::Instance();
    services.m_events = std::make_shared<LMUI::CEventsManager>();
    services.m_query = std::make_shared<LMUI::CUIQuery>();
    services.m_library = std::make_shared<LMLibrary::CLibrary>();
    services.m_library->Open(home.filePath("lib.db3"));
    fill(*services.m_library);

    const auto paint = [](QWidget& widget) {
        widget.resize(300, 900);
        widget.grab();
    };
    // The pane is made and destroyed inside the work, so its end is part of the time too.
    std::printf("the pane, painted       %6.1f ms\n", measure([&] {
                    CLMLibMan pane(services);
                    paint(pane);
                }));
    CLMLibMan pane(services);
    paint(pane);
    std::printf("loaded anew, painted    %6.1f ms\n", measure([&] {
                    pane.ReloadTree();
                    paint(pane);
                }));
    // Looked up after the last reload, because items found before it may no longer exist.
    lm::LibraryItem* const largest =
        pane.findChild<lm::LibraryTree*>()->findFolder(services.m_library->FindFolder("Bibles")->PKID);
    // Closed first, as opening an open folder would do nothing. The items are the 5,000 books with
    // odd numbers and the 500 folders.
    std::printf("5,500 items open        %6.1f ms\n", measure([&] {
                    largest->setExpanded(false);
                    largest->setExpanded(true);
                    paint(pane);
                }));
}
