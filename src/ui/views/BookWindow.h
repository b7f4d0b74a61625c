#pragma once

#include "shell/Document.h"
#include "views/View.h"

class CLMHtmlEditorPane;
class CLMTOCTree;
class QSplitter;
class QToolBar;

namespace lm
{

/// The window of a book: a tool bar, the contents at the left, the page, and below it the note on the section.
class BookWindow : public QWidget, public CLMLanternistView
{
    Q_OBJECT

public:
    explicit BookWindow(CLMBookCache& books);

    CLMView* view() const { return m_view; }
    CLMTOCTree* contents() const { return m_contents; }
    QToolBar* toolBar() const { return m_toolBar; }

    void SetTOCVisible(bool visible) override;
    bool IsTOCVisible() const override { return m_isTOCVisible; }
    void SetNotesVisible(bool visible) override;
    bool IsNotesVisible() const override { return m_areNotesVisible; }
    /// Null until notes are first shown.
    CLMHtmlEditorPane* notes() const { return m_notes; }

signals:
    void notesMade();

protected:
    void showEvent(QShowEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void loadContents();
    void followReader();
    void makeNotes();

    CLMView* m_view;
    CLMTOCTree* m_contents;
    QToolBar* m_toolBar;
    QSplitter* m_panes;
    QSplitter* m_reading; ///< the page above the notes
    CLMHtmlEditorPane* m_notes = nullptr;
    int m_contentsWidth = 220; ///< as the user wants it, where there is room
    bool m_isTOCVisible = true;
    bool m_areNotesVisible = false;
};

} // namespace lm
