#pragma once

#include "views/ContentsWindow.h"
#include "views/View.h"

class CLMHtmlEditorPane;
class CLMUserBookTOCView;
class QLabel;
class QPushButton;
class QSplitter;

namespace lm
{

class HtmlEditor;

/// The window of a book: a tool bar, the contents at the left, the page, and below it the note on the section.
class BookWindow : public ContentsWindow
{
    Q_OBJECT

public:
    explicit BookWindow(CLMBookCache& books);

    CLMView* view() const { return m_view; }
    CLMUserBookTOCView* contents() const { return m_contents; }
    void TellOfPlace(const QString& problem, bool isAnswer = true) override;
    /// The same of a place to which this window would have gone on, had he not been writing here, with a button that
    /// leads there. An empty one takes that away.
    void OfferPlace(const QString& place, const QString& reason = {});

    /// Its bar stands above the page.
    void AddEditor(HtmlEditor* editor);

    void SetTOCVisible(bool visible) override;
    void SetNotesVisible(bool visible) override;
    bool IsNotesVisible() const override { return m_areNotesVisible; }
    /// They are visible, and haven't made room for the text.
    bool AreNotesInSight() const;
    void SetNotesHeight(int height) override;
    int GetNotesHeight() const override { return m_notesHeight; }
    void GoOnInNotes() override;
    bool IsReaderInNotes() const override;
    void SetReadingPlace(const std::string& place) override;
    std::string GetReadingPlace() const override;
    /// At once, and not when the page is there. They are to be visible.
    void MakeNotes();
    /// Null until notes are first shown.
    CLMHtmlEditorPane* notes() const { return m_notes; }
    /// Whether the reader, when he comes back to this window, goes on with a note that he has begun.
    bool IsNoteBegun() const;

signals:
    void notesMade();
    /// The reader has dragged them away.
    void notesLeft();
    /// He has come to them, from the text or from elsewhere.
    void writingBegun();
    /// He doesn't write any more, but reads here.
    void writingEnded();
    void offeredPlaceWanted();

protected:
    void showEvent(QShowEvent* event) override;
    bool eventFilter(QObject* part, QEvent* event) override;
    void keepLengths(const QSplitter& panes) override;

private:
    BookWindow(CLMView* view, CLMUserBookTOCView* contents, QSplitter* reading);
    void addBelowText(QWidget* note);
    void placeNote();
    void loadContents();
    void followReader();

    CLMView* m_view;
    CLMUserBookTOCView* m_contents;
    QSplitter* m_reading; ///< the page above the notes
    std::int32_t m_problemPlace = -1;
    QWidget* m_offer;
    QPushButton* m_offeredPlace;
    QLabel* m_offerReason;
    bool m_isOfferNew = false; ///< he hasn't been here since
    CLMHtmlEditorPane* m_notes = nullptr;
    int m_notesHeight = 0; ///< as the reader wants it, where there is room; 0 for a third
    bool m_areNotesVisible = false;
    bool m_isWriting = false;
};

} // namespace lm
