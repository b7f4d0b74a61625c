#pragma once

#include "shell/Document.h"
#include "web/HtmlView.h"

class QWebEngineHistoryItem;

namespace lm
{

/// A document whose window shows pages. It answers the commands that act on any page, and opens the menu that
/// BuildContextMenu() fills.
class PageDocument : public CLMDocBase
{
    Q_OBJECT

public:
    std::string GetURL() const override { return m_page->GetURL(); }
    void Refresh() override { m_page->reload(); }

    /// Where a word of the page is looked for: in the default Bible, unless the window is about other books.
    virtual std::vector<BookId> GetSearchedBooks() const;
    /// Whoever searches there means his notes.
    virtual bool ShowsNotes() const { return false; }
    /// Whose text is copied, printed or looked up: the one that the reader is in.
    virtual CLMHtmlView* GetPage() const { return m_page; }
    virtual CLMHtmlView* GetPageToPrint() const { return GetPage(); }

protected:
    /// The page is the window itself or stands in it.
    PageDocument(QWidget* window, CLMHtmlView* page);

    /// The commands in it are those of this document. There is no menu when `build` answers false.
    void ShowMenu(const QPoint& globalPosition, const std::function<bool(QMenu&)>& build);
    /// A window that shows verses of several books is to read them. Who wants to write a note there is led to the verse
    /// in its book.
    void LeadNotesToBooks();
    /// Adds to the page what it has on paper and in letters only.
    virtual void CompletePage() {}
    /// What a printed page is called.
    virtual QString GetPaperTitle() const { return GetTitle(); }
    /// Whether the page has anything for paper or a letter.
    virtual bool HasText() const { return true; }
    /// What each of its sheets says that it is from.
    virtual QString GetPaperSource() const { return GetTitle(); }
    /// For a reader who types over the text.
    virtual QString FindWhereToWrite();
    /// The page steps back or forward to what it showed before, and the rest of the window has to say so too.
    virtual void FollowPage(const std::string&) {}
    /// Commands to which the document answers go by what the reader does in it.
    void RefreshCommands() const;

private:
    void Retrace(const QWebEngineHistoryItem& place);
    void AddPageCommands();
    void AddWordCommands();
    void AddWordSearches();

    CLMHtmlView* m_page;
    bool m_isTellingWhereToWrite = false; ///< to a reader who has typed here in vain
};

} // namespace lm
