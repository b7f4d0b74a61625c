#include "app/Application.h"

#include "app/Bookshelf.h"
#include "core/AppPaths.h"
#include "core/Settings.h"
#include "frame/MainFrame.h"
#include "kit/ProgressWnd.h"
#include "kit/TaskDialog.h"
#include "kit/Theme.h"
#include "locations/InternalUrl.h"
#include "pages/PageStore.h"
#include "pages/ProtocolHandler.h"
#include "views/View.h"
#include "volinstall/LibraryScanner.h"
#include "web/WebScheme.h"

#include <QApplication>
#include <QMessageBox>

#include <unistd.h>

namespace lm
{

namespace
{

void setDefault(const char* variable, const char* value)
{
    if (!qEnvironmentVariableIsSet(variable))
        qputenv(variable, value);
}

/// Before anything of Qt exists.
void prepareEnvironment()
{
    // The engine refuses to run as root with its sandbox.
    if (geteuid() == 0)
        setDefault("QTWEBENGINE_DISABLE_SANDBOX", "1");
    // Wayland lets no program place its windows, and a study view is made of placed windows.
    if (qEnvironmentVariableIsSet("DISPLAY"))
        setDefault("QT_QPA_PLATFORM", "xcb");
}

bool isAddress(const QString& argument)
{
    return argument.startsWith("lm:");
}

std::string firstAddress(const QStringList& arguments)
{
    const auto address = std::find_if(arguments.begin(), arguments.end(), isAddress);
    if (address != arguments.end())
        return address->toStdString();
    const std::string last = lastAddress();
    return last.empty() ? MakeBcvUrl(defaultBible, {BCV(1, 1, 1), BCV(1, 1, 1)}, {}) : last;
}

/// A new library takes in the books on the disk, and each takes in those that the user names. What keeps a book or the
/// library from being used is for the user to read.
QStringList fillLibrary(LMLibrary::CLibrary& library, const CLMBookFactory& factory, const CLMAppPaths& paths,
                        const QStringList& arguments)
{
    if (library.state() == LMLibrary::CLibrary::State::created) {
        CProgressWnd progress(nullptr, QObject::tr("Reading your books"), false);
        CLMLibraryScanner(library, factory, paths).Rescan(progress);
    }
    QStringList problems{library.GetProblem()};
    LMVolinstall::CLMVolinstall installer(library, factory, paths.GetBooksFolder());
    for (const QString& argument : arguments.mid(1)) {
        if (!isAddress(argument) && library.isOpen())
            problems += installer.InstallBook(argument).problems;
    }
    problems.removeAll(QString());
    return problems;
}

} // namespace

int runApplication(int argc, char** argv)
{
    prepareEnvironment();
    registerWebScheme();
    QApplication application(argc, argv);
    QApplication::setApplicationName("Lanternist");

    applyTheme(themeOf(CLMSettings::Instance()->m_ribbontheme.m_value));

    const CLMAppPaths paths;
    if (!paths.GetProblem().isEmpty()) {
        QMessageBox::critical(nullptr, "Lanternist", paths.GetProblem());
        return 1;
    }
    LMLibrary::CLibrary library;
    library.Open(paths.GetLibraryFile());
    Bookshelf shelf(library);
    const QStringList problems = fillLibrary(library, shelf.factory(), paths, application.arguments());
    BookLookup::setCurrent(&shelf);
    CLMMemBufMap pages;
    CLMProtocolHandler handler(shelf.books(), pages);
    serveWebPages(handler, pages);

    // The engine takes longest to its first page, so that is on its way before the window is built.
    auto* view = new CLMView(shelf.books());
    view->Open(firstAddress(application.arguments()));
    CMainFrame window(view, [&shelf](const CLMBookLocation& place) { return shelf.findBook(place); });
    window.show();
    if (!problems.isEmpty())
        ShowMessageTaskDialog(&window, problems.join("\n\n"), {}, OkButton, TaskIcon::warning);
    const int result = application.exec();
    BookLookup::setCurrent(nullptr);
    return result;
}

} // namespace lm
