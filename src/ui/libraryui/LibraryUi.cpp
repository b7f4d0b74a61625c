/*
 * Registers three panes and three commands with the main window. Each pane carries a function that
 * creates its widget, and each command one that runs its dialog, so this code builds none of them
 * itself. The functions hold the window and the services by reference, so both must still exist
 * whenever one is called.
 */
#include "libraryui/LibraryUi.h"

#include "core/GlobalObjects.h"
#include "kit/Icons.h"
#include "libraryui/LibMan.h"
#include "libraryui/LibraryCommands.h"
#include "libraryui/contents/BCVFinder.h"
#include "libraryui/contents/BCVTree.h"
#include "libraryui/contents/TopicTree.h"
#include "libraryui/downloads/BookManagerDialog.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"

namespace lm
{

void addLibraryUi(MainWindow& window, LM::CLMGlobalObjects& services)
{
    window.addPane({.id = libraryPane,
                    .title = MainWindow::tr("Library"),
                    .icon = icon("library"),
                    .create = [&services] { return new CLMLibMan(services); },
                    .commands = {libraryCommand, libraryBox}});
    window.addPane({.id = indexPane,
                    .title = MainWindow::tr("BCV"),
                    .icon = icon("index"),
                    .create = [&services] { return new CLMBCVTree(services); },
                    .commands = {indexCommand, indexBox}});
    window.addPane({.id = topicsPane,
                    .title = MainWindow::tr("Topics"),
                    .icon = icon("topics"),
                    .create = [&services] { return new CLMTopicTree(services); },
                    .commands = {topicsCommand, topicsBox}});
    window.commands().add(newUserBookCommand, icon("new-book"), MainWindow::tr("New User Book..."),
                          {[&window] { NewUserBook(&window); }});
    window.commands().add(downloadBooksCommand, icon("download"), MainWindow::tr("Download Books"),
                          {[&window, &services] {
                              // The dialog lives for one run of the command and is shown only if
                              // ReloadBookList returns true; otherwise the command ends here.
                              CLMBookManagerDialog dialog(&window, services);
                              if (dialog.ReloadBookList())
                                  dialog.exec();
                          }});
    window.commands().add(verseFinderCommand, icon("bcv-finder"), MainWindow::tr("BCV Finder"),
                          {.run = [&window, &services] {
                              // The numbering is read at each run, so the finder follows the
                              // passage the reader is at then, not the one at registration.
                              const std::string translation = GetReadersNumbering(GetReadersPassage().b);
                              CLMBCVFinder(&window, *services.m_bookMap, translation).exec();
                          }});
}

} // namespace lm
