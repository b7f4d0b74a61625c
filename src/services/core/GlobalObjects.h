#pragma once

#include "core/AppPaths.h"

#include <QString>

#include <memory>

class CLMAnnotationStore;
class CLMBookCache;
class CLMBookFactory;
class CLMBookMap;
class CLMGospelList;
class CLMHistoryManager;
class CLMMSHtmlQueue;
class CLMMemBufMap;
class CLMPronunciationDatabase;
class CLMSearchStore;
class CLMSyncObject;
namespace LMDRP
{
class CLMPlanDatabase;
}
namespace LMLibrary
{
class CLibrary;
}
namespace LMUI
{
class CEventsManager;
class CUIQuery;
} // namespace LMUI
namespace lmnotes
{
class CNotesManager;
}

namespace LM
{

/// The services that the whole program shares. The application fills the table when it starts; windows take from it
/// what they need and hand that on. Rooms below the windows get their services in their constructors and never look
/// here.
class CLMGlobalObjects
{
public:
    /// Null before the start and after the end.
    static CLMGlobalObjects* Get();
    /// Makes the table, all services still missing, unless it is there.
    static CLMGlobalObjects& Instance();
    /// Ends the services, the last one first.
    static void Release();

    const CLMAppPaths m_paths;

    // Each service may use those above it.
    std::shared_ptr<LMUI::CEventsManager> m_events;
    std::shared_ptr<LMUI::CUIQuery> m_query;
    std::shared_ptr<CLMMemBufMap> m_pageStore;
    std::shared_ptr<CLMSyncObject> m_syncObject;
    std::shared_ptr<CLMHistoryManager> m_history;
    std::shared_ptr<CLMMSHtmlQueue> m_htmlQueue;

    std::shared_ptr<LMLibrary::CLibrary> m_library;
    std::shared_ptr<CLMBookMap> m_bookMap;
    std::shared_ptr<CLMPronunciationDatabase> m_pronunciations;
    std::shared_ptr<LMDRP::CLMPlanDatabase> m_plans;
    std::shared_ptr<CLMAnnotationStore> m_annotations;
    std::shared_ptr<lmnotes::CNotesManager> m_notes;
    std::shared_ptr<CLMSearchStore> m_searches;
    std::shared_ptr<CLMBookFactory> m_bookFactory;
    std::shared_ptr<CLMBookCache> m_bookCache;
    std::shared_ptr<CLMGospelList> m_gospels;

private:
    CLMGlobalObjects() = default;
    ~CLMGlobalObjects() = default;
    friend std::default_delete<CLMGlobalObjects>;
};

/// For windows, which are there only while the table is.
inline CLMGlobalObjects& services()
{
    return *CLMGlobalObjects::Get();
}

} // namespace LM
