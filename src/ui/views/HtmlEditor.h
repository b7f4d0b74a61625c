#pragma once

#include "books/Book.h"
#include "shell/Commands.h"
#include "web/HtmlEditing.h"

#include <QColor>
#include <QTimer>
#include <QToolBar>

class CLMDocBase;
class CLMHtmlView;
class QMenu;

namespace lm
{

/// The bar above a text that the reader writes: a note, or an entry of a book of his own. Its buttons show what holds
/// at the caret, Bible references turn into links while he types, and nothing that he writes is lost:
///
///     m_editor = new HtmlEditor(*m_page);
///     layout->addWidget(m_editor); // above the page
///     m_editor->ShowText(text, [this](auto& html, bool isWriting) { return store(html, isWriting); });
///     for (const auto& [id, command] : m_editor->GetCommands())
///         AddCommand(id, command); // the same from ribbon, menus and keys
class HtmlEditor : public QToolBar
{
    Q_OBJECT

public:
    /// Stores the text as it is now, without the page around it. `isWriting` comes every two seconds while the reader
    /// goes on with it: he must not wait for a disk then, and his page stays as it is. False when the text could not be
    /// stored; it is handed over again with the next Save().
    using Keep = std::function<bool(const QString& html, bool isWriting)>;

    explicit HtmlEditor(CLMHtmlView& view);
    ~HtmlEditor() override;

    /// Whether the reader can write in the pages of the view, and in those that it loads later.
    void SetEditable(bool isEditable);
    bool IsEditable() const { return m_editing->IsDesignMode(); }

    /// Whether the reader is in the text, or was before he went to the ribbon.
    bool IsWriting() const { return m_isWriting && IsEditable(); }

    /// Stores what has changed. To be called before another text or page takes the place of this one; the editor does
    /// it by itself whenever the reader leaves the text. False when that failed.
    bool Save();
    /// The same for a window that closes: when it fails, the reader decides whether the window stays open.
    bool CanClose();
    /// Another text in the same page, and where it is kept. What the reader wrote last before still goes to its place.
    void ShowText(const QString& html, Keep keep);

    /// The book whose verses and topics links lead to; without one they lead to the default Bible.
    void SetBook(CLMBookPtr book) { m_book = std::move(book); }

    /// Answers to the commands of the bar, for the document whose window has it.
    const CommandMap& GetCommands() const { return m_commands; }
    /// What can be done with the text at the pointer.
    void FillMenu(QMenu& menu) const;
    /// Of the text or of its ground, as the command says. The command alone takes the colour that was chosen last.
    void SetColor(int command, const QColor& color);
    /// What the bar works on.
    HtmlEditing& GetEditing() const { return *m_editing; }

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void addPageCommands();
    void addFontCommands();
    void addLinkCommands();
    void addButtons();
    void addButton(int command);
    void showLink(const QString& address);
    void followFocus(QWidget* now);
    void typeEarlyKeys();

    CLMHtmlView& m_view;
    HtmlEditing* m_editing;
    Keep m_keep;
    Keep m_keepBefore;   ///< that of the text before this one
    int m_firstText = 0; ///< the number with which this one began
    QTimer m_keepTimer;
    std::vector<std::unique_ptr<QEvent>> m_earlyKeys; ///< typed before the page was there
    bool m_isInText = false;                          ///< the keys are there
    bool m_isWriting = false;
    CLMBookPtr m_book;
    CommandMap m_commands;
    std::map<int, QColor> m_colors;
};

/// In which the reader of the document writes; null when he doesn't.
HtmlEditor* findActiveEditor(const CLMDocBase* document);

/// The names of all that an editor answers.
void addEditorCommands(Commands& commands);

} // namespace lm
