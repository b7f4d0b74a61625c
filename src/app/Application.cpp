#include "app/Application.h"

#include "app/BooksFolder.h"
#include "core/AppPaths.h"
#include "core/Settings.h"
#include "frame/MainFrame.h"
#include "kit/Theme.h"
#include "locations/InternalUrl.h"
#include "pages/PageStore.h"
#include "pages/ProtocolHandler.h"
#include "views/View.h"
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

std::string firstAddress(const QStringList& arguments)
{
    if (arguments.size() > 1)
        return arguments[1].toStdString();
    const std::string last = lastAddress();
    return last.empty() ? MakeBcvUrl(defaultBible, {BCV(1, 1, 1), BCV(1, 1, 1)}, {}) : last;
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
    BooksFolder library(paths.GetBooksFolder());
    BookLookup::setCurrent(&library);
    CLMMemBufMap pages;
    CLMProtocolHandler handler(library.books(), pages);
    serveWebPages(handler, pages);

    // The engine takes longest to its first page, so that is on its way before the window is built.
    auto* view = new CLMView(library.books());
    view->Open(firstAddress(application.arguments()));
    CMainFrame window(view, [&library](const CLMBookLocation& place) { return library.findBook(place); });
    window.show();
    const int result = application.exec();
    BookLookup::setCurrent(nullptr);
    return result;
}

} // namespace lm
