#pragma once

#include "userdata/NotesManager.h"
#include "views/HtmlEditor.h"

class QLabel;

/// The note on the section that a book's window is at. What the reader writes is kept by itself, and shows in every
/// other window at that section.
class CLMHtmlEditorPane : public QWidget, public lmnotes::CNoteEditor
{
    Q_OBJECT

public:
    /// The manager outlives the pane.
    explicit CLMHtmlEditorPane(lmnotes::CNotesManager& notes);
    ~CLMHtmlEditorPane() override;

    /// Stores what was written about the section before this one. The title is that of the section.
    void SetLocation(std::shared_ptr<CLMBookLocation> section, const QString& title);
    std::shared_ptr<CLMBookLocation> GetLocation() const override { return m_section; }
    void ShowNote(const std::string& html) override;

    CLMHtmlView* GetPage() const { return m_page; }
    lm::HtmlEditor* GetEditor() const { return m_editor; }

signals:
    void closeWanted();
    /// The reader has written what he wanted to.
    void left();

protected:
    void showEvent(QShowEvent* event) override;

private:
    void showStored();
    bool keep(const QString& html, bool isWriting);

    lmnotes::CNotesManager& m_notes;
    std::shared_ptr<CLMBookLocation> m_section;
    bool m_isWanted = false; ///< the note is still to be shown
    CLMHtmlView* m_page;
    lm::HtmlEditor* m_editor;
    QLabel* m_title;
};
