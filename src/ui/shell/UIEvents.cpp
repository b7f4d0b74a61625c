#include "shell/UIEvents.h"

using namespace LMUI;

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
