#pragma once

#include "userdata/AnnotationStore.h"

#include <QThreadPool>

#include <map>
#include <memory>
#include <vector>

namespace lmnotes
{

/// A window in which the user writes the note of a section.
class CNoteEditor
{
public:
    virtual ~CNoteEditor() = default;
    /// The note of the editor's section is now this HTML; empty when it has none.
    virtual void ShowNote(const std::string& html) = 0;
    /// The section whose note the editor shows; null for none.
    virtual std::shared_ptr<CLMBookLocation> GetLocation() const = 0;
    /// Why the text that is written there can't be stored; empty when it is stored again.
    virtual void ShowProblem(const QString& problem) = 0;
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

    /// Stores what was written in an editor, which is not told itself. A note without an id is the first one of its
    /// section, and nothing but blanks is no note. `known` is the text that the writer changed: what others have made
    /// of it since stays too.
    bool SaveNoteText(const CLMNote& note, const CNoteEditor* sender, const std::string& known = {});
    /// The same for an editor in which the reader goes on writing: the disk is waited for elsewhere, and the others
    /// hear of it then.
    void KeepNoteText(const CLMNote& note, const CNoteEditor* sender, const std::string& known = {});
    /// Has every editor of the section show what is stored.
    void RefreshListenersAt(const CLMBookLocation& section);

private:
    using Signal = void (CLMAnnotationStore::*)(const CLMNote&);
    void tell(Signal signal, const CLMNote& note, const CNoteEditor* sender);
    void show(const CLMBookLocation& section, const std::string& html);
    bool store(CLMAnnotationStore& store, const CLMNote& note, const std::string& known, bool isWriting);
    /// False when there is no such editor any more.
    bool showProblem(const QString& problem, const CNoteEditor* writer) const;

    CLMAnnotationStore& m_store;
    std::vector<CNoteEditor*> m_editors;
    const CNoteEditor* m_sender = nullptr;
    bool m_isFailing = false; ///< of the writer
    /// What was known of notes whose last change couldn't be stored, by book, section and id.
    std::map<std::tuple<std::int32_t, std::int32_t, std::int32_t>, std::string> m_unstored;
    QThreadPool m_writer; ///< one thread, so that texts are stored in the order in which they were written
};

} // namespace lmnotes
