#pragma once

#include "userdata/AnnotationStore.h"

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

namespace lmnotes
{

/// A window in which the user writes the note of a section.
class CNoteEditor
{
public:
    virtual ~CNoteEditor() = default;
    /// The note of the editor's section is now this HTML; empty when it has none. What was written in this editor comes
    /// back, too.
    virtual void ShowNote(const std::string& html) = 0;
    /// The section whose note the editor shows; null for none.
    virtual std::shared_ptr<CLMBookLocation> GetLocation() const = 0;
    virtual bool IsBeingWritten() const { return false; }
};

/// Keeps all editors of a section's note at the same text, whoever changes or deletes it. Trees and icons that show
/// which sections have notes listen to the annotation store itself.
class CNotesManager : public QObject
{
    Q_OBJECT

public:
    explicit CNotesManager(CLMAnnotationStore& store);

    /// From then on until Unregister() the editor is told of changes.
    void Register(CNoteEditor* editor);
    void Unregister(CNoteEditor* editor);

    /// Stores what was written in an editor, and answers why it couldn't. Any thread may call. A note without an id is
    /// the first one of its section. Nothing but blanks is no note, unless the reader goes on writing. `known` is the
    /// text that he changed: what others have made of it since stays too. Without it his own takes the place of any
    /// other. `note` is then the stored one, without a text when it was deleted.
    QString SaveNoteText(CLMNote& note, const std::string& known = {}, bool isWriting = false);
    /// CLMAnnotationStore::JoinNotes(), as soon as the reader writes in none.
    void JoinNotes();
    /// Has every editor of the section show what is stored.
    void RefreshListenersAt(const CLMBookLocation& section);

private:
    using Signal = void (CLMAnnotationStore::*)(const CLMNote&);
    void tell(Signal signal, const CLMNote& note);
    void show(const CLMBookLocation& section, const std::string& html);

    CLMAnnotationStore& m_store;
    std::map<std::pair<lm::BookId, std::int32_t>, std::atomic<std::int32_t>>
        m_emptied; ///< the last note of each section
    std::mutex m_emptiedLock;
    std::vector<CNoteEditor*> m_editors;
    QTimer m_joinLater;
};

} // namespace lmnotes
