#include "frame/OpeningCommands.h"

#include "books/parallel/ParallelBookFile.h"
#include "core/GlobalObjects.h"
#include "kit/Icons.h"
#include "libraryui/LibraryCommands.h"
#include "locations/GospelLocation.h"
#include "shell/CommandIds.h"
#include "shell/HistoryManager.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"

namespace lm
{

namespace
{

/// Null when no window of that kind is open.
CLMDocBase* findOpen(const MainWindow& window, _DocType type)
{
    const auto& all = window.documents().all();
    const auto found = std::ranges::find(all, type, &CLMDocBase::GetDocumentKind);
    return found == all.end() ? nullptr : *found;
}

void openParallelView(MainWindow& window)
{
    const QString path = GetDefaultParallelBookPath();
    LMLibrary::CLibrary& library = *LM::CLMGlobalObjects::Get()->m_library;
    if (library.FindBookByLocation(path.toStdString()) || EnsureDefaultParallelBook(&window))
        OpenDocumentFile(path);
}

void openGospelHarmony(MainWindow&)
{
    if (OpenDocumentByType(dtGospels, nullptr))
        LM::CLMGlobalObjects::Get()->m_history->AddEvent(
            {.m_lType = htOpenGospels, .m_location = std::make_shared<CLMGospelLocation>(CLMGospelPair())});
}

} // namespace

void addOpeningCommands(MainWindow& window)
{
    const auto add = [&window](int command, const char* name, const QString& text, _DocType type,
                               void (*open)(MainWindow&)) {
        window.commands().add(command, icon(name), text,
                              {.run =
                                   [&window, type, open] {
                                       if (CLMDocBase* const document = findOpen(window, type))
                                           window.documents().close(document);
                                       else
                                           open(window);
                                   },
                               .isChecked = [&window, type] { return findOpen(window, type) != nullptr; }});
    };
    add(parallelWindowCommand, "parallel", MainWindow::tr("Parallel View"), dtParallel, openParallelView);
    add(gospelsCommand, "gospels", MainWindow::tr("Parallel Gospels"), dtGospels, openGospelHarmony);
}

} // namespace lm
