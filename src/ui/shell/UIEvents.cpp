#include "shell/UIEvents.h"

#include "base/DriveTimer.h"

using namespace LMUI;

/// Too short to be noticed, in milliseconds.
constexpr int patience = 50;
/// From one look to the next whether another program has changed the library, in milliseconds.
constexpr int watchingTime = 5'000;

/// Hundreds of books may come in a row, from another thread.
void CEventsManager::Follow(LMLibrary::CLibrary& library)
{
    auto* const pause = new QTimer(this);
    pause->setSingleShot(true);
    pause->setInterval(patience);
    connect(&library, &LMLibrary::CLibrary::changed, pause, qOverload<>(&QTimer::start));
    connect(pause, &QTimer::timeout, this, &CEventsManager::libraryChanged);
    auto* const watch = new lm::DriveTimer(this);
    connect(watch, &lm::DriveTimer::due, &library, &LMLibrary::CLibrary::LookForChanges);
    watch->start(watchingTime);
}

void CUIQuery::UnregisterProvider(const CUILibraryProvider* provider)
{
    if (m_library == provider)
        m_library = nullptr;
}

void CUIQuery::UnregisterProvider(const CUISearchDocumentProvider* provider)
{
    if (m_searchDocument == provider)
        m_searchDocument = nullptr;
}

LMLibrary::FolderPtr CUIQuery::GetSelectedFolder() const
{
    return m_library ? m_library->GetSelectedFolder() : nullptr;
}

CLMDocBase* CUIQuery::RunSearch(const CLMSearchParams& request, lm::RunKey within) const
{
    return m_searchDocument ? m_searchDocument->RunSearch(request, within) : nullptr;
}

void CUIQuery::AskForSearch(const QString& words) const
{
    if (m_searchDocument)
        m_searchDocument->AskForSearch(words);
}
