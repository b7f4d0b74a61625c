/*
 * Searches notes as if they were a book whose section numbers are the note ids. SetSearchRange
 * collects the notes in question, and FindWord keeps only words in those.
 */
#include "search/NoteFinder.h"

#include "userdata/AnnotationStore.h"

namespace lm
{

NoteFinder::NoteFinder(const CLMAnnotationStore& notes)
    : m_notes(notes)
{
}

void NoteFinder::SetSearchRange(const std::vector<BCVRange>&)
{
    m_searched.clear();
    const std::vector<BookId> books = m_params.books.empty() ? m_notes.GetNotedBooks() : m_params.books;
    for (const BookId book : books) {
        for (const CLMNote& note : m_notes.GetNotesInRange(book))
            m_searched.push_back(note.GetId());
    }
    // Puts the ids in ascending order, each once, even if a note turns up under several books.
    std::sort(m_searched.begin(), m_searched.end());
    m_searched.erase(std::unique(m_searched.begin(), m_searched.end()), m_searched.end());
}

std::int32_t NoteFinder::GetSectionCount() const
{
    // One more than the highest id, not the number of notes: ids serve as section numbers and may
    // have gaps.
    return m_notes.GetLastNoteId() + 1;
}

WordHits NoteFinder::FindWord(const QString& word, CLMSearchTerm::Kind kind)
{
    using Kind = CLMSearchTerm::Kind;
    if (kind != Kind::Word && kind != Kind::GreekWord && kind != Kind::HebrewWord)
        return {};
    const PositionTable words = m_notes.FindNoteWord(word, {m_params.caseSensitive, m_params.diacritics});
    return WordHits::Of(GetWordsIn(m_searched, words));
}

} // namespace lm
