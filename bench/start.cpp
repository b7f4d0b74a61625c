// What the program's own share of a start costs: preferences, library and the user's notes, on the second start of a
// user. The browser engine and the windows come on top.

#include "app/Notices.h"
#include "app/Stores.h"
#include "core/GlobalObjects.h"
#include "core/SettingsFile.h"
#include "library/Library.h"
#include "zidwriter/ZidWriter.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QTemporaryDir>

#include <cstdio>

using LM::CLMGlobalObjects;

// Times the start of the program on a throwaway home with 100 tiny books: first a new user's start
// as a whole, then three later starts in parts, each after CLMGlobalObjects::Release(). measure()
// prints a time and also returns it, so that main() can add the parts up for the "together" line.
// The environment has to point into the temporary folder before the application and the paths are
// made, and the first start saves the preferences that the later runs load.
static double measure(const char* what, const std::function<void()>& work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    const double milliseconds = static_cast<double>(timer.nsecsElapsed()) / 1e6;
    std::printf("%-40s %7.2f ms\n", what, milliseconds);
    return milliseconds;
}

int main(int argc, char* argv[])
{
    // Declared first and so destroyed last, after the objects that use files below it.
    const QTemporaryDir home;
    qputenv("LANTERNIST_DATA", home.filePath("data").toUtf8());
    qputenv("LANTERNIST_SHARED", home.filePath("shared").toUtf8());
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    const CLMAppPaths paths;
    // Each book has its own id and a file named after it, "1.zid" to "100.zid".
    for (int book = 1; book <= 100; ++book) {
        lm::ZidWriter writer(
            {.id = book, .title = "Small", .abbreviation = "S", .category = "Bibles", .syncType = "verse"});
        writer.beginNode({});
        writer.text("In the beginning");
        writer.write(paths.GetBooksFolder() + QStringLiteral("/%1.zid").arg(book));
    }
    lm::Notices notices;
    measure("a new user's start, with 100 books", [&notices] {
        lm::openLibrary(notices);
        lm::openUserData(notices);
        SaveSettings();
    });
    for (int run = 0; run < 3; ++run) {
        CLMGlobalObjects::Release();
        double all = measure("preferences", [] { LoadSettings(); });
        all += measure("library", [&notices] { lm::openLibrary(notices); });
        all += measure("numberings, plans, notes", [&notices] { lm::openUserData(notices); });
        std::printf("%-40s %7.2f ms\n\n", "together", all);
    }
    CLMGlobalObjects::Release();
}
