// Bookmarks, highlights and notes in the pages of books.

#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/TaskDialog.h"
#include "shell/SectionName.h"
#include "userdata/AnnotationStore.h"
#include "userdata/NotesManager.h"
#include "views/BookmarkDialog.h"
#include "views/HtmlEditWindow.h"
#include "views/View.h"

#include <QTimer>

// Every write to the store comes back to the page through these signals, so the methods that
// create, change or delete marks and notes never call the page's scripts themselves. Call this
// once for a view: a second call would connect each slot again, and each change would then load
// twice.
void CLMView::FollowMarks()
{
    const CLMAnnotationStore* const store = &GetAnnotations();
    connect(store, &CLMAnnotationStore::bookmarksChanged, this, &CLMView::ReloadBookmarks);
    connect(store, &CLMAnnotationStore::opened, this, &CLMView::ReloadMarks);
    // The three signals must keep the same parameters, as the list deduces one type for all of
    // them.
    for (const auto signal :
         {&CLMAnnotationStore::noteAdded, &CLMAnnotationStore::noteChanged, &CLMAnnotationStore::noteDeleted})
        connect(store, signal, this, &CLMView::ReloadNotes);
}

CLMAnnotationStore& CLMView::GetAnnotations()
{
    return *LM::services().m_annotations;
}

/// They may have come out of a backup, or gone to other places with a new printing of the book.
void CLMView::ReloadMarks()
{
    // Two scripts load the two kinds of marks, so both have to run. No book or section is
    // compared, as anything may have changed.
    CallPageScript("ReloadBookmarks");
    CallPageScript("LoadAnnotations");
}

/// Other windows may show the same page.
void CLMView::ReloadBookmarks(lm::BookId book, std::int32_t section)
{
    const std::shared_ptr<CLMBookLocation> page = GetPageLocation();
    // A view with no page open, or with another book or section, lets the signal pass.
    if (page && page->GetBookId() == book && page->GetSection() == section)
        CallPageScript("ReloadBookmarks");
}

std::vector<lm::PageMark> CLMView::GetBookmarks()
{
    const std::shared_ptr<CLMBookLocation> page = GetPageLocation();
    if (!page)
        return {};
    std::vector<lm::PageMark> marks;
    // The section stands for both ends of the range. Highlights come along with bookmarks; nothing
    // is filtered out here.
    for (const CLMBookMark& mark :
         GetAnnotations().GetBookmarks(page->GetBookId(), page->GetSection(), page->GetSection()))
        marks.push_back({.id = mark.GetId(),
                         .position = mark.GetWordPosition(),
                         .start = mark.GetStart(),
                         .end = mark.GetEnd(),
                         .colour = mark.GetColor(),
                         .category = mark.GetCategory(),
                         .name = QString::fromStdString(mark.GetName()),
                         .text = QString::fromStdString(mark.GetText()),
                         .created = mark.GetCreationTime().toLocalTime()});
    return marks;
}

std::optional<CLMBookMark> CLMView::FindBookmark(std::int32_t id)
{
    // Only the marks of the open page are searched. An id from a page that was left, or of a mark
    // deleted meanwhile, gives an empty result, on which the callers return false.
    const std::shared_ptr<CLMBookLocation> page = GetPageLocation();
    if (page)
        for (CLMBookMark& mark :
             GetAnnotations().GetBookmarks(page->GetBookId(), page->GetSection(), page->GetSection()))
            if (mark.GetId() == id)
                return std::move(mark);
    return {};
}

std::shared_ptr<CLMBookLocation> CLMView::GetMarkedPage() const
{
    // Methods that take word numbers from the page ask here and do nothing on null, so that words
    // of a page being left aren't marked at some other place.
    return IsLeavingPage() ? nullptr : GetPageLocation();
}

std::string CLMView::NameSection(const std::string& anchor) const
{
    // The anchor is read relative to m_section. One that can't be parsed gives an empty name, not
    // that of the current section; CreateHighlight sees to that case itself.
    const std::optional<std::int32_t> key = m_structure->ParseAnchor(anchor, m_section);
    return key ? GetSectionName(*m_structure, *key).toStdString() : std::string();
}

bool CLMView::CreateBookmark(int word)
{
    const std::shared_ptr<CLMBookLocation> page = GetMarkedPage();
    if (!page)
        return false;
    CLMBookMark bookmark(*page, word);
    // Name and verse come from the clicked section, which may differ from the section of the page.
    bookmark.SetName(GetSectionName(*m_structure, GetClickedSection()).toStdString());
    bookmark.SetVerse(GetClickedSection());
    // Nothing is stored by this method: the dialog gets the store and the filled-in bookmark, and
    // true means only that it was accepted.
    return CLMBookmarkDialog(this, GetAnnotations(), bookmark).exec() == QDialog::Accepted;
}

bool CLMView::CreateHighlight(const lm::WordsToMark& words)
{
    const std::shared_ptr<CLMBookLocation> page = GetMarkedPage();
    if (!page)
        return false;
    CLMBookMark highlight(*page, {words.first, words.last}, GetHighlightColor());
    const std::string name = NameSection(words.section);
    // With an anchor that can't be parsed, the name falls back to that of m_section, and so does
    // the verse below, so the two agree.
    highlight.SetName(name.empty() ? GetSectionName(*m_structure, m_section).toStdString() : name);
    highlight.SetText(words.text.toStdString());
    highlight.SetVerse(m_structure->ParseAnchor(words.section, m_section).value_or(m_section));
    return GetAnnotations().UpdateBookmark(highlight, NameSection(words.next));
}

bool CLMView::ClearHighlights(const lm::WordsToMark& words)
{
    const std::shared_ptr<CLMBookLocation> page = GetMarkedPage();
    // Without a page the store isn't called and the result is false.
    return page && GetAnnotations().TrimHighlights(*page, {words.first, words.last}, NameSection(words.next));
}

bool CLMView::EditBookmark(std::int32_t id)
{
    std::optional<CLMBookMark> bookmark = FindBookmark(id);
    // Highlights are refused before the dialog opens, as it is for bookmarks only.
    return bookmark && !bookmark->IsHighlight() &&
           CLMBookmarkDialog(this, GetAnnotations(), *bookmark).exec() == QDialog::Accepted;
}

bool CLMView::DeleteBookmark(std::int32_t id)
{
    const std::optional<CLMBookMark> bookmark = FindBookmark(id);
    // The order counts: the question comes only when the mark still exists, and the store is
    // called only after a yes.
    return bookmark && isDeletionWanted(window(), *bookmark) && GetAnnotations().DeleteBookmark(*bookmark);
}

std::int32_t CLMView::GetHighlightColor()
{
    // Read from the settings at each call, so new highlights and recoloured ones take the colour
    // chosen last.
    return CLMSettings::Instance()->m_highlightColor;
}

void CLMView::RecolorHighlight(std::int32_t first, std::int32_t last)
{
    const std::shared_ptr<CLMBookLocation> page = GetMarkedPage();
    if (!page)
        return;
    for (CLMBookMark& mark : GetAnnotations().GetBookmarks(page->GetBookId(), page->GetSection(), page->GetSection())) {
        // Both ends must match. With a highlight on words 5 to 9, a call with 5 and 9 recolours it
        // and one with 5 and 8 doesn't. The loop doesn't stop at the first match, so several
        // highlights on the same words all change.
        if (mark.IsHighlight() && mark.GetStart() == first && mark.GetEnd() == last) {
            mark.SetColor(GetHighlightColor());
            GetAnnotations().UpdateBookmark(mark);
        }
    }
}

bool CLMView::CanDeleteHighlight()
{
    const CLMHtmlHitInfo& hit = GetHitInfo();
    const std::shared_ptr<CLMBookLocation> page = GetPageLocation();
    // A bookmark under the pointer goes first, and a first word of 0 or less counts as no
    // selection. Unlike in RecolorHighlight, an overlap is enough.
    return page && !hit.m_bOverBookmark && hit.m_firstSelectedWord > 0 &&
           GetAnnotations().CountOverlappingHighlights(*page, {hit.m_firstSelectedWord, hit.m_lastSelectedWord}) > 0;
}

// --- notes

void CLMView::ReloadNotes(const CLMNote& note)
{
    // The book is compared first, because a section key can be looked up only in the structure of
    // its own book. Ranges are compared instead of sections, since a page may hold several
    // sections and shows the notes of all of them.
    if (m_book && m_book->GetInformation()->GetBookId() == note.GetBookId() &&
        m_structure->GetPageRange(m_section) == m_structure->GetPageRange(note.GetSectionKey()))
        CallPageScript("LoadAnnotations");
}

std::vector<lm::PageNote> CLMView::GetNotes()
{
    if (!m_book)
        return {};
    // The same range as in ReloadNotes; if the two differed, a changed note could stay stale on
    // the page.
    const CLMBookStructure::KeyRange page = m_structure->GetPageRange(m_section);
    std::vector<lm::PageNote> notes;
    for (const CLMNote& note :
         GetAnnotations().GetNotesInRange(m_book->GetInformation()->GetBookId(), page.first, page.last))
        notes.push_back({.id = note.GetId(),
                         .position = note.GetPosition(),
                         .anchor = m_structure->GetAnchor(note.GetSectionKey()),
                         .name = GetSectionName(*m_structure, note.GetSectionKey()),
                         .html = QString::fromStdString(note.GetText()),
                         .created = note.GetCreationTime().toLocalTime()});
    return notes;
}

bool CLMView::UpdateNote(std::int32_t id, const QString& html)
{
    // The note is fetched anew and only its text replaced, so its other fields stay as they are
    // stored.
    std::optional<CLMNote> note = GetAnnotations().GetNote(id);
    if (!note)
        return false;
    note->SetText(html.toStdString());
    return GetAnnotations().UpdateNote(*note);
}

bool CLMView::DeleteNote(std::int32_t id)
{
    const std::optional<CLMNote> note = GetAnnotations().GetNote(id);
    return note && GetAnnotations().DeleteNote(*note);
}

/// The notes pane has one note of each section. Imported ones may be a second or third.
void CLMView::EditNote(std::int32_t id)
{
    const std::optional<CLMNote> note = GetAnnotations().GetNote(id);
    if (!note)
        return;
    // If this is the note that the store gives for its place, the notes pane can show it and is
    // asked to. Any other gets a window of its own.
    const std::optional<CLMNote> first = GetAnnotations().GetSectionNotesAt(note->GetLocation());
    if (first && first->GetId() == id) {
        emit noteWanted(note->GetSectionKey());
        return;
    }
    CLMHtmlEditWindow editor(this);
    editor.SetTitle(tr("Edit Annotation"));
    editor.SetHtml(QString::fromStdString(note->GetText()));
    editor.SetBook(m_book);
    // A crash takes no more than was written since the last time. Whoever cancels has his note as it was.
    CLMNote written = *note;
    // The text last stored with success. It moves on only when saving succeeds, so after a failure
    // the text still differs from it and the next tick tries again.
    std::string known = note->GetText();
    // Gives back the problem as text, empty when the note was stored.
    const auto store = [&](const std::string& html, bool isWriting = false) {
        written.SetText(html);
        const QString problem = LM::services().m_notes->SaveNoteText(written, known, isWriting);
        if (problem.isEmpty())
            known = html;
        return problem;
    };
    QTimer timer;
    // Runs while the editor's own event loop does. Unchanged text isn't written, and a problem
    // shows no message here, so that typing isn't interrupted.
    connect(&timer, &QTimer::timeout, &editor, [&] {
        if (const std::string html = editor.GetHtml().toStdString(); html != known)
            store(html, true);
    });
    timer.start(2000);
    // A text that can't be stored stays in its window.
    while (editor.exec() == QDialog::Accepted) {
        // On success the method returns and so skips the restoring at its end. Otherwise the loop
        // opens the same editor again, with the text still in it.
        const QString problem = store(editor.GetHtml().toStdString());
        if (problem.isEmpty())
            return;
        ShowMessageTaskDialog(this, problem, tr("What you wrote can't be stored"), OkButton, lm::TaskIcon::warning);
    }
    // Reached only by cancelling. If the note was "a" and the timer has stored "ab", `known` is
    // "ab" and "a" is written back. If the timer stored nothing, the two are equal and nothing is
    // written.
    if (known != note->GetText())
        store(note->GetText());
}
