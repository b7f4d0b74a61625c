#include "shell/UIEvents.h"

#include <QTimer>

using namespace LMUI;

/// Too short to be noticed, in milliseconds.
constexpr int patience = 50;

/// Hundreds of books may come in a row, from another thread.
void CEventsManager::Follow(const LMLibrary::CLibrary& library)
{
    auto* const pause = new QTimer(this);
    pause->setSingleShot(true);
    pause->setInterval(patience);
    connect(&library, &LMLibrary::CLibrary::changed, pause, qOverload<>(&QTimer::start));
    connect(pause, &QTimer::timeout, this, &CEventsManager::libraryChanged);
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
