#pragma once

#include "books/Book.h"
#include "shell/Commands.h"
#include "web/HtmlEditing.h"

#include <QColor>
#include <QElapsedTimer>
#include <QPointer>
#include <QToolBar>

#include <optional>

class CLMDocBase;
class CLMHtmlView;
class QMenu;

namespace lm
{

class ProblemLine;

/// The bar above a text that the reader writes: a note, or an entry of a book of his own. Its buttons show what holds
/// at the caret, Bible references turn into links while he types, and nothing that he writes is lost:
///
///     m_editor = new HtmlEditor(*m_page);
///     layout->addWidget(m_editor); // above the page
///     m_editor->ShowText({.read = …, .keep = …});
///     for (const auto& [id, command] : m_editor->GetCommands())
///         AddCommand(id, command); // the same from ribbon, menus and keys
class HtmlEditor : public QToolBar
{
    Q_OBJECT

public:
    explicit HtmlEditor(CLMHtmlView& view);
    ~HtmlEditor() override;

    /// Whether the reader can write in the pages of the view, and in those that it loads later.
    void SetEditable(bool isEditable);
    bool IsEditable() const { return m_editing->IsDesignMode(); }

    /// Whether what the reader types goes into the text.
    bool HasKeys() const { return m_isInText && IsEditable(); }
    /// Whether the reader is in the text, or was before he went to the ribbon.
    bool IsWriting() const { return m_isWriting && IsEditable(); }
    /// Whether he has done nothing there since he came back from another window, and may not know where he is. Asked
    /// again, he does.
    bool IsJustBack() { return std::exchange(m_stepLeft, {}) == m_editing->GetStep(); }
    /// The same for who has clicked something that led here, and may have meant the text.
    void TakeReader() { m_stepLeft = m_editing->GetStep(); }

    /// Stores what has changed. The editor does it by itself whenever the reader leaves the text, or another one takes
    /// its place. False when that failed.
    bool Store();
    /// The same with the letters that are still on their way into the page, for which it waits.
    bool Save();
    /// The same for a window that closes: when it fails, the reader decides whether the window stays open.
    bool CanClose();
    /// Whether he was writing here when that window was to close.
    bool IsLeftWriting() const { return m_isLeftWriting; }
    /// Another text in the same page. What the reader wrote last before still goes to its place.
    void ShowText(WrittenText::Place place) { m_editing->ShowText(std::move(place)); }

    /// To be shown above the text: why what he wrote isn't stored. It is tried again until it is.
    QWidget* GetProblemLine() const;

    /// The book whose verses and topics links lead to; without one they lead to the default Bible.
    void SetBook(CLMBookPtr book) { m_book = std::move(book); }
    /// The translation whose verses the reader means; without one, that of GetWritersNumbering().
    void SetNumbering(std::string translation) { m_numbering = std::move(translation); }

    /// Answers to the commands of the bar, for the document whose window has it.
    const CommandMap& GetCommands() const { return m_commands; }
    /// What can be done with the text at the pointer.
    void FillMenu(QMenu& menu) const;
    /// Of the text or of its ground, as the command says. The command alone takes the colour that was chosen last.
    void SetColor(int command, const QColor& color);
    /// What the bar works on.
    HtmlEditing& GetEditing() const { return *m_editing; }

signals:
    /// The keys go elsewhere.
    void textLeft();
    /// The reader wants his text to be stored.
    void saveWanted();
    /// He has pressed Escape, which nothing else had a use for.
    void escaped();

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void addPageCommands();
    void addFontCommands();
    void addLinkCommands();
    void addButtons();
    void addButton(int command);
    void showLink(const QString& address);
    std::string getNumbering() const;
    void followFocus(QWidget* now);
    void leaveText();
    bool isReaderHere() const;
    void followStoring();
    QString describeProblem() const;

    CLMHtmlView& m_view;
    HtmlEditing* m_editing;
    QPointer<ProblemLine> m_problem;
    bool m_isInText = false; ///< the keys are there
    QElapsedTimer m_sinceLeft;
    bool m_isWriting = false;
    bool m_isLeftWriting = false;      ///< when the window was to close, the reader was in the text that he wrote last
    std::optional<quint64> m_stepLeft; ///< when he went to another window
    CLMBookPtr m_book;
    std::string m_numbering;
    CommandMap m_commands;
    std::map<int, QColor> m_colors;
};

/// In which the reader of the document writes; null when he doesn't.
HtmlEditor* findActiveEditor(const CLMDocBase* document);

/// Whether the program can end. What waits to be stored, and is in no window any more, would be lost, and the reader
/// decides.
bool canLeaveWaitingTexts(QWidget* window);

/// The names of all that an editor answers.
void addEditorCommands(Commands& commands);

} // namespace lm
