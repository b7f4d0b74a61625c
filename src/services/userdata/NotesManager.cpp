/*
 * Saves the text of a note through a short-lived store and shows the result in the editors of its
 * section. SaveNoteText() works in the caller's thread and hands the signals of that store to
 * tell(), which repeats them from m_store in the manager's own thread; the connections made in the
 * constructor then lead to show(). The list of editors has no lock and must stay in one thread,
 * while m_emptied is shared by all who save.
 */
#include "userdata/NotesManager.h"

#include "base/Drive.h"
#include "base/JoinTexts.h"

#include <QThread>

#include <algorithm>

namespace lmnotes
{

namespace
{

constexpr int pause = 2000;

std::string textOf(const std::optional<CLMNote>& note)
{
    return note ? note->GetText() : std::string();
}

/// What he writes where he has `emptied` a note is that one again, be it by "Undo".
bool write(CLMAnnotationStore& store, CLMNote& written, const std::string& known, bool isWriting,
           std::atomic<std::int32_t>& emptied)
{
    std::optional<CLMNote> note = store.FindAgain(written);
    if (note && !known.empty())
        written.SetText(lm::joinTexts(QString::fromStdString(known), QString::fromStdString(note->GetText()),
                                      QString::fromStdString(written.GetText()))
                            .toStdString());
    // While he writes on, a stored note survives being blank. Where none is stored, blanks don't
    // make one, and that counts as success.
    if (lm::isBlankText(QString::fromStdString(written.GetText())) && !(note && isWriting)) {
        written.SetText({});
        if (note)
            emptied = note->GetId();
        return !note || store.DeleteNote(*note);
    }
    if (!note)
        note = CLMNote(written.GetLocation());
    note->SetText(written.GetText());
    // An id of 0 marks a new note. If note 7 was emptied here, 7 is handed over once and 0 left
    // behind, so that no second note claims it.
    const bool isStored = store.UpdateNote(*note, note->GetId() ? 0 : emptied.exchange(0));
    written = *note;
    return isStored;
}

} // namespace

CNotesManager::CNotesManager(CLMAnnotationStore& store)
    : m_store(store)
{
    const auto showNote = [this](const CLMNote& note) { show(note.GetLocation(), note.GetText()); };
    connect(&store, &CLMAnnotationStore::noteAdded, this, showNote);
    connect(&store, &CLMAnnotationStore::noteChanged, this, showNote);
    // Reads what the section has now instead of taking it for empty.
    connect(&store, &CLMAnnotationStore::noteDeleted, this,
            [this](const CLMNote& note) { RefreshListenersAt(note.GetLocation()); });
    connect(&store, &CLMAnnotationStore::opened, this, [this] {
        for (CNoteEditor* const editor : std::vector(m_editors))
            if (const std::shared_ptr<CLMBookLocation> section = editor->GetLocation())
                editor->ShowNote(textOf(m_store.GetSectionNotesAt(*section)));
    });
    m_joinLater.setSingleShot(true);
    m_joinLater.setInterval(pause);
    connect(&m_joinLater, &QTimer::timeout, this, &CNotesManager::JoinNotes);
}

void CNotesManager::JoinNotes()
{
    // Starts the timer again each time it finds somebody writing, so the notes are joined at the
    // first check that finds nobody.
    if (std::ranges::any_of(m_editors, &CNoteEditor::IsBeingWritten))
        m_joinLater.start();
    else
        m_store.JoinNotes();
}

void CNotesManager::Register(CNoteEditor* editor)
{
    m_editors.push_back(editor);
}

void CNotesManager::Unregister(CNoteEditor* editor)
{
    std::erase(m_editors, editor);
}

QString CNotesManager::SaveNoteText(CLMNote& note, const std::string& known, bool isWriting)
{
    if (!m_store.IsOpen())
        return m_store.GetProblem();
    const QString path = m_store.GetPath();
    try {
        m_store.RequireFileInPlace();
    } catch (const std::exception& error) {
        return lm::explain(error, path);
    }
    // With a connection of its own, so that nobody who reads notes waits.
    CLMAnnotationStore own;
    // Connected before write(), or its change would go unheard.
    for (const Signal signal :
         {&CLMAnnotationStore::noteAdded, &CLMAnnotationStore::noteChanged, &CLMAnnotationStore::noteDeleted})
        connect(&own, signal, &own, [=, this](const CLMNote& stored) {
            // On both ways tell() runs in the manager's thread, since then() returns to that of
            // its context object.
            if (QThread::currentThread() == thread())
                return tell(signal, stored);
            // Whoever hears of it looks into the library, whose drive may sleep while he writes on.
            lm::askInThread([] { lm::askForDrives({}); }).then(this, [=, this] { tell(signal, stored); });
        });
    // The lock is for the map, in which a new section may get its entry. Entries of a std::map
    // stay where they are when others are added, so the reference holds without it; the id itself
    // is atomic.
    std::unique_lock lock(m_emptiedLock);
    std::atomic<std::int32_t>& emptied = m_emptied[{note.GetBookId(), note.GetSectionKey()}];
    lock.unlock();
    return own.Open(path) && write(own, note, known, isWriting, emptied) ? QString() : own.GetProblem();
}

/// By now the note may have been changed again.
void CNotesManager::tell(Signal signal, const CLMNote& note)
{
    const std::optional<CLMNote> current = m_store.GetNote(note.GetId());
    // A deletion is told only if the note is still gone, anything else only if it still exists,
    // and then with its present text.
    if (current.has_value() != (signal == &CLMAnnotationStore::noteDeleted))
        emit(m_store.*signal)(current.value_or(note));
}

void CNotesManager::RefreshListenersAt(const CLMBookLocation& section)
{
    show(section, textOf(m_store.GetSectionNotesAt(section)));
}

void CNotesManager::show(const CLMBookLocation& section, const std::string& html)
{
    // A copy: an editor may come or go while others are told.
    for (CNoteEditor* editor : std::vector(m_editors)) {
        // An editor that left during an earlier ShowNote() may be destroyed, so its pointer is
        // compared before it is used.
        const bool isThere = std::ranges::find(m_editors, editor) != m_editors.end();
        if (!isThere)
            continue;
        const std::shared_ptr<CLMBookLocation> location = editor->GetLocation();
        if (location && location->GetBookId() == section.GetBookId() && location->GetSection() == section.GetSection())
            editor->ShowNote(html);
    }
}

} // namespace lmnotes
