// What the preferences and their archive cost a start and an end of the program. The archive is as large as that of a
// user with 40 study views, each with its picture.

#include "core/AppPaths.h"
#include "core/SettingsFile.h"
#include "core/UserArchive.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QRandomGenerator>
#include <QTemporaryDir>

#include <cstdio>

template <class Work>
static void measure(const char* what, Work work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    std::printf("%-40s %7.2f ms\n", what, timer.nsecsElapsed() / 1e6);
}

int main(int argc, char* argv[])
{
    const QCoreApplication application(argc, argv);
    QTemporaryDir folder;
    qputenv("LANTERNIST_DATA", folder.filePath("data").toUtf8());
    qputenv("LANTERNIST_SHARED", folder.filePath("shared").toUtf8());

    measure("folders, first start", [] { CLMAppPaths(); });
    measure("folders", [] { CLMAppPaths(); });

    QRandomGenerator random(1);
    lm::UserArchive archive;
    for (int i = 0; i < 40; ++i) {
        QByteArray picture(20'000, '\0');
        std::generate(picture.begin(), picture.end(), [&] { return char(random.bounded(256)); });
        archive.write("studyview\\" + std::to_string(i) + ".studyview", picture.toBase64());
    }
    archive.save();

    measure("preferences saved, first time", [] { SaveSettings(); });
    measure("preferences loaded", [] { LoadSettings(); });
    measure("preferences loaded again", [] { LoadSettings(); });
    measure("study views listed", [] { FindUserArchiveEntries("studyview\\*.studyview"); });
    measure("preferences saved", [] { SaveSettings(); });
}
