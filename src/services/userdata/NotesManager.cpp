#include "userdata/NotesManager.h"

#include <algorithm>

namespace lmnotes
{

CNotesManager::CNotesManager(CLMAnnotationStore& store)
    : m_store(store)
{
    const auto showNote = [this](const CLMNote& note) { show(note.GetLocation(), note.GetText()); };
    connect(&store, &CLMAnnotationStore::noteAdded, this, showNote);
    connect(&store, &CLMAnnotationStore::noteChanged, this, showNote);
    connect(&store, &CLMAnnotationStore::noteDeleted, this,
            [this](const CLMNote& note) { RefreshListenersAt(note.GetLocation()); });
}

void CNotesManager::Register(CNoteEditor* editor)
{
    m_editors.push_back(editor);
}

void CNotesManager::Unregister(CNoteEditor* editor)
{
    std::erase(m_editors, editor);
}

bool CNotesManager::SaveNoteText(const CLMBookLocation& section, std::string html, const CNoteEditor* sender)
{
    CLMNote note = m_store.GetSectionNotesAt(section).value_or(CLMNote(section));
    note.SetText(std::move(html));
    m_sender = sender;
    const bool isStored = m_store.UpdateNote(note);
    m_sender = nullptr;
    return isStored;
}

void CNotesManager::RefreshListenersAt(const CLMBookLocation& section)
{
    const std::optional<CLMNote> note = m_store.GetSectionNotesAt(section);
    show(section, note ? note->GetText() : std::string());
}

void CNotesManager::show(const CLMBookLocation& section, const std::string& html)
{
    // A copy: an editor may come or go while others are told.
    for (CNoteEditor* editor : std::vector(m_editors)) {
        const bool isThere = std::ranges::find(m_editors, editor) != m_editors.end();
        if (!isThere || editor == m_sender)
            continue;
        const std::shared_ptr<CLMBookLocation> location = editor->GetLocation();
        if (location && location->GetBookId() == section.GetBookId() && location->GetSection() == section.GetSection())
            editor->ShowNote(html);
    }
}

} // namespace lmnotes
