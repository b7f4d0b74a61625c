#pragma once

#include "library/Library.h"
#include "shell/Commands.h"
#include "shell/StudyViewEntry.h"
#include "shell/SyncObject.h"

#include <QIcon>
#include <QPointer>
#include <QWidget>

class QMenu;
namespace lm
{
class Documents;
}

/// Something that the user has open: a book, search results, the bookmarks. It knows what it shows and answers the rest
/// of the program; its widget may move between tabs, docks and windows of its own.
///
/// A new kind of document derives from this class and enters the table in Documents.h. All that must be written is
/// OnSync(); the other virtual functions are there for kinds that have an answer.
class CLMDocBase : public QObject, public CLMSyncable
{
    Q_OBJECT

public:
    /// Owns the widget, which holds everything that the document shows. It ends before the document does.
    explicit CLMDocBase(QWidget* view);
    ~CLMDocBase() override;

    QWidget* GetMainView() const { return m_view; }
    const QString& GetTitle() const { return m_title; }
    /// What the tab has room for, beside the icon.
    virtual QString GetCaption() const { return m_title; }
    void SetTitle(const QString& title);
    const QIcon& GetIcon() const { return m_icon; }
    /// What it was opened with: a file, or a name such as "search.lanternist".
    const QString& GetPathName() const { return m_path; }
    _DocType GetDocumentKind() const { return m_kind; }
    /// The book of the library that it shows.
    std::optional<lm::BookId> GetBookId() const { return m_bookId; }
    const lm::CommandMap& GetCommands() const { return m_commands; }

    /// Shows what the path names. Throws a std::exception whose text tells the user why that can't be done.
    virtual void OnOpenDocument(const QString&) {}
    /// Stores what the user changed, or asks about it. False keeps the document open.
    virtual bool CanClose() { return true; }

    /// The record that it was opened for.
    virtual void SetBookRecord(const LMLibrary::BookPtr& record);
    /// What the opener wants to be seen.
    virtual void ShowLocation(const CLMLocationPtr&) {}
    /// Whether that is what the reader sees in it.
    virtual bool IsAt(const CLMLocation&) const { return false; }
    /// The address of what is shown; Sync() with it comes back here after a restart.
    virtual std::string GetURL() const { return {}; }
    /// The same for the verse that the reader means: where he has clicked, the page stays as it is.
    virtual std::string GetMeantURL() const { return GetURL(); }
    /// How this window comes back after a restart; nothing when it shouldn't.
    virtual std::optional<CLMStudyViewEntry> CreateStudyViewEntry() const;
    /// It has come back, and is at its place.
    virtual void GoOnFrom(const CLMStudyViewEntry&) {}
    /// Shows everything anew, after preferences or the user's notes have changed.
    virtual void Refresh() {}

    /// The menu for what is under the pointer, and the groups of the task pane. False for none.
    virtual bool BuildContextMenu(QMenu&) { return false; }
    virtual bool BuildTaskMenu(QMenu&) { return false; }

signals:
    void titleChanged();

protected:
    void SetPathName(const QString& path) { m_path = path; }
    void SetBookId(std::optional<lm::BookId> book) { m_bookId = book; }
    /// Answers a command while this document is the active one.
    void AddCommand(int id, lm::Command command) { m_commands[id] = std::move(command); }
    /// Lets the user switch whether this window follows the others.
    void AddSyncCommand();

private:
    friend class lm::Documents;

    QPointer<QWidget> m_view;
    QString m_title;
    QIcon m_icon;
    QString m_path;
    _DocType m_kind = dtNone;
    std::optional<lm::BookId> m_bookId;
    lm::CommandMap m_commands;
};

/// A view with a table of contents or notes beside its page.
class CLMLanternistView
{
public:
    virtual ~CLMLanternistView() = default;
    virtual void SetTOCVisible(bool visible) = 0;
    virtual bool IsTOCVisible() const = 0;
    /// As the reader wants it, where there is room.
    virtual void SetTOCWidth(int) {}
    virtual int GetTOCWidth() const { return 0; }
    /// Where it stands above the page.
    virtual void SetTOCHeight(int) {}
    virtual int GetTOCHeight() const { return 0; }
    /// Where there is no room beside the page, it goes there, and doesn't make room.
    virtual void SetTOCAbove(bool) {}
    virtual bool IsTOCAbove() const { return false; }
    virtual void SetNotesVisible(bool visible) = 0;
    virtual bool IsNotesVisible() const = 0;
    virtual void SetNotesHeight(int) {}
    virtual int GetNotesHeight() const { return 0; }
    /// When the reader comes back to this window, he goes on there and not in the text.
    virtual void GoOnInNotes() {}
    virtual bool IsReaderInNotes() const { return false; }
    /// The lines in sight, in the view's own words. Set after it was told where to go.
    virtual void SetReadingPlace(const std::string&) {}
    virtual std::string GetReadingPlace() const { return {}; }
};

/// The first view of that class in the document's window; null when there is none, or no document.
template <class View>
View* FindDocView(const CLMDocBase* document)
{
    QWidget* const main = document ? document->GetMainView() : nullptr;
    if (auto* view = dynamic_cast<View*>(main))
        return view;
    for (QWidget* child : main ? main->findChildren<QWidget*>() : QList<QWidget*>())
        if (auto* view = dynamic_cast<View*>(child))
            return view;
    return nullptr;
}
