#include "libraryui/LibraryUi.h"

#include "core/GlobalObjects.h"
#include "libraryui/BCVFinder.h"
#include "libraryui/BCVTree.h"
#include "libraryui/LibMan.h"
#include "libraryui/TopicTree.h"
#include "locations/BookLookup.h"
#include "shell/MainWindow.h"

namespace lm
{

void addLibraryUi(MainWindow& window, LM::CLMGlobalObjects& services)
{
    window.addPane({.id = 4000,
                    .title = MainWindow::tr("Library"),
                    .create = [&services] { return new CLMLibMan(services); },
                    .commands = {107, 286}});
    window.addPane({.id = 4001,
                    .title = MainWindow::tr("BCV"),
                    .create = [&services] { return new CLMBCVTree(services); },
                    .commands = {32832, 279}});
    window.addPane({.id = 4002,
                    .title = MainWindow::tr("Topics"),
                    .create = [&services] { return new CLMTopicTree(services); },
                    .commands = {32833, 281}});
    window.commands().add(113, MainWindow::tr("BCV Finder"), {[&window, &services] {
                              const std::string translation = BookLookup::current().defaultTranslation();
                              CLMBCVFinder(&window, *services.m_bookMap, translation).exec();
                          }});
}

} // namespace lm
