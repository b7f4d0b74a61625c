/*
 * Declares the document that pairs a tree with an HTML editor pane for notes. The note on show is
 * held in an optional, and whether the page has text depends on that alone.
 */
#pragma once

#include "userdata/Note.h"
#include "views/PageDocument.h"

// Pointers and references need no more than these names; CLMNote is held by value and needs its
// full header.
class CLMAnnotLibTree;
class CLMBookLocation;
class CLMHtmlEditorPane;
namespace lm
{
class ContentsWindow;
}

/// The window with the reader's notes on all books, to be read and changed.
class CLMAnnotLibDoc : public lm::PageDocument
{
    Q_OBJECT

public:
    CLMAnnotLibDoc();

    /// Follows places in notes only, but those always.
    void OnSync(const CLMLocationPtr& location, bool force) override;
    // Being shown a place counts as a forced sync, so a change to OnSync affects both.
    void ShowLocation(const CLMLocationPtr& location) override { OnSync(location, true); }
    std::string GetURL() const override;
    void Refresh() override;
    bool CanClose() override;
    bool BuildTaskMenu(QMenu& menu) override;
    bool ShowsNotes() const override { return true; }

protected:
    QString GetPaperTitle() const override;
    bool HasText() const override { return m_shown.has_value(); }

private:
    // Private, since outside code passes no widgets in.
    CLMAnnotLibDoc(CLMAnnotLibTree* tree, CLMHtmlEditorPane* note);
    CLMAnnotLibDoc(CLMAnnotLibTree* tree, CLMHtmlEditorPane* note, lm::ContentsWindow* window);

    void AddTreeCommands();
    void ShowNote(std::int32_t note);
    void ShowNoteAgain();
    void OpenSource(const CLMBookLocation& section);

    CLMAnnotLibTree* m_tree;
    CLMHtmlEditorPane* m_note;
    lm::ContentsWindow* m_window;
    std::optional<CLMNote> m_shown;
};
