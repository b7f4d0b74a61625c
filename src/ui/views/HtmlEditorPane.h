#pragma once

#include "userdata/NotesManager.h"
#include "views/HtmlEditor.h"

class QLabel;
class QToolButton;

/// The note on the section that a book's window is at, or one that was chosen in a list. What the reader writes is kept
/// by itself, and shows in every other window at that section.
class CLMHtmlEditorPane : public QWidget, public lmnotes::CNoteEditor
{
    Q_OBJECT

public:
    /// Both outlive the pane.
    CLMHtmlEditorPane(lmnotes::CNotesManager& manager, const CLMAnnotationStore& notes);
    ~CLMHtmlEditorPane() override;

    /// What was written about the section before this one is stored, or waits until it can be. Null: there is nothing
    /// to write about.
    void SetLocation(std::shared_ptr<CLMBookLocation> section, const QString& title);
    /// One note of a section that may have several.
    void SetNote(const CLMNote& note, const QString& title);
    std::shared_ptr<CLMBookLocation> GetLocation() const override { return m_section; }
    void ShowNote(const std::string& html) override;
    bool IsBeingWritten() const override { return m_editor->HasKeys() || m_editor->GetEditing().IsModified(); }
    /// Whether the reader has written in the note since he came to it.
    bool IsBegun() const { return !m_isWanted && m_editor->GetEditing().IsBegun(); }

    /// What is written stays as it is.
    void TakeNewStyles();

    CLMHtmlView* GetPage() const { return m_page; }
    lm::HtmlEditor* GetEditor() const { return m_editor; }

    /// A button for it stands at the end of the bar.
    void SetClosable(std::function<void()> close);

protected:
    void showEvent(QShowEvent* event) override;

private:
    using Section = std::shared_ptr<CLMBookLocation>;

    void show(Section section, std::int32_t note, const QString& title);
    void name(const QString& title);
    void showStored();
    void fitLetters();

    lmnotes::CNotesManager& m_manager;
    const CLMAnnotationStore& m_notes;
    Section m_section;
    std::int32_t m_note = 0; ///< 0: the section's first one, or a new one
    bool m_isWanted = false; ///< it is still to be shown
    CLMHtmlView* m_page;
    lm::HtmlEditor* m_editor;
    QToolButton* m_close;
    QLabel* m_title;
};
