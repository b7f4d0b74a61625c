/*
 * Opens the Gospel harmony and records that in the history, at a default-constructed pair.
 */
#include "frame/OpeningCommands.h"

#include "books/parallel/ParallelBookFile.h"
#include "core/GlobalObjects.h"
#include "libraryui/LibraryCommands.h"
#include "locations/GospelLocation.h"
#include "shell/HistoryManager.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"

void OpenGospelHarmony()
{
    // When nothing opens, the history gets no event.
    if (OpenDocumentByType(dtGospels, nullptr))
        LM::services().m_history->AddEvent(
            {.m_lType = htOpenGospels, .m_location = std::make_shared<CLMGospelLocation>(CLMGospelPair())});
}
