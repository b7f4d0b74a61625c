/*
 * Fills the global table of services afresh, in the order in which the services need each other:
 * the book cache is made from the factory and the library, the gospel list from the cache and the
 * book map.
 */
#include "SharedServices.h"

#include "books/BookCache.h"
#include "books/parallel/GospelList.h"
#include "books/sounds/Pronunciation.h"
#include "library/Library.h"
#include "locations/Versification.h"
#include "shell/HistoryManager.h"
#include "shell/SyncObject.h"
#include "shell/UIEvents.h"

LM::CLMGlobalObjects& makeServices()
{
    LM::CLMGlobalObjects::Release();
    LM::CLMGlobalObjects& services = LM::CLMGlobalObjects::Instance();
    services.m_events = std::make_shared<LMUI::CEventsManager>();
    services.m_query = std::make_shared<LMUI::CUIQuery>();
    services.m_syncObject = std::make_shared<CLMSyncObject>();
    services.m_history = std::make_shared<CLMHistoryManager>();
    services.m_library = std::make_shared<LMLibrary::CLibrary>();
    // SQLite's name for a database in memory, so no library file is needed.
    services.m_library->Open(QStringLiteral(":memory:"));
    services.m_bookMap = std::make_shared<CLMBookMap>();
    services.m_bookMap->Open(services.m_paths.GetBookMapFile());
    services.m_pronunciations = std::make_shared<CLMPronunciationDatabase>();
    services.m_bookFactory = std::make_shared<CLMBookFactory>();
    // Factory and library are dereferenced here, so both must be set before this line.
    services.m_bookCache = std::make_shared<CLMBookCache>(*services.m_bookFactory, *services.m_library);
    services.m_gospels = std::make_shared<CLMGospelList>(*services.m_bookCache, *services.m_bookMap);
    return services;
}
