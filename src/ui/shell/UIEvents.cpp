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

CLMDocBase* CUIQuery::CreateSearchDocument(const std::string& title, std::int32_t search) const
{
    return m_searchDocument ? m_searchDocument->CreateSearchDocument(title, search) : nullptr;
}
